// Makes the pages of the main window, decides which of them shows a file, and closes them. Pages
// know nothing of the main window; they ask by signals. A child of the main window.
#pragma once

#include "image/bitmap.h"
#include "image/zovfileinfo.h"

#include <QObject>
#include <QPointer>

class AbstractViewWindow;
class AbstractWindow;
class BaseViewWindow;
class BrowserViewWindow;
class BrowserWindow;
class ItemModel;
class MainMenu;
class PageTabs;
class WindowModes;

class PageManager : public QObject {
    Q_OBJECT

public:
    PageManager(QWidget *window, PageTabs *tabs, WindowModes *modes, MainMenu *globalMenu);

    // Each is null until it is needed.
    BrowserWindow *browser() const;
    BrowserViewWindow *browserViewer() const;

    // Viewers. `newTab`: no viewer is reused, unless it shows this very file.
    void open(const QString &path, bool newTab = false);
    void openInViewer(
        const QString &path, const Bitmap &bitmap, const ZovFileInfo &info, const ItemModel *model, bool newTab);
    // One viewer that pages through the files.
    void openAsList(const QStringList &files, bool newTab);
    void openFiles(const QStringList &files);
    void openBitmap(const QString &name, const Bitmap &bitmap);
    void openEmpty();

    // The browser. layout: one of the user's saved layouts, or -1.
    void startBrowser(const QString &folder, int layout);
    // An empty path stands for the folder of the last run.
    static QString lastFolder(); // or the start folder
    void browse(const QString &path, int layout = -1);
    void browseFiles(const QStringList &files, int layout = -1);
    bool isBrowserFullScreen() const;
    void toggleBrowserFullScreen();

    // A page that is neither browser nor viewer.
    void addToolPage(AbstractWindow *page);

    void closePage(AbstractWindow *page);
    // Asks each page as if it were closed, and leaves all of them open.
    bool askPagesToClose();
    // Pages that would ask nothing when they are closed store their state, and stay open.
    void storePagesUnasked();
    // At the end: its place, and a custom order of its files.
    void storeBrowser();
    // At the end, without asking. The browser stores its state.
    void deletePages();

signals:
    void browserCreated(BrowserWindow *browser);
    void viewerCreated(AbstractViewWindow *viewer);

private:
    void connectTabBar();
    void connectPage(AbstractWindow *page);
    void connectBrowser();
    void connectViewer(AbstractViewWindow *viewer);
    void createBrowserViewer();
    bool leaveBrowserFullScreen();
    void showBrowser(int layout);
    BaseViewWindow *addViewer();
    BaseViewWindow *viewerToReuse() const;
    BaseViewWindow *selectViewerOf(const QString &path);
    void closeOtherEmptyViewers(const BaseViewWindow *keep);
    QString fileToReturnTo(const AbstractWindow *page) const;
    void closeSoon(AbstractWindow *page);
    void closeOtherTabs(int keep);
    void duplicateTab(int index);
    void onTabDoubleClicked(int index);
    void onTabOpenRequested(int index, const QStringList &files);
    void onViewerFullscreenRequested(AbstractViewWindow *viewer);

    QWidget *const window;
    PageTabs *const tabs;
    WindowModes *const modes;
    MainMenu *const globalMenu;
    QPointer<BrowserWindow> browserPage;
    QPointer<BrowserViewWindow> fullScreenViewer;
};
