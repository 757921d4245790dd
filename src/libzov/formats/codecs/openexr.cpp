// OpenEXR through the C interface of its library, which knows every compression and the
// luminance-chroma form. The display window of the first part is delivered.
#include "libzov/core/parallel.h"
#include "libzov/formats/codecs/codecsupport.h"
#include "libzov/formats/common/samples.h"

#include <ImfCRgbaFile.h>
#include <OpenEXRConfig.h>

#include <algorithm>
#include <atomic>
#include <cstring>
#include <map>
#include <vector>

namespace {

constexpr char libraryName[] = "OpenEXR";

// The library's namespace is called after its version.
#define AS_TEXT(name) #name
#define VALUE_AS_TEXT(name) AS_TEXT(name)
#define NAMESPACE VALUE_AS_TEXT(OPENEXR_IMF_INTERNAL_NAMESPACE)
static_assert(sizeof NAMESPACE == 7 + 1, "stands in the name of setLayerName");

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

    // The C interface has no layers, but its file is the C++ RgbaInputFile, which has.
    using SetLayerName = void (*)(ImfInputFile *, const std::string &);
    SetLayerName setLayerName = reinterpret_cast<SetLayerName>(importSymbol(
        "_ZN7" NAMESPACE "13RgbaInputFile12setLayerNameERKNSt7__cxx1112basic_stringIcSt11char_traitsIcESaIcEEE"));
};

struct Window {
    int64_t left = 0;
    int64_t top = 0;
    int64_t width = 0;
    int64_t height = 0;
};

struct Layer {
    std::string name;
    int bits = 16;
    bool hasColour = false;
    bool hasLuminance = false;
    bool hasAlpha = false;

    int channels() const { return (hasColour ? 3 : 1) + hasAlpha; }
};

struct Layout {
    Window data;
    Window display;
    int compression = 0;
    Layer layer;
    bool hasMoreLayers = false;
    bool hasMoreChannels = false; // as depth
    int64_t unknownBytes = 0;     // of other programs' attributes
    bool hasTexts = false;        // among these
};

// From the 65536 half floats to bytes
class ToneCurve {
public:
    ToneCurve(const OpenExr &exr, float gamma)
        : exponent(gamma > 0 ? 1 / gamma : 1)
        , values(65536)
        , levels(65536)
    {
        for (size_t half = 0; half < values.size(); ++half) {
            values[half] = exr.ImfHalfToFloat(ImfHalf(half));
            levels[half] = zovLevelOfLight(values[half], exponent);
        }
    }

    void convert(const ImfRgba *pixel, int count, const Layer &layer, uint8_t *target) const
    {
        for (; count > 0; --count, ++pixel) {
            // The file's colours are multiplied by alpha.
            const float alpha = layer.hasAlpha ? values[pixel->a] : 1;
            const auto level = [&](ImfHalf half) {
                return alpha > 0 && alpha < 1 ? zovLevelOfLight(values[half] / alpha, exponent) : levels[half];
            };
            *target++ = level(pixel->r);
            if (layer.hasColour) {
                *target++ = level(pixel->g);
                *target++ = level(pixel->b);
            }
            if (layer.hasAlpha)
                *target++ = zovLevelOfLight(alpha, 1);
        }
    }

private:
    float exponent;
    std::vector<float> values;
    std::vector<uint8_t> levels;
};

} // namespace

