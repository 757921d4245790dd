// Video frames without a header, and the iPod's thumbnails, which are such frames or JPEG.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/sharedreaders.h"

#include <algorithm>
#include <vector>

namespace {

// Turns bare video frames into RGB and writes them back as packed rows. The size comes from the
// parameters, from a known file length or, for thumbnails, from a list of sizes. Packed frames go
// through readUyvy(), planar ones through a template that reads all three planes first. Thumbnails
// are tried as JPEG before they are taken for packed frames.
struct FrameSize {
    // Two pixels share four bytes; 720 x 480 gives 691200.
    int64_t packedBytes() const { return int64_t(2) * width * height; }

    int width, height;
};

// Fields: all even rows, then all odd ones.
enum class RowOrder { Fields, Progressive };

} // namespace

static int readUyvy(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, FrameSize size, RowOrder order, const char *description)
{
    if (size.width <= 0 || size.width > ZOV_MAX_SIDE || zovBytesLeft(stream) < size.packedBytes())
        return ZOV_NOT_THIS_FORMAT;
    // Chroma belongs to pairs of pixels, so an odd width is rounded up.
    ZOV_IMAGE_HEADER header = zovImageHeader(size.width + size.width % 2, size.height, 24, description);
    header.colorModel = ZOV_MODEL_YUV16;
    if (int status = zovLoadBegin(ctx, &header))
        return status;

    const int64_t start = zovTell(stream);
    // With a width of 41, 82 bytes are read into 84, and the last two keep the neutral 128.
    std::vector<uint8_t> row(2 * header.width, 128);
    const int status = zovFillLines(ctx, [&](int line, uint8_t *buffer) {
        // The last row of an odd height belongs to no pair and lies behind both fields.
        const bool inFields = order == RowOrder::Fields && line < size.height / 2 * 2;
        zovSeek(stream, start + int64_t(2) * size.width * (inFields ? line / 2 + line % 2 * (size.height / 2) : line));
        const int read = zovReadExactly(stream, row.data(), 2 * size.width);
        zovYuv422ToRgb(row.data(), buffer, header.width);
        return read;
    });
    zovLoadEnd(ctx);
    return status;
}

static int zovReadYuv16(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    zovSeek(stream, ctx->params.rawOffset);
    return readUyvy(stream, ctx, { ctx->params.rawWidth, ctx->params.rawHeight }, RowOrder::Fields, "YUV 16Bits");
}

static int zovReadYuv16Interleaved(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    static const FrameSize standard[] = { { 360, 240 }, { 360, 288 }, { 352, 480 }, { 360, 480 }, { 480, 480 },
        { 528, 480 }, { 544, 480 }, { 640, 480 }, { 704, 480 }, { 720, 480 }, { 720, 486 }, { 720, 512 }, { 352, 576 },
        { 360, 576 }, { 480, 576 }, { 528, 576 }, { 544, 576 }, { 640, 576 }, { 704, 576 }, { 720, 576 }, { 720, 608 },
        { 1280, 720 }, { 1280, 1080 }, { 1440, 1080 }, { 1920, 1080 } };
    const FrameSize given = { ctx->params.rawWidth, ctx->params.rawHeight };
    if (given.width <= 0 || given.height <= 0)
        return ZOV_NOT_THIS_FORMAT;
    // A file length that matches a standard size exactly overrides both the given size and the
    // offset: 829440 bytes are read as 720 x 576.
    const auto found = std::find_if(std::begin(standard), std::end(standard),
        [stream](const FrameSize &size) { return size.packedBytes() == stream->size; });
    const bool isStandard = found != std::end(standard);
    zovSeek(stream, isStandard ? 0 : ctx->params.rawOffset);
    return readUyvy(stream, ctx, isStandard ? *found : given, RowOrder::Progressive, "YUV 16Bits Interleaved");
}

// One chroma sample stands for Across x Down pixels.
template <int Across, int Down>
static int zovReadYuvPlanar(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int width = ctx->params.rawWidth, height = ctx->params.rawHeight;
    // Rounded down, so odd sizes leave a last row or column without chroma of its own.
    const int64_t chromaWidth = width / Across, chromaHeight = height / Down;
    const int64_t lumaSize = int64_t(width) * height, chromaSize = chromaWidth * chromaHeight;
    if (chromaWidth <= 0 || chromaHeight <= 0 || std::max(width, height) > ZOV_MAX_SIDE
        || !zovSeek(stream, ctx->params.rawOffset) || zovBytesLeft(stream) < lumaSize + 2 * chromaSize)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width + width % 2, height, 24,
        Down == 2         ? "YUV 4:1:1"
            : Across == 2 ? "YUV 4:2:2"
                          : "YUV 4:4:4");
    header.colorModel = ZOV_MODEL_YCBCR;
    if (int status = zovLoadBegin(ctx, &header))
        return status;

    ZovBuffer planes;
    // Each row needs bytes from three distant places, hence the single block.
    int status = zovReadBlock(stream, lumaSize + 2 * chromaSize, &planes);
    const auto convertRow = [&](int line, uint8_t *buffer) {
        const uint8_t *luma = planes.data() + int64_t(line) * width;
        const uint8_t *chroma
            = planes.data() + lumaSize + std::min<int64_t>(line / Down, chromaHeight - 1) * chromaWidth;
        for (int x = 0; x < header.width; ++x) {
            const int64_t column = std::min<int64_t>(x / Across, chromaWidth - 1);
            // The column added to an odd width repeats the last luma sample. The second chroma
            // plane follows the first directly.
            zovYuvToRgbPixel(buffer + 3 * x, luma[std::min(x, width - 1)], chroma[column], chroma[chromaSize + column]);
        }
        return ZOV_OK;
    };
    if (!status)
        status = zovFillLines(ctx, convertRow);
    zovLoadEnd(ctx);
    return status;
}

