// Files of screensavers, card makers, albums and painting programs whose pictures are ordinary JPEG,
// PNG, GIF, BMP, TIFF, Targa or PICT streams.
#include "libzov/formats/common/compoundfile.h"
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <string>
#include <vector>

using Kind = ZovPictureKind;

namespace {

// One picture at a fixed place, or where a number in the header says.
struct FixedPicture {
    // Compared with its full length, zero bytes included, if the text was written with the sv
    // suffix.
    std::string_view mark;
    int64_t markOffset;
    Kind kind;
    // The picture's own position with Here; with the other two places, the position of a 32-bit
    // number that holds it.
    int64_t offset;
    const char *description;
    int origin = 0;
    enum { Here, BigEndianPointer, LittleEndianPointer } place = Here;
};

} // namespace

// The constant is a template argument, so each format gets a function with just the two parameters
// that the table expects. This works because the constants have static storage.
template <const FixedPicture &picture>
static int readFixed(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBytesAt(stream, picture.markOffset, picture.mark))
        return ZOV_NOT_THIS_FORMAT;
    int64_t offset = picture.offset;
    // Follows the pointer once. The number is taken as a position from the beginning of the file,
    // without adding anything.
    if (picture.place != FixedPicture::Here) {
        zovSeek(stream, offset);
        offset = picture.place == FixedPicture::BigEndianPointer ? zovReadLongBE(stream) : zovReadLongLE(stream);
    }
    return zovReadPictureAt(stream, ctx, picture.kind, offset, picture.description, picture.origin);
}

// The texts have zero bytes inside.
using namespace std::string_view_literals;
// The mark is split because A and F are hexadecimal digits: written in one piece, the escape would
// go on into the letters. The suffix applies to both parts together.
static constexpr FixedPicture autoFx = { "\x89"sv
                                         "AFX",
    0, Kind::Jpeg, 284, "Auto F/X", 0, FixedPicture::BigEndianPointer };
static constexpr FixedPicture playbackSequence = { "BMSWinPlay", 0, Kind::Bmp, 16, "Playback Bitmap Sequence" };
static constexpr FixedPicture smartDraw = { "SMARTDRW", 0, Kind::Gif, 32, "SmartDraw 6 template", ZOV_ORIGIN_BOTTOM };
// Bytes 2 to 5, right behind the mark, hold the position of the PNG.
static constexpr FixedPicture neoBook
    = { "SN", 0, Kind::Png, 2, "NeoBook Cartoon", 0, FixedPicture::LittleEndianPointer };
static constexpr FixedPicture pixia = { "Pixia", 0, Kind::Jpeg, 45800, "Pixia" };
// The mark stands at byte 452 and not at the beginning. Its last byte is zero, which the sv suffix
// keeps in the comparison.
static constexpr FixedPicture hairstyles
    = { "hairstyles & cosmetic  \0"sv, 452, Kind::Jpeg, 3272, "MAGGI Hairstyles & Cosmetics" };
static constexpr FixedPicture panViewer = { "IPSM", 0, Kind::Jpeg, 64, "SmoothMove Pan Viewer" };
static constexpr FixedPicture byLight = { "\xFA\xBA", 0, Kind::Jpeg, 374, "byLight" };
static constexpr FixedPicture lviewPro = { "LView Pro Image File", 4, Kind::Jpeg, 101, "LView Pro Image" };
static constexpr FixedPicture crayola = { "II\x03\x01", 0, Kind::Tiff, 60, "Crayola ART" };

// A BMP whose offsets count from the file's beginning, behind the array header that comes first.
static int readOs2Bitmap(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // The number is read directly behind the two letters. The array header takes 14 bytes, so the
    // bitmap's own header begins at 14, while 0 is passed as the base for its offsets.
    if (!zovHasBytesAt(stream, 0, "BA") || zovReadLongLE(stream) != 40 || !zovSeek(stream, 14))
        return ZOV_NOT_THIS_FORMAT;
    return zovReadBmp(stream, ctx, "OS/2 Graphics", 0);
}

