// The JPEG reader, and the rows of the JPEG formats.
#include "libzov/core/zovcodec.h"
#include "libzov/formats/jpeg/jpegaccount.h"
#include "libzov/formats/jpeg/jpegpixels.h"
#include "libzov/formats/jpeg/jpegtrailers.h"
#include "libzov/metadata/exifblock.h"
#include "libzov/metadata/photoshopresources.h"

#include <algorithm>
#include <cmath>

namespace {

// What the format that embeds a JPEG says about it.
struct Embedding {
    const char *description;
    int origin;
    // A positive width replaces the size that the JPEG itself states, together with the height and
    // bits below. Zero or less, such as the -1 passed in this file, leaves the JPEG's own size and
    // 8 bits.
    int fileWidth;
    int fileHeight;
    int fileBits;
    // Four decoded components then count as colour with alpha, and the file as RGB instead of
    // CMYK.
    bool fourthIsAlpha;
    bool keepMetadata;
    bool isWholeFile; // of which nobody else accounts for the rest
};

} // namespace

// Copies `count` bytes out of the source's buffer and refills it as often as needed, so that a
// segment may stretch across several fills. It needs a source that does not suspend: the loop
// relies on fill_input_buffer() to supply bytes.
static void takeInput(j_decompress_ptr info, JOCTET *target, size_t count)
{
    jpeg_source_mgr *source = info->src;
    while (count > 0) {
        if (source->bytes_in_buffer == 0)
            source->fill_input_buffer(info);
        const size_t taken = std::min(count, source->bytes_in_buffer);
        memcpy(target, source->next_input_byte, taken);
        source->next_input_byte += taken;
        source->bytes_in_buffer -= taken;
        target += taken;
        count -= taken;
    }
}

// Does what jpeg_save_markers() asks for. But libjpeg copies byte by byte, the longest part of reading metadata, and
// some versions look for the end of the list each time. It must not save any marker itself: newer ones remember where
// their own list ends, and would drop ours.
static boolean saveSegment(j_decompress_ptr info)
{
    // The length is big-endian and counts its own two bytes: 0x00 0x10 means 14 bytes of data.
    JOCTET size[2];
    takeInput(info, size, 2);
    const int length = size[0] * 256 + size[1] - 2;
    // A stated length of 0 or 1 leaves no data. Nothing is saved, and TRUE lets libjpeg go on to
    // the next marker.
    if (length < 0)
        return TRUE;
    // The struct and its data share one allocation. It belongs to the decoder's image pool, so
    // pointers into the list must not outlive the decoder.
    auto *saved = static_cast<jpeg_saved_marker_ptr>(
        info->mem->alloc_large(reinterpret_cast<j_common_ptr>(info), JPOOL_IMAGE, sizeof(jpeg_marker_struct) + length));
    *saved = { nullptr, UINT8(info->unread_marker), unsigned(length), unsigned(length),
        reinterpret_cast<JOCTET *>(saved + 1) };
    takeInput(info, saved->data, length);
    // client_data holds the end of the list, so appending takes the same time however long the
    // list is. It is followed only once marker_list has an entry.
    auto *last = static_cast<jpeg_saved_marker_ptr>(info->client_data);
    (info->marker_list ? last->next : info->marker_list) = saved;
    info->client_data = saved;

    // libjpeg chooses the colour space by this one.
    const int transformField = 11;
    // Setting a processor replaces libjpeg's own treatment of APP14, so the two fields have to be
    // filled here. The length check covers both reads: offset 11 exists from 12 bytes on, and the
    // five letters lie before it.
    if (saved->marker == JPEG_APP0 + 14 && length > transformField && memcmp(saved->data, "Adobe", 5) == 0) {
        info->saw_Adobe_marker = TRUE;
        info->Adobe_transform = saved->data[transformField];
    }
    return TRUE;
}

