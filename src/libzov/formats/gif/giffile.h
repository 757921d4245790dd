// A GIF file taken apart. JIF files have the same structure, with deflated pixels in place of LZW.
#pragma once

#include "libzov/core/zovcodec.h"
#include "libzov/formats/common/animation.h"
#include "libzov/formats/sharedreaders.h"

#include <array>
#include <string>

enum class GifKind { Gif, Jif };

constexpr int longestJifSide = 15999;

struct GifPalette {
    int bits = 0; // 0 = none
    std::array<uint8_t, 3 * 256> colors = {};
};

struct GifImage {
    bool isInterlaced() const { return place.flags & 0x40; }

    ZOV_GIF_SCREEN place;
    GifPalette palette; // its own, or the file's
    int transparentIndex = -1;
    int delay = 0; // milliseconds
    ZovAnimationCanvas::Dispose dispose = ZovAnimationCanvas::Dispose::Keep;
    int64_t dataOffset;
};

struct GifFile {
    GifKind kind;
    int width, height, background;
    std::vector<GifImage> images; // the first ones, at least one
    int imageCount = 0;           // of all images
    std::vector<std::string> comments;
    std::string xmp;
    int64_t unknownBytes = 0; // in extensions
    bool hasEnd = false;
};

// XMP stands in a GIF file as plain text, not in blocks. Whoever skips blocks jumps from the text into this
// countdown, and from any place of it to its end.
constexpr std::string_view gifXmpLabel = "\x0BXMP DataXMP";
constexpr int gifXmpTrailerSize = 258;

// The 28 bytes that stand in place of GIF's signature in an HRU file.
constexpr char hruSignature[] = "5KP51]*grr\x80\x83\x85"
                                "cz}kCjUISdOQa0\r";

// Ends behind the file's last block.
int zovParseGif(ZOV_STREAM *stream, GifKind kind, size_t keptImages, GifFile *file);
GifPalette zovReadGifPalette(ZOV_STREAM *stream, int flags);

// The lines in the order in which they are stored.
std::vector<int> zovGifLineOrder(int height, bool interlaced);

int zovWriteGif(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx);
bool zovStoresInGif(const ZOV_METADATA_BLOCK &block);
int zovWriteHru(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx);
int zovWriteJif(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx);
