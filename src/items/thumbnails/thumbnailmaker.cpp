/*
 * Makes small pictures of files by trying one way after another: the video loader for videos, the
 * general loader, then the system's own thumbnail. ThumbnailSettings copies the user's options
 * beforehand, and ThumbnailMaker adds a progress callback that ends a load once the caller's flag
 * is set. File information is filled in along the way or read separately when no loader brought
 * it. Turning the picture upright is a separate step for the caller.
 */
#include "items/thumbnails/thumbnailmaker.h"

#include "core/filetypemanager.h"
#include "core/mythumbsettings.h"
#include "core/viewsettings.h"
#include "disk/archive/archivefeed.h"
#include "image/loadoptions.h"
#include "image/zovfrontend.h"
#include "libzov/ops/zovops.h"
#include "platform/shell.h"
#include "platform/trace.h"

#include <QTextStream>

ThumbLoadParams makePreviewLoadParams()
{
    const LoadOptions &options = *LoadOptions::instance();
    ThumbLoadParams params;
    params.loadParams = LoadParams(LoadParams::Viewing | LoadParams::ConvertIcc);
    ZOV_LOAD_PARAMS &record = params.loadParams.zovParams;
    // Of the flags that LoadParams has set, just the one for damaged files is kept.
    record.flags = (record.flags & ZOV_LOAD_ACCEPT_DAMAGED) | ZOV_LOAD_COMMENT | ZOV_LOAD_METADATA;
    if (!options.useAlpha)
        record.flags |= ZOV_LOAD_NO_ALPHA;
    if (options.useOrgIfSmaller)
        record.flags |= ZOV_LOAD_THUMBNAIL_MUST_FILL_BOX;
    if (options.useHighQuality)
        record.scaleMethod = ZOV_SCALE_HIGH_QUALITY;
    record.useEmbeddedThumb = options.useEmbeddedThumb;
    record.bestIcon = 1;
    record.icoIn32Bits = 1;
    // A gamma of 0.01 or less switches the correction off, even when the option is on.
    params.useGamma = options.useGamma && options.gamma > 0.01;
    params.gamma = options.gamma;
    params.useSharpen = options.useSharpen && options.sharpen > 0;
    params.sharpen = options.sharpen;
    params.fullSize = options.GIFFullLoading;
    params.correctAspect = ViewSettings::instance()->adjustZoomDpi;
    return params;
}

ThumbnailSettings::ThumbnailSettings()
    : params(makePreviewLoadParams())
    , videoFramePercent(LoadOptions::instance()->videoFrameP)
{
    const MyThumbSettings &browser = *MyThumbSettings::instance();
    const QColor *colors = browser.folderColor;
    const QColor background
        = browser.appearance.useThumbBackColor ? browser.appearance.thumbBackColor : QColor(Qt::white);
    // Filled by position: the order must match the fields of FolderIconColors.
    folderColors = { colors[0], colors[1], colors[2], colors[3], colors[4], background };
    fourVideoFrames = browser.use4VideoThumb;
    fourFolderPictures = browser.use4Thumb;
    thumbnailFilter = browser.view.thumbnailFilter;
    storeThumbnails = browser.catalog.thumbInDB;
    metadataOptions = browser.metadataOptions;
}

static int thumbnailCancelCallback(int, int, void *cancelled)
{
    if (!*static_cast<const std::atomic<bool> *>(cancelled))
        return 0;
    platform::trace("### thumbnail crack\n");
    return 1;
}

// Settings and flag are kept by reference, and the load parameters hold the flag's address, so
// both must outlive the maker. The callback only reads the flag, which makes the const_cast
// harmless.
ThumbnailMaker::ThumbnailMaker(const ThumbnailSettings &settings, const QSize &box, const std::atomic<bool> &cancelled)
    : settings(settings)
    , box(box)
    , cancelled(cancelled)
    , params(settings.params)
{
    params.loadParams.zovParams.flags |= ZOV_LOAD_SHOW_DAMAGED; // as the viewer does
    params.loadParams.zovParams.progress = thumbnailCancelCallback;
    params.loadParams.zovParams.progressData = const_cast<std::atomic<bool> *>(&cancelled);
}

