// Scanners, frame grabbers, cameras and desktop programs that put plain lines behind a small header of
// their own.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/lowbitfirst.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <vector>

using namespace std::literals;

static int zovLoadDatacopy(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // Lines begin here, whatever the header holds after its first 20 bytes.
    constexpr int pixelsAt = 512;
    uint8_t head[20];
    ByteReader in = zovReadHead(stream, head);
    const bool hasMark = in.le16() == 0xFFFF;
    in.skip(4);
    // Declarators are evaluated from left to right, so the reads follow the order of the fields in
    // the file. Loaders below depend on this as well.
    const int height = in.le16(), lineBytes = in.le16();
    if (!hasMark || in.le16() != 0 || !height || !lineBytes)
        return ZOV_NOT_THIS_FORMAT;
    // The file gives the line length in bytes, so the width is a multiple of 8.
    ZOV_IMAGE_HEADER header = zovImageHeader(8 * lineBytes, height, 1, "Datacopy");
    in.seek(18);
    header.xDpi = header.yDpi = in.le16();
    // The signature is weak, and these files are whole.
    if (stream->size < pixelsAt + int64_t(lineBytes) * height)
        return ZOV_NOT_THIS_FORMAT;
    zovSeek(stream, pixelsAt);
    return zovLoadRawLines(stream, ctx, header);
}

// A zero word is the only mark, so the exact file size decides. It also tells whether lines are
// padded to an even number of bytes, which the header does not say.
static int zovLoadPfsArt(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int headerSize = 8;
    uint8_t head[headerSize];
    ByteReader in = zovReadHead(stream, head);
    const bool isPfs = in.le16() == 0;
    const int width = in.le16();
    in.skip(2);
    const int height = in.le16();
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 1, "Pfs First Publisher");
    for (const int padding : { 1, 2 }) {
        // A width of 17 needs 3 bytes unpadded and 4 when padded to 2; with 10 lines the file has
        // 38 or 48 bytes.
        header.bytesPerPlane = ((width + 7) / 8 + padding - 1) / padding * padding;
        if (isPfs && width && height && stream->size == int64_t(header.bytesPerPlane) * height + headerSize)
            return zovLoadRawLines(stream, ctx, header);
    }
    return ZOV_NOT_THIS_FORMAT;
}

// What describes the picture stands at its end.
static int zovLoadCoreIdc(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int trailerSize = 32;
    uint8_t trailer[trailerSize];
    // Demands at least one byte before the trailer, which also keeps the seek position above zero.
    if (stream->size <= trailerSize || !zovSeek(stream, stream->size - trailerSize))
        return ZOV_NOT_THIS_FORMAT;
    ByteReader in = zovReadHead(stream, trailer);
    const uint32_t width = in.be32(), height = in.be32();
    const int planes = in.be16(), bits = in.be16();
    in.skip(12);
    // The sides are compared unsigned, before the cast to int, so that huge values cannot turn
    // negative.
    if (!in.match("IDC21") || width > uint32_t(ZOV_MAX_SIDE) || height > uint32_t(ZOV_MAX_SIDE))
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), bits, "Core IDC");
    header.planes = int16_t(planes);
    header.flags = planes > 1 ? ZOV_LINE_SEPARATE_PLANES : 0;
    // Reading the trailer left the stream at its end, while the pixels start at the first byte.
    zovSeek(stream, 0);
    return zovLoadRawLines(stream, ctx, header);
}

static int zovLoadIrisCt(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int headerSize = 266;
    uint8_t head[headerSize];
    ByteReader in = zovReadHead(stream, head);
    // The sv suffix keeps the zero bytes; a plain literal would end at the first one when turned
    // into a string view.
    if (!in.match("\xF8\0\x82\0"sv))
        return ZOV_NOT_THIS_FORMAT;
    in.seek(12);
    const int width = in.le16(), height = in.le16();
    // Four bytes per pixel and nothing left over: 100 x 50 makes 20000 + 266 = 20266 bytes. The
    // product is 64-bit because two 16-bit sides can overflow an int.
    if (stream->size != int64_t(width) * height * 4 + headerSize)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 32, "Iris CT");
    header.flags = ZOV_LINE_CMYK;
    header.colorModel = ZOV_MODEL_CMYK;
    return zovLoadRawLines(stream, ctx, header);
}

