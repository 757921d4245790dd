// Scanned documents and maps: a test database of fingerprints and forms, and a drawing program's rasters.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/fax/faxpage.h"
#include "libzov/formats/medicine/losslessjpeg.h"

#include <algorithm>
#include <string>
#include <vector>

namespace {

// The database's own lossless JPEG: no markers, and no zeros behind 0xFF.
class IheadDecoder {
public:
    explicit IheadDecoder(const ZovBuffer &data)
        : in(data.data(), data.size())
    {
    }

    // Must run once before decode(): both take their bytes from the same reader, and the coded
    // pixels follow the tables directly.
    bool readTables();
    int decode(int width, int height, uint8_t *pixels);

private:
    // Hands out the bits of a byte from the highest down. Bits left over stay for the next call,
    // so codes run on across bytes and lines without alignment.
    int bit()
    {
        if (!available) {
            byte = in.u8();
            available = 8;
        }
        return byte >> --available & 1;
    }
    int difference();

    ByteReader in;
    int byte = 0, available = 0;
    int predictor = 0;
    // Indexed by code length from 1 to 10; entry 0 is not used.
    int counts[11] = {};
    std::vector<uint8_t> symbols;
};

} // namespace

bool IheadDecoder::readTables()
{
    // The length covers the 10 counts and the symbols, so 19 means 9 symbols. The maximum stops a
    // length below 10 from turning into a huge size.
    const int length = in.u8();
    int total = 0;
    for (int i = 1; i <= 10; ++i)
        total += counts[i] = in.u8();
    symbols.resize(size_t(std::max(length - 10, 0)));
    in.read(symbols.data(), symbols.size());
    predictor = in.u8();
    // With no more codes than symbols, the index in difference() cannot leave the vector.
    return in.ok() && size_t(total) <= symbols.size();
}

// Codes of one length are consecutive numbers from first, and index counts the shorter codes. With
// counts of 2 for length 2 and 1 for length 3, the bits 100 pass lengths 1 and 2, then meet first
// = 4 and index = 2, which gives symbols[2].
int IheadDecoder::difference()
{
    int code = 0, first = 0, index = 0;
    for (int length = 1; length <= 10; ++length) {
        code |= bit();
        if (code - first < counts[length]) {
            // The symbol is the number of bits that follow; the limit of 16 keeps the shifts
            // within an int.
            const int category = std::min<int>(symbols[size_t(index + code - first)], 16);
            int value = 0;
            for (int i = 0; i < category; ++i)
                value = value << 1 | bit();
            // A leading 0 bit marks a negative number. In category 3 the bits 101 are 5, while 010
            // is 2 - 8 + 1 = -5.
            return category && !(value >> (category - 1)) ? value - (1 << category) + 1 : value;
        }
        index += counts[length];
        first = (first + counts[length]) << 1;
        code <<= 1;
    }
    return 0;
}

int IheadDecoder::decode(int width, int height, uint8_t *pixels)
{
    for (int y = 0; y < height; ++y) {
        if (!in.ok())
            return ZOV_READ_ERROR;
        for (int x = 0; x < width; ++x, ++pixels) {
            // The predictor needs three neighbours, so the first line uses the left pixel, the
            // first column the one above, and the first pixel 128. The pixels must lie without
            // gaps for -width to hit the line above. Sums wrap at 256: 250 + 10 gives 4.
            const int prediction = x && y
                ? zovPredictSample<true>(predictor, pixels[-1], pixels[-width], pixels[-width - 1])
                : x ? pixels[-1]
                : y ? pixels[-width]
                    : 128;
            *pixels = uint8_t(prediction + difference());
        }
    }
    return ZOV_OK;
}

