#include "widgets/touchscreen.h"

#include "widgets/touchpad.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QHeaderView>
#include <QMouseEvent>
#include <QPointer>
#include <QScrollBar>
#include <QScrollEvent>
#include <QScroller>

// Whatever touched the screen last.
static bool isPen = false;

bool isFinger(const QMouseEvent *event)
{
    return event->source() == Qt::MouseEventSynthesizedByQt && !isPen;
}

namespace {

class ListScroller : public QObject {
public:
    using QObject::QObject;

private:
    bool eventFilter(QObject *receiver, QEvent *event) override;
    bool event(QEvent *event) override;

    bool press(QObject *receiver, const QMouseEvent *touch);
    bool release(const QMouseEvent *touch);
    void tell(QScroller::Input input, const QMouseEvent *touch);

    QPointer<QAbstractItemView> list; // that a finger is on, or that still moves
    QEvent::Type pressType = QEvent::None;
    QPoint pressPlace;
    bool stopsList = false;
};

void ListScroller::tell(QScroller::Input input, const QMouseEvent *touch)
{
    QScroller::scroller(this)->handleInput(input, touch->localPos(), qint64(touch->timestamp()));
}

bool ListScroller::eventFilter(QObject *receiver, QEvent *event)
{
    if (event->type() == QEvent::TabletPress || event->type() == QEvent::TouchBegin)
        isPen = event->type() == QEvent::TabletPress;
    const auto *touch = static_cast<QMouseEvent *>(event);
    if (event->type() < QEvent::MouseButtonPress || event->type() > QEvent::MouseMove || !isFinger(touch))
        return false;
    if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick)
        return press(receiver, touch);
    if (!list || list->viewport() != receiver || pressType == QEvent::None)
        return false;
    if (event->type() == QEvent::MouseButtonRelease)
        return release(touch);
    tell(QScroller::InputMove, touch);
    return true;
}

// Kept back until it is clear what the finger wants.
bool ListScroller::press(QObject *receiver, const QMouseEvent *touch)
{
    auto *view = qobject_cast<QAbstractItemView *>(receiver->parent());
    if (!view || view->viewport() != receiver || qobject_cast<QHeaderView *>(view))
        return false;
    QScroller *scroller = QScroller::scroller(this);
    if (std::exchange(list, view) != view)
        scroller->stop();
    stopsList = scroller->state() != QScroller::Inactive;
    pressType = touch->type();
    pressPlace = touch->pos();
    tell(QScroller::InputPress, touch);
    return true;
}

bool ListScroller::release(const QMouseEvent *touch)
{
    const QEvent::Type type = std::exchange(pressType, QEvent::None);
    // Where a list can't scroll sideways, a finger that moves so isn't dragging, but chooses nothing either.
    constexpr int tapRadius = 40;
    const bool isTap = !stopsList && QScroller::scroller(this)->state() != QScroller::Dragging
        && (touch->pos() - pressPlace).manhattanLength() < tapRadius
        && list->indexAt(pressPlace) == list->indexAt(touch->pos());
    tell(QScroller::InputRelease, touch);
    if (!isTap)
        return true;
    const QPointer<QWidget> viewport = list->viewport();
    QMouseEvent click(type, touch->localPos(), touch->windowPos(), touch->screenPos(), Qt::LeftButton, Qt::LeftButton,
        touch->modifiers());
    QCoreApplication::sendEvent(viewport, &click);
    return !viewport;
}

bool ListScroller::event(QEvent *event)
{
    const bool prepares = event->type() == QEvent::ScrollPrepare;
    if (!list || (!prepares && event->type() != QEvent::Scroll))
        return QObject::event(event);
    QScrollBar *x = list->horizontalScrollBar(), *y = list->verticalScrollBar();
    const qreal xValue = valuePerPixel(x), yValue = valuePerPixel(y);
    if (prepares) {
        auto *prepare = static_cast<QScrollPrepareEvent *>(event);
        prepare->setViewportSize(list->viewport()->size());
        prepare->setContentPosRange({ 0, 0, x->maximum() / xValue, y->maximum() / yValue });
        prepare->setContentPos({ x->value() / xValue, y->value() / yValue });
        prepare->accept();
    } else {
        const QPointF place = static_cast<QScrollEvent *>(event)->contentPos();
        x->setSliderPosition(qRound(place.x() * xValue));
        y->setSliderPosition(qRound(place.y() * yValue));
    }
    return true;
}

} // namespace

void scrollListsByFinger()
{
    qApp->installEventFilter(new ListScroller(qApp));
}
