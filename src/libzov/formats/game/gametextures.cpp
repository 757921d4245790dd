// Textures and sprites from the data files of single games.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/lines.h"
#include "libzov/formats/game/quakepalette.h"

#include <algorithm>
#include <array>
#include <string>
#include <strings.h>
#include <vector>

using namespace std::literals;

// Takes the side unsigned, so a negative number in a file shows up as a huge one and is refused.
// Callers test with it before they cast a side to int.
static bool isSide(uint32_t side)
{
    return side >= 1 && side <= uint32_t(ZOV_MAX_SIDE);
}

// 8-bit pixels at one place of the file, and their colours at another
static int loadIndexed(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, uint32_t width, uint32_t height, int64_t pixelsAt,
    int64_t paletteAt, const char *description)
{
    std::array<uint8_t, 768> palette;
    // The sides come straight from the file, and some callers leave this test to us.
    if (!isSide(width) || !isSide(height))
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 8, description);
    // The palette is fetched before the pixels, wherever it lies, because zovLoadRawLines needs it
    // in the same call that reads the lines. When only the header is wanted, this read is saved.
    if (!ctx->infoOnly && (!zovSeek(stream, paletteAt) || zovReadExactly(stream, palette.data(), palette.size())))
        return ZOV_READ_ERROR;
    zovSeek(stream, pixelsAt);
    return zovLoadRawLines(stream, ctx, header, ZOV_PALETTE_RGB, 8, palette.data());
}

static int zovLoadHalfLifeModel(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // An entry holds a name of 64 bytes, 4 bytes that aren't used here, then width, height and the
    // offset of the pixels.
    constexpr int entrySize = 80, nameSize = 64;
    uint8_t head[192], entry[entrySize];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("IDST\x0A\0\0\0"sv))
        return ZOV_NOT_THIS_FORMAT;
    // The three numbers at 180 end at 192, which is why the head has that size.
    in.seek(180);
    const uint32_t count = in.le32(), table = in.le32(), data = in.le32();
    // A table can't have more entries than the file has room for. This also bounds the count
    // before it becomes an int.
    if (!count || !table || !data || count > uint64_t(stream->size) / entrySize)
        return ZOV_NOT_THIS_FORMAT;
    ctx->imageCount = int(count);
    // An index beyond the end gives the last texture: with 3 entries and index 5, entry 2 is read,
    // 160 bytes into the table.
    zovSeek(stream, table + int64_t(std::min(ctx->imageIndex, int(count) - 1)) * entrySize);
    ByteReader texture = zovReadHead(stream, entry);
    texture.skip(nameSize + 4);
    const uint32_t width = texture.le32(), height = texture.le32(), pixels = texture.le32();
    if (!texture.ok())
        return ZOV_READ_ERROR;
    if (!isSide(width) || !isSide(height))
        return ZOV_NOT_THIS_FORMAT;
    // The palette follows the pixels at once: for 64 by 32 pixels at 1000, it starts at 1000 +
    // 2048 = 3048.
    return loadIndexed(stream, ctx, width, height, pixels, pixels + int64_t(width) * height, "Half-Life Model");
}

static int zovLoadWad3(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int entrySize = 32, pictureType = 0x43, nameSize = 16, paletteFromEnd = 772;
    uint8_t head[12];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("WAD3"))
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t count = in.le32(), directory = in.le32();
    ZovBuffer entries;
    // Must come before the directory is read, since the count decides how large a block is asked
    // for.
    if (!count || count > uint64_t(stream->size) / entrySize)
        return ZOV_NOT_THIS_FORMAT;
    if (!zovSeek(stream, directory) || zovReadBlock(stream, uint64_t(count) * entrySize, &entries))
        return ZOV_READ_ERROR;
    ByteReader list(entries.data(), entries.size());
    int pictures = 0;
    int64_t position = 0, size = 0;
    for (uint32_t i = 0; i < count; ++i) {
        // Each entry gets a reader of its own, and `list` moves on by a whole entry however little
        // of it is read.
        ByteReader entry = list.sub(entrySize);
        const uint32_t at = entry.le32(), sizeOnDisk = entry.le32();
        entry.skip(4);
        // Only entries of the right type raise the count. The place is overwritten until the
        // wanted picture is reached: index 1 of three pictures keeps the second, and index 7 keeps
        // the last. The loop still runs to the end to count them all.
        if (entry.u8() == pictureType && pictures++ <= ctx->imageIndex) {
            position = at;
            size = sizeOnDisk;
        }
    }
    if (!pictures)
        return ZOV_NOT_THIS_FORMAT;
    ctx->imageCount = pictures;
    // Name, width, height and 16 more bytes make 40; the pixels of the largest size start right
    // behind them.
    uint8_t picture[nameSize + 24];
    zovSeek(stream, position);
    ByteReader header = zovReadHead(stream, picture);
    header.skip(nameSize);
    const uint32_t width = header.le32(), height = header.le32();
    // The palette is found from the end of the entry, so the smaller sizes in between needn't be
    // measured. It starts 772 - 2 = 770 bytes before the end and takes 768, which leaves 2 bytes
    // behind it.
    return header.ok() ? loadIndexed(stream, ctx, width, height, position + int64_t(sizeof picture),
               position + size - paletteFromEnd + 2, "WAD3")
                       : ZOV_READ_ERROR;
}

