// The sizes that the pictures in a HEIF file claim, before a codec takes memory for them.
#pragma once

#include "libzov/core/stream.h"

// The pixels of the largest one, be it coded or put together from others. The stream's position changes.
uint64_t zovLargestHeifPicture(ZOV_STREAM *stream);
