// Cameras, scanners and programs that pack their pixels in a way of their own.
#include "libzov/formats/common/inflate.h"
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdio>
#include <string>
#include <vector>

using namespace std::literals;

namespace {

// A 0 in the range or the saturation means that the file did not tell it. A file without a version
// counts as version 1.
struct StxHeader {
    int width = 0, height = 0, range = 0, saturation = 0, background = 0, version = 1;
};

} // namespace

// Takes away spaces and control characters at both ends. The casts matter where char is signed:
// bytes from 0x80 on would be negative there and be trimmed as well.
static std::string_view trimmed(std::string_view text)
{
    while (!text.empty() && uint8_t(text.front()) <= ' ')
        text.remove_prefix(1);
    while (!text.empty() && uint8_t(text.back()) <= ' ')
        text.remove_suffix(1);
    return text;
}

// Lines "key = value" up to the key "End"
static int readStxHeader(std::string_view text, StxHeader *header)
{
    // The keys lead straight to the header's fields, so a new key needs only a field and an entry
    // here.
    const struct {
        std::string_view key;
        int *value;
    } known[] = { { "Width", &header->width }, { "Height", &header->height }, { "Range", &header->range },
        { "Sat_level", &header->saturation }, { "Background", &header->background },
        { "Data_version", &header->version } };
    while (!text.empty()) {
        // Either character ends a line. Between "\r" and "\n" an empty line arises, whose empty
        // key matches nothing.
        const size_t end = std::min(text.find_first_of("\r\n"), text.size());
        const std::string_view line = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        // A line without "=" is all key and has an empty value, as "End" does.
        const size_t equals = std::min(line.find('='), line.size());
        const std::string_view key = trimmed(line.substr(0, equals)),
                               value = trimmed(line.substr(std::min(equals + 1, line.size())));
        if (key == "End")
            return ZOV_OK;
        for (const auto &entry : known) {
            // Without a number at its beginning, a value leaves the field's default alone. What
            // follows the digits is ignored: "12.5" gives 12.
            if (entry.key == key)
                std::from_chars(value.data(), value.data() + value.size(), *entry.value);
        }
    }
    // The text ran out before "End", so the header is not whole.
    return ZOV_READ_ERROR;
}

// The first sample whole, then differences; 0x80 announces another whole one.
static int readStxRow(ZOV_STREAM *stream, std::vector<uint16_t> *row)
{
    const size_t length = zovReadWordLE(stream);
    ZovBuffer block;
    if (int status = zovReadBlock(stream, length, &block))
        return status;
    ByteReader in(block.data(), block.size());
    // There is no mark for rows that are stored plainly; they are known by their length, two bytes
    // for each sample.
    const bool isPlain = length == 2 * row->size();
    uint16_t sample = 0;
    for (size_t x = 0; x < row->size() && !in.atEnd(); ++x) {
        if (isPlain || x == 0) {
            sample = in.le16();
        } else {
            const uint8_t change = in.u8();
            // From 1000 the change 0xFE leads to 998. 0x80 would be -128, which therefore cannot
            // be written as a difference.
            sample = change == 0x80 ? in.le16() : uint16_t(sample + int8_t(change));
        }
        (*row)[x] = sample;
    }
    // An empty block and one that ends within a sample are errors. A block that ends earlier but
    // cleanly is accepted, and the remaining samples keep the values of the row before.
    return in.ok() && length ? ZOV_OK : ZOV_READ_ERROR;
}

