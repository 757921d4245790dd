// Finds a palette for a picture.
#pragma once

#include "libzov/core/pixels/pixelrows.h"

// Fills the pixels and the first `colors` map entries of `target`, a colour-map bitmap of the
// picture's size. A picture with no more colours than that keeps them exactly. May throw bad_alloc.
void zovQuantize(const ZovRowReader &picture, int colors, int dithering, ZOV_BITMAP *target);
