// Changing an EXIF block where it lies. Nothing is moved: maker notes hold offsets into the block
// that no one but their maker can correct.
#include "libzov/core/storedtexts.h"
#include "libzov/metadata/exifblock.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>

// Can only change an entry that exists; without one it returns 0.
int zovExifSetOrientation(ZOV_METADATA_BLOCK *list, int orientation)
{
    ExifBlock exif;
    return exif.open(list) && exif.setInteger(exif.find(ZOV_IFD_MAIN, TiffTag::Orientation), orientation);
}

int zovExifSetResolution(ZOV_METADATA_BLOCK *list, int xDpi, int yDpi)
{
    ExifBlock exif;
    if (!exif.open(list))
        return 0;
    // Values per centimetre keep their unit. Without a unit entry, inches are assumed as in
    // zovExifGetResolution.
    const bool metric = exif.tiff.integer(exif.directories[0], TiffTag::ResolutionUnit, 2) == 3;
    // Replaces a unit that says nothing, which would make the numbers below meaningless.
    if (const TiffEntry *unit = exif.find(ZOV_IFD_MAIN, TiffTag::ResolutionUnit); unit && !metric)
        exif.setInteger(unit, 2);
    const auto store = [&](int tag, uint32_t dpi) {
        const TiffEntry *entry = exif.find(ZOV_IFD_MAIN, tag);
        if (!entry || entry->type != ZOV_TAG_RATIONAL)
            return;
        // A rational is two four-byte numbers. Per centimetre, 300 dpi become 30000 / 254, about
        // 118.11, without rounding.
        tiffStore(exif.at(entry->offset), 4, exif.tiff.isBigEndian(), metric ? dpi * 100 : dpi);
        tiffStore(exif.at(entry->offset + 4), 4, exif.tiff.isBigEndian(), metric ? 254 : 1);
    };
    store(TiffTag::XResolution, xDpi);
    store(TiffTag::YResolution, yDpi);
    return 1;
}

// An existing block is not changed; the result then tells whether it has a resolution. Only a list
// without EXIF data gets a new block.
int zovExifProvideResolution(ZOV_METADATA_BLOCK **head, int xDpi, int yDpi)
{
    int x, y;
    if (zovExifHasBlock(*head))
        return zovExifGetResolution(*head, &x, &y);
    // Gives the eight bytes of a rational with 1 below the line, in little-endian order like the
    // unit after it.
    const auto fraction = [](int dpi) {
        std::vector<uint8_t> bytes;
        tiffAppend(bytes, 4, false, uint64_t(dpi));
        tiffAppend(bytes, 4, false, 1);
        return bytes;
    };
    const uint8_t inch[] = { 2, 0 };
    // Frees the list on each way out of the function.
    const std::unique_ptr<ZOV_TAG_LIST, void (*)(ZOV_TAG_LIST *)> tags(
        static_cast<ZOV_TAG_LIST *>(calloc(1, sizeof(ZOV_TAG_LIST))), zovExifFreeTagList);
    if (!tags || !tagListAdd(tags.get(), ZOV_IFD_MAIN, TiffTag::XResolution, ZOV_TAG_RATIONAL, 1, fraction(xDpi).data())
        || !tagListAdd(tags.get(), ZOV_IFD_MAIN, TiffTag::YResolution, ZOV_TAG_RATIONAL, 1, fraction(yDpi).data())
        || !tagListAdd(tags.get(), ZOV_IFD_MAIN, TiffTag::ResolutionUnit, ZOV_TAG_SHORT, 1, inch))
        return 0;
    ZOV_METADATA_BLOCK *block = zovBuildExifBlock(tags.get());
    if (!block)
        return 0;
    // The new block goes to the front, where the readers find it first.
    block->next = *head;
    *head = block;
    return 1;
}

