// Bitmaps: making and freeing them, colour depth, resampling and colour profiles.
//
// Where a function takes a source and a target, a null target (or the source itself) means "in
// place". Any other target is overwritten without being freed. A failed call changes neither.
#pragma once

#include "libzov/core/zovtypes.h"

// These two answer 1 for success, 0 for no memory or an impossible size. The pixels are zero.
int zovAllocateBitmap(ZOV_BITMAP *bitmap, int type, int linePadding, int width, int height);
int zovAllocateBitmapEx(ZOV_BITMAP *bitmap, int type, int linePadding, int width, int height, int bitsPerComponent);
// Another size of `model`: its type, depth, padding, colours, transparent index and properties.
// Answers a status.
int zovAllocateBitmapLike(ZOV_BITMAP *bitmap, const ZOV_BITMAP *model, int width, int height);
ZOV_COLORMAP *zovAllocateColorMap(int type);
void zovFreeBitmap(ZOV_BITMAP *bitmap);

int zovCloneBitmap(const ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *rect = nullptr);
// Origin, resolution, comment and metadata blocks.
void zovCopyBitmapProperties(ZOV_BITMAP *target, const ZOV_BITMAP *source);
// The last step of an operation: moves `result` into the target, or in place of the source.
void zovDeliverBitmap(ZOV_BITMAP *result, ZOV_BITMAP *source, ZOV_BITMAP *target);
int zovClipRect(const ZOV_BITMAP *bitmap, const ZOV_RECT *rect, ZOV_RECT *clipped);

// A bitmap that frees itself, for work inside a function.
struct ZovScopedBitmap : ZOV_BITMAP {
    ZovScopedBitmap()
        : ZOV_BITMAP()
    {
    }
    ZovScopedBitmap(const ZovScopedBitmap &) = delete;
    ZovScopedBitmap &operator=(const ZovScopedBitmap &) = delete;
    ~ZovScopedBitmap() { zovFreeBitmap(this); }
};

inline uint8_t *zovRow(const ZOV_BITMAP *bitmap, int storedRow)
{
    return bitmap->data + ptrdiff_t(storedRow) * bitmap->bytesPerLine;
}

inline int zovGetPixelBit(const uint8_t *row, int index)
{
    return (row[index >> 3] >> (7 - (index & 7))) & 1;
}

inline void zovOrPixelBit(uint8_t *row, int index, int value)
{
    if (value)
        row[index >> 3] |= uint8_t(0x80 >> (index & 7));
}

inline void zovSetPixelBit(uint8_t *row, int index, int value)
{
    row[index >> 3] &= uint8_t(~(0x80 >> (index & 7)));
    zovOrPixelBit(row, index, value);
}

constexpr int zovLuminance(int red, int green, int blue)
{
    return (77 * red + 150 * green + 29 * blue) >> 8;
}

enum ZovDepthMode : int {
    ZOV_TO_BINARY = 1,
    ZOV_TO_4_GREYS = 2,
    ZOV_TO_8_GREYS,
    ZOV_TO_16_GREYS,
    ZOV_TO_32_GREYS,
    ZOV_TO_64_GREYS,
    ZOV_TO_128_GREYS,
    ZOV_TO_216_GREYS,
    ZOV_TO_256_GREYS,
    ZOV_TO_4_COLORS = 11,
    ZOV_TO_8_COLORS,
    ZOV_TO_16_COLORS,
    ZOV_TO_32_COLORS,
    ZOV_TO_64_COLORS,
    ZOV_TO_128_COLORS,
    ZOV_TO_216_COLORS,
    ZOV_TO_256_COLORS,
    ZOV_TO_RGB = 19,
    ZOV_TO_RGBA,
    ZOV_TO_BGR,
    ZOV_TO_ABGR,
    ZOV_TO_BGRA,
    ZOV_TO_ARGB
};

enum ZovDithering : int {
    ZOV_DITHER_NONE = 0,
    ZOV_DITHER_ORDERED = 1,
    ZOV_DITHER_HALFTONE_45 = 2, // the two screens are for black and white only
    ZOV_DITHER_HALFTONE_90 = 3,
    ZOV_DITHER_ADAPTIVE = 4,
    ZOV_DITHER_FLOYD_STEINBERG = 5
};

int zovChangeColorDepth(ZOV_BITMAP *source, ZOV_BITMAP *target, int mode, int dithering = ZOV_DITHER_NONE);

enum ZovResizeMethod : int {
    ZOV_RESIZE_TRIANGLE = 0, // this and the next: averaging weighted by coverage
    ZOV_RESIZE_BILINEAR = 1,
    ZOV_RESIZE_NEAREST = 2,
    ZOV_RESIZE_HERMITE = 3,
    ZOV_RESIZE_GAUSSIAN = 4,
    ZOV_RESIZE_BELL = 5,
    ZOV_RESIZE_BSPLINE = 6,
    ZOV_RESIZE_MITCHELL = 7,
    ZOV_RESIZE_LANCZOS = 8,
    ZOV_RESIZE_HANNING = 9,
    ZOV_RESIZE_CUBIC = 10,
    ZOV_RESIZE_LANCZOS2 = 11
};

// Binary and colour-map bitmaps get another type when they need new colours.
int zovResize(ZOV_BITMAP *source, ZOV_BITMAP *target, int width, int height, int method);
// Averages, and can be stopped. The result keeps the type that it was averaged in.
int zovResizeWithCallback(
    ZOV_BITMAP *source, ZOV_BITMAP *target, int width, int height, ZOV_PROGRESS progress, void *progressData);

// Profiles are named by a path or "*srgb" (also null or empty), "*LabD65", "*XYZ", "*Gray22" or
// "*null". The embedded profile goes before `input` unless it is ignored.
int zovConvertIcc(
    ZOV_BITMAP *bitmap, const char *input, const char *output, int ignoreEmbedded, int blackPoint, int intent);
// These two give an lcms2 cmsHPROFILE for the caller to close, or null.
void *zovOpenIccProfileByName(const char *name);
void *zovOpenIccProfileFromBlocks(const ZOV_METADATA_BLOCK *list);