static int zovLoadSbigStx(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr size_t headerSize = 2048;
    char head[headerSize];
    // Only what was really read counts, so a short file ends in a failed comparison and not in
    // unset bytes.
    const std::string_view text(head, zovRead(head, 1, sizeof head, stream));
    if (text.substr(0, 2) != "ST" || text.substr(2, 1) != "-")
        return ZOV_NOT_THIS_FORMAT;
    int camera = 0;
    // Stays within the text, which has at least three characters after the test above. Without
    // digits the number remains 0.
    std::from_chars(head + 3, head + text.size(), camera);
    // The camera's name, such as "ST-10", ends with a space.
    const std::string_view kind = trimmed(text.substr(std::min(text.find(' '), text.size()), 20));
    const bool isCompressed = kind.substr(0, 16) == "Compressed Image";
    if (!isCompressed && kind.substr(0, 5) != "Image")
        return ZOV_NOT_THIS_FORMAT;
    StxHeader stx;
    // The first line has been looked at already, so the keys are read from its end on.
    if (int status = readStxHeader(text.substr(std::min(text.find_first_of("\r\n"), text.size())), &stx))
        return status;
    if (stx.width < 1 || stx.height < 1)
        return ZOV_NOT_THIS_FORMAT;
    if (stx.version != 1)
        return zovLoadRefuse(ctx, "ST-X : Bad data version !");

    char description[64];
    std::snprintf(description, sizeof description, "SBIG CCD ST-%d/Standard Image", camera);
    ZOV_IMAGE_HEADER header = zovImageHeader(stx.width, stx.height, 8, description);
    zovReportFileDepth(&header, 16, 1);
    if (isCompressed) {
        header.compression = ZOV_COMPRESSION_OTHER;
        std::snprintf(header.compressionText, sizeof header.compressionText, "Compressed");
    }
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // Programs that write no range still tell the highest level.
    const int range = stx.range > 0 ? stx.range : stx.saturation > 0 ? stx.saturation : 65535;
    // The background becomes 0 and the background plus the range 255. With a range of 1000 and a
    // background of 100 the sample 600 gives 127.
    const float scale = 255.0f / float(range), base = -float(stx.background) * scale;
    std::vector<uint16_t> row(size_t(stx.width));
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) -> int {
        // Plain rows go straight into memory and so take the machine's byte order, while packed
        // ones are read as little-endian.
        if (int read = isCompressed ? readStxRow(stream, &row) : zovReadExactly(stream, row.data(), 2 * row.size()))
            return read;
        // The limits come before the conversion, because samples below the background are negative
        // here.
        for (const uint16_t sample : row)
            *buffer++ = uint8_t(std::clamp(float(sample) * scale + base, 0.0f, 255.0f));
        return ZOV_OK;
    });
    zovLoadEnd(ctx);
    return status;
}

static int zovLoadAlphaBmp(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[80];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("\xFF\xFF\0\x01\x64\0\0\0\x03\0"sv))
        return ZOV_NOT_THIS_FORMAT;
    const int width = in.le16(), height = in.le16(), bits = in.le16();
    const bool hasMap = in.le16(), isCompressed = in.le16();
    // One test for all fields of the head, including those read above.
    if (in.size() < sizeof head)
        return ZOV_READ_ERROR;
    std::array<uint8_t, 768> map = {};
    if (hasMap) {
        // The file tells the highest index, so 255 means 256 colours and 768 bytes. Colours beyond
        // the 256 are skipped to bring the stream to the pixels; those that are not given stay
        // black.
        const size_t size = 3 * (size_t(zovReadWordLE(stream)) + 1), known = std::min(size, map.size());
        if (zovReadExactly(stream, map.data(), known) || !zovSkip(stream, int64_t(size - known)))
            return ZOV_READ_ERROR;
    }
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, bits, "Alpha Microsystems BMP");
    header.compression = isCompressed ? ZOV_COMPRESSION_RLE : ZOV_COMPRESSION_NONE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const auto unpack = [&](int, uint8_t *buffer) {
        // Each packed row begins with a word that is not needed, since unpacking ends when the
        // line is full.
        zovReadWordLE(stream);
        return zovPackBitsDecode(stream, buffer, header.bytesPerPlane);
    };
    const int status = isCompressed ? zovFillLines(ctx, unpack) : zovReadRawLines(stream, ctx, &header);
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, hasMap ? map.data() : nullptr);
    return status;
}

