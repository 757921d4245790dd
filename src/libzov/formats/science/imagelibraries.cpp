// Files of image libraries and charts that lie in them uncompressed.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/samples.h"

#include <algorithm>
#include <vector>

// Loads several unrelated formats whose samples lie in the file uncompressed. Each working loader
// checks its mark and the header's fields, describes the picture in a ZOV_IMAGE_HEADER and leaves
// the copying to common helpers. Some of these do the whole loading; otherwise the code here calls
// zovLoadBegin, puts the lines and closes with zovLoadEnd. The loaders share no state, and the
// table at the end ties them to their names and extensions.
static int zovLoadIm5(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int dataStart = 80, wordSamples = 16;
    uint8_t bytes[dataStart];
    // Reading all 80 bytes also leaves the stream at the first sample, so nothing below has to
    // seek.
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    in.skip(4);
    const uint32_t width = in.le32(), height = in.le32(), planes = in.le32();
    // There is hardly a signature, so the size has to fit.
    if (in.size() != sizeof bytes || bytes[1] != 'i' || width < 1 || width > ZOV_MAX_SIDE || height < 1
        || height > ZOV_MAX_SIDE || planes < 1 || planes > 4
        || uint64_t(stream->size) < uint64_t(width) * height * planes + dataStart)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 8, "Im5");
    header.planes = int16_t(planes);
    header.flags = planes > 1 ? ZOV_LINE_SEPARATE_PLANES : 0;
    // Any other value here means samples of one byte.
    if (bytes[48] != wordSamples) {
        if (int status = zovLoadBegin(ctx, &header))
            return status;
        const int status = zovReadRawLines(stream, ctx, &header);
        zovLoadEnd(ctx);
        return status;
    }
    // This helper is called before zovLoadBegin and its result is returned as it is, so the
    // loading must not be begun or ended here as well.
    if (planes == 1)
        return zovLoadStretched(stream, ctx, &header, { ZovSampleFormat::Unsigned, 2, false });
    zovReportFileDepth(&header, 16, int(planes));
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // One range for all planes keeps the colours.
    const size_t planeSize = size_t(width) * height;
    ZovBuffer samples;
    // The size test above counted one byte a sample, so a file with too few 16-bit samples gets
    // this far and has to be caught by the status. The product is formed in 64 bits.
    int status = zovReadBlock(stream, 2 * uint64_t(planeSize) * planes, &samples);
    if (!status) {
        std::vector<uint8_t> levels(planeSize * planes);
        zovStretchSamples(samples.data(), levels.size(), { ZovSampleFormat::Unsigned, 2, false }, levels.data());
        for (uint32_t plane = 0; plane < planes && !status; ++plane)
            status = zovLoadPutBlock(
                ctx, levels.data() + plane * planeSize, width, int(plane), 0, int(height), 0, int(width));
    }
    zovLoadEnd(ctx);
    return status;
}

static int zovLoadSriSun(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[16];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    // The length is spelled out because the mark contains a zero byte, at which a plain literal
    // would end.
    if (!in.match(std::string_view("srisunim\0", 9)))
        return ZOV_NOT_THIS_FORMAT;
    if (in.u8() != 0)
        return zovLoadRefuse(ctx, "SSI: Data type is not supported!");
    const int bits = in.u8();
    if (in.u8() != 2)
        return ZOV_NOT_THIS_FORMAT;
    const int width = in.be16(), height = in.be16();
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, bits, "SriSun");
    header.flags = bits == 16 ? ZOV_LINE_555 : 0;
    // The fields end at byte 16, but the pixels begin at 256.
    zovSeek(stream, 256);
    return zovLoadRawLines(stream, ctx, header);
}

namespace {

struct FitHeader {
    // Other values may come from the file; the loader then treats the channels as interleaved.
    enum Order : uint32_t { Interleaved = 1, ByLine = 2, ByPlane = 4 };
    uint32_t width, height, channels, order, orientation, colorModel, tileWidth, tileHeight, dataOffset;
};

} // namespace

static int readFitHeader(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, FitHeader *file)
{
    constexpr uint32_t byteSamples = 2;
    uint8_t bytes[76];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    const bool isFirst = in.match("IT01");
    if (!isFirst && !in.match("IT02"))
        return ZOV_NOT_THIS_FORMAT;
    file->width = in.be32();
    file->height = in.be32();
    in.skip(4);
    file->channels = in.be32();
    const uint32_t type = in.be32();
    file->order = in.be32();
    file->orientation = in.be32();
    file->colorModel = in.be32();
    file->tileWidth = in.be32();
    file->tileHeight = in.be32();
    // The two versions differ in this gap alone. The fields before it end at byte 44, so the data
    // offset stands at 52 in the first version and at 72 in the second, whose header fills all 76
    // bytes.
    in.skip(isFirst ? 8 : 28);
    file->dataOffset = in.be32();
    // One check after all the reads catches a header that was cut anywhere.
    if (!in.ok() || file->width < 1 || file->width > ZOV_MAX_SIDE || file->height < 1 || file->height > ZOV_MAX_SIDE
        || file->channels < 1 || file->channels > 4)
        return ZOV_NOT_THIS_FORMAT;
    if (type != byteSamples)
        return zovLoadRefuse(ctx, "FIT : Bad data type !");
    // The loader uses the orientation less 1 as an index into four origins, so nothing outside 1
    // to 4 may pass.
    if (file->orientation < 1 || file->orientation > 4)
        return zovLoadRefuse(ctx, "FIT : Bad orientation !");
    return ZOV_OK;
}

