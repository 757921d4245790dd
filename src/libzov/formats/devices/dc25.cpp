// Two early cameras that store what their sensor saw through a mosaic of four filter colours. The
// colours are worked out here: what is missing in a row from its neighbours, red, green and blue from
// the rows above and below, then the saturation and the tones.
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

// Both cameras share the row count and the one row cut off at the top and bottom. The last line of
// fields is filled by position, so its order has to match the braces in the loaders: { 512, 2, 10,
// 15936 } leaves 512 - 2 - 10 = 500 columns and 243 - 1 - 1 = 241 rows.
struct DC25_GEOMETRY {
    static constexpr int rows = 243, top = 1, bottom = 1;

    int width() const { return columns - left - right; }
    int height() const { return rows - top - bottom; }
    // Counts whole sensor rows, borders included, so one index serves the samples and the planes,
    // and adding or subtracting columns moves by one row.
    size_t at(int row, int column) const { return size_t(row) * columns + column; }
    size_t size() const { return size_t(rows) * columns; }

    int columns, left, right, dataOffset;
};

using Plane = std::vector<int16_t>;

struct Mosaic {
    explicit Mosaic(const DC25_GEOMETRY &geometry)
        : geometry(geometry)
        , samples(geometry.size())
        , other(geometry.size())
        , red(geometry.size())
        , green(geometry.size())
        , blue(geometry.size())
    {
    }

    const DC25_GEOMETRY geometry;
    std::vector<uint8_t> samples;
    Plane other; // what the row's other filter would have let through, times 64
    Plane red, green, blue;
    // Black and white limits in the units of the colour planes; both stay 0 when the picture is
    // black throughout.
    int low = 0, high = 0;
};

} // namespace

static int16_t limited(double value)
{
    // Converting a double beyond the range of int16_t is undefined, so the value is clamped first.
    return int16_t(std::clamp(value, -32768.0, 32767.0));
}

static void zovDc25Interpolate(Mosaic *mosaic)
{
    const DC25_GEOMETRY &geometry = mosaic->geometry;
    const int first = geometry.left, end = geometry.columns - geometry.right;
    // Border rows are included because zovDc25SplitColors looks one row up and one row down.
    for (int row = 0; row < geometry.rows; ++row) {
        const uint8_t *samples = &mosaic->samples[geometry.at(row, 0)];
        int16_t *other = &mosaic->other[geometry.at(row, 0)];
        // The outermost used columns have one usable neighbour, which counts in full. Even 255 *
        // 64 = 16320 fits 16 bits.
        other[first] = int16_t(samples[first + 1] * 64);
        other[end - 1] = int16_t(samples[end - 2] * 64);
        // The mean of two neighbours times 64, hence the 32: 10 and 20 give 960, which is 15 * 64.
        for (int column = first + 1; column < end - 1; ++column)
            other[column] = int16_t((samples[column - 1] + samples[column + 1]) * 32);
    }
}

// Neighbours that differ in brightness mostly keep the ratio of their colours.
static void zovDc25RefineRatios(Mosaic *mosaic)
{
    constexpr int passes = 3;
    const DC25_GEOMETRY &geometry = mosaic->geometry;
    for (int row = geometry.top - 1; row <= geometry.rows - geometry.bottom; ++row) {
        const uint8_t *samples = &mosaic->samples[geometry.at(row, 0)];
        int16_t *other = &mosaic->other[geometry.at(row, 0)];
        // Passes alternate between the two column parities, so a column is reworked from
        // neighbours that the same pass leaves alone. Two half passes make a full one.
        for (int pass = 0; pass < 2 * passes; ++pass) {
            for (int j = geometry.left + 1 + pass % 2; j < geometry.columns - geometry.right - 1; j += 2) {
                // A zero neighbour cannot be divided by, so the column then keeps its earlier
                // estimate. 2048 is 64 * 64 / 2: it undoes the scale of the divisor, applies that
                // of the result and averages two ratios. Samples 10, 20, 10 with 1280 on both
                // sides give (10 / 1280 + 10 / 1280) * 20 * 2048 = 640, or 10 * 64.
                if (other[j - 1] && other[j + 1])
                    other[j] = limited((double(samples[j - 1]) / other[j - 1] + double(samples[j + 1]) / other[j + 1])
                            * samples[j] * 2048
                        + 0.5);
            }
        }
    }
}

