// A photo viewer for handheld computers: a database whose records are square tiles, their index, the
// palette, and a thumbnail of its own.
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <array>
#include <ctime>
#include <string>
#include <vector>

namespace {

// An entry is a type of four bytes, an id of two and an offset of four. The id 1000 belongs to the
// thumbnail's records and sets them apart from the picture's.
constexpr int databaseHeaderSize = 78, entrySize = 10, thumbnailId = 1000;

struct PgpResource {
    uint32_t type;
    int id;
    // Counted from the start of the file.
    uint32_t offset;
};

// The parameter's size admits only literals of four characters. The first goes to the highest
// byte, to match values read with be32: "iTIL" is 0x6954494C.
constexpr uint32_t typeOf(const char (&name)[5])
{
    return uint32_t(name[0]) << 24 | uint32_t(name[1]) << 16 | uint32_t(name[2]) << 8 | uint32_t(name[3]);
}

constexpr uint32_t infoType = typeOf("iINF"), indexType = typeOf("iFRI"), tileType = typeOf("iTIL"),
                   paletteType = typeOf("iPLT");

struct PgpPicture {
    int width, height, bits, tileSide;
    bool isPacked;
    // These ids lead from the picture's info to its index, which names the first tile, and to its
    // palette.
    int indexId, paletteId;

    int tileLineBytes() const { return (tileSide * bits + 7) / 8; }
    // A started tile counts as a whole one: 100 pixels with tiles of 32 take 131 / 32 = 4. The
    // side must not be 0, which zovReadPgpInfo makes sure of.
    int tilesAcross() const { return (width + tileSide - 1) / tileSide; }
};

} // namespace

// Moves a copy, so the reader of the whole file can be used again for the next record.
static ByteReader dataOf(const ByteReader &file, const PgpResource &resource)
{
    ByteReader in = file;
    in.seek(resource.offset);
    return in;
}

// The result points into the vector and holds only while that is not changed.
static const PgpResource *findResource(const std::vector<PgpResource> &resources, uint32_t type, int id)
{
    const auto found = std::find_if(resources.begin(), resources.end(),
        [=](const PgpResource &resource) { return resource.type == type && resource.id == id; });
    return found == resources.end() ? nullptr : &*found;
}

// Nine words in the order in which zovSavePictureGearPocket writes them. Only the value 1 means
// packed tiles.
static bool zovReadPgpInfo(ByteReader in, PgpPicture *picture)
{
    picture->width = in.be16();
    picture->height = in.be16();
    in.skip(2);
    picture->bits = in.be16();
    in.skip(2);
    picture->tileSide = in.be16();
    picture->isPacked = in.be16() == 1;
    picture->indexId = in.be16();
    picture->paletteId = in.be16();
    const int bits = picture->bits;
    // The tile side is a divisor and the step of the loop over the rows of tiles, so 0 must not
    // get through.
    return in.ok() && picture->width && picture->height && picture->tileSide
        && (bits == 1 || bits == 2 || bits == 4 || bits == 8 || bits == 16);
}

// A value that comes twice is followed by how often it comes again.
static std::vector<uint8_t> unpackTile(ByteReader in, size_t unit, size_t wanted)
{
    // For example, 05 05 03 07 gives five times 05 and then 07: two values as written, three more
    // from the count.
    std::vector<uint8_t> out;
    const uint8_t *previous = nullptr;
    while (out.size() < wanted && !in.atEnd()) {
        const uint8_t *value = in.take(unit);
        if (!value)
            break;
        out.insert(out.end(), value, value + unit);
        if (previous && std::equal(value, value + unit, previous)) {
            // The count is in values, not bytes, so at 16 bits each repeat adds two bytes. A long
            // run may go past what is wanted.
            for (int left = in.u8(); left > 0; --left)
                out.insert(out.end(), value, value + unit);
            // The value after a count starts afresh; otherwise it would form a pair with the run
            // just ended and the next byte would be taken for a count.
            previous = nullptr;
        } else {
            previous = value;
        }
    }
    return out;
}

