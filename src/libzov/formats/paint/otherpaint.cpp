// Plain rasters of paint, puzzle and studio programs and of telephones.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/lines.h"

#include <QString>

#include <algorithm>
#include <string>
#include <vector>

static int zovLoadAbilityPhotopaint(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int signatureSize = 21;
    constexpr std::string_view signatures[]
        = { "MXPaintPro-TomSelvari", "MXPaintPro-NickAvrion", std::string_view("MXPaint-TomSelvarino\0", signatureSize),
              std::string_view("MXPaint-NickAvrionov\0", signatureSize) };
    char mark[signatureSize];
    if (zovRead(mark, 1, sizeof mark, stream) != sizeof mark
        || std::find(std::begin(signatures), std::end(signatures), std::string_view(mark, sizeof mark))
            == std::end(signatures))
        return ZOV_NOT_THIS_FORMAT;
    zovSkip(stream, 12);
    const uint64_t thumbWidth = zovReadLongLE(stream), thumbHeight = zovReadLongLE(stream);
    if (thumbWidth * thumbHeight > uint64_t(stream->size))
        return ZOV_READ_ERROR;
    zovSkip(stream, int64_t(thumbWidth * thumbHeight * 4 + 40));
    const uint32_t dpi = zovReadLongLE(stream), width = zovReadLongLE(stream), height = zovReadLongLE(stream);
    const uint32_t layers = zovReadLongLE(stream);
    zovSkip(stream, 8 + 16);
    if (!layers)
        return zovLoadRefuse(ctx, "APX : No layer !");
    for (uint32_t i = 0; i < layers && zovBytesLeft(stream) > 0; ++i) {
        zovSkip(stream, 16);
        zovSkip(stream, int64_t(zovReadLongLE(stream)) + 12);
    }
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 32, "Ability Photopaint Image");
    header.flags = ZOV_LINE_BGRA;
    header.origin = ZOV_ORIGIN_BOTTOM;
    header.xDpi = header.yDpi = int(std::min(dpi, 65535u));
    return zovLoadRawLinesAt(stream, ctx, header, zovTell(stream));
}

static int zovLoadIrisGraphics(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBytesAt(stream, 0, std::string_view("\xF8\0\x82\0", 4)) || !zovHasBytesAt(stream, 16, " "))
        return ZOV_NOT_THIS_FORMAT;
    zovSeek(stream, 12);
    const int width = zovReadWordLE(stream), height = zovReadWordLE(stream);
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 32, "Iris Graphics");
    header.flags = ZOV_LINE_CMYK;
    header.colorModel = ZOV_MODEL_CMYK;
    return zovLoadRawLinesAt(stream, ctx, header, 4 * int64_t(width) + 266);
}

static int zovLoadEclipse(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int tileSide = 256, tilesStart = 4096;
    if (!zovHasBytesAt(stream, 0, std::string_view("\x07\x28\0\x01", 4)))
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t width = zovReadLongBE(stream), height = zovReadLongBE(stream);
    const bool isCmyk = zovHasBytesAt(stream, 131, "\xFF");
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 32, "Eclipse");
    header.flags = isCmyk ? ZOV_LINE_CMYK : ZOV_LINE_REVERSED | ZOV_LINE_ALPHA_MAY_BE_UNUSED;
    header.colorModel = isCmyk ? ZOV_MODEL_CMYK : ZOV_MODEL_RGB;
    header.origin = ZOV_ORIGIN_BOTTOM;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    std::vector<uint8_t> tile(4 * tileSide * tileSide);
    int status = zovSeek(stream, tilesStart) ? ZOV_OK : ZOV_READ_ERROR;
    for (int top = 0; top < header.height && !status; top += tileSide) {
        for (int left = 0; left < header.width && !status; left += tileSide) {
            status = zovReadExactly(stream, tile.data(), tile.size());
            for (size_t i = 0; isCmyk && i < tile.size(); i += 4)
                std::reverse(tile.begin() + ptrdiff_t(i), tile.begin() + ptrdiff_t(i) + 4);
            if (!status)
                status = zovLoadPutBlock(ctx, tile.data(), 4 * tileSide, 0, top,
                    std::min(tileSide, header.height - top), left, std::min(tileSide, header.width - left));
        }
    }
    zovLoadEnd(ctx);
    return status;
}