// Solves for the colours from three filter values per pixel. The formulas assume that even rows
// alternate between R + G + 2B and R + 2G, starting at column 0, and odd rows between 2G + B and
// 2R + G + B. Either pair adds up to 2R + 3G + 2B, which is what lets a share measured in one row
// be applied to the total of the next.
static void zovDc25SplitColors(Mosaic *mosaic)
{
    const DC25_GEOMETRY &geometry = mosaic->geometry;
    const int lastRow = geometry.rows - geometry.bottom - 1;
    // The part of a pixel's total that its own filter let through; two zeros give 0 instead of a
    // division by zero.
    const auto ratioAt = [mosaic](size_t at) {
        const double sample = mosaic->samples[at] * 64, sum = mosaic->other[at] + sample;
        return sum ? sample / sum : 0;
    };
    for (int row = geometry.top; row <= lastRow; ++row) {
        for (int column = geometry.left; column < geometry.columns - geometry.right; ++column) {
            const size_t at = geometry.at(row, column);
            const int f = mosaic->samples[at] * 64, k = mosaic->other[at];
            const double down = ratioAt(at + geometry.columns), up = ratioAt(at - geometry.columns);
            // The first and last picture rows rely on their inner neighbour alone, though both
            // border rows are still read.
            const double ratio = row == geometry.top ? down : row == lastRow ? up : (down + up) / 2;
            // Estimates what the filter of the rows above and below would have let through here.
            const int h = int(ratio * (k + f) + 0.5);
            const bool isEvenColumn = column % 2 == 0;
            int red, green, blue;
            // With R = 100, G = 200, B = 50 at an even row and column, f is 400, k is 500 and h is
            // 450. Blue is (450 - 200) / 5 = 50, green (450 - 50) / 2 = 200 and red 500 - 400 =
            // 100.
            if (row % 2 == 0) {
                blue = isEvenColumn ? (h + 2 * (f - k)) / 5 : (3 * k - h - f) / 5;
                green = isEvenColumn ? (h - blue) / 2 : (f + k - blue - h) / 2;
                red = (isEvenColumn ? k : f) - 2 * green;
            } else {
                red = isEvenColumn ? (3 * k - h - f) / 5 : (h + 2 * (f - k)) / 5;
                green = isEvenColumn ? 2 * red - k + f : (h - red) / 2;
                blue = (isEvenColumn ? f : k) - 2 * green;
            }
            // Noise can push a solution below zero; the colour correction and the histogram
            // indices need values from 0 up.
            mosaic->red[at] = limited(std::max(red, 0));
            mosaic->green[at] = limited(std::max(green, 0));
            mosaic->blue[at] = limited(std::max(blue, 0));
        }
    }
}

// Visits the positions that are part of the picture.
template <typename Visit>
static void forEachPixel(const DC25_GEOMETRY &geometry, const Visit &visit)
{
    for (int row = geometry.top; row < geometry.rows - geometry.bottom; ++row) {
        for (int column = geometry.left; column < geometry.columns - geometry.right; ++column)
            visit(geometry.at(row, column));
    }
}

// Stronger colours of the same brightness
static void zovDc25CorrectColors(Mosaic *mosaic)
{
    forEachPixel(mosaic->geometry, [mosaic](size_t at) {
        int16_t *const planes[] = { &mosaic->red[at], &mosaic->green[at], &mosaic->blue[at] };
        double colors[] = { *planes[0] * 0.64, *planes[1] * 0.58, double(*planes[2]) };
        const auto luminance = [&colors] { return 0.476 * colors[0] + 0.299 * colors[1] + 0.175 * colors[2]; };
        const double before = luminance();
        // Pointers are sorted, not values, so colors keeps its red, green, blue order for the
        // luminance and the write-back.
        double *ordered[] = { &colors[0], &colors[1], &colors[2] };
        std::stable_sort(ordered, ordered + 3, [](const double *a, const double *b) { return *a < *b; });
        const double least = *ordered[0];
        *ordered[1] = least + (*ordered[1] - least) * std::sqrt(1.5);
        *ordered[2] = least + (*ordered[2] - least) * 1.5;
        const double after = luminance();
        // Scaling by before / after restores the luminance that the stretching raised. A black
        // pixel has after == 0 and is written as 0.
        for (int i = 0; i < 3; ++i)
            *planes[i] = after > 0 ? limited(before / after * colors[i] + 0.5) : int16_t(0);
    });
}

