#include "image/zovfrontend.h"

#include "image/bitmap.h"
#include "image/fittexts.h"
#include "image/pictureload.h"
#include "image/savesettings.h"
#include "libzov/core/pixellayout.h"
#include "libzov/core/storedtexts.h"
#include "libzov/ops/zovops.h"
#include "metadata/xmp/xmppackets.h"

static const uint8_t white[4] = { 255, 255, 255, 255 };

// A mask of pixel types.
static int acceptedTypes(int formatIndex)
{
    ZOV_FORMAT_INFO format;
    if (zovDescribeFormat(formatIndex, &format) < 0)
        return 0;
    int types = 0;
    for (const int16_t *type = format.types; type != std::end(format.types) && *type != -1; ++type)
        types |= *type;
    return types ? types : ZOV_BINARY | ZOV_GREY | ZOV_COLORS | ZOV_ANY_3_BYTES;
}

// The ZovDepthMode that makes the image acceptable, or 0 when it is.
static int depthModeFor(const ZOV_BITMAP &image, int accepted)
{
    const bool trueColor = accepted & ZOV_TRUE_COLOR;
    if ((image.type & ZOV_TRUE_COLOR) ? trueColor : (accepted & image.type))
        return 0;
    if (image.type == ZOV_BINARY && (accepted & ZOV_GREY))
        return ZOV_TO_256_GREYS;
    if (accepted & ZOV_COLORS)
        return ZOV_TO_256_COLORS;
    if (trueColor)
        return ZOV_TO_RGB;
    return accepted & ZOV_GREY ? ZOV_TO_256_GREYS : ZOV_TO_BINARY;
}

static bool isFormat(int format, std::initializer_list<const char *> names)
{
    return std::any_of(
        names.begin(), names.end(), [format](const char *name) { return !qstrcmp(name, zovGetFormatName(format)); });
}

// Some formats take fewer colours than a palette can have, or take them only at one size.
static int fittingDepthMode(const ZOV_BITMAP &image, int format, int mode)
{
    static const struct {
        uint16_t type;
        int16_t colors;
        int mode;
    } depths[] = {
        { ZOV_COLORS, 256, ZOV_TO_256_COLORS },
        { ZOV_COLORS, 216, ZOV_TO_216_COLORS },
        { ZOV_COLORS, 64, ZOV_TO_64_COLORS },
        { ZOV_COLORS, 16, ZOV_TO_16_COLORS },
        { ZOV_COLORS, 8, ZOV_TO_8_COLORS },
        { ZOV_COLORS, 4, ZOV_TO_4_COLORS },
        { ZOV_GREY, 256, ZOV_TO_256_GREYS },
        { ZOV_GREY, 216, ZOV_TO_216_GREYS },
        { ZOV_GREY, 64, ZOV_TO_64_GREYS },
        { ZOV_GREY, 16, ZOV_TO_16_GREYS },
        { ZOV_GREY, 4, ZOV_TO_4_GREYS },
        { ZOV_BINARY, 2, ZOV_TO_BINARY },
    };
    const bool isGrey = mode ? mode <= ZOV_TO_256_GREYS : image.type == ZOV_GREY || image.type == ZOV_BINARY;
    const bool staysAsItIs = !mode && ((image.type & ZOV_TRUE_COLOR) || zovFormatSupportsBitmap(format, &image));
    if (staysAsItIs || mode == ZOV_TO_RGB)
        return mode;
    // The greys of a GROB are several pictures below each other, which only few programs put together.
    if (isFormat(format, { "grob" }))
        return ZOV_TO_BINARY;
    for (const bool greyOnly : { isGrey, false }) {
        for (const auto &depth : depths) {
            ZOV_BITMAP reduced = image;
            reduced.type = depth.type;
            reduced.colorsUsed = depth.colors;
            if (!(greyOnly && depth.type == ZOV_COLORS) && zovFormatSupportsBitmap(format, &reduced))
                return depth.mode;
        }
    }
    return mode;
}

static bool keepsTransparentValues(int format, const ZOV_BITMAP &image)
{
    const bool isOneColor = !image.colorMap || !image.colorMap->hasAlpha;
    return isFormat(format, { "png", "pdf" }) || (isOneColor && isFormat(format, { "gif", "xpm", "ico", "cur" }));
}

