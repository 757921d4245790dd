// Amiga IFF pictures: bit planes (ILBM), a byte for each pixel (PBM) or a byte for each channel (DEEP). ACBM has one
// plane after the other, RGB8 and RGBN have runs of true colours.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/render/pixellines.h"

#include <algorithm>
#include <vector>

// Loads Amiga IFF pictures and writes them as bit planes. readChunks walks the chunks and lets
// parseChunk gather size, palette and mode in one IffPicture until the stream stands at the
// pixels. loadIff then hands that record to the reader for its kind: readChannels, readRuns or,
// for bit planes and palette indices, readLines. There gatherPlanes makes bytes of a line's
// planes, and resolveColors makes true colours of them where they aren't plain indices. Saving
// goes the opposite way through writeBody and fills in the sizes last, so the stream must be able
// to seek back.
constexpr uint32_t holdAndModifyMode = 0x800, halfBrightMode = 0x80;

namespace {

// A palette entry that gets a new colour from `line` on. It keeps that colour for the lines below
// until another change names the same index.
struct ColorChange {
    int line, index;
    uint8_t color[3];
};

// The pixel layouts of ILBM, ACBM, PBM, DEEP and the pair RGB8 and RGBN, in this order. The form's
// type alone decides.
enum class IffKind { Planes, WholePlanes, Indices, Channels, Runs };

struct IffPicture {
    // Bytes of one line of a plane, which is padded to 16 bits: 17 pixels take 4 bytes. With a
    // byte for each pixel the line is padded to an even length, so 17 pixels take 18.
    int planeSize() const { return kind == IffKind::Indices ? width + width % 2 : (width + 15) / 16 * 2; }
    // The mode bit counts only with 5 to 8 planes, because resolveColors needs control bits above
    // its 4 or 6 data bits.
    bool isHoldAndModify() const { return mode & holdAndModifyMode && planes >= 5 && planes <= 8; }
    // One palette for the whole picture can't describe these, so their lines are delivered as RGB.
    bool needsTrueColor() const { return isHoldAndModify() || (planes <= 8 && !colorChanges.empty()); }

    IffKind kind = IffKind::Planes;
    int width = 0, height = 0, planes = 0, compression = 0, xDpi = 0, yDpi = 0;
    // A mask plane is stored after the colour planes of each line. It has to be read past, though
    // its bits are not used.
    bool hasMaskPlane = false;
    uint32_t mode = 0;
    int colorCount = 0;
    uint8_t palette[256][3] = {};
    std::vector<ColorChange> colorChanges; // by line
    std::vector<uint32_t> channels;        // of DEEP: the meaning in the high half, the bits in the low
};

} // namespace

// Appends the changes of one line. The small form has two counts of a byte each, for the entries 0
// to 15 and 16 to 31; the large one has a single 16-bit count and a full index for each change.
static void parseLineChanges(ByteReader *in, bool small, int line, std::vector<ColorChange> *changes)
{
    const int low = small ? in->u8() : 0, count = small ? low + in->u8() : in->be16();
    for (int i = 0; i < count && in->ok(); ++i) {
        const int word = in->be16();
        if (small) {
            // Spreads 4 bits over the whole byte range: 15 * 17 = 255 and 8 * 17 = 136.
            const auto level = [word](int shift) { return uint8_t((word >> shift & 15) * 17); };
            // The top 4 bits are the index within its group of 16. With `low` = 2, the third word
            // 0x3F00 sets entry 19 to pure red.
            changes->push_back({ line, (word >> 12) + (i < low ? 0 : 16), { level(8), level(4), level(0) } });
        } else {
            const uint32_t color = in->be32(); // alpha, red, blue, green
            changes->push_back({ line, word & 255, { uint8_t(color >> 16), uint8_t(color), uint8_t(color >> 8) } });
        }
    }
}

// The palette may change from line to line.
static std::vector<ColorChange> parsePaletteChanges(ByteReader in)
{
    const bool compressed = in.be16(), small = in.be16() & 1;
    const int firstLine = int16_t(in.be16()), lines = in.be16();
    in.skip(12);
    // One bit for each line tells whether it has changes, padded to 32 bits: 200 lines take 28
    // bytes.
    const uint8_t *changedLines = in.take((lines + 31) / 32 * 4);
    std::vector<ColorChange> changes;
    // Compressed changes are not unpacked; the list stays empty then and the picture keeps its one
    // palette. Going through the lines upwards leaves the list sorted, which readLines relies on.
    for (int i = 0; !compressed && in.ok() && i < lines; ++i) {
        if (zovGetPixelBit(changedLines, i))
            parseLineChanges(&in, small, firstLine + i, &changes);
    }
    return changes;
}

