// Paint programs with codes of their own.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/inflate.h"
#include "libzov/formats/common/lines.h"
#include "libzov/formats/fax/faxpage.h"

#include <algorithm>
#include <vector>

namespace {

// Loads pictures of seven formats, entered in the table at the end. A loader first tests a marker
// or the sizes and answers ZOV_NOT_THIS_FORMAT if they do not fit, then describes the picture to
// zovLoadBegin, puts its pixels, and closes with zovLoadEnd, which also takes the palette if there
// is one. JPEG and fax data inside Flash Image and FileMagic files go to shared readers instead.
// BitSource and PrfPlane serve the recursive format: one BitSource hands out bits, highest first,
// through all bands and planes, so blocks must be decoded in file order.
class BitSource {
public:
    explicit BitSource(const ZovBuffer &data)
        : in(data.data(), data.size())
    {
    }

    bool ok() const { return in.ok(); }
    int take(int count)
    {
        // A count of 0 gives 0 and reads nothing. Bits left over in a byte wait for the next call:
        // if the next byte is 0xB0, take(3) gives 5 and take(1) after it gives 1.
        int value = 0;
        for (; count > 0; --count) {
            if (!left) {
                byte = in.u8();
                left = 8;
            }
            value = value << 1 | (byte >> --left & 1);
        }
        return value;
    }

private:
    ByteReader in;
    // `left` counts the low bits of `byte` that are not handed out yet; at 0 the next take()
    // fetches a byte.
    int byte = 0, left = 0;
};

// One plane of a band of 64 lines, as blocks that are split into quarters until each has one value
struct PrfPlane {
    bool zovPrfDecodeBlock(int x, int y, int size, int bits, int fill);

    static constexpr int blockSize = 64;
    // A reference, as the position in the bits must carry on from plane to plane and from band to
    // band.
    BitSource &source;
    // `lines` is below 64 in a last band that the height does not fill.
    int width, lines;
    uint8_t *target;
    size_t stride;
};

} // namespace

// Works from the top bits down: `fill` holds the bits already known for the whole block, and
// `bits` says how many low ones are still open. False means that the data ran out.
bool PrfPlane::zovPrfDecodeBlock(int x, int y, int size, int bits, int fill)
{
    // Bits needed to write a count from 0 up to the index: 4 open bits need 3 for it, 8 need 4.
    static constexpr int countBits[] = { 0, 1, 2, 2, 3, 3, 3, 3, 4 };
    // A quarter wholly outside the picture takes no bits from the data, so this must come before
    // the first take().
    if (x >= width || y >= lines)
        return true;
    // A single pixel cannot be split, so its open bits follow at once with no count before them.
    if (size == 1) {
        target[size_t(y) * stride + size_t(x)] = uint8_t(fill | source.take(bits));
        return source.ok();
    }
    // Four bits can say 9 to 15 where at most 8 are open; without the limit the shift below would
    // go negative.
    const int shared = std::min(source.take(countBits[bits]), bits);
    // With 8 bits open, a count of 3 and then the bits 101 make `fill` 0xA0 and leave 5 bits to
    // the quarters.
    fill |= source.take(shared) << (bits - shared);
    if (!source.ok())
        return false;
    // No bit is open any more, so the block is filled with one value, cut off at the right and
    // lower edges.
    if (shared == bits) {
        for (int row = y; row < std::min(y + size, lines); ++row)
            std::fill_n(target + size_t(row) * stride + x, std::min(size, width - x), uint8_t(fill));
        return true;
    }
    // The quarters come as upper left, upper right, lower left, lower right. `rest` is at least 1
    // here, and 64 reaches size 1 after six halvings, which bounds the recursion.
    const int half = size / 2, rest = bits - shared;
    return zovPrfDecodeBlock(x, y, half, rest, fill) && zovPrfDecodeBlock(x + half, y, half, rest, fill)
        && zovPrfDecodeBlock(x, y + half, half, rest, fill) && zovPrfDecodeBlock(x + half, y + half, half, rest, fill);
}

