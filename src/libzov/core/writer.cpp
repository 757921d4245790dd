// From the bitmap into the lines that a writer asks for.
#include "libzov/core/guarded.h"
#include "libzov/core/loadsave/savestate.h"

#include <cstring>

constexpr size_t lineBufferSpare = 1024;
constexpr int paletteEntries = 256;

void zovInitSaveHeader(ZOV_SAVE_HEADER *header)
{
    *header = {};
    header->planes = 1;
    header->bitCount = 1;
    header->linesPerGet = 1;
}

static bool wantsInks(const ZovSaveState &state)
{
    return state.layout.channels == 4 && (state.header.flags & (ZOV_LINE_CMYK | ZOV_LINE_CMYK_INVERTED));
}

static std::array<uint8_t, 256> valuesFor(const ZOV_SAVE_CONTEXT &ctx, const ZOV_SAVE_HEADER &header, int depth)
{
    const int top = (1 << std::min(depth, 8)) - 1;
    const bool inverted = (header.flags & ZOV_LINE_WHITE_IS_ZERO) && ctx.sourceType != ZOV_COLORS;
    const bool wantsPalette = header.paletteFlags || header.paletteBits;
    const bool keepsIndices = ctx.sourceType == ZOV_COLORS || (ctx.sourceType == ZOV_GREY && wantsPalette && !inverted)
        || (ctx.sourceType == ZOV_BINARY && (header.flags & ZOV_LINE_BYTE_PER_PIXEL));
    const int sourceTop = ctx.sourceType == ZOV_TRUE_COLOR ? 255 : std::max(ctx.colorsUsed - 1, 1);

    std::array<uint8_t, 256> values;
    for (int i = 0; i < 256; ++i) {
        const int level = std::min(i, sourceTop);
        if (keepsIndices)
            values[i] = (inverted ? sourceTop - level : i) & top;
        else
            values[i] = inverted ? top - level * top / sourceTop : level * top / sourceTop;
    }
    return values;
}

static void fillWordPalette(uint32_t flags, const ZOV_COLORMAP &map, int count, uint8_t *words)
{
    const auto nibble = [flags](int level) {
        if (flags & ZOV_PALETTE_ATARI_ST)
            return (level * 7 + 127) / 255;
        const int value = (level + 8) / 17;
        return flags & ZOV_PALETTE_ATARI_STE ? value >> 1 | (value & 1) << 3 : value;
    };
    for (int i = 0; i < count; ++i) {
        words[2 * i] = nibble(map.red[i]);
        words[2 * i + 1] = nibble(map.green[i]) << 4 | nibble(map.blue[i]);
    }
}

static std::vector<uint8_t> paletteFor(const ZOV_SAVE_CONTEXT &ctx, const ZOV_SAVE_HEADER &header, int depth)
{
    const ZOV_COLORMAP map = zovShownColors(ctx.state->bitmap);
    const int entries = 1 << std::min(depth, 8);
    const int count = header.paletteFlags & ZOV_PALETTE_PLANAR ? std::min(ctx.colorsUsed, entries) : ctx.colorsUsed;
    std::vector<uint8_t> palette(paletteEntries * 4 * sizeof(uint16_t));
    if (header.paletteFlags & (ZOV_PALETTE_ATARI_ST | ZOV_PALETTE_ATARI_STE | ZOV_PALETTE_0RGB)) {
        fillWordPalette(header.paletteFlags, map, count, palette.data());
        return palette;
    }
    const ZovPaletteLayout layout(header.paletteFlags, entries);
    const uint8_t *const planes[] = { map.red, map.green, map.blue, map.alpha };
    const int bits = header.paletteBits > 0 ? header.paletteBits : 8;
    for (int i = 0; i < count; ++i) {
        for (int channel = 0; channel < layout.channels; ++channel) {
            const int index = layout.indexOf(i, channel);
            if (bits > 8)
                palette[2 * index] = palette[2 * index + 1] = planes[channel][i];
            else
                palette[index] = planes[channel][i] >> (8 - bits);
        }
    }
    return palette;
}

static bool rowsNeedNoConverting(const ZovSaveState &state)
{
    const ZovLineLayout &layout = state.layout;
    const int type = state.bitmap.type;
    if (layout.kind == ZovLineLayout::Channels && wantsInks(state))
        return type == ZOV_CMYK && layout.hasNaturalOrder() && (state.header.flags & ZOV_LINE_CMYK);
    if (layout.kind == ZovLineLayout::Channels)
        return layout.channels > 2 && type == layout.pixelType();
    if (layout.kind != ZovLineLayout::Bytes || !(type & (ZOV_GREY | ZOV_COLORS)))
        return false;
    for (int i = 0; i < 256; ++i) {
        if (state.values[i] != i)
            return false;
    }
    return true;
}

