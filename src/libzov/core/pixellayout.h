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

// Whether a colour of a map, or a level of grey, is transparent.
inline bool zovHasTransparentColors(const ZOV_BITMAP *bitmap)
{
    return !(bitmap->type & ZOV_TRUE_COLOR)
        && (bitmap->transparentIndex >= 0 || (bitmap->colorMap && bitmap->colorMap->hasAlpha));
}

// The mode of zovChangeColorDepth that makes RGB of a bitmap, or RGBA of one that can be transparent.
inline int zovTrueColorDepth(const ZOV_BITMAP *bitmap)
{
    return (bitmap->type & ZOV_ANY_ALPHA) || zovHasTransparentColors(bitmap) ? ZOV_TO_RGBA : ZOV_TO_RGB;
}

// The mode that gives a bitmap pixels whose neighbours can be averaged, with alpha if any of its colours is
// transparent; 0 when they can be as they are.
int zovDepthForMixing(const ZOV_BITMAP *bitmap);
// Gives what was made of a converted `source` the type of the source again, if that can hold every pixel.
int zovRestoreType(ZOV_BITMAP *bitmap, const ZOV_BITMAP *source);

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

constexpr uint8_t zovReversedBits(uint8_t byte)
{
    byte = uint8_t(byte << 4 | byte >> 4);
    byte = uint8_t((byte & 0x33) << 2 | (byte >> 2 & 0x33));
    return uint8_t((byte & 0x55) << 1 | (byte >> 1 & 0x55));
}

// Offsets inside a pixel; alpha is -1 when there is none.
struct ZovChannels {
    int size, red, green, blue, alpha;
};

constexpr ZovChannels zovChannelsOf(int type)
{
    switch (type) {
    case ZOV_RGB:
        return { 3, 0, 1, 2, -1 };
    case ZOV_BGR:
        return { 3, 2, 1, 0, -1 };
    case ZOV_RGBA:
        return { 4, 0, 1, 2, 3 };
    case ZOV_ABGR:
        return { 4, 3, 2, 1, 0 };
    case ZOV_BGRA:
        return { 4, 2, 1, 0, 3 };
    case ZOV_ARGB:
        return { 4, 1, 2, 3, 0 };
    case ZOV_CMYK:
        return { 4, 0, 1, 2, -1 };
    default:
        return { 1, 0, 0, 0, -1 };
    }
}
