// The TIFF reader, and the format's row. Strips and tiles ("blocks") are decoded side by side.
#include "libzov/core/parallel.h"
#include "libzov/core/zovcodec.h"
#include "libzov/formats/common/lines.h"
#include "libzov/formats/tiff/tiffcontents.h"
#include "libzov/formats/tiff/tiffdecoder.h"
#include "libzov/formats/tiff/tiffpicture.h"
#include "libzov/formats/tiff/tiffwrite.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <mutex>

namespace {

// Both lists run through the blocks of the first plane, then those of the second, and so on.
struct BlockTable {
    std::vector<uint64_t> offsets;
    std::vector<uint64_t> sizes; // may be missing
};

// Some rows of one block.
struct Piece {
    // Counted within one plane; decodePlane adds the distance to the other planes.
    size_t block;
    int x;
    int y;
    int rows;
    // Nonzero only for uncompressed blocks, as no others are cut into several pieces.
    uint64_t skipped; // bytes of the block before these rows
};

// Reads pieces into the bitmap, on one thread.
class PieceReader {
public:
    // The file, picture and table are kept by reference and must outlive the reader. The buffers
    // are reused from piece to piece, so each thread needs a reader of its own.
    PieceReader(
        const TiffStructure &file, const TiffPicture &source, const BlockTable &blocks, ZOV_LOAD_CONTEXT *context)
        : tiff(file)
        , picture(source)
        , table(blocks)
        , ctx(context)
        , decoder(source)
        , converter(source)
    {
    }

    int read(const Piece &piece);

private:
    int decodePlane(const Piece &piece, int plane, size_t budget, size_t *produced);

    const TiffStructure &tiff;
    const TiffPicture &picture;
    const BlockTable &table;
    ZOV_LOAD_CONTEXT *ctx;
    TiffDecoder decoder;
    TiffRowConverter converter;
    ZovBuffer input;
    ZovBuffer planes[4];
};

} // namespace

static bool reserve(ZovBuffer &buffer, uint64_t size)
{
    // With some room to spare, since coded strips differ a little in size.
    return buffer.size() >= size + TiffDecoder::slack || buffer.allocate(size + size / 8 + TiffDecoder::slack);
}

// Leaves one plane's rows in planes[plane] and their length in produced, which also counts on
// failure: read uses it to save the complete rows.
int PieceReader::decodePlane(const Piece &piece, int plane, size_t budget, size_t *produced)
{
    const int storedPlane = picture.planarConfig == 2 ? picture.firstSample + plane : plane;
    // With 4 blocks in a plane, block 2 of plane 1 is entry 6 of the table.
    const size_t block = piece.block + size_t(storedPlane) * picture.blocksAcross() * picture.blocksDown();
    *produced = 0;
    // This also keeps the start of the rows inside the file, so that the subtraction from its size
    // below can't wrap around.
    if (block >= table.offsets.size() || !tiff.contains(table.offsets[block], piece.skipped))
        return ZOV_READ_ERROR;
    // Has to come before the return for sparse blocks, because read fills the whole budget with
    // zeros even when nothing was decoded.
    if (!reserve(planes[plane], budget))
        return ZOV_NO_MEMORY;
    // A sparse file leaves out its empty blocks.
    const uint64_t offset = table.offsets[block] + piece.skipped;
    if (table.offsets[block] == 0)
        return 0;

    // Plain rows are there whatever the count says; no code grows to more than the limit.
    const bool plain = picture.compression == TiffCompression::None;
    // 0 stands for an unknown length, and then the limit decides how much is read.
    const uint64_t declared = plain ? budget : block < table.sizes.size() ? table.sizes[block] : 0;
    // For 16 rows of 1000 bytes this allows 10 * 32000 + 65536 = 385536 bytes. It keeps a wrong
    // count from asking for a huge buffer.
    const uint64_t limit = 10 * uint64_t(picture.bytesOfRows(piece.rows + 16)) + 65536;
    const size_t size = std::min({ declared ? declared : limit, limit, tiff.size() - offset });
    // Plain rows are read straight into the plane, so decode gets the same memory as source and
    // target. Their size is at most the budget, so the second reserve leaves that buffer alone.
    ZovBuffer &source = plain ? planes[plane] : input;
    if (!reserve(source, size))
        return ZOV_NO_MEMORY;
    if (!tiff.read(offset, source.data(), size))
        return ZOV_READ_ERROR;
    // The buffer is reused, and without this the bytes behind the data could be left over from an
    // earlier block.
    memset(source.data() + size, 0, TiffDecoder::slack);
    const int status = decoder.decode(source.data(), size, planes[plane].data(), budget, produced);
    // A block that reaches past the end of the file still counts as whole if it filled the budget.
    // For fax codes a full budget is not accepted as proof.
    const bool cutOff = !tiff.contains(offset, declared) && (*produced < budget || picture.isFax());
    return cutOff ? ZOV_READ_ERROR : status;
}

