// The thumbnails that drawing boards, layout programs and modellers store in their files.
#include "libzov/formats/common/compoundfile.h"
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/inflate.h"
#include "libzov/formats/common/packbits.h"
#include "libzov/formats/windows/dib.h"

#include <algorithm>
#include <string>
#include <vector>

using Kind = ZovPictureKind;
using namespace std::string_view_literals;

// A number at byte 13 leads to the preview block, whose entry count stands 20 bytes in. Entries
// take 9 bytes, of which the code and the start are used. The first one with a known code decides,
// so the order in the file matters when both kinds are present.
static int zovLoadDwgPreview(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    enum { dibEntry = 2, pngEntry = 6 };
    if (!zovHasBytesAt(stream, 0, "AC") || !zovSeek(stream, 13))
        return ZOV_NOT_THIS_FORMAT;
    const int64_t block = zovReadLongLE(stream);
    uint8_t count = 0;
    if (!zovSeek(stream, block + 20) || !zovRead(&count, 1, 1, stream) || count < 2)
        return ZOV_NOT_THIS_FORMAT;
    for (int i = 0; i < count; ++i) {
        // Cleared for each entry, so bytes missing at the file's end read as zero.
        uint8_t bytes[9] = {};
        zovRead(bytes, 1, sizeof bytes, stream);
        ByteReader entry(bytes, sizeof bytes);
        const int code = entry.u8();
        const uint32_t start = entry.le32();
        // Both kinds of picture return from here, so it does no harm to the loop that reading them
        // moves the stream away from the table.
        if (code == pngEntry)
            return zovReadPictureAt(stream, ctx, Kind::Png, start, "DWG preview");
        Dib dib;
        if (code == dibEntry) {
            // The entry points at a bare DIB header without a BMP file header in front. The pixels
            // are read on from where the header reading stops.
            const int status = zovSeek(stream, start) ? zovReadDibHeader(stream, &dib) : ZOV_READ_ERROR;
            return status ? status : zovReadDibPixels(stream, ctx, dib, "DWG preview");
        }
    }
    return ZOV_NOT_THIS_FORMAT;
}

// Characters outside the alphabet are line breaks and padding.
static std::string decodeBase64(std::string_view text)
{
    constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    uint8_t values[256];
    // Real values run from 0 to 63, so 64 can stand for letters to pass over.
    std::fill_n(values, 256, uint8_t(64));
    for (size_t i = 0; i < alphabet.size(); ++i)
        values[uint8_t(alphabet[i])] = uint8_t(i);
    std::string bytes;
    uint32_t bits = 0;
    int available = 0;
    for (const char letter : text) {
        if (values[uint8_t(letter)] == 64)
            continue;
        // Old bits are pushed out at the top of the 32, which is harmless because fewer than 8 are
        // still wanted when a letter arrives.
        bits = bits << 6 | values[uint8_t(letter)];
        available += 6;
        // A byte is due as soon as 8 bits are there. For "TW" the values 19 and 22 give 1238 with
        // 12 bits available; shifted right by 4 that is 77, the letter M. The conversion to char
        // drops the higher bits already used.
        if (available >= 8) {
            available -= 8;
            bytes += char(bits >> available);
        }
    }
    // Up to 7 bits may be left over at the end; they are dropped.
    return bytes;
}

// A JPEG as text in the XMP packet, which goes over the pages of the document's own file system.
static int zovLoadInDesignThumbnail(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr std::string_view startTag = "<xmpGImg:image>", endTag = "</xmpGImg:image", lineBreak = "&#xA;";
    // Counted without the zero byte itself, so a gap takes 144 bytes in all.
    constexpr size_t pageGap = 143;
    if (!zovHasBytesAt(stream, 0, "\x06\x06\xED\xF5\xD8\x1D\x46\xE5"))
        return ZOV_NOT_THIS_FORMAT;
    // The end is looked for from the start tag on, so it cannot lie before it and the length below
    // is not negative. With a start at 1000 and an end at 5000, 3985 bytes are read from 1015.
    const int64_t start = zovFindText(stream, 8, startTag);
    const int64_t end = start < 0 ? -1 : zovFindText(stream, start, endTag);
    ZovBuffer data;
    if (end < 0 || !zovSeek(stream, start + int64_t(startTag.size()))
        || zovReadBlock(stream, end - start - int64_t(startTag.size()), &data))
        return zovLoadRefuse(ctx, "INDD : No images !");
    const std::string_view text(reinterpret_cast<char *>(data.data()), data.size());
    std::string kept;
    // The line break entities have to go before decoding, because their letters x and A belong to
    // the Base64 alphabet and would be decoded as data. The steps are one short, as the loop adds
    // one itself: a zero at 1000 goes on at 1144.
    for (size_t i = 0; i < text.size(); ++i) {
        if (text.compare(i, lineBreak.size(), lineBreak) == 0)
            i += lineBreak.size() - 1;
        else if (text[i] == '\0')
            i += pageGap;
        else
            kept += text[i];
    }
    const std::string jpeg = decodeBase64(kept);
    return zovReadPictureIn(jpeg.data(), jpeg.size(), ctx, Kind::Jpeg, "InDesign");
}

