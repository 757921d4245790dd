// Putting one bitmap onto another at a position.
#include "libzov/ops/operation.h"

#include <numeric>

using namespace ops;

namespace {

// The part of the overlay that falls on the target, and where it goes. Rows are shown rows.
struct Placement {
    ZOV_RECT part;
    int x, y;
};

struct OverlayPixel {
    Rgb color;
    int alpha;
    bool transparent;
};

// Reads an overlay of any 8-bit or binary type.
class OverlayReader {
public:
    explicit OverlayReader(const ZOV_BITMAP &bitmap)
        : bitmap(bitmap)
        , layout(bitmap)
    {
        for (int i = 0; !isTrueColor(bitmap) && i < 256; ++i) {
            const uint8_t index = uint8_t(isBinary(bitmap) && i ? 255 : i);
            uint8_t color[4];
            zovPixelToRgba(&bitmap, &index, color);
            colors[i] = rgbOf(color);
        }
    }

    OverlayPixel at(const uint8_t *row, int x) const
    {
        if (isTrueColor(bitmap)) {
            const uint8_t *pixel = row + ptrdiff_t(x) * layout.size;
            return { layout.read(pixel), layout.alpha < 0 ? 255 : pixel[layout.alpha], false };
        }
        const int index = isBinary(bitmap) ? zovGetPixelBit(row, x) : row[x];
        return { colors[index], 255, !isGrey(bitmap) && index == bitmap.transparentIndex };
    }

private:
    const ZOV_BITMAP &bitmap;
    const Layout layout;
    Rgb colors[256] = {};
};

} // namespace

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

static std::array<bool, 256> usedIndexes(const ZOV_BITMAP &bitmap)
{
    std::array<bool, 256> used = {};
    for (int y = 0; y < bitmap.height; ++y)
        std::for_each(rowOf(bitmap, y), pixelOf(bitmap, bitmap.width, y), [&](uint8_t index) { used[index] = true; });
    return used;
}

// Appends the overlay's colours to those that the target uses, while there is room. Answers their new indexes.
static std::array<uint8_t, 256> mergeColorMaps(
    const ZOV_BITMAP &overlay, const std::array<bool, 256> &used, ZOV_BITMAP &target)
{
    const auto taken = usedIndexes(target);
    int next = int(taken.rend() - std::find(taken.rbegin(), taken.rend(), true));
    std::array<uint8_t, 256> indexes;
    std::iota(indexes.begin(), indexes.end(), 0);
    for (int i = 0; i < 256; ++i) {
        if (next == target.transparentIndex)
            ++next;
        if (!used[i] || next > 255)
            continue;
        setEntry(*target.colorMap, next, entryOf(*overlay.colorMap, i));
        target.colorMap->alpha[next] = overlay.colorMap->hasAlpha ? overlay.colorMap->alpha[i] : 255;
        indexes[i] = uint8_t(next++);
        target.colorsUsed = int16_t(std::max<int>(target.colorsUsed, next));
    }
    return indexes;
}

// Logos without a transparent index usually stand on white.
static int seeThroughIndex(const ZOV_BITMAP &overlay, const std::array<bool, 256> &used)
{
    if (overlay.transparentIndex >= 0)
        return overlay.transparentIndex;
    int index = 255;
    while (index >= 0 && !(used[index] && entryOf(*overlay.colorMap, index).sum() == 3 * 255))
        --index;
    return index;
}

static void copyIndexes(const ZOV_BITMAP &overlay, ZOV_BITMAP &target, const Placement &at, bool useAlpha)
{
    const auto used = usedIndexes(overlay);
    const int skipped = useAlpha ? seeThroughIndex(overlay, used) : -1;
    std::array<uint8_t, 256> indexes;
    if (overlay.colorsUsed == target.colorsUsed && !memcmp(overlay.colorMap, target.colorMap, sizeof(ZOV_COLORMAP)))
        std::iota(indexes.begin(), indexes.end(), 0);
    else
        indexes = mergeColorMaps(overlay, used, target);
    forRowPairs(overlay, target, at, [&](int fromY, int toY) {
        const uint8_t *from = pixelOf(overlay, at.part.x, fromY);
        uint8_t *to = pixelOf(target, at.x, toY);
        for (int i = 0; i < at.part.width; ++i) {
            if (from[i] != skipped)
                to[i] = indexes[from[i]];
        }
    });
}

// `cover` is what the target's alpha leaves of its own colour.
static void mixInto(uint8_t *pixel, const Layout &layout, Rgb color, int weight, int cover)
{
    const int rest = (255 - weight) * cover;
    const auto mix = [&](int over, int under) { return (over * weight + under * rest / 255) / 255; };
    const Rgb under = layout.read(pixel);
    layout.write(pixel, { mix(color.red, under.red), mix(color.green, under.green), mix(color.blue, under.blue) });
}

static void blendPixels(const ZOV_BITMAP &overlay, ZOV_BITMAP &target, const Placement &at, int opacity, bool useAlpha)
{
    const OverlayReader reader(overlay);
    const bool composes = useAlpha && hasAlpha(overlay);
    forRowPairs(overlay, target, at, [&](int fromY, int toY) {
        const Layout layout(target);
        const uint8_t *from = rowOf(overlay, fromY);
        uint8_t *pixel = pixelOf(target, at.x, toY);
        for (int x = at.part.x; x < at.part.x + at.part.width; ++x, pixel += layout.size) {
            const OverlayPixel over = reader.at(from, x);
            const int weight = composes ? opacity * over.alpha / 255 : opacity;
            if (!weight || (over.transparent && (useAlpha || opacity < 255)))
                continue;
            const int cover = composes && layout.alpha >= 0 ? pixel[layout.alpha] : 255;
            mixInto(pixel, layout, over.color, weight, cover);
            if (layout.alpha >= 0 && composes)
                pixel[layout.alpha] = uint8_t((255 * weight + (255 - weight) * cover) / 255);
            else if (layout.alpha >= 0 && opacity == 255 && !useAlpha)
                pixel[layout.alpha] = uint8_t(over.alpha);
        }
    });
}

static bool storesAlike(const ZOV_BITMAP &one, const ZOV_BITMAP &other)
{
    return one.type == other.type && one.bitsPerComponent == other.bitsPerComponent
        && (!isGrey(one) || one.colorsUsed == other.colorsUsed);
}

static int blend(const ZOV_BITMAP &overlay, ZOV_BITMAP &target, const Placement &at, int opacity, bool useAlpha)
{
    if (opacity == 255 && storesAlike(overlay, target) && !(useAlpha && hasAlpha(overlay))) {
        if (isMapped(overlay))
            copyIndexes(overlay, target, at, useAlpha);
        else
            forRowPairs(overlay, target, at,
                [&](int fromY, int toY) { copyPixels(overlay, at.part.x, fromY, target, at.x, toY, at.part.width); });
        return 0;
    }
    Input in;
    if (int status = in.open(overlay, Form::Bytes))
        return status;
    if (int status = isTrueColor(target) ? 0 : zovChangeColorDepth(&target, nullptr, depthOfType(in->type), 0))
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
    if (int status = overlay->data == target->data ? zovCloneBitmap(overlay, &copy, nullptr) : 0)
        return status;
    return zovGuarded([&] { return blend(copy.data ? copy : *overlay, *target, at, clampByte(opacity), useAlpha); });
}