bool ThumbnailMaker::drawText(const QString &path, ZOV_BITMAP *out) const
{
    if (!FileTypeManager::instance()->is(path, FileTypeManager::Text))
        return false;
    QFile file(path);
    // An empty box gives a null image, which is turned down below before anything is painted.
    QImage page(box, QImage::Format_RGB32);
    // Opening a pipe would wait for its writer.
    if (page.isNull() || !QFileInfo(path).isFile() || !file.open(QIODevice::ReadOnly))
        return false;
    page.fill(Qt::white);
    QPainter painter(&page);
    QFont font;
    font.setPointSize(7);
    painter.setFont(font);
    painter.setPen(Qt::black);
    painter.drawText(page.rect(), Qt::AlignLeft | Qt::AlignTop, QTextStream(&file).read(4096));
    // Ends the painting before the page is converted.
    painter.end();
    return ZOV::fromImage(page, out);
}

static bool shellThumbnail(const QString &path, const QSize &box, ZOV_BITMAP *out)
{
    QImage picture = platform::systemThumbnail(path, box);
    // The system may return more than the box holds. Pictures are shrunk but not enlarged: 256 x
    // 128 becomes 160 x 80 in a box of 160 x 120.
    if (picture.width() > box.width() || picture.height() > box.height())
        picture = picture.scaled(box, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    if (picture.isNull())
        return false;
    // Transparent parts become white.
    QImage opaque(picture.size(), QImage::Format_RGB32);
    opaque.fill(Qt::white);
    QPainter(&opaque).drawImage(opaque.rect(), picture);
    return ZOV::fromImage(opaque, out);
}

bool ThumbnailMaker::loadAny(const QString &path, ZOV_BITMAP *out, ZovFileInfo &info) const
{
    return ZOV::loadThumbnailAny(path, out, box.width(), box.height(), params, info);
}

// Takes over the temporary file and removes it whether the load succeeds, fails or is cancelled.
// An empty name means that there is no file.
bool ThumbnailMaker::loadAndRemove(const QString &temporaryFile, ZOV_BITMAP *out, ZovFileInfo &info) const
{
    if (temporaryFile.isEmpty())
        return false;
    const bool loaded = loadAny(temporaryFile, out, info);
    // Has to happen before the file is removed.
    if (!loaded && !cancelled)
        ZOV::loadInfo(temporaryFile, info, true);
    QFile::remove(temporaryFile);
    return loaded;
}

bool ThumbnailMaker::loadVideo(const QString &path, ZOV_BITMAP *out, ZovFileInfo &info) const
{
    qint64 duration = 0;
    if (!ZOV::loadVideoThumbnail(path, out, &duration, box.width(), box.height(), settings.videoFramePercent,
            settings.fourVideoFrames, params))
        return false;
    // Comes before the duration is set, because it fills `info` anew.
    ZOV::loadInfo(path, info, true);
    if (duration > 0)
        info.duration = duration;
    return true;
}

bool ThumbnailMaker::createThumbnail(
    const QString &path, ArchiveFeed *archive, ZOV_BITMAP *out, ZovFileInfo &info) const
{
    if (archive)
        return loadAndRemove(archive->take(path, cancelled), out, info);
    const uint kind = FileTypeManager::instance()->typeOf(path);
    // The first way that works ends the chain. The system's thumbnail cannot be cut short by the
    // flag, so it is not begun after a cancel.
    const bool made = ((kind & FileTypeManager::Video) && loadVideo(path, out, info)) || loadAny(path, out, info)
        || (!cancelled && shellThumbnail(path, box, out));
    // A picture of which the disk gave only a part counts as unread, also when its beginning can be read again.
    const bool brokeOff = made && (info.info.flags & ZOV_INFO_UNREAD);
    // Needed when the picture came from the system or not at all. After a broken read it is left
    // out, as a second try could succeed and hide ZOV_INFO_UNREAD.
    if (!info.wasRead() && !brokeOff && !cancelled)
        ZOV::loadInfo(path, info, true);
    return made;
}

bool turnThumbnailUpright(ZOV_BITMAP *bitmap, ZovFileInfo &info, const QSize &box, int *transform)
{
    if (!ZOV::applyExifOrientation(bitmap, &info, false, transform))
        return false;
    // A quarter turn swaps the sides: 160 x 120 becomes 120 x 160, which a box of 160 x 120 holds
    // only as 90 x 120.
    if (bitmap->width > box.width() || bitmap->height > box.height())
        zovResizeFit(bitmap, nullptr, box.width(), box.height(), ZOV_FIT_KEEP_RATIO, ZOV_RESIZE_TRIANGLE);
    return true;
}
