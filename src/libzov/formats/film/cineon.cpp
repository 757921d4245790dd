// Film scans in the format before DPX. Its numbers are all big-endian.
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <ctime>
#include <vector>

namespace {

constexpr uint32_t magic = 0x802A5FD7;
constexpr size_t headerSize = 2048;

// The values are those of the file's own byte at 680, so their order must not change.
enum Interleave { ByPixel, ByLine, ByChannel };

struct CineonFile {
    // `storedChannels` is what the file says; `channels` is the part of it that is loaded, at most
    // 4.
    int width = 0, height = 0, channels = 0, storedChannels = 0;
    int bits = 0, interleave = 0, packing = 0;
    int64_t dataOffset = 0;

    // Bytes behind a small pixel that fill it up to a byte, a half word or a word
    int pixelPadding() const
    {
        // Packing 1 and 2 fill up to a byte, 3 and 4 to a half word, 5 and 6 to a word. One sample
        // of 8 bits with packing 5 takes 4 bytes, of which 3 are padding.
        const int size = bits * storedChannels, unit = packing > 4 ? 32 : packing > 2 ? 16 : 8;
        // Pixels of 16 bits or more get no padding, so three channels of 8 bits follow each other
        // directly whatever the packing says.
        if (size >= 16 || packing < 1 || packing > 6)
            return 0;
        return (size + unit - 1) / unit * (unit / 8) - (size + 7) / 8;
    }
};

} // namespace

// Takes the depth and the measures from the first channel's description only, and supposes that
// the others agree. Any number out of range means "not this format", not a damaged file.
static int readHeader(ByteReader &in, int64_t fileSize, CineonFile *file)
{
    if (in.be32() != magic)
        return ZOV_NOT_THIS_FORMAT;
    file->dataOffset = in.be32();
    if (file->dataOffset >= fileSize || in.be32() < 1024 || in.size() < headerSize)
        return ZOV_NOT_THIS_FORMAT;
    in.seek(193);
    file->storedChannels = in.u8();
    in.skip(4);
    file->bits = in.u8();
    in.skip(1);
    // Kept unsigned until they are checked, so that a value above the range of int can't turn
    // negative and slip past the upper limit.
    const uint32_t width = in.be32(), height = in.be32();
    in.seek(680);
    file->interleave = in.u8();
    file->packing = in.u8();
    if (file->bits < 1 || file->bits > 16 || width < 1 || width > ZOV_MAX_SIDE || height < 1 || height > ZOV_MAX_SIDE
        || !file->storedChannels)
        return ZOV_NOT_THIS_FORMAT;
    file->width = int(width);
    file->height = int(height);
    file->channels = std::min(file->storedChannels, 4);
    return ZOV_OK;
}

