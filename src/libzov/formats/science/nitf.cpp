// The transmission format of aerial and satellite pictures. Its numbers are decimal texts of fixed width.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <string>
#include <vector>

namespace {

// A cursor over fields without separators. Running past the end is no error at once: texts come
// back empty and numbers as 0, so a caller can read many fields and check once afterwards.
class FieldReader {
public:
    explicit FieldReader(const std::string &header)
        : header(header)
    {
    }

    // Standing exactly at the end is still fine, since the last field may finish there.
    bool ok() const { return position <= header.size(); }
    void skip(size_t count) { position += count; }
    std::string text(size_t length)
    {
        // The position moves even when the field does not fit. With 10 characters and the cursor
        // at 8, a length of 4 moves it to 12, and ok() stays false from then on.
        position += length;
        return ok() ? header.substr(position - length, length) : std::string();
    }
    int64_t number(size_t length) { return std::atoll(text(length).c_str()); }

private:
    // Only a reference is kept, so the header text must outlive the reader.
    const std::string &header;
    size_t position = 0;
};

struct Segment {
    int64_t rows = 0, columns = 0;
    std::string representation, compression;
    int bands = 0, bits = 8, blocksAcross = 1, blocksDown = 1;
    char mode = 'B';
    int tables = 0, tableSize = 0;
    std::string table;
};

} // namespace

static std::string readText(ZOV_STREAM *stream, int64_t offset, int64_t length)
{
    std::string text;
    // The range is checked against the file before memory is taken, so a huge length in a damaged
    // header yields an empty text instead of a huge allocation.
    if (offset >= 0 && length > 0 && offset + length <= stream->size && zovSeek(stream, offset)) {
        text.resize(size_t(length));
        text.resize(zovRead(text.data(), 1, text.size(), stream));
    }
    return text;
}

// A date follows these digits.
static size_t downgradeField(const std::string &header, size_t offset)
{
    // The 40 characters push back every later field, so callers add them to their offsets. The
    // offset must not exceed the text's length, or compare throws; the callers check for 363 and
    // 400 characters first.
    return header.compare(offset, 6, "999998") == 0 ? 40 : 0;
}

// From version 2.1 on a blank also means that there are no coordinates.
static Segment readSegment(const std::string &header, bool isOld)
{
    Segment segment;
    FieldReader in(header);
    in.skip(333 + downgradeField(header, 284));
    segment.rows = in.number(8);
    segment.columns = in.number(8);
    in.skip(3);
    segment.representation = in.text(8);
    in.skip(8 + 2 + 1);
    const std::string coordinates = in.text(1);
    if (coordinates != "N" && (isOld || coordinates != " "))
        in.skip(60);
    // One digit counts comments of 80 characters each, so 3 skips 240.
    in.skip(80 * size_t(std::clamp<int64_t>(in.number(1), 0, 9)));
    segment.compression = in.text(2);
    // The loader refuses such images later, but the field must be passed for the band count to be
    // found.
    if (segment.compression != "NC" && segment.compression != "NM")
        in.skip(4);
    segment.bands = int(in.number(1));
    // Every band is walked because its length varies and the fields behind depend on it. A band
    // with 3 tables of 256 entries takes 12 + 1 + 5 + 768 = 786 characters. Only the first band's
    // tables are kept.
    for (int band = 0; band < segment.bands; ++band) {
        in.skip(2 + 6 + 1 + 3);
        const int tables = int(in.number(1));
        if (tables <= 0)
            continue;
        const int size = int(std::clamp<int64_t>(in.number(5), 0, 65536));
        const std::string table = in.text(size_t(tables) * size);
        if (band == 0) {
            segment.tables = tables;
            segment.tableSize = size;
            segment.table = table;
        }
    }
    in.skip(1);
    const std::string mode = in.text(1);
    segment.mode = mode.empty() ? 'B' : mode[0];
    segment.blocksAcross = int(in.number(4));
    segment.blocksDown = int(in.number(4));
    in.skip(8);
    // If the text ended anywhere before, this is 0, and the loader's test for 8 bits turns the
    // image down.
    segment.bits = int(in.number(2));
    return segment;
}

