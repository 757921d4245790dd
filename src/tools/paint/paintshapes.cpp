#include "tools/paint/paintshapes.h"

#include <QGuiApplication>
#include <QPainter>
#include <QtMath>

// ---- Rectangle and ellipse ----

void PaintRectItem::dragHandle(const QPoint &p, int handle)
{
    const bool square = QGuiApplication::keyboardModifiers() & Qt::ShiftModifier;
    const QRect old = rect;
    const int width = p.x() - old.left(), widthFromRight = old.right() - p.x();
    switch (handle) {
    case TopLeft:
        rect.setTopLeft(square ? QPoint(p.x(), old.bottom() - widthFromRight) : p);
        break;
    case TopRight:
        rect.setTopRight(square ? QPoint(p.x(), old.bottom() - width) : p - QPoint(1, 0));
        break;
    case BottomLeft:
        rect.setBottomLeft(square ? QPoint(p.x(), old.top() + widthFromRight) : p - QPoint(0, 1));
        break;
    case BottomRight:
        rect.setBottomRight(square ? QPoint(p.x(), old.top() + width) : p - QPoint(1, 1));
        break;
    case WholeItem:
        rect.translate(p - startPoint);
        startPoint = p;
        break;
    }
    updateHandles();
}

int PaintRectItem::startCreate(const QPoint &point)
{
    rect = QRect(point, QSize(0, 0));
    return BottomRight;
}

// The handles on the right and at the bottom lie just outside the last pixels.
void PaintRectItem::updateHandles()
{
    const int right = rect.right() + 1, bottom = rect.bottom() + 1;
    handles = { rect.topLeft(), { right, rect.top() }, { rect.left(), bottom }, { right, bottom } };
}

void PaintRectItem::setShape(const QPolygon &corners)
{
    rect = QRect(corners[0], corners[1]);
    updateHandles();
}

bool PaintRectItem::isEmpty()
{
    // The rectangle may have been drawn upwards or to the left.
    rect = rect.normalized();
    updateHandles();
    return rect.isEmpty();
}

bool PaintRectangle::hitTest(const QPoint &point) const
{
    const int half = thickness / 2;
    return rect.normalized().adjusted(-half, -half, half, half).contains(point);
}

void PaintRectangle::paint(QPainter *painter) const
{
    QPen pen = outline();
    pen.setJoinStyle(Qt::RoundJoin);
    painter->setPen(pen);
    painter->setBrush(filling());
    painter->drawRects(&rect, 1);
}

bool PaintEllipse::hitTest(const QPoint &point) const
{
    if (!rect.width() || !rect.height())
        return false;
    const QPoint center = rect.center();
    const qint64 dx = point.x() - center.x(), dy = point.y() - center.y();
    const double a = rect.width() * 0.5, b = rect.height() * 0.5;
    return dx * dx / (a * a) + dy * dy / (b * b) <= 1.1;
}

void PaintEllipse::paint(QPainter *painter) const
{
    painter->setPen(outline());
    painter->setBrush(filling());
    painter->drawEllipse(rect);
}

// ---- Line ----

bool PaintLine::hitTest(const QPoint &p) const
{
    const double tolerance = thickness + 4;
    const QPoint a = p1, b = p2;
    if (p.x() - qMax(a.x(), b.x()) > tolerance || qMin(a.x(), b.x()) - p.x() > tolerance
        || p.y() - qMax(a.y(), b.y()) > tolerance || qMin(a.y(), b.y()) - p.y() > tolerance)
        return false;
    if (qAbs(b.x() - a.x()) < tolerance)
        return qAbs(a.x() - p.x()) < tolerance || qAbs(b.x() - p.x()) < tolerance;
    if (qAbs(b.y() - a.y()) < tolerance)
        return qAbs(a.y() - p.y()) < tolerance || qAbs(b.y() - p.y()) < tolerance;
    const qint64 width = b.x() - a.x(), height = b.y() - a.y();
    const qint64 x = (p.y() - a.y()) * width / height + a.x();
    const qint64 y = (p.x() - a.x()) * height / width + a.y();
    return qAbs(p.x() - x) < tolerance || qAbs(p.y() - y) < tolerance;
}

void PaintLine::paint(QPainter *painter) const
{
    QPen pen(withOpacity(color), thickness, penStyle());
    if (mode != ArrowAtEnd && mode != ArrowsAtBothEnds) {
        painter->setPen(pen);
        if (p1 == p2)
            painter->drawPoint(p1);
        else
            painter->drawLine(p1, p2);
        return;
    }
    pen.setJoinStyle(Qt::RoundJoin);
    painter->setPen(pen);
    if (fillColor.isValid())
        painter->setBrush(withOpacity(fillColor));
    drawArrowLine(painter, p1, p2, thickness, 6, mode == ArrowsAtBothEnds);
}

