#include "libzov/core/zovcodec.h"
#include "libzov/formats/jpeg/jpegcodec.h"
#include "libzov/metadata/exifblock.h"
#include "libzov/metadata/photoshopresources.h"
#include "platform/memory.h"

#include <algorithm>
#include <jerror.h>

static const int rowsPerStep = 16;

static void configure(jpeg_compress_struct *info, const ZOV_SAVE_CONTEXT *ctx, int components)
{
    const ZOV_SAVE_PARAMS &params = ctx->params;
    info->image_width = ctx->width;
    info->image_height = ctx->height;
    info->input_components = components;
    info->in_color_space = components == 1 ? JCS_GRAYSCALE : components == 4 ? JCS_CMYK : JCS_RGB;
    jpeg_set_defaults(info);
    // For this the codec keeps the whole picture once more.
    info->optimize_coding
        = params.optimizeHuffman && platform::hasRoomFor(size_t(2) * components * ctx->width * ctx->height);
    // JFIF knows no density of 0; the default says "square pixels" instead.
    if (ctx->xDpi > 0 && ctx->yDpi > 0) {
        info->density_unit = 1;
        info->X_density = uint16_t(std::min(ctx->xDpi, 0xFFFF));
        info->Y_density = uint16_t(std::min(ctx->yDpi, 0xFFFF));
    }
    jpeg_set_quality(info, params.quality, TRUE);
    if (params.progressive)
        jpeg_simple_progression(info);
    if (components > 1 && params.jpegSubsampling >= 0 && params.jpegSubsampling <= 2) {
        info->comp_info[0].h_samp_factor = params.jpegSubsampling == 2 ? 1 : 2;
        info->comp_info[0].v_samp_factor = params.jpegSubsampling == 0 ? 2 : 1;
    }
    info->dct_method = params.jpegDct == 1 ? JDCT_IFAST : params.jpegDct == 2 ? JDCT_FLOAT : JDCT_ISLOW;
    info->smoothing_factor = std::clamp<int>(params.jpegSmoothing, 0, 100);
}

constexpr size_t iccRoom = largestSegmentPayload - sizeof jpegIccHeader - 2, mostIccSegments = 255;

bool zovStoresJpegSegments(const ZOV_METADATA_BLOCK &block)
{
    const size_t size = size_t(block.size);
    switch (block.type) {
    case ZOV_BLOCK_COMMENT:
        return size < largestSegmentPayload;
    case ZOV_BLOCK_EXIF:
    case ZOV_BLOCK_EXTENDED_XMP:
    case ZOV_BLOCK_APP6:
        return size <= largestSegmentPayload;
    case ZOV_BLOCK_XMP:
        return size <= largestSegmentPayload - sizeof jpegXmpHeader;
    case ZOV_BLOCK_ICC:
        return size <= iccRoom * mostIccSegments;
    }
    return block.type == ZOV_BLOCK_PHOTOSHOP || block.type == ZOV_BLOCK_RESOLUTION;
}

static void writeSegment(
    jpeg_compress_struct *info, int marker, const void *data, size_t size, std::string_view header = {})
{
    jpeg_write_m_header(info, marker, unsigned(header.size() + size));
    for (char byte : header)
        jpeg_write_m_byte(info, uint8_t(byte));
    for (size_t i = 0; i < size; i++)
        jpeg_write_m_byte(info, static_cast<const uint8_t *>(data)[i]);
}

static void writeIccProfile(jpeg_compress_struct *info, const uint8_t *data, size_t size)
{
    char header[sizeof jpegIccHeader + 2];
    const size_t count = (size + iccRoom - 1) / iccRoom;
    memcpy(header, jpegIccHeader, sizeof jpegIccHeader);
    for (size_t i = 0; i < count; i++) {
        header[sizeof jpegIccHeader] = char(i + 1);
        header[sizeof jpegIccHeader + 1] = char(count);
        writeSegment(
            info, JPEG_APP0 + 2, data + i * iccRoom, std::min(iccRoom, size - i * iccRoom), { header, sizeof header });
    }
}

// Long resource blocks go on in further segments, each with the signature.
static void writeResources(jpeg_compress_struct *info, const uint8_t *data, size_t size)
{
    const std::string_view signature(photoshopSignature, photoshopSignatureSize);
    const size_t room = largestSegmentPayload - signature.size();
    ByteReader in(data, size);
    in.match(signature);
    while (!in.atEnd()) {
        const size_t count = std::min(room, in.left());
        writeSegment(info, JPEG_APP0 + 13, in.take(count), count, signature);
    }
}

