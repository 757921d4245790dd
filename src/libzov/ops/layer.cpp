// Layers in blend modes, and masks.
#include "libzov/ops/operation.h"

#include <vector>

using namespace ops;

constexpr int noSuchMode = -1;

static int vividLight(int base, int layer)
{
    if (layer == 0 || layer == 255)
        return layer;
    return clampByte(layer > 128 ? 255 * base / (510 - 2 * layer) : 255 + 255 * (base - 255) / (2 * layer));
}

static int blended(int mode, int base, int layer)
{
    switch (mode) {
    case ZOV_BLEND_MULTIPLY:
        return base * layer / 255;
    case ZOV_BLEND_LIGHTEN:
        return std::max(base, layer);
    case ZOV_BLEND_DARKEN:
        return std::min(base, layer);
    case ZOV_BLEND_OVERLAY:
        return base * (base + 2 * layer * (255 - base) / 255) / 255;
    case ZOV_BLEND_HARD_LIGHT:
        return layer <= 128 ? layer * base / 128 : 255 - (511 - 2 * layer) * (255 - base) / 256;
    case ZOV_BLEND_DODGE:
        return std::min(255, 256 * base / (256 - layer));
    case ZOV_BLEND_BURN:
        return clampByte(255 + 256 * (base - 255) / (layer + 1));
    case ZOV_BLEND_SCREEN:
        return 255 - (255 - base) * (255 - layer) / 255;
    case ZOV_BLEND_SOFT_LIGHT:
        return ((255 - base) * layer / 255 - (255 - layer) * (255 - base) / 255 + 255) * base / 255;
    case ZOV_BLEND_DIFFERENCE:
        return std::abs(base - layer);
    case ZOV_BLEND_ADD:
        return std::min(255, base + layer);
    case ZOV_BLEND_SUBTRACT:
        return std::max(0, base - layer);
    case ZOV_BLEND_NORMAL:
        return layer;
    case ZOV_BLEND_LINEAR_LIGHT:
        return clampByte(2 * base + layer - 255);
    case ZOV_BLEND_VIVID_LIGHT:
        return vividLight(base, layer);
    case ZOV_BLEND_PIN_LIGHT:
        return clampByte(layer <= 2 * base - 255 ? 2 * base - 255 : std::max(2 * base, layer));
    case ZOV_BLEND_DIVIDE:
        return layer ? std::min(255, 255 * base / layer) : 255;
    case ZOV_BLEND_INVERSE_SCREEN:
    case ZOV_BLEND_INVERSE_SCREEN_CLIPPED:
        return (255 * 255 - (255 - base) * layer) / 255;
    default:
        return noSuchMode;
    }
}

static int faded(int base, int value, int weight)
{
    return (weight * (value - base) + 256 * base) / 256;
}

// For each of `count` rows or columns, the one of `available` that lies on it.
static std::vector<int> spreadOver(int count, int available, bool stretch)
{
    std::vector<int> indexes(count);
    for (int i = 0; i < count; ++i)
        indexes[i] = stretch ? int(int64_t(i) * (available - 1) / std::max(count - 1, 1)) : i % available;
    return indexes;
}

// Calls combine(pixel, its layout, the layer's pixel on it) all over a true-colour picture.
template <typename Function>
static int combineWith(
    ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_BITMAP &layer, bool stretch, const Function &combine)
{
    const auto columns = spreadOver(source->width, layer.width, stretch),
               rows = spreadOver(source->height, layer.height, stretch);
    return edit(source, target, nullptr, Form::Color, [&](ZOV_BITMAP &bitmap, const ZOV_RECT &area) {
        forRows(area, [&, combine, layer, layout = Layout(bitmap)](int y) {
            uint8_t *pixel = rowOf(bitmap, y);
            const int row = rows[y];
            for (int column : columns) {
                combine(pixel, layout, pixelOf(layer, column, row));
                pixel += layout.size;
            }
        });
    });
}

