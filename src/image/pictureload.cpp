/*
 * Loads a picture for a given use, from its file or from a bitmap already held, and can tell its
 * size beforehand. loadPicture() picks the source and then makes the pixels square;
 * askForPicture() wraps it for callers that wait for the disk. loadFromFile() reads the header
 * first, to decide on a reduced load, and afterwards develops raw files or redraws pictures that
 * came out too small. readPictureInfo() has to repeat the size rules of loading, so a change to
 * one side needs the other as well. The rest are helpers for colour, transparency and profiles.
 */
#include "image/pictureload.h"

#include "core/knownformats.h"
#include "core/viewsettings.h"
#include "image/display/displaycolor.h"
#include "image/drawings.h"
#include "image/loadoptions.h"
#include "image/zovfrontend.h"
#include "libzov/core/pixellayout.h"
#include "metadata/xmp/xmppackets.h"
#include "widgets/diskanswer.h"

#include <QTemporaryFile>

// 0 if the file is no document or has no usable resolution. The whole inches decide: 842 points at
// 72 per inch are 11 and give 300, 1191 are 16 and give 150, 5000 are 69 and give 0.
int paperDpi(const ZOV_FILEINFO &file)
{
    if (!(file.holds & ZOV_HOLDS_DOCUMENT) || file.xDpi <= 0)
        return 0;
    const int inches = qMax(file.width, file.height) / file.xDpi;
    const int a4 = 12, largestPaper = 47;
    // What is larger than any paper is a photo with a pixel for each point.
    return inches <= a4 ? 300 : inches <= largestPaper ? 150 : 0;
}

QSize uprightSize(const ZovFileInfo &file)
{
    const QSize size(file.info.width, file.info.height);
    // Orientations 5 to 8 include a quarter turn and so swap the sides; 1 to 4 don't. If the
    // loader has already turned the picture, its size is upright as it is.
    const bool turned = LoadOptions::instance()->useEXIFRotation && !(file.info.flags & ZOV_INFO_ORIENTATION_APPLIED)
        && ZOV::orientationTag(file.info.metadata) > 4;
    return turned ? size.transposed() : size;
}

QSize sizeInSquarePixels(const QSize &size, int xDpi, int yDpi)
{
    if (xDpi <= 0 || yDpi <= 0 || xDpi == yDpi || !ViewSettings::instance()->adjustZoomDpi)
        return size;
    // Stretches the side with the lower resolution, so no pixels are given up: 1728 x 1100 at 204
    // x 98 dpi becomes 1728 x 2290.
    return xDpi > yDpi ? QSize(size.width(), qRound(double(size.height()) * xDpi / yDpi))
                       : QSize(qRound(double(size.width()) * yDpi / xDpi), size.height());
}

bool tellsPrintSize(int dpi)
{
    constexpr int mostOfScreens = 96;
    return dpi > mostOfScreens;
}

static qint64 pixelsOf(const QSize &size)
{
    // In 64 bits, as 50000 x 50000 is already beyond an int.
    return qint64(size.width()) * size.height();
}

bool hasClearlyFewerPixels(const QSize &picture, const QSize &full)
{
    // Means less than four fifths. Nine tenths of each side are 81 percent of the pixels and pass
    // as enough. If `full` is empty, the answer is false.
    return 5 * pixelsOf(picture) < 4 * pixelsOf(full);
}

void developRaw(const QString &path, LoadParams *load)
{
    // Undoes each shortcut to a smaller picture before the mode from the settings is set, so that
    // what setRawMode() writes isn't cleared again.
    load->zovParams.flags &= ~(ZOV_LOAD_RAW_PREVIEW | ZOV_LOAD_REDUCED);
    load->zovParams.useEmbeddedThumb = load->zovParams.rawFullSize = 0;
    LoadParams::setRawMode(path, LoadOptions::instance()->RAWFlag, &load->zovParams);
}

