// The stack blur with the unsharp mask that is built on it, and the motion blur.
#include "libzov/ops/operation.h"

#include <vector>

using namespace ops;

namespace {

// Weights that rise from 1 to radius + 1 and fall again. The multiplier of nine bits and the shift
// stand for the division by their sum.
struct Stack {
    // A radius below 1 becomes 1. 254 is the most that 32 bits allow: the largest sum, 255 *
    // 65025, times its multiplier 259 is just below 2^32. At 255 the product would overflow.
    explicit Stack(int wanted)
        : radius(std::clamp(wanted, 1, 254))
    {
        // The weights add up to a square: for radius 2, 1 + 2 + 3 + 2 + 1 = 9.
        const uint32_t total = (radius + 1) * (radius + 1);
        while ((1u << shift) <= 256 * total)
            ++shift;
        // Rounded up, so that an even area doesn't get darker. For radius 2 the shift is 12 and
        // the multiplier 456; a white area sums to 2295, and 2295 * 456 >> 12 is 255 again.
        multiplier = ((1u << shift) + total - 1) / total;
    }

    int radius;
    int shift = 0;
    uint32_t multiplier;
};

} // namespace

// Blurs `lanes` neighbouring bytes along a line of `length` entries, which lie without gaps in `in`.
// The sum is carried along with its slope, which changes by only three samples in a step.
template <int lanes>
[[gnu::always_inline]] static inline void blurLine(const uint8_t *__restrict in, int length, uint8_t *__restrict out,
    ptrdiff_t outStep, int outLanes, const Stack stack)
{
    // Positions beyond either end repeat the first or last entry.
    const auto at = [&](int index) { return in + ptrdiff_t(std::clamp(index, 0, length - 1)) * lanes; };
    uint32_t sums[lanes] = {}, slopes[lanes] = {};
    // Prepares the sum for entry 0. The slope is what the next step adds: the samples right of the
    // middle minus the middle and those left of it. That is why the loop goes one further than the
    // weights, where the weight is 0 and just the slope gains.
    for (int i = -stack.radius; i <= stack.radius + 1; ++i) {
        const uint8_t *samples = at(i);
        const int weight = stack.radius + 1 - std::abs(i), sign = i > 0 ? 1 : -1;
        for (int k = 0; k < lanes; ++k) {
            sums[k] += weight * samples[k];
            slopes[k] += sign * samples[k];
        }
    }
    for (int i = 0; i < length; ++i, out += outStep) {
        for (int k = 0; k < outLanes; ++k)
            out[k] = uint8_t(sums[k] * stack.multiplier >> stack.shift);
        const uint8_t *leaving = at(i - stack.radius), *peak = at(i + 1), *entering = at(i + stack.radius + 2);
        for (int k = 0; k < lanes; ++k) {
            sums[k] += slopes[k];
            slopes[k] += leaving[k] - 2 * peak[k] + entering[k];
        }
    }
}

constexpr int stripBytes = 128;

ZOV_VECTORIZED static void blurStrip(ZOV_BITMAP &bitmap, size_t start, uint8_t *scratch, const Stack &stack)
{
    // The last strip may be narrower: 300 bytes leave 44 for the third. All 128 lanes are computed
    // even so, but just these are written.
    const int bytes = int(std::min<size_t>(stripBytes, rowBytes(bitmap) - start));
    // The columns are blurred in place, and blurLine still needs rows that it has already
    // overwritten, so it reads from this copy.
    for (int y = 0; y < bitmap.height; ++y)
        memcpy(scratch + size_t(y) * stripBytes, rowOf(bitmap, y) + start, bytes);
    blurLine<stripBytes>(scratch, bitmap.height, bitmap.data + start, bitmap.bytesPerLine, bytes, stack);
}

int zovStackBlur(ZOV_BITMAP *source, ZOV_BITMAP *target, int radius)
{
    const Stack stack(radius);
    return render(
        source, target, nullptr, Form::Values,
        [&](const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area) {
            // Makes the pixel size a compile-time constant, which blurLine needs for its lanes.
            withPixelSize(in, [&](auto size) {
                forRows(area, [&](int y) { blurLine<size>(rowOf(in, y), in.width, rowOf(out, y), size, size, stack); });
            });
            // Runs on the rows blurred above, so that loop must be complete first. The work is
            // shared out by strips of columns, not by rows.
            zovParallelRows(
                int((rowBytes(out) - 1) / stripBytes + 1), int64_t(out.height) * stripBytes, [&](int first, int end) {
                    // One buffer for each range of strips, so that ranges running at the same time
                    // don't share it.
                    std::vector<uint8_t> scratch(size_t(out.height) * stripBytes);
                    for (int strip = first; strip < end; ++strip)
                        blurStrip(out, size_t(strip) * stripBytes, scratch.data(), stack);
                });
        },
        Weigh::ByAlpha);
}

