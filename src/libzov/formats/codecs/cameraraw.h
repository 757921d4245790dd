// What the files of the camera raw reader share.
#pragma once

#include "libzov/core/reader.h"

#include <libraw/libraw_types.h>

// Adds the EXIF block when the load wants it. True when the load has an orientation tag then.
bool zovAddCameraRawExif(ZOV_STREAM *stream, const libraw_data_t &raw, ZOV_LOAD_CONTEXT *ctx);
// The JPEG of a Kodak DC120 file, which is stored with its bytes exchanged in pairs.
int zovReadKodakDc120Header(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx);
