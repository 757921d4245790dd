/*
 * Maps the names of image operations to calls into the library, so that a command can pick one by
 * text and pass it a plain list of numbers. findOperation searches a table that allOperations
 * builds once, and the row found carries both the names of its numbers and the call itself. Small
 * adapters turn the numbers into colours, rectangles, filters or integer arrays where the library
 * wants more than scalars. The count of numbers has to be checked before a row is run, since the
 * calls index the list directly.
 */
#include "tests/drivers/zt/operations.h"

#include "libzov/ops/zovops.h"

#include <algorithm>

namespace {

// An opaque colour from three of the numbers.
struct Color {
    // Takes three numbers in a row from the index given, so Color(n, 2) reads n[2], n[3] and n[4].
    // The step through int matters: a floating value outside the range of a byte has no defined
    // conversion to one, while an int wraps, so 300 gives 44 and -20 gives 236.
    Color(const Numbers &n, int first)
        : bytes{ uint8_t(int(n[first])), uint8_t(int(n[first + 1])), uint8_t(int(n[first + 2])), 255 }
    {
    }
    // Lets a temporary Color stand where the library wants a pointer to four bytes. The pointer
    // goes into the object itself, so it is good until the end of the full expression, which
    // covers the call but nothing after it. Don't keep it in a variable.
    operator const uint8_t *() const { return bytes; }

    // Red, green and blue in the order of the numbers, then the alpha.
    uint8_t bytes[4];
};

} // namespace

// The background colour for the rotating and deskewing rows, which have no colour among their
// numbers.
static const uint8_t white[] = { 255, 255, 255, 255 };

static std::vector<int> integers(const Numbers &n)
{
    // The braces hold two iterators, which can't become ints, so this picks the constructor that
    // copies a range and not the one that lists elements.
    return { n.begin(), n.end() };
}

// Gives a target to an operation that only works in place.
template <typename Function>
static int inPlace(ZOV_BITMAP *source, ZOV_BITMAP *target, Function operation)
{
    // Without a target the source itself is changed, and a failure halfway leaves it in whatever
    // state the operation reached.
    if (!target)
        return operation(source);
    // The work is done on a clone, so the source keeps its pixels. That also lets zovBlendBitmap
    // read the source while it writes to the clone. The scoped bitmap frees the clone on the early
    // returns.
    ZovScopedBitmap copy;
    if (int status = zovCloneBitmap(source, &copy))
        return status;
    // Returning here keeps a half-finished result away from the target, which is written only
    // after the operation has succeeded.
    if (int status = operation(&copy))
        return status;
    // Hands the finished clone over to the target. The source goes along as the bitmap that the
    // result was made from.
    zovDeliverBitmap(&copy, source, target);
    return 0;
}

// The numbers are x, y, width and height, so the third and fourth are sizes and not the opposite
// corner. With 3 2 200 150 the cut starts at column 3 and row 2 and is 200 wide and 150 high.
static int crop(ZOV_BITMAP *source, ZOV_BITMAP *target, const Numbers &n)
{
    // The casts are needed because braces refuse to narrow a floating value to int. They cut off
    // fractions.
    const ZOV_RECT rect = { int(n[0]), int(n[1]), int(n[2]), int(n[3]) };
    return zovCrop(source, target, &rect);
}

// Expects eleven numbers: nine weights at 0 to 8, the divisor at 9 and the bias at 10. The names
// in the table's row must keep this order.
static int userFilter(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const Numbers &n)
{
    // The weights start as zeros and are filled in by the next statement, since they come as a run
    // of numbers and the other members one by one.
    ZOV_USER_FILTER filter = { 3, {}, short(n[9]), short(n[10]) };
    // Copies the first nine numbers alone, which leaves out the divisor and the bias that follow
    // them in the same list.
    std::copy_n(n.begin(), 9, filter.weights);
    return zovUserFilter(source, target, region, &filter);
}

// Source, target, region and numbers are s, t, r and n.
#define CALL(expression)                                                                                               \
    [](ZOV_BITMAP *s, ZOV_BITMAP *t, [[maybe_unused]] const ZOV_RECT *r, [[maybe_unused]] const Numbers &n) {          \
        return expression;                                                                                             \
    }

