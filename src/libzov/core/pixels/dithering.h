// The ways of spreading what fewer levels or colours cannot show.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

// Thresholds from 0 to 254, evenly spread, repeated over the picture
class ZovDitherPattern {
public:
    // Any dithering without a pattern gives plain rounding.
    explicit ZovDitherPattern(int dithering);

    // One of `levels` levels for a value from 0 to 255.
    int level(int value, int levels, int x, int y) const
    {
        return (value * (levels - 1) + thresholds[y % side][x % side]) / 255;
    }

private:
    static constexpr int side = 8;
    uint8_t thresholds[side][side];
};

// Floyd-Steinberg, to and fro. It is given the rows one after the other.
template <int Channels>
class ZovErrorDiffusion {
public:
    using Color = std::array<int, Channels>;

    explicit ZovErrorDiffusion(int width)
        : width(width)
        , thisRow(width + 2)
        , nextRow(width + 2)
    {
    }

    // choose(x, wanted) stores a pixel and answers the colour that it shows.
    template <typename Choose>
    void diffuseRow(const uint8_t *pixels, Choose &&choose)
    {
        for (int i = 0, x = step > 0 ? 0 : width - 1; i < width; ++i, x += step) {
            Color wanted;
            for (int c = 0; c < Channels; ++c)
                wanted[c] = std::clamp(pixels[size_t(x) * Channels + c] + ((thisRow[x + 1][c] + 8) >> 4), 0, 255);
            const Color shown = choose(x, wanted);
            for (int c = 0; c < Channels; ++c) {
                const int error = wanted[c] - shown[c];
                thisRow[x + 1 + step][c] += 7 * error;
                nextRow[x + 1 - step][c] += 3 * error;
                nextRow[x + 1][c] += 5 * error;
                nextRow[x + 1 + step][c] += error;
            }
        }
        thisRow.swap(nextRow);
        std::fill(nextRow.begin(), nextRow.end(), Color());
        step = -step;
    }

private:
    const int width;
    int step = 1;
    std::vector<Color> thisRow, nextRow; // sixteenths, with a margin of one on both sides
};