// Takes what one chunk tells into `iff`. Chunks may come in any order before the pixels, so
// whatever depends on several of them is left to loadIff.
static void parseChunk(std::string_view name, ByteReader in, IffPicture *iff, ZOV_LOAD_CONTEXT *ctx)
{
    if (name == "BMHD") {
        iff->width = in.be16();
        iff->height = in.be16();
        in.skip(4);
        iff->planes = in.u8();
        const int masking = in.u8();
        // Only the value 1 means that a further plane is stored; it changes the size of a line in
        // readLines.
        iff->hasMaskPlane = masking == 1;
        ctx->info.holds |= masking ? ZOV_HOLDS_CHANNELS : 0; // transparency that we don't show
        iff->compression = in.u8();
    } else if (name == "CMAP") {
        // Extra entries are cut off, since the palette has room for 256.
        iff->colorCount = int(std::min<size_t>(in.size() / 3, 256));
        in.read(iff->palette, 3 * iff->colorCount);
    } else if (name == "CMYK") {
        iff->colorCount = int(std::min<size_t>(in.size() / 4, 256));
        // Black darkens what each ink leaves: an ink of 55 with a black of 51 gives 200 * 204 /
        // 255 = 160.
        for (int i = 0; i < iff->colorCount; ++i) {
            const uint8_t *inks = in.take(4);
            for (int channel = 0; channel < 3; ++channel)
                iff->palette[i][channel] = uint8_t((255 - inks[channel]) * (255 - inks[3]) / 255);
        }
    } else if (name == "DGBL") {
        iff->width = in.be16();
        iff->height = in.be16();
        iff->compression = in.be16();
    } else if (name == "DLOC") {
        // The size given here replaces the one from DGBL if it comes later, as both go to the same
        // fields.
        iff->width = in.be16();
        iff->height = in.be16();
    } else if (name == "DPEL") {
        // The first 4 bytes are skipped and the elements counted by the chunk's length instead.
        for (in.skip(4); in.left() >= 4;)
            iff->channels.push_back(in.be32());
    } else if (name == "PCHG") {
        iff->colorChanges = parsePaletteChanges(in);
    } else if (name == "CAMG") {
        iff->mode = in.be32();
    } else if (name == "DPI ") {
        iff->xDpi = in.be16();
        iff->yDpi = in.be16();
    } else if (name == "ANNO" && !in.atEnd()) {
        zovAddComment(ctx, reinterpret_cast<const char *>(in.current()), int(in.size()));
    } else if (name == "NAME" || name == "AUTH" || name == "(c) " || name == "CRNG" || name == "CCRT") {
        ctx->account.addMetadata(); // the last two are cycling colours
    } else if (name != "GRAB" && name != "DEST") {
        // GRAB and DEST are passed over silently; everything else is reported with its size.
        ctx->account.addUnknown(int64_t(in.size()));
    }
}

// Leaves the stream at the pixels.
static int readChunks(ZOV_STREAM *stream, IffPicture *iff, ZOV_LOAD_CONTEXT *ctx)
{
    char head[12];
    // A file shorter than the head yields a shorter reader, so the matches below work on the bytes
    // that were really read.
    ByteReader form(head, zovRead(head, 1, sizeof head, stream));
    if (!form.match("FORM") || !form.skip(4))
        return ZOV_NOT_THIS_FORMAT;
    if (form.match("PBM "))
        iff->kind = IffKind::Indices;
    else if (form.match("DEEP"))
        iff->kind = IffKind::Channels;
    else if (form.match("ACBM"))
        iff->kind = IffKind::WholePlanes;
    else if (form.match("RGB8") || form.match("RGBN"))
        iff->kind = IffKind::Runs;
    else if (!form.match("ILBM"))
        return ZOV_NOT_THIS_FORMAT;
    // `head` is used again for each chunk name. That is possible because `form` isn't needed any
    // more and `name` is used up within the round.
    while (zovReadExactly(stream, head, 4) == ZOV_OK) {
        const std::string_view name(head, 4);
        const uint32_t size = zovReadLongBE(stream);
        // The size of the pixel chunk is read but not kept. Whatever follows the pixels is not
        // looked at, so a palette there has no effect.
        if (name == "BODY" || name == "DBOD" || name == "ABIT")
            return ZOV_OK;
        ZovBuffer chunk;
        if (int status = zovReadBlock(stream, size, &chunk))
            return status;
        // Chunks start at even offsets, and the padding byte is not part of the size. Without this
        // skip the next name would be read one byte too early.
        zovSkip(stream, size % 2);
        parseChunk(name, ByteReader(chunk.data(), size), iff, ctx);
    }
    // The chunks ended before any pixels came.
    return ZOV_READ_ERROR;
}

