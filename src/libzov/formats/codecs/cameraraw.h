// What the files of the camera raw reader share.
#pragma once

#include "libzov/core/reader.h"

#include <libraw/libraw_types.h>

#include <vector>

// Adds the EXIF block when the load wants it. True when the load has an orientation tag then.
bool zovAddCameraRawExif(ZOV_STREAM *stream, const libraw_data_t &raw, ZOV_LOAD_CONTEXT *ctx);
// Adds the XMP packet and the IPTC data; LibRaw knows the packet of few formats.
void zovAddCameraRawTexts(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx);
// The TIFF structure alone; empty when the file has none.
std::vector<uint8_t> zovCameraRawExif(ZOV_STREAM *stream);

struct ZovRawPreview {
    uint64_t offset = 0;
    uint64_t size = 0; // 0 when there is none
    int width = -1;    // of the photo where the file tells it, upright if there is a turn
    int height = -1;
    uint32_t turn = 0; // ZOV_INFO_TURN_LEFT or _RIGHT
};
// The largest picture in JPEG or JPEG XL of a file that LibRaw can't develop
ZovRawPreview zovFindRawPreview(ZOV_STREAM *stream);
// The JPEG of a Kodak DC120 file, which is stored with its bytes exchanged in pairs.
int zovReadKodakDc120Header(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx);
