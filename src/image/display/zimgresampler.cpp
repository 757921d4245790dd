/*
 * Splits the target into horizontal bands, resamples them in parallel with zimg and lets them
 * write straight into one shared QImage. For each band it works out the source rows needed, builds
 * one filter graph for opaque pixels or two for pixels with alpha, and sizes the plane buffers by
 * what the graphs ask for. Rows then stream through the callbacks that unpack and pack them. A
 * failed or stopped band makes the whole result null.
 */
#include "image/display/zimgresampler.h"

#include "image/display/bitmapresizethread.h"
#include "image/display/resizerows.h"
#include "libzov/core/parallel.h"

#include <QDebug>
#include <cmath>

namespace {

const size_t alignment = 64;
// In source pixels when enlarging. Lanczos4 reaches this far, so a wider filter needs a higher
// value here, or seams appear between the bands.
const int widestFilterRadius = 4;

using Memory = std::unique_ptr<uchar, void (*)(void *)>;
using Graph = std::unique_ptr<zimg_filter_graph, void (*)(zimg_filter_graph *)>;

// Rounds up to a multiple of the alignment: 100 becomes 128, and 64 stays 64. Strides need this as
// well as sizes, because zimg expects each row to start aligned.
size_t aligned(size_t size)
{
    return (size + alignment - 1) / alignment * alignment;
}

Memory allocate(size_t size)
{
    // The extra byte keeps a size of 0 from becoming an empty request: it yields 64 bytes. Null
    // thus means that memory ran out.
    return Memory(static_cast<uchar *>(aligned_alloc(alignment, aligned(size + 1))), free);
}

// Holds a ring of rows for each plane, or all rows.
struct Planes {
    Planes(int count, int bytesPerRow, int height, unsigned rowsAtOnce)
    {
        // The ring's length is a power of two, so that a mask can wrap the row: 5 rows at once
        // give mask 7, a ring of 8.
        const unsigned mask = rowsAtOnce >= unsigned(height) ? ZIMG_BUFFER_MAX : zimg_select_buffer_mask(rowsAtOnce);
        const size_t stride = aligned(size_t(bytesPerRow));
        const size_t planeSize = stride * (mask == ZIMG_BUFFER_MAX ? size_t(height) : mask + 1);
        // One block holds the planes one after another. If it cannot be had, the plane pointers
        // stay null, and users must check `memory` first.
        memory = allocate(planeSize * count);
        buffer.version = ZIMG_API_VERSION;
        for (int i = 0; memory && i < count; ++i)
            buffer.plane[i] = { memory.get() + i * planeSize, ptrdiff_t(stride), mask };
    }

    zimg_image_buffer buffer = {};
    Memory memory{ nullptr, free };
};

// Some rows of the target, with the source rows that they draw on.
struct Band {
    // A reference, so the request must outlive the band.
    const ResampleRequest &request;
    QSize input;
    QSize output;
    // In source rows, counted from the first input row of the band; it may have a fraction.
    double activeTop;
    double activeHeight;
    ResizeRowContext from;
    ResizeRowContext to;
};

// Lanczos3 relies on zimg's default of three taps, so only Lanczos4 sets the parameter. A filter
// not named here keeps zimg's default, bicubic.
zimg_graph_builder_params filterParameters(int filter)
{
    zimg_graph_builder_params parameters;
    zimg_graph_builder_params_default(&parameters, ZIMG_API_VERSION);
    if (filter == BitmapResizeThread::Spline16)
        parameters.resample_filter = ZIMG_RESIZE_SPLINE16;
    else if (filter == BitmapResizeThread::Spline36)
        parameters.resample_filter = ZIMG_RESIZE_SPLINE36;
    else if (filter == BitmapResizeThread::Lanczos3 || filter == BitmapResizeThread::Lanczos4)
        parameters.resample_filter = ZIMG_RESIZE_LANCZOS;
    if (filter == BitmapResizeThread::Lanczos4)
        parameters.filter_param_a = 4.0;
    return parameters;
}

zimg_image_format planeFormat(const QSize &size, int planes, zimg_pixel_type_e samples)
{
    zimg_image_format format;
    zimg_image_format_default(&format, ZIMG_API_VERSION);
    format.width = unsigned(size.width());
    format.height = unsigned(size.height());
    format.pixel_type = samples;
    format.color_family = planes == 1 ? ZIMG_COLOR_GREY : ZIMG_COLOR_RGB;
    // Input and output get the same range, so zimg changes the size alone and leaves the levels as
    // they are.
    format.pixel_range = ZIMG_RANGE_FULL;
    return format;
}

// Returns false so that a caller can pass it on as its own result. zimg keeps the last error per
// thread, so this must run on the thread where the call failed.
bool logError()
{
    char message[64];
    const zimg_error_code_e code = zimg_get_last_error(message, sizeof message);
    qDebug() << code << message;
    return false;
}

// One filter graph for a band, with what it needs.
class Pass {
public:
    Pass(const Band &band, int planes, zimg_pixel_type_e samples)
        : stop(band.request.stop)
    {
        zimg_image_format input = planeFormat(band.input, planes, samples);
        // Tells zimg which part of the input maps to the output. The rows around it serve only as
        // neighbours for the filter.
        input.active_region = { 0, band.activeTop, double(band.input.width()), band.activeHeight };
        const zimg_image_format output = planeFormat(band.output, planes, samples);
        const zimg_graph_builder_params parameters = filterParameters(band.request.filter);
        graph.reset(zimg_filter_graph_build(&input, &output, &parameters));
        // The queries return nonzero on failure. Any failure drops the graph, and process() then
        // returns false, so the constructor needs no other way to report it.
        if (!graph || zimg_filter_graph_get_input_buffering(graph.get(), &inputRows)
            || zimg_filter_graph_get_output_buffering(graph.get(), &outputRows)
            || zimg_filter_graph_get_tmp_size(graph.get(), &temporarySize)) {
            logError();
            graph.reset();
        }
    }

