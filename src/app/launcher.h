// Opens what a command line asks for, be it this process's or a second instance's. A child of the main window.
#pragma once

#include <QObject>

#include <functional>

struct CommandLine;
class CaptureToFile;
class PageManager;
class PageTabs;
class ToolCommands;
class WindowModes;

class Launcher : public QObject {
    Q_OBJECT

public:
    Launcher(QWidget *window, PageTabs *tabs, PageManager *pages, WindowModes *modes, ToolCommands *tools);

    // The window is shown unless a capture is asked for, though some pages appear only once the event loop runs.
    void run(const CommandLine &commandLine, bool atStartUp);

private:
    void later(const std::function<void()> &step);
    void openPaths(const CommandLine &commandLine, bool atStartUp);
    void openFiles(const QStringList &files, int layout, bool atStartUp);
    void showStartUpView(int layout);
    void warnNotFound(const QString &path);

    QWidget *const window;
    PageTabs *const tabs;
    PageManager *const pages;
    WindowModes *const modes;
    ToolCommands *const tools;
    CaptureToFile *const captureToFile;
};
