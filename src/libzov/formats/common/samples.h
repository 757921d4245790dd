// Samples of more than 8 bits, shown between the smallest and the largest that a picture holds.
#pragma once

#include "libzov/core/zovcodec.h"

#include <cmath>

struct ZovSampleFormat {
    enum Kind { Unsigned, Signed, Real } kind = Unsigned;
    int bytes = 2; // reals have 4 or 8
    bool isBigEndian = false;
};

// The smallest value counts from `lowestStart` down. Equal samples become 0.
void zovStretchSamples(
    const void *samples, size_t count, const ZovSampleFormat &format, uint8_t *levels, double lowestStart = 1e300);

// After zovLoadBegin: lines of 16-bit samples, of which the high bytes are shown.
enum class ZovHighByte { First, Second };
int zovReadHighBytes(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const ZOV_IMAGE_HEADER &header, ZovHighByte highByte);

// The whole protocol for one plane of such samples, from the stream's position on. The header is for
// 8 bits; it will report the file's own depth.
int zovLoadStretched(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header, const ZovSampleFormat &format,
    double lowestStart = 1e300);

// For linear light, of which 1 is white. The power is one by the screen's gamma.
inline uint8_t zovLevelOfLight(float light, float power)
{
    return !(light > 0) ? 0 : light >= 1 ? 255 : uint8_t((power == 1 ? light : std::pow(light, power)) * 255 + 0.5f);
}
