/*
 * Turns the stored rows of a TIFF picture into rows of bytes, one call of convert for each row.
 * gatherSamples undoes prediction in the caller's own memory, reduces samples to bytes and picks
 * out those in use; convert then applies palette, YCbCr, alpha, Lab and inversion to a copy in
 * line. Because rows are changed in place, the same data must not go through twice unless it is
 * subsampled. The result points into the caller's row or a buffer of the converter, so the next
 * call may overwrite it.
 */
#include "libzov/core/parallel.h"
#include "libzov/formats/tiff/tiffpicture.h"

#include <algorithm>
#include <cmath>
#include <cstring>

static const int fixedShift = 16, fixedHalf = 1 << (fixedShift - 1);

TiffRowConverter::TiffRowConverter(const TiffPicture &source)
    : picture(source)
    , scratch(std::max<size_t>(source.bytesPerRow, size_t(source.rowWidth) * source.samplesInPlane()))
    , gathered(size_t(source.rowWidth) * source.usedSamples())
    , line(size_t(source.rowWidth) * source.channels)
{
    if (!picture.fromYCbCr)
        return;
    const double red = picture.lumaWeights[0], green = picture.lumaWeights[1], blue = picture.lumaWeights[2];
    // A factor becomes fixed point with 16 fraction bits, held between 0 and 2: 1.402 gives 91881.
    // The limit also takes the infinite quotient that a green weight of zero makes below.
    const auto fixed
        = [](double factor) { return int((factor > 0 ? std::min(factor, 2.0) : 0) * (1 << fixedShift) + 0.5); };
    // Spreads a code over the reference range: with black 16 and white 235, code 126 gives 110 *
    // 255 / 219 = 128 after truncation. The bounds of 4096 keep products with fixed(), at most
    // 2^29, inside an int.
    const auto level = [&](int code, int channel, int range) {
        const double black = picture.referenceRange[2 * channel],
                     span = picture.referenceRange[2 * channel + 1] - black;
        return int(std::clamp((code - black) * range / (span != 0 ? span : 1), -4096.0, 4096.0));
    };
    for (int code = 0; code < 256; code++) {
        const int cb = level(code, 1, 127), cr = level(code, 2, 127);
        luma[code] = level(code, 0, 255);
        redOfCr[code] = (fixed(2 - 2 * red) * cr + fixedHalf) >> fixedShift;
        blueOfCb[code] = (fixed(2 - 2 * blue) * cb + fixedHalf) >> fixedShift;
        // The green parts keep their 16 fraction bits, and one of them carries the rounding half,
        // so that convertYCbCr rounds their sum once.
        greenOfCr[code] = -fixed(red * (2 - 2 * red) / green) * cr;
        greenOfCb[code] = -fixed(blue * (2 - 2 * blue) / green) * cb + fixedHalf;
    }
}

// The sums stay in registers for the usual pixels, where waiting for the last store costs most.
template <class Sample, int Stride>
static void accumulate(uint8_t *row, size_t count)
{
    // One running sum for each sample of a pixel, wrapping at the sample's width: bytes 250 and 10
    // become 250 and 4.
    Sample sums[Stride] = {};
    for (size_t i = 0; i + Stride <= count; i += Stride) {
#pragma GCC unroll 4
        for (int c = 0; c < Stride; c++, row += sizeof(Sample)) {
            Sample step;
            memcpy(&step, row, sizeof step);
            sums[c] += step;
            memcpy(row, &sums[c], sizeof step);
        }
    }
}

template <class Sample>
static void accumulate(uint8_t *row, size_t count, int stride)
{
    if (stride == 1)
        return accumulate<Sample, 1>(row, count);
    if (stride == 3)
        return accumulate<Sample, 3>(row, count);
    if (stride == 4)
        return accumulate<Sample, 4>(row, count);
    for (size_t i = stride; i < count; i++) {
        Sample left, sample;
        memcpy(&left, row + (i - stride) * sizeof left, sizeof left);
        memcpy(&sample, row + i * sizeof left, sizeof left);
        sample += left;
        memcpy(row + i * sizeof left, &sample, sizeof left);
    }
}

