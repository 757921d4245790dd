/*
 * Makes an empty file with a unique name in the temporary folder, and deletes files by path.
 */
#include "libzov/core/zov.h"

#include <QDir>

#include <cstdio>
#include <cstdlib>
#include <unistd.h>

int zovGetTempFileName(char *buffer, int size)
{
    const QByteArray folder = QFile::encodeName(QDir::tempPath());
    if (size < 1 || std::snprintf(buffer, size, "%s/x_XXXXXX", folder.constData()) >= size)
        return 0;
    const int descriptor = mkstemp(buffer);
    if (descriptor < 0)
        return 0;
    // The empty file stays on disk and keeps the name taken.
    close(descriptor);
    return 1;
}

void zovDeleteFile(const char *path)
{
    if (path)
        unlink(path);
}
