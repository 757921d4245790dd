// Pictures of the 3D and film systems that ran on workstations.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/samples.h"
#include "libzov/formats/render/pixellines.h"

#include <algorithm>
#include <string>
#include <vector>

// Loads Alias, Utah, AVS, TAAC and Pixar pictures, and saves Alias ones. Each loader checks a
// header first and answers ZOV_NOT_THIS_FORMAT if it belongs to something else, then describes the
// picture in a ZOV_IMAGE_HEADER and has its lines decoded. Packed pixels go through ZovPixelLines
// or, for Utah, straight into the line buffer of the context. Once a loader here has called
// zovLoadBegin with success, it calls zovLoadEnd even if decoding failed, and returns the decoding
// status after that. The table at the end lists the loaders with their file extensions.
constexpr int longestSide = 16000;

// The file has no signature, so the five words of the header must be plausible together: sides
// other than zero, no x offset, a y offset of 0 or height - 1, and 8 or 24 bits. At least one byte
// must follow them.
static int zovLoadAlias(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int width = zovReadWordBE(stream), height = zovReadWordBE(stream), x = zovReadWordBE(stream);
    const int y = zovReadWordBE(stream), bits = zovReadWordBE(stream);
    if (!width || !height || x != 0 || (y != 0 && y != height - 1) || (bits != 8 && bits != 24)
        || zovBytesLeft(stream) < 1)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, bits, "Alias Wavefront");
    header.flags = bits == 24 ? ZOV_LINE_REVERSED : 0;
    header.compression = ZOV_COMPRESSION_RLE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    ZovPixelLines lines(ctx, bits / 8, ZovPixelLines::Runs::EndWithTheLine);
    int status = ZOV_OK;
    // A short file ends the loop through status and a full picture through isDone, so bytes behind
    // the last line are not looked at.
    while (!lines.isDone() && !status) {
        // A packet is a repeat count and then one pixel: 2 bytes at 8 bits, 4 at 24. The check of
        // bits above is what keeps the read within these four bytes.
        uint8_t run[4];
        status = zovReadExactly(stream, run, 1 + size_t(bits / 8));
        if (!status)
            status = lines.add(run + 1, run[0]);
    }
    zovLoadEnd(ctx);
    return status;
}

// Writes the same five words that zovLoadAlias checks, then each line as runs. Binary pictures go
// out as 8-bit ones, like grey.
static int zovSaveAlias(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    const bool isColor = ctx->sourceType == ZOV_TRUE_COLOR;
    if (!isColor && ctx->sourceType != ZOV_GREY && ctx->sourceType != ZOV_BINARY)
        return ZOV_TYPE_NOT_WRITABLE;
    // The sides are written as 16-bit words below, so a larger one would lose its upper bits.
    if (!zovSidesFitIn16Bits(ctx))
        return ZOV_BAD_ARGUMENT;
    ZOV_SAVE_HEADER header = zovSaveHeader(8);
    header.planes = isColor ? 3 : 1;
    // Planes lie exactly width bytes apart, without padding. The line callback relies on it when
    // it takes the second plane at line + width and the third at line + 2 * width.
    header.bytesPerPlane = ctx->width;
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        // A colour picture of 640 by 480 gets 640, 480, 0, 479 and 24. The loader takes either 0
        // or height - 1 as the fourth word.
        for (const int value : { ctx->width, ctx->height, 0, ctx->height - 1, isColor ? 24 : 8 })
            zovWriteWordBE(uint16_t(value), stream);
        return zovForEachLine(ctx, header, [&](const uint8_t *line) {
            if (isColor)
                zovEncodeRgbRuns(stream, ctx->width, line, line + ctx->width, line + 2 * size_t(ctx->width));
            else
                zovEncodeByteRuns(stream, ctx->width, line);
            return ZOV_OK;
        });
    });
}

