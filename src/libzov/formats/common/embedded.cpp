/*
 * Finds pictures inside other files by their marks and passes them to the reader for their kind.
 * One scan serves both the search for the first picture and the choice of the wanted one, with a
 * callback that decides whether to go on. Reading at an offset shields the outer file's image
 * index and count from the inner reader. Two small helpers compare and search for plain bytes.
 */
#include "libzov/formats/common/embedded.h"

#include <algorithm>
#include <utility>
#include <vector>

static int readTiffFromHere(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description)
{
    // Offsets in a TIFF count from its own beginning. One that starts further on is copied, so
    // that its first byte is at position 0 of a stream.
    if (zovTell(stream) == 0)
        return zovReadTiff(stream, ctx, description);
    ZovBuffer rest;
    if (int status = zovReadRest(stream, &rest))
        return status;
    // The buffer is declared before the stream and so outlives it.
    const ZovStreamPtr tiff(zovOpenMemoryStream(rest.data(), rest.size()));
    return tiff ? zovReadTiff(tiff.get(), ctx, description) : ZOV_READ_ERROR;
}

static int readHere(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZovPictureKind kind, const char *description, int origin)
{
    switch (kind) {
    case ZovPictureKind::Jpeg:
        return zovReadJpeg(stream, ctx, description, origin);
    case ZovPictureKind::Png:
        return zovReadPng(stream, ctx, description);
    case ZovPictureKind::Gif:
        return zovReadGif(stream, ctx, description, origin);
    case ZovPictureKind::Bmp:
        // The BMP reader is also told where the picture begins, as the stream may hold other data
        // before it.
        return zovReadBmp(stream, ctx, description, zovTell(stream));
    case ZovPictureKind::Tiff:
        return readTiffFromHere(stream, ctx, description);
    case ZovPictureKind::Targa:
        return zovReadTarga(stream, ctx, description);
    case ZovPictureKind::Pict:
        return zovReadPict(stream, ctx);
    }
    return ZOV_BAD_DATA;
}

int zovReadPictureAt(
    ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZovPictureKind kind, int64_t offset, const char *description, int origin)
{
    if (offset < 0 || offset >= stream->size || !zovSeek(stream, offset))
        return ZOV_READ_ERROR;
    // The index counts pictures in the outer file. If the fourth is wanted, the inner reader must
    // still read its first image, not its fourth. Both values are put back after a failure too.
    const int index = std::exchange(ctx->imageIndex, 0), count = ctx->imageCount;
    const int status = readHere(stream, ctx, kind, description, origin);
    ctx->imageIndex = index;
    ctx->imageCount = count;
    return status;
}

int zovReadPictureIn(const void *data, size_t size, ZOV_LOAD_CONTEXT *ctx, ZovPictureKind kind, const char *description)
{
    // Empty data opens no stream and ends as a read error.
    const ZovStreamPtr picture(size ? zovOpenMemoryStream(data, size) : nullptr);
    return picture ? zovReadPictureAt(picture.get(), ctx, kind, 0, description) : ZOV_READ_ERROR;
}

void zovFindPictures(ZOV_STREAM *stream, int64_t start, int64_t length, ZovPictureMarks marks,
    const std::function<bool(const ZovFoundPicture &)> &found)
{
    std::vector<uint8_t> block(65536);
    // The last four bytes read are kept across blocks, so a mark that is split between two blocks
    // is still found. A mark can have at most four bytes.
    uint32_t window = 0;
    int64_t offset = start;
    const int64_t end = std::min(stream->size, start + length);
    while (offset < end && zovSeek(stream, offset)) {
        const size_t size = zovRead(block.data(), 1, std::min<int64_t>(block.size(), end - offset), stream);
        if (!size)
            return;
        for (size_t i = 0; i < size; ++i) {
            window = window << 8 | block[i];
            for (const ZovPictureMark &mark : marks) {
                // The mark ends at the current byte, and the picture may begin some way before it.
                // If a mark of 4 bytes with distance 6 ends at byte 109, the picture begins at 110
                // - 4 - 6 = 100.
                const int64_t beginning = offset + int64_t(i) + 1 - mark.length - mark.distance;
                // The mark itself must lie wholly after the start, or the zeros that the window
                // begins with could pass for bytes of the file. The picture's beginning may lie
                // before the start, but not before the file.
                if ((window & mark.mask) == mark.value && beginning >= 0
                    && offset + int64_t(i) + 1 - start >= mark.length && !found({ mark.kind, beginning }))
                    return;
            }
        }
        // Going on by what was really read leaves no gap after a short read.
        offset += int64_t(size);
    }
}

bool zovFindPicture(ZOV_STREAM *stream, int64_t start, int64_t length, ZovPictureMarks marks, ZovFoundPicture *picture)
{
    bool any = false;
    zovFindPictures(stream, start, length, marks, [&](const ZovFoundPicture &found) {
        *picture = found;
        any = true;
        // Stopping at once makes this the first match. Without one, the caller's picture is left
        // as it was.
        return false;
    });
    return any;
}

int zovReadWantedPicture(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int64_t start, ZovPictureMarks marks,
    const char *description, const char *noneMessage, ZovCounting counting)
{
    // Stopping early leaves a count that reaches only to the wanted picture: index 2 gives 3, even
    // if more follow. Both conditions are needed for that.
    const bool mayStop = counting == ZovCounting::UpToTheWanted && zovIsReducedLoad(ctx);
    ZovFoundPicture wanted = { ZovPictureKind::Jpeg, -1 };
    int count = 0;
    zovFindPictures(stream, start, stream->size, marks, [&](const ZovFoundPicture &found) {
        if (count++ == ctx->imageIndex)
            wanted = found;
        // The scan goes on until the wanted picture is found, and beyond it where the full count
        // is needed.
        return wanted.offset < 0 || !mayStop;
    });
    // This is set before the reading, which saves and restores the count around the inner reader.
    ctx->imageCount = std::max(count, 1);
    if (wanted.offset < 0)
        return zovLoadRefuse(ctx, noneMessage);
    return zovReadPictureAt(stream, ctx, wanted.kind, wanted.offset, description);
}

bool zovHasBytesAt(ZOV_STREAM *stream, int64_t offset, std::string_view bytes)
{
    char found[64];
    // Text longer than the buffer, or cut off by the end of the file, counts as not found.
    return bytes.size() <= sizeof found && zovSeek(stream, offset)
        && zovRead(found, 1, bytes.size(), stream) == bytes.size() && std::string_view(found, bytes.size()) == bytes;
}

int64_t zovFindText(ZOV_STREAM *stream, int64_t start, std::string_view text)
{
    // Blocks overlap by the length of the text, so one that begins at the last byte of a step is
    // still seen whole.
    std::vector<char> block(65536 + text.size());
    for (int64_t offset = start; offset < stream->size && zovSeek(stream, offset); offset += 65536) {
        const size_t size = zovRead(block.data(), 1, block.size(), stream);
        const size_t found = std::string_view(block.data(), size).find(text);
        if (found != std::string_view::npos)
            return offset + int64_t(found);
    }
    return -1;
}
