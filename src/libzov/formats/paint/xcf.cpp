// The native files of the GNU paint program. Image 0 of a file with several layers is their composite; the layers
// follow, from the lowest up.
#include "libzov/core/parallel.h"
#include "libzov/formats/common/inflate.h"
#include "libzov/formats/common/lines.h"

#include <QFloat16>

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <string>
#include <vector>

namespace {

// Turns an XCF file, held whole in memory, into lines of 8, 24 or 32 bits a pixel, for a single
// layer or for the composite. XcfFile parses the headers, zovLoadXcf picks the image and its
// depth, and Composite draws layers onto an RGBA canvas, with tiles passing through readTile,
// makeRgba and compose. Samples of other precisions become 8-bit levels as they are read; Space
// turns levels into values for blending and mixing. The position of the reader is shared, so
// headers, masks and tile lists are read on one thread before forEachTile spreads the tiles over
// several. readHeader must come first, since version, sample size and compression steer the later
// reads.
constexpr int tileSide = 64;
using Tile = std::array<uint8_t, size_t(tileSide) * tileSide * 4>;

// The numbers are those of the file's properties once readLayerProperties has dropped their sign.
// spaceOf takes a number other than 1 for ScreenLevels, so a 0 or an unknown one ends there, too.
enum XcfSpace { LinearLight = 1, ScreenLevels = 2 };
enum XcfCompositing { Union = 1, ClipToBackdrop = 2 };

// Holds what the headers tell of a layer, or of a mask once readMask has set isMask. The pixels
// stay in the file until readTile unpacks them, so a copy is cheap; drawLayer relies on that to
// change the opacity of its own one.
struct Layer {
    bool hasAlpha() const { return channels == 2 || channels == 4; }
    // A group that is no picture of its own: its layers are drawn onto what lies below it.
    bool isPassedThrough() const { return mode == 61; }

    uint64_t offset = 0;
    int width = 0, height = 0, channels = 0;
    uint64_t level = 0; // where its tiles are listed
    uint64_t mask = 0;  // 0 also when it is switched off
    uint32_t mode = 0;
    bool isVisible = true;
    uint32_t depth = 0; // in groups, each of which comes before its layers
    bool isMask = false;
    float opacity = 1;
    int x = 0, y = 0;
    // Newer files tell how they are drawn, with a minus for what the mode implies.
    int compositing = 0, compositeSpace = ScreenLevels, blendSpace = ScreenLevels;
};

// Parses with one moving reader, `in`. The methods that are not const move it and belong on one
// thread; readTile and unpackTile are const and work on a copy of the reader, which lets several
// threads unpack at once.
class XcfFile {
public:
    XcfFile(const uint8_t *data, size_t size)
        : in(data, size)
    {
    }

    int readHeader(ZOV_LOAD_CONTEXT *ctx);
    bool readLayer(Layer *layer);
    int readMask(const Layer &layer, Layer *mask);
    // The places of its tiles, row by row; 0 for those that it lacks
    int findTiles(const Layer &layer, std::vector<uint64_t> *tiles);
    // The levels of its channels, without gaps. Any thread.
    bool readTile(const Layer &layer, uint64_t position, const ZOV_RECT &area, Tile &levels) const;

    enum BaseType : uint32_t { Color, Grey, Indexed };
    uint32_t width = 0, height = 0, baseType = 0;
    enum Compression { Bare, Runs, Zlib };
    // Stays -1 when the file has no such property; unpackTile then goes on to its last case and
    // reads runs.
    int compression = -1;
    float xDpi = 0, yDpi = 0;
    int colors = 0;
    uint8_t palette[256][3] = {};
    std::vector<Layer> layers; // topmost first

private:
    // Places in the file take 8 bytes from version 11 on and 4 before, so `version` must be set
    // before the first call.
    uint64_t offset() { return version >= 11 ? in.be64() : in.be32(); }
    float floatNumber();
    bool readPrecision();
    int readCanvasProperties();
    void readPalette();
    void readLayerProperties(Layer *layer);
    bool readHierarchy(Layer *layer);
    bool unpackTile(uint64_t position, int pixels, int pixelBytes, uint8_t *target) const;
    float valueOf(const uint8_t *sample) const;

    ByteReader in;
    int version = 0;
    int sampleBytes = 1;
    bool isFloat = false, isLinear = false;
    // Both count over the whole file, not for one layer. Many layers that point to the same few
    // bytes thus still meet the limits in findTiles and readLayerProperties.
    uint64_t pixelsRead = 0, propertiesRead = 0;
};

// The values of levels in one of the two spaces, and back
class Space {
public:
    // The size of `levels` also tells the two spaces apart: it is empty for the screen. It must be
    // set before the body runs, because fromOther looks at it to choose the direction.
    explicit Space(bool isLinear)
        : levels(isLinear ? steps + 1 : 0)
    {
        for (int level = 0; level < 256; ++level)
            values[level] = isLinear ? fromOther(float(level) / 255) : float(level) / 255;
        // Finds the nearest level for 65536 evenly spaced values. Both grow, so `level` only moves
        // up and one pass is enough. A linear 0.5 lies between levels 187 (about 0.4969) and 188
        // (about 0.5029) and gets 188, the nearer one.
        for (int i = 0, level = 0; i < int(levels.size()); ++i) {
            const float value = float(i) / steps;
            while (level < 255 && value - values[level] > values[level + 1] - value)
                ++level;
            levels[i] = uint8_t(level);
        }
    }

    float valueOf(uint8_t level) const { return values[level]; }
    uint8_t levelOf(float value) const
    {
        // Clamping keeps the index within the table, as values blended by compose may lie outside
        // 0 to 1.
        value = std::clamp(value, 0.0f, 1.0f);
        return levels.empty() ? uint8_t(value * 255 + 0.5f) : levels[int(value * steps + 0.5f)];
    }
    // A value of the other space, which may lie beyond black or white
    float fromOther(float value) const
    {
        // The curve of sRGB: a straight piece near black, a power above it. Negative values take
        // the straight piece, so std::pow does not get a negative base.
        if (levels.empty())
            return value <= 0.0031308f ? value * 12.92f : 1.055f * std::pow(value, 1 / 2.4f) - 0.055f;
        return value <= 0.04045f ? value / 12.92f : std::pow((value + 0.055f) / 1.055f, 2.4f);
    }

private:
    static constexpr int steps = 65535;
    float values[256];
    std::vector<uint8_t> levels;
};

} // namespace

