// Codes the coefficient blocks of a JPEG picture anew, turned, mirrored or cropped, with the best
// Huffman tables. No coefficient changes its size, so nothing is lost.
#pragma once

#include "libzov/formats/jpeg/jpegsections.h"

// The picture is transposed first, then mirrored, then cropped.
struct JpegGeometry {
    bool transpose = false;
    bool mirrorX = false;
    bool mirrorY = false;
    bool trim = false;
    unsigned cropX = 0;
    unsigned cropY = 0;
    unsigned cropWidth = 0; // 0 = no crop
    unsigned cropHeight = 0;
};

struct JpegRecoded {
    int width = 0;
    int height = 0;
    std::vector<ZOV_JPEG_SECTION> tables; // everything up to and with the scan header
    ZovBuffer buffer;
    JpegBytes scan = {};    // with the end-of-image marker
    JpegBytes trailer = {}; // what followed the picture in the source
};

// False for a damaged picture too: the missing part would become part of the file for good.
bool zovJpegRecode(JpegBytes source, const JpegGeometry &geometry, JpegRecoded *result);
