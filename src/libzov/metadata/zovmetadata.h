// EXIF and IPTC in a list of metadata blocks, and the operations that change a file's metadata or
// turn a JPEG file without decoding it. Part of "libzov/core/zov.h"; any thread may call them.
//
// Texts and buffers that are handed out come from malloc and are released with free. Functions
// that rewrite a file write beside it and replace it only when the new one is whole.
#pragma once

#include <cstdint>
#include <ctime>

struct ZOV_METADATA_BLOCK;

// ---- Tag lists ----

// The directories of an EXIF block, as bits so that a look-up can name several.
enum {
    ZOV_IFD_MAIN = 1,
    ZOV_IFD_EXIF = 2,
    ZOV_IFD_INTEROP = 4,
    ZOV_IFD_THUMBNAIL = 8,
    ZOV_IFD_GPS = 16,
    ZOV_IFD_MAKER_NOTES = 32,
};

enum {
    ZOV_TAG_BYTE = 1,
    ZOV_TAG_ASCII,
    ZOV_TAG_SHORT,
    ZOV_TAG_LONG,
    ZOV_TAG_RATIONAL,
    ZOV_TAG_SBYTE,
    ZOV_TAG_UNDEFINED,
    ZOV_TAG_SSHORT,
    ZOV_TAG_SLONG,
    ZOV_TAG_SRATIONAL,
    ZOV_TAG_FLOAT,
    ZOV_TAG_DOUBLE,
    ZOV_TAG_IFD,
};

struct ZOV_TAG {
    uint16_t tag;
    uint16_t type;
    int ifd;
    uint32_t count;
    uint32_t value; // up to 4 bytes: one (S)SHORT or (S)LONG as a number, else the raw bytes
    uint32_t size;  // in bytes
    uint8_t *data;  // larger values, in the list's byte order; else null
};

struct ZOV_TAG_LIST {
    ZOV_TAG *items;
    int count;
    int bigEndian;
};

// A new zeroed item at the end, or null. Pointers to earlier items become invalid.
ZOV_TAG *zovGrowTagList(ZOV_TAG_LIST *list);
// A new EXIF block holding the list's directories, or null.
ZOV_METADATA_BLOCK *zovBuildExifBlock(const ZOV_TAG_LIST *list);
// One directory with its values, to be stored at file offset base + 8.
uint8_t *zovWriteExifIfd(const ZOV_TAG_LIST *list, int ifd, uint32_t base, int *length);
// Every tag except the pointers from one directory to another; null without an EXIF block.
ZOV_TAG_LIST *zovExifGetTagList(const ZOV_METADATA_BLOCK *list, int littleEndian);
void zovExifFreeTagList(ZOV_TAG_LIST *list);

// ---- EXIF ----

struct ZOV_EXIF_ENTRY {
    uint16_t tag;
    uint16_t type;
    char *label;   // UTF-8
    char *value;   // null when the entry has no text; GPS degrees carry the Latin-1 byte 0xB0
    uint8_t *data; // in the block's byte order
    uint32_t size;
};

struct ZOV_EXIF_DIRECTORY {
    int kind; // ZOV_IFD_...
    int count;
    ZOV_EXIF_ENTRY *entries;
};

struct ZOV_EXIF {
    int bigEndian;
    int count;
    ZOV_EXIF_DIRECTORY *directories;
};

enum { ZOV_EXIF_DATE_TAKEN = 1, ZOV_EXIF_DATE_DIGITIZED = 2, ZOV_EXIF_DATE_MODIFIED = 4 };

enum {
    ZOV_STRIP_THUMBNAIL = 1,
    ZOV_STRIP_GPS = 2,
    ZOV_STRIP_INTEROP = 4,
    ZOV_STRIP_MAKER_NOTE = 8,
};

// The getters answer non-zero when the value is there.
int zovExifHasBlock(const ZOV_METADATA_BLOCK *list);
int zovExifGetOrientation(const ZOV_METADATA_BLOCK *list, int *orientation);
int zovExifGetResolution(const ZOV_METADATA_BLOCK *list, int *xDpi, int *yDpi);
// Answers ZOV_EXIF_DATE_... bits. Each record may be null.
int zovExifGetDates(const ZOV_METADATA_BLOCK *list, tm *taken, tm *digitized, tm *modified);
int zovExifGetGpsPosition(
    const ZOV_METADATA_BLOCK *list, double *latitude, double *longitude, double *altitude = nullptr);
int zovExifGetInteropIndex(const ZOV_METADATA_BLOCK *list, char index[4]);
int zovExifGetIsoSpeed(const ZOV_METADATA_BLOCK *list, unsigned *iso);
int zovExifGetMakerName(const ZOV_METADATA_BLOCK *list, char **brand);
int zovExifGetThumbnailSize(const ZOV_METADATA_BLOCK *list, int *width, int *height);
// The text has no unit. `directories` holds ZOV_IFD_... bits.
char *zovExifGetTagText(const ZOV_METADATA_BLOCK *list, int directories, int tag);
bool zovExifGetTagValue(const ZOV_METADATA_BLOCK *list, int directories, int tag, void **data, int *size);

