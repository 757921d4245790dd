// What happens to colours on their way to the screen: the gamma curve and the transform from the
// image's profile to the display's. Tables and transforms may be used by several threads at once.
#pragma once

#include <QImage>
#include <QVector>
#include <array>

class Bitmap;
struct ZOV_METADATA_BLOCK;

// A Little CMS transform from 8-bit BGRA to 8-bit BGRA, or null.
using ColorTransform = void *;

// Null when the image, or the settings, ask for none.
ColorTransform createDisplayTransform(const Bitmap &bitmap);
// From sRGB to the profile of an image with these metadata, for what is painted into it. Null when it has none, or one
// of greys or inks.
ColorTransform createPaintTransform(const ZOV_METADATA_BLOCK *metadata);
void deleteDisplayTransform(ColorTransform transform);
// In place; alpha stays.
void applyDisplayTransform(ColorTransform transform, QRgb *pixels, int count);

class GammaTable {
public:
    GammaTable() = default;
    // Stays inactive for a gamma within `tolerance` of 1, or next to 0.
    GammaTable(double gamma, double tolerance);

    bool isActive() const { return active; }
    void apply(QRgb *pixels, int count) const;

private:
    std::array<uchar, 256> table = {};
    bool active = false;
};

// The 256 colours that the bytes of a grey or colour-map image stand for; unused greys are 0.
QVector<QRgb> indexColors(const Bitmap &bitmap, bool useTransparentIndex);

// From the library's three or four bytes (red, green, blue, alpha) to Qt's words.
void packPixels(const uchar *source, int bytesPerPixel, bool keepAlpha, QRgb *target, int count);

// Two by two squares of `size` pixels, a dark one first, to show through transparent images.
QImage checkerTile(const QColor &light, const QColor &dark, int size);
