// Small pictures for the tests of the operations.
#pragma once

#include "libzov/core/zov.h"
#include "libzov/ops/zovops.h"

#include <QRandomGenerator>
#include <QVector>

using Samples = QVector<int>;

struct Picture : ZovScopedBitmap {
    Picture() = default;

    // Random pixels, the same every time. A colour map gets `levels` random entries.
    Picture(int pixelType, int columns, int rows, int bits = 8, int levels = 0)
    {
        zovAllocateBitmapEx(this, pixelType, 4, columns, rows, bits);
        QRandomGenerator random(7);
        if (levels)
            colorsUsed = int16_t(levels);
        for (int i = 0; i < bytesPerLine * height; ++i)
            data[i] = uint8_t(random.bounded(levels ? levels : 256));
        for (int i = 0; colorMap && i < colorsUsed; ++i) {
            for (uint8_t *plane : { colorMap->red, colorMap->green, colorMap->blue })
                plane[i] = uint8_t(random.bounded(256));
        }
    }

    // From the bytes of all rows, one after the other.
    Picture(int pixelType, int columns, const Samples &bytes)
    {
        const int size = pixelType & ZOV_ANY_4_BYTES ? 4 : pixelType & ZOV_ANY_3_BYTES ? 3 : 1;
        zovAllocateBitmap(this, pixelType, 1, columns, bytes.size() / size / columns);
        std::copy(bytes.begin(), bytes.end(), data);
    }

    // Every stored byte without the padding; each bit of a binary picture.
    Samples samples() const
    {
        Samples all;
        for (int y = 0; y < height; ++y) {
            for (int i = 0; i < width * bytesPerPixel; ++i)
                all << (type == ZOV_BINARY ? zovGetPixelBit(zovRow(this, y), i) : zovRow(this, y)[i]);
        }
        return all;
    }

    // As shown: red, green, blue and alpha from the highest byte down.
    uint32_t colorAt(int x, int y) const
    {
        uint8_t color[4] = {};
        zovGetPixelRgba(this, x, y, color);
        return uint32_t(color[0]) << 24 | color[1] << 16 | color[2] << 8 | color[3];
    }

    // All that two equal pictures have in common.
    Samples state() const
    {
        Samples all = samples() << type << width << height << bitsPerComponent << colorsUsed << transparentIndex
                                << origin;
        for (int i = 0; colorMap && i < 256; ++i)
            all << colorMap->red[i] << colorMap->green[i] << colorMap->blue[i];
        return all;
    }
};
