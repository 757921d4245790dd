// The previews that cameras put into their notes, beside EXIF's thumbnail.
#include "libzov/core/storedtexts.h"
#include "libzov/metadata/exifblock.h"

#include <cstring>

// From the second byte of the start mark, since one maker writes another first one. 0 for other data.
static size_t jpegLength(const uint8_t *data, size_t size)
{
    constexpr int restart = 0xD0, end = 0xD9, scan = 0xDA, firstWithLength = 0xC0;
    bool inScans = false;
    size_t at = 1;
    while (at + 2 <= size) {
        const int marker = data[at] == 0xFF ? data[at + 1] : 0;
        if (marker == end && inScans)
            return at + 2;
        const bool hasLength = marker >= firstWithLength && marker != 0xFF && (marker < restart || marker > end);
        if (!hasLength && !inScans)
            return 0;
        inScans |= marker == scan;
        if (!hasLength)
            at++;
        else if (at + 4 <= size)
            at += 2 + tiffLoad(data + at + 2, 2, true);
        else
            break;
    }
    return inScans ? size : 0;
}

void zovForgetMakerPreviews(ZOV_METADATA_BLOCK *list)
{
    ExifBlock exif;
    if (!exif.open(list))
        return;
    const size_t size = exif.tiff.size();
    uint32_t thumbnail = 0, thumbnailLength = 0;
    exif.findThumbnail(&thumbnail, &thumbnailLength);
    // Some lie behind the length that the note declares, so all of the block is searched.
    for (size_t at = 8; at + 2 < size; at++) {
        if (thumbnailLength && at == thumbnail)
            at += thumbnailLength;
        uint8_t *data = exif.at(at);
        const size_t length = at + 2 < size && data[0] == 0xD8 && data[1] == 0xFF ? jpegLength(data, size - at) : 0;
        if (!length)
            continue;
        memset(data - 1, 0, length + 1);
        at += length - 1;
    }
}
