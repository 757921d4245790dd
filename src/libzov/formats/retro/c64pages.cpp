// Pages and clip art of Commodore 64 publishing programs. Most keep the machine's order of cells.
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <vector>

// Puts rows of cells whose eight bytes stand one below the other; set bits are black.
static int loadCells(ZOV_LOAD_CONTEXT *ctx, int width, int height, const uint8_t *cells, const char *description)
{
    // Expects width * height / 8 bytes in cells, with both sides multiples of 8, which the callers
    // see to.
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 1, description);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int y, uint8_t *buffer) {
        for (int column = 0; column < width / 8; ++column)
            buffer[column] = cells[ptrdiff_t(y / 8) * width + column * 8 + y % 8];
        return ZOV_OK;
    });
    zovLoadEnd(ctx, ZOV_PALETTE_INVERTED);
    return status;
}

// 16 lines of the page: 2 rows of cells, and colours that the printed page doesn't have
static bool unpackGeoBand(ByteReader in, uint8_t *band, size_t size)
{
    size_t done = 0;
    // Bytes past the end of the band are read but dropped, so a code that runs over can't write
    // into the next band.
    const auto put = [&](uint8_t value) {
        if (done < size)
            band[done++] = value;
    };
    while (done < size && in.ok() && !in.atEnd()) {
        const int code = in.u8();
        // Up to 64, the code counts bytes to copy. From 65 to 127 it repeats a pattern of eight
        // bytes, so 67 gives 3 * 8 = 24 bytes. From 128 on it repeats one byte, so 133 gives five.
        if (code <= 64) {
            for (int i = 0; i < code; ++i)
                put(in.u8());
        } else if (code < 128) {
            const uint8_t *pattern = in.take(8);
            for (int i = 0; pattern && i < 8 * (code - 64); ++i)
                put(pattern[i % 8]);
        } else {
            const uint8_t value = in.u8();
            for (int i = 128; i < code; ++i)
                put(value);
        }
    }
    // The loop stops as soon as the band is full, which leaves the colours unread. A band that
    // ends early keeps its zeros, which print as white.
    return in.ok() && done == size;
}

static int zovLoadGeoPaint(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // The first two blocks identify the file and the third lists the records, with a pair of bytes
    // for each band. There are 720 / 16 = 45 bands of 80 * 16 = 1280 bytes.
    constexpr int blockSize = 254, width = 640, height = 720, bandSize = width / 8 * 16, bands = height / 16;
    uint8_t head[3 * blockSize];
    ByteReader in = zovReadHead(stream, head);
    in.seek(21);
    const bool isGeos = in.u8() == 1 && in.u8() == 7;
    in.seek(blockSize + 75);
    if (!isGeos || !in.match("Paint Image"))
        return ZOV_NOT_THIS_FORMAT;
    // Only a file already recognised gets this far, so being too short is now an error and no
    // longer a sign of another format.
    if (in.size() < sizeof head)
        return ZOV_READ_ERROR;
    in.seek(2 * blockSize);
    ZovBuffer file;
    if (int status = zovReadRest(stream, &file))
        return status;
    ByteReader records(file.data(), file.size());
    std::vector<uint8_t> page(bands * bandSize);
    bool whole = true;
    for (int band = 0; band < bands; ++band) {
        const int blocks = in.u8(), lastBytes = in.u8();
        // An empty record has no blocks to step over, and its band stays white.
        if (!blocks)
            continue;
        // Records fill whole blocks, but only part of the last one counts: 3 blocks with 100 last
        // bytes take up 762 bytes, of which 2 * 254 + 100 = 608 are unpacked. Stepping by blocks
        // keeps the later bands in place when one is damaged.
        ByteReader record = records.sub(uint64_t(std::min<uint64_t>(blocks * blockSize, records.left())));
        const size_t used = std::min<size_t>(size_t((blocks - 1) * blockSize + lastBytes), record.left());
        whole &= unpackGeoBand(record.sub(used), page.data() + band * bandSize, bandSize);
    }
    const int status = loadCells(ctx, width, height, page.data(), "GeoPaint");
    return status || whole ? status : ZOV_READ_ERROR;
}

