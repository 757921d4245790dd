// HEIC through libheif. The codec crops, turns and mirrors the picture as the file says.
#include "libzov/formats/codecs/boxes.h"
#include "libzov/formats/codecs/codecsupport.h"
#include "libzov/formats/codecs/codedcolours.h"
#include "libzov/formats/codecs/heifheader.h"
#include "libzov/formats/codecs/heifsizes.h"
#include "platform/quietlibraries.h"

#include <libheif/heif.h>

#include <algorithm>
#include <cstring>
#include <vector>

namespace {

constexpr char libraryName[] = "heif";

struct Heif : ZovCodecLibrary {
    Heif()
        : ZovCodecLibrary(libraryName)
    {
        if (isComplete())
            heif_init(nullptr);
    }
    ZOV_IMPORT(heif_init);
    ZOV_IMPORT(heif_context_alloc);
    ZOV_IMPORT(heif_context_free);
    ZOV_IMPORT(heif_context_read_from_reader);
    ZOV_IMPORT(heif_context_set_max_decoding_threads);
    ZOV_IMPORT(heif_context_set_maximum_image_size_limit);
    ZOV_IMPORT(heif_context_get_number_of_top_level_images);
    ZOV_IMPORT(heif_context_get_list_of_top_level_image_IDs);
    ZOV_IMPORT(heif_context_get_primary_image_ID);
    ZOV_IMPORT(heif_context_get_image_handle);
    ZOV_IMPORT(heif_image_handle_release);
    ZOV_IMPORT(heif_image_handle_get_width);
    ZOV_IMPORT(heif_image_handle_get_height);
    ZOV_IMPORT(heif_image_handle_get_ispe_width);
    ZOV_IMPORT(heif_image_handle_get_ispe_height);
    ZOV_IMPORT(heif_image_handle_has_alpha_channel);
    ZOV_IMPORT(heif_image_handle_is_premultiplied_alpha);
    ZOV_IMPORT(heif_image_handle_get_luma_bits_per_pixel);
    ZOV_IMPORT(heif_image_handle_get_list_of_thumbnail_IDs);
    ZOV_IMPORT(heif_image_handle_get_thumbnail);
    ZOV_IMPORT(heif_image_handle_get_list_of_metadata_block_IDs);
    ZOV_IMPORT(heif_image_handle_get_metadata_type);
    ZOV_IMPORT(heif_image_handle_get_metadata_content_type);
    ZOV_IMPORT(heif_image_handle_get_metadata_size);
    ZOV_IMPORT(heif_image_handle_get_metadata);
    ZOV_IMPORT(heif_image_handle_get_raw_color_profile_size);
    ZOV_IMPORT(heif_image_handle_get_raw_color_profile);
    ZOV_IMPORT(heif_image_handle_get_nclx_color_profile);
    ZOV_IMPORT(heif_nclx_color_profile_free);
    ZOV_IMPORT(heif_decoding_options_alloc);
    ZOV_IMPORT(heif_decoding_options_free);
    ZOV_IMPORT(heif_decode_image);
    ZOV_IMPORT(heif_image_release);
    ZOV_IMPORT(heif_image_get_width);
    ZOV_IMPORT(heif_image_get_height);
    ZOV_IMPORT(heif_image_get_plane);
    ZOV_IMPORT(heif_image_create);
    ZOV_IMPORT(heif_image_add_plane);
    ZOV_IMPORT(heif_image_set_raw_color_profile);
    ZOV_IMPORT(heif_image_set_nclx_color_profile);
    ZOV_IMPORT(heif_context_get_encoder_for_format);
    ZOV_IMPORT(heif_encoder_release);
    ZOV_IMPORT(heif_encoder_set_lossless);
    ZOV_IMPORT(heif_encoder_set_lossy_quality);
    ZOV_IMPORT(heif_encoder_set_parameter);
    ZOV_IMPORT(heif_encoding_options_alloc);
    ZOV_IMPORT(heif_encoding_options_free);
    ZOV_IMPORT(heif_context_encode_image);
    ZOV_IMPORT(heif_context_add_exif_metadata);
    ZOV_IMPORT(heif_context_add_XMP_metadata);
    ZOV_IMPORT(heif_context_write);
};

using HandlePtr = std::unique_ptr<heif_image_handle, void (*)(const heif_image_handle *)>;
using ImagePtr = std::unique_ptr<heif_image, void (*)(const heif_image *)>;
using FilePtr = std::unique_ptr<heif_context, void (*)(heif_context *)>;

// The file as the codec reads it, for as long as that is open
struct Source {
    void read(void *target, size_t size) const;

