// The plus code of a position in decimal degrees, south and west negative.
#pragma once

#include <QString>

// At most 15 digits; empty for a position that is not finite.
QString encodeOpenLocationCode(double latitude, double longitude, int length);
// Ten digits: an area of about 14 metres.
QString encodeOpenLocationCodeDefault(double latitude, double longitude);
// The height in degrees of the area that a code of this length names.
double openLocationCodePrecision(int length);
