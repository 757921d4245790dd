// The pictures that drawing, publishing and presentation programs store in their files. Nobody
// interprets the drawings themselves here.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/inflate.h"
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/zipmember.h"

#include <algorithm>
#include <vector>

using Kind = ZovPictureKind;

// Only files with a TIFF preview and without a metafile.
static int zovLoadEpsPreview(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[30];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    if (!in.match("\xC5\xD0\xD3\xC6"))
        return ZOV_NOT_THIS_FORMAT;
    // The signed casts turn positions and lengths from 2 GB up into negative numbers, which the
    // test below refuses together with zero.
    const auto textStart = int32_t(in.le32()), textLength = int32_t(in.le32());
    const uint32_t metafileStart = in.le32(), metafileLength = in.le32(), tiffStart = in.le32();
    in.skip(4);
    // The word after the skipped TIFF length is the header's checksum, and only 0xFFFF, which
    // stands for none, is accepted. in.ok() comes after the last read, so this one test also
    // covers a file shorter than 30 bytes.
    if (in.le16() != 0xFFFF || !in.ok() || textStart <= 0 || textLength <= 0 || metafileStart || metafileLength
        || !tiffStart)
        return ZOV_NOT_THIS_FORMAT;
    return zovReadPictureAt(stream, ctx, Kind::Tiff, tiffStart, nullptr);
}

namespace {

// What findWpgBitmap collects on its way to the pixels. A width of 0 means that no bitmap turned
// up, and colors of 0 that no usable colour map came before it.
struct WpgBitmap {
    int width = 0, height = 0, depth = 0, colors = 0;
    uint8_t palette[256][3] = {};
};

} // namespace

// Short lengths take one byte. After 0xFF comes a word, and if its top bit is set, its other 15
// bits are the upper half of a longer length: FF 34 12 gives 0x1234, FF 01 80 00 02 gives 0x10200.
// The end of the file gives 0, which the caller can't tell from an empty record.
static uint32_t wpgRecordLength(ZOV_STREAM *stream)
{
    const int first = getc_unlocked(stream->file);
    if (first != 0xFF)
        return first == EOF ? 0 : uint32_t(first);
    const uint32_t high = zovReadWordLE(stream);
    return high & 0x8000 ? (high & 0x7FFF) << 16 | zovReadWordLE(stream) : high;
}

static int readWpgPalette(ZOV_STREAM *stream, WpgBitmap *bitmap)
{
    // The second limit depends on the first, so first + count can't pass the 256 entries: a map of
    // 250 colours from entry 16 on is cut to 240. With first at 256, no colours are read.
    const int first = std::min<int>(zovReadWordLE(stream), 256),
              count = std::min<int>(zovReadWordLE(stream), 256 - first);
    std::memset(bitmap->palette, 0, sizeof bitmap->palette);
    bitmap->colors = count;
    return zovReadExactly(stream, bitmap->palette + first, 3 * size_t(count));
}

// Leaves the stream at the first bitmap's pixels.
static int findWpgBitmap(ZOV_STREAM *stream, WpgBitmap *bitmap)
{
    enum { firstKind = 0x0B, colorMap = 0x0E, secondKind = 0x14 };
    int status = ZOV_OK;
    for (;;) {
        const int type = getc_unlocked(stream->file);
        const uint32_t length = type == EOF ? 0 : wpgRecordLength(stream);
        // The end of the file and an empty record both end the search. The width is then still 0,
        // and zovLoadWpg refuses the file if no error is pending.
        if (!length)
            return status;
        const int64_t start = zovTell(stream);
        if (type == firstKind || type == secondKind) {
            // The second kind has ten more bytes in front of its size; from there on both are read
            // alike.
            zovSkip(stream, type == secondKind ? 10 : 0);
            bitmap->width = zovReadWordLE(stream);
            bitmap->height = zovReadWordLE(stream);
            bitmap->depth = zovReadWordLE(stream);
            zovSkip(stream, 4);
            return status;
        }
        // A failed colour map doesn't stop the walk. Its status is handed back when the walk ends,
        // unless a later map replaces it.
        if (type == colorMap)
            status = readWpgPalette(stream, bitmap);
        if (!zovSeek(stream, start + length))
            return ZOV_READ_ERROR;
    }
}

