// Changes of hue, lightness and saturation, and colours that follow from the luminance.
#include "libzov/ops/color/tables.h"
#include "libzov/ops/operation.h"

using namespace ops;

static Rgb fromHls(double hue, double lightness, double saturation)
{
    double red, green, blue;
    zovHlsToRgb(&red, &green, &blue, hue, lightness, saturation);
    return { truncateToByte(red * 255), truncateToByte(green * 255), truncateToByte(blue * 255) };
}

int zovAdjustHls(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int hue, int lightness, int saturation)
{
    constexpr int full = 4096, weak = full / 8;
    const int turn = int(hue % 100 * 3.6), lighter = limitPercent(lightness) * full / 100,
              richer = limitPercent(saturation) * full / 100;
    return editColors(source, target, region, [=](Rgb color) {
        int h, l, s;
        zovRgbToHls4096(color.red * full / 255, color.green * full / 255, color.blue * full / 255, &h, &l, &s);
        // What is nearly grey has no hue of its own to bring out.
        const int change = richer > 0 ? richer * std::min(s, weak) / weak : richer;
        zovHlsToRgb4096(&color.red, &color.green, &color.blue, h + turn, std::clamp(l + lighter, 0, full),
            std::clamp(s + change, 0, full));
        return Rgb{ color.red * 255 / full, color.green * 255 / full, color.blue * 255 / full };
    });
}

static int saturationInRanges(int hue, int saturation, const int *changes)
{
    const auto scaled
        = [&](int range) { return std::min(255, saturation * (limitPercent(changes[range]) * 255 / 100 + 255) / 255); };
    // Each range holds the 30 degrees around its hue and fades into the next over the 30 that follow.
    const int position = (hue + 15) % 360, range = position / 60, beyond = position % 60 - 30;
    if (position >= 330)
        return saturation;
    return beyond <= 0 ? scaled(range) : (scaled(range) * (30 - beyond) + scaled(range + 1) * beyond) / 30;
}

int zovAdjustColorRanges(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const int *saturations)
{
    return editColors(source, target, region, [saturations](Rgb color) {
        int hue, lightness, saturation;
        zovRgbToHls255(color.red, color.green, color.blue, &hue, &lightness, &saturation);
        const int wanted = saturationInRanges(hue, saturation, saturations);
        if (wanted != saturation)
            zovHlsToRgb255(&color.red, &color.green, &color.blue, hue, lightness, wanted);
        return color;
    });
}

template <typename Function>
static int recolor(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const Function &colorOfLuminance)
{
    Rgb colors[256];
    for (int level = 0; level < 256; ++level)
        colors[level] = colorOfLuminance(level);
    return editColors(source, target, region, [&](Rgb color) { return colors[color.luminance()]; });
}

int zovColorize(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int hue, int lightness, int saturation)
{
    const double lift = lightness / 100.0;
    return recolor(source, target, region, [&](int level) {
        return fromHls(
            hue, lift > 0 ? level / 255.0 * (1 - lift) + lift : level / 255.0 * (lift + 1), saturation / 100.0);
    });
}

int zovSepia(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int strength)
{
    strength = limitPercent(strength);
    return recolor(source, target, region, [&](int level) {
        return Rgb{ clampByte(level + strength * 64 / 100), clampByte(level + strength * 32 / 100), level };
    });
}

// The three maps below run through values outside 0..255, of which a pixel keeps the low byte.

int zovSilver(ZOV_BITMAP *source, ZOV_BITMAP *target)
{
    return recolor(source, target, nullptr, [](int level) {
        const auto channel = [level](int outer, int inner) {
            const int step = level % 64;
            switch (level / 64) {
            case 0:
                return outer * step / 64 + 254 - outer;
            case 1:
                return -inner * step / 64 - 2;
            case 2:
                return inner * step / 64 + 254 - inner;
            default:
                return -outer * step / 64 - 2;
            }
        };
        return Rgb{ channel(171, 180), channel(163, 173), channel(160, 170) };
    });
}

int zovThermal2(ZOV_BITMAP *source, ZOV_BITMAP *target)
{
    return recolor(source, target, nullptr, [](int level) { return fromHls(360 - 360 * level / 255, 0.5, 1); });
}

int zovTritone(ZOV_BITMAP *source, ZOV_BITMAP *target)
{
    return recolor(source, target, nullptr, [](int level) {
        const int step = level % 128, rising = (255 * step - 32640) / 127;
        return level < 128 ? Rgb{ 255 - 255 * step / 127, rising, 0 } : Rgb{ 0, -255 * step / 127 - 1, rising };
    });
}

int zovBlackWhite(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int red, int green, int blue,
    int tintStrength, const uint8_t *tintRgb)
{
    const auto share
        = [&](int channel) { return tintRgb && tintStrength > 0 ? tintStrength * tintRgb[channel] / 100 : 0; };
    return editColors(source, target, region, [=, tint = Rgb{ share(0), share(1), share(2) }](Rgb color) {
        const int grey = clampByte((red * color.red + green * color.green + blue * color.blue) / 100);
        return Rgb{ clampByte(grey + tint.red), clampByte(grey + tint.green), clampByte(grey + tint.blue) };
    });
}
