// Reading single pixels, and filling spans, discs and rectangles.
#include "libzov/ops/operation.h"

#include "libzov/core/pixellayout.h"

using namespace ops;

// CMYK is looked up as grey, so a Layout can't read or write its inks. colorOf and bytePixel
// therefore deal with CMYK before they build one.
void zovGetChannelOffsets(const ZOV_BITMAP *bitmap, int *red, int *green, int *blue, int *alpha)
{
    // Inks are no channels of colour.
    const ZovChannels offsets = zovChannelsOf(bitmap->type == ZOV_CMYK ? ZOV_GREY : bitmap->type);
    *red = offsets.red;
    *green = offsets.green;
    *blue = offsets.blue;
    *alpha = offsets.alpha;
}

static uint8_t sampleAsByte(const ZOV_BITMAP &bitmap, const uint8_t *pixel, int index)
{
    if (!isDeep(bitmap))
        return pixel[index];
    // Deep samples take two bytes each, with the value in the low bits: at 12 bits 2048 >> 4 gives
    // 128. The clamp catches samples above the nominal depth.
    uint16_t sample;
    memcpy(&sample, pixel + 2 * index, 2);
    return clampByte(sample >> (bitmap.bitsPerComponent - 8));
}

static Rgb colorOf(const ZOV_BITMAP &bitmap, const uint8_t *pixel)
{
    const auto sample = [&](int index) { return sampleAsByte(bitmap, pixel, index); };
    if (bitmap.colorMap)
        return entryOf(*bitmap.colorMap, *pixel);
    if (hasFewLevels(bitmap)) {
        // Spreads the level numbers over 0..255: of 16 levels, level 5 gives 5 * 255 / 15 = 85.
        const int value = clampByte(*pixel * 255 / (bitmap.colorsUsed - 1));
        return { value, value, value };
    }
    if (bitmap.type == ZOV_CMYK) {
        // Black dims what each ink lets through: ink 55 and black 51 give 200 * 204 / 255 = 160.
        const auto light = [&](int ink) { return (255 - sample(ink)) * (255 - sample(3)) / 255; };
        return { light(0), light(1), light(2) };
    }
    const Layout layout(bitmap);
    return { sample(layout.red), sample(layout.green), sample(layout.blue) };
}

static uint8_t alphaOf(const ZOV_BITMAP &bitmap, const uint8_t *pixel)
{
    if (hasAlpha(bitmap))
        return sampleAsByte(bitmap, pixel, Layout(bitmap).alpha);
    // 0 stands both for a type without transparency and for the transparent index, so a caller
    // that must tell them apart has to look at the bitmap.
    if (!zovHasTransparentColors(&bitmap) || *pixel == bitmap.transparentIndex)
        return 0;
    return bitmap.colorMap && bitmap.colorMap->hasAlpha ? bitmap.colorMap->alpha[*pixel] : 255;
}

int zovPixelToRgba(const ZOV_BITMAP *bitmap, const uint8_t *pixel, uint8_t *color)
{
    const Rgb rgb = colorOf(*bitmap, pixel);
    const uint8_t alpha = alphaOf(*bitmap, pixel);
    color[0] = uint8_t(rgb.red);
    color[1] = uint8_t(rgb.green);
    color[2] = uint8_t(rgb.blue);
    color[3] = alpha;
    return 0;
}

int zovGetPixelRgba(const ZOV_BITMAP *bitmap, int x, int y, uint8_t *color)
{
    if (x < 0 || x >= bitmap->width || y < 0 || y >= bitmap->height)
        return ZOV_BAD_ARGUMENT;
    // The caller counts columns and rows as shown; both are turned into stored ones only after the
    // range check.
    if (isMirrored(*bitmap))
        x = bitmap->width - 1 - x;
    y = storedRow(*bitmap, y);
    if (!isBinary(*bitmap))
        return zovPixelToRgba(bitmap, pixelOf(*bitmap, x, y), color);
    memset(color, zovGetPixelBit(rowOf(*bitmap, y), x) ? 255 : 0, 3);
    color[3] = 0;
    return 0;
}

