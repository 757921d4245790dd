// Effects that take each pixel from another place of the picture.
#include "libzov/ops/effects/shaping.h"
#include "libzov/ops/operation.h"
#include "libzov/ops/random.h"

#include <vector>

using namespace ops;

namespace {

// Distorts pictures backwards: an effect supplies a function that maps a column and row of the
// result to the place its pixel comes from. Integer origins go through displace, which copies
// whole pixels, and fractional ones through warp, which mixes four neighbours. Both count columns
// and rows from the corner of the chosen area and add area.x and area.y only when they touch
// pixels. Tiles, offsets and colour bands skip these helpers and copy runs or single channels
// directly. The random effects start from Random::reseeded(), so their result depends on the order
// in which numbers are drawn.
struct Point {
    int x, y;
};

// A place between pixels: warp uses the whole part to find the upper left neighbour and the
// fraction as the weight of the next one.
struct Position {
    double x, y;
};

} // namespace

// Works only with an `allowed` area that starts at 0, 0. The one that zovSlice passes can reach
// into negative columns and rows, where this point may be a real pixel.
constexpr Point nowhere = { -1, -1 };

// The lower bound is tested first, so the subtraction yields a distance from the corner that is
// not negative. The far edges are exclusive.
static bool contains(const ZOV_RECT &area, Point point)
{
    return point.x >= area.x && point.x - area.x < area.width && point.y >= area.y && point.y - area.y < area.height;
}

// One row of `area` from the pixels at origin(column, row), all counted from the area's corner.
// Origins outside `allowed` leave the pixel black, and clear where it can be.
template <typename Function>
static void displaceRow(
    const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area, const ZOV_RECT &allowed, int row, Function origin)
{
    // Black is converted once to the stored format of `out`, so that it can be copied like any
    // other pixel.
    const StoredPixel nothing = storedPixel(out, clearBlack);
    withPixelSize(in, [&](auto size) {
        uint8_t *pixel = pixelOf(out, area.x, area.y + row);
        for (int column = 0; column < area.width; ++column, pixel += size) {
            const Point from = origin(column, row);
            if (contains(allowed, from))
                memcpy(pixel, pixelOf(in, area.x + from.x, area.y + from.y), size);
            else
                memcpy(pixel, nothing.data(), size);
        }
    });
}

// Gives forRows row numbers that start at 0, and serves as the `allowed` area when origins must
// stay inside the region.
static ZOV_RECT fromCorner(const ZOV_RECT &area)
{
    return { 0, 0, area.width, area.height };
}

// Here `origin` is shared by all rows, so it must keep no state that changes from call to call.
// zovSpread needs such state and therefore calls displaceRow itself.
template <typename Function>
static void displace(
    const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area, const ZOV_RECT &allowed, const Function &origin)
{
    forRows(
        fromCorner(area), [&](int row) { displaceRow(in, out, area, allowed, row, origin); }, 4);
}

// Like displace, for positions between the pixels. One without four neighbours leaves the pixel as it is.
template <typename Function>
static void warp(const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area, const Function &origin)
{
    const auto drawRow = [&](int row) {
        // The row is copied first, so the loop can simply skip a pixel whose origin is unusable.
        copyPixels(in, area.x, area.y + row, out, area.x, area.y + row, area.width);
        const int size = in.bytesPerPixel;
        for (int column = 0; column < area.width; ++column) {
            const Position from = origin(column, row);
            // Origins up to one pixel before the first column or row are pulled to 0. At the far
            // side the position must lie before the last pixel, since the neighbours to the right
            // and below are read as well. The negated test also turns away NaN, which fails each
            // comparison.
            const double x = std::max(from.x, 0.0), y = std::max(from.y, 0.0);
            if (!(from.x > -1 && x < area.width - 1 && from.y > -1 && y < area.height - 1))
                continue;
            // The positions are not negative here, so int() rounds down and the fractions lie in 0
            // to 1.
            const double right = x - int(x), down = y - int(y);
            const uint8_t *upper = pixelOf(in, area.x + int(x), area.y + int(y)), *lower = upper + in.bytesPerLine;
            uint8_t *pixel = pixelOf(out, area.x + column, area.y + row);
            for (int k = 0; k < size; ++k) {
                // Mixes along the row first, then between the rows. With right 0.5 and down 0.25,
                // upper bytes 10 and 20 give 15, lower bytes 30 and 50 give 40, and the result
                // 21.25 is cut to 21. Each byte is taken as a sample of its own.
                const double top = upper[k] + (upper[k + size] - upper[k]) * right,
                             bottom = lower[k] + (lower[k + size] - lower[k]) * right;
                pixel[k] = uint8_t(top + (bottom - top) * down);
            }
        }
    };
    forRows(fromCorner(area), drawRow, costly);
}

