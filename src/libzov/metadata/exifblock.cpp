// Reading single values from an EXIF block.
#include "libzov/metadata/exifblock.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdlib>
#include <cstring>

// Leaves the member block at the one that parsed, so that a caller can go on from its next, or
// null if none did.
bool ExifBlock::open(const ZOV_METADATA_BLOCK *list)
{
    for (block = list; block; block = block->next) {
        if (block->type == ZOV_BLOCK_EXIF && block->size > 0
            && open(static_cast<const uint8_t *>(block->data), block->size))
            return true;
    }
    return false;
}

// Nothing is copied, so the data must outlive this object. After false, directories is empty.
bool ExifBlock::open(const uint8_t *data, size_t size)
{
    // An object may be opened again after its block was changed, as stripBlock does.
    directories.clear();
    if (!data || size <= exifSignatureSize || memcmp(data, exifSignature, exifSignatureSize) != 0)
        return false;
    // Offsets inside the block count from here, behind the six bytes of the signature.
    header = data + exifSignatureSize;
    if (!tiff.open(header, size - exifSignatureSize) || !tiff.isStandard() || tiff.isBigTiff())
        return false;
    directories = tiff.readFamily(tiff.firstOffset());
    if (directories.empty())
        return false;

    // The link of the first directory leads to that of the thumbnail.
    const uint64_t next = directories[0].next;
    // A damaged link may lead back to a directory that was already read, which must not be listed
    // twice.
    const bool seen = std::any_of(
        directories.begin(), directories.end(), [next](const TiffDirectory &other) { return other.offset == next; });
    TiffDirectory thumbnail;
    thumbnail.kind = ZOV_IFD_THUMBNAIL;
    // A thumbnail directory that can't be read is left out, and the block still opens.
    if (!seen && tiff.readDirectory(next, &thumbnail))
        directories.push_back(std::move(thumbnail));
    return true;
}

// Wants exactly one kind, where find accepts several combined.
const TiffDirectory *ExifBlock::directory(int kind) const
{
    for (const TiffDirectory &candidate : directories) {
        if (candidate.kind == kind)
            return &candidate;
    }
    return nullptr;
}

// Searches in the order of the directories and returns the first match. An entry without values
// counts as missing, so callers may rely on a count of at least 1.
const TiffEntry *ExifBlock::find(int kinds, int tag) const
{
    for (const TiffDirectory &candidate : directories) {
        const TiffEntry *entry = candidate.kind & kinds ? candidate.find(tag) : nullptr;
        if (entry && entry->count)
            return entry;
    }
    return nullptr;
}

static const int thumbnailHolders = ZOV_IFD_EXIF | ZOV_IFD_THUMBNAIL;

// Both numbers must be four bytes wide, and the whole range must lie inside the block. An offset
// or length of 0 means that there is no thumbnail.
bool ExifBlock::findThumbnail(uint32_t *offset, uint32_t *length) const
{
    const TiffEntry *start = find(thumbnailHolders, TiffTag::JpegOffset);
    const TiffEntry *size = find(thumbnailHolders, TiffTag::JpegLength);
    if (!start || !size || start->size != 4 || size->size != 4)
        return false;
    *offset = uint32_t(tiff.number(start->offset, 4));
    *length = uint32_t(tiff.number(size->offset, 4));
    return *offset && *length && tiff.contains(*offset, *length);
}

// Changes a number where it lies, and does nothing for a null entry, so the result of find can be
// passed without a check.
bool ExifBlock::setInteger(const TiffEntry *entry, uint32_t value) const
{
    if (!entry || entry->count != 1)
        return false;
    const bool isShort = entry->type == ZOV_TAG_SHORT || entry->type == ZOV_TAG_SSHORT;
    if (!isShort && entry->type != ZOV_TAG_LONG && entry->type != ZOV_TAG_SLONG)
        return false;
    // A single short stands in the entry's own four-byte value field, so there is room for a long.
    // 70000 doesn't fit into 16 bits and turns the entry into a long; 4000 leaves it a short.
    const bool widen = isShort && value > 0xFFFF;
    // The type follows the two bytes of the tag.
    if (widen)
        tiffStore(at(entry->position + 2), 2, tiff.isBigEndian(), ZOV_TAG_LONG);
    tiffStore(at(entry->offset), isShort && !widen ? 2 : 4, tiff.isBigEndian(), value);
    return true;
}

