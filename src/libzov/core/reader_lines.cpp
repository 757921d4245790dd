// From a reader's lines into the bitmap.
#include "libzov/core/loadsave/loadstate.h"
#include "libzov/core/pixels/pixelrows.h"
#include "libzov/core/zov.h"

#include <cstring>

namespace {

// A piece of one line on its way into a row
struct Span {
    const uint8_t *line;
    size_t planeStride;
    int plane; // counts with separate planes only
    uint8_t *row;
    int x;
    int width;
};

} // namespace

// Takes the index-th value from a line packed from the highest bit down. A value may straddle two
// bytes: with 6 bits and index 1, bit is 6 and end is 12, so two bits come from the first byte and
// four from the second. The next byte is touched only when end passes 8, which keeps the last
// value of a line from reading beyond it. Two bytes are enough for up to 8 bits.
static int packedValue(const uint8_t *line, int index, int bits)
{
    const size_t bit = size_t(index) * bits;
    const int end = bit % 8 + bits;
    const int pair = line[bit / 8] << 8 | (end > 8 ? line[bit / 8 + 1] : 0);
    return pair >> (16 - end) & ((1 << bits) - 1);
}

static void putPacked(const ZovLineLayout &layout, const Span &span)
{
    // Deeper values unfold to one byte per pixel here, while 1-bit pixels stay packed in the row.
    if (layout.bits > 1) {
        for (int i = 0; i < span.width; ++i)
            span.row[span.x + i] = packedValue(span.line, i, layout.bits);
        return;
    }
    // Bytes can be copied only when the piece starts on a byte of the row. With x = 8 and width =
    // 20, two bytes are copied and the last four pixels are set bit by bit, which leaves the
    // neighbour's half of that byte alone.
    const int wholeBytes = span.x % 8 ? 0 : span.width / 8;
    std::memcpy(span.row + span.x / 8, span.line, wholeBytes);
    for (int i = wholeBytes * 8; i < span.width; ++i)
        zovSetPixelBit(span.row, span.x + i, zovGetPixelBit(span.line, i));
}

static void putBytes(const ZovLineLayout &layout, const Span &span)
{
    if (layout.bits == 8) {
        std::memcpy(span.row + span.x, span.line, span.width);
    } else if (layout.bits == 1) {
        for (int i = 0; i < span.width; ++i)
            zovSetPixelBit(span.row, span.x + i, span.line[i]);
    } else {
        // Bits above the declared depth are dropped, so that an index stays inside a palette of 1
        // << bits entries: at 4 bits, 0x1F becomes 0x0F.
        for (int i = 0; i < span.width; ++i)
            span.row[span.x + i] = span.line[i] & ((1 << layout.bits) - 1);
    }
}

// Merges one plane's bits into pixels that may already hold other planes. The layout's shift gives
// the place: 10 means byte 1 of the pixel, from bit 2 up. Only the bits under the mask are
// replaced, so planes may come in any order, but two threads must not put planes that share a
// byte.
static void putBitPlane(const ZovLineLayout &layout, const Span &span, int plane, const uint8_t *line)
{
    const int shift = layout.shiftOfPlane(plane);
    const int mask = ((1 << layout.bits) - 1) << shift % 8;
    uint8_t *out = span.row + size_t(span.x) * layout.channels + shift / 8;
    for (int i = 0; i < span.width; ++i, out += layout.channels) {
        // Here the planes alternate in 16-bit words, one word per plane for each 16 pixels, so the
        // offset counts from span.line and not from the plane's line. With 4 planes, pixel 20 of
        // plane 1 is bit 4 from byte (1 * 4 + 1) * 2 = 10 on.
        const int value = layout.atariWords
            ? zovGetPixelBit(span.line + (size_t(i / 16) * layout.planes + plane) * 2, i % 16)
            : packedValue(line, i, layout.bits);
        *out = uint8_t((*out & ~mask) | value << shift % 8);
    }
}

// Widens the three fields of a 16-bit word to bytes through a table, so that a field's largest
// value becomes 255. With a max of 31, 16 gives 16 * 255 / 31 = 131. The table holds 64 levels,
// hence no field may have more than 6 bits.
static void putWords(const ZovLineLayout &layout, const Span &span)
{
    uint8_t levels[3][64];
    for (int channel = 0; channel < 3; ++channel) {
        for (int value = 0, max = layout.fields[channel].max; value <= max; ++value)
            levels[channel][value] = value * 255 / max;
    }
    uint8_t *out = span.row + size_t(span.x) * 3;
    for (int i = 0; i < span.width; ++i) {
        uint16_t word;
        // The line may start at an odd address, so the word is copied out instead of being read
        // through a pointer.
        std::memcpy(&word, span.line + 2 * i, sizeof word);
        for (int channel = 0; channel < 3; ++channel)
            *out++ = levels[channel][word >> layout.fields[channel].shift & layout.fields[channel].max];
    }
}

