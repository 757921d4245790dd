#include "tools/paint/paintitem.h"

#include <QPainter>

void paintItems(QPainter &painter, const QList<PaintItem *> &items)
{
    for (const PaintItem *item : items) {
        painter.save();
        item->paint(&painter);
        painter.restore();
    }
}

QColor PaintColorObject::withOpacity(const QColor &opaque) const
{
    return QColor(opaque.red(), opaque.green(), opaque.blue(), qBound(0, opacity, 255));
}

Qt::PenStyle PaintLineStyleObject::penStyle() const
{
    static const Qt::PenStyle styles[]
        = { Qt::SolidLine, Qt::DashLine, Qt::DotLine, Qt::DashDotLine, Qt::DashDotDotLine };
    return uint(style) < std::size(styles) ? styles[style] : Qt::SolidLine;
}

void PaintColorItem::readColorProperties(const PaintProperties &values)
{
    thickness = values["thickness"].toInt();
    opacity = values["opacity"].toInt();
}

void PaintColorItem::writeColorProperties(PaintProperties &values) const
{
    values["thickness"] = thickness;
    values["opacity"] = opacity;
}

void readFillColors(const PaintProperties &values, PaintColorObject &colors, PaintFillObject &filling)
{
    if (!values.contains("color"))
        return;
    colors.color = values["color"].value<QColor>();
    filling.fillColor = values["fillColor"].value<QColor>();
}

void writeFillColors(PaintProperties &values, const PaintColorObject &colors, const PaintFillObject &filling)
{
    values["color"] = colors.color;
    values["fillColor"] = filling.fillColor;
}

PaintProperties Paint2ColorsItem::properties(bool withColors) const
{
    PaintProperties values;
    writeColorProperties(values);
    values["style"] = style;
    values["fillMode"] = fillMode;
    if (withColors)
        writeFillColors(values, *this, *this);
    return values;
}

void Paint2ColorsItem::setProperties(const PaintProperties &values)
{
    readColorProperties(values);
    style = values["style"].toInt();
    fillMode = values["fillMode"].toInt();
    readFillColors(values, *this, *this);
}

QPen Paint2ColorsItem::outline() const
{
    return QPen(withOpacity(color), thickness, fillMode == FillOnly ? Qt::NoPen : penStyle());
}

QBrush Paint2ColorsItem::filling() const
{
    const bool filled = fillMode == FillAndContour || fillMode == FillOnly;
    return filled ? QBrush(withOpacity(fillColor)) : QBrush(Qt::NoBrush);
}

#include "moc_paintitem.cpp"
