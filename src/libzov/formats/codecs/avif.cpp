// AVIF through libavif. The picture is delivered cropped, turned and mirrored as the file says.
#include "libzov/core/parallel.h"
#include "libzov/formats/codecs/boxes.h"
#include "libzov/formats/codecs/codecsupport.h"
#include "libzov/formats/codecs/codedcolours.h"
#include "libzov/formats/common/animation.h"
#include "platform/quietlibraries.h"

#include <avif/avif.h>

#include <algorithm>
#include <cstring>

namespace {

constexpr char libraryName[] = "avif";

struct Avif : ZovCodecLibrary {
    Avif()
        : ZovCodecLibrary(libraryName)
    {
    }
    ZOV_IMPORT(avifDecoderCreate);
    ZOV_IMPORT(avifDecoderDestroy);
    ZOV_IMPORT(avifDecoderSetIO);
    ZOV_IMPORT(avifDecoderParse);
    ZOV_IMPORT(avifDecoderNthImage);
    ZOV_IMPORT(avifCropRectConvertCleanApertureBox);
    ZOV_IMPORT(avifRGBImageSetDefaults);
    ZOV_IMPORT(avifImageYUVToRGB);
    ZOV_IMPORT(avifImageRGBToYUV);
    ZOV_IMPORT(avifImageCreate);
    ZOV_IMPORT(avifImageDestroy);
    ZOV_IMPORT(avifImageSetProfileICC);
    ZOV_IMPORT(avifImageSetMetadataExif);
    ZOV_IMPORT(avifImageSetMetadataXMP);
    ZOV_IMPORT(avifEncoderCreate);
    ZOV_IMPORT(avifEncoderDestroy);
    ZOV_IMPORT(avifEncoderWrite);
    ZOV_IMPORT(avifRWDataFree);
};

// Gives the decoder the ranges that it asks for, so a probe reads little.
struct StreamInput : avifIO {
    explicit StreamInput(ZOV_STREAM *source)
        : avifIO()
        , stream(source)
    {
        sizeHint = uint64_t(source->size);
        read = [](avifIO *io, uint32_t, uint64_t offset, size_t size, avifROData *out) {
            auto *self = static_cast<StreamInput *>(io);
            if (offset > io->sizeHint || !zovSeek(self->stream, int64_t(offset)))
                return AVIF_RESULT_IO_ERROR;
            size = std::min<uint64_t>(size, io->sizeHint - offset);
            if (size && zovReadBlock(self->stream, size, &self->range))
                return AVIF_RESULT_IO_ERROR;
            *out = { self->range.data(), size };
            return AVIF_RESULT_OK;
        };
    }

    ZOV_STREAM *stream;
    ZovBuffer range;
};

// Where the shown pixels lie among the decoded ones, counted in pixels
struct View {
    int width;
    int height;
    ptrdiff_t first;
    ptrdiff_t toRight;
    ptrdiff_t down;

    void mirror()
    {
        first += (width - 1) * toRight;
        toRight = -toRight;
    }
    void flip()
    {
        first += (height - 1) * down;
        down = -down;
    }
    void turnLeft()
    {
        mirror();
        std::swap(width, height);
        std::swap(toRight, down);
    }
};

} // namespace

static View viewOf(const Avif &avif, const avifImage &image)
{
    avifCropRect crop;
    avifDiagnostics ignored = {};
    if (!(image.transformFlags & AVIF_TRANSFORM_CLAP)
        || !avif.avifCropRectConvertCleanApertureBox(
            &crop, &image.clap, image.width, image.height, AVIF_PIXEL_FORMAT_YUV444, &ignored)
        || uint64_t(crop.x) + crop.width > image.width || uint64_t(crop.y) + crop.height > image.height)
        crop = { 0, 0, image.width, image.height };
    View view = { int(crop.width), int(crop.height), ptrdiff_t(crop.y) * image.width + crop.x, 1, image.width };
    for (int turns = image.transformFlags & AVIF_TRANSFORM_IROT ? image.irot.angle & 3 : 0; turns > 0; --turns)
        view.turnLeft();
    if (image.transformFlags & AVIF_TRANSFORM_IMIR) {
        const auto [leftToRight] = image.imir; // its only member has another name since libavif 1
        leftToRight ? view.mirror() : view.flip();
    }
    return view;
}

static int statusOf(avifResult result)
{
    return result == AVIF_RESULT_TRUNCATED_DATA || result == AVIF_RESULT_IO_ERROR ? ZOV_READ_ERROR : ZOV_CORRUPT;
}

static avifRGBImage rgbOver(
    const Avif &avif, const avifImage *image, const uint8_t *pixels, size_t stride, int channels)
{
    avifRGBImage rgb;
    avif.avifRGBImageSetDefaults(&rgb, image);
    rgb.depth = 8;
    rgb.format = channels == 4 ? AVIF_RGB_FORMAT_RGBA : AVIF_RGB_FORMAT_RGB;
    rgb.pixels = const_cast<uint8_t *>(pixels);
    rgb.rowBytes = uint32_t(stride);
    return rgb;
}

