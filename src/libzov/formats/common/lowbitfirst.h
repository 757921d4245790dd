// Devices whose leftmost pixel is in the low bits of a byte.
#pragma once

#include "libzov/core/pixellayout.h"

#include <algorithm>

constexpr uint8_t zovReversedPixels(uint8_t byte, int bitsPerPixel)
{
    switch (bitsPerPixel) {
    case 1:
        return zovReversedBits(byte);
    case 2:
        // Swaps the four pairs end for end: 0x1B (00 01 10 11) becomes 0xE4 (11 10 01 00).
        return uint8_t(byte << 6 | (byte & 0x0C) << 2 | (byte & 0x30) >> 2 | byte >> 6);
    case 4:
        return uint8_t(byte << 4 | byte >> 4);
    default:
        return byte;
    }
}

// Works in place. Depths other than 1, 2 and 4 leave the line as it is.
inline void zovReversePixels(uint8_t *line, int size, int bitsPerPixel)
{
    std::transform(
        line, line + size, line, [bitsPerPixel](uint8_t byte) { return zovReversedPixels(byte, bitsPerPixel); });
}
