// Statuses and the records that all parts of the image library share.
#pragma once

#include <cstddef>
#include <cstdint>

#define ZOV_VERSION_TEXT "7.221"

enum ZovStatus : int {
    ZOV_NO_SUCH_FORMAT = -1,
    ZOV_OK = 0,
    ZOV_NO_MEMORY = 1,
    ZOV_NOT_THIS_FORMAT = 2, // the next reader gets its turn
    ZOV_CANNOT_OPEN = 3,
    ZOV_READ_ERROR = 4, // also: the data end early
    ZOV_CANNOT_CREATE = 5,
    ZOV_WRITE_ERROR = 6,
    ZOV_TYPE_NOT_WRITABLE = 7, // also: a page beyond the declared count
    ZOV_NO_WRITER = 8,
    ZOV_BAD_DATA = 9, // the format is known, this variant is not
    ZOV_CORRUPT = 10,
    ZOV_CODEC_FAILED = 11,
    ZOV_NAME_TAKEN = 12,        // something has the name that may not go; the file is written under no other
    ZOV_RESULT_UNREADABLE = 13, // the new file doesn't open, so it doesn't get its name
    ZOV_ABORTED = 15,
    ZOV_BAD_ARGUMENT = 16,
    ZOV_TYPE_NOT_SUPPORTED = 17,
    ZOV_INFO_ONLY = 0xFFFF // between zovLoadBegin and the dispatch only
};

// A few English words for logs and command-line tools.
const char *zovGetStatusText(int status);

// Pixel types, named in memory order. Each is one bit, so they combine into masks.
constexpr uint16_t ZOV_BINARY = 1; // leftmost pixel in the highest bit, 1 = white
constexpr uint16_t ZOV_GREY = 2;   // level i of colorsUsed shows as i * 255 / (colorsUsed - 1)
constexpr uint16_t ZOV_COLORS = 4; // indices into colorMap
constexpr uint16_t ZOV_RGB = 16;
constexpr uint16_t ZOV_RGBA = 32; // alpha is never premultiplied
constexpr uint16_t ZOV_BGR = 64;
constexpr uint16_t ZOV_ABGR = 128;
constexpr uint16_t ZOV_BGRA = 256;
constexpr uint16_t ZOV_ARGB = 512;
constexpr uint16_t ZOV_CMYK = 1024; // 0 = no ink
constexpr uint16_t ZOV_ANY_3_BYTES = ZOV_RGB | ZOV_BGR;
constexpr uint16_t ZOV_ANY_ALPHA = ZOV_RGBA | ZOV_ABGR | ZOV_BGRA | ZOV_ARGB;
constexpr uint16_t ZOV_ANY_4_BYTES = ZOV_ANY_ALPHA | ZOV_CMYK;
constexpr uint16_t ZOV_TRUE_COLOR = ZOV_ANY_3_BYTES | ZOV_ANY_4_BYTES;

// Bits of an origin; 0 is top-left.
constexpr uint16_t ZOV_ORIGIN_RIGHT = 0x1;
constexpr uint16_t ZOV_ORIGIN_BOTTOM = 0x10;

enum ZovBlockType : int {
    ZOV_BLOCK_ICC_DESCRIPTION = -4, // the catalog's stand-in: a 32-bit 0 and the profile's name
    // These two stand in no list, but have a type when a format is asked what it has room for.
    ZOV_BLOCK_RESOLUTION = -2,
    ZOV_BLOCK_COMMENT = -1,
    ZOV_BLOCK_EXIF = 1,      // "Exif", 0, 0, then a TIFF structure
    ZOV_BLOCK_PHOTOSHOP = 2, // "Photoshop 3.0", 0, then 8BIM resources; IPTC is resource 0x0404
    ZOV_BLOCK_XMP = 3,       // the packet, without JPEG's name-space header
    ZOV_BLOCK_ICC = 4,
    ZOV_BLOCK_APP6 = 11,
    ZOV_BLOCK_ADOBE = 12,
    ZOV_BLOCK_EXTENDED_XMP = 50, // with its header
    ZOV_BLOCK_TEXT_PAIRS = 51,   // little-endian 32-bit count, then key, 0, value, 0 for each
    ZOV_BLOCK_MAKER_NOTES = 255
};

struct ZOV_METADATA_BLOCK {
    int32_t type;
    int32_t size;
    uint8_t *data; // may be null
    ZOV_METADATA_BLOCK *next;
};

struct ZOV_COLORMAP {
    uint8_t red[256];
    uint8_t green[256];
    uint8_t blue[256];
    uint8_t alpha[256];
    uint8_t hasAlpha;
    uint8_t spare[3];
};
static_assert(sizeof(ZOV_COLORMAP) == 1028, "the thumbnail database stores it as it is");

struct ZOV_BITMAP {
    int32_t width; // 0 = no image
    int32_t height;
    int32_t bytesPerLine;
    uint16_t type;
    uint16_t bytesPerPixel;
    uint16_t bitsPerComponent;
    uint16_t components;
    uint8_t dataNotOwned;
    uint8_t linePadding;
    uint16_t origin;
    int32_t xDpi; // 0 = unknown
    int32_t yDpi;
    int16_t colorsUsed;
    int16_t transparentIndex; // -1 = none
    ZOV_COLORMAP *colorMap;
    uint8_t *data;
    ZOV_METADATA_BLOCK *metadata;
    char *comment;
};

// As an argument, null or a side of 0 means the whole bitmap.
struct ZOV_RECT {
    int32_t x;
    int32_t y;
    int32_t width;
    int32_t height;
};

