/*
 * Finds out what a TIFF structure holds beyond its plain picture: camera raw data, layers, further
 * pictures, previews and metadata. The answers come from the tags of the first directory, of the
 * chain of pages and of the directories inside them, in places checked against the bytes that the
 * tags point to. Sensor data is recognized by the photometric tag, and a photo is looked for in
 * the first directory before those within it. The functions keep nothing between calls and need no
 * order; metadata goes straight to the load context.
 */
#include "libzov/formats/tiff/tiffcontents.h"

#include "libzov/metadata/photoshopresources.h"

#include <algorithm>
#include <numeric>
#include <set>
#include <string_view>

enum Tag {
    SubfileType = 254,
    SubDirectories = 330,
    PhotoshopLayers = 37724,
    DngVersion = 50706,
    DefaultCropSize = 50720
};
enum Compression { JpegCompression = 7, JpegXlCompression = 52546 };
enum Photometric { ColorFilterArray = 32803, LinearRaw = 34892 };

static const int reducedPicture = 1; // a bit of the subfile type

static std::vector<uint64_t> subDirectoriesOf(const TiffStructure &tiff, const TiffDirectory &directory)
{
    // Bounds the work for files that list a great many directories. Without the tag the list is
    // empty.
    const size_t mostPictures = 32;
    const TiffEntry *entry = directory.find(SubDirectories);
    std::vector<uint64_t> offsets = entry ? tiff.integers(*entry) : std::vector<uint64_t>();
    offsets.resize(std::min(offsets.size(), mostPictures));
    return offsets;
}

static bool hasSensorData(const TiffStructure &tiff, const TiffDirectory &directory)
{
    // A missing tag reads as 0, which is neither of the two.
    const int64_t photometric = tiff.integer(directory, TiffTag::Photometric, 0);
    return photometric == ColorFilterArray || photometric == LinearRaw;
}

static bool hasMakersMark(const TiffStructure &tiff)
{
    // Right behind the header of 8 bytes, where some makers put a mark of their own.
    constexpr size_t position = 8;
    char bytes[4] = {};
    if (!tiff.contains(position, sizeof bytes) || !tiff.read(position, bytes, sizeof bytes))
        return false;
    const std::string_view mark(bytes, sizeof bytes);
    return mark.substr(0, 3) == "CR\x02" || mark == "IIII" || mark == "MMMM";
}

// Goes from the cheap signs to the costly ones: first the tags and mark at the beginning, then the
// directories inside, which have to be read one by one.
bool tiffIsCameraRaw(const TiffStructure &tiff)
{
    TiffDirectory first;
    if (!tiff.readDirectory(tiff.firstOffset(), &first))
        return false;
    if (first.find(DngVersion) || hasSensorData(tiff, first) || hasMakersMark(tiff))
        return true;
    const std::vector<uint64_t> inner = subDirectoriesOf(tiff, first);
    // A first directory that calls itself a reduced picture and has others inside is taken for the
    // preview of a raw file.
    if (!inner.empty() && (tiff.integer(first, SubfileType, 0) & reducedPicture))
        return true;
    return std::any_of(inner.begin(), inner.end(), [&](uint64_t offset) {
        TiffDirectory directory;
        return tiff.readDirectory(offset, &directory) && hasSensorData(tiff, directory);
    });
}