// A block is a 16-bit little-endian length and that many bytes, so one call passes over at most
// 65535 bytes behind the length.
static bool skipBlock(ZOV_STREAM *stream)
{
    return zovSkip(stream, zovReadWordLE(stream));
}

// The way to the picture leads through blocks of varying length, so it has to be walked step by
// step and the order of the skips must match the file. Version 3 has two more blocks, with 12
// bytes before and after them.
static int readVueScene(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // One byte more than is read stays zero and ends the text for atoi below.
    char header[31] = {};
    if (zovRead(header, 1, 30, stream) != 30 || std::string_view(header, 13) != "Vue d'Esprit\0"sv
        || std::string_view(header + 13, 9) != " Version ")
        return ZOV_NOT_THIS_FORMAT;
    const int version = std::atoi(header + 22);
    if (version != 2 && version != 3)
        return ZOV_NOT_THIS_FORMAT;
    skipBlock(stream);
    if (version == 3) {
        zovSkip(stream, 12);
        skipBlock(stream);
        skipBlock(stream);
        zovSkip(stream, 12);
    }
    skipBlock(stream);
    // The GIF begins 8 bytes behind the last block.
    return zovReadPictureAt(stream, ctx, Kind::Gif, zovTell(stream) + 8, "Vue d'Esprit", ZOV_ORIGIN_BOTTOM);
}

// There are two forms: a bare JPEG, or one that follows a 10-byte header with a mark.
static int readSif(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (zovHasBytesAt(stream, 0, "\xFF\xD8\xFF\xE0"))
        return zovReadPictureAt(stream, ctx, Kind::Jpeg, 0, "SIF");
    if (zovHasBytesAt(stream, 0, "SIF"))
        return zovReadPictureAt(stream, ctx, Kind::Jpeg, 10, "SIF");
    return ZOV_NOT_THIS_FORMAT;
}

static int readBabyAlbum(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // The file has no mark of its own. What does not begin like a PNG is given to the JPEG reader,
    // which then has to decide.
    const Kind kind = zovHasBytesAt(stream, 0, "\x89PNG") ? Kind::Png : Kind::Jpeg;
    return stream->size < 4 ? ZOV_NOT_THIS_FORMAT : zovReadPictureAt(stream, ctx, kind, 0, "Album bébé");
}

static int readFunPhotor(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // Just the size is tested here; whether the file fits is left to the PNG reader at byte 4.
    return stream->size < 8 ? ZOV_NOT_THIS_FORMAT : zovReadPictureAt(stream, ctx, Kind::Png, 4, "FunPhotor");
}

static int readPowerCard(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    ZovFoundPicture picture;
    // The first byte, 9, is the length of "CardMaker". It is a separate literal because C is a
    // hexadecimal digit and would be taken into the escape.
    if (!zovHasBytesAt(stream, 0,
            "\x09"
            "CardMaker"))
        return ZOV_NOT_THIS_FORMAT;
    if (!zovFindPicture(stream, 11, stream->size, { ZOV_JFIF_MARK }, &picture))
        return zovLoadRefuse(ctx, "CRD : No images !");
    return zovReadPictureAt(stream, ctx, Kind::Jpeg, picture.offset, "PowerCard maker");
}

static int readPhotoLine(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int searchStart = 19, searchLength = 131;
    // Preset for the case that the search finds nothing: a JPEG at 19 + 131 = 150, just behind the
    // searched stretch. The search starts right after the 19 letters of the mark.
    ZovFoundPicture picture = { Kind::Jpeg, searchStart + searchLength };
    if (!zovHasBytesAt(stream, 0, "Photo Line Document"))
        return ZOV_NOT_THIS_FORMAT;
    zovFindPicture(stream, searchStart, searchLength, { ZOV_JFIF_MARK, ZOV_PNG_MARK }, &picture);
    return zovReadPictureAt(stream, ctx, picture.kind, picture.offset, "PhotoLine");
}

