#include "platform/screenon.h"

#include "platform/linux/base/ownmodule.h"
#include "platform/linux/desktop/bus.h"
#include "platform/linux/wayland/entrypoints.h"

#include <QGuiApplication>
#include <QX11Info>

#include <xcb/xcb.h>

// The X server has a timer of its own, which no service knows of. It counts from the last time that the user did
// something, or that a program asks for a lit screen.
static void stirServer()
{
    xcb_force_screen_saver(QX11Info::connection(), XCB_SCREEN_SAVER_RESET);
    xcb_flush(QX11Info::connection());
}

// Small Wayland desktops have no service for it, but heed what a window asks for while it is seen.
static std::function<void()> keepScreenOnByWindows()
{
    static int count = 0;
    static const auto keepOn = platform::waylandModuleFunction<decltype(keepWaylandScreenOn)>("keepWaylandScreenOn");
    if (!keepOn)
        return {};
    keepOn(++count > 0);
    return [] { keepOn(--count > 0); };
}

platform::ScreenOn::ScreenOn()
{
    const QString who = "Vistoria", why = QCoreApplication::translate("Session", "Pictures are being shown");
    release = inhibit("org.freedesktop.ScreenSaver", "/org/freedesktop/ScreenSaver", "org.freedesktop.ScreenSaver",
        "UnInhibit", { who, why });
    constexpr uint noWindow = 0, idle = 8;
    if (!release)
        release = inhibit("org.gnome.SessionManager", "/org/gnome/SessionManager", "org.gnome.SessionManager",
            "Uninhibit", { who, noWindow, why, idle });
    if (!release && QGuiApplication::platformName().startsWith("wayland"))
        release = keepScreenOnByWindows();
    if (!QX11Info::isPlatformX11())
        return;
    constexpr int shorterThanAnyTimeout = 20000;
    QObject::connect(&stir, &QTimer::timeout, stirServer);
    stir.start(shorterThanAnyTimeout);
}

platform::ScreenOn::~ScreenOn()
{
    if (release)
        release();
}
