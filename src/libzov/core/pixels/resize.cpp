// Each target row is made on its own: source rows are blended into one row of floats, which is
// then filtered sideways. The first step does most of the work and vectorises fully, and there is
// no picture in between.
#include "libzov/core/guarded.h"
#include "libzov/core/parallel.h"
#include "libzov/core/pixellayout.h"
#include "libzov/core/pixels/resizeweights.h"
#include "libzov/core/progress.h"
#include "libzov/core/zov.h"

#include <cstring>

using Float4 = float __attribute__((vector_size(16)));

// The floats lie at any multiple of 4.
static Float4 fourAt(const float *floats)
{
    Float4 four;
    std::memcpy(&four, floats, sizeof four);
    return four;
}

static void putFour(Float4 four, float *floats)
{
    std::memcpy(floats, &four, sizeof four);
}

template <typename Sample>
ZOV_VECTORIZED static void addFourRows(
    const Sample *row, size_t stride, const float *weights, float *__restrict sums, size_t count)
{
    const float a = weights[0], b = weights[1], c = weights[2], d = weights[3];
    for (size_t i = 0; i < count; ++i)
        sums[i] += (a * row[i] + b * row[stride + i]) + (c * row[2 * stride + i] + d * row[3 * stride + i]);
}

template <typename Sample>
ZOV_VECTORIZED static void addRow(const Sample *row, float weight, float *__restrict sums, size_t count)
{
    for (size_t i = 0; i < count; ++i)
        sums[i] += weight * row[i];
}

// The colours of transparent pixels must not bleed into their neighbours.
template <typename Sample, int Alpha>
ZOV_VECTORIZED static void addRowByAlpha(const Sample *row, float weight, float *__restrict sums, size_t count)
{
    for (size_t i = 0; i < count; i += 4) {
        const float share = weight * row[i + Alpha];
        for (int channel = 0; channel < 4; ++channel)
            sums[i + channel] += channel == Alpha ? share : share * row[i + channel];
    }
}

// Pixels of three channels are read and written as four; the fourth is overwritten by the next.
static void filterColors(const float *in, size_t channels, const ZovResizeWeights &columns, float *out)
{
    for (size_t x = 0; x < columns.first.size(); ++x, out += channels) {
        const float *weight = columns.of(int(x));
        const float *pixel = in + columns.first[x] * channels;
        Float4 even = {}, odd = {};
        for (int tap = 0; tap < columns.count[x]; tap += 2, pixel += 2 * channels) {
            even += weight[tap] * fourAt(pixel);
            odd += weight[tap + 1] * fourAt(pixel + channels);
        }
        putFour(even + odd, out);
    }
}

static void filterGreys(const float *in, const ZovResizeWeights &columns, float *out)
{
    for (size_t x = 0; x < columns.first.size(); ++x) {
        Float4 sum = {};
        for (int tap = 0; tap < columns.count[x]; tap += 4)
            sum += fourAt(columns.of(int(x)) + tap) * fourAt(in + columns.first[x] + tap);
        out[x] = (sum[0] + sum[1]) + (sum[2] + sum[3]);
    }
}

static void divideByAlpha(float *pixels, size_t width, int alphaOffset)
{
    for (size_t x = 0; x < width; ++x, pixels += 4) {
        const float alpha = pixels[alphaOffset];
        putFour(fourAt(pixels) * (alpha >= 0.5f ? 1 / alpha : 0), pixels);
        pixels[alphaOffset] = alpha;
    }
}

template <typename Sample>
ZOV_VECTORIZED static void storeRow(const float *values, Sample *__restrict row, size_t count, int top)
{
    for (size_t i = 0; i < count; ++i)
        row[i] = Sample(std::min(std::max(int(values[i] + 0.5f), 0), top));
}

static int alphaOffsetOf(const ZOV_BITMAP &bitmap)
{
    return bitmap.type & (ZOV_RGBA | ZOV_BGRA) ? 3 : bitmap.type & ZOV_ANY_ALPHA ? 0 : -1;
}

// Many pictures carry an alpha channel and use it little or not at all.
template <typename Sample>
static std::vector<uint8_t> findTransparentRows(const ZOV_BITMAP &source)
{
    std::vector<uint8_t> transparent(source.height);
    const int alphaOffset = alphaOffsetOf(source);
    zovParallelRows(alphaOffset < 0 ? 0 : source.height, source.width, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            const auto *alphas = reinterpret_cast<const Sample *>(zovRow(&source, y)) + alphaOffset;
            auto common = Sample(-1);
            for (size_t x = 0, width = source.width; x < width; ++x)
                common &= alphas[4 * x];
            transparent[y] = common != (1 << source.bitsPerComponent) - 1;
        }
    });
    return transparent;
}

// An alpha offset of -1 weighs all pixels alike.
template <typename Sample>
static void blendRows(const ZOV_BITMAP &source, const ZovResizeWeights &rows, int y, int alphaOffset, float *sums)
{
    const size_t samples = size_t(source.width) * source.components;
    const float *weights = rows.of(y);
    std::memset(sums, 0, samples * sizeof(float));
    for (int tap = 0; tap < rows.count[y]; ++tap) {
        const auto *row = reinterpret_cast<const Sample *>(zovRow(&source, rows.first[y] + tap));
        if (alphaOffset == 3) {
            addRowByAlpha<Sample, 3>(row, weights[tap], sums, samples);
        } else if (alphaOffset == 0) {
            addRowByAlpha<Sample, 0>(row, weights[tap], sums, samples);
        } else if (tap + 4 <= rows.count[y]) {
            addFourRows(row, source.bytesPerLine / sizeof(Sample), weights + tap, sums, samples);
            tap += 3;
        } else {
            addRow(row, weights[tap], sums, samples);
        }
    }
}

