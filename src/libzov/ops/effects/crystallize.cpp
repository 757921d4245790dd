// Flat cells around the feature points of a cellular noise.
#include "libzov/ops/effects/cellnoise.h"
#include "libzov/ops/operation.h"

using namespace ops;

// Keeps the positions positive, where truncation finds their cell.
constexpr float planeOffset = 1000;

// 0 on the border between two cells, 1 well inside one.
static float insideness(const ZOV_CELL_NOISE &noise, float edge)
{
    const float depth = (noise.nearest[1].distance - noise.nearest[0].distance) / edge;
    if (edge <= 0.01f || !(depth < edge))
        return 1;
    const float t = depth / edge;
    return t * t * (3 - 2 * t);
}

static void drawRow(
    const ZOV_BITMAP &in, ZOV_BITMAP &out, int y, ZOV_CELL_NOISE noise, float scale, float edge, bool fade)
{
    const Layout layout(in);
    const auto pixelAt = [&](const ZOV_CELL_NOISE::Feature &feature) {
        return pixelOf(in, nearestIndex((feature.x - planeOffset) * scale, in.width),
            nearestIndex((feature.y - planeOffset) * scale, in.height));
    };
    const auto search = noise.shape == ZOV_CELL_NOISE::Scattered ? zovCellNoiseRandom : zovCellNoise;
    for (int x = 0; x < in.width; ++x) {
        search(&noise, x / scale + planeOffset, y / scale + planeOffset);
        const uint8_t *own = pixelAt(noise.nearest[0]), *neighbour = pixelAt(noise.nearest[1]);
        const float weight = insideness(noise, edge);
        for (int k = 0; k < layout.size; ++k) {
            const int border = fade ? (own[k] + neighbour[k]) / 2 : k == layout.alpha ? 255 : 0;
            pixelOf(out, x, y)[k] = uint8_t((own[k] - border) * weight + border);
        }
    }
}

int zovCrystallize(
    ZOV_BITMAP *source, ZOV_BITMAP *target, int shape, double scale, double random, double edge, bool fade)
{
    const double cells = std::max(source->width, source->height) / scale;
    if (!(scale > 0 && cells < 1e9 && std::abs(random) < 1e3))
        return ZOV_BAD_ARGUMENT;
    ZOV_CELL_NOISE noise = { shape, float(random), {}, {} };
    zovInitGradientNoise(&noise);
    return render(
        source, target, nullptr, Form::Values, [&](const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area) {
            forRows(
                area, [&](int y) { drawRow(in, out, y, noise, float(scale), float(edge), fade); }, 4 * costly);
        });
}
