// JPEG XL through libjxl. The decoder applies the orientation and composes the frames.
#include "libzov/core/filereplacement.h"
#include "libzov/core/parallel.h"
#include "libzov/formats/codecs/boxes.h"
#include "libzov/formats/codecs/codecsupport.h"
#include "libzov/formats/common/animation.h"
#include "platform/quietlibraries.h"

#include <jxl/decode.h>
#include <jxl/encode.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>
#include <type_traits>
#include <utility>
#include <vector>

namespace {

constexpr char libraryName[] = "jxl";
const std::initializer_list<std::string_view> ownBoxes
    = { "JXL ", "ftyp", "jxlc", "jxlp", "jxll", "jxli", "jbrd", "Exif", "xml ", "brob" };

struct Jxl : ZovCodecLibrary {
    Jxl()
        : ZovCodecLibrary(libraryName)
    {
    }
    ZOV_IMPORT(JxlDecoderCreate);
    ZOV_IMPORT(JxlDecoderDestroy);
    ZOV_IMPORT(JxlDecoderSubscribeEvents);
    ZOV_IMPORT(JxlDecoderSetParallelRunner);
    ZOV_IMPORT(JxlDecoderSetUnpremultiplyAlpha);
    ZOV_IMPORT(JxlDecoderSetInput);
    ZOV_IMPORT(JxlDecoderReleaseInput);
    ZOV_IMPORT(JxlDecoderCloseInput);
    ZOV_IMPORT(JxlDecoderProcessInput);
    ZOV_IMPORT(JxlDecoderGetBasicInfo);
    ZOV_IMPORT(JxlDecoderGetColorAsEncodedProfile);
    ZOV_IMPORT(JxlDecoderSetPreferredColorProfile);
    ZOV_IMPORT(JxlDecoderGetICCProfileSize);
    ZOV_IMPORT(JxlDecoderGetColorAsICCProfile);
    ZOV_IMPORT(JxlDecoderSetDecompressBoxes);
    ZOV_IMPORT(JxlDecoderGetBoxType);
    ZOV_IMPORT(JxlDecoderSetBoxBuffer);
    ZOV_IMPORT(JxlDecoderReleaseBoxBuffer);
    ZOV_IMPORT(JxlDecoderGetFrameHeader);
    ZOV_IMPORT(JxlDecoderSetCoalescing);
    ZOV_IMPORT(JxlDecoderSkipFrames);
    ZOV_IMPORT(JxlDecoderSetImageOutBuffer);
    ZOV_IMPORT(JxlDecoderFlushImage);
    ZOV_IMPORT(JxlColorEncodingSetToSRGB);
    ZOV_IMPORT(JxlEncoderCreate);
    ZOV_IMPORT(JxlEncoderDestroy);
    ZOV_IMPORT(JxlEncoderSetParallelRunner);
    ZOV_IMPORT(JxlEncoderInitBasicInfo);
    ZOV_IMPORT(JxlEncoderSetBasicInfo);
    ZOV_IMPORT(JxlEncoderSetICCProfile);
    ZOV_IMPORT(JxlEncoderSetColorEncoding);
    ZOV_IMPORT(JxlEncoderUseBoxes);
    ZOV_IMPORT(JxlEncoderAddBox);
    ZOV_IMPORT(JxlEncoderFrameSettingsCreate);
    ZOV_IMPORT(JxlEncoderFrameSettingsSetOption);
    ZOV_IMPORT(JxlEncoderSetFrameLossless);
    ZOV_IMPORT(JxlEncoderSetFrameDistance);
    ZOV_IMPORT(JxlEncoderAddImageFrame);
    ZOV_IMPORT(JxlEncoderCloseInput);
    ZOV_IMPORT(JxlEncoderProcessOutput);
};

// Before its version 0.9 the library wants a pixel format with these questions, which it ignores.
template <typename Question, typename... Answer>
JxlDecoderStatus askForColours(
    Question question, const JxlDecoder *decoder, JxlColorProfileTarget target, Answer... answer)
{
    if constexpr (std::is_invocable_v<Question, const JxlDecoder *, JxlColorProfileTarget, Answer...>)
        return question(decoder, target, answer...);
    else
        return question(decoder, nullptr, target, answer...);
}

// Runs the codec's loops on our threads. A load that is stopped leaves work out, and the codec isn't told: its version
// 0.7 ends the whole program when a loop fails.
struct Runner {
    int threads;
    ZOV_LOAD_CONTEXT *load;

