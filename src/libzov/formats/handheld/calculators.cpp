// Pictures from graphing calculators.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/lowbitfirst.h"

#include <array>
#include <cstdio>
#include <string>
#include <strings.h>
#include <vector>

using namespace std::literals;

namespace {

// An object of height H may hold several pictures below each other, which are bits of the grey levels.
struct Grob {
    // Both sides are those of the whole object: with grey levels below each other, the height
    // counts the lines of all of them.
    uint32_t width = 0, height = 0;
    int model = 0;
    char revision = 0;
    // The data is then hexadecimal text, two characters to a byte, and model and revision stay 0.
    bool isText = false;
    int64_t dataAt = 0;

    // Lines fill whole bytes: 131 pixels take (131 + 7) / 8 = 17 bytes.
    int lineBytes() const { return int((width + 7) / 8); }
};

// Takes up the low five half bytes of the header's first ten, below the object's size.
constexpr uint32_t prolog = 0x02B1E;
// Six levels give 64 greys, which is also the most that zovSaveGrob accepts.
constexpr int mostLevels = 6;

} // namespace

// Works on its own copy of the reader, so after a refusal the caller can try the other header from
// the start. It may refuse after filling in some fields, which the caller must then reset.
static bool zovReadGrobBinaryHeader(ByteReader in, Grob *grob)
{
    const auto mark = reinterpret_cast<const char *>(in.take(8));
    if (!mark)
        return false;
    const std::string_view text(mark, 8);
    const bool isOld = text.substr(0, 7) == "HP38Bin" || text.substr(0, 7) == "HP39Bin";
    if (!isOld && text.substr(0, 7) != "HPHP48-" && text.substr(0, 7) != "HPHP49-")
        return false;
    // The model's two digits come after "HP" in the old marks and after "HPHP" in the others.
    // "HPHP48-E" gives 4 and 8, so model 48, with revision E.
    const size_t digits = isOld ? 2 : 4;
    grob->model = 10 * (text[digits] - '0') + text[digits + 1] - '0';
    grob->revision = text[7];
    // The old marks have three more bytes before the numbers, which then start at 11 and not at 8.
    if (isOld)
        in.skip(3);
    // Four numbers of five half bytes, the lowest first
    const uint64_t first = in.le32() | uint64_t(in.u8()) << 32, second = in.le32() | uint64_t(in.u8()) << 32;
    // The lower 20 bits are the height and the upper 20 the width. The bytes 40 00 30 08 00 make
    // 0x08300040, which is a height of 0x40 = 64 and a width of 0x83 = 131.
    grob->height = uint32_t(second & 0xFFFFF);
    grob->width = uint32_t(second >> 20);
    grob->dataAt = int64_t(in.offset());
    // The size in the upper bits of the first pair is not compared with anything; readGrobLines
    // works out the length from the sides.
    return in.ok() && (first & 0xFFFFF) == prolog;
}

// Expects an optional "%%HP:" part up to a semicolon, then "GROB", the width, the height and the
// digits of the data. Width and height must be 0 on entry, because the digits found are appended
// to what they hold.
static bool zovReadGrobAsciiHeader(ByteReader in, Grob *grob)
{
    if (in.match("%%HP:")) {
        // The test of the reader's state ends the search when the head holds no semicolon.
        while (in.ok() && !in.match(";"))
            in.skip(1);
        in.match("\r");
        in.match("\n");
    }
    if (!in.match("GROB "))
        return false;
    for (uint32_t *side : { &grob->width, &grob->height }) {
        // Digits are taken only until the number passes the largest side, so a long row of them
        // cannot make it grow without end. The caller refuses a side that is too large.
        for (; !in.atEnd() && *in.current() >= '0' && *in.current() <= '9' && *side <= uint32_t(ZOV_MAX_SIDE);
             in.skip(1))
            *side = *side * 10 + *in.current() - '0';
        if (side == &grob->width && !in.match(" "))
            return false;
    }
    // One separator must follow the height, and a line feed after it is taken too, so that CR LF
    // does not count as data.
    if (!in.match("\r") && !in.match(" ") && !in.match("\n"))
        return false;
    in.match("\n");
    grob->isText = true;
    grob->dataAt = int64_t(in.offset());
    return in.ok();
}

