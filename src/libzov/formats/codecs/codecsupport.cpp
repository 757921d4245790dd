/*
 * Helpers that codecs share on both ways, from a file to pixels and back. For loading, they look
 * at a stream without moving it, check sizes, fill the header and hand over decoded rows and EXIF
 * data. For saving, ZovKeptBlocks picks the metadata that suits the new file, ZovSavePixels
 * provides the rows, and zovCollect or zovWriteWholeFile deals with the coded bytes. ZovNamedInput
 * gives a stream's content a path in the file system. Functions that return an int status give
 * ZOV_OK or an error code, which the caller must pass on.
 */
#include "libzov/formats/codecs/codecsupport.h"

#include "libzov/core/parallel.h"
#include "platform/memory.h"

#include <algorithm>
#include <cstring>

constexpr std::string_view exifPrefix("Exif\0\0", 6);

std::string zovPeek(ZOV_STREAM *stream, size_t count)
{
    // Reads from the current position and goes back to it. Near the end of the file the string is
    // shorter than count, so its size tells how much there was.
    const int64_t start = zovTell(stream);
    std::string bytes(count, '\0');
    bytes.resize(zovRead(bytes.data(), 1, count, stream));
    zovSeek(stream, start);
    return bytes;
}

bool zovHasBrand(ZOV_STREAM *stream, std::initializer_list<std::string_view> brands)
{
    const std::string head = zovPeek(stream, 256);
    ByteReader in(head.data(), head.size());
    // The first box begins with its size, then "ftyp", so the stream must stand at the start of
    // the file. The size is held to the bytes at hand; a box of 24 bytes has its fields at 8, 12,
    // 16 and 20 compared.
    const size_t end = std::min<size_t>(in.be32(), head.size());
    if (!in.match("ftyp"))
        return false;
    for (size_t at = 8; at + 4 <= end; at += 4) {
        if (std::count(brands.begin(), brands.end(), std::string_view(head).substr(at, 4)))
            return true;
    }
    return false;
}

int zovCodecThreads(int64_t width, int64_t height)
{
    constexpr int costOfAPixel = 4;
    return zovThreadsFor(width * height * costOfAPixel);
}

bool zovCodecSizeIsSane(int64_t width, int64_t height)
{
    // The sides are checked before they are multiplied, so the product is formed from limited
    // values alone. An area of exactly 2^30 pixels still passes.
    return width > 0 && height > 0 && width <= ZOV_MAX_SIDE && height <= ZOV_MAX_SIDE && width * height <= 1 << 30;
}

bool zovCodecHasRoom(int64_t width, int64_t height, int bytesPerPixel)
{
    return platform::canProvide(size_t(width) * height * bytesPerPixel);
}

ZOV_IMAGE_HEADER zovCodecHeader(int width, int height, int channels, int fileBits, int compression)
{
    ZOV_IMAGE_HEADER header;
    zovInitImageHeader(&header);
    header.width = header.fileWidth = width;
    header.height = header.fileHeight = height;
    // The pixels handed over have 8 bits a channel whatever the file's depth, which is kept in
    // fileBitsPerSample.
    header.bitCount = 8;
    header.components = header.fileSamples = int16_t(channels);
    header.fileBitsPerSample = int16_t(fileBits);
    header.compression = int16_t(compression);
    return header;
}

void zovAddExifStructure(ZOV_LOAD_CONTEXT *ctx, const void *data, size_t size)
{
    if (!size || !zovLoadWantsBlock(ctx, ZOV_BLOCK_EXIF))
        return;
    const std::string_view bytes(static_cast<const char *>(data), size), head = bytes.substr(0, 32);
    // Codecs deliver the structure with different bytes in front, so its byte order mark is
    // searched in the first 32. A failed search gives the largest number, so min picks the mark
    // that exists. Data that start with "Exif\0\0" give 6; that prefix is cut off and put back
    // below, so that every block has it just once.
    const size_t start = std::min(head.find(std::string_view("II*\0", 4)), head.find(std::string_view("MM\0*", 4)));
    if (start == head.npos)
        return;
    const std::string block = std::string(exifPrefix).append(bytes.substr(start));
    zovAddMetadataBlock(ctx, ZOV_BLOCK_EXIF, block.data(), block.size());
}

