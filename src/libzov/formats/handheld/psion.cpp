// The bitmaps of two generations of handheld computers.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/lowbitfirst.h"

#include <algorithm>
#include <array>
#include <vector>

using namespace std::literals;

static int lineBytesOfWords(int width)
{
    return (width + 15) / 16 * 2;
}

namespace {

constexpr std::string_view series3Mark = "PIC\xDC"
                                         "00";

} // namespace

// One bitmap is black and white, two are a black and a grey one, and more are bit planes.
static int zovLoadPsion3(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int mostBitmaps = 8, descriptorSize = 12;
    uint8_t head[8 + mostBitmaps * descriptorSize];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match(series3Mark))
        return ZOV_NOT_THIS_FORMAT;
    const int count = in.le16();
    if (count < 1 || count > mostBitmaps)
        return ZOV_NOT_THIS_FORMAT;
    int width = 0, height = 0;
    std::array<int64_t, mostBitmaps> offsets = {};
    for (int i = 0; i < count; ++i) {
        in.skip(2);
        width = in.le16();
        height = in.le16();
        in.skip(2);
        const uint32_t distance = in.le32();
        offsets[size_t(i)] = int64_t(in.offset()) + distance;
    }
    if (!in.ok())
        return ZOV_READ_ERROR;

    const bool isGrey = count == 2;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, isGrey ? 2 : 1, "Psion Series 3 Bitmap file");
    header.planes = int16_t(isGrey ? 1 : count);
    header.flags = isGrey ? ZOV_LINE_BYTE_PER_PIXEL : count > 1 ? ZOV_LINE_SEPARATE_PLANES : 0;
    header.bytesPerPlane = isGrey ? width : lineBytesOfWords(width);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const size_t lineBytes = size_t(lineBytesOfWords(width));
    std::vector<uint8_t> row(lineBytes);
    const auto readRow = [&](int bitmap, int line, uint8_t *target) {
        zovSeek(stream, offsets[size_t(bitmap)] + int64_t(line) * int64_t(lineBytes));
        const int read = zovReadExactly(stream, target, lineBytes);
        zovReversePixels(target, int(lineBytes), 1);
        return read;
    };
    int status = ZOV_OK;
    for (int plane = 0; plane < header.planes && !status; ++plane) {
        status = zovFillLines(
            ctx,
            [&](int line, uint8_t *buffer) -> int {
                if (!isGrey)
                    return readRow(plane, line, buffer);
                for (int bitmap = 0; bitmap < 2; ++bitmap) {
                    if (int read = readRow(bitmap, line, row.data()))
                        return read;
                    for (int x = 0; x < width; ++x)
                        buffer[x] = uint8_t((bitmap ? buffer[x] : 0) << 1 | !(row[size_t(x / 8)] >> (7 - x % 8) & 1));
                }
                return ZOV_OK;
            },
            plane);
    }
    zovLoadEnd(ctx, isGrey ? 0 : ZOV_PALETTE_INVERTED);
    return status;
}

// CRC-16 as in XMODEM
static uint16_t addToCrc(uint16_t crc, uint8_t byte)
{
    crc = uint16_t(crc ^ byte << 8);
    for (int bit = 0; bit < 8; ++bit)
        crc = uint16_t(crc & 0x8000 ? crc << 1 ^ 0x1021 : crc << 1);
    return crc;
}

