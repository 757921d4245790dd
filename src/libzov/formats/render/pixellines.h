// Lines that fill with single pixels and runs of them, as the codes of animation systems give them.
#pragma once

#include "libzov/core/zovcodec.h"

#include <algorithm>

class ZovPixelLines {
public:
    // What becomes of a run that is longer than its line
    enum class Runs { EndWithTheLine, GoOn };

    // Where bytes hold several pixels, a line has as many elements as bytes.
    ZovPixelLines(ZOV_LOAD_CONTEXT *ctx, int pixelBytes, Runs runs, int elementsPerLine = 0)
        : ctx(ctx)
        , pixelBytes(pixelBytes)
        , runs(runs)
        , width(elementsPerLine ? elementsPerLine : ctx->header.width)
    {
        // Many of these systems left the fourth byte empty.
        ctx->header.flags |= ZOV_LINE_ALPHA_MAY_BE_UNUSED;
    }

    bool isDone() const { return y >= ctx->header.height; }
    int column() const { return x; }

    // A status. Pixels beyond the last line are dropped.
    int add(const uint8_t *pixel, int64_t count = 1)
    {
        while (count > 0 && !isDone()) {
            const int part = int(std::min<int64_t>(count, width - x));
            uint8_t *target = ctx->lineBuffer + size_t(x) * pixelBytes;
            for (int i = 0; i < part; ++i, target += pixelBytes)
                std::copy_n(pixel, pixelBytes, target);
            x += part;
            count = runs == Runs::GoOn ? count - part : 0;
            if (x < width)
                break;
            x = 0;
            if (int status = zovLoadPutLines(ctx, 0, y++, 1))
                return status;
        }
        return ZOV_OK;
    }

private:
    ZOV_LOAD_CONTEXT *const ctx;
    const int pixelBytes;
    const Runs runs;
    const int width;
    int x = 0, y = 0;
};

// Writers of such runs: count, then the pixel with blue first. At most 255 pixels.
void zovEncodeRgbRuns(ZOV_STREAM *stream, int count, const uint8_t *red, const uint8_t *green, const uint8_t *blue);
void zovEncodeByteRuns(ZOV_STREAM *stream, int count, const uint8_t *line);
