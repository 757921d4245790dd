// Cutting pictures down, by hand or by their borders, and putting them on a new canvas.
#include "libzov/ops/operation.h"

#include <mutex>
#include <vector>

using namespace ops;

static int cutOut(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT &stored)
{
    return produce(source, target, [&](Image &result) {
        if (int status = allocateLike(result, *source, stored.width, stored.height))
            return status;
        forRows(
            wholeOf(result), [&](int y) { copyPixels(*source, stored.x, stored.y + y, result, 0, y, stored.width); });
        return 0;
    });
}

int zovCrop(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *rect)
{
    if (!rect)
        return keep(source, target);
    ZOV_RECT area;
    if (rect->width <= 0 || rect->height <= 0 || zovClipRect(source, rect, &area))
        return ZOV_BAD_ARGUMENT;
    if (isBottomUp(*source))
        area.y = source->height - area.y - area.height;
    return cutOut(source, target, area);
}

namespace {

struct BorderRule {
    const uint8_t *color; // null: the picture tells
    int tolerance;
    bool exactAlpha; // without a tolerance, alpha has to be equal too
};

// Tells the pixels of a border from the content. What is wholly transparent is border, whatever colour hides there, and
// on a transparent ground nothing else is.
class Border {
public:
    Border(const ZOV_BITMAP &bitmap, const BorderRule &rule)
        : layout(bitmap)
        , color(rule.color ? rgbOf(rule.color) : layout.read(firstOf(bitmap)))
        , tolerance(std::clamp(rule.tolerance, 0, 1000))
        , comparesGreys(isGrey(bitmap) && color.red == color.green && color.red == color.blue)
        , comparesAlpha(rule.exactAlpha && !tolerance && hasAlpha(bitmap))
        , hasClearGround(isClearAtEdge(bitmap))
    {
        if (comparesAlpha)
            alpha = rule.color ? rule.color[3] : firstOf(bitmap)[layout.alpha];
    }

    bool contains(const uint8_t *row, int x) const
    {
        const uint8_t *pixel = row + ptrdiff_t(x) * layout.size;
        if (isClear(pixel) || hasClearGround)
            return isClear(pixel);
        if (comparesGreys)
            return std::abs(*pixel - color.red) <= tolerance;
        return layout.read(pixel).squaredDistance(color) <= tolerance * tolerance
            && (!comparesAlpha || pixel[layout.alpha] == alpha);
    }

private:
    bool isClear(const uint8_t *pixel) const { return layout.alpha >= 0 && !pixel[layout.alpha]; }

    // Beside a round corner, whose own pixels are clear.
    const uint8_t *firstOf(const ZOV_BITMAP &bitmap) const
    {
        return isClear(bitmap.data) ? pixelOf(bitmap, bitmap.width / 2, 0) : bitmap.data;
    }

    // At more than an eighth of the edge: single pixels and round corners are no ground, and lettering may touch it.
    bool isClearAtEdge(const ZOV_BITMAP &bitmap) const
    {
        const int right = bitmap.width - 1, bottom = bitmap.height - 1;
        int found = 0;
        for (int x = 0; x <= right; ++x)
            found += isClear(pixelOf(bitmap, x, 0)) + isClear(pixelOf(bitmap, x, bottom));
        for (int y = 1; y < bottom; ++y)
            found += isClear(pixelOf(bitmap, 0, y)) + isClear(pixelOf(bitmap, right, y));
        return found > (right + bottom) / 4;
    }

    const Layout layout;
    const Rgb color;
    const int tolerance;
    const bool comparesGreys, comparesAlpha, hasClearGround;
    int alpha = 255;
};

// The stored rows and columns that hold anything but border.
struct Content {
    std::vector<int> rows, columns;
};

} // namespace

static std::vector<int> marked(const std::vector<char> &marks)
{
    std::vector<int> indexes;
    for (size_t i = 0; i < marks.size(); ++i) {
        if (marks[i])
            indexes.push_back(int(i));
    }
    return indexes;
}

