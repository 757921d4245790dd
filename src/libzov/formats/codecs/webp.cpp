// WebP through libwebp: files, animations, and the catalog's thumbnails in memory.
#include "libzov/core/guarded.h"
#include "libzov/formats/codecs/codecsupport.h"
#include "libzov/formats/common/animation.h"

#include <webp/decode.h>
#include <webp/demux.h>
#include <webp/encode.h>
#include <webp/mux.h>

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

constexpr char libraryName[] = "webp";

struct WebP : ZovCodecLibrary {
    WebP()
        : ZovCodecLibrary(libraryName)
    {
    }
    ZOV_IMPORT(WebPGetFeaturesInternal);
    ZOV_IMPORT(WebPInitDecoderConfigInternal);
    ZOV_IMPORT(WebPDecode);
    ZOV_IMPORT(WebPIDecode);
    ZOV_IMPORT(WebPIUpdate);
    ZOV_IMPORT(WebPIDelete);
    ZOV_IMPORT(WebPConfigInitInternal);
    ZOV_IMPORT(WebPPictureInitInternal);
    ZOV_IMPORT(WebPPictureImportRGB);
    ZOV_IMPORT(WebPPictureImportRGBA);
    ZOV_IMPORT(WebPPictureFree);
    ZOV_IMPORT(WebPEncode);
    ZOV_IMPORT(WebPFree);
};

struct Demux : ZovCodecLibrary {
    Demux()
        : ZovCodecLibrary("webpdemux")
    {
    }
    ZOV_IMPORT(WebPAnimDecoderNewInternal);
    ZOV_IMPORT(WebPAnimDecoderGetInfo);
    ZOV_IMPORT(WebPAnimDecoderGetNext);
    ZOV_IMPORT(WebPAnimDecoderDelete);
};

struct Mux : ZovCodecLibrary {
    Mux()
        : ZovCodecLibrary("webpmux")
    {
    }
    ZOV_IMPORT(WebPMuxCreateInternal);
    ZOV_IMPORT(WebPMuxSetChunk);
    ZOV_IMPORT(WebPMuxAssemble);
    ZOV_IMPORT(WebPMuxDelete);
};

// What the chunks tell, without the pixels being read
struct Container {
    int width = 0;
    int height = 0;
    int frames = 0; // of an animation
    bool hasAlpha = false;
    bool isLossless = false;
};

// Takes the canvas and the time stamp in milliseconds; a status ends the frames.
using FrameSink = std::function<int(const ZOV_BITMAP &canvas, int time)>;

} // namespace

constexpr int riffHeaderSize = 12;
constexpr int chunkHeaderSize = 8;

static bool hasSignature(std::string_view head)
{
    return head.size() >= 15 && head.substr(0, 4) == "RIFF" && head.substr(8, 7) == "WEBPVP8";
}

static void readMetadataChunk(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int type, uint32_t size)
{
    ZovBuffer block;
    if (!zovLoadWantsBlock(ctx, type) || zovReadBlock(stream, size, &block))
        return;
    if (type == ZOV_BLOCK_EXIF)
        zovAddExifStructure(ctx, block.data(), size);
    else
        zovAddMetadataBlock(ctx, type, block.data(), size);
}

static void readGeometry(std::string_view name, const std::string &head, Container *file)
{
    ByteReader in(head.data(), head.size());
    if (name == "VP8X") {
        file->hasAlpha = in.le32() & ALPHA_FLAG;
        file->width = int(in.le24()) + 1;
        file->height = int(in.le24()) + 1;
    } else if (name == "VP8L") {
        in.skip(1);
        const uint32_t fields = in.le32();
        file->isLossless = true;
        file->hasAlpha = fields >> 28 & 1;
        file->width = int(fields & 0x3FFF) + 1;
        file->height = int(fields >> 14 & 0x3FFF) + 1;
    } else {
        in.skip(6);
        file->width = in.le16() & 0x3FFF;
        file->height = in.le16() & 0x3FFF;
    }
}

