/*
 * Composes partial RGBA frames on one canvas and passes finished pictures to a sink. A loader
 * creates the canvas, then for each frame draws and hands the picture to the sender. Drawing first
 * undoes the previous frame as that frame asked, so a picture has to be handed on before the next
 * draw changes it. The loader function opens the file and settles the final status from what has
 * been sent.
 */
#include "libzov/formats/common/animation.h"

#include "libzov/core/guarded.h"
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <cstring>

constexpr size_t pixelSize = 4;

void zovSetFrames(ZOV_LOAD_CONTEXT *ctx, int count)
{
    // A count of 0 is treated as one image. With 5 images, an index of 9 becomes 4.
    ctx->imageCount = std::max(count, 1);
    ctx->imageIndex = std::min(ctx->imageIndex, ctx->imageCount - 1);
    ctx->info.holds |= count > 1 ? ZOV_HOLDS_TIMES : 0;
}

static uint8_t *pixelAt(const ZOV_BITMAP &bitmap, int x, int y)
{
    return zovRow(&bitmap, y) + x * pixelSize;
}

static void blendOver(const uint8_t *above, uint8_t *below, int count)
{
    for (; count > 0; --count, above += pixelSize, below += pixelSize) {
        if (above[3] == 255) {
            std::memcpy(below, above, pixelSize);
        } else if (above[3]) {
            // Each colour is weighted by its alpha, in units of 1/255. Alpha 128 over an opaque
            // pixel gives 32640 + 32385 = 65025, which comes back as alpha 255. The total cannot
            // be 0 here, because the upper alpha is at least 1.
            const int aboveShare = above[3] * 255, belowShare = below[3] * (255 - above[3]);
            const int total = aboveShare + belowShare;
            for (int channel = 0; channel < 3; ++channel)
                below[channel] = (above[channel] * aboveShare + below[channel] * belowShare + total / 2) / total;
            below[3] = (total + 127) / 255;
        }
    }
}

int ZovAnimationCanvas::create(int width, int height, int64_t fileSize)
{
    zovFreeBitmap(&canvas);
    // The old area belongs to the freed canvas, so the next draw must not undo anything.
    lastDispose = Dispose::Keep;
    if (width < 1 || height < 1 || !zovIsPlausible(zovImageHeader(width, height, 8), fileSize))
        return ZOV_CORRUPT;
    return zovAllocateBitmap(&canvas, ZOV_RGBA, 4, width, height) ? ZOV_OK : ZOV_NO_MEMORY;
}

void ZovAnimationCanvas::disposeOfLastFrame()
{
    for (int y = 0; lastDispose != Dispose::Keep && y < lastArea.height; ++y) {
        uint8_t *row = pixelAt(canvas, lastArea.x, lastArea.y + y);
        // The saved copy is only as large as the area, so its rows count from 0 while the canvas
        // rows count from the area's top.
        if (lastDispose == Dispose::Restore)
            std::memcpy(row, zovRow(&covered, y), lastArea.width * pixelSize);
        else
            std::memset(row, 0, lastArea.width * pixelSize);
    }
    zovFreeBitmap(&covered);
    lastDispose = Dispose::Keep;
}

int ZovAnimationCanvas::draw(const ZOV_BITMAP &frame, int x, int y, Blend blend, Dispose dispose)
{
    if (!canvas.data || !frame.data || frame.type != ZOV_RGBA)
        return ZOV_BAD_ARGUMENT;
    // This has to come before the clipping, which overwrites the area that is still to be undone.
    disposeOfLastFrame();
    const ZOV_RECT wanted = { x, y, frame.width, frame.height };
    if (zovClipRect(&canvas, &wanted, &lastArea))
        return ZOV_OK;
    // The copy must be taken before the frame covers these pixels. If it fails, the mode is still
    // Keep and the next call undoes nothing.
    if (dispose == Dispose::Restore) {
        if (int status = zovCloneBitmap(&canvas, &covered, &lastArea))
            return status;
    }
    lastDispose = dispose;
    for (int row = lastArea.y; row < lastArea.y + lastArea.height; ++row) {
        // A frame at x = -3 is clipped to canvas column 0, so copying starts at its own column 3.
        const uint8_t *from = pixelAt(frame, lastArea.x - x, row - y);
        if (blend == Blend::Over)
            blendOver(from, pixelAt(canvas, lastArea.x, row), lastArea.width);
        else
            std::memcpy(pixelAt(canvas, lastArea.x, row), from, lastArea.width * pixelSize);
    }
    return ZOV_OK;
}

int ZovFrameSender::add(const ZOV_BITMAP &picture, int delay)
{
    if (!sent) {
        width = picture.width;
        height = picture.height;
        type = picture.type;
    }
    if (picture.width != width || picture.height != height || picture.type != type || sent == maxFrames)
        return ZOV_CORRUPT;
    const int status = sink(picture, std::max(delay, 0));
    // Only frames that the sink accepted count, so the size and type are taken anew until one has
    // been.
    sent += !status;
    return status;
}

int zovLoadFrames(
    const char *path, const ZovFrameSink &sink, const std::function<int(ZOV_STREAM *, ZovFrameSender *)> &send)
{
    ZovFrameSender sender(sink);
    const int status = zovGuarded([&]() -> int {
        const ZovStreamPtr stream = zovOpenFileForReading(path);
        return stream ? send(stream.get(), &sender) : ZOV_CANNOT_OPEN;
    });
    // One accepted frame makes the load a success, whatever came later. A loader that reports
    // success without sending a frame yields ZOV_CORRUPT.
    return sender.hasSent() ? ZOV_OK : status ? status : int(ZOV_CORRUPT);
}