// Chooses the layer without a name, else one with colours; renderers give alpha to their final one.
static void readChannelList(ByteReader in, Layout *layout)
{
    constexpr uint32_t halfType = 1;
    std::map<std::string, Layer> layers;
    for (std::string_view name; !(name = in.cString()).empty(); in.skip(12)) {
        const size_t dot = name.rfind('.');
        const std::string layerName(name.substr(0, dot == name.npos ? 0 : dot));
        const std::string_view channel = name.substr(dot + 1);
        Layer &layer = layers[layerName];
        layer.name = layerName;
        layer.bits = in.le32() == halfType ? 16 : 32;
        layer.hasColour |= channel == "R" || channel == "G" || channel == "B" || channel == "RY";
        layer.hasLuminance |= channel == "Y";
        layer.hasAlpha |= channel == "A";
        const std::string_view shown[] = { "R", "G", "B", "A", "Y", "RY", "BY" };
        layout->hasMoreChannels |= std::find(std::begin(shown), std::end(shown), channel) == std::end(shown);
    }
    layout->hasMoreLayers = layers.size() > 1;
    const auto rank = [](const Layer &layer) {
        const bool isPicture = layer.hasColour || layer.hasLuminance;
        return !isPicture ? 0 : layer.name.empty() ? 4 : !layer.hasColour ? 1 : layer.hasAlpha ? 3 : 2;
    };
    for (const auto &[name, layer] : layers) {
        if (rank(layer) > rank(layout->layer))
            layout->layer = layer;
    }
}

static Window readWindow(ByteReader in)
{
    Window window;
    window.left = int32_t(in.le32());
    window.top = int32_t(in.le32());
    window.width = int32_t(in.le32()) - window.left + 1;
    window.height = int32_t(in.le32()) - window.top + 1;
    return window;
}

static std::string readName(ZOV_STREAM *stream)
{
    std::string name;
    for (int letter; name.size() < 256 && (letter = std::getc(stream->file)) > 0;)
        name += char(letter);
    return name;
}

// The library takes memory by the header's word as soon as it opens a file, so we look first.
static bool readLayout(ZOV_STREAM *stream, Layout *layout)
{
    constexpr uint32_t severalParts = 0x1000;
    constexpr std::string_view plainAttributes[] = { "lineOrder", "pixelAspectRatio", "screenWindowCenter",
        "screenWindowWidth", "chromaticities", "whiteLuminance", "tiles", "type", "version", "chunkCount", "preview",
        "dwaCompressionLevel", "software", "Software" };
    zovSkip(stream, 4);
    const bool hasMoreParts = zovReadLongLE(stream) & severalParts;
    for (std::string name; !(name = readName(stream)).empty();) {
        const bool isText = readName(stream) == "string";
        const uint32_t size = zovReadLongLE(stream);
        if (size > zovBytesLeft(stream))
            return false;
        const std::string value = zovPeek(stream, std::min<uint32_t>(size, 64 << 10));
        ByteReader in(value.data(), value.size());
        if (name == "channels") {
            readChannelList(in, layout);
        } else if (name == "compression") {
            layout->compression = in.u8();
        } else if (name == "dataWindow") {
            layout->data = readWindow(in);
        } else if (name == "displayWindow") {
            layout->display = readWindow(in);
        } else if (!std::count(std::begin(plainAttributes), std::end(plainAttributes), name)) {
            layout->unknownBytes += size;
            layout->hasTexts |= isText && size;
        }
        zovSkip(stream, size);
    }
    layout->hasMoreLayers |= hasMoreParts;
    return zovCodecSizeIsSane(layout->data.width, layout->data.height)
        && zovCodecSizeIsSane(layout->display.width, layout->display.height);
}

