// DirectDraw surfaces: textures with masks for their pixels or in blocks, and the six faces of a cube.
#include "libzov/core/codeclibrary.h"
#include "libzov/core/parallel.h"
#include "libzov/formats/codecs/helperprogram.h"
#include "libzov/formats/common/dxt.h"
#include "libzov/formats/common/lines.h"

#include <squish.h>

#include <QFile>

#include <algorithm>
#include <vector>

namespace {

constexpr uint32_t hasMipmapCount = 0x20000;                                     // header flag
constexpr uint32_t paletteFlag = 0x20, luminanceFlag = 0x20000, alphaFlag = 0x1; // pixel-format flags
// One bit for each of the six faces; their number is counted from the bits that are set.
constexpr uint32_t allFaces = 0xFC00;
// Keeps the shifts by the level in `levelSize` below 32, whatever count the file claims.
constexpr uint32_t mostLevels = 31;

constexpr char texconv[] = "texconv.exe";

// How one block of 4 by 4 pixels is stored: `bytes` is its coded size, and `decode` turns it into
// sixteen pixels of four channels.
struct BlockKind {
    const char *name;
    int bytes;
    void (*decode)(const uint8_t *coded, ZovTextureBlock *pixels);
    int compression;
};

// The fields stand in the order in which the file has them. Equality must cover all four, because
// `readPixels` uses it to find layouts that need no unpacking.
struct Masks {
    uint32_t red, green, blue, alpha;
    bool operator==(const Masks &other) const
    {
        return red == other.red && green == other.green && blue == other.blue && alpha == other.alpha;
    }
};

// What the header says, in one of three states: `blocks` is set; or it is null and `bits` and
// `masks` describe a pixel; or both are empty, and then only the converter can read the picture.
struct DdsSurface {
    int width = 0, height = 0;
    int levels = 1;
    // Stays 0 for an ordinary texture, which the loader counts as one image.
    int faces = 0;
    const BlockKind *blocks = nullptr; // null: pixels with masks
    int bits = 0;
    Masks masks = {};
    // The converter is tried first, but it isn't the last word: if it gives nothing, a surface
    // with `blocks` or `bits` is still decoded here.
    bool needsConverter = false;

    // Levels, or nothing but an alpha channel, which is shown as such
    bool isGrey() const { return !blocks && bits == 8 && (masks.red == 0xFF || !masks.red); }
    int64_t levelSize(int level) const;
    int64_t faceSize() const;
};

} // namespace

static void decodeRedBlock(const uint8_t *coded, ZovTextureBlock *pixels)
{
    const auto red = zovDecodeDxtLevels(coded);
    for (int i = 0; i < 16; ++i)
        (*pixels)[i] = { red[i], red[i], red[i], 255 };
}

// Two blocks of levels one after the other, eight bytes of red and eight of green. There is no
// blue, so it is 0.
static void decodeRedGreenBlock(const uint8_t *coded, ZovTextureBlock *pixels)
{
    const auto red = zovDecodeDxtLevels(coded), green = zovDecodeDxtLevels(coded + 8);
    for (int i = 0; i < 16; ++i)
        (*pixels)[i] = { red[i], green[i], 0, 255 };
}

static const BlockKind dxt1 = { "DXT1", 8, zovDecodeDxt1Block, ZOV_COMPRESSION_BC1 };
// Shares its decoder with DXT3, as DXT4 does with DXT5; the pairs differ here in name and in the
// compression that is reported.
static const BlockKind dxt2 = { "DXT2", 16, zovDecodeDxt3Block, ZOV_COMPRESSION_NONE };
static const BlockKind dxt3 = { "DXT3", 16, zovDecodeDxt3Block, ZOV_COMPRESSION_NONE };
static const BlockKind dxt4 = { "DXT4", 16, zovDecodeDxt5Block, ZOV_COMPRESSION_NONE };
static const BlockKind dxt5 = { "DXT5", 16, zovDecodeDxt5Block, ZOV_COMPRESSION_BC3 };
static const BlockKind bc4 = { "BC4", 8, decodeRedBlock, ZOV_COMPRESSION_NONE };
static const BlockKind bc5 = { "BC5", 16, decodeRedGreenBlock, ZOV_COMPRESSION_NONE };

