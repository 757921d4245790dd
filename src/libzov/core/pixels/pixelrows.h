// Rows of any bitmap in the pixel type that the caller wants.
#pragma once

#include "libzov/core/zovbitmap.h"

// From any true-colour type of 8 bits to another but CMYK, or to ZOV_GREY. Missing alpha is 255.
void zovConvertPixels(const uint8_t *in, int inType, uint8_t *out, int outType, int count);

// What the values of a binary, grey or colour-map bitmap show as. All 256 entries are filled, and
// alpha tells the transparent index too.
ZOV_COLORMAP zovShownColors(const ZOV_BITMAP &bitmap);

// For bitmaps of up to 8 bits per component, which must outlive it. Threads may share one.
class ZovRowReader {
public:
    explicit ZovRowReader(const ZOV_BITMAP &bitmap);

    // `type` is ZOV_GREY (256 levels) or a true-colour type but CMYK.
    void read(int storedRow, int type, uint8_t *out) const;

private:
    const ZOV_BITMAP &bitmap;
    uint8_t colors[256][4];
};

// A copy with 8 bits per component.
int zovNarrowSamples(const ZOV_BITMAP &deep, ZOV_BITMAP *narrow);
// Exchanges left and right in place, for up to 8 bits per component.
void zovMirrorRows(ZOV_BITMAP *bitmap);
