/*
 * Writes icon files with one or more images through a begin, an add and an end function that share
 * an IconWriter as their handle. The beginning fills the place of the header and directory with
 * zeros, each added image goes to the end of the file and then gets its directory entry, and the
 * end writes the header once the number of images is known. Between the calls the stream must
 * stand at the end of the data.
 */
#include "libzov/formats/windows/dib.h"

#include <vector>

constexpr int directoryOffset = 6, entrySize = 16;
constexpr int longestSide = 256; // as a byte that is 0

namespace {

struct IconWriter {
    ZovStreamPtr stream;
    int imagesWritten = 0;
};

} // namespace

static int zovIcoMultiPageBegin(void **handle, ZOV_SOURCE *source, int pages, const ZOV_SAVE_PARAMS *)
{
    // The header holds the count in 16 bits.
    if (pages > 0xFFFF)
        return ZOV_BAD_ARGUMENT;
    ZovStreamPtr stream(zovOpenStream(source, ZOV_STREAM_WRITE));
    if (!stream)
        return ZOV_CANNOT_CREATE;
    // Three pages reserve 6 + 3 * 16 = 54 bytes, so the first image begins at 54.
    zovWriteZeros(directoryOffset + pages * entrySize, stream.get());
    *handle = new IconWriter{ std::move(stream) };
    return ZOV_OK;
}

// The mask of the transparent pixels, which become 0 in the line: the screen is combined with both.
static void takeOutTransparent(uint8_t *line, int bitCount, const ZOV_SAVE_CONTEXT *ctx, uint8_t *mask)
{
    const int allBits = (1 << bitCount) - 1;
    for (int x = 0; x < ctx->width; ++x) {
        uint8_t &byte = line[x * bitCount / 8];
        // The leftmost pixel has the highest bits. With 4 bits and x = 3, the byte is 1 and the
        // shift 8 - 4 - 12 % 8 = 0, its lower half.
        const int shift = 8 - bitCount - x * bitCount % 8;
        if ((byte >> shift & allBits) == ctx->transparentIndex) {
            byte &= uint8_t(~(allBits << shift));
            zovSetPixelBit(mask, x, 1);
        }
    }
}

static int writeImage(ZOV_STREAM *stream, ZOV_SAVE_CONTEXT *ctx, int bitCount)
{
    ZOV_SAVE_HEADER header = zovDibSaveHeader(ctx, bitCount);
    if (int status = zovSaveBegin(ctx, &header))
        return status;
    const size_t maskLine = zovDibBytesPerLine(ctx->width, 1);
    const uint32_t dataSize = uint32_t(ctx->height * (header.bytesPerPlane + maskLine));
    // The height is doubled because it counts the rows of the mask as well.
    zovWriteDibInfoHeader(stream,
        { dibInfoHeaderSize, ctx->width, 2 * ctx->height, 1, uint16_t(bitCount), DibPlain, dataSize, 0, 0, 0, 0 });
    zovWriteDibPalette(stream, header, 4);

    std::vector<uint8_t> mask;
    // The mask must follow all colours, so its lines are collected while those of the picture are
    // written. They begin as zeros, which means opaque.
    const int status = zovForEachLine(ctx, header, [&](uint8_t *line) {
        mask.resize(mask.size() + maskLine);
        if (bitCount <= 8 && ctx->transparentIndex >= 0)
            takeOutTransparent(line, bitCount, ctx, &mask[mask.size() - maskLine]);
        return zovWrite(line, header.bytesPerPlane, stream) ? ZOV_OK : ZOV_WRITE_ERROR;
    });
    zovWrite(mask.data(), mask.size(), stream);
    zovSaveEnd(ctx);
    return status;
}

static int zovIcoMultiPageAdd(void *handle, ZOV_SAVE_CONTEXT *ctx)
{
    // Others go by the directory, and would cut a larger picture or refuse it.
    if (ctx->width > longestSide || ctx->height > longestSide)
        return ZOV_TYPE_NOT_WRITABLE;
    auto *writer = static_cast<IconWriter *>(handle);
    ZOV_STREAM *stream = writer->stream.get();
    // A picture with at most two colours shrinks from 8 bits to 1.
    const int bitCount = ctx->bitsPerPixel == 8 && ctx->colorsUsed <= 2 ? 1 : zovDibBitCountFor(ctx);
    const int64_t start = zovTell(stream);
    if (int status = writeImage(stream, ctx, bitCount))
        return status;
    const int64_t end = zovTell(stream);
    // The directory has 32 bits for an offset. The count goes up only for an image that was
    // written.
    if (end > UINT32_MAX || !zovSeek(stream, directoryOffset + entrySize * writer->imagesWritten++))
        return ZOV_WRITE_ERROR;

    // The third byte is the number of colours: 16 for 4 bits, and 0 from 8 bits on.
    for (const int value : { ctx->width, ctx->height, bitCount < 8 ? 1 << bitCount : 0, 0 })
        zovWriteByte(value < longestSide ? value : 0, stream);
    // The first value is two words in one, a plane count of 1 and the depth.
    for (const int64_t value : { int64_t(1 | bitCount << 16), end - start, start })
        zovWriteLongLE(uint32_t(value), stream);
    return zovSeek(stream, end) ? ZOV_OK : ZOV_WRITE_ERROR;
}

static int zovIcoMultiPageEnd(void *handle)
{
    // Takes the writer back from the handle, and frees it on return.
    const std::unique_ptr<IconWriter> writer(static_cast<IconWriter *>(handle));
    // Only now, since fewer images may have come than were announced.
    zovSeek(writer->stream.get(), 0);
    for (const int value : { 0, 1, writer->imagesWritten })
        zovWriteWordLE(uint16_t(value), writer->stream.get());
    return zovCloseStream(writer->stream.release());
}

const ZOV_MULTIPAGE_WRITER zovIcoMultiPageWriter = { zovIcoMultiPageBegin, zovIcoMultiPageAdd, zovIcoMultiPageEnd };