static int zovLoadPrintfox(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int mark = 0x9B;
    const int kind = getc_unlocked(stream->file);
    int width = 320, height = 200;
    if (kind == 'P') {
        // Sides are given in cells, the height first. The bytes skipped after them grow with the
        // height: 4 for each row of cells, and 2 more.
        height = 8 * getc_unlocked(stream->file);
        width = 8 * getc_unlocked(stream->file);
        zovSkip(stream, height / 8 * 4 + 2);
    } else if (kind == 'G') {
        width = 640;
        height = 400;
    } else if (kind != 'B' && kind != 1) {
        return ZOV_NOT_THIS_FORMAT;
    }
    // Catches a side of zero, and also the end of the file, where getc_unlocked gives -1 and the
    // side becomes -8.
    if (width < 1 || height < 1)
        return ZOV_NOT_THIS_FORMAT;
    ZovBuffer file;
    if (int status = zovReadRest(stream, &file))
        return status;
    ByteReader in(file.data(), file.size());
    const size_t size = size_t(width) * height / 8;
    std::vector<uint8_t> cells;
    while (cells.size() < size && !in.atEnd()) {
        const uint8_t code = in.u8();
        // Kind 1 isn't packed, so there the mark is an ordinary byte.
        if (kind == 1 || code != mark) {
            cells.push_back(code);
            continue;
        }
        // Kind P counts with one byte, where 0 means 256. The others use a word: 9B 00 01 FF gives
        // 256 bytes of 0xFF.
        size_t count = kind == 'P' ? in.u8() : in.le16();
        if (kind == 'P' && !count)
            count = 256;
        // Cut to the space left, so the cells never outgrow the picture and the resize below can
        // only add to them.
        cells.insert(cells.end(), std::min(count, size - cells.size()), in.u8());
    }
    const bool whole = cells.size() >= size && in.ok();
    // Missing cells become black, as set bits are. Whether any were missing has to be settled
    // before this.
    cells.resize(size, 0xFF);
    const int status = loadCells(ctx, width, height, cells.data(), "Printfox/Pagefox");
    return status || whole ? status : ZOV_READ_ERROR;
}

static int zovLoadGoDot(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    static const uint8_t palette[] = { 0x00, 0x00, 0x00, 0x00, 0x00, 0xAA, 0x66, 0x44, 0x00, 0x33, 0x33, 0x33, 0x88,
        0x00, 0x00, 0xCC, 0x44, 0xCC, 0xDD, 0x88, 0x55, 0x77, 0x77, 0x77, 0x00, 0x88, 0xFF, 0xFF, 0x77, 0x77, 0x00,
        0xCC, 0x55, 0xBB, 0xBB, 0xBB, 0xAA, 0xFF, 0xEE, 0xEE, 0xEE, 0x77, 0xAA, 0xFF, 0x66, 0xFF, 0xFF, 0xFF };
    constexpr int mark = 0xAD, cellSize = 32, bytesPerCellLine = 4;
    uint8_t head[8];
    ByteReader in = zovReadHead(stream, head);
    const bool isClip = in.match("GOD1");
    if (!isClip && !in.match("GOD0"))
        return ZOV_NOT_THIS_FORMAT;
    in.skip(2);
    const int width = isClip ? 8 * in.u8() : 320, height = isClip ? 8 * in.u8() : 200;
    // Only a clip stores its sides. In a full picture the data begins right after the signature,
    // so part of it was already read with the head.
    zovSeek(stream, isClip ? 8 : 4);
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 4, isClip ? "GoDot clip" : "GoDot");
    header.compression = ZOV_COMPRESSION_RLE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // Kept outside the lambda because a run may go on from one row of cells into the next.
    int left = 0, value = 0;
    std::vector<uint8_t> cells(size_t(width) / 8 * cellSize);
    const int status = zovFillLines(ctx, [&](int y, uint8_t *buffer) -> int {
        // Every eighth line unpacks a whole row of cells, 40 * 32 = 1280 bytes at full width, and
        // the next seven lines reuse it. This needs the lines to be asked for in order from the
        // top.
        for (size_t i = 0; y % 8 == 0 && i < cells.size(); ++i, --left) {
            if (!left) {
                left = 1;
                value = getc_unlocked(stream->file);
                if (value == mark) {
                    // A count of 0 means 256, so AD 00 11 fills eight cells. If the file ends at
                    // the count, the value is EOF too and is caught below.
                    left = getc_unlocked(stream->file);
                    left = left ? left : 256;
                    value = getc_unlocked(stream->file);
                }
                if (value == EOF)
                    return ZOV_READ_ERROR;
            }
            cells[i] = uint8_t(value);
        }
        for (int column = 0; column < width / 8; ++column)
            std::copy_n(&cells[size_t(column * cellSize + y % 8 * bytesPerCellLine)], bytesPerCellLine,
                buffer + column * bytesPerCellLine);
        return ZOV_OK;
    });
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, palette);
    return status;
}

