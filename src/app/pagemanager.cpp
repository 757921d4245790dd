/*
 * Turns requests from the tab bar, the recent files and the pages into tabs that are opened,
 * selected or closed. A path goes through open(), which sends archives to the browser and the rest
 * to openInViewer(), where a viewer is selected, reused or made. The browser is at most one tab;
 * its full-screen viewer is a window outside the tabs, and leaving it can be refused because of an
 * edited image. Requests to close a page pass through closeSoon() to closePage(), which also
 * decides what the user sees next.
 */
#include "app/pagemanager.h"

#include "app/convertwindow.h"
#include "app/pagetabs.h"
#include "app/windowmodes.h"
#include "browser/browserviewwindow.h"
#include "browser/browserwindow.h"
#include "core/appsettings.h"
#include "core/filetypemanager.h"
#include "core/pathparts.h"
#include "core/viewsettings.h"
#include "disk/archive/archivereader.h"
#include "items/model/itemmodel.h"
#include "platform/trace.h"
#include "platform/volumes.h"
#include "tools/convert/window/dlgconvert.h"
#include "viewer/baseviewwindow.h"
#include "viewer/viewedits.h"
#include "viewer/viewfilelist.h"
#include "views/filelist/mythumbview.h"
#include "views/folders/recentfilesmenu.h"
#include "widgets/commands/mainmenu.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"
#include "widgets/opendialogs.h"
#include "widgets/tabs/mytabbar.h"

#include <QScopedValueRollback>

// Esc may end the program only while it shows what it was started for.
static void forgetStartFile()
{
    AppSettings::instance()->startedWithFile = false;
}

PageManager::PageManager(QWidget *window, PageTabs *tabs, WindowModes *modes, MainMenu *globalMenu)
    : QObject(window)
    , window(window)
    , tabs(tabs)
    , modes(modes)
    , globalMenu(globalMenu)
{
    connectTabBar();
    connect(RecentFilesMenu::instance(), &RecentFilesMenu::open, this, [this](const QString &path) { open(path); });
}

BrowserWindow *PageManager::browser() const
{
    return browserPage;
}

BrowserViewWindow *PageManager::browserViewer() const
{
    return fullScreenViewer;
}

// Queued where the tab bar is still handling the mouse, and the answer changes its tabs.
void PageManager::connectTabBar()
{
    const MyTabBar *bar = tabs->tabBar();
    // The index is turned into a page at once, because tabs may move before the postponed close
    // runs. closeSoon() does the waiting, so this connection needn't be queued.
    connect(bar, &QTabBar::tabCloseRequested, this, [this](int index) { closeSoon(tabs->page(index)); });
    connect(bar, &MyTabBar::otherTabsCloseRequested, this, &PageManager::closeOtherTabs);
    connect(bar, &MyTabBar::tabDoubleClicked, this, &PageManager::onTabDoubleClicked, Qt::QueuedConnection);
    connect(bar, &MyTabBar::tabCopyRequested, this, &PageManager::duplicateTab, Qt::QueuedConnection);
    connect(bar, &MyTabBar::openRequested, this, &PageManager::onTabOpenRequested, Qt::QueuedConnection);
}

void PageManager::connectPage(AbstractWindow *page)
{
    connect(page, &AbstractWindow::closeRequested, this, &PageManager::closeSoon);
    // Queued, so that the page has returned from its own code before the window starts to close.
    connect(page, &AbstractWindow::quitRequested, window, &QWidget::close, Qt::QueuedConnection);
}

void PageManager::connectBrowser()
{
    using Browser = BrowserWindow;
    using Path = const QString &;
    using Image = const Bitmap &;
    using Info = const ZovFileInfo &;
    connectPage(browserPage);
    connect(browserPage, qOverload<Path, bool>(&Browser::openNewTab), this, &PageManager::open, Qt::QueuedConnection);
    // Direct, unlike the plain path above: the image, its info and the bare model pointer are used
    // while the sender is still inside its call.
    connect(browserPage, qOverload<Path, Image, Info, const ItemModel *, bool>(&Browser::openNewTab), this,
        &PageManager::openInViewer);
    connect(browserPage, qOverload<Path, Image, Info, bool>(&Browser::openNewTab), this,
        [this](Path path, Image image, Info info, bool newTab) { openInViewer(path, image, info, nullptr, newTab); });
    connect(browserPage, qOverload<Path, const ItemModel *, bool>(&Browser::openNewTab), this,
        [this](Path path, const ItemModel *model, bool newTab) { openInViewer(path, {}, {}, model, newTab); });
    connect(browserPage, qOverload<Path, Image>(&Browser::openNewTab), this, &PageManager::openBitmap);
    connect(browserPage, &Browser::emptyRequested, this, &PageManager::openEmpty);
    connect(browserPage, &Browser::showFullscreenRequested, this, &PageManager::toggleBrowserFullScreen);
    // A child of the browser, so the watching ends with that page and a later browser gets its own
    // watcher.
    connect(new platform::VolumeWatcher(browserPage), &platform::VolumeWatcher::changed, browserPage,
        &Browser::checkDrives);
}