// The lines count as the file's do. Each band has a file object of its own, so they can be read side by side.
static int readBand(const OpenExr &exr, const char *path, const Layout &layout, const ToneCurve &curve, int64_t first,
    int64_t end, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int linesAtOnce = 32;
    const auto file = zovOwned(exr.ImfOpenInputFile(path), exr.ImfCloseInputFile);
    if (!file)
        return ZOV_CORRUPT;
    const Window &data = layout.data, &display = layout.display;
    int left, top, right, bottom;
    exr.ImfHeaderDataWindow(exr.ImfInputHeader(file.get()), &left, &top, &right, &bottom);
    if (left != data.left || int64_t(right) - left + 1 != data.width)
        return ZOV_CORRUPT;
    if (!layout.layer.name.empty())
        exr.setLayerName(file.get(), layout.layer.name);

    const int64_t shownLeft = std::max(data.left, display.left);
    const int64_t shownWidth = std::min(data.left + data.width, display.left + display.width) - shownLeft;
    std::vector<ImfRgba> halves(data.width * linesAtOnce);
    std::vector<uint8_t> row(data.width * layout.layer.channels());
    for (int64_t line = first; line < end && shownWidth > 0; line += linesAtOnce) {
        const int count = int(std::min<int64_t>(linesAtOnce, end - line));
        // The library wants the address of the pixel (0, 0), wherever that would lie.
        const uintptr_t origin = uintptr_t(halves.data()) - uintptr_t(line * data.width + left) * sizeof(ImfRgba);
        if (!exr.ImfInputSetFrameBuffer(file.get(), reinterpret_cast<ImfRgba *>(origin), 1, data.width)
            || !exr.ImfInputReadPixels(file.get(), int(line), int(line + count - 1)))
            return ZOV_CORRUPT;
        for (int i = 0; i < count; ++i) {
            curve.convert(&halves[i * data.width + shownLeft - left], int(shownWidth), layout.layer, row.data());
            if (int status = zovLoadPutBlock(ctx, row.data(), row.size(), 0, int(line + i - display.top), 1,
                    int(shownLeft - display.left), int(shownWidth)))
                return status;
        }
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
    const Window &data = layout.data, &display = layout.display;
    const int64_t top = std::max(data.top, display.top);
    const int64_t end = std::max(std::min(data.top + data.height, display.top + display.height), top);
    const int threads = zovCodecThreads(data.width, end - top);
    const int64_t bandHeight = ((end - top) / threads / largestBlock + 1) * largestBlock;
    std::atomic<int> failure = ZOV_OK;
    zovParallelTasks(int((end - top + bandHeight - 1) / bandHeight), threads, [&](int band) {
        const int64_t first = top + band * bandHeight;
        if (int status = readBand(*exr, path, layout, curve, first, std::min(first + bandHeight, end), ctx))
            failure = status;
    });
    return failure;
}

static int zovReadOpenExr(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    static const char *const compressions[]
        = { "", "RLE", "ZIPS", "ZIP", "PIZ", "PXR24", "B44", "B44A", "DWAA", "DWAB" };
    if (zovPeek(stream, 4) != "\x76\x2F\x31\x01")
        return ZOV_NOT_THIS_FORMAT;
    ZovNamedInput input;
    if (int status = input.open(stream))
        return status;
    Layout layout;
    if (!readLayout(stream, &layout))
        return ZOV_CORRUPT;
    if (layout.compression >= int(std::size(compressions)))
        return zovLoadRefuse(ctx, "Unknown OpenEXR compression");
    if (!layout.layer.hasColour && !layout.layer.hasLuminance)
        return zovLoadRefuse(ctx, "No color or luminance channels");

    ctx->info.holds
        |= (layout.hasMoreLayers ? ZOV_HOLDS_LAYERS : 0) | (layout.hasMoreChannels ? ZOV_HOLDS_CHANNELS : 0);
    const Window &data = layout.data, &display = layout.display;
    if (data.left < display.left || data.top < display.top || data.left + data.width > display.left + display.width
        || data.top + data.height > display.top + display.height)
        ctx->account.addFilm(); // pixels beyond the edges, for those who put pictures together
    ctx->account.addUnknown(layout.unknownBytes);
    if (layout.hasTexts)
        ctx->account.addMetadata();
    ZOV_IMAGE_HEADER header = zovCodecHeader(int(layout.display.width), int(layout.display.height),
        layout.layer.channels(), layout.layer.bits, layout.compression ? ZOV_COMPRESSION_OTHER : ZOV_COMPRESSION_NONE);
    std::strcpy(header.compressionText, compressions[layout.compression]);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = readPixels(input.path(), layout, ctx);
    zovLoadEnd(ctx);
    return status;
}

static const ZOV_FORMAT rows[] = {
    { "exr", "OpenEXR", "exr", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovReadOpenExr },
};
static const ZovFormatFamily family(rows, libraryName);
