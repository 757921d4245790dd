/*
 * Turns bitmaps into thumbnail records and back. A record holds nine little-endian 32-bit numbers,
 * then the pixels, then the color map if there is one. Encoding first converts the bitmap to a
 * form that the chosen mode can store, and stores the plain pixels if a lossy encoder fails; the
 * header names the mode that was really used. Decoding checks the numbers before it allocates
 * memory from them, and a failure leaves the caller with an empty bitmap.
 */
#include "catalog/thumbnailrecord.h"

#include "catalog/packing.h"
#include "libzov/core/bytereader.h"
#include "libzov/core/pixellayout.h"
#include "libzov/core/zov.h"
#include "libzov/ops/zovops.h"

#include <cstring>

// Encoding reckons 8 bytes for each pixel, so 8192 x 4096 pixels just fit. Decoding applies the
// limit to the real line length.
static constexpr qint64 pixelBytesLimit = 256 << 20;
// A tiny picture may take more bytes encoded than raw, as the codec's own headers count too.
static constexpr int codecSlack = 4096;

struct ThumbnailRecord {
    int mode;
    QByteArray pixels;
    QByteArray colorMap;
    int bytesPerLine;
    int bytesPerPixel;
};

static bool isJpeg(int mode)
{
    return mode == HighJpegThumbnail || mode == LowJpegThumbnail;
}

// Leaves `converted` empty when the bitmap will do as it is.
static int prepare(ZOV_BITMAP *bitmap, int mode, ZOV_BITMAP *converted)
{
    const auto convert = [&](int depth) { return zovChangeColorDepth(bitmap, converted, depth); };
    const bool hasAlpha = bitmap->type & ZOV_ANY_ALPHA;
    if (isJpeg(mode)) {
        static const uint8_t white[] = { 255, 255, 255 };
        // JPEG knows no transparency, so the picture is laid on white. This comes before the other
        // conversions, whatever the color type.
        if (hasAlpha)
            return zovFlattenAlpha(bitmap, converted, white);
        if (bitmap->type & (ZOV_COLORS | ZOV_CMYK))
            return convert(ZOV_TO_RGB);
        return bitmap->type & (ZOV_BINARY | ZOV_GREY) ? convert(ZOV_TO_256_GREYS) : ZOV_OK;
    }

    // The record has no place for a transparent index.
    if (bitmap->type == ZOV_COLORS && bitmap->transparentIndex >= 0)
        return convert(ZOV_TO_RGBA);
    // Types that are not handed to the WebP encoder as they are become RGB, or RGBA if there is
    // alpha to keep.
    if (mode == WebPThumbnail && !(bitmap->type & (ZOV_ANY_3_BYTES | ZOV_RGBA | ZOV_BGRA)))
        return convert(hasAlpha ? ZOV_TO_RGBA : ZOV_TO_RGB);
    return ZOV_OK;
}

static bool encodeLossy(const ZOV_BITMAP &bitmap, ThumbnailRecord &record)
{
    // Goes into the encoder as the room available and comes back as the length used, to which the
    // buffer is then cut.
    int length = bitmap.height * bitmap.bytesPerLine + codecSlack;
    record.pixels.resize(length);
    int opaque = 0;
    if (record.mode == WebPThumbnail) {
        if (zovEncodeWebPToMemory(bitmap.data, bitmap.width, bitmap.height, bitmap.bytesPerLine, bitmap.bytesPerPixel,
                record.pixels.data(), &length, 50, &opaque))
            return false;
    } else if (zovJpegEncodeToMemory(bitmap.data, bitmap.width, bitmap.height, bitmap.bytesPerLine,
                   bitmap.bytesPerPixel, record.pixels.data(), &length, record.mode == HighJpegThumbnail ? 75 : 50)
        != 1) {
        return false;
    }

    record.pixels.truncate(length);
    // The encoder has dropped an alpha channel without effect, so the decoded lines will be
    // shorter: 300 bytes instead of 400 at a width of 100. The type stays as it was, and
    // readGeometry() settles the difference.
    if (opaque) {
        record.bytesPerPixel = 3;
        record.bytesPerLine = 3 * bitmap.width;
    }
    return true;
}

