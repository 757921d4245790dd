/*
 * Writes palette pictures as GIF, HRU and JIF. The three writers go through saveGifLike, which
 * refuses what the formats cannot hold, settles the colour depth and has a callback run with a
 * GifOutput for the stream. The callback picks the pieces and their order: signature, screen with
 * palette, whatever stands before the pixels, then the pixels, as LZW or deflated.
 */
#include "libzov/formats/common/lines.h"
#include "libzov/formats/gif/giffile.h"
#include "libzov/formats/gif/giflzw.h"

#include <algorithm>
#include <string>
#include <zlib.h>

namespace {

// Filled as an aggregate in saveGifLike, so the order of the fields matters. `header` is a
// reference, so the methods see what is set through the pointer that zovSaveWith gets.
struct GifOutput {
    void writeScreen(int flags, int aspect) const;
    void writeExtensions() const;
    void writeXmp() const;
    void writeDescriptor(bool interlaced) const;
    int writeLzwPixels(bool interlaced) const;
    int writeDeflatedPixels() const;

    ZOV_STREAM *stream;
    ZOV_SAVE_CONTEXT *ctx;
    const ZOV_SAVE_HEADER &header;
    int bits;
};

} // namespace

void GifOutput::writeScreen(int flags, int aspect) const
{
    zovWriteWordLE(uint16_t(ctx->width), stream);
    zovWriteWordLE(uint16_t(ctx->height), stream);
    // The low three bits hold the depth less one, which also fixes the palette's length: 0x80 with
    // 5 bits gives 0x84 and 96 bytes.
    for (const int value : { flags + bits - 1, 0, aspect })
        zovWriteByte(value, stream);
    zovWrite(header.palette, size_t(3) << bits, stream);
}

void GifOutput::writeExtensions() const
{
    if (ctx->transparentIndex >= 0) {
        zovWriteString(stream, "!\xF9");
        // Bit 0 says that the index counts; the delay is 0. This must come before the descriptor,
        // as it applies to the next image.
        zovWriteGifSubBlocks(stream, { 1, 0, 0, uint8_t(ctx->transparentIndex) }, 255);
    }
    if (ctx->comment) {
        zovWriteString(stream, "!\xFE");
        // The closing zero is stored too, so even an empty comment has a block.
        zovWriteGifSubBlocks(
            stream, std::vector<uint8_t>(ctx->comment, ctx->comment + std::strlen(ctx->comment) + 1), 255);
    }
}

void GifOutput::writeXmp() const
{
    const ZOV_METADATA_BLOCK *xmp = zovFindMetadataBlock(ctx->metadata, ZOV_BLOCK_XMP);
    if (!xmp)
        return;
    // A zero byte would end the data there, for everybody who skips them.
    const std::string text(xmp->data, std::find(xmp->data, xmp->data + xmp->size, 0));
    zovWriteString(stream, "!\xFF");
    zovWrite(gifXmpLabel.data(), gifXmpLabel.size(), stream);
    zovWrite(text.data(), text.size(), stream);
    // With the last zero, these are the 258 bytes of gifXmpTrailerSize. Whoever lands on 200 takes
    // it for a size, and the 200 bytes behind it end just before that zero.
    zovWriteByte(1, stream);
    for (int distance = 255; distance >= 0; --distance)
        zovWriteByte(distance, stream);
    zovWriteByte(0, stream);
}

void GifOutput::writeDescriptor(bool interlaced) const
{
    zovWriteByte(',', stream);
    for (const int value : { 0, 0, ctx->width, ctx->height })
        zovWriteWordLE(uint16_t(value), stream);
    // Without 0x80 the image has no palette of its own and uses the screen's.
    zovWriteByte((interlaced ? 0x40 : 0) + bits - 1, stream);
}

int GifOutput::writeLzwPixels(bool interlaced) const
{
    // GIF's code sizes start at 2, even for two colours.
    const int minimumCodeSize = std::max(bits, 2);
    const auto encoder = std::make_unique<GifLzwEncoder>(minimumCodeSize);
    for (const int line : zovGifLineOrder(ctx->height, interlaced)) {
        if (int status = zovSaveGetLines(ctx, line, 1))
            return status;
        encoder->add(header.lineBuffer, ctx->width);
    }
    zovWriteByte(minimumCodeSize, stream);
    zovWriteGifSubBlocks(stream, encoder->finish(), 254);
    zovWriteByte(';', stream);
    return ZOV_OK;
}

