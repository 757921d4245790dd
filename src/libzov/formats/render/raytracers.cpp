// The plain files of old ray tracers.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/lines.h"
#include "libzov/formats/render/pixellines.h"

#include <algorithm>
#include <vector>

// Most files here have little or nothing to mark them, so limits on the sides are part of how they
// are recognised. The same limit binds the writers that use whyNotWritable.
constexpr int longestSide = 16000;

static bool isSide(int64_t side)
{
    return side >= 1 && side <= longestSide;
}

static int whyNotWritable(const ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->sourceType != ZOV_TRUE_COLOR)
        return ZOV_TYPE_NOT_WRITABLE;
    return zovSidesAreUpTo(longestSide, ctx) ? ZOV_OK : ZOV_BAD_ARGUMENT;
}

// A line from this header holds all its red bytes, then the green, then the blue, each `width`
// long. zovSaveVivid relies on that when it splits the line into three.
static ZOV_SAVE_HEADER planarSaveHeader(const ZOV_SAVE_CONTEXT *ctx)
{
    ZOV_SAVE_HEADER header = zovSaveHeader(8);
    header.planes = 3;
    header.bytesPerPlane = ctx->width;
    return header;
}

// Nothing but the file's size tells these from others.
static int zovLoadDkb(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int width = zovReadWordLE(stream), height = zovReadWordLE(stream);
    // A line is a two-byte number and three bytes a pixel, and the file starts with two words. 320
    // x 200 pixels make (960 + 2) * 200 + 4 = 192404 bytes, and any other size is turned down.
    if (!isSide(width) || !isSide(height) || stream->size != (int64_t(width) * 3 + 2) * height + 4)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "DKB Trace / Qrt");
    header.planes = 3;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int, uint8_t *line) {
        // The line's number is passed over, so lines are placed in the order in which they come.
        // The three colours lie one after the other as in the planes, and one read fills them all.
        zovSkip(stream, 2);
        return zovReadExactly(stream, line, 3 * size_t(width));
    });
    zovLoadEnd(ctx);
    return status;
}

static int zovSaveDkb(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (int status = whyNotWritable(ctx))
        return status;
    ZOV_SAVE_HEADER header = planarSaveHeader(ctx);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        zovWriteWordLE(uint16_t(ctx->width), stream);
        zovWriteWordLE(uint16_t(ctx->height), stream);
        // Lives outside the inner function, which counts it up from 0 with each line. The limit on
        // the sides keeps it within 16 bits.
        uint16_t y = 0;
        return zovForEachLine(ctx, header, [&](const uint8_t *line) {
            zovWriteWordLE(y++, stream);
            return zovWrite(line, 3 * size_t(ctx->width), stream) ? ZOV_OK : ZOV_WRITE_ERROR;
        });
    });
}

// Some files have a zero byte between the size and the pixels.
static int zovLoadMtv(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // One byte is held back as a closing zero for sscanf.
    char text[32] = {};
    const size_t length = zovRead(text, 1, sizeof text - 1, stream);
    const size_t end = std::string_view(text, length).find('\n');
    int width = 0, height = 0, read = 0;
    // `read` is the place where the second number ends, and it must be that of the line feed. "320
    // 200" passes with 7 and 7, while a blank behind the 200 makes the file fail. %n does not
    // count in the result of sscanf, hence 2.
    if (end == std::string_view::npos || std::sscanf(text, "%d %d%n", &width, &height, &read) != 2
        || size_t(read) != end || !isSide(width) || !isSide(height))
        return ZOV_NOT_THIS_FORMAT;
    // What is left after the size line and the pixels. 320 x 200 pixels allow a file of 192008 or
    // 192009 bytes.
    const int64_t extra = stream->size - int64_t(end) - 1 - 3 * int64_t(width) * height;
    if (extra != 0 && extra != 1)
        return ZOV_NOT_THIS_FORMAT;
    // One more byte is a zero before the pixels, or a line feed behind them.
    const auto byteAt
        = [stream](int64_t offset) { return zovSeek(stream, offset) ? getc_unlocked(stream->file) : EOF; };
    const int64_t start = int64_t(end) + 1;
    // A zero at the start may also be a black pixel, so the last byte decides: if it is a line
    // feed, that is the extra byte and the pixels start at once. The bool then adds 0 or 1 to the
    // offset.
    const bool beginsWithZero = extra && byteAt(start) == 0 && byteAt(stream->size - 1) != '\n';
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 24, "MTV / Rayshade");
    return zovLoadRawLinesAt(stream, ctx, header, start + beginsWithZero);
}

static int zovSaveMtv(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (int status = whyNotWritable(ctx))
        return status;
    ZOV_SAVE_HEADER header = zovSaveHeader(24);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        zovPrintf(stream, "%d %d\n", ctx->width, ctx->height);
        return zovWriteRawLines(stream, ctx, header);
    });
}

