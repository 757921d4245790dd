// The device-independent bitmap: what BMP files, icons, cursors and clipboard files hold.
#pragma once

#include "libzov/formats/common/lines.h"
#include "libzov/formats/sharedreaders.h"

enum DibCompression : uint32_t { DibPlain, DibRle8, DibRle4, DibBitFields, DibJpeg, DibPng, DibAlphaBitFields };

constexpr uint32_t dibCoreHeaderSize = 12, dibInfoHeaderSize = 40;

inline int64_t zovDibBytesPerLine(int64_t width, int bitCount)
{
    return (width * bitCount + 31) / 32 * 4;
}

struct Dib {
    int64_t bytesPerLine() const { return zovDibBytesPerLine(info.width, info.bitCount); }

    ZOV_BMP_INFO_HEADER info = {}; // its height is positive
    bool topDown = false;
    uint32_t masks[4] = {}; // red, green, blue, alpha
    uint8_t palette[256][3] = {};
    int64_t profileOffset = 0; // in the stream
    uint32_t profileSize = 0;
};

// Header, masks and palette from the stream's position. The palette ends at `pixelOffset` at the latest.
int zovReadDibHeader(ZOV_STREAM *stream, Dib *dib, int64_t pixelOffset = INT64_MAX);

// The whole protocol, for pixels at the stream's position.
int zovReadDibPixels(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const Dib &dib, const char *description);

// An icon's picture: a PNG, or a bitmap with its mask behind it.
int zovReadIconImage(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int64_t offset, const char *description);

// 1, 4 or 8 for palettes, else 24 or 32.
int zovDibBitCountFor(const ZOV_SAVE_CONTEXT *ctx);

// Padded lines from the bottom up, blue first.
ZOV_SAVE_HEADER zovDibSaveHeader(const ZOV_SAVE_CONTEXT *ctx, int bitCount);
void zovWriteDibInfoHeader(ZOV_STREAM *stream, const ZOV_BMP_INFO_HEADER &info);
void zovWriteDibPalette(ZOV_STREAM *stream, const ZOV_SAVE_HEADER &header, int entrySize);

int zovWriteBmp(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx);
int zovWriteBmp565(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx);

extern const ZOV_MULTIPAGE_WRITER zovIcoMultiPageWriter;