// The JPEG lacks its first marker.
static int readWeeklyPuzzle(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    ZovBuffer picture;
    if (!zovHasBytesAt(stream, 0, "_Jigsaw Puzzle File_"))
        return ZOV_NOT_THIS_FORMAT;
    zovSeek(stream, 98);
    if (int status = zovReadRest(stream, &picture))
        return status;
    // Makes sure there is room for the two bytes written below.
    if (picture.size() < 4)
        return ZOV_READ_ERROR;
    // Overwrites the first two bytes, at 98 in the file, with the marker that begins a JPEG. The
    // other bytes keep their places.
    std::memcpy(picture.data(), "\xFF\xD8", 2);
    return zovReadPictureIn(picture.data(), picture.size(), ctx, Kind::Jpeg, "Weekly Puzzle");
}

// Has no mark at the beginning. The file is recognised by the signature text from a Targa footer
// somewhere behind byte 24, which means that the rest of the file is read before it can be turned
// away.
static int readCharacterStudio(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int start = 24;
    constexpr std::string_view footer = "TRUEVISION-XFILE";
    ZovBuffer rest;
    if (stream->size <= start || !zovSeek(stream, start))
        return ZOV_NOT_THIS_FORMAT;
    if (int status = zovReadRest(stream, &rest))
        return status;
    const std::string_view bytes(reinterpret_cast<const char *>(rest.data()), rest.size());
    const size_t end = bytes.find(footer);
    if (end == std::string_view::npos)
        return ZOV_NOT_THIS_FORMAT;
    // The picture ends with the 16 letters of the signature: found at 5000, it gives 5016 bytes.
    // What follows is not passed on.
    return zovReadPictureIn(rest.data(), end + footer.size(), ctx, Kind::Targa, "Character Studio (thumbnail)");
}

// Tries BMP first and PICT second. Just the answer that it is another format leads to the second
// try; a damaged BMP keeps its own error. The stream has to go back to 0, as the first reader has
// moved it.
static int readPoserBump(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int status = zovLoadBmp(stream, ctx);
    if (status != ZOV_NOT_THIS_FORMAT || !zovSeek(stream, 0))
        return status;
    return zovReadPict(stream, ctx);
}

static int readTilePic(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBytesAt(stream, 0, "TPC\n"))
        return ZOV_NOT_THIS_FORMAT;
    zovSeek(stream, 24);
    // Each picture needs a four-byte offset in the table, so a count above a quarter of the file's
    // size cannot be true.
    const uint32_t count = uint32_t(std::min<uint64_t>(zovReadLongBE(stream), stream->size / 4));
    ctx->imageCount = int(count);
    uint32_t offset = 0;
    // The table starts at 40, so the offset for index 3 is at 52. For an index outside the table
    // the offset stays 0, where the file's own mark stands and no JPEG.
    if (uint32_t(ctx->imageIndex) < count && zovSeek(stream, 40 + 4 * int64_t(ctx->imageIndex)))
        offset = zovReadLongBE(stream);
    return zovReadPictureAt(stream, ctx, Kind::Jpeg, offset, "Tilepic");
}

static int readAxialis(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBytesAt(stream, 0, "AXSSP"))
        return ZOV_NOT_THIS_FORMAT;
    return zovReadWantedPicture(
        stream, ctx, 5, { ZOV_JFIF_MARK, ZOV_PNG_MARK }, "Axialis Screensaver", "SSP : No images !");
}

static int readJustButtons(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBytesAt(stream, 12, "TPF0"))
        return ZOV_NOT_THIS_FORMAT;
    // The search starts at 16, directly behind the mark's four letters at 12.
    return zovReadWantedPicture(stream, ctx, 16, { ZOV_BMP_MARK }, "JustButtons animated bitmap", "BTN : No images !");
}

// Templates and finished covers have the same mark and the same contents. They differ in the
// description alone, and the two functions below exist because the table's loaders take no third
// argument.
static int readCover(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description)
{
    if (!zovHasBytesAt(stream, 0, "COVER EDITOR"))
        return ZOV_NOT_THIS_FORMAT;
    return zovReadWantedPicture(stream, ctx, 12, { ZOV_PNG_MARK }, description, "NCD : No images !");
}

