// The files of the program Paint Shop Pro: pictures and tools of one structure, of which the lowest
// layer is shown, and the thumbnails of its browser.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/inflate.h"
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/runlength.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

// Shows the first layer stored in a Paint Shop Pro file, or a JPEG thumbnail from a browser cache.
// For a picture, Reader walks the blocks, fills a Picture from attributes, palette and layer, and
// stops at the first channel; zovLoadPsp then checks the result, begins the image, and calls
// readChannel once per channel, passing the rows to putPlane. Reader keeps one position and the
// file's version between calls, so readUpToLayer must come first and channels must be read in
// order. The version decides which fields have a length and which a fixed size.
enum BlockKind { AttributesBlock = 0, PaletteBlock = 2, LayersBlock = 3, LayerBlock = 4, ChannelBlock = 5 };
enum Packing { Unpacked = 0, RunLengths = 1, Deflated = 2 };

// Width, depth and packing come from the attributes and the last five fields from the layer. With
// no attributes block the depth stays 0, which zovLoadPsp refuses.
struct Picture {
    uint32_t width = 0, height = 0;
    int dpi = 0, packing = 0, bitDepth = 0, colors = 0;
    // Kept as stored, with blue first; zovLoadEnd is told so.
    uint8_t palette[256][3] = {};
    int left = 0, top = 0, layerWidth = 0, layerHeight = 0;
    int channels = 0;

    // Pixels of less than a byte come in rows of the whole picture.
    int rowBytes(uint32_t pixels) const
    {
        // Ten pixels of 4 bits take 5 bytes, padded to 8. From 8 bits on, the result is for one
        // plane, at a byte per pixel and without padding.
        const uint32_t bytes = bitDepth == 1 ? (pixels + 7) / 8 : bitDepth < 8 ? (pixels + 1) / 2 : pixels;
        return int(bitDepth < 8 ? (bytes + 3) / 4 * 4 : bytes);
    }
};

class Reader {
public:
    Reader(const uint8_t *data, size_t size)
        : in(data, size)
    {
    }

    int readUpToLayer(ZOV_LOAD_CONTEXT *ctx, Picture *picture);
    // The plane is -1 for a channel that is not shown.
    int readChannel(ZOV_LOAD_CONTEXT *ctx, const Picture &picture, int planes, int *plane, std::vector<uint8_t> *rows);

private:
    // The block's contents end where `end` says.
    bool readBlock(int *kind, size_t *end);
    // Newer files tell how long a part is, so that it can grow.
    size_t partEnd()
    {
        // The length counts its own four bytes, so the start is noted before reading it: 46 read
        // at offset 100 gives 146. Version 3 has no such field; nothing is read, and the 0 must
        // not be used as a place to seek.
        const size_t start = in.offset();
        return version >= 4 ? start + in.le32() : 0;
    }
    void readAttributes(Picture *picture);
    void readPalette(Picture *picture);
    int readLayer(ZOV_LOAD_CONTEXT *ctx, Picture *picture);

    ByteReader in;
    // Set by readUpToLayer; the layout of blocks and parts depends on it.
    int version = 0;
};

} // namespace

bool Reader::readBlock(int *kind, size_t *end)
{
    // The length is given because the mark ends in a zero byte, which a plain literal would lose.
    if (!in.match(std::string_view("~BK\0", 4)))
        return false;
    *kind = in.le16();
    // Version 3 has four more bytes ahead of the length.
    if (version < 4)
        in.skip(4);
    const uint32_t length = in.le32();
    *end = in.offset() + length;
    return in.ok();
}

void Reader::readAttributes(Picture *picture)
{
    // Called just to step over the length; readUpToLayer seeks to the end of the block itself.
    partEnd();
    picture->width = in.le32();
    picture->height = in.le32();
    const uint64_t bits = in.le64();
    double resolution;
    // The resolution is a double, whose bits are copied over from the integer.
    std::memcpy(&resolution, &bits, sizeof resolution);
    const bool isPerInch = in.u8() == 1;
    // An infinite value or NaN becomes 0, and the range keeps the conversion to int defined.
    resolution = std::isfinite(resolution) ? std::clamp(resolution, 0.0, 1e6) : 0;
    // Other values count as per centimeter: 118.11 / 0.394 gives 299 after cutting off the
    // fraction.
    picture->dpi = int(isPerInch ? resolution : resolution / 0.394);
    picture->packing = in.le16();
    picture->bitDepth = in.le16();
}

