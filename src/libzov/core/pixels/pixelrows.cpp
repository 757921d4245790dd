/*
 * Brings rows of 8-bit pixels into the type that a caller wants. zovConvertPixels picks the input
 * type and convertFrom the output type, which leads to a loop compiled for just that pair.
 * ZovRowReader sends true colour straight there. Values that stand for a colour are looked up
 * instead, in a table that the constructor fills from zovShownColors and that read converts to the
 * wanted type. Narrowing deep samples and mirroring rows are done here as well, apart from the
 * reader.
 */
#include "libzov/core/pixels/pixelrows.h"

#include "libzov/core/parallel.h"
#include "libzov/core/pixellayout.h"

#include <algorithm>
#include <cstring>

// All tests of the types are settled at compile time, which leaves a plain loop to vectorise. The
// two buffers must not overlap.
template <int In, int Out>
ZOV_VECTORIZED static void convert(const uint8_t *__restrict in, uint8_t *__restrict out, int count)
{
    constexpr ZovChannels from = zovChannelsOf(In), to = zovChannelsOf(Out);
    for (int i = 0; i < count; ++i, in += from.size, out += to.size) {
        uint8_t red = in[from.red], green = in[from.green], blue = in[from.blue];
        if constexpr (In == ZOV_CMYK) {
            // Ink takes light away, and black scales what is left: ink 55 with black 155 gives
            // (200 * 100 + 127) / 255 = 78. The largest sum is 255 * 255 + 127 = 65152, which
            // still fits 16 bits.
            const uint16_t white = 255 - in[3];
            red = uint16_t((255 - red) * white + 127) / 255;
            green = uint16_t((255 - green) * white + 127) / 255;
            blue = uint16_t((255 - blue) * white + 127) / 255;
        }
        if constexpr (Out == ZOV_GREY) {
            out[0] = zovLuminance(red, green, blue);
        } else {
            out[to.red] = red;
            out[to.green] = green;
            out[to.blue] = blue;
        }
        if constexpr (to.alpha >= 0 && from.alpha >= 0)
            out[to.alpha] = in[from.alpha];
        else if constexpr (to.alpha >= 0)
            out[to.alpha] = 255;
    }
}

// CMYK is no output type here. With a type that isn't listed, nothing is written.
template <int In>
static void convertFrom(const uint8_t *in, uint8_t *out, int outType, int count)
{
    switch (outType) {
    case ZOV_GREY:
        return convert<In, ZOV_GREY>(in, out, count);
    case ZOV_RGB:
        return convert<In, ZOV_RGB>(in, out, count);
    case ZOV_BGR:
        return convert<In, ZOV_BGR>(in, out, count);
    case ZOV_RGBA:
        return convert<In, ZOV_RGBA>(in, out, count);
    case ZOV_ABGR:
        return convert<In, ZOV_ABGR>(in, out, count);
    case ZOV_BGRA:
        return convert<In, ZOV_BGRA>(in, out, count);
    case ZOV_ARGB:
        return convert<In, ZOV_ARGB>(in, out, count);
    }
}

void zovConvertPixels(const uint8_t *in, int inType, uint8_t *out, int outType, int count)
{
    // Also the only way for grey input, which the switch below doesn't know.
    if (inType == outType) {
        std::memcpy(out, in, size_t(count) * zovChannelsOf(inType).size);
        return;
    }
    switch (inType) {
    case ZOV_RGB:
        return convertFrom<ZOV_RGB>(in, out, outType, count);
    case ZOV_BGR:
        return convertFrom<ZOV_BGR>(in, out, outType, count);
    case ZOV_RGBA:
        return convertFrom<ZOV_RGBA>(in, out, outType, count);
    case ZOV_ABGR:
        return convertFrom<ZOV_ABGR>(in, out, outType, count);
    case ZOV_BGRA:
        return convertFrom<ZOV_BGRA>(in, out, outType, count);
    case ZOV_ARGB:
        return convertFrom<ZOV_ARGB>(in, out, outType, count);
    case ZOV_CMYK:
        return convertFrom<ZOV_CMYK>(in, out, outType, count);
    }
}

