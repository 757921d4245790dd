// Grey pictures of laboratories: the confocal microscope's, and values as text.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/samples.h"

#include <algorithm>
#include <string>

// Loads and saves grey pictures with a fixed 76-byte header, and saves grey values as lines of
// text. The loader checks the header against the stream's size, picks one of the pictures by index
// and reads it as bytes or as the high bytes of 16-bit samples. Both savers take 8-bit grey and
// produce their output inside the callback given to zovSaveWith.
constexpr int longestSide = 15999;

static int zovLoadBioRad(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int headerSize = 76, identifier = 12345;
    uint8_t bytes[headerSize];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    const int width = in.le16(), height = in.le16(), images = in.le16();
    in.seek(14);
    const int inBytes = in.le16();
    in.seek(54);
    // The size test counts one byte a sample, so for 16-bit pictures it is a lower bound.
    if (in.le16() != identifier || width < 1 || width > longestSide || height < 1 || height > longestSide || !images
        || inBytes > 1 || stream->size < int64_t(images) * width * height + headerSize)
        return ZOV_NOT_THIS_FORMAT;
    ctx->imageCount = images;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "Biorad");
    const size_t rowBytes = size_t(width) * (inBytes ? 1 : 2);
    if (!inBytes)
        zovReportFileDepth(&header, 16, 1);
    // Notes follow the pictures.
    ctx->account.addGap(stream, headerSize + int64_t(images) * height * int64_t(rowBytes), stream->size);
    // An index past the end gives the last picture: 5 of 3 becomes the third. Offsets are 64 bits
    // wide, as many large pictures exceed an int.
    zovSeek(stream, headerSize + int64_t(std::min(ctx->imageIndex, images - 1)) * height * int64_t(rowBytes));
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // Samples are little-endian, so the second byte of each pair is the high one.
    const int status
        = inBytes ? zovReadRawLines(stream, ctx, &header) : zovReadHighBytes(stream, ctx, header, ZovHighByte::Second);
    zovLoadEnd(ctx);
    return status;
}

static int zovSaveBioRad(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->sourceType != ZOV_GREY)
        return ZOV_TYPE_NOT_WRITABLE;
    if (!zovSidesAreUpTo(longestSide, ctx))
        return ZOV_BAD_ARGUMENT;
    ZOV_SAVE_HEADER header = zovSaveHeader(8);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        // The fields must land where the loader looks: 6 + 8 bytes put the sample flag at 14, 38
        // zeros put the identifier at 54, and 20 more complete the 76.
        zovWriteWordLE(uint16_t(ctx->width), stream);
        zovWriteWordLE(uint16_t(ctx->height), stream);
        zovWriteWordLE(1, stream);
        zovWriteZeros(8, stream);
        zovWriteWordLE(1, stream);
        zovWriteZeros(38, stream);
        zovWriteWordLE(12345, stream);
        zovWriteZeros(20, stream);
        return zovWriteRawLines(stream, ctx, header);
    });
}

static int zovSaveCsv(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->sourceType != ZOV_GREY)
        return ZOV_TYPE_NOT_WRITABLE;
    ZOV_SAVE_HEADER header = zovSaveHeader(8);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        return zovForEachLine(ctx, header, [&](const uint8_t *line) {
            std::string text;
            // The separator stands between values only, so three samples give "0, 128, 255" and a
            // line end.
            for (int x = 0; x < ctx->width; ++x)
                text += std::to_string(line[x]) + (x + 1 < ctx->width ? ", " : "\n");
            return zovWrite(text.data(), text.size(), stream) ? ZOV_OK : ZOV_WRITE_ERROR;
        });
    });
}

static const ZOV_FORMAT rows[] = {
    { "biorad", "Bio-Rad confocal", "pic", ZOV_FORMAT_TELLS_ALL, zovLoadBioRad, zovSaveBioRad, zovGreySaveTypes },
    { "csv", "CSV", "csv", 0, nullptr, zovSaveCsv, zovGreySaveTypes },
};
static const ZovFormatFamily family(rows);
