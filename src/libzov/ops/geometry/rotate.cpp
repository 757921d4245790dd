// Rotation by any angle: nearest neighbour, and smooth by Paeth's three shears.
#include "libzov/ops/operation.h"

#include <climits>
#include <optional>
#include <vector>

using namespace ops;

// Turns pictures by any angle, with quarter turns left to zovRotate. The nearest neighbour way
// maps each result pixel back through a Rotation and copies one source pixel. The smooth way takes
// off whole quarters, then shifts rows, columns and rows again by fractions of a pixel, each shear
// writing a canvas for the next. Pictures with transparency have their colours weighed before the
// shears and unweighed afterwards. The sign of the angle is flipped for bitmaps that turn
// backwards.
static std::optional<int> exactTurnNear(double degrees, double tolerance, std::initializer_list<int> turns)
{
    for (int turn : turns) {
        if (degrees >= turn - tolerance && degrees <= turn + tolerance)
            return turn;
    }
    return std::nullopt;
}

static int allocateCanvas(Image &canvas, const ZOV_BITMAP &model, double width, double height)
{
    // Tested while still a double, because converting a value beyond int is undefined.
    if (width > INT_MAX || height > INT_MAX)
        return ZOV_NO_MEMORY;
    return allocateLike(canvas, model, int(width), int(height));
}

namespace {

// A rotation about the centre of a bitmap, and the outline that it gives.
struct Rotation {
    // Turns the centres of the corner pixels, in order around the picture, so `outline` holds four
    // x, y pairs of a closed shape. The last pixels lie at width - 1 and height - 1.
    Rotation(const ZOV_BITMAP &bitmap, double degrees)
        : sine(std::sin(radians(degrees)))
        , cosine(std::cos(radians(degrees)))
    {
        const double centerX = bitmap.width * 0.5, centerY = bitmap.height * 0.5;
        const int corners[][2]
            = { { 0, 0 }, { bitmap.width - 1, 0 }, { bitmap.width - 1, bitmap.height - 1 }, { 0, bitmap.height - 1 } };
        double *point = outline;
        for (const auto &[x, y] : corners) {
            *point++ = centerX + (x - centerX) * cosine - (y - centerY) * sine;
            *point++ = centerY + (x - centerX) * sine + (y - centerY) * cosine;
        }
        std::tie(minX, maxX) = std::minmax({ outline[0], outline[2], outline[4], outline[6] });
        std::tie(minY, maxY) = std::minmax({ outline[1], outline[3], outline[5], outline[7] });
        // What remains of the inverse rotation once x and y are multiplied by sine and cosine.
        // sampleRow then needs no centre.
        backX = centerX * (1 - cosine) - centerY * sine;
        backY = centerY * (1 - cosine) + centerX * sine;
    }

    double sine, cosine;
    double outline[8];
    double minX, maxX, minY, maxY;
    double backX, backY; // the offset of the inverse mapping
};

} // namespace

template <typename Copy>
static void sampleRow(const ZOV_BITMAP &in, const ZOV_BITMAP &out, const Rotation turn, int row, Copy copy)
{
    // Samples half a pixel inside the outline. A row past its lower edge has no span and keeps the
    // background.
    const double y = turn.minY + 0.5 + row;
    if (y > turn.maxY - 0.5)
        return;
    double left, right;
    zovQuadRowSpan(y, turn.outline, &left, &right);
    // Walks only the part of the row inside the turned outline, and maps each step back to the
    // source with the sine's sign reversed.
    for (double x = left; x <= right; ++x) {
        copy(nearestIndex(turn.backX + x * turn.cosine + y * turn.sine + 0.5, in.width),
            nearestIndex(turn.backY - x * turn.sine + y * turn.cosine + 0.5, in.height),
            nearestIndex(x - turn.minX, out.width));
    }
}

