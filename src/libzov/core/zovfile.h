// Loading, probing and saving picture files.
#pragma once

#include "libzov/core/zovtypes.h"

// ZOV_LOAD_PARAMS::flags, and the flags of zovGetFileInformation
constexpr uint32_t ZOV_LOAD_NO_ALPHA = 0x4; // transparent pixels are composed on the background
constexpr uint32_t ZOV_LOAD_REPORT_SELECTED_IMAGE = 0x40;
// For those who show pictures: what can be read of a damaged file, from readers that know their files by the content.
// All others get an error, unless the user wants such files, from whatever reader.
constexpr uint32_t ZOV_LOAD_SHOW_DAMAGED = 0x200;
constexpr uint32_t ZOV_LOAD_ACCEPT_DAMAGED = 0x400;
constexpr uint32_t ZOV_LOAD_REDUCED = 0x800; // into the requested box
constexpr uint32_t ZOV_LOAD_BY_EXTENSION_ONLY = 0x1000;
constexpr uint32_t ZOV_LOAD_REQUESTED_IMAGE_ONLY = 0x8000; // the rest need not be counted
constexpr uint32_t ZOV_LOAD_COMMENT = 0x10000;
constexpr uint32_t ZOV_LOAD_INFO_TEXTS = 0x20000;
constexpr uint32_t ZOV_LOAD_METADATA = 0x40000;
// The whole file is looked at, so that its information also tells what else is in it. A default of loads. Thumbnails
// and lists do without, and read no more than they show.
constexpr uint32_t ZOV_LOAD_ACCOUNT = 0x80000;
constexpr uint32_t ZOV_LOAD_THUMBNAIL_MUST_FILL_BOX = 0x400000;
constexpr uint32_t ZOV_LOAD_RAW_PREVIEW = 0x800000;
constexpr uint32_t ZOV_LOAD_SKIP_OPTIONAL = 0x1000000;
constexpr uint32_t ZOV_LOAD_ESTIMATE_QUALITY = 0x2000000;
constexpr uint32_t ZOV_LOAD_METADATA_TO_INFO = 0x10000000;
constexpr uint32_t ZOV_LOAD_PROBE_RAW_PREVIEW = 0x20000000;

// ZOV_LOAD_PARAMS::scaleMethod
constexpr uint16_t ZOV_SCALE_QUICK = 0x1; // a reader's own reduction stands, even above the box
constexpr uint16_t ZOV_SCALE_HIGH_QUALITY = 0x2;

// ZOV_LOAD_PARAMS::iccFlags
constexpr uint16_t ZOV_ICC_USE = 0x1;
constexpr uint16_t ZOV_ICC_CONVERT = 0x2;

struct ZOV_LOAD_PARAMS {
    uint16_t scaleMethod;
    int16_t formatIndex; // tried first; -1 = detect
    int32_t imageIndex;
    uint32_t flags;
    uint16_t linePadding;
    uint8_t backgroundLevel;
    uint8_t bestIcon;
    uint8_t icoIn32Bits;
    int32_t requestedWidth;
    int32_t requestedHeight;

    // Files without a header
    int32_t rawWidth;
    int32_t rawHeight;
    int32_t rawBitsPerPixel;
    int32_t rawOffset;
    int16_t rawLayout;
    int16_t rawColorType;
    int16_t rawByteOrder; // 1 = least significant byte first

    uint8_t pcdBase;
    uint8_t grobBpp;
    uint8_t composeTransparency;
    uint8_t composeAlpha;
    uint8_t useEmbeddedThumb;

    // Camera raw
    uint8_t rawFullSize;
    uint8_t rawAutoBalance;
    uint8_t rawCameraBalance;
    uint8_t rawAutoBrightness;
    uint8_t rawSrgb;
    float rawBrightness;
    int32_t rawColorMatrix;

    float exrGamma;
    float hdrGamma;
    int16_t jpegDct; // 0 accurate integer, 1 fast integer, 2 float
    uint8_t wmfHighRes;
    uint8_t dpxInRgb;
    uint8_t psdFixAlpha;
    uint8_t fitsMode;
    uint16_t pdfDpi;
    uint16_t pdfPageWidth; // points; 0 = the document's own page
    uint16_t pdfPageHeight;
    uint8_t pdfCie;

