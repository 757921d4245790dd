#include "viewer/tools/watermarkobject.h"

#include <QPainter>

WatermarkObject::WatermarkObject(const QImage &image, QObject *parent)
    : BitmapObject(parent)
    , image(image)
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
    const QSize onDevice = painter->deviceTransform().mapRect(QRectF(area)).size().toSize();
    const bool reduces = !onDevice.isEmpty() && onDevice.width() < image.width();
    if (reduces && reduced.size() != onDevice)
        reduced = image.scaled(onDevice, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    painter->setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter->setOpacity(opacity / 100.0);
    painter->drawImage(area, reduces ? reduced : image);
}