// The tag also comes with flat pictures, and then holds patterns and other settings only.
static bool hasPhotoshopLayers(const TiffStructure &tiff, const TiffDirectory &page)
{
    // The text has 35 letters; the length of 36 takes in the zero that ends it, so the blocks
    // start right behind.
    constexpr std::string_view title("Adobe Photoshop Document Data Block", 36);
    const TiffEntry *entry = page.find(PhotoshopLayers);
    if (!entry)
        return false;
    // Each block has a head of 12 bytes: signature, key and length, 4 bytes each.
    for (uint64_t at = title.size(); at + 12 <= entry->size;) {
        char head[8];
        if (!tiff.read(entry->offset + at, head, sizeof head))
            break;
        std::string key(head + 4, 4);
        // In the other byte order signature and key are both stored backwards, so the key is
        // turned round before it is compared.
        if (std::string_view(head, 4) == "MIB8")
            std::reverse(key.begin(), key.end());
        else if (std::string_view(head, 4) != "8BIM")
            return true; // in no order that we know
        const uint64_t size = tiff.number(entry->offset + at + 8, 4);
        // A layer block of length 0 holds no layers, and the search goes on.
        if (size && (key == "Layr" || key == "Lr16" || key == "Lr32"))
            return true;
        // Contents are padded to a multiple of 4: a length of 13 takes 16 bytes, and the next head
        // is 28 bytes on.
        at += 12 + (size + 3) / 4 * 4;
    }
    return false;
}

// Combines independent flags, so a file can hold several of these at once. A directory inside the
// page counts as a picture unless it is marked as a reduced one or cannot be read.
uint32_t tiffContentsOf(const TiffStructure &tiff, const TiffDirectory &page)
{
    const auto isPicture = [&](uint64_t offset) {
        TiffDirectory directory;
        return tiff.readDirectory(offset, &directory) && !(tiff.integer(directory, SubfileType, 0) & reducedPicture);
    };
    const std::vector<uint64_t> inner = subDirectoriesOf(tiff, page);
    return (tiffIsCameraRaw(tiff) ? ZOV_HOLDS_RAW : 0) | (hasPhotoshopLayers(tiff, page) ? ZOV_HOLDS_LAYERS : 0)
        | (std::any_of(inner.begin(), inner.end(), isPicture) ? ZOV_HOLDS_PICTURES : 0);
}

// Structures with a number of their own (Olympus, Panasonic) need no mark.
static bool beginsWithPhoto(const TiffStructure &tiff, const TiffDirectory &first)
{
    return !tiff.isStandard() || hasSensorData(tiff, first);
}

// Some cameras store smaller sizes without the sensor's pattern.
static bool isPhoto(const TiffStructure &tiff, const TiffDirectory &directory)
{
    return hasSensorData(tiff, directory) || directory.find(TiffTag::TileOffsets);
}

// Among a camera raw file's first directory and those in it; the others are previews.
static bool findPhoto(const TiffStructure &tiff, TiffDirectory *photo)
{
    if (!tiff.readDirectory(tiff.firstOffset(), photo))
        return false;
    const std::vector<uint64_t> inner = subDirectoriesOf(tiff, *photo);
    // The search writes each directory into `photo` and stops at the first match, so `photo` holds
    // the right one on success. On failure it holds whatever was read last and must not be used.
    return beginsWithPhoto(tiff, *photo) || std::any_of(inner.begin(), inner.end(), [&](uint64_t offset) {
        return tiff.readDirectory(offset, photo) && !tiff.integer(*photo, SubfileType, 0) && isPhoto(tiff, *photo);
    });
}

TiffPhotoSize tiffPhotoSize(const TiffStructure &tiff)
{
    TiffDirectory photo;
    if (!findPhoto(tiff, &photo))
        return {};
    // The crop holds width and height, in this order, and is preferred to the stored size, which
    // may include margins of the sensor.
    const TiffEntry *crop = photo.find(DefaultCropSize);
    const int64_t width = crop ? tiff.integer(*crop, 0) : tiff.integer(photo, TiffTag::ImageWidth, 0),
                  height = crop ? tiff.integer(*crop, 1) : tiff.integer(photo, TiffTag::ImageLength, 0);
    // A missing tag gives 0 and so an empty size, as does a side above the limit. The check also
    // lets the values fit an int.
    const bool isSane = std::min(width, height) > 0 && std::max(width, height) <= ZOV_MAX_SIDE;
    return isSane ? TiffPhotoSize{ int(width), int(height) } : TiffPhotoSize();
}

