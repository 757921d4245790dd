// The drawn items: rectangle, ellipse, line with arrow heads, and free-hand stroke.
#pragma once

#include "tools/paint/paintitem.h"

#include <QPainterPath>

// What fills a rectangle. It is reshaped by the corners; with Shift it becomes a square.
class PaintRectItem : public Paint2ColorsItem {
    Q_OBJECT

public:
    void dragHandle(const QPoint &point, int handle) override;
    int startCreate(const QPoint &point) override;
    void updateHandles() override;
    bool isEmpty() override;
    QPolygon shape() const override { return cornersOf(rect); }
    void setShape(const QPolygon &corners) override;

    QRect rect;

protected:
    using Paint2ColorsItem::Paint2ColorsItem;
};

class PaintRectangle : public PaintRectItem {
    Q_OBJECT

public:
    using PaintRectItem::PaintRectItem;

    bool hitTest(const QPoint &point) const override;
    void paint(QPainter *painter) const override;
};

class PaintEllipse : public PaintRectItem {
    Q_OBJECT

public:
    using PaintRectItem::PaintRectItem;

    bool hitTest(const QPoint &point) const override;
    void paint(QPainter *painter) const override;
};

// With Shift it stays horizontal, with Ctrl vertical.
class PaintLine : public PaintColorItem,
                  public PaintLineStyleObject,
                  public PaintLineModeObject,
                  public PaintFillObject {
    Q_OBJECT

public:
    enum LineHandle { StartPoint, EndPoint };

    using PaintColorItem::PaintColorItem;

    bool hitTest(const QPoint &point) const override;
    void paint(QPainter *painter) const override;
    void dragHandle(const QPoint &point, int handle) override;
    int startCreate(const QPoint &point) override;
    void updateHandles() override;
    bool isEmpty() override;
    PaintProperties properties(bool withColors) const override;
    void setProperties(const PaintProperties &values) override;
    QPolygon shape() const override { return QVector<QPoint>{ p1, p2 }; }
    void setShape(const QPolygon &ends) override;

    QPoint p1;
    QPoint p2;
};

// The heads take the painter's pen, as a solid line, and its brush. They are `factor` times as long as the line is
// thick.
void drawArrowLine(QPainter *painter, const QPointF &p1, const QPointF &p2, int thickness, int factor, bool bothEnds);

class PaintPencil : public PaintColorItem {
    Q_OBJECT

public:
    using PaintColorItem::PaintColorItem;

    bool hitTest(const QPoint &point) const override;
    void paint(QPainter *painter) const override;
    void dragHandle(const QPoint &point, int handle) override;
    void beginStroke(const QPoint &point) override;
    bool addStrokePoint(const QPoint &point) override;
    void endStroke(const QPoint &point) override;
    void updateHandles() override;
    QRect boundingRect() const override { return bounds; }
    PaintProperties properties(bool withColors) const override;
    void setProperties(const PaintProperties &values) override;
    QPolygon shape() const override { return points; }
    void setShape(const QPolygon &stroke) override;

    QPoint firstPoint;
    QPolygon points;
    bool stroking = false;
    QRect bounds; // of the finished stroke

private:
    void updateBounds();
    QPainterPath path() const;
};
