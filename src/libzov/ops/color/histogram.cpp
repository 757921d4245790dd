// Counting values and colours, and the corrections that follow from the counts.
#include "libzov/ops/color/tables.h"
#include "libzov/ops/operation.h"
#include "platform/trace.h"

#include <mutex>
#include <numeric>
#include <vector>

using namespace ops;

namespace {

using Histogram = std::array<int64_t, 256>;
using Histograms = std::array<Histogram, 4>;

struct Range {
    int low, high;
};

} // namespace

// Lets tally(pixel, layout, histograms) count every pixel of an 8-bit picture.
template <typename Function>
static Histograms countPixels(const ZOV_BITMAP &bitmap, const Function &tally)
{
    Histograms total = {};
    std::mutex mutex;
    zovParallelRows(bitmap.height, bitmap.width, [&](int first, int end) {
        Histograms own = {};
        const Layout layout(bitmap);
        for (int y = first; y < end; ++y) {
            for (const uint8_t *pixel = rowOf(bitmap, y), *stop = pixel + rowBytes(bitmap); pixel < stop;
                 pixel += layout.size)
                tally(pixel, layout, own);
        }
        const std::lock_guard lock(mutex);
        for (size_t i = 0; i < total.size(); ++i)
            std::transform(own[i].begin(), own[i].end(), total[i].begin(), total[i].begin(), std::plus());
    });
    return total;
}

// One histogram for each byte of the pixel.
static Histograms countBytes(const ZOV_BITMAP &bitmap)
{
    return countPixels(bitmap, [](const uint8_t *pixel, const Layout &layout, Histograms &counts) {
        for (int k = 0; k < layout.size; ++k)
            ++counts[k][pixel[k]];
    });
}

// Luminance, red, green and blue of the colours that the pixels show.
static Histograms countChannels(const ZOV_BITMAP &bitmap)
{
    if (isTrueColor(bitmap))
        return countPixels(bitmap, [](const uint8_t *pixel, const Layout &layout, Histograms &counts) {
            const Rgb color = layout.read(pixel);
            ++counts[0][color.luminance()];
            ++counts[1][color.red];
            ++counts[2][color.green];
            ++counts[3][color.blue];
        });
    const Histogram levels = countBytes(bitmap)[0];
    return { levels, levels, levels, levels };
}

// Red, green and blue.
static Histograms countColors(const ZOV_BITMAP &bitmap)
{
    const Histograms counts = countBytes(bitmap);
    const Layout layout(bitmap);
    return { counts[layout.red], counts[layout.green], counts[layout.blue], {} };
}

static int measure(const ZOV_BITMAP &source, Histograms (*count)(const ZOV_BITMAP &), Histograms *counts)
{
    Input in;
    if (int status = in.open(source, Form::Values))
        return status;
    return zovGuarded([&] {
        *counts = count(*in);
        return 0;
    });
}

static int64_t pixelCount(const ZOV_BITMAP &bitmap)
{
    return int64_t(bitmap.width) * bitmap.height;
}

// The first bins from either end at which `fromBelow` and `fromAbove` pixels are reached.
static Range rangeReaching(const Histogram &counts, double fromBelow, double fromAbove)
{
    Range range = { 0, 255 };
    for (int64_t sum = counts[0]; sum < fromBelow && range.low < 255;)
        sum += counts[++range.low];
    for (int64_t sum = counts[255]; sum < fromAbove && range.high > 0;)
        sum += counts[--range.high];
    return range;
}

static Range occupiedRange(const Histogram &counts)
{
    return rangeReaching(counts, 1, 1);
}

// Without the outermost thousandths, unless a single value would be left.
static Range mainRange(const Histogram &counts)
{
    const int64_t outliers = std::accumulate(counts.begin(), counts.end(), int64_t(0)) / 1000;
    const Range range = rangeReaching(counts, outliers + 1, outliers + 1);
    return range.low == range.high ? occupiedRange(counts) : range;
}

void zovComputeHistogram(const ZOV_BITMAP *bitmap, unsigned counts[4][256])
{
    const auto count
        = [](const ZOV_BITMAP &in) { return isTrueColor(in) ? countChannels(in) : Histograms{ countBytes(in)[0] }; };
    Histograms found = {};
    measure(*bitmap, count, &found);
    for (int i = 0; i < 4; ++i)
        std::copy(found[i].begin(), found[i].end(), counts[i]);
}

