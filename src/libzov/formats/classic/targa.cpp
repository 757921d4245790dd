// Truevision Targa. It has no signature, so every field of the header has to make sense.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/runlength.h"
#include "libzov/formats/sharedreaders.h"

#include <algorithm>
#include <string>

namespace {

enum TargaKind { Mapped = 1, TrueColor = 2, Grey = 3, CodedFlag = 8 };
constexpr int rightToLeftFlag = 0x10, topDownFlag = 0x20;

struct TargaHeader {
    int idLength, hasMap, type, firstEntry, entryCount, entryBits, left, top, width, height, bits, descriptor;

    int kind() const { return type & ~CodedFlag; }
    bool isValid() const;
};

} // namespace

static bool isColorDepth(int bits)
{
    return bits == 15 || bits == 16 || bits == 24 || bits == 32;
}

bool TargaHeader::isValid() const
{
    if (hasMap > 1 || (hasMap && !isColorDepth(entryBits)) || !width || !height || descriptor & 0xC0)
        return false;
    switch (kind()) {
    case Mapped:
        return hasMap && entryCount && bits == 8;
    case TrueColor:
        return isColorDepth(bits);
    case Grey:
        return bits == 8 || bits == 16 || (bits == 1 && type == Grey);
    default:
        return false;
    }
}

// As B, G, R, A.
static int readColorMap(ZOV_STREAM *stream, const TargaHeader &tga, uint8_t (*palette)[4])
{
    ZovBuffer map;
    if (int status = zovReadBlock(stream, tga.hasMap * tga.entryCount * ((tga.entryBits + 7) / 8), &map))
        return status;
    ByteReader in(map.data(), map.size());
    for (int i = tga.firstEntry; i < 256 && !in.atEnd(); ++i) {
        palette[i][3] = 255;
        if (tga.entryBits > 16) {
            in.read(palette[i], tga.entryBits / 8);
            continue;
        }
        const uint16_t color = in.le16();
        for (int channel = 0; channel < 3; ++channel)
            palette[i][channel] = ZovChannelMask(0x1F << 5 * channel).levelOf(color);
    }
    return ZOV_OK;
}

static ZOV_IMAGE_HEADER imageHeaderOf(const TargaHeader &tga, const char *description)
{
    ZOV_IMAGE_HEADER header = zovImageHeader(tga.width, tga.height, tga.bits, description);
    header.origin = int16_t((tga.descriptor & topDownFlag ? 0 : ZOV_ORIGIN_BOTTOM)
        | (tga.descriptor & rightToLeftFlag ? ZOV_ORIGIN_RIGHT : 0));
    header.compression = tga.type & CodedFlag ? ZOV_COMPRESSION_RLE : ZOV_COMPRESSION_NONE;
    if (tga.kind() == Grey && tga.bits == 16) {
        header.bitCount = 8;
        header.components = 2;
    } else if (tga.bits > 8) {
        header.flags = tga.bits == 32 ? ZOV_LINE_BGRA | ZOV_LINE_ALPHA_MAY_BE_UNUSED
            : tga.bits == 24          ? ZOV_LINE_REVERSED
                                      : ZOV_LINE_555;
    }
    return header;
}

// Newer files end with the places of two areas: one with author and comment, the other with what programs like.
// Answers whether this is one.
static bool readAreas(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int footSize = 26, authorSize = 41, commentSize = 324, commentLine = 81;
    const int64_t position = zovTell(stream);
    uint8_t foot[footSize], texts[2 + authorSize + commentSize];
    zovSeek(stream, std::max<int64_t>(stream->size - footSize, 0));
    ByteReader in(foot, zovRead(foot, 1, sizeof foot, stream));
    const uint32_t extension = in.le32(), developer = in.le32();
    const bool isNew = in.match("TRUEVISION-XFILE");
    if (isNew && developer)
        ctx->account.addMetadata();
    if (isNew && extension && zovSeek(stream, extension) && zovRead(texts, sizeof texts, 1, stream) == 1) {
        ByteReader area(texts, sizeof texts);
        area.skip(2);
        for (int size = authorSize; area.left(); size = commentLine) {
            std::string text(area.sub(size).cString());
            text.erase(text.find_last_not_of(' ') + 1);
            if (!text.empty())
                zovAddComment(ctx, ((ctx->comment ? "\n" : "") + text).c_str());
        }
    }
    zovSeek(stream, position);
    return isNew;
}

