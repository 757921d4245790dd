// Qt's Wayland platform, with windows that are sharp at any scale.
#include "platform/linux/wayland/backingstore.h"
#include "platform/linux/wayland/desktop.h"
#include "platform/linux/wayland/entrypoints.h"
#include "platform/linux/wayland/gnomesettings.h"
#include "platform/linux/wayland/sessionmanager.h"
#include "platform/linux/wayland/window.h"

#include <QApplication>
#include <QDragMoveEvent>
#include <QElapsedTimer>
#include <QPointer>
#include <QStyleHints>

#include <private/qguiapplication_p.h>
#include <private/qhighdpiscaling_p.h>
#include <private/qscreen_p.h>
#include <qpa/qplatformcursor.h>
#include <qpa/qplatformintegrationplugin.h>
#include <qpa/qplatformtheme.h>
#include <qpa/qwindowsysteminterface_p.h>

#include <QtWaylandClient/private/qwaylandclientbufferintegration_p.h>
#include <QtWaylandClient/private/qwaylanddisplay_p.h>
#include <QtWaylandClient/private/qwaylandintegration_p.h>

#include <typeinfo>
#include <utility>

// The dialog that keeps this window from the user. Null: none.
static QWindow *blockerOf(QWindow *window)
{
    QWindow *dialog = nullptr;
    return window && QGuiApplicationPrivate::instance()->isWindowBlocked(window, &dialog) ? dialog : nullptr;
}

// Qt asks the compositor back before it believes that another window has the keyboard.
//
// A key that is pressed meanwhile finds the old one active, and would be no shortcut of the new one. And when a dialog
// lives as short as the progress of a quick job, Qt may believe in the end that no window has the keyboard.
class ActiveWindowKeeper : public QObject {
public:
    explicit ActiveWindowKeeper(QtWaylandClient::QWaylandDisplay *display)
        : QObject(qGuiApp)
        , display(display)
    {
        qGuiApp->installEventFilter(this);
        connect(
            qGuiApp, &QGuiApplication::focusWindowChanged, this, &ActiveWindowKeeper::findAgain, Qt::QueuedConnection);
    }

    bool eventFilter(QObject *target, QEvent *event) override
    {
        if (!target->isWindowType())
            return false;
        auto *window = static_cast<QWindow *>(target);
        if (event->type() == QEvent::DragEnter || event->type() == QEvent::DragMove)
            followDrag(window, static_cast<QDragMoveEvent *>(event)->pos());
        const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
        const bool isPress = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::TouchBegin;
        if (isPress && window->type() == Qt::Tool) {
            window->setProperty(platform::WaylandWindow::isUsed, true);
            activate(window);
        }
        if (event->type() == QEvent::Hide) {
            window->setProperty(platform::WaylandWindow::isUsed, false);
            QMetaObject::invokeMethod(this, &ActiveWindowKeeper::findAgain, Qt::QueuedConnection);
        }
        // Each new window gets the keyboard. But a detached panel comes back with its page, and as long as the user
        // neither clicks into it nor calls it by a command, he goes on in the page.
        QWindow *page = window->type() == Qt::Tool ? window->transientParent() : nullptr;
        if (isKey && page && !window->property(platform::WaylandWindow::isUsed).toBool()) {
            activate(page);
            QCoreApplication::sendEvent(page, event);
            return true;
        }
        if (event->type() == QEvent::KeyPress
            || (event->type() == QEvent::Expose && window->isExposed()
                && dialogWithoutKeyboard(QGuiApplication::focusWindow()) == window))
            activate(window);
        return false;
    }

private:
    // Lists scroll as long as the cursor is at their edge, and Qt takes it to be where the drag began. They would go on
    // under the mouse, and the photo that gets a category, or the folder that gets a photo, would be another one.
    static void followDrag(const QWindow *window, const QPoint &place)
    {
        const QPoint onScreen = QHighDpi::toNativePixels(window->mapToGlobal(place), window);
        window->screen()->handle()->cursor()->pointerEvent(
            QMouseEvent(QEvent::MouseMove, place, onScreen, Qt::NoButton, Qt::LeftButton, Qt::NoModifier));
    }

