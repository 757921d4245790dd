// One load from inside the core.
#pragma once

#include "libzov/core/loadsave/linelayout.h"
#include "libzov/core/progress.h"
#include "libzov/core/reader.h"

#include <optional>
#include <vector>

struct ZovLoadState {
    explicit ZovLoadState(const ZOV_LOAD_PARAMS &params)
        : progress(params.progress, params.progressData)
    {
    }

    ZovProgress progress;
    ZovLineLayout layout;
    std::vector<uint8_t> lineBuffer;
    int nextLine = 0;
    bool begun = false;
    // As zovLoadEnd was told
    std::optional<ZOV_COLORMAP> palette;
    bool inverted = false;
};

// Turns the lines as they were put into the bitmap that the caller asked for. This touches every
// pixel, so it waits until the reader has succeeded: a few damaged bytes may claim gigabytes.
int zovFinishPixels(ZOV_LOAD_CONTEXT *ctx);
