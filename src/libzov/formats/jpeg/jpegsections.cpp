/*
 * Splits a JPEG file into the segments before its first scan and an untouched rest, lets callers
 * edit the segments in memory, and writes the whole again. The rest only points into the original
 * bytes, so these must outlive the list. The multi-picture index is corrected in two stages:
 * zovJpegChangeFurtherPictures enters sizes and places as if nothing but the trailer had changed,
 * and zovJpegWriteSections then adds the growth of the first picture. So the write has to come
 * last, when all segments have their final size.
 */
#include "libzov/formats/jpeg/jpegsections.h"

#include "libzov/core/bytereader.h"
#include "libzov/core/filereplacement.h"
#include "libzov/formats/jpeg/pictureindex.h"
#include "libzov/metadata/exifblock.h"
#include "platform/trace.h"

#include <algorithm>
#include <cstring>

bool ZOV_JPEG_SECTION::is(int code, std::string_view signature) const
{
    return marker == code && ByteReader(payload.data(), payload.size()).match(signature);
}

ZOV_JPEG_SECTION *ZOV_JPEG_SECTIONS::findExif()
{
    const auto found = std::find_if(entries.begin(), entries.end(), [](auto &entry) { return entry.isExif(); });
    return found == entries.end() ? nullptr : &*found;
}

bool ZOV_JPEG_SECTIONS::addExif(int orientation, bool adobeRgb)
{
    constexpr uint16_t interopIndex = 1;
    constexpr uint32_t uncalibrated = 0xFFFF;
    uint32_t adobeRgbMark;
    // The three characters and their closing zero are the four bytes of the tag, which travel in
    // the value itself and need no pointer.
    memcpy(&adobeRgbMark, "R03", 4);
    ZOV_TAG items[] = {
        { TiffTag::Orientation, ZOV_TAG_SHORT, ZOV_IFD_MAIN, 1, uint32_t(orientation), 2, nullptr },
        { TiffTag::ColorSpace, ZOV_TAG_SHORT, ZOV_IFD_EXIF, 1, uncalibrated, 2, nullptr },
        { interopIndex, ZOV_TAG_ASCII, ZOV_IFD_INTEROP, 4, adobeRgbMark, 4, nullptr },
    };
    // Orientation stands first in the array, so that a count of 1 leaves out both colour tags.
    const ZOV_TAG_LIST tags = { items, adobeRgb ? 3 : 1, 0 };
    ZOV_METADATA_BLOCK *block = zovBuildExifBlock(&tags);
    if (!block)
        return false;
    // The payload is copied before the block is freed. Inserting moves the other entries, so
    // pointers from findExif or findPictureIndex are stale afterwards.
    entries.insert(entries.begin(), { JpegApp1, { block->data, block->data + block->size } });
    zovFreeMetadataBlocks(&block);
    return true;
}

ZOV_JPEG_SECTION *ZOV_JPEG_SECTIONS::findPictureIndex()
{
    const auto found = std::find_if(entries.begin(), entries.end(), [](auto &entry) { return entry.isPictureIndex(); });
    return found == entries.end() ? nullptr : &*found;
}

static int readError(const char *message)
{
    platform::trace("%s\n", message);
    return ZOV_READ_ERROR;
}

// Skips garbage and fill bytes. With 12 FF FF E1, the inner loop eats 12 and the first FF, the
// second FF is fill, and E1 is the answer. A zero behind FF is no marker, so the search goes on.
static int nextMarker(ByteReader &in)
{
    int marker = 0;
    while (in.ok() && marker == 0) {
        if (in.u8() != 0xFF) {
            platform::trace("Warning: garbage data found in JPEG file\n");
            while (in.ok() && in.u8() != 0xFF) {}
        }
        do
            marker = in.u8();
        while (marker == 0xFF);
    }
    return marker;
}

