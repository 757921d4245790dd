// Copies of the Atari ST's and TT's screen memory: for every 16 pixels one word of each bit plane.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/packbits.h"

#include <algorithm>
#include <array>
#include <string>
#include <vector>

using namespace std::literals;

namespace {

struct Resolution {
    int width, height, planes, xDpi, yDpi;

    int lineBytes() const { return width / 8 * planes; }
};

constexpr Resolution resolutions[] = {
    { 320, 200, 4, 75, 68 },
    { 640, 200, 2, 150, 68 },
    { 640, 400, 1, 68, 68 },
    { 320, 480, 8, 75, 68 },
    { 640, 480, 4, 68, 68 },
    { 1280, 960, 1, 68, 68 },
};
constexpr Resolution lowResolution = resolutions[0];

constexpr int screenSize = 32000;
constexpr int stPaletteSize = 32, ttPaletteSize = 512;

using Screen = std::array<uint8_t, screenSize>;

} // namespace

static ZOV_IMAGE_HEADER screenHeader(const Resolution &resolution, const char *description)
{
    ZOV_IMAGE_HEADER header = zovImageHeader(resolution.width, resolution.height, 1, description);
    header.flags = ZOV_LINE_ATARI_WORDS;
    header.planes = int16_t(resolution.planes);
    header.bytesPerPlane = resolution.width / 8;
    header.xDpi = resolution.xDpi;
    header.yDpi = resolution.yDpi;
    return header;
}

// The later machine has four bits for each colour where the first has three, and its programs kept
// the file formats.
static unsigned stPaletteFlags(const uint8_t *palette)
{
    for (int i = 0; i < stPaletteSize; i += 2) {
        if ((palette[i] & 0x08) || (palette[i + 1] & 0x88))
            return ZOV_PALETTE_ATARI_STE;
    }
    return ZOV_PALETTE_ATARI_ST;
}

namespace {

// The codes in a Degas file's second byte, and the sizes of plain files
struct DegasKind {
    int code;
    const char *name;
    int resolution;
    int paletteSize;
    unsigned paletteFlags;
    int fileSize;
    int extraBytes; // that may follow
};

constexpr DegasKind degasKinds[] = {
    { 0, "Degas (Low Resolution", 0, stPaletteSize, ZOV_PALETTE_ATARI_ST, 32034, 32 },
    { 1, "Degas (Medium Resolution", 1, stPaletteSize, ZOV_PALETTE_ATARI_ST, 32034, 32 },
    { 2, "Degas (High Resolution", 2, stPaletteSize, ZOV_PALETTE_ATARI_ST, 32034, 32 },
    { 4, "Degas TT (Medium Resolution", 4, stPaletteSize, ZOV_PALETTE_0RGB, 153634, 0 },
    { 5, "Degas TT (High Resolution", 5, 0, ZOV_PALETTE_INVERTED, 0, 0 },
    { 6, "Degas TT (High Resolution", 5, 4, ZOV_PALETTE_INVERTED, 153606, 0 },
    { 7, "Degas TT (Low Resolution", 3, ttPaletteSize, ZOV_PALETTE_0RGB, 154114, 0 },
};

} // namespace

static int loadPackedPlanes(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header, int lineBytes,
    unsigned paletteFlags, const uint8_t *palette)
{
    constexpr size_t colorCycles = 32; // may follow the picture
    ZovBuffer file;
    if (int status = zovReadRest(stream, &file))
        return status;
    ByteReader in(file.data(), file.size());
    const size_t lineSize = size_t(lineBytes), size = lineSize * header->height;
    std::vector<uint8_t> planes(size + colorCycles + 1);
    size_t unpacked = zovUnpackBits(&in, planes.data(), planes.size(), ZovCode128::Repeats);
    // Most programs let a run go on in the next line. Others mean what exceeds the line to be dropped.
    if (unpacked == planes.size()) {
        in.seek(0);
        for (unpacked = 0; unpacked < size && !in.atEnd();)
            unpacked += zovUnpackBits(&in, planes.data() + unpacked, lineSize, ZovCode128::Repeats);
    }
    return zovLoadLines(ctx, header, planes.data(), unpacked, paletteFlags, 4, palette);
}

