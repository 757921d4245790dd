/*
 * Runs the sway compositor as a window on the X display and hands out an environment that leads
 * programs to it. The constructor waits until the compositor has written the name of its socket,
 * so the display is known before environment() is used. A temporary folder holds the
 * configuration, the sockets and that report.
 */
#include "tests/support/waylandsession.h"

#include "tests/support/desktop.h"
#include "tests/support/testing.h"

#include <csignal>

using testing::WaylandSession;

// Like the large desktops, it lets a program bring its own windows to the front.
static const char configuration[] = "output * resolution 1600x1000\n"
                                    "default_border none\n"
                                    "default_floating_border none\n"
                                    "xwayland disable\n"
                                    "focus_on_window_activation focus\n"
                                    "bindsym Mod1+F4 kill\n"
                                    "exec echo $WAYLAND_DISPLAY > %1\n";

WaylandSession::WaylandSession()
{
    const QString configurationFile = folder.filePath("configuration"), started = folder.filePath("started");
    writeFile(configurationFile, QString(configuration).arg(started).toUtf8());
    // Set in this process before its environment is copied, so the compositor and programs started
    // later agree on the control socket.
    qputenv("SWAYSOCK", QFile::encodeName(folder.filePath("control")));

    QProcessEnvironment variables = QProcessEnvironment::systemEnvironment();
    variables.insert("XDG_RUNTIME_DIR", folder.path());
    variables.insert("WLR_BACKENDS", "x11");
    variables.insert("WLR_RENDERER", "pixman");
    variables.insert("LD_PRELOAD", programPath("libplainuser.so"));
    compositor.setProcessEnvironment(variables);
    compositor.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    compositor.start("sway", { "--config", configurationFile });
    // The shell creates the file before it writes the name, so only the line's end shows that the
    // name is complete.
    eventually([&] { return readFile(started).endsWith('\n'); });
    // A full path, because the programs keep their own XDG_RUNTIME_DIR while the socket lies in
    // this folder.
    display = folder.filePath(QString::fromUtf8(readFile(started)).trimmed());
}

WaylandSession::~WaylandSession()
{
    // This also ends a compositor that setBusy() has stopped.
    compositor.kill();
    compositor.waitForFinished();
    qunsetenv("SWAYSOCK");
}

void WaylandSession::setBusy(bool busy)
{
    ::kill(pid_t(compositor.processId()), busy ? SIGSTOP : SIGCONT);
}

QProcessEnvironment WaylandSession::environment() const
{
    QProcessEnvironment variables = QProcessEnvironment::systemEnvironment();
    variables.insert("WAYLAND_DISPLAY", display);
    // Otherwise a toolkit could fall back to the X display.
    variables.remove("DISPLAY");
    return variables;
}
