#include "views/media/dibimage.h"

#include "libzov/core/zov.h"

#include <QtEndian>

#include <cstdlib>
#include <cstring>

namespace {

constexpr quint32 infoHeaderSize = 40, v5HeaderSize = 124;
enum Compression : quint32 { Uncompressed = 0, BitFields = 3 };

struct Dib {
    quint32 headerSize, compression;
    int width, height, bitCount, colorCount;
    bool topDown, is565, hasAlphaMask;
    quint64 stride;
    const uchar *colors, *rows;
};

} // namespace

static bool readDib(const void *block, size_t size, Dib *dib)
{
    if (!block || size < infoHeaderSize)
        return false;
    const auto *bytes = static_cast<const uchar *>(block);
    const auto field
        = [=](size_t offset) { return offset + 4 <= size ? qFromLittleEndian<quint32>(bytes + offset) : 0; };
    const qint64 height = qint32(field(8));
    dib->headerSize = field(0);
    dib->width = qint32(field(4));
    dib->height = int(qMin<qint64>(std::abs(height), INT_MAX));
    dib->topDown = height < 0;
    dib->bitCount = field(12) >> 16;
    dib->compression = field(16);
    const bool implicitColors = dib->bitCount == 1 || dib->bitCount == 4 || dib->bitCount == 8;
    dib->colorCount = field(32) ? field(32) & 0xffff : implicitColors ? 1 << dib->bitCount : 0;
    dib->is565 = dib->compression == BitFields && field(40) == 0xf800;
    dib->hasAlphaMask = field(52);
    if (dib->headerSize < infoHeaderSize || dib->width <= 0 || !height || !dib->bitCount
        || (dib->compression != Uncompressed && dib->compression != BitFields))
        return false;

    dib->stride = (quint64(dib->width) * dib->bitCount + 31) / 32 * 4;
    const quint64 start = quint64(dib->headerSize) + 4 * dib->colorCount + (dib->compression == BitFields ? 12 : 0);
    if (start > size || (size - start) / dib->stride < quint64(dib->height))
        return false;
    dib->colors = bytes + dib->headerSize;
    dib->rows = bytes + start;
    return true;
}

static void convertHighColorRow(const Dib &dib, const uchar *in, uchar *out)
{
    const int extraBit = dib.is565;
    for (int x = 0; x < dib.width; ++x, in += 2) {
        const int pixel = qFromLittleEndian<quint16>(in);
        for (int shift : { 10 + extraBit, 5 + extraBit, 0 })
            *out++ = (pixel >> shift & 31) * 255 / 31;
    }
}

// Alpha comes premultiplied.
static void convertTrueColorRow(const Dib &dib, const uchar *in, uchar *out, bool withAlpha)
{
    for (int x = 0; x < dib.width; ++x, in += dib.bitCount / 8) {
        const int divisor = withAlpha && in[3] ? in[3] : 255;
        for (int channel : { 2, 1, 0 })
            *out++ = qMin(255, in[channel] * 255 / divisor);
        if (withAlpha)
            *out++ = in[3];
    }
}

static void convertDibPixels(const Dib &dib, ZOV_BITMAP *bitmap)
{
    for (int y = 0; y < dib.height; ++y) {
        const uchar *in = dib.rows + y * dib.stride;
        uchar *out = bitmap->data + qint64(dib.topDown ? y : dib.height - 1 - y) * bitmap->bytesPerLine;
        switch (dib.bitCount) {
        case 1:
        case 8:
            memcpy(out, in, qMin<quint64>(dib.stride, bitmap->bytesPerLine));
            break;
        case 4:
            for (int x = 0; x < dib.width; ++x)
                out[x] = in[x / 2] >> (x % 2 ? 0 : 4) & 15;
            break;
        case 16:
            convertHighColorRow(dib, in, out);
            break;
        case 24:
        case 32:
            convertTrueColorRow(dib, in, out, bitmap->type == ZOV_RGBA);
            break;
        }
    }
}

// The grey ramp needs no map.
static bool applyColorTable(const Dib &dib, ZOV_BITMAP *bitmap)
{
    ZOV_COLORMAP map = {};
    for (int i = 0; i < qMin(dib.colorCount, 256); ++i) {
        map.blue[i] = dib.colors[4 * i];
        map.green[i] = dib.colors[4 * i + 1];
        map.red[i] = dib.colors[4 * i + 2];
    }
    bool grey = true;
    for (int i = 0; i < 1 << dib.bitCount; ++i)
        grey &= map.red[i] == i && map.green[i] == i && map.blue[i] == i;
    if (grey)
        return true;
    bitmap->colorMap = zovAllocateColorMap(ZOV_COLORS);
    if (!bitmap->colorMap)
        return false;
    *bitmap->colorMap = map;
    bitmap->type = ZOV_COLORS;
    bitmap->colorsUsed = 1 << dib.bitCount;
    return true;
}

static bool convert(const Dib &dib, ZOV_BITMAP *bitmap, bool withAlpha)
{
    const int type = dib.bitCount == 1 ? ZOV_BINARY : dib.bitCount <= 8 ? ZOV_GREY : withAlpha ? ZOV_RGBA : ZOV_RGB;
    if (!zovAllocateBitmap(bitmap, type, 4, dib.width, dib.height))
        return false;
    convertDibPixels(dib, bitmap);
    if (type != ZOV_GREY || !dib.colorCount || applyColorTable(dib, bitmap))
        return true;
    zovFreeBitmap(bitmap);
    return false;
}

bool packedDibToImage(const void *block, size_t size, ZOV_BITMAP *bitmap)
{
    Dib dib;
    return readDib(block, size, &dib) && convert(dib, bitmap, false);
}

bool dibHandleToImage(const QByteArray &block, ZOV_BITMAP *bitmap, bool rgbOnly, bool alphaFromV5)
{
    Dib dib;
    if (!readDib(block.constData(), block.size(), &dib)
        || (dib.headerSize != infoHeaderSize && dib.headerSize != v5HeaderSize))
        return false;
    const bool mayHaveAlpha = !rgbOnly && dib.bitCount == 32 && dib.headerSize == v5HeaderSize;
    return convert(dib, bitmap, mayHaveAlpha && (dib.compression == BitFields ? dib.hasAlphaMask : alphaFromV5));
}