    static JxlParallelRetCode run(
        void *runner, void *codec, JxlParallelRunInit init, JxlParallelRunFunction work, uint32_t first, uint32_t end)
    {
        const auto *self = static_cast<const Runner *>(runner);
        const int threads = int(std::clamp<int64_t>(int64_t(end) - first, 1, self->threads));
        if (JxlParallelRetCode failure = init(codec, threads))
            return failure;
        const auto stopped = [=] { return self->load && zovLoadProgress(self->load, 0); };
        std::atomic<uint32_t> next = first;
        zovParallelTasks(threads, threads, [&](int thread) {
            for (uint32_t item = next++; item < end && !stopped(); item = next++)
                work(codec, item, thread);
        });
        return 0;
    }
};

// One pass over a file, from the stream's position.
class Decoder {
public:
    Decoder(const Jxl &library, ZOV_STREAM *source, int events)
        : jxl(library)
        , codec(jxl.JxlDecoderCreate(nullptr), jxl.JxlDecoderDestroy)
        , stream(source)
        , portion(events & JXL_DEC_FULL_IMAGE ? zovBytesLeft(source) : 64 << 10)
    {
        if (!codec)
            throw std::bad_alloc();
        jxl.JxlDecoderSetUnpremultiplyAlpha(get(), true);
        jxl.JxlDecoderSetParallelRunner(get(), Runner::run, &runner);
        jxl.JxlDecoderSubscribeEvents(get(), events | JXL_DEC_BASIC_INFO | JXL_DEC_COLOR_ENCODING);
    }

    JxlDecoder *get() const { return codec.get(); }
    int channels() const { return int(info.num_color_channels) + (info.alpha_bits ? 1 : 0); }
    // JXL_DEC_NEED_MORE_INPUT only at the end of the file.
    JxlDecoderStatus nextEvent();
    // The same, but a file that has been read to its end tells a whole file from a cut one: success or an error.
    JxlDecoderStatus nextEventOrEnd();
    // The bitmap is of the picture's size.
    bool decodeInto(const ZOV_BITMAP &bitmap);

    const Jxl &jxl;
    JxlBasicInfo info = {};
    Runner runner = { 1, nullptr };

private:
    bool feed();
    void chooseOutputColours();

