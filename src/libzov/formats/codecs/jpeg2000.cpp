// JPEG 2000 through OpenJPEG: JP2 files and bare code streams.
#include "libzov/core/parallel.h"
#include "libzov/core/pixels/colorspaces.h"
#include "libzov/formats/codecs/codecsupport.h"
#include "libzov/metadata/photoshopresources.h"
#include "platform/isolation.h"

#include <openjpeg.h>

#include <algorithm>
#include <cstring>
#include <vector>

namespace {

constexpr char libraryName[] = "openjp2";

struct OpenJpeg : ZovCodecLibrary {
    OpenJpeg()
        : ZovCodecLibrary(libraryName)
    {
    }
    ZOV_IMPORT(opj_stream_create);
    ZOV_IMPORT(opj_stream_destroy);
    ZOV_IMPORT(opj_stream_set_user_data);
    ZOV_IMPORT(opj_stream_set_user_data_length);
    ZOV_IMPORT(opj_stream_set_read_function);
    ZOV_IMPORT(opj_stream_set_write_function);
    ZOV_IMPORT(opj_stream_set_skip_function);
    ZOV_IMPORT(opj_stream_set_seek_function);
    ZOV_IMPORT(opj_create_decompress);
    ZOV_IMPORT(opj_create_compress);
    ZOV_IMPORT(opj_destroy_codec);
    ZOV_IMPORT(opj_codec_set_threads);
    ZOV_IMPORT(opj_set_default_decoder_parameters);
    ZOV_IMPORT(opj_setup_decoder);
    ZOV_IMPORT(opj_decoder_set_strict_mode);
    ZOV_IMPORT(opj_read_header);
    ZOV_IMPORT(opj_decode);
    ZOV_IMPORT(opj_image_create);
    ZOV_IMPORT(opj_image_destroy);
    ZOV_IMPORT(opj_set_default_encoder_parameters);
    ZOV_IMPORT(opj_setup_encoder);
    ZOV_IMPORT(opj_start_compress);
    ZOV_IMPORT(opj_encode);
    ZOV_IMPORT(opj_end_compress);
};

using ImagePtr = std::unique_ptr<opj_image_t, void (*)(opj_image_t *)>;

// The codec's view of a stream, from its current position.
class CodecStream {
public:
    CodecStream(const OpenJpeg &opj, ZOV_STREAM *file, bool isInput, ZOV_LOAD_CONTEXT *load = nullptr)
        : stream(file)
        , start(zovTell(file))
        , ctx(load)
        , handle(opj.opj_stream_create(256 << 10, isInput), opj.opj_stream_destroy)
    {
        if (!handle)
            throw std::bad_alloc();
        opj.opj_stream_set_user_data(get(), this, nullptr);
        opj.opj_stream_set_user_data_length(get(), isInput ? zovBytesLeft(file) : 0);
        opj.opj_stream_set_read_function(get(), [](void *target, size_t size, void *data) {
            const bool stopped = of(data).ctx && zovLoadProgress(of(data).ctx, 0);
            const size_t count = stopped ? 0 : zovRead(target, 1, size, of(data).stream);
            return count ? count : size_t(-1);
        });
        opj.opj_stream_set_write_function(get(), [](void *bytes, size_t size, void *data) {
            return zovWrite(bytes, size, of(data).stream) ? size : size_t(-1);
        });
        opj.opj_stream_set_skip_function(
            get(), [](OPJ_OFF_T count, void *data) { return zovSkip(of(data).stream, count) ? count : -1; });
        opj.opj_stream_set_seek_function(get(),
            [](OPJ_OFF_T offset, void *data) -> OPJ_BOOL { return zovSeek(of(data).stream, of(data).start + offset); });
    }

    opj_stream_t *get() const { return handle.get(); }

private:
    static CodecStream &of(void *data) { return *static_cast<CodecStream *>(data); }

    ZOV_STREAM *stream;
    int64_t start;
    ZOV_LOAD_CONTEXT *ctx;
    std::unique_ptr<opj_stream_t, void (*)(opj_stream_t *)> handle;
};

// What the boxes and the code stream's first segments tell
struct Layout {
    bool isBare = false;
    int64_t width = 0;
    int64_t height = 0;
    int components = 0;
    int paletteColumns = 0;
    int bits = 8;
    int levels = 0;
    int64_t tiles = 0;
    bool isCmyk = false;
    bool isReversible = false;
    int xDpi = 0;
    int yDpi = 0;
};

} // namespace

