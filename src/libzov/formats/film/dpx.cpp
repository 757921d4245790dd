// Film scans as the motion picture engineers' standard has them, with 8 bits a sample on the screen.
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <vector>

namespace {

enum Descriptor { Rgb = 50, Rgba = 51, Abgr = 52, CbYCrY = 100, CbYCr = 102, CbYCrPacked = 160 };
enum Packing { Unfilled = 0, PaddingLow = 1, PaddingHigh = 2 };

// Offsets count from the start of the file. A text may be 200 bytes at most, since addText reads
// it into 201 zeros and needs the last one to end the string.
struct TextField {
    const char *name;
    int offset, size;
};

// readHeader fills all but lineBytes, which zovLoadDpx sets once the file's size has shown how far
// apart the lines lie. From then on the line decoders only read it.
struct DpxFile {
    ByteReader header;
    bool isBigEndian = false;
    int64_t dataOffset = 0;
    int width = 0, height = 0;
    int descriptor = 0, bits = 0, packing = 0, encoding = 0;
    uint32_t lowCode = 0, highCode = 0;
    size_t lineBytes = 0;

    // Samples a pixel has in the output, not in the file: CbYCrY stores two a pixel, yet counts as
    // three because decodeYCbCr turns it into RGB.
    int samples() const
    {
        return descriptor == Rgb || descriptor == CbYCrY || descriptor == CbYCr || descriptor == CbYCrPacked ? 3
            : descriptor == Rgba || descriptor == Abgr                                                       ? 4
                                                                                                             : 1;
    }
    bool isYCbCr() const { return descriptor == CbYCrY || descriptor == CbYCr || descriptor == CbYCrPacked; }
};

// The words of a line, in the file's byte order.
class WordReader {
public:
    WordReader(const uint8_t *line, size_t size, bool isBigEndian)
        : in(line, size)
    {
        in.setBigEndian(isBigEndian);
    }

    uint32_t word() { return in.u32(); }
    uint32_t halfWord() { return in.u16(); }

    // Samples that fill the words from their low end, and go on in the next.
    uint32_t packed(int bits)
    {
        // With ten bits the first word gives three samples and leaves 2 bits. The fourth sample
        // takes those as its low end and the lowest 8 bits of the next word above them, so the
        // rest must be kept between calls.
        if (available < bits) {
            buffer |= uint64_t(in.u32()) << available;
            available += 32;
        }
        const auto value = uint32_t(buffer & ((1u << bits) - 1));
        buffer >>= bits;
        available -= bits;
        return value;
    }

private:
    ByteReader in;
    uint64_t buffer = 0;
    int available = 0;
};

} // namespace

static int readHeader(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZovBuffer *bytes, DpxFile *file)
{
    constexpr uint64_t withoutIndustry = 1664, withIndustry = 2048;
    char mark[4];
    if (zovRead(mark, 1, sizeof mark, stream) != sizeof mark
        || (std::string_view(mark, 4) != "SDPX" && std::string_view(mark, 4) != "XPDS") || !zovSeek(stream, 0))
        return ZOV_NOT_THIS_FORMAT;
    if (zovReadBlock(stream, std::min<uint64_t>(uint64_t(stream->size), withIndustry), bytes))
        return ZOV_READ_ERROR;
    ByteReader &in = file->header = ByteReader(bytes->data(), bytes->size());
    in.setBigEndian(mark[0] == 'S');
    file->isBigEndian = in.isBigEndian();
    const auto longAt = [&in](size_t offset) {
        in.seek(offset);
        return in.u32();
    };
    file->dataOffset = longAt(4);
    if (file->dataOffset >= stream->size)
        return ZOV_NOT_THIS_FORMAT;
    if (in.size() < withoutIndustry
        || (longAt(28) && in.size() < withIndustry && file->dataOffset >= int64_t(withIndustry)))
        return ZOV_READ_ERROR;
    // From here the reads follow each other without a seek, so each skip counts: width is at 772,
    // the low code at 784, the high code at 792, the descriptor at 800. Only the first element's
    // description is read.
    in.seek(770);
    const int elements = in.u16();
    if (elements > 4)
        return zovLoadRefuse(ctx, "DPX : Number Of Channels not supported !");
    ctx->info.holds |= elements > 1 ? ZOV_HOLDS_CHANNELS : 0;
    const uint32_t width = in.u32(), height = in.u32();
    in.skip(4);
    file->lowCode = in.u32();
    in.skip(4);
    file->highCode = in.u32();
    in.skip(4);
    file->descriptor = in.u8();
    in.skip(2);
    file->bits = in.u8();
    file->packing = in.u16();
    file->encoding = in.u16();
    if (file->bits < 1 || file->bits > 16 || width < 1 || width > ZOV_MAX_SIDE || height < 1 || height > ZOV_MAX_SIDE)
        return ZOV_NOT_THIS_FORMAT;
    file->width = int(width);
    file->height = int(height);
    return file->encoding ? zovLoadRefuse(ctx, "DPX : Run-length encoding not supported !") : int(ZOV_OK);
}

