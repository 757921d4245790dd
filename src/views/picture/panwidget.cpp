/*
 * Converts between two scales: the zoomed image, in which the view speaks, and the small picture
 * in this widget. setBitmap chooses the widget's size and drops the old picture, and the next
 * paint with a mark makes a new one. setVisibleRect turns the view's area into the mark, and needs
 * the size from setZoomedSize first. Mouse drags go the other way: they move the mark, and
 * emitSelection scales it back up for the view.
 */
#include "views/picture/panwidget.h"

#include "core/appsettings.h"

static const int margin = 2;
static const int cornerGap = 4;

PanWidget::PanWidget(QWidget *parent)
    : QFrame(parent)
{
    setMouseTracking(true);
    setLineWidth(2);
    setFrameStyle(QFrame::Panel | QFrame::Raised);
    setMinimumSize(50, 50);
    setContextMenuPolicy(Qt::PreventContextMenu);
    hide();
    // The parent must not be null: it is watched for resizing here, and placeWithInnerSize and
    // dragBorder measure it.
    parent->installEventFilter(this);
}

QSize PanWidget::border() const
{
    // With a margin and a line width of 2 this is 8 pixels in each direction, 4 for each side.
    // imageArea takes off twice the margin on each side, so the two agree only while the line
    // width equals the margin.
    return QSize(2, 2) * (margin + lineWidth());
}

QRect PanWidget::imageArea() const
{
    return rect().adjusted(2 * margin, 2 * margin, -2 * margin, -2 * margin);
}

void PanWidget::placeWithInnerSize(const QSize &inner)
{
    const QSize outer = inner + border();
    const QSize spare = parentWidget()->size() - outer;
    // In a view of 800 x 600, an inner size of 92 x 92 gives an outer size of 100 x 100 at (696,
    // 496).
    setGeometry(QRect(QPoint(spare.width() - cornerGap, spare.height() - cornerGap), outer));
}

void PanWidget::setBitmap(const Bitmap &bitmap)
{
    source = bitmap;
    image = QImage();
    // An empty mark keeps paintEvent from drawing, or making the picture, until setVisibleRect has
    // set a new one.
    mark = QRect();
    if (source.isNull()) {
        hide();
        return;
    }
    // A long strip would make a navigator larger than any view; it is squeezed instead.
    const QSize largest(1000, 1000);
    // With the minimum of 50 x 50, the picture has to cover 42 x 42. An image of 4000 x 3000 gives
    // 56 x 42, and a strip of 10000 x 100 gives 4200 x 42, cut to 1000 x 42.
    smallestImage = source.size().scaled(minimumSize() - border(), Qt::KeepAspectRatioByExpanding).boundedTo(largest);
    const QSize fitted = source.size().scaled(preferred - border(), Qt::KeepAspectRatio);
    const bool tooSmall = fitted.width() < smallestImage.width() || fitted.height() < smallestImage.height();
    placeWithInnerSize(tooSmall ? smallestImage : fitted);
}

void PanWidget::makeImage()
{
    const QSize size = imageArea().size() * devicePixelRatioF();
    // The quick nearest-pixel step goes down to twice the final size, so the smooth filter below
    // has few pixels left to work on.
    Bitmap reduced = source.shrunk(2 * size.width(), 2 * size.height(), ZOV_RESIZE_NEAREST);
    // Palette entries are indexes, and averaging those would give unrelated colours.
    if (reduced.paletteData())
        reduced.convertToRgba();
    reduced = reduced.shrunk(size.width(), size.height(), ZOV_RESIZE_TRIANGLE);
    image = reduced.toImage(QRect(), !AppSettings::instance()->forceIccConvert);
}

void PanWidget::setVisibleRect(const QRect &area)
{
    // The test for an empty zoomed size also keeps the divisions below from dividing by zero.
    if (source.isNull() || zoomed.isEmpty() || (area.x() < 0 && area.y() < 0)) {
        hide();
        return;
    }
    show();
    // The view answers every step of a drag with a position that rounding has shifted.
    if (dragging)
        return;
    mark = imageArea();
    const double across = double(mark.width()) / zoomed.width();
    const double down = double(mark.height()) / zoomed.height();
    // With a zoomed width of 2000 and 100 pixels here, an area at 500 that is 800 wide gives a
    // mark at 25 that is 40 wide. The mark is at least one pixel wide. A negative x leaves it
    // across the full width.
    if (area.x() >= 0)
        mark = QRect(mark.x() + int(across * area.x()), mark.y(), qMax(1, int(across * area.width())), mark.height());
    if (area.y() >= 0)
        mark = QRect(mark.x(), mark.y() + int(down * area.y()), mark.width(), qMax(1, int(down * area.height())));
    update();
}

