// Colours that a picture names by the code points of films (ITU-T H.273) and not by a profile.
#pragma once

#include <cstdint>
#include <vector>

struct ZOV_LOAD_CONTEXT;

struct ZovCodedColours {
    // The two curves for pictures brighter than a page of paper, PQ and HLG
    bool isHighRange() const { return transfer == 16 || transfer == 18; }
    // Gives the load a profile where the colours are not those of sRGB.
    void addProfile(ZOV_LOAD_CONTEXT *ctx) const;
    // For each 16-bit sample of high range, its level in a picture whose white is 203 cd/m².
    std::vector<uint8_t> ordinaryLevels() const;

    int primaries = 2; // unspecified
    int transfer = 2;
};
