// Screen memory and pictures of home computers, each in the order of its machine.
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <array>
#include <vector>

using Fill = std::function<int(int line, uint8_t *buffer)>;

// One byte for each pixel, and the machine's own colours
static int loadIndexed(ZOV_LOAD_CONTEXT *ctx, int width, int height, int bits, const char *description,
    const uint8_t *palette, const Fill &fill)
{
    // The header names the machine's own depth, but the flag makes every line one byte per pixel,
    // so bytesPerPlane is the width whatever bits says.
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, bits, description);
    header.flags = ZOV_LINE_BYTE_PER_PIXEL;
    header.bytesPerPlane = width;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // A failed fill still goes through zovLoadEnd, and its status is returned afterwards. Only a
    // failed zovLoadBegin leaves without that call.
    const int status = zovFillLines(ctx, fill);
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, palette);
    return status;
}

// 6144 bytes of pixels (192 lines of 32) and 768 bytes of colours (24 rows of 32 cells) make 6912.
constexpr int zxWidth = 256, zxHeight = 192, zxScreenSize = 6912;

// In memory the lines of each third stand in the order of their last three bits.
static int zxMemoryRow(int y)
{
    return (y & 0xC0) | (y & 7) << 3 | (y >> 3 & 7);
}

// Reads from wherever the stream stands, so each caller must first bring it to the start of the
// screen. Without hasBright the pixels keep to the first eight colours.
static int zovDecodeZxScreen(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description, bool hasBright = true)
{
    static const uint8_t palette[] = { 0x00, 0x00, 0x00, 0x00, 0x00, 0xBF, 0xBF, 0x00, 0x00, 0xBF, 0x00, 0xBF, 0x00,
        0xBF, 0x00, 0x00, 0xBF, 0xBF, 0xBF, 0xBF, 0x00, 0xBF, 0xBF, 0xBF, 0x00, 0x00, 0x00, 0x00, 0x00, 0xFF, 0xFF,
        0x00, 0x00, 0xFF, 0x00, 0xFF, 0x00, 0xFF, 0x00, 0x00, 0xFF, 0xFF, 0xFF, 0xFF, 0x00, 0xFF, 0xFF, 0xFF };
    uint8_t screen[zxScreenSize];
    if (int status = zovReadExactly(stream, screen, sizeof screen))
        return status;
    return loadIndexed(ctx, zxWidth, zxHeight, 4, description, palette, [&](int y, uint8_t *buffer) {
        for (int x = 0; x < zxWidth; ++x) {
            // One attribute byte colours a cell of 8 by 8 pixels. Unlike the pixel rows, the
            // attributes lie in plain order: x = 20, y = 10 finds 6144 + 32 + 2 = 6178.
            const int attribute = screen[6144 + y / 8 * 32 + x / 8];
            // Bit 6 of the attribute moves down to bit 3, which adds 8 to the colour and so picks
            // the second half of the palette. Attribute 0x47 gives 15 for a set pixel and 8 for a
            // clear one.
            const int bright = hasBright ? attribute >> 3 & 8 : 0;
            const bool isSet = screen[zxMemoryRow(y) * 32 + x / 8] >> (7 - x % 8) & 1;
            buffer[x] = uint8_t((isSet ? attribute & 7 : attribute >> 3 & 7) | bright);
        }
        return ZOV_OK;
    });
}

static int zovLoadZxScreen(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // A bare screen has no signature, so its exact size is the whole test.
    return stream->size == zxScreenSize ? zovDecodeZxScreen(stream, ctx, "ZX Spectrum standard screen")
                                        : ZOV_NOT_THIS_FORMAT;
}

static int zovLoadZxHobetta(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[17];
    ByteReader in = zovReadHead(stream, head);
    in.skip(12);
    // 17 bytes of header and 6912 of screen make 6929. The head has been read by now, so the
    // stream already stands at the screen.
    return stream->size == 6929 && in.le16() == 0x1B ? zovDecodeZxScreen(stream, ctx, "ZX Spectrum Hobetta")
                                                     : ZOV_NOT_THIS_FORMAT;
}

static int zovLoadZxSnapshot(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // 27 bytes of registers come before 48 K of memory, 27 + 49152 = 49179. That memory begins
    // with the screen, so the decoder can start right after the registers.
    if (stream->size != 49179 || !zovSeek(stream, 27))
        return ZOV_NOT_THIS_FORMAT;
    return zovDecodeZxScreen(stream, ctx, "ZX Spectrum Snapshot", false);
}