// Knows the digits and capital letters, so 'A' gives 10. Other characters count as 0 and do not
// fail the load.
static int halfByte(int c)
{
    return c >= '0' && c <= '9' ? c - '0' : c >= 'A' && c <= 'F' ? c - 'A' + 10 : 0;
}

// The object's lines with the leftmost pixel in the highest bits
static int readGrobLines(ZOV_STREAM *stream, const Grob &grob, int bitsPerPixel, std::vector<uint8_t> *lines)
{
    // A text object needs twice the bytes: 131 by 64 pixels are 17 * 64 = 1088 bytes, or 2176
    // characters.
    const uint64_t size = uint64_t(grob.lineBytes()) * grob.height, stored = size * (grob.isText ? 2 : 1);
    ZovBuffer data;
    zovSeek(stream, grob.dataAt);
    // When the stream is too short, what is left is still read and decoded, and the error is
    // returned only at the end, with the lines filled as far as they go.
    const bool whole = stored <= uint64_t(zovBytesLeft(stream));
    if (int status = whole ? zovReadBlock(stream, stored, &data) : zovReadRest(stream, &data))
        return status;
    lines->resize(data.size() / (grob.isText ? 2 : 1));
    // The first character of a pair is the lower half of the byte, so "1F" becomes 0xF1.
    for (size_t i = 0; i < lines->size(); ++i)
        (*lines)[i] = grob.isText ? uint8_t(halfByte(data.data()[2 * i]) | halfByte(data.data()[2 * i + 1]) << 4)
                                  : data.data()[i];
    // The object keeps its leftmost pixel in the lowest bits. Turning whole pixels, not single
    // bits, keeps the value of a grey pixel of 2 or 4 bits intact.
    zovReversePixels(lines->data(), int(lines->size()), bitsPerPixel);
    return whole ? ZOV_OK : ZOV_READ_ERROR;
}

// Shared by stacked levels and packed grey pixels; the latter pass levels as 1. The object is read
// as a whole, because one line of the image gathers lines that lie a full picture height apart.
static int loadGrob(
    ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const Grob &grob, const ZOV_IMAGE_HEADER &declared, int levels)
{
    ZOV_IMAGE_HEADER header = declared;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    std::vector<uint8_t> lines;
    // An error is kept for the end and not returned here, so that the lines of a shortened file
    // still reach the image.
    const int read = readGrobLines(stream, grob, header.bitCount, &lines);
    const size_t lineBytes = size_t(grob.lineBytes());
    lines.resize(std::max(lines.size(), size_t(1)));
    const int status = zovFillLines(ctx, [&](int line, uint8_t *buffer) -> int {
        for (int i = 0; i < levels; ++i) {
            const size_t at = (size_t(line) + size_t(i) * size_t(header.height)) * lineBytes;
            if (at + lineBytes > lines.size())
                return ZOV_READ_ERROR;
            std::copy_n(&lines[at], lineBytes, buffer + size_t(levels - 1 - i) * lineBytes);
        }
        return ZOV_OK;
    });
    zovLoadEnd(ctx, ZOV_PALETTE_INVERTED);
    // An error while filling the lines goes before the one kept from reading.
    return status ? status : read;
}