static unsigned countDistinct(const ZOV_BITMAP &bitmap, int limit)
{
    std::vector<bool> seen(1 << 24);
    unsigned count = 0;
    const auto add = [&](Rgb color) {
        auto bit = seen[color.red << 16 | color.green << 8 | color.blue];
        count += !bit;
        bit = true;
    };
    const unsigned enough = limit > 0 ? unsigned(limit) + 1 : ~0u;
    const Layout layout(bitmap);
    for (int y = 0; y < bitmap.height && count < enough; ++y) {
        for (int x = 0; x < bitmap.width; ++x)
            add(layout.read(pixelOf(bitmap, x, y)));
    }
    return std::min(count, enough);
}

unsigned zovCountColors(const ZOV_BITMAP *bitmap, int limit)
{
    unsigned count = ~0u;
    Input in;
    if (!in.open(*bitmap, Form::Values))
        zovGuarded([&] { return count = countDistinct(*in, limit); });
    return count;
}

int zovAutoContrast(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region)
{
    Histograms counts;
    if (int status = measure(*source, countChannels, &counts))
        return status;
    const auto [low, high] = mainRange(counts[0]);
    return zovAdjust(source, target, region, 128 - (low + high) / 2, (low - high + 255) / 2, 1);
}

// Gives each channel the table that `tableFor` makes of its histogram.
static int correctChannels(
    ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, Table (*tableFor)(const Histogram &))
{
    Histograms counts;
    if (int status = measure(*source, countColors, &counts))
        return status;
    Tables<3> tables;
    for (int channel = 0; channel < 3; ++channel)
        tables.set(channel, tableFor(counts[channel]).data());
    return zovApplyChannelLuts(source, target, region, tables.bytes);
}

static Table stretching(Range range)
{
    return tableOf([&](int value) {
        if (value < range.low || value > range.high)
            return value < range.low ? 0 : 255;
        return range.low == range.high ? value : (value - range.low) * 255 / (range.high - range.low);
    });
}

int zovAutoLevels(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region)
{
    return correctChannels(
        source, target, region, [](const Histogram &counts) { return stretching(mainRange(counts)); });
}

int zovNormalize(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region)
{
    return correctChannels(
        source, target, region, [](const Histogram &counts) { return stretching(occupiedRange(counts)); });
}

static Table equalizing(const Histogram &counts)
{
    Histogram sums;
    std::partial_sum(counts.begin(), counts.end(), sums.begin());
    const int64_t total = std::max<int64_t>(sums[255] - sums[0], 1);
    return tableOf([&](int value) { return int((sums[value] - sums[0]) * 255 / total); });
}

int zovEqualize(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region)
{
    return correctChannels(source, target, region, equalizing);
}

static int findClipPoints(const ZOV_BITMAP &source, double blackPercent, double whitePercent, Range *range)
{
    if (!(blackPercent >= 0 && blackPercent <= 100 && whitePercent >= 0 && whitePercent <= 100))
        return ZOV_BAD_ARGUMENT;
    Histograms counts;
    if (int status = measure(source, countChannels, &counts))
        return status;
    const auto pixels = [&](double percent) { return std::trunc(float(pixelCount(source)) * float(percent) / 100); };
    *range = rangeReaching(counts[0], pixels(blackPercent), pixels(whitePercent));
    return 0;
}

// Widens a range, each end in proportion to its room, so that it is stretched by `limit` at most.
static Range limitExpansion(Range range, float limit)
{
    const int width = range.high - range.low;
    const float expansion = 255.f / width;
    platform::trace("limiting expansion of %.1f%% to %.1f%%\n", (expansion - 1) * 100, (limit - 1) * 100);
    if (width < 0 || limit >= expansion)
        return range;
    const int extra = int(255 / limit - width);
    const double room = 255 - width;
    return { range.low - int(range.low / room * extra + 0.5),
        range.high + int((255 - range.high) / room * extra + 0.5) };
}

static int remap(ZOV_BITMAP *source, ZOV_BITMAP *target, Range from, Range to, const Table &table)
{
    platform::trace("remapping %d..%d to %d..%d\n", from.low, from.high, to.low, to.high);
    return zovApplyLutTable(source, target, nullptr, table.data());
}