static int zovLoadMsx2(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    static const uint8_t palette[] = { 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x20, 0xC0, 0x20, 0x60, 0xE0, 0x60, 0x20,
        0x20, 0xE0, 0x40, 0x60, 0xE0, 0xA0, 0x20, 0x20, 0x40, 0xC0, 0xE0, 0xE0, 0x20, 0x20, 0xE0, 0x60, 0x60, 0xC0,
        0xC0, 0x20, 0xC0, 0xC0, 0x80, 0x20, 0x80, 0x20, 0xC0, 0x40, 0xA0, 0xA0, 0xA0, 0xA0, 0xE0, 0xE0, 0xE0 };
    // The pixel patterns begin at 0 in video memory and their colours at 0x2000, with the same
    // offset inside both tables.
    constexpr int memorySize = 0x4000, colorsAt = 0x2000;
    uint8_t head[7];
    ByteReader in = zovReadHead(stream, head);
    in.skip(1);
    const int start = in.le16(), end = in.le16();
    // Both addresses come from the file and are used as places in the array below. This test keeps
    // the whole range inside its 0x4000 bytes.
    if (start >= end || end >= memorySize)
        return ZOV_NOT_THIS_FORMAT;
    // The file may hold just a part of the memory. What it leaves out stays zero, which shows as
    // colour 0.
    std::array<uint8_t, memorySize> memory = {};
    // The end address is itself part of the data, hence the extra one: 0 to 0x37FF is 0x3800
    // bytes.
    if (zovReadExactly(stream, memory.data() + start, size_t(end - start + 1)))
        return ZOV_NOT_THIS_FORMAT;
    return loadIndexed(ctx, 256, 192, 4, "Msx 2 Screen", palette, [&](int y, uint8_t *buffer) {
        for (int x = 0; x < 256; ++x) {
            // Each cell keeps its eight lines together, and 32 cells fill 256 bytes. For x = 20, y
            // = 10 that is 256 + 16 + 2 = 274. The largest result is 6143, so the patterns stay
            // below the colours.
            const size_t at = size_t(y / 8 * 256 + x / 8 * 8 + y % 8);
            const int colors = memory[colorsAt + at];
            // Each line of a cell has its own colour byte, with the colour of set pixels in the
            // high half and that of clear ones in the low half.
            buffer[x] = uint8_t(memory[at] >> (7 - x % 8) & 1 ? colors >> 4 : colors & 15);
        }
        return ZOV_OK;
    });
}

static int zovLoadCpc(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    static const uint8_t palette[] = { 0x00, 0x00, 0x7F, 0xFF, 0xFF, 0x00, 0x00, 0xFF, 0xFF, 0xFF, 0x00, 0x00, 0xFF,
        0xFF, 0xFF, 0x00, 0x00, 0x00, 0x00, 0x00, 0xFF, 0xFF, 0x00, 0xFF, 0x00, 0x7F, 0x7F, 0x7F, 0x7F, 0x00, 0x7F,
        0x7F, 0xFF, 0xFF, 0x7F, 0x7F, 0x00, 0xFF, 0x00, 0x7F, 0xFF, 0x7F, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00 };
    // The place in a byte of each bit of the leftmost pixel's value; the next pixels follow one lower.
    static const struct {
        // The pixels of a byte are interleaved, so a value is gathered bit by bit, lowest first.
        // In the first mode byte 0x88 has bits 7 and 3 set, which gives the left pixel 3 and the
        // right one, read from places 6, 2, 4 and 0, 0.
        int bits;
        std::array<int, 4> places;
    } modes[] = { { 4, { 7, 3, 5, 1 } }, { 2, { 7, 3 } }, { 1, { 7 } } };
    uint8_t head[128];
    ByteReader in = zovReadHead(stream, head);
    in.skip(1);
    // The 128 bytes of header and 16384 of screen memory make 16512. With the size fixed here, the
    // line offsets below cannot leave the buffer.
    if (stream->size != 16512 || !in.match("MODE"))
        return ZOV_NOT_THIS_FORMAT;
    const int code = in.u8();
    // Any character but 1 and 2 selects the mode with four bits for each pixel.
    const auto &mode = modes[code == '1' ? 1 : code == '2' ? 2 : 0];
    ZovBuffer screen;
    if (int status = zovReadRest(stream, &screen))
        return status;
    // A line is 80 bytes in every mode, so the width follows from the depth: 160, 320 or 640
    // pixels.
    const int pixelsPerByte = 8 / mode.bits, width = 80 * pixelsPerByte;
    return loadIndexed(ctx, width, 200, mode.bits, "CPC screen", palette, [&](int y, uint8_t *buffer) {
        for (int x = 0; x < width; ++x) {
            const int byte = screen.data()[y % 8 * 2048 + y / 8 * 80 + x / pixelsPerByte];
            int value = 0;
            for (int bit = 0; bit < mode.bits; ++bit)
                value |= (byte >> (mode.places[size_t(bit)] - x % pixelsPerByte) & 1) << bit;
            buffer[x] = uint8_t(value);
        }
        return ZOV_OK;
    });
}