static Container readChunks(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    Container file;
    zovSkip(stream, 4);
    const int64_t riffSize = zovReadLongLE(stream), end = zovTell(stream) + riffSize;
    char tag[4];
    for (int64_t at = zovTell(stream) + 4; at < end && zovSeek(stream, at) && zovRead(tag, 4, 1, stream) == 1;) {
        const std::string_view name(tag, 4);
        const uint32_t size = zovReadLongLE(stream);
        at += chunkHeaderSize + int64_t(size) + (size & 1);
        if (name == "VP8X" || name == "VP8L" || name == "VP8 ")
            readGeometry(name, zovPeek(stream, 10), &file);
        else if (name == "ALPH")
            file.hasAlpha = true;
        else if (name == "ANMF")
            ++file.frames;
        else if (name == "EXIF" || name.substr(0, 3) == "XMP" || name == "ICCP")
            readMetadataChunk(stream, ctx,
                *tag == 'E'       ? ZOV_BLOCK_EXIF
                    : *tag == 'X' ? ZOV_BLOCK_XMP
                                  : ZOV_BLOCK_ICC,
                size);
        else if (name == "C2PA") // credentials
            ctx->account.addMetadata();
        else if (name != "ANIM" && name != "PSAI") // one program's settings for its own next save
            ctx->account.addUnknown(size);
    }
    ctx->account.close(stream, end);
    // The texts stand behind the pixels.
    if (end > stream->size)
        ctx->info.flags |= ZOV_INFO_DAMAGED;
    return file;
}

static WebPDecoderConfig decodingInto(const WebP &webp, void *pixels, int stride, int height, bool hasAlpha)
{
    WebPDecoderConfig config;
    webp.WebPInitDecoderConfigInternal(&config, WEBP_DECODER_ABI_VERSION);
    config.output.colorspace = hasAlpha ? MODE_RGBA : MODE_RGB;
    config.output.is_external_memory = 1;
    config.output.u.RGBA = { static_cast<uint8_t *>(pixels), stride, size_t(stride) * height };
    return config;
}

// The decoder gets the file in portions, so that the load can be stopped and a cut file shows its top.
static int decodeStill(const WebP &webp, const ZovBuffer &bytes, const Container &file, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr size_t portion = 512 << 10;
    const ZOV_BITMAP &bitmap = ctx->bitmap;
    WebPDecoderConfig config = decodingInto(webp, bitmap.data, bitmap.bytesPerLine, bitmap.height, file.hasAlpha);
    config.options.use_threads = zovCodecThreads(file.width, file.height) > 1;
    config.options.use_scaling = bitmap.width != file.width || bitmap.height != file.height;
    config.options.scaled_width = bitmap.width;
    config.options.scaled_height = bitmap.height;
    WebPBitstreamFeatures features;
    if (webp.WebPGetFeaturesInternal(bytes.data(), bytes.size(), &features, WEBP_DECODER_ABI_VERSION)
        || features.width != file.width || features.height != file.height)
        return ZOV_CORRUPT;

    const auto decoder = zovOwned(webp.WebPIDecode(nullptr, 0, &config), webp.WebPIDelete);
    if (!decoder)
        return ZOV_NO_MEMORY;
    VP8StatusCode result = VP8_STATUS_SUSPENDED;
    for (size_t given = 0; result == VP8_STATUS_SUSPENDED && given < bytes.size();) {
        const size_t more = std::min(portion, bytes.size() - given);
        given += more;
        result = webp.WebPIUpdate(decoder.get(), bytes.data(), given);
        if (int status = zovLoadProgress(ctx, int(more * bitmap.height / bytes.size())))
            return status;
    }
    switch (result) {
    case VP8_STATUS_OK:
        return ZOV_OK;
    case VP8_STATUS_OUT_OF_MEMORY:
        return ZOV_NO_MEMORY;
    case VP8_STATUS_SUSPENDED:
        return ZOV_READ_ERROR;
    default:
        return ZOV_CORRUPT;
    }
}

