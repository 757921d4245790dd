// Textures of games and simulators that pack standard pictures, block codes or zlib's streams.
#include "libzov/formats/common/dxt.h"
#include "libzov/formats/common/inflate.h"
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <array>
#include <vector>

using namespace std::literals;

static int zovLoadBlp(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    enum { Palette = 1, Blocks = 2, Plain = 3 };
    constexpr int jpegAt = 160, paletteAt = 148;
    uint8_t head[24];
    ByteReader in = zovReadHead(stream, head);
    // This older kind holds a JPEG picture, so the rest of the header isn't needed.
    if (in.match("BLP1\0\0\0\0"sv)) {
        zovSeek(stream, jpegAt);
        return zovReadJpegEx(stream, ctx, "BLP", 0, -1, -1, 8, 0, 1, 0);
    }
    if (!in.match("BLP2\1\0\0\0"sv))
        return ZOV_NOT_THIS_FORMAT;
    const int encoding = in.u8(), alphaBits = in.u8(), alphaKind = in.u8();
    in.skip(1);
    const uint32_t width = in.le32(), height = in.le32(), offset = in.le32();
    // The encoding is checked here, so the code below may treat whatever is neither Palette nor
    // Plain as Blocks.
    if (encoding < Palette || encoding > Plain || width > uint32_t(ZOV_MAX_SIDE) || height > uint32_t(ZOV_MAX_SIDE))
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), encoding == Palette ? 8 : 32, "BLP");
    std::array<uint8_t, 1024> palette;
    // The palette lies at a fixed place before the pixels and must be in hand before the lines are
    // loaded.
    if (encoding == Palette) {
        zovSeek(stream, paletteAt);
        if (int status = zovReadExactly(stream, palette.data(), palette.size()))
            return status;
        // The alpha bytes hold anything.
        for (size_t i = 3; i < palette.size(); i += 4)
            palette[i] = 255;
    }
    zovSeek(stream, offset);
    if (encoding == Palette)
        return zovLoadRawLines(stream, ctx, header, ZOV_PALETTE_BGRA, 8, palette.data());
    // Only 8 bits of alpha lead to DXT5, with kind 7, or to DXT3, with any other kind. 0 or 1 bits
    // mean DXT1. The value goes unused for plain pixels.
    const uint32_t blocks = zovFourCC(alphaBits != 8 ? "DXT1" : alphaKind == 7 ? "DXT5" : "DXT3");
    header.flags = encoding == Plain ? ZOV_LINE_BGRA : 0;
    const int status
        = encoding == Plain ? zovLoadRawLines(stream, ctx, header) : zovReadBgraLines(stream, ctx, &header, blocks);
    // Without alpha, the fourth byte of a pixel and the fourth colour of a block hold anything.
    for (int y = 0; !alphaBits && ctx->bitmap.data && y < ctx->bitmap.height; ++y) {
        // The palette case has returned by now, so a pixel has four bytes and its alpha is the
        // last. The test of bitmap.data passes over loads that made no picture.
        for (int x = 0; x < ctx->bitmap.width; ++x)
            zovRow(&ctx->bitmap, y)[4 * x + 3] = 255;
    }
    return status;
}

namespace {

// These bytes are never compressed, even when all behind them is.
constexpr size_t aceMarkSize = 16;

struct AceHeader {
    uint32_t flags, width, height, channels;
};

} // namespace

static int readAceBlocks(ByteReader file, ZOV_LOAD_CONTEXT *ctx, const AceHeader &ace, ZOV_IMAGE_HEADER *header)
{
    // The start of the blocks depends on the width, and at 256 on the channels too: 256 wide with
    // 4 channels starts at 272, 512 wide at 276. These offsets count the mark.
    const int offset = ace.width == 128 ? 252 : ace.width != 256 ? 276 : ace.channels == 3 ? 256 : 272;
    // Gives null when the file ends before its blocks, which becomes a read error below. The
    // stream reads memory that the caller's vector owns.
    const ZovStreamPtr blocks(
        file.seek(uint64_t(offset)) && !file.atEnd() ? zovOpenMemoryStream(file.current(), file.left()) : nullptr);
    return blocks ? zovReadBgraLines(blocks.get(), ctx, header, zovFourCC("DXT1")) : ZOV_READ_ERROR;
}

