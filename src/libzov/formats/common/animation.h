// What the animation loaders share: a canvas that partial frames are composed on, and the list of
// finished frames. Both live inside one call.
#pragma once

#include "libzov/core/zov.h"

#include <vector>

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

class ZovFrameCollector {
public:
    static constexpr int maxFrames = 2000;
    static constexpr int64_t maxBytes = int64_t(2) << 30;

    ZovFrameCollector() = default;
    ZovFrameCollector(const ZovFrameCollector &) = delete;
    ZovFrameCollector &operator=(const ZovFrameCollector &) = delete;
    ~ZovFrameCollector();

    // Keeps a copy. A status ends the loader's loop: ZOV_NO_MEMORY at the limits, ZOV_CORRUPT for
    // another size or type than the first frame's.
    int add(const ZOV_BITMAP &picture, int delay);
    // The loader's last step, whatever its status: with at least one frame the load has succeeded.
    int finish(int status, ZOV_FRAME **frames, int *count);

private:
    std::vector<ZOV_FRAME> collected;
};
