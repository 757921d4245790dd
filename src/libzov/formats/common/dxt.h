// The block compression of textures: DXT1, DXT3 and DXT5, and what stores its pixels in the same way.
#pragma once

#include "libzov/core/zovcodec.h"

#include <array>

constexpr uint32_t zovFourCC(const char (&code)[5])
{
    return uint32_t(code[0] | code[1] << 8 | code[2] << 16 | code[3] << 24);
}

using ZovTextureBlock = std::array<std::array<uint8_t, 4>, 16>; // 4 x 4 pixels, R, G, B, A

// One coded block, of 8 bytes with DXT1 and of 16 with the others
void zovDecodeDxt1Block(const uint8_t *coded, ZovTextureBlock *pixels);
void zovDecodeDxt3Block(const uint8_t *coded, ZovTextureBlock *pixels);
void zovDecodeDxt5Block(const uint8_t *coded, ZovTextureBlock *pixels);
// The eight bytes that hold DXT5's alpha, and one channel in other textures
std::array<uint8_t, 16> zovDecodeDxtLevels(const uint8_t *coded);

// After zovLoadBegin for lines of R, G, B, A: puts the surface at the stream's position.
int zovPutTextureBlocks(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int blockBytes,
    void (*decode)(const uint8_t *coded, ZovTextureBlock *pixels));

// The whole protocol for a surface at the stream's position. The header brings the size and the description.
int zovReadBgraLines(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header, uint32_t fourCC);