// Decodes all planes of a piece before converting any line, since a line needs its samples from
// each plane. Rows that are complete in every plane are put into the bitmap even when the piece
// fails.
int PieceReader::read(const Piece &piece)
{
    const size_t budget = picture.bytesOfRows(piece.rows);
    uint8_t *starts[4] = {};
    int failure = 0, rows = piece.rows;
    for (int plane = 0; plane < picture.planes() && rows > 0; plane++) {
        size_t produced;
        const int status = decodePlane(piece, plane, budget, &produced);
        starts[plane] = planes[plane].data();
        if (status) {
            failure = status;
            // 2500 bytes at 1000 a row leave 2 rows, or 4 if each stored group covers two. The
            // plane with the fewest rows decides, and at 0 the loop ends.
            rows = std::min(rows, int(produced / picture.bytesPerRow) * picture.chromaDown);
        } else {
            // A block that ends early without an error gets zeros for its missing rows.
            memset(starts[plane] + produced, 0, budget - produced);
        }
    }
    // Converting changes the planes in place, so each line may be converted just once.
    for (int y = 0; y < rows; y++) {
        if (int status
            = zovLoadPutBlock(ctx, converter.convert(starts, y), 0, -1, piece.y + y, 1, piece.x, picture.rowWidth))
            return status;
    }
    return failure;
}

// Uncompressed strips can be cut anywhere, so that one huge strip needs no huge buffer.
static std::vector<Piece> listPieces(const TiffPicture &picture, const BlockTable &table)
{
    // At 3000 bytes a row this gives 87 rows, and a strip of 200 rows becomes pieces of 87, 87 and
    // 26. Rows longer than 256 KiB go one by one.
    const int step = picture.compression == TiffCompression::None && !picture.isSubsampled()
        ? std::max(1, (1 << 18) / picture.bytesPerRow)
        : picture.blockLength();
    // One block beyond the table is enough to report that it is short.
    const size_t across = picture.blocksAcross(),
                 count = std::min(across * picture.blocksDown(), table.offsets.size() + 1);
    std::vector<Piece> pieces;
    for (size_t block = 0; block < count; block++) {
        const int x = int(block % across) * picture.tileWidth, top = int(block / across) * picture.blockLength();
        // The last block may reach below the picture: 100 rows in strips of 64 give 64 and 36.
        const int rows = std::min(picture.blockLength(), picture.imageLength - top);
        for (int y = 0; y < rows; y += step)
            pieces.push_back({ block, x, top + y, std::min(step, rows - y), picture.bytesOfRows(y) });
    }
    return pieces;
}