static int decodeFrames(const ZovBuffer &bytes, const FrameSink &sink)
{
    const WebP *webp = zovCodec<WebP>();
    const Demux *demux = zovCodec<Demux>();
    if (!webp || !demux)
        return ZOV_CODEC_FAILED;
    WebPBitstreamFeatures features;
    if (webp->WebPGetFeaturesInternal(bytes.data(), bytes.size(), &features, WEBP_DECODER_ABI_VERSION)
        || !zovCodecSizeIsSane(features.width, features.height))
        return ZOV_CORRUPT;

    const WebPData data = { bytes.data(), bytes.size() };
    WebPAnimDecoderOptions options = {};
    options.color_mode = MODE_RGBA;
    options.use_threads = zovCodecThreads(features.width, features.height) > 1;
    const auto decoder = zovOwned(
        demux->WebPAnimDecoderNewInternal(&data, &options, WEBP_DEMUX_ABI_VERSION), demux->WebPAnimDecoderDelete);
    WebPAnimInfo info;
    if (!decoder || !demux->WebPAnimDecoderGetInfo(decoder.get(), &info))
        return ZOV_CORRUPT;

    ZovScopedBitmap canvas;
    if (!zovAllocateBitmap(&canvas, ZOV_RGBA, 4, int(info.canvas_width), int(info.canvas_height)))
        return ZOV_NO_MEMORY;
    ZOV_BITMAP frame = canvas; // the same geometry over the decoder's pixels
    for (uint32_t index = 0; index < info.frame_count; ++index) {
        int time = 0;
        if (!demux->WebPAnimDecoderGetNext(decoder.get(), &frame.data, &time))
            return ZOV_CORRUPT;
        if (int status = sink(frame, time))
            return status;
    }
    return ZOV_OK;
}

static int decodeOneFrame(const ZovBuffer &bytes, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int found = -2;
    int index = 0;
    const int status = decodeFrames(bytes, [&](const ZOV_BITMAP &canvas, int) -> int {
        if (index++ < ctx->imageIndex)
            return zovLoadProgress(ctx, 0);
        if (canvas.width != ctx->header.width || canvas.height != ctx->header.height)
            return ZOV_CORRUPT;
        zovPutPicture(ctx, canvas.data, canvas.bytesPerLine);
        return found;
    });
    return status == found ? ZOV_OK : status ? status : ZOV_CORRUPT;
}

static int zovReadWebP(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!hasSignature(zovPeek(stream, riffHeaderSize + 4)))
        return ZOV_NOT_THIS_FORMAT;
    const int64_t start = zovTell(stream);
    const Container file = readChunks(stream, ctx);
    if (!zovCodecSizeIsSane(file.width, file.height))
        return ZOV_CORRUPT;
    zovSetFrames(ctx, file.frames);

    ZOV_IMAGE_HEADER header = zovCodecHeader(file.width, file.height, file.hasAlpha || file.frames ? 4 : 3, 8,
        file.isLossless ? ZOV_COMPRESSION_LOSSLESS : ZOV_COMPRESSION_OTHER);
    if (!file.isLossless) {
        std::strcpy(header.compressionText, "VP8");
        ctx->info.holds |= ZOV_CODED_WITH_LOSS;
    }
    if (!file.frames)
        zovGetReducedSize(ctx, file.width, file.height, &header.width, &header.height);
    if (int status = zovLoadBegin(ctx, &header))
        return status;

    const WebP *webp = zovCodec<WebP>();
    if (!webp)
        return ZOV_CODEC_FAILED;
    ZovBuffer bytes;
    zovSeek(stream, start);
    int status = zovReadRest(stream, &bytes);
    if (!status)
        status = file.frames ? decodeOneFrame(bytes, ctx) : decodeStill(*webp, bytes, file, ctx);
    zovLoadEnd(ctx);
    return status;
}

int zovLoadAnimationWebP(const char *path, const ZovFrameSink &sink)
{
    return zovLoadFrames(path, sink, [](ZOV_STREAM *stream, ZovFrameSender *sender) -> int {
        if (!hasSignature(zovPeek(stream, riffHeaderSize + 4)))
            return ZOV_NOT_THIS_FORMAT;
        ZovBuffer bytes;
        if (int status = zovReadRest(stream, &bytes))
            return status;
        int before = 0;
        return decodeFrames(bytes, [&](const ZOV_BITMAP &canvas, int time) {
            return sender->add(canvas, int(int64_t(time) - std::exchange(before, time)));
        });
    });
}

