// The JPEG XR reader, on jxrlib. The codec decodes into the file's own pixel format; its converters
// know only some of those, so the samples are brought to 8 bits here. It also trusts its input and
// crashes on damaged files, so it only ever runs isolated.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/tiff/tiffcontents.h"
#include "platform/isolation.h"

#include <QFloat16>
#include <QString>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "libzov/formats/codecs/jpegxr.h"

static ZovJxrStream &streamOf(WMPStream *stream)
{
    return *static_cast<ZovJxrStream *>(stream);
}

static ERR resultOf(WMPStream *stream, bool succeeded)
{
    streamOf(stream).failed |= !succeeded;
    return succeeded ? WMP_errSuccess : WMP_errFileIO;
}

ZovJxrStream::ZovJxrStream(ZOV_STREAM *stream)
    : WMPStream()
    , file(stream)
{
    Close = [](WMPStream **) -> ERR { return WMP_errSuccess; };
    EOS = [](WMPStream *self) -> Bool { return std::feof(streamOf(self).file->file); };
    // The codec reads ahead in packets, also beyond the end.
    Read = [](WMPStream *self, void *target, size_t size) -> ERR {
        const size_t count = zovRead(target, 1, size, streamOf(self).file);
        std::memset(static_cast<uint8_t *>(target) + count, 0, size - count);
        return count == size ? WMP_errSuccess : WMP_errFileIO;
    };
    Write = [](WMPStream *self, const void *bytes, size_t size) {
        return resultOf(self, zovWrite(bytes, size, streamOf(self).file));
    };
    SetPos = [](WMPStream *self, size_t position) {
        return resultOf(self, zovSeek(streamOf(self).file, int64_t(position)));
    };
    GetPos = [](WMPStream *self, size_t *position) {
        const int64_t now = zovTell(streamOf(self).file);
        *position = size_t(now);
        return resultOf(self, now >= 0);
    };
}

namespace {

const struct {
    DPKPROPVARIANT DESCRIPTIVEMETADATA::*field;
    const char *name;
} properties[] = {
    { &DESCRIPTIVEMETADATA::pvarArtist, "Artist" },
    { &DESCRIPTIVEMETADATA::pvarCameraMake, "Camera Maker" },
    { &DESCRIPTIVEMETADATA::pvarCameraModel, "Camera Model" },
    { &DESCRIPTIVEMETADATA::pvarCaption, "Caption" },
    { &DESCRIPTIVEMETADATA::pvarCopyright, "Copyright" },
    { &DESCRIPTIVEMETADATA::pvarDateTime, "Date Time" },
    { &DESCRIPTIVEMETADATA::pvarDocumentName, "Document Name" },
    { &DESCRIPTIVEMETADATA::pvarHostComputer, "Host computer" },
    { &DESCRIPTIVEMETADATA::pvarImageDescription, "Image Description" },
    { &DESCRIPTIVEMETADATA::pvarPageName, "Page Name" },
    { &DESCRIPTIVEMETADATA::pvarPageNumber, "Page Number" },
    { &DESCRIPTIVEMETADATA::pvarRatingStars, "Rating Stars" },
    { &DESCRIPTIVEMETADATA::pvarRatingValue, "Rating Value" },
    { &DESCRIPTIVEMETADATA::pvarSoftware, "Software" },
};

// What the codec finds in the headers
struct Description {
    PKPixelFormatGUID format;
    uint32_t width;
    uint32_t height;
    float xDpi;
    float yDpi;
    uint16_t frames;
    bool hasFrame; // the one asked for
    WmpDEMisc places;
    char texts[std::size(properties)][513];
};

} // namespace