static int zovLoadPrf(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int bandHeight = PrfPlane::blockSize;
    uint8_t start[13];
    // The reader covers just the bytes that were read, so a shorter file fails in match() or ok().
    ByteReader in(start, zovRead(start, 1, sizeof start, stream));
    if (!in.match("PRF1"))
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t width = in.be32(), height = in.be32();
    // Both numbers are stored less one, the bits in the low five and the planes in the high three:
    // 0x47 means 8 bits and 3 planes.
    const int layout = in.u8(), bits = (layout & 31) + 1, planes = (layout >> 5) + 1;
    if (!in.ok() || width < 1 || width > ZOV_MAX_SIDE || height < 1 || height > ZOV_MAX_SIDE)
        return ZOV_NOT_THIS_FORMAT;
    if (bits > 8)
        return zovLoadRefuse(ctx, "PRF: pixel size incompatible!");
    if (planes != 3)
        return zovLoadRefuse(ctx, "PRF: plane count incompatible!");
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 8, "Polychrome Recursive Format");
    header.planes = 3;
    header.bytesPerPlane = header.width;
    // A whole band is decoded into ctx->lineBuffer before it is put, so the buffer needs room for
    // 64 lines.
    header.maxLinesPerPut = bandHeight;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    ZovBuffer data;
    int status = zovReadRest(stream, &data);
    BitSource coded(data);
    for (int top = 0; top < header.height && !status; top += bandHeight) {
        const int lines = std::min(bandHeight, header.height - top);
        for (int plane = 0; plane < 3 && coded.ok(); ++plane) {
            // The planes of a line lie one after another: at a width of 100, plane 1 starts at
            // byte 100 of each line of 300.
            PrfPlane decoder
                = { coded, header.width, lines, ctx->lineBuffer + size_t(plane) * width, 3 * size_t(width) };
            // The condition does the work: it decodes one block after another and stops at the
            // first that fails.
            for (int x = 0; x < header.width && decoder.zovPrfDecodeBlock(x, 0, PrfPlane::blockSize, bits, 0);
                 x += PrfPlane::blockSize) {}
        }
        // The band is put even if the bits ran out in it, so that the part decoded so far is
        // shown; the error is set afterwards and ends the loop.
        status = zovLoadPutLines(ctx, 0, top, lines);
        if (!coded.ok() && !status)
            status = ZOV_READ_ERROR;
    }
    zovLoadEnd(ctx);
    return status;
}

namespace {

// The corners are inclusive, and the offsets count from the start of this header, not of the file.
struct MagHeader {
    int left, top, right, bottom;
    uint32_t flagsA, flagsB, flagsBSize, pixels, pixelsSize;
    int colors;
    int width() const { return right - left + 1; }
    int height() const { return bottom - top + 1; }
    int lineBytes() const { return colors == 256 ? width() : width() / 2; }
};

} // namespace

static bool readMagHeader(ByteReader in, MagHeader *header)
{
    if (in.u8() != 0)
        return false;
    in.skip(2);
    header->colors = in.u8() & 0x80 ? 256 : 16;
    // Four bytes of pixels, which is what one flag byte covers in decodeMag. The sides are widened
    // to such units: with 16 colors, left 10 becomes 8 and right 21 becomes 23, a width of 16.
    const int unit = header->colors == 256 ? 4 : 8;
    header->left = in.le16() / unit * unit;
    header->top = in.le16();
    header->right = (in.le16() / unit + 1) * unit - 1;
    header->bottom = in.le16();
    header->flagsA = in.le32();
    header->flagsB = in.le32();
    header->flagsBSize = in.le32();
    header->pixels = in.le32();
    header->pixelsSize = in.le32();
    // Added in 64 bits, as an offset and a size of 32 bits could wrap around and seem to fit.
    const auto holds = [&in](uint64_t offset, uint64_t size) { return offset + size <= in.size(); };
    // The first flags need one bit for four bytes of a line, rounded up here to whole bytes: a
    // line of 320 bytes has 80 bits, so 10 bytes. A right side in an earlier unit than the left
    // fails the test for 3.
    return in.ok() && header->right - header->left >= 3 && header->bottom >= header->top
        && holds(header->flagsA, uint64_t(header->height()) * uint64_t((header->lineBytes() / 2 - 1) / 16 + 1))
        && holds(header->flagsB, header->flagsBSize) && holds(header->pixels, header->pixelsSize);
}