static const Space &spaceOf(int number)
{
    // Built on first use and constant afterwards. C++ makes that first use safe across threads,
    // which matters since tiles call this in parallel. Callers may compare the addresses to see
    // whether two spaces are the same, as compose does.
    static const Space linear(true), screen(false);
    return number == LinearLight ? linear : screen;
}

float XcfFile::floatNumber()
{
    const uint32_t bits = in.be32();
    float value;
    std::memcpy(&value, &bits, sizeof value);
    // Infinities and NaN become 0, so that the later clamping and conversion to int of opacity and
    // resolution work on finite numbers.
    return std::isfinite(value) ? value : 0;
}

int XcfFile::readHeader(ZOV_LOAD_CONTEXT *ctx)
{
    if (!in.match("gimp xcf "))
        return ZOV_NOT_THIS_FORMAT;
    const std::string_view number = in.cString();
    // The mark is followed by "file" for version 0 or by a "v" with digits, so "v011" gives 11.
    if (number != "file" && (number.size() < 2 || number[0] != 'v'))
        return ZOV_NOT_THIS_FORMAT;
    version = number == "file" ? 0 : std::atoi(std::string(number.substr(1)).c_str());
    width = in.be32();
    height = in.be32();
    baseType = in.be32();
    // readPrecision returns false both for a number it does not know and for a file that ends too
    // early; in.ok() tells the two apart.
    if (version >= 4 && !readPrecision())
        return in.ok() ? zovLoadRefuse(ctx, "XCF : Unknown precision") : int(ZOV_READ_ERROR);
    if (!in.ok())
        return ZOV_READ_ERROR;
    if (int status = readCanvasProperties())
        return status;
    if (compression > Zlib)
        return zovLoadRefuse(ctx, "XCF : Unknown compression type");
    // A 0 ends the list. It is read to its end before a layer is parsed, because readLayer moves
    // the reader elsewhere.
    for (uint64_t position; (position = offset()) != 0 && in.ok();) {
        layers.emplace_back();
        layers.back().offset = position;
    }
    for (Layer &layer : layers) {
        if (!readLayer(&layer))
            return ZOV_READ_ERROR;
    }
    return layers.empty() ? ZOV_READ_ERROR : ZOV_OK;
}

