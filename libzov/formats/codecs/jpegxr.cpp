// The JPEG XR reader, on jxrlib. The codec decodes into the file's own pixel format; its converters
// know only some of those, so the samples are brought to 8 bits here.
#include <QFloat16>
#include <QString>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "libzov/formats/codecs/jpegxr.h"

// Valid because the stream given to the decoder is a ZovJxrStream, whose base pointer comes back
// in the callbacks.
static ZovJxrStream &streamOf(WMPStream *stream)
{
    return *static_cast<ZovJxrStream *>(stream);
}

// Besides answering the codec, this keeps a failure in the stream. A later success does not clear
// it.
static ERR resultOf(WMPStream *stream, bool succeeded)
{
    streamOf(stream).failed |= !succeeded;
    return succeeded ? WMP_errSuccess : WMP_errFileIO;
}

ZovJxrStream::ZovJxrStream(ZOV_STREAM *stream)
    : WMPStream()
    , file(stream)
{
    // The file is borrowed from the caller, so closing the codec's stream leaves it open.
    Close = [](WMPStream **) -> ERR { return WMP_errSuccess; };
    EOS = [](WMPStream *self) -> Bool { return std::feof(streamOf(self).file->file); };
    // The codec reads ahead in packets, also beyond the end.
    Read = [](WMPStream *self, void *target, size_t size) -> ERR {
        // A short read still fills the whole target: if 60 of 100 bytes arrive, the other 40
        // become zero and an error is returned.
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
        // A negative position means that the file could not tell it, whatever was stored in the
        // target.
        return resultOf(self, now >= 0);
    };
}

static void zovAddJxrMetadataProperty(ZOV_LOAD_CONTEXT *ctx, const DPKPROPVARIANT &property, const char *name)
{
    constexpr int longestText = 512;
    switch (property.vt) {
    case DPKVT_UI1:
        return zovAddInfoInt(ctx, name, property.VT.bVal);
    case DPKVT_UI2:
        return zovAddInfoInt(ctx, name, property.VT.uiVal);
    case DPKVT_UI4:
        // A 32-bit unsigned value can lie beyond the range of int, so it goes out as text.
        return zovAddInfoText(ctx, name, std::to_string(property.VT.ulVal).c_str());
    case DPKVT_LPSTR:
        return zovAddInfoText(ctx, name, property.VT.pszVal);
    case DPKVT_LPWSTR:
        // The cut comes after the conversion, so the limit counts UTF-8 bytes and not characters.
        return zovAddInfoText(
            ctx, name, QString::fromUtf16(property.VT.pwszVal).toUtf8().left(longestText).constData());
    // A property that the file does not have carries an empty type and ends here without an entry.
    default:
        return;
    }
}

static void readProperties(PKImageDecode *decoder, ZOV_LOAD_CONTEXT *ctx)
{
    DESCRIPTIVEMETADATA all;
    // Failing to get the texts is no error of the image, which is read all the same.
    if (!(ctx->params.flags & ZOV_LOAD_INFO_TEXTS) || Failed(decoder->GetDescriptiveMetadata(decoder, &all)))
        return;
    // The pairs refer to the fields of the local structure and do not copy them.
    const std::pair<const DPKPROPVARIANT &, const char *> properties[] = { { all.pvarArtist, "Artist" },
        { all.pvarCameraMake, "Camera Maker" }, { all.pvarCameraModel, "Camera Model" }, { all.pvarCaption, "Caption" },
        { all.pvarCopyright, "Copyright" }, { all.pvarDateTime, "Date Time" },
        { all.pvarDocumentName, "Document Name" }, { all.pvarHostComputer, "Host computer" },
        { all.pvarImageDescription, "Image Description" }, { all.pvarPageName, "Page Name" },
        { all.pvarPageNumber, "Page Number" }, { all.pvarRatingStars, "Rating Stars" },
        { all.pvarRatingValue, "Rating Value" }, { all.pvarSoftware, "Software" } };
    for (const auto &[property, name] : properties)
        zovAddJxrMetadataProperty(ctx, property, name);
}

// Floating and fixed point colours are linear light.
static uint8_t levelOf(float value, bool isAlpha)
{
    // Written as a negation so that NaN gives 0 as well. What is left for the curve lies between 0
    // and 1.
    if (!(value > 0) || value >= 1)
        return value > 0 ? 255 : 0;
    // The sRGB curve, for colours but not for alpha, which is a plain share. A colour of 0.5
    // becomes 0.735 and then 188, an alpha of 0.5 becomes 128.
    if (!isAlpha)
        value = value <= 0.0031308f ? value * 12.92f : 1.055f * std::pow(value, 1 / 2.4f) - 0.055f;
    return uint8_t(value * 255 + 0.5f);
}

