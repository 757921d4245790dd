#include "items/templates/openlocationcode.h"

#include <cmath>

static const char alphabet[] = "23456789CFGHJMPQRVWX";
constexpr int base = 20;
constexpr int pairDigits = 10;
constexpr int maxDigits = 15;
constexpr int digitsBeforeSeparator = 8;
constexpr int gridRows = 5;
constexpr int gridColumns = 4;
constexpr double latitudeSteps = 2.5e7; // in one degree, at the finest length
constexpr double longitudeSteps = 8.192e6;

QString encodeOpenLocationCode(double latitude, double longitude, int length)
{
    if (!std::isfinite(latitude) || !std::isfinite(longitude))
        return QString();
    length = qBound(0, length, maxDigits);
    latitude = qBound(-90.0, latitude, 90.0);
    if (latitude == 90)
        latitude -= openLocationCodePrecision(length) / 2;
    longitude = std::fmod(longitude, 360);
    longitude += longitude < -180 ? 360 : longitude >= 180 ? -360 : 0;

    auto row = qint64(latitude * latitudeSteps + 90 * latitudeSteps);
    auto column = qint64(longitude * longitudeSteps + 180 * longitudeSteps);
    QString digits(maxDigits, '0');
    for (int i = maxDigits - 1; i >= pairDigits; --i, row /= gridRows, column /= gridColumns)
        digits[i] = alphabet[row % gridRows * gridColumns + column % gridColumns];
    for (int i = pairDigits - 2; i >= 0; i -= 2, row /= base, column /= base) {
        digits[i] = alphabet[row % base];
        digits[i + 1] = alphabet[column % base];
    }
    return digits.left(length).leftJustified(digitsBeforeSeparator, '0').insert(digitsBeforeSeparator, '+');
}

QString encodeOpenLocationCodeDefault(double latitude, double longitude)
{
    return encodeOpenLocationCode(latitude, longitude, pairDigits);
}

double openLocationCodePrecision(int length)
{
    if (length <= pairDigits)
        return std::pow(base, 2 - length / 2);
    return std::pow(base, -3) / std::pow(gridRows, length - pairDigits);
}