// Two 16-bit sides right behind the signature, and 8 bits of grey
static int loadGrey(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, std::string_view signature, int pixelsAt,
    const char *description, bool sizeMustFit = false)
{
    uint8_t head[10];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match(signature))
        return ZOV_NOT_THIS_FORMAT;
    const int width = in.le16(), height = in.le16();
    if (!width || !height || (sizeMustFit && stream->size != int64_t(width) * height + pixelsAt))
        return ZOV_NOT_THIS_FORMAT;
    zovSeek(stream, pixelsAt);
    return zovLoadRawLines(stream, ctx, zovImageHeader(width, height, 8, description));
}

static int zovLoadImagingTechnology(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return loadGrey(stream, ctx, "IM\0\0"sv, 64, "Imaging Technology");
}

// The fifth signature byte selects the layout: 0x0B stands before three separate planes, 0x11
// before a single grey one. In both cases the pixels start at 3072.
static int zovLoadSolitaire(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[10];
    ByteReader in = zovReadHead(stream, head);
    if (in.match("\x4F\x3A\0\0\x0B\0"sv)) {
        const int width = in.le16(), height = in.le16();
        ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "Solitaire Image Recorder");
        header.planes = 3;
        header.flags = ZOV_LINE_SEPARATE_PLANES;
        zovSeek(stream, 3072);
        return zovLoadRawLines(stream, ctx, header);
    }
    // loadGrey reads its head from the current position, so the stream has to go back to the
    // start.
    zovSeek(stream, 0);
    return loadGrey(stream, ctx, "\x4F\x3A\0\0\x11\0"sv, 3072, "Solitaire Image Recorder");
}

static int zovLoadKontron(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return loadGrey(stream, ctx, "\x01\0\x47\x12\x6D\xB0"sv, 128, "KONTRON", true);
}

// Nothing in the file identifies it, so the one test is for at least 192 * 165 = 31680 bytes.
// Longer files pass, and what follows the picture is ignored.
static int zovLoadSbigSt4(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int width = 192, height = 165;
    return stream->size < width * height ? ZOV_NOT_THIS_FORMAT
                                         : zovLoadRawLines(stream, ctx, zovImageHeader(width, height, 8, "SBIG ST4"));
}

// Lines of 16-bit words, each of which becomes a level
static int loadWords(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER header, bool isBigEndian,
    const std::function<uint8_t(int)> &levelOf)
{
    zovReportFileDepth(&header, 16, 1);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    std::vector<uint8_t> row(2 * size_t(header.width));
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) {
        // A failed read is returned after the row has been converted, so what arrived of a cut
        // line still reaches the picture.
        const int read = zovReadExactly(stream, row.data(), row.size());
        ByteReader in(row.data(), row.size());
        in.setBigEndian(isBigEndian);
        for (int x = 0; x < header.width; ++x)
            buffer[x] = levelOf(in.u16());
        return read;
    });
    zovLoadEnd(ctx);
    return status;
}

// Keeps the upper half of a word: 0x1234 becomes 0x12.
static uint8_t highByte(int word)
{
    return uint8_t(word >> 8);
}

// Recognised by length alone, at least 2 * 500 * 291 = 291000 bytes. The low byte of a word comes
// first, and the lines run from the bottom up.
static int zovLoadStarlightXpress(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int width = 500, height = 291;
    if (stream->size < 2 * width * height)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "Astronomical Image Processing");
    header.origin = ZOV_ORIGIN_BOTTOM;
    return loadWords(stream, ctx, header, false, highByte);
}

static int zovLoadLumenaCel(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int width = zovReadWordLE(stream), height = zovReadWordLE(stream);
    const int64_t pixels = int64_t(width) * height;
    // The depth is not stored, so the size has to reveal it: 320 x 200 is 16-bit at 128004 bytes
    // and 32-bit at 256004. The 4 are the two words just read. Zero pixels are refused, as both
    // sizes would then be 4.
    if (!pixels || (stream->size != 2 * pixels + 4 && stream->size != 4 * pixels + 4))
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, stream->size == 2 * pixels + 4 ? 16 : 32, "Lumena CEL");
    header.flags = header.bitCount == 16 ? ZOV_LINE_555 : 0; // words of the file's order, which is ours
    header.origin = ZOV_ORIGIN_BOTTOM;
    return zovLoadRawLines(stream, ctx, header);
}

