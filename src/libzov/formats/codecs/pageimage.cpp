#include "libzov/formats/codecs/pageimage.h"

#include "libzov/formats/codecs/codecsupport.h"
#include "libzov/formats/jpeg/jpegcodec.h"
#include "libzov/formats/tiff/ccitt.h"
#include "libzov/formats/tiff/tifflzw.h"

#include <libdeflate.h>

#include <algorithm>
#include <utility>

using Bytes = std::vector<uint8_t>;

enum PageCompression { Uncompressed, Group4, PackBits, Lzw, Deflate, Jpeg };

// Without printf's floats, which follow the locale.
static std::string pointsOf(int pixels, int dpi)
{
    const int64_t thousandths = std::max<int64_t>(int64_t(pixels) * 72000 / (dpi > 0 ? dpi : 72), 1);
    return std::to_string(thousandths / 1000) + "." + std::to_string(1000 + thousandths % 1000).substr(1);
}

static std::string indexedColorSpace(const ZOV_SAVE_CONTEXT *ctx)
{
    const ZOV_COLORMAP &map = *ctx->colorMap;
    std::string text = "[/Indexed /DeviceRGB 255 <";
    for (int i = 0; i < 256; ++i) {
        char entry[8];
        std::snprintf(
            entry, sizeof entry, "%02X%02X%02X%s", map.red[i], map.green[i], map.blue[i], i % 12 == 11 ? "\n" : "");
        text += entry;
    }
    return text + ">]";
}

static Bytes deflated(const Bytes &plain)
{
    const auto compressor = zovOwned(libdeflate_alloc_compressor(6), libdeflate_free_compressor);
    if (!compressor)
        throw std::bad_alloc();
    Bytes coded(libdeflate_zlib_compress_bound(compressor.get(), plain.size()));
    coded.resize(libdeflate_zlib_compress(compressor.get(), plain.data(), plain.size(), coded.data(), coded.size()));
    return coded;
}

static int writeGroup4(ZOV_STREAM *stream, Bytes &rows, int width)
{
    for (uint8_t &eight : rows)
        eight = uint8_t(~eight);
    ZOV_FAX_ENCODER encoder = {};
    encoder.bytesPerRow = (width + 7) / 8;
    encoder.pixelsPerRow = width;
    encoder.compression = 4;
    if (int status = zovFaxEncoderBegin(stream, &encoder))
        return status;
    zovFaxEncoderResetLine(&encoder);
    const int status = zovFaxEncodeLines(rows.data(), int64_t(rows.size()), &encoder);
    zovFaxEncoderFlush(&encoder);
    zovFaxWriteRtc(&encoder);
    return status;
}

static int writePackBits(ZOV_STREAM *stream, const Bytes &rows, size_t rowSize)
{
    constexpr uint8_t endOfData = 128;
    for (size_t at = 0; at < rows.size(); at += rowSize) {
        int coded;
        if (int status = zovPackBitsEncode(stream, &rows[at], int(rowSize), &coded))
            return status;
    }
    return zovWrite(&endOfData, 1, stream) ? ZOV_OK : ZOV_NO_MEMORY;
}

static int readRows(ZOV_SAVE_CONTEXT *ctx, int bits, Bytes *rows)
{
    ZOV_SAVE_HEADER header;
    zovInitSaveHeader(&header);
    header.bitCount = int16_t(bits);
    if (int status = zovSaveBegin(ctx, &header))
        return status;
    const size_t rowSize = (size_t(ctx->width) * bits + 7) / 8;
    rows->resize(rowSize * ctx->height);
    int status = ZOV_OK;
    for (int line = 0; !status && line < ctx->height; ++line) {
        status = zovSaveGetLines(ctx, line, 1);
        std::copy_n(header.lineBuffer, rowSize, &(*rows)[line * rowSize]);
    }
    zovSaveEnd(ctx);
    return status;
}