// `repeats` is how often the line that is already in the buffer stands here.
static int readWpgLine(FILE *file, uint8_t *line, int size, int *repeats)
{
    *repeats = 1;
    // Codes below 0x80 copy that many bytes, higher ones repeat the next byte, and 0x80 is
    // followed by a count of 0xFF bytes: 02 AA BB gives AA BB, 83 55 gives 55 55 55, and 80 05
    // gives FF five times. A 0 ends the line with its repeat count.
    for (int x = 0; x < size;) {
        const int code = getc_unlocked(file), length = code & 0x7F;
        if (code == EOF)
            return ZOV_READ_ERROR;
        if (code == 0) {
            *repeats = std::max(getc_unlocked(file), 1);
            return ZOV_OK;
        }
        // The end of the file is -1 and would move x backwards, so it counts as 0 here and the
        // next round reports it. The limit of size - x keeps a run inside the line.
        const int count = std::min(code == 0x80 ? std::max(getc_unlocked(file), 0) : length, size - x);
        if (code >= 0x80)
            std::fill_n(line + x, count, uint8_t(code == 0x80 ? 0xFF : getc_unlocked(file)));
        else if (fread_unlocked(line + x, 1, count, file) != size_t(count))
            return ZOV_READ_ERROR;
        x += count;
    }
    return ZOV_OK;
}

static int zovLoadWpg(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[12];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    if (!in.match("\xFFWPC"))
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t firstRecord = in.le32();
    if (in.u8() != 1 || in.u8() != 22 || in.u8() != 1 || !zovSeek(stream, firstRecord))
        return ZOV_NOT_THIS_FORMAT;
    WpgBitmap bitmap;
    int status = findWpgBitmap(stream, &bitmap);
    if (status)
        return status;
    if (bitmap.width < 1 || bitmap.width >= 16000 || bitmap.height < 1 || bitmap.height >= 16000 || bitmap.depth < 1
        || bitmap.depth > 8)
        return zovLoadRefuse(ctx, "WPG : No bitmap !");
    ZOV_IMAGE_HEADER header = zovImageHeader(bitmap.width, bitmap.height, bitmap.depth, "Word Perfect Bitmap");
    // Lines are padded to whole bytes only: 13 pixels of 1 bit take (13 + 7) / 8 = 2 bytes, 10
    // pixels of 4 bits take 5.
    header.bytesPerPlane = (bitmap.width * bitmap.depth + 7) / 8;
    header.compression = ZOV_COMPRESSION_RLE;
    if ((status = zovLoadBegin(ctx, &header)))
        return status;
    std::vector<uint8_t> line(header.bytesPerPlane);
    int repeats = 0;
    status = zovFillLines(ctx, [&](int, uint8_t *buffer) {
        // With repeats at 3 the line goes out now and on the next two calls, which see 3 and 2;
        // the call that sees 1 reads on. The line lives outside the callback because a repeat
        // needs its old contents.
        const int read = repeats-- > 1 ? ZOV_OK : readWpgLine(stream->file, line.data(), int(line.size()), &repeats);
        std::copy(line.begin(), line.end(), buffer);
        return read;
    });
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, bitmap.depth > 1 && bitmap.colors ? bitmap.palette : nullptr);
    return status;
}

