// JPEG pictures of early digital cameras, photo services and a few programs, which hide them behind
// headers of their own or leave out what a JPEG file needs.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <string>
#include <strings.h>

using namespace std::literals;

// The codes that stand for JPEG's markers
static uint8_t plainMarker(uint8_t code)
{
    // The code in the file, then JPEG's own. No second value occurs among the first ones, so
    // translating a marker twice does no harm.
    static constexpr uint8_t codes[][2] = { { 0xA0, 0xC0 }, { 0xA4, 0xC4 }, { 0xC8, 0xD8 }, { 0xC9, 0xD9 },
        { 0xCA, 0xDA }, { 0xCB, 0xDB }, { 0xD0, 0xE0 } };
    for (const auto &pair : codes) {
        if (pair[0] == code)
            return pair[1];
    }
    return code;
}

// The Huffman tables are missing too, but the decoder knows the usual ones.
static int readDisguisedJpeg(std::string data, ZOV_LOAD_CONTEXT *ctx)
{
    // The disguised beginning of the JPEG data. What stands before it is left out of the stream
    // below.
    const size_t start = data.find("\xFF\xC8\xFF\xD0");
    if (start == data.npos)
        return ZOV_NOT_THIS_FORMAT;
    // The replacement below covers bytes 6 to 12 behind the start.
    if (data.size() - start < 13)
        return ZOV_READ_ERROR;
    data[start + 1] = char(plainMarker(uint8_t(data[start + 1])));
    // Seven bytes for seven, so that all later positions stay as they are.
    data.replace(start + 6, 7, "JFIF\0\1\0"sv);
    const auto byteAt = [&data](size_t at) { return uint8_t(data[at]); };
    // The start marker has no length, so the walk over the segments begins behind it.
    size_t at = start + 2;
    for (;;) {
        if (at + 4 > data.size())
            return ZOV_READ_ERROR;
        const uint8_t marker = plainMarker(byteAt(at + 1));
        data[at + 1] = char(marker);
        // Compressed data follows this segment, without lengths to walk by. Its bytes must stay as
        // they are.
        if (marker == 0xDA)
            break;
        // A segment's length counts its own two bytes but not the marker: 16 leads 18 bytes on.
        // The lower limit of 2 keeps a length of 0 or 1 from leading into the segment's own length
        // field.
        at += 2 + std::max(2, byteAt(at + 2) << 8 | byteAt(at + 3));
    }
    // The end marker is still disguised here. The search starts at the scan, so the same bytes in
    // an earlier segment do not count.
    const size_t end = data.find("\xFF\xC9", at);
    if (end == data.npos)
        return ZOV_NOT_THIS_FORMAT;
    data[end + 1] = char(0xD9);
    const ZovStreamPtr jpeg(zovOpenMemoryStream(data.data() + start, end + 2 - start));
    return jpeg ? zovReadPictureAt(jpeg.get(), ctx, ZovPictureKind::Jpeg, 0, "Seattle Film Works", ZOV_ORIGIN_BOTTOM)
                : ZOV_NO_MEMORY;
}

// Copies the block into a string, because the markers are rewritten in place.
static int readDisguisedBlock(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, uint64_t size)
{
    ZovBuffer block;
    if (int status = zovReadBlock(stream, size, &block))
        return status;
    return readDisguisedJpeg(std::string(reinterpret_cast<const char *>(block.data()), block.size()), ctx);
}

static int zovLoadSeattleFilmWorks(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[3];
    return zovReadHead(stream, head).match("SFW") ? readDisguisedBlock(stream, ctx, zovBytesLeft(stream))
                                                  : ZOV_NOT_THIS_FORMAT;
}

static int zovLoadSeattleFilmWorksMulti(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // Each entry has 256 unused bytes, 16 bytes with sizes and then its picture. The first sizes
    // thus stand at 276 and the first picture at 292.
    constexpr int firstEntry = 20, unusedBytes = 256;
    uint8_t head[6], sizes[16];
    if (!zovReadHead(stream, head).match("SFW95"))
        return ZOV_NOT_THIS_FORMAT;
    int count = 0;
    int64_t wanted = 0;
    uint32_t wantedSize = 0;
    // Walks through all entries even when the wanted one is found, since their number is reported
    // too.
    for (int64_t offset = firstEntry; zovSeek(stream, offset + unusedBytes);) {
        ByteReader in = zovReadHead(stream, sizes);
        in.skip(4);
        const uint32_t size = in.le32();
        offset += unusedBytes + int64_t(sizeof sizes);
        // A size of 0, sizes that are cut short or a picture that would begin behind the file's
        // end close the list.
        if (!size || in.size() < sizeof sizes || offset >= stream->size)
            break;
        // Remembers each entry up to the wanted one. For index 1 of three pictures the first is
        // overwritten by the second and the third is not taken; an index that is too high gives
        // the last picture.
        if (count++ <= ctx->imageIndex) {
            wanted = offset;
            wantedSize = size;
        }
        offset += size;
    }
    if (!count)
        return ZOV_READ_ERROR;
    ctx->imageCount = count;
    zovSeek(stream, wanted);
    // A last picture that is cut short is still tried with what there is of it.
    return readDisguisedBlock(stream, ctx, std::min<uint64_t>(wantedSize, uint64_t(zovBytesLeft(stream))));
}

