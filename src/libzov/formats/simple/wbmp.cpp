// Wireless bitmaps: two zero bytes, the size in groups of seven bits, then the rows.
#include "libzov/formats/common/lines.h"

// Reads and writes bitmaps of one bit per pixel behind a short header of variable length. The
// number reader and writeInt() are counterparts: high groups come first, and each byte but the
// last carries moreFlag.
constexpr int moreFlag = 0x80;

// 0 when it is cut off or absurd.
static int zovReadWbmpInt(ZOV_STREAM *stream)
{
    // The limit is tested before each shift, which keeps the value from overflowing.
    for (int value = 0, byte; value <= ZOV_MAX_SIDE && (byte = getc_unlocked(stream->file)) != EOF;) {
        // 0x81 0x00 gives 1, then 1 << 7 | 0 = 128.
        value = value << 7 | (byte & ~moreFlag);
        if (!(byte & moreFlag))
            return value;
    }
    return 0;
}

static int zovReadWbmp(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (zovReadWordBE(stream) != 0)
        return ZOV_NOT_THIS_FORMAT;
    const int width = zovReadWbmpInt(stream), height = zovReadWbmpInt(stream);
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 1, "WAP bmp");
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovReadRawLines(stream, ctx, &header);
    zovLoadEnd(ctx);
    return status;
}

static void writeInt(ZOV_STREAM *stream, int value, int flag = 0)
{
    // The recursion puts the higher groups out first: 200 becomes 0x81 0x48.
    if (value >> 7)
        writeInt(stream, value >> 7, moreFlag);
    zovWriteByte((value & 0x7F) | flag, stream);
}

static int zovWriteWbmp(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->sourceType != ZOV_BINARY)
        return ZOV_TYPE_NOT_WRITABLE;
    ZOV_SAVE_HEADER header = zovSaveHeader(1);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        // The two leading zeros fit in one byte each, so writeInt() serves for them too.
        for (const int value : { 0, 0, ctx->width, ctx->height })
            writeInt(stream, value);
        return zovWriteRawLines(stream, ctx, header);
    });
}

static const ZOV_FORMAT rows[] = {
    { "wbmp", "Wireless Bitmap (level 0)", "wbmp,wbm,wap", ZOV_FORMAT_TELLS_ALL, zovReadWbmp, zovWriteWbmp,
        zovBinarySaveTypes },
};
static const ZovFormatFamily family(rows);