void PageManager::connectViewer(AbstractViewWindow *viewer)
{
    using Viewer = AbstractViewWindow;
    using Path = const QString &;
    connectPage(viewer);
    // The signal doesn't name its sender, and the handler must tell the full-screen viewer from
    // one in a tab.
    connect(viewer, &Viewer::showFullscreenRequested, this, [this, viewer] { onViewerFullscreenRequested(viewer); });
    connect(
        viewer, &Viewer::browseRequested, this, [this](Path path) { browse(path); }, Qt::QueuedConnection);
    connect(viewer, qOverload<Path, bool>(&Viewer::openRequested), this, &PageManager::open, Qt::QueuedConnection);
    connect(viewer, qOverload<const QStringList &, int>(&Viewer::openRequested), this, &PageManager::openFiles,
        Qt::QueuedConnection);
    connect(viewer, qOverload<Path, const Bitmap &, const ZovFileInfo &>(&Viewer::openRequested), this,
        [this](Path path, const Bitmap &bitmap, const ZovFileInfo &info) {
            openInViewer(path, bitmap, info, nullptr, false);
        });
    connect(viewer, &Viewer::emptyRequested, this, &PageManager::openEmpty);
    // The browser is looked up at each change, since it may be closed or made anew during the life
    // of this viewer.
    connect(viewer, &Viewer::fileChanged, this, [this](Path path) {
        if (browserPage)
            browserPage->fileHasChanged(path);
    });
    // Sent before addViewer() has inserted the viewer, and for the full-screen viewer too, so a
    // receiver can't count on finding it among the tabs.
    emit viewerCreated(viewer);
}

void PageManager::addToolPage(AbstractWindow *page)
{
    connectPage(page);
    tabs->insertPage(tabs->count(), page, MyTabBar::Closable);
}

// The new viewer is inserted before the empty ones are closed, so the number of tabs doesn't fall
// to zero in between.
BaseViewWindow *PageManager::addViewer()
{
    auto *viewer = new BaseViewWindow(nullptr, globalMenu);
    connectViewer(viewer);
    tabs->insertPage(tabs->count(), viewer, MyTabBar::Closable | MyTabBar::AcceptsDrops | MyTabBar::Duplicable);
    platform::trace("==> %d \n", tabs->width());
    closeOtherEmptyViewers(viewer);
    return viewer;
}

void PageManager::closeOtherEmptyViewers(const BaseViewWindow *keep)
{
    for (BaseViewWindow *viewer : tabs->viewers()) {
        // One whose file is still being decoded shows nothing yet either.
        if (viewer != keep && viewer->isEmpty() && viewer->currentFilename().isEmpty())
            tabs->closeTab(viewer);
    }
}

// Null means that a new tab may be made. With maxViewTab at 3, two viewers give null, and three
// give the last of them. The check for an empty list comes first because last() needs an element,
// even when the limit is 0.
BaseViewWindow *PageManager::viewerToReuse() const
{
    const QList<BaseViewWindow *> viewers = tabs->viewers();
    return viewers.isEmpty() || viewers.size() < ViewSettings::instance()->maxViewTab ? nullptr : viewers.last();
}

BaseViewWindow *PageManager::selectViewerOf(const QString &path)
{
    // With multipleView on, the same file may stand in several tabs, so no search is made and the
    // caller goes on to open it.
    BaseViewWindow *viewer = ViewSettings::instance()->multipleView ? nullptr : tabs->findViewerOf(path);
    if (viewer)
        tabs->setCurrentWidget(viewer);
    return viewer;
}