int zovJpegReadSections(JpegBytes bytes, ZOV_JPEG_SECTIONS *list)
{
    list->original = bytes;
    ByteReader in(bytes.data, bytes.size);
    if (in.be16() != (0xFF00 | JpegSoi))
        return readError("Not a JPEG file");
    for (;;) {
        const int marker = nextMarker(in);
        if (marker == JpegSos) {
            // Two bytes back, so that the rest begins with the scan marker itself.
            list->rest = { { in.current() - 2, in.left() + 2 } };
            return 0;
        }
        // The length counts its own two bytes. A smaller one would wrap around when 2 is
        // subtracted for the payload.
        const size_t position = in.offset() - 2, length = in.be16();
        if (in.ok() && marker != JpegEoi && length < 2)
            return readError("Erroneous JPEG marker length");
        const uint8_t *payload = in.take(length - 2);
        if (!in.ok() || marker == JpegEoi)
            return readError("Premature EOF in JPEG file");
        list->entries.push_back({ marker, { payload, payload + length - 2 } });
        if (list->entries.back().isPictureIndex())
            list->indexPosition = position;
    }
}

int zovJpegOpenSections(const char *path, ZOV_JPEG_SECTIONS *list)
{
    const ZovStreamPtr in = zovOpenFileForReading(path);
    if (!in)
        return ZOV_CANNOT_OPEN;
    list->path = path;
    // Taken while the file is open; zovJpegWriteSections uses it when the target is the path that
    // was read.
    list->inPlace = platform::WriteAs::thisFile(fileno(in->file));
    if (int status = zovReadRest(in.get(), &list->file))
        return status;
    return zovJpegReadSections({ list->file.data(), list->file.size() }, list);
}

// The index gives the size of the first picture, and the places of the others counted from itself.
static void correctPictureIndex(ZOV_JPEG_SECTION &index, int64_t growth, int64_t growthBehind)
{
    const int entriesTag = 0xB002;
    const size_t signatureSize = 4, entrySize = 16, sizeField = 4, offsetField = 8;
    uint8_t *header = index.payload.data() + signatureSize;
    TiffStructure tiff;
    TiffDirectory directory;
    if (!tiff.open(header, index.payload.size() - signatureSize) || !tiff.readDirectory(tiff.firstOffset(), &directory))
        return;
    const TiffEntry *table = directory.find(entriesTag);
    for (size_t at = 0; table && at + entrySize <= table->size; at += entrySize) {
        // Entry 0 is the first picture, of which only the size changes; of the others only the
        // place moves. With the table at 50, the second entry has its place at 50 + 16 + 8 = 74.
        const uint64_t field = table->offset + at + (at ? offsetField : sizeField);
        // A zero stays zero, as adding to it would make up a place that the index doesn't give.
        if (const uint64_t value = tiff.number(field, 4))
            tiffStore(header + field, 4, tiff.isBigEndian(), value + (at ? growthBehind : growth));
    }
}

static void correctPictureIndex(ZOV_JPEG_SECTIONS *list)
{
    ZOV_JPEG_SECTION *const index = list->findPictureIndex();
    // Counts as zovJpegJoinSections writes: two bytes for the start marker, then four for marker
    // and length of each entry besides its payload.
    int64_t size = 2, indexPosition = 0;
    for (ZOV_JPEG_SECTION &entry : list->entries) {
        if (&entry == index)
            indexPosition = size;
        size += 4 + entry.payload.size();
    }
    for (const JpegBytes &part : list->rest)
        size += part.size;
    // The trailer's own growth is taken out because the places already contain it. Places count
    // from the index, so its shift is subtracted: 100 bytes added ahead of the index move it and
    // the further pictures alike, and the places stay as they were.
    const int64_t growth = size - int64_t(list->original.size) - list->trailerGrowth;
    if (index)
        correctPictureIndex(*index, growth, growth - (indexPosition - int64_t(list->indexPosition)));
}

// Phones also give the sizes in XMP, and readers of gain maps go by these.
static void correctListedSize(ZOV_JPEG_SECTIONS *list, size_t before, size_t after)
{
    const std::string old = std::to_string(before), fresh = std::to_string(after);
    for (ZOV_JPEG_SECTION &entry : list->entries) {
        if (!entry.is(JpegApp1, "http://ns.adobe.com/xap/"))
            continue;
        std::string text(entry.payload.begin(), entry.payload.end());
        for (const std::string &written : { "Length=\"" + old + '"', "Length>" + old + '<' }) {
            // Steps to the digits and spares the closing character: in Length="500" they start at
            // 12 - 1 - 3 = 8. The first match of each spelling is replaced.
            if (const size_t found = text.find(written); found != text.npos)
                text.replace(found + written.size() - 1 - old.size(), old.size(), fresh);
        }
        entry.payload.assign(text.begin(), text.end());
    }
}