// The driver has checked that there is a number for every name in the second column. Operations that
// take a second picture get the source for it.
const std::vector<Operation> &allOperations()
{
    // A row holds the name to search for, the names of its numbers, a sample set of numbers in the
    // same order, and the call. When a row changes, the highest index that its call reads,
    // including the two after the start of a Color, must stay below the count of names. Separate
    // the names by one space and leave none at the end, because the spaces are counted. Numbers
    // passed without a cast convert to the type of the library's parameter, so a fraction survives
    // only where that type is a floating one. A call that doesn't mention r ignores the region.
    static const std::vector<Operation> operations = {
        { "zovResize", "width height method", { 90, 60, 8 }, CALL(zovResize(s, t, n[0], n[1], n[2])) },
        { "zovChangeColorDepth", "mode dithering", { 13, 5 }, CALL(zovChangeColorDepth(s, t, n[0], n[1])) },
        { "zovResizeFit", "width height flags method", { 90, 90, 3, 0 },
            CALL(zovResizeFit(s, t, n[0], n[1], n[2], n[3])) },
        { "zovResizeInLinearLight", "width height method", { 20, 15, 0 },
            CALL(zovResizeInLinearLight(s, t, n[0], n[1], n[2])) },
        { "zovCrop", "x y width height", { 3, 2, 200, 150 }, CALL(crop(s, t, n)) },
        { "zovAutoCrop", "tolerance sides", { 60, 15 }, CALL(zovAutoCrop(s, t, nullptr, n[0], n[1])) },
        { "zovAutoCropAll", "tolerance", { 60 }, CALL(zovAutoCropAll(s, t, nullptr, n[0])) },
        { "zovZealousCrop", "tolerance", { 60 }, CALL(zovZealousCrop(s, t, nullptr, n[0])) },
        { "zovResizeCanvas", "width height red green blue position", { 400, 40, 250, 140, 20, 4 },
            CALL(zovResizeCanvas(s, t, n[0], n[1], Color(n, 2), n[5])) },
        { "zovPasteBeside", "side", { 1 }, CALL(zovPasteBeside(s, t, s, n[0])) },
        { "zovFillRect", "red green blue", { 250, 140, 20 }, CALL(zovFillRect(s, t, r, Color(n, 0))) },
        { "zovRotate", "degrees", { 90 }, CALL(zovRotate(s, t, n[0], white)) },
        { "zovRotateAngleSimple", "degrees", { 180 }, CALL(zovRotateAngleSimple(s, t, n[0], white)) },
        { "zovRotateAngleGeneric", "degrees", { 20 }, CALL(zovRotateAngleGeneric(s, t, n[0], white)) },
        { "zovRotateAngle", "degrees", { 110 }, CALL(zovRotateAngle(s, t, n[0], white)) },
        { "zovFlipHorizontal", "", {}, CALL(zovFlipHorizontal(s, t, r)) },
        { "zovFlipVertical", "", {}, CALL(zovFlipVertical(s, t, r)) },
        { "zovAutoDeskew", "threshold smooth", { 0.4, 1 }, CALL(zovAutoDeskew(s, t, n[0], n[1], white)) },
        { "zovDeskew", "threshold", { 0.4 }, CALL(zovDeskew(s, t, n[0], white)) },
        { "zovDeskewExtremes", "", {}, CALL(zovDeskewExtremes(s, t, r, white)) },
        { "zovFlattenAlpha", "red green blue", { 250, 140, 20 }, CALL(zovFlattenAlpha(s, t, Color(n, 0))) },
        { "zovRemoveAlpha", "", {}, CALL(zovRemoveAlpha(s, t)) },
        { "zovAddAlpha", "alpha", { 128 }, CALL(zovAddAlpha(s, t, n[0])) },
        { "zovClearTransparentPixels", "", {}, CALL(zovClearTransparentPixels(s, t)) },
        { "zovBlendBitmap", "x y opacity useAlpha", { -5, 9, 160, 1 },
            CALL(inPlace(s, t, [&](ZOV_BITMAP *b) { return zovBlendBitmap(s, r, b, n[0], n[1], n[2], n[3]); })) },
        { "zovBlendLayer", "opacity mode", { 80, 0 }, CALL(zovBlendLayer(s, t, s, n[0], n[1])) },
        { "zovApplyMask", "strength red green blue stretch blur toAlpha", { 100, 250, 140, 20, 1, 1, 0 },
            CALL(zovApplyMask(s, t, s, n[0], Color(n, 1), n[4], n[5], n[6])) },
        { "zovBrightness", "offset", { 50 }, CALL(zovBrightness(s, t, r, n[0])) },
        { "zovContrast", "contrast", { 50 }, CALL(zovContrast(s, t, r, n[0])) },
        { "zovGamma", "gamma", { 2 }, CALL(zovGamma(s, t, r, n[0])) },
        { "zovAdjust", "brightness contrast gamma", { 20, 30, 1.4 }, CALL(zovAdjust(s, t, r, n[0], n[1], n[2])) },
        { "zovLevels", "black white", { 40, 200 }, CALL(zovLevels(s, t, r, n[0], n[1])) },
        { "zovLogLut", "", {}, CALL(zovLogLut(s, t, r)) },
        { "zovNegate", "", {}, CALL(zovNegate(s, t, r)) },
        { "zovPosterize", "levels", { 4 }, CALL(zovPosterize(s, t, r, n[0])) },
        { "zovSolarize", "threshold", { 128 }, CALL(zovSolarize(s, t, r, n[0])) },
        { "zovColorBalance", "red green blue", { 80, 0, -80 }, CALL(zovColorBalance(s, t, r, integers(n).data())) },
        { "zovExposure", "exposure", { 70 }, CALL(zovExposure(s, t, r, n[0])) },
        { "zovConbright", "amount", { 80 }, CALL(zovConbright(s, t, r, n[0])) },
        { "zovShadowHighlight", "shadow highlight", { -60, -20 }, CALL(zovShadowHighlight(s, t, r, n[0], n[1])) },
        { "zovAutoContrast", "", {}, CALL(zovAutoContrast(s, t, r)) },
        { "zovAutoLevels", "", {}, CALL(zovAutoLevels(s, t, r)) },
        { "zovNormalize", "", {}, CALL(zovNormalize(s, t, r)) },
        { "zovEqualize", "", {}, CALL(zovEqualize(s, t, r)) },
        { "zovAlignHistogram", "black white level", { 5, 5, 0.7 }, CALL(zovAlignHistogram(s, t, n[0], n[1], n[2])) },
        { "zovNormalizeHistogram", "black white expansion", { 5, 5, 50 },
            CALL(zovNormalizeHistogram(s, t, n[0], n[1], n[2])) },
        { "zovAutoWhiteBalance", "strength", { 0.02 }, CALL(zovAutoWhiteBalance(s, t, r, n[0])) },
        { "zovWhiteBalance", "limit contrast", { 0.01, 0.5 }, CALL(zovWhiteBalance(s, t, r, n[0], n[1])) },
        { "zovAdjustHls", "hue lightness saturation", { 25, 5, 10 }, CALL(zovAdjustHls(s, t, r, n[0], n[1], n[2])) },
        { "zovColorize", "hue lightness saturation", { 200, 0, 50 }, CALL(zovColorize(s, t, r, n[0], n[1], n[2])) },
        { "zovAdjustColorRanges", "red yellow green cyan blue magenta", { 100, 0, -100, 0, 50, 0 },
            CALL(zovAdjustColorRanges(s, t, r, integers(n).data())) },
        { "zovBlackWhite", "red green blue tint tintRed tintGreen tintBlue", { 30, 59, 11, 15, 250, 140, 20 },
            CALL(zovBlackWhite(s, t, r, n[0], n[1], n[2], n[3], Color(n, 4))) },
        { "zovGammaSaturation", "power", { 2 }, CALL(zovGammaSaturation(s, t, r, n[0])) },
        { "zovDesaturate", "", {}, CALL(zovDesaturate(s, t, r)) },
        { "zovTemperature", "value", { 60 }, CALL(zovTemperature(s, t, r, n[0])) },
        { "zovTint", "amount", { 60 }, CALL(zovTint(s, t, r, n[0])) },
        { "zovSepia", "strength", { 80 }, CALL(zovSepia(s, t, r, n[0])) },
        { "zovSwapChannels", "method", { 1 }, CALL(zovSwapChannels(s, t, r, n[0])) },
        { "zovExtractChannel", "channel", { 0 }, CALL(zovExtractChannel(s, t, n[0])) },
        { "zovReplaceColor", "red green blue toRed toGreen toBlue tolerance", { 90, 120, 50, 250, 140, 20, 50 },
            CALL(inPlace(s, t, [&](ZOV_BITMAP *b) { return zovReplaceColor(b, Color(n, 0), Color(n, 3), n[6]); })) },
        { "zovRedEyes", "", {}, CALL(inPlace(s, t, [&](ZOV_BITMAP *b) { return zovRedEyes(b, r); })) },
        { "zovEnhanceDetail", "", {}, CALL(zovEnhanceDetail(s, t, r)) },
        { "zovEnhanceFocus", "", {}, CALL(zovEnhanceFocus(s, t, r)) },
        { "zovFocusRestoration", "", {}, CALL(zovFocusRestoration(s, t, r)) },
        { "zovEdgeDetectLight", "", {}, CALL(zovEdgeDetectLight(s, t, r)) },
        { "zovEdgeDetectMedium", "", {}, CALL(zovEdgeDetectMedium(s, t, r)) },
        { "zovEdgeDetectHeavy", "", {}, CALL(zovEdgeDetectHeavy(s, t, r)) },
        { "zovEmboss", "", {}, CALL(zovEmboss(s, t, r)) },
        { "zovEmbossMore", "", {}, CALL(zovEmbossMore(s, t, r)) },
        { "zovEdgeDetect5x5", "", {}, CALL(zovEdgeDetect5x5(s, t)) },
        { "zovReduceNoise", "", {}, CALL(zovReduceNoise(s, t, r)) },
        { "zovUserFilter", "w1 w2 w3 w4 w5 w6 w7 w8 w9 divisor bias", { -2, -1, 0, -1, 1, 1, 0, 1, 2, 1, 0 },
            CALL(userFilter(s, t, r, n)) },
        { "zovEnhanceEdges", "amount", { 95 }, CALL(zovEnhanceEdges(s, t, r, n[0])) },
        { "zovSharpen", "amount", { 70 }, CALL(zovSharpen(s, t, r, n[0])) },
        { "zovBlur", "amount", { 100 }, CALL(zovBlur(s, t, r, n[0])) },
        { "zovSoften", "amount", { 100 }, CALL(zovSoften(s, t, r, n[0])) },
        { "zovGaussianBlur", "size", { 25 }, CALL(zovGaussianBlur(s, t, r, n[0])) },
        { "zovAverage", "size", { 8 }, CALL(zovAverage(s, t, r, n[0])) },
        { "zovMaximum", "size", { 5 }, CALL(zovMaximum(s, t, r, n[0])) },
        { "zovMinimum", "size", { 5 }, CALL(zovMinimum(s, t, r, n[0])) },
        { "zovMedianBox", "size", { 7 }, CALL(zovMedianBox(s, t, r, n[0])) },
        { "zovMedianCross", "size", { 15 }, CALL(zovMedianCross(s, t, r, n[0])) },
        { "zovStackBlur", "radius", { 10 }, CALL(zovStackBlur(s, t, n[0])) },
        { "zovUnsharpMask", "radius amount threshold", { 4, 1.5, 2 }, CALL(zovUnsharpMask(s, t, r, n[0], n[1], n[2])) },
        { "zovDeinterlace", "flags", { 2 }, CALL(zovDeinterlace(s, t, r, n[0])) },
        { "zovAddNoise", "amount kind", { 1, 1 }, CALL(zovAddNoise(s, t, r, n[0], n[1])) },
        { "zovAddNoiseUniform", "amount", { 80 }, CALL(zovAddNoiseUniform(s, t, r, n[0])) },
        { "zovAddNoiseGaussian", "amount", { 2 }, CALL(zovAddNoiseGaussian(s, t, r, n[0])) },
        { "zovAddNoiseLaplacian", "amount", { 20 }, CALL(zovAddNoiseLaplacian(s, t, r, n[0])) },
        { "zovAddNoisePoisson", "amount", { 0.2 }, CALL(zovAddNoisePoisson(s, t, r, n[0])) },
        { "zovShear", "", {}, CALL(zovShear(s, t, r)) },
        { "zovSlice", "", {}, CALL(zovSlice(s, t, r)) },
        { "zovSpread", "amount", { 8 }, CALL(zovSpread(s, t, r, n[0])) },
        { "zovTile", "size", { 32 }, CALL(zovTile(s, t, r, n[0])) },
        { "zovWaves", "length phase amount", { 60, 0, 10 }, CALL(zovWaves(s, t, r, n[0], n[1], n[2])) },
        { "zovSwirl", "degrees", { 180 }, CALL(zovSwirl(s, t, r, n[0])) },
        { "zovLens", "strength", { 80 }, CALL(zovLens(s, t, r, n[0])) },
        { "zovSymmetry", "method", { 2 }, CALL(zovSymmetry(s, t, n[0])) },
        { "zovRadialSymmetry", "sides radians", { 6, 0.5 }, CALL(zovRadialSymmetry(s, t, n[0], n[1])) },
        { "zovOffset", "dx dy red green blue method", { 40, -20, 250, 140, 20, 1 },
            CALL(zovOffset(s, t, n[0], n[1], Color(n, 2), n[5])) },
        { "zovBand", "amount", { 60 }, CALL(zovBand(s, t, n[0])) },
        { "zovMotionBlur", "degrees length", { 30, 15 }, CALL(zovMotionBlur(s, t, n[0], n[1])) },
        { "zovMosaic", "size", { 8 }, CALL(zovMosaic(s, t, r, n[0])) },
        { "zovHalftone", "frequency", { 0.2 }, CALL(zovHalftone(s, t, n[0])) },
        { "zovOilPainting", "radius", { 3 }, CALL(zovOilPainting(s, t, r, n[0])) },
        { "zovOilPainting2", "radius", { 3 }, CALL(zovOilPainting2(s, t, r, n[0])) },
        { "zovPointillize", "size", { 5 }, CALL(zovPointillize(s, t, n[0])) },
        { "zovCrystallize", "shape scale random edge fade", { 0, 16, 0.3, 0.3, 0 },
            CALL(zovCrystallize(s, t, n[0], n[1], n[2], n[3], n[4])) },
        { "zovVignette", "power radius x y red green blue", { 2, 1.3, 0, 0, 250, 140, 20 },
            CALL(zovVignette(s, t, n[0], n[1], n[2], n[3], Color(n, 4))) },
        { "zovBorder3D", "red green blue width", { 250, 140, 20, 14 }, CALL(zovBorder3D(s, t, r, Color(n, 0), n[3])) },
        { "zovDrops", "softness offset shrink", { 4, 6, 0 }, CALL(zovDrops(s, t, r, n[0], n[1], n[2])) },
        { "zovDropsEx", "softness offset shrink direction", { 2, 8, 1, 0 },
            CALL(zovDropsEx(s, t, r, n[0], n[1], n[2], n[3])) },
        { "zovBloom", "radius opacity", { 8, 80 }, CALL(zovBloom(s, t, n[0], n[1])) },
        { "zovBloomBlend", "mode radius opacity", { 7, 8, 80 }, CALL(zovBloomBlend(s, t, n[0], n[1], n[2])) },
        { "zovStamp", "radius", { 3 }, CALL(zovStamp(s, t, n[0])) },
        { "zovThermal", "radius", { 6 }, CALL(zovThermal(s, t, n[0])) },
        { "zovThermal2", "", {}, CALL(zovThermal2(s, t)) },
        { "zovSilver", "", {}, CALL(zovSilver(s, t)) },
        { "zovTritone", "", {}, CALL(zovTritone(s, t)) },
        { "zovCharcoal", "", {}, CALL(zovCharcoal(s, t)) },
        { "zovHope", "", {}, CALL(zovHope(s, t)) },
        { "zovMars", "", {}, CALL(zovMars(s, t)) },
        { "zovNightVision", "noise power radius", { 1, 1.4, 1.3 }, CALL(zovNightVision(s, t, n[0], n[1], n[2])) },
        { "zovPhotoBar", "", {}, CALL(zovPhotoBar(s, t)) },
        { "zovPop", "levels", { 4 }, CALL(zovPop(s, t, n[0])) },
        { "zovPhotoSpread", "count degrees", { 3, 20 }, CALL(zovPhotoSpread(s, t, n[0], n[1])) },
        { "zovOldCamera", "power sepia shadow", { 1, 1, 1 }, CALL(zovOldCamera(s, t, n[0], n[1], n[2])) },
        { "zovRetro", "look", { 1 }, CALL(inPlace(s, t, [&](ZOV_BITMAP *b) { return zovRetro(b, n[0]); })) },
    };
    // The table is built on the first call and stays unchanged until the program ends, so
    // references and pointers to its rows may be kept.
    return operations;
}

// The name must match in full and in case, so "zovresize" or "Resize" finds nothing. The lossless
// rotation of the command line has no row here, as it works on files and not on bitmaps.
const Operation *findOperation(std::string_view name)
{
    // A plain search from the top is enough for one lookup in each run. If two rows had the same
    // name, the first would be taken and the second could not be reached.
    for (const Operation &operation : allOperations()) {
        // The string_view on the left makes this compare the characters; two plain char pointers
        // would compare addresses.
        if (name == operation.name)
            return &operation;
    }
    // An unknown name is no error here. The caller has to test for null before it reads the row.
    return nullptr;
}