int zovExifScanThumbnail(const uint8_t *data, int size, ZOV_EXIF_THUMBNAIL *location)
{
    *location = {};
    ExifBlock exif;
    uint32_t offset, length;
    if (size <= 0 || !exif.open(data, size) || !exif.findThumbnail(&offset, &length))
        return 0;
    // findThumbnail counts from the TIFF header, this from the start of the block: 500 becomes
    // 506.
    location->offset = int32_t(offset + exifSignatureSize);
    location->length = length;
    location->bigEndian = exif.tiff.isBigEndian();
    const TiffEntry *orientation = exif.find(thumbnailHolders, TiffTag::Orientation);
    // With another type the orientation stays 0 and its location null.
    if (orientation && orientation->type == ZOV_TAG_SHORT) {
        location->orientation = uint32_t(exif.tiff.integer(*orientation));
        location->orientationLocation = exif.at(orientation->offset);
    }
    return 1;
}

// If nothing is found, both results are 0.
int zovExifFindThumbnail(const uint8_t *data, int size, int *offset, int *length)
{
    ZOV_EXIF_THUMBNAIL location;
    const int found = zovExifScanThumbnail(data, size, &location);
    *offset = location.offset;
    *length = int(location.length);
    return found;
}

// Looks at the signature without parsing, so it can say yes to a block that ExifBlock::open
// refuses.
int zovExifHasBlock(const ZOV_METADATA_BLOCK *list)
{
    for (; list; list = list->next) {
        if (list->type == ZOV_BLOCK_EXIF && list->size > 11 && list->data
            && memcmp(list->data, exifSignature, exifSignatureSize) == 0)
            return 1;
    }
    return 0;
}

// A negative value counts as missing, and then the caller's variable isn't touched.
int zovExifGetOrientation(const ZOV_METADATA_BLOCK *list, int *orientation)
{
    ExifBlock exif;
    const TiffEntry *entry = exif.open(list) ? exif.find(ZOV_IFD_MAIN, TiffTag::Orientation) : nullptr;
    const int value = entry ? int(exif.tiff.integer(*entry)) : -1;
    if (value < 0)
        return 0;
    *orientation = value;
    return 1;
}

int zovExifGetResolution(const ZOV_METADATA_BLOCK *list, int *xDpi, int *yDpi)
{
    ExifBlock exif;
    if (!exif.open(list))
        return 0;
    // Without a unit, the numbers tell at most the shape of a pixel. Mostly both are 1.
    enum { NoUnit = 1, Inch = 2, Centimetre = 3 };
    // A missing unit means inches.
    const int64_t unit = exif.tiff.integer(exif.directories[0], TiffTag::ResolutionUnit, Inch);
    if (unit == NoUnit)
        return 0;
    const auto dpi = [&](int tag) {
        const TiffEntry *entry = exif.find(ZOV_IFD_MAIN, tag);
        // 118 per centimetre are 299.72 per inch, which rounds to 300.
        const double value = entry ? exif.tiff.real(*entry) * (unit == Centimetre ? 2.54 : 1) : 0;
        // Also turns a NaN into 0, as it fails the comparison. The upper bound keeps the result
        // within an int.
        return value > 0 && value < 1e9 ? int(std::lround(value)) : 0;
    };
    const int x = dpi(TiffTag::XResolution), y = dpi(TiffTag::YResolution);
    // One direction is enough; it then serves for both.
    if (!x && !y)
        return 0;
    *xDpi = x ? x : y;
    *yDpi = y ? y : x;
    return 1;
}

