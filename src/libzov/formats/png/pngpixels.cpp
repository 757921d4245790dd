// From the compressed data of a PNG image to lines.
#include "libzov/core/parallel.h"
#include "libzov/formats/png/pngfile.h"

#include <algorithm>
#include <atomic>
#include <libdeflate.h>
#define ZLIB_CONST
#include <zlib.h>

// Beyond this, inflating all at once takes too much memory and too long to be stopped.
constexpr size_t maxInflatedAtOnce = 256 << 20;
// Deflate's best is a run of 258 bytes from two bits, and 258 * 8 / 2 = 1032. A picture that would
// need more than this cannot be complete.
constexpr size_t maxDeflateRatio = 1032;
// The filters work on whole vectors, which may reach beyond the last pixel of a row.
constexpr size_t rowSpare = 8;

// The values are the filter bytes in front of the rows. Their order counts too: decodeInflated
// takes those up to SubFilter as independent of the row above, and unfilter refuses those behind
// PaethFilter.
enum PngFilter { NoFilter, SubFilter, UpFilter, AverageFilter, PaethFilter };

using Bytes8 = uint8_t __attribute__((vector_size(8)));
using Lanes = int16_t __attribute__((vector_size(16)));

// All bytes of a pixel side by side, since each depends on the pixel before.
template <int PixelSize, int Filter>
ZOV_VECTORIZED static void unfilterPixels(uint8_t *row, const uint8_t *above, size_t size)
{
    // Reads eight bytes whatever the size of a pixel, and widens them to 16 bits because sums
    // reach 510 and differences fall below 0.
    const auto load = [](const uint8_t *bytes) {
        Bytes8 pixel;
        std::memcpy(&pixel, bytes, sizeof pixel);
        return __builtin_convertvector(pixel, Lanes);
    };
    const auto magnitude = [](Lanes v) { return v < 0 ? -v : v; };
    // Before the first pixel, the neighbours to the left count as 0.
    Lanes left = {}, corner = {}, next = load(row);
    for (size_t i = 0; i < size; i += PixelSize) {
        // Read ahead of the store below, which the processor would otherwise wait for.
        const Lanes delta = next;
        // For the last pixel this reads the eight bytes behind the row, hence rowSpare.
        next = load(row + i + PixelSize);
        Lanes predicted = left;
        if constexpr (Filter == AverageFilter)
            predicted = (left + load(above + i)) >> 1;
        if constexpr (Filter == PaethFilter) {
            const Lanes up = load(above + i);
            // The distances of left + up - corner to its three parts, with the common terms
            // cancelled. For left 10, up 20 and corner 12 they are 8, 2 and 6, so up is nearest
            // and 20 is predicted. In a tie left goes before up, and up before corner, as the PNG
            // standard demands.
            const Lanes toLeft = magnitude(up - corner), toUp = magnitude(left - corner);
            const Lanes toCorner = magnitude(left + (up - corner - corner));
            const Lanes other = toUp > toCorner ? corner : up;
            predicted = toLeft > (toUp < toCorner ? toUp : toCorner) ? other : left;
            corner = up;
        }
        // Sums wrap at 256, so 200 + 100 becomes 44, and the next pixel must be predicted from the
        // wrapped value.
        left = (delta + predicted) & 255;
        const Bytes8 pixel = __builtin_convertvector(left, Bytes8);
        // Just one pixel is stored; the other lanes belong to pixels that are still filtered.
        std::memcpy(row + i, &pixel, PixelSize);
    }
}

ZOV_VECTORIZED static void addRowAbove(uint8_t *__restrict row, const uint8_t *__restrict above, size_t size)
{
    for (size_t i = 0; i < size; ++i)
        row[i] += above[i];
}

// NoFilter leaves the row as it is. An unknown filter does too, but gives false.
template <int PixelSize>
static bool unfilter(int filter, uint8_t *row, const uint8_t *above, size_t size)
{
    if (filter == SubFilter)
        unfilterPixels<PixelSize, SubFilter>(row, above, size);
    else if (filter == UpFilter)
        addRowAbove(row, above, size);
    else if (filter == AverageFilter)
        unfilterPixels<PixelSize, AverageFilter>(row, above, size);
    else if (filter == PaethFilter)
        unfilterPixels<PixelSize, PaethFilter>(row, above, size);
    return filter <= PaethFilter;
}