// Floats, of which the whole levels beyond white begin again at black
static int zovLoadHf(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int64_t side = zovReadLongLE(stream);
    // The range test comes first, so side * side * 4 stays well within 64 bits.
    if (side < 1 || side > 65535 || stream->size != side * side * 4 + 4)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(int(side), int(side), 8, "HF");
    zovReportFileDepth(&header, 32, 1);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // The return type is spelled out because the two returns, an int and ZOV_OK, need not have the
    // same type.
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) -> int {
        for (int x = 0; x < side; ++x) {
            float value;
            if (int read = zovReadFloatLE(stream, &value))
                return read;
            const double level = double(value) * 255;
            // Goes through int64_t so that the wrap is well defined: 1.5 * 255 = 382.5 is cut to
            // 382 and stored as 126. Infinite, huge and NaN values fail the comparison and become
            // 0, since converting them to an integer would be undefined.
            buffer[x] = std::abs(level) < 1e9 ? uint8_t(int64_t(level)) : 0;
        }
        return ZOV_OK;
    });
    zovLoadEnd(ctx);
    return status;
}

// The size stands at a fixed place, or in a second header that the first one leads to.
static int zovLoadVitec(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int pixelsAt = 116;
    uint8_t head[512];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("\0\x5B\x07\x20"sv))
        return ZOV_NOT_THIS_FORMAT;
    // Counted from behind the length word, hence the 4. The sum is 64-bit so that a large value
    // cannot wrap round to a small position.
    const uint64_t second = uint64_t(in.be32()) + 4;
    in.seek(84);
    uint32_t width = in.be32(), height = in.be32();
    in.seek(106);
    uint32_t kind = in.be16();
    int64_t offset = pixelsAt;
    // Two zero sides mean that the real values are in the second header, which has to start within
    // the 512 bytes already read. The pixel offset there counts from the start of that header:
    // with second at 128 and a first word of 60, the pixels are at 188.
    if (!width && !height && in.seek(second)) {
        offset = int64_t(second) + in.be32();
        in.skip(32);
        width = in.be32();
        height = in.be32();
        in.skip(8);
        kind = in.be32();
    }
    if (in.size() < pixelsAt)
        return ZOV_READ_ERROR;
    if ((kind != 1 && kind != 3) || width > uint32_t(ZOV_MAX_SIDE) || height > uint32_t(ZOV_MAX_SIDE))
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 8, "VITec");
    // The kind is also the number of planes, which is why just 1 and 3 pass.
    header.planes = int16_t(kind);
    header.flags = kind == 3 ? ZOV_LINE_SEPARATE_PLANES : 0;
    zovSeek(stream, offset);
    return zovLoadRawLines(stream, ctx, header);
}

// The picture file has no header of its own; its size comes from a text file beside it with the
// ending fal.
static int zovLoadQ0(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const ZovStreamPtr companion(zovOpenCompanionStream(stream, "fal"));
    char word[33];
    int width, height, unused;
    // The limit of 32 leaves room for the closing zero in word. The sides are looked at after all
    // five fields were read, so they are never used unset.
    if (!companion || std::fscanf(companion->file, "%32s %d %d %d %d", word, &width, &height, &unused, &unused) != 5
        || word != "F_ALL(V1.00)"sv || width < 1 || height < 1)
        return ZOV_NOT_THIS_FORMAT;
    return zovLoadRawLines(stream, ctx, zovImageHeader(width, height, 24, "Q0"));
}

