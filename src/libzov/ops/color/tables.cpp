// Building tone tables, and running them over a picture.
#include "libzov/ops/color/tables.h"
#include "libzov/ops/operation.h"

using namespace ops;

static int withContrast(int value, int contrast)
{
    const double k = std::clamp(contrast, -127, 127);
    return truncateToByte(k <= 0 ? (2 * k + 255) * value / 255 - k : (value - k) * 255 / (255 - 2 * k));
}

void zovMakeAdjustLut(uint8_t *table, int brightness, int contrast, double gamma, bool replace)
{
    const bool bends = gamma < 0.9999 || gamma > 1.0001;
    const Table step = tableOf([&](int value) {
        value = withContrast(clampByte(value + std::clamp(brightness, -255, 255)), contrast);
        return bends ? withGamma(value, gamma) : value;
    });
    applyStep(table, step, replace);
}

void zovMakeAdjustLuts(uint8_t *tables, int brightness, int contrast, double gamma, bool replace)
{
    for (int channel = 0; channel < 3; ++channel)
        zovMakeAdjustLut(tables + 256 * channel, brightness, contrast, gamma, replace);
}

static double balanceWeight(bool midtones, int amount, int value)
{
    const double i = amount >= 1 ? value : 255 - value;
    const double fromMiddle = (i - 127) / 127;
    return midtones ? 0.667 * (1 - fromMiddle * fromMiddle) : 1.075 - 1 / (i / 16 + 1);
}

void zovMakeColorBalanceLuts(const int *amounts, uint8_t *tables, bool replace)
{
    for (int channel = 0; channel < 3; ++channel) {
        const Table step = tableOf([&](int value) {
            for (int range = 0; range < 3; ++range) {
                const int amount = amounts[3 * range + channel];
                value = truncateToByte(amount * balanceWeight(range == 1, amount, value) + value);
            }
            return value;
        });
        applyStep(tables + 256 * channel, step, replace);
    }
}

void zovLevelsLut(uint8_t *table, int black, int white, int low, int high, double gamma, bool replace)
{
    const Table step = tableOf([&](int value) {
        value = withGamma(value <= black ? 0 : value >= white ? 255 : (value - black) * 255 / (white - black), gamma);
        return low < high ? (high - low) * value / 255 + low : value;
    });
    applyStep(table, step, replace);
}

void zovLevelsLuts(uint8_t *tables, int black, int white, int low, int high, double gamma, bool replace)
{
    for (int channel = 0; channel < 3; ++channel)
        zovLevelsLut(tables + 256 * channel, black, white, low, high, gamma, replace);
}

int zovBrightnessBlend(int value, int amount, int maximum)
{
    const int share = std::abs(std::clamp(amount, -maximum, maximum));
    const int goal = amount > 0 ? 2 * maximum : 0;
    return share ? std::clamp(((goal - 2 * value) * share / maximum + 2 * value) / 2, 0, maximum) : value;
}

void zovMakeBrightnessLut(uint8_t *table, int amount)
{
    applyStep(table, tableOf([&](int value) { return zovBrightnessBlend(value, amount); }), true);
}

template <int size>
static void lookUp(uint8_t *__restrict pixel, int count, const uint8_t *__restrict tables)
{
#pragma GCC unroll 4
    for (; count > 0; --count, pixel += size) {
        for (int k = 0; k < size; ++k)
            pixel[k] = tables[256 * k + pixel[k]];
    }
}

int zovApplyChannelLuts(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const uint8_t *tables)
{
    // Greys stay greys when all channels change alike.
    const bool alike = !memcmp(tables, tables + 256, 2 * 256);
    return editRows(
        source, target, region, alike ? Form::Values : Form::Color, [&](ZOV_BITMAP &bitmap, int x, int y, int count) {
            static const Table unchanged = identityTable();
            const Layout layout(bitmap);
            uint8_t ofBytes[4 * 256];
            if (layout.alpha >= 0)
                memcpy(ofBytes + 256 * layout.alpha, unchanged.data(), 256);
            memcpy(ofBytes + 256 * layout.red, tables, 256);
            memcpy(ofBytes + 256 * layout.green, tables + 256, 256);
            memcpy(ofBytes + 256 * layout.blue, tables + 512, 256);
            const auto run = layout.size == 1 ? lookUp<1> : layout.size == 3 ? lookUp<3> : lookUp<4>;
            run(pixelOf(bitmap, x, y), count, ofBytes);
        });
}

int zovApplyLutTable(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const uint8_t *table)
{
    return zovApplyChannelLuts(
        source, target, region, Tables<3>(tableOf([&](int value) { return table[value]; })).bytes);
}
