// Tone tables from a cubic spline through control points.
#include "libzov/ops/color/tables.h"
#include "libzov/ops/operation.h"

#include <vector>

using namespace ops;

// The B-spline's control values: b[i - 1] + 4 b[i] + b[i + 1] = 6 y[i], with the ends on the curve.
// Samples follow one another in the table whatever their x, so only y is needed.
static std::vector<double> controlValues(const ZOV_POINT *points, int count)
{
    std::vector<double> values(count), factors(count);
    values.front() = points[0].y;
    values.back() = points[count - 1].y;
    for (int i = 1; i < count - 1; ++i) {
        factors[i] = 1 / (4 - factors[i - 1]);
        values[i] = (6.0 * points[i].y - values[i - 1]) * factors[i];
    }
    for (int i = count - 2; i > 0; --i)
        values[i] -= factors[i] * values[i + 1];
    return values;
}

static double bezier(double start, double first, double second, double end, double t)
{
    const double u = 1 - t;
    return u * u * u * start + 3 * u * u * t * first + 3 * u * t * t * second + t * t * t * end;
}

static int sampleSpline(const ZOV_POINT *points, int count, uint8_t *table)
{
    const std::vector<double> b = controlValues(points, count);
    int64_t entry = points[0].x;
    for (int k = 0; k + 1 < count; ++k) {
        const int64_t samples = std::max<int64_t>(std::abs(int64_t(points[k + 1].x) - points[k].x), 1);
        for (int64_t i = std::max<int64_t>(-entry, 0); i < samples && entry + i < 256; ++i) {
            const double t = double(i) / samples;
            const double y = count == 2
                ? (1 - t) * points[0].y + t * points[1].y
                : bezier(points[k].y, (2 * b[k] + b[k + 1]) / 3, (b[k] + 2 * b[k + 1]) / 3, points[k + 1].y, t);
            table[entry + i] = truncateToByte(y + 0.5);
        }
        entry += samples;
    }
    return 0;
}

void zovCurveToLut(const ZOV_POINT *points, int count, uint8_t *table)
{
    if (count > 0) {
        applyStep(table, tableOf([&](int x) { return points[x < points[0].x ? 0 : count - 1].y; }), true);
        if (!zovGuarded([&] { return sampleSpline(points, count, table); }))
            return;
    }
    applyStep(table, identityTable(), true);
}

void zovApplyCurveToLut(const ZOV_POINT *points, int count, uint8_t *table, bool replace)
{
    Table curve = {};
    zovCurveToLut(points, count, curve.data());
    applyStep(table, curve, replace);
}

void zovApplyCurveToLuts(const ZOV_POINT *points, int count, uint8_t *tables, bool replace)
{
    for (int channel = 0; channel < 3; ++channel)
        zovApplyCurveToLut(points, count, tables + 256 * channel, replace);
}