static size_t lineSize(const ZovSaveState &state)
{
    return size_t(state.header.bytesPerPlane) * state.header.planes;
}

int zovSaveBegin(ZOV_SAVE_CONTEXT *ctx, ZOV_SAVE_HEADER *header)
{
    ZovSaveState &state = *ctx->state;
    state.layout = ZovLineLayout(header->flags, header->planes, header->bitCount, header->components);
    if (state.layout.kind == ZovLineLayout::Invalid)
        return ZOV_TYPE_NOT_WRITABLE;
    const size_t least = state.layout.bytesPerPlane(ctx->width);
    if (least > INT32_MAX)
        return ZOV_NO_MEMORY;
    header->bytesPerPlane = std::max(header->bytesPerPlane, int32_t(least));
    header->linesPerGet = std::clamp(header->linesPerGet, 1, ctx->height);
    state.header = *header;
    state.values = valuesFor(*ctx, *header, state.layout.depth);
    state.direct = rowsNeedNoConverting(state);
    state.nextLine = 0;
    state.progress.start(ctx->height);
    return zovGuarded([&] {
        state.lineBuffer.assign(lineSize(state) * header->linesPerGet + lineBufferSpare, 0);
        if (ctx->sourceType != ZOV_TRUE_COLOR)
            state.palette = paletteFor(*ctx, *header, state.layout.depth);
        header->lineBuffer = state.lineBuffer.data();
        header->palette = state.palette.empty() ? nullptr : state.palette.data();
        return ZOV_OK;
    });
}

static int storedRowOf(const ZovSaveState &state, int line)
{
    line = std::clamp(line, 0, state.bitmap.height - 1);
    return (state.header.origin ^ state.bitmap.origin) & ZOV_ORIGIN_BOTTOM ? state.bitmap.height - 1 - line : line;
}

static void readValues(const ZovSaveState &state, int y, uint8_t *out)
{
    const ZOV_BITMAP &bitmap = state.bitmap;
    const uint8_t *in = zovRow(&bitmap, y);
    if (bitmap.type & ZOV_TRUE_COLOR) {
        state.rows.read(y, ZOV_GREY, out);
        in = out;
    }
    for (int x = 0; x < bitmap.width; ++x)
        out[x] = state.values[bitmap.type == ZOV_BINARY ? zovGetPixelBit(in, x) : in[x]];
}

static void readInks(const ZovSaveState &state, int y, uint8_t *out)
{
    const ZOV_BITMAP &bitmap = state.bitmap;
    const size_t size = size_t(bitmap.width) * 4;
    const bool fromInks = bitmap.type == ZOV_CMYK;
    if (fromInks) {
        std::memcpy(out, zovRow(&bitmap, y), size);
    } else {
        // Red, green and blue are inverted inks, and 255 beside them is no black.
        state.rows.read(y, ZOV_RGBA, out);
        for (size_t i = 3; i < size; i += 4)
            out[i] = 255;
    }
    if (fromInks != bool(state.header.flags & ZOV_LINE_CMYK))
        std::transform(out, out + size, out, [](uint8_t v) { return 255 - v; });
}

// One byte for each channel, in natural order. `out` has room for four bytes a pixel.
static void readChannels(const ZovSaveState &state, int y, uint8_t *out)
{
    const int channels = state.layout.channels;
    if (channels == 1)
        return readValues(state, y, out);
    if (wantsInks(state))
        return readInks(state, y, out);
    state.rows.read(y, channels == 3 ? ZOV_RGB : ZOV_RGBA, out);
    for (size_t x = 0; channels == 2 && x < size_t(state.bitmap.width); ++x) {
        const uint8_t *pixel = out + 4 * x;
        out[2 * x] = zovLuminance(pixel[0], pixel[1], pixel[2]);
        out[2 * x + 1] = pixel[3];
    }
}

// Into a zeroed line.
static void packValue(uint8_t *line, size_t index, int bits, int value)
{
    const size_t bit = index * bits;
    const int end = bit % 8 + bits;
    const int pair = (value & ((1 << bits) - 1)) << (16 - end);
    line[bit / 8] |= pair >> 8;
    if (end > 8)
        line[bit / 8 + 1] |= uint8_t(pair);
}

