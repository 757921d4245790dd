// An image library's container, and maps that are put together from tiles.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/inflate.h"
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/runlength.h"

#include <algorithm>
#include <vector>

namespace {

// The parts of one picture's header that zovLoadOil works with. The numbers come from single bytes
// in the file, so format and packing may hold values outside the two enumerations, and the loader
// has to test them.
struct OilImage {
    enum Format { Indexed = 1, Reversed = 3, ReversedWithAlpha = 4 };
    enum Packing { Plain = 0, Runs = 1, Other = 2, Deflated = 3 };
    uint32_t width = 0, height = 0, packedSize = 0;
    int channels = 0, channelBytes = 0, format = 0, packing = 0;
    // Four bytes for each of 256 entries, 1024 bytes in all, which is also the most that
    // readOilHeader reads into it. The fourth byte is overwritten with 255 before the palette is
    // handed on.
    uint8_t palette[256][4] = {};
};

} // namespace

// Takes the 25 header bytes apart in file order: 4 + 4 + 4 skipped + 4 single bytes + 5 skipped +
// 4. On return the stream stands at the pixels, behind the palette if there is one, and zovLoadOil
// reads on from there.
static int readOilHeader(ZOV_STREAM *stream, OilImage *image)
{
    uint8_t bytes[25];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    image->width = in.le32();
    image->height = in.le32();
    in.skip(4);
    image->channels = in.u8();
    image->channelBytes = in.u8();
    image->format = in.u8();
    image->packing = in.u8();
    in.skip(5);
    image->packedSize = in.le32();
    if (image->format == OilImage::Indexed) {
        // The size has to be read before the position is taken, so that start is the palette's
        // first byte.
        const int64_t size = zovReadLongLE(stream), start = zovTell(stream);
        zovRead(image->palette, 1, size_t(std::min<int64_t>(size, sizeof image->palette)), stream);
        // Goes by the stored size and not by the bytes kept. With a size of 2000, 1024 bytes are
        // kept and the pixels are still looked for at start + 2000.
        zovSeek(stream, start + size);
    }
    return in.ok() ? ZOV_OK : ZOV_READ_ERROR;
}