// Grey and alpha become RGBA.
static void putChannel(const ZovLineLayout &layout, const Span &span, int channel, const uint8_t *in, size_t inStep)
{
    // Two channels take four bytes in the row: grey goes to places 0 to 2 and alpha to place 3, so
    // grey 100 with alpha 50 becomes 100, 100, 100, 50. With more channels, each goes to the
    // single place that the layout's order names.
    const size_t outStep = layout.channels == 3 ? 3 : 4;
    const bool isGrey = layout.channels == 2 && layout.order[channel] == 0;
    const int first = layout.channels == 2 && !isGrey ? 3 : layout.order[channel];
    for (int place = first; place < first + (isGrey ? 3 : 1); ++place) {
        uint8_t *out = span.row + span.x * outStep + place;
        for (size_t i = 0, count = span.width; i < count; ++i)
            out[i * outStep] = in[i * inStep];
    }
}

static void putChannels(const ZovLineLayout &layout, const Span &span)
{
    if (layout.channels == 2) {
        putChannel(layout, span, 0, span.line, 2);
        putChannel(layout, span, 1, span.line + 1, 2);
        return;
    }
    zovConvertPixels(span.line, layout.pixelType(), span.row + size_t(span.x) * layout.channels,
        layout.channels == 3 ? ZOV_RGB : ZOV_RGBA, span.width);
}

static void putPlanes(const ZovLineLayout &layout, const Span &span)
{
    // With separate planes a put carries one plane, the one named in the span. Otherwise the lines
    // of all planes follow each other, planeStride bytes apart.
    const int first = layout.separatePlanes ? span.plane : 0;
    const int end = layout.separatePlanes ? span.plane + 1 : layout.planes;
    const uint8_t *line = span.line;
    for (int plane = first; plane < end; ++plane, line += span.planeStride) {
        if (layout.kind == ZovLineLayout::BitPlanes)
            putBitPlane(layout, span, plane, line);
        else
            putChannel(layout, span, plane, line, 1);
    }
}

static void putSpan(const ZovLineLayout &layout, const Span &span)
{
    switch (layout.kind) {
    case ZovLineLayout::Packed:
        return putPacked(layout, span);
    case ZovLineLayout::Bytes:
        return putBytes(layout, span);
    case ZovLineLayout::Words:
        return putWords(layout, span);
    case ZovLineLayout::Channels:
        return putChannels(layout, span);
    case ZovLineLayout::BitPlanes:
    case ZovLineLayout::ChannelPlanes:
        return putPlanes(layout, span);
    case ZovLineLayout::Invalid:
        return;
    }
}

static uint8_t *rowOfLine(ZOV_LOAD_CONTEXT *ctx, int line)
{
    return zovRow(&ctx->bitmap, ctx->header.origin & ZOV_ORIGIN_BOTTOM ? ctx->bitmap.height - 1 - line : line);
}

static int planesPerPut(const ZovLineLayout &layout)
{
    return layout.separatePlanes ? 1 : layout.planes;
}

// The common end of both put calls, and the place where a piece is cut to the bitmap. The span is
// a copy, so its line pointer can move on without touching the caller's.
static int putLines(ZOV_LOAD_CONTEXT *ctx, Span span, size_t stride, int line, int count)
{
    ZovLoadState &state = *ctx->state;
    const ZOV_BITMAP &bitmap = ctx->bitmap;
    span.plane = std::max(span.plane, 0);
    // A piece that lies wholly outside is no error. Advancing by 0 counts nothing, but still tells
    // the reader when the load is to stop.
    if (!state.begun || line < 0 || span.x < 0 || span.x >= bitmap.width || span.width < 1
        || (state.layout.separatePlanes && span.plane >= state.layout.planes))
        return state.progress.advance(0);

    span.width = std::min(span.width, bitmap.width - span.x);
    count = std::clamp(bitmap.height - line, 0, std::max(count, 0));
    for (int i = 0; i < count; ++i, span.line += stride) {
        span.row = rowOfLine(ctx, line + i);
        putSpan(state.layout, span);
    }
    // Only the first tile of a row counts as progress.
    return span.x == 0 ? state.progress.advance(count) : state.progress.status();
}

