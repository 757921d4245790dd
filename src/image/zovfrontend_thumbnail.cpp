/*
 * Makes thumbnails of pictures, documents, comics and films. For pictures, thumbnailImage leaves
 * the GUI thread, loadThumbnailAny tries one reader after another down to LoadThumbnail and
 * enhances the result, and the orientation is applied last. Films go through loadVideoThumbnail,
 * which takes one frame or a sheet of four from a shared VideoFrameGenerator, or from other
 * grabbers where the internal player is not used or gives no frame. A bitmap handed out through
 * `out` belongs to the caller, and what is known of a picture goes to `info` beside it.
 */
#include "core/extensions.h"
#include "image/zovfrontend.h"

#include "core/appsettings.h"
#include "core/filetypemanager.h"
#include "core/knownformats.h"
#include "image/documentpreview.h"
#include "image/filedescription.h"
#include "image/films/videoframegenerator.h"
#include "image/films/videograbbers.h"
#include "libzov/core/pixellayout.h"
#include "libzov/ops/zovops.h"
#include "metadata/writing/photometadata.h"
#include "platform/trace.h"
#include "widgets/diskanswer.h"

// Stretches the height until both resolutions are equal, unless that overshoots the box; then the
// width shrinks instead. With 720x240 at 200x100 dpi, the height becomes 200 * 240 / 100 = 480. In
// a box 300 high that is too much, so 240 stays and the width becomes 100 * 720 / 200 = 360, which
// is the same shape. Without both resolutions nothing changes.
static void makePixelsSquare(ZOV_BITMAP *bitmap, int boxHeight)
{
    const qint64 xDpi = bitmap->xDpi, yDpi = bitmap->yDpi;
    if (xDpi <= 0 || yDpi <= 0 || xDpi == yDpi)
        return;
    qint64 width = bitmap->width;
    qint64 height = xDpi * bitmap->height / yDpi;
    if (height > boxHeight) {
        height = bitmap->height;
        width = yDpi * width / xDpi;
    }
    // The divisions can end at 0 for a very thin picture.
    zovResize(bitmap, nullptr, int(qMax<qint64>(width, 1)), int(qMax<qint64>(height, 1)), ZOV_RESIZE_TRIANGLE);
}

// Judges by the mean of each pixel's brightest channel, so a few bright specks do not matter. An
// empty area is not black, since 0 < 0 is false; cutOffBlackBars relies on that where there is no
// bar or one of a single line.
static bool isBlack(const ZOV_BITMAP *bitmap, const QRect &area)
{
    const int darkestGrey = 24; // above the ringing of a coarse JPEG
    qint64 sum = 0;
    for (int y = area.top(); y <= area.bottom(); ++y) {
        for (int x = area.left(); x <= area.right(); ++x) {
            uint8_t color[4] = {};
            zovGetPixelRgba(bitmap, x, y, color);
            sum += std::max({ color[0], color[1], color[2] });
        }
    }
    return sum < qint64(darkestGrey) * area.width() * area.height();
}

// The thumbnail in a camera's file is 4:3 whatever the photo's shape, and filled up with black.
static void cutOffBlackBars(ZOV_BITMAP *bitmap, const ZOV_FILEINFO &file)
{
    const QSize whole(bitmap->width, bitmap->height);
    // For a 160x120 thumbnail of a 6000x4000 photo, the photo takes 160x106 and the bars are 7
    // high. Rows 0 to 5 and 114 to 119 are tested, and 106 rows from row 7 on are kept.
    const QSize photo = QSize(file.width, file.height).scaled(whole, Qt::KeepAspectRatio);
    const QSize bar = (whole - photo) / 2; // rounded up
    const bool upAndDown = bar.height() > bar.width();
    // The line next to the photo is a mixture of both.
    const QSize sure = upAndDown ? QSize(whole.width(), bar.height() - 1) : QSize(bar.width() - 1, whole.height());
    const QPoint otherSide(whole.width() - sure.width(), whole.height() - sure.height());
    // Both sides must be black, or a photo that is dark at one edge would lose a part of itself.
    if (!isBlack(bitmap, QRect(QPoint(), sure)) || !isBlack(bitmap, QRect(otherSide, sure)))
        return;
    const int x = upAndDown ? 0 : bar.width(), y = upAndDown ? bar.height() : 0;
    const ZOV_RECT kept = { x, y, whole.width() - 2 * x, whole.height() - 2 * y };
    if (kept.width > 0 && kept.height > 0)
        zovCrop(bitmap, nullptr, &kept);
}

