#include "libzov/core/filereplacement.h"
#include "libzov/core/zov.h"

#include <QDir>

#include <cerrno>
#include <cstdlib>
#include <memory>
#include <unistd.h>

int zovGetTempFileName(char *buffer, int size)
{
    const QByteArray folder = QFile::encodeName(QDir::tempPath());
    if (size < 1 || std::snprintf(buffer, size, "%s/x_XXXXXX", folder.constData()) >= size)
        return 0;
    const int descriptor = mkstemp(buffer);
    if (descriptor < 0)
        return 0;
    close(descriptor);
    return 1;
}

void zovDeleteFile(const char *path)
{
    if (path)
        unlink(path);
}

static bool copyOver(const char *source, const char *target)
{
    const std::unique_ptr<FILE, int (*)(FILE *)> in(std::fopen(source, "rbe"), std::fclose);
    ZovFileReplacement out(target);
    if (!in || out.open())
        return false;
    char buffer[65536];
    while (const size_t size = std::fread(buffer, 1, sizeof buffer, in.get())) {
        if (std::fwrite(buffer, 1, size, out.file()) != size)
            return false;
    }
    return !std::ferror(in.get()) && out.commit() == ZOV_OK;
}

int zovReplaceFile(const char *source, const char *target)
{
    if (std::rename(source, target) == 0)
        return 0;
    if (errno != EXDEV || !copyOver(source, target))
        return 1;
    unlink(source);
    return 0;
}
