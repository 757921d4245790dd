/*
 * Draws a window's title bar, buttons and edges, and turns mouse and touch on them into moves,
 * resizes and button presses. placeOf() gives both paint() and buttonAt() the buttons' rectangles,
 * so what is drawn is also what is hit. handleMouse() lets events over the content pass by
 * returning false, and elsewhere decides between edge, button and bare bar. The members hovered,
 * pressed and lastClick carry its state from one event to the next. The plugin at the end creates
 * the frame for Qt.
 */
#include "platform/linux/wayland/frame.h"

#include <QApplication>
#include <QPainter>
#include <QPainterPath>
#include <QPalette>
#include <QStyleHints>
#include <QWidget>
#include <QWindow>

#include <qpa/qwindowsysteminterface.h>

#include <QtWaylandClient/private/qwaylanddecorationplugin_p.h>
#include <QtWaylandClient/private/qwaylandinputdevice_p.h>
#include <QtWaylandClient/private/qwaylandshellsurface_p.h>
#include <QtWaylandClient/private/qwaylandwindow_p.h>

using platform::WaylandFrame;

constexpr int edge = 4, barHeight = 36, buttonSide = 24, buttonGap = 8, radius = 8;

bool WaylandFrame::isMaximized() const
{
    return waylandWindow()->windowStates() & Qt::WindowMaximized;
}

QMargins WaylandFrame::margins() const
{
    // So that the mouse meets a scroll bar at the screen's edge.
    return isMaximized() ? QMargins(0, barHeight, 0, 0) : QMargins(edge, barHeight, edge, edge);
}

QRect WaylandFrame::placeOf(Button button) const
{
    const Qt::WindowFlags flags = window()->flags();
    // A window of fixed size can't be maximized, so it gets no such button.
    const bool isResizable = window()->minimumSize() != window()->maximumSize();
    const std::pair<Button, bool> all[] = { { Close, flags & Qt::WindowCloseButtonHint },
        { Maximize, flags & Qt::WindowMaximizeButtonHint && isResizable },
        { Minimize, flags & Qt::WindowMinimizeButtonHint } };
    // The walk goes from right to left: on a surface 800 wide, Close starts at 768, Maximize at
    // 736 and Minimize at 704. An absent button takes no room, so the next one moves up to the
    // right.
    QRect place(waylandWindow()->surfaceSize().width() - buttonGap - buttonSide, (barHeight - buttonSide) / 2,
        buttonSide, buttonSide);
    for (const auto &[known, isThere] : all) {
        if (known == button)
            return isThere ? place : QRect();
        if (isThere)
            place.translate(-buttonSide - buttonGap, 0);
    }
    return {};
}

// The place of an absent button is a null rectangle, which contains no point, so it can't be hit.
WaylandFrame::Button WaylandFrame::buttonAt(const QPoint &place) const
{
    for (const Button button : { Minimize, Maximize, Close }) {
        if (placeOf(button).contains(place))
            return button;
    }
    return NoButton;
}

Qt::Edges WaylandFrame::edgesAt(const QPoint &place) const
{
    // A maximized window has no margins at its sides and bottom, so there is nothing to grab.
    if (isMaximized())
        return {};
    // A corner is easier to hit than it is large.
    constexpr int corner = 16;
    const QRect all(QPoint(), waylandWindow()->surfaceSize());
    // Only the outer band, 4 wide, resizes. Within it, a point less than 16 from a corner counts
    // for both sides: (10, 2) is left and top, (100, 2) just top.
    if (all.adjusted(edge, edge, -edge, -edge).contains(place))
        return {};
    Qt::Edges edges;
    edges.setFlag(Qt::LeftEdge, place.x() < corner);
    // right() is the last column, 799 at a width of 800, so this starts at 784 and covers 16
    // columns.
    edges.setFlag(Qt::RightEdge, place.x() > all.right() - corner);
    edges.setFlag(Qt::TopEdge, place.y() < corner);
    edges.setFlag(Qt::BottomEdge, place.y() > all.bottom() - corner);
    return edges;
}