static void addInfoTexts(DpxFile &file, ZOV_LOAD_CONTEXT *ctx)
{
    static constexpr TextField withComments[] = { { "Date", 136, 24 }, { "Creator", 160, 100 }, { "Project", 260, 200 },
        { "Copyright", 460, 200 }, { "Description", 820, 32 }, { "imageFilename", 1432, 100 },
        { "dateTimeCreated", 1532, 24 }, { "inputDeviceName", 1556, 32 }, { "inputDeviceSerialNumber", 1588, 32 } };
    static constexpr TextField always[] = { { "Filename", 36, 100 }, { "CreationDate", 136, 24 },
        { "Creator", 160, 100 }, { "Project", 260, 200 }, { "Copyright", 460, 200 } };
    static constexpr TextField numbers[]
        = { { "xOffset", 1408, 4 }, { "yOffset", 1412, 4 }, { "xOrignalSize", 1424, 4 }, { "yOrignalSize", 1428, 4 } };
    ByteReader &in = file.header;
    const auto addText = [&](const TextField &field) {
        char text[201] = {};
        in.seek(size_t(field.offset));
        in.read(text, size_t(field.size));
        if (text[0] && uint8_t(text[0]) != 0xFF)
            zovAddInfoText(ctx, field.name, text);
    };
    if (ctx->params.flags & ZOV_LOAD_COMMENT) {
        for (const TextField &field : withComments)
            addText(field);
        for (const TextField &field : numbers) {
            in.seek(size_t(field.offset));
            const uint32_t value = in.u32();
            // All bits set marks a number that was not filled in, as DpxWriter::unset writes it.
            if (value != 0xFFFFFFFF)
                zovAddInfoInt(ctx, field.name, int(value));
        }
    }
    for (const TextField &field : always)
        addText(field);
    in.seek(28);
    const bool hasIndustry = in.u32() && in.size() >= 2048;
    // Project, copyright and description; then the film's key code, the frame's name and the slate
    for (const size_t text : { 260, 460, 820, 1670, 1732, 1764 }) {
        in.seek(text);
        const int first = in.u8();
        if (first && first != 0xFF && (text < 1664 || hasIndustry))
            ctx->account.addMetadata();
    }
    in.seek(32);
    if (const uint32_t userData = in.u32(); userData != 0xFFFFFFFF)
        ctx->account.addUnknown(userData);
    in.seek(1920);
    const uint32_t time = hasIndustry ? in.u32() : 0;
    if (time && time != 0xFFFFFFFF) {
        char text[16];
        // Each hex digit is one digit of the time, so it is printed in hex: 0x01023015 gives
        // 01:02:30:15.
        std::snprintf(
            text, sizeof text, "%02x:%02x:%02x:%02x", time >> 24, time >> 16 & 255, time >> 8 & 255, time & 255);
        zovAddInfoText(ctx, "SMPTE time code", text);
        ctx->account.addMetadata();
    }
}

static uint8_t clampToByte(double level)
{
    // The clamp comes first because converting a double outside a byte's range is undefined. The
    // cast cuts the fraction off.
    return uint8_t(std::clamp(level, 0.0, 255.0));
}

