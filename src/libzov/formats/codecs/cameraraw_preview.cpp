// Where a camera raw file keeps the JPEG that the camera showed, for cameras that LibRaw doesn't know.
#include "libzov/core/bytereader.h"
#include "libzov/formats/codecs/cameraraw.h"
#include "libzov/formats/codecs/codecsupport.h"
#include "libzov/formats/tiff/tiffcontents.h"

#include <algorithm>

using Preview = ZovRawPreview;

// Gives an empty string for an offset at or past the end, and a shorter one when the file ends
// early, so callers must check what they got. The offset is compared unsigned, before the cast
// could make a huge one negative. The stream is left at offset, not where it was before.
static std::string peekAt(ZOV_STREAM *stream, uint64_t offset, size_t count)
{
    return offset < uint64_t(stream->size) && zovSeek(stream, int64_t(offset)) ? zovPeek(stream, count) : std::string();
}

// Fujifilm: the head names it.
static Preview previewOfRaf(std::string_view head)
{
    ByteReader in(head.data(), head.size());
    if (!in.match("FUJIFILM") || !in.seek(84))
        return {};
    // The offset and then the length, both with the high byte first. They are taken as they stand;
    // zovFindRawPreview checks them with isJpeg.
    const uint64_t offset = in.be32();
    return { offset, in.be32() };
}

static bool isJpeg(ZOV_STREAM *stream, const Preview &preview)
{
    // The order matters: a successful peek proves that the offset lies within the file, so the
    // subtraction can't wrap around. In a file of 1000 bytes, a size of 200 at offset 900 is
    // refused.
    return preview.size && peekAt(stream, preview.offset, 3) == "\xFF\xD8\xFF"
        && preview.size <= uint64_t(stream->size) - preview.offset;
}

// Canon's CR3: the first track is one JPEG of full size. A smaller one has a box of its own, which stays when the
// tracks' data are cut off.
static Preview previewOfCr3(ZOV_STREAM *stream, std::string_view head)
{
    const auto after = [&](std::string_view name, size_t gap) {
        const size_t found = head.find(name), start = found + name.size() + gap;
        return found != head.npos && start < head.size() ? ByteReader(head.data() + start, head.size() - start)
                                                         : ByteReader();
    };
    // The gaps step over version and flags, and in "co64" over the count as well. A common size
    // that isn't 0 holds for all samples; otherwise the first entry of the table behind the count
    // is the size.
    ByteReader size = after("stsz", 4), offset = after("co64", 8);
    const uint32_t common = size.be32();
    size.skip(4);
    const Preview track = { offset.be64(), common ? common : size.be32() };
    if (offset.ok() && size.ok() && isJpeg(stream, track))
        return track;
    // The JPEG follows its length directly. As head starts at the file's first byte, the distance
    // from its start is the offset in the file.
    ByteReader box = after("PRVW", 12);
    const uint32_t length = box.be32();
    return box.ok() ? Preview{ uint64_t(box.current() - zovBytesOf(head)), length } : Preview();
}

// Sigma: a directory at the end names the pictures.
static Preview previewOfX3f(ZOV_STREAM *stream, std::string_view head)
{
    constexpr size_t sizeOffset = 28, mostSections = 64, sectionHead = 28;
    constexpr uint32_t jpegFormat = 18;
    ByteReader in(head.data(), head.size());
    // In a file of less than 4 bytes the subtraction wraps to a huge offset, for which peekAt
    // gives nothing.
    const std::string end = peekAt(stream, uint64_t(stream->size) - 4, 4);
    if (!in.match("FOVb") || end.size() < 4)
        return {};
    in.seek(sizeOffset);
    const int width = int(in.le32()), height = int(in.le32()), rotation = int(in.le32());
    const bool isTurned = rotation == 90 || rotation == 270;

    const std::string directory = peekAt(stream, ByteReader(end.data(), 4).le32(), 12 + 12 * mostSections);
    ByteReader entries(directory.data(), directory.size());
    if (!entries.match("SECd") || !entries.skip(4))
        return {};
    Preview largest;
    // The count comes from the file, so the bytes at hand limit the loop too: at most 64 entries
    // are read, whatever the count says.
    for (uint32_t left = entries.le32(); left && entries.left() >= 12; --left) {
        const uint32_t offset = entries.le32(), size = entries.le32();
        entries.skip(4);
        const std::string section = peekAt(stream, offset, sectionHead);
        ByteReader picture(section.data(), section.size());
        // The size must exceed the section's head plus the largest picture so far, which also
        // keeps the subtraction from wrapping. Sections of 1028 and 5028 bytes give 1000, then
        // 5000.
        if (picture.match("SECi") && picture.skip(8) && picture.le32() == jpegFormat
            && size > sectionHead + largest.size)
            largest = { offset + sectionHead, size - sectionHead };
    }
    // The file tells the size before the turn, so the sides are exchanged: 3000 x 2000 with a
    // rotation of 90 becomes 2000 x 3000.
    if (isTurned && width > 0 && height > 0) {
        largest.width = height;
        largest.height = width;
        largest.turn = rotation == 90 ? ZOV_INFO_TURN_RIGHT : ZOV_INFO_TURN_LEFT;
    }
    return largest;
}

