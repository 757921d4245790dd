// What one view passes on to the others. With Ctrl it passes on nothing.
#include "tools/compare/comparewidget.h"

#include "tools/compare/compareframe.h"
#include "views/picture/mybitmapview.h"

#include <QApplication>
#include <QCheckBox>

static bool isHeld(Qt::KeyboardModifier key)
{
    return QApplication::keyboardModifiers() & key;
}

void CompareWidget::linkFrame(CompareFrame *frame)
{
    MyBitmapView *view = frame->view();
    connect(frame, &CompareFrame::mousePressed, this, &CompareWidget::onMousePressed);
    connect(frame, &CompareFrame::mouseReleased, this, &CompareWidget::onMouseReleased);
    connect(view, &MyBitmapView::zoomChanged, this, [=](int zoom) { onZoom(view, zoom); });
    connect(view, &MyBitmapView::contextMenuRequested, this,
        [=](const QPoint &position) { onMenu(indexOfFrame(frame), position); });
    connect(view, &MyBitmapView::fitChanged, this, [=](int fit) { onFit(view, fit); });
    connect(view, &MyBitmapView::xPositionChanged, this, [=](int x) { onScrolled(view, Qt::Horizontal, x); });
    connect(view, &MyBitmapView::yPositionChanged, this, [=](int y) { onScrolled(view, Qt::Vertical, y); });
}

// A drag with the left button keeps the places of the views to each other, one with the right button changes them.
void CompareWidget::onMousePressed(QWidget *frame, int button)
{
    alignedFrame = button == Qt::RightButton ? qobject_cast<CompareFrame *>(frame) : nullptr;
    if (button != Qt::LeftButton)
        return;
    activate(indexOfFrame(frame));
    for (Entry &entry : entries) {
        const QPoint position = entry.frame->view()->scrollPosition();
        entry.recordedPosition = QPoint(qMax(position.x(), 0), qMax(position.y(), 0));
    }
}

void CompareWidget::onMouseReleased()
{
    alignedFrame = nullptr;
    for (Entry &entry : entries)
        entry.recordedPosition = QPoint();
}

void CompareWidget::matchZoom(const MyBitmapView *source, int zoom, MyBitmapView *follower) const
{
    double factor = 1;
    if (autoFit->isChecked() && follower->hasImage() && source->hasImage()) {
        const QSizeF leading = source->bitmap().size(), following = follower->bitmap().size();
        factor = qMin(leading.width() / following.width(), leading.height() / following.height());
    }
    const QSignalBlocker blocker(follower);
    follower->setZoom(int(zoom * qMax(factor, 0.01)));
}

void CompareWidget::onZoom(MyBitmapView *source, int zoom)
{
    // A fitted picture has the zoom that its own window gives it.
    const bool fitted = source->fitMode() != MyBitmapView::NoFit;
    if (isHeld(Qt::ControlModifier) || (fitted && !autoFit->isChecked()))
        return;
    for (const Entry &entry : qAsConst(entries)) {
        if (entry.frame->view() != source)
            matchZoom(source, zoom, entry.frame->view());
    }
    if (isHeld(Qt::ShiftModifier)) {
        zoomSource = source;
        return;
    }
    for (Entry &entry : entries)
        entry.recordedPosition = QPoint();
}

void CompareWidget::onFit(MyBitmapView *source, int fit)
{
    if (isHeld(Qt::ControlModifier) || autoFit->isChecked())
        return;
    for (const Entry &entry : qAsConst(entries)) {
        MyBitmapView *view = entry.frame->view();
        const QSignalBlocker blocker(view);
        if (view != source)
            view->setFit(fit);
    }
}

void CompareWidget::onScrolled(MyBitmapView *source, Qt::Orientation direction, int position)
{
    const bool horizontal = direction == Qt::Horizontal;
    const auto part = [=](QPoint &point) -> int & { return horizontal ? point.rx() : point.ry(); };
    const bool zoomedAlone = zoomSource;
    if (!horizontal)
        zoomSource = nullptr; // a zoom reports the vertical position last
    const QSize overhang = source->displaySize() - source->size();
    const int farthest = horizontal ? overhang.width() : overhang.height();
    const int leader = indexOfView(source);
    if (isHeld(Qt::ControlModifier) || zoomedAlone || leader < 0 || farthest <= 0)
        return;

    int &recorded = part(entries[leader].recordedPosition);
    const int moved = position - qBound(0, recorded, farthest);
    recorded = position;
    if (alignedFrame)
        return;
    for (Entry &entry : entries) {
        MyBitmapView *view = entry.frame->view();
        if (view == source)
            continue;
        // Not clamped: a view that has met its edge is back in its place when the others return.
        const int target = part(entry.recordedPosition) += moved;
        const QSignalBlocker blocker(view);
        horizontal ? view->setXPosition(target) : view->setYPosition(target);
    }
}

// A new picture takes the size of the others, unless it is the one that fills its window.
void CompareWidget::joinZoom(MyBitmapView *view)
{
    if (view->fitMode() != MyBitmapView::NoFit)
        return onZoom(view, int(view->zoomX() * 100));
    const auto other = std::find_if(entries.cbegin(), entries.cend(),
        [=](const Entry &entry) { return entry.frame->view() != view && entry.frame->view()->hasImage(); });
    if (other != entries.cend())
        matchZoom(other->frame->view(), int(other->frame->view()->zoomX() * 100), view);
}

void CompareWidget::onAutoFit()
{
    const MyBitmapView *first = entries.first().frame->view();
    for (int i = 1; i < entries.size(); ++i)
        matchZoom(first, int(first->zoomX() * 100), entries[i].frame->view());
}
