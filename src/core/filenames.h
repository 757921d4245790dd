// Names for new files. Those of duplicates come from AppSettings::makeCopyName().
#pragma once

#include <QString>

// Also true for a dangling link, which a new file would be written through.
bool isNameTaken(const QString &path);

// The first free path of "name.ext", "name_1.ext", "name_2.ext" ...
QString numberedFileName(const QString &folder, const QString &baseName, const QString &extension);

// Replaces accented letters by plain ones.
QString foldAccents(const QString &name);