static ThumbnailRecord encode(const ZOV_BITMAP &bitmap, int mode)
{
    ThumbnailRecord record{ mode, {}, {}, bitmap.bytesPerLine, bitmap.bytesPerPixel };
    // If the lossy encoder fails, the pixels it left behind are overwritten below and the mode
    // becomes RawThumbnail.
    if ((isJpeg(mode) || mode == WebPThumbnail) && encodeLossy(bitmap, record))
        return record;

    record.mode = mode == ZipThumbnail ? ZipThumbnail : RawThumbnail;
    const auto pack = [&](const void *data, int size) {
        return mode == ZipThumbnail ? compressBuffer(data, size) : QByteArray(static_cast<const char *>(data), size);
    };
    record.pixels = pack(bitmap.data, bitmap.height * bitmap.bytesPerLine);
    // The whole structure is stored, however few colors are used, because decode() expects exactly
    // this size.
    if (bitmap.type == ZOV_COLORS && bitmap.colorMap)
        record.colorMap = pack(bitmap.colorMap, sizeof(ZOV_COLORMAP));
    return record;
}

QByteArray encodeThumbnailRecord(const ZOV_BITMAP &source, int mode)
{
    if (!source.data || source.width <= 0 || source.height <= 0
        || qint64(source.height) * source.width * 8 > pixelBytesLimit)
        return {};

    // A shallow copy that shares the pixels with the source; without metadata and comment, a
    // conversion has just the picture to work on.
    ZOV_BITMAP pixelsOnly = source;
    pixelsOnly.metadata = nullptr;
    pixelsOnly.comment = nullptr;
    ZovScopedBitmap converted;
    // Deeper components skip prepare() and are zipped without loss. A bitmap that can't be
    // converted is zipped as well.
    if (source.bitsPerComponent > 8 || prepare(&pixelsOnly, mode, &converted) != ZOV_OK)
        mode = ZipThumbnail;
    const ZOV_BITMAP &bitmap = converted.data ? converted : source;

    const ThumbnailRecord record = encode(bitmap, mode);
    if (record.pixels.isEmpty())
        return {};
    // Line length and pixel size come from the record, not from the bitmap, since encodeLossy()
    // may have changed them. decode() and readGeometry() read the numbers in this same order.
    const int header[] = { record.mode, record.pixels.size(), record.colorMap.size(), bitmap.width, bitmap.height,
        record.bytesPerLine, bitmap.type, record.bytesPerPixel, bitmap.colorsUsed };
    QByteArray bytes;
    for (int value : header)
        appendInt32(bytes, value);
    return bytes + record.pixels + record.colorMap;
}

