// Measuring how far a scanned page is turned, and turning it back.
#include "libzov/ops/operation.h"

#include <vector>

using namespace ops;

// For each strip of eight columns, the ink in each row.
using Strips = std::vector<std::vector<uint32_t>>;

static bool isInk(const Layout &layout, const uint8_t *row, int x, double limit)
{
    const Rgb color = layout.read(row + ptrdiff_t(x) * layout.size);
    return std::min({ color.red, color.green, color.blue }) < limit;
}

static Strips countInk(const ZOV_BITMAP &bitmap, double threshold)
{
    Strips strips((bitmap.width + 7) / 8, std::vector<uint32_t>(bitmap.height));
    forRows(wholeOf(bitmap), [&, layout = Layout(bitmap)](int y) {
        for (int x = 0; x < bitmap.width; ++x)
            strips[x / 8][y] += isInk(layout, rowOf(bitmap, y), x, threshold * 255);
    });
    return strips;
}

// The fast Radon transform of `count` strips, a power of two: afterwards strip i holds the sums along the
// lines that descend by i rows from the first strip to the last.
static Strips project(Strips strips, size_t count)
{
    const size_t height = strips[0].size();
    strips.resize(count, std::vector<uint32_t>(height));
    Strips joined(count);
    for (size_t half = 1; half < count; half *= 2) {
        forRows({ 0, 0, int(height), int(count) }, [&](size_t index) {
            const size_t slope = index % (2 * half), left = index - slope + slope / 2, descent = (slope + 1) / 2;
            const std::vector<uint32_t> &right = strips[left + half];
            std::vector<uint32_t> &sums = joined[index] = strips[left];
            for (size_t y = 0; y + descent < height; ++y)
                sums[y] += right[y + descent];
        });
        strips.swap(joined);
    }
    return strips;
}

// Greatest when the lines run along the text.
static uint64_t contrastOf(const std::vector<uint32_t> &profile)
{
    uint64_t sum = 0;
    for (size_t y = 1; y < profile.size(); ++y) {
        const int64_t step = int64_t(profile[y]) - profile[y - 1];
        sum += step * step;
    }
    return sum;
}

// The angle that straightens the stored pixels.
static double correctionOf(const ZOV_BITMAP &bitmap, double threshold)
{
    Strips strips = countInk(bitmap, threshold);
    int count = 1;
    while (count < int(strips.size()))
        count *= 2;
    std::vector<uint64_t> contrasts(2 * count - 1);
    for (int direction : { -1, 1 }) {
        std::reverse(strips.begin(), strips.end());
        const Strips profiles = project(strips, count);
        for (int slope = 0; slope < count; ++slope)
            contrasts[count - 1 + direction * slope] = contrastOf(profiles[slope]);
    }
    const auto best = std::max_element(contrasts.begin(), contrasts.end());
    const ptrdiff_t slope = *best ? best - contrasts.begin() - count + 1 : 0;
    return -std::atan(slope / (8.0 * count)) * 180 / pi;
}

// Smoothly, but a page in black and white stays one: in grey its file would be ten times as large.
static int turnPage(ZOV_BITMAP *source, ZOV_BITMAP *target, double degrees, const uint8_t *background)
{
    if (!isBinary(*source))
        return zovRotateAngle(source, target, degrees, background);
    return produce(source, target, [&](Image &result) {
        const int status = zovRotateAngle(source, &result, degrees, background);
        return status || result.type != ZOV_GREY ? status : zovChangeColorDepth(&result, nullptr, ZOV_TO_BINARY);
    });
}

int zovAutoDeskew(ZOV_BITMAP *source, ZOV_BITMAP *target, double threshold, bool smooth, const uint8_t *background)
{
    return zovGuarded([&] {
        Input in;
        if (int status = in.open(*source, Form::Values))
            return status;
        const double degrees = correctionOf(*in, threshold) * (turnsBackwards(*source) ? -1 : 1);
        if (smooth)
            return zovRotateAngle(source, target, degrees, background);
        if (!(source->type & ZOV_ANY_3_BYTES))
            return turnPage(source, target, degrees, background);
        return zovRotate(source, target, int(degrees), background);
    });
}

int zovDeskew(ZOV_BITMAP *source, ZOV_BITMAP *target, double threshold, const uint8_t *background)
{
    return zovAutoDeskew(source, target, threshold, false, background);
}

// The direction from the leftmost dark pixel to the rightmost, in degrees.
static double directionOfInk(const ZOV_BITMAP &bitmap, const ZOV_RECT &area)
{
    const Layout layout(bitmap);
    int leftX = bitmap.width, leftY = 0, rightX = -1, rightY = 0;
    for (int y = area.y; y < area.y + area.height; ++y) {
        for (int x = area.x; x < area.x + area.width; ++x) {
            if ((x >= leftX && x <= rightX) || !isInk(layout, rowOf(bitmap, y), x, 128))
                continue;
            if (x < leftX)
                std::tie(leftX, leftY) = std::pair(x, y);
            if (x > rightX)
                std::tie(rightX, rightY) = std::pair(x, y);
        }
    }
    return rightX < 0 ? 0 : std::atan2(rightY - leftY, rightX - leftX) * 180 / pi;
}

int zovDeskewExtremes(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const uint8_t *background)
{
    ZOV_RECT area;
    if (zovClipRect(source, region, &area))
        return ZOV_BAD_ARGUMENT;
    Input in;
    if (int status = in.open(*source, Form::Values))
        return status;
    double degrees = directionOfInk(*in, area);
    if (std::abs(degrees) >= 45)
        degrees -= std::copysign(90, degrees);
    return turnPage(source, target, turnsBackwards(*source) ? degrees : -degrees, background);
}