static uint8_t nearestEntry(const ZOV_BITMAP &bitmap, Rgb color)
{
    const auto distance = [&](int index) { return entryOf(*bitmap.colorMap, index).squaredDistance(color); };
    int nearest = 0;
    for (int i = 1; i < mapSize(bitmap); ++i) {
        // The strict comparison keeps the lowest index among equally near entries. An empty map
        // yields 0.
        if (distance(i) < distance(nearest))
            nearest = i;
    }
    return uint8_t(nearest);
}

static StoredPixel inksOf(const uint8_t *color)
{
    // The strongest channel sets black, and the inks are measured against it. Colour 200, 100, 50
    // gives black 55 and inks 0, 127, 191. For pure black `light` is 0, and the loop is skipped to
    // avoid dividing by it.
    const int light = std::max({ color[0], color[1], color[2] });
    StoredPixel inks = { 0, 0, 0, uint8_t(255 - light) };
    for (int i = 0; light && i < 3; ++i)
        inks[i] = uint8_t((light - color[i]) * 255 / light);
    return inks;
}

static StoredPixel bytePixel(const ZOV_BITMAP &bitmap, const uint8_t *color)
{
    const Rgb rgb = rgbOf(color);
    if (isBinary(bitmap))
        return { uint8_t(rgb.red ? 0xFF : 0) };
    if (bitmap.colorMap)
        return { nearestEntry(bitmap, rgb) };
    // Adding 127 rounds to the nearest level: luminance 100 with 16 levels gives 1627 / 255 = 6.
    // This must come before the plain grey case, which stores the luminance itself.
    if (hasFewLevels(bitmap))
        return { uint8_t((rgb.luminance() * (bitmap.colorsUsed - 1) + 127) / 255) };
    if (!isTrueColor(bitmap))
        return { uint8_t(rgb.luminance()) };
    if (bitmap.type == ZOV_CMYK)
        return inksOf(color);
    const Layout layout(bitmap);
    StoredPixel pixel = {};
    layout.write(pixel.data(), rgb);
    if (layout.alpha >= 0)
        pixel[layout.alpha] = color[3];
    return pixel;
}

StoredPixel ops::storedPixel(const ZOV_BITMAP &bitmap, const uint8_t *color)
{
    const StoredPixel bytes = bytePixel(bitmap, color);
    if (!isDeep(bitmap))
        return bytes;
    StoredPixel pixel;
    for (int i = 0; i < 4; ++i) {
        // Scales 255 to the largest sample of the depth: at 12 bits 128 becomes 2055, which
        // sampleAsByte turns back into 128.
        const uint16_t sample = uint16_t(bytes[i] * ((1 << bitmap.bitsPerComponent) - 1) / 255);
        memcpy(&pixel[2 * i], &sample, 2);
    }
    return pixel;
}

static void fillBits(uint8_t *row, int x, int count, bool set)
{
    // Single bits up to a byte boundary, then whole bytes, then the remaining bits. From x 5 with
    // count 20 these are bits 5 to 7, bytes 1 and 2, and bit 24. The count must not be negative.
    const int end = x + count;
    for (; x < end && x % 8; ++x)
        zovSetPixelBit(row, x, set);
    const int bytes = (end - x) / 8;
    memset(row + x / 8, set ? 0xFF : 0, bytes);
    for (x += bytes * 8; x < end; ++x)
        zovSetPixelBit(row, x, set);
}

void ops::fillPixels(ZOV_BITMAP &bitmap, int x, int y, int count, const uint8_t *value)
{
    if (isBinary(bitmap))
        return fillBits(rowOf(bitmap, y), x, count, *value);
    withPixelSize(bitmap, [&](auto size) {
        // With a copy of its own, the loop still works when `value` points into the span being
        // filled.
        uint8_t own[size];
        memcpy(own, value, size);
        uint8_t *pixel = pixelOf(bitmap, x, y);
        for (int left = count; left > 0; --left, pixel += size)
            memcpy(pixel, own, size);
    });
}

