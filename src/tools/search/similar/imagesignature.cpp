/*
 * Turns a grey bitmap into a list of small steps between neighbouring parts of the picture.
 * fromBitmap() leads the data through it: cropped() narrows the window, gridLevels() takes the
 * mean light of a grid of samples, neighbourDifferences() subtracts each cell's neighbours from
 * it, and the differences are sorted into five classes. The limits between weak and strong come
 * from the picture itself, through strongDifference(). The order of cells and neighbours is fixed,
 * so equal places in two signatures of the same grid belong to the same pair of cells.
 */
#include "tools/search/similar/imagesignature.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

// A window of the bitmap.
struct GreyView {
    const uint8_t *pixels;
    int bytesPerLine;
    int width;
    int height;

    // One byte per pixel. The product is taken in 64 bits, as it could overflow an int.
    const uint8_t *row(int y) const { return pixels + int64_t(y) * bytesPerLine; }
};

// A range of lines or pixels with both ends included, so its length is last - first + 1.
struct Kept {
    int first;
    int last;
};

} // namespace

// Halves go up, also below zero: 2.5 gives 3 and -2.5 gives -2, where std::round() would give -3.
static int rounded(double value)
{
    return int(std::floor(value + 0.5));
}

// Cuts lines off both ends until a share of all the light is gone. The weights come in reverse order, so a dark
// band moves the opposite end. To change that would change every similarity.
static Kept linesToKeep(const std::vector<double> &weights, const ImageSignatureContext &context)
{
    const int last = int(weights.size()) - 1;
    const double barrier = std::accumulate(weights.begin(), weights.end(), 0.0) * context.cropBarrier;
    int first = 0, end = last;
    for (double sum = weights[0]; sum < barrier && first < last;)
        sum += weights[++first];
    for (double sum = weights[last]; sum < barrier && end > 0;)
        sum += weights[--end];
    const int most = rounded(last * context.maxCropRatio);
    return { std::min(first, most), std::max(end, last - most) };
}

static GreyView cropped(const GreyView &view, const ImageSignatureContext &context)
{
    constexpr int smallestSide = 100;
    if (!context.autoCrop || view.width < smallestSide || view.height < smallestSide)
        return view;
    std::vector<double> columns(view.width), rows(view.height);
    for (int y = 0; y < view.height; ++y) {
        const uint8_t *row = view.row(y);
        for (int x = 0; x < view.width; ++x) {
            columns[view.width - 1 - x] += row[x];
            rows[view.height - 1 - y] += row[x];
        }
    }
    const Kept x = linesToKeep(columns, context), y = linesToKeep(rows, context);
    // The result points into the same pixels and keeps their line length; nothing is copied.
    return { view.row(y.first) + x.first, view.bytesPerLine, x.last - x.first + 1, y.last - y.first + 1 };
}

// The mean of a pixel and its neighbours.
static double softLevel(const GreyView &view, int x, int y)
{
    // At the border only the neighbours that exist count: 4 pixels in a corner, 6 at an edge, 9
    // elsewhere.
    const int left = std::max(x - 1, 0), right = std::min(x + 1, view.width - 1);
    const int top = std::max(y - 1, 0), bottom = std::min(y + 1, view.height - 1);
    int sum = 0;
    for (int row = top; row <= bottom; ++row) {
        for (int column = left; column <= right; ++column)
            sum += view.row(row)[column];
    }
    return double(sum) / ((right - left + 1) * (bottom - top + 1));
}

// Where the sample of a grid cell begins on one axis, and how long it is.
static Kept sampleOf(int cell, int cells, int length, int sample)
{
    // The cells are spaced as if there were one more, and half of that spare cell is left free at
    // each end. For a length of 1000, 9 cells and a sample of 50, cell 0 begins at 50 and is 100
    // long; the sample sits in its middle, from 75 to 124.
    const double shift = (length - double(length) * cells / (cells + 1)) / 2;
    const double begin = double(cell) * (length - 1) / (cells + 1) + shift;
    const int cellLength = rounded(double(cell + 1) * (length - 1) / (cells + 1) + shift - begin);
    const int first = std::min(rounded(sample < cellLength ? begin + (cellLength - sample) / 2.0 : begin), length - 1);
    // Where the sample would run past the end, as in tiny pictures, a single pixel takes its
    // place.
    return { first, first + (length - first < sample ? 1 : sample) - 1 };
}

