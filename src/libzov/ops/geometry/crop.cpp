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
    const uint8_t *color;
    int greyValue;
    int tolerance;
    bool exactAlpha; // without a tolerance, alpha has to be equal too
};

// Tells the pixels of a border from the content.
class Border {
public:
    Border(const ZOV_BITMAP &bitmap, const BorderRule &rule)
        : bitmap(bitmap)
        , layout(bitmap)
        , tolerance(std::clamp(rule.tolerance, 0, 1000))
        , comparesAlpha(rule.exactAlpha && !tolerance && hasAlpha(bitmap))
    {
        if (isBinary(bitmap)) {
            value = rule.color ? rgbOf(rule.color).sum() > 0 : zovGetPixelBit(bitmap.data, 0);
        } else if (isGrey(bitmap)) {
            value = !rule.color ? *bitmap.data : rule.greyValue >= 0 ? rule.greyValue : levelOf(rgbOf(rule.color));
        } else {
            color = rule.color ? rgbOf(rule.color) : colorAt(bitmap.data);
            if (comparesAlpha)
                value = rule.color ? rule.color[3] : bitmap.data[layout.alpha];
        }
    }

    bool contains(const uint8_t *row, int x) const
    {
        if (isBinary(bitmap))
            return zovGetPixelBit(row, x) == value;
        const uint8_t *pixel = row + ptrdiff_t(x) * layout.size;
        if (isGrey(bitmap))
            return std::abs(*pixel - value) <= tolerance;
        return colorAt(pixel).squaredDistance(color) <= tolerance * tolerance
            && (!comparesAlpha || pixel[layout.alpha] == value);
    }

private:
    Rgb colorAt(const uint8_t *pixel) const
    {
        return isMapped(bitmap) ? entryOf(*bitmap.colorMap, *pixel) : layout.read(pixel);
    }

    int levelOf(Rgb wanted) const
    {
        const int last = hasFewLevels(bitmap) ? bitmap.colorsUsed - 1 : 255;
        for (int level = 0; level <= last; ++level) {
            const int shown = level * 255 / last;
            if (wanted.squaredDistance({ shown, shown, shown }) == 0)
                return level;
        }
        return 0;
    }

    const ZOV_BITMAP &bitmap;
    const Layout layout;
    const int tolerance;
    const bool comparesAlpha;
    Rgb color = {};
    int value = 0; // the bit, the grey level or the alpha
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

static int findContent(const ZOV_BITMAP &source, const BorderRule &rule, Content *content)
{
    Input in;
    if (int status = in.open(source, Form::Bytes))
        return status;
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

int zovAutoCrop(ZOV_BITMAP *source, ZOV_BITMAP *target, const uint8_t *color, int greyValue, int tolerance, int sides)
{
    Content content;
    if (int status = zovGuarded([&] { return findContent(*source, { color, greyValue, tolerance, true }, &content); }))
        return status;
    if (content.rows.empty())
        return ZOV_BAD_ARGUMENT;
    if (isBinary(*source))
        sides = ZOV_SIDE_ALL;
    const int left = sides & ZOV_SIDE_LEFT ? content.columns.front() : 0;
    const int top = sides & ZOV_SIDE_TOP ? content.rows.front() : 0;
    const int right = sides & ZOV_SIDE_RIGHT ? content.columns.back() + 1 : source->width;
    const int bottom = sides & ZOV_SIDE_BOTTOM ? content.rows.back() + 1 : source->height;
    return cutOut(source, target, { left, top, right - left, bottom - top });
}

int zovAutoCropAll(ZOV_BITMAP *source, ZOV_BITMAP *target, const uint8_t *color, int tolerance)
{
    return zovAutoCrop(source, target, color, -1, tolerance, ZOV_SIDE_ALL);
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
    if (isBinary(*source))
        return zovAutoCropAll(source, target, color, tolerance);
    if (source->width <= 0)
        return ZOV_TYPE_NOT_SUPPORTED;
    return produce(source, target, [&](Image &result) -> int {
        Content content;
        if (int status = findContent(*source, { color, -1, tolerance, false }, &content))
            return status;
        if (content.rows.empty())
            return ZOV_TYPE_NOT_SUPPORTED;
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
    return produce(source, target, [&](Image &result) {
        if (int status = allocateLike(result, *source, width, height))
            return status;
        if (width > source->width || height > source->height)
            zovFillBitmap(&result, color ? color : opaqueBlack);
        const int dx = int(int64_t(width - source->width) * column / 2),
                  dy = int(int64_t(height - source->height) * row / 2);
        const ZOV_RECT covered
            = { std::max(dx, 0), std::max(dy, 0), std::min(width, source->width), std::min(height, source->height) };
        forRows(
            covered, [&](int y) { copyPixels(*source, covered.x - dx, y - dy, result, covered.x, y, covered.width); });
        return 0;
    });
}