// False when the numbers do not describe a picture.
static bool readGeometry(ByteReader &in, ZOV_BITMAP *bitmap)
{
    bitmap->width = int32_t(in.le32());
    bitmap->height = int32_t(in.le32());
    bitmap->bytesPerLine = int32_t(in.le32());
    bitmap->type = uint16_t(in.le32());
    bitmap->bytesPerPixel = uint16_t(in.le32());
    bitmap->colorsUsed = int16_t(in.le32());
    bitmap->transparentIndex = -1;
    bitmap->linePadding = 1;

    // WebP leaves out an alpha channel that hides nothing, and the record still names the old type.
    if (bitmap->bytesPerPixel == 3 && bitmap->type & ZOV_ANY_ALPHA)
        bitmap->type = bitmap->type & (ZOV_BGRA | ZOV_ABGR) ? ZOV_BGR : ZOV_RGB;
    bitmap->components = zovComponentsOf(bitmap->type);
    // A type without components is an unknown one.
    if (!bitmap->components || bitmap->width <= 0 || bitmap->height <= 0)
        return false;

    const bool binary = bitmap->type == ZOV_BINARY;
    // Two bytes for each component mean 16 bits, as with 6 bytes for an RGB pixel. Apart from
    // binary pictures, any other size contradicts the type.
    const bool deep = bitmap->bytesPerPixel == 2 * bitmap->components && bitmap->type != ZOV_COLORS;
    if (!binary && !deep && bitmap->bytesPerPixel != bitmap->components)
        return false;
    bitmap->bitsPerComponent = binary ? 1 : deep ? 16 : 8;
    // Reckoned in 64 bits against overflow and rounded up to whole bytes: 10 pixels of one bit
    // need 17 / 8 = 2. A stored line may be longer, but not shorter.
    const qint64 rowBytes = (qint64(bitmap->width) * bitmap->components * bitmap->bitsPerComponent + 7) / 8;
    return bitmap->bytesPerLine >= rowBytes && qint64(bitmap->height) * bitmap->bytesPerLine <= pixelBytesLimit;
}

static bool unpack(int mode, ByteReader data, void *target, size_t size)
{
    // The reader is passed by value, so the caller's position doesn't move. A zipped stream has to
    // fill the target exactly.
    return mode == ZipThumbnail ? uncompressBuffer(data.current(), data.left(), target, size) : data.read(target, size);
}

static bool decode(const QByteArray &record, ZOV_BITMAP *bitmap)
{
    ByteReader in(record.constData(), record.size());
    const int mode = int(in.le32());
    const uint32_t pixelsLength = in.le32(), colorMapLength = in.le32();
    const bool plausible = readGeometry(in, bitmap);
    // The parts are cut out in the order in which they were appended, pixels first.
    const ByteReader pixels = in.sub(pixelsLength), colorMap = in.sub(colorMapLength);
    // One test after all the reads covers a record that ends too early.
    if (!plausible || !in.ok())
        return false;

    const size_t size = size_t(bitmap->height) * bitmap->bytesPerLine;
    // From here on the bitmap owns memory. The early returns below leave it to
    // decodeThumbnailRecord() to free.
    if (!(bitmap->data = static_cast<uint8_t *>(calloc(size, 1))))
        return false;
    if (bitmap->type == ZOV_COLORS) {
        bitmap->colorMap = zovAllocateColorMap(ZOV_COLORS);
        if (!bitmap->colorMap || !unpack(mode, colorMap, bitmap->colorMap, sizeof(ZOV_COLORMAP)))
            return false;
    }

    // The type comes from the record and may not suit the codec, so types that JPEG can't deliver
    // are refused before decoding.
    if (isJpeg(mode))
        return (bitmap->type == ZOV_GREY || bitmap->type & ZOV_ANY_3_BYTES) && bitmap->bitsPerComponent == 8
            && !zovJpegDecodeFromMemory(pixels.current(), int(pixelsLength), bitmap->data, bitmap->width,
                bitmap->height, bitmap->bytesPerLine, bitmap->bytesPerPixel);
    if (mode == WebPThumbnail)
        return bitmap->components >= 3
            && !zovDecodeWebPFromMemory(
                pixels.current(), int(pixelsLength), bitmap->data, bitmap->width, bitmap->height, bitmap->bytesPerLine);
    return unpack(mode, pixels, bitmap->data, size);
}

// Whatever the bitmap held is overwritten without being freed, so it should own nothing yet. After
// success the pixels belong to the caller.
bool decodeThumbnailRecord(const QByteArray &record, ZOV_BITMAP *bitmap)
{
    *bitmap = {};
    if (decode(record, bitmap))
        return true;
    // decode() may have stopped with the pixels or the color map already allocated.
    zovFreeBitmap(bitmap);
    *bitmap = {};
    return false;
}