static std::vector<std::vector<uint8_t>> resourcesOf(const ZOV_SAVE_CONTEXT *ctx)
{
    std::vector<std::vector<uint8_t>> resources;
    for (const ZOV_METADATA_BLOCK *block = ctx->metadata; block; block = block->next) {
        if (block->type == ZOV_BLOCK_PHOTOSHOP)
            resources.push_back(zovWithoutThumbnailResources(block->data, block->size));
    }
    return resources;
}

static void writeMetadata(jpeg_compress_struct *info, const ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->comment)
        writeSegment(info, JPEG_COM, ctx->comment, strlen(ctx->comment) + 1);
    for (const ZOV_METADATA_BLOCK *block = ctx->metadata; block; block = block->next) {
        const int type = block->type;
        if (type == ZOV_BLOCK_EXIF || type == ZOV_BLOCK_EXTENDED_XMP)
            writeSegment(info, JPEG_APP0 + 1, block->data, block->size);
        else if (type == ZOV_BLOCK_XMP)
            writeSegment(info, JPEG_APP0 + 1, block->data, block->size, { jpegXmpHeader, sizeof jpegXmpHeader });
        else if (type == ZOV_BLOCK_ICC)
            writeIccProfile(info, block->data, block->size);
        else if (type == ZOV_BLOCK_APP6)
            writeSegment(info, JPEG_APP0 + 6, block->data, block->size);
    }
}

static int writeRows(jpeg_compress_struct *info, ZOV_SAVE_CONTEXT *ctx, const ZOV_SAVE_HEADER &header)
{
    const bool direct = zovSaveDirectRow(ctx, 0);
    for (int y = 0; y < ctx->height; y += rowsPerStep) {
        const int count = std::min(rowsPerStep, ctx->height - y);
        if (int status = direct ? zovSaveProgress(ctx, count) : zovSaveGetLines(ctx, y, count))
            return status;
        JSAMPROW rows[rowsPerStep];
        for (int i = 0; i < count; i++) {
            rows[i] = direct ? const_cast<JSAMPROW>(zovSaveDirectRow(ctx, y + i))
                             : header.lineBuffer + ptrdiff_t(i) * header.bytesPerPlane;
        }
        jpeg_write_scanlines(info, rows, count);
    }
    jpeg_finish_compress(info);
    return 0;
}

int zovWriteJpeg(ZOV_STREAM *stream, ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->sourceType == ZOV_COLORS)
        return ZOV_TYPE_NOT_WRITABLE;
    const int components = ctx->sourceType != ZOV_TRUE_COLOR ? 1 : ctx->isCmyk ? 4 : 3;
    ZOV_SAVE_HEADER header;
    zovInitSaveHeader(&header);
    header.flags = ctx->isCmyk ? ZOV_LINE_CMYK_INVERTED : 0;
    header.linesPerGet = rowsPerStep;
    header.bitCount = int16_t(8 * components);
    header.bytesPerPlane = components * ctx->width;
    strcpy(header.description, "Jpeg");
    if (int status = zovSaveBegin(ctx, &header))
        return status;

    // Made before libjpeg may jump.
    const std::vector<std::vector<uint8_t>> resources = resourcesOf(ctx);
    ZovJpegEncoder encoder;
    int status = 0;
    const bool ok = encoder.run([&] {
        jpeg_stdio_dest(&encoder.info, stream->file);
        configure(&encoder.info, ctx, components);
        jpeg_start_compress(&encoder.info, TRUE);
        writeMetadata(&encoder.info, ctx);
        for (const std::vector<uint8_t> &block : resources)
            writeResources(&encoder.info, block.data(), block.size());
        status = writeRows(&encoder.info, ctx, header);
    });
    zovSaveEnd(ctx);
    if (ok)
        return status;
    const int error = encoder.errors.msg_code;
    return error == JERR_FILE_WRITE   ? ZOV_WRITE_ERROR
        : error == JERR_IMAGE_TOO_BIG ? ZOV_TYPE_NOT_WRITABLE
                                      : ZOV_CODEC_FAILED;
}

int zovWriteJpegFile(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->sourceType == ZOV_COLORS)
        return ZOV_TYPE_NOT_WRITABLE;
    const ZovStreamPtr out(zovOpenStream(source, ZOV_STREAM_WRITE));
    return out ? zovWriteJpeg(out.get(), ctx) : ZOV_CANNOT_CREATE;
}
