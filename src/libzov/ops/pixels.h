// How the operations look at a bitmap's rows and pixels. Internal to this folder.
#pragma once

#include "libzov/core/zov.h"
#include "libzov/ops/zovops.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstring>
#include <type_traits>

namespace ops {

constexpr double pi = 3.14159265358979323846;
constexpr uint8_t opaqueBlack[] = { 0, 0, 0, 255 };
constexpr uint8_t opaqueWhite[] = { 255, 255, 255, 255 };
constexpr uint8_t clearWhite[] = { 255, 255, 255, 0 };
constexpr uint8_t clearBlack[] = { 0, 0, 0, 0 };

inline double radians(double degrees)
{
    return degrees * pi / 180;
}
inline uint8_t clampByte(int value)
{
    return uint8_t(std::min(std::max(value, 0), 255));
}
inline uint8_t truncateToByte(double value)
{
    return value > 0 ? (value < 255 ? uint8_t(value) : 255) : 0;
}
inline int limitPercent(int value)
{
    return std::clamp(value, -100, 100);
}

// A computed position as an index into `size` entries, whatever its value.
inline int nearestIndex(double position, int size)
{
    return position > 0 ? (position < size ? int(position) : size - 1) : 0;
}

inline bool isBinary(const ZOV_BITMAP &bitmap)
{
    return bitmap.type == ZOV_BINARY;
}
inline bool isGrey(const ZOV_BITMAP &bitmap)
{
    return bitmap.type == ZOV_GREY;
}
inline bool isMapped(const ZOV_BITMAP &bitmap)
{
    return bitmap.type == ZOV_COLORS;
}
inline bool isTrueColor(const ZOV_BITMAP &bitmap)
{
    return bitmap.components >= 3;
}
inline bool hasAlpha(const ZOV_BITMAP &bitmap)
{
    return bitmap.components == 4 && bitmap.type != ZOV_CMYK;
}
inline bool isDeep(const ZOV_BITMAP &bitmap)
{
    return bitmap.bitsPerComponent > 8;
}
inline bool isBottomUp(const ZOV_BITMAP &bitmap)
{
    return bitmap.origin & ZOV_ORIGIN_BOTTOM;
}
inline bool isMirrored(const ZOV_BITMAP &bitmap)
{
    return bitmap.origin & ZOV_ORIGIN_RIGHT;
}

// Whether a clockwise turn of the stored pixels shows as a counter-clockwise one.
inline bool turnsBackwards(const ZOV_BITMAP &bitmap)
{
    return isBottomUp(bitmap) != isMirrored(bitmap);
}

// Such a bitmap stores level numbers, not values.
inline bool hasFewLevels(const ZOV_BITMAP &bitmap)
{
    return isGrey(bitmap) && !isDeep(bitmap) && bitmap.colorsUsed >= 2 && bitmap.colorsUsed < 256;
}

inline int mapSize(const ZOV_BITMAP &bitmap)
{
    return std::clamp<int>(bitmap.colorsUsed, 0, 256);
}
inline ZOV_RECT wholeOf(const ZOV_BITMAP &bitmap)
{
    return { 0, 0, bitmap.width, bitmap.height };
}

// Turns a shown row into a stored one, and back.
inline int storedRow(const ZOV_BITMAP &bitmap, int y)
{
    return isBottomUp(bitmap) ? bitmap.height - 1 - y : y;
}

inline uint8_t *rowOf(const ZOV_BITMAP &bitmap, int y)
{
    return zovRow(&bitmap, y);
}
inline uint8_t *pixelOf(const ZOV_BITMAP &bitmap, int x, int y)
{
    return rowOf(bitmap, y) + ptrdiff_t(x) * bitmap.bytesPerPixel;
}

// Without the padding.
inline size_t rowBytes(const ZOV_BITMAP &bitmap)
{
    return isBinary(bitmap) ? (size_t(bitmap.width) + 7) / 8 : size_t(bitmap.width) * bitmap.bytesPerPixel;
}

struct Rgb {
    int red, green, blue;

    int luminance() const { return zovLuminance(red, green, blue); }
    int sum() const { return red + green + blue; }
    int squaredDistance(Rgb other) const
    {
        const int r = red - other.red, g = green - other.green, b = blue - other.blue;
        return r * r + g * g + b * b;
    }
};

inline Rgb rgbOf(const uint8_t *color)
{
    return { color[0], color[1], color[2] };
}
inline Rgb entryOf(const ZOV_COLORMAP &map, int index)
{
    return { map.red[index], map.green[index], map.blue[index] };
}

inline void setEntry(ZOV_COLORMAP &map, int index, Rgb color)
{
    map.red[index] = uint8_t(color.red);
    map.green[index] = uint8_t(color.green);
    map.blue[index] = uint8_t(color.blue);
}

// Where the channels lie in an 8-bit pixel. A grey pixel reads as three equal values and keeps the blue one.
struct Layout {
    explicit Layout(const ZOV_BITMAP &bitmap)
        : size(bitmap.bytesPerPixel)
    {
        zovGetChannelOffsets(&bitmap, &red, &green, &blue, &alpha);
    }

    Rgb read(const uint8_t *pixel) const { return { pixel[red], pixel[green], pixel[blue] }; }
    void write(uint8_t *pixel, Rgb color) const
    {
        pixel[red] = uint8_t(color.red);
        pixel[green] = uint8_t(color.green);
        pixel[blue] = uint8_t(color.blue);
    }

    int size, red, green, blue, alpha;
};

// Calls `function` with the pixel size as a constant, so that copying a pixel is a move and not a call.
template <typename Function>
void withPixelSize(const ZOV_BITMAP &bitmap, Function function)
{
    switch (bitmap.bytesPerPixel) {
    case 1:
        return function(std::integral_constant<int, 1>());
    case 2:
        return function(std::integral_constant<int, 2>());
    case 3:
        return function(std::integral_constant<int, 3>());
    case 4:
        return function(std::integral_constant<int, 4>());
    case 6:
        return function(std::integral_constant<int, 6>());
    case 8:
        return function(std::integral_constant<int, 8>());
    }
}

using StoredPixel = std::array<uint8_t, 8>;

// The pixel of `bitmap` that comes nearest to a colour; 0 or 0xFF for a binary one.
StoredPixel storedPixel(const ZOV_BITMAP &bitmap, const uint8_t *color);

// These two take every type and depth, and stored rows. They don't clip.
void fillPixels(ZOV_BITMAP &bitmap, int x, int y, int count, const uint8_t *value);
void copyPixels(const ZOV_BITMAP &from, int fromX, int fromY, ZOV_BITMAP &to, int toX, int toY, int count);

} // namespace ops
