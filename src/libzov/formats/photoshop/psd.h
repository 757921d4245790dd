// What the reader and the writer of Photoshop documents share. All numbers of the file are big-endian.
#pragma once

#include "libzov/formats/common/lines.h"

enum PsdMode {
    PsdBitmap = 0,
    PsdGrey = 1,
    PsdIndexed = 2,
    PsdRgb = 3,
    PsdCmyk = 4,
    PsdMultichannel = 7,
    PsdDuotone = 8,
    PsdLab = 9
};
enum PsdResource {
    PsdResolution = 1005,
    PsdChannelNames = 1006,
    PsdIptc = 1028,
    PsdThumbnail = 1036,
    PsdIcc = 1039,
    PsdTransparentIndex = 1047,
    PsdExif = 1058,
    PsdXmp = 1060
};
enum PsdCompression { PsdRaw, PsdPackBits, PsdDeflated, PsdPredictedDeflated };

constexpr int psdAlphaChannel = -1;

// Every page but the last becomes a layer; the last one is the merged image.
extern const ZOV_MULTIPAGE_WRITER zovPsdMultiPageWriter;
bool zovStoresInPsd(const ZOV_METADATA_BLOCK &block);
