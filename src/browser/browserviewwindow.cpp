/*
 * Puts the browser's current picture into a full-screen view that works on the browser's own
 * selection model. Entering shares that model, takes over the preview's bitmap if it will do, and
 * clears the preview; leaving lets go of the model and selects the file again in the browser. Both
 * ways run through setFullScreenMode(), which ignores a request for the state it is already in.
 * The browser is held by a QPointer, so it may be gone at any step.
 */
#include "browser/browserviewwindow.h"

#include "browser/browserwindow.h"
#include "core/pathparts.h"
#include "core/viewsettings.h"
#include "items/model/itemmodel.h"
#include "viewer/quickslideshow.h"
#include "viewer/viewedits.h"
#include "viewer/viewfilelist.h"
#include "views/filelist/mythumbview.h"
#include "views/folders/recentfilesmenu.h"
#include "views/info/previewinfo.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"

BrowserViewWindow::BrowserViewWindow(QWidget *parent, MainMenu *globalMenu)
    : AbstractViewWindow(parent, globalMenu)
{
    storesFit = menuBarVisible = statusBarVisible = false;
    toolBarsVisible = true;
    showBars(true);
}

BrowserViewWindow::~BrowserViewWindow()
{
    // In full-screen mode the pane has been given view(), so it must let go of it before this
    // window is destroyed.
    if (browser && isFullScreenMode())
        browser->previewInfo()->setDetachedView(nullptr);
}

void BrowserViewWindow::setBrowserWindow(BrowserWindow *window)
{
    browser = window;
}

void BrowserViewWindow::onBrowse()
{
    onEscKey();
}

void BrowserViewWindow::setFullScreenMode(bool on)
{
    if (on && !isFullScreenMode())
        enterFullScreen();
    else if (!on && isFullScreenMode())
        leaveFullScreen();
}

void BrowserViewWindow::enterFullScreen()
{
    AbstractViewWindow::setFullScreenMode(true);
    if (!browser)
        return;
    files()->share(browser->thumbView()->selectionModel());
    // leaveFullScreen() undoes this with disconnect(this), so that the browser's model no longer
    // reaches this window.
    connect(files()->model(), &ItemModel::modelReset, this, &BrowserViewWindow::onModelReset);
    loadViewForFullscreen();
}

// What the browser's preview has decoded already is not decoded again.
void BrowserViewWindow::loadViewForFullscreen()
{
    PreviewInfo *pane = browser->previewInfo();
    MyView *preview = pane->view();
    const QString file = files()->selection()->currentFilePath();
    if (preview->isMediaShown())
        ViewSettings::instance()->audioVolume = preview->volume();
    view()->setVolume(ViewSettings::instance()->audioVolume);

    const MyBitmapView *decoded = preview->bitmapView();
    // The bitmap is taken over only if it is this very file, completely loaded, at full size and
    // on page 0.
    if (decoded->fileName() == file && !preview->isLoading() && decoded->hasImage() && !decoded->isReduced()
        && decoded->currentPage() == 0 && !preview->isIconFormat())
        view()->setBitmap(file, decoded->bitmap(), decoded->fileInfo());
    files()->showCurrentRow();
    preview->clear();
    pane->setDetachedView(view());

    if (QDir::isAbsolutePath(file))
        RecentFilesMenu::instance()->add(file);
    files()->readAhead(ItemSelectionModel::NextFile);
}

void BrowserViewWindow::leaveFullScreen()
{
    const bool keepsImage = !canLeaveImage() && view()->hasImage();
    // There is no staying here, so the edits move to a tab.
    if (keepsImage)
        QTimer::singleShot(0, this, [this, name = fileNameOfPath(currentFilename()), image = bitmapView()->bitmap()] {
            emit openRequested(name, image, ZovFileInfo());
        });

    ViewSettings::instance()->fullscreenFit = view()->fitMode();
    slideShow()->setRunning(false);
    edits()->closeTool();
    edits()->reset();
    AbstractViewWindow::setFullScreenMode(false);

    const QPointer<ItemSelectionModel> selection = files()->selection();
    if (selection)
        files()->model()->disconnect(this);
    files()->share(nullptr);
    onModelReset();
    if (browser)
        browser->previewInfo()->setDetachedView(nullptr);

    // Chosen anew, so that the browser scrolls to it and its preview takes it over.
    if (selection && selection->currentItem()) {
        // Copied before clear(), after which there is no current item to ask.
        const QString file = selection->currentFilePath();
        selection->clear();
        selection->selectFilename(file);
    }
}

#include "moc_browserviewwindow.cpp"