static int findContent(const ZOV_BITMAP &source, BorderRule rule, Content *content)
{
    Input in;
    if (int status = in.open(source, Form::Values))
        return status;
    if (rule.color && hasAlpha(*in) && !rule.color[3])
        rule.color = nullptr; // it was read from a round corner
    const Border border(*in, rule);
    std::vector<char> rows(in->height), columns(in->width);
    std::mutex mutex;
    zovParallelRows(in->height, in->width, [&](int begin, int end) {
        std::vector<char> seen(in->width);
        for (int y = begin; y < end; ++y) {
            bool any = false;
            for (int x = 0; x < in->width; ++x) {
                if (!(any && seen[x]) && !border.contains(rowOf(*in, y), x))
                    seen[x] = any = true;
            }
            rows[y] = any;
        }
        const std::lock_guard lock(mutex);
        std::transform(seen.begin(), seen.end(), columns.begin(), columns.begin(), std::logical_or());
    });
    *content = { marked(rows), marked(columns) };
    return 0;
}

int zovAutoCrop(ZOV_BITMAP *source, ZOV_BITMAP *target, const uint8_t *color, int tolerance, int sides)
{
    Content content;
    if (int status = zovGuarded([&] { return findContent(*source, { color, tolerance, true }, &content); }))
        return status;
    if (content.rows.empty())
        return ZOV_BAD_ARGUMENT;
    const int left = sides & ZOV_SIDE_LEFT ? content.columns.front() : 0;
    const int top = sides & ZOV_SIDE_TOP ? content.rows.front() : 0;
    const int right = sides & ZOV_SIDE_RIGHT ? content.columns.back() + 1 : source->width;
    const int bottom = sides & ZOV_SIDE_BOTTOM ? content.rows.back() + 1 : source->height;
    return cutOut(source, target, { left, top, right - left, bottom - top });
}

int zovAutoCropAll(ZOV_BITMAP *source, ZOV_BITMAP *target, const uint8_t *color, int tolerance)
{
    return zovAutoCrop(source, target, color, tolerance, ZOV_SIDE_ALL);
}

static void copyColumns(const ZOV_BITMAP &from, int fromY, const std::vector<int> &columns, ZOV_BITMAP &to, int toY)
{
    for (int start = 0, end = 1; start < to.width; start = end++) {
        while (end < to.width && columns[end] == columns[end - 1] + 1)
            ++end;
        copyPixels(from, columns[start], fromY, to, start, toY, end - start);
    }
}

int zovZealousCrop(ZOV_BITMAP *source, ZOV_BITMAP *target, const uint8_t *color, int tolerance)
{
    if (source->width <= 0)
        return ZOV_BAD_ARGUMENT;
    return produce(source, target, [&](Image &result) -> int {
        Content content;
        if (int status = findContent(*source, { color, tolerance, false }, &content))
            return status;
        if (content.rows.empty())
            return ZOV_BAD_ARGUMENT;
        if (int status = allocateLike(result, *source, int(content.columns.size()), int(content.rows.size())))
            return status;
        forRows(wholeOf(result), [&](int y) { copyColumns(*source, content.rows[y], content.columns, result, y); });
        return 0;
    });
}

int zovResizeCanvas(ZOV_BITMAP *source, ZOV_BITMAP *target, int width, int height, const uint8_t *color, int position)
{
    if (position < 0 || position > 8)
        position = 4;
    const int column = position % 3, row = isBottomUp(*source) ? 2 - position / 3 : position / 3;
    const bool grows = width > source->width || height > source->height;
    if (!color)
        color = opaqueBlack;
    return produce(source, target, [&](Image &result) {
        Input in;
        if (int status = in.open(*source, grows ? formToHold(*source, color) : Form::Stored))
            return status;
        if (int status = allocateLike(result, *in, width, height))
            return status;
        if (grows)
            zovFillBitmap(&result, color);
        const int dx = int(int64_t(width - source->width) * column / 2),
                  dy = int(int64_t(height - source->height) * row / 2);
        const ZOV_RECT covered
            = { std::max(dx, 0), std::max(dy, 0), std::min(width, source->width), std::min(height, source->height) };
        forRows(covered, [&](int y) { copyPixels(*in, covered.x - dx, y - dy, result, covered.x, y, covered.width); });
        return 0;
    });
}