enum ZovColorModel : int {
    ZOV_MODEL_RGB = 0,
    ZOV_MODEL_CMY = 2,
    ZOV_MODEL_CMYK = 3,
    ZOV_MODEL_YCBCR = 4,
    ZOV_MODEL_YUV16 = 5,
    ZOV_MODEL_LAB = 6,
    ZOV_MODEL_LOGLUV = 7,
    ZOV_MODEL_LOGL = 8
};

enum ZovCompression : int {
    ZOV_COMPRESSION_NONE = 0,
    ZOV_COMPRESSION_RLE = 1,
    ZOV_COMPRESSION_LZW = 2,
    ZOV_COMPRESSION_JPEG = 3,
    ZOV_COMPRESSION_ZIP = 4,
    ZOV_COMPRESSION_SGI_RLE = 5,
    ZOV_COMPRESSION_CCITT_RLE = 6,
    ZOV_COMPRESSION_CCITT_G3 = 7,
    ZOV_COMPRESSION_CCITT_G3_2D = 8,
    ZOV_COMPRESSION_CCITT_G4 = 9,
    ZOV_COMPRESSION_WAVELET = 10,
    ZOV_COMPRESSION_LOSSLESS = 11,
    ZOV_COMPRESSION_BC1 = 12,
    ZOV_COMPRESSION_BC3 = 13,
    ZOV_COMPRESSION_OTHER = 255 // named by the reader's compressionText alone
};

// ZOV_FILEINFO::flags
constexpr uint32_t ZOV_INFO_FROM_THUMBNAIL = 0x1;
constexpr uint32_t ZOV_INFO_TURN_LEFT = 0x2;  // the pixels are still to be turned by -90 degrees
constexpr uint32_t ZOV_INFO_TURN_RIGHT = 0x4; // ... by +90 degrees
constexpr uint32_t ZOV_INFO_ORIENTATION_APPLIED = 0x10;
constexpr uint32_t ZOV_INFO_FRAMES_UNCOUNTED = 0x20; // animated, with an image count of 1
constexpr uint32_t ZOV_INFO_PREVIEW_ONLY = 0x40;     // a camera raw file whose data nobody can develop yet
constexpr uint32_t ZOV_INFO_GUESSED = 0x80;          // by the file's length, without any mark in it
constexpr uint32_t ZOV_INFO_DAMAGED = 0x100;         // a part of the picture could not be read
// The disk refused the file or broke off, or the caller stopped. It is told beside an error, too, since nothing follows
// from that: the next time all may be well.
constexpr uint32_t ZOV_INFO_UNREAD = 0x200;
constexpr uint32_t ZOV_INFO_SIDECAR_MERGED = 0x8000000;

// ZOV_FILEINFO::holds: what the file has beyond the pictures that a load delivers. Whoever lets a
// picture take a file's place would lose it. Depth, colour model and image count tell the rest.
constexpr uint32_t ZOV_HOLDS_RAW = 0x1;      // a sensor's data
constexpr uint32_t ZOV_HOLDS_DOCUMENT = 0x2; // text, vectors or settings, of which the picture is a rendering
constexpr uint32_t ZOV_HOLDS_LAYERS = 0x4;
constexpr uint32_t ZOV_HOLDS_CHANNELS = 0x8;    // besides the colours and their transparency
constexpr uint32_t ZOV_HOLDS_PICTURES = 0x10;   // that no image index reaches: a gain map, a film, a depth map
constexpr uint32_t ZOV_HOLDS_NO_MORE = 0x20;    // than stands here. Without it nobody vouches for the rest of the file.
constexpr uint32_t ZOV_HOLDS_PATHS = 0x40;      // clipping paths, which are among the blocks until the pixels move
constexpr uint32_t ZOV_HOLDS_DATA = 0x80;       // metadata that no block carries, as notes of other programs
constexpr uint32_t ZOV_CODED_WITH_LOSS = 0x100; // the pixels have been through a lossy code already
constexpr uint32_t ZOV_HOLDS_TIMES = 0x200;     // when each frame is shown, which no picture of one can tell

// ZOV_FILEINFO::jpegFlags
constexpr uint32_t ZOV_JPEG_PROGRESSIVE = 0x8;

// What the file is, whatever became of its pixels while loading.
struct ZOV_FILEINFO {
    int64_t fileSize;
    int16_t formatIndex; // -1 = unknown
    uint16_t origin;
    int32_t width; // 0 = no image
    int32_t height;
    uint16_t bitsPerComponent;
    uint16_t components;
    int32_t bytesPerLine;
    int16_t planes;
    int16_t bitCount;
    int16_t xDpi; // 0 = unknown, -1 = none
    int16_t yDpi;
    uint16_t colorModel;
    uint16_t compression;
    int32_t imageCount;
    char formatName[64];
    char compressionText[32];
    char *comment;
    int32_t infoCount;
    char **infoTexts; // "name: value"
    ZOV_METADATA_BLOCK *metadata;
    uint32_t flags;
    uint32_t holds;
    int32_t readerOrientation;
    int32_t selectedImage;
    uint32_t jpegFlags;
    int16_t jpegSubsampling; // 0 = 2x2, 1 = 2x1, 2 = 1x1, 3 = 1x2
    int16_t jpegQuality;     // an estimate; 0 = none
};

// Told the lines done and in all, on the caller's own thread; a non-zero answer stops the work.
using ZOV_PROGRESS = int (*)(int current, int total, void *data);