// Where transparency can't be kept, white shows through.
static int convertTransparency(ZOV_BITMAP *image, int format, int accepted)
{
    const bool hasAlpha = image->type & ZOV_ANY_ALPHA;
    if ((hasAlpha && (accepted & ZOV_ANY_ALPHA)) || (!hasAlpha && !zovHasTransparentColors(image))
        || (!hasAlpha && keepsTransparentValues(format, *image)))
        return ZOV_OK;
    if (isFormat(format, { "gif" })) {
        const int status = hardenTransparency(image);
        return status ? status : zovChangeColorDepth(image, nullptr, ZOV_TO_256_COLORS, ZOV_DITHER_FLOYD_STEINBERG);
    }
    const bool wasGrey = image->type == ZOV_GREY || image->type == ZOV_BINARY;
    if (!hasAlpha) {
        if (int status = zovChangeColorDepth(image, nullptr, ZOV_TO_RGBA))
            return status;
    }
    if (accepted & ZOV_ANY_ALPHA)
        return ZOV_OK;
    const int status = zovFlattenAlpha(image, nullptr, white);
    return status || !wasGrey ? status : zovChangeColorDepth(image, nullptr, ZOV_TO_256_GREYS);
}

static int convertForWriter(ZOV_BITMAP *image, int format)
{
    const int accepted = acceptedTypes(format);
    if (int status = convertTransparency(image, format, accepted))
        return status;
    if (const int mode = fittingDepthMode(*image, format, depthModeFor(*image, accepted))) {
        const bool dither = mode != ZOV_TO_RGB && mode != ZOV_TO_256_GREYS;
        return zovChangeColorDepth(image, nullptr, mode, dither ? ZOV_DITHER_FLOYD_STEINBERG : ZOV_DITHER_NONE);
    }
    return ZOV_OK;
}

// Colours that no profile explains any more would pass for sRGB.
static bool needsSrgb(const ZOV_BITMAP &image, int format, const ZOV_SAVE_PARAMS &params)
{
    const bool keepsProfile = (params.flags & ZOV_SAVE_KEEP_ICC) && zovFormatStores(format, ZOV_BLOCK_ICC);
    return zovFindIccBlock(image.metadata) && (!keepsProfile || (params.useXyb && isFormat(format, { "jpegli" })));
}

static int convertToSrgb(ZOV_BITMAP *image)
{
    if (image->dataNotOwned) {
        ZOV_BITMAP copy = {};
        if (int status = zovCloneBitmap(image, &copy))
            return status;
        zovDeliverBitmap(&copy, image, nullptr);
    }
    zovConvertIcc(image, nullptr, nullptr, 0, 0, 0);
    return ZOV_OK;
}

static QSize exifThumbnailBox(const ZOV_BITMAP *image)
{
    QSize box(0, 0);
    if (!zovExifGetThumbnailSize(image->metadata, &box.rwidth(), &box.rheight()) || box.isEmpty())
        box = QSize(160, 120);
    const bool disagree = qint64(image->width - image->height) * (box.width() - box.height()) < 0;
    return disagree ? box.transposed() : box;
}

static QByteArray encodeJpeg(const Bitmap &image, int quality)
{
    QByteArray jpeg(image.bytesPerLine() * image.height() + 4096, Qt::Uninitialized);
    int length = jpeg.size();
    const int result = zovJpegEncodeToMemory(image.bits(), image.width(), image.height(), image.bytesPerLine(),
        image.bytesPerPixel(), jpeg.data(), &length, quality);
    return result == 1 ? jpeg.left(length) : QByteArray();
}

static void rebuildExifThumbnail(ZOV_BITMAP *image)
{
    const QSize box = exifThumbnailBox(image);
    ZOV_BITMAP reduced = {};
    if (zovResizeFit(image, &reduced, box.width(), box.height(), ZOV_FIT_KEEP_RATIO, ZOV_RESIZE_TRIANGLE))
        return;
    if (reduced.type == ZOV_BINARY || reduced.type == ZOV_GREY)
        zovChangeColorDepth(&reduced, nullptr, ZOV_TO_256_GREYS);
    else if (reduced.type & ZOV_ANY_ALPHA)
        zovFlattenAlpha(&reduced, nullptr, white);
    else if (reduced.type != ZOV_RGB)
        zovChangeColorDepth(&reduced, nullptr, ZOV_TO_RGB);
    // The thumbnail has no profile of its own, so readers take the picture's.
    const Bitmap thumbnail(&reduced);

    const int largestThumbnail = 65000;
    QByteArray jpeg = encodeJpeg(thumbnail, 80);
    if (jpeg.size() > largestThumbnail)
        jpeg = encodeJpeg(thumbnail, 70);
    if (!jpeg.isEmpty())
        zovExifSetThumbnail(&image->metadata, jpeg.constData(), jpeg.size());
}

