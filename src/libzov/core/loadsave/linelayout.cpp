/*
 * Boils the flags, plane count and depths of a header down to one kind of line, with the depth,
 * channel order and bit fields that go with it. The constructor decides this once and the methods
 * only read the result. A combination that it doesn't know leaves the kind Invalid. Palettes come
 * down to two step widths and an order.
 */
#include "libzov/core/loadsave/linelayout.h"

#include "libzov/core/layout.h"
#include "libzov/core/zovtypes.h"

// The first flag found wins, so a header with several gets the earliest in this list. Without any,
// red is in the high bits of 555.
static std::array<ZovBitField, 3> fieldsOf(uint32_t flags)
{
    if (flags & ZOV_LINE_565)
        return { { { 11, 31 }, { 5, 63 }, { 0, 31 } } };
    if (flags & ZOV_LINE_555_RED_LOW)
        return { { { 0, 31 }, { 5, 31 }, { 10, 31 } } };
    if (flags & ZOV_LINE_444_HIGH)
        return { { { 12, 15 }, { 8, 15 }, { 4, 15 } } };
    if (flags & ZOV_LINE_444_LOW)
        return { { { 8, 15 }, { 4, 15 }, { 0, 15 } } };
    if (flags & ZOV_LINE_555_GAP)
        return { { { 11, 31 }, { 6, 31 }, { 0, 31 } } };
    return { { { 10, 31 }, { 5, 31 }, { 0, 31 } } };
}

// With four channels, BGRA and ARGB go before REVERSED when several are set.
static std::array<int, 4> orderOf(uint32_t flags, int channels)
{
    if (channels == 3 && (flags & (ZOV_LINE_REVERSED | ZOV_LINE_BGRA)))
        return { 2, 1, 0, 3 };
    if (channels == 4 && (flags & ZOV_LINE_BGRA))
        return { 2, 1, 0, 3 };
    if (channels == 4 && (flags & ZOV_LINE_ARGB))
        return { 3, 0, 1, 2 };
    if (channels == 4 && (flags & ZOV_LINE_REVERSED))
        return { 3, 2, 1, 0 };
    if (channels == 2 && (flags & ZOV_LINE_REVERSED))
        return { 1, 0, 2, 3 };
    return { 0, 1, 2, 3 };
}

ZovLineLayout::ZovLineLayout(uint32_t flags, int planeCount, int bitCount, int components)
{
    // Several planes, and 24 or 32 bits, tell the components already.
    const bool interleaved = planeCount == 1 && components > 1 && bitCount < 24;
    planes = planeCount;
    // Four components of 4 bits make 16 here, but stay Invalid below, as only single components
    // become Words.
    bits = interleaved ? bitCount * components : bitCount;
    depth = planes * bits;
    if (planes < 1 || bits < 1 || depth > 32)
        return;
    reversed = flags & ZOV_LINE_REVERSED;
    separatePlanes = planes > 1 && (flags & ZOV_LINE_SEPARATE_PLANES);

    if (planes > 1 && bits == 8) {
        kind = ChannelPlanes;
        channels = planes;
    } else if (planes > 1 && bits < 8 && (depth <= 8 || depth == 24 || depth == 32)) {
        kind = BitPlanes;
        // Bits of a whole pixel rounded up to bytes: 4 planes of one bit give one channel, 24 give
        // three.
        channels = (depth + 7) / 8;
        atariWords = bits == 1 && !separatePlanes && (flags & ZOV_LINE_ATARI_WORDS);
    } else if (planes > 1) {
        return;
    } else if (bits <= 8) {
        kind = bits == 8 || (flags & ZOV_LINE_BYTE_PER_PIXEL) ? Bytes : Packed;
    } else if (interleaved ? bitCount == 8 : bits == 24 || bits == 32) {
        kind = Channels;
        channels = bits / 8;
    } else if (!interleaved && (bits == 15 || bits == 16)) {
        kind = Words;
        channels = 3;
        fields = fieldsOf(flags);
    }
    if (kind == Channels || kind == ChannelPlanes)
        order = orderOf(flags, channels);
}

size_t ZovLineLayout::bytesPerPlane(int width) const
{
    // Whole words only: 17 pixels take two words, so 4 bytes.
    if (atariWords)
        return (size_t(width) + 15) / 16 * 2;
    // A pixel of 15 bits is stored in 16, and one of Bytes in 8 whatever its depth.
    const int stored = kind == Bytes ? 8 : kind == Words ? 16 : bits;
    return (size_t(width) * stored + 7) / 8;
}

int ZovLineLayout::pixelType() const
{
    if (channels == 3)
        return order[0] == 0 ? ZOV_RGB : ZOV_BGR;
    if (order[0] == 3)
        return order[1] == 0 ? ZOV_ARGB : ZOV_ABGR;
    return order[0] == 0 ? ZOV_RGBA : ZOV_BGRA;
}

// Green of entry 5 among 256 lies at 5 * 3 + 1 = 16 when the colours are interleaved, and at 5 +
// 256 = 261 when they are planar.
ZovPaletteLayout::ZovPaletteLayout(uint32_t flags, int entries)
    : channels(flags & (ZOV_PALETTE_RGBA | ZOV_PALETTE_ABGR | ZOV_PALETTE_BGRA) ? 4 : 3)
    , entryStep(flags & ZOV_PALETTE_PLANAR ? 1 : channels)
    , channelStep(flags & ZOV_PALETTE_PLANAR ? entries : 1)
{
    if (flags & ZOV_PALETTE_ABGR)
        place = { 3, 2, 1, 0 };
    else if (flags & (ZOV_PALETTE_BGR | ZOV_PALETTE_BGRA))
        place = { 2, 1, 0, 3 };
}