// Overwrites a date in place, and leaves the entry alone if it is too short, not a text or has no
// new date.
static void storeDate(const ExifBlock &exif, int tag, const tm *date)
{
    // The length of "2021:05:07 12:30:00" without its closing zero.
    const size_t dateLength = 19;
    const TiffEntry *entry = exif.find(ZOV_IFD_MAIN | ZOV_IFD_EXIF, tag);
    if (!date || !entry || entry->type != ZOV_TAG_ASCII || entry->size < dateLength)
        return;
    char text[80];
    snprintf(text, sizeof text, "%04d:%02d:%02d %02d:%02d:%02d", date->tm_year + 1900, date->tm_mon + 1, date->tm_mday,
        date->tm_hour, date->tm_min, date->tm_sec);
    // Clears what a longer old text would leave behind. In the usual 20 bytes, the last stays the
    // closing zero.
    memset(exif.at(entry->offset), 0, entry->size);
    memcpy(exif.at(entry->offset), text, dateLength);
}

// A null date leaves its entry as it is. The result tells that the block could be read, not that a
// date was stored.
int zovExifSetDates(ZOV_METADATA_BLOCK *list, const tm *taken, const tm *digitized, const tm *modified)
{
    ExifBlock exif;
    if (!exif.open(list))
        return 0;
    storeDate(exif, TiffTag::DateTimeOriginal, taken);
    storeDate(exif, TiffTag::DateTimeDigitized, digitized);
    storeDate(exif, TiffTag::DateTime, modified);
    return 1;
}

int zovExifSetImageSize(ZOV_METADATA_BLOCK *list, int width, int height)
{
    ExifBlock exif;
    if (!exif.open(list))
        return 0;
    const int kinds = ZOV_IFD_MAIN | ZOV_IFD_EXIF;
    // setInteger ignores a tag that isn't there, so no entry is added.
    for (int tag : { TiffTag::PixelXDimension, TiffTag::ImageWidth })
        exif.setInteger(exif.find(kinds, tag), width);
    for (int tag : { TiffTag::PixelYDimension, TiffTag::ImageLength })
        exif.setInteger(exif.find(kinds, tag), height);
    return 1;
}

int zovExifSetSrgb(ZOV_METADATA_BLOCK *list)
{
    ExifBlock exif;
    if (!exif.open(list))
        return 0;
    const int srgb = 1;
    exif.setInteger(exif.find(ZOV_IFD_EXIF, TiffTag::ColorSpace), srgb);
    // The interoperability data could still name another colour space. This comes last because it
    // changes the directories that exif has parsed.
    zovExifStrip(list, ZOV_STRIP_INTEROP);
    return 1;
}

// Collects ranges first and marks them afterwards. The result has one element for each byte that
// tiff covers.
std::vector<uint8_t> exifBytesInUse(const ExifBlock &exif, bool withJpegThumbnail)
{
    // The first run is the TIFF header itself. A run is its begin and the place behind its end.
    std::vector<std::pair<uint64_t, uint64_t>> runs = { { 0, 8 } };
    const auto add = [&runs](uint64_t offset, uint64_t size) { runs.emplace_back(offset, offset + size); };
    for (const TiffDirectory &directory : exif.directories) {
        // Reaches over the entries to the end of the four-byte link behind them.
        add(directory.offset, directory.nextPosition + 4 - directory.offset);
        for (const TiffEntry &entry : directory.entries)
            add(entry.offset, entry.size);
    }
    // A thumbnail without JPEG compression lies in strips, which belong to no entry's value.
    const TiffEntry *strips = exif.find(ZOV_IFD_THUMBNAIL, TiffTag::StripOffsets);
    const TiffEntry *counts = exif.find(ZOV_IFD_THUMBNAIL, TiffTag::StripByteCounts);
    for (uint32_t i = 0; strips && counts && i < strips->count; i++)
        add(exif.tiff.integer(*strips, i), exif.tiff.integer(*counts, i));
    uint32_t offset, length;
    if (withJpegThumbnail && exif.findThumbnail(&offset, &length))
        add(offset, length);

    // Each byte is marked once, though all entries of a crafted block may name the same large value.
    std::sort(runs.begin(), runs.end());
    std::vector<uint8_t> used(exif.tiff.size());
    uint64_t marked = 0;
    for (const auto &[begin, end] : runs) {
        // Sorted runs let marked only grow: after 10 to 30, a run from 20 to 40 marks just 30 to
        // 40. What lies past the block is cut off.
        const uint64_t from = std::max(begin, marked), to = std::min<uint64_t>(end, used.size());
        if (from < to) {
            memset(&used[from], 1, to - from);
            marked = to;
        }
    }
    return used;
}

