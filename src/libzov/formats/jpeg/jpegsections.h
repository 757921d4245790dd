// A JPEG file taken apart for editing: the segments before its first scan, and all bytes from
// there on, which an edit of the segments leaves as they are.
#pragma once

#include "libzov/core/stream.h"
#include "libzov/metadata/zovmetadata.h"
#include "platform/writeas.h"

#include <functional>
#include <string_view>
#include <vector>

enum JpegMarker : int {
    JpegSof0 = 0xC0,
    JpegSof1 = 0xC1,
    JpegDht = 0xC4,
    JpegRst0 = 0xD0,
    JpegSoi = 0xD8,
    JpegEoi = 0xD9,
    JpegSos = 0xDA,
    JpegDqt = 0xDB,
    JpegApp0 = 0xE0,
    JpegApp1 = 0xE1,
    JpegApp2 = 0xE2,
    JpegApp11 = 0xEB,
    JpegApp13 = 0xED,
    JpegApp14 = 0xEE,
    JpegApp15 = 0xEF,
    JpegComment = 0xFE
};

struct ZOV_JPEG_SECTION {
    int marker;
    std::vector<uint8_t> payload; // without the length

    bool is(int code, std::string_view signature = {}) const;
    bool isExif() const { return is(JpegApp1, { "Exif", 5 }) && payload.size() > 5; }
    bool isPictureIndex() const { return is(JpegApp2, { "MPF", 4 }); }
    bool isMetadata() const { return marker == JpegComment || (marker >= JpegApp0 && marker <= JpegApp15); }
};

struct JpegBytes {
    const uint8_t *data;
    size_t size;
};

struct ZOV_JPEG_SECTIONS {
    ZovBuffer file;   // empty when the bytes are the caller's
    std::string path; // where it was read
    platform::WriteAs inPlace = platform::WriteAs::newFile();
    JpegBytes original = {};
    std::vector<ZOV_JPEG_SECTION> entries;
    std::vector<JpegBytes> rest; // what is written behind the entries
    size_t indexPosition = 0;    // where the multi-picture index stood
    int64_t trailerGrowth = 0;   // of all that follows the first picture

    ZOV_JPEG_SECTION *findExif();
    // With a block that tells nothing but how to show the picture. The list has none yet.
    bool addExif(int orientation, bool adobeRgb = false);
    ZOV_JPEG_SECTION *findPictureIndex();
};

// These answer a status.
int zovJpegOpenSections(const char *path, ZOV_JPEG_SECTIONS *list);
int zovJpegReadSections(JpegBytes bytes, ZOV_JPEG_SECTIONS *list);
// Corrects the multi-picture index and writes a new file, or puts it in the place of the one that was opened.
int zovJpegWriteSections(ZOV_JPEG_SECTIONS *list, const char *path, bool samePicture = false);
// The start-of-image marker and the entries.
std::vector<uint8_t> zovJpegJoinSections(const ZOV_JPEG_SECTIONS &list);

// Has each picture behind the first changed and brings the index in line. `trailer` are the bytes
// behind the first picture, and `result` becomes what takes their place; a film that follows the
// pictures stays with `keepRest`. False when the index is wrong or a change gives nothing.
bool zovJpegChangeFurtherPictures(ZOV_JPEG_SECTIONS *list, JpegBytes trailer, bool keepRest,
    const std::function<std::vector<uint8_t>(JpegBytes)> &change, std::vector<uint8_t> *result);

// For a picture that shows something else now. EXIF's own thumbnail is another matter. Content credentials go as well:
// they hold a thumbnail, too, and vouch for pixels that are no longer there.
void zovJpegForgetThumbnails(ZOV_JPEG_SECTIONS *list);
// Content credentials that hold this word
void zovJpegForgetCredentials(ZOV_JPEG_SECTIONS *list, const char *word);
// False when the change fails.
bool zovJpegChangeXmp(ZOV_JPEG_SECTIONS *list, ZovBlockChange change);
// Applies a transform code to the thumbnail in an EXIF segment.
void zovJpegTransformThumbnail(std::vector<uint8_t> &exif, int code);