static int zovLoadVivid(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int width = zovReadWordBE(stream), height = zovReadWordBE(stream), first = zovReadWordBE(stream);
    const int last = zovReadWordBE(stream), bits = zovReadWordBE(stream);
    // The last line may be given as the height or as one less; zovSaveVivid writes the height.
    if (!isSide(width) || !isSide(height) || first != 0 || (last != height && last != height - 1) || bits != 24
        || zovBytesLeft(stream) < 1)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 24, "Vivid");
    header.flags = ZOV_LINE_REVERSED;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // Takes the width from ctx->header when it is made, so it comes after zovLoadBegin.
    ZovPixelLines lines(ctx, 3, ZovPixelLines::Runs::EndWithTheLine);
    int status = ZOV_OK;
    // A run is a count and three colour bytes. The loop ends when the last line is full, when a
    // line cannot be put or when the data runs out. The last case leaves `status` untouched and is
    // caught below by the missing lines.
    for (uint8_t run[4]; !lines.isDone() && !status && zovReadExactly(stream, run, sizeof run) == ZOV_OK;)
        status = lines.add(run + 1, run[0]);
    if (!lines.isDone() && !status) {
        status = zovLoadPutLines(ctx, 0, -1, 1);
        // A failure to put the line goes before the read error.
        status = status ? status : int(ZOV_READ_ERROR);
    }
    zovLoadEnd(ctx);
    return status;
}

static int zovSaveVivid(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (int status = whyNotWritable(ctx))
        return status;
    ZOV_SAVE_HEADER header = planarSaveHeader(ctx);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        // The five words that zovLoadVivid checks, in its order: width, height, first line, last
        // line and bits.
        for (const int value : { ctx->width, ctx->height, 0, ctx->height, 24 })
            zovWriteWordBE(uint16_t(value), stream);
        return zovForEachLine(ctx, header, [&](const uint8_t *line) {
            zovEncodeRgbRuns(stream, ctx->width, line, line + ctx->width, line + 2 * size_t(ctx->width));
            return ZOV_OK;
        });
    });
}

static int zovLoadCloe(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    enum { bytes = 0x8B8B, words = 0x8C8C, floats = 0x8D8D };
    constexpr int pixelStart = 28;
    uint8_t start[pixelStart];
    ByteReader in(start, zovRead(start, 1, sizeof start, stream));
    if (!in.match("CLOE"))
        return ZOV_NOT_THIS_FORMAT;
    // The byte order is settled here, before the first number is read. Not "MM" means it must be
    // "II".
    in.setBigEndian(in.match("MM"));
    if (!in.isBigEndian() && !in.match("II"))
        return ZOV_NOT_THIS_FORMAT;
    const int type = in.u16(), headerSize = in.u16();
    in.skip(2);
    const uint32_t width = in.u32(), height = in.u32();
    const int components = in.u16();
    if (!in.ok() || (type != bytes && type != words && type != floats) || headerSize < 272 || components < 1
        || components > 4 || width < 1 || width > ZOV_MAX_SIDE)
        return zovLoadRefuse(ctx, "Cloe : Bad format !");
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 8,
        type == bytes       ? "Cloe Picture 8bits"
            : type == words ? "Cloe Picture 16bits"
                            : "Cloe Picture floating");
    header.components = int16_t(components);
    zovSeek(stream, pixelStart);
    // Bytes can go straight into the lines. The other two types are turned into bytes row by row
    // below.
    if (type == bytes)
        return zovLoadRawLinesAt(stream, ctx, header, pixelStart);
    const int sampleBytes = type == words ? 2 : 4;
    zovReportFileDepth(&header, 8 * sampleBytes, components);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    std::vector<uint8_t> row(size_t(width) * components * sampleBytes);
    // The status of the read is returned after the conversion, so a row that is cut short is still
    // converted before the error is reported.
    const int status = zovFillLines(ctx, [&](int, uint8_t *line) {
        const int read = zovReadExactly(stream, row.data(), row.size());
        ByteReader samples(row.data(), row.size());
        // The samples follow the byte order found in the header, but they need a reader of their
        // own for each row.
        samples.setBigEndian(in.isBigEndian());
        for (size_t i = 0; i < row.size() / sampleBytes; ++i) {
            if (type == words) {
                line[i] = uint8_t(samples.u16() >> 8);
                continue;
            }
            const uint32_t bits = samples.u32();
            float value;
            std::memcpy(&value, &bits, sizeof value);
            // Held to the range before the cast, which is undefined for floats that do not fit.
            // 0.5 gives 127, and a NaN fails both tests and gives 0.
            line[i] = uint8_t(value >= 1 ? 255 : value > 0 ? value * 255 : 0);
        }
        return read;
    });
    zovLoadEnd(ctx);
    return status;
}