static int zovLoadOil(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int entrySize = 263, nameSize = 255;
    constexpr uint64_t mostBytesPerByte = 1100;
    uint8_t start[22];
    ByteReader in(start, zovRead(start, 1, sizeof start, stream));
    if (!in.match(std::string_view("OIL\0", 4)) || in.le32() != 6897009 || in.le16() != 1)
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t count = in.le32(), directory = in.le32();
    if (!count)
        return ZOV_NOT_THIS_FORMAT;
    // Each directory entry takes 263 bytes, so the file's size limits the count: 2630 bytes allow
    // at most 2630 / 263 + 1 = 11 pictures, whatever the header says.
    ctx->imageCount = int(std::min<int64_t>(count, stream->size / entrySize + 1));
    // Goes past the name of the wanted entry to the picture's offset. An index beyond the last
    // entry takes the last one. For index 2 that is directory + 526 + 255.
    zovSeek(
        stream, int64_t(directory) + int64_t(std::min(ctx->imageIndex, ctx->imageCount - 1)) * entrySize + nameSize);
    OilImage image;
    zovSeek(stream, zovReadLongLE(stream));
    if (int status = readOilHeader(stream, &image))
        return status;
    // Later steps rely on this: the depth of 8 * channels stays between 8 and 32, and the run
    // decoder gets units of one to four bytes.
    if (image.channelBytes != 1 || image.channels < 1 || image.channels > 4)
        return zovLoadRefuse(ctx, "OIL : Unsupported Bytes Per Pixel !");
    // Leaves three packings, so the branch for packed data below has to tell apart just Runs and
    // Deflated.
    if (image.packing == OilImage::Other || image.packing > OilImage::Deflated)
        return zovLoadRefuse(ctx, "OIL : Unsupported compression !");

    ZOV_IMAGE_HEADER header
        = zovImageHeader(int(image.width), int(image.height), 8 * image.channels, "Open Image Library Format");
    header.origin = ZOV_ORIGIN_BOTTOM;
    header.flags = image.format == OilImage::Reversed ? ZOV_LINE_REVERSED
        : image.format == OilImage::ReversedWithAlpha ? ZOV_LINE_BGRA
                                                      : 0;
    // Once this has succeeded, errors are kept in status and not returned at once, so that
    // zovLoadEnd is reached in each case.
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    int status = ZOV_OK;
    if (image.packing == OilImage::Plain) {
        status = zovReadRawLines(stream, ctx, &header);
    } else {
        ZovBuffer packed;
        const uint64_t size = uint64_t(header.bytesPerPlane) * uint64_t(header.height);
        const uint64_t left = uint64_t(std::max<int64_t>(zovBytesLeft(stream), 0));
        // Packed runs are read up to the file's end. For deflated data the header's size is used,
        // but cut to what is left: 5000 promised with 1200 remaining reads 1200.
        status = zovReadBlock(
            stream, image.packing == OilImage::Deflated ? std::min<uint64_t>(image.packedSize, left) : left, &packed);
        // Stops a small file from asking for a huge buffer, before pixels is resized. Deflate
        // reaches about 1032 to 1, so 1100 lets valid data pass; 100 packed bytes may claim up to
        // 110000.
        if (!status && size > packed.size() * mostBytesPerByte)
            status = ZOV_CORRUPT;
        std::vector<uint8_t> pixels;
        // Just ZOV_READ_ERROR counts as a failure here; other results are taken as success, and
        // the resize below fills up what is missing.
        if (!status && image.packing == OilImage::Deflated)
            status
                = zovInflate(packed.data(), packed.size(), size, &pixels) == ZOV_READ_ERROR ? ZOV_READ_ERROR : ZOV_OK;
        // Rows that were not unpacked become zero. After an error, pixels that did come out are
        // still shown, but without any the buffer stays empty and nothing is put.
        if (!pixels.empty() || !status)
            pixels.resize(size);
        if (!status && image.packing == OilImage::Runs) {
            ByteReader codes(packed.data(), packed.size());
            zovUnpackRuns(&codes, pixels.data(), pixels.size(), zovPacketCode, size_t(image.channels));
        }
        if (!pixels.empty()) {
            const int put = zovLoadPutBlock(
                ctx, pixels.data(), size_t(header.bytesPerPlane), 0, 0, header.height, 0, header.width);
            // The earlier error wins over the result of putting the rows.
            status = status ? status : put;
        }
    }
    for (auto &entry : image.palette)
        entry[3] = 255;
    zovLoadEnd(ctx, ZOV_PALETTE_BGRA, 8, image.format == OilImage::Indexed ? image.palette : nullptr);
    return status;
}

namespace {

// The table of tiles, row by row. The four edges count tiles, not pixels, and include the
// outermost tiles. They start crossed over, with left above right, so a map without tiles can be
// recognised.
struct MapTiles {
    uint32_t tileWidth = 0, tileHeight = 0, across = 0, down = 0;
    std::vector<uint32_t> offsets; // 0 where there is no tile
    uint32_t left = UINT32_MAX, top = UINT32_MAX, right = 0, bottom = 0;
};

} // namespace

// There is no mark to compare, so the format is recognised by the ranges of the first four numbers
// and by at least one tile having a size.
static bool readTileTable(ZOV_STREAM *stream, MapTiles *map)
{
    for (uint32_t *side : { &map->tileWidth, &map->tileHeight })
        *side = zovReadLongLE(stream);
    for (uint32_t *count : { &map->across, &map->down })
        *count = zovReadLongLE(stream);
    // Keeps the table to at most 64 * 64 = 4096 entries and the divisor across above zero.
    if (map->tileWidth < 32 || map->tileWidth > 512 || map->tileHeight < 32 || map->tileHeight > 512 || map->across < 2
        || map->across > 64 || map->down < 2 || map->down > 64)
        return false;
    for (uint32_t i = 0; i < map->across * map->down; ++i) {
        const uint32_t offset = zovReadLongLE(stream), size = zovReadLongLE(stream);
        map->offsets.push_back(size ? offset : 0);
        if (!size)
            continue;
        // Entry i lies in column i % across and row i / across: with 5 across, entry 7 is column 2
        // of row 1.
        map->left = std::min(map->left, i % map->across);
        map->right = std::max(map->right, i % map->across);
        map->top = std::min(map->top, i / map->across);
        map->bottom = std::max(map->bottom, i / map->across);
    }
    return map->left <= map->right;
}