    static void activate(QWindow *window)
    {
        if (window != QGuiApplication::focusWindow())
            QWindowSystemInterface::handleWindowActivated<QWindowSystemInterface::SynchronousDelivery>(window);
    }

    // What blocks the active window, if it belongs to this one.
    static QWindow *dialogOver(const QWindow *owner, QWindow *active)
    {
        QWindow *dialog = blockerOf(active);
        return owner && dialog && owner->isAncestorOf(dialog, QWindow::IncludeTransients) ? dialog : nullptr;
    }

    // When a dialog opens over a window in full screen, or over another dialog there, sway leaves the keyboard where it
    // is. Null for other windows.
    static QWindow *dialogWithoutKeyboard(QWindow *active)
    {
        const QWindow *lowest = active;
        while (lowest && !(lowest->windowStates() & Qt::WindowFullScreen))
            lowest = lowest->transientParent();
        return dialogOver(lowest, active);
    }

    void findAgain() const
    {
        QWindow *active = QGuiApplication::focusWindow();
        const QWindowList windows = active ? QWindowList() : QGuiApplication::allWindows();
        for (QWindow *window : windows) {
            const auto *handle = dynamic_cast<const QtWaylandClient::QWaylandWindow *>(window->handle());
            if (!active && handle && display->isWindowActivated(handle))
                active = window;
        }
        // A click beside a dialog gives the window below it the keyboard, or one of its detached panels.
        const QWindow *page = active && active->type() == Qt::Tool ? active->transientParent() : active;
        if (QWindow *dialog = dialogOver(page, active); dialog && dialog->isExposed())
            active = dialog;
        if (QWindow *dialog = dialogWithoutKeyboard(active); dialog && dialog->isExposed())
            active = dialog;
        if (active != QGuiApplication::focusWindow())
            return QWindowSystemInterface::handleWindowActivated(active);
        // KDE takes the keyboard from all windows between a menu and the next one, which Qt would close at once if the
        // program counted as inactive.
        if (!QApplication::activePopupWidget())
            QWindowSystemInterface::handleApplicationStateChanged(
                QGuiApplication::focusWindow() ? Qt::ApplicationActive : Qt::ApplicationInactive);
    }

    QtWaylandClient::QWaylandDisplay *const display;
};

class EventMender : public QWindowSystemEventHandler {
public:
    explicit EventMender(const platform::WaylandDesktop &desktop)
        : desktop(desktop)
    {
    }

private:
    using Interface = QWindowSystemInterfacePrivate;

    bool sendEvent(Interface::WindowSystemEvent *event) override
    {
        switch (event->type) {
        case Interface::Key:
            if (!isStillHeld(static_cast<Interface::KeyEvent *>(event)))
                return true;
            handToDialog(static_cast<Interface::KeyEvent *>(event));
            break;
        case Interface::Mouse:
            uncoverDialog(static_cast<Interface::MouseEvent *>(event));
            if (desktop.gnome)
                keepButtons(static_cast<Interface::MouseEvent *>(event));
            break;
        case Interface::Wheel:
            turnWithAlt(static_cast<Interface::WheelEvent *>(event));
            break;
        case Interface::ScreenGeometry:
            if (desktop.gnome)
                correctSize(static_cast<Interface::ScreenGeometryEvent *>(event));
            break;
        default:
            break;
        }
        return QWindowSystemEventHandler::sendEvent(event);
    }

    // Qt repeats a key until the desktop tells that it was let go. Without a graphics card, GNOME is busy for half a
    // second when a window leaves full screen, and a short Esc would close the photo, too.
    bool isStillHeld(const Interface::KeyEvent *key)
    {
        constexpr int longestMs = 300;
        if (!key->repeat || (question && sinceQuestion.hasExpired(longestMs))) {
            answers = 0;
            if (question)
                wl_callback_destroy(std::exchange(question, nullptr));
        }
        if (key->repeat && !question)
            ask();
        return !key->repeat || answers >= enoughAnswers;
    }

