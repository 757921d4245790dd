// Puts records in order. Each record's key is worked out once, before any comparison.
// ".." always comes first. GUI thread.
#pragma once

#include <QStringList>
#include <QVector>

#include <functional>

class ItemData;
class QDateTime;
struct FileViewSettings;

// The text of a record's cell in the column that is sorted by.
using CellText = std::function<QString(const ItemData *)>;

// By a column or by orientation; direction and options are those of the view.
QVector<ItemData *> sortItems(
    const QVector<ItemData *> &items, int sortId, const FileViewSettings &view, const CellText &cellText);

// -1 for an invalid date.
double clockValue(const QDateTime &date);

// As the order of a folder names the file: files of subfolders with their way there.
QString pathBelow(const QString &folder, const ItemData &item);
// Folders by name, then the named files in that order, then the other files by name.
QVector<ItemData *> sortItemsByList(
    const QVector<ItemData *> &items, const QStringList &names, const QString &folder, const FileViewSettings &view);