void PageManager::open(const QString &path, bool newTab)
{
    // The disk is asked only about names that look like archives. A folder that bears such a name
    // isn't a file and goes on to the viewer.
    const bool isArchive = FileTypeManager::instance()->is(path, FileTypeManager::Archive)
        && askForFacts(path).value_or(platform::FileFacts()).isFile;
    // The slash makes the archive a place to browse: "D:/a.zip" becomes "D:/a.zip/".
    if (isArchive && isArchiveSupportAvailable())
        return browse(path + '/');
    openInViewer(path, {}, {}, nullptr, newTab);
}

void PageManager::openInViewer(
    const QString &path, const Bitmap &bitmap, const ZovFileInfo &info, const ItemModel *model, bool newTab)
{
    // The arguments may be those of the full-screen viewer, which forgets them when it is left.
    const QString file = path;
    const Bitmap image = bitmap;
    const ZovFileInfo imageInfo = info;
    // Done before anything else changes, so a user who stays with his edited image finds tabs and
    // origins as they were.
    if (!leaveBrowserFullScreen())
        return;
    forgetStartFile();
    // The browser's place counts as the origin only if the file is in its list now. Otherwise
    // openedFrom stays empty, and fileToReturnTo() can match by folder alone.
    const bool isListed = browserPage && browserPage->thumbView()->model()->findRow(file) >= 0;
    const QString openedFrom = isListed ? browserPage->currentFilename() : QString();
    // Read before a tab is selected or added below, as either changes the current page.
    const bool leadsToBrowser = browserPage && tabs->currentWidget() == browserPage;
    const QStringList selectedBefore = browserPage ? browserPage->thumbView()->selectedItemPaths() : QStringList();
    // Just the latest viewer in a chain leads back. When the browser opens A, A gets the flag;
    // when B is then opened from A, A loses it and B gets none, because the current page was A.
    if (auto *former = qobject_cast<BaseViewWindow *>(tabs->currentWidget()))
        former->leadsToBrowser = false;
    const auto noteOrigin = [&](BaseViewWindow *viewer) {
        viewer->selectedBefore = selectedBefore;
        viewer->openedFrom = openedFrom;
        viewer->leadsToBrowser = leadsToBrowser;
    };
    // The file is not loaded again here; the viewer only learns its new origin.
    if (BaseViewWindow *viewer = selectViewerOf(file))
        return noteOrigin(viewer);

    // Guarded, because the viewer may be deleted while it opens the file. closePage() then gets
    // null, finds no such tab and returns.
    QPointer<BaseViewWindow> viewer = newTab ? nullptr : viewerToReuse();
    const bool reused = viewer;
    if (reused) {
        tabs->setCurrentWidget(viewer);
        closeOtherEmptyViewers(viewer);
    } else {
        viewer = addViewer();
    }
    noteOrigin(viewer);
    auto *source = const_cast<ItemModel *>(model);
    // A null image means that only the path is known, and the viewer has to load the file itself.
    const bool opened
        = image.isNull() ? viewer->open(file, source) : viewer->openLoaded(file, image, imageInfo, source);
    // The only tab stays, so that the user can page on to the next file.
    if (!opened && !reused && tabs->count() > 1)
        closePage(viewer);
}

// The list must not be empty, because its first file is the one shown. The model lives on the
// stack, so the viewer has to take what it needs from it before openInViewer() returns.
void PageManager::openAsList(const QStringList &files, bool newTab)
{
    ItemModel model;
    model.setFileList(files, QString());
    openInViewer(files.first(), {}, {}, &model, newTab);
}

void PageManager::openFiles(const QStringList &files)
{
    // A user who declines many tabs still gets his files, as one list in one viewer. A single file
    // is never asked about, and an empty list does nothing.
    if (files.size() > 1 && (AppSettings::instance()->singleView || !mayOpenTabs(window, files.size())))
        return openAsList(files, true);
    // Each file asks for a new tab, or else, with maxViewTab at 1, each would replace the one
    // before it.
    for (const QString &file : files)
        open(file, true);
}

void PageManager::openBitmap(const QString &name, const Bitmap &bitmap)
{
    leaveBrowserFullScreen();
    forgetStartFile();
    // A bitmap always gets a new viewer. If it can't be shown, the viewer goes again, unless it is
    // the only tab.
    const QPointer<BaseViewWindow> viewer = addViewer();
    if (!viewer->openBitmap(name, bitmap) && tabs->count() > 1)
        closePage(viewer);
}