    const platform::QuietLibraries quiet;
    std::unique_ptr<JxlDecoder, void (*)(JxlDecoder *)> codec;
    ZOV_STREAM *stream;
    size_t portion;
    std::vector<uint8_t> input;
};

bool Decoder::feed()
{
    const size_t more = size_t(std::clamp<int64_t>(zovBytesLeft(stream), 0, portion));
    if (!more)
        return false;
    const size_t kept = jxl.JxlDecoderReleaseInput(get());
    input.erase(input.begin(), input.end() - kept);
    input.resize(kept + more);
    portion *= 2;
    return zovRead(&input[kept], 1, more, stream) == more
        && jxl.JxlDecoderSetInput(get(), input.data(), input.size()) == JXL_DEC_SUCCESS;
}

// Lossy data with an ICC profile would come out in linear light, too coarse for 8 bits.
void Decoder::chooseOutputColours()
{
    JxlColorEncoding colours;
    if (info.uses_original_profile
        || !askForColours(jxl.JxlDecoderGetColorAsEncodedProfile, get(), JXL_COLOR_PROFILE_TARGET_ORIGINAL, &colours))
        return;
    jxl.JxlColorEncodingSetToSRGB(&colours, info.num_color_channels == 1);
    jxl.JxlDecoderSetPreferredColorProfile(get(), &colours);
}

JxlDecoderStatus Decoder::nextEvent()
{
    JxlDecoderStatus event;
    do
        event = jxl.JxlDecoderProcessInput(get());
    while (event == JXL_DEC_NEED_MORE_INPUT && feed());
    if (event == JXL_DEC_BASIC_INFO) {
        if (jxl.JxlDecoderGetBasicInfo(get(), &info) || !zovCodecSizeIsSane(info.xsize, info.ysize))
            return JXL_DEC_ERROR;
        runner.threads = zovCodecThreads(info.xsize, info.ysize);
    } else if (event == JXL_DEC_COLOR_ENCODING) {
        chooseOutputColours();
    }
    return event;
}

JxlDecoderStatus Decoder::nextEventOrEnd()
{
    const JxlDecoderStatus event = nextEvent();
    if (event != JXL_DEC_NEED_MORE_INPUT)
        return event;
    jxl.JxlDecoderCloseInput(get());
    return nextEvent();
}

bool Decoder::decodeInto(const ZOV_BITMAP &bitmap)
{
    const JxlPixelFormat format
        = { bitmap.bytesPerPixel, JXL_TYPE_UINT8, JXL_NATIVE_ENDIAN, size_t(bitmap.bytesPerLine) };
    return bitmap.width == int(info.xsize) && bitmap.height == int(info.ysize)
        && !jxl.JxlDecoderSetImageOutBuffer(get(), &format, bitmap.data, size_t(bitmap.bytesPerLine) * bitmap.height);
}

// Collects the boxes of EXIF and XMP, which may be compressed.
class BoxReader {
public:
    BoxReader(const Decoder &source, ZOV_LOAD_CONTEXT *context)
        : decoder(source)
        , ctx(context)
    {
    }

    void begin()
    {
        finish();
        JxlBoxType name;
        if (decoder.jxl.JxlDecoderGetBoxType(decoder.get(), name, true))
            return;
        type = !std::memcmp(name, "Exif", 4) ? ZOV_BLOCK_EXIF : !std::memcmp(name, "xml ", 4) ? ZOV_BLOCK_XMP : 0;
        if (type)
            grow();
    }

    bool grow()
    {
        constexpr size_t step = 64 << 10, limit = 64 << 20;
        const size_t filled = release();
        if (filled >= limit) {
            type = 0;
            return false;
        }
        bytes.resize(2 * filled + step);
        return !decoder.jxl.JxlDecoderSetBoxBuffer(decoder.get(), &bytes[filled], bytes.size() - filled);
    }

    void finish()
    {
        const size_t filled = release();
        if (type == ZOV_BLOCK_EXIF)
            zovAddExifStructure(ctx, bytes.data(), filled);
        else if (type && filled)
            zovAddMetadataBlock(ctx, type, bytes.data(), filled);
        type = 0;
        bytes.clear();
    }

private:
    size_t release() { return bytes.size() - decoder.jxl.JxlDecoderReleaseBoxBuffer(decoder.get()); }

    const Decoder &decoder;
    ZOV_LOAD_CONTEXT *ctx;
    int type = 0;
    std::vector<uint8_t> bytes;
};

} // namespace

static bool hasSignature(ZOV_STREAM *stream)
{
    const std::string head = zovPeek(stream, 12);
    return !head.compare(0, 2, "\xFF\x0A") || head == std::string_view("\0\0\0\x0CJXL \r\n\x87\n", 12);
}

static int statusOf(JxlDecoderStatus event)
{
    return event == JXL_DEC_NEED_MORE_INPUT ? ZOV_READ_ERROR : ZOV_CORRUPT;
}

static bool endsThePass(JxlDecoderStatus event)
{
    return event == JXL_DEC_SUCCESS || event == JXL_DEC_ERROR || event == JXL_DEC_NEED_MORE_INPUT;
}

