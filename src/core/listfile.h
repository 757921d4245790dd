// Text files with one entry on each line.
#pragma once

#include <QStringList>

// For "-filelist" and the browser's "Load filelist": each line without the quotes around its path and without what
// follows a "|". Empty lines are kept.
QStringList readListLines(const QString &listFile);

// The lines of the user's own file of that name, or else of the one that comes with the program.
QStringList readPresetLines(const QString &fileName);