static int zovReadGrobBody(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, bool hasGreyPixels)
{
    uint8_t head[64];
    const ByteReader in = zovReadHead(stream, head);
    Grob grob;
    if (!zovReadGrobBinaryHeader(in, &grob)) {
        // The binary reader may have left values behind, and the text reader would append its
        // digits to them.
        grob = {};
        if (!zovReadGrobAsciiHeader(in, &grob))
            return ZOV_NOT_THIS_FORMAT;
    }
    // The conversions to int further down rely on sides within this limit, and an object without
    // lines or columns is refused.
    if (!grob.width || !grob.height || grob.width > uint32_t(ZOV_MAX_SIDE) || grob.height > uint32_t(ZOV_MAX_SIDE))
        return ZOV_NOT_THIS_FORMAT;

    char description[64] = "HP Grob Bitmap file";
    if (!grob.isText)
        std::snprintf(description, sizeof description, "HP-%d Grob (Rev %c) Bitmap file", grob.model, grob.revision);
    if (hasGreyPixels) {
        const std::string_view path = stream->path;
        // Nothing in the object tells the depth, so the file name decides: .gro2 in any case means
        // 2 bits, and every other name 4.
        const bool isGro2 = path.size() > 5 && strcasecmp(path.data() + path.size() - 5, ".gro2") == 0;
        const int bits = isGro2 ? 2 : 4;
        // The object's width counts bits here: 524 at 4 bits per pixel are 131 pixels. The bytes
        // in a line still follow from the 524.
        ZOV_IMAGE_HEADER header = zovImageHeader(int(grob.width) / bits, int(grob.height), bits, description);
        header.bytesPerPlane = grob.lineBytes();
        return loadGrob(stream, ctx, grob, header, 1);
    }
    const int asked = ctx->params.grobBpp;
    // The number of levels is not in the file either and comes from the caller. It counts only if
    // it divides the height: 128 lines with 2 asked give two levels of 64, but with 3 asked one
    // picture of 128.
    const int levels = asked >= 1 && asked <= mostLevels && grob.height % uint32_t(asked) == 0 ? asked : 1;
    ZOV_IMAGE_HEADER header = zovImageHeader(int(grob.width), int(grob.height) / levels, 1, description);
    header.planes = int16_t(levels);
    header.bytesPerPlane = grob.lineBytes();
    return loadGrob(stream, ctx, grob, header, levels);
}

static int zovLoadGrob(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return zovReadGrobBody(stream, ctx, false);
}

// Reads the same headers as zovLoadGrob and differs only in taking neighbouring bits of a line as
// one grey pixel.
static int zovLoadOpenFire(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return zovReadGrobBody(stream, ctx, true);
}

static void zovGetGrobTypes(ZOV_SAVE_TYPE *types)
{
    // These are the powers of two for six down to two levels; a single level is the binary type
    // after them.
    for (const int colors : { 64, 32, 16, 8, 4 }) {
        types->type = ZOV_GREY;
        types++->colors = int16_t(colors);
    }
    types->type = ZOV_BINARY;
}

// Size and sides must each fit in 20 bits, since two numbers share five bytes; zovSaveGrob limits
// the size beforehand.
static void zovWriteGrobHeader(ZOV_STREAM *stream, uint64_t size, uint64_t height, uint64_t width, bool isHp49)
{
    zovWriteString(stream, isHp49 ? "HPHP49-E" : "HPHP48-E");
    // For 131 by 64 pixels the size is 2191 or 0x88F, so the first pair is written as 1E 2B F0 88
    // 00.
    for (const uint64_t pair : { prolog | size << 20, height | width << 20 }) {
        for (int i = 0; i < 5; ++i)
            zovWriteByte(int(pair >> 8 * i & 255), stream);
    }
}