// Plain sRGB needs none.
static void readProfile(const Decoder &decoder, ZOV_LOAD_CONTEXT *ctx)
{
    const Jxl &jxl = decoder.jxl;
    constexpr JxlColorProfileTarget pixels = JXL_COLOR_PROFILE_TARGET_DATA;
    JxlColorEncoding colours;
    const bool isSrgb = !askForColours(jxl.JxlDecoderGetColorAsEncodedProfile, decoder.get(), pixels, &colours)
        && colours.transfer_function == JXL_TRANSFER_FUNCTION_SRGB && colours.white_point == JXL_WHITE_POINT_D65
        && (colours.color_space == JXL_COLOR_SPACE_GRAY || colours.primaries == JXL_PRIMARIES_SRGB);
    size_t size = 0;
    if (isSrgb || !zovLoadWantsBlock(ctx, ZOV_BLOCK_ICC)
        || askForColours(jxl.JxlDecoderGetICCProfileSize, decoder.get(), pixels, &size) || !size)
        return;
    std::vector<uint8_t> profile(size);
    if (!askForColours(jxl.JxlDecoderGetColorAsICCProfile, decoder.get(), pixels, profile.data(), size))
        zovAddMetadataBlock(ctx, ZOV_BLOCK_ICC, profile.data(), size);
}

// Some programs and disks leave a few bytes behind a whole file, which the decoder takes for a box that was cut.
static bool hasStrangeEnd(ZOV_STREAM *stream)
{
    int64_t end = 0;
    bool hasWholePicture = false;
    for (const ZovBoxPlace &box : zovFindBoxes(stream)) {
        end = box.end;
        const bool isLastPart = box.type == "jxlp" && zovSeek(stream, box.content) && zovReadLongBE(stream) >> 31;
        hasWholePicture |= isLastPart || box.type == "jxlc";
    }
    if (!hasWholePicture || end == stream->size)
        return false;
    zovSeek(stream, std::min(end + 4, stream->size));
    const std::string type = zovPeek(stream, 4);
    return !std::count(ownBoxes.begin(), ownBoxes.end(), type);
}

// Everything but the pixels. It reads on behind the header only for boxes and to count frames.
static int survey(const Jxl &jxl, ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header)
{
    const bool wantsBoxes = zovLoadWantsBlock(ctx, ZOV_BLOCK_EXIF) && zovPeek(stream, 1) != "\xFF";
    Decoder decoder(jxl, stream, JXL_DEC_FRAME | (wantsBoxes ? JXL_DEC_BOX : 0));
    jxl.JxlDecoderSetDecompressBoxes(decoder.get(), true);
    BoxReader boxes(decoder, ctx);
    int frames = 0;
    JxlDecoderStatus event;
    while (!endsThePass(event = decoder.nextEventOrEnd())) {
        if (event == JXL_DEC_COLOR_ENCODING) {
            readProfile(decoder, ctx);
            if (!wantsBoxes && !decoder.info.have_animation)
                break;
        } else if (event == JXL_DEC_FRAME) {
            ++frames;
        } else if (event == JXL_DEC_BOX) {
            boxes.begin();
        } else if (event == JXL_DEC_BOX_NEED_MORE_OUTPUT && !boxes.grow()) {
            break;
        }
    }
    boxes.finish();
    if (event != JXL_DEC_SUCCESS && endsThePass(event) && !hasStrangeEnd(stream))
        ctx->info.flags |= ZOV_INFO_DAMAGED;
    const JxlBasicInfo &info = decoder.info;
    if (!zovCodecSizeIsSane(info.xsize, info.ysize))
        return statusOf(event);
    if (!info.uses_original_profile)
        ctx->info.holds |= ZOV_CODED_WITH_LOSS;
    if (info.num_extra_channels > (info.alpha_bits ? 1u : 0u))
        ctx->info.holds |= ZOV_HOLDS_CHANNELS;
    zovSetFrames(ctx, frames);
    *header = zovCodecHeader(
        int(info.xsize), int(info.ysize), decoder.channels(), int(info.bits_per_sample), ZOV_COMPRESSION_OTHER);
    std::strcpy(header->compressionText, "JPEG XL");
    return ZOV_OK;
}

