// The file in which a folder keeps the order that the user made by dragging: a heading, then one
// file name on each line, in UTF-8. Folders end with "/".
#pragma once

#include <QStringList>

inline const QLatin1String sortFileName(".LumoraSort");

// Empty when the folder has no such file, or one that isn't ours.
QStringList readSortFile(const QString &folder);
bool saveSortFile(const QString &folder, const QStringList &names);
