// Effects that redraw the picture: as blocks, print screens, oil paint and dots.
#include "libzov/ops/effects/shaping.h"
#include "libzov/ops/operation.h"
#include "libzov/ops/random.h"

using namespace ops;

// Redraws a picture in four ways, which reach the pixels through render or editPixels. The mosaic
// averages blocks, and the halftone works out each pixel from its colour and position alone. Both
// oil paintings share paintWith, which moves a brush along every row: the brush keeps running
// counts, so that a step costs just the columns that enter and leave, and then paints from those
// counts. Pointillize stamps circles over a copy, one after the other.
static StoredPixel meanOf(const ZOV_BITMAP &bitmap, const ZOV_RECT &block)
{
    const int size = bitmap.bytesPerPixel;
    // 64 bits, because a block can be as large as the picture.
    int64_t sums[4] = {};
    for (int y = block.y; y < block.y + block.height; ++y) {
        const uint8_t *pixel = pixelOf(bitmap, block.x, y);
        for (int x = 0; x < block.width; ++x, pixel += size) {
            for (int k = 0; k < size; ++k)
                sums[k] += pixel[k];
        }
    }
    StoredPixel mean = {};
    // The block must hold at least one pixel, or this divides by zero. The mean is rounded down.
    for (int k = 0; k < size; ++k)
        mean[k] = uint8_t(sums[k] / (int64_t(block.width) * block.height));
    return mean;
}

// Each block shows the mean of itself and of one more row and column.
static void drawBlockRow(const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area, int top, int size)
{
    const int rowsLeft = area.y + area.height - top;
    for (int x = area.x, columnsLeft = area.width; columnsLeft > 0; x += size, columnsLeft -= size) {
        // The extra row and column belong to the neighbouring blocks, so `in` must not be the
        // picture that is being written. With 20 columns and size 8 the blocks are 8, 8 and 4
        // wide, and their means span 9, 9 and 4 columns.
        const StoredPixel mean = meanOf(in, { x, top, std::min(size + 1, columnsLeft), std::min(size + 1, rowsLeft) });
        fillPixels(out, x, top, std::min(size, columnsLeft), mean.data());
    }
    // The block row's first line is finished in `out` by now, so the others are plain copies of
    // it.
    for (int row = 1; row < std::min(size, rowsLeft); ++row)
        copyPixels(out, area.x, top, out, area.x, top + row, area.width);
}

int zovMosaic(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size)
{
    if (size < 1)
        return ZOV_BAD_ARGUMENT;
    // A larger block would look the same, since one block covers the picture already. The limit
    // also keeps size + 1 and the steps of size from overflowing.
    size = std::min(size, std::max(source->width, source->height));
    return render(
        source, target, region, Form::Values,
        [&](const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area) {
            // Counts rows of blocks, rounded up: 20 rows at size 8 give 19 / 8 + 1 = 3. Each call
            // writes just its own rows of `out`, so the calls don't depend on each other.
            forRows(
                { 0, 0, area.width, (area.height - 1) / size + 1 },
                [&](int i) { drawBlockRow(in, out, area, area.y + i * size, size); }, size);
        },
        Weigh::ByAlpha);
}

// How much a screen's dot for `ink` covers the point (u, v).
static double dotCover(double u, double v, int ink, double frequency)
{
    // Maps a position to -1 to 1 within its cell, with 0 in the middle; a cell is 1 / frequency
    // pixels wide. At frequency 0.1, position 12 is 1.2 cells along and gives 2 * 0.2 - 1 = -0.6.
    const auto inCell
        = [frequency](double position) { return 2 * (position * frequency - std::floor(position * frequency)) - 1; };
    const double a = inCell(u), b = inCell(v);
    // The root makes the dot's area, not its radius, grow with the ink: 64 of 255 gives a radius
    // of about 0.5. The edge is softened over `frequency` to both sides, and a point right on it
    // is half covered.
    return zovSmoothStep(-frequency, frequency, std::sqrt(ink / 255.0) - std::sqrt(a * a + b * b));
}