static int zovReadIpodJpeg(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr uint32_t jfif = 0x4A464946;
    uint32_t lastFour = 0;
    // Slides over the file one byte at a time, so the mark is found at any offset.
    for (int c; lastFour != jfif && (c = getc_unlocked(stream->file)) != EOF;)
        lastFour = lastFour << 8 | uint32_t(c);
    // In a JFIF file the mark ends ten bytes after the start of the picture: two markers of two
    // bytes, a length of two and the mark itself.
    return lastFour == jfif && zovSkip(stream, -10) ? zovReadJpeg(stream, ctx, "Ithumb", 0) : ZOV_NOT_THIS_FORMAT;
}

static int zovReadIpodThumb(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int status = zovReadIpodJpeg(stream, ctx);
    // Any other status lets the file be tried as a bare frame.
    if (status == ZOV_OK || status == ZOV_INFO_ONLY || status == ZOV_ABORTED)
        return status;
    // From large to small, so the largest frame that fits in the file is taken. The search for
    // JPEG has moved the stream, hence the seek to the start.
    for (const FrameSize size : { FrameSize{ 1024, 576 }, { 720, 480 }, { 176, 220 }, { 130, 88 }, { 41, 30 } }) {
        if (stream->size >= size.packedBytes() && zovSeek(stream, 0))
            return readUyvy(stream, ctx, size, RowOrder::Fields, "IThumb");
    }
    return status;
}

// Studio range, with 16 bits of fraction that are carried along the row. The chroma of a pair is
// weighted 1, 2, 1 over the pixel before it and its own two.
static void convertToUyvy(const uint8_t *rgb, int width, uint8_t *out)
{
    int u = 0, v = 0, y = 0, uOdd = 0, vOdd = 0;
    const auto weigh = [](const uint8_t *pixel, int red, int green, int blue) {
        return red * pixel[0] + green * pixel[1] + blue * pixel[2];
    };
    const auto nextLuma = [&](const uint8_t *pixel) {
        // The fraction left over from one pixel goes into the next, so rounding errors don't add
        // up along the row. White gives 255 * 56284 >> 16 = 219, plus 16 is 235.
        y = weigh(pixel, 16829, 33039, 6416) + (y & 0xFFFF);
        return uint8_t((y >> 16) + 16);
    };
    for (int pair = 0; pair < width / 2; ++pair, rgb += 6) {
        // Each set of chroma weights adds up to 0, so greys give exactly 128. The weights of the
        // odd pixel are about half of these.
        u = uOdd + weigh(rgb, -4853, -9530, 14383) + (u & 0xFFFF);
        v = vOdd + weigh(rgb, 14386, -12046, -2340) + (v & 0xFFFF);
        // The odd pixel's share is also kept for the next pair, where it counts as the pixel
        // before. The first pair has none and adds 0.
        u += uOdd = weigh(rgb + 3, -2426, -4765, 7191);
        v += vOdd = weigh(rgb + 3, 7193, -6023, -1170);
        *out++ = uint8_t((u >> 16) + 128);
        *out++ = nextLuma(rgb);
        *out++ = uint8_t((v >> 16) + 128);
        *out++ = nextLuma(rgb + 3);
    }
}

template <RowOrder Order>
static int writeUyvy(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->sourceType != ZOV_TRUE_COLOR)
        return ZOV_TYPE_NOT_WRITABLE;
    ZOV_SAVE_HEADER header = zovSaveHeader(24);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) -> int {
        const int half = ctx->height / 2;
        std::vector<uint8_t> row(2 * size_t(ctx->width));
        for (int i = 0; i < (Order == RowOrder::Fields ? 2 * half : ctx->height); ++i) {
            if (int status = zovSaveGetLines(ctx, Order == RowOrder::Fields ? i % half * 2 + i / half : i, 1))
                return status;
            convertToUyvy(header.lineBuffer, ctx->width, row.data());
            zovWrite(row.data(), row.size(), stream);
        }
        return ZOV_OK;
    });
}

static const ZOV_FORMAT rows[] = {
    { "uyvy", "YUV 16Bits", "yuv,qtl,uyvy", 0, zovReadYuv16, writeUyvy<RowOrder::Fields>, zovRgb24SaveTypes },
    { "uyvyi", "YUV 16Bits Interleaved", "yuv,qtl,uyvy", 0, zovReadYuv16Interleaved, writeUyvy<RowOrder::Progressive>,
        zovRgb24SaveTypes },
    { "yuv411", "YUV 4:1:1", "yuv,qtl", 0, zovReadYuvPlanar<2, 2> },
    { "yuv422", "YUV 4:2:2", "yuv,qtl", 0, zovReadYuvPlanar<2, 1> },
    { "yuv444", "YUV 4:4:4", "yuv,qtl", 0, zovReadYuvPlanar<1, 1> },
    { "thmb", "IPod thumb", "ithmb", 0, zovReadIpodThumb },
};
static const ZovFormatFamily family(rows);
