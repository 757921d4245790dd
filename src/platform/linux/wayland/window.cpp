#include "platform/linux/wayland/window.h"

#include "platform/linux/wayland/desktop.h"
#include "platform/linux/wayland/entrypoints.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QMenu>
#include <QResizeEvent>
#include <QScreen>
#include <QTimer>
#include <QToolBar>
#include <QWidget>

#include <private/qmenu_p.h>
#include <private/qwindow_p.h>
#include <qpa/qwindowsysteminterface.h>

#include <QtWaylandClient/private/qwaylandabstractdecoration_p.h>
#include <QtWaylandClient/private/qwaylandbuffer_p.h>
#include <QtWaylandClient/private/qwaylanddisplay_p.h>
#include <QtWaylandClient/private/qwaylandinputdevice_p.h>
#include <QtWaylandClient/private/qwaylandshellsurface_p.h>
#include <QtWaylandClient/private/qwaylandsurface_p.h>

#include <cmath>
#include <gtk-shell.h>
#include <idle-inhibit-unstable-v1.h>
#include <viewporter.h>
#include <xdg-activation-v1.h>

using platform::WaylandWindow;

// Who starts the program, or hands a file over to it, puts his leave to take the keyboard here.
static const char tokenVariable[] = "XDG_ACTIVATION_TOKEN";

// Waits for an answer, which may come when the window has gone.
using Receiver = QPointer<WaylandWindow>;

static bool screenStaysOn = false;

WaylandWindow::WaylandWindow(QWindow *window, const WaylandDesktop &desktop)
    : QWaylandShmWindow(window, desktop.display)
    , desktop(desktop)
    , pixelRatio(desktop.pixelRatioOf(window->screen()))
{
    mScale = 1; // the viewport does it
    onSurfaceCreated();
    connect(this, &QWaylandWindow::wlSurfaceCreated, this, &WaylandWindow::onSurfaceCreated);
    connect(this, &QWaylandWindow::wlSurfaceDestroyed, this, &WaylandWindow::onSurfaceDestroyed);
    connect(window, &QWindow::screenChanged, this, &WaylandWindow::onScreenChanged);
    connect(qGuiApp, &QGuiApplication::focusWindowChanged, this, &WaylandWindow::onActiveWindowChanged);
    updatePixelRatio();
}

WaylandWindow::~WaylandWindow()
{
    onSurfaceDestroyed();
}

void WaylandWindow::onSurfaceCreated()
{
    viewport = wp_viewporter_get_viewport(desktop.viewporter, wlSurface());
    updateInhibitor();
}

void WaylandWindow::onSurfaceDestroyed()
{
    if (viewport)
        wp_viewport_destroy(std::exchange(viewport, nullptr));
    if (inhibitor)
        zwp_idle_inhibitor_v1_destroy(std::exchange(inhibitor, nullptr));
    if (gnomeSurface)
        gtk_surface1_destroy(std::exchange(gnomeSurface, nullptr));
}

void WaylandWindow::updateInhibitor()
{
    if (inhibitor && !screenStaysOn)
        zwp_idle_inhibitor_v1_destroy(std::exchange(inhibitor, nullptr));
    else if (!inhibitor && screenStaysOn && desktop.idleInhibition && wlSurface())
        inhibitor = zwp_idle_inhibit_manager_v1_create_inhibitor(desktop.idleInhibition, wlSurface());
}

static QVector<WaylandWindow *> allWindows()
{
    QVector<WaylandWindow *> handles;
    const QWindowList windows = QGuiApplication::allWindows();
    for (const QWindow *window : windows) {
        if (auto *handle = dynamic_cast<WaylandWindow *>(window->handle()))
            handles.append(handle);
    }
    return handles;
}

void WaylandWindow::keepScreenOn(bool on)
{
    screenStaysOn = on;
    for (WaylandWindow *window : allWindows())
        window->updateInhibitor();
}

void WaylandWindow::onScreenPixelsChanged()
{
    // The desktop may not have told the screen's new size yet.
    for (WaylandWindow *window : allWindows()) {
        QMetaObject::invokeMethod(window, &WaylandWindow::findScreen, Qt::QueuedConnection);
        QMetaObject::invokeMethod(window, &WaylandWindow::updatePixelRatio, Qt::QueuedConnection);
    }
}

