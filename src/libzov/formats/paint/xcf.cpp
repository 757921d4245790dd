// The native files of the GNU paint program. Image 0 of a colour file with several layers is their
// composite; the layers follow, from the lowest up.
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

namespace {

constexpr int tileSide = 64;

struct Layer {
    uint64_t offset = 0;
    int width = 0, height = 0, channels = 0;
    uint64_t level = 0; // where its tiles are listed
    uint32_t mode = 0, visible = 1;
    int x = 0, y = 0;
};

class XcfFile {
public:
    XcfFile(const uint8_t *data, size_t size)
        : in(data, size)
    {
    }

    int readHeader(ZOV_LOAD_CONTEXT *ctx);
    bool readLayer(Layer *layer);
    // Its pixels without gaps, with the first `kept` channels of each.
    int readPixels(const Layer &layer, int kept, std::vector<uint8_t> *pixels);

    enum BaseType : uint32_t { Color, Grey, Indexed };
    uint32_t width = 0, height = 0, baseType = 0;
    int compression = -1;
    float xDpi = 0, yDpi = 0;
    int colors = 0;
    uint8_t palette[256][3] = {};
    std::vector<Layer> layers; // topmost first

private:
    uint64_t offset() { return version >= 11 ? in.be64() : in.be32(); }
    float floatNumber();
    int readCanvasProperties();
    void readPalette(uint32_t length);
    bool readTile(
        uint64_t offset, int tileWidth, int tileHeight, int channels, int kept, uint8_t *target, size_t stride);

    ByteReader in;
    int version = 0;
    uint64_t pixelsRead = 0;
};

} // namespace

float XcfFile::floatNumber()
{
    const uint32_t bits = in.be32();
    float value;
    std::memcpy(&value, &bits, sizeof value);
    return std::isfinite(value) ? value : 0;
}

int XcfFile::readHeader(ZOV_LOAD_CONTEXT *ctx)
{
    if (!in.match("gimp xcf "))
        return ZOV_NOT_THIS_FORMAT;
    const std::string_view number = in.cString();
    if (number != "file" && (number.size() < 2 || number[0] != 'v'))
        return ZOV_NOT_THIS_FORMAT;
    version = number == "file" ? 0 : std::atoi(std::string(number.substr(1)).c_str());
    width = in.be32();
    height = in.be32();
    baseType = in.be32();
    // Before version 5 there were other numbers.
    const uint32_t precision = version >= 4 ? in.be32() : 0;
    const bool isEightBit = version < 4 || (version == 4 ? precision == 0 : precision >= 100 && precision < 200);
    if (!in.ok())
        return ZOV_READ_ERROR;
    if (!isEightBit)
        return zovLoadRefuse(ctx, "XCF : More than 8 bits per sample !");
    if (int status = readCanvasProperties())
        return status;
    if (compression > 1)
        return zovLoadRefuse(ctx, "XCF : Unknown compression type");
    for (uint64_t position; (position = offset()) != 0 && in.ok();) {
        layers.emplace_back();
        layers.back().offset = position;
    }
    return ZOV_OK;
}

int XcfFile::readCanvasProperties()
{
    enum : uint32_t { end = 0, colorMap = 1, packing = 17, resolution = 19 };
    for (;;) {
        const uint32_t type = in.be32(), length = in.be32();
        if (!in.ok())
            return ZOV_READ_ERROR;
        if (type == end)
            return ZOV_OK;
        if (type == colorMap) {
            readPalette(length);
            continue;
        }
        ByteReader outer = in;
        if (type == packing)
            compression = in.u8();
        if (type == resolution) {
            xDpi = floatNumber();
            yDpi = floatNumber();
        }
        in = outer;
        if (!in.skip(length))
            return ZOV_READ_ERROR;
    }
}

// The oldest files give a wrong length here, and colours that were never meant.
void XcfFile::readPalette(uint32_t)
{
    const uint32_t count = in.be32();
    if (version == 0) {
        in.skip(count);
        return;
    }
    colors = int(std::min(count, 256u));
    in.read(palette, 3 * size_t(colors));
    in.skip(3 * uint64_t(count - colors));
}

bool XcfFile::readLayer(Layer *layer)
{
    enum : uint32_t { end = 0, mode = 7, visible = 8, offsets = 15 };
    in.seek(layer->offset);
    const uint32_t layerWidth = in.be32(), layerHeight = in.be32();
    in.skip(4);
    in.skip(in.be32());
    for (;;) {
        const uint32_t type = in.be32(), length = in.be32();
        ByteReader value = in.sub(length);
        if (type == end || !in.ok())
            break;
        if (type == mode)
            layer->mode = value.be32();
        if (type == visible)
            layer->visible = value.be32();
        if (type == offsets) {
            layer->x = int32_t(value.be32());
            layer->y = int32_t(value.be32());
        }
    }
    in.seek(offset());
    in.skip(8);
    layer->channels = int(std::min(in.be32(), 255u));
    layer->level = offset();
    layer->width = int(std::min<uint32_t>(layerWidth, ZOV_MAX_SIDE));
    layer->height = int(std::min<uint32_t>(layerHeight, ZOV_MAX_SIDE));
    return in.ok() && layer->width && layer->height;
}

