// Pictures in the databases of handheld computers.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/runlength.h"

#include <algorithm>
#include <ctime>
#include <string>
#include <vector>

using namespace std::literals;

namespace {

// The list of records follows the header directly, with eight bytes for each, the first four being
// the record's offset.
constexpr int databaseHeaderSize = 78, recordEntrySize = 8;
constexpr int typeAt = 60, creatorAt = 64, countAt = 76;

// An image-viewer record's kinds of pixels
struct PalmDepth {
    int type, bits;
};
// zovSavePalm picks from this table by position, so the order has to stay: binary, up to 4 greys,
// up to 16 greys.
constexpr PalmDepth palmDepths[] = { { 255, 1 }, { 0, 2 }, { 2, 4 } };

// Bits of the version byte. The loader accepts both but acts only on the first.
constexpr int compressedFlag = 1, plainFlag = 8;

} // namespace

// An empty type is not compared, for callers that know only the creator. A wrong mark means
// another format, while a matching file that is cut short or has no records is a read error;
// loadMonkey depends on this difference.
static int zovReadPalmDatabaseHeader(ZOV_STREAM *stream, std::string_view type, std::string_view creator, int *records)
{
    uint8_t head[databaseHeaderSize];
    ByteReader in = zovReadHead(stream, head);
    in.seek(typeAt);
    if (!type.empty() && !in.match(type))
        return ZOV_NOT_THIS_FORMAT;
    in.seek(creatorAt);
    if (!in.match(creator))
        return ZOV_NOT_THIS_FORMAT;
    in.seek(countAt);
    *records = in.be16();
    return in.ok() && *records ? ZOV_OK : ZOV_READ_ERROR;
}

// Leaves the stream at the record's data.
static void seekPalmRecord(ZOV_STREAM *stream, int index)
{
    // Entry 2, for example, lies at 78 + 2 * 8 = 94. The index is not checked here, so callers
    // must keep it below the number of records.
    zovSeek(stream, databaseHeaderSize + int64_t(index) * recordEntrySize);
    zovSeek(stream, zovReadLongBE(stream));
}

static std::vector<uint8_t> zovDecodePalmRle(ByteReader in, uint64_t wanted)
{
    // Limits the memory to what the packed bytes could fill, so a small file that declares huge
    // sides does not get a huge buffer.
    constexpr uint64_t mostBytesPerByte = 64;
    std::vector<uint8_t> out(size_t(std::min(wanted, in.size() * mostBytesPerByte)));
    // Shrinks the buffer to the bytes that really came out, which lets the caller see where short
    // data ends.
    out.resize(zovUnpackRuns(&in, out.data(), out.size(), zovPacketCode));
    return out;
}

static int zovLoadPalm(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    int records;
    if (int status = zovReadPalmDatabaseHeader(stream, "vIMG", "View", &records))
        return status;
    seekPalmRecord(stream, 0);
    // Exactly the record's header: 32 bytes of name, version, type, 20 skipped bytes and the two
    // sides. The pixels are read from where this leaves the stream, so the size must not change by
    // itself.
    uint8_t head[58];
    ByteReader in = zovReadHead(stream, head);
    in.skip(32);
    const int version = in.u8(), type = in.u8();
    in.skip(20);
    const int width = in.be16(), height = in.be16();
    if (!in.ok())
        return ZOV_READ_ERROR;
    // Only the two known flags may be set, so the versions 0, 1, 8 and 9 pass.
    if (version & ~(compressedFlag | plainFlag))
        return zovLoadRefuse(ctx, "PDB : Bad version !");
    const auto depth = std::find_if(
        std::begin(palmDepths), std::end(palmDepths), [type](const PalmDepth &known) { return known.type == type; });
    if (depth == std::end(palmDepths))
        return zovLoadRefuse(ctx, "PDB : Bad type !");
    // The second record is a note about the picture.
    if (records > 1)
        ctx->info.holds |= ZOV_HOLDS_DOCUMENT;

    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, depth->bits, "Palm Pilot Image");
    if (!(version & compressedFlag))
        return zovLoadRawLines(stream, ctx, header, ZOV_PALETTE_INVERTED);
    header.compression = ZOV_COMPRESSION_RLE;
    ZovBuffer packed;
    if (int status = zovReadRest(stream, &packed))
        return status;
    // Each line is rounded up to whole bytes: 150 pixels of 2 bits take 38 bytes.
    const uint64_t size = (uint64_t(width) * uint64_t(depth->bits) + 7) / 8 * uint64_t(height);
    const std::vector<uint8_t> lines = zovDecodePalmRle({ packed.data(), packed.size() }, size);
    return zovLoadLines(ctx, &header, lines.data(), lines.size(), ZOV_PALETTE_INVERTED);
}

