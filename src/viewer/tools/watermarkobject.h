// A second picture over the image. It keeps its proportions when the user resizes it.
#pragma once

#include "views/picture/bitmapobject.h"

#include <QImage>

#include <functional>

class WatermarkObject : public BitmapObject {
public:
    // Answers the picture in another size, or null.
    using Draw = std::function<QImage(const QSize &size)>;

    // What can be drawn anew stays sharp in any size.
    explicit WatermarkObject(const QImage &image, QObject *parent = nullptr, Draw draw = {});

    void placeInImage(int width, int height) override;
    void paint(QPainter *painter) override;
    QRect rect() const override { return area; }
    void moveTo(const QPoint &topLeft) override { area.moveTo(topLeft); }
    bool isResizable() const override { return true; }
    void resizeBy(int dx, int dy) override;

    int opacity = 100; // percent

private:
    QSize sizeForWidth(int width) const;
    QSize sizeForHeight(int height) const;

    QImage image;
    const Draw draw;
    QImage fitted; // the last size it was painted at
    QRect area;
};