// The header only gives the size; each colour has a file of its own.
static int loadThreeFiles(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    int width, height;
    if (!zovReadDecimal(stream, &width) || !zovReadDecimal(stream, &height) || width < 1 || height < 1)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "Img Software Set");
    header.planes = 3;
    header.flags = ZOV_LINE_SEPARATE_PLANES;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    int status = ZOV_OK, plane = 0;
    for (const char *extension : { "r", "g", "b" }) {
        // Once a plane has failed, no further companion is opened, and the loop runs out without
        // work.
        const ZovStreamPtr companion(status ? nullptr : zovOpenCompanionStream(stream, extension));
        if (!status)
            status = !companion
                ? int(ZOV_READ_ERROR)
                : zovFillLines(
                    ctx, [&](int, uint8_t *buffer) { return zovReadExactly(companion.get(), buffer, size_t(width)); },
                    plane++);
    }
    // Reached after a failure too, since zovLoadBegin has succeeded by then.
    zovLoadEnd(ctx);
    return status;
}

// Reads a number from a field of fixed width. std::from_chars does not skip blanks, so that is
// done here: "  24" gives 24. A null pointer, an empty or blank field, a field without digits and
// an overflow all give 0. A minus sign is accepted, so callers have to check the range.
static int decimalIn(const uint8_t *text, size_t length)
{
    const std::string_view field(reinterpret_cast<const char *>(text), text ? length : 0);
    int value = 0;
    if (const size_t start = field.find_first_not_of(' '); start != field.npos)
        std::from_chars(field.data() + start, field.data() + field.size(), value);
    return value;
}

// Walks through blocks of two letters and an eight-digit length. AT brings the sizes, CM the
// colours and PD the pixels, which end the walk. AT has to precede CM, because the number of
// colours comes from it.
static int zovLoadImgSoftwareSet(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr size_t sideDigits = 4;
    // A file of 12 bytes holds nothing but the size, and its colours are in companion files.
    if (stream->size == 12)
        return loadThreeFiles(stream, ctx);
    uint8_t head[8];
    if (!zovReadHead(stream, head).match("SCMI"))
        return ZOV_NOT_THIS_FORMAT;
    int width = 0, height = 0, colors = 0;
    bool hasMap = false;
    std::array<uint8_t, 768> map = {};
    for (;;) {
        uint8_t block[10], numbers[3 * sideDigits];
        ByteReader in = zovReadHead(stream, block);
        // Skipping checks that the block is complete. This also ends the loop at the end of the
        // file, as each turn consumes at least ten bytes.
        if (!in.skip(sizeof block))
            return ZOV_READ_ERROR;
        in.seek(0);
        const int length = decimalIn(block + 2, 8);
        if (in.match("AT")) {
            if (int status = zovReadExactly(stream, numbers, sizeof numbers))
                return status;
            width = decimalIn(numbers, sideDigits);
            height = decimalIn(numbers + sideDigits, sideDigits);
            colors = decimalIn(numbers + 2 * sideDigits, sideDigits);
            // An AT block may be longer than the three numbers: a length of 20 leaves 8 bytes to
            // skip. A shorter or unreadable length skips nothing.
            zovSkip(stream, std::max(length - int(sizeof numbers), 0));
        } else if (in.match("CM")) {
            // The map has room for 256 colours. If 300 are announced, 768 bytes are kept and the
            // other 132 skipped, so that the next block is found.
            const int known = std::clamp(colors, 0, 256);
            if (int status = zovReadExactly(stream, map.data(), 3 * size_t(known)))
                return status;
            zovSkip(stream, 3 * int64_t(std::max(colors - known, 0)));
            hasMap = true;
        } else {
            // Any other block ends the attempt, as does a PD without a usable size before it.
            if (!in.match("PD") || width < 1 || height < 1)
                return ZOV_NOT_THIS_FORMAT;
            return zovLoadRawLines(stream, ctx, zovImageHeader(width, height, 8, "Img Software Set"), ZOV_PALETTE_RGB,
                8, hasMap ? map.data() : nullptr);
        }
    }
}

