/*
 * Fills an 8 by 8 matrix of thresholds by sorting its cells by rank, so that every pattern spreads
 * evenly whatever its ranks are.
 */
#include "libzov/core/pixels/dithering.h"

#include "libzov/core/zovbitmap.h"

#include <cmath>

// The lower a cell's rank, the longer it stays dark.
static double rankOf(int dithering, int x, int y)
{
    const double u = (x + 0.5) * M_PI / 4, v = (y + 0.5) * M_PI / 4;
    if (dithering == ZOV_DITHER_HALFTONE_45)
        return std::cos(u) * std::cos(v);
    if (dithering == ZOV_DITHER_HALFTONE_90)
        return std::cos(u) + std::cos(v);
    // The lowest bits weigh most, which keeps neighbours far apart: x = 1, y = 0 ranks 32.
    int bayer = 0;
    for (int bit = 0; bit < 3; ++bit)
        bayer = bayer << 2 | ((x ^ y) >> bit & 1) << 1 | (y >> bit & 1);
    return bayer;
}

ZovDitherPattern::ZovDitherPattern(int dithering)
{
    constexpr int cells = side * side;
    const bool patterned = dithering >= ZOV_DITHER_ORDERED && dithering <= ZOV_DITHER_HALFTONE_90;
    std::array<std::pair<long, int>, cells> ranked;
    // Rounding makes equal cosines tie, and then the cell number decides.
    for (int cell = 0; cell < cells; ++cell)
        ranked[cell] = { std::lround(1000 * rankOf(dithering, cell % side, cell / side)), cell };
    std::sort(ranked.begin(), ranked.end());
    for (int place = 0; place < cells; ++place) {
        const int cell = ranked[place].second;
        // From 1 at place 0 to 253 at place 63.
        thresholds[cell / side][cell % side] = patterned ? (2 * place + 1) * 255 / (2 * cells) : 127;
    }
}