// Eight planes from `first` on make one byte of each pixel.
static void gatherPlanes(const uint8_t *planes, const IffPicture &iff, int first, int count, uint8_t *target, int step)
{
    // Plane `first` gives the lowest bit. A pixel with ones in the planes 0 and 2 alone becomes 5.
    // `step` is the distance between targets, so that one channel of interleaved pixels can be
    // filled.
    for (int x = 0; x < iff.width; ++x, target += step) {
        *target = 0;
        for (int bit = 0; bit < count; ++bit)
            *target |= uint8_t(zovGetPixelBit(planes + (first + bit) * iff.planeSize(), x) << bit);
    }
}

// Each value is a palette colour or, in hold-and-modify mode, may replace one channel of the pixel before it.
static void resolveColors(const IffPicture &iff, const uint8_t *values, uint8_t *line)
{
    // With 8 data bits the control is 0 for any byte, so every value is a plain palette index.
    // Hold-and-modify has 4 data bits with 5 or 6 planes, and 6 with 7 or 8.
    const int dataBits = !iff.isHoldAndModify() ? 8 : iff.planes > 6 ? 6 : 4;
    uint8_t color[3];
    // Each line starts from entry 0, so that nothing is carried over from the line above.
    std::copy_n(iff.palette[0], 3, color);
    for (int x = 0; x < iff.width; ++x) {
        const int control = values[x] >> dataBits, data = values[x] & ((1 << dataBits) - 1);
        if (control == 0)
            std::copy_n(iff.palette[data], 3, color);
        else
            color[(control + 1) % 3] = uint8_t(data << (8 - dataBits) | data >> (2 * dataBits - 8));
        line = std::copy_n(color, 3, line);
    }
}

// Takes the picture by value, as the palette is altered on the way down.
static int readLines(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, IffPicture iff)
{
    const bool chunky = iff.kind == IffKind::Indices;
    // A line holds all its planes one after the other, the mask plane last. A byte for each pixel
    // needs just one such row.
    const int storedSize = iff.planeSize() * (chunky ? 1 : iff.planes + iff.hasMaskPlane);
    // 24 and 32 planes are channels of 8 bits, 48 and 64 are channels of 16.
    const int channelBits = iff.planes > 32 ? 16 : 8, channels = iff.planes / channelBits;
    // The 128 spare bytes are the length of the longest PackBits run.
    std::vector<uint8_t> stored(storedSize + 128), values(iff.width);
    const int64_t start = zovTell(stream);
    const auto readStored = [&](int y) -> int {
        if (iff.compression)
            return zovPackBitsDecode(stream, stored.data(), storedSize);
        if (iff.kind != IffKind::WholePlanes)
            return zovReadExactly(stream, stored.data(), storedSize);
        int status = ZOV_OK;
        for (int plane = 0; plane < iff.planes && !status; ++plane) {
            zovSeek(stream, start + (int64_t(plane) * iff.height + y) * iff.planeSize());
            status = zovReadExactly(stream, stored.data() + plane * iff.planeSize(), iff.planeSize());
        }
        return status;
    };
    auto change = iff.colorChanges.begin();
    return zovFillLines(ctx, [&](int y, uint8_t *line) {
        // `change` keeps its place between calls, so this works only while the lines are asked for
        // from top to bottom.
        for (; change != iff.colorChanges.end() && change->line <= y; ++change)
            std::copy_n(change->color, 3, iff.palette[change->index]);
        const int status = readStored(y);
        if (iff.planes > 8) {
            for (int channel = 0; channel < channels; ++channel)
                gatherPlanes(stored.data(), iff, (channel + 1) * channelBits - 8, 8, line + channel, channels);
            return status;
        }
        if (!chunky)
            gatherPlanes(stored.data(), iff, 0, iff.planes, values.data(), 1);
        const uint8_t *indices = chunky ? stored.data() : values.data();
        if (iff.needsTrueColor())
            resolveColors(iff, indices, line);
        else
            std::copy_n(indices, iff.width, line);
        return status;
    });
}

