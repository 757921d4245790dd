// An item that a view tool lays over the image and the user moves with the mouse: a text or a
// watermark. All coordinates are image pixels. Owned by its tool, on the GUI thread.
#pragma once

#include <QObject>
#include <QRect>

class QPainter;

class BitmapObject : public QObject {
public:
    using QObject::QObject;

    virtual void placeInImage(int width, int height) = 0;
    virtual void paint(QPainter *painter) = 0;
    virtual QRect rect() const = 0;
    virtual void moveTo(const QPoint &topLeft) = 0;
    virtual bool contains(const QPoint &point) const { return rect().contains(point); }
    virtual bool isResizable() const { return false; }
    // The signed distance from the opposite edge to the dragged one; 0 for the other direction.
    virtual void resizeBy(int /*dx*/, int /*dy*/) {}
};