static ZovCodedColours coloursOf(const avifImage &image)
{
    return image.icc.size ? ZovCodedColours() : ZovCodedColours{ image.colorPrimaries, image.transferCharacteristics };
}

// The picture as it is stored, in rows without padding
static int decodeInto(const Avif &avif, const avifImage *image, int channels, uint8_t *pixels)
{
    const ZovCodedColours colours = coloursOf(*image);
    const size_t rowSize = size_t(image->width) * channels;
    if (!colours.isHighRange()) {
        avifRGBImage rgb = rgbOver(avif, image, pixels, rowSize, channels);
        return avif.avifImageYUVToRGB(image, &rgb) ? ZOV_CODEC_FAILED : ZOV_OK;
    }
    ZovBuffer deep;
    if (!deep.allocate(2 * uint64_t(rowSize) * image->height))
        return ZOV_NO_MEMORY;
    avifRGBImage rgb = rgbOver(avif, image, deep.data(), 2 * rowSize, channels);
    rgb.depth = 16;
    if (avif.avifImageYUVToRGB(image, &rgb))
        return ZOV_CODEC_FAILED;
    const auto *samples = reinterpret_cast<const uint16_t *>(deep.data());
    ZovRangeMapper(colours).mapPixels(samples, size_t(image->width) * image->height, channels, pixels);
    return ZOV_OK;
}

static int putPixels(const Avif &avif, const avifImage *image, const View &view, ZOV_LOAD_CONTEXT *ctx)
{
    const ZOV_BITMAP &bitmap = ctx->bitmap;
    const int channels = bitmap.bytesPerPixel;
    if (!coloursOf(*image).isHighRange() && view.toRight == 1 && view.down > 0 && view.width == int(image->width)
        && view.height == int(image->height)) {
        avifRGBImage rgb = rgbOver(avif, image, bitmap.data, bitmap.bytesPerLine, channels);
        return avif.avifImageYUVToRGB(image, &rgb) ? ZOV_CODEC_FAILED : ZOV_OK;
    }
    ZovBuffer stored;
    if (!stored.allocate(uint64_t(image->width) * image->height * channels))
        return ZOV_NO_MEMORY;
    if (int status = decodeInto(avif, image, channels, stored.data()))
        return status;
    zovParallelRows(view.height, view.width * 4, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            for (int x = 0; x < view.width; ++x) {
                const ptrdiff_t source = view.first + y * view.down + x * view.toRight;
                std::copy_n(stored.data() + source * channels, channels, zovRow(&bitmap, y) + x * channels);
            }
        }
    });
    return ZOV_OK;
}

static int beginPicture(const avifDecoder &decoder, const View &view, ZOV_LOAD_CONTEXT *ctx)
{
    ZOV_IMAGE_HEADER header = zovCodecHeader(
        view.width, view.height, decoder.alphaPresent ? 4 : 3, int(decoder.image->depth), ZOV_COMPRESSION_OTHER);
    std::strcpy(header.compressionText, "AV1");
    ctx->info.flags |= ZOV_INFO_ORIENTATION_APPLIED;
    return zovLoadBegin(ctx, &header);
}

static int zovReadAvif(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBrand(stream, { "avif", "avis" }))
        return ZOV_NOT_THIS_FORMAT;
    const Avif *avif = zovCodec<Avif>();
    if (!avif)
        return ZOV_CODEC_FAILED;
    const platform::QuietLibraries quiet;
    StreamInput input(stream);
    const auto decoder = zovOwned(avif->avifDecoderCreate(), avif->avifDecoderDestroy);
    decoder->strictFlags = AVIF_STRICT_DISABLED;
    decoder->imageDimensionLimit = ZOV_MAX_SIDE; // the number of pixels has a limit of its own
    decoder->ignoreExif = !zovLoadWantsBlock(ctx, ZOV_BLOCK_EXIF);
    decoder->ignoreXMP = !zovLoadWantsBlock(ctx, ZOV_BLOCK_XMP);
    avif->avifDecoderSetIO(decoder.get(), &input);
    avifResult result = avif->avifDecoderParse(decoder.get());
    if (result == AVIF_RESULT_INVALID_EXIF_PAYLOAD) {
        decoder->ignoreExif = true;
        result = avif->avifDecoderParse(decoder.get());
    }
    if (result)
        return statusOf(result);

    const avifImage *image = decoder->image;
    if (image->matrixCoefficients != AVIF_MATRIX_COEFFICIENTS_IDENTITY)
        ctx->info.holds |= ZOV_CODED_WITH_LOSS;
    zovAddExifStructure(ctx, image->exif.data, image->exif.size);
    if (image->xmp.size)
        zovAddMetadataBlock(ctx, ZOV_BLOCK_XMP, image->xmp.data, image->xmp.size);
    if (image->icc.size)
        zovAddMetadataBlock(ctx, ZOV_BLOCK_ICC, image->icc.data, image->icc.size);
    coloursOf(*image).addProfile(ctx);
    zovSetFrames(ctx, decoder->imageCount);
    zovAccountForHeifItems(stream, ctx, ctx->imageCount);
    zovAccountForBoxes(stream, ctx, { "ftyp", "meta", "mdat", ctx->imageCount > 1 ? "moov" : "meta" });
    if (ctx->infoOnly)
        return beginPicture(*decoder, viewOf(*avif, *image), ctx);
    if (int status = zovLoadProgress(ctx, 0))
        return status;

    decoder->maxThreads = zovCodecThreads(image->width, image->height);
    if ((result = avif->avifDecoderNthImage(decoder.get(), uint32_t(ctx->imageIndex))))
        return statusOf(result);
    const View view = viewOf(*avif, *decoder->image);
    if (int status = beginPicture(*decoder, view, ctx))
        return status;
    const int status = putPixels(*avif, decoder->image, view, ctx);
    zovLoadEnd(ctx);
    return status ? status : zovLoadProgress(ctx, view.height);
}

