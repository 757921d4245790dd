// Resampling into a box, and joining two pictures.
#include "libzov/core/pixellayout.h"
#include "libzov/ops/operation.h"

#include <climits>

using namespace ops;

namespace {

struct Size {
    int64_t width, height;
};

} // namespace

static Size keepingRatio(const ZOV_BITMAP &bitmap, Size box)
{
    Size size = { bitmap.width * box.height / bitmap.height, box.height };
    if (box.width > 0 ? box.height <= 0 || size.width > box.width : box.height <= 0 && size.width > box.width)
        size = { box.width, bitmap.height * box.width / bitmap.width };
    return { size.width ? size.width : 1, size.height ? size.height : 1 };
}

int zovResizeFit(ZOV_BITMAP *source, ZOV_BITMAP *target, int width, int height, int flags, int method)
{
    if (!source->data)
        return ZOV_BAD_ARGUMENT;
    const bool crossed
        = (source->width > source->height && width < height) || (source->width < source->height && width > height);
    if ((flags & ZOV_FIT_TURN_BOX) && crossed)
        std::swap(width, height);
    if (!(flags & ZOV_FIT_KEEP_RATIO))
        return zovResize(source, target, width, height, method);

    const Size size = keepingRatio(*source, { width, height });
    if (!(flags & ZOV_FIT_ENLARGE) && size.width > source->width && size.height > source->height)
        return keep(source, target);
    if (size.width < 1 || size.height < 1 || size.width > INT_MAX || size.height > INT_MAX)
        return ZOV_BAD_ARGUMENT;
    return zovResize(source, target, int(size.width), int(size.height), method);
}

static bool isTransparent(const ZOV_BITMAP &bitmap)
{
    return hasAlpha(bitmap) || zovHasTransparentColors(&bitmap);
}

int zovPasteBeside(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_BITMAP *pasted, unsigned side)
{
    enum { Left, Right, Above, Below };
    if (side > Below)
        return ZOV_BAD_ARGUMENT;
    const bool inRow = side == Left || side == Right;
    return produce(source, target, [&](Image &result) {
        Image fitted;
        if (int status = zovResizeFit(const_cast<ZOV_BITMAP *>(pasted), &fitted, inRow ? 0 : source->width,
                inRow ? source->height : 0, ZOV_FIT_KEEP_RATIO | ZOV_FIT_ENLARGE, 0))
            return status;
        const int64_t width = int64_t(source->width) + (inRow ? fitted.width : 0);
        const int64_t height = int64_t(source->height) + (inRow ? 0 : fitted.height);
        if (width > INT_MAX || height > INT_MAX)
            return int(ZOV_NO_MEMORY);
        Image base;
        if (int status = isTransparent(fitted) && !isTransparent(*source) ? zovAddAlpha(source, &base, 255)
                                                                          : copyInForm(*source, Form::Mixed, base))
            return status;
        if (int status = allocateLike(result, base, int(width), int(height)))
            return status;
        if (int status = zovBlendBitmap(&base, nullptr, &result, side == Left ? fitted.width : 0,
                side == Above ? fitted.height : 0, 255, false))
            return status;
        // The new part is still transparent, so where there is alpha it is copied rather than blended.
        return zovBlendBitmap(&fitted, nullptr, &result, side == Right ? source->width : 0,
            side == Below ? source->height : 0, 255, !hasAlpha(result));
    });
}
