/*
 * Turns samples of up to 8 bytes into 8-bit levels. zovLoadStretched reads all samples as one
 * block, lets zovStretchSamples find their range and spread them over 0 to 255, and hands the
 * levels over in one piece. zovReadHighBytes needs no range, so it works line by line and keeps
 * one byte of each pair.
 */
#include "libzov/formats/common/samples.h"

#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <cmath>
#include <vector>

static double sampleAt(ByteReader &in, const ZovSampleFormat &format)
{
    const uint64_t bits = format.bytes == 1 ? in.u8()
        : format.bytes == 2                 ? in.u16()
        : format.bytes == 4                 ? in.u32()
                                            : in.u64();
    if (format.kind == ZovSampleFormat::Real && format.bytes == 8) {
        double value;
        std::memcpy(&value, &bits, sizeof value);
        return value;
    }
    if (format.kind == ZovSampleFormat::Real) {
        float value;
        const auto half = uint32_t(bits);
        std::memcpy(&value, &half, sizeof value);
        return double(value);
    }
    // The shifts carry the sign up: for 2 bytes the shift is 48, and 0xFFFE comes back as -2.
    const int shift = 64 - 8 * format.bytes;
    return format.kind == ZovSampleFormat::Signed ? double(int64_t(bits << shift) >> shift) : double(bits);
}

void zovStretchSamples(
    const void *samples, size_t count, const ZovSampleFormat &format, uint8_t *levels, double lowestStart)
{
    ByteReader in(samples, count * size_t(format.bytes));
    in.setBigEndian(format.isBigEndian);
    // With `lowestStart` 0, samples from 100 to 200 keep 0 as black, so 100 becomes 127; with the
    // default 1e300 it becomes 0.
    double lowest = lowestStart, highest = -1e300;
    while (!in.atEnd()) {
        const double value = sampleAt(in, format);
        // One NaN or infinity would spoil the range for the whole picture.
        if (std::isfinite(value)) {
            lowest = std::min(lowest, value);
            highest = std::max(highest, value);
        }
    }
    // Negative when no sample was finite; then all levels become 0.
    const double range = highest - lowest;
    in.seek(0);
    for (size_t i = 0; i < count; ++i) {
        const double level = range > 0 ? (sampleAt(in, format) - lowest) * 255 / range : 0;
        // NaN fails both comparisons and gives 0; infinities end at 255 or 0.
        levels[i] = uint8_t(level >= 255 ? 255 : level > 0 ? level : 0);
    }
}

int zovReadHighBytes(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const ZOV_IMAGE_HEADER &header, ZovHighByte highByte)
{
    std::vector<uint8_t> row(2 * size_t(header.bytesPerPlane));
    const size_t high = highByte == ZovHighByte::Second;
    return zovFillLines(ctx, [&](int, uint8_t *line) {
        const int status = zovReadExactly(stream, row.data(), row.size());
        for (size_t i = 0; i < row.size() / 2; ++i)
            line[i] = row[2 * i + high];
        return status;
    });
}

int zovLoadStretched(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header, const ZovSampleFormat &format,
    double lowestStart)
{
    zovReportFileDepth(header, 8 * format.bytes, 1);
    const int64_t start = zovTell(stream);
    const uint64_t count = uint64_t(std::max(header->width, 0)) * uint64_t(std::max(header->height, 0));
    // Tested before memory is taken for the samples. Mere information is still given for a file
    // that is cut short.
    if (!ctx->infoOnly && count * uint64_t(format.bytes) > uint64_t(std::max<int64_t>(stream->size - start, 0)))
        return ZOV_READ_ERROR;
    if (int status = zovLoadBegin(ctx, header))
        return status;
    ZovBuffer samples;
    int status = zovReadBlock(stream, count * uint64_t(format.bytes), &samples);
    if (!status) {
        std::vector<uint8_t> levels(count);
        zovStretchSamples(samples.data(), count, format, levels.data(), lowestStart);
        status = zovLoadPutBlock(ctx, levels.data(), size_t(header->width), 0, 0, header->height, 0, header->width);
    }
    zovLoadEnd(ctx);
    return status;
}
