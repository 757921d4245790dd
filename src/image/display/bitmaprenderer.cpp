/*
 * Cuts a region out of a bitmap and brings its colours to their final values, the transform first
 * and gamma after it. At 1:1, grey and colour-map images have just their 256 table entries
 * converted, while true colour is converted pixel by pixel in parallel rows. For another size the
 * region is scaled first and the small result then takes the same path, so colour work is spent on
 * target pixels alone.
 */
#include "image/display/bitmaprenderer.h"

#include "image/display/displayscaler.h"
#include "libzov/core/parallel.h"

static bool isRenderable(const Bitmap &bitmap)
{
    return !bitmap.isNull() && bitmap.bitsPerComponent() <= 8;
}

// Calls fill(first source pixel, target row) for every row of the region.
template <class Fill>
static QImage fillRows(const Bitmap &bitmap, const QRect &region, QImage::Format format, int cost, const Fill &fill)
{
    QImage image(region.size(), format);
    if (image.isNull())
        return image;
    // bits() detaches a shared QImage, so it is called once before the threads start. They then
    // write separate rows through the same pointer.
    uchar *const bits = image.bits();
    const qint64 stride = image.bytesPerLine();
    zovParallelRows(region.height(), qint64(region.width()) * cost, [&](int first, int end) {
        for (int y = first; y < end; ++y)
            fill(bitmap.scanLine(region.y() + y) + region.x() * bitmap.bytesPerPixel(), bits + y * stride);
    });
    return image;
}

void BitmapRenderer::setGamma(double gamma)
{
    gammaTable = GammaTable(gamma, 0.001);
}

QImage BitmapRenderer::render(const Bitmap &bitmap, ColorTransform transform, const QRect &region) const
{
    const QRect part = region & bitmap.rect();
    // The region is tested as well as the part, because Qt's & can make a valid rectangle from a
    // region of negative size.
    if (!isRenderable(bitmap) || region.isEmpty() || part.isEmpty())
        return QImage();
    // Black and white at 1:1 gets neither transform nor gamma.
    if (bitmap.type() == ZOV_BINARY)
        return bitmap.toImage(part);
    if (bitmap.type() & ZOV_TRUE_COLOR)
        return renderTrueColor(bitmap, transform, part);
    QImage image = renderIndexed(bitmap, part);
    QVector<QRgb> colors = image.colorTable();
    applyDisplayTransform(transform, colors.data(), colors.size());
    gammaTable.apply(colors.data(), colors.size());
    image.setColorTable(colors);
    // A transparent index alone does not lead to the conversion; it stays an alpha of 0 in the
    // colour table.
    const bool paletteAlpha = bitmap.paletteData() && bitmap.paletteData()->hasAlpha;
    return paletteAlpha ? image.convertToFormat(QImage::Format_ARGB32) : image;
}

QImage BitmapRenderer::renderIndexed(const Bitmap &bitmap, const QRect &region) const
{
    QImage image = bitmap.toImage(region);
    image.setColorTable(indexColors(bitmap, transparentIndexUsed));
    return image;
}

QImage BitmapRenderer::renderTrueColor(const Bitmap &bitmap, ColorTransform transform, const QRect &region) const
{
    const int width = region.width();
    const int bytesPerPixel = bitmap.bytesPerPixel();
    // Alpha mode on an image without alpha falls through to the ordinary colours below. The mode
    // gives the byte to show: Blue is 4 - 2 = 2, the third. Such a view of one channel skips
    // transform and gamma.
    if (channel >= Red && channel <= (bitmap.hasAlpha() ? Alpha : Blue)) {
        const int offset = channel - Red;
        QImage image = fillRows(bitmap, region, QImage::Format_Indexed8, 1, [=](const uchar *source, uchar *row) {
            for (int x = 0; x < width; ++x)
                row[x] = source[x * bytesPerPixel + offset];
        });
        QVector<QRgb> greys(256);
        for (int level = 0; level < 256; ++level)
            greys[level] = qRgb(level, level, level);
        image.setColorTable(greys);
        return image;
    }

    const bool keepAlpha = bitmap.hasAlpha() && channel != IgnoreAlpha;
    const QImage::Format format = keepAlpha ? QImage::Format_ARGB32 : QImage::Format_RGB32;
    return fillRows(bitmap, region, format, transform ? 8 : 1, [&](const uchar *source, uchar *row) {
        auto *pixels = reinterpret_cast<QRgb *>(row);
        packPixels(source, bytesPerPixel, keepAlpha, pixels, width);
        applyDisplayTransform(transform, pixels, width);
        gammaTable.apply(pixels, width);
    });
}

QImage BitmapRenderer::renderScaled(
    const Bitmap &bitmap, ColorTransform transform, const QRect &region, const QSize &target) const
{
    return renderResampled(bitmap, transform, region, target, false);
}

QImage BitmapRenderer::renderSmooth(
    const Bitmap &bitmap, ColorTransform transform, const QRect &region, const QSize &target) const
{
    return renderResampled(bitmap, transform, region, target, true);
}

QImage BitmapRenderer::renderResampled(
    const Bitmap &bitmap, ColorTransform transform, const QRect &region, const QSize &target, bool smooth) const
{
    const QRect part = region & QRect(QPoint(), target);
    if (!isRenderable(bitmap) || target.isEmpty() || region.isEmpty() || part.isEmpty())
        return QImage();
    if (target == bitmap.size())
        return render(bitmap, transform, part);
    // The scaler answers black and white as grey and a colour map as RGBA, so render() may take
    // another branch than it would at 1:1. The scaled bitmap holds just the part, hence its own
    // rectangle.
    const Bitmap scaled = (smooth ? scaleSmooth : scaleNearest)(bitmap, part, target, transparentIndexUsed);
    return render(scaled, transform, scaled.rect());
}