// No pictures with transparency: the files have no place for it.
static void zovAliasSaveTypes(ZOV_SAVE_TYPE *types)
{
    // Keep this list in step with the types that zovSaveAlias lets through.
    types[0].type = ZOV_ANY_3_BYTES;
    types[1].type = ZOV_GREY;
    types[2].type = ZOV_BINARY;
}

namespace {

// colors counts the channels without alpha, and mapLength is the base-2 logarithm of the entries
// in one map channel. background and palette stay zero where the file gives none.
struct UtahHeader {
    enum Flags { NoBackground = 2, HasAlpha = 4, HasComment = 8 };
    int width = 0, height = 0, flags = 0, colors = 0, mapChannels = 0, mapLength = 0;
    uint8_t background[4] = {}, palette[256][3] = {};

    bool hasAlpha() const { return flags & HasAlpha; }
    // Grey with alpha has two; the rest are red, green, blue and alpha.
    int planes() const { return colors > 2 ? (colors == 4 || hasAlpha() ? 4 : 3) : 1 + hasAlpha(); }
};

} // namespace

// Leaves the stream at the first drawing operation, so everything optional in between has to be
// read or skipped in full, even the parts that are not used.
static int readUtahHeader(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, UtahHeader *header)
{
    // Two bytes of signature, four skipped, two words for the sides and five single bytes make 15.
    uint8_t bytes[15];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    if (!in.match("\x52\xCC"))
        return ZOV_NOT_THIS_FORMAT;
    in.skip(4);
    header->width = in.le16();
    header->height = in.le16();
    header->flags = in.u8();
    header->colors = in.u8();
    const int bits = in.u8();
    header->mapChannels = in.u8();
    header->mapLength = in.u8();
    if (!in.ok())
        return ZOV_READ_ERROR;
    if (bits != 8)
        return ZOV_NOT_THIS_FORMAT;
    // This also keeps the read of the background within its four bytes.
    if (header->colors > 4)
        return zovLoadRefuse(ctx, "RLE : Too many channels !");
    if (!header->colors && !header->hasAlpha())
        return zovLoadRefuse(ctx, "RLE : No Image !");
    // Each map channel has 1 << mapLength entries, so 16 already means 65536 of them.
    if (header->mapLength > 16)
        return ZOV_CORRUPT;
    // What follows begins at an even place.
    if (!(header->flags & UtahHeader::NoBackground))
        zovRead(header->background, 1, size_t(header->colors), stream);
    // With 3 background bytes the position is 15 + 3 = 18 and nothing is skipped; with 4 it is 19
    // and one byte is. Without a background it stays at 15, which also takes one.
    if (zovTell(stream) % 2)
        zovSkip(stream, 1);
    for (int channel = 0; channel < header->mapChannels; ++channel) {
        for (int i = 0; i < 1 << header->mapLength; ++i) {
            const uint16_t level = zovReadWordLE(stream);
            // Entries beyond 3 channels or 256 levels are read and dropped, or the comment and the
            // operations would be looked for too early. Only the high byte of a level is kept:
            // 0x80FF becomes 128.
            if (channel < 3 && i < 256)
                header->palette[i][channel] = uint8_t(level >> 8);
        }
    }
    if (header->flags & UtahHeader::HasComment) {
        const int length = zovReadWordLE(stream);
        zovReadComment(stream, ctx, length);
        // A comment of odd length has one byte more behind it, so 7 characters take 8 bytes.
        zovSkip(stream, length % 2);
    }
    return ZOV_OK;
}

namespace {

// The operations draw one line after another, from the bottom up.
class UtahLines {
public:
    // The object collects one line in ctx->lineBuffer, plane after plane, and hands it over when
    // the file moves on to another line. Create it after zovLoadBegin, as the constructor already
    // fills that buffer with background. The header is kept by reference and must outlive the
    // object.
    UtahLines(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const UtahHeader &header)
        : file(stream->file)
        , ctx(ctx)
        , header(header)
        , channel(header.colors ? 0 : 255)
    {
        clearLine();
    }

