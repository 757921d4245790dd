/*
 * Writes Windows and OS/2 bitmaps and supplies the header, palette and line layout that other
 * writers of such bitmaps can use. A save first describes the wanted lines in a ZOV_SAVE_HEADER
 * and then, inside zovSaveWith, writes file header, info header, palette or masks, and pixels in
 * that order. The offset of the pixels is computed up front, so it must agree with what is written
 * before them. The file size is known only at the end, when writeFileSize goes back to fill it in.
 */
#include "libzov/formats/windows/dib.h"

#include <algorithm>
#include <vector>

constexpr uint32_t fileHeaderSize = 14;

int zovDibBitCountFor(const ZOV_SAVE_CONTEXT *ctx)
{
    // An 8-bit picture with up to 16 colours shrinks to 4 bits. Other depths are kept.
    return ctx->bitsPerPixel == 8 && ctx->colorsUsed <= 16 ? 4 : ctx->bitsPerPixel;
}

ZOV_SAVE_HEADER zovDibSaveHeader(const ZOV_SAVE_CONTEXT *ctx, int bitCount)
{
    ZOV_SAVE_HEADER header = bitCount <= 8
        ? zovIndexedSaveHeader(bitCount)
        : zovSaveHeader(bitCount, bitCount == 32 ? ZOV_LINE_BGRA : ZOV_LINE_REVERSED);
    header.origin = ZOV_ORIGIN_BOTTOM;
    // Lines are padded to 4 bytes: 5 pixels of 4 bits give (20 + 31) / 32 * 4 = 4.
    header.bytesPerPlane = int32_t(zovDibBytesPerLine(ctx->width, bitCount));
    return header;
}

void zovWriteDibInfoHeader(ZOV_STREAM *stream, const ZOV_BMP_INFO_HEADER &info)
{
    // Planes and bit count are two 16-bit fields written as one number: 1 and 24 give 0x00180001.
    // The ten values make 40 bytes, whatever info.size says, so a larger header needs the rest
    // from the caller.
    for (const uint32_t value : { info.size, uint32_t(info.width), uint32_t(info.height),
             uint32_t(info.planes | info.bitCount << 16), info.compression, info.sizeImage,
             uint32_t(info.xPixelsPerMeter), uint32_t(info.yPixelsPerMeter), info.colorsUsed, info.colorsImportant })
        zovWriteLongLE(value, stream);
}

void zovWriteDibPalette(ZOV_STREAM *stream, const ZOV_SAVE_HEADER &header, int entrySize)
{
    // Writes the full 1 << bitCount entries, as the pixel offset in zovWriteBmp assumes. An entry
    // size of 3 leaves out the trailing 0.
    for (int i = 0; header.bitCount <= 8 && i < 1 << header.bitCount; ++i) {
        const uint8_t *color = header.palette + 3 * i;
        const uint8_t entry[] = { color[2], color[1], color[0], 0 };
        zovWrite(entry, entrySize, stream);
    }
}

static ZOV_BMP_INFO_HEADER infoHeaderOf(
    const ZOV_SAVE_CONTEXT *ctx, uint32_t size, int bitCount, DibCompression compression)
{
    // Twelve inches are about 0.30479 metres: 96 dpi give 1152 / 0.30479, cut to 3779, which
    // zovReadDibPixels rounds back to 96.
    const auto perMetre = [](int dpi) { return int32_t(dpi * 12 / 0.30479); };
    return { size, ctx->width, ctx->height, 1, uint16_t(bitCount), compression, 0, perMetre(ctx->xDpi),
        perMetre(ctx->yDpi), 0, 0 };
}

static void writeFileHeader(ZOV_STREAM *stream, uint32_t bytesBeforePixels)
{
    zovWriteString(stream, "BM");
    // Holds the place of the file size, which writeFileSize fills in, and of 4 bytes that stay 0.
    zovWriteZeros(8, stream);
    zovWriteLongLE(fileHeaderSize + bytesBeforePixels, stream);
}

static int writeFileSize(ZOV_STREAM *stream)
{
    // The stream must still stand at the end of the file, so this comes after all other writing.
    const int64_t size = zovTell(stream);
    if (size > UINT32_MAX || !zovSeek(stream, 2))
        return ZOV_WRITE_ERROR;
    zovWriteLongLE(uint32_t(size), stream);
    return ZOV_OK;
}

static void writeLiteral(ZOV_STREAM *stream, const uint8_t *pixels, int count, bool nibbles)
{
    std::vector<uint8_t> bytes;
    for (int i = 0; i < count; i += nibbles ? 2 : 1)
        bytes.push_back(nibbles ? uint8_t(pixels[i] << 4 | (i + 1 < count ? pixels[i + 1] : 0)) : pixels[i]);
    // The counts 0 to 2 are escapes, so short stretches go as runs.
    if (count < 3) {
        // In RLE4 two pixels 3 and 7 go as one run of 2 with the byte 0x37. In RLE8 each pixel is
        // a run of 1.
        for (const uint8_t byte : bytes) {
            zovWriteByte(nibbles ? count : 1, stream);
            zovWriteByte(byte, stream);
        }
        return;
    }
    zovWriteByte(0, stream);
    zovWriteByte(count, stream);
    // Pads with a zero to an even length, as RleDecoder expects.
    bytes.resize((bytes.size() + 1) / 2 * 2);
    zovWrite(bytes.data(), bytes.size(), stream);
}

