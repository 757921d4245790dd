// What happens to the pixels after the reader: palette, colour space, transparency, size, profile.
#include "libzov/core/bytereader.h"
#include "libzov/core/loadsave/loadstate.h"
#include "libzov/core/parallel.h"
#include "libzov/core/pixels/colorspaces.h"
#include "libzov/core/pixels/icc.h"
#include "libzov/core/pixels/pixelrows.h"
#include "libzov/core/zov.h"

#include <cstring>

// Rows may be handled on several threads at once, so `change` must write to nothing but its own
// row.
static void forEachRow(const ZOV_BITMAP &bitmap, const std::function<void(uint8_t *row)> &change)
{
    zovParallelRows(bitmap.height, bitmap.width, [&](int first, int end) {
        for (int y = first; y < end; ++y)
            change(zovRow(&bitmap, y));
    });
}

static void invert(ZOV_BITMAP *bitmap)
{
    // Greys are mirrored within their own range: with 16 of them the mask is 15, and 3 becomes 12.
    // That takes a count that is a power of two.
    const uint8_t mask = bitmap->type == ZOV_GREY ? bitmap->colorsUsed - 1 : 255;
    // A binary row is flipped eight pixels at a time, including the unused bits of its last byte.
    const size_t size = bitmap->type == ZOV_BINARY ? (bitmap->width + 7) / 8 : bitmap->width * bitmap->bytesPerPixel;
    forEachRow(
        *bitmap, [=](uint8_t *row) { std::transform(row, row + size, row, [mask](uint8_t v) { return v ^ mask; }); });
    // The index has to follow the pixels, or another colour would become transparent.
    if (bitmap->transparentIndex >= 0)
        bitmap->transparentIndex ^= bitmap->colorsUsed - 1;
}

// The values of a binary or grey bitmap become indices into the map.
static int attachColorMap(ZOV_BITMAP *bitmap, const ZOV_COLORMAP &map)
{
    // Packed bits can't serve as indices, so each pixel gets a byte of its own first.
    if (bitmap->type == ZOV_BINARY) {
        ZOV_BITMAP model = *bitmap, indices;
        model.type = ZOV_COLORS;
        if (int status = zovAllocateBitmapLike(&indices, &model, model.width, model.height))
            return status;
        for (int y = 0; y < model.height; ++y) {
            for (int x = 0; x < model.width; ++x)
                zovRow(&indices, y)[x] = zovGetPixelBit(zovRow(bitmap, y), x);
        }
        zovDeliverBitmap(&indices, bitmap, nullptr);
    }
    if (!bitmap->colorMap && !(bitmap->colorMap = zovAllocateColorMap(ZOV_COLORS)))
        return ZOV_NO_MEMORY;
    bitmap->type = ZOV_COLORS;
    *bitmap->colorMap = map;
    return ZOV_OK;
}

// A binary bitmap whose palette is plain black and white stays binary, flipped if 0 is white. Any
// other palette is attached as a map.
static int applyPalette(ZOV_BITMAP *bitmap, const ZovLoadState &state)
{
    bool inverted = state.inverted;
    if (state.palette) {
        const ZOV_COLORMAP &map = *state.palette;
        const auto shows = [&](int index, int level) {
            return map.red[index] == level && map.green[index] == level && map.blue[index] == level
                && map.alpha[index] == 255;
        };
        // A palette overrules the header's word on inversion. An entry counts as black or white
        // only when opaque, so a transparent one keeps its map.
        inverted = shows(0, 255) && shows(1, 0);
        if (bitmap->type != ZOV_BINARY || !(inverted || (shows(0, 0) && shows(1, 255))))
            return attachColorMap(bitmap, map);
    }
    if (inverted)
        invert(bitmap);
    return ZOV_OK;
}

static bool hasAnyAlpha(const ZOV_BITMAP &bitmap)
{
    for (int y = 0; y < bitmap.height; ++y) {
        const uint8_t *row = zovRow(&bitmap, y);
        for (int x = 0; x < bitmap.width; ++x) {
            if (row[4 * x + 3])
                return true;
        }
    }
    return false;
}

// The caller's profile counts only with a cmykChoice above 1. If profiles are off or the
// conversion fails, the plain conversion does the work, so a bad profile never costs the picture.
static int convertCmyk(ZOV_BITMAP *bitmap, const ZOV_LOAD_PARAMS &params)
{
    const char *assumed = params.cmykChoice > 1 ? params.cmykProfile : nullptr;
    if (params.iccFlags && zovConvertCmykByProfile(bitmap, assumed, params.blackPoint, params.iccIntent) == ZOV_OK)
        return ZOV_OK;
    return zovChangeColorDepth(bitmap, nullptr, ZOV_TO_RGB);
}