ZOV_COLORMAP zovShownColors(const ZOV_BITMAP &bitmap)
{
    ZOV_COLORMAP map = {};
    if (bitmap.type == ZOV_COLORS && bitmap.colorMap) {
        map = *bitmap.colorMap;
    } else {
        // A grey bitmap without a useful count is taken to have 256 levels. With 16 levels, top is
        // 15 and value 3 shows as 51. Values above top are held at 255.
        const int top = bitmap.type == ZOV_BINARY ? 1 : bitmap.colorsUsed > 1 ? bitmap.colorsUsed - 1 : 255;
        for (int i = 0; i < 256; ++i)
            map.red[i] = map.green[i] = map.blue[i] = std::min(i * 255 / top, 255);
    }
    // Has to come before the transparent index is set, or it would make that entry opaque again.
    if (!map.hasAlpha)
        std::memset(map.alpha, 255, sizeof map.alpha);
    if (bitmap.transparentIndex >= 0 && bitmap.transparentIndex < 256)
        map.alpha[bitmap.transparentIndex] = 0;
    return map;
}

ZovRowReader::ZovRowReader(const ZOV_BITMAP &source)
    : bitmap(source)
{
    const ZOV_COLORMAP map = zovShownColors(bitmap);
    for (int i = 0; i < 256; ++i) {
        // In the byte order of ZOV_RGBA, so that read can convert the table as if it were a row of
        // pixels.
        const uint8_t color[] = { map.red[i], map.green[i], map.blue[i], map.alpha[i] };
        std::memcpy(colors[i], color, sizeof color);
    }
}

// As Size is a constant, each memcpy is a small copy of fixed length.
template <int Size>
static void lookUp(const uint8_t *row, bool binary, const uint8_t *table, uint8_t *out, int count)
{
    for (int x = 0; x < count; ++x, out += Size)
        std::memcpy(out, table + Size * (binary ? zovGetPixelBit(row, x) : row[x]), Size);
}

void ZovRowReader::read(int storedRow, int type, uint8_t *out) const
{
    const uint8_t *row = zovRow(&bitmap, storedRow);
    // Neither case needs the table: true colour holds its colours itself, and 256 greys are copied
    // as they are.
    if ((bitmap.type & ZOV_TRUE_COLOR) || (type == ZOV_GREY && bitmap.type == ZOV_GREY && bitmap.colorsUsed == 256))
        return zovConvertPixels(row, bitmap.type, out, type, bitmap.width);

    const bool binary = bitmap.type == ZOV_BINARY;
    // Local to the call, which is why threads can share a reader. Its 1024 bytes are enough for
    // 256 entries of up to 4 bytes.
    uint8_t table[sizeof colors];
    zovConvertPixels(reinterpret_cast<const uint8_t *>(colors), ZOV_RGBA, table, type, binary ? 2 : 256);
    if (type == ZOV_GREY)
        lookUp<1>(row, binary, table, out, bitmap.width);
    else if (type & ZOV_ANY_3_BYTES)
        lookUp<3>(row, binary, table, out, bitmap.width);
    else
        lookUp<4>(row, binary, table, out, bitmap.width);
}

int zovNarrowSamples(const ZOV_BITMAP &deep, ZOV_BITMAP *narrow)
{
    ZOV_BITMAP model = deep;
    model.bitsPerComponent = 8;
    if (int status = zovAllocateBitmapLike(narrow, &model, deep.width, deep.height))
        return status;
    // 12 bits shift by 4, so 4095 becomes 255. A stray 5000 would give 312, hence the limit. The
    // source must have at least 8 bits.
    const int shift = deep.bitsPerComponent - 8;
    const size_t samples = size_t(deep.width) * deep.components;
    zovParallelRows(deep.height, deep.width, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            const auto *in = reinterpret_cast<const uint16_t *>(zovRow(&deep, y));
            std::transform(in, in + samples, zovRow(narrow, y), [shift](int v) { return std::min(v >> shift, 255); });
        }
    });
    return ZOV_OK;
}

void zovMirrorRows(ZOV_BITMAP *bitmap)
{
    const size_t size = bitmap->bytesPerPixel;
    for (int y = 0; y < bitmap->height; ++y) {
        uint8_t *row = zovRow(bitmap, y);
        // With an odd width the pixel in the middle stays where it is.
        for (int left = 0, right = bitmap->width - 1; left < right; ++left, --right) {
            if (bitmap->type != ZOV_BINARY) {
                std::swap_ranges(row + left * size, row + (left + 1) * size, row + right * size);
                continue;
            }
            // Binary pixels share their bytes, so they are exchanged bit by bit. The left one is
            // kept aside before it is overwritten.
            const int bit = zovGetPixelBit(row, left);
            zovSetPixelBit(row, left, zovGetPixelBit(row, right));
            zovSetPixelBit(row, right, bit);
        }
    }
}