static std::string textOf(const DPKPROPVARIANT &property)
{
    switch (property.vt) {
    case DPKVT_UI1:
        return std::to_string(property.VT.bVal);
    case DPKVT_UI2:
        return std::to_string(property.VT.uiVal);
    case DPKVT_UI4:
        return std::to_string(property.VT.ulVal);
    case DPKVT_LPSTR:
        return property.VT.pszVal;
    case DPKVT_LPWSTR:
        return QString(reinterpret_cast<const QChar *>(property.VT.pwszVal)).toStdString();
    default:
        return {};
    }
}

static bool withDecoder(const ZovBuffer &bytes, ZOV_LOAD_CONTEXT *ctx, const std::function<bool(PKImageDecode *)> &work)
{
    constexpr int leastSeconds = 8, bytesPerExtraSecond = 1 << 20;
    const ZovStreamPtr stream(zovOpenMemoryStream(bytes.data(), bytes.size()));
    const JxrLibrary *jxr = zovCodec<JxrLibrary>();
    const auto run = [&] {
        ZovJxrStream input(stream.get());
        PKImageDecode *decoder = nullptr;
        return !Failed(jxr->PKImageDecode_Create_WMP(&decoder)) && !Failed(decoder->Initialize(decoder, &input))
            && work(decoder);
    };
    const int seconds = leastSeconds + int(bytes.size() / bytesPerExtraSecond);
    return stream && platform::runIsolated(run, seconds, [ctx] { return zovLoadProgress(ctx, 0) != 0; });
}

static bool describe(PKImageDecode *decoder, int frame, Description *file)
{
    U32 frames = 1;
    decoder->GetFrameCount(decoder, &frames);
    const bool hasFrame = !Failed(decoder->SelectFrame(decoder, U32(frame)));
    *file = { decoder->guidPixFormat, uint32_t(decoder->WMP.wmiI.cWidth), uint32_t(decoder->WMP.wmiI.cHeight),
        decoder->fResX, decoder->fResY, uint16_t(frames), hasFrame, decoder->WMP.wmiDEMisc, {} };
    DESCRIPTIVEMETADATA all;
    if (!Failed(decoder->GetDescriptiveMetadata(decoder, &all))) {
        for (size_t i = 0; i < std::size(properties); ++i)
            textOf(all.*properties[i].field).copy(file->texts[i], sizeof file->texts[i] - 1);
    }
    return true;
}

// Floating and fixed point colours are linear light.
static uint8_t levelOf(float value, bool isAlpha)
{
    if (!(value > 0) || value >= 1)
        return value > 0 ? 255 : 0;
    if (!isAlpha)
        value = value <= 0.0031308f ? value * 12.92f : 1.055f * std::pow(value, 1 / 2.4f) - 0.055f;
    return uint8_t(value * 255 + 0.5f);
}

template <typename Sample>
static Sample sampleAt(const uint8_t *pixel, int index)
{
    Sample sample;
    std::memcpy(static_cast<void *>(&sample), pixel + index * sizeof sample, sizeof sample);
    return sample;
}

static bool isLinear(const PKPixelInfo &format)
{
    const BITDEPTH_BITS depth = format.bdBitDepth;
    return depth == BD_16S || depth == BD_16F || depth == BD_32S || depth == BD_32F;
}

static float linearSample(const uint8_t *pixel, int channel, BITDEPTH_BITS depth)
{
    if (depth == BD_16S)
        return sampleAt<int16_t>(pixel, channel) / 8192.0f;
    if (depth == BD_32S)
        return float(sampleAt<int32_t>(pixel, channel)) / (1 << 24);
    return depth == BD_16F ? float(sampleAt<qfloat16>(pixel, channel)) : sampleAt<float>(pixel, channel);
}

