// Commodore 64 pictures with new colours in every line of a cell, and those that flicker between
// two such pictures, which are shown blended.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/retro/c64.h"

#include <array>
#include <vector>

using namespace std::literals;

namespace {

// The bitmap begins at 0, eight screens of 2048 bytes begin at 0x4000, and 1024 colours close the
// buffer: 0x4000 + 8 * 2048 = 0x8000, and 0x8000 + 1024 = 33792.
constexpr int bufferSize = 33792, colorsAt = 0x8000;

constexpr uint8_t fliPalette[] = { 0x00, 0x00, 0x00, 0xFF, 0xFF, 0xFF, 0x88, 0x00, 0x00, 0xAA, 0xFF, 0xEE, 0xCC, 0x44,
    0xCC, 0x00, 0xCC, 0x55, 0x00, 0x00, 0xAA, 0xEE, 0xEE, 0x77, 0xDD, 0x88, 0x55, 0x66, 0x44, 0x00, 0xFF, 0x77, 0x77,
    0x33, 0x33, 0x33, 0x77, 0x77, 0x77, 0xAA, 0xFF, 0x66, 0x00, 0x88, 0xFF, 0xBB, 0xBB, 0xBB };

constexpr uint8_t blendPalette[16][3] = { { 0x00, 0x00, 0x00 }, { 0xF0, 0xF0, 0xF0 }, { 0xF0, 0x00, 0x00 },
    { 0x00, 0xF0, 0xF0 }, { 0xF0, 0x00, 0xF0 }, { 0x00, 0xF0, 0x00 }, { 0x00, 0x00, 0xF0 }, { 0xF0, 0xF0, 0x00 },
    { 0xF0, 0x60, 0x00 }, { 0xA0, 0x40, 0x00 }, { 0xF0, 0x70, 0x70 }, { 0x50, 0x50, 0x50 }, { 0x80, 0x80, 0x80 },
    { 0x90, 0xF0, 0x90 }, { 0x90, 0x90, 0xF0 }, { 0xB0, 0xB0, 0xB0 } };

// The values index the names in zovDecodeFli, so both lists must keep the same order.
enum class Fli { Multicolor, Hires, Tall };

// One layout serves all three kinds, so that drawFliLine needn't know how a file was arranged. The
// screens lie 2048 bytes apart because a tall picture has 2000 cells, though the other kinds fill
// only 1024 bytes of each.
struct FliPicture {
    static constexpr int screensAt = 0x4000, screenSize = 2048;

    uint8_t *screen(int number) { return memory.data() + screensAt + number * screenSize; }

    // Starts as zeros, so whatever a short file leaves out is still drawn, as zeros.
    std::vector<uint8_t> memory = std::vector<uint8_t>(bufferSize);
    std::array<uint8_t, 256> backgrounds = {}; // of the lines
};

} // namespace

static void drawFliLine(const FliPicture &picture, Fli kind, int y, uint8_t *out)
{
    // The chip shows no colours of its own in the first three cells.
    constexpr int lateCells = 3, lateColor = 15, lateThirdColor = 9;
    const uint8_t *memory = picture.memory.data();
    for (int column = 0; column < zovC64CellsPerRow; ++column) {
        const int cell = zovC64CellAt(column, y), pixels = memory[cell * 8 + y % 8];
        const int screen = memory[FliPicture::screensAt + y % 8 * FliPicture::screenSize + cell];
        const bool isLate = column < lateCells;
        // A tall picture has more cells than there are colours, so its lower part uses them again:
        // cell 1030 takes colour 6.
        const int third = memory[colorsAt + cell % 1024] & 15;
        // Only 256 backgrounds exist, so the kind must be tested before y is used as an index: a
        // tall picture has 400 lines.
        const int background = kind == Fli::Multicolor ? picture.backgrounds[size_t(y)] & 15 : 0;
        // Ordered by the value of a bit pair: 0 is the background, 1 and 2 are the halves of the
        // screen's byte, 3 is the cell's own colour.
        const int colors[] = { background, isLate ? lateColor : screen >> 4, isLate ? lateColor : screen & 15,
            isLate ? lateThirdColor : third };
        // Clearing the lowest bit of the shift gives both points of a pair the same colour, so
        // 0x1B becomes 0, 0, 1, 1, 2, 2, 3, 3. Hires takes single bits and needs only the screen's
        // byte: set bits use its upper half, clear bits its lower.
        for (int bit = 7; bit >= 0; --bit) {
            if (kind == Fli::Hires)
                *out++ = uint8_t(colors[pixels >> bit & 1 ? 1 : 2]);
            else
                *out++ = uint8_t(colors[pixels >> (bit & ~1) & 3]);
        }
    }
}

