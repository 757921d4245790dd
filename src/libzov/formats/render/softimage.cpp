// Pictures of the animation system Softimage. Colour and alpha lie in packets of their own.
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <vector>

namespace {

// These masks are compared as whole values, so a packet that mixes colour and alpha, such as 0xF0,
// matches neither and zovLoadSoftimage refuses it.
enum Channels { Colors = 0xE0, Alpha = 0x10 };

struct Packet {
    int type, channels;
    // Only the bit of value 2 counts, so types 2 and 3 both mean mixed runs.
    bool isPacked() const { return type & 2; }
};

} // namespace

// One pixel has `size` bytes and lies `step` bytes behind the one before it.
static int readMixedRuns(FILE *file, int width, int size, int step, uint8_t *out)
{
    for (int x = 0; x < width;) {
        const int code = getc_unlocked(file);
        if (code == EOF)
            return ZOV_READ_ERROR;
        // Codes 0 to 127 announce code + 1 separate pixels, codes 129 to 255 one pixel that is
        // repeated. Code 2 means 3 pixels, code 130 means 3 copies.
        int count = code < 128 ? code + 1 : code - 127;
        if (code == 128) {
            // Code 128 puts the length into the next two bytes, high byte first. A count of zero
            // or less skips the loop below, and the next code read meets the end of the file.
            const int high = getc_unlocked(file);
            count = high * 256 + getc_unlocked(file); // negative at the end of the file
        }
        uint8_t pixel[3];
        // The test of x keeps a run that is longer than the rest of the line from writing behind
        // it.
        for (int i = 0; i < count && x < width; ++i, ++x) {
            // A repeated pixel is read once, at i == 0, and stays in the buffer for its other
            // copies.
            if ((code < 128 || i == 0) && fread_unlocked(pixel, 1, size_t(size), file) != size_t(size))
                return ZOV_READ_ERROR;
            std::copy_n(pixel, size, out + size_t(x) * step);
        }
    }
    return ZOV_OK;
}

static int readPacketLine(ZOV_STREAM *stream, const Packet &packet, int width, int step, uint8_t *line)
{
    const int size = packet.channels == Colors ? 3 : 1;
    // Alpha is the fourth byte of a pixel. That byte exists because the caller makes pixels four
    // bytes wide as soon as one packet holds alpha.
    uint8_t *target = line + (packet.channels == Colors ? 0 : 3);
    if (packet.isPacked())
        return readMixedRuns(stream->file, width, size, step, target);
    std::vector<uint8_t> row(size_t(width) * size);
    const int status = zovReadExactly(stream, row.data(), row.size());
    for (int x = 0; x < width; ++x)
        std::copy_n(row.data() + size_t(x) * size, size, target + size_t(x) * step);
    return status;
}

static int zovLoadSoftimage(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr size_t mostPackets = 4;
    uint8_t bytes[104];
    // The header is exactly 104 bytes long, so after this read the stream stands at the first
    // packet description.
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    // The tag follows 4 opening bytes, a float of 4 and a comment of 80, which makes 88.
    in.seek(88);
    if (in.size() < 92 || !in.match("PICT")
        || (bytes[0] != 0x53 && bytes[1] != 0x80 && bytes[2] != 0xF6 && bytes[2] != 0x34))
        return ZOV_NOT_THIS_FORMAT;
    const int width = in.be16(), height = in.be16();
    in.skip(4);
    const int fields = in.be16();
    if (!in.ok())
        return ZOV_READ_ERROR;
    if (fields != 0 && fields != 3)
        return zovLoadRefuse(ctx, "Softimage : Bad number of fields !");
    std::vector<Packet> packets;
    // The first byte of a description says whether another one follows. It starts as 1 to enter
    // the loop, and the limit ends a chain that never stops.
    for (uint8_t packet[4] = { 1 }; packet[0] == 1 && packets.size() < mostPackets;) {
        if (zovReadExactly(stream, packet, sizeof packet))
            return ZOV_READ_ERROR;
        packets.push_back({ packet[2], packet[3] });
    }
    const auto has = [&packets](auto test) { return std::any_of(packets.begin(), packets.end(), test); };
    if (has([](const Packet &packet) { return packet.channels != Colors && packet.channels != Alpha; }))
        return zovLoadRefuse(ctx, "Softimage : Unknown channel type !");
    const int samples = has([](const Packet &packet) { return packet.channels == Alpha; }) ? 4 : 3;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8 * samples, "Softimage");
    // This entry only describes the picture; readPacketLine decides for each packet how it is
    // read.
    if (has([](const Packet &packet) { return packet.isPacked(); }))
        header.compression = ZOV_COMPRESSION_RLE;
    // A comment that fills all 80 bytes has no closing zero, hence the bounded length.
    if (bytes[8])
        zovAddComment(ctx, reinterpret_cast<char *>(bytes + 8), int(strnlen(reinterpret_cast<char *>(bytes + 8), 80)));
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // The packets of one line lie behind each other before the next line begins, so they must be
    // read in the order of their descriptions.
    const int status = zovFillLines(ctx, [&](int, uint8_t *line) {
        for (const Packet &packet : packets) {
            if (int read = readPacketLine(stream, packet, width, samples, line))
                return read;
        }
        return int(ZOV_OK);
    });
    zovLoadEnd(ctx);
    return status;
}