// The place behind the last used byte, or 0 if none is used: 1 1 0 1 0 gives 4.
static size_t endOfUse(const std::vector<uint8_t> &used)
{
    return used.rend() - std::find(used.rbegin(), used.rend(), 1);
}

// Writes the new thumbnail over the old where that harms nothing else, and otherwise appends it.
// The two entries must exist already, since no directory can grow here.
bool exifReplaceThumbnail(std::vector<uint8_t> &block, const void *jpeg, size_t length)
{
    ExifBlock exif;
    if (!exif.open(block.data(), block.size()))
        return false;
    const TiffEntry *start = exif.find(ZOV_IFD_EXIF | ZOV_IFD_THUMBNAIL, TiffTag::JpegOffset);
    const TiffEntry *size = exif.find(ZOV_IFD_EXIF | ZOV_IFD_THUMBNAIL, TiffTag::JpegLength);
    if (!start || !size || start->size != 4 || size->size != 4)
        return false;

    // The old thumbnail is left out, so that a mark inside its range shows that something else
    // uses those bytes.
    const std::vector<uint8_t> used = exifBytesInUse(exif, false);
    uint32_t oldOffset = 0, oldLength = 0;
    const bool reusable = exif.findThumbnail(&oldOffset, &oldLength) && !memchr(&used[oldOffset], 1, oldLength);
    // Bytes behind the thumbnail may be a maker's preview, which no directory of ours names.
    const auto isPadding = [](uint8_t byte) { return byte == 0 || byte == 0xFF; };
    // With nothing but padding behind it, the last thumbnail may grow or shrink, and the block
    // ends with the new one.
    const bool isLast = reusable && oldOffset >= endOfUse(used)
        && std::all_of(exif.at(oldOffset + oldLength), exif.at(used.size()), isPadding);
    const bool inPlace = isLast || (reusable && length <= oldLength);
    // A new place is rounded up to an even offset: 1001 becomes 1002, and 1000 stays.
    const size_t offset = inPlace ? oldOffset : (used.size() + 1) & ~size_t(1);
    // A thumbnail replaced in the middle keeps the block's size, as the bytes behind it must not
    // move.
    const size_t newSize = exifSignatureSize + (inPlace && !isLast ? used.size() : offset + length);
    // A block that is already larger than a segment may be changed but not grow. This is the last
    // check, and no byte has been written before it.
    if (newSize > std::max(largestSegmentPayload, block.size()))
        return false;

    // Removes the rest of a longer old thumbnail. Bytes shared with other data are left alone.
    if (reusable)
        memset(exif.at(oldOffset), 0, oldLength);
    tiffStore(exif.at(start->offset), 4, exif.tiff.isBigEndian(), offset);
    tiffStore(exif.at(size->offset), 4, exif.tiff.isBigEndian(), length);
    // May move the bytes and leave exif pointing at freed memory, so the entries are written
    // before this and exif isn't used after it.
    block.resize(newSize);
    memcpy(&block[exifSignatureSize + offset], jpeg, length);
    return true;
}

// Builds a small block whose thumbnail entries are still 0; storeThumbnail gives them their
// values.
static ZOV_METADATA_BLOCK *buildBlockForThumbnail()
{
    const uint8_t one[] = { 1, 0 }, jpeg[] = { 6, 0 }, later[4] = {};
    ZOV_TAG_LIST tags = {};
    const bool ok = tagListAdd(&tags, ZOV_IFD_MAIN, TiffTag::Orientation, ZOV_TAG_SHORT, 1, one)
        && tagListAdd(&tags, ZOV_IFD_THUMBNAIL, TiffTag::Compression, ZOV_TAG_SHORT, 1, jpeg)
        && tagListAdd(&tags, ZOV_IFD_THUMBNAIL, TiffTag::JpegOffset, ZOV_TAG_LONG, 1, later)
        && tagListAdd(&tags, ZOV_IFD_THUMBNAIL, TiffTag::JpegLength, ZOV_TAG_LONG, 1, later);
    ZOV_METADATA_BLOCK *block = ok ? zovBuildExifBlock(&tags) : nullptr;
    // The list itself is on the stack, so just its items are freed.
    free(tags.items);
    return block;
}