// Programs write these two of the many layouts that the format allows.
static int readChannels(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const IffPicture &iff)
{
    // Red, green, blue and perhaps alpha, with 8 bits each and in this order, which is also how
    // the lines are delivered.
    const std::vector<uint32_t> rgb = { 0x10008, 0x20008, 0x30008 }, rgba = { 0x10008, 0x20008, 0x30008, 0x40008 };
    if (iff.compression || (iff.channels != rgb && iff.channels != rgba))
        return zovLoadRefuse(ctx, "Unknown depth or compression");
    ZOV_IMAGE_HEADER header = zovImageHeader(iff.width, iff.height, 8 * int(iff.channels.size()));
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovReadRawLines(stream, ctx, &header);
    zovLoadEnd(ctx);
    return status;
}

// Red, green and blue with 8 or 4 bits, one bit that is none of ours, and a count in the rest. A count of 0 is
// followed by a longer one.
static int readRuns(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const IffPicture &iff)
{
    constexpr int runCompression = 4, planesOfBytes = 25, planesOfNibbles = 13;
    // A nibble pixel is a 16-bit word with a 3-bit count, a byte pixel a 32-bit word with a 7-bit
    // count. The word 0xF803 means three pixels of 255, 136, 0.
    const bool hasNibbles = iff.planes == planesOfNibbles;
    if (iff.compression != runCompression || (!hasNibbles && iff.planes != planesOfBytes))
        return zovLoadRefuse(ctx, "Unknown depth or compression");
    ZOV_IMAGE_HEADER header = zovImageHeader(iff.width, iff.height, 24);
    header.compression = ZOV_COMPRESSION_RLE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    ZovPixelLines lines(ctx, 3, ZovPixelLines::Runs::GoOn);
    int status = ZOV_OK;
    while (!lines.isDone() && !status) {
        const uint32_t word = hasNibbles ? zovReadWordBE(stream) : zovReadLongBE(stream);
        uint8_t pixel[3];
        for (int i = 0; i < 3; ++i)
            pixel[i] = uint8_t(hasNibbles ? (word >> (12 - 4 * i) & 15) * 17 : word >> (24 - 8 * i));
        int count = int(word & (hasNibbles ? 7 : 127));
        // Two fallbacks: a zero count goes on in a byte, and a zero there in a 16-bit word.
        if (!count)
            count = getc_unlocked(stream->file);
        if (!count)
            count = zovReadWordBE(stream);
        // At the end of the file getc gives -1, which passes for a count above; the test for the
        // end keeps it from lines.add. A count that is still 0 would make no headway and is an
        // error.
        status = std::feof(stream->file) || !count ? int(ZOV_READ_ERROR) : lines.add(pixel, count);
    }
    zovLoadEnd(ctx);
    return status;
}

static int loadIff(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    IffPicture iff;
    if (int status = readChunks(stream, &iff, ctx))
        return status;
    // These two kinds go first, as they have depths and compressions of their own that the test
    // below would refuse.
    if (iff.kind == IffKind::Channels)
        return readChannels(stream, ctx, iff);
    if (iff.kind == IffKind::Runs)
        return readRuns(stream, ctx, iff);
    const int planes = iff.planes;
    const bool trueColor
        = iff.kind == IffKind::Planes && (planes == 24 || planes == 32 || planes == 48 || planes == 64);
    if ((!trueColor && (planes < 1 || planes > 8)) || iff.compression > 1)
        return zovLoadRefuse(ctx, "Unknown depth or compression");
    // Half-bright pictures store 32 colours, and the sixth plane picks the same colour at half its
    // level: 200 in entry 5 gives 100 in entry 37. It waits until all chunks are read, since mode
    // and palette come separately.
    for (int i = 0; planes == 6 && iff.mode & halfBrightMode && i < 3 * 32; ++i)
        iff.palette[32 + i / 3][i % 3] = iff.palette[i / 3][i % 3] / 2;

    // The depth delivered, not the stored one: 48 planes give 24 bits and 64 give 32, because
    // readLines drops the lower byte.
    ZOV_IMAGE_HEADER header = zovImageHeader(iff.width, iff.height,
        iff.needsTrueColor() ? 24
            : planes > 32    ? planes / 2
                             : planes);
    header.flags = header.bitCount <= 8 ? ZOV_LINE_BYTE_PER_PIXEL : 0;
    header.compression = iff.compression ? ZOV_COMPRESSION_RLE : ZOV_COMPRESSION_NONE;
    header.xDpi = iff.xDpi;
    header.yDpi = iff.yDpi;
    if (planes > 32)
        zovReportFileDepth(&header, 16, planes / 16);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = readLines(stream, ctx, iff);
    // Without a stored palette, or with lines in true colour, none is handed over.
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, iff.colorCount && header.bitCount <= 8 ? iff.palette : nullptr);
    return status;
}