// Must run before jpeg_read_header(), which passes the markers. Where nothing is set here,
// libjpeg's own treatment stays, so APP14 still guides the colour space when its block is not
// wanted.
static void requestMarkers(jpeg_decompress_struct *info, const ZOV_LOAD_CONTEXT *ctx, bool keepMetadata)
{
    const auto wants = [&](int type) { return keepMetadata && zovLoadWantsBlock(ctx, type); };
    const auto save = [info](int marker, bool wanted) {
        if (wanted)
            jpeg_set_marker_processor(info, marker, saveSegment);
    };
    save(JPEG_COM, ctx->params.flags & ZOV_LOAD_COMMENT);
    // The thumbnail lies in the Exif segment, so a thumbnail load saves APP1 even without
    // `keepMetadata`. XMP uses the same marker and comes along.
    save(JPEG_APP0 + 1, wants(ZOV_BLOCK_EXIF) || ctx->thumbnailMode);
    save(JPEG_APP0 + 2, wants(ZOV_BLOCK_ICC));
    save(JPEG_APP0 + 6, wants(ZOV_BLOCK_APP6));
    save(JPEG_APP0 + 13, wants(ZOV_BLOCK_PHOTOSHOP));
    save(JPEG_APP0 + 14, wants(ZOV_BLOCK_ADOBE));
}

// Compares the whole array, including a closing zero where the signature has one. The length is
// checked first, so a match has at least Size bytes.
template <size_t Size>
static bool isSegment(const jpeg_marker_struct *marker, int app, const char (&signature)[Size])
{
    return marker->marker == JPEG_APP0 + app && marker->data_length >= Size
        && memcmp(marker->data, signature, Size) == 0;
}

// Joins a profile that is spread over several APP2 segments. Behind the header come the part's
// number and one more byte, which is not looked at: with a header of 12 bytes the number is at 12
// and the profile's data starts at 14.
static void addIccProfile(const jpeg_decompress_struct &info, ZOV_LOAD_CONTEXT *ctx)
{
    const size_t number = sizeof jpegIccHeader, start = number + 2;
    std::vector<const jpeg_marker_struct *> parts;
    for (const jpeg_marker_struct *marker = info.marker_list; marker; marker = marker->next) {
        // At least one byte of profile must follow, which also makes the number readable in the
        // sort below.
        if (isSegment(marker, 2, jpegIccHeader) && marker->data_length > start)
            parts.push_back(marker);
    }
    // The parts are joined by number, wherever they stand in the file. Equal numbers keep the
    // file's order.
    std::stable_sort(parts.begin(), parts.end(), [](auto *a, auto *b) { return a->data[number] < b->data[number]; });
    std::vector<uint8_t> profile;
    for (const jpeg_marker_struct *part : parts)
        profile.insert(profile.end(), part->data + start, part->data + part->data_length);
    if (!profile.empty())
        zovAddMetadataBlock(ctx, ZOV_BLOCK_ICC, profile.data(), profile.size());
}

// Texts that stand behind the picture would be gone after the next save.
static void addIptcBehindPicture(ZOV_STREAM *stream, bool infoOnly, std::vector<uint8_t> *resources)
{
    // An edit of the metadata alone leaves them where they are.
    size_t size;
    // With `infoOnly`, records already among the resources suffice and the stream is not searched.
    // Otherwise those found behind the picture are merged in.
    if (infoOnly && zovFindIptcRecords(resources->data(), resources->size(), &size))
        return;
    const std::vector<uint8_t> records = zovFindIptcBehindJpeg(stream);
    if (!records.empty())
        *resources = zovAddIptcRecords(resources->data(), resources->size(), records.data(), records.size());
}