// Nothing is converted: both bitmaps must store pixels alike, since the size is taken from `from`.
// The two spans must not overlap, as memcpy requires.
void ops::copyPixels(const ZOV_BITMAP &from, int fromX, int fromY, ZOV_BITMAP &to, int toX, int toY, int count)
{
    if (isBinary(from))
        zovCopyBits(rowOf(from, fromY), fromX, rowOf(to, toY), toX, count);
    else if (count > 0)
        memcpy(pixelOf(to, toX, toY), pixelOf(from, fromX, fromY), size_t(count) * from.bytesPerPixel);
}

// Fills the first row and copies it to the others, so the colour is converted once. The area must
// lie inside the bitmap and not be empty, because the first row is written unconditionally.
static void fillArea(ZOV_BITMAP &bitmap, const ZOV_RECT &area, const uint8_t *color)
{
    const StoredPixel value = storedPixel(bitmap, color);
    fillPixels(bitmap, area.x, area.y, area.width, value.data());
    for (int y = area.y + 1; y < area.y + area.height; ++y)
        copyPixels(bitmap, area.x, area.y, bitmap, area.x, y, area.width);
}

void zovFillBitmap(ZOV_BITMAP *bitmap, const uint8_t *color)
{
    if (bitmap->data)
        fillArea(*bitmap, wholeOf(*bitmap), color);
}

int zovFillRect(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const uint8_t *color)
{
    ZOV_RECT inside;
    // The clipped rectangle serves only as a test here; `edit` gets the original region and hands
    // the area to fill to the callback.
    if (zovClipRect(source, region, &inside))
        return keep(source, target);
    return edit(source, target, region, formToHold(*source, color),
        [&](ZOV_BITMAP &bitmap, const ZOV_RECT &area) { fillArea(bitmap, area, color); });
}

void zovFillSpan(ZOV_BITMAP *bitmap, int x1, int y, int x2, const uint8_t *value)
{
    x1 = std::max(x1, 0);
    x2 = std::min(x2, bitmap->width - 1);
    if (x1 <= x2 && y >= 0 && y < bitmap->height)
        fillPixels(*bitmap, x1, storedRow(*bitmap, y), x2 - x1 + 1, value);
}

void zovFillCircle(ZOV_BITMAP *bitmap, int centerX, int centerY, int radius, const uint8_t *value)
{
    // The midpoint method: `decision` tells whether x must shrink for the next y. Each step paints
    // four rows, and some are painted twice. Radius 2 gives rows of 3, 5, 5, 5 and 3 pixels,
    // radius 0 a single pixel, and a negative radius nothing.
    int decision = 1 - radius;
    for (int x = radius, y = 0; x >= y; ++y) {
        zovFillSpan(bitmap, centerX - y, centerY + x, centerX + y, value);
        zovFillSpan(bitmap, centerX - y, centerY - x, centerX + y, value);
        zovFillSpan(bitmap, centerX - x, centerY - y, centerX + x, value);
        zovFillSpan(bitmap, centerX - x, centerY + y, centerX + x, value);
        if (decision < 0) {
            decision += 2 * y + 3;
        } else {
            decision += 2 * (y - x) + 5;
            --x;
        }
    }
}

void zovQuadRowSpan(double row, const double *quad, double *left, double *right)
{
    static const int edges[][2] = { { 0, 1 }, { 1, 2 }, { 2, 3 }, { 0, 3 } };
    const double middle = row + 0.5;
    double crossings[2] = {};
    int found = 0;
    for (const auto &[a, b] : edges) {
        const double xa = quad[2 * a], ya = quad[2 * a + 1], xb = quad[2 * b], yb = quad[2 * b + 1];
        // The half-open range counts a corner between a rising and a falling-on edge once and
        // leaves out level edges, whose slope would divide by zero. For the diamond (5, 0), (10,
        // 5), (5, 10), (0, 5), row 1 has its middle at 1.5 and crosses at 6.5 and 3.5. A row that
        // meets no edge leaves both results at 0.
        if (found < 2 && middle > std::min(ya, yb) && middle <= std::max(ya, yb))
            crossings[found++] = xa + (row - ya + 0.5) * (xa - xb) / (ya - yb);
    }
    *left = std::min(crossings[0], crossings[1]);
    *right = std::max(crossings[0], crossings[1]);
}