static int zovSavePsion3(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    const int64_t size = int64_t(lineBytesOfWords(ctx->width)) * ctx->height;
    if (ctx->sourceType != ZOV_BINARY || !zovSidesFitIn16Bits(ctx) || size > 0xFFFF)
        return ZOV_TYPE_NOT_WRITABLE;
    ZOV_SAVE_HEADER header = zovSaveHeader(1, ZOV_LINE_WHITE_IS_ZERO);
    header.bytesPerPlane = lineBytesOfWords(ctx->width);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        constexpr int checksumAt = 8;
        zovWrite(series3Mark.data(), series3Mark.size(), stream);
        for (const int value : { 1, 0, ctx->width, ctx->height, int(size), 0, 0 })
            zovWriteWordLE(uint16_t(value), stream);
        uint16_t crc = 0;
        const int status = zovForEachLine(ctx, header, [&](uint8_t *line) {
            // Beyond the width there is no black.
            if (ctx->width % 8)
                line[ctx->width / 8] &= uint8_t(0xFF00 >> ctx->width % 8);
            std::fill(line + (ctx->width + 7) / 8, line + header.bytesPerPlane, 0);
            zovReversePixels(line, header.bytesPerPlane, 1);
            for (int i = 0; i < header.bytesPerPlane; ++i)
                crc = addToCrc(crc, line[i]);
            return zovWrite(line, size_t(header.bytesPerPlane), stream) ? ZOV_OK : ZOV_WRITE_ERROR;
        });
        zovSeek(stream, checksumAt);
        zovWriteWordLE(crc, stream);
        return status;
    });
}

namespace {

constexpr uint32_t fileStore = 0x10000037, bitmapsAtOnce = 0x10000041, bitmapMark = 0x10000040;
constexpr uint32_t multiBitmap = 0x10000042, multiBitmapToo = 0x1000008A;
constexpr uint32_t imageFile = 0x47396439, imageFileToo = 0x4739525E;

struct Series5Bitmap {
    int width, height, bits;
    bool isColor;
    uint32_t packing;
};

enum Packing : uint32_t { Plain, ByteRuns, Runs12, Runs16, Runs24 };

} // namespace

static int zovReadPsion5BitmapHeader(ZOV_STREAM *stream, bool hasMark, Series5Bitmap *bitmap)
{
    constexpr int headerSize = 40, markSize = 20;
    uint8_t head[headerSize];
    if (hasMark && (zovReadLongLE(stream) != bitmapMark || !zovSkip(stream, markSize - 4)))
        return ZOV_NOT_THIS_FORMAT;
    ByteReader in = zovReadHead(stream, head);
    in.skip(4);
    const bool isKnown = in.le32() == headerSize;
    const uint32_t width = in.le32(), height = in.le32();
    in.skip(8);
    const uint32_t bits = in.le32();
    bitmap->isColor = in.le32();
    const uint32_t paletteEntries = in.le32();
    bitmap->packing = in.le32();
    if (in.size() < sizeof head)
        return ZOV_READ_ERROR;
    const bool isDepth = bits == 1 || bits == 2 || bits == 4 || bits == 8 || bits == 12 || bits == 16 || bits == 24;
    if (!isKnown || paletteEntries || !isDepth || width > uint32_t(ZOV_MAX_SIDE) || height > uint32_t(ZOV_MAX_SIDE))
        return ZOV_NOT_THIS_FORMAT;
    bitmap->width = int(width);
    bitmap->height = int(height);
    bitmap->bits = int(bits);
    zovSkip(stream, hasMark ? 8 : 0);
    return ZOV_OK;
}

// Units of one, two or three bytes: the next -n as they are, or the next one n + 1 times.
static std::vector<uint8_t> unpackRuns(ByteReader in, size_t unit, uint64_t wanted)
{
    std::vector<uint8_t> out;
    while (out.size() < wanted && !in.atEnd()) {
        const int code = int8_t(in.u8());
        const uint8_t *data = in.take(unit * size_t(code < 0 ? -code : 1));
        if (!data)
            break;
        if (code < 0)
            out.insert(out.end(), data, data + unit * size_t(-code));
        for (int i = 0; i <= code; ++i)
            out.insert(out.end(), data, data + unit);
    }
    return out;
}

// Words with a count above the colour
static std::vector<uint8_t> unpackRuns12(ByteReader in, uint64_t wanted)
{
    std::vector<uint8_t> out;
    while (out.size() < wanted && in.left() >= 2) {
        const int word = in.le16();
        for (int left = (word >> 12) + 1; left > 0; --left) {
            out.push_back(uint8_t(word));
            out.push_back(uint8_t(word >> 8 & 15));
        }
    }
    return out;
}