static int decodePixels(
    const TiffStructure &tiff, const TiffPicture &picture, const BlockTable &table, ZOV_LOAD_CONTEXT *ctx)
{
    const std::vector<Piece> pieces = listPieces(picture, table);
    // Side by side, such tiles can meet within a byte of the bitmap. At 1 bit and a width of 20,
    // pixels 16 to 23 belong to two tiles, and two threads writing that byte could lose bits.
    const bool tilesShareBytes = picture.packed && picture.tileWidth % 8;
    const int64_t work = int64_t(picture.bytesPerRow) * picture.blocksAcross() * picture.imageLength * picture.planes();
    const int threads = tilesShareBytes ? 1 : int(std::min<size_t>(zovThreadsFor(work), pieces.size()));

    // Pieces are taken in order, so all before the first bad one are there in the end.
    std::atomic<size_t> next = 0;
    std::mutex lock;
    size_t firstBad = pieces.size();
    int result = 0;
    zovParallelTasks(threads, threads, [&](int) {
        PieceReader reader(tiff, picture, table, ctx);
        // The shared counter gives each piece to one thread. A thread finishes the piece it has
        // taken even after another one has failed.
        for (size_t index; (index = next++) < pieces.size();) {
            if (const int status = reader.read(pieces[index])) {
                const std::lock_guard<std::mutex> guard(lock);
                // The failure with the lowest index wins, whichever thread reports first: if piece
                // 7 fails and then piece 5, the status of 5 is returned.
                result = index < firstBad ? status : result;
                firstBad = std::min(firstBad, index);
                // Makes the other threads stop at their next turn.
                next = pieces.size();
            }
        }
    });
    // The message is set after the parallel part, by one thread alone.
    return result == ZOV_BAD_DATA ? zovLoadRefuse(ctx, "Damaged LZW data") : result;
}

static int describeCompression(const TiffPicture &picture)
{
    using namespace TiffCompression;
    switch (picture.compression) {
    case None:
        return ZOV_COMPRESSION_NONE;
    case CcittRle:
        return ZOV_COMPRESSION_CCITT_RLE;
    case Group3:
        // Bit 0 of the options tells two-dimensional coding.
        return picture.t4Options & 1 ? ZOV_COMPRESSION_CCITT_G3_2D : ZOV_COMPRESSION_CCITT_G3;
    case Group4:
        return ZOV_COMPRESSION_CCITT_G4;
    case Lzw:
        return ZOV_COMPRESSION_LZW;
    case Jpeg:
        return ZOV_COMPRESSION_JPEG;
    case AdobeDeflate:
    case Deflate:
        return ZOV_COMPRESSION_ZIP;
    case SgiLog:
    case SgiLog24:
        return ZOV_COMPRESSION_SGI_RLE;
    }
    // Of the compressions that TiffPicture::read lets through, PackBits and ThunderScan end here.
    return ZOV_COMPRESSION_RLE;
}

// Expects a freshly initialised header, and leaves its colour model alone for grey, RGB and
// palette pictures.
static void describeColours(const TiffPicture &picture, ZOV_IMAGE_HEADER *header)
{
    using namespace TiffPhotometric;
    if (picture.photometric == Separated) {
        header->flags = ZOV_LINE_CMYK;
        // A fourth ink is taken as black; with three there is none.
        header->colorModel = picture.colours == 4 ? ZOV_MODEL_CMYK : ZOV_MODEL_CMY;
    } else if ((picture.photometric == CieLab || picture.photometric == IccLab) && picture.colours == 3) {
        header->flags = ZOV_LINE_LAB;
        header->colorModel = ZOV_MODEL_LAB;
    } else if (picture.photometric == LogL || picture.photometric == LogLuv) {
        header->colorModel = picture.photometric == LogL ? ZOV_MODEL_LOGL : ZOV_MODEL_LOGLUV;
    } else if (picture.fromYCbCr) {
        header->colorModel = ZOV_MODEL_YCBCR;
    }
    // Comes last, because the branches above assign the flags and would wipe it out.
    if (picture.alpha == TiffPicture::Alpha::Unspecified)
        header->flags |= ZOV_LINE_ALPHA_MAY_BE_UNUSED;
}