constexpr std::string_view fileSignature("\0\0\0\x0CjP  \r\n\x87\n", 12), streamSignature("\xFF\x4F\xFF\x51");

static void readMainHeader(const std::string &head, Layout *layout)
{
    constexpr int sizeMarker = 0xFF51, codingMarker = 0xFF52, tileMarker = 0xFF90;
    ByteReader in(head.data(), head.size());
    in.skip(2);
    for (int marker; (marker = in.be16()) != tileMarker && in.ok();) {
        ByteReader segment = in.sub(uint16_t(in.be16() - 2));
        if (marker == sizeMarker) {
            segment.skip(2);
            const int64_t right = segment.be32(), bottom = segment.be32();
            layout->width = right - segment.be32();
            layout->height = bottom - segment.be32();
            const int64_t tileWidth = std::max(segment.be32(), 1u), tileHeight = std::max(segment.be32(), 1u);
            if (zovCodecSizeIsSane(layout->width, layout->height))
                layout->tiles = (layout->width / tileWidth + 1) * (layout->height / tileHeight + 1);
            segment.skip(8);
            layout->components = segment.be16();
            layout->bits = (segment.u8() & 0x7F) + 1;
            // The steps of the first component, which may be subsampled itself
            const int xStep = std::max<int>(segment.u8(), 1), yStep = std::max<int>(segment.u8(), 1);
            layout->width = (layout->width + xStep - 1) / xStep;
            layout->height = (layout->height + yStep - 1) / yStep;
        } else if (marker == codingMarker) {
            segment.skip(5);
            layout->levels = segment.u8();
            segment.skip(3);
            layout->isReversible = segment.u8() == 1;
        }
    }
}

static int dpiOf(uint16_t numerator, uint16_t denominator, int8_t exponent)
{
    double dpi = denominator ? 0.0254 * numerator / denominator : 0;
    for (; exponent; exponent -= exponent > 0 ? 1 : -1)
        dpi *= exponent > 0 ? 10 : 0.1;
    return dpi < 1e6 ? int(dpi + 0.5) : 0;
}

static void readBox(std::string_view name, ByteReader in, Layout *layout, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr uint32_t cmykSpace = 12;
    constexpr size_t mostSwitches = 32;
    constexpr std::string_view exifMark("\x05\x37\xCD\xAB\x9D\x0C\x44\x31\xA7\x2A\xFA\x56\x1F\x2A\x11\x3E", 16),
        photoshopMark("\x2C\x4C\x01\x00\x85\x04\x40\xB9\xA0\x3E\x56\x21\x48\xD6\xDF\xEB", 16);
    constexpr std::string_view plainBoxes[]
        = { "jP  ", "ftyp", "rreq", "ihdr", "bpcc", "cmap", "cdef", "jp2c", "free", "skip" };
    if (name == "colr") {
        const int method = in.u8();
        in.skip(2);
        if (method == 1)
            layout->isCmyk |= in.be32() == cmykSpace;
        else if (in.left() > 128 && !zovFindIccBlock(ctx->metadata))
            zovAddMetadataBlock(ctx, ZOV_BLOCK_ICC, in.current(), in.left());
    } else if (name == "pclr") {
        in.skip(2);
        layout->paletteColumns = in.u8();
    } else if (name == "resc" || name == "resd") {
        const uint16_t yAbove = in.be16(), yBelow = in.be16(), xAbove = in.be16(), xBelow = in.be16();
        layout->yDpi = dpiOf(yAbove, yBelow, int8_t(in.u8()));
        layout->xDpi = dpiOf(xAbove, xBelow, int8_t(in.u8()));
    } else if (name == "uuid" && (in.match("JpgTiffExif->JP2") || in.match(exifMark))) {
        zovAddExifStructure(ctx, in.current(), in.left());
    } else if (name == "uuid" && in.match(photoshopMark)) {
        std::string block(photoshopSignature, photoshopSignatureSize);
        block.append(in.current(), in.current() + in.left());
        zovAddMetadataBlock(ctx, ZOV_BLOCK_PHOTOSHOP, block.data(), block.size());
    } else if (name == "uuid" && in.match("\xBE\x7A\xCF\xCB\x97\xA9\x42\xE8\x9C\x71\x99\x94\x91\xE3\xAF\xAC")) {
        zovAddMetadataBlock(ctx, ZOV_BLOCK_XMP, in.current(), in.left());
    } else if (!std::count(std::begin(plainBoxes), std::end(plainBoxes), name)) {
        // A place on earth, mostly. Some programs add a few switches of their own.
        ctx->account.addUnknown(in.size() > mostSwitches ? int64_t(in.size()) : 0);
    }
}

