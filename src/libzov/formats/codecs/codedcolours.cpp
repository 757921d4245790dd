#include "libzov/formats/codecs/codedcolours.h"

#include "libzov/core/reader.h"

#include <algorithm>
#include <cmath>
#include <lcms2.h>
#include <memory>

namespace {

struct Primaries {
    int code;
    const char *name;
    cmsCIExyY white;
    cmsCIExyYTRIPLE colours;
};

} // namespace

static const cmsCIExyY d65 = { 0.3127, 0.3290, 1 };
static const Primaries knownPrimaries[] = {
    { 5, "BT.470 BG", d65, { { 0.64, 0.33, 1 }, { 0.29, 0.60, 1 }, { 0.15, 0.06, 1 } } },
    { 6, "BT.601", d65, { { 0.630, 0.340, 1 }, { 0.310, 0.595, 1 }, { 0.155, 0.070, 1 } } },
    { 7, "BT.601", d65, { { 0.630, 0.340, 1 }, { 0.310, 0.595, 1 }, { 0.155, 0.070, 1 } } },
    { 9, "BT.2020", d65, { { 0.708, 0.292, 1 }, { 0.170, 0.797, 1 }, { 0.131, 0.046, 1 } } },
    { 11, "DCI P3", { 0.314, 0.351, 1 }, { { 0.680, 0.320, 1 }, { 0.265, 0.690, 1 }, { 0.150, 0.060, 1 } } },
    { 12, "Display P3", d65, { { 0.680, 0.320, 1 }, { 0.265, 0.690, 1 }, { 0.150, 0.060, 1 } } },
};
static const Primaries usualPrimaries
    = { 1, "BT.709", d65, { { 0.64, 0.33, 1 }, { 0.30, 0.60, 1 }, { 0.15, 0.06, 1 } } };

// The curve of films is shown like that of sRGB, as every screen does. 0 stands for it.
static double gammaOf(int transfer)
{
    return transfer == 4 ? 2.2 : transfer == 5 ? 2.8 : transfer == 8 ? 1 : 0;
}

static cmsToneCurve *makeCurve(double gamma)
{
    const cmsFloat64Number srgb[] = { 2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045 };
    return gamma > 0 ? cmsBuildGamma(nullptr, gamma) : cmsBuildParametricToneCurve(nullptr, 4, srgb);
}

void ZovCodedColours::addProfile(ZOV_LOAD_CONTEXT *ctx) const
{
    const auto found = std::find_if(std::begin(knownPrimaries), std::end(knownPrimaries),
        [this](const Primaries &known) { return known.code == primaries; });
    const double gamma = gammaOf(transfer);
    if ((found == std::end(knownPrimaries) && gamma == 0) || !zovLoadWantsBlock(ctx, ZOV_BLOCK_ICC))
        return;
    const Primaries &chosen = found == std::end(knownPrimaries) ? usualPrimaries : *found;
    const std::unique_ptr<cmsToneCurve, void (*)(cmsToneCurve *)> curve(makeCurve(gamma), cmsFreeToneCurve);
    cmsToneCurve *const curves[] = { curve.get(), curve.get(), curve.get() };
    const std::unique_ptr<void, cmsBool (*)(cmsHPROFILE)> profile(
        curve ? cmsCreateRGBProfile(&chosen.white, &chosen.colours, curves) : nullptr, cmsCloseProfile);
    if (!profile)
        return;
    if (const std::unique_ptr<cmsMLU, void (*)(cmsMLU *)> name(cmsMLUalloc(nullptr, 1), cmsMLUfree); name) {
        cmsMLUsetASCII(name.get(), "en", "US", chosen.name);
        cmsWriteTag(profile.get(), cmsSigProfileDescriptionTag, name.get());
    }
    cmsUInt32Number size = 0;
    if (!cmsSaveProfileToMem(profile.get(), nullptr, &size))
        return;
    std::vector<uint8_t> bytes(size);
    if (cmsSaveProfileToMem(profile.get(), bytes.data(), &size))
        zovAddMetadataBlock(ctx, ZOV_BLOCK_ICC, bytes.data(), size);
}

// In cd/m²
static double pqLight(double signal)
{
    const double m1 = 0.1593017578125, m2 = 78.84375, c1 = 0.8359375, c2 = 18.8515625, c3 = 18.6875;
    const double power = std::pow(signal, 1 / m2);
    return 10000 * std::pow(std::max(power - c1, 0.0) / (c2 - c3 * power), 1 / m1);
}

// On a screen of 1000 cd/m²
static double hlgLight(double signal)
{
    const double a = 0.17883277, b = 0.28466892, c = 0.55991073;
    const double scene = signal <= 0.5 ? signal * signal / 3 : (std::exp((signal - c) / a) + b) / 12;
    return 1000 * std::pow(scene, 1.2);
}

std::vector<uint8_t> ZovCodedColours::ordinaryLevels() const
{
    constexpr double white = 203;
    std::vector<uint8_t> levels(65536);
    for (size_t i = 0; i < levels.size(); ++i) {
        const double signal = double(i) / 65535;
        const double light = std::min((transfer == 16 ? pqLight(signal) : hlgLight(signal)) / white, 1.0);
        const double level = light <= 0.0031308 ? 12.92 * light : 1.055 * std::pow(light, 1 / 2.4) - 0.055;
        levels[i] = uint8_t(level * 255 + 0.5);
    }
    return levels;
}