static int readCoverDesigner(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return readCover(stream, ctx, "CoverDesigner");
}

static int readCoverTemplate(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return readCover(stream, ctx, "CoverDesigner template");
}

static int readPhotoParade(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // Without the sv suffix this mark would end at its first byte, which is zero.
    if (!zovHasBytesAt(stream, 0, "\0\0\0\x18XPB!"sv))
        return ZOV_NOT_THIS_FORMAT;
    return zovReadWantedPicture(
        stream, ctx, 8, { ZOV_JFIF_MARK }, "Adobe PhotoParade", "PHP : No images !", ZovCounting::UpToTheWanted);
}

static int readPocketTheme(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBytesAt(stream, 0, "MSCF"))
        return ZOV_NOT_THIS_FORMAT;
    // The cabinet is not unpacked; its bytes are searched as they stand, for three kinds of mark.
    return zovReadWantedPicture(
        stream, ctx, 4, { ZOV_GIF_MARK, ZOV_PNG_MARK, ZOV_JPEG_MARK }, "Pocket PC Themes", "TSK : No images !");
}

static int readPhotosuiteProject(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBytesAt(stream, 0, ZOV_COMPOUND_FILE_MARK))
        return ZOV_NOT_THIS_FORMAT;
    // The pictures begin at whole words.
    int64_t wanted = -1;
    int count = 0;
    // Starts behind the compound file's 512-byte header. The search is continued after the wanted
    // picture too, because the number of finds becomes imageCount.
    zovFindPictures(stream, 512, stream->size, { ZOV_PNG_MARK }, [&](const ZovFoundPicture &found) {
        // The position is tested first, so a find at 1026 is not counted and does not shift the
        // numbers of those that follow.
        if (found.offset % 4 == 0 && count++ == ctx->imageIndex)
            wanted = found.offset;
        return true;
    });
    ctx->imageCount = std::max(count, 1);
    if (wanted < 0)
        return zovLoadRefuse(ctx, "PZP : No images !");
    return zovReadPictureAt(stream, ctx, Kind::Png, wanted, "MGI Photosuite Project");
}

// The pictures of a presentation are records that follow each other.
static int readPicturesOf(ZOV_STREAM *records, ZOV_LOAD_CONTEXT *ctx, int64_t start)
{
    // The upper half is the record type as Office files use it, the lower half its version and
    // instance. Both halves have to match for a record to be counted.
    enum : uint32_t { jpegRecord = 0xF01D46A0, pngRecord = 0xF01E6E00 };
    // 8 bytes of record header, a 16-byte identifier and one more byte stand before the picture
    // itself.
    constexpr int pictureStart = 25;
    ZovFoundPicture wanted = { Kind::Jpeg, -1 };
    int count = 0;
    // Walks from record to record. At least the 8 bytes of a header have to be left.
    for (int64_t offset = start; offset + 8 <= records->size && zovSeek(records, offset);) {
        const uint32_t type = zovReadLongLE(records), length = zovReadLongLE(records);
        // An empty record, or one longer than everything there is, means that these are not
        // records any more. Pictures found up to there still count.
        if (length == 0 || length > records->size)
            break;
        // The type is tested before counting, so other records do not use up an index.
        if ((type == jpegRecord || type == pngRecord) && count++ == ctx->imageIndex)
            wanted = { type == jpegRecord ? Kind::Jpeg : Kind::Png, offset + pictureStart };
        // A reduced load stops at the wanted picture, so imageCount then covers just the pictures
        // up to it.
        if (wanted.offset >= 0 && zovIsReducedLoad(ctx))
            break;
        offset += 8 + int64_t(length);
    }
    ctx->imageCount = std::max(count, 1);
    if (wanted.offset < 0)
        return zovLoadRefuse(ctx, "PPS : No images !");
    return zovReadPictureAt(records, ctx, wanted.kind, wanted.offset, "PowerPoint");
}