// Planes follow one another behind a header of 128 bytes, each complete before the next. Pictures
// with 1 bit per pixel store the leftmost pixel in the lowest bit.
static int zovLoadSharpGpb(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[128];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("M\0\0\0\0"sv))
        return ZOV_NOT_THIS_FORMAT;
    const int width = in.le16(), height = in.le16(), bits = in.u8();
    in.skip(3);
    const int planes = in.u8();
    // A file cut inside the header is a read error rather than a foreign file, since the signature
    // has already matched.
    if (in.size() < sizeof head)
        return ZOV_READ_ERROR;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, bits, "Sharp GPB");
    header.planes = int16_t(planes);
    header.flags = planes > 1 ? ZOV_LINE_SEPARATE_PLANES : 0;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    int status = ZOV_OK;
    for (int plane = 0; plane < planes && !status; ++plane) {
        status = zovFillLines(
            ctx,
            [&](int, uint8_t *buffer) {
                const int read = zovReadExactly(stream, buffer, size_t(header.bytesPerPlane));
                // Turns the bits round within the line; deeper pixels are passed on as read.
                if (bits == 1)
                    zovReversePixels(buffer, header.bytesPerPlane, 1);
                return read;
            },
            plane);
    }
    zovLoadEnd(ctx);
    return status;
}

// The last plane comes first.
static int zovLoadStarbase(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[256];
    ByteReader in = zovReadHead(stream, head);
    in.seek(16);
    const bool isStarbase = in.be32() == 1;
    in.seek(52);
    const int64_t width = in.be32(), height = in.be32();
    in.skip(4);
    const uint32_t bits = in.be32(), samples = in.be32(), planes = in.be32();
    in.seek(84);
    const int64_t colors = in.be32();
    // The side limits stand before the product, so it is computed from bounded values. The size
    // test refuses files with more bytes than the header accounts for; shorter ones pass and fail
    // later as read errors.
    if (!isStarbase || (bits != 8 && bits != 24) || (samples != 1 && samples != 8) || (planes != 1 && planes != 3)
        || width < 1 || height < 1 || width > ZOV_MAX_SIDE || height > ZOV_MAX_SIDE || colors > 256
        || bits * height * width / 8 + 3 * colors + int64_t(sizeof head) < stream->size)
        return ZOV_NOT_THIS_FORMAT;
    std::array<uint8_t, 768> map = {};
    // The colours lie between header and pixels, so they have to be read even when three planes
    // follow. The limit of 256 above keeps them within the map.
    if (in.size() < sizeof head || zovReadExactly(stream, map.data(), size_t(3 * colors)))
        return ZOV_READ_ERROR;
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 8, "Starbase");
    header.planes = int16_t(planes);
    header.flags = planes > 1 ? ZOV_LINE_SEPARATE_PLANES : 0;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    int status = ZOV_OK;
    // Goes down from the highest plane, 2, 1, 0 for three, because that is their order in the
    // file.
    for (int plane = int(planes) - 1; plane >= 0 && !status; --plane)
        status = zovFillLines(
            ctx, [&](int, uint8_t *buffer) { return zovReadExactly(stream, buffer, size_t(width)); }, plane);
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, colors ? map.data() : nullptr);
    return status;
}

static int zovLoadRawDvr(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[20];
    ByteReader in = zovReadHead(stream, head);
    if (!in.skip(4) || !in.match(" WAR"))
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t lineBytes = in.le32();
    const int width = in.le16(), height = in.le16();
    in.skip(2);
    const int colors = in.le16();
    // Bounding the line length by the file size rejects absurd values before it is used as an int.
    if (colors > 256 || stream->size < int64_t(width) * height || lineBytes > uint32_t(stream->size))
        return ZOV_NOT_THIS_FORMAT;
    std::array<uint8_t, 1024> map = {};
    if (int status = zovReadExactly(stream, map.data(), 4 * size_t(colors)))
        return status;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "RAW DVR");
    // A stored line length below the width is not believed: 0 with a width of 320 gives 320, while
    // 324 is kept, with 4 bytes of padding per line.
    header.bytesPerPlane = std::max(int(lineBytes), width);
    return zovLoadRawLines(stream, ctx, header, ZOV_PALETTE_BGRA, 8, map.data());
}