// Also brings samples of whole bytes into little-endian order.
void TiffRowConverter::undoPrediction(uint8_t *row)
{
    const int bytes = picture.bitsPerSample % 8 ? 0 : picture.bitsPerSample / 8, stride = picture.samplesInPlane();
    const size_t count = size_t(picture.rowWidth) * stride;
    if (picture.predictor == 3) {
        // The row holds the highest bytes of all its numbers first, and differences of bytes.
        accumulate<uint8_t>(row, count * bytes, stride);
        // Each number is put together from its byte planes, lowest byte first: with two numbers of
        // 4 bytes, the first takes bytes 6, 4, 2 and 0. The result is little-endian whatever the
        // file's order, hence the return before the swaps.
        memcpy(scratch.data(), row, count * bytes);
        for (size_t i = 0; i < count; i++) {
            for (int b = 0; b < bytes; b++)
                row[i * bytes + b] = scratch[(bytes - 1 - b) * count + i];
        }
        return;
    }
    // Swapping comes before the sums because they carry from byte to byte within whole words.
    if (picture.bigEndian && bytes == 2) {
        for (size_t i = 0; i < count; i++)
            std::swap(row[2 * i], row[2 * i + 1]);
    } else if (picture.bigEndian && bytes > 2) {
        for (size_t i = 0; i < count; i++)
            std::reverse(row + i * bytes, row + (i + 1) * bytes);
    }
    if (picture.predictor != 2)
        return;
    if (bytes == 1)
        accumulate<uint8_t>(row, count, stride);
    else if (bytes == 2)
        accumulate<uint16_t>(row, count, stride);
    else if (bytes == 4)
        accumulate<uint32_t>(row, count, stride);
    else
        accumulate<uint64_t>(row, count, stride);
}

static uint64_t sampleAt(const uint8_t *row, size_t index, int bits)
{
    if (bits % 8 == 0)
        return tiffLoad(row + index * (bits / 8), bits / 8, false);
    // Other widths are packed from the highest bit down. For 12 bits and index 1, first is 12 and
    // span 2: bytes 1 and 2 are loaded big-endian, shifted by 16 - 4 - 12 = 0 and masked.
    const size_t first = index * bits;
    const int span = int(first % 8 + bits + 7) / 8;
    return tiffLoad(row + first / 8, span, true) >> (8 * span - first % 8 - bits) & ((uint64_t(1) << bits) - 1);
}

// Numbers of 16, 24, 32 and 64 bits differ only in how they share them out.
static uint8_t floatToByte(uint64_t value, int bits)
{
    const int exponentBits = bits == 16 ? 5 : bits == 24 ? 7 : bits == 32 ? 8 : 11;
    const int fractionBits = bits - 1 - exponentBits, bias = (1 << (exponentBits - 1)) - 1;
    const int exponent = int(value >> fractionBits & ((1 << exponentBits) - 1)) - bias;
    // Negative numbers and those below 2^-9, which would round to 0 anyway, give 0; from 1.0 up,
    // infinity included, the result is 255.
    if (value >> (bits - 1) || exponent < -9)
        return 0;
    if (exponent >= 0)
        return 255;
    // The leading one is not stored and is put back. A 16-bit 0.5 has mantissa 1024 and shift 11,
    // so (1024 * 255 + 1024) >> 11 gives 128.
    const uint64_t one = uint64_t(1) << fractionBits, mantissa = one | (value & (one - 1));
    const int shift = fractionBits - exponent;
    return uint8_t((mantissa * 255 + (uint64_t(1) << (shift - 1))) >> shift);
}

ZOV_VECTORIZED static void takeHighBytes(const uint8_t *__restrict words, uint8_t *__restrict out, size_t count)
{
    for (size_t i = 0; i < count; i++)
        out[i] = words[2 * i + 1];
}

// Unsigned bytes are returned where they stand and out stays untouched, so callers must go by the
// result.
const uint8_t *TiffRowConverter::toBytes(const uint8_t *row, uint8_t *out) const
{
    const int bits = picture.bitsPerSample;
    const size_t count = size_t(picture.rowWidth) * picture.samplesInPlane();
    if (picture.format == TiffPicture::Format::Float) {
        for (size_t i = 0; i < count; i++)
            out[i] = floatToByte(sampleAt(row, i, bits), bits);
    } else if (picture.format == TiffPicture::Format::Unsigned && bits == 8) {
        return row;
    } else if (picture.format == TiffPicture::Format::Unsigned && bits == 16) {
        takeHighBytes(row, out, count);
    } else {
        // Flipping the sign bit moves signed samples up by half the range: in 8 bits, -128 becomes
        // 0 and 0 becomes 128. Below 8 bits values are stretched, so 7 of 15 gives 119.
        const uint64_t sign = picture.format == TiffPicture::Format::Signed ? uint64_t(1) << (bits - 1) : 0;
        for (size_t i = 0; i < count; i++) {
            const uint64_t value = sampleAt(row, i, bits) ^ sign;
            out[i] = uint8_t(bits >= 8 ? value >> (bits - 8) : value * 255 / ((1 << bits) - 1));
        }
    }
    return out;
}

