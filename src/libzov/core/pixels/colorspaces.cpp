/*
 * Converts luma-chroma and Lab pixels to 8-bit RGB. zovYuv422ToRgb() and zovYCbCrToRgb() calculate
 * in integers with 16 fractional bits, made by fixed() and clamped by toByte(). Lab goes through
 * linear light in floating point and then through the table of encodeSrgb().
 */
#include "libzov/core/pixels/colorspaces.h"

#include "libzov/core/reader.h"

#include <algorithm>
#include <array>
#include <cmath>

static constexpr int fixed(double factor)
{
    return int(factor * 65536 + 0.5);
}

static uint8_t toByte(int fixedPoint)
{
    return uint8_t(std::clamp(fixedPoint >> 16, 0, 255));
}

void zovYuvToRgbPixel(uint8_t *pixel, int y, int u, int v)
{
    const double levels[]
        = { y + 1.1398 * (v - 128), y - 0.336453 * (u - 128) - 0.698195 * (v - 128), y + 1.732445 * (u - 128) };
    for (const double level : levels)
        *pixel++ = uint8_t(std::clamp(level, 0.0, 255.0));
}

void zovYuv422ToRgb(const uint8_t *in, uint8_t *out, int pixels)
{
    for (int i = 0; i < pixels; ++i) {
        // Two pixels share four bytes. Pixel 3 uses the group at byte 4 and its own luma at byte
        // 7.
        const uint8_t *group = in + i / 2 * 4;
        const int luma = std::max(group[i % 2 ? 3 : 1] - 16, 0) * fixed(1.164);
        const int cb = group[0] - 128;
        const int cr = group[2] - 128;
        *out++ = toByte(luma + fixed(1.596) * cr);
        *out++ = toByte(luma - fixed(0.392) * cb - fixed(0.813) * cr);
        *out++ = toByte(luma + fixed(2.018) * cb);
    }
}

void zovYCbCrToRgb(uint8_t *pixels, int count, int step)
{
    for (; count > 0; --count, pixels += step) {
        // The half added here rounds all three channels, since toByte() merely shifts. All inputs
        // are read before the pixel is overwritten.
        const int luma = fixed(1) * pixels[0] + fixed(0.5);
        const int cb = pixels[1] - 128;
        const int cr = pixels[2] - 128;
        pixels[0] = toByte(luma + fixed(1.402) * cr);
        pixels[1] = toByte(luma - fixed(0.344136) * cb - fixed(0.714136) * cr);
        pixels[2] = toByte(luma + fixed(1.772) * cb);
    }
}

// The table is filled on the first call; values outside 0 to 1 take its first or last entry.
static uint8_t encodeSrgb(float linear)
{
    constexpr int steps = 8191;
    static const auto table = [] {
        std::array<uint8_t, steps + 1> levels;
        for (int i = 0; i <= steps; ++i) {
            const double v = double(i) / steps;
            levels[i] = uint8_t(255 * (v <= 0.0031308 ? 12.92 * v : 1.055 * std::pow(v, 1 / 2.4) - 0.055) + 0.5);
        }
        return levels;
    }();
    return table[std::clamp(int(linear * steps + 0.5f), 0, steps)];
}

void zovLabToRgb(uint8_t *pixels, int count, int step)
{
    // Undoes the cube root of Lab, with a straight line near black. The bytes 255, 128, 128 give a
    // `light` of 1 and hence the D50 white point, which becomes white.
    const auto expand = [](float t) { return t > 6.f / 29 ? t * t * t : 108.f / 841 * (t - 4.f / 29); };
    for (; count > 0; --count, pixels += step) {
        const float light = (pixels[0] * (100.f / 255) + 16) / 116;
        const float x = 0.96422f * expand(light + (pixels[1] - 128) / 500.f);
        const float y = expand(light);
        const float z = 0.82521f * expand(light - (pixels[2] - 128) / 200.f);
        pixels[0] = encodeSrgb(3.1338561f * x - 1.6168667f * y - 0.4906146f * z);
        pixels[1] = encodeSrgb(-0.9787684f * x + 1.9161415f * y + 0.0334540f * z);
        pixels[2] = encodeSrgb(0.0719453f * x - 0.2289914f * y + 1.4052427f * z);
    }
}
