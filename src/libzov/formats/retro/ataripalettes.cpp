// Atari ST pictures that change the palette while a line is drawn, and so show up to 48 colours in it.
#include "libzov/formats/common/lines.h"

#include <array>
#include <vector>

namespace {

// A screen line has 320 pixels of 4 bits, which makes 160 bytes, and 200 lines make 32000.
constexpr int width = 320, height = 200, screenSize = 32000;
constexpr int linesWithColors = height - 1; // the first line is black
constexpr int colorsPerLine = 48, mapsPerLine = 3, mapSize = 16;

using Palettes = std::array<std::array<uint16_t, colorsPerLine>, height>; // by line, 3 bits a component

} // namespace

// Only the low 3 bits of each component count, so callers may pass a colour word that is merely
// shifted. Levels are spread over 0 to 255 with rounding: 7 gives 255 and 3 gives 768 / 7 = 109.
static void setColor(uint8_t *pixel, int red, int green, int blue)
{
    pixel[0] = uint8_t(((red & 7) * 255 + 3) / 7);
    pixel[1] = uint8_t(((green & 7) * 255 + 3) / 7);
    pixel[2] = uint8_t(((blue & 7) * 255 + 3) / 7);
}

// Sixteen pixels share a group of four words, one for each plane, with the leftmost pixel in the
// highest bit. For x = 25 and y = 1 the first byte is at 160 + 8 + 1 = 169, the other planes
// follow at 171, 173 and 175, and the bit is 6.
static int valueInWords(const uint8_t *screen, int x, int y)
{
    const uint8_t *group = screen + y * 160 + x / 16 * 8 + x % 16 / 8;
    int value = 0;
    for (int plane = 0; plane < 4; ++plane)
        value |= (group[2 * plane] >> (7 - x % 8) & 1) << plane;
    return value;
}

// Here a plane's bytes lie together, and the two strides say how. Callers pass y - 1, because the
// black first line is not part of the data.
static int valueInPlanes(const uint8_t *planes, int x, int lineStride, int planeStride, int y)
{
    int value = 0;
    for (int plane = 0; plane < 4; ++plane)
        value |= (planes[plane * planeStride + y * lineStride + x / 8] >> (7 - x % 8) & 1) << plane;
    return value;
}

// Which of a line's colours a value shows depends on how far the beam has come.
static int spectrumEntry(int value, int x)
{
    // Each value changes its colour at two places, 160 pixels apart. For value 2 change is 21, so
    // it shows entry 2 up to x = 20, entry 18 up to x = 180 and entry 34 from there on.
    const int change = value % 2 ? 10 * value - 5 : 10 * value + 1;
    return x < change ? value : x < change + 160 ? value + 16 : value + 32;
}

// `valueAt` answers the pixel value and `colors` those of each line, `bits` apart in the words.
template <typename ValueAt>
static int loadSpectrum(
    ZOV_LOAD_CONTEXT *ctx, const char *description, const ValueAt &valueAt, const Palettes &colors, int bits)
{
    // Shared by the three Spectrum loaders, which differ only in how they find a pixel value and
    // how their colour words are spaced. The result has 24 bits, as 48 colours a line do not fit
    // one palette for the picture.
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 24, description);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int y, uint8_t *buffer) {
        std::fill_n(buffer, 3 * width, 0);
        for (int x = 0; y && x < width; ++x) {
            // Red is highest: with 4 bits apart 0x741 is red 7, green 4 and blue 1, and with 3
            // bits apart 0x1E1 is the same colour.
            const int color = colors[size_t(y)][size_t(spectrumEntry(valueAt(x, y), x))];
            setColor(buffer + 3 * x, color >> 2 * bits, color >> bits, color);
        }
        return ZOV_OK;
    });
    zovLoadEnd(ctx);
    return status;
}

static int zovLoadSpectrum512(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // The size is the only test: 32000 bytes of screen and 199 lines of 48 colour words make
    // 51104.
    if (stream->size != 51104)
        return ZOV_NOT_THIS_FORMAT;
    ZovBuffer file;
    if (int status = zovReadRest(stream, &file))
        return status;
    ByteReader in(file.data(), file.size());
    in.skip(screenSize);
    Palettes colors = {};
    for (int y = 1; y < height; ++y) {
        for (uint16_t &color : colors[size_t(y)])
            color = in.be16();
    }
    return loadSpectrum(
        ctx, "Spectrum 512/4096", [&](int x, int y) { return valueInWords(file.data(), x, y); }, colors, 4);
}

