// Resampling into a box, and joining two pictures.
#include "libzov/core/pixellayout.h"
#include "libzov/ops/operation.h"

#include <climits>
#include <vector>

using namespace ops;

namespace {

// Scales pictures to a wanted size and sets two of them side by side. zovResizeFit works out the
// size and leaves the resampling to zovResize. zovResizeInLinearLight wraps the same call between
// two table conversions, from stored levels to 16-bit light and back. zovPasteBeside fits the
// second picture to the shared side with zovResizeFit, then blends both into one new canvas. Sizes
// are computed in 64 bits and checked before they are narrowed to int.
struct Size {
    int64_t width, height;
};

} // namespace

// A side of 0 or less is free and follows from the other. The height is tried first: 400 by 300 in
// a box of 200 by 200 gives 266 by 200, which is too wide, so the width decides and gives 200 by
// 150. Both sides of the bitmap must be above 0, as they are divisors.
static Size keepingRatio(const ZOV_BITMAP &bitmap, Size box)
{
    Size size = { bitmap.width * box.height / bitmap.height, box.height };
    if (box.width > 0 ? box.height <= 0 || size.width > box.width : box.height <= 0 && size.width > box.width)
        size = { box.width, bitmap.height * box.width / bitmap.width };
    // A very flat picture could round to nothing: 1000 by 2 at width 100 has a height of 0.2,
    // which becomes 1.
    return { size.width ? size.width : 1, size.height ? size.height : 1 };
}

int zovResizeFit(ZOV_BITMAP *source, ZOV_BITMAP *target, int width, int height, int flags, int method)
{
    if (!source->data)
        return ZOV_BAD_ARGUMENT;
    // True when one is upright and the other lies flat. A square on either side never counts.
    const bool crossed
        = (source->width > source->height && width < height) || (source->width < source->height && width > height);
    if ((flags & ZOV_FIT_TURN_BOX) && crossed)
        std::swap(width, height);
    if (!(flags & ZOV_FIT_KEEP_RATIO))
        return zovResize(source, target, width, height, method);

    const Size size = keepingRatio(*source, { width, height });
    // Without the enlarging flag, a picture that would grow on both sides is passed on at its own
    // size.
    if (!(flags & ZOV_FIT_ENLARGE) && size.width > source->width && size.height > source->height)
        return keep(source, target);
    // Negative box sides end here, and so do lengths beyond int: 1 by 30000 at width 100000 would
    // be 3000000000 high.
    if (size.width < 1 || size.height < 1 || size.width > INT_MAX || size.height > INT_MAX)
        return ZOV_BAD_ARGUMENT;
    return zovResize(source, target, int(size.width), int(size.height), method);
}

// The sRGB curve from a level to light, both from 0 to 1, with a straight piece near black. A
// level of 0.5 is only about 0.214 of the light.
static double lightOf(double level)
{
    return level <= 0.04045 ? level / 12.92 : std::pow((level + 0.055) / 1.055, 2.4);
}

// The inverse of lightOf, with its limit given in light.
static double levelOf(double light)
{
    return light <= 0.0031308 ? light * 12.92 : 1.055 * std::pow(light, 1 / 2.4) - 0.055;
}

// The two pictures differ in their depth. Alpha is a share, which no curve changes.
template <typename From, typename To>
static void bend(const ZOV_BITMAP &from, const ZOV_BITMAP &to, double (*curve)(double))
{
    // The types From and To must match these depths, since each sample indexes a table of fromTop
    // + 1 entries.
    const int fromTop = (1 << from.bitsPerComponent) - 1, toTop = (1 << to.bitsPerComponent) - 1;
    std::vector<To> colors(fromTop + 1), shares(fromTop + 1);
    for (int value = 0; value <= fromTop; ++value) {
        const double share = double(value) / fromTop;
        // Level 1 of 255 becomes 20 of 65535 in light, where 8 bits would round it to 0.
        colors[value] = To(std::lround(curve(share) * toTop));
        shares[value] = To(std::lround(share * toTop));
    }
    // Without alpha, -1 matches no channel and each one goes through the curve.
    const int alpha = hasAlpha(from) ? Layout(from).alpha : -1;
    forRows(wholeOf(from), [&, channels = from.components, count = from.width * from.components, alpha](int y) {
        const auto *in = reinterpret_cast<const From *>(rowOf(from, y));
        auto *out = reinterpret_cast<To *>(rowOf(to, y));
        for (int channel = 0; channel < channels; ++channel) {
            const To *const table = (channel == alpha ? shares : colors).data();
            for (int i = channel; i < count; i += channels)
                out[i] = table[in[i]];
        }
    });
}

