// The beginning and the end of a reader's pixels.
#include "libzov/core/guarded.h"
#include "libzov/core/loadsave/loadstate.h"
#include "libzov/core/zov.h"

#include <cstring>

constexpr size_t lineBufferSpare = 1024;
constexpr uint64_t maxLineBuffer = uint64_t(4) << 30;

void zovInitImageHeader(ZOV_IMAGE_HEADER *header)
{
    *header = {};
    header->planes = 1;
    header->bitCount = 1;
    header->maxLinesPerPut = 1;
    header->transparentIndex = -1;
    header->fileBitsPerSample = 8;
    header->fileSamples = 1;
}

void zovSetDescription(ZOV_IMAGE_HEADER *header, const char *description)
{
    if (description)
        std::snprintf(header->description, sizeof header->description, "%s", description);
}

int zovLoadRefuse(ZOV_LOAD_CONTEXT *ctx, const char *message)
{
    std::snprintf(ctx->message, sizeof ctx->message, "%s", message);
    return ZOV_BAD_DATA;
}

bool zovGetReducedSize(const ZOV_LOAD_CONTEXT *ctx, int width, int height, int *reducedWidth, int *reducedHeight)
{
    *reducedWidth = width;
    *reducedHeight = height;
    const int64_t boxWidth = ctx->requestedWidth > 0 ? ctx->requestedWidth : width;
    const int64_t boxHeight = ctx->requestedHeight > 0 ? ctx->requestedHeight : height;
    if (width < 1 || height < 1 || (width <= boxWidth && height <= boxHeight))
        return false;
    if (width * boxHeight > height * boxWidth) {
        *reducedWidth = int(boxWidth);
        *reducedHeight = int(std::max<int64_t>((height * boxWidth + width / 2) / width, 1));
    } else {
        *reducedWidth = int(std::max<int64_t>((width * boxHeight + height / 2) / height, 1));
        *reducedHeight = int(boxHeight);
    }
    return true;
}

static void describeFile(const ZOV_IMAGE_HEADER &header, const ZovLineLayout &layout, ZOV_FILEINFO *info)
{
    info->origin = header.origin;
    info->planes = header.planes;
    info->bitCount = int16_t(layout.bits);
    info->colorModel = header.colorModel;
    info->compression = header.compression;
    info->xDpi = int16_t(header.xDpi);
    info->yDpi = int16_t(header.yDpi);
    info->width = header.width;
    info->height = header.height;
    info->components = layout.channels;
    info->bitsPerComponent = layout.depth / layout.channels;
    info->bytesPerLine = int32_t(std::min<int64_t>(int64_t(header.bytesPerPlane) * header.planes, INT32_MAX));
    if (header.fileWidth > 0) {
        info->width = header.fileWidth;
        info->height = header.fileHeight;
        info->components = header.fileSamples;
        info->bitsPerComponent = header.fileBitsPerSample;
        info->bitCount = int16_t(header.fileSamples * header.fileBitsPerSample / header.planes);
        if (header.fileBytesPerLine > 0)
            info->bytesPerLine = header.fileBytesPerLine;
    }
    const auto lossy = { ZOV_COMPRESSION_JPEG, ZOV_COMPRESSION_BC1, ZOV_COMPRESSION_BC3 };
    if (std::find(lossy.begin(), lossy.end(), header.compression) != lossy.end())
        info->holds |= ZOV_CODED_WITH_LOSS;
    std::memcpy(info->formatName, header.description, sizeof info->formatName - 1);
    std::memcpy(info->compressionText, header.compressionText, sizeof info->compressionText - 1);
}

static int bitmapTypeOf(const ZovLineLayout &layout, uint32_t flags)
{
    if (layout.channels == 1)
        return layout.depth == 1 ? ZOV_BINARY : ZOV_GREY;
    if (layout.channels == 4 && (flags & (ZOV_LINE_CMYK | ZOV_LINE_CMYK_INVERTED)))
        return ZOV_CMYK;
    return layout.channels == 3 ? ZOV_RGB : ZOV_RGBA;
}

static int allocatePixels(ZOV_LOAD_CONTEXT *ctx)
{
    const ZOV_IMAGE_HEADER &header = ctx->header;
    ZovLoadState &state = *ctx->state;
    ZOV_BITMAP &bitmap = ctx->bitmap;
    if (!zovAllocateBitmap(
            &bitmap, bitmapTypeOf(state.layout, header.flags), ctx->params.linePadding, header.width, header.height))
        return ZOV_NO_MEMORY;
    bitmap.xDpi = header.xDpi;
    bitmap.yDpi = header.yDpi;
    if (state.layout.channels == 1) {
        bitmap.colorsUsed = int16_t(1 << state.layout.depth);
        if (header.transparentIndex >= 0 && header.transparentIndex < bitmap.colorsUsed)
            bitmap.transparentIndex = header.transparentIndex;
    }

    const uint64_t declared = std::max<uint64_t>(header.bytesPerPlane, state.layout.bytesPerPlane(header.width));
    const uint64_t line = std::max(declared * header.planes, uint64_t(header.width) * bitmap.bytesPerPixel);
    if (line > maxLineBuffer / header.maxLinesPerPut)
        return ZOV_NO_MEMORY;
    return zovGuarded([&] {
        state.lineBuffer.assign(line * header.maxLinesPerPut + lineBufferSpare, 0);
        return ZOV_OK;
    });
}

