// PackBits in memory. zovPackBitsDecode reads them from a stream.
#pragma once

#include "libzov/core/bytereader.h"

#include <vector>

// For writers that need a row's coded length before they write it.
std::vector<uint8_t> zovPackBits(const uint8_t *row, int length);

// Programs disagree on the code 128: it does nothing, or it repeats a byte 129 times.
enum class ZovCode128 { Skipped, Repeats };
// As zovUnpackRuns().
size_t zovUnpackBits(
    ByteReader *codes, uint8_t *row, size_t size, ZovCode128 code128 = ZovCode128::Skipped, size_t unit = 1);
