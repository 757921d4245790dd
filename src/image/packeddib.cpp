/*
 * Turns a bitmap into one block of bytes with header, palette and rows. It works on a copy, which
 * is brought to 1, 8, 24 or 32 bits per pixel first, since the palette and the row size are
 * derived from that form.
 */
#include "image/packeddib.h"

#include "libzov/core/zov.h"

#include <QDataStream>

static QByteArray paletteOf(const ZOV_BITMAP &bitmap)
{
    if (bitmap.type & ZOV_TRUE_COLOR)
        return {};
    QByteArray palette(bitmap.type == ZOV_BINARY ? 2 * 4 : 256 * 4, 0);
    // At least 2, so the division below is never by zero. With 16 grey levels, entry i becomes 17
    // * i, from 0 to 255; entries beyond the levels stay black.
    const int levels = qBound(2, int(bitmap.colorsUsed), palette.size() / 4);
    const ZOV_COLORMAP *map = bitmap.colorMap;
    for (int i = 0; i < (map ? 256 : levels); ++i) {
        const int grey = i * 255 / (levels - 1);
        palette[4 * i] = char(map ? map->blue[i] : grey);
        palette[4 * i + 1] = char(map ? map->green[i] : grey);
        palette[4 * i + 2] = char(map ? map->red[i] : grey);
    }
    return palette;
}

QByteArray packedDibFromBitmap(const ZOV_BITMAP *bitmap)
{
    ZovScopedBitmap copy;
    if (zovCloneBitmap(bitmap, &copy) != ZOV_OK)
        return {};
    if (copy.type & ZOV_TRUE_COLOR || copy.bitsPerComponent > 8) {
        if (zovChangeColorDepth(&copy, nullptr, copy.type & ZOV_ANY_ALPHA ? ZOV_TO_BGRA : ZOV_TO_BGR) != ZOV_OK)
            return {};
    }

    const int bitCount = copy.type == ZOV_BINARY ? 1 : 8 * copy.bytesPerPixel;
    // Rows are padded to multiples of four bytes: 10 pixels of 24 bits take 30 bytes and a stride
    // of 32. The 64-bit arithmetic lets the size be checked before it is cut to an int.
    const qint64 rowBytes = (qint64(copy.width) * bitCount + 7) / 8, stride = (rowBytes + 3) / 4 * 4;
    const QByteArray palette = paletteOf(copy);
    constexpr quint32 headerSize = 40, uncompressed = 0, unknown = 0;
    constexpr qint64 largestArray = std::numeric_limits<int>::max() - 64;
    const qint64 size = headerSize + palette.size() + stride * copy.height;
    if (size > largestArray)
        return {};

    QByteArray dib;
    dib.reserve(int(size));
    QDataStream out(&dib, QIODevice::WriteOnly);
    out.setByteOrder(QDataStream::LittleEndian);
    out << headerSize << copy.width << copy.height << quint16(1) << quint16(bitCount) << uncompressed
        << quint32(stride * copy.height) << unknown << unknown << quint32(palette.size() / 4) << unknown;
    // Appended past the stream, which doesn't notice, so nothing may be written to `out` from here
    // on.
    dib += palette;
    for (int row = 0; row < copy.height; ++row) {
        // The lowest row goes first. Of three rows stored from the top, 2, 1 and 0 are taken in
        // turn.
        const qint64 stored = copy.origin & ZOV_ORIGIN_BOTTOM ? row : copy.height - 1 - row;
        dib.append(reinterpret_cast<const char *>(copy.data + stored * copy.bytesPerLine), int(rowBytes));
        dib.append(int(stride - rowBytes), 0);
    }
    return dib;
}