// The preview is either the chunk that is meant for the clipboard, or the picture that a page points to.
static bool findCorelPreview(ZOV_STREAM *stream, uint32_t *clipboardFormat)
{
    constexpr int chunkHeader = 8;
    char name[4], contents[8];
    for (int64_t offset = 12; offset + chunkHeader <= stream->size && zovSeek(stream, offset);) {
        zovRead(name, 1, sizeof name, stream);
        const uint32_t size = zovReadLongLE(stream);
        if (std::string_view(name, 4) == "DISP") {
            *clipboardFormat = zovReadLongLE(stream);
            // The stream now stands at the info header, which readCorelPreview reads next.
            return true;
        }
        if (zovRead(contents, 1, sizeof contents, stream) != sizeof contents)
            return false;
        // A list of type "page" whose first chunk is "id  " shows these eight characters. The long
        // that follows is then the length of that chunk, and skipping it leads to the chunk
        // behind.
        if (std::string_view(contents, 8) == "pageid  ") {
            zovSkip(stream, zovReadLongLE(stream));
            // No clipboard format is read in this place, so that of a DIB is filled in for the
            // caller's test.
            if (zovHasBytesAt(stream, zovTell(stream), "imhd") && zovSkip(stream, 4 + 14)) {
                *clipboardFormat = 8;
                return true;
            }
        }
        // Counted from the chunk's own offset, wherever the reads above left the stream. In 64
        // bits, a size near 4 GB can't wrap round and lead backwards.
        offset += chunkHeader + int64_t(size);
        // Chunks of odd length are followed by a zero byte, but not in every file.
        if (size % 2 && zovSeek(stream, offset) && getc_unlocked(stream->file) == 0)
            ++offset;
    }
    return false;
}

static int readCorelPreview(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description)
{
    constexpr uint32_t dibFormat = 8, maxSide = 16000;
    uint32_t clipboardFormat = 0;
    ZOV_BMP_INFO_HEADER info;
    // The search has to come first, as it puts the stream at the info header. Seen as unsigned, a
    // negative width or height is huge, so the upper limit refuses it too.
    if (!findCorelPreview(stream, &clipboardFormat) || !zovReadBmpInfoHeader(stream, &info)
        || clipboardFormat != dibFormat || info.size != 40 || uint32_t(info.width) > maxSide
        || uint32_t(info.height) > maxSide || info.planes != 1 || info.bitCount > 32 || info.bitCount < 1)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(info.width, info.height, info.bitCount, description);
    header.origin = ZOV_ORIGIN_BOTTOM;
    // Lines are rounded up to whole 16-bit words: 5 pixels of 8 bits give (40 + 15) / 16 * 2 = 6
    // bytes.
    header.bytesPerPlane = (info.width * info.bitCount + 15) / 16 * 2;
    header.flags = info.bitCount > 16 ? ZOV_LINE_REVERSED : 0;
    uint8_t palette[256][3] = {};
    // More than 8 bits need no table. Otherwise a count of 0 stands for the full one, which is 16
    // colours at 4 bits. The limit of 256 keeps the loop inside the palette.
    const int colors = info.bitCount > 8 ? 0
        : info.colorsUsed                ? std::min<int>(info.colorsUsed, 256)
                                         : 1 << info.bitCount;
    for (int i = 0; i < colors; ++i) {
        uint8_t entry[4];
        if (zovReadExactly(stream, entry, sizeof entry))
            return ZOV_READ_ERROR;
        std::copy_n(entry, 3, palette[i]);
    }
    return zovLoadRawLines(stream, ctx, header, ZOV_PALETTE_BGR, 8, colors ? palette : nullptr);
}

// Today's drawings are ZIP files with the preview in a file of its own.
static int readPackedPreview(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, std::string_view name, const char *description)
{
    std::vector<uint8_t> picture;
    if (int status = zovReadZipMember(stream, name, &picture))
        return status == ZOV_NO_MEMORY ? status : int(ZOV_NOT_THIS_FORMAT);
    return zovReadPictureIn(picture.data(), picture.size(), ctx, Kind::Bmp, description);
}

static int zovLoadCorelDib(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (zovHasBytesAt(stream, 0, "PK\3\4"))
        return readPackedPreview(stream, ctx, "metadata/thumbnails/thumbnail.bmp", "Corel Draw bitmap");
    if (!zovHasBytesAt(stream, 0, "RIFF") || !zovHasBytesAt(stream, 8, "CDR"))
        return ZOV_NOT_THIS_FORMAT;
    return readCorelPreview(stream, ctx, "Corel Draw bitmap");
}

static int zovLoadCmx(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBytesAt(stream, 0, "RIFF") || (!zovHasBytesAt(stream, 8, "CMX") && !zovHasBytesAt(stream, 8, "CDR")))
        return ZOV_NOT_THIS_FORMAT;
    return readCorelPreview(stream, ctx, "Corel Metafile Exchange");
}

