#include "tools/adjust/actionprocess.h"

#include "libzov/ops/zovops.h"
#include "tools/actions/processbase.h"
#include "tools/adjust/truecolorprocess.h"

Bitmap BitmapProcessFilter::applied(const Bitmap &source) const
{
    ZovScopedBitmap image;
    const bool done = !source.isNull() && !zovCloneBitmap(source.zovBitmap(), &image, nullptr)
        && action->apply(QString(), &image, params, ConvertTarget());
    return done ? Bitmap(&image) : Bitmap();
}

Bitmap &BitmapProcessFilter::process(Bitmap &result, const Bitmap &source, const QRect &area)
{
    if (!action)
        return result = source;
    if (area.isEmpty())
        return result = applied(source);

    // The action changes the colours of the part alone, and they come back into the picture: so they must not be
    // numbers of a colour map.
    Bitmap whole = source.paletteData() ? inTrueColor(source) : source;
    const Bitmap part = applied(whole.copy(area));
    if (part.isNull())
        return result = Bitmap();
    whole.detach();
    if (whole.type() != part.type()) {
        const int mode = whole.hasAlpha() || part.hasAlpha() ? ZOV_TO_RGBA : ZOV_TO_RGB;
        if (whole.isNull() || zovChangeColorDepth(whole.zovBitmap(), nullptr, mode))
            return result = Bitmap();
    }
    if (zovBlendBitmap(part.zovBitmap(), nullptr, whole.zovBitmap(), area.x(), area.y(), 255, false))
        whole.clear();
    return result = whole;
}
