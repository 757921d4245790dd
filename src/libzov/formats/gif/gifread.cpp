// GIF and its two relatives, JIF and HRU.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/gif/giffile.h"
#include "libzov/formats/gif/giflzw.h"

#include <algorithm>
#include <zlib.h>

// Samples stand high bits first and run on across line ends. Unless zlib unpacks everything into
// the buffer, there are no pixels at all, not even those before the damage.
static std::vector<uint8_t> unpackJifPixels(const std::vector<uint8_t> &deflated, int bits, size_t wanted)
{
    // Deflate packs at most 1032 to 1 and a sample takes at most a byte, so a huge size in a tiny
    // file does not make a huge buffer.
    std::vector<uint8_t> packed(std::min(wanted, deflated.size() * 1032)), pixels;
    uLongf size = packed.size();
    if ((bits != 1 && bits != 2 && bits != 4 && bits != 8)
        || uncompress(packed.data(), &size, deflated.data(), deflated.size()) != Z_OK)
        return pixels;
    // The cast drops the samples already taken: for the second 2-bit sample of 0xB4, the shift
    // leaves 0xD0, and >> 6 makes 3.
    for (size_t bit = 0; bit < 8 * size && pixels.size() < wanted; bit += bits)
        pixels.push_back(uint8_t(packed[bit / 8] << bit % 8) >> (8 - bits));
    return pixels;
}

// Hands each line that there is to `take`, cut short where the data end in it.
template <typename Take>
static int decodeLines(ZOV_STREAM *stream, GifKind kind, const GifImage &image, Take take)
{
    zovSeek(stream, image.dataOffset);
    const int bits = getc_unlocked(stream->file);
    std::vector<uint8_t> data;
    const bool whole = zovReadGifSubBlocks(stream, &data);
    const size_t width = image.place.width, wanted = width * image.place.height;
    const std::vector<uint8_t> pixels
        = kind == GifKind::Jif ? unpackJifPixels(data, bits, wanted) : zovGifLzwDecode(data, bits, wanted);

    size_t done = 0;
    // `done` counts in stored order, while `line` says where the pixels belong. A width of 0
    // yields no pixels, and the loop ends at once.
    for (const int line : zovGifLineOrder(image.place.height, image.isInterlaced())) {
        if (done >= pixels.size())
            break;
        if (int status = take(line, &pixels[done], int(std::min(width, pixels.size() - done))))
            return status;
        done += width;
    }
    // Enough pixels are a success even if the sub-blocks break off behind them. Otherwise whole
    // blocks mean bad data, and broken ones a file that ends early.
    return pixels.size() == wanted ? ZOV_OK : whole ? ZOV_CORRUPT : ZOV_READ_ERROR;
}

// Turns indices into RGBA and lays them over the canvas. Alpha is 0 at the transparent index, so
// what earlier images drew shows through. A decoding error is returned only after the frame has
// been drawn.
static int drawImage(ZOV_STREAM *stream, const GifFile &file, const GifImage &image, ZovAnimationCanvas *canvas)
{
    const ZOV_GIF_SCREEN &place = image.place;
    // An image 100 wide at left 50 on a canvas of 120 keeps 70 columns; one wholly outside gets 0
    // or less and is passed over.
    const int width = std::min<int>(place.width, file.width - place.left),
              height = std::min<int>(place.height, file.height - place.top);
    ZovScopedBitmap frame;
    if (width <= 0 || height <= 0)
        return ZOV_OK;
    if (!zovAllocateBitmap(&frame, ZOV_RGBA, 4, width, height))
        return ZOV_NO_MEMORY;
    const int decoded = decodeLines(stream, file.kind, image, [&](int line, const uint8_t *indices, int count) {
        for (int x = 0; line < height && x < std::min(count, width); ++x) {
            uint8_t *pixel = zovRow(&frame, line) + 4 * x;
            std::memcpy(pixel, &image.palette.colors[3 * indices[x]], 3);
            pixel[3] = indices[x] == image.transparentIndex ? 0 : 255;
        }
        return ZOV_OK;
    });
    const int drawn = canvas->draw(frame, place.left, place.top, ZovAnimationCanvas::Blend::Over, image.dispose);
    return drawn ? drawn : decoded;
}

static int readComposed(ZOV_STREAM *stream, const GifFile &file, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header)
{
    header->bitCount = 32;
    if (ctx->infoOnly)
        return zovLoadBegin(ctx, header);
    ZovAnimationCanvas canvas;
    if (int status = canvas.create(file.width, file.height, stream->size))
        return status;
    int drawn = ZOV_OK;
    // An image may leave parts of its predecessors visible, so all from 0 up to the wanted one are
    // drawn. An error in drawing stops the loop, yet the picture so far is handed over before that
    // error is returned.
    for (int i = 0; i <= ctx->imageIndex && !drawn; ++i) {
        drawn = drawImage(stream, file, file.images[i], &canvas);
        if (int status = zovLoadProgress(ctx, 0))
            return status;
    }
    const int status = zovLoadFinishedPicture(ctx, header, canvas.picture());
    return status ? status : drawn;
}

