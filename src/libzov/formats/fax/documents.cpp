// Page images of document archives and of printing systems.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/fax/faxpage.h"

#include <algorithm>
#include <cstdio>

using namespace std::literals;

static bool beginsWith(const char *text, const char *word)
{
    return std::strncmp(text, word, std::strlen(word)) == 0;
}

// Sixteen records of text, then the page.
static int zovLoadCals(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int recordSize = 128, recordCount = 16;
    // One byte longer than a record, so that the last byte stays 0 and ends the text for strncmp
    // and sscanf.
    char record[recordSize + 1] = {};
    ZovFaxPage page;
    page.isGroup4 = true;
    page.offset = recordSize * recordCount;
    for (int i = 0; i < recordCount; ++i) {
        if (zovReadExactly(stream, record, recordSize))
            return ZOV_NOT_THIS_FORMAT;
        int value;
        if (i == 0 && !beginsWith(record, "srcdocid: ") && !beginsWith(record, "specversion:"))
            return ZOV_NOT_THIS_FORMAT;
        // A record with another key doesn't make sscanf return 1, so value is looked at only after
        // it was set. A file without an rtype record passes.
        if (std::sscanf(record, "rtype: %d", &value) == 1 && value != 1)
            return ZOV_NOT_THIS_FORMAT;
        // The standard's own word lacks an "i".
        if (std::sscanf(record, "rdensty: %d", &value) == 1 || std::sscanf(record, "rdensity: %d", &value) == 1)
            page.xDpi = page.yDpi = value;
        std::sscanf(record, "rpelcnt: %d,%d", &page.width, &page.height);
    }
    if (page.width < 1 || page.height < 1)
        return ZOV_NOT_THIS_FORMAT;
    return zovLoadFaxPage(stream, ctx, page, "CALS Raster");
}

static int zovLoadIoca(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr std::string_view imageSize = "\x70\0\x91\x01\xFF\x94\x09\0"sv, imageData = "\xFE\x92"sv;
    constexpr size_t searched = 256, searchedForData = 128;
    uint8_t bytes[searched + 8 + 32 + searchedForData];
    const ByteReader head = zovReadHead(stream, bytes);
    const std::string_view text(reinterpret_cast<const char *>(bytes), head.size());
    // The mark may begin at any of the first 256 bytes, so the part searched is 7 bytes longer.
    const size_t found = text.substr(0, searched + imageSize.size() - 1).find(imageSize);
    if (found == text.npos)
        return ZOV_NOT_THIS_FORMAT;

    ByteReader in = head;
    in.seek(found + imageSize.size() + 4);
    ZovFaxPage page;
    page.width = in.be16();
    page.height = in.be16();
    in.skip(2);
    const int coding = in.u8();
    in.skip(1);
    // The search begins where the reader stands and must find the whole mark within 128 bytes. A
    // reader that has run off the end counts as not found.
    const size_t data
        = in.ok() ? text.substr(0, in.offset() + searchedForData).find(imageData, in.offset()) : text.npos;
    if (data == text.npos || coding < 0x80 || coding > 0x82 || !page.width || !page.height)
        return ZOV_NOT_THIS_FORMAT;
    // The data begin two bytes behind the mark. Coding 0x80 sets neither flag below, which leaves
    // one-dimensional lines.
    page.offset = int64_t(data + imageData.size() + 2);
    page.isTwoDimensional = coding == 0x81;
    page.isGroup4 = coding == 0x82;
    return zovLoadFaxPage(stream, ctx, page, "IOCA CCITT");
}

namespace {

enum PageField : uint32_t {
    NoOperation = 0xD3EEEE,
    BeginSegment = 0xD3A85F,
    BeginImage = 0xD3A87B,
    OutputControl = 0xD3A77B,
    InputDescriptor = 0xD3A67B,
    CellPosition = 0xD3AC7B,
    RasterData = 0xD3EE7B,
    EndImage = 0xD3A97B
};

// A page that is put together from cells of raster data
class PageSegment {
public:
    PageSegment(const uint8_t *data, size_t size)
        : in(data, size)
    {
    }

    // Has to run before readRaster: it sets width and height, from which the caller makes the
    // bitmap, and stops in front of the first field that belongs to the raster.
    int readHeader();
    int readRaster(uint8_t *firstRow, int rowStride);

