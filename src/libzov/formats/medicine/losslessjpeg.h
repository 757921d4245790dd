// Lossless JPEG with Huffman codes (process 14), which libjpeg does not decode.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

struct ZovLosslessPicture {
    int width = 0, height = 0;
    int components = 0;
    int precision = 0;
    std::vector<uint16_t> samples; // interleaved
};

// What a sample is expected to be after its neighbours. The fingerprint databases halve both neighbours
// where everybody else halves their difference.
template <bool HalvesEach = false>
int zovPredictSample(int predictor, int left, int upper, int corner)
{
    const auto halfDifference = [](int a, int b) { return HalvesEach ? a / 2 - b / 2 : (a - b) >> 1; };
    switch (predictor) {
    case 1:
        return left;
    case 2:
        return upper;
    case 3:
        return corner;
    case 4:
        return left + upper - corner;
    case 5:
        return left + halfDifference(upper, corner);
    case 6:
        return upper + halfDifference(left, corner);
    case 7:
        return (left + upper) >> 1;
    default:
        return 0;
    }
}

// ZOV_NOT_THIS_FORMAT for any other kind of JPEG, and for one of another size.
int zovDecodeLosslessJpeg(const uint8_t *data, size_t size, int width, int height, ZovLosslessPicture *picture);