int zovNormalizeHistogram(
    ZOV_BITMAP *source, ZOV_BITMAP *target, double blackPercent, double whitePercent, double expansionPercent)
{
    Range range;
    if (int status = findClipPoints(*source, blackPercent, whitePercent, &range))
        return status;
    range = limitExpansion(range, expansionPercent > 0.0001 ? float(expansionPercent / 100 + 1) : 1e6f);
    const int width = range.high - range.low;
    if (width <= 0)
        return ZOV_BAD_ARGUMENT;
    return remap(source, target, range, { 0, 255 },
        tableOf([&](int value) { return ((value - range.low) * 255 + width / 2) / width; }));
}

int zovAlignHistogram(ZOV_BITMAP *source, ZOV_BITMAP *target, double blackPercent, double whitePercent, double level)
{
    Range range;
    if (int status = findClipPoints(*source, blackPercent, whitePercent, &range))
        return status;
    if (range.low >= range.high)
        return ZOV_BAD_ARGUMENT;
    const int shift
        = std::clamp(truncateToByte(level * 255) - (range.low + range.high) / 2, -range.low, 255 - range.high);
    return remap(source, target, range, { range.low + shift, range.high + shift },
        tableOf([&](int value) { return value + shift; }));
}

static Table balancing(const Histogram &counts, double pixels, double strength)
{
    int low = -1, high = -1;
    float share = 0;
    for (int level = 0; level < 256; ++level) {
        share = float(share + counts[level] / pixels);
        if (low < 0 && share >= strength)
            low = level;
        if (high < 0 && share >= 1 - strength)
            high = level;
    }
    if (high < 0)
        high = 255;
    if (low == 255)
        low = high - 1;
    if (low == high)
        return identityTable();
    return tableOf([&](int value) { return truncateToByte(float(value - low) / float(high - low) * 255.0); });
}

int zovAutoWhiteBalance(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, double strength)
{
    Histograms counts;
    if (int status = measure(*source, countChannels, &counts))
        return status;
    Tables<3> tables;
    for (int channel = 0; channel < 3; ++channel)
        tables.set(channel, balancing(counts[1 + channel], pixelCount(*source), strength).data());
    return zovApplyChannelLuts(source, target, region, tables.bytes);
}

static Table levelsFrom(const Histogram &counts, int64_t pixels, float limit, float contrast)
{
    Range used = occupiedRange(counts);
    if (used.low > used.high)
        used = { 0, 255 };
    const float outliers = pixels * limit;
    const Range from = outliers > pixels ? Range{ 0, 255 } : rangeReaching(counts, std::max(outliers, 1.f), outliers);
    const int spread = int(std::clamp((used.high - used.low) * contrast * 0.5, -255.0, 255.0));
    const Range to = { clampByte(used.low - spread), clampByte(used.high + spread) };
    return tableOf([&](int value) {
        if (from.low == from.high)
            return from.high;
        if (value < from.low || value > from.high)
            return value < from.low ? to.low : to.high;
        return to.low + (value - from.low) * (to.high - to.low) / (from.high - from.low);
    });
}

// How far the mean chroma lies from neutral.
static int castOf(const ZOV_BITMAP &bitmap)
{
    const Histograms chroma = countPixels(bitmap, [](const uint8_t *pixel, const Layout &layout, Histograms &counts) {
        const Rgb color = layout.read(pixel);
        const int luma = (19595 * color.red + 38470 * color.green + 7471 * color.blue) >> 16;
        ++counts[0][clampByte((((color.blue - luma) * 36962) >> 16) + 128)];
        ++counts[1][clampByte((((color.red - luma) * 46727) >> 16) + 128)];
    });
    const auto deviation = [&](const Histogram &counts) {
        const Table values = identityTable();
        return std::abs(
            std::inner_product(counts.begin(), counts.end(), values.begin(), 0.0) / pixelCount(bitmap) - 127);
    };
    return int(deviation(chroma[0]) + deviation(chroma[1]));
}

int zovWhiteBalance(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *, double limit, double contrast)
{
    constexpr int markedCast = 15;
    const auto balance = [&](ZOV_BITMAP *picture) {
        if (castOf(*picture) < markedCast)
            return 0;
        const Histograms counts = countChannels(*picture);
        Tables<3> tables;
        for (int channel = 0; channel < 3; ++channel)
            tables.set(
                channel, levelsFrom(counts[1 + channel], pixelCount(*picture), float(limit), float(contrast)).data());
        return zovApplyChannelLuts(picture, nullptr, nullptr, tables.bytes);
    };
    return runSteps(source, target, Form::Color, { balance });
}