// Three scans without a file around them
static int readQv10(ByteReader in, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int tableSize = 64;
    const bool isKnown = in.be16() == 3;
    // Braces guarantee that the sizes are read from left to right.
    const int sizes[] = { in.be16(), in.be16(), in.be16() };
    std::string jpeg("\xFF\xD8\xFF\xE0\0\x10JFIF\0\1\1\1\1\x2C\1\x2C\0\0"s);
    const auto append = [&](int size) {
        // When too few bytes are left, nothing is appended and the reader remembers the failure
        // for the last line of this function.
        const auto bytes = reinterpret_cast<const char *>(in.take(uint64_t(size)));
        jpeg.append(bytes ? bytes : "", bytes ? size_t(size) : 0);
    };
    // From here on the order of the calls is the order of the data in the file: two quantisation
    // tables, then three scans. Each piece gets the JPEG header that the camera left out.
    jpeg += "\xFF\xDB\0\x43\0"sv;
    append(tableSize);
    jpeg += "\xFF\xDB\0\x43\1"sv;
    append(tableSize);
    // The frame header is fixed, so all pictures that come this way have the same size and
    // sampling.
    jpeg += "\xFF\xC0\0\x11\x08\0\xF0\x01\xE0\x03\x01\x32\0\x02\x11\x01\x03\x11\x01"sv;
    constexpr std::string_view scans[]
        = { "\xFF\xDA\0\x08\1\1\0\0\x3F\0"sv, "\xFF\xDA\0\x08\1\2\x11\0\x3F\0"sv, "\xFF\xDA\0\x08\1\3\x11\0\x3F\0"sv };
    for (int i = 0; i < 3; ++i) {
        jpeg += scans[i];
        append(sizes[i]);
    }
    if (!isKnown)
        return zovLoadRefuse(ctx, "CAM : Not supported !");
    const int status = zovReadPictureIn(jpeg.data(), jpeg.size(), ctx, ZovPictureKind::Jpeg, "QV-10 Camera");
    // The picture is read first, so that what exists of a cut one can be shown; only then does
    // success turn into an error.
    return status || in.ok() ? status : ZOV_READ_ERROR;
}

static int zovLoadCasioQv(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // In order of preference: the whole directory is searched for one tag before the next is
    // tried. The entry without a name is no JPEG file and goes to readQv10.
    static const struct {
        int tag;
        const char *name;
    } known[] = { { 7, "QV-7000x Camera" }, { 12, "QV-5000sx Camera" }, { 10, "QV-5000sx Camera" },
        { 4, "QV-100 Camera" }, { 9, "QV Camera" }, { 3, nullptr } };
    constexpr int mostEntries = 256, entrySize = 16;
    uint8_t head[6];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("\x07 MM"))
        return ZOV_NOT_THIS_FORMAT;
    const int count = in.be16();
    if (count > mostEntries)
        return ZOV_NOT_THIS_FORMAT;
    ZovBuffer file;
    if (int status = zovReadRest(stream, &file))
        return status;

    for (const auto &kind : known) {
        ByteReader directory(file.data(), file.size());
        // The directory tells sizes but no positions. The blocks follow it one after another, so
        // with two entries the first block is at 32 and, if that has 100 bytes, the second at 132.
        uint64_t offset = uint64_t(count) * entrySize;
        for (int i = 0; i < count; ++i) {
            const int tag = directory.be16();
            const uint32_t size = directory.be32();
            // The tag and the size have taken 6 of the entry's 16 bytes.
            directory.skip(entrySize - 6);
            ByteReader block(file.data(), file.size());
            if (tag == kind.tag && block.seek(offset)) {
                // A block that reaches beyond the file's end is cut there.
                block = block.sub(std::min<uint64_t>(size, block.left()));
                return kind.name ? zovReadPictureIn(block.current(), block.left(), ctx, ZovPictureKind::Jpeg, kind.name)
                                 : readQv10(block, ctx);
            }
            offset += size;
        }
    }
    return zovLoadRefuse(ctx, "CAM : Not supported !");
}