static bool endsWithStream(ZOV_STREAM *stream)
{
    const int64_t position = zovTell(stream);
    const bool ends = zovSeek(stream, stream->size - 2) && zovReadWordBE(stream) == 0xFFD9;
    zovSeek(stream, position);
    return ends;
}

static Layout readLayout(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr size_t mainHeaderSize = 8 << 10;
    constexpr uint64_t largestMetadata = 16 << 20;
    Layout layout;
    layout.isBare = zovPeek(stream, 4) == streamSignature;
    if (layout.isBare)
        readMainHeader(zovPeek(stream, mainHeaderSize), &layout);
    while (!layout.isBare && zovBytesLeft(stream) >= 8) {
        const std::string head = zovPeek(stream, 16), name = head.substr(4, 4);
        ByteReader in(head.data(), head.size());
        uint64_t size = in.be32();
        in.skip(4);
        if (size == 1)
            size = in.be64();
        zovSkip(stream, int64_t(in.offset()));
        if (name == "jp2h" || name == "res ")
            continue;
        // Texts stand behind the picture, too. One program gives its pictures too long a box.
        const bool isCut = size && size - in.offset() > uint64_t(zovBytesLeft(stream))
            && (name == "uuid" || (name == "jp2c" && !endsWithStream(stream)));
        if (isCut)
            ctx->info.flags |= ZOV_INFO_DAMAGED;
        size = std::min<uint64_t>(size - in.offset(), zovBytesLeft(stream));
        if (name == "jp2c" && !layout.components) {
            readMainHeader(zovPeek(stream, mainHeaderSize), &layout);
        } else if (name != "jp2c" && size <= largestMetadata && !isCut) {
            const std::string body = zovPeek(stream, size);
            readBox(name, ByteReader(body.data(), body.size()), &layout, ctx);
        } else {
            ctx->account.addUnknown(int64_t(size)); // a second picture, or more than any metadata
        }
        if (!zovSkip(stream, int64_t(size)))
            break;
    }
    ctx->account.close(stream, layout.isBare ? stream->size : zovTell(stream));
    return layout;
}

// How often the picture may be halved
static int reductionFor(const Layout &layout, const ZOV_LOAD_CONTEXT *ctx)
{
    int width, height, reduction = 0;
    // Averaged palette indices mean nothing.
    if (layout.paletteColumns || !zovGetReducedSize(ctx, int(layout.width), int(layout.height), &width, &height))
        return 0;
    while (reduction < layout.levels && layout.width >> (reduction + 1) >= width
        && layout.height >> (reduction + 1) >= height)
        ++reduction;
    return reduction;
}

static ImagePtr decode(
    const OpenJpeg &opj, ZOV_STREAM *stream, const Layout &layout, int reduction, bool strict, ZOV_LOAD_CONTEXT *ctx)
{
    const CodecStream input(opj, stream, true, ctx);
    const auto codec
        = zovOwned(opj.opj_create_decompress(layout.isBare ? OPJ_CODEC_J2K : OPJ_CODEC_JP2), opj.opj_destroy_codec);
    opj_dparameters_t params;
    opj.opj_set_default_decoder_parameters(&params);
    params.cp_reduce = reduction;
    opj_image_t *image = nullptr;
    const int threads = zovCodecThreads(layout.width >> reduction, layout.height >> reduction);
    const bool decoded = codec && opj.opj_setup_decoder(codec.get(), &params)
        && opj.opj_decoder_set_strict_mode(codec.get(), strict)
        && opj.opj_codec_set_threads(codec.get(), threads > 1 ? threads : 0)
        && opj.opj_read_header(input.get(), codec.get(), &image) && opj.opj_decode(codec.get(), input.get(), image);
    ImagePtr owner(image, opj.opj_image_destroy);
    const auto isUsable = [](const opj_image_comp_t &plane) {
        return plane.data && plane.w && plane.h && plane.dx && plane.dy && plane.prec >= 1 && plane.prec <= 31;
    };
    if (!decoded || !image->numcomps || !std::all_of(image->comps, image->comps + image->numcomps, isUsable))
        owner.reset();
    return owner;
}