int zovHalftone(ZOV_BITMAP *source, ZOV_BITMAP *target, double frequency)
{
    return editPixels(source, target, nullptr, Form::Color, [frequency](Rgb color, int x, int y) {
        // What the brightest channel lacks goes to the black screen, and the colours print just
        // their distance from it. For (200, 150, 100) black gets 55, red 0, green 50 and blue 100.
        const int light = std::max({ color.red, color.green, color.blue });
        const double paper = 1 - 0.85 * dotCover(0.707 * x - 0.707 * y, 0.707 * y + 0.707 * x, 255 - light, frequency);
        const auto printed = [&](double u, double v, int value) {
            return int((1 - 0.9 * dotCover(u, v, light - value, frequency)) * paper * 255);
        };
        // Each screen is turned differently, black by 45 degrees, red and green by 15 in opposite
        // directions, blue not at all, so that the dots don't fall into one coarse pattern.
        return Rgb{ printed(0.966 * x - 0.259 * y, 0.966 * y + 0.259 * x, color.red),
            printed(0.259 * y + 0.966 * x, 0.966 * y - 0.259 * x, color.green), printed(x, y, color.blue) };
    });
}

namespace {

// The rows or columns that a brush covers. It may reach before the region, but not behind it.
struct Reach {
    // A half-open range: position 2 with radius 5 gives 0 to 8, so columns 0 to 7.
    Reach(int position, int radius, int regionEnd)
        : first(std::max(position - radius, 0))
        , end(std::min(position + radius + 1, regionEnd))
    {
    }
    int first, end;
};

} // namespace

namespace {

// The rows under a brush that moves along, and the columns that it has reached.
class Brush {
protected:
    // Starts with an empty range. `start` must be where the first reach begins, so that no column
    // is taken away that was never added.
    Brush(const ZOV_BITMAP &bitmap, Reach rows, int start)
        : bitmap(bitmap)
        , rows(rows)
        , first(start)
        , end(start)
    {
    }

    // Calls add(pixel, 1) for the pixels that come under the brush, and add(pixel, -1) for those that it leaves.
    template <typename Add>
    void slide(Reach columns, const Add &add)
    {
        const auto addColumn = [&](int x, int sign) {
            for (int y = rows.first; y < rows.end; ++y)
                add(pixelOf(bitmap, x, y), sign);
        };
        // The brush moves just forward. Adding before removing makes sure that a column was
        // counted before it is taken out. With radius 2, the step from x = 10 to 11 adds column 13
        // and removes column 8.
        while (end < columns.end)
            addColumn(end++, 1);
        while (first < columns.first)
            addColumn(first++, -1);
    }

    const ZOV_BITMAP &bitmap;
    const Reach rows;
    int first, end;
};

// Paints the most frequent value of each sample. Colours below clear pixels don't count.
class ValueBrush : Brush {
public:
    static constexpr Weigh weigh = Weigh::Equally;

    ValueBrush(const ZOV_BITMAP &bitmap, Reach rows, int start)
        : Brush(bitmap, rows, start)
        , alpha(Layout(bitmap).alpha)
    {
    }

    void moveTo(Reach columns)
    {
        slide(columns, [this, size = bitmap.bytesPerPixel](const uint8_t *pixel, int sign) {
            for (int k = 0; k < size; ++k)
                counts[k][pixel[k]] += shows(pixel, k) ? sign : 0;
        });
    }

    void paint(uint8_t *pixel) const
    {
        for (int k = 0; k < bitmap.bytesPerPixel; ++k)
            pixel[k] = mostFrequent(k);
    }

private:
    // The alpha byte counts in clear pixels too. The answer is the same when a pixel enters and
    // when it leaves, so the counts stay balanced.
    bool shows(const uint8_t *pixel, int byte) const { return alpha < 0 || byte == alpha || pixel[alpha]; }

    // Among values that are equally frequent, the one whose last pixel comes first. So the others are passed on the way
    // back from the end.
    uint8_t mostFrequent(int byte) const
    {
        const uint16_t *ofByte = counts[byte];
        uint16_t most = 0;
        for (int value = 0; value < 256; ++value)
            most = std::max(most, ofByte[value]);
        int rivals = 0;
        for (int value = 0; value < 256; ++value)
            rivals += ofByte[value] == most;
        // With no visible pixel under the brush all counts are 0, and this returns value 0. The
        // search below must not run then, as it would find nothing to stop at.
        if (rivals == 1 || !most)
            return uint8_t(std::find(ofByte, ofByte + 256, most) - ofByte);
        bool passed[256] = {};
        // Needs no lower bound for y, because each rival has a visible pixel under the brush. If
        // 10 and 20 tie and 20 is met first from the end, it is passed and one rival is left, so
        // 10 is returned when it turns up.
        for (int y = rows.end - 1;; --y) {
            for (int x = end - 1; x >= first; --x) {
                const uint8_t *pixel = pixelOf(bitmap, x, y), value = pixel[byte];
                if (ofByte[value] != most || passed[value] || !shows(pixel, byte))
                    continue;
                if (--rivals == 0)
                    return value;
                passed[value] = true;
            }
        }
    }