static int zovLoadAffinityPreview(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // The first mark begins with a zero byte, so it needs the sv suffix; as a plain literal it
    // would become an empty text.
    if (!zovHasBytesAt(stream, 0, "\0\xFFKA"sv) || !zovHasBytesAt(stream, 8, "nsrP") || !zovSeek(stream, 24))
        return ZOV_NOT_THIS_FORMAT;
    const int64_t offset = zovReadLongLE(stream);
    // The stored number points 29 bytes before the PNG.
    return zovReadPictureAt(stream, ctx, Kind::Png, offset + 29, "Affinity Photo");
}

// Walks over the REND blocks at the beginning and takes the block behind them as the thumbnail.
// Whether block headers have 24 or 20 bytes is found out by trying both and checking the size that
// results.
static int readBlenderFile(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int fileHeader = 12, firstVersion = 25;
    char bytes[fileHeader] = {};
    // For "BLENDER-v279" the byte order letter is at 8 and the version digits are at 9 to 11.
    // Versions below 25 are turned away.
    if (zovRead(bytes, 1, sizeof bytes, stream) != sizeof bytes || std::string_view(bytes, 6) != "BLENDE"
        || std::atoi(std::string(bytes + 9, 3).c_str()) < firstVersion)
        return ZOV_NOT_THIS_FORMAT;
    // A capital V marks big-endian numbers; other letters are read as little-endian.
    const auto number = [&] { return bytes[8] == 'V' ? zovReadLongBE(stream) : zovReadLongLE(stream); };
    // Block headers hold a pointer, so they are shorter in the files of 32-bit programs.
    for (const int blockHeader : { 24, 20 }) {
        int64_t offset = fileHeader;
        uint32_t size = 0;
        // Reads the size right behind the name. A size of zero ends the walk, so it stops at that
        // block.
        while (zovHasBytesAt(stream, offset, "REND") && (size = number()) > 0)
            offset += blockHeader + int64_t(size);
        zovSeek(stream, offset + 4);
        size = number();
        zovSeek(stream, offset + blockHeader);
        const uint32_t width = number(), height = number();
        // The block has to hold exactly two numbers and four bytes per pixel: 128 by 128 needs
        // 65544. With the wrong header length this does not fit and the other length is tried. The
        // product is made in 64 bits so that it cannot wrap around to a matching value.
        if (!width || !height || size != uint64_t(width) * height * 4 + 8)
            continue;
        ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 32, "Blender");
        header.origin = ZOV_ORIGIN_BOTTOM;
        if (int status = zovLoadBegin(ctx, &header))
            return status;
        const int status = zovReadRawLines(stream, ctx, &header);
        zovLoadEnd(ctx);
        return status;
    }
    return ZOV_NOT_THIS_FORMAT;
}

// A scene may be packed as a whole; its thumbnail is near the beginning.
static int zovLoadBlenderThumbnail(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // 4 MiB, used both for the packed bytes read and for the bytes unpacked.
    constexpr uint64_t enough = 4 << 20;
    if (!zovHasBytesAt(stream, 0, "\x1F\x8B"))
        return zovSeek(stream, 0) ? readBlenderFile(stream, ctx) : int(ZOV_NOT_THIS_FORMAT);
    ZovBuffer packed;
    std::vector<uint8_t> scene;
    zovSeek(stream, 0);
    if (zovReadBlock(stream, std::min<uint64_t>(enough, uint64_t(stream->size)), &packed))
        return ZOV_NOT_THIS_FORMAT;
    // The result is not looked at, because the input may have been cut off in the middle. What
    // counts is whether any bytes came out.
    zovInflate(packed.data(), packed.size(), enough, &scene);
    // The scene is declared before the stream over it and therefore outlives it.
    const ZovStreamPtr plain(scene.empty() ? nullptr : zovOpenMemoryStream(scene.data(), scene.size()));
    return plain ? readBlenderFile(plain.get(), ctx) : int(ZOV_NOT_THIS_FORMAT);
}

