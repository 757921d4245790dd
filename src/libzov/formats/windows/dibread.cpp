/*
 * Reads device-independent bitmaps in two steps. zovReadDibHeader fills a Dib with the header,
 * channel masks, palette and profile position, and leaves the stream behind the palette. The
 * caller may then seek to the pixels before zovReadDibPixels, which expects the stream to stand at
 * the first of them. That function hands embedded JPEG, PNG and DXT data to other readers and
 * otherwise chooses between run-length codes, masked pixels and plain lines. The run-length
 * decoder keeps its state from one line to the next, so lines must be decoded in file order.
 */
#include "libzov/formats/common/dxt.h"
#include "libzov/formats/windows/dib.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

// A 64-byte header marks OS/2 numbering of the compressions. The version 5 size is the largest
// accepted and sizes the header buffer.
constexpr uint32_t os2HeaderSize = 64, version5HeaderSize = 124;

static ZOV_BMP_INFO_HEADER parseInfoHeader(ByteReader *in)
{
    // A braced list is evaluated from left to right, so the reads follow the file. Arguments in
    // parentheses would have no such order.
    return { in->le32(), int32_t(in->le32()), int32_t(in->le32()), in->le16(), in->le16(), in->le32(), in->le32(),
        int32_t(in->le32()), int32_t(in->le32()), in->le32(), in->le32() };
}

int zovReadBmpInfoHeader(ZOV_STREAM *stream, ZOV_BMP_INFO_HEADER *header)
{
    uint8_t bytes[dibInfoHeaderSize];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    *header = parseInfoHeader(&in);
    // Nonzero means success here, unlike the status codes of the other readers.
    return in.ok();
}

// The reader is a copy standing behind the first 40 bytes, so reading masks from it does not move
// the caller's. This must run before readPalette, because masks outside the header lie between
// header and palette.
static void readMasks(ZOV_STREAM *stream, ByteReader restOfHeader, Dib *dib)
{
    const ZOV_BMP_INFO_HEADER &info = dib->info;
    if (info.compression != DibBitFields && info.compression != DibAlphaBitFields) {
        // Without bit fields, 16-bit pixels have 5 bits for each colour and 32-bit pixels have 8
        // bits for each channel.
        const uint32_t standard[2][4] = { { 0x7C00, 0x3E0, 0x1F, 0 }, { 0xFF0000, 0xFF00, 0xFF, 0xFF000000 } };
        std::copy_n(standard[info.bitCount == 32], 4, dib->masks);
    } else if (info.size > dibInfoHeaderSize) {
        // A header of 52 bytes ends after three masks, and the fourth then counts as 0, meaning no
        // alpha.
        std::generate_n(dib->masks, 4, [&] { return restOfHeader.le32(); });
    } else {
        // Behind a 40-byte header the masks are in the stream. With three of them, alpha keeps its
        // initial 0.
        std::generate_n(dib->masks, info.compression == DibBitFields ? 3 : 4, [&] { return zovReadLongLE(stream); });
    }
}

static void readPalette(ZOV_STREAM *stream, int64_t pixelOffset, Dib *dib)
{
    const int entrySize = dib->info.size == dibCoreHeaderSize ? 3 : 4;
    // A pixel offset of 118 behind a 54-byte start leaves room for (118 - 54) / 4 = 16 colours,
    // even if the header promises 256. Room of 0 or less means the offset is unusable, and the
    // promised count stands.
    const int64_t room = (pixelOffset - zovTell(stream)) / entrySize;
    int count = dib->info.bitCount == 2 && !dib->info.colorsUsed ? 4 : zovDibColorCount(&dib->info);
    if (room > 0 && room < count)
        count = int(room);
    for (int i = 0; i < count; ++i) {
        uint8_t entry[4] = {};
        zovRead(entry, entrySize, 1, stream);
        // The file stores blue first, the palette red first.
        std::reverse_copy(entry, entry + 3, dib->palette[i]);
    }
    // Pixels beyond a short palette get its first colour.
    for (int i = std::max(count, 1); i < 256; ++i)
        std::copy_n(dib->palette[0], 3, dib->palette[i]);
}