    ZOV_STREAM *stream;
    std::string header; // takes the place of what stands in the file
    int64_t headerPlace = 0;
};

} // namespace

// The codec ends the program when a read fails, so it gets zeros instead. The stream knows that the disk broke off.
void Source::read(void *target, size_t size) const
{
    const int64_t start = zovTell(stream);
    if (const size_t found = zovRead(target, 1, size, stream); found < size) {
        std::memset(static_cast<char *>(target) + found, 0, size - found);
        zovSeek(stream, start + int64_t(size));
    }
    const int64_t from = std::max(start, headerPlace);
    const int64_t to = std::min(start + int64_t(size), headerPlace + int64_t(header.size()));
    if (from < to)
        std::memcpy(static_cast<char *>(target) + (from - start), &header[from - headerPlace], to - from);
}

// Newer versions of the library have more members.
static const heif_reader sourceReader = [] {
    heif_reader reader = {};
    reader.reader_api_version = 1;
    reader.get_position = [](void *data) { return zovTell(static_cast<Source *>(data)->stream); };
    reader.read = [](void *target, size_t size, void *data) -> int {
        static_cast<Source *>(data)->read(target, size);
        return 0;
    };
    reader.seek
        = [](int64_t position, void *data) -> int { return !zovSeek(static_cast<Source *>(data)->stream, position); };
    reader.wait_for_file_size = [](int64_t size, void *data) {
        return size <= static_cast<Source *>(data)->stream->size ? heif_reader_grow_status_size_reached
                                                                 : heif_reader_grow_status_size_beyond_eof;
    };
    return reader;
}();

static int statusOf(const heif_error &error, ZOV_LOAD_CONTEXT *ctx)
{
    switch (error.code) {
    case heif_error_Ok:
        return ZOV_OK;
    case heif_error_Memory_allocation_error:
        return error.subcode == heif_suberror_Security_limit_exceeded ? ZOV_CORRUPT : ZOV_NO_MEMORY;
    case heif_error_Unsupported_filetype:
    case heif_error_Unsupported_feature:
        return zovLoadRefuse(ctx, "Unsupported kind of HEIF picture");
    default:
        return error.subcode == heif_suberror_End_of_data ? ZOV_READ_ERROR : ZOV_CORRUPT;
    }
}

static heif_error openOnce(const Heif &heif, Source *source, FilePtr *file)
{
    file->reset(heif.heif_context_alloc());
    heif.heif_context_set_maximum_image_size_limit(file->get(), ZOV_MAX_SIDE); // until the size is known
    zovSeek(source->stream, 0);
    return heif.heif_context_read_from_reader(file->get(), &sourceReader, source, nullptr);
}

static int open(const Heif &heif, Source *source, FilePtr *file, ZOV_LOAD_CONTEXT *ctx)
{
    const heif_error refusal = openOnce(heif, source, file);
    if (!refusal.code)
        return ZOV_OK;
    const ZovHeifMeta meta(source->stream);
    source->header = zovHeifMetaForOldCodec(meta);
    source->headerPlace = meta.place;
    return source->header.empty() ? statusOf(refusal, ctx) : statusOf(openOnce(heif, source, file), ctx);
}