static void readResolution(const TiffStructure &tiff, const TiffDirectory &directory, ZOV_IMAGE_HEADER *header)
{
    const int64_t unit = tiff.integer(directory, TiffTag::ResolutionUnit, 2);
    const auto dpi = [&](int tag) {
        const TiffEntry *entry = directory.find(tag);
        // Unit 3 is the centimetre: 118.11 dots become 300 per inch. Unit 2, the inch, is the
        // default.
        const double value = entry ? tiff.real(*entry) * (unit == 3 ? 2.54 : 1) : 0;
        // Zero, negative, huge and NaN values all end as 0, which also keeps lround within its
        // range.
        return value > 0 && value < 1e6 ? int(std::lround(value)) : 0;
    };
    header->xDpi = dpi(TiffTag::XResolution);
    header->yDpi = dpi(TiffTag::YResolution);
    // Without a unit, they tell at most the shape of a pixel.
    if (unit == 1 && header->xDpi == header->yDpi)
        header->xDpi = header->yDpi = 0;
}

static ZOV_IMAGE_HEADER makeHeader(
    const TiffStructure &tiff, const TiffDirectory &directory, const TiffPicture &picture)
{
    ZOV_IMAGE_HEADER header;
    zovInitImageHeader(&header);
    header.width = header.fileWidth = picture.imageWidth;
    header.height = header.fileHeight = picture.imageLength;
    header.bitCount = int16_t(picture.packed ? picture.bitsPerSample : 8);
    header.components = int16_t(picture.channels);
    // Taken from the directory, since readSamples replaces the picture's own depth by 8 for the
    // SGI log codes.
    header.fileBitsPerSample = int16_t(tiff.integer(directory, TiffTag::BitsPerSample, 1));
    header.fileSamples = int16_t(picture.samplesPerPixel);
    header.fileBytesPerLine = int32_t((int64_t(header.width) * header.fileSamples * header.fileBitsPerSample + 7) / 8);
    header.compression = int16_t(describeCompression(picture));
    describeColours(picture, &header);

    readResolution(tiff, directory, &header);
    return header;
}

static BlockTable readBlockTable(const TiffStructure &tiff, const TiffDirectory &directory)
{
    // Looks for the tile tag first, and for the strip tag when it is absent. Offsets and sizes
    // choose separately, so a tiled file that uses strip tags for one of them is still read.
    const auto either = [&](int tileTag, int stripTag) {
        const TiffEntry *entry = directory.find(directory.find(tileTag) ? tileTag : stripTag);
        return entry ? tiff.integers(*entry) : std::vector<uint64_t>();
    };
    return { either(TiffTag::TileOffsets, TiffTag::StripOffsets),
        either(TiffTag::TileByteCounts, TiffTag::StripByteCounts) };
}

// Far more pixels than the file's bytes could describe would only eat memory and time.
static bool isImplausible(const TiffPicture &picture, uint64_t fileSize)
{
    const uint64_t bytes
        = uint64_t(picture.bytesOfRows(picture.imageLength)) * picture.blocksAcross() * picture.planes();
    // Packed pictures stay as small as their rows, so only converted ones are measured by their
    // channels.
    const uint64_t expanded
        = uint64_t(picture.imageWidth) * picture.imageLength * (picture.packed ? 0 : picture.channels);
    const uint64_t bestRatio = picture.compression == TiffCompression::None ? 16 : 4096;
    // Up to 128 MiB passes for a file of any size. Above that, a compressed file of 1 MiB may
    // describe 4 GiB, and a plain one 16 MiB.
    return std::max(bytes, expanded) > std::max<uint64_t>(128 << 20, fileSize * bestRatio);
}

