/*
 * Blurs a rectangle with a running average that sweeps it down, right, up and left, each sweep
 * reading what the one before wrote. All four share one buffer of sums, so each must start it
 * afresh at its own edge.
 */
#include "image/blurimage.h"

#include <vector>

QImage blurImage(QImage image, const QRect &area, int radius)
{
    static const int factors[] = { 14, 10, 8, 6, 5, 5, 4, 3, 3, 3, 3, 2, 2, 2, 2, 2, 2 };
    // The new pixel's share in sixteenths. A radius below 1 gives 16, which changes nothing;
    // radius 3 gives 8; above 17 it stays at 1, the widest blur.
    const int factor = radius < 1 ? 16 : radius > int(std::size(factors)) ? 1 : factors[radius - 1];
    image = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    const QRect part = area & image.rect();
    if (part.isEmpty())
        return image;

    std::vector<int> sums(size_t(part.width()) * 4);
    const auto begin = [&](const uchar *bytes, int count) {
        for (int i = 0; i < count; ++i)
            sums[i] = bytes[i] << 4;
    };
    const auto fade = [&](uchar *bytes, int count) {
        for (int i = 0; i < count; ++i) {
            // Sums carry four fraction bits. With factor 8, a step from 0 to 255 gives 4080 * 8 /
            // 16 = 2040, stored as 127.
            sums[i] += ((bytes[i] << 4) - sums[i]) * factor / 16;
            bytes[i] = uchar(sums[i] >> 4);
        }
    };
    // All columns go on together, row by row, as the memory lies.
    const auto row = [&](int y) { return image.scanLine(part.top() + y) + part.left() * 4; };
    const int width = part.width(), height = part.height(), rowBytes = width * 4;
    begin(row(0), rowBytes);
    for (int y = 1; y < height; ++y)
        fade(row(y), rowBytes);
    for (int y = 0; y < height; ++y) {
        uchar *pixels = row(y);
        begin(pixels, 4);
        for (int x = 1; x < width; ++x)
            fade(pixels + x * 4, 4);
    }
    begin(row(height - 1), rowBytes);
    for (int y = height - 2; y >= 0; --y)
        fade(row(y), rowBytes);
    for (int y = 0; y < height; ++y) {
        uchar *pixels = row(y);
        begin(pixels + (width - 1) * 4, 4);
        for (int x = width - 2; x >= 0; --x)
            fade(pixels + x * 4, 4);
    }
    return image;
}