static int zovDecodeFli(Fli kind, const FliPicture &picture, ZOV_LOAD_CONTEXT *ctx)
{
    static const char *const names[] = { "FLI", "AFLI", "BFLI" };
    ZOV_IMAGE_HEADER header = zovImageHeader(zovC64Width, kind == Fli::Tall ? 400 : 200, 4, names[int(kind)]);
    header.flags = ZOV_LINE_BYTE_PER_PIXEL;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int y, uint8_t *buffer) {
        drawFliLine(picture, kind, y, buffer);
        return ZOV_OK;
    });
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, fliPalette);
    return status;
}

// The lower half lies behind the upper one, and begins in what the screens have left free.
static void readTallFli(ByteReader *in, FliPicture *picture)
{
    // The upper half has 1000 cells for each screen, the lower half the other 1000. The 24 cells
    // from 1000 to 1023 are stored after those from 1024 on, and 24 cells of 8 bytes make the 192
    // bytes that the bitmap sets apart in the same way.
    constexpr int cells = 1000, gap = 24, upperBitmap = 8000, bitmapGap = 192;
    uint8_t *bitmap = picture->memory.data();
    in->read(bitmap + colorsAt, 1024);
    for (int i = 0; i < 8; ++i) {
        in->read(picture->screen(i), cells);
        in->skip(gap);
    }
    in->read(bitmap, upperBitmap);
    in->skip(bitmapGap);
    for (int i = 0; i < 8; ++i) {
        // Cells 1024 to 1999 come first, then 24 unused bytes, then cells 1000 to 1023. The reads
        // must keep the file's order, not that of the cells.
        in->read(picture->screen(i) + 1024, 976);
        in->skip(gap);
        in->read(picture->screen(i) + cells, gap);
    }
    in->read(bitmap + 8192, 7808);
    in->skip(bitmapGap);
    in->read(bitmap + upperBitmap, bitmapGap);
}

static int zovLoadC64Fli(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[3];
    ByteReader mark = zovReadHead(stream, head);
    // These marks hold a zero byte, at which a plain string would end, hence the string views.
    const bool isTall = mark.match("\xFF;b"), isHires = mark.match("\0\x40"sv);
    const bool hasBackgrounds = mark.match("\0;"sv), hasNone = mark.match("\0<"sv);
    // The least sizes are the sums of the parts: 2 + 256 + 1024 + 8192 + 8000 = 17474, and 256
    // fewer without backgrounds. Up to 2048 further bytes are accepted.
    const auto sizeIn = [&](int least, int most) { return stream->size >= least && stream->size <= most; };
    if (!isTall && !isHires && !(hasBackgrounds && sizeIn(17474, 19522)) && !(hasNone && sizeIn(17218, 19266)))
        return ZOV_NOT_THIS_FORMAT;
    ZovBuffer file;
    zovSeek(stream, isTall ? 3 : 2);
    if (int status = zovReadRest(stream, &file))
        return status;

    ByteReader in(file.data(), file.size());
    FliPicture picture;
    if (isTall) {
        readTallFli(&in, &picture);
    } else {
        if (hasBackgrounds)
            in.read(picture.backgrounds.data(), picture.backgrounds.size());
        if (!isHires)
            in.read(picture.memory.data() + colorsAt, 1024);
        for (int i = 0; i < 8; ++i)
            in.read(picture.screen(i), 1024);
        in.read(picture.memory.data(), 8000);
    }
    const int status = zovDecodeFli(isTall ? Fli::Tall : isHires ? Fli::Hires : Fli::Multicolor, picture, ctx);
    // A short file is drawn as far as it goes and reported only afterwards. An error from drawing
    // comes first.
    return status || in.ok() ? status : ZOV_READ_ERROR;
}

namespace {

// Points into the caller's buffer, which must outlive the decoding. Each frame has its own eight
// screens, 1024 bytes apart, and its own bitmap, while both share the colours.
struct InterlacedFli {
    const uint8_t *screens[2];
    const uint8_t *bitmaps[2];
    const uint8_t *colors;
};

} // namespace