// Frames that aren't shown for any time are put together with the next one.
static bool hasLayers(const Jxl &jxl, ZOV_STREAM *stream)
{
    Decoder decoder(jxl, stream, JXL_DEC_FRAME);
    jxl.JxlDecoderSetCoalescing(decoder.get(), false);
    JxlDecoderStatus event;
    while (!endsThePass(event = decoder.nextEvent())) {
        JxlFrameHeader frame;
        if (event == JXL_DEC_FRAME && !jxl.JxlDecoderGetFrameHeader(decoder.get(), &frame) && !frame.duration
            && !frame.is_last)
            return true;
    }
    return false;
}

static int decodePicture(const Jxl &jxl, ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // The first pass of lossy data holds the picture at an eighth of its size.
    int width, height;
    const bool firstPassServes = zovGetReducedSize(ctx, ctx->header.width, ctx->header.height, &width, &height)
        && width * 8 <= ctx->header.width;
    Decoder decoder(jxl, stream, JXL_DEC_FULL_IMAGE | (firstPassServes ? JXL_DEC_FRAME_PROGRESSION : 0));
    decoder.runner.load = ctx;
    jxl.JxlDecoderSkipFrames(decoder.get(), size_t(ctx->imageIndex));
    for (bool hasTarget = false;;) {
        const JxlDecoderStatus event = decoder.nextEvent();
        if (event == JXL_DEC_NEED_IMAGE_OUT_BUFFER && !(hasTarget = decoder.decodeInto(ctx->bitmap)))
            return ZOV_CORRUPT;
        const bool isRead = event == JXL_DEC_FULL_IMAGE
            || (event == JXL_DEC_FRAME_PROGRESSION && !jxl.JxlDecoderFlushImage(decoder.get()));
        // Then the picture has holes, whatever the codec says.
        if (int stopped = zovLoadProgress(ctx, 0))
            return stopped;
        if (isRead)
            return ZOV_OK;
        if (event == JXL_DEC_NEED_MORE_INPUT && hasTarget && (ctx->params.flags & ZOV_LOAD_ACCEPT_DAMAGED))
            jxl.JxlDecoderFlushImage(decoder.get());
        if (endsThePass(event))
            return statusOf(event);
    }
}

int zovReadJpegXl(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!hasSignature(stream))
        return ZOV_NOT_THIS_FORMAT;
    const Jxl *jxl = zovCodec<Jxl>();
    if (!jxl)
        return ZOV_CODEC_FAILED;
    const int64_t start = zovTell(stream);
    ZOV_IMAGE_HEADER header;
    // Two bytes are a weak signature, so other readers keep their turn.
    if (survey(*jxl, stream, ctx, &header))
        return zovLoadRefuse(ctx, "Unreadable JPEG XL header");
    ctx->info.flags |= ZOV_INFO_ORIENTATION_APPLIED;
    zovSeek(stream, start);
    if (ctx->account.isWanted() && hasLayers(*jxl, stream))
        ctx->info.holds |= ZOV_HOLDS_LAYERS;
    zovSeek(stream, start);
    if (zovPeek(stream, 1) == "\xFF") // nothing but the coded picture
        ctx->account.close(stream, stream->size);
    else
        zovAccountForBoxes(stream, ctx, ownBoxes);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    zovSeek(stream, start);
    const int status = decodePicture(*jxl, stream, ctx);
    zovLoadEnd(ctx);
    return status;
}

static int delayOf(const Decoder &decoder)
{
    constexpr int fallback = 70;
    JxlFrameHeader frame;
    const JxlAnimationHeader &clock = decoder.info.animation;
    if (decoder.jxl.JxlDecoderGetFrameHeader(decoder.get(), &frame) || !clock.tps_numerator)
        return fallback;
    const double milliseconds = 1000.0 * frame.duration * clock.tps_denominator / clock.tps_numerator;
    return milliseconds < 0.5 ? fallback : int(std::min<double>(std::round(milliseconds), INT32_MAX));
}