// True for a photo in more than one JPEG tile, outside of DNG. The DNG tag is looked for in the
// first directory, the tiles in that of the photo.
bool tiffHasTilesUnknownToLibRaw(const TiffStructure &tiff)
{
    TiffDirectory first, photo;
    if (!tiff.readDirectory(tiff.firstOffset(), &first) || first.find(DngVersion) || !findPhoto(tiff, &photo))
        return false;
    const TiffEntry *tiles = photo.find(TiffTag::TileOffsets);
    return tiles && tiles->count > 1 && tiff.integer(photo, TiffTag::Compression, 0) == JpegCompression;
}

// Walks a maker's own structure, which has its own byte order mark and counts positions from that
// mark, to see whether a directory claims more than 65535 entries. Reading stays bounded here,
// whatever count the file gives.
bool tiffIsEndlessForLibRaw(const TiffStructure &tiff)
{
    constexpr uint32_t signature = 0x526177, serialNumber = 0x0102, secondDirectory = 0x0110, mostEntries = 65535;
    constexpr uint64_t entrySize = 16;
    char head[32];
    if (!tiff.read(0, head, sizeof head))
        return false;
    const std::string_view start(head, sizeof head);
    // A mark that is not found gives npos, the largest value, so the minimum is the first mark
    // present.
    const size_t base = std::min(start.find("IIII"), start.find("MMMM"));
    // Takes the byte order from the mark, so it may only be called once `base` is known to be
    // valid. A failed read gives the largest number, which then counts as too many entries.
    const auto number = [&](uint64_t at) {
        uint8_t bytes[4];
        return tiff.read(at, bytes, 4) ? uint32_t(tiffLoad(bytes, 4, head[base] == 'M')) : UINT32_MAX;
    };
    // The lowest byte is left out of the comparison.
    if (base == start.npos || number(base + 4) >> 8 != signature)
        return false;
    const uint64_t first = base + number(base + 8), count = number(first);
    uint64_t second = 0;
    bool namesCamera = false;
    // Entries start 8 bytes into the directory and take 16 bytes each, with the tag at 0 and the
    // value or its place at 12.
    for (uint64_t entry = first + 8; entry < first + 8 + std::min<uint64_t>(count, mostEntries) * entrySize;
         entry += entrySize) {
        const uint32_t tag = number(entry);
        const uint64_t place = base + number(entry + 12);
        uint8_t letter = 0;
        // The serial number has to begin with a letter other than zero; an empty text names no
        // camera.
        namesCamera |= tag == serialNumber && tiff.read(place, &letter, 1) && letter;
        second = tag == secondDirectory ? place : second;
    }
    // The second directory matters only when the first names no camera. Its position is found as
    // for the first: a number 8 bytes in, counted from its own beginning.
    return count > mostEntries || (!namesCamera && number(second + number(second + 8)) > mostEntries);
}

// Checks that each strip or tile lies within the file and, for JPEG, begins like one. The pixels
// themselves are not decoded.
static SensorData sensorDataOf(const TiffStructure &tiff, const TiffDirectory &directory)
{
    enum { RawDataOffset = 280 };
    constexpr uint64_t elsewhere = 0xFFFFFFFF, slack = 64 << 10; // some cameras round the length up
    const bool isTiled = directory.find(TiffTag::TileOffsets);
    const TiffEntry *places = directory.find(isTiled ? TiffTag::TileOffsets : TiffTag::StripOffsets),
                    *sizes = directory.find(isTiled ? TiffTag::TileByteCounts : TiffTag::StripByteCounts);
    if (!places || !sizes)
        return SensorData::Unknown;
    std::vector<uint64_t> offsets = tiff.integers(*places);
    const std::vector<uint64_t> lengths = tiff.integers(*sizes);
    const TiffEntry *panasonic = directory.find(RawDataOffset);
    // A single offset of all ones says that the real one stands in the other tag.
    if (panasonic && offsets == std::vector<uint64_t>{ elsewhere })
        offsets = tiff.integers(*panasonic);
    const bool isJpeg = tiff.integer(directory, TiffTag::Compression, 0) == JpegCompression;
    for (size_t i = 0; i < std::min(offsets.size(), lengths.size()); ++i) {
        uint8_t mark[2] = {};
        // The first test keeps the subtraction from wrapping round. In a file of 1,000,000 bytes,
        // a part at 900,000 may claim up to 165,536 bytes: the 100,000 left and the slack of
        // 65,536.
        if (offsets[i] >= tiff.size() || lengths[i] > tiff.size() - offsets[i] + slack)
            return SensorData::EndsEarly;
        if (isJpeg && (!tiff.read(offsets[i], mark, sizeof mark) || mark[0] != 0xFF || mark[1] != 0xD8))
            return SensorData::Missing;
    }
    return SensorData::Whole;
}