static int zovSaveGrob(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    constexpr uint64_t largest = 0xFFFFF; // of five half bytes
    const bool isBinary = ctx->sourceType == ZOV_BINARY;
    if (!isBinary && (ctx->sourceType != ZOV_GREY || ctx->colorsUsed > 64))
        return ZOV_TYPE_NOT_WRITABLE;
    // Grey starts at two levels and grows until the levels can tell all colours apart: 5 colours
    // take 3 levels, 16 take 4.
    int levels = isBinary ? 1 : 2;
    while (!isBinary && 1 << levels < ctx->colorsUsed)
        ++levels;
    const int lineBytes = (ctx->width + 7) / 8;
    // The size is counted in half bytes, twice the bytes of all levels. The 15 equals the three
    // numbers of five half bytes that follow the prolog: size, height and width.
    const uint64_t height = uint64_t(levels) * uint64_t(ctx->height), size = 2 * uint64_t(lineBytes) * height + 15;
    if (size > largest)
        return ZOV_TYPE_NOT_WRITABLE;
    ZOV_SAVE_HEADER header = zovSaveHeader(1, ZOV_LINE_WHITE_IS_ZERO);
    header.planes = int16_t(levels);
    header.bytesPerPlane = lineBytes;
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        zovWriteGrobHeader(stream, size, height, uint64_t(ctx->width), ctx->params.hp49Header);
        // Each line arrives with all its planes, but the file wants one whole level after the
        // other, so the object is put together in memory first.
        std::vector<uint8_t> object(size_t(lineBytes) * height);
        int row = 0;
        const int status = zovForEachLine(ctx, header, [&](uint8_t *line) {
            zovReversePixels(line, lineBytes * levels, 1);
            // The reverse of the order in loadGrob: the last plane becomes the uppermost picture
            // of the object.
            for (int i = 0; i < levels; ++i)
                std::copy_n(line + ptrdiff_t(levels - 1 - i) * lineBytes, lineBytes,
                    &object[size_t(row + i * ctx->height) * size_t(lineBytes)]);
            ++row;
            return ZOV_OK;
        });
        // After a failed line nothing more is written and its status is returned; otherwise only a
        // failed write gives an error.
        return status || zovWrite(object.data(), object.size(), stream) ? status : int(ZOV_WRITE_ERROR);
    });
}

namespace {

struct TiModel {
    std::string_view mark;
    const char *description;
    // Tells how zovLoadTi finds the pixels: Small has 96 by 63 pixels, the two Sized kinds 128 by
    // 63 at different offsets, and Stored keeps its sides in the file.
    enum Kind { Small, Sized85, Sized86, Stored } kind;
};

constexpr TiModel tiModels[] = {
    { "**TI73**", "Ti-73 Bitmap file", TiModel::Small },
    { "**TI82**", "Ti-82 Bitmap file", TiModel::Small },
    { "**TI83**", "Ti-83 Bitmap file", TiModel::Small },
    { "**TI85**", "Ti-85 Bitmap file", TiModel::Sized85 },
    { "**TI86**", "Ti-86 Bitmap file", TiModel::Sized86 },
    { "**TI89**", "Ti-89 Bitmap file", TiModel::Stored },
    { "**TI92**", "Ti-92 Bitmap file", TiModel::Stored },
};

} // namespace

static int zovLoadTi(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // Just long enough for the longest header, whose pixels start at 92.
    uint8_t head[92];
    ByteReader in = zovReadHead(stream, head);
    // The marks are tried one after the other at the same place, which relies on a failed match
    // not moving the reader.
    const auto model = std::find_if(
        std::begin(tiModels), std::end(tiModels), [&in](const TiModel &known) { return in.match(known.mark); });
    if (model == std::end(tiModels))
        return ZOV_NOT_THIS_FORMAT;
    const auto has = [&in](uint64_t offset, std::string_view bytes) { return in.seek(offset) && in.match(bytes); };
    int width = 128, height = 63, pixelsAt = 0;
    if (model->kind == TiModel::Small) {
        width = 96;
        // The two bytes, lowest first, tell where the pixels begin. F4 02 is 756, the 12 bytes of
        // a line times 63 lines; F6 02 is two more, and there the pixels start two bytes later.
        pixelsAt = has(70, "\xF0\x02"sv) || has(70, "\xF4\x02"sv) ? 72 : has(70, "\xF6\x02"sv) ? 74 : 0;
    } else if (model->kind == TiModel::Sized85) {
        // F0 03 is 1008, the 16 bytes of a line times 63 lines.
        pixelsAt = has(67, "\xF0\x03"sv) ? 69 : 0;
    } else if (model->kind == TiModel::Sized86) {
        pixelsAt = has(71, "\xF0\x03"sv) ? 73 : 0;
    } else {
        const bool isPicture
            = has(8, "\1\0"sv) && has(58, "\1\0\x52\0\0\0"sv) && has(72, "\x10\0\0\0"sv) && has(80, "\xA5\x5A\0\0"sv);
        // The height comes before the width, as zovSaveTi writes them.
        in.seek(88);
        height = in.be16();
        width = in.be16();
        pixelsAt = isPicture && width && height ? 92 : 0;
    }
    if (!pixelsAt)
        return ZOV_NOT_THIS_FORMAT;
    zovSeek(stream, pixelsAt);
    return zovLoadRawLines(stream, ctx, zovImageHeader(width, height, 1, model->description), ZOV_PALETTE_INVERTED);
}