static void zovYuvToRgbScaled(
    uint8_t *out, int y, int cb, int cr, int centre, uint32_t referenceLow, uint32_t referenceHigh)
{
    // Codes 64 and 940 mean video levels: y = 64 becomes 16 and then 0, y = 940 becomes 235, then
    // 219 * 1.164 = 254.9, stored as 254. The integer divisions drop the low bits before the
    // colours are mixed.
    if (referenceLow == 64 && referenceHigh == 940) {
        const double luma = (y * 256 / 1024 - 16) * 1.164;
        const int blue = cb * 256 / 1024 - 128, red = cr * 256 / 1024 - 128;
        out[0] = clampToByte(luma + 1.793 * red);
        out[1] = clampToByte(luma - 0.534 * red - 0.213 * blue);
        out[2] = clampToByte(luma + 2.115 * blue);
        return;
    }
    // Here the full range counts, and 0.25 brings ten bits to eight: with neutral chroma 1023
    // gives 255.75, stored as 255.
    out[0] = clampToByte((y + 1.1398 * (cr - centre)) * 0.25);
    out[1] = clampToByte((y - 0.336453 * (cb - centre) - 0.698195 * (cr - centre)) * 0.25);
    out[2] = clampToByte((y + 1.732445 * (cb - centre)) * 0.25);
}

// Three samples of ten bits in each word, in the order of 4:2:2.
static void decodeSharedChroma(const DpxFile &file, WordReader words, bool fromLowEnd, uint8_t *out)
{
    // The last pixel of an odd width needs the chroma of its whole pair: at width 5 it reads
    // samples 8, 9 and 10, one more than 2 * 5 would hold.
    std::vector<int> samples(2 * size_t(file.width) + 4);
    uint32_t word = 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        const int place = 10 * int(i % 3);
        if (place == 0)
            word = words.word();
        // Either way the two lowest bits are unused: from the low end the samples start at bits 2,
        // 12 and 22, otherwise at 22, 12 and 2.
        samples[i] = int(word >> (fromLowEnd ? 2 + place : 22 - place) & 1023);
    }
    for (int x = 0; x < file.width; ++x) {
        // Two pixels share four samples in the order Cb, Y, Cr, Y. Pixel 3 has its pair at index 4
        // and its luma at 7.
        const int *pair = samples.data() + x / 2 * 4;
        zovYuvToRgbScaled(out + 3 * x, pair[1 + x % 2 * 2], pair[0], pair[2], 512, file.lowCode, file.highCode);
    }
}

static void decodeYCbCr(const DpxFile &file, const uint8_t *line, uint8_t *out)
{
    // These words are little-endian whatever the file's order.
    if (file.descriptor == CbYCrPacked)
        return decodeSharedChroma(file, WordReader(line, file.lineBytes, false), true, out);
    if (file.descriptor == CbYCrY && file.bits == 10)
        return decodeSharedChroma(file, WordReader(line, file.lineBytes, file.isBigEndian), false, out);
    // The file's byte order matters only for CbYCr here; the 12-bit CbYCrY words further down are
    // read as little-endian in both kinds of file.
    WordReader words(line, file.lineBytes, file.descriptor == CbYCr && file.isBigEndian);
    if (file.descriptor == CbYCr && file.bits == 10) {
        for (int x = 0; x < file.width; ++x) {
            const uint32_t word = words.word();
            zovYuvToRgbScaled(out + 3 * x, int(word >> 12 & 1023), int(word >> 2 & 1023), int(word >> 22), 512,
                file.lowCode, file.highCode);
        }
    } else if (file.descriptor == CbYCr) {
        for (int x = 0; x < file.width; ++x)
            zovYuvToRgbPixel(out + 3 * x, line[3 * size_t(x) + 1], line[3 * size_t(x)], line[3 * size_t(x) + 2]);
    } else if (file.bits == 12) {
        // Two words make two pixels. Each has one pixel's luma in its top 12 bits; in the 12
        // below, the first carries Cb and the second Cr for both pixels.
        for (int x = 0; x < file.width; x += 2) {
            const uint32_t first = words.word(), second = words.word();
            for (int i = 0; i < std::min(2, file.width - x); ++i)
                zovYuvToRgbScaled(out + 3 * (x + i), int((i ? second : first) >> 20), int(first >> 8 & 4095),
                    int(second >> 8 & 4095), 2048, file.lowCode, file.highCode);
        }
    } else {
        for (int x = 0; x < file.width; ++x) {
            const uint8_t *pair = line + size_t(x) / 2 * 4;
            zovYuvToRgbPixel(out + 3 * x, pair[1 + x % 2 * 2], pair[0], pair[2]);
        }
    }
}