static int sendFrames(ZOV_STREAM *stream, ZovFrameSender *sender)
{
    const Jxl *jxl = hasSignature(stream) ? zovCodec<Jxl>() : nullptr;
    if (!jxl)
        return ZOV_NOT_THIS_FORMAT;
    Decoder decoder(*jxl, stream, JXL_DEC_FRAME | JXL_DEC_FULL_IMAGE);
    ZovScopedBitmap canvas;
    int delay = 0;
    JxlDecoderStatus event;
    while (!endsThePass(event = decoder.nextEvent())) {
        if (event == JXL_DEC_FRAME) {
            delay = delayOf(decoder);
        } else if (event == JXL_DEC_NEED_IMAGE_OUT_BUFFER) {
            const JxlBasicInfo &info = decoder.info;
            if (!canvas.data
                && !zovAllocateBitmap(
                    &canvas, info.alpha_bits ? ZOV_RGBA : ZOV_RGB, 4, int(info.xsize), int(info.ysize)))
                return ZOV_NO_MEMORY;
            if (!decoder.decodeInto(canvas))
                return ZOV_CORRUPT;
        } else if (event == JXL_DEC_FULL_IMAGE) {
            if (int status = sender->add(canvas, delay))
                return status;
        }
    }
    return event == JXL_DEC_SUCCESS ? ZOV_OK : statusOf(event);
}

int zovLoadAnimationJpegXl(const char *path, const ZovFrameSink &sink)
{
    return zovLoadFrames(path, sink, sendFrames);
}

// The scale of the reference encoder, on which a quality looks about like JPEG's.
static float distanceOf(int quality)
{
    return float(quality >= 30 ? 0.1 + (100 - quality) * 0.09 : 6.4 + std::pow(2.5, (30 - quality) / 5.0) / 6.25);
}

static bool describePicture(const Jxl &jxl, JxlEncoder *encoder, const ZOV_SAVE_CONTEXT *ctx, int channels)
{
    const ZovKeptBlocks blocks(ctx);
    JxlBasicInfo info;
    jxl.JxlEncoderInitBasicInfo(&info);
    info.xsize = ctx->width;
    info.ysize = ctx->height;
    info.num_color_channels = channels == 1 ? 1 : 3;
    info.num_extra_channels = channels == 4;
    info.alpha_bits = channels == 4 ? 8 : 0;
    info.uses_original_profile = ctx->params.quality >= 100;
    info.orientation = JxlOrientation(blocks.orientation);
    if ((!blocks.exif.empty() || !blocks.xmp.empty()) && jxl.JxlEncoderUseBoxes(encoder))
        return false;
    JxlColorEncoding srgb;
    jxl.JxlColorEncodingSetToSRGB(&srgb, channels == 1);
    if (jxl.JxlEncoderSetBasicInfo(encoder, &info)
        || (blocks.icc.empty() ? jxl.JxlEncoderSetColorEncoding(encoder, &srgb)
                               : jxl.JxlEncoderSetICCProfile(encoder, zovBytesOf(blocks.icc), blocks.icc.size())))
        return false;

    const auto add = [&](const char *name, std::string_view bytes) {
        return !jxl.JxlEncoderAddBox(encoder, name, zovBytesOf(bytes), bytes.size(), false);
    };
    const std::string offsetOfStructure(4, '\0');
    return (blocks.exif.empty() || add("Exif", offsetOfStructure + std::string(blocks.exif)))
        && (blocks.xmp.empty() || add("xml ", blocks.xmp));
}

