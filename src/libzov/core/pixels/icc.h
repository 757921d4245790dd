// Colour profiles from inside the core.
#pragma once

#include "libzov/core/zovtypes.h"

// From CMYK to RGB in sRGB, through the embedded profile or else the file `assumed` (may be null).
// Without a usable one the bitmap stays as it is and the status is not 0.
int zovConvertCmykByProfile(ZOV_BITMAP *bitmap, const char *assumed, int blackPoint, int intent);

// For pixels that have changed from greys to colours or back. A profile of the other kind would be ignored, so one with
// the same tone curve takes its place. None stays where that is the usual curve, or isn't known.
void zovFitProfileToPixels(ZOV_BITMAP *bitmap);