    int width = 0, height = 0;

private:
    int nextField(uint32_t *kind, ByteReader *data);
    int placeCell(ByteReader data);
    void addRows(ByteReader data);

    ByteReader in;
    uint8_t *rows = nullptr;
    int stride = 0;
    // Place of the current cell in pixels. y moves down with each row taken, so a cell's rows may
    // be spread over several RasterData fields. cellWidth keeps the descriptor's value until a
    // CellPosition replaces it.
    int x = 0, y = 0, cellWidth = 0;
};

} // namespace

// Reads one field and hands out its contents as a reader of their own, apart from the fields
// behind it. Running out of data is an error, since a page is expected to close with EndImage.
int PageSegment::nextField(uint32_t *kind, ByteReader *data)
{
    constexpr int introducer = 0x5A, ownSize = 8;
    if (in.atEnd())
        return ZOV_READ_ERROR;
    if (in.u8() != introducer)
        return ZOV_NOT_THIS_FORMAT;
    // The length counts itself, the three bytes of the kind and the three skipped ones, but not
    // the introducer: 16 leaves 16 - 8 = 8 bytes of contents. Below 8 the rest would be negative.
    const int length = in.be16();
    *kind = in.be24();
    in.skip(3);
    if (length < ownSize)
        return ZOV_READ_ERROR;
    *data = in.sub(length - ownSize);
    return in.ok() ? ZOV_OK : ZOV_READ_ERROR;
}

int PageSegment::readHeader()
{
    for (;;) {
        uint32_t kind;
        ByteReader data;
        const size_t start = in.offset();
        if (int status = nextField(&kind, &data))
            return status;
        if (kind == CellPosition || kind == RasterData) {
            // Goes back to the start of this field, because readRaster has to handle it.
            in.seek(start);
            return width && height ? ZOV_OK : ZOV_NOT_THIS_FORMAT;
        }
        if (kind == InputDescriptor) {
            data.seek(18);
            width = data.be16();
            height = data.be16();
            data.seek(28);
            cellWidth = data.be16();
            const int cellHeight = data.be16();
            if (!data.ok())
                return ZOV_READ_ERROR;
            // No cell size means one cell across the whole page, for raster data that come without
            // a CellPosition.
            if (!cellWidth && !cellHeight)
                cellWidth = width;
            // Cells are copied and cleared in whole bytes, so both widths must be multiples of 8
            // pixels.
            if (width % 8 || cellWidth % 8)
                return ZOV_NOT_THIS_FORMAT;
        } else if (kind != NoOperation && kind != BeginSegment && kind != BeginImage && kind != OutputControl) {
            return ZOV_NOT_THIS_FORMAT;
        }
    }
}

int PageSegment::placeCell(ByteReader data)
{
    constexpr int noFill = 0xFFFF;
    x = data.be16();
    y = data.be16();
    cellWidth = data.be16();
    // The cell's height isn't used; addRows goes on until the field or the page ends.
    data.skip(2);
    const int fillWidth = data.be16(), fillHeight = data.be16();
    if (!data.ok() || x % 8 || cellWidth % 8)
        return ZOV_READ_ERROR;
    const int lineBytes = width / 8;
    // The test of x / 8 keeps the length for memset from going negative. On a page of 1600 pixels,
    // or 200 bytes, a fill 160 wide at x = 1520 begins at byte 190 and is cut from 20 bytes to 10.
    if (fillWidth != noFill && fillHeight != noFill && x / 8 < lineBytes) {
        for (int row = y; row < std::min(y + fillHeight, height); ++row)
            std::memset(rows + ptrdiff_t(row) * stride + x / 8, 0, std::min(fillWidth / 8, lineBytes - x / 8));
    }
    return ZOV_OK;
}

void PageSegment::addRows(ByteReader data)
{
    // Each row takes its full cell width from the data, but only what fits left of the page's edge
    // is stored. That can be 0 or less for a cell beyond the edge, whose rows are still passed
    // over.
    const int bytes = cellWidth / 8, stored = std::min(bytes, width / 8 - x / 8);
    for (; bytes && y < height; ++y) {
        const uint8_t *row = data.take(bytes);
        if (!row)
            return;
        if (stored > 0)
            std::memcpy(rows + ptrdiff_t(y) * stride + x / 8, row, stored);
    }
}