    void ask()
    {
        static const wl_callback_listener onAnswer = { [](void *data, wl_callback *, uint32_t) {
            auto *mender = static_cast<EventMender *>(data);
            wl_callback_destroy(std::exchange(mender->question, nullptr));
            if (++mender->answers < enoughAnswers)
                mender->ask();
        } };
        question = wl_display_sync(desktop.display->wl_display());
        wl_callback_add_listener(question, &onAnswer, this);
        sinceQuestion.start();
    }

    // A click puts a window such as the search over the dialog that blocks it, and the program would seem dead. Only a
    // new window comes to the front on all desktops. But sway shows it where the click was, and behind the photo that
    // fills another screen nobody could answer it.
    static void uncoverDialog(const Interface::MouseEvent *mouse)
    {
        QWindow *dialog = mouse->buttonType == QEvent::MouseButtonPress ? blockerOf(mouse->window) : nullptr;
        if (dialog && dialog->isExposed() && !(mouse->window->windowStates() & Qt::WindowFullScreen)
            && !mouse->window->isAncestorOf(dialog, QWindow::IncludeTransients)) {
            dialog->handle()->setVisible(false);
            dialog->handle()->setVisible(true);
        }
    }

    // Qt drops the keys of a window that a dialog blocks. As long as the dialog isn't seen, that is right: they weren't
    // meant for it.
    static void handToDialog(Interface::KeyEvent *key)
    {
        QWindow *dialog = blockerOf(key->window);
        if (dialog && dialog == QGuiApplication::focusWindow())
            key->window = dialog;
    }

    // GNOME takes the mouse from the window in which a click opens a menu. For Qt that ends the click, and who moves on
    // to an item before he lets the button go would choose nothing. A mere click may open its menu under the mouse, and
    // must not choose there.
    void keepButtons(Interface::MouseEvent *mouse)
    {
        if (mouse->window != entered) {
            entered = mouse->window;
            firstPlace = mouse->localPos;
        }
        const qreal way = (mouse->localPos - firstPlace).manhattanLength();
        if (mouse->buttonType != QEvent::MouseMove || !entered || entered->type() != Qt::Popup)
            held = mouse->buttons;
        else if (way >= QGuiApplication::styleHints()->startDragDistance())
            mouse->buttons |= held;
    }

    // With Alt the wheel scrolls sideways, as Qt has it on X11.
    static void turnWithAlt(Interface::WheelEvent *wheel)
    {
        if (wheel->modifiers & Qt::AltModifier) {
            wheel->angleDelta = wheel->angleDelta.transposed();
            wheel->pixelDelta = wheel->pixelDelta.transposed();
        }
    }

    void correctSize(Interface::ScreenGeometryEvent *change) const
    {
        if (change->screen)
            change->geometry = change->availableGeometry = desktop.geometryOf(change->screen);
    }

    const platform::WaylandDesktop &desktop;
    QPointer<QWindow> entered;
    QPointF firstPlace;
    Qt::MouseButtons held;
    // The first answer may come just before the news that the key was let go.
    static constexpr int enoughAnswers = 2;
    int answers = 0;
    wl_callback *question = nullptr; // whether the desktop hears us
    QElapsedTimer sinceQuestion;
};

// Qt asks the OpenGL driver once whether windows may have frames. To load it would take a third of the program's start.
class AnswerForFrames : public QtWaylandClient::QWaylandClientBufferIntegration {
public:
    void initialize(QtWaylandClient::QWaylandDisplay *) override {}
    bool supportsWindowDecoration() const override { return true; }
    QtWaylandClient::QWaylandWindow *createEglWindow(QWindow *) override { return nullptr; }
    QPlatformOpenGLContext *createPlatformOpenGLContext(const QSurfaceFormat &, QPlatformOpenGLContext *) const override
    {
        return nullptr;
    }
};

