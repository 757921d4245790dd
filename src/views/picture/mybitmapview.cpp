// Layout, zoom and scrolling.
#include "views/picture/mybitmapview.h"

#include "platform/trace.h"
#include "views/info/infolabel.h"
#include "views/picture/mybitmapwidget.h"
#include "views/picture/mymovie.h"
#include "views/picture/panwidget.h"

#include <QScrollBar>
#include <cmath>

// In percent. It bounds the steps, not the zoom itself.
static const int largestZoomStep = 1600;
// Keeps sums and products of widget coordinates inside an int.
static const double largestDisplaySide = 1 << 27;

MyBitmapView::MyBitmapView(QWidget *parent)
    : QWidget(parent)
    , checkerTile(::checkerTile(Qt::white, QColor(240, 240, 240), 8))
{
    // Lets a Bitmap travel in queued signals between threads.
    qRegisterMetaType<Bitmap>("Bitmap");
    setMouseTracking(true);
    setAttribute(Qt::WA_OpaquePaintEvent);
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    // The square root of 2: two steps double the zoom.
    setZoomLevelsRelative(1.414213562);
    infoTimer.setSingleShot(true);
    infoTimer.setInterval(50);
    connect(&infoTimer, &QTimer::timeout, this, &MyBitmapView::updateInfoText);
    connect(&resizeThread, &BitmapResizeThread::imageResized, this, &MyBitmapView::onThreadImageResized);
}

MyBitmapView::~MyBitmapView()
{
    clear(false);
}

// Null when the view stands alone or its parent shows another view. It then has no scroll bars to
// serve, so each caller must test the result.
MyBitmapWidget *MyBitmapView::host() const
{
    auto *widget = qobject_cast<MyBitmapWidget *>(parentWidget());
    return widget && widget->view() == this ? widget : nullptr;
}

qreal MyBitmapView::pixelRatio() const
{
    return ignorePixelRatio ? 1.0 : devicePixelRatioF();
}

QSize MyBitmapView::zoomedImageSize() const
{
    const QSize size = imageSize();
    // The 50 rounds to the nearest pixel: 333 pixels at 50 % give 16700 / 100 = 167.
    return QSize(int((double(size.width()) * horizontalZoom + 50) / 100),
        int((double(size.height()) * verticalZoom + 50) / 100));
}

QRect MyBitmapView::visibleImageRect() const
{
    // A negative scroll means that the picture is smaller than the view and centred. A width of
    // 600 in a view of 800 has scroll -100, so the picture starts at 100.
    return QRect(qMax(-scroll.x(), 0), qMax(-scroll.y(), 0), scroll.x() < 0 ? displayed.width() : width(),
        scroll.y() < 0 ? displayed.height() : height());
}

QPointF MyBitmapView::imageScale() const
{
    // Widget pixels for each image pixel. It comes from the unrounded displayed size, which may
    // have been capped below what the zoom asks for. While tiling, that size is the view's own and
    // says nothing about scale, so the zoom is used.
    if (!hasImage() || exactDisplayed.isEmpty() || isTiling())
        return QPointF(horizontalZoom, verticalZoom) / (100 * pixelRatio());
    return QPointF(exactDisplayed.width() / imageSize().width(), exactDisplayed.height() / imageSize().height());
}

// Truncates, but forgives the error of a quotient that should have been whole.
static QPoint truncated(double x, double y)
{
    // A quotient such as 2.9999999996 becomes 3 and not 2. The error is added away from zero, so
    // negative places are treated alike.
    const auto whole = [](double value) { return int(value + std::copysign(1e-6, value)); };
    return QPoint(whole(x), whole(y));
}

QPoint MyBitmapView::mapToImage(const QPoint &widgetPoint) const
{
    // The result may lie outside the image; clampToImage brings it back where a real pixel is
    // needed.
    const QPointF scale = imageScale();
    return truncated((scroll.x() + widgetPoint.x()) / scale.x(), (scroll.y() + widgetPoint.y()) / scale.y());
}