// When KDE moves a window back to a screen that is switched on again, Qt doesn't know that screen yet, takes the first
// one instead, and would fill that in full screen.
void WaylandWindow::findScreen()
{
    mLastReportedScreen = nullptr;
    if (waylandSurface())
        QMetaObject::invokeMethod(waylandSurface(), "screensChanged");
}

// Nobody tells where on its screen a window lies, so Qt takes the corner. But before it is shown, a window may be sent
// to another screen, to fill that.
void WaylandWindow::setGeometry(const QRect &geometry)
{
    const bool isOfItsOwn = window()->type() == Qt::Window || window()->type() == Qt::Dialog;
    QScreen *screen = isOfItsOwn && !window()->isVisible() ? QGuiApplication::screenAt(geometry.center()) : nullptr;
    if (screen && screen != window()->screen())
        QWindowSystemInterface::handleWindowScreenChanged<QWindowSystemInterface::SynchronousDelivery>(
            window(), screen);
    const bool isElsewhere
        = window()->isVisible() && shellSurface() && geometry.topLeft() != this->geometry().topLeft();
    if (isElsewhere && window()->type() == Qt::Popup) {
        // The popup stays where the desktop has put it. Qt wants to move a list of suggestions with each key, and would
        // take the mouse beside it for one in it.
        const QRect place(this->geometry().topLeft(), geometry.size());
        QPlatformWindow::setGeometry(geometry); // Qt hears only of what differs from it
        QWindowSystemInterface::handleGeometryChange<QWindowSystemInterface::SynchronousDelivery>(window(), place);
        return QWaylandShmWindow::setGeometry(place);
    }
    QWaylandShmWindow::setGeometry(geometry);
    if (!isElsewhere || window()->type() != Qt::ToolTip)
        return;
    // Only a new one gets another place, which it takes from its QWindow.
    QWindowSystemInterface::handleGeometryChange<QWindowSystemInterface::SynchronousDelivery>(
        window(), this->geometry());
    setVisible(false);
    setVisible(true);
}

void WaylandWindow::onScreenChanged()
{
    // Qt keeps menus on the screen that it finds there. In the constructor this would cost the picture that a drag
    // carries along, as Qt takes it for shown already.
    QWaylandShmWindow::setGeometry(geometry());
    updatePixelRatio();
}

void WaylandWindow::updatePixelRatio()
{
    // Another scale gives the screen another size.
    if (const QScreen *screen = window()->screen())
        connect(screen, &QScreen::geometryChanged, this, &WaylandWindow::updatePixelRatio, Qt::UniqueConnection);
    const qreal ratio = desktop.pixelRatioOf(window()->screen());
    if (std::exchange(pixelRatio, ratio) == ratio)
        return;
    if (decoration())
        decoration()->update();
    // Otherwise only what changes next would be painted with the new number of pixels. Photos lie by them, too.
    const QWidgetList widgets = QApplication::allWidgets();
    for (QWidget *widget : widgets) {
        if (widget->window()->windowHandle() != window())
            continue;
        QCoreApplication::postEvent(widget, new QResizeEvent(widget->size(), widget->size()));
        widget->update();
    }
    if (isExposed())
        QWindowSystemInterface::handleExposeEvent(window(), QRect(QPoint(), geometry().size()));
}

void WaylandWindow::ensureSize()
{
    // Qt has just set the whole scale of the window's new screen.
    mScale = 1;
    if (wlSurface())
        wl_surface_set_buffer_scale(wlSurface(), 1);
}

// Frames are drawn at whole scales only.
QImage WaylandWindow::frameImage()
{
    mScale = int(std::ceil(pixelRatio));
    const QImage image = decoration()->contentImage();
    mScale = 1;
    return image;
}

// With a picture of the former size, GNOME takes a window that fills the screen for a small one, and shows what comes
// next away from the corner, too.
bool WaylandWindow::isAboutToPaintAnotherSize(const QSize &contentSize) const
{
    const bool haveWidgetsHeard = qt_window_private(window())->geometry.size() == window()->size();
    return desktop.gnome && contentSize != geometry().size() && !haveWidgetsHeard;
}

