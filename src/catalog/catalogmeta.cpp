/*
 * Packs a file's information into the catalog's binary form and reads it back. Both directions
 * follow the same sequence of 32-bit numbers, NUL-terminated strings and metadata blocks, so a
 * change to one needs the same change in the other. Some blocks are reduced when written: EXIF
 * loses its thumbnail, XMP is compressed, and an ICC profile leaves only its description.
 */
#include "catalog/catalogmeta.h"

#include "catalog/packing.h"
#include "libzov/core/bytereader.h"
#include "platform/trace.h"

#include <lcms2.h>

// 1 MiB. Writing leaves out blocks of this size or more, and reading refuses an XMP block that
// claims it, before memory is taken.
static constexpr int blockSizeLimit = 0x100000;
static constexpr int listHeaderSize = 8;

static QByteArray strippedExif(const ZOV_METADATA_BLOCK &block)
{
    // The thumbnail is removed in place, so a copy has to serve; the caller's block stays whole.
    ZOV_METADATA_BLOCK *copy = nullptr;
    if (!zovAppendMetadataBlock(&copy, block.type, block.data, block.size))
        return {};
    zovExifRemoveThumbnail(copy, 1);
    const QByteArray data(reinterpret_cast<const char *>(copy->data), copy->size);
    zovFreeMetadataBlocks(&copy);
    return data;
}

static QByteArray compressedXmp(const ZOV_METADATA_BLOCK &block)
{
    QByteArray data;
    // The size before compression; readBlock() needs it for the buffer to unpack into.
    appendInt32(data, block.size);
    return data + compressBuffer(block.data, block.size);
}

static QByteArray profileDescription(const ZOV_METADATA_BLOCK &block)
{
    char name[2096] = {};
    if (cmsHPROFILE profile = cmsOpenProfileFromMem(block.data, block.size)) {
        cmsGetProfileInfoASCII(profile, cmsInfoDescription, "en", "US", name, sizeof name - 1);
        cmsCloseProfile(profile);
    }
    // Empty for a profile that can't be opened or gives no name; add() then stores nothing.
    return *name ? QByteArray(4, '\0').append(name).append('\0') : QByteArray();
}

static QByteArray packMetadataBlocks(const ZOV_METADATA_BLOCK *blocks)
{
    QByteArray entries;
    int count = 0;
    const auto add = [&](int type, const QByteArray &data) {
        if (data.isEmpty())
            return;
        appendInt32(entries, data.size());
        appendInt32(entries, type);
        entries += data;
        ++count;
    };

    bool hasXmp = false;
    for (const ZOV_METADATA_BLOCK *block = blocks; block; block = block->next) {
        if (!block->data || block->size <= 0 || block->size >= blockSizeLimit)
            continue;
        switch (block->type) {
        case ZOV_BLOCK_EXIF:
            add(block->type, strippedExif(*block));
            break;
        case ZOV_BLOCK_XMP:
            if (!std::exchange(hasXmp, true))
                add(block->type, compressedXmp(*block));
            break;
        case ZOV_BLOCK_ICC:
            add(ZOV_BLOCK_ICC_DESCRIPTION, profileDescription(*block));
            break;
        case ZOV_BLOCK_ICC_DESCRIPTION: // information that came from the catalog goes back into it
        case ZOV_BLOCK_PHOTOSHOP:
        case ZOV_BLOCK_TEXT_PAIRS:
            add(block->type, QByteArray::fromRawData(reinterpret_cast<const char *>(block->data), block->size));
            break;
        }
    }

    QByteArray list;
    // The length counts the header too: one entry with 10 bytes of data takes 4 + 4 + 10 = 18, so
    // the list starts with 26 and 1.
    appendInt32(list, listHeaderSize + entries.size());
    appendInt32(list, count);
    return list + entries;
}

