// What a TIFF file holds besides the picture that its reader delivers.
#pragma once

#include "libzov/core/reader.h"
#include "libzov/metadata/tiffstructure.h"

// Most camera raw files are TIFF files, and hide a sensor's data behind a small ordinary picture.
bool tiffIsCameraRaw(const TiffStructure &tiff);
// For ZOV_FILEINFO::holds. Samples that the reader leaves out are its own to report.
uint32_t tiffContentsOf(const TiffStructure &tiff, const TiffDirectory &page);
// Comment, EXIF, XMP, IPTC and profile of a picture
void tiffAddMetadata(const TiffStructure &tiff, const TiffDirectory &directory, ZOV_LOAD_CONTEXT *ctx);
// Accounts for the tags that find no room in these.
void tiffAccountForTags(const TiffStructure &tiff, const TiffDirectory &directory, ZOV_LOAD_CONTEXT *ctx);
// Behind all that the directories lead to. The file's own when one doesn't tell how long its pixels are.
uint64_t tiffEndOfParts(const TiffStructure &tiff);

// Adds the directory's XMP packet, and its IPTC records among the Photoshop resources, when the load wants them.
void tiffAddTexts(const TiffStructure &tiff, const TiffDirectory &directory, ZOV_LOAD_CONTEXT *ctx);

// The size of a camera raw file's own picture, before it is turned
struct TiffPhotoSize {
    int width = -1; // where the file doesn't tell it
    int height = -1;
};
TiffPhotoSize tiffPhotoSize(const TiffStructure &tiff);
// Outside DNG, only cameras that LibRaw doesn't know store a photo as tiles of JPEG. It takes the first tile for all.
bool tiffHasTilesUnknownToLibRaw(const TiffStructure &tiff);
// Where the directory of a Phase One file names no camera, LibRaw reads a second one, also when there is none: behind
// the file's end that seems to have four billion entries.
bool tiffIsEndlessForLibRaw(const TiffStructure &tiff);

// How much a camera raw file has of its sensor data. What is missing is no error to its decoder, which shows whatever
// lies in memory.
enum class SensorData { Unknown, Whole, EndsEarly, Missing };
SensorData tiffSensorData(const TiffStructure &tiff);

struct TiffPreview {
    uint64_t offset = 0;
    uint64_t size = 0; // 0 when there is none
};
// The whole JPEG stream that a directory names, in newer DNG files also one of JPEG XL
TiffPreview tiffJpegOf(const TiffStructure &tiff, const TiffDirectory &directory);
// The same made from the strips of a directory that keeps the headers in tags; empty where that isn't possible.
std::vector<uint8_t> tiffJoinOldJpeg(const TiffStructure &tiff, const TiffDirectory &directory);
// For a camera raw file
TiffPreview tiffLargestPreview(const TiffStructure &tiff);
