// Changing the comment and the metadata of a JPEG file without touching its picture.
#include "libzov/core/bytereader.h"
#include "libzov/formats/jpeg/jpegcodec.h"
#include "libzov/formats/jpeg/jpegsections.h"
#include "libzov/metadata/exifblock.h"
#include "libzov/metadata/photoshopresources.h"

#include <algorithm>
#include <string>
#include <string_view>

using Sections = std::vector<ZOV_JPEG_SECTION>;
using SectionTest = bool (*)(const ZOV_JPEG_SECTION &);

// Not zero, so editFile returns it before the file is written.
static const int noOrientation = -1;

static bool isComment(const ZOV_JPEG_SECTION &section)
{
    return section.marker == JpegComment;
}

static bool isXmp(const ZOV_JPEG_SECTION &section)
{
    // Here the terminator is part of the comparison.
    return section.is(JpegApp1, { jpegXmpHeader, sizeof jpegXmpHeader });
}

// What is too long for the packet, which names it.
static bool isRestOfXmp(const ZOV_JPEG_SECTION &section)
{
    return section.is(JpegApp1, jpegExtendedXmpHeader);
}

// True for a packet that refers to further segments. Its text is searched as plain bytes, without
// parsing.
static bool namesRest(const ZOV_JPEG_SECTION &section)
{
    const std::string_view note = "HasExtendedXMP";
    return isXmp(section)
        && std::search(section.payload.begin(), section.payload.end(), note.begin(), note.end())
        != section.payload.end();
}

static bool isResourceBlock(const ZOV_JPEG_SECTION &section)
{
    return section.is(JpegApp13, photoshopSignature);
}

// Leaves out the picture index and the colour profile, which share this marker but must survive
// when other APP2 data is replaced.
static bool isOtherApp2(const ZOV_JPEG_SECTION &section)
{
    return section.marker == JpegApp2 && !section.isPictureIndex() && !section.is(JpegApp2, jpegIccHeader);
}

static ZOV_JPEG_SECTION makeSection(int marker, const void *data, size_t size)
{
    return { marker, { static_cast<const uint8_t *>(data), static_cast<const uint8_t *>(data) + size } };
}

// APP1 is shared by many: EXIF and thermal data, which go on in further sections, and XMP.
static bool goesOn(const ZOV_JPEG_SECTION &before, const ZOV_JPEG_SECTION &section)
{
    // Four bytes tell "Exif" from "http". A shorter payload gives a shorter name.
    const auto nameOf = [](const ZOV_JPEG_SECTION &named) {
        return std::string(named.payload.begin(), named.payload.begin() + std::min<ptrdiff_t>(4, named.payload.size()));
    };
    // Above APP1 an equal marker is enough, so the parts of a colour profile stay together. APP0
    // doesn't go on.
    return section.marker == before.marker
        && (section.marker > JpegApp1 || (section.marker == JpegApp1 && nameOf(section) == nameOf(before)));
}

// Behind the two that may be JFIF and EXIF, but never between the parts of data that span several sections.
static Sections::iterator placeForNewSection(Sections &sections)
{
    // With APP0 and two EXIF sections in front, the search starts at index 2, finds that EXIF goes
    // on, and ends at 3. The loop is entered only with more than two sections, so place[-1]
    // exists.
    auto place = sections.begin() + std::min<size_t>(2, sections.size());
    while (place != sections.end() && goesOn(place[-1], *place))
        ++place;
    return place;
}

// Puts the section where the first old one was, or at a new place if there is none. Further old
// ones stay, so callers that want a single one remove them. An insertion makes other iterators
// into the list invalid.
static Sections::iterator setSection(Sections &sections, SectionTest isOld, ZOV_JPEG_SECTION section)
{
    const auto old = std::find_if(sections.begin(), sections.end(), isOld);
    if (old == sections.end())
        return sections.insert(placeForNewSection(sections), std::move(section));
    *old = std::move(section);
    return old;
}

static void removeFirst(Sections &sections, SectionTest test)
{
    const auto found = std::find_if(sections.begin(), sections.end(), test);
    if (found != sections.end())
        sections.erase(found);
}

// JFIF means grey or YCbCr, and would change the colours of any other file.
static bool lacksJfifHeader(const Sections &sections)
{
    // An APP0 or APP1 in front already serves as a header.
    if (sections.empty() || sections[0].marker == JpegApp0 || sections[0].marker == JpegApp1)
        return false;
    bool fits = false;
    for (const ZOV_JPEG_SECTION &section : sections) {
        if (section.marker == JpegApp14 || section.is(JpegApp0, "JFIF"))
            return false;
        const std::vector<uint8_t> &frame = section.payload;
        // The mask lets through the frame markers C0 to C3 and C8 to CB, but not C4, which holds
        // Huffman tables. Byte 5 is the number of components, and each takes three bytes from byte
        // 6 on, its number first. So three components make 6 + 3 * 3 = 15 bytes, and they must be
        // numbered 1, 2 and 3.
        if ((section.marker & 0xF4) == JpegSof0 && frame.size() >= 9)
            fits = frame[5] == 1 || (frame.size() == 15 && frame[6] == 1 && frame[9] == 2 && frame[12] == 3);
    }
    return fits;
}

