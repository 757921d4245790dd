#include "viewer/abstractviewwindow.h"

#include "core/appsettings.h"
#include "core/pathparts.h"
#include "core/viewsettings.h"
#include "image/loadparams.h"
#include "items/model/itemdata.h"
#include "items/model/subject.h"
#include "items/templates/templateengine.h"
#include "platform/session.h"
#include "platform/shell.h"
#include "viewer/quickslideshow.h"
#include "viewer/viewclipboard.h"
#include "viewer/viewedits.h"
#include "viewer/viewfilelist.h"
#include "viewer/viewfollower.h"
#include "viewer/viewfullscreen.h"
#include "viewer/viewmenustate.h"
#include "viewer/viewoverlays.h"
#include "viewer/viewsaver.h"
#include "viewer/viewstatusbar.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "widgets/commands/contextmenumanager.h"
#include "widgets/commands/mainmenu.h"
#include "widgets/screenreader.h"

#include <QFileIconProvider>
#include <QMenuBar>
#include <QStatusBar>
#include <QToolBar>

static const int iconSide = 16;

MyBitmapView *AbstractViewWindow::bitmapView() const
{
    return host->bitmapView();
}

bool AbstractViewWindow::open(const QString &file, ItemModel *source)
{
    return canLeaveImage() && fileList->open(file, source);
}

bool AbstractViewWindow::openLoaded(
    const QString &file, const Bitmap &bitmap, const ZovFileInfo &info, ItemModel *source)
{
    return canLeaveImage() && fileList->openLoaded(file, bitmap, info, source);
}

bool AbstractViewWindow::openBitmap(const QString &name, const Bitmap &bitmap)
{
    return canLeaveImage() && fileList->openBitmap(name, bitmap);
}

bool AbstractViewWindow::canLeaveImage()
{
    return imageSaver->canLeaveImage();
}

// An open tool goes with the window, and what the user has typed or drawn with it must not.
bool AbstractViewWindow::canClose(bool hasAnswered)
{
    if (!imageSaver->isBusy())
        imageEdits->settleTool();
    return imageSaver->canLeaveImage(hasAnswered);
}

bool AbstractViewWindow::save()
{
    return imageSaver->save();
}

bool AbstractViewWindow::isEmpty() const
{
    return !host->hasVisibleContent() && !host->isLoading();
}

bool AbstractViewWindow::isModified() const
{
    return imageEdits->isModified();
}

bool AbstractViewWindow::isFullScreenMode() const
{
    return fullScreen;
}

ItemData *AbstractViewWindow::currentItem() const
{
    return fileList->currentItem();
}

Subject AbstractViewWindow::subject() const
{
    return Subject(
        currentFilename(), view()->shownPage(), isModified(), bitmapView()->bitmap(), bitmapView()->fileInfo());
}

QString AbstractViewWindow::currentFilename() const
{
    const ItemData *item = currentItem();
    return item ? item->filePath() : host->fileName();
}

QMenuBar *AbstractViewWindow::menuBar() const
{
    // A bar that the window does not use would lie loose in its corner.
    QMenuBar *bar = menu->menuBar();
    if (bar != menuWidget() && bar->parent() == this)
        bar->hide();
    return bar;
}

QList<QToolBar *> AbstractViewWindow::toolBars() const
{
    return menu->toolBars();
}

QIcon AbstractViewWindow::icon() const
{
    if (!host->hasImage())
        return {};
    if (!imageIcon) {
        Bitmap image = bitmapView()->bitmap();
        if (Bitmap best; host->isIconSheetShown()
            && best.load(host->fileName(), LoadParams::forViewer(host->fileName()), nullptr) == ZOV_OK)
            image = best;
        image = Bitmap::createThumbnail(image, iconSide, iconSide, ViewSettings::instance()->adjustZoomDpi);
        imageIcon = QIcon((AppSettings::instance()->forceIccConvert ? image : image.toSrgb()).toPixmap());
    }
    return *imageIcon;
}

QIcon AbstractViewWindow::tabIcon() const
{
    const QString file = currentFilename();
    const QIcon icon = file.isEmpty() ? QIcon() : platform::typeIcon(file, QString(), 16, 16);
    return icon.isNull() && !file.isEmpty() ? QFileIconProvider().icon(QFileIconProvider::File) : icon;
}

