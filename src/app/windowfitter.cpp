/*
 * Computes a window frame that suits an image, applies it, and later undoes it. A resize request
 * measures the window as it is laid out now, and the free functions turn these measures into a
 * size and then a position, both for the whole frame. The geometry from before the first fitting
 * is kept until a browser page becomes current, which gets it back together with its bars.
 */
#include "app/windowfitter.h"

#include "app/pagetabs.h"
#include "app/windowplace.h"
#include "browser/browserwindow.h"
#include "platform/trace.h"

#include <QScreen>
#include <QStyle>

// The width is settled first, then the height is checked and may change the width again. Scaling
// keeps the proportions of the image alone, without chrome and border: a 2000x1000 image in a
// 1000x800 room with 20x100 around it gets width 1000 and height 980 * 1000 / 2000 + 100 = 590.
// The image must not be empty, since its sides are divisors.
static QSize fittedSize(const QSize &image, bool scalable, const WindowMeasures &window)
{
    const QSize around = window.chrome + window.border;
    const QSize smallest = window.minimum + window.border;
    const QSize room = window.available.size();
    int width = image.width() + around.width(), height = image.height() + around.height();

    if (width <= room.width()) {
        width = qMax(width, smallest.width());
    } else if (scalable) {
        width = room.width();
        height = int(qint64(width - around.width()) * image.height() / image.width()) + around.height();
        if (height < window.minimum.height())
            height = smallest.height() + 1;
    } else {
        width = room.width();
        // The horizontal scroll bar would cover part of the image, so the window grows by it
        // before the height is checked.
        height += window.scrollBarExtent;
    }

    if (height <= room.height()) {
        height = qMax(height, smallest.height());
    } else if (scalable) {
        height = room.height();
        width = int(qint64(height - around.height()) * image.width() / image.height()) + around.width();
        if (width < window.minimum.width())
            width = smallest.width() + 1;
    } else {
        height = room.height();
        width = qMin(width + window.scrollBarExtent, room.width());
    }
    return { width, height };
}

static int centredStart(int oldStart, int oldLength, int length, int roomStart, int roomLength)
{
    // Keeps the old centre where the room allows it. Growing from 200 to 800 at 700 gives 400; in
    // a room from 0 to 1000 that would end at 1200, so the window is centred in the room and
    // starts at 100. One that would begin before the room is put at its edge.
    const int start = oldStart + (oldLength - length) / 2;
    if (start < roomStart)
        return roomStart;
    return start + length > roomStart + roomLength ? roomStart + (roomLength - length) / 2 : start;
}

QRect fittedFrame(const QSize &image, bool scalable, const WindowMeasures &window)
{
    const QSize size = fittedSize(image, scalable, window);
    const QRect &old = window.frame, &room = window.available;
    return { QPoint(centredStart(old.x(), old.width(), size.width(), room.x(), room.width()),
                 centredStart(old.y(), old.height(), size.height(), room.y(), room.height())),
        size };
}

WindowFitter::WindowFitter(QWidget *window, PageTabs *tabs)
    : QObject(window)
    , window(window)
    , tabs(tabs)
{
    connect(tabs, &MyTabWidget::currentChanged, this, &WindowFitter::onCurrentPageChanged);
}

void WindowFitter::onResizeRequested(const QSize &size, const QSize &zoomedSize, bool zoomed, bool fitDesktop)
{
    const bool scalable = !zoomed && fitDesktop;
    const QSize image = scalable ? size : zoomedSize;
    const AbstractWindow *page = tabs->currentPage();
    if (image.isEmpty() || window->isMaximized() || window->isFullScreen() || !page || !page->centralWidget())
        return;

    // Only the first fitting stores these; a later one would overwrite the former size with a
    // fitted one.
    if (previousGeometry.isNull()) {
        previousGeometry = window->geometry();
        if (const BrowserWindow *browser = tabs->pages<BrowserWindow>().value(0))
            browserState = browser->saveBars();
    }

    WindowMeasures measures;
    measures.frame = window->frameGeometry();
    measures.available = window->screen()->availableGeometry();
    measures.chrome = window->size() - page->centralWidget()->size();
    measures.border = window->frameSize() - window->size();
    measures.minimum = window->minimumSize();
    measures.scrollBarExtent = window->style()->pixelMetric(QStyle::PM_ScrollBarExtent);
    const QRect frame = fittedFrame(image, scalable, measures);
    const QSize client = frame.size() - measures.border;
    platform::trace(
        "size Requested: %d %d     %d %d\n", image.width(), image.height(), client.width(), client.height());

    // In one step: the next turn of the wheel may come before the window has arrived, and would find it half way.
    const QPoint inside = window->geometry().topLeft() - measures.frame.topLeft();
    window->setGeometry(QRect(frame.topLeft() + inside, client));
}

void WindowFitter::onCurrentPageChanged()
{
    auto *browser = qobject_cast<BrowserWindow *>(tabs->currentWidget());
    if (!browser || !previousGeometry.isValid())
        return;
    // The geometry may be older than this start, and from a larger screen, or from one beside this.
    const QRect before = std::exchange(previousGeometry, {}), room = WindowPlace::roomFor(window);
    const QSize size = before.size().boundedTo(room.size());
    // The old place is kept only if the size needed no cut and the centre lies in the room;
    // otherwise the window goes to the room's corner.
    const bool stays = size == before.size() && room.contains(before.center());
    window->setGeometry(QRect(stays ? before.topLeft() : room.topLeft(), size));
    if (!browserState.isEmpty())
        browser->restoreBars(std::exchange(browserState, {}));
}

#include "moc_windowfitter.cpp"
