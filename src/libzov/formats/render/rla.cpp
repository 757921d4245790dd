// Wavefront's rasters. A renderer may add the depth and the coverage of each pixel, which are shown
// as further images.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/runlength.h"
#include "libzov/formats/common/samples.h"

#include <algorithm>
#include <cmath>
#include <ctime>
#include <string>
#include <vector>

namespace {

// The table of line offsets follows directly behind these bytes, for reading as well as for
// writing.
constexpr size_t headerSize = 740;

enum class Image { Color, Depth, Coverage };

// All bounds are inclusive. The first window is the picture; the active one is the part for which
// the file has records, and it may be smaller, larger or shifted against the picture.
struct RlaHeader {
    int left, right, bottom, top;
    int activeLeft, activeRight, activeBottom, activeTop;
    int channels, bits;
    bool hasDepth, hasCoverage;

    int width() const { return right - left + 1; }
    int height() const { return top - bottom + 1; }
    int activeWidth() const { return activeRight - activeLeft + 1; }
    int activeHeight() const { return activeTop - activeBottom + 1; }
};

// One channel of one line
using Record = std::vector<uint8_t>;

} // namespace

static bool readHeader(ZOV_STREAM *stream, RlaHeader *header)
{
    uint8_t bytes[headerSize] = {};
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    // The bounds are signed, as a window may begin left of or below zero.
    const auto number = [&in] { return int(int16_t(in.be16())); };
    for (int *side : { &header->left, &header->right, &header->bottom, &header->top, &header->activeLeft,
             &header->activeRight, &header->activeBottom, &header->activeTop })
        *side = number();
    in.skip(4);
    // Evaluated from left to right, so the three words are taken in the order of the file.
    const int colors = number(), mattes = number(), auxiliary = number();
    header->channels = colors + mattes;
    in.seek(580);
    const bool isRgb = in.cString() == "rgb";
    in.seek(658);
    header->bits = number();
    // A converter of old leaves the depth at 0.
    if (header->bits == 0)
        header->bits = 8;
    // Built with a fixed length, since the field need not hold a closing zero.
    const std::string program(reinterpret_cast<char *>(bytes + 400), 64);
    const size_t list = program.find('(');
    // The search must have succeeded before compare(), which throws for a position beyond the
    // string. The longer text begins with the shorter, so a file with coverage has depth too.
    header->hasDepth = list != std::string::npos && program.compare(list, 4, "( Z ") == 0;
    header->hasCoverage = list != std::string::npos && program.compare(list, 6, "( Z C ") == 0;
    // The rest of the code builds on these tests: windows that are not empty, three or four
    // channels and samples of 8 to 16 or of 32 bits.
    return in.ok() && isRgb && header->width() > 0 && header->height() > 0 && header->activeWidth() > 0
        && header->activeHeight() > 0 && (header->channels == 3 || header->channels == 4) && auxiliary == 0
        && header->bits >= 8 && (header->bits <= 16 || header->bits == 32);
}

// Whether the runs fill the row and take all of the record
static bool zovRlaDecodeRuns(const uint8_t *source, uint8_t *destination, size_t length, size_t rowLength)
{
    ByteReader codes(source, length);
    // Codes below 128 repeat the next byte code + 1 times; others are followed by 256 - code bytes
    // as they are. 1 stands for a pair and 255 for a single byte.
    const size_t filled = zovUnpackRuns(&codes, destination, rowLength, [](int code) {
        return ZovRunCode{ code < 128 ? code + 1 : 256 - code, code < 128 };
    });
    return filled == rowLength && codes.atEnd();
}

static int readRecord(ZOV_STREAM *stream, Record *record)
{
    uint8_t length[2];
    if (zovReadExactly(stream, length, sizeof length))
        return ZOV_READ_ERROR;
    // The length comes high byte first, so a record has at most 65535 bytes. The vector is the
    // caller's and is used again for each record.
    record->resize(size_t(length[0] << 8 | length[1]));
    return zovReadExactly(stream, record->data(), record->size());
}

