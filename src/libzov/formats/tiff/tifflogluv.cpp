// SGI's logarithmic codings of high dynamic range pictures.
#include "libzov/formats/tiff/tiffdecoder.h"

#include <algorithm>
#include <cmath>

namespace {

// A row of cells with the same v. `firstU` is the left edge of its first cell and `cellsBefore`
// that cell's number, so a row's length is the distance to the next row's number: 4 cells in the
// first, 6 in the second.
struct ChromaRow {
    float firstU;
    int16_t cellsBefore;
};

} // namespace

// The 24-bit form numbers square cells that cover the visible colours, row by row.
static const double cellSize = 0.0035, firstV = 0.01694;
// A cell number has 14 bits and could reach 16383. Those from 16289 on lie behind the last row and
// name no colour.
static const int cellCount = 16289;
// `cellsBefore` must begin with 0 and rise from row to row, as zovDecodeLogLuv24 searches it by
// halving. The place in the table gives v, so a row can't be left out or moved.
static const ChromaRow chromaRows[163] = { { 0.247663f, 0 }, { 0.243779f, 4 }, { 0.241684f, 10 }, { 0.237874f, 17 },
    { 0.235906f, 26 }, { 0.232153f, 36 }, { 0.228352f, 48 }, { 0.226259f, 62 }, { 0.222371f, 77 }, { 0.220410f, 94 },
    { 0.214710f, 112 }, { 0.212714f, 133 }, { 0.210721f, 155 }, { 0.204976f, 178 }, { 0.202986f, 204 },
    { 0.199245f, 231 }, { 0.195525f, 260 }, { 0.193560f, 291 }, { 0.189878f, 323 }, { 0.186216f, 357 },
    { 0.186216f, 393 }, { 0.182592f, 429 }, { 0.179003f, 467 }, { 0.175466f, 507 }, { 0.172001f, 549 },
    { 0.172001f, 593 }, { 0.168612f, 637 }, { 0.168612f, 683 }, { 0.163575f, 729 }, { 0.158642f, 778 },
    { 0.158642f, 830 }, { 0.158642f, 882 }, { 0.153815f, 934 }, { 0.153815f, 989 }, { 0.149097f, 1044 },
    { 0.149097f, 1102 }, { 0.142746f, 1160 }, { 0.142746f, 1222 }, { 0.142746f, 1284 }, { 0.138270f, 1346 },
    { 0.138270f, 1411 }, { 0.138270f, 1476 }, { 0.132166f, 1541 }, { 0.132166f, 1610 }, { 0.126204f, 1679 },
    { 0.126204f, 1752 }, { 0.126204f, 1825 }, { 0.120381f, 1898 }, { 0.120381f, 1975 }, { 0.120381f, 2052 },
    { 0.120381f, 2129 }, { 0.112962f, 2206 }, { 0.112962f, 2288 }, { 0.112962f, 2370 }, { 0.107450f, 2452 },
    { 0.107450f, 2538 }, { 0.107450f, 2624 }, { 0.107450f, 2710 }, { 0.100343f, 2796 }, { 0.100343f, 2887 },
    { 0.100343f, 2978 }, { 0.095126f, 3069 }, { 0.095126f, 3164 }, { 0.095126f, 3259 }, { 0.095126f, 3354 },
    { 0.088276f, 3449 }, { 0.088276f, 3549 }, { 0.088276f, 3649 }, { 0.088276f, 3749 }, { 0.081523f, 3849 },
    { 0.081523f, 3954 }, { 0.081523f, 4059 }, { 0.081523f, 4164 }, { 0.074861f, 4269 }, { 0.074861f, 4379 },
    { 0.074861f, 4489 }, { 0.074861f, 4599 }, { 0.068290f, 4709 }, { 0.068290f, 4824 }, { 0.068290f, 4939 },
    { 0.068290f, 5054 }, { 0.063573f, 5169 }, { 0.063573f, 5288 }, { 0.063573f, 5407 }, { 0.063573f, 5526 },
    { 0.057219f, 5645 }, { 0.057219f, 5769 }, { 0.057219f, 5893 }, { 0.057219f, 6017 }, { 0.050985f, 6141 },
    { 0.050985f, 6270 }, { 0.050985f, 6399 }, { 0.050985f, 6528 }, { 0.050985f, 6657 }, { 0.044859f, 6786 },
    { 0.044859f, 6920 }, { 0.044859f, 7054 }, { 0.044859f, 7188 }, { 0.040571f, 7322 }, { 0.040571f, 7460 },
    { 0.040571f, 7598 }, { 0.040571f, 7736 }, { 0.036339f, 7874 }, { 0.036339f, 8016 }, { 0.036339f, 8158 },
    { 0.036339f, 8300 }, { 0.032139f, 8442 }, { 0.032139f, 8588 }, { 0.032139f, 8734 }, { 0.032139f, 8880 },
    { 0.027947f, 9026 }, { 0.027947f, 9176 }, { 0.027947f, 9326 }, { 0.023739f, 9476 }, { 0.023739f, 9630 },
    { 0.023739f, 9784 }, { 0.023739f, 9938 }, { 0.019504f, 10092 }, { 0.019504f, 10250 }, { 0.019504f, 10408 },
    { 0.016976f, 10566 }, { 0.016976f, 10727 }, { 0.016976f, 10888 }, { 0.016976f, 11049 }, { 0.012639f, 11210 },
    { 0.012639f, 11375 }, { 0.012639f, 11540 }, { 0.009991f, 11705 }, { 0.009991f, 11873 }, { 0.009991f, 12041 },
    { 0.009016f, 12209 }, { 0.009016f, 12379 }, { 0.009016f, 12549 }, { 0.006217f, 12719 }, { 0.006217f, 12892 },
    { 0.005097f, 13065 }, { 0.005097f, 13240 }, { 0.005097f, 13415 }, { 0.003909f, 13590 }, { 0.003909f, 13767 },
    { 0.002340f, 13944 }, { 0.002389f, 14121 }, { 0.001068f, 14291 }, { 0.001653f, 14455 }, { 0.000717f, 14612 },
    { 0.001614f, 14762 }, { 0.000270f, 14905 }, { 0.000484f, 15041 }, { 0.001103f, 15170 }, { 0.001242f, 15293 },
    { 0.001188f, 15408 }, { 0.001011f, 15517 }, { 0.000709f, 15620 }, { 0.000301f, 15717 }, { 0.002416f, 15806 },
    { 0.003251f, 15888 }, { 0.003246f, 15964 }, { 0.004141f, 16033 }, { 0.005963f, 16095 }, { 0.008839f, 16150 },
    { 0.010490f, 16197 }, { 0.016994f, 16237 }, { 0.023659f, 16268 } };