// Hands the segments that saveSegment() kept to the load. Exif and extended XMP go with their
// signature, plain XMP without. Several Photoshop segments become one block: the first brings the
// signature, and the later ones append their data without it.
static void addBlocks(const jpeg_decompress_struct &info, ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    std::vector<uint8_t> resources;
    for (const jpeg_marker_struct *marker = info.marker_list; marker; marker = marker->next) {
        const uint8_t *data = marker->data;
        const size_t size = marker->data_length;
        if (isSegment(marker, 1, exifSignature))
            zovAddMetadataBlock(ctx, ZOV_BLOCK_EXIF, data, size);
        else if (isSegment(marker, 1, jpegXmpHeader))
            zovAddMetadataBlock(ctx, ZOV_BLOCK_XMP, data + sizeof jpegXmpHeader, size - sizeof jpegXmpHeader);
        else if (isSegment(marker, 1, jpegExtendedXmpHeader))
            zovAddMetadataBlock(ctx, ZOV_BLOCK_EXTENDED_XMP, data, size);
        else if (isSegment(marker, 13, photoshopSignature))
            resources.insert(resources.end(), data + (resources.empty() ? 0 : photoshopSignatureSize), data + size);
        else if (marker->marker == JPEG_APP0 + 6)
            zovAddMetadataBlock(ctx, ZOV_BLOCK_APP6, data, size);
        else if (marker->marker == JPEG_APP0 + 14)
            zovAddMetadataBlock(ctx, ZOV_BLOCK_ADOBE, data, size);
    }
    // Has to come before the Photoshop block is added, because records from behind the picture go
    // into `resources`, even if that was empty until now.
    if (!ctx->thumbnailMode && zovLoadWantsBlock(ctx, ZOV_BLOCK_PHOTOSHOP))
        addIptcBehindPicture(stream, ctx->infoOnly, &resources);
    if (!resources.empty())
        zovAddMetadataBlock(ctx, ZOV_BLOCK_PHOTOSHOP, resources.data(), resources.size());
    addIccProfile(info, ctx);
}

static void addComments(const jpeg_decompress_struct &info, ZOV_LOAD_CONTEXT *ctx)
{
    for (const jpeg_marker_struct *marker = info.marker_list; marker; marker = marker->next) {
        const char *text = reinterpret_cast<const char *>(marker->data);
        // The data need not end with a zero, so strnlen() stops at the segment's end at the
        // latest. Text behind an embedded zero is dropped, and an empty comment is not added.
        const size_t length = marker->marker == JPEG_COM ? strnlen(text, marker->data_length) : 0;
        if (length)
            zovAddComment(ctx, text, int(length));
    }
}

// The quality whose scaling of the standard luminance table comes closest to the file's.
static int estimateQuality(const jpeg_decompress_struct &info)
{
    static const uint8_t standard[DCTSIZE2] = { 16, 11, 10, 16, 24, 40, 51, 61, 12, 12, 14, 19, 26, 58, 60, 55, 14, 13,
        16, 24, 40, 57, 69, 56, 14, 17, 22, 29, 51, 87, 80, 62, 18, 22, 37, 56, 68, 109, 103, 77, 24, 35, 55, 64, 81,
        104, 113, 92, 49, 64, 78, 87, 103, 121, 120, 101, 72, 92, 95, 98, 112, 100, 103, 99 };
    // The modulo keeps the table number within the array, whatever the header says.
    const JQUANT_TBL *table = info.quant_tbl_ptrs[info.comp_info[0].quant_tbl_no % NUM_QUANT_TBLS];
    if (!table)
        return 0;
    int target = 0;
    // The scaled values below end at 255 too, so tables with 16-bit entries are compared on the
    // same footing.
    for (int value : table->quantval)
        target += std::min(value, 255);
    int best = 0, bestDistance = INT32_MAX;
    // At 100 the scaled table is 64 ones, and its sum grows as the quality falls. The distance
    // shrinks until the target is passed, and the first step without a gain ends the search, so a
    // tie keeps the higher quality. At 75 the scale is 50, and the first entry becomes (16 * 50 +
    // 50) / 100 = 8.
    for (int quality = 100; quality > 0; quality--) {
        const int scale = jpeg_quality_scaling(quality);
        int sum = 0;
        for (int value : standard)
            sum += std::clamp((value * scale + 50) / 100, 1, 255);
        if (std::abs(sum - target) >= bestDistance)
            break;
        best = quality;
        bestDistance = std::abs(sum - target);
    }
    return best;
}

