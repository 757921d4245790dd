// Effects that are a few other operations in a row.
#include "libzov/ops/operation.h"

using namespace ops;

// Builds each effect as a short row of calls to other operations, most of them as steps that take
// a picture, change it in place and return a status, where 0 means success. The public functions
// name their steps in a list and hand it to runSteps with the source, the target and the pixel
// form that the steps need. The order in the list matters, because a step works on what the one
// before it left. The two blooms go without runSteps: they blur a separate image first and then
// lay it over the untouched source.
static int negate(ZOV_BITMAP *picture)
{
    return zovNegate(picture, nullptr, nullptr);
}

static Step colorize(int hue, int lightness, int saturation)
{
    // Captures by value, because the returned step runs after this function and its parameters are
    // gone.
    return [=](ZOV_BITMAP *picture) { return zovColorize(picture, nullptr, nullptr, hue, lightness, saturation); };
}

static Step blur(int radius)
{
    return [=](ZOV_BITMAP *picture) { return zovStackBlur(picture, nullptr, radius); };
}

int zovBloom(ZOV_BITMAP *source, ZOV_BITMAP *target, int radius, int opacity)
{
    // The glow is a brightened copy, blurred in place. The target isn't passed on until the final
    // blend, so a failure in either earlier call returns before it is written.
    Image glow;
    if (int status = zovAdjust(source, &glow, nullptr, 0, 60, 1))
        return status;
    if (int status = zovStackBlur(&glow, nullptr, radius))
        return status;
    return zovBlendLayer(source, target, &glow, opacity, ZOV_BLEND_OVERLAY);
}

int zovBloomBlend(ZOV_BITMAP *source, ZOV_BITMAP *target, int mode, int radius, int opacity)
{
    Image glow;
    if (int status = zovStackBlur(source, &glow, radius))
        return status;
    return zovBlendLayer(source, target, &glow, opacity, mode);
}

int zovStamp(ZOV_BITMAP *source, ZOV_BITMAP *target, int radius)
{
    const auto threshold = [](ZOV_BITMAP *picture) {
        return editColors(picture, nullptr, nullptr, [](Rgb color) {
            // A grey of 127 adds up to 381 and turns black, one of 128 adds up to 384 and turns
            // white.
            return color.sum() > 381 ? Rgb{ 255, 255, 255 } : Rgb{};
        });
    };
    // The blur has to come first: it rounds off small detail, and the threshold then leaves pure
    // black and white. The other way round, the blur would bring greys back.
    return runSteps(source, target, Form::Values, { blur(radius), threshold });
}

int zovThermal(ZOV_BITMAP *source, ZOV_BITMAP *target, int radius)
{
    // Shared by the steps below through their reference captures. makeGlow fills it and leaves the
    // picture alone, so it must stand before addGlow in the list. Running addGlow twice lays the
    // same glow over the picture again, for a stronger effect.
    Image glow;
    const auto makeGlow = [&](ZOV_BITMAP *picture) { return zovStackBlur(picture, &glow, radius); };
    const auto addGlow
        = [&](ZOV_BITMAP *picture) { return zovBlendLayer(picture, nullptr, &glow, 100, ZOV_BLEND_OVERLAY); };
    return runSteps(source, target, Form::Color, { colorize(200, 3, 33), negate, makeGlow, addGlow, addGlow });
}

int zovCharcoal(ZOV_BITMAP *source, ZOV_BITMAP *target)
{
    const auto makeGrey = [](ZOV_BITMAP *picture) {
        // A picture without alpha goes through the change of colour depth. One with alpha keeps
        // its pixels and gets its luminance written into all three colours instead.
        if (!hasAlpha(*picture))
            return zovChangeColorDepth(picture, nullptr, ZOV_TO_256_GREYS);
        return editColors(picture, nullptr, nullptr, [](Rgb color) {
            return Rgb{ color.luminance(), color.luminance(), color.luminance() };
        });
    };
    const auto findEdges = [](ZOV_BITMAP *picture) { return zovEdgeDetect5x5(picture, nullptr); };
    return runSteps(source, target, Form::Values, { makeGrey, findEdges, negate });
}

static Rgb posterColor(Rgb color, int, int y)
{
    // Four bands by brightness: sums below 154 are dark blue, 154 to 459 red, 460 to 612 striped,
    // and above that cream. In the striped band the row decides: a sum of 500 gives blue-grey in
    // row 4 and cream in row 5.
    if (color.sum() < 460)
        return color.sum() < 154 ? Rgb{ 0, 51, 76 } : Rgb{ 217, 26, 33 };
    return color.sum() > 612 || y % 2 ? Rgb{ 252, 227, 166 } : Rgb{ 112, 150, 158 };
}