// The tiles must follow each other in the list, row by row from the left, because their ids are
// not looked at after the first. tileCount is the number of entries from there to the list's end.
static int loadTiles(
    ZOV_LOAD_CONTEXT *ctx, const ByteReader &file, const PgpPicture &picture, const PgpResource *tile, size_t tileCount)
{
    const size_t lineBytes = size_t(picture.tileLineBytes());
    std::vector<uint8_t> lines(lineBytes * size_t(picture.tileSide));
    for (int y = 0; y < picture.height; y += picture.tileSide) {
        // The lowest tiles need only the lines that are left: with a height of 100 and tiles of
        // 32, the last row supplies 4.
        const size_t count = size_t(std::min(picture.tileSide, picture.height - y));
        for (int i = 0; i < picture.tilesAcross(); ++i, ++tile) {
            // The count is tested before the entry is looked at, so the pointer is not read past
            // the end of the list.
            if (tileCount-- == 0 || tile->type != tileType)
                return ZOV_READ_ERROR;
            ByteReader in = dataOf(file, *tile);
            // The stored length only limits packed data; for plain tiles the sides tell how much
            // to read.
            const size_t length = in.be16(), wanted = count * lineBytes;
            if (picture.isPacked) {
                const std::vector<uint8_t> unpacked
                    = unpackTile(in.sub(std::min(length, in.left())), picture.bits == 16 ? 2 : 1, wanted);
                if (unpacked.size() < wanted)
                    return ZOV_READ_ERROR;
                std::copy_n(unpacked.begin(), wanted, lines.begin());
            } else if (!in.read(lines.data(), wanted)) {
                return ZOV_READ_ERROR;
            }
            // Pixels of 16 bits are stored with the highest byte first and are turned before they
            // go to the image.
            for (size_t at = 0; picture.bits == 16 && at + 1 < wanted; at += 2)
                std::swap(lines[at], lines[at + 1]);
            // The last column may be narrower than its tile: at a width of 100 it starts at 96 and
            // puts 4 pixels, while its lines keep the full tile's bytes.
            if (int status = zovLoadPutBlock(ctx, lines.data(), lineBytes, 0, y, int(count), i * picture.tileSide,
                    std::min(picture.tileSide, picture.width - i * picture.tileSide)))
                return status;
        }
    }
    return ZOV_OK;
}

static int zovLoadPictureGearPocket(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[databaseHeaderSize];
    ByteReader in = zovReadHead(stream, head);
    in.seek(60);
    if (!in.match("IMVS"))
        return ZOV_NOT_THIS_FORMAT;
    in.seek(76);
    const size_t count = in.be16();
    // The whole file is kept in memory, since the records are reached through offsets in any
    // order.
    ZovBuffer bytes;
    zovSeek(stream, 0);
    if (int status = zovReadRest(stream, &bytes))
        return status;
    const ByteReader file(bytes.data(), bytes.size());
    ByteReader list = file;
    list.seek(databaseHeaderSize);
    std::vector<PgpResource> resources;
    // The header may promise more entries than the file has, so the bytes left end the list as
    // well.
    while (resources.size() < count && list.left() >= entrySize) {
        PgpResource resource;
        resource.type = list.be32();
        resource.id = list.be16();
        resource.offset = list.be32();
        resources.push_back(resource);
    }

    // The thumbnail has an info record of the same type, so it is passed over by its id.
    const auto info = std::find_if(resources.begin(), resources.end(),
        [](const PgpResource &resource) { return resource.type == infoType && resource.id != thumbnailId; });
    PgpPicture picture;
    if (info == resources.end() || !zovReadPgpInfo(dataOf(file, *info), &picture))
        return ZOV_NOT_THIS_FORMAT;
    const PgpResource *index = findResource(resources, indexType, picture.indexId);
    // Without an index an empty reader takes its place, so that the test for tiles below fails.
    ByteReader indexData = index ? dataOf(file, *index) : ByteReader();
    const bool hasTiles = indexData.be16();
    indexData.skip(4);
    const PgpResource *tile = hasTiles ? findResource(resources, tileType, indexData.be16()) : nullptr;
    // Everything that can show the file to be of another kind comes before zovLoadBegin.
    if (!tile)
        return ZOV_NOT_THIS_FORMAT;

    ZOV_IMAGE_HEADER header = zovImageHeader(picture.width, picture.height, picture.bits, "Picture Gear Pocket");
    header.flags = picture.bits == 16 ? ZOV_LINE_565 : 0;
    header.compression = picture.isPacked ? ZOV_COMPRESSION_RLE : ZOV_COMPRESSION_NONE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // Not returned at once: the palette must still be set, so that the tiles loaded before an
    // error show in their colours.
    const int status = loadTiles(ctx, file, picture, tile, size_t(resources.data() + resources.size() - tile));
    const PgpResource *colors = findResource(resources, paletteType, picture.paletteId);
    std::array<uint8_t, 768> palette = {};
    if (colors && picture.bits < 16) {
        ByteReader entries = dataOf(file, *colors);
        // No more than 256 entries fit in the palette's 768 bytes. Colours that the record does
        // not list stay black.
        const int known = std::min<int>(entries.be16(), 256);
        for (int i = 0; i < known; ++i) {
            // An entry has four bytes, the first of which is not used.
            entries.skip(1);
            entries.read(&palette[size_t(3 * i)], 3);
        }
    }
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, colors && picture.bits < 16 ? palette.data() : nullptr);
    return status;
}

