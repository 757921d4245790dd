// Standard pictures inside the files of other programs: finding them, and handing them to their readers.
#pragma once

#include "libzov/core/zovcodec.h"

#include <initializer_list>

enum class ZovPictureKind { Jpeg, Png, Gif, Bmp, Tiff, Targa, Pict };

// Reads the picture that begins there. Only its own first image counts: the index that was asked
// for and the number of images stay those of the whole file.
int zovReadPictureAt(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZovPictureKind kind, int64_t offset,
    const char *description, int origin = 0);
// The same for a picture that had to be put together first.
int zovReadPictureIn(
    const void *data, size_t size, ZOV_LOAD_CONTEXT *ctx, ZovPictureKind kind, const char *description);

// What a picture is found by, and how far behind its beginning that stands.
struct ZovPictureMark {
    constexpr ZovPictureMark(ZovPictureKind kind, std::string_view text, int distance = 0)
        : kind(kind)
        , distance(distance)
        , length(int(text.size()))
        , mask(length == 4 ? 0xFFFFFFFF : (1u << 8 * length) - 1)
    {
        for (const char c : text)
            value = value << 8 | uint8_t(c);
    }

    ZovPictureKind kind;
    int distance;
    int length; // at most 4
    uint32_t mask;
    uint32_t value = 0;
};

inline constexpr ZovPictureMark ZOV_JFIF_MARK(ZovPictureKind::Jpeg, "JFIF", 6);
inline constexpr ZovPictureMark ZOV_JPEG_MARK(ZovPictureKind::Jpeg, "\xFF\xD8\xFF\xE0");
inline constexpr ZovPictureMark ZOV_PNG_MARK(ZovPictureKind::Png, "\x89PNG");
inline constexpr ZovPictureMark ZOV_GIF_MARK(ZovPictureKind::Gif, "GIF8");
inline constexpr ZovPictureMark ZOV_BMP_MARK(ZovPictureKind::Bmp, "BM");

struct ZovFoundPicture {
    ZovPictureKind kind;
    int64_t offset;
};

using ZovPictureMarks = std::initializer_list<ZovPictureMark>;

// Looks through at most `length` bytes from `start` on. `found` answers whether to go on.
void zovFindPictures(ZOV_STREAM *stream, int64_t start, int64_t length, ZovPictureMarks marks,
    const std::function<bool(const ZovFoundPicture &)> &found);
// The first one; false when there is none.
bool zovFindPicture(ZOV_STREAM *stream, int64_t start, int64_t length, ZovPictureMarks marks, ZovFoundPicture *picture);

// Counts the pictures from `start` on and reads the one that was asked for. A reduced load may
// stop counting there.
enum class ZovCounting { All, UpToTheWanted };
int zovReadWantedPicture(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int64_t start, ZovPictureMarks marks,
    const char *description, const char *noneMessage, ZovCounting counting = ZovCounting::All);

inline bool zovIsReducedLoad(const ZOV_LOAD_CONTEXT *ctx)
{
    return ctx->requestedWidth > 0;
}

// Whether these bytes stand at the offset. The stream is left behind them.
bool zovHasBytesAt(ZOV_STREAM *stream, int64_t offset, std::string_view bytes);

// Where the text stands from the offset on, or -1.
int64_t zovFindText(ZOV_STREAM *stream, int64_t start, std::string_view text);
