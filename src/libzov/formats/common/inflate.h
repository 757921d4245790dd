// Data that zlib or gzip packed, inflated into memory.
#pragma once

#include "libzov/core/zovtypes.h"

#include <vector>

// Bare data have neither header nor checksum.
enum class ZovDeflate { WithHeader, Bare };

// At most `limit` bytes. ZOV_READ_ERROR for data that are cut or damaged, and ZOV_CORRUPT for more
// than the limit; what there was before is in `out` all the same.
int zovInflate(
    const void *data, size_t size, uint64_t limit, std::vector<uint8_t> *out, ZovDeflate kind = ZovDeflate::WithHeader);
