// Tiled pictures of the animation systems Explore and Maya, and Pegs files, which are built alike.
// Chunks of four-byte units; lines count from the bottom.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/runlength.h"

#include <algorithm>
#include <string>
#include <vector>

namespace {

// Both corners belong to the tile, so left 128 and right 199 make 72 columns. `offset` and `size`
// describe the pixel data alone, behind the eight bytes of the bounds. In Pegs files of one bit a
// pixel, `left` and `right` count bytes.
struct Tile {
    int left, bottom, right, top;
    int64_t offset;
    uint32_t size;
    int width() const { return right - left + 1; }
    int height() const { return top - bottom + 1; }
};

struct Chunk {
    std::string name;
    uint32_t size = 0;
    int64_t data = 0;
    // A chunk is padded to a multiple of four, and its size leaves the padding out: 13 bytes of
    // data end 16 bytes on. The sum is taken in 64 bits so that a size near the top of 32 bits
    // does not wrap.
    int64_t end() const { return data + (int64_t(size) + 3) / 4 * 4; }
};

} // namespace

// Leaves the stream at the chunk's data. For a form the data starts with a four-byte type, and a
// caller that takes it with readName then reads on among the inner chunks. The size is not held
// against the file here; the callers compare end() with the stream's size.
static bool readChunk(ZOV_STREAM *stream, Chunk *chunk)
{
    char name[4];
    if (zovReadExactly(stream, name, sizeof name))
        return false;
    chunk->name.assign(name, 4);
    chunk->size = zovReadLongBE(stream);
    chunk->data = zovTell(stream);
    return zovBytesLeft(stream) >= 0;
}

static std::string readName(ZOV_STREAM *stream)
{
    // Zeroed first, so a name cut off by the end of the file matches none of the types it is
    // compared with.
    char name[4] = {};
    zovRead(name, 1, sizeof name, stream);
    return std::string(name, 4);
}

// Enters every form and stops at the tile list.
static int collectTiles(ZOV_STREAM *stream, uint32_t count, int width, int height, std::vector<Tile> *tiles)
{
    Chunk chunk;
    // The stream must already stand inside the tile form. Finding fewer tiles than `count` is no
    // error here: the loaders show what there is and then compare the numbers themselves.
    while (tiles->size() < count && readChunk(stream, &chunk)) {
        if (chunk.name == "RGBA") {
            Tile tile;
            tile.left = zovReadWordBE(stream);
            tile.bottom = zovReadWordBE(stream);
            tile.right = zovReadWordBE(stream);
            tile.top = zovReadWordBE(stream);
            tile.offset = chunk.data + 8;
            // A chunk too short for its bounds counts as empty. Plain subtraction would wrap to
            // nearly 4 GB.
            tile.size = chunk.size < 8 ? 0 : chunk.size - 8;
            // The bounds are inclusive, so a right edge equal to the width is already outside.
            // Past this test width() and height() are at least 1.
            if (tile.right >= width || tile.top >= height || tile.left > tile.right || tile.bottom > tile.top)
                return ZOV_BAD_DATA;
            tiles->push_back(tile);
        }
        // The last tile may end exactly where the file does, so this ends the search and keeps the
        // tiles found so far.
        if (chunk.end() >= stream->size || !zovSeek(stream, chunk.end()))
            break;
    }
    return ZOV_OK;
}

static void zovIffDecodeRuns(ByteReader &in, uint8_t *destination, size_t length)
{
    // The number of bytes filled is not passed on. A plane whose codes end early keeps the zeros
    // that readTile gave it.
    zovUnpackRuns(&in, destination, length, zovPacketCode);
}

static void zovIffDecodeChannels(ByteReader &in, uint8_t *destination, size_t planeLength, int channels)
{
    // One reader serves all planes, so each plane starts at the code where the one before it
    // stopped. The planes have to be decoded in order.
    for (int channel = 0; channel < channels; ++channel)
        zovIffDecodeRuns(in, destination + size_t(channel) * planeLength, planeLength);
}

