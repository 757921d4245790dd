// Pictures of Commodore 64 paint programs: the machine's bitmap and colours, which each program
// saves in an order of its own behind the address where they belong.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/retro/c64.h"

#include <array>
#include <string>
#include <utility>
#include <vector>

const uint8_t zovC64Palette[48] = { 0x00, 0x00, 0x00, 0xFF, 0xFF, 0xFF, 0x68, 0x37, 0x2B, 0x70, 0xA4, 0xB2, 0x6F, 0x3D,
    0x86, 0x58, 0x8D, 0x43, 0x35, 0x28, 0x79, 0xB8, 0xC7, 0x6F, 0x6F, 0x4F, 0x25, 0x43, 0x39, 0x00, 0x9A, 0x67, 0x59,
    0x44, 0x44, 0x44, 0x6C, 0x6C, 0x6C, 0x9A, 0xD2, 0x84, 0x6C, 0x5E, 0xB5, 0x95, 0x95, 0x95 };

namespace {

// Offsets in the file
struct C64Layout {
    int bitmap;
    int screen;            // two colours for each cell
    int colors;            // a third one; 0: two colours at full width
    int background;        // one colour for the whole picture; -1: black
    bool oneColor = false; // `colors` is a single byte
};

struct C64Format {
    const char *shortName, *name, *extensions, *description;
    int size, address;
    C64Layout layout;
    uint32_t flags = 0;
};

constexpr C64Format formats[] = {
    { "a64", "Artist 64", "a64", "Artist 64", 10242, 0x4000, { 2, 8194, 9218, 10241 } },
    { "pi", "Blazing Paddles", "pi", "Blazing Paddles", 10242, 0xA000, { 2, 8194, 9218, 8066 } },
    { "cdu", "CDU Paint", "cdu", "CDU Paint", 10277, 0x7EEF, { 275, 8275, 9275, 10275 } },
    { "che", "Cheese", "che", "Cheese", 20482, 0x8000, { 2, 16898, 18434, 20479 } },
    { "dol", "DolphinEd", "dol", "DolphinEd", 10242, 0x5800, { 2050, 1026, 2, 2026 } },
    { "drz", "Draz Paint", "drz", "Draz Paint", 10051, 0x5800, { 2050, 1026, 2, 10050 } },
    { "fpt", "Face Painter", "fpt", "FacePainter", 10004, 0x4000, { 2, 8002, 9002, 10002 } },
    { "cwg", "CreateWithGarfield", "cwg", "CreateWithGarfield", 10007, 0x8000, { 2, 8002, 9002, 10002 } },
    { "gig", "GigaPaint Multi", "gig", "GigaPaint Multi", 10003, 0x6000, { 2, 8002, 9002, 10002 }, ZOV_FORMAT_PROBED },
    { "hed", "Hi-Eddi", "hed", "Hi-Eddi", 9218, 0x2000, { 2, 8194, 0, -1 } },
    { "cish", "Image System (Hires)", "ish", "Image System (Hires)", 9194, 0x4000, { 2, 8194, 0, -1 } },
    { "ciph", "InterPaint (Hires)", "iph", "Interpaint (Hires)", 9002, 0x4000, { 2, 8002, 0, -1 } },
    { "cism", "Image System (Multicolor)", "ism", "Image System (Multicolor)", 10218, 0x3C00, { 1026, 9218, 2, 9217 } },
    { "mil", "Micro Illustrator Uncompressed", "mil", "Micro Illustrator Uncompressed", 10022, 0x18DC,
        { 2022, 22, 1022, 8 } },
    { "pmg", "Paint Magic", "pmg", "Paint Magic", 9332, 0x3F8E, { 116, 8308, 8119, 8116, true } },
    { "p64", "Picasso 64", "p64", "Picasso 64", 10050, 0x1800, { 2050, 1026, 2, 2049 } },
    { "rp", "Rainbow Painter", "rp", "Rainbow Painter", 10242, 0x5C00, { 1026, 2, 9218, -1 } },
    { "sar", "Saracen Paint", "sar", "Saracen Paint", 10018, 0x7800, { 1026, 2, 9218, 1010 } },
    { "vid", "Vidcom 64", "vid", "Vidcom 64", 10050, 0x5800, { 2050, 1026, 2, 2026 } },
};

constexpr C64Layout koalaLayout = { 2, 8002, 9002, 10002 };
constexpr C64Layout unpackedKoala = { 0, 8000, 9000, 10000 };
constexpr C64Layout doodleLayout = { 1026, 2, 0, -1 };

} // namespace