// Fields that are empty or unknown are left out. The offsets count from the start of the file, and
// each helper seeks for itself, so the order of the calls only sets the order of the texts.
static void addInfoTexts(ByteReader &in, ZOV_LOAD_CONTEXT *ctx)
{
    const auto addText = [&](const char *name, size_t offset, size_t size) {
        // Filled with zeros and longer than the longest field, so a text that uses its whole field
        // still ends in a zero.
        char text[201] = {};
        in.seek(offset);
        in.read(text, size);
        if (text[0])
            zovAddInfoText(ctx, name, text);
    };
    // All ones stand for what nobody knows.
    constexpr uint32_t unknownByte = 0xFF, unknownNumber = 0xFFFFFFFF;
    const auto numberAt = [&in](size_t offset) {
        in.seek(offset);
        return in.be32();
    };
    const auto addNumber = [ctx](const char *name, uint32_t value, uint32_t unknown) {
        if (value != unknown)
            zovAddInfoInt(ctx, name, int(value));
    };
    const auto addReal = [&](const char *name, size_t offset) {
        const uint32_t bits = numberAt(offset);
        float value;
        std::memcpy(&value, &bits, sizeof value);
        // Infinity and NaN count as unknown, and a field of all ones is a NaN too.
        if (std::isfinite(value))
            zovAddInfoDouble(ctx, name, double(value));
    };
    addText("FileName", 32, 100);
    addText("CreationDate", 132, 12);
    addText("CreationTime", 144, 12);
    addNumber("XOffset", numberAt(712), unknownNumber);
    addNumber("YOffset", numberAt(716), unknownNumber);
    addText("ImageFilename", 720, 100);
    addText("CreationDate", 820, 12);
    addText("CreationTime", 832, 12);
    addText("InputDevice", 844, 64);
    addText("InputDeviceModelNumber", 908, 32);
    addText("InputDeviceSerialNumber", 940, 32);
    addReal("xInputDevicePitch", 972);
    addReal("yInputDevicePitch", 976);
    addReal("InputDeviceGamma", 980);
    in.seek(1024);
    const uint32_t maker = in.u8(), film = in.u8(), perforation = in.u8();
    // `count` is read without a seek: numberAt has left the reader at byte 1032, right behind the
    // prefix.
    const uint32_t prefix = numberAt(1028), count = in.be32();
    if (maker != unknownByte && film != unknownByte && perforation != unknownByte && prefix != unknownNumber
        && count != unknownNumber) {
        char text[64];
        // Maker and film type are printed as characters and the prefix is split before its last
        // four digits. E, K, 123456, 789 and 5 give "EK12 3456 789 +5".
        std::snprintf(text, sizeof text, "%c%c%02u %04u %u +%u", int(maker), int(film), prefix / 10000, prefix % 10000,
            count, perforation);
        zovAddInfoText(ctx, "Keycode", text);
    }
    // Zero counts as unknown here, so a header whose film fields are merely blank isn't taken for
    // one with metadata.
    if ((maker && maker != unknownByte) || (film && film != unknownByte) || (prefix && prefix != unknownNumber)
        || (count && count != unknownNumber))
        ctx->account.addMetadata();
    addNumber("FilmManufacturingId", maker, unknownByte);
    addNumber("FilmType", film, unknownByte);
    addNumber("PerfOffset", perforation, unknownByte);
    addNumber("KeycodePrefix", prefix, unknownNumber);
    addNumber("KeycodeCount", count, unknownNumber);
    addText("Format", 1036, 30);
}

// Ten bits a sample: from the top of each word; a single channel from its low end.
static int readTenBits(ZOV_STREAM *stream, const CineonFile &file, int samples, int perPixel, uint8_t *out)
{
    if (file.channels == 1) {
        for (int i = 0; i < samples; i += 3) {
            // The lowest two bits of the word are filler. The first sample lies above them and the
            // third at the top, and the 2 in the shift below keeps the upper eight of the ten
            // bits.
            const uint32_t word = zovReadLongBE(stream) >> 2;
            for (int j = 0; j < std::min(3, samples - i); ++j)
                out[i + j] = uint8_t(word >> (10 * j + 2));
        }
        return zovBytesLeft(stream) >= 0 && !std::feof(stream->file) ? ZOV_OK : ZOV_READ_ERROR;
    }
    uint64_t buffer = 0;
    int available = 0;
    for (int i = 0; i < samples; ++i) {
        // A new pixel starts in a new word if fewer than 8 bits are left. Three channels use 30 of
        // 32 bits, so the last 2 are dropped. Within a pixel the rest is kept: a fourth channel
        // takes those 2 bits and 8 of the next word.
        if (i % perPixel == 0 && available < 8)
            available = 0;
        if (available < 10) {
            buffer = buffer << 32 | zovReadLongBE(stream);
            available += 32;
        }
        // The unread bits are the lowest `available` ones, so this takes the upper eight of the
        // next ten; the cast drops the used bits above them. With 32 available the shift is 24,
        // with 22 it is 14.
        out[i] = uint8_t(buffer >> (available - 8));
        available -= 10;
    }
    return std::feof(stream->file) ? ZOV_READ_ERROR : ZOV_OK;
}