// The darkest and the lightest 3 % of the pixels become black and white.
static void zovDc25FindLimits(Mosaic *mosaic)
{
    constexpr int bins = 4096;
    const int tail = mosaic->geometry.width() * mosaic->geometry.height() * 3 / 100;
    const auto colorsAt = [mosaic](size_t at) {
        return std::minmax({ int(mosaic->red[at]), int(mosaic->green[at]), int(mosaic->blue[at]) });
    };
    int highest = 0;
    forEachPixel(mosaic->geometry, [&](size_t at) { highest = std::max(highest, colorsAt(at).second); });
    // A black picture would divide by zero below.
    if (!highest)
        return;
    // One bin more than 4096, because a value equal to highest lands in bin 4096 itself.
    std::vector<int> darkest(bins + 1), lightest(bins + 1);
    forEachPixel(mosaic->geometry, [&](size_t at) {
        const auto [least, most] = colorsAt(at);
        ++darkest[size_t(least * bins / highest)];
        ++lightest[size_t(most * bins / highest)];
    });
    int low = 0, high = bins;
    // Each scan stops one bin past the last one counted. In a nearly uniform picture low can
    // therefore end above high.
    for (int sum = 0; sum < tail && low <= bins; ++low)
        sum += darkest[size_t(low)];
    for (int sum = 0; sum < tail && high >= 0; --high)
        sum += lightest[size_t(high)];
    mosaic->low = (highest * low + bins / 2) / bins;
    mosaic->high = (highest * high + bins / 2) / bins;
}

// Square root curve, 256 * sqrt(i / size): with size 400, entry 100 is 128. The last entries would
// round to 256 and are held at 255. A negative size gives an empty table.
static std::vector<uint8_t> zovDc25GammaTable(int size)
{
    std::vector<uint8_t> table(size_t(std::max(size, 0)));
    for (int i = 0; i < size; ++i)
        table[size_t(i)] = uint8_t(std::min(255, int(std::sqrt(i * 65536.0 / size) + 0.5)));
    return table;
}

static uint8_t zovDc25MapSample(int value, int low, int high, const std::vector<uint8_t> &table)
{
    // The order of the tests keeps the index between 1 and high - low - 1; if high is not above
    // low, the table is never touched.
    return value <= low ? 0 : value < high ? table[size_t(value - low)] : 255;
}

static int loadMosaic(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const DC25_GEOMETRY &geometry, const char *description)
{
    ZOV_IMAGE_HEADER header = zovImageHeader(geometry.width(), geometry.height(), 24, description);
    ctx->info.holds |= ZOV_HOLDS_RAW;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    Mosaic mosaic(geometry);
    zovSeek(stream, geometry.dataOffset);
    // A short read does not stop the work: the samples start as zeros, what arrived is still
    // shown, and the status is returned unless filling the lines fails first.
    int status = zovReadExactly(stream, mosaic.samples.data(), mosaic.samples.size());
    zovDc25Interpolate(&mosaic);
    zovDc25RefineRatios(&mosaic);
    zovDc25SplitColors(&mosaic);
    zovDc25CorrectColors(&mosaic);
    zovDc25FindLimits(&mosaic);
    const std::vector<uint8_t> table = zovDc25GammaTable(mosaic.high - mosaic.low);
    const int put = zovFillLines(ctx, [&](int line, uint8_t *buffer) {
        const size_t first = geometry.at(geometry.top + line, geometry.left);
        for (size_t at = first; at < first + size_t(geometry.width()); ++at) {
            for (const Plane *plane : { &mosaic.red, &mosaic.green, &mosaic.blue })
                *buffer++ = zovDc25MapSample((*plane)[at], mosaic.low, mosaic.high, table);
        }
        return ZOV_OK;
    });
    zovLoadEnd(ctx);
    return put ? put : status;
}

static int zovLoadKodakDc25(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int highResolution = 493, standardResolution = 320;
    if (stream->size != 140352 && stream->size != 77888)
        return ZOV_NOT_THIS_FORMAT;
    uint8_t head[552];
    ByteReader in = zovReadHead(stream, head);
    const bool isKodak = in.match("MM");
    in.seek(550);
    const int mode = in.be16();
    if (!isKodak || (mode != highResolution && mode != standardResolution))
        return ZOV_NOT_THIS_FORMAT;
    // Offset plus sensor size gives the two accepted file sizes: 15936 + 512 * 243 = 140352 and
    // 15680 + 256 * 243 = 77888.
    const DC25_GEOMETRY high = { 512, 2, 10, 15936 }, standard = { 256, 2, 8, 15680 };
    return loadMosaic(stream, ctx, mode == highResolution ? high : standard, "Kodak DC25 Camera");
}

static int zovLoadChinonEs1000(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[4];
    if (stream->size != 125056 || !zovReadHead(stream, head).match("COME"))
        return ZOV_NOT_THIS_FORMAT;
    // The same sensor layout as the high resolution above, behind a shorter header: 640 + 512 *
    // 243 = 125056.
    return loadMosaic(stream, ctx, { 512, 2, 10, 640 }, "Chinon ES-1000 Digital Camera");
}

static const ZOV_FORMAT rows[] = {
    { "k25", "Kodak DC25 Camera", "k25", ZOV_FORMAT_PROBED, zovLoadKodakDc25 },
    { "cmt", "Chinon ES-1000 digital camera", "cmt", ZOV_FORMAT_PROBED, zovLoadChinonEs1000 },
};
static const ZovFormatFamily family(rows);
