// What mixes light rather than the levels of a screen, as a lens would.
#pragma once

#include "libzov/core/zovtypes.h"

// zovResize by which fine patterns keep their brightness.
int zovResizeInLinearLight(ZOV_BITMAP *source, ZOV_BITMAP *target, int width, int height, int method);