// The pixels of one tile, 8 bits a sample. Where the samples have 16, their high bytes are all that is kept.
static int readTile(ZOV_STREAM *stream, const Tile &tile, int channels, int sampleBytes, std::vector<uint8_t> *pixels)
{
    constexpr size_t longestRun = 128;
    const size_t count = size_t(tile.width()) * tile.height(), plane = count;
    ZovBuffer data;
    pixels->assign(count * channels, 0);
    if (!zovSeek(stream, tile.offset) || zovReadBlock(stream, tile.size, &data))
        return ZOV_READ_ERROR;
    // No field tells whether a tile is packed; a size equal to that of the raw samples does. For
    // 128 x 128 pixels of three 8-bit channels that is 49152 bytes. Raw samples lie pixel by pixel
    // with the high byte first, so stepping by `sampleBytes` picks the high bytes.
    if (tile.size == count * channels * sampleBytes) {
        for (size_t i = 0; i < pixels->size(); ++i)
            (*pixels)[i] = data.data()[i * sampleBytes];
        return ZOV_OK;
    }
    // A code yields at most 128 bytes, so a tile that claims more than its data could give is
    // turned down before the planes are allocated. 65536 samples need at least 511 bytes of data
    // here.
    if (count * channels > (data.size() + 1) * longestRun)
        return ZOV_CORRUPT;
    // A plane for each byte: all high bytes first, then the low ones
    ByteReader in(data.data(), data.size());
    std::vector<uint8_t> planes(plane * channels);
    zovIffDecodeChannels(in, planes.data(), plane, channels);
    // Turns planes into pixels. With three channels, channel 2 of pixel 5 moves from planes[2 *
    // plane + 5] to place 17.
    for (size_t i = 0; i < count; ++i) {
        for (int channel = 0; channel < channels; ++channel)
            (*pixels)[i * channels + channel] = planes[size_t(channel) * plane + i];
    }
    return ZOV_OK;
}

static int putTiles(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const std::vector<Tile> &tiles, int channels,
    int sampleBytes = 1, int pixelsPerByte = 1)
{
    std::vector<uint8_t> pixels;
    int fault = ZOV_OK;
    // A tile that cannot be read is left out and its status kept, while the others are still put.
    // A failure to put one ends the loop at once.
    for (const Tile &tile : tiles) {
        if (int status = readTile(stream, tile, channels, sampleBytes, &pixels)) {
            fault = status;
        } else if (int put = zovLoadPutBlock(ctx, pixels.data(), size_t(tile.width()) * channels, 0, tile.bottom,
                       tile.height(), tile.left * pixelsPerByte, tile.width() * pixelsPerByte)) {
            return put;
        }
    }
    return fault;
}

