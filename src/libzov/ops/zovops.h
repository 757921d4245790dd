// The image operations: geometry, tone, colour, filters and effects on a ZOV_BITMAP.
//
// What holds for all of them:
// - They answer a status, 0 for success, keep no state and may run on any thread.
// - `target` is an empty record that receives the result while `source` stays as it is, or null:
//   then the result takes the place of `source`. After a failure neither has changed.
// - `region` limits the change to a rectangle of stored rows. Null, or a width or height of 0, is the
//   whole picture; a region that misses the picture is a bad argument.
// - A colour is four bytes, red, green, blue, alpha, whatever the order inside the pixels. Arguments
//   named `rgb` are read for three bytes only.
// - A tone table has 256 bytes. Several of them follow one another in memory.
// - Every operation takes every type of bitmap, and gives each the colours that true colour with alpha would get.
//   Operations that only move pixels keep type and depth. Those that compute colours answer with 8 bits per sample,
//   with RGB for CMYK, and with true colour where a grey, binary or mapped bitmap can't hold the result.
// - Positive angles turn clockwise.
#pragma once

#include "libzov/core/zovtypes.h"

// A control point of a tone curve, 0..255 each.
struct ZOV_POINT {
    int32_t x, y;
};

// A convolution kernel: value = bias + (sum of weight x tap) / divisor.
struct ZOV_USER_FILTER {
    short size;        // 3, 5 or 7
    short weights[49]; // the first size x size, row by row
    short divisor;
    short bias;
};

// ---- Pixels and drawing ----

// Byte offsets of the channels in an 8-bit pixel; 0, 0, 0 without colours, alpha -1 without alpha.
void zovGetChannelOffsets(const ZOV_BITMAP *bitmap, int *red, int *green, int *blue, int *alpha);
// The colour of the pixel that starts at `pixel`. Alpha is 0 for types that have none. Answers 0.
int zovPixelToRgba(const ZOV_BITMAP *bitmap, const uint8_t *pixel, uint8_t *color);
// The same for the pixel shown at (x, y). Outside the picture `color` is left alone.
int zovGetPixelRgba(const ZOV_BITMAP *bitmap, int x, int y, uint8_t *color);
// Fills everything with the nearest colour that the bitmap can hold.
void zovFillBitmap(ZOV_BITMAP *bitmap, const uint8_t *color);
// Fills x1..x2 of shown row y, clipped. `value` is a pixel as the bitmap stores it.
void zovFillSpan(ZOV_BITMAP *bitmap, int x1, int y, int x2, const uint8_t *value);
// A filled disc, clipped. `value` as for zovFillSpan.
void zovFillCircle(ZOV_BITMAP *bitmap, int centerX, int centerY, int radius, const uint8_t *value);
// Where the middle of `row` crosses the quadrilateral x0, y0 ... x3, y3.
void zovQuadRowSpan(double row, const double *quad, double *left, double *right);
// Fills the region; one that misses the picture fills nothing and is no error.
int zovFillRect(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const uint8_t *color);

// ---- Size ----

enum {
    ZOV_FIT_KEEP_RATIO = 1,
    ZOV_FIT_ENLARGE = 2,
    ZOV_FIT_TURN_BOX = 4, // the box takes the picture's orientation
};
// Resamples into a box; with ZOV_FIT_KEEP_RATIO a side of 0 is free. `method` as for zovResize.
int zovResizeFit(ZOV_BITMAP *source, ZOV_BITMAP *target, int width, int height, int flags, int method);
// zovResize that mixes light rather than the levels of a screen, as a lens would: fine patterns keep their brightness.
int zovResizeInLinearLight(ZOV_BITMAP *source, ZOV_BITMAP *target, int width, int height, int method);
// Cuts out `rect` (shown rows; null copies). Here a size of 0 is a bad argument.
int zovCrop(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *rect);