static int zovLoadQuakeTexture(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int levels = 4, nameSize = 32;
    uint8_t head[100];
    ByteReader in = zovReadHead(stream, head);
    in.skip(nameSize);
    const uint32_t width = in.le32(), height = in.le32();
    // An index past the last level shows the full size, unlike the other loaders here, which clamp
    // to the last picture.
    const int level = ctx->imageIndex < levels ? ctx->imageIndex : 0;
    // The offsets of the four levels stand in a row from byte 40; level 2 has its own at 48.
    in.skip(4 * uint64_t(level));
    const uint32_t offset = in.le32();
    // There is no signature to test, so a file shorter than its header is turned away here.
    if (in.size() < sizeof head)
        return ZOV_READ_ERROR;
    // Each level halves the sides: 64 by 64 becomes 8 by 8 at level 3. A side of 4 would become 0
    // there and is refused.
    if (!isSide(width >> level) || !isSide(height >> level))
        return ZOV_NOT_THIS_FORMAT;
    ctx->imageCount = levels;
    zovSeek(stream, offset);
    // The file brings no colours of its own; the palette is built into the library.
    return zovLoadRawLines(stream, ctx, zovImageHeader(int(width >> level), int(height >> level), 8, "Quake Texture"),
        ZOV_PALETTE_RGB, 8, zovQuakePalette);
}

static int zovLoadHereticMipMap(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int levels = 16, nameSize = 32;
    // 4 + 32 + 192 + 32 = 260 bytes. The palette comes next, so loadIndexed gets this size as its
    // offset.
    uint8_t head[4 + nameSize + 3 * 4 * levels + 32];
    ByteReader in = zovReadHead(stream, head);
    if (in.le32() != 2)
        return ZOV_NOT_THIS_FORMAT;
    if (in.size() < sizeof head)
        return ZOV_READ_ERROR;
    in.skip(nameSize);
    // Sixteen widths, then sixteen heights, then sixteen offsets: a level is read across the three
    // columns.
    std::array<std::array<uint32_t, levels>, 3> table;
    for (auto &column : table) {
        for (uint32_t &value : column)
            value = in.le32();
    }
    int count = 0, chosen = 0;
    for (int i = 0; i < levels; ++i) {
        // A level counts only when its width, height and offset are all set, so gaps don't use up
        // an index. If levels 0, 1 and 3 are set, index 2 chooses level 3; a higher index stays at
        // the last one set.
        if (table[0][size_t(i)] && table[1][size_t(i)] && table[2][size_t(i)] && count++ <= ctx->imageIndex)
            chosen = i;
    }
    if (!count)
        return ZOV_NOT_THIS_FORMAT;
    ctx->imageCount = count;
    return loadIndexed(stream, ctx, table[0][size_t(chosen)], table[1][size_t(chosen)], table[2][size_t(chosen)],
        sizeof head, "Heretic II MipMap");
}

static int zovLoadHomeworldTexture(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr char signature[] = "Willy 7";
    uint8_t head[44];
    ByteReader in = zovReadHead(stream, head);
    // The size includes the closing zero, so the name must end after its 7 letters, in upper or
    // lower case. The pointer is null when the head is too short.
    const auto mark = reinterpret_cast<const char *>(in.take(sizeof signature));
    if (!mark || strncasecmp(mark, signature, sizeof signature) != 0)
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t version = in.le32();
    in.skip(4);
    const uint32_t width = in.le32(), height = in.le32();
    const bool hasPalette = in.le32();
    in.skip(4);
    const uint32_t offset = in.le32();
    if (!in.ok())
        return ZOV_READ_ERROR;
    if ((version != 260 && version != 50) || !isSide(width) || !isSide(height))
        return ZOV_NOT_THIS_FORMAT;
    // 256 entries of four bytes, stored right behind the pixels and only when the header says so.
    std::array<uint8_t, 1024> palette;
    if (hasPalette && !ctx->infoOnly
        && (!zovSeek(stream, offset + int64_t(width) * height)
            || zovReadExactly(stream, palette.data(), palette.size())))
        return ZOV_READ_ERROR;
    zovSeek(stream, offset);
    // Without a palette the pixels carry 24 bits themselves.
    return zovLoadRawLines(stream, ctx,
        zovImageHeader(int(width), int(height), hasPalette ? 8 : 24, "Homeworld Texture"),
        hasPalette ? ZOV_PALETTE_RGBA : 0, 8, hasPalette ? palette.data() : nullptr);
}