// Each byte stands for two pixels, and a line has its three colours one after the other.
static int zovLoadDbw(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int width = zovReadWordBE(stream), height = zovReadWordBE(stream);
    if (!isSide(width) || !isSide(height) || zovBytesLeft(stream) < 1)
        return ZOV_NOT_THIS_FORMAT;
    // Bytes of one colour in a line: the width rounded up to a multiple of 16, then halved. 320
    // pixels take 160 bytes and 321 take 168.
    const int half = (width + 15) / 2 & ~7;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "DBW Render 4096");
    header.planes = 3;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    std::vector<uint8_t> row(3 * size_t(half));
    const int status = zovFillLines(ctx, [&](int, uint8_t *line) {
        zovSkip(stream, 2);
        const int read = zovReadExactly(stream, row.data(), row.size());
        // `i` runs through all three planes. With 320 pixels, 643 is column 3 of the third colour
        // and reads byte 2 * 160 + 1 = 321, which column 2 uses as well.
        for (int i = 0; i < 3 * width; ++i)
            line[i] = row[size_t(i / width) * half + size_t(i % width) / 2];
        return read;
    });
    zovLoadEnd(ctx);
    return status;
}

// The tag was written as one number, so either order occurs.
static int zovLoadVista(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int headerSize = 36, paletteSize = 768;
    const bool isVista = zovHasBytesAt(stream, 20, "IGCH") || zovHasBytesAt(stream, 20, "HCGI");
    if (!isVista || !zovSeek(stream, 12))
        return ZOV_NOT_THIS_FORMAT;
    const int width = zovReadWordLE(stream), height = zovReadWordLE(stream), bits = zovReadWordLE(stream);
    if (stream->size <= headerSize)
        return ZOV_READ_ERROR;
    if (bits != 8 && bits != 16 && bits != 24 && bits != 32)
        return zovLoadRefuse(ctx, "Vista : Unknown image type !");
    // Pixels of 16 bits are passed on as 15, together with the flag for five bits a colour.
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, bits == 16 ? 15 : bits, "Vista");
    header.origin = ZOV_ORIGIN_BOTTOM;
    header.flags = bits == 16 ? ZOV_LINE_555 : 0;
    // Zeroed, so entries missing from a short file are black.
    uint8_t palette[paletteSize] = {};
    if (bits == 8 && zovSeek(stream, headerSize))
        zovRead(palette, 1, sizeof palette, stream);
    // With a palette the pixels start at 36 + 768 = 804, otherwise right behind the header.
    return zovLoadRawLinesAt(stream, ctx, header, headerSize + (bits == 8 ? paletteSize : 0), ZOV_PALETTE_RGB,
        bits == 8 ? palette : nullptr);
}

static int zovSaveVista(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (!zovSidesFitIn16Bits(ctx))
        return ZOV_BAD_ARGUMENT;
    const bool isTrueColor = ctx->sourceType == ZOV_TRUE_COLOR;
    const int bits = !isTrueColor ? 8 : ctx->bitsPerPixel == 32 ? 32 : 24;
    ZOV_SAVE_HEADER header = isTrueColor ? zovSaveHeader(bits) : zovIndexedSaveHeader(8);
    // Black and white are entries of the palette too.
    if (ctx->sourceType == ZOV_BINARY)
        header.flags = ZOV_LINE_BYTE_PER_PIXEL;
    header.origin = ZOV_ORIGIN_BOTTOM;
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        // 12 zeros, four words, the tag and 12 more zeros make the 36 bytes that zovLoadVista
        // counts on, with the sizes at 12 and the tag at 20.
        zovWriteZeros(12, stream);
        for (const int value : { ctx->width, ctx->height, bits, 0 })
            zovWriteWordLE(uint16_t(value), stream);
        zovWriteString(stream, "IGCH");
        zovWriteZeros(12, stream);
        if (!isTrueColor)
            zovWrite(header.palette, 768, stream);
        return zovWriteRawLines(stream, ctx, header);
    });
}

// Rows may share their functions: "dkb" with "qrt" and "mtv" with "ray". "ray" and "dbw" lack
// ZOV_FORMAT_PROBED; the loader of the latter checks hardly more than two sides.
static const ZOV_FORMAT rows[] = {
    { "dkb", "DKB Ray-Tracer", "dis", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadDkb, zovSaveDkb,
        zovRgb24SaveTypes },
    { "qrt", "Qrt Ray-Tracer", "qrt", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadDkb, zovSaveDkb,
        zovRgb24SaveTypes },
    { "mtv", "MTV Ray-Tracer", "mtv", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadMtv, zovSaveMtv,
        zovRgb24SaveTypes },
    { "ray", "Rayshade", "pic", ZOV_FORMAT_TELLS_ALL, zovLoadMtv, zovSaveMtv, zovRgb24SaveTypes },
    { "vivid", "Vivid Ray-Tracer", "img", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadVivid, zovSaveVivid,
        zovRgb24SaveTypes },
    { "cloe", "Cloe Ray-Tracer", "clo,cloe", ZOV_FORMAT_PROBED, zovLoadCloe },
    { "dbw", "DBW Render", "", 0, zovLoadDbw },
    { "vista", "Vista", "vst", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadVista, zovSaveVista },
};
static const ZovFormatFamily family(rows);
