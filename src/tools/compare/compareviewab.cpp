#include "tools/compare/compareviewab.h"

#include "core/viewsettings.h"
#include "tools/compare/compareframe.h"

#include <QPainter>

// Lies over both pictures and lets the mouse through.
class CompareDivider : public QWidget {
public:
    explicit CompareDivider(QWidget *parent)
        : QWidget(parent)
    {
        setAttribute(Qt::WA_TransparentForMouseEvents);
    }

    int x = 0;
    int markedSide = 0;

private:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setPen(QPen(CompareFrame::markColor(), 4));
        const QRect half(markedSide ? x : 0, 0, markedSide ? width() - x : x, height());
        painter.drawRect(half);

        painter.setPen(QPen(Qt::black, 3));
        painter.drawLine(x, 0, x, height());
        painter.setPen(QColor(128, 128, 128));
        painter.drawLine(x, 0, x, height());
        painter.setRenderHint(QPainter::Antialiasing);
        for (int y : { 0, height() }) {
            painter.setBrush(Qt::black);
            painter.setPen(Qt::NoPen);
            painter.drawEllipse(QPoint(x, y), 13, 13);
            painter.setBrush(Qt::NoBrush);
            painter.setPen(QColor(128, 128, 128));
            painter.drawEllipse(QPoint(x, y), 9, 9);
        }
    }
};

CompareViewAB::CompareViewAB(QWidget *parent)
    : MyBitmapView(parent)
    , viewB(new MyBitmapView(this))
    , divider(new CompareDivider(this))
{
    viewB->setAttribute(Qt::WA_TransparentForMouseEvents);
    viewB->setFocusPolicy(Qt::NoFocus);
    viewB->hide();
    divider->hide();
    connect(this, &MyBitmapView::xPositionChanged, this, &CompareViewAB::repeatInB);
    connect(this, &MyBitmapView::yPositionChanged, this, &CompareViewAB::repeatInB);
}

void CompareViewAB::setImages(const MyBitmapWidget *a, const MyBitmapWidget *b)
{
    const bool shown = a && b;
    const Bitmap left = shown ? a->view()->bitmap() : Bitmap();
    const Bitmap right = shown ? b->view()->bitmap() : Bitmap();
    // Resolutions that differ must not give the two different shapes.
    const bool sameResolution = left.xDpi() == right.xDpi() && left.yDpi() == right.yDpi();
    for (MyBitmapView *view : { viewB, static_cast<MyBitmapView *>(this) }) {
        const ViewSettings *settings = ViewSettings::instance();
        applyCompareSettings(view);
        view->setZoomFilters(settings->outZoomFilter == -1 ? -1 : 0, settings->inZoomFilter);
        view->setAdjustZoomDpi(settings->adjustZoomDpi && sameResolution);
        view->setBitmap(QFileInfo(), view == this ? left : right, ZovFileInfo());
    }
    splitPosition = 0.5;
    dragging = false;
    viewB->setVisible(shown);
    divider->setVisible(shown);
    repeatInB();
}

void CompareViewAB::repeatInB()
{
    viewB->showPlaceOf(*this);
    placeDivider();
}

int CompareViewAB::dividerX() const
{
    const QRect area = visibleImageRect();
    // Forgives the error of a product that should have been whole.
    return int(area.x() + area.width() * splitPosition + 1e-6);
}

void CompareViewAB::placeDivider()
{
    const int x = dividerX();
    divider->x = x;
    divider->update();
    viewB->setMask(QRegion(x, 0, qMax(width() - x, 1), height()));
}

void CompareViewAB::moveDivider(int x)
{
    const QRect area = visibleImageRect();
    splitPosition = double(qBound(area.left(), x, area.right()) - area.x()) / qMax(area.width(), 1);
    placeDivider();
}

void CompareViewAB::setMarkedSide(int side)
{
    divider->markedSide = side;
    divider->update();
}

void CompareViewAB::resizeEvent(QResizeEvent *event)
{
    viewB->setGeometry(rect());
    divider->setGeometry(rect());
    MyBitmapView::resizeEvent(event);
    placeDivider();
}

void CompareViewAB::mousePressEvent(QMouseEvent *event)
{
    dragging = hasImage() && event->button() == Qt::LeftButton && isOnDivider(event->pos());
    if (dragging)
        return event->accept();
    if (hasImage())
        emit sidePressed(sideAt(event->pos()));
    MyBitmapView::mousePressEvent(event);
}

void CompareViewAB::mouseMoveEvent(QMouseEvent *event)
{
    if (dragging)
        return moveDivider(event->x());
    if (hasImage() && !event->buttons())
        setCursor(isOnDivider(event->pos()) ? Qt::SplitHCursor : Qt::ArrowCursor);
    MyBitmapView::mouseMoveEvent(event);
}

void CompareViewAB::mouseReleaseEvent(QMouseEvent *event)
{
    if (std::exchange(dragging, false))
        return event->accept();
    MyBitmapView::mouseReleaseEvent(event);
}

void CompareViewAB::wheelEvent(QWheelEvent *event)
{
    MyBitmapView::wheelEvent(event);
    const QRect area = visibleImageRect();
    if (hasImage() && (dividerX() < area.left() || dividerX() > area.right()))
        moveDivider(dividerX());
}

CompareWidgetAB::CompareWidgetAB(QWidget *parent)
    : MyBitmapWidget(parent)
{
    setView(new CompareViewAB(this));
    setScrollBarsHidden(true);
}

CompareViewAB *CompareWidgetAB::viewAB() const
{
    return static_cast<CompareViewAB *>(view());
}

#include "moc_compareviewab.cpp"
