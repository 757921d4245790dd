#include "widgets/touchpad.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QComboBox>
#include <QMenu>
#include <QScrollBar>
#include <QTabBar>
#include <QWheelEvent>

#include <numeric>
#include <utility>

static constexpr int notch = QWheelEvent::DefaultDeltasPerStep;

// A turn of the wheel or a swipe: all events that come without a pause. A swipe may begin over one view and go on over
// the next one that it brought, so all views share it.
static struct {
    int part = notch;    // all its angles are multiples of this
    bool isDone = false; // it has brought a photo, or zoomed
    ulong last = 0;      // the time of its latest event
} turn;

// A fine wheel may stop within a notch, so a pause doesn't end this.
static int angleSinceStep = 0;

// On Wayland. X11 tells none, or the angle once more.
static bool hasPixels(const QWheelEvent *event)
{
    return event->source() == Qt::MouseEventSynthesizedBySystem;
}

bool isMouseWheel(const QWheelEvent *event)
{
    constexpr ulong pauseMs = 150; // fingers need longer to come back for another swipe
    constexpr int finestPart = notch / 15;
    const bool isSwipe = event->phase() != Qt::NoScrollPhase || hasPixels(event);
    const bool hasPaused = event->phase() == Qt::NoScrollPhase && event->timestamp() - turn.last > pauseMs;
    if (event->phase() == Qt::ScrollBegin)
        angleSinceStep = 0;
    if (event->phase() == Qt::ScrollBegin || hasPaused)
        turn = {};
    turn.last = event->timestamp();
    // On X11 only the angles tell. Wheels report notches, eighths or fifteenths of them, and several as one. Touchpads
    // report any angle: some are multiples of such a part, too, but soon another one is not.
    turn.part = std::gcd(turn.part, std::gcd(event->angleDelta().x(), event->angleDelta().y()));
    return !isSwipe && turn.part >= finestPart;
}

int notches(const QWheelEvent *event)
{
    constexpr int pixelsForStep = 30;
    const QPoint way = hasPixels(event) ? event->pixelDelta() * (notch / pixelsForStep) : event->angleDelta();
    // With Alt the system reports the wheel as horizontal.
    const bool isSideways = qAbs(way.x()) > qAbs(way.y());
    const int along = !isSideways ? way.y() : event->modifiers() == Qt::AltModifier ? way.x() : 0;
    if (!along || event->phase() == Qt::ScrollMomentum)
        return 0;
    angleSinceStep = (angleSinceStep < 0) == (along < 0) ? angleSinceStep + along : along;
    const int whole = angleSinceStep / notch;
    if (whole)
        angleSinceStep = isMouseWheel(event) ? angleSinceStep % notch : 0;
    return whole;
}

int zoomStep(const QWheelEvent *event)
{
    const int step = qBound(-1, notches(event), 1);
    turn.isDone |= step != 0;
    return step;
}

int photoStep(const QWheelEvent *event)
{
    // Who zooms may let Ctrl go before the fingers stop.
    return !isMouseWheel(event) && turn.isDone ? 0 : zoomStep(event);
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
    bar->setSliderPosition(bar->value() + whole);
    return true;
}

namespace {

class WheelFilter : public QObject {
public:
    using QObject::QObject;

private:
    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (event->type() != QEvent::Wheel)
            return false;
        const auto *wheel = static_cast<QWheelEvent *>(event);
        auto *bar = qobject_cast<QScrollBar *>(receiver);
        // Bars sum up the parts of a fine wheel's notch themselves.
        if (isMouseWheel(wheel) && (bar || turn.part == notch))
            return false;
        if (bar) {
            event->setAccepted(moveBar(bar, wheel));
            return true;
        }
        // These take each part of a notch or a swipe for a whole notch, and some a swipe's end, too.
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
