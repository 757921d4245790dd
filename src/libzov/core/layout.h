// How the lines and palettes that readers put and writers get are laid out.
#pragma once

#include <cstdint>

// Header flags. Without any, pixels are packed with the leftmost in the highest bits, colours are
// R, G, B (, A), and several planes follow each other inside a line: bit planes (plane k is bit k)
// or rows of 8-bit channels (two are grey and alpha).
constexpr uint32_t ZOV_LINE_ATARI_WORDS = 0x1;     // per 16 pixels one big-endian word of each plane
constexpr uint32_t ZOV_LINE_BYTE_PER_PIXEL = 0x2;  // although bitCount is below 8
constexpr uint32_t ZOV_LINE_SEPARATE_PLANES = 0x4; // each put delivers lines of one plane
constexpr uint32_t ZOV_LINE_REVERSED = 0x8;        // B, G, R or A, B, G, R; planes in reverse order
constexpr uint32_t ZOV_LINE_ARGB = 0x10;
constexpr uint32_t ZOV_LINE_BGRA = 0x20;
// Pixels of 15 and 16 bits are words in machine order.
constexpr uint32_t ZOV_LINE_555 = 0x80;  // red in bits 10-14; also the default
constexpr uint32_t ZOV_LINE_565 = 0x100; // red in bits 11-15
constexpr uint32_t ZOV_LINE_555_RED_LOW = 0x200;
constexpr uint32_t ZOV_LINE_444_HIGH = 0x400;                // red in bits 12-15
constexpr uint32_t ZOV_LINE_444_LOW = 0x800;                 // red in bits 8-11
constexpr uint32_t ZOV_LINE_555_GAP = 0x1000;                // red in bits 11-15, green 6-10, blue 0-4
constexpr uint32_t ZOV_LINE_CMYK_INVERTED = 0x4000;          // 255 = no ink
constexpr uint32_t ZOV_LINE_CMYK = 0x8000;                   // 0 = no ink
constexpr uint32_t ZOV_LINE_WHITE_IS_ZERO = 0x10000;         // writers only
constexpr uint32_t ZOV_LINE_LAB = 0x40000;                   // L 0-255; a and b with 128 as neutral
constexpr uint32_t ZOV_LINE_ALPHA_MAY_BE_UNUSED = 0x2000000; // all zero means opaque

// Palette flags
constexpr uint32_t ZOV_PALETTE_INVERTED = 0x1; // without a palette: 0 is white
constexpr uint32_t ZOV_PALETTE_ATARI_ST = 0x2; // these three are big-endian words
constexpr uint32_t ZOV_PALETTE_ATARI_STE = 0x4;
constexpr uint32_t ZOV_PALETTE_0RGB = 0x8;
constexpr uint32_t ZOV_PALETTE_PLANAR = 0x10; // all red, all green, all blue
constexpr uint32_t ZOV_PALETTE_RGB = 0x100;
constexpr uint32_t ZOV_PALETTE_BGR = 0x200;
constexpr uint32_t ZOV_PALETTE_RGBA = 0x400;
constexpr uint32_t ZOV_PALETTE_ABGR = 0x800;
constexpr uint32_t ZOV_PALETTE_BGRA = 0x1000;
