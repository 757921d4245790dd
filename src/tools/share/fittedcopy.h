// A copy of a picture to be sent in its place, shrunk into a box. Any thread.
#pragma once

#include <QSize>
#include <QTemporaryFile>

enum class CopyResult { Written, NotLoaded, NotSaved };

// An empty box keeps the size. Without a format name the copy has the picture's own where that can be written, else PNG.
CopyResult writeFittedCopy(const QString &path, const QSize &box, const char *formatName, QTemporaryFile &copy);