// Keeps the palette. The image stands at (left, top) of the header's size.
static int readIndexed(ZOV_STREAM *stream, const GifFile &file, const GifImage &image, int left, int top,
    ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header)
{
    const int bits = image.palette.bits;
    // The transparent index can lie beyond the palette: 4 colours with index 4 need a depth for 5.
    // Without a palette the depth is 8.
    header->bitCount = int16_t(bits ? std::max(bits, zovBitsForColors(image.transparentIndex + 1)) : 8);
    header->flags = ZOV_LINE_BYTE_PER_PIXEL;
    header->transparentIndex = int16_t(image.transparentIndex);
    if (int status = zovLoadBegin(ctx, header))
        return status;

    const int ground = image.transparentIndex >= 0 ? image.transparentIndex : file.background;
    // Sets the left margin for all lines of the image, as putLine writes only from `left` on.
    std::fill_n(ctx->lineBuffer, header->width, ground);
    const auto putLine = [&](int line, const uint8_t *indices, int count) {
        // The line has room because zovParseGif widened the screen around the first image, and a
        // JIF header has the image's own size. Columns behind `count` become ground, also where
        // the data end within a line.
        std::fill(std::copy_n(indices, count, ctx->lineBuffer + left), ctx->lineBuffer + header->width, ground);
        return zovLoadPutLines(ctx, 0, top + line, 1);
    };
    int status = decodeLines(stream, file.kind, image, putLine);
    // The lines above and below the image are plain ground; after an error they are not sent.
    std::fill_n(ctx->lineBuffer, header->width, ground);
    for (int line = 0; line < header->height && !status; ++line) {
        if (line < top || line >= top + image.place.height)
            status = zovLoadPutLines(ctx, 0, line, 1);
    }
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, bits ? image.palette.colors.data() : nullptr);
    return status;
}

static int parseForLoad(ZOV_STREAM *stream, GifKind kind, ZOV_LOAD_CONTEXT *ctx, GifFile *file)
{
    // One more than the index, so the wanted image is kept while those behind it are merely
    // counted.
    const int status = zovParseGif(stream, kind, size_t(ctx->imageIndex) + 1, file);
    if (status)
        return status == ZOV_BAD_DATA ? zovLoadRefuse(ctx, "The file holds no picture") : status;
    zovSetFrames(ctx, file->imageCount);
    if (!file->hasEnd)
        ctx->info.flags |= ZOV_INFO_DAMAGED;
    ctx->account.addUnknown(file->unknownBytes);
    // c_str() ends at the first zero, which takes off the one that writeExtensions stores.
    for (const std::string &comment : file->comments)
        zovAddComment(ctx, comment.c_str());
    if (!file->xmp.empty() && zovLoadWantsBlock(ctx, ZOV_BLOCK_XMP))
        zovAddMetadataBlock(ctx, ZOV_BLOCK_XMP, file->xmp.data(), file->xmp.size());
    return ZOV_OK;
}

static int readGif(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description, int origin, bool isWholeFile)
{
    GifFile file;
    if (int status = parseForLoad(stream, GifKind::Gif, ctx, &file))
        return status;
    // Parsing stopped behind the last block, and decoding will seek back, so the position must be
    // taken now.
    if (isWholeFile)
        ctx->account.close(stream, zovTell(stream));
    ZOV_IMAGE_HEADER header = zovImageHeader(file.width, file.height, 8, description);
    header.origin = int16_t(origin);
    header.compression = ZOV_COMPRESSION_LZW;
    const GifImage &first = file.images.front();
    // The first image can keep its palette; a later one may show colours from several and so comes
    // as 32 bits.
    return ctx->imageIndex > 0 ? readComposed(stream, file, ctx, &header)
                               : readIndexed(stream, file, first, first.place.left, first.place.top, ctx, &header);
}

int zovReadGif(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description, int origin)
{
    return readGif(stream, ctx, description, origin, false);
}

static int loadGif(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return readGif(stream, ctx, nullptr, 0, true);
}