static int zovLoadTrs80(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // 640 pixels are 80 bytes, and 240 such lines make 19200. There is no header, so nothing but
    // the size tells this format.
    if (stream->size != 19200)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(640, 240, 1, "TRS-80");
    return zovLoadRawLines(stream, ctx, header);
}

// A byte is six pixels, or changes the colours of what follows.
static int zovDecodeOricScreen(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description)
{
    static const uint8_t palette[] = { 0x00, 0x00, 0x00, 0xFF, 0x00, 0x00, 0x00, 0xFF, 0x00, 0xFF, 0xFF, 0x00, 0x00,
        0x00, 0xFF, 0xFF, 0x00, 0xFF, 0x00, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF };
    // 40 bytes of six pixels give the width of 240, and 200 such lines the 8000 bytes that both
    // callers count on.
    constexpr int lineBytes = 40, height = 200;
    uint8_t screen[lineBytes * height];
    if (zovReadExactly(stream, screen, sizeof screen))
        return ZOV_NOT_THIS_FORMAT;
    return loadIndexed(ctx, 240, height, 3, description, palette, [&](int y, uint8_t *buffer) {
        // Every line starts again with white on black. Colour changes do not carry over, so a line
        // can be decoded without the one before it.
        int ink = 7, paper = 0;
        for (int i = 0; i < lineBytes; ++i) {
            const int byte = screen[y * lineBytes + i], code = byte & 0x7F;
            // Codes 0 to 7 set the ink and 16 to 23 the paper. The change is made before the
            // pixels are written, so a new paper already colours the six pixels of its own byte.
            // Other codes below 32 leave both as they were.
            if (code < 8)
                ink = code;
            else if (code >= 16 && code < 24)
                paper = code - 16;
            for (int bit = 5; bit >= 0; --bit) {
                // A code below 32 is drawn as six pixels of paper. The top bit of the byte turns a
                // colour into its complement: with ink 7 and paper 0, byte 0x41 gives five pixels
                // of 0 and one of 7, and 0xC1 gives five of 7 and one of 0.
                const int color = code >= 32 && (code >> bit & 1) ? ink : paper;
                *buffer++ = uint8_t(byte & 0x80 ? 7 - color : color);
            }
        }
        return ZOV_OK;
    });
}

static int zovLoadOricHires(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return stream->size == 8000 ? zovDecodeOricScreen(stream, ctx, "Oric Hires") : ZOV_NOT_THIS_FORMAT;
}

static int zovLoadOricTap(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // The longest header that passes has 15 leaders, their end mark, 8 skipped bytes, one more,
    // and a name of 63 with its zero. That is 89 bytes, which fits in the head.
    constexpr int screenSize = 8000, leader = 0x16, leaderEnd = 0x24, longestName = 63;
    uint8_t head[96];
    ByteReader in = zovReadHead(stream, head);
    int leaders = 0, code;
    // The loop also takes the byte after the leaders, and code keeps it for the comparison with
    // leaderEnd below.
    while ((code = in.u8()) == leader)
        ++leaders;
    in.skip(8);
    const int last = in.u8();
    const size_t nameAt = in.offset();
    in.cString();
    // The offset has moved past the name and its closing zero, hence the one added to longestName.
    // A file larger than the screen also keeps the seek below from going before its start.
    if (stream->size <= screenSize || leaders < 2 || leaders > 15 || code != leaderEnd || (last != 0 && last != 0xFF)
        || !in.ok() || in.offset() - nameAt > longestName + 1)
        return ZOV_NOT_THIS_FORMAT;
    // The picture is the last 8000 bytes, so the length of the name does not matter.
    zovSeek(stream, stream->size - screenSize);
    return zovDecodeOricScreen(stream, ctx, "Oric TAP");
}

