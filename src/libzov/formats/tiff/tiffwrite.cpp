// A page is its directory with the values, then its strips. Files are little-endian.
#include "libzov/formats/tiff/tiffwrite.h"

#include "libzov/core/zovcodec.h"
#include "libzov/formats/common/lines.h"
#include "libzov/formats/tiff/tiffcontext.h"
#include "libzov/formats/tiff/tiffstrips.h"
#include "libzov/metadata/exifblock.h"
#include "libzov/metadata/photoshopresources.h"
#include "libzov/metadata/tiffstructure.h"
#include "platform/trace.h"

#include <algorithm>

namespace {

// ZOV_SAVE_PARAMS::compression. The fifth means Group 3 for black and white.
enum Option { NoCompression, PackBits, Lzw, LzwPrediction, Deflate, JpegOrGroup3, Group3TwoD, Group4 };

// 31 characters and the terminator fill the array exactly, and addMetadata writes all 32 bytes; a
// longer text needs a larger array.
const char software[32] = "VELLUMKIT (c) Vistoria (libzov)";

// The camera's notes hold offsets from the start of the EXIF data, so the file has them at that place, if it is free.
struct CameraNotes {
    // The offset is the same in the file as in the EXIF data. A size of 0 means that the notes
    // were not placed and go out with the directory like other values.
    uint32_t offset = 0, size = 0;
};

// Bytes 4 to 7 of the header link to the first page; after each page that is written, linkPosition
// moves on to the link in its directory.
struct ZOV_TIFF_WRITER {
    ZovStreamPtr stream;
    int64_t linkPosition = 4; // where the offset of the next page belongs
};

// The first of two entries with one tag counts.
class Directory {
public:
    Directory() = default;
    Directory(const Directory &) = delete;
    ~Directory() { zovExifFreeTagList(list); }

    void addBytes(int tag, int type, const void *data, size_t size, int ifd = ZOV_IFD_MAIN)
    {
        // Empty values are left out, so callers may pass what is absent, such as the JPEG tables
        // of other pages. The count is the size over the type's size: 6 bytes of shorts are 3. A
        // list that failed to allocate shows up here.
        if (size && !(list && tagListAdd(list, ifd, tag, type, uint32_t(size / tiffTypeSize(type)), data)))
            throw std::bad_alloc();
    }

    void addNumbers(int tag, int type, const std::vector<uint32_t> &numbers)
    {
        std::vector<uint8_t> bytes;
        // Rationals go in as pairs of longs: { 72, 1 } is 8 bytes and so one value.
        for (uint32_t number : numbers)
            tiffAppend(bytes, type == ZOV_TAG_SHORT ? 2 : 4, false, number);
        addBytes(tag, type, bytes.data(), bytes.size());
    }

    void addShort(int tag, uint32_t value) { addNumbers(tag, ZOV_TAG_SHORT, { value }); }
    void addLong(int tag, uint32_t value) { addNumbers(tag, ZOV_TAG_LONG, { value }); }

    // Writes it at the stream's position and tells where its link to the next page stands.
    int write(ZOV_STREAM *stream, const CameraNotes &notes, int64_t *linkPosition) const
    {
        const int64_t offset = zovTell(stream);
        int length;
        // The offsets in bytes come out as positions in the file, on which pointTo relies.
        uint8_t *bytes = zovWriteExifIfd(list, ZOV_IFD_MAIN, uint32_t(offset - 8), &length);
        if (!bytes)
            return ZOV_NO_MEMORY;
        *linkPosition = offset + 2 + 12 * tiffLoad(bytes, 2, false);
        if (notes.size)
            pointTo(notes, bytes, offset);
        const bool written = offset + length <= UINT32_MAX && zovWrite(bytes, length, stream);
        free(bytes);
        return written ? 0 : ZOV_WRITE_ERROR;
    }

private:
    static uint8_t *findEntry(uint8_t *directory, int tag)
    {
        // A count of 2 bytes comes before the entries of 12; within an entry, the count of values
        // stands at byte 4 and the value or its offset at 8.
        uint8_t *entry = directory + 2, *const end = entry + 12 * tiffLoad(directory, 2, false);
        while (entry < end && int(tiffLoad(entry, 2, false)) != tag)
            entry += 12;
        return entry < end ? entry : nullptr;
    }

