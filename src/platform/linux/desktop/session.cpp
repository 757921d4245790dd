#include "platform/session.h"

#include "platform/linux/desktop/bus.h"
#include "platform/linux/desktop/x11.h"
#include "platform/linux/wayland/entrypoints.h"
#include "platform/wholefile.h"

#include <QApplication>
#include <QDir>
#include <QDockWidget>
#include <QMainWindow>
#include <QSettings>
#include <QStyle>
#include <QToolBar>
#include <QWidget>
#include <QWindow>
#include <QX11Info>

#include <functional>

using Release = std::function<void()>;

// Empty when no service answers.
static Release inhibitSleep()
{
    const QString who = "Vistoria", why = QCoreApplication::translate("Session", "Files are being processed");
    if (Release release
        = platform::inhibit("org.freedesktop.PowerManagement", "/org/freedesktop/PowerManagement/Inhibit",
            "org.freedesktop.PowerManagement.Inhibit", "UnInhibit", { who, why }))
        return release;
    constexpr uint noWindow = 0, suspend = 4;
    if (Release release = platform::inhibit("org.gnome.SessionManager", "/org/gnome/SessionManager",
            "org.gnome.SessionManager", "Uninhibit", { who, noWindow, why, suspend }))
        return release;
    const QDBusMessage reply = platform::callService(QDBusConnection::systemBus(), "org.freedesktop.login1",
        "/org/freedesktop/login1", "org.freedesktop.login1.Manager", "Inhibit", { "idle:sleep", who, why, "block" });
    if (!platform::isAnswer(reply))
        return {};
    // This one lasts as long as the descriptor in the reply stays open.
    return [descriptor = reply.arguments()] {};
}

quint32 platform::setAwake(quint32 flags)
{
    static quint32 current = awakeContinuous;
    static Release release;
    if (flags & awakeSystem) {
        if (!release)
            release = inhibitSleep();
    } else if (release) {
        std::exchange(release, {})();
    }
    return std::exchange(current, flags | awakeContinuous);
}

// A Wayland desktop gives its leave to come forward to the program that the user starts, in this variable. The one that
// is running already finds it here.
static const char tokenVariable[] = "XDG_ACTIVATION_TOKEN";

static QString fileForToken(qint64 processId)
{
    return QDir::tempPath() + "/activation-" + QString::number(processId);
}

void platform::allowForeground(qint64 processId)
{
    if (const QByteArray token = qgetenv(tokenVariable); !token.isEmpty())
        writeWholeFile(fileForToken(processId), WriteAs::ownFile(), token);
}

static void takeToken()
{
    QFile file(fileForToken(QCoreApplication::applicationPid()));
    if (!file.open(QIODevice::ReadOnly))
        return;
    qputenv(tokenVariable, file.readAll());
    file.remove();
}

void platform::activateWindow(quint64 window)
{
    if (!QX11Info::isPlatformX11())
        return;
    // Window managers deny it to an application that wasn't the last one used, but not to a pager.
    constexpr uint32_t fromPager = 2;
    const auto now = uint32_t(QX11Info::getTimestamp());
    QX11Info::setAppUserTime(now);
    askWindowManager(xcb_window_t(window), "_NET_ACTIVE_WINDOW", { fromPager, now });
}

void platform::bringToForeground(QWidget *window)
{
    window = window->window();
    // The window manager brings a minimised window back as it was; Qt may have forgotten that it was maximised.
    if (QX11Info::isPlatformX11())
        activateWindow(window->winId());
    takeToken();
    window->raise();
    qApp->setProperty(comesForward, true);
    window->activateWindow();
    qApp->setProperty(comesForward, false);
}

bool platform::canPlaceWindows()
{
    return QX11Info::isPlatformX11();
}

bool platform::canKeepOnTop()
{
    return QX11Info::isPlatformX11();
}

bool platform::moveWithMouse(QWidget *window)
{
    // The desktop moves it by any button, also by the one that opens a menu.
    QWindow *handle = QGuiApplication::mouseButtons() == Qt::LeftButton ? window->window()->windowHandle() : nullptr;
    return !QX11Info::isPlatformX11() && handle && handle->startSystemMove();
}

void platform::setPanelVisible(QDockWidget *panel, bool visible)
{
    // Wayland tells no program where its windows are dropped.
    const bool comesBack = visible && panel->isHidden() && panel->isFloating() && !QX11Info::isPlatformX11();
    const QSize size = panel->size();
    if (comesBack)
        panel->setFloating(false);
    panel->setVisible(visible);
    if (auto *window = qobject_cast<QMainWindow *>(panel->parentWidget()); window && comesBack) {
        // The panel's neighbours have taken its place, and would leave it the least that it can do with.
        window->resizeDocks({ panel }, { size.width() }, Qt::Horizontal);
        window->resizeDocks({ panel }, { size.height() }, Qt::Vertical);
    }
}

void platform::setPanelVisible(QToolBar *bar, bool visible)
{
    auto *window = qobject_cast<QMainWindow *>(bar->parentWidget());
    const bool comesBack = visible && window && (bar->isHidden() || !window->isVisible());
    if (comesBack && bar->isFloating() && !QX11Info::isPlatformX11())
        window->addToolBar(bar);
    bar->setVisible(visible);
}

QString platform::nativeStyleName()
{
    static const QString name = QApplication::style()->objectName();
    return name;
}

int platform::policyValue(const QString &name)
{
    const QSettings machine(QSettings::SystemScope, "Lumora", "Policies");
    return machine.value(name, QSettings("Lumora", "Policies").value(name)).toInt();
}
