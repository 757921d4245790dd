// A Wayland desktop that shows itself on the virtual screen, so that keys, mouse and pixels go the usual way. Only the
// programs that are told to use it see it.
#pragma once

#include <QProcess>
#include <QRect>
#include <QTemporaryDir>

namespace testing {

class WaylandSession {
public:
    WaylandSession();
    // The programs lose their display.
    ~WaylandSession();

    // The session neither hears nor shows anything meanwhile.
    void setBusy(bool busy);

    // What a program needs that shall have no other display.
    QProcessEnvironment environment() const;

private:
    QTemporaryDir folder;
    QProcess compositor;
    QString display;
};

} // namespace testing
