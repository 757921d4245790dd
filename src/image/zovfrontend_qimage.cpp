#include "image/zovfrontend.h"

#include "image/bitmap.h"
#include "image/display/displaycolor.h"
#include "libzov/core/pixellayout.h"

#include <cstring>

static void copyRows(const QImage &image, ZOV_BITMAP *out)
{
    const int length = qMin(image.bytesPerLine(), out->bytesPerLine);
    for (int y = 0; y < image.height(); ++y)
        memcpy(zovRow(out, y), image.constScanLine(y), length);
}

static bool allocateFor(const QImage &image, int type, ZOV_BITMAP *out)
{
    return zovAllocateBitmap(out, type, 4, image.width(), image.height());
}

static bool isBlackAndWhite(const QImage &bits)
{
    const QVector<QRgb> colors = bits.colorTable();
    constexpr QRgb black = 0xFF000000, white = 0xFFFFFFFF;
    return colors.isEmpty()
        || (colors.size() == 2 && qMin(colors[0], colors[1]) == black && qMax(colors[0], colors[1]) == white);
}

static bool fromMonochrome(const QImage &image, ZOV_BITMAP *out)
{
    QImage mono = image.convertToFormat(QImage::Format_Mono);
    // In the library a set bit is white, whatever Qt's colour table says.
    if (mono.colorCount() == 2 && qGray(mono.color(0)) > qGray(mono.color(1)))
        mono.invertPixels();
    if (!allocateFor(mono, ZOV_BINARY, out))
        return false;
    copyRows(mono, out);
    return true;
}

static bool fromEightBits(const QImage &image, ZOV_BITMAP *out)
{
    const bool indexed = image.format() == QImage::Format_Indexed8;
    if (!allocateFor(image, indexed ? ZOV_COLORS : ZOV_GREY, out))
        return false;
    copyRows(image, out);
    if (!indexed)
        return true;
    out->colorsUsed = int16_t(qMin(image.colorCount(), 256));
    for (int i = 0; i < out->colorsUsed; ++i) {
        out->colorMap->red[i] = qRed(image.color(i));
        out->colorMap->green[i] = qGreen(image.color(i));
        out->colorMap->blue[i] = qBlue(image.color(i));
        out->colorMap->alpha[i] = qAlpha(image.color(i));
    }
    out->colorMap->hasAlpha = image.hasAlphaChannel();
    return true;
}

template <int bytesPerPixel>
static bool fromWords(const QImage &image, ZOV_BITMAP *out)
{
    if (!allocateFor(image, bytesPerPixel == 4 ? ZOV_RGBA : ZOV_RGB, out))
        return false;
    for (int y = 0; y < out->height; ++y) {
        const auto *source = reinterpret_cast<const QRgb *>(image.constScanLine(y));
        uchar *pixel = zovRow(out, y);
        for (int x = 0, width = out->width; x < width; ++x, pixel += bytesPerPixel) {
            pixel[0] = qRed(source[x]);
            pixel[1] = qGreen(source[x]);
            pixel[2] = qBlue(source[x]);
            if (bytesPerPixel == 4)
                pixel[3] = qAlpha(source[x]);
        }
    }
    return true;
}

bool ZOV::fromImage(const QImage &image, ZOV_BITMAP *out)
{
    if (image.depth() == 1 && isBlackAndWhite(image))
        return fromMonochrome(image, out);
    if (image.depth() == 1)
        return fromEightBits(image.convertToFormat(QImage::Format_Indexed8), out);
    if (image.depth() == 8)
        return fromEightBits(image, out);
    switch (image.format()) {
    case QImage::Format_RGB32:
    case QImage::Format_ARGB32_Premultiplied:
        return fromWords<3>(image, out);
    case QImage::Format_ARGB32:
        return fromWords<4>(image, out);
    case QImage::Format_RGBA8888:
        if (!allocateFor(image, ZOV_RGBA, out))
            return false;
        copyRows(image, out);
        return true;
    case QImage::Format_Invalid:
        return false;
    default:
        return fromImage(
            image.convertToFormat(image.hasAlphaChannel() ? QImage::Format_ARGB32 : QImage::Format_RGB32), out);
    }
}

static QVector<QRgb> colorTable(const ZOV_BITMAP *bitmap)
{
    if (bitmap->type == ZOV_BINARY)
        return { qRgb(0, 0, 0), qRgb(255, 255, 255) };
    if (const ZOV_COLORMAP *map = bitmap->type == ZOV_COLORS ? bitmap->colorMap : nullptr) {
        QVector<QRgb> colors(qBound(0, int(bitmap->colorsUsed), 256));
        for (int i = 0; i < colors.size(); ++i) {
            const int alpha = i == bitmap->transparentIndex ? 0 : map->hasAlpha ? map->alpha[i] : 255;
            colors[i] = qRgba(map->red[i], map->green[i], map->blue[i], alpha);
        }
        return colors;
    }
    QVector<QRgb> greys(256);
    const int levels = qBound(2, int(bitmap->colorsUsed), 256);
    for (int i = 0; i < levels; ++i)
        greys[i] = 0xFF000000 | QRgb(i * 255 / (levels - 1)) * 0x010101;
    return greys;
}

static QImage::Format imageFormat(const ZOV_BITMAP *bitmap)
{
    if (bitmap->type == ZOV_BINARY)
        return QImage::Format_Mono;
    if (!(bitmap->type & ZOV_TRUE_COLOR))
        return QImage::Format_Indexed8;
    return bitmap->bytesPerPixel == 4 ? QImage::Format_ARGB32 : QImage::Format_RGB32;
}

QImage ZOV::toImage(const ZOV_BITMAP *bitmap, const QRect &area, bool colorManaged)
{
    if (!bitmap || !bitmap->data || bitmap->bitsPerComponent > 8)
        return QImage();
    const QRect whole(0, 0, bitmap->width, bitmap->height);
    const QRect part = area.isEmpty() || !area.intersects(whole) ? whole : area & whole;

    if (colorManaged && zovFindIccBlock(bitmap->metadata)) {
        const ZOV_RECT rect = zovRect(part);
        ZovScopedBitmap converted;
        if (zovCloneBitmap(bitmap, &converted, &rect))
            return QImage();
        zovConvertIcc(&converted, nullptr, nullptr, 0, 0, 0);
        return toImage(&converted);
    }

    QImage image(part.size(), imageFormat(bitmap));
    if (image.isNull())
        return image;
    if (bitmap->xDpi > 0 && bitmap->yDpi > 0) {
        // On the clipboard, only this tells the shape of a fax.
        constexpr double metresPerInch = 0.0254;
        image.setDotsPerMeterX(qRound(bitmap->xDpi / metresPerInch));
        image.setDotsPerMeterY(qRound(bitmap->yDpi / metresPerInch));
    }
    if (image.depth() == 1)
        image.fill(0); // the bits that pad a row
    if (image.depth() <= 8)
        image.setColorTable(colorTable(bitmap));
    for (int y = 0; y < part.height(); ++y) {
        const uchar *row = zovRow(bitmap, part.y() + y);
        if (image.depth() == 1)
            zovCopyBits(row, part.x(), image.scanLine(y), 0, part.width());
        else if (image.depth() == 8)
            memcpy(image.scanLine(y), row + part.x(), part.width());
        else
            packPixels(row + part.x() * bitmap->bytesPerPixel, bitmap->bytesPerPixel, true,
                reinterpret_cast<QRgb *>(image.scanLine(y)), part.width());
    }
    return image;
}
