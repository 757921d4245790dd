// A speech bubble or another shape from an SVG file, drawn in the user's colours.
#pragma once

#include "tools/paint/paintitem.h"

class PaintCallout : public PaintColorItem, public PaintFillObject {
    Q_OBJECT

public:
    void loadSvg(const QString &file);

    bool hitTest(const QPoint &point) const override { return rect.contains(point); }
    void paint(QPainter *painter) const override;
    void dragHandle(const QPoint &point, int handle) override;
    int startCreate(const QPoint &point) override;
    void updateHandles() override;
    bool isEmpty() override;
    PaintProperties properties(bool withColors) const override;
    void setProperties(const PaintProperties &values) override;
    QPolygon shape() const override { return cornersOf(rect); }
    void setShape(const QPolygon &corners) override;

    QString filename;
    QByteArray svgData;
    QRect rect;

private:
    QString styleText() const;
};