// Takes the alpha out of four-byte pixels, or looks it up for indices.
static Bytes splitAlpha(const ZOV_SAVE_CONTEXT *ctx, Bytes &rows)
{
    Bytes alpha;
    if (ctx->bitsPerPixel == 32) {
        alpha.resize(rows.size() / 4);
        for (size_t i = 0; i < alpha.size(); ++i) {
            alpha[i] = rows[4 * i + 3];
            for (size_t channel = 0; channel < 3; ++channel)
                rows[3 * i + channel] = rows[4 * i + channel];
        }
        rows.resize(alpha.size() * 3);
    } else if (ctx->sourceType == ZOV_COLORS && (ctx->paletteHasAlpha || ctx->transparentIndex >= 0)) {
        for (const uint8_t index : rows)
            alpha.push_back(index == ctx->transparentIndex ? 0
                    : ctx->paletteHasAlpha                 ? ctx->colorMap->alpha[index]
                                                           : 255);
    }
    const bool isOpaque = std::all_of(alpha.begin(), alpha.end(), [](uint8_t value) { return value == 255; });
    return isOpaque ? Bytes() : deflated(alpha);
}

static int compressionFor(const ZOV_SAVE_CONTEXT *ctx)
{
    const int wanted = ctx->params.compression;
    const bool suitsJpeg = ctx->sourceType == ZOV_GREY || (ctx->sourceType == ZOV_TRUE_COLOR && !ctx->isCmyk);
    const bool unsuited = (wanted == Group4 && ctx->sourceType != ZOV_BINARY) || (wanted == Jpeg && !suitsJpeg);
    return unsuited || wanted < Uncompressed || wanted > Jpeg ? Deflate : wanted;
}

static int writeBareJpeg(ZOV_STREAM *stream, ZOV_SAVE_CONTEXT *ctx)
{
    const auto metadata = std::exchange(ctx->metadata, nullptr);
    const int status = zovWriteJpeg(stream, ctx);
    ctx->metadata = metadata;
    return status;
}

int ZovPageImage::encode(ZOV_SAVE_CONTEXT *ctx)
{
    width = pointsOf(ctx->width, ctx->xDpi);
    height = pointsOf(ctx->height, ctx->yDpi);
    const bool isIndexed = ctx->sourceType == ZOV_COLORS, isRgb = ctx->sourceType == ZOV_TRUE_COLOR;
    colorSpace = isIndexed ? indexedColorSpace(ctx) : isRgb ? "/DeviceRGB" : "/DeviceGray";
    decode = isIndexed ? "[0 255]" : isRgb ? "[0 1 0 1 0 1]" : "[0 1]";
    bitsPerComponent = ctx->sourceType == ZOV_BINARY ? 1 : 8;

    const int compression = compressionFor(ctx);
    Bytes rows;
    if (compression != Jpeg || ctx->bitsPerPixel == 32) {
        if (int status = readRows(ctx, ctx->bitsPerPixel, &rows))
            return status;
        alpha = splitAlpha(ctx, rows);
    }
    switch (compression) {
    case Group4:
        filter = "/CCITTFaxDecode";
        filterParameters
            = "<< /K -1 /Columns " + std::to_string(ctx->width) + " /Rows " + std::to_string(ctx->height) + " >>";
        return zovCollect([&](ZOV_STREAM *stream) { return writeGroup4(stream, rows, ctx->width); }, &data);
    case PackBits:
        filter = "/RunLengthDecode";
        return zovCollect(
            [&](ZOV_STREAM *stream) { return writePackBits(stream, rows, rows.size() / ctx->height); }, &data);
    case Lzw:
        filter = "/LZWDecode";
        zovTiffLzwEncode(rows.data(), rows.size(), &data);
        return ZOV_OK;
    case Deflate:
        filter = "/FlateDecode";
        data = deflated(rows);
        return ZOV_OK;
    case Jpeg:
        filter = "/DCTDecode";
        return zovCollect([&](ZOV_STREAM *stream) { return writeBareJpeg(stream, ctx); }, &data);
    default:
        data = std::move(rows);
        return ZOV_OK;
    }
}
