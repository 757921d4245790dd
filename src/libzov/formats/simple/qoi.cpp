// The Quite OK Image Format.
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <array>

namespace {

// Decodes QOI pictures row by row from chunks held in memory. The loader checks the header, cuts
// off the end marker and lets one QoiDecoder fill all rows from top to bottom. The decoder must
// live through all of them, because the last pixel, the table of seen pixels and an unfinished run
// carry over from row to row.
class QoiDecoder {
public:
    explicit QoiDecoder(ByteReader chunks)
        : in(chunks)
    {
    }

    int readLine(uint8_t *line, int width, int channels)
    {
        for (int x = 0; x < width; ++x) {
            // Counts the pixels still owed to a run; readChunk() sets it anew. A run value of 4
            // gives this pixel and four more.
            if (repeats-- == 0)
                readChunk();
            line = std::copy_n(pixel.data(), channels, line);
        }
        return in.ok() ? ZOV_OK : ZOV_READ_ERROR;
    }

private:
    void add(int red, int green, int blue)
    {
        // The casts wrap modulo 256: 1 - 2 gives 255. Alpha stays.
        pixel = { uint8_t(pixel[0] + red), uint8_t(pixel[1] + green), uint8_t(pixel[2] + blue), pixel[3] };
    }

    void readChunk()
    {
        enum { Index, Difference, Luma, Run, Rgb = 0xFE, Rgba = 0xFF };
        const int code = in.u8(), kind = code >> 6, value = code & 63;
        repeats = 0;
        // Tested first, since these two codes also have the top bits of a run.
        if (code >= Rgb) {
            in.read(pixel.data(), code == Rgba ? 4 : 3);
        } else if (kind == Index) {
            pixel = seen[value];
        } else if (kind == Difference) {
            add((value >> 4) - 2, (value >> 2 & 3) - 2, (value & 3) - 2);
        } else if (kind == Luma) {
            const int green = value - 32, others = in.u8();
            // Red and blue are relative to green: 0xA5 0x9A adds 5 to green, 6 to red and 7 to
            // blue.
            add(green - 8 + (others >> 4), green, green - 8 + (others & 15));
        } else {
            repeats = value;
        }
        // Runs are entered too, so one at the very start puts opaque black in slot 53.
        seen[(pixel[0] * 3 + pixel[1] * 5 + pixel[2] * 7 + pixel[3] * 11) % 64] = pixel;
    }

    ByteReader in;
    std::array<uint8_t, 4> pixel = { 0, 0, 0, 255 }, seen[64] = {};
    int repeats = 0;
};

} // namespace

static int zovReadQoi(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr size_t endMarkerSize = 8;
    uint8_t bytes[14];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    if (!in.match("qoif"))
        return ZOV_NOT_THIS_FORMAT;
    const int width = int(in.be32()), height = int(in.be32()), channels = in.u8(), colorSpace = in.u8();
    if ((channels != 3 && channels != 4) || colorSpace > 1 || int64_t(width) * height >= 400000000
        || zovBytesLeft(stream) < int64_t(endMarkerSize))
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8 * channels, "QOI");
    if (int status = zovLoadBegin(ctx, &header))
        return status;

    ZovBuffer chunks;
    int status = zovReadBlock(stream, zovBytesLeft(stream) - endMarkerSize, &chunks);
    QoiDecoder decoder(ByteReader(chunks.data(), chunks.size()));
    if (!status)
        status = zovFillLines(ctx, [&](int, uint8_t *line) { return decoder.readLine(line, width, channels); });
    zovLoadEnd(ctx);
    return status;
}

static const ZOV_FORMAT rows[] = {
    { "qoi", "Quite OK Image Format", "qoi", ZOV_FORMAT_TELLS_ALL, zovReadQoi },
};
static const ZovFormatFamily family(rows);