int zovLoadPutLines(ZOV_LOAD_CONTEXT *ctx, int plane, int line, int count)
{
    ZovLoadState &state = *ctx->state;
    const ZOV_IMAGE_HEADER &header = ctx->header;
    if (!state.begun)
        return ZOV_BAD_ARGUMENT;
    if (line < 0 || line >= header.height)
        line = state.nextLine;
    // The line buffer has room for no more than maxLinesPerPut lines.
    count = std::clamp(count, 0, header.maxLinesPerPut);
    // After the last line the count starts again at 0, so a reader that passes -1 can go straight
    // on with the next plane.
    state.nextLine = count < header.height - line ? line + count : 0;
    const Span span = { state.lineBuffer.data(), size_t(header.bytesPerPlane), plane, nullptr, 0, header.width };
    return putLines(ctx, span, span.planeStride * planesPerPut(state.layout), line, count);
}

// The stride spans the lines of all planes in one put, so 300 bytes for three planes make a
// planeStride of 100. Unlike zovLoadPutLines, this leaves nextLine alone, which threads would
// otherwise share.
int zovLoadPutBlock(
    ZOV_LOAD_CONTEXT *ctx, const uint8_t *lines, size_t stride, int plane, int line, int count, int x, int width)
{
    const Span span = { lines, stride / planesPerPut(ctx->state->layout), plane, nullptr, x, width };
    return putLines(ctx, span, stride, line, count);
}

int zovLoadProgress(ZOV_LOAD_CONTEXT *ctx, int count)
{
    return ctx->state->progress.advance(count);
}

uint8_t *zovLoadDirectRow(ZOV_LOAD_CONTEXT *ctx, int line)
{
    const ZovLineLayout &layout = ctx->state->layout;
    if (!ctx->state->begun || line < 0 || line >= ctx->bitmap.height)
        return nullptr;
    // Only kinds whose bytes stand in the row just as in the line qualify. Two channels do not,
    // since they widen to four.
    const bool direct = (layout.kind == ZovLineLayout::Packed && layout.bits == 1)
        || (layout.kind == ZovLineLayout::Bytes && layout.bits == 8)
        || (layout.kind == ZovLineLayout::Channels && layout.channels > 2 && layout.hasNaturalOrder());
    return direct ? rowOfLine(ctx, line) : nullptr;
}

// Fewer and larger reads, straight into rows that lie in the file as they do in memory.
static int readRowsInPlace(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const ZOV_BITMAP &bitmap = ctx->bitmap;
    // About 1 MB at a time, but 1 to 16 rows: lines of 30000 bytes go 16 at once, of 200000 bytes
    // 5, and of more than 1 MB singly.
    const int rowsPerRead = std::clamp((1 << 20) / bitmap.bytesPerLine, 1, 16);
    for (int y = 0; y < bitmap.height; y += rowsPerRead) {
        const size_t count = std::min(rowsPerRead, bitmap.height - y);
        if (zovRead(zovRow(&bitmap, y), bitmap.bytesPerLine, count, stream) != count)
            return ZOV_READ_ERROR;
        if (int status = zovLoadProgress(ctx, int(count)))
            return status;
    }
    return ZOV_OK;
}

int zovReadRawLines(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const ZOV_IMAGE_HEADER *)
{
    const ZOV_IMAGE_HEADER &header = ctx->header;
    const ZovLineLayout &layout = ctx->state->layout;
    if (!ctx->state->begun)
        return ZOV_BAD_ARGUMENT;
    if (zovLoadDirectRow(ctx, 0) == ctx->bitmap.data && header.bytesPerPlane == ctx->bitmap.bytesPerLine)
        return readRowsInPlace(stream, ctx);

    const size_t lineSize = size_t(header.bytesPerPlane) * planesPerPut(layout);
    // Separate planes take one pass over the image for each plane. Otherwise the step equals the
    // number of planes, so there is a single pass whose lines hold all of them.
    for (int plane = 0; plane < layout.planes; plane += planesPerPut(layout)) {
        for (int line = 0; line < header.height; ++line) {
            if (zovRead(ctx->lineBuffer, lineSize, 1, stream) != 1)
                return ZOV_READ_ERROR;
            if (int status = zovLoadPutLines(ctx, plane, line, 1))
                return status;
        }
    }
    return ZOV_OK;
}