void Reader::readPalette(Picture *picture)
{
    partEnd();
    // Colors past 256 are left unread, and the caller's seek to the block's end passes them.
    picture->colors = int(std::min(in.le32(), 256u));
    for (int i = 0; i < picture->colors; ++i) {
        in.read(picture->palette[i], 3);
        in.skip(1);
    }
}

int Reader::readLayer(ZOV_LOAD_CONTEXT *ctx, Picture *picture)
{
    constexpr uint8_t rasterLayer = 1;
    const size_t infoEnd = partEnd();
    // A length and that many bytes in newer files, a field of fixed size in version 3.
    in.skip(version >= 4 ? in.le16() : 256);
    const int type = in.u8();
    in.skip(16);
    const uint32_t left = in.le32(), top = in.le32(), right = in.le32(), bottom = in.le32();
    if (version >= 4) {
        in.seek(infoEnd);
        // From version 10 on, another block may stand before the bitmap part; its kind and
        // contents are skipped.
        if (version >= 10 && in.match(std::string_view("~BK\0", 4))) {
            in.skip(2);
            in.skip(in.le32());
        }
    } else {
        in.skip(5 + 32 + 3 + 2 + 40);
    }
    const size_t bitmapEnd = partEnd();
    // Version 3 does not look at the layer's type. Later, a layer that is not a raster has no
    // channels here and is refused below.
    const int bitmaps = version < 4 || type == rasterLayer ? in.le16() : 0;
    picture->channels = bitmaps ? in.le16() : 0;
    // Leaves the reader at the first channel block, where readChannel expects it.
    if (version >= 4)
        in.seek(bitmapEnd);
    if (!in.ok())
        return ZOV_READ_ERROR;
    if (!picture->channels)
        return zovLoadRefuse(ctx, "PSP : No bitmap layers (can't load vector files) !");
    // Below 8 bits the rows cover the whole picture, so the layer's rectangle is neither checked
    // nor used.
    const bool isWhole = picture->bitDepth < 8;
    // With right and bottom limited and left and top below them, the four values fit an int.
    if (!isWhole && (right <= left || bottom <= top || right > ZOV_MAX_SIDE || bottom > ZOV_MAX_SIDE))
        return ZOV_CORRUPT;
    picture->left = isWhole ? 0 : int(left);
    picture->top = isWhole ? 0 : int(top);
    picture->layerWidth = int(isWhole ? picture->width : right - left);
    picture->layerHeight = int(isWhole ? picture->height : bottom - top);
    return ZOV_OK;
}

int Reader::readUpToLayer(ZOV_LOAD_CONTEXT *ctx, Picture *picture)
{
    if (!in.match("Paint Shop Pro Image File\n"))
        return ZOV_NOT_THIS_FORMAT;
    in.skip(6);
    version = in.le16();
    if (version < 3 || in.le16() != 0)
        return zovLoadRefuse(ctx, "PSP : Bad Version !");
    for (;;) {
        int kind;
        size_t end;
        if (!readBlock(&kind, &end))
            return ZOV_READ_ERROR;
        // The layers block is entered, not skipped: its first inner block is the layer to show,
        // and reading stops there. Attributes must have come before, as readLayer needs the depth
        // and width.
        if (kind == LayersBlock) {
            if (!readBlock(&kind, &end))
                return ZOV_READ_ERROR;
            return kind == LayerBlock ? readLayer(ctx, picture) : zovLoadRefuse(ctx, "PSP : Bad Identifier !");
        }
        if (kind == AttributesBlock)
            readAttributes(picture);
        if (kind == PaletteBlock)
            readPalette(picture);
        // Blocks of other kinds are passed by too. The end never lies before the current place, so
        // the walk always moves on.
        if (!in.ok() || !in.seek(end))
            return ZOV_READ_ERROR;
    }
}