static int appendCoded(const uint8_t *data, size_t size, const WebPPicture *picture)
{
    return !zovGuarded([&] {
        static_cast<std::string *>(picture->custom_ptr)->append(reinterpret_cast<const char *>(data), size);
        return ZOV_OK;
    });
}

// `ctx` is null for a thumbnail. An alpha plane that is opaque throughout is left out by the encoder.
static int encode(const WebP &webp, const WebPConfig &config, const uint8_t *pixels, int width, int height, int stride,
    int channels, ZOV_SAVE_CONTEXT *ctx, std::string *coded)
{
    WebPPicture picture;
    webp.WebPPictureInitInternal(&picture, WEBP_ENCODER_ABI_VERSION);
    const auto owner = zovOwned(&picture, webp.WebPPictureFree);
    picture.use_argb = config.lossless || config.use_sharp_yuv;
    picture.width = width;
    picture.height = height;
    picture.writer = appendCoded;
    picture.custom_ptr = coded;
    picture.user_data = ctx;
    // With threads of its own the encoder may report from any of them.
    if (ctx && !config.thread_level) {
        picture.progress_hook = [](int, const WebPPicture *reporting) -> int {
            return !zovSaveProgress(static_cast<ZOV_SAVE_CONTEXT *>(reporting->user_data), 0);
        };
    }
    const auto import = channels == 4 ? webp.WebPPictureImportRGBA : webp.WebPPictureImportRGB;
    if (import(&picture, pixels, stride) && webp.WebPEncode(&config, &picture))
        return ZOV_OK;
    return picture.error_code == VP8_ENC_ERROR_USER_ABORT   ? ZOV_ABORTED
        : picture.error_code == VP8_ENC_ERROR_BAD_DIMENSION ? ZOV_TYPE_NOT_WRITABLE
                                                            : ZOV_CODEC_FAILED;
}

static WebPConfig encoderSettings(const WebP &webp, const ZOV_SAVE_CONTEXT *ctx)
{
    constexpr int losslessEffort = 70, passesForASize = 6;
    const ZOV_SAVE_PARAMS &params = ctx->params;
    const bool lossless = params.quality < 0;
    WebPConfig config;
    webp.WebPConfigInitInternal(&config, WebPPreset(std::clamp<int>(params.webpPreset, 0, WEBP_PRESET_TEXT)),
        float(lossless ? losslessEffort : std::min<int>(params.quality, 100)), WEBP_ENCODER_ABI_VERSION);
    config.lossless = config.exact = lossless;
    config.method = std::clamp<int>(params.webpMethod, 0, 6);
    config.filter_strength = std::clamp<int>(params.webpStrength, 0, 100);
    config.filter_sharpness = std::clamp<int>(params.webpSharpness, 0, 7);
    config.use_sharp_yuv = params.webpSharpYuv != 0;
    config.thread_level = !params.progress && zovCodecThreads(ctx->width, ctx->height) > 1;
    if (params.sizeTarget && !lossless) {
        config.target_size = int(std::min<uint32_t>(params.sizeTarget, INT32_MAX / 1024) * 1024);
        config.pass = passesForASize;
    }
    return config;
}

static int addMetadata(const WebP &webp, const ZovKeptBlocks &blocks, std::string *coded)
{
    if (blocks.exif.empty() && blocks.xmp.empty() && blocks.icc.empty())
        return ZOV_OK;
    const Mux *mux = zovCodec<Mux>();
    if (!mux)
        return ZOV_CODEC_FAILED;
    const WebPData picture = { zovBytesOf(*coded), coded->size() };
    const auto file = zovOwned(mux->WebPMuxCreateInternal(&picture, 0, WEBP_MUX_ABI_VERSION), mux->WebPMuxDelete);
    const auto add = [&](const char *name, std::string_view bytes) {
        const WebPData chunk = { zovBytesOf(bytes), bytes.size() };
        return bytes.empty() || mux->WebPMuxSetChunk(file.get(), name, &chunk, 0) == WEBP_MUX_OK;
    };
    WebPData whole = {};
    if (!file || !add("ICCP", blocks.icc) || !add("EXIF", blocks.exif) || !add("XMP ", blocks.xmp)
        || mux->WebPMuxAssemble(file.get(), &whole) != WEBP_MUX_OK)
        return ZOV_CODEC_FAILED;
    const auto owner = zovOwned(const_cast<uint8_t *>(whole.bytes), webp.WebPFree);
    coded->assign(reinterpret_cast<const char *>(whole.bytes), whole.size);
    return ZOV_OK;
}