static int64_t roundedUp(uint32_t size, uint32_t unit)
{
    // A side of 100 with tiles of 64 gives 163 / 64 * 64 = 128. A unit of 0 means no tiles and
    // leaves the size alone. The sum is made in 64 bits, where it cannot wrap.
    return unit ? (int64_t(size) + unit - 1) / unit * unit : size;
}

static int zovLoadFit(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    enum : uint32_t { invertedGrey = 1, firstReversed = 9, lastReversed = 10 };
    static constexpr int origins[] = { 0, ZOV_ORIGIN_RIGHT, ZOV_ORIGIN_BOTTOM | ZOV_ORIGIN_RIGHT, ZOV_ORIGIN_BOTTOM };
    FitHeader file;
    if (int status = readFitHeader(stream, ctx, &file))
        return status;
    ZOV_IMAGE_HEADER header = zovImageHeader(int(file.width), int(file.height), 8, "FIT");
    header.origin = int16_t(origins[file.orientation - 1]);
    // A single channel needs no separate planes, so it takes the simpler way of one pass.
    const bool byPlane = file.order == FitHeader::ByPlane && file.channels > 1;
    (file.order == FitHeader::ByPlane || file.order == FitHeader::ByLine ? header.planes : header.components)
        = int16_t(file.channels);
    header.flags = byPlane ? ZOV_LINE_SEPARATE_PLANES : 0;
    if (file.colorModel >= firstReversed && file.colorModel <= lastReversed && file.channels > 1)
        header.flags |= ZOV_LINE_REVERSED;
    if (int status = zovLoadBegin(ctx, &header))
        return status;

    // The file pads rows and planes to whole tiles, and the offsets have to count that padding
    // although it is not read.
    const int64_t paddedWidth = roundedUp(file.width, file.tileWidth),
                  paddedHeight = roundedUp(file.height, file.tileHeight);
    const int64_t channelsInLine = byPlane ? 1 : file.channels;
    int status = ZOV_OK;
    for (int plane = 0; plane < (byPlane ? int(file.channels) : 1) && !status; ++plane) {
        const auto readLine = [&](int y, uint8_t *line) {
            // For 100 x 50 pixels by plane with tiles of 64, the padded plane is 128 x 64, and row
            // 2 of plane 1 starts (64 + 2) * 128 = 8448 bytes into the data.
            const int64_t row = (plane * paddedHeight + y) * paddedWidth * channelsInLine;
            return zovSeek(stream, file.dataOffset + row)
                ? zovReadExactly(stream, line, size_t(file.width * channelsInLine))
                : int(ZOV_READ_ERROR);
        };
        status = zovFillLines(ctx, readLine, plane);
    }
    // Inverted grey is left to the palette; the samples stay as they are.
    zovLoadEnd(ctx, file.colorModel == invertedGrey ? ZOV_PALETTE_INVERTED : 0);
    return status;
}

static int zovLoadAirNav(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr uint32_t longestSide = 16000;
    constexpr int paletteStart = 54;
    if (!zovHasBytesAt(stream, 0, "AN") || !zovSeek(stream, 18))
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t width = zovReadLongLE(stream), height = zovReadLongLE(stream);
    uint8_t entries[256][4], palette[256][3];
    // zovReadExactly gives a status, so anything but 0 is a failure. The 1024 bytes of the palette
    // end at 1078, where the pixels follow, and no further seek is needed.
    if (width < 1 || width > longestSide || height < 1 || height > longestSide || !zovSeek(stream, paletteStart)
        || zovReadExactly(stream, entries, sizeof entries))
        return ZOV_NOT_THIS_FORMAT;
    // Entries have four bytes, of which the first three are kept in the file's order, blue first;
    // the flag given below tells the helper so.
    for (int i = 0; i < 256; ++i)
        std::copy_n(entries[i], 3, palette[i]);
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 8, "Airnav");
    header.origin = ZOV_ORIGIN_BOTTOM;
    // Rows are padded to multiples of four: a width of 101 takes 104 bytes.
    header.bytesPerPlane = int32_t((width + 3) / 4 * 4);
    return zovLoadRawLines(stream, ctx, header, ZOV_PALETTE_BGR, 8, palette);
}

// Nothing tells these files from others, so the next reader gets them.
static int zovLoadComputerEyesRaw(ZOV_STREAM *, ZOV_LOAD_CONTEXT *)
{
    return ZOV_NOT_THIS_FORMAT;
}

// The rows end with the load function: none of these formats names one for saving.
static const ZOV_FORMAT rows[] = {
    { "im5", "IM5 (Visilog)", "im5", ZOV_FORMAT_PROBED, zovLoadIm5 },
    { "ssi", "SriSun", "ssi", ZOV_FORMAT_PROBED, zovLoadSriSun },
    { "fit", "FIT", "fit", ZOV_FORMAT_PROBED, zovLoadFit },
    { "anv", "AirNav", "anv", ZOV_FORMAT_PROBED, zovLoadAirNav },
    { "ce1", "ComputerEyes Raw", "ce1,ce2", ZOV_FORMAT_PROBED, zovLoadComputerEyesRaw },
};
static const ZovFormatFamily family(rows);
