#include "tools/adjust/sizeprocesses.h"

#include "image/pictureload.h"
#include "libzov/ops/zovops.h"
#include "views/edit/bitmapprocesses.h"

Bitmap &BitmapProcessResize::process(Bitmap &result, const Bitmap &source, const QRect &)
{
    result = drawn.isNull() ? source : drawn;
    result.detach();
    if (method != KeepPixels && !result.isNull()) {
        ZOV_BITMAP *image = result.zovBitmap();
        const bool inLinearLight = gammaCorrect && width < image->width && height < image->height;
        int status = (inLinearLight ? zovResizeInLinearLight : zovResize)(image, nullptr, width, height, method);
        if (!status && sharpen > 0)
            status = zovSharpen(image, nullptr, nullptr, sharpen);
        if (status)
            return result = Bitmap();
        // Some are kept in pixels, and all with the size that they are for.
        placeRegions(image, source.size(), QRectF({}, result.size()));
    }
    if (resolution > 0)
        result.setDpi(resolution, resolution, true);
    return result;
}

Bitmap &BitmapProcessCanvasResize::process(Bitmap &result, const Bitmap &source, const QRect &)
{
    if (source.isNull())
        return result = Bitmap();
    const QColor ground = inProfileOf(*source.zovBitmap(), color);
    const uint8_t fill[4]
        = { uint8_t(ground.red()), uint8_t(ground.green()), uint8_t(ground.blue()), uint8_t(ground.alpha()) };
    ZovScopedBitmap target;
    if (resizeCanvasWithRegions(source.zovBitmap(), &target, { width, height }, fill, position))
        return result = Bitmap();
    result = Bitmap(&target);
    if (resolution > 0)
        result.setDpi(resolution, resolution, false);
    return result;
}
