/*
 * Draws a grid of three by three cells in the widget's top left square and marks the selected one
 * with a disc. Painting and clicks both divide side() by 3 and count cells as row * 3 + column, so
 * they must change together.
 */
#include "tools/adjust/positionwidget.h"

#include <QMouseEvent>
#include <QPainter>

PositionWidget::PositionWidget(QWidget *parent)
    : QWidget(parent)
{
    setMinimumSize(64, 64);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
}

void PositionWidget::setPosition(int newPosition)
{
    selected = qBound(0, newPosition, 8);
    update();
}

void PositionWidget::mouseReleaseEvent(QMouseEvent *event)
{
    const QPoint place = event->pos();
    const int third = side() / 3;
    // Under 3 pixels a third is 0, by which the next step would divide.
    if (!third || place.x() < 0 || place.y() < 0 || place.x() > side() || place.y() > side())
        return;
    // With a side of 100 a third is 33, so x = 99 gives 3, which qMin() brings back to column 2.
    setPosition(qMin(2, place.y() / third) * 3 + qMin(2, place.x() / third));
    emit positionChanged(selected);
}

void PositionWidget::paintEvent(QPaintEvent *)
{
    const int third = side() / 3, end = side() - 1;
    const QColor color = palette().color(isEnabled() ? QPalette::Active : QPalette::Disabled, foregroundRole());
    QPainter painter(this);
    painter.setPen(color);
    painter.drawRect(0, 0, end, end);
    for (int line : { third, 2 * third }) {
        painter.drawLine(0, line, end, line);
        painter.drawLine(line, 0, line, end);
    }
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(color);
    painter.drawEllipse(third * (selected % 3) + 4, third * (selected / 3) + 4, third - 8, third - 8);
}

#include "moc_positionwidget.cpp"