// Three samples in each word, and two bits without use at one of its ends
template <bool BigEndian>
static void decodeTenBits(const DpxFile &file, const uint8_t *line, int count, uint8_t *out)
{
    // One channel begins at the word's low end, several at its high end.
    const int padding = file.packing == PaddingLow ? 2 : 0;
    // The shifts bring down the upper eight of the ten bits, and the casts drop what lies above.
    // With several channels they are 24, 14 and 4 if the padding is at the low end, 22, 12 and 2
    // if not.
    const int first = (file.samples() == 1 ? 2 : 22) + padding, last = (file.samples() == 1 ? 22 : 2) + padding;
    // Whole words are read, so the line needs the rounded-up size from lineBytesOf. With count 4
    // the second word fills only out[3]; the tests on i keep its other samples from landing past
    // the line.
    for (int i = 0; i < count; i += 3, line += 4) {
        uint32_t word;
        std::memcpy(&word, line, sizeof word);
        word = BigEndian ? __builtin_bswap32(word) : word;
        out[i] = uint8_t(word >> first);
        if (i + 1 < count)
            out[i + 1] = uint8_t(word >> (12 + padding));
        if (i + 2 < count)
            out[i + 2] = uint8_t(word >> last);
    }
}

// Serves the depths without a branch of their own, such as 1 or 5 bits. Each pixel starts on a
// whole byte, and its samples follow from the highest bit down. Results are stretched so that the
// largest code gives 255: at five bits 16 becomes 16 * 255 / 31 = 131.
static void decodeOtherBits(const DpxFile &file, const uint8_t *line, uint8_t *out)
{
    const int samples = file.samples(), bits = file.bits, pixelBytes = (samples * bits + 7) / 8;
    for (int x = 0; x < file.width; ++x) {
        const uint8_t *pixel = line + size_t(x) * pixelBytes;
        for (int i = 0; i < samples; ++i) {
            uint32_t value = 0;
            for (int bit = i * bits; bit < (i + 1) * bits; ++bit)
                value = value << 1 | (pixel[bit / 8] >> (7 - bit % 8) & 1);
            *out++ = uint8_t(value * 255 / ((1u << bits) - 1));
        }
    }
}

// The layouts chosen here must agree with those in lineBytesOf, or lines are read at the wrong
// distance. YCbCr is taken out first, and padded words come before unfilled ones.
static void decodeLine(const DpxFile &file, const uint8_t *line, uint8_t *out)
{
    const int count = file.samples() * file.width;
    WordReader words(line, file.lineBytes, file.isBigEndian);
    // CbYCr with depths other than 8 and 10 is left to the branches below, which store its samples
    // without a conversion to RGB.
    if (file.isYCbCr() && !(file.descriptor == CbYCr && file.bits != 8 && file.bits != 10)) {
        decodeYCbCr(file, line, out);
    } else if (file.bits == 8) {
        std::copy_n(line, count, out);
    } else if (file.bits == 16) {
        for (int i = 0, high = file.isBigEndian ? 0 : 1; i < count; ++i)
            out[i] = line[2 * size_t(i) + high];
    } else if (file.bits == 10 && file.packing) {
        (file.isBigEndian ? decodeTenBits<true> : decodeTenBits<false>)(file, line, count, out);
    } else if (file.bits == 12 && file.packing) {
        // Each sample has a half word to itself. With the padding on top its upper eight bits
        // start at bit 4, with the padding below at bit 8.
        for (int i = 0, shift = file.packing == PaddingHigh ? 4 : 8; i < count; ++i)
            out[i] = uint8_t(words.halfWord() >> shift);
    } else if (file.bits == 10 || file.bits == 12) {
        for (int i = 0; i < count; ++i)
            out[i] = uint8_t(words.packed(file.bits) >> (file.bits - 8));
    } else {
        decodeOtherBits(file, line, out);
    }
}

