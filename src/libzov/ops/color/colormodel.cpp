// Red, green and blue to hue, lightness and saturation, and back.
#include "libzov/ops/colormodel.h"
#include "libzov/ops/pixels.h"

void zovRgbToHls(double red, double green, double blue, double *hue, double *lightness, double *saturation)
{
    const auto [low, high] = std::minmax({ red, green, blue });
    const double range = high - low;
    *lightness = (high + low) / 2;
    *hue = *saturation = 0;
    if (range == 0)
        return;
    *saturation = range / (*lightness <= 0.5 ? high + low : 2 - high - low);
    *hue = 60
        * (red == high          ? (green - blue) / range
                : green == high ? 2 + (blue - red) / range
                                : 4 + (red - green) / range);
    if (*hue < 0)
        *hue += 360;
}

template <typename Number>
static Number channelAtHue(Number low, Number high, Number hue)
{
    if (hue < 60)
        return low + (high - low) * hue / 60;
    if (hue < 180)
        return high;
    return hue < 240 ? low + (high - low) * (240 - hue) / 60 : low;
}

void zovHlsToRgb(double *red, double *green, double *blue, double hue, double lightness, double saturation)
{
    const double high
        = lightness <= 0.5 ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation;
    const auto channel = [&](double at) {
        at = std::fmod(at, 360);
        return saturation == 0 ? lightness : channelAtHue(2 * lightness - high, high, at < 0 ? at + 360 : at);
    };
    *red = channel(hue + 120);
    *green = channel(hue);
    *blue = channel(hue - 120);
}

template <int full, int twiceFull>
static void integersToHls(int red, int green, int blue, int *hue, int *lightness, int *saturation)
{
    const auto [low, high] = std::minmax({ red, green, blue });
    const int range = high - low;
    *lightness = (high + low) / 2;
    *hue = *saturation = 0;
    if (range == 0)
        return;
    *saturation = range * full / (*lightness <= (full + 1) / 2 ? high + low : twiceFull - high - low);
    *hue = red == high  ? (green - blue) * 60 / range
        : green == high ? (blue - red) * 60 / range + 120
                        : (red - green) * 60 / range + 240;
    if (*hue < 0)
        *hue += 360;
}

template <int full>
static void integersToRgb(int *red, int *green, int *blue, int hue, int lightness, int saturation)
{
    const int product = lightness * saturation / full;
    const int high = lightness <= (full + 1) / 2 ? lightness + product : lightness + saturation - product;
    const auto channel = [&](int at) {
        return saturation == 0 ? lightness
                               : std::clamp(channelAtHue(2 * lightness - high, high, (at + 720) % 360), 0, full);
    };
    *red = channel(hue % 360 + 120);
    *green = channel(hue % 360);
    *blue = channel(hue % 360 - 120);
}

void zovRgbToHls4096(int red, int green, int blue, int *hue, int *lightness, int *saturation)
{
    integersToHls<4096, 8192>(red, green, blue, hue, lightness, saturation);
}

void zovHlsToRgb4096(int *red, int *green, int *blue, int hue, int lightness, int saturation)
{
    integersToRgb<4096>(red, green, blue, hue, lightness, saturation);
}

void zovRgbToHls255(int red, int green, int blue, int *hue, int *lightness, int *saturation)
{
    integersToHls<255, 511>(red, green, blue, hue, lightness, saturation);
}

void zovHlsToRgb255(int *red, int *green, int *blue, int hue, int lightness, int saturation)
{
    integersToRgb<255>(red, green, blue, hue, lightness, saturation);
}