enum { ZOV_SIDE_TOP = 1, ZOV_SIDE_BOTTOM = 2, ZOV_SIDE_LEFT = 4, ZOV_SIDE_RIGHT = 8, ZOV_SIDE_ALL = 15 };
// Removes borders of `color` (null: the first pixel's).
int zovAutoCrop(ZOV_BITMAP *source, ZOV_BITMAP *target, const uint8_t *color, int tolerance, int sides);
// zovAutoCrop on all sides.
int zovAutoCropAll(ZOV_BITMAP *source, ZOV_BITMAP *target, const uint8_t *color, int tolerance);
// Removes every row and column of `color` (null: the first pixel's), also inside the picture.
int zovZealousCrop(ZOV_BITMAP *source, ZOV_BITMAP *target, const uint8_t *color, int tolerance);
// A new canvas of `color` (null: opaque black). `position` 0..8 runs from top left to bottom right.
int zovResizeCanvas(ZOV_BITMAP *source, ZOV_BITMAP *target, int width, int height, const uint8_t *color, int position);
// Joins `pasted`, scaled to match, on `side`: 0 left, 1 right, 2 above, 3 below.
int zovPasteBeside(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_BITMAP *pasted, unsigned side);

// ---- Turns and mirrors ----

// Quarter and half turns are exact; other angles go to zovRotateAngleGeneric. Quarter turns report to
// `progress`, on the calling thread, and end as aborted when it answers non-zero.
int zovRotate(ZOV_BITMAP *source, ZOV_BITMAP *target, int degrees, const uint8_t *background = nullptr,
    ZOV_PROGRESS progress = nullptr, void *userData = nullptr);
// The exact turn for an angle next to one, else zovRotateAngleGeneric.
int zovRotateAngleSimple(ZOV_BITMAP *source, ZOV_BITMAP *target, double degrees, const uint8_t *background);
// Nearest neighbour, on a canvas that holds the whole result. Without a background the corners are zero.
int zovRotateAngleGeneric(ZOV_BITMAP *source, ZOV_BITMAP *target, double degrees, const uint8_t *background);
// The smooth rotation.
int zovRotateAngle(ZOV_BITMAP *source, ZOV_BITMAP *target, double degrees, const uint8_t *background);
// The core of the smooth rotation: up to 45 degrees, counter-clockwise. `background` is a stored pixel.
int zovShearRotate(const ZOV_BITMAP *source, ZOV_BITMAP *target, double degrees, const uint8_t *background);
// Moves one row by offset + weight / 256 pixels into the allocated `target`.
void zovSkewRow(
    const ZOV_BITMAP *source, ZOV_BITMAP *target, int row, int offset, uint8_t weight, const uint8_t *background);
// Exchanges left and right of the region.
int zovFlipHorizontal(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region = nullptr);
// Exchanges top and bottom of the region.
int zovFlipVertical(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region = nullptr);
// Straightens a scanned page by its text lines. Pixels below `threshold` (0..1) count as ink.
int zovAutoDeskew(ZOV_BITMAP *source, ZOV_BITMAP *target, double threshold, bool smooth, const uint8_t *background);
// zovAutoDeskew, not smooth.
int zovDeskew(ZOV_BITMAP *source, ZOV_BITMAP *target, double threshold, const uint8_t *background);
// Straightens by the leftmost and rightmost dark pixel of the region.
int zovDeskewExtremes(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const uint8_t *background);

// ---- Alpha and blending ----

// Lays the picture on a background, so that nothing is transparent any more.
int zovFlattenAlpha(ZOV_BITMAP *source, ZOV_BITMAP *target, const uint8_t *rgb);
// Drops the alpha channel or transparent colours.
int zovRemoveAlpha(ZOV_BITMAP *source, ZOV_BITMAP *target);
// Gives every pixel the alpha value 0..255, in a new channel if need be.
int zovAddAlpha(ZOV_BITMAP *source, ZOV_BITMAP *target, int alpha);
// Zeroes the colours that hide below alpha 0.
int zovClearTransparentPixels(ZOV_BITMAP *source, ZOV_BITMAP *target);
// Puts `region` of `overlay` onto `target` at (x, y), in shown rows. `opacity` is 0..255. With `useAlpha` it lies over
// the target as a layer; without, its pixels take the place of the target's, transparent ones too.
int zovBlendBitmap(
    const ZOV_BITMAP *overlay, const ZOV_RECT *region, ZOV_BITMAP *target, int x, int y, int opacity, bool useAlpha);