static int makePixelsSquare(ZOV_BITMAP *picture)
{
    const QSize size(picture->width, picture->height);
    const QSize square = sizeInSquarePixels(size, picture->xDpi, picture->yDpi);
    if (square == size)
        return ZOV_OK;
    // Both get the higher resolution, which matches the side that isn't stretched. A second call
    // then finds nothing to do.
    picture->xDpi = picture->yDpi = qMax(picture->xDpi, picture->yDpi);
    // Resizing mixes neighbouring pixels, which makes no sense for palette indices or single bits.
    const int status = makeTrueColor(picture);
    return status ? status : zovResize(picture, nullptr, square.width(), square.height(), ZOV_RESIZE_TRIANGLE);
}

static LoadParams paramsFor(const PictureSource &source, const PictureUse &use, const ZOV_FILEINFO &file)
{
    LoadParams load = LoadParams::forViewer(source.path);
    load.applyOrientation = true;
    load.mergeXmpSidecar = use.withSidecar;
    ZOV_LOAD_PARAMS &record = load.zovParams;
    record.flags |= ZOV_LOAD_METADATA_TO_INFO;
    // A negative page asks for the best icon; the index is then 0.
    record.imageIndex = qMax(source.page, 0);
    record.bestIcon = source.page < 0;
    record.pdfDpi = uint16_t(qMax<int>(record.pdfDpi, paperDpi(file)));
    record.iccFlags &= ~ZOV_ICC_CONVERT;
    if (use.colors == LoadColors::Srgb) {
        record.iccFlags |= ZOV_ICC_USE | ZOV_ICC_CONVERT;
        // The record owns this path, so it is freed here and set to null, lest it be freed twice.
        free(std::exchange(record.outputProfile, nullptr)); // the monitor's, with some settings
    }
    return load;
}

// The header tells only about the first picture, and of an icon file about the best.
static bool isFirstPicture(const PictureSource &source)
{
    return source.page <= 0 && !isIconContainerFile(source.path);
}

static QSize sizeInBox(const QSize &size, const QSize &box, bool fills)
{
    // 400 x 300 in a box of 100 x 100 becomes 100 x 75, or 133 x 100 if it has to fill the box.
    return size.scaled(box, fills ? Qt::KeepAspectRatioByExpanding : Qt::KeepAspectRatio);
}

static int loadFromFile(const PictureSource &source, const PictureUse &use, ZOV_BITMAP *picture, ZovFileInfo *info)
{
    ZovFileInfo file;
    ZOV::loadInfo(source.path, file, true);
    LoadParams load = paramsFor(source, use, file.info);
    // Stays the full size without a box, and the raw check below then measures against that. If
    // the header gave no size, it is empty and no reduction is asked for.
    QSize needed(file.info.width, file.info.height);
    if (!use.box.isEmpty() && !needed.isEmpty() && isFirstPicture(source)) {
        // Half as large again, so that the last step still smooths. It may have to be turned, so the box counts in both
        // directions, and where the pixels aren't square, its shape is still another.
        const int side = qMax(use.box.width(), use.box.height()) * 3 / 2 + 1;
        const QSize whole = needed;
        // Never larger than the picture, and at least one pixel each way, as a very flat picture
        // would otherwise be rounded to nothing.
        needed = sizeInBox(whole, { side, side }, use.fillsBox || file.info.xDpi != file.info.yDpi)
                     .expandedTo({ 1, 1 })
                     .boundedTo(whole);
        // Reduces only if half the size is enough. For a box of 1000 x 800 the side is 1501: 6000
        // x 4000 needs 1501 x 1000 and is reduced, while 2800 x 2100 is loaded whole.
        if (needed.width() * 2 <= whole.width()) {
            load.zovParams.flags |= ZOV_LOAD_REDUCED;
            load.zovParams.requestedWidth = needed.width();
            load.zovParams.requestedHeight = needed.height();
        }
    }
    if (int status = ZOV::load(source.path, picture, load, info))
        return status;

    const QSize loaded(picture->width, picture->height);
    // The load may have delivered an embedded preview. Developing takes its place only if that is
    // clearly larger, so a failure or a small result costs nothing but time.
    if (isCameraRawFile(source.path) && hasClearlyFewerPixels(loaded, needed)) {
        developRaw(source.path, &load);
        ZovScopedBitmap developed;
        ZovFileInfo developedInfo;
        // What can't be developed has its preview alone.
        if (!ZOV::load(source.path, &developed, load, &developedInfo)
            && hasClearlyFewerPixels(loaded, { developed.width, developed.height })) {
            // Swaps only the plain record, so `developed` now holds the preview and frees it at
            // the end of the block.
            std::swap<ZOV_BITMAP>(*picture, developed);
            *info = std::move(developedInfo);
        }
    }
    // A printer asks for four times as many, which nobody sees.
    const int sharpSide = 3600; // A4 with 300 dots per inch, and about the largest screen
    // The size at which the picture will be shown, enlarged if need be: 600 x 400 for a box of
    // 3000 x 2000 has clearly too few pixels and is drawn anew.
    QSize drawn = sizeInBox(loaded, use.box, use.fillsBox);
    if (qMax(drawn.width(), drawn.height()) > sharpSide)
        drawn.scale(sharpSide, sharpSide, Qt::KeepAspectRatio);
    if (!use.box.isEmpty() && hasClearlyFewerPixels(loaded, drawn))
        redrawInSize(source.path, qMax(source.page, 0), drawn, picture);
    return ZOV_OK;
}

