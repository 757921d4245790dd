// JPEG-LS through CharLS.
#include "libzov/formats/codecs/codecsupport.h"

#include <charls/charls.h>

#include <algorithm>
#include <cstring>

namespace {

constexpr char libraryName[] = "charls";

struct CharLs : ZovCodecLibrary {
    CharLs()
        : ZovCodecLibrary(libraryName)
    {
    }
    ZOV_IMPORT(charls_jpegls_decoder_create);
    ZOV_IMPORT(charls_jpegls_decoder_destroy);
    ZOV_IMPORT(charls_jpegls_decoder_set_source_buffer);
    ZOV_IMPORT(charls_jpegls_decoder_read_header);
    ZOV_IMPORT(charls_jpegls_decoder_get_frame_info);
    ZOV_IMPORT(charls_jpegls_decoder_get_interleave_mode);
    ZOV_IMPORT(charls_jpegls_decoder_decode_to_buffer);
};

} // namespace

// Stops at the frame header of JPEG-LS; other JPEG files have other markers before theirs or as it.
static bool findFrame(ZOV_STREAM *stream, charls_frame_info *frame)
{
    constexpr int startMarker = 0xFFD8, frameMarker = 0xFFF7, firstApplicationMarker = 0xFFE0;
    if (zovReadWordBE(stream) != startMarker)
        return false;
    for (int marker; (marker = zovReadWordBE(stream)) >= firstApplicationMarker;) {
        const int length = zovReadWordBE(stream);
        if (marker == frameMarker) {
            frame->bits_per_sample = std::getc(stream->file);
            frame->height = zovReadWordBE(stream);
            frame->width = zovReadWordBE(stream);
            frame->component_count = std::getc(stream->file);
            return true;
        }
        if (length < 2 || !zovSkip(stream, length - 2))
            break;
    }
    return false;
}

static int putSamples(const ZovBuffer &samples, const charls_frame_info &frame, bool isPlanar, ZOV_LOAD_CONTEXT *ctx)
{
    const int bits = frame.bits_per_sample, largest = (1 << bits) - 1;
    const size_t width = frame.width, channels = frame.component_count;
    for (size_t line = 0; line < frame.height; ++line) {
        for (size_t channel = 0; channel < channels; ++channel) {
            const size_t first = isPlanar ? (channel * frame.height + line) * width : line * width * channels + channel;
            for (size_t x = 0; x < width; ++x) {
                const size_t index = first + (isPlanar ? x : x * channels);
                ctx->lineBuffer[x * channels + channel]
                    = uint8_t(bits > 8 ? reinterpret_cast<const uint16_t *>(samples.data())[index] >> (bits - 8)
                                       : samples.data()[index] * 255 / largest);
            }
        }
        if (int status = zovLoadPutLines(ctx, 0, -1, 1))
            return status;
    }
    zovLoadEnd(ctx);
    return ZOV_OK;
}

static int decode(const CharLs &charLs, const ZovBuffer &bytes, ZOV_LOAD_CONTEXT *ctx)
{
    const auto failed = [](charls_jpegls_errc result) { return result != charls_jpegls_errc::success; };
    const auto decoder = zovOwned(charLs.charls_jpegls_decoder_create(), charLs.charls_jpegls_decoder_destroy);
    if (!decoder || failed(charLs.charls_jpegls_decoder_set_source_buffer(decoder.get(), bytes.data(), bytes.size())))
        return ZOV_NO_MEMORY;
    const charls_jpegls_errc result = charLs.charls_jpegls_decoder_read_header(decoder.get());
    if (result == charls_jpegls_errc::parameter_value_not_supported
        || result == charls_jpegls_errc::jpegls_preset_extended_parameter_type_not_supported)
        return zovLoadRefuse(ctx, "Unsupported kind of JPEG-LS picture");
    charls_frame_info frame;
    charls_interleave_mode order;
    if (failed(result) || failed(charLs.charls_jpegls_decoder_get_frame_info(decoder.get(), &frame))
        || failed(charLs.charls_jpegls_decoder_get_interleave_mode(decoder.get(), &order))
        || int64_t(frame.width) != ctx->header.width || int64_t(frame.height) != ctx->header.height
        || frame.component_count != ctx->header.components)
        return ZOV_CORRUPT;

    ZovBuffer samples;
    if (!samples.allocate(
            uint64_t(frame.width) * frame.height * frame.component_count * (frame.bits_per_sample > 8 ? 2 : 1)))
        return ZOV_NO_MEMORY;
    if (failed(charLs.charls_jpegls_decoder_decode_to_buffer(decoder.get(), samples.data(), samples.size(), 0)))
        return ZOV_CORRUPT;
    return putSamples(samples, frame, order == charls_interleave_mode::none, ctx);
}

static int zovReadJpegLs(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int64_t start = zovTell(stream);
    charls_frame_info frame;
    if (!findFrame(stream, &frame))
        return ZOV_NOT_THIS_FORMAT;
    if (!zovCodecSizeIsSane(frame.width, frame.height) || frame.component_count < 1 || frame.component_count > 4
        || frame.bits_per_sample < 2 || frame.bits_per_sample > 16)
        return ZOV_CORRUPT;
    ZOV_IMAGE_HEADER header = zovCodecHeader(
        int(frame.width), int(frame.height), frame.component_count, frame.bits_per_sample, ZOV_COMPRESSION_OTHER);
    std::strcpy(header.compressionText, "JPEG-LS");
    if (int status = zovLoadBegin(ctx, &header))
        return status;

    const CharLs *charLs = zovCodec<CharLs>();
    if (!charLs)
        return ZOV_CODEC_FAILED;
    ZovBuffer bytes;
    zovSeek(stream, start);
    if (int status = zovReadRest(stream, &bytes))
        return status;
    // The codec needs seconds to notice that a file is cut off, and gives nothing of it then.
    if (std::string_view(reinterpret_cast<const char *>(bytes.data()), bytes.size()).rfind("\xFF\xD9")
        == std::string::npos)
        return ZOV_READ_ERROR;
    return decode(*charLs, bytes, ctx);
}

static const ZOV_FORMAT rows[] = {
    { "jls", "JPEG-LS", "jls", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovReadJpegLs },
};
static const ZovFormatFamily family(rows, libraryName);
