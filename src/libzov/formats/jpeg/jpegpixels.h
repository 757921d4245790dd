// Decodes the pixels of a JPEG picture into a load, large pictures in bands on several cores.
#pragma once

#include "libzov/core/reader.h"
#include "libzov/formats/jpeg/jpegcodec.h"

// Sets the scale and the method that the load asks for. For use inside run(), after the header.
void zovJpegChooseDecoding(jpeg_decompress_struct *info, const ZOV_LOAD_CONTEXT *ctx);
// The decoder has read the header of the picture that begins at `start`, and the load has begun. `reached` becomes a
// place within the picture's code, behind that of all rows or nearly so.
int zovJpegDecodePixels(
    ZOV_STREAM *stream, int64_t start, ZovJpegDecoder &decoder, ZOV_LOAD_CONTEXT *ctx, int64_t *reached);