static int zovLoadCorelFlow(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int side = 96, paletteStart = 109;
    if (!zovHasBytesAt(stream, 0, "@CorelBMF"))
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(side, side, 8, "Corel Flow");
    header.origin = ZOV_ORIGIN_BOTTOM;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    uint8_t palette[256][4] = {};
    // The palette's 1024 bytes reach from 109 to 1132, and the pixels follow at once, which is why
    // they are read without another seek.
    zovSeek(stream, paletteStart);
    int status = zovReadExactly(stream, palette, sizeof palette);
    if (!status)
        status = zovReadRawLines(stream, ctx, &header);
    // The fourth byte would count as opacity in a BGRA palette, so each entry is made opaque.
    for (auto &entry : palette)
        entry[3] = 255;
    zovLoadEnd(ctx, ZOV_PALETTE_BGRA, 8, palette);
    return status;
}

static int zovLoadQuickTimeImage(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int atomHeader = 8;
    if (!zovHasBytesAt(stream, 4, "idsc"))
        return ZOV_NOT_THIS_FORMAT;
    // Behind the atom's size and name comes the length of the description, then the codec's name
    // at 12. Whatever isn't "jpeg" is tried as PNG.
    const Kind kind = zovHasBytesAt(stream, 12, "jpeg") ? Kind::Jpeg : Kind::Png;
    for (int64_t offset = 0; offset + atomHeader <= stream->size && zovSeek(stream, offset);) {
        const uint32_t size = zovReadLongBE(stream);
        if (zovHasBytesAt(stream, offset + 4, "idat"))
            return zovReadPictureAt(stream, ctx, kind, offset + atomHeader, "QuickTime Image");
        // An atom's size includes its own 8 bytes. A smaller one would lead into this atom's
        // header again, and 0 would keep the loop in place for ever, so the search ends.
        if (size < atomHeader)
            break;
        offset += size;
    }
    return ZOV_NOT_THIS_FORMAT;
}

static int zovLoadZebraPreview(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int side = 100;
    if (zovReadWordLE(stream) != 666 || zovReadWordLE(stream) > 4)
        return ZOV_NOT_THIS_FORMAT;
    zovReadComment(stream, ctx, 100);
    ZOV_IMAGE_HEADER header = zovImageHeader(side, side, 4, "Zebra Metafile Preview");
    header.origin = ZOV_ORIGIN_BOTTOM;
    // 100 pixels of 4 bits take 50 bytes, padded to a multiple of four.
    header.bytesPerPlane = 52;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    uint8_t entries[16][4] = {}, palette[16][3];
    int status = zovReadExactly(stream, entries, sizeof entries);
    for (int i = 0; i < 16; ++i)
        std::copy_n(entries[i], 3, palette[i]);
    if (!status)
        status = zovReadRawLines(stream, ctx, &header);
    zovLoadEnd(ctx, ZOV_PALETTE_BGR, 8, palette);
    return status;
}

static int zovLoadCallistoPreview(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (zovHasBytesAt(stream, 0, "PK\3\4"))
        return readPackedPreview(stream, ctx, "preview.bmp", "Zoner Callisto Metafile (preview)");
    constexpr int bitmapStart = 3072;
    if (!zovHasBytesAt(stream, 0, "\xD0\xCF\x11\xE0"))
        return ZOV_NOT_THIS_FORMAT;
    // The file is a compound document, but its directory isn't followed: the BMP is expected at
    // this fixed place.
    return zovReadPictureAt(stream, ctx, Kind::Bmp, bitmapStart, "Zoner Callisto Metafile (preview)");
}

