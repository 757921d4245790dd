// The maps of two related game makers, alone or in collections, plain or packed by gzip.
#include "libzov/formats/common/inflate.h"
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <array>
#include <vector>

using namespace std::literals;

namespace {

// 256 colours of three bytes. loadMap passes them on as 6 bits for a component, so full brightness
// is 63, not 255.
constexpr size_t paletteSize = 768;

// A whole file in memory
class MapFile {
public:
    // `in` is left behind the signature, which ends with the same bytes in both kinds.
    int open(ZOV_STREAM *stream, std::string_view plainMark, std::string_view wideMark);

    // Points into `file` or `unpacked`, so it and the pointers taken from it hold only while the
    // MapFile lives.
    ByteReader in;
    bool isWide = false; // 16 bits for each pixel

private:
    ZovBuffer file;
    std::vector<uint8_t> unpacked;
};

struct DivMap {
    const uint8_t *pixels = nullptr;
    size_t size = 0;
    uint32_t width = 0, height = 0;
};

} // namespace

int MapFile::open(ZOV_STREAM *stream, std::string_view plainMark, std::string_view wideMark)
{
    constexpr uint64_t mostUnpacked = 128 << 20;
    uint8_t mark[8];
    ByteReader head = zovReadHead(stream, mark);
    const bool isPacked = head.match("\x1F\x8B");
    // Behind gzip the kind can't be seen yet, so the signature is looked for again after
    // unpacking.
    if (!isPacked && !head.match(plainMark) && !head.match(wideMark))
        return ZOV_NOT_THIS_FORMAT;
    // The head has moved the stream; reading from the start again makes offsets in `in` count the
    // signature.
    zovSeek(stream, 0);
    if (int status = zovReadRest(stream, &file))
        return status;
    in = ByteReader(file.data(), file.size());
    if (isPacked) {
        zovInflate(file.data(), file.size(), mostUnpacked, &unpacked);
        in = ByteReader(unpacked.data(), unpacked.size());
    }
    isWide = in.match(wideMark);
    if (!isWide && !in.match(plainMark))
        return ZOV_NOT_THIS_FORMAT;
    // The signatures of single maps fill all 8 bytes, those of collections only 3. The seek brings
    // both to the same place.
    in.seek(8);
    return ZOV_OK;
}

// Points that games fix things to, and perhaps an animation's steps, come before the pixels.
static void skipPoints(ByteReader *in, uint32_t count)
{
    constexpr uint32_t mostPoints = 0xFFF, isAnimated = 0x1000;
    // A count of 0x1003 means 3 points of 4 bytes, then 6 bytes with the number of steps in their
    // middle, then 2 bytes for each step: with 5 steps, 12 + 6 + 10 = 28 bytes.
    in->skip(4 * (count & mostPoints));
    if (count & isAnimated) {
        in->skip(2);
        const int steps = in->le16();
        in->skip(2);
        in->skip(2 * uint64_t(steps));
    }
}

static int loadMap(
    ZOV_LOAD_CONTEXT *ctx, const DivMap &map, bool isWide, const uint8_t *palette, const char *description)
{
    // Tested while still unsigned, before the casts to int below.
    if (map.width > uint32_t(ZOV_MAX_SIDE) || map.height > uint32_t(ZOV_MAX_SIDE))
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(int(map.width), int(map.height), isWide ? 16 : 8, description);
    header.flags = isWide ? ZOV_LINE_565 : 0;
    return zovLoadLines(ctx, &header, map.pixels, map.size, ZOV_PALETTE_RGB, 6, palette);
}

static int zovLoadDivMap(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int headerSize = 48, colorRanges = 576;
    MapFile file;
    // The suffix sv keeps the zero bytes in the marks; a bare literal would end at the first of
    // them.
    if (int status = file.open(stream, "map\x1A\r\n\0\0"sv, "m16\x1A\r\n\0\0"sv))
        return status;
    ByteReader &in = file.in;
    DivMap map;
    map.width = in.le16();
    map.height = in.le16();
    in.seek(headerSize);
    const uint8_t *palette = nullptr;
    if (!file.isWide) {
        palette = in.take(paletteSize);
        in.skip(colorRanges);
    }
    skipPoints(&in, in.le16());
    // One test here answers for the palette, the ranges and the points together.
    if (!in.ok())
        return ZOV_READ_ERROR;
    map.pixels = in.current();
    map.size = in.left();
    return loadMap(ctx, map, file.isWide, palette, file.isWide ? "Fenix Map" : "DIV Game Studio Map");
}

static int zovLoadDivFpg(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int colorRanges = 576, textSize = 32 + 12;
    MapFile file;
    if (int status = file.open(stream, "fpg", "f16"))
        return status;
    ByteReader &in = file.in;
    const uint8_t *palette = nullptr;
    if (!file.isWide) {
        palette = in.take(paletteSize);
        in.skip(colorRanges);
    }
    if (!in.ok())
        return ZOV_READ_ERROR;
    DivMap wanted;
    int count = 0;
    // The fixed part of an entry takes 4 + 4 + 44 + 12 = 64 bytes, so a shorter tail can't hold a
    // picture.
    while (in.left() > 64) {
        const size_t start = in.offset();
        in.skip(4);
        const uint32_t length = in.le32();
        in.skip(textSize);
        DivMap map;
        map.width = in.le32();
        map.height = in.le32();
        skipPoints(&in, in.le32());
        map.pixels = in.current();
        map.size = in.left();
        if (!in.ok())
            break;
        // The walk goes on behind the wanted picture, because imageCount needs the number of all
        // entries.
        if (count++ == ctx->imageIndex)
            wanted = map;
        const uint64_t pixels = uint64_t(map.width) * map.height * (file.isWide ? 2 : 1);
        // An 8-bit entry gives its length, counted from its own start. A 16-bit one is measured by
        // its pixels: 64 by 64 of them from offset 72 end at 72 + 8192 = 8264. The cap keeps that
        // sum from wrapping.
        const uint64_t next
            = file.isWide ? in.offset() + std::min<uint64_t>(pixels, SIZE_MAX / 4) : start + uint64_t(length);
        // A length of 0 would lead back to the same entry for ever.
        if (next <= start || !in.seek(next))
            break;
    }
    ctx->imageCount = std::max(count, 1);
    // An imageIndex beyond the last entry ends here too, as `wanted` then keeps its zeros.
    if (!wanted.width || !wanted.height)
        return ZOV_NOT_THIS_FORMAT;
    return loadMap(ctx, wanted, file.isWide, palette, file.isWide ? "Fenix Multi-Map" : "DIV Game Studio Multi-Map");
}

// Rows for the same extension share a loader: MapFile finds the pixel size and the packing from
// the bytes, not from the row that was chosen.
static const ZOV_FORMAT rows[] = {
    { "map", "DIV Game Studio Map", "map", 0, zovLoadDivMap },
    { "fpg", "DIV Game Studio Multi Map", "fpg", 0, zovLoadDivFpg },
    { "fmap", "Fenix Map", "map", ZOV_FORMAT_GZIPPED, zovLoadDivMap },
    { "ffpg", "Fenix Multi Map", "fpg", ZOV_FORMAT_GZIPPED, zovLoadDivFpg },
};
static const ZovFormatFamily family(rows);
