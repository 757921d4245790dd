#include "libzov/ops/filters/window.h"

namespace ops {

static void copyPadded(const ZOV_BITMAP &bitmap, int x, int y, int count, uint8_t *out)
{
    const int size = bitmap.bytesPerPixel;
    for (; count > 0; --count, ++x, out += size)
        memcpy(out, pixelOf(bitmap, std::clamp(x, 0, bitmap.width - 1), y), size);
}

// Away from the left and right edge a window looks straight into the picture, so the pixels near those
// edges form runs of their own.
static int runLength(const ZOV_BITMAP &bitmap, int x, int end, int size)
{
    const int innerStart = size / 2, innerEnd = bitmap.width - (size - 1) / 2;
    const int limit = x < innerStart ? innerStart : x < innerEnd ? innerEnd : end;
    return std::min(std::min(limit, end) - x, Window::maximumCount / bitmap.bytesPerPixel);
}

static void filterRow(
    const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area, int y, int size, int alpha, const WindowFilter &filter)
{
    uint8_t padded[Window::maximumSize][2 * Window::maximumSize * 4];
    Window window;
    window.size = size;
    window.step = in.bytesPerPixel;
    window.alpha = alpha;
    for (int x = area.x, end = area.x + area.width; x < end;) {
        const int length = runLength(in, x, end, size), left = x - size / 2, span = length + size - 1;
        const bool inside = left >= 0 && left + span <= in.width;
        for (int i = 0; i < size; ++i) {
            const int row = std::clamp(y - size / 2 + i, 0, in.height - 1);
            if (!inside)
                copyPadded(in, left, row, span, padded[i]);
            window.rows[i] = inside ? pixelOf(in, left, row) : padded[i];
        }
        window.count = length * window.step;
        filter(window, pixelOf(out, x, y));
        x += length;
    }
}

static void copyAlpha(const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area, int y)
{
    const int offset = Layout(in).alpha;
    const uint8_t *from = pixelOf(in, area.x, y) + offset;
    uint8_t *to = pixelOf(out, area.x, y) + offset;
    for (ptrdiff_t i = 0, count = area.width; i < count; ++i)
        to[4 * i] = from[4 * i];
}

int filterWindows(
    ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size, Alpha alpha, const WindowFilter &filter)
{
    const auto draw = [&](const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area) {
        const int alphaOffset = alpha == Alpha::Kept && isSeeThrough(in) ? Layout(in).alpha : -1;
        const auto drawRow = [&](int y) {
            filterRow(in, out, area, y, size, alphaOffset, filter);
            if (alpha == Alpha::Kept && hasAlpha(in))
                copyAlpha(in, out, area, y);
        };
        forRows(area, drawRow, size);
    };
    return render(
        source, target, region, Form::Values, draw, alpha == Alpha::Filtered ? Weigh::ByAlpha : Weigh::Equally);
}

} // namespace ops