static const struct {
    uint32_t code;
    const BlockKind *kind;
    // True where the converter is preferred, although `kind` can be decoded here as well.
    bool convert;
} fourCodes[] = {
    { zovFourCC("DXT1"), &dxt1, false },
    { zovFourCC("DXT2"), &dxt2, false },
    { zovFourCC("DXT3"), &dxt3, false },
    { zovFourCC("DXT4"), &dxt4, false },
    { zovFourCC("DXT5"), &dxt5, false },
    { zovFourCC("ATI1"), &bc4, false },
    { zovFourCC("BC4U"), &bc4, false },
    { zovFourCC("BC5U"), &bc5, true },
    { zovFourCC("ATI2"), &bc5, true },
};

// Formats of the newer header. Each block kind has three: of any type, plain and sRGB (or signed).
static const struct {
    // Both ends belong to the range, and the first match wins. An entry has either a `kind` or
    // `bits` and `masks`, never both.
    uint32_t first, last;
    const BlockKind *kind;
    int bits;
    Masks masks;
} dxgiFormats[] = {
    { 27, 29, nullptr, 32, { 0xFF, 0xFF00, 0xFF0000, 0xFF000000 } },
    { 60, 62, nullptr, 8, { 0xFF, 0xFF, 0xFF, 0 } },
    { 70, 72, &dxt1, 0, {} },
    { 73, 75, &dxt3, 0, {} },
    { 76, 78, &dxt5, 0, {} },
    { 79, 80, &bc4, 0, {} },
    { 82, 83, &bc5, 0, {} },
    { 87, 87, nullptr, 32, { 0xFF0000, 0xFF00, 0xFF, 0xFF000000 } },
    { 88, 88, nullptr, 32, { 0xFF0000, 0xFF00, 0xFF, 0 } },
    { 90, 91, nullptr, 32, { 0xFF0000, 0xFF00, 0xFF, 0xFF000000 } },
    { 92, 93, nullptr, 32, { 0xFF0000, 0xFF00, 0xFF, 0 } },
};

int64_t DdsSurface::levelSize(int level) const
{
    // Sides are halved with each level but never fall below one pixel, so a long narrow texture
    // keeps a height of 1 in its last levels.
    const int64_t w = std::max(1, width >> level), h = std::max(1, height >> level);
    // Blocks are counted up to whole ones: 10 by 10 pixels take 3 * 3 blocks, which is 72 bytes in
    // DXT1.
    return blocks ? (w + 3) / 4 * ((h + 3) / 4) * blocks->bytes : w * h * bits / 8;
}

// A face is stored with all its smaller levels before the next one begins. In DXT1, 256 by 256
// pixels with 9 levels take 43704 bytes, of which 32768 are the first level.
int64_t DdsSurface::faceSize() const
{
    int64_t size = 0;
    for (int level = 0; level < levels; ++level)
        size += levelSize(level);
    return size;
}

static int refuseUnknown(ZOV_LOAD_CONTEXT *ctx)
{
    return zovLoadRefuse(ctx, "DDS : Unknown Type!");
}

// Reads the 20 bytes that follow the older header, which leaves the stream at the pixels. Only the
// first number is used.
static int readDxgiFormat(ZOV_STREAM *stream, DdsSurface *surface)
{
    uint8_t bytes[20];
    if (int status = zovReadExactly(stream, bytes, sizeof bytes))
        return status;
    const uint32_t format = ByteReader(bytes, sizeof bytes).le32();
    for (const auto &known : dxgiFormats) {
        if (format >= known.first && format <= known.last) {
            surface->blocks = known.kind;
            surface->bits = known.bits;
            surface->masks = known.masks;
            return ZOV_OK;
        }
    }
    // What the older fields say would be false colours.
    surface->bits = 0;
    // `blocks` is still null and `bits` is now 0, so the loader refuses the file if the converter
    // gives nothing.
    surface->needsConverter = true;
    return ZOV_OK;
}