namespace {

// The link to the next sprite, 12 skipped bytes and seven more words: 4 + 12 + 28 = 44.
constexpr uint32_t spriteHeaderSize = 44;

// start is a position in the file, while next, image and mask count from start. words and lines
// are each one less than the real number.
struct Sprite {
    int64_t start = 0;
    uint32_t next = 0, words = 0, lines = 0, firstBit = 0, lastBit = 0, image = 0, mask = 0, mode = 0;
};

} // namespace

// Fails on a short header or on a bit number outside a 32-bit word. The size calculation and the
// shifts of the pixels rely on those two ranges.
static bool readSpriteHeader(ZOV_STREAM *stream, int64_t start, Sprite *sprite)
{
    uint8_t bytes[spriteHeaderSize];
    zovSeek(stream, start);
    ByteReader in = zovReadHead(stream, bytes);
    *sprite = { start, in.le32() };
    in.skip(12);
    sprite->words = in.le32();
    sprite->lines = in.le32();
    sprite->firstBit = in.le32();
    sprite->lastBit = in.le32();
    sprite->image = in.le32();
    sprite->mask = in.le32();
    sprite->mode = in.le32();
    return in.ok() && sprite->lastBit < 32 && sprite->firstBit < 32;
}

// 0 for text modes, and below 0 for kinds of ink that nobody shows
static int spriteBits(uint32_t mode)
{
    // The old modes are plain numbers, and the table holds the depth of each.
    static constexpr uint8_t ofModes[]
        = { 1, 2, 4, 0, 1, 2, 0, 0, 2, 4, 8, 2, 4, 8, 4, 8, 4, 4, 1, 2, 4, 8, 4, 1, 8, 1, 2, 4, 8, 1, 2, 4 };
    if (mode < std::size(ofModes))
        return ofModes[mode];
    // Newer modes keep a type in bits 27 to 30, and types 1 to 6 stand for 1, 2, 4, 8, 16 and 32
    // bits. 0x30000000 has type 6, so 32 bits. Bit 31 is masked away here, as loadMaskedSprite
    // reads it as the sign of an eight-bit mask.
    const int type = int(mode >> 27 & 15);
    return type == 0 ? 0 : type < 7 ? 1 << (type - 1) : -1;
}

// The desktop's colours for each depth
static std::vector<uint8_t> spritePalette(int bits)
{
    if (bits == 1)
        return { 0, 0, 0, 255, 255, 255 };
    if (bits == 2)
        return { 0, 0, 0, 255, 0, 0, 255, 255, 0, 255, 255, 255 };
    if (bits == 4)
        return { 0xFF, 0xFF, 0xFF, 0xDD, 0xDD, 0xDD, 0xBB, 0xBB, 0xBB, 0x99, 0x99, 0x99, 0x77, 0x77, 0x77, 0x55, 0x55,
            0x55, 0x33, 0x33, 0x33, 0x00, 0x00, 0x00, 0x00, 0x44, 0x99, 0xEE, 0xEE, 0x00, 0x00, 0xCC, 0x00, 0xDD, 0x00,
            0x00, 0xEE, 0xEE, 0xBB, 0x55, 0x88, 0x00, 0xFF, 0xBB, 0x00, 0x00, 0xBB, 0xFF };
    std::vector<uint8_t> palette;
    for (int i = 0; i < 256; ++i) {
        const auto level = [i](int low, int high) {
            // The two lowest bits are a tint shared by the three channels, and each channel has
            // two bits of its own. For 0x17 the tint is 0x33, and red adds 0x44 and 0x88 to reach
            // 0xFF, while green and blue stay at 0x33.
            return uint8_t((i & 3) * 0x11 + (i >> low & 1) * 0x44 + (i >> high & 1) * 0x88);
        };
        palette.insert(palette.end(), { level(2, 4), level(5, 6), level(3, 7) });
    }
    return palette;
}