static int zovLoadMayaIff(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    Chunk chunk;
    if (!readChunk(stream, &chunk) || chunk.name != "FOR4" || readName(stream) != "CIMG")
        return ZOV_NOT_THIS_FORMAT;
    // The loop ends at the header or when no chunk can be read. The name is tested again further
    // down to tell the two apart.
    while (readChunk(stream, &chunk) && chunk.name != "TBHD") {
        if (chunk.end() >= stream->size || !zovSeek(stream, chunk.end()))
            return ZOV_READ_ERROR;
    }
    uint8_t bytes[24];
    // The reader covers just the bytes that arrived, so a single ok() after the last field finds a
    // header that was cut short.
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    const uint32_t width = in.be32(), height = in.be32();
    in.skip(4);
    const uint32_t flags = in.be32();
    // Zero stands for 8-bit samples and anything else for 16. The declarations are evaluated from
    // left to right, which keeps the order of the two words.
    const int sampleBytes = in.be16() ? 2 : 1, tileCount = in.be16();
    const uint32_t compression = in.be32();
    if (!in.ok() || chunk.name != "TBHD")
        return ZOV_READ_ERROR;
    // Compared while still unsigned, so a side beyond the range of int cannot turn negative in the
    // later casts.
    if (width < 1 || width > ZOV_MAX_SIDE || height < 1 || height > ZOV_MAX_SIDE)
        return ZOV_NOT_THIS_FORMAT;
    if (compression > 1)
        return zovLoadRefuse(ctx, "TDI : Unknown Compression type !");
    // Bit 0 brings three channels and bit 1 one more: flags of 3 give 4 channels, 1 gives 3 and 2
    // gives 1. With neither bit the picture still gets one channel.
    const int channels = std::max(3 * int(flags & 1) + int(flags >> 1 & 1), 1);
    constexpr uint32_t depthFlag = 4; // how far away each pixel is
    ctx->info.holds |= flags & depthFlag ? ZOV_HOLDS_CHANNELS : 0;

    // The chunk may have grown since.
    zovSeek(stream, chunk.end());
    while (readChunk(stream, &chunk)) {
        // The type is read only for a form. If it is another one, the seek below still passes the
        // whole form, since it counts from the chunk's start and not from the stream's place. On a
        // match the stream stays inside, where collectTiles goes on.
        if (chunk.name == "FOR4" && readName(stream) == "TBMP")
            break;
        if (chunk.end() >= stream->size || !zovSeek(stream, chunk.end()))
            return ZOV_READ_ERROR;
    }
    std::vector<Tile> tiles;
    if (collectTiles(stream, uint32_t(tileCount), int(width), int(height), &tiles))
        return zovLoadRefuse(ctx, "TDI : Bad tile size !");
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 8 * channels, "Maya/TDI Explore");
    header.flags = channels > 2 ? ZOV_LINE_REVERSED : 0;
    header.origin = ZOV_ORIGIN_BOTTOM;
    header.compression = ZOV_COMPRESSION_RLE;
    if (sampleBytes == 2)
        zovReportFileDepth(&header, 16, channels);
    if (!zovIsPlausible(header, stream->size))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    int status = putTiles(stream, ctx, tiles, channels, sampleBytes);
    // Tiles that are missing make it a read error, but the picture has been filled with those
    // found, and zovLoadEnd still follows.
    if (!status && tiles.size() < size_t(tileCount))
        status = ZOV_READ_ERROR;
    zovLoadEnd(ctx);
    return status;
}

static std::string encodeRuns(const std::string &bytes)
{
    constexpr size_t longest = 128;
    std::string coded;
    for (size_t i = 0; i < bytes.size();) {
        size_t count = 1;
        while (count < longest && i + count < bytes.size() && bytes[i + count] == bytes[i])
            ++count;
        if (count > 1) {
            // The high bit marks a run and the rest holds the length less one. Five equal bytes
            // become 0x84 and the byte; three unlike ones become 2 and the three bytes.
            coded += char((count - 1) | 0x80);
            coded += bytes[i];
        } else {
            // A pair inside does not end a group; three equal bytes do.
            const auto startsRun = [&](size_t at) {
                return at + 2 < bytes.size() && bytes[at] == bytes[at + 1] && bytes[at] == bytes[at + 2];
            };
            // Taking "abbc" as one group costs 5 bytes, while breaking it at the pair would cost
            // 6. The first byte is in the group from the start, because it differs from the next
            // one or is the last.
            while (count < longest && i + count < bytes.size() && !startsRun(i + count))
                ++count;
            coded += char(count - 1);
            coded.append(bytes, i, count);
        }
        i += count;
    }
    return coded;
}

