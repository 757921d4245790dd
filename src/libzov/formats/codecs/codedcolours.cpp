/*
 * Turns colours that a file names by code points or by plain numbers into an ICC profile for the
 * load, and brings PQ and HLG samples down to 8 bits. Both kinds of description end in the static
 * addProfile, which builds the profile with Little CMS and adds it as a metadata block.
 * ZovRangeMapper works apart from that: its constructor fills tables once, and mapPixels then only
 * looks samples up. It applies the curve of sRGB but leaves the primaries as they are, which
 * agrees with the profile that the code points of PQ and HLG get here.
 */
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
    // In the order of Little CMS type 4: g, a, b, c and d. From d upwards the curve is (a * x +
    // b)^g, below it c * x.
    const cmsFloat64Number srgb[] = { 2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045 };
    return gamma > 0 ? cmsBuildGamma(nullptr, gamma) : cmsBuildParametricToneCurve(nullptr, 4, srgb);
}

static void addProfile(ZOV_LOAD_CONTEXT *ctx, const Primaries &chosen, double gamma, bool isGrey)
{
    if (!zovLoadWantsBlock(ctx, ZOV_BLOCK_ICC))
        return;
    // One curve serves all three channels. It stands before the profile and so is freed after it.
    // Where it cannot be made, no profile is tried.
    const std::unique_ptr<cmsToneCurve, void (*)(cmsToneCurve *)> curve(makeCurve(gamma), cmsFreeToneCurve);
    cmsToneCurve *const curves[] = { curve.get(), curve.get(), curve.get() };
    const std::unique_ptr<void, cmsBool (*)(cmsHPROFILE)> profile(!curve ? nullptr
            : isGrey ? cmsCreateGrayProfile(&chosen.white, curve.get())
                     : cmsCreateRGBProfile(&chosen.white, &chosen.colours, curves),
        cmsCloseProfile);
    if (!profile)
        return;
    if (const std::unique_ptr<cmsMLU, void (*)(cmsMLU *)> name(cmsMLUalloc(nullptr, 1), cmsMLUfree); name) {
        cmsMLUsetASCII(name.get(), "en", "US", chosen.name);
        cmsWriteTag(profile.get(), cmsSigProfileDescriptionTag, name.get());
    }
    cmsUInt32Number size = 0;
    // The first call gets no memory and only tells the size; the second fills a buffer of that
    // size. If either fails, the load goes on without a profile.
    if (!cmsSaveProfileToMem(profile.get(), nullptr, &size))
        return;
    std::vector<uint8_t> bytes(size);
    if (cmsSaveProfileToMem(profile.get(), bytes.data(), &size))
        zovAddMetadataBlock(ctx, ZOV_BLOCK_ICC, bytes.data(), size);
}

void ZovCodedColours::addProfile(ZOV_LOAD_CONTEXT *ctx) const
{
    const auto found = std::find_if(std::begin(knownPrimaries), std::end(knownPrimaries),
        [this](const Primaries &known) { return known.code == primaries; });
    const double gamma = gammaOf(transfer);
    const bool isKnown = found != std::end(knownPrimaries);
    // Unlisted primaries with transfer 4 give those of BT.709 with a gamma of 2.2; unlisted
    // primaries with a transfer outside gammaOf's list give no profile at all. The :: is needed
    // because the method hides the static function of the same name.
    if (isKnown || gamma > 0)
        ::addProfile(ctx, isKnown ? *found : usualPrimaries, gamma, false);
}

void zovAddColourProfile(ZOV_LOAD_CONTEXT *ctx, const double (&places)[4][2], double gamma, bool isGrey)
{
    const auto placeOf = [&places](int i) { return cmsCIExyY{ places[i][0], places[i][1], 1 }; };
    addProfile(ctx, { 0, "Colours of the file", placeOf(0), { placeOf(1), placeOf(2), placeOf(3) } }, gamma, isGrey);
}

// In cd/m²
static double pqLight(double signal)
{
    // Signal 1 makes both 1 - c1 and c2 - c3 0.1640625, hence 10000. Near signal 0 the power falls
    // below c1, and without the max a negative base would give NaN.
    const double m1 = 0.1593017578125, m2 = 78.84375, c1 = 0.8359375, c2 = 18.8515625, c3 = 18.6875;
    const double power = std::pow(signal, 1 / m2);
    return 10000 * std::pow(std::max(power - c1, 0.0) / (c2 - c3 * power), 1 / m1);
}

// 1 is the brightest that the camera can tell.
static double hlgSceneLight(double signal)
{
    const double a = 0.17883277, b = 0.28466892, c = 0.55991073;
    // The two branches meet at signal 0.5 with 1/12, and signal 1 gives 1.
    return signal <= 0.5 ? signal * signal / 3 : (std::exp((signal - c) / a) + b) / 12;
}

constexpr int steps = 65535;

static int stepOf(float value)
{
    // Light above white is clipped to the last step, so the result fits tables of steps + 1
    // entries. The value must not be negative.
    return int(std::min(value, 1.0f) * steps + 0.5f);
}

ZovRangeMapper::ZovRangeMapper(const ZovCodedColours &colours)
    : light(steps + 1)
    , levelOfLight(steps + 1)
{
    constexpr double white = 203, hlgScreen = 1000, hlgSystemGamma = 1.2;
    const bool isHlg = colours.transfer == 18;
    if (isHlg)
        gains.resize(steps + 1);
    for (int i = 0; i <= steps; ++i) {
        const double value = double(i) / steps;
        // Light 1 is white. A PQ signal of about 0.58 is 203 cd/m² and gives 1. A grey HLG signal
        // of 0.75 gives scene light 0.265, whose gain of about 3.78 brings it to 1 as well.
        light[i] = float(isHlg ? hlgSceneLight(value) : pqLight(value) / white);
        if (isHlg)
            gains[i] = float(hlgScreen / white * std::pow(value, hlgSystemGamma - 1));
        const double level = value <= 0.0031308 ? 12.92 * value : 1.055 * std::pow(value, 1 / 2.4) - 0.055;
        levelOfLight[i] = uint8_t(level * 255 + 0.5);
    }
}

void ZovRangeMapper::mapPixels(const uint16_t *samples, size_t pixels, int channels, uint8_t *levels) const
{
    for (size_t i = 0; i < pixels; ++i, samples += channels, levels += channels) {
        const float red = light[samples[0]], green = light[samples[1]], blue = light[samples[2]];
        // The system gamma is one of the luminance: a gamma of each channel would strengthen the colours.
        const float gain = gains.empty() ? 1 : gains[stepOf(0.2627f * red + 0.6780f * green + 0.0593f * blue)];
        levels[0] = levelOfLight[stepOf(red * gain)];
        levels[1] = levelOfLight[stepOf(green * gain)];
        levels[2] = levelOfLight[stepOf(blue * gain)];
        if (channels == 4)
            levels[3] = uint8_t(samples[3] >> 8);
    }
}