// Fails warp's test for positions above -1, so the pixel copied beforehand stays.
constexpr Position unmoved = { -1, -1 };

// Neighbouring entries differ by exactly 1, which makes the edges ragged but connected. The first
// entry is already -1 or 1, and the walk has no bound, so shifts can grow with `count`.
static std::vector<int> randomWalk(int count, Random &random)
{
    std::vector<int> steps(count);
    int position = 0;
    for (int &step : steps)
        step = position += (random.next() & 255) < 128 ? -1 : 1;
    return steps;
}

int zovShear(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region)
{
    return render(source, target, region, Form::Mixed, [](const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area) {
        Random &random = Random::reseeded();
        // The columns draw their numbers before the rows. Swapping the two would change the
        // picture for the same seed.
        const auto ofColumns = randomWalk(area.width, random), ofRows = randomWalk(area.height, random);
        displace(in, out, area, fromCorner(area), [&](int x, int y) {
            // The shift of a row moves sideways and that of a column up or down, and both are
            // looked up by the target pixel. An origin that leaves the region gives black.
            return Point{ x + ofRows[y], y + ofColumns[x] };
        });
    });
}

// Shifts lie in -32 to 31 and hold for runs of 9 to 72 entries. The last run is not cut, so the
// result may be longer than `count`, but it is never shorter.
static std::vector<int> randomRuns(int count, Random &random)
{
    std::vector<int> shifts;
    while (int(shifts.size()) < count) {
        const int shift = (random.next() & 63) - 32;
        shifts.insert(shifts.end(), (random.next() & 63) + 9, shift);
    }
    return shifts;
}

int zovSlice(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region)
{
    return render(source, target, region, Form::Mixed, [](const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area) {
        Random &random = Random::reseeded();
        const auto ofColumns = randomRuns(area.width, random), ofRows = randomRuns(area.height, random);
        // Lets origins reach left and up to the picture's own corner, but not past the right or
        // bottom edge of the region. With area.x 10 and a width of 50, columns -10 to 49 are
        // allowed.
        const ZOV_RECT fromPictureCorner = { -area.x, -area.y, area.x + area.width, area.y + area.height };
        displace(in, out, area, fromPictureCorner, [&](int x, int y) {
            return Point{ x + ofRows[y], y + ofColumns[x] };
        });
    });
}

int zovSpread(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int amount)
{
    if (amount < 1)
        return ZOV_BAD_ARGUMENT;
    // A copy that stays constant: each row derives its own generator from it, so the numbers of a
    // row do not depend on which rows ran before.
    const Random seed = Random::reseeded();
    return render(
        source, target, region, Form::Mixed, [&](const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area) {
            forRows(fromCorner(area), [&](int row) {
                displaceRow(
                    in, out, area, fromCorner(area), row, [amount, random = seed.forRow(row)](int x, int y) mutable {
                        // Braces evaluate from left to right, so x takes the first number and y
                        // the second. With amount 5 a draw of 9 gives 4 - 2 = 2. An amount of 1
                        // moves nothing.
                        return Point{ x + random.next() % amount - amount / 2,
                            y + random.next() % amount - amount / 2 };
                    });
            });
        });
}