static void packBitPlanes(
    const ZovLineLayout &layout, const uint8_t *pixels, size_t width, uint8_t *line, size_t planeSize)
{
    for (int plane = 0; plane < layout.planes; ++plane) {
        const int shift = layout.shiftOfPlane(plane);
        for (size_t x = 0; x < width; ++x) {
            const int value = pixels[x * layout.channels + shift / 8] >> shift % 8;
            if (layout.atariWords)
                packValue(line + (x / 16 * layout.planes + plane) * 2, x % 16, 1, value);
            else
                packValue(line + plane * planeSize, x, layout.bits, value);
        }
    }
}

static void packWords(const ZovLineLayout &layout, const uint8_t *pixels, size_t width, uint8_t *line)
{
    for (size_t x = 0; x < width; ++x) {
        uint16_t word = 0;
        for (const ZovBitField &field : layout.fields)
            word |= (*pixels++ * (field.max + 1) >> 8) << field.shift;
        std::memcpy(line + 2 * x, &word, sizeof word);
    }
}

static void spreadChannels(
    const ZovLineLayout &layout, const uint8_t *pixels, size_t width, uint8_t *line, size_t planeSize)
{
    const bool planar = layout.kind == ZovLineLayout::ChannelPlanes;
    const size_t inStep = layout.channels, outStep = planar ? 1 : inStep;
    for (int channel = 0; channel < layout.channels; ++channel) {
        const uint8_t *in = pixels + layout.order[channel];
        uint8_t *out = line + channel * (planar ? planeSize : 1);
        for (size_t x = 0; x < width; ++x)
            out[x * outStep] = in[x * inStep];
    }
}

static void copyBinaryRow(const ZovSaveState &state, int y, uint8_t *line)
{
    const int width = state.bitmap.width;
    const int size = (width + 7) / 8;
    const uint8_t *row = zovRow(&state.bitmap, y);
    const uint8_t flip = state.values[0] ? 255 : 0;
    std::transform(row, row + size, line, [flip](uint8_t byte) { return byte ^ flip; });
    line[size - 1] &= uint8_t(0xFF << (8 * size - width));
}

void zovSaveCopyLine(const ZOV_SAVE_CONTEXT *ctx, int line, uint8_t *target)
{
    const ZovSaveState &state = *ctx->state;
    const ZovLineLayout &layout = state.layout;
    const int y = storedRowOf(state, line);
    const size_t width = ctx->width, planeSize = state.header.bytesPerPlane;
    std::memset(target, 0, lineSize(state));
    if (layout.kind == ZovLineLayout::Bytes)
        return readValues(state, y, target);
    if (layout.kind == ZovLineLayout::Channels && layout.channels > 2 && !wantsInks(state))
        return state.rows.read(y, layout.pixelType(), target);
    if (layout.depth == 1 && state.bitmap.type == ZOV_BINARY)
        return copyBinaryRow(state, y, target);

    std::vector<uint8_t> pixels(width * 4);
    readChannels(state, y, pixels.data());
    if (layout.kind == ZovLineLayout::Packed || layout.kind == ZovLineLayout::BitPlanes)
        packBitPlanes(layout, pixels.data(), width, target, planeSize);
    else if (layout.kind == ZovLineLayout::Words)
        packWords(layout, pixels.data(), width, target);
    else
        spreadChannels(layout, pixels.data(), width, target, planeSize);
}

const uint8_t *zovSaveDirectRow(const ZOV_SAVE_CONTEXT *ctx, int line)
{
    const ZovSaveState &state = *ctx->state;
    return state.direct ? zovRow(&state.bitmap, storedRowOf(state, line)) : nullptr;
}

int zovSaveGetLines(ZOV_SAVE_CONTEXT *ctx, int line, int count)
{
    ZovSaveState &state = *ctx->state;
    if (state.lineBuffer.empty())
        return ZOV_BAD_ARGUMENT;
    if (line < 0 || line >= ctx->height)
        line = state.nextLine;
    count = std::clamp(count, 0, std::min(state.header.linesPerGet, ctx->height - line));
    state.nextLine = (line + count) % ctx->height;
    // Writers call this from inside their codecs, which no exception may pass.
    const int status = zovGuarded([&] {
        for (int i = 0; i < count; ++i)
            zovSaveCopyLine(ctx, line + i, state.lineBuffer.data() + i * lineSize(state));
        return ZOV_OK;
    });
    if (status)
        state.failure = status;
    return status ? status : zovSaveProgress(ctx, count);
}

int zovSaveProgress(ZOV_SAVE_CONTEXT *ctx, int count)
{
    const int status = ctx->state->progress.advance(count);
    if (status)
        ctx->aborted = true;
    return status;
}

void zovSaveEnd(ZOV_SAVE_CONTEXT *ctx)
{
    ctx->state->lineBuffer = std::vector<uint8_t>();
    ctx->state->palette = std::vector<uint8_t>();
}