// addViewer() closes the other empty viewers, so repeated requests don't pile up empty tabs.
void PageManager::openEmpty()
{
    leaveBrowserFullScreen();
    addViewer()->open(QString(), nullptr);
}

void PageManager::onTabOpenRequested(int index, const QStringList &files)
{
    if (files.isEmpty())
        return;
    // A negative index means no particular tab. One file may then reuse a viewer, but with
    // singleView on it goes through openFiles(), which asks for a new tab.
    if (index < 0) {
        files.size() == 1 && !AppSettings::instance()->singleView ? open(files.first()) : openFiles(files);
        return;
    }
    // On a viewer's tab the first file replaces what it shows, and further files are ignored. Tabs
    // of other pages ignore the request.
    if (auto *viewer = qobject_cast<BaseViewWindow *>(tabs->widget(index)))
        viewer->open(files.first(), nullptr);
}

void PageManager::duplicateTab(int index)
{
    const auto *viewer = qobject_cast<AbstractViewWindow *>(tabs->widget(index));
    // A viewer to reuse means that the limit of tabs is reached, so no copy is made.
    if (!viewer || viewerToReuse())
        return;
    // Keeps this opening out of the recent files; the former value comes back when the function
    // returns.
    const QScopedValueRollback<bool> unrecorded(RecentFilesMenu::instance()->enabled, false);
    open(viewer->currentFilename(), true);
}

void PageManager::onTabDoubleClicked(int index)
{
    if (AppSettings::instance()->tabDoubleClick == 1)
        closePage(tabs->page(index));
    else if (AppSettings::instance()->tabDoubleClick == 2)
        duplicateTab(index);
}

// Does nothing when a browser exists, so folder and layout count only at its making. The state is
// restored after browserCreated, so that receivers are already connected when the restoring
// starts.
void PageManager::startBrowser(const QString &folder, int layout)
{
    if (browserPage)
        return;
    platform::trace("LUMORA SIZE %d %d \n", window->width(), window->height());
    browserPage = new BrowserWindow(nullptr, globalMenu);
    connectBrowser();
    tabs->insertPage(0, browserPage, MyTabBar::Closable);
    // The full-screen viewer outlives a closed browser and has to be joined to the new one.
    if (fullScreenViewer)
        fullScreenViewer->setBrowserWindow(browserPage);
    emit browserCreated(browserPage);
    browserPage->restoreSavedState();
    platform::trace("LUMORA SIZE ok %d %d \n", window->width(), window->height());
    browserPage->restoreTabState(AppSettings::instance()->settings(), folder, layout);
}

void PageManager::showBrowser(int layout)
{
    leaveBrowserFullScreen();
    forgetStartFile();
    startBrowser(QString(), layout);
    tabs->setCurrentWidget(browserPage);
}

// Nothing is stored after an archive, nor once the recent folders were purged.
QString PageManager::lastFolder()
{
    const QString last = AppSettings::instance()->settings().value("Start/PathBrowser").toString();
    return last.isEmpty() ? AppSettings::instance()->startFolder() : last;
}

void PageManager::browse(const QString &path, int layout)
{
    // Settled before showBrowser(), because a browser made there restores its state, and that must
    // not influence which folder is meant.
    const QString target = path.isEmpty() ? lastFolder() : path;
    showBrowser(layout);
    browserPage->setFilename(target);
}

void PageManager::browseFiles(const QStringList &files, int layout)
{
    if (files.isEmpty())
        return browse(QString(), layout);
    showBrowser(layout);
    browserPage->showFileList(files);
}

void PageManager::createBrowserViewer()
{
    fullScreenViewer = new BrowserViewWindow(nullptr, globalMenu);
    // With Qt::Window it stays a window of its own although the tabs own it. It is no tab, which
    // is why closePage() treats it apart.
    fullScreenViewer->setParent(tabs, Qt::Window);
    fullScreenViewer->setBrowserWindow(browserPage);
    // The main window's keys don't reach into another window.
    fullScreenViewer->addActions(globalMenu->actions().values());
    connectViewer(fullScreenViewer);
}

bool PageManager::isBrowserFullScreen() const
{
    // The viewer is kept after its first use, so its existence says nothing; being shown is what
    // counts as full screen.
    return fullScreenViewer && !fullScreenViewer->isHidden();
}