static void copyChannel(const opj_image_t &image, int channel, int line, int channels, uint8_t *target)
{
    const opj_image_comp_t &full = image.comps[0], &plane = image.comps[channel];
    const uint64_t row = std::min<uint64_t>(uint64_t(line) * full.dy / plane.dy, plane.h - 1);
    const int32_t *samples = plane.data + row * plane.w;
    const int64_t largest = (int64_t(1) << plane.prec) - 1, bias = plane.sgnd ? (largest + 1) / 2 : 0;
    const bool isFullWidth = plane.dx == full.dx && plane.w >= full.w;
    for (uint32_t x = 0; x < full.w; ++x) {
        const uint64_t column = isFullWidth ? x : std::min<uint64_t>(uint64_t(x) * full.dx / plane.dx, plane.w - 1);
        const int64_t value = std::clamp<int64_t>(samples[column] + bias, 0, largest);
        target[size_t(x) * channels + channel]
            = uint8_t(plane.prec >= 8 ? value >> (plane.prec - 8) : value * 255 / largest);
    }
}

static void convertLine(const opj_image_t &image, int line, int channels, uint8_t *row)
{
    for (int channel = 0; channel < channels; ++channel)
        copyChannel(image, channel, line, channels, row);
    // A bare code stream names no colour space, but nobody subsamples green and blue.
    if (channels >= 3
        && (image.color_space == OPJ_CLRSPC_SYCC || image.color_space == OPJ_CLRSPC_EYCC
            || (channels == 3 && image.comps[1].dx > image.comps[0].dx)))
        zovYCbCrToRgb(row, int(image.comps[0].w), channels);
}

static void putPixels(const opj_image_t &image, ZOV_LOAD_CONTEXT *ctx)
{
    const int width = ctx->header.width, channels = ctx->header.components;
    zovParallelRows(ctx->header.height, width * channels, [&](int first, int end) {
        std::vector<uint8_t> row(size_t(width) * channels);
        for (int line = first; line < end; ++line) {
            convertLine(image, line, channels, row.data());
            zovLoadPutBlock(ctx, row.data(), row.size(), 0, line, 1, 0, width);
        }
    });
    zovLoadEnd(ctx);
}

static int beginPicture(const Layout &layout, int width, int height, int components, ZOV_LOAD_CONTEXT *ctx)
{
    ZOV_IMAGE_HEADER header
        = zovCodecHeader(width, height, std::min(components, 4), layout.bits, ZOV_COMPRESSION_WAVELET);
    header.fileWidth = int(layout.width);
    header.fileHeight = int(layout.height);
    header.xDpi = layout.xDpi;
    header.yDpi = layout.yDpi;
    if (!layout.isReversible)
        ctx->info.holds |= ZOV_CODED_WITH_LOSS;
    if (components > 4)
        ctx->info.holds |= ZOV_HOLDS_CHANNELS;
    if (layout.isCmyk && components >= 4) {
        header.flags = ZOV_LINE_CMYK;
        header.colorModel = ZOV_MODEL_CMYK;
    }
    return zovLoadBegin(ctx, &header);
}