// Combines the answers for the first directory and for those inside it that hold sensor data. A
// fault found in the first one counts even if that is only a preview.
SensorData tiffSensorData(const TiffStructure &tiff)
{
    TiffDirectory first;
    if (!tiff.readDirectory(tiff.firstOffset(), &first))
        return SensorData::Unknown;
    SensorData worst = sensorDataOf(tiff, first);
    // That was mostly a preview.
    if (worst == SensorData::Whole && !beginsWithPhoto(tiff, first))
        worst = SensorData::Unknown;
    for (const uint64_t offset : subDirectoriesOf(tiff, first)) {
        TiffDirectory directory;
        // The maximum goes by the order of the enum's values, so changing that order changes the
        // answer.
        if (tiff.readDirectory(offset, &directory) && hasSensorData(tiff, directory))
            worst = std::max(worst, sensorDataOf(tiff, directory));
    }
    return worst;
}

void tiffAddMetadata(const TiffStructure &tiff, const TiffDirectory &directory, ZOV_LOAD_CONTEXT *ctx)
{
    // Tags that are there but empty add no block.
    const auto add = [ctx](int type, const std::vector<uint8_t> &bytes) {
        if (!bytes.empty())
            zovAddMetadataBlock(ctx, type, bytes.data(), bytes.size());
    };
    // Each block is built only if the caller wants it, which spares reading large tags.
    if (zovLoadWantsBlock(ctx, ZOV_BLOCK_EXIF))
        add(ZOV_BLOCK_EXIF, exifBlockFromTiff(tiff, directory.offset));
    const TiffEntry *profile = directory.find(TiffTag::IccProfile);
    if (profile && zovLoadWantsBlock(ctx, ZOV_BLOCK_ICC))
        add(ZOV_BLOCK_ICC, tiff.bytes(*profile));
    tiffAddTexts(tiff, directory, ctx);

    const TiffEntry *description = directory.find(TiffTag::ImageDescription);
    const std::string comment = description && (ctx->params.flags & ZOV_LOAD_COMMENT) ? tiff.text(*description) : "";
    if (!comment.empty())
        zovAddComment(ctx, comment.c_str());
}

void tiffAccountForTags(const TiffStructure &tiff, const TiffDirectory &directory, ZOV_LOAD_CONTEXT *ctx)
{
    if (!ctx->account.isWanted())
        return;
    int64_t leftOut;
    // The block itself is thrown away; the call is made for the number that it reports in
    // `leftOut`.
    exifBlockFromTiff(tiff, directory.offset, &leftOut);
    ctx->account.addUnknown(leftOut);
}

