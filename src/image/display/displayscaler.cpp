/*
 * Scales a region of a bitmap either by picking the nearest pixel or by weighing neighbours,
 * averaging when it shrinks and interpolating when it enlarges. The smooth way works out its
 * sample weights per axis beforehand; for each target row it adds up the weighted source rows,
 * then filters that one row of sums across. Sources whose bytes are not plain levels are expanded
 * through their colours on the way, and transparent pixels are multiplied by their alpha before
 * the sums and divided afterwards. Both functions need a region that is not empty and lies within
 * the target.
 */
#include "image/display/displayscaler.h"

#include "image/display/displaycolor.h"
#include "libzov/core/parallel.h"

#include <cstring>
#include <vector>

namespace {

// The weight 1 in fixed point with 14 fraction bits. The weights of one target sample add up to
// exactly this, so an even area keeps its level.
const int wholeWeight = 0x4000;

// Hands out pieces of source rows as grey levels, RGB or RGBA.
class RowSource {
public:
    // Direct means that the bytes can be used as they lie: true colour, or grey with all 256
    // levels. The rest needs the table of colours.
    RowSource(const Bitmap &bitmap, bool useTransparentIndex)
        : image(*bitmap.zovBitmap())
        , direct((image.type & ZOV_TRUE_COLOR) || (image.type == ZOV_GREY && image.colorsUsed == 256))
    {
        if (!direct)
            colors = indexColors(bitmap, useTransparentIndex);
    }

    int type() const { return image.type == ZOV_BINARY ? ZOV_GREY : image.type == ZOV_COLORS ? ZOV_RGBA : image.type; }
    int channels() const { return image.type == ZOV_COLORS ? 4 : image.bytesPerPixel; }
    bool isDirect() const { return direct; }
    const uchar *row(int y) const { return zovRow(&image, y); }

    // Only for a source that is not direct.
    void expand(const uchar *line, int x, uchar *pixel) const
    {
        const QRgb color = colors.constData()[image.type == ZOV_BINARY ? zovGetPixelBit(line, x) : line[x]];
        // For black and white and for grey the three parts are equal, so red serves as the level.
        // Colour maps fill four bytes.
        pixel[0] = qRed(color);
        if (image.type == ZOV_COLORS) {
            pixel[1] = qGreen(color);
            pixel[2] = qBlue(color);
            pixel[3] = qAlpha(color);
        }
    }