static avifPixelFormat samplingOf(const ZOV_SAVE_CONTEXT *ctx, bool lossless)
{
    if (ctx->sourceType == ZOV_GREY)
        return AVIF_PIXEL_FORMAT_YUV400;
    if (lossless || ctx->params.avifFormat < 1)
        return AVIF_PIXEL_FORMAT_YUV444;
    return ctx->params.avifFormat == 1 ? AVIF_PIXEL_FORMAT_YUV422 : AVIF_PIXEL_FORMAT_YUV420;
}

static int zovWriteAvif(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    const Avif *avif = zovCodec<Avif>();
    if (!avif)
        return ZOV_CODEC_FAILED;
    if (int64_t(ctx->width) * ctx->height > AVIF_DEFAULT_IMAGE_SIZE_LIMIT) // the codec reads no more
        return ZOV_BAD_ARGUMENT;
    ZovSavePixels pixels;
    if (int status = pixels.take(ctx, ctx->bitsPerPixel == 32 ? 4 : 3))
        return status;

    const int quality = std::clamp<int>(ctx->params.quality, 0, 100);
    const bool lossless = quality == 100;
    const auto image = zovOwned(
        avif->avifImageCreate(ctx->width, ctx->height, 8, samplingOf(ctx, lossless)), avif->avifImageDestroy);
    const ZovKeptBlocks blocks(ctx);
    if (blocks.icc.empty()) {
        image->colorPrimaries = AVIF_COLOR_PRIMARIES_BT709;
        image->transferCharacteristics = AVIF_TRANSFER_CHARACTERISTICS_SRGB;
    }
    image->matrixCoefficients
        = lossless && ctx->sourceType != ZOV_GREY ? AVIF_MATRIX_COEFFICIENTS_IDENTITY : AVIF_MATRIX_COEFFICIENTS_BT601;
    // Since libavif 1 these tell whether there was memory; the sizes always do.
    void(avif->avifImageSetProfileICC(image.get(), zovBytesOf(blocks.icc), blocks.icc.size()));
    void(avif->avifImageSetMetadataXMP(image.get(), zovBytesOf(blocks.xmp), blocks.xmp.size()));
    // This also turns the orientation tag into the container's own properties.
    if (!blocks.exif.empty())
        void(avif->avifImageSetMetadataExif(image.get(), zovBytesOf(blocks.exif), blocks.exif.size()));
    if (image->icc.size != blocks.icc.size() || image->xmp.size != blocks.xmp.size()
        || image->exif.size != blocks.exif.size())
        return ZOV_NO_MEMORY;
    avifRGBImage rgb = rgbOver(*avif, image.get(), pixels.data, pixels.stride, pixels.channels);
    rgb.avoidLibYUV = lossless;
    if (avif->avifImageRGBToYUV(image.get(), &rgb))
        return ZOV_CODEC_FAILED;

    const auto encoder = zovOwned(avif->avifEncoderCreate(), avif->avifEncoderDestroy);
    encoder->maxThreads = zovCodecThreads(ctx->width, ctx->height);
    encoder->speed = std::clamp<int>(ctx->params.avifSpeed, AVIF_SPEED_SLOWEST, AVIF_SPEED_FASTEST);
    encoder->minQuantizer = encoder->maxQuantizer = ((100 - quality) * AVIF_QUANTIZER_WORST_QUALITY + 50) / 100;
    encoder->minQuantizerAlpha = encoder->maxQuantizerAlpha = AVIF_QUANTIZER_LOSSLESS;
    encoder->autoTiling = true;
    avifRWData coded = {};
    const auto codedOwner = zovOwned(&coded, avif->avifRWDataFree);
    if (avif->avifEncoderWrite(encoder.get(), image.get(), &coded))
        return ZOV_CODEC_FAILED;
    if (int status = zovSaveProgress(ctx, 0))
        return status;
    return zovWriteWholeFile(source, coded.data, coded.size);
}

static const ZOV_FORMAT rows[] = {
    { "avif", "AVIF", "avif", ZOV_FORMAT_PROBED | ZOV_FORMAT_ACCOUNTS, zovReadAvif, zovWriteAvif, zovKolorRawSaveTypes,
        nullptr, nullptr, nullptr, nullptr, zovStoresExifAndXmp },
};
static const ZovFormatFamily family(rows, libraryName);
