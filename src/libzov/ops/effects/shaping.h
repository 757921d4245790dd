// Small functions that shape a number. Internal to this folder.
#pragma once

#include <cmath>

// The remainder in [0, divisor), also of a negative value.
inline float zovFloatMod(float value, float divisor)
{
    const float rest = value - std::trunc(value / divisor) * divisor;
    return rest < 0 ? rest + divisor : rest;
}

// Rises softly from 0 at the first edge to 1 at the second.
inline double zovSmoothStep(double edge0, double edge1, double x)
{
    const double t = (x - edge0) / (edge1 - edge0);
    return t >= 1 ? 1 : t > 0 ? t * t * (3 - 2 * t) : 0;
}

// 0 at whole numbers, 1 halfway between them.
inline float zovTriangleWave(float x)
{
    const float fraction = zovFloatMod(x, 1);
    return fraction < 0.5f ? 2 * fraction : 2 * (1 - fraction);
}