// The upper two bits of a code are its kind and the lower six its count. If the upper ones are 0,
// the lower ones are the kind and the count follows as a big-endian word. So 0x45 is five white
// bytes, and 2, 1, 0 is 256 black ones.
static int readCadRow(FILE *file, uint8_t *row, int size)
{
    constexpr int endOfRow = 4;
    // Both bytes are read in separate steps to keep their order. At the end of the file the result
    // is negative, so no run starts and the next code reports the end.
    const auto word = [file] {
        const int high = getc_unlocked(file);
        return high * 256 + getc_unlocked(file);
    };
    enum { White = 1, Black = 2, Literal = 3 };
    for (int done = 0; done < size;) {
        const int code = getc_unlocked(file), small = code & 0x3F;
        if (code == EOF)
            return ZOV_READ_ERROR;
        const int kind = code >> 6 ? code >> 6 : small;
        // Only codes without upper bits can get here, as those bits give 3 at most. The rest of
        // the row stays as the caller has filled it.
        if (kind == endOfRow || kind == endOfRow + 1)
            return ZOV_OK;
        // Other codes are passed over without a count.
        if (kind < White || kind > Literal)
            continue;
        for (int left = code >> 6 ? small : word(); left > 0; --left) {
            const int byte = kind == Literal ? getc_unlocked(file) : kind == White ? 0xFF : 0;
            if (byte == EOF)
                return ZOV_READ_ERROR;
            // What exceeds the row is dropped, but literal bytes are still read, or the next code
            // would be taken from the middle of them.
            if (done < size)
                row[done++] = uint8_t(byte);
        }
    }
    return ZOV_OK;
}

static int zovLoadCadCamera(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    enum { Plain = 1, RunLength = 2 };
    uint8_t head[38];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("CAD/camera image 1.0\0"sv))
        return ZOV_NOT_THIS_FORMAT;
    // The sides stand at 28 and 30, the coding at 35.
    in.seek(28);
    const int width = in.be16(), height = in.be16();
    in.skip(3);
    const int coding = in.u8();
    if (in.size() < sizeof head)
        return ZOV_READ_ERROR;
    if (coding != Plain && coding != RunLength)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 1, "Autocad CAD-Camera");
    if (coding == Plain)
        return zovLoadRawLines(stream, ctx, header);
    header.compression = ZOV_COMPRESSION_RLE;
    // The sides are measured against the file's size before anything is set up for them.
    if (!zovIsPlausible(header, stream->size))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) {
        // A row may end early, and its rest is then black.
        std::fill_n(buffer, header.bytesPerPlane, 0);
        return readCadRow(stream->file, buffer, header.bytesPerPlane);
    });
    zovLoadEnd(ctx);
    return status;
}

// Numbers in plain text: all samples, or runs that may get some noise
static int loadPunkText(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    int width, height, coding, noise, unused;
    // All five numbers must be there, even the one without a use, as the samples follow right
    // behind them.
    if (std::fscanf(stream->file, "%d %d %d %d %d", &width, &height, &coding, &noise, &unused) != 5)
        return ZOV_READ_ERROR;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 24, "Punk Productions Picture(Ascii)");
    header.compression = coding == 1 ? ZOV_COMPRESSION_RLE : ZOV_COMPRESSION_NONE;
    if (!zovIsPlausible(header, stream->size))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // Kept outside the line function, because a run may go on in the next row.
    int left = 0, color[3] = {};
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) -> int {
        for (int i = 0; !coding && i < 3 * width; ++i) {
            int sample;
            if (std::fscanf(stream->file, "%d", &sample) != 1)
                return ZOV_READ_ERROR;
            buffer[i] = uint8_t(sample);
        }
        for (int x = 0; coding && x < width; ++x, --left) {
            // A loop, as runs with a count of 0 or less give no pixel and must be passed over.
            while (left < 1) {
                if (std::fscanf(stream->file, "%d %d %d %d", &left, &color[0], &color[1], &color[2]) != 4)
                    return ZOV_READ_ERROR;
            }
            // Noise is added only where the brightest part leaves room for it. With 20, colours up
            // to 234 get 0 to 19 more and reach 253 at most, so they cannot wrap around to dark.
            const bool isNoisy = noise > 0 && std::max({ color[0], color[1], color[2] }) < 255 - noise;
            // Each of the three parts gets a random number of its own.
            for (const int level : color)
                *buffer++ = uint8_t(level + (isNoisy ? std::rand() % noise : 0));
        }
        return ZOV_OK;
    });
    zovLoadEnd(ctx);
    return status;
}