    // Colour profiles. A choice names the profile of a file without one: 0 none, 1 sRGB (for
    // CMYK none), else the path below. The paths stay the caller's.
    uint16_t iccFlags;
    int16_t rgbChoice;
    int16_t cmykChoice;
    uint16_t iccIntent;
    uint8_t blackPoint;
    char *outputProfile;
    char *rgbProfile;
    char *cmykProfile;

    ZOV_PROGRESS progress;
    void *progressData;
};

// ZOV_SAVE_PARAMS::flags
constexpr uint32_t ZOV_SAVE_DEFAULT_EXTENSION = 0x1; // replaces the path's extension
// An original is to be deleted for the result. What takes a file's place is always looked at.
constexpr uint32_t ZOV_SAVE_MUST_OPEN = 0x2;
constexpr uint32_t ZOV_SAVE_KEEP_ICC = 0x2000000;

struct ZOV_SAVE_PARAMS {
    int16_t formatIndex; // -1 = by the path's extension
    uint32_t flags;
    int16_t compression;
    int16_t quality;
    int16_t pngLevel;
    int16_t pngFilter;
    int16_t jpegSmoothing;
    int16_t jpegDct;
    int16_t jpegSubsampling;
    uint8_t keepExif;
    uint8_t keepIptc;
    uint8_t keepXmp;
    uint8_t progressive; // also the interlacing of PNG and GIF
    uint8_t optimizeHuffman;
    uint8_t bottomUp;
    uint8_t gif87a;
    uint8_t os2Header;
    uint8_t pnmAscii;
    uint8_t tiffOneStrip;
    uint8_t hp49Header;
    uint8_t jxrColorFormat;
    uint8_t jxrOverlap;
    int32_t rawOffset;
    int16_t rawLayout;
    int16_t rawColorType;
    int16_t ratio;
    uint32_t sizeTarget; // kilobytes
    uint8_t dpxByteOrder;
    uint8_t dpxInRgb;
    int16_t webpMethod;
    int16_t webpStrength;
    int16_t webpSharpness;
    int16_t webpPreset;
    int16_t webpSharpYuv;
    int16_t avifFormat; // 0 4:4:4, 1 4:2:2, 2 4:2:0
    int16_t avifSpeed;
    int16_t jxlEffort;
    int16_t useXyb;
    uint8_t keepDate; // this and the next are for the callers; the library ignores them
    uint8_t rebuildThumbnail;
    ZOV_PROGRESS progress;
    void *progressData;
};

void zovSetDefaultLoadParams(ZOV_LOAD_PARAMS *params);
void zovSetDefaultSaveParams(ZOV_SAVE_PARAMS *params);

// The pixels come with 8 bits per component, top row first, as binary, grey, colour map, RGB or
// RGBA. Neither record needs preparing, and after a failure there is nothing to free.
int zovLoadBitmap(const char *path, ZOV_BITMAP *bitmap, const ZOV_LOAD_PARAMS *params, ZOV_FILEINFO *info = nullptr);
// Reads no more than the header. The format index is a hint, or -1.
int zovGetFileInformation(const char *path, int formatIndex, unsigned flags, ZOV_FILEINFO *info);
// The reader's own words on this thread's last load or probe, when that failed; else empty.
const char *zovGetLastLoadMessage();

// An existing file is replaced only by a whole new one.
int zovSaveBitmap(const char *path, const ZOV_BITMAP *bitmap, const ZOV_SAVE_PARAMS *params);

int zovMultiPageBegin(void **handle, const char *path, int pages, const ZOV_SAVE_PARAMS *params);
// Null parameters mean those of the begin.
int zovMultiPageAddBitmap(void *handle, const ZOV_BITMAP *bitmap, const ZOV_SAVE_PARAMS *params = nullptr);
// Completes the file, also with fewer pages than declared, and frees the handle.
int zovMultiPageEnd(void *handle);
// Frees the handle and leaves the target as it was.
void zovMultiPageCancel(void *handle);