void drawArrowLine(QPainter *painter, const QPointF &p1, const QPointF &p2, int thickness, int factor, bool bothEnds)
{
    const QPointF line = p2 - p1;
    const double length = std::hypot(line.x(), line.y());
    if (length < 0.0001)
        return;
    const double size = thickness * factor;
    double angle = std::acos(qBound(-1.0, line.x() / length, 1.0));
    if (line.y() >= 0)
        angle = 2 * M_PI - angle;
    const auto away = [size](double direction) { return QPointF(std::sin(direction), std::cos(direction)) * size; };

    QPainterPath heads;
    heads.addPolygon(QPolygonF({ p2, p2 + away(angle - M_PI / 3), p2 + away(angle + M_PI + M_PI / 3), p2 }));
    if (bothEnds)
        heads.addPolygon(QPolygonF({ p1, p1 + away(angle + M_PI / 3), p1 + away(angle + M_PI - M_PI / 3), p1 }));

    const QPen pen = painter->pen();
    QPen solid = pen;
    solid.setStyle(Qt::SolidLine);
    painter->setPen(solid);
    painter->drawPath(heads);
    painter->setPen(pen);

    const QPointF head = line * (size / length);
    QPainterPath shaft(bothEnds ? p1 + head : p1);
    shaft.lineTo(p2 - head);
    painter->drawPath(shaft);
}

void PaintLine::dragHandle(const QPoint &point, int handle)
{
    if (handle == WholeItem) {
        p1 += point - startPoint;
        p2 += point - startPoint;
        startPoint = point;
    } else {
        QPoint &moved = handle == StartPoint ? p1 : p2;
        const QPoint &fixed = handle == StartPoint ? p2 : p1;
        moved = point;
        const Qt::KeyboardModifiers modifiers = QGuiApplication::keyboardModifiers();
        if (modifiers == Qt::ShiftModifier)
            moved.setY(fixed.y());
        else if (modifiers == Qt::ControlModifier)
            moved.setX(fixed.x());
    }
    updateHandles();
}

int PaintLine::startCreate(const QPoint &point)
{
    p1 = p2 = point;
    return EndPoint;
}

void PaintLine::updateHandles()
{
    handles = { p1, p2 };
}

void PaintLine::setShape(const QPolygon &ends)
{
    p1 = ends[0];
    p2 = ends[1];
    updateHandles();
}

bool PaintLine::isEmpty()
{
    return p1 == p2;
}

PaintProperties PaintLine::properties(bool withColors) const
{
    PaintProperties values;
    writeColorProperties(values);
    values["style"] = style;
    values["mode"] = mode;
    if (withColors)
        writeFillColors(values, *this, *this);
    return values;
}

void PaintLine::setProperties(const PaintProperties &values)
{
    readColorProperties(values);
    style = values["style"].toInt();
    mode = values["mode"].toInt();
    readFillColors(values, *this, *this);
}

// ---- Pencil ----

QPainterPath PaintPencil::path() const
{
    QPainterPath path;
    if (points.isEmpty())
        return path;
    path.moveTo(points.first());
    for (const QPoint &point : points)
        path.lineTo(point);
    return path;
}

bool PaintPencil::hitTest(const QPoint &point) const
{
    // The bounds of a straight stroke are as thin as its path.
    const int half = (thickness + 1) / 2;
    return bounds.adjusted(-half, -half, half, half).contains(point);
}

void PaintPencil::paint(QPainter *painter) const
{
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(withOpacity(color), thickness, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter->setBrush(Qt::NoBrush);
    if (points.size() == 1)
        painter->drawPoint(points.first());
    else
        painter->drawPath(path());
}

void PaintPencil::dragHandle(const QPoint &point, int handle)
{
    if (handle == WholeItem) {
        points.translate(point - startPoint);
        startPoint = point;
        updateBounds();
    }
    updateHandles();
}

void PaintPencil::beginStroke(const QPoint &point)
{
    firstPoint = point;
    points.append(point);
    stroking = true;
    bounds = QRect();
}

bool PaintPencil::addStrokePoint(const QPoint &point)
{
    if (!stroking || point == firstPoint)
        return false;
    points.append(point);
    return true;
}

void PaintPencil::endStroke(const QPoint &point)
{
    addStrokePoint(point);
    updateBounds();
    updateHandles();
    stroking = false;
}

PaintProperties PaintPencil::properties(bool withColors) const
{
    PaintProperties values;
    writeColorProperties(values);
    if (withColors)
        values["color"] = color;
    return values;
}

void PaintPencil::setProperties(const PaintProperties &values)
{
    readColorProperties(values);
    if (values.contains("color"))
        color = values["color"].value<QColor>();
}

void PaintPencil::setShape(const QPolygon &stroke)
{
    points = stroke;
    updateBounds();
    updateHandles();
}

void PaintPencil::updateBounds()
{
    bounds = path().boundingRect().toRect();
}

void PaintPencil::updateHandles()
{
    handles = { bounds.topLeft(), bounds.bottomRight() };
}

#include "moc_paintshapes.cpp"