int PageSegment::readRaster(uint8_t *firstRow, int rowStride)
{
    rows = firstRow;
    stride = rowStride;
    for (;;) {
        uint32_t kind;
        ByteReader data;
        if (int status = nextField(&kind, &data))
            return status;
        if (kind == EndImage)
            return ZOV_OK;
        if (kind == CellPosition) {
            if (int status = placeCell(data))
                return status;
        } else if (kind == RasterData) {
            // Once the rows reach the bottom, further data can't add anything, so the page counts
            // as complete without its EndImage.
            if (y >= height)
                return ZOV_OK;
            addRows(data);
        } else {
            return ZOV_READ_ERROR;
        }
    }
}

static int zovLoadPageSegment(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (getc_unlocked(stream->file) != 0x5A || !zovSeek(stream, 0))
        return ZOV_NOT_THIS_FORMAT;
    ZovBuffer file;
    if (int status = zovReadRest(stream, &file))
        return status;
    PageSegment segment(file.data(), file.size());
    if (int status = segment.readHeader())
        return status;
    ZOV_IMAGE_HEADER header = zovImageHeader(segment.width, segment.height, 1, "IBM Printer Page Segment");
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // Cells can lie anywhere on the page, so they are written straight into the bitmap and not
    // line by line. Progress is reported once, at the end, and a stop asked for there takes
    // precedence over the status of reading.
    const int status = segment.readRaster(zovLoadDirectRow(ctx, 0), ctx->bitmap.bytesPerLine);
    zovLoadEnd(ctx, ZOV_PALETTE_INVERTED);
    const int stopped = zovLoadProgress(ctx, header.height);
    return stopped ? stopped : status;
}

static int readPackedLines(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return zovFillLines(
        ctx, [&](int, uint8_t *buffer) { return zovPackBitsDecode(stream, buffer, ctx->header.bytesPerPlane); });
}

static int zovLoadXionicsSmp(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[70];
    ByteReader in = zovReadHead(stream, bytes);
    if (!in.match("\0\0Xionics F\x1B\x7F\0"sv) || !in.skip(4) || in.le16() != 1)
        return ZOV_NOT_THIS_FORMAT;
    in.skip(8);
    const int coding = in.le16();
    in.skip(1);
    ZovFaxPage page;
    // The file gives the width in bytes: 216 make 1728 pixels.
    page.width = 8 * in.le16();
    page.height = in.le16();
    in.skip(8);
    if (!in.match("\x1B\0\x19\x02\0"sv))
        return ZOV_NOT_THIS_FORMAT;
    page.xDpi = in.le16();
    if (!in.match("\x1A\x02\0"sv))
        return ZOV_NOT_THIS_FORMAT;
    page.yDpi = in.le16();
    page.offset = sizeof bytes;
    page.lowBitFirst = true;
    page.isTwoDimensional = coding == 2;
    page.isGroup4 = coding == 3;
    if (in.size() < sizeof bytes || !page.height)
        return ZOV_READ_ERROR;
    // Codings 1 to 3 are fax codes: one-dimensional, two-dimensional and Group 4. What is left is
    // 0 for plain lines and any other value for packed ones.
    if (coding >= 1 && coding <= 3)
        return zovLoadFaxPage(stream, ctx, page, "Xionics SMP");

    ZOV_IMAGE_HEADER header = zovImageHeader(page.width, page.height, 1, "Xionics SMP");
    header.xDpi = page.xDpi;
    header.yDpi = page.yDpi;
    header.compression = coding ? ZOV_COMPRESSION_RLE : ZOV_COMPRESSION_NONE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = coding ? readPackedLines(stream, ctx) : zovReadRawLines(stream, ctx, &header);
    zovLoadEnd(ctx, coding ? 0 : ZOV_PALETTE_INVERTED);
    return status;
}