static int zovLoadMultigen(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int textSize = 72, paletteSize = 768;
    char text[textSize + 1] = {};
    if (zovRead(text, 1, textSize, stream) != textSize)
        return ZOV_NOT_THIS_FORMAT;
    int numbers[8] = {};
    if (std::sscanf(text, "%d %d %d %d %d %d %d %d", numbers, numbers + 1, numbers + 2, numbers + 3, numbers + 4,
            numbers + 5, numbers + 6, numbers + 7)
            != 8
        || numbers[1] != paletteSize || numbers[5] < 1 || numbers[5] > ZOV_MAX_SIDE || numbers[6] < 1
        || stream->size < int64_t(numbers[5]) * numbers[6] + paletteSize)
        return ZOV_NOT_THIS_FORMAT;
    uint8_t palette[paletteSize] = {};
    zovRead(palette, 1, sizeof palette, stream);
    ZOV_IMAGE_HEADER header = zovImageHeader(numbers[5], numbers[6], 8, "AT&T Multigen");
    return zovLoadRawLinesAt(stream, ctx, header, textSize + paletteSize, ZOV_PALETTE_PLANAR, palette);
}

static int hexDigit(int letter)
{
    return (letter <= 0x40 ? letter - 48 : letter <= 0x60 ? letter - 55 : letter - 87) & 15;
}

static int zovLoadCiscoIpPhone(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr size_t longestTag = 63;
    char start[20] = {};
    if (zovRead(start, 1, 19, stream) != 19 || zovStrICmp(start, "<CiscoIPPhoneImage>") != 0)
        return ZOV_NOT_THIS_FORMAT;
    int width = 0, height = 0;
    std::string tag;
    for (int c; (c = getc_unlocked(stream->file)) != EOF;) {
        if (c == '\r' || c == '\n')
            continue;
        tag += char(c);
        const bool ends = c == '>';
        if (ends && tag.find("<Data>") != std::string::npos)
            break;
        if (ends && tag.find("<Width>") != std::string::npos)
            zovReadDecimal(stream, &width);
        if (ends && tag.find("<Height>") != std::string::npos)
            zovReadDecimal(stream, &height);
        if (ends || tag.size() == longestTag)
            tag.clear();
    }
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 2, "Cisco IP Phone");
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const auto digit = [stream] {
        int c = getc_unlocked(stream->file);
        while (c == '\r' || c == '\n' || c == ' ' || c == '\t')
            c = getc_unlocked(stream->file);
        return c;
    };
    const int status = zovFillLines(ctx, [&](int, uint8_t *line) -> int {
        for (int i = 0; i < header.bytesPerPlane; ++i) {
            const int first = digit(), second = digit();
            if (second == EOF || second == '<' || first == '<')
                return ZOV_READ_ERROR;
            const int high = hexDigit(first), low = hexDigit(second);
            line[i] = uint8_t((low & 3) << 6 | low >> 2 << 4 | (high & 3) << 2 | high >> 2);
        }
        return ZOV_OK;
    });
    zovLoadEnd(ctx);
    return status;
}

static int zovLoadPuzzle(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t start[9];
    ByteReader in(start, zovRead(start, 1, sizeof start, stream));
    const uint64_t width = in.be32(), height = in.be32();
    const int count = in.u8(), colors = count ? count : 256;
    if (!in.ok() || width < 1 || width > ZOV_MAX_SIDE || height > ZOV_MAX_SIDE
        || uint64_t(stream->size) != 3 * uint64_t(colors) + width * height + sizeof start)
        return ZOV_NOT_THIS_FORMAT;
    uint8_t palette[256][3] = {};
    zovRead(palette, 3, size_t(colors), stream);
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 8, "Puzzle");
    return zovLoadRawLinesAt(stream, ctx, header, zovTell(stream), ZOV_PALETTE_RGB, palette);
}

