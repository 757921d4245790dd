// PackBits in memory, for writers that need a row's coded length before they write it.
#pragma once

#include <cstdint>
#include <vector>

std::vector<uint8_t> zovPackBits(const uint8_t *row, int length);