// The primary picture comes first.
static std::vector<heif_item_id> picturesOf(const Heif &heif, heif_context *file)
{
    std::vector<heif_item_id> ids(std::max(heif.heif_context_get_number_of_top_level_images(file), 0));
    heif.heif_context_get_list_of_top_level_image_IDs(file, ids.data(), int(ids.size()));
    heif_item_id primary = 0;
    heif.heif_context_get_primary_image_ID(file, &primary);
    std::stable_partition(ids.begin(), ids.end(), [=](heif_item_id id) { return id == primary; });
    return ids;
}

static ZovCodedColours coloursOf(const Heif &heif, const heif_image_handle *picture)
{
    heif_color_profile_nclx *found = nullptr;
    if (heif.heif_image_handle_get_raw_color_profile_size(picture))
        return {};
    const heif_error error = heif.heif_image_handle_get_nclx_color_profile(picture, &found);
    const auto owner = zovOwned(found, heif.heif_nclx_color_profile_free); // also given with an error
    if (error.code || !found)
        return {};
    return { found->color_primaries, found->transfer_characteristics };
}

static void readMetadata(const Heif &heif, const heif_image_handle *picture, ZOV_LOAD_CONTEXT *ctx)
{
    heif_item_id ids[16];
    const int count = heif.heif_image_handle_get_list_of_metadata_block_IDs(picture, nullptr, ids, std::size(ids));
    for (int i = 0; i < count; ++i) {
        std::vector<uint8_t> bytes(heif.heif_image_handle_get_metadata_size(picture, ids[i]));
        if (bytes.empty() || heif.heif_image_handle_get_metadata(picture, ids[i], bytes.data()).code)
            continue;
        if (!std::strcmp(heif.heif_image_handle_get_metadata_type(picture, ids[i]), "Exif"))
            zovAddExifStructure(ctx, bytes.data(), bytes.size());
        else if (!std::strcmp(heif.heif_image_handle_get_metadata_content_type(picture, ids[i]), "application/rdf+xml"))
            zovAddMetadataBlock(ctx, ZOV_BLOCK_XMP, bytes.data(), bytes.size());
    }
    std::vector<uint8_t> profile(heif.heif_image_handle_get_raw_color_profile_size(picture));
    if (!profile.empty() && !heif.heif_image_handle_get_raw_color_profile(picture, profile.data()).code)
        zovAddMetadataBlock(ctx, ZOV_BLOCK_ICC, profile.data(), profile.size());
    coloursOf(heif, picture).addProfile(ctx);
}

// Null unless the file has a thumbnail that may serve this load.
static HandlePtr usableThumbnail(
    const Heif &heif, const heif_image_handle *picture, const ZOV_IMAGE_HEADER &header, const ZOV_LOAD_CONTEXT *ctx)
{
    HandlePtr none(nullptr, heif.heif_image_handle_release);
    int width, height;
    heif_item_id id;
    heif_image_handle *found = nullptr;
    if (!ctx->thumbnailMode || !zovGetReducedSize(ctx, header.width, header.height, &width, &height)
        || heif.heif_image_handle_get_list_of_thumbnail_IDs(picture, &id, 1) < 1
        || heif.heif_image_handle_get_thumbnail(picture, id, &found).code)
        return none;
    HandlePtr thumbnail(found, heif.heif_image_handle_release);
    const bool serves = heif.heif_image_handle_get_width(found) >= width
        && heif.heif_image_handle_get_height(found) >= height
        && heif.heif_image_handle_has_alpha_channel(found) == (header.components == 4);
    return serves ? std::move(thumbnail) : std::move(none);
}

// To bytes, in place. A deep picture comes in words with as many bits as the file's samples.
static void mapHighRange(
    const ZovCodedColours &colours, uint8_t *pixels, int stride, const ZOV_IMAGE_HEADER &header, bool isDeep)
{
    const ZovRangeMapper mapper(colours);
    const int channels = header.components, largest = isDeep ? (1 << header.fileBitsPerSample) - 1 : 255;
    std::vector<uint16_t> samples(size_t(header.width) * channels);
    for (int line = 0; line < header.height; ++line) {
        uint8_t *row = pixels + ptrdiff_t(line) * stride;
        for (int i = 0; i < header.width * channels; ++i) {
            const int value = isDeep ? row[2 * i] | row[2 * i + 1] << 8 : row[i];
            samples[i] = uint16_t(std::min(value, largest) * 65535 / largest);
        }
        mapper.mapPixels(samples.data(), header.width, channels, row);
    }
}