static uint8_t toByte(double light)
{
    // The square root serves as the screen's gamma: a light of 0.25 becomes 128. The ends are cut
    // off first, because a double outside the range of a byte has no defined conversion.
    return light <= 0 ? 0 : light >= 1 ? 255 : uint8_t(256 * std::sqrt(light));
}

// The highest bit is the sign and the other 15 a logarithm with 256 steps for each doubling. Level
// 16384 gives about 1, and 16640 twice as much.
static double zovLogL16ToY(uint32_t value)
{
    const int level = value & 0x7FFF;
    // Half a step leads to the middle of the interval that a level covers. Level 0 is set apart as
    // true black, which the formula would only come near.
    const double luminance = level ? std::exp2((level + 0.5) / 256 - 64) : 0;
    return value & 0x8000 ? -luminance : luminance;
}

static void luvToRgb(double luminance, double u, double v, uint8_t *rgb)
{
    // Goes from u and v to the chromaticities x and y. For u = 4/19 and v = 9/19 the divisor is
    // 108/19 and both become 1/3, which is neutral. Both callers add half a step to v, so it is
    // never zero, and it stays below 0.63, which keeps the divisor positive.
    const double scale = 1 / (6 * u - 16 * v + 12), chromaX = 9 * u * scale, chromaY = 4 * v * scale;
    // Negative luminance can't be shown and turns black. The other two values follow from it by
    // the ratios of the chromaticities.
    const double y = std::max(luminance, 0.0), x = chromaX / chromaY * y, z = (1 - chromaX - chromaY) / chromaY * y;
    // The factors of each line add up to 1, so a neutral colour, with x, y and z alike, gives
    // three equal bytes.
    rgb[0] = toByte(2.690 * x - 1.276 * y - 0.414 * z);
    rgb[1] = toByte(-1.022 * x + 1.978 * y + 0.044 * z);
    rgb[2] = toByte(0.061 * x - 0.224 * y + 1.163 * z);
}