static int zovLoadSketchUpPreview(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // The same name with two bytes per letter. The zero bytes make the sv suffix necessary.
    constexpr std::string_view wideName = "S\0k\0e\0t\0c\0h\0U\0p\0 \0M\0o\0d\0e\0l\0"sv;
    ZovFoundPicture picture;
    // In both marks 0x0E is 14, the number of letters in "SketchUp Model".
    if (!zovHasBytesAt(stream, 0, "\x0ESketchUp Model")
        && !(zovHasBytesAt(stream, 0, "\xFF\xFE\xFF\x0E") && zovHasBytesAt(stream, 4, wideName)))
        return ZOV_NOT_THIS_FORMAT;
    // The search goes on from where the comparison of the name left the stream.
    if (!zovFindPicture(stream, zovTell(stream), stream->size, { ZOV_PNG_MARK }, &picture))
        return zovLoadRefuse(ctx, "SKP : No preview !");
    return zovReadPictureAt(stream, ctx, Kind::Png, picture.offset, "SketchUp component");
}

static int zovLoadSketchThumbnail(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    ZovFoundPicture picture;
    // Just a short stretch behind the four-byte mark is searched for the BMP.
    if (!zovHasBytesAt(stream, 0, "\x0A\0\0\0"sv) || !zovFindPicture(stream, 4, 128, { ZOV_BMP_MARK }, &picture))
        return ZOV_NOT_THIS_FORMAT;
    return zovReadPictureAt(stream, ctx, Kind::Bmp, picture.offset, "Autodesk SKETCH Thumbnail");
}

// Looks through the entries of the compound file first, which gives the picture in one piece. If
// the document cannot be opened or no entry has a PNG, the raw file is searched instead.
static int zovLoadInventorThumbnail(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr std::string_view pngMark = "\x89PNG";
    constexpr uint64_t largestPreview = 16 << 20;
    ZovCompoundFile document;
    if (!zovHasBytesAt(stream, 0, ZOV_COMPOUND_FILE_MARK.substr(0, 4)))
        return ZOV_NOT_THIS_FORMAT;
    if (document.open(stream) == ZOV_OK) {
        for (const ZovCompoundEntry &entry : document.entries()) {
            ZovBuffer data;
            // Entries above 16 MiB are passed over before they are read into memory; unreadable
            // ones do not end the search.
            if (entry.size > largestPreview || document.read(entry, &data))
                continue;
            const std::string_view bytes(reinterpret_cast<char *>(data.data()), data.size());
            const size_t start = bytes.find(pngMark);
            // An entry may have other data in front of its PNG, so the picture is passed from the
            // mark on.
            if (start != std::string_view::npos)
                return zovReadPictureIn(data.data() + start, data.size() - start, ctx, Kind::Png, "Inventor Thumbnail");
        }
    }
    // The search result is not tested. Without a find the offset is meant to stay 0, where the
    // compound file's mark stands and no PNG.
    ZovFoundPicture picture = { Kind::Png, 0 };
    zovFindPicture(stream, 4, stream->size, { ZOV_PNG_MARK }, &picture);
    return zovReadPictureAt(stream, ctx, Kind::Png, picture.offset, "Inventor Thumbnail");
}

// Decodes one picture inside the file into a bitmap of its own, so that zovLoadHemeraPhoto can
// combine two before anything is given to its caller.
static int loadPart(ZOV_STREAM *stream, int64_t offset, Kind kind, ZOV_BITMAP *picture)
{
    const auto read
        = [=](ZOV_STREAM *from, ZOV_LOAD_CONTEXT *ctx) { return zovReadPictureAt(from, ctx, kind, offset, nullptr); };
    return zovLoadWithReader(stream, read, picture, nullptr);
}