// Packed where that makes it smaller
static std::string tileData(const uint8_t *lines, size_t stride, int channels, int width, int height)
{
    std::string packed, plain;
    for (int channel = 0; channel < channels; ++channel) {
        // Each channel is packed on its own, in the order in which zovIffDecodeChannels unpacks
        // them. A run may pass from one line to the next, but not from one channel to the next.
        std::string plane;
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x)
                plane += char(lines[size_t(y) * stride + size_t(x) * channels + channel]);
        }
        packed += encodeRuns(plane);
    }
    const size_t rowBytes = size_t(width) * channels;
    // Packed data of exactly the raw size must not be written, because readTile would take it for
    // plain pixels. Hence "smaller" and not "at most".
    if (packed.size() < rowBytes * height)
        return packed;
    // Copied line by line, since `stride` spans the whole picture and not just the tile.
    for (int y = 0; y < height; ++y)
        plain.append(reinterpret_cast<const char *>(lines) + size_t(y) * stride, rowBytes);
    return plain;
}

namespace {

// Writes the size of a chunk when it ends.
class ChunkWriter {
public:
    ChunkWriter(ZOV_STREAM *stream, const char *name, const char *form = "")
        : stream(stream)
    {
        zovWriteString(stream, name);
        zovWriteLongBE(0, stream);
        // Taken behind the size field and before the form's type, so the four bytes of the type
        // count as data.
        start = zovTell(stream);
        zovWriteString(stream, form);
    }

    // Goes back to fill in the size, returns to the end and pads. 13 bytes of data get a size of
    // 13 and three zeros, as Chunk::end() expects. Inner writers must be gone before outer ones,
    // so that their padding is counted in the outer size.
    ~ChunkWriter()
    {
        const int64_t end = zovTell(stream), size = end - start;
        zovSeek(stream, start - 4);
        zovWriteLongBE(uint32_t(size), stream);
        zovSeek(stream, end);
        zovWriteZeros((4 - size % 4) % 4, stream);
    }

private:
    ZOV_STREAM *stream;
    int64_t start;
};

} // namespace

static int writeTiles(ZOV_STREAM *stream, ZOV_SAVE_CONTEXT *ctx, const ZOV_SAVE_HEADER &header, int channels)
{
    constexpr int tileSide = 128;
    for (int bottom = 0; bottom < ctx->height; bottom += tileSide) {
        const int height = std::min(tileSide, ctx->height - bottom);
        if (int status = zovSaveGetLines(ctx, bottom, height))
            return status;
        for (int left = 0; left < ctx->width; left += tileSide) {
            // Tiles at the right and top edges are cut to the picture: a width of 300 gives tiles
            // of 128, 128 and 44.
            const int width = std::min(tileSide, ctx->width - left);
            // Lives for one turn of the loop, so the size is filled in and the data padded before
            // the next tile begins.
            const ChunkWriter tile(stream, "RGBA");
            for (const int side : { left, bottom, left + width - 1, bottom + height - 1 })
                zovWriteWordBE(uint16_t(side), stream);
            const std::string data = tileData(
                header.lineBuffer + size_t(left) * channels, size_t(header.bytesPerPlane), channels, width, height);
            if (!zovWrite(data.data(), data.size(), stream))
                return ZOV_WRITE_ERROR;
        }
    }
    return ZOV_OK;
}