// Each unit of two bytes is either new or copied from one of 15 places near it.
static void decodeMag(ByteReader in, const MagHeader &header, uint8_t *pixels)
{
    // Units to the left, then lines up. Place 0 stands for new bytes.
    static constexpr int8_t places[16][2] = { { 0, 0 }, { 1, 0 }, { 2, 0 }, { 4, 0 }, { 0, 1 }, { 1, 1 }, { 0, 2 },
        { 1, 2 }, { 2, 2 }, { 0, 4 }, { 1, 4 }, { 2, 4 }, { 0, 8 }, { 1, 8 }, { 2, 8 }, { 0, 16 } };
    ByteReader flagsA = in, flagsB = in, colors = in;
    flagsA.seek(header.flagsA);
    flagsB.seek(header.flagsB);
    colors.seek(header.pixels);
    const int lineBytes = header.lineBytes(), flagCount = lineBytes / 4;
    // Kept from line to line, since a line's flags are stored as changes to those above it; the
    // first line changes zeros.
    std::vector<uint8_t> flags(size_t(flagCount), 0);
    int bits = 0, bitsLeft = 0;
    for (int y = 0; y < header.height(); ++y) {
        uint8_t *line = pixels + size_t(y) * lineBytes;
        for (int k = 0; k < flagCount; ++k) {
            // The bits run on across line ends, so they are not started anew for a line.
            if (!bitsLeft) {
                bits = flagsA.u8();
                bitsLeft = 8;
            }
            // A clear bit leaves the flags as in the line above and takes nothing from the second
            // list.
            if (bits >> --bitsLeft & 1)
                flags[size_t(k)] ^= flagsB.u8();
            for (int half = 0; half < 2; ++half) {
                // The high half belongs to the first unit: flags of 0x14 copy it from one unit to
                // the left, and the second from the line above.
                const int place = half ? flags[size_t(k)] & 15 : flags[size_t(k)] >> 4, unit = 2 * k + half;
                const int dx = places[place][0], dy = places[place][1];
                // A place outside the picture is passed over, and the unit keeps the zeros of the
                // caller's new buffer.
                if (place == 0)
                    colors.read(line + 2 * unit, 2);
                else if (dx <= unit && dy <= y)
                    std::copy_n(line + 2 * (unit - dx) - ptrdiff_t(dy) * lineBytes, 2, line + 2 * unit);
            }
        }
    }
}

static int zovLoadMag(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // The palette follows the header directly: readMagHeader takes 1 + 2 + 1 + 4 * 2 + 5 * 4 = 32
    // bytes.
    constexpr int commentStart = 8 + 4 + 19, longestComment = 512, paletteStart = 32;
    if (!zovHasBytesAt(stream, 0, "MAKI02  ") || !zovSeek(stream, commentStart))
        return ZOV_NOT_THIS_FORMAT;
    int length = 0;
    // The header begins right after the 0x1A, so this loop must stop there for zovReadRest to
    // start at the header's offset 0.
    for (int c; (c = getc_unlocked(stream->file)) != 0x1A; ++length) {
        if (c == EOF || length == longestComment)
            return ZOV_NOT_THIS_FORMAT;
    }
    ZovBuffer data;
    MagHeader file;
    if (zovReadRest(stream, &data) || !readMagHeader(ByteReader(data.data(), data.size()), &file))
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header
        = zovImageHeader(file.width(), file.height(), file.colors == 256 ? 8 : 4, "MAGIchan graphics");
    header.bytesPerPlane = file.lineBytes();
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    std::vector<uint8_t> pixels(size_t(file.lineBytes()) * file.height());
    decodeMag(ByteReader(data.data(), data.size()), file, pixels.data());
    const int status
        = zovLoadPutBlock(ctx, pixels.data(), size_t(file.lineBytes()), 0, 0, file.height(), 0, file.width());
    uint8_t palette[256][3] = {};
    ByteReader in(data.data(), data.size());
    in.seek(paletteStart);
    // 16 colors take 48 bytes; colors that the data does not reach stay black.
    in.read(palette, std::min<size_t>(3 * size_t(file.colors), in.left()));
    // Stored as green, red, blue.
    for (auto &color : palette)
        std::swap(color[0], color[1]);
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, palette);
    return status;
}

