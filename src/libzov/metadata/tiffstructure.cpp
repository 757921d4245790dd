/*
 * Reads the directories of a TIFF structure, classic or BigTIFF, from memory or from a file. After
 * open has set the source, byte order and first offset, every access goes through read, which
 * checks it against the length. readDirectory turns a table into entries whose offset and size
 * have been checked, chain follows the links between pages, and readFamily collects a directory
 * with its EXIF, GPS and interoperability children. The value functions then decode single
 * entries, with 0, NAN or an empty result where nothing can be read.
 */
#include "libzov/metadata/tiffstructure.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <unistd.h>
#include <unordered_set>

// Answers 0 for types it does not know, by which readDirectory sorts out entries whose size cannot
// be told.
int tiffTypeSize(int type)
{
    static const uint8_t sizes[] = { 0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4, 0, 0, 8, 8, 8 };
    return type > 0 && type < int(sizeof sizes) ? sizes[type] : 0;
}

static bool isFraction(int type)
{
    return type == ZOV_TAG_RATIONAL || type == ZOV_TAG_SRATIONAL;
}

void tiffSwapValues(uint8_t *data, size_t size, int type)
{
    // A fraction is two numbers of four bytes. Reversing all eight at once would also exchange
    // numerator and denominator.
    const size_t unit = isFraction(type) ? 4 : tiffTypeSize(type);
    for (size_t i = 0; unit > 1 && i + unit <= size; i += unit)
        std::reverse(data + i, data + i + unit);
}

// Both ends of a range belong to it. exifBlockFromTiff asks this for the main directory only, so
// the same numbers in other directories are kept.
bool tiffIsStorageTag(int tag)
{
    static const struct {
        int first, last;
    } ranges[] = { { 254, 266 }, { 273, 273 }, { 277, 281 }, { 284, 284 }, { 288, 293 }, { 297, 297 }, { 301, 301 },
        { 317, 317 }, { 320, 347 }, { 400, 435 }, { 512, 521 }, { 529, 532 }, { 559, 559 }, { 700, 700 },
        { 32995, 32998 }, { 33421, 33422 }, { 33723, 33723 }, { 34377, 34377 }, { 34665, 34665 }, { 34675, 34675 },
        { 34853, 34853 }, { 37439, 37439 }, { 37724, 37724 }, { 40965, 40965 }, { 48129, 48383 },
        // Between those of DNG stand tags of microscopes and satellites.
        { 50706, 50781 }, { 50827, 50834 }, { 50879, 50879 }, { 50931, 51200 } };
    return std::any_of(std::begin(ranges), std::end(ranges),
        [tag](const auto &range) { return tag >= range.first && tag <= range.last; });
}

const TiffEntry *TiffDirectory::find(int tag) const
{
    for (const TiffEntry &entry : entries) {
        if (entry.tag == tag)
            return &entry;
    }
    return nullptr;
}

bool TiffStructure::open(const uint8_t *data, size_t size)
{
    // The data is not copied and must outlive this object. Exactly one of `memory` and `file` is
    // set, which is how read knows its source.
    memory = data;
    file = nullptr;
    length = size;
    return readHeader();
}

bool TiffStructure::open(FILE *source, uint64_t size)
{
    memory = nullptr;
    file = source;
    length = size;
    return readHeader();
}

bool TiffStructure::readHeader()
{
    uint8_t header[8];
    if (!read(0, header, 8) || header[0] != header[1] || (header[0] != 'I' && header[0] != 'M'))
        return false;
    // The byte order must be known before any number is read, including the one in the next lines.
    // The version is stored but not judged here.
    bigEndian = header[0] == 'M';
    version = int(tiffLoad(header + 2, 2, bigEndian));
    first = isBigTiff() ? number(8, 8) : tiffLoad(header + 4, 4, bigEndian);
    return true;
}

bool TiffStructure::read(uint64_t offset, void *target, size_t count) const
{
    if (!contains(offset, count))
        return false;
    // Leaves before the copy, as an empty value may come with a null target.
    if (count == 0)
        return true;
    if (memory) {
        memcpy(target, memory + offset, count);
        return true;
    }
    const int descriptor = fileno(file);
    // A stream without a descriptor has to be moved, so the lock keeps seek and read together.
    // With a descriptor, pread leaves the position of the stream alone.
    if (descriptor < 0) {
        flockfile(file);
        const bool ok = fseeko(file, off_t(offset), SEEK_SET) == 0 && fread(target, 1, count, file) == count;
        funlockfile(file);
        return ok;
    }
    for (size_t done = 0; done < count;) {
        const ssize_t got
            = pread(descriptor, static_cast<uint8_t *>(target) + done, count - done, off_t(offset + done));
        // pread may deliver less than asked, so the loop goes on; 0 means that the file ends
        // before the length given to open.
        if (got <= 0)
            return false;
        done += size_t(got);
    }
    return true;
}

