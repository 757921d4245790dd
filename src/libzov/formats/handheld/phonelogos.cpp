// Small black and white pictures for mobile phones.
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <array>

using namespace std::literals;

namespace {

// The header's words; 0 stands for the width and -1 for the height.
struct TextLogo {
    // Loading accepts either mark, saving writes the first. Both include their final zero and so
    // have four bytes.
    std::string_view mark, otherMark;
    const char *description;
    // A copy of the list still points to the same words, so they must live as long as any use of
    // it. The two logos below are static for the whole run.
    std::initializer_list<int> words;
};

// Neither value occurs among the fixed words, so they cannot be mistaken for one.
constexpr int widthHere = 0, heightHere = -1;

} // namespace

// The header takes 4 + 6 * 2 = 16 bytes.
static const TextLogo groupGraphics
    = { "NGG\0"sv, "NCG\0"sv, "Nokia Group Graphics", { 1, widthHere, heightHere, 1, 1, 83 } };
// Two words more make this header 20 bytes long.
static const TextLogo operatorLogo
    = { "NOL\0"sv, "NOL\0"sv, "Nokia Operator Logo", { 1, 262, 3, widthHere, heightHere, 1, 1, 79 } };

// A character for each pixel
static int loadText(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const TextLogo &logo)
{
    constexpr int leastHeader = 16;
    // Room for the longer of the two headers; the shorter one leaves the first pixels in here too.
    uint8_t head[4 + 2 * 8];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match(logo.mark) && !in.match(logo.otherMark))
        return ZOV_NOT_THIS_FORMAT;
    int width = 0, height = 0;
    // The fixed words are only stepped over and not compared, so files with other values there
    // load as well.
    for (const int word : logo.words) {
        const int value = in.le16();
        if (word == widthHere)
            width = value;
        else if (word == heightHere)
            height = value;
    }
    // With a byte for each pixel, the file must be at least as long as the pixels and the shorter
    // header.
    if (!width || !height || stream->size < int64_t(width) * height + leastHeader)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 1, logo.description);
    header.flags = ZOV_LINE_BYTE_PER_PIXEL;
    header.bytesPerPlane = width;
    // The head may have reached into the pixels, so the stream goes back to the end of the words
    // actually read.
    zovSeek(stream, int64_t(in.offset()));
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) {
        const int read = zovReadExactly(stream, buffer, size_t(width));
        // Only '1' sets a pixel; any other character counts as 0.
        std::transform(buffer, buffer + width, buffer, [](uint8_t c) { return uint8_t(c == '1'); });
        return read;
    });
    zovLoadEnd(ctx, ZOV_PALETTE_INVERTED);
    return status;
}

static int saveText(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx, const TextLogo &logo)
{
    if (ctx->sourceType != ZOV_BINARY || !zovSidesFitIn16Bits(ctx))
        return ZOV_TYPE_NOT_WRITABLE;
    // Without the flag for white as zero that savePacked uses, a set bit is written below as '0'.
    ZOV_SAVE_HEADER header = zovSaveHeader(1);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        zovWrite(logo.mark.data(), logo.mark.size(), stream);
        for (const int word : logo.words)
            zovWriteWordLE(uint16_t(word == widthHere ? ctx->width : word == heightHere ? ctx->height : word), stream);
        return zovForEachLine(ctx, header, [&](const uint8_t *line) {
            // The leftmost pixel is the highest bit: x = 10 is bit 5 of byte 1. The unused bits at
            // the end of a line are not written.
            for (int x = 0; x < ctx->width; ++x)
                zovWriteByte(line[x / 8] >> (7 - x % 8) & 1 ? '0' : '1', stream);
            return ZOV_OK;
        });
    });
}

namespace {

struct PackedLogo {
    std::string_view before, after; // of the bytes for width and height
    // Without a readable mark, loadPacked also accepts sides of two bytes and checks the number of
    // planes.
    bool isMarked;
    const char *description;
};

// Seven bytes, the two sides and one byte more make a header of ten bytes, the longest that
// loadPacked reads.
constexpr PackedLogo logoFile = { "NLM \1\2\0"sv, "\1"sv, true, "Nokia Logo File" };
// The header has four bytes here, so 72 by 14 pixels make a file of 4 + 9 * 14 = 130 bytes.
constexpr PackedLogo otaBitmap = { "\0"sv, "\1"sv, false, "Nokia OTA bitmap" };

} // namespace