// What lies beyond the file reads as 0.
static int zovDecodeC64Bitmap(
    ZOV_LOAD_CONTEXT *ctx, const uint8_t *data, size_t size, const C64Layout &layout, const char *description)
{
    const auto at = [=](int offset) -> int { return size_t(offset) < size ? data[offset] : 0; };
    const int background = layout.background < 0 ? 0 : at(layout.background) & 15;
    ZOV_IMAGE_HEADER header = zovImageHeader(zovC64Width, zovC64Height, 4, description);
    header.flags = ZOV_LINE_BYTE_PER_PIXEL;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int y, uint8_t *buffer) {
        for (int column = 0; column < zovC64CellsPerRow; ++column) {
            const int cell = zovC64CellAt(column, y), pixels = at(layout.bitmap + cell * 8 + y % 8);
            const int screen = at(layout.screen + cell);
            const int third = layout.colors ? at(layout.colors + (layout.oneColor ? 0 : cell)) & 15 : 0;
            const int colors[] = { background, screen >> 4, screen & 15, third };
            for (int bit = 7; bit >= 0; --bit) {
                if (layout.colors)
                    *buffer++ = uint8_t(colors[pixels >> (bit & ~1) & 3]);
                else
                    *buffer++ = uint8_t(colors[pixels >> bit & 1 ? 1 : 2]);
            }
        }
        return ZOV_OK;
    });
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, zovC64Palette);
    return status;
}

static int zovLoadC64Fixed(
    ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description, int size, int address, const C64Layout &layout)
{
    if (stream->size != size || zovReadWordLE(stream) != address)
        return ZOV_NOT_THIS_FORMAT;
    ZovBuffer file;
    zovSeek(stream, 0);
    if (int status = zovReadRest(stream, &file))
        return status;
    return zovDecodeC64Bitmap(ctx, file.data(), file.size(), layout, description);
}

template <size_t Index>
static int loadFixed(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr const C64Format &format = formats[Index];
    return zovLoadC64Fixed(stream, ctx, format.description, format.size, format.address, format.layout);
}

// One program's files also come in a longer form.
static int loadSaracen(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return zovLoadC64Fixed(
        stream, ctx, "Saracen Paint", stream->size == 10219 ? 10219 : 10018, 0x7800, { 1026, 2, 9218, 1010 });
}

static int loadDoodle(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int address = zovReadWordLE(stream);
    const bool isDoodle = (stream->size == 9218 && address == 0x1C00)
        || ((stream->size == 9218 || stream->size == 9344) && address == 0x5C00);
    zovSeek(stream, 0);
    return isDoodle ? zovLoadC64Fixed(stream, ctx, "Doodle C64", int(stream->size), address, doodleLayout)
                    : ZOV_NOT_THIS_FORMAT;
}

static int loadKoala(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description)
{
    const int address = zovReadWordLE(stream);
    if ((stream->size != 10003 && stream->size != 10006 && stream->size != 10008)
        || (address != 0 && address != 0x2000 && address != 0x4000 && address != 0x4400 && address != 0x6000))
        return ZOV_NOT_THIS_FORMAT;
    zovSeek(stream, 0);
    return zovLoadC64Fixed(stream, ctx, description, int(stream->size), address, koalaLayout);
}

static int loadArtStudio(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (stream->size == 9009)
        return zovLoadC64Fixed(stream, ctx, "Art Studio", 9009, 0x2000, { 2, 8002, 0, -1 });
    return zovLoadC64Fixed(stream, ctx, "Advanced Art Studio", 10018, 0x2000, { 2, 8002, 9018, 9003 });
}

namespace {

// A mark is followed by a value and a count, or the other way round.
struct C64Packing {
    int address;
    uint8_t mark;
    bool countFirst;
    size_t size; // unpacked
    C64Layout layout;
};

} // namespace

static int loadPacked(
    ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description, const C64Packing &packing, size_t needed)
{
    if (zovReadWordLE(stream) != packing.address)
        return ZOV_NOT_THIS_FORMAT;
    ZovBuffer file;
    if (int status = zovReadRest(stream, &file))
        return status;
    ByteReader in(file.data(), file.size());
    std::vector<uint8_t> screen;
    while (!in.atEnd() && screen.size() < packing.size) {
        uint8_t value = in.u8(), count = 1;
        if (value == packing.mark) {
            value = in.u8();
            count = in.u8();
            if (packing.countFirst)
                std::swap(value, count);
        }
        screen.insert(screen.end(), count, value);
    }
    const int status = zovDecodeC64Bitmap(ctx, screen.data(), screen.size(), packing.layout, description);
    return status || screen.size() >= needed ? status : ZOV_READ_ERROR;
}