QPoint MyBitmapView::mapFromImage(const QPoint &imagePoint) const
{
    const QPointF scale = imageScale();
    return truncated(imagePoint.x() * scale.x() - scroll.x(), imagePoint.y() * scale.y() - scroll.y());
}

QPoint MyBitmapView::clampToImage(const QPoint &imagePoint) const
{
    const QSize size = imageSize();
    // The inner qMax keeps the bounds in order when there is no image; the result is then 0.
    return QPoint(
        qBound(0, imagePoint.x(), qMax(size.width() - 1, 0)), qBound(0, imagePoint.y(), qMax(size.height() - 1, 0)));
}

void MyBitmapView::emitCursorPosition()
{
    emit cursorChanged(clampToImage(mapToImage(mapFromGlobal(QCursor::pos()))));
}

bool MyBitmapView::stretchesResolution() const
{
    return adjustZoomDpi && shown.xDpi() > 0 && shown.yDpi() > 0 && shown.xDpi() != shown.yDpi();
}

// The shape in which the image is to appear, in pixels.
QSizeF MyBitmapView::correctedImageSize() const
{
    double width = imageSize().width();
    double height = std::floor(imageSize().height() / aspectRatio);
    // Only the direction with the lower resolution is stretched, so no pixels are lost. An image
    // of 1700x1100 at 200x100 dpi appears as 1700x2200.
    if (stretchesResolution() && shown.xDpi() < shown.yDpi())
        width = std::floor(width * shown.yDpi() / shown.xDpi());
    else if (stretchesResolution())
        height = std::floor(height * shown.xDpi() / shown.yDpi());
    return QSizeF(qMax(width, 1.0), qMax(height, 1.0));
}

// Returns widget pixels, while `image` is in device pixels; hence the division by the ratio for
// the natural size.
QSizeF MyBitmapView::fittedSize(const QSizeF &image) const
{
    const QSizeF natural = image / pixelRatio();
    QSizeF room = size().expandedTo(QSize(1, 1));
    // Measured from the host, so that a bar which comes or goes does not change what needs it.
    const MyBitmapWidget *scrollHost = isVisible() ? host() : nullptr;
    if (scrollHost)
        room = scrollHost->size().expandedTo(QSize(1, 1));
    const QSizeF bars = scrollHost ? scrollHost->scrollBarExtents() : QSize(0, 0);
    const QSizeF inside = image.scaled(room, Qt::KeepAspectRatio);
    // Leaves room for the vertical bar, but never goes below the size that fits whole. In a room
    // of 800x600 with bars of 16, a 1000x1000 picture gets a width of 784 and scrolls, while one
    // of 2000x500 gets the full 800, as it needs no bar.
    const auto byWidth = [&] {
        const qreal width = qMax(inside.width(), room.width() - bars.width());
        return QSizeF(width, width * image.height() / image.width());
    };
    const auto byHeight = [&] {
        const qreal height = qMax(inside.height(), room.height() - bars.height());
        return QSizeF(height * image.width() / image.height(), height);
    };

    switch (fit) {
    case FitAlways:
        return inside;
    case FitWidth:
        return byWidth();
    case FitHeight:
        return byHeight();
    case FitByOrientation:
        // Fills the width when picture and room are oriented differently, as with a 600x900 page
        // in an 800x600 room, and the height otherwise. A square picture counts as upright.
        if (image.width() > image.height() ? room.width() < room.height() : room.height() < room.width())
            return byWidth();
        return byHeight();
    case FitSmaller:
        // Enlarges pictures that are smaller than the room in both directions and leaves others at
        // their natural size. The default below does the reverse: it only shrinks.
        return natural.width() >= room.width() || natural.height() >= room.height() ? natural : inside;
    default:
        return natural.width() > room.width() || natural.height() > room.height() ? inside : natural;
    }
}

