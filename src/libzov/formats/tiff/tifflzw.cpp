/*
 * Unpacks and packs LZW strips. One decoder template serves both bit orders, with the order and
 * the moment of widening settled at compile time. It keeps no strings of its own but points into
 * the output, so `out` must stay in place and unchanged during a call. The encoder finds known
 * strings through a hash table and starts over with Clear before its codes would need more than 12
 * bits. Both sides must widen their codes at the same moment, or all that follows is misread.
 */
#include "libzov/formats/tiff/tifflzw.h"

#include "libzov/core/zovtypes.h"

#include <algorithm>
#include <cstring>

static const unsigned clearCode = 256, endCode = 257, firstFreeCode = 258, tableSize = 4096;
static const unsigned narrowest = 9, widest = 12;

template <bool Old>
static inline unsigned codeAt(const uint8_t *data, size_t bit, unsigned width)
{
    uint32_t word;
    memcpy(&word, data + bit / 8, 4);
    // At most 7 used bits and 12 of the code fit into the 32 loaded ones. The load may reach past
    // the input, which is one use of the slack.
    return Old ? word >> bit % 8 & ((1 << width) - 1) : __builtin_bswap32(word) << bit % 8 >> (32 - width);
}

// Every string of the table has been put out before, so an entry is just a place in the output
// and a length, and nearly all are copied with one move.
template <bool Old>
static int decode(const uint8_t *data, size_t size, uint8_t *out, size_t budget, size_t *produced)
{
    // One more than there are codes, as `newest` may climb to 4096 and still gets written. No
    // 12-bit code can name that entry.
    const uint8_t *starts[tableSize + 1];
    uint16_t lengths[tableSize + 1];
    // The padding lets the 16-byte move start at any single byte, even the last.
    uint8_t singles[256 + zovLzwSlack] = {};
    for (unsigned i = 0; i < 256; i++) {
        singles[i] = uint8_t(i);
        starts[i] = &singles[i];
        lengths[i] = 1;
    }
    *produced = 0;
    if (size < 2 || codeAt<Old>(data, 0, narrowest) != clearCode)
        return ZOV_BAD_DATA;

    uint8_t *next = out, *const end = out + budget;
    // `newest` is the entry that the last string began and the next one completes.
    unsigned width = narrowest, newest = endCode;
    for (size_t bit = narrowest; next < end && bit + width <= size * 8;) {
        unsigned code = codeAt<Old>(data, bit, width);
        bit += width;
        // The subtraction wraps, so this catches just Clear and End. Right after Clear only a
        // plain byte can follow; any other code ends the strip with what came out so far.
        if (code - clearCode < 2 || (code > newest && newest == endCode)) {
            if (code != clearCode)
                break;
            width = narrowest;
            newest = endCode;
            continue;
        }
        // A code beyond the table is taken for the newest entry, so it can't reach places that
        // were never filled.
        code = std::min(code, newest);
        const size_t length = lengths[code];
        uint8_t head[zovLzwSlack];
        if (length <= sizeof head && code != newest) {
            memcpy(head, starts[code], sizeof head);
            memcpy(next, head, sizeof head);
        } else {
            // The newest entry still lacks its last byte, which is the first one written here. So
            // all but the last are copied before it is fetched: after an "a", code 258 copies "a"
            // and then reads that copy as its second byte.
            const size_t room = end - next;
            memcpy(next, starts[code], std::min(length - 1, room));
            if (length <= room)
                next[length - 1] = starts[code][length - 1];
        }
        newest += newest < tableSize;
        starts[newest] = next;
        lengths[newest] = uint16_t(length + 1);
        // The new form goes to 10 bits when entry 511 is begun, the old one at 512.
        width += newest + !Old >= 1u << width && width < widest;
        next += std::min<size_t>(length, end - next);
    }
    *produced = next - out;
    return 0;
}

int zovLzwDecode(const uint8_t *data, size_t size, uint8_t *out, size_t budget, size_t *produced)
{
    return decode<false>(data, size, out, budget, produced);
}

int zovLzwDecodeOld(const uint8_t *data, size_t size, uint8_t *out, size_t budget, size_t *produced)
{
    return decode<true>(data, size, out, budget, produced);
}

void zovTiffLzwEncode(const uint8_t *data, size_t size, std::vector<uint8_t> *out)
{
    // A slot holds a string's prefix code and last byte, and below them its own code.
    const unsigned hashBits = 13, fullTable = 4093;
    // A key of 20 bits above a code of 12 fills the slot. No entry is 0, as codes start at 258, so
    // 0 marks a free one. At most 3835 of the 8192 get used, so a search always ends.
    uint32_t slots[1 << hashBits] = {};
    unsigned entries = firstFreeCode, pendingCount = 0;
    uint32_t pending = 0;
    const auto put = [&](unsigned code) {
        const unsigned width = narrowest + (entries >= 512) + (entries >= 1024) + (entries >= 2048);
        pending = pending << width | code;
        for (pendingCount += width; pendingCount >= 8; pendingCount -= 8)
            out->push_back(uint8_t(pending >> (pendingCount - 8)));
    };

    put(clearCode);
    int string = -1;
    for (const uint8_t *byte = data; byte < data + size; byte++) {
        if (string < 0) {
            string = *byte;
            continue;
        }
        const uint32_t key = uint32_t(string) << 8 | *byte;
        uint32_t slot = key * 0x9E3779B1 >> (32 - hashBits);
        while (slots[slot] && slots[slot] >> widest != key)
            slot = (slot + 1) % (1 << hashBits);
        if (slots[slot]) {
            string = slots[slot] % tableSize;
            continue;
        }
        put(string);
        slots[slot] = key << widest | entries++;
        string = *byte;
        // The byte in hand goes out on its own before Clear, while the width is still that of the
        // full table. The next byte then starts a new string.
        if (entries == fullTable) {
            put(string);
            put(clearCode);
            memset(slots, 0, sizeof slots);
            entries = firstFreeCode;
            string = -1;
        }
    }
    if (string >= 0)
        put(string);
    // The reader makes an entry for the last string too.
    entries++;
    put(endCode);
    if (pendingCount)
        out->push_back(uint8_t(pending << (8 - pendingCount)));
}