template <typename Sample>
static Sample sampleAt(const uint8_t *pixel, int index)
{
    // Copied bytewise, because a pixel in the row need not be aligned for the sample's type.
    Sample sample;
    std::memcpy(static_cast<void *>(&sample), pixel + index * sizeof sample, sizeof sample);
    return sample;
}

// Gives one 8-bit channel of a pixel, in the order red, green, blue, alpha. In the packed formats
// blue sits in the lowest bits, so fromBlue counts the fields below the wanted one.
static uint8_t channelOf(const uint8_t *pixel, int channel, const PKPixelInfo &format)
{
    const bool isAlpha = channel == 3;
    const int fromBlue = 2 - channel;
    switch (format.bdBitDepth) {
    case BD_16:
        return uint8_t(sampleAt<uint16_t>(pixel, channel) >> 8);
    case BD_16S:
        // Fixed point with 13 bits of fraction: 8192 is 1.0, so 4096 is 0.5 and gives 188 as a
        // colour.
        return levelOf(sampleAt<int16_t>(pixel, channel) / 8192.0f, isAlpha);
    case BD_16F:
        return levelOf(sampleAt<qfloat16>(pixel, channel), isAlpha);
    case BD_32S:
        // Fixed point with 24 bits of fraction. Values below 0 or above 1 are possible and are
        // clamped by levelOf.
        return levelOf(float(sampleAt<int32_t>(pixel, channel)) / (1 << 24), isAlpha);
    case BD_32F:
        return levelOf(sampleAt<float>(pixel, channel), isAlpha);
    case BD_10:
        // Ten bits per colour, of which the upper eight are kept. The shifts are 22, 12 and 2 for
        // red, green and blue, and the cast drops the fields above.
        return uint8_t(sampleAt<uint32_t>(pixel, 0) >> (10 * fromBlue + 2));
    case BD_5:
        // Scales 0 to 31 onto 0 to 255, so 31 gives 255 and 16 gives 131.
        return uint8_t((sampleAt<uint16_t>(pixel, 0) >> 5 * fromBlue & 31) * 255 / 31);
    case BD_565: {
        const int word = sampleAt<uint16_t>(pixel, 0);
        // Green has six bits in the middle, red five above it and blue five below it. The word
        // 0xF800 gives 255 for red and 0 for the others.
        return uint8_t(channel == 1 ? (word >> 5 & 63) * 255 / 63 : (word >> (channel ? 0 : 11) & 31) * 255 / 31);
    }
    default:
        // The fourth byte is an exponent shared by the three colours. Its bias is 128, and 8 more
        // turn the byte into a fraction: 128 with exponent 128 is 128 / 256 = 0.5, which gives
        // 188.
        if (format.cfColorFormat == CF_RGBE)
            return levelOf(std::ldexp(float(pixel[channel]), pixel[3] - 136), false);
        // For BGR the channels 0 and 2 change places. Alpha stays at index 3.
        return pixel[format.grBit & PK_pixfmtBGR && !isAlpha ? fromBlue : channel];
    }
}

static int putRows(const uint8_t *rows, size_t stride, const PKPixelInfo &format, ZOV_LOAD_CONTEXT *ctx)
{
    const int width = ctx->header.width, channels = ctx->header.components;
    for (int line = 0; line < ctx->header.height; ++line, rows += stride) {
        // Black and white rows are already packed, eight pixels to a byte, rounded up: 10 pixels
        // take 2 bytes.
        if (format.bdBitDepth == BD_1)
            std::copy_n(rows, (width + 7) / 8, ctx->lineBuffer);
        // cbitUnit is the step from pixel to pixel in bits, padding included. At 32 bits pixel 3
        // begins at byte 12, even if the format has three channels.
        for (int x = 0; x < width; ++x) {
            for (int channel = 0; channel < channels; ++channel)
                ctx->lineBuffer[x * channels + channel]
                    = channelOf(rows + size_t(x) * format.cbitUnit / 8, channel, format);
        }
        // Done on the finished 8-bit row, as the division needs colours and alpha side by side.
        if (format.grBit & PK_pixfmtPreMul)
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
        // An alpha plane beside CMYK is not counted and so not delivered.
        return 4;
    default:
        return 0;
    }
}