namespace {

// The reader points into file, so file must stay unchanged for as long as it is used.
struct PackedSpectrum {
    ZovBuffer file;
    ByteReader in; // behind the header
    uint32_t dataSize, mapSize;
};

} // namespace

// Both packed formats start with the same long, so this alone cannot tell them apart.
static int readPacked(ZOV_STREAM *stream, PackedSpectrum *picture)
{
    if (zovReadLongBE(stream) != 0x53500000)
        return ZOV_NOT_THIS_FORMAT;
    picture->dataSize = zovReadLongBE(stream);
    picture->mapSize = zovReadLongBE(stream);
    if (int status = zovReadRest(stream, &picture->file))
        return status;
    picture->in = ByteReader(picture->file.data(), picture->file.size());
    return ZOV_OK;
}

static int zovLoadSpectrum512Compressed(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // 199 lines of 40 bytes in each of 4 planes make 31840.
    constexpr size_t planesSize = 31840;
    PackedSpectrum picture;
    if (int status = readPacked(stream, &picture))
        return status;
    if (!picture.dataSize || picture.dataSize > 32092 || !picture.mapSize || picture.mapSize > 17910)
        return ZOV_NOT_THIS_FORMAT;

    ByteReader &in = picture.in;
    std::vector<uint8_t> planes;
    while (planes.size() < planesSize && !in.atEnd()) {
        // A negative code repeats the next byte 2 - code times, so -1 gives 3 copies and -128
        // gives 130. Other codes are followed by code + 1 literal bytes.
        const int code = int8_t(in.u8());
        if (code < 0)
            planes.insert(planes.end(), size_t(2 - code), in.u8());
        else if (const uint8_t *literal = in.take(uint64_t(code) + 1))
            planes.insert(planes.end(), literal, literal + code + 1);
    }
    // Noted before resize, which fills a short picture with zeros and cuts off what a last run had
    // too much.
    const bool whole = planes.size() >= planesSize;
    planes.resize(planesSize);
    // The data may end with a filler byte that is counted in dataSize. The colour maps begin
    // behind it.
    if (in.offset() < picture.dataSize)
        in.skip(1);
    Palettes colors = {};
    for (int map = 0; map < linesWithColors * mapsPerLine; ++map) {
        const int used = in.be16();
        for (int i = 0; i < mapSize; ++i) {
            if (used >> i & 1)
                colors[size_t(map / mapsPerLine + 1)][size_t(map % mapsPerLine * mapSize + i)] = in.be16();
        }
    }
    const int status = loadSpectrum(
        ctx, "Spectrum 512 (Compressed)",
        [&](int x, int y) { return valueInPlanes(planes.data(), x, 40, 7960, y - 1); }, colors, 4);
    // A damaged picture is still drawn as far as it goes, and the error is reported afterwards.
    return status || (whole && in.ok()) ? status : ZOV_READ_ERROR;
}