int zovPutPicture(ZOV_LOAD_CONTEXT *ctx, const uint8_t *lines, size_t stride)
{
    const int width = ctx->header.width;
    // Each call gets the rows from first up to, but not including, end, and lines + first * stride
    // is where they begin. zovLoadEnd must wait until all rows are in.
    zovParallelRows(ctx->header.height, width, [&](int first, int end) {
        zovLoadPutBlock(ctx, lines + first * stride, stride, 0, first, end - first, 0, width);
    });
    zovLoadEnd(ctx);
    return zovLoadProgress(ctx, 0);
}

void zovUnpremultiplyRow(uint8_t *pixels, int width, int channels)
{
    for (int x = 0; x < width; ++x, pixels += channels) {
        const int alpha = pixels[channels - 1];
        // Alpha 0 would divide by zero, and 255 changes nothing.
        if (alpha == 0 || alpha == 255)
            continue;
        // Half of alpha is added to round: 64 at alpha 128 gives (16320 + 64) / 128 = 128. A
        // colour above its alpha, which proper premultiplied data don't have, would pass 255 and
        // is capped.
        for (int channel = 0; channel < channels - 1; ++channel)
            pixels[channel] = uint8_t(std::min((pixels[channel] * 255 + alpha / 2) / alpha, 255));
    }
}

ZovNamedInput::~ZovNamedInput()
{
    if (isCopy)
        zovDeleteFile(path());
}

int ZovNamedInput::open(ZOV_STREAM *stream)
{
    const int64_t start = zovTell(stream);
    // The file itself will do only when the stream stands at its start; a picture that begins
    // further in needs a copy of the rest. The copy lives as long as this object, which must
    // outlast the use of path().
    if (stream->path && *stream->path && start == 0) {
        name = stream->path;
        return ZOV_OK;
    }
    ZovBuffer bytes;
    if (int status = zovReadRest(stream, &bytes))
        return status;
    zovSeek(stream, start);
    char temporary[ZOV_PATH_SIZE];
    if (!zovGetTempFileName(temporary))
        return ZOV_CANNOT_CREATE;
    name = temporary;
    // Set before the writing, so that the destructor also removes a copy that was left incomplete.
    isCopy = true;
    const auto file = zovOwned(std::fopen(temporary, "wb"), std::fclose);
    // The flush brings out errors of buffered writes while they can still be reported.
    const bool written
        = file && std::fwrite(bytes.data(), 1, bytes.size(), file.get()) == bytes.size() && !std::fflush(file.get());
    return written ? ZOV_OK : ZOV_WRITE_ERROR;
}

int zovCollect(const std::function<int(ZOV_STREAM *)> &write, std::vector<uint8_t> *coded)
{
    // Declared before file, so it is destroyed after it: the memory stream must be closed before
    // its buffer is freed.
    struct Memory {
        ~Memory() { std::free(bytes); }
        char *bytes = nullptr;
        size_t size = 0;
    } memory;
    const auto file = zovOwned(open_memstream(&memory.bytes, &memory.size), std::fclose);
    if (!file)
        return ZOV_NO_MEMORY;
    ZOV_STREAM stream = { file.get(), 0, "", true, nullptr };
    if (int status = write(&stream))
        return status;
    // The flush is what updates the pointer and the size of a memory stream, so the bytes can't be
    // taken before it. On any failure coded stays as it was.
    if (std::fflush(file.get()) || std::ferror(file.get()))
        return ZOV_NO_MEMORY;
    coded->assign(memory.bytes, memory.bytes + memory.size);
    return ZOV_OK;
}