// Fax codes or plain lines behind a header that says which
static int loadCodedOrPlain(
    ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const ZovFaxPage &page, bool isCoded, const char *description)
{
    if (!page.width || !page.height)
        return ZOV_NOT_THIS_FORMAT;
    if (isCoded)
        return zovLoadFaxPage(stream, ctx, page, description);
    // Plain lines use only the page's size and resolution; the flags for the coding don't matter
    // to them.
    ZOV_IMAGE_HEADER header = zovImageHeader(page.width, page.height, 1, description);
    header.xDpi = page.xDpi;
    header.yDpi = page.yDpi;
    return zovLoadRawLines(stream, ctx, header);
}

static int zovLoadLaserData(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[512];
    ByteReader in = zovReadHead(stream, bytes);
    if (!in.match("\xDC\xDC"))
        return ZOV_NOT_THIS_FORMAT;
    if (in.size() < sizeof bytes)
        return ZOV_READ_ERROR;
    in.skip(4);
    ZovFaxPage page;
    page.height = in.le16();
    page.width = in.le16();
    in.skip(2);
    const int coding = in.u8();
    page.lowBitFirst = !in.u8();
    in.skip(2);
    page.yDpi = in.le16();
    page.xDpi = in.le16();
    page.isGroup4 = coding == 5;
    page.offset = sizeof bytes;
    // Coding 2 sets no flag and so is one-dimensional; codings other than 2 and 5 are taken as
    // plain lines.
    return loadCodedOrPlain(stream, ctx, page, coding == 2 || coding == 5, "LaserData");
}

static int zovLoadApolloHdru(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[16];
    ByteReader in = zovReadHead(stream, bytes);
    const bool isHdru = in.be16() == 0x0101;
    const int coding = in.be16();
    ZovFaxPage page;
    page.xDpi = page.yDpi = in.be16();
    page.width = in.be16();
    page.height = in.be16();
    page.lowBitFirst = !in.be16();
    page.isGroup4 = coding == 2;
    page.offset = sizeof bytes;
    // The fields are read before anything is tested, so in.ok() covers them all at once. Coding 0
    // is plain, 1 one-dimensional and 2 Group 4.
    if (!isHdru || !in.ok() || coding > 2)
        return ZOV_NOT_THIS_FORMAT;
    return loadCodedOrPlain(stream, ctx, page, coding != 0, "Apollo HDRU");
}

namespace {

constexpr int tileSide = 512, tileBytes = tileSide / 8;

// One entry of a tile table. Tiles are numbered from 0, row by row from the upper left corner;
// size is the number of bytes up to the next tile's data.
struct PageTile {
    int number;
    bool lowBitFirst;
    bool isPlain;
    int size;
};

} // namespace

// The tiles' data follow each other from `offset` on.
static int loadTiles(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header,
    const std::vector<PageTile> &tiles, int64_t offset)
{
    header->compression = ZOV_COMPRESSION_CCITT_G4;
    if (!zovIsPlausible(*header, stream->size))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, header))
        return status;
    std::memset(ctx->bitmap.data, 0xFF, size_t(ctx->bitmap.bytesPerLine) * header->height);
    // Rounded up, since a tile at the right edge may be partly used: 1300 pixels need (1300 + 511)
    // / 512 = 3 tiles.
    const int across = (header->width + tileSide - 1) / tileSide;
    int result = ZOV_OK;
    for (const PageTile &tile : tiles) {
        // A plain tile is read as 512 * 64 = 32768 bytes, the amount that memcpy copies below,
        // whatever its entry says. The offset still moves on by tile.size.
        const int size = tile.isPlain ? tileSide * tileBytes : tile.size;
        ZovBuffer data;
        if (!zovSeek(stream, offset) || zovReadBlock(stream, size, &data)) {
            result = ZOV_READ_ERROR;
            break;
        }
        offset += tile.size;
        std::vector<uint8_t> lines(tileSide * tileBytes, 0xFF);
        if (tile.isPlain) {
            std::memcpy(lines.data(), data.data(), lines.size());
        } else {
            ZovFaxPage page;
            page.width = tileSide;
            page.isGroup4 = true;
            page.lowBitFirst = tile.lowBitFirst;
            bool ended;
            const int count
                = zovDecodeFaxLines(data.data(), data.size(), page, lines.data(), tileBytes, tileSide, &ended);
            // Too few lines spoil the result but not the page: the tile is still placed and the
            // loop goes on, as the next tile's offset doesn't depend on this decoding.
            if (!ended && count < tileSide)
                result = ZOV_READ_ERROR;
        }
        // With 3 tiles across, number 7 lies at x = 7 % 3 * 512 = 512 and y = 7 / 3 * 512 = 1024.
        const int x = tile.number % across * tileSide, y = tile.number / across * tileSide;
        if (int status = zovLoadPutBlock(ctx, lines.data(), tileBytes, 0, y, tileSide, x, tileSide)) {
            result = status;
            break;
        }
    }
    zovLoadEnd(ctx);
    return result;
}

