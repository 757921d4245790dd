#include "tools/paint/paintcallout.h"

#include "core/programfile.h"
#include "image/strangepictures.h"
#include "tools/paint/paintimage.h"

#include <QPainter>
#include <QSvgRenderer>

// The drawings have it on every shape that takes the user's colours.
static const char replacedStyle[] = "stroke:#000000;stroke-width:10;fill:#ffffff";

void PaintCallout::loadSvg(const QString &file)
{
    filename = programFile(file);
    svgData = readSvg(filename);
}

QString PaintCallout::styleText() const
{
    // An invalid colour reads as black.
    const auto hex = [](const QColor &any) { return QColor(any.red(), any.green(), any.blue()).name(); };
    QString style;
    if (fillMode == ContourOnly)
        style = QString("stroke:%1;stroke-width:%2;fill:none").arg(hex(color)).arg(thickness);
    else if (fillMode == FillOnly)
        style = QString("stroke:none;stroke-width:%1;fill:%2").arg(thickness).arg(hex(fillColor));
    else
        style = QString("stroke:%1;stroke-width:%2;fill:%3").arg(hex(color)).arg(thickness).arg(hex(fillColor));
    return style + QString(";opacity:%1").arg(opacity / 255.0);
}

void PaintCallout::paint(QPainter *painter) const
{
    const QRect target = rect.normalized();
    if (target.isEmpty() || svgData.isEmpty())
        return;
    QByteArray drawing = svgData;
    drawing.replace(replacedStyle, styleText().toLatin1());
    QSvgRenderer renderer(drawing);
    if (renderer.isValid())
        renderer.render(painter, target);
}

void PaintCallout::dragHandle(const QPoint &point, int handle)
{
    dragPlainCorner(rect, point, handle, startPoint);
    updateHandles();
}

int PaintCallout::startCreate(const QPoint &point)
{
    rect = QRect(point, QSize(0, 0));
    return BottomRight;
}

void PaintCallout::updateHandles()
{
    handles = plainCorners(rect);
}

void PaintCallout::setShape(const QPolygon &corners)
{
    rect = QRect(corners[0], corners[1]);
    updateHandles();
}

bool PaintCallout::isEmpty()
{
    // The rectangle's corners are pixels of their own, so a click leaves one.
    const QRect drawn = rect.normalized();
    return drawn.width() < 2 || drawn.height() < 2;
}

PaintProperties PaintCallout::properties(bool withColors) const
{
    PaintProperties values;
    writeColorProperties(values);
    values["fillMode"] = fillMode;
    values["filename"] = filename;
    if (withColors)
        writeFillColors(values, *this, *this);
    return values;
}

void PaintCallout::setProperties(const PaintProperties &values)
{
    readColorProperties(values);
    fillMode = values["fillMode"].toInt();
    readFillColors(values, *this, *this);
    if (const QString file = values["filename"].toString(); file != filename)
        loadSvg(file);
}

#include "moc_paintcallout.cpp"
