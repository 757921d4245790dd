#include "libzov/formats/jpeg/jpegpixels.h"

#include "libzov/core/parallel.h"
#include "libzov/formats/jpeg/jpegsections.h"
#include "libzov/metadata/tiffstructure.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>

namespace {

const int rowsPerStep = 16;

// Restart markers, which most phones and many cameras write, let a decoder begin in mid-picture:
// it is given the file's header with a smaller height, and then the code from a marker on.
struct Entrances {
    ZOV_JPEG_SECTIONS sections;
    size_t scanHeaderSize = 0;
    int distance = 0; // in rows of the file
    std::vector<const uint8_t *> starts;
};

} // namespace

// Only halvings: libjpeg has vector code for these, so 4/8 is quicker than 3/8, and 8/8 than 5/8.
void zovJpegChooseDecoding(jpeg_decompress_struct *info, const ZOV_LOAD_CONTEXT *ctx)
{
    int width, height;
    info->scale_num = info->scale_denom = 1;
    if (zovGetReducedSize(ctx, info->image_width, info->image_height, &width, &height)) {
        const auto reaches
            = [](unsigned side, unsigned divisor, int wanted) { return int((side + divisor - 1) / divisor) >= wanted; };
        while (info->scale_denom < 8 && reaches(info->image_width, info->scale_denom * 2, width)
            && reaches(info->image_height, info->scale_denom * 2, height))
            info->scale_denom *= 2;
    }
    info->dct_method = ctx->params.jpegDct == 1 ? JDCT_IFAST : ctx->params.jpegDct == 2 ? JDCT_FLOAT : JDCT_ISLOW;
    jpeg_calc_output_dimensions(info);
}

static bool lacksScans(const jpeg_decompress_struct &info)
{
    for (int c = 0; info.coef_bits && c < info.num_components; c++) {
        if (std::any_of(info.coef_bits[c], info.coef_bits[c] + DCTSIZE2, [](int bits) { return bits != 0; }))
            return true;
    }
    return false;
}

// Decodes the rows from `first` to before `end`, straight into the bitmap where that is possible.
// The decoder begins at row `top`.
static int decodeRows(ZovJpegDecoder &decoder, ZOV_LOAD_CONTEXT *ctx, int first, int end, int top = 0)
{
    jpeg_decompress_struct &info = decoder.info;
    const ptrdiff_t rowBytes = ptrdiff_t(info.output_width) * info.output_components;
    const bool direct = ctx->header.origin == 0 && zovLoadDirectRow(ctx, 0);
    ZovBuffer rows;
    if (!direct && !rows.allocate(rowBytes * rowsPerStep))
        return ZOV_NO_MEMORY;

    ZovJpegWatch watch(ctx);
    int status = 0;
    const bool ok = decoder.run([&] {
        info.progress = &watch;
        jpeg_start_decompress(&info);
        if (first > top)
            jpeg_skip_scanlines(&info, first - top);
        for (int y = first; y < end && !status; y += rowsPerStep) {
            const int count = std::min(rowsPerStep, end - y);
            if (direct) {
                zovJpegReadRows(&info, zovLoadDirectRow(ctx, y), ctx->bitmap.bytesPerLine, count);
                status = zovLoadProgress(ctx, count);
            } else {
                zovJpegReadRows(&info, rows.data(), rowBytes, count);
                status = zovLoadPutBlock(ctx, rows.data(), rowBytes, -1, y, count, 0, info.output_width);
            }
        }
    });
    info.progress = nullptr;
    if (status || watch.aborted)
        return status ? status : ZOV_ABORTED;
    const ZovJpegErrors &errors = decoder.errors;
    if (errors.inputEnded && (!ok || errors.dataMissing || info.arith_code || lacksScans(info)))
        return ZOV_READ_ERROR;
    return ok && !errors.dataMissing ? 0 : ZOV_CORRUPT;
}

