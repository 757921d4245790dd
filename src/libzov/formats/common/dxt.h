// The block compression of textures: DXT1, DXT3 and DXT5.
#pragma once

#include "libzov/core/zovcodec.h"

constexpr uint32_t zovFourCC(const char (&code)[5])
{
    return uint32_t(code[0] | code[1] << 8 | code[2] << 16 | code[3] << 24);
}

// The whole protocol for a surface at the stream's position. The header brings the size and the description.
int zovReadBgraLines(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header, uint32_t fourCC);