static int copyHeldPicture(const PictureSource &source, const PictureUse &use, ZOV_BITMAP *picture)
{
    if (int status = zovCloneBitmap(source.bitmap.zovBitmap(), picture))
        return status;
    // Pictures in the metadata show what a file holds, and these pixels are in none.
    forgetOldPictures(&picture->metadata);
    // Pixels without a profile are left as they are. A failed conversion isn't reported; the
    // picture still counts as loaded.
    if (use.colors == LoadColors::Srgb && zovFindIccBlock(picture->metadata))
        zovConvertIcc(picture, nullptr, "*sRGB", 0, 0, 0);
    return ZOV_OK;
}

// What `picture` held before is overwritten, not freed, so it has to be empty or uninitialized. On
// success the caller owns it; on failure it is freed and `info`, which may be null, stays
// untouched.
int loadPicture(const PictureSource &source, const PictureUse &use, ZOV_BITMAP *picture, ZovFileInfo *info)
{
    *picture = {};
    ZovFileInfo loaded = source.info;
    int status
        = source.bitmap.isNull() ? loadFromFile(source, use, picture, &loaded) : copyHeldPicture(source, use, picture);
    if (!status && use.squarePixels)
        status = makePixelsSquare(picture);
    if (status)
        zovFreeBitmap(picture);
    else if (info)
        *info = std::move(loaded);
    return status;
}

Bitmap askForPicture(const PictureSource &source, const PictureUse &use, ZovFileInfo *info)
{
    // Captures copies, so the work doesn't depend on the caller's objects.
    const auto answer = askDisk([=] {
        ZOV_BITMAP picture;
        std::pair<Bitmap, ZovFileInfo> loaded;
        if (!loadPicture(source, use, &picture, &loaded.second))
            loaded.first = Bitmap(&picture, &loaded.second);
        return loaded;
    });
    // An answer can also be a failed load: the bitmap is null then, and `info` is overwritten with
    // an empty record.
    if (answer && info)
        *info = answer->second;
    return answer ? answer->first : Bitmap();
}