static auto unfilterFor(int bitsPerPixel)
{
    // Pixels smaller than a byte divide to 0 and take the default, as PNG filters work on whole
    // bytes there.
    switch (bitsPerPixel / 8) {
    case 2:
        return &unfilter<2>;
    case 3:
        return &unfilter<3>;
    case 4:
        return &unfilter<4>;
    case 6:
        return &unfilter<6>;
    case 8:
        return &unfilter<8>;
    default:
        return &unfilter<1>;
    }
}

namespace {

// The pixels of one round of interlacing, or all of them
struct Pass {
    // The first pixel of the round, and the distances to its next column and row.
    int x, y, xStep, yStep;
};

// Gives the inflated bytes piece by piece, and as many as a damaged file holds.
class Inflater {
public:
    // Keeps a pointer into the compressed data, which must outlive the inflater.
    explicit Inflater(const ByteReader &compressed)
        : next(compressed.current())
        , left(compressed.size())
    {
        if (inflateInit(&stream) != Z_OK)
            throw std::bad_alloc();
    }
    Inflater(const Inflater &) = delete;
    ~Inflater() { inflateEnd(&stream); }

    // Fills the target completely or fails, so the rows read before a damaged place are good and
    // can be shown.
    int read(uint8_t *target, size_t size)
    {
        stream.next_out = target;
        stream.avail_out = uInt(size);
        while (stream.avail_out) {
            // The input is handed over anew in each round, because zlib counts it in 32 bits and
            // there may be more.
            stream.next_in = next;
            stream.avail_in = uInt(std::min<size_t>(left, UINT32_MAX));
            const int result = inflate(&stream, Z_NO_FLUSH);
            left -= stream.next_in - next;
            next = stream.next_in;
            if (result == Z_DATA_ERROR || result == Z_NEED_DICT)
                return ZOV_CORRUPT;
            // The end of the data is no error if it comes with the last byte asked for; with room
            // left, the file is too short.
            if (result != Z_OK && stream.avail_out)
                return ZOV_READ_ERROR;
        }
        return ZOV_OK;
    }

private:
    // Zeroed so that zlib uses its own allocator.
    z_stream stream = {};
    const uint8_t *next;
    size_t left;
};

// Brings the compressed data of one image to the load as rows. Where it can, decode inflates
// everything at once and lets bands of rows be unfiltered in parallel. Interlaced, very large or
// damaged images go row by row through an Inflater instead. The decoder refers to the PngFile,
// which must outlive it.
class Decoder {
public:
    Decoder(const PngFile &file, const PngImage &image, ZOV_LOAD_CONTEXT *ctx);

    void declare(ZOV_IMAGE_HEADER *header) const;
    int decode(const ByteReader &compressed);

private:
    // Rounded up to whole bytes: ten pixels of one bit take two.
    size_t rowSize(int pixels) const { return (size_t(pixels) * bitsPerPixel + 7) / 8; }
    int putRow(const uint8_t *row, int y, std::vector<uint8_t> *scratch) const;
    bool inflateAtOnce(const ByteReader &compressed, ZovBuffer *rows) const;
    int decodeInflated(const ZovBuffer &rows) const;
    int decodePass(Inflater *inflater, const Pass &pass, uint8_t *picture) const;
    void scatter(const uint8_t *row, int count, const Pass &pass, uint8_t *wholeRow) const;

