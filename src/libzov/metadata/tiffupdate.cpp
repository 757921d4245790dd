// New XMP and IPTC data for a TIFF file. A copy of the first directory and the new values are
// appended, so that nothing moves that any offset, known or not, may point to.
#include "libzov/core/filereplacement.h"
#include "libzov/core/zov.h"
#include "libzov/metadata/filewriters.h"
#include "libzov/metadata/photoshopresources.h"
#include "libzov/metadata/tiffstructure.h"

#include <algorithm>

namespace {

// A tag that the new directory gets afresh. With empty bytes the tag is only taken out:
// buildAppendix drops the old entry and writes no other.
struct NewValue {
    int tag;
    int type;
    std::vector<uint8_t> bytes;
};

} // namespace

// Names just the tags that change. Where the update has no XMP or no resources, the tags concerned
// don't appear in the result, so buildAppendix copies their old entries as they are.
static std::vector<NewValue> valuesFor(
    const MetadataUpdate &update, const TiffStructure &tiff, const TiffDirectory &directory)
{
    std::vector<NewValue> values;
    if (!update.xmp.empty())
        values.push_back({ TiffTag::Xmp, ZOV_TAG_BYTE, { update.xmp.begin(), update.xmp.end() } });
    if (update.resources.empty())
        return values;
    size_t size, oldSize;
    const uint8_t *records = zovFindIptcRecords(update.resources.data(), update.resources.size(), &size);
    values.push_back({ TiffTag::Iptc, ZOV_TAG_UNDEFINED, { records, records + size } });

    // Photoshop keeps a second copy among its resources, which must not fall behind.
    const TiffEntry *entry = directory.find(TiffTag::Photoshop);
    const std::vector<uint8_t> old = entry ? tiff.bytes(*entry) : std::vector<uint8_t>();
    if (zovFindIptcRecords(old.data(), old.size(), &oldSize)) {
        const std::vector<uint8_t> block = zovReplaceIptcRecords(old.data(), old.size(), records, size);
        // The rebuilt block starts with a signature that the value of this tag does not carry, so
        // that many bytes are left off.
        values.push_back({ TiffTag::Photoshop, ZOV_TAG_BYTE, { block.begin() + photoshopSignatureSize, block.end() } });
    }
    return values;
}

// The values, then the directory, as they are to stand from the even offset `start` on.
static std::vector<uint8_t> buildAppendix(const TiffStructure &tiff, const TiffDirectory &directory,
    const std::vector<NewValue> &values, uint64_t start, uint64_t *directoryOffset)
{
    const bool big = tiff.isBigEndian();
    const size_t wide = tiff.offsetSize();
    std::vector<std::vector<uint8_t>> entries;
    // Walks the raw entries rather than directory.entries, which lacks those of unknown type or
    // with values outside the data; this way they survive. In a classic file a directory at 8 with
    // 3 entries has them at 10, 22 and 34, and nextPosition is 46.
    for (uint64_t at = directory.offset + tiff.countSize(); at < directory.nextPosition; at += tiff.entrySize()) {
        const int tag = int(tiff.number(at, 2));
        if (std::any_of(values.begin(), values.end(), [tag](const NewValue &value) { return value.tag == tag; }))
            continue;
        // Copied byte for byte. Offsets in the entry stay right because the old data keep their
        // place in the new file.
        entries.emplace_back(tiff.entrySize());
        if (!tiff.read(at, entries.back().data(), tiff.entrySize()))
            return {};
    }
    std::vector<uint8_t> out;
    for (const NewValue &value : values) {
        if (value.bytes.empty())
            continue;
        std::vector<uint8_t> &entry = entries.emplace_back();
        tiffAppend(entry, 2, big, value.tag);
        tiffAppend(entry, 2, big, value.type);
        // The count equals the number of bytes because both types used here, BYTE and UNDEFINED,
        // have one-byte values.
        tiffAppend(entry, int(wide), big, value.bytes.size());
        // A value that fits into the offset field stands there itself. In a classic file 3 bytes
        // go into the entry and 5 go to `out`. The offset must be taken before the value is
        // inserted, while out.size() is still where it will begin.
        if (value.bytes.size() > wide)
            tiffAppend(entry, int(wide), big, start + out.size());
        std::vector<uint8_t> &place = value.bytes.size() > wide ? out : entry;
        place.insert(place.end(), value.bytes.begin(), value.bytes.end());
        // Fills a short value up with zeros to the full 12 or 20 bytes.
        entry.resize(tiff.entrySize());
        // Since `start` is even, an even length here keeps the next value and the directory on
        // even offsets, as TIFF asks: 101 bytes become 102.
        out.resize(out.size() + out.size() % 2);
    }
    // TIFF wants entries in ascending order of tags, and the new ones were added at the end.
    std::stable_sort(entries.begin(), entries.end(),
        [big](const auto &a, const auto &b) { return tiffLoad(a.data(), 2, big) < tiffLoad(b.data(), 2, big); });
    *directoryOffset = start + out.size();
    tiffAppend(out, tiff.countSize(), big, entries.size());
    for (const std::vector<uint8_t> &entry : entries)
        out.insert(out.end(), entry.begin(), entry.end());
    // Keeps the link to the second directory, so later pages remain reachable from the copy.
    tiffAppend(out, int(wide), big, directory.next);
    return out;
}

