// The endings of file names, as cameras and users write them.
#pragma once

#include <QStringList>

// One of these, which are in lower case: cameras write "A.JPG".
bool hasExtension(const QString &path, std::initializer_list<const char *> extensions);

// "JPG, .png;*.tif" gives "jpg", "png" and "tif". "*" stands for no choice.
QStringList typedExtensions(const QString &text);