// The samples as levels. Those of two bytes come as all high bytes, then all low ones, unless they
// are not packed at all.
static bool decodeChannel(const RlaHeader &header, const Record &record, std::vector<uint8_t> *levels)
{
    const size_t width = size_t(header.activeWidth());
    const int sampleBytes = header.bits == 32 ? 4 : header.bits > 8 ? 2 : 1;
    // At worst each sample byte has a code of its own, which doubles the size; two more bytes are
    // let through. Longer or empty records count as bad.
    if (record.empty() || record.size() > 2 * width * sampleBytes + 2)
        return false;
    levels->assign(width, 0);
    if (sampleBytes == 1) {
        // The result is not looked at: a damaged row shows what could be unpacked and zeros behind
        // it.
        zovRlaDecodeRuns(record.data(), levels->data(), record.size(), width);
        return true;
    }
    if (sampleBytes == 4) {
        ByteReader in(record.data(), record.size());
        // Floats are not packed, so the record must have exactly four bytes a pixel.
        for (size_t x = 0; x < width && record.size() == 4 * width; ++x) {
            const uint32_t bits = in.be32();
            float value;
            std::memcpy(&value, &bits, sizeof value);
            (*levels)[x] = uint8_t(value >= 1 ? 255 : value > 0 ? value * 255 : 0);
        }
        return record.size() == 4 * width;
    }
    std::vector<uint8_t> halves(2 * width);
    const bool isWhole = zovRlaDecodeRuns(record.data(), halves.data(), record.size(), halves.size());
    // Unpacking is tried first, because a packed record may happen to have the raw size. Only if
    // the runs do not come out even and the size is exactly two bytes a pixel are the bytes taken
    // as they stand. Anything else is treated as packed, with the gaps left at zero.
    const bool isPacked = isWhole || record.size() != halves.size();
    for (size_t x = 0; x < width; ++x) {
        const int high = isPacked ? halves[x] : record[2 * x];
        const int low = isPacked ? halves[width + x] : record[2 * x + 1];
        (*levels)[x] = uint8_t((high << 8 | low) >> (header.bits - 8));
    }
    return true;
}

namespace {

// The lines of a file, bottom line first
class RlaLines {
public:
    // Keeps a reference to the header, which must outlive this object. zovLoadRla holds both.
    RlaLines(ZOV_STREAM *stream, const RlaHeader &header)
        : stream(stream)
        , header(header)
    {
    }

    // Must be called while the stream still stands behind the header, and before seek(), which
    // looks up its places in this table. There is one entry of four bytes for each active line.
    int readOffsets() { return zovReadBlock(stream, 4 * uint64_t(header.activeHeight()), &offsets); }

    // `line` counts within the active window, so callers pass storedLine(y) after checking its
    // range.
    bool seek(int line) const
    {
        ByteReader in(offsets.data(), offsets.size());
        in.seek(4 * size_t(line));
        return zovSeek(stream, in.be32());
    }

    int readColors(ZOV_LOAD_CONTEXT *ctx) const;
    int readCoverage(ZOV_LOAD_CONTEXT *ctx) const;
    int readDepth(ZOV_LOAD_CONTEXT *ctx) const;

private:
    int skipRecords(int count) const;
    // Puts the levels where the active window lies.
    void place(const std::vector<uint8_t> &levels, uint8_t *row) const
    {
        // At most one of the two is above zero. An active window that begins 10 columns left of
        // the picture drops its first 10 levels; one that begins 20 columns to the right starts at
        // column 20.
        const int from = std::max(header.left - header.activeLeft, 0),
                  to = std::max(header.activeLeft - header.left, 0);
        // Zero or less when the windows do not meet, and then nothing is copied.
        const int count = std::min(int(levels.size()) - from, header.width() - to);
        if (count > 0)
            std::copy_n(levels.data() + from, count, row + to);
    }
    int storedLine(int y) const { return y + header.bottom - header.activeBottom; }

    ZOV_STREAM *const stream;
    const RlaHeader &header;
    ZovBuffer offsets;
};

} // namespace

int RlaLines::skipRecords(int count) const
{
    Record record;
    // The records have to be read to be passed, since the start of the next one follows from the
    // length of this one.
    for (; count > 0; --count) {
        if (int status = readRecord(stream, &record))
            return status;
    }
    return ZOV_OK;
}

int RlaLines::readColors(ZOV_LOAD_CONTEXT *ctx) const
{
    std::vector<uint8_t> levels;
    Record record;
    return zovFillLines(ctx, [&](int y, uint8_t *line) -> int {
        // Cleared first, as the active window may cover the line in part or not at all.
        std::fill_n(line, size_t(header.channels) * header.width(), uint8_t(0));
        if (storedLine(y) < 0 || storedLine(y) >= header.activeHeight())
            return ZOV_OK;
        if (!seek(storedLine(y)))
            return ZOV_READ_ERROR;
        // The table gives the place of the first record only. The other channels follow directly,
        // and each goes into its own plane.
        for (int channel = 0; channel < header.channels; ++channel) {
            if (int status = readRecord(stream, &record))
                return status;
            if (!decodeChannel(header, record, &levels))
                return zovLoadRefuse(ctx, "Wavefront : Bad scanline encoding !");
            place(levels, line + size_t(channel) * header.width());
        }
        return ZOV_OK;
    });
}

