// Text files that name one file on each line, for "-filelist" and for the browser's "Load filelist".
#pragma once

#include <QStringList>

// Each line without the quotes around its path and without what follows a "|". Empty lines are kept.
QStringList readListLines(const QString &listFile);
