// The filters that pick one of the values around a sample.
#include "libzov/ops/filters/window.h"

using namespace ops;

constexpr int largestSize = 15;

static int filterByRank(
    ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size, const WindowFilter &filter)
{
    return size < 2 || size > largestSize ? ZOV_BAD_ARGUMENT
                                          : filterWindows(source, target, region, size, Alpha::Filtered, filter);
}

template <typename Pick>
static void pickExtreme(const Window &window, uint8_t *out, Pick pick)
{
    const int padded = window.count + (window.size - 1) * window.step;
    uint8_t columns[Window::maximumPaddedCount];
    memcpy(columns, window.rows[0], padded);
    for (int row = 1; row < window.size; ++row)
        std::transform(columns, columns + padded, window.rows[row], columns, pick);
    memcpy(out, columns, window.count);
    for (int column = 1; column < window.size; ++column)
        std::transform(out, out + window.count, columns + column * window.step, out, pick);
}

int zovMaximum(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size)
{
    return filterByRank(source, target, region, size, [](const Window &window, uint8_t *out) {
        pickExtreme(window, out, [](uint8_t a, uint8_t b) { return std::max(a, b); });
    });
}

int zovMinimum(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size)
{
    return filterByRank(source, target, region, size, [](const Window &window, uint8_t *out) {
        pickExtreme(window, out, [](uint8_t a, uint8_t b) { return std::min(a, b); });
    });
}

// Finds the median bit by bit: it is the largest value that no more than half of the taps lie below.
// Unlike sorting, that is the same work for every sample, and runs on many at once.
ZOV_VECTORIZED static void pickMedian(const uint8_t *const *taps, int tapCount, int count, uint8_t *__restrict out)
{
    const uint8_t half = uint8_t(tapCount / 2);
    uint8_t below[Window::maximumCount];
    memset(out, 0, count);
    for (uint8_t bit = 0x80; bit; bit >>= 1) {
        memset(below, 0, count);
        for (int tap = 0; tap < tapCount; ++tap) {
            const uint8_t *samples = taps[tap];
            for (int i = 0; i < count; ++i)
                below[i] += samples[i] < uint8_t(out[i] | bit);
        }
        for (int i = 0; i < count; ++i)
            out[i] |= below[i] <= half ? bit : 0;
    }
}

static int median(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size, bool crossOnly)
{
    return filterByRank(source, target, region, size, [=](const Window &window, uint8_t *out) {
        const uint8_t *taps[largestSize * largestSize];
        int tapCount = 0;
        for (int row = 0; row < size; ++row) {
            for (int column = 0; column < size; ++column) {
                if (!crossOnly || row == size / 2 || column == size / 2)
                    taps[tapCount++] = window.tap(column, row);
            }
        }
        pickMedian(taps, tapCount, window.count, out);
    });
}

int zovMedianBox(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size)
{
    return median(source, target, region, size, false);
}

int zovMedianCross(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size)
{
    return median(source, target, region, size, true);
}
