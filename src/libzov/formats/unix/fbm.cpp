// Fuzzy bitmaps: a header of decimal numbers, then plane after plane.
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <string>

// Reads a 256-byte header of fixed-width decimal fields, a colour table stored channel after
// channel, and pixels of one byte each. The fields are taken in file order, so the calls of the
// number helper must keep their sequence. Positions are worked out from the header and sought for
// each table and row, which passes over padding. Planes are handed on one by one, and the first
// failure ends the loop.
static int zovReadFbm(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    char bytes[256];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    // A blank or negative field becomes 0 and an oversized one INT32_MAX, so the sizes below can't
    // be negative.
    const auto number = [&in](size_t size) {
        std::string digits(size, '\0');
        in.read(digits.data(), size);
        return int(std::clamp<long long>(std::strtoll(digits.c_str(), nullptr, 10), 0, INT32_MAX));
    };
    if (!in.match("%bitmap") || !in.skip(1))
        return ZOV_NOT_THIS_FORMAT;
    const int width = number(8), height = number(8), planes = number(8), bits = number(8), physicalBits = number(8);
    // The colour field counts the bytes of all three channels: 768 means 256 colours.
    const int rowLength = number(12), planeLength = number(12), colors = number(12) / 3;
    if (!in.seek(sizeof bytes))
        return ZOV_READ_ERROR;
    if (planes != 1 && planes != 3 && planes != 4)
        return zovLoadRefuse(ctx, "FBM : Invalid number of planes !");
    if (bits < 1 || bits > 8)
        return zovLoadRefuse(ctx, "FBM : Invalid number of bits !");
    if (physicalBits != 1 && physicalBits != 8)
        return zovLoadRefuse(ctx, "FBM : Invalid number of physbits !");

    uint8_t palette[256][3] = {};
    for (int channel = 0; channel < 3; ++channel) {
        zovSeek(stream, int64_t(sizeof bytes) + int64_t(channel) * colors);
        for (int i = 0; i < std::min(colors, 256); ++i)
            palette[i][channel] = uint8_t(getc_unlocked(stream->file));
    }
    // With several planes the table is not used, but its bytes still count in the start of the
    // pixels.
    const bool mapped = planes == 1 && colors;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height,
        mapped           ? zovBitsForColors(colors)
            : planes > 1 ? 8
                         : bits,
        "Fuzzy Bitmap");
    header.planes = int16_t(planes);
    header.origin = ZOV_ORIGIN_BOTTOM;
    header.flags = planes > 1 ? ZOV_LINE_SEPARATE_PLANES : ZOV_LINE_BYTE_PER_PIXEL;
    if (int status = zovLoadBegin(ctx, &header))
        return status;

    // A row length below the width, or 0, falls back to the width. With width 10 and row length
    // 12, 10 bytes are read and 2 passed over.
    const int64_t rowStep = std::max(rowLength, width), planeStep = std::max<int64_t>(planeLength, rowStep * height);
    int status = ZOV_OK;
    for (int plane = 0; plane < planes && !status; ++plane) {
        const int64_t start = int64_t(sizeof bytes) + 3 * int64_t(colors) + plane * planeStep;
        const auto readRow = [&](int line, uint8_t *buffer) {
            return zovSeek(stream, start + line * rowStep) ? zovReadExactly(stream, buffer, width) : ZOV_READ_ERROR;
        };
        status = zovFillLines(ctx, readRow, plane);
    }
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, mapped ? palette : nullptr);
    return status;
}

static const ZOV_FORMAT rows[] = {
    { "fbm", "Fuzzy bitmap", "fbm,cbm", ZOV_FORMAT_PROBED, zovReadFbm },
};
static const ZovFormatFamily family(rows);