    const PngFile &file;
    ZOV_LOAD_CONTEXT *const ctx;
    // Members are initialised in this order, and bitsPerPixel needs samples, as unfilterRow needs
    // bitsPerPixel.
    const int width, height, samples, bitsPerPixel;
    const decltype(unfilterFor(0)) unfilterRow;
    // The transparent colour as the file's bytes, where no transparent index can tell it
    std::vector<uint8_t> colorKey;
};

Decoder::Decoder(const PngFile &file, const PngImage &image, ZOV_LOAD_CONTEXT *ctx)
    : file(file)
    , ctx(ctx)
    , width(image.width)
    , height(image.height)
    , samples(file.samplesPerPixel())
    , bitsPerPixel(samples * file.bitDepth)
    , unfilterRow(unfilterFor(bitsPerPixel))
{
    const bool keyed = file.colorType == PngRgb || (file.colorType == PngGrey && file.bitDepth == 16);
    // The tRNS chunk has two bytes for each sample, high byte first. With 8 bits the low ones
    // suffice: 0, 255, 0, 0, 0, 128 gives the key 255, 0, 128. A chunk of another length gives no
    // key.
    for (int i = 0; keyed && int(file.transparency.size()) == 2 * samples && i < 2 * samples; ++i) {
        if (file.bitDepth == 16 || i % 2)
            colorKey.push_back(file.transparency[i]);
    }
}

void Decoder::declare(ZOV_IMAGE_HEADER *header) const
{
    header->width = header->fileWidth = width;
    header->height = header->fileHeight = height;
    // Samples of 16 bits are delivered with 8, and a colour key becomes an alpha component; putRow
    // has to do just that.
    header->bitCount = std::min<int>(file.bitDepth, 8);
    header->components = samples + !colorKey.empty();
    header->fileBitsPerSample = file.bitDepth;
    header->fileSamples = samples;
    header->fileBytesPerLine = int32_t(rowSize(width));
    header->compression = ZOV_COMPRESSION_ZIP;
    header->xDpi = file.xDpi;
    header->yDpi = file.yDpi;
    // For grey of up to 8 bits the sample is its own index, found in the low byte of the two.
    if (file.colorType == PngGrey && file.bitDepth <= 8 && file.transparency.size() == 2)
        header->transparentIndex = file.transparency[1] & ((1 << file.bitDepth) - 1);
}

int Decoder::putRow(const uint8_t *row, int y, std::vector<uint8_t> *scratch) const
{
    if (file.bitDepth == 16 || !colorKey.empty()) {
        const int sampleSize = file.bitDepth / 8;
        // Four bytes per pixel always suffice, since a key exists just for images of one or three
        // samples.
        scratch->resize(size_t(width) * 4);
        uint8_t *out = scratch->data();
        for (int x = 0; x < width; ++x, row += samples * sampleSize) {
            // The first byte of a 16-bit sample is the high one, so 0x1234 becomes 0x12.
            for (int sample = 0; sample < samples; ++sample)
                *out++ = row[sample * sampleSize];
            // Compares the file's bytes, so 16-bit colours that differ in their low bytes alone
            // are not mistaken for the key.
            if (!colorKey.empty())
                *out++ = std::equal(colorKey.begin(), colorKey.end(), row) ? 0 : 255;
        }
        row = scratch->data();
    }
    return zovLoadPutBlock(ctx, row, 0, 0, y, 1, 0, width);
}

bool Decoder::inflateAtOnce(const ByteReader &compressed, ZovBuffer *rows) const
{
    // Each row has its filter byte in front. The test below keeps a tiny file that claims a huge
    // size from getting the memory for it.
    const size_t size = (rowSize(width) + 1) * height;
    if (size > std::min(maxInflatedAtOnce, compressed.size() * maxDeflateRatio) || !rows->allocate(size))
        return false;
    libdeflate_decompressor *inflater = libdeflate_alloc_decompressor();
    // Without a place for the actual size, libdeflate succeeds only if the output fills the buffer
    // exactly.
    const bool whole = inflater
        && libdeflate_zlib_decompress(inflater, compressed.current(), compressed.size(), rows->data(), size, nullptr)
            == LIBDEFLATE_SUCCESS;
    libdeflate_free_decompressor(inflater);
    return whole;
}

// A row that does not look at the one above it can begin a band of its own.
int Decoder::decodeInflated(const ZovBuffer &rows) const
{
    const size_t size = rowSize(width);
    const auto filtered = [&](int y) { return rows.data() + y * (size + 1); };
    // Moves the start of a band down to a row that needs none above it. The end goes the same way,
    // so that bands meet without gap or overlap: if rows 200 to 203 use UpFilter and 204 does not
    // look up, one band ends and the next begins at 204.
    const auto bandStart = [&](int y) {
        while (y > 0 && y<height && * filtered(y)> SubFilter)
            ++y;
        return y;
    };
    std::atomic<int> failure = ZOV_OK;
    zovParallelRows(height, width, [&](int first, int end) {
        // The zeros in above serve row 0, whose upper neighbour counts as 0. Rows are unfiltered
        // in a copy, which has the spare bytes that the vectors need.
        std::vector<uint8_t> row(size + rowSpare), above(size + rowSpare), scratch;
        for (int y = bandStart(first), last = bandStart(end); y < last; ++y, row.swap(above)) {
            std::memcpy(row.data(), filtered(y) + 1, size);
            const bool known = unfilterRow(*filtered(y), row.data(), above.data(), size);
            if (int status = known ? putRow(row.data(), y, &scratch) : ZOV_CORRUPT) {
                failure = status;
                return;
            }
        }
    });
    return failure;
}

void Decoder::scatter(const uint8_t *row, int count, const Pass &pass, uint8_t *wholeRow) const
{
    const size_t bits = bitsPerPixel;
    for (size_t i = 0, x = pass.x; i < size_t(count); ++i, x += pass.xStep) {
        // Smaller pixels are shifted to the top of a byte, which drops those before them, then
        // down and into place. With 2 bits and the pass { 1, 0, 2, 2 }, pixel 1 goes from bits 2
        // and 3 to column 3, bits 6 and 7. As they are or-ed in, the picture must start zeroed.
        if (bits >= 8)
            std::memcpy(wholeRow + x * bits / 8, row + i * bits / 8, bits / 8);
        else
            wholeRow[x * bits / 8] |= (uint8_t(row[i * bits / 8] << i * bits % 8) >> (8 - bits))
                << (8 - bits - x * bits % 8);
    }
}

// Without a picture to collect them in, the rows are put at once.
int Decoder::decodePass(Inflater *inflater, const Pass &pass, uint8_t *picture) const
{
    // Rounded up: with x 4 and step 8, a width of 5 gives one pixel and a width of 4 none. A pass
    // without columns has no filter bytes in the data either, so nothing may be read for it.
    const int count = (width - pass.x + pass.xStep - 1) / pass.xStep;
    const size_t size = rowSize(count);
    // Zeroed anew for each pass, as the filters treat every pass like an image of its own.
    std::vector<uint8_t> row(1 + size + rowSpare), above(row.size()), scratch;
    for (int y = pass.y; count > 0 && y < height; y += pass.yStep, row.swap(above)) {
        if (int status = inflater->read(row.data(), 1 + size))
            return status;
        if (!unfilterRow(row[0], &row[1], &above[1], size))
            return ZOV_CORRUPT;
        if (picture)
            scatter(&row[1], count, pass, picture + y * rowSize(width));
        if (int status = picture ? zovLoadProgress(ctx, 0) : putRow(&row[1], y, &scratch))
            return status;
    }
    return ZOV_OK;
}

int Decoder::decode(const ByteReader &compressed)
{
    // A failure here has put no row yet, so the slower way can begin again from the first byte.
    if (ZovBuffer rows; !file.interlaced && inflateAtOnce(compressed, &rows))
        return decodeInflated(rows);
    Inflater inflater(compressed);
    if (!file.interlaced)
        return decodePass(&inflater, { 0, 0, 1, 1 }, nullptr);

    // Of a tile of 8 by 8 pixels the passes bring 1, 1, 2, 4, 8, 16 and 32, together 64.
    static const Pass adam7[] = {
        { 0, 0, 8, 8 },
        { 4, 0, 8, 8 },
        { 0, 4, 4, 8 },
        { 2, 0, 4, 4 },
        { 0, 2, 2, 4 },
        { 1, 0, 2, 2 },
        { 0, 1, 1, 2 },
    };
    // Zeroed for the sake of scatter, and so that pixels of passes that never came are 0.
    const std::unique_ptr<uint8_t, void (*)(void *)> picture(
        static_cast<uint8_t *>(std::calloc(height, rowSize(width))), std::free);
    if (!picture)
        return ZOV_NO_MEMORY;
    int status = ZOV_OK;
    // One inflater serves all passes, whose rows follow each other in a single compressed stream.
    for (const Pass *pass = adam7; !status && pass != std::end(adam7); ++pass)
        status = decodePass(&inflater, *pass, picture.get());
    const bool wanted = !status || (ctx->params.flags & ZOV_LOAD_ACCEPT_DAMAGED);
    std::vector<uint8_t> scratch;
    for (int y = 0; wanted && y < height; ++y) {
        if (int stopped = putRow(picture.get() + y * rowSize(width), y, &scratch))
            return stopped;
    }
    return status;
}

} // namespace