template <class Edit>
static int editFile(const char *path, Edit edit)
try {
    ZOV_JPEG_SECTIONS list;
    if (int status = zovJpegOpenSections(path, &list))
        return status;
    // A status other than 0 ends here, with the file as it was.
    if (int status = edit(list))
        return status;
    // Tested after the edit, which may have changed what comes first. The density is 1 * 256 + 44
    // = 300 dots per inch in both directions.
    if (lacksJfifHeader(list.entries))
        list.entries.insert(list.entries.begin(), { JpegApp0, { 'J', 'F', 'I', 'F', 0, 1, 1, 1, 1, 44, 1, 44, 0, 0 } });
    return zovJpegWriteSections(&list, path, true);
} catch (const std::bad_alloc &) {
    return ZOV_NO_MEMORY;
}

int zovJpegSetComment(const char *path, const char *text)
{
    return editFile(path, [text](ZOV_JPEG_SECTIONS &list) {
        // One comment replaces all: readers have shown several as one text.
        Sections &sections = list.entries;
        // Without a text, the removal starts at the top and takes every comment. With one, it
        // starts behind the new comment, which took the place of the first.
        auto rest = sections.begin();
        if (text && *text)
            rest = setSection(sections, isComment, makeSection(JpegComment, text, strlen(text) + 1)) + 1;
        sections.erase(std::remove_if(rest, sections.end(), isComment), sections.end());
        return 0;
    });
}

static int turnOrientation(ZOV_METADATA_BLOCK *exif, int angle)
{
    // The index is the present orientation, the value the one after a quarter turn to the right. 0
    // is treated like 1.
    static const int quarterTurnRight[] = { 6, 6, 7, 8, 5, 2, 3, 4, 1 };
    int orientation;
    if (!zovExifGetOrientation(exif, &orientation))
        return noOrientation;
    // -90 becomes 270 and so three turns: 1 goes to 6, 3 and then 8. The upper limit keeps a
    // damaged value from reading past the table.
    for (int turned = 0; turned < (angle + 360) % 360 && orientation <= 8; turned += 90)
        orientation = quarterTurnRight[orientation];
    return zovExifSetOrientation(exif, orientation) ? 0 : noOrientation;
}

int zovJpegSetExifDates(const char *path, const tm *taken, const tm *digitized, const tm *modified, int angle)
{
    return editFile(path, [&](ZOV_JPEG_SECTIONS &list) {
        // The dates need a block to stand in, so a file without EXIF gets one first.
        if (!list.findExif() && !list.addExif(1))
            return noOrientation;
        ZOV_METADATA_BLOCK exif = exifListOver(list.findExif()->payload);
        zovExifSetDates(&exif, taken, digitized, modified);
        // `angle` has two meanings: 90, 180 and -90 turn the stored orientation, while 1 to 8 are
        // stored as the orientation itself. Other values, such as 0, leave it alone.
        if (angle == 90 || angle == 180 || angle == -90)
            return turnOrientation(&exif, angle);
        // A block without the tag is upright already.
        const bool stored = angle < 1 || angle > 8 || zovExifSetOrientation(&exif, angle) || angle == 1;
        return stored ? 0 : noOrientation;
    });
}

int zovJpegRotateExifThumbnail(const char *path, int angle)
{
    const bool isQuarter = angle == 90 || angle == 180 || angle == 270 || angle == -90;
    return editFile(path, [&](ZOV_JPEG_SECTIONS &list) {
        ZOV_JPEG_SECTION *exif = list.findExif();
        // Counts quarter turns: 90 gives 1, 180 gives 2, and both 270 and -90 give 3. Other
        // angles, or a file without EXIF, are no error.
        if (exif && isQuarter)
            zovJpegTransformThumbnail(exif->payload, (angle + 360) % 360 / 90);
        return 0;
    });
}

int zovJpegSetExif(const char *path, const void *thumbnail, int length)
{
    // The length of a JPEG segment is a 16-bit number, so a larger thumbnail could not be stored.
    if (!thumbnail || length <= 0 || length > 0xFFFF)
        return ZOV_BAD_ARGUMENT;
    return editFile(path, [&](ZOV_JPEG_SECTIONS &list) -> int {
        ZOV_JPEG_SECTION *exif = list.findExif();
        if (!exif || exifReplaceThumbnail(exif->payload, thumbnail, length))
            return ZOV_OK;
        // A block without a thumbnail gets none; one whose thumbnail stayed had no room.
        int oldOffset, oldLength;
        const bool stayed
            = zovExifFindThumbnail(exif->payload.data(), int(exif->payload.size()), &oldOffset, &oldLength);
        return stayed ? ZOV_BAD_ARGUMENT : ZOV_OK;
    });
}