static int zovLoadPunkPicture(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[15];
    ByteReader in = zovReadHead(stream, head);
    if (in.match("Punk 1 ")) {
        // Reading the head went beyond the seven characters of the signature, so the numbers have
        // to be found again.
        zovSeek(stream, 7);
        return loadPunkText(stream, ctx);
    }
    if (!in.match("PP\x02"))
        return ZOV_NOT_THIS_FORMAT;
    const int width = in.le16(), height = in.le16();
    in.skip(4);
    const uint32_t size = in.le32();
    if (!in.ok())
        return ZOV_READ_ERROR;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 24, "Punk Productions Picture(Binary)");
    header.flags = ZOV_LINE_REVERSED;
    header.origin = ZOV_ORIGIN_BOTTOM;
    // Rows are filled up to a multiple of 4 bytes: five pixels take 15 bytes and are stored in 16.
    header.bytesPerPlane = (3 * width + 3) / 4 * 4;
    header.compression = ZOV_COMPRESSION_ZIP;
    // Information needs nothing from the packed data, so unpacking is spared.
    if (ctx->infoOnly)
        return zovLoadBegin(ctx, &header);
    ZovBuffer packed;
    std::vector<uint8_t> lines;
    // The size in the head may exceed the file; what is left is tried then.
    int inflated = zovReadBlock(stream, std::min<uint64_t>(size, uint64_t(zovBytesLeft(stream))), &packed);
    if (!inflated)
        inflated = zovInflate(packed.data(), packed.size(), uint64_t(header.bytesPerPlane) * height, &lines);
    // The lines are handed over even after a failure, to show what could be unpacked. An error
    // from here goes before the earlier one.
    const int status = zovLoadLines(ctx, &header, lines.data(), lines.size());
    return status ? status : inflated;
}

namespace {

// Records with a tag and a length, whose contents follow each other
class AutologicData {
public:
    explicit AutologicData(FILE *source)
        : file(source)
    {
    }

    // EOF at the end, or where a record of another kind begins.
    int next(bool packed)
    {
        constexpr int packedTag = 0xFF08;
        // A loop, because records without contents are passed over.
        while (left == 0) {
            const int tag = word();
            // Lengths count words of two bytes. When the file has ended, the word is -1 and the
            // length becomes negative, which ends the reading below.
            left = 2 * word();
            // Unpacked data may stand in records with any tag, packed data only in those with this
            // one.
            if (left < 0 || (packed && tag != packedTag))
                return EOF;
        }
        --left;
        return getc_unlocked(file);
    }
    bool atRecordEnd() const { return left == 0; }
    // Only for the byte that `next` has just given: the C library promises room for one, and the
    // count is raised to match.
    void putBack(int byte)
    {
        ungetc(byte, file);
        ++left;
    }

private:
    int word()
    {
        const int high = getc_unlocked(file), low = getc_unlocked(file);
        // If the first byte is missing, so is the second; one test is enough for both.
        return low == EOF ? -1 : high << 8 | low;
    }

    FILE *const file;
    int left = 0;
};

} // namespace

static int zovLoadAutologic(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // With 255 colours each byte is a pixel of its own, and there are no runs.
    constexpr int allColors = 255, runMark = 0x80;
    uint8_t head[18];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("\xFF\x04\0\x07"sv))
        return ZOV_NOT_THIS_FORMAT;
    const int width = in.be16(), height = in.be16();
    in.seek(17);
    const int colors = in.u8();
    if (!in.ok())
        return ZOV_READ_ERROR;
    // A number below 2 tells nothing about the depth, so 8 bits are taken.
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, colors >= 2 ? zovBitsForColors(colors) : 8, "Autologic");
    header.flags = ZOV_LINE_BYTE_PER_PIXEL;
    header.bytesPerPlane = width;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    AutologicData data(stream->file);
    // The colour and what is left of its run last from one row into the next.
    int value = 0, left = 0;
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) -> int {
        for (int x = 0; x < width; ++x, --left) {
            if (left == 0) {
                left = 1;
                const int byte = data.next(colors != allColors);
                if (byte == EOF)
                    return ZOV_READ_ERROR;
                // A byte below 0x80 is a new colour. Others are counts and leave the colour as it
                // was.
                if (colors == allColors || byte < runMark)
                    value = byte;
                // A count without a colour before it goes on with the last colour.
                if (colors != allColors && byte >= runMark) {
                    left = (byte & 0x7F) + 1;
                } else if (colors != allColors && !data.atRecordEnd()) {
                    // Looks for a count behind the colour. 5 and 0x83 are four pixels of colour 5;
                    // after 5 and 6 the 6 is a colour again and goes back for the next turn. At a
                    // record's end nothing is looked up, since the byte would belong to another
                    // record and could not be given back to this one.
                    const int count = data.next(true);
                    if (count >= runMark)
                        left = (count & 0x7F) + 1;
                    else if (count != EOF)
                        data.putBack(count);
                }
            }
            buffer[x] = uint8_t(value);
        }
        return ZOV_OK;
    });
    zovLoadEnd(ctx, ZOV_PALETTE_INVERTED);
    return status;
}

