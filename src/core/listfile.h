// Text files with one entry on each line.
#pragma once

#include <QDir>
#include <QStringList>

// For "-filelist" and the browser's "Load filelist": the whole path of each line, without the quotes around it and
// without what follows a "|". A relative one counts from the list's own folder; where nothing is there, from `folder`,
// in which a command has written the list.
QStringList readListedPaths(const QString &listFile, const QString &folder = QDir::currentPath());

// The lines of the user's own file of that name, or else of the one that comes with the program.
QStringList readPresetLines(const QString &fileName);
