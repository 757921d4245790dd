// Between the library's bitmaps and QImage, which the tests use as the independent side.
#pragma once

#include "libzov/core/zov.h"

#include <QImage>

namespace qtpictures {

// As RGBA8888, by a road of its own that shares nothing with the library's conversions.
QImage imageOf(const ZOV_BITMAP &bitmap);
// An RGBA bitmap.
void fill(ZOV_BITMAP *bitmap, const QImage &image);
// Smooth, different in every channel and not symmetric.
QImage gradient(int width, int height, bool withAlpha = false);

// Between single channels, with colours weighted by their alpha; 255 for another size.
struct Difference {
    int largest;
    double mean;
};
Difference difference(const QImage &a, const QImage &b);

// With all metadata, and icons with their masks.
ZOV_LOAD_PARAMS loadParams();
int load(const QString &path, ZOV_BITMAP *bitmap, const ZOV_LOAD_PARAMS &params = loadParams(),
    ZOV_FILEINFO *info = nullptr);

} // namespace qtpictures