// The palette is in a file beside the picture. Both kinds have the greens last.
static bool readKipsPalette(ZOV_STREAM *stream, uint8_t (*palette)[3])
{
    // Where the file's three channels go: the first is red, the second blue and the third green.
    constexpr int channels[] = { 0, 2, 1 };
    uint8_t bytes[1024];
    if (const ZovStreamPtr planar{ zovOpenCompanionStream(stream, "kpl") }) {
        if (!zovSeek(planar.get(), 32) || zovReadExactly(planar.get(), bytes, 768))
            return false;
        // The file holds one channel after the other, 256 bytes each: byte 300 belongs to entry 44
        // of the second channel, which is blue.
        for (int i = 0; i < 768; ++i)
            palette[i % 256][channels[i / 256]] = bytes[i];
        return true;
    }
    const ZovStreamPtr entries{ zovOpenCompanionStream(stream, "pal") };
    if (!entries || zovReadExactly(entries.get(), bytes, sizeof bytes))
        return false;
    for (int i = 0; i < 256; ++i) {
        for (int channel = 0; channel < 3; ++channel)
            palette[i][channels[channel]] = bytes[4 * i + channel];
    }
    return true;
}

static int zovLoadKips(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[32];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    if (!in.match("DFIMAG00"))
        return ZOV_NOT_THIS_FORMAT;
    const int height = in.le16(), width = in.le16();
    if (in.size() != sizeof bytes)
        return ZOV_READ_ERROR;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "IBM Kips");
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovReadRawLines(stream, ctx, &header);
    uint8_t palette[256][3];
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, readKipsPalette(stream, palette) ? palette : nullptr);
    return status;
}

// Image 0 is the preview; the drawing's own bitmaps follow.
static int zovLoadXara(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBytesAt(stream, 0, "XARA"))
        return ZOV_NOT_THIS_FORMAT;
    zovSkip(stream, 8);
    zovSkip(stream, int64_t(zovReadLongLE(stream)) + 4);
    const uint32_t previewLength = zovReadLongLE(stream);
    const int64_t preview = zovTell(stream);
    if (ctx->imageIndex == 0) {
        const Kind kind = zovHasBytesAt(stream, preview, "\x89PNG") ? Kind::Png : Kind::Gif;
        const int status = zovReadPictureAt(stream, ctx, kind, preview, "Xara");
        // A reduced load needs no more than the preview. Otherwise the search below still runs, to
        // count the images.
        if (status || zovIsReducedLoad(ctx))
            return status;
    }
    ZovFoundPicture wanted = { Kind::Jpeg, -1 };
    // The preview counts as image 0, so the first picture found behind it is compared with index
    // 1. The callback returns true after a match as well, because imageCount is to include the
    // pictures that follow.
    ctx->imageCount = 1;
    zovFindPictures(stream, preview + previewLength, stream->size, { ZOV_JFIF_MARK, ZOV_PNG_MARK },
        [&](const ZovFoundPicture &found) {
            if (ctx->imageCount++ == ctx->imageIndex)
                wanted = found;
            return true;
        });
    if (ctx->imageIndex == 0)
        return ZOV_OK;
    if (wanted.offset < 0)
        return zovLoadRefuse(ctx, "XARA : No images !");
    return zovReadPictureAt(stream, ctx, wanted.kind, wanted.offset, "Xara");
}

// Newer galleries pack what follows a bitmap's header, and say so in place of its compression.
static int readGalleryBitmap(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int64_t offset)
{
    constexpr size_t headerSize = 54, compressionField = 30, longestPicture = 256 << 20;
    constexpr uint32_t packed = 0x01004453;
    uint8_t header[headerSize + 12];
    zovSeek(stream, offset);
    // The twelve bytes behind the header matter in packed records only: packed size, unpacked size
    // and the real compression. Reading them leaves the stream at the packed data, where
    // zovReadBlock goes on.
    ByteReader in(header, zovRead(header, 1, sizeof header, stream));
    in.seek(compressionField);
    if (in.le32() != packed)
        return zovReadPictureAt(stream, ctx, Kind::Bmp, offset, "Star Office Gallery");
    in.seek(headerSize);
    const uint32_t size = in.le32(), unpackedSize = in.le32();
    ZovBuffer data;
    std::vector<uint8_t> bitmap;
    if (!in.ok() || unpackedSize > longestPicture || zovReadBlock(stream, size, &data))
        return ZOV_READ_ERROR;
    zovInflate(data.data(), data.size(), unpackedSize, &bitmap);
    // Bytes 62 to 65 hold the real compression and replace the marker at 30, so that the header
    // and the unpacked data together make an ordinary BMP.
    std::copy_n(header + headerSize + 8, 4, header + compressionField);
    bitmap.insert(bitmap.begin(), header, header + headerSize);
    return zovReadPictureIn(bitmap.data(), bitmap.size(), ctx, Kind::Bmp, "Star Office Gallery");
}