static void describeCoding(const jpeg_decompress_struct &info, ZOV_LOAD_CONTEXT *ctx)
{
    const jpeg_component_info *components = info.comp_info;
    const bool wide = info.num_components > 1 && components[0].h_samp_factor > components[1].h_samp_factor;
    const bool tall = info.num_components > 1 && components[0].v_samp_factor > components[1].v_samp_factor;
    // Compares the first two components: 2x2 over 1x1 gives 0, 2x1 gives 1, equal sampling gives 2
    // and 1x2 gives 3. A lone component gives 2.
    ctx->info.jpegSubsampling = wide ? (tall ? 0 : 1) : (tall ? 3 : 2);
    ctx->info.jpegFlags = info.progressive_mode ? ZOV_JPEG_PROGRESSIVE : 0;
    if (ctx->params.flags & ZOV_LOAD_ESTIMATE_QUALITY)
        ctx->info.jpegQuality = int16_t(estimateQuality(info));
}

// `picture` is the file's main picture, `pixels` the one that is decoded: itself or its thumbnail.
static ZOV_IMAGE_HEADER makeHeader(
    const jpeg_decompress_struct &picture, const jpeg_decompress_struct &pixels, const Embedding &embedding)
{
    ZOV_IMAGE_HEADER header;
    zovInitImageHeader(&header);
    header.origin = int16_t(embedding.origin);
    // The output size must have been calculated by now. The thumbnail reader calls
    // jpeg_calc_output_dimensions() for this, since its decompression starts only after the header
    // is made.
    header.width = pixels.output_width;
    header.height = pixels.output_height;
    header.bitCount = 8;
    header.components = int16_t(pixels.output_components);
    header.bytesPerPlane = header.width * header.components;
    header.compression = ZOV_COMPRESSION_JPEG;
    if (pixels.output_components == 4) {
        const uint32_t inks = pixels.saw_Adobe_marker ? ZOV_LINE_CMYK_INVERTED : ZOV_LINE_CMYK;
        header.flags = embedding.fourthIsAlpha ? ZOV_LINE_BGRA : inks;
    }
    // Describes the file and not the decoded pixels: a CMYK picture stays CMYK even when its
    // thumbnail has three components.
    const bool isCmyk = picture.num_components == 4 && !embedding.fourthIsAlpha;
    header.colorModel = isCmyk ? ZOV_MODEL_CMYK : ZOV_MODEL_RGB;

    const bool overridden = embedding.fileWidth > 0;
    header.fileWidth = overridden ? embedding.fileWidth : picture.image_width;
    header.fileHeight = overridden ? embedding.fileHeight : picture.image_height;
    header.fileBitsPerSample = int16_t(overridden && embedding.fileBits > 0 ? embedding.fileBits : 8);
    header.fileSamples = int16_t(picture.num_components);
    // The product needs 64 bits: 100,000,000 pixels with 3 samples of 8 bits are 2.4 billion bits,
    // too many for an int, although the 300 million bytes fit.
    header.fileBytesPerLine = int32_t(int64_t(header.fileWidth) * header.fileSamples * header.fileBitsPerSample / 8);

    // A density of 0 or 1 is no usable resolution, so the header's values stay as they were
    // initialised. Unit 2 means dots per centimetre: 118 * 2.54 + 0.5 gives 300 dpi. A missing
    // vertical density takes over the horizontal one.
    if (picture.X_density > 1) {
        const double factor = picture.density_unit == 2 ? 2.54 : 1;
        header.xDpi = int(picture.X_density * factor + 0.5);
        header.yDpi = picture.Y_density < 2 ? header.xDpi : int(picture.Y_density * factor + 0.5);
    }
    const char *kind = picture.num_components == 1 ? "JPEG Grayscale" : isCmyk ? "JPEG CMYK" : "JPEG TrueColor";
    snprintf(header.description, sizeof header.description, "%s (v%d.%d)", kind, pixels.JFIF_major_version,
        pixels.JFIF_minor_version);
    zovSetDescription(&header, embedding.description);
    return header;
}