static bool addFrame(const Jxl &jxl, JxlEncoder *encoder, const ZOV_SAVE_CONTEXT *ctx, const ZovSavePixels &pixels)
{
    constexpr float greatestDistance = 15;
    JxlEncoderFrameSettings *settings = jxl.JxlEncoderFrameSettingsCreate(encoder, nullptr);
    const int quality = std::clamp<int>(ctx->params.quality, 0, 100);
    jxl.JxlEncoderSetFrameDistance(settings, quality == 100 ? 0 : std::min(distanceOf(quality), greatestDistance));
    jxl.JxlEncoderSetFrameLossless(settings, quality == 100);
    if (ctx->params.jxlEffort > 0)
        jxl.JxlEncoderFrameSettingsSetOption(
            settings, JXL_ENC_FRAME_SETTING_EFFORT, std::min<int>(ctx->params.jxlEffort, 9));
    const JxlPixelFormat format = { uint32_t(pixels.channels), JXL_TYPE_UINT8, JXL_NATIVE_ENDIAN, pixels.stride };
    return !jxl.JxlEncoderAddImageFrame(settings, &format, pixels.data, pixels.stride * ctx->height);
}

static int writeJpegXl(const Jxl &jxl, const ZovSavePixels &pixels, ZOV_SAVE_CONTEXT *ctx, ZOV_STREAM *out)
{
    // The least that the encoder has been seen to take; without loss it is half as much again.
    constexpr int bytesPerPixel = 40;
    if (!zovCodecHasRoom(ctx->width, ctx->height, bytesPerPixel))
        return ZOV_NO_MEMORY;
    const platform::QuietLibraries quiet;
    Runner runner = { zovCodecThreads(ctx->width, ctx->height), nullptr };
    const auto encoder = zovOwned(jxl.JxlEncoderCreate(nullptr), jxl.JxlEncoderDestroy);
    if (!encoder || jxl.JxlEncoderSetParallelRunner(encoder.get(), Runner::run, &runner)
        || !describePicture(jxl, encoder.get(), ctx, pixels.channels) || !addFrame(jxl, encoder.get(), ctx, pixels))
        return ZOV_CODEC_FAILED;
    jxl.JxlEncoderCloseInput(encoder.get());

    std::vector<uint8_t> portion(1 << 20);
    JxlEncoderStatus result;
    do {
        uint8_t *end = portion.data();
        size_t room = portion.size();
        result = jxl.JxlEncoderProcessOutput(encoder.get(), &end, &room);
        if (!zovWrite(portion.data(), portion.size() - room, out))
            return ZOV_WRITE_ERROR;
    } while (result == JXL_ENC_NEED_MORE_OUTPUT);
    return result ? ZOV_CODEC_FAILED : zovSaveProgress(ctx, 0);
}

int zovCopyPicturesOnly(const char *source, const char *target)
try {
    const std::string_view ofPictures[] = { "JXL ", "ftyp", "jxlc", "jxlp", "jxll", "jxli", "jhgm" };
    const ZovStreamPtr in = zovOpenFileForReading(source);
    ZovFileReplacement out(target, platform::WriteAs::newFile());
    if (!in || !hasSignature(in.get()) || out.open())
        return 0;
    // Without a container it holds no more.
    const std::vector<ZovBoxPlace> boxes
        = zovPeek(in.get(), 1) == "\xFF" ? std::vector<ZovBoxPlace>{ { "jxlc", 0, in->size } } : zovFindBoxes(in.get());
    int64_t place = 0;
    for (const ZovBoxPlace &box : boxes) {
        ZovBuffer bytes;
        const int64_t start = std::exchange(place, box.end);
        if (std::find(std::begin(ofPictures), std::end(ofPictures), box.type) == std::end(ofPictures))
            continue;
        zovSeek(in.get(), start);
        if (zovReadBlock(in.get(), uint64_t(box.end - start), &bytes))
            return 0;
        fwrite(bytes.data(), 1, bytes.size(), out.file());
    }
    return out.commit() == ZOV_OK;
} catch (const std::bad_alloc &) {
    return 0;
}

static const ZOV_FORMAT rows[] = {
    { "jpegxl", "JPEG XL", "jxl", ZOV_FORMAT_PROBED | ZOV_FORMAT_ACCOUNTS, zovReadJpegXl,
        zovSaveWithCodec<Jxl, writeJpegXl>, zovKolorRawSaveTypes, nullptr, nullptr, nullptr, nullptr,
        zovStoresExifAndXmp },
};
static const ZovFormatFamily family(rows, libraryName);