    // addExif cut the notes to 8 bytes; here their entry gets the full size and the place where
    // writeNotes put them. The EXIF pointer is a position in the file, so offset is subtracted to
    // find that directory in bytes.
    static void pointTo(const CameraNotes &notes, uint8_t *bytes, int64_t offset)
    {
        const uint8_t *exif = findEntry(bytes, TiffTag::ExifPointer);
        uint8_t *entry = exif ? findEntry(bytes + tiffLoad(exif + 8, 4, false) - offset, TiffTag::MakerNote) : nullptr;
        if (entry) {
            tiffStore(entry + 4, 4, false, notes.size);
            tiffStore(entry + 8, 4, false, notes.offset);
        }
    }

    ZOV_TAG_LIST *list = static_cast<ZOV_TAG_LIST *>(calloc(1, sizeof(ZOV_TAG_LIST)));
};

} // namespace

static int chooseDepth(const ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->sourceType == ZOV_TRUE_COLOR)
        return ctx->isCmyk ? 32 : ctx->bitsPerPixel;
    if (ctx->sourceType == ZOV_BINARY)
        return 1;
    // A count below 1 takes 8 bits like one above 16; 5 to 16 colours take 4 bits and 1 to 4 take
    // 2.
    return ctx->colorsUsed < 1 || ctx->colorsUsed > 16 ? 8 : ctx->colorsUsed > 4 ? 4 : 2;
}

static int chooseCompression(const ZOV_SAVE_CONTEXT *ctx, int bits)
{
    switch (ctx->params.compression) {
    case PackBits:
        return TiffCompression::PackBits;
    case Lzw:
    case LzwPrediction:
        return TiffCompression::Lzw;
    case Deflate:
        return TiffCompression::Deflate;
    // JPEG needs 24-bit colour or 8-bit grey. Otherwise black and white goes on to Group 3, and
    // the rest, such as a palette picture, is stored uncompressed.
    case JpegOrGroup3:
        if (bits == 24 || (bits == 8 && ctx->sourceType == ZOV_GREY))
            return TiffCompression::Jpeg;
        [[fallthrough]];
    case Group3TwoD:
        return bits == 1 ? TiffCompression::Group3 : TiffCompression::None;
    case Group4:
        return bits == 1 ? TiffCompression::Group4 : TiffCompression::None;
    }
    return TiffCompression::None;
}

static const char *describe(const TiffPage &page)
{
    switch (page.compression) {
    case TiffCompression::PackBits:
        return "TIFF PackBits";
    case TiffCompression::Lzw:
        return page.predictor ? "TIFF LZW+Prediction" : "TIFF LZW";
    case TiffCompression::Group3:
        return page.twoDimensional ? "TIFF CCITT G3-2D" : "TIFF CCITT G3";
    case TiffCompression::Group4:
        return "TIFF CCITT G4";
    case TiffCompression::Jpeg:
        return "TIFF JPEG";
    case TiffCompression::Deflate:
        return "TIFF DEFLATE";
    }
    return "TIFF";
}

static int zovTiffSetupPage(ZOV_SAVE_CONTEXT *ctx, TiffPage *page)
{
    const int bits = page->bitsPerPixel = chooseDepth(ctx);
    page->compression = chooseCompression(ctx, bits);
    // Readers know no differences of less than a byte.
    page->predictor = ctx->params.compression == LzwPrediction && bits >= 8;
    page->twoDimensional = ctx->params.compression == Group3TwoD && bits == 1;
    page->bytesPerRow = int((int64_t(ctx->width) * bits + 7) / 8);
    // JPEG with 2 x 2 sampling codes blocks of 16 rows. Others aim at no more than 65536 bits a
    // strip: width 1000 at 24 bits gives 65 / 24 = 2 rows, and wide rows that give 0 are raised to
    // 1 below.
    int rows = page->compression == TiffCompression::Jpeg ? 16 : 65536 / ctx->width / bits;
    if (ctx->params.tiffOneStrip)
        rows = ctx->height;
    page->rowsPerStrip = page->compression == TiffCompression::PackBits ? 1 : std::max(rows, 1);
    // Rounds up: 100 rows in strips of 16 make 7 strips. The zeros hold the places in the first
    // directory, which must be as long as the second.
    page->stripOffsets.resize((ctx->height + page->rowsPerStrip - 1) / page->rowsPerStrip);
    page->stripSizes = page->stripOffsets;

    ZOV_SAVE_HEADER header;
    zovInitSaveHeader(&header);
    header.flags = ctx->isCmyk ? ZOV_LINE_CMYK : 0;
    header.bitCount = int16_t(bits);
    header.bytesPerPlane = page->bytesPerRow;
    // A TIFF colour map has 16-bit values, all reds before the greens and the blues.
    if (ctx->sourceType == ZOV_COLORS) {
        header.paletteFlags = ZOV_PALETTE_PLANAR;
        header.paletteBits = 16;
    }
    strcpy(header.description, describe(*page));
    if (int status = zovSaveBegin(ctx, &header))
        return status;
    page->palette = header.palette;
    // The tables must exist before the first directory is written, since they add to its length.
    return page->compression == TiffCompression::Jpeg ? zovTiffMakeJpegTables(ctx, page) : 0;
}

