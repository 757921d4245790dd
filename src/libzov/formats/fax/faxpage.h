// Pages in the codes of fax machines, from files that wrap them in a header of their own.
#pragma once

#include "libzov/core/zovcodec.h"

struct ZovFaxPage {
    int width = 0;
    int height = 0; // 0: as many lines as there are
    int xDpi = 0;
    int yDpi = 0;
    int64_t offset = 0; // of the coded lines, in the file
    bool isGroup4 = false;
    bool isTwoDimensional = false; // Group 3 only
    bool lowBitFirst = false;
    bool isInverted = false;
    bool isUnmarked = false; // nothing but the codes tells that it is a fax
};

// The whole protocol for the codes up to the end of the file.
int zovLoadFaxPage(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const ZovFaxPage &page, const char *description);
// The same for codes in memory.
int zovLoadFaxCodes(
    ZOV_LOAD_CONTEXT *ctx, const uint8_t *codes, size_t size, const ZovFaxPage &page, const char *description);
// Decodes lines of `page.width` pixels, `stride` bytes apart, and answers how many there were.
// `ended`: the codes said that the page is over. `soundLines`: those that look like a fax.
int zovDecodeFaxLines(const uint8_t *codes, size_t size, const ZovFaxPage &page, uint8_t *lines, int stride, int count,
    bool *ended, int *soundLines = nullptr);