static int zovLoadNitf(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const bool isNato = zovHasBytesAt(stream, 0, "NSIF");
    if (!isNato && !zovHasBytesAt(stream, 0, "NITF"))
        return ZOV_NOT_THIS_FORMAT;
    // 404 characters are enough for the image count even when the date moves it back by 40, where
    // it ends at 403.
    const std::string start = readText(stream, 0, std::min<int64_t>(stream->size, 404));
    if (start.size() < 363)
        return ZOV_NOT_THIS_FORMAT;
    const size_t lengthField = 354 + downgradeField(start, 280);
    // The shifted field can lie behind a short text, where substr would throw. The minimum makes
    // it an empty text and the length 0, which fails the test below.
    const int64_t headerLength = std::atoll(start.substr(std::min(lengthField, start.size()), 6).c_str());
    const std::string header = readText(stream, 0, headerLength);
    // Behind the length field's start there must be room for its 6 digits and the 3 of the image
    // count.
    if (headerLength < int64_t(lengthField) + 9 || header.empty())
        return ZOV_NOT_THIS_FORMAT;

    FieldReader in(header);
    in.skip(lengthField + 6);
    const int count = int(in.number(3));
    if (count < 1)
        return zovLoadRefuse(ctx, "NITF: No images !");
    ctx->imageCount = count;
    int64_t offset = headerLength, subheader = 0;
    // Adds up the sizes of all images before the wanted one and stops at its subheader. With a
    // header of 404 and a first image of 439 + 1000 bytes, the second subheader is at 1843.
    for (int i = 0; i <= std::min(ctx->imageIndex, count - 1); ++i) {
        if (i > 0)
            offset += subheader;
        subheader = in.number(6);
        const int64_t data = in.number(10);
        if (i < std::min(ctx->imageIndex, count - 1))
            offset += data;
    }
    const std::string text = readText(stream, offset, subheader);
    // The 400 characters also keep the comparison inside readSegment within the text.
    if (!in.ok() || text.size() < 400)
        return ZOV_NOT_THIS_FORMAT;
    if (text.compare(0, 2, "IM") != 0)
        return ZOV_BAD_DATA;
    const Segment segment = readSegment(text, !isNato && header.compare(4, 5, "02.00") == 0);
    if (segment.compression != "NC")
        return zovLoadRefuse(ctx, "NITF: Compressed images are not supported !");
    const std::string &kind = segment.representation;
    // A mapped image has one band of indices with three tables; a colour image must have its bands
    // interleaved by pixel, since its lines are read as 24-bit pixels.
    const bool isMapped = kind.compare(0, 7, "RGB/LUT") == 0 && segment.bands == 1 && segment.tables == 3;
    const bool isColor = kind.compare(0, 3, "RGB") == 0 && segment.bands == 3 && segment.mode == 'P';
    const bool isGrey = kind.compare(0, 4, "MONO") == 0 && segment.bands == 1;
    if (!isMapped && !isColor && !isGrey)
        return zovLoadRefuse(ctx, "NITF: Image representation not supported !");
    if (segment.bits != 8 || segment.blocksAcross > 1 || segment.blocksDown > 1)
        return zovLoadRefuse(ctx, "NITF: Image layout not supported !");
    if (segment.rows < 1 || segment.rows > ZOV_MAX_SIDE || segment.columns < 1 || segment.columns > ZOV_MAX_SIDE)
        return ZOV_NOT_THIS_FORMAT;

    ZOV_IMAGE_HEADER image = zovImageHeader(
        int(segment.columns), int(segment.rows), isColor ? 24 : 8, "National Imagery Transmission Format");
    zovSeek(stream, offset + subheader);
    if (int status = zovLoadBegin(ctx, &image))
        return status;
    const int status = zovReadRawLines(stream, ctx, &image);
    uint8_t palette[256][3] = {};
    // The file holds one whole table after another, the palette wants triples. With 256 entries, i
    // = 5 is channel 2 of entry 1, taken from 2 * 256 + 1 = 513. Larger tables keep their own
    // stride, but only 256 entries are used.
    for (int i = 0; i < 3 * std::min(segment.tableSize, 256) && isMapped; ++i) {
        const size_t channel = size_t(i) % 3, entry = size_t(i) / 3;
        if (channel * size_t(segment.tableSize) + entry < segment.table.size())
            palette[entry][channel] = uint8_t(segment.table[channel * size_t(segment.tableSize) + entry]);
    }
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, isMapped ? palette : nullptr);
    return status;
}

static const ZOV_FORMAT rows[] = {
    { "nitf", "National Imagery Transmission F.", "ntf,nitf,nsf,nsif", ZOV_FORMAT_PROBED, zovLoadNitf },
};
static const ZovFormatFamily family(rows);