// The view points into the context's metadata and holds only as long as that does.
static std::string_view bytesOfBlock(const ZOV_SAVE_CONTEXT *ctx, int type)
{
    const ZOV_METADATA_BLOCK *block = zovFindMetadataBlock(ctx->metadata, type);
    return block ? std::string_view(reinterpret_cast<const char *>(block->data), size_t(block->size))
                 : std::string_view();
}

ZovKeptBlocks::ZovKeptBlocks(const ZOV_SAVE_CONTEXT *ctx)
    : xmp(bytesOfBlock(ctx, ZOV_BLOCK_XMP))
{
    const std::string_view block = bytesOfBlock(ctx, ZOV_BLOCK_EXIF);
    // A block without the prefix isn't kept. The prefix is taken off, and an orientation outside 1
    // to 8 counts as 1, upright.
    if (block.substr(0, exifPrefix.size()) == exifPrefix) {
        exif = block.substr(exifPrefix.size());
        if (!zovExifGetOrientation(ctx->metadata, &orientation) || orientation < 1 || orientation > 8)
            orientation = 1;
    }

    // Inks are written as RGB, which their profile does not describe.
    constexpr size_t colorSpaceOffset = 16;
    // An ICC profile has a header of 128 bytes that names its colour space at offset 16. A profile
    // is kept only if that matches the pixels to be written, so one for CMYK is dropped.
    const std::string_view profile = bytesOfBlock(ctx, ZOV_BLOCK_ICC);
    const bool isGrey = ctx->sourceType == ZOV_GREY || ctx->sourceType == ZOV_BINARY;
    if (profile.size() > 128 && profile.substr(colorSpaceOffset, 4) == (isGrey ? "GRAY" : "RGB "))
        icc = profile;
}

static int channelsNeeded(const ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->bitsPerPixel == 32)
        return 4;
    return ctx->sourceType == ZOV_GREY || ctx->sourceType == ZOV_BINARY ? 1 : 3;
}

int ZovSavePixels::take(ZOV_SAVE_CONTEXT *ctx, int wantedChannels)
{
    if (!zovCodecSizeIsSane(ctx->width, ctx->height))
        return ZOV_BAD_ARGUMENT;
    // With wantedChannels at 0 the source decides: 4 channels for 32 bits, 1 for grey or binary,
    // otherwise 3.
    channels = wantedChannels ? wantedChannels : channelsNeeded(ctx);
    ZOV_SAVE_HEADER header;
    zovInitSaveHeader(&header);
    header.bitCount = int16_t(8 * channels);
    if (int status = zovSaveBegin(ctx, &header))
        return status;

    stride = size_t(ctx->width) * channels;
    data = zovSaveDirectRow(ctx, 0);
    // The distance between the first two rows is the true stride, padding included: 5 pixels of 3
    // bytes can lie 16 apart instead of 15. Without direct access, with a single row or with rows
    // that run backwards in memory, the lines are copied without gaps. So data points either to
    // the context's rows or into copy.
    const uint8_t *second = data && ctx->height > 1 ? zovSaveDirectRow(ctx, 1) : nullptr;
    if (second && second > data) {
        stride = size_t(second - data);
    } else {
        if (!copy.allocate(uint64_t(stride) * ctx->height))
            return ZOV_NO_MEMORY;
        zovParallelRows(ctx->height, ctx->width, [&](int first, int end) {
            for (int line = first; line < end; ++line)
                zovSaveCopyLine(ctx, line, copy.data() + line * stride);
        });
        data = copy.data();
    }
    return zovSaveProgress(ctx, 0);
}

int zovWriteWholeFile(ZOV_SOURCE *source, const void *data, size_t size)
{
    const ZovStreamPtr out(zovOpenStream(source, ZOV_STREAM_WRITE));
    if (!out)
        return ZOV_CANNOT_CREATE;
    return zovWrite(data, size, out.get()) ? ZOV_OK : ZOV_WRITE_ERROR;
}