QString AbstractViewWindow::title() const
{
    const QString file = currentFilename();
    return file.isEmpty() ? tr("< Empty >") : (isModified() ? "* " : "") + fileNameOfPath(file);
}

QString AbstractViewWindow::tabTitle() const
{
    const ItemData *item = currentItem();
    const QString &titleTemplate = ViewSettings::instance()->titleTemplate;
    if (!item || titleTemplate.isEmpty())
        return title();

    TemplateData data;
    item->fillTemplateData(data);
    data.listIndex = fileList->currentIndex();
    data.listCount = fileList->fileCount();
    if (host->hasImage() && host->fileName() == data.path) {
        data.bitmap = bitmapView()->bitmap().zovBitmap();
        data.loadedImage = &bitmapView()->fileInfo().info;
        data.zoom = host->zoomPercent();
    }
    QString text;
    expandLabelTemplate(titleTemplate, text, data);
    return (isModified() ? "* " : "") + text;
}

void AbstractViewWindow::scheduleUpdate()
{
    updateTimer.start();
}

void AbstractViewWindow::updateMenu()
{
    updateViewCommands(this, clipboard->hasImage());
}

void AbstractViewWindow::refresh()
{
    updateMenu();
    statusTexts->update();
    imageOverlays->update();
    const QString caption = tabTitle();
    QWidget *picture = host;
    while (picture->focusProxy())
        picture = picture->focusProxy();
    setSpokenName(picture, caption);
    emit titleChanged(caption);
}

void AbstractViewWindow::onMenuShow()
{
    if (ItemData *item = currentItem())
        item->loadInfo();
    clipboard->check();
    updateMenu();
}

void AbstractViewWindow::onFileLoaded()
{
    imageSaver->noteLoadedFile();
    imageEdits->reset();
    fileFollower->noteFile(bitmapView()->bitmap());
    onImageChanged();
    fitWindowToImage(false);
}

void AbstractViewWindow::onImageChanged()
{
    imageIcon.reset();
    imageOverlays->updateRegions(); // turned and cut with the picture
    scheduleUpdate();
}

void AbstractViewWindow::onModelReset()
{
    ViewSettings::instance()->audioVolume = host->volume();
    if (isModified())
        return;
    imageEdits->closeTool();
    imageEdits->reset();
    host->clear();
    scheduleUpdate();
}

void AbstractViewWindow::changeVisibility(bool active)
{
    quickSlides->setRunning(false);
    if (active) {
        fileList->updateHiddenFiles();
        fileFollower->scheduleCheck();
        scheduleUpdate();
    } else {
        host->pauseMedia();
    }
    // In full screen the bars are hidden by the mode, which must not count as the user's choice.
    if (!isFullScreenMode())
        AbstractWindow::changeVisibility(active);
}

void AbstractViewWindow::setToolBarsVisible(bool visible)
{
    for (QToolBar *bar : toolBars()) {
        platform::setPanelVisible(bar, visible);
        bar->setProperty("_q_lm_visible", visible);
    }
}

void AbstractViewWindow::showBars(bool fullScreenOn)
{
    // The base class takes every change of a tool bar for the user's wish.
    const bool wanted = toolBarsVisible;
    setToolBarsVisible(wanted && !(fullScreenOn && ViewSettings::instance()->full2HideTB));
    toolBarsVisible = wanted;
    if (menuWidget())
        menuWidget()->setVisible(menuBarVisible && !fullScreenOn);
    statusBar()->setVisible(statusBarVisible && !fullScreenOn);
}

void AbstractViewWindow::setFullScreenMode(bool on)
{
    if (on == isFullScreenMode())
        return;
    if (on) {
        for (QToolBar *bar : toolBars())
            disconnect(bar, &QToolBar::visibilityChanged, this, &AbstractViewWindow::onToolBarVisibilityChanged);
        fullScreen = new ViewFullScreen(this);
    } else {
        fullScreen->leave();
        std::exchange(fullScreen, nullptr)->deleteLater();
    }
    showBars(on);
    host->setFocus();
    scheduleUpdate();
}