static int zovReadDdsHeader(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, DdsSurface *surface)
{
    uint8_t bytes[128] = {};
    const size_t size = zovRead(bytes, 1, sizeof bytes, stream);
    ByteReader in(bytes, size);
    if (!in.match("DDS "))
        return ZOV_NOT_THIS_FORMAT;
    // Comes after the test of the mark, so that a short file of another kind is reported as not
    // this format and not as a read error.
    if (size < sizeof bytes)
        return ZOV_READ_ERROR;
    in.skip(4);
    const uint32_t headerFlags = in.le32();
    const uint32_t height = in.le32(), width = in.le32();
    // Compared while still unsigned: as an int, a huge side could turn negative and pass.
    if (width > uint32_t(ZOV_MAX_SIDE) || height > uint32_t(ZOV_MAX_SIDE))
        return ZOV_NOT_THIS_FORMAT;
    surface->height = int(height);
    surface->width = int(width);
    in.skip(8);
    const uint32_t mipmaps = in.le32();
    in.seek(80);
    const uint32_t pixelFlags = in.le32(), code = in.le32();
    surface->bits = int(in.le32());
    // The four reads happen from left to right, which the language promises for braces.
    // Parentheses of a function call would not.
    surface->masks = { in.le32(), in.le32(), in.le32(), in.le32() };
    in.skip(4);
    const uint32_t caps = in.le32() & allFaces;
    surface->faces = __builtin_popcount(caps);
    // At least one level, so that `faceSize` counts the picture itself even if the file says 0.
    // Without the flag the number is ignored and the default of 1 stays.
    if (headerFlags & hasMipmapCount)
        surface->levels = int(std::clamp<uint32_t>(mipmaps, 1, mostLevels));

    // Must come before the other codes are looked up, since this one isn't in `fourCodes` and
    // would be refused there.
    if (code == zovFourCC("DX10"))
        return readDxgiFormat(stream, surface);
    const bool hasLevels = code == zovFourCC("L800");
    if (code && !hasLevels) {
        const auto known = std::find_if(
            std::begin(fourCodes), std::end(fourCodes), [code](const auto &entry) { return entry.code == code; });
        if (known == std::end(fourCodes))
            return refuseUnknown(ctx);
        surface->blocks = known->kind;
        surface->needsConverter = known->convert;
        return ZOV_OK;
    }
    if (pixelFlags & paletteFlag)
        return refuseUnknown(ctx);
    Masks &masks = surface->masks;
    if (hasLevels) {
        surface->bits = 8;
        // Empty masks with 8 bits are what `isGrey` accepts, so this surface is read as plain
        // levels.
        masks = {};
    }
    // Without the flag the mask means nothing. Clearing it makes `readMaskedPixels` give three
    // channels, and lets the layout without alpha match in `readPixels`.
    if (!(pixelFlags & alphaFlag))
        masks.alpha = 0;
    if (pixelFlags & luminanceFlag) {
        // Some programs count three levels to a pixel, or give the only one the mask of another byte.
        if (surface->bits > 16 || (surface->bits == 8 && !masks.alpha)) {
            surface->bits = masks.alpha ? 16 : 8;
            masks = { 0xFF, 0xFF, 0xFF, masks.alpha ? 0xFF00u : 0 };
        }
        // All three colours read the same bits, so the masked reader gives grey without a case of
        // its own.
        masks.green = masks.blue = masks.red;
    }
    // A file that gives no depth is taken as four bytes to a pixel, blue first.
    if (surface->bits == 0) {
        surface->bits = 32;
        masks = { 0xFF0000, 0xFF00, 0xFF, 0xFF000000 };
    }
    return surface->bits == 8 || surface->bits == 15 || surface->bits == 16 || surface->bits == 24
            || surface->bits == 32
        ? ZOV_OK
        : refuseUnknown(ctx);
}