static int loadPlain(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int offset, int width, int height, int lineBytes,
    unsigned paletteFlags, const char *description)
{
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 1, description);
    // Lines in the file may be longer than the width needs, as in Print Master, where 88 points
    // take 11 bytes but 12 are stored.
    header.bytesPerPlane = lineBytes;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    zovSeek(stream, offset);
    const int status = zovReadRawLines(stream, ctx, &header);
    zovLoadEnd(ctx, paletteFlags);
    return status;
}

static int zovLoadNewsRoom(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[10];
    ByteReader in = zovReadHead(stream, head);
    if (in.le16() != 0xA000 || in.size() < sizeof head)
        return ZOV_NOT_THIS_FORMAT;
    in.skip(2);
    const int top = in.u8(), bottom = in.u8(), left = in.u8(), right = in.u8(), blocks = in.u8(), kind = in.u8();
    // The right edge is part of the picture, the bottom one isn't, and both sides are rounded up
    // to whole bytes or cells: edges 0 and 87 give a width of 88, while 0 and 52 give a height of
    // 56.
    const int width = (right + 1 - left + 7) / 8 * 8, height = (bottom - top + 7) / 8 * 8;
    // Each block adds 13 bytes to the header, so two blocks put the picture at 52.
    const int offset = blocks ? 26 + 13 * blocks : kind ? 10 : 26;
    // The signature is short, and photos and banners are whole files.
    if (right < left || bottom <= top || stream->size < offset + int64_t(width) / 8 * height)
        return ZOV_NOT_THIS_FORMAT;
    return loadPlain(stream, ctx, offset, width, height, width / 8, 0, "NewsRoom");
}

static int zovLoadPrintMaster(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[7];
    ByteReader in = zovReadHead(stream, head);
    // The length is given because the signature holds zero bytes, at which a plain string would
    // end.
    if (!in.match("Pw") || (!in.match("U") && !in.match("X")) || !in.match(std::string_view("\0\x34\0\xB4", 4)))
        return ZOV_NOT_THIS_FORMAT;
    return loadPlain(stream, ctx, 8, 88, 52, 12, ZOV_PALETTE_INVERTED, "Print Master");
}

static int zovLoadPrintShop(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // Without a signature, the exact size decides: 2 + 11 * 52 = 574 for the larger picture, 2 + 6
    // * 45 = 272 for the smaller.
    if (stream->size == 574)
        return loadPlain(stream, ctx, 2, 88, 52, 11, ZOV_PALETTE_INVERTED, "Print Shop");
    if (stream->size == 272)
        return loadPlain(stream, ctx, 2, 48, 45, 6, ZOV_PALETTE_INVERTED, "Print Shop");
    return ZOV_NOT_THIS_FORMAT;
}

static const ZOV_FORMAT rows[] = {
    { "geo", "GeoPaint", "geo", ZOV_FORMAT_DOCUMENT, zovLoadGeoPaint },
    { "prx", "Printfox/Pagefox", "bs,pg,gb", 0, zovLoadPrintfox },
    { "god", "GoDot", "4bt,4bit,clp", ZOV_FORMAT_PROBED, zovLoadGoDot },
    { "nsr", "NewsRoom", "nsr,ph,bn", ZOV_FORMAT_PROBED, zovLoadNewsRoom },
    { "pm", "Print Master", "pm", 0, zovLoadPrintMaster },
    { "psa", "Print Shop", "psa,psb", 0, zovLoadPrintShop },
};
static const ZovFormatFamily family(rows);