static uint8_t channelOf(const uint8_t *pixel, int channel, const PKPixelInfo &format)
{
    const bool isAlpha = channel == 3;
    if (isLinear(format)) {
        const float alpha = format.grBit & PK_pixfmtPreMul && !isAlpha ? linearSample(pixel, 3, format.bdBitDepth) : 1;
        return levelOf(linearSample(pixel, channel, format.bdBitDepth) / (alpha > 0 ? alpha : 1), isAlpha);
    }
    const int fromBlue = 2 - channel;
    switch (format.bdBitDepth) {
    case BD_16:
        return uint8_t(sampleAt<uint16_t>(pixel, channel) >> 8);
    case BD_10:
        return uint8_t(sampleAt<uint32_t>(pixel, 0) >> (10 * fromBlue + 2));
    case BD_5:
        return uint8_t((sampleAt<uint16_t>(pixel, 0) >> 5 * fromBlue & 31) * 255 / 31);
    case BD_565: {
        const int word = sampleAt<uint16_t>(pixel, 0);
        return uint8_t(channel == 1 ? (word >> 5 & 63) * 255 / 63 : (word >> (channel ? 0 : 11) & 31) * 255 / 31);
    }
    default:
        if (format.cfColorFormat == CF_RGBE)
            return levelOf(std::ldexp(float(pixel[channel]), pixel[3] - 136), false);
        return pixel[format.grBit & PK_pixfmtBGR && !isAlpha ? fromBlue : channel];
    }
}

static int putRows(const uint8_t *rows, size_t stride, const PKPixelInfo &format, ZOV_LOAD_CONTEXT *ctx)
{
    const int width = ctx->header.width, channels = ctx->header.components;
    for (int line = 0; line < ctx->header.height; ++line, rows += stride) {
        if (format.bdBitDepth == BD_1)
            std::copy_n(rows, (width + 7) / 8, ctx->lineBuffer);
        for (int x = 0; x < width; ++x) {
            for (int channel = 0; channel < channels; ++channel)
                ctx->lineBuffer[x * channels + channel]
                    = channelOf(rows + size_t(x) * format.cbitUnit / 8, channel, format);
        }
        if (format.grBit & PK_pixfmtPreMul && !isLinear(format))
            zovUnpremultiplyRow(ctx->lineBuffer, width, channels);
        if (int status = zovLoadPutLines(ctx, 0, -1, 1))
            return status;
    }
    return ZOV_OK;
}

// 0 for colours that we cannot show
static int channelsOf(const PKPixelInfo &format)
{
    switch (format.cfColorFormat) {
    case Y_ONLY:
        return 1;
    case CF_RGB:
    case CF_RGBE:
        return format.grBit & PK_pixfmtHasAlpha ? 4 : 3;
    case CMYK:
        return 4;
    default:
        return 0;
    }
}

static ZOV_IMAGE_HEADER headerOf(const Description &file, const PKPixelInfo &format)
{
    ZOV_IMAGE_HEADER header = zovCodecHeader(
        int(file.width), int(file.height), channelsOf(format), int(format.uBitsPerSample), ZOV_COMPRESSION_OTHER);
    std::strcpy(header.compressionText, "JPEG XR");
    const auto dpiOf
        = [](float resolution) { return resolution > 0 && resolution < 1e6f ? int(resolution + 0.5f) : 0; };
    header.xDpi = dpiOf(file.xDpi);
    header.yDpi = dpiOf(file.yDpi);
    if (format.bdBitDepth == BD_1) {
        header.bitCount = 1;
        header.components = 0;
    } else if (format.cfColorFormat == CMYK) {
        header.flags = ZOV_LINE_CMYK;
        header.colorModel = ZOV_MODEL_CMYK;
    }
    return header;
}