// Directories often stand at the end, where a cut takes tags and leaves the pixels.
static bool lacksPixelTags(const TiffDirectory &directory)
{
    using namespace TiffTag;
    // Losing one of these raises no error in TiffPicture::read, which falls back to defaults, so
    // the colours could be wrong without a sign.
    const auto needed = { BitsPerSample, ColorMap, SampleFormat, YCbCrCoefficients, ReferenceBlackWhite };
    const std::vector<uint16_t> &lost = directory.lostTags;
    return directory.isCutOff
        || std::find_first_of(lost.begin(), lost.end(), needed.begin(), needed.end()) != lost.end();
}

// What a cut takes of a file besides pixels: the pages behind this one, texts, layers.
static bool lacksPagesOrTags(
    const TiffStructure &tiff, const std::vector<uint64_t> &pages, const TiffDirectory &directory)
{
    TiffDirectory last, next;
    // Needs at least one page, which zovReadTiff makes sure of. A link behind the last page of the
    // chain means that the chain ended early.
    const bool goesOn = tiff.readDirectory(pages.back(), &last) && last.next;
    return !directory.lostTags.empty()
        || (goesOn && (last.next >= tiff.size() || (tiff.readDirectory(last.next, &next) && next.isCutOff)));
}

// The usual file of this old kind holds a whole JPEG stream, as scanners of offices wrote it.
static int readOldJpeg(
    ZOV_STREAM *stream, const TiffStructure &tiff, const TiffDirectory &directory, ZOV_LOAD_CONTEXT *ctx)
{
    const TiffPreview place = tiffJpegOf(tiff, directory);
    const TiffEntry *strips = directory.find(TiffTag::StripOffsets);
    // The last strip must start inside the JPEG stream. If it starts before it, the unsigned
    // difference wraps to a huge number and the test fails as well.
    const bool isWhole = place.size
        && (!strips || strips->count == 1
            || uint64_t(tiff.integer(*strips, strips->count - 1)) - place.offset < place.size);
    // The length is often wrong, and the stream has an end of its own.
    ZovBuffer bytes;
    const bool isRead = isWhole && zovSeek(stream, int64_t(place.offset)) && !zovReadRest(stream, &bytes);
    // When the stream isn't whole or can't be read, one is put together from the directory's
    // parts.
    const std::vector<uint8_t> joined = isRead ? std::vector<uint8_t>() : tiffJoinOldJpeg(tiff, directory);
    if (!isRead && joined.empty())
        return zovLoadRefuse(ctx, "Unsupported TIFF compression 6");
    // Both buffers are declared before the stream, so they are still there when it is closed.
    const ZovStreamPtr jpeg(
        isRead ? zovOpenMemoryStream(bytes.data(), bytes.size()) : zovOpenMemoryStream(joined.data(), joined.size()));
    if (!jpeg)
        return ZOV_NO_MEMORY;
    // Has to run before the resolution is set below, so that the values of the TIFF replace those
    // of the JPEG.
    const int status = zovReadJpeg(jpeg.get(), ctx, "TIFF Revision 6", 0);
    ZOV_IMAGE_HEADER header;
    readResolution(tiff, directory, &header);
    // Tiny values hardly describe a real resolution, and the upper bound makes both fit into 16
    // bits.
    if (header.xDpi > 2 && header.yDpi > 2 && std::max(header.xDpi, header.yDpi) <= 10000) {
        ctx->info.xDpi = int16_t(header.xDpi);
        ctx->info.yDpi = int16_t(header.yDpi);
        ctx->bitmap.xDpi = header.xDpi;
        ctx->bitmap.yDpi = header.yDpi;
    }
    return status;
}

