// What the readers and writers over a codec library share. Such a library wants the whole picture
// at once, as interleaved 8-bit channels: grey (1), grey and alpha (2), RGB (3) or RGBA (4).
#pragma once

#include "libzov/core/codeclibrary.h"
#include "libzov/core/zovcodec.h"

#include <functional>
#include <string>
#include <string_view>
#include <vector>

// Holds an object of a codec library together with the function that frees it.
template <typename Object, typename Release>
std::unique_ptr<Object, Release> zovOwned(Object *object, Release release)
{
    return { object, release };
}

inline const uint8_t *zovBytesOf(std::string_view bytes)
{
    return reinterpret_cast<const uint8_t *>(bytes.data());
}

// Up to `count` bytes; the position stays.
std::string zovPeek(ZOV_STREAM *stream, size_t count);
// For files of the ISO base media family: the main brand or a compatible one is in the list.
bool zovHasBrand(ZOV_STREAM *stream, std::initializer_list<std::string_view> brands);

// The threads that a codec may use; 1 where the caller has switched parallel work off.
int zovCodecThreads(int64_t width, int64_t height);
// Asked before a codec takes memory for a size that the file claims, and before such a file is written.
bool zovCodecSizeIsSane(int64_t width, int64_t height);

// Asked before a codec takes so many bytes for each pixel, beside the picture itself. Where there is less memory, the
// system would end the program.
bool zovCodecHasRoom(int64_t width, int64_t height, int bytesPerPixel);

ZOV_IMAGE_HEADER zovCodecHeader(int width, int height, int channels, int fileBits, int compression);
// Takes a TIFF structure with up to a few bytes of any container's prefix.
void zovAddExifStructure(ZOV_LOAD_CONTEXT *ctx, const void *data, size_t size);
// Puts all declared lines and ends the load.
int zovPutPicture(ZOV_LOAD_CONTEXT *ctx, const uint8_t *lines, size_t stride);
void zovUnpremultiplyRow(uint8_t *pixels, int width, int channels);

// A name for codecs that open their input themselves: the stream's own file, or a temporary copy
// of what is left of the stream.
class ZovNamedInput {
public:
    ZovNamedInput() = default;
    ZovNamedInput(const ZovNamedInput &) = delete;
    ZovNamedInput &operator=(const ZovNamedInput &) = delete;
    ~ZovNamedInput();

    int open(ZOV_STREAM *stream);
    const char *path() const { return name.c_str(); }

private:
    std::string name;
    bool isCopy = false;
};

// What a coder writes to a stream
int zovCollect(const std::function<int(ZOV_STREAM *)> &write, std::vector<uint8_t> *coded);

// The blocks that a save is to store; empty where there is none.
struct ZovKeptBlocks {
    explicit ZovKeptBlocks(const ZOV_SAVE_CONTEXT *ctx);

    std::string_view exif; // the TIFF structure alone
    std::string_view xmp;
    std::string_view icc;
    int orientation = 1; // as that EXIF tells it
};

// The picture of a save, without a copy where the bitmap has the layout already.
class ZovSavePixels {
public:
    // With 0 channels: as many as the picture needs.
    int take(ZOV_SAVE_CONTEXT *ctx, int wantedChannels = 0);
    const uint8_t *row(int line) const { return data + line * stride; }

    const uint8_t *data = nullptr;
    size_t stride = 0;
    int channels = 0;

private:
    ZovBuffer copy;
};

// A format's `save` through a codec library. `write` gets the picture and the opened file.
template <typename Library, int (*write)(const Library &, const ZovSavePixels &, ZOV_SAVE_CONTEXT *, ZOV_STREAM *)>
int zovSaveWithCodec(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    const Library *codec = zovCodec<Library>();
    if (!codec)
        return ZOV_CODEC_FAILED;
    const ZovStreamPtr out(zovOpenStream(source, ZOV_STREAM_WRITE));
    if (!out)
        return ZOV_CANNOT_CREATE;
    ZovSavePixels pixels;
    const int status = pixels.take(ctx);
    return status ? status : write(*codec, pixels, ctx, out.get());
}

int zovWriteWholeFile(ZOV_SOURCE *source, const void *data, size_t size);