// Some writers leave the lengths of the pixels out, or get them wrong.
static bool tellsLengths(const TiffStructure &tiff, const TiffDirectory &directory,
    const std::vector<uint64_t> &offsets, const std::vector<uint64_t> &lengths)
{
    const auto valueOf = [&](int tag, int fallback) { return uint64_t(tiff.integer(directory, tag, fallback)); };
    // Only uncompressed pixels have a size that can be worked out beforehand. Without the tag they
    // count as uncompressed.
    const bool isPlain = valueOf(TiffTag::Compression, 1) == 1;
    // 100 by 50 pixels with 3 samples of 8 bits need 15,000 bytes; lengths that add up to less are
    // not believed.
    const uint64_t bits = valueOf(TiffTag::BitsPerSample, 1) * valueOf(TiffTag::SamplesPerPixel, 1),
                   needed = valueOf(TiffTag::ImageWidth, 0) * valueOf(TiffTag::ImageLength, 0) * bits / 8;
    return lengths.size() >= offsets.size() && !std::count(lengths.begin(), lengths.end(), 0)
        && (!isPlain || std::accumulate(lengths.begin(), lengths.end(), uint64_t(0)) >= needed);
}

// Finds the end of the last byte that a directory, a tag's value or a strip, tile or JPEG takes
// up. Wherever the lengths cannot be relied on, the answer is the whole size of the file.
uint64_t tiffEndOfParts(const TiffStructure &tiff)
{
    constexpr struct {
        int offsets, lengths;
    } places[] = { { TiffTag::StripOffsets, TiffTag::StripByteCounts },
        { TiffTag::TileOffsets, TiffTag::TileByteCounts }, { TiffTag::JpegOffset, TiffTag::JpegLength } };
    uint64_t end = 0, bytesRead = 0;
    std::vector<uint64_t> directories = tiff.chain();
    // Remembers each offset put on the list, so that directories which point to each other are not
    // queued twice.
    std::set<uint64_t> known(directories.begin(), directories.end());
    // The list grows while it is walked, which is why this goes by index: an iterator would become
    // invalid.
    for (size_t i = 0; i < directories.size(); ++i) {
        for (const TiffDirectory &directory : tiff.readFamily(directories[i])) {
            const auto valuesOf = [&](int tag) {
                const TiffEntry *entry = directory.find(tag);
                bytesRead += entry ? entry->size : 0;
                return entry ? tiff.integers(*entry) : std::vector<uint64_t>();
            };
            // A small file can hold a hundred thousand directories that overlap, and would keep us for hours.
            bytesRead += directory.nextPosition - directory.offset;
            // Gives up after reading more than about twice the size of the file, which only
            // overlapping parts can bring about.
            if (bytesRead / 2 > tiff.size())
                return tiff.size();
            // The directory ends with the offset of the next one, whose own bytes count as well.
            end = std::max(end, directory.nextPosition + tiff.offsetSize());
            for (const TiffEntry &entry : directory.entries)
                end = std::max(end, entry.offset + entry.size);
            for (const auto &place : places) {
                const std::vector<uint64_t> offsets = valuesOf(place.offsets), lengths = valuesOf(place.lengths);
                if (!offsets.empty() && !tellsLengths(tiff, directory, offsets, lengths))
                    return tiff.size();
                // tellsLengths has made sure that there is a length for each offset.
                for (size_t part = 0; part < offsets.size(); ++part)
                    end = std::max(end, offsets[part] + lengths[part]);
            }
            std::vector<uint64_t> further = valuesOf(SubDirectories);
            further.push_back(directory.next);
            for (const uint64_t offset : further) {
                if (offset && known.insert(offset).second)
                    directories.push_back(offset);
            }
        }
    }
    // Tags may point past the end of the file.
    return std::min(end, tiff.size());
}