static void keepPalette(const ZOV_BITMAP &tile, uint8_t (*palette)[3])
{
    for (int i = 0; i < 256; ++i) {
        // Spreads the used greys over 0 to 255 when there is no colour map. With 16 colours, 1
        // becomes 17 and 15 becomes 255; higher indexes are held at 255. The inner maximum avoids
        // a division by zero for a single colour.
        const uint8_t grey = uint8_t(std::min(i * 255 / std::max(tile.colorsUsed - 1, 1), 255));
        palette[i][0] = tile.colorMap ? tile.colorMap->red[i] : grey;
        palette[i][1] = tile.colorMap ? tile.colorMap->green[i] : grey;
        palette[i][2] = tile.colorMap ? tile.colorMap->blue[i] : grey;
    }
}

// The picture covers just the rectangle around the tiles that exist. Tiles in columns 3 to 5 that
// are 256 wide give a width of 768.
static int zovLoadCartesMichelin(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr uint8_t emptyColor = 175;
    MapTiles map;
    if (!readTileTable(stream, &map))
        return ZOV_NOT_THIS_FORMAT;
    const int tileWidth = int(map.tileWidth), tileHeight = int(map.tileHeight);
    ZOV_IMAGE_HEADER header = zovImageHeader(
        int(map.right - map.left + 1) * tileWidth, int(map.bottom - map.top + 1) * tileHeight, 8, "Cartes Michelin");
    if (!zovIsPlausible(header, stream->size))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    uint8_t palette[256][3] = {};
    bool hasPalette = false, isDamaged = false;
    std::vector<uint8_t> pixels(size_t(tileWidth) * tileHeight);
    int status = ZOV_OK;
    for (uint32_t row = map.top; row <= map.bottom && !status; ++row) {
        for (uint32_t column = map.left; column <= map.right && !status; ++column) {
            const uint32_t offset = map.offsets[row * map.across + column];
            const auto readTile = [offset](ZOV_STREAM *from, ZOV_LOAD_CONTEXT *inner) {
                return zovReadPictureAt(from, inner, ZovPictureKind::Gif, offset, nullptr);
            };
            ZovScopedBitmap tile;
            ZOV_FILEINFO info;
            // The buffer is shared by all tiles, so without this a missing tile would repeat the
            // one before it.
            std::fill(pixels.begin(), pixels.end(), emptyColor);
            // The first load asks for the dimensions alone. The second, which decodes the tile,
            // runs just when they match, because the row copy below takes exactly tileWidth bytes
            // from each of tileHeight rows.
            const bool isWhole = offset && zovLoadWithReader(stream, readTile, nullptr, nullptr, &info) == ZOV_OK
                && info.width == tileWidth && info.height == tileHeight
                && zovLoadWithReader(stream, readTile, &tile, nullptr) == ZOV_OK
                && (tile.type == ZOV_COLORS || tile.type == ZOV_GREY);
            // An offset of 0 is a gap in the map and not damage.
            isDamaged = isDamaged || (offset && !isWhole);
            if (isWhole) {
                for (int y = 0; y < tileHeight; ++y)
                    std::copy_n(zovRow(&tile, y), tileWidth, pixels.data() + size_t(y) * tileWidth);
                // The picture has one palette, so the first whole tile supplies it and the indexes
                // of later tiles are shown with the same colours.
                if (!hasPalette)
                    keepPalette(tile, palette);
                hasPalette = true;
            }
            status = zovLoadPutBlock(ctx, pixels.data(), size_t(tileWidth), 0, int(row - map.top) * tileHeight,
                tileHeight, int(column - map.left) * tileWidth, tileWidth);
        }
    }
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, hasPalette ? palette : nullptr);
    // A damaged tile does not stop the loop; it is reported at the end, unless putting the rows
    // already failed.
    return !status && isDamaged ? int(ZOV_READ_ERROR) : status;
}

static const ZOV_FORMAT rows[] = {
    { "oil", "Open Image Library Format", "oil", ZOV_FORMAT_PROBED, zovLoadOil },
    { "mbig", "Cartes Michelin", "big", 0, zovLoadCartesMichelin },
};
static const ZovFormatFamily family(rows);