static std::vector<double> gridLevels(const GreyView &view, const ImageSignatureContext &context)
{
    const int cells = context.gridSize;
    // Samples are squares measured by the shorter side: 1000x800 with 9 cells and a ratio of 2
    // gives 800 / 20 = 40 pixels.
    const int sample = std::max(2, rounded(std::min(view.width, view.height) / ((cells + 1) * context.sampleRatio)));
    std::vector<double> levels;
    levels.reserve(size_t(cells) * cells);
    for (int column = 0; column < cells; ++column) {
        const Kept x = sampleOf(column, cells, view.width, sample);
        for (int row = 0; row < cells; ++row) {
            const Kept y = sampleOf(row, cells, view.height, sample);
            double sum = 0;
            for (int py = y.first; py <= y.last; ++py) {
                for (int px = x.first; px <= x.last; ++px)
                    sum += softLevel(view, px, py);
            }
            // Stored column by column, so a cell is found at column * cells + row.
            levels.push_back(sum / ((x.last - x.first + 1) * (y.last - y.first + 1)));
        }
    }
    return levels;
}

// Positive where the cell is lighter than its neighbour. Corners have 3 neighbours, edges 5 and
// inner cells 8, which makes 544 values for 9 cells a side.
static std::vector<double> neighbourDifferences(const std::vector<double> &levels, int cells)
{
    std::vector<double> differences;
    for (int column = 0; column < cells; ++column) {
        for (int row = 0; row < cells; ++row) {
            for (int x = std::max(column - 1, 0); x <= std::min(column + 1, cells - 1); ++x) {
                for (int y = std::max(row - 1, 0); y <= std::min(row + 1, cells - 1); ++y) {
                    if (x != column || y != row)
                        differences.push_back(levels[column * cells + row] - levels[x * cells + y]);
                }
            }
        }
    }
    return differences;
}

// Near the median; what lies beyond it counts as much lighter or darker.
static double strongDifference(std::vector<double> list)
{
    if (list.empty())
        return 0;
    std::sort(list.begin(), list.end());
    // The upper middle value and the next one are averaged: 3, 4, 6 gives (4 + 6) / 2 = 5. With
    // one or two values the last is taken.
    const size_t middle = list.size() / 2;
    const double value = list[middle], next = list[qMin(middle ? middle + 1 : 0, list.size() - 1)];
    const double mean = (value + next) / 2;
    return mean < value || mean > next ? value : mean;
}

bool ImageSignature::fromBitmap(const ImageSignatureContext &context, const ZOV_BITMAP &bitmap)
{
    // Cleared first, so that a refused bitmap leaves no old values behind.
    values.clear();
    if (bitmap.width < 1 || bitmap.height < 1 || bitmap.width > context.maxWidth || bitmap.height > context.maxHeight)
        return false;
    const GreyView view = cropped({ bitmap.data, bitmap.bytesPerLine, bitmap.width, bitmap.height }, context);
    const std::vector<double> differences = neighbourDifferences(gridLevels(view, context), context.gridSize);

    std::vector<double> darker, lighter;
    for (double difference : differences) {
        if (difference < -context.noiseCutoff)
            darker.push_back(difference);
        else if (difference > context.noiseCutoff)
            lighter.push_back(difference);
    }
    const double muchDarker = strongDifference(std::move(darker)), muchLighter = strongDifference(std::move(lighter));
    values.reserve(differences.size());
    for (double difference : differences) {
        // With a cutoff of 2 and a strong limit of 5, the differences 1.5, 4 and 6 become 0, 1 and
        // 2. A value equal to the limit still counts as weak.
        if (std::abs(difference) <= context.noiseCutoff)
            values.push_back(0);
        else if (difference < 0)
            values.push_back(difference < muchDarker ? -2 : -1);
        else
            values.push_back(difference > muchLighter ? 2 : 1);
    }
    return true;
}

// The Euclidean length of the values. It is 0 for an evenly grey picture too, although its
// signature is not empty.
double ImageSignature::length() const
{
    uint32_t sum = 0;
    for (int value : values)
        sum += value * value;
    return std::sqrt(double(sum));
}
