/*
 * Changes a bitmap to another pixel type or number of levels. zovChangeColorDepth turns the mode
 * into a Depth, stops early if the bitmap has it already, and otherwise lets convert build a new
 * bitmap beside the source, which is delivered only on success. Samples of more than 8 bits are
 * narrowed first, because ZovRowReader takes no deeper ones. Then there are three ways: the
 * quantizer for colour maps, plain row conversion for true colour and 256 greys, and dithering for
 * binary and fewer greys.
 */
#include "libzov/core/guarded.h"
#include "libzov/core/parallel.h"
#include "libzov/core/pixellayout.h"
#include "libzov/core/pixels/dithering.h"
#include "libzov/core/pixels/icc.h"
#include "libzov/core/pixels/pixelrows.h"
#include "libzov/core/pixels/quantizer.h"
#include "libzov/core/zov.h"

namespace {

struct Depth {
    int type; // 0 for an unknown mode
    // Levels of grey, or the most entries that a colour map may use. 2 for binary, 0 for true
    // colour.
    int colors;
};

} // namespace

// Both tables are indexed by the distance from the first mode of a range, so their order must
// follow that of the modes: ZOV_TO_4_GREYS + 2 picks counts[2], which is 16 levels.
static Depth depthOf(int mode)
{
    static const int counts[] = { 4, 8, 16, 32, 64, 128, 216, 256 };
    static const int trueColorTypes[] = { ZOV_RGB, ZOV_RGBA, ZOV_BGR, ZOV_ABGR, ZOV_BGRA, ZOV_ARGB };
    if (mode == ZOV_TO_BINARY)
        return { ZOV_BINARY, 2 };
    if (mode >= ZOV_TO_4_GREYS && mode <= ZOV_TO_256_GREYS)
        return { ZOV_GREY, counts[mode - ZOV_TO_4_GREYS] };
    if (mode >= ZOV_TO_4_COLORS && mode <= ZOV_TO_256_COLORS)
        return { ZOV_COLORS, counts[mode - ZOV_TO_4_COLORS] };
    if (mode >= ZOV_TO_RGB && mode <= ZOV_TO_ARGB)
        return { trueColorTypes[mode - ZOV_TO_RGB], 0 };
    return {};
}

// Grey needs the exact count, because the pixel values are level numbers and mean something else
// with another count. A colour map may use fewer: 100 colours pass for 128, but not for 64.
static bool hasDepth(const ZOV_BITMAP &bitmap, const Depth &depth)
{
    if (bitmap.type != depth.type || bitmap.bitsPerComponent > 8)
        return false;
    return depth.type == ZOV_GREY ? bitmap.colorsUsed == depth.colors
                                  : depth.type != ZOV_COLORS || bitmap.colorsUsed <= depth.colors;
}

// Tells whether a profile for one type could describe the other. There are three groups: binary
// with grey, CMYK, and the rest, so a colour map goes with true colour.
static bool sameColorSpace(int type, int other)
{
    const auto isGrey = [](int t) { return t == ZOV_BINARY || t == ZOV_GREY; };
    return isGrey(type) == isGrey(other) && (type == ZOV_CMYK) == (other == ZOV_CMYK);
}

static void storeLevel(const ZOV_BITMAP &target, uint8_t *row, int x, int level)
{
    // Bits are or-ed into their byte, so a binary row has to start out as zeros.
    if (target.type == ZOV_BINARY)
        zovOrPixelBit(row, x, level);
    else
        row[x] = level;
}

// Stays on one thread and goes through the rows in order, since each row needs the errors left by
// the one before.
static void diffuseLevels(const ZovRowReader &picture, const ZOV_BITMAP &target)
{
    const int top = target.colorsUsed - 1;
    ZovErrorDiffusion<1> diffusion(target.width);
    std::vector<uint8_t> greys(target.width);
    for (int y = 0; y < target.height; ++y) {
        picture.read(y, ZOV_GREY, greys.data());
        diffusion.diffuseRow(greys.data(), [&](int x, const std::array<int, 1> &wanted) {
            // Rounds to the nearest level. With 4 levels, top is 3: a wanted 100 gives (300 + 127)
            // / 255 = 1, which shows as 85, so an error of 15 is spread.
            const int level = (wanted[0] * top + 127) / 255;
            storeLevel(target, zovRow(&target, y), x, level);
            return std::array{ level * 255 / top };
        });
    }
}