static int zovLoadSpectrum512Smooshed(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int coded = linesWithColors * 160;
    PackedSpectrum picture;
    if (int status = readPacked(stream, &picture))
        return status;
    // The last byte tells whether the bytes go down the columns or along each plane.
    const bool inColumns = picture.file.size() && picture.file.data()[picture.file.size() - 1] % 2 == 0;
    std::vector<uint8_t> screen(screenSize);
    ByteReader &in = picture.in;
    // The colours are read from `in` later on, so this relies on sub() leaving `in` behind the
    // codes.
    ByteReader codes = in.sub(std::min<uint64_t>(picture.dataSize, in.left()));
    int done = 0;
    const auto put = [&](uint8_t value) {
        if (done < coded)
            screen[size_t(inColumns ? (done % linesWithColors + 1) * 160 + done / linesWithColors : 160 + done)]
                = value;
        ++done;
    };
    while (!codes.atEnd()) {
        const int code = codes.u8();
        // Codes from 128 bring code - 127 literal bytes, 1 to 128 of them. Lower codes repeat one
        // byte code + 3 times, 3 to 130.
        if (code >= 128) {
            for (int count = code - 127; count > 0; --count)
                put(codes.u8());
        } else {
            const uint8_t value = codes.u8();
            for (int count = code + 3; count > 0; --count)
                put(value);
        }
    }

    Palettes colors = {};
    uint32_t pending = 0;
    int pendingBits = 0;
    // Takes bits from the highest down, across byte borders. At most 13 bits wait when another
    // byte is added, so the 32 bits of pending are enough.
    const auto take = [&](int bits) {
        for (; pendingBits < bits; pendingBits += 8)
            pending = pending << 8 | in.u8();
        pendingBits -= bits;
        return pending >> pendingBits & ((1u << bits) - 1);
    };
    for (int map = 0; map < linesWithColors * mapsPerLine; ++map) {
        const uint32_t used = take(14);
        for (int i = 1; i <= 14; ++i) {
            // The highest of the 14 bits stands for colour 1. Colours 0 and 15 of a map are never
            // stored and stay black. A stored colour has 9 bits, which is why loadSpectrum gets 3
            // as the distance.
            if (used >> (14 - i) & 1)
                colors[size_t(map / mapsPerLine + 1)][size_t(map % mapsPerLine * mapSize + i)] = uint16_t(take(9));
        }
    }
    // In columns, a line holds its four planes side by side, 40 bytes each. Otherwise each plane
    // is whole, 199 * 40 = 7960 bytes long.
    const int lineStride = inColumns ? 160 : 40, planeStride = inColumns ? 40 : 7960;
    const int status = loadSpectrum(
        ctx, "Spectrum 512 (Smooshed)",
        [&](int x, int y) { return valueInPlanes(screen.data() + 160, x, lineStride, planeStride, y - 1); }, colors, 3);
    return status || (done >= coded && in.ok()) ? status : ZOV_READ_ERROR;
}

static int zovLoadGfaRaytrace(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // The size is 8 bytes of head, 32000 of screen and 200 blocks of 46 words: 8 + 32000 + 18400 =
    // 50408.
    constexpr int fileSize = 50408, blockWords = 46;
    uint8_t head[8];
    if (stream->size != fileSize || !zovReadHead(stream, head).match("sul\r\n"))
        return ZOV_NOT_THIS_FORMAT;
    ZovBuffer file;
    if (int status = zovReadRest(stream, &file))
        return status;
    const auto word = [&](int block, int index) {
        const uint8_t *bytes = file.data() + screenSize + 2 * (block * blockWords + index);
        return bytes[0] << 8 | bytes[1];
    };
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 24, "Gfa Raytrace");
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int y, uint8_t *buffer) {
        std::fill_n(buffer, 3 * width, 0);
        for (int x = 0; y && x < width; ++x) {
            const int value = valueInWords(file.data(), x, y), odd = value % 2;
            if (!value)
                continue;
            int color;
            if (x < 20 * (value / 2) + 4 * odd + 41)
                color = word(y > 1 ? y - 2 : linesWithColors - 1, 30 + value);
            else if (x < 20 * ((value - 1) / 2) - 4 * odd + 209)
                color = word(y - 1, value - 1);
            else
                color = word(y - 1, 15 + value - 1);
            setColor(buffer + 3 * x, color >> 8, color >> 4, color);
        }
        return ZOV_OK;
    });
    zovLoadEnd(ctx);
    return status;
}

// ZOV_FORMAT_PROBED is set only for the format with a signature of its own. The Spectrum formats
// have none, or share one.
static const ZOV_FORMAT rows[] = {
    { "spu", "Spectrum 512", "spu", 0, zovLoadSpectrum512 },
    { "spc", "Spectrum 512 (Compressed)", "spc", 0, zovLoadSpectrum512Compressed },
    { "sps", "Spectrum 512 (Smooshed)", "sps", 0, zovLoadSpectrum512Smooshed },
    { "gfaray", "Gfa Raytrace", "sul", ZOV_FORMAT_PROBED, zovLoadGfaRaytrace },
};
static const ZovFormatFamily family(rows);
