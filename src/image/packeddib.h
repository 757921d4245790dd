// A picture as a packed device-independent bitmap, the form that other programs and add-ons take:
// a 40-byte header, the palette, then the rows from the bottom up.
#pragma once

#include <QByteArray>

struct ZOV_BITMAP;

// Empty when that fails.
QByteArray packedDibFromBitmap(const ZOV_BITMAP *bitmap);