static int zovLoadDegas(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int packedMark = 0x80;
    uint8_t head[2];
    if (zovReadExactly(stream, head, sizeof head) || (head[0] != packedMark && head[0] != 0))
        return ZOV_NOT_THIS_FORMAT;
    const bool isPacked = head[0] == packedMark;
    const auto kind = std::find_if(
        std::begin(degasKinds), std::end(degasKinds), [&](const DegasKind &known) { return known.code == head[1]; });
    if (kind == std::end(degasKinds)
        || (!isPacked && kind->fileSize && stream->size != kind->fileSize
            && stream->size != kind->fileSize + kind->extraBytes))
        return ZOV_NOT_THIS_FORMAT;
    uint8_t palette[ttPaletteSize] = {};
    if (zovReadExactly(stream, palette, size_t(kind->paletteSize)))
        return ZOV_NOT_THIS_FORMAT;

    const Resolution &resolution = resolutions[kind->resolution];
    ZOV_IMAGE_HEADER header = screenHeader(resolution, (kind->name + (isPacked ? " - RLE)"s : ")"s)).c_str());
    header.flags = isPacked ? 0 : ZOV_LINE_ATARI_WORDS;
    header.compression = isPacked ? ZOV_COMPRESSION_RLE : ZOV_COMPRESSION_NONE;
    const bool isSt = kind->paletteFlags == ZOV_PALETTE_ATARI_ST;
    // The monochrome screen ignores the palette, so some programs leave it empty there.
    const bool isBlank = resolution.planes == 1 && std::equal(palette, palette + 2, palette + 2);
    const unsigned paletteFlags = isBlank ? unsigned(ZOV_PALETTE_INVERTED)
        : isSt                            ? stPaletteFlags(palette)
                                          : kind->paletteFlags;
    const uint8_t *const colors = paletteFlags == ZOV_PALETTE_INVERTED ? nullptr : palette;
    const int status = isPacked ? loadPackedPlanes(stream, ctx, &header, resolution.lineBytes(), paletteFlags, colors)
                                : zovLoadRawLines(stream, ctx, header, paletteFlags, 4, colors);
    if (!status)
        ctx->account.addGap(stream, zovTell(stream), stream->size); // how colours cycle
    return status;
}

namespace {

struct DegasTarget {
    int16_t type, colors;
    int code, resolution;
    const char *extension;
};

constexpr DegasTarget degasTargets[] = {
    { ZOV_BINARY, 2, 2, 2, "pi3" },
    { ZOV_BINARY, 2, 6, 5, "pi6" },
    { ZOV_COLORS, 4, 1, 1, "pi2" },
    { ZOV_COLORS, 16, 0, 0, "pi1" },
    { ZOV_COLORS, 16, 4, 4, "pi5" },
    { ZOV_COLORS, 256, 7, 3, "pi4" },
};

} // namespace

static void zovGetDegasTypes(ZOV_SAVE_TYPE *types)
{
    for (const DegasTarget &target : degasTargets) {
        const Resolution &resolution = resolutions[target.resolution];
        *types++
            = { target.type, target.colors, int16_t(resolution.width), int16_t(resolution.height), target.extension };
    }
}

// Other colours need the later machine's fourth bits, which the first one ignores.
static bool hasStColors(const ZOV_SAVE_CONTEXT &ctx)
{
    const auto isStLevel = [](int level) { return level == ((level * 7 + 127) / 255 * 255 + 3) / 7; };
    const ZOV_COLORMAP *const map = ctx.colorMap;
    for (int i = 0; map && i < ctx.colorsUsed; ++i) {
        if (!isStLevel(map->red[i]) || !isStLevel(map->green[i]) || !isStLevel(map->blue[i]))
            return false;
    }
    return map || ctx.sourceType == ZOV_BINARY;
}

static int zovSaveDegas(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    const int type = ctx->sourceType == ZOV_GREY ? ZOV_COLORS : ctx->sourceType;
    const auto target
        = std::find_if(std::begin(degasTargets), std::end(degasTargets), [&](const DegasTarget &candidate) {
              const Resolution &resolution = resolutions[candidate.resolution];
              return candidate.type == type && ctx->colorsUsed <= candidate.colors && ctx->width == resolution.width
                  && ctx->height == resolution.height;
          });
    if (target == std::end(degasTargets))
        return ZOV_TYPE_NOT_WRITABLE;
    const Resolution &resolution = resolutions[target->resolution];
    const bool isTt = target->code >= 4, isTtHigh = target->code == 6;
    ZOV_SAVE_HEADER header = zovIndexedSaveHeader(1, ZOV_LINE_ATARI_WORDS | (isTtHigh ? ZOV_LINE_WHITE_IS_ZERO : 0));
    header.planes = int16_t(resolution.planes);
    header.paletteFlags = isTt ? ZOV_PALETTE_0RGB : hasStColors(*ctx) ? ZOV_PALETTE_ATARI_ST : ZOV_PALETTE_ATARI_STE;
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        constexpr uint8_t whiteThenBlack[] = { 0x0F, 0xFF, 0, 0 };
        zovWriteByte(0, stream);
        zovWriteByte(target->code, stream);
        if (isTtHigh)
            zovWrite(whiteThenBlack, sizeof whiteThenBlack, stream);
        else
            zovWrite(header.palette, size_t(resolution.planes == 8 ? ttPaletteSize : stPaletteSize), stream);
        return zovWriteRawLines(stream, ctx, header);
    });
}