int zovRotateAngleGeneric(ZOV_BITMAP *source, ZOV_BITMAP *target, double degrees, const uint8_t *background)
{
    // Infinity and NaN would give a canvas without a usable size.
    if (!std::isfinite(degrees))
        return ZOV_BAD_ARGUMENT;
    if (!background)
        background = clearBlack;
    return produce(source, target, [&](Image &out) {
        Input input;
        if (int status = input.open(*source, formToHold(*source, background, Form::Mixed)))
            return status;
        const ZOV_BITMAP &in = *input;
        const Rotation turn(in, turnsBackwards(in) ? -degrees : degrees);
        // The outline joins pixel centres, so 1 is added: 100 columns span 99 at angle 0, and
        // floor(99.5) + 1 gives 100 again.
        if (int status = allocateCanvas(
                out, in, std::floor(turn.maxX - turn.minX + 0.5) + 1, std::floor(turn.maxY - turn.minY + 0.5) + 1))
            return status;
        zovFillBitmap(&out, background);
        forRows(wholeOf(out), [&](int row) {
            uint8_t *to = rowOf(out, row);
            withPixelSize(in, [&](auto size) {
                sampleRow(in, out, turn, row,
                    [&](int x, int y, ptrdiff_t column) { memcpy(to + column * size, pixelOf(in, x, y), size); });
            });
        });
        return 0;
    });
}

int zovRotateAngleSimple(ZOV_BITMAP *source, ZOV_BITMAP *target, double degrees, const uint8_t *background)
{
    // Only the listed angles take the exact way. A turn of 450 goes through the sampling, although
    // it is five whole quarters.
    if (const auto turn = exactTurnNear(degrees, 0.00001, { 0, 360, 90, -90, 180, -180, 270 }))
        return zovRotate(source, target, *turn);
    return zovRotateAngleGeneric(source, target, degrees, background);
}

namespace {

// A move by offset + weight / 256 pixels.
struct Skew {
    int offset;
    int weight;
};

} // namespace

// Rounds down, so the weight also points forward for negative distances: -1.25 gives offset -2 and
// weight 192, and -2 + 192 / 256 is -1.25 again. A tiny negative distance can round to a fraction
// of 1, which would give 256. The cap keeps the weight within a byte.
static Skew skewBy(double distance)
{
    const double whole = std::floor(distance);
    return { int(whole), std::min(int((distance - whole) * 255 + 1), 255) };
}

// Each pixel passes the share `weight` of itself on to the next one.
template <typename Sample>
static inline void skewPixel(
    const uint8_t *pixel, const uint8_t *previous, uint8_t *out, int size, int weight, const uint8_t *background)
{
    for (int k = 0; k < size; k += sizeof(Sample)) {
        const auto sampleOf = [k](const uint8_t *bytes) -> int {
            Sample sample;
            memcpy(&sample, bytes + k, sizeof sample);
            return sample;
        };
        // Counted from the background, so background pixels pass on nothing and plain areas stay
        // exact. What one pixel gives away, the next receives with the same rounding. With
        // background 0 and weight 128, a pixel of 200 after one of 100 becomes 200 - 100 + 50 =
        // 150.
        const auto spill
            = [&](const uint8_t *bytes) { return (sampleOf(bytes) - sampleOf(background)) * weight / 256; };
        const Sample result = Sample(sampleOf(pixel) - spill(pixel) + spill(previous));
        memcpy(out + k, &result, sizeof result);
    }
}

// Pixel `index` of a line of `length` pixels, with background around it.
static inline const uint8_t *pixelAlong(
    const uint8_t *line, ptrdiff_t step, int length, int index, const uint8_t *background)
{
    return index >= 0 && index < length ? line + index * step : background;
}

