// Lossless turning, cropping and cleaning of JPEG files, with their metadata kept in step.
#include "libzov/formats/jpeg/jpegrecode.h"
#include "libzov/metadata/exifblock.h"

#include <algorithm>
#include <cstring>

static JpegGeometry geometryOf(int code)
{
    JpegGeometry geometry;
    const auto isOneOf = [code](std::initializer_list<int> codes) {
        return std::find(codes.begin(), codes.end(), code) != codes.end();
    };
    geometry.transpose = isOneOf({ ZOV_JPEG_ROTATE_90, ZOV_JPEG_ROTATE_270, ZOV_JPEG_TRANSPOSE, ZOV_JPEG_TRANSVERSE });
    geometry.mirrorX
        = isOneOf({ ZOV_JPEG_ROTATE_90, ZOV_JPEG_ROTATE_180, ZOV_JPEG_FLIP_HORIZONTAL, ZOV_JPEG_TRANSVERSE });
    geometry.mirrorY
        = isOneOf({ ZOV_JPEG_ROTATE_270, ZOV_JPEG_ROTATE_180, ZOV_JPEG_FLIP_VERTICAL, ZOV_JPEG_TRANSVERSE });
    return geometry;
}

// The one transform that makes a picture of this orientation upright and then turns it right.
static int uprightAndTurned(int orientation, int quarterTurns)
{
    static const struct {
        int orientation, code;
    } turns[2][4] = {
        { { 1, ZOV_JPEG_NONE }, { 6, ZOV_JPEG_ROTATE_90 }, { 3, ZOV_JPEG_ROTATE_180 }, { 8, ZOV_JPEG_ROTATE_270 } },
        { { 5, ZOV_JPEG_TRANSPOSE }, { 2, ZOV_JPEG_FLIP_HORIZONTAL }, { 7, ZOV_JPEG_TRANSVERSE },
            { 4, ZOV_JPEG_FLIP_VERTICAL } },
    };
    for (const auto &cycle : turns) {
        for (int i = 0; i < 4; i++) {
            if (cycle[i].orientation == orientation)
                return cycle[(i + quarterTurns) % 4].code;
        }
    }
    return turns[0][quarterTurns].code;
}

// Answers the transform that is really to be done.
static int takeOrientation(ZOV_JPEG_SECTION *section, int code, int flags)
{
    int orientation = 1;
    const bool reset = code == ZOV_JPEG_UPRIGHT || (flags & ZOV_JPEG_RESET_ORIENTATION);
    if (section && reset) {
        ZOV_METADATA_BLOCK exif = exifListOver(section->payload);
        zovExifGetOrientation(&exif, &orientation);
        zovExifSetOrientation(&exif, 1);
    }
    if (code == ZOV_JPEG_UPRIGHT)
        return uprightAndTurned(orientation, 0);
    if (code >= ZOV_JPEG_ROTATE_90 && code <= ZOV_JPEG_ROTATE_270 && (flags & ZOV_JPEG_FOLD_ORIENTATION))
        return uprightAndTurned(orientation, code);
    return code < ZOV_JPEG_NONE || code > ZOV_JPEG_TRANSPOSE ? int(ZOV_JPEG_NONE) : code;
}

// Keeps the metadata of the list and gives it the recoded picture, which must outlive it.
static bool replacePicture(ZOV_JPEG_SECTIONS *list, const JpegGeometry &geometry, JpegRecoded *picture)
{
    if (!zovJpegRecode(list->original, geometry, picture))
        return false;
    auto &entries = list->entries;
    entries.erase(
        std::remove_if(entries.begin(), entries.end(), [](auto &entry) { return !entry.isMetadata(); }), entries.end());
    entries.insert(entries.end(), picture->tables.begin(), picture->tables.end());
    list->rest = { picture->scan, picture->trailer };
    return true;
}

static void resetThumbnailOrientation(std::vector<uint8_t> &exif)
{
    ZOV_EXIF_THUMBNAIL place;
    if (zovExifScanThumbnail(exif.data(), int(exif.size()), &place) && place.orientationLocation)
        tiffStore(&exif[place.orientationLocation - exif.data()], 2, place.bigEndian, 1);
}

void zovJpegTransformThumbnail(std::vector<uint8_t> &exif, int code)
{
    int offset, length;
    ZOV_JPEG_SECTIONS thumbnail;
    JpegRecoded picture;
    JpegGeometry geometry = geometryOf(code);
    geometry.trim = true;
    if (!zovExifFindThumbnail(exif.data(), int(exif.size()), &offset, &length)
        || zovJpegReadSections({ &exif[offset], size_t(length) }, &thumbnail)
        || !replacePicture(&thumbnail, geometry, &picture))
        return;
    std::vector<uint8_t> bytes = zovJpegJoinSections(thumbnail);
    bytes.insert(bytes.end(), picture.scan.data, picture.scan.data + picture.scan.size);
    if (bytes.size() > size_t(length)) {
        exifReplaceThumbnail(exif, bytes.data(), bytes.size());
        return;
    }
    bytes.resize(length);
    std::copy(bytes.begin(), bytes.end(), &exif[offset]);
}

int zovJpegLosslessTransform(const char *source, const char *target, unsigned x, unsigned y, unsigned width,
    unsigned height, int code, int flags)