static int64_t lineBytesOf(const DpxFile &file)
{
    const int64_t width = file.width, count = file.samples() * width;
    if (file.descriptor == CbYCrPacked)
        return (width + 5) / 6 * 16;
    if (file.descriptor == CbYCrY)
        return file.bits == 10 ? (2 * width + 2) / 3 * 4 : file.bits == 12 ? (width + 1) / 2 * 8 : (width + 1) / 2 * 4;
    if (file.descriptor == CbYCr && file.bits == 10)
        return 4 * width;
    if (file.bits == 8)
        return count;
    if (file.bits == 16 || (file.bits == 12 && file.packing))
        return 2 * count;
    // For 1920 RGB pixels of ten bits count is 5760: padded words hold three samples each and take
    // 7680 bytes, unfilled ones 57600 bits or 7200 bytes.
    if (file.bits == 10 || file.bits == 12)
        return file.packing ? (count + 2) / 3 * 4 : (count * file.bits + 31) / 32 * 4;
    return width * ((file.samples() * file.bits + 7) / 8);
}

static int zovLoadDpx(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    ZovBuffer bytes;
    DpxFile file;
    if (int status = readHeader(stream, ctx, &bytes, &file))
        return status;
    addInfoTexts(file, ctx);
    const int samples = file.samples();
    ZOV_IMAGE_HEADER header = zovImageHeader(file.width, file.height, 8 * samples, "DPX");
    // For 8-bit samples without packing the caller's dpxInRgb settles the order of the colours.
    // zovSaveDpx follows the same switch, so its files come back with their own colours if the
    // setting is the same.
    const bool mayBeSwapped = file.bits == 8 && file.packing == Unfilled && !ctx->params.dpxInRgb;
    if (file.descriptor == Abgr || (file.descriptor == Rgb && mayBeSwapped))
        header.flags = ZOV_LINE_REVERSED;
    if (file.descriptor == Rgba && mayBeSwapped)
        header.flags = ZOV_LINE_BGRA;
    header.colorModel = file.isYCbCr() ? ZOV_MODEL_YCBCR : ZOV_MODEL_RGB;
    if (file.bits > 8)
        zovReportFileDepth(&header, file.bits, samples);
    if (!zovIsPlausible(header, stream->size))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;

    // Not every program pads its lines to whole words.
    const int64_t used = lineBytesOf(file), padded = (used + 3) / 4 * 4;
    // Padded lines are assumed if the file has room for them. RGB of width 5 and height 100 needs
    // 15 bytes a line: with 1600 bytes left the step is 16, with 1599 it is 15.
    const int64_t left = stream->size - file.dataOffset, step = left >= padded * file.height ? padded : used;
    file.lineBytes = size_t(step);
    ZovBuffer data;
    zovSeek(stream, file.dataOffset);
    // After zovLoadBegin an error is kept in status instead of returned, so that zovLoadEnd still
    // runs.
    int status = zovReadBlock(stream, uint64_t(std::min(left, step * file.height)), &data);
    // What is missing stays black.
    const std::vector<uint8_t> nothing(size_t(step) + 4);
    if (!status) {
        status = zovFillLinesInParallel(ctx, 3 * int64_t(file.width), [&](int y, uint8_t *out) {
            // The start comes from y alone, so lines can be decoded in any order. A line that the
            // data holds only in part is replaced by zeros as a whole.
            const size_t start = size_t(y) * size_t(step);
            decodeLine(file, start + size_t(step) <= data.size() ? data.data() + start : nothing.data(), out);
        });
    }
    if (!status && left < step * file.height)
        status = ZOV_READ_ERROR;
    zovLoadEnd(ctx);
    return status;
}

