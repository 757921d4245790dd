#include "widgets/touchpad.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QComboBox>
#include <QMenu>
#include <QScrollBar>
#include <QTabBar>
#include <QWheelEvent>

#include <utility>

static constexpr int notch = QWheelEvent::DefaultDeltasPerStep;
static constexpr ulong pauseMs = 200;

// A swipe may begin over one view and go on over the next one that it brought, so all share this.
static struct {
    int rest = 0; // since the last step
    bool broughtPhoto = false;
    ulong lastPart = -pauseMs, lastPhoto = -pauseMs;
} swipe;

// On Wayland. X11 tells none, or the angle once more.
static bool hasPixels(const QWheelEvent *event)
{
    return event->source() == Qt::MouseEventSynthesizedBySystem;
}

bool isWholeNotch(const QWheelEvent *event)
{
    const QPoint turn = event->angleDelta();
    // Some parts of a fast swipe are as long as a notch.
    const bool isPart = event->phase() != Qt::NoScrollPhase || hasPixels(event) || turn.x() % notch || turn.y() % notch
        || event->timestamp() - swipe.lastPart < pauseMs;
    if (isPart)
        swipe.lastPart = event->timestamp();
    return !isPart && !turn.isNull();
}

int zoomStep(const QWheelEvent *event)
{
    if (event->phase() == Qt::ScrollBegin)
        swipe = {};
    constexpr int pixelsForStep = 30;
    const QPoint way = hasPixels(event) ? event->pixelDelta() * (notch / pixelsForStep) : event->angleDelta();
    // With Alt the system reports the wheel as horizontal.
    const bool isSideways = qAbs(way.x()) > qAbs(way.y());
    const int along = !isSideways ? way.y() : event->modifiers() == Qt::AltModifier ? way.x() : 0;
    if (!along || event->phase() == Qt::ScrollMomentum)
        return 0;
    swipe.rest = (swipe.rest < 0) == (along < 0) ? swipe.rest + along : along;
    if (qAbs(swipe.rest) < notch)
        return 0;
    return std::exchange(swipe.rest, 0) < 0 ? -1 : 1;
}

int photoStep(const QWheelEvent *event)
{
    const int step = zoomStep(event);
    if (!step || isWholeNotch(event))
        return step;
    const bool hasEnd = event->phase() != Qt::NoScrollPhase;
    if (hasEnd ? swipe.broughtPhoto : event->timestamp() - swipe.lastPhoto < pauseMs)
        return 0;
    swipe.broughtPhoto = true;
    swipe.lastPhoto = event->timestamp();
    return step;
}

QPointF pixelsToScroll(const QWheelEvent *event)
{
    return hasPixels(event) ? QPointF(event->pixelDelta()) : QPointF(event->angleDelta()) / 2;
}

qreal valuePerPixel(const QScrollBar *bar)
{
    const QWidget *frame = bar->parentWidget();
    const auto *area = frame ? qobject_cast<const QAbstractScrollArea *>(frame->parentWidget()) : nullptr;
    if (!area)
        return 1;
    const QSize page = area->viewport()->size();
    const int extent = bar->orientation() == Qt::Vertical ? page.height() : page.width();
    return qreal(qMax(bar->pageStep(), 1)) / qMax(extent, 1);
}

// False at the end, where a list leaves the fingers to the page that it stands on.
static bool moveBar(QScrollBar *bar, const QWheelEvent *event)
{
    const QPointF way = pixelsToScroll(event);
    const qreal along = qAbs(way.x()) > qAbs(way.y()) ? way.x() : way.y();
    if (!along || bar->value() == (along > 0 ? bar->minimum() : bar->maximum()))
        return false;
    static const void *former = nullptr;
    static qreal rest = 0;
    if (std::exchange(former, bar) != bar)
        rest = 0;
    rest -= along * valuePerPixel(bar);
    const int whole = int(rest);
    rest -= whole;
    bar->setValue(bar->value() + whole);
    return true;
}

namespace {

class WheelFilter : public QObject {
public:
    using QObject::QObject;

private:
    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (event->type() != QEvent::Wheel || isWholeNotch(static_cast<QWheelEvent *>(event)))
            return false;
        const auto *wheel = static_cast<QWheelEvent *>(event);
        if (auto *bar = qobject_cast<QScrollBar *>(receiver)) {
            event->setAccepted(moveBar(bar, wheel));
            return true;
        }
        // These take each part of a swipe for a notch, and some its end, too.
        const bool isTabs = qobject_cast<QTabBar *>(receiver);
        const bool isChoice = qobject_cast<QComboBox *>(receiver) || qobject_cast<QMenu *>(receiver);
        if (!(isTabs || isChoice) || (isTabs ? photoStep(wheel) : zoomStep(wheel)))
            return false;
        event->setAccepted(static_cast<QWidget *>(receiver)->hasFocus()); // else the page below may scroll
        return true;
    }
};

} // namespace

void followTouchpads()
{
    qApp->installEventFilter(new WheelFilter(qApp));
}