// The file begins with its own name.
static int zovLoadPixelPower(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[84];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    QString name;
    for (int i = 0; i < 16; ++i)
        name += QChar(in.le16());
    name.truncate(name.indexOf(QChar(0)) < 0 ? name.size() : name.indexOf(QChar(0)));
    const QString path = QString::fromUtf8(stream->path);
    if (name.isEmpty() || path.section('/', -1).compare(name, Qt::CaseInsensitive) != 0)
        return ZOV_NOT_THIS_FORMAT;
    in.seek(64);
    const uint32_t mode = in.be32();
    in.seek(76);
    const uint32_t width = in.be32(), height = in.be32();
    if (!in.ok() || mode > 2)
        return ZOV_NOT_THIS_FORMAT;
    static constexpr int bits[] = { 32, 24, 8 };
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), bits[mode], "Pixel Power Collage");
    header.flags = mode == 2 ? 0 : ZOV_LINE_REVERSED;
    return zovLoadRawLinesAt(stream, ctx, header, 128);
}

static int zovLoadIss(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[26];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    if (!in.match("3KCBIMSP") || !in.skip(2))
        return ZOV_NOT_THIS_FORMAT;
    const int kind = in.be16();
    in.skip(6);
    const uint32_t height = in.be32(), width = in.be32();
    if (!in.ok() || (kind != 1 && kind != 2) || width > ZOV_MAX_SIDE)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), kind == 1 ? 1 : 8, "ISS");
    header.bytesPerPlane = int32_t(kind == 1 ? (width + 255) / 256 * 32 : width);
    return zovLoadRawLinesAt(stream, ctx, header, 512, ZOV_PALETTE_INVERTED);
}

static int zovLoadInterleaf(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int dataStart = 31, trueColor = 32;
    if (!zovHasBytesAt(stream, 0, std::string_view("\x89OPS\0", 5)) || !zovSeek(stream, 18))
        return ZOV_NOT_THIS_FORMAT;
    const int width = zovReadWordBE(stream), height = zovReadWordBE(stream), planes = zovReadWordBE(stream) / 8;
    const int kind = zovReadWordBE(stream);
    if (planes < 1 || planes > 4 || !width)
        return ZOV_NOT_THIS_FORMAT;
    const bool isMapped = planes == 1 && kind != trueColor;
    uint8_t palette[768] = {};
    zovSeek(stream, dataStart);
    if (isMapped)
        zovRead(palette, 1, sizeof palette, stream);
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "Interleaf");
    header.planes = int16_t(planes);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int, uint8_t *line) {
        const int read = zovReadExactly(stream, line, size_t(planes) * width);
        zovSkip(stream, width % 2 * planes);
        return read;
    });
    zovLoadEnd(ctx, ZOV_PALETTE_PLANAR, 8, isMapped ? palette : nullptr);
    return status;
}

static int zovLoadPortrait(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int side = 512;
    if (stream->size != 3 * side * side)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(side, side, 8, "Portrait");
    header.planes = 3;
    header.flags = ZOV_LINE_SEPARATE_PLANES;
    return zovLoadRawLinesAt(stream, ctx, header, 0);
}

namespace {

struct KissCel {
    int width = 0, height = 0, bits = 4;
    int64_t pixels = 4, palette = 0;
};

} // namespace

static bool readKissHeader(ZOV_STREAM *stream, KissCel *cel)
{
    uint8_t bytes[12] = {};
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    if (in.match("KiSS")) {
        in.skip(1);
        cel->bits = in.u8();
        in.skip(2);
        cel->width = in.le16();
        cel->height = in.le16();
        cel->pixels = 32;
        return cel->bits == 4 || cel->bits == 8 || cel->bits == 32;
    }
    if (in.match("\x19\x91")) {
        cel->width = in.le16();
        cel->height = in.le16();
        cel->bits = 8;
        cel->palette = 32;
        cel->pixels = 800;
        return stream->size == int64_t(cel->width) * cel->height + 800;
    }
    cel->width = in.le16();
    cel->height = in.le16();
    const int64_t least = int64_t((cel->width * 4 + 7) / 8) * cel->height;
    return in.ok() && stream->size >= least && stream->size <= least + 256;
}