bool PanWidget::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::Resize && !source.isNull())
        placeWithInnerSize(size() - border());
    return QFrame::eventFilter(watched, event);
}

void PanWidget::mousePressEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton && mark.contains(event->pos())) {
        dragging = true;
        pressPoint = event->pos();
        markAtPress = mark;
        setCursor(Qt::SizeAllCursor);
    } else if (!imageArea().contains(event->pos())) {
        resizing = true;
        // Global, because the widget itself moves and grows under the mouse during this drag.
        pressPoint = event->globalPos();
        sizeAtPress = size();
        setCursor(Qt::SizeFDiagCursor);
    }
}

void PanWidget::mouseMoveEvent(QMouseEvent *event)
{
    if (dragging)
        dragMark(event->pos());
    else if (resizing)
        dragBorder(event->globalPos());
    else if (mark.contains(event->pos()))
        setCursor(Qt::PointingHandCursor);
    else
        setCursor(event->x() < 2 * margin || event->y() < 2 * margin ? Qt::SizeFDiagCursor : Qt::ArrowCursor);
}

void PanWidget::dragMark(const QPoint &position)
{
    const QRect area = imageArea();
    // Reckoned from the press and not from the last move, so a mouse that overshoots the edge and
    // returns finds the mark under it again.
    const QPoint wanted = markAtPress.topLeft() + position - pressPoint;
    mark.moveTo(qMin(qMax(wanted.x(), area.x()), area.x() + area.width() - mark.width()),
        qMin(qMax(wanted.y(), area.y()), area.y() + area.height() - mark.height()));
    update();
    emitSelection(false);
}

// The navigator is anchored at the bottom right, so dragging up and left enlarges it.
void PanWidget::dragBorder(const QPoint &globalPosition)
{
    const QSizeF inner = sizeAtPress - border();
    const QPoint growth = pressPoint - globalPosition;
    const QSizeF limit = QSizeF(parentWidget()->size()) / 2;
    // The direction that grew more decides. With an inner size of 100 x 80, a drag of 50 left and
    // 20 up gives max(1.5, 1.25), so 150 x 120. The next line keeps the result within half the
    // view.
    const double wanted = qMax(1 + growth.x() / inner.width(), 1 + growth.y() / inner.height());
    const double factor = std::min({ wanted, limit.width() / inner.width(), limit.height() / inner.height() });
    const QSize size(int(inner.width() * factor), int(inner.height() * factor));
    const bool tooSmall = size.width() < smallestImage.width() || size.height() < smallestImage.height();
    placeWithInnerSize(tooSmall ? smallestImage : size);
}

void PanWidget::mouseReleaseEvent(QMouseEvent *)
{
    setCursor(Qt::ArrowCursor);
    // The flag is cleared before the signal, so a setVisibleRect call made in answer to it may
    // place the mark again.
    if (std::exchange(dragging, false))
        emitSelection(true);
    if (std::exchange(resizing, false)) {
        preferred = size();
        emit bitmapAreaResized();
    }
}

void PanWidget::emitSelection(bool released)
{
    const QRect area = imageArea();
    // The reverse of the scaling in setVisibleRect: a mark 25 pixels from the edge gives 500 when
    // the image is 2000 wide and the area 100.
    const double across = double(zoomed.width()) / area.width();
    const double down = double(zoomed.height()) / area.height();
    const QPoint offset = mark.topLeft() - area.topLeft();
    emit selectionMoved(
        QRect(int(across * offset.x()), int(down * offset.y()), int(across * mark.width()), int(down * mark.height())),
        released);
}

void PanWidget::paintEvent(QPaintEvent *)
{
    if (mark.isEmpty())
        return;
    if (image.isNull())
        makeImage();
    QPainter painter(this);
    painter.fillRect(rect(), Qt::white);
    painter.fillRect(rect().adjusted(margin, margin, -margin, -margin), Qt::black);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.setOpacity(0.5);
    painter.drawImage(imageArea(), image);
    // The mark still belongs to the size before the drag, so only the dimmed picture is drawn.
    if (resizing)
        return;
    painter.setOpacity(1);
    painter.setClipRect(mark);
    painter.drawImage(imageArea(), image);
    painter.setClipping(false);
    painter.setPen(QPen(Qt::red, 1));
    painter.drawRect(mark);
    painter.setPen(QPen(Qt::white, 1, Qt::DotLine));
    painter.drawRect(mark);
}

void PanWidget::hideEvent(QHideEvent *)
{
    // Otherwise a drag cut short by hiding would make setVisibleRect leave the mark alone after
    // the next show.
    dragging = false;
}

#include "moc_panwidget.cpp"
