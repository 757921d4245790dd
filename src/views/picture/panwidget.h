// The navigator in the corner of an image view: the whole image, with the part in sight marked.
// Dragging the mark scrolls the view; dragging the border resizes the navigator. A child of the
// view. Its small picture is made when it is first painted, so a fitted image costs nothing.
#pragma once

#include "image/bitmap.h"

#include <QFrame>

class PanWidget : public QFrame {
    Q_OBJECT

public:
    explicit PanWidget(QWidget *parent);

    // A null bitmap hides the navigator.
    void setBitmap(const Bitmap &bitmap);
    void clear() { setBitmap(Bitmap()); }
    // The size at which the view shows the whole image. All rectangles are parts of that.
    void setZoomedSize(const QSize &size) { zoomed = size; }
    // A negative x or y says that this direction is wholly in sight; both hide the navigator.
    void setVisibleRect(const QRect &area);
    void setPreferredSize(const QSize &size) { preferred = size; }
    QSize preferredSize() const { return preferred; }

signals:
    void selectionMoved(const QRect &area, bool released);
    void bitmapAreaResized();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    QSize border() const;
    QRect imageArea() const;
    void placeWithInnerSize(const QSize &inner);
    void makeImage();
    void dragMark(const QPoint &position);
    void dragBorder(const QPoint &globalPosition);
    void emitSelection(bool released);

    Bitmap source;
    QImage image;
    QSize preferred{ 50, 50 };
    QSize smallestImage;
    QSize zoomed;
    QRect mark;
    QRect markAtPress;
    QSize sizeAtPress;
    QPoint pressPoint; // global while resizing
    bool dragging = false;
    bool resizing = false;
};