namespace {

struct GafFrame {
    int width, height;
    // The index that fills a line before its codes are drawn over it.
    uint8_t transparent;
    bool isCoded;
    // Counted from the start of the file, like the other offsets in this format.
    uint32_t data;
};

} // namespace

// Steps, runs and literal bytes; what is stepped over is transparent.
static int zovDecodeGafLine(ZOV_STREAM *stream, uint8_t *line, int width)
{
    // Each coded line begins with its length in bytes, low byte first. Reading the whole block at
    // once leaves the stream at the next line, even if the codes of this one are damaged.
    uint8_t length[2];
    ZovBuffer block;
    if (int status = zovReadExactly(stream, length, sizeof length))
        return status;
    if (int status = zovReadBlock(stream, uint64_t(length[0] | length[1] << 8), &block))
        return status;
    ByteReader in(block.data(), block.size());
    for (int x = 0; !in.atEnd();) {
        const int code = in.u8();
        // An odd code steps forward: 7 moves x by 3 and leaves those pixels as the caller filled
        // them.
        if (code & 1) {
            x += code >> 1;
            continue;
        }
        // The second bit tells a run from literals, the rest is the length less one. Code 14
        // repeats the next byte 4 times; code 12 copies the next 4 bytes.
        const bool isRun = code & 2;
        uint8_t value = isRun ? in.u8() : 0;
        for (int left = (code >> 2) + 1; left > 0; --left, ++x) {
            if (!isRun)
                value = in.u8();
            // Pixels beyond the line are dropped, but their bytes are still consumed, so the codes
            // after them stay in step.
            if (x < width)
                line[x] = value;
        }
    }
    return in.ok() ? ZOV_OK : ZOV_READ_ERROR;
}

// The game's palette is not in the file. Only the colours that every program had are known.
static std::array<uint8_t, 768> gafPalette()
{
    static constexpr uint8_t first[][3] = { { 0, 0, 0 }, { 128, 0, 0 }, { 0, 128, 0 }, { 128, 128, 0 }, { 0, 0, 128 },
        { 128, 0, 128 }, { 0, 128, 128 }, { 192, 192, 192 }, { 192, 220, 192 }, { 166, 202, 240 } };
    static constexpr uint8_t last[][3] = { { 255, 251, 240 }, { 160, 160, 164 }, { 128, 128, 128 }, { 255, 0, 0 },
        { 0, 255, 0 }, { 255, 255, 0 }, { 0, 0, 255 }, { 255, 0, 255 }, { 0, 255, 255 }, { 255, 255, 255 } };
    std::array<uint8_t, 768> palette = {};
    // Ten colours fill indices 0 to 9 and ten more fill 246 to 255. Everything between stays
    // black.
    std::copy_n(first[0], sizeof first, palette.begin());
    std::copy_n(last[0], sizeof last, palette.end() - sizeof last);
    return palette;
}

static int findGafFrame(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, GafFrame *frame)
{
    constexpr int nameSize = 32;
    uint8_t head[16], entry[8 + nameSize], place[8], frameHead[24];
    ByteReader in = zovReadHead(stream, head);
    // The reads depend on their order: each le32 moves on to the next field, and || keeps them
    // from left to right.
    if (in.le32() != 0x00010100 || !in.le32() || in.le32() != 0)
        return ZOV_NOT_THIS_FORMAT;
    // Only the first sequence is followed, and its frames become the images.
    zovSeek(stream, in.le32());
    ByteReader sequence = zovReadHead(stream, entry);
    const int count = sequence.le16();
    if (!count || sequence.le16() != 1 || sequence.le32() != 0 || sequence.size() < sizeof entry)
        return ZOV_NOT_THIS_FORMAT;
    ctx->imageCount = count;
    // The list of frames starts where the entry ended, so this step is relative. Each place takes
    // 8 bytes, of which the first 4 are the offset.
    zovSkip(stream, int64_t(sizeof place) * std::min(ctx->imageIndex, count - 1));
    zovSeek(stream, zovReadHead(stream, place).le32());
    ByteReader header = zovReadHead(stream, frameHead);
    frame->width = header.le16();
    frame->height = header.le16();
    header.skip(4);
    frame->transparent = header.u8();
    frame->isCoded = header.u8();
    const int parts = header.le16();
    header.skip(4);
    frame->data = header.le32();
    // A frame built from parts has no pixels of its own to show, so it is refused.
    return !header.ok() ? ZOV_READ_ERROR : parts ? ZOV_NOT_THIS_FORMAT : ZOV_OK;
}

