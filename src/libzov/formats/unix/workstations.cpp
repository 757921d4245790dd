// Rasters of Unix workstations and of research software.
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <cstdio>
#include <string>

// Loads seven unrelated raster types, each with its own function in the table at the end. They
// share a pattern: check the mark, take the sizes from a small header, fill in the image header
// and hand over lines. Most can leave the lines to the common raw loader, while the two text types
// decode theirs character by character. A wrong mark or an impossible size is answered with "not
// this format", so that another loader may try.
constexpr int longestSide = 15999;

// Gives -1 for anything else, which the callers use to tell digits from line breaks and run
// letters.
static int hexDigit(int c)
{
    return c >= '0' && c <= '9' ? c - '0'
        : c >= 'A' && c <= 'F'  ? c - 'A' + 10
        : c >= 'a' && c <= 'f'  ? c - 'a' + 10
                                : -1;
}

// Words about a person, an empty line, and the face in hexadecimal digits
static int zovLoadFaceServer(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    char line[512];
    int width = 0, height = 0, bits, imageWidth = 0, imageHeight = 0;
    for (;;) {
        if (!std::fgets(line, sizeof line, stream->file))
            return ZOV_NOT_THIS_FORMAT;
        const std::string_view text(line, std::strcspn(line, "\r\n"));
        // An empty line ends the header, and the digits start right behind it.
        if (text.empty())
            break;
        // There is no mark to check, so each header line has to be printable and contain a colon.
        const bool isText
            = std::all_of(text.begin(), text.end(), [](unsigned char c) { return c >= ' ' || c == '\t'; });
        if (!isText || text.find(':') == text.npos)
            return ZOV_NOT_THIS_FORMAT;
        // The other size is that of the picture as it was scanned.
        std::sscanf(line, "PicData: %d %d %d", &width, &height, &bits);
        // sscanf leaves its targets alone when the line begins differently, so sizes found earlier
        // survive the other lines.
        std::sscanf(line, "Image: %d %d %d", &imageWidth, &imageHeight, &bits);
    }
    // The size in PicData goes first; the one in Image counts only if that is missing or 0.
    if (!width) {
        width = imageWidth;
        height = imageHeight;
    }
    if (width < 1 || height < 1)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "Usenix FaceServer");
    header.origin = ZOV_ORIGIN_BOTTOM;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) -> int {
        // Counts digits, two for each pixel.
        for (int half = 0; half < 2 * width;) {
            const int c = getc_unlocked(stream->file), digit = hexDigit(c);
            if (c == EOF)
                return ZOV_READ_ERROR;
            // Line breaks may fall anywhere between the digits.
            if (digit < 0)
                continue;
            // The first digit overwrites the byte and the second is added to it: 7 and F give
            // 0x70, then 0x7F.
            buffer[half / 2] = uint8_t(half % 2 ? buffer[half / 2] | digit : digit << 4);
            ++half;
        }
        return ZOV_OK;
    });
    zovLoadEnd(ctx);
    return status;
}

static int zovLoadCmuWm(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[14];
    ByteReader in = zovReadHead(stream, head);
    if (in.be32() != 0xF10040BB)
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t width = in.be32(), height = in.be32();
    const int depth = in.be16();
    // Subtracting 1 from an unsigned 0 gives the largest number, so a single comparison refuses
    // both 0 and sides above 15999.
    if (width - 1 >= longestSide || height - 1 >= longestSide)
        return ZOV_NOT_THIS_FORMAT;
    return in.ok() ? zovLoadRawLines(stream, ctx, zovImageHeader(int(width), int(height), depth, "CMU Window Manager"))
                   : ZOV_READ_ERROR;
}

namespace {

// One row of a raster object: hexadecimal digits, and letters for runs
class AtkRow {
public:
    AtkRow(FILE *source, uint8_t *buffer, int size)
        : file(source)
        , out(buffer)
        , left(size)
    {
    }

    int read();
    // Set when the mark that ended the row also ends the whole raster. No further row may be read
    // then.
    bool dataEnded = false;

private:
    // Cuts a run that is longer than the row, so the buffer is never overrun.
    void put(int value, int count)
    {
        for (; count > 0 && left > 0; --count, --left)
            *out++ = uint8_t(value);
    }

    FILE *const file;
    uint8_t *out;
    // The bytes of the row that are still to be filled.
    int left;
};

} // namespace