// Clips the moved tile to the area, then steps back by the shift to find the source. A tile at
// column 0, 20 wide and shifted by -5, fills columns 0 to 14 from columns 5 to 19.
static void moveTile(const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area, const ZOV_RECT &tile, Point shift)
{
    const int left = std::max(tile.x + shift.x, 0), right = std::min(tile.x + tile.width + shift.x, area.width);
    const int top = std::max(tile.y + shift.y, 0), bottom = std::min(tile.y + tile.height + shift.y, area.height);
    for (int y = area.y + top; y < area.y + bottom; ++y)
        copyPixels(in, area.x + left - shift.x, y - shift.y, out, area.x + left, y, right - left);
}

int zovTile(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size)
{
    if (size < 1)
        return ZOV_BAD_ARGUMENT;
    return render(
        source, target, region, Form::Mixed, [&](const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area) {
            Random &random = Random::reseeded();
            const StoredPixel white = storedPixel(out, clearWhite);
            // The tiles move apart and leave gaps, which keep this white.
            forRows(area, [&](int y) { fillPixels(out, area.x, y, area.width, white.data()); });
            // The tiles run in a fixed order on one generator. Where moved tiles overlap, the
            // later one covers the earlier.
            for (int y = 0; y < area.height; y += size) {
                for (int x = 0; x < area.width; x += size) {
                    const ZOV_RECT tile = { x, y, std::min(size, area.width - x), std::min(size, area.height - y) };
                    // Each shift lies in -16 to 15, whatever the tile size.
                    moveTile(in, out, area, tile, { (random.next() & 31) - 16, (random.next() & 31) - 16 });
                }
            }
        });
}

int zovWaves(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, double length, double phase, double amount)
{
    return render(
        source, target, region, Form::Mixed, [&](const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area) {
            const double width = area.width, height = area.height;
            // The distance from the centre is measured in scaled units, to which `length` and
            // `amount` refer. An area of 1000 by 500 gets the scales 0.5 and 2, so a shift of 10
            // moves 20 columns and 5 rows.
            const double scaleX = height < width ? 500 / width : height / width * 500 / width;
            const double scaleY = height < width ? width / height * 500 / height : 500 / height;
            displace(in, out, area, fromCorner(area), [=](int column, int row) {
                const double x = (column - width / 2) * scaleX, y = (row - height / 2) * scaleY;
                const double shift = std::sin(std::sqrt(x * x + y * y) / length * 2 * pi + radians(phase)) * amount;
                const double u = column + shift / scaleX, v = row + shift / scaleY;
                // Tested before the conversion, because int() would turn -0.5 into 0 and is
                // undefined for values out of its range. A `length` of 0 gives NaN, fails here and
                // leaves black.
                return u > -1 && u < width && v > -1 && v < height ? Point{ int(u), int(v) } : nowhere;
            });
        });
}

int zovSwirl(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int degrees)
{
    return render(
        source, target, region, Form::Values,
        [&](const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area) {
            const double centerX = area.width * 0.5, centerY = area.height * 0.5, radius = std::max(centerX, centerY);
            // Whole-number division: an area of 100 by 250 stretches x by 2, but one of 100 by 199
            // is not stretched.
            const int stretchX = std::max(area.height / area.width, 1),
                      stretchY = std::max(area.width / area.height, 1);
            warp(in, out, area, [=](int column, int row) {
                const double x = (column - centerX) * stretchX, y = (row - centerY) * stretchY,
                             nearness = 1 - std::sqrt(x * x + y * y) / radius;
                if (nearness <= 0)
                    return unmoved;
                // The turn falls from the full angle at the centre to none at the radius. Halfway
                // out nearness is 0.5, so 90 degrees become 22.5.
                const double angle = nearness * nearness * radians(degrees), sine = std::sin(angle),
                             cosine = std::cos(angle);
                // The turn happens in stretched coordinates, so the stretch is divided out before
                // the centre is added back.
                return Position{ (cosine * x - sine * y) / stretchX + centerX,
                    (cosine * y + sine * x) / stretchY + centerY };
            });
        },
        Weigh::ByAlpha);
}

