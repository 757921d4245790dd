// Paintbrush pictures (PCX), and the files that hold several of them (DCX).
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/runlength.h"
#include "libzov/formats/sharedreaders.h"

#include <vector>

// Reads and writes run-length coded PCX pictures, alone or as the pages of a DCX file. zovReadPcx
// checks the 128-byte header, fills the lines and then looks for a palette behind them; zovReadDcx
// picks an offset from its table and calls it for that page. Both writers share zovPcxWriteImage,
// which starts at the stream's current place. For DCX, the begin, add and end functions work on
// one DcxWriter: room for the table is made first, offsets are collected page by page, and the
// table is filled in last.
constexpr int pcxMark = 0x0A, greyPicture = 2, paletteMark = 0x0C, runFlag = 0xC0, longestRun = 63;
constexpr uint32_t dcxMagic = 987654321;
constexpr int maxDcxPages = 1024;

// Reads one run and answers its length, or -1 at the end of the file. Bytes from 0xC0 on carry a
// count in their low 6 bits, so 0xC5 0x20 is five times 0x20, while a lone 0x20 stands for itself.
// EOF is negative and so falls into the second case.
static int readRun(FILE *file, uint8_t *value)
{
    const int code = getc_unlocked(file), byte = code >= runFlag ? getc_unlocked(file) : code;
    *value = uint8_t(byte);
    return byte == EOF ? -1 : code >= runFlag ? code & longestRun : 1;
}

// The palette follows the pixels, but some programs put padding in between. Without one the stream stays where it is.
static bool readLargePalette(ZOV_STREAM *stream, uint8_t *palette)
{
    // A palette is the mark and 768 bytes, so the last possible place is 769 bytes before the end.
    const int64_t endOfPixels = zovTell(stream), lastPlace = stream->size - 769;
    const auto readHere
        = [&] { return getc_unlocked(stream->file) == paletteMark && zovReadExactly(stream, palette, 768) == ZOV_OK; };
    // The second try is made only behind the pixels, so that pixel data isn't taken for a palette.
    // A failed try may leave part of `palette` overwritten; its content counts only when the
    // answer is true.
    if (readHere() || (lastPlace > endOfPixels && zovSeek(stream, lastPlace) && readHere()))
        return true;
    zovSeek(stream, endOfPixels);
    return false;
}

// The oldest files have no colours and mean those of the graphics card.
static void completeSmallPalette(uint8_t *palette)
{
    // A single level that isn't 0 means that the file has colours of its own.
    if (std::any_of(palette, palette + 48, [](uint8_t level) { return level; }))
        return;
    for (int i = 0; i < 16; ++i) {
        // Bits 2, 1 and 0 of the index switch on red, green and blue, and bit 3 brightens all
        // three. Entry 12 becomes 0xFF, 0x55, 0x55.
        for (int channel = 0; channel < 3; ++channel)
            palette[3 * i + channel] = uint8_t((i >> (2 - channel) & 1) * 0xAA + (i >> 3) * 0x55);
    }
    palette[3 * 6 + 1] = 0x55; // brown
}

int zovReadPcx(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[128], palette[768] = {};
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    const int mark = in.u8(), version = in.u8(), coded = in.u8(), bits = in.u8();
    // The edges are inclusive, so 0 to 639 makes a width of 640.
    const int left = in.le16(), top = in.le16(), width = in.le16() - left + 1, height = in.le16() - top + 1;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, bits, "Zsoft Publisher's Paintbrush");
    header.xDpi = in.le16();
    header.yDpi = in.le16();
    in.read(palette, 48);
    in.skip(1);
    const int planes = header.planes = in.u8();
    header.bytesPerPlane = in.le16();
    // Grey pictures and versions before 5 may do without the large palette; for others its absence
    // is an error at the end.
    const bool mayLackPalette = in.le16() == greyPicture || version < 5;
    header.compression = coded ? ZOV_COMPRESSION_RLE : ZOV_COMPRESSION_NONE;
    const bool knownLayout = bits == 8 ? planes == 1 || planes == 3 || planes == 4
        : bits == 1                    ? planes >= 1 && planes <= 4
                                       : (bits == 2 || bits == 4) && planes == 1;
    // All checks come before zovLoadBegin, so that another reader can still have the file. A
    // plane's line must have room for the width: 17 pixels of 1 bit need 3 bytes.
    if (!in.seek(sizeof bytes) || mark != pcxMark || version > 5 || coded > 1 || !knownLayout
        || header.bytesPerPlane < (width * bits + 7) / 8)
        return ZOV_NOT_THIS_FORMAT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;

    // One run reader serves all lines, as it is made outside the lambda. A line is read with all
    // its planes, one after the other.
    ZovByteRunReader<readRun> runs(stream);
    const int status = coded
        ? zovFillLines(ctx, [&](int, uint8_t *line) { return runs.read(line, planes * header.bytesPerPlane); })
        : zovReadRawLines(stream, ctx, &header);
    completeSmallPalette(palette);
    uint8_t large[768]; // which some pictures have without need
    // It is looked for at every depth, so that the stream ends up behind it even where it isn't
    // used. Only a single plane of 8 bits takes its colours from it; smaller depths use the
    // header's 16, and one plane of 1 bit has none.
    const bool hasLarge = readLargePalette(stream, large),
               hasPalette = bits == 8 ? planes == 1 && hasLarge : bits * planes > 1;
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, !hasPalette ? nullptr : bits == 8 ? large : palette);
    // The pixels have been delivered by now, but their indices mean nothing without the palette.
    // An earlier error goes first.
    return !status && bits == 8 && planes == 1 && !hasPalette && !mayLackPalette ? ZOV_READ_ERROR : status;
}

