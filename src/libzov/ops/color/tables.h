// Tone tables as values. Internal to this folder.
#pragma once

#include "libzov/ops/pixels.h"

namespace ops {

using Table = std::array<uint8_t, 256>;

template <typename Function>
Table tableOf(const Function &entry)
{
    Table table;
    for (int value = 0; value < 256; ++value)
        table[value] = clampByte(entry(value));
    return table;
}

inline Table identityTable()
{
    return tableOf([](int value) { return value; });
}

// Tables that follow one another, as the library's functions take them.
template <int count>
struct Tables {
    explicit Tables(const Table &each = identityTable())
    {
        for (int i = 0; i < count; ++i)
            set(i, each.data());
    }

    uint8_t *operator[](int index) { return bytes + 256 * index; }
    void set(int index, const uint8_t *table) { memcpy((*this)[index], table, 256); }

    uint8_t bytes[count * 256];
};

// Puts `step` in the place of a table, or behind it.
inline void applyStep(uint8_t *table, const Table &step, bool replace)
{
    for (int value = 0; value < 256; ++value)
        table[value] = step[replace ? value : table[value]];
}

inline int withGamma(int value, double gamma)
{
    return truncateToByte(255 * std::pow(value / 255.0, 1 / gamma) + 0.5);
}

} // namespace ops
