/*
 * Walks a PNG stream chunk by chunk and fills a PngFile with header, palette, resolution and
 * frames, while compressed pixels are merely noted as extents for a later decoder. zovParsePng
 * checks the signature and hands over to ChunkParser::run, which sends pixel chunks to addPixels
 * and the rest to parseChunk. The position they share is file->end: it moves past a chunk once
 * that chunk is accepted, and the loop seeks to it anew, so the helpers may leave the stream
 * anywhere. A bitDepth other than 0 tells that the header has been read.
 */
#include "libzov/formats/png/pngfile.h"

#include <algorithm>
#include <cmath>
#include <libdeflate.h>

using namespace std::string_view_literals;

constexpr int nameSize = 4;
constexpr int headSize = 8;
constexpr int checksumSize = 4;

int PngFile::samplesPerPixel() const
{
    return colorType == PngRgba ? 4 : colorType == PngRgb ? 3 : colorType == PngGreyAlpha ? 2 : 1;
}

// Clamps to one above the limit, so that 4294967295 becomes a side just out of range and not the
// int -1.
static int sideOf(uint32_t value)
{
    return int(std::min<uint32_t>(value, ZOV_MAX_SIDE + 1));
}

static bool parseHeader(ByteReader in, PngFile *file)
{
    file->still.width = sideOf(in.be32());
    file->still.height = sideOf(in.be32());
    const int depth = file->bitDepth = in.u8();
    const int type = file->colorType = PngColorType(in.u8());
    // Compression and filter method are read as one number, since PNG defines just 0 for both.
    const int methods = in.be16(), interlacing = in.u8();
    file->interlaced = interlacing;

    const bool deepType = type == PngGrey || type == PngRgb || type == PngGreyAlpha || type == PngRgba;
    // Depths below 8 go with grey or a palette, and 16 with anything but a palette; 4 bits of
    // PngRgb are refused.
    const bool depthFits = ((depth == 1 || depth == 2 || depth == 4) && (type == PngGrey || type == PngPalette))
        || (depth == 8 && (deepType || type == PngPalette)) || (depth == 16 && deepType);
    return in.ok() && depthFits && !methods && interlacing <= 1 && file->still.width && file->still.height;
}

// Pixels per metre become dots per inch: 2835 * 0.0254 = 72.009 gives 72. Any other unit leaves 0,
// for unknown.
static void parseResolution(ByteReader in, PngFile *file)
{
    const double x = in.be32(), y = in.be32();
    const bool perMetre = in.u8() == 1;
    file->xDpi = perMetre ? int(std::lround(x * 0.0254)) : 0;
    file->yDpi = perMetre ? int(std::lround(y * 0.0254)) : 0;
}

static PngImage parseFrame(ByteReader in)
{
    PngImage frame;
    in.skip(4);
    frame.width = sideOf(in.be32());
    frame.height = sideOf(in.be32());
    frame.x = sideOf(in.be32());
    frame.y = sideOf(in.be32());
    // The delay is a fraction of a second, in which a denominator of 0 stands for 100: 5 / 0 gives
    // 50 milliseconds.
    const int numerator = in.be16(), denominator = in.be16();
    frame.delay = numerator * 1000 / (denominator ? denominator : 100);
    frame.dispose = in.u8();
    frame.blend = in.u8();
    return frame;
}

// Delivered in one way or another, or of no use without the file
static bool isKnown(std::string_view name)
{
    constexpr std::string_view known[] = { "IHDR", "PLTE", "IDAT", "IEND", "tRNS", "pHYs", "acTL", "fcTL", "fdAT",
        "iCCP", "sRGB", "gAMA", "cHRM", "cICP", "mDCV", "mDCv", "cLLI", "cLLi", "eXIf", "tEXt", "zTXt", "iTXt", "tIME",
        "bKGD", "sBIT", "hIST", "sPLT", "iDOT", "CgBI", "orNT", "caNv", "vpAg" };
    return std::find(std::begin(known), std::end(known), name) != std::end(known);
}

namespace {

class ChunkParser {
public:
    ChunkParser(ZOV_STREAM *stream, PngFile *file, ZOV_LOAD_CONTEXT *ctx)
        : stream(stream)
        , file(file)
        , ctx(ctx)
        , metadata(ctx)
    {
    }

    int run();

private:
    int parseChunk(std::string_view name, uint32_t size);
    bool readBody(std::string_view name, uint32_t size, ZovBuffer *body);
    int64_t countAlike(std::string_view head, const PngExtent &first);
    void addPixels(std::string_view name, const PngExtent &extent);

