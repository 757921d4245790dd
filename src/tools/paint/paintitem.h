// What the user draws over a picture in the paint editor. An item holds its own geometry, in item coordinates (picture
// pixels divided by the screen's pixel ratio), paints itself, and moves and reshapes itself when the view drags one of
// its handles. GUI thread; once drawn, an item belongs to the undo step that added it.
//
// What an item can do is asked by class name: inherits("PaintFillObject") also answers for the plain base classes.
#pragma once

#include <QColor>
#include <QHash>
#include <QList>
#include <QObject>
#include <QPolygon>
#include <QVariant>

class QPainter;
class QPen;

using PaintProperties = QHash<QString, QVariant>;

class PaintItem : public QObject {
    Q_OBJECT

public:
    // Handles by their place in the list; a line has its start and its end.
    enum Handle { NoHandle = -1, TopLeft, TopRight, BottomLeft, BottomRight, WholeItem = 999999 };

    using QObject::QObject;

    virtual bool hitTest(const QPoint &) const { return false; }
    virtual void paint(QPainter *) const {}
    virtual void dragHandle(const QPoint &, int /*handle*/) {}
    virtual void setStartPoint(const QPoint &point) { startPoint = point; }
    // Answers the handle that the mouse drags from now on.
    virtual int startCreate(const QPoint &) { return WholeItem; }
    // These three draw free-hand. The second is false when the item takes no stroke now.
    virtual void beginStroke(const QPoint &) {}
    virtual bool addStrokePoint(const QPoint &) { return false; }
    virtual void endStroke(const QPoint &) {}
    virtual void updateHandles() {}
    virtual QRect boundingRect() const { return QRect(); }
    // Whether a new item is too small to be kept.
    virtual bool isEmpty() { return false; }
    // Under the names of the presets file. Without colours, a preset leaves the chosen ones alone.
    virtual PaintProperties properties(bool /*withColors*/) const { return {}; }
    // Takes values of any type that can be converted.
    virtual void setProperties(const PaintProperties &) {}
    // The points that place it. With the properties they are all that undo has to keep.
    virtual QPolygon shape() const { return {}; }
    virtual void setShape(const QPolygon &) {}

    QList<QPoint> handles;
    QPoint startPoint; // of the current step of a move
};

// The two that QRect keeps, so that an empty one comes back as it was.
inline QPolygon cornersOf(const QRect &rect)
{
    return QVector<QPoint>{ rect.topLeft(), rect.bottomRight() };
}

// From back to front; none leaves anything of its painter's state to the next.
void paintItems(QPainter &painter, const QList<PaintItem *> &items);

class PaintColorObject {
public:
    QColor color;
    int opacity = 100; // of 255
    int thickness = 1;

protected:
    QColor withOpacity(const QColor &opaque) const;
};

class PaintLineStyleObject {
public:
    int style = 1; // solid, dashes, dots, dash-dot, dash-dot-dot

protected:
    Qt::PenStyle penStyle() const;
};

class PaintLineModeObject {
public:
    enum Mode { PlainLine, ArrowAtEnd, ArrowsAtBothEnds };

    int mode = PlainLine;
};

class PaintFillObject {
public:
    enum FillMode { FillAndContour, FillOnly, ContourOnly };

    QColor fillColor;
    int fillMode = FillAndContour;
};

class PaintColorItem : public PaintItem, public PaintColorObject {
    Q_OBJECT

public:
    using PaintItem::PaintItem;

protected:
    void readColorProperties(const PaintProperties &values);
    void writeColorProperties(PaintProperties &values) const;
};

// An outline with a filling.
class Paint2ColorsItem : public PaintColorItem, public PaintLineStyleObject, public PaintFillObject {
    Q_OBJECT

public:
    PaintProperties properties(bool withColors) const override;
    void setProperties(const PaintProperties &values) override;

protected:
    using PaintColorItem::PaintColorItem;

    QPen outline() const;
    QBrush filling() const;
};

// Both colours, or none: values without them leave the item's own.
void readFillColors(const PaintProperties &values, PaintColorObject &colors, PaintFillObject &filling);
void writeFillColors(PaintProperties &values, const PaintColorObject &colors, const PaintFillObject &filling);
