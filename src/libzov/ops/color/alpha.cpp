// Adding, removing and tidying the alpha channel.
#include "libzov/core/pixellayout.h"
#include "libzov/ops/operation.h"

using namespace ops;

template <typename Function>
static int dropAlpha(ZOV_BITMAP *source, ZOV_BITMAP *target, const Function &colorOf)
{
    if (source->type == ZOV_CMYK)
        return zovChangeColorDepth(source, target, ZOV_TO_RGB, 0);
    if (!hasAlpha(*source) && !zovHasTransparentColors(source))
        return keep(source, target);
    return produce(source, target, [&](Image &result) {
        Input in;
        if (int status = in.open(*source, Form::Color))
            return status;
        if (int status = allocateAs(result, *in, in->type == ZOV_RGBA ? ZOV_RGB : ZOV_BGR))
            return status;
        forRows(wholeOf(result), [&, colorOf, from = Layout(*in), to = Layout(result)](int y) {
            const uint8_t *pixel = rowOf(*in, y);
            uint8_t *out = rowOf(result, y);
            for (int left = result.width; left > 0; --left, pixel += 4, out += 3)
                to.write(out, colorOf(from.read(pixel), pixel[from.alpha]));
        });
        return 0;
    });
}

int zovFlattenAlpha(ZOV_BITMAP *source, ZOV_BITMAP *target, const uint8_t *rgb)
{
    return dropAlpha(source, target, [behind = rgbOf(rgb)](Rgb color, unsigned alpha) {
        const auto mix
            = [alpha](int value, int background) { return int((value * alpha + background * (255 - alpha)) / 255); };
        return Rgb{ mix(color.red, behind.red), mix(color.green, behind.green), mix(color.blue, behind.blue) };
    });
}

int zovRemoveAlpha(ZOV_BITMAP *source, ZOV_BITMAP *target)
{
    return dropAlpha(source, target, [](Rgb color, unsigned) { return color; });
}

int zovAddAlpha(ZOV_BITMAP *source, ZOV_BITMAP *target, int alpha)
{
    const auto setAlpha = [value = clampByte(alpha)](ZOV_BITMAP &bitmap, int x, int y, int count) {
        uint8_t *alphas = pixelOf(bitmap, x, y) + Layout(bitmap).alpha;
        for (ptrdiff_t i = 0; i < count; ++i)
            alphas[4 * i] = value;
    };
    if (hasAlpha(*source))
        return editRows(source, target, nullptr, Form::Values, setAlpha);
    // The channel is what was asked for, even if all of it is opaque.
    Image result;
    if (int status = convertInto(*source, ZOV_TO_RGBA, result))
        return status;
    if (int status = editRows(&result, nullptr, nullptr, Form::Values, setAlpha))
        return status;
    zovDeliverBitmap(&result, source, target);
    return 0;
}

int zovClearTransparentPixels(ZOV_BITMAP *source, ZOV_BITMAP *target)
{
    return editRows(source, target, nullptr, Form::Mixed, [](ZOV_BITMAP &bitmap, int x, int y, int count) {
        if (!hasAlpha(bitmap))
            return;
        const int size = bitmap.bytesPerPixel, sampleSize = size / 4, alpha = Layout(bitmap).alpha * sampleSize;
        for (uint8_t *pixel = pixelOf(bitmap, x, y); count > 0; --count, pixel += size) {
            if (!pixel[alpha] && !pixel[alpha + sampleSize - 1])
                memset(pixel, 0, size);
        }
    });
}
