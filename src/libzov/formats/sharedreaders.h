// Readers of the everyday formats that other formats embed. Each reads from the stream's current
// position and works like a load function; a null description means the format's own.
#pragma once

#include "libzov/core/reader.h"

struct jpeg_common_struct;
struct jpeg_decompress_struct;

// Keeps no metadata blocks.
int zovReadJpeg(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description, int origin);
// A file width above 0 is reported in place of the picture's. `fourComponents` means B, G, R, A
// and not CMYK.
int zovReadJpegEx(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description, int origin, int fileWidth,
    int fileHeight, int fileBits, int flag, int fourComponents, int keepMetadata);
void zovJpegStreamSource(jpeg_decompress_struct *decompressor, ZOV_STREAM *stream);
void zovJpegErrorExit(jpeg_common_struct *codec);
int zovSonyDscF1Load(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx);

int zovReadPng(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description, int flag = 0);

// The TIFF starts at offset 0 of the stream.
int zovReadTiff(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description);
int zovLoadTiff(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx);

// BITMAPINFOHEADER
struct ZOV_BMP_INFO_HEADER {
    uint32_t size;
    int32_t width;
    int32_t height;
    uint16_t planes;
    uint16_t bitCount;
    uint32_t compression;
    uint32_t sizeImage;
    int32_t xPixelsPerMeter;
    int32_t yPixelsPerMeter;
    uint32_t colorsUsed;
    uint32_t colorsImportant;
};

// The pixel offset counts from `base`, the position of "BM".
int zovReadBmp(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description, int64_t base);
int zovLoadBmp(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx);
// 1 while not at the end of the file.
int zovReadBmpInfoHeader(ZOV_STREAM *stream, ZOV_BMP_INFO_HEADER *header);

inline int zovDibColorCount(const ZOV_BMP_INFO_HEADER *header)
{
    if (header->colorsUsed)
        return header->colorsUsed < 256 ? int(header->colorsUsed) : 256;
    const int bits = header->bitCount;
    return bits == 1 || bits == 4 || bits == 8 ? 1 << bits : 0;
}

struct ZOV_GIF_SCREEN {
    uint16_t left;
    uint16_t top;
    uint16_t width;
    uint16_t height;
    uint8_t flags;
};

int zovReadGif(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description, int origin);
// 1 while not at the end of the file.
int zovReadGifScreen(ZOV_GIF_SCREEN *screen, ZOV_STREAM *stream);
// Decodes an LZW raster and puts its rows, beginning with `firstLine` and `lineStep` apart.
int zovReadGifRaster(ZOV_STREAM *stream, int minimumCodeSize, uint8_t *lineBuffer, int firstLine, int lineStep,
    int width, int height, ZOV_LOAD_CONTEXT *ctx);

int zovReadTarga(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description);
int zovReadPcx(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx);
int zovReadPict(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx);
int zovReadIco(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx);
int zovDecodeJpeg2000(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx);
int zovReadJpegXl(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx);
