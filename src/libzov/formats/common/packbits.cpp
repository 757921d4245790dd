/*
 * Packs and unpacks PackBits, where a code below 128 announces code + 1 literal bytes and a higher
 * one a single byte to be repeated 257 - code times. Decoding from a stream walks the codes
 * itself; decoding from memory leaves the walk to zovUnpackRuns and only supplies each code's
 * meaning. Encoding to a stream packs the whole row in memory first, so its coded length is known
 * before it is written.
 */
#include "libzov/formats/common/packbits.h"

#include "libzov/core/guarded.h"
#include "libzov/core/zovcodec.h"
#include "libzov/formats/common/runlength.h"

int zovPackBitsDecode(ZOV_STREAM *stream, uint8_t *target, int length)
{
    for (int done = 0; done < length;) {
        const int code = getc_unlocked(stream->file);
        if (code == EOF)
            return ZOV_READ_ERROR;
        // Code 2 means three literal bytes, 254 one byte three times. 128 repeats here, 129 times.
        const size_t count = code < 128 ? code + 1 : 257 - code;
        if (code < 128) {
            if (zovRead(target + done, 1, count, stream) != count)
                return ZOV_READ_ERROR;
        } else {
            const int value = getc_unlocked(stream->file);
            if (value == EOF)
                return ZOV_READ_ERROR;
            std::memset(target + done, value, count);
        }
        done += int(count);
    }
    return ZOV_OK;
}

std::vector<uint8_t> zovPackBits(const uint8_t *row, int length)
{
    constexpr int longest = 127;
    // A pair is not worth ending a stretch of literal bytes.
    const auto runStartsAt
        = [=](int at) { return at + 2 < length && row[at] == row[at + 1] && row[at] == row[at + 2]; };
    std::vector<uint8_t> packed;
    // Enough for a row without repeats, which needs one code for every 127 bytes.
    packed.reserve(size_t(length) + length / longest + 1);
    for (int at = 0, count; at < length; at += count) {
        const int limit = std::min(longest, length - at);
        for (count = 1; count < limit && row[at + count] == row[at]; ++count) {}
        if (count > 1) {
            packed.push_back(uint8_t(257 - count));
            packed.push_back(row[at]);
            continue;
        }
        // A B B C C C becomes 2 A B B 254 C: the pair stays among the literals, the three C end
        // them.
        while (count < limit && !runStartsAt(at + count))
            ++count;
        packed.push_back(uint8_t(count - 1));
        packed.insert(packed.end(), row + at, row + at + count);
    }
    return packed;
}

int zovPackBitsEncode(ZOV_STREAM *stream, const uint8_t *row, int length, int *coded)
{
    return zovGuarded([&] {
        const std::vector<uint8_t> packed = zovPackBits(row, length);
        if (coded)
            *coded = int(packed.size());
        return zovWrite(packed.data(), packed.size(), stream) ? ZOV_OK : ZOV_WRITE_ERROR;
    });
}

size_t zovUnpackBits(ByteReader *codes, uint8_t *row, size_t size, ZovCode128 code128, size_t unit)
{
    const auto meaningOf = [code128](int code) -> ZovRunCode {
        // A count of 0 makes the code do nothing.
        if (code == 128 && code128 == ZovCode128::Skipped)
            return { 0, false };
        return { code < 128 ? code + 1 : 257 - code, code >= 128 };
    };
    return zovUnpackRuns(codes, row, size, meaningOf, unit);
}
