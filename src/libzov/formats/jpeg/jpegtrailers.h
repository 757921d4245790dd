// What picture archives used to append to a JPEG file instead of touching its segments.
#pragma once

#include "libzov/core/stream.h"

#include <vector>

// The IIM records behind the picture; empty when there are none. The stream stays where it is.
std::vector<uint8_t> zovFindIptcBehindJpeg(ZOV_STREAM *stream);