    // A callback may be null when its buffer holds all rows.
    bool process(const Planes &input, const Planes &output, zimg_filter_graph_callback unpack, ResizeRowContext *from,
        zimg_filter_graph_callback pack, ResizeRowContext *to)
    {
        const Memory temporary = allocate(temporarySize);
        if (!graph || !temporary || !input.memory || !output.memory)
            return false;
        zimg_image_buffer_const source = {};
        source.version = ZIMG_API_VERSION;
        for (int i = 0; i < 3; ++i)
            source.plane[i] = { input.buffer.plane[i].data, input.buffer.plane[i].stride, input.buffer.plane[i].mask };
        // Must be set before the graph runs, since unpackUnlessStopped() reaches the real callback
        // through this object.
        unpackRow = unpack;
        unpackContext = from;
        if (!zimg_filter_graph_process(graph.get(), &source, &output.buffer, temporary.get(),
                unpack ? unpackUnlessStopped : nullptr, this, pack, to))
            return true;
        // A stop ends the graph with an error code as well, but it is no error worth logging.
        return isStopped() ? false : logError();
    }

    // How many rows zimg may need at once, known after construction. The buffers given to
    // process() must hold at least as many.
    unsigned inputRows = 1;
    unsigned outputRows = 1;

private:
    bool isStopped() const { return stop && *stop; }

    static int unpackUnlessStopped(void *user, unsigned row, unsigned left, unsigned right)
    {
        const auto *pass = static_cast<const Pass *>(user);
        // A nonzero result makes zimg give up, so a stop takes effect at the next row to be
        // unpacked.
        return pass->isStopped() ? 1 : pass->unpackRow(pass->unpackContext, row, left, right);
    }

