// A text box, which keeps its centre while the text grows. The setters lay it out; setProperties() alone does not.
#pragma once

#include "tools/paint/paintitem.h"

#include <QFont>
#include <QImage>
#include <QPainterPath>

struct PaintTextFont {
    QString family;
    int pointSize = 16;
    bool bold = false;
    bool italic = false;
    bool underline = false;
    bool strikeOut = false;
};

// Both the parameter of setEffects() and a base of PaintText, so that one assignment copies the
// whole set.
struct PaintTextEffects {
    bool useBackColor = false;
    QColor backColor = Qt::white;
    bool useOutline = false;
    bool useShadow = false;
    // Zero or less draws no outline, even with useOutline set.
    double outlineSize = 1;
    QColor outlineColor = Qt::white;
    QColor shadowColor = Qt::black;
    int shadowBlur = 5;
    int shadowOffsetX = 5;
    int shadowOffsetY = 5;
};

class PaintText : public PaintItem, public PaintTextEffects {
    Q_OBJECT

public:
    using PaintItem::PaintItem;

    void setText(const QString &newText);
    void setFont(const PaintTextFont &font);
    void setEffects(const PaintTextEffects &effects);
    void setOpacity(int newOpacity);
    void setAlignment(int newAlignment);
    void setColor(const QColor &newColor);

    // The margin that boundingRect() adds doesn't count as a hit.
    bool hitTest(const QPoint &point) const override { return rect.contains(point); }
    void paint(QPainter *painter) const override;
    void dragHandle(const QPoint &point, int handle) override;
    int startCreate(const QPoint &point) override;
    void updateHandles() override { handles.clear(); }
    // Two pixels of margin on each side: with a 100 x 20 rect, the background fills 104 x 24.
    QRect boundingRect() const override { return rect.adjusted(-2, -2, 2, 2); }
    PaintProperties properties(bool withColors) const override;
    void setProperties(const PaintProperties &values) override;
    QPolygon shape() const override { return QVector<QPoint>{ pos }; }
    // `corner` needs at least one point. The new measurement made here is what completes
    // setProperties().
    void setShape(const QPolygon &corner) override { startCreate(corner[0]); }

    QString text; // null shows an invitation to type
    // Top left corner of `rect`; layOut() and dragHandle() move both together.
    QPoint pos;
    QColor color;
    // From 0 to 255, for the letters and the background; the shadow and the outline are drawn
    // without it.
    int opacity = 255;
    int alignment = Qt::AlignCenter;
    QString fontName = "Arial";
    int fontSize = 16;
    bool isBold = false;
    bool isItalic = false;
    bool isUnderline = false;
    bool isStrike = false;
    // Null until the first layOut(), which then has no centre to keep.
    QRect rect;

private:
    QString shownText() const;
    QFont font() const;
    QColor withOpacity(const QColor &opaque) const;
    void layOut();
    void dropRendering();
    void paintShadow(QPainter *painter) const;
    void paintOutlined(QPainter *painter) const;

    // Blurring and cutting out letters is too slow for every movement of the mouse.
    mutable QImage shadow;
    // Both are relative to the top left of boundingRect(); `ring` is used only below full opacity.
    mutable QPainterPath letters, ring;
};