static int zovSaveMayaIff(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    const bool isTrueColor = ctx->sourceType == ZOV_TRUE_COLOR;
    if (!isTrueColor && ctx->sourceType != ZOV_GREY && ctx->sourceType != ZOV_BINARY)
        return ZOV_TYPE_NOT_WRITABLE;
    const int channels = !isTrueColor ? 1 : ctx->bitsPerPixel == 32 ? 4 : 3;
    const int across = (ctx->width + 127) / 128, down = (ctx->height + 127) / 128;
    // Bounds and tile count are 16-bit fields. 32768 x 32768 pixels have sides that fit, but 256 *
    // 256 tiles are one more than the count can hold.
    if (!zovSidesFitIn16Bits(ctx) || across * down > 0xFFFF)
        return ZOV_BAD_ARGUMENT;
    ZOV_SAVE_HEADER header = zovSaveHeader(8 * channels, isTrueColor ? ZOV_LINE_REVERSED : 0);
    header.origin = ZOV_ORIGIN_BOTTOM;
    header.linesPerGet = 128;
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        const ChunkWriter picture(stream, "FOR4", "CIMG");
        {
            // The braces end this chunk before the next one starts; without them the header would
            // be written inside it.
            const ChunkWriter version(stream, "FVER");
            zovWriteWordBE(1, stream);
            zovWriteWordBE(1, stream);
        }
        {
            const ChunkWriter start(stream, "TBHD");
            zovWriteLongBE(uint32_t(ctx->width), stream);
            zovWriteLongBE(uint32_t(ctx->height), stream);
            zovWriteWordBE(1, stream);
            zovWriteWordBE(1, stream);
            // The counterpart of the flags in zovLoadMayaIff: 3 for four channels, 1 for three and
            // 0 for grey.
            zovWriteLongBE(uint32_t(isTrueColor) | uint32_t(channels == 4) << 1, stream);
            zovWriteWordBE(0, stream);
            zovWriteWordBE(uint16_t(across * down), stream);
            zovWriteLongBE(1, stream);
        }
        // Declared after `picture` and therefore destroyed first, once writeTiles has returned.
        // Both sizes are thus filled in from the inside out.
        const ChunkWriter tiles(stream, "FOR4", "TBMP");
        return writeTiles(stream, ctx, header, channels);
    });
}

static void zovMayaIffSaveTypes(ZOV_SAVE_TYPE *types)
{
    types[0].type = ZOV_ANY_4_BYTES;
    types[1].type = ZOV_ANY_3_BYTES;
    types[2].type = ZOV_GREY;
}

namespace {

// The defaults stand when the chunks that would set them are absent: version 1.0, one bit a pixel,
// no palette. Palette entries are kept as red, green, blue, alpha.
struct PegsFile {
    int major = 1, minor = 0;
    uint32_t width = 0, height = 0, tileCount = 0;
    bool isGrey = false; // else one bit a pixel
    bool hasPalette = false;
    uint8_t palette[256][4] = {};
};

} // namespace

static void readPegsFields(ZOV_STREAM *stream, int64_t end, PegsFile *file)
{
    Chunk field;
    while (zovTell(stream) < end && readChunk(stream, &field)) {
        if (field.name.compare(0, 3, "TYP") == 0)
            file->isGrey = getc_unlocked(stream->file) == 1;
        // Just the first three letters of the name count. Entries beyond 256 are left unread, and
        // the seek below passes whatever remains of the field.
        for (uint32_t i = 0; field.name.compare(0, 3, "CMP") == 0 && i < std::min(field.size / 4, 256u); ++i) {
            uint8_t entry[4] = {};
            zovRead(entry, 1, sizeof entry, stream);
            const uint8_t color[] = { entry[3], entry[2], entry[1], 255 };
            std::copy_n(color, 4, file->palette[i]);
            file->hasPalette = true;
        }
        zovSeek(stream, field.end());
    }
}

// The colours are optional. If the next chunks are not the expected ones the palette stays as it
// was; otherwise these entries replace those that readPegsFields found.
static void readPegsColors(ZOV_STREAM *stream, PegsFile *file)
{
    constexpr uint32_t entrySize = 20;
    Chunk chunk;
    if (!readChunk(stream, &chunk) || chunk.name != "FOR4" || readName(stream) != "PMAP" || !readChunk(stream, &chunk)
        || chunk.name != "PMCC")
        return;
    // An entry takes 20 bytes, of which the first four are used, in reverse order. A full palette
    // of 256 thus takes 5120 bytes.
    for (uint32_t i = 0; i < std::min(chunk.size / entrySize, 256u); ++i) {
        uint8_t entry[entrySize] = {};
        zovRead(entry, 1, sizeof entry, stream);
        const uint8_t color[] = { entry[3], entry[2], entry[1], entry[0] };
        std::copy_n(color, 4, file->palette[i]);
        file->hasPalette = true;
    }
}

