// Animations of the program Autodesk Animator. Later frames only tell what changes.
#include "libzov/formats/common/animation.h"
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <vector>

namespace {

// open comes first, then nextFrame once for each frame in order. pixels and palette carry over
// between frames, since a frame may change only part of them; a skipped frame would leave a wrong
// picture.
class FliMovie {
public:
    int open(ZOV_STREAM *source);
    // False at the end of the movie.
    bool nextFrame();

    int frames = 0, width = 0, height = 0, delay = 0;
    bool isCut = false; // a frame was longer than the file
    std::vector<uint8_t> pixels;
    uint8_t palette[256][3] = {};

private:
    void decodeChunk(int type, ByteReader in);
    void readColors(ByteReader in, int highest);
    void readWordDelta(ByteReader in);
    void readByteDelta(ByteReader in);
    void readRuns(ByteReader in);

    ZOV_STREAM *stream = nullptr;
    // Start of the next frame. nextFrame seeks to it each time, so others may move the stream
    // between calls.
    int64_t offset = 0;
    int clearsLeft = 0; // one is all that a frame needs
};

} // namespace

int FliMovie::open(ZOV_STREAM *source)
{
    constexpr int headerSize = 128;
    stream = source;
    uint8_t bytes[headerSize];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    in.skip(4);
    const int magic = in.le16();
    if (magic != 0xAF11 && magic != 0xAF12)
        return ZOV_NOT_THIS_FORMAT;
    frames = in.le16();
    width = in.le16();
    height = in.le16();
    in.skip(4);
    // Read as signed, so values up to 9 and those with the top bit set give 60.
    const auto speed = int32_t(in.le32());
    delay = speed < 10 ? 60 : speed;
    if (in.size() != headerSize)
        return ZOV_READ_ERROR;
    if (!width || !height)
        return ZOV_NOT_THIS_FORMAT;
    // No chunk gives more than 64 pixels a byte, and the films are small.
    if (int64_t(width) * height > (16 << 20) + 64 * stream->size)
        return ZOV_CORRUPT;
    offset = headerSize;
    return ZOV_OK;
}

bool FliMovie::nextFrame()
{
    constexpr int frameHeader = 16, chunkHeader = 6, prefix = 0xF100;
    // The first call makes a picture of zeros, even if no frame follows; later calls leave the
    // pixels as they are.
    pixels.resize(size_t(width) * height);
    while (offset + frameHeader <= stream->size && zovSeek(stream, offset)) {
        const uint32_t size = zovReadLongLE(stream);
        const int type = zovReadWordLE(stream), chunks = zovReadWordLE(stream);
        if (size < frameHeader)
            return false;
        zovSkip(stream, 8);
        ZovBuffer data;
        // The stated size moves the offset before the chunks are decoded, so damage inside them
        // does not shift the next frame. Sizes under 16 end the movie above; a prefix of size 0
        // would otherwise be read again without end.
        offset += size;
        if (type == prefix)
            continue;
        // A last byte that only fills up is often missing.
        isCut = size - frameHeader > zovBytesLeft(stream) + 1;
        if (zovReadBlock(stream, uint64_t(std::min<int64_t>(size - frameHeader, zovBytesLeft(stream))), &data))
            return false;
        ByteReader in(data.data(), data.size());
        // After four black chunks further ones in the same frame do nothing, which bounds the work
        // if a frame lists thousands.
        clearsLeft = 4;
        for (int i = 0; i < chunks && in.left() >= chunkHeader; ++i) {
            const uint32_t length = in.le32();
            const int chunkType = in.le16();
            // A length under 6 cannot include its own header, so such a chunk gets all the rest of
            // the frame; a length of 10 gives 4 bytes.
            const size_t left = in.left();
            // Some programs count neither the padding nor the header.
            decodeChunk(
                chunkType, in.sub(std::min<uint64_t>(length < chunkHeader ? left : length - chunkHeader, left)));
        }
        return true;
    }
    return false;
}

void FliMovie::decodeChunk(int type, ByteReader in)
{
    enum { colors256 = 4, wordDelta = 7, colors64 = 11, byteDelta = 12, black = 13, runs = 15, copy = 16 };
    switch (type) {
    case colors256:
        return readColors(in, 255);
    case colors64:
        return readColors(in, 63);
    case wordDelta:
        return readWordDelta(in);
    case byteDelta:
        return readByteDelta(in);
    case runs:
        return readRuns(in);
    case black:
        if (clearsLeft-- > 0)
            std::fill(pixels.begin(), pixels.end(), uint8_t(0));
        break;
    case copy:
        in.read(pixels.data(), std::min(pixels.size(), in.left()));
        break;
    }
}

// Each packet tells how many entries to pass over and how many to set, 0 standing for 256, and
// index runs on across packets. Levels are stretched to 255: with highest 63, 32 becomes 129, and
// anything above 63 is held at 255. Entries past 255 are read but not stored.
void FliMovie::readColors(ByteReader in, int highest)
{
    int index = 0;
    for (int packets = in.le16(); packets > 0 && !in.atEnd(); --packets) {
        index += in.u8();
        const int count = in.u8();
        for (int i = 0; i < (count ? count : 256); ++i, ++index) {
            for (int channel = 0; channel < 3; ++channel) {
                const int level = in.u8();
                if (index < 256 && in.ok())
                    palette[index][channel] = uint8_t(std::min(level * 255 / highest, 255));
            }
        }
    }
}

