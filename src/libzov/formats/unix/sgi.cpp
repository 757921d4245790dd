// Silicon Graphics images: channel after channel, each from the bottom up.
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <vector>

// Reads and writes pictures made of a 512-byte header and rows sorted by channel. In coded files
// two tables follow the header, giving the start and length of each row, so rows are found by
// offset and not by reading on. Loading walks from picture to picture to count them and choose
// one, then decodes its rows from memory. Writing collects the rows of all channels first, because
// the tables in front need the coded sizes.
constexpr int sgiMagic = 474, headerSize = 512, literalFlag = 0x80;

namespace {
struct SgiHeader {
    // The first seven stand in the order of the file, on which the braced initialiser in
    // readHeader depends. The sample size is in bytes.
    int magic, coded, sampleSize, dimensions, width, height, channels;
    bool hasName;
};
} // namespace

// Only the high byte of a 16-bit sample is kept; the counts have 16 bits, too.
static int decodeRow(ByteReader in, const SgiHeader &sgi, uint8_t *target)
{
    // A single byte is doubled, 0x85 to 0x8585, so that one rule fits both sizes: counts come from
    // the low byte and samples from the high one.
    const auto next = [&] { return sgi.sampleSize == 1 ? in.u8() * 0x101 : in.be16(); };
    for (int x = 0; x < sgi.width && in.ok();) {
        // A code of 0x83 announces 3 separate samples, 0x03 one sample to repeat 3 times. An
        // uncoded row is treated as one literal run of the full width.
        const int code = sgi.coded ? next() & 255 : 0, count = sgi.coded ? code & ~literalFlag : sgi.width;
        // Keeps the writes inside the row. A count of 0 closes a coded row, so it is an error
        // before the width is reached.
        if (count == 0 || count > sgi.width - x)
            return in.ok() ? ZOV_CORRUPT : ZOV_READ_ERROR;
        if (!sgi.coded || code & literalFlag)
            std::generate_n(target + x, count, [&] { return uint8_t(next() >> 8); });
        else
            std::fill_n(target + x, count, uint8_t(next() >> 8));
        x += count;
    }
    return in.ok() ? ZOV_OK : ZOV_READ_ERROR;
}

static int readLines(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int64_t start, const SgiHeader &sgi)
{
    ZovBuffer file;
    // Row offsets are relative to the picture, so the buffer has to begin at its start.
    zovSeek(stream, start);
    if (int status = zovReadRest(stream, &file))
        return status;
    return zovFillLines(ctx, [&](int line, uint8_t *buffer) {
        int status = ZOV_OK;
        for (int channel = 0; channel < ctx->header.planes && !status; ++channel) {
            const uint64_t row = uint64_t(channel) * sgi.height + line;
            ByteReader in(file.data(), file.size());
            // For coded files this is the row's entry in the table of starts, which leads on to
            // the data; otherwise it is the row itself.
            in.seek(headerSize + row * (sgi.coded ? 4 : sgi.width * sgi.sampleSize));
            if (sgi.coded)
                in.seek(in.be32());
            status = decodeRow(in, sgi, buffer + channel * sgi.width);
        }
        return status;
    });
}

static bool readHeader(ZOV_STREAM *stream, int64_t start, SgiHeader *sgi)
{
    uint8_t bytes[headerSize];
    if (!zovSeek(stream, start))
        return false;
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    *sgi = { in.be16(), in.u8(), in.u8(), in.be16(), in.be16(), in.be16(), in.be16(), false };
    // Twelve bytes are read by now, so the name begins at offset 24.
    in.skip(12);
    const std::string_view name = in.sub(80).cString();
    sgi->hasName = !name.empty() && name != "no name";
    // With fewer dimensions the unused fields are ignored, whatever they hold.
    if (sgi->dimensions < 3)
        sgi->channels = 1;
    if (sgi->dimensions < 2)
        sgi->height = 1;
    // loadSgi also depends on these tests to see whether another picture follows.
    return sgi->magic == sgiMagic && sgi->coded <= 1 && (sgi->sampleSize == 1 || sgi->sampleSize == 2)
        && sgi->dimensions <= 3 && sgi->channels;
}

static int64_t sizeOfPicture(ZOV_STREAM *stream, int64_t start, const SgiHeader &sgi)
{
    const int64_t rows = int64_t(sgi.height) * sgi.channels;
    if (!sgi.coded)
        return headerSize + rows * sgi.width * sgi.sampleSize;
    ZovBuffer table;
    // When the table can't be read, the file size serves as the length, so the search for further
    // pictures ends there.
    if (!zovSeek(stream, start + headerSize) || zovReadBlock(stream, uint64_t(8 * rows), &table))
        return stream->size;
    ByteReader starts(table.data(), table.size()), lengths = starts;
    // The lengths come behind all starts, at 4 bytes a row.
    lengths.skip(uint64_t(4 * rows));
    int64_t end = headerSize + 8 * rows;
    for (int64_t row = 0; row < rows; ++row) {
        const int64_t first = starts.be32();
        // Rows may be stored in any order, so the end is the furthest one and not that of the last
        // row.
        end = std::max(end, first + lengths.be32());
    }
    return end;
}

