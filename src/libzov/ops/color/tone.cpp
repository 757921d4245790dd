// The adjustments that are a tone table.
#include "libzov/ops/color/tables.h"
#include "libzov/ops/operation.h"

using namespace ops;

template <typename Function>
static int mapValues(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const Function &entry)
{
    return zovApplyLutTable(source, target, region, tableOf(entry).data());
}

int zovAdjust(
    ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int brightness, int contrast, double gamma)
{
    if (!(gamma > 0))
        return ZOV_BAD_ARGUMENT;
    Table table = {};
    zovMakeAdjustLut(table.data(), brightness, contrast, gamma, true);
    return zovApplyLutTable(source, target, region, table.data());
}

int zovBrightness(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int offset)
{
    return zovAdjust(source, target, region, offset, 0, 1);
}

int zovContrast(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int contrast)
{
    return zovAdjust(source, target, region, 0, contrast, 1);
}

int zovGamma(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, double gamma)
{
    return zovAdjust(source, target, region, 0, 0, gamma);
}

int zovLevels(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int black, int white)
{
    Table table = {};
    zovLevelsLut(table.data(), black, white, 0, 255, 1, true);
    return zovApplyLutTable(source, target, region, table.data());
}

int zovLogLut(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region)
{
    return mapValues(source, target, region, [](int value) { return int(std::log2(value + 1) * 255 / 8); });
}

int zovNegate(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region)
{
    return mapValues(source, target, region, [](int value) { return 255 - value; });
}

int zovPosterize(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int levels)
{
    if (levels < 1)
        return ZOV_BAD_ARGUMENT;
    levels = std::min(levels, 256);
    return mapValues(source, target, region, [levels](int value) {
        // A value on the border between two bins belongs to the upper one.
        const int bin = ((value + 1) * levels - 1) / 256;
        return levels == 1 ? 255 : bin * 255 / (levels - 1);
    });
}

int zovSolarize(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int threshold)
{
    return mapValues(
        source, target, region, [threshold](int value) { return value > threshold ? 255 - value : value; });
}

int zovColorBalance(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const int *amounts)
{
    Tables<3> tables;
    for (int channel = 0; channel < 3; ++channel) {
        const int gain = std::clamp(amounts[channel], -255, 255 * 255);
        tables.set(channel, tableOf([gain](int value) { return value + gain * value / 255; }).data());
    }
    return zovApplyChannelLuts(source, target, region, tables.bytes);
}

int zovExposure(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int exposure)
{
    const ZOV_POINT points[] = { { 0, 0 }, { int(128 - exposure / 2.0), int(128 + exposure / 2.0) }, { 255, 255 } };
    Tables<3> tables;
    zovApplyCurveToLuts(points, 3, tables.bytes, true);
    return zovApplyChannelLuts(source, target, region, tables.bytes);
}

int zovConbright(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int amount)
{
    return mapValues(source, target, region, [amount](int value) { return zovBrightnessBlend(value, amount); });
}

int zovShadowHighlight(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int shadow, int highlight)
{
    const auto stretch
        = [](int cut) { return tableOf([cut](int value) { return (value - cut) * 255 / (255 - 2 * cut); }); };
    const Table dark = stretch(limitPercent(shadow) * 30 / 100), bright = stretch(limitPercent(highlight) * 50 / 100);
    return editColors(source, target, region, [&](Rgb color) {
        const int level = color.luminance();
        if (level >= 80 && level <= 176)
            return color;
        const Table &table = level < 80 ? dark : bright;
        return Rgb{ table[color.red], table[color.green], table[color.blue] };
    });
}