// Output pixel i combines input pixels i - offset and the one before it. The output needs one
// pixel more than the moved line to catch the last spill.
template <typename Sample>
static void skewLine(
    const uint8_t *line, int length, uint8_t *out, int outLength, int size, Skew skew, const uint8_t *background)
{
    for (int i = 0; i < outLength; ++i) {
        skewPixel<Sample>(pixelAlong(line, size, length, i - skew.offset, background),
            pixelAlong(line, size, length, i - skew.offset - 1, background), out + i * size, size, skew.weight,
            background);
    }
}

// Writes the full width of the target row. Depth and pixel size are read from the source and used
// for both, so the two bitmaps must agree in them. The background is a pixel in that same stored
// format.
void zovSkewRow(
    const ZOV_BITMAP *source, ZOV_BITMAP *target, int row, int offset, uint8_t weight, const uint8_t *background)
{
    const auto skew = isDeep(*source) ? skewLine<uint16_t> : skewLine<uint8_t>;
    skew(rowOf(*source, row), source->width, rowOf(*target, row), target->width, source->bytesPerPixel,
        { offset, weight }, background);
}

static int shearRows(
    const ZOV_BITMAP &in, Image &out, double width, double start, double slope, const uint8_t *background)
{
    if (int status = allocateCanvas(out, in, width, in.height))
        return status;
    // Row y moves by start + y * slope, so a negative slope needs a start large enough to keep the
    // rows on the canvas.
    forRows(wholeOf(out), [&](int y) {
        const Skew skew = skewBy(start + y * slope);
        zovSkewRow(&in, &out, y, skew.offset, uint8_t(skew.weight), background);
    });
    return 0;
}

// Goes through the result row by row: column by column, every pixel would miss the cache.
template <typename Sample>
static int shearColumns(
    const ZOV_BITMAP &in, Image &out, double height, double start, double slope, const uint8_t *background)
{
    if (int status = allocateCanvas(out, in, in.width, height))
        return status;
    // The shift depends only on the column, so it is worked out once and used again in each row.
    std::vector<Skew> skews(in.width);
    for (int x = 0; x < in.width; ++x)
        skews[x] = skewBy(start + x * slope);
    forRows(wholeOf(out), [&, in](int y) {
        for (int x = 0; x < in.width; ++x) {
            const auto above = [&](int rows) {
                // The same lookup as along a row, but with bytesPerLine as the step, so neighbours
                // are one row apart.
                return pixelAlong(pixelOf(in, x, 0), in.bytesPerLine, in.height, y - rows, background);
            };
            skewPixel<Sample>(above(skews[x].offset), above(skews[x].offset + 1), pixelOf(out, x, y), in.bytesPerPixel,
                skews[x].weight, background);
        }
    });
    return 0;
}

static int shearThreeTimes(const ZOV_BITMAP &in, Image &result, double degrees, const uint8_t *background)
{
    const double width = in.width, height = in.height;
    // Two row shears by the tangent of half the angle around a column shear by the sine make up
    // the rotation. For 100 by 50 at 30 degrees the widths and heights go from 113 by 50 to 113 by
    // 94 to 112 by 94.
    const double tangent = std::tan(radians(degrees) / 2), sine = std::sin(radians(degrees)),
                 cosine = std::cos(radians(degrees));
    Image first, second;
    // For a negative angle the start shifts the first row furthest, so no row moves left of column
    // 0.
    if (int status = shearRows(in, first, std::floor(std::abs(tangent) * height) + width,
            ((tangent >= 0 ? 0 : -height) + 0.5) * tangent, tangent, background))
        return status;
    const auto shearVertically = isDeep(in) ? shearColumns<uint16_t> : shearColumns<uint8_t>;
    // The start brings the corner that ends up highest to row 0. What falls outside the height is
    // the empty triangle left by the first shear.
    if (int status = shearVertically(first, second, std::floor(height * cosine + width * std::abs(sine)) + 1,
            (sine > 0 ? width - 1 : first.width - width) * sine, -sine, background))
        return status;
    // Given back before the last canvas is allocated, which lowers the peak of memory.
    zovFreeBitmap(&first);
    // Takes off the empty columns that the first two shears left at the side.
    const double start = sine >= 0 ? (width - 1) * sine * -tangent : (1 - second.height - (width - 1) * sine) * tangent;
    return shearRows(
        second, result, std::floor(height * std::abs(sine) + width * cosine) + 1, start, tangent, background);
}