// Handles the depths that have no way of their own, bit by bit from the top. Each pixel starts on
// a whole byte, and its padding lies behind it.
static int readOtherBits(ZOV_STREAM *stream, const CineonFile &file, int samples, int perPixel, uint8_t *out)
{
    const int pixelBytes = (file.bits * perPixel + 7) / 8, padding = file.pixelPadding();
    std::vector<uint8_t> line(size_t(samples / perPixel) * (pixelBytes + padding));
    // A short read is reported only at the end. The line began as zeros, so what is missing comes
    // out as 0.
    const int status = zovReadExactly(stream, line.data(), line.size());
    for (int i = 0; i < samples; ++i) {
        const uint8_t *pixel = line.data() + size_t(i / perPixel) * (pixelBytes + padding);
        uint32_t value = 0;
        for (int bit = i % perPixel * file.bits, end = bit + file.bits; bit < end; ++bit)
            value = value << 1 | (pixel[bit / 8] >> (7 - bit % 8) & 1);
        // Scales the full range to 0 to 255: for 12 bits, 4095 gives 255 and 2048 gives 127. At 16
        // bits the product still fits into 32 bits.
        out[i] = uint8_t(value * 255 / ((1u << file.bits) - 1));
    }
    return status;
}

static int zovLoadCineon(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[headerSize];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    CineonFile file;
    if (int status = readHeader(in, stream->size, &file))
        return status;
    // Done before zovLoadBegin, so the texts are there even if that ends the load.
    addInfoTexts(in, ctx);
    ZOV_IMAGE_HEADER header = zovImageHeader(file.width, file.height, 8, "Kodak Cineon");
    if (file.interleave == ByPixel)
        header.components = int16_t(file.channels);
    else
        header.planes = int16_t(file.channels);
    if (file.interleave == ByChannel && file.channels > 1)
        header.flags = ZOV_LINE_SEPARATE_PLANES;
    if (file.bits > 8)
        zovReportFileDepth(&header, file.bits, file.channels);
    if (int status = zovLoadBegin(ctx, &header))
        return status;

    zovSeek(stream, file.dataOffset);
    const int perPixel = file.interleave == ByPixel ? file.channels : 1;
    const int samples = file.width * (file.interleave == ByChannel ? 1 : file.channels);
    // Some programs fill lines of whole bytes up to words.
    const int64_t filledLine = (int64_t(samples) + 3) / 4 * 4;
    // Nothing in the header tells the filling, so the size of the data must match it exactly. Five
    // pixels of three channels are 15 bytes, filled up to 16; the file must then hold 16 bytes for
    // each line.
    const bool isFilled = file.bits == 8 && !file.pixelPadding() && file.interleave == ByPixel
        && stream->size - file.dataOffset == filledLine * file.height;
    int status = ZOV_OK;
    // Separate channels lie one behind the other, so each plane takes a pass over all lines, and
    // the stream simply reads on between them.
    for (int plane = 0; plane < (file.interleave == ByChannel ? file.channels : 1) && !status; ++plane) {
        status = zovFillLines(
            ctx,
            [&](int, uint8_t *line) {
                if (file.bits == 8 && !file.pixelPadding()) {
                    const int read = zovReadExactly(stream, line, size_t(samples));
                    zovSkip(stream, isFilled ? filledLine - samples : 0);
                    return read;
                }
                return file.bits == 10 ? readTenBits(stream, file, samples, perPixel, line)
                                       : readOtherBits(stream, file, samples, perPixel, line);
            },
            plane);
    }
    zovLoadEnd(ctx);
    return status;
}

namespace {

// Writes big-endian fields one behind the other. Nothing seeks, so the place of a field follows
// from the lengths of all those before it.
class CineonWriter {
public:
    explicit CineonWriter(ZOV_STREAM *stream)
        : stream(stream)
    {
    }