QByteArray buildCatalogMeta(const ZovFileInfo &fileInfo, int itemFlags, qint64 sidecarDates)
{
    const ZOV_FILEINFO &info = fileInfo.info;
    const qint64 header[] = { itemFlags, info.flags, info.fileSize, info.formatIndex, info.origin, info.width,
        info.height, info.components, info.bitsPerComponent, info.bytesPerLine, info.xDpi, info.yDpi, info.compression,
        info.imageCount };
    QByteArray meta;
    for (qint64 value : header)
        appendInt32(meta, value);
    meta.append(info.formatName, int(qstrnlen(info.formatName, sizeof info.formatName - 1))).append('\0');
    meta.append(info.compressionText, int(qstrnlen(info.compressionText, sizeof info.compressionText - 1)))
        .append('\0');
    meta.append(info.comment).append('\0');
    meta += packMetadataBlocks(info.metadata);
    // Earlier versions end before one of these.
    appendInt32(meta, info.colorModel);
    // Low half first, the order in which le64() reads them.
    appendInt32(meta, sidecarDates);
    appendInt32(meta, sidecarDates >> 32);
    platform::trace("BLOB length %d \n", meta.size());
    return meta;
}

static ZOV_METADATA_BLOCK *readBlock(ByteReader &in)
{
    const uint32_t length = in.le32();
    const int type = int(in.le32());
    // Cuts the entry out, so that the next one begins behind it however much of this one is used.
    ByteReader data = in.sub(length);
    if (!in.ok())
        return nullptr;

    ZOV_METADATA_BLOCK *block = nullptr;
    if (type != ZOV_BLOCK_XMP)
        return zovAppendMetadataBlock(&block, type, data.current(), data.left());

    const uint32_t size = data.le32();
    if (data.ok() && size < blockSizeLimit && zovAppendMetadataBlock(&block, type, nullptr, size)
        && !uncompressBuffer(data.current(), data.left(), block->data, size))
        zovFreeMetadataBlocks(&block);
    return block;
}

bool readCatalogMeta(ZovFileInfo &fileInfo, int &itemFlags, const QByteArray &meta, qint64 *sidecarDates)
{
    ByteReader in(meta.constData(), meta.size());
    ZOV_FILEINFO info = {};
    const int flags = int(in.le32());
    info.flags = in.le32();
    info.fileSize = in.le32();
    // The cast to a signed 16-bit type restores the sign: a stored 0xFFFFFFFF becomes -1 again.
    info.formatIndex = int16_t(in.le32());
    info.origin = uint16_t(in.le32());
    info.width = int32_t(in.le32());
    info.height = int32_t(in.le32());
    info.components = uint16_t(in.le32());
    info.bitsPerComponent = uint16_t(in.le32());
    info.bytesPerLine = int32_t(in.le32());
    info.xDpi = int16_t(in.le32());
    info.yDpi = int16_t(in.le32());
    info.compression = uint16_t(in.le32());
    info.imageCount = int32_t(in.le32());
    // info starts zeroed, and copying at most one byte less than the array holds leaves a closing
    // NUL.
    in.cString().copy(info.formatName, sizeof info.formatName - 1);
    in.cString().copy(info.compressionText, sizeof info.compressionText - 1);
    const std::string comment(in.cString());
    in.le32(); // the length of the list
    uint32_t count = in.le32();
    // Nothing has been allocated or handed out so far, so a meta that is cut short leaves the
    // caller's values alone.
    if (!in.ok())
        return false;

    if (!comment.empty())
        info.comment = zovStrDup(comment.c_str());
    // Each block goes to the front, so the list ends up in the reverse of the stored order.
    while (ZOV_METADATA_BLOCK *block = count-- ? readBlock(in) : nullptr) {
        block->next = info.metadata;
        info.metadata = block;
    }
    info.colorModel = uint16_t(in.le32());
    const auto dates = qint64(in.le64());
    // A meta that ends before the dates gives Unknown and is still accepted.
    if (sidecarDates)
        *sidecarDates = in.ok() ? dates : SidecarDates::Unknown;
    fileInfo.assign(info);
    itemFlags = flags;
    return true;
}
