// Tone curves as points, and the tables that they become. Plain values for any thread.
#pragma once

#include <QString>

#include <vector>

// Both run from 0 to 1: x from dark to bright input, y from dark to bright output.
struct CurvePoint {
    double x, y;
};

using ToneCurve = std::vector<CurvePoint>; // ordered by x

void sortCurve(ToneCurve *curve);

// A natural cubic spline.
class CurveSpline {
public:
    // In the units of the result. Of points with the same x only the first counts.
    CurveSpline(const ToneCurve &curve, float width, float height);

    // Needs two points with different x.
    bool isValid() const { return x.size() > 1; }
    float at(float position) const;

private:
    std::vector<float> x, y, secondDerivative;
};

// Three tables of 256 bytes for red, green and blue, from one curve for all or from three. Any other number of
// curves leaves the tables alone; a curve of fewer than two points changes nothing.
void curvesToLookupTables(uchar *tables, const std::vector<ToneCurve> &curves);

// As scripts hold a curve: "x,y,x,y,".
QString curveToText(const ToneCurve &curve);
ToneCurve curveFromText(const QString &text);