static int convertColorSpace(ZOV_LOAD_CONTEXT *ctx)
{
    ZOV_BITMAP &bitmap = ctx->bitmap;
    const ZOV_IMAGE_HEADER &header = ctx->header;
    // With both flags set, the values count as not inverted.
    const bool inksInverted = (header.flags & ZOV_LINE_CMYK_INVERTED) && !(header.flags & ZOV_LINE_CMYK);
    if (bitmap.type == ZOV_CMYK) {
        // Brings the values to 0 for no ink before either conversion sees them.
        if (inksInverted)
            invert(&bitmap);
        return convertCmyk(&bitmap, ctx->params);
    }
    // Goes by the channels of the lines, so greys, with or without alpha, and palettes are left
    // alone.
    if (ctx->state->layout.channels < 3)
        return ZOV_OK;

    if (header.flags & ZOV_LINE_LAB) {
        forEachRow(bitmap, [&](uint8_t *row) { zovLabToRgb(row, bitmap.width, bitmap.bytesPerPixel); });
        // The pixels are no longer Lab, so a profile from the file wouldn't describe them.
        zovRemoveMetadataBlocks(&bitmap.metadata, ZOV_BLOCK_ICC);
    } else if (header.linesAreYCbCr) {
        forEachRow(bitmap, [&](uint8_t *row) { zovYCbCrToRgb(row, bitmap.width, bitmap.bytesPerPixel); });
    } else if (bitmap.type == ZOV_RGB && (header.flags & ZOV_LINE_CMYK)) {
        // Three inks with 0 for none are the complement of RGB: no ink, 0, becomes 255.
        invert(&bitmap);
    }
    return ZOV_OK;
}

// A single alpha above 0 shows that the channel is in use, and then nothing changes.
static void repairUnusedAlpha(const ZOV_BITMAP &bitmap)
{
    if (bitmap.type != ZOV_RGBA || hasAnyAlpha(bitmap))
        return;
    forEachRow(bitmap, [&](uint8_t *row) {
        for (int x = 0; x < bitmap.width; ++x)
            row[4 * x + 3] = 255;
    });
}

// Adding 127 rounds to the nearest. Colour 200 with alpha 128 on 255 gives (25600 + 32385 + 127) /
// 255 = 227. The sum is at most 65152, which fits 16 bits.
static uint8_t compose(uint8_t color, uint8_t alpha, uint8_t background)
{
    return uint16_t(color * alpha + background * (255 - alpha) + 127) / 255;
}

// The rows must not overlap, as __restrict promises; hence composeAlpha writes to a new bitmap.
ZOV_VECTORIZED static void composeRow(
    const uint8_t *__restrict in, uint8_t *__restrict out, int count, uint8_t background)
{
    for (int x = 0; x < count; ++x, in += 4, out += 3) {
        for (int channel = 0; channel < 3; ++channel)
            out[channel] = compose(in[channel], in[3], background);
    }
}

static int composeAlpha(ZOV_BITMAP *bitmap, uint8_t background)
{
    ZOV_BITMAP model = *bitmap;
    model.type = ZOV_RGB;
    ZovScopedBitmap opaque;
    // Until the new bitmap is delivered the old one is untouched, so a failure here loses nothing.
    if (int status = zovAllocateBitmapLike(&opaque, &model, model.width, model.height))
        return status;
    zovParallelRows(model.height, model.width, [&](int first, int end) {
        for (int y = first; y < end; ++y)
            composeRow(zovRow(bitmap, y), zovRow(&opaque, y), model.width, background);
    });
    zovDeliverBitmap(&opaque, bitmap, nullptr);
    return ZOV_OK;
}

// Composes the 256 colours instead of the pixels. A grey or binary bitmap with a transparent index
// ends up as ZOV_COLORS, since the result needs a map.
static int composePalette(ZOV_BITMAP *bitmap, uint8_t background)
{
    ZOV_COLORMAP map = zovShownColors(*bitmap);
    for (uint8_t *plane : { map.red, map.green, map.blue }) {
        for (int i = 0; i < 256; ++i)
            plane[i] = compose(plane[i], map.alpha[i], background);
    }
    std::memset(map.alpha, 255, sizeof map.alpha);
    map.hasAlpha = 0;
    bitmap->transparentIndex = -1;
    return attachColorMap(bitmap, map);
}

static bool hasPaletteAlpha(const ZOV_BITMAP &bitmap)
{
    return bitmap.colorMap && bitmap.colorMap->hasAlpha;
}

