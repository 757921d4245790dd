#include "libzov/core/pixels/quantizer.h"

#include "libzov/core/parallel.h"
#include "libzov/core/pixels/colorhistogram.h"
#include "libzov/core/pixels/dithering.h"

#include <climits>
#include <cstring>
#include <memory>
#include <unordered_map>

using Color = std::array<int, 3>;

// How far a colour is shifted to become a cell, and how much the eye minds a step of each channel
constexpr Color cellShift = { 3, 2, 3 };
constexpr Color channelWeight = { 2, 3, 1 };

namespace {

class Histogram {
public:
    Histogram()
        : table(zovAllocColorHistogram(), zovFreeColorHistogram)
    {
        if (!table)
            throw std::bad_alloc();
        clear();
    }

    void clear()
    {
        for (int plane = 0; plane < ZOV_HISTOGRAM_PLANES; ++plane)
            std::memset(table[plane], 0, ZOV_HISTOGRAM_ROWS * sizeof *table[plane]);
    }

    uint16_t &of(const Color &color) const
    {
        return table[color[0] >> cellShift[0]][color[1] >> cellShift[1]][color[2] >> cellShift[2]];
    }

private:
    std::unique_ptr<ZOV_HISTOGRAM_PLANE[], void (*)(ZOV_HISTOGRAM_PLANE *)> table;
};

struct Cell {
    Color color;
    int count;
};

// A range of the list of cells
struct Box {
    Box(Cell *first, Cell *end);

    Cell *first, *end;
    int64_t population = 0;
    Color mean = {};
    int longestAxis = 0;
    int length = 0;
};

} // namespace

Box::Box(Cell *firstCell, Cell *endCell)
    : first(firstCell)
    , end(endCell)
{
    for (const Cell *cell = first; cell != end; ++cell)
        population += cell->count;
    for (int axis = 0; axis < 3; ++axis) {
        int low = 255, high = 0;
        int64_t sum = 0;
        for (const Cell *cell = first; cell != end; ++cell) {
            low = std::min(low, cell->color[axis]);
            high = std::max(high, cell->color[axis]);
            sum += int64_t(cell->color[axis]) * cell->count;
        }
        mean[axis] = int((sum + population / 2) / population);
        if ((high - low) * channelWeight[axis] > length) {
            length = (high - low) * channelWeight[axis];
            longestAxis = axis;
        }
    }
}

static void setEntry(ZOV_COLORMAP *map, int index, const Color &color)
{
    map->red[index] = color[0];
    map->green[index] = color[1];
    map->blue[index] = color[2];
}

static Color pixelAt(const std::vector<uint8_t> &row, size_t x)
{
    return { row[3 * x], row[3 * x + 1], row[3 * x + 2] };
}

static bool keepExactColors(const ZovRowReader &picture, int colors, ZOV_BITMAP *target)
{
    std::unordered_map<int, int> indices;
    ZOV_COLORMAP map = *target->colorMap;
    std::vector<uint8_t> row(size_t(target->width) * 3);
    for (int y = 0; y < target->height; ++y) {
        picture.read(y, ZOV_RGB, row.data());
        for (int x = 0; x < target->width; ++x) {
            const Color color = pixelAt(row, x);
            const auto [entry, isNew] = indices.try_emplace(color[0] << 16 | color[1] << 8 | color[2], indices.size());
            if (entry->second == colors)
                return false;
            if (isNew)
                setEntry(&map, entry->second, color);
            zovRow(target, y)[x] = entry->second;
        }
    }
    *target->colorMap = map;
    return true;
}

// choose(colour, x, y) answers the index of a pixel.
template <typename Choose>
static void mapPixels(const ZovRowReader &picture, ZOV_BITMAP *target, const Choose &choose)
{
    zovParallelRows(target->height, int64_t(target->width) * 4, [&](int first, int end) {
        std::vector<uint8_t> row(size_t(target->width) * 3);
        for (int y = first; y < end; ++y) {
            picture.read(y, ZOV_RGB, row.data());
            uint8_t *out = zovRow(target, y);
            for (int x = 0; x < target->width; ++x)
                out[x] = choose(pixelAt(row, x), x, y);
        }
    });
}

static void ditherIntoCube(const ZovRowReader &picture, int colors, ZOV_BITMAP *target)
{
    Color levels = { 1, 1, 1 };
    for (bool grown = true; grown;) {
        grown = false;
        for (const int axis : { 1, 0, 2 }) {
            if (levels[0] * levels[1] * levels[2] / levels[axis] * (levels[axis] + 1) <= colors) {
                ++levels[axis];
                grown = true;
            }
        }
    }
    const auto shade = [&](int axis, int level) { return level % levels[axis] * 255 / std::max(levels[axis] - 1, 1); };
    for (int i = 0; i < levels[0] * levels[1] * levels[2]; ++i)
        setEntry(target->colorMap, i, { shade(0, i / levels[2] / levels[1]), shade(1, i / levels[2]), shade(2, i) });

    const ZovDitherPattern pattern(ZOV_DITHER_ORDERED);
    mapPixels(picture, target, [&](const Color &color, int x, int y) {
        int index = 0;
        for (int axis = 0; axis < 3; ++axis)
            index = index * levels[axis] + pattern.level(color[axis], levels[axis], x, y);
        return index;
    });
}