static int zovSaveTi(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    constexpr int fieldBytes = 6, endMark = 0xDF;
    const int lineBytes = (ctx->width + 7) / 8;
    const int64_t size = int64_t(lineBytes) * ctx->height;
    // The word written before the sides is size + 5, which has to fit in 16 bits.
    if (ctx->sourceType != ZOV_BINARY || !zovSidesFitIn16Bits(ctx) || size + fieldBytes > 0xFFFF)
        return ZOV_TYPE_NOT_WRITABLE;
    ZOV_SAVE_HEADER header = zovSaveHeader(1, ZOV_LINE_WHITE_IS_ZERO);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        // Covers everything from the length word to the end mark and wraps at 16 bits.
        uint16_t sum = 0;
        const auto writeSummed = [&](uint8_t byte) {
            sum = uint16_t(sum + byte);
            zovWriteByte(byte, stream);
        };
        // The literal's suffix keeps the two zeros, so the name fills its eight bytes.
        const std::string_view name = "Lumora\0\0"sv;
        zovWriteString(stream, "**TI92**");
        zovWriteWordBE(0x0100, stream);
        zovWrite(name.data(), name.size(), stream);
        zovWriteZeros(40, stream);
        zovWriteWordBE(0x0100, stream);
        zovWriteLongBE(0x52000000, stream);
        zovWrite(name.data(), name.size(), stream);
        zovWriteLongBE(0x10000000, stream);
        // This is the length of the whole file: 92 bytes up to the pixels, the pixels, the end
        // mark and two bytes of sum. A picture of 240 by 128 has 3840 bytes of pixels and gives
        // 3935.
        zovWriteLongLE(uint32_t(size + 95), stream);
        zovWriteLongBE(0xA55A0000, stream);
        zovWriteWordBE(0, stream);
        // The first value counts what follows it up to the sum: four bytes of sides, the pixels
        // and the end mark.
        for (const int value : { int(size + 5), ctx->height, ctx->width }) {
            writeSummed(uint8_t(value >> 8));
            writeSummed(uint8_t(value));
        }
        const int status = zovForEachLine(ctx, header, [&](const uint8_t *line) {
            std::for_each(line, line + lineBytes, writeSummed);
            return ZOV_OK;
        });
        writeSummed(endMark);
        // The sum is stored lowest byte first, unlike the summed words, and is not part of itself.
        zovWriteWordLE(sum, stream);
        return status;
    });
}

// An entry that stops after its loader leaves the remaining members empty, so "of" has neither a
// saver nor a list of types.
static const ZOV_FORMAT rows[] = {
    { "grob", "HP-48/49 GROB", "gro,grb", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadGrob, zovSaveGrob,
        zovGetGrobTypes },
    { "of", "HP-49 OpenFire", "gro2,gro4", ZOV_FORMAT_PROBED, zovLoadOpenFire },
    { "ti", "TI Bitmap", "92i,73i,82i,83i,85i,86i,89i", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadTi, zovSaveTi,
        zovGetBinaryTypes },
};
static const ZovFormatFamily family(rows);
