// What a panorama program exchanges with its plug-ins: a short header and plain samples.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/samples.h"

// The header is twenty bytes, the mark and four big-endian numbers, and the samples follow at
// once. The reader covers only what was really read, so a file cut short fails at the mark or at
// the check after the numbers.
static int zovLoadKolorRaw(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[20];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    if (!in.match("KRO\x01"))
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t width = in.be32(), height = in.be32(), bits = in.be32(), samples = in.be32();
    if (!in.ok())
        return ZOV_READ_ERROR;
    if ((samples != 3 && samples != 4) || width < 1 || width > ZOV_MAX_SIDE)
        return ZOV_NOT_THIS_FORMAT;
    if (bits != 8 && bits != 16)
        return zovLoadRefuse(ctx, "KRO : Unsupported bits per sample !");
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), int(8 * samples), "AutoPano RAW format");
    if (bits == 16)
        zovReportFileDepth(&header, 16, int(samples));
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // Of 16-bit samples only the high byte is kept, and it comes first in the file.
    const int status
        = bits == 8 ? zovReadRawLines(stream, ctx, &header) : zovReadHighBytes(stream, ctx, header, ZovHighByte::First);
    zovLoadEnd(ctx);
    return status;
}

// Grey takes three samples too: nobody reads files with one.
static int zovSaveKolorRaw(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    // Only true colour with 32 bits keeps its fourth sample; everything else is written with
    // three.
    const int samples = ctx->sourceType == ZOV_TRUE_COLOR && ctx->bitsPerPixel == 32 ? 4 : 3;
    ZOV_SAVE_HEADER header = zovSaveHeader(8 * samples);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        zovWriteString(stream, "KRO\x01");
        // The order must match what the loader reads: width, height, bits per sample, samples per
        // pixel.
        for (const int value : { ctx->width, ctx->height, 8, samples })
            zovWriteLongBE(uint32_t(value), stream);
        return zovWriteRawLines(stream, ctx, header);
    });
}

static const ZOV_FORMAT rows[] = {
    { "kro", "Kolor Raw Format", "kro", ZOV_FORMAT_TELLS_ALL, zovLoadKolorRaw, zovSaveKolorRaw, zovKolorRawSaveTypes },
};
static const ZovFormatFamily family(rows);