static void zovGetPgpTypes(ZOV_SAVE_TYPE *types)
{
    types[0].type = ZOV_COLORS;
    types[0].colors = 216;
    types[1].type = ZOV_GREY;
    types[1].colors = 216;
    types[2].type = ZOV_BINARY;
}

namespace {

// The thumbnail is one tile of its own size, while the picture is always cut into tiles of 32.
constexpr int tileSide = 32, thumbnailSide = 44;

// Everything about a new file that depends on the picture's size and depth
struct PgpLayout {
    explicit PgpLayout(const ZOV_SAVE_CONTEXT &ctx)
        : bits(ctx.sourceType == ZOV_BINARY ? 1 : depthFor(ctx.colorsUsed))
        , hasPalette(ctx.sourceType == ZOV_COLORS)
        , across((ctx.width + tileSide - 1) / tileSide)
        , tiles(int64_t(across) * ((ctx.height + tileSide - 1) / tileSide))
    {
    }

    // The smallest depth that holds the colours: 4 need 2 bits, 5 need 4 and 17 need 8.
    static int depthFor(int colors) { return colors <= 2 ? 1 : colors <= 4 ? 2 : colors <= 16 ? 4 : 8; }
    // The five are info, index and tile of the thumbnail and info and index of the picture.
    int64_t resources() const { return tiles + 5 + hasPalette; }
    int lineBytes() const { return tileSide * bits / 8; }

    // Members are set in the order they are declared here, and tiles is worked out from across, so
    // across has to stay before it.
    const int bits;
    const bool hasPalette;
    const int across;
    // A picture of 100 by 70 has 4 tiles across and 3 down, so 12.
    const int64_t tiles;
};

} // namespace

static std::string databaseName(const ZOV_SOURCE *source)
{
    std::string name(zovFileNameOf(*source));
    // Keeps the part before the first dot and at most 31 characters, so that the 32-byte field
    // always ends in a zero.
    name = name.substr(0, std::min<size_t>(name.find('.'), 31));
    return name.empty() ? "none" : name;
}

static void writeWords(ZOV_STREAM *stream, std::initializer_list<int> words)
{
    for (const int word : words)
        zovWriteWordBE(uint16_t(word), stream);
}

// Writes the header and the list of entries but none of the data. The offsets are calculated in
// advance, so the caller must write the records in this same order and with exactly these sizes.
static void zovWritePgpDatabaseHeader(ZOV_STREAM *stream, std::string name, const PgpLayout &layout)
{
    constexpr int64_t secondsBefore1970 = 2082844800;
    name.resize(32, '\0');
    zovWrite(name.data(), name.size(), stream);
    writeWords(stream, { 1, 1 });
    zovWriteLongBE(uint32_t(std::time(nullptr) + secondsBefore1970), stream);
    zovWriteZeros(20, stream);
    zovWriteString(stream, "IMVSIMVS");
    zovWriteZeros(8, stream);
    writeWords(stream, { int(layout.resources()) });

    // The first record follows the list directly, and each entry moves the offset on by its own
    // size.
    uint32_t offset = uint32_t(databaseHeaderSize + layout.resources() * entrySize);
    const auto add = [&](uint32_t type, int id, int size) {
        zovWriteLongBE(type, stream);
        zovWriteWordBE(uint16_t(id), stream);
        zovWriteLongBE(offset, stream);
        offset += uint32_t(size);
    };
    constexpr int infoSize = 18, indexSize = 8, pictureId = 1100;
    add(infoType, thumbnailId, infoSize);
    add(indexType, thumbnailId, indexSize);
    add(tileType, thumbnailId, 2 + thumbnailSide * thumbnailSide);
    add(infoType, pictureId, infoSize);
    add(indexType, pictureId, indexSize);
    // A word for the number of colours and four bytes for each: 1026 bytes at 8 bits.
    if (layout.hasPalette)
        add(paletteType, pictureId, 2 + (4 << layout.bits));
    // Every tile is entered with its full size, also those at the lower edge; writeTiles fills
    // these up with zeros to match.
    for (int i = 1; i <= layout.tiles; ++i)
        add(tileType, thumbnailId + i, 2 + tileSide * layout.lineBytes());
}