static ZOV_IMAGE_HEADER headerOf(const PKImageDecode &decoder, const PKPixelInfo &format)
{
    const CWMImageInfo &image = decoder.WMP.wmiI;
    ZOV_IMAGE_HEADER header = zovCodecHeader(
        int(image.cWidth), int(image.cHeight), channelsOf(format), int(format.uBitsPerSample), ZOV_COMPRESSION_OTHER);
    std::strcpy(header.compressionText, "JPEG XR");
    // The range check keeps negative, NaN and huge values out of the cast to int. They become 0,
    // while 71.9 becomes 72.
    const auto dpiOf
        = [](float resolution) { return resolution > 0 && resolution < 1e6f ? int(resolution + 0.5f) : 0; };
    header.xDpi = dpiOf(decoder.fResX);
    header.yDpi = dpiOf(decoder.fResY);
    if (format.bdBitDepth == BD_1) {
        header.bitCount = 1;
        header.components = 0;
    } else if (format.cfColorFormat == CMYK) {
        header.flags = ZOV_LINE_CMYK;
        header.colorModel = ZOV_MODEL_CMYK;
    }
    return header;
}

static int decodePixels(PKImageDecode *decoder, const PKPixelInfo &format, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int imageAndAlpha = 2, macroblock = 16;
    const PKRect whole = { 0, 0, ctx->header.width, ctx->header.height };
    // Rows come as they are stored, matching the width and height that the header has announced.
    decoder->WMP.wmiI.oOrientation = O_NONE;
    decoder->WMP.wmiSCP.uAlphaMode = format.grBit & PK_pixfmtHasAlpha ? imageAndAlpha : 0;
    // Leaves room for a macroblock to the right and, in the allocation, below the image. The
    // result is a multiple of 16: at width 100 and 24 bits, 116 pixels take 348 bytes, cut to 336
    // and raised to 352.
    const size_t stride = (size_t(whole.Width) + macroblock) * format.cbitUnit / 8 / 16 * 16 + 16;
    const auto rows
        = zovOwned(static_cast<uint8_t *>(std::calloc(stride, size_t(whole.Height) + macroblock)), std::free);
    if (!rows)
        return ZOV_NO_MEMORY;
    if (Failed(decoder->Copy(decoder, &whole, rows.get(), U32(stride))))
        return ZOV_CODEC_FAILED;
    return putRows(rows.get(), stride, format, ctx);
}

static int zovReadJxr(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    PKImageDecode *decoder = nullptr;
    if (zovPeek(stream, 3) != "II\xBC" || Failed(PKImageDecode_Create_WMP(&decoder)))
        return ZOV_NOT_THIS_FORMAT;
    // Declared before the owner of the decoder, so the decoder is released while its stream still
    // exists.
    ZovJxrStream input(stream);
    const std::unique_ptr<PKImageDecode, ZovJxrRelease> owner(decoder);
    if (Failed(decoder->Initialize(decoder, &input)))
        return ZOV_NOT_THIS_FORMAT;
    PKPixelInfo format = {};
    // The lookup searches by this identifier and fills in the other fields, so it must be set
    // first.
    format.pGUIDPixFmt = &decoder->guidPixFormat;
    if (Failed(PixelFormatLookup(&format, LOOKUP_FORWARD)) || !channelsOf(format))
        return zovLoadRefuse(ctx, "Unsupported JPEG XR pixel format");

    readProperties(decoder, ctx);
    // Stays 1 if the count cannot be had, since the result of the call is not looked at.
    U32 frames = 1;
    decoder->GetFrameCount(decoder, &frames);
    ctx->imageCount = int(frames);
    // The frame is selected before its size is read, and the size is checked before headerOf
    // narrows it to int.
    if (Failed(decoder->SelectFrame(decoder, U32(ctx->imageIndex)))
        || !zovCodecSizeIsSane(int64_t(decoder->WMP.wmiI.cWidth), int64_t(decoder->WMP.wmiI.cHeight)))
        return ZOV_READ_ERROR;
    ZOV_IMAGE_HEADER header = headerOf(*decoder, format);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = decodePixels(decoder, format, ctx);
    zovLoadEnd(ctx);
    const WmpDEMisc &places = decoder->WMP.wmiDEMisc;
    // A cut file may still decode, as missing bytes are read as zeros. The end that the container
    // claims gives it away: offset 200 plus 1000 bytes is beyond a file of 900. The sum is made in
    // 64 bits so that it cannot wrap.
    return !status && int64_t(places.uImageOffset) + places.uImageByteCount > stream->size ? ZOV_READ_ERROR : status;
}

static const ZOV_FORMAT rows[] = {
    { "jxr", "JPEG XR", "jxr,wdp", 0, zovReadJxr, zovWriteJxr, zovGreyAndTrueColourSaveTypes },
};
static const ZovFormatFamily family(rows);