int Reader::readChannel(
    ZOV_LOAD_CONTEXT *ctx, const Picture &picture, int planes, int *plane, std::vector<uint8_t> *rows)
{
    enum { image = 0, transparency = 1, alpha = 4 };
    constexpr uint64_t mostBytesPerByte = 1100; // what deflate can reach
    int kind;
    size_t blockEnd;
    if (!readBlock(&kind, &blockEnd))
        return ZOV_READ_ERROR;
    if (kind != ChannelBlock)
        return zovLoadRefuse(ctx, "PSP : Bad Identifier !");
    const size_t infoEnd = partEnd();
    const uint32_t packedSize = in.le32();
    in.skip(4);
    const int type = in.le16(), channel = in.le16();
    if (version >= 5)
        in.seek(infoEnd);
    *plane = type == image ? std::clamp(channel - 1, 0, 2) : type == transparency || type == alpha ? planes - 1 : -1;
    // An opaque picture has no place for a mask, and a palette none beside it.
    if (*plane >= planes || (type != image && planes != 4 && planes != 2))
        *plane = -1;

    // In 64 bits, as the product of both sides can exceed 32.
    const uint64_t size = uint64_t(picture.rowBytes(picture.layerWidth)) * picture.layerHeight;
    // Unpacked data must hold the whole plane even if its stated size is smaller.
    ByteReader data = in.sub(picture.packing == Unpacked ? std::max<uint64_t>(packedSize, size) : packedSize);
    // Refuses a plane that the packed bytes could not fill before memory is taken for it: 100
    // bytes allow at most 175536.
    if (!data.ok() || !in.ok() || size > data.size() * mostBytesPerByte + 65536)
        return ZOV_READ_ERROR;
    int status = ZOV_OK;
    // Empty rows tell the caller that there is nothing to put; the reader still moves on to the
    // next channel.
    if (*plane < 0) {
        rows->clear();
    } else if (picture.packing == Deflated) {
        // Only a read error counts as failure. The resize fills what is missing with zeros, so
        // putPlane can rely on full rows.
        status = zovInflate(data.current(), data.size(), size, rows) == ZOV_READ_ERROR ? ZOV_READ_ERROR : ZOV_OK;
        rows->resize(size);
    } else {
        rows->assign(size, 0);
        if (picture.packing == RunLengths)
            zovUnpackRuns(&data, rows->data(), size, [](int code) {
                // Code 131 repeats a byte 3 times, while 128 and below copy that many bytes.
                return ZovRunCode{ code > 128 ? code - 128 : code, code > 128 };
            });
        else
            data.read(rows->data(), size);
    }
    if (version >= 4)
        in.seek(blockEnd);
    return status;
}

static int putPlane(ZOV_LOAD_CONTEXT *ctx, const Picture &picture, int plane, const std::vector<uint8_t> &rows)
{
    const int stored = picture.rowBytes(picture.layerWidth), width = picture.rowBytes(picture.width);
    // A layer may reach past the right edge: at left 80 in a width of 100, 20 of 40 bytes are
    // copied. If it lies wholly outside, this is 0 or less and the lines stay empty.
    const int copied = std::min(stored, width - picture.left);
    return zovFillLines(
        ctx,
        [&](int y, uint8_t *line) {
            // Lines and margins that the layer does not cover are zero, in a mask as well.
            std::fill_n(line, width, uint8_t(0));
            const int row = y - picture.top;
            if (row >= 0 && row < picture.layerHeight && copied > 0)
                std::copy_n(rows.data() + size_t(row) * stored, copied, line + picture.left);
            return ZOV_OK;
        },
        plane);
}

