#include "tools/adjust/truecolorprocess.h"

Bitmap inTrueColor(const Bitmap &image)
{
    ZovScopedBitmap converted;
    const int mode = image.transparentIndex() >= 0 ? ZOV_TO_RGBA : ZOV_TO_RGB;
    return zovChangeColorDepth(image.zovBitmap(), &converted, mode) ? Bitmap() : Bitmap(&converted);
}

Bitmap &TrueColorProcess::process(Bitmap &result, const Bitmap &source, const QRect &area)
{
    if (source.isNull())
        return result = Bitmap();
    // The colours of a map are those of the whole picture.
    const bool changesTooMuch = source.type() == ZOV_COLORS && !area.isEmpty();
    if (!changesTooMuch && !operation->process(result, source, area).isNull())
        return result;
    if (source.componentCount() > 1)
        return result = Bitmap();
    return operation->process(result, inTrueColor(source), area);
}