// False when the user wants to stay with an edited image.
bool PageManager::leaveBrowserFullScreen()
{
    if (!isBrowserFullScreen())
        return true;
    if (!fullScreenViewer->canClose())
        return false;
    modes->leaveOwnFullScreen(fullScreenViewer);
    if (browserPage)
        browserPage->setFullscreenRequested(false);
    return true;
}

void PageManager::toggleBrowserFullScreen()
{
    forgetStartFile();
    if (isBrowserFullScreen()) {
        leaveBrowserFullScreen();
    } else if (browserPage) {
        if (!fullScreenViewer)
            createBrowserViewer();
        modes->showOwnFullScreen(fullScreenViewer);
        browserPage->setFullscreenRequested(true);
    }
}

void PageManager::onViewerFullscreenRequested(AbstractViewWindow *viewer)
{
    // This viewer has its own window to show or hide. For a viewer in a tab, the main window
    // itself changes its mode.
    if (viewer == fullScreenViewer)
        return toggleBrowserFullScreen();
    forgetStartFile();
    // Holds back painting, so that the steps between the two layouts aren't seen.
    window->setUpdatesEnabled(false);
    modes->isPageFullScreen() ? modes->leavePageFullScreen() : modes->enterPageFullScreen();
    window->setUpdatesEnabled(true);
}

void PageManager::closeSoon(AbstractWindow *page)
{
    // A message may be the page's child, and stand on the stack.
    afterDialogsAndMenus(this, [this, page = QPointer<AbstractWindow>(page)] { closePage(page); });
}

// Only while it still is where the user came from, or in the file's folder: elsewhere, he has selected other files
// since.
QString PageManager::fileToReturnTo(const AbstractWindow *page) const
{
    const auto *viewer = qobject_cast<const BaseViewWindow *>(page);
    const QString place = browserPage ? browserPage->currentFilename() : QString();
    // An empty result means that closing leaves the browser alone. A non-empty one proves that the
    // browser exists and that the page is a BaseViewWindow; closePage() relies on both.
    if (!AppSettings::instance()->sync || !viewer || page != tabs->currentWidget() || place.isEmpty())
        return QString();
    const QString file = viewer->currentFilename();
    if (!QDir::isAbsolutePath(file) || (place != viewer->openedFrom && place != folderOfPath(file)))
        return QString();
    // A copy that he has saved isn't there when that is another folder or a list of results.
    const QStringList shown
        = place == folderOfPath(file) ? QStringList() : QStringList(file) + viewer->files()->savedFrom();
    // Say the browser is in D:/a and the viewer holds D:/b/1.jpg, with D:/a/1.jpg among
    // savedFrom(). The first has no row in the list, so the second is returned. When the browser
    // is in the file's own folder, the list of candidates is empty and the file itself is the
    // answer.
    for (const QString &candidate : shown) {
        if (browserPage->thumbView()->model()->findRow(candidate) >= 0)
            return candidate;
    }
    return file;
}

void PageManager::closePage(AbstractWindow *page)
{
    // Both pointers may be null, so the page is tested before they are compared.
    if (page && page == fullScreenViewer && isBrowserFullScreen())
        return toggleBrowserFullScreen();
    const AppSettings *settings = AppSettings::instance();
    const auto *viewer = qobject_cast<AbstractViewWindow *>(page);
    // Also turns away null and a page that an earlier request has already closed. The only tab
    // stays if it is an empty viewer and lastTab is off, since openEmpty() would just replace it
    // with another.
    if (tabs->indexOf(page) < 0 || (viewer && tabs->count() == 1 && viewer->isEmpty() && !settings->lastTab))
        return;

    // Worked out before the close, because it depends on which tab is current. The same goes for
    // isBrowser below, as browserPage is reset later.
    const QString returnTo = fileToReturnTo(page);
    const auto *closed = qobject_cast<BaseViewWindow *>(page);
    const bool leadsToBrowser = closed && closed->leadsToBrowser;
    const bool isBrowser = page == browserPage;
    if (isBrowser && !leaveBrowserFullScreen())
        return;
    if (isBrowser)
        browserPage->saveState(settings->settings(), false);
    if (page == tabs->currentWidget())
        modes->leavePageFullScreen();
    tabs->closeTab(page);
    // A page still among the tabs has refused to close, so nothing that follows a close may
    // happen.
    if (tabs->indexOf(page) >= 0)
        return;

    // The page itself lives until the event loop deletes it.
    if (isBrowser)
        browserPage = nullptr;
    forgetStartFile();
    if (!returnTo.isEmpty()) {
        // Who has opened several photos together closes one after the other.
        if (leadsToBrowser || tabs->viewers().isEmpty())
            showBrowser(-1);
        // The selection is brought back even when another viewer stays in front, so the browser is
        // already right when the user gets to it.
        browserPage->thumbView()->returnTo(returnTo, closed->selectedBefore);
    }
    // The keyboard goes to the widget that last had it within the page now in front, or to the
    // page itself. Without any tab left, lastTab decides between closing the window and an empty
    // viewer.
    if (QWidget *current = tabs->currentWidget())
        (current->focusWidget() ? current->focusWidget() : current)->setFocus();
    else if (settings->lastTab)
        window->close();
    else
        openEmpty();
}

