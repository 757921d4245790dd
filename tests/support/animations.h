// The formats whose files may hold an animation, for the drivers that load damaged ones.
#pragma once

#include "libzov/core/zov.h"

#include <cstdlib>

// Loads the frames of an animation, and lets them go.
inline void loadAnimation(const char *path, int format)
{
    static const struct {
        const char *format;
        int (*load)(const char *path, ZOV_FRAME **frames, int *count);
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
        ZOV_FRAME *frames;
        int count;
        if (zovGetFormatIndexByName(loader.format) != format || loader.load(path, &frames, &count))
            continue;
        for (int i = 0; i < count; ++i)
            zovFreeBitmap(&frames[i].bitmap);
        std::free(frames);
    }
}