static int choosePhotometric(const ZOV_SAVE_CONTEXT *ctx, const TiffPage &page)
{
    using namespace TiffPhotometric;
    // JPEG counts as YCbCr because libjpeg's defaults turn the RGB of configureJpeg into it.
    if (ctx->sourceType == ZOV_TRUE_COLOR)
        return ctx->isCmyk ? Separated : page.compression == TiffCompression::Jpeg ? YCbCr : Rgb;
    // Matches the inverted bytes of writeFax.
    if (page.compression == TiffCompression::Group3 || page.compression == TiffCompression::Group4)
        return WhiteIsZero;
    return ctx->sourceType == ZOV_COLORS ? Palette : BlackIsZero;
}

// Runs twice for a page whose resolution is known; as the first entry counts, the later call fills
// in what neither the save nor the metadata gave.
static void addResolution(Directory &directory, const ZOV_SAVE_CONTEXT *ctx)
{
    const uint32_t inch = 2;
    directory.addNumbers(TiffTag::XResolution, ZOV_TAG_RATIONAL, { uint32_t(ctx->xDpi > 0 ? ctx->xDpi : 72), 1 });
    directory.addNumbers(TiffTag::YResolution, ZOV_TAG_RATIONAL, { uint32_t(ctx->yDpi > 0 ? ctx->yDpi : 72), 1 });
    directory.addShort(TiffTag::ResolutionUnit, inch);
}

static void addLayout(Directory &directory, const ZOV_SAVE_CONTEXT *ctx, const TiffPage &page)
{
    const uint32_t samples = std::max(page.bitsPerPixel / 8, 1), straightAlpha = 2;
    directory.addLong(TiffTag::ImageWidth, ctx->width);
    directory.addLong(TiffTag::ImageLength, ctx->height);
    directory.addNumbers(
        TiffTag::BitsPerSample, ZOV_TAG_SHORT, std::vector<uint32_t>(samples, page.bitsPerPixel / samples));
    directory.addShort(TiffTag::Compression, page.compression);
    directory.addShort(TiffTag::Photometric, choosePhotometric(ctx, page));
    // Zero in the first pass and real in the second; as longs they take the same room in both.
    directory.addNumbers(TiffTag::StripOffsets, ZOV_TAG_LONG, page.stripOffsets);
    directory.addShort(TiffTag::SamplesPerPixel, samples);
    directory.addLong(TiffTag::RowsPerStrip, page.rowsPerStrip);
    directory.addNumbers(TiffTag::StripByteCounts, ZOV_TAG_LONG, page.stripSizes);
    if (ctx->xDpi > 0)
        addResolution(directory, ctx);
    directory.addShort(TiffTag::PlanarConfig, 1);
    if (page.twoDimensional)
        directory.addLong(TiffTag::T4Options, 1);
    if (page.compression == TiffCompression::Lzw)
        directory.addShort(TiffTag::Predictor, page.predictor ? 2 : 1);
    // Three channels of 2 bytes for 2^bits colours: 6 << 4 is 96 bytes for 4 bits.
    if (ctx->sourceType == ZOV_COLORS)
        directory.addBytes(TiffTag::ColorMap, ZOV_TAG_SHORT, page.palette, size_t(6) << page.bitsPerPixel);
    if (samples == 4 && !ctx->isCmyk)
        directory.addShort(TiffTag::ExtraSamples, straightAlpha);
    directory.addBytes(TiffTag::JpegTables, ZOV_TAG_UNDEFINED, page.jpegTables.data(), page.jpegTables.size());
}

