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

// ZOV_NOT_THIS_FORMAT for any other kind of JPEG, and for one of another size.
int zovDecodeLosslessJpeg(const uint8_t *data, size_t size, int width, int height, ZovLosslessPicture *picture);