static bool copyBytes(const TiffStructure &tiff, uint64_t size, FILE *out)
{
    std::vector<uint8_t> buffer(1 << 20);
    for (uint64_t at = 0; at < size; at += buffer.size()) {
        // The last piece is usually shorter: 2.5 MiB go out as 1, 1 and 0.5 MiB.
        const size_t count = std::min<uint64_t>(buffer.size(), size - at);
        if (!tiff.read(at, buffer.data(), count))
            return false;
        fwrite(buffer.data(), 1, count, out);
    }
    return true;
}

int zovTiffWriteMetadata(const char *path, ZOV_STREAM *in, const MetadataUpdate &update)
{
    const auto as = platform::WriteAs::thisFile(fileno(in->file));
    TiffStructure tiff;
    if (!tiff.open(in->file, in->size) || !tiff.isStandard())
        return ZOV_NOT_THIS_FORMAT;
    TiffDirectory directory;
    if (!tiff.readDirectory(tiff.firstOffset(), &directory))
        return ZOV_CORRUPT;
    // A file of 1001 bytes gets its appendix at 1002.
    const uint64_t start = tiff.size() + tiff.size() % 2;
    uint64_t directoryOffset = 0;
    const std::vector<uint8_t> appendix
        = buildAppendix(tiff, directory, valuesFor(update, tiff, directory), start, &directoryOffset);
    // A finished appendix holds at least the entry count and the next link, so an empty one can
    // only mean that an entry could not be read.
    if (appendix.empty())
        return ZOV_READ_ERROR;
    // Classic offsets have 32 bits. Each new offset lies below this end, so one test covers them
    // all.
    if (!tiff.isBigTiff() && start + appendix.size() > UINT32_MAX)
        return ZOV_WRITE_ERROR;

    ZovFileReplacement out(path, as);
    if (int status = out.open())
        return status;
    if (!copyBytes(tiff, tiff.size(), out.file()))
        return ZOV_READ_ERROR;
    // Writes the terminating zero of the empty string as padding, or nothing when the size was
    // even.
    fwrite("", 1, start - tiff.size(), out.file());
    fwrite(appendix.data(), 1, appendix.size(), out.file());
    // In both forms the header's link is as wide as it is far from the start.
    uint8_t link[8];
    // Up to here the copied header still leads to the old directory. Changing this link puts the
    // new one in its place; the old one stays in the file as unused bytes.
    tiffStore(link, tiff.offsetSize(), tiff.isBigEndian(), directoryOffset);
    if (fseeko(out.file(), tiff.offsetSize(), SEEK_SET) != 0)
        return ZOV_WRITE_ERROR;
    fwrite(link, 1, tiff.offsetSize(), out.file());
    return out.commitSamePicture();
}
