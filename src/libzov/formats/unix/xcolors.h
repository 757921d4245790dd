// Colours as X11 writes them.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

// 0xRRGGBB of "#" with 1 to 4 digits a channel, or of a name in any case and with any blanks.
std::optional<uint32_t> zovParseXColor(std::string_view text);