static int zovLoadRicohJ6i(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[60];
    ByteReader in = zovReadHead(stream, head);
    // A head too short for the offset at byte 56 is taken for another format.
    if (!in.match("\x80>DSCIM") || !in.seek(56))
        return ZOV_NOT_THIS_FORMAT;
    return zovReadPictureAt(stream, ctx, ZovPictureKind::Jpeg, in.be32(), "Ricoh Digital Camera");
}

// Looks like a Windows bitmap, and holds a JPEG picture without its quantisation tables.
static int zovLoadKonicaCamera(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    static constexpr uint8_t luminance[] = { 12, 8, 9, 10, 9, 7, 12, 10, 10, 10, 14, 13, 12, 14, 18, 31, 20, 18, 17, 17,
        18, 38, 27, 28, 22, 31, 45, 39, 47, 46, 44, 39, 43, 42, 50, 56, 71, 60, 50, 53, 67, 53, 42, 43, 62, 85, 63, 67,
        74, 76, 80, 81, 80, 48, 60, 88, 94, 87, 78, 93, 71, 78, 80, 77 };
    // Only the values that differ; the other 50 of the table are all 92 and are appended below.
    static constexpr uint8_t chrominance[] = { 15, 16, 16, 22, 19, 22, 44, 24, 24, 44, 92, 61, 52, 61 };
    constexpr size_t headSize = 28, tableSize = 64;
    uint8_t head[34];
    ByteReader in = zovReadHead(stream, head);
    // The letters stand where a Windows bitmap names its compression.
    if (stream->size <= 1105 || !in.match("BM") || !in.seek(30) || !in.match("JPEG"))
        return ZOV_NOT_THIS_FORMAT;
    in.seek(10);
    ZovBuffer data;
    // The bitmap header's offset at byte 10 leads to the JPEG data, of which at least the 28 bytes
    // kept in front of the tables must be there.
    if (!zovSeek(stream, in.le32()) || zovReadRest(stream, &data) || data.size() < headSize)
        return ZOV_READ_ERROR;

    const auto bytes = reinterpret_cast<const char *>(data.data());
    std::string jpeg(bytes, headSize);
    jpeg += "\x03\x19\x1E"sv;
    jpeg.append(13, '\0');
    // One segment with both tables: its length 0x84 is 132, two bytes for itself and twice 65 for
    // a table with its number.
    jpeg += "\xFF\xDB\0\x84\0"sv;
    jpeg.append(std::begin(luminance), std::end(luminance));
    jpeg += '\1';
    jpeg.append(std::begin(chrominance), std::end(chrominance));
    jpeg.append(tableSize - sizeof chrominance, char(92));
    // The rest follows unchanged behind the inserted tables.
    jpeg.append(bytes + headSize, data.size() - headSize);
    return zovReadPictureIn(jpeg.data(), jpeg.size(), ctx, ZovPictureKind::Jpeg, "Konica Camera File");
}

static int zovLoadSegaSj1(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[60];
    ByteReader in = zovReadHead(stream, head);
    // The signature has zeros in it, so its length must come from the literal and not from the
    // first zero.
    if (!in.match("SJPX\1\0\0\0"sv))
        return ZOV_NOT_THIS_FORMAT;
    in.seek(56);
    const uint32_t offset = in.be32();
    // A head that ends before the offset leaves the reader failed.
    return in.ok() ? zovReadPictureAt(stream, ctx, ZovPictureKind::Jpeg, offset, "Sega SJ-1 DIGIO") : ZOV_READ_ERROR;
}

static int zovLoadSonyDscF1(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // An ordinary JPEG file is tried first. Any other answer than "not this format" is final,
    // errors included.
    const int status = zovReadJpeg(stream, ctx, "Sony DSC-F1 Cyber-shot", 0);
    // The attempt has moved the stream, and the next loader starts from the beginning.
    if (status != ZOV_NOT_THIS_FORMAT || !zovSeek(stream, 0))
        return status;
    // Songs and films may begin with a picture too.
    ctx->info.holds |= ZOV_HOLDS_DOCUMENT;
    return zovSonyDscF1Load(stream, ctx);
}

static int zovLoadSecretPhotos(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // The file begins with the number 1, and the picture has a fixed place.
    return zovReadLongLE(stream) == 1 ? zovReadPictureAt(stream, ctx, ZovPictureKind::Jpeg, 1779, "SecretPhotos puzzle")
                                      : ZOV_NOT_THIS_FORMAT;
}