// Works out the displayed size and the zoom, but not the scroll position. Callers must follow it
// with updateScrollBars, or scroll and scrollMax still belong to the old size.
void MyBitmapView::updateLayout()
{
    if (!hasImage())
        return;
    const int oldWidth = displayed.width();
    const QSizeF image = correctedImageSize();
    const qreal ratio = pixelRatio();
    if (isTiling()) {
        exactDisplayed = size();
    } else {
        const bool fitted = fit != NoFit && fit != NoFitCentered;
        // With a fit the room gives the size and the zoom is derived from it below; without one
        // the zoom gives the size.
        exactDisplayed = fitted ? fittedSize(image) : image * (horizontalZoom / ratio / 100);
        if (qMax(exactDisplayed.width(), exactDisplayed.height()) > largestDisplaySide)
            exactDisplayed.scale(largestDisplaySide, largestDisplaySide, Qt::KeepAspectRatio);
        // Without it a fitted zoom of exactly 100 % could read 99 % on a dense screen.
        const double nudge = fitted && ratio > 1 ? 0.01 : 0;
        if (fitted)
            horizontalZoom = float(exactDisplayed.width() / image.width() * 100 * ratio + nudge);
        // Measured against the raw height, so it holds any stretching: 1100 rows shown as 2200
        // read 200 % while the width reads 100 %.
        verticalZoom = float(exactDisplayed.height() / imageSize().height() * 100 * ratio + nudge);
    }
    // Never empty, since updateScrollBars takes an empty size for a missing image. The cache holds
    // pixels of the old scale and must go.
    displayed = exactDisplayed.toSize().expandedTo(QSize(1, 1));
    cache.clear();

    if (infoTemplate.contains("{Zoom}"))
        refreshInfo();
    if (displaySharpen <= 0)
        requestPreparedImage();
    // In hundredths of a percent, as setZoom takes it: 50 % is sent as 5000.
    if (displayed.width() != oldWidth)
        emit zoomChanged(int(horizontalZoom * 100));
}

void MyBitmapView::relayout()
{
    const int oldWidth = displayed.width();
    // The order matters: the bars are worked out from the size that updateLayout has just set.
    updateLayout();
    updateScrollBars();
    update();
    // Only now is it known where the picture lies.
    if (displayed.width() != oldWidth)
        emitCursorPosition();
}

void MyBitmapView::updateScrollBars()
{
    MyBitmapWidget *scrollHost = host();
    if (displayed.isEmpty()) {
        if (scrollHost)
            scrollHost->setScrollRange(0, 0, width(), 0, 0, height());
        return;
    }

    QSize room = scrollHost && isVisible() ? scrollHost->size() : size();
    const QSize bars = scrollHost ? scrollHost->scrollBarExtents() : QSize(0, 0);
    // Each bar takes room from the other direction, and may so call for the other bar.
    const bool tooWide = displayed.width() > room.width();
    // Take a picture of 810x590 in a room of 800x600 with bars of 16. It is too wide, so only 584
    // rows remain, which calls for the vertical bar too; the room shrinks to 784x584 and scrollMax
    // becomes (26, 6).
    const bool verticalBar = displayed.height() > room.height() - (tooWide ? bars.height() : 0);
    room.rwidth() -= verticalBar ? bars.width() : 0;
    room.rheight() -= displayed.width() > room.width() ? bars.height() : 0;

    const QSize excess = displayed - room;
    scrollMax = QPoint(qMax(excess.width(), 0), qMax(excess.height(), 0));
    const auto offset = [this](int current, int overhang) {
        // A picture smaller than the room gets a negative offset that centres it: 600 in 800 gives
        // -100. NoFitCentered centres a larger one as well; otherwise the old position is kept
        // within its new range.
        return overhang <= 0 || fit == NoFitCentered ? overhang / 2 : qBound(0, current, overhang);
    };
    scroll = QPoint(offset(scroll.x(), excess.width()), offset(scroll.y(), excess.height()));
    platform::trace("### resetViewport (%p)  ==> %d %d  (%d %d) %d %d\n", static_cast<void *>(this), width(), height(),
        displayed.width(), displayed.height(), scrollMax.x(), scrollMax.y());

    if (scrollHost)
        scrollHost->setScrollRange(scroll.x(), scrollMax.x(), width(), scroll.y(), scrollMax.y(), height());
    // Sent even when the position is unchanged, unlike in scrollTo.
    emit xPositionChanged(scroll.x());
    emit yPositionChanged(scroll.y());
    updateNavigatorRect();
}