// A group holds the brightness of a small rectangle of pixels, then their one colour.
void TiffRowConverter::expandChroma(const uint8_t *groups, int y)
{
    // With 2 x 2 pixels a group is 6 bytes: for x = 3, y = 1 it starts at byte 6, with the
    // brightness at 3 and the colour at 4 and 5 within it.
    const int across = picture.chromaAcross, lumas = across * picture.chromaDown;
    for (int x = 0; x < picture.rowWidth; x++) {
        const uint8_t *group = groups + size_t(x / across) * (lumas + 2);
        gathered[3 * x] = group[y * across + x % across];
        gathered[3 * x + 1] = group[lumas];
        gathered[3 * x + 2] = group[lumas + 1];
    }
}

// The used samples of a row as bytes, pixel by pixel.
const uint8_t *TiffRowConverter::gatherSamples(uint8_t *const *planes, int y)
{
    // One stored row of groups serves chromaDown picture rows, so it is read without being
    // changed.
    if (picture.isSubsampled()) {
        expandChroma(planes[0] + size_t(y / picture.chromaDown) * picture.bytesPerRow, y % picture.chromaDown);
        return gathered.data();
    }
    const int used = picture.usedSamples(), stored = picture.samplesInPlane(), taken = std::min(used, stored);
    const int first = stored == 1 ? 0 : picture.firstSample;
    for (int plane = 0; plane < picture.planes(); plane++) {
        uint8_t *row = planes[plane] + size_t(y) * picture.bytesPerRow;
        undoPrediction(row);
        const uint8_t *bytes = picture.packed ? row : toBytes(row, scratch.data());
        if (stored == used)
            return bytes;
        for (size_t x = 0; x < size_t(picture.rowWidth); x++) {
            for (int c = 0; c < taken; c++)
                gathered[x * used + plane + c] = bytes[x * stored + first + c];
        }
    }
    return gathered.data();
}

void TiffRowConverter::lookUpPalette(uint8_t *const *planes, int y, const uint8_t *samples)
{
    // The index is read again from the row, which gatherSamples has already undone, because below
    // 8 bits the byte in samples is scaled. The palette has to cover each value that bitsPerSample
    // allows.
    const uint8_t *row = planes[0] + size_t(y) * picture.bytesPerRow;
    for (size_t x = 0; x < size_t(picture.rowWidth); x++) {
        const size_t index = sampleAt(row, x * picture.samplesInPlane(), picture.bitsPerSample);
        memcpy(&line[x * picture.channels], &picture.palette[3 * index], 3);
        if (picture.channels == 4)
            line[4 * x + 3] = samples[2 * x + 1];
    }
}

void TiffRowConverter::convertYCbCr()
{
    const auto toByte = [](int value) { return uint8_t(std::clamp(value, 0, 255)); };
    for (size_t i = 0; i < line.size(); i += picture.channels) {
        const int y = luma[line[i]], cb = line[i + 1], cr = line[i + 2];
        line[i] = toByte(y + redOfCr[cr]);
        line[i + 1] = toByte(y + ((greenOfCb[cb] + greenOfCr[cr]) >> fixedShift));
        line[i + 2] = toByte(y + blueOfCb[cb]);
    }
}

static void divideByAlpha(std::vector<uint8_t> &line, int channels)
{
    for (size_t i = 0; i < line.size(); i += channels) {
        const int alpha = line[i + channels - 1];
        // Alpha 0 would divide by zero and 255 changes nothing. Colour 64 under alpha 128 becomes
        // 127, and colour above its alpha stops at 255.
        for (int c = 0; c < channels - 1 && alpha != 0 && alpha != 255; c++)
            line[i + c] = uint8_t(std::min(line[i + c] * 255 / alpha, 255));
    }
}

const uint8_t *TiffRowConverter::convert(uint8_t *const *planes, int y)
{
    const uint8_t *samples = gatherSamples(planes, y);
    const bool signedLab = picture.photometric == TiffPhotometric::CieLab && picture.colours == 3;
    const bool premultiplied = picture.alpha == TiffPicture::Alpha::Premultiplied;
    const bool needsWork
        = !picture.palette.empty() || picture.fromYCbCr || signedLab || premultiplied || picture.isInverted();
    if (picture.packed || !needsWork)
        return samples;

    if (picture.palette.empty())
        memcpy(line.data(), samples, line.size());
    else
        lookUpPalette(planes, y, samples);
    if (picture.fromYCbCr)
        convertYCbCr();
    if (premultiplied)
        divideByAlpha(line, picture.channels);
    // Lab's a and b are signed, and the flip moves their zero to 128.
    for (size_t i = 0; signedLab && i < line.size(); i += 3) {
        line[i + 1] ^= 0x80;
        line[i + 2] ^= 0x80;
    }
    // Inversion touches the first byte of a pixel, so an alpha after it stays.
    for (size_t i = 0; picture.isInverted() && i < line.size(); i += picture.channels)
        line[i] = uint8_t(~line[i]);
    return line.data();
}