static int zovLoadEsmPix(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr char signature[] = "ESM Software PIX file";
    // Without the closing zero, which the file does not have. `head` is no terminated string
    // either, so the comparison is bounded by this length. The picture begins right behind it, at
    // byte 21.
    constexpr int length = sizeof signature - 1;
    char head[length];
    if (zovReadExactly(stream, head, length) || strncasecmp(head, signature, length) != 0)
        return ZOV_NOT_THIS_FORMAT;
    return zovReadPictureAt(stream, ctx, ZovPictureKind::Jpeg, length, "ESM Software PIX");
}

// Whole TIFF files, one for each page
static int zovLoadEroiica(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr size_t headerSize = 32;
    uint8_t head[headerSize];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("\x7C\x3E\x24\x24\x27\x58\x21\x01"))
        return ZOV_NOT_THIS_FORMAT;
    in.seek(30);
    const int pages = in.le16();
    ZovBuffer file;
    if (!in.ok() || zovReadRest(stream, &file))
        return ZOV_READ_ERROR;
    const std::string_view data(reinterpret_cast<const char *>(file.data()), file.size());
    // The pages have no directory here, so each is found by the first bytes of a little-endian
    // TIFF file.
    size_t page = data.find("II*");
    for (int i = 0; i < ctx->imageIndex && page != data.npos; ++i) {
        const size_t next = data.find("II*", page + 1);
        // An index beyond the last page found stays at that page.
        if (next == data.npos)
            break;
        page = next;
    }
    if (page == data.npos)
        return ZOV_READ_ERROR;
    ctx->imageCount = std::max(pages, 1);
    // Offsets in a TIFF file count from its own beginning, so the data has to start at the page.
    // Its length is not known, so all the rest goes along.
    return zovReadPictureIn(data.data() + page, data.size() - page, ctx, ZovPictureKind::Tiff, "Eroiica");
}

static int zovLoadMavica(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int width = 64, height = 48, groupSize = 6;
    // There is no signature, only the exact size: 16 groups of 6 bytes in each of 48 lines are
    // 4608 bytes.
    if (stream->size != width / 4 * groupSize * height)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 24, "Mavica Thumbnail");
    header.colorModel = ZOV_MODEL_YCBCR;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) {
        uint8_t groups[width / 4 * groupSize] = {};
        const int read = zovReadExactly(stream, groups, sizeof groups);
        for (int x = 0; x < width; ++x, buffer += 3) {
            // Four pixels have a brightness each and share two colour values. Pixel 5 is in the
            // second group: its brightness is byte 7 of the line, its colour bytes 10 and 11.
            const uint8_t *group = groups + x / 4 * groupSize;
            zovYuvToRgbPixel(buffer, group[x % 4], group[4], group[5]);
        }
        return read;
    });
    zovLoadEnd(ctx);
    return status;
}

// Three of the names lead to the same Konica loader, which tells its files by their content.
static const ZOV_FORMAT rows[] = {
    { "sfw", "Seattle Film Works", "sfw", ZOV_FORMAT_PROBED, zovLoadSeattleFilmWorks },
    { "pwp", "Seattle Film Works multi-image", "pwp,sfw", ZOV_FORMAT_PROBED, zovLoadSeattleFilmWorksMulti },
    { "cam", "Casio QV-10/100 Camera", "cam", ZOV_FORMAT_PROBED, zovLoadCasioQv },
    { "j6i", "Ricoh Digital Camera", "j6i", ZOV_FORMAT_PROBED, zovLoadRicohJ6i },
    { "kqp", "Konica Camera File", "kqp", 0, zovLoadKonicaCamera },
    { "mcl", "Mystic Color Labs", "pic", 0, zovLoadKonicaCamera },
    { "peg", "Pegasus Imaging", "pic", 0, zovLoadKonicaCamera },
    { "sj1", "Sega SJ-1 DIGIO", "sj1", ZOV_FORMAT_PROBED, zovLoadSegaSj1 },
    { "pmp", "Sony DSC-F1 Cyber-shot", "pmp", ZOV_FORMAT_PROBED, zovLoadSonyDscF1 },
    { "xp0", "SecretPhotos puzzle", "xp0", ZOV_FORMAT_DOCUMENT, zovLoadSecretPhotos },
    { "esmp", "ESM Software Pix", "pix", ZOV_FORMAT_PROBED, zovLoadEsmPix },
    { "eif", "Eroiica", "eif", ZOV_FORMAT_PROBED, zovLoadEroiica },
    { "411", "Mavica", "411", 0, zovLoadMavica },
};
static const ZovFormatFamily family(rows);
