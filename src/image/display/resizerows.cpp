/*
 * Moves pixels between interleaved rows and zimg's separate planes, one row at a time. The unpack
 * functions fill the input planes before zimg resamples, and the pack functions turn finished
 * planes into display rows and correct their colours. Pictures with alpha go through 16-bit
 * premultiplied planes and come back straight. Each function returns 0, which tells zimg to go on.
 */
#include "image/display/resizerows.h"

#include <cstring>

template <class Sample>
static Sample *planeRow(const zimg_image_buffer *buffer, int plane, unsigned row)
{
    // The mask turns the row into a slot of the ring: with mask 7, row 10 lies in slot 2.
    // ZIMG_BUFFER_MAX has all bits set and leaves the row as it is.
    const auto &layout = buffer->plane[plane];
    return reinterpret_cast<Sample *>(static_cast<uchar *>(layout.data) + ptrdiff_t(row & layout.mask) * layout.stride);
}

static uchar *pixelRow(const ResizeRowContext &context, unsigned row)
{
    return context.pixels + row * context.bytesPerLine;
}

// The transform comes before the gamma, in the same order as for the colour table of grey
// pictures. The gamma is dereferenced, so the context must name one.
static void correctColors(const ResizeRowContext &context, QRgb *pixels, unsigned count)
{
    applyDisplayTransform(context.transform, pixels, int(count));
    context.gamma->apply(pixels, int(count));
}

int unpackRowToPlanes(void *user, unsigned row, unsigned left, unsigned right)
{
    const auto &context = *static_cast<const ResizeRowContext *>(user);
    const uchar *source = pixelRow(context, row);
    const size_t step = size_t(context.bitsPerPixel / 8);
    uchar *red = planeRow<uchar>(context.color, 0, row);
    if (step == 1) {
        memcpy(red + left, source + left, right - left);
        return 0;
    }
    uchar *green = planeRow<uchar>(context.color, 1, row);
    uchar *blue = planeRow<uchar>(context.color, 2, row);
    for (size_t x = left; x < right; ++x) {
        red[x] = source[x * step];
        green[x] = source[x * step + 1];
        blue[x] = source[x * step + 2];
    }
    return 0;
}

int unpackRgbaRowPremultiplied(void *user, unsigned row, unsigned left, unsigned right)
{
    const auto &context = *static_cast<const ResizeRowContext *>(user);
    const uchar *source = pixelRow(context, row);
    for (int plane = 0; plane < 3; ++plane) {
        uint16_t *samples = planeRow<uint16_t>(context.color, plane, row);
        // The factor 257 widens 8 bits to 16, as 255 * 257 = 65535. Colour 200 with alpha 51 gives
        // 257 * 200 * 51 / 255 = 10280.
        for (size_t x = left; x < right; ++x)
            samples[x] = uint16_t(257u * source[4 * x + plane] * source[4 * x + 3] / 255);
    }
    uchar *alpha = planeRow<uchar>(context.alpha, 0, row);
    for (size_t x = left; x < right; ++x)
        alpha[x] = source[4 * x + 3];
    return 0;
}

int packRowFromPlanes(void *user, unsigned row, unsigned left, unsigned right)
{
    const auto &context = *static_cast<const ResizeRowContext *>(user);
    const uchar *red = planeRow<uchar>(context.color, 0, row);
    if (context.bitsPerPixel == 8) {
        memcpy(pixelRow(context, row) + left, red + left, right - left);
        return 0;
    }
    const uchar *green = planeRow<uchar>(context.color, 1, row);
    const uchar *blue = planeRow<uchar>(context.color, 2, row);
    auto *pixels = reinterpret_cast<QRgb *>(pixelRow(context, row));
    for (size_t x = left; x < right; ++x)
        pixels[x] = qRgb(red[x], green[x], blue[x]);
    // Corrects in place, so it must touch just the columns written by this call; others would be
    // corrected twice.
    correctColors(context, pixels + left, right - left);
    return 0;
}

int packRgbaRowFromPremultiplied(void *user, unsigned row, unsigned left, unsigned right)
{
    const auto &context = *static_cast<const ResizeRowContext *>(user);
    const uint16_t *red = planeRow<uint16_t>(context.color, 0, row);
    const uint16_t *green = planeRow<uint16_t>(context.color, 1, row);
    const uint16_t *blue = planeRow<uint16_t>(context.color, 2, row);
    const uchar *alpha = planeRow<uchar>(context.alpha, 0, row);
    auto *pixels = reinterpret_cast<QRgb *>(pixelRow(context, row));
    for (size_t x = left; x < right; ++x) {
        // Colour and alpha ring apart at soft edges, so the quotient can pass 255.
        const unsigned divisor = 257u * qMax<unsigned>(alpha[x], 1);
        // Undoes the premultiplying: sample 10280 with alpha 51 gives 10280 * 255 / 13107 = 200.
        // Alpha 0 counts as 1 in the divisor, which avoids a division by zero.
        const auto straight = [divisor](unsigned sample) { return int(qMin(sample * 255 / divisor, 255u)); };
        pixels[x] = qRgba(straight(red[x]), straight(green[x]), straight(blue[x]), alpha[x]);
    }
    correctColors(context, pixels + left, right - left);
    return 0;
}