// The add-on program knows the formats that have no decoder here.
static int zovConvertDdsWithTexconv(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description, bool *read)
{
    char path[ZOV_PATH_SIZE];
    *read = false;
    // Not a failure: `*read` stays false, and the caller goes on with its own decoder if there is
    // one. The returned status means something only when `*read` is true.
    if (ctx->infoOnly || (ctx->params.flags & ZOV_LOAD_SKIP_OPTIONAL) || !*stream->path
        || !zovFindComponentFile(texconv, path))
        return ZOV_OK;
    ZovHelperProgram program([ctx] { return zovLoadProgress(ctx, 0); });
    const QString source = program.pathOf("picture.dds");
    // Each step runs only if the one before it worked. The copy has a fixed name, and so the name
    // of the result is known below.
    if (!QFile::copy(QFile::decodeName(stream->path), source)
        || program.start(QFile::decodeName(path),
            { "-ft", "png", "-f", "R8G8B8A8_UNORM", "-y", "-o", program.pathOf(""), source }, QDeadlineTimer(60000))
        || program.finish())
        return ZOV_OK;
    const ZovStreamPtr converted = zovOpenFileForReading(QFile::encodeName(program.pathOf("picture.png")).constData());
    *read = converted != nullptr;
    return converted ? zovReadPng(converted.get(), ctx, description) : ZOV_OK;
}

// The decoders give four channels whatever the kind, so the picture has 32 bits even if the blocks
// hold no alpha.
static int readBlocks(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header, const BlockKind &kind)
{
    header->bitCount = 32;
    header->compression = int16_t(kind.compression);
    if (int status = zovLoadBegin(ctx, header))
        return status;
    const int status = zovPutTextureBlocks(stream, ctx, kind.bytes, kind.decode);
    zovLoadEnd(ctx);
    return status;
}

static int readMaskedPixels(
    ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header, const DdsSurface &surface)
{
    const Masks &masks = surface.masks;
    // Rounded up, so pixels of 15 bits take two bytes.
    const int bytes = (surface.bits + 7) / 8, channels = masks.alpha ? 4 : 3;
    const ZovChannelMask fields[] = { masks.red, masks.green, masks.blue, masks.alpha };
    header->bitCount = int16_t(8 * channels);
    constexpr uint32_t tenBits = 0x3FF;
    if (masks.red == tenBits || masks.blue == tenBits)
        zovReportFileDepth(header, 10, channels);
    if (int status = zovLoadBegin(ctx, header))
        return status;
    std::vector<uint8_t> row(size_t(header->width) * bytes);
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) {
        const int read = zovReadExactly(stream, row.data(), row.size());
        const uint8_t *in = row.data();
        for (int x = 0; x < header->width; ++x) {
            // Put together from the lowest byte up: 0x1F and 0x7C become 0x7C1F, to which the
            // masks then apply.
            uint32_t pixel = 0;
            for (int i = 0; i < bytes; ++i)
                pixel |= uint32_t(*in++) << 8 * i;
            // A colour without a mask is 0. Without an alpha mask there are only three channels,
            // so alpha never gets here empty.
            for (int channel = 0; channel < channels; ++channel)
                *buffer++ = fields[channel] ? fields[channel].levelOf(pixel) : 0;
        }
        return read;
    });
    zovLoadEnd(ctx);
    return status;
}

