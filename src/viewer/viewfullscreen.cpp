#include "viewer/viewfullscreen.h"

#include "core/viewsettings.h"
#include "viewer/abstractviewwindow.h"
#include "viewer/quickslideshow.h"
#include "viewer/viewedits.h"
#include "viewer/viewfilelist.h"
#include "viewer/viewoverlays.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "views/picture/playbar.h"
#include "views/picture/viewappearance.h"
#include "views/picture/viewautohidepanel.h"

#include <QToolBar>
#include <QWindow>

ViewFullScreen::ViewFullScreen(AbstractViewWindow *window)
    : QObject(window)
    , window(window)
    , savedHostFit(window->view()->fitMode())
    , savedFit(window->bitmapView()->fitMode())
    , savedZoom(window->view()->zoomPercent() * 100)
    , infoWasShown(window->bitmapView()->isInfoVisible())
{
    const ViewSettings *settings = ViewSettings::instance();
    window->view()->setFit(
        settings->defaultFullscreenFit != -1 ? settings->defaultFullscreenFit : settings->fullscreenFit);
    applyScreenSettings(window->view(), *settings, true);
    if (settings->usePlaybar)
        createPlayBar();
    if (settings->infoOnlyFullscreen && settings->useInfo)
        window->overlays()->setInfoVisible(true);

    window->bitmapView()->installEventFilter(this);
    if (QWindow *handle = window->window()->windowHandle())
        handle->installEventFilter(this);
    if (!settings->full2HideTB) {
        window->toolBars().first()->setMouseTracking(true);
        window->toolBars().first()->installEventFilter(this);
    }
}

void ViewFullScreen::leave()
{
    const ViewSettings *settings = ViewSettings::instance();
    window->bitmapView()->removeEventFilter(this);
    if (QWindow *handle = window->window()->windowHandle())
        handle->removeEventFilter(this);
    window->toolBars().first()->removeEventFilter(this);
    closePanels();
    if (playBar) {
        playBar->hideBar(false);
        playBar->deleteLater();
    }
    applyScreenSettings(window->view(), *settings, false);
    const bool infoStays = window->bitmapView()->isInfoVisible() && !settings->infoOnlyFullscreen;
    window->overlays()->setInfoVisible(infoStays || infoWasShown);

    // A zoom made by hand belongs to this image; the fit mode holds for the next ones.
    window->view()->setFit(savedHostFit);
    if (savedFit == MyBitmapView::NoFit)
        window->view()->setZoom(savedZoom);
}

void ViewFullScreen::closePanels()
{
    if (sidePanels)
        sidePanels->closePanels();
}

void ViewFullScreen::createPlayBar()
{
    playBar = new PlayBar(window->view());
    connect(playBar, &PlayBar::previousPressed, window, &AbstractViewWindow::onFilePrevious);
    connect(playBar, &PlayBar::nextPressed, window, &AbstractViewWindow::onFileNext);
    connect(playBar, &PlayBar::playPressed, window, &AbstractViewWindow::onQuickSlide);
    connect(playBar, &PlayBar::stopPressed, window, &AbstractViewWindow::onQuickSlide);
    connect(window->slideShow(), &QuickSlideShow::runningChanged, playBar,
        [bar = playBar](bool running) { running ? bar->play() : bar->stop(); });
    if (window->slideShow()->isRunning())
        playBar->play();
    playBar->showBar(true);
}

ViewAutoHidePanel *ViewFullScreen::panels()
{
    window->files()->completeList();
    if (sidePanels)
        return sidePanels;
    sidePanels = new ViewAutoHidePanel(window, window->view());
    sidePanels->setParent(this);
    connect(sidePanels, &ViewAutoHidePanel::fileChosen, this,
        [this](const QString &file) { window->files()->selection()->selectFilename(file); });
    connect(window, &AbstractWindow::titleChanged, this, [this] { sidePanels->followFile(window->currentFilename()); });
    return sidePanels;
}

bool ViewFullScreen::eventFilter(QObject *watched, QEvent *event)
{
    const bool onImage = watched == window->bitmapView();
    if (event->type() == QEvent::MouseMove) {
        const auto *mouse = static_cast<QMouseEvent *>(event);
        const QPoint position = window->mapFromGlobal(mouse->globalPos());
        if (onImage && playBar) {
            playBar->raise();
            playBar->showBar(true);
        }
        if (mouse->buttons() || !window->files()->selection())
            return false;
        // With a fractional scale the screen's last column may lie beyond every widget.
        if (onImage || (watched->isWindowType() && position.x() >= window->width()))
            onMouseOverImage(position);
        else if (watched->isWidgetType() && position.y() == 0)
            showStrip();
    } else if (onImage && playBar && (event->type() == QEvent::Move || event->type() == QEvent::Resize)) {
        playBar->hideBar(false);
    }
    return false;
}

void ViewFullScreen::onMouseOverImage(const QPoint &position)
{
    const ViewSettings *settings = ViewSettings::instance();
    if (settings->fullFloatView && settings->full2HideTB && !window->edits()->tool() && position.y() == 0)
        showStrip();
    else if (settings->fullFloatView && position.x() >= window->width() - 1)
        panels()->openInfoPanel(window->files()->model(), window->files()->selection());
    else if (sidePanels)
        sidePanels->hide();
}

void ViewFullScreen::showStrip()
{
    const ViewFileList *files = window->files();
    panels()->openThumbPanel(
        files->model(), files->isShared() ? nullptr : files->selection(), window->currentFilename());
}

#include "moc_viewfullscreen.cpp"