// Stretched over the whole range, so that paper stays white and ink black.
static int levelOfCell(int cell, int axis)
{
    return cell * 255 / (255 >> cellShift[axis]);
}

static Color colorOfCell(const Color &member)
{
    Color color;
    for (int axis = 0; axis < 3; ++axis)
        color[axis] = levelOfCell(member[axis] >> cellShift[axis], axis);
    return color;
}

static std::vector<Cell> countColors(const ZovRowReader &picture, const ZOV_BITMAP &size, const Histogram &histogram)
{
    std::vector<Cell> cells;
    std::vector<uint8_t> row(size_t(size.width) * 3);
    for (int y = 0; y < size.height; ++y) {
        picture.read(y, ZOV_RGB, row.data());
        for (int x = 0; x < size.width; ++x) {
            uint16_t &count = histogram.of(pixelAt(row, x));
            if (!count)
                cells.push_back({ colorOfCell(pixelAt(row, x)), 0 });
            count += count < UINT16_MAX;
        }
    }
    for (Cell &cell : cells)
        cell.count = histogram.of(cell.color);
    return cells;
}

// Between two different levels, as near to the median as they allow.
static Cell *splitAtMedian(const Box &box)
{
    const int axis = box.longestAxis;
    std::stable_sort(
        box.first, box.end, [axis](const Cell &a, const Cell &b) { return a.color[axis] < b.color[axis]; });
    Cell *best = nullptr;
    int64_t below = 0, bestDistance = INT64_MAX;
    for (Cell *cell = box.first + 1; cell != box.end; ++cell) {
        below += cell[-1].count;
        const int64_t distance = std::abs(2 * below - box.population);
        if (cell->color[axis] != cell[-1].color[axis] && distance < bestDistance) {
            best = cell;
            bestDistance = distance;
        }
    }
    return best;
}

static std::vector<Color> choosePalette(std::vector<Cell> &cells, int colors)
{
    // Weighing both serves wide areas of sky as well as the few pixels of a red flower.
    const auto need = [](const Box &box) { return box.population * box.length * box.length; };
    std::vector<Box> boxes = { Box(cells.data(), cells.data() + cells.size()) };
    while (int(boxes.size()) < colors) {
        Box &box = *std::max_element(
            boxes.begin(), boxes.end(), [&](const Box &a, const Box &b) { return need(a) < need(b); });
        if (!box.length)
            break;
        Cell *middle = splitAtMedian(box);
        const Box upper(middle, box.end);
        box = Box(box.first, middle);
        boxes.push_back(upper);
    }
    std::vector<Color> palette;
    for (const Box &box : boxes)
        palette.push_back(box.mean);
    return palette;
}

static int nearestEntry(const std::vector<Color> &palette, const Color &color)
{
    int best = 0, bestDistance = INT_MAX;
    for (int index = 0; index < int(palette.size()); ++index) {
        int distance = 0;
        for (int axis = 0; axis < 3; ++axis) {
            const int difference = (palette[index][axis] - color[axis]) * channelWeight[axis];
            distance += difference * difference;
        }
        if (distance < bestDistance) {
            best = index;
            bestDistance = distance;
        }
    }
    return best;
}

// `inverse` holds for each cell its index plus 1, or 0 while nobody has asked.
static void diffuse(
    const ZovRowReader &picture, const std::vector<Color> &palette, const Histogram &inverse, ZOV_BITMAP *target)
{
    ZovErrorDiffusion<3> diffusion(target->width);
    std::vector<uint8_t> row(size_t(target->width) * 3);
    for (int y = 0; y < target->height; ++y) {
        picture.read(y, ZOV_RGB, row.data());
        uint8_t *out = zovRow(target, y);
        diffusion.diffuseRow(row.data(), [&](int x, const Color &wanted) {
            uint16_t &entry = inverse.of(wanted);
            if (!entry)
                entry = nearestEntry(palette, colorOfCell(wanted)) + 1;
            out[x] = entry - 1;
            return palette[entry - 1];
        });
    }
}

void zovQuantize(const ZovRowReader &picture, int colors, int dithering, ZOV_BITMAP *target)
{
    if (keepExactColors(picture, colors, target))
        return;
    constexpr int smallestCube = 8; // two levels of each channel; a smaller one has no blue
    if (dithering == ZOV_DITHER_ORDERED && colors >= smallestCube)
        return ditherIntoCube(picture, colors, target);

    Histogram histogram;
    std::vector<Cell> cells = countColors(picture, *target, histogram);
    const std::vector<Color> palette = choosePalette(cells, colors);
    for (size_t index = 0; index < palette.size(); ++index)
        setEntry(target->colorMap, int(index), palette[index]);

    histogram.clear();
    if (dithering == ZOV_DITHER_FLOYD_STEINBERG || dithering == ZOV_DITHER_ORDERED)
        return diffuse(picture, palette, histogram, target);
    for (const Cell &cell : cells)
        histogram.of(cell.color) = nearestEntry(palette, cell.color);
    mapPixels(picture, target, [&](const Color &color, int, int) { return histogram.of(color); });
}