// Each record holds a BMP, perhaps its mask, and texts. How long a packed one is, its header doesn't say.
static int zovLoadStarGallery(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr ZovPictureMark record(Kind::Bmp, "SGA3", -11);
    if (!zovHasBytesAt(stream, 0, "SGA3"))
        return ZOV_NOT_THIS_FORMAT;
    int64_t wanted = -1;
    ctx->imageCount = 0;
    zovFindPictures(stream, 0, stream->size, { record }, [&](const ZovFoundPicture &found) {
        // The test for "BM" stands in front of the count, so a mark without a bitmap gets no
        // index.
        if (zovHasBytesAt(stream, found.offset, "BM") && ctx->imageCount++ == ctx->imageIndex)
            wanted = found.offset;
        return true;
    });
    if (wanted < 0)
        return zovLoadRefuse(ctx, "SDG : No images !");
    return readGalleryBitmap(stream, ctx, wanted);
}

static int zovLoadPicturePublisher4(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBytesAt(stream, 0, "II") || !zovSeek(stream, 42))
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t offset = zovReadLongLE(stream);
    // The offset must lead to a second "II", the mark of a little-endian TIFF, or the file is
    // refused.
    if (!zovHasBytesAt(stream, offset, "II"))
        return ZOV_NOT_THIS_FORMAT;
    return zovReadPictureAt(stream, ctx, Kind::Tiff, offset, "Micrografx Picture Publisher 4.0");
}

static int zovLoadPicturePublisher5(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBytesAt(stream, 0, "PPUBII"))
        return ZOV_NOT_THIS_FORMAT;
    constexpr int start = 6, maxWords = 512;
    // Tries the even positions from 6 to 1028. The start lies behind the signature, whose own "II"
    // at 4 would match otherwise.
    for (int word = 0; word < maxWords; ++word) {
        if (zovHasBytesAt(stream, start + 2 * word, "II"))
            return zovReadPictureAt(stream, ctx, Kind::Tiff, start + 2 * word, "Micrografx Picture Publisher 5.0");
    }
    return ZOV_NOT_THIS_FORMAT;
}

static const ZOV_FORMAT rows[] = {
    { "epsp", "Encapsulated Postscript(Preview)", "eps", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT, zovLoadEpsPreview },
    { "wpg", "Word Perfect Graphics (images)", "wpg", ZOV_FORMAT_DOCUMENT, zovLoadWpg },
    { "cdr", "Corel Draw Bitmap (preview)", "cdr", ZOV_FORMAT_DOCUMENT, zovLoadCorelDib },
    { "cpat", "Corel Draw Pattern (preview)", "pat", ZOV_FORMAT_DOCUMENT, zovLoadCorelDib },
    { "cmx", "Corel Metafile Exchange (preview)", "cmx,ccx", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT, zovLoadCmx },
    { "cbmf", "Corel Flow (preview)", "bmf", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT, zovLoadCorelFlow },
    { "qtif", "QuickTime Image Format", "qtif,qti", ZOV_FORMAT_PROBED, zovLoadQuickTimeImage },
    { "zbr", "Zoner Zebra Metafile (preview)", "zbr", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT, zovLoadZebraPreview },
    { "zmf", "Zoner Callisto Metafile (preview)", "zmf", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT,
        zovLoadCallistoPreview },
    { "kps", "IBM Kips", "kps", ZOV_FORMAT_PROBED, zovLoadKips },
    { "xar", "Xara (images)", "xar", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT, zovLoadXara },
    { "sdg", "Star Office Gallery", "sdg", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT, zovLoadStarGallery },
    { "pp4", "Micrografx Picture Publisher 4.0", "pp4", ZOV_FORMAT_DOCUMENT, zovLoadPicturePublisher4 },
    { "pp5", "Micrografx Picture Publisher 5.0", "pp5", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT,
        zovLoadPicturePublisher5 },
};
static const ZovFormatFamily family(rows);