// Each line has its own place, where its channels follow each other.
static int readAceLines(ByteReader file, ZOV_LOAD_CONTEXT *ctx, const AceHeader &ace, ZOV_IMAGE_HEADER *header)
{
    // Each channel becomes a plane of 8 bits. Channels past the fourth are left unread.
    header->planes = int16_t(std::min<uint32_t>(ace.channels, 4));
    header->bitCount = 8;
    header->flags = ZOV_LINE_ALPHA_MAY_BE_UNUSED;
    if (int status = zovLoadBegin(ctx, header))
        return status;
    // A second reader over the same bytes: `table` walks through the offsets while `file` jumps to
    // the line each one names.
    ByteReader table = file;
    table.seek(ace.flags == 1 ? 248 : 216);
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) -> int {
        // The stored offsets don't count the mark, so its size is added: 1000 means byte 1016
        // here. The line number isn't used, as the table is read in the same order as the lines
        // are asked for.
        file.seek(aceMarkSize + uint64_t(table.le32()));
        const bool whole = file.read(buffer, size_t(header->planes) * ace.width);
        return whole && table.ok() ? ZOV_OK : ZOV_READ_ERROR;
    });
    zovLoadEnd(ctx);
    return status;
}

static int zovLoadAce(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr uint32_t blockFlags[] = { 17, 21 };
    uint8_t mark[aceMarkSize];
    ByteReader in = zovReadHead(stream, mark);
    if (in.size() < sizeof mark || !in.match("SIMISA"))
        return ZOV_NOT_THIS_FORMAT;
    // Bytes 8 to 11 hold the unpacked size, low byte first. Byte 11 must be 0, so a packed file
    // promises less than 16 MiB.
    const bool isPacked = in.match("@F") && mark[11] == 0;
    const uint32_t promised = in.le32();
    ZovBuffer rest;
    if (int status = zovReadRest(stream, &rest))
        return status;
    std::vector<uint8_t> file;
    // Kept until the end: what could be unpacked is still shown, and the failure is reported only
    // after it.
    int inflated = ZOV_OK;
    if (isPacked)
        inflated = zovInflate(rest.data(), rest.size(), promised, &file);
    else
        file.assign(rest.data(), rest.data() + rest.size());
    file.insert(file.begin(), aceMarkSize, 0); // offsets count the mark

    ByteReader body(file.data(), file.size());
    // The fields start at byte 20, behind the mark and 4 more bytes.
    body.skip(aceMarkSize + 4);
    AceHeader ace;
    ace.flags = body.le32();
    ace.width = body.le32();
    ace.height = body.le32();
    body.skip(4);
    ace.channels = body.le32();
    if (!body.ok() || ace.width > uint32_t(ZOV_MAX_SIDE) || ace.height > uint32_t(ZOV_MAX_SIDE))
        return ZOV_READ_ERROR;
    ZOV_IMAGE_HEADER header
        = zovImageHeader(int(ace.width), int(ace.height), 8, isPacked ? "ACE texture (compressed)" : "ACE texture");
    // These two values of the flags mean DXT1 blocks; with any other, the lines are stored
    // plainly.
    const bool inBlocks = std::find(std::begin(blockFlags), std::end(blockFlags), ace.flags) != std::end(blockFlags);
    const int status = inBlocks ? readAceBlocks(body, ctx, ace, &header) : readAceLines(body, ctx, ace, &header);
    return status ? status : inflated;
}

static int zovLoadXyz(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr size_t paletteSize = 768;
    uint8_t head[8];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("XYZ1"))
        return ZOV_NOT_THIS_FORMAT;
    const int width = in.le16(), height = in.le16();
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "RM2k XYZ Graphics Format");
    header.compression = ZOV_COMPRESSION_ZIP;
    // The sides stand outside the packed part, so the header can be given without unpacking.
    if (ctx->infoOnly)
        return zovLoadBegin(ctx, &header);
    ZovBuffer packed;
    std::vector<uint8_t> data;
    if (int status = zovReadRest(stream, &packed))
        return status;
    // Palette and pixels are one stream: 320 by 240 unpacks to 768 + 76800 = 77568 bytes.
    zovInflate(packed.data(), packed.size(), paletteSize + uint64_t(width) * height, &data);
    // Without the whole palette nothing can be shown. If only pixels are short, zovLoadLines is
    // told how many there are.
    if (data.size() < paletteSize)
        return ZOV_READ_ERROR;
    return zovLoadLines(
        ctx, &header, data.data() + paletteSize, data.size() - paletteSize, ZOV_PALETTE_RGB, 8, data.data());
}

static const ZOV_FORMAT rows[] = {
    { "blp", "BLP textures", "blp", ZOV_FORMAT_PROBED, zovLoadBlp },
    { "ace", "ACE texture", "ace", ZOV_FORMAT_PROBED, zovLoadAce },
    { "xyz", "Rm2K XYZ", "xyz", ZOV_FORMAT_PROBED, zovLoadXyz },
};
static const ZovFormatFamily family(rows);