// At most 8 bytes. A failed read gives 0, which callers cannot tell from a stored 0.
uint64_t TiffStructure::number(uint64_t offset, int count) const
{
    uint8_t raw[8];
    return read(offset, raw, count) ? tiffLoad(raw, count, bigEndian) : 0;
}

// EXIF 3.0 has a type of its own for UTF-8, which most programs have always written as ASCII.
constexpr uint16_t exifUtf8 = 129;

// Leaves `directory` untouched until the table has been read, and never sets its kind, which is up
// to the caller.
bool TiffStructure::readDirectory(uint64_t offset, TiffDirectory *directory) const
{
    if (offset < 8 || !contains(offset, countSize()))
        return false;
    const uint64_t start = offset + countSize();
    const uint64_t declared = number(offset, countSize());
    // Takes as many entries as fit. If 10 are declared but 100 bytes are left, a classic file
    // yields 100 / 12 = 8, the directory is marked as cut off, and its link counts as 0.
    const uint64_t count = std::min(declared, (length - start) / entrySize());
    if (declared > 65535 || (count == 0 && declared != 0))
        return false;
    std::vector<uint8_t> table(count * entrySize());
    if (!read(start, table.data(), table.size()))
        return false;

    directory->offset = offset;
    directory->nextPosition = start + table.size();
    directory->next = count == declared ? number(directory->nextPosition, offsetSize()) : 0;
    directory->isCutOff = count < declared;
    directory->lostTags.clear();
    directory->entries.clear();
    directory->entries.reserve(count);
    const int wide = offsetSize();
    for (size_t at = 0; at < table.size(); at += entrySize()) {
        const uint8_t *raw = &table[at];
        const uint64_t values = tiffLoad(raw + 4, wide, bigEndian);
        TiffEntry entry;
        entry.tag = uint16_t(tiffLoad(raw, 2, bigEndian));
        entry.type = uint16_t(tiffLoad(raw + 2, 2, bigEndian));
        if (entry.type == exifUtf8)
            entry.type = ZOV_TAG_ASCII;
        entry.count = uint32_t(values);
        entry.position = start + at;
        entry.size = uint64_t(entry.count) * tiffTypeSize(entry.type);
        // A value that fits the field (4 bytes, 8 in BigTIFF) stands in the entry itself, so the
        // offset points there: two SHORTs of a classic entry at 100 lie at 108. Readers of values
        // thus need no case of their own.
        entry.offset
            = entry.size <= uint64_t(wide) ? entry.position + 4 + wide : tiffLoad(raw + 4 + wide, wide, bigEndian);
        // Drops unknown types, counts beyond 32 bits and values outside the data, but remembers
        // their tags.
        if (tiffTypeSize(entry.type) && values == entry.count && contains(entry.offset, entry.size))
            directory->entries.push_back(entry);
        else
            directory->lostTags.push_back(entry.tag);
    }
    return true;
}

// A link to a directory seen before ends the chain, which would otherwise run in circles.
std::vector<uint64_t> TiffStructure::chain() const
{
    const size_t mostPages = 65535;
    std::vector<uint64_t> offsets;
    std::unordered_set<uint64_t> seen;
    for (uint64_t offset = first; offset >= 8 && offsets.size() < mostPages;) {
        const uint64_t count = number(offset, countSize());
        if (count == 0 || count > 65535 || !seen.insert(offset).second)
            break;
        // Junk in the last link is common; a first directory that is cut short gets its chance.
        if (!offsets.empty() && !contains(offset, countSize() + count * entrySize()))
            break;
        offsets.push_back(offset);
        offset = number(offset + countSize() + count * entrySize(), offsetSize());
    }
    return offsets;
}