    int decode();

private:
    enum Operation {
        SkipLines = 1,
        SetChannel = 2,
        SkipPixels = 3,
        ByteData = 5,
        RunData = 6,
        End = 7,
        // A bit added to an operation whose count is a word instead of a byte: 0x41 is SkipLines
        // with a wide count.
        LongForm = 0x40
    };

    // Alpha starts at 0, so pixels that no operation draws stay transparent where the picture has
    // alpha.
    void clearLine()
    {
        for (int plane = 0; plane < header.planes(); ++plane) {
            const bool isAlpha = header.hasAlpha() && plane == header.planes() - 1;
            std::fill_n(ctx->lineBuffer + size_t(plane) * header.width, header.width,
                isAlpha ? uint8_t(0) : header.background[plane]);
        }
    }

    // The current line goes out first and the others are background: a count of 3 stores what was
    // drawn and then two empty lines. Counts stop at the height of the picture, and a count of 0
    // only takes x back to the left edge.
    int skipLines(int count)
    {
        for (; count > 0 && y < header.height; --count) {
            if (int status = zovLoadPutLines(ctx, 0, y++, 1))
                return status;
            clearLine();
        }
        x = 0;
        return ZOV_OK;
    }

    // Null for a channel that the picture does not have.
    uint8_t *row() const
    {
        // Alpha has the last plane, which is 1 for grey and 3 for colour.
        const int plane = channel == 255 ? (header.hasAlpha() ? header.planes() - 1 : -1)
            : channel < header.colors    ? channel
                                         : -1;
        return plane >= 0 && plane < header.planes() ? ctx->lineBuffer + size_t(plane) * header.width : nullptr;
    }

    // x moves on even when nothing is stored, so a channel that is left out still keeps its
    // position, and the caller can see from x that a line was too long.
    void putByte(int value)
    {
        if (uint8_t *target = row(); target && x < header.width)
            target[x] = uint8_t(value);
        ++x;
    }

    FILE *const file;
    ZOV_LOAD_CONTEXT *const ctx;
    const UtahHeader &header;
    // 255 selects alpha and lower values select a colour. A picture without colours starts at 255,
    // since it has nothing else to draw.
    int channel;
    int x = 0, y = 0;
};

} // namespace

// Each operation is a code byte and a count byte, with more bytes behind some of them. Position
// and channel carry over from one to the next. Codes that the switch does not know are passed over
// together with their count. The loop ends once the last line has been put out, with or without an
// End.
int UtahLines::decode()
{
    while (y < header.height) {
        const int code = getc_unlocked(file);
        int count = getc_unlocked(file);
        // The byte first taken as the count is only filler here. The real count follows with its
        // low byte first, so 0x2C and 0x01 make 300.
        if (code & LongForm && count != EOF) {
            const int low = getc_unlocked(file);
            count = getc_unlocked(file) * 256 + low; // negative at the end of the file
        }
        // EOF in place of a one-byte count is -1, so both forms are caught, and so is a missing
        // code, because its count is then missing too.
        if (count < 0)
            return ZOV_READ_ERROR;
        switch (code & ~LongForm) {
        case SkipLines:
            if (int status = skipLines(count))
                return status;
            break;
        case SetChannel:
            channel = count;
            // The channels of a line are drawn one after another, each from the left edge.
            x = 0;
            break;
        case SkipPixels:
            x += count;
            // x may equal the width: the line is then full, and another channel or line can
            // follow.
            if (x > header.width)
                return ZOV_READ_ERROR;
            break;
        case ByteData:
            // The count is one less than the number of bytes. An even count therefore means an odd
            // number of bytes, and a filler byte evens it out: count 4 is 5 bytes and one filler.
            for (int i = 0; i <= count; ++i)
                putByte(getc_unlocked(file));
            if (count % 2 == 0)
                getc_unlocked(file);
            // putByte dropped what lay beyond the edge but still counted it, so x shows an
            // overlong line here.
            if (std::feof(file) || x > header.width)
                return ZOV_READ_ERROR;
            break;
        case RunData: {
            const int value = getc_unlocked(file);
            // A filler byte follows the value. It is read later, so testing it for EOF covers the
            // value as well.
            if (getc_unlocked(file) == EOF)
                return ZOV_READ_ERROR;
            // A run that is too long is cut at the edge, whereas ByteData reports an error.
            for (int i = 0; i <= count && x < header.width; ++i)
                putByte(value);
            break;
        }
        case End:
            // No skip follows the last line. What was never drawn is background.
            return skipLines(header.height - y);
        }
    }
    return ZOV_OK;
}