// The numbers in the header are decimal text of 3, 4 and 5 digits, taken in file order. decimalIn
// gives 0 for an unreadable one, which the tests for line length and height refuse.
static int zovLoadRicohIs30(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[18];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("\x01\0"sv))
        return ZOV_NOT_THIS_FORMAT;
    const int bits = in.u8() == 1 ? 1 : 2, dpi = decimalIn(in.take(3), 3), lineBytes = decimalIn(in.take(4), 4);
    const int height = decimalIn(in.take(5), 5);
    in.seek(17);
    if (in.u8() != 2 || lineBytes < 1 || height < 1)
        return ZOV_NOT_THIS_FORMAT;
    // The width follows from the line length: 216 bytes are 1728 pixels at 1 bit or 864 at 2 bits.
    ZOV_IMAGE_HEADER header = zovImageHeader(lineBytes * 8 / bits, height, bits, "Ricoh IS30");
    header.xDpi = header.yDpi = dpi;
    return zovLoadRawLines(stream, ctx, header, ZOV_PALETTE_INVERTED);
}

// The first two letters set the byte order for the header fields and for 16-bit samples alike.
static int zovLoadOptocat(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int headerSize = 2048;
    uint8_t head[18];
    ByteReader in = zovReadHead(stream, head);
    const bool isBigEndian = in.match("MM");
    if (stream->size < headerSize || (!isBigEndian && !in.match("II")))
        return ZOV_NOT_THIS_FORMAT;
    in.setBigEndian(isBigEndian);
    in.skip(2);
    const int offset = in.u16();
    in.seek(10);
    const int sampleBytes = in.u16();
    in.skip(2);
    const int width = in.u16(), height = in.u16();
    if (offset < headerSize)
        return ZOV_NOT_THIS_FORMAT;
    zovSeek(stream, offset);
    // Two-byte samples are reduced to their high byte and so become an 8-bit picture. Other sizes
    // are taken as whole pixels: 1 gives 8 bits, 3 gives 24.
    const ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8 * (sampleBytes == 2 ? 1 : sampleBytes), "Optocat");
    return sampleBytes == 2 ? loadWords(stream, ctx, header, isBigEndian, highByte)
                            : zovLoadRawLines(stream, ctx, header);
}

static int zovLoadArf(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr uint32_t longestSide = 16000;
    uint8_t head[28];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("\xBB\xBB\xBA\xAD") || in.be32() != 2)
        return ZOV_NOT_THIS_FORMAT;
    // The height stands before the width here.
    const uint32_t height = in.be32(), width = in.be32(), kind = in.be32();
    in.skip(4);
    const uint32_t offset = in.be32();
    if (!in.ok())
        return ZOV_READ_ERROR;
    if (width > longestSide || height > longestSide)
        return ZOV_NOT_THIS_FORMAT;
    // The signature has matched by now, so an unknown kind is refused with a message instead of
    // being offered as a foreign file.
    if (kind > 2)
        return zovLoadRefuse(ctx, "ARF: Image type not supported !");
    zovSeek(stream, offset);
    const ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 8, "ARF");
    // Kind 1 has white at 1023 and kind 2 at 4095: the word 512 becomes 512 * 255 / 1023 = 127 in
    // the first case and 31 in the second. Kind 0 already holds bytes.
    const int white = kind == 1 ? 1023 : 4095;
    return kind ? loadWords(stream, ctx, header, true, [white](int word) { return uint8_t(word * 255 / white); })
                : zovLoadRawLines(stream, ctx, header);
}

