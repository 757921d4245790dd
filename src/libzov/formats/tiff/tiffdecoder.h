// Unpacks the strips or tiles of one TIFF picture, from memory to memory. One for each thread.
#pragma once

#include "libzov/core/bytereader.h"
#include "libzov/formats/jpeg/jpegcodec.h"
#include "libzov/formats/tiff/tiffcontext.h"

#include <memory>

struct libdeflate_decompressor;

class TiffDecoder {
public:
    // Input and output must be followed by this many bytes that may be read and overwritten.
    static constexpr size_t slack = 16;

    explicit TiffDecoder(const ZOV_TIFF_CONTEXT &context);
    ~TiffDecoder();

    // Tells how many of the `budget` bytes came out, also beside a failure. Fax rows come with 1
    // for white, JPEG's YCbCr as RGB, and SGI's logarithmic values as grey or RGB bytes.
    int decode(uint8_t *data, size_t size, uint8_t *out, size_t budget, size_t *produced);

private:
    int decodeFax(const uint8_t *data, size_t size, uint8_t *out, int rows, size_t *produced);
    int decodeJpeg(const uint8_t *data, size_t size, uint8_t *out, int rows, size_t *produced);
    int inflateStrip(const uint8_t *data, size_t size, uint8_t *out, size_t budget, size_t *produced);
    int decodeByRow(ByteReader in, uint8_t *out, int rows, size_t *produced) const;

    ZOV_TIFF_CONTEXT state;
    libdeflate_decompressor *inflater = nullptr;
    ZovJpegWatch watch;
    std::unique_ptr<ZovJpegDecoder> jpeg;
};

// Each reads one row and makes it fit for a screen.
void zovDecodeLogL(ByteReader &in, uint8_t *grey, int width);
void zovDecodeLogLuv32(ByteReader &in, uint8_t *rgb, int width);
void zovDecodeLogLuv24(ByteReader &in, uint8_t *rgb, int width);