static int zovWriteWebP(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    const WebP *webp = zovCodec<WebP>();
    if (!webp)
        return ZOV_CODEC_FAILED;
    ZovSavePixels pixels;
    if (int status = pixels.take(ctx))
        return status;
    std::string coded;
    if (int status = encode(*webp, encoderSettings(*webp, ctx), pixels.data, ctx->width, ctx->height,
            int(pixels.stride), pixels.channels, ctx, &coded))
        return status;
    if (int status = addMetadata(*webp, ZovKeptBlocks(ctx), &coded))
        return status;
    return zovWriteWholeFile(source, coded.data(), coded.size());
}

int zovEncodeWebPToMemory(const void *pixels, int width, int height, int bytesPerLine, int bytesPerPixel, void *buffer,
    int *length, int quality, int *opaque)
{
    const WebP *webp = zovCodec<WebP>();
    if (!webp)
        return ZOV_NOT_THIS_FORMAT;
    if (bytesPerPixel != 3 && bytesPerPixel != 4)
        return ZOV_CODEC_FAILED;
    WebPConfig config;
    webp->WebPConfigInitInternal(
        &config, WEBP_PRESET_DEFAULT, float(std::clamp(quality, 0, 100)), WEBP_ENCODER_ABI_VERSION);
    config.lossless = config.exact = quality < 2;
    config.method = 2; // twice as fast as the default, for a few percent more bytes
    std::string coded;
    WebPBitstreamFeatures features;
    if (encode(*webp, config, static_cast<const uint8_t *>(pixels), width, height, bytesPerLine, bytesPerPixel, nullptr,
            &coded)
        || int64_t(coded.size()) > *length
        || webp->WebPGetFeaturesInternal(zovBytesOf(coded), coded.size(), &features, WEBP_DECODER_ABI_VERSION))
        return ZOV_CODEC_FAILED;
    std::memcpy(buffer, coded.data(), coded.size());
    *length = int(coded.size());
    if (opaque)
        *opaque = bytesPerPixel == 4 && !features.has_alpha;
    return ZOV_OK;
}

int zovDecodeWebPFromMemory(const void *data, int size, void *pixels, int width, int height, int bytesPerLine)
{
    const std::string_view bytes(static_cast<const char *>(data), size_t(std::max(size, 0)));
    const WebP *webp = hasSignature(bytes) ? zovCodec<WebP>() : nullptr;
    if (!webp)
        return ZOV_NOT_THIS_FORMAT;
    WebPBitstreamFeatures features;
    if (webp->WebPGetFeaturesInternal(zovBytesOf(bytes), bytes.size(), &features, WEBP_DECODER_ABI_VERSION)
        || features.width != width || features.height != height || bytesPerLine < 0)
        return ZOV_CORRUPT;
    // The decoder itself refuses lines that are too short for its pixels.
    WebPDecoderConfig config = decodingInto(*webp, pixels, bytesPerLine, height, features.has_alpha);
    return webp->WebPDecode(zovBytesOf(bytes), bytes.size(), &config) ? ZOV_CORRUPT : ZOV_OK;
}

static const ZOV_FORMAT rows[] = {
    { "webp", "WebP", "webp", ZOV_FORMAT_PROBED | ZOV_FORMAT_ACCOUNTS, zovReadWebP, zovWriteWebP,
        zovTrueColourSaveTypes, nullptr, nullptr, nullptr, nullptr, zovStoresExifAndXmp },
};
static const ZovFormatFamily family(rows, libraryName);