    const int alpha;
    // 16 bits are enough as long as paintWith limits the radius to 100: 201 * 201 pixels make
    // 40401.
    uint16_t counts[4][256] = {};
};

// Paints the mean of the pixels that have the most frequent brightness.
class BrightnessBrush : Brush {
public:
    static constexpr Weigh weigh = Weigh::ByAlpha;

    BrightnessBrush(const ZOV_BITMAP &bitmap, Reach rows, int start)
        : Brush(bitmap, rows, start)
        , layout(bitmap)
    {
    }

    void moveTo(Reach columns)
    {
        slide(columns, [this](const uint8_t *pixel, int sign) {
            // Gives classes 0 to 50. Luminance 0 to 5 falls into class 0, 128 into 25, and 255
            // alone into 50.
            const int brightness = layout.read(pixel).luminance() * (classes - 1) / 255;
            counts[brightness] += sign;
            for (int k = 0; k < layout.size; ++k)
                sums[brightness][k] += sign * pixel[k];
        });
    }

    void paint(uint8_t *pixel) const
    {
        // Between equally full classes the darkest wins. Its count is not 0, because the brush
        // covers at least the pixel being painted, provided that moveTo ran first.
        const ptrdiff_t fullest = std::max_element(counts, counts + classes) - counts;
        for (int k = 0; k < layout.size; ++k)
            pixel[k] = uint8_t(sums[fullest][k] / counts[fullest]);
    }

private:
    static constexpr int classes = 51;

    const Layout layout;
    int64_t counts[classes] = {};
    int64_t sums[classes][4] = {};
};

} // namespace

// OwnBrush brings its constructor, moveTo, paint and the constant `weigh`, which tells render how
// to treat alpha.
template <typename OwnBrush>
static int paintWith(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int radius)
{
    radius = std::clamp(radius, 0, 100);
    const auto draw = [radius](const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area) {
        const auto drawRow = [&](int y) {
            // A new brush for each row, so that rows share no counts. It starts at the same column
            // as the first Reach of the row.
            OwnBrush brush(in, Reach(y, radius, area.y + area.height), std::max(area.x - radius, 0));
            for (int x = area.x; x < area.x + area.width; ++x) {
                brush.moveTo(Reach(x, radius, area.x + area.width));
                brush.paint(pixelOf(out, x, y));
            }
        };
        forRows(area, drawRow, 4 * costly);
    };
    return render(source, target, region, Form::Values, draw, OwnBrush::weigh);
}

int zovOilPainting(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int radius)
{
    return paintWith<ValueBrush>(source, target, region, radius);
}

int zovOilPainting2(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int radius)
{
    return paintWith<BrightnessBrush>(source, target, region, radius);
}

int zovPointillize(ZOV_BITMAP *source, ZOV_BITMAP *target, int size)
{
    if (size < 1)
        return ZOV_BAD_ARGUMENT;
    return render(
        source, target, nullptr, Form::Mixed, [size](const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area) {
            // The circles leave gaps, and the copy shows through them.
            forRows(area, [&](int y) { copyPixels(in, 0, y, out, 0, y, in.width); });
            Random &random = Random::reseeded();
            for (int y = 0; y < in.height; y += size) {
                for (int x = 0; x < in.width; x += size) {
                    // Shifts the centre at random around the grid point: with size 10, a remainder
                    // of 7 puts it at x + 2.
                    const int centerX = x - size / 2 + random.next() % size,
                              centerY = y - size / 2 + random.next() % size;
                    // The colour comes from `in`, so circles drawn earlier don't affect it. Later
                    // circles cover earlier ones, which is why these loops run in plain order and
                    // not through forRows.
                    zovFillCircle(&out, centerX, centerY, size, pixelOf(in, x, storedRow(in, y)));
                }
            }
        });
}