// Batch scripts store these numbers.
enum {
    ZOV_BLEND_MULTIPLY = 0,
    ZOV_BLEND_LIGHTEN = 1,
    ZOV_BLEND_DARKEN = 2,
    ZOV_BLEND_OVERLAY = 3,
    ZOV_BLEND_HARD_LIGHT = 4,
    ZOV_BLEND_DODGE = 5,
    ZOV_BLEND_BURN = 6,
    ZOV_BLEND_SCREEN = 7,
    ZOV_BLEND_SOFT_LIGHT = 8,
    ZOV_BLEND_DIFFERENCE = 9,
    ZOV_BLEND_ADD = 10,
    ZOV_BLEND_SUBTRACT = 11,
    ZOV_BLEND_NORMAL = 12,
    ZOV_BLEND_LINEAR_LIGHT = 13,
    ZOV_BLEND_VIVID_LIGHT = 14,
    ZOV_BLEND_PIN_LIGHT = 15,
    ZOV_BLEND_DIVIDE = 16,
    ZOV_BLEND_INVERSE_SCREEN = 20,
    ZOV_BLEND_INVERSE_SCREEN_CLIPPED = 21,
};
// Combines a `layer`, stretched over the picture, at `opacity` percent.
int zovBlendLayer(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_BITMAP *layer, int opacity, int mode);
// Where `mask` (stretched or tiled) is dark the picture fades to `rgb`, or with `toAlpha` turns transparent.
int zovApplyMask(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_BITMAP *mask, int strengthPercent,
    const uint8_t *rgb, bool stretch, bool blur, bool toAlpha);

// ---- Tone tables ----

// One table for red, green and blue.
int zovApplyLutTable(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const uint8_t *table);
// Three tables: red, green, blue.
int zovApplyChannelLuts(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const uint8_t *tables);

// The builders fill a table (`replace`), or apply their step to what it holds. The plural ones take three.
void zovMakeAdjustLut(uint8_t *table, int brightness, int contrast, double gamma, bool replace);
void zovMakeAdjustLuts(uint8_t *tables, int brightness, int contrast, double gamma, bool replace);
// `amounts`: red, green, blue (-100..100) for the shadows, the midtones and the highlights.
void zovMakeColorBalanceLuts(const int *amounts, uint8_t *tables, bool replace);
// Stretches black..white, applies the gamma and maps the result to low..high.
void zovLevelsLut(uint8_t *table, int black, int white, int low, int high, double gamma, bool replace);
void zovLevelsLuts(uint8_t *tables, int black, int white, int low, int high, double gamma, bool replace);
// A spline through points that are ordered by x.
void zovCurveToLut(const ZOV_POINT *points, int count, uint8_t *table);
void zovApplyCurveToLut(const ZOV_POINT *points, int count, uint8_t *table, bool replace);
void zovApplyCurveToLuts(const ZOV_POINT *points, int count, uint8_t *tables, bool replace);
// Moves a value towards white (`amount` up to 255) or black (down to -255).
int zovBrightnessBlend(int value, int amount, int maximum = 255);
void zovMakeBrightnessLut(uint8_t *table, int amount);

// ---- Tone ----

// Adds `offset`, -255..255.
int zovBrightness(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int offset);
// `contrast` is -127..127.
int zovContrast(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int contrast);
// A `gamma` above 1 lightens.
int zovGamma(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, double gamma);
// The three above in one pass.
int zovAdjust(
    ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int brightness, int contrast, double gamma);
