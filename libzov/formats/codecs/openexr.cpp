// OpenEXR through the C interface of its library, which knows every compression and the
// luminance-chroma form. The data window of the first part is delivered.
#include "libzov/core/parallel.h"
#include "libzov/formats/codecs/codecsupport.h"

#include <ImfCRgbaFile.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>
#include <vector>

namespace {

constexpr char libraryName[] = "libOpenEXR-3_1.so.30";

struct OpenExr : ZovCodecLibrary {
    OpenExr()
        : ZovCodecLibrary(libraryName)
    {
    }
    ZOV_IMPORT(ImfOpenInputFile);
    ZOV_IMPORT(ImfCloseInputFile);
    ZOV_IMPORT(ImfInputHeader);
    ZOV_IMPORT(ImfHeaderDataWindow);
    ZOV_IMPORT(ImfInputSetFrameBuffer);
    ZOV_IMPORT(ImfInputReadPixels);
    ZOV_IMPORT(ImfHalfToFloat);
};

// What readLayout learns from the header. The sides are 64 bits wide, because a window between the
// extremes of int has more columns than an int can hold.
struct Layout {
    int left = 0;
    int top = 0;
    int64_t width = 0;
    int64_t height = 0;
    int compression = 0;
    int bits = 16;
    bool hasColour = false;
    bool hasLuminance = false;
    bool hasAlpha = false;

    // Luminance alone gives 1 and colour 3; alpha adds one to either.
    int channels() const { return (hasColour ? 3 : 1) + hasAlpha; }
};

// From the 65536 half floats to bytes
class ToneCurve {
public:
    // A gamma of 0 or less means no curve, that is an exponent of 1.
    ToneCurve(const OpenExr &exr, float gamma)
        : exponent(gamma > 0 ? 1 / gamma : 1)
        , values(65536)
        , levels(65536)
    {
        // The index is the bit pattern of the half, not its value: entry 0x3C00 holds 1.0 and the
        // level 255.
        for (size_t half = 0; half < values.size(); ++half) {
            values[half] = exr.ImfHalfToFloat(ImfHalf(half));
            levels[half] = levelOf(values[half], exponent);
        }
    }

    // Reads the tables without changing them, so several bands can share one curve. For a file
    // without colour just the red field is used, as the library repeats the luminance in all
    // three.
    void convert(const ImfRgba *pixel, int count, const Layout &layout, uint8_t *target) const
    {
        for (; count > 0; --count, ++pixel) {
            // The file's colours are multiplied by alpha.
            const float alpha = layout.hasAlpha ? values[pixel->a] : 1;
            const auto level = [&](ImfHalf half) {
                // The division has to come before the curve, so the ready table serves only where
                // alpha is 0, 1 or outside that range. With 0.25 at alpha 0.5 and no curve, 0.5
                // becomes 128.
                return alpha > 0 && alpha < 1 ? levelOf(values[half] / alpha, exponent) : levels[half];
            };
            *target++ = level(pixel->r);
            if (layout.hasColour) {
                *target++ = level(pixel->g);
                *target++ = level(pixel->b);
            }
            // Alpha gets the exponent 1, so gamma does not touch it.
            if (layout.hasAlpha)
                *target++ = levelOf(alpha, 1);
        }
    }

private:
    static uint8_t levelOf(float value, float power)
    {
        // The negation sends NaN to 0 together with negative values, and infinity ends at 255.
        return !(value > 0) ? 0
            : value >= 1    ? 255
                            : uint8_t((power == 1 ? value : std::pow(value, power)) * 255 + 0.5f);
    }

    float exponent;
    std::vector<float> values;
    std::vector<uint8_t> levels;
};

} // namespace

// An entry is a name, four bytes of sample type and twelve more that are skipped. An empty name
// ends the list. The reader is a copy, so the caller's own is not moved.
static void readChannelList(ByteReader in, Layout *layout)
{
    constexpr uint32_t halfType = 1;
    for (std::string_view name; !(name = in.cString()).empty(); in.skip(12)) {
        // Overwritten by every entry, so the last channel decides.
        layout->bits = in.le32() == halfType ? 16 : 32;
        // RY marks the luminance-chroma form, which the library turns into red, green and blue.
        layout->hasColour |= name == "R" || name == "G" || name == "B" || name == "RY";
        layout->hasLuminance |= name == "Y";
        layout->hasAlpha |= name == "A";
    }
}

static std::string readName(ZOV_STREAM *stream)
{
    std::string name;
    // Stops at the closing zero and also at the end of the file, where getc is negative. A header
    // that breaks off thus looks like one that ends.
    for (int letter; name.size() < 256 && (letter = std::getc(stream->file)) > 0;)
        name += char(letter);
    return name;
}