namespace {

// Squares of 64 pixels that are of one colour or split into four
class MrfSquares {
public:
    static constexpr int side = 64;

    MrfSquares(FILE *source, int across)
        : lineBytes(across * side / 8)
        , band(size_t(lineBytes) * side)
        , file(source)
    {
    }

    // True once a bit was wanted from behind the file's end, not already when the last byte has
    // been used up.
    bool ended() const { return exhausted; }
    void clear() { std::fill(band.begin(), band.end(), 0); }
    // A 1 says that the square has one colour, and the next bit tells which; a 0 splits it. Three
    // quarters are decoded by calls and the fourth by going round the loop with x and y moved to
    // it. A single pixel cannot be split, so it has only its colour bit. The bits 1, 1 fill all 64
    // by 64 pixels.
    void decode(int x, int y, int size)
    {
        while (size > 1 && !bit() && !exhausted) {
            size /= 2;
            decode(x, y, size);
            decode(x + size, y, size);
            decode(x, y + size, size);
            x += size;
            y += size;
        }
        // Nothing is written for 0, so the band has to be cleared before its squares are decoded.
        if (!bit())
            return;
        for (int row = y; row < y + size; ++row) {
            for (int column = x; column < x + size; ++column)
                band[size_t(row) * lineBytes + column / 8] |= uint8_t(0x80 >> column % 8);
        }
    }

    // Must stay in front of `band`, whose size is computed from it: members are set up in the
    // order of their declaration.
    const int lineBytes;
    std::vector<uint8_t> band;

private:
    bool bit()
    {
        if (!left) {
            byte = getc_unlocked(file);
            exhausted |= byte == EOF;
            // Behind the end all bits are 1, so no square is split any more and the open calls
            // finish soon.
            byte = exhausted ? 0xFF : byte;
            left = 8;
        }
        // The highest bit of a byte comes first.
        return byte >> --left & 1;
    }

    FILE *const file;
    int byte = 0, left = 0;
    bool exhausted = false;
};

} // namespace

static int zovLoadMarksRussel(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[13];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("MRF1"))
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t width = in.be32(), height = in.be32();
    if (in.size() < sizeof head)
        return ZOV_READ_ERROR;
    // Compared before the conversion to int, where values from 0x80000000 on would turn negative.
    if (width > uint32_t(ZOV_MAX_SIDE) || height > uint32_t(ZOV_MAX_SIDE))
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 1, "Mrf");
    if (!zovIsPlausible(header, stream->size))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // A part of a square at the right counts as a whole one: 100 pixels need two squares and thus
    // lines of 16 bytes.
    const int across = (header.width + MrfSquares::side - 1) / MrfSquares::side;
    MrfSquares squares(stream->file, across);
    int status = ZOV_OK;
    // One band of 64 rows at a time. The last one is decoded and handed over in full height, even
    // if the picture ends within it.
    for (int top = 0; top < header.height && !status; top += MrfSquares::side) {
        squares.clear();
        for (int i = 0; i < across && !squares.ended(); ++i)
            squares.decode(i * MrfSquares::side, 0, MrfSquares::side);
        // A band during which the file ended is not shown; those before it are.
        status = squares.ended() ? int(ZOV_READ_ERROR)
                                 : zovLoadPutBlock(ctx, squares.band.data(), size_t(squares.lineBytes), 0, top,
                                     MrfSquares::side, 0, header.width);
    }
    zovLoadEnd(ctx);
    return status;
}