static int loadPcx(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return zovReadWithRest(stream, ctx, zovReadPcx);
}

static int zovReadDcx(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (zovReadLongLE(stream) != dcxMagic)
        return ZOV_NOT_THIS_FORMAT;
    std::vector<uint32_t> pages;
    // The list ends with a 0 or after 1024 entries. An offset beyond the file shows that this is
    // no DCX.
    for (uint32_t offset; pages.size() < maxDcxPages && (offset = zovReadLongLE(stream)) != 0;) {
        if (offset >= stream->size)
            return ZOV_NOT_THIS_FORMAT;
        pages.push_back(offset);
    }
    if (pages.empty())
        return ZOV_NOT_THIS_FORMAT;
    ctx->imageCount = int(pages.size());
    // An index out of range gives the first page. The cast makes a negative one huge, so the same
    // test catches it.
    zovSeek(stream, pages[size_t(ctx->imageIndex) < pages.size() ? ctx->imageIndex : 0]);
    return zovReadPcx(stream, ctx);
}

static void writeCodedLine(ZOV_STREAM *stream, const uint8_t *line, int size)
{
    for (int at = 0, count; at < size; at += count) {
        // Runs stop at 63, the most that 6 bits hold, and at the end of the line, but may cross
        // from plane to plane. 100 equal bytes become runs of 63 and 37.
        for (count = 1; count < longestRun && at + count < size && line[at + count] == line[at]; ++count) {}
        // A single byte from 0xC0 on would be read as a count, so it gets a run of one: 0xC8 is
        // written as 0xC1 0xC8.
        if (count > 1 || line[at] >= runFlag)
            zovWriteByte(runFlag + count, stream);
        zovWriteByte(line[at], stream);
    }
}

// The parts must add up to 128 bytes, where the pixels start: 4 + 12 + 48 + 6 + 58.
static void writeHeader(ZOV_STREAM *stream, const ZOV_SAVE_CONTEXT *ctx, const ZOV_SAVE_HEADER &header)
{
    for (const int value : { pcxMark, 5, ctx->params.compression ? 1 : 0, int(header.bitCount) })
        zovWriteByte(value, stream);
    for (const int value : { 0, 0, ctx->width - 1, ctx->height - 1, ctx->xDpi, ctx->yDpi })
        zovWriteWordLE(uint16_t(value), stream);
    // Only bit planes keep their colours in the header: 6 bytes for one plane, 48 for four. An
    // 8-bit palette follows the pixels.
    const int paletteSize = header.bitCount == 1 ? 3 << header.planes : 0;
    if (paletteSize)
        zovWrite(header.palette, paletteSize, stream);
    zovWriteZeros(48 - paletteSize, stream);
    // The shift puts a zero byte before the plane count in little-endian order.
    for (const int value : { header.planes << 8, header.bytesPerPlane, 1 })
        zovWriteWordLE(uint16_t(value), stream);
    zovWriteZeros(58, stream);
}