static Qt::CursorShape cursorFor(Qt::Edges edges)
{
    // Corners are compared as whole sets first, as the test for left or right below would match
    // them too.
    if (edges == (Qt::LeftEdge | Qt::TopEdge) || edges == (Qt::RightEdge | Qt::BottomEdge))
        return Qt::SizeFDiagCursor;
    if (edges == (Qt::RightEdge | Qt::TopEdge) || edges == (Qt::LeftEdge | Qt::BottomEdge))
        return Qt::SizeBDiagCursor;
    if (edges & (Qt::LeftEdge | Qt::RightEdge))
        return Qt::SizeHorCursor;
    return edges ? Qt::SizeVerCursor : Qt::ArrowCursor;
}

// NoButton does nothing here. handleMouse() relies on that when press and release both miss the
// buttons.
void WaylandFrame::press(Button button)
{
    if (button == Close)
        QWindowSystemInterface::handleCloseEvent(window());
    else if (button == Maximize)
        window()->setWindowStates(window()->windowStates() ^ Qt::WindowMaximized);
    else if (button == Minimize)
        window()->setWindowStates(window()->windowStates() | Qt::WindowMinimized); // it comes back as it was
}

void WaylandFrame::setHovered(Button button)
{
    // Called for each mouse event, so an unchanged button must return before it causes a repaint.
    if (std::exchange(hovered, button) == button)
        return;
    update();
    window()->requestUpdate();
}

bool WaylandFrame::handleMouse(QtWaylandClient::QWaylandInputDevice *device, const QPointF &local, const QPointF &,
    Qt::MouseButtons buttons, Qt::KeyboardModifiers)
{
    const QPoint place = local.toPoint();
    const QRect content = QRect(QPoint(), waylandWindow()->surfaceSize()).marginsRemoved(margins());
    if (content.contains(place)) {
        setHovered(NoButton);
        // Remembered over the content too. Otherwise a button pressed there and dragged onto the
        // frame would look like a new click.
        setMouseButtons(buttons);
        return false;
    }
    const Qt::Edges edges = edgesAt(place);
    const Button button = edges ? NoButton : buttonAt(place);
    setHovered(button);
    waylandWindow()->setMouseCursor(device, cursorFor(edges));
    if (isLeftClicked(buttons)) {
        // The desktop moves no window while a menu is open.
        while (QApplication::activePopupWidget() && QApplication::activePopupWidget()->close()) {}
        // A button acts on release, and only if the mouse is still on it. Moving off before
        // letting go cancels the press.
        pressed = button;
        // Tested before the timer restarts, or each click would count as the second of two. The
        // timer isn't valid until the first click.
        const bool isDoubleClick
            = lastClick.isValid() && !lastClick.hasExpired(QGuiApplication::styleHints()->mouseDoubleClickInterval());
        lastClick.start();
        if (!edges && !button && isDoubleClick && !placeOf(Maximize).isNull()) {
            press(Maximize);
        } else if (edges || !button) {
            // With the buttons cleared, setMouseButtons() below forgets this press. If it were
            // kept, the next press wouldn't count as a click.
            edges ? startResize(device, edges, buttons) : startMove(device, buttons);
            buttons = Qt::NoButton; // the desktop keeps the release for itself
        }
    } else if (isLeftReleased(buttons)) {
        if (std::exchange(pressed, NoButton) == button)
            press(button);
    } else if (isRightClicked(buttons)) {
        showWindowMenu(device);
    }
    // Stored last, because the tests for clicked and released compare the new buttons with those
    // of the event before.
    setMouseButtons(buttons);
    return true;
}

bool WaylandFrame::handleTouch(QtWaylandClient::QWaylandInputDevice *device, const QPointF &local, const QPointF &,
    Qt::TouchPointState state, Qt::KeyboardModifiers)
{
    // Only a first touch on the bar counts, and a button then acts at once, without waiting for
    // the release.
    if (state != Qt::TouchPointPressed || local.y() >= barHeight)
        return false;
    if (const Button button = buttonAt(local.toPoint()))
        press(button);
    else
        waylandWindow()->shellSurface()->move(device);
    return true;
}

