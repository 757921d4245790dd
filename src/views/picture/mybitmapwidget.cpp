/*
 * Keeps an image view and two scroll bars in step in both directions. Position, range and page
 * come in through setScrollRange, which sets the bars with their signals blocked, so nothing
 * echoes; a bar that is moved by the mouse, a key or setScrollValues reaches the view through
 * valueChanged. A bar shows when it has a range and bars aren't hidden, and since that changes the
 * room left for the view, a new range also lays out the children.
 */
#include "views/picture/mybitmapwidget.h"

#include "views/picture/mybitmapview.h"

#include <QScrollBar>

MyBitmapWidget::MyBitmapWidget(QWidget *parent)
    : QWidget(parent)
    , verticalBar(new QScrollBar(Qt::Vertical, this))
    , horizontalBar(new QScrollBar(Qt::Horizontal, this))
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    for (QScrollBar *bar : { verticalBar, horizontalBar }) {
        bar->setSingleStep(20);
        // Nothing to scroll until a range is set; a new QScrollBar would start with a maximum of
        // 99.
        bar->setMaximum(0);
        bar->hide();
    }
    setView(new MyBitmapView(this));
}

void MyBitmapWidget::setView(MyBitmapView *view)
{
    // The member already holds the new view while the old one is destroyed, and the old one's
    // connections go with it. The view passed in must be neither null nor the one held now.
    delete std::exchange(bitmapView, view);
    if (view->parentWidget() != this)
        view->setParent(this);
    view->setBackgroundColor(QColor());
    connect(verticalBar, &QScrollBar::valueChanged, view, &MyBitmapView::setYPosition);
    connect(horizontalBar, &QScrollBar::valueChanged, view, &MyBitmapView::setXPosition);
    // Focus given to this widget goes to the view, and keys that the view ignores come back up to
    // keyPressEvent.
    setFocusProxy(view);
    view->lower();
    // Qt shows the children along with their parent, but one added to a visible parent has to be
    // shown by hand.
    if (isVisible()) {
        layoutChildren();
        view->show();
    }
}

void MyBitmapWidget::setBarRange(QScrollBar *bar, int position, int maximum, int page)
{
    const QSignalBlocker blocker(bar);
    // The range has to be set before the value, which would otherwise be cut to the old range.
    bar->setRange(0, maximum);
    bar->setPageStep(page);
    bar->setValue(position);
    bar->setVisible(maximum && !barsHidden);
}

void MyBitmapWidget::setScrollRange(int xPos, int xMax, int xPage, int yPos, int yMax, int yPage)
{
    // A bar that appears resizes the view, which may then need other bars.
    if (rangeNesting > 1)
        return;
    // One nested call is let through, so the view can react to a bar that has just appeared. A
    // third level returns above, or two bars could switch each other on and off without end.
    ++rangeNesting;
    setBarRange(horizontalBar, xPos, xMax, xPage);
    setBarRange(verticalBar, yPos, yMax, yPage);
    layoutChildren();
    --rangeNesting;
}

void MyBitmapWidget::setScrollValues(int x, int y)
{
    // Signals are not blocked here, so the view follows.
    horizontalBar->setValue(x);
    verticalBar->setValue(y);
}

void MyBitmapWidget::setScrollBarsHidden(bool hidden)
{
    if (hidden == barsHidden)
        return;
    barsHidden = hidden;
    bitmapView->updateScrollBars();
}

QSize MyBitmapWidget::scrollBarExtents() const
{
    return barsHidden ? QSize(0, 0) : QSize(verticalBar->sizeHint().width(), horizontalBar->sizeHint().height());
}

void MyBitmapWidget::setOverlay(QWidget *widget)
{
    overlay = widget;
    if (widget)
        widget->setParent(this);
}

void MyBitmapWidget::layoutChildren()
{
    const QSize extents = scrollBarExtents();
    // isHidden reads the bar's own state, so the sums also hold before the window is shown. A bar
    // 17 wide leaves 783 of 800 for the view.
    const int viewWidth = width() - (verticalBar->isHidden() ? 0 : extents.width());
    const int viewHeight = height() - (horizontalBar->isHidden() ? 0 : extents.height());
    if (overlay)
        overlay->setGeometry(0, 0, viewWidth, overlay->sizeHint().height());
    verticalBar->setGeometry(viewWidth, 0, extents.width(), viewHeight);
    horizontalBar->setGeometry(0, viewHeight, viewWidth, extents.height());
    // Last, because resizing the view can lead back into setScrollRange and so into this method.
    bitmapView->setGeometry(0, 0, viewWidth, viewHeight);
}

void MyBitmapWidget::resizeEvent(QResizeEvent *)
{
    layoutChildren();
}

void MyBitmapWidget::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key();
    const bool horizontal = key == Qt::Key_Left || key == Qt::Key_Right;
    if (!horizontal && key != Qt::Key_Up && key != Qt::Key_Down) {
        event->ignore();
        return;
    }
    event->accept();
    QScrollBar *bar = horizontal ? horizontalBar : verticalBar;
    const bool forwards = key == Qt::Key_Right || key == Qt::Key_Down;
    const int mode = horizontal ? horizontalKeyMode : verticalKeyMode;

    if (event->modifiers() & Qt::ShiftModifier) {
        const bool fixed = event->modifiers() & Qt::ControlModifier;
        // The step grows with the zoom: at 200 % a keyScrollStep of 20 moves by 40. At very low
        // zoom the division gives 0, so at least 1 is used.
        const int step = fixed ? 64 : qMax(1, int(bitmapView->zoomX()) * keyScrollStep / 100);
        bar->setValue(bar->value() + (forwards ? step : -step));
    } else if (mode == KeyScrolls || (mode == KeyScrollsWhenPossible && bar->maximum())) {
        // In a right-to-left layout the horizontal bar counts from the right, so there the right
        // arrow has to subtract.
        const bool adds = forwards != (horizontal && isRightToLeft());
        bar->triggerAction(adds ? QScrollBar::SliderSingleStepAdd : QScrollBar::SliderSingleStepSub);
    } else if (key == Qt::Key_Left) {
        emit leftKeyPressed();
    } else if (key == Qt::Key_Right) {
        emit rightKeyPressed();
    } else if (key == Qt::Key_Up) {
        emit upKeyPressed();
    } else {
        emit downKeyPressed();
    }
}

#include "moc_mybitmapwidget.cpp"