static int zovLoadGaf(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    GafFrame frame;
    if (int status = findGafFrame(stream, ctx, &frame))
        return status;
    ZOV_IMAGE_HEADER header = zovImageHeader(frame.width, frame.height, 8, "Total Annihilation");
    header.compression = frame.isCoded ? ZOV_COMPRESSION_RLE : ZOV_COMPRESSION_NONE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    zovSeek(stream, frame.data);
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) {
        // The decoder writes only what its codes cover; the fill supplies the rest of the line.
        std::fill_n(buffer, frame.width, frame.transparent);
        return frame.isCoded ? zovDecodeGafLine(stream, buffer, frame.width)
                             : zovReadExactly(stream, buffer, size_t(frame.width));
    });
    // Runs even after a line has failed, so that every zovLoadBegin that succeeded gets its end.
    // The temporary palette lives until the call returns.
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, gafPalette().data());
    return status;
}

// A block of its own: 256 times R, G, B, or B, G, R and a free byte
static int readFshPalette(ZOV_STREAM *stream, uint8_t *palette)
{
    constexpr int threeBytes = 0x24, headerSize = 16;
    // The first byte of the block's header tells the layout; the skip passes over the other 15.
    const int code = getc_unlocked(stream->file);
    zovSkip(stream, headerSize - 1);
    if (code == threeBytes)
        return zovReadExactly(stream, palette, 768);
    for (int i = 0; i < 256; ++i, palette += 3) {
        uint8_t entry[4];
        if (int status = zovReadExactly(stream, entry, sizeof entry))
            return status;
        // Turns B, G, R into R, G, B: the bytes 10, 20, 30, 0 become 30, 20, 10.
        std::reverse_copy(entry, entry + 3, palette);
    }
    return ZOV_OK;
}

static int zovLoadFsh(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    enum { TrueColor = 0x7D, Indexed = 0x7B };
    constexpr int entrySize = 8;
    uint8_t head[16], entry[entrySize], picture[16];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("SHPI") || !in.skip(4))
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t count = in.le32();
    if (!count || count > uint64_t(stream->size) / entrySize)
        return ZOV_READ_ERROR;
    ctx->imageCount = int(count);
    // The directory follows the 16 bytes of the head, so a relative step finds the entry; an index
    // too high takes the last one.
    zovSkip(stream, entrySize * int64_t(std::min(ctx->imageIndex, int(count) - 1)));
    ByteReader place = zovReadHead(stream, entry);
    place.skip(4);
    const int64_t start = place.le32();
    zovSeek(stream, start);
    ByteReader block = zovReadHead(stream, picture);
    const int code = block.u8();
    block.skip(3);
    const int width = block.le16(), height = block.le16();
    // Tested before the code is judged, so a cut file is a read error and not an unsupported kind.
    if (block.size() < sizeof picture)
        return ZOV_READ_ERROR;
    if (code != TrueColor && code != Indexed)
        return zovLoadRefuse(ctx, "FSH : Not supported !");
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, code == TrueColor ? 32 : 8, "EA Sports FSH");
    header.flags = code == TrueColor ? ZOV_LINE_BGRA : 0;
    if (code == TrueColor)
        return zovLoadRawLines(stream, ctx, header);

    // Here the colours come behind the pixels, so zovLoadRawLines, which wants them beforehand,
    // can't be used. The three steps are done by hand, and the palette is handed over at the end.
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    int status = zovReadRawLines(stream, ctx, &header);
    // Starts black, so a failed read still leaves defined colours for zovLoadEnd.
    std::array<uint8_t, 768> palette = {};
    if (!status)
        status = readFshPalette(stream, palette.data());
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, palette.data());
    return status;
}

