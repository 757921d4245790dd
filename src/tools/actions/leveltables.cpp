/*
 * Turns levels into byte tables, each value going through the levels for all colours first and
 * then through those of its own colour.
 */
#include "tools/actions/leveltables.h"

#include <cmath>

static uchar levelled(int value, const LevelsChannel &levels)
{
    // Where both ends are the same level, that level counts as high.
    double share = levels.inHigh == levels.inLow ? value >= levels.inHigh
                                                 : double(value - levels.inLow) / (levels.inHigh - levels.inLow);
    share = qBound(0.0, share, 1.0);
    // The exponent is the inverse: with gamma 2 a share of 0.25 becomes 0.5. Skipping tiny gammas
    // avoids a division by zero.
    if (levels.gamma > 0.01)
        share = std::pow(share, 1 / levels.gamma);
    return uchar(qBound(0, int((levels.outHigh - levels.outLow) * share + levels.outLow), 255));
}

void levelsToLookupTables(uchar *tables, const LevelsChannel *channels)
{
    for (int color = 0; color < 3; ++color) {
        for (int value = 0; value < 256; ++value)
            tables[256 * color + value] = levelled(levelled(value, channels[0]), channels[color + 1]);
    }
}