void MyBitmapView::scrollTo(const QPoint &position)
{
    const QPoint old = scroll;
    // A direction without overhang keeps its centring offset, which a bound at 0 would destroy.
    if (scrollMax.x() > 0)
        scroll.setX(qBound(0, position.x(), scrollMax.x()));
    if (scrollMax.y() > 0)
        scroll.setY(qBound(0, position.y(), scrollMax.y()));
    // Stops here when nothing moves, so a scroll bar or a linked view that repeats the value
    // starts no endless exchange.
    if (scroll == old)
        return;
    update();
    updateNavigatorRect();
    if (MyBitmapWidget *scrollHost = host())
        scrollHost->setScrollValues(scroll.x(), scroll.y());
    if (scroll.x() != old.x())
        emit xPositionChanged(scroll.x());
    if (scroll.y() != old.y())
        emit yPositionChanged(scroll.y());
}

void MyBitmapView::setXPosition(int x)
{
    scrollTo(QPoint(x, scroll.y()));
}

void MyBitmapView::setYPosition(int y)
{
    scrollTo(QPoint(scroll.x(), y));
}

void MyBitmapView::centerOn(int x, int y)
{
    // mapFromImage already takes off the scroll, so the difference is how far the point is from
    // the middle. A point at 500 in a view 800 wide moves the scroll by 100. updateScrollBars then
    // brings it back into range.
    scroll += mapFromImage(QPoint(x, y)) - QPoint(width() / 2, height() / 2);
    updateScrollBars();
    update();
}

void MyBitmapView::showPlaceOf(const MyBitmapView &other)
{
    // The layout must follow first, because scrollTo bounds the position by this view's own
    // scrollMax.
    if (fit != other.fit || horizontalZoom != other.horizontalZoom) {
        fit = other.fit;
        horizontalZoom = other.horizontalZoom;
        relayout();
    }
    scrollTo(other.scroll);
}

void MyBitmapView::resizeEvent(QResizeEvent *)
{
    if (!hasImage())
        return;
    relayout();
    placeOverlays();
}

void MyBitmapView::setFit(int mode)
{
    if (mode == fit)
        return;
    // Set before relayout, which reads it, and announced after, when the new size already holds.
    fit = mode;
    relayout();
    emit fitChanged(mode);
}

void MyBitmapView::setPixelAspectRatio(double ratio)
{
    // correctedImageSize divides by it, so zero and negative values become 1.
    aspectRatio = ratio > 0 ? ratio : 1.0;
    relayout();
}

void MyBitmapView::setAdjustZoomDpi(bool on)
{
    adjustZoomDpi = on;
    relayout();
}

void MyBitmapView::setIgnoreDevicePixelRatio(bool ignore)
{
    if (ignore == ignorePixelRatio)
        return;
    ignorePixelRatio = ignore;
    relayout();
}

void MyBitmapView::setTiled(bool on)
{
    tiled = on;
    relayout();
}

void MyBitmapView::setZoom(int zoom)
{
    // A zoom that already holds is left alone, since zoomAt would drop the fit mode.
    if (zoom != int(horizontalZoom * 100))
        zoomAt(zoom);
}