// Shares the pixels but owns all else: the caller's metadata may be read on another thread.
static bool borrowPixels(const ZOV_BITMAP *source, ZOV_BITMAP *image)
{
    *image = *source;
    image->dataNotOwned = 1;
    image->metadata = nullptr;
    image->comment = nullptr;
    image->colorMap = source->colorMap ? zovAllocateColorMap(ZOV_COLORS) : nullptr;
    if (image->colorMap)
        *image->colorMap = *source->colorMap;
    zovCopyBitmapProperties(image, source);
    return !source->colorMap || image->colorMap;
}

// A copy of the image in a form that the writer takes.
static int prepareForWriter(const ZOV_BITMAP *bitmap, int format, const ZOV_SAVE_PARAMS *params, ZOV_BITMAP *image)
{
    if (!borrowPixels(bitmap, image))
        return ZOV_NO_MEMORY;
    if (needsSrgb(*image, format, *params)) {
        if (int status = convertToSrgb(image))
            return status;
    }
    if (int status = convertForWriter(image, format))
        return status;
    forgetFurtherPictures(image->metadata);
    // An old thumbnail would go on showing what was cropped away.
    int width, height;
    if (zovExifGetThumbnailSize(image->metadata, &width, &height)
        || (params->rebuildThumbnail && format == zovGetFormatIndexByName("jpeg")))
        rebuildExifThumbnail(image);
    zovExifSetImageSize(image->metadata, image->width, image->height);
    for (const int type : { ZOV_BLOCK_EXIF, ZOV_BLOCK_XMP, ZOV_BLOCK_PHOTOSHOP, ZOV_BLOCK_TEXT_PAIRS }) {
        if (!zovSaveWants(*params, type))
            zovRemoveMetadataBlocks(&image->metadata, type);
    }
    fitTexts(image, format);
    return ZOV_OK;
}

int ZOV::save(const QString &path, const platform::WriteAs &as, const ZOV_BITMAP *bitmap, const ZOV_SAVE_PARAMS *params)
{
    if (!bitmap || !bitmap->data)
        return ZOV_BAD_ARGUMENT;
    if (QDir::isRelativePath(path))
        return ZOV_CANNOT_CREATE;
    const QByteArray nativePath = QFile::encodeName(path);
    const int format = params->formatIndex >= 0 ? params->formatIndex : zovGetWritableFormatByPath(nativePath);
    if (!zovFormatIsWritable(format))
        return ZOV_NO_WRITER;
    ZovScopedBitmap image;
    const int status = prepareForWriter(bitmap, format, params, &image);
    return status ? status : zovSaveBitmapAs(nativePath.constData(), as, &image, params);
}

int ZOV::saveWithSettings(const QString &path, const platform::WriteAs &as, const ZOV_BITMAP *bitmap, int formatIndex,
    const SaveSettings &settings)
{
    if (!bitmap)
        return ZOV_BAD_ARGUMENT;
    if (formatIndex < 0)
        formatIndex = zovGetWritableFormatByPath(QFile::encodeName(path).constData());
    ZOV_SAVE_PARAMS params;
    settings.toZovSaveOptionsEx(&params, formatIndex, bitmap->type, 0);
    return save(path, as, bitmap, &params);
}

int ZOV::saveUnderFreeName(
    const std::function<QString()> &freeName, const std::function<int(const QString &path)> &write)
{
    int status = ZOV_NAME_TAKEN;
    // A share may go on denying that there is a file of that name.
    for (int tries = 0; status == ZOV_NAME_TAKEN && tries < 20; ++tries) {
        const QString path = freeName();
        status = path.isEmpty() ? int(ZOV_CANNOT_CREATE) : write(path);
    }
    return status;
}

void *ZOV::beginMultiPage(const QString &path, const platform::WriteAs &as, int pages, const ZOV_SAVE_PARAMS *params)
{
    void *handle = nullptr;
    return QDir::isRelativePath(path)
            || zovMultiPageBeginAs(&handle, QFile::encodeName(path).constData(), as, pages, params)
        ? nullptr
        : handle;
}

int ZOV::addPage(void *handle, const ZOV_BITMAP *bitmap, const ZOV_SAVE_PARAMS *params)
{
    ZovScopedBitmap image;
    int status = prepareForWriter(bitmap, params->formatIndex, params, &image);
    if (!status)
        status = zovMultiPageAddBitmap(handle, &image, params);
    // The layers of a PSD file, for one, are all in colour.
    if (status == ZOV_TYPE_NOT_WRITABLE && !(status = zovChangeColorDepth(&image, nullptr, zovTrueColorDepth(&image))))
        status = zovMultiPageAddBitmap(handle, &image, params);
    return status;
}