static int composeTransparency(ZOV_BITMAP *bitmap, const ZOV_LOAD_PARAMS &params)
{
    // ZOV_LOAD_NO_ALPHA removes both kinds of transparency; otherwise each has its own switch.
    const bool alphaGoes = (params.flags & ZOV_LOAD_NO_ALPHA) || params.composeAlpha;
    const bool indexGoes = (params.flags & ZOV_LOAD_NO_ALPHA) || params.composeTransparency;
    if (bitmap->type == ZOV_RGBA && alphaGoes)
        return composeAlpha(bitmap, params.backgroundLevel);
    if ((hasPaletteAlpha(*bitmap) && alphaGoes) || (bitmap->transparentIndex >= 0 && indexGoes))
        return composePalette(bitmap, params.backgroundLevel);
    return ZOV_OK;
}

static int reduce(ZOV_LOAD_CONTEXT *ctx)
{
    ZOV_BITMAP &bitmap = ctx->bitmap;
    int width, height;
    if (!zovGetReducedSize(ctx, bitmap.width, bitmap.height, &width, &height))
        return ZOV_OK;
    if (ctx->params.scaleMethod & ZOV_SCALE_QUICK) {
        // Fewer pixels than the file's picture means that the reader has reduced already, which is
        // near enough for the quick way. Both products need 64 bits.
        const bool readerReduced = int64_t(bitmap.width) * bitmap.height < int64_t(ctx->info.width) * ctx->info.height;
        return readerReduced ? ZOV_OK : zovResize(&bitmap, nullptr, width, height, ZOV_RESIZE_NEAREST);
    }

    // A reader that decoded smaller has rounded its sides up, which must not show in the result.
    int exactWidth, exactHeight;
    zovGetReducedSize(ctx, ctx->info.width, ctx->info.height, &exactWidth, &exactHeight);
    // If the size reckoned from the file's own sides differs by no more than one pixel, it is
    // preferred, but never beyond what the bitmap has, so nothing is enlarged.
    if (std::abs(exactWidth - width) <= 1 && std::abs(exactHeight - height) <= 1) {
        width = std::min(exactWidth, bitmap.width);
        height = std::min(exactHeight, bitmap.height);
    }
    return zovResizeWithCallback(
        &bitmap, nullptr, width, height,
        [](int, int, void *context) { return zovLoadProgress(static_cast<ZOV_LOAD_CONTEXT *>(context), 0); }, ctx);
}

// Bytes 16 to 19 of an ICC profile name the colour space of its data. Without a profile there is
// nothing to match.
static bool hasGreyProfile(const ZOV_BITMAP &bitmap)
{
    const ZOV_METADATA_BLOCK *profile = zovFindIccBlock(bitmap.metadata);
    ByteReader in(profile ? profile->data : nullptr, profile ? profile->size : 0);
    return in.seek(16) && in.match("GRAY");
}

// A profile that cannot be used leaves the pixels as they are.
static void convertProfile(ZOV_BITMAP *bitmap, const ZOV_LOAD_PARAMS &params)
{
    // Pixels without a profile of their own are converted only if rgbChoice is set; above 1, the
    // caller's profile is passed as the source.
    if ((params.iccFlags & ZOV_ICC_CONVERT) && (params.rgbChoice || zovFindIccBlock(bitmap->metadata)))
        zovConvertIcc(bitmap, params.rgbChoice > 1 ? params.rgbProfile : nullptr, params.outputProfile, 0,
            params.blackPoint, params.iccIntent);
}

// The order matters: later steps rely on pixels that the earlier ones have put right. After a
// failure the bitmap may be half finished, and handOver doesn't deliver it.
int zovFinishPixels(ZOV_LOAD_CONTEXT *ctx)
{
    ZOV_BITMAP &bitmap = ctx->bitmap;
    if (ctx->header.origin & ZOV_ORIGIN_RIGHT)
        zovMirrorRows(&bitmap);
    // Must come before the transparency is composed, or a picture with an unused alpha channel
    // would turn into plain background.
    if (ctx->header.flags & ZOV_LINE_ALPHA_MAY_BE_UNUSED)
        repairUnusedAlpha(bitmap);
    // Indices have to be settled before colours are, since the steps below look at the bitmap's
    // type and map.
    if (int status = applyPalette(&bitmap, *ctx->state))
        return status;
    if (int status = convertColorSpace(ctx))
        return status;
    // Greys with alpha are delivered as colours.
    if ((bitmap.type & ZOV_TRUE_COLOR) && hasGreyProfile(bitmap))
        zovFitProfileToPixels(&bitmap);
    // Composing before the reduction means that pixels are scaled as they will be seen, without
    // the hidden colours of transparent ones.
    if (int status = composeTransparency(&bitmap, ctx->params))
        return status;
    // Reducing first leaves the profile fewer pixels to convert.
    if (int status = reduce(ctx))
        return status;
    convertProfile(&bitmap, ctx->params);
    return ZOV_OK;
}