// Reads up to the mark behind the row, even when the row is already full, so that the next call
// starts at the next row. Anything but white space between a full row and its mark is an error.
int AtkRow::read()
{
    // -1 means that no first digit is waiting for its partner.
    int high = -1, repeat = 1;
    for (;;) {
        const int c = getc_unlocked(file);
        if (c == EOF)
            return ZOV_READ_ERROR;
        // A bar ends the row, a backslash or brace the data. What is still missing of the row
        // becomes zero.
        if (c == '|' || c == '\\' || c == '{') {
            put(0, left);
            dataEnded = c != '|';
            return ZOV_OK;
        }
        if (c <= ' ')
            continue;
        // The characters from ':' to '?' follow '9' and serve as further digits for 10 to 15.
        const int digit = c >= ':' && c <= '?' ? c - '0' : hexDigit(c);
        if (left == 0)
            return ZOV_READ_ERROR;
        if (c <= '/') {
            // '!' gives 2 and '/' gives 16. In "#7f" the '#' stands for 4, so four bytes of 0x7F
            // are written.
            repeat = c - 31;
        } else if (digit >= 0 && high < 0) {
            high = digit;
        } else if (digit >= 0) {
            put(high << 4 | digit, repeat);
            high = -1;
            repeat = 1;
        } else {
            // Capital letters are runs of set bytes and small ones of zeros: 'G' is 1 byte, 'J' is
            // 4 and 'Z' is 20.
            if (c >= 'G' && c <= 'Z')
                put(0xFF, c - 'F');
            else if (c >= 'g' && c <= 'z')
                put(0, c - 'f');
            // Any such letter, also an unknown one, drops a waiting digit or repeat count.
            high = -1;
            repeat = 1;
        }
    }
}

static int zovLoadAtkRaster(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int longest = 1000000;
    char word[5] = {}, begin[19] = {};
    int version = 0, width = 0, height = 0, end = 0;
    // The mark has 18 characters; the array has one more, which stays zero and ends the string.
    if (zovReadExactly(stream, begin, 18) || std::string_view(begin) != "\\begindata{raster,")
        return ZOV_NOT_THIS_FORMAT;
    // The scales and the part that is shown don't count.
    if (std::fscanf(stream->file, "%*d} %d %*d %*d %*d %*d %*d %*d %*d%n", &version, &end) != 1 || version < 2)
        return ZOV_NOT_THIS_FORMAT;
    // Leaves the rest of the line unread by the parser, but stops at a backslash as well.
    for (int c; (c = getc_unlocked(stream->file)) != '\n' && c != '\\';) {
        if (c == EOF)
            return ZOV_NOT_THIS_FORMAT;
    }
    if (std::fscanf(stream->file, " %4s %*d %d %d", word, &width, &height) != 3 || std::string_view(word) != "bits"
        || width < 1 || height < 1 || width > longest || height > longest)
        return ZOV_NOT_THIS_FORMAT;

    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 1, "Andrew Raster object");
    // Checked against the file size before loading begins, as a short text can claim a million
    // lines.
    if (!zovIsPlausible(header, stream->size))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    bool dataEnded = false;
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) -> int {
        // The row that carries the end mark still counts. Only a line wanted after it is an error.
        if (dataEnded)
            return ZOV_READ_ERROR;
        // Rows are whole bytes: 10 pixels take 2.
        AtkRow row(stream->file, buffer, (width + 7) / 8);
        const int read = row.read();
        dataEnded = row.dataEnded;
        return read;
    });
    zovLoadEnd(ctx, ZOV_PALETTE_INVERTED);
    return status;
}

static int zovLoadMgr(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // A depth of 0 means that it is stored behind the sizes; the padding is in bits.
    static const struct {
        std::string_view mark;
        int bits, padding;
    } kinds[] = { { "yz", 0, 8 }, { "xz", 1, 32 }, { "zz", 1, 16 }, { "zy", 8, 16 } };
    uint8_t head[6];
    ByteReader in = zovReadHead(stream, head);
    // The successful match also moves the reader past the two letters, so the sizes come next.
    const auto kind = std::find_if(std::begin(kinds), std::end(kinds), [&](const auto &k) { return in.match(k.mark); });
    if (kind == std::end(kinds))
        return ZOV_NOT_THIS_FORMAT;
    const auto side = [&in] {
        // Each character carries 6 bits above a blank: '#' and '!' are 3 and 1, which makes 3 * 64
        // + 1 = 193.
        const int high = in.u8() - 32, low = in.u8() - 32;
        return high * 64 + low;
    };
    const int width = side(), height = side();
    int bits = kind->bits;
    if (!bits) {
        // This byte lies behind the 6 of the head, so it comes from the stream. At the end of the
        // file the result is negative and refused below.
        bits = getc_unlocked(stream->file) - 32;
        getc_unlocked(stream->file);
    }
    if (!in.ok() || width < 1 || height < 1 || bits < 1 || bits > 8)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, bits, "MGR bitmap");
    // 10 pixels of 1 bit with padding 32 round up to one unit, which is 4 bytes.
    header.bytesPerPlane = (width * bits + kind->padding - 1) / kind->padding * (kind->padding / 8);
    // Two letters are a weak signature: any text may begin so.
    if (zovBytesLeft(stream) < int64_t(header.bytesPerPlane) * height)
        return ZOV_NOT_THIS_FORMAT;
    return zovLoadRawLines(stream, ctx, header, ZOV_PALETTE_INVERTED);
}

