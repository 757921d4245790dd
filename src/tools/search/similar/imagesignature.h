// A few hundred small numbers that describe where a picture is light and dark. They hardly change when it
// is made smaller, compressed again, cropped a little or retouched. Plain values for any thread.
#pragma once

#include "libzov/core/zovtypes.h"

#include <cstdint>
#include <vector>

struct ImageSignatureContext {
    int maxWidth = 3000;
    int maxHeight = 3000;
    int gridSize = 9; // cells on each side; only signatures of equal grids can be compared
    double sampleRatio = 2.0;
    double noiseCutoff = 2.0;   // differences up to this count as none
    double cropBarrier = 0.05;  // the share of all light that may be cut off at each side
    double maxCropRatio = 0.25; // and of the lines
    bool autoCrop = true;
};

class ImageSignature {
public:
    // The bitmap has 256 grey levels. False when it is too large or empty; the signature is then empty, too.
    bool fromBitmap(const ImageSignatureContext &context, const ZOV_BITMAP &bitmap);

    bool isEmpty() const { return values.empty(); }
    double length() const;

    std::vector<int8_t> values; // from -2, much darker than the neighbouring cell, to 2
};