int zovReadTarga(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description)
{
    uint8_t bytes[18];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    const TargaHeader tga = { in.u8(), in.u8(), in.u8(), in.le16(), in.le16(), in.u8(), in.le16(), in.le16(), in.le16(),
        in.le16(), in.u8(), in.u8() };
    if (!in.ok() || !tga.isValid())
        return ZOV_NOT_THIS_FORMAT;
    zovReadComment(stream, ctx, tga.idLength);
    const bool endsWithAreas = (ctx->infoOnly || ctx->account.isWanted()) && readAreas(stream, ctx);
    uint8_t palette[256][4] = {};
    if (readColorMap(stream, tga, palette))
        return ZOV_NOT_THIS_FORMAT;

    ZOV_IMAGE_HEADER header = imageHeaderOf(tga, description);
    const int begun = zovLoadBegin(ctx, &header);
    // Plain pixels need not be read to know where they end.
    if (!description && !(tga.type & CodedFlag))
        ctx->account.close(
            stream, endsWithAreas ? stream->size : zovTell(stream) + int64_t(header.bytesPerPlane) * tga.height);
    if (begun)
        return begun;
    ZovPacketReader packets(stream, (tga.bits + 7) / 8);
    const int status = tga.type & CodedFlag
        ? zovFillLines(ctx, [&](int, uint8_t *line) { return packets.read(line, tga.width); })
        : zovReadRawLines(stream, ctx, &header);

    uint8_t opaque[256][3];
    for (int i = 0; i < 256; ++i)
        std::copy_n(palette[i], 3, opaque[i]);
    if (tga.kind() != Mapped)
        zovLoadEnd(ctx);
    else if (tga.entryBits == 32 && std::any_of(palette, palette + 256, [](const uint8_t *entry) { return entry[3]; }))
        zovLoadEnd(ctx, ZOV_PALETTE_BGRA, 8, palette);
    else
        zovLoadEnd(ctx, ZOV_PALETTE_BGR, 8, opaque);
    if (endsWithAreas)
        zovSeek(stream, stream->size);
    return status;
}

static int loadTarga(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return zovReadWithRest(stream, ctx, [](auto *file, auto *load) { return zovReadTarga(file, load, nullptr); });
}

static void zovTargaRleEncode(ZOV_STREAM *stream, const uint8_t *line, int width, int pixelSize)
{
    const auto runStartsAt = [=](int x) {
        return x + 1 < width && std::memcmp(line + x * pixelSize, line + (x + 1) * pixelSize, pixelSize) == 0;
    };
    for (int x = 0, count; x < width; x += count) {
        const bool isRun = runStartsAt(x);
        if (isRun)
            for (count = 2; count < 128 && runStartsAt(x + count - 1); ++count) {}
        else
            for (count = 1; count < 127 && x + count < width && !runStartsAt(x + count); ++count) {}
        zovWriteByte((isRun ? 0x80 : 0) + count - 1, stream);
        zovWrite(line + x * pixelSize, size_t(isRun ? 1 : count) * pixelSize, stream);
    }
}

static bool storesInTarga(const ZOV_METADATA_BLOCK &block)
{
    return block.type == ZOV_BLOCK_COMMENT && block.size < 255;
}

static int zovWriteTarga(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (!zovSidesFitIn16Bits(ctx))
        return ZOV_BAD_ARGUMENT;
    // Black and white goes as grey: other programs don't read the 1-bit form.
    const int bits = std::max(ctx->bitsPerPixel, 8);
    const bool mapped = ctx->sourceType == ZOV_COLORS, coded = ctx->params.compression;
    ZOV_SAVE_HEADER header = zovSaveHeader(bits, bits == 32 ? ZOV_LINE_BGRA : bits == 24 ? ZOV_LINE_REVERSED : 0);
    header.origin = ctx->params.bottomUp ? ZOV_ORIGIN_BOTTOM : 0;
    header.paletteFlags = mapped ? ZOV_PALETTE_BGR : 0;

    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        const int idLength = ctx->comment ? int(std::strlen(ctx->comment)) + 1 : 0;
        const int type = (mapped ? Mapped : bits > 8 ? TrueColor : Grey) | (coded ? CodedFlag : 0);
        for (const int value : { idLength, int(mapped), type, 0, 0, 0, int(mapped), mapped ? 24 : 0 })
            zovWriteByte(value, stream);
        for (const int value : { 0, 0, ctx->width, ctx->height, bits | (ctx->params.bottomUp ? 0 : topDownFlag << 8) })
            zovWriteWordLE(uint16_t(value), stream);
        if (idLength)
            zovWrite(ctx->comment, idLength, stream);
        if (mapped)
            zovWrite(header.palette, 3 * 256, stream);
        if (!coded)
            return zovWriteRawLines(stream, ctx, header);
        return zovForEachLine(ctx, header, [&](const uint8_t *line) {
            zovTargaRleEncode(stream, line, ctx->width, bits / 8);
            return ZOV_OK;
        });
    });
}

static const ZOV_FORMAT rows[] = {
    { "tga", "Truevision Targa", "tga,targa,pix,bpx,ivb", ZOV_FORMAT_ACCOUNTS, loadTarga, zovWriteTarga,
        zovCommonSaveTypes, nullptr, nullptr, nullptr, nullptr, storesInTarga },
};
static const ZovFormatFamily family(rows);