// Stretches black..white to 0..255.
int zovLevels(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int black, int white);
int zovLogLut(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region);
int zovNegate(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region);
// Leaves `levels` values in each channel.
int zovPosterize(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int levels);
// Inverts the values above `threshold`.
int zovSolarize(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int threshold);
// `amounts`: gains of red, green and blue, -255..255.
int zovColorBalance(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const int *amounts);
// `exposure` is -100..100.
int zovExposure(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int exposure);
// zovBrightnessBlend on every colour value.
int zovConbright(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int amount);
inline int zovContrastBrightness(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int amount)
{
    return zovConbright(source, target, region, amount);
}
// -100..100 each: positive deepens the shadows and brightens the highlights.
int zovShadowHighlight(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int shadow, int highlight);

// ---- Histograms (always counted over the whole picture) ----

// Luminance, red, green, blue; of greys the first only.
void zovComputeHistogram(const ZOV_BITMAP *bitmap, unsigned counts[4][256]);
// Distinct colours, at most limit + 1 when `limit` is positive. All bits set when memory runs out.
unsigned zovCountColors(const ZOV_BITMAP *bitmap, int limit = -1);
int zovAutoContrast(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region);
int zovAutoLevels(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region);
int zovNormalize(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region);
int zovEqualize(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region);
// Shifts the tones, less the given percentages at the ends, towards `level` (0..1).
int zovAlignHistogram(ZOV_BITMAP *source, ZOV_BITMAP *target, double blackPercent, double whitePercent, double level);
// Stretches those tones to 0..255, by no more than `expansionPercent` unless that is 0.
int zovNormalizeHistogram(
    ZOV_BITMAP *source, ZOV_BITMAP *target, double blackPercent, double whitePercent, double expansionPercent);
// Stretches each channel, cutting off the share `strength` (0..0.5) at either end.
int zovAutoWhiteBalance(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, double strength);
// Corrects only a marked cast: stretches each channel between the levels that cut off the share `limit` of the
// pixels at either end. The region is ignored.
int zovWhiteBalance(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, double limit, double contrast);

// ---- Colour ----

// Hue is in degrees; the other values are 0..1, 0..4096 or 0..255.
void zovHlsToRgb(double *red, double *green, double *blue, double hue, double lightness, double saturation);
void zovRgbToHls4096(int red, int green, int blue, int *hue, int *lightness, int *saturation);
void zovHlsToRgb4096(int *red, int *green, int *blue, int hue, int lightness, int saturation);
void zovRgbToHls255(int red, int green, int blue, int *hue, int *lightness, int *saturation);
void zovHlsToRgb255(int *red, int *green, int *blue, int hue, int lightness, int saturation);

// All three in percent, -100..100; the hue of a full turn.
int zovAdjustHls(
    ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int hue, int lightness, int saturation);
// One `hue` (degrees) and `saturation` (0..100) for all pixels; `lightness` is -100..100.
int zovColorize(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int hue, int lightness, int saturation);
// Six changes of saturation: red, yellow, green, cyan, blue, magenta.
int zovAdjustColorRanges(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const int *saturations);
// The mono mixer: channel weights and tint strength in percent. `tintRgb` may be null.
int zovBlackWhite(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int red, int green, int blue,
    int tintStrength, const uint8_t *tintRgb);
// A `power` above 1 saturates.
int zovGammaSaturation(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, double power);
int zovDesaturate(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region);
// -100 cool .. 100 warm.
int zovTemperature(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int value);
// -100 green .. 100 magenta.
int zovTint(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int amount);
// 0 grey .. 100 brown.
int zovSepia(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int strength);
// `method` 0..4 makes RBG, BGR, GBR, GRB, BRG of RGB.
int zovSwapChannels(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int method);
// A grey picture of `channel`: 0 red, 1 green, 2 blue, 3 alpha.
int zovExtractChannel(ZOV_BITMAP *source, ZOV_BITMAP *target, int channel);
// Replaces the colours nearer to `fromRgb` than `tolerance`.
int zovReplaceColor(ZOV_BITMAP *bitmap, const uint8_t *fromRgb, const uint8_t *toRgb, int tolerance);
int zovReplaceColorExact(ZOV_BITMAP *bitmap, const uint8_t *fromRgb, const uint8_t *toRgb);
// Works in the ellipse that fits the region.
int zovRedEyes(ZOV_BITMAP *bitmap, const ZOV_RECT *region);