// RLE8, or RLE4 with `nibbles`; the line has a byte for each pixel.
static void writeCodedLine(ZOV_STREAM *stream, const uint8_t *pixels, int width, bool nibbles)
{
    const auto runStartsAt = [=](int x) { return x + 1 < width && pixels[x] == pixels[x + 1]; };
    for (int x = 0, count; x < width; x += count) {
        if (runStartsAt(x)) {
            // Each step compares the last pixel of the run with its neighbour: 5 5 5 7 gives 3.
            // The limit is what a count byte holds.
            for (count = 2; count < 255 && runStartsAt(x + count - 1); ++count) {}
            zovWriteByte(count, stream);
            // Multiplying by 0x11 puts the pixel in both halves, so 3 becomes 0x33.
            zovWriteByte(nibbles ? pixels[x] * 0x11 : pixels[x], stream);
        } else {
            // A literal stops where a run begins: 1 2 3 3 gives a literal of 2, then a run of 2.
            for (count = 1; count < 254 && x + count < width && !runStartsAt(x + count); ++count) {}
            writeLiteral(stream, pixels + x, count, nibbles);
        }
    }
    zovWriteZeros(2, stream);
}

static int writeCodedLines(ZOV_STREAM *stream, ZOV_SAVE_CONTEXT *ctx, const ZOV_SAVE_HEADER &header)
{
    const int status = zovForEachLine(ctx, header, [&](const uint8_t *line) {
        writeCodedLine(stream, line, ctx->width, header.bitCount == 4);
        return ZOV_OK;
    });
    // Big-endian order yields the bytes 0 and 1, the escape for the end.
    zovWriteWordBE(1, stream); // end of the picture
    return status;
}

int zovWriteBmp(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    const bool forOs2 = ctx->params.os2Header;
    if (forOs2 && !zovSidesFitIn16Bits(ctx))
        return ZOV_BAD_ARGUMENT;
    const int bits = zovDibBitCountFor(ctx);
    // The short OS/2 header has no compression field, so only Windows files can be coded.
    const bool coded = ctx->params.compression && !forOs2 && (bits == 4 || bits == 8);
    ZOV_SAVE_HEADER header = zovDibSaveHeader(ctx, bits);
    if (coded) {
        // writeCodedLine takes one byte for each pixel, even for RLE4. The bitCount stays 4 and
        // tells the two codes apart.
        header.flags = ZOV_LINE_BYTE_PER_PIXEL;
        header.bytesPerPlane = ctx->width;
    }

    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        const uint32_t infoSize = forOs2 ? dibCoreHeaderSize : dibInfoHeaderSize, entrySize = forOs2 ? 3 : 4;
        // Shifting multiplies by the number of colours: at 8 bits, 40 + (4 << 8) = 1064 bytes come
        // before the pixels, besides the file header.
        writeFileHeader(stream, infoSize + (bits <= 8 ? entrySize << bits : 0));
        if (forOs2) {
            // The header size is a 32-bit field, written as the words 12 and 0.
            for (const int value : { int(infoSize), 0, ctx->width, ctx->height, 1, bits })
                zovWriteWordLE(uint16_t(value), stream);
        } else {
            zovWriteDibInfoHeader(stream,
                infoHeaderOf(ctx, infoSize, bits,
                    !coded          ? DibPlain
                        : bits == 8 ? DibRle8
                                    : DibRle4));
        }
        zovWriteDibPalette(stream, header, int(entrySize));
        const int status = coded ? writeCodedLines(stream, ctx, header) : zovWriteRawLines(stream, ctx, header);
        return status ? status : writeFileSize(stream);
    });
}

int zovWriteBmp565(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    // Asks for 24-bit lines with blue first, which are packed to 16 bits below.
    ZOV_SAVE_HEADER header = zovDibSaveHeader(ctx, 24);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        // The usual 40 bytes and four masks of 4 bytes, which count as part of the header.
        constexpr uint32_t infoSize = 56;
        writeFileHeader(stream, infoSize);
        zovWriteDibInfoHeader(stream, infoHeaderOf(ctx, infoSize, 16, DibBitFields));
        for (const uint32_t mask : { 0xF800, 0x07E0, 0x001F, 0 })
            zovWriteLongLE(mask, stream);
        const int status = zovForEachLine(ctx, header, [&](const uint8_t *pixel) {
            // Red 8, green 128 and blue 255 become 1 << 11 | 32 << 5 | 31 = 0x0C1F.
            for (int x = 0; x < ctx->width; ++x, pixel += 3)
                zovWriteWordLE(uint16_t(pixel[2] >> 3 << 11 | pixel[1] >> 2 << 5 | pixel[0] >> 3), stream);
            zovWriteZeros(ctx->width % 2 * 2, stream);
            return ZOV_OK;
        });
        return status ? status : writeFileSize(stream);
    });
}
