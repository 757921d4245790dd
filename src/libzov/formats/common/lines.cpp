/*
 * Carries out the load and save protocols for simple formats, so that their code has little more
 * to supply than a header and the bytes. Loading goes from zovLoadBegin through putting lines to
 * zovLoadEnd, saving from zovSaveBegin through getting lines to zovSaveEnd. Some functions run
 * that whole course, others, like zovFillLines and zovForEachLine, only its middle. A function
 * that began the protocol also ends it when the middle step has failed.
 */
#include "libzov/formats/common/lines.h"

#include "libzov/core/guarded.h"
#include "libzov/core/parallel.h"

#include <vector>

#include <algorithm>

ZOV_IMAGE_HEADER zovImageHeader(int width, int height, int bitCount, const char *description)
{
    ZOV_IMAGE_HEADER header;
    zovInitImageHeader(&header);
    header.width = width;
    header.height = height;
    header.bitCount = int16_t(bitCount);
    zovSetDescription(&header, description);
    return header;
}

void zovReportFileDepth(ZOV_IMAGE_HEADER *header, int bitsPerSample, int samples)
{
    // The sides are copied, so width and height must be set before. For RGB of 16 bits a sample
    // this notes 16 and 3, while bitCount stays 24.
    header->fileWidth = header->width;
    header->fileHeight = header->height;
    header->fileBitsPerSample = int16_t(bitsPerSample);
    header->fileSamples = int16_t(samples);
}

int zovFillLines(ZOV_LOAD_CONTEXT *ctx, const std::function<int(int, uint8_t *)> &fill, int plane)
{
    // One buffer serves every line, so each is put before the next is filled.
    for (int line = 0; line < ctx->header.height; ++line) {
        if (int status = fill(line, ctx->lineBuffer))
            return status;
        if (int status = zovLoadPutLines(ctx, plane, line, 1))
            return status;
    }
    return ZOV_OK;
}

int zovFillLinesInParallel(ZOV_LOAD_CONTEXT *ctx, int64_t workPerLine, const std::function<void(int, uint8_t *)> &fill)
{
    const ZOV_IMAGE_HEADER &header = ctx->header;
    const size_t stride = size_t(header.bytesPerPlane) * size_t(header.planes);
    zovParallelRows(header.height, workPerLine, [&](int first, int end) {
        // Each call for a range of rows has its own buffer, which takes memory only once a row
        // cannot be written in place. `fill` may run in several threads at once and must not
        // change shared data unguarded.
        std::vector<uint8_t> converted;
        for (int line = first; line < end && zovLoadProgress(ctx, 0) == ZOV_OK; ++line) {
            if (uint8_t *row = zovLoadDirectRow(ctx, line)) {
                fill(line, row);
                // A row filled in place goes through no put call, so it is counted here.
                zovLoadProgress(ctx, 1);
                continue;
            }
            converted.resize(stride);
            fill(line, converted.data());
            zovLoadPutBlock(ctx, converted.data(), stride, 0, line, 1, 0, header.width);
        }
    });
    return zovLoadProgress(ctx, 0);
}

int zovLoadFinishedPicture(ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header, const ZOV_BITMAP &picture)
{
    header->width = picture.width;
    header->height = picture.height;
    // Three bytes a pixel give 24 bits, four give 32.
    header->bitCount = int16_t(8 * picture.bytesPerPixel);
    if (int status = zovLoadBegin(ctx, header))
        return status;
    const int status = zovLoadPutBlock(ctx, picture.data, picture.bytesPerLine, 0, 0, picture.height, 0, picture.width);
    zovLoadEnd(ctx);
    return status;
}

bool zovIsPlausible(const ZOV_IMAGE_HEADER &header, int64_t fileSize)
{
    // Bits of a pixel over all planes, with 0 components counting as one. 1000 x 800 pixels of 24
    // bits come to 800000 / 8 * 24 = 2400000 bytes, which are weighed against the file's size.
    const int64_t bits = int64_t(header.planes) * header.bitCount * std::max<int>(header.components, 1);
    const auto [shorter, longer] = std::minmax(header.width, header.height);
    // zovLoadBegin refuses a picture without pixels.
    return shorter < 1 || (longer <= ZOV_MAX_SIDE && zovMayUnfoldTo(int64_t(shorter) * longer / 8 * bits, fileSize));
}

