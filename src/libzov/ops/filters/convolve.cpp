// The linear filters.
#include "libzov/ops/filters/window.h"

#include <numeric>

using namespace ops;

ZOV_VECTORIZED static void convolve(const Window &window, const ZOV_USER_FILTER &kernel, uint8_t *__restrict out)
{
    const int count = window.count, bias = kernel.bias;
    int sums[Window::maximumCount];
    std::fill_n(sums, count, 0);
    for (int tap = 0; tap < kernel.size * kernel.size; ++tap) {
        const short weight = kernel.weights[tap];
        const uint8_t *samples = window.tap(tap % kernel.size, tap / kernel.size);
        if (!weight)
            continue;
        for (int i = 0; i < count; ++i)
            sums[i] += weight * samples[i];
    }
    // Truncates like the division of integers, which no vector unit has.
    const double divisor = kernel.divisor;
    for (int i = 0; i < count; ++i)
        out[i] = clampByte(int(sums[i] / divisor) + bias);
}

// The more a neighbour is transparent, the more the pixel itself stands for it.
static void convolveByAlpha(const Window &window, const ZOV_USER_FILTER &kernel, uint8_t *out)
{
    const int middle = kernel.size / 2;
    for (int i = 0; i < window.count; ++i) {
        const int alphaAt = i - i % window.step + window.alpha, own = window.tap(middle, middle)[i];
        int64_t sum = 0;
        for (int tap = 0; tap < kernel.size * kernel.size; ++tap) {
            const uint8_t *samples = window.tap(tap % kernel.size, tap / kernel.size);
            sum += kernel.weights[tap] * (255 * own + (samples[i] - own) * samples[alphaAt]);
        }
        out[i] = clampByte(int(sum / 255 / kernel.divisor) + kernel.bias);
    }
}

static int applyKernel(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const ZOV_USER_FILTER &kernel)
{
    // Only a blur does no harm to alpha: what looks for edges finds none in an opaque picture's, and would clear it.
    const short *end = kernel.weights + kernel.size * kernel.size;
    const bool blurs = !kernel.bias && std::accumulate(kernel.weights, end, 0) == kernel.divisor
        && std::none_of(kernel.weights, end, [](short weight) { return weight < 0; });
    return filterWindows(source, target, region, kernel.size, blurs ? Alpha::Filtered : Alpha::Kept,
        [&](const Window &window, uint8_t *out) {
            (window.alpha < 0 ? convolve : convolveByAlpha)(window, kernel, out);
        });
}

int zovUserFilter(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const ZOV_USER_FILTER *filter)
{
    if (!filter || filter->size < 1 || filter->size > 7 || !filter->divisor)
        return ZOV_BAD_ARGUMENT;
    return applyKernel(source, target, region, *filter);
}

int zovConvolve(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int kernel)
{
    static const ZOV_USER_FILTER kernels[] = {
        { 3, { 0, -1, 0, -1, 10, -1, 0, -1, 0 }, 6, 0 },
        { 3, { -1, 0, -1, 0, 7, 0, -1, 0, -1 }, 3, 0 },
        { 3, { 0, -1, 0, -1, 5, -1, 0, -1, 0 }, 1, 0 },
        {},
        { 3, { 0, 1, 0, 1, -4, 1, 0, 1, 0 }, 1, 128 },
        { 3, { -1, -1, -1, -1, 8, -1, -1, -1, -1 }, 1, 128 },
        { 3, { 1, -2, 1, -2, 4, -2, 1, -2, 1 }, 1, 128 },
        { 3, { -1, 0, 0, 0, 0, 0, 0, 0, 1 }, 1, 128 },
        { 3, { -1, -2, 0, -2, 0, 2, 0, 2, 1 }, 1, 128 },
    };
    if (size_t(kernel) >= std::size(kernels) || !kernels[kernel].size)
        return ZOV_BAD_ARGUMENT;
    return applyKernel(source, target, region, kernels[kernel]);
}

