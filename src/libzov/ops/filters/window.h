// The frame of the filters that compute each sample from the same samples of the pixels around it.
// Internal to this folder.
#pragma once

#include "libzov/ops/operation.h"

namespace ops {

// The surroundings of a run of pixels in one row. Beyond the picture its edge is repeated.
struct Window {
    static constexpr int maximumSize = 25;
    // Runs are short enough for a filter to keep its sums on the stack and in the first cache.
    static constexpr int maximumCount = 1536;
    static constexpr int maximumPaddedCount = maximumCount + (maximumSize - 1) * 4;

    // The `count` samples under one tap; (size / 2, size / 2) is the run itself.
    const uint8_t *tap(int column, int row) const { return rows[row] + column * step; }

    const uint8_t *rows[maximumSize];
    int size;
    int step; // bytes from a pixel to the next
    int count;
    int alpha; // its place in a pixel when some are transparent, or -1
};

enum class Alpha { Filtered, Kept };

// `filter` writes window.count samples, and is called on any thread.
using WindowFilter = std::function<void(const Window &window, uint8_t *out)>;
int filterWindows(
    ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size, Alpha alpha, const WindowFilter &filter);

} // namespace ops
