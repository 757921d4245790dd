// Animations of all formats that may hold one, for drivers and tests.
#pragma once

#include "libzov/core/animations.h"
#include "libzov/core/zov.h"

#include <deque>

struct AnimationFrame {
    ZovScopedBitmap bitmap;
    int delay = 0;
};

inline int loadFrames(ZovAnimationLoader load, const char *path, std::deque<AnimationFrame> *frames)
{
    return load(path, [frames](const ZOV_BITMAP &picture, int delay) {
        // The frame is added before the clone, so it stays in the list even if cloning fails; the
        // clone's status goes back to the loader.
        AnimationFrame &frame = frames->emplace_back();
        frame.delay = delay;
        return zovCloneBitmap(&picture, &frame.bitmap);
    });
}

// Loads as much as a driver has time for.
inline void loadAnimation(const char *path, int format)
{
    static const struct {
        const char *format;
        ZovAnimationLoader load;
    } loaders[] = {
        { "png", zovLoadAnimationPng },
        { "gif", zovLoadAnimationGif },
        { "jif", zovLoadAnimationJif },
        { "ani", zovLoadAnimationAni },
        { "fli", zovLoadAnimationFli },
        { "webp", zovLoadAnimationWebP },
        { "jpegxl", zovLoadAnimationJpegXl },
    };
    for (const auto &loader : loaders) {
        // A budget of 2 GiB for each load. A 1920x1080 frame with 7680 bytes per line costs
        // 8294400, so the 259th one uses it up and aborts.
        int64_t left = int64_t(2) << 30;
        const auto look = [&left](const ZOV_BITMAP &picture, int) -> int {
            // Widened before the multiplication, so that a large picture can't overflow a 32-bit
            // product.
            left -= int64_t(picture.bytesPerLine) * picture.height;
            return left > 0 ? ZOV_OK : ZOV_ABORTED;
        };
        // A format that is not in the table loads nothing.
        if (zovGetFormatIndexByName(loader.format) == format)
            loader.load(path, look);
    }
}