static int loadSgi(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    SgiHeader sgi, next;
    if (!readHeader(stream, 0, &sgi))
        return ZOV_NOT_THIS_FORMAT;
    // Some programs put the pictures of a film behind each other.
    int64_t start = 0, end = sizeOfPicture(stream, 0, sgi);
    // The count is compared before it grows: index 1 takes the second picture, while 0 or an index
    // too high leaves the first. The length is at least that of the header, so each round moves
    // on.
    for (ctx->imageCount = 1; readHeader(stream, end, &next); end += sizeOfPicture(stream, end, next)) {
        if (ctx->imageCount++ == ctx->imageIndex) {
            start = end;
            sgi = next;
        }
    }
    ctx->account.close(stream, end);

    ZOV_IMAGE_HEADER header = zovImageHeader(sgi.width, sgi.height, 8);
    // Channels beyond the fourth are not decoded, only reported through the flag below.
    header.planes = int16_t(std::min(sgi.channels, 4));
    header.origin = ZOV_ORIGIN_BOTTOM;
    header.compression = sgi.coded ? ZOV_COMPRESSION_SGI_RLE : ZOV_COMPRESSION_NONE;
    if (sgi.sampleSize == 2)
        zovReportFileDepth(&header, 16, header.planes);
    ctx->info.holds |= sgi.channels > header.planes ? ZOV_HOLDS_CHANNELS : 0;
    if (sgi.hasName)
        ctx->account.addMetadata();
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = readLines(stream, ctx, start, sgi);
    zovLoadEnd(ctx);
    return status;
}

static void zovSgiRleEncode(const uint8_t *row, int width, std::vector<uint8_t> *coded)
{
    constexpr int longest = 126;
    // Three equal samples are worth a run. The last two columns count as a start as well, which
    // ends a literal there and keeps row[x + 2] inside the row.
    const auto runStartsAt = [=](int x) { return x + 2 >= width || (row[x] == row[x + 1] && row[x] == row[x + 2]); };
    for (int x = 0, count; x < width; x += count) {
        // The row 5 5 5 9 8 7 7 becomes 03 05, 82 09 08, 02 07 and the closing 00.
        if (runStartsAt(x)) {
            for (count = 1; count < longest && x + count < width && row[x + count] == row[x]; ++count) {}
            coded->insert(coded->end(), { uint8_t(count), row[x] });
        } else {
            for (count = 1; count < longest && !runStartsAt(x + count); ++count) {}
            coded->push_back(uint8_t(literalFlag + count));
            coded->insert(coded->end(), row + x, row + x + count);
        }
    }
    coded->push_back(0);
}

static void writeHeader(ZOV_STREAM *stream, const ZOV_SAVE_CONTEXT *ctx, int channels, uint32_t endOfData)
{
    // Twelve words fill the 24 bytes before the name. The second holds the coding flag in its high
    // byte and one byte per sample in its low byte, as readHeader expects.
    for (const int value : { sgiMagic, (ctx->params.compression ? 0x100 : 0) | 1, channels > 1 ? 3 : 2, ctx->width,
             ctx->height, channels, 0, 0, 0, 255, 0, 0 })
        zovWriteWordBE(uint16_t(value), stream);
    zovWriteString(stream, "no name");
    // The padding is measured from the stream's position, so the header has to be the first thing
    // written.
    zovWriteZeros(140 - zovTell(stream), stream);
    zovWriteLongBE(endOfData, stream);
    zovWriteZeros(headerSize - zovTell(stream), stream);
}

static int writeChannels(ZOV_STREAM *stream, ZOV_SAVE_CONTEXT *ctx, const ZOV_SAVE_HEADER &header)
{
    const bool coded = ctx->params.compression;
    // Each line arrives with all its channels, while the file wants one channel after the other,
    // so the rows are gathered here.
    std::vector<std::vector<uint8_t>> rows(size_t(header.planes) * ctx->height);
    int line = 0;
    const int status = zovForEachLine(ctx, header, [&](const uint8_t *plane) {
        for (size_t row = line++; row < rows.size(); row += ctx->height, plane += header.bytesPerPlane) {
            if (coded)
                zovSgiRleEncode(plane, ctx->width, &rows[row]);
            else
                rows[row].assign(plane, plane + ctx->width);
        }
        return ZOV_OK;
    });

    // Grows to one entry more than there are rows when coded; the last entry is then the end of
    // the data.
    std::vector<uint64_t> starts = { headerSize + 8 * rows.size() };
    for (size_t row = 0; coded && row < rows.size(); ++row)
        starts.push_back(starts.back() + rows[row].size());
    // Offsets are stored in 32 bits. The test comes before the first byte is written.
    if (status || starts.back() > UINT32_MAX)
        return status ? status : ZOV_WRITE_ERROR;
    writeHeader(stream, ctx, header.planes, uint32_t(starts.back()));
    // The first half of the rounds writes the starts, the second half the lengths.
    for (size_t i = 0; coded && i < 2 * rows.size(); ++i)
        zovWriteLongBE(uint32_t(i < rows.size() ? starts[i] : rows[i - rows.size()].size()), stream);
    for (const std::vector<uint8_t> &row : rows)
        zovWrite(row.data(), row.size(), stream);
    return ZOV_OK;
}

static int zovWriteSgi(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->sourceType == ZOV_COLORS)
        return ZOV_TYPE_NOT_WRITABLE;
    // The header has 16-bit words for the sides.
    if (!zovSidesFitIn16Bits(ctx))
        return ZOV_BAD_ARGUMENT;
    ZOV_SAVE_HEADER header = zovSaveHeader(8);
    // One plane for each started byte: 24 bits give 3 planes, 1 or 8 bits give 1.
    header.planes = int16_t((ctx->bitsPerPixel + 7) / 8);
    header.origin = ZOV_ORIGIN_BOTTOM;
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) { return writeChannels(stream, ctx, header); });
}

static const ZOV_FORMAT rows[] = {
    { "sgi", "Silicon Graphics RGB", "rgb,rgba,bw,iris,sgi,int,inta", ZOV_FORMAT_PROBED | ZOV_FORMAT_ACCOUNTS, loadSgi,
        zovWriteSgi, zovSgiSaveTypes },
};
static const ZovFormatFamily family(rows);
