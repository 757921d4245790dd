// What the animation loaders share: a canvas that partial frames are composed on, and the way out for finished ones.
// Both live inside one call.
#pragma once

#include "libzov/core/animations.h"
#include "libzov/core/reader.h"
#include "libzov/core/zov.h"

// For readers: how many frames the file has. Also keeps the index that was asked for below that.
void zovSetFrames(ZOV_LOAD_CONTEXT *ctx, int count);

// An RGBA picture, transparent at first.
class ZovAnimationCanvas {
public:
    enum class Blend { Replace, Over };
    // What becomes of a frame's area before the next frame is drawn
    enum class Dispose { Keep, Clear, Restore };

    // ZOV_CORRUPT where the file is too small for such a picture: its frames may be tiny.
    int create(int width, int height, int64_t fileSize);
    // `frame` is RGBA. What lies outside the canvas is dropped.
    int draw(const ZOV_BITMAP &frame, int x, int y, Blend blend, Dispose dispose);
    const ZOV_BITMAP &picture() const { return canvas; }

private:
    void disposeOfLastFrame();

    ZovScopedBitmap canvas;
    ZovScopedBitmap covered;
    ZOV_RECT lastArea = {};
    Dispose lastDispose = Dispose::Keep;
};

// Hands the frames on.
class ZovFrameSender {
public:
    static constexpr int maxFrames = 20000;

    explicit ZovFrameSender(const ZovFrameSink &sink)
        : sink(sink)
    {
    }

    // A status ends the loader's loop: ZOV_CORRUPT for another size or type than the first frame's.
    int add(const ZOV_BITMAP &picture, int delay);
    bool hasSent() const { return sent > 0; }

private:
    const ZovFrameSink &sink;
    int sent = 0;
    int width = 0, height = 0, type = 0; // of the first frame
};

// A whole loader: `send` reads the opened file. A damaged one is shown as far as it goes.
int zovLoadFrames(const char *path, const ZovFrameSink &sink,
    const std::function<int(ZOV_STREAM *stream, ZovFrameSender *sender)> &send);
