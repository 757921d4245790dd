// Small picture files of single applications.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/lines.h"
#include "libzov/formats/fax/faxpage.h"

#include <algorithm>
#include <vector>

using Kind = ZovPictureKind;

// The byte right behind the mark chooses the kind: '5' means a JPEG, anything else raw pixels of
// one byte with their size at offset 16. Both kinds start at the same offset. The choice relies on
// the probe leaving the stream just behind the mark.
static int zovLoadThumbnailFile(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int pictureStart = 168;
    if (!zovHasBytesAt(stream, 0, "DISPTNL"))
        return ZOV_NOT_THIS_FORMAT;
    if (getc_unlocked(stream->file) == '5')
        return zovReadPictureAt(stream, ctx, Kind::Jpeg, pictureStart, "Thumbnail");
    zovSeek(stream, 16);
    const uint32_t width = zovReadLongLE(stream), height = zovReadLongLE(stream);
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 8, "Thumbnail");
    zovSeek(stream, pictureStart);
    return zovLoadRawLines(stream, ctx, header);
}

// Finds the PNG by searching for the word 0xFFFF after the mark, giving up after 64 other words so
// that a damaged file is not searched to its end.
static int zovLoadEcchi(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int maxWords = 64;
    if (!zovHasBytesAt(stream, 0, "ECCH"))
        return ZOV_NOT_THIS_FORMAT;
    int word = 0;
    while (word < maxWords && zovReadWordBE(stream) != 0xFFFF)
        ++word;
    if (word == maxWords)
        return ZOV_NOT_THIS_FORMAT;
    // The word read here to look for a second 0xFFFF has already moved the stream by two bytes.
    // Both sums therefore end 36 bytes behind the last 0xFFFF: if the first one ends at 12, the
    // picture is at 48, or at 50 when the marker is doubled.
    const bool doubled = zovReadWordBE(stream) == 0xFFFF;
    return zovReadPictureAt(stream, ctx, Kind::Png, zovTell(stream) + (doubled ? 36 : 34), "Ecchi");
}

static int zovLoadPhotoStudio(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBytesAt(stream, 0, "FSPA") || !zovSeek(stream, 28))
        return ZOV_NOT_THIS_FORMAT;
    // The count is limited to the number of 48-byte records the file could hold, so a damaged one
    // can't announce pictures beyond that.
    const int count = int(std::min<uint64_t>(zovReadLongLE(stream), stream->size / 48));
    ctx->imageCount = std::max(count, 1);
    uint32_t offset = 0;
    // Each record holds the offset of its picture, and the third one is read at 76 + 2 * 48 = 172.
    // An index that is too high selects the last record. Without records the offset stays 0 and
    // the picture is tried at 16.
    if (count && zovSeek(stream, 76 + 48 * int64_t(std::min(ctx->imageIndex, count - 1))))
        offset = zovReadLongLE(stream);
    return zovReadPictureAt(stream, ctx, Kind::Jpeg, int64_t(offset) + 16, "PhotoStudio File");
}

// The logos of newer boards: four bit planes, or a byte a pixel. The colours stand behind the pixels.
static int readPixelLogo(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr std::string_view paletteMark = "RGB ";
    constexpr int pixelStart = 8;
    const int width = zovReadWordLE(stream), height = zovReadWordLE(stream);
    // Four planes are followed by the colours or by nothing.
    const int64_t planesEnd = pixelStart + int64_t(4) * ((width + 7) / 8) * height;
    // Nothing in the header tells the two kinds apart, so the file size does: if at least four
    // bytes follow the place where four planes would end, and they are not the colour mark, the
    // pixels are bytes. For 136 x 84 pixels the planes end at 8 + 4 * 17 * 84 = 5720.
    const bool bytePixels = stream->size > planesEnd + 3 && !zovHasBytesAt(stream, planesEnd, paletteMark);
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, bytePixels ? 8 : 1, "Award Bios Logo");
    header.planes = bytePixels ? 1 : 4;
    header.bytesPerPlane = bytePixels ? width : std::max((width + 7) / 8, 1);
    // The probe for the colour mark may have moved the stream, so it has to return to the pixels.
    zovSeek(stream, pixelStart);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    int status = zovReadRawLines(stream, ctx, &header);
    uint8_t palette[256][3] = {};
    const bool hasPalette = zovHasBytesAt(stream, zovTell(stream), paletteMark);
    // Four planes need just 16 colours, or 48 bytes, and may do without any. Byte pixels need the
    // whole table, so its absence counts as a cut file. An earlier error from the pixels is kept.
    const bool isCut = hasPalette ? zovReadExactly(stream, palette, bytePixels ? sizeof palette : 48) : bytePixels;
    if (!status && isCut)
        status = ZOV_READ_ERROR;
    // The colour parts have six bits in both kinds, but their order differs: red first for byte
    // pixels, blue first for planes.
    zovLoadEnd(ctx, bytePixels ? ZOV_PALETTE_RGB : ZOV_PALETTE_BGR, 6, hasPalette ? palette : nullptr);
    return status;
}

