// The frames of the formats that may hold an animation.
#pragma once

#include "libzov/core/zovtypes.h"

#include <functional>

// Gets each frame as the whole picture as shown, and its delay in milliseconds. All are of one size and one true-colour
// type. A status ends the loading.
using ZovFrameSink = std::function<int(const ZOV_BITMAP &picture, int delay)>;
using ZovAnimationLoader = int (*)(const char *path, const ZovFrameSink &sink);

// With at least one frame the load has succeeded.
int zovLoadAnimationGif(const char *path, const ZovFrameSink &sink);
int zovLoadAnimationJif(const char *path, const ZovFrameSink &sink);
int zovLoadAnimationPng(const char *path, const ZovFrameSink &sink);
int zovLoadAnimationAni(const char *path, const ZovFrameSink &sink);
int zovLoadAnimationFli(const char *path, const ZovFrameSink &sink);
int zovLoadAnimationWebP(const char *path, const ZovFrameSink &sink);
int zovLoadAnimationJpegXl(const char *path, const ZovFrameSink &sink);