// One entry for each depth in palmDepths, from the deepest to binary.
static void zovGetPalmTypes(ZOV_SAVE_TYPE *types)
{
    types[0].type = ZOV_GREY;
    types[0].colors = 16;
    types[1].type = ZOV_GREY;
    types[1].colors = 4;
    types[2].type = ZOV_BINARY;
}

// Cuts a longer text as well as filling up a shorter one, so the fields behind it stay in place.
static void writePadded(ZOV_STREAM *stream, std::string text, size_t size)
{
    text.resize(size, '\0');
    zovWrite(text.data(), text.size(), stream);
}

// Writes exactly the 78 bytes of databaseHeaderSize; the list of records must follow at once.
static void zovWritePalmDatabaseHeader(ZOV_STREAM *stream, const char *name)
{
    constexpr int64_t secondsBefore1970 = 2082844800;
    // The file's clock starts earlier than that of std::time. Present times then exceed a signed
    // 32-bit number, so the sum is made in 64 bits and stored unsigned.
    const uint32_t now = uint32_t(std::time(nullptr) + secondsBefore1970);
    writePadded(stream, name, 32);
    zovWriteLongBE(0, stream); // attributes and version
    // Six values of four bytes fill the header from 36 to 60, where the type is expected.
    for (const uint32_t value : { now, now, 0u, 0u, 0u, 0u })
        zovWriteLongBE(value, stream);
    zovWriteString(stream, "vIMGView");
    zovWriteZeros(8, stream);
    // The number of records: there is only the picture, without a note.
    zovWriteWordBE(1, stream);
}

static int zovSavePalm(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    const bool isBinary = ctx->sourceType == ZOV_BINARY;
    // The handheld's viewers want lines of whole words. What is added stays white.
    const int width = (ctx->width + 15) / 16 * 16;
    // The widened width is tested, since that is the one stored in 16 bits.
    if ((!isBinary && (ctx->sourceType != ZOV_GREY || ctx->colorsUsed > 16)) || std::max(width, ctx->height) > 0xFFFF)
        return ZOV_TYPE_NOT_WRITABLE;
    const PalmDepth depth = palmDepths[isBinary ? 0 : ctx->colorsUsed <= 4 ? 1 : 2];
    ZOV_SAVE_HEADER header = zovSaveHeader(depth.bits, ZOV_LINE_WHITE_IS_ZERO);
    // The width is a multiple of 16, so this divides evenly: 150 pixels become 160, and 160 * 2 /
    // 8 is 40 bytes.
    header.bytesPerPlane = width * depth.bits / 8;
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        constexpr char name[] = "test.pdb";
        // The only record begins right after its own list entry, at 78 + 8 = 86.
        constexpr uint32_t recordAt = databaseHeaderSize + recordEntrySize, recordIsNew = 0x406F8000;
        zovWritePalmDatabaseHeader(stream, name);
        zovWriteLongBE(recordAt, stream);
        zovWriteLongBE(recordIsNew, stream);
        writePadded(stream, name, 32);
        // The compression flag is never set, because the lines are written as they are.
        zovWriteByte(depth.bits == 4 ? plainFlag : 0, stream);
        zovWriteByte(depth.type, stream);
        // These 16 bytes and the four after them are the 20 that zovLoadPalm skips.
        zovWriteZeros(16, stream);
        zovWriteLongBE(0xFFFFFFFF, stream);
        zovWriteWordBE(uint16_t(width), stream);
        zovWriteWordBE(uint16_t(ctx->height), stream);
        return zovWriteRawLines(stream, ctx, header);
    });
}

