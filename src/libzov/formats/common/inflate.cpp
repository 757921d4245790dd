/*
 * Inflates a packed block with zlib into a vector that grows with the output but never past the
 * limit. Where the limit is reached before zlib reports the end, one spare byte gives it room to
 * go on.
 */
#include "libzov/formats/common/inflate.h"

#include <algorithm>
#include <zlib.h>

int zovInflate(const void *data, size_t size, uint64_t limit, std::vector<uint8_t> *out, ZovDeflate kind)
{
    // With 32 added zlib tells a zlib from a gzip header by itself; a negative window size means
    // data without either.
    constexpr int zlibOrGzip = MAX_WBITS + 32;
    constexpr size_t firstPiece = 65536;
    z_stream packed = {};
    out->clear();
    if (inflateInit2(&packed, kind == ZovDeflate::Bare ? -MAX_WBITS : zlibOrGzip) != Z_OK)
        return ZOV_NO_MEMORY;
    packed.next_in = static_cast<Bytef *>(const_cast<void *>(data));
    packed.avail_in = uInt(std::min<size_t>(size, UINT32_MAX));
    int result = Z_OK;
    size_t done = 0;
    try {
        while (result == Z_OK && done < limit) {
            // The room doubles: 65536 bytes, then 131072. Resizing may move the data, so next_out
            // is set anew each round.
            out->resize(size_t(std::min<uint64_t>(limit, std::max(firstPiece, 2 * done))));
            packed.next_out = out->data() + done;
            packed.avail_out = uInt(std::min<size_t>(out->size() - done, UINT32_MAX));
            result = inflate(&packed, Z_NO_FLUSH);
            done = size_t(packed.next_out - out->data());
        }
    } catch (...) {
        // Growing the vector may throw, and zlib's state must be released before that leaves the
        // function.
        inflateEnd(&packed);
        throw;
    }
    out->resize(done);
    // A stream that fills the limit to the last byte may have its end mark still before it.
    uint8_t more = 0;
    packed.next_out = &more;
    packed.avail_out = 1;
    if (result == Z_OK)
        result = inflate(&packed, Z_NO_FLUSH);
    const bool tooLong = result != Z_STREAM_END && packed.avail_out == 0;
    inflateEnd(&packed);
    return result == Z_STREAM_END && packed.avail_out ? ZOV_OK : tooLong ? ZOV_CORRUPT : ZOV_READ_ERROR;
}
