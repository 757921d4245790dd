// The table in which the palette quantiser counts colours.
#pragma once

#include <cstdint>

// Red is reduced to 5 bits, green to 6 and blue to 5.
constexpr int ZOV_HISTOGRAM_PLANES = 32;
constexpr int ZOV_HISTOGRAM_ROWS = 64;
constexpr int ZOV_HISTOGRAM_CELLS = 32;

using ZOV_HISTOGRAM_PLANE = uint16_t (*)[ZOV_HISTOGRAM_CELLS];

// table[red][green][blue], not cleared; null when memory runs out.
ZOV_HISTOGRAM_PLANE *zovAllocColorHistogram();
void zovFreeColorHistogram(ZOV_HISTOGRAM_PLANE *table);