static CameraNotes writeNotes(ZOV_STREAM *stream, const ZOV_METADATA_BLOCK *blocks)
{
    constexpr uint64_t farthest = 1 << 20;
    ExifBlock exif;
    const TiffEntry *entry = exif.open(blocks) ? exif.find(ZOV_IFD_EXIF, TiffTag::MakerNote) : nullptr;
    // With the stream at 8 and notes at 900, the gap is 892 bytes of zeros. A missing entry or a
    // place already passed gives a gap below 0.
    const int64_t gap = entry ? int64_t(entry->offset) - zovTell(stream) : -1;
    // Notes of up to 4 bytes sit in the entry itself, those that start beyond 1 MiB would need too
    // much filling, and the bounds are checked before the bytes are read.
    if (gap < 0 || entry->size <= 4 || entry->offset > farthest || !exif.tiff.contains(entry->offset, entry->size))
        return {};
    zovWriteZeros(gap, stream);
    zovWrite(exif.at(entry->offset), entry->size, stream);
    return { uint32_t(entry->offset), uint32_t(entry->size) };
}

static void addExif(Directory &directory, const ZOV_METADATA_BLOCK *blocks, const CameraNotes &notes)
{
    const std::unique_ptr<ZOV_TAG_LIST, void (*)(ZOV_TAG_LIST *)> exif(
        zovExifGetTagList(blocks, true), zovExifFreeTagList);
    for (int i = 0; exif && i < exif->count; i++) {
        const ZOV_TAG &item = exif->items[i];
        // Orientation 1 is the default anyway, and values above 8 have no meaning.
        const bool isIdleOrientation = item.tag == TiffTag::Orientation && (item.value < 2 || item.value > 8);
        // Storage tags tell how the source was laid out; addLayout gives those of this page.
        const bool foreign = tiffIsStorageTag(item.tag) || item.tag == TiffTag::PrintImageMatching || isIdleOrientation;
        // TIFF readers know neither the thumbnail's nor the interoperability directory.
        if ((item.ifd & (ZOV_IFD_THUMBNAIL | ZOV_IFD_INTEROP)) || (item.ifd == ZOV_IFD_MAIN && foreign)
            || item.type >= ZOV_TAG_IFD)
            continue;
        // libtiff ignores the size tags unless they are long.
        ZOV_TAG copy = item;
        if ((item.tag == TiffTag::PixelXDimension || item.tag == TiffTag::PixelYDimension) && item.count == 1
            && item.type == ZOV_TAG_SHORT)
            copy.type = ZOV_TAG_LONG;
        std::vector<uint8_t> value = tagListBytes(*exif, copy);
        if (notes.size && item.ifd == ZOV_IFD_EXIF && item.tag == TiffTag::MakerNote)
            value.resize(8); // the rest is in its place already
        directory.addBytes(copy.tag, copy.type, value.data(), value.size(), copy.ifd);
    }
}

// What is added here before addExif wins over the same tag in the EXIF data, so the order decides.
static void addMetadata(Directory &directory, const ZOV_SAVE_CONTEXT *ctx, const CameraNotes &notes)
{
    const auto addBlock = [&](int blockType, int tag, int type) {
        if (const ZOV_METADATA_BLOCK *block = zovFindMetadataBlock(ctx->metadata, blockType))
            directory.addBytes(tag, type, block->data, block->size);
    };
    directory.addBytes(TiffTag::Software, ZOV_TAG_ASCII, software, sizeof software);
    if (ctx->comment)
        directory.addBytes(TiffTag::ImageDescription, ZOV_TAG_ASCII, ctx->comment, strlen(ctx->comment) + 1);
    size_t size;
    if (const uint8_t *records = zovFindIptcRecords(ctx->metadata, &size))
        directory.addBytes(TiffTag::Iptc, ZOV_TAG_BYTE, records, size);
    if (const ZOV_METADATA_BLOCK *photoshop = zovFindMetadataBlock(ctx->metadata, ZOV_BLOCK_PHOTOSHOP)) {
        const std::vector<uint8_t> resources = zovDocumentResources(photoshop->data, size_t(photoshop->size));
        if (!resources.empty())
            directory.addBytes(TiffTag::Photoshop, ZOV_TAG_BYTE, resources.data(), resources.size());
    }
    addBlock(ZOV_BLOCK_XMP, TiffTag::Xmp, ZOV_TAG_BYTE);
    addBlock(ZOV_BLOCK_ICC, TiffTag::IccProfile, ZOV_TAG_UNDEFINED);
    addExif(directory, ctx->metadata, notes);
}

