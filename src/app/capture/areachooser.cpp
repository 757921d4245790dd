/*
 * Shows a frozen picture of the desktop and turns a mouse drag into a rectangle of its pixels. The
 * mouse handlers keep the two corners in picture pixels, pixels() makes a rectangle of them, and
 * painting maps that back to the widget. Both directions go through shownDesktop(), so they agree
 * also where the picture is scaled or has bars beside it. The widget answers through chosen() and
 * leaves it to the receiver to close it.
 */
#include "app/capture/areachooser.h"

#include "platform/session.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <QScreen>

AreaChooser::AreaChooser(const QImage &desktop)
    : QWidget(nullptr, Qt::Window | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint | Qt::BypassWindowManagerHint)
    , desktop(desktop)
{
    // A dialog may be open behind it.
    setWindowModality(Qt::ApplicationModal);
    // Qt then clears nothing before a paint, so paintEvent() has to cover the whole widget itself,
    // bars included.
    setAttribute(Qt::WA_OpaquePaintEvent);
    setCursor(Qt::CrossCursor);
    if (platform::canPlaceWindows())
        setGeometry(QGuiApplication::primaryScreen()->virtualGeometry());
    else
        setWindowState(Qt::WindowFullScreen);
}

// Where the picture lies on the widget. A picture of 1920 x 1080 on a widget of 1280 x 800 is
// scaled to 1280 x 720 and centred, which leaves bars of 40 above and below. If at most two pixels
// are missing each way, it fills the widget.
QRect AreaChooser::shownDesktop() const
{
    QRect area(QPoint(), desktop.size().scaled(size(), Qt::KeepAspectRatio));
    // What differs by a rounded scale is no other shape.
    if (area.width() + 2 >= width() && area.height() + 2 >= height())
        return rect();
    area.moveCenter(rect().center());
    return area;
}

void AreaChooser::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    // The window manager gives it no focus, and takes the keys only once the window is there.
    QTimer::singleShot(0, this, [this] { grabKeyboard(); });
}

QPoint AreaChooser::pixelAt(const QPoint &position) const
{
    const QRect shown = shownDesktop();
    // In the same example the position (640, 400) is (640, 360) within the picture, which gives
    // the pixel (960, 540). qMax() avoids a division by zero while the widget has no size.
    const QPoint place = position - shown.topLeft(),
                 pixel(place.x() * desktop.width() / qMax(shown.width(), 1),
                     place.y() * desktop.height() / qMax(shown.height(), 1));
    // A position on a bar or outside the widget counts as the nearest edge pixel.
    return QPoint(qBound(0, pixel.x(), desktop.width() - 1), qBound(0, pixel.y(), desktop.height() - 1));
}

QRect AreaChooser::pixels() const
{
    // Both corners belong to the rectangle: from (10, 10) to (12, 11) it is 3 x 2. The direction
    // of the drag doesn't matter.
    return dragging ? QRect(QPoint(qMin(start.x(), end.x()), qMin(start.y(), end.y())),
               QPoint(qMax(start.x(), end.x()), qMax(start.y(), end.y())))
                    : QRect();
}

QRectF AreaChooser::onWidget(const QRect &area) const
{
    const QRect shown = shownDesktop();
    const qreal x = qreal(shown.width()) / desktop.width(), y = qreal(shown.height()) / desktop.height();
    return QRectF(shown.x() + area.x() * x, shown.y() + area.y() * y, area.width() * x, area.height() * y);
}

void AreaChooser::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    if (shownDesktop() != rect())
        painter.fillRect(rect(), Qt::black);
    painter.drawImage(shownDesktop(), desktop);
    const QRect area = pixels();
    const QRectF frame = onWidget(area);
    // The path's default odd-even rule leaves out what both rectangles cover, so only the
    // surroundings are dimmed.
    QPainterPath outside;
    outside.addRect(rect());
    outside.addRect(frame);
    painter.fillPath(outside, QColor(0, 0, 0, 90));
    if (area.isEmpty())
        return;
    painter.setPen(Qt::white);
    painter.drawRect(frame);

    const QString size = tr("%1 x %2").arg(area.width()).arg(area.height());
    QRect label = fontMetrics().boundingRect(size).adjusted(-6, -4, 6, 4);
    label.moveTopLeft(frame.bottomLeft().toPoint() + QPoint(0, 4));
    // With no room below the frame, the label goes inside it, at its lower left corner.
    if (label.bottom() > height())
        label.moveBottomLeft(frame.bottomLeft().toPoint() + QPoint(4, -4));
    painter.fillRect(label, QColor(0, 0, 0, 190));
    painter.drawText(label, Qt::AlignCenter, size);
}

void AreaChooser::mousePressEvent(QMouseEvent *event)
{
    if (event->button() == Qt::RightButton)
        emit chosen(QRect());
    if (event->button() != Qt::LeftButton)
        return;
    start = end = pixelAt(event->pos());
    dragging = true;
    update();
}

void AreaChooser::mouseMoveEvent(QMouseEvent *event)
{
    end = pixelAt(event->pos());
    if (dragging)
        update();
}

void AreaChooser::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton || !dragging)
        return;
    end = pixelAt(event->pos());
    // Must be read before the flag is cleared, as pixels() is empty without a drag.
    const QRect area = pixels();
    dragging = false;
    // A mere click chooses nothing.
    if (start != end)
        emit chosen(area);
    else
        update();
}

void AreaChooser::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape)
        emit chosen(QRect());
}

#include "moc_areachooser.cpp"
