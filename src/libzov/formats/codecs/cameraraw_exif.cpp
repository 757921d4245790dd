// The metadata of a camera raw file. Most such files are TIFF structures; the others carry one or
// several near their start, and for the rest the EXIF block is made of what LibRaw has found.
#include "libzov/formats/codecs/boxes.h"
#include "libzov/formats/codecs/cameraraw.h"
#include "libzov/formats/codecs/codecsupport.h"
#include "libzov/formats/jpeg/jpegcodec.h"
#include "libzov/formats/tiff/tiffcontents.h"
#include "libzov/metadata/photoshopresources.h"

#include <cmath>
#include <cstring>
#include <ctime>

using Bytes = std::vector<uint8_t>;
using TagListPtr = std::unique_ptr<ZOV_TAG_LIST, decltype(&zovExifFreeTagList)>;

enum : uint16_t { asciiType = 2, shortType = 3, rationalType = 5 };
enum : uint16_t { exposureTimeTag = 33434, fNumberTag = 33437, focalLengthTag = 37386 };

// The zeroed memory makes an empty list, with count at 0. The pointer frees it through
// zovExifFreeTagList on each way out, exceptions included.
static TagListPtr newTagList()
{
    TagListPtr list(static_cast<ZOV_TAG_LIST *>(std::calloc(1, sizeof(ZOV_TAG_LIST))), zovExifFreeTagList);
    if (!list)
        throw std::bad_alloc();
    return list;
}

// Gives no bytes for a list without tags or when no block could be built, which callers take as
// "no EXIF". The block is copied before it is freed; the list stays with the caller.
static Bytes blockOf(ZOV_TAG_LIST *list)
{
    ZOV_METADATA_BLOCK *block = list->count ? zovBuildExifBlock(list) : nullptr;
    if (!block)
        return {};
    Bytes bytes(block->data, block->data + block->size);
    zovFreeMetadataBlocks(&block);
    return bytes;
}

// Opens the structure that starts gap bytes behind the first place of mark. With "\0TTW" at 100
// and a gap of 4, it starts at 108. When the mark is missing, start has wrapped around and means
// nothing, so found must be tested before start is used.
static bool openAfter(std::string_view head, std::string_view mark, size_t gap, TiffStructure *tiff)
{
    const size_t found = head.find(mark), start = found + mark.size() + gap;
    return found != head.npos && start < head.size() && tiff->open(zovBytesOf(head) + start, head.size() - start);
}

// CR3 keeps each directory in a box of its own.
static Bytes exifOfCanonBoxes(std::string_view head)
{
    const struct {
        const char *name;
        int directory;
    } boxes[] = { { "CMT1", ZOV_IFD_MAIN }, { "CMT2", ZOV_IFD_EXIF }, { "CMT4", ZOV_IFD_GPS } };
    // The boxes are found by searching the head for their names, and the content follows the name
    // directly. Their entries are gathered in one list, from which a single block is built. A box
    // that is missing or can't be read is passed over, and the others still count.
    const TagListPtr list = newTagList();
    for (const auto &box : boxes) {
        TiffStructure tiff;
        TiffDirectory directory;
        if (!openAfter(head, box.name, 0, &tiff) || !tiff.readDirectory(tiff.firstOffset(), &directory))
            continue;
        for (const TiffEntry &entry : directory.entries) {
            // A pointer holds an offset within the structure of its own box, which means nothing
            // in the joined block. Tags about storage are dropped from the main directory alone.
            const bool isPointer = entry.tag == TiffTag::ExifPointer || entry.tag == TiffTag::GpsPointer
                || entry.tag == TiffTag::InteropPointer;
            if (!isPointer && (box.directory != ZOV_IFD_MAIN || !tiffIsStorageTag(entry.tag)))
                tagListCopy(list.get(), box.directory, tiff, entry);
        }
    }
    return blockOf(list.get());
}

