#include "viewer/tools/toolprocesses.h"

#include "libzov/ops/zovops.h"
#include "tools/actions/corners.h"
#include "views/picture/bitmapobject.h"

#include <QPainter>

QImage paintableImage(const Bitmap &bitmap)
{
    QImage image = (bitmap.type() == ZOV_CMYK ? bitmap.toRgb() : bitmap).toImage();
    image.convertTo(image.hasAlphaChannel() ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    return image;
}

int BitmapProcessCrop::run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *)
{
    if (angle <= 0.01)
        return cropWithRegions(source, target, zovRect(rect));

    // Turning the image back makes the selection upright; only its centre moves.
    ZovScopedBitmap turned;
    if (int status = zovRotateAngle(source, &turned, -angle, nullptr))
        return status;
    // In grey the file of a fax would be ten times as large.
    if (source->type == ZOV_BINARY && turned.type == ZOV_GREY)
        zovChangeColorDepth(&turned, nullptr, ZOV_TO_BINARY);
    turnRegions(&turned, { source->width, source->height }, -angle);
    QTransform toTurned;
    toTurned.translate(turned.width / 2.0, turned.height / 2.0);
    toTurned.rotate(-angle);
    toTurned.translate(-source->width / 2.0, -source->height / 2.0);
    QRectF upright(rect);
    upright.moveCenter(toTurned.map(upright.center()));
    return cropWithRegions(&turned, target, zovRect({ upright.topLeft().toPoint(), rect.size() }));
}

int BitmapProcessSpotlight::run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *)
{
    uint8_t levels[256];
    zovMakeBrightnessLut(levels, brightness);
    const int tints[] = { red, green, blue };
    uint8_t tables[3 * 256];
    for (int i = 0; i < 3 * 256; ++i)
        tables[i] = uint8_t(qBound(0, levels[i % 256] * opacity / 100 + tints[i / 256], 255));

    int status = zovApplyChannelLuts(source, target, nullptr, tables);
    if (!status && blur > 0)
        status = zovStackBlur(target, nullptr, blur);
    for (const QRect &rect : qAsConst(rects)) {
        // The rectangles may have been drawn on a larger image.
        const ZOV_RECT lit = zovRect(rect & QRect(0, 0, source->width, source->height));
        if (!status && lit.width > 0)
            status = zovBlendBitmap(source, &lit, target, lit.x, lit.y, 255, false);
    }
    return status;
}

Bitmap &BitmapProcessObject::process(Bitmap &result, const Bitmap &source, const QRect &)
{
    QImage image = paintableImage(source);
    if (image.isNull())
        return result = source;
    {
        QPainter painter(&image);
        object->paint(&painter);
    }
    result = Bitmap::fromImage(image);
    if (result.isNull())
        return result;
    ZOV_BITMAP *record = result.zovBitmap();
    const uint16_t origin = record->origin;
    zovCopyBitmapProperties(record, source.zovBitmap());
    record->origin = origin;
    // Profiles of grey and CMYK pictures don't describe RGB pixels.
    if (source.type() & (ZOV_GREY | ZOV_CMYK))
        result.cleanMetadata(Bitmap::CleanIcc);
    return result;
}