// Goes through the pictures in file order and copies what lies between them. It works on a copy of
// the index and touches list and result only when every change has succeeded, so a caller can
// still choose another way after false.
bool zovJpegChangeFurtherPictures(ZOV_JPEG_SECTIONS *list, JpegBytes trailer, bool keepRest,
    const std::function<std::vector<uint8_t>(JpegBytes)> &change, std::vector<uint8_t> *result)
{
    constexpr size_t signatureSize = 4, headerSize = 4 + signatureSize;
    ZOV_JPEG_SECTION *index = list->findPictureIndex();
    if (!index) {
        result->assign(trailer.data, trailer.data + (keepRest ? trailer.size : 0));
        return true;
    }
    std::vector<uint8_t> payload = index->payload, bytes;
    uint8_t *header = payload.data() + signatureSize;
    std::vector<JpegIndexedPicture> pictures = readJpegPictureIndex({ header, payload.size() - signatureSize });
    // The index may list them in another order, but `done` can only move forward.
    std::sort(pictures.begin(), pictures.end(), [](auto &a, auto &b) { return a.offset < b.offset; });

    const uint8_t *done = trailer.data, *end = trailer.data + trailer.size;
    std::vector<std::pair<size_t, size_t>> sizes;
    for (const JpegIndexedPicture &picture : pictures) {
        if (!picture.offset)
            continue;
        // Places count from the byte order mark, 8 bytes behind the segment's marker. An index at
        // 100 and a place of 5000 lead to byte 5108.
        const uint64_t start = list->indexPosition + headerSize + picture.offset;
        const uint8_t *source = list->original.data + std::min<uint64_t>(start, list->original.size);
        // Refuses a picture that starts inside the first one, overlaps its forerunner or runs past
        // the end.
        if (source < done || picture.size > uint64_t(end - source))
            return false;
        const std::vector<uint8_t> changed = change({ source, picture.size });
        if (changed.empty())
            return false;
        bytes.insert(bytes.end(), done, source);
        // How far this picture moves within the trailer. If a picture of 1000 bytes ahead of it
        // shrank to 900, the shift is -100.
        const int64_t shift = int64_t(bytes.size()) - (source - trailer.data);
        const bool bigEndian = *header == 'M';
        tiffStore(header + picture.position + 4, 4, bigEndian, changed.size());
        tiffStore(header + picture.position + 8, 4, bigEndian, picture.offset + shift);
        bytes.insert(bytes.end(), changed.begin(), changed.end());
        sizes.push_back({ picture.size, changed.size() });
        done = source + picture.size;
    }
    if (keepRest)
        bytes.insert(bytes.end(), done, end);
    index->payload = std::move(payload);
    list->trailerGrowth = int64_t(bytes.size()) - int64_t(trailer.size);
    for (const auto &[before, after] : sizes)
        correctListedSize(list, before, after);
    *result = std::move(bytes);
    return true;
}

std::vector<uint8_t> zovJpegJoinSections(const ZOV_JPEG_SECTIONS &list)
{
    std::vector<uint8_t> bytes = { 0xFF, JpegSoi };
    for (const ZOV_JPEG_SECTION &entry : list.entries) {
        tiffAppend(bytes, 2, true, 0xFF00 | entry.marker);
        tiffAppend(bytes, 2, true, entry.payload.size() + 2);
        bytes.insert(bytes.end(), entry.payload.begin(), entry.payload.end());
    }
    return bytes;
}

int zovJpegWriteSections(ZOV_JPEG_SECTIONS *list, const char *path, bool samePicture)
{
    // Checked before the target is opened, so a segment too long for its two-byte length field
    // leaves the target untouched.
    for (const ZOV_JPEG_SECTION &entry : list->entries) {
        if (entry.payload.size() > largestSegmentPayload)
            return ZOV_BAD_ARGUMENT;
    }
    // Adds to the values that are stored, so a second write of the same list would shift them
    // twice.
    correctPictureIndex(list);
    const std::vector<uint8_t> head = zovJpegJoinSections(*list);
    ZovFileReplacement out(path, list->path == path ? list->inPlace : platform::WriteAs::newFile());
    if (int status = out.open())
        return status;
    fwrite(head.data(), 1, head.size(), out.file());
    for (const JpegBytes &part : list->rest) {
        if (part.size)
            fwrite(part.data, 1, part.size, out.file());
    }
    return samePicture ? out.commitSamePicture() : out.commit();
}