// Many programs leave a JPEG's thumbnail as it was when they turn the photo. That of a photo which only lies on its
// side may stand upright.
static bool isFromBeforeTurn(const ZOV_BITMAP &thumbnail, const ZOV_FILEINFO &file)
{
    // The product is negative only when one of the two lies and the other stands, as in (160 -
    // 120) * (4000 - 6000). A square gives 0 and passes. Orientations 5 to 8 swap the sides, so a
    // difference is no sign of an old thumbnail there.
    return qint64(thumbnail.width - thumbnail.height) * (file.width - file.height) < 0
        && ZOV::orientationTag(file.metadata) <= 4;
}

// Decodes the picture, corrects its shape and colours, and fills `info` only after that. When the
// load fails, the bitmap is freed and `info` stays as it was.
bool ZOV::LoadThumbnail(
    const QString &path, ZOV_BITMAP *out, int width, int height, const ThumbLoadParams &params, ZovFileInfo &info)
{
    if (QDir::isRelativePath(path)
        || FileTypeManager::instance()->is(
            path, FileTypeManager::Mpeg | FileTypeManager::QuickTime | FileTypeManager::Avi))
        return false;

    // Kept in a variable because the loader gets a bare pointer into it.
    const QByteArray nativePath = QFile::encodeName(path);
    platform::trace("LOAD BITMAP <%s>\n", nativePath.constData());
    ZOV_LOAD_PARAMS request = params.loadParams.zovParams; // borrows the profile paths
    // The bitmap's tell of the thumbnail, which may have got another profile.
    request.flags |= ZOV_LOAD_METADATA_TO_INFO;
    // A reduced picture is asked for only when both sides of the box are known.
    if (!params.fullSize && width > 0 && height > 0)
        request.flags |= ZOV_LOAD_REDUCED;
    request.requestedWidth = width;
    request.requestedHeight = height;

    *out = {};
    ZovFileInfo loaded;
    const int status = zovLoadBitmap(nativePath.constData(), out, &request, &loaded.info);
    platform::trace("ZOV :: LoadThumbnail : %d %d  (%d) \n", out->width, out->height, status);
    if (status || !out->width || !out->height) {
        zovFreeBitmap(out);
        return false;
    }

    // The bars go first, as isFromBeforeTurn compares the shape of what is left.
    if (loaded.info.flags & ZOV_INFO_FROM_THUMBNAIL)
        cutOffBlackBars(out, loaded.info);
    if (loaded.info.flags & ZOV_INFO_FROM_THUMBNAIL && loaded.info.formatIndex == knownFormatIndex(KnownFormat::Jpeg)
        && isFromBeforeTurn(*out, loaded.info)) {
        // The second round has the embedded thumbnail switched off. The bitmap is freed before it,
        // since that call begins by clearing `out` and would lose the pixels.
        ThumbLoadParams withoutThumbnail = params;
        withoutThumbnail.loadParams.zovParams.useEmbeddedThumb = 0;
        zovFreeBitmap(out);
        return LoadThumbnail(path, out, width, height, withoutThumbnail, info);
    }
    if (zovHasTransparentColors(out))
        zovChangeColorDepth(out, nullptr, ZOV_TO_RGBA);
    if (params.correctAspect)
        makePixelsSquare(out, height);
    applyInteropProfile(out, params.loadParams);
    // describeFile reads the blocks in loaded.info, so the bitmap's own can go.
    zovFreeMetadataBlocks(&out->metadata);
    // Many readers tell only of the picture that they have chosen for the thumbnail. Those of photos tell of the file,
    // and photos come in thousands.
    const bool tellsOfFile = loaded.info.formatIndex == knownFormatIndex(KnownFormat::Jpeg) || isCameraRawFile(path)
        || loaded.info.flags & ZOV_INFO_UNREAD;
    // Where this reading fails, what the loader has told must do.
    if (!tellsOfFile && loadInfo(path, info, true))
        return true;
    describeFile(path, loaded.info, loaded.info.metadata, info);
    if (params.loadParams.mergeXmpSidecar)
        describeSidecar(path, info);
    return true;
}

