// Samples without a header. Their size and layout come from the parameters.
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <string>
#include <vector>

namespace {

// Reads and writes bare samples whose size, order and layout come from the parameters. Reading
// seeks to the offset, then goes to grey samples, to packed 16-bit colour or, through
// channelsOf(), to colour channels; all but the packed kind end in readSamples(). Writing builds
// its header from the same channel table and adjusts each row in place before it goes out.
enum RawColorType { Rgb, Bgr, Rgba, Abgr, Argb, Cmy, Cmyk, Rgb555, Grey = 10 };
enum RawLayout { Interleaved, RowSeparate, PlaneSeparate };

struct RawChannels {
    const char *name;
    int count;
    uint32_t flags;
    ZovColorModel model = ZOV_MODEL_RGB;
};

} // namespace

static RawChannels channelsOf(int colorType)
{
    // Indexed by RawColorType, so the order must match from Rgb to Cmyk. Other values fall back to
    // RGB.
    static const RawChannels types[] = { { "RGB", 3, 0 }, { "BGR", 3, ZOV_LINE_REVERSED }, { "RGBA", 4, 0 },
        { "ABGR", 4, ZOV_LINE_REVERSED }, { "ARGB", 4, ZOV_LINE_ARGB },
        { "CMY", 3, ZOV_LINE_CMYK_INVERTED, ZOV_MODEL_CMY }, { "CMYK", 4, ZOV_LINE_CMYK_INVERTED, ZOV_MODEL_CMYK } };
    return types[colorType >= Rgb && colorType <= Cmyk ? colorType : Rgb];
}

// Only the most significant byte of deeper samples is kept.
static int readSamples(
    ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header, int channels, int sampleSize)
{
    const ZOV_LOAD_PARAMS &params = ctx->params;
    // Divides the bytes left instead of multiplying the size. 100 x 50 pixels of three 16-bit
    // channels need 30000 bytes, which gives 5000 here.
    if (zovBytesLeft(stream) / channels / sampleSize < int64_t(params.rawWidth) * params.rawHeight)
        return ZOV_NOT_THIS_FORMAT;
    if (sampleSize > 1)
        zovReportFileDepth(header, 8 * sampleSize, channels);
    if (int status = zovLoadBegin(ctx, header))
        return status;

    const int passes = header->flags & ZOV_LINE_SEPARATE_PLANES ? channels : 1;
    // Holds one row as stored: at a width of 100 with three 16-bit channels, 600 bytes, or 200
    // when each plane is read in its own pass.
    std::vector<uint8_t> row(size_t(header->width) * channels / passes * sampleSize);
    const auto readRow = [&](int, uint8_t *line) {
        const int status = zovReadExactly(stream, row.data(), row.size());
        // Byte order 1 puts the most significant byte last, so 16-bit samples are picked at 1, 3,
        // 5 and so on; otherwise at 0, 2, 4. With single bytes both start at 0.
        for (size_t at = params.rawByteOrder == 1 ? sampleSize - 1 : 0; at < row.size(); at += sampleSize)
            *line++ = row[at];
        return status;
    };
    int status = ZOV_OK;
    for (int plane = 0; plane < passes && !status; ++plane)
        status = zovFillLines(ctx, readRow, plane);
    zovLoadEnd(ctx);
    return status;
}

static int readPackedColor(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    ZOV_IMAGE_HEADER header = zovImageHeader(ctx->params.rawWidth, ctx->params.rawHeight, 16, "Raw");
    header.flags = ctx->params.rawColorType == Rgb555 ? ZOV_LINE_555 : ZOV_LINE_565;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovReadRawLines(stream, ctx, &header);
    zovLoadEnd(ctx);
    return status;
}