// Decodes into memory first, so that a bad thumbnail leaves the load as it was.
static int zovDecodeJpegThumbnail(const uint8_t *data, size_t size, const jpeg_decompress_struct &picture,
    const Embedding &embedding, ZOV_LOAD_CONTEXT *ctx)
{
    const unsigned largestSide = 4096;
    // Declared before the decoder and so destroyed after it, as info.progress points here.
    ZovJpegWatch watch;
    ZovJpegDecoder decoder;
    jpeg_decompress_struct &info = decoder.info;
    const bool isJpeg = decoder.run([&] {
        jpeg_mem_src(&info, data, size);
        jpeg_read_header(&info, TRUE);
        info.progress = &watch;
        info.dct_method = JDCT_IFAST;
        info.do_fancy_upsampling = FALSE;
        jpeg_calc_output_dimensions(&info);
    });
    // A status other than 0 and ZOV_ABORTED, here and below, sends readJpeg() on to the main
    // picture.
    if (!isJpeg || info.out_color_space == JCS_UNKNOWN || std::max(info.image_width, info.image_height) > largestSide)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = makeHeader(picture, info, embedding);
    // Fails only if both sides are too small: for a box of 200 by 200, a thumbnail of 160 by 120
    // is refused and one of 200 by 150 is taken.
    if ((ctx->params.flags & ZOV_LOAD_THUMBNAIL_MUST_FILL_BOX) && header.width < ctx->requestedWidth
        && header.height < ctx->requestedHeight)
        return ZOV_NO_MEMORY;

    ZovBuffer rows;
    if (!rows.allocate(uint64_t(header.bytesPerPlane) * header.height))
        return ZOV_NO_MEMORY;
    const bool decoded = decoder.run([&] {
        jpeg_start_decompress(&info);
        zovJpegReadRows(&info, rows.data(), header.bytesPerPlane, header.height);
    });
    // The second test is needed because libjpeg can fill in for missing data and still finish.
    if (!decoded || decoder.errors.dataMissing)
        return ZOV_CORRUPT;

    // Mode 2 takes the thumbnail at its own size, so the request is changed before zovLoadBegin()
    // sees it.
    if (ctx->thumbnailMode == 2) {
        ctx->requestedWidth = header.width;
        ctx->requestedHeight = header.height;
    }
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    ctx->info.flags |= ZOV_INFO_FROM_THUMBNAIL;
    const int status = zovLoadPutBlock(ctx, rows.data(), header.bytesPerPlane, -1, 0, header.height, 0, header.width);
    zovLoadEnd(ctx);
    return status;
}

static int readExifThumbnail(const jpeg_decompress_struct &picture, const Embedding &embedding, ZOV_LOAD_CONTEXT *ctx)
{
    for (const jpeg_marker_struct *marker = picture.marker_list; marker; marker = marker->next) {
        int offset, length;
        // The first segment with a thumbnail decides. If that one cannot be decoded, no later
        // segment is tried.
        if (zovExifFindThumbnail(marker->data, int(marker->data_length), &offset, &length))
            return zovDecodeJpegThumbnail(marker->data + offset, length, picture, embedding, ctx);
    }
    return ZOV_NOT_THIS_FORMAT;
}

static int refuseHeader(ZovJpegDecoder &decoder, ZOV_LOAD_CONTEXT *ctx)
{
    if (decoder.errors.inputEnded)
        return ZOV_READ_ERROR;
    // JPEG-LS and other relatives begin alike and get their turn after a refusal.
    char message[JMSG_LENGTH_MAX];
    decoder.errors.format_message(decoder.common(), message);
    return zovLoadRefuse(ctx, message);
}