// The picture is taken by value because its palette may be turned round below.
static int readPicture(const TiffStructure &tiff, const TiffDirectory &directory, TiffPicture picture,
    ZOV_LOAD_CONTEXT *ctx, const char *description)
{
    tiffAddMetadata(tiff, directory, ctx);
    if (picture.usedSamples() < picture.samplesPerPixel)
        ctx->info.holds |= ZOV_HOLDS_CHANNELS;
    ZOV_IMAGE_HEADER header = makeHeader(tiff, directory, picture);
    zovSetDescription(&header, description);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // A failure here doesn't return at once: zovLoadEnd still has to finish the bitmap with the
    // rows that were read.
    const int status = decodePixels(tiff, picture, readBlockTable(tiff, directory), ctx);
    if (picture.packed && !picture.palette.empty()) {
        // Fax rows use the opposite bit values, as isInverted also reckons. Their palette has two
        // colours, and moving it by 3 bytes swaps them.
        if (picture.isFax())
            std::rotate(picture.palette.begin(), picture.palette.begin() + 3, picture.palette.end());
        zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, picture.palette.data());
    } else {
        zovLoadEnd(ctx, picture.packed && picture.isInverted() ? ZOV_PALETTE_INVERTED : 0);
    }
    // The pixels are kept, but a success is turned into a read error when tags that shape their
    // colours are lost.
    return !status && lacksPixelTags(directory) ? ZOV_READ_ERROR : status;
}

static bool hasAlphaBesideInks(const TiffStructure &tiff, const TiffDirectory &directory, const TiffPicture &picture)
{
    using namespace TiffPhotometric;
    // Only a declared alpha counts here. findAlpha has answered None for these models, so the tag
    // is read again.
    const int64_t kind = tiff.integer(directory, TiffTag::ExtraSamples, 0);
    const bool isInkOrLab
        = picture.photometric == Separated || picture.photometric == CieLab || picture.photometric == IccLab;
    return isInkOrLab && (kind == 1 || kind == 2) && picture.samplesPerPixel > picture.colours && !picture.isFax()
        && picture.compression != TiffCompression::Jpeg;
}

// The core's inks and Lab lines have no room for alpha. So the colours are read and converted first,
// and the alpha samples as a grey picture of their own.
static int readWithAlpha(ZOV_STREAM *stream, const TiffStructure &tiff, const TiffDirectory &directory,
    const TiffPicture &picture, ZOV_LOAD_CONTEXT *ctx, const char *description)
{
    const auto load = [&](const TiffPicture &part, ZOV_BITMAP *bitmap) {
        ZOV_LOAD_PARAMS params = ctx->params;
        // Both parts must come out at full size, or their pixels wouldn't match when they are
        // joined below.
        params.flags &= ~ZOV_LOAD_REDUCED;
        params.iccFlags &= ~ZOV_ICC_CONVERT;
        const auto reader
            = [&](ZOV_STREAM *, ZOV_LOAD_CONTEXT *inner) { return readPicture(tiff, directory, part, inner, nullptr); };
        return zovLoadWithReader(stream, reader, bitmap, &params);
    };
    TiffPicture alphaOnly = picture;
    // The alpha sample follows the colours, so for four inks it is sample 4, counted from 0.
    alphaOnly.firstSample = picture.colours;
    alphaOnly.colours = alphaOnly.channels = 1;
    alphaOnly.photometric = TiffPhotometric::BlackIsZero;
    ZovScopedBitmap colours, alpha;
    int status = load(picture, &colours);
    if (!status)
        status = load(alphaOnly, &alpha);
    // Makes room for alpha: each pixel now has 4 bytes, the last of them for alpha.
    if (!status)
        status = zovChangeColorDepth(&colours, nullptr, ZOV_TO_RGBA);
    if (status)
        return status;
    for (int y = 0; y < colours.height; ++y) {
        // The alpha picture has one byte for each pixel at any depth, since several samples in a
        // pixel rule out packed rows.
        for (int x = 0; x < colours.width; ++x)
            zovRow(&colours, y)[4 * x + 3] = zovRow(&alpha, y)[x];
    }

    // readPicture gave these to the context of the inner load, so they have to be carried over to
    // the outer one.
    for (const ZOV_METADATA_BLOCK *block = colours.metadata; block; block = block->next)
        zovAddMetadataBlock(ctx, block->type, block->data, size_t(block->size));
    if (colours.comment)
        zovAddComment(ctx, colours.comment);
    // One extra sample has been used as alpha; only further ones are reported.
    if (picture.samplesPerPixel > picture.colours + 1)
        ctx->info.holds |= ZOV_HOLDS_CHANNELS;
    ZOV_IMAGE_HEADER header = makeHeader(tiff, directory, picture);
    zovSetDescription(&header, description);
    // makeHeader described lines of inks or Lab, but the finished bitmap is already RGBA.
    header.flags = 0;
    header.components = 0;
    header.bytesPerPlane = 0;
    return zovLoadFinishedPicture(ctx, &header, colours);
}