// The normal way is the entry named Pictures, whose records begin at its first byte. If the
// document does not open or has no usable entry of that name, the records are looked for in the
// raw file behind its 512-byte header.
static int readPresentation(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    ZovCompoundFile document;
    if (!zovHasBytesAt(stream, 0, ZOV_COMPOUND_FILE_MARK))
        return ZOV_NOT_THIS_FORMAT;
    if (document.open(stream) == ZOV_OK) {
        for (const ZovCompoundEntry &entry : document.entries()) {
            ZovBuffer bytes;
            if (entry.name != "Pictures" || document.read(entry, &bytes) || !bytes.size())
                continue;
            // The stream is opened over bytes, and both live until the picture has been read.
            const ZovStreamPtr pictures(zovOpenMemoryStream(bytes.data(), bytes.size()));
            return pictures ? readPicturesOf(pictures.get(), ctx, 0) : ZOV_NO_MEMORY;
        }
    }
    return readPicturesOf(stream, ctx, 512);
}

static int readUleadPattern(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBytesAt(stream, 0, "IIO1") || !zovSeek(stream, 256))
        return ZOV_NOT_THIS_FORMAT;
    ctx->imageCount = std::max<int>(zovReadWordLE(stream), 1);
    // A table with four bytes per picture comes before the first record: three pictures put it at
    // 12 + 528 = 540.
    int64_t offset = 4 * int64_t(ctx->imageCount) + 528;
    // Records differ in length, so those before the wanted one have to be walked. An index beyond
    // the last is held at the last.
    for (int i = 0; i < std::min(ctx->imageIndex, ctx->imageCount - 1); ++i) {
        uint8_t bytes[40];
        zovSeek(stream, offset);
        ByteReader record(bytes, zovRead(bytes, 1, sizeof bytes, stream));
        const uint32_t kind = record.le32(), first = record.le32();
        record.skip(24);
        const uint32_t second = record.le32();
        // Without this a wrong record would supply lengths that lead to an arbitrary place.
        if (!record.ok() || kind != 20)
            return ZOV_READ_ERROR;
        // Adds the header, both stored lengths and 264 fixed bytes. With lengths of 1000 and 300
        // the next record is 1604 bytes further on.
        offset += int64_t(sizeof bytes) + first + second + 264;
    }
    return zovReadPictureAt(stream, ctx, Kind::Jpeg, offset + 40, "Ulead Pattern");
}

static int readUleadTexture(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int recordMark = 57, recordHeader = 24;
    if (!zovHasBytesAt(stream, 0, "IIO2"))
        return ZOV_NOT_THIS_FORMAT;
    int64_t wanted = -1;
    int count = 0;
    // A record has its mark at 0, its length at 8 and its JPEG at 24, and 4 more bytes follow the
    // data. A length of 5000 leads 5028 bytes on. The walk ends at the first record with another
    // mark.
    for (int64_t offset = 676; offset < stream->size && zovSeek(stream, offset);) {
        if (zovReadWordLE(stream) != recordMark)
            break;
        zovSkip(stream, 6);
        const uint32_t length = zovReadLongLE(stream);
        if (count++ == ctx->imageIndex)
            wanted = offset + recordHeader;
        // As the wanted picture is enough for a reduced load, the count may then stop short of the
        // total.
        if (wanted >= 0 && zovIsReducedLoad(ctx))
            break;
        offset += recordHeader + int64_t(length) + 4;
    }
    ctx->imageCount = std::max(count, 1);
    if (wanted < 0)
        return zovLoadRefuse(ctx, "PE4 : No images !");
    return zovReadPictureAt(stream, ctx, Kind::Jpeg, wanted, "Ulead Texture");
}