// Several cels share the colours of one file.
static bool readKissPalette(const ZOV_STREAM *cel, int bits, uint8_t (*palette)[3])
{
    const ZovStreamPtr file(zovOpenCompanionStream(cel, "kcf"));
    uint8_t bytes[32 + 768] = {};
    ByteReader in(bytes, file ? zovRead(bytes, 1, sizeof bytes, file.get()) : 0);
    if (!in.match("KiSS") || !in.skip(1) || bits > 8)
        return false;
    const int colorBits = in.u8();
    in.seek(32);
    for (int i = 0; i < 256 && i < 1 << bits; ++i) {
        if (colorBits == 12) {
            const int first = in.u8(), second = in.u8();
            palette[i][0] = uint8_t(first >> 4 << 4);
            palette[i][1] = uint8_t((second & 15) << 4);
            palette[i][2] = uint8_t((first & 15) << 4);
        } else {
            in.read(palette[i], 3);
        }
    }
    return true;
}

static int zovLoadKissCel(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    KissCel cel;
    if (!readKissHeader(stream, &cel))
        return ZOV_NOT_THIS_FORMAT;
    uint8_t palette[256][3] = {};
    bool hasPalette = cel.palette != 0;
    if (hasPalette) {
        zovSeek(stream, cel.palette);
        zovRead(palette, 1, sizeof palette, stream);
    } else {
        hasPalette = readKissPalette(stream, cel.bits, palette);
    }
    ZOV_IMAGE_HEADER header = zovImageHeader(cel.width, cel.height, cel.bits, "KiSS Cel");
    header.flags = cel.bits == 32 ? ZOV_LINE_BGRA : 0;
    return zovLoadRawLinesAt(stream, ctx, header, cel.pixels, ZOV_PALETTE_RGB, hasPalette ? palette : nullptr);
}

static int zovLoadPabx(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    char text[129];
    int width = 0, height = 0, colors = 0;
    if (!zovHasBytesAt(stream, 0, "PIX ") || !zovSeek(stream, 0) || !zovReadLine(text, sizeof text, stream)
        || std::sscanf(text, "PIX %d %d %d", &width, &height, &colors) != 3 || colors < 1 || colors > 255 || width < 1
        || width > stream->size)
        return ZOV_NOT_THIS_FORMAT;
    uint8_t palette[256][3] = {}, indices[256];
    std::fill_n(indices, 256, uint8_t(colors));
    for (int i = 0; i < colors; ++i) {
        char key;
        unsigned red, green, blue;
        if (!zovReadLine(text, sizeof text, stream)
            || std::sscanf(text, "%c #%4x%4x%4x", &key, &red, &green, &blue) != 4)
            return ZOV_READ_ERROR;
        palette[i][0] = uint8_t(red);
        palette[i][1] = uint8_t(green);
        palette[i][2] = uint8_t(blue);
        if (indices[uint8_t(key)] == colors)
            indices[uint8_t(key)] = uint8_t(i);
    }
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, zovBitsForColors(colors), "PABX background");
    header.flags = ZOV_LINE_BYTE_PER_PIXEL;
    header.bytesPerPlane = width;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int, uint8_t *line) {
        const int read = zovReadExactly(stream, line, size_t(width));
        for (int x = 0; x < width; ++x)
            line[x] = indices[line[x]];
        int end = getc_unlocked(stream->file);
        if (end == '\r')
            end = getc_unlocked(stream->file);
        return read;
    });
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, palette);
    return status;
}

