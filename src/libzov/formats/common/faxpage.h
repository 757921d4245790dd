// Pages of fax codes inside other files.
#pragma once

#include "libzov/core/zovcodec.h"

// The whole protocol for a page that begins at the stream's position. The header's compression is
// one of ZOV_COMPRESSION_CCITT_...; its rows are (width + 7) / 8 bytes unless it says otherwise.
enum class ZovFaxBits { HighFirst, LowFirst };
int zovLoadFaxPage(
    ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header, ZovFaxBits bits = ZovFaxBits::HighFirst);