// `background` must be a pixel in the source's stored format, not a colour as in zovRotateAngle,
// and the shears read it without a test for null.
int zovShearRotate(const ZOV_BITMAP *source, ZOV_BITMAP *target, double degrees, const uint8_t *background)
{
    if (degrees == 0)
        return zovCloneBitmap(source, target, nullptr);
    // Holds for angles nearer to 0 than a quarter turn, modulo full turns. NaN fails the
    // comparison and is refused as well.
    if (!source->data || !(std::cos(radians(degrees)) > 0))
        return ZOV_BAD_ARGUMENT;
    Image result;
    if (int status = zovGuarded([&] { return shearThreeTimes(*source, result, degrees, background); }))
        return status;
    // The target is touched only once all shears have succeeded.
    zovDeliverBitmap(&result, nullptr, target);
    return 0;
}

int zovRotateAngle(ZOV_BITMAP *source, ZOV_BITMAP *target, double degrees, const uint8_t *background)
{
    if (!std::isfinite(degrees))
        return ZOV_BAD_ARGUMENT;
    // 360 is not listed: it gives an angle of 0 below and ends as a clone in zovShearRotate.
    if (const auto turn = exactTurnNear(degrees, 0.0001, { 0, 90, -90, 180, -180, 270 }))
        return zovRotate(source, target, *turn);

    if (!background)
        background = clearBlack;
    // Counter-clockwise from here on: whole quarters, and a rest of at most 45 degrees for the shears.
    const double angle = std::fmod(360 - std::fmod(degrees, 360), 360);
    // 100 degrees become an angle of 260, 3 quarters and a rest of -10. An angle of exactly 45
    // keeps 0 quarters. Above 315 there are 4, which the modulo below treats as none.
    const int quarters = int(std::ceil((angle - 45) / 90));
    const double rest = angle - 90 * quarters;
    return produce(source, target, [&](Image &result) {
        Image turned;
        if (int status = quarters % 4 ? zovRotate(source, &turned, -90 * quarters) : 0)
            return status;
        // Straightening a scan must cost it neither its depth nor its inks.
        Input in;
        // `turned` has data only after a quarter turn, otherwise the source is opened directly.
        if (int status = in.open(turned.data ? turned : *source, formToHold(*source, background, Form::Mixed)))
            return status;
        const double correction = turnsBackwards(*in) ? -rest : rest;
        const StoredPixel corner = storedPixel(*in, background);
        // If picture and background are fully opaque, weighing would change nothing and is
        // skipped.
        if (!hasAlpha(*in) || (background[3] == 255 && !isSeeThrough(*in)))
            return zovShearRotate(&*in, &result, correction, corner.data());
        // The colour of a clear corner must not show in the edge.
        Image weighed, pixel;
        // weighColors works in place, so it gets a clone and the opened picture stays as it is.
        if (int status = zovCloneBitmap(&*in, &weighed, nullptr))
            return status;
        // A picture of one pixel, so that the background passes through the same weighing as the
        // pixels it will be mixed with.
        if (int status = allocateLike(pixel, *in, 1, 1))
            return status;
        memcpy(pixel.data, corner.data(), pixel.bytesPerPixel);
        weighColors(weighed, wholeOf(weighed));
        weighColors(pixel, wholeOf(pixel));
        if (int status = zovShearRotate(&weighed, &result, correction, pixel.data))
            return status;
        // Has to follow the shears, as the mixed colours are still weighed by their alpha.
        unweighColors(result, wholeOf(result));
        return 0;
    });
}