// A sprite's own colours stand between its header and its pixels, each twice for flashing ones.
static std::vector<uint8_t> paletteOf(ZOV_STREAM *stream, const Sprite &sprite, int bits)
{
    std::vector<uint8_t> palette = spritePalette(bits);
    const size_t entries = palette.size() / 3;
    // The sprite's own colours count only if the gap before the nearer of picture and mask holds
    // the full set. For 4 bits that means an offset of at least 44 + 16 * 8 = 172. Otherwise the
    // desktop's colours remain.
    if (std::min(sprite.image, sprite.mask) < spriteHeaderSize + 8 * entries)
        return palette;
    zovSeek(stream, sprite.start + spriteHeaderSize);
    for (size_t i = 0; i < entries; ++i) {
        uint8_t entry[8] = {};
        zovRead(entry, sizeof entry, 1, stream);
        // An entry is two words of four bytes. The colour is in bytes 1 to 3 of the first, and the
        // second, for flashing, is not used.
        std::copy_n(entry + 1, 3, &palette[3 * i]);
    }
    return palette;
}

namespace {

constexpr char spriteName[] = "Sprite (Risc OS)";

struct SpritePixels {
    // The leftmost pixel is in the lowest bits.
    uint32_t valueIn(const uint8_t *row, int x) const
    {
        // With 4 bits and firstBit 0, pixel 3 starts at bit 12, which is the high half of byte 1.
        const size_t bit = size_t(firstBit) + size_t(x) * bits;
        if (bits < 16)
            return row[bit / 8] >> bit % 8 & ((1u << bits) - 1);
        // Deeper pixels are whole bytes with the lowest first, so the loop goes from the last byte
        // down.
        uint32_t value = 0;
        for (int i = bits / 8 - 1; i >= 0; --i)
            value = value << 8 | row[bit / 8 + size_t(i)];
        return value;
    }

    // Both the picture and the mask are set up by position in braces, so the order of these fields
    // matters.
    int bits, width, firstBit;
    size_t lineBytes;
};

} // namespace

// The mask has the depth of the picture in the older modes and one bit, or eight, in the newer ones.
static int loadMaskedSprite(
    ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const Sprite &sprite, const SpritePixels &pixels, int height)
{
    constexpr uint32_t newestOldMode = 255, levelsOfAlpha = 0x80000000;
    const bool isOld = sprite.mode <= newestOldMode, hasLevels = !isOld && (sprite.mode & levelsOfAlpha);
    const int maskBits = isOld ? pixels.bits : hasLevels ? 8 : 1;
    // An old mask has the same layout as its picture. A new one starts at bit 0 and its lines are
    // filled up to whole words: 33 pixels of one bit take 64 bits, so 8 bytes.
    const SpritePixels mask = { maskBits, pixels.width, isOld ? pixels.firstBit : 0,
        isOld ? pixels.lineBytes : (size_t(pixels.width) * maskBits + 31) / 32 * 4 };
    const std::vector<uint8_t> palette
        = pixels.bits < 16 ? paletteOf(stream, sprite, pixels.bits) : std::vector<uint8_t>();
    ZOV_IMAGE_HEADER header = zovImageHeader(pixels.width, height, 32, spriteName);
    // The lines handed over are 32 bits deep because of the opacity, so the depth in the file is
    // reported separately.
    zovReportFileDepth(&header, pixels.bits < 16 ? pixels.bits : 8, pixels.bits < 16 ? 1 : 3);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    std::vector<uint8_t> row(pixels.lineBytes), maskRow(mask.lineBytes);
    const int status = zovFillLines(ctx, [&](int line, uint8_t *buffer) {
        // Picture and mask lie apart in one stream, so each line needs a seek to both. The offset
        // is 64 bits wide because of the multiplication.
        zovSeek(stream, sprite.start + sprite.image + line * int64_t(row.size()));
        const int read = zovReadExactly(stream, row.data(), row.size());
        zovSeek(stream, sprite.start + sprite.mask + line * int64_t(maskRow.size()));
        const int maskRead = zovReadExactly(stream, maskRow.data(), maskRow.size());
        for (int x = 0; x < pixels.width; ++x, buffer += 4) {
            const uint32_t value = pixels.valueIn(row.data(), x), opacity = mask.valueIn(maskRow.data(), x);
            // Up to 8 bits the value is an index, and the palette has an entry for each possible
            // one. With 16 bits red is in the lowest five, and 0 to 31 is stretched to 0 to 255:
            // 16 becomes 131. With 32 bits red is the lowest byte.
            for (int i = 0; i < 3; ++i)
                buffer[i] = pixels.bits < 16 ? palette[3 * value + size_t(i)]
                    : pixels.bits == 16      ? uint8_t((value >> 5 * i & 31) * 255 / 31)
                                             : uint8_t(value >> 8 * i);
            // Without levels, any value but zero in the mask means fully opaque, whatever its
            // depth.
            buffer[3] = hasLevels ? uint8_t(opacity) : opacity ? 255 : 0;
        }
        return read ? read : maskRead;
    });
    zovLoadEnd(ctx);
    return status;
}