// The older ones are text screens with letters of their own.
static int readTextLogo(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    static constexpr uint8_t palette[16][3] = { { 0, 0, 0 }, { 0, 0, 0xAA }, { 0, 0xAA, 0 }, { 0, 0xAA, 0xAA },
        { 0xAA, 0, 0 }, { 0xAA, 0, 0xAA }, { 0xAA, 0x55, 0 }, { 0xAA, 0xAA, 0xAA }, { 0x55, 0x55, 0x55 },
        { 0x55, 0x55, 0xFF }, { 0x55, 0xFF, 0x55 }, { 0x55, 0xFF, 0xFF }, { 0xFF, 0x55, 0x55 }, { 0xFF, 0x55, 0xFF },
        { 0xFF, 0xFF, 0x55 }, { 0xFF, 0xFF, 0xFF } };
    constexpr int letterHeight = 14;
    uint8_t size[2] = {};
    zovSeek(stream, 0);
    zovRead(size, 1, sizeof size, stream);
    const int columns = size[0], rows = size[1], cells = columns * rows;
    // There is no mark to test, so the size must be plausible: each cell takes one attribute byte
    // and 14 letter rows, and 72 more bytes are required. A screen of 17 x 6 cells needs 102 * 15
    // + 72 = 1602 bytes. A file too short for the two size bytes leaves a zero and is refused as
    // well.
    if (!cells || stream->size < cells * 15 + 72)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(8 * columns, letterHeight * rows, 4, "Award Bios Logo");
    header.flags = ZOV_LINE_BYTE_PER_PIXEL;
    // Although the colours need only four bits, each pixel gets a byte of its own, so a line is as
    // long as the picture is wide.
    header.bytesPerPlane = header.width;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    ZovBuffer screen;
    int status = zovReadBlock(stream, int64_t(cells) * (1 + letterHeight), &screen);
    if (!status) {
        status = zovFillLines(ctx, [&](int y, uint8_t *line) {
            for (int x = 0; x < header.width; ++x) {
                // All attributes come first, then 14 bytes for each cell's letter. With 17 columns
                // and 102 cells, the pixel x = 10, y = 20 belongs to cell 1 * 17 + 1 = 18, and its
                // letter row is byte 102 + 18 * 14 + 6 = 360.
                const int cell = y / letterHeight * columns + x / 8;
                const int letterRow = screen.data()[cells + cell * letterHeight + y % letterHeight];
                const int attribute = screen.data()[cell];
                // The highest bit is the leftmost pixel. A set bit takes the low half of the
                // attribute, a clear one the high half, so 0x1E draws colour 14 on colour 1.
                line[x] = uint8_t(letterRow << x % 8 & 0x80 ? attribute & 15 : attribute >> 4);
            }
            return ZOV_OK;
        });
    }
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, palette);
    return status;
}

static int zovLoadAwardLogo(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // Whatever lacks the mark is tried as a text screen, which goes back to the start itself
    // because its size bytes stand where the mark would be.
    return zovHasBytesAt(stream, 0, "AWBM") ? readPixelLogo(stream, ctx) : readTextLogo(stream, ctx);
}