static ZOV_IMAGE_HEADER portfolioHeader(const char *description)
{
    return zovImageHeader(240, 64, 1, description);
}

static int zovLoadPortfolio(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // There is no marker to test, just the size: 240 / 8 * 64 = 1920.
    if (stream->size != 1920)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = portfolioHeader("Portfolio Graphic");
    return zovLoadRawLines(stream, ctx, header, ZOV_PALETTE_INVERTED);
}

static int zovLoadPortfolioCompressed(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBytesAt(stream, 0, "PG\x01"))
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = portfolioHeader("Portfolio Graphic Compressed");
    header.compression = ZOV_COMPRESSION_RLE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // Outside the lambda, as a run may go on in the next line.
    int left = 0, repeated = -1;
    const int status = zovFillLines(ctx, [&](int, uint8_t *line) -> int {
        for (int x = 0; x < header.bytesPerPlane;) {
            if (left == 0) {
                const int code = getc_unlocked(stream->file);
                if (code == EOF)
                    return ZOV_READ_ERROR;
                // 0x85 repeats the next byte 5 times, while 0x05 announces 5 bytes to be copied. A
                // count of 0 writes nothing and leads to the next code.
                left = code & 0x7F;
                repeated = code & 0x80 ? getc_unlocked(stream->file) : -1;
                continue;
            }
            line[x++] = uint8_t(repeated >= 0 ? repeated : getc_unlocked(stream->file));
            --left;
        }
        return ZOV_OK;
    });
    zovLoadEnd(ctx, ZOV_PALETTE_INVERTED);
    return status;
}

static int zovLoadMegaPaint(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int longestSide = 15000;
    int width = zovReadWordBE(stream);
    const int height = zovReadWordBE(stream) + 1;
    const bool isPacked = width & 0x8000;
    // Sides are stored less one, and a packed file has the width negated: 0xFD81 gives 639 and so
    // 640 pixels.
    width = (isPacked ? 0x10000 - width : width) + 1;
    // Without a marker the size must decide: an unpacked picture of 640 by 400 has exactly 80 *
    // 400 + 4 bytes.
    if (width > longestSide + 1 || height > longestSide + 1 || stream->size < 5
        || (!isPacked && stream->size != int64_t(height) * ((width + 7) / 8) + 4))
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 1, "MegaPaint");
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    int left = 0, value = 0;
    // Only black and white bytes are counted.
    const int status
        = !isPacked ? zovReadRawLines(stream, ctx, &header) : zovFillLines(ctx, [&](int, uint8_t *line) -> int {
              for (int x = 0; x < header.bytesPerPlane; --left) {
                  if (left == 0) {
                      value = getc_unlocked(stream->file);
                      // 0xFF and then 4 make five bytes of 0xFF; other values stand for
                      // themselves. If the count is missing, EOF + 1 gives 0, which the next test
                      // catches.
                      left = value == 0 || value == 0xFF ? getc_unlocked(stream->file) + 1 : 1;
                      if (value == EOF || left < 1)
                          return ZOV_READ_ERROR;
                  }
                  line[x++] = uint8_t(value);
              }
              return ZOV_OK;
          });
    zovLoadEnd(ctx, ZOV_PALETTE_INVERTED);
    return status;
}

