// Putting one bitmap onto another at a position.
#include "libzov/core/pixellayout.h"
#include "libzov/ops/operation.h"

using namespace ops;

namespace {

// The part of the overlay that falls on the target, and where it goes. Rows are shown rows.
struct Placement {
    ZOV_RECT part;
    int x, y;
};

} // namespace

// Clips `part`, laid at (x, y), to the target and moves its origin by what was cut off; false
// means that nothing is left. The sums are 64-bit, so a position near the limits of int can't
// wrap. A part {10, 0, 50, 20} at (-5, 0) on a target 30 wide keeps columns 15 to 44 and lands at
// x 0.
static bool place(const ZOV_RECT &part, const ZOV_BITMAP &target, int64_t x, int64_t y, Placement *placement)
{
    const int64_t left = std::max<int64_t>(x, 0), right = std::min<int64_t>(x + part.width, target.width);
    const int64_t top = std::max<int64_t>(y, 0), bottom = std::min<int64_t>(y + part.height, target.height);
    if (left >= right || top >= bottom)
        return false;
    *placement = { { int(part.x + left - x), int(part.y + top - y), int(right - left), int(bottom - top) }, int(left),
        int(top) };
    return true;
}

// Calls `function` with the stored rows of the overlay and the target that meet.
template <typename Function>
static void forRowPairs(
    const ZOV_BITMAP &overlay, const ZOV_BITMAP &target, const Placement &at, const Function &function)
{
    forRows(at.part, [&](int y) { function(storedRow(overlay, y), storedRow(target, y - at.part.y + at.y)); });
}

static void mixInto(uint8_t *pixel, const Layout &layout, Rgb color, int weight)
{
    // The weight is 0..255: 255 gives `over` exactly, 0 keeps `under`. The division truncates, so
    // 200 over 100 at weight 128 gives 38300 / 255 = 150.
    const auto mix = [&](int over, int under) { return (over * weight + under * (255 - weight)) / 255; };
    const Rgb under = layout.read(pixel);
    layout.write(pixel, { mix(color.red, under.red), mix(color.green, under.green), mix(color.blue, under.blue) });
}

// Where the pixel is transparent, less of its own colour stays.
static void composeOn(uint8_t *pixel, const Layout &layout, Rgb color, int weight)
{
    // `alpha` is the joint alpha times 255. Weight 128 over a pixel of alpha 128 gives 32640 +
    // 16256 = 48896, hence colour weight 170 and alpha 191. Over alpha 0 the colour weight becomes
    // 255. Weight 0 over alpha 0 would divide by zero, so blendPixels skips weight 0.
    const int under = (255 - weight) * pixel[layout.alpha], alpha = 255 * weight + under;
    mixInto(pixel, layout, color, (255 * 255 * weight + alpha / 2) / alpha);
    pixel[layout.alpha] = uint8_t(alpha / 255);
}

static void blendPixels(const ZOV_BITMAP &overlay, ZOV_BITMAP &target, const Placement &at, int opacity, bool useAlpha)
{
    const Layout above(overlay), layout(target);
    // Without `useAlpha` the overlay's alpha replaces the target's only at full opacity; a partial
    // mix leaves the target's alpha as it was.
    const bool composes = useAlpha && layout.alpha >= 0, copiesAlpha = !useAlpha && opacity == 255 && layout.alpha >= 0;
    forRowPairs(overlay, target, at, [&](int fromY, int toY) {
        const uint8_t *over = pixelOf(overlay, at.part.x, fromY);
        uint8_t *pixel = pixelOf(target, at.x, toY);
        for (int left = at.part.width; left > 0; --left, over += above.size, pixel += layout.size) {
            const int alpha = above.alpha < 0 ? 255 : over[above.alpha],
                      weight = useAlpha ? opacity * alpha / 255 : opacity;
            if (!weight)
                continue;
            if (composes)
                composeOn(pixel, layout, above.read(over), weight);
            else
                mixInto(pixel, layout, above.read(over), weight);
            if (copiesAlpha)
                pixel[layout.alpha] = uint8_t(alpha);
        }
    });
}

// Whether raw pixels mean the same in both. Map indices and grey level numbers depend on their own
// bitmap, so mapped ones never qualify and greys need equal `colorsUsed`.
static bool storesAlike(const ZOV_BITMAP &one, const ZOV_BITMAP &other)
{
    return one.type == other.type && one.bitsPerComponent == other.bitsPerComponent && !isMapped(one)
        && !zovHasTransparentColors(&one) && (!isGrey(one) || one.colorsUsed == other.colorsUsed);
}

static int blend(const ZOV_BITMAP &overlay, ZOV_BITMAP &target, const Placement &at, int opacity, bool useAlpha)
{
    // Each pixel simply replaces the one below, so the raw bytes can be copied without converting
    // either bitmap.
    if (opacity == 255 && storesAlike(overlay, target) && !(useAlpha && hasAlpha(overlay))) {
        forRowPairs(overlay, target, at,
            [&](int fromY, int toY) { copyPixels(overlay, at.part.x, fromY, target, at.x, toY, at.part.width); });
        return 0;
    }
    Input in;
    if (int status = in.open(overlay, Form::Values))
        return status;
    return edit(&target, nullptr, nullptr, Form::Color,
        [&](ZOV_BITMAP &bitmap, const ZOV_RECT &) { blendPixels(*in, bitmap, at, opacity, useAlpha); });
}

int zovBlendBitmap(
    const ZOV_BITMAP *overlay, const ZOV_RECT *region, ZOV_BITMAP *target, int x, int y, int opacity, bool useAlpha)
{
    ZOV_RECT part;
    if (!overlay->data || zovClipRect(overlay, region, &part))
        return ZOV_BAD_ARGUMENT;
    Placement at;
    if (!place(part, *target, x, y, &at))
        return 0;
    Image copy;
    // blend reads the overlay while it writes the target, so shared pixels could be read after
    // they were overwritten.
    if (int status = overlay->data == target->data ? zovCloneBitmap(overlay, &copy, nullptr) : 0)
        return status;
    return zovGuarded([&] { return blend(copy.data ? copy : *overlay, *target, at, clampByte(opacity), useAlpha); });
}
