#include "tools/paint/paint2colorsbutton.h"

#include "core/icons.h"

#include <QColorDialog>
#include <QMouseEvent>
#include <QPainter>
#include <QPointer>

Paint2ColorsButton::Paint2ColorsButton(QWidget *parent)
    : QWidget(parent)
{
    setCursor(Qt::PointingHandCursor);
}

void Paint2ColorsButton::setColors(const QColor &first, const QColor &second)
{
    if (first.isValid())
        colors[0] = first;
    if (second.isValid())
        colors[1] = second;
    update();
}

void Paint2ColorsButton::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setPen(Qt::gray);
    const int side = swatchSide(), w = width();
    const struct {
        QRect area;
        QColor color;
    } squares[]
        = { { QRect(w - side - 1, w - side - 1, side, side), colors[1] }, { QRect(0, 0, side, side), colors[0] },
              { QRect(4, w - 9, 8, 8), Qt::white }, { QRect(0, w - 13, 8, 8), Qt::black } };
    for (const auto &square : squares) {
        painter.setBrush(square.color);
        painter.drawRect(square.area);
    }
    namedIcon("paint_color.png").paint(&painter, QRect(w - 12, 0, 12, 12));
}

bool Paint2ColorsButton::chooseColor(QColor &color)
{
    const QPointer<QWidget> alive = this;
    const QColor chosen = QColorDialog::getColor(color, this);
    if (!alive || !chosen.isValid())
        return false;
    color = chosen;
    return true;
}

void Paint2ColorsButton::mouseReleaseEvent(QMouseEvent *event)
{
    const int x = event->x(), y = event->y(), w = width();
    if (event->button() != Qt::LeftButton || !rect().contains(event->pos()))
        return;
    if (x > w - 14 && y < 14) {
        std::swap(colors[0], colors[1]);
    } else if (x < 12 && y > w - 12) {
        colors[0] = Qt::black;
        colors[1] = Qt::white;
    } else if (!chooseColor(colors[x > swatchSide() || y > swatchSide()])) {
        return;
    }
    update();
    emit colorChanged(colors[0], colors[1]);
}

#include "moc_paint2colorsbutton.cpp"