static int decodePicture(
    const Heif &heif, const heif_image_handle *picture, ZOV_IMAGE_HEADER header, ZOV_LOAD_CONTEXT *ctx)
{
    const ZovCodedColours colours = coloursOf(heif, picture);
    const bool isDeep = colours.isHighRange() && heif.heif_image_handle_get_luma_bits_per_pixel(picture) > 8;
    const bool hasAlpha = header.components == 4;
    const heif_chroma narrow = hasAlpha ? heif_chroma_interleaved_RGBA : heif_chroma_interleaved_RGB;
    const heif_chroma deep = hasAlpha ? heif_chroma_interleaved_RRGGBBAA_LE : heif_chroma_interleaved_RRGGBB_LE;
    const auto options = zovOwned(heif.heif_decoding_options_alloc(), heif.heif_decoding_options_free);
    options->convert_hdr_to_8bit = !isDeep;
    heif_image *decoded = nullptr;
    const heif_error error
        = heif.heif_decode_image(picture, &decoded, heif_colorspace_RGB, isDeep ? deep : narrow, options.get());
    const ImagePtr image(decoded, heif.heif_image_release);
    if (error.code)
        return statusOf(error, ctx);

    int stride = 0;
    uint8_t *pixels = heif.heif_image_get_plane(decoded, heif_channel_interleaved, &stride);
    // A thumbnail may be padded with black to the codec's block size.
    header.width = std::min(
        heif.heif_image_get_width(decoded, heif_channel_interleaved), heif.heif_image_handle_get_width(picture));
    header.height = std::min(
        heif.heif_image_get_height(decoded, heif_channel_interleaved), heif.heif_image_handle_get_height(picture));
    if (!pixels || stride < int64_t(header.width) * header.components * (isDeep ? 2 : 1))
        return ZOV_CORRUPT;
    if (colours.isHighRange())
        mapHighRange(colours, pixels, stride, header, isDeep);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    if (header.components == 4 && heif.heif_image_handle_is_premultiplied_alpha(picture)) {
        for (int line = 0; line < header.height; ++line)
            zovUnpremultiplyRow(pixels + ptrdiff_t(line) * stride, header.width, 4);
    }
    return zovPutPicture(ctx, pixels, stride);
}

// The codec takes memory for the size that a grid of tiles or a coded picture names, whatever the picture's own size
// says. It limits each side alone, and counts the encoder's blocks in full.
static bool limitSize(const Heif &heif, heif_context *file, const heif_image_handle *picture,
    const ZOV_IMAGE_HEADER &header, ZOV_STREAM *stream)
{
    constexpr int largestTile = 4096, largestBlock = 64;
    constexpr uint64_t alwaysPlausible = 32 << 20, mostPixelsPerByte = 8192;
    const uint64_t mostPixels = alwaysPlausible + mostPixelsPerByte * stream->size;
    const int longerSide = std::max({ heif.heif_image_handle_get_ispe_width(picture),
        heif.heif_image_handle_get_ispe_height(picture), largestTile });
    const int limit = (longerSide + largestBlock - 1) / largestBlock * largestBlock + 1;
    heif.heif_context_set_maximum_image_size_limit(file, limit);
    return uint64_t(header.width) * header.height <= mostPixels
        && (uint64_t(limit) * limit <= mostPixels || zovLargestHeifPicture(stream) <= mostPixels);
}