bool readPictureInfo(const PictureSource &source, const PictureUse &use, ZovFileInfo *info)
{
    // Refers into `*info`, so it sees everything that is filled in there below.
    ZOV_FILEINFO &file = info->info;
    *info = source.info;
    if (!source.bitmap.isNull()) {
        info->setFromBitmap(source.bitmap);
    } else {
        ZOV::loadInfo(source.path, *info, true);
        // The resolutions belong to the sides and are swapped along with them.
        if (const QSize upright = uprightSize(*info); upright.width() != file.width) {
            std::swap(file.width, file.height);
            std::swap(file.xDpi, file.yDpi);
        }
        const int dpi = qMax<int>(LoadOptions::instance()->PDFDpi, paperDpi(file));
        if (paperDpi(file)) {
            // The old resolutions are needed for both sides before they are replaced. A page of
            // 595 x 842 at 72 dpi becomes 2479 x 3508 at 300.
            file.width = qRound(double(file.width) * dpi / file.xDpi);
            file.height = qRound(double(file.height) * dpi / file.yDpi);
            file.xDpi = file.yDpi = int16_t(dpi);
        }
        // Comics and a few formats tell their size only when they are loaded.
        if (file.width <= 0 || file.height <= 0 || !isFirstPicture(source)) {
            ZovScopedBitmap whole;
            if (loadPicture(source, use, &whole, info))
                return false;
            // loadPicture() has applied `use` already, so this returns before the squaring below.
            info->setFromBitmap(Bitmap(&whole));
            return true;
        }
    }
    if (use.squarePixels) {
        // The same calculation as in makePixelsSquare(), here for the numbers alone.
        const QSize square = sizeInSquarePixels({ file.width, file.height }, file.xDpi, file.yDpi);
        file.width = square.width();
        file.height = square.height();
        file.xDpi = file.yDpi = qMax(file.xDpi, file.yDpi);
    }
    return true;
}

int makeTrueColor(ZOV_BITMAP *bitmap)
{
    // Grey pictures stay grey; only single bits and palettes are converted.
    if (!(bitmap->type & (ZOV_BINARY | ZOV_COLORS)))
        return ZOV_OK;
    return zovChangeColorDepth(bitmap, nullptr, zovTrueColorDepth(bitmap));
}

int hardenTransparency(ZOV_BITMAP *image)
{
    if (int status = zovChangeColorDepth(image, nullptr, ZOV_TO_RGBA))
        return status;
    for (int y = 0; y < image->height; ++y) {
        uint8_t *pixel = zovRow(image, y), *const end = pixel + size_t(image->width) * 4;
        for (; pixel < end; pixel += 4) {
            // Blends with white before the alpha is overwritten, as the formula needs the old one:
            // a value of 100 with alpha 200 becomes 133 and opaque, and black with alpha 100
            // becomes 155 and transparent.
            for (int k = 0; k < 3; ++k)
                pixel[k] = uint8_t((pixel[k] * pixel[3] + 255 * (255 - pixel[3])) / 255);
            pixel[3] = pixel[3] < 128 ? 0 : 255;
        }
    }
    return ZOV_OK;
}

void takeProfileOf(const ZOV_BITMAP &host, ZOV_BITMAP *guest)
{
    const ZOV_METADATA_BLOCK *profile = zovFindIccBlock(host.metadata);
    if (!profile && !zovFindIccBlock(guest->metadata))
        return;
    // The library takes profiles by their names.
    QTemporaryFile file;
    // flush() matters because the library opens the file by its name and would miss buffered
    // bytes. If writing fails, `guest` stays as it is. The file is deleted when `file` goes out of
    // scope, so it has to live until the conversion is done.
    if (profile
        && !(file.open() && file.write((const char *)profile->data, profile->size) == profile->size && file.flush()))
        return;
    zovConvertIcc(guest, nullptr, QFile::encodeName(file.fileName()).constData(), 0, 0, 0);
}

QColor inProfileOf(const ZOV_BITMAP &host, const QColor &color)
{
    // Null for an invalid colour or if no transform is made; the colour then comes back unchanged.
    // Otherwise the transform belongs to this function, which deletes it after the one pixel.
    const ColorTransform transform = color.isValid() ? createPaintTransform(host.metadata) : nullptr;
    if (!transform)
        return color;
    QRgb pixel = color.rgba();
    applyDisplayTransform(transform, &pixel, 1);
    deleteDisplayTransform(transform);
    return QColor::fromRgba(pixel);
}
