/*
 * Turns a described page of fax codes into a picture. zovLoadFaxPage fetches the codes from the
 * page's offset and passes them to zovLoadFaxCodes, which callers with codes in memory use
 * directly. A page of known height is decoded straight into the bitmap that zovLoadBegin prepared;
 * one of height 0 is decoded into a buffer first, because the image header needs the number of
 * lines. Both ways run the CCITT decoder of the TIFF code through zovDecodeFaxLines.
 */
#include "libzov/formats/fax/faxpage.h"

#include "libzov/formats/common/lines.h"
#include "libzov/formats/tiff/ccitt.h"

constexpr int mostLines = 4300, mostColumns = 0xFFFF; // of a page that doesn't tell its height

int zovDecodeFaxLines(const uint8_t *codes, size_t size, const ZovFaxPage &page, uint8_t *lines, int stride, int count,
    bool *ended, int *soundLines)
{
    int sound;
    ZOV_TIFF_CONTEXT state = {};
    state.rowWidth = page.width;
    state.bytesPerRow = stride;
    state.compression = page.isGroup4 ? TiffCompression::Group4 : TiffCompression::Group3;
    state.fillOrder = page.lowBitFirst ? 2 : 1;
    // The lowest bit of the TIFF T4Options tells two-dimensional coding, so the bool can be stored
    // as it is.
    state.t4Options = page.isTwoDimensional;
    *ended = false;
    if (zovFaxInitState(&state))
        return 0;
    const int decoded = zovFaxDecodePage(codes, size, lines, count, &state, ended, soundLines ? soundLines : &sound);
    zovFaxFreeState(&state);
    return decoded;
}

static ZOV_IMAGE_HEADER headerOf(const ZovFaxPage &page, const char *description)
{
    ZOV_IMAGE_HEADER header = zovImageHeader(page.width, page.height, 1, description);
    header.xDpi = page.xDpi;
    header.yDpi = page.yDpi;
    header.compression = int16_t(page.isGroup4 ? ZOV_COMPRESSION_CCITT_G4
            : page.isTwoDimensional            ? ZOV_COMPRESSION_CCITT_G3_2D
                                               : ZOV_COMPRESSION_CCITT_G3);
    return header;
}

static int loadOfUnknownHeight(
    ZOV_LOAD_CONTEXT *ctx, const uint8_t *codes, size_t size, ZovFaxPage page, const char *description)
{
    if (page.width < 1 || page.width > mostColumns)
        return ZOV_CORRUPT;
    const int stride = (page.width + 7) / 8;
    ZovBuffer lines;
    // At most 8192 * 4300 bytes, some 35 million, thanks to the check of the width above.
    if (!lines.allocate(uint64_t(stride) * mostLines))
        return ZOV_NO_MEMORY;
    bool ended;
    int soundLines = 0;
    page.height = zovDecodeFaxLines(codes, size, page, lines.data(), stride, mostLines, &ended, &soundLines);
    // Of 100 lines, 51 must be sound; 50 aren't enough. A page without lines is turned down as
    // well.
    if (page.isUnmarked && 2 * soundLines <= page.height)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = headerOf(page, description);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovLoadPutBlock(ctx, lines.data(), stride, 0, 0, page.height, 0, page.width);
    zovLoadEnd(ctx, page.isInverted ? ZOV_PALETTE_INVERTED : 0);
    return status;
}

int zovLoadFaxCodes(
    ZOV_LOAD_CONTEXT *ctx, const uint8_t *codes, size_t size, const ZovFaxPage &page, const char *description)
{
    if (!page.height)
        return loadOfUnknownHeight(ctx, codes, size, page, description);
    ZOV_IMAGE_HEADER header = headerOf(page, description);
    // When only the header is wanted, zovLoadFaxPage passes no codes, so there is no size to weigh
    // the measures against.
    if (!ctx->infoOnly && !zovIsPlausible(header, int64_t(size)))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    bool ended;
    const int lines
        = zovDecodeFaxLines(codes, size, page, zovLoadDirectRow(ctx, 0), ctx->bitmap.bytesPerLine, page.height, &ended);
    // What a page that ended early has left is paper.
    if (ended)
        std::memset(ctx->bitmap.data + size_t(lines) * ctx->bitmap.bytesPerLine, 0xFF,
            size_t(page.height - lines) * ctx->bitmap.bytesPerLine);
    zovLoadEnd(ctx, page.isInverted ? ZOV_PALETTE_INVERTED : 0);
    if (int status = zovLoadProgress(ctx, page.height))
        return status;
    // Fewer lines than promised are fine if the codes themselves ended the page. Otherwise the
    // codes broke off, and the lines decoded so far stay in the bitmap.
    return ended || lines == page.height ? ZOV_OK : ZOV_READ_ERROR;
}

int zovLoadFaxPage(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const ZovFaxPage &page, const char *description)
{
    ZovBuffer codes;
    // A known height means that a header was recognized, so missing codes are a damaged file and
    // not a foreign one.
    if (!zovSeek(stream, page.offset) || zovBytesLeft(stream) <= 0)
        return page.height ? ZOV_READ_ERROR : ZOV_NOT_THIS_FORMAT;
    // A page of unknown height can't take this way, as its lines must be counted first.
    if (ctx->infoOnly && page.height)
        return zovLoadFaxCodes(ctx, nullptr, 0, page, description);
    if (int status = zovReadRest(stream, &codes))
        return status;
    return zovLoadFaxCodes(ctx, codes.data(), codes.size(), page, description);
}