static int zovLoadNeochrome(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int size = 32128, extendedSize = 154116;
    constexpr uint32_t extendedMark = 0xBABE0007;
    uint8_t palette[ttPaletteSize] = {};
    const uint32_t mark = zovReadLongBE(stream);
    const bool isExtended = mark == extendedMark && stream->size == extendedSize;
    if (!isExtended && (mark || stream->size != size))
        return ZOV_NOT_THIS_FORMAT;
    if (int status = zovReadExactly(stream, palette, isExtended ? ttPaletteSize : 124))
        return status;
    ZOV_IMAGE_HEADER header
        = screenHeader(resolutions[isExtended ? 3 : 0], isExtended ? "Neochrome Extended" : "Neochrome");
    return zovLoadRawLines(stream, ctx, header, isExtended ? ZOV_PALETTE_0RGB : stPaletteFlags(palette), 4, palette);
}

static int zovLoadArtDirector(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (stream->size != 32512)
        return ZOV_NOT_THIS_FORMAT;
    uint8_t bytes[screenSize + stPaletteSize];
    if (int status = zovReadExactly(stream, bytes, sizeof bytes))
        return status;
    ZOV_IMAGE_HEADER header = screenHeader(lowResolution, "Art Director");
    return zovLoadLines(ctx, &header, bytes, screenSize, stPaletteFlags(bytes + screenSize), 4, bytes + screenSize);
}

static int zovLoadDali(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    static const char *const names[]
        = { "Dali (Low Resolution)", "Dali (Medium Resolution)", "Dali (High Resolution)" };
    const std::string_view path = stream->path;
    const int code = path.empty() ? -1 : path.back() - '0';
    if (stream->size != 32128 || code < 0 || code > 2 || zovReadLongBE(stream) != 0)
        return ZOV_NOT_THIS_FORMAT;
    uint8_t palette[124];
    if (int status = zovReadExactly(stream, palette, sizeof palette))
        return status;
    ZOV_IMAGE_HEADER header = screenHeader(resolutions[code], names[code]);
    return zovLoadRawLines(stream, ctx, header, ZOV_PALETTE_ATARI_STE, 4, palette);
}

// Runs go along the lines, or down the columns of bytes.
static int zovLoadStad(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int lineBytes = 80, lines = 400;
    uint8_t head[7];
    ByteReader in = zovReadHead(stream, head);
    const bool isVertical = in.match("pM86");
    if (!isVertical && !in.match("pM85"))
        return ZOV_NOT_THIS_FORMAT;
    const int runMark = in.u8(), fill = in.u8(), valueMark = in.u8();
    Screen screen = {};
    ZovBuffer coded;
    if (!in.ok())
        return ZOV_READ_ERROR;
    if (int status = zovReadRest(stream, &coded))
        return status;

    ByteReader codes(coded.data(), coded.size());
    int done = 0;
    while (done < screenSize && !codes.atEnd()) {
        int value = codes.u8(), count = 1;
        if (value == runMark) {
            value = fill;
            count = codes.u8() + 1;
        } else if (value == valueMark) {
            value = codes.u8();
            count = codes.u8() + 1;
        }
        for (; count > 0 && done < screenSize; --count, ++done)
            screen[isVertical ? done % lines * lineBytes + done / lines : done] = uint8_t(value);
    }
    ZOV_IMAGE_HEADER header = screenHeader(resolutions[2], "Stad");
    header.xDpi = 75;
    header.compression = ZOV_COMPRESSION_RLE;
    const int status = zovLoadLines(ctx, &header, screen.data(), screen.size(), ZOV_PALETTE_INVERTED);
    return status || (codes.ok() && done == screenSize) ? status : ZOV_READ_ERROR;
}

static int zovLoadDoodleAtari(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (stream->size != screenSize)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = screenHeader(resolutions[2], "Doodle Atari");
    header.xDpi = 75;
    return zovLoadRawLines(stream, ctx, header, ZOV_PALETTE_INVERTED);
}

