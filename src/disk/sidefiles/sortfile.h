// The file in which a folder keeps the order that the user made by dragging: a heading, then one
// file name on each line, in UTF-8. Folders end with "/".
#pragma once

#include <QHash>
#include <QStringList>

inline const QLatin1String sortFileName(".LumoraSort");

// Empty when the folder has no such file, or one that isn't ours.
QStringList readSortFile(const QString &folder);
bool saveSortFile(const QString &folder, const QStringList &names);
// After files or folders have got new names: new path by old one. Whoever renames them on the disk tells it here.
void renameInSortFiles(const QHash<QString, QString> &newPaths);
