// Codes and writes the strips of one TIFF page.
#pragma once

#include "libzov/core/writer.h"

#include <vector>

struct TiffPage {
    int bitsPerPixel;
    int compression;
    bool predictor;
    bool twoDimensional;
    int bytesPerRow;
    int rowsPerStrip;
    const uint8_t *palette; // the save's
    std::vector<uint8_t> jpegTables;
    std::vector<uint32_t> stripOffsets; // one for each strip from the start
    std::vector<uint32_t> stripSizes;
};

// The tables that all JPEG strips of the page share.
int zovTiffMakeJpegTables(const ZOV_SAVE_CONTEXT *ctx, TiffPage *page);
// From the stream's position on; fills in the offsets and sizes.
int zovTiffWriteStrips(ZOV_STREAM *stream, ZOV_SAVE_CONTEXT *ctx, TiffPage *page);
