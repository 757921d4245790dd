// A picture coded for a page of PDF or PostScript, which share their filters and colour spaces.
#pragma once

#include "libzov/core/writer.h"

#include <string>
#include <vector>

struct ZovPageImage {
    // By the save's compression: 0 none, 1 CCITT Group 4, 2 PackBits, 3 LZW, 4 Deflate, 5 JPEG. Deflate
    // stands in for a code that does not suit the picture.
    int encode(ZOV_SAVE_CONTEXT *ctx);

    std::string width; // in points
    std::string height;
    std::string colorSpace; // all these in the syntax of the two languages
    std::string decode;
    std::string filter; // empty without compression
    std::string filterParameters;
    int bitsPerComponent = 8;
    std::vector<uint8_t> data;
    std::vector<uint8_t> alpha; // deflated; empty for an opaque picture
};
