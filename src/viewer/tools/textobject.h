// A block of text over the image, in a box that may be filled and framed.
#pragma once

#include "views/picture/bitmapobject.h"

#include <QColor>
#include <QFont>

class TextObject : public BitmapObject {
public:
    using BitmapObject::BitmapObject;

    void placeInImage(int width, int height) override;
    void paint(QPainter *painter) override;
    QRect rect() const override;
    void moveTo(const QPoint &topLeft) override { pos = topLeft; }

    QString text;
    QPoint pos; // of the box
    QString family;
    double size = 20; // points
    bool bold = false;
    bool italic = false;
    bool underline = false;
    bool strikeOut = false;
    int alignment = Qt::AlignLeft;
    QColor textColor;
    bool border = false;
    QColor borderColor;
    bool fill = false;
    QColor fillColor;

private:
    QFont font() const;
    int borderSize() const;
    QMargins padding() const;
};
