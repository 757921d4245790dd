// Small facts about a bitmap's pixels, for the library and for those who walk its rows themselves.
#pragma once

#include "libzov/core/zovbitmap.h"

// 0 for what is no pixel type.
inline int zovComponentsOf(int type)
{
    switch (type) {
    case ZOV_BINARY:
    case ZOV_GREY:
    case ZOV_COLORS:
        return 1;
    case ZOV_RGB:
    case ZOV_BGR:
        return 3;
    case ZOV_RGBA:
    case ZOV_ABGR:
    case ZOV_BGRA:
    case ZOV_ARGB:
    case ZOV_CMYK:
        return 4;
    default:
        return 0;
    }
}

inline bool zovHasTransparentColors(const ZOV_BITMAP *bitmap)
{
    return bitmap->type == ZOV_COLORS
        && (bitmap->transparentIndex >= 0 || (bitmap->colorMap && bitmap->colorMap->hasAlpha));
}

// Between rows of black and white pixels. The target's other bits stay.
inline void zovCopyBits(const uint8_t *from, int fromX, uint8_t *to, int toX, int count)
{
    for (; count > 0 && toX % 8; --count)
        zovSetPixelBit(to, toX++, zovGetPixelBit(from, fromX++));
    const int shift = fromX % 8;
    for (; count >= 8; count -= 8, fromX += 8, toX += 8) {
        const uint8_t *bytes = from + fromX / 8;
        to[toX / 8] = shift ? uint8_t(bytes[0] << shift | bytes[1] >> (8 - shift)) : bytes[0];
    }
    for (; count > 0; --count)
        zovSetPixelBit(to, toX++, zovGetPixelBit(from, fromX++));
}