static std::array<uint8_t, 768> series5Palette(int bits)
{
    std::array<uint8_t, 768> palette = {};
    if (bits == 4) {
        static constexpr uint8_t colors[][3] = { { 0, 0, 0 }, { 85, 85, 85 }, { 128, 0, 0 }, { 128, 128, 0 },
            { 0, 128, 0 }, { 255, 0, 0 }, { 255, 255, 0 }, { 0, 255, 0 }, { 255, 0, 255 }, { 0, 0, 255 },
            { 0, 255, 255 }, { 128, 0, 128 }, { 0, 0, 128 }, { 0, 128, 128 }, { 170, 170, 170 }, { 255, 255, 255 } };
        std::copy_n(colors[0], sizeof colors, palette.begin());
        return palette;
    }
    static constexpr uint8_t dark[] = { 17, 34, 68, 85, 119 }, light[] = { 136, 170, 187, 221, 238 };
    constexpr int grey = 7, red = 1, green = 2, blue = 4;
    uint8_t *next = palette.data();
    const auto addCube = [&next](int firstBlue, int lastBlue) {
        for (int b = firstBlue; b <= lastBlue; b += 51) {
            for (int g = 0; g <= 255; g += 51) {
                for (int r = 0; r <= 255; r += 51) {
                    for (const int level : { r, g, b })
                        *next++ = uint8_t(level);
                }
            }
        }
    };
    const auto addShades = [&next](const uint8_t(&levels)[5], std::initializer_list<int> kinds) {
        for (const int channels : kinds) {
            for (const uint8_t level : levels) {
                for (int i = 0; i < 3; ++i)
                    *next++ = channels >> i & 1 ? level : uint8_t(0);
            }
        }
    };
    addCube(0, 102);
    addShades(dark, { grey, red, green, blue });
    addShades(light, { blue, green, red, grey });
    addCube(153, 255);
    return palette;
}

static int loadSeries5Bitmap(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const Series5Bitmap &bitmap)
{
    const int width = bitmap.width, bits = bitmap.bits;
    ZOV_IMAGE_HEADER header
        = zovImageHeader(width, bitmap.height, bits == 12 ? 16 : bits, "Psion Series 5 Bitmap file");
    header.compression = bitmap.packing ? ZOV_COMPRESSION_RLE : ZOV_COMPRESSION_NONE;
    header.flags = bits == 24 ? ZOV_LINE_REVERSED : bits == 16 ? ZOV_LINE_565 : bits == 12 ? ZOV_LINE_444_LOW : 0;
    // Lines are padded to 32 bits, in packed files, too.
    header.bytesPerPlane = ((bits == 12 ? 16 : bits) * width + 31) / 32 * 4;
    if (bits == 24)
        header.bytesPerPlane = (width + 3) / 4 * 12;
    if (ctx->infoOnly)
        return zovLoadBegin(ctx, &header);

    ZovBuffer file;
    if (int status = zovReadRest(stream, &file))
        return status;
    const ByteReader in(file.data(), file.size());
    const uint64_t size = uint64_t(header.bytesPerPlane) * uint64_t(bitmap.height);
    std::vector<uint8_t> lines;
    if (bitmap.packing == Plain)
        lines.assign(file.data(), file.data() + std::min<uint64_t>(file.size(), size));
    else if (bitmap.packing == Runs12 && bits == 12)
        lines = unpackRuns12(in, size);
    else
        lines = unpackRuns(in,
            bitmap.packing == Runs16 && bits == 16       ? 2
                : bitmap.packing == Runs24 && bits == 24 ? 3
                                                         : 1,
            size);
    zovReversePixels(lines.data(), int(std::min<size_t>(lines.size(), INT32_MAX)), bits);
    const bool hasPalette = bitmap.isColor && bits <= 8;
    return zovLoadLines(ctx, &header, lines.data(), lines.size(), ZOV_PALETTE_RGB, 8,
        hasPalette ? series5Palette(bits).data() : nullptr);
}

