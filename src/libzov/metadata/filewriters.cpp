/*
 * Puts Photoshop resources and XMP into an existing image whose format the caller need not know.
 * The entry points for XMP alone and for IPTC end in zovWriteIrbXmpToFile, which offers one open
 * stream to the format writers in turn until one accepts the file. IPTC is first merged in memory
 * into the Photoshop block read from the file, and that block is then written whole.
 */
#include "libzov/metadata/filewriters.h"

#include "libzov/core/zov.h"
#include "libzov/formats/jpeg/jpegcodec.h"

#include <cstring>
#include <string>

static int writeIntoJpeg(const char *path, ZOV_STREAM *in, const MetadataUpdate &update)
{
    if (zovReadWordBE(in) != 0xFFD8)
        return ZOV_NOT_THIS_FORMAT;
    const std::string xmp = std::string(jpegXmpHeader, sizeof jpegXmpHeader).append(update.xmp);
    // The string holds the header even when there is no packet, so the test asks update.xmp.
    return zovJpegWriteMetadata(path, update.resources.data(), int(update.resources.size()),
        update.xmp.empty() ? nullptr : xmp.data(), int(xmp.size()), nullptr, -1);
}

int zovWriteIrbXmpToFile(const char *path, const void *irb, int irbSize, const void *xmp, int xmpSize)
try {
    MetadataUpdate update;
    if (irb && irbSize > 0)
        update.resources = { static_cast<const char *>(irb), size_t(irbSize) };
    // A negative size means that the text ends with a zero byte.
    if (xmp)
        update.xmp = { static_cast<const char *>(xmp), xmpSize < 0 ? strlen(static_cast<const char *>(xmp)) : xmpSize };
    const ZovStreamPtr in = zovOpenFileForReading(path);
    if (!in)
        return ZOV_CANNOT_OPEN;
    // Checked after opening, so a file that cannot be opened is reported even when there is
    // nothing to write.
    if (update.resources.empty() && update.xmp.empty())
        return 0;
    for (auto write : { zovWebPWriteMetadata, zovPngWriteMetadata, zovTiffWriteMetadata, writeIntoJpeg }) {
        // The writer before may have moved the stream, and each expects it at its start.
        zovSeek(in.get(), 0);
        const int status = write(path, in.get(), update);
        if (status != ZOV_NOT_THIS_FORMAT)
            return status;
    }
    return ZOV_NO_WRITER;
} catch (const std::bad_alloc &) {
    return ZOV_NO_MEMORY;
}

int zovWriteXmpToFile(const char *path, const void *xmp, int size)
{
    return zovWriteIrbXmpToFile(path, nullptr, 0, xmp, size);
}

int zovWriteIptcXmpToFile(const char *path, const ZOV_IPTC *iptc, const void *xmp, int size)
{
    if (!iptc)
        return zovWriteXmpToFile(path, xmp, size);
    // The new records go into the file's own block, whose clipping paths and the like must stay.
    ZOV_FILEINFO info = {};
    if (zovGetFileInformation(path, -1, ZOV_LOAD_METADATA | ZOV_LOAD_SKIP_OPTIONAL, &info) != 0)
        info = {};
    int status = zovIptcStoreBlock(&info.metadata, iptc);
    if (status == 0) {
        const ZOV_METADATA_BLOCK *block = zovFindMetadataBlock(info.metadata, ZOV_BLOCK_PHOTOSHOP);
        status = zovWriteIrbXmpToFile(path, block->data, block->size, xmp, size);
    }
    zovFreeFileInformation(&info);
    return status;
}
