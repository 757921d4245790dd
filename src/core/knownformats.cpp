/*
 * Translates the program's own format numbers into the image library's indexes. fillKnownFormats()
 * looks each name up once and keeps the answers in a table, which the lookups read without a lock,
 * so it must be done before other threads ask. The file name tests at the end need no table.
 */
#include "core/knownformats.h"

#include "core/extensions.h"
#include "libzov/core/zov.h"

// In the order of KnownFormat::Id.
static const char *const shortNames[] = { "avif", "bmp", "eps", "exr", "fits", "gif", "ico", "iff", "hdri", "heic",
    "jif", "jpeg", "guetzli", "jpegli", "jp2", "jpegxl", "jxr", "pcd", "pcx", "pdf", "png", "ps", "psd", "raw", "sgi",
    "soft", "tga", "tiff", "webp", "iwc", "wlm", "ecw", "wmp", "fpx", "wic" };
// Catches a missing name but not two swapped ones, so the order has to be kept by hand.
static_assert(std::size(shortNames) == KnownFormat::Count);

static int formatIndexes[KnownFormat::Count];

void fillKnownFormats()
{
    for (int id = 0; id < KnownFormat::Count; ++id)
        formatIndexes[id] = zovGetFormatIndexByName(shortNames[id]);
}

int knownFormatIndex(int id)
{
    return id >= 0 && id < KnownFormat::Count ? formatIndexes[id] : 0;
}

bool isKnownFormatAvailable(int id)
{
    return knownFormatIndex(id) >= 0;
}

bool isCameraRawFile(const QString &name)
{
    return hasExtension(name,
        { "crw", "nef", "mos", "raf", "mrw", "orf", "ori", "pef", "srf", "x3f", "cr2", "cr3", "dcr", "dng", "arw",
            "srw", "3fr", "rw2", "rwl", "rwz", "fff", "nrw" });
}

bool isIconContainerFile(const QString &name)
{
    return hasExtension(name, { "ico", "icns", "rsrc" });
}
