// The row callbacks between interleaved pixels and zimg's planes. They keep no state: each call
// works on the columns left to right - 1 of one row, with what its context names.
#pragma once

#include "image/display/displaycolor.h"

#include <zimg.h>

struct ResizeRowContext {
    const zimg_image_buffer *color = nullptr;
    const zimg_image_buffer *alpha = nullptr; // beside 16-bit premultiplied colour planes
    uchar *pixels = nullptr;                  // of row 0, column 0: read to unpack, written to pack
    qint64 bytesPerLine = 0;
    int bitsPerPixel = 0;
    ColorTransform transform = nullptr;
    const GammaTable *gamma = nullptr;
};

int unpackRowToPlanes(void *context, unsigned row, unsigned left, unsigned right);
int unpackRgbaRowPremultiplied(void *context, unsigned row, unsigned left, unsigned right);
// Into a row of Format_Indexed8, whose colour table stands for transform and gamma, or Format_RGB32.
int packRowFromPlanes(void *context, unsigned row, unsigned left, unsigned right);
// Into a row of Format_ARGB32.
int packRgbaRowFromPremultiplied(void *context, unsigned row, unsigned left, unsigned right);
