/*
 * Fetches the lines of a page being saved, codes them strip by strip and writes them to the
 * stream. Fax and PackBits strips are coded straight into the stream one after another; the other
 * kinds are coded in memory by several threads and then written in order. Both ways end in
 * placeStrip, which notes offset and size in the page and reports progress. The page's layout must
 * be settled and its strip lists sized beforehand, and JPEG pages need their shared tables made
 * with the same settings.
 */
#include "libzov/formats/tiff/tiffstrips.h"

#include "libzov/core/parallel.h"
#include "libzov/formats/jpeg/jpegcodec.h"
#include "libzov/formats/tiff/ccitt.h"
#include "libzov/formats/tiff/tifflzw.h"

#include <algorithm>
#include <atomic>
#include <libdeflate.h>

using Bytes = std::vector<uint8_t>;

static int rowsOfStrip(const ZOV_SAVE_CONTEXT *ctx, const TiffPage &page, int strip)
{
    // The last strip may be shorter: of 100 rows in strips of 16, strip 6 has 4.
    return std::min(page.rowsPerStrip, ctx->height - strip * page.rowsPerStrip);
}

static void fetchStrip(const ZOV_SAVE_CONTEXT *ctx, const TiffPage &page, int strip, Bytes *rows)
{
    const int count = rowsOfStrip(ctx, page, strip);
    // The size is exact, since the coders take the amount of data from it.
    rows->resize(size_t(count) * page.bytesPerRow);
    for (int y = 0; y < count; y++)
        zovSaveCopyLine(ctx, strip * page.rowsPerStrip + y, &(*rows)[size_t(y) * page.bytesPerRow]);
}

static void configureJpeg(jpeg_compress_struct *info, const ZOV_SAVE_CONTEXT *ctx, const TiffPage &page)
{
    // libjpeg picks its defaults from these two, so they come first; the defaults in turn would
    // overwrite the quality and the header flag.
    info->input_components = page.bitsPerPixel / 8;
    info->in_color_space = info->input_components == 1 ? JCS_GRAYSCALE : JCS_RGB;
    // The defaults sample as TIFF assumes: 2 x 2 for colour, 1 x 1 for grey.
    jpeg_set_defaults(info);
    jpeg_set_quality(info, ctx->params.quality, TRUE);
    info->write_JFIF_header = FALSE;
}

// Makes a stream of tables without a picture. It needs the same configureJpeg as codeJpeg, whose
// strips rely on these tables without repeating them.
int zovTiffMakeJpegTables(const ZOV_SAVE_CONTEXT *ctx, TiffPage *page)
{
    ZovJpegMemoryTarget target;
    ZovJpegEncoder encoder;
    const bool ok = encoder.run([&] {
        encoder.info.dest = &target;
        configureJpeg(&encoder.info, ctx, *page);
        jpeg_write_tables(&encoder.info);
    });
    page->jpegTables = std::move(target.bytes);
    return ok ? 0 : ZOV_CODEC_FAILED;
}

static bool codeJpeg(const ZOV_SAVE_CONTEXT *ctx, const TiffPage &page, Bytes &rows, Bytes *out)
{
    ZovJpegMemoryTarget target;
    ZovJpegEncoder encoder;
    jpeg_compress_struct &info = encoder.info;
    const bool ok = encoder.run([&] {
        info.dest = &target;
        info.image_width = ctx->width;
        info.image_height = JDIMENSION(rows.size() / page.bytesPerRow);
        configureJpeg(&info, ctx, page);
        // Marks the tables as already written, so the strip leaves them out. It has to follow
        // configureJpeg, since setting the quality marks them as unwritten again.
        jpeg_suppress_tables(&info, TRUE);
        jpeg_start_compress(&info, FALSE);
        for (JSAMPROW row = rows.data(); row < rows.data() + rows.size(); row += page.bytesPerRow)
            jpeg_write_scanlines(&info, &row, 1);
        jpeg_finish_compress(&info);
    });
    *out = std::move(target.bytes);
    return ok;
}

static void takeDifferences(const TiffPage &page, Bytes &rows)
{
    const int step = page.bitsPerPixel / 8;
    for (uint8_t *row = rows.data(); row < rows.data() + rows.size(); row += page.bytesPerRow) {
        // From the end backwards, so that the neighbour is still the original: 10, 12, 15 with a
        // step of 1 becomes 10, 2, 3.
        for (int i = page.bytesPerRow - 1; i >= step; i--)
            row[i] -= row[i - step];
    }
}

// Codes the strips `first` on, as many as `coded` has places, taking the next one that is free.
static bool codeStrips(
    const ZOV_SAVE_CONTEXT *ctx, const TiffPage &page, int first, std::atomic<size_t> &next, std::vector<Bytes> &coded)
{
    const int defaultLevel = 6;
    const bool deflate = page.compression == TiffCompression::Deflate;
    // Each call has a compressor and a row buffer of its own, because several threads run this at
    // once.
    const std::unique_ptr<libdeflate_compressor, void (*)(libdeflate_compressor *)> deflater(
        deflate ? libdeflate_alloc_compressor(defaultLevel) : nullptr, libdeflate_free_compressor);
    if (deflate && !deflater)
        return false;
    Bytes rows;
    // The atomic counter hands out an index once, so threads write to different places of coded
    // and need no lock.
    for (size_t index; (index = next++) < coded.size();) {
        Bytes &out = coded[index];
        out.clear();
        fetchStrip(ctx, page, first + int(index), page.compression == TiffCompression::None ? &out : &rows);
        if (page.predictor)
            takeDifferences(page, rows);
        if (page.compression == TiffCompression::Lzw) {
            zovTiffLzwEncode(rows.data(), rows.size(), &out);
        } else if (deflate) {
            // Room for the worst case first, then cut to the length that came out.
            out.resize(libdeflate_zlib_compress_bound(deflater.get(), rows.size()));
            out.resize(libdeflate_zlib_compress(deflater.get(), rows.data(), rows.size(), out.data(), out.size()));
        } else if (page.compression == TiffCompression::Jpeg && !codeJpeg(ctx, page, rows, &out)) {
            return false;
        }
    }
    return true;
}