// A row is stored as run-length coded planes of bytes, the highest first.
static std::vector<uint32_t> readPlanes(ByteReader &in, int planes, int width)
{
    // Starts with zeros, so bytes that a short input doesn't deliver count as 0. The callers see
    // the failure in `in`.
    std::vector<uint32_t> values(width);
    for (int shift = 8 * (planes - 1); shift >= 0; shift -= 8) {
        // Each plane fills the whole width before the next begins. Checking the input here ends
        // the loop on data that breaks off.
        for (int x = 0; x < width && in.ok();) {
            const int control = in.u8();
            const bool isRun = control >= 128;
            const uint32_t repeated = isRun ? in.u8() : 0;
            // A control byte from 128 on repeats the next byte 2 to 129 times: 130 stands for four
            // copies. A lower one announces that many single bytes, and 0 none.
            for (int left = isRun ? control - 126 : control; left > 0; left--, x++) {
                const uint32_t byte = isRun ? repeated : in.u8();
                // Bytes beyond the width are still read, so that the next plane starts at the
                // right place, but not stored.
                if (x < width)
                    values[x] |= byte << shift;
            }
        }
    }
    return values;
}

void zovDecodeLogL(ByteReader &in, uint8_t *grey, int width)
{
    for (uint32_t value : readPlanes(in, 2, width))
        *grey++ = toByte(zovLogL16ToY(value));
}

void zovDecodeLogLuv32(ByteReader &in, uint8_t *rgb, int width)
{
    for (uint32_t value : readPlanes(in, 4, width)) {
        // The upper half is the luminance, followed by a byte each for u and v in steps of 1/410.
        // A u byte of 86 means 86.5 / 410, about 0.211.
        luvToRgb(zovLogL16ToY(value >> 16), ((value >> 8 & 255) + 0.5) / 410, ((value & 255) + 0.5) / 410, rgb);
        rgb += 3;
    }
}

void zovDecodeLogLuv24(ByteReader &in, uint8_t *rgb, int width)
{
    for (int x = 0; x < width; x++, rgb += 3) {
        // This form has no runs or planes: each pixel takes three bytes, ten bits of luminance
        // above 14 bits of cell number.
        const uint32_t value = in.be24();
        const int level = value >> 14, cell = value & 0x3FFF;
        // Neutral white, kept for numbers without a cell, so such a pixel loses its colour but not
        // its brightness.
        double u = 0.210526316, v = 0.473684211;
        if (cell < cellCount) {
            // Finds the first row that begins behind the cell and steps back one. Cell 12 lies in
            // the third row, which starts at 10, so u is 0.241684 + 2.5 * 0.0035. The step back
            // stays in the table because the first row begins at 0.
            const ChromaRow *row = std::partition_point(std::begin(chromaRows), std::end(chromaRows),
                                       [cell](const ChromaRow &candidate) { return candidate.cellsBefore <= cell; })
                - 1;
            u = row->firstU + (cell - row->cellsBefore + 0.5) * cellSize;
            v = firstV + (row - chromaRows + 0.5) * cellSize;
        }
        // Coarser than the 16-bit form, with 64 steps for each doubling: level 768 is about 1 and
        // the highest, 1023, nearly 16.
        luvToRgb(level ? std::exp2((level + 0.5) / 64 - 12) : 0, u, v, rgb);
    }
}