static int loadPacked(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const PackedLogo &logo)
{
    constexpr size_t markSize = 4;
    // The phone's green, and black
    static constexpr uint8_t palette[] = { 102, 204, 102, 0, 0, 0 };
    uint8_t head[10];
    ByteReader in = zovReadHead(stream, head);
    // Without a mark, the first byte says how long the sides are, and the last how many planes follow.
    const bool isLarge = !logo.isMarked && in.match("\x10");
    // At most the first four bytes are compared, so the three after "NLM " may differ. The other
    // format has only its single byte to compare.
    if (!isLarge && !in.match(logo.before.substr(0, markSize)))
        return ZOV_NOT_THIS_FORMAT;
    in.seek(logo.before.size());
    // Width and height are separate declarators, so the width is read first. The large form takes
    // two bytes for each, highest first.
    const int width = isLarge ? in.be16() : in.u8(), height = isLarge ? in.be16() : in.u8();
    const int planes = in.u8();
    const int64_t headerSize = int64_t(in.offset());
    // One leading byte says little about a file, so an unmarked one must also have no more than
    // one plane, and either kind must be long enough for its pixels.
    if (!width || !height || (!logo.isMarked && planes > 1)
        || stream->size < int64_t(width + 7) / 8 * height + headerSize)
        return ZOV_NOT_THIS_FORMAT;
    zovSeek(stream, headerSize);
    return zovLoadRawLines(
        stream, ctx, zovImageHeader(width, height, 1, logo.description), ZOV_PALETTE_RGB, 8, palette);
}

// Writes only the form with sides of one byte, hence the limit of 255.
static int savePacked(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx, const PackedLogo &logo)
{
    constexpr int longestSide = 255;
    if (ctx->sourceType != ZOV_BINARY || ctx->width > longestSide || ctx->height > longestSide)
        return ZOV_TYPE_NOT_WRITABLE;
    // White becomes 0 and so shows as the first palette colour, the green, when loadPacked reads
    // the file back.
    ZOV_SAVE_HEADER header = zovSaveHeader(1, ZOV_LINE_WHITE_IS_ZERO);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        zovWrite(logo.before.data(), logo.before.size(), stream);
        zovWriteByte(ctx->width, stream);
        zovWriteByte(ctx->height, stream);
        zovWrite(logo.after.data(), logo.after.size(), stream);
        return zovWriteRawLines(stream, ctx, header);
    });
}

// The table of formats takes plain functions, so this and the wrappers below each bind one
// description to the shared code.
static int zovLoadNokiaGroupGraphics(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return loadText(stream, ctx, groupGraphics);
}

static int zovLoadNokiaOperatorLogo(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return loadText(stream, ctx, operatorLogo);
}

static int zovLoadNokiaLogo(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return loadPacked(stream, ctx, logoFile);
}

static int zovLoadNokiaOta(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return loadPacked(stream, ctx, otaBitmap);
}

static int zovSaveNokiaGroupGraphics(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    return saveText(source, ctx, groupGraphics);
}

static int zovSaveNokiaOperatorLogo(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    return saveText(source, ctx, operatorLogo);
}

static int zovSaveNokiaLogo(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    return savePacked(source, ctx, logoFile);
}

static int zovSaveNokiaOta(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    return savePacked(source, ctx, otaBitmap);
}

// Alone among these, the last entry lacks the flag ZOV_FORMAT_PROBED; its mark is just one byte.
static const ZOV_FORMAT rows[] = {
    { "ngg", "Nokia Group Graphics", "ngg", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadNokiaGroupGraphics,
        zovSaveNokiaGroupGraphics, zovGetBinaryTypes },
    { "nol", "Nokia Operator Logo", "nol", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadNokiaOperatorLogo,
        zovSaveNokiaOperatorLogo, zovGetBinaryTypes },
    { "nlm", "Nokia Logo File", "nlm", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadNokiaLogo, zovSaveNokiaLogo,
        zovGetBinaryTypes },
    { "otb", "Nokia OTA bitmap", "otb", ZOV_FORMAT_TELLS_ALL, zovLoadNokiaOta, zovSaveNokiaOta, zovGetBinaryTypes },
};
static const ZovFormatFamily family(rows);