// The reader joins all resource segments into one block, so the block replaces them all. A file
// that needed several gets several again.
static void setResources(Sections &sections, const void *block, size_t size)
{
    // Counted before setSection replaces the first of them.
    const bool wasSplit = std::count_if(sections.begin(), sections.end(), isResourceBlock) > 1;
    const size_t room = wasSplit ? largestSegmentPayload - photoshopSignatureSize : size;
    ByteReader in(block, size);
    // The caller's block may begin with the signature or not. Each part gets its own below, so one
    // that is there is passed over.
    in.match({ photoshopSignature, photoshopSignatureSize });
    const auto nextPart = [&] {
        ZOV_JPEG_SECTION part = makeSection(JpegApp13, photoshopSignature, photoshopSignatureSize);
        const size_t count = std::min(room, in.left());
        const uint8_t *start = in.take(count);
        part.payload.insert(part.payload.end(), start, start + count);
        return part;
    };
    const auto first = setSection(sections, isResourceBlock, nextPart());
    // An index, since the erasing and inserting that follow make iterators invalid. Nothing before
    // it is removed, because `first` was the first resource block or is a new one.
    size_t place = first - sections.begin() + 1;
    sections.erase(std::remove_if(sections.begin() + place, sections.end(), isResourceBlock), sections.end());
    // Counting `place` up keeps the parts in order, one behind the other.
    while (!in.atEnd())
        sections.insert(sections.begin() + place++, nextPart());
}

// A box is spread over segments that repeat its number and its header. Empty for any other segment.
static std::string boxOf(const ZOV_JPEG_SECTION &section)
{
    ByteReader in(section.payload.data(), section.payload.size());
    char number[2], header[8];
    // The four bytes skipped are the segment's place in the sequence, which differs between
    // segments of one box and so can't be part of the key.
    const bool isBox = section.marker == JpegApp11 && in.match("JP") && in.read(number, sizeof number) && in.skip(4)
        && in.read(header, sizeof header);
    return isBox ? std::string(number, sizeof number) + std::string(header, sizeof header) : std::string();
}

// Only the first segment tells what the box holds.
static bool beginsCredentials(const ZOV_JPEG_SECTION &section)
{
    // The box starts at byte 8, behind "JP", the number and the sequence. A length of 1 says that
    // the real one follows the type in 8 more bytes. So 8 + 4 bytes are skipped before the inner
    // type instead of 4, the last 4 being the inner box's length.
    ByteReader in(section.payload.data(), section.payload.size());
    in.skip(8);
    const bool isLong = in.be32() == 1;
    return !boxOf(section).empty() && in.match("jumb") && in.skip(isLong ? 12 : 4) && in.match("jumdc2pa");
}

static std::string contentOf(const Sections &sections, const std::string &box)
{
    // 2 bytes of "JP", 2 of number, 4 of sequence and 8 of box header. `box` must not be empty:
    // that would match every segment that isn't a box, even ones shorter than this.
    constexpr size_t headerSize = 16;
    std::string content;
    // Joining the parts in file order lets a word be found that is cut by the border of two
    // segments.
    for (const ZOV_JPEG_SECTION &section : sections) {
        if (boxOf(section) == box)
            content.append(section.payload.begin() + headerSize, section.payload.end());
    }
    return content;
}

void zovJpegForgetCredentials(ZOV_JPEG_SECTIONS *list, const char *word)
{
    Sections &sections = list->entries;
    // Boxes are collected first and erased afterwards, since the later segments of a box can only
    // be recognised by the key of its first.
    std::vector<std::string> boxes;
    for (const ZOV_JPEG_SECTION &section : sections) {
        if (beginsCredentials(section) && contentOf(sections, boxOf(section)).find(word) != std::string::npos)
            boxes.push_back(boxOf(section));
    }
    const auto isCredentials = [&](const ZOV_JPEG_SECTION &section) {
        return std::find(boxes.begin(), boxes.end(), boxOf(section)) != boxes.end();
    };
    sections.erase(std::remove_if(sections.begin(), sections.end(), isCredentials), sections.end());
}