static int zovLoadUtahRle(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    UtahHeader file;
    if (int status = readUtahHeader(stream, ctx, &file))
        return status;
    ZOV_IMAGE_HEADER header = zovImageHeader(file.width, file.height, 8, "Utah Raster");
    header.planes = int16_t(file.planes());
    header.origin = ZOV_ORIGIN_BOTTOM;
    header.compression = ZOV_COMPRESSION_RLE;
    if (!zovIsPlausible(header, stream->size))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = UtahLines(stream, ctx, file).decode();
    // The map serves only as a palette, so it needs three channels and a picture of a single
    // plane. In other cases it was read just to get past it.
    const bool isMapped = file.mapChannels == 3 && header.planes == 1;
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, isMapped ? file.palette : nullptr);
    return status;
}

// Two longs with the sides come before the pixels and nothing marks the format, so plausible sides
// with data behind them are the whole test. They are compared unsigned, before the cast to int, so
// that a huge value cannot turn into a negative side.
static int zovLoadAvs(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const uint32_t width = zovReadLongBE(stream), height = zovReadLongBE(stream);
    if (width < 1 || width > longestSide || height < 1 || height > longestSide || zovBytesLeft(stream) < 1)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 32, "Stardent AVS X image");
    header.flags = ZOV_LINE_ARGB;
    return zovLoadRawLinesAt(stream, ctx, header, 8);
}

namespace {

// Filled line by line by readTaacLine. The sides, rank and depth start at 0 so that a header which
// never gives them is noticed, while bits may be left out. The palette has no initial value and
// depends on readTaacHeader to fill it.
struct TaacHeader {
    int width = 0, height = 0, rank = 0, depth = 0, bits = 8, colors = 0;
    uint8_t palette[256][3];
};

} // namespace

// Each entry has blue highest, and a blank behind it.
static bool readTaacColors(std::string_view text, TaacHeader *header)
{
    // colors must be known by now, so colormapsize has to come before colormap. While it is 0,
    // nothing is read and the palette stays as it was.
    for (int i = 0; i < header->colors; ++i) {
        // If only blanks are left, start becomes the size of the text, no end is found and the
        // answer is false. An entry without a blank behind it fails the same way, the last one
        // included.
        const size_t start = std::min(text.find_first_not_of(' '), text.size()), end = text.find(' ', start);
        if (end == std::string_view::npos)
            return false;
        const uint32_t color
            = uint32_t(std::strtoul(std::string(text.substr(start, end - start)).c_str(), nullptr, 16));
        // Red is the low byte: "ff8000" gives red 0, green 128 and blue 255.
        for (int channel = 0; channel < 3; ++channel)
            header->palette[i][channel] = uint8_t(color >> 8 * channel);
        text.remove_prefix(end);
    }
    return true;
}

