// Full screen, the frameless window and "always on top". A child of the main window.
//
// A tab page goes full screen with the main window. The browser's viewer is no tab: it becomes a
// window of its own, while the browser stays where it is.
#pragma once

#include <QObject>
#include <QPointer>

class AbstractViewWindow;
class AbstractWindow;
class PageTabs;
class QMainWindow;

class WindowModes : public QObject {
    Q_OBJECT

public:
    WindowModes(QMainWindow *window, PageTabs *tabs);

    bool isPageFullScreen() const { return pageFullScreen; }
    void enterPageFullScreen();
    void leavePageFullScreen();

    void showOwnFullScreen(AbstractViewWindow *viewer);
    void leaveOwnFullScreen(AbstractViewWindow *viewer);

    bool isTitleBarHidden() const { return titleBarHidden; }
    void toggleTitleBar();
    void toggleOnTop();

    // For QWidget::restoreGeometry at the next start, which no page begins in full screen.
    QByteArray geometryToKeep() const;

private:
    void onCurrentPageChanged();

    QMainWindow *const window;
    PageTabs *const tabs;
    bool pageFullScreen = false;
    QPointer<AbstractWindow> fullScreenPage;
    bool wasMaximized = false;
    QByteArray geometryBeforeFullScreen;
    bool desktopKnowsGeometry = false; // a window that gets other flags is a new one to the desktop
    bool titleBarHidden;
    QObject *moveFilter = nullptr;
};
