#include "views/edit/bitmapprocesses.h"

#include "image/pictureload.h"
#include "image/zovfrontend.h"
#include "libzov/ops/zovops.h"
#include "metadata/xmp/xmpmetadata.h"

#include <QTransform>

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

static std::array<uint8_t, 4> colorBytes(const QColor &color, uint8_t alpha = 255)
{
    return { uint8_t(color.red()), uint8_t(color.green()), uint8_t(color.blue()), alpha };
}

Bitmap &LibraryProcess::process(Bitmap &result, const Bitmap &source, const QRect &area)
{
    const ZOV_RECT region = area.isEmpty() ? ZOV_RECT{} : zovRect(area);
    ZovScopedBitmap target;
    return result = source.isNull() || run(source.zovBitmap(), &target, &region) ? Bitmap() : Bitmap(&target);
}

int ZovBitmapProcess::run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area)
{
    return function(source, target, area);
}

int BitmapProcessCut::run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area)
{
    return zovFillRect(source, target, area, colorBytes(inProfileOf(*source, color), 0).data());
}

int BitmapProcessPaste::run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *)
{
    ZovScopedBitmap overlay;
    int status = zovCloneBitmap(pasted.zovBitmap(), &overlay);
    if (!status && !rect.isEmpty())
        status = zovResize(&overlay, nullptr, rect.width(), rect.height(), 0);
    if (!status)
        status = zovCloneBitmap(source, target);
    const QPoint corner = rect.isEmpty() ? QPoint() : rect.topLeft();
    return status ? status : zovBlendBitmap(&overlay, nullptr, target, corner.x(), corner.y(), 255, true);
}

int BitmapProcessRedeyes::run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area)
{
    const int status = zovCloneBitmap(source, target);
    return status ? status : zovRedEyes(target, area);
}

// What most of the picture's edge looks like.
static std::array<uint8_t, 4> edgeColor(const ZOV_BITMAP *image)
{
    std::vector<uint8_t> levels[3];
    const auto add = [&](int x, int y) {
        uint8_t rgba[4];
        zovGetPixelRgba(image, x, y, rgba);
        for (int i = 0; i < 3; ++i)
            levels[i].push_back(rgba[i]);
    };
    for (int x = 0; x < image->width; ++x) {
        add(x, 0);
        add(x, image->height - 1);
    }
    for (int y = 0; y < image->height; ++y) {
        add(0, y);
        add(image->width - 1, y);
    }
    const auto median = [](std::vector<uint8_t> &channel) {
        const auto middle = channel.begin() + channel.size() / 2;
        std::nth_element(channel.begin(), middle, channel.end());
        return *middle;
    };
    return { median(levels[0]), median(levels[1]), median(levels[2]), 255 };
}

int ZovDeskew::run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *)
{
    constexpr double darkness = 0.4; // of ink
    const bool smooth = source->type != ZOV_BINARY;
    if (int status = zovAutoDeskew(source, target, darkness, smooth, edgeColor(source).data()))
        return status;
    // The angle is too small to matter to them.
    const QSize before(source->width, source->height);
    QRectF place(QPointF(), before);
    place.moveCenter({ target->width / 2.0, target->height / 2.0 });
    placeRegions(target, before, place);
    return ZOV_OK;
}

int BitmapProcessAutoCrop::run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *)
{
    std::array<uint8_t, 4> border = colorBytes(color);
    if (method == 0) {
        const int x = position == TopRight || position == BottomRight ? source->width - 1 : 0;
        const int y = position == BottomLeft || position == BottomRight ? source->height - 1 : 0;
        zovGetPixelRgba(source, x, y, border.data());
    }
    return autoCropWithRegions(source, target, border.data(), tolerance, direction);
}

int BitmapProcessOffset::run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *)
{
    return offsetWithRegions(source, target, { horz, -vert }, colorBytes(inProfileOf(*source, color)).data(), method);
}

int BitmapProcessOldCamera::run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *)
{
    return zovOldCamera(source, target, power, sepia, shadow);
}

int BitmapProcessShadowHighlight::run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area)
{
    return zovShadowHighlight(source, target, area, shadow, highlight);
}

int BitmapProcessVignetting::run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *)
{
    return zovVignette(source, target, power, radius, xoffset, yoffset, colorBytes(inProfileOf(*source, color)).data());
}

int BitmapProcessWhiteBalance::run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area)
{
    return zovAutoWhiteBalance(source, target, area, value / 200.0);
}