int RlaLines::readCoverage(ZOV_LOAD_CONTEXT *ctx) const
{
    constexpr int depthRecords = 4;
    std::vector<uint8_t> levels(size_t(header.activeWidth()));
    Record record;
    return zovFillLines(ctx, [&](int y, uint8_t *line) -> int {
        std::fill_n(line, header.width(), uint8_t(0));
        if (storedLine(y) < 0 || storedLine(y) >= header.activeHeight())
            return ZOV_OK;
        if (!seek(storedLine(y)))
            return ZOV_READ_ERROR;
        // A line has its colour records first, then four of depth, then the coverage.
        if (int status = skipRecords(header.channels + depthRecords))
            return status;
        if (int status = readRecord(stream, &record))
            return status;
        zovRlaDecodeRuns(record.data(), levels.data(), record.size(), levels.size());
        place(levels, line);
        return ZOV_OK;
    });
}

// A depth is a float in four records, one for each of its bytes.
int RlaLines::readDepth(ZOV_LOAD_CONTEXT *ctx) const
{
    const size_t width = size_t(header.activeWidth()), height = size_t(header.activeHeight());
    // Two bytes of code give at most 128 of data, 64 for each byte of the file. Larger windows are
    // turned down before memory is taken for all their samples.
    if (width * height > 64 * uint64_t(stream->size))
        return ZOV_CORRUPT;
    std::vector<uint8_t> row(width), samples(4 * width * height), levels(width * height);
    Record record;
    // The whole window is read before a line is put, because the levels depend on all depths
    // together. `y` is a stored line here, so it needs no conversion.
    for (size_t y = 0; y < height; ++y) {
        if (!seek(int(y)))
            return ZOV_READ_ERROR;
        if (int status = skipRecords(header.channels))
            return status;
        for (size_t byte = 0; byte < 4; ++byte) {
            if (int status = readRecord(stream, &record))
                return status;
            zovRlaDecodeRuns(record.data(), row.data(), record.size(), width);
            // Puts the four bytes of a depth side by side again, the highest first.
            for (size_t x = 0; x < width; ++x)
                samples[4 * (y * width + x) + byte] = row[x];
        }
    }
    // Where nothing stands, the depth is far below all others.
    constexpr float nothing = -999999;
    for (size_t i = 0; i < samples.size(); i += 4) {
        const uint32_t bits = uint32_t(samples[i]) << 24 | uint32_t(samples[i + 1]) << 16
            | uint32_t(samples[i + 2]) << 8 | samples[i + 3];
        float value;
        std::memcpy(&value, &bits, sizeof value);
        // The three characters and the closing zero of the literal are the four bytes of a NaN. So
        // the huge negative number does not stay among the depths that are stretched.
        if (value <= nothing)
            std::copy_n("\xFF\xC0\0", 4, samples.begin() + ptrdiff_t(i));
    }
    zovStretchSamples(samples.data(), levels.size(), { ZovSampleFormat::Real, 4, true }, levels.data());
    return zovFillLines(ctx, [&](int y, uint8_t *line) {
        std::fill_n(line, header.width(), uint8_t(0));
        if (storedLine(y) >= 0 && storedLine(y) < header.activeHeight()) {
            const auto start = levels.begin() + ptrdiff_t(size_t(storedLine(y)) * width);
            // The braces make a vector of this one row, the form that place() takes.
            place({ start, start + ptrdiff_t(width) }, line);
        }
        return ZOV_OK;
    });
}

static int zovLoadRla(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    RlaHeader file;
    if (!readHeader(stream, &file))
        return ZOV_NOT_THIS_FORMAT;
    RlaLines lines(stream, file);
    if (int status = lines.readOffsets())
        return status;
    // The bools count as 0 or 1, so a file has one to three images.
    ctx->imageCount = 1 + file.hasDepth + file.hasCoverage;
    // An index for which the file has nothing falls back to the colours.
    const Image image = ctx->imageIndex == 1 && file.hasDepth ? Image::Depth
        : ctx->imageIndex == 2 && file.hasCoverage            ? Image::Coverage
                                                              : Image::Color;
    ZOV_IMAGE_HEADER header = zovImageHeader(file.width(), file.height(), 8, "Wavefront Raster Image");
    header.planes = int16_t(image == Image::Color ? file.channels : 1);
    header.origin = ZOV_ORIGIN_BOTTOM;
    header.compression = ZOV_COMPRESSION_RLE;
    // Only the colours are reported with the depth of the file; the other two images are shown as
    // plain bytes.
    if (file.bits > 8 && image == Image::Color)
        zovReportFileDepth(&header, file.bits, file.channels);
    if (!zovIsPlausible(header, stream->size))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = image == Image::Depth ? lines.readDepth(ctx)
        : image == Image::Coverage           ? lines.readCoverage(ctx)
                                             : lines.readColors(ctx);
    zovLoadEnd(ctx);
    return status;
}