    void longs(std::initializer_list<uint32_t> values)
    {
        for (const uint32_t value : values)
            zovWriteLongBE(value, stream);
    }
    void reals(std::initializer_list<float> values)
    {
        for (const float value : values)
            zovWriteFloatBE(value, stream);
    }
    void bytes(std::initializer_list<int> values)
    {
        for (const int value : values)
            zovWriteByte(value, stream);
    }
    // Cut so that a zero stays behind it
    void text(std::string_view value, size_t size)
    {
        value = value.substr(0, size - 1);
        zovWrite(value.data(), value.size(), stream);
        zeros(int(size - value.size()));
    }
    void zeros(int count) { zovWriteZeros(count, stream); }

private:
    // Borrowed: the writer doesn't close it.
    ZOV_STREAM *stream;
};

} // namespace

// The fields must add up to headerSize, 2048 bytes, because the pixels are written right behind
// them and the data offset in the first line of fields says so.
static void writeHeader(ZOV_STREAM *stream, const ZOV_SAVE_CONTEXT *ctx, std::string_view fileName, int channels)
{
    constexpr float unknown = 2139095040.0f;
    char date[12] = {}, time[16] = {};
    const std::time_t now = std::time(nullptr);
    std::tm local = {};
    localtime_r(&now, &local);
    std::strftime(date, sizeof date, "%Y:%m:%d", &local);
    std::strftime(time, sizeof time, "%H:%M:%S+10", &local);
    const auto width = uint32_t(ctx->width), height = uint32_t(ctx->height);
    // Counted in 64 bits, as the product can exceed the 32-bit field it goes into; there it is cut
    // to the largest value.
    const uint64_t size = headerSize + uint64_t(width) * height * uint64_t(channels);

    CineonWriter out(stream);
    out.longs({ magic, headerSize, 1024, 1024, 0, uint32_t(std::min<uint64_t>(size, UINT32_MAX)) });
    out.text("V4.5", 8);
    out.text(fileName, 100);
    out.text(date, 12);
    out.text(time, 12);
    out.zeros(36);
    out.bytes({ 0, channels, 0, 0 });
    // Three descriptions of 28 bytes each, with the five blank ones below making eight. readHeader
    // takes depth and measures from the first.
    for (int channel = 0; channel < 3; ++channel) {
        out.bytes({ 0, channel + 1, 8, 0 });
        out.longs({ width, height });
        out.reals({ 0, 0, 255, 2 });
    }
    out.zeros(5 * 28);
    out.reals({ unknown, unknown, unknown, unknown, unknown, unknown, unknown, unknown });
    out.zeros(200 + 28);
    // These land at bytes 680 and 681, where readHeader looks for interleave and packing. Packing
    // 5 adds no padding to pixels of 24 or 32 bits.
    out.bytes({ ByPixel, 5, 0, 0 });
    out.zeros(8 + 20 + 8);
    out.text(fileName, 100);
    out.text(date, 12);
    out.text(time, 12);
    out.zeros(64 + 32 + 32);
    out.reals({ 166.67f, 166.67f, 1 });
    out.zeros(40);
    // Fills the film fields from byte 1024 on with all ones, which addInfoTexts reads as unknown.
    out.longs({ 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF });
    out.zeros(32);
    out.longs({ 255 });
    out.reals({ unknown });
    out.text("none", 32);
    // Brings the header from byte 1108 to 2048.
    out.zeros(200 + 740);
}

static int zovSaveCineon(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->sourceType != ZOV_TRUE_COLOR)
        return ZOV_TYPE_NOT_WRITABLE;
    // The fourth channel is written only if the source has 32 bits for each pixel. The header and
    // the raw lines must agree on this number.
    const int channels = ctx->bitsPerPixel == 32 ? 4 : 3;
    ZOV_SAVE_HEADER header = zovSaveHeader(8 * channels);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        writeHeader(stream, ctx, zovFileNameOf(*source), channels);
        return zovWriteRawLines(stream, ctx, header);
    });
}

static const ZOV_FORMAT rows[] = {
    { "cin", "Kodak Cineon", "cin", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadCineon, zovSaveCineon,
        zovTrueColourSaveTypes },
};
static const ZovFormatFamily family(rows);
