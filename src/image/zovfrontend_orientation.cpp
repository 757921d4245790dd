#include "image/zovfrontend.h"

#include "core/turnedrect.h"
#include "image/loadoptions.h"
#include "libzov/core/storedtexts.h"
#include "libzov/ops/zovops.h"
#include "metadata/metadatablocks.h"
#include "metadata/xmp/xmppackets.h"

bool ZOV::xmpMentions(const ZOV_METADATA_BLOCK *blocks, const char *word)
{
    return blockView(blocks, ZOV_BLOCK_XMP).contains(word);
}

int ZOV::orientationTag(ZOV_METADATA_BLOCK *blocks)
{
    int orientation = 0;
    if (zovExifGetOrientation(blocks, &orientation))
        return orientation;
    return xmpMentions(blocks, "Orientation") ? XmpMetadata(blocks).value("tiff.Orientation").toInt() : 0;
}

void ZOV::setOrientationTag(ZOV_METADATA_BLOCK *blocks, int orientation)
{
    zovExifSetOrientation(blocks, orientation);
    // A packet that is silent about it already means "upright".
    if (!zovHasMetadataBlock(blocks, ZOV_BLOCK_XMP) || (orientation == 1 && !xmpMentions(blocks, "Orientation")))
        return;
    XmpMetadata xmp(blocks);
    xmp.setValue("tiff.Orientation", QString::number(orientation));
    xmp.save(&blocks);
}

void ZOV::moveRegions(ZOV_METADATA_BLOCK **blocks, const QSize &before, const QSize &after, const RegionMove &move)
{
    zovForgetPaths(*blocks);
    if (!xmpMentions(*blocks, "Region"))
        return;
    XmpMetadata xmp(*blocks);
    xmp.moveRegions(before, after, move);
    xmp.save(blocks);
}

void ZOV::turnRegions(ZOV_METADATA_BLOCK **blocks, const QSize &after, int orientation)
{
    if (orientation > 1)
        moveRegions(blocks, orientation < 5 ? after : after.transposed(), after,
            [orientation](const QRectF &rect) { return turnedRect(rect, orientation); });
}

static int transformOf(int orientation)
{
    switch (orientation) {
    case 3:
        return ZovFileInfo::Rotated180;
    case 5:
        return ZovFileInfo::FlippedRotated90;
    case 6:
        return ZovFileInfo::Rotated90;
    case 7:
        return ZovFileInfo::FlippedRotated270;
    case 8:
        return ZovFileInfo::Rotated270;
    default:
        return ZovFileInfo::NoTransform;
    }
}

bool ZOV::turnUpright(ZOV_BITMAP *bitmap, int orientation)
{
    const auto rotate = [&](int degrees) { return !zovRotate(bitmap, nullptr, degrees, nullptr); };
    const auto flipAndRotate = [&](int degrees) {
        if (zovFlipVertical(bitmap, nullptr))
            return false;
        const bool turned = rotate(degrees);
        if (!turned)
            zovFlipVertical(bitmap, nullptr);
        return turned;
    };
    switch (orientation) {
    case 2:
        return !zovFlipHorizontal(bitmap, nullptr);
    case 3:
        return rotate(180);
    case 4:
        return !zovFlipVertical(bitmap, nullptr);
    case 5:
        return flipAndRotate(90);
    case 6:
        return rotate(90);
    case 7:
        return flipAndRotate(270);
    case 8:
        return rotate(270);
    default:
        return false;
    }
}

// One is landscape, the other portrait.
static bool shapesDisagree(const ZOV_BITMAP *bitmap, const ZOV_FILEINFO &file)
{
    return qint64(bitmap->width - bitmap->height) * (file.width - file.height) < 0;
}

// Raw files of portraits hold a landscape preview and say which way to turn it.
static int orientationAskedByReader(const ZOV_BITMAP *bitmap, const ZOV_FILEINFO &file)
{
    if (bitmap->height >= bitmap->width || file.width >= file.height)
        return 0;
    return file.flags & ZOV_INFO_TURN_LEFT ? 8 : file.flags & ZOV_INFO_TURN_RIGHT ? 6 : 0;
}

bool ZOV::applyExifOrientation(ZOV_BITMAP *bitmap, ZovFileInfo *info, bool resetTag, int *transform)
{
    const LoadOptions *options = LoadOptions::instance();
    // Asked anew each time: turning the bitmap replaces its own list.
    const auto blocks = [&] { return bitmap->metadata || !info ? bitmap->metadata : info->info.metadata; };

    bool turned = false;
    int code = ZovFileInfo::NoTransform, applied = 1;
    const bool doneByReader = info && (info->info.flags & ZOV_INFO_ORIENTATION_APPLIED);
    if (const int asked = info && !doneByReader ? orientationAskedByReader(bitmap, info->info) : 0) {
        turned = turnUpright(bitmap, asked);
    } else if (int orientation = !doneByReader && options->useEXIFRotation ? orientationTag(blocks()) : 0) {
        bool liesOnItsSide = orientation >= 5;
        if (info && info->info.width != bitmap->width && shapesDisagree(bitmap, info->info))
            orientation = 0;
        turned = turnUpright(bitmap, orientation);
        if (turned)
            applied = orientation;
        else if (orientation == 1 && info)
            applied = info->info.readerOrientation;
        code = transformOf(applied);
        liesOnItsSide |= applied >= 5;
        // The thumbnail of a fax is a portrait, even if its lines are so far apart that it has more columns than rows.
        if (info && liesOnItsSide && shapesDisagree(bitmap, info->info))
            std::swap(info->info.width, info->info.height);
    }

    if (resetTag && (turned || doneByReader))
        setOrientationTag(blocks(), 1);
    if (resetTag) {
        ZOV_METADATA_BLOCK *list = blocks();
        turnRegions(
            &list, info ? QSize(info->info.width, info->info.height) : QSize(bitmap->width, bitmap->height), applied);
    }
    if (int x = 0, y = 0; options->useEXIFDpi && zovExifGetResolution(blocks(), &x, &y)) {
        bitmap->xDpi = x;
        bitmap->yDpi = y;
    }
    if (transform)
        *transform = code;
    return turned;
}