static int zovLoadFlashImage(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int dataStart = 20, jpegStart = 598;
    if (!zovHasBytesAt(stream, 0, "\x09\x43\x22\x13"))
        return ZOV_NOT_THIS_FORMAT;
    const int width = zovReadWordBE(stream), height = zovReadWordBE(stream), kind = zovReadWordBE(stream);
    if (kind == 1 || kind == 2)
        return zovReadPictureAt(stream, ctx, ZovPictureKind::Jpeg, jpegStart, "Flash Image");
    zovSkip(stream, 4);
    const int colors = zovReadWordBE(stream);
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "Flash Image");
    // Lines are padded to four bytes, so a width of 101 takes 104.
    header.bytesPerPlane = (width + 3) / 4 * 4;
    header.compression = ZOV_COMPRESSION_ZIP;
    if (!zovIsPlausible(header, stream->size))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    ZovBuffer packed;
    std::vector<uint8_t> data;
    zovSeek(stream, dataStart);
    int status = zovReadRest(stream, &packed);
    // The palette and the pixels are inflated as one piece, the palette first.
    const size_t paletteSize = 3 * size_t(colors), size = paletteSize + size_t(header.bytesPerPlane) * height;
    if (!status)
        status = zovInflate(packed.data(), packed.size(), size, &data) == ZOV_READ_ERROR ? ZOV_READ_ERROR : ZOV_OK;
    // Counts the whole lines that really came out, so a damaged file still shows its upper part.
    const int lines = int(data.size() > paletteSize ? (data.size() - paletteSize) / size_t(header.bytesPerPlane) : 0);
    if (lines) {
        const int put = zovLoadPutBlock(
            ctx, data.data() + paletteSize, size_t(header.bytesPerPlane), 0, 0, std::min(lines, height), 0, width);
        // An error from reading or inflating goes before one from putting.
        status = status ? status : put;
    }
    uint8_t palette[768] = {};
    // `colors` may exceed 256 and the data may be short, so the smallest of the three sizes is
    // copied.
    std::copy_n(data.data(), std::min({ data.size(), paletteSize, sizeof palette }), palette);
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, palette);
    return status;
}

static int zovLoadFileMagic(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // 1027 bytes hold any mark of four bytes that starts within the first 1024.
    constexpr int recordsStart = 128, searchLength = 1027;
    constexpr std::string_view recordMark = ".KFh";
    if (!zovHasBytesAt(stream, 0, std::string_view("WTI\0", 4)) || !zovSkip(stream, 2))
        return ZOV_NOT_THIS_FORMAT;
    ctx->imageCount = std::max<int>(zovReadWordLE(stream), 1);
    int64_t record = recordsStart;
    for (int i = 0;; ++i) {
        char bytes[searchLength];
        zovSeek(stream, record);
        const size_t size = zovRead(bytes, 1, sizeof bytes, stream);
        const size_t found = std::string_view(bytes, size).find(recordMark);
        // Just behind the mark, or at the end of the bytes read if there is none; the fields are
        // found relative to it.
        const int64_t end = record + int64_t(found == std::string_view::npos ? size : found + recordMark.size());
        zovSeek(stream, end + 84);
        const uint32_t offset = zovReadLongLE(stream), length = zovReadLongLE(stream);
        // An index past the last picture gives the last one.
        if (i == std::min(ctx->imageIndex, ctx->imageCount - 1)) {
            zovSeek(stream, end - 10);
            const int width = zovReadWordLE(stream), height = zovReadWordLE(stream);
            ZovFaxPage page = { width, height, 0, 0, offset };
            page.isGroup4 = true;
            return offset && offset < stream->size ? zovLoadFaxPage(stream, ctx, page, "FileMagic")
                                                   : int(ZOV_READ_ERROR);
        }
        // The next record starts behind this one's data. It must lie further on than the current
        // one, or the loop might not end.
        if (!length || int64_t(offset) + length <= record || int64_t(offset) + length >= stream->size)
            return ZOV_READ_ERROR;
        record = int64_t(offset) + length;
    }
}

// The "mag" ending is shared by two formats, which their loaders tell apart by the marker. The two
// rows without ZOV_FORMAT_PROBED have loaders that go by sizes alone.
static const ZOV_FORMAT rows[] = {
    { "prf", "Polychrome Recursive Format", "prf", ZOV_FORMAT_PROBED, zovLoadPrf },
    { "mag", "MAKIchan Graphics", "mag", ZOV_FORMAT_PROBED, zovLoadMag },
    { "pgf", "Portfolio Graphics", "pgf", 0, zovLoadPortfolio },
    { "pgc", "Portfolio Graphics Compressed", "pgc", ZOV_FORMAT_PROBED, zovLoadPortfolioCompressed },
    { "bld", "MegaPaint", "bld", 0, zovLoadMegaPaint },
    { "fi", "Flash Image", "fi", ZOV_FORMAT_PROBED, zovLoadFlashImage },
    { "fmag", "FileMagic", "mag", ZOV_FORMAT_PROBED, zovLoadFileMagic },
};
static const ZovFormatFamily family(rows);