    ZOV_STREAM *const stream;
    PngFile *const file;
    ZOV_LOAD_CONTEXT *const ctx;
    PngMetadata metadata;
    bool hasPalette = false;
    // Set by an acTL ahead of the first IDAT. Without it fcTL chunks are passed over, so that no
    // frames arise.
    bool animated = false;
};

bool ChunkParser::readBody(std::string_view name, uint32_t size, ZovBuffer *body)
{
    if (zovReadBlock(stream, size, body))
        return false;
    // The checksum covers the name and then the content, but not the length.
    return libdeflate_crc32(libdeflate_crc32(0, name.data(), nameSize), body->data(), size) == zovReadLongBE(stream);
}

// A photo is thousands of IDAT chunks of one size. As nothing else may stand between them, the
// last can be found in a few jumps.
int64_t ChunkParser::countAlike(std::string_view head, const PngExtent &first)
{
    const auto isAlike = [&](int64_t index) {
        char other[headSize];
        return zovSeek(stream, first.offset + index * first.size) && zovRead(other, headSize, 1, stream) == 1
            && head == std::string_view(other, headSize);
    };
    // Doubles the jump until it misses, then halves it. With ten chunks alike, last goes 0, 1, 3,
    // 7 and misses at 15; the jumps of 4, 2 and 1 then try 11, 9 and 10, which leaves 9 and the
    // answer 10.
    int64_t last = 0, jump = 1;
    for (; isAlike(last + jump); jump *= 2)
        last += jump;
    while (jump /= 2)
        last += isAlike(last + jump) ? jump : 0;
    return last + 1;
}

// The pixels have a checksum of their own, so those of their chunks are not worth the time.
void ChunkParser::addPixels(std::string_view name, const PngExtent &extent)
{
    if (name == "IDAT") {
        // An fcTL ahead of the first IDAT makes the still image the first frame as well: both
        // lists are empty then and grow together. This has to be compared before the still image
        // gets its extent.
        if (file->frames.size() == 1 && file->frames[0].data.size() == file->still.data.size())
            file->frames[0].data.push_back(extent);
        file->still.data.push_back(extent);
    } else if (!file->frames.empty()) {
        file->frames.back().data.push_back(extent);
    }
}

int ChunkParser::parseChunk(std::string_view name, uint32_t size)
{
    const bool isFirst = !file->bitDepth;
    // The header must come first and once. An IDAT gets here if no header came before it, and
    // fails.
    if (isFirst != (name == "IHDR"))
        return ZOV_CORRUPT;
    const bool isCritical = isFirst || name == "PLTE";
    animated |= name == "acTL" && file->still.data.empty();
    if (ctx && !isKnown(name))
        // Credentials, and by what a microscope measures
        name == "caBX" || name == "sCAL" || name == "pCAL" ? ctx->account.addMetadata() : ctx->account.addUnknown(size);
    // What nobody wants is left unread, so its checksum is not tested either. IEND takes this way
    // too.
    if (!isCritical && name != "tRNS" && name != "pHYs" && !(animated && name == "fcTL") && !metadata.wants(name))
        return ZOV_OK;

    ZovBuffer body;
    // A damaged chunk that is not critical counts as absent. For the others, bytes left behind it
    // mean damage, and none a file cut short.
    if (!readBody(name, size, &body))
        return !isCritical ? ZOV_OK : zovBytesLeft(stream) ? ZOV_CORRUPT : ZOV_READ_ERROR;
    ByteReader in(body.data(), body.size());
    if (isFirst)
        return parseHeader(in, file) ? ZOV_OK : ZOV_CORRUPT;
    if (name == "PLTE")
        hasPalette = in.read(file->palette, std::min(in.size(), sizeof file->palette));
    else if (name == "tRNS")
        file->transparency.assign(body.data(), body.data() + std::min<size_t>(body.size(), 256));
    else if (name == "pHYs")
        parseResolution(in, file);
    else if (name == "fcTL")
        file->frames.push_back(parseFrame(in));
    else
        metadata.add(name, in);
    return ZOV_OK;
}

// Whatever goes wrong behind the first pixels, the decoder will tell whether they are all there.
int ChunkParser::run()
{
    int status = ZOV_OK;
    bool isWhole = false;
    file->end = zovTell(stream);
    while (!isWhole && !status) {
        char head[headSize];
        if (!zovSeek(stream, file->end) || zovRead(head, headSize, 1, stream) != 1) {
            status = ZOV_READ_ERROR;
            break;
        }
        const std::string_view name(head + 4, nameSize);
        const uint32_t size = ByteReader(head, headSize).be32();
        PngExtent extent = { file->end, int64_t(headSize) + size + checksumSize };
        if (name == "IDAT")
            extent.size *= countAlike({ head, headSize }, extent);
        // In a file cut short the last extent ends with the stream, whatever length its chunk
        // claims.
        extent.size = std::min(extent.size, stream->size - extent.offset);

        if (!std::all_of(name.begin(), name.end(), [](char c) { return (c | 32) >= 'a' && (c | 32) <= 'z'; }))
            status = ZOV_CORRUPT;
        else if (file->bitDepth && (name == "IDAT" || name == "fdAT"))
            addPixels(name, extent);
        else
            status = parseChunk(name, size);
        file->end += status ? 0 : extent.size;
        isWhole = name == "IEND" && !status;
    }
    // Texts and frames may stand behind the pixels.
    if (ctx && !isWhole)
        ctx->info.flags |= ZOV_INFO_DAMAGED;
    metadata.finish(file->colorType == PngGrey || file->colorType == PngGreyAlpha);
    // Without pixels the first error counts, or ZOV_CORRUPT if there was none. With pixels, errors
    // in later chunks are dropped and just the flag above remembers them.
    if (file->still.data.empty())
        return status ? status : ZOV_CORRUPT;
    // Frames at the end whose pixels never came are not worth showing.
    while (!file->frames.empty() && file->frames.back().data.empty())
        file->frames.pop_back();
    return file->colorType == PngPalette && !hasPalette ? ZOV_CORRUPT : ZOV_OK;
}

} // namespace

int zovParsePng(ZOV_STREAM *stream, PngFile *file, ZOV_LOAD_CONTEXT *ctx)
{
    char signature[8];
    if (zovRead(signature, sizeof signature, 1, stream) != 1
        || std::string_view(signature, sizeof signature) != "\x89PNG\r\n\x1A\n"sv)
        return ZOV_NOT_THIS_FORMAT;
    return ChunkParser(stream, file, ctx).run();
}
