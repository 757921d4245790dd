// What the flags and depths in a reader's or writer's header come down to.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

// Where a colour lies in a pixel of 15 or 16 bits
struct ZovBitField {
    int shift;
    int max;
};

struct ZovLineLayout {
    enum Kind {
        Invalid,
        Packed,       // one value of 1 to 8 bits
        Bytes,        // one value in a byte of its own
        BitPlanes,    // 2 to 8, 24 or 32 bits, spread over planes
        Words,        // 15 or 16 bits of colour
        Channels,     // 2 to 4 bytes side by side
        ChannelPlanes // 2 to 4 planes of bytes
    };

    ZovLineLayout() = default;
    ZovLineLayout(uint32_t flags, int planes, int bitCount, int components);

    // The least that one plane of a line takes.
    size_t bytesPerPlane(int width) const;
    bool hasNaturalOrder() const { return order == std::array{ 0, 1, 2, 3 }; }
    // The pixel type that has the order of three or four channels.
    int pixelType() const;
    // Which bits of a value the plane holds.
    int shiftOfPlane(int plane) const { return (reversed ? planes - 1 - plane : plane) * bits; }

    Kind kind = Invalid;
    int planes = 1;
    int bits = 0;     // of a pixel in one plane
    int depth = 0;    // of a whole pixel
    int channels = 1; // 2 is grey and alpha
    bool atariWords = false;
    bool separatePlanes = false;
    bool reversed = false;
    std::array<int, 4> order = { 0, 1, 2, 3 }; // for each channel of a line, its place in R, G, B, A
    std::array<ZovBitField, 3> fields = {};
};

// Where the components of a palette lie, counted in components
struct ZovPaletteLayout {
    ZovPaletteLayout(uint32_t flags, int entries);

    // `channel` counts in the order R, G, B, A.
    int indexOf(int entry, int channel) const { return entry * entryStep + place[channel] * channelStep; }

    int channels;
    int entryStep;
    int channelStep;
    std::array<int, 4> place = { 0, 1, 2, 3 };
};
