// A PNG file taken apart into what its chunks say and where its compressed pixels lie.
//
// The reader does without libpng, whose inflater is several times slower than libdeflate and which
// knows nothing of animations.
#pragma once

#include "libzov/core/zovcodec.h"
#include "libzov/formats/codecs/codedcolours.h"

#include <string>
#include <vector>

enum PngColorType : uint8_t { PngGrey = 0, PngRgb = 2, PngPalette = 3, PngGreyAlpha = 4, PngRgba = 6 };

// Chunks of pixels that follow each other, with their heads and checksums
struct PngExtent {
    int64_t offset;
    int64_t size;
};

struct PngImage {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
    int delay = 0; // milliseconds
    uint8_t dispose = 0;
    uint8_t blend = 0;
    std::vector<PngExtent> data;
};

struct PngFile {
    int samplesPerPixel() const;

    uint8_t bitDepth = 0;
    PngColorType colorType = PngGrey;
    bool interlaced = false;
    uint8_t palette[256][3] = {};
    std::vector<uint8_t> transparency; // the tRNS chunk
    int xDpi = 0;
    int yDpi = 0;
    PngImage still; // what programs without animations show; it need not be a frame
    std::vector<PngImage> frames;
    int64_t end = 0;
};

// Reads the chunks from the stream's position. With a context, their metadata go there.
int zovParsePng(ZOV_STREAM *stream, PngFile *file, ZOV_LOAD_CONTEXT *ctx);
// Runs the reader protocol for one image. `header` comes with the description and nothing else.
int zovDecodePngImage(
    ZOV_STREAM *stream, const PngFile &file, const PngImage &image, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header);

// Turns the chunks that hold texts, EXIF and profiles into a load's comment and blocks.
class PngMetadata {
public:
    explicit PngMetadata(ZOV_LOAD_CONTEXT *ctx)
        : ctx(ctx)
    {
    }

    bool wants(std::string_view chunkName) const;
    void add(std::string_view chunkName, ByteReader chunk);
    void finish(bool isGrey);

private:
    void noteColours(std::string_view chunkName, ByteReader chunk);
    void addColourProfile(bool isGrey);
    std::string inflated(const ByteReader &compressed);
    void addText(std::string_view key, const std::string &text);
    void addRawProfile(std::string_view kind, const std::string &bytes);
    void addOnce(int type, const std::string &bytes);

    ZOV_LOAD_CONTEXT *const ctx;
    // Colours without a profile, of which the codes count before the numbers
    struct {
        ZovCodedColours coded;
        bool isSrgb = false;
        double gamma = 0; // 0 = that of sRGB
        double places[4][2] = { { 0.3127, 0.3290 }, { 0.64, 0.33 }, { 0.30, 0.60 }, { 0.15, 0.06 } };
        bool isUnusual = false;
    } colours;
    std::string pairs;
    uint32_t pairCount = 0;
    size_t inflateBudget = 64 << 20; // for all chunks together
};

int zovWritePng(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx);
bool zovStoresInPng(const ZOV_METADATA_BLOCK &block);