// Builds a block from the values that LibRaw has parsed, for files where no structure was found. A
// value that is missing or out of range gets no tag, so the result can be empty.
static Bytes exifOfFindings(const libraw_data_t &raw)
{
    const TagListPtr list = newTagList();
    // The count includes the closing zero, as TIFF demands for text.
    const auto addText = [&](int directory, int tag, const char *text) {
        if (*text)
            tagListAdd(list.get(), directory, tag, asciiType, uint32_t(std::strlen(text) + 1), text);
    };
    // Writes a rational as two numbers of 4 bytes, numerator first. The negated test also turns
    // away NaN, and the limits keep both numbers within 32 bits.
    const auto addReal = [&](int tag, double value) {
        if (!(value > 1e-6 && value < 1e6))
            return;
        // Short exposures become 1/n and other values get tenths: 0.004 is written as 1/250, 2.8
        // as 28/10.
        const bool isFraction = value < 0.3;
        Bytes bytes;
        tiffAppend(bytes, 4, false, isFraction ? 1 : std::lround(value * 10));
        tiffAppend(bytes, 4, false, isFraction ? std::lround(1 / value) : 10);
        tagListAdd(list.get(), ZOV_IFD_EXIF, tag, rationalType, 1, bytes.data());
    };
    addText(ZOV_IFD_MAIN, TiffTag::Make, raw.idata.make);
    addText(ZOV_IFD_MAIN, TiffTag::Model, raw.idata.model);
    addReal(exposureTimeTag, raw.other.shutter);
    addReal(fNumberTag, raw.other.aperture);
    // The tag is a 16-bit number, so a larger speed is left out instead of being cut to its low
    // bits.
    if (raw.other.iso_speed >= 1 && raw.other.iso_speed <= 0xFFFF) {
        Bytes bytes;
        tiffAppend(bytes, 2, false, std::lround(raw.other.iso_speed));
        tagListAdd(list.get(), ZOV_IFD_EXIF, TiffTag::IsoSpeed, shortType, 1, bytes.data());
    }
    // The EXIF form of a date takes 19 characters and the closing zero. Should it not fit,
    // strftime returns 0 and the tag is left out. The time is given in the local zone of the
    // computer.
    std::tm taken;
    char date[20];
    if (raw.other.timestamp > 0 && localtime_r(&raw.other.timestamp, &taken)
        && std::strftime(date, sizeof date, "%Y:%m:%d %H:%M:%S", &taken))
        addText(ZOV_IFD_EXIF, TiffTag::DateTimeOriginal, date);
    addReal(focalLengthTag, raw.other.focal_len);
    return blockOf(list.get());
}

constexpr size_t headSize = 256 << 10;
// The length is given because the mark begins with a zero byte, where a plain literal would end.
constexpr std::string_view minoltaTiffMark("\0TTW", 4);

// Canon's older files begin as a TIFF structure does.
static bool isCiff(std::string_view start)
{
    // Both callers ask this before they try tiff.open, so that such a file isn't read as TIFF.
    return start.substr(0, 14).find("HEAP") != start.npos;
}

// Tries the most specific place first: Panasonic's preview, the whole file as TIFF, the boxes of
// CR3, then marks in the head. Expects the stream at the start of the file, since the first peek
// reads from where it stands. An empty result makes zovAddCameraRawExif fall back on LibRaw's
// values.
Bytes zovCameraRawExif(ZOV_STREAM *stream)
{
    constexpr std::string_view exifMark("Exif\0\0", 6);
    TiffStructure tiff;
    const std::string start = zovPeek(stream, 14);
    // Panasonic's own directory is full of private tags and lacks even the ISO speed; the preview has it all.
    if (start.rfind("IIU", 0) == 0) {
        // Without a usable preview in the head, the search goes on below with the file itself.
        const std::string head = zovPeek(stream, headSize);
        if (openAfter(head, exifMark, 0, &tiff))
            return exifBlockFromTiff(tiff, tiff.firstOffset());
    }
    if (!isCiff(start) && tiff.open(stream->file, uint64_t(stream->size)))
        return exifBlockFromTiff(tiff, tiff.firstOffset());
    // The attempt above works on the same file and may have moved it, while the peek and the brand
    // test need its first bytes.
    zovSeek(stream, 0);
    const std::string head = zovPeek(stream, headSize);
    if (zovHasBrand(stream, { "crx " }))
        return exifOfCanonBoxes(head);
    // Minolta's block of tags, and the preview of Fujifilm and others
    if (openAfter(head, minoltaTiffMark, 4, &tiff) || openAfter(head, exifMark, 0, &tiff))
        return exifBlockFromTiff(tiff, tiff.firstOffset());
    return {};
}