static int zovLoadEdmics(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int mostNumbered = 252; // beyond, a byte no longer counts the tiles
    uint8_t bytes[13];
    ByteReader in = zovReadHead(stream, bytes);
    const uint32_t table = in.le32();
    const int height = in.le16(), width = 8 * in.le16();
    const uint32_t data = in.be32();
    int count = in.u8();
    // No signature is tested, so sizes other than zero and offsets inside the file are all that
    // tells this format.
    if (!in.ok() || !height || !width || table >= stream->size || data >= stream->size)
        return ZOV_NOT_THIS_FORMAT;
    // With no count given, the table has an entry for each tile of the page: 1300 by 2000 pixels
    // give 3 * 4 = 12.
    if (count == 0)
        count = (width + tileSide - 1) / tileSide * ((height + tileSide - 1) / tileSide);
    ZovBuffer entries;
    zovSeek(stream, table);
    if (int status = zovReadBlock(stream, 4 * uint64_t(count), &entries))
        return status;
    ByteReader list(entries.data(), entries.size());
    std::vector<PageTile> tiles;
    for (int i = 0; i < count; ++i) {
        const int number = list.u8(), flags = list.u8();
        tiles.push_back({ count > mostNumbered ? i : number, (flags & 0x80) != 0, false, list.le16() });
    }
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 1, "Edmics Group 4");
    return loadTiles(stream, ctx, &header, tiles, data);
}

static int zovLoadTg4(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[48];
    ByteReader in = zovReadHead(stream, bytes);
    const uint32_t table = in.le32();
    const int height = in.le16(), width = 8 * in.le16();
    in.seek(36);
    const int kind = in.u8();
    in.skip(1);
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 1, "TG4");
    header.xDpi = header.yDpi = in.le16();
    if (kind != 4 || !height || !width || table >= stream->size)
        return ZOV_NOT_THIS_FORMAT;

    const int count = (width + tileSide - 1) / tileSide * ((height + tileSide - 1) / tileSide);
    ZovBuffer entries;
    zovSeek(stream, table);
    if (int status = zovReadBlock(stream, 4 * uint64_t(count), &entries))
        return status;
    ByteReader list(entries.data(), entries.size());
    std::vector<PageTile> tiles;
    for (int i = 0; i < count; ++i) {
        // The top bit marks a plain tile, the other 15 give its number: 0x8005 is plain tile 5.
        const int word = list.le16();
        tiles.push_back({ word & 0x7FFF, false, (word & 0x8000) != 0, list.le16() });
    }
    // The data begin right behind the table, whose entries take 4 bytes each.
    return loadTiles(stream, ctx, &header, tiles, int64_t(table) + 4 * count);
}

static const ZOV_FORMAT rows[] = {
    { "cals", "CALS Raster", "cal,cals,gp4,mil", ZOV_FORMAT_PROBED, zovLoadCals },
    { "ioca", "IOCA", "ica,ioca,mod", ZOV_FORMAT_PROBED, zovLoadIoca },
    { "pseg", "IBM Printer Page Segment", "pse,psg", 0, zovLoadPageSegment },
    { "smp", "Xionics SMP", "smp", ZOV_FORMAT_PROBED, zovLoadXionicsSmp },
    { "lda", "LaserData", "lda", ZOV_FORMAT_PROBED, zovLoadLaserData },
    { "hdru", "Apollo HDRU", "hdru,hdr,gn", 0, zovLoadApolloHdru },
    { "c4", "Edmics", "c4", 0, zovLoadEdmics },
    { "tg4", "TG4", "tg4", 0, zovLoadTg4 },
};
static const ZovFormatFamily family(rows);