int zovEnhanceDetail(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region)
{
    return zovConvolve(source, target, region, 0);
}

int zovEnhanceFocus(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region)
{
    return zovConvolve(source, target, region, 1);
}

int zovFocusRestoration(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region)
{
    return zovConvolve(source, target, region, 2);
}

int zovEdgeDetectLight(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region)
{
    return zovConvolve(source, target, region, 4);
}

int zovEdgeDetectMedium(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region)
{
    return zovConvolve(source, target, region, 5);
}

int zovEdgeDetectHeavy(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region)
{
    return zovConvolve(source, target, region, 6);
}

int zovEmboss(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region)
{
    return zovConvolve(source, target, region, 7);
}

int zovEmbossMore(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region)
{
    return zovConvolve(source, target, region, 8);
}

int zovEdgeDetect5x5(ZOV_BITMAP *source, ZOV_BITMAP *target)
{
    ZOV_USER_FILTER outline = { 5, {}, 1, 0 };
    std::fill_n(outline.weights, 25, -1);
    outline.weights[12] = 24;
    return zovUserFilter(source, target, nullptr, &outline);
}

int zovReduceNoise(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region)
{
    static const ZOV_USER_FILTER cross
        = { 5, { 0, 0, -1, 0, 0, 0, 0, 3, 0, 0, -1, 3, 7, 3, -1, 0, 0, 3, 0, 0, 0, 0, -1, 0, 0 }, 15, 0 };
    return zovUserFilter(source, target, region, &cross);
}

// A symmetric 3 x 3 kernel that leaves flat areas as they are.
static int applyRing(
    ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, short corner, short side, int center)
{
    const ZOV_USER_FILTER kernel = { 3, { corner, side, corner, side, short(center), side, corner, side, corner },
        short(center + 4 * (corner + side)), 0 };
    return zovUserFilter(source, target, region, &kernel);
}

static int softCenter(int amount)
{
    return (100 - std::clamp(amount, 0, 100)) * 3175 / 100 + 25;
}

int zovBlur(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int amount)
{
    return applyRing(source, target, region, 100, 200, softCenter(amount));
}

int zovSoften(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int amount)
{
    return applyRing(source, target, region, 100, 100, softCenter(amount));
}

int zovEnhanceEdges(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int amount)
{
    return applyRing(source, target, region, -1, -1, (5500 - 55 * std::clamp(amount, 0, 100)) / 100 + 9);
}

// Every thumbnail and many a displayed picture go through this, so it stays within 16 bits where it can.
ZOV_VECTORIZED static void sharpen(const Window &window, int amount, uint8_t *__restrict out)
{
    const int count = window.count, step = window.step;
    const uint8_t *above = window.rows[0], *row = window.rows[1], *below = window.rows[2];
    uint16_t columns[Window::maximumPaddedCount];
    for (int i = 0; i < count + 2 * step; ++i)
        columns[i] = uint16_t(above[i] + row[i] + below[i]);
    const float scale = 1.f / (100 - amount);
    for (int i = 0; i < count; ++i) {
        const uint16_t center = row[i + step],
                       around = uint16_t(columns[i] + columns[i + step] + columns[i + 2 * step] - center);
        const int16_t excess = int16_t(100 * center - (around >> 3) * amount - (uint16_t((around & 7) * amount) >> 3));
        const int16_t value = int16_t(int((excess + 0.5f) * scale));
        out[i] = uint8_t(std::min<int16_t>(std::max<int16_t>(value, 0), 255));
    }
}

int zovSharpen(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int amount)
{
    // At 100 nothing of the centre would be left, and flat areas would turn black.
    amount = std::clamp(amount, 0, 99);
    const short around = short(-amount);
    const ZOV_USER_FILTER kernel
        = { 3, { around, around, around, around, 800, around, around, around, around }, short(8 * (100 - amount)), 0 };
    return filterWindows(source, target, region, 3, Alpha::Kept, [&](const Window &window, uint8_t *out) {
        if (window.alpha < 0)
            sharpen(window, amount, out);
        else
            convolveByAlpha(window, kernel, out);
    });
}