static int readPixels(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header, const DdsSurface &surface)
{
    // Layouts whose bytes can be read as whole lines, with at most a change of order given by the
    // flags. All others are taken apart by `readMaskedPixels`.
    static const struct {
        int bits;
        Masks masks;
        uint32_t flags;
    } directLayouts[] = {
        { 24, { 0xFF0000, 0xFF00, 0xFF, 0 }, ZOV_LINE_REVERSED },
        { 32, { 0xFF0000, 0xFF00, 0xFF, 0xFF000000 }, ZOV_LINE_BGRA },
        { 32, { 0xFF, 0xFF00, 0xFF0000, 0xFF000000 }, 0 },
    };
    const auto direct = std::find_if(std::begin(directLayouts), std::end(directLayouts),
        [&](const auto &layout) { return layout.bits == surface.bits && layout.masks == surface.masks; });
    if (!surface.isGrey() && direct == std::end(directLayouts))
        return readMaskedPixels(stream, ctx, header, surface);
    header->bitCount = int16_t(surface.bits);
    // Grey surfaces may have no match, and then `direct` is the end of the table and must not be
    // followed. For all others the return above has made sure of a match.
    if (!surface.isGrey())
        header->flags = direct->flags;
    if (int status = zovLoadBegin(ctx, header))
        return status;
    const int status = zovReadRawLines(stream, ctx, header);
    zovLoadEnd(ctx);
    return status;
}

static int zovLoadDds(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    DdsSurface surface;
    if (int status = zovReadDdsHeader(stream, ctx, &surface))
        return status;
    const char *kind = surface.blocks ? surface.blocks->name : surface.isGrey() ? "L8" : nullptr;
    const std::string description = std::string("DirectDraw Surface") + (kind ? std::string(" [") + kind + "]" : "");
    ctx->imageCount = std::max(surface.faces, 1);

    if (surface.needsConverter) {
        bool read;
        const int status = zovConvertDdsWithTexconv(stream, ctx, description.c_str(), &read);
        // Once the converter has delivered a picture, its status is final, even if it is an error.
        // Otherwise the stream still stands at the pixels, as the converter worked on a copy of
        // the file.
        if (read)
            return status;
    }
    if (!surface.blocks && !surface.bits)
        return refuseUnknown(ctx);

    ZOV_IMAGE_HEADER header = zovImageHeader(surface.width, surface.height, 32, description.c_str());
    // Smaller levels of the picture, or the further layers of an array
    if (zovBytesLeft(stream) > ctx->imageCount * surface.levelSize(0))
        ctx->info.holds |= ZOV_HOLDS_PICTURES;
    // An index beyond the last face shows the last one.
    const int face = std::min(ctx->imageIndex, ctx->imageCount - 1);
    // For face 2 of the 43704 bytes reckoned at `faceSize`, 87408 bytes are skipped. The first
    // face needs no skipping, as the stream is already there.
    if (face && !zovSkip(stream, face * surface.faceSize()))
        return ZOV_READ_ERROR;
    return surface.blocks ? readBlocks(stream, ctx, &header, *surface.blocks)
                          : readPixels(stream, ctx, &header, surface);
}

namespace {

// The library is written in C++, so its only function that we need has a long name.
struct Squish : ZovCodecLibrary {
    Squish()
        : ZovCodecLibrary("squish")
    {
    }
    // The base class is constructed before this member, so the library is set up when the symbol
    // is looked up. The long name holds the types of the parameters, and it must agree with the
    // declaration in squish.h that gives the pointer its type.
    decltype(&squish::CompressMasked) compress
        = reinterpret_cast<decltype(&squish::CompressMasked)>(importSymbol("_ZN6squish14CompressMaskedEPKhiPviPf"));
};

} // namespace

static void zovWriteDdsHeader(ZOV_STREAM *stream, int width, int height)
{
    constexpr uint32_t capsSizeAndFormat = 0x1007, fourCodeIsValid = 4, texture = 0x1000;
    // Sixteen bytes for each block, counted up to whole ones: 10 by 10 pixels give 3 * 3 * 16 =
    // 144.
    const uint32_t size = uint32_t((width + 3) / 4) * ((height + 3) / 4) * 16;
    // The mark and the header make 32 words, 128 bytes, just what the loader reads. Words not
    // named here are zero, among them the one with the faces.
    uint32_t words[32] = { zovFourCC("DDS "), 124, capsSizeAndFormat, uint32_t(height), uint32_t(width), size, 0, 1 };
    words[19] = 32;
    words[20] = fourCodeIsValid;
    words[21] = zovFourCC("DXT5");
    words[27] = texture;
    for (const uint32_t word : words)
        zovWriteLongLE(word, stream);
}

