// A printer job in PCL 5: one page with one picture, in colour or in black and white.
#include "libzov/formats/common/lines.h"

static void zovGetPclTypes(ZOV_SAVE_TYPE *types)
{
    types[0].type = ZOV_ANY_3_BYTES;
    types[1].type = ZOV_BINARY;
}

static int zovSavePcl(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    const bool inColor = ctx->sourceType == ZOV_TRUE_COLOR;
    if (!inColor && ctx->sourceType != ZOV_BINARY)
        return ZOV_TYPE_NOT_WRITABLE;
    constexpr int usualDpi = 75;
    // A set bit prints a black dot, so black-and-white lines are asked for with white as zero.
    ZOV_SAVE_HEADER header = inColor ? zovSaveHeader(24) : zovSaveHeader(1, ZOV_LINE_WHITE_IS_ZERO);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        // Resets the printer, then sets the orientation, margin, paper, cursor and resolution. The
        // literal is split before the E because E is a hex digit and would become part of the \x1B
        // escape.
        zovPrintf(stream,
            "\x1B"
            "E\x1B&l0O\x1B&l0E\x1B&l%uA\x1B*p%dx%dY\x1B*t%uR",
            2, 0, 0, ctx->xDpi > 0 ? ctx->xDpi : usualDpi);
        zovPrintf(stream, "\x1B*r%us%uT", ctx->width, ctx->height);
        if (inColor) {
            // RGB, pixel by pixel, 8 bits for each colour
            constexpr uint8_t imageData[] = { 0, 3, 0, 8, 8, 8 };
            // The 6 before W announces the six bytes of imageData, so the two must change
            // together.
            zovPrintf(stream, "\x1B*t%uh%uV\x1B*v6W", ctx->width, ctx->height);
            zovWrite(imageData, sizeof imageData, stream);
        }
        // Mode 2 starts a raster with scaling, mode 1 one at the cursor. The lines follow
        // uncompressed.
        zovPrintf(stream, "\x1B*r%dA\x1B*b0M", inColor ? 2 : 1);
        const int status = zovForEachLine(ctx, header, [&](const uint8_t *line) {
            zovPrintf(stream, "\x1B*b%uW", header.bytesPerPlane);
            return zovWrite(line, size_t(header.bytesPerPlane), stream) ? ZOV_OK : ZOV_WRITE_ERROR;
        });
        // Written even after a failed line; the status of the lines is still what counts.
        zovPrintf(stream,
            "\x1B*rC\x1B&l0H\x1B"
            "E");
        return status;
    });
}

static const ZOV_FORMAT rows[] = {
    { "pcl", "Page Control Language", "pcl", 0, nullptr, zovSavePcl, zovGetPclTypes, nullptr, nullptr, nullptr, nullptr,
        zovStoresResolution },
};
static const ZovFormatFamily family(rows);