void moveRegions(ZOV_BITMAP *result, const QSize &before, const std::function<QRectF(const QRectF &)> &move)
{
    const QSize after(result->width, result->height);
    const auto place = [&](const QRectF &region) {
        const QTransform toPixels = QTransform::fromScale(before.width(), before.height());
        return QTransform::fromScale(1.0 / after.width(), 1.0 / after.height()).mapRect(move(toPixels.mapRect(region)));
    };
    ZOV::moveRegions(&result->metadata, before, after, withoutCropped(place));
}

void placeRegions(ZOV_BITMAP *result, const QSize &before, const QRectF &place)
{
    const QTransform transform = QTransform::fromTranslate(place.x(), place.y())
                                     .scale(place.width() / before.width(), place.height() / before.height());
    moveRegions(result, before, [&](const QRectF &region) { return transform.mapRect(region); });
}

int cropWithRegions(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT &rect)
{
    const QSize before(source->width, source->height);
    if (int status = zovCrop(source, target, &rect))
        return status;
    placeRegions(target ? target : source, before, QRectF({ -qMax(rect.x, 0) * 1.0, -qMax(rect.y, 0) * 1.0 }, before));
    return ZOV_OK;
}

int autoCropWithRegions(ZOV_BITMAP *source, ZOV_BITMAP *target, const uint8_t *color, int tolerance, int sides)
{
    const QSizeF before(source->width, source->height);
    QPointF start;
    if (ZOV::xmpMentions(source->metadata, "Region")) {
        // What these two sides lose is where the rest begins.
        ZovScopedBitmap corner;
        if (int status = zovAutoCrop(source, &corner, color, tolerance, sides & (ZOV_SIDE_LEFT | ZOV_SIDE_TOP)))
            return status;
        start = { corner.width - before.width(), corner.height - before.height() };
    }
    if (int status = zovAutoCrop(source, target, color, tolerance, sides))
        return status;
    placeRegions(target ? target : source, before.toSize(), QRectF(start, before));
    return ZOV_OK;
}

int resizeCanvasWithRegions(
    ZOV_BITMAP *source, ZOV_BITMAP *target, const QSize &size, const uint8_t *color, int position)
{
    const QSize before(source->width, source->height);
    if (int status = zovResizeCanvas(source, target, size.width(), size.height(), color, position))
        return status;
    // In each direction, the old picture begins at the start, in the middle or at the end.
    const QSize space = size - before;
    const QPoint corner(space.width() * (position % 3) / 2, space.height() * (position / 3) / 2);
    placeRegions(target ? target : source, before, QRectF(corner, before));
    return ZOV_OK;
}

int offsetWithRegions(ZOV_BITMAP *source, ZOV_BITMAP *target, const QPoint &distance, const uint8_t *color, int method)
{
    const QSizeF size(source->width, source->height);
    ZOV_BITMAP *result = target ? target : source;
    if (int status = zovOffset(source, target, distance.x(), distance.y(), color, method))
        return status;
    constexpr int wrapAround = 2;
    moveRegions(result, size.toSize(), [=](const QRectF &region) {
        QPointF center = region.center() + distance;
        if (method == wrapAround)
            center -= QPointF(std::floor(center.x() / size.width()) * size.width(),
                std::floor(center.y() / size.height()) * size.height());
        return region.translated(center - region.center());
    });
    return ZOV_OK;
}

int rotateKeepOrientation(ZOV_BITMAP *source, ZOV_BITMAP *target, int degrees)
{
    const int status = zovRotate(source, target, degrees);
    ZOV_BITMAP *result = target ? target : source;
    if (!status)
        ZOV::setOrientation(result->metadata, 1);
    if (!status && degrees % 90 == 0) {
        static const int orientations[] = { 1, 6, 3, 8 };
        ZOV::turnRegions(
            &result->metadata, QSize(result->width, result->height), orientations[(degrees / 90 % 4 + 4) % 4]);
    }
    return status;
}

int flipWithRegions(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area, bool vertically)
{
    const int status = (vertically ? zovFlipVertical : zovFlipHorizontal)(source, target, area);
    ZOV_BITMAP *result = target ? target : source;
    if (!status && (!area || !area->width || !area->height))
        ZOV::turnRegions(&result->metadata, QSize(result->width, result->height), vertically ? 4 : 2);
    return status;
}
