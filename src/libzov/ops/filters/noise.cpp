// Random noise of four distributions.
#include "libzov/ops/operation.h"
#include "libzov/ops/random.h"

using namespace ops;

static double fraction(Random &random)
{
    return random.next() / double(Random::maximum);
}

static double gaussian(int value, double amount, double u, Random &random)
{
    const double radius = std::sqrt(-2 * std::log(u)), angle = fraction(random) * 2 * pi;
    return value + radius * std::cos(angle) * std::sqrt(value) * amount + radius * std::sin(angle) * 20;
}

static double laplacian(int value, double amount, double u)
{
    if (u <= 0.5)
        return value + amount * std::log(2 * u);
    return 1 - u <= 0.00001 ? value + 255 : value - amount * std::log(2 * (1 - u));
}

static double poisson(int value, double amount, double u, Random &random)
{
    // For a larger mean the limit below underflows. The distribution is a normal one long before.
    constexpr double largestCountedMean = 700;
    if (amount <= 0)
        return value;
    if (amount * value > largestCountedMean)
        return value + std::sqrt(-2 * std::log(u) * value / amount) * std::cos(fraction(random) * 2 * pi);
    int events = 0;
    for (const double limit = std::exp(-amount * value); u > limit; ++events)
        u *= fraction(random);
    return events / amount;
}

static double noisy(int value, double amount, int kind, Random &random)
{
    const double drawn = fraction(random), u = drawn > 0 ? drawn : 1;
    switch (kind) {
    case ZOV_NOISE_GAUSSIAN:
        return gaussian(value, amount, u, random);
    case ZOV_NOISE_LAPLACIAN:
        return laplacian(value, amount, u);
    case ZOV_NOISE_POISSON:
        return poisson(value, amount, u, random);
    default:
        return value + (u - 0.5) * amount;
    }
}

int zovAddNoise(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, double amount, int kind)
{
    const Random seed = Random::reseeded();
    return editRows(source, target, region, Form::Values, [=](ZOV_BITMAP &bitmap, int x, int y, int count) {
        const Layout layout(bitmap);
        Random random = seed.forRow(y);
        for (uint8_t *pixel = pixelOf(bitmap, x, y); count > 0; --count, pixel += layout.size) {
            for (int k = 0; k < layout.size; ++k) {
                if (k != layout.alpha)
                    pixel[k] = truncateToByte(noisy(pixel[k], amount, kind, random));
            }
        }
    });
}

int zovAddNoiseUniform(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, double amount)
{
    return zovAddNoise(source, target, region, amount, ZOV_NOISE_UNIFORM);
}

int zovAddNoiseGaussian(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, double amount)
{
    return zovAddNoise(source, target, region, amount, ZOV_NOISE_GAUSSIAN);
}

int zovAddNoiseLaplacian(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, double amount)
{
    return zovAddNoise(source, target, region, amount, ZOV_NOISE_LAPLACIAN);
}

int zovAddNoisePoisson(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, double amount)
{
    return zovAddNoise(source, target, region, amount, ZOV_NOISE_POISSON);
}