static int zovLoadPsp(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    ZovBuffer data;
    // Back to the start, since readUpToLayer matches the signature again.
    if (!zovHasBytesAt(stream, 0, "Paint Shop Pro Image File\n") || !zovSeek(stream, 0))
        return ZOV_NOT_THIS_FORMAT;
    if (int status = zovReadRest(stream, &data))
        return status;
    Reader reader(data.data(), data.size());
    Picture picture;
    if (int status = reader.readUpToLayer(ctx, &picture))
        return status;
    if (picture.packing > Deflated)
        return zovLoadRefuse(ctx, "PSP : Unknown Compression !");
    if (picture.bitDepth != 1 && picture.bitDepth != 4 && picture.bitDepth != 8 && picture.bitDepth != 24)
        return zovLoadRefuse(ctx, "PSP : Unsupported bit depth !");

    // A picture of 8 bits without a palette is not indexed and may have a mask as its second
    // plane.
    const bool isIndexed = picture.bitDepth <= 8 && picture.colors;
    // Three color channels and a mask make 4 planes, the mask last; readChannel relies on this
    // order.
    const int planes = isIndexed || picture.bitDepth < 8 ? 1 : std::min(picture.channels, 4);
    ZOV_IMAGE_HEADER header
        = zovImageHeader(int(picture.width), int(picture.height), std::min(picture.bitDepth, 8), "Paint Shop Pro");
    header.planes = int16_t(planes);
    header.flags = planes > 1 ? ZOV_LINE_SEPARATE_PLANES : 0;
    header.bytesPerPlane = picture.rowBytes(picture.width);
    header.xDpi = header.yDpi = picture.dpi;
    header.compression = picture.packing == Deflated ? ZOV_COMPRESSION_ZIP
        : picture.packing == RunLengths              ? ZOV_COMPRESSION_RLE
                                                     : ZOV_COMPRESSION_NONE;
    ctx->info.holds |= ZOV_HOLDS_LAYERS; // vectors and masks are layers as well
    if (!zovIsPlausible(header, stream->size))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    int status = ZOV_OK;
    // Hidden channels must be read too, since the next one is found by going through them.
    for (int i = 0; i < picture.channels && !status; ++i) {
        std::vector<uint8_t> rows;
        int plane = -1;
        status = reader.readChannel(ctx, picture, planes, &plane, &rows);
        // Rows are put even after a failed inflate, so that the part that came out is shown, and
        // the first error is kept.
        if (!rows.empty()) {
            const int put = putPlane(ctx, picture, plane, rows);
            status = status ? status : put;
        }
    }
    zovLoadEnd(ctx, ZOV_PALETTE_BGR, 8, isIndexed ? picture.palette : nullptr);
    return status;
}

static int zovLoadPspBrowserCache(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int entriesStart = 1024, withoutThumbnail = 36, withThumbnail = 48;
    if (!zovHasBytesAt(stream, 0, std::string_view("JASC BROWS FILE\0", 16)) || !zovSkip(stream, 3))
        return ZOV_NOT_THIS_FORMAT;
    // An entry takes at least 36 bytes, so the file's size limits how many there can be, whatever
    // the count says.
    ctx->imageCount = int(std::clamp<int64_t>(zovReadLongLE(stream), 1, stream->size / withoutThumbnail + 1));
    int64_t offset = entriesStart;
    for (int i = 0; i < ctx->imageCount && offset < stream->size && zovSeek(stream, offset); ++i) {
        // With an entry at 1024 and a length of 10, the fixed part starts at 1038, its test value
        // is at 1070, the thumbnail's size at 1082 and the JPEG at 1086.
        offset += 4 + int64_t(zovReadLongLE(stream));
        // A folder, or a picture that had not been seen yet, ends here; the
        // next one stands in for it.
        zovSeek(stream, offset + withoutThumbnail - 4);
        if (zovReadLongLE(stream) == 0) {
            offset += withoutThumbnail;
            continue;
        }
        zovSeek(stream, offset + withThumbnail - 4);
        const uint32_t size = zovReadLongLE(stream);
        offset += withThumbnail;
        // Not a test for equality, because the wanted entry may have been one without a thumbnail.
        if (i >= ctx->imageIndex)
            return zovReadPictureAt(stream, ctx, ZovPictureKind::Jpeg, offset, "PaintShopPro Browser Cache File");
        offset += size;
    }
    return zovLoadRefuse(ctx, "JBF : No thumbnail !");
}

// The rows for patterns, textures, tubes and the like share zovLoadPsp, whose signature test turns
// away files of other programs with the same ending.
static const ZOV_FORMAT rows[] = {
    { "psp", "PaintShopPro Image", "psp,pspimage", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadPsp },
    { "pspp", "PaintShopPro Pattern", "pat", 0, zovLoadPsp },
    { "pspt", "PaintShopPro Texture", "tex", 0, zovLoadPsp },
    { "tub", "PaintShopPro Picture Tube", "tub,psptube", 0, zovLoadPsp },
    { "pspf", "PaintShopPro Frame", "pfr,pspframe", 0, zovLoadPsp },
    { "pspb", "PaintShopPro Brush", "pspbrush", 0, zovLoadPsp },
    { "pspm", "PaintShopPro Mask", "pspmask", 0, zovLoadPsp },
    { "jbr", "PaintShopPro Brush", "jbr", 0, zovLoadPsp },
    { "jbf", "PaintShopPro Browser Cache File", "jbf", 0, zovLoadPspBrowserCache },
};
static const ZovFormatFamily family(rows);