// The colours are a JPEG and the outline a PNG behind it.
static int zovLoadHemeraPhoto(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int colorStart = 32;
    if (!zovHasBytesAt(stream, 0, "\x89HPI"))
        return ZOV_NOT_THIS_FORMAT;
    // The outline counts as optional: with this flag the JPEG is passed on directly and the PNG is
    // not looked for.
    if (ctx->params.flags & ZOV_LOAD_SKIP_OPTIONAL)
        return zovReadPictureAt(stream, ctx, Kind::Jpeg, colorStart, "Hemera Photo Image");
    ZovScopedBitmap colors, outline;
    // The change to RGBA comes first because the outline is written into the fourth byte of each
    // pixel.
    if (loadPart(stream, colorStart, Kind::Jpeg, &colors) || zovChangeColorDepth(&colors, nullptr, ZOV_TO_RGBA))
        return ZOV_NOT_THIS_FORMAT;
    ZovFoundPicture png;
    // The outline is used only if it matches the colours pixel for pixel. Binary bitmaps are left
    // out because the loop below reads at least one whole byte per pixel.
    const bool hasOutline = zovFindPicture(stream, colorStart, stream->size, { ZOV_PNG_MARK }, &png)
        && loadPart(stream, png.offset, Kind::Png, &outline) == ZOV_OK && outline.width == colors.width
        && outline.height == colors.height && outline.type != ZOV_BINARY;
    if (hasOutline) {
        // Stretches the greys to the full range of alpha: with 16 levels the divisor is 15, so 7
        // becomes 119 and 15 becomes 255. For other types the first byte of each pixel is taken as
        // it is.
        const int levels = outline.type == ZOV_GREY ? std::max(outline.colorsUsed - 1, 1) : 255;
        for (int y = 0; y < colors.height; ++y) {
            const uint8_t *mask = zovRow(&outline, y);
            for (int x = 0; x < colors.width; ++x)
                zovRow(&colors, y)[4 * x + 3] = uint8_t(mask[x * outline.bytesPerPixel] * 255 / levels);
        }
    } else if (int status = zovChangeColorDepth(&colors, nullptr, ZOV_TO_RGB)) {
        // Reached just when there is no outline and the step back to RGB, which takes the unused
        // alpha away again, has failed.
        return status;
    }
    ZOV_IMAGE_HEADER header = zovImageHeader(colors.width, colors.height, 24, "Hemera Photo Image");
    return zovLoadFinishedPicture(ctx, &header, colors);
}

static int zovLoadHemeraThumbs(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBytesAt(stream, 0, "\x89HTA"))
        return ZOV_NOT_THIS_FORMAT;
    return zovReadWantedPicture(stream, ctx, 64, { ZOV_PNG_MARK }, "Hemera Thumbs", "HTA : No images !");
}

namespace {

// Objects inside each other, whose fields tell their own lengths.
class B3dObjects {
public:
    // Keeps the pointer without owning it; the stream has to stay open as long as this object is
    // used.
    explicit B3dObjects(ZOV_STREAM *stream)
        : stream(stream)
    {
    }

    // Leaves the stream at the picture's rows.
    int findPicture()
    {
        enum { objectStart = 1, objectEnd = 2 };
        // Depth is not tracked. End marks are passed over, so an inner object is treated like one
        // that follows, and the loop ends at the first BdVx, at an unexpected byte or at the
        // file's end.
        for (;;) {
            const int mark = getc_unlocked(stream->file);
            if (mark == EOF)
                return ZOV_READ_ERROR;
            if (mark == objectEnd)
                continue;
            if (mark != objectStart)
                return ZOV_NOT_THIS_FORMAT;
            char name[4] = {};
            zovRead(name, 1, sizeof name, stream);
            const uint32_t version = zovReadLongBE(stream);
            // Two fields are passed over, then three give the dimensions. Returning right here,
            // without skipFields, is what leaves the stream at the rows.
            if (std::string_view(name, 4) == "BdVx") {
                field();
                field();
                width = field();
                height = field();
                channels = field();
                return ZOV_OK;
            }
            // The colour mode has to come before the picture object, since the search stops there.
            // Below version 1 it is not read and stays 0, which zovLoadB3d refuses.
            if (std::string_view(name, 4) == "BdTx") {
                field();
                field();
                if (version >= 1)
                    colorMode = field();
            }
            skipFields();
        }
    }

    uint32_t width = 0, height = 0, channels = 0, colorMode = 0;

private:
    // Passes over the type byte without testing it and takes the next four bytes as a big-endian
    // number, so it suits just fields of that size.
    uint32_t field()
    {
        zovSkip(stream, 1);
        return zovReadLongBE(stream);
    }

    // Up to the object's end, or to an object inside it.
    void skipFields()
    {
        for (int type; (type = getc_unlocked(stream->file)) != EOF;) {
            if (type == 1 || type == 2) {
                // The mark is put back because findPicture expects to read it itself.
                std::ungetc(type, stream->file);
                return;
            }
            // Types with the top bit set have their length in front of the data; the others have a
            // fixed size. After a failed skip the next read in findPicture decides.
            if (!zovSkip(stream, type & 0x80 ? zovReadLongBE(stream) : fieldSize(type)))
                return;
        }
    }

    // Covers types 11 to 26, so type 15 is sizes[4], 4 bytes. Others give 0, and then just the
    // type byte is consumed.
    static int fieldSize(int type)
    {
        constexpr uint8_t sizes[] = { 1, 1, 2, 2, 4, 4, 8, 8, 4, 8, 1, 8, 12, 24, 48, 96 };
        return type >= 11 && type <= 26 ? sizes[type - 11] : 0;
    }