static int zovSavePabx(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    constexpr std::string_view keys = "`.#abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789";
    constexpr int mostColors = 64;
    if (ctx->sourceType == ZOV_TRUE_COLOR || ctx->colorsUsed > mostColors)
        return ZOV_TYPE_NOT_WRITABLE;
    ZOV_SAVE_HEADER header = zovIndexedSaveHeader(8);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        const int colors = ctx->colorsUsed;
        zovPrintf(stream, "PIX %d %d %d\n", ctx->width, ctx->height, colors);
        for (int i = 0; i < colors; ++i) {
            const uint8_t *color = header.palette + 3 * i;
            zovPrintf(stream, "%c #%02x%02x%02x%02x%02x%02x\n", keys[size_t(i)], color[0], color[0], color[1], color[1],
                color[2], color[2]);
        }
        return zovForEachLine(ctx, header, [&](const uint8_t *line) {
            std::string text;
            for (int x = 0; x < ctx->width; ++x)
                text += keys[std::min<size_t>(line[x], mostColors)];
            text += '\n';
            return zovWrite(text.data(), text.size(), stream) ? ZOV_OK : ZOV_WRITE_ERROR;
        });
    });
}

static void zovPabxSaveTypes(ZOV_SAVE_TYPE *types)
{
    types[0].type = ZOV_COLORS;
    types[0].colors = 64;
}

static int zovLoadPhotoFiltre(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int headerEnd = 294;
    if (!zovHasBytesAt(stream, 0, "PhotoFiltre Image") || !zovSkip(stream, 1))
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t width = zovReadLongLE(stream), height = zovReadLongLE(stream);
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 24, "Photo Filtre Studio");
    header.flags = ZOV_LINE_REVERSED;
    zovSeek(stream, headerEnd);
    const int64_t first = headerEnd + std::max<int64_t>(zovReadLongLE(stream), 4);
    zovSeek(stream, first + 4);
    const int64_t second = zovReadLongLE(stream);
    return zovLoadRawLinesAt(stream, ctx, header, first + 8 + second + 46);
}

static int zovLoadJigsaw(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[30];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    if (!in.match("JG"))
        return ZOV_NOT_THIS_FORMAT;
    in.seek(18);
    const int width = in.le16();
    in.seek(22);
    const int height = in.le16();
    in.seek(28);
    const int bits = in.le16();
    if (bits != 8 && bits != 24 && bits != 32)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, bits, "JIGSAW");
    header.flags = bits == 32 ? ZOV_LINE_BGRA : bits == 24 ? ZOV_LINE_REVERSED : 0;
    header.origin = ZOV_ORIGIN_BOTTOM;
    return zovLoadRawLinesAt(stream, ctx, header, 54);
}

static const ZOV_FORMAT rows[] = {
    { "apx", "Ability Photopaint Image", "apx", ZOV_FORMAT_PROBED, zovLoadAbilityPhotopaint },
    { "iris", "Iris Graphics", "iris", ZOV_FORMAT_PROBED, zovLoadIrisGraphics },
    { "tile", "Eclipse", "tile", ZOV_FORMAT_PROBED, zovLoadEclipse },
    { "icn", "AT&T multigen", "icn", 0, zovLoadMultigen },
    { "cip", "Cisco IP Phone", "cip", 0, zovLoadCiscoIpPhone },
    { "pzl", "Puzzle", "pzl", 0, zovLoadPuzzle },
    { "pixp", "Pixel Power Collage", "ib7,i17,i18,if9", 0, zovLoadPixelPower },
    { "iss", "ISS", "iss", ZOV_FORMAT_PROBED, zovLoadIss },
    { "iimg", "Interleaf", "iimg", ZOV_FORMAT_PROBED, zovLoadInterleaf },
    { "cvp", "Portrait", "cvp", 0, zovLoadPortrait },
    { "cel", "Kiss Cel", "cel", 0, zovLoadKissCel },
    { "pabx", "PABX background", "pix", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadPabx, zovSavePabx,
        zovPabxSaveTypes },
    { "pfi", "Photo Filtre Studio", "pfi", ZOV_FORMAT_PROBED, zovLoadPhotoFiltre },
    { "jig", "Jigsaw", "jig", 0, zovLoadJigsaw },
};
static const ZovFormatFamily family(rows);