namespace {

// Numbers in the byte order that the user has chosen
class DpxWriter {
public:
    DpxWriter(ZOV_STREAM *stream, bool isBigEndian)
        : stream(stream)
        , isBigEndian(isBigEndian)
    {
    }

    void number(uint32_t value) { isBigEndian ? zovWriteLongBE(value, stream) : zovWriteLongLE(value, stream); }
    void half(uint16_t value) { isBigEndian ? zovWriteWordBE(value, stream) : zovWriteWordLE(value, stream); }
    void real(float value)
    {
        uint32_t bits;
        std::memcpy(&bits, &value, sizeof bits);
        number(bits);
    }
    void text(std::string_view value, int size)
    {
        zovWrite(value.data(), value.size(), stream);
        zovWriteZeros(size - int(value.size()), stream);
    }
    void unset(int count)
    {
        while (count-- > 0)
            number(0xFFFFFFFF);
    }

private:
    ZOV_STREAM *stream;
    bool isBigEndian;
};

} // namespace

// The fields are written in sequence, so their sizes must add up to headerSize and each must land
// where readHeader and addInfoTexts look for it. Whoever adds or widens a field has to shorten the
// zeros after it.
static void writeHeader(ZOV_STREAM *stream, const ZOV_SAVE_CONTEXT *ctx, int components, uint64_t fileSize)
{
    constexpr uint32_t headerSize = 1664;
    const bool isBigEndian = ctx->params.dpxByteOrder == 2;
    DpxWriter out(stream, isBigEndian);
    // These bytes are SDPX in big-endian order and XPDS in little-endian, so one number tells
    // readers which was used.
    out.number(0x53445058);
    out.number(headerSize);
    out.text("V1.0", 8);
    out.number(uint32_t(std::min<uint64_t>(fileSize, UINT32_MAX)));
    out.number(1);
    out.number(headerSize);
    // Covers 28 to 160. The zero at 28 says that there is no film section, and the name and date
    // stay unset.
    zovWriteZeros(8 + 100 + 24, stream);
    out.text("VELLUMKIT", 100);
    zovWriteZeros(200 + 200, stream);
    out.unset(1);
    zovWriteZeros(104, stream);

    out.half(0);
    out.half(1);
    out.number(uint32_t(ctx->width));
    out.number(uint32_t(ctx->height));
    out.number(0);
    out.number(0);
    out.real(0);
    out.number(255);
    out.real(2.047f);
    constexpr int video = 6; // the curve and the colours of screens
    for (const int value : { int(components == 4 ? Rgba : Rgb), video, video, 8 })
        zovWriteByte(value, stream);
    out.half(0);
    out.half(0);
    out.number(headerSize);
    // Fills the rest of the first element, seven more of 72 bytes each and the gap up to 1408,
    // where xOffset is read.
    zovWriteZeros(8 + 32 + 7 * 72 + 52, stream);

    out.unset(2);
    out.real(-1);
    out.real(-1);
    out.unset(2);
    zovWriteZeros(headerSize - 1432, stream);
}

static int zovSaveDpx(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->sourceType != ZOV_TRUE_COLOR)
        return ZOV_TYPE_NOT_WRITABLE;
    const int components = ctx->bitsPerPixel == 32 ? 4 : 3;
    ZOV_SAVE_HEADER header = zovSaveHeader(8 * components);
    if (!ctx->params.dpxInRgb)
        header.flags = components == 4 ? ZOV_LINE_BGRA : ZOV_LINE_REVERSED;
    // Lines are padded to whole words, at width 5 from 15 bytes to 16, which the loader recognises
    // by the file's size.
    header.bytesPerPlane = (components * ctx->width + 3) / 4 * 4;
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        // 1664 repeats headerSize of writeHeader and must change with it. The cast makes the
        // product 64 bits wide.
        writeHeader(stream, ctx, components, 1664 + uint64_t(header.bytesPerPlane) * ctx->height);
        return zovWriteRawLines(stream, ctx, header);
    });
}

static const ZOV_FORMAT rows[] = {
    { "dpx", "DPX", "dpx", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadDpx, zovSaveDpx, zovGetDdsTypes },
};
static const ZovFormatFamily family(rows);