// Takes type, padding and size from the model but not its depth, which is why allocateLike does
// not serve here.
static int allocateInDepth(Image &image, const ZOV_BITMAP &model, int bits)
{
    if (!zovAllocateBitmapEx(&image, model.type, model.linePadding, model.width, model.height, bits))
        return ZOV_NO_MEMORY;
    zovCopyBitmapProperties(&image, &model);
    return 0;
}

int zovResizeInLinearLight(ZOV_BITMAP *source, ZOV_BITMAP *target, int width, int height, int method)
{
    if (source->width == width && source->height == height)
        return keep(source, target);
    // Nearest neighbour mixes no pixels, so light makes no difference to it, and ink values do not
    // follow this curve.
    if (method == ZOV_RESIZE_NEAREST || source->type == ZOV_CMYK)
        return zovResize(source, target, width, height, method);
    return produce(source, target, [&](Image &result) {
        Input in;
        Image light, resized;
        if (int status = in.open(*source, Form::Mixed))
            return status;
        // 8 bits have no room for the light of dark colours.
        if (int status = allocateInDepth(light, *in, 16))
            return status;
        (isDeep(*in) ? bend<uint16_t, uint16_t> : bend<uint8_t, uint16_t>)(*in, light, lightOf);
        if (int status = zovResize(&light, &resized, width, height, method))
            return status;
        // The size comes from the resized picture and the depth from the opened source, so the 16
        // bits remain internal.
        if (int status = allocateInDepth(result, resized, in->bitsPerComponent))
            return status;
        (isDeep(*in) ? bend<uint16_t, uint16_t> : bend<uint16_t, uint8_t>)(resized, result, levelOf);
        return 0;
    });
}

// Counts clear palette colours as well as an alpha channel.
static bool isTransparent(const ZOV_BITMAP &bitmap)
{
    return hasAlpha(bitmap) || zovHasTransparentColors(&bitmap);
}

int zovPasteBeside(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_BITMAP *pasted, unsigned side)
{
    enum { Left, Right, Above, Below };
    // As `side` is unsigned, negative values arrive as large ones and are refused too.
    if (side > Below)
        return ZOV_BAD_ARGUMENT;
    const bool inRow = side == Left || side == Right;
    return produce(source, target, [&](Image &result) {
        Image fitted;
        // The 0 leaves the other side free. Beside a source of 800 by 600, a picture of 400 by 200
        // becomes 1200 by 600 and the result 2000 by 600.
        if (int status = zovResizeFit(const_cast<ZOV_BITMAP *>(pasted), &fitted, inRow ? 0 : source->width,
                inRow ? source->height : 0, ZOV_FIT_KEEP_RATIO | ZOV_FIT_ENLARGE, 0))
            return status;
        const int64_t width = int64_t(source->width) + (inRow ? fitted.width : 0);
        const int64_t height = int64_t(source->height) + (inRow ? 0 : fitted.height);
        if (width > INT_MAX || height > INT_MAX)
            return int(ZOV_NO_MEMORY);
        Image base;
        // If only the pasted picture has clear parts, the source gets an alpha channel at full
        // opacity. The canvas is modelled on `base`, so it can then hold them.
        if (int status = isTransparent(fitted) && !isTransparent(*source) ? zovAddAlpha(source, &base, 255)
                                                                          : copyInForm(*source, Form::Mixed, base))
            return status;
        if (int status = allocateLike(result, base, int(width), int(height)))
            return status;
        // `side` tells where the pasted picture goes, so the source moves over only for Left and
        // Above.
        if (int status = zovBlendBitmap(&base, nullptr, &result, side == Left ? fitted.width : 0,
                side == Above ? fitted.height : 0, 255, false))
            return status;
        // The new part is still transparent, so where there is alpha it is copied rather than blended.
        return zovBlendBitmap(&fitted, nullptr, &result, side == Right ? source->width : 0,
            side == Below ? source->height : 0, 255, !hasAlpha(result));
    });
}