static int zovLoadAcornSprite(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[12];
    ByteReader in = zovReadHead(stream, head);
    const uint32_t count = in.le32(), first = in.le32();
    // Each sprite has a header of 44 bytes, which limits how many a file can hold. An offset below
    // 4 would put the first one before the start of the file.
    if (!in.ok() || count < 1 || count > uint64_t(stream->size) / 44 || first < 4)
        return ZOV_NOT_THIS_FORMAT;
    ctx->imageCount = int(count);
    Sprite sprite;
    // Offsets count from a word that stands in memory but not in the file, so they are 4 too large
    // here. An offset of 16 means position 12, right after this head.
    int64_t start = first - 4;
    // The sprites form a chain, so the wanted one is found by reading every header before it. An
    // index past the end gives the last sprite. start has moved on when the loop ends, and
    // sprite.start is the one to use.
    for (int i = 0; i <= std::min(ctx->imageIndex, ctx->imageCount - 1); ++i, start += sprite.next) {
        if (!readSpriteHeader(stream, start, &sprite))
            return ZOV_NOT_THIS_FORMAT;
    }
    const int bits = spriteBits(sprite.mode);
    if (bits < 0)
        return zovLoadRefuse(ctx, "Sprite : Unknown mode !");
    const int64_t lineBits = (int64_t(sprite.words) + 1) * 32;
    // The unused bits at both ends of a line are taken off. Two words (words = 1) with firstBit 0
    // and lastBit 15 leave 64 - 16 = 48 bits, which is 12 pixels of 4 bits. 64-bit arithmetic
    // keeps a huge word count from wrapping.
    const int64_t usedBits = lineBits - (31 - int64_t(sprite.lastBit)) - sprite.firstBit;
    // lines is one less than the height, so it must be below the limit and not equal to it. Text
    // modes end here too, with 0 bits.
    if (!bits || usedBits < bits || usedBits / bits > ZOV_MAX_SIDE || sprite.lines >= uint32_t(ZOV_MAX_SIDE))
        return ZOV_NOT_THIS_FORMAT;

    const int width = int(usedBits / bits), height = int(sprite.lines) + 1;
    const SpritePixels pixels = { bits, width, int(sprite.firstBit), size_t(lineBits / 8) };
    // A sprite without a mask has the same offset for both.
    if (sprite.mask > sprite.image)
        return loadMaskedSprite(stream, ctx, sprite, pixels, height);
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, bits == 16 ? 15 : bits, spriteName);
    header.flags = bits < 16 ? ZOV_LINE_BYTE_PER_PIXEL
        : bits == 16         ? ZOV_LINE_555_RED_LOW
                             : ZOV_LINE_ALPHA_MAY_BE_UNUSED;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    std::vector<uint8_t> row(pixels.lineBytes);
    // One seek is enough, because the lines follow each other and nothing else moves the stream
    // until they are read.
    zovSeek(stream, sprite.start + sprite.image);
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) {
        const int read = zovReadExactly(stream, row.data(), row.size());
        if (bits >= 16)
            std::copy_n(row.data() + sprite.firstBit / 8, size_t(width) * bits / 8, buffer);
        for (int x = 0; bits < 16 && x < width; ++x)
            buffer[x] = uint8_t(pixels.valueIn(row.data(), x));
        return read;
    });
    // paletteOf moves the stream, so it has to wait until the last line has been read.
    if (bits < 16)
        zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, paletteOf(stream, sprite, bits).data());
    else
        zovLoadEnd(ctx);
    return status;
}