// The setters overwrite the tags that exist and add none.
int zovExifSetOrientation(ZOV_METADATA_BLOCK *list, int orientation);
int zovExifSetResolution(ZOV_METADATA_BLOCK *list, int xDpi, int yDpi);
int zovExifSetDates(ZOV_METADATA_BLOCK *list, const tm *taken, const tm *digitized, const tm *modified);
int zovExifSetImageSize(ZOV_METADATA_BLOCK *list, int width, int height);
// Marks the colours as sRGB. The interoperability directory, which may say otherwise, goes.
int zovExifSetSrgb(ZOV_METADATA_BLOCK *list);
// Non-zero when stored. A block without a thumbnail directory stays as it is.
int zovExifSetThumbnail(ZOV_METADATA_BLOCK **head, const void *jpeg, int length);
// With `more` the maker note and the interoperability directory go too.
void zovExifRemoveThumbnail(ZOV_METADATA_BLOCK *list, int more);
void zovExifStrip(ZOV_METADATA_BLOCK *list, int flags);

// All entries with labels and texts, for display; null without an EXIF block.
ZOV_EXIF *zovExifParse(const ZOV_METADATA_BLOCK *list);
void zovExifFree(ZOV_EXIF *exif);

// Labels in the interface language: UTF-8 lines "English label=translation".
void zovExifSetLabelFile(const char *path);
void zovExifLoadLabels();
void zovExifFreeLabels();

// ---- IPTC ----

struct ZOV_IPTC_DATASET {
    char *text; // null = absent
    int length;
};

struct ZOV_STRING_LIST {
    int count;
    char **items;
};

// IIM record 2. All zero is empty.
struct ZOV_IPTC {
    ZOV_IPTC_DATASET datasets[256];
    ZOV_STRING_LIST supplementalCategories; // 2:20
    ZOV_STRING_LIST keywords;               // 2:25
    ZOV_STRING_LIST contacts;               // 2:118
    ZOV_STRING_LIST locationNames;          // 2:27
    int utf8;
};

enum {
    ZOV_IPTC_MERGE_LISTS = 1,   // lists gain the file's items
    ZOV_IPTC_FILL_ABSENT = 2,   // an absent text is taken from the file
    ZOV_IPTC_KEEP_EXISTING = 4, // where both have a text, the file's wins
};

// Both zero the record first and answer 1 when there is IPTC data. Texts stay as stored.
int zovIptcRead(const ZOV_METADATA_BLOCK *list, ZOV_IPTC *iptc);
int zovIptcReadEx(const ZOV_METADATA_BLOCK *list, ZOV_IPTC *iptc, int codePage);
int zovIptcHasBlock(const ZOV_METADATA_BLOCK *list);
// The items of a list dataset come joined with ";". `utf8` may be null.
char *zovIptcGetDataset(const ZOV_METADATA_BLOCK *list, int dataset, int16_t *utf8);
void zovIptcSetDataset(ZOV_IPTC *iptc, int dataset, const char *text);
// The list that holds a repeatable dataset; null for all others.
ZOV_STRING_LIST *zovIptcList(ZOV_IPTC *iptc, int dataset);
const ZOV_STRING_LIST *zovIptcList(const ZOV_IPTC *iptc, int dataset);
void zovIptcMerge(ZOV_IPTC *target, const ZOV_IPTC *source);
void zovIptcMergeSelected(ZOV_IPTC *newValues, const ZOV_IPTC *fileValues, int flags);
// 0, or 1 for an empty record or no memory. The block's other resources are kept.
int zovIptcStoreBlock(ZOV_METADATA_BLOCK **head, const ZOV_IPTC *iptc);
// Some programs store a digest of the records. While it is right, readers trust the XMP packet; when it is not, the
// records have changed without XMP, and count for more. Without one, nobody knows.
bool zovIptcDigestIsCurrent(const ZOV_METADATA_BLOCK *list);
bool zovIptcDigestIsOutdated(const ZOV_METADATA_BLOCK *list);
// Adds none.
void zovIptcRenewDigest(ZOV_METADATA_BLOCK *list);
// Before the records change without an XMP packet that is there: gives the list one if it has none.
void zovIptcNoteDigest(ZOV_METADATA_BLOCK **head);
// Takes the IPTC data out of a list. The block's other resources are kept.
void zovIptcRemove(ZOV_METADATA_BLOCK **head);
void zovIptcFree(ZOV_IPTC *iptc);
const char *zovIptcGetDatasetName(int dataset);
void zovStringListAppend(char ***items, int *count, const char *text);
void zovStringListFree(char **items, int *count);

// ---- Writing metadata into JPEG, PNG, TIFF and WebP files; all answer a status ----

// `irb` is the data of a Photoshop resource block. What is null stays as the file has it.
int zovWriteIrbXmpToFile(const char *path, const void *irb, int irbSize, const void *xmp, int xmpSize);
int zovWriteXmpToFile(const char *path, const void *xmp, int size);
// A size of -1 means a zero-terminated packet. An empty record is refused with 1.
int zovWriteIptcXmpToFile(const char *path, const ZOV_IPTC *iptc, const void *xmp, int size);
// A null or empty text removes the comment.
int zovPngSetComment(const char *path, const char *text);