// Weighs the rows, then the columns. The taps lie in pairs around the centre, and an even size has one
// more before them; weights[d] is that of a tap at distance d.
ZOV_VECTORIZED static void blurSeparably(const Window &window, const float *weights, uint8_t *__restrict out)
{
    const int count = window.count, step = window.step, padded = count + (window.size - 1) * step;
    const int center = window.size / 2, pairs = (window.size - 1) / 2;
    const float unpaired = center > pairs ? weights[center] : 0, own = weights[0];

    float columns[Window::maximumPaddedCount];
    for (int i = 0; i < padded; ++i)
        columns[i] = own * window.rows[center][i] + unpaired * window.rows[0][i];
    for (int d = 1; d <= pairs; ++d) {
        const uint8_t *above = window.rows[center - d], *below = window.rows[center + d];
        const float weight = weights[d];
        for (int i = 0; i < padded; ++i)
            columns[i] += weight * (above[i] + below[i]);
    }

    // Rounding must not push a flat area just below its value, where it would be truncated to the next.
    constexpr float slack = 1.f / 2048;
    float sums[Window::maximumCount];
    const float *middle = columns + center * step;
    for (int i = 0; i < count; ++i)
        sums[i] = own * middle[i] + unpaired * columns[i] + slack;
    for (int d = 1; d <= pairs; ++d) {
        const float *left = middle - d * step, *right = middle + d * step, weight = weights[d];
        for (int i = 0; i < count; ++i)
            sums[i] += weight * (left[i] + right[i]);
    }
    for (int i = 0; i < count; ++i)
        out[i] = uint8_t(int(sums[i]));
}

template <typename Function>
static int blurWith(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size, const Function &weightAt)
{
    double total = 0;
    for (int i = 0; i < size; ++i)
        total += weightAt(i - size / 2);
    float weights[Window::maximumSize];
    for (int distance = 0; distance <= size / 2; ++distance)
        weights[distance] = float(weightAt(distance) / total);
    return filterWindows(source, target, region, size, Alpha::Filtered,
        [&](const Window &window, uint8_t *out) { blurSeparably(window, weights, out); });
}

int zovAverage(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size)
{
    if (size < 2 || size > 15)
        return ZOV_BAD_ARGUMENT;
    return blurWith(source, target, region, size, [](int) { return 1.0; });
}

int zovGaussianBlur(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size)
{
    if (size < 2 || size > Window::maximumSize)
        return ZOV_BAD_ARGUMENT;
    // A tap as far away as the window is wide would weigh 1/255 of the centre.
    return blurWith(source, target, region, size,
        [size](int distance) { return std::pow(255.0, -double(distance * distance) / (size * size)); });
}

static void deinterlaceRow(
    const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area, int row, bool keepEven, bool duplicate)
{
    const int last = area.height - 1, y = area.y + row;
    if (duplicate)
        return copyPixels(in, area.x, area.y + std::min(row / 2 * 2 + !keepEven, last), out, area.x, y, area.width);
    if (row % 2 != keepEven || row == 0 || row == last)
        return copyPixels(in, area.x, y, out, area.x, y, area.width);
    std::transform(pixelOf(in, area.x, y - 1), pixelOf(in, area.x + area.width, y - 1), pixelOf(in, area.x, y + 1),
        pixelOf(out, area.x, y), [](int above, int below) { return uint8_t((above + below) / 2); });
}

int zovDeinterlace(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int flags)
{
    const bool keepEven = flags & 1, duplicate = flags & 2;
    const auto draw = [&](const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area) {
        forRows(area, [&](int y) { deinterlaceRow(in, out, area, y - area.y, keepEven, duplicate); });
    };
    return duplicate ? render(source, target, region, Form::Stored, draw)
                     : render(source, target, region, Form::Values, draw, Weigh::ByAlpha);
}