QMenu *AbstractViewWindow::createPopupMenu()
{
    QMenu *popup = AbstractWindow::createPopupMenu();
    if (!popup)
        popup = new QMenu(this);
    popup->addSeparator();
    popup->addAction(tr("Customize toolbar..."), this, &AbstractViewWindow::onCustomizeToolbar);
    return popup;
}

void AbstractViewWindow::closeEvent(QCloseEvent *event)
{
    if (isFullScreenMode()) {
        event->ignore();
        emit showFullscreenRequested();
        return;
    }
    event->setAccepted(canClose());
    storeViewState();
    ViewSettings::instance()->audioVolume = host->volume();
    ViewSettings::instance()->useAlpha = host->channelMode() != 1;
    AppSettings::instance()->settings().setValue("Viewer/state", saveState());
}

void AbstractViewWindow::onEscKey()
{
    const AppSettings *settings = AppSettings::instance();
    const bool escapeCloses = settings->escKeyMode2 & 2;
    if (imageEdits->tool()) {
        imageEdits->closeTool();
    } else if (!bitmapView()->selectionRect().isEmpty()) {
        onSelectNone();
    } else if (isFullScreenMode()) {
        const bool quits = escapeCloses && settings->lastTab && settings->startedWithFile;
        const QPointer<AbstractViewWindow> alive = this;
        emit showFullscreenRequested();
        if (alive && quits && !isFullScreenMode())
            emit quitRequested();
    } else if (escapeCloses) {
        closeView();
    }
}

void AbstractViewWindow::onArrowKey(int keyMode, bool forward)
{
    const int turnsPages = 3;
    if (keyMode == turnsPages)
        turnPage(forward ? &MyBitmapView::nextPage : &MyBitmapView::previousPage, forward);
    else
        fileList->goTo(forward ? ItemSelectionModel::NextFile : ItemSelectionModel::PreviousFile);
}

// Another page replaces an edited one just as another file does.
void AbstractViewWindow::turnPage(void (MyBitmapView::*step)(), bool forward)
{
    MyBitmapView *view = bitmapView();
    if (!host->ensureFullImage())
        return;
    const int page = view->currentPage();
    const bool atEnd = forward ? page >= view->pageCount() - 1 : page == 0;
    if ((atEnd && !view->hasAnimation()) || !canLeaveImage())
        return;
    imageEdits->cancelTool();
    (view->*step)();
    if (view->currentPage() != page)
        imageEdits->reset();
}

void AbstractViewWindow::onContextMenu(const QPoint &position)
{
    onMenuShow();
    QMenu *popup = menu->createMenu(ContextMenuManager::instance()->actionNames(ContextMenuManager::ViewerMenu));
    popup->setAttribute(Qt::WA_DeleteOnClose);
    popup->popup(position);
}

void AbstractViewWindow::runMouseAction(int mode)
{
    enum { ToggleFullScreen, Browse, BrowserFullScreenViewer, BrowserViewerFullScreen };
    const bool wasFullScreen = isFullScreenMode();
    const bool noFile = currentFilename().isEmpty();
    const QString path = noFile ? AppSettings::instance()->startFolder() : currentFilename();
    if (path.isEmpty() || (noFile && mode != Browse) || mode < ToggleFullScreen || mode > BrowserViewerFullScreen)
        return;

    // Taken now: the browser's viewer is empty once it has left full screen.
    const bool opensTab = mode == BrowserFullScreenViewer && wasFullScreen && fileList->isShared();
    const bool handsOver = opensTab && host->ensureFullImage() && imageEdits->isPristine();
    const Bitmap image = handsOver ? bitmapView()->bitmap() : Bitmap();
    const ZovFileInfo info = handsOver ? bitmapView()->fileInfo() : ZovFileInfo();

    const QPointer<AbstractViewWindow> alive = this;
    if (wasFullScreen || mode == ToggleFullScreen || mode == BrowserViewerFullScreen)
        emit showFullscreenRequested();
    if (!alive || isFullScreenMode() || mode == ToggleFullScreen)
        return;
    if (handsOver)
        emit openRequested(path, image, info);
    else if (opensTab)
        emit openRequested(path, false);
    else if (mode == Browse || (mode == BrowserViewerFullScreen) == wasFullScreen)
        emit browseRequested(path);
}

#include "moc_abstractviewwindow.cpp"