static void writeHeader(ZOV_STREAM *stream, const ZOV_SAVE_CONTEXT *ctx, std::string_view fileName, int channels)
{
    const auto words = [stream](std::initializer_list<int> values) {
        for (const int value : values)
            zovWriteWordBE(uint16_t(value), stream);
    };
    const auto text = [stream](std::string_view value, size_t size) {
        // Cut to one less than the field, so at least one zero closes it.
        value = value.substr(0, size - 1);
        zovWrite(value.data(), value.size(), stream);
        zovWriteZeros(int64_t(size - value.size()), stream);
    };
    const int right = ctx->width - 1, top = ctx->height - 1;
    char date[32], aspect[16];
    const std::time_t now = std::time(nullptr);
    std::tm local = {};
    localtime_r(&now, &local);
    std::strftime(date, sizeof date, "%a %b %d %H:%M:%S %Y", &local);
    // Capped so that the text has at most seven characters, "9999.00", and fits its field of eight
    // with the closing zero.
    std::snprintf(aspect, sizeof aspect, "%3.2f", std::min(double(ctx->width) / ctx->height, 9999.0));

    // The picture's window and the active window are the same here. After them come the words that
    // readHeader takes as colours, mattes and auxiliary channels, the last being 0.
    words({ 0, right, 0, top, 0, right, 0, top, 1, 0, 3, channels - 3, 0, 0 });
    text("2.200", 16);
    for (const char *point : { "00.6700 00.3300", "00.2100 00.7100", "00.1400 00.0800", "00.3100 00.3160" })
        text(point, 24);
    zovWriteLongBE(0, stream);
    text(fileName, 128);
    text("image file", 128);
    text("Lumora", 64);
    zovWriteZeros(64, stream);
    zovWrite(date, 20, stream);
    text("user defined", 24);
    text(aspect, 8);
    text("rgb", 32);
    // Brings the next word to byte 658, where readHeader looks for the bits of a sample. The
    // fields before it must keep their sizes for this to hold, and the whole must come to
    // headerSize.
    zovWriteZeros(2 + 12 + 32, stream);
    // A matte without a depth has made others read for ever.
    words({ 8, 0, channels > 3 ? 8 : 0, 0, 0 });
    zovWriteZeros(32 + 36 + 4, stream);
}

static int zovSaveRla(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    // The bounds are signed 16-bit words. The limit also keeps the longest record, two bytes a
    // pixel, at 65534 and so within its 16-bit length.
    constexpr int longestSide = 32767;
    if (ctx->sourceType != ZOV_TRUE_COLOR)
        return ZOV_TYPE_NOT_WRITABLE;
    if (ctx->width > longestSide || ctx->height > longestSide)
        return ZOV_BAD_ARGUMENT;
    const int channels = ctx->bitsPerPixel == 32 ? 4 : 3;
    ZOV_SAVE_HEADER header = zovSaveHeader(8);
    header.planes = int16_t(channels);
    header.bytesPerPlane = ctx->width;
    header.origin = ZOV_ORIGIN_BOTTOM;
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        std::vector<uint32_t> offsets;
        writeHeader(stream, ctx, zovFileNameOf(*source), channels);
        // Room for the table. The offsets are known only when the lines have been written, and are
        // filled in at the end.
        zovWriteZeros(4 * int64_t(ctx->height), stream);
        std::string record;
        const int status = zovForEachLine(ctx, header, [&](const uint8_t *line) {
            offsets.push_back(uint32_t(zovTell(stream)));
            for (int channel = 0; channel < channels; ++channel, line += ctx->width) {
                // Two equal bytes, or a single one
                record.clear();
                for (int x = 0; x < ctx->width; ++x) {
                    // The bytes 7 7 7 5 become a pair of 7, a single 7 and a single 5. `x` steps
                    // over the second byte of a pair.
                    const bool isPair = x + 1 < ctx->width && line[x] == line[x + 1];
                    record += isPair ? '\x01' : '\xFF';
                    record += char(line[x]);
                    x += isPair;
                }
                zovWriteWordBE(uint16_t(record.size()), stream);
                if (!zovWrite(record.data(), record.size(), stream))
                    return ZOV_WRITE_ERROR;
            }
            return ZOV_OK;
        });
        // Back to the room left behind the header. This must wait until the last line is written,
        // as it moves the stream.
        zovSeek(stream, headerSize);
        for (const uint32_t offset : offsets)
            zovWriteLongBE(offset, stream);
        return status;
    });
}

static const ZOV_FORMAT rows[] = {
    { "rla", "Wavefront Raster file", "rla,rlb,rpf", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadRla, zovSaveRla,
        zovTrueColorAlphaSaveTypes },
};
static const ZovFormatFamily family(rows);
