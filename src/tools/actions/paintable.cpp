#include "tools/actions/paintable.h"

#include "libzov/core/zov.h"
#include "libzov/ops/zovops.h"

int makePaintable(ZOV_BITMAP *bitmap)
{
    const int mode = bitmap->type & ZOV_ANY_ALPHA ? ZOV_TO_RGBA : ZOV_TO_RGB;
    const bool isReady = bitmap->type == (mode == ZOV_TO_RGBA ? ZOV_RGBA : ZOV_RGB) && bitmap->bitsPerComponent == 8;
    if (int status = isReady ? 0 : zovChangeColorDepth(bitmap, nullptr, mode))
        return status;
    // Moving the pixels and the origin shows the same picture.
    if (bitmap->origin & ZOV_ORIGIN_BOTTOM) {
        if (int status = zovFlipVertical(bitmap, nullptr))
            return status;
        bitmap->origin &= ~ZOV_ORIGIN_BOTTOM;
    }
    if (bitmap->origin & ZOV_ORIGIN_RIGHT) {
        if (int status = zovFlipHorizontal(bitmap, nullptr))
            return status;
        bitmap->origin &= ~ZOV_ORIGIN_RIGHT;
    }
    return 0;
}

QImage sharedImage(ZOV_BITMAP *bitmap)
{
    return QImage(bitmap->data, bitmap->width, bitmap->height, bitmap->bytesPerLine,
        bitmap->type == ZOV_RGBA ? QImage::Format_RGBA8888 : QImage::Format_RGB888);
}
