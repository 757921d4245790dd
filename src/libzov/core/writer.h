// The writer protocol. A writer opens its source with ZOV_STREAM_WRITE, asks for a layout with
// zovSaveBegin, gets its lines and calls zovSaveEnd. The bytes go to a new file beside the target.
// The dispatch notices failed writes and a stop by the caller even where the writer does not, and
// frees what the context holds on every path.
#pragma once

#include "libzov/core/layout.h"
#include "libzov/core/stream.h"
#include "libzov/core/zovfile.h"

struct ZOV_SAVE_HEADER {
    uint32_t flags; // ZOV_LINE_...
    int16_t origin; // ZOV_ORIGIN_BOTTOM: line 0 is the last line of the picture
    int32_t linesPerGet;
    int16_t planes; // this and the next three as in ZOV_IMAGE_HEADER
    int16_t bitCount;
    int16_t components;
    int32_t bytesPerPlane;
    // With either of these two set, grey comes as level indices and not scaled to bitCount.
    uint32_t paletteFlags;
    int16_t paletteBits;
    char description[64];
    uint8_t *lineBuffer; // set by zovSaveBegin
    // Set by zovSaveBegin unless the source is true colour: 256 entries, black beyond the colours
    // used. The planes of a planar palette are 2^(planes * bitCount) entries long.
    uint8_t *palette;
};

struct ZovSaveState;

struct ZOV_SAVE_CONTEXT {
    int32_t sourceType; // ZOV_BINARY, ZOV_GREY, ZOV_COLORS or ZOV_TRUE_COLOR
    bool isCmyk;
    int32_t bitsPerPixel; // 1, 8, 24 (CMYK too), or 32 with alpha
    int32_t width;
    int32_t height;
    int32_t colorsUsed;
    int32_t xDpi;
    int32_t yDpi;
    int32_t transparentIndex;
    bool paletteHasAlpha;
    int32_t bitsPerComponent;
    int32_t components;
    const ZOV_COLORMAP *colorMap;
    const ZOV_METADATA_BLOCK *metadata; // this and the comment: what the format's row has room for and the caller keeps
    const char *comment;
    ZOV_SAVE_PARAMS params;
    int32_t formatIndex;
    bool aborted;
    ZovSaveState *state;
};

void zovInitSaveHeader(ZOV_SAVE_HEADER *header);
int zovSaveBegin(ZOV_SAVE_CONTEXT *ctx, ZOV_SAVE_HEADER *header);
// Fills the line buffer, lines planes * bytesPerPlane apart. Line -1 means the next. The lines
// are delivered even with the answer ZOV_ABORTED.
int zovSaveGetLines(ZOV_SAVE_CONTEXT *ctx, int line, int count);
// One line into the writer's own memory; several threads may do that at once.
void zovSaveCopyLine(const ZOV_SAVE_CONTEXT *ctx, int line, uint8_t *target);
// The bitmap's own memory for a line, or null (for all lines alike) when it needs converting.
const uint8_t *zovSaveDirectRow(const ZOV_SAVE_CONTEXT *ctx, int line);
// For writers that use the two calls above, on the thread of the save: `count` more lines are done.
int zovSaveProgress(ZOV_SAVE_CONTEXT *ctx, int count);
void zovSaveEnd(ZOV_SAVE_CONTEXT *ctx);

int zovPackBitsEncode(ZOV_STREAM *stream, const uint8_t *row, int length, int *coded);