static int zovReadHeic(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBrand(stream, { "heic", "heix", "heim", "heis", "hevc", "hevx", "mif1" })
        || zovHasBrand(stream, { "avif", "avis" }))
        return ZOV_NOT_THIS_FORMAT;
    const Heif *heif = zovCodec<Heif>();
    if (!heif)
        return ZOV_CODEC_FAILED;
    const platform::QuietLibraries quiet;
    Source source = { stream, {} };
    FilePtr file(nullptr, heif->heif_context_free);
    if (int status = open(*heif, &source, &file, ctx))
        return status;
    const std::vector<heif_item_id> pictures = picturesOf(*heif, file.get());
    ctx->imageCount = int(pictures.size());
    ctx->imageIndex = std::min(ctx->imageIndex, ctx->imageCount - 1);
    heif_image_handle *picture = nullptr;
    if (pictures.empty() || heif->heif_context_get_image_handle(file.get(), pictures[ctx->imageIndex], &picture).code)
        return ZOV_CORRUPT;
    const HandlePtr owner(picture, heif->heif_image_handle_release);

    ZOV_IMAGE_HEADER header = zovCodecHeader(heif->heif_image_handle_get_width(picture),
        heif->heif_image_handle_get_height(picture), heif->heif_image_handle_has_alpha_channel(picture) ? 4 : 3,
        std::clamp(heif->heif_image_handle_get_luma_bits_per_pixel(picture), 8, 16), ZOV_COMPRESSION_OTHER);
    std::strcpy(header.compressionText, "HEVC");
    if (!zovCodecSizeIsSane(header.width, header.height) || !limitSize(*heif, file.get(), picture, header, stream))
        return ZOV_CORRUPT;
    readMetadata(*heif, picture, ctx);
    ctx->info.flags |= ZOV_INFO_ORIENTATION_APPLIED;
    ctx->info.holds |= ZOV_CODED_WITH_LOSS;
    zovAccountForHeifItems(stream, ctx, ctx->imageCount);
    zovAccountForBoxes(stream, ctx, { "ftyp", "meta", "mdat" });
    if (ctx->infoOnly)
        return zovLoadBegin(ctx, &header);
    if (int status = zovLoadProgress(ctx, 0))
        return status;

    const int threads = zovCodecThreads(header.width, header.height);
    heif->heif_context_set_max_decoding_threads(file.get(), threads > 1 ? threads : 0);
    const HandlePtr thumbnail = usableThumbnail(*heif, picture, header, ctx);
    if (thumbnail && !decodePicture(*heif, thumbnail.get(), header, ctx)) {
        ctx->info.flags |= ZOV_INFO_FROM_THUMBNAIL;
        return ZOV_OK;
    }
    return decodePicture(*heif, picture, header, ctx);
}

static ImagePtr imageOf(const Heif &heif, const ZovSavePixels &pixels, int width, int height)
{
    const bool isGrey = pixels.channels == 1;
    const heif_chroma colour = pixels.channels == 4 ? heif_chroma_interleaved_RGBA : heif_chroma_interleaved_RGB;
    const heif_channel channel = isGrey ? heif_channel_Y : heif_channel_interleaved;
    heif_image *created = nullptr;
    heif.heif_image_create(width, height, isGrey ? heif_colorspace_monochrome : heif_colorspace_RGB,
        isGrey ? heif_chroma_monochrome : colour, &created);
    ImagePtr image(created, heif.heif_image_release);
    if (!image || heif.heif_image_add_plane(created, channel, width, height, 8).code)
        return { nullptr, heif.heif_image_release };
    int stride = 0;
    uint8_t *plane = heif.heif_image_get_plane(created, channel, &stride);
    for (int line = 0; line < height; ++line)
        std::memcpy(plane + ptrdiff_t(line) * stride, pixels.row(line), size_t(width) * pixels.channels);
    return image;
}

