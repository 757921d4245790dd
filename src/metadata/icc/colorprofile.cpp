/*
 * Sends a coarse grid of colours through an embedded profile into sRGB with Little CMS, and takes
 * the profile as needed at the first visible shift. Removal relies on that answer and first
 * converts the pixels where it is yes.
 */
#include "metadata/icc/colorprofile.h"

#include "libzov/core/zov.h"

#include <cstdlib>
#include <lcms2.h>
#include <memory>

using Profile = std::unique_ptr<void, cmsBool (*)(cmsHPROFILE)>;

static bool changesColor(cmsHTRANSFORM toSrgb, int red, int green, int blue)
{
    // Profiles that mean sRGB differ a little, above all in the dark.
    constexpr int invisible = 5;
    // A grey transform reads just the first of these bytes, so the grey caller passes one level
    // three times.
    const uint8_t color[] = { uint8_t(red), uint8_t(green), uint8_t(blue) };
    uint8_t srgb[3];
    cmsDoTransform(toSrgb, color, srgb, 1);
    return std::abs(srgb[0] - red) > invisible || std::abs(srgb[1] - green) > invisible
        || std::abs(srgb[2] - blue) > invisible;
}

bool colorsNeedProfile(const ZOV_METADATA_BLOCK *blocks)
{
    const Profile own(zovOpenIccProfileFromBlocks(blocks), cmsCloseProfile);
    if (!own)
        return false;
    const bool isGrey = cmsGetColorSpace(own.get()) == cmsSigGrayData;
    // CMYK, Lab and other colour spaces can't be tested with RGB triples, so they count as needing
    // their profile.
    if (!isGrey && cmsGetColorSpace(own.get()) != cmsSigRgbData)
        return true;
    const Profile srgb(cmsCreate_sRGBProfile(), cmsCloseProfile);
    const std::unique_ptr<void, void (*)(cmsHTRANSFORM)> toSrgb(
        cmsCreateTransform(
            own.get(), isGrey ? TYPE_GRAY_8 : TYPE_RGB_8, srgb.get(), TYPE_RGB_8, INTENT_RELATIVE_COLORIMETRIC, 0),
        cmsDeleteTransform);
    if (!toSrgb)
        return false;
    // Gives 0, 51, 102, 153, 204 and 255 per channel: at most 216 colours for RGB, 6 for grey.
    constexpr int step = 51;
    for (int red = 0; red <= 255; red += step) {
        if (isGrey && changesColor(toSrgb.get(), red, red, red))
            return true;
        for (int green = 0; green <= 255 && !isGrey; green += step) {
            for (int blue = 0; blue <= 255; blue += step) {
                if (changesColor(toSrgb.get(), red, green, blue))
                    return true;
            }
        }
    }
    return false;
}

void removeColorProfile(ZOV_BITMAP *picture)
{
    // When a needed conversion fails the blocks stay, because the pixels still depend on them.
    if (!colorsNeedProfile(picture->metadata) || zovConvertIcc(picture, nullptr, nullptr, 0, 0, 0) == ZOV_OK)
        zovRemoveMetadataBlocks(&picture->metadata, ZOV_BLOCK_ICC);
}
