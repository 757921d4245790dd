/*
 * Converts pixels from one ICC profile to another with Little CMS, and keeps the embedded profile
 * in step with the pixels. zovConvertIcc and zovConvertCmykByProfile choose the input profile, and
 * both end in convert, which transforms the rows and then replaces the ICC block. A colour map
 * goes the same way, as a bitmap of one row. zovFitProfileToPixels changes no pixels: it only
 * exchanges or removes a profile that no longer suits their type.
 */
#include "libzov/core/pixels/icc.h"

#include "libzov/core/guarded.h"
#include "libzov/core/parallel.h"
#include "libzov/core/zov.h"
#include "platform/trace.h"

#include <algorithm>
#include <cmath>
#include <lcms2.h>
#include <memory>
#include <vector>

using Profile = std::unique_ptr<void, cmsBool (*)(cmsHPROFILE)>;
using Transform = std::unique_ptr<void, void (*)(cmsHTRANSFORM)>;

// A pixel through a profile costs about this many simple operations.
constexpr int transformCost = 8;

static cmsHPROFILE createLabD65()
{
    // 6504 K is the temperature of D65. Little CMS would take D50 if it were given no white point.
    cmsCIExyY white;
    cmsWhitePointFromTemp(&white, 6504);
    return cmsCreateLab4Profile(&white);
}

static cmsHPROFILE createGray22()
{
    cmsToneCurve *curve = cmsBuildGamma(nullptr, 2.2);
    if (!curve)
        return nullptr;
    // The profile keeps a copy of the curve, so the curve is freed here whether or not there is a
    // profile.
    cmsHPROFILE profile = cmsCreateGrayProfile(cmsD50_xyY(), curve);
    cmsFreeToneCurve(curve);
    return profile;
}

// What sRGB is for colours, its tone curve is for greys.
static cmsHPROFILE createGreySrgb()
{
    // In the order g, a, b, c, d of type 4: (a * x + b) ^ g from d upwards, and c * x below it.
    const double parameters[] = { 2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045 };
    cmsToneCurve *curve = cmsBuildParametricToneCurve(nullptr, 4, parameters);
    if (!curve)
        return nullptr;
    cmsHPROFILE profile = cmsCreateGrayProfile(cmsD50_xyY(), curve);
    cmsFreeToneCurve(curve);
    return profile;
}

// The built-in names go first and anything else is a path, so a file that is called *srgb can't be
// reached by that name alone. The caller owns the handle and closes it with cmsCloseProfile.
void *zovOpenIccProfileByName(const char *name)
{
    static const struct {
        const char *name;
        cmsHPROFILE (*create)();
    } builtIn[] = {
        { "", cmsCreate_sRGBProfile },
        { "*srgb", cmsCreate_sRGBProfile },
        { "*LabD65", createLabD65 },
        { "*XYZ", cmsCreateXYZProfile },
        { "*Gray22", createGray22 },
        { "*null", cmsCreateNULLProfile },
    };
    for (const auto &profile : builtIn) {
        if (zovStrICmp(name ? name : "", profile.name) == 0)
            return profile.create();
    }
    return cmsOpenProfileFromFile(name, "r");
}

void *zovOpenIccProfileFromBlocks(const ZOV_METADATA_BLOCK *list)
{
    const ZOV_METADATA_BLOCK *block = zovFindIccBlock(list);
    return block && block->data && block->size > 0 ? cmsOpenProfileFromMem(block->data, block->size) : nullptr;
}

// The ordinary sRGB profile is one for RGB, which fits() would refuse for a grey bitmap. There the
// same name means a grey profile with the sRGB curve.
static cmsHPROFILE openProfileFor(const ZOV_BITMAP &bitmap, const char *name)
{
    const bool isSrgb = !name || !*name || zovStrICmp(name, "*srgb") == 0;
    return isSrgb && bitmap.type == ZOV_GREY ? createGreySrgb() : zovOpenIccProfileByName(name);
}

// Answers 0 for what can't be transformed: binary, colour maps, greys with other than 256 levels,
// and depths other than 8 and 16 bits.
static cmsUInt32Number pixelFormatOf(const ZOV_BITMAP &bitmap)
{
    static const struct {
        uint16_t type;
        cmsUInt32Number narrow, deep;
    } formats[] = {
        { ZOV_GREY, TYPE_GRAY_8, TYPE_GRAY_16 },
        { ZOV_RGB, TYPE_RGB_8, TYPE_RGB_16 },
        { ZOV_BGR, TYPE_BGR_8, TYPE_BGR_16 },
        { ZOV_RGBA, TYPE_RGBA_8, TYPE_RGBA_16 },
        { ZOV_ABGR, TYPE_ABGR_8, TYPE_ABGR_16 },
        { ZOV_BGRA, TYPE_BGRA_8, TYPE_BGRA_16 },
        { ZOV_ARGB, TYPE_ARGB_8, TYPE_ARGB_16 },
        { ZOV_CMYK, TYPE_CMYK_8, TYPE_CMYK_16 },
    };
    // Fewer levels of grey are indices, which a profile would misread.
    if (bitmap.type == ZOV_GREY && bitmap.colorsUsed != 256)
        return 0;
    for (const auto &format : formats) {
        if (format.type == bitmap.type)
            return bitmap.bitsPerComponent == 8 ? format.narrow : bitmap.bitsPerComponent == 16 ? format.deep : 0;
    }
    return 0;
}

