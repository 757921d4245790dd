/*
 * Turns tone curves into byte tables and into script text and back. CurveSpline solves for the
 * second derivatives once, when built, and at() then only evaluates; fillTable() samples it at the
 * 256 input levels. The spline needs points ordered by x, so whoever changes or reads a curve
 * sorts it first.
 */
#include "tools/actions/curvetables.h"

#include <QStringList>

#include <algorithm>
#include <cmath>

constexpr float sameX = 0.0001f;

CurveSpline::CurveSpline(const ToneCurve &curve, float width, float height)
{
    for (const CurvePoint &point : curve) {
        const float pointX = float(point.x) * width;
        // Two points with the same x would make an interval of width 0, by which the code below
        // divides.
        if (!x.empty() && std::abs(pointX - x.back()) <= sameX)
            continue;
        x.push_back(pointX);
        y.push_back(float(point.y) * height);
    }

    const int count = int(x.size());
    secondDerivative.assign(count, 0);
    std::vector<float> rest(count, 0);
    // Forward half of solving a tridiagonal system. Until the backward loop, secondDerivative
    // holds elimination factors rather than derivatives. Both ends keep 0, which makes the spline
    // a natural one.
    for (int i = 1; i < count - 1; ++i) {
        const float share = (x[i] - x[i - 1]) / (x[i + 1] - x[i - 1]);
        const float pivot = share * secondDerivative[i - 1] + 2;
        secondDerivative[i] = (share - 1) / pivot;
        const float bend = (y[i + 1] - y[i]) / (x[i + 1] - x[i]) - (y[i] - y[i - 1]) / (x[i] - x[i - 1]);
        rest[i] = (6 * bend / (x[i + 1] - x[i - 1]) - share * rest[i - 1]) / pivot;
    }
    for (int i = count - 2; i >= 0; --i)
        secondDerivative[i] = secondDerivative[i] * secondDerivative[i + 1] + rest[i];
}

float CurveSpline::at(float position) const
{
    // Outside the points the outermost interval goes on.
    const auto next = std::upper_bound(x.begin() + 1, x.end() - 1, position);
    const int high = int(next - x.begin()), low = high - 1;
    const float width = x[high] - x[low];
    const float a = (x[high] - position) / width, b = (position - x[low]) / width;
    return a * y[low] + b * y[high]
        + ((a * a * a - a) * secondDerivative[low] + (b * b * b - b) * secondDerivative[high]) * width * width / 6;
}

void sortCurve(ToneCurve *curve)
{
    std::stable_sort(curve->begin(), curve->end(), [](const CurvePoint &a, const CurvePoint &b) { return a.x < b.x; });
}

static void fillTable(uchar *table, const ToneCurve &curve)
{
    const CurveSpline spline(curve, 255, 255);
    // A spline can swing beyond its points, so the value is bounded before the cast, which would
    // otherwise wrap. A curve without two distinct points gives the identity.
    for (int i = 0; i < 256; ++i)
        table[i] = spline.isValid() ? uchar(std::min(255.0f, std::max(0.0f, spline.at(float(i))))) : uchar(i);
}

void curvesToLookupTables(uchar *tables, const std::vector<ToneCurve> &curves)
{
    if (curves.size() != 1 && curves.size() != 3)
        return;
    for (int channel = 0; channel < 3; ++channel)
        fillTable(tables + channel * 256, curves[curves.size() == 1 ? 0 : channel]);
}

QString curveToText(const ToneCurve &curve)
{
    QString text;
    for (const CurvePoint &point : curve)
        text += QString("%1,%2,").arg(point.x).arg(point.y);
    return text;
}

ToneCurve curveFromText(const QString &text)
{
    // The comma that curveToText() leaves at the end makes no extra part, and a number without a
    // partner is dropped. Empty text gives an empty curve.
    const QStringList numbers = text.split(',', Qt::SkipEmptyParts);
    ToneCurve curve;
    for (int i = 0; i + 1 < numbers.size(); i += 2)
        curve.push_back({ numbers[i].toDouble(), numbers[i + 1].toDouble() });
    sortCurve(&curve);
    return curve;
}