static int zovLoadRipIcon(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    static const uint8_t palette[] = { 0x00, 0x00, 0x00, 0x00, 0x00, 0xAA, 0x00, 0xAA, 0x00, 0x00, 0xAA, 0xAA, 0xAA,
        0x00, 0x00, 0xAA, 0x00, 0xAA, 0xAA, 0x55, 0x00, 0x80, 0x80, 0x80, 0xCC, 0xCC, 0xCC, 0x55, 0x55, 0xFF, 0x55,
        0xFF, 0x55, 0x55, 0xFF, 0xFF, 0xFF, 0x55, 0x55, 0xFF, 0x55, 0xFF, 0xFF, 0xFF, 0x55, 0xFF, 0xFF, 0xFF };
    // The file keeps both sizes less one. Width comes first, and the two reads must stay in this
    // order.
    const int64_t width = zovReadWordLE(stream), height = zovReadWordLE(stream);
    if (stream->size < 4 || stream->size < width * height / 2)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width) + 1, int(height) + 1, 1, "RIPTerm Image");
    // Four planes of one bit each combine into an index for the 16 colours.
    header.planes = 4;
    header.flags = ZOV_LINE_REVERSED; // the highest bit comes first
    return zovLoadRawLines(stream, ctx, header, ZOV_PALETTE_RGB, 8, palette);
}

// Half bytes, the low one first, without regard to the lines' ends
static int zovLoadGrs16(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[22];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("HPHP49-C") || !in.match("\x2C\x2A") || (in.u8() & 15) || !in.skip(2) || !in.match("GR16"))
        return ZOV_NOT_THIS_FORMAT;
    const uint64_t sizes = in.le32() | uint64_t(in.u8()) << 32;
    // The lower 20 bits are the height and the upper 20 the width: 0x08300040 gives a height of 64
    // and a width of 131.
    const int height = int(sizes & 0xFFFFF), width = int(sizes >> 20);
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 4, "GRS 16");
    header.flags = ZOV_LINE_BYTE_PER_PIXEL;
    if (!in.ok())
        return ZOV_READ_ERROR;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // These two outlive a line. With a width of 131 the first line ends in the middle of byte 66,
    // and the second begins with the high half of that byte, so lines must be filled in file
    // order.
    int pair = 0;
    bool highIsLeft = false;
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) -> int {
        for (int x = 0; x < width; ++x, highIsLeft = !highIsLeft) {
            if (!highIsLeft && (pair = getc_unlocked(stream->file)) == EOF)
                return ZOV_READ_ERROR;
            buffer[x] = uint8_t(highIsLeft ? pair >> 4 : pair & 15);
        }
        return ZOV_OK;
    });
    zovLoadEnd(ctx, ZOV_PALETTE_INVERTED);
    return status;
}

static int zovLoadSstv(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int width = 256, height = 240;
    if (stream->size != 3 * width * height)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 24, "Slow Scan Television");
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) {
        // The levels are scaled in place: 63 becomes 252, while 64 would be 256, too large for a
        // byte, and is held at 255.
        const int read = zovReadExactly(stream, buffer, 3 * width);
        // Six bits, but some programs write 64 for white.
        std::transform(buffer, buffer + 3 * width, buffer, [](int level) { return uint8_t(std::min(level * 4, 255)); });
        return read;
    });
    zovLoadEnd(ctx);
    return status;
}

// The loaders are local to these lines, so a format can be reached only through its row here.
static const ZOV_FORMAT rows[] = {
    { "zxscr", "ZX Spectrum standard screen", "scr", 0, zovLoadZxScreen },
    { "zxhob", "ZX Spectrum Hobetta", "$s,$c,!s", 0, zovLoadZxHobetta },
    { "zxsna", "ZX Spectrum Snapshot", "sna", ZOV_FORMAT_DOCUMENT, zovLoadZxSnapshot },
    { "msx2", "Msx 2 Screen", "sc2", 0, zovLoadMsx2 },
    { "cpc", "Amstrad Cpc Screen", "cpc", 0, zovLoadCpc },
    { "hr", "TRS 80", "hr", 0, zovLoadTrs80 },
    { "ohir", "Oric Hires", "hir", 0, zovLoadOricHires },
    { "otap", "Oric TAP", "tap", ZOV_FORMAT_DOCUMENT, zovLoadOricTap },
    { "acorn", "Acorn Sprite", "acorn", 0, zovLoadAcornSprite },
    { "ript", "RIPTerm Image", "icn", 0, zovLoadRipIcon },
    { "g16", "GRS16", "g16", ZOV_FORMAT_PROBED, zovLoadGrs16 },
    { "hrz", "Slow Scan Television", "hrz", 0, zovLoadSstv },
};
static const ZovFormatFamily family(rows);