static int zovLoadNistIhead(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    enum { uncompressed = 0, losslessJpeg = 6 };
    constexpr int headerSize = 288;
    char bytes[8 + headerSize];
    const size_t size = zovRead(bytes, 1, sizeof bytes, stream);
    // A field beyond the bytes read counts as 0, so a very short file fails the test of the header
    // size instead of reading unfilled memory.
    const auto number
        = [&](size_t offset) { return size >= offset + 8 ? std::atoi(std::string(bytes + offset, 8).c_str()) : 0; };
    if (number(0) != headerSize)
        return ZOV_NOT_THIS_FORMAT;
    const int width = number(114), height = number(122), depth = number(130), density = number(138);
    const int compression = number(146), length = number(154);
    if (size != sizeof bytes)
        return ZOV_READ_ERROR;
    if ((depth != 1 && depth != 8) || width < 1 || width > ZOV_MAX_SIDE || height < 1 || height > ZOV_MAX_SIDE)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, depth, "NIST IHDR");
    header.xDpi = header.yDpi = density;
    if (compression == losslessJpeg && depth == 1)
        return zovLoadRefuse(ctx, "NIST : Unsupported compression !");
    // Any other compression of 1-bit pictures is taken as Group 4. The position is still right
    // behind the header, at 8 + 288 = 296, as nothing has been read since.
    if (depth == 1 && compression != uncompressed) {
        ZovFaxPage page = { width, height, density, density, zovTell(stream) };
        page.isGroup4 = true;
        return zovLoadFaxPage(stream, ctx, page, "NIST IHDR");
    }
    const bool isPacked = compression == losslessJpeg;
    header.compression = isPacked ? ZOV_COMPRESSION_JPEG : ZOV_COMPRESSION_NONE;
    ZovBuffer data;
    if (isPacked && !ctx->infoOnly) {
        if (int status = zovReadBlock(stream, uint64_t(std::max(length, 0)), &data))
            return status;
        // Every pixel costs at least one bit of code, so 512 x 512 pixels need 32768 bytes or
        // more. This stops a small file from claiming a huge picture before its memory is taken.
        if (int64_t(width) * height > 8 * int64_t(data.size()))
            return ZOV_CORRUPT;
    }
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    int status;
    if (isPacked) {
        std::vector<uint8_t> pixels(size_t(width) * height);
        IheadDecoder decoder(data);
        status = decoder.readTables() ? decoder.decode(width, height, pixels.data()) : int(ZOV_CORRUPT);
        // The pixels are put even after a decoding error, so the part before it is kept; the
        // decoder's status goes before that of the output.
        const int put = zovLoadPutBlock(ctx, pixels.data(), size_t(width), 0, 0, height, 0, width);
        status = status ? status : put;
    } else {
        status = zovReadRawLines(stream, ctx, &header);
    }
    zovLoadEnd(ctx, depth == 1 ? ZOV_PALETTE_INVERTED : 0);
    return status;
}

namespace {

// Both offsets count from the start of the file, and a nextImage of 0 ends the chain.
struct IntergraphImage {
    int64_t dataOffset = 0, nextImage = 0;
    int type = 0;
    uint32_t width = 0, height = 0;
};

} // namespace

static bool readIntergraphHeader(ZOV_STREAM *stream, int64_t offset, IntergraphImage *image)
{
    constexpr int blockSize = 512;
    uint8_t bytes[2 * blockSize];
    if (!zovSeek(stream, offset))
        return false;
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    if (in.size() < blockSize || in.le16() != 0x0908)
        return false;
    const int words = in.le16();
    // The count leaves out the mark and itself, 4 bytes together, so 254 words make the smallest
    // header of 2 * 254 + 4 = 512 bytes, one block.
    if (words < 254)
        return false;
    image->dataOffset = offset + 2 * words + 4;
    image->type = in.le16();
    in.seek(184);
    image->width = in.le32();
    image->height = in.le32();
    in.seek(511);
    // Only with a second block is there a link to the next image, at byte 512 + 28 = 540.
    const bool hasSecondBlock = in.u8() >= 2 && in.size() == sizeof bytes;
    in.seek(blockSize + 6 + 2 + 8 + 4 + 4 + 4);
    image->nextImage = hasSecondBlock ? in.le32() : 0;
    return true;
}

