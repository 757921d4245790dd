// Scenes as satellites sent them.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/samples.h"

#include <algorithm>
#include <string>
#include <vector>

// Each line is stored as one record per band, all of the same length, and each record has a
// 32-byte prefix before its samples. The header fields are decimal text at fixed offsets.
static int zovLoadSpot(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int prefix = 32;
    char bytes[256];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    // The fields have no terminator, so just their own characters are copied before conversion.
    const auto numberAt
        = [&bytes](size_t offset, size_t length) { return std::atoi(std::string(bytes + offset, length).c_str()); };
    const bool hasMark = in.be32() == 1 && in.be32() == 0x3FC01212;
    const uint32_t start = in.be32();
    // The size test must stay ahead of numberAt, which reads the buffer directly and would
    // otherwise meet bytes that were never filled.
    if (!hasMark || in.size() != sizeof bytes || (start != 5400 && start != 8640 && start != 10980 && start != 12240)
        || !in.match("A   ") || numberAt(216, 4) != 8 || numberAt(220, 4) != 1 || numberAt(224, 4) != 1)
        return ZOV_NOT_THIS_FORMAT;
    const int record = numberAt(186, 6), bands = numberAt(232, 4), height = numberAt(236, 8), width = numberAt(248, 8);
    if (bands < 1 || width < 1 || width > ZOV_MAX_SIDE || record < width + prefix)
        return ZOV_NOT_THIS_FORMAT;
    // The third band shows best as red. A second or a fourth one is no transparency.
    const int planes = bands > 2 ? 3 : 1;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "SPOT image");
    header.planes = int16_t(planes);
    header.flags = planes > 1 ? ZOV_LINE_REVERSED : 0;
    // Planes follow each other without padding, which is what the line + band * width below counts
    // on.
    header.bytesPerPlane = width;
    ctx->info.holds |= bands > planes ? ZOV_HOLDS_CHANNELS : 0;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int y, uint8_t *line) -> int {
        for (int band = 0; band < planes; ++band) {
            zovSeek(stream, start + (int64_t(y) * bands + band) * record + prefix);
            if (int read = zovReadExactly(stream, line + size_t(band) * width, size_t(width)))
                return read;
        }
        return ZOV_OK;
    });
    zovLoadEnd(ctx);
    return status;
}

static int zovLoadAvhrr(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int dataStart = 1024;
    if (zovReadWordBE(stream) != 0xD5C8 || !zovSeek(stream, 34))
        return ZOV_NOT_THIS_FORMAT;
    const int width = zovReadWordBE(stream), height = zovReadWordBE(stream);
    // Two bytes per sample and nothing behind them: 1024 x 512 needs 1048576 + 1024 = 1049600
    // bytes.
    if (stream->size != int64_t(width) * height * 2 + dataStart)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "AVHRR Image");
    zovReportFileDepth(&header, 16, 1);
    zovSeek(stream, dataStart);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // One buffer serves all lines; the reader over it is made anew for each line so that it starts
    // at the first sample.
    std::vector<uint8_t> row(2 * size_t(width));
    const int status = zovFillLines(ctx, [&](int, uint8_t *line) {
        const int read = zovReadExactly(stream, row.data(), row.size());
        ByteReader in(row.data(), row.size());
        // The shift by 7 spreads 15-bit samples over the 8-bit range: 0x7FFF becomes 255 and
        // 0x4000 becomes 128.
        for (int x = 0; x < width; ++x)
            line[x] = uint8_t(in.be16() >> 7);
        return read;
    });
    zovLoadEnd(ctx);
    return status;
}

// The scale and the offset of the samples drop out where the picture is stretched over its own range.
static int zovLoadByuSir(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int blockSize = 512, newestOldHeader = 20;
    uint8_t bytes[blockSize];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    // The index counts 16-bit words from the start of the header, and the value is signed. Each
    // call seeks, so the order of calls does not matter.
    const auto wordAt = [&in](size_t index) {
        in.seek(2 * index);
        return int16_t(in.be16());
    };
    // Headers older than version 20 are one block long. Newer ones give the number in word 40,
    // where anything below 1 counts as 1.
    const int width = wordAt(0), height = wordAt(1),
              blocks = wordAt(4) < newestOldHeader ? 1 : std::max<int>(wordAt(40), 1);
    // The types 1 and 4 are also the sample's size in bytes; every other value is read as 2.
    const int type = wordAt(47), sampleBytes = type == 1 || type == 4 ? type : 2;
    // Data behind the samples is allowed. 100 x 50 samples of 2 bytes behind one block need at
    // least 512 + 10000 = 10512 bytes.
    if (in.size() != blockSize || width < 1 || height < 1
        || stream->size < int64_t(blocks) * blockSize + int64_t(width) * height * sampleBytes)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "BYU SIR");
    // The first line in the file is the lowest of the picture.
    header.origin = ZOV_ORIGIN_BOTTOM;
    zovSeek(stream, int64_t(blocks) * blockSize);
    const bool isReal = sampleBytes == 4;
    return zovLoadStretched(
        stream, ctx, &header, { isReal ? ZovSampleFormat::Real : ZovSampleFormat::Signed, sampleBytes, true });
}

// There is no header at all, so the exact size of 1020 x 1020 = 1040400 bytes is the only sign of
// the format.
static int zovLoadTmSat(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int side = 1020;
    if (stream->size != side * side)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(side, side, 8, "TMSat");
    return zovLoadRawLines(stream, ctx, header);
}

static const ZOV_FORMAT rows[] = {
    { "spot", "SPOT", "dat", 0, zovLoadSpot },
    { "sst", "AVHRR Image", "sst", 0, zovLoadAvhrr },
    { "byusir", "BYU SIR", "sir", 0, zovLoadByuSir },
    { "imi", "TMSat image", "imi", 0, zovLoadTmSat },
};
static const ZovFormatFamily family(rows);