void WaylandWindow::show(QtWaylandClient::QWaylandBuffer *buffer, const QSize &size, const QRegion &changedPixels)
{
    // The picture that a drag carries along may be painted once more after it was hidden.
    if (!viewport)
        return;
    wp_viewport_set_destination(viewport, size.width(), size.height());
    // Qt keeps a new size to itself while GNOME asks for no pictures, as when a window leaves full screen.
    if (shellSurface())
        shellSurface()->setWindowGeometry(windowContentGeometry());
    // Qt doesn't send the same picture twice, but KDE waits for an answer before a window leaves full screen. With a
    // picture of the former size, GNOME would leave a window that fills the screen at its former place.
    const bool isAnswer = buffer->committed() && size == surfaceSize();
    // Newer versions of Qt take the changed places for points, and would multiply them by the ratio.
    const qreal ratio = std::exchange(pixelRatio, 1);
    safeCommit(buffer, changedPixels);
    pixelRatio = ratio;
    if (isAnswer && wlSurface())
        wl_surface_commit(wlSurface());
}

// GNOME ends a program that asks for a second one.
gtk_surface1 *WaylandWindow::surfaceForGnome()
{
    if (!gnomeSurface)
        gnomeSurface = gtk_shell1_get_gtk_surface(desktop.gnome, wlSurface());
    return gnomeSurface;
}

// GNOME does so with modal windows alone, and shows others anywhere on the screen. But what lies below a modal one is
// dark, and moves along with it.
void WaylandWindow::putOverParent()
{
    gtk_surface1_set_modal(surfaceForGnome());
    static const wl_callback_listener onShown = { [](void *data, wl_callback *request, uint32_t) {
        const std::unique_ptr<Receiver> receiver(static_cast<Receiver *>(data));
        wl_callback_destroy(request);
        if (*receiver && (*receiver)->gnomeSurface)
            gtk_surface1_unset_modal((*receiver)->gnomeSurface);
    } };
    wl_callback_add_listener(wl_surface_frame(wlSurface()), &onShown, new Receiver(this));
}

// Qt leaves a menu or list with its first window, but what opens it may have been torn off with a bar or panel since.
static QWindow *windowOfOpener(QWidget *popup)
{
    auto *menu = qobject_cast<QMenu *>(popup);
    const QWidget *button = menu ? QMenuPrivate::get(menu)->causedPopup.widget : nullptr;
    const QWidget *opener = button ? button : popup->parentWidget();
    return opener ? opener->window()->windowHandle() : nullptr;
}

// The desktop has found a place for it.
static bool isPlaced(const QWindow *popup)
{
    const auto *handle = static_cast<QtWaylandClient::QWaylandWindow *>(popup->handle());
    return handle && handle->shellSurface() && handle->shellSurface()->isExposed();
}

void WaylandWindow::setVisible(bool visible)
{
    const bool isOfItsOwn = window()->type() == Qt::Window || window()->type() == Qt::Dialog;
    // Right after a dialog has closed, no window counts as active, and the question that follows has no parent. Over a
    // window in full screen, sway wouldn't show it.
    static QPointer<QWindow> formerParent;
    if (!visible && isOfItsOwn && window()->transientParent())
        formerParent = window()->transientParent();
    if (visible && isOfItsOwn && window()->isModal() && !window()->transientParent() && formerParent
        && formerParent != window() && formerParent->isVisible() && formerParent->windowStates() & Qt::WindowFullScreen)
        window()->setTransientParent(formerParent);
    QWidget *widget = visible ? QWidget::find(window()->winId()) : nullptr;
    const bool isPopup = visible && window()->type() == Qt::Popup;
    if (QWindow *opener = isPopup && widget ? windowOfOpener(widget) : nullptr)
        window()->setTransientParent(opener);
    // While the user types, one list of suggestions follows the other, and between them no window has the keyboard. The
    // next would be a window of its own, with a title and anywhere.
    if (isPopup && !transientParent() && lastActive && lastActive->isVisible())
        window()->setTransientParent(lastActive);
    // GNOME refuses a menu if another key was pressed before it came, and ends a program that opens a submenu over it.
    const QWindow *opener = isPopup && desktop.gnome ? window()->transientParent() : nullptr;
    if (opener && opener->type() == Qt::Popup && opener->isVisible() && !isPlaced(opener)) {
        constexpr int moment = 5;
        return QTimer::singleShot(moment, this, [this] { setVisible(window()->isVisible()); });
    }
    // A panel or tool bar that the mouse tears off keeps flags that are meant for X11, where Qt moves it itself. Here
    // it would have no title bar, and nobody could move or close it.
    if (window()->type() == Qt::Tool)
        window()->setFlags(window()->flags() & ~(Qt::BypassWindowManagerHint | Qt::FramelessWindowHint));
    // A bar dragged past the left edge stands upright there, and the desktop may give it that size back too late.
    if (auto *bar = qobject_cast<QToolBar *>(widget);
        bar && (bar->height() > bar->width()) != (bar->orientation() == Qt::Vertical))
        bar->resize(bar->sizeHint());
    QWaylandShmWindow::setVisible(visible);
    if (visible && isOfItsOwn && desktop.gnome && transientParent() && !window()->windowStates())
        putOverParent();
    if (visible && isOfItsOwn && !qEnvironmentVariableIsEmpty(tokenVariable))
        requestActivateWindow();
}

