// A scratch folder with settings, a catalog and a folder "photos", and the real program started on
// it. What still runs is killed when the folder goes. With VISTORIA_SESSION=wayland the program runs in a Wayland
// session.
#pragma once

#include <QProcess>
#include <QTemporaryDir>
#include <QVariant>

#include <memory>
#include <vector>

namespace testing {

class WaylandSession;

class ProgramHome {
public:
    // The settings ask nothing at the end and keep no tabs.
    explicit ProgramHome(const QString &program);
    ~ProgramHome();

    QString filePath(const QString &name) const { return folder.filePath(name); }
    QString iniFile() const { return filePath("lumora.ini"); }
    QString catalogFile(const QString &name = "Lumora.db") const { return filePath("catalog/" + name); }

    QVariant setting(const QString &key) const;
    void set(const QString &key, const QVariant &value);

    QProcess *start(const QStringList &arguments, const QString &workingFolder = "photos");
    // The program looks for its settings by itself, in the user's home.
    QProcess *startWithoutSettings(const QStringList &arguments, const QString &workingFolder = "photos");

    bool isOnWayland() const { return bool(session); }
    void setDesktopBusy(bool busy); // on Wayland
    // The program loses its display, as when that ends.
    void cutOffDisplay();

private:
    const QString program;
    std::unique_ptr<WaylandSession> session;
    QTemporaryDir folder;
    std::vector<std::unique_ptr<QProcess>> processes;
};

bool endsWell(QProcess *process);
bool quits(QProcess *process);

} // namespace testing
