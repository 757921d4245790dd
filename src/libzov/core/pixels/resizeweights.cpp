#include "libzov/core/pixels/resizeweights.h"

#include "libzov/core/zovbitmap.h"

#include <algorithm>
#include <cmath>

namespace {

struct Kernel {
    double support;
    double (*weight)(double distance); // for distances from 0 to the support
};

} // namespace

static double sinc(double x)
{
    return x == 0 ? 1 : std::sin(M_PI * x) / (M_PI * x);
}

static double cubic(double x, double b, double c)
{
    if (x < 1)
        return ((12 - 9 * b - 6 * c) * x * x * x + (-18 + 12 * b + 6 * c) * x * x + 6 - 2 * b) / 6;
    return ((-b - 6 * c) * x * x * x + (6 * b + 30 * c) * x * x - (12 * b + 48 * c) * x + 8 * b + 24 * c) / 6;
}

// No weight function means averaging by coverage.
static Kernel kernelOf(int method)
{
    switch (method) {
    case ZOV_RESIZE_HERMITE:
        return { 1, [](double x) { return cubic(x, 0, 0); } };
    case ZOV_RESIZE_GAUSSIAN:
        return { 1.25, [](double x) { return std::exp(-2 * x * x); } };
    case ZOV_RESIZE_BELL:
        return { 1.5, [](double x) { return x < 0.5 ? 0.75 - x * x : (x - 1.5) * (x - 1.5) / 2; } };
    case ZOV_RESIZE_BSPLINE:
        return { 2, [](double x) { return cubic(x, 1, 0); } };
    case ZOV_RESIZE_MITCHELL:
        return { 2, [](double x) { return cubic(x, 1. / 3, 1. / 3); } };
    case ZOV_RESIZE_LANCZOS:
        return { 3, [](double x) { return sinc(x) * sinc(x / 3); } };
    case ZOV_RESIZE_HANNING:
        return { 1, [](double x) { return 0.5 + 0.5 * std::cos(M_PI * x); } };
    case ZOV_RESIZE_CUBIC:
        return { 2, [](double x) { return cubic(x, 0, 0.5); } };
    case ZOV_RESIZE_LANCZOS2:
        return { 2, [](double x) { return sinc(x) * sinc(x / 2); } };
    default:
        return { 0.5, nullptr };
    }
}

ZovResizeWeights::ZovResizeWeights(int sourceSize, int targetSize, int method)
    : first(targetSize)
    , count(targetSize)
{
    const Kernel kernel = kernelOf(method);
    const double step = double(sourceSize) / targetSize;
    // A target pixel covers at least one source pixel, so enlarging by coverage is bilinear.
    const double scale = std::max(step, 1.0);
    const double radius = kernel.support * scale;
    const double reach = kernel.weight ? radius : radius + 0.5;
    stride = (int(std::min<double>(2 * reach + 1, sourceSize)) + 3) / 4 * 4;
    weights.resize(size_t(targetSize) * stride);

    const auto inside = [sourceSize](int64_t pixel) { return int(std::clamp<int64_t>(pixel, 0, sourceSize - 1)); };
    for (int target = 0; target < targetSize; ++target) {
        const double centre = (target + 0.5) * step - 0.5;
        const int64_t low = int64_t(std::floor(centre - reach)) + 1, high = int64_t(std::ceil(centre + reach)) - 1;
        first[target] = inside(low);
        count[target] = std::min(inside(high) - inside(low) + 1, stride);
        float *own = &weights[size_t(target) * stride];
        double sum = 0;
        for (int64_t pixel = low; pixel <= high; ++pixel) {
            const double distance = std::abs(pixel - centre);
            const double weight = kernel.weight ? kernel.weight(distance / scale) : std::min(reach - distance, 1.0);
            own[std::min(inside(pixel) - first[target], stride - 1)] += float(weight);
            sum += weight;
        }
        for (int i = 0; i < count[target]; ++i)
            own[i] = float(own[i] / sum);
    }
}