// ---- Filters ----

// A built-in 3 x 3 kernel: 0..2 and 4..8 are the eight functions that follow.
int zovConvolve(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int kernel);
int zovEnhanceDetail(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region);
int zovEnhanceFocus(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region);
int zovFocusRestoration(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region);
int zovEdgeDetectLight(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region);
int zovEdgeDetectMedium(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region);
int zovEdgeDetectHeavy(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region);
int zovEmboss(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region);
int zovEmbossMore(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region);
int zovEdgeDetect5x5(ZOV_BITMAP *source, ZOV_BITMAP *target);
int zovReduceNoise(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region);
int zovUserFilter(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const ZOV_USER_FILTER *filter);
// `amount` is 0..100.
int zovEnhanceEdges(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int amount);
int zovSharpen(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int amount);
int zovBlur(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int amount);
int zovSoften(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int amount);
// `size` is the side of the window, 2..25.
int zovGaussianBlur(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size);
// `size` is the side of the window, 2..15.
int zovAverage(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size);
int zovMaximum(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size);
int zovMinimum(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size);
int zovMedianBox(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size);
int zovMedianCross(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size);
// A blur whose cost doesn't grow with the `radius`, 1..254.
int zovStackBlur(ZOV_BITMAP *source, ZOV_BITMAP *target, int radius);
// Adds `amount` times the difference to a stack blur, where twice that difference reaches `threshold`.
int zovUnsharpMask(
    ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int radius, double amount, double threshold);
// `flags`: 1 keeps the even rows instead of the odd ones, 2 doubles them instead of interpolating.
int zovDeinterlace(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int flags);

enum { ZOV_NOISE_UNIFORM = 0, ZOV_NOISE_GAUSSIAN = 1, ZOV_NOISE_LAPLACIAN = 2, ZOV_NOISE_POISSON = 3 };
// Poisson noise gets weaker with the `amount`, the other kinds stronger.
int zovAddNoise(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, double amount, int kind);
int zovAddNoiseUniform(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, double amount);
int zovAddNoiseGaussian(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, double amount);
int zovAddNoiseLaplacian(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, double amount);
int zovAddNoisePoisson(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, double amount);

// ---- Distortions ----

// Frays rows and columns at random.
int zovShear(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region);
// Shifts bands of rows and columns at random.
int zovSlice(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region);
// Takes each pixel from anywhere in a square of `amount` pixels, 1..32.
int zovSpread(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int amount);
// Scatters tiles of `size` pixels, 1..64, on white.
int zovTile(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size);
// Circular waves: `length` 1..300, `phase` in degrees, `amount` 0..100.
int zovWaves(
    ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, double length, double phase, double amount);
// Twists the centre by `degrees`.
int zovSwirl(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int degrees);
// A glass ball over `strength` percent of the region.
int zovLens(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int strength);
// `method`: 0 mirrors left onto right, 1 top onto bottom, others both.
int zovSymmetry(ZOV_BITMAP *source, ZOV_BITMAP *target, int method);
// A kaleidoscope of `sides` wedges, turned by `radians`.
int zovRadialSymmetry(ZOV_BITMAP *source, ZOV_BITMAP *target, int sides, double radians);
// Moves the picture. `method` for the gap: 0 `color`, 1 repeat the edge, 2 wrap around.
int zovOffset(ZOV_BITMAP *source, ZOV_BITMAP *target, int dx, int dy, const uint8_t *color, int method);
// Pulls the colour channels apart by `amount`, 0..100.
int zovBand(ZOV_BITMAP *source, ZOV_BITMAP *target, int amount);
// Smears over `length` pixels in the direction `degrees`, counter-clockwise from the right.
int zovMotionBlur(ZOV_BITMAP *source, ZOV_BITMAP *target, double degrees, int length);