// Control bytes say how often each word stands; the words go down the columns, plane by plane.
static bool decodeTiny(ByteReader control, ByteReader words, Screen *screen)
{
    constexpr int lines = 200, columns = 20, planes = 4, wordsPerLine = columns * planes, count = screenSize / 2;
    for (int done = 0; done < count;) {
        const int code = int8_t(control.u8());
        const bool isRun = code == 0 || code > 1;
        int length = code < 0 ? -code : code > 1 ? code : control.be16();
        const uint8_t *word = isRun ? words.take(2) : nullptr;
        for (; length > 0 && done < count; --length, ++done) {
            if (!isRun)
                word = words.take(2);
            if (!word || !control.ok())
                return false;
            const int line = done % lines, column = done / lines % columns, plane = done / lines / columns;
            std::copy_n(word, 2, &(*screen)[size_t(2 * (line * wordsPerLine + column * planes + plane))]);
        }
        if (!control.ok() || !words.ok())
            return false;
    }
    return true;
}

static int zovLoadTiny(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[41];
    ByteReader in = zovReadHead(stream, head);
    int code = in.u8();
    if (code > 2) {
        code -= 3;
        in.skip(4);
    }
    const uint8_t *palette = in.take(stPaletteSize);
    const int controlSize = in.be16(), wordCount = in.be16();
    if (!in.ok() || code > 2)
        return ZOV_NOT_THIS_FORMAT;
    ZovBuffer control, words;
    zovSeek(stream, int64_t(in.offset()));
    if (zovReadBlock(stream, controlSize, &control) || zovReadBlock(stream, 2 * wordCount, &words))
        return ZOV_READ_ERROR;
    Screen screen = {};
    const bool whole = decodeTiny({ control.data(), control.size() }, { words.data(), words.size() }, &screen);
    ZOV_IMAGE_HEADER header = screenHeader(resolutions[code], "Tiny");
    header.compression = ZOV_COMPRESSION_RLE;
    const int status = zovLoadLines(ctx, &header, screen.data(), screen.size(), stPaletteFlags(palette), 4, palette);
    return status || whole ? status : ZOV_READ_ERROR;
}

// Cells of four bytes, each with a count, go down the columns.
static int zovLoadZzRough(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int cellSize = 4, lines = 200, columns = 40, mostCells = 8000;
    uint8_t head[12];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("(c)T.QUILLON") && !in.match("(c)F.MARCHAL"))
        return ZOV_NOT_THIS_FORMAT;
    int cells = 0, c;
    while ((c = getc_unlocked(stream->file)) != '\r') {
        if (c == EOF || cells > mostCells)
            return ZOV_NOT_THIS_FORMAT;
        if (c >= '0' && c <= '9')
            cells = 10 * cells + c - '0';
    }
    if (cells > mostCells)
        return ZOV_NOT_THIS_FORMAT;
    getc_unlocked(stream->file);
    ZovBuffer block;
    if (int status = zovReadBlock(stream, stPaletteSize + uint64_t(cells) * (1 + cellSize), &block))
        return status;

    const uint8_t *counts = block.data() + stPaletteSize, *cell = counts + cells;
    Screen screen = {};
    int done = 0;
    for (int i = 0; i < cells; ++i, cell += cellSize) {
        for (int left = counts[i]; left > 0 && done < lines * columns; --left, ++done)
            std::copy_n(
                cell, cellSize, &screen[size_t(done % lines * lowResolution.lineBytes() + done / lines * cellSize)]);
    }
    ZOV_IMAGE_HEADER header = screenHeader(lowResolution, "ZZ Rough");
    header.compression = ZOV_COMPRESSION_RLE;
    return zovLoadLines(ctx, &header, screen.data(), screen.size(), stPaletteFlags(block.data()), 4, block.data());
}

static const ZOV_FORMAT rows[] = {
    { "degas", "Degas & Degas Elite", "pi1,pc1,pi2,pc2,pi3,pc3,pi4,pi5,pi6", ZOV_FORMAT_TELLS_ALL, zovLoadDegas,
        zovSaveDegas, zovGetDegasTypes },
    { "neo", "Neochrome (ST & TT)", "neo", 0, zovLoadNeochrome },
    { "artdir", "Art Director", "art", 0, zovLoadArtDirector },
    { "dali", "Dali Raw", "sd0,sd1,sd2", ZOV_FORMAT_PROBED, zovLoadDali },
    { "stad", "Stad", "pic,pac,seq", ZOV_FORMAT_PROBED, zovLoadStad },
    { "doodle", "Doodle Atari", "doo", 0, zovLoadDoodleAtari },
    { "tiny", "Tiny", "tny,tn1,tn2,tn3", 0, zovLoadTiny },
    { "zzrough", "ZZ Rough", "rgh", ZOV_FORMAT_PROBED, zovLoadZzRough },
};
static const ZovFormatFamily family(rows);