static int readJpeg(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const Embedding &embedding)
{
    const int64_t start = zovTell(stream);
    // Looks at the first two bytes and goes back, since the decoder has to read them again.
    if (zovReadWordBE(stream) != 0xFFD8 || !zovSeek(stream, start))
        return ZOV_NOT_THIS_FORMAT;
    ZovJpegDecoder decoder;
    jpeg_decompress_struct &info = decoder.info;
    const bool ready = decoder.run([&] {
        zovJpegStreamSource(&info, stream);
        requestMarkers(&info, ctx, embedding.keepMetadata);
        jpeg_read_header(&info, TRUE);
        zovJpegChooseDecoding(&info, ctx);
    });
    if (!ready)
        return refuseHeader(decoder, ctx);
    if (info.out_color_space == JCS_UNKNOWN)
        return zovLoadRefuse(ctx, "Unsupported number of components");

    addComments(info, ctx);
    if (embedding.keepMetadata)
        addBlocks(info, stream, ctx);
    describeCoding(info, ctx);
    if (!ctx->infoOnly && ctx->thumbnailMode && (ctx->params.flags & ZOV_LOAD_REDUCED)) {
        const int status = readExifThumbnail(info, embedding, ctx);
        if (status == 0 || status == ZOV_ABORTED)
            return status;
    }
    // Counts the bytes from `start`, so that whatever stands before an embedded JPEG does not make
    // its size look plausible.
    if (!ctx->infoOnly && zovJpegIsImplausible(info, stream->size - start))
        return ZOV_CORRUPT;

    // Done before zovLoadBegin(), whose status may end the function.
    if (ctx->infoOnly && embedding.isWholeFile)
        zovAccountForJpeg(stream, start, ctx);
    ZOV_IMAGE_HEADER header = makeHeader(info, info, embedding);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    int64_t reached = 0;
    const int status = zovJpegDecodePixels(stream, start, decoder, ctx, &reached);
    zovLoadEnd(ctx);
    if (!status && embedding.isWholeFile)
        zovAccountForJpeg(stream, start, ctx, reached);
    return status;
}

// The two unnamed parameters have no effect. `isWholeFile` is false, so the rest of the file is
// left to the caller's format.
int zovReadJpegEx(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description, int origin, int fileWidth,
    int fileHeight, int fileBits, int, int fourComponents, int keepMetadata)
{
    return readJpeg(stream, ctx,
        { description, origin, fileWidth, fileHeight, fileBits, fourComponents != 0, keepMetadata != 0, false });
}

int zovReadJpeg(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description, int origin)
{
    return zovReadJpegEx(stream, ctx, description, origin, -1, -1, 8, 0, 0, 0);
}

static int loadJpeg(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return readJpeg(stream, ctx, { nullptr, 0, -1, -1, 8, false, true, true });
}

static int loadJpegBehindResources(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int64_t start = zovTell(stream);
    std::string head(4, '\0');
    if (zovRead(head.data(), 4, 1, stream) != 1 || head != "8BIM")
        return ZOV_NOT_THIS_FORMAT;
    head.resize(65536);
    // The buffer has room for 65536 bytes including the four already read, and is then cut to what
    // the stream gave, so find() sees nothing but file data. An index in it is also the distance
    // from `start`.
    head.resize(4 + zovRead(&head[4], 1, head.size() - 4, stream));
    const size_t picture = head.find("\xFF\xD8\xFF");
    if (picture == std::string::npos || !zovSeek(stream, start + picture))
        return ZOV_NOT_THIS_FORMAT;
    return loadJpeg(stream, ctx);
}

int zovSonyDscF1Load(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const size_t searched = 508, jfifOffset = 6;
    const int64_t start = zovTell(stream);
    char bytes[512];
    const std::string_view head(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    const size_t marker = head.find("\xFF\xD8\xFF"), jfif = head.find("JFIF", jfifOffset);
    // npos is the largest value, so min() also works when one of the two is missing. With "JFIF"
    // alone at 134, the picture begins at 134 - 6 = 128. Searching from offset 6 keeps that
    // difference from falling below zero, and readJpeg() still checks for 0xFFD8 at the chosen
    // place.
    if (std::min(marker, jfif) >= searched || !zovSeek(stream, start + (marker < jfif ? marker : jfif - jfifOffset)))
        return ZOV_NOT_THIS_FORMAT;
    return zovReadJpeg(stream, ctx, "JPEG based file", 0);
}

static const ZOV_FORMAT rows[] = {
    { "jpeg", "JPEG / JFIF", "jpg,jpeg,jif,jfif,J,jpe", ZOV_FORMAT_PROBED | ZOV_FORMAT_ACCOUNTS, loadJpeg,
        zovWriteJpegFile, zovJpegSaveTypes, nullptr, nullptr, nullptr, nullptr, zovStoresJpegSegments },
    { "jpeg8bim", "JPEG 8BIM header (Mac)", "jpg", ZOV_FORMAT_PROBED, loadJpegBehindResources },
};
static const ZovFormatFamily family(rows);