static int readMindjongg(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBytesAt(stream, 0, "\x05IPK01"))
        return ZOV_NOT_THIS_FORMAT;
    zovSkip(stream, 4);
    // Two texts with a one-byte length each. The length is reset in each round, so a failed read
    // skips nothing.
    for (int block = 0; block < 2; ++block) {
        uint8_t length = 0;
        zovRead(&length, 1, 1, stream);
        zovSkip(stream, length);
    }
    zovSkip(stream, 72);
    // The second number counts from the first picture: 500 followed by 3000 puts the second
    // picture at 3500. The order of the two reads is that of the file.
    const int64_t first = zovReadLongLE(stream), second = first + zovReadLongLE(stream);
    ctx->imageCount = 2;
    // Each index other than 1 gets the first picture, which is a BMP.
    if (ctx->imageIndex != 1)
        return zovReadPictureAt(stream, ctx, Kind::Bmp, first, "Mindjongg");
    // The second picture's kind is told by its first letters; JPEG is what remains if neither mark
    // is there.
    const Kind kind = zovHasBytesAt(stream, second, "BM") ? Kind::Bmp
        : zovHasBytesAt(stream, second, "GIF")            ? Kind::Gif
                                                          : Kind::Jpeg;
    return zovReadPictureAt(stream, ctx, kind, second, "Mindjongg");
}

// The first 100 bytes of the JPEG are hidden under the 100 that follow them.
static int readScrambledWebShot(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int64_t offset)
{
    constexpr size_t half = 100;
    char mark[8];
    ZovBuffer picture;
    zovSeek(stream, offset);
    if (zovRead(mark, 1, sizeof mark, stream) != sizeof mark)
        return ZOV_READ_ERROR;
    if (int status = zovReadRest(stream, &picture))
        return status;
    // The second hundred bytes are needed as the key for the first.
    if (picture.size() < 2 * half)
        return ZOV_READ_ERROR;
    // The fifth character of the mark, 0 or 1 in the marks that zovLoadWebShots accepts, chooses
    // between two constants.
    const uint8_t key = mark[4] == '0' ? 0xA4 : 0xF2;
    // With 0xA4 the fixed part is 0xFF ^ 0xA4 = 0x5B. A stored 0xB4 whose partner is 0x10 gives
    // 0xB4 ^ 0x10 ^ 0x5B = 0xFF, the first byte of a JPEG. The partners are not changed, so the
    // work can be done in place.
    for (size_t i = 0; i < half; ++i)
        picture.data()[i] ^= uint8_t(picture.data()[half + i] ^ 0xFF ^ key);
    return zovReadPictureIn(picture.data(), picture.size(), ctx, Kind::Jpeg, "WebShots");
}

// Three kinds of file are told apart by their marks. All candidates are collected first, then
// sorted into scrambled and plain ones, and just then is it decided which count, because that
// depends on the whole list.
static int zovLoadWebShots(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr std::string_view scrambledMarks[] = { "WWBB0000", "WWBB1111" };
    const bool withPictures = zovHasBytesAt(stream, 0, "C\xAB\x91\x67\x98\0"sv);
    const bool withIndex = zovHasBytesAt(stream, 0, "\xAB\x16\xFA\x95\xA0\x21");
    const bool single = zovHasBytesAt(stream, 0, "WWBB00") || zovHasBytesAt(stream, 0, "WWBB11");
    if (!withPictures && !withIndex && !single)
        return ZOV_NOT_THIS_FORMAT;

    struct Picture {
        int64_t offset;
        bool scrambled;
    };
    std::vector<Picture> pictures;
    // A single picture begins with its own mark, so the search must include byte 0. The
    // collections have a six-byte mark in front.
    const int64_t start = single ? 0 : 6;
    zovFindPictures(
        stream, start, stream->size, { { Kind::Jpeg, "WWBB" }, ZOV_JFIF_MARK }, [&](const ZovFoundPicture &found) {
            pictures.push_back({ found.offset, false });
            return true;
        });
    // Finding WWBB is not enough; one of the two complete marks has to be there.
    for (Picture &picture : pictures)
        picture.scrambled = zovHasBytesAt(stream, picture.offset, scrambledMarks[0])
            || zovHasBytesAt(stream, picture.offset, scrambledMarks[1]);
    // Plain pictures count where there is an index, or where nothing is scrambled.
    const bool anyScrambled
        = std::any_of(pictures.begin(), pictures.end(), [](const Picture &picture) { return picture.scrambled; });
    const bool plainOnes = withIndex || (withPictures && !anyScrambled);
    pictures.erase(std::remove_if(pictures.begin(), pictures.end(),
                       [&](const Picture &picture) {
                           // Scrambled pictures stay in each case. A plain one must be allowed by
                           // plainOnes and must not begin with WWBB, since such a find has an
                           // unknown form and is not a JPEG.
                           return !picture.scrambled && (!plainOnes || zovHasBytesAt(stream, picture.offset, "WWBB"));
                       }),
        pictures.end());

    ctx->imageCount = std::max<int>(int(pictures.size()), 1);
    // With an index, the count from the file replaces the number found, held between 1 and 65535.
    if (withIndex && zovSeek(stream, 2196))
        ctx->imageCount = int(std::clamp<uint32_t>(zovReadLongLE(stream), 1, 0xFFFF));
    // Tested against the list and not against imageCount, which may promise more pictures than
    // were found.
    if (size_t(ctx->imageIndex) >= pictures.size())
        return ZOV_NOT_THIS_FORMAT;
    const Picture &wanted = pictures[ctx->imageIndex];
    return wanted.scrambled ? readScrambledWebShot(stream, ctx, wanted.offset)
                            : zovReadPictureAt(stream, ctx, Kind::Jpeg, wanted.offset, "WebShots");
}