int zovHope(ZOV_BITMAP *source, ZOV_BITMAP *target)
{
    const auto makeGrey = [](ZOV_BITMAP *picture) { return zovDesaturate(picture, nullptr, nullptr); };
    const auto paint
        = [](ZOV_BITMAP *picture) { return editPixels(picture, nullptr, nullptr, Form::Color, &posterColor); };
    return runSteps(source, target, Form::Color, { makeGrey, blur(2), paint });
}

int zovMars(ZOV_BITMAP *source, ZOV_BITMAP *target)
{
    // Negating after the colouring would turn the red of hue 0 into its opposite.
    return runSteps(source, target, Form::Color, { negate, colorize(0, 0, 70) });
}

int zovNightVision(ZOV_BITMAP *source, ZOV_BITMAP *target, bool noise, double power, double radius)
{
    // A power of 0.01 or less leaves the vignette out. The step then returns 0, which counts as
    // success, so the chain goes on; addNoise does the same without noise.
    const bool darkens = power > 0.01;
    const auto addNoise
        = [&](ZOV_BITMAP *picture) { return noise ? zovAddNoiseUniform(picture, nullptr, nullptr, 80) : 0; };
    const auto darken = [&](ZOV_BITMAP *picture) {
        return darkens ? zovVignette(picture, nullptr, power, radius, 0, 0, nullptr) : 0;
    };
    return runSteps(source, target, Form::Color, { addNoise, colorize(130, -20, 30), darken });
}

static int cropToPrint(ZOV_BITMAP *picture)
{
    // Tries the full width first. A picture of 600 by 800 keeps 600 columns and 624 rows, starting
    // at row 88. At 800 by 600 the 832 rows don't fit, so the height leads: 600 rows and 624
    // columns, starting at column 88.
    int width = picture->width, height = int(width * 1.04);
    if (height > picture->height) {
        height = picture->height;
        width = int(height * 1.04);
    }
    const ZOV_RECT print = { (picture->width - width) / 2, (picture->height - height) / 2, width, height };
    return zovCrop(picture, nullptr, &print);
}

static int washWithSepia(ZOV_BITMAP *picture)
{
    // The sepia goes into an image of its own, so that the picture still has its colours for the
    // blend.
    Image brown;
    if (int status = zovSepia(picture, &brown, nullptr, 100))
        return status;
    return zovBlendBitmap(&brown, nullptr, picture, 0, 0, 120, false);
}

// White all around, and a wide strip of it below.
static int addPrintMargins(ZOV_BITMAP *picture)
{
    // Taken before the first resize, which changes the picture's height. With 600 rows the margin
    // is 60: the first call makes 660 rows of it, the second adds 3 * 60 and ends at 840.
    const int margin = picture->height / 10;
    if (int status = zovResizeCanvas(
            picture, nullptr, picture->width + picture->width / 10, picture->height + margin, opaqueWhite, 4))
        return status;
    return zovResizeCanvas(picture, nullptr, picture->width, picture->height + 3 * margin, opaqueWhite, 1);
}

int zovOldCamera(ZOV_BITMAP *source, ZOV_BITMAP *target, double power, bool sepia, bool shadow)
{
    static const int greenCast[] = { -20, 0, -20 };
    const auto tint = [&](ZOV_BITMAP *picture) { return zovColorBalance(picture, nullptr, nullptr, greenCast); };
    const auto fade = [&](ZOV_BITMAP *picture) {
        return sepia ? washWithSepia(picture) : zovAdjustHls(picture, nullptr, nullptr, 0, 0, -20);
    };
    const auto soften = [&](ZOV_BITMAP *picture) { return zovGaussianBlur(picture, nullptr, nullptr, 3); };
    const auto darken
        = [&](ZOV_BITMAP *picture) { return zovVignette(picture, nullptr, power * 4, 1.4, 0, 0, nullptr); };
    const auto addShadow
        = [&](ZOV_BITMAP *picture) { return shadow ? zovDrops(picture, nullptr, nullptr, 4, 2, 0) : 0; };
    // Cropping comes first so that the vignette fits the print and not the whole photo. The
    // margins follow the darkening, which would otherwise grey their white, and the shadow comes
    // last so that it belongs to the print with its margins.
    return runSteps(
        source, target, Form::Color, { cropToPrint, tint, fade, soften, darken, addPrintMargins, addShadow });
}