static int zovLoadPegs(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    Chunk chunk;
    PegsFile file;
    bool isMaya = false;
    if (!readChunk(stream, &chunk) || chunk.name != "FOR4" || readName(stream) != "CIMG")
        return ZOV_NOT_THIS_FORMAT;
    while (readChunk(stream, &chunk) && chunk.name != "FOR4") {
        if (chunk.name == "FVER") {
            file.major = zovReadWordBE(stream);
            file.minor = zovReadWordBE(stream);
        }
        if (chunk.name == "TBHD") {
            constexpr uint32_t headerSize = 32; // Maya's have 24, or 32 with flags that name the channels
            if (chunk.size < headerSize)
                return ZOV_NOT_THIS_FORMAT;
            file.width = zovReadLongBE(stream);
            file.height = zovReadLongBE(stream);
            zovSkip(stream, 4);
            // Either of the two channel bits marks the file as Maya's. A field chunk that follows
            // the header overrules this.
            isMaya = zovReadLongBE(stream) & 3;
            file.tileCount = zovReadLongBE(stream);
        }
        if (chunk.name == "FLDS") {
            readPegsFields(stream, chunk.end(), &file);
            isMaya = false;
        }
        if (chunk.end() >= stream->size || !zovSeek(stream, chunk.end()))
            return ZOV_NOT_THIS_FORMAT;
    }
    // The width may count bytes of eight pixels, so its limit is an eighth of the usual one and
    // the product below stays within ZOV_MAX_SIDE.
    if (isMaya || chunk.name != "FOR4" || readName(stream) != "TBMP" || file.width < 1 || file.width > ZOV_MAX_SIDE / 8
        || file.height < 1 || file.height > ZOV_MAX_SIDE)
        return ZOV_NOT_THIS_FORMAT;
    std::vector<Tile> tiles;
    if (collectTiles(stream, file.tileCount, int(file.width), int(file.height), &tiles))
        return zovLoadRefuse(ctx, "PXS : Bad tile size !");
    // `chunk` is still the tile form, so this goes to what follows the tiles. Moving the stream
    // does no harm to them, as each tile carries its own offset.
    if (zovSeek(stream, chunk.end()))
        readPegsColors(stream, &file);

    char description[48];
    std::snprintf(
        description, sizeof description, "Pegs v%d.%d%s", file.major, file.minor, file.isGrey ? "(PXA)" : "(PXS)");
    // The bounds of 1-bit tiles count bytes.
    const int pixelsPerByte = file.isGrey ? 1 : 8;
    ZOV_IMAGE_HEADER header
        = zovImageHeader(int(file.width) * pixelsPerByte, int(file.height), file.isGrey ? 8 : 1, description);
    header.compression = ZOV_COMPRESSION_RLE;
    header.flags = ZOV_LINE_ALPHA_MAY_BE_UNUSED;
    header.origin = file.isGrey ? ZOV_ORIGIN_BOTTOM : 0;
    if (!zovIsPlausible(header, stream->size))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // One-bit tiles are read as plain bytes. The last argument turns their bounds into pixels: a
    // left of 2 and a width of 16 become 16 and 128.
    int status = putTiles(stream, ctx, tiles, 1, 1, pixelsPerByte);
    if (!status && tiles.size() < file.tileCount)
        status = ZOV_READ_ERROR;
    zovLoadEnd(
        ctx, file.hasPalette ? ZOV_PALETTE_RGBA : ZOV_PALETTE_INVERTED, 8, file.hasPalette ? file.palette : nullptr);
    return status;
}

// Both loaders expect the same opening, FOR4 with CIMG. What keeps Maya's files out of zovLoadPegs
// is the length of the header and its flags.
static const ZOV_FORMAT rows[] = {
    { "tdi", "Explore (TDI) & Maya", "iff,tdi", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadMayaIff,
        zovSaveMayaIff, zovMayaIffSaveTypes },
    { "pegs", "Pegs", "pxs,pxa", ZOV_FORMAT_PROBED, zovLoadPegs },
};
static const ZovFormatFamily family(rows);
