// Atari pictures that are no copies of the screen.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/runlength.h"

#include <algorithm>

static int zovLoadCalamus(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr uint32_t longestSide = 15999;
    uint8_t head[42];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("CALAMUSCRG") || !in.skip(10))
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t width = in.be32(), height = in.be32();
    in.skip(4);
    const int bits = in.u8();
    if (in.size() < sizeof head || width - 1 >= longestSide || height - 1 >= longestSide)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), bits, "Calamus");
    header.compression = bits == 1 ? ZOV_COMPRESSION_RLE : ZOV_COMPRESSION_NONE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;

    ZovPacketReader packets(stream, 1);
    const auto unpack = [&](int, uint8_t *buffer) { return packets.read(buffer, header.bytesPerPlane); };
    const int status = bits == 1 ? zovFillLines(ctx, unpack) : zovReadRawLines(stream, ctx, &header);
    zovLoadEnd(ctx, ZOV_PALETTE_INVERTED);
    return status;
}

static int zovLoadEggPaint(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[8];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("TRUP"))
        return ZOV_NOT_THIS_FORMAT;
    const int width = in.be16(), height = in.be16();
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 16, "Egg Paint");
    header.flags = ZOV_LINE_565;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) {
        const int read = zovReadExactly(stream, buffer, 2 * size_t(width));
        for (int x = 0; x < width; ++x)
            std::swap(buffer[2 * x], buffer[2 * x + 1]);
        return read;
    });
    zovLoadEnd(ctx);
    return status;
}

// These have no signature; their size must fit.
static int loadPlain(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int width, int height, int bits, int headerSize,
    int bytesAround, const char *description)
{
    const int64_t lineBytes = (int64_t(width) * bits + 7) / 8;
    if (width < 1 || height < 1 || stream->size != lineBytes * height + bytesAround)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, bits, description);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    zovSeek(stream, headerSize);
    const int status = zovReadRawLines(stream, ctx, &header);
    zovLoadEnd(ctx);
    return status;
}

static int zovLoadAtariGrafik(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int width = zovReadWordBE(stream) + 1, height = zovReadWordBE(stream) + 1;
    return loadPlain(stream, ctx, width, height, 1, 6, 8, "Atari Grafik");
}

static int zovLoadFontasyGrafik(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int width = zovReadWordLE(stream), height = zovReadWordLE(stream);
    return loadPlain(stream, ctx, width, height, 1, 4, 4, "Fontasy Grafik");
}

static int zovLoadImageSpeeder(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int headerSize = 512, longestSide = 16000;
    uint8_t head[26];
    ByteReader in = zovReadHead(stream, head);
    in.skip(20);
    const int height = in.be16();
    in.skip(2);
    const int width = in.be16();
    if (std::max(width, height) > longestSide)
        return ZOV_NOT_THIS_FORMAT;
    return loadPlain(stream, ctx, width, height, 8, headerSize, headerSize, "Image Speeder");
}

// Only pixels; the size stands in a file beside it.
static int zovLoadAim(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    int width = 256, height = 256;
    if (const ZovStreamPtr companion{ zovOpenCompanionStream(stream, "hd") }) {
        uint8_t head[26];
        ByteReader in = zovReadHead(companion.get(), head);
        in.skip(4);
        if (in.match("AA")) {
            in.seek(22);
            const int givenWidth = in.be16(), givenHeight = in.be16();
            if (givenWidth && int64_t(givenWidth) * givenHeight == stream->size) {
                width = givenWidth;
                height = givenHeight;
            }
        }
    }
    return loadPlain(stream, ctx, width, height, 8, 0, 0, "AIM");
}

static const ZOV_FORMAT rows[] = {
    { "crg", "Calamus", "cpi,crg", ZOV_FORMAT_PROBED, zovLoadCalamus },
    { "trup", "Egg Paint", "trp", 0, zovLoadEggPaint },
    { "pcp", "Atari grafik", "pcp", 0, zovLoadAtariGrafik },
    { "bsg", "Fontasy Grafik", "bsg", 0, zovLoadFontasyGrafik },
    { "ish", "Image Speeder", "ish", ZOV_FORMAT_PROBED, zovLoadImageSpeeder },
    { "aim", "AIM Grey Scale", "ima,im", 0, zovLoadAim },
};
static const ZovFormatFamily family(rows);