void WaylandWindow::setWindowState(Qt::WindowStates states)
{
    wasMinimized = states & Qt::WindowMinimized;
    constexpr int longestMs = 1000;
    minimizing.setRemainingTime(longestMs);
    // KDE maximizes a window only once it has left full screen. GNOME would take the whole screen for its usual size.
    if (!desktop.gnome && windowStates() & Qt::WindowFullScreen && states == Qt::WindowMaximized)
        QWaylandShmWindow::setWindowState(Qt::WindowNoState);
    QWaylandShmWindow::setWindowState(states);
}

// Nothing else tells that the user has brought it back. While it goes, it may still get the keyboard of a dialog that
// has just closed.
void WaylandWindow::onActiveWindowChanged(const QWindow *active)
{
    if (active != window())
        return;
    if (minimizing.hasExpired())
        wasMinimized = false;
    if (window()->type() != Qt::Popup)
        lastActive = window();
}

void WaylandWindow::activate(const QByteArray &token)
{
    if (wlSurface())
        xdg_activation_v1_activate(desktop.activation, token.constData(), wlSurface());
}

void WaylandWindow::requestActivateWindow()
{
    window()->setProperty(isUsed, true);
    const bool isPresented
        = desktop.gnome && desktop.activation && wlSurface() && qApp->property(comesForward).toBool();
    // Elsewhere only a new window comes back by itself.
    if (std::exchange(wasMinimized, false) && !isActive() && !isPresented) {
        setVisible(false);
        setVisible(true);
    }
    if (!desktop.activation)
        return;
    const QByteArray given = qgetenv(tokenVariable);
    if (!given.isEmpty()) {
        qunsetenv(tokenVariable);
        activate(given);
    }
    // GNOME's file manager gives none, but any time after the user's last click or key is one, too.
    if (isPresented) {
        QElapsedTimer now;
        now.start();
        return gtk_surface1_present(surfaceForGnome(), uint32_t(now.msecsSinceReference()));
    }
    if (!given.isEmpty())
        return;

    // The user's last click or key is our own leave.
    static const xdg_activation_token_v1_listener listener = {
        [](void *data, xdg_activation_token_v1 *request, const char *token) {
            const std::unique_ptr<Receiver> receiver(static_cast<Receiver *>(data));
            xdg_activation_token_v1_destroy(request);
            if (*receiver)
                (*receiver)->activate(token);
        },
    };
    xdg_activation_token_v1 *request = xdg_activation_v1_get_activation_token(desktop.activation);
    xdg_activation_token_v1_add_listener(request, &listener, new Receiver(this));
    if (auto *device = desktop.display->lastInputDevice())
        xdg_activation_token_v1_set_serial(request, desktop.display->lastInputSerial(), device->wl_seat());
    if (const QWindow *active = QGuiApplication::focusWindow()) {
        if (auto *handle = dynamic_cast<QWaylandWindow *>(active->handle()); handle && handle->wlSurface())
            xdg_activation_token_v1_set_surface(request, handle->wlSurface());
    }
    xdg_activation_token_v1_commit(request);
}
