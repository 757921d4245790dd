// The run-length codes that several formats share. Runs may go on from one line into the next.
#pragma once

#include "libzov/core/zovbitmap.h"
#include "libzov/formats/common/lines.h"

#include <algorithm>

// `ReadRun` takes the next run from the file: it sets the byte and answers how often it stands,
// or a negative number at the end of the file.
template <int (*ReadRun)(FILE *file, uint8_t *value)>
class ZovByteRunReader {
public:
    explicit ZovByteRunReader(ZOV_STREAM *stream)
        : file(stream->file)
    {
    }

    int read(uint8_t *target, int size)
    {
        while (size > 0) {
            if (left == 0 && (left = ReadRun(file, &value)) < 0)
                return ZOV_READ_ERROR;
            const int count = std::min(left, size);
            target = std::fill_n(target, count, value);
            left -= count;
            size -= count;
        }
        return ZOV_OK;
    }

private:
    FILE *const file;
    int left = 0;
    uint8_t value = 0;
};

// Packets of up to 128 pixels: the highest bit of their code tells a repeated pixel from new ones.
class ZovPacketReader {
public:
    ZovPacketReader(ZOV_STREAM *stream, int pixelSize)
        : stream(stream)
        , pixelSize(pixelSize)
    {
    }

    int read(uint8_t *target, int pixels)
    {
        while (pixels > 0) {
            if (left == 0) {
                const int code = getc_unlocked(stream->file);
                isRun = code & 0x80;
                left = (code & 0x7F) + 1;
                if (code == EOF || (isRun && zovReadExactly(stream, value, pixelSize)))
                    return ZOV_READ_ERROR;
            }
            const int count = std::min(left, pixels);
            for (int i = 0; isRun && i < count; ++i)
                std::copy_n(value, pixelSize, target + i * pixelSize);
            if (!isRun && zovReadExactly(stream, target, count * pixelSize))
                return ZOV_READ_ERROR;
            target += count * pixelSize;
            left -= count;
            pixels -= count;
        }
        return ZOV_OK;
    }

private:
    ZOV_STREAM *const stream;
    const int pixelSize;
    int left = 0;
    bool isRun = false;
    uint8_t value[4];
};

// The whole load of a file that should end with its picture, behind which `read` leaves the stream. Unless it closes
// the account by itself, only the pixels tell where that is, so they are also read for information that has to account
// for the rest.
inline int zovReadWithRest(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_LOAD_FUNCTION read)
{
    const int status = read(stream, ctx);
    if (ctx->account.isClosed())
        return status;
    int ending = status;
    if (status == ZOV_INFO_ONLY && ctx->account.isWanted()) {
        ZovScopedBitmap picture;
        zovSeek(stream, 0);
        ending = zovLoadWithReader(stream, read, &picture, nullptr);
    }
    ctx->account.close(stream, ending ? stream->size : zovTell(stream));
    return status;
}

// What a byte of code announces: one pixel that stands `count` times, or as many new ones.
struct ZovRunCode {
    int count;
    bool repeats;
};

inline ZovRunCode zovPacketCode(int code)
{
    return { (code & 0x7F) + 1, (code & 0x80) != 0 };
}

// Unpacks runs in memory. Answers how many bytes they gave, which is less than `size` when they end too early; what
// exceeds the target is dropped. `unit` is the size of what a code counts.
template <typename Meaning>
size_t zovUnpackRuns(ByteReader *codes, uint8_t *target, size_t size, Meaning meaningOf, size_t unit = 1)
{
    size_t done = 0;
    while (done < size) {
        const int code = codes->u8();
        if (!codes->ok())
            break;
        const ZovRunCode run = meaningOf(code);
        const size_t length = size_t(run.count) * unit, stored = run.repeats ? unit : std::min(length, codes->left());
        const uint8_t *pixels = codes->take(stored);
        if (!pixels)
            break;
        const size_t count = std::min(run.repeats ? length : stored, size - done);
        if (stored == 1)
            std::memset(target + done, *pixels, count);
        for (size_t i = 0; stored > 1 && i < count; i += stored)
            std::memcpy(target + done + i, pixels, std::min(stored, count - i));
        done += count;
    }
    return done;
}