    Graph graph{ nullptr, zimg_filter_graph_free };
    size_t temporarySize = 0;
    const std::atomic<bool> *stop;
    zimg_filter_graph_callback unpackRow = nullptr;
    ResizeRowContext *unpackContext = nullptr;
};

bool resampleOpaque(Band &band)
{
    const int planes = band.from.bitsPerPixel == 8 ? 1 : 3;
    // The pass comes first, because the buffers take their number of rows from it.
    Pass pass(band, planes, ZIMG_PIXEL_BYTE);
    const Planes input(planes, band.input.width(), band.input.height(), pass.inputRows);
    const Planes output(planes, band.output.width(), band.output.height(), pass.outputRows);
    band.from.color = &input.buffer;
    band.to.color = &output.buffer;
    return pass.process(input, output, unpackRowToPlanes, &band.from, packRowFromPlanes, &band.to);
}

// Colours go premultiplied, or those of invisible pixels would bleed into their neighbours. The
// colour pass collects the alpha plane on its way, and the alpha pass joins both results.
bool resampleWithAlpha(Band &band)
{
    Pass colorPass(band, 3, ZIMG_PIXEL_WORD);
    Pass alphaPass(band, 1, ZIMG_PIXEL_BYTE);
    // Twice the width in bytes, as the colour samples have 16 bits.
    const Planes colorInput(3, 2 * band.input.width(), band.input.height(), colorPass.inputRows);
    // The alpha pass starts after the colour pass has ended, so the colour output and the alpha
    // input keep all their rows. A ring would have overwritten the early ones by then.
    const Planes colorOutput(3, 2 * band.output.width(), band.output.height(), ZIMG_BUFFER_MAX);
    const Planes alphaInput(1, band.input.width(), band.input.height(), ZIMG_BUFFER_MAX);
    const Planes alphaOutput(1, band.output.width(), band.output.height(), alphaPass.outputRows);
    band.from.color = &colorInput.buffer;
    band.from.alpha = &alphaInput.buffer;
    band.to.color = &colorOutput.buffer;
    band.to.alpha = &alphaOutput.buffer;
    // The colour pass writes into the alpha plane through its callback, yet process() checks only
    // the buffers handed to it, so this one is checked here.
    return alphaInput.memory
        && colorPass.process(colorInput, colorOutput, unpackRgbaRowPremultiplied, &band.from, nullptr, nullptr)
        && alphaPass.process(alphaInput, alphaOutput, nullptr, nullptr, packRgbaRowFromPremultiplied, &band.to);
}

bool resampleBand(const ResampleRequest &request, int first, int end, const ResizeRowContext &target)
{
    const Bitmap &source = request.source;
    const QRect &region = request.region;
    const double scale = double(region.height()) / request.target.height();
    // With the filter's reach on both sides, the bands join as if they were one.
    const int margin = int(widestFilterRadius * qMax(scale, 1.0)) + 2;
    // For 1000 rows shrunk to 500, the scale is 2 and the margin 4 * 2 + 2 = 10. Target rows 100
    // to 199 then read source rows 190 to 409, and the active part starts 10 rows down and is 200
    // high. At the edges of the region the margin is cut off.
    const int top = qMax(0, int(first * scale) - margin);
    const int bottom = qMin(region.height(), int(std::ceil(end * scale)) + margin);

    Band band = { request, QSize(region.width(), bottom - top), QSize(request.target.width(), end - first),
        first * scale - top, (end - first) * scale, ResizeRowContext(), target };
    band.from.pixels = source.scanLine(region.y() + top) + region.x() * source.bytesPerPixel();
    band.from.bytesPerLine = source.bytesPerLine();
    band.from.bitsPerPixel = source.bytesPerPixel() * 8;
    // zimg counts rows from 0 in each band, so both pixel pointers are moved to the band's own
    // first row.
    band.to.pixels += first * target.bytesPerLine;
    return source.bytesPerPixel() == 4 ? resampleWithAlpha(band) : resampleOpaque(band);
}

} // namespace

QImage resampleWithZimg(const ResampleRequest &request)
{
    // The bands read the source by pointer without further checks, so a region that reaches
    // outside it must end here.
    if (request.target.isEmpty() || !request.source.rect().contains(request.region))
        return QImage();
    const int bytesPerPixel = request.source.bytesPerPixel();
    QImage image(request.target,
        bytesPerPixel == 1       ? QImage::Format_Indexed8
            : bytesPerPixel == 4 ? QImage::Format_ARGB32
                                 : QImage::Format_RGB32);
    if (image.isNull())
        return image;
    // Grey samples are resampled as indices and never corrected one by one, so the corrections go
    // into the table. Blended indices give blended shades only if the table runs evenly.
    if (bytesPerPixel == 1) {
        QVector<QRgb> colors = indexColors(request.source, true);
        applyDisplayTransform(request.transform, colors.data(), colors.size());
        request.gamma.apply(colors.data(), colors.size());
        image.setColorTable(colors);
    }
    ResizeRowContext target;
    // Taken once before the threads start, as bits() may detach the image.
    target.pixels = image.bits();
    target.bytesPerLine = image.bytesPerLine();
    target.bitsPerPixel = image.depth();
    target.transform = request.transform;
    target.gamma = &request.gamma;

    const qint64 height = image.height();
    const qint64 work = qint64(request.region.width()) * request.region.height() + 4 * height * image.width();
    // Bands are at least 32 rows high unless the whole image is lower: height 100 allows up to 3
    // bands, which start at rows 0, 33 and 66.
    const int bands = qBound(1, int(height / 32), zovThreadsFor(work));
    std::atomic<bool> failed{ false };
    // Each band ends where the next begins, so the threads write to separate rows and share only
    // the failure flag.
    zovParallelTasks(bands, bands, [&](int band) {
        if (!resampleBand(request, int(band * height / bands), int((band + 1) * height / bands), target))
            failed = true;
    });
    return failed ? QImage() : image;
}
