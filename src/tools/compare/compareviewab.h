// Two pictures of equal size in one place, split by a line that the user drags: A to its left, B to
// its right. The view itself shows A and takes the input; B lies over it and repeats what it does.
// GUI thread.
#pragma once

#include "views/picture/mybitmapview.h"
#include "views/picture/mybitmapwidget.h"

class CompareDivider;

class CompareViewAB : public MyBitmapView {
    Q_OBJECT

public:
    explicit CompareViewAB(QWidget *parent);

    // Without pictures the view is empty. They share their pixels with the views they come from.
    void setImages(const MyBitmapWidget *a, const MyBitmapWidget *b);
    int dividerX() const;
    // 0 for A and 1 for B.
    int sideAt(const QPoint &position) const { return position.x() >= dividerX(); }
    void setMarkedSide(int side);

signals:
    void sidePressed(int side);

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    void repeatInB();
    void placeDivider();
    void moveDivider(int x);
    bool isOnDivider(const QPoint &position) const { return qAbs(position.x() - dividerX()) < 4; }

    MyBitmapView *viewB;
    CompareDivider *divider;
    double splitPosition = 0.5; // a share of the width of the shown image area
    bool dragging = false;
};

class CompareWidgetAB : public MyBitmapWidget {
    Q_OBJECT

public:
    explicit CompareWidgetAB(QWidget *parent);

    CompareViewAB *viewAB() const;
};
