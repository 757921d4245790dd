/*
 * Lets QPainter draw straight into the memory of a library bitmap. makePaintable has to run first,
 * because sharedImage knows two pixel formats and paintOn counts rows and columns from the top
 * left.
 */
#include "tools/actions/paintable.h"

#include "core/processparams.h"
#include "image/pictureload.h"
#include "libzov/core/pixellayout.h"
#include "libzov/core/zov.h"
#include "libzov/ops/zovops.h"

int makePaintable(ZOV_BITMAP *bitmap)
{
    if (int status = zovChangeColorDepth(bitmap, nullptr, zovTrueColorDepth(bitmap)))
        return status;
    // Moving the pixels and the origin shows the same picture.
    if (bitmap->origin & ZOV_ORIGIN_BOTTOM) {
        if (int status = zovFlipVertical(bitmap, nullptr))
            return status;
        // Cleared after the flip has succeeded, so that pixels and origin still agree if it fails.
        bitmap->origin &= ~ZOV_ORIGIN_BOTTOM;
    }
    if (bitmap->origin & ZOV_ORIGIN_RIGHT) {
        if (int status = zovFlipHorizontal(bitmap, nullptr))
            return status;
        bitmap->origin &= ~ZOV_ORIGIN_RIGHT;
    }
    return fitsImage(bitmap) ? ZOV_OK : ZOV_TYPE_NOT_SUPPORTED;
}

bool fitsImage(const ZOV_BITMAP *bitmap)
{
    // Multiplied in 64 bits: 40000 rows of 120000 bytes are 4.8 billion, too many for an int.
    return qint64(bitmap->bytesPerLine) * bitmap->height <= INT_MAX;
}

QColor paintColor(const ZOV_BITMAP *bitmap, const ProcessParams &params, const QString &name)
{
    return inProfileOf(*bitmap, toColor(params.required(name)));
}

void paintColor(const ZOV_BITMAP *bitmap, const ProcessParams &params, const QString &name, uchar *rgba)
{
    ProcessParams painted;
    painted.add(name, paintColor(bitmap, params, name));
    painted.rgbaValue(rgba, name);
}

QImage sharedImage(ZOV_BITMAP *bitmap)
{
    // The image borrows the pixels, so the bitmap must outlive it.
    return QImage(bitmap->data, bitmap->width, bitmap->height, bitmap->bytesPerLine,
        bitmap->type == ZOV_RGBA ? QImage::Format_RGBA8888 : QImage::Format_RGB888);
}

void paintOn(ZOV_BITMAP *bitmap, const std::function<void(QPainter &painter)> &paint)
{
    constexpr int longestSide = 16000;
    for (int y = 0; y < bitmap->height; y += longestSide) {
        for (int x = 0; x < bitmap->width; x += longestSide) {
            // The copy shares the pixels and keeps the full line length. A picture 20000 wide is
            // painted in parts of 16000 and 4000.
            ZOV_BITMAP part = *bitmap;
            part.width = std::min(longestSide, bitmap->width - x);
            part.height = std::min(longestSide, bitmap->height - y);
            part.data = zovRow(bitmap, y) + x * bitmap->bytesPerPixel;
            QImage surface = sharedImage(&part);
            QPainter painter(&surface);
            // Lets paint use coordinates of the whole picture. It runs once for each part, so it
            // must draw the same every time.
            painter.translate(-x, -y);
            paint(painter);
        }
    }
}