// The library takes memory by the header's word as soon as it opens a file, so we look first.
static bool readLayout(ZOV_STREAM *stream, Layout *layout)
{
    // Past the signature and the version field. Then come the attributes, each a name, a type
    // name, a size and the value, until an empty name.
    zovSkip(stream, 8);
    for (std::string name; !(name = readName(stream)).empty();) {
        readName(stream);
        const uint32_t size = zovReadLongLE(stream);
        if (size > zovBytesLeft(stream))
            return false;
        // At most 64 KiB of a value are looked at, but the skip below passes its full size.
        const std::string value = zovPeek(stream, std::min<uint32_t>(size, 64 << 10));
        ByteReader in(value.data(), value.size());
        if (name == "channels") {
            readChannelList(in, layout);
        } else if (name == "compression") {
            layout->compression = in.u8();
        } else if (name == "dataWindow") {
            layout->left = int32_t(in.le32());
            layout->top = int32_t(in.le32());
            // Both edges belong to the window: 0 to 1919 is 1920 columns. Subtracting in 64 bits
            // cannot overflow.
            layout->width = int64_t(int32_t(in.le32())) - layout->left + 1;
            layout->height = int64_t(int32_t(in.le32())) - layout->top + 1;
        }
        zovSkip(stream, size);
    }
    return zovCodecSizeIsSane(layout->width, layout->height);
}

// With a file object of its own, so that bands can be read side by side.
static int readBand(const OpenExr &exr, const char *path, const Layout &layout, const ToneCurve &curve, int first,
    int end, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int linesAtOnce = 32;
    const auto file = zovOwned(exr.ImfOpenInputFile(path), exr.ImfCloseInputFile);
    if (!file)
        return ZOV_CORRUPT;
    int left, top, right, bottom;
    exr.ImfHeaderDataWindow(exr.ImfInputHeader(file.get()), &left, &top, &right, &bottom);
    // The buffers are sized by our own reading of the header, so the library must see the same
    // window before it writes into them.
    if (left != layout.left || top != layout.top || int64_t(right) - left + 1 != layout.width)
        return ZOV_CORRUPT;

    const int width = int(layout.width);
    std::vector<ImfRgba> halves(size_t(width) * linesAtOnce);
    std::vector<uint8_t> bytes(halves.size() * layout.channels());
    for (int line = first; line < end; line += linesAtOnce) {
        const int count = std::min(linesAtOnce, end - line);
        // The library wants the address of the pixel (0, 0), wherever that would lie.
        const uintptr_t origin
            = uintptr_t(halves.data()) - uintptr_t((int64_t(top) + line) * width + left) * sizeof(ImfRgba);
        if (!exr.ImfInputSetFrameBuffer(file.get(), reinterpret_cast<ImfRgba *>(origin), 1, width)
            || !exr.ImfInputReadPixels(file.get(), top + line, top + line + count - 1))
            return ZOV_CORRUPT;
        curve.convert(halves.data(), count * width, layout, bytes.data());
        if (int status
            = zovLoadPutBlock(ctx, bytes.data(), size_t(width) * layout.channels(), 0, line, count, 0, width))
            return status;
    }
    return ZOV_OK;
}

static int readPixels(const char *path, const Layout &layout, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int largestBlock = 256;
    const OpenExr *exr = zovCodec<OpenExr>();
    if (!exr)
        return ZOV_CODEC_FAILED;
    const ToneCurve curve(*exr, ctx->params.exrGamma);
    const int height = int(layout.height), threads = zovCodecThreads(layout.width, height);
    // Bands are whole multiples of 256 lines, so no compressed block is shared by two of them and
    // decoded twice. A height of 3000 on 4 threads gives 750 / 256 + 1 = 3 blocks, that is 768
    // lines and 4 bands.
    const int bandHeight = (height / threads / largestBlock + 1) * largestBlock;
    // Bands on different threads may write it. If several fail, the last one to write is reported.
    std::atomic<int> failure = ZOV_OK;
    zovParallelTasks((height + bandHeight - 1) / bandHeight, threads, [&](int band) {
        const int first = band * bandHeight;
        if (int status = readBand(*exr, path, layout, curve, first, std::min(first + bandHeight, height), ctx))
            failure = status;
    });
    return failure;
}

static int zovReadOpenExr(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // Indexed by the compression byte of the file, which is checked against the size of this table
    // before use.
    static const char *const compressions[]
        = { "", "RLE", "ZIPS", "ZIP", "PIZ", "PXR24", "B44", "B44A", "DWAA", "DWAB" };
    if (zovPeek(stream, 4) != "\x76\x2F\x31\x01")
        return ZOV_NOT_THIS_FORMAT;
    // Provides the path by which the library opens the file once per band, so it must live until
    // readPixels has returned.
    ZovNamedInput input;
    if (int status = input.open(stream))
        return status;
    Layout layout;
    if (!readLayout(stream, &layout))
        return ZOV_CORRUPT;
    if (layout.compression >= int(std::size(compressions)))
        return zovLoadRefuse(ctx, "Unknown OpenEXR compression");
    if (!layout.hasColour && !layout.hasLuminance)
        return zovLoadRefuse(ctx, "No colour or luminance channels");

    ZOV_IMAGE_HEADER header = zovCodecHeader(int(layout.width), int(layout.height), layout.channels(), layout.bits,
        layout.compression ? ZOV_COMPRESSION_OTHER : ZOV_COMPRESSION_NONE);
    std::strcpy(header.compressionText, compressions[layout.compression]);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = readPixels(input.path(), layout, ctx);
    zovLoadEnd(ctx);
    return status;
}

static const ZOV_FORMAT rows[] = {
    { "exr", "OpenEXR", "exr", ZOV_FORMAT_PROBED, zovReadOpenExr, nullptr, nullptr,
        [] { return zovCodecIsInstalled(libraryName); } },
};
static const ZovFormatFamily family(rows);