static void writeChunkHead(ZOV_STREAM *stream, const char *name, int64_t size)
{
    zovWriteString(stream, name);
    zovWriteLongBE(uint32_t(size), stream);
}

static int writeBody(ZOV_STREAM *stream, ZOV_SAVE_CONTEXT *ctx, const ZOV_SAVE_HEADER &header, int planes)
{
    const int pixelSize = header.bitCount / 8;
    // Padded to 16 bits like planeSize. The padding bits are never set, so they stay 0.
    std::vector<uint8_t> plane((ctx->width + 15) / 16 * 2);
    return zovForEachLine(ctx, header, [&](const uint8_t *line) {
        int status = ZOV_OK, coded;
        // The lowest bit goes first, as gatherPlanes expects. Bits 8 to 15 of a true colour come
        // from its second byte. Each plane is packed by itself, so no run crosses into the next.
        for (int bit = 0; bit < planes && !status; ++bit) {
            for (int x = 0; x < ctx->width; ++x)
                zovSetPixelBit(plane.data(), x, line[x * pixelSize + bit / 8] >> bit % 8 & 1);
            if (ctx->params.compression)
                status = zovPackBitsEncode(stream, plane.data(), int(plane.size()), &coded);
            else
                status = zovWrite(plane.data(), plane.size(), stream) ? ZOV_OK : ZOV_WRITE_ERROR;
        }
        return status;
    });
}

static int zovWriteIff(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    // The header has 16 bits for each side.
    if (!zovSidesFitIn16Bits(ctx))
        return ZOV_BAD_ARGUMENT;
    const bool trueColor = ctx->sourceType == ZOV_TRUE_COLOR;
    const int planes = trueColor ? 24 : zovBitsForColors(ctx->colorsUsed);
    ZOV_SAVE_HEADER header = trueColor ? zovSaveHeader(24) : zovIndexedSaveHeader(8, ZOV_LINE_BYTE_PER_PIXEL);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) -> int {
        constexpr int squarePixels = 0x0101;
        // The sizes of FORM and BODY are unknown yet; the zeros hold their place.
        writeChunkHead(stream, "FORM", 0);
        writeChunkHead(stream, "ILBMBMHD", 20);
        // Ten words make the 20 bytes. Two of them hold a pair of bytes: planes with masking 0,
        // and compression with a padding byte.
        for (const int value : { ctx->width, ctx->height, 0, 0, planes << 8, ctx->params.compression ? 0x100 : 0, 0,
                 squarePixels, ctx->width, ctx->height })
            zovWriteWordBE(uint16_t(value), stream);
        if (!trueColor) {
            // Three bytes for each of 2^planes colours: 4 planes take 48. The size is even, so no
            // padding is needed.
            writeChunkHead(stream, "CMAP", 3 << planes);
            zovWrite(header.palette, size_t(3) << planes, stream);
        }
        writeChunkHead(stream, "CAMG", 4);
        // Neither the hold-and-modify nor the half-bright bit is set, so loadIff takes the values
        // as plain indices.
        zovWriteLongBE(0x1000, stream);
        writeChunkHead(stream, "BODY", 0);

        const int64_t body = zovTell(stream);
        if (int status = writeBody(stream, ctx, header, planes))
            return status;
        const int64_t end = zovTell(stream);
        zovWriteZeros(end % 2, stream);
        // Both heads are written again over the zeros. In true colour the body starts at 60; if it
        // ends at 1001, BODY gets 941 without the padding byte and FORM 994 with it, less its own
        // 8 bytes.
        zovSeek(stream, body - 8);
        writeChunkHead(stream, "BODY", end - body);
        zovSeek(stream, 0);
        writeChunkHead(stream, "FORM", end + end % 2 - 8);
        // Beyond 32 bits the sizes just written would have been cut off.
        return end < UINT32_MAX ? ZOV_OK : ZOV_WRITE_ERROR;
    });
}

// One row serves all the kinds, as readChunks tells them apart by content. Saving makes an ILBM
// whatever the extension.
static const ZOV_FORMAT rows[] = {
    { "iff", "Amiga IFF", "iff,blk,lbm", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, loadIff, zovWriteIff },
};
static const ZovFormatFamily family(rows);