static int zovLoadWinMips(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int pixelStart = 290;
    if (!zovHasBytesAt(stream, 0, "\xFC\x31\x22\x01") || !zovSeek(stream, 68))
        return ZOV_NOT_THIS_FORMAT;
    const int width = zovReadWordLE(stream), height = zovReadWordLE(stream);
    // The size must match exactly, which backs up the short mark: 100 x 50 pixels of two bytes
    // make 10290 bytes with the header.
    if (stream->size != int64_t(width) * height * 2 + pixelStart)
        return ZOV_NOT_THIS_FORMAT;
    zovSeek(stream, 118);
    const int first = zovReadWordLE(stream), second = zovReadWordLE(stream);
    // The two levels may come in either order. Equal levels would give a range of zero, so at
    // least 1 is used to keep the division below valid.
    const int low = std::min(first, second), range = std::max(std::abs(first - second), 1);
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "WinMIPS");
    zovReportFileDepth(&header, 16, 1);
    zovSeek(stream, pixelStart);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    std::vector<uint8_t> row(2 * size_t(width));
    const int status = zovFillLines(ctx, [&](int, uint8_t *line) {
        const int read = zovReadExactly(stream, row.data(), row.size());
        ByteReader in(row.data(), row.size());
        // Stretches the range between the levels to 0 to 255 and clamps what lies outside. With
        // levels 1000 and 3000, a value of 2000 becomes 1000 * 255 / 2000 = 127.
        for (int x = 0; x < width; ++x)
            line[x] = uint8_t(std::clamp((in.le16() - low) * 255 / range, 0, 255));
        // The read status is returned after the conversion, so the line is filled even when the
        // file ends early.
        return read;
    });
    zovLoadEnd(ctx);
    return status;
}

// The size follows the mark directly, while the four-byte pixels begin at offset 24, hence the
// seek before the raw lines are read.
static int zovLoadMegaluxFrame(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBytesAt(stream, 0, "FRM\x04"))
        return ZOV_NOT_THIS_FORMAT;
    const int width = zovReadWordLE(stream), height = zovReadWordLE(stream);
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 32, "Megalux Frame");
    header.flags = ZOV_LINE_BGRA;
    zovSeek(stream, 24);
    return zovLoadRawLines(stream, ctx, header);
}

static int zovLoadMars(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[20];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    // The length is given explicitly because the mark contains a zero byte, at which a plain
    // literal would end.
    if (!in.match(std::string_view("\x02\0PBIT", 6)))
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t dpi = in.be32();
    in.skip(2);
    // The height comes before the width here. These fields use up exactly the 20 bytes read, so a
    // file that ends earlier is reported as a read error once its mark has matched.
    const uint32_t height = in.be32(), width = in.be32();
    if (!in.ok())
        return ZOV_READ_ERROR;
    ZovFaxPage page = { int(width), int(height), int(dpi), int(dpi), 512 };
    page.isGroup4 = true;
    return zovLoadFaxPage(stream, ctx, page, "Micro Dynamics MARS");
}

// The PhotoStudio loader is the only one here that sets imageCount, and its row alone has
// ZOV_FORMAT_DOCUMENT. The Award logo loader also accepts files without a mark, and its row is one
// of the two without ZOV_FORMAT_PROBED.
static const ZOV_FORMAT rows[] = {
    { "tnl", "Thumbnail", "tnl", ZOV_FORMAT_PROBED, zovLoadThumbnailFile },
    { "ecc", "Ecchi", "ecc", ZOV_FORMAT_PROBED, zovLoadEcchi },
    { "psf", "PhotoStudio File", "psf", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT, zovLoadPhotoStudio },
    { "epa", "Award Bios Logo", "epa", 0, zovLoadAwardLogo },
    { "winm", "WinMIPS", "pic", ZOV_FORMAT_PROBED, zovLoadWinMips },
    { "mfrm", "Megalux Frame", "frm", ZOV_FORMAT_PROBED, zovLoadMegaluxFrame },
    { "pbt", "Micro Dynamics MARS", "pbt", 0, zovLoadMars },
};
static const ZovFormatFamily family(rows);