// Such as 250: 16 bits, in the levels of a screen. Before version 5 there were other numbers.
bool XcfFile::readPrecision()
{
    // The hundreds give the type of the samples and the rest the curve. 600 has kind 6, thus 4
    // bytes of floating point, and a rest of 0, thus linear light. Kinds 0 and 4 have no size in
    // the table and are refused.
    const uint32_t precision = in.be32(), kind = precision / 100;
    // Version 4 is taken with the number 0 alone, which leaves the defaults of one byte a sample
    // in the levels of a screen.
    if (version == 4)
        return precision == 0;
    const int bytes[] = { 0, 1, 2, 4, 0, 2, 4, 8 };
    sampleBytes = kind < std::size(bytes) ? bytes[kind] : 0;
    isFloat = kind >= 5;
    isLinear = precision % 100 == 0;
    return sampleBytes > 0;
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
        // The palette goes by its own count and leaves the reader behind it, so `length` is not
        // used here.
        if (type == colorMap) {
            readPalette();
            continue;
        }
        // The values are read with `in` itself, which is then set back, so that the skip counts
        // from the start of the property however much of it was read.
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
void XcfFile::readPalette()
{
    const uint32_t count = in.be32();
    if (version == 0) {
        in.skip(count);
        return;
    }
    // Up to 256 colours are kept and the rest is passed over, so that the next property is found:
    // of 300 colours, 768 bytes are read and 132 skipped. For version 0 `colors` stays 0.
    colors = int(std::min(count, 256u));
    in.read(palette, 3 * size_t(colors));
    in.skip(3 * uint64_t(count - colors));
}

void XcfFile::readLayerProperties(Layer *layer)
{
    enum : uint32_t {
        end = 0,
        opacity = 6,
        mode = 7,
        visible = 8,
        applyMask = 11,
        offsets = 15,
        itemPath = 30,
        exactOpacity = 33,
        // These three numbers are signed: -2 is stored as 2. They are widened to 64 bits before
        // std::abs, since the lowest 32-bit number has no positive counterpart, and capped at 255.
        compositing = 35,
        compositeSpace = 36,
        blendSpace = 37
    };
    // Keeps depth within 0 to 63. As the layers in a group that is passed through lie deeper than
    // the group, this also bounds how far drawGroup and drawThrough call each other.
    constexpr uint32_t mostGroups = 64;
    for (;;) {
        const uint32_t type = in.be32(), length = in.be32();
        // The next property is found from here and the length, whatever the branches below have
        // read.
        const ByteReader behind = in;
        // No honest file has its layers share them.
        if (++propertiesRead > in.size() / 8)
            in.skip(in.size() + 1);
        // A property takes at least 8 bytes, so more of them than an eighth of the file means that
        // some were read twice. The reader has then been pushed beyond its end, and this test
        // stops the loop.
        if (type == end || !in.ok())
            return;
        if (type == opacity) {
            layer->opacity = float(std::min(in.be32(), 255u)) / 255;
        } else if (type == exactOpacity) {
            // An opacity can come as a byte and as a float; the one that stands later in the file
            // wins.
            layer->opacity = std::clamp(floatNumber(), 0.0f, 1.0f);
        } else if (type == mode) {
            layer->mode = in.be32();
        } else if (type == visible) {
            layer->isVisible = in.be32();
        } else if (type == applyMask) {
            layer->mask = in.be32();
        } else if (type == offsets) {
            layer->x = int32_t(in.be32());
            layer->y = int32_t(in.be32());
        } else if (type == itemPath) {
            // The path has one number of 4 bytes for each step down, so a length of 12 means 3
            // steps and a depth of 2. A layer without a path keeps depth 0.
            layer->depth = std::clamp(length / 4, 1u, mostGroups) - 1;
        } else if (type == compositing || type == compositeSpace || type == blendSpace) {
            (type == compositing         ? layer->compositing
                    : type == blendSpace ? layer->blendSpace
                                         : layer->compositeSpace)
                = int(std::min(std::abs(int64_t(int32_t(in.be32()))), int64_t(255)));
        }
        in = behind;
        in.skip(length);
    }
}

// From the offset of the tiles on, which layers and masks have alike.
bool XcfFile::readHierarchy(Layer *layer)
{
    in.seek(offset());
    // Width and height are repeated here; those of the layer or mask are used instead.
    in.skip(8);
    const int pixelBytes = int(std::min(in.be32(), 255u));
    // Needs the sample size from the header: 8 bytes a pixel in samples of 2 bytes make 4
    // channels. A remainder or a count outside 1 to 4 makes the result false; the upper bound is
    // also what a Tile has room for.
    layer->channels = pixelBytes / sampleBytes;
    layer->level = offset();
    return in.ok() && pixelBytes % sampleBytes == 0 && layer->channels >= 1 && layer->channels <= 4;
}

bool XcfFile::readLayer(Layer *layer)
{
    in.seek(layer->offset);
    layer->width = int(std::min<uint32_t>(in.be32(), ZOV_MAX_SIDE));
    layer->height = int(std::min<uint32_t>(in.be32(), ZOV_MAX_SIDE));
    in.skip(4);
    // Passes over the name, which has its length in front.
    in.skip(in.be32());
    layer->mask = 1; // unless a property switches it off
    readLayerProperties(layer);
    // The two offsets stand side by side, but readHierarchy follows the first one to another
    // place. The reader therefore goes back here, reads past the first and then takes the second.
    ByteReader offsets = in;
    const bool isWhole = readHierarchy(layer);
    in = offsets;
    offset();
    // Until here `mask` is a switch from the properties; now it becomes the place of the mask. The
    // offset is 0 for a layer that has none, which gives the same result as a mask switched off.
    layer->mask = layer->mask ? offset() : 0;
    return isWhole && layer->width && layer->height;
}

// Runs are coded for each byte of the pixels: the first ones of all pixels, then the second ones.
bool XcfFile::unpackTile(uint64_t position, int pixels, int pixelBytes, uint8_t *target) const
{
    // A copy, so that threads unpacking other tiles do not move each other's position.
    ByteReader tile = in;
    if (!tile.seek(position))
        return false;
    const size_t size = size_t(pixels) * pixelBytes;
    if (compression == Bare)
        return tile.read(target, size);
    if (compression == Zlib) {
        std::vector<uint8_t> unpacked;
        const int status = zovInflate(tile.current(), tile.left(), size, &unpacked);
        std::copy(unpacked.begin(), unpacked.end(), target);
        // A tile that unpacks to fewer bytes than its area needs counts as damaged.
        return status == ZOV_OK && unpacked.size() == size;
    }
    for (int byte = 0; byte < pixelBytes; ++byte) {
        uint8_t *out = target + byte;
        for (int left = pixels; left > 0;) {
            // Codes below 128 repeat the next byte, the others announce bytes to copy. Code 4
            // writes one byte 5 times, and code 254 copies 2 bytes. Codes 127 and 128 have their
            // count in the next 2 bytes instead, so 127, 1, 0 repeats a byte 256 times.
            const int code = tile.u8();
            const bool repeats = code < 128;
            int count = repeats ? code + 1 : 256 - code;
            if (code == 127 || code == 128)
                count = tile.be16();
            if (!tile.ok())
                return false;
            uint8_t value = repeats ? tile.u8() : 0;
            // Keeps a run within the current byte of the pixels. Without it, a count that is too
            // large would write beyond the target.
            count = std::min(count, left);
            // The step of pixelBytes puts the bytes of a pixel side by side again, although the
            // file stores them apart.
            for (left -= count; count > 0; --count, out += pixelBytes)
                *out = repeats ? value : tile.u8();
        }
    }
    return tile.ok();
}

float XcfFile::valueOf(const uint8_t *sample) const
{
    // Before version 12 they lie as in the memory of the machine.
    uint64_t bits = 0;
    for (int i = 0; i < sampleBytes; ++i)
        bits = bits << 8 | sample[version >= 12 ? i : sampleBytes - 1 - i];
    const auto as = [bits](auto number) {
        std::memcpy(static_cast<void *>(&number), &bits, sizeof number);
        return float(number);
    };
    // Whole numbers are divided by the largest one of their size, 65535 for 2 bytes. This goes
    // through double, since a float cannot hold 32 bits exactly.
    const float value = !isFloat ? float(double(bits) / double(~uint64_t(0) >> (64 - 8 * sampleBytes)))
        : sampleBytes == 2       ? as(qfloat16())
        : sampleBytes == 4       ? as(float())
                                 : as(double());
    // The comparison is false for NaN, too, which thus becomes 0.
    return value > 0 ? std::min(value, 1.0f) : 0;
}

bool XcfFile::readTile(const Layer &layer, uint64_t position, const ZOV_RECT &area, Tile &levels) const
{
    const int count = area.width * area.height;
    // Bytes that already are levels of a screen, or indices into the palette, are taken as they
    // are. An index must not pass through a curve, or it would point to another colour.
    if (sampleBytes == 1 && (!isLinear || baseType == Indexed))
        return unpackTile(position, count, layer.channels, levels.data());
    std::vector<uint8_t> stored(size_t(count) * layer.channels * sampleBytes);
    if (!unpackTile(position, count, layer.channels * sampleBytes, stored.data()))
        return false;
    // Alpha and masks are shares and not light, so they are scaled evenly even in a linear file;
    // with `colors` a half would become 188 and not 128. A mask has no colour channels at all.
    const Space &colors = spaceOf(isLinear ? LinearLight : ScreenLevels), &shares = spaceOf(ScreenLevels);
    const int colorChannels = layer.isMask ? 0 : layer.channels - layer.hasAlpha();
    const uint8_t *sample = stored.data();
    for (int i = 0; i < count * layer.channels; ++i, sample += sampleBytes)
        levels[i] = (i % layer.channels < colorChannels ? colors : shares).levelOf(valueOf(sample));
    return true;
}

int XcfFile::findTiles(const Layer &layer, std::vector<uint64_t> *tiles)
{
    // A tile of one colour takes about 20 bytes for 4096 pixels.
    constexpr uint64_t mostPixelsPerByte = 1024;
    // Counted before the list is allocated, and summed over the calls, so the total work and
    // memory keep a fixed proportion to the size of the file: 100,000 bytes allow about 102
    // million pixels.
    pixelsRead += uint64_t(layer.width) * layer.height;
    if (pixelsRead > in.size() * mostPixelsPerByte)
        return ZOV_CORRUPT;
    // Partly filled tiles at the edges count, too: a width of 100 needs (100 + 63) / 64 = 2 tiles
    // across. A list that ends early with a 0 leaves the remaining places at 0.
    tiles->assign(size_t((layer.width + tileSide - 1) / tileSide) * ((layer.height + tileSide - 1) / tileSide), 0);
    in.seek(layer.level);
    in.skip(8);
    for (uint64_t &position : *tiles) {
        position = offset();
        if (!position || !in.ok())
            break;
    }
    return in.ok() ? ZOV_OK : ZOV_READ_ERROR;
}

int XcfFile::readMask(const Layer &layer, Layer *mask)
{
    mask->isMask = true;
    in.seek(layer.mask);
    mask->width = int(std::min<uint32_t>(in.be32(), ZOV_MAX_SIDE));
    mask->height = int(std::min<uint32_t>(in.be32(), ZOV_MAX_SIDE));
    in.skip(in.be32());
    // The properties of a mask are parsed only to get past them, as their length is not known
    // beforehand.
    Layer ignored;
    readLayerProperties(&ignored);
    const bool isWhole = readHierarchy(mask) && mask->channels == 1;
    // With the same size, a tile of the mask has the same number and area as the tile of the layer
    // that it covers. drawLayer and drawThrough index both lists alike because of this.
    return isWhole && mask->width == layer.width && mask->height == layer.height ? ZOV_OK : ZOV_CORRUPT;
}

// Calls draw(number, area) for each tile of the layer, on all cores, up to the first one that fails.
template <typename Draw>
static int forEachTile(const Layer &layer, const Draw &draw)
{
    const int across = (layer.width + tileSide - 1) / tileSide, down = (layer.height + tileSide - 1) / tileSide;
    std::atomic<int> result = ZOV_OK;
    zovParallelRows(down, int64_t(across) * 10 * tileSide * tileSide, [&](int first, int end) {
        // The shared result also makes the other threads stop before their next tile. `draw` may
        // run for several tiles at once, so it must write to nothing but what belongs to its own
        // tile.
        for (int number = first * across; number < end * across && !result; ++number) {
            const int x = number % across * tileSide, y = number / across * tileSide;
            // Tiles at the right and lower edges are cut to the layer: a width of 100 gives tiles
            // of 64 and 36 pixels.
            if (!draw(size_t(number),
                    ZOV_RECT{ x, y, std::min(tileSide, layer.width - x), std::min(tileSide, layer.height - y) }))
                result = ZOV_READ_ERROR;
        }
    });
    return result;
}

namespace {

// What a layer makes of its backdrop where both have colour, as values from 0 to 1: each channel for itself, or the
// whole colour. Each mode has a number for files before version 2.10 of the program, and one for later ones.
struct BlendMode {
    uint32_t older, newer;
    float (*channel)(float below, float above);
    void (*color)(const float *below, const float *above, float *both) = nullptr;
};

struct Extremes {
    explicit Extremes(const float *color)
        : low(std::min({ color[0], color[1], color[2] }))
        , high(std::max({ color[0], color[1], color[2] }))
    {
    }

    float low, high;
};

} // namespace

// The hue of `color` between other extremes; a grey has none and gets the brighter one.
static void spread(const float *color, float low, float high, float *result)
{
    const Extremes own(color);
    // Moves the channels evenly from their own extremes to the new ones: (1, 0.5, 0) between 0.2
    // and 0.6 becomes (0.6, 0.4, 0.2). The test also avoids a division by 0.
    for (int i = 0; i < 3; ++i)
        result[i] = own.high > own.low ? low + (color[i] - own.low) * (high - low) / (own.high - own.low) : high;
}

static void takeHue(const float *below, const float *above, float *both)
{
    const Extremes tones(below), own(above);
    // Keeping both extremes of the backdrop keeps its brightness and saturation. If the layer is
    // grey, the backdrop is spread between its own extremes and so stays as it is.
    spread(own.high > own.low ? above : below, tones.low, tones.high, both);
}

static void takeSaturation(const float *below, const float *above, float *both)
{
    const Extremes tones(below), own(above);
    // The saturation lies in the ratio of the lowest to the highest channel. If the layer has 0.4
    // and 0.8, a backdrop whose highest is 0.6 gets 0.3 as its lowest. A black layer has no ratio
    // and turns the backdrop grey.
    spread(below, own.high > 0 ? tones.high * own.low / own.high : tones.high, tones.high, both);
}

// The older mode takes greys for a red without saturation.
static void takeSaturationWithRed(const float *below, const float *above, float *both)
{
    const Extremes tones(below);
    const float red[] = { tones.high, 0, 0 };
    // A grey of 0.6 under a layer whose ratio is a half becomes (0.6, 0.3, 0.3), where
    // takeSaturation alone would leave it grey.
    takeSaturation(tones.high > tones.low ? below : red, above, both);
}

// Hue and saturation, at the lightness of the backdrop
static void takeColor(const float *below, const float *above, float *both)
{
    const Extremes tones(below), own(above);
    // The widest distance between the extremes that a lightness allows: 1 at medium lightness, 0
    // at black and white.
    const auto reach = [](const Extremes &color) { return 1 - std::fabs(color.low + color.high - 1); };
    const float lightness = (tones.low + tones.high) / 2;
    // Takes the saturation as a part of that reach. Pure red over extremes that sum to 0.5 has
    // saturation 1; the backdrop has lightness 0.25 and reach 0.5, so half is 0.25 and the result
    // (0.5, 0, 0). Black and white have reach 0 and count as unsaturated.
    const float half = reach(own) > 0 ? (own.high - own.low) / reach(own) * reach(tones) / 2 : 0;
    spread(above, lightness - half, lightness + half, both);
}

static void takeValue(const float *below, const float *above, float *both)
{
    const Extremes tones(below), own(above);
    // Scales the backdrop so that its highest channel becomes that of the layer, with the ratio of
    // its extremes kept. A black backdrop has no ratio and becomes a grey.
    spread(below, tones.high > 0 ? own.high * tones.low / tones.high : own.high, own.high, both);
}

namespace {

// CIE L*a*b* in the light of D50
struct Lab {
    explicit Lab(const float *color);
    void toColor(float *color) const;
    float chroma() const { return std::hypot(a, b); }

    float lightness, a, b;
};

} // namespace

static constexpr float whiteOfLab[] = { 0.96422f, 1, 0.82521f };

Lab::Lab(const float *color)
{
    constexpr float toXyz[3][3] = { { 0.4360747f, 0.3850649f, 0.1430804f }, { 0.2225045f, 0.7168786f, 0.0606169f },
        { 0.0139322f, 0.0971045f, 0.7141733f } };
    // The colour is expected in screen levels and made linear first, since the matrix holds for
    // light. toColor goes back the same way.
    const Space &linear = spaceOf(LinearLight);
    float roots[3];
    for (int i = 0; i < 3; ++i) {
        float sum = 0;
        for (int k = 0; k < 3; ++k)
            sum += toXyz[i][k] * linear.fromOther(color[k]);
        // The rows of the matrix add up to the white, so white gives shares of 1, a lightness of
        // 116 - 16 = 100, and a and b of 0.
        const float share = sum / whiteOfLab[i];
        // The straight piece and the cube root meet at the limit, where both give 6/29.
        roots[i] = share > 216.0f / 24389 ? std::cbrt(share) : (24389.0f / 27 * share + 16) / 116;
    }
    lightness = 116 * roots[1] - 16;
    a = 500 * (roots[0] - roots[1]);
    b = 200 * (roots[1] - roots[2]);
}

void Lab::toColor(float *color) const
{
    constexpr float fromXyz[3][3] = { { 3.1338561f, -1.6168667f, -0.4906146f }, { -0.9787684f, 1.9161415f, 0.0334540f },
        { 0.0719453f, -0.2289914f, 1.4052427f } };
    const float middle = (lightness + 16) / 116, roots[] = { middle + a / 500, middle, middle - b / 200 };
    float xyz[3];
    for (int i = 0; i < 3; ++i) {
        const float cube = roots[i] * roots[i] * roots[i];
        xyz[i] = whiteOfLab[i] * (cube > 216.0f / 24389 ? cube : (116 * roots[i] - 16) * 27 / 24389);
    }
    for (int i = 0; i < 3; ++i) {
        // May lie below 0 or above 1 for colours that the screen cannot show. It is passed on like
        // that, and compose deals with it.
        const float light = fromXyz[i][0] * xyz[0] + fromXyz[i][1] * xyz[1] + fromXyz[i][2] * xyz[2];
        color[i] = spaceOf(ScreenLevels).fromOther(light);
    }
}

// Lightness and chroma of the one, hue of the other. A grey has no hue.
static void joinInLab(const Lab &tones, float chroma, const Lab &hue, float *both)
{
    constexpr float least = 1e-3f;
    Lab joined = tones;
    // Scales a and b to the wanted chroma: (30, 40) has chroma 50 and becomes (15, 20) for 25.
    // Below the limit the division would magnify noise, so `joined` keeps the a and b of `tones`.
    if (hue.chroma() > least) {
        joined.a = hue.a * chroma / hue.chroma();
        joined.b = hue.b * chroma / hue.chroma();
    }
    joined.toColor(both);
}

static float ratio(float part, float whole)
{
    constexpr float most = 1e6f;
    // A part of 0 gives 0 even over 0. Another part over 0 would be infinite and is cut to a large
    // finite number, so that later products do not become NaN.
    return part > 0 ? std::min(part / whole, most) : 0;
}

// Functions may return values outside 0 to 1, such as 0.75 + 0.5 = 1.25 for an addition; compose
// decides what becomes of them. A mode with a single number has it in both places.
static const BlendMode blendModes[] = {
    { 3, 30, [](float below, float above) { return below * above; } },
    { 4, 31, [](float below, float above) { return 1 - (1 - below) * (1 - above); } },
    { 5, 45, [](float below, float above) { return below * (below + 2 * above * (1 - below)); } },
    { 19, 45, [](float below, float above) { return below * (below + 2 * above * (1 - below)); } },
    { 23, 23,
        [](float below, float above) { return below < 0.5f ? 2 * below * above : 1 - 2 * (1 - below) * (1 - above); } },
    { 6, 32, [](float below, float above) { return std::fabs(below - above); } },
    { 7, 33, [](float below, float above) { return below + above; } },
    { 8, 34, [](float below, float above) { return below - above; } },
    { 9, 35, [](float below, float above) { return std::min(below, above); } },
    { 10, 36, [](float below, float above) { return std::max(below, above); } },
    { 15, 41, [](float below, float above) { return ratio(below, above); } },
    { 16, 42, [](float below, float above) { return ratio(below, 1 - above); } },
    { 17, 43, [](float below, float above) { return 1 - ratio(1 - below, above); } },
    { 18, 44,
        [](float below, float above) { return above < 0.5f ? 2 * below * above : 1 - 2 * (1 - below) * (1 - above); } },
    { 20, 46, [](float below, float above) { return below - above + 0.5f; } },
    { 21, 47, [](float below, float above) { return below + above - 0.5f; } },
    { 48, 48,
        [](float below, float above) {
            // Darkens up to a half and brightens above it; at exactly 0.5 the backdrop is
            // unchanged. Below 0.75 and above 0.25 give 1 - 0.25 / 0.5 = 0.5. The limits are
            // needed because a ratio can be as large as a million.
            return above <= 0.5f ? std::max(1 - ratio(1 - below, 2 * above), 0.0f)
                                 : std::min(ratio(below, 2 * (1 - above)), 1.0f);
        } },
    { 49, 49, [](float below, float above) { return std::clamp(below, 2 * above - 1, 2 * above); } },
    { 50, 50, [](float below, float above) { return below + 2 * above - 1; } },
    { 51, 51, [](float below, float above) { return below + above < 1 ? 0.0f : 1.0f; } },
    { 52, 52, [](float below, float above) { return below + above - 2 * below * above; } },
    { 53, 53, [](float below, float above) { return below + above - 1; } },
    { 11, 37, nullptr, takeHue },
    { 12, 12, nullptr, takeSaturationWithRed },
    { 38, 38, nullptr, takeSaturation },
    { 13, 39, nullptr, takeColor },
    { 14, 40, nullptr, takeValue },
    { 24, 24, nullptr,
        [](const float *below, const float *above, float *both) {
            joinInLab(Lab(below), Lab(below).chroma(), Lab(above), both);
        } },
    { 25, 25, nullptr,
        [](const float *below, const float *above, float *both) {
            joinInLab(Lab(below), Lab(above).chroma(), Lab(below), both);
        } },
    { 26, 26, nullptr,
        [](const float *below, const float *above, float *both) {
            Lab joined(above);
            joined.lightness = Lab(below).lightness;
            joined.toColor(both);
        } },
    { 27, 27, nullptr,
        [](const float *below, const float *above, float *both) {
            Lab joined(below);
            joined.lightness = Lab(above).lightness;
            joined.toColor(both);
        } },
};

// Null for the normal mode, which the rarer ones are drawn with, too
static const BlendMode *blendModeOf(uint32_t number)
{
    const auto *found = std::find_if(std::begin(blendModes), std::end(blendModes),
        [number](const BlendMode &mode) { return mode.older == number || mode.newer == number; });
    return found == std::end(blendModes) ? nullptr : found;
}

static void blend(
    const BlendMode &mode, const Space &space, const uint8_t *belowLevels, const uint8_t *aboveLevels, float *both)
{
    float below[3], above[3];
    for (int i = 0; i < 3; ++i) {
        below[i] = space.valueOf(belowLevels[i]);
        above[i] = space.valueOf(aboveLevels[i]);
        // A mode has either `channel` or `color`. The zeros are overwritten by the latter.
        both[i] = mode.channel ? mode.channel(below[i], above[i]) : 0;
    }
    if (mode.color)
        mode.color(below, above, both);
}

// Draws a part of a row of the layer.
static void compose(const Layer &layer, const BlendMode *mode, const uint8_t *above, uint8_t *below, int count)
{
    constexpr uint32_t firstNewerMode = 23;
    const Space &blending = spaceOf(layer.blendSpace), &mixing = spaceOf(layer.compositeSpace);
    // Without Union, a mode changes colours inside the backdrop and leaves its alpha alone. The
    // normal mode has no entry in the table, so it extends the shape.
    const bool keepsShape = mode && layer.compositing != Union, isOlder = layer.mode < firstNewerMode;
    for (; count > 0; --count, above += 4, below += 4) {
        const float opacity = layer.opacity * float(above[3]) / 255, backdrop = float(below[3]) / 255;
        // Where there is no backdrop, or a normal layer hides it, the colour is copied without
        // rounding through values. This also takes out the case where `covered` would be 0 and the
        // shares below would divide by it.
        if (!keepsShape && (!below[3] || (!mode && opacity >= 1))) {
            std::copy_n(above, 3, below);
            below[3] = uint8_t(opacity * 255 + 0.5f);
            continue;
        }
        if (opacity <= 0 || (keepsShape && !below[3]))
            continue;
        // For two halves this is 0.75, and backdrop, layer and both get a third each. In the
        // normal mode `both` is the layer's colour again, which thus gets two thirds.
        const float covered = opacity + backdrop - opacity * backdrop;
        // The shares of the backdrop, of the layer and of what the mode makes of both
        float ofBelow = backdrop * (1 - opacity) / covered, ofAbove = opacity * (1 - backdrop) / covered;
        if (keepsShape) {
            const float common = layer.opacity * std::min(backdrop, float(above[3]) / 255);
            // The older modes weigh by the alpha of the backdrop, too. With a backdrop of 0.5
            // under an opaque layer, common is 0.5 and the backdrop keeps 1 - 0.5 / 0.75, a third;
            // a newer mode leaves it nothing.
            ofBelow = 1 - (isOlder ? common / (backdrop + (1 - backdrop) * common) : opacity);
            ofAbove = 0;
        }
        float both[3];
        for (int i = 0; i < 3; ++i)
            both[i] = mixing.valueOf(above[i]);
        if (mode) {
            blend(*mode, blending, below, above, both);
            // Newer files have a faint layer mixed with what is beyond black and white, too.
            for (float &value : both) {
                // An addition giving 1.25 over an opaque 0.75 shows the difference at half
                // opacity: clamped, the result is 0.875, unclamped it is 1. Values within range go
                // through the table of levels, the others need the curve itself.
                const bool isLevel = value >= 0 && value <= 1;
                if (&blending != &mixing)
                    value = isLevel ? mixing.valueOf(blending.levelOf(value)) : mixing.fromOther(value);
                else if (isOlder)
                    value = std::clamp(value, 0.0f, 1.0f);
            }
        }
        for (int i = 0; i < 3; ++i) {
            below[i] = mixing.levelOf(ofBelow * mixing.valueOf(below[i]) + ofAbove * mixing.valueOf(above[i])
                + (1 - ofBelow - ofAbove) * both[i]);
        }
        if (!keepsShape)
            below[3] = uint8_t(covered * 255 + 0.5f);
    }
}

namespace {

// Draws visible layers onto each other, RGBA.
class Composite {
public:
    // The canvas starts as zeros, thus fully transparent.
    Composite(XcfFile &file, ZOV_LOAD_CONTEXT *ctx)
        : pixels(size_t(file.width) * file.height * 4)
        , file(file)
        , ctx(ctx)
    {
    }

    // The layers from `first` to before `end`, which are topmost first and count one group, from the lowest up
    int drawGroup(size_t first, size_t end);
    int drawLayer(Layer layer);

    std::vector<uint8_t> pixels;

private:
    int drawThrough(const Layer &group, size_t first, size_t end);
    void drawTile(const Layer &layer, const BlendMode *mode, const ZOV_RECT &area, const uint8_t *rgba);

    XcfFile &file;
    ZOV_LOAD_CONTEXT *const ctx;
    // Whether a layer has been drawn yet; the first one has nothing to blend with.
    bool isEmpty = true;
    int copies = 0; // of the pixels
};

} // namespace

// False when none of it shows.
static bool makeRgba(const XcfFile &file, const Layer &layer, const Tile &levels, int count, Tile &rgba)
{
    const uint8_t *from = levels.data();
    uint8_t *to = rgba.data(), highest = 0;
    for (int i = 0; i < count; ++i, from += layer.channels, to += 4) {
        if (layer.channels >= 3)
            std::copy_n(from, 3, to);
        else if (file.baseType == XcfFile::Indexed)
            std::copy_n(file.palette[*from], 3, to);
        else
            std::fill_n(to, 3, *from);
        // Alpha is the last channel. A layer without one is opaque.
        to[3] = layer.hasAlpha() ? from[layer.channels - 1] : 255;
        highest |= to[3];
    }
    return highest;
}

// A layer of this mode shows each pixel whole or not at all.
static void dissolve(float opacity, const ZOV_RECT &area, Tile &rgba)
{
    // Seeded from the place of the tile, so the pattern does not depend on which thread draws it
    // or when.
    uint32_t random = uint32_t(area.y) * 7919 + uint32_t(area.x);
    for (int i = 0; i < area.width * area.height; ++i) {
        random = random * 1664525 + 1013904223;
        // The random part lies from 0 to just below 255, so an alpha of 0 never shows and a full
        // one at full opacity always does. In between, the alpha decides how many pixels show.
        rgba[4 * i + 3] = float(random >> 8) / (1 << 24) * 255 < opacity * rgba[4 * i + 3] ? 255 : 0;
    }
}

void Composite::drawTile(const Layer &layer, const BlendMode *mode, const ZOV_RECT &area, const uint8_t *rgba)
{
    // In 64 bits, since the offsets of a layer may be near the limits of an int. The bounds cut
    // the tile to the canvas: a tile that starts at x = -10 skips its first 10 pixels in each row.
    const int64_t x = int64_t(layer.x) + area.x, y = int64_t(layer.y) + area.y;
    const int64_t left = std::max<int64_t>(x, 0), right = std::min<int64_t>(x + area.width, file.width);
    for (int64_t row = std::max<int64_t>(y, 0); row < std::min<int64_t>(y + area.height, file.height); ++row) {
        if (left < right)
            compose(layer, mode, rgba + ((row - y) * area.width + left - x) * 4,
                pixels.data() + (row * file.width + left) * 4, int(right - left));
    }
}

int Composite::drawLayer(Layer layer)
{
    constexpr uint32_t dissolveMode = 1;
    // Whatever its mode, the lowest one is drawn plainly.
    const BlendMode *const mode = isEmpty ? nullptr : blendModeOf(layer.mode);
    isEmpty = false;
    std::vector<uint64_t> tiles, maskTiles;
    Layer mask;
    // Both lists and the mask's header are read here, before the threads start, because these
    // calls move the shared reader.
    if (int status = file.findTiles(layer, &tiles))
        return status;
    if (int status = layer.mask ? file.readMask(layer, &mask) : ZOV_OK)
        return status;
    if (int status = layer.mask ? file.findTiles(mask, &maskTiles) : ZOV_OK)
        return status;
    const float opacity = layer.opacity;
    // dissolve has the opacity in its draw for each pixel. Left in the layer, compose would apply
    // it a second time.
    if (layer.mode == dissolveMode)
        layer.opacity = 1;
    return forEachTile(layer, [&](size_t number, const ZOV_RECT &area) {
        Tile levels, rgba;
        const int count = area.width * area.height;
        // A missing tile of the layer leaves the canvas as it is, but a missing tile of the mask
        // further down is an error.
        if (!tiles[number])
            return true;
        if (!file.readTile(layer, tiles[number], area, levels))
            return false;
        if (!makeRgba(file, layer, levels, count, rgba))
            return true;
        if (layer.mask) {
            if (!maskTiles[number] || !file.readTile(mask, maskTiles[number], area, levels))
                return false;
            // `levels` now holds the mask, as makeRgba has already taken the colours out of it.
            // Adding 127 rounds: 128 under 128 gives 16511 / 255 = 64. This must come before
            // dissolve, whose result is 0 or 255.
            for (int i = 0; i < count; ++i)
                rgba[4 * i + 3] = uint8_t((rgba[4 * i + 3] * levels[i] + 127) / 255);
        }
        if (layer.mode == dissolveMode)
            dissolve(opacity, area, rgba);
        drawTile(layer, mode, area, rgba.data());
        return true;
    });
}

int Composite::drawGroup(size_t first, size_t end)
{
    // Each with the layers that it holds
    std::vector<size_t> members;
    // Deeper layers belong to the member before them. Depths 0, 1, 1, 0 give the members 0 and 3;
    // member 0 then holds the layers from 1 to before 3.
    for (size_t i = first; i < end; ++i) {
        if (file.layers[i].depth <= file.layers[first].depth)
            members.push_back(i);
    }
    for (; !members.empty(); members.pop_back()) {
        const size_t member = members.back();
        const Layer &layer = file.layers[member];
        if (layer.isVisible) {
            // A group that is not passed through is drawn from its own tiles, and its layers are
            // not visited.
            if (int status = layer.isPassedThrough() ? drawThrough(layer, member + 1, end) : drawLayer(layer))
                return status;
            if (int status = zovLoadProgress(ctx, 0))
                return status;
        }
        // Moves on for hidden members, too, so the layers of a hidden group are left out with it.
        end = member;
    }
    return ZOV_OK;
}

// What its layers change shows as far as the group does.
int Composite::drawThrough(const Layer &group, size_t first, size_t end)
{
    constexpr int mostCopies = 4;
    if (first == end)
        return ZOV_OK;
    // At full opacity without a mask there is nothing to take back. When four copies of the canvas
    // exist already, a further group is drawn as if this were so, which limits the memory for
    // nested groups.
    if ((group.opacity == 1 && !group.mask) || copies == mostCopies)
        return drawGroup(first, end);
    // The layers are drawn straight onto the canvas, and its earlier state is then mixed back in
    // by the group's opacity and mask.
    const std::vector<uint8_t> before = pixels;
    ++copies;
    if (int status = drawGroup(first, end))
        return status;
    --copies;
    Layer mask;
    std::vector<uint64_t> tiles;
    if (int status = group.mask ? file.readMask(group, &mask) : ZOV_OK)
        return status;
    if (int status = group.mask ? file.findTiles(mask, &tiles) : ZOV_OK)
        return status;
    const Space &mixing = spaceOf(group.compositeSpace);
    return forEachTile(group, [&](size_t number, const ZOV_RECT &area) {
        Tile shares;
        shares.fill(255);
        if (group.mask && (!tiles[number] || !file.readTile(mask, tiles[number], area, shares)))
            return false;
        for (int i = 0; i < area.width * area.height; ++i) {
            const int64_t x = int64_t(group.x) + area.x + i % area.width,
                          y = int64_t(group.y) + area.y + i / area.width;
            if (x < 0 || y < 0 || x >= file.width || y >= file.height)
                continue;
            const uint8_t *const below = &before[size_t(y * file.width + x) * 4];
            uint8_t *const pixel = &pixels[size_t(y * file.width + x) * 4];
            const float share = group.opacity * float(shares[i]) / 255;
            const float alpha = float(below[3]) * (1 - share) + float(pixel[3]) * share;
            // Weighs colours by their alpha. If the pixel was transparent before and is opaque
            // now, a share of 0.5 gives an alpha of 128, but `changed` is 1: the empty pixel adds
            // no colour of its own.
            const float changed = alpha > 0 ? share * float(pixel[3]) / alpha : 0;
            for (int c = 0; c < 3; ++c)
                pixel[c]
                    = mixing.levelOf(mixing.valueOf(below[c]) * (1 - changed) + mixing.valueOf(pixel[c]) * changed);
            pixel[3] = uint8_t(alpha + 0.5f);
        }
        return true;
    });
}

static int putComposite(const XcfFile &file, ZOV_LOAD_CONTEXT *ctx, const std::vector<uint8_t> &pixels)
{
    // Takes the first 4, 3 or 1 bytes of a pixel. One is enough for greys, as makeRgba has put the
    // same level in all three.
    const int channels = ctx->header.bitCount / 8;
    return zovFillLines(ctx, [&](int y, uint8_t *line) {
        const uint8_t *pixel = pixels.data() + size_t(y) * file.width * 4;
        for (uint32_t x = 0; x < file.width; ++x, pixel += 4)
            line = std::copy_n(pixel, channels, line);
        return ZOV_OK;
    });
}

// Greys or indices that fill the canvas
static int readOneLayer(XcfFile &file, ZOV_LOAD_CONTEXT *ctx, const Layer &layer)
{
    std::vector<uint64_t> tiles;
    if (int status = file.findTiles(layer, &tiles))
        return status;
    std::vector<uint8_t> pixels(size_t(layer.width) * layer.height);
    const int status = forEachTile(layer, [&](size_t number, const ZOV_RECT &area) {
        Tile levels;
        if (!tiles[number])
            return true;
        if (!file.readTile(layer, tiles[number], area, levels))
            return false;
        for (int y = 0; y < area.height; ++y)
            std::copy_n(
                &levels[size_t(y) * area.width], area.width, &pixels[size_t(area.y + y) * layer.width + area.x]);
        return true;
    });
    if (status)
        return status;
    return zovFillLines(ctx, [&](int y, uint8_t *line) {
        std::copy_n(pixels.data() + (int64_t(y) - layer.y) * layer.width - layer.x, file.width, line);
        return ZOV_OK;
    });
}

static bool isOpaque(const XcfFile &file, const Layer &layer)
{
    // The canvas must lie wholly inside the layer, whose right and lower ends are added in 64 bits
    // to avoid an overflow.
    return !layer.hasAlpha() && !layer.mask && layer.opacity == 1 && layer.x <= 0 && layer.y <= 0
        && int64_t(layer.x) + layer.width >= file.width && int64_t(layer.y) + layer.height >= file.height;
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
    const int count = int(file.layers.size());
    ctx->imageCount = count > 1 ? count + 1 : 1;
    const bool isComposite = count > 1 && (ctx->imageIndex < 1 || ctx->imageIndex > count);
    // The list runs from the top down but the images from the bottom up: of 3 layers, image 1 is
    // entry 2 and image 3 is entry 0. An index outside the range gives the composite.
    const Layer *lowest = &file.layers[size_t(count > 1 && !isComposite ? count - ctx->imageIndex : count - 1)];
    // Looks for the lowest visible layer outside groups. If that one covers the canvas opaquely,
    // the composite needs no alpha; if there is none, 32 bits are used.
    while (isComposite && lowest && (!lowest->isVisible || lowest->depth))
        lowest = lowest == file.layers.data() ? nullptr : lowest - 1;
    // A composite of indexed layers can mix colours that the palette lacks, so it gets three
    // channels, while a single layer may keep its indices.
    const bool hasTrueColor = file.baseType == XcfFile::Color || (file.baseType == XcfFile::Indexed && isComposite);
    ZOV_IMAGE_HEADER header = zovImageHeader(int(file.width), int(file.height),
        !lowest || !isOpaque(file, *lowest) ? 32
            : hasTrueColor                  ? 24
                                            : 8,
        "Gimp XCF image file");
    header.compression = file.compression == XcfFile::Bare ? ZOV_COMPRESSION_NONE
        : file.compression == XcfFile::Zlib                ? ZOV_COMPRESSION_ZIP
                                                           : ZOV_COMPRESSION_RLE;
    if (file.xDpi > 0) {
        // The limit keeps the conversion to int within range.
        header.xDpi = int(std::min(file.xDpi, 1e6f));
        header.yDpi = int(std::clamp(file.yDpi, 0.0f, 1e6f));
    }
    ctx->info.holds |= ZOV_HOLDS_LAYERS; // a single one may have a mask, too
    if (!zovIsPlausible(header, stream->size))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    if (header.bitCount == 8 && !isComposite) {
        const int status = readOneLayer(file, ctx, *lowest);
        zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, file.colors ? file.palette : nullptr);
        return status;
    }
    Composite composite(file, ctx);
    // A single layer is drawn even when it is hidden, as drawLayer does not look at isVisible.
    int status = isComposite ? composite.drawGroup(0, file.layers.size()) : composite.drawLayer(*lowest);
    // An earlier failure is kept and nothing is put out, but zovLoadEnd is still called once
    // loading has begun.
    status = status ? status : putComposite(file, ctx, composite.pixels);
    zovLoadEnd(ctx);
    return status;
}

static const ZOV_FORMAT rows[] = {
    { "xcf", "Gimp Bitmap", "xcf", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadXcf },
};
static const ZovFormatFamily family(rows);