static bool findEntrances(const ZovBuffer &file, const jpeg_decompress_struct &info, Entrances *entrances)
{
    if (!info.restart_interval || zovJpegReadSections({ file.data(), file.size() }, &entrances->sections))
        return false;
    const JpegBytes scan = entrances->sections.rest[0];
    entrances->scanHeaderSize = 8 + 2 * info.num_components;
    if (scan.size <= entrances->scanHeaderSize)
        return false;
    // A lone component is not interleaved, whatever sampling it declares.
    const unsigned unitWidth = DCTSIZE * (info.num_components > 1 ? info.max_h_samp_factor : 1);
    const unsigned unitHeight = DCTSIZE * (info.num_components > 1 ? info.max_v_samp_factor : 1);
    const unsigned across = (info.image_width + unitWidth - 1) / unitWidth;
    const unsigned down = (info.image_height + unitHeight - 1) / unitHeight;
    const unsigned common = std::gcd(across, info.restart_interval), markersApart = across / common;
    entrances->distance = int(info.restart_interval / common * unitHeight);

    const uint8_t *at = scan.data + entrances->scanHeaderSize, *last = scan.data + scan.size - 1;
    entrances->starts = { at };
    unsigned markers = 0;
    while ((at = static_cast<const uint8_t *>(memchr(at, 0xFF, last - at)))) {
        const int code = *++at;
        if (code == 0 || code == 0xFF)
            continue;
        if (code != int(JpegRst0 + markers % 8))
            break;
        if (++markers % markersApart == 0)
            entrances->starts.push_back(at + 1);
    }
    // With a marker missing, only a decoder that starts at the top finds its place again.
    return markers >= (across * down - 1) / info.restart_interval && entrances->starts.size() >= 8;
}

static std::vector<uint8_t> headerWithHeight(const Entrances &entrances, int height)
{
    ZOV_JPEG_SECTIONS header;
    for (const ZOV_JPEG_SECTION &section : entrances.sections.entries) {
        if (section.isMetadata() && section.marker != JpegApp0 && section.marker != JpegApp14)
            continue;
        header.entries.push_back(section);
        if ((section.marker == JpegSof0 || section.marker == JpegSof1) && section.payload.size() > 2)
            tiffStore(&header.entries.back().payload[1], 2, true, height);
    }
    std::vector<uint8_t> bytes = zovJpegJoinSections(header);
    const uint8_t *scan = entrances.sections.rest[0].data;
    bytes.insert(bytes.end(), scan, scan + entrances.scanHeaderSize);
    return bytes;
}

// `top` is the row of the output at which the header's picture begins.
static bool openBand(
    ZovJpegDecoder &decoder, JpegBytes header, const jpeg_decompress_struct &model, int top, ZOV_LOAD_CONTEXT *ctx)
{
    jpeg_decompress_struct &info = decoder.info;
    const bool ready = decoder.run([&] {
        jpeg_mem_src(&info, header.data, header.size);
        jpeg_read_header(&info, TRUE);
        info.scale_denom = model.scale_denom;
        info.dct_method = model.dct_method;
        jpeg_calc_output_dimensions(&info);
    });
    // Somebody may have rewritten the file since its header was first read.
    return ready && int(info.output_width) == ctx->header.width && int(info.output_height) + top == ctx->header.height
        && info.output_components == model.output_components;
}

static int decodeFromEntrance(ZovJpegDecoder &decoder, const Entrances &entrances, const jpeg_decompress_struct &model,
    int first, int end, ZOV_LOAD_CONTEXT *ctx)
{
    // The colours of a row are blended with those above it, so the decoder starts before the band.
    const int distance = entrances.distance / model.scale_denom, entrance = std::max(first - 1, 0) / distance;
    const std::vector<uint8_t> header = headerWithHeight(entrances, model.image_height - entrance * entrances.distance);
    if (!openBand(decoder, { header.data(), header.size() }, model, entrance * distance, ctx))
        return ZOV_CORRUPT;
    const JpegBytes file = entrances.sections.original;
    jpeg_source_mgr *source = decoder.info.src;
    source->next_input_byte = entrances.starts[entrance];
    source->bytes_in_buffer = file.data + file.size - source->next_input_byte;
    // The markers are known to be in order; only their numbers are not those it expects.
    source->resync_to_restart = [](j_decompress_ptr info, int) -> boolean {
        if ((info->unread_marker & ~7) == JpegRst0)
            info->unread_marker = 0;
        return TRUE;
    };
    return decodeRows(decoder, ctx, first, end, entrance * distance);
}