void FliMovie::readWordDelta(ByteReader in)
{
    int y = 0;
    for (int lines = in.le16(); lines > 0 && !in.atEnd(); --lines, ++y) {
        int packets = in.le16();
        // Words with the top bit set come before the packet count. With the next bit also set they
        // skip lines, 0xFFFE giving 2; otherwise their low byte is the line's last pixel, which
        // pairs alone would miss at an odd width.
        for (; packets & 0x8000 && in.ok(); packets = in.le16()) {
            if (packets & 0x4000)
                y += 0x10000 - packets;
            else if (y < height)
                pixels[size_t(y) * width + width - 1] = uint8_t(packets);
        }
        // The skips can lead past the picture, so y is checked before row is formed.
        if (y >= height)
            return;
        uint8_t *row = pixels.data() + size_t(y) * width;
        for (int x = 0; packets > 0 && !in.atEnd(); --packets) {
            x += in.u8();
            // A count of 3 takes six bytes as they are, -3 repeats one pair three times. Bytes
            // beyond the width are still read, so that the next packet starts in its place.
            const int count = int8_t(in.u8());
            uint8_t pair[2] = {};
            if (count < 0)
                in.read(pair, 2);
            for (int i = 0; i < 2 * std::abs(count); ++i, ++x) {
                const uint8_t value = count < 0 ? pair[i % 2] : in.u8();
                if (x < width)
                    row[x] = value;
            }
        }
    }
}

void FliMovie::readByteDelta(ByteReader in)
{
    int y = in.le16();
    for (int lines = in.le16(); lines > 0 && y < height && !in.atEnd(); --lines, ++y) {
        uint8_t *row = pixels.data() + size_t(y) * width;
        int x = 0;
        for (int packets = in.u8(); packets > 0 && !in.atEnd(); --packets) {
            x += in.u8();
            const int count = int8_t(in.u8());
            // As in readWordDelta a negative count repeats, here a single byte; in readRuns the
            // signs mean the opposite.
            const uint8_t repeated = count < 0 ? in.u8() : 0;
            for (int i = 0; i < std::abs(count); ++i, ++x) {
                const uint8_t value = count < 0 ? repeated : in.u8();
                if (x < width)
                    row[x] = value;
            }
        }
    }
}

void FliMovie::readRuns(ByteReader in)
{
    for (int y = 0; y < height && !in.atEnd(); ++y) {
        uint8_t *row = pixels.data() + size_t(y) * width;
        // The byte passed over is the line's packet count; reaching the width ends the line
        // instead.
        in.skip(1);
        for (int x = 0; x < width && !in.atEnd();) {
            // Cutting count to the rest of the line keeps both branches inside row: a code of 5
            // with 3 pixels left fills 3.
            const int code = int8_t(in.u8()), count = std::min(std::abs(code), width - x);
            if (code > 0)
                std::fill_n(row + x, count, in.u8());
            else
                in.read(row + x, std::min<size_t>(size_t(count), in.left()));
            x += count;
        }
    }
}

static int putFrame(ZOV_LOAD_CONTEXT *ctx, const FliMovie &movie)
{
    ZOV_IMAGE_HEADER header = zovImageHeader(movie.width, movie.height, 8, "FLI movie");
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status
        = zovLoadPutBlock(ctx, movie.pixels.data(), size_t(movie.width), 0, 0, movie.height, 0, movie.width);
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, movie.palette);
    return status;
}

static int zovLoadFli(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    FliMovie movie;
    if (int status = movie.open(stream))
        return status;
    zovSetFrames(ctx, movie.frames);
    if (ctx->infoOnly)
        return putFrame(ctx, movie);
    int index = -1;
    // The frames before the wanted one must be decoded too, as later ones build on them:
    // imageIndex 2 takes three calls.
    while (index < ctx->imageIndex && movie.nextFrame())
        ++index;
    const int status = putFrame(ctx, movie);
    // A movie that ends too soon still gives its last picture, along with the read error.
    return !status && (index < ctx->imageIndex || movie.isCut) ? int(ZOV_READ_ERROR) : status;
}

static int sendFrames(ZOV_STREAM *stream, ZovFrameSender *sender)
{
    FliMovie movie;
    if (int status = movie.open(stream))
        return status;
    // The file ends with a frame that leads back to the first.
    for (int i = 0; i < std::max(movie.frames, 1) && movie.nextFrame(); ++i) {
        ZovScopedBitmap frame;
        // The reader ignores the stream and hands over what nextFrame has just decoded.
        const auto read = [&movie](ZOV_STREAM *, ZOV_LOAD_CONTEXT *ctx) { return putFrame(ctx, movie); };
        if (int status = zovLoadWithReader(stream, read, &frame, nullptr))
            return status;
        // A frame whose colours are all grey would be of another type.
        if (int status = zovChangeColorDepth(&frame, nullptr, ZOV_TO_RGB))
            return status;
        if (int status = sender->add(frame, movie.delay))
            return status;
    }
    return ZOV_OK;
}

int zovLoadAnimationFli(const char *path, const ZovFrameSink &sink)
{
    return zovLoadFrames(path, sink, sendFrames);
}

static const ZOV_FORMAT rows[] = {
    { "fli", "Autodesk Animator", "fli,flc", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadFli },
};
static const ZovFormatFamily family(rows);