static bool fits(const Profile &profile, const ZOV_BITMAP &bitmap, const char *role)
{
    // What is neither grey nor CMYK counts as RGB, including the row made from a colour map.
    const cmsColorSpaceSignature space = bitmap.type == ZOV_GREY ? cmsSigGrayData
        : bitmap.type == ZOV_CMYK                                ? cmsSigCmykData
                                                                 : cmsSigRgbData;
    if (cmsGetColorSpace(profile.get()) == space)
        return true;
    platform::trace("ICC: %s profile is not operating in proper color space\n", role);
    return false;
}

// The two bitmaps may be the same. Alpha is left alone.
static int transformPixels(
    const ZOV_BITMAP &from, const Profile &input, ZOV_BITMAP *to, const Profile &output, int blackPoint, int intent)
{
    if (!fits(input, from, "Input") || !fits(output, *to, "Output"))
        return ZOV_TYPE_NOT_SUPPORTED;
    // The intent is forced into the four of ICC, so 7 becomes 3. As cmsFLAGS_COPY_ALPHA isn't
    // given, extra channels of the output are not written.
    const Transform transform(cmsCreateTransform(input.get(), pixelFormatOf(from), output.get(), pixelFormatOf(*to),
                                  std::clamp(intent, 0, 3), blackPoint ? cmsFLAGS_BLACKPOINTCOMPENSATION : 0),
        cmsDeleteTransform);
    if (!transform)
        return ZOV_CODEC_FAILED;
    zovParallelRows(from.height, int64_t(from.width) * transformCost, [&](int first, int end) {
        for (int y = first; y < end; ++y)
            cmsDoTransform(transform.get(), zovRow(&from, y), zovRow(to, y), from.width);
    });
    return ZOV_OK;
}

// The first call only asks for the size and the second fills the buffer. An empty result means
// that the profile couldn't be saved.
static std::vector<uint8_t> bytesOf(const Profile &profile)
{
    cmsUInt32Number size = 0;
    if (!cmsSaveProfileToMem(profile.get(), nullptr, &size))
        return {};
    std::vector<uint8_t> bytes(size);
    return cmsSaveProfileToMem(profile.get(), bytes.data(), &size) ? bytes : std::vector<uint8_t>();
}

static int convert(
    const ZOV_BITMAP &from, const Profile &input, ZOV_BITMAP *to, const char *outputName, int blackPoint, int intent)
{
    const Profile output(openProfileFor(*to, outputName), cmsCloseProfile);
    if (!input || !output)
        return ZOV_CANNOT_OPEN;
    return zovGuarded([&]() -> int {
        // Made before any pixel changes, so running out of memory here does no harm to the bitmap.
        const std::vector<uint8_t> bytes = bytesOf(output);
        if (int status = transformPixels(from, input, to, output, blackPoint, intent))
            return status;
        // The old block goes even if there are no bytes for a new one, since it no longer
        // describes the pixels.
        zovRemoveMetadataBlocks(&to->metadata, ZOV_BLOCK_ICC);
        if (!bytes.empty())
            zovAppendMetadataBlock(&to->metadata, ZOV_BLOCK_ICC, bytes.data(), bytes.size());
        return ZOV_OK;
    });
}

static int convertColorMap(ZOV_BITMAP *bitmap, const Profile &input, const char *outputName, int blackPoint, int intent)
{
    uint8_t *const channels[] = { bitmap->colorMap->red, bitmap->colorMap->green, bitmap->colorMap->blue };
    ZovScopedBitmap colors;
    if (!zovAllocateBitmap(&colors, ZOV_RGB, 4, 256, 1))
        return ZOV_NO_MEMORY;
    // Converts all 256 entries, used or not, so colorsUsed doesn't matter.
    for (int i = 0; i < 256; ++i) {
        for (int channel = 0; channel < 3; ++channel)
            colors.data[3 * i + channel] = channels[channel][i];
    }
    // Lends the metadata to the row, so that convert replaces the ICC block in it. The second swap
    // gives it back after a failure too.
    std::swap(colors.metadata, bitmap->metadata);
    const int status = convert(colors, input, &colors, outputName, blackPoint, intent);
    std::swap(colors.metadata, bitmap->metadata);
    for (int i = 0; i < 256; ++i) {
        for (int channel = 0; channel < 3; ++channel)
            channels[channel][i] = colors.data[3 * i + channel];
    }
    return status;
}

