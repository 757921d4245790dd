// GIF's form of LZW, and the sub-blocks that its data travel in.
#pragma once

#include "libzov/core/zovcodec.h"

#include <vector>

// Up to the empty sub-block, joined. False, with what there was, when the file ends first. Null skips them.
bool zovReadGifSubBlocks(ZOV_STREAM *stream, std::vector<uint8_t> *bytes);
void zovWriteGifSubBlocks(ZOV_STREAM *stream, const std::vector<uint8_t> &bytes, size_t blockSize);

// The pixels up to `wanted`; fewer when the codes end or go wrong.
std::vector<uint8_t> zovGifLzwDecode(const std::vector<uint8_t> &codes, int minimumCodeSize, size_t wanted);

class GifLzwEncoder {
public:
    explicit GifLzwEncoder(int minimumCodeSize);
    void add(const uint8_t *pixels, int count);
    const std::vector<uint8_t> &finish();

private:
    static constexpr int tableSize = 5003;

    void clearTable();
    void putCode(int code);
    void putPrefix();
    int slotOf(uint32_t key) const;

    const int minimumCodeSize;
    int codeWidth, nextCode, prefix = -1;
    uint32_t keys[tableSize];  // prefix and pixel
    uint16_t codes[tableSize]; // 0 = free
    uint32_t pendingBits = 0;
    int pendingCount = 0;
    std::vector<uint8_t> bytes;
};