// Tries the tags made for a JPEG and then the strips, and keeps the larger find that lies within
// the file and begins with the right mark. An empty result means that there was none.
TiffPreview tiffJpegOf(const TiffStructure &tiff, const TiffDirectory &directory)
{
    const bool isJpegXl = tiff.integer(directory, TiffTag::Compression, 0) == JpegXlCompression;
    const std::string_view mark(isJpegXl ? "\xFF\x0A" : "\xFF\xD8\xFF");
    const struct {
        int offset, size;
    } places[] = { { TiffTag::JpegOffset, TiffTag::JpegLength }, { TiffTag::StripOffsets, TiffTag::StripByteCounts } };
    TiffPreview largest;
    for (const auto &place : places) {
        const TiffEntry *offset = directory.find(place.offset), *size = directory.find(place.size);
        // A picture cut into several strips is not one JPEG that could be handed out as it is.
        if (!offset || offset->count != 1)
            continue;
        // The minimum makes the rest 0 for a start beyond the end, where the subtraction would
        // otherwise wrap round.
        const uint64_t start = uint64_t(tiff.integer(*offset)), rest = tiff.size() - std::min(start, tiff.size());
        // Some writers leave the length out.
        const uint64_t length = size ? uint64_t(tiff.integer(*size)) : rest;
        // A length of 0 is treated like a missing one, and the preview then reaches to the end of
        // the file.
        const TiffPreview found = { start, length ? length : rest };
        char head[3] = {};
        if (found.size > largest.size && tiff.contains(found.offset, found.size)
            && tiff.read(found.offset, head, mark.size()) && std::string_view(head, mark.size()) == mark)
            largest = found;
    }
    return largest;
}

TiffPreview tiffLargestPreview(const TiffStructure &tiff)
{
    std::vector<uint64_t> directories = tiff.chain();
    // Directories from here on are those found inside the pages.
    const size_t pages = directories.size();
    TiffPreview largest;
    for (size_t i = 0; i < directories.size(); ++i) {
        TiffDirectory directory;
        if (!tiff.readDirectory(directories[i], &directory))
            continue;
        // The sensor's own data may be JPEG too, of a kind that shows nothing.
        const TiffPreview found = isPhoto(tiff, directory) ? TiffPreview() : tiffJpegOf(tiff, directory);
        if (found.size > largest.size)
            largest = found;
        // Only pages add their inner directories, so the search goes one level deep and ends even
        // if directories refer to each other.
        if (i < pages) {
            const std::vector<uint64_t> inner = subDirectoriesOf(tiff, directory);
            directories.insert(directories.end(), inner.begin(), inner.end());
        }
    }
    return largest;
}

void tiffAddTexts(const TiffStructure &tiff, const TiffDirectory &directory, ZOV_LOAD_CONTEXT *ctx)
{
    // A block that is not wanted looks like a missing tag, so the steps below need no case of
    // their own.
    const auto valueOf = [&](int tag, int type) {
        const TiffEntry *entry = zovLoadWantsBlock(ctx, type) ? directory.find(tag) : nullptr;
        return entry ? tiff.bytes(*entry) : std::vector<uint8_t>();
    };
    const std::vector<uint8_t> xmp = valueOf(TiffTag::Xmp, ZOV_BLOCK_XMP);
    zovAddMetadataBlock(ctx, ZOV_BLOCK_XMP, xmp.data(), xmp.size());

    const std::vector<uint8_t> resources = valueOf(TiffTag::Photoshop, ZOV_BLOCK_PHOTOSHOP);
    const std::vector<uint8_t> iptc = valueOf(TiffTag::Iptc, ZOV_BLOCK_PHOTOSHOP);
    size_t size = iptc.size();
    // Records in a tag of their own take precedence; only without them are those within the
    // Photoshop resources looked up.
    const uint8_t *records = size ? iptc.data() : zovFindIptcRecords(resources.data(), resources.size(), &size);
    if (!size && resources.empty())
        return;
    // Puts the chosen records and the other resources into one block, so that the tag's own
    // records replace those in the resources.
    const std::vector<uint8_t> block = zovReplaceIptcRecords(resources.data(), resources.size(), records, size);
    zovAddMetadataBlock(ctx, ZOV_BLOCK_PHOTOSHOP, block.data(), block.size());
}
