#include "libzov/ops/effects/cellnoise.h"
#include "libzov/ops/random.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <cstdint>

using ops::Random;

void zovInitGradientNoise(ZOV_CELL_NOISE *noise)
{
    Random &random = Random::ofThread();
    const auto component = [&] { return ((random.next() & 511) - 256) / 256.f; };
    ZOV_GRADIENT_NOISE &tables = noise->gradient;
    for (int i = 0; i < 256; ++i) {
        float x, y, length;
        do {
            x = component();
            y = component();
            length = std::sqrt(x * x + y * y);
        } while (length == 0);
        tables.permutation[i] = i;
        tables.gradients[i][0] = x / length;
        tables.gradients[i][1] = y / length;
    }
    for (int i = 255; i >= 0; --i)
        std::swap(tables.permutation[i], tables.permutation[random.next() & 255]);
}

float zovGradientNoise(const ZOV_GRADIENT_NOISE *tables, float x, float y)
{
    x += 4096;
    y += 4096;
    const int64_t left = int64_t(x), top = int64_t(y);
    const float inX = x - left, inY = y - top;
    const auto corner = [&](int dx, int dy) {
        const float *gradient
            = tables->gradients[tables->permutation[(tables->permutation[(left + dx) & 255] + top + dy) & 255]];
        return (inX - dx) * gradient[0] + (inY - dy) * gradient[1];
    };
    const auto ease = [](float t, float from, float to) { return from + t * t * (3 - 2 * t) * (to - from); };
    return 1.5f * ease(inY, ease(inX, corner(0, 0), corner(1, 0)), ease(inX, corner(0, 1), corner(1, 1)));
}

namespace {

// A cell, and the position that is searched for as seen from its corner.
struct Cell {
    int x, y;
    float queryX, queryY;
};

} // namespace

static float fraction(Random &random)
{
    return random.next() % 32000 / 32000.f;
}

static void offer(ZOV_CELL_NOISE &noise, ZOV_CELL_NOISE::Feature feature)
{
    for (int i = 0; i < 3; ++i) {
        if (feature.distance < noise.nearest[i].distance) {
            std::copy_backward(noise.nearest + i, noise.nearest + 2, noise.nearest + 3);
            noise.nearest[i] = feature;
            return;
        }
    }
}

// Turns 13 random bits into a count with Poisson's distribution and the mean 2.5.
static int pointCount(int bits)
{
    static const auto counts = [] {
        std::array<uint8_t, 8192> table;
        table.fill(9);
        float term = std::exp(-2.5f), sum = 0;
        for (int count = 0, start = 0; count < 9; term *= 2.5f / ++count) {
            const int end = int((sum += term) * table.size());
            std::fill(table.begin() + start, table.begin() + end, count);
            start = end;
        }
        return table;
    }();
    return counts[bits & 0x1FFF];
}

static void visitScattered(ZOV_CELL_NOISE &noise, const Cell &cell)
{
    Random random(uint32_t(cell.x) * 571 + uint32_t(cell.y) * 23);
    for (int count = pointCount(random.next()); count > 0; --count) {
        const float x = fraction(random), y = fraction(random);
        offer(noise, { std::abs(cell.queryX - x) + std::abs(cell.queryY - y), cell.x + x, cell.y + y });
    }
}

static void offerPoint(ZOV_CELL_NOISE &noise, const Cell &cell, float x, float y, float weight)
{
    const float dx = (cell.queryX - x) * weight, dy = (cell.queryY - y) * weight;
    offer(noise, { std::sqrt(dx * dx + dy * dy), cell.x + x, cell.y + y });
}

static bool shakes(const ZOV_CELL_NOISE &noise)
{
    return noise.jitter > 0.001f;
}

static void offerShaken(ZOV_CELL_NOISE &noise, const Cell &cell, float x, float y, float weight = 1)
{
    if (shakes(noise)) {
        const float along = (cell.y + y) * 271;
        x += noise.jitter * zovGradientNoise(&noise.gradient, (cell.x + x) * 271, along);
        y += noise.jitter * zovGradientNoise(&noise.gradient, (cell.x + x) * 271 + 89, along + 137);
    }
    offerPoint(noise, cell, x, y, weight);
}

static void visitRegular(ZOV_CELL_NOISE &noise, const Cell &cell)
{
    Random random(uint32_t(cell.x) * 571 + uint32_t(cell.y) * 23);
    switch (noise.shape) {
    case ZOV_CELL_NOISE::Square: {
        const auto middle = [&] { return shakes(noise) ? (fraction(random) - 0.5f) * noise.jitter + 0.5f : 0.5f; };
        const float x = middle(), y = middle();
        return offerPoint(noise, cell, x, y, 1);
    }
    case ZOV_CELL_NOISE::Hexagonal:
        return offerShaken(noise, cell, 0.75f, cell.x & 1 ? 0.5f : 0);
    case ZOV_CELL_NOISE::Octagonal:
        offerShaken(noise, cell, 0.207f, 0.207f);
        return offerShaken(noise, cell, 0.707f, 0.707f, 1.6f);
    case ZOV_CELL_NOISE::Triangular:
        offerShaken(noise, cell, cell.y & 1 ? 0.75f : 0.25f, 0.35f);
        return offerShaken(noise, cell, cell.y & 1 ? 0.25f : 0.75f, 0.65f);
    default:
        for (int count = pointCount(random.next()); count > 0; --count)
            offerPoint(noise, cell, 0, 0, 1);
    }
}

// A neighbouring cell is visited only while a point in it could be among the three nearest.
template <typename Visit>
static void search(ZOV_CELL_NOISE &noise, float x, float y, Visit visit)
{
    std::fill_n(noise.nearest, 3, ZOV_CELL_NOISE::Feature{ FLT_MAX, x, y });
    const int cellX = int(x), cellY = int(y);
    const float inX = x - cellX, inY = y - cellY;
    const float &third = noise.nearest[2].distance;
    const auto visitColumn = [&](int dx) {
        visit(noise, { cellX + dx, cellY, inX - dx, inY });
        if (inY < third)
            visit(noise, { cellX + dx, cellY - 1, inX - dx, inY + 1 });
        if (1 - inY < third)
            visit(noise, { cellX + dx, cellY + 1, inX - dx, inY - 1 });
    };
    visitColumn(0);
    if (inX < third)
        visitColumn(-1);
    if (1 - inX < third)
        visitColumn(1);
}

void zovCellNoise(ZOV_CELL_NOISE *noise, float x, float y)
{
    search(*noise, x, y, visitRegular);
}

void zovCellNoiseRandom(ZOV_CELL_NOISE *noise, float x, float y)
{
    search(*noise, x, y, visitScattered);
}