static bool encodePicture(const Heif &heif, heif_context *file, heif_image *image, const ZOV_SAVE_CONTEXT *ctx)
{
    heif_encoder *encoder = nullptr;
    if (heif.heif_context_get_encoder_for_format(file, heif_compression_HEVC, &encoder).code)
        return false;
    const auto encoderOwner = zovOwned(encoder, heif.heif_encoder_release);
    const ZovKeptBlocks blocks(ctx);
    const auto options = zovOwned(heif.heif_encoding_options_alloc(), heif.heif_encoding_options_free);
    options->image_orientation = heif_orientation(blocks.orientation);
    options->macOS_compatibility_workaround_no_nclx_profile = false;
    options->save_two_colr_boxes_when_ICC_and_nclx_available = true;

    const bool lossless = ctx->params.quality >= 100;
    heif_color_profile_nclx colours = {};
    colours.version = 1;
    colours.color_primaries = heif_color_primaries_ITU_R_BT_709_5;
    colours.transfer_characteristics = heif_transfer_characteristic_IEC_61966_2_1;
    colours.matrix_coefficients = heif_matrix_coefficients_ITU_R_BT_601_6;
    colours.full_range_flag = true;
    options->output_nclx_profile = &colours;
    heif.heif_encoder_set_lossy_quality(encoder, std::clamp<int>(ctx->params.quality, 0, 100));
    heif.heif_encoder_set_lossless(encoder, lossless);
    if (lossless && ctx->sourceType != ZOV_GREY) {
        // Any other matrix rounds.
        colours.matrix_coefficients = heif_matrix_coefficients_RGB_GBR;
        heif.heif_encoder_set_parameter(encoder, "chroma", "444");
    }
    if (zovCodecThreads(ctx->width, ctx->height) == 1)
        heif.heif_encoder_set_parameter(encoder, "x265:pools", "1");
    heif.heif_image_set_nclx_color_profile(image, &colours);
    if (!blocks.icc.empty())
        heif.heif_image_set_raw_color_profile(image, "prof", blocks.icc.data(), blocks.icc.size());

    heif_image_handle *picture = nullptr;
    if (heif.heif_context_encode_image(file, image, encoder, options.get(), &picture).code)
        return false;
    const HandlePtr owner(picture, heif.heif_image_handle_release);
    const auto add = [&](auto function, std::string_view bytes) {
        return bytes.empty() || !function(file, picture, bytes.data(), int(bytes.size())).code;
    };
    return add(heif.heif_context_add_exif_metadata, blocks.exif) && add(heif.heif_context_add_XMP_metadata, blocks.xmp);
}

static int writeHeic(const Heif &heif, const ZovSavePixels &pixels, ZOV_SAVE_CONTEXT *ctx, ZOV_STREAM *out)
{
    constexpr int bytesPerPixel = 20; // with eight cores the encoder takes half as much again
    if (!zovCodecHasRoom(ctx->width, ctx->height, bytesPerPixel))
        return ZOV_NO_MEMORY;
    const ImagePtr image = imageOf(heif, pixels, ctx->width, ctx->height);
    if (!image)
        return ZOV_NO_MEMORY;
    const auto file = zovOwned(heif.heif_context_alloc(), heif.heif_context_free);
    if (!encodePicture(heif, file.get(), image.get(), ctx))
        return ZOV_CODEC_FAILED;

    heif_writer writer
        = { 1, [](heif_context *, const void *bytes, size_t size, void *data) {
               const bool written = zovWrite(bytes, size, static_cast<ZOV_STREAM *>(data));
               return heif_error{ written ? heif_error_Ok : heif_error_Encoding_error, heif_suberror_Unspecified, "" };
           } };
    return heif.heif_context_write(file.get(), &writer, out).code ? ZOV_WRITE_ERROR : zovSaveProgress(ctx, 0);
}

static const ZOV_FORMAT rows[] = {
    { "heic", "HEIC", "heic,heif,hif", ZOV_FORMAT_PROBED | ZOV_FORMAT_ACCOUNTS, zovReadHeic,
        zovSaveWithCodec<Heif, writeHeic>, zovKolorRawSaveTypes, nullptr, nullptr, nullptr, nullptr,
        zovStoresExifAndXmp },
};
static const ZovFormatFamily family(rows, libraryName);