// The first three numbers must be there. A date without a time counts as midnight.
static bool readDate(const ExifBlock &exif, int tag, tm *date)
{
    const TiffEntry *entry = exif.find(ZOV_IFD_MAIN | ZOV_IFD_EXIF, tag);
    tm parsed = {};
    // Some programs write dashes, slashes or a "T" between the numbers.
    if (!entry
        || sscanf(exif.tiff.text(*entry).c_str(), "%4d%*c%2d%*c%2d%*c%2d%*c%2d%*c%2d", &parsed.tm_year, &parsed.tm_mon,
               &parsed.tm_mday, &parsed.tm_hour, &parsed.tm_min, &parsed.tm_sec)
            < 3
        || parsed.tm_year < 1802)
        return false;
    // A tm counts years from 1900 and months from 0, so May 2021 becomes 121 and 4.
    parsed.tm_year -= 1900;
    parsed.tm_mon -= 1;
    // Without a place for the date, the result still tells whether there is one.
    if (date)
        *date = parsed;
    return true;
}

int zovExifGetDates(const ZOV_METADATA_BLOCK *list, tm *taken, tm *digitized, tm *modified)
{
    // Cleared before the block is opened, so the caller has zeros even when there is no EXIF data.
    for (tm *date : { taken, digitized, modified }) {
        if (date)
            *date = {};
    }
    ExifBlock exif;
    if (!exif.open(list))
        return 0;
    return (readDate(exif, TiffTag::DateTimeOriginal, taken) ? ZOV_EXIF_DATE_TAKEN : 0)
        | (readDate(exif, TiffTag::DateTimeDigitized, digitized) ? ZOV_EXIF_DATE_DIGITIZED : 0)
        | (readDate(exif, TiffTag::DateTime, modified) ? ZOV_EXIF_DATE_MODIFIED : 0);
}

// The reference ("N", "W") has the tag before that of its coordinate.
static double readCoordinate(const ExifBlock &exif, int tag, char negative)
{
    // NAN means no coordinate, since 0 is a real place on the equator or the prime meridian.
    const TiffEntry *entry = exif.find(ZOV_IFD_GPS, tag);
    if (!entry)
        return NAN;
    double degrees = exif.tiff.real(*entry);
    for (uint32_t i = 1; i < 3; i++) {
        // Receivers that give decimal minutes leave the seconds at 0/0.
        const double part = exif.tiff.real(*entry, i);
        // 48 degrees, 30 minutes and 36 seconds give 48 + 0.5 + 0.01 = 48.51.
        if (!std::isnan(part))
            degrees += part / (i == 1 ? 60 : 3600);
    }
    const TiffEntry *reference = exif.find(ZOV_IFD_GPS, tag - 1);
    return reference && toupper(*exif.at(reference->offset)) == negative ? -degrees : degrees;
}

int zovExifGetGpsPosition(const ZOV_METADATA_BLOCK *list, double *latitude, double *longitude, double *altitude)
{
    enum { Latitude = 2, Longitude = 4, AltitudeReference = 5, Altitude = 6 };
    // If a block has no usable position, the search goes on behind it. open may itself pass over
    // blocks, hence exif.block->next and not list->next.
    for (ExifBlock exif; exif.open(list); list = exif.block->next) {
        const double north = readCoordinate(exif, Latitude, 'S');
        const double east = readCoordinate(exif, Longitude, 'W');
        if (!std::isfinite(north) || !std::isfinite(east))
            continue;
        *latitude = north;
        *longitude = east;
        if (altitude) {
            const TiffEntry *entry = exif.find(ZOV_IFD_GPS, Altitude);
            const double metres = entry ? exif.tiff.real(*entry) : 0;
            // There is a GPS directory at this point, because both coordinates were found in one.
            const bool below = exif.tiff.integer(*exif.directory(ZOV_IFD_GPS), AltitudeReference, 0) == 1;
            *altitude = !std::isfinite(metres) ? 0 : below ? -metres : metres;
        }
        return 1;
    }
    return 0;
}