int zovReadDibHeader(ZOV_STREAM *stream, Dib *dib, int64_t pixelOffset)
{
    const int64_t start = zovTell(stream);
    const uint32_t size = zovReadLongLE(stream);
    uint8_t bytes[version5HeaderSize];
    // The upper bound also protects the buffer. Going back to the start makes positions in `bytes`
    // equal to offsets within the header.
    if (size < dibCoreHeaderSize || size > version5HeaderSize || !zovSeek(stream, start)
        || zovReadExactly(stream, bytes, size))
        return ZOV_NOT_THIS_FORMAT;

    // OS/2 headers may end after any field; the rest counts as 0.
    ByteReader in(bytes, size);
    ZOV_BMP_INFO_HEADER &info = dib->info;
    if (size == dibCoreHeaderSize)
        info = { in.le32(), in.le16(), in.le16(), in.le16(), in.le16(), DibPlain, 0, 0, 0, 0, 0 };
    else
        info = parseInfoHeader(&in);
    // INT32_MIN has no positive counterpart, so it must be turned down before std::abs below.
    if (info.width <= 0 || info.height == 0 || info.height == INT32_MIN)
        return ZOV_NOT_THIS_FORMAT;
    // The sign has to be noted before the next line removes it.
    dib->topDown = info.height < 0;
    info.height = std::abs(info.height);

    readMasks(stream, in, dib);
    // The colour space field holds MBED as a little-endian number, hence the reversed letters. Its
    // profile offset counts from the start of the header, not of the file.
    if (size == version5HeaderSize && in.seek(56) && in.match("DEBM") && in.seek(112)) {
        dib->profileOffset = start + in.le32();
        dib->profileSize = in.le32();
    }
    readPalette(stream, pixelOffset, dib);
    return ZOV_OK;
}

namespace {

// Pixels that the codes skip stay 0.
class RleDecoder {
public:
    RleDecoder(ZOV_STREAM *stream, const Dib &dib)
        : file(stream->file)
        , width(dib.info.width)
        , nibbles(dib.info.compression == DibRle4)
    {
    }

    int readLine(uint8_t *line)
    {
        std::fill_n(line, width, 0);
        // After a skip of 2 lines the first call returns a blank line and the second goes on
        // decoding at the kept x. After the end of the picture the counter is so large that the
        // remaining lines stay blank.
        if (skippedLines > 0 && --skippedLines > 0)
            return ZOV_OK;
        for (;;) {
            const int count = getc_unlocked(file), code = getc_unlocked(file);
            // Codes may stop without an end marker if the last line is full. Resetting x makes a
            // further call fail instead of succeeding again.
            if (code == EOF)
                return std::exchange(x, 0) >= width ? ZOV_OK : ZOV_READ_ERROR;
            if (count > 0) {
                // In RLE4 the two halves of the code alternate: count 5 with 0x12 gives 1 2 1 2 1.
                for (int i = 0; i < count; ++i)
                    put(line, code, i);
            } else if (code > Skip) {
                if (!readLiteral(line, code))
                    return ZOV_READ_ERROR;
            } else if (endsLine(code)) {
                return ZOV_OK;
            }
        }
    }

private:
    enum Escape { EndOfLine, EndOfPicture, Skip };

    void put(uint8_t *line, int byte, int index)
    {
        // Pixels beyond the width are dropped, which keeps faulty counts from writing outside the
        // line.
        if (x < width)
            line[x++] = uint8_t(!nibbles ? byte : index % 2 ? byte & 15 : byte >> 4);
    }

    bool readLiteral(uint8_t *line, int count)
    {
        int byte = 0, bytesRead = 0;
        for (int i = 0; i < count; ++i) {
            if (!nibbles || i % 2 == 0) {
                byte = getc_unlocked(file) & 255;
                ++bytesRead;
            }
            put(line, byte, i);
        }
        // Literals are padded to an even number of bytes: 5 pixels of RLE4 take 3 bytes and one of
        // padding.
        if (bytesRead % 2)
            getc_unlocked(file);
        return !std::feof(file);
    }

    // Tells whether the current line is finished. A skip that stays on its line returns false, and
    // one that goes down keeps x for the line where decoding resumes.
    bool endsLine(int escape)
    {
        if (escape == Skip) {
            x = std::min(width, x + (getc_unlocked(file) & 255));
            skippedLines = getc_unlocked(file) & 255;
            return skippedLines > 0;
        }
        x = 0;
        skippedLines = escape == EndOfPicture ? INT32_MAX : 0;
        return true;
    }

    FILE *const file;
    const int width;
    const bool nibbles;
    int x = 0, skippedLines = 0;
};

} // namespace