static int zovLoadPsion5(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr uint32_t mostBitmaps = 256;
    uint8_t head[20];
    ByteReader in = zovReadHead(stream, head);
    const uint32_t kind = in.le32();
    if (kind != fileStore && kind != bitmapsAtOnce)
        return ZOV_NOT_THIS_FORMAT;
    int64_t directory = 4;
    if (kind == fileStore) {
        const uint32_t second = in.le32(), third = in.le32(), fourth = in.le32();
        directory = in.le32();
        if ((second != multiBitmap && second != multiBitmapToo) || third
            || (fourth != imageFile && fourth != imageFileToo))
            return ZOV_NOT_THIS_FORMAT;
    }
    zovSeek(stream, directory);
    const uint32_t count = zovReadLongLE(stream);
    if (count < 1 || count > mostBitmaps)
        return ZOV_NOT_THIS_FORMAT;
    ctx->imageCount = int(count);
    zovSkip(stream, 4 * int64_t(std::min(ctx->imageIndex, int(count) - 1)));
    zovSeek(stream, zovReadLongLE(stream));
    Series5Bitmap bitmap;
    if (int status = zovReadPsion5BitmapHeader(stream, kind == bitmapsAtOnce, &bitmap))
        return status;
    return loadSeries5Bitmap(stream, ctx, bitmap);
}

static void zovGetPsion5Types(ZOV_SAVE_TYPE *types)
{
    types[0].type = ZOV_ANY_3_BYTES;
    for (const int colors : { 4, 16, 256 }) {
        ++types;
        types->type = ZOV_GREY;
        types->colors = int16_t(colors);
    }
    types[1].type = ZOV_BINARY;
}

static int zovSavePsion5(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->sourceType == ZOV_COLORS)
        return ZOV_TYPE_NOT_WRITABLE;
    const bool isTrueColor = ctx->sourceType == ZOV_TRUE_COLOR;
    const int bits = isTrueColor        ? 24
        : ctx->sourceType == ZOV_BINARY ? 1
        : ctx->colorsUsed <= 4          ? 2
        : ctx->colorsUsed <= 16         ? 4
                                        : 8;
    const int64_t lineBytes
        = isTrueColor ? (int64_t(ctx->width) + 3) / 4 * 12 : (int64_t(ctx->width) * bits + 31) / 32 * 4;
    ZOV_SAVE_HEADER header = zovSaveHeader(bits, isTrueColor ? ZOV_LINE_REVERSED : 0);
    header.bytesPerPlane = int32_t(lineBytes);
    constexpr uint32_t headerSize = 40, directoryAt = 20, bitmapAt = 28;
    const int64_t size = headerSize + lineBytes * ctx->height;
    if (size > UINT32_MAX)
        return ZOV_TYPE_NOT_WRITABLE;
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        for (const uint32_t value :
            { fileStore, multiBitmap, 0u, imageFile, directoryAt, 1u, bitmapAt, uint32_t(size), headerSize,
                uint32_t(ctx->width), uint32_t(ctx->height), 0u, 0u, uint32_t(bits), uint32_t(isTrueColor), 0u, 0u })
            zovWriteLongLE(value, stream);
        return zovForEachLine(ctx, header, [&](uint8_t *line) {
            zovReversePixels(line, int(lineBytes), bits);
            return zovWrite(line, size_t(lineBytes), stream) ? ZOV_OK : ZOV_WRITE_ERROR;
        });
    });
}

static const ZOV_FORMAT rows[] = {
    { "psion3", "Psion Series 3 Bitmap", "pic", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadPsion3, zovSavePsion3,
        zovGetBinaryTypes },
    { "psion5", "Psion Series 5 Bitmap", "mbm", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadPsion5, zovSavePsion5,
        zovGetPsion5Types },
};
static const ZovFormatFamily family(rows);
