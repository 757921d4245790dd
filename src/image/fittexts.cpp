#include "image/fittexts.h"

#include "image/losses.h"
#include "image/pictureload.h"
#include "libzov/core/storedtexts.h"
#include "metadata/metadatablocks.h"
#include "metadata/xmp/iptcxmpmap.h"
#include "metadata/xmp/longxmp.h"
#include "metadata/xmp/pngtexts.h"
#include "metadata/xmp/xmpsupport.h"

#include <memory>

// A shorter block can't just leave a gap: most of it stands behind the camera's notes. And these hold offsets that only
// their maker could correct, so they go before anything is moved.
static uint shortenExif(ZOV_METADATA_BLOCK *exif, int format)
{
    constexpr int makerNote = 0x927C;
    int width, height;
    uint losses = zovExifGetThumbnailSize(exif, &width, &height) ? uint(Loss::Thumbnail) : 0;
    zovExifStrip(exif, ZOV_STRIP_THUMBNAIL);
    const std::unique_ptr<ZOV_TAG_LIST, void (*)(ZOV_TAG_LIST *)> tags(
        zovExifGetTagList(exif, false), zovExifFreeTagList);
    const auto sizeOf
        = [](const ZOV_TAG &tag) { return tag.ifd == ZOV_IFD_EXIF && tag.tag == makerNote ? UINT32_MAX : tag.size; };
    while (tags && tags->count > 1 && !zovFormatStores(format, *exif)) {
        ZOV_TAG *const end = tags->items + tags->count;
        ZOV_TAG *const largest = std::max_element(
            tags->items, end, [&](const ZOV_TAG &a, const ZOV_TAG &b) { return sizeOf(a) < sizeOf(b); });
        losses |= sizeOf(*largest) == UINT32_MAX ? Loss::CameraNotes : Loss::SomeMetadata;
        free(largest->data);
        std::copy(largest + 1, end, largest);
        --tags->count;
        ZOV_METADATA_BLOCK *shorter = zovBuildExifBlock(tags.get());
        if (!shorter)
            break;
        std::swap(exif->data, shorter->data);
        std::swap(exif->size, shorter->size);
        zovFreeMetadataBlocks(&shorter);
    }
    return losses;
}

static bool isMetadata(int blockType)
{
    // Without its profile, a picture gets the colours that everybody takes for granted.
    static const int others[] = { ZOV_BLOCK_ICC, ZOV_BLOCK_ICC_DESCRIPTION, ZOV_BLOCK_ADOBE, ZOV_BLOCK_MAKER_NOTES };
    return std::find(std::begin(others), std::end(others), blockType) == std::end(others);
}

uint fitTexts(ZOV_BITMAP *picture, int format)
{
    ZOV_METADATA_BLOCK **blocks = &picture->metadata;
    // Empty when the format has room for each, or for none of this kind.
    const auto unfit = [&](int type) {
        ZOV_METADATA_BLOCK *block = zovFindMetadataBlock(*blocks, type);
        while (block && zovFormatStores(format, *block))
            block = zovFindMetadataBlock(block->next, type);
        return block;
    };
    const auto stores = [&](int type) { return zovFormatStores(format, type); };
    uint losses = 0;
    if (unfit(ZOV_BLOCK_TEXT_PAIRS)
        && (!hasPngTexts(*blocks) || (stores(ZOV_BLOCK_XMP) && movePngTextsIntoXmp(blocks))))
        zovRemoveMetadataBlocks(blocks, ZOV_BLOCK_TEXT_PAIRS);
    if (stores(ZOV_BLOCK_XMP)) {
        const QByteArray text = blockView(*blocks, ZOV_BLOCK_XMP), packet = xmp::framed(text);
        if (!packet.isEmpty() && packet != text)
            zovSetMetadataBlock(blocks, ZOV_BLOCK_XMP, packet.constData(), size_t(packet.size()));
        if (unfit(ZOV_BLOCK_EXTENDED_XMP))
            joinLongXmp(blocks);
        if (unfit(ZOV_BLOCK_PHOTOSHOP)) {
            losses |= moveIptcIntoXmpPacket(blocks) ? 0 : uint(Loss::SomeMetadata);
            zovRemoveMetadataBlocks(blocks, ZOV_BLOCK_PHOTOSHOP);
        }
        if (unfit(ZOV_BLOCK_XMP) && stores(ZOV_BLOCK_EXTENDED_XMP))
            splitLongXmp(blocks, format);
    }
    if (ZOV_METADATA_BLOCK *exif = stores(ZOV_BLOCK_EXIF) ? unfit(ZOV_BLOCK_EXIF) : nullptr)
        losses |= shortenExif(exif, format);

    if (tellsPrintSize(picture->xDpi) && !stores(ZOV_BLOCK_RESOLUTION)
        && !(stores(ZOV_BLOCK_EXIF) && zovExifProvideResolution(blocks, picture->xDpi, picture->yDpi)))
        losses |= Loss::Resolution;

    bool storesAny = false, dropsAny = false;
    for (const ZOV_METADATA_BLOCK *block = *blocks; block; block = block->next) {
        if (isMetadata(block->type))
            (zovFormatStores(format, *block) ? storesAny : dropsAny) = true;
    }
    if (dropsAny)
        losses |= storesAny ? Loss::SomeMetadata : Loss::AllMetadata;
    if (picture->comment && *picture->comment && !zovFormatStores(format, zovCommentBlock(picture->comment)))
        losses |= Loss::Comment;
    return losses;
}