// Each channel of a packed tile is coded for itself.
bool XcfFile::readTile(
    uint64_t position, int tileWidth, int tileHeight, int channels, int kept, uint8_t *target, size_t stride)
{
    const int pixels = tileWidth * tileHeight;
    in.seek(position);
    const auto put = [&](int pixel, int channel, uint8_t value) {
        if (channel < kept)
            target[pixel / tileWidth * stride + size_t(pixel % tileWidth) * kept + channel] = value;
    };
    if (compression == 0) {
        for (int i = 0; i < pixels * channels; ++i)
            put(i / channels, i % channels, in.u8());
        return in.ok();
    }
    for (int channel = 0; channel < channels; ++channel) {
        for (int pixel = 0; pixel < pixels;) {
            const int code = in.u8();
            const bool repeats = code < 128;
            int count = repeats ? code + 1 : 256 - code;
            if (code == 127 || code == 128)
                count = in.be16();
            if (!in.ok())
                return false;
            uint8_t value = repeats ? in.u8() : 0;
            for (const int last = std::min(pixel + count, pixels); pixel < last; ++pixel) {
                if (!repeats)
                    value = in.u8();
                put(pixel, channel, value);
            }
        }
    }
    return in.ok();
}

int XcfFile::readPixels(const Layer &layer, int kept, std::vector<uint8_t> *pixels)
{
    // A tile of one colour takes about 20 bytes for 4096 pixels.
    constexpr uint64_t mostPixelsPerByte = 1024;
    const uint64_t count = uint64_t(layer.width) * layer.height;
    pixelsRead += count;
    if (pixelsRead > in.size() * mostPixelsPerByte)
        return ZOV_CORRUPT;
    const size_t stride = size_t(layer.width) * kept;
    pixels->assign(stride * layer.height, 0);
    in.seek(layer.level);
    in.skip(8);
    ByteReader list = in;
    for (int y = 0; y < layer.height; y += tileSide) {
        for (int x = 0; x < layer.width; x += tileSide) {
            const uint64_t position = version >= 11 ? list.be64() : list.be32();
            if (!list.ok())
                return ZOV_READ_ERROR;
            if (!position)
                return ZOV_OK;
            if (!readTile(position, std::min(tileSide, layer.width - x), std::min(tileSide, layer.height - y),
                    layer.channels, kept, pixels->data() + y * stride + size_t(x) * kept, stride))
                return ZOV_READ_ERROR;
        }
    }
    return ZOV_OK;
}

static void blendNormally(uint8_t *canvas, int canvasChannels, const uint8_t *layer, int layerChannels)
{
    if (layerChannels == 3) {
        std::copy_n(layer, 3, canvas);
        if (canvasChannels == 4)
            canvas[3] = 255;
        return;
    }
    int weight = layer[3];
    if (canvasChannels == 4) {
        const int gap = (255 - canvas[3]) * (255 - layer[3]) / 255, alpha = gap == 255 ? 1 : 255 - gap;
        weight = std::min(layer[3] * 255 / alpha, 255);
        canvas[3] = uint8_t(alpha);
    }
    for (int i = 0; i < 3; ++i)
        canvas[i] = uint8_t((canvas[i] * (255 - weight) + layer[i] * weight) / 255);
}

static void blend(uint32_t mode, uint8_t *canvas, int canvasChannels, const uint8_t *layer, int layerChannels)
{
    enum : uint32_t { normalBefore = 0, addition = 7, normal = 28 };
    if (mode == normalBefore || mode == normal) {
        blendNormally(canvas, canvasChannels, layer, layerChannels);
        return;
    }
    for (int i = 0; i < 3; ++i) {
        const int k = canvas[i], l = layer[i];
        canvas[i] = uint8_t(mode == addition ? std::min(k + l, 255) : k * (k + 2 * l * (255 - k) / 255) / 255);
    }
}

