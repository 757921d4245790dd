// How the pixels of one TIFF picture are coded. Readers of fax files fill in a cleared one with
// what the fax decoders need.
#pragma once

#include <cstddef>
#include <cstdint>

namespace TiffCompression {
enum : uint16_t {
    None = 1,
    CcittRle = 2,
    Group3 = 3,
    Group4 = 4,
    Lzw = 5,
    OldJpeg = 6,
    Jpeg = 7,
    AdobeDeflate = 8,
    PackBits = 32773,
    ThunderScan = 32809,
    Deflate = 32946,
    SgiLog = 34676,
    SgiLog24 = 34677
};
}

namespace TiffPhotometric {
enum : uint16_t {
    WhiteIsZero = 0,
    BlackIsZero = 1,
    Rgb = 2,
    Palette = 3,
    Mask = 4,
    Separated = 5,
    YCbCr = 6,
    CieLab = 8,
    IccLab = 9,
    LogL = 32844,
    LogLuv = 32845
};
}

struct ZOV_TIFF_CONTEXT {
    int32_t imageWidth;
    int32_t imageLength;
    int32_t bitsPerSample;
    int32_t samplesPerPixel;
    int32_t planarConfig; // 2 = a plane for each sample
    uint16_t compression;
    uint16_t photometric;
    int16_t fillOrder;  // 2 = least significant bit first
    uint32_t t4Options; // bit 0 = two-dimensional
    int32_t rowsPerStrip;
    int32_t tileWidth; // 0 for strips
    int32_t tileLength;
    const uint8_t *jpegTables;
    size_t jpegTablesSize;
    int32_t bytesPerRow; // of a decoded strip or tile
    int32_t rowWidth;    // the same in pixels

    // The fax decoder's state. A row is held as the places where its colour changes.
    const uint8_t *bitOrder;
    uint32_t bits; // the next one is the highest
    int32_t bitsAvailable;
    bool endOfLine; // the zeros of an end-of-line code have been read
    int32_t *changeBuffer;
    int32_t *referenceChanges;
    int32_t *currentChanges;
};

// A table that reverses the bits of a byte, or one that leaves them.
const uint8_t *zovGetBitReverseTable(int reverse);