// No signature: only a file of the right size is taken.
static int zovLoadRedStorm(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr uint32_t fourBits = 4;
    uint8_t head[16];
    ByteReader in = zovReadHead(stream, head);
    in.skip(4);
    const uint32_t width = in.le32(), height = in.le32(), kind = in.le32();
    if (!in.ok() || !isSide(width) || !isSide(height))
        return ZOV_NOT_THIS_FORMAT;
    // What the file holds besides its pixels of 2 bytes. For 64 by 64, 8192 bytes are pixels: a
    // file of 8224 leaves 32, which fits kind 0, and one of 8220 leaves 28, which fits any other
    // kind.
    const int64_t around = stream->size - int64_t(width) * height * 2, plainHeader = kind ? 28 : 32;
    if (around != 101 && around != plainHeader)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 16, "Red Storm File Format");
    header.flags = kind == fourBits ? ZOV_LINE_444_LOW : ZOV_LINE_555_GAP;
    // In the form with 101 extra bytes, 35 stand before the pixels and 66 behind them; otherwise
    // all the extra bytes come first.
    zovSeek(stream, around == 101 ? 35 : plainHeader);
    return zovLoadRawLines(stream, ctx, header);
}

static int zovLoadMawWare(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // The pixels start right after these 20 bytes. Nothing seeks later, so the size of this array
    // sets the place.
    uint8_t head[20];
    ByteReader in = zovReadHead(stream, head);
    if (in.le32() != 105)
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t width = in.le32(), height = in.le32(), bytes = in.le32();
    if (!isSide(width) || !isSide(height) || bytes < 1 || bytes > 4)
        return ZOV_NOT_THIS_FORMAT;
    return zovLoadRawLines(stream, ctx, zovImageHeader(int(width), int(height), int(8 * bytes), "Maw-Ware Textures"));
}

static int zovLoadButtonzTilez(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[8];
    // The picture begins where the head ends, at byte 8.
    return zovReadHead(stream, head).match("QDB\0"sv)
        ? zovReadPictureAt(stream, ctx, ZovPictureKind::Jpeg, sizeof head, "Buttonz & Tilez texture")
        : ZOV_NOT_THIS_FORMAT;
}

// A JPEG file without its beginning
static int zovLoadSyberia(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int headerSize = 10;
    zovSeek(stream, headerSize);
    // A JPEG marker starts with 0xFF, and this byte is all there is to recognise the file by.
    if (getc_unlocked(stream->file) != 0xFF)
        return ZOV_NOT_THIS_FORMAT;
    zovSeek(stream, headerSize);
    ZovBuffer rest;
    if (int status = zovReadRest(stream, &rest))
        return status;
    // The start marker and a whole JFIF segment, 20 bytes, whose length field of 16 counts itself
    // and what follows it. The file's next marker then fits on directly. Without sv the text would
    // stop at its first zero.
    std::string jpeg("\xFF\xD8\xFF\xE0\0\x10JFIF\0\1\1\0\0\1\0\1\0\0"sv);
    jpeg.append(reinterpret_cast<const char *>(rest.data()), rest.size());
    return zovReadPictureIn(jpeg.data(), jpeg.size(), ctx, ZovPictureKind::Jpeg, "Syberia Texture");
}

// In this table, the rows without ZOV_FORMAT_PROBED belong to loaders that find no text signature:
// they go by a number, a size or a single byte.
static const ZOV_FORMAT rows[] = {
    { "mdl", "Half-Life Model", "mdl", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT, zovLoadHalfLifeModel },
    { "wad", "WAD (Half life)", "wad", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT, zovLoadWad3 },
    { "wal", "Quake Texture", "wal", 0, zovLoadQuakeTexture },
    { "m8", "Heretic II MipMap", "m8", 0, zovLoadHereticMipMap },
    { "lif", "Homeworld Texture", "lif", ZOV_FORMAT_PROBED, zovLoadHomeworldTexture },
    { "gaf", "Total Annihilation", "gaf", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT, zovLoadGaf },
    { "fsh", "EA Sports FSH", "fsh", ZOV_FORMAT_PROBED, zovLoadFsh },
    { "rsb", "Red Storm File Format", "rsb", 0, zovLoadRedStorm },
    { "mtx", "Maw-Ware Textures", "mtx", 0, zovLoadMawWare },
    { "til", "Buttonz & Tilez texture", "til", ZOV_FORMAT_PROBED, zovLoadButtonzTilez },
    { "syj", "Syberia texture", "syj", 0, zovLoadSyberia },
};
static const ZovFormatFamily family(rows);