static int composeLayer(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_BITMAP &layer, int weight)
{
    return combineWith(source, target, layer, true,
        [weight, above = Layout(layer)](uint8_t *pixel, const Layout &layout, const uint8_t *over) {
            const int share
                = (layout.alpha < 0 ? 255 : pixel[layout.alpha]) * (above.alpha < 0 ? weight : over[above.alpha]) / 255;
            const auto mix = [share](int base, int value) { return (base * (255 - share) + share * value) / 255; };
            const Rgb base = layout.read(pixel), color = above.read(over);
            layout.write(pixel, { mix(base.red, color.red), mix(base.green, color.green), mix(base.blue, color.blue) });
        });
}

static int blendInMode(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_BITMAP &layer, int weight, int mode)
{
    std::vector<std::array<uint8_t, 256>> results(256);
    for (int base = 0; base < 256; ++base) {
        for (int value = 0; value < 256; ++value)
            results[base][value] = clampByte(faded(base, blended(mode, base, value), weight));
    }
    const bool clips = mode == ZOV_BLEND_INVERSE_SCREEN_CLIPPED;
    return combineWith(source, target, layer, true,
        [=, table = results.data(), above = Layout(layer)](uint8_t *pixel, const Layout &layout, const uint8_t *over) {
            const Rgb base = layout.read(pixel), color = above.read(over);
            if (clips && (base.sum() <= 134 || base.sum() >= 466)) {
                const int end = base.sum() <= 134 ? 0 : 255;
                layout.write(pixel,
                    { faded(base.red, end, weight), faded(base.green, end, weight), faded(base.blue, end, weight) });
            } else {
                layout.write(pixel,
                    { table[base.red][color.red], table[base.green][color.green], table[base.blue][color.blue] });
            }
        });
}

int zovBlendLayer(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_BITMAP *layer, int opacity, int mode)
{
    if (blended(mode, 0, 0) == noSuchMode)
        return ZOV_BAD_ARGUMENT;
    Input above;
    if (int status = above.open(*layer, Form::Values))
        return status;
    const int weight = std::clamp(opacity, 0, 100) * 255 / 100;
    return zovGuarded([&] {
        return mode == ZOV_BLEND_NORMAL ? composeLayer(source, target, *above, weight)
                                        : blendInMode(source, target, *above, weight, mode);
    });
}

static int prepareMask(const ZOV_BITMAP &mask, const ZOV_BITMAP &picture, bool stretch, bool blur, Image &grey)
{
    if (!mask.data)
        return ZOV_BAD_ARGUMENT;
    if (int status = convertInto(mask, ZOV_TO_256_GREYS, grey))
        return status;
    if (int status = stretch ? zovResize(&grey, nullptr, picture.width, picture.height, 0) : 0)
        return status;
    return blur ? zovGaussianBlur(&grey, nullptr, nullptr, 5) : 0;
}

int zovApplyMask(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_BITMAP *mask, int strengthPercent,
    const uint8_t *rgb, bool stretch, bool blur, bool toAlpha)
{
    Image grey;
    if (int status = prepareMask(*mask, *source, stretch, blur, grey))
        return status;
    const auto apply = [toAlpha, strength = std::clamp(strengthPercent, 0, 100),
                           behind = rgbOf(rgb ? rgb : opaqueBlack)](
                           uint8_t *pixel, const Layout &layout, const uint8_t *level) {
        const int weight = 255 - (255 - *level) * strength / 100;
        const auto mix = [weight](int value, int other) { return (other * (255 - weight) + weight * value) / 255; };
        const Rgb color = layout.read(pixel);
        if (toAlpha) // what was cut away stays so
            pixel[layout.alpha] = uint8_t(pixel[layout.alpha] * weight / 255);
        else
            layout.write(
                pixel, { mix(color.red, behind.red), mix(color.green, behind.green), mix(color.blue, behind.blue) });
    };
    return produce(source, target, [&](Image &result) {
        if (int status = toAlpha ? convertInto(*source, ZOV_TO_RGBA, result) : copyInForm(*source, Form::Color, result))
            return status;
        return combineWith(&result, nullptr, grey, stretch, apply);
    });
}