try {
    ZOV_JPEG_SECTIONS list;
    if (zovJpegOpenSections(source, &list))
        return 0;
    const int transform = takeOrientation(list.findExif(), code, flags);
    JpegGeometry geometry = geometryOf(transform);
    geometry.trim = flags & ZOV_JPEG_TRIM;
    geometry.cropX = x;
    geometry.cropY = y;
    geometry.cropWidth = width;
    geometry.cropHeight = height;
    JpegRecoded picture;
    if (!replacePicture(&list, geometry, &picture))
        return 0;

    ZOV_JPEG_SECTION *section = list.findExif();
    if (section && transform != ZOV_JPEG_NONE) {
        ZOV_METADATA_BLOCK exif = exifListOver(section->payload);
        zovExifSetImageSize(&exif, picture.width, picture.height);
        zovJpegTransformThumbnail(section->payload, transform);
    }
    if (section && code != ZOV_JPEG_NONE)
        resetThumbnailOrientation(section->payload);
    return zovJpegWriteSections(&list, target) == 0;
} catch (const std::bad_alloc &) {
    return 0;
}

int zovJpegTransform(const char *source, const char *target, int code, int flags)
{
    return zovJpegLosslessTransform(source, target, 0, 0, 0, 0, code, flags);
}

int zovJpegTransformInPlace(const char *path, int code, int flags)
{
    return zovJpegTransform(path, path, code, flags);
}

int zovJpegLosslessCrop(
    const char *source, const char *target, unsigned x, unsigned y, unsigned width, unsigned height, bool trim)
{
    return zovJpegLosslessTransform(source, target, x, y, width, height, ZOV_JPEG_NONE, trim ? ZOV_JPEG_TRIM : 0);
}

int zovJpegLosslessCropInPlace(const char *path, unsigned x, unsigned y, unsigned width, unsigned height, bool trim)
{
    return zovJpegLosslessCrop(path, path, x, y, width, height, trim);
}

// Adobe's segment is part of the picture unless it only confirms what readers assume anyway.
static bool decidesColours(const ZOV_JPEG_SECTION &section)
{
    const size_t transformField = 11;
    const int yCbCr = 1;
    return section.is(JpegApp14, "Adobe") && section.payload.size() > transformField
        && section.payload[transformField] != yCbCr;
}

static bool isCleanedAway(const ZOV_JPEG_SECTION &section, int flags)
{
    if (!section.isMetadata() || decidesColours(section))
        return false;
    // The index goes with the further pictures, which have metadata of their own.
    if (flags == ZOV_CLEAN_EVERYTHING || section.isPictureIndex())
        return true;
    switch (section.marker) {
    case JpegComment:
        return flags & ZOV_CLEAN_COMMENT;
    case JpegApp0:
        return false;
    case JpegApp1:
        if (section.isExif())
            return flags & ZOV_CLEAN_EXIF;
        return (flags & ZOV_CLEAN_XMP) && (section.is(JpegApp1, "http:") || (flags & ZOV_CLEAN_EXIF));
    case JpegApp2:
        return flags & ZOV_CLEAN_ICC;
    case JpegApp13:
        return flags & ZOV_CLEAN_IPTC;
    }
    return flags & ZOV_CLEAN_OTHER;
}

// The scans up to and with the end-of-image marker, without the cleaned segments between them.
static std::vector<JpegBytes> cleanScans(JpegBytes scans, int flags)
{
    std::vector<JpegBytes> parts;
    const uint8_t *start = scans.data, *at = start, *end = start + scans.size;
    while ((at = static_cast<const uint8_t *>(memchr(at, 0xFF, end - at))) && end - at >= 2) {
        const int marker = at[1];
        if (marker == JpegEoi) {
            end = at + 2;
            break;
        }
        const size_t length = end - at >= 4 ? 2 + tiffLoad(at + 2, 2, true) : 0;
        const bool hasLength = marker >= JpegSof0 && marker != 0xFF && (marker < JpegRst0 || marker > JpegSoi);
        if (!hasLength || length < 4 || length > size_t(end - at)) {
            at++;
            continue;
        }
        if (isCleanedAway({ marker, { at + 4, at + length } }, flags)) {
            parts.push_back({ start, size_t(at - start) });
            start = at + length;
        }
        at += length;
    }
    parts.push_back({ start, size_t(end - start) });
    return parts;
}

int zovJpegCleanFile(const char *source, const char *target, int flags)
try {
    ZOV_JPEG_SECTIONS list;
    if (zovJpegOpenSections(source, &list))
        return 0;
    JpegRecoded picture;
    if (!(flags & ZOV_CLEAN_OPTIMIZE))
        list.rest = cleanScans(list.rest[0], flags);
    else if (replacePicture(&list, {}, &picture))
        list.rest = { picture.scan };
    else
        return 0;

    auto &entries = list.entries;
    entries.erase(
        std::remove_if(entries.begin(), entries.end(), [flags](auto &entry) { return isCleanedAway(entry, flags); }),
        entries.end());
    const int stripped
        = (flags & ZOV_CLEAN_GPS ? ZOV_STRIP_GPS : 0) | (flags & ZOV_CLEAN_THUMBNAIL ? ZOV_STRIP_THUMBNAIL : 0);
    for (ZOV_JPEG_SECTION &entry : entries) {
        if (!entry.isExif())
            continue;
        ZOV_METADATA_BLOCK exif = exifListOver(entry.payload);
        zovExifStrip(&exif, stripped);
        entry.payload.resize(exif.size);
    }
    return zovJpegWriteSections(&list, target) == 0;
} catch (const std::bad_alloc &) {
    return 0;
}

int zovJpegCleanInPlace(const char *path, int flags)
{
    return zovJpegCleanFile(path, path, flags);
}