int zovConvertIcc(
    ZOV_BITMAP *bitmap, const char *inputName, const char *outputName, int ignoreEmbedded, int blackPoint, int intent)
{
    const bool hasMap = bitmap->type == ZOV_COLORS && bitmap->colorMap;
    // Bitmaps without a fitting pixel format, such as binary or 16 greys, are left unchanged and
    // still count as success.
    if (!bitmap->data || (!hasMap && !pixelFormatOf(*bitmap)))
        return ZOV_OK;
    Profile input(ignoreEmbedded ? nullptr : zovOpenIccProfileFromBlocks(bitmap->metadata), cmsCloseProfile);
    // Reached when the embedded profile is to be ignored, is missing or can't be opened.
    if (!input)
        input.reset(openProfileFor(*bitmap, inputName));
    return hasMap ? convertColorMap(bitmap, input, outputName, blackPoint, intent)
                  : convert(*bitmap, input, bitmap, outputName, blackPoint, intent);
}

// Takes 17 points of the curve, encodes the light with the sRGB formula and compares the result
// with the point itself. A plain gamma of 2.2 fails at i = 1: 0.0625 gives about 0.0022, which
// encodes to 0.029 and is off by 0.034, more than the 0.0196 allowed.
static bool isUsualCurve(const cmsToneCurve *curve)
{
    constexpr double invisible = 5 / 255.0;
    for (int i = 0; i <= 16; ++i) {
        const double light = cmsEvalToneCurveFloat(curve, i / 16.0f);
        const double srgb = light <= 0.0031308 ? 12.92 * light : 1.055 * std::pow(light, 1 / 2.4) - 0.055;
        if (std::abs(srgb - i / 16.0) > invisible)
            return false;
    }
    return true;
}

static Profile profileWithCurve(cmsToneCurve *curve, bool isGrey)
{
    // D65 and the primaries of sRGB, because a grey profile has none to hand on. The curve stays
    // the caller's.
    const cmsCIExyY white = { 0.3127, 0.3290, 1 };
    const cmsCIExyYTRIPLE srgb = { { 0.64, 0.33, 1 }, { 0.30, 0.60, 1 }, { 0.15, 0.06, 1 } };
    cmsToneCurve *const curves[] = { curve, curve, curve };
    return Profile(isGrey ? cmsCreateGrayProfile(cmsD50_xyY(), curve) : cmsCreateRGBProfile(&white, &srgb, curves),
        cmsCloseProfile);
}

void zovFitProfileToPixels(ZOV_BITMAP *bitmap)
{
    const bool isGrey = bitmap->type == ZOV_GREY || bitmap->type == ZOV_BINARY;
    const Profile former(zovOpenIccProfileFromBlocks(bitmap->metadata), cmsCloseProfile);
    // A profile of the right kind stays as it is, whatever its curve.
    if (former && cmsGetColorSpace(former.get()) == (isGrey ? cmsSigGrayData : cmsSigRgbData))
        return;
    // Black and white are the same on every curve.
    const bool hasTones = former && bitmap->type != ZOV_BINARY && cmsGetPCS(former.get()) == cmsSigXYZData;
    // Grey pixels now mean a former profile for colours, hence the green curve, and the other way
    // round. The curve belongs to `former`: it must not be freed, nor used once that is closed.
    auto *curve = static_cast<cmsToneCurve *>(
        hasTones ? cmsReadTag(former.get(), isGrey ? cmsSigGreenTRCTag : cmsSigGrayTRCTag) : nullptr);
    std::vector<uint8_t> bytes;
    if (curve && !isUsualCurve(curve)) {
        if (const Profile fitting = profileWithCurve(curve, isGrey))
            bytes = bytesOf(fitting);
    }
    zovRemoveMetadataBlocks(&bitmap->metadata, ZOV_BLOCK_ICC);
    if (!bytes.empty())
        zovAppendMetadataBlock(&bitmap->metadata, ZOV_BLOCK_ICC, bytes.data(), bytes.size());
}

int zovConvertCmykByProfile(ZOV_BITMAP *bitmap, const char *assumed, int blackPoint, int intent)
{
    Profile input(zovOpenIccProfileFromBlocks(bitmap->metadata), cmsCloseProfile);
    if (!input && assumed)
        input.reset(zovOpenIccProfileByName(assumed));
    // Only the header is copied, as a pattern for the allocation. The pixels still belong to the
    // bitmap.
    ZOV_BITMAP model = *bitmap;
    model.type = ZOV_RGB;
    ZovScopedBitmap rgb;
    if (int status = zovAllocateBitmapLike(&rgb, &model, model.width, model.height))
        return status;
    if (int status = convert(*bitmap, input, &rgb, nullptr, blackPoint, intent))
        return status;
    // Comes after all that can fail, so until here the CMYK pixels are untouched.
    zovDeliverBitmap(&rgb, bitmap, nullptr);
    return ZOV_OK;
}