// Told to make the best of cut data, the codec may read far beyond them. So it does that isolated.
static int salvage(const OpenJpeg &opj, ZOV_STREAM *stream, const Layout &layout, int reduction, ZOV_LOAD_CONTEXT *ctx)
{
    struct Shape {
        uint32_t width, height, channels;
    };
    constexpr int leastSeconds = 5, pixelsPerExtraSecond = 200'000;
    const uint32_t mostWide = uint32_t(layout.width >> reduction) + 2,
                   mostHigh = uint32_t(layout.height >> reduction) + 2;
    const size_t stride = size_t(mostWide) * 4;
    const auto fits = [=](const Shape &shape) {
        return shape.width <= mostWide && shape.height <= mostHigh && shape.channels >= 1 && shape.channels <= 4;
    };
    ZovBuffer bytes;
    if (int status = zovReadRest(stream, &bytes))
        return status;
    const ZovStreamPtr input(zovOpenMemoryStream(bytes.data(), bytes.size()));
    const platform::SharedBlock block(sizeof(Shape) + stride * mostHigh);
    if (!input || !block.data())
        return ZOV_NO_MEMORY;
    auto *shape = static_cast<Shape *>(block.data());
    auto *rows = reinterpret_cast<uint8_t *>(shape + 1);

    const auto work = [&] {
        zovSetParallel(false);
        const ImagePtr image = decode(opj, input.get(), layout, reduction, false, nullptr);
        if (!image || !fits(*shape = { image->comps[0].w, image->comps[0].h, std::min(image->numcomps, 4u) }))
            return false;
        for (uint32_t line = 0; line < shape->height; ++line)
            convertLine(*image, int(line), int(shape->channels), rows + line * stride);
        return true;
    };
    const int seconds = leastSeconds + int(int64_t(mostWide) * mostHigh / pixelsPerExtraSecond);
    if (!platform::runIsolated(work, seconds, [ctx] { return zovLoadProgress(ctx, 0) != 0; }) || !fits(*shape))
        return ZOV_CORRUPT;
    if (int status = beginPicture(layout, int(shape->width), int(shape->height), int(shape->channels), ctx))
        return status;
    zovPutPicture(ctx, rows, stride);
    return ZOV_CORRUPT;
}

int zovDecodeJpeg2000(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const std::string head = zovPeek(stream, fileSignature.size());
    if (head != fileSignature && head.substr(0, 4) != streamSignature)
        return ZOV_NOT_THIS_FORMAT;
    const int64_t start = zovTell(stream), size = zovBytesLeft(stream);
    const Layout layout = readLayout(stream, ctx);
    // The codec takes four bytes for each sample and kilobytes for each tile before it reads any.
    constexpr int64_t mostSamples = int64_t(1) << 30, mostComponents = 64;
    if (!zovCodecSizeIsSane(layout.width, layout.height) || layout.components < 1 || layout.components > mostComponents
        || layout.tiles > size)
        return ZOV_CORRUPT;
    if (ctx->infoOnly) {
        return beginPicture(layout, int(layout.width), int(layout.height),
            layout.paletteColumns ? layout.paletteColumns : layout.components, ctx);
    }
    const OpenJpeg *opj = zovCodec<OpenJpeg>();
    if (!opj)
        return ZOV_NOT_THIS_FORMAT;
    const auto hasRoom = [&](int reduction) {
        const int64_t width = layout.width >> reduction, height = layout.height >> reduction;
        return width * height * layout.components <= mostSamples
            && zovCodecHasRoom(width, height, int(sizeof(int32_t) * layout.components));
    };
    const int reduction = reductionFor(layout, ctx);
    if (!hasRoom(reduction))
        return ZOV_NO_MEMORY;

    zovSeek(stream, start);
    ImagePtr image = decode(*opj, stream, layout, reduction, true, ctx);
    // A single tile or component may have fewer levels than the main header says.
    if (!image && reduction && hasRoom(0) && zovSeek(stream, start))
        image = decode(*opj, stream, layout, 0, true, ctx);
    if (!image) {
        const bool wanted = (ctx->params.flags & ZOV_LOAD_ACCEPT_DAMAGED) && !zovLoadProgress(ctx, 0);
        return wanted && zovSeek(stream, start) ? salvage(*opj, stream, layout, reduction, ctx) : ZOV_CORRUPT;
    }
    if (int status = beginPicture(layout, int(image->comps[0].w), int(image->comps[0].h), int(image->numcomps), ctx))
        return status;
    putPixels(*image, ctx);
    return zovLoadProgress(ctx, 0);
}