static int decodePixels(const ZovBuffer &bytes, const PKPixelInfo &format, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int imageAndAlpha = 2, macroblock = 16;
    const PKRect whole = { 0, 0, ctx->header.width, ctx->header.height };
    const size_t stride = (size_t(whole.Width) + macroblock) * format.cbitUnit / 8 / 16 * 16 + 16;
    const platform::SharedBlock block(stride * (size_t(whole.Height) + macroblock));
    auto *rows = static_cast<uint8_t *>(block.data());
    if (!rows)
        return ZOV_NO_MEMORY;
    const bool decoded = withDecoder(bytes, ctx, [&](PKImageDecode *decoder) {
        decoder->SelectFrame(decoder, U32(ctx->imageIndex));
        decoder->WMP.wmiI.oOrientation = O_NONE;
        decoder->WMP.wmiSCP.uAlphaMode = format.grBit & PK_pixfmtHasAlpha ? imageAndAlpha : 0;
        return !Failed(decoder->Copy(decoder, &whole, rows, U32(stride)));
    });
    return decoded ? putRows(rows, stride, format, ctx) : ZOV_CODEC_FAILED;
}

// The codec does not notice. Its own writer stores where the alpha plane ends in place of its length.
static bool isCutOff(const WmpDEMisc &places, int64_t size)
{
    return int64_t(places.uImageOffset) + places.uImageByteCount > size
        || (int64_t(places.uAlphaOffset) + places.uAlphaByteCount > size && places.uAlphaByteCount != size);
}

// The file is built like TIFF.
static void addMetadata(const ZovBuffer &bytes, bool isLinear, ZOV_LOAD_CONTEXT *ctx)
{
    TiffStructure file;
    TiffDirectory directory;
    if (!file.open(bytes.data(), bytes.size()) || !file.readDirectory(file.firstOffset(), &directory))
        return;
    tiffAddMetadata(file, directory, ctx);
    tiffAccountForTags(file, directory, ctx);
    // Linear light is converted, and then no longer what its profile describes.
    if (isLinear)
        zovRemoveMetadataBlocks(&ctx->metadata, ZOV_BLOCK_ICC);
}

static int zovReadJxr(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (zovPeek(stream, 3) != "II\xBC")
        return ZOV_NOT_THIS_FORMAT;
    const JxrLibrary *jxr = zovCodec<JxrLibrary>();
    if (!jxr)
        return ZOV_CODEC_FAILED;
    ZovBuffer bytes;
    if (int status = zovReadRest(stream, &bytes))
        return status;
    const platform::SharedBlock block(sizeof(Description));
    auto *file = static_cast<Description *>(block.data());
    if (!file)
        return ZOV_NO_MEMORY;
    if (!withDecoder(bytes, ctx, [&](PKImageDecode *decoder) { return describe(decoder, ctx->imageIndex, file); }))
        return ZOV_NOT_THIS_FORMAT;
    PKPixelInfo format = {};
    format.pGUIDPixFmt = &file->format;
    if (Failed(jxr->PixelFormatLookup(&format, LOOKUP_FORWARD)) || !channelsOf(format))
        return zovLoadRefuse(ctx, "Unsupported JPEG XR pixel format");

    for (size_t i = 0; i < std::size(properties); ++i) {
        if (const size_t length = strnlen(file->texts[i], sizeof file->texts[i]))
            zovAddInfoText(ctx, properties[i].name, file->texts[i], int(length));
    }
    addMetadata(bytes, isLinear(format), ctx);
    ctx->imageCount = file->frames;
    if (!file->hasFrame || !zovCodecSizeIsSane(file->width, file->height))
        return ZOV_READ_ERROR;
    ZOV_IMAGE_HEADER header = headerOf(*file, format);
    if (!zovIsPlausible(header, int64_t(bytes.size())))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = decodePixels(bytes, format, ctx);
    zovLoadEnd(ctx);
    return !status && isCutOff(file->places, int64_t(bytes.size())) ? ZOV_READ_ERROR : status;
}

static const ZOV_FORMAT rows[] = {
    { "jxr", "JPEG XR", "jxr,wdp", ZOV_FORMAT_TELLS_ALL, zovReadJxr, zovWriteJxr, zovKolorRawSaveTypes, nullptr,
        nullptr, nullptr, nullptr, zovStoresResolution },
};
static const ZovFormatFamily family(rows, jxrLibraryName);