// Lets `write` put out the strip at an even offset, and notes where it went.
template <class Write>
static int placeStrip(ZOV_STREAM *stream, ZOV_SAVE_CONTEXT *ctx, TiffPage *page, int strip, Write write)
{
    int64_t start = zovTell(stream);
    // A start at 1001 moves to 1002, and the padding byte counts for no strip. JPEG strips follow
    // without it.
    if (start % 2 && page->compression != TiffCompression::Jpeg)
        start += zovWrite("", 1, stream);
    const bool written = write();
    const int64_t end = zovTell(stream);
    // ferror also catches writes whose results the callback drops, as in writeFax. Offsets have 32
    // bits in the file.
    if (!written || ferror(stream->file) || end > UINT32_MAX)
        return ZOV_WRITE_ERROR;
    page->stripOffsets[strip] = uint32_t(start);
    page->stripSizes[strip] = uint32_t(end - start);
    return zovSaveProgress(ctx, rowsOfStrip(ctx, *page, strip));
}

// Batches of strips are coded side by side in memory, then written in order.
static int writeInBatches(ZOV_STREAM *stream, ZOV_SAVE_CONTEXT *ctx, TiffPage *page)
{
    const int64_t batchBytes = 8 << 20, stripBytes = int64_t(page->bytesPerRow) * page->rowsPerStrip;
    // A strip larger than 8 MiB makes a batch of its own. Strips of 21000 bytes go 399 to a batch,
    // which bounds the memory in use.
    const int strips = int(page->stripOffsets.size()), batch = int(std::max<int64_t>(batchBytes / stripBytes, 1));
    std::vector<Bytes> coded;
    for (int first = 0; first < strips; first += batch) {
        const int count = std::min(batch, strips - first);
        const int threads
            = page->compression == TiffCompression::None ? 1 : std::min(count, zovThreadsFor(count * stripBytes * 4));
        coded.resize(count);
        std::atomic<size_t> next = 0;
        std::atomic<bool> failed = false;
        // The tasks use next, failed and coded by reference, so zovParallelTasks has to wait for
        // all of them before it returns.
        zovParallelTasks(threads, threads, [&](int) {
            if (!codeStrips(ctx, *page, first, next, coded))
                failed = true;
        });
        if (failed)
            return ZOV_CODEC_FAILED;
        for (int i = 0; i < count; i++) {
            if (int status = placeStrip(
                    stream, ctx, page, first + i, [&] { return zovWrite(coded[i].data(), coded[i].size(), stream); }))
                return status;
        }
    }
    return 0;
}

static int writePackBits(ZOV_STREAM *stream, ZOV_SAVE_CONTEXT *ctx, TiffPage *page)
{
    Bytes row;
    int status = 0, length;
    // zovTiffSetupPage gives PackBits one row to a strip, so y is also the strip's number.
    for (int y = 0; y < ctx->height && !status; y++) {
        fetchStrip(ctx, *page, y, &row);
        status = placeStrip(stream, ctx, page, y,
            [&] { return zovPackBitsEncode(stream, row.data(), page->bytesPerRow, &length) == 0; });
    }
    return status;
}

static int writeFax(ZOV_STREAM *stream, ZOV_SAVE_CONTEXT *ctx, TiffPage *page)
{
    Bytes rows(size_t(page->bytesPerRow) * page->rowsPerStrip);
    ZOV_FAX_ENCODER encoder = {};
    encoder.bytesPerRow = page->bytesPerRow;
    encoder.pixelsPerRow = ctx->width;
    encoder.group3Options = page->twoDimensional;
    encoder.compression = uint16_t(page->compression);
    int status = zovFaxEncoderBegin(stream, &encoder);
    for (int strip = 0; strip < int(page->stripOffsets.size()) && !status; strip++) {
        fetchStrip(ctx, *page, strip, &rows);
        // The save's lines have 1 for white, while fax pages are marked WhiteIsZero.
        for (uint8_t &byte : rows)
            byte = uint8_t(~byte);
        status = placeStrip(stream, ctx, page, strip, [&] {
            zovFaxEncoderResetLine(&encoder);
            zovFaxEncodeLines(rows.data(), rows.size(), &encoder);
            // The flush belongs inside the callback, since placeStrip takes the end of the strip
            // right after it.
            zovFaxEncoderFlush(&encoder);
            return true;
        });
    }
    zovFaxWriteRtc(&encoder);
    return status;
}

int zovTiffWriteStrips(ZOV_STREAM *stream, ZOV_SAVE_CONTEXT *ctx, TiffPage *page)
{
    if (page->compression == TiffCompression::Group3 || page->compression == TiffCompression::Group4)
        return writeFax(stream, ctx, page);
    return (page->compression == TiffCompression::PackBits ? writePackBits : writeInBatches)(stream, ctx, page);
}