// ---- Coding in memory ----

// `length`: room in, size out. Answers 1 on success and 11 on failure.
int zovJpegEncodeToMemory(const void *pixels, int width, int height, int bytesPerLine, int bytesPerPixel, void *buffer,
    int *length, int quality);
int zovJpegDecodeFromMemory(
    const void *data, int size, void *pixels, int width, int height, int bytesPerLine, int bytesPerPixel);
// `length`: room in, size out. A quality below 2 is lossless. Answers a status.
int zovEncodeWebPToMemory(const void *pixels, int width, int height, int bytesPerLine, int bytesPerPixel, void *buffer,
    int *length, int quality, int *opaque);
int zovDecodeWebPFromMemory(const void *data, int size, void *pixels, int width, int height, int bytesPerLine);

// ---- Editing the segments of a JPEG file; all answer a status ----

// A null or empty text removes the comment.
int zovJpegSetComment(const char *path, const char *text);
// Each date may be null. An angle of 90, 180 or -90 turns the orientation tag, 1 to 8 is stored
// as the orientation, anything else leaves it.
int zovJpegSetExifDates(const char *path, const tm *taken, const tm *digitized, const tm *modified, int angle);
int zovJpegRotateExifThumbnail(const char *path, int angle);
// Replaces the EXIF thumbnail.
int zovJpegSetExif(const char *path, const void *thumbnail, int length);
// `xmp` begins with the name-space header. Without `irb` and `xmp` the resource block is removed;
// with `xmp` alone and an `app2Length` other than -1, the first APP2 segment that is neither a
// colour profile nor the multi-picture index.
int zovJpegWriteMetadata(
    const char *path, const void *irb, int irbSize, const void *xmp, int xmpLength, const void *app2, int app2Length);

enum {
    ZOV_CLEAN_EXIF = 0x01,
    ZOV_CLEAN_IPTC = 0x02,
    ZOV_CLEAN_ICC = 0x04,
    ZOV_CLEAN_THUMBNAIL = 0x08,
    ZOV_CLEAN_COMMENT = 0x10,
    ZOV_CLEAN_OTHER = 0x20,
    ZOV_CLEAN_XMP = 0x40,
    ZOV_CLEAN_GPS = 0x100,
    ZOV_CLEAN_OPTIMIZE = 0x800,
    ZOV_CLEAN_EVERYTHING = 223,
};

// Whether EXIF data say more than how the picture is to be shown. Programs that clean photos leave that, or write it
// anew. Also when they can't be read.
bool zovExifTells(const ZOV_METADATA_BLOCK *list);
// Removes the EXIF, IPTC, ICC and XMP blocks or the thumbnail from a list. A PNG file's texts go with EXIF. Answers 1.
int zovRemoveMetadata(ZOV_METADATA_BLOCK **head, int flags);

// ---- Lossless JPEG operations; all answer 1 on success and 0 on failure ----

enum {
    ZOV_JPEG_NONE = 0,
    ZOV_JPEG_ROTATE_90 = 1,
    ZOV_JPEG_ROTATE_180 = 2,
    ZOV_JPEG_ROTATE_270 = 3,
    ZOV_JPEG_FLIP_VERTICAL = 4,
    ZOV_JPEG_FLIP_HORIZONTAL = 5,
    ZOV_JPEG_UPRIGHT = 6, // by the EXIF orientation
    ZOV_JPEG_TRANSVERSE = 7,
    ZOV_JPEG_TRANSPOSE = 8,
};

enum {
    ZOV_JPEG_TRIM = 1,             // drop the partial blocks at edges that can't be mirrored
    ZOV_JPEG_FOLD_ORIENTATION = 2, // with the next: a rotation counts from the picture as shown
    ZOV_JPEG_RESET_ORIENTATION = 4,
    // Pictures behind the first are turned with it. Where they can't follow, as in a crop, a change
    // fails unless it may drop them.
    ZOV_JPEG_DROP_PICTURES = 8,
};

// A width or height of 0 means no crop. The crop's corner moves out to a block border.
int zovJpegLosslessTransform(const char *source, const char *target, unsigned x, unsigned y, unsigned width,
    unsigned height, int code, int flags);
int zovJpegTransform(const char *source, const char *target, int code, int flags);
int zovJpegTransformInPlace(const char *path, int code, int flags);
// `changeXmp` gets what XMP each picture of the file keeps, and answers false when the file is to stay as it is.
using ZovBlockChange = bool (*)(ZOV_METADATA_BLOCK **list);
int zovJpegCleanFile(const char *source, const char *target, int flags, ZovBlockChange changeXmp = nullptr);
int zovJpegCleanInPlace(const char *path, int flags, ZovBlockChange changeXmp = nullptr);
// For files that other tools can't clean: a copy of a JPEG XL file's pictures alone, without the data that give back
// the JPEG file that it was made of. 0 also for any other format.
int zovCopyPicturesOnly(const char *source, const char *target);
