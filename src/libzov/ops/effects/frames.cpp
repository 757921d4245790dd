// What is drawn at the edges of a picture: vignette, bevel and drop shadow.
#include "libzov/ops/operation.h"

using namespace ops;

int zovVignette(
    ZOV_BITMAP *source, ZOV_BITMAP *target, double power, double radius, int offsetX, int offsetY, const uint8_t *rgb)
{
    constexpr int steps = 10000;
    uint8_t weights[steps + 1];
    for (int i = 0; i <= steps; ++i)
        weights[i] = truncateToByte((1 - std::pow(double(i) / steps, power)) * 255);
    const double halfWidth = source->width / 2, halfHeight = source->height / 2;
    return editPixels(source, target, nullptr, Form::Color,
        [=, &weights, outer = rgbOf(rgb ? rgb : opaqueBlack)](Rgb color, int column, int row) {
            const double x = (column - halfWidth - offsetX) / halfWidth, y = (row - halfHeight - offsetY) / halfHeight;
            const double distance = (y * y + x * x) / (radius * radius);
            const int weight = distance <= 1 ? weights[int(distance * steps)] : 0;
            const auto mix = [weight](int value, int other) { return (weight * value + other * (255 - weight)) / 255; };
            return Rgb{ mix(color.red, outer.red), mix(color.green, outer.green), mix(color.blue, outer.blue) };
        });
}

namespace {

enum class Band { None, Left, Top, Right, Bottom };

} // namespace

// The corners are mitred.
static Band bandAt(int x, int y, const ZOV_RECT &area, int size)
{
    const auto inCorner
        = [&](int depth) { return (y < size && y < depth) || (y > area.height - size && area.height - y < depth); };
    if (x < size && !inCorner(x))
        return Band::Left;
    if (x >= area.width - size && !inCorner(area.width - x))
        return Band::Right;
    return y < size ? Band::Top : y >= area.height - size ? Band::Bottom : Band::None;
}

static int lit(Band band, int value, int tint)
{
    switch (band) {
    case Band::Left:
        return (tint + std::min(value + 80, 255)) / 2;
    case Band::Top:
        return (std::min(value + 40, 255) * 3 + tint * 2) / 5;
    case Band::Right:
        return (std::max(value - 40, 0) * 80 + tint * 20) / 100;
    case Band::Bottom:
        return (std::max(value - 80, 0) * 90 + tint * 10) / 100;
    default:
        return value;
    }
}

int zovBorder3D(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const uint8_t *color, int width)
{
    return render(source, target, region, Form::Color,
        [color, size = std::max(width, 0)](const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area) {
            const StoredPixel tint = storedPixel(in, color);
            const Layout layout(in);
            forRows(area, [&](int y) {
                copyPixels(in, area.x, y, out, area.x, y, area.width);
                for (int x = 0; x < area.width; ++x) {
                    const Band band = bandAt(x, y - area.y, area, size);
                    uint8_t *pixel = pixelOf(out, area.x + x, y);
                    for (int k : { layout.red, layout.green, layout.blue })
                        pixel[k] = uint8_t(lit(band, pixel[k], tint[k]));
                }
            });
        });
}

constexpr int maskSize = 64;

// A soft black square on white, whose quarters and middle lines make the rim of a shadow of any size.
static int makeShadowMask(int softness, Image &mask)
{
    if (!zovAllocateBitmap(&mask, ZOV_GREY, 1, maskSize, maskSize))
        return ZOV_NO_MEMORY;
    zovFillBitmap(&mask, opaqueWhite);
    const ZOV_RECT square = { 2 * softness, 2 * softness, maskSize - 4 * softness, maskSize - 4 * softness };
    int status = zovFillRect(&mask, nullptr, &square, opaqueBlack);
    for (int i = 0; i < softness && !status; ++i)
        status = zovGaussianBlur(&mask, nullptr, nullptr, 7);
    return status;
}

static void drawShadow(ZOV_BITMAP &canvas, const ZOV_RECT &shadow, const ZOV_BITMAP &mask)
{
    constexpr int middle = maskSize / 2;
    const auto inMask
        = [](int position, int size) { return position <= middle ? position : std::min(size - position, int(middle)); };
    const Layout layout(canvas);
    forRows(shadow, [&](int y) {
        const uint8_t *levels = rowOf(mask, inMask(y - shadow.y, shadow.height));
        for (int x = 0; x < shadow.width; ++x) {
            const int level = levels[inMask(x, shadow.width)];
            layout.write(pixelOf(canvas, shadow.x + x, y), { level, level, level });
        }
    });
}

static int castShadow(const ZOV_BITMAP &picture, Image &canvas, int softness, int offset, int direction)
{
    const int margin = 5 * softness + 2 * offset, inset = margin / 2;
    Image mask;
    if (int status = makeShadowMask(softness, mask))
        return status;
    if (int status = allocateLike(canvas, picture, picture.width + margin, picture.height + margin))
        return status;
    zovFillBitmap(&canvas, opaqueWhite);
    const int place = direction < 4 ? direction : direction + 1; // in a grid of 3 x 3, whose middle is no direction
    const int dx = (place % 3 - 1) * offset, dy = (place / 3 - 1) * offset;
    drawShadow(canvas,
        { inset - 2 * softness + dx, inset - 2 * softness + dy, picture.width + 4 * softness,
            picture.height + 4 * softness },
        mask);
    return zovBlendBitmap(&picture, nullptr, &canvas, inset, inset, 255, false);
}

int zovDropsEx(
    ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int softness, int offset, int shrink, int direction)
{
    if (source->width < maskSize || source->height < maskSize)
        return produce(source, target, [&](Image &result) { return zovCloneBitmap(source, &result, region); });
    if (softness < 0 || softness > 15 || offset < 0 || offset > 0xFFFF || direction < 0 || direction > 7)
        return ZOV_BAD_ARGUMENT;
    return produce(source, target, [&](Image &result) {
        Image picture;
        if (int status = copyInForm(*source, Form::Values, picture))
            return status;
        const int margin = 5 * softness + 2 * offset;
        if (int status = shrink
                ? zovResize(&picture, nullptr, picture.width - margin, picture.height - margin, ZOV_RESIZE_TRIANGLE)
                : 0)
            return status;
        return castShadow(picture, result, softness, offset, direction);
    });
}

int zovDrops(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int softness, int offset, int shrink)
{
    return zovDropsEx(source, target, region, softness, offset, shrink, 7);
}