static int zovLoadLss16(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[56];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("\x3D\xF3\x13\x14"))
        return ZOV_NOT_THIS_FORMAT;
    const int width = in.le16(), height = in.le16();
    // The head includes the 16 colours, 48 bytes from byte 8 on.
    if (in.size() < sizeof head)
        return ZOV_READ_ERROR;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 4, "LSS16");
    header.flags = ZOV_LINE_BYTE_PER_PIXEL;
    header.compression = ZOV_COMPRESSION_RLE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) -> int {
        // Set anew for each row. A row starts with a whole byte, so a half left over from the row
        // before is dropped, and colour 0 counts as the one before its first pixel.
        int pair = 0, previous = 0;
        bool highIsNext = false;
        const auto nibble = [&] {
            if (!highIsNext)
                pair = getc_unlocked(stream->file);
            highIsNext = !highIsNext;
            // The lower half comes first. The flag has been turned already when it is tested here.
            return highIsNext ? pair & 15 : pair >> 4;
        };
        for (int x = 0; x < width;) {
            const int color = nibble();
            int count = 1;
            // A colour that differs from the last is one pixel. The same colour again has a count
            // behind it: 3, 3, 5 are six pixels of colour 3. A count of 0 announces a longer one
            // in two further halves, so 3, 0, 2, 1 after a 3 adds 2 + 16 + 16, which is 34.
            if (color == previous && !(count = nibble())) {
                count = nibble() + 16;
                count += 16 * nibble();
            }
            // One test after all halves of a code, since `pair` remains EOF whichever of them met
            // the end.
            if (pair == EOF)
                return ZOV_READ_ERROR;
            previous = color;
            // A run does not go on in the next row; what exceeds the width is dropped.
            for (; count > 0 && x < width; --count)
                buffer[x++] = uint8_t(color);
        }
        return ZOV_OK;
    });
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 6, head + 8);
    return status;
}

// Each row tells where its colour changes, counted from the right.
static int zovLoadRlc2(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int longestSide = 16000;
    // The height comes first. There is no signature, so only the limits on both sides tell other
    // files apart.
    const int height = zovReadWordBE(stream), width = zovReadWordBE(stream);
    if (!width || !height || width > longestSide || height > longestSide)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 1, "Image Systems RLC2");
    header.flags = ZOV_LINE_BYTE_PER_PIXEL;
    header.bytesPerPlane = width;
    header.compression = ZOV_COMPRESSION_RLE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) -> int {
        uint8_t count[2];
        ZovBuffer ends;
        if (int read = zovReadExactly(stream, count, sizeof count))
            return read;
        // The count is one of pairs, each with two ends of two bytes: 3 stands for 12 bytes and
        // six ends.
        if (int read = zovReadBlock(stream, 4 * uint64_t(count[0] << 8 | count[1]), &ends))
            return read;
        ByteReader in(ends.data(), ends.size());
        std::fill_n(buffer, width, 0);
        int x = 0;
        // The colour changes at each end, beginning with 1. For a width of 8 the ends 2, 5 and 6
        // give 11000100, which the reversal turns into 00100011.
        for (uint8_t value = 1; !in.atEnd(); value ^= 1) {
            const int end = in.be16();
            // An end beyond the line closes it, and the pixels not reached stay 0.
            if (end > width)
                break;
            for (; x < end; ++x)
                buffer[x] = value;
            x = end;
        }
        std::reverse(buffer, buffer + width);
        return ZOV_OK;
    });
    zovLoadEnd(ctx);
    return status;
}