// ---- Effects ----

// Blocks of `size` pixels.
int zovMosaic(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size);
// Four print screens of `frequency` dots per pixel.
int zovHalftone(ZOV_BITMAP *source, ZOV_BITMAP *target, double frequency);
// The most frequent value of each channel within `radius`, 0..16.
int zovOilPainting(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int radius);
// The mean colour of the most frequent brightness within `radius`, 0..16.
int zovOilPainting2(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int radius);
// Dots of radius `size`, 3..100.
int zovPointillize(ZOV_BITMAP *source, ZOV_BITMAP *target, int size);
// Cells of `scale` pixels. `shape`: 0 random, 1 square, 2 hexagonal, 3 octagonal, 4 triangular. `random`
// and `edge` are 0..1; the edges are black unless they `fade` into the neighbour.
int zovCrystallize(
    ZOV_BITMAP *source, ZOV_BITMAP *target, int shape, double scale, double random, double edge, bool fade);
// Fades to `rgb` (null: black) at `radius`, where 1 is the middle of the edges.
int zovVignette(
    ZOV_BITMAP *source, ZOV_BITMAP *target, double power, double radius, int offsetX, int offsetY, const uint8_t *rgb);
// A bevel of `width` pixels inside the region.
int zovBorder3D(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const uint8_t *color, int width);
// A shadow on white, `offset` pixels away; `softness` is 0..15, `shrink` keeps the size. `direction`: 0..2
// top left to right, 3 left, 4 right, 5..7 bottom left to right. Of a picture below 64 pixels the region is copied.
int zovDropsEx(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int softness, int offset, int shrink,
    int direction);
// The same towards the bottom right.
int zovDrops(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int softness, int offset, int shrink);
// A glow from a blur of `radius`, at `opacity` percent; the second form with a mode of zovBlendLayer.
int zovBloom(ZOV_BITMAP *source, ZOV_BITMAP *target, int radius, int opacity);
int zovBloomBlend(ZOV_BITMAP *source, ZOV_BITMAP *target, int mode, int radius, int opacity);
// Black and white shapes, rounded by `radius`.
int zovStamp(ZOV_BITMAP *source, ZOV_BITMAP *target, int radius);
// A tinted negative with a glow of `radius`.
int zovThermal(ZOV_BITMAP *source, ZOV_BITMAP *target, int radius);
int zovThermal2(ZOV_BITMAP *source, ZOV_BITMAP *target);
int zovSilver(ZOV_BITMAP *source, ZOV_BITMAP *target);
int zovTritone(ZOV_BITMAP *source, ZOV_BITMAP *target);
int zovCharcoal(ZOV_BITMAP *source, ZOV_BITMAP *target);
int zovHope(ZOV_BITMAP *source, ZOV_BITMAP *target);
int zovMars(ZOV_BITMAP *source, ZOV_BITMAP *target);
// `power` and `radius` as for zovVignette; a power of 0 leaves the vignette out.
int zovNightVision(ZOV_BITMAP *source, ZOV_BITMAP *target, bool noise, double power, double radius);
// The middle strip four times, in four colours.
int zovPhotoBar(ZOV_BITMAP *source, ZOV_BITMAP *target);
// The picture four times, in four colours, posterized when `levels` is above 2.
int zovPop(ZOV_BITMAP *source, ZOV_BITMAP *target, int levels);
// count x count framed prints, each turned by up to half of `maximumDegrees` either way.
int zovPhotoSpread(ZOV_BITMAP *source, ZOV_BITMAP *target, int count, int maximumDegrees);
// An instant print; a greater `power` narrows the vignette.
int zovOldCamera(ZOV_BITMAP *source, ZOV_BITMAP *target, double power, bool sepia, bool shadow);
// One of the looks 0..11.
int zovRetro(ZOV_BITMAP *bitmap, int look);
