// From the colour spaces of files to sRGB, in place. Pixels are `step` bytes apart.
#pragma once

#include <cstdint>

// Full range, as in JPEG.
void zovYCbCrToRgb(uint8_t *pixels, int count, int step);
// D50; L 0-255, a and b with 128 as neutral.
void zovLabToRgb(uint8_t *pixels, int count, int step);