static int readMaskedLines(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const Dib &dib)
{
    const ZovChannelMask masks[] = { dib.masks[0], dib.masks[1], dib.masks[2], dib.masks[3] };
    // Must agree with the bitCount of 24 or 32 that zovReadDibPixels puts in the header.
    const int channels = masks[3] ? 4 : 3;
    std::vector<uint8_t> stored(dib.bytesPerLine());
    return zovFillLines(ctx, [&](int, uint8_t *line) {
        const int status = zovReadExactly(stream, stored.data(), stored.size());
        ByteReader in(stored.data(), stored.size());
        for (int x = 0; x < dib.info.width; ++x) {
            const uint32_t pixel = dib.info.bitCount == 16 ? in.le16() : in.le32();
            for (int channel = 0; channel < channels; ++channel)
                *line++ = masks[channel].levelOf(pixel);
        }
        return status;
    });
}

static int readPlainLines(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const Dib &dib)
{
    // Some programs leave out the padding of the last line.
    const size_t needed = (size_t(dib.info.width) * dib.info.bitCount + 7) / 8;
    return zovFillLines(ctx, [&](int, uint8_t *line) {
        // The padded length fits because zovReadDibPixels stored it in bytesPerPlane. For 3 pixels
        // of 24 bits, 9 of the 12 bytes are enough.
        return zovRead(line, 1, dib.bytesPerLine(), stream) >= needed ? ZOV_OK : ZOV_READ_ERROR;
    });
}

int zovReadDibPixels(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const Dib &dib, const char *description)
{
    const ZOV_BMP_INFO_HEADER &info = dib.info;
    const int bits = info.bitCount;
    if (info.width > ZOV_MAX_SIDE)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(info.width, info.height, bits, description);
    // An inch is 0.0254 metres, so 2835 pixels per metre become 72 dpi.
    header.xDpi = int(std::lround(info.xPixelsPerMeter * 0.0254));
    header.yDpi = int(std::lround(info.yPixelsPerMeter * 0.0254));
    // OS/2 gives the numbers 3 and 4 to codes of its own.
    const bool fromOs2 = info.size == os2HeaderSize;
    if (info.compression == DibJpeg && !fromOs2)
        return zovReadJpeg(stream, ctx, description, 0);
    if (info.compression == DibPng)
        return zovReadPng(stream, ctx, description);
    if (info.compression == zovFourCC("DXT1") || info.compression == zovFourCC("DXT3"))
        return zovReadBgraLines(stream, ctx, &header, info.compression);

    const bool coded = (info.compression == DibRle8 && bits == 8) || (info.compression == DibRle4 && bits == 4);
    const bool hasMasks = (info.compression == DibBitFields || info.compression == DibAlphaBitFields) && !fromOs2;
    // Plain 16-bit pixels also take this way, with the standard masks from readMasks.
    const bool masked = (bits == 16 && (hasMasks || info.compression == DibPlain)) || (bits == 32 && hasMasks);
    const bool knownDepth = bits == 1 || bits == 2 || bits == 4 || bits == 8 || bits == 24 || bits == 32;
    if (!coded && !masked && (info.compression != DibPlain || !knownDepth))
        return zovLoadRefuse(ctx, "Unknown depth or compression");

    header.origin = dib.topDown ? 0 : ZOV_ORIGIN_BOTTOM;
    if (coded) {
        header.flags = ZOV_LINE_BYTE_PER_PIXEL;
        header.compression = ZOV_COMPRESSION_RLE;
        // The length of coded data does not follow from the sides, so their size is checked
        // against the stream before decoding.
        if (!zovIsPlausible(zovImageHeader(info.width, info.height, 8), stream->size))
            return ZOV_CORRUPT;
    } else if (masked) {
        header.flags = ZOV_LINE_ALPHA_MAY_BE_UNUSED;
        header.bitCount = dib.masks[3] ? 32 : 24;
    } else {
        header.flags = bits == 32 ? ZOV_LINE_BGRA | ZOV_LINE_ALPHA_MAY_BE_UNUSED : bits == 24 ? ZOV_LINE_REVERSED : 0;
        header.bytesPerPlane = int32_t(dib.bytesPerLine());
    }
    if (int status = zovLoadBegin(ctx, &header))
        return status;

    // One decoder serves all lines, since its position and skip count carry over.
    RleDecoder decoder(stream, dib);
    const int status = coded ? zovFillLines(ctx, [&decoder](int, uint8_t *line) { return decoder.readLine(line); })
        : masked             ? readMaskedLines(stream, ctx, dib)
                             : readPlainLines(stream, ctx, dib);
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, bits <= 8 ? dib.palette : nullptr);
    return status;
}
