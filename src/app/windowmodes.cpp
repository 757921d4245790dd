/*
 * Switches the main window between normal, full screen, frameless and on-top states, and shows a
 * viewer in full screen as a window of its own. Entering page full screen stores the window's
 * state and geometry, and leaving uses them to go back. Changing window flags hides a window in
 * Qt, so the toggles show it again. They also clear desktopKnowsGeometry, which makes
 * leavePageFullScreen() restore the geometry itself unless the window was maximized.
 */
#include "app/windowmodes.h"

#include "app/pagetabs.h"
#include "core/viewsettings.h"
#include "platform/session.h"
#include "viewer/abstractviewwindow.h"
#include "widgets/tabs/mytabbar.h"

#include <QScreen>
#include <QWindow>

namespace {

// A frameless window is dragged by the free part of its tab bar.
class MoveEventFilter : public QObject {
public:
    explicit MoveEventFilter(MyTabBar *bar)
        : QObject(bar)
        , bar(bar)
    {
        bar->installEventFilter(this);
    }

    bool eventFilter(QObject *, QEvent *event) override
    {
        const QEvent::Type type = event->type();
        if (type != QEvent::MouseButtonPress && type != QEvent::MouseMove && type != QEvent::MouseButtonRelease)
            return false;
        const auto *mouse = static_cast<QMouseEvent *>(event);
        if (type == QEvent::MouseButtonRelease) {
            dragging = false;
        } else if (type == QEvent::MouseButtonPress) {
            // A press on a tab (index 0 or more) is left to the bar, and so is one that the
            // platform turns into a window move of its own; dragging by hand is for the rest.
            dragging = bar->tabAt(mouse->pos()) < 0 && !platform::moveWithMouse(bar);
            offset = mouse->globalPos() - bar->window()->frameGeometry().topLeft();
        } else if (dragging && mouse->buttons() & Qt::LeftButton) {
            bar->window()->move(mouse->globalPos() - offset);
        }
        // True while dragging keeps the event from the tab bar. On release the flag is already
        // cleared, so the bar still gets that event.
        return dragging;
    }

private:
    MyTabBar *const bar;
    bool dragging = false;
    QPoint offset;
};

} // namespace

WindowModes::WindowModes(QMainWindow *window, PageTabs *tabs)
    : QObject(window)
    , window(window)
    , tabs(tabs)
    , titleBarHidden(window->isFullScreen())
{
    connect(tabs, &MyTabWidget::currentChanged, this, &WindowModes::onCurrentPageChanged);
}

void WindowModes::enterPageFullScreen()
{
    AbstractWindow *page = tabs->currentPage();
    if (pageFullScreen || !page)
        return;
    pageFullScreen = true;
    fullScreenPage = page;
    // Both must be read while the window is in its former state; after showFullScreen() they would
    // describe the full screen.
    wasMaximized = window->isMaximized();
    geometryBeforeFullScreen = window->saveGeometry();
    desktopKnowsGeometry = window->isVisible();
    tabs->setBarSuppressed(true);
    page->setFullScreenMode(true);
    window->showFullScreen();
    // The page is the context object, so the call is dropped if the page is deleted within the 100
    // ms.
    QTimer::singleShot(100, page, qOverload<>(&QWidget::setFocus));
}

void WindowModes::leavePageFullScreen()
{
    // The flag is cleared first, so a second call does nothing, and a page change set off by the
    // steps below finds no full screen to handle.
    if (!std::exchange(pageFullScreen, false))
        return;
    wasMaximized ? window->showMaximized() : window->showNormal();
    // Otherwise the desktop gives the size back. GNOME on X11 would take ours for the size with the frame, which isn't
    // there again yet, and the window would shrink each time.
    if (!wasMaximized && !desktopKnowsGeometry)
        window->restoreGeometry(geometryBeforeFullScreen);
    tabs->setBarSuppressed(false);
    if (fullScreenPage)
        fullScreenPage->setFullScreenMode(false);
}

// Only a viewer offers the way back, so full screen doesn't pass to any other page.
void WindowModes::onCurrentPageChanged()
{
    AbstractWindow *page = tabs->currentPage();
    if (!pageFullScreen || page == fullScreenPage)
        return;
    // With no page left the cast gives null too, so closing the last tab also ends full screen.
    if (!qobject_cast<AbstractViewWindow *>(page))
        return leavePageFullScreen();
    if (fullScreenPage)
        fullScreenPage->setFullScreenMode(false);
    fullScreenPage = page;
    page->setFullScreenMode(true);
}

// With full2Monitor a window on screen 0 sends the viewer to screen 1 if there is one, and a
// window on another screen sends it to screen 0. Otherwise the viewer stays on the window's
// screen, where an unknown one (-1) counts as 0. The result is null only when there are no
// screens.
static QScreen *screenForViewer(const QWidget *window)
{
    const QList<QScreen *> screens = QGuiApplication::screens();
    const int own = screens.indexOf(window->screen());
    if (ViewSettings::instance()->full2Monitor)
        return screens.value(own == 0 && screens.size() > 1 ? 1 : 0);
    return screens.value(qMax(own, 0));
}

void WindowModes::showOwnFullScreen(AbstractViewWindow *viewer)
{
    viewer->setWindowFlag(Qt::Window);
    // The window manager picks the screen by where the window lies when it turns full screen.
    if (const QScreen *screen = screenForViewer(window))
        viewer->setGeometry(screen->geometry());
    viewer->changeVisibility(true);
    viewer->showFullScreen();
    viewer->setFullScreenMode(true);
    viewer->activateWindow();
}

void WindowModes::leaveOwnFullScreen(AbstractViewWindow *viewer)
{
    viewer->hide();
    viewer->setWindowState(Qt::WindowNoState);
    viewer->changeVisibility(false);
    viewer->setFullScreenMode(false);
    tabs->activatePage(tabs->currentPage());
    window->activateWindow();
}

void WindowModes::toggleTitleBar()
{
    desktopKnowsGeometry = false;
    if (window->isMaximized())
        window->showNormal();
    titleBarHidden = !titleBarHidden;
    window->setWindowFlag(Qt::FramelessWindowHint, titleBarHidden);
    delete moveFilter;
    moveFilter = titleBarHidden ? new MoveEventFilter(tabs->tabBar()) : nullptr;
    pageFullScreen ? window->showFullScreen() : window->showNormal();
}

void WindowModes::toggleOnTop()
{
    desktopKnowsGeometry = false;
    window->setWindowFlags(window->windowFlags() ^ Qt::WindowStaysOnTopHint);
    window->show();
}

QByteArray WindowModes::geometryToKeep() const
{
    return pageFullScreen ? geometryBeforeFullScreen : window->saveGeometry();
}

#include "moc_windowmodes.cpp"
