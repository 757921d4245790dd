/*
 * Builds the colour transforms for showing an image and for painting into it, and holds the pixel
 * helpers that the renderer and the scaler share. A transform is made once from two profiles,
 * applied to rows or colour tables, and must be freed by its owner with deleteDisplayTransform().
 * Pixels have to be packed into Qt's words before a transform or a gamma table is applied, since
 * both work on those in place.
 */
#include "image/display/displaycolor.h"

#include "core/appsettings.h"
#include "image/bitmap.h"
#include "image/loadoptions.h"

#include <cmath>
#include <lcms2.h>

using ProfilePointer = std::unique_ptr<void, cmsBool (*)(cmsHPROFILE)>;

// An empty name means sRGB.
static cmsHPROFILE openProfile(const QString &path)
{
    return zovOpenIccProfileByName(QFile::encodeName(path).constData());
}

static cmsHPROFILE openInputProfile(const Bitmap &bitmap, const LoadOptions &options)
{
    enum { AssumeNothing = 0, AssumeSrgb = 1 };
    // An embedded profile takes precedence over the settings. If it cannot be opened there is no
    // fall back to the default, and the image is shown without a transform.
    if (zovFindIccBlock(bitmap.metadata()))
        return zovOpenIccProfileFromBlocks(bitmap.metadata());
    if (options.ICCRGBDefault == AssumeSrgb)
        return openProfile(QString());
    // The empty name is caught here, because openProfile() would take it for sRGB.
    if (options.ICCRGBDefault == AssumeNothing || options.ICCRGBDefaultProfile.isEmpty())
        return nullptr;
    return openProfile(options.ICCRGBDefaultProfile);
}

// Rows are transformed in place, which leaves their alpha bytes as they are.
static const cmsUInt32Number layout = Q_BYTE_ORDER == Q_LITTLE_ENDIAN ? TYPE_BGRA_8 : TYPE_ARGB_8;
// A grey profile reads one of the three equal bytes of a grey pixel.
static const cmsUInt32Number greyLayout = COLORSPACE_SH(PT_GRAY) | CHANNELS_SH(1) | BYTES_SH(1) | EXTRA_SH(3)
    | SWAPFIRST_SH(Q_BYTE_ORDER == Q_LITTLE_ENDIAN ? 0 : 1);

ColorTransform createDisplayTransform(const Bitmap &bitmap)
{
    const LoadOptions &options = *LoadOptions::instance();
    // Black and white are the same in every profile.
    if (bitmap.isNull() || bitmap.type() == ZOV_BINARY || !options.useICCProfile
        || AppSettings::instance()->forceIccConvert)
        return nullptr;
    // The profiles are needed only while the transform is created; Little CMS lets them be closed
    // afterwards.
    const ProfilePointer input(openInputProfile(bitmap, options), cmsCloseProfile);
    if (!input)
        return nullptr;
    const ProfilePointer output(
        openProfile(options.useSystemICC ? AppSettings::displayProfile() : options.ICCProfile), cmsCloseProfile);
    if (!output)
        return nullptr;
    // A grey image may carry an RGB profile; its pixels then go in as colours with three equal
    // parts. Where the layout does not fit the profile's colour space, as with inks, Little CMS
    // answers null.
    const bool isGrey = bitmap.type() == ZOV_GREY && cmsGetColorSpace(input.get()) == cmsSigGrayData;
    return cmsCreateTransform(input.get(), isGrey ? greyLayout : layout, output.get(), layout,
        cmsUInt32Number(options.ICCIntent), options.ICCBPC ? cmsFLAGS_BLACKPOINTCOMPENSATION : 0);
}

// Looks at the embedded profile alone, not at the settings or their default profile.
ColorTransform createPaintTransform(const ZOV_METADATA_BLOCK *metadata)
{
    if (!zovFindIccBlock(metadata))
        return nullptr;
    const ProfilePointer input(openProfile(QString()), cmsCloseProfile);
    const ProfilePointer output(zovOpenIccProfileFromBlocks(metadata), cmsCloseProfile);
    // Scanners' profiles lead one way only.
    return input && output && cmsGetColorSpace(output.get()) == cmsSigRgbData
        ? cmsCreateTransform(input.get(), layout, output.get(), layout, INTENT_PERCEPTUAL, 0)
        : nullptr;
}

void deleteDisplayTransform(ColorTransform transform)
{
    if (transform)
        cmsDeleteTransform(transform);
}

void applyDisplayTransform(ColorTransform transform, QRgb *pixels, int count)
{
    // The count is in pixels. Both input layouts step by four bytes like the output, which is what
    // allows the same buffer for both.
    if (transform)
        cmsDoTransform(transform, pixels, pixels, cmsUInt32Number(count));
}

GammaTable::GammaTable(double gamma, double tolerance)
    : active(gamma > 0.001 && std::abs(gamma - 1) > tolerance)
{
    // Gamma 2 lifts level 64 to sqrt(64 / 255) * 255 + 0.5 = 128, while 0 and 255 stay where they
    // are. An inactive table is left at zero, so apply() must not use it.
    for (int i = 0; active && i < 256; ++i)
        table[i] = uchar(std::pow(i / 255.0, 1 / gamma) * 255 + 0.5);
}

void GammaTable::apply(QRgb *pixels, int count) const
{
    for (QRgb *pixel = pixels; active && pixel < pixels + count; ++pixel)
        *pixel = qRgba(table[qRed(*pixel)], table[qGreen(*pixel)], table[qBlue(*pixel)], qAlpha(*pixel));
}

QVector<QRgb> indexColors(const Bitmap &bitmap, bool useTransparentIndex)
{
    QVector<QRgb> colors(256);
    const ZOV_COLORMAP *map = bitmap.paletteData();
    if (!map) {
        // At least two levels, or the division below would be by zero. With 16 levels, index 5
        // becomes 5 * 255 / 15 = 85 in all three channels.
        const int levels = qBound(2, bitmap.colorCount(), 256);
        for (int i = 0; i < levels; ++i)
            colors[i] = 0xFF000000 | QRgb(i * 255 / (levels - 1)) * 0x010101;
        return colors;
    }
    for (int i = 0; i < 256; ++i)
        colors[i] = qRgba(map->red[i], map->green[i], map->blue[i], map->hasAlpha ? map->alpha[i] : 255);
    const int transparent = bitmap.transparentIndex();
    // Clears just the alpha, so the colour is still there for a caller who ignores transparency.
    // Grey images have returned above and have no transparent index here.
    if (useTransparentIndex && transparent >= 0 && transparent < 256)
        colors[transparent] &= RGB_MASK;
    return colors;
}

void packPixels(const uchar *source, int bytesPerPixel, bool keepAlpha, QRgb *target, int count)
{
    if (bytesPerPixel == 4 && keepAlpha) {
        for (int x = 0; x < count; ++x, source += 4)
            target[x] = qRgba(source[0], source[1], source[2], source[3]);
    } else {
        // Also the way for four bytes without alpha: the step skips the fourth, and qRgb() sets
        // the opaque alpha that Format_RGB32 expects.
        for (int x = 0; x < count; ++x, source += bytesPerPixel)
            target[x] = qRgb(source[0], source[1], source[2]);
    }
}

QImage checkerTile(const QColor &light, const QColor &dark, int size)
{
    QImage tile(2 * size, 2 * size, QImage::Format_RGB32);
    tile.fill(light);
    QPainter painter(&tile);
    painter.fillRect(0, 0, size, size, dark);
    painter.fillRect(size, size, size, size, dark);
    return tile;
}