// GNOME's own dialogs, which GTK shows, don't know which of our windows they belong to: a click on that one would hide
// them, and the program seem dead.
static void keepDialogsOverTheirWindow()
{
    const QPlatformTheme *theme = QGuiApplicationPrivate::platformTheme();
    if (theme && QByteArray(typeid(*theme).name()).contains("Gtk"))
        QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs);
}

class Integration : public QtWaylandClient::QWaylandIntegration {
public:
    void initialize() override
    {
        QWaylandIntegration::initialize();
        answerForFrames = std::make_unique<AnswerForFrames>();
        display()->supportsWindowDecoration();
        answerForFrames.reset();
        new ActiveWindowKeeper(display());
        QWindowSystemInterfacePrivate::installWindowSystemEventHandler(&eventMender);
        keepDialogsOverTheirWindow();
        if (desktop.gnome) {
            const QList<QScreen *> screens = QGuiApplication::screens();
            for (QScreen *screen : screens)
                correctSize(screen);
            QObject::connect(qGuiApp, &QGuiApplication::screenAdded, qGuiApp, [this](QScreen *s) { correctSize(s); });
            platform::takeGnomeSettings();
        }
    }

    bool hasCapability(Capability capability) const override
    {
        if (capability == ApplicationState)
            return true; // the ActiveWindowKeeper tells it
        return capability == WindowActivation ? bool(desktop.activation)
                                              : QWaylandIntegration::hasCapability(capability);
    }

    QtWaylandClient::QWaylandClientBufferIntegration *clientBufferIntegration() const override
    {
        return answerForFrames ? answerForFrames.get() : QWaylandIntegration::clientBufferIntegration();
    }

    QPlatformWindow *createPlatformWindow(QWindow *window) const override
    {
        return isOurs(window) ? new platform::WaylandWindow(window, desktop)
                              : QWaylandIntegration::createPlatformWindow(window);
    }

    QPlatformBackingStore *createPlatformBackingStore(QWindow *window) const override
    {
        return isOurs(window) ? new platform::WaylandBackingStore(window, display())
                              : QWaylandIntegration::createPlatformBackingStore(window);
    }

    QPlatformSessionManager *createPlatformSessionManager(const QString &id, const QString &key) const override
    {
        return new platform::WaylandSessionManager(id, key);
    }

private:
    // Windows may take their first size from it before Qt would hear of a change.
    void correctSize(QScreen *screen) const
    {
        auto *known = static_cast<QScreenPrivate *>(QObjectPrivate::get(screen));
        known->geometry = known->availableGeometry = desktop.geometryOf(screen);
    }

    // Not those that OpenGL paints.
    bool isOurs(const QWindow *window) const
    {
        return desktop.viewporter && window->surfaceType() == QSurface::RasterSurface;
    }

    platform::WaylandDesktop desktop{ display() };
    std::unique_ptr<AnswerForFrames> answerForFrames; // while Qt asks
    EventMender eventMender{ desktop };
};

class WaylandPlatformPlugin : public QPlatformIntegrationPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QPlatformIntegrationFactoryInterface_iid FILE "platform.json")

public:
    QPlatformIntegration *create(const QString &, const QStringList &) override
    {
        auto integration = std::make_unique<Integration>();
        return integration->hasFailed() ? nullptr : integration.release();
    }
};

Q_IMPORT_PLUGIN(WaylandPlatformPlugin)

const char *registerWaylandPlatform()
{
    // Qt asks for it at each new window. Other programs don't know it, and take their own.
    constexpr char frameVariable[] = "QT_WAYLAND_DECORATION";
    if (qEnvironmentVariableIsEmpty(frameVariable))
        qputenv(frameVariable, "vistoria");
    return "wayland-sharp";
}

void keepWaylandScreenOn(bool on)
{
    platform::WaylandWindow::keepScreenOn(on);
}

#include "platform.moc"
