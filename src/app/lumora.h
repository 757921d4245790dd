// The main window. It builds its parts and joins them; the table of global commands calls its slots
// by name. main() owns it, between the making and the end of ProgramServices. GUI thread.
#pragma once

#include "app/tabsession.h"
#include "widgets/mymainwindow.h"

struct CommandLine;
class DlgSettings;
class Launcher;
class MainMenu;
class PageManager;
class PageTabs;
class UpdateCheck;
class WindowFitter;
class WindowModes;
class WindowPlace;

class Lumora : public MyMainWindow {
    Q_OBJECT

public:
    explicit Lumora(QWidget *parent = nullptr, Qt::WindowFlags flags = {});
    ~Lumora() override;

    // Shows the window. Only at start-up is the last session restored.
    void processCommandLine(const CommandLine &commandLine, bool atStartUp);
    // For an end at which nobody answers questions. What the user chose when closing the window stays.
    void storeStateUnasked();
    // Only its tabs.
    void storeTabsUnasked(TabSession::Occasion occasion);
    // Asks about all unsaved work, and leaves the window open. False when the user wants to stay.
    bool askBeforeLogout();

public slots:
    void singleInstanceMessage(quint32 instanceId, const QByteArray &message);

    void onQuit();
    void onAbout();
    void onPlugins();
    void onSettings();
    void onCheckUpdate();
    void onShowTabs();
    void onBottomTabs();
    void onTop();
    void onHideTitleBar();

    void onWeb();
    void onForum();
    void onSupport();
    void onReport();
    void onWiki();
    void onDonate();

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    void storeWindowGeometry(const QByteArray &geometry);
    void createParts();
    void followTheme();
    void updateCommands();
    void openHandedOver();
    void runSettingsDialog(int request);
    void connectSettingsDialog(const DlgSettings *dialog);

    WindowPlace *const place;
    MainMenu *menu;
    PageTabs *tabs;
    WindowModes *modes;
    WindowFitter *fitter;
    PageManager *pages;
    Launcher *launcher;
    UpdateCheck *updates;
    QByteArrayList handedOver; // arguments of other instances, still to be opened
    bool closed = false;
    int shownShade; // one of Theme::shade
};
