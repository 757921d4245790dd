// The fax codes of ITU-T T.4 and T.6, for TIFF, PostScript, PDF and fax files.
#pragma once

#include "libzov/core/reader.h"
#include "libzov/formats/tiff/tiffcontext.h"

// The decoders need bytesPerRow, rowWidth, compression, fillOrder and t4Options. Rows come with 1
// for white; a damaged row is completed in white.
int zovFaxInitState(ZOV_TIFF_CONTEXT *state);
// Before each page, strip or tile.
void zovFaxResetState(ZOV_TIFF_CONTEXT *state);
void zovFaxFreeState(ZOV_TIFF_CONTEXT *state);

// A whole strip in memory, coded as the state's compression says. Answers the rows that it held.
int zovFaxDecodeStrip(const uint8_t *data, size_t size, uint8_t *rows, int count, ZOV_TIFF_CONTEXT *state);
// The same for a page that may end before `count` rows by a sequence of empty ones, which sets `ended`.
// `soundRows` tells a page from other data: nearly all of its rows are sound.
int zovFaxDecodePage(
    const uint8_t *data, size_t size, uint8_t *rows, int count, ZOV_TIFF_CONTEXT *state, bool *ended, int *soundRows);

// The caller clears it and sets the first four fields. Rows go in with 1 for black.
struct ZOV_FAX_ENCODER {
    int32_t bytesPerRow;
    uint32_t pixelsPerRow;
    uint32_t group3Options; // bit 0 = two-dimensional
    uint16_t compression;   // 3 or 4

    ZOV_STREAM *stream;
    bool withoutRtc; // set by zovFaxEncoderBegin
    uint32_t pendingBits;
    int32_t pendingCount;
    int32_t rowsCoded; // since the last reset
    uint8_t *referenceRow;
};

int zovFaxEncoderBegin(ZOV_STREAM *stream, ZOV_FAX_ENCODER *encoder);
// Before each strip.
void zovFaxEncoderResetLine(ZOV_FAX_ENCODER *encoder);
int zovFaxEncodeLines(const uint8_t *rows, int64_t byteCount, ZOV_FAX_ENCODER *encoder);
// After each strip.
void zovFaxEncoderFlush(ZOV_FAX_ENCODER *encoder);
// Ends the page and frees what the encoder holds.
void zovFaxWriteRtc(ZOV_FAX_ENCODER *encoder);