void zovJpegForgetThumbnails(ZOV_JPEG_SECTIONS *list)
{
    // Joined without their signatures, because a resource may run across several segments.
    std::vector<uint8_t> resources;
    for (const ZOV_JPEG_SECTION &section : list->entries) {
        // Computed for every section, so short payloads of other kinds need the limit.
        const size_t start = std::min(photoshopSignatureSize, section.payload.size());
        if (isResourceBlock(section))
            resources.insert(resources.end(), section.payload.begin() + start, section.payload.end());
    }
    const std::vector<uint8_t> kept = zovWithoutThumbnailResources(resources.data(), resources.size());
    // Segments are rewritten only if something was dropped.
    if (kept.size() < resources.size())
        setResources(list->entries, kept.data(), kept.size());
    const auto isThumbnail = [](const ZOV_JPEG_SECTION &section) { return section.is(JpegApp0, "JFXX"); };
    list->entries.erase(std::remove_if(list->entries.begin(), list->entries.end(), isThumbnail), list->entries.end());
    zovJpegForgetCredentials(list, "");
}

bool zovJpegChangeXmp(ZOV_JPEG_SECTIONS *list, ZovBlockChange change)
{
    Sections &sections = list->entries;
    const auto isAnyXmp = [](const ZOV_JPEG_SECTION &section) { return isXmp(section) || isRestOfXmp(section); };
    const auto first = std::find_if(sections.begin(), sections.end(), isAnyXmp);
    // Nothing to change is a success, and `change` isn't called.
    if (first == sections.end())
        return true;
    ZovScopedBitmap picture; // frees the list
    for (const ZOV_JPEG_SECTION &section : sections) {
        // The packet's header is cut off here and put back below. The extended segments keep
        // theirs in the block, so they are written back as they are.
        const size_t header = isXmp(section) ? sizeof jpegXmpHeader : 0;
        if (isAnyXmp(section)
            && !zovAppendMetadataBlock(&picture.metadata, header ? ZOV_BLOCK_XMP : ZOV_BLOCK_EXTENDED_XMP,
                section.payload.data() + header, section.payload.size() - header))
            return false;
    }
    // Up to here the sections are untouched, so a failure leaves the list as it was.
    if (!change(&picture.metadata))
        return false;
    // Taken before the erasing. What stands before the first XMP segment stays, so the index
    // remains right and the new segments go there.
    size_t place = first - sections.begin();
    sections.erase(std::remove_if(first, sections.end(), isAnyXmp), sections.end());
    for (const ZOV_METADATA_BLOCK *block = picture.metadata; block; block = block->next) {
        ZOV_JPEG_SECTION section = makeSection(JpegApp1, block->data, block->size);
        if (block->type == ZOV_BLOCK_XMP)
            section.payload.insert(section.payload.begin(), jpegXmpHeader, std::end(jpegXmpHeader));
        sections.insert(sections.begin() + place++, std::move(section));
    }
    return true;
}

int zovJpegWriteMetadata(
    const char *path, const void *irb, int irbSize, const void *xmp, int xmpLength, const void *app2, int app2Length)
{
    // A negative length is refused only along with data, since -1 without `app2` has a meaning
    // below.
    if ((irb && irbSize < 0) || (xmp && xmpLength < 0) || (app2 && app2Length < 0))
        return ZOV_BAD_ARGUMENT;
    return editFile(path, [&](ZOV_JPEG_SECTIONS &list) {
        Sections &sections = list.entries;
        // Without `irb`, the resources go only if `xmp` is missing too. With `xmp` alone, the
        // first other APP2 section is removed, unless `app2Length` is -1, which keeps it.
        if (irb)
            setResources(sections, irb, irbSize);
        else if (!xmp)
            sections.erase(std::remove_if(sections.begin(), sections.end(), isResourceBlock), sections.end());
        else if (!app2 && app2Length != -1)
            removeFirst(sections, isOtherApp2);
        if (app2) {
            ZOV_JPEG_SECTION section = makeSection(JpegApp2, app2, app2Length);
            if (section.is(JpegApp2, jpegIccHeader)) {
                const auto isProfile = [](const ZOV_JPEG_SECTION &old) { return old.is(JpegApp2, jpegIccHeader); };
                // A profile may span several segments. All of them go, or parts of the old one
                // would stand behind the new.
                sections.erase(std::remove_if(sections.begin(), sections.end(), isProfile), sections.end());
                setSection(sections, isProfile, std::move(section));
            } else {
                setSection(sections, isOtherApp2, std::move(section));
            }
        }
        if (xmp) {
            ZOV_JPEG_SECTION packet = makeSection(JpegApp1, xmp, xmpLength);
            // Must come before setSection, which overwrites the old packet. If that one named a
            // rest and the new one doesn't, the extended segments would belong to nothing.
            if (!namesRest(packet) && std::any_of(sections.begin(), sections.end(), namesRest))
                sections.erase(std::remove_if(sections.begin(), sections.end(), isRestOfXmp), sections.end());
            setSection(sections, isXmp, std::move(packet));
        }
        return 0;
    });
}
