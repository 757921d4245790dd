// Changes of colour that need all three channels, and work on single channels.
#include "libzov/core/pixellayout.h"
#include "libzov/core/pixels/icc.h"
#include "libzov/ops/color/tables.h"
#include "libzov/ops/operation.h"

#include <vector>

using namespace ops;

// The colour of a black body from 1000 to 12100 kelvin, in steps of 100.
static const uint8_t blackBodyColors[112][3] = { { 255, 51, 0 }, { 255, 69, 0 }, { 255, 82, 0 }, { 255, 93, 0 },
    { 255, 102, 0 }, { 255, 111, 0 }, { 255, 118, 0 }, { 255, 124, 0 }, { 255, 130, 0 }, { 255, 135, 0 },
    { 255, 141, 11 }, { 255, 146, 29 }, { 255, 152, 41 }, { 255, 157, 51 }, { 255, 162, 60 }, { 255, 166, 69 },
    { 255, 170, 77 }, { 255, 174, 84 }, { 255, 178, 91 }, { 255, 182, 98 }, { 255, 185, 105 }, { 255, 189, 111 },
    { 255, 192, 118 }, { 255, 195, 124 }, { 255, 198, 130 }, { 255, 201, 135 }, { 255, 203, 141 }, { 255, 206, 146 },
    { 255, 208, 151 }, { 255, 211, 156 }, { 255, 213, 161 }, { 255, 215, 166 }, { 255, 217, 171 }, { 255, 219, 175 },
    { 255, 221, 180 }, { 255, 223, 184 }, { 255, 225, 188 }, { 255, 226, 192 }, { 255, 228, 196 }, { 255, 229, 200 },
    { 255, 231, 204 }, { 255, 232, 208 }, { 255, 234, 211 }, { 255, 235, 215 }, { 255, 237, 218 }, { 255, 238, 222 },
    { 255, 239, 225 }, { 255, 240, 228 }, { 255, 241, 231 }, { 255, 243, 234 }, { 255, 244, 237 }, { 255, 245, 240 },
    { 255, 246, 243 }, { 255, 247, 245 }, { 255, 248, 248 }, { 255, 249, 251 }, { 255, 249, 253 }, { 254, 250, 255 },
    { 252, 248, 255 }, { 250, 247, 255 }, { 247, 245, 255 }, { 245, 244, 255 }, { 243, 243, 255 }, { 241, 241, 255 },
    { 239, 240, 255 }, { 238, 239, 255 }, { 236, 238, 255 }, { 234, 237, 255 }, { 233, 236, 255 }, { 231, 234, 255 },
    { 229, 233, 255 }, { 228, 233, 255 }, { 227, 232, 255 }, { 225, 231, 255 }, { 224, 230, 255 }, { 223, 229, 255 },
    { 221, 228, 255 }, { 220, 227, 255 }, { 219, 226, 255 }, { 218, 226, 255 }, { 217, 225, 255 }, { 216, 224, 255 },
    { 215, 223, 255 }, { 214, 223, 255 }, { 213, 222, 255 }, { 212, 221, 255 }, { 211, 221, 255 }, { 210, 220, 255 },
    { 209, 220, 255 }, { 208, 219, 255 }, { 207, 218, 255 }, { 207, 218, 255 }, { 206, 217, 255 }, { 205, 217, 255 },
    { 204, 216, 255 }, { 204, 216, 255 }, { 203, 215, 255 }, { 202, 215, 255 }, { 202, 214, 255 }, { 201, 214, 255 },
    { 200, 213, 255 }, { 200, 213, 255 }, { 199, 212, 255 }, { 198, 212, 255 }, { 198, 212, 255 }, { 197, 211, 255 },
    { 197, 211, 255 }, { 196, 210, 255 }, { 196, 210, 255 }, { 195, 210, 255 }, { 195, 209, 255 }, { 194, 209, 255 } };

int zovTemperature(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int value)
{
    const uint8_t *light = blackBodyColors[111 - std::min((limitPercent(value) + 100) * 112 / 200, 111)];
    Tables<3> tables;
    for (int channel = 0; channel < 3; ++channel)
        tables.set(channel, tableOf([&](int level) { return level * light[channel] / 255; }).data());
    return zovApplyChannelLuts(source, target, region, tables.bytes);
}

int zovTint(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int amount)
{
    const auto bent = [amount = limitPercent(amount)](int divisor) {
        return tableOf([&](int value) { return value + amount * (255 - value) * value / divisor; });
    };
    Tables<3> tables(bent(25500));
    tables.set(1, (amount > 0 ? bent(102000) : identityTable()).data());
    return zovApplyChannelLuts(source, target, region, tables.bytes);
}

