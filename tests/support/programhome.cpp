/*
 * Gives a test its own folder and runs the program on it as a separate process. The constructor
 * writes the settings before anything can be started, and start() hands their file over on the
 * command line. Test and program share settings through that file alone. quits() and endsWell()
 * judge how a process ended.
 */
#include "tests/support/programhome.h"

#include "core/appsettings.h"
#include "tests/support/desktop.h"
#include "tests/support/waylandsession.h"
#include "widgets/dlgmessage.h"

#include <QDir>
#include <QSettings>

namespace testing {

ProgramHome::ProgramHome(const QString &program)
    : program(program)
{
    if (qEnvironmentVariable("VISTORIA_SESSION") == "wayland")
        session = std::make_unique<WaylandSession>();
    QDir(folder.path()).mkdir("photos");
    QDir(folder.path()).mkdir("catalog");
    set("Start/dbFlag", AppSettings::CustomFolder);
    set("Start/dbFolder", filePath("catalog"));
    set("Start/sessionFlag", 2);
    set("General/showAgain", uint(DlgMessage::Quit));
}

ProgramHome::~ProgramHome()
{
    // Done before the members go: a program still running could write into the folder while that
    // is removed.
    for (const auto &process : processes) {
        process->kill();
        process->waitForFinished();
    }
}

QVariant ProgramHome::setting(const QString &key) const
{
    return QSettings(iniFile(), QSettings::IniFormat).value(key);
}

void ProgramHome::set(const QString &key, const QVariant &value)
{
    // The temporary writes the file as it goes, so a program started next reads the new value.
    QSettings(iniFile(), QSettings::IniFormat).setValue(key, value);
}

QProcess *ProgramHome::start(const QStringList &arguments, const QString &workingFolder)
{
    return startWithoutSettings(QStringList{ "-ini", iniFile() } + arguments, workingFolder);
}

QProcess *ProgramHome::startWithoutSettings(const QStringList &arguments, const QString &workingFolder)
{
    // Stays owned here. The plain pointer holds when the vector grows, as that moves only the
    // owners.
    QProcess *process = processes.emplace_back(new QProcess).get();
    process->setProcessChannelMode(QProcess::ForwardedErrorChannel);
    process->setWorkingDirectory(filePath(workingFolder));
    if (session)
        process->setProcessEnvironment(session->environment());
    process->start(program, arguments);
    return process;
}

void ProgramHome::setDesktopBusy(bool busy)
{
    // Only for when isOnWayland() is true; otherwise there is no session to call.
    session->setBusy(busy);
}

void ProgramHome::cutOffDisplay()
{
    if (session)
        session.reset();
    else
        xdotool({ "getactivewindow", "windowkill" });
}

bool endsWell(QProcess *process)
{
    // Not by waitForFinished(): the program may ask for what this test has put on the clipboard.
    return QTest::qWaitFor([process] { return process->state() == QProcess::NotRunning; }, patienceMs)
        && process->exitStatus() == QProcess::NormalExit && process->exitCode() == 0;
}

bool quits(QProcess *process)
{
    // Keys go to the active window, so that must be the program's.
    press("ctrl+q");
    return endsWell(process);
}

} // namespace testing