// Zooms so that the image point under the anchor, or else under the middle of the view, stays
// where it is. The zoom is in hundredths of a percent and at least 1 %.
void MyBitmapView::zoomAt(int zoom, const QPoint *anchor)
{
    const QPoint fixed = anchor ? *anchor : QPoint(width() / 2, height() / 2);
    const QSizeF before = exactDisplayed;
    const QPointF point = scroll + fixed;
    horizontalZoom = verticalZoom = qMax(zoom, 100) / 100.0f;
    fit = NoFit;
    updateLayout();
    if (!before.isEmpty()) {
        // With scroll 50 and the anchor at 100 the point lies at 150; at double size it lies at
        // 300, so the scroll becomes 200. This needs the new exactDisplayed, hence updateLayout
        // comes first.
        const QPointF moved(
            point.x() * exactDisplayed.width() / before.width(), point.y() * exactDisplayed.height() / before.height());
        scroll = moved.toPoint() - fixed;
    }
    // Bounds the computed scroll, so near an edge the point may still shift.
    updateScrollBars();
    update();
    if (exactDisplayed != before)
        emitCursorPosition();
}

void MyBitmapView::zoomInAt(const QPoint *anchor)
{
    if (!hasImage())
        return;
    // The first step above the current whole percent: with steps of 10, 55.5 % goes to 60 %. The
    // steps must be in ascending order for both searches.
    const auto next = std::upper_bound(zoomSteps.cbegin(), zoomSteps.cend(), int(horizontalZoom));
    zoomAt((next == zoomSteps.cend() ? zoomSteps.constLast() : *next) * 100, anchor);
}

void MyBitmapView::zoomOutAt(const QPoint *anchor)
{
    if (!hasImage())
        return;
    const int current = int(horizontalZoom);
    const auto notSmaller = std::lower_bound(zoomSteps.cbegin(), zoomSteps.cend(), current);
    // The step before the first one that is not smaller: both 55 % and 60 % go to 50 %. Below the
    // first step the whole percent is kept.
    zoomAt((notSmaller == zoomSteps.cbegin() ? current : *(notSmaller - 1)) * 100, anchor);
}

void MyBitmapView::setZoomLevelsRelative(double factor)
{
    // With a factor of 1 or less the loops below would not end.
    factor = qMax(1.01, factor);
    zoomSteps.clear();
    // Counted down and up from 100, so that 100 % itself is a step. Prepending keeps the list
    // ascending.
    for (double zoom = 100; zoom > 1; zoom /= factor)
        zoomSteps.prepend(int(std::ceil(zoom)));
    for (double zoom = 100 * factor; zoom < largestZoomStep; zoom *= factor)
        zoomSteps.append(int(std::ceil(zoom)));
    // Rounding up can make neighbours equal: with a factor of 1.01, 99.01 becomes 100 again. A
    // double step would make one zoom out do nothing.
    zoomSteps.erase(std::unique(zoomSteps.begin(), zoomSteps.end()), zoomSteps.end());
}

void MyBitmapView::setZoomLevelsFixed(int step)
{
    // Capped so that the list has at least one step, which zoomInAt relies on.
    step = step <= 0 ? 10 : qMin(step, largestZoomStep);
    zoomSteps.clear();
    for (int zoom = step; zoom <= largestZoomStep; zoom += step)
        zoomSteps.append(zoom);
}

void MyBitmapView::realSize()
{
    if (!hasImage())
        return;
    // A stretched width already counts in the finer of the two resolutions.
    const int dpi = stretchesResolution() ? qMax(shown.xDpi(), shown.yDpi()) : shown.xDpi();
    // One inch of the picture gets one logical inch of the screen: 300 dpi on a screen of 96 dpi
    // gives 32 %, passed on as 3200. A picture without a resolution counts as 72 dpi.
    const double zoom = int(logicalDpiX() * pixelRatio()) * 100.0 / (dpi < 1 ? 72 : dpi) * aspectRatio;
    zoomAt(int(zoom * 100));
}

#include "moc_mybitmapview.cpp"