static int zovLoadAdex(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[12];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("PICT"))
        return ZOV_NOT_THIS_FORMAT;
    // Each value is read before the next one, so their order here is that of the head.
    const int coding = in.u8(), bits = in.u8(), width = in.le16(), height = in.le16(), colors = in.le16();
    if (coding > 1)
        return ZOV_NOT_THIS_FORMAT;
    ZovBuffer map;
    // The colours are always there, and two more bytes stand between them and the pixels.
    if (!in.ok() || !colors || zovReadBlock(stream, 3 * uint64_t(colors), &map) || !zovSkip(stream, 2))
        return ZOV_READ_ERROR;
    std::array<uint8_t, 768> palette = {};
    // The picture gets 256 colours at most; missing ones are black.
    std::copy_n(map.data(), std::min(map.size(), palette.size()), palette.data());
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, bits, "ADEX");
    header.origin = ZOV_ORIGIN_BOTTOM;
    header.compression = coding ? ZOV_COMPRESSION_RLE : ZOV_COMPRESSION_NONE;
    if (!zovIsPlausible(header, stream->size))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const auto unpack = [&](int, uint8_t *buffer) -> int {
        // The codes are read anew for each line, so a run ends with its line at the latest. A
        // count of 0 writes nothing and leads to the next code.
        for (int done = 0; done < header.bytesPerPlane;) {
            uint8_t code[4];
            if (int read = zovReadExactly(stream, code, sizeof code))
                return read;
            // The count is one of byte pairs. For 2, `left` goes 4, 3, 2, 1, which writes the
            // third and the fourth byte of the code in turn, twice.
            for (int left = 2 * (code[0] | code[1] << 8); left > 0 && done < header.bytesPerPlane; --left, ++done)
                buffer[done] = code[2 + left % 2];
        }
        return ZOV_OK;
    };
    const int status = coding ? zovFillLines(ctx, unpack) : zovReadRawLines(stream, ctx, &header);
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, palette.data());
    return status;
}

static int zovLoadHsiRaw(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[32];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("mhwanh") || !in.skip(2))
        return ZOV_NOT_THIS_FORMAT;
    const int width = in.be16(), height = in.be16(), colors = in.be16();
    // A picture without colours in its head has three bytes for each pixel instead of an index.
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, colors ? zovBitsForColors(colors) : 24, "HSI Raw");
    header.xDpi = in.be16();
    header.yDpi = in.be16();
    in.skip(2);
    // The word is read before `colors` is tested, so the reader moves on in either case. The
    // skipping applies only to pictures with a palette.
    const bool isCompressed = in.be16(), skipsLines = in.be16() && colors;
    header.flags = colors ? ZOV_LINE_BYTE_PER_PIXEL : 0;
    header.bytesPerPlane = colors ? width : 3 * width;
    header.compression = isCompressed ? ZOV_COMPRESSION_RLE : ZOV_COMPRESSION_NONE;
    ZovBuffer map;
    // Without colours this reads a block of no bytes.
    if (in.size() < sizeof head || zovReadBlock(stream, 3 * uint64_t(colors), &map))
        return ZOV_READ_ERROR;
    std::array<uint8_t, 768> palette = {};
    std::copy_n(map.data(), std::min(map.size(), palette.size()), palette.data());
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) {
        const int read = isCompressed ? zovPackBitsDecode(stream, buffer, header.bytesPerPlane)
                                      : zovReadExactly(stream, buffer, size_t(header.bytesPerPlane));
        // Such files have as many bytes again behind each line, which are not shown. They are
        // skipped by their unpacked size, whether or not the line was packed.
        zovSkip(stream, skipsLines ? header.bytesPerPlane : 0);
        return read;
    });
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, colors ? palette.data() : nullptr);
    return status;
}

// Some names share an extension, such as "img" for two of them, so the loaders have to refuse what
// does not begin as they expect.
static const ZOV_FORMAT rows[] = {
    { "stx", "SBIG CCD camera ST-X", "stx,st4,st5,st6,st7,st8", ZOV_FORMAT_PROBED, zovLoadSbigStx },
    { "abmp", "Alpha Microsystems BMP", "bmp", ZOV_FORMAT_PROBED, zovLoadAlphaBmp },
    { "cadc", "Autocad CAD-Camera", "img", ZOV_FORMAT_PROBED, zovLoadCadCamera },
    { "ppp", "Punk Productions Picture", "ppp", ZOV_FORMAT_PROBED, zovLoadPunkPicture },
    { "gm", "Autologic", "gm,gm2,gm4", 0, zovLoadAutologic },
    { "mrf", "Marks Russel File", "mrf", ZOV_FORMAT_PROBED, zovLoadMarksRussel },
    { "lss", "LSS16", "lss,16", 0, zovLoadLss16 },
    { "rlc2", "Image Systems RLC2 Graphic", "rlc", 0, zovLoadRlc2 },
    { "adex", "ADEX", "img,rle", ZOV_FORMAT_PROBED, zovLoadAdex },
    { "hsi", "HSI Raw", "raw", ZOV_FORMAT_PROBED, zovLoadHsiRaw },
};
static const ZovFormatFamily family(rows);