// Runs of ones and zeros in turn. Some files tell before each line how long its record is.
static int readRunLengthLines(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int width)
{
    constexpr int lineMark = 0x5900;
    // Shared by all lines. The first line without a mark switches the search off for good, so a
    // later run length that equals the mark is not mistaken for one.
    bool hasMarks = true;
    return zovFillLines(ctx, [&](int, uint8_t *line) -> int {
        int64_t recordEnd = -1;
        if (hasMarks) {
            const int64_t start = zovTell(stream);
            hasMarks = zovReadWordLE(stream) == lineMark;
            if (hasMarks) {
                const int words = zovReadWordLE(stream);
                // The record is measured from behind its length word. With the mark at 1000 and 12
                // words it ends at 1004 + 24 = 1028, and the runs start at 1008.
                recordEnd = zovTell(stream) + 2 * words;
                zovSkip(stream, 4);
            } else {
                zovSeek(stream, start);
            }
        }
        uint8_t value = 1;
        // A line starts with ones, and a run of 0 just changes the value: 0, 5, 3 give five zeros
        // and three ones. The last run is cut at the line's end.
        for (int x = 0; x < width; value ^= 1) {
            uint8_t run[2];
            if (zovReadExactly(stream, run, sizeof run))
                return ZOV_READ_ERROR;
            const int count = std::min(run[0] | run[1] << 8, width - x);
            std::fill_n(line + x, count, value);
            x += count;
        }
        // Skips whatever the record holds behind its last run, so the next line starts at its own
        // mark.
        if (recordEnd >= 0)
            zovSeek(stream, recordEnd);
        return ZOV_OK;
    });
}

static int zovLoadIntergraph(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    enum { runLengths = 9, group3 = 23, group4 = 24 };
    IntergraphImage image, next;
    if (!readIntergraphHeader(stream, 0, &image))
        return ZOV_NOT_THIS_FORMAT;
    // The images form a chain that only leads forwards.
    ctx->imageCount = 1;
    int64_t offset = 0;
    next = image;
    // Since offset grows with every turn, a damaged link cannot make the loop endless; an
    // unreadable header ends the chain.
    while (next.nextImage > offset) {
        offset = next.nextImage;
        if (!readIntergraphHeader(stream, offset, &next))
            break;
        // Before it is raised, the count is the index of the image just read. The first image is
        // the default, so it also stays for an index past the end.
        if (ctx->imageCount++ == ctx->imageIndex)
            image = next;
    }
    if (image.type != runLengths && image.type != group3 && image.type != group4)
        return zovLoadRefuse(ctx, "INGR: Data type code not supported!");
    char description[32];
    std::snprintf(description, sizeof description, "Intergraph - Type %d", image.type);
    ZOV_IMAGE_HEADER header = zovImageHeader(int(image.width), int(image.height), 1, description);
    zovSeek(stream, image.dataOffset);
    if (image.type != runLengths) {
        ZovFaxPage page = { header.width, header.height, 0, 0, image.dataOffset };
        page.isGroup4 = image.type == group4;
        page.lowBitFirst = true;
        return zovLoadFaxPage(stream, ctx, page, description);
    }
    header.compression = ZOV_COMPRESSION_RLE;
    // readRunLengthLines writes a whole byte for each pixel although the picture has 1 bit.
    header.flags = ZOV_LINE_BYTE_PER_PIXEL;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = readRunLengthLines(stream, ctx, header.width);
    zovLoadEnd(ctx);
    return status;
}

static const ZOV_FORMAT rows[] = {
    { "nist", "NIST ihdr", "pct", ZOV_FORMAT_PROBED, zovLoadNistIhead },
    { "ingr", "Intergraph Format", "itg,cit,rle", ZOV_FORMAT_PROBED, zovLoadIntergraph },
};
static const ZovFormatFamily family(rows);