int zovLoadBegin(ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header)
{
    ZovLoadState &state = *ctx->state;
    zovFreeBitmap(&ctx->bitmap);
    ctx->bitmap = {};
    ctx->lineBuffer = header->lineBuffer = nullptr;
    state.begun = false;
    state.nextLine = 0;
    state.palette.reset();
    state.inverted = false;
    state.layout = ZovLineLayout(header->flags, header->planes, header->bitCount, header->components);
    if (state.layout.kind == ZovLineLayout::Invalid || header->width < 1 || header->width > ZOV_MAX_SIDE
        || header->height < 1 || header->height > ZOV_MAX_SIDE || header->bytesPerPlane < 0)
        return ZOV_NOT_THIS_FORMAT;

    header->maxLinesPerPut = std::max(header->maxLinesPerPut, 1);
    if (!header->bytesPerPlane)
        header->bytesPerPlane = int32_t(state.layout.bytesPerPlane(header->width));
    if (std::min(header->xDpi, header->yDpi) <= 2 || std::max(header->xDpi, header->yDpi) > 10000)
        header->xDpi = header->yDpi = 0;
    ctx->header = *header;
    describeFile(*header, state.layout, &ctx->info);
    if (ctx->infoOnly)
        return ZOV_INFO_ONLY;

    if (int status = allocatePixels(ctx))
        return status;
    ctx->lineBuffer = ctx->header.lineBuffer = header->lineBuffer = state.lineBuffer.data();
    state.progress.start(header->height * (state.layout.separatePlanes ? header->planes : 1));
    state.begun = true;
    return ZOV_OK;
}

static void readWordPalette(unsigned flags, const uint8_t *words, int count, ZOV_COLORMAP *map)
{
    const auto level = [flags](int nibble) {
        if (flags & ZOV_PALETTE_ATARI_ST)
            return ((nibble & 7) * 255 + 3) / 7;
        return (flags & ZOV_PALETTE_ATARI_STE ? (nibble & 7) << 1 | nibble >> 3 : nibble) * 17;
    };
    for (int i = 0; i < count; ++i) {
        map->red[i] = level(words[2 * i] & 15);
        map->green[i] = level(words[2 * i + 1] >> 4);
        map->blue[i] = level(words[2 * i + 1] & 15);
    }
}

static void readComponentPalette(unsigned flags, int bits, const uint8_t *palette, int count, ZOV_COLORMAP *map)
{
    const auto component = [=](int index) -> uint8_t {
        if (bits > 8) {
            uint16_t word;
            std::memcpy(&word, palette + 2 * index, sizeof word);
            return word >> 8;
        }
        const int most = (1 << bits) - 1;
        return bits > 0 ? std::min((palette[index] * 255 + most / 2) / most, 255) : palette[index];
    };
    const ZovPaletteLayout layout(flags, count);
    uint8_t *const planes[] = { map->red, map->green, map->blue, map->alpha };
    for (int i = 0; i < count; ++i) {
        for (int channel = 0; channel < layout.channels; ++channel)
            planes[channel][i] = component(layout.indexOf(i, channel));
    }
    map->hasAlpha = layout.channels == 4;
}

void zovLoadEnd(ZOV_LOAD_CONTEXT *ctx, unsigned paletteFlags, int paletteBits, const void *palette)
{
    ZovLoadState &state = *ctx->state;
    if (!state.begun || state.layout.channels != 1)
        return;
    state.inverted = !palette && (paletteFlags & ZOV_PALETTE_INVERTED);
    if (!palette)
        return;
    ZOV_COLORMAP &map = state.palette.emplace();
    std::memset(map.alpha, 255, sizeof map.alpha);
    const auto *bytes = static_cast<const uint8_t *>(palette);
    const int count = 1 << state.layout.depth;
    if (paletteFlags & (ZOV_PALETTE_ATARI_ST | ZOV_PALETTE_ATARI_STE | ZOV_PALETTE_0RGB))
        readWordPalette(paletteFlags, bytes, count, &map);
    else
        readComponentPalette(paletteFlags, paletteBits, bytes, count, &map);
    const bool hasVisible = std::any_of(map.alpha, map.alpha + count, [](uint8_t alpha) { return alpha; });
    if ((ctx->header.flags & ZOV_LINE_ALPHA_MAY_BE_UNUSED) && !hasVisible) {
        std::memset(map.alpha, 255, sizeof map.alpha);
        map.hasAlpha = 0;
    }
}