// Moves the chunks' contents together and answers where they end.
static uint8_t *stripChunks(uint8_t *chunks, size_t size)
{
    // Both the number in front of an fdAT's pixels and the checksum behind a chunk have this size.
    constexpr int fieldSize = 4;
    uint8_t *end = chunks;
    for (ByteReader in(chunks, size); !in.atEnd(); in.skip(fieldSize)) {
        const size_t claimed = in.be32();
        const bool numbered = in.match("fdAT");
        if (!numbered && !in.match("IDAT"))
            break;
        ByteReader content = in.sub(std::min(claimed, in.left()));
        content.skip(numbered ? fieldSize : 0);
        // The target lies before the source, as a head at least is left out, but the two may
        // overlap.
        std::memmove(end, content.current(), content.left());
        end += content.left();
    }
    return end;
}

static int gatherData(ZOV_STREAM *stream, const PngImage &image, ZovBuffer *storage, ByteReader *compressed)
{
    // Counts the heads and checksums too, so there is room to read each extent whole behind the
    // stripped ones and strip it in place. A short read is no failure here; the inflating will
    // notice.
    uint64_t total = 0;
    for (const PngExtent &extent : image.data)
        total += extent.size;
    if (!storage->allocate(total))
        return ZOV_NO_MEMORY;
    uint8_t *next = storage->data();
    for (const PngExtent &extent : image.data) {
        zovSeek(stream, extent.offset);
        next = stripChunks(next, zovRead(next, 1, extent.size, stream));
    }
    *compressed = ByteReader(storage->data(), next - storage->data());
    return ZOV_OK;
}

