// Colours that a picture names by the code points of films (ITU-T H.273) and not by a profile.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

struct ZOV_LOAD_CONTEXT;

struct ZovCodedColours {
    // The two curves for pictures brighter than a page of paper, PQ and HLG
    bool isHighRange() const { return transfer == 16 || transfer == 18; }
    // Gives the load a profile where the colours are not those of sRGB.
    void addProfile(ZOV_LOAD_CONTEXT *ctx) const;

    int primaries = 2; // unspecified
    int transfer = 2;
};

// The same for colours that a file describes by numbers: x and y of white, red, green and blue. A gamma of 0 stands
// for the curve of sRGB.
void zovAddColourProfile(ZOV_LOAD_CONTEXT *ctx, const double (&places)[4][2], double gamma, bool isGrey);

// Brings samples of high range into the range of a picture whose white is 203 cd/m².
class ZovRangeMapper {
public:
    explicit ZovRangeMapper(const ZovCodedColours &colours);
    // Three or four 16-bit channels to bytes; the fourth is alpha.
    void mapPixels(const uint16_t *samples, size_t pixels, int channels, uint8_t *levels) const;

private:
    std::vector<float> light; // of a sample
    std::vector<float> gains; // HLG: of the pixel's luminance
    std::vector<uint8_t> levelOfLight;
};