std::vector<TiffDirectory> TiffStructure::readFamily(uint64_t offset) const
{
    static const struct {
        int parents, tag, kind;
    } links[] = {
        { ZOV_IFD_MAIN, TiffTag::ExifPointer, ZOV_IFD_EXIF },
        { ZOV_IFD_MAIN | ZOV_IFD_EXIF, TiffTag::InteropPointer, ZOV_IFD_INTEROP },
        { ZOV_IFD_MAIN | ZOV_IFD_EXIF, TiffTag::GpsPointer, ZOV_IFD_GPS },
    };
    // The order of the links matters: EXIF joins the family first, so its own pointers can be
    // found in the later rounds. Where several parents have a pointer, the earliest member of the
    // family wins.
    std::vector<TiffDirectory> family(1);
    if (!readDirectory(offset, &family[0]))
        return {};
    for (const auto &link : links) {
        const TiffEntry *pointer = nullptr;
        for (const TiffDirectory &parent : family) {
            if (!pointer && (parent.kind & link.parents))
                pointer = parent.find(link.tag);
        }
        // Without a pointer the target is 0, which readDirectory refuses. A directory that is
        // already in the family is not read again under another kind.
        const uint64_t target = pointer ? integer(*pointer) : 0;
        const bool seen = std::any_of(
            family.begin(), family.end(), [target](const TiffDirectory &other) { return other.offset == target; });
        TiffDirectory child;
        child.kind = link.kind;
        if (!seen && readDirectory(target, &child))
            family.push_back(std::move(child));
    }
    return family;
}

std::vector<uint8_t> TiffStructure::bytes(const TiffEntry &entry) const
{
    std::vector<uint8_t> value(entry.size);
    if (!read(entry.offset, value.data(), value.size()))
        value.clear();
    return value;
}

std::string TiffStructure::text(const TiffEntry &entry) const
{
    const std::vector<uint8_t> raw = bytes(entry);
    std::string value(raw.begin(), std::find(raw.begin(), raw.end(), 0));
    // For a text of nothing but spaces the search gives npos, and npos + 1 is 0, so all of it is
    // erased.
    value.erase(value.find_last_not_of(' ') + 1);
    return value;
}

// NAN stands for an index past the count and for a zero denominator. Narrowing to the signed type
// brings back the sign: a raw 0xFFFE as SSHORT is -2.
double TiffStructure::real(const TiffEntry &entry, uint32_t index) const
{
    if (index >= entry.count)
        return NAN;
    const int unit = tiffTypeSize(entry.type);
    const uint64_t at = entry.offset + uint64_t(index) * unit;
    if (isFraction(entry.type)) {
        const uint32_t top = uint32_t(number(at, 4)), bottom = uint32_t(number(at + 4, 4));
        if (bottom == 0)
            return NAN;
        return entry.type == ZOV_TAG_RATIONAL ? double(top) / bottom : double(int32_t(top)) / int32_t(bottom);
    }
    const uint64_t raw = number(at, unit);
    switch (entry.type) {
    case ZOV_TAG_SBYTE:
        return int8_t(raw);
    case ZOV_TAG_SSHORT:
        return int16_t(raw);
    case ZOV_TAG_SLONG:
        return int32_t(raw);
    case ZOV_TAG_FLOAT: {
        const uint32_t bits = uint32_t(raw);
        float value;
        memcpy(&value, &bits, 4);
        return value;
    }
    case ZOV_TAG_DOUBLE: {
        double value;
        memcpy(&value, &raw, 8);
        return value;
    }
    }
    return double(raw);
}

int64_t TiffStructure::integer(const TiffEntry &entry, uint32_t index) const
{
    const double value = real(entry, index);
    // Below 9e15 a double holds every whole number exactly. NAN fails the comparison and gives 0;
    // fractions are cut, so 7/2 gives 3.
    return std::fabs(value) < 9e15 ? int64_t(value) : 0;
}

int64_t TiffStructure::integer(const TiffDirectory &directory, int tag, int64_t fallback) const
{
    const TiffEntry *entry = directory.find(tag);
    // The fallback is for a missing or empty entry only; a value that cannot be read gives 0.
    return entry && entry->count ? integer(*entry) : fallback;
}

// Takes each value as unsigned bits, without signs or fractions. The type must have a size, as
// those of readDirectory do, or the division below has a zero divisor.
std::vector<uint64_t> TiffStructure::integers(const TiffEntry &entry) const
{
    const std::vector<uint8_t> raw = bytes(entry);
    const int unit = tiffTypeSize(entry.type);
    std::vector<uint64_t> values(raw.size() / unit);
    for (size_t i = 0; i < values.size(); i++)
        values[i] = tiffLoad(&raw[i * unit], unit, bigEndian);
    return values;
}
