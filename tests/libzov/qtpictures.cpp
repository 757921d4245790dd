#include "tests/libzov/qtpictures.h"

#include <QFile>

#include <cstring>

static QRgb colorAt(const ZOV_BITMAP &bitmap, int x, int y)
{
    const uint8_t *row = zovRow(&bitmap, y);
    if (bitmap.type & (ZOV_RGB | ZOV_RGBA)) {
        const uint8_t *pixel = row + x * bitmap.bytesPerPixel;
        return qRgba(pixel[0], pixel[1], pixel[2], bitmap.type == ZOV_RGBA ? pixel[3] : 255);
    }
    if (bitmap.type & ZOV_TRUE_COLOR)
        qFatal("imageOf takes only the types that loads give");
    const int index = bitmap.type == ZOV_BINARY ? zovGetPixelBit(row, x) : row[x];
    const int alpha = index == bitmap.transparentIndex ? 0 : 255;
    if (const ZOV_COLORMAP *map = bitmap.colorMap)
        return qRgba(
            map->red[index], map->green[index], map->blue[index], map->hasAlpha && alpha ? map->alpha[index] : alpha);
    const int level = index * 255 / (bitmap.colorsUsed - 1);
    return qRgba(level, level, level, alpha);
}

QImage qtpictures::imageOf(const ZOV_BITMAP &bitmap)
{
    QImage image(bitmap.width, bitmap.height, QImage::Format_ARGB32);
    for (int y = 0; y < image.height(); ++y) {
        auto *row = reinterpret_cast<QRgb *>(image.scanLine(y));
        for (int x = 0; x < bitmap.width; ++x)
            row[x] = colorAt(bitmap, x, y);
    }
    return image.convertToFormat(QImage::Format_RGBA8888);
}

void qtpictures::fill(ZOV_BITMAP *bitmap, const QImage &image)
{
    const QImage rgba = image.convertToFormat(QImage::Format_RGBA8888);
    zovAllocateBitmap(bitmap, ZOV_RGBA, 4, rgba.width(), rgba.height());
    std::memcpy(bitmap->data, rgba.constBits(), rgba.sizeInBytes());
}

QImage qtpictures::gradient(int width, int height, bool withAlpha)
{
    QImage image(width, height, QImage::Format_RGBA8888);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const int across = x * 255 / width, down = y * 255 / height;
            image.setPixel(x, y, qRgba(across, down, 220 - (across + down) / 3, withAlpha ? 255 - down : 255));
        }
    }
    return image;
}

qtpictures::Difference qtpictures::difference(const QImage &a, const QImage &b)
{
    if (a.isNull() || a.size() != b.size())
        return { 255, 255 };
    const QImage first = a.convertToFormat(QImage::Format_RGBA8888),
                 second = b.convertToFormat(QImage::Format_RGBA8888);
    const uchar *p = first.constBits(), *q = second.constBits();
    const auto shown
        = [](const uchar *bytes, qsizetype i) { return i % 4 == 3 ? bytes[i] : bytes[i] * bytes[i | 3] / 255; };
    Difference result = {};
    for (qsizetype i = 0; i < first.sizeInBytes(); ++i) {
        const int step = std::abs(shown(p, i) - shown(q, i));
        result.largest = std::max(result.largest, step);
        result.mean += step;
    }
    result.mean /= first.sizeInBytes();
    return result;
}

ZOV_LOAD_PARAMS qtpictures::loadParams()
{
    ZOV_LOAD_PARAMS params;
    zovSetDefaultLoadParams(&params);
    params.flags |= ZOV_LOAD_COMMENT | ZOV_LOAD_INFO_TEXTS | ZOV_LOAD_METADATA;
    params.icoIn32Bits = 1;
    params.psdFixAlpha = 1;
    params.rawBrightness = 1;
    params.rawSrgb = 1;
    return params;
}

int qtpictures::load(const QString &path, ZOV_BITMAP *bitmap, const ZOV_LOAD_PARAMS &params, ZOV_FILEINFO *info)
{
    zovFreeBitmap(bitmap);
    return zovLoadBitmap(QFile::encodeName(path), bitmap, &params, info);
}