// The message of what is wrong, or null.
static const char *readTaacLine(std::string_view line, TaacHeader *header)
{
    constexpr const char *badCharacter = "Sun TAAC : Bad character !";
    // The first equals sign divides the line, so a value may contain others. Some fields are
    // stored before they are checked, which works because the caller stops at the first message.
    const size_t equals = line.find('=');
    if (equals == std::string_view::npos)
        return badCharacter;
    const std::string_view keyword = line.substr(0, equals);
    const std::string value(line.substr(equals + 1));
    int number = 0;
    // sscanf ignores what stands behind the number, so "8;" reads as 8. Without a number it stays
    // 0, which the checks of rank, bands, bits and colormapsize all refuse.
    const bool hasNumber = std::sscanf(value.c_str(), "%d", &number) == 1;
    if (keyword == "title" || keyword == "type")
        return nullptr;
    if (keyword == "rank" || keyword == "size") {
        const bool isSize = keyword == "size";
        if (!isSize)
            header->rank = number;
        const bool parsed
            = isSize ? std::sscanf(value.c_str(), "%d %d", &header->width, &header->height) == 2 : hasNumber;
        // size is accepted only after a rank of 2, because rank is still 0 until its own line has
        // been read.
        return parsed && header->rank == 2 ? nullptr : badCharacter;
    }
    if (keyword == "bands") {
        // The depth is that of the loaded picture, with one byte a band. Three bands give 24 even
        // if the file has 16 bits a sample.
        header->depth = number == 1 ? 8 : number == 3 ? 24 : number == 4 ? 32 : 0;
        return !hasNumber ? badCharacter : header->depth ? nullptr : "Sun TAAC : Bad Depth !";
    }
    if (keyword == "bits") {
        header->bits = number;
        return number == 8 || number == 16 ? nullptr : "Sun TAAC : Bad number of bits !";
    }
    if (keyword == "format")
        return value.substr(0, value.find(';')) == "base" ? nullptr : "Sun TAAC : Bad Format !";
    if (keyword == "colormapsize") {
        header->colors = number;
        return number >= 1 && number <= 256 ? nullptr : "Sun TAAC : Bad Cmap size !";
    }
    if (keyword == "colormap")
        return readTaacColors(value, header) ? nullptr : badCharacter;
    return "Sun TAAC : Bad keyword !";
}

static int readTaacHeader(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, TaacHeader *header)
{
    constexpr size_t longestLine = 8192;
    constexpr int formFeed = 12;
    // A ramp of greys, which an 8-bit picture keeps if it brings no colour map.
    for (int i = 0; i < 256; ++i)
        std::fill_n(header->palette[i], 3, uint8_t(i));
    std::string line;
    // A form feed ends the header, and a line counts only once its newline has come. The stream
    // must already stand behind the "ncaa" line, as a line without an equals sign is refused.
    for (int c; (c = getc_unlocked(stream->file)) != formFeed;) {
        if (c == EOF)
            return ZOV_READ_ERROR;
        if (c != '\n') {
            line += char(c);
            // A full map of 256 colours with six digits and a blank each takes 1792 characters and
            // fits easily. The limit stops a file without newlines from being collected whole.
            if (line.size() >= longestLine)
                return zovLoadRefuse(ctx, "Sun TAAC : Bad character !");
            continue;
        }
        if (!line.empty()) {
            if (const char *fault = readTaacLine(line, header))
                return zovLoadRefuse(ctx, fault);
        }
        line.clear();
    }
    // One more byte stands between the form feed and the pixels.
    getc_unlocked(stream->file);
    return ZOV_OK;
}

static int zovLoadTaac(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    TaacHeader file;
    if (!zovHasBytesAt(stream, 0, "ncaa\n"))
        return ZOV_NOT_THIS_FORMAT;
    if (int status = readTaacHeader(stream, ctx, &file))
        return status;
    // Headers without a bands or size line end here too, as their fields are still 0.
    if (!file.depth || file.width < 1 || file.width >= longestSide || file.height < 1 || file.height >= longestSide)
        return zovLoadRefuse(ctx, "Sun TAAC : Bad picture's size !");
    ZOV_IMAGE_HEADER header = zovImageHeader(file.width, file.height, file.depth, "Sun TAAC Image");
    header.flags = file.depth > 8 ? ZOV_LINE_REVERSED : 0;
    if (file.bits == 16)
        zovReportFileDepth(&header, 16, file.depth / 8);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // Samples of 16 bits are cut down to their second byte, the high one, so the picture in memory
    // has 8 bits a sample either way.
    const int status = file.bits == 8 ? zovReadRawLines(stream, ctx, &header)
                                      : zovReadHighBytes(stream, ctx, header, ZovHighByte::Second);
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, file.depth == 8 ? file.palette : nullptr);
    return status;
}