void ZOV::enhanceThumbnail(ZOV_BITMAP *bitmap, const ThumbLoadParams &params)
{
    if (params.useGamma)
        zovGamma(bitmap, nullptr, nullptr, params.gamma);
    if (!params.useSharpen)
        return;
    // Sharpening works on RGB here, so four components become three. Bitmaps with fewer than three
    // stay as they are.
    if (bitmap->components >= 3)
        zovChangeColorDepth(bitmap, nullptr, ZOV_TO_RGB);
    zovSharpen(bitmap, nullptr, nullptr, params.sharpen);
}

bool ZOV::loadThumbnailAny(
    const QString &path, ZOV_BITMAP *out, int width, int height, const ThumbLoadParams &params, ZovFileInfo &info)
{
    *out = {};
    if (QDir::isRelativePath(path))
        return false;
    const ComicCover cover(path);
    const QString picture = cover ? cover.path : path;
    // The first reader that succeeds wins. A document preview counts even if loadInfo fails,
    // because the comma drops its result.
    const bool loaded
        = (FileTypeManager::instance()->is(picture, FileTypeManager::Svg) && loadSvg(picture, out, &info, width))
        || (loadDocumentPreview(picture, out, width, height) && (loadInfo(picture, info, true), true))
        || LoadThumbnail(picture, out, width, height, params, info);
    // Comes after the readers, which have described only the cover picture.
    if (loaded && cover)
        cover.describeComic(info);
    if (loaded)
        enhanceThumbnail(out, params);
    return loaded;
}

QImage ZOV::thumbnailImage(const QString &path, int width, int height, const ThumbLoadParams &params, ZovFileInfo *info)
{
    // The lambda copies the arguments and calls this method again off the GUI thread, where this
    // branch is skipped. Without an answer the image is null and `info` stays as it was.
    if (isGuiThread()) {
        const auto answer = askDisk([=] {
            ZovFileInfo found;
            const QImage image = thumbnailImage(path, width, height, params, &found);
            return std::make_pair(image, found);
        });
        if (answer && info)
            *info = answer->second;
        return answer ? answer->first : QImage();
    }
    ZovScopedBitmap bitmap;
    ZovFileInfo loaded;
    if (!loadThumbnailAny(path, &bitmap, width, height, params, loaded))
        return QImage();
    // The orientation is taken from `loaded`, so this has to precede the move below.
    applyExifOrientation(&bitmap, &loaded);
    if (info)
        *info = std::move(loaded);
    return toImage(&bitmap);
}

static bool usesInternalPlayer(const QString &path)
{
    return AppSettings::instance()->useInternalVideoPlayer
        && FileTypeManager::instance()->is(path, FileTypeManager::Video) && !hasExtension(path, { "mpa", "m4a" });
}