static int loadPackedKoala(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return loadPacked(stream, ctx, "Koala Paint (Compressed)", { 0x6000, 0xFE, false, 10001, unpackedKoala }, 10001);
}

static int loadPackedDoodle(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return loadPacked(stream, ctx, "Doodle C64 (Compressed)", { 0x5C00, 0xFE, false, 9024, { 1024, 0, 0, -1 } }, 9024);
}

static int loadAmica(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return loadPacked(stream, ctx, "Amica Paint", { 0x4000, 0xC2, true, 10257, unpackedKoala }, 10001);
}

// The bitmap alone, in black and white
static int zovLoadC64BitmapOnly(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description, int size,
    int address, bool setBitsAreBlack = false)
{
    if (stream->size != size || zovReadWordLE(stream) != address)
        return ZOV_NOT_THIS_FORMAT;
    uint8_t bitmap[8000];
    if (int status = zovReadExactly(stream, bitmap, sizeof bitmap))
        return status;
    ZOV_IMAGE_HEADER header = zovImageHeader(zovC64Width, zovC64Height, 1, description);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int y, uint8_t *buffer) {
        for (int column = 0; column < zovC64CellsPerRow; ++column)
            buffer[column] = bitmap[zovC64CellAt(column, y) * 8 + y % 8];
        return ZOV_OK;
    });
    zovLoadEnd(ctx, setBitsAreBlack ? ZOV_PALETTE_INVERTED : 0);
    return status;
}

static const ZOV_FORMAT rows[] = {
    { "dd", "Doodle C64", "dd", 0, loadDoodle },
    { "koa", "Koala Paint", "koa,kla", 0,
        [](auto *stream, auto *ctx) { return loadKoala(stream, ctx, "Koala Paint"); } },
    { "cipt", "InterPaint (Multicolor)", "ipt", 0,
        [](auto *stream, auto *ctx) { return loadKoala(stream, ctx, "InterPaint Multicolor"); } },
    { "rpm", "RunPaint (Multicolor)", "rpm", 0,
        [](auto *stream, auto *ctx) { return loadKoala(stream, ctx, "RunPaint Multicolor"); } },
    { "ocp", "Advanced Art Studio", "ocp,art,pic", 0, loadArtStudio },
    { "gg", "Koala Paint (Compressed)", "gg", 0, loadPackedKoala },
    { "jj", "Doodle C64 (Compressed)", "jj", 0, loadPackedDoodle },
    { "ami", "Amica Paint", "ami,[b]", 0, loadAmica },
    { "fgs", "Fun Graphics Machine Hires", "fgs", 0,
        [](auto *stream, auto *ctx) {
            return zovLoadC64BitmapOnly(stream, ctx, "Fun Graphics Machine Hires", 8002, 0x2000);
        } },
    { "gcd", "Gigacad (Hires)", "gcd", 0,
        [](auto *stream, auto *ctx) { return zovLoadC64BitmapOnly(stream, ctx, "Gigacad Hires", 8194, 0x2000); } },
    { "mon", "Mono Magic", "mon", 0,
        [](auto *stream, auto *ctx) { return zovLoadC64BitmapOnly(stream, ctx, "Mono Magic", 8194, 0x2000); } },
    { "hir", "Hires C64", "hir,hbm", 0,
        [](auto *stream, auto *ctx) { return zovLoadC64BitmapOnly(stream, ctx, "Hires C64", 8002, 0x2000); } },
    { "gih", "GigaPaint Hi-res", "gih", 0,
        [](auto *stream, auto *ctx) {
            return zovLoadC64BitmapOnly(stream, ctx, "GigaPaint Hi-res", 8002, 0x6000, true);
        } },
};
static const ZovFormatFamily family(rows);

template <typename Indices>
struct FixedRows;
template <size_t... Index>
struct FixedRows<std::index_sequence<Index...>> {
    static constexpr ZOV_FORMAT rows[]
        = { { formats[Index].shortName, formats[Index].name, formats[Index].extensions, formats[Index].flags,
            std::string_view(formats[Index].shortName) == "sar" ? loadSaracen : loadFixed<Index> }... };
};
static const ZovFormatFamily fixedFamily(FixedRows<std::make_index_sequence<std::size(formats)>>::rows);