// The header is a copy, so the flag added here does not reach the caller's.
int zovLoadRawLines(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER header, unsigned paletteFlags,
    int paletteBits, const void *palette)
{
    // These simple formats name a fourth byte, which many programs left empty.
    header.flags |= ZOV_LINE_ALPHA_MAY_BE_UNUSED;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovReadRawLines(stream, ctx, &header);
    zovLoadEnd(ctx, paletteFlags, paletteBits, palette);
    return status;
}

int zovLoadRawLinesAt(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const ZOV_IMAGE_HEADER &header, int64_t offset,
    unsigned paletteFlags, const void *palette)
{
    zovSeek(stream, offset);
    return zovLoadRawLines(stream, ctx, header, paletteFlags, 8, palette);
}

int zovLoadLines(ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header, const uint8_t *lines, size_t size,
    unsigned paletteFlags, int paletteBits, const void *palette)
{
    if (int status = zovLoadBegin(ctx, header))
        return status;
    // The size is divided by the stride, which must not be zero. An incomplete last line is
    // dropped: 4250 bytes at 100 a line give 42 lines, and if the height is 50, those are put
    // before the result becomes ZOV_READ_ERROR.
    const size_t stride = size_t(header->bytesPerPlane) * header->planes;
    const int count = int(std::min<size_t>(size / stride, size_t(header->height)));
    const int status = zovLoadPutBlock(ctx, lines, stride, 0, 0, count, 0, header->width);
    zovLoadEnd(ctx, paletteFlags, paletteBits, palette);
    return status ? status : count < header->height ? ZOV_READ_ERROR : ZOV_OK;
}

ZOV_SAVE_HEADER zovSaveHeader(int bitCount, uint32_t flags)
{
    ZOV_SAVE_HEADER header;
    zovInitSaveHeader(&header);
    header.bitCount = int16_t(bitCount);
    header.flags = flags;
    return header;
}

ZOV_SAVE_HEADER zovIndexedSaveHeader(int bitCount, uint32_t flags)
{
    ZOV_SAVE_HEADER header = zovSaveHeader(bitCount, flags);
    header.paletteFlags = ZOV_PALETTE_RGB;
    header.paletteBits = 8;
    return header;
}

// `header` must be the one that zovSaveBegin was given, because the lines are taken from its
// buffer.
int zovForEachLine(ZOV_SAVE_CONTEXT *ctx, const ZOV_SAVE_HEADER &header, const std::function<int(uint8_t *)> &write)
{
    for (int line = 0; line < ctx->height; ++line) {
        if (int status = zovSaveGetLines(ctx, line, 1))
            return status;
        if (int status = write(header.lineBuffer))
            return status;
    }
    return ZOV_OK;
}

int zovWriteRawLines(ZOV_STREAM *stream, ZOV_SAVE_CONTEXT *ctx, const ZOV_SAVE_HEADER &header)
{
    return zovForEachLine(ctx, header, [&](const uint8_t *line) {
        return zovWrite(line, size_t(header.planes) * header.bytesPerPlane, stream) ? ZOV_OK : ZOV_WRITE_ERROR;
    });
}

int zovSaveWith(
    ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx, ZOV_SAVE_HEADER *header, const std::function<int(ZOV_STREAM *)> &write)
{
    // Opened before the protocol begins, so that a file that cannot be created leaves nothing to
    // end.
    const ZovStreamPtr out(zovOpenStream(source, ZOV_STREAM_WRITE));
    if (!out)
        return ZOV_CANNOT_CREATE;
    if (int status = zovSaveBegin(ctx, header))
        return status;
    const int status = write(out.get());
    zovSaveEnd(ctx);
    return status;
}

std::string_view zovFileNameOf(const ZOV_SOURCE &source)
{
    const std::string_view path = source.path;
    // Without a slash rfind gives npos, and adding 1 wraps to 0, which keeps the whole path. The
    // view is no copy and must not outlive the source's path.
    return path.substr(path.rfind('/') + 1);
}

int zovSaveAsOnlyPage(const ZOV_MULTIPAGE_WRITER &writer, ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    void *handle = nullptr;
    if (int status = writer.begin(&handle, source, 1, &ctx->params))
        return status;
    // `end` takes the handle, so it is called after a failed `add` too. The error of `add` then
    // comes before that of `end`.
    const int added = zovGuarded([&] { return writer.add(handle, ctx); });
    const int ended = writer.end(handle);
    return added ? added : ended;
}

void zovWriteZeros(int64_t count, ZOV_STREAM *stream)
{
    // A count of zero or less writes nothing.
    while (count-- > 0)
        zovWriteByte(0, stream);
}