// The region is blurred on its own, without the pixels around it.
static int blurPart(const ZOV_BITMAP &bitmap, const ZOV_RECT &area, int radius, Image &blurred)
{
    // The cast does no harm, because the result goes to `blurred` and the bitmap is just read. It
    // saves a copy of the whole picture.
    if (area.width == bitmap.width && area.height == bitmap.height)
        return zovStackBlur(const_cast<ZOV_BITMAP *>(&bitmap), &blurred, radius);
    if (int status = allocateLike(blurred, bitmap, area.width, area.height))
        return status;
    for (int y = 0; y < area.height; ++y)
        copyPixels(bitmap, area.x, area.y + y, blurred, 0, y, area.width);
    return zovStackBlur(&blurred, nullptr, radius);
}

int zovUnsharpMask(
    ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int radius, double amount, double threshold)
{
    ZOV_RECT area;
    if (int status = zovClipRect(source, region, &area))
        return status;
    Input in;
    // Opened in the same form as editRows uses below, so that the bytes of both pictures
    // correspond.
    if (int status = in.open(*source, Form::Values))
        return status;
    Image blurred;
    if (int status = blurPart(*in, area, radius, blurred))
        return status;

    int gains[2 * 255 + 1];
    // Works out each possible difference once. At threshold 10 a difference of 4 is dropped, since
    // 2 * 4 is less, and 5 is kept. With amount 1.5 it gives 7, and -5 gives -8. The tiny addition
    // rescues products such as 0.29 * 100, which come out just below a whole number.
    for (int difference = -255; difference <= 255; ++difference)
        gains[difference + 255] = threshold > std::abs(2 * difference)
            ? 0
            : int(std::floor(std::clamp(amount * difference, -255.0, 255.0) + 1e-9));
    return editRows(source, target, region, Form::Values, [&](ZOV_BITMAP &bitmap, int x, int y, int count) {
        uint8_t *samples = pixelOf(bitmap, x, y);
        // `blurred` begins at the corner of the area, hence y - area.y. Its row is read from the
        // start, which relies on x being area.x.
        std::transform(samples, pixelOf(bitmap, x + count, y), rowOf(blurred, y - area.y), samples,
            [&](int sharp, int soft) { return clampByte(sharp + gains[sharp - soft + 255]); });
    });
}

ZOV_VECTORIZED static void addSamples(uint32_t *__restrict sums, const uint8_t *__restrict samples, ptrdiff_t count)
{
    for (ptrdiff_t i = 0; i < count; ++i)
        sums[i] += samples[i];
}

// Adds the pixels that lie (dx, dy) from row y. The last row and column of the picture count as outside;
// a position less than a pixel before the first counts as on it.
static void addShiftedRow(const ZOV_BITMAP &in, int y, double dx, double dy, uint32_t *sums)
{
    constexpr double noise = 1e-6;
    const int size = in.bytesPerPixel, shift = int(std::floor(dx + noise));
    // The cast drops the fraction towards zero, so -0.5 becomes row 0, while -1.5 fails the test
    // and is left out.
    const int row = y + dy > noise - 1 ? int(y + dy + noise) : -1;
    if (row < 0 || row > in.height - 2)
        return;
    // Keeps x + shift between 0 and width - 2. With 10 columns, a shift of 3 leaves x from 0 to 5,
    // and one of -3 leaves 3 to 9.
    const int first = std::max(0, -shift), end = std::min(in.width, in.width - 1 - shift);
    if (first < end)
        addSamples(sums + ptrdiff_t(first) * size, pixelOf(in, first + shift, row), ptrdiff_t(end - first) * size);
    // Handles the one column that lies a fraction before the picture. For dx = -2.5 the shift is
    // -3, and x = 2 falls on -0.5, so it takes column 0.
    if (first > 0 && first <= in.width && dx - shift > noise && in.width > 1)
        addSamples(sums + ptrdiff_t(first - 1) * size, rowOf(in, row), size);
}

int zovMotionBlur(ZOV_BITMAP *source, ZOV_BITMAP *target, double degrees, int length)
{
    if (length < 1 || !std::isfinite(degrees))
        return ZOV_BAD_ARGUMENT;
    // The sine is negated because rows count downwards: 90 degrees with length 10 leads to 10 rows
    // further up.
    const double dx = float(length * std::cos(radians(degrees))), dy = float(-length * std::sin(radians(degrees)));
    return render(
        source, target, nullptr, Form::Values,
        [&](const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area) {
            const auto drawRow = [&, length](int y) {
                std::vector<uint32_t> sums(rowBytes(in));
                // Starts at the pixel itself and stops one step short of (dx, dy), which makes
                // `length` samples.
                for (int k = 0; k < length; ++k)
                    addShiftedRow(in, y, dx * k / length, dy * k / length, sums.data());
                // Divides by the full length even if some samples lay outside, so these count as
                // 0. With length 4 and three samples of 200 inside, the result is 150.
                std::transform(
                    sums.begin(), sums.end(), rowOf(out, y), [length](uint32_t sum) { return uint8_t(sum / length); });
            };
            forRows(area, drawRow, costly);
        },
        Weigh::ByAlpha);
}