    ZOV_STREAM *stream;
};

} // namespace

static int zovLoadB3d(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    enum { plainRow = 0, packedRow = 1 };
    if (!zovHasBytesAt(stream, 0, "AC4DBody"))
        return ZOV_NOT_THIS_FORMAT;
    B3dObjects objects(stream);
    if (int status = objects.findPicture())
        return status;
    // Cut to 5, which is enough to be refused below and keeps the conversion to int in range.
    const int channels = int(std::min(objects.channels, 5u));
    if (!(objects.colorMode == 4 && (channels == 3 || channels == 4)) && !(objects.colorMode == 2 && channels == 1))
        return zovLoadRefuse(ctx, "B3D : Bad colormode !");
    ZOV_IMAGE_HEADER header = zovImageHeader(int(objects.width), int(objects.height), 8, "B3D");
    header.planes = int16_t(channels);
    header.bytesPerPlane = header.width;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // Holds the channels one behind the other: with a width of 100, the third begins at byte 200.
    // It lives outside the line function, so bytes that a short record does not supply keep their
    // value from the line before, or zero in the first.
    std::vector<uint8_t> line(size_t(channels) * header.width);
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) -> int {
        // For each channel there is a record of a 3-byte mark, a big-endian length and the data.
        // The middle byte of the mark tells whether the data is packed.
        for (int channel = 0; channel < channels; ++channel) {
            uint8_t mark[3];
            ZovBuffer data;
            if (zovReadExactly(stream, mark, sizeof mark) || zovReadBlock(stream, zovReadLongBE(stream), &data))
                return ZOV_READ_ERROR;
            uint8_t *row = line.data() + size_t(channel) * header.width;
            // The smaller of both lengths is copied, so a record longer than a row does not run
            // into the next channel.
            if (mark[1] == plainRow)
                std::copy_n(data.data(), std::min<size_t>(data.size(), header.width), row);
            ByteReader codes(data.data(), data.size());
            if (mark[1] == packedRow)
                zovUnpackBits(&codes, row, size_t(header.width));
        }
        std::copy(line.begin(), line.end(), buffer);
        return ZOV_OK;
    });
    zovLoadEnd(ctx);
    return status;
}

// Some loaders serve several rows, so a change to zovLoadAffinityPreview, zovLoadSketchThumbnail
// or zovLoadInventorThumbnail affects two or three formats at once.
static const ZOV_FORMAT rows[] = {
    { "dwg", "DWG preview", "dwg", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT, zovLoadDwgPreview },
    { "indd", "InDesign thumbnail", "indd", ZOV_FORMAT_DOCUMENT, zovLoadInDesignThumbnail },
    { "afphoto", "Affinity photo", "afphoto", ZOV_FORMAT_DOCUMENT, zovLoadAffinityPreview },
    { "afdesig", "Affinity designer", "afdesign", ZOV_FORMAT_DOCUMENT, zovLoadAffinityPreview },
    { "afpub", "Affinity publisher", "afpub", ZOV_FORMAT_DOCUMENT, zovLoadAffinityPreview },
    { "blend", "Blender thumbnail", "blend", ZOV_FORMAT_DOCUMENT, zovLoadBlenderThumbnail },
    { "skp", "Autodesk SketchUp component", "skp,skb", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT,
        zovLoadSketchUpPreview },
    { "skf", "Autodesk SKETCH thumbnail", "skf", ZOV_FORMAT_DOCUMENT, zovLoadSketchThumbnail },
    { "qcad", "Autodesk QuickCAD thumbnail", "cad", ZOV_FORMAT_DOCUMENT, zovLoadSketchThumbnail },
    { "ipt", "Inventor Fusion thumbnail", "ipt", ZOV_FORMAT_DOCUMENT, zovLoadInventorThumbnail },
    { "iam", "Inventor Assembly thumbnail", "iam", ZOV_FORMAT_DOCUMENT, zovLoadInventorThumbnail },
    { "ipn", "Inventor Presentation thumbnail", "ipn", ZOV_FORMAT_DOCUMENT, zovLoadInventorThumbnail },
    { "hpi", "Hemera Photo Image", "hpi", ZOV_FORMAT_PROBED, zovLoadHemeraPhoto },
    { "hta", "Hemera Thumbs", "hta", ZOV_FORMAT_PROBED, zovLoadHemeraThumbs },
    { "b3d", "B3D (images)", "b3d", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT, zovLoadB3d },
};
static const ZovFormatFamily family(rows);
