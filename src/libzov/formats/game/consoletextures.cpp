// Textures of two generations of a games console. The leftmost pixel is in the low half of a byte.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/lowbitfirst.h"

#include <algorithm>
#include <array>
#include <vector>

// Takes five bits for each colour, red from the lowest; the top bit of the word is ignored. The
// upper three bits are repeated below to fill the byte, so 31 becomes 255 and 16 becomes 132.
static std::array<uint8_t, 3> colorOf(int word)
{
    std::array<uint8_t, 3> color;
    for (int i = 0; i < 3; ++i)
        color[size_t(i)] = uint8_t((word >> 5 * i & 31) << 3 | (word >> 5 * i & 31) >> 2);
    return color;
}

static int zovLoadTim(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int longestSide = 32000, hasTable = 8, blockHeader = 12;
    uint8_t head[8], block[blockHeader];
    ByteReader in = zovReadHead(stream, head);
    if (in.le32() != 0x10)
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t flags = in.le32();
    // Mode 0 and the modes above 3 are all read as 4 bits.
    const int mode = flags & 7, bits = mode == 1 ? 8 : mode == 2 ? 16 : mode == 3 ? 24 : 4;
    std::array<uint8_t, 768> palette = {};
    if (flags & hasTable) {
        ByteReader table = zovReadHead(stream, block);
        const uint32_t length = table.le32();
        // Only the first 16 or 256 colours are read. For 16 and 24 bits the table is passed over
        // altogether.
        for (int i = 0; bits <= 8 && i < 1 << bits; ++i) {
            uint8_t word[2] = {};
            zovRead(word, sizeof word, 1, stream);
            const auto color = colorOf(word[0] | word[1] << 8);
            std::copy(color.begin(), color.end(), palette.begin() + 3 * i);
        }
        // The length counts from the start of the block, at byte 8, so this lands on the image
        // block whatever part of the table was read.
        zovSeek(stream, int64_t(sizeof head) + length);
    }
    ByteReader image = zovReadHead(stream, block);
    image.skip(8);
    // The file gives the width in units of 16 bits: 160 units are 640 pixels of 4 bits, or 106 of
    // 24 bits with two bytes left over.
    const int units = image.le16(), height = image.le16(), width = units * 16 / bits;
    if (width < 1 || height < 1 || width > longestSide || height > longestSide)
        return ZOV_NOT_THIS_FORMAT;

    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, bits == 16 ? 15 : bits, "TIM PSX");
    header.flags = bits == 16 ? ZOV_LINE_555_RED_LOW : 0;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    std::vector<uint8_t> row(2 * size_t(units));
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) {
        const int read = zovReadExactly(stream, row.data(), row.size());
        if (bits == 4)
            zovReversePixels(row.data(), int(row.size()), 4);
        // The row is read whole, with any bytes left over at its end, so that the next one starts
        // in the right place. Only what fits the picture's line is copied.
        std::copy_n(row.begin(), std::min(row.size(), size_t(header.bytesPerPlane)), buffer);
        return read;
    });
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, bits <= 8 && (flags & hasTable) ? palette.data() : nullptr);
    return status;
}

namespace {

struct Tim2Picture {
    // `zovLoadTxc` fills this struct by position, so the order of the fields must not change
    // without it.
    uint32_t paletteSize, imageSize;
    int headerSize, paletteKind, imageKind, width, height;
};

} // namespace

// Within each group of 32 colours the second and the third eight have changed places.
static int readTim2Palette(ZOV_STREAM *stream, int kind, int count, uint8_t *palette)
{
    constexpr int inOrder = 0x80;
    // The form is also the size of an entry less one: 1 is a word with five bits for each colour,
    // 2 is three bytes, and 3 is four bytes, the last of which is not used.
    const int form = kind & 3;
    for (int i = 0; i < count; ++i) {
        uint8_t entry[4] = {};
        if (int status = zovReadExactly(stream, entry, size_t(form) + 1))
            return status;
        const int group = i & 0x18;
        const bool moves = !(kind & inOrder) && count > 16 && (group == 0x08 || group == 0x10);
        // Flipping both bits swaps the two middle eights: entry 10 goes to place 18 and entry 18
        // to place 10. Palettes of 16 colours, and those marked as in order, stay as they are.
        const int place = moves ? i ^ 0x18 : i;
        for (int channel = 0; channel < 3; ++channel)
            palette[3 * place + channel]
                = form == 1 ? uint8_t(((entry[0] | entry[1] << 8) >> 5 * channel & 31) * 255 / 31) : entry[channel];
    }
    return ZOV_OK;
}