int zovGammaSaturation(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, double power)
{
    return zovGuarded([&] {
        std::vector<std::array<double, 256>> powers(256);
        for (int high = 1; high < 256; ++high) {
            for (int low = 1; low < high; ++low)
                powers[high][low] = std::pow(double(low) / high, power);
        }
        return editColors(source, target, region, [&](Rgb color) {
            const int low = std::min({ color.red, color.green, color.blue }),
                      high = std::max({ color.red, color.green, color.blue });
            if (low == high || low == 0)
                return color;
            const double ratio = double(low) / high, bent = powers[high][low], scale = high + 1 - 1.0 / 65536;
            const auto moved = [&](int value) -> int {
                return value == high
                    ? value
                    : truncateToByte(((double(value) / high - ratio) / (1 - ratio) * (1 - bent) + bent) * scale);
            };
            return Rgb{ moved(color.red), moved(color.green), moved(color.blue) };
        });
    });
}

int zovDesaturate(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region)
{
    return editColors(source, target, region, [](Rgb color) {
        const int grey = (color.red + std::max(color.green, color.blue)) / 2;
        return Rgb{ grey, grey, grey };
    });
}

int zovSwapChannels(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int method)
{
    static const int orders[5][3] = { { 0, 2, 1 }, { 2, 1, 0 }, { 1, 2, 0 }, { 1, 0, 2 }, { 2, 0, 1 } };
    if (method < 0 || method > 4)
        return ZOV_BAD_ARGUMENT;
    return editColors(source, target, region, [order = orders[method]](Rgb color) {
        const int values[] = { color.red, color.green, color.blue };
        return Rgb{ values[order[0]], values[order[1]], values[order[2]] };
    });
}

int zovExtractChannel(ZOV_BITMAP *source, ZOV_BITMAP *target, int channel)
{
    constexpr int alpha = 3;
    if (channel < 0 || channel > alpha)
        return ZOV_BAD_ARGUMENT;
    return produce(source, target, [&](Image &result) {
        if (channel == alpha && zovTrueColorDepth(source) == ZOV_TO_RGB)
            return zovCloneBitmap(source, &result, nullptr);
        Input in;
        if (int status = in.open(*source, Form::Color))
            return status;
        if (int status = allocateAs(result, *in, ZOV_GREY))
            return status;
        const Layout layout(*in);
        const int offsets[] = { layout.red, layout.green, layout.blue, layout.alpha };
        forRows(wholeOf(result), [&, layout](int y) {
            const uint8_t *sample = rowOf(*in, y) + offsets[channel];
            uint8_t *out = rowOf(result, y);
            for (ptrdiff_t x = 0, width = result.width; x < width; ++x)
                out[x] = sample[x * layout.size];
        });
        zovFitProfileToPixels(&result);
        return 0;
    });
}

int zovReplaceColor(ZOV_BITMAP *bitmap, const uint8_t *fromRgb, const uint8_t *toRgb, int tolerance)
{
    const int reach = std::clamp(tolerance, 1, 1000);
    return editColors(bitmap, nullptr, nullptr, [reach, from = rgbOf(fromRgb), to = rgbOf(toRgb)](Rgb color) {
        return color.squaredDistance(from) < reach * reach ? to : color;
    });
}

int zovReplaceColorExact(ZOV_BITMAP *bitmap, const uint8_t *fromRgb, const uint8_t *toRgb)
{
    return zovReplaceColor(bitmap, fromRgb, toRgb, 0);
}

static Rgb withoutRedGlow(Rgb color)
{
    const int red = int(color.red * 0.5133333), rival = std::max(color.green, int(color.blue * 0.1933333));
    if (red < rival - 18)
        return color;
    const int darker = red >= rival ? 8 : 0;
    return { clampByte((color.green + color.blue) / 2 - darker), clampByte(color.green - darker),
        clampByte(color.blue - darker) };
}

int zovRedEyes(ZOV_BITMAP *bitmap, const ZOV_RECT *region)
{
    ZOV_RECT eye;
    if (zovClipRect(bitmap, region, &eye))
        return ZOV_BAD_ARGUMENT;
    const auto distance = [](int64_t position, int64_t size) {
        return double((position - size / 2) * (position - size / 2)) / double(size / 2 * size / 2);
    };
    return editPixels(bitmap, nullptr, region, Form::Color, [=](Rgb color, int x, int y) {
        return distance(x - eye.x, eye.width) + distance(y - eye.y, eye.height) < 1 ? withoutRedGlow(color) : color;
    });
}