    // A direct source answers a pointer into its own row and leaves the scratch alone. Otherwise
    // the scratch must hold count * channels() bytes, and the answer lasts until it is used again.
    const uchar *span(int y, int first, int count, uchar *scratch) const
    {
        const int step = channels();
        const uchar *line = row(y);
        if (direct)
            return line + first * step;
        for (int i = 0; i < count; ++i)
            expand(line, first + i, scratch + i * step);
        return scratch;
    }

private:
    const ZOV_BITMAP image;
    const bool direct;
    QVector<QRgb> colors;
};

// The source samples behind one target sample. Those between the two ends weigh Axis::middleWeight.
struct Taps {
    int first;
    int count;
    int firstWeight;
    int lastWeight; // 0 for a single sample
};

struct Axis {
    std::vector<Taps> taps;
    int middleWeight = 0;
};

// In 16.16 fixed point. Not summed from a rounded step, which would drift at high zoom.
qint64 sourcePosition(int index, int source, int target)
{
    // Whole part and remainder are shifted separately to keep the shifted numbers small. Index 1
    // from 3 to 2 pixels: 3 / 2 gives 1 and the remainder 1 gives 32768, together 1.5.
    const qint64 scaled = qint64(index) * source;
    return (scaled / target << 16) + (scaled % target << 16) / target;
}

// Shrinking 5 pixels to 2 has a middle weight of 6554. Target 1 starts at 2.5, so pixel 2 weighs
// half of it, 3277, pixel 3 weighs 6554, and pixel 4 takes the remaining 6553.
Taps averagingTaps(qint64 position, int source, int middleWeight)
{
    const int first = int(position >> 16);
    const int firstWeight = (256 - int(position >> 8 & 0xFF)) * middleWeight >> 8;
    const int rest = wholeWeight - firstWeight;
    // As many samples as the remaining weight needs, but none past the edge. The last one takes
    // whatever is left, so the total holds even when the count was cut.
    const int count = qMin(1 + (rest + middleWeight - 1) / middleWeight, source - first);
    if (count < 2)
        return { first, 1, wholeWeight, 0 };
    return { first, count, firstWeight, rest - (count - 2) * middleWeight };
}

Taps interpolatingTaps(qint64 position, int source)
{
    const int first = int(position >> 16);
    const int next = first + 1 < source ? int(position >> 8 & 0xFF) * (wholeWeight / 256) : 0;
    return { first, next ? 2 : 1, wholeWeight - next, next };
}

Axis makeAxis(int begin, int length, int source, int target)
{
    Axis axis;
    // One is added so that the share is not too small, which would make a target sample reach for
    // one source pixel more. It also keeps the weight above 0, as averagingTaps() divides by it.
    // The upper limit is the whole weight.
    axis.middleWeight = int(qMin<qint64>(qint64(target) * wholeWeight / source + 1, wholeWeight));
    axis.taps.reserve(length);
    for (int i = begin; i < begin + length; ++i) {
        // The position depends on the target index and not on where the region begins, so
        // neighbouring regions painted separately fit together.
        const qint64 position = sourcePosition(i, source, target);
        axis.taps.push_back(
            target < source ? averagingTaps(position, source, axis.middleWeight) : interpolatingTaps(position, source));
    }
    return axis;
}

// Every source byte passes through here, so the inner loop has a length that compilers vectorise.
ZOV_VECTORIZED void addWeighted(uint32_t *__restrict sums, const uchar *__restrict samples, int count, uint16_t weight)
{
    const int block = 32;
    int done = 0;
    for (; done + block <= count; done += block) {
        for (int i = 0; i < block; ++i)
            sums[done + i] += uint32_t(weight) * uint16_t(samples[done + i]);
    }
    for (; done < count; ++done)
        sums[done] += uint32_t(weight) * samples[done];
}

template <int channels>
void filterRow(const uint32_t *sums, int firstColumn, const Axis &axis, uchar *target)
{
    // The sums have 22 bits and the weights 14; six are dropped so that their product fits.
    const uint32_t middleWeight = uint32_t(axis.middleWeight);
    for (const Taps &taps : axis.taps) {
        // The sums start at the first column that the region needs, not at column 0 of the source.
        const uint32_t *first = sums + (taps.first - firstColumn) * channels;
        const uint32_t *last = first + (taps.count - 1) * channels;
        uint32_t middle[channels] = {};
        // With one or two samples this loop does not run. For a single one, first and last are the
        // same, and the last weight of 0 keeps it from counting twice.
        for (const uint32_t *sample = first + channels; sample < last; sample += channels) {
#pragma GCC unroll 4
            for (int c = 0; c < channels; ++c)
                middle[c] += sample[c] >> 6;
        }
#pragma GCC unroll 4
        for (int c = 0; c < channels; ++c) {
            const uint32_t value = (first[c] >> 6) * uint32_t(taps.firstWeight) + middle[c] * middleWeight
                + (last[c] >> 6) * uint32_t(taps.lastWeight);
            *target++ = uchar((value + (1 << 21)) >> 22);
        }
    }
}

int alphaOffsetOf(int type)
{
    return type & (ZOV_RGBA | ZOV_BGRA) ? 3 : type & (ZOV_ARGB | ZOV_ABGR) ? 0 : -1;
}

// Multiplied by their alpha, since the colours of invisible pixels must not show at an edge. An
// opaque span comes back as it is.
const uchar *weighByAlpha(const uchar *pixels, int count, int alphaOffset, std::vector<uchar> &scratch)
{
    uchar common = 255;
    // The AND of the alphas stays 255 only if each of them is 255.
    for (int i = 0; i < count; ++i)
        common &= pixels[4 * i + alphaOffset];
    if (common == 255)
        return pixels;
    // The pixels may lie in the source itself, so the products go to a separate buffer. It stays
    // empty as long as the spans are opaque, which scaleSmooth() relies on.
    scratch.resize(size_t(count) * 4);
    for (int i = 0; i < 4 * count; i += 4) {
        const int alpha = pixels[i + alphaOffset];
        for (int c = 0; c < 4; ++c)
            scratch[i + c] = uchar(c == alphaOffset ? alpha : (pixels[i + c] * alpha + 127) / 255);
    }
    return scratch.data();
}

void divideByAlpha(uchar *pixels, int count, int alphaOffset)
{
    for (const uchar *end = pixels + 4 * count; pixels < end; pixels += 4) {
        const int alpha = pixels[alphaOffset];
        // Alpha 0 would divide by zero, and 255 needs no change. Rounding can leave a colour
        // slightly above its alpha, hence the limit: 100 at alpha 128 gives 199, but 129 would
        // give 257.
        for (int c = 0; c < 4 && alpha != 0 && alpha != 255; ++c) {
            if (c != alphaOffset)
                pixels[c] = uchar(qMin(255, (pixels[c] * 255 + alpha / 2) / alpha));
        }
    }
}

template <int channels>
void pickPixels(const uchar *line, const std::vector<int> &columns, uchar *target)
{
    for (int column : columns) {
        memcpy(target, line + column * channels, channels);
        target += channels;
    }
}

} // namespace

