// Accounts for a JPEG file: its segments, and what stands behind the picture.
#pragma once

#include "libzov/core/reader.h"

// The file's first picture begins at `start`. A decoder that has passed its pixels says in `reached` how far it came,
// so that they aren't read once more.
void zovAccountForJpeg(ZOV_STREAM *stream, int64_t start, ZOV_LOAD_CONTEXT *ctx, int64_t reached = 0);