int zovLens(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int strength)
{
    return render(
        source, target, region, Form::Values,
        [share = strength / 100.0](const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area) {
            const double width = area.width, height = area.height;
            warp(in, out, area, [=](int column, int row) {
                // Scaled so that the edge of the lens lies at distance 1. A strength of 100 makes
                // it touch the sides of the area. With a share of 0 these divisions give no usable
                // number, and the test below returns first.
                const double x = (column - width / 2) / (width / 2 * share),
                             y = (row - height / 2) / (height / 2 * share);
                if (!(share > 0 && x * x + y * y < 1))
                    return unmoved;
                // Takes the pixel as a point on a ball seen from the front and finds its two
                // angles. Inside the lens the quotient can leave -1 to 1 only by rounding, but
                // acos would then give NaN, hence the clamp.
                const double latitude = std::acos(y),
                             longitude = std::acos(std::clamp(x / std::sin(latitude), -1.0, 1.0));
                // Spreads the angles evenly over the middle `share` of the area. With share 0.5,
                // angles of 0, pi / 2 and pi give 0.75, 0.5 and 0.25, so the centre stays in
                // place.
                const auto unrolled = [share](double angle) { return (1 - angle / pi) * share + (1 - share) / 2; };
                return Position{ unrolled(longitude) * width, unrolled(latitude) * height };
            });
        },
        Weigh::ByAlpha);
}

int zovSymmetry(ZOV_BITMAP *source, ZOV_BITMAP *target, int method)
{
    return render(
        source, target, nullptr, Form::Mixed, [method](const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area) {
            // Mirrors the far half onto the near one: with size 10, position 7 reads 5 - 2 = 3 and
            // position 3 reads itself.
            const auto folded = [](int position, int size) { return size / 2 - std::abs(position - size / 2); };
            displace(in, out, area, area, [&](int x, int y) {
                // Method 0 folds only the columns, method 1 only the rows, and other values fold
                // both.
                return Point{ method == 1 ? x : folded(x, in.width), method == 0 ? y : folded(y, in.height) };
            });
        });
}

int zovRadialSymmetry(ZOV_BITMAP *source, ZOV_BITMAP *target, int sides, double radians)
{
    return render(
        source, target, nullptr, Form::Mixed, [&](const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area) {
            const int centerX = in.width / 2, centerY = in.height / 2;
            displace(in, out, area, area, [&](int column, int row) {
                const double x = column - centerX, y = row - centerY, distance = std::sqrt(x * x + y * y);
                // A full circle spans `sides` units of the wave. The start angle is taken off
                // before folding and added again afterwards. The parameter hides the function
                // radians() in here.
                const double angle = zovTriangleWave(float((std::atan2(y, x) - radians) / pi * sides * 0.5)) + radians;
                return Point{ nearestIndex(std::cos(angle) * distance + centerX, in.width),
                    nearestIndex(std::sin(angle) * distance + centerY, in.height) };
            });
        });
}

// Other values of `method` mean that the uncovered part shows the fill colour.
enum { ExtendEdges = 1, WrapAround = 2 };

