#include "tools/paint/paintedpicture.h"

#include "image/display/displaycolor.h"
#include "tools/actions/paintable.h"
#include "tools/paint/paintitem.h"

#include <QPainter>

static int toPaintable(const Bitmap &picture, ZOV_BITMAP *result)
{
    const int status = zovCloneBitmap(picture.zovBitmap(), result);
    return status ? status : makePaintable(result);
}

static void paintScaled(QPainter &painter, const QList<PaintItem *> &items, qreal pixelRatio)
{
    painter.save();
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing);
    painter.scale(pixelRatio, pixelRatio);
    paintItems(painter, items);
    painter.restore();
}

static bool isBlank(const QImage &image)
{
    const auto *pixels = reinterpret_cast<const QRgb *>(image.constBits());
    return std::all_of(pixels, pixels + qint64(image.width()) * image.height(), [](QRgb pixel) { return !pixel; });
}

// The items' colours are the screen's, so they are painted apart and converted before they join the picture.
static void paintConverted(
    QPainter &painter, const QList<PaintItem *> &items, qreal pixelRatio, ColorTransform transform)
{
    constexpr int bandHeight = 256;
    const QSize size(painter.device()->width(), painter.device()->height());
    for (int y = 0; y < size.height(); y += bandHeight) {
        QImage band(size.width(), qMin(bandHeight, size.height() - y), QImage::Format_ARGB32_Premultiplied);
        band.fill(Qt::transparent);
        QPainter bandPainter(&band);
        bandPainter.setTransform(painter.transform() * QTransform::fromTranslate(0, -y));
        paintScaled(bandPainter, items, pixelRatio);
        bandPainter.end();
        if (isBlank(band))
            continue;
        band.convertTo(QImage::Format_ARGB32);
        for (int row = 0; row < band.height(); ++row)
            applyDisplayTransform(transform, reinterpret_cast<QRgb *>(band.scanLine(row)), band.width());
        painter.save();
        painter.resetTransform();
        painter.drawImage(0, y, band);
        painter.restore();
    }
}

Bitmap paintedPicture(const Bitmap &picture, const QList<PaintItem *> &items, qreal pixelRatio)
{
    ZovScopedBitmap result;
    if (picture.isNull() || toPaintable(picture, &result))
        return Bitmap();
    // Profiles of greys and inks don't describe RGB pixels.
    if (picture.type() & (ZOV_GREY | ZOV_CMYK))
        zovRemoveMetadataBlocks(&result.metadata, ZOV_BLOCK_ICC);

    const ColorTransform transform = createPaintTransform(result.metadata);
    paintOn(&result, [&](QPainter &painter) {
        if (transform)
            paintConverted(painter, items, pixelRatio, transform);
        else
            paintScaled(painter, items, pixelRatio);
    });
    deleteDisplayTransform(transform);
    return Bitmap(&result);
}
