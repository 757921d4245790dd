/*
 * Turns blocks of 4 x 4 coded pixels into R, G, B, A and puts them into an image. The block
 * decoders share one routine for colours and add their own alpha afterwards. The surface function
 * reads the coded data, splits the rows of blocks among parallel calls and decodes each row into
 * four lines. The last function wraps this in the begin and end of a load and chooses the decoder.
 */
#include "libzov/formats/common/dxt.h"

#include "libzov/core/parallel.h"

#include <atomic>
#include <vector>

static uint32_t littleEndian(const uint8_t *bytes, int count)
{
    uint32_t value = 0;
    for (int i = 0; i < count; ++i)
        value |= uint32_t(bytes[i]) << 8 * i;
    return value;
}

static std::array<uint8_t, 4> colorOf(uint32_t word)
{
    const uint32_t red = word >> 11, green = word >> 5 & 63, blue = word & 31;
    // The top bits are repeated at the bottom so that the full range is reached: red 31 becomes
    // 248 + 7 = 255, and red 16 becomes 128 + 4 = 132.
    return { uint8_t(red << 3 | red >> 2), uint8_t(green << 2 | green >> 4), uint8_t(blue << 3 | blue >> 2), 255 };
}

static void decodeColors(const uint8_t *coded, bool mayBeTransparent, ZovTextureBlock *pixels)
{
    const uint32_t first = littleEndian(coded, 2), second = littleEndian(coded + 2, 2);
    // The order of the two colours selects the mode. Blocks with separate alpha use four colours
    // in either order.
    const bool threeColors = mayBeTransparent && first <= second;
    std::array<uint8_t, 4> colors[4] = { colorOf(first), colorOf(second), {}, {} };
    for (int channel = 0; channel < 3; ++channel) {
        const int a = colors[0][channel], b = colors[1][channel];
        // From 255 and 0, four colours give 170 and 85 in between. Three colours give 127, and the
        // last choice is transparent black.
        colors[2][channel] = uint8_t(threeColors ? (a + b) / 2 : (2 * a + b) / 3);
        colors[3][channel] = uint8_t(threeColors ? 0 : (a + 2 * b) / 3);
    }
    colors[2][3] = 255;
    colors[3][3] = threeColors ? 0 : 255;

    const uint32_t choices = littleEndian(coded + 4, 4);
    // Two bits choose each pixel's colour, from the lowest up, so pixel 5 uses bits 10 and 11.
    for (int i = 0; i < 16; ++i)
        (*pixels)[i] = colors[choices >> 2 * i & 3];
}

void zovDecodeDxt1Block(const uint8_t *coded, ZovTextureBlock *pixels)
{
    decodeColors(coded, true, pixels);
}

void zovDecodeDxt3Block(const uint8_t *coded, ZovTextureBlock *pixels)
{
    decodeColors(coded + 8, false, pixels);
    // Alpha comes second because decodeColors writes all four channels. Each byte holds two
    // pixels, the low half first, and 17 spreads 0 to 15 over 0 to 255: 8 becomes 136.
    for (int i = 0; i < 16; ++i)
        (*pixels)[i][3] = uint8_t((coded[i / 2] >> 4 * (i % 2) & 15) * 17);
}

void zovDecodeDxt5Block(const uint8_t *coded, ZovTextureBlock *pixels)
{
    decodeColors(coded + 8, false, pixels);
    const std::array<uint8_t, 16> alpha = zovDecodeDxtLevels(coded);
    for (int i = 0; i < 16; ++i)
        (*pixels)[i][3] = alpha[i];
}

std::array<uint8_t, 16> zovDecodeDxtLevels(const uint8_t *coded)
{
    // A larger first value gives six levels in between; otherwise there are four, and choices 6
    // and 7 stay 0 and 255. For example, 200 and 60 give (6 * 200 + 60) / 7 = 180 as level 2,
    // while 60 and 200 give (4 * 60 + 200) / 5 = 88.
    const int first = coded[0], second = coded[1], steps = first > second ? 7 : 5;
    uint8_t levels[8] = { coded[0], coded[1], 0, 0, 0, 0, 0, 255 };
    for (int i = 1; i < steps; ++i)
        levels[i + 1] = uint8_t(((steps - i) * first + i * second) / steps);
    // Sixteen choices of 3 bits make 48 bits, more than littleEndian returns, so they are joined
    // from two halves.
    const uint64_t choices = littleEndian(coded + 2, 3) | uint64_t(littleEndian(coded + 5, 3)) << 24;
    std::array<uint8_t, 16> pixels;
    for (int i = 0; i < 16; ++i)
        pixels[i] = levels[choices >> 3 * i & 7];
    return pixels;
}

int zovPutTextureBlocks(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int blockBytes,
    void (*decode)(const uint8_t *coded, ZovTextureBlock *pixels))
{
    const int width = ctx->header.width, height = ctx->header.height;
    // Blocks at the edges may be partly outside the image: a width of 10 needs 3 blocks, and lines
    // of 12 pixels or 48 bytes.
    const int across = (width + 3) / 4, down = (height + 3) / 4;
    const size_t stride = size_t(16) * across;
    ZovBuffer coded;
    const uint64_t wanted = uint64_t(across) * down * blockBytes;
    const bool whole = wanted <= uint64_t(zovBytesLeft(stream));
    if (int status = whole ? zovReadBlock(stream, wanted, &coded) : zovReadRest(stream, &coded))
        return status;

    // What a short file holds is shown.
    const int rows = int(coded.size() / (size_t(across) * blockBytes));
    // Only complete rows of blocks are decoded. The error for a short file is set beforehand and
    // stays unless a put fails with another status.
    std::atomic<int> result = whole ? ZOV_OK : ZOV_READ_ERROR;
    zovParallelRows(rows, 8 * int64_t(width), [&](int first, int end) {
        // Each call has its own lines and block, so parallel calls share only the coded input, the
        // context and the atomic result.
        std::vector<uint8_t> lines(4 * stride);
        ZovTextureBlock pixels;
        for (int row = first; row < end; ++row) {
            const uint8_t *in = coded.data() + size_t(row) * across * blockBytes;
            for (int block = 0; block < across; ++block, in += blockBytes) {
                decode(in, &pixels);
                for (int y = 0; y < 4; ++y)
                    std::memcpy(&lines[y * stride + 16 * size_t(block)], &pixels[4 * y], 16);
            }
            if (int status = zovLoadPutBlock(ctx, lines.data(), stride, 0, 4 * row, 4, 0, width)) {
                // This ends only the present range of rows. Other ranges run on, and the last
                // failure stored is the one returned.
                result = status;
                return;
            }
        }
    });
    return result;
}

int zovReadBgraLines(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header, uint32_t fourCC)
{
    const bool isDxt1 = fourCC == zovFourCC("DXT1");
    header->bitCount = 32;
    header->compression = isDxt1 ? ZOV_COMPRESSION_BC1 : ZOV_COMPRESSION_BC3;
    if (int status = zovLoadBegin(ctx, header))
        return status;
    // Any code other than DXT1 and DXT5 is decoded as DXT3, so callers have to sort out
    // unsupported ones before.
    const int status = zovPutTextureBlocks(stream, ctx, isDxt1 ? 8 : 16,
        isDxt1                            ? zovDecodeDxt1Block
            : fourCC == zovFourCC("DXT5") ? zovDecodeDxt5Block
                                          : zovDecodeDxt3Block);
    // Once the load has begun it is also ended when the blocks failed, and the status of the
    // blocks is kept for the caller.
    zovLoadEnd(ctx);
    return status;
}