namespace {

struct PixarHeader {
    enum Channels { Grey = 8, Colors = 14, ColorsAndAlpha = 15 };
    int width = 0, height = 0, channels = 0, storage = 0, blockSize = 0;

    // Values other than the three named ones count as a single sample, and description() has an
    // empty text for them.
    int samples() const { return channels == ColorsAndAlpha ? 4 : channels == Colors ? 3 : 1; }
    bool isDeep() const { return storage & 1; } // 12 bits in words
    // So 0 is packed bytes, 1 packed words, 2 plain bytes and 3 plain words. zovLoadPixar refuses
    // higher values before they can reach the table in description().
    bool isPacked() const { return storage < 2; }

    const char *description() const
    {
        const int kind = channels == Grey ? 0 : channels == Colors ? 1 : channels == ColorsAndAlpha ? 2 : 3;
        static constexpr const char *texts[2][4]
            = { { "Pixar picture (8 bits Grayscale)", "Pixar picture (24 bits RGB)",
                    "Pixar picture (32 bits RGB & Alpha)", "" },
                  { "Pixar picture (12 bits Grayscale)", "Pixar picture (36 bits RGB) RLE",
                      "Pixar picture (48 bits RGB & Alpha)", "" } };
        return texts[isDeep()][kind];
    }
};

// Packets within blocks of one size. Their words are samples too, so both depths are read alike.
class PixarBlocks {
public:
    // The header is kept by reference and must outlive the object. No block is read before
    // decode() starts.
    PixarBlocks(ZOV_STREAM *stream, const PixarHeader &header)
        : stream(stream)
        , header(header)
        , samples(header.samples())
    {
    }

    int decode(ZOV_LOAD_CONTEXT *ctx);

private:
    bool nextBlock()
    {
        // A block of fewer than 2 bytes could not hold even one packet word, and decode() would go
        // on asking for blocks without drawing anything. The reader is set up anew each time, as
        // it points into the buffer that was just refilled.
        if (header.blockSize < 2 || zovReadBlock(stream, uint64_t(header.blockSize), &block))
            return false;
        in = ByteReader(block.data(), block.size());
        return true;
    }
    int count() { return header.isDeep() ? in.le16() : in.u8(); }
    // Deep samples have 12 bits, of which the upper 8 are kept: 0xABC becomes 0xAB.
    uint8_t sample() { return header.isDeep() ? uint8_t(in.le16() >> 4) : in.u8(); }

    ZOV_STREAM *const stream;
    const PixarHeader &header;
    const int samples;
    ZovBuffer block;
    ByteReader in;
};

} // namespace

// Takes packets from the current block until the lines are full. A packet does not go on into the
// next block: after a change of block, the first word is read as a new packet.
int PixarBlocks::decode(ZOV_LOAD_CONTEXT *ctx)
{
    enum { pixels = 1, runs = 2, pixelsOfOneAlpha = 3, runsOfOneAlpha = 4 };
    ZovPixelLines lines(ctx, samples, ZovPixelLines::Runs::GoOn);
    if (!nextBlock())
        return ZOV_READ_ERROR;
    while (!lines.isDone()) {
        // The upper 4 bits are the type and the lower 12 the number of items less one, so 0x2003
        // announces four runs. A rest too short for a word counts as type 0, which leads to the
        // next block.
        const int word = in.left() >= 2 ? in.le16() : 0, type = word >> 12;
        if (type == 0) {
            if (!nextBlock())
                return ZOV_READ_ERROR;
            continue;
        }
        if (type > runsOfOneAlpha)
            continue;
        const bool hasAlpha = type >= pixelsOfOneAlpha, isRuns = type == runs || type == runsOfOneAlpha;
        uint8_t pixel[4] = { 0, 0, 0, 255 };
        // Types 3 and 4 give alpha once, ahead of the whole packet, and then only three samples
        // for each item.
        if (hasAlpha)
            pixel[3] = sample();
        for (int i = 0; i <= (word & 0xFFF) && in.ok(); ++i) {
            // In a run the repeat count comes before the samples, so it has to be read first.
            const int repeats = isRuns ? count() + 1 : 1;
            for (int channel = 0; channel < (hasAlpha ? 3 : samples); ++channel)
                pixel[channel] = sample();
            if (int status = lines.add(pixel, repeats))
                return status;
        }
        // The reader ran out in the middle of a packet; what is left of that packet is given up.
        if (!in.ok() && !nextBlock())
            return ZOV_READ_ERROR;
    }
    return ZOV_OK;
}