Bitmap scaleNearest(const Bitmap &source, const QRect &region, const QSize &target, bool useTransparentIndex)
{
    const RowSource rows(source, useTransparentIndex);
    const Bitmap result(region.width(), region.height(), rows.type());
    if (result.isNull())
        return result;
    std::vector<int> columns(region.width());
    // Rounded down, so the index stays below the source width: 10 pixels to 4 take columns 0, 2, 5
    // and 7.
    for (int x = 0; x < region.width(); ++x)
        columns[x] = int(qint64(region.x() + x) * source.width() / target.width());

    const int channels = rows.channels();
    const auto pick = channels == 1 ? pickPixels<1> : channels == 3 ? pickPixels<3> : pickPixels<4>;
    zovParallelRows(region.height(), region.width(), [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            const uchar *line = rows.row(int(qint64(region.y() + y) * source.height() / target.height()));
            uchar *pixels = result.scanLine(y);
            if (rows.isDirect()) {
                pick(line, columns, pixels);
                continue;
            }
            for (size_t x = 0; x < columns.size(); ++x)
                rows.expand(line, columns[x], pixels + x * channels);
        }
    });
    return result;
}

Bitmap scaleSmooth(const Bitmap &source, const QRect &region, const QSize &target, bool useTransparentIndex)
{
    const RowSource rows(source, useTransparentIndex);
    const Bitmap result(region.width(), region.height(), rows.type());
    if (result.isNull())
        return result;
    const Axis across = makeAxis(region.x(), region.width(), source.width(), target.width());
    const Axis down = makeAxis(region.y(), region.height(), source.height(), target.height());
    const int firstColumn = across.taps.front().first;
    int columns = 0;
    // The span of source columns that the region touches; nothing outside it is expanded or
    // summed.
    for (const Taps &taps : across.taps)
        columns = qMax(columns, taps.first + taps.count - firstColumn);

    const int channels = rows.channels();
    const int samples = columns * channels;
    const int alphaOffset = alphaOffsetOf(rows.type());
    const auto filter = channels == 1 ? filterRow<1> : channels == 3 ? filterRow<3> : filterRow<4>;
    // An estimate for sharing out the work: the source samples added up per target row, plus the
    // filtering across.
    const qint64 workPerRow = qint64(columns) * (source.height() / target.height() + 1) + 2 * region.width();
    zovParallelRows(region.height(), workPerRow, [&](int first, int end) {
        // Each piece of work has its own buffers, so the threads share only what they read and
        // write separate rows of the result.
        std::vector<uint32_t> sums(samples);
        std::vector<uchar> scratch(rows.isDirect() ? 0 : samples), weighed;
        for (int y = first; y < end; ++y) {
            const Taps &taps = down.taps[y];
            memset(sums.data(), 0, sums.size() * sizeof(uint32_t));
            for (int i = 0; i < taps.count; ++i) {
                // A single sample counts as the first and so gets the whole weight.
                const int weight = i == 0 ? taps.firstWeight : i + 1 < taps.count ? down.middleWeight : taps.lastWeight;
                const uchar *span = rows.span(taps.first + i, firstColumn, columns, scratch.data());
                if (alphaOffset >= 0)
                    span = weighByAlpha(span, columns, alphaOffset, weighed);
                addWeighted(sums.data(), span, samples, uint16_t(weight));
            }
            filter(sums.data(), firstColumn, across, result.scanLine(y));
            // Once a span has been weighed, the later rows of this piece come here too. Opaque
            // ones pass unchanged, since divideByAlpha() skips alpha 255.
            if (alphaOffset >= 0 && !weighed.empty())
                divideByAlpha(result.scanLine(y), region.width(), alphaOffset);
        }
    });
    return result;
}
