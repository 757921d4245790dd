// The LZW code of TIFF, which PostScript and PDF share.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// The decoders read this far beyond their input and write this far beyond their budget.
constexpr size_t zovLzwSlack = 16;

// Both answer ZOV_BAD_DATA unless the first code is Clear, and tell how many bytes came out. The
// old form has the lowest bit first and widens its codes one step later.
int zovLzwDecode(const uint8_t *data, size_t size, uint8_t *out, size_t budget, size_t *produced);
int zovLzwDecodeOld(const uint8_t *data, size_t size, uint8_t *out, size_t budget, size_t *produced);

// Appends one strip, from Clear to End of Information.
void zovTiffLzwEncode(const uint8_t *data, size_t size, std::vector<uint8_t> *out);