// The parameters match those of writeMixedRuns, so that the saver can pick either one through a
// single pointer.
static void writePixels(ZOV_STREAM *stream, const uint8_t *pixels, int count, int size, int step)
{
    for (int i = 0; i < count; ++i)
        zovWrite(pixels + size_t(i) * step, size_t(size), stream);
}

static void writeMixedRuns(ZOV_STREAM *stream, const uint8_t *pixels, int width, int size, int step)
{
    constexpr int longestGroup = 128, longestRun = 65535;
    // Compares pixel x with its right neighbour, so x + 1 must still lie within the line.
    const auto isSame = [&](int x) {
        return std::equal(pixels + size_t(x) * step, pixels + size_t(x) * step + size, pixels + size_t(x + 1) * step);
    };
    for (int x = 0; x < width;) {
        const uint8_t *start = pixels + size_t(x) * step;
        int count = 1;
        if (x + 1 < width && isSame(x)) {
            while (count < longestRun && x + count < width && isSame(x + count - 1))
                ++count;
            // Runs of 2 to 128 become codes 129 to 255. A run of 300 is written as 128, then 0x01
            // 0x2C.
            zovWriteByte(count > longestGroup ? longestGroup : 127 + count, stream);
            if (count > longestGroup)
                zovWriteWordBE(uint16_t(count), stream);
            writePixels(stream, start, 1, size, step);
        } else {
            // A group ends before a pixel that equals its neighbour, which leaves that pair to the
            // next run. For A B C C this gives a group of two and a run of two. The last pixel has
            // no neighbour to compare with and joins the group.
            while (count < longestGroup && x + count < width && (x + count + 1 == width || !isSame(x + count)))
                ++count;
            zovWriteByte(count - 1, stream);
            writePixels(stream, start, count, size, step);
        }
        x += count;
    }
}

static int zovSaveSoftimage(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->sourceType != ZOV_TRUE_COLOR)
        return ZOV_TYPE_NOT_WRITABLE;
    if (!zovSidesFitIn16Bits(ctx))
        return ZOV_BAD_ARGUMENT;
    const int samples = ctx->bitsPerPixel == 32 ? 4 : 3;
    const bool isPacked = ctx->params.compression != 0;
    ZOV_SAVE_HEADER header = zovSaveHeader(8 * samples);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        constexpr std::string_view comment = "Created by Lumora";
        zovWriteString(stream, "\x53\x80\xF6\x34");
        zovWriteFloatBE(2.5f, stream);
        zovWrite(comment.data(), comment.size(), stream);
        // Fills the comment to 80 bytes, which puts the tag at 88, where the loader looks for it.
        zovWriteZeros(80 - int(comment.size()), stream);
        zovWriteString(stream, "PICT");
        zovWriteWordBE(uint16_t(ctx->width), stream);
        zovWriteWordBE(uint16_t(ctx->height), stream);
        zovWriteFloatBE(1, stream);
        zovWriteWordBE(3, stream);
        zovWriteZeros(2, stream);
        for (const int channels : { Colors, Alpha }) {
            if (channels == Colors || samples == 4) {
                // The first value is 1 only if alpha follows. A packed picture with alpha gets 1 8
                // 2 0xE0 and 0 8 2 0x10.
                for (const int value : { int(channels == Colors && samples == 4), 8, isPacked ? 2 : 0, channels })
                    zovWriteByte(value, stream);
            }
        }
        const auto write = isPacked ? writeMixedRuns : writePixels;
        return zovForEachLine(ctx, header, [&](const uint8_t *line) {
            // Colour goes before alpha in each line, as the descriptions above announce it.
            write(stream, line, ctx->width, 3, samples);
            if (samples == 4)
                write(stream, line + 3, ctx->width, 1, samples);
            return ZOV_OK;
        });
    });
}

static const ZOV_FORMAT rows[] = {
    { "soft", "Softimage", "pic,si", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadSoftimage, zovSaveSoftimage,
        zovTrueColorAlphaSaveTypes },
};
static const ZovFormatFamily family(rows);