static int zovReadJif(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    GifFile file;
    if (int status = parseForLoad(stream, GifKind::Jif, ctx, &file))
        return status;
    ctx->account.close(stream, zovTell(stream));
    const GifImage &image = file.images[ctx->imageIndex];
    // minmax gives references, here to fields of `file`, which outlives them.
    const auto [shorter, longer] = std::minmax(image.place.width, image.place.height);
    if (shorter < 1 || longer > longestJifSide)
        return zovLoadRefuse(ctx, "JIF : Bad picture's size !");
    ZOV_IMAGE_HEADER header = zovImageHeader(image.place.width, image.place.height, 8);
    header.compression = ZOV_COMPRESSION_ZIP;
    return readIndexed(stream, file, image, 0, 0, ctx, &header);
}

// Expects the stream behind the code size byte. A `firstLine` of height - 1 with a `lineStep` of
// -1 fills the picture from the bottom up. An incomplete last line is dropped, and `width` must
// not be 0, as it is a divisor.
int zovReadGifRaster(ZOV_STREAM *stream, int minimumCodeSize, uint8_t *lineBuffer, int firstLine, int lineStep,
    int width, int height, ZOV_LOAD_CONTEXT *ctx)
{
    std::vector<uint8_t> codes;
    const bool whole = zovReadGifSubBlocks(stream, &codes);
    const std::vector<uint8_t> pixels = zovGifLzwDecode(codes, minimumCodeSize, size_t(width) * height);
    const int lines = int(pixels.size() / width);
    for (int line = 0; line < lines; ++line) {
        std::copy_n(&pixels[size_t(line) * width], width, lineBuffer);
        if (int status = zovLoadPutLines(ctx, 0, firstLine + line * lineStep, 1))
            return status;
    }
    return lines == height ? ZOV_OK : whole ? ZOV_CORRUPT : ZOV_READ_ERROR;
}

static int zovReadHru(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[35];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    // Ten bytes are compared and the signature's other 18 passed over; size and flags follow as in
    // GIF.
    if (!in.match({ hruSignature, 10 }) || !in.skip(18))
        return ZOV_NOT_THIS_FORMAT;
    const int width = in.le16(), height = in.le16();
    const GifPalette palette = zovReadGifPalette(stream, in.u8());
    zovSkip(stream, 10);
    const int minimumCodeSize = getc_unlocked(stream->file);
    if (minimumCodeSize < 2 || minimumCodeSize > 9) {
        zovLoadRefuse(ctx, "HRU : Bad code's size !");
        return ZOV_NOT_THIS_FORMAT;
    }

    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, palette.bits);
    header.flags = ZOV_LINE_BYTE_PER_PIXEL;
    header.compression = ZOV_COMPRESSION_LZW;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovReadGifRaster(stream, minimumCodeSize, ctx->lineBuffer, 0, 1, width, height, ctx);
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, palette.colors.data());
    return status;
}

static int sendFrames(ZOV_STREAM *stream, GifKind kind, ZovFrameSender *sender)
{
    GifFile file;
    if (int status = zovParseGif(stream, kind, ZovFrameSender::maxFrames, &file))
        return status;
    ZovAnimationCanvas canvas;
    if (int status = canvas.create(file.width, file.height, stream->size))
        return status;
    // Each frame is the whole canvas as it stands after that image. The first error ends the loop,
    // with the earlier frames already sent.
    for (const GifImage &image : file.images) {
        if (int status = drawImage(stream, file, image, &canvas))
            return status;
        if (int status = sender->add(canvas.picture(), image.delay))
            return status;
    }
    return ZOV_OK;
}

int zovLoadAnimationGif(const char *path, const ZovFrameSink &sink)
{
    return zovLoadFrames(path, sink,
        [](ZOV_STREAM *stream, ZovFrameSender *sender) { return sendFrames(stream, GifKind::Gif, sender); });
}

int zovLoadAnimationJif(const char *path, const ZovFrameSink &sink)
{
    return zovLoadFrames(path, sink,
        [](ZOV_STREAM *stream, ZovFrameSender *sender) { return sendFrames(stream, GifKind::Jif, sender); });
}

// ZOV_FORMAT_ACCOUNTS stands in the rows whose loaders close the account. Only GIF names
// zovStoresInGif, since the other two writers store neither comment nor XMP.
static const ZOV_FORMAT rows[] = {
    { "gif", "CompuServe GIF", "gif,giff", ZOV_FORMAT_PROBED | ZOV_FORMAT_ACCOUNTS, loadGif, zovWriteGif,
        zovGifSaveTypes, nullptr, nullptr, nullptr, nullptr, zovStoresInGif },
    { "jif", "Jeff's Image Format", "jif", ZOV_FORMAT_PROBED | ZOV_FORMAT_ACCOUNTS, zovReadJif, zovWriteJif,
        zovGifSaveTypes },
    { "hru", "HRU", "hru", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovReadHru, zovWriteHru, zovGifSaveTypes },
};
static const ZovFormatFamily family(rows);