static int zovLoadPm(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr uint32_t bytes = 0x8001, integers = 0x8004;
    uint8_t head[28];
    ByteReader in = zovReadHead(stream, head);
    // The mark tells the byte order by its spelling, so it has to be matched before any number is
    // read.
    const bool isBigEndian = in.match("VIEW");
    if (!isBigEndian && !in.match("WEIV"))
        return ZOV_NOT_THIS_FORMAT;
    in.setBigEndian(isBigEndian);
    // The height comes before the width in this header.
    const uint32_t planes = in.u32(), height = in.u32(), width = in.u32(), bands = in.u32(), form = in.u32();
    in.skip(4);
    if (!in.ok())
        return ZOV_READ_ERROR;
    if (width - 1 >= longestSide || height - 1 >= longestSide)
        return ZOV_NOT_THIS_FORMAT;
    const bool isKnown
        = (form == bytes && (planes == 1 || planes == 3 || planes == 4)) || (form == integers && planes == 1);
    if (bands != 1 || !isKnown)
        return zovLoadRefuse(ctx, "PM : Unknown image type !");
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), form == bytes ? 8 : 32, "PM");
    header.planes = int16_t(planes);
    // A little-endian integer holds its bytes in the opposite order, so the line is marked as
    // reversed.
    header.flags = planes > 1 ? ZOV_LINE_SEPARATE_PLANES : form == integers && !isBigEndian ? ZOV_LINE_REVERSED : 0;
    return zovLoadRawLines(stream, ctx, header);
}

static int zovLoadInshape(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[16];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("IS_IMAGE"))
        return ZOV_NOT_THIS_FORMAT;
    in.skip(2);
    // The depth comes before the sides. Up to 8 bits the picture is shown inverted.
    const int bits = in.be16(), width = in.be16(), height = in.be16();
    return in.ok() ? zovLoadRawLines(
               stream, ctx, zovImageHeader(width, height, bits, "Inshape"), bits <= 8 ? ZOV_PALETTE_INVERTED : 0)
                   : ZOV_READ_ERROR;
}

static int zovLoadEnhanceSimplex(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int pixelsAt = 812;
    uint8_t head[pixelsAt];
    ByteReader in = zovReadHead(stream, head);
    // The length is given because the zero byte would otherwise end the string. The header also
    // has to name the offset of the pixels, which is the size of the head read here.
    if (!in.match(std::string_view("TMS\0", 4)) || in.be16() != pixelsAt)
        return ZOV_NOT_THIS_FORMAT;
    const int width = in.be16(), height = in.be16(), bits = in.be16();
    // The palette below is taken from the head, so all of it must be there.
    if (in.size() < sizeof head)
        return ZOV_READ_ERROR;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, bits, "Enhance simplex");
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovReadRawLines(stream, ctx, &header);
    uint8_t palette[768];
    // Turns three tables of 256 bytes, from offset 36 on, into triples. For i = 4, the green of
    // colour 1, that is byte 36 + 256 + 1 = 293.
    for (int i = 0; i < 768; ++i)
        palette[i] = head[36 + i % 3 * 256 + i / 3];
    // The tables are ignored for 1 bit and for true colour.
    if (bits == 1 || bits >= 24)
        zovLoadEnd(ctx, bits == 1 ? ZOV_PALETTE_INVERTED : 0);
    else
        zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, palette);
    return status;
}

// The face entry alone has no flag for probing, as its header has no fixed mark.
static const ZOV_FORMAT rows[] = {
    { "face", "Usenix FaceServer", "fac,face", 0, zovLoadFaceServer },
    { "cmu", "CMU Window Manager", "cmu", ZOV_FORMAT_PROBED, zovLoadCmuWm },
    { "atk", "Andrew Toolkit raster object", "atk", ZOV_FORMAT_PROBED, zovLoadAtkRaster },
    { "mgr", "MGR bitmap", "mgr", ZOV_FORMAT_PROBED, zovLoadMgr },
    { "pm", "PM", "pm", ZOV_FORMAT_PROBED, zovLoadPm },
    { "iim", "Inshape", "iim", ZOV_FORMAT_PROBED, zovLoadInshape },
    { "esm", "Enhance Simplex", "esm", ZOV_FORMAT_PROBED, zovLoadEnhanceSimplex },
};
static const ZovFormatFamily family(rows);
