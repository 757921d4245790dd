// The steps that nearly every small reader and writer takes.
#pragma once

#include "libzov/core/zovcodec.h"

#include <functional>
#include <string_view>

// One plane of `bitCount` bits; everything else as zovInitImageHeader leaves it.
ZOV_IMAGE_HEADER zovImageHeader(int width, int height, int bitCount, const char *description = nullptr);

// For lines that were reduced to 8 bits a sample: the file information tells the file's own depth.
void zovReportFileDepth(ZOV_IMAGE_HEADER *header, int bitsPerSample, int samples);

// After zovLoadBegin: has every line written into the line buffer and puts it. A status ends it.
int zovFillLines(ZOV_LOAD_CONTEXT *ctx, const std::function<int(int line, uint8_t *buffer)> &fill, int plane = 0);

// The same from several threads at once, for readers that have all their data in memory. The work is
// counted as in parallel.h.
int zovFillLinesInParallel(
    ZOV_LOAD_CONTEXT *ctx, int64_t workPerLine, const std::function<void(int line, uint8_t *buffer)> &fill);

// The whole protocol for an RGB or RGBA picture that was put together elsewhere.
int zovLoadFinishedPicture(ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header, const ZOV_BITMAP &picture);

// Long runs fill any picture from a few bytes. False for one that no honest file of this size holds.
bool zovIsPlausible(const ZOV_IMAGE_HEADER &header, int64_t fileSize);

// The whole protocol for lines that lie in the file, from the stream's position on, as the header
// declares them.
int zovLoadRawLines(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER header, unsigned paletteFlags = 0,
    int paletteBits = 8, const void *palette = nullptr);
int zovLoadRawLinesAt(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const ZOV_IMAGE_HEADER &header, int64_t offset,
    unsigned paletteFlags = 0, const void *palette = nullptr);
// The same for lines that lie in memory as the header declares them. What is missing at
// the end makes it a damaged picture.
int zovLoadLines(ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header, const uint8_t *lines, size_t size,
    unsigned paletteFlags = 0, int paletteBits = 8, const void *palette = nullptr);

inline int zovReadExactly(ZOV_STREAM *stream, void *buffer, size_t size)
{
    return zovRead(buffer, 1, size, stream) == size ? ZOV_OK : ZOV_READ_ERROR;
}

// One channel of pixels whose layout the file gives as bit masks.
class ZovChannelMask {
public:
    ZovChannelMask(uint32_t mask = 0)
        : mask(mask)
        , shift(mask ? __builtin_ctz(mask) : 0)
        , bits(mask ? 32 - __builtin_clz(mask) - shift : 8)
    {
    }

    explicit operator bool() const { return mask; }

    uint8_t levelOf(uint32_t pixel) const
    {
        // Short values are repeated until they fill the byte, so that all ones stays all ones.
        uint64_t level = (pixel & mask) >> shift;
        int filled = bits;
        for (; filled < 8; filled *= 2)
            level |= level << filled;
        return uint8_t(level >> (filled - 8));
    }

    // By division, which may give one less.
    uint8_t scaledLevelOf(uint32_t pixel) const { return mask ? uint8_t(uint64_t(pixel & mask) * 255 / mask) : 0; }

private:
    uint32_t mask;
    int shift, bits;
};

// One plane of `bitCount` bits. The second form gets indices, and the palette as R, G, B triplets.
ZOV_SAVE_HEADER zovSaveHeader(int bitCount, uint32_t flags = 0);
ZOV_SAVE_HEADER zovIndexedSaveHeader(int bitCount, uint32_t flags = 0);

// After zovSaveBegin: hands over every line. A status ends it.
int zovForEachLine(
    ZOV_SAVE_CONTEXT *ctx, const ZOV_SAVE_HEADER &header, const std::function<int(uint8_t *line)> &write);

// The same for lines that go into the file as they are.
int zovWriteRawLines(ZOV_STREAM *stream, ZOV_SAVE_CONTEXT *ctx, const ZOV_SAVE_HEADER &header);

// The frame of a save function: opens the file, begins the protocol, has `write` do the rest.
int zovSaveWith(
    ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx, ZOV_SAVE_HEADER *header, const std::function<int(ZOV_STREAM *)> &write);

// For headers that name their file. Its folders tell whoever gets the file about the user's disk.
std::string_view zovFileNameOf(const ZOV_SOURCE &source);

// The save function of a format that has a multi-page writer.
int zovSaveAsOnlyPage(const ZOV_MULTIPAGE_WRITER &writer, ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx);

// A writer refuses what the reader of its format takes for a hostile file's.
inline bool zovSidesAreUpTo(int longest, const ZOV_SAVE_CONTEXT *ctx)
{
    return ctx->width <= longest && ctx->height <= longest;
}

inline bool zovSidesFitIn16Bits(const ZOV_SAVE_CONTEXT *ctx)
{
    return zovSidesAreUpTo(0xFFFF, ctx);
}

inline void zovWriteByte(int value, ZOV_STREAM *stream)
{
    putc_unlocked(value, stream->file);
}

// The next bytes of the file, as many as there are. A missing rest makes the reader fail.
template <size_t Size>
ByteReader zovReadHead(ZOV_STREAM *stream, uint8_t (&bytes)[Size])
{
    return ByteReader(bytes, zovRead(bytes, 1, Size, stream));
}

void zovWriteZeros(int64_t count, ZOV_STREAM *stream);