static ImagePtr imageOf(const OpenJpeg &opj, const ZovSavePixels &pixels, int width, int height)
{
    opj_image_cmptparm_t planes[4] = {};
    for (opj_image_cmptparm_t &plane : planes) {
        plane.dx = plane.dy = 1;
        plane.w = width;
        plane.h = height;
        plane.prec = 8;
    }
    const int channels = pixels.channels;
    ImagePtr image(opj.opj_image_create(channels, planes, channels == 1 ? OPJ_CLRSPC_GRAY : OPJ_CLRSPC_SRGB),
        opj.opj_image_destroy);
    if (!image)
        throw std::bad_alloc();
    image->x1 = width;
    image->y1 = height;
    if (channels == 4)
        image->comps[3].alpha = 1;
    zovParallelRows(height, width * channels, [&](int first, int end) {
        for (int line = first; line < end; ++line) {
            for (int channel = 0; channel < channels; ++channel) {
                int32_t *samples = image->comps[channel].data + size_t(line) * width;
                for (int x = 0; x < width; ++x)
                    samples[x] = pixels.row(line)[x * channels + channel];
            }
        }
    });
    return image;
}

static opj_cparameters_t encoderSettings(const OpenJpeg &opj, const ZOV_SAVE_CONTEXT *ctx, int channels)
{
    opj_cparameters_t params;
    opj.opj_set_default_encoder_parameters(&params);
    while (params.numresolution > 1 && std::min(ctx->width, ctx->height) >> (params.numresolution - 1) == 0)
        --params.numresolution;
    params.tcp_numlayers = 1;
    params.tcp_mct = channels >= 3;

    const ZOV_SAVE_PARAMS &options = ctx->params;
    const double plainSize = double(ctx->width) * ctx->height * channels;
    const bool byQuality = !options.sizeTarget && options.ratio <= 0 && options.quality < 100;
    if (byQuality) {
        // From 20 dB, which is barely a picture, to 50 dB, which cannot be told from the original
        params.cp_fixed_quality = 1;
        params.tcp_distoratio[0] = 20 + 0.3f * std::max<int>(options.quality, 0);
    } else {
        params.cp_disto_alloc = 1;
        const double ratio = options.sizeTarget ? plainSize / (options.sizeTarget * 1024.0) : options.ratio;
        params.tcp_rates[0] = ratio > 1 ? float(ratio) : 0;
    }
    params.irreversible = byQuality || params.tcp_rates[0] > 0;
    return params;
}

static bool namesBareStream(const char *path)
{
    const char *extension = path ? std::strrchr(path, '.') : nullptr;
    return extension
        && !(zovStrICmp(extension, ".j2k") && zovStrICmp(extension, ".j2c") && zovStrICmp(extension, ".jpc"));
}

static bool encode(
    const OpenJpeg &opj, const ZovSavePixels &pixels, const ZOV_SAVE_CONTEXT *ctx, bool bare, ZOV_STREAM *out)
{
    const ImagePtr image = imageOf(opj, pixels, ctx->width, ctx->height);
    opj_cparameters_t params = encoderSettings(opj, ctx, pixels.channels);
    const CodecStream output(opj, out, false);
    const auto codec = zovOwned(opj.opj_create_compress(bare ? OPJ_CODEC_J2K : OPJ_CODEC_JP2), opj.opj_destroy_codec);
    const int threads = zovCodecThreads(ctx->width, ctx->height);
    return codec && opj.opj_setup_encoder(codec.get(), &params, image.get())
        && opj.opj_codec_set_threads(codec.get(), threads > 1 ? threads : 0)
        && opj.opj_start_compress(codec.get(), image.get(), output.get()) && opj.opj_encode(codec.get(), output.get())
        && opj.opj_end_compress(codec.get(), output.get());
}

static void putLong(std::string *bytes, size_t offset, size_t value)
{
    for (int i = 0; i < 4; ++i)
        (*bytes)[offset + i] = char(value >> (24 - 8 * i));
}

