// Rectangles that follow a turned picture.
#pragma once

#include <QRectF>

// From the stored pixels to the upright picture, whose `orientation` is an EXIF value. `size` is that of the stored
// ones; without it the rectangles are relative, from 0 to 1.
QRectF turnedRect(const QRectF &rect, int orientation, const QSizeF &size = { 1, 1 });
// The orientation that turns back.
int reversedOrientation(int orientation);