void PageManager::closeOtherTabs(int keep)
{
    // The page is remembered instead of its index, which shifts as tabs go. Counting down keeps
    // the indexes still to come valid: with the browser at 0 and tab 2 kept, 3 is closed and then
    // 1.
    const QWidget *kept = tabs->widget(keep);
    for (int i = tabs->count() - 1; i >= 0; --i) {
        if (QWidget *page = tabs->widget(i); page != kept && page != browserPage)
            tabs->closeTab(page);
    }
}

bool PageManager::askPagesToClose()
{
    // A viewer in full screen would take the question for the Esc key.
    if (!leaveBrowserFullScreen())
        return false;
    modes->leavePageFullScreen();

    QWidget *const current = tabs->currentWidget();
    for (int i = 0; i < tabs->count(); ++i) {
        // The user sees the picture that the question is about.
        if (auto *viewer = qobject_cast<AbstractViewWindow *>(tabs->widget(i)); viewer && viewer->isModified()) {
            if (tabs->currentIndex() != i) // or else the page might take the keyboard from the question
                tabs->setCurrentIndex(i);
            if (tabs->count() > 1 && !viewer->canClose(true))
                return false;
        }
        // Sent by hand, the event gets the page's answer without hiding the page as
        // QWidget::close() would. It starts out accepted, so a page refuses by ignoring it.
        QCloseEvent question;
        QCoreApplication::sendEvent(tabs->widget(i), &question);
        if (!question.isAccepted())
            return false;
    }
    // Reached only when all have agreed. After a refusal, the page that refused because of its
    // changes stays in front.
    tabs->setCurrentWidget(current);
    return true;
}

void PageManager::storePagesUnasked()
{
    for (AbstractWindow *page : tabs->pages<AbstractWindow>()) {
        const auto *viewer = qobject_cast<const AbstractViewWindow *>(page);
        if (viewer && (viewer->edits()->hasUnsavedWork() || viewer->isFullScreenMode()))
            continue;
        // Its settings are saved directly, and it gets no close event.
        if (const auto *batch = qobject_cast<const ConvertWindow *>(page)) {
            batch->converter()->saveSettings();
            continue;
        }
        // Here the event serves to make the page store its state. The answer isn't looked at, and
        // the page stays open.
        QCloseEvent question;
        QCoreApplication::sendEvent(page, &question);
    }
    const AppSettings *settings = AppSettings::instance();
    if (browserPage)
        browserPage->saveTabState(settings->settings(), settings->purgeRecent);
}

void PageManager::storeBrowser()
{
    if (!browserPage)
        return;
    const AppSettings *settings = AppSettings::instance();
    // closePage() passes false here, while the end of the program passes on the user's choice to
    // purge.
    browserPage->saveState(settings->settings(), settings->purgeRecent);
}

void PageManager::deletePages()
{
    // Goes first, as it holds on to the browser and would otherwise be found among the children of
    // the tabs below. The browser is stored next, while it still exists.
    delete fullScreenViewer;
    storeBrowser();

    // No page is to come to the front on the way.
    const QSignalBlocker silence(tabs->tabBar());
    // Runs from the last tab to the first and ends when widget(-1) gives null. removeTab() doesn't
    // delete a page, so that is done here, after its signals to the tabs are cut.
    while (QWidget *page = tabs->widget(tabs->count() - 1)) {
        page->disconnect(tabs);
        tabs->removeTab(page);
        delete page;
    }
    // Pages that were closed under a dialog may still wait for their turn.
    while (AbstractWindow *closed = tabs->findChild<AbstractWindow *>())
        delete closed;
}

#include "moc_pagemanager.cpp"