static int zovLoadJovianVi(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int headerSize = 16, trueColor = 0x11, greyKinds = 0x20;
    uint8_t head[headerSize];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("VI"))
        return ZOV_NOT_THIS_FORMAT;
    const int kind = in.u8(), width = in.le16(), height = in.le16();
    in.seek(11);
    // The count is a single byte, in which 256 does not fit and is written as 0.
    const int given = in.u8(), colors = given ? given : 256;
    if (!in.ok() || !width || !height)
        return ZOV_NOT_THIS_FORMAT;
    const auto fits
        = [&](int64_t lineBytes, int mapSize) { return stream->size >= headerSize + mapSize + lineBytes * height; };
    // Two letters and sizes: texts begin so too.
    if (kind == trueColor)
        return fits(3 * int64_t(width), 0)
            ? zovLoadRawLines(stream, ctx, zovImageHeader(width, height, 24, "Jovian VI"))
            : ZOV_NOT_THIS_FORMAT;

    const bool hasMap = (kind & 0xF0) != greyKinds;
    const int mapSize = hasMap ? 3 * colors : 0, bits = zovBitsForColors(colors);
    // Below 16 colours two pixels share a byte. Above 16 the file may hold a byte per pixel or
    // packed bits, which the header does not tell, so bytes are assumed if the file is long enough
    // for them. Exactly 16 colours count as packed bits.
    const bool isNibbles = colors<16, isBytes = colors> 16 && fits(width, mapSize);
    // An odd width fills half of its last byte: 5 pixels in nibbles take 3 bytes.
    const int64_t lineBytes = isNibbles ? (width + 1) / 2 : isBytes ? width : (int64_t(bits) * width + 7) / 8;
    std::array<uint8_t, 768> map = {};
    // The length is checked before the colours are read, and a short file counts as foreign
    // because the signature is weak.
    if (!fits(lineBytes, mapSize) || zovReadExactly(stream, map.data(), size_t(mapSize)))
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, bits, "Jovian VI");
    header.flags = isNibbles || isBytes ? ZOV_LINE_BYTE_PER_PIXEL : 0;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    std::vector<uint8_t> row(static_cast<size_t>(lineBytes));
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) {
        const int read = zovReadExactly(stream, row.data(), row.size());
        if (!isNibbles)
            std::copy(row.begin(), row.end(), buffer);
        // The left pixel is in the upper half of the byte: 0xA3 gives 10, then 3. The other
        // layouts were copied as they are.
        for (int x = 0; isNibbles && x < width; ++x)
            buffer[x] = x % 2 ? row[size_t(x / 2)] & 15 : row[size_t(x / 2)] >> 4;
        return read;
    });
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 6, hasMap ? map.data() : nullptr);
    return status;
}

// Several formats share the ending img, so their loaders have to return ZOV_NOT_THIS_FORMAT for
// one another's files before a picture is begun.
static const ZOV_FORMAT rows[] = {
    { "dcpy", "Datacopy", "img", ZOV_FORMAT_PROBED, zovLoadDatacopy },
    { "pfs", "Pfs Art Publisher", "art", 0, zovLoadPfsArt },
    { "icd", "Core IDC", "idc", 0, zovLoadCoreIdc },
    { "ct", "Iris CT", "ct", ZOV_FORMAT_PROBED, zovLoadIrisCt },
    { "imgt", "Imaging Technology", "img", ZOV_FORMAT_PROBED, zovLoadImagingTechnology },
    { "sir", "Solitaire Image Recorder", "sir", ZOV_FORMAT_PROBED, zovLoadSolitaire },
    { "kntr", "KONTRON", "img", 0, zovLoadKontron },
    { "st4", "SBIG CCD camera ST-4", "st4", 0, zovLoadSbigSt4 },
    { "aip", "Starlight Xpress SX 500x291 RAW", "", 0, zovLoadStarlightXpress },
    { "lcel", "Lumena CEL", "cel", 0, zovLoadLumenaCel },
    { "hf", "HF", "hf", 0, zovLoadHf },
    { "vit", "VITec", "vit", ZOV_FORMAT_PROBED, zovLoadVitec },
    { "q0", "Q0", "q0,rgb", 0, zovLoadQ0 },
    { "img", "Img Software Set", "img", ZOV_FORMAT_PROBED, zovLoadImgSoftwareSet },
    { "gpb", "Sharp GPB", "img", ZOV_FORMAT_PROBED, zovLoadSharpGpb },
    { "star", "Starbase", "img", 0, zovLoadStarbase },
    { "rawdvr", "RAW DVR", "raw", ZOV_FORMAT_PROBED, zovLoadRawDvr },
    { "pig", "Ricoh IS30", "pig", ZOV_FORMAT_PROBED, zovLoadRicohIs30 },
    { "abs", "Optocat", "abs", 0, zovLoadOptocat },
    { "arf", "ARF", "arf", ZOV_FORMAT_PROBED, zovLoadArf },
    { "vi", "Jovian VI", "vi", ZOV_FORMAT_PROBED, zovLoadJovianVi },
};
static const ZovFormatFamily family(rows);