static int zovPcxWriteImage(ZOV_STREAM *stream, ZOV_SAVE_CONTEXT *ctx)
{
    if (!zovSidesFitIn16Bits(ctx))
        return ZOV_BAD_ARGUMENT;
    const bool trueColor = ctx->sourceType == ZOV_TRUE_COLOR,
               fewColors = ctx->sourceType == ZOV_COLORS && ctx->colorsUsed <= 16;
    // Up to 16 colours are stored as four planes of 1 bit, black and white as one. Other indexed
    // and grey pictures have one plane of 8 bits, true colours three.
    const bool bitPlanes = fewColors || ctx->sourceType == ZOV_BINARY;
    ZOV_SAVE_HEADER header = trueColor ? zovSaveHeader(8) : zovIndexedSaveHeader(bitPlanes ? 1 : 8);
    header.planes = trueColor ? 3 : fewColors ? 4 : 1;
    // Bit planes are padded to 16 bits: 17 pixels take 4 bytes.
    header.bytesPerPlane = bitPlanes ? (ctx->width + 15) / 16 * 2 : ctx->width;
    if (int status = zovSaveBegin(ctx, &header))
        return status;

    writeHeader(stream, ctx, header);
    const auto writeCoded = [&](const uint8_t *line) {
        writeCodedLine(stream, line, header.planes * header.bytesPerPlane);
        return ZOV_OK;
    };
    const int status
        = ctx->params.compression ? zovForEachLine(ctx, header, writeCoded) : zovWriteRawLines(stream, ctx, header);
    // Written directly behind the pixels, where readLargePalette looks first.
    if (!trueColor && !bitPlanes) {
        zovWriteByte(paletteMark, stream);
        zovWrite(header.palette, 768, stream);
    }
    zovSaveEnd(ctx);
    return status;
}

static int zovWritePcx(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    const ZovStreamPtr out(zovOpenStream(source, ZOV_STREAM_WRITE));
    return out ? zovPcxWriteImage(out.get(), ctx) : ZOV_CANNOT_CREATE;
}

namespace {
// Lives from zovDcxMultiPageBegin to zovDcxMultiPageEnd, which deletes it. `offsets` has the start
// of each page in the order of adding.
struct DcxWriter {
    ZovStreamPtr stream;
    std::vector<uint32_t> offsets;
};
} // namespace

static int zovDcxMultiPageBegin(void **handle, ZOV_SOURCE *source, int pages, const ZOV_SAVE_PARAMS *)
{
    if (pages > maxDcxPages)
        return ZOV_BAD_ARGUMENT;
    ZovStreamPtr stream(zovOpenStream(source, ZOV_STREAM_WRITE));
    if (!stream)
        return ZOV_CANNOT_CREATE;
    zovWriteLongLE(dcxMagic, stream.get());
    // Room for the offsets and the closing 0. With 3 pages the table takes 16 bytes, and the first
    // page starts at 20.
    zovWriteZeros(4 * (pages + 1), stream.get());
    *handle = new DcxWriter{ std::move(stream), {} };
    return ZOV_OK;
}

static int zovDcxMultiPageAdd(void *handle, ZOV_SAVE_CONTEXT *ctx)
{
    auto *writer = static_cast<DcxWriter *>(handle);
    // The offset has to be taken before the page moves the stream on. No more pages may be added
    // than were announced, or the table would run into the first one.
    const int64_t offset = zovTell(writer->stream.get());
    if (offset > INT32_MAX)
        return ZOV_WRITE_ERROR;
    writer->offsets.push_back(uint32_t(offset));
    return zovPcxWriteImage(writer->stream.get(), ctx);
}

static int zovDcxMultiPageEnd(void *handle)
{
    const std::unique_ptr<DcxWriter> writer(static_cast<DcxWriter *>(handle));
    // The table starts behind the 4 bytes of the magic number. Places without a page keep their 0,
    // which ends the list for the reader.
    zovSeek(writer->stream.get(), 4);
    for (const uint32_t offset : writer->offsets)
        zovWriteLongLE(offset, writer->stream.get());
    // The stream is released from its pointer, as it is closed here by hand to learn whether that
    // succeeded.
    return zovCloseStream(writer->stream.release());
}

static const ZOV_MULTIPAGE_WRITER dcxWriter = { zovDcxMultiPageBegin, zovDcxMultiPageAdd, zovDcxMultiPageEnd };

static int zovWriteDcx(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    return zovSaveAsOnlyPage(dcxWriter, source, ctx);
}

static const ZOV_FORMAT rows[] = {
    { "pcx", "Zsoft Publisher's Paintbrush", "pcx,pcc,dcx", ZOV_FORMAT_PROBED | ZOV_FORMAT_ACCOUNTS, loadPcx,
        zovWritePcx, zovPcxSaveTypes, nullptr, nullptr, nullptr, nullptr, zovStoresResolution },
    { "dcx", "Zsoft Multi-page Paintbrush", "dcx", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovReadDcx, zovWriteDcx,
        zovPcxSaveTypes, nullptr, nullptr, &dcxWriter, nullptr, zovStoresResolution },
};
static const ZovFormatFamily family(rows);