static bool grabWithoutPlayer(const QString &path, ZOV_BITMAP *out, int width, int height, int percent)
{
    const FileTypeManager *types = FileTypeManager::instance();
    // These two grabbers are given no box, so their frame is fitted afterwards, without enlarging
    // a small one. The FFmpeg grabber gets the box itself.
    const bool grabbed
        = (types->is(path, FileTypeManager::Mpeg | FileTypeManager::Avi) && grabVideoFrameAt(path, out, percent))
        || (types->is(path, FileTypeManager::Mpeg) && loadMpegPluginThumbnail(path, out));
    if (!grabbed)
        return grabVideoFrameFfmpeg(path, out, width, height, percent);
    zovResizeFit(out, nullptr, width, height, ZOV_FIT_KEEP_RATIO, ZOV_RESIZE_TRIANGLE);
    return true;
}

static bool loadVideoFrame(VideoFrameGenerator &film, const QString &path, ZOV_BITMAP *out, qint64 *duration,
    const QSize &box, int previousPercent, int percent, const ThumbLoadParams &params)
{
    const int width = box.width(), height = box.height();
    *out = {};
    if (QDir::isRelativePath(path))
        return false;
    // If the player's frame does not make a bitmap, the other grabbers get their turn.
    if (!usesInternalPlayer(path)
        || !ZOV::fromImage(film.frameBetween(path, previousPercent, percent, duration, nullptr), out))
        return grabWithoutPlayer(path, out, width, height, percent);

    zovResizeFit(out, nullptr, width, height, ZOV_FIT_KEEP_RATIO | ZOV_FIT_ENLARGE, ZOV_RESIZE_TRIANGLE);
    zovRemoveAlpha(out, nullptr);
    if (params.loadParams.mergeXmpSidecar)
        joinSidecar(path, sidecarOf(path), &out->metadata);
    return true;
}

bool ZOV::loadVideoThumbnail(const QString &path, ZOV_BITMAP *out, qint64 *duration, int width, int height, int percent,
    bool fourFrames, const ThumbLoadParams &params)
{
    // Cleared first, since the grabbers without the player are not handed the duration.
    if (duration)
        *duration = 0;
    // One generator serves all the frames of a sheet.
    VideoFrameGenerator film;
    if (!fourFrames)
        return loadVideoFrame(film, path, out, duration, QSize(width, height), -1, percent, params);

    ZovScopedBitmap first;
    if (!loadVideoFrame(film, path, &first, duration, QSize(width / 2, height / 2), -1, percent, params))
        return false;
    // The first frame sets the size of the cells. A 16:9 film in a 320x320 box gives 160x90, so
    // the sheet becomes 320x180 and not square.
    const QSize cell(first.width, first.height);
    if (!zovAllocateBitmap(out, ZOV_RGB, 4, 2 * cell.width(), 2 * cell.height()))
        return false;
    // The blocks change their owner; the null left behind keeps `first` from freeing them.
    out->metadata = std::exchange(first.metadata, nullptr);
    zovBlendBitmap(&first, nullptr, out, 0, 0, 255, true);

    for (int quarter = 1; quarter < 4; ++quarter) {
        ZovScopedBitmap frame;
        // This is the place of the frame before. With percent 10 the pairs are 10 and 25, 25 and
        // 50, 50 and 75. With percent 30 the first pair is 0 and 25, as 30 would lie behind the
        // wanted place.
        const int previous = quarter == 1 && percent < 25 ? percent : 25 * (quarter - 1);
        // A frame that fails leaves its cell as it was allocated, and the sheet still counts as
        // loaded.
        if (!loadVideoFrame(film, path, &frame, nullptr, cell, previous, 25 * quarter, ThumbLoadParams()))
            continue;
        // Quarter 1 is top right, 2 bottom left and 3 bottom right. A smaller frame is centred in
        // its cell: 150 wide in 160 starts 5 further in.
        const int x = quarter % 2 * cell.width() + (cell.width() - frame.width) / 2;
        const int y = quarter / 2 * cell.height() + (cell.height() - frame.height) / 2;
        zovBlendBitmap(&frame, nullptr, out, x, y, 255, true);
    }
    return true;
}
