// The reader protocol. A reader tests the file (ZOV_NOT_THIS_FORMAT until its signature has
// matched), fills a header, calls zovLoadBegin, puts its lines and calls zovLoadEnd, also after a
// short read. Statuses of these calls are handed back unchanged. What the context holds is freed
// by the dispatch on every path.
#pragma once

#include "libzov/core/account.h"
#include "libzov/core/layout.h"
#include "libzov/core/zovfile.h"

#include <functional>

constexpr int ZOV_MAX_SIDE = 599999;

struct ZOV_IMAGE_HEADER {
    uint32_t flags; // ZOV_LINE_...
    int16_t origin; // of the lines as they are put
    int32_t maxLinesPerPut;
    int32_t width;
    int32_t height;
    // A pixel has planes * bitCount * max(components, 1) bits, at most 32. So RGB is one plane of
    // 24 bits, one plane of three 8-bit components, or three planes of 8 bits. Two 8-bit channels
    // are grey and alpha.
    int16_t planes;
    int16_t bitCount;
    int16_t components;
    int32_t bytesPerPlane; // of one line; left at 0, it becomes the least that holds the line
    int32_t xDpi;
    int32_t yDpi;
    // The file's own geometry, where the lines are smaller or shallower; used when fileWidth is set
    int32_t fileWidth;
    int32_t fileHeight;
    int32_t fileBytesPerLine;
    int16_t fileBitsPerSample;
    int16_t fileSamples;
    int16_t compression;
    // For the file information. The pixels are converted only by the flags for CMYK and Lab (with
    // ZOV_MODEL_CMY: three inks); YCbCr lines need `linesAreYCbCr`.
    int16_t colorModel;
    bool linesAreYCbCr; // full range, as in JPEG
    int16_t transparentIndex;
    char description[64]; // left empty, it becomes the format table's
    char compressionText[32];
    uint8_t *lineBuffer; // set by zovLoadBegin: maxLinesPerPut zeroed lines and 1024 spare bytes
};

struct ZovLoadState;

struct ZOV_LOAD_CONTEXT {
    ZOV_LOAD_PARAMS params;
    bool infoOnly;
    int32_t imageIndex; // the image asked for
    int32_t imageCount; // the reader's to set, before or after zovLoadBegin
    char message[41];
    int32_t thumbnailMode;  // embedded thumbnails: 0 never, 1 may serve, 2 and they set the box
    int32_t requestedWidth; // the box of a reduced load, else 0; see zovGetReducedSize
    int32_t requestedHeight;
    uint8_t *lineBuffer;

    // Filled by the calls below. A reader sets only flags, holds, selectedImage and the JPEG fields
    // of `info`, which zovLoadBegin leaves alone. What it leaves out of the file stands in `holds` and in `account`:
    // files are saved over and deleted by that.
    ZOV_IMAGE_HEADER header;
    ZOV_BITMAP bitmap;
    ZOV_FILEINFO info;
    ZovAccount account;
    ZOV_METADATA_BLOCK *metadata;
    char *comment;
    ZovLoadState *state;
};

// Whether packed data may unfold to that much. Only newer codecs say more with a byte.
constexpr bool zovMayUnfoldTo(int64_t bytes, int64_t fileSize)
{
    constexpr int64_t alwaysPlausible = 64 << 20, mostPerByte = 4096;
    return bytes <= alwaysPlausible + mostPerByte * fileSize;
}

void zovInitImageHeader(ZOV_IMAGE_HEADER *header);
// Null leaves the description as it is.
void zovSetDescription(ZOV_IMAGE_HEADER *header, const char *description);
// Keeps the message for the user and answers ZOV_BAD_DATA.
int zovLoadRefuse(ZOV_LOAD_CONTEXT *ctx, const char *message);
// The size that a reduced load ends with; false, and the size itself, when nothing is to be
// reduced. A reader that can decode smaller stays at or above it.
bool zovGetReducedSize(const ZOV_LOAD_CONTEXT *ctx, int width, int height, int *reducedWidth, int *reducedHeight);

// ZOV_INFO_ONLY when no pixels are wanted, so metadata have to be added before. A second call
// drops the pixels of the first.
int zovLoadBegin(ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header);
// Converts lines of the line buffer. Line -1 means after those put so far. This and the next
// answer ZOV_ABORTED once the caller has asked to stop.
int zovLoadPutLines(ZOV_LOAD_CONTEXT *ctx, int plane, int line, int count);
// The same from the reader's own memory, lines `stride` apart; of a tile, they begin at pixel `x`. What lies
// outside the image is dropped. Several threads may put different pixels at once (bit planes and 1-bit tiles
// that share a byte count as the same pixels).
int zovLoadPutBlock(
    ZOV_LOAD_CONTEXT *ctx, const uint8_t *lines, size_t stride, int plane, int line, int count, int x, int width);
// For readers that fill the rows themselves, from any thread: `count` more lines are done.
// With 0 it only asks whether to go on.
int zovLoadProgress(ZOV_LOAD_CONTEXT *ctx, int count);
// The bitmap's own memory for a line, to decode into without a copy. Null when the declared lines
// need converting, which holds for all lines alike; it is there for one plane of 1, 8, 24 or 32
// bits in natural order (CMYK, Lab and YCbCr too), top-down or bottom-up. Top-down lines are
// ctx->bitmap.bytesPerLine apart, and no byte beyond that may be written.
uint8_t *zovLoadDirectRow(ZOV_LOAD_CONTEXT *ctx, int line);
// The palette has an entry for every value of the declared depth. Components of more than 8 bits
// are words in machine order.
void zovLoadEnd(ZOV_LOAD_CONTEXT *ctx, unsigned paletteFlags = 0, int paletteBits = 8, const void *palette = nullptr);

// Puts all lines, uncompressed, from the current position.
int zovReadRawLines(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const ZOV_IMAGE_HEADER *header);
// The last run is written whole: `target` needs 128 bytes beyond `length`.
int zovPackBitsDecode(ZOV_STREAM *stream, uint8_t *target, int length);
// Groups of Cb, Y0, Cr, Y1 in studio range.
void zovYuv422ToRgb(const uint8_t *in, uint8_t *out, int pixels);
// Full range
void zovYuvToRgbPixel(uint8_t *pixel, int y, int u, int v);

// Each of these does nothing unless the load's flags ask for its kind. Length 0 means up to the
// text's terminator.
void zovAddComment(ZOV_LOAD_CONTEXT *ctx, const char *text, int length = 0);
void zovReadComment(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int length);
void zovAddInfoText(ZOV_LOAD_CONTEXT *ctx, const char *name, const char *text, int length = 0);
void zovAddInfoInt(ZOV_LOAD_CONTEXT *ctx, const char *name, int value);
void zovAddInfoDouble(ZOV_LOAD_CONTEXT *ctx, const char *name, double value);
// ICC data join an existing ICC block, and are also taken when only the profile flags need them.
void zovAddMetadataBlock(ZOV_LOAD_CONTEXT *ctx, int type, const void *data, size_t size);
bool zovLoadWantsBlock(const ZOV_LOAD_CONTEXT *ctx, int type);

using ZOV_LOAD_FUNCTION = int (*)(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx);
using ZovReader = std::function<int(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)>;

// A whole load by one reader from the stream's current position, for pictures inside other files.
// Null parameters mean the defaults.
int zovLoadWithReader(ZOV_STREAM *stream, const ZovReader &reader, ZOV_BITMAP *bitmap, const ZOV_LOAD_PARAMS *params,
    ZOV_FILEINFO *info = nullptr);