int zovExifGetInteropIndex(const ZOV_METADATA_BLOCK *list, char index[4])
{
    ExifBlock exif;
    const TiffEntry *entry = exif.open(list) ? exif.find(ZOV_IFD_INTEROP, 1) : nullptr;
    if (!entry)
        return 0;
    // Three characters at most are copied, so the fourth stays the closing zero.
    memset(index, 0, 4);
    exif.tiff.text(*entry).copy(index, 3);
    return 1;
}

int zovExifGetIsoSpeed(const ZOV_METADATA_BLOCK *list, unsigned *iso)
{
    ExifBlock exif;
    const TiffEntry *entry = exif.open(list) ? exif.find(ZOV_IFD_MAIN | ZOV_IFD_EXIF, TiffTag::IsoSpeed) : nullptr;
    if (!entry)
        return 0;
    *iso = unsigned(exif.tiff.integer(*entry));
    return 1;
}

// The name comes back in capitals, cut at the first space or comma. It is allocated with strdup,
// so the caller must free it.
int zovExifGetMakerName(const ZOV_METADATA_BLOCK *list, char **brand)
{
    ExifBlock exif;
    const TiffEntry *entry = exif.open(list) ? exif.find(ZOV_IFD_MAIN, TiffTag::Make) : nullptr;
    if (!entry)
        return 0;
    std::string name = exif.tiff.text(*entry);
    for (char &c : name)
        c = c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c;
    // The one maker whose brand is not the first word.
    if (name.find("KODAK") != std::string::npos)
        name = "KODAK";
    // If the name is all spaces, nothing is found and the erase empties it.
    name.erase(0, name.find_first_not_of(' '));
    name = name.substr(0, name.find_first_of(" ,"));
    if (name.empty())
        return 0;
    *brand = strdup(name.c_str());
    return *brand != nullptr;
}

int zovExifGetThumbnailSize(const ZOV_METADATA_BLOCK *list, int *width, int *height)
{
    ExifBlock exif;
    uint32_t offset, length;
    if (!exif.open(list) || !exif.findThumbnail(&offset, &length))
        return 0;
    const uint8_t *jpeg = exif.at(offset);
    // Walks over the segments from behind the two bytes that open a JPEG. The largest read is up
    // to at + 8, which the condition keeps inside the thumbnail.
    for (size_t at = 2; at + 9 <= length && jpeg[at] == 0xFF;) {
        const int marker = jpeg[at + 1];
        // These markers begin a frame header: height at byte 5, width at byte 7, both big-endian
        // whatever the byte order of the EXIF block.
        if (marker >= 0xC0 && marker <= 0xC2) {
            *height = int(tiffLoad(jpeg + at + 5, 2, true));
            *width = int(tiffLoad(jpeg + at + 7, 2, true));
            return *width > 0 && *height > 0;
        }
        // A second 0xFF is filling and moves on by one byte. Otherwise the length counts its own
        // two bytes but not the marker.
        at += marker == 0xFF ? 1 : 2 + tiffLoad(jpeg + at + 2, 2, true);
    }
    return 0;
}

// The caller gets a copy to free, and a size that leaves out the two added zeros.
bool zovExifGetTagValue(const ZOV_METADATA_BLOCK *list, int directories, int tag, void **data, int *size)
{
    ExifBlock exif;
    const TiffEntry *entry = exif.open(list) ? exif.find(directories, tag) : nullptr;
    // Two zeros end the text in 8-bit and in 16-bit characters.
    void *copy = entry ? calloc(1, entry->size + 2) : nullptr;
    if (!copy)
        return false;
    memcpy(copy, exif.at(entry->offset), entry->size);
    *data = copy;
    *size = int(entry->size);
    return true;
}