static std::string resolutionBox(int xDpi, int yDpi)
{
    // Dots per metre: 10000 / 254 for each dot per inch
    std::string box("\0\0\0\x1Ares \0\0\0\x12resc\0\0\0\xFE\0\0\0\xFE\4\4", 26);
    constexpr size_t yOffset = 16, xOffset = 20;
    for (const auto &[offset, dpi] : { std::pair(yOffset, yDpi), { xOffset, xDpi } }) {
        box[offset] = char(dpi >> 8);
        box[offset + 1] = char(dpi);
    }
    return box;
}

// Adds to the box "jp2h" what the codec can't write. The profile takes the place of the colour space that the codec
// has named, in the box "colr".
static std::string completeHeader(std::string header, std::string_view profile, std::string_view resolution)
{
    constexpr size_t lengthSize = 4, namedSpaceSize = 15;
    constexpr std::string_view usesProfile("colr\2\0\0", 7); // method, precedence, approximation
    const size_t boxes = header.find("jp2h"), color = header.find("colr", boxes), before = header.size();
    if (color == std::string::npos)
        return {};
    const size_t oldSize = ByteReader(header.data() + boxes - lengthSize, lengthSize).be32();
    const size_t end = boxes - lengthSize + oldSize;
    if (end > before)
        return {};
    header.insert(end, resolution);
    if (!profile.empty()) {
        std::string box(lengthSize, '\0');
        box.append(usesProfile).append(profile);
        putLong(&box, 0, box.size());
        header.replace(color - lengthSize, namedSpaceSize, box);
    }
    putLong(&header, boxes - lengthSize, oldSize + header.size() - before);
    return header;
}

static int writeCompleted(const std::function<int(ZOV_STREAM *)> &encode, std::string_view profile,
    std::string_view resolution, ZOV_STREAM *out)
{
    constexpr size_t longestHeader = 200;
    std::vector<uint8_t> coded;
    if (int status = zovCollect(encode, &coded))
        return status;
    const std::string_view file(reinterpret_cast<const char *>(coded.data()), coded.size());
    const size_t headerSize = std::min(longestHeader, file.size());
    const std::string header = completeHeader(std::string(file.substr(0, headerSize)), profile, resolution);
    if (header.empty())
        return ZOV_CODEC_FAILED;
    return zovWrite(header.data(), header.size(), out)
            && zovWrite(file.data() + headerSize, file.size() - headerSize, out)
        ? ZOV_OK
        : ZOV_WRITE_ERROR;
}

static int writeJpeg2000(const OpenJpeg &opj, const ZovSavePixels &pixels, ZOV_SAVE_CONTEXT *ctx, ZOV_STREAM *out)
{
    constexpr int bytesPerSample = 6; // the least that the encoder has been seen to take
    if (!zovCodecHasRoom(ctx->width, ctx->height, bytesPerSample * pixels.channels))
        return ZOV_NO_MEMORY;
    const bool bare = namesBareStream(out->path);
    const auto write = [&](ZOV_STREAM *stream) {
        const bool written = encode(opj, pixels, ctx, bare, stream);
        return written ? ZOV_OK : std::ferror(stream->file) ? ZOV_WRITE_ERROR : ZOV_CODEC_FAILED;
    };
    const bool measured = ctx->xDpi > 0 && ctx->yDpi > 0 && std::max(ctx->xDpi, ctx->yDpi) <= UINT16_MAX;
    const std::string resolution = measured ? resolutionBox(ctx->xDpi, ctx->yDpi) : std::string();
    const std::string_view profile = ZovKeptBlocks(ctx).icc;
    const bool plain = bare || (profile.empty() && !measured);
    if (int status = plain ? write(out) : writeCompleted(write, profile, resolution, out))
        return status;
    return zovSaveProgress(ctx, 0);
}

static const ZOV_FORMAT rows[] = {
    { "jp2", "JPEG 2000", "jp2,jpc,j2k,j2c,jpx", ZOV_FORMAT_PROBED | ZOV_FORMAT_ACCOUNTS, zovDecodeJpeg2000,
        zovSaveWithCodec<OpenJpeg, writeJpeg2000>, zovKolorRawSaveTypes, nullptr, nullptr, nullptr, nullptr,
        zovStoresProfile },
};
static const ZovFormatFamily family(rows, libraryName);