// Works on a copy and swaps it in at the end, so a failure leaves the block as it was. The block's
// data must come from malloc, and pointers into it are invalid afterwards.
static bool storeThumbnail(ZOV_METADATA_BLOCK *block, const void *jpeg, int length)
{
    const uint8_t *old = static_cast<const uint8_t *>(block->data);
    std::vector<uint8_t> bytes(old, old + block->size);
    void *data = exifReplaceThumbnail(bytes, jpeg, length) ? malloc(bytes.size()) : nullptr;
    if (!data)
        return false;
    memcpy(data, bytes.data(), bytes.size());
    free(block->data);
    block->data = static_cast<uint8_t *>(data);
    block->size = int(bytes.size());
    return true;
}

int zovExifSetThumbnail(ZOV_METADATA_BLOCK **head, const void *jpeg, int length)
{
    if (!jpeg || length <= 0)
        return 0;
    // If there is EXIF data that can't be parsed, this fails and doesn't put a second block beside
    // it.
    if (zovExifHasBlock(*head)) {
        ExifBlock exif;
        return exif.open(*head) && storeThumbnail(const_cast<ZOV_METADATA_BLOCK *>(exif.block), jpeg, length);
    }
    ZOV_METADATA_BLOCK *block = buildBlockForThumbnail();
    if (!block || !storeThumbnail(block, jpeg, length)) {
        zovFreeMetadataBlocks(&block);
        return 0;
    }
    block->next = *head;
    *head = block;
    return 1;
}

static bool isStripped(int kind, int tag, int flags)
{
    // These directories number their tags on their own, so an equal number would mean something
    // else.
    if (kind == ZOV_IFD_GPS || kind == ZOV_IFD_INTEROP)
        return false;
    switch (tag) {
    case TiffTag::JpegOffset:
    case TiffTag::JpegLength:
        return flags & ZOV_STRIP_THUMBNAIL;
    case TiffTag::StripOffsets:
    case TiffTag::StripByteCounts:
        // In the main directory the strips are those of the picture itself.
        return kind == ZOV_IFD_THUMBNAIL && (flags & ZOV_STRIP_THUMBNAIL);
    case TiffTag::GpsPointer:
        return flags & ZOV_STRIP_GPS;
    case TiffTag::InteropPointer:
        return flags & ZOV_STRIP_INTEROP;
    case TiffTag::MakerNote:
        return flags & ZOV_STRIP_MAKER_NOTE;
    }
    return false;
}

// The entries behind a removed one and the link to the next directory move up.
static bool removeEntries(const ExifBlock &exif, const TiffDirectory &directory, int flags)
{
    // The entries of 12 bytes each begin behind the two-byte count.
    const uint64_t first = directory.offset + 2;
    // The link of a directory at the very end may be cut off.
    const uint64_t end = std::min(directory.nextPosition + 4, exif.tiff.size());
    uint64_t kept = first;
    // With entries at 10, 22 and 34 and the middle one removed, the third moves to 22 and kept
    // ends at 34, where the link then goes.
    for (uint64_t at = first; at < directory.nextPosition; at += 12) {
        if (!isStripped(directory.kind, int(exif.tiff.number(at, 2)), flags)) {
            memmove(exif.at(kept), exif.at(at), 12);
            kept += 12;
        }
    }
    if (kept == directory.nextPosition)
        return false;
    // Clears the freed entries and the old link before the new link is written into the same
    // range.
    memset(exif.at(kept), 0, end - kept);
    tiffStore(exif.at(kept), 4, exif.tiff.isBigEndian(), directory.next);
    tiffStore(exif.at(directory.offset), 2, exif.tiff.isBigEndian(), (kept - first) / 12);
    return true;
}

