#include "platform/linux/wayland/popups.h"

#include "platform/linux/wayland/window.h"

#include <xdg-shell.h>

#include <QApplication>
#include <QMenu>
#include <QToolTip>
#include <QWindow>

#include <private/qhighdpiscaling_p.h>
#include <qpa/qplatformwindow.h>
#include <qpa/qwindowsysteminterface.h>

#include <utility>

using QtWaylandClient::QWaylandWindow;

// Where Qt takes the latest popup to be, in the desktop's points. QT_SCALE_FACTOR makes those of the widgets larger.
static QPoint start;

// The topmost one that the desktop knows of. Its submenu may have to wait for it.
static QWidget *topPopup()
{
    QWidget *popup = QApplication::activePopupWidget();
    while (popup && popup->windowHandle() && popup->windowHandle()->handle()
        && !static_cast<QWaylandWindow *>(popup->windowHandle()->handle())->shellSurface()) {
        const QWindow *opener = popup->windowHandle()->transientParent();
        popup = opener && opener->type() == Qt::Popup ? QWidget::find(opener->winId()) : nullptr;
    }
    return popup;
}

static const QWidget *windowBelow()
{
    const QWidget *window = topPopup();
    if (!window)
        window = QApplication::activeWindow();
    // When a list has had the keyboard, KDE gives it back with the next key only.
    if (const QWindow *lastActive = platform::WaylandWindow::lastActive;
        !window && lastActive && lastActive->isVisible())
        window = QWidget::find(lastActive->winId());
    return window && window->windowHandle() ? window : nullptr;
}

static QPoint startIn(const QWidget *window)
{
    const QMargins frame = window->windowHandle()->frameMargins();
    return QHighDpi::fromNativeLocalPosition(start, window->windowHandle()) - QPoint(frame.left(), frame.top());
}

// The field, button or menu bar that a popup opens right below. Null for other popups.
static const QWidget *openerAbove(const QWidget *window)
{
    if (!window)
        return nullptr;
    const QPoint place = startIn(window);
    constexpr int largestGap = 6;
    const QWidget *field = QApplication::focusWidget();
    if (field && field->window() == window
        && (place - field->mapTo(window, QPoint(0, field->height()))).manhattanLength() <= largestGap)
        return field;

    // A wide list may begin further left, and a button doesn't take the keyboard. Context menus begin at the mouse.
    const QPoint mouse = window->mapFromGlobal(QCursor::pos());
    field = mouse.y() < place.y() ? window->childAt(mouse) : nullptr;
    for (; field && field != window; field = field->parentWidget()) {
        const int gap = place.y() - field->mapTo(window, QPoint(0, field->height())).y();
        if (gap >= -1 && gap <= largestGap)
            return field;
    }
    return nullptr;
}

// The item beside which a submenu opens, moved so far that their first lines are level. Qt would keep the submenu on
// the screen as if the window began in the corner, and away from a menu that the desktop has put above the window.
static QRect itemOfSubmenu()
{
    const auto *menu = qobject_cast<QMenu *>(topPopup());
    const QAction *action = menu ? menu->activeAction() : nullptr;
    const QMenu *submenu = action ? action->menu() : nullptr;
    const bool opensOnLeft = submenu && submenu->isRightToLeft() && startIn(menu).x() <= menu->width() / 2;
    if (!submenu || !submenu->isVisible() || opensOnLeft)
        return {};
    const QRect firstItem = submenu->actionGeometry(submenu->actions().value(0));
    return QHighDpi::toNativeLocalPosition(
        menu->actionGeometry(menu->activeAction()).translated(0, -firstItem.y()), menu->windowHandle());
}

platform::PopupPlace platform::coverOpener(wl_argument *point)
{
    int32_t &x = point[0].i, &y = point[1].i, &width = point[2].i, &height = point[3].i;
    start = { x, y };
    constexpr uint32_t otherSide = XDG_POSITIONER_CONSTRAINT_ADJUSTMENT_FLIP_X,
                       above = XDG_POSITIONER_CONSTRAINT_ADJUSTMENT_FLIP_Y,
                       pushed
        = XDG_POSITIONER_CONSTRAINT_ADJUSTMENT_SLIDE_X | XDG_POSITIONER_CONSTRAINT_ADJUSTMENT_SLIDE_Y;
    if (const QRect item = itemOfSubmenu(); item.isValid()) {
        x = item.x();
        y = item.y();
        width = item.width();
        return { XDG_POSITIONER_ANCHOR_TOP_RIGHT, otherSide | pushed };
    }
    const QWidget *window = windowBelow(), *opener = openerAbove(window);
    if (opener || QToolTip::isVisible()) {
        constexpr int mouseHeight = 24; // over the mouse, a tip would get its clicks
        height
            = opener ? QHighDpi::toNativeLocalPosition(opener->size(), window->windowHandle()).height() : mouseHeight;
        y -= height;
        return { XDG_POSITIONER_ANCHOR_BOTTOM_LEFT, above | pushed };
    }
    if (qobject_cast<QMenu *>(topPopup()))
        return { XDG_POSITIONER_ANCHOR_TOP_LEFT, otherSide | pushed };
    // Qt has moved a menu away from the mouse that had no room on its right. The other side would be far away.
    const bool isMoved = window && startIn(window).x() < window->mapFromGlobal(QCursor::pos()).x();
    return { XDG_POSITIONER_ANCHOR_TOP_LEFT, above | pushed | (isMoved ? 0 : otherSide) };
}

static void onPlaced(void *, xdg_popup *, int32_t x, int32_t y, int32_t, int32_t)
{
    const QWidget *popup = topPopup();
    QWindow *window = popup ? popup->windowHandle() : nullptr;
    const QPoint way = QPoint(x, y) - std::exchange(start, { x, y });
    if (!window || !window->handle() || way.isNull())
        return;
    const QRect place = window->handle()->geometry().translated(way);
    window->handle()->QPlatformWindow::setGeometry(place);
    QWindowSystemInterface::handleGeometryChange<QWindowSystemInterface::SynchronousDelivery>(window, place);
}

// Qt's module for popups doesn't meet our functions, so its listener is exchanged where libwayland keeps it.
void platform::followPopup(wl_proxy *popup)
{
    const void *&kept = reinterpret_cast<const void **>(popup)[1];
    if (!kept || kept != wl_proxy_get_listener(popup))
        return;
    static xdg_popup_listener listener = *static_cast<const xdg_popup_listener *>(kept);
    listener.configure = onPlaced;
    kept = &listener;
}
