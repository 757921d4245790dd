/*
 * Applies the action to a copy of the source. With an empty area that copy is the whole picture;
 * otherwise it is the selected part, which is then laid back onto a second copy. A null source or
 * a failed step gives a null Bitmap.
 */
#include "tools/adjust/actionprocess.h"

#include "libzov/ops/zovops.h"
#include "tools/actions/processbase.h"

Bitmap &BitmapProcessFilter::process(Bitmap &result, const Bitmap &source, const QRect &area)
{
    if (!action)
        return result = source;
    ZovScopedBitmap image, whole;
    const ZOV_RECT part = zovRect(area);
    // The cut-out begins at 0, 0, so this rectangle no longer has the offset of area.
    const QRect all(0, 0, area.width(), area.height());
    if (source.isNull() || zovCloneBitmap(source.zovBitmap(), &image, area.isEmpty() ? nullptr : &part)
        || !(area.isEmpty() ? action->apply(QString(), &image, params, ConvertTarget())
                            : action->applyInRect(QString(), &image, all, params, ConvertTarget())))
        return result = Bitmap();
    if (area.isEmpty())
        return result = Bitmap(&image);
    // Whatever it became, it has the place that it had.
    const bool done = !zovResize(&image, nullptr, area.width(), area.height(), ZOV_RESIZE_TRIANGLE)
        && !zovCloneBitmap(source.zovBitmap(), &whole, nullptr)
        && !zovBlendBitmap(&image, nullptr, &whole, area.x(), area.y(), 255, false);
    return result = done ? Bitmap(&whole) : Bitmap();
}