// OM System: the maker's note names it, and counts all offsets from its own start.
static Preview previewOfOmSystem(ZOV_STREAM *stream, const TiffStructure &tiff)
{
    enum { CameraSettings = 0x2020, PreviewStart = 0x101, PreviewLength = 0x102 };
    constexpr std::string_view signature("OM SYSTEM\0\0\0II\4\0", 16), tiffHeader("II*\0\x10\0\0\0", 8);
    constexpr size_t mostTags = 1 << 20;
    const TiffEntry *entry = nullptr;
    // entry points into family, which must therefore live until the function returns.
    const std::vector<TiffDirectory> family = tiff.readFamily(tiff.firstOffset());
    for (const TiffDirectory &directory : family) {
        if (directory.kind == ZOV_IFD_EXIF)
            entry = directory.find(TiffTag::MakerNote);
    }
    std::string note = entry ? peekAt(stream, entry->offset, std::min<size_t>(entry->size, mostTags)) : std::string();
    if (note.compare(0, signature.size(), signature))
        return {};
    // With this in place of the name, it is a structure like others.
    note.replace(0, tiffHeader.size(), tiffHeader);
    // The new header names offset 16 for the first directory, which is right behind the 16 bytes
    // of the signature.
    TiffStructure tags;
    TiffDirectory directory;
    // The second call replaces the main directory by the camera settings that it points to; the
    // offset is worked out before directory is overwritten.
    if (!tags.open(zovBytesOf(note), note.size()) || !tags.readDirectory(tags.firstOffset(), &directory)
        || !tags.readDirectory(uint64_t(tags.integer(directory, CameraSettings, 0)), &directory))
        return {};
    // The note's own place is added to get an offset in the file: a note at 3000 and a start of
    // 5000 give 8000.
    const Preview preview = { entry->offset + uint64_t(tags.integer(directory, PreviewStart, 0)),
        uint64_t(tags.integer(directory, PreviewLength, 0)) };
    return isJpeg(stream, preview) ? preview : Preview();
}

static Preview previewOfTiff(ZOV_STREAM *stream, const TiffStructure &tiff)
{
    // An ordinary TIFF picture is no camera raw file and gets no preview. A structure that departs
    // from the standard is let through even if it isn't recognised as raw.
    if (!tiffIsCameraRaw(tiff) && tiff.isStandard())
        return {};
    const TiffPreview found = tiffLargestPreview(tiff);
    // The maker's note is searched only if the directories hold no preview. The photo's size is
    // set in both cases, so callers must go by size to learn whether there is one.
    Preview preview = found.size ? Preview{ found.offset, found.size } : previewOfOmSystem(stream, tiff);
    const TiffPhotoSize photo = tiffPhotoSize(tiff);
    preview.width = photo.width;
    preview.height = photo.height;
    return preview;
}

ZovRawPreview zovFindRawPreview(ZOV_STREAM *stream)
{
    constexpr size_t headSize = 256 << 10;
    TiffStructure tiff;
    if (tiff.open(stream->file, stream->size))
        return previewOfTiff(stream, tiff);
    const std::string head = peekAt(stream, 0, headSize);
    Preview preview = previewOfRaf(head);
    if (!preview.size)
        preview = previewOfX3f(stream, head);
    // peekAt has moved the stream, and zovHasBrand reads from where it stands.
    zovSeek(stream, 0);
    if (!preview.size && zovHasBrand(stream, { "crx " }))
        preview = previewOfCr3(stream, head);
    return isJpeg(stream, preview) ? preview : Preview();
}