bool zovAddCameraRawExif(ZOV_STREAM *stream, const libraw_data_t &raw, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovLoadWantsBlock(ctx, ZOV_BLOCK_EXIF))
        return false;
    Bytes block = zovCameraRawExif(stream);
    if (block.empty())
        block = exifOfFindings(raw);
    if (!block.empty())
        zovAddMetadataBlock(ctx, ZOV_BLOCK_EXIF, block.data(), block.size());
    // This asks the metadata of the load, not the block at hand. The block made from LibRaw's
    // values has no orientation tag, so it can't make the answer true.
    int orientation = 0;
    return zovExifGetOrientation(ctx->metadata, &orientation) && orientation > 0;
}

// CR3 keeps the packet in a box of its own, behind those of the camera.
static ZovBuffer xmpBoxOf(ZOV_STREAM *stream)
{
    constexpr std::string_view xmpId("\xBE\x7A\xCF\xCB\x97\xA9\x42\xE8\x9C\x71\x99\x94\x91\xE3\xAF\xAC", 16);
    constexpr int64_t largest = 64 << 20;
    ZovBuffer packet;
    // The first box with the right id ends the search. If reading it fails, the result is empty,
    // not a part of the packet. The id isn't part of the packet: with content at 1000 and the end
    // at 5000, the 3984 bytes from 1016 are read.
    for (const ZovBoxPlace &box : zovFindBoxes(stream)) {
        if (box.type != "uuid" || box.end - box.content > largest || !zovSeek(stream, box.content)
            || zovPeek(stream, xmpId.size()) != xmpId)
            continue;
        const int64_t start = box.content + int64_t(xmpId.size());
        if (!zovSeek(stream, start) || zovReadBlock(stream, uint64_t(box.end - start), &packet))
            return {};
        break;
    }
    return packet;
}

// The segment with this mark of the JPEG that such a file begins with
static std::string_view segmentOf(std::string_view head, std::string_view mark)
{
    // The two bytes before the mark are the segment's length, high byte first, and count
    // themselves: a length of 256 gives the 254 bytes from the mark on. A length too small to hold
    // the mark shows a chance hit and gives nothing. The view points into head and is cut where
    // head ends.
    const size_t found = head.find(mark);
    if (found == head.npos || found < 2)
        return {};
    const size_t size = tiffLoad(zovBytesOf(head) + found - 2, 2, true);
    return size < mark.size() + 2 ? std::string_view() : head.substr(found, size - 2);
}

void zovAddCameraRawTexts(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovLoadWantsBlock(ctx, ZOV_BLOCK_XMP))
        return;
    zovSeek(stream, 0);
    if (zovHasBrand(stream, { "crx " })) {
        const ZovBuffer packet = xmpBoxOf(stream);
        zovAddMetadataBlock(ctx, ZOV_BLOCK_XMP, packet.data(), packet.size());
        return;
    }
    TiffStructure tiff;
    TiffDirectory directory;
    // A file that opens as TIFF is settled here even if its directory can't be read; the search by
    // marks below is for the other formats.
    if (!isCiff(zovPeek(stream, 14)) && tiff.open(stream->file, uint64_t(stream->size))) {
        if (tiff.readDirectory(tiff.firstOffset(), &directory))
            tiffAddTexts(tiff, directory, ctx);
        return;
    }
    zovSeek(stream, 0);
    const std::string head = zovPeek(stream, headSize);
    if (openAfter(head, minoltaTiffMark, 4, &tiff) && tiff.readDirectory(tiff.firstOffset(), &directory)) {
        tiffAddTexts(tiff, directory, ctx);
        return;
    }
    // The XMP packet is passed on without its header, but the Photoshop resources keep their
    // signature.
    const std::string_view xmp = segmentOf(head, { jpegXmpHeader, sizeof jpegXmpHeader });
    if (!xmp.empty())
        zovAddMetadataBlock(ctx, ZOV_BLOCK_XMP, &xmp[sizeof jpegXmpHeader], xmp.size() - sizeof jpegXmpHeader);
    const std::string_view resources = segmentOf(head, { photoshopSignature, photoshopSignatureSize });
    zovAddMetadataBlock(ctx, ZOV_BLOCK_PHOTOSHOP, resources.data(), resources.size());
}