static int decodeFromTop(ZovJpegDecoder &decoder, const ZovBuffer &file, const jpeg_decompress_struct &model, int first,
    int end, ZOV_LOAD_CONTEXT *ctx)
{
    const bool ready = openBand(decoder, { file.data(), file.size() }, model, 0, ctx);
    return ready ? decodeRows(decoder, ctx, first, end) : ZOV_CORRUPT;
}

// What a decoder has in its buffer behind the last pixel. It may have taken the marker that ends the picture.
static int64_t bytesLeft(jpeg_decompress_struct *info)
{
    constexpr int markerSize = 2;
    const bool tookMarker = info->unread_marker || jpeg_input_complete(info);
    return int64_t(info->src->bytes_in_buffer) + (tookMarker ? markerSize : 0);
}

// Without entrances, each band's decoder has to pass the code of all rows above its own. Then bands
// pay only where making pixels is a good part of the work, and four are enough.
static int countBands(const jpeg_decompress_struct &info, bool hasEntrances)
{
    const int64_t pixels = int64_t(info.image_width) * info.image_height;
    const bool oneScan = !info.progressive_mode && info.comps_in_scan == info.num_components;
    if (!oneScan || info.arith_code || pixels < 2'000'000 || info.image_height < 1024)
        return 1;
    const int threads = zovThreadsFor(pixels * 4);
    return hasEntrances ? std::min(threads, 16) : info.scale_denom <= 2 ? std::min(threads, 4) : 1;
}

static int decodeBands(
    const ZovBuffer &file, const jpeg_decompress_struct &model, ZOV_LOAD_CONTEXT *ctx, int64_t *reached)
{
    Entrances entrances;
    const bool hasEntrances = findEntrances(file, model, &entrances);
    const int bands = countBands(model, hasEntrances), height = model.output_height;
    const int alignment = model.max_v_samp_factor * DCTSIZE / model.scale_denom;
    const auto startOf = [&](int band) {
        // A band that has further to go is thinner, so that all end together.
        const double thinning = 0.6;
        const double share
            = hasEntrances ? double(band) / bands : (1 - std::pow(thinning, band)) / (1 - std::pow(thinning, bands));
        return band == bands ? height : int(share * height) / alignment * alignment;
    };
    std::vector<int> statuses(bands);
    zovParallelTasks(bands, bands, [&](int band) {
        const int first = startOf(band), end = startOf(band + 1);
        ZovJpegDecoder decoder;
        statuses[band] = hasEntrances ? decodeFromEntrance(decoder, entrances, model, first, end, ctx)
                                      : decodeFromTop(decoder, file, model, first, end, ctx);
        if (end == height && !statuses[band])
            *reached = int64_t(file.size()) - bytesLeft(&decoder.info);
    });
    const auto failure = std::find_if(statuses.begin(), statuses.end(), [](int status) { return status; });
    return failure == statuses.end() ? 0 : *failure;
}

int zovJpegDecodePixels(
    ZOV_STREAM *stream, int64_t start, ZovJpegDecoder &decoder, ZOV_LOAD_CONTEXT *ctx, int64_t *reached)
{
    jpeg_decompress_struct &info = decoder.info;
    // A picture at the start of a much larger file is not worth reading all of that.
    const int64_t largestPlausible = int64_t(info.image_width) * info.image_height * 4;
    if (countBands(info, info.restart_interval) < 2 || stream->size - start > largestPlausible) {
        const int status = decodeRows(decoder, ctx, 0, info.output_height);
        *reached = status ? start : zovTell(stream) - bytesLeft(&info);
        return status;
    }
    ZovBuffer file;
    zovSeek(stream, start);
    if (int status = zovReadRest(stream, &file))
        return status;
    const int status = decodeBands(file, info, ctx, reached);
    *reached += start;
    return status;
}
