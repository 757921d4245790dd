// What the readers of Commodore 64 pictures share. The screen has 25 rows of 40 cells, and each cell
// has eight bytes of pixels, one below the other.
#pragma once

#include <cstdint>

constexpr int zovC64Width = 320, zovC64Height = 200, zovC64CellsPerRow = 40;

constexpr int zovC64CellAt(int column, int y)
{
    return y / 8 * zovC64CellsPerRow + column;
}

// R, G, B of the 16 colours
extern const uint8_t zovC64Palette[48];