static int zovLoadArtRage(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    enum : uint32_t { firstPreview = 0xFF00300B, secondPreview = 0xFF003081, fullPicture = 0xFF003B00 };
    constexpr int nameOffset = 31, chunkHeader = 12;
    if (!zovHasBytesAt(stream, 0, "Ambient Design Project file. "))
        return ZOV_NOT_THIS_FORMAT;
    const bool isSecond = zovHasBytesAt(stream, nameOffset, "ArtRage 2");
    // The longer name is tested first, because "ArtRage 2" also begins with "ArtRage". Each length
    // is one more than the letters compared.
    const int nameLength = isSecond                     ? 10
        : zovHasBytesAt(stream, nameOffset, "ArtRage")  ? 8
        : zovHasBytesAt(stream, nameOffset, "Paintbox") ? 9
                                                        : 0;
    if (!nameLength)
        return ZOV_NOT_THIS_FORMAT;

    struct Chunk {
        uint32_t tag;
        uint64_t size;
    };
    // Reads the 12-byte header of a chunk. Where no header fits, or the size exceeds the file's,
    // it returns an empty chunk, which ends the walk below. This limit also keeps the sums of
    // offsets small.
    const auto chunkAt = [stream](int64_t offset) {
        Chunk chunk = { 0, 0 };
        if (offset + chunkHeader <= stream->size && zovSeek(stream, offset)) {
            chunk.tag = zovReadLongLE(stream);
            chunk.size = zovReadQword(stream);
        }
        return chunk.size <= uint64_t(stream->size) ? chunk : Chunk{ 0, 0 };
    };
    // For "ArtRage 2" the first chunk is at 31 + 10 + 5 = 46.
    int64_t offset = nameOffset + nameLength + 5;
    for (Chunk chunk = chunkAt(offset); chunk.size; chunk = chunkAt(offset)) {
        const int64_t next = offset + chunkHeader + int64_t(chunk.size);
        // Each program version has its own tag for the preview, and in the second the full picture
        // may also come without one.
        if (isSecond ? chunk.tag == secondPreview || chunk.tag == fullPicture : chunk.tag == firstPreview) {
            // A full load prefers the complete picture if it follows directly behind the chunk
            // found; a reduced load is content with the preview.
            if (!zovIsReducedLoad(ctx) && chunkAt(next).tag == fullPicture)
                offset = next;
            return zovReadPictureAt(stream, ctx, Kind::Png, offset + chunkHeader, "Artrage");
        }
        offset = next;
    }
    return ZOV_NOT_THIS_FORMAT;
}