int zovReadTiff(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description)
{
    TiffStructure tiff;
    // Comes before anything is changed in the context, so a file of another format leaves it as it
    // was.
    if (!tiff.open(stream->file, stream->size) || !tiff.isStandard())
        return ZOV_NOT_THIS_FORMAT;
    const std::vector<uint64_t> pages = tiff.chain();
    if (pages.empty())
        return zovLoadRefuse(ctx, "No directory in this TIFF");
    ctx->imageCount = int32_t(pages.size());
    // An index out of range picks the nearest page: 9 in a file of 3 pages gives 2.
    ctx->imageIndex = std::clamp(ctx->imageIndex, 0, ctx->imageCount - 1);
    TiffDirectory directory;
    if (!tiff.readDirectory(pages[ctx->imageIndex], &directory))
        return ZOV_READ_ERROR;
    if (lacksPagesOrTags(tiff, pages, directory))
        ctx->info.flags |= ZOV_INFO_DAMAGED;
    // An assignment, so it has to stay ahead of the places that add further bits to it.
    ctx->info.holds = tiffContentsOf(tiff, directory);
    if (ctx->info.holds & ZOV_HOLDS_RAW)
        ctx->info.flags |= ZOV_INFO_PREVIEW_ONLY;
    tiffAccountForTags(tiff, directory, ctx);
    // Goes its own way before TiffPicture::read, which would refuse this compression. readOldJpeg
    // adds no metadata, so that is done here.
    if (tiff.integer(directory, TiffTag::Compression, 1) == TiffCompression::OldJpeg) {
        tiffAddMetadata(tiff, directory, ctx);
        return readOldJpeg(stream, tiff, directory, ctx);
    }
    TiffPicture picture;
    if (int status = picture.read(tiff, directory, ctx))
        return status;
    // Has to come before zovLoadBegin and decoding. A request for information alone is still
    // answered.
    if (!ctx->infoOnly && isImplausible(picture, tiff.size()))
        return ZOV_CORRUPT;

    if (!ctx->infoOnly && hasAlphaBesideInks(tiff, directory, picture))
        return readWithAlpha(stream, tiff, directory, picture, ctx, description);
    return readPicture(tiff, directory, picture, ctx, description);
}

int zovLoadTiff(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int status = zovReadTiff(stream, ctx, nullptr);
    TiffStructure tiff;
    // Runs whatever the status was, but only on demand, as it opens the structure a second time.
    if (ctx->account.isWanted() && tiff.open(stream->file, stream->size))
        ctx->account.close(stream, int64_t(tiffEndOfParts(tiff)));
    return status;
}

static const ZOV_MULTIPAGE_WRITER pageWriter = { zovTiffMultiPageBegin, zovTiffMultiPageAdd, zovTiffMultiPageEnd };

// The row ties the loader, writer and page writer to the name and extensions. It refers to
// pageWriter and is used by family, so the three stay in this order.
static const ZOV_FORMAT rows[] = {
    { "tiff", "TIFF Revision 6", "tif,tim,tiff", ZOV_FORMAT_PROBED | ZOV_FORMAT_ACCOUNTS, zovLoadTiff, zovWriteTiff,
        zovTiffSaveTypes, nullptr, nullptr, &pageWriter, nullptr, zovStoresInTiff },
};
static const ZovFormatFamily family(rows);