static void convertToLevels(const ZovRowReader &picture, const ZOV_BITMAP &target, int dithering)
{
    if (dithering == ZOV_DITHER_FLOYD_STEINBERG)
        return diffuseLevels(picture, target);
    // Halftones are for binary only. With more levels, anything but the ordered pattern becomes
    // plain rounding.
    const bool patterned = target.type == ZOV_BINARY || dithering == ZOV_DITHER_ORDERED;
    const ZovDitherPattern pattern(patterned ? dithering : ZOV_DITHER_NONE);
    // A threshold depends on nothing but x and y, so the rows can be shared out between threads,
    // each with a buffer of its own.
    zovParallelRows(target.height, int64_t(target.width) * 2, [&](int first, int end) {
        std::vector<uint8_t> greys(target.width);
        for (int y = first; y < end; ++y) {
            picture.read(y, ZOV_GREY, greys.data());
            for (int x = 0; x < target.width; ++x)
                storeLevel(target, zovRow(&target, y), x, pattern.level(greys[x], target.colorsUsed, x, y));
        }
    });
}

static void convertRows(const ZovRowReader &picture, const ZOV_BITMAP &target)
{
    zovParallelRows(target.height, target.width, [&](int first, int end) {
        for (int y = first; y < end; ++y)
            picture.read(y, target.type, zovRow(&target, y));
    });
}

// Calls mark(x, y) for the pixels that are transparent, or more so than not.
template <typename Mark>
static void findClearPixels(const ZOV_BITMAP &source, const Mark &mark)
{
    const ZovRowReader reader(source);
    std::vector<uint8_t> pixels(size_t(source.width) * 4);
    for (int y = 0; y < source.height; ++y) {
        reader.read(y, ZOV_RGBA, pixels.data());
        for (int x = 0; x < source.width; ++x) {
            if (pixels[size_t(x) * 4 + 3] < 128)
                mark(x, y);
        }
    }
}

// What is transparent stays so, with the last entry all to itself.
static void convertToColorMap(const ZOV_BITMAP &source, ZOV_BITMAP *target, int dithering)
{
    bool anyClear = false;
    // The scan reads the whole picture, so it is left out for sources that can't hold
    // transparency.
    if ((source.type & ZOV_ANY_ALPHA) || zovHasTransparentColors(&source))
        findClearPixels(source, [&](int, int) { anyClear = true; });
    std::fill_n(target->colorMap->alpha, 256, 255);
    // With a clear pixel the quantizer gets one colour fewer: of 16 it may use 15, and entry 15
    // stays free.
    zovQuantize(ZovRowReader(source), target->colorsUsed - anyClear, dithering, target);
    // The quantizer counts green finer than red and blue, which would tint greys.
    if (source.type == ZOV_GREY) {
        std::copy_n(target->colorMap->green, 256, target->colorMap->red);
        std::copy_n(target->colorMap->green, 256, target->colorMap->blue);
    }
    if (!anyClear)
        return;
    const int last = target->transparentIndex = target->colorsUsed - 1;
    target->colorMap->red[last] = target->colorMap->green[last] = target->colorMap->blue[last] = 255;
    // Has to follow the quantizer, to replace whatever index it gave to the clear pixels.
    findClearPixels(source, [&](int x, int y) { zovRow(target, y)[x] = uint8_t(last); });
}

static int convert(const ZOV_BITMAP &source, ZOV_BITMAP *result, const Depth &depth, int dithering)
{
    // The narrow copy has 8 bits, so this calls itself once at most.
    if (source.bitsPerComponent > 8) {
        ZovScopedBitmap narrow;
        const int status = zovNarrowSamples(source, &narrow);
        return status ? status : convert(narrow, result, depth, dithering);
    }
    if (!zovAllocateBitmap(result, depth.type, source.linePadding, source.width, source.height))
        return ZOV_NO_MEMORY;
    result->colorsUsed = depth.colors;
    zovCopyBitmapProperties(result, &source);
    // Works on the properties just copied to the result, so it can't go before the copying.
    if (!sameColorSpace(source.type, depth.type))
        zovFitProfileToPixels(result);

    if (depth.type == ZOV_COLORS)
        convertToColorMap(source, result, dithering);
    else if ((depth.type & ZOV_TRUE_COLOR) || depth.colors == 256)
        convertRows(ZovRowReader(source), *result);
    else
        convertToLevels(ZovRowReader(source), *result, dithering);
    return ZOV_OK;
}

int zovChangeColorDepth(ZOV_BITMAP *source, ZOV_BITMAP *target, int mode, int dithering)
{
    const Depth depth = depthOf(mode);
    if (!depth.type || !source->data)
        return ZOV_BAD_ARGUMENT;
    // Nothing to convert. A copy is made only if the caller wants the result in a different
    // bitmap.
    if (hasDepth(*source, depth))
        return target && target != source ? zovCloneBitmap(source, target) : ZOV_OK;
    // Built apart from both bitmaps, so that a failure leaves source and target as they were.
    ZovScopedBitmap result;
    if (int status = zovGuarded([&] { return convert(*source, &result, depth, dithering); }))
        return status;
    zovDeliverBitmap(&result, source, target);
    return ZOV_OK;
}