static QColor mixed(const QColor &a, const QColor &b, qreal share)
{
    // A share of 0 gives a, 1 gives b: from 1.0 to 0.0 at 0.15 makes 0.85.
    const auto mix = [&](qreal x, qreal y) { return x + (y - x) * share; };
    return QColor::fromRgbF(mix(a.redF(), b.redF()), mix(a.greenF(), b.greenF()), mix(a.blueF(), b.blueF()));
}

void WaylandFrame::paint(QPaintDevice *device)
{
    const QPalette palette = QGuiApplication::palette();
    const QColor ground = palette.color(QPalette::Window), text = palette.color(QPalette::WindowText);
    const bool isActive = waylandWindow()->windowStates() & Qt::WindowActive;
    const QColor ink = isActive ? text : mixed(text, ground, 0.5);
    const QRect all(QPoint(), waylandWindow()->surfaceSize());

    QPainter painter(device);
    painter.setRenderHint(QPainter::Antialiasing);
    if (isMaximized()) {
        painter.fillRect(all, ground);
    } else {
        QPainterPath outline; // round above, square below, where the content has its corners
        // The half unit puts a line one wide onto whole pixels at scale 1. The lower end lies 8
        // below the window, so the cut with visible takes off its round corners.
        outline.addRoundedRect(QRectF(all).adjusted(0.5, 0.5, -0.5, radius), radius, radius);
        QPainterPath visible;
        visible.addRect(QRectF(all).adjusted(0.5, 0.5, -0.5, -0.5));
        // Without a line, a dialog would melt into the window behind it.
        painter.setPen(mixed(ground, text, 0.35));
        painter.setBrush(ground);
        painter.drawPath(outline & visible);
    }

    QFont font = QGuiApplication::font();
    font.setBold(true);
    painter.setFont(font);
    painter.setPen(ink);
    int firstButton = all.right();
    for (const Button button : { Minimize, Maximize, Close }) {
        const QRect place = placeOf(button);
        if (place.isNull())
            continue;
        // Keeps the leftmost button's edge, which limits the title below.
        firstButton = qMin(firstButton, place.left());
        if (hovered == button) {
            painter.setPen(Qt::NoPen);
            painter.setBrush(mixed(ground, text, 0.15));
            painter.drawEllipse(place);
        }
        painter.setPen(QPen(ink, 1.5));
        painter.setBrush(Qt::NoBrush);
        // A square of 8 in the middle of the button's 24. Maximize draws it smaller, 6 wide, once
        // the window is maximized.
        const QRectF sign = QRectF(place).adjusted(8, 8, -8, -8);
        if (button == Close)
            painter.drawLines(
                { QLineF(sign.topLeft(), sign.bottomRight()), QLineF(sign.bottomLeft(), sign.topRight()) });
        else if (button == Minimize)
            painter.drawLine(sign.bottomLeft(), sign.bottomRight());
        else
            painter.drawRect(isMaximized() ? sign.adjusted(1, 1, -1, -1) : sign);
    }
    // In the middle of the window, as long as the buttons leave room.
    const int gap = all.right() - firstButton + buttonGap;
    // The same gap on both sides keeps the title centred on the window, not on the space that is
    // left. With three buttons at a width of 800, it is 799 - 704 + 8 = 103, which leaves 594 for
    // the text.
    const QRect room(gap, 0, all.width() - 2 * gap, barHeight);
    painter.setPen(ink);
    painter.drawText(
        room, Qt::AlignCenter, QFontMetrics(font).elidedText(window()->title(), Qt::ElideMiddle, room.width()));
}

class WaylandFramePlugin : public QtWaylandClient::QWaylandDecorationPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QWaylandDecorationFactoryInterface_iid FILE "frame.json")

public:
    QtWaylandClient::QWaylandAbstractDecoration *create(const QString &, const QStringList &) override
    {
        return new WaylandFrame;
    }
};

// Registers the plugin as a static one within this module, so Qt finds it without a plugin file of
// its own.
Q_IMPORT_PLUGIN(WaylandFramePlugin)

#include "frame.moc"