static int zovLoadPixar(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr size_t headerSize = 520;
    uint8_t bytes[headerSize];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    // The length is given because the signature contains zero bytes, at which a plain string would
    // end.
    if (!in.match(std::string_view("\x80\xE8\0\0", 4)))
        return ZOV_NOT_THIS_FORMAT;
    if (in.size() != headerSize)
        return ZOV_READ_ERROR;
    PixarHeader file;
    in.seek(416);
    file.height = in.le16();
    file.width = in.le16();
    const int tileHeight = in.le16(), tileWidth = in.le16();
    file.channels = in.le16();
    file.storage = in.le16();
    file.blockSize = in.le16();
    in.seek(512);
    // An offset that is 0 or points into the header is raised to 520, the first byte behind it.
    const uint32_t offset = std::max<uint32_t>(in.le32(), headerSize);
    if (file.width > longestSide || file.height > longestSide || file.storage > 3)
        return ZOV_NOT_THIS_FORMAT;
    // Only a picture made of one tile, as large as the picture itself, can be read.
    if (tileWidth != file.width || tileHeight != file.height)
        return zovLoadRefuse(ctx, "PIXAR : Can't read (Multiple tile) !");
    ZOV_IMAGE_HEADER header = zovImageHeader(file.width, file.height, 8 * file.samples(), file.description());
    header.compression = file.isPacked() ? ZOV_COMPRESSION_RLE : ZOV_COMPRESSION_NONE;
    if (file.isDeep())
        zovReportFileDepth(&header, 12, file.samples());
    if (!file.isPacked() && !file.isDeep())
        return zovLoadRawLinesAt(stream, ctx, header, offset);
    zovSeek(stream, offset);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // Holds one line of plain 12-bit samples, each in a word of two bytes. They are cut to 8 bits
    // just as in PixarBlocks::sample().
    std::vector<uint8_t> row(2 * size_t(header.bytesPerPlane));
    const int status
        = file.isPacked() ? PixarBlocks(stream, file).decode(ctx) : zovFillLines(ctx, [&](int, uint8_t *line) {
              const int read = zovReadExactly(stream, row.data(), row.size());
              ByteReader words(row.data(), row.size());
              for (int i = 0; i < header.bytesPerPlane; ++i)
                  line[i] = uint8_t(words.le16() >> 4);
              return read;
          });
    zovLoadEnd(ctx);
    return status;
}

// Only Alias has functions for saving. AVS is the one row without ZOV_FORMAT_PROBED, and its
// loader has no signature to test.
static const ZOV_FORMAT rows[] = {
    { "alias", "Alias Image File", "pix,als,alias", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadAlias,
        zovSaveAlias, zovAliasSaveTypes },
    { "rle", "Utah raster image", "rle,urt", ZOV_FORMAT_PROBED, zovLoadUtahRle },
    { "avs", "Stardent AVS X", "x,avs,mbfs,mbfavs", 0, zovLoadAvs },
    { "taac", "Sun TAAC file", "iff,vff,suniff,taac", ZOV_FORMAT_PROBED, zovLoadTaac },
    { "pxr", "Pixar picture file", "pic,pxr,picio,pixar", ZOV_FORMAT_PROBED, zovLoadPixar },
};
static const ZovFormatFamily family(rows);
