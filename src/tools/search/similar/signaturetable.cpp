/*
 * Turns signatures into bit planes and gets the likeness of two pictures in percent by counting
 * the bits that differ. An entry's position in the order of appending is both its row and its
 * column number in compare, which only reads the entries. So appending has to be over before
 * threads start to compare.
 */
#include "tools/search/similar/signaturetable.h"

#include "libzov/core/parallel.h"

#include <algorithm>
#include <cmath>

void SignatureTable::append(const ImageSignature &signature)
{
    Entry entry;
    // A signature with another number of values leaves the planes zero, but the entry is still
    // appended, so that later positions do not shift.
    entry.isEmpty = signature.values.size() != size_t(valueCount);
    entry.length = signature.length();
    for (int i = 0; i < valueCount && !entry.isEmpty; ++i) {
        const int value = signature.values[i];
        if (value)
            entry.planes[value == 1 ? 0 : value == -1 ? 1 : value == 2 ? 2 : 3][i / 64] |= uint64_t(1) << i % 64;
    }
    entries.push_back(entry);
}

// With the planes of both signatures combined by "exclusive or", the bits of one place tell which two values meet:
//   one bit, or 0101 and 1010: 0 or a value of its own side is one step away     1
//   0011: 1 and -1                                                               4
//   0100, 1000: 0 and a strong value; 0110, 1001: 1 and -2, -1 and 2             9
//   1100: 2 and -2                                                              16
[[gnu::always_inline]] inline int SignatureTable::squaredDistance(const Entry &a, const Entry &b)
{
    int any = 0, four = 0, eight = 0, sixteen = 0;
    for (int i = 0; i < wordCount; ++i) {
        const uint64_t x0 = a.planes[0][i] ^ b.planes[0][i], x1 = a.planes[1][i] ^ b.planes[1][i];
        const uint64_t x2 = a.planes[2][i] ^ b.planes[2][i], x3 = a.planes[3][i] ^ b.planes[3][i];
        // For 0 against 2 only x2 is set: `any` and `eight` count the place once each, which makes
        // 1 + 8 = 9.
        any += __builtin_popcountll((x0 ^ x1) | (x2 ^ x3));
        four += __builtin_popcountll(x0 & x1);
        eight += __builtin_popcountll((x2 & ~x0) ^ (x3 & ~x1));
        sixteen += __builtin_popcountll(x2 & x3);
    }
    return any + 4 * four + 8 * eight + 16 * sixteen;
}

ZOV_VECTORIZED void SignatureTable::compare(
    const std::vector<int> &rows, int firstColumn, int endColumn, uint8_t *out) const
{
    for (int column = firstColumn; column < endColumn; ++column) {
        const Entry &b = entries[column];
        for (size_t row = 0; row < rows.size(); ++row) {
            const Entry &a = entries[rows[row]];
            const double lengths = a.length + b.length;
            // Lengths of 10 and 10 with a squared distance of 25 give 5 / 20, so 75 percent. Two
            // signatures without any length count as equal.
            const double distance = a.isEmpty || b.isEmpty ? 1
                : lengths > 0                              ? std::sqrt(double(squaredDistance(a, b))) / lengths
                                                           : 0;
            // A distance above 1 would give a negative percentage, which uint8_t cannot hold.
            out[row * entries.size() + column] = uint8_t(std::max(100 - 100 * distance, 0.0));
        }
    }
}