static int zovReadTim2Picture(
    ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const Tim2Picture &picture, int start, int alignment)
{
    // The kind of image is the index. Entry 0 only fills the place, as kind 0 is refused before
    // the table is used.
    static constexpr int bitCounts[] = { 0, 15, 24, 32, 4, 8 };
    constexpr int opaque = 128;
    if (picture.imageKind < 1 || picture.imageKind > 5)
        return zovLoadRefuse(ctx, "TIM : Bad picture's format !");
    const int bits = bitCounts[picture.imageKind];
    ZOV_IMAGE_HEADER header = zovImageHeader(picture.width, picture.height, bits, "TIM PS2");
    header.flags = bits == 15 ? ZOV_LINE_555_RED_LOW : ZOV_LINE_ALPHA_MAY_BE_UNUSED;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // Rounds up to the next multiple of the alignment: a start of 128 and a header of 48 give 176,
    // so with an alignment of 128 the pixels begin at 256.
    const int64_t pixels = (int64_t(start) + picture.headerSize + alignment - 1) / alignment * alignment;
    zovSeek(stream, pixels);
    const int lineBytes = header.bytesPerPlane;
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) {
        const int read = zovReadExactly(stream, buffer, size_t(lineBytes));
        if (bits == 4)
            zovReversePixels(buffer, lineBytes, 4);
        // Alpha is full at 128 in these files: 64 becomes 127, and anything above 128 is held at
        // 255.
        for (int i = 3; bits == 32 && i < lineBytes; i += 4)
            buffer[i] = uint8_t(std::min(255, buffer[i] * 255 / opaque));
        return read;
    });
    if (bits > 8 || !(picture.paletteKind & 3) || !picture.paletteSize) {
        zovLoadEnd(ctx);
        return status;
    }
    zovSeek(stream, int64_t(start) + picture.headerSize + picture.imageSize);
    std::array<uint8_t, 768> palette = {};
    const int paletteStatus = readTim2Palette(stream, picture.paletteKind, 1 << bits, palette.data());
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, palette.data());
    // An error in the pixels goes before one in the palette. Either way the picture has been ended
    // with the colours read so far, the rest being black.
    return status ? status : paletteStatus;
}

static int zovReadTim2PictureHeader(ZOV_STREAM *stream, Tim2Picture *picture)
{
    uint8_t head[48];
    ByteReader in = zovReadHead(stream, head);
    in.skip(4);
    picture->paletteSize = in.le32();
    picture->imageSize = in.le32();
    picture->headerSize = in.le16();
    in.skip(4);
    picture->paletteKind = in.u8();
    picture->imageKind = in.u8();
    picture->width = in.le16();
    picture->height = in.le16();
    // The fields of a header cut short are already stored by now, but the caller gives up on this
    // error before it uses them.
    return in.size() == sizeof head ? ZOV_OK : ZOV_READ_ERROR;
}

static int zovLoadTim2(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[16];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("TIM2"))
        return ZOV_NOT_THIS_FORMAT;
    in.skip(1);
    // The alignment is also the place of the first picture's header, so it serves as both start
    // and alignment below. Further pictures are only reported, not read.
    const int alignment = in.u8() == 1 ? 128 : 16;
    if (in.le16() > 1)
        ctx->info.holds |= ZOV_HOLDS_PICTURES;
    Tim2Picture picture;
    zovSeek(stream, alignment);
    if (int status = zovReadTim2PictureHeader(stream, &picture))
        return status;
    return zovReadTim2Picture(stream, ctx, picture, alignment, alignment);
}

static int zovLoadTxc(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[36];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("RTX3"))
        return ZOV_NOT_THIS_FORMAT;
    in.seek(32);
    const int width = in.le16(), height = in.le16();
    // This file has no picture header of its own kind, so one is made up: 8-bit pixels and 256
    // colours of four bytes, 1024 in all. Start 16 and size 48 put the pixels at byte 64.
    return zovReadTim2Picture(stream, ctx, { 1024, uint32_t(width) * height, 48, 3, 5, width, height }, 16, 16);
}

static const ZOV_FORMAT rows[] = {
    { "tim", "Sony Playstation TIM", "tim", ZOV_FORMAT_PROBED, zovLoadTim },
    { "tim2", "Sony PS2 TIM", "tm2", ZOV_FORMAT_PROBED, zovLoadTim2 },
    { "txc", "PS2 TXC", "txc", ZOV_FORMAT_PROBED, zovLoadTxc },
};
static const ZovFormatFamily family(rows);