static int readComposite(XcfFile &file, ZOV_LOAD_CONTEXT *ctx)
{
    std::vector<uint8_t> canvas, pixels;
    const int width = int(file.width), height = int(file.height);
    int canvasChannels = 0;
    Layer properties;
    for (auto layer = file.layers.rbegin(); layer != file.layers.rend(); ++layer) {
        properties.offset = layer->offset;
        if (!file.readLayer(&properties) || properties.channels < 3 || properties.channels > 4)
            return ZOV_READ_ERROR;
        const int channels = properties.channels;
        if (canvas.empty()) {
            canvasChannels = channels;
            canvas.assign(size_t(width) * height * channels, 0);
            for (size_t i = 3; channels == 4 && i < canvas.size(); i += 4)
                canvas[i] = 255;
        }
        if (properties.visible != 1)
            continue;
        if (int status = file.readPixels(properties, channels, &pixels))
            return status;
        if (int status = zovLoadProgress(ctx, 0))
            return status;
        const int64_t left = std::max(properties.x, 0), top = std::max(properties.y, 0);
        const int64_t right = std::min<int64_t>(int64_t(properties.x) + properties.width, width);
        const int64_t bottom = std::min<int64_t>(int64_t(properties.y) + properties.height, height);
        for (int64_t y = top; y < bottom; ++y) {
            uint8_t *target = canvas.data() + (y * width + left) * canvasChannels;
            const uint8_t *source
                = pixels.data() + ((y - properties.y) * properties.width + left - properties.x) * channels;
            for (int64_t x = left; x < right; ++x, target += canvasChannels, source += channels)
                blend(properties.mode, target, canvasChannels, source, channels);
        }
    }
    return zovFillLines(ctx, [&](int y, uint8_t *line) {
        const uint8_t *row = canvas.data() + size_t(y) * width * canvasChannels;
        for (int x = 0; x < width; ++x)
            std::copy_n(row + x * canvasChannels, 3, line + 3 * x);
        return ZOV_OK;
    });
}

// Only what hangs over the canvas at the left and the top is cut; the layer is not moved otherwise.
static int readOneLayer(XcfFile &file, ZOV_LOAD_CONTEXT *ctx, int index)
{
    Layer &layer = file.layers[file.layers.size() - 1 - std::min<size_t>(index, file.layers.size() - 1)];
    if (!file.readLayer(&layer))
        return ZOV_READ_ERROR;
    const int kept = file.baseType == XcfFile::Color ? 3 : 1;
    if (layer.channels > 4 || layer.channels < kept)
        return ZOV_NOT_THIS_FORMAT;
    std::vector<uint8_t> pixels;
    if (int status = file.readPixels(layer, kept, &pixels))
        return status;
    const int64_t left = -std::min<int64_t>(layer.x, 0), top = -std::min<int64_t>(layer.y, 0);
    const int64_t columns = std::min<int64_t>(layer.width - left, file.width);
    for (int64_t y = 0; y < std::min<int64_t>(layer.height - top, file.height) && columns > 0; ++y) {
        const uint8_t *row = pixels.data() + ((y + top) * layer.width + left) * kept;
        std::copy_n(row, columns * kept, ctx->lineBuffer);
        if (int status = zovLoadPutLines(ctx, 0, int(y), 1))
            return status;
    }
    return ZOV_OK;
}

static int zovLoadXcf(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    char mark[9];
    ZovBuffer data;
    if (zovRead(mark, 1, sizeof mark, stream) != sizeof mark || std::string_view(mark, 9) != "gimp xcf "
        || !zovSeek(stream, 0))
        return ZOV_NOT_THIS_FORMAT;
    if (int status = zovReadRest(stream, &data))
        return status;
    XcfFile file(data.data(), data.size());
    if (int status = file.readHeader(ctx))
        return status;
    if (file.layers.empty())
        return ZOV_READ_ERROR;
    const bool isColor = file.baseType == XcfFile::Color, hasComposite = isColor && file.layers.size() > 1;
    ctx->imageCount = int(file.layers.size()) + hasComposite;
    ZOV_IMAGE_HEADER header
        = zovImageHeader(int(file.width), int(file.height), isColor ? 24 : 8, "Gimp XCF image file");
    header.compression = file.compression == 0 ? ZOV_COMPRESSION_NONE : ZOV_COMPRESSION_RLE;
    if (file.xDpi > 0) {
        header.xDpi = int(std::min(file.xDpi, 1e6f));
        header.yDpi = int(std::clamp(file.yDpi, 0.0f, 1e6f));
    }
    ctx->info.holds |= ZOV_HOLDS_LAYERS; // a single one may have a mask, too
    if (!zovIsPlausible(header, stream->size))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = hasComposite && ctx->imageIndex == 0 ? readComposite(file, ctx)
                                                            : readOneLayer(file, ctx, ctx->imageIndex - hasComposite);
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, file.colors && !isColor ? file.palette : nullptr);
    return status;
}

static const ZOV_FORMAT rows[] = {
    { "xcf", "Gimp Bitmap", "xcf", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadXcf },
};
static const ZovFormatFamily family(rows);
