// Bitmap files of Windows and OS/2, and the clipboard files that hold a bitmap.
#include "libzov/formats/windows/dib.h"

#include <algorithm>

// Moves the stream, so zovReadBmp notes its position beforehand and seeks afterwards. A profile
// that cannot be read is left out without failing the picture.
static void addProfile(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const Dib &dib)
{
    ZovBuffer profile;
    if (dib.profileSize && zovLoadWantsBlock(ctx, ZOV_BLOCK_ICC) && zovSeek(stream, dib.profileOffset)
        && zovReadBlock(stream, dib.profileSize, &profile) == ZOV_OK)
        zovAddMetadataBlock(ctx, ZOV_BLOCK_ICC, profile.data(), profile.size());
}

// Only a code tells how long it is. Nothing stands behind a picture that is cut short.
static int64_t findEnd(const ZOV_STREAM *stream, const Dib &dib, int64_t pixels)
{
    const bool isCoded = dib.info.compression != DibPlain && dib.info.compression != DibBitFields
        && dib.info.compression != DibAlphaBitFields;
    // Dividing avoids a product that could overflow. For 50 lines of 100 bytes in a stream of
    // 4000, 4000 / 50 = 80 is less than 100, so the picture is cut short. The height is at least 1
    // after zovReadDibHeader.
    if (isCoded || dib.bytesPerLine() > stream->size / dib.info.height)
        return stream->size;
    // A profile may lie behind the pixels, so the later end counts. Without one, its offset and
    // size add up to 0.
    return std::max(pixels + dib.bytesPerLine() * dib.info.height, dib.profileOffset + dib.profileSize);
}

// Without a description the function picks one from the header size and also closes the account of
// the stream. The pixel offset in the file counts from `base`.
int zovReadBmp(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description, int64_t base)
{
    uint8_t bytes[14];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    if (!in.match("BM") || !in.skip(8))
        return ZOV_NOT_THIS_FORMAT;
    // Also limits the palette in zovReadDibHeader, which must not run into the pixels.
    const int64_t pixelOffset = base + in.le32();
    Dib dib;
    if (int status = zovReadDibHeader(stream, &dib, pixelOffset))
        return status;

    // Without a usable offset the pixels follow the palette.
    const int64_t afterPalette = zovTell(stream);
    addProfile(stream, ctx, dib);
    // An offset that points into the headers is not usable: with a 40-byte header that is anything
    // below 14 + 40 = 54.
    zovSeek(stream, pixelOffset >= base + int64_t(sizeof bytes) + dib.info.size ? pixelOffset : afterPalette);
    if (!description)
        ctx->account.close(stream, findEnd(stream, dib, zovTell(stream)));
    if (!description)
        description = dib.info.size == dibCoreHeaderSize ? "OS/2 Bitmap" : "Windows Bitmap";
    return zovReadDibPixels(stream, ctx, dib, description);
}

int zovLoadBmp(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return zovReadBmp(stream, ctx, nullptr, 0);
}

// OS/2 also keeps bitmaps in arrays, of which the first is read.
static int loadOs2Bitmap(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // An array starts with the letters BA and a header of 14 bytes, behind which the first bitmap
    // has its own BM header. Otherwise the two bytes just read are taken back.
    zovSeek(stream, zovReadWordBE(stream) == ('B' << 8 | 'A') ? 14 : 0);
    return zovReadBmp(stream, ctx, "OS/2 Bitmap", 0);
}

constexpr int maxClipboardSide = 16000;

// The stream must stand at the bitmap's 14-byte header, with the pixels directly behind it.
static int readClipboardDeviceBitmap(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[14];
    if (int status = zovReadExactly(stream, bytes, sizeof bytes))
        return status;
    ByteReader in(bytes + 2, sizeof bytes - 2);
    // The declarators are evaluated from left to right, so their order is the order of the fields.
    const int width = in.le16(), height = in.le16(), bytesPerLine = in.le16(), planes = in.u8(), bits = in.u8();
    // A line must hold its pixels: 10 pixels of 1 bit need (10 + 7) / 8 = 2 bytes.
    if (width > maxClipboardSide || height > maxClipboardSide || planes != 1 || bytesPerLine < (width * bits + 7) / 8)
        return ZOV_NOT_THIS_FORMAT;

    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, bits);
    header.bytesPerPlane = bytesPerLine;
    if (bits > 8)
        header.flags = bits == 32 ? ZOV_LINE_BGRA | ZOV_LINE_ALPHA_MAY_BE_UNUSED
            : bits == 24          ? ZOV_LINE_REVERSED
            : bits == 16          ? ZOV_LINE_565
                                  : ZOV_LINE_555;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovReadRawLines(stream, ctx, &header);
    zovLoadEnd(ctx);
    return status;
}

static int zovReadClipboard(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int fileIdentifier = 50000, deviceBitmap = 2, independentBitmap = 8;
    uint8_t bytes[14];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    // When the skip fails the format becomes 0, which the next check turns down.
    const int identifier = in.le16(), format = in.skip(2) ? in.le16() : 0;
    if (identifier != fileIdentifier || (format != deviceBitmap && format != independentBitmap) || !in.skip(4)
        || !zovSeek(stream, in.le32()))
        return ZOV_NOT_THIS_FORMAT;
    if (format == deviceBitmap)
        return readClipboardDeviceBitmap(stream, ctx);

    // No pixel offset is given, so the palette is not cut short and the pixels are expected right
    // behind it, where the stream then stands.
    Dib dib;
    if (int status = zovReadDibHeader(stream, &dib))
        return status;
    const ZOV_BMP_INFO_HEADER &info = dib.info;
    // The height needs no check for negative values, since zovReadDibHeader has made it positive.
    if (info.size != dibInfoHeaderSize || info.planes != 1 || info.width > maxClipboardSide
        || info.height > maxClipboardSide)
        return ZOV_NOT_THIS_FORMAT;
    return zovReadDibPixels(stream, ctx, dib, "Windows Clipboard");
}

// Only the rows that load through zovLoadBmp have ZOV_FORMAT_ACCOUNTS, as zovReadBmp closes the
// account only when it gets no description.
static const ZOV_FORMAT rows[] = {
    { "bmp", "Windows Bitmap", "bmp,rle,vga,rl4,rl8,sys", ZOV_FORMAT_PROBED | ZOV_FORMAT_ACCOUNTS, zovLoadBmp,
        zovWriteBmp, zovCommonSaveTypes, nullptr, nullptr, nullptr, nullptr, zovStoresResolution },
    { "bmp565", "Windows Bitmap RGB565", "bmp", ZOV_FORMAT_ACCOUNTS, zovLoadBmp, zovWriteBmp565, zovRgb24SaveTypes,
        nullptr, nullptr, nullptr, nullptr, zovStoresResolution },
    { "os2", "OS/2 Bitmap", "bmp", 0, loadOs2Bitmap },
    { "clp", "Windows Clipboard", "clp", ZOV_FORMAT_PROBED, zovReadClipboard },
};
static const ZovFormatFamily family(rows);