static int zovReadRawColor(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const ZOV_LOAD_PARAMS &params = ctx->params;
    // Colour of 16 bits is taken as packed pixels before the channels and layout are looked at.
    if (params.rawBitsPerPixel == 16)
        return readPackedColor(stream, ctx);
    const RawChannels channels = channelsOf(params.rawColorType);
    const bool separate = params.rawLayout == RowSeparate || params.rawLayout == PlaneSeparate;
    const std::string layout = !separate  ? "Interleaved"
        : params.rawLayout == RowSeparate ? "Row separate"
                                          : "Plane separate";
    ZOV_IMAGE_HEADER header = zovImageHeader(params.rawWidth, params.rawHeight, separate ? 8 : 8 * channels.count,
        ("Raw " + std::string(channels.name) + " (" + layout + ')').c_str());
    header.planes = int16_t(separate ? channels.count : 1);
    // Row separate also has several planes but lacks this flag, so readSamples() reads the
    // channels of a row together in one pass.
    header.flags = channels.flags | (params.rawLayout == PlaneSeparate ? ZOV_LINE_SEPARATE_PLANES : 0);
    header.colorModel = int16_t(channels.model);
    // 48 and 64 bits are three and four channels of two bytes. The colour type, not this number,
    // decides how many channels there are.
    return readSamples(stream, ctx, &header, channels.count, params.rawBitsPerPixel >= 48 ? 2 : 1);
}

static int zovReadRaw(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const ZOV_LOAD_PARAMS &params = ctx->params;
    const int bits = params.rawBitsPerPixel;
    // Both branches below read from the current position and count the bytes left from it.
    if (!zovSeek(stream, params.rawOffset))
        return ZOV_NOT_THIS_FORMAT;
    // 8 bits are grey whatever the colour type says; 16 and 32 are grey only when it asks for
    // that.
    if (bits != 8 && !(params.rawColorType == Grey && (bits == 16 || bits == 32)))
        return zovReadRawColor(stream, ctx);
    ZOV_IMAGE_HEADER header = zovImageHeader(params.rawWidth, params.rawHeight, 8, "Raw Grey");
    return readSamples(stream, ctx, &header, 1, bits / 8);
}

// Inks are written as their complements, 255 for none: that is R, G, B and no black.
static ZOV_SAVE_HEADER saveHeaderFor(const ZOV_SAVE_CONTEXT *ctx)
{
    // The colour type applies to true colour alone. Palette pictures are fetched as 24 bits and
    // become grey in zovWriteRaw().
    if (ctx->sourceType != ZOV_TRUE_COLOR)
        return zovSaveHeader(ctx->sourceType == ZOV_COLORS ? 24 : 8);
    const RawChannels channels = channelsOf(ctx->params.rawColorType);
    const bool byRows = ctx->params.rawLayout == RowSeparate;
    ZOV_SAVE_HEADER header = zovSaveHeader(byRows ? 8 : 8 * channels.count,
        channels.flags & (byRows ? ZOV_LINE_REVERSED : ZOV_LINE_REVERSED | ZOV_LINE_ARGB));
    header.planes = int16_t(byRows ? channels.count : 1);
    return header;
}

static int zovWriteRaw(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    ZOV_SAVE_HEADER header = saveHeaderFor(ctx);
    const bool mapped = ctx->sourceType == ZOV_COLORS,
               withBlack = ctx->sourceType == ZOV_TRUE_COLOR && ctx->params.rawColorType == Cmyk;
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        // Fills the space before the samples, so reading with the same offset finds them.
        zovWriteZeros(ctx->params.rawOffset, stream);
        return zovForEachLine(ctx, header, [&](uint8_t *line) {
            // The weights add up to 256, so white stays 255. Working in place is possible because
            // x doesn't pass 3 * x, and no unread pixel is overwritten.
            for (int x = 0; mapped && x < ctx->width; ++x)
                line[x] = uint8_t((77 * line[3 * x] + 150 * line[3 * x + 1] + 29 * line[3 * x + 2]) >> 8);
            // Black has its own plane behind the other three when rows are separate, and is every
            // fourth byte otherwise.
            for (int x = 0; withBlack && x < ctx->width; ++x)
                line[header.planes > 1 ? 3 * header.bytesPerPlane + x : 4 * x + 3] = 255;
            // A row turned to grey fills just the first width bytes of its buffer.
            return zovWrite(line, mapped ? ctx->width : header.planes * header.bytesPerPlane, stream) ? ZOV_OK
                                                                                                      : ZOV_WRITE_ERROR;
        });
    });
}

static const ZOV_FORMAT rows[] = {
    { "raw", "Raw", "raw,gry,grey", 0, zovReadRaw, zovWriteRaw, zovKolorRawSaveTypes },
    { "rawe", "Raw", "rawraw,gry,grey", 0, zovReadRaw, zovWriteRaw },
};
static const ZovFormatFamily family(rows);