// Removes the entries, parses the block again and compares the bytes in use before and after. What
// only a removed entry led to is no longer in use, and is cleared.
static void stripBlock(ZOV_METADATA_BLOCK *block, int flags)
{
    const uint8_t *data = static_cast<const uint8_t *>(block->data);
    ExifBlock exif;
    if (!exif.open(data, block->size))
        return;
    const std::vector<uint8_t> before = exifBytesInUse(exif, true);
    bool changed = false;
    for (const TiffDirectory &directory : exif.directories)
        changed |= removeEntries(exif, directory, flags);
    // The parsed directories are out of date once entries have moved.
    if (!changed || !exif.open(data, block->size))
        return;

    // What was removed for privacy must not stay readable in the file.
    const std::vector<uint8_t> after = exifBytesInUse(exif, true);
    for (size_t i = 0; i < after.size(); i++) {
        if (before[i] && !after[i])
            *exif.at(i) = 0;
    }
    size_t end = endOfUse(after);
    // A maker note may keep values outside the length that it declares.
    if (exif.find(ZOV_IFD_EXIF, TiffTag::MakerNote)) {
        // Moves the end behind the last byte that isn't 0, so that such values are not cut off.
        for (size_t i = end; i < after.size(); i++)
            end = *exif.at(i) ? i + 1 : end;
    }
    // The memory stays as it is; only the size shrinks.
    block->size = int(exifSignatureSize + end);
}

// Goes through all EXIF blocks of the list, where the functions that set values change the first
// that parses.
void zovExifStrip(ZOV_METADATA_BLOCK *list, int flags)
{
    for (; list; list = list->next) {
        if (list->type == ZOV_BLOCK_EXIF && list->size > 0)
            stripBlock(list, flags);
    }
}

void zovExifRemoveThumbnail(ZOV_METADATA_BLOCK *list, int more)
{
    zovExifStrip(list, ZOV_STRIP_THUMBNAIL | (more ? ZOV_STRIP_INTEROP | ZOV_STRIP_MAKER_NOTE : 0));
}

static bool isOfPicture(const TiffEntry &entry)
{
    // The tags without a name are the place of the colour samples, versions, components, gamma and the interoperability
    // index.
    static const int tags[] = { TiffTag::Orientation, TiffTag::XResolution, TiffTag::YResolution,
        TiffTag::ResolutionUnit, TiffTag::ColorSpace, TiffTag::PixelXDimension, TiffTag::PixelYDimension,
        TiffTag::ExifPointer, TiffTag::InteropPointer, 531, 36864, 37121, 40960, 42240, 1, 2 };
    return std::find(std::begin(tags), std::end(tags), entry.tag) != std::end(tags);
}

// True if the EXIF data says more than what is needed to show the picture.
bool zovExifTells(const ZOV_METADATA_BLOCK *list)
{
    const auto tells = [](const TiffDirectory &directory) {
        // Entries that couldn't be read count as telling something, since no one can say what they
        // hold.
        return directory.isCutOff || !directory.lostTags.empty()
            || !std::all_of(directory.entries.begin(), directory.entries.end(), isOfPicture);
    };
    for (; list; list = list->next) {
        ExifBlock exif;
        // For the same reason, a block that doesn't parse gives true.
        if (list->type == ZOV_BLOCK_EXIF
            && (!exif.open(list->data, size_t(list->size))
                || std::any_of(exif.directories.begin(), exif.directories.end(), tells)))
            return true;
    }
    return false;
}

int zovRemoveMetadata(ZOV_METADATA_BLOCK **head, int flags)
{
    if (!head)
        return 1;
    if (flags & ZOV_CLEAN_EXIF) {
        // ImageMagick repeats the EXIF data of a photo in texts, and some cameras have more to say in a segment of
        // their own, as their serial number.
        for (const int type : { ZOV_BLOCK_EXIF, ZOV_BLOCK_TEXT_PAIRS, ZOV_BLOCK_APP6 })
            zovRemoveMetadataBlocks(head, type);
    }
    if (flags & ZOV_CLEAN_XMP) {
        zovRemoveMetadataBlocks(head, ZOV_BLOCK_XMP);
        zovRemoveMetadataBlocks(head, ZOV_BLOCK_EXTENDED_XMP);
    }
    // IPTC data is kept inside the Photoshop block, so the whole block goes.
    if (flags & ZOV_CLEAN_IPTC)
        zovRemoveMetadataBlocks(head, ZOV_BLOCK_PHOTOSHOP);
    if (flags & ZOV_CLEAN_ICC)
        zovRemoveMetadataBlocks(head, ZOV_BLOCK_ICC);
    // Changes the blocks that are left, and finds none if the EXIF data was removed above.
    if (flags & ZOV_CLEAN_THUMBNAIL)
        zovExifRemoveThumbnail(*head, 0);
    return 1;
}
