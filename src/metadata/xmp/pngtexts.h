// The texts of a PNG file (ZOV_BLOCK_TEXT_PAIRS) for a format that has no such thing. Any thread.
#pragma once

#include <functional>
#include <string_view>

struct ZOV_METADATA_BLOCK;

// Texts that programs write by themselves don't count.
bool hasPngTexts(const ZOV_METADATA_BLOCK *blocks);
// The keys that PNG defines have their properties. Any other text, such as the prompt of a generated picture, goes into
// the user's comment. False when the packet can't be changed.
bool movePngTextsIntoXmp(ZOV_METADATA_BLOCK **blocks);
using PngTextTest = std::function<bool(std::string_view key, std::string_view text)>;
void removePngTexts(ZOV_METADATA_BLOCK **blocks, const PngTextTest &isUnwanted);
