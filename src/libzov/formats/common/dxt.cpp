#include "libzov/formats/common/dxt.h"

#include "libzov/formats/common/lines.h"

#include <array>
#include <vector>

using Block = std::array<std::array<uint8_t, 4>, 16>; // 4 x 4 pixels, R, G, B, A

static void decodeColors(ByteReader *in, bool mayBeTransparent, Block *pixels)
{
    const uint16_t ends[2] = { in->le16(), in->le16() };
    const bool threeColors = mayBeTransparent && ends[0] <= ends[1];
    std::array<uint8_t, 4> colors[4];
    const ZovChannelMask masks[] = { 0xF800, 0x07E0, 0x001F };
    for (int channel = 0; channel < 3; ++channel) {
        const int first = colors[0][channel] = masks[channel].levelOf(ends[0]);
        const int second = colors[1][channel] = masks[channel].levelOf(ends[1]);
        colors[2][channel] = uint8_t(threeColors ? (first + second) / 2 : (2 * first + second) / 3);
        colors[3][channel] = uint8_t(threeColors ? 0 : (first + 2 * second) / 3);
    }
    colors[0][3] = colors[1][3] = colors[2][3] = 255;
    colors[3][3] = threeColors ? 0 : 255;

    const uint32_t choices = in->le32();
    for (int i = 0; i < 16; ++i)
        (*pixels)[i] = colors[choices >> 2 * i & 3];
}

static uint8_t interpolatedAlpha(uint64_t bits, int pixel)
{
    const int first = bits & 255, second = bits >> 8 & 255, choice = bits >> (16 + 3 * pixel) & 7;
    const int steps = first > second ? 7 : 5;
    if (choice < 2)
        return uint8_t(choice ? second : first);
    if (choice > steps)
        return choice == 6 ? 0 : 255;
    return uint8_t(((steps + 1 - choice) * first + (choice - 1) * second) / steps);
}

static Block decodeBlock(ByteReader *in, uint32_t fourCC)
{
    Block pixels;
    const bool hasAlphaPart = fourCC != zovFourCC("DXT1");
    const uint64_t alpha = hasAlphaPart ? in->le64() : 0;
    decodeColors(in, !hasAlphaPart, &pixels);
    for (int i = 0; hasAlphaPart && i < 16; ++i)
        pixels[i][3] = fourCC == zovFourCC("DXT3") ? uint8_t((alpha >> 4 * i & 15) * 17) : interpolatedAlpha(alpha, i);
    return pixels;
}

int zovReadBgraLines(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header, uint32_t fourCC)
{
    const bool small = fourCC == zovFourCC("DXT1");
    header->bitCount = 32;
    header->compression = small ? ZOV_COMPRESSION_BC1 : ZOV_COMPRESSION_BC3;
    if (int status = zovLoadBegin(ctx, header))
        return status;

    std::vector<Block> blocks((header->width + 3) / 4);
    const int status = zovFillLines(ctx, [&](int line, uint8_t *buffer) -> int {
        if (line % 4 == 0) {
            ZovBuffer coded;
            if (int status = zovReadBlock(stream, blocks.size() * (small ? 8 : 16), &coded))
                return status;
            ByteReader in(coded.data(), coded.size());
            for (Block &block : blocks)
                block = decodeBlock(&in, fourCC);
        }
        for (int x = 0; x < header->width; ++x)
            std::memcpy(buffer + 4 * x, blocks[x / 4][line % 4 * 4 + x % 4].data(), 4);
        return ZOV_OK;
    });
    zovLoadEnd(ctx);
    return status;
}