// The second picture is shown half a point to the right.
static int zovDecodeInterlacedFli(const InterlacedFli &picture, ZOV_LOAD_CONTEXT *ctx, const char *description)
{
    ZOV_IMAGE_HEADER header = zovImageHeader(zovC64Width, zovC64Height, 24, description);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int y, uint8_t *buffer) {
        // The first point has no second-frame colour before it and is blended with black, so a
        // level of 0xF0 becomes 0x78.
        std::fill_n(buffer, 3, 0);
        for (int pair = 0; pair < zovC64Width / 2; ++pair, buffer += 6) {
            const int cell = zovC64CellAt(pair / 4, y), third = picture.colors[cell] & 15;
            const uint8_t *shown[2];
            for (int frame = 0; frame < 2; ++frame) {
                const int screen = picture.screens[frame][y % 8 * 1024 + cell];
                const int colors[] = { 0, screen >> 4, screen & 15, third };
                const int pixels = picture.bitmaps[frame][cell * 8 + y % 8];
                shown[frame] = blendPalette[colors[pixels >> (6 - 2 * (pair % 4)) & 3]];
            }
            // The left point mixes this pair's first frame with the second frame of the pair
            // before. The right point mixes both frames of this pair.
            for (int i = 0; i < 3; ++i) {
                buffer[i] = uint8_t((buffer[i] + shown[0][i]) / 2);
                buffer[3 + i] = uint8_t((shown[0][i] + shown[1][i]) / 2);
                buffer[6 + i] = shown[1][i];
            }
        }
        return ZOV_OK;
    });
    zovLoadEnd(ctx);
    return status;
}

static int zovLoadFunPainter(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr size_t size = 33676;
    uint8_t head[18];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("\xF0\x3F"sv) || (!in.match("FUNPAINT (QX) ") && !in.match("FUNPAINT (MT) ")))
        return ZOV_NOT_THIS_FORMAT;
    const bool isPacked = in.u8();
    const int mark = in.u8();
    ZovBuffer file;
    if (int status = zovReadRest(stream, &file))
        return status;
    ByteReader codes(file.data(), file.size());
    std::vector<uint8_t> memory;
    while (memory.size() < size && !codes.atEnd()) {
        const uint8_t code = codes.u8();
        // A run is the mark, a count and a value: with the mark 0xFE, FE 05 20 gives five bytes of
        // 0x20. Unpacked files may hold the mark as an ordinary byte.
        if (!isPacked || code != mark) {
            memory.push_back(code);
            continue;
        }
        const size_t count = codes.u8();
        memory.insert(memory.end(), count, codes.u8());
    }
    // The last bytes are free.
    constexpr size_t used = 33576;
    // The second bitmap ends here, at 25576 + 8000. This must be asked before the resize below
    // hides what was missing.
    const bool whole = memory.size() >= used;
    memory.resize(std::max(memory.size(), size));
    const uint8_t *data = memory.data();
    const int status = zovDecodeInterlacedFli(
        { { data, data + 17384 }, { data + 8192, data + 25576 }, data + 16384 }, ctx, "Fun Painter II");
    return status || whole ? status : ZOV_READ_ERROR;
}

static int zovLoadGunPaint(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // The name follows the 1000 cells of the first screen, inside the picture's own data. That is
    // why the stream goes back to byte 2 after the check.
    constexpr size_t nameAt = 1000, used = 2 * 8192 + 1024 + 8192 + 8000;
    uint8_t head[1016];
    ByteReader in = zovReadHead(stream, head);
    if (in.le16() != 0x4000 || !in.skip(nameAt) || (!in.match("GUNPAINT (XQ) ") && !in.match("GUNPAINT (JZ) ")))
        return ZOV_NOT_THIS_FORMAT;
    zovSeek(stream, 2);
    ZovBuffer file;
    if (int status = zovReadRest(stream, &file))
        return status;
    std::vector<uint8_t> memory(file.data(), file.data() + file.size());
    // Filled up with zeros so that the offsets below stay inside. The pointer is taken afterwards,
    // since resizing may move the data.
    memory.resize(std::max(file.size(), used));
    const uint8_t *data = memory.data();
    const int status
        = zovDecodeInterlacedFli({ { data, data + 17408 }, { data + 8192, data + 25600 }, data + 16384 }, ctx, "IFLI");
    return status || file.size() >= used ? status : ZOV_READ_ERROR;
}

static const ZOV_FORMAT rows[] = {
    { "bfli", "BFLI", "bfl,bfli,fli,flp,afl", 0, zovLoadC64Fli },
    { "fp2", "Fun Painter II", "fp2,fun", ZOV_FORMAT_PROBED, zovLoadFunPainter },
    { "gun", "GunPaint", "gun,ifl", 0, zovLoadGunPaint },
};
static const ZovFormatFamily family(rows);
