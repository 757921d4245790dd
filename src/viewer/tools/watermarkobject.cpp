#include "viewer/tools/watermarkobject.h"

#include <QPainter>

WatermarkObject::WatermarkObject(const QImage &image, QObject *parent, Draw draw)
    : BitmapObject(parent)
    , image(image)
    , draw(std::move(draw))
{
}

QSize WatermarkObject::sizeForWidth(int width) const
{
    return QSize(width, qMax(1, int(qint64(width) * image.height() / qMax(1, image.width()))));
}

QSize WatermarkObject::sizeForHeight(int height) const
{
    return QSize(qMax(1, int(qint64(height) * image.width() / qMax(1, image.height()))), height);
}

void WatermarkObject::placeInImage(int width, int height)
{
    const QSize size = image.width() > width ? sizeForWidth(width) : image.size();
    area = QRect(QPoint(width / 2 - size.width() / 2, height / 2 - size.height() / 2), size);
}

void WatermarkObject::resizeBy(int dx, int dy)
{
    if (bool(dx) == bool(dy))
        return;
    const QRect before = area;
    area.setSize(dx ? sizeForWidth(qAbs(dx)) : sizeForHeight(qAbs(dy)));
    if (dx < 0)
        area.moveRight(before.right());
    if (dy < 0)
        area.moveBottom(before.bottom());
}

void WatermarkObject::paint(QPainter *painter)
{
    // The painter's own smoothing skips pixels when it reduces by much, which breaks up thin lines.
    QSize size = painter->deviceTransform().mapRect(QRectF(area)).size().toSize();
    if (draw) // a view that is zoomed in shows the pixels that the photo will get
        size = size.boundedTo(area.size());
    const bool fits = !size.isEmpty() && (draw ? size != image.size() : size.width() < image.width());
    if (fits && fitted.size() != size) {
        fitted = draw ? draw(size) : QImage();
        if (fitted.isNull())
            fitted = image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    }
    painter->setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter->setOpacity(opacity / 100.0);
    painter->drawImage(area, fits ? fitted : image);
}