template <typename Sample>
static void resample(const ZOV_BITMAP &source, const ZOV_BITMAP &target, int method, ZovProgress *progress)
{
    constexpr size_t spare = 8; // what the sideways filters read beyond the row, with weight 0
    const ZovResizeWeights columns(source.width, target.width, method), rows(source.height, target.height, method);
    const size_t channels = source.components;
    const bool fewLevels = source.type == ZOV_GREY && source.bitsPerComponent == 8 && source.colorsUsed > 1;
    const int top = fewLevels ? source.colorsUsed - 1 : (1 << source.bitsPerComponent) - 1;
    const int64_t workPerRow = (int64_t(source.width) * rows.stride + int64_t(target.width) * columns.stride) / 2;
    const std::vector<uint8_t> transparent = findTransparentRows<Sample>(source);

    zovParallelRows(target.height, workPerRow, [&](int first, int end) {
        std::vector<float> blended(source.width * channels + spare), filtered(target.width * channels + spare);
        for (int y = first; y < end && !progress->advance(1); ++y) {
            const bool opaque = !std::memchr(&transparent[rows.first[y]], 1, rows.count[y]);
            const int alphaOffset = opaque ? -1 : alphaOffsetOf(source);
            blendRows<Sample>(source, rows, y, alphaOffset, blended.data());
            if (channels == 1)
                filterGreys(blended.data(), columns, filtered.data());
            else
                filterColors(blended.data(), channels, columns, filtered.data());
            if (alphaOffset >= 0)
                divideByAlpha(filtered.data(), target.width, alphaOffset);
            storeRow(filtered.data(), reinterpret_cast<Sample *>(zovRow(&target, y)), target.width * channels, top);
        }
    });
}

static int nearestOf(int target, int sourceSize, int targetSize)
{
    return int((2 * int64_t(target) + 1) * sourceSize / (2 * int64_t(targetSize)));
}

template <size_t Size>
static void pickPixels(const uint8_t *in, const std::vector<int> &columns, uint8_t *out)
{
    for (const int x : columns) {
        std::memcpy(out, in + x * Size, Size);
        out += Size;
    }
}

static void pickBits(const uint8_t *in, const std::vector<int> &columns, uint8_t *out)
{
    for (int x = 0; x < int(columns.size()); ++x)
        zovOrPixelBit(out, x, zovGetPixelBit(in, columns[x]));
}

static auto pickerOf(const ZOV_BITMAP &bitmap)
{
    switch (bitmap.type == ZOV_BINARY ? 0 : bitmap.bytesPerPixel) {
    case 0:
        return &pickBits;
    case 1:
        return &pickPixels<1>;
    case 2:
        return &pickPixels<2>;
    case 3:
        return &pickPixels<3>;
    case 4:
        return &pickPixels<4>;
    case 6:
        return &pickPixels<6>;
    default:
        return &pickPixels<8>;
    }
}

static void pickNearest(const ZOV_BITMAP &source, const ZOV_BITMAP &target)
{
    std::vector<int> columns(target.width);
    for (int x = 0; x < target.width; ++x)
        columns[x] = nearestOf(x, source.width, target.width);
    const auto pick = pickerOf(target);
    zovParallelRows(target.height, target.width, [&](int first, int end) {
        for (int y = first; y < end; ++y)
            pick(zovRow(&source, nearestOf(y, source.height, target.height)), columns, zovRow(&target, y));
    });
}

static int resize(
    const ZOV_BITMAP &source, ZOV_BITMAP *result, int width, int height, int method, ZovProgress *progress)
{
    if (!source.data || width < 1 || height < 1 || method < ZOV_RESIZE_TRIANGLE || method > ZOV_RESIZE_LANCZOS2)
        return ZOV_BAD_ARGUMENT;
    if (width == source.width && height == source.height)
        return zovCloneBitmap(&source, result);
    if (const int mode = method == ZOV_RESIZE_NEAREST ? 0 : zovDepthForMixing(&source)) {
        ZovScopedBitmap mixable;
        if (int status = zovChangeColorDepth(const_cast<ZOV_BITMAP *>(&source), &mixable, mode))
            return status;
        return resize(mixable, result, width, height, method, progress);
    }
    if (int status = zovAllocateBitmapLike(result, &source, width, height))
        return status;
    progress->start(height);
    return zovGuarded([&] {
        if (method == ZOV_RESIZE_NEAREST)
            pickNearest(source, *result);
        else if (source.bitsPerComponent > 8)
            resample<uint16_t>(source, *result, method, progress);
        else
            resample<uint8_t>(source, *result, method, progress);
        return progress->status();
    });
}

int zovResize(ZOV_BITMAP *source, ZOV_BITMAP *target, int width, int height, int method)
{
    ZovScopedBitmap result;
    ZovProgress unheard(nullptr, nullptr);
    if (int status = resize(*source, &result, width, height, method, &unheard))
        return status;
    if (int status = zovRestoreType(&result, source))
        return status;
    zovDeliverBitmap(&result, source, target);
    return ZOV_OK;
}

int zovResizeWithCallback(
    ZOV_BITMAP *source, ZOV_BITMAP *target, int width, int height, ZOV_PROGRESS callback, void *data)
{
    ZovScopedBitmap result;
    ZovProgress progress(callback, data);
    if (int status = resize(*source, &result, width, height, ZOV_RESIZE_TRIANGLE, &progress))
        return status;
    zovDeliverBitmap(&result, source, target);
    return ZOV_OK;
}
