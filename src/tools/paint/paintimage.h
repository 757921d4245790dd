// A picture from a file, laid over the painted one.
#pragma once

#include "tools/paint/paintitem.h"

#include <QImage>

// Reshaped by exactly the corners of the rectangle.
void dragPlainCorner(QRect &rect, const QPoint &point, int handle, QPoint &startPoint);
QList<QPoint> plainCorners(const QRect &rect);

class PaintImage : public PaintItem {
    Q_OBJECT

public:
    // Turned upright and in the screen's colours. A null image when the file can't be read.
    explicit PaintImage(const QString &fileName);

    void setRect(const QRect &newRect);

    bool hitTest(const QPoint &point) const override { return rect.contains(point); }
    void paint(QPainter *painter) const override;
    void dragHandle(const QPoint &point, int handle) override;
    // A rectangle that was set before is centred there.
    int startCreate(const QPoint &point) override;
    void updateHandles() override { handles = plainCorners(rect); }
    QRect boundingRect() const override { return rect; }
    PaintProperties properties(bool withColors) const override;
    void setProperties(const PaintProperties &values) override;
    QPolygon shape() const override { return cornersOf(rect); }
    void setShape(const QPolygon &corners) override;

    QRect rect;
    int opacity = 100; // percent
    QImage image;
    bool keepRatio = true;

private:
    QRect paintedRect() const;
    const QImage &reducedFor(const QSize &size) const;

    mutable QList<QImage> halves; // each half as large as the one before
};