static int writeTiles(ZOV_STREAM *stream, ZOV_SAVE_CONTEXT *ctx, const ZOV_SAVE_HEADER &header, const PgpLayout &layout,
    std::vector<uint8_t> *thumbnail)
{
    const size_t tileLine = size_t(layout.lineBytes());
    for (int y = 0; y < ctx->height; y += tileSide) {
        const int count = std::min(tileSide, ctx->height - y);
        // Fetches a whole row of tiles at once, which needs the header's linesPerGet to be
        // tileSide.
        if (int status = zovSaveGetLines(ctx, y, count))
            return status;
        const auto line = [&](int i) { return header.lineBuffer + size_t(i) * header.bytesPerPlane; };
        // The thumbnail has 8 bits per pixel, so only pictures of that depth are copied into it;
        // for others it stays all zeros.
        for (int i = 0; i < count && layout.bits == 8; ++i) {
            // The picture's first and last lines go to the thumbnail's first and last rows; of
            // several lines that share a row, the last one stays. A picture of one line would
            // divide by 0 and uses row 0.
            const int row = ctx->height > 1 ? int(int64_t(y + i) * (thumbnailSide - 1) / (ctx->height - 1)) : 0;
            for (int k = 0; k < thumbnailSide; ++k)
                (*thumbnail)[size_t(row * thumbnailSide + k)]
                    = line(i)[int64_t(k) * (ctx->width - 1) / (thumbnailSide - 1)];
        }
        for (int tile = 0; tile < layout.across; ++tile) {
            const int pixels = std::min(tileSide, ctx->width - tile * tileSide);
            // Only the picture's own bytes are taken from the line. At a width of 100 and 8 bits,
            // the last tile copies 4 bytes and adds 28 zeros.
            const size_t used = size_t(pixels * layout.bits + 7) / 8;
            // The length counts the lines that belong to the picture, not the empty ones added
            // below them.
            zovWriteWordBE(uint16_t(tileLine * size_t(count)), stream);
            for (int i = 0; i < count; ++i) {
                zovWrite(line(i) + size_t(tile) * tileLine, used, stream);
                zovWriteZeros(int64_t(tileLine - used), stream);
            }
            zovWriteZeros(int64_t(tileLine) * (tileSide - count), stream);
        }
    }
    return ZOV_OK;
}

static int zovSavePictureGearPocket(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    const PgpLayout layout(*ctx);
    // The tiles are numbered upwards from 1001, so the highest id has to fit in 16 bits along with
    // the sides.
    if (ctx->sourceType == ZOV_TRUE_COLOR || ctx->colorsUsed > 216 || !zovSidesFitIn16Bits(ctx)
        || layout.resources() + thumbnailId > 0xFFFF)
        return ZOV_TYPE_NOT_WRITABLE;
    ZOV_SAVE_HEADER header = layout.hasPalette ? zovIndexedSaveHeader(layout.bits) : zovSaveHeader(layout.bits);
    header.linesPerGet = tileSide;
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        // From here on the records must come in the order of the list just written: thumbnail
        // info, index and tile, then picture info, index, palette and tiles.
        zovWritePgpDatabaseHeader(stream, databaseName(source), layout);
        writeWords(stream, { thumbnailSide, thumbnailSide, 0, 8, 0, thumbnailSide, 255, 1000, 0 });
        // The last word is the id of the first tile, here the thumbnail's only one.
        writeWords(stream, { 1, 0, 0, 1000 });
        std::vector<uint8_t> thumbnail(thumbnailSide * thumbnailSide);
        writeWords(stream, { int(thumbnail.size()) });
        const int64_t thumbnailAt = zovTell(stream);
        // Holds the place, because the thumbnail is complete only after all lines of the picture
        // have been fetched.
        zovWriteZeros(int64_t(thumbnail.size()), stream);
        // The palette's id is given even for a picture without one; a loader then finds no such
        // record.
        writeWords(stream, { ctx->width, ctx->height, 0, layout.bits, 0, tileSide, 255, 1100, 1100 });
        writeWords(stream, { 1, 0, 0, 1001 });
        if (layout.hasPalette) {
            writeWords(stream, { 1 << layout.bits });
            for (int i = 0; i < 1 << layout.bits; ++i) {
                zovWriteByte(0, stream);
                zovWrite(header.palette + 3 * i, 3, stream);
            }
        }
        const int status = writeTiles(stream, ctx, header, layout, &thumbnail);
        // Goes back to the space left above. If the tiles failed, their status is returned and the
        // thumbnail is not written.
        zovSeek(stream, thumbnailAt);
        return status || zovWrite(thumbnail.data(), thumbnail.size(), stream) ? status : int(ZOV_WRITE_ERROR);
    });
}

static const ZOV_FORMAT rows[] = {
    { "prc", "Picture Gear Pocket", "prc", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadPictureGearPocket,
        zovSavePictureGearPocket, zovGetPgpTypes },
};
static const ZovFormatFamily family(rows);
