#include "tools/paint/paintimage.h"

#include "image/bitmap.h"

#include <QPainter>

void dragPlainCorner(QRect &rect, const QPoint &point, int handle, QPoint &startPoint)
{
    switch (handle) {
    case PaintItem::TopLeft:
        rect.setTopLeft(point);
        break;
    case PaintItem::TopRight:
        rect.setTopRight(point);
        break;
    case PaintItem::BottomLeft:
        rect.setBottomLeft(point);
        break;
    case PaintItem::BottomRight:
        rect.setBottomRight(point);
        break;
    case PaintItem::WholeItem:
        rect.translate(point - startPoint);
        startPoint = point;
        break;
    }
}

QList<QPoint> plainCorners(const QRect &rect)
{
    return { rect.topLeft(), rect.topRight(), rect.bottomLeft(), rect.bottomRight() };
}

PaintImage::PaintImage(const QString &fileName)
{
    Bitmap picture;
    if (!fileName.isEmpty() && picture.load(fileName) == ZOV_OK)
        image = picture.toSrgb().toImage().convertToFormat(QImage::Format_ARGB32_Premultiplied);
}

void PaintImage::setRect(const QRect &newRect)
{
    rect = newRect;
    updateHandles();
}

void PaintImage::setShape(const QPolygon &corners)
{
    setRect(QRect(corners[0], corners[1]));
}

int PaintImage::startCreate(const QPoint &point)
{
    startPoint = point;
    setRect(QRect(point - QPoint(rect.width() / 2, rect.height() / 2), rect.size()));
    return WholeItem;
}

void PaintImage::dragHandle(const QPoint &point, int handle)
{
    dragPlainCorner(rect, point, handle, startPoint);
    updateHandles();
}

QRect PaintImage::paintedRect() const
{
    const QRect whole = rect.normalized();
    if (!keepRatio || image.isNull())
        return whole;
    qint64 width = qint64(image.width()) * whole.height() / image.height();
    qint64 height = whole.height();
    if (whole.width() < width) {
        width = whole.width();
        height = qint64(image.height()) * whole.width() / image.width();
    }
    return QRect(whole.left() + int(whole.width() - width) / 2, whole.top() + int(whole.height() - height) / 2,
        int(width), int(height));
}

// The painter leaves out pixels when it reduces a picture to less than half.
const QImage &PaintImage::reducedFor(const QSize &size) const
{
    if (halves.isEmpty())
        halves << image;
    int level = 0;
    for (;; ++level) {
        const QSize half = halves[level].size() / 2;
        if (half.width() < size.width() || half.height() < size.height() || half.isEmpty())
            return halves[level];
        if (level + 1 == halves.size())
            halves << halves[level].scaled(half, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    }
}

void PaintImage::paint(QPainter *painter) const
{
    const QRect target = paintedRect();
    if (image.isNull() || target.isEmpty())
        return;
    const QSize onDevice = painter->deviceTransform().mapRect(QRectF(target)).size().toSize();
    painter->setRenderHint(QPainter::SmoothPixmapTransform);
    painter->setOpacity(opacity / 100.0);
    painter->drawImage(target, reducedFor(onDevice));
}

PaintProperties PaintImage::properties(bool) const
{
    return { { "opacity", opacity }, { "keepRatio", keepRatio } };
}

void PaintImage::setProperties(const PaintProperties &values)
{
    opacity = values["opacity"].toInt();
    keepRatio = values["keepRatio"].toBool();
}

#include "moc_paintimage.cpp"