// Can return more than was wanted, because a run is always finished, or less if the input ends
// early.
static std::vector<uint8_t> decodeTealRuns(ByteReader in, uint64_t wanted)
{
    std::vector<uint8_t> out;
    while (out.size() < wanted && !in.atEnd()) {
        // The lowest bit tells a run from plain bytes, and the other seven hold the count less
        // one. 07 repeats the next byte 4 times; 06 is followed by 4 bytes to copy.
        const int code = in.u8(), count = (code >> 1) + 1;
        if (code & 1)
            out.insert(out.end(), size_t(count), in.u8());
        else if (const uint8_t *data = in.take(uint64_t(count)))
            out.insert(out.end(), data, data + count);
    }
    return out;
}

static int zovLoadTealPaint(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    int records;
    if (int status = zovReadPalmDatabaseHeader(stream, "", "TlPt", &records))
        return status;
    // Each record counts as a picture. An index beyond the last gives the last one, and there is
    // at least one, as the header reader refuses an empty database.
    ctx->imageCount = records;
    seekPalmRecord(stream, std::min(ctx->imageIndex, records - 1));
    // The place of the pixels is stored relative to the record, so its start must be noted before
    // the head is read.
    const int64_t start = zovTell(stream);
    uint8_t head[26];
    ByteReader in = zovReadHead(stream, head);
    in.skip(8);
    const uint32_t bitmap = in.be32();
    in.skip(9);
    const bool isCompressed = in.u8();
    const int width = in.be16(), height = in.be16();
    if (!in.ok())
        return ZOV_READ_ERROR;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 1, "TealPaint");
    // Lines fill whole 16-bit words: 150 pixels take 10 words, or 20 bytes.
    header.bytesPerPlane = (width + 15) / 16 * 2;
    zovSeek(stream, start + bitmap);
    if (!isCompressed)
        return zovLoadRawLines(stream, ctx, header, ZOV_PALETTE_INVERTED);
    header.compression = ZOV_COMPRESSION_RLE;
    ZovBuffer packed;
    if (int status = zovReadRest(stream, &packed))
        return status;
    const std::vector<uint8_t> lines
        = decodeTealRuns({ packed.data(), packed.size() }, uint64_t(header.bytesPerPlane) * uint64_t(height));
    return zovLoadLines(ctx, &header, lines.data(), lines.size(), ZOV_PALETTE_INVERTED);
}

// Pictures of one size at one place
static int loadMonkey(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int fileSize, std::string_view creator, int pixelsAt,
    int height, const char *description)
{
    int records;
    // The size is compared first, so other files are turned away before their header is read. Only
    // a wrong creator refuses the file here; the number of records is not used.
    if (stream->size != fileSize || zovReadPalmDatabaseHeader(stream, "", creator, &records) == ZOV_NOT_THIS_FORMAT)
        return ZOV_NOT_THIS_FORMAT;
    zovSeek(stream, pixelsAt);
    return zovLoadRawLines(stream, ctx, zovImageHeader(72, height, 1, description), ZOV_PALETTE_INVERTED);
}

static int zovLoadMonkeyLogo(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // The size leaves room for exactly the pixels: 120 + 14 lines of 9 bytes = 246.
    return loadMonkey(stream, ctx, 246, "MkLG", 120, 14, "MonkeyLogo");
}

static int zovLoadMonkeyCard(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // Likewise 218 + 28 lines of 9 bytes = 470.
    return loadMonkey(stream, ctx, 470, "MkCF", 218, 28, "MonkeyCard");
}

// All four share one extension and are told apart by the creator in the header, the last two by
// the file's size as well.
static const ZOV_FORMAT rows[] = {
    { "palm", "Palm Pilot", "pdb", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadPalm, zovSavePalm,
        zovGetPalmTypes },
    { "teal", "TealPaint", "pdb", ZOV_FORMAT_PROBED, zovLoadTealPaint },
    { "mklg", "MonkeyLogo", "pdb", 0, zovLoadMonkeyLogo },
    { "mkcf", "MonkeyCard", "pdb", 0, zovLoadMonkeyCard },
};
static const ZovFormatFamily family(rows);
