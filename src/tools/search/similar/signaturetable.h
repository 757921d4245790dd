// Compares every picture with every other one: 50,000 of them make more than a billion pairs. The signatures are
// kept as planes of bits, so that one instruction compares 64 of their numbers. Any thread may compare.
#pragma once

#include "tools/search/similar/imagesignature.h"

class SignatureTable {
public:
    static constexpr int gridSize = 12;

    // Signatures of this grid size; an empty one is like no other.
    void append(const ImageSignature &signature);
    int size() const { return int(entries.size()); }

    // Percent: 100 for equal pictures, 0 for opposite ones. A strong difference counts more when one of the pictures
    // has none in that place. For each of the rows there is one line of `out`, which has a place for every entry; those
    // from `firstColumn` to `endColumn` are filled.
    void compare(const std::vector<int> &rows, int firstColumn, int endColumn, uint8_t *out) const;

private:
    static constexpr int inner = gridSize - 2;
    static constexpr int valueCount = 8 * inner * inner + 20 * inner + 12;
    static constexpr int wordCount = (valueCount + 63) / 64;

    struct Entry {
        // One plane for each of the values 1, -1, 2 and -2.
        uint64_t planes[4][wordCount] = {};
        double length = 0;
        bool isEmpty = true;
    };

    static int squaredDistance(const Entry &a, const Entry &b);

    std::vector<Entry> entries;
};