// The one entry that is not opaque, if it is quite transparent; else -1.
static int soleTransparentEntry(const std::vector<uint8_t> &alphas)
{
    // So 255, 0, 255 gives 1, while 128, 0 gives -1 because of the half transparent entry, and an
    // empty list gives -1 too.
    const auto entry = std::find(alphas.begin(), alphas.end(), 0);
    const size_t opaque = std::count(alphas.begin(), alphas.end(), 255);
    return entry != alphas.end() && opaque == alphas.size() - 1 ? int(entry - alphas.begin()) : -1;
}

static void endWithPalette(const PngFile &file, ZOV_LOAD_CONTEXT *ctx)
{
    const std::vector<uint8_t> &alphas = file.transparency;
    // An index in the header or full opacity needs no alpha in the palette. A file without tRNS
    // counts as opaque, since its list is empty.
    if (soleTransparentEntry(alphas) >= 0 || std::all_of(alphas.begin(), alphas.end(), [](int a) { return a == 255; }))
        return zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, file.palette);
    uint8_t quads[256][4];
    for (size_t i = 0; i < 256; ++i) {
        std::memcpy(quads[i], file.palette[i], 3);
        quads[i][3] = i < alphas.size() ? alphas[i] : 255;
    }
    zovLoadEnd(ctx, ZOV_PALETTE_RGBA, 8, quads);
}

int zovDecodePngImage(
    ZOV_STREAM *stream, const PngFile &file, const PngImage &image, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header)
{
    Decoder decoder(file, image, ctx);
    decoder.declare(header);
    // Must come after declare and before zovLoadBegin, which is given the finished header.
    if (file.colorType == PngPalette)
        header->transparentIndex = soleTransparentEntry(file.transparency);
    if (int status = zovLoadBegin(ctx, header))
        return status;
    ZovBuffer storage;
    ByteReader compressed;
    int status = gatherData(stream, image, &storage, &compressed);
    if (!status)
        status = decoder.decode(compressed);
    // Once begun, the load is ended even if decoding failed, since rows delivered before that
    // still need their palette.
    if (file.colorType == PngPalette)
        endWithPalette(file, ctx);
    else
        zovLoadEnd(ctx);
    return status;
}