int GifOutput::writeDeflatedPixels() const
{
    // Only sizes that unpackJifPixels takes: 3 bits become 4, and 5 to 7 become 8. Lines are not
    // padded, so 5 by 3 pixels of 2 bits fill 30 bits, or 4 bytes.
    const int sampleBits = bits <= 2 ? bits : bits <= 4 ? 4 : 8;
    std::vector<uint8_t> packed((size_t(ctx->width) * ctx->height * sampleBits + 7) / 8);
    size_t bit = 0;
    const int status = zovForEachLine(ctx, header, [&](const uint8_t *line) {
        // Index 3 with 2 bits at bit 2 is 0xC0 >> 2 = 0x30, joined into a byte that began as zero.
        for (int x = 0; x < ctx->width; ++x, bit += sampleBits)
            packed[bit / 8] |= uint8_t(line[x] << (8 - sampleBits)) >> bit % 8;
        return ZOV_OK;
    });
    if (status)
        return status;

    uLongf size = compressBound(packed.size());
    std::vector<uint8_t> deflated(size);
    // With the room that compressBound gives, only memory can run out.
    if (compress(deflated.data(), &size, packed.data(), packed.size()) != Z_OK)
        return ZOV_NO_MEMORY;
    deflated.resize(size);
    zovWriteByte(sampleBits, stream);
    zovWriteGifSubBlocks(stream, deflated, 255);
    return ZOV_OK;
}

static int saveGifLike(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx, const std::function<int(const GifOutput &)> &write)
{
    if (ctx->sourceType == ZOV_TRUE_COLOR)
        return ZOV_TYPE_NOT_WRITABLE;
    if (!zovSidesFitIn16Bits(ctx))
        return ZOV_BAD_ARGUMENT;
    ZOV_SAVE_HEADER header = zovIndexedSaveHeader(8, ZOV_LINE_BYTE_PER_PIXEL);
    // The transparent index may lie behind the colours in use: 16 colours with index 16 count as
    // 17.
    const int bits = zovBitsForColors(std::max(ctx->colorsUsed, ctx->transparentIndex + 1));
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) { return write({ stream, ctx, header, bits }); });
}

bool zovStoresInGif(const ZOV_METADATA_BLOCK &block)
{
    return block.type == ZOV_BLOCK_XMP || block.type == ZOV_BLOCK_COMMENT;
}

int zovWriteGif(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (!zovIsLzwEnabled())
        return ZOV_TYPE_NOT_WRITABLE;
    return saveGifLike(source, ctx, [ctx](const GifOutput &out) {
        zovWriteString(out.stream, ctx->params.gif87a ? "GIF87a" : "GIF89a");
        // An aspect of 49 means square pixels: (49 + 15) / 64 = 1.
        out.writeScreen(0x80, 49);
        out.writeExtensions();
        out.writeXmp();
        out.writeDescriptor(ctx->params.progressive);
        return out.writeLzwPixels(ctx->params.progressive);
    });
}

int zovWriteHru(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    return saveGifLike(source, ctx, [](const GifOutput &out) {
        static const uint8_t imageHeader[] = { 0x85, 0, 0, 0, 0, 0x38, 0x04, 0x90, 0x06, 0 };
        zovWriteString(out.stream, hruSignature);
        out.writeScreen(0xF0, 0);
        // Stands in place of a descriptor, and must stay ten bytes long, as zovReadHru skips that
        // many.
        zovWrite(imageHeader, sizeof imageHeader, out.stream);
        return out.writeLzwPixels(false);
    });
}

int zovWriteJif(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (!zovSidesAreUpTo(longestJifSide, ctx))
        return ZOV_BAD_ARGUMENT;
    // No trailer follows the pixels; zovParseGif accepts the end of a lone, whole image as the end
    // of the file.
    return saveGifLike(source, ctx, [](const GifOutput &out) {
        zovWriteString(out.stream, "JIF99a");
        out.writeScreen(0x80, 1);
        out.writeDescriptor(false);
        return out.writeDeflatedPixels();
    });
}
