/*
 * Packs and unpacks GIF's LZW codes and the length-prefixed sub-blocks around them. The decoder
 * works on joined sub-blocks, and the encoder returns plain bytes for zovWriteGifSubBlocks to cut
 * up. Both sides count table entries and widen their codes in step, so a change to one needs its
 * counterpart in the other.
 */
#include "libzov/formats/gif/giflzw.h"

#include "libzov/formats/common/lines.h"

#include <algorithm>

constexpr int maxCodeWidth = 12, codeCount = 1 << maxCodeWidth;

bool zovReadGifSubBlocks(ZOV_STREAM *stream, std::vector<uint8_t> *bytes)
{
    uint8_t block[255];
    for (int size; (size = getc_unlocked(stream->file)) != 0;) {
        // EOF is -1, which a count of 0 cannot equal, so it fails below just like a block cut
        // short.
        const size_t read = size == EOF ? 0 : zovRead(block, 1, size, stream);
        if (bytes)
            bytes->insert(bytes->end(), block, block + read);
        if (int(read) != size)
            return false;
    }
    return true;
}

// `blockSize` must be 1 to 255, as one byte holds the length. 600 bytes in blocks of 255 become
// 255, 255, 90 and the closing 0.
void zovWriteGifSubBlocks(ZOV_STREAM *stream, const std::vector<uint8_t> &bytes, size_t blockSize)
{
    for (size_t done = 0; done < bytes.size(); done += blockSize) {
        const size_t size = std::min(blockSize, bytes.size() - done);
        zovWriteByte(int(size), stream);
        zovWrite(&bytes[done], size, stream);
    }
    zovWriteByte(0, stream);
}

std::vector<uint8_t> zovGifLzwDecode(const std::vector<uint8_t> &codes, int minimumCodeSize, size_t wanted)
{
    // Every string of the table has been put out before, so a code is a place in the output.
    struct Span {
        size_t start, length;
    };
    std::vector<Span> table(codeCount);
    std::vector<uint8_t> pixels;
    if (minimumCodeSize < 1 || minimumCodeSize >= maxCodeWidth)
        return pixels;

    const int clear = 1 << minimumCodeSize;
    int width = minimumCodeSize + 1, next = clear + 2, pendingCount = 0;
    uint32_t pending = 0;
    Span previous = {};
    for (auto in = codes.begin(); pixels.size() < wanted;) {
        for (; pendingCount < width && in != codes.end(); pendingCount += 8)
            pending |= uint32_t(*in++) << pendingCount;
        const int code = int(pending & ((1u << width) - 1));
        if (pendingCount < width || code == clear + 1)
            break;
        pending >>= width;
        pendingCount -= width;
        if (code == clear) {
            width = minimumCodeSize + 1;
            next = clear + 2;
            previous = {};
            continue;
        }

        // The previous string plus the first pixel of this one, which lands right behind it in the
        // output. Length 0 means no code since a clear; a full table stays as it is until the next
        // clear.
        if (previous.length && next < codeCount)
            table[next++] = { previous.start, previous.length + 1 };
        if (code >= next)
            break;
        if (next >= 1 << width && width < maxCodeWidth)
            ++width;
        // If the output is a lone 7 and the newest code follows, its span covers places 0 and 1.
        // Place 1 is the pixel copied first, so 7 7 is added.
        previous = { pixels.size(), code < clear ? 1 : table[code].length };
        if (code < clear)
            pixels.push_back(uint8_t(code));
        // One by one: the newest string ends with its own first pixel.
        for (size_t i = 0; code > clear && i < previous.length; ++i)
            pixels.push_back(pixels[table[code].start + i]);
    }
    pixels.resize(std::min(pixels.size(), wanted));
    return pixels;
}

GifLzwEncoder::GifLzwEncoder(int minimumCodeSize)
    : minimumCodeSize(minimumCodeSize)
    , codeWidth(minimumCodeSize + 1)
{
    clearTable();
}

void GifLzwEncoder::clearTable()
{
    // Goes out at the old width, since the decoder narrows its codes only after reading it.
    putCode(1 << minimumCodeSize);
    std::fill_n(codes, tableSize, 0);
    codeWidth = minimumCodeSize + 1;
    nextCode = (1 << minimumCodeSize) + 2;
}

void GifLzwEncoder::putCode(int code)
{
    pendingBits |= uint32_t(code) << pendingCount;
    for (pendingCount += codeWidth; pendingCount >= 8; pendingCount -= 8) {
        bytes.push_back(uint8_t(pendingBits));
        pendingBits >>= 8;
    }
}

// The width is tested before add() stores the new string, because the decoder learns an entry's
// last pixel from the next code and so is one entry behind.
void GifLzwEncoder::putPrefix()
{
    putCode(prefix);
    if (nextCode >= 1 << codeWidth && codeWidth < maxCodeWidth)
        ++codeWidth;
}

// Probes backwards by a fixed step, wrapping round: prefix 300 with pixel 5 starts at slot 380 and
// tries 760 next. 5003 is prime, so the steps reach every slot, and fewer than 4096 are in use, so
// the search ends.
int GifLzwEncoder::slotOf(uint32_t key) const
{
    int slot = int(((key & 255) * 16 + (key >> 8)) % tableSize);
    const int step = slot ? tableSize - slot : 1;
    while (codes[slot] && keys[slot] != key)
        slot += slot < step ? tableSize - step : -step;
    return slot;
}

void GifLzwEncoder::add(const uint8_t *pixels, int count)
{
    for (int i = 0; i < count; ++i) {
        const int pixel = pixels[i] & ((1 << minimumCodeSize) - 1);
        if (prefix < 0) {
            prefix = pixel;
            continue;
        }
        const uint32_t key = uint32_t(prefix << 8 | pixel);
        const int slot = slotOf(key);
        if (codes[slot]) {
            prefix = codes[slot];
            continue;
        }
        putPrefix();
        prefix = pixel;
        if (nextCode < codeCount) {
            keys[slot] = key;
            codes[slot] = uint16_t(nextCode++);
        } else {
            clearTable();
        }
    }
}

// To be called once, after at least one pixel, as prefix is -1 until then. putPrefix may widen the
// end code, as the decoder expects.
const std::vector<uint8_t> &GifLzwEncoder::finish()
{
    putPrefix();
    putCode((1 << minimumCodeSize) + 1);
    if (pendingCount)
        bytes.push_back(uint8_t(pendingBits));
    return bytes;
}