// A further format with a picture at a fixed place needs just a FixedPicture constant above and a
// row with readFixed here. The rows for pps and ppt share one loader, so changes to it affect
// both.
static const ZOV_FORMAT rows[] = {
    { "afx", "Auto F/X", "afx", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT, readFixed<autoFx> },
    { "bms", "Playback Bitmap Sequence", "bms", ZOV_FORMAT_PROBED, readFixed<playbackSequence> },
    { "sdt", "SmartDraw 6 template", "sdt", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT, readFixed<smartDraw> },
    { "car", "NeoBook Cartoon", "car", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT, readFixed<neoBook> },
    { "vob", "Vue d'esprit", "vob", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT, readVueScene },
    { "pxa", "Pixia", "pxa", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT, readFixed<pixia> },
    { "fff", "Maggi Hairstyles & Cosmetics", "fff", 0, readFixed<hairstyles> },
    { "pan", "SmoothMove Pan Viewer", "pan", ZOV_FORMAT_PROBED, readFixed<panViewer> },
    { "bif", "byLight", "bif", ZOV_FORMAT_PROBED, readFixed<byLight> },
    { "bga", "Os/2 Warp", "bga", ZOV_FORMAT_PROBED, readOs2Bitmap },
    { "lvp", "LView Pro", "lvp", ZOV_FORMAT_PROBED, readFixed<lviewPro> },
    { "sif", "SIF MICHEL-Soft", "sif", ZOV_FORMAT_PROBED, readSif },
    { "frm2", "Album bébé", "frm", 0, readBabyAlbum },
    { "fpr", "Fun Photor", "fpr", 0, readFunPhotor },
    { "crd", "PowerCard maker", "crd", ZOV_FORMAT_DOCUMENT, readPowerCard },
    { "pld", "PhotoLine (preview)", "pld", ZOV_FORMAT_DOCUMENT, readPhotoLine },
    { "cart", "Crayola", "art", ZOV_FORMAT_DOCUMENT, readFixed<crayola> },
    { "jig2", "Weekly Puzzle", "jig", 0, readWeeklyPuzzle },
    { "bip", "Character Studio (thumbnail)", "bip", ZOV_FORMAT_DOCUMENT, readCharacterStudio },
    { "bum", "Poser Bump", "bum", 0, readPoserBump },
    { "tjp", "TilePic", "tjp", ZOV_FORMAT_PROBED, readTilePic },
    { "ssp", "Axialis Screensaver (images)", "ssp", ZOV_FORMAT_DOCUMENT, readAxialis },
    { "btn", "JustButtons animated bitmap", "btn", ZOV_FORMAT_DOCUMENT, readJustButtons },
    { "cncd", "CoverDesigner (images)", "ncd", ZOV_FORMAT_DOCUMENT, readCoverDesigner },
    { "cnct", "CoverDesigner Template (images)", "nct", ZOV_FORMAT_DOCUMENT, readCoverTemplate },
    { "aphp", "Adobe PhotoParade (images)", "php", ZOV_FORMAT_DOCUMENT, readPhotoParade },
    { "pzp", "MGI Photosuite Project (images)", "pzp", ZOV_FORMAT_DOCUMENT, readPhotosuiteProject },
    { "tsk", "Pocket PC Themes (images)", "tsk", ZOV_FORMAT_DOCUMENT, readPocketTheme },
    { "pps", "PowerPoint (images)", "pps", ZOV_FORMAT_DOCUMENT, readPresentation },
    { "ppt", "PowerPoint Presentation (images)", "ppt", ZOV_FORMAT_DOCUMENT, readPresentation },
    { "upst", "Ulead Pattern", "pst", 0, readUleadPattern },
    { "upe4", "Ulead Texture (images)", "pe4", ZOV_FORMAT_DOCUMENT, readUleadTexture },
    { "ipg", "Mindjongg Format", "ipg", ZOV_FORMAT_PROBED, readMindjongg },
    { "wbc", "WebShots (images)", "wb1,wbc,wbp,wbz", ZOV_FORMAT_PROBED, zovLoadWebShots },
    { "ptg", "Artrage", "ptg", ZOV_FORMAT_DOCUMENT, zovLoadArtRage },
};
static const ZovFormatFamily family(rows);