// Builds the directory anew for each pass from the same inputs; only the strips' offsets and sizes
// differ, so the second fits exactly over the first.
static int zovTiffWriteIfd(ZOV_STREAM *stream, const ZOV_SAVE_CONTEXT *ctx, const TiffPage &page,
    const CameraNotes &notes, int64_t *linkPosition)
{
    Directory directory;
    addLayout(directory, ctx, page);
    addMetadata(directory, ctx, notes);
    // After the metadata: microscopes give a number without a unit, which only their description names.
    addResolution(directory, ctx);
    return directory.write(stream, notes, linkPosition);
}

// The directory is written twice: first to take its room, then with the places of the strips. Only
// then does the page before point to it.
static int zovTiffWritePage(ZOV_TIFF_WRITER *writer, ZOV_SAVE_CONTEXT *ctx, TiffPage *page)
{
    ZOV_STREAM *stream = writer->stream.get();
    platform::trace("?==> %d \n", page->bitsPerPixel / 8);
    const CameraNotes notes = writeNotes(stream, ctx->metadata);
    if (zovTell(stream) % 2)
        zovWrite("", 1, stream);
    const int64_t start = zovTell(stream);
    int64_t linkPosition;
    if (int status = zovTiffWriteIfd(stream, ctx, *page, notes, &linkPosition))
        return status;
    if (int status = zovTiffWriteStrips(stream, ctx, page))
        return status;
    // The end of the strips is kept to return to, so that the next page is appended there and not
    // over this one.
    const int64_t end = zovTell(stream);
    if (!zovSeek(stream, start))
        return ZOV_WRITE_ERROR;
    if (int status = zovTiffWriteIfd(stream, ctx, *page, notes, &linkPosition))
        return status;
    // The link comes last: after a failure above, the page before does not yet point to this one.
    if (!zovSeek(stream, writer->linkPosition))
        return ZOV_WRITE_ERROR;
    zovWriteLongLE(uint32_t(start), stream);
    writer->linkPosition = linkPosition;
    return zovSeek(stream, end) ? 0 : ZOV_WRITE_ERROR;
}

static int openWriter(ZOV_TIFF_WRITER *writer, ZOV_SOURCE *source)
{
    writer->stream.reset(zovOpenStream(source, ZOV_STREAM_WRITE));
    if (!writer->stream)
        return ZOV_CANNOT_CREATE;
    // The byte order mark, the number 42 and an empty link that the first page fills in at byte 4.
    return zovWrite("II*\0\0\0\0\0", 8, writer->stream.get()) ? 0 : ZOV_WRITE_ERROR;
}

int zovTiffMultiPageBegin(void **handle, ZOV_SOURCE *source, int, const ZOV_SAVE_PARAMS *)
{
    // The writer belongs to the unique_ptr until the stream is open, so an error frees it and
    // leaves handle unset; afterwards zovTiffMultiPageEnd frees it.
    auto writer = std::make_unique<ZOV_TIFF_WRITER>();
    if (int status = openWriter(writer.get(), source))
        return status;
    *handle = writer.release();
    return 0;
}

int zovTiffMultiPageAdd(void *handle, ZOV_SAVE_CONTEXT *ctx)
{
    // Refused before zovSaveBegin, so there is nothing for zovSaveEnd to finish.
    if ((ctx->params.compression == Lzw || ctx->params.compression == LzwPrediction) && !zovIsLzwEnabled())
        return ZOV_TYPE_NOT_WRITABLE;
    TiffPage page = {};
    int status = zovTiffSetupPage(ctx, &page);
    if (!status)
        status = zovTiffWritePage(static_cast<ZOV_TIFF_WRITER *>(handle), ctx, &page);
    // Runs after a failure too, and after the last use of the palette borrowed from the save.
    zovSaveEnd(ctx);
    return status;
}

int zovTiffMultiPageEnd(void *handle)
{
    const std::unique_ptr<ZOV_TIFF_WRITER> writer(static_cast<ZOV_TIFF_WRITER *>(handle));
    // release keeps the unique_ptr from closing the stream a second time, and the result of
    // closing reaches the caller.
    return zovCloseStream(writer->stream.release());
}

bool zovStoresInTiff(const ZOV_METADATA_BLOCK &block)
{
    return zovStoresExifAndXmp(block) || zovStoresResolution(block) || block.type == ZOV_BLOCK_PHOTOSHOP
        || block.type == ZOV_BLOCK_COMMENT;
}

// A single page takes the same way as one of many; the address of the local writer serves as the
// handle.
int zovWriteTiff(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    ZOV_TIFF_WRITER writer;
    const int status = openWriter(&writer, source);
    return status ? status : zovTiffMultiPageAdd(&writer, ctx);
}