// Pixels of a block that lie beyond the picture are masked out.
static void compressRow(
    const Squish &library, const uint8_t *const lines[4], int width, int bytesPerPixel, uint8_t *out)
{
    // A picture 10 pixels wide has three blocks in a row. In the last one only the two left
    // columns are real, so its mask is 0x3333.
    for (int left = 0; left < width; left += 4, out += 16) {
        uint8_t pixels[64];
        int mask = 0;
        for (int i = 0; i < 16; ++i) {
            const uint8_t *line = lines[i / 4];
            const int x = left + i % 4;
            // A null line lies below the picture. Such pixels stay unset in `pixels`, which is why
            // their bits in the mask must stay clear.
            if (!line || x >= width)
                continue;
            mask |= 1 << i;
            const uint8_t *pixel = line + size_t(x) * bytesPerPixel;
            std::copy_n(pixel, 3, pixels + 4 * i);
            pixels[4 * i + 3] = bytesPerPixel == 4 ? pixel[3] : 255;
        }
        library.compress(pixels, mask, out, squish::kDxt5 | squish::kColourClusterFit, nullptr);
    }
}

static int zovWriteDdsBody(ZOV_STREAM *stream, ZOV_SAVE_CONTEXT *ctx, int bytesPerPixel, const Squish &library)
{
    constexpr int rowsAtOnce = 64;
    const int across = (ctx->width + 3) / 4, down = (ctx->height + 3) / 4;
    const size_t lineSize = size_t(ctx->width) * bytesPerPixel;
    // Room for 64 rows of blocks, used again for each batch. A row has its own place in it, so
    // rows can be finished in any order and still reach the file in the right one.
    std::vector<uint8_t> blocks(size_t(across) * 16 * rowsAtOnce);
    for (int top = 0; top < down; top += rowsAtOnce) {
        const int rows = std::min(rowsAtOnce, down - top);
        zovParallelRows(rows, 4000 * int64_t(across), [&](int first, int end) {
            // Belongs to one call, so threads don't share it. `zovSaveCopyLine` is called from
            // within them and has to bear that.
            std::vector<uint8_t> buffer(4 * lineSize);
            for (int row = first; row < end; ++row) {
                const uint8_t *lines[4] = {};
                for (int y = 0, line = 4 * (top + row); y < 4 && line < ctx->height; ++y, ++line) {
                    zovSaveCopyLine(ctx, line, buffer.data() + y * lineSize);
                    lines[y] = buffer.data() + y * lineSize;
                }
                compressRow(library, lines, ctx->width, bytesPerPixel, &blocks[size_t(row) * across * 16]);
            }
        });
        if (!zovWrite(blocks.data(), size_t(rows) * across * 16, stream))
            return ZOV_WRITE_ERROR;
        // Progress is counted in lines of pixels, not of blocks. With a height of 298 the second
        // batch has 11 rows, but only 42 lines instead of 44.
        if (int status = zovSaveProgress(ctx, std::min(4 * rows, ctx->height - 4 * top)))
            return status;
    }
    return ZOV_OK;
}

static int zovSaveDds(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->sourceType != ZOV_TRUE_COLOR)
        return ZOV_TYPE_NOT_WRITABLE;
    // Asked for before anything is written, so a missing library leaves no half-made file.
    const Squish *library = zovCodec<Squish>();
    if (!library)
        return ZOV_CODEC_FAILED;
    const int bytesPerPixel = ctx->bitsPerPixel == 32 ? 4 : 3;
    ZOV_SAVE_HEADER header = zovSaveHeader(8 * bytesPerPixel);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        zovWriteDdsHeader(stream, ctx->width, ctx->height);
        return zovWriteDdsBody(stream, ctx, bytesPerPixel, *library);
    });
}

static const ZOV_FORMAT rows[] = {
    { "dds", "Direct Draw Surface", "dds", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadDds, zovSaveDds,
        zovGetDdsTypes },
};
static const ZovFormatFamily family(rows);
