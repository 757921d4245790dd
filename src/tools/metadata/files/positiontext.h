// Positions on the globe as people read and write them. `letters` are those of the two halves, "NS" or "EW".
#pragma once

#include <QString>

#include <optional>

// N48°51'23.76"
QString sexagesimalText(double degrees, const char *letters, int decimals = 2);
// Also 48° 51′ 24″ N, N48 51.396, 48°51.396' and -48,8566.
std::optional<double> degreesOf(const QString &text, const char *letters);

struct Position {
    double latitude, longitude;
    std::optional<double> altitude;
};

// Two angles, as web maps copy them, and perhaps an altitude. Also a "geo:" link.
std::optional<Position> positionOf(const QString &text);