static void offsetRow(const ZOV_BITMAP &in, ZOV_BITMAP &out, int y, Point shift, int method)
{
    const int gap = std::abs(shift.x), gapStart = shift.x > 0 ? 0 : in.width - gap;
    const bool uncovered = y - shift.y < 0 || y - shift.y >= in.height;
    // zovOffset has already painted the colour, so a row without a source is finished.
    if (uncovered && method != ExtendEdges && method != WrapAround)
        return;
    // The shift is at most the height, so adding the height once keeps the sum from being
    // negative. For a row that has a source, the clamp changes nothing.
    const int from
        = method == WrapAround ? (y - shift.y + in.height) % in.height : std::clamp(y - shift.y, 0, in.height - 1);
    copyPixels(in, std::max(-shift.x, 0), from, out, std::max(shift.x, 0), y, in.width - gap);
    if (method == WrapAround) {
        // Brings back the columns pushed out at the other side. With width 100 and a shift of 30,
        // columns 70 to 99 land at 0 to 29.
        copyPixels(in, in.width - gap - gapStart, from, out, gapStart, y, gap);
    } else if (method == ExtendEdges) {
        const int edge = shift.x > 0 ? 0 : in.width - 1;
        StoredPixel value = {};
        if (isBinary(in))
            value[0] = uint8_t(zovGetPixelBit(rowOf(in, from), edge));
        else
            memcpy(value.data(), pixelOf(in, edge, from), in.bytesPerPixel);
        // The corner gap, beside a row that itself repeats an edge, is made opaque. All samples of
        // opaque white are at their top value, so its first one serves for alpha, with 1 byte in a
        // 4-byte pixel and 2 in an 8-byte one.
        if (const int sampleSize = in.bytesPerPixel / 4; uncovered && hasAlpha(in))
            memcpy(&value[Layout(in).alpha * sampleSize], storedPixel(in, opaqueWhite).data(), sampleSize);
        fillPixels(out, gapStart, y, gap, value.data());
    }
}

int zovOffset(ZOV_BITMAP *source, ZOV_BITMAP *target, int dx, int dy, const uint8_t *color, int method)
{
    const bool fills = method != ExtendEdges && method != WrapAround;
    if (!color)
        color = opaqueBlack;
    return produce(source, target, [&](Image &result) {
        Input in;
        // The form has to be able to hold the fill colour, but only when a colour will be filled
        // in.
        if (int status = in.open(*source, fills ? formToHold(*source, color) : Form::Stored))
            return status;
        if (int status = allocateLike(result, *in, in->width, in->height))
            return status;
        // Must come before the rows, which overwrite only what the moved picture covers.
        if (fills)
            zovFillBitmap(&result, color);
        // Limiting the shift keeps the copied width from becoming negative. The sign of dy is
        // turned for pictures stored from the bottom up, after the clamp, so the negation cannot
        // overflow.
        const Point shift = { std::clamp(dx, -result.width, result.width),
            std::clamp(dy, -result.height, result.height) * (isBottomUp(result) ? -1 : 1) };
        forRows(wholeOf(result), [&](int y) { offsetRow(*in, result, y, shift, method); });
        return 0;
    });
}

// Copies one byte of each pixel from the place `shift` away. Where that place lies outside the
// picture, `out` keeps its value.
static void shiftChannel(const ZOV_BITMAP &in, ZOV_BITMAP &out, int byte, int y, Point shift)
{
    if (y + shift.y < 0 || y + shift.y >= in.height)
        return;
    const uint8_t *from = rowOf(in, y + shift.y) + byte;
    uint8_t *to = rowOf(out, y) + byte;
    for (ptrdiff_t size = in.bytesPerPixel, x = std::max(-shift.x, 0), end = in.width - std::max(shift.x, 0); x < end;
         ++x)
        to[x * size] = from[(x + shift.x) * size];
}

int zovBand(ZOV_BITMAP *source, ZOV_BITMAP *target, int amount)
{
    // At 100 percent the shift is a 32nd of each side: a width of 640 gives 20 columns, and 10 at
    // 50 percent. Sides under 32 pixels give 0.
    const int x = limitPercent(amount) * (source->width / 32) / 100,
              y = limitPercent(amount) * (source->height / 32) / 100;
    return render(
        source, target, nullptr, Form::Color, [&](const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area) {
            const Layout layout(in);
            forRows(area, [&](int row) {
                shiftChannel(in, out, layout.red, row, { x, -y });
                shiftChannel(in, out, layout.green, row, { -x, y });
                shiftChannel(in, out, layout.blue, row, { x, y });
                // Alpha stays in place but still has to be carried over to `out`.
                if (layout.alpha >= 0)
                    shiftChannel(in, out, layout.alpha, row, { 0, 0 });
            });
        });
}
