// What a TIFF directory says about its pixels, and the way from its samples to lines of bytes.
#pragma once

#include "libzov/core/reader.h"
#include "libzov/formats/tiff/tiffcontext.h"
#include "libzov/metadata/tiffstructure.h"

struct TiffPicture : ZOV_TIFF_CONTEXT {
    enum class Format { Unsigned = 1, Signed = 2, Float = 3 };
    enum class Alpha { None, Unspecified, Premultiplied, Straight };

    // Answers a status, and leaves a message in the context for what it can't read.
    int read(const TiffStructure &tiff, const TiffDirectory &directory, ZOV_LOAD_CONTEXT *ctx);

    bool isFax() const { return compression >= TiffCompression::CcittRle && compression <= TiffCompression::Group4; }
    bool isInverted() const { return (photometric == TiffPhotometric::WhiteIsZero) != isFax(); }
    bool isSubsampled() const { return chromaAcross * chromaDown > 1; }
    int blockLength() const { return tileWidth ? tileLength : rowsPerStrip; }
    int blocksAcross() const { return tileWidth ? (imageWidth + tileWidth - 1) / tileWidth : 1; }
    int blocksDown() const { return (imageLength + blockLength() - 1) / blockLength(); }
    // The samples that are looked at: the colours, and alpha.
    int usedSamples() const { return colours + (alpha != Alpha::None); }
    int planes() const { return planarConfig == 2 ? usedSamples() : 1; }
    int samplesInPlane() const { return planarConfig == 2 ? 1 : samplesPerPixel; }
    // Subsampled rows are stored in groups, which count as one "row" of bytesPerRow.
    size_t bytesOfRows(int rows) const { return size_t((rows + chromaDown - 1) / chromaDown) * bytesPerRow; }

    bool bigEndian = false;
    Format format = Format::Unsigned;
    Alpha alpha = Alpha::None;
    int predictor = 1;
    int colours = 1;
    int firstSample = 0; // of the used ones
    bool packed = false; // grey or indices that the core takes as they are
    bool fromYCbCr = false;
    int chromaAcross = 1;
    int chromaDown = 1;
    int channels = 1; // of a converted line
    double lumaWeights[3] = { 0.299, 0.587, 0.114 };
    double referenceRange[6] = { 0, 255, 128, 255, 128, 255 };
    std::vector<uint8_t> palette; // red, green, blue for every index
    std::vector<uint8_t> jpegTableBytes;
};

// Turns decoded rows into lines of `channels` bytes for each pixel. One for each thread.
class TiffRowConverter {
public:
    explicit TiffRowConverter(const TiffPicture &picture);

    // Line `y` of a block whose planes begin at `planes` and are changed on the way. The answer
    // holds until the next call.
    const uint8_t *convert(uint8_t *const *planes, int y);

private:
    void undoPrediction(uint8_t *row);
    const uint8_t *toBytes(const uint8_t *row, uint8_t *out) const;
    const uint8_t *gatherSamples(uint8_t *const *planes, int y);
    void expandChroma(const uint8_t *group, int y);
    void lookUpPalette(uint8_t *const *planes, int y, const uint8_t *samples);
    void convertYCbCr();

    const TiffPicture &picture;
    std::vector<uint8_t> scratch;
    std::vector<uint8_t> gathered;
    std::vector<uint8_t> line;
    int luma[256], redOfCr[256], blueOfCb[256], greenOfCr[256], greenOfCb[256];
};
