#include "platform/logoutquestion.h"

#include "platform/linux/desktop/bus.h"

#include <QDir>
#include <QGuiApplication>

#include <cerrno>
#include <sys/file.h>

// The desktop lists each of them, so one stands for all unsaved pictures.
static int count = 0;
static std::function<void()> release;

platform::LogoutQuestion::LogoutQuestion()
{
    constexpr uint noWindow = 0, logout = 1;
    const QString why = QCoreApplication::translate("Session", "Pictures aren't saved yet");
    ++count;
    if (!release)
        release = inhibit("org.gnome.SessionManager", "/org/gnome/SessionManager", "org.gnome.SessionManager",
            "Uninhibit", { QGuiApplication::desktopFileName(), noWindow, why, logout });
}

platform::LogoutQuestion::~LogoutQuestion()
{
    if (--count == 0)
        withdraw();
}

void platform::LogoutQuestion::withdraw()
{
    if (release)
        std::exchange(release, {})();
}

platform::PendingAnswer::PendingAnswer()
    : file(QDir::tempPath() + "/logout")
{
    if (file.open(QIODevice::ReadWrite))
        flock(file.handle(), LOCK_SH | LOCK_NB);
}

bool platform::PendingAnswer::isLast() const
{
    // Who tries for the whole lock loses his share, so two processes never wait for each other. Some disks know none.
    return !file.isOpen() || flock(file.handle(), LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}
