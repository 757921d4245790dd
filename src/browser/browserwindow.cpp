/*
 * Assembles the browser page from a menu, widgets and command objects that find each other through
 * the shared struct parts. Construction runs from menus to widgets to parts, since each stage uses
 * what the one before has put into parts; destruction has its own fixed order. After that the
 * methods mostly pass a call on to the part concerned. What is decided here is what spans several
 * parts: the focus order, the meaning of Escape, a drive that comes or goes, and what is saved on
 * closing.
 */
#include "browser/browserwindow.h"

#include "browser/browsercontextmenus.h"
#include "browser/browserdocks.h"
#include "browser/browserlayout.h"
#include "browser/browsernavigation.h"
#include "browser/browserpreview.h"
#include "browser/browserstate.h"
#include "browser/browserstatusbar.h"
#include "browser/commandstate.h"
#include "browser/filecommands.h"
#include "browser/itemcommands.h"
#include "browser/mylittletoolbar.h"
#include "browser/opencommands.h"
#include "browser/selectiontools.h"
#include "browser/viewcommands.h"
#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "core/viewsettings.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "platform/session.h"
#include "platform/trace.h"
#include "views/filelist/filterbuttonaction.h"
#include "views/filelist/mythumbview.h"
#include "views/filelist/ratingwidget.h"
#include "views/folders/myfolderview.h"
#include "views/folders/toolbarsearch.h"
#include "views/info/previewinfo.h"
#include "widgets/commands/mainmenu.h"
#include "widgets/diskanswer.h"

#include <QDockWidget>
#include <QMenuBar>
#include <QShortcut>
#include <QToolBar>

BrowserWindow::BrowserWindow(QWidget *parent, const MainMenu *globalMenu)
    : AbstractWindow(parent)
{
    platform::trace("\n\n########### BrowserWindow :: BrowserWindow \n\n");
    parts.window = this;
    createMenus(globalMenu);
    createWidgets();
    createParts();
    // After the parts, which give some commands their menus.
    for (QToolBar *bar : toolBars())
        addToolBar(Qt::TopToolBarArea, bar);
    connect(new QShortcut(Qt::Key_Escape, this), &QShortcut::activated, this, &BrowserWindow::onEscKey);

    // Needs parts.preview, so it cannot move above createParts().
    settingsChanged(*ViewSettings::instance());
    orderTabStops();
    // Focus given to the window itself lands in the file list.
    setFocusProxy(parts.files);
    parts.navigation->focusList();
    platform::trace("########### BrowserWindow :: ok create (%d %d)\n", width(), height());
}

BrowserWindow::~BrowserWindow()
{
    // First what listens to the widgets, then what follows the list, and the list at last.
    const QObjectList inOrder = { parts.state, parts.commandState, parts.contextMenus, parts.preview, parts.navigation,
        parts.openCommands, parts.fileCommands, parts.itemCommands, parts.viewCommands, parts.tools, parts.layout,
        parts.docks, parts.info };
    // Fetched while parts.docks still exists, as it is among the objects deleted next. The dock
    // widgets themselves go after the parts.
    const QList<QDockWidget *> docks = parts.docks->all();
    qDeleteAll(inOrder);
    qDeleteAll(docks);
    delete parts.files;
}

void BrowserWindow::createMenus(const MainMenu *globalMenu)
{
    auto *filterButton = new FilterButtonAction(this);
    connect(filterButton, &QAction::triggered, this, &BrowserWindow::onFilter);
    // A local map, empty without a global menu, so adding the filter button leaves the main
    // window's own actions as they are.
    ActionMap inherited = globalMenu ? globalMenu->actions() : ActionMap();
    inherited.insert("cmd_filterButton", filterButton);
    parts.menu = menu = new MainMenu(this, browserCommands, inherited);
    // With the setting on, the bar is still built and menuBar() still returns it; it is just not
    // installed in the window.
    if (!AppSettings::instance()->hideMenuBar)
        setMenuBar(menu->menuBar());
}

void BrowserWindow::createWidgets()
{
    const MyThumbSettings *settings = MyThumbSettings::instance();
    // Takes the menu, so createMenus() must have run.
    parts.toolBar = new MyLittleToolBar(menu, this);
    parts.toolBar->setVisible(settings->smallToolBar);
    parts.files = new MyThumbView(this);

    parts.folders = new MyFolderView(this);
    parts.folders->setShowHiddenFolder(settings->view.showHiddenFiles);
    if (settings->noDrag)
        parts.folders->setDragDropMode(QAbstractItemView::DropOnly);

    parts.info = new PreviewInfo(this, nullptr);
    // The pane follows the list's own model and selection, which is why the list has to be made
    // before it.
    parts.info->setModel(parts.files->model(), parts.files->selectionModel());

    BrowserStatusBar *status = parts.statusBar = new BrowserStatusBar(this);
    setStatusBar(status);
    setStatusBarVisible(settings->statusBar);
    connect(parts.files, &MyThumbView::itemInfo, status, &BrowserStatusBar::setTexts);
    connect(parts.files, &MyThumbView::thumbUpdateStarted, status, &BrowserStatusBar::startProgress);
    connect(parts.files, &MyThumbView::thumbUpdated, status, &BrowserStatusBar::advanceProgress);
    connect(parts.files, &MyThumbView::thumbUpdateFinished, status, &BrowserStatusBar::finishProgress);
}

void BrowserWindow::createParts()
{
    // Each constructor receives parts while it is still being filled. It may use the widgets and
    // the parts made above it, but nothing made below, so a new part belongs after those its
    // constructor needs.
    parts.docks = new BrowserDocks(parts);
    parts.layout = new BrowserLayout(parts);
    parts.navigation = new BrowserNavigation(parts);
    parts.commandState = new CommandState(parts);
    parts.preview = new BrowserPreview(parts);
    parts.contextMenus = new BrowserContextMenus(parts);
    parts.openCommands = new OpenCommands(parts);
    parts.fileCommands = new FileCommands(parts);
    parts.itemCommands = new ItemCommands(parts);
    parts.viewCommands = new ViewCommands(parts);
    parts.tools = new SelectionTools(parts);
    parts.state = new BrowserState(parts);
}

// From left to right and down, as the parts stand at a first start.
void BrowserWindow::orderTabStops()
{
    const QList<QWidget *> stops = { parts.folders, parts.toolBar->pathCombo, parts.toolBar->quickSearch,
        parts.toolBar->ratingWidget, parts.toolBar->thumbSlider, parts.files->currentView() };
    // Links neighbours pair by pair: folders to path box, path box to quick search, and so on,
    // which makes five links for six stops.
    for (int i = 1; i < stops.size(); ++i)
        setTabOrder(stops[i - 1], stops[i]);
}

// Qt would also stop at this window and at the frame of the list. Both hand the focus on to the list, so that
// what comes between would never be reached.
bool BrowserWindow::focusNextPrevChild(bool next)
{
    QWidget *const from = focusWidget() ? focusWidget() : this;
    // The focus chain is a ring, so the walk ends at the latest when it is back at its start;
    // false then tells the caller that no other stop was found.
    for (QWidget *stop = from;;) {
        stop = next ? stop->nextInFocusChain() : stop->previousInFocusChain();
        if (stop == from)
            return false;
        // The ring runs through the whole top-level window, hence the test for descendants.
        // Widgets with a focus proxy are passed over, because they would send the focus elsewhere.
        if (isAncestorOf(stop) && (stop->focusPolicy() & Qt::TabFocus) && !stop->focusProxy() && stop->isEnabled()
            && stop->isVisible()) {
            // The reason tells the widget from which side the focus came.
            stop->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
            return true;
        }
    }
}

QMenuBar *BrowserWindow::menuBar() const
{
    return menu->menuBar();
}

QList<QToolBar *> BrowserWindow::toolBars() const
{
    return menu->toolBars();
}

QString BrowserWindow::tabTitle() const
{
    return parts.navigation->caption();
}

QString BrowserWindow::currentFilename() const
{
    return parts.files->pathname();
}

void BrowserWindow::changeVisibility(bool active)
{
    if (active) {
        platform::trace("BrowserWindow :: changeVisibility()\n");
        // The enabled and checked states of the commands are worked out anew whenever this tab
        // comes to the front; a tab that goes to the back pauses its media instead.
        parts.commandState->update();
    } else {
        parts.info->pauseMedia();
    }
    AbstractWindow::changeVisibility(active);
}

QMenu *BrowserWindow::createPopupMenu()
{
    constexpr int toolBarPage = 3;
    QMenu *popup = QMainWindow::createPopupMenu();
    popup->addSeparator();
    // The entry stays visible but greyed out when the policy has the NoSettings bit.
    popup->addAction(tr("Customize toolbar..."), this, [this] { emit settingsRequested(toolBarPage); })
        ->setEnabled(!(AppSettings::instance()->policy & AppOptions::NoSettings));
    popup->addSeparator();
    // The text names what a click will do: a preview panel that exists is offered for attaching,
    // otherwise detaching is offered. The menu is built afresh for each call, so the text fits the
    // present state.
    popup->addAction(parts.info->previewPanel() ? tr("Attach preview panel") : tr("Detach preview panel"), this,
        &BrowserWindow::onPreviewAsTab);
    return popup;
}

int BrowserWindow::modelMode() const
{
    return parts.files->model()->mode();
}

void BrowserWindow::setFilename(const QString &filename)
{
    parts.state->show(filename);
}

void BrowserWindow::showFileList(const QStringList &paths)
{
    parts.state->showFileList(paths);
}

bool BrowserWindow::startsWithPath(const QString &filename) const
{
    return filename.startsWith(parts.state->location());
}

void BrowserWindow::checkDrives(const QString &changedRoot)
{
    parts.folders->checkDrives();
    ItemModel *model = parts.files->model();
    // Lists that are not a folder, and folders outside the changed root, need no more than the
    // drive check above.
    if (!model->showsFolder() || !model->pathname().startsWith(changedRoot))
        return;
    // The folder that is watched went with its disk. Another one may have come in its place.
    model->stopLoading(true);
    // What comes back with its disk into an empty list is not new, and nobody wants it selected.
    const auto isThere = [folder = model->pathname()] { return QFileInfo(folder).isDir(); };
    // A list with no entry or one counts as empty, and is opened anew if the disk confirms the
    // folder; with two or more, the content is compared instead. No answer in time counts as "not
    // there", so a slow disk leads to the comparison too. The lambda holds its own copy of the
    // path and does not touch the model.
    if (model->allItems().size() <= 1 && askDiskBriefly(isThere).value_or(false))
        model->reopen(model->mode() == ItemModel::SubfoldersMode);
    else
        model->checkContentOfCurrent();
    // Loading was stopped above, so it has to be started again whichever branch was taken.
    model->startLoading();
    parts.folders->setPathname(model->pathname());
}

void BrowserWindow::setFullscreenRequested(bool on)
{
    parts.commandState->setFullscreenRequested(on);
}

void BrowserWindow::init()
{
    // The saved state is read here and not in the constructor, so a caller can choose
    // restoreTabState() in its place.
    restoreSavedState();
}

void BrowserWindow::restoreSavedState()
{
    restoreState(AppSettings::instance()->settings(), false);
}

void BrowserWindow::restoreTabState(QSettings &settings, const QString &startPath, int layout)
{
    parts.state->restoreTab(settings, startPath, layout);
}

void BrowserWindow::restoreState(QSettings &settings, bool fromLayout)
{
    parts.state->restore(settings, fromLayout);
}

void BrowserWindow::settlePanels()
{
    parts.layout->settle();
}

void BrowserWindow::saveTabState(QSettings &settings, bool purge)
{
    parts.state->saveTab(settings, purge);
}

void BrowserWindow::saveState(QSettings &settings, bool purge)
{
    saveTabState(settings, purge);
    // Not in closeEvent: after that, another tab may still refuse to quit.
    constexpr int resetOnExit = 2;
    // The marks are cleared in the catalog after the tab state has been saved, and only for this
    // one value of the setting.
    if (MyThumbSettings::instance()->tagReset == resetOnExit)
        CDB::instance()->clearTagged();
}

void BrowserWindow::saveGeometryState(QSettings &settings)
{
    parts.state->saveGeometry(settings);
}

void BrowserWindow::setToolBarsVisible(bool visible)
{
    for (QToolBar *bar : toolBars()) {
        platform::setPanelVisible(bar, visible);
        bar->setProperty("_q_lm_visible", visible);
    }
    // closeEvent() saves this flag and does not ask the bars, so a bar changed past this method is
    // not noticed there.
    toolBarsVisible = visible;
}

void BrowserWindow::setStatusBarVisible(bool visible)
{
    parts.statusBar->setVisible(visible);
    statusBarVisible = visible;
}

void BrowserWindow::fileHasChanged(const QString &)
{
    parts.info->refreshCurrent();
}

void BrowserWindow::filesRefresh()
{
    parts.files->refresh();
}

void BrowserWindow::settingsChanged(const ViewSettings &settings)
{
    parts.preview->applySettings(settings);
}

void BrowserWindow::settingsChanged(const MyThumbSettings &settings)
{
    parts.viewCommands->applySettings(settings);
    // The preview takes its values from ViewSettings even when the list's settings are what
    // changed, so the current ones are fetched.
    parts.preview->applySettings(*ViewSettings::instance());
}

void BrowserWindow::themeChanged()
{
    parts.files->updateHiddenFiles();
    parts.preview->applySettings(*ViewSettings::instance());
}

void BrowserWindow::thumbnailsMustBeRefreshed(int)
{
    parts.files->refreshAllThumbnails();
}

void BrowserWindow::onEscKey()
{
    constexpr uint closesBrowser = 0x1;
    // One press does one thing, the first that applies: leave the quick search, else stop loading,
    // else close the view. A second press is needed to get from one to the next.
    if (parts.toolBar->quickSearch->hasFocus()) {
        parts.toolBar->quickSearch->clear();
        parts.navigation->focusList();
    } else if (parts.statusBar->isInProgress()) {
        parts.files->model()->stopLoading();
        // Called directly, so the progress display ends here and does not wait for a signal from
        // the list.
        parts.statusBar->finishProgress();
    } else if (AppSettings::instance()->escKeyMode2 & closesBrowser) {
        closeView();
    }
}

void BrowserWindow::closeEvent(QCloseEvent *event)
{
    MyThumbSettings *settings = MyThumbSettings::instance();
    // Comes before anything is stored, while the pane and its picture are still there to be asked
    // about.
    parts.info->checkChanges();
    settings->toolBar = toolBarsVisible;
    settings->statusBar = statusBarVisible;
    saveGeometryState(AppSettings::instance()->settings());
    // Closing is not refused here, whatever checkChanges() did.
    event->accept();
}

void BrowserWindow::wheelEvent(QWheelEvent *event)
{
    // Compares the whole set of keys: Ctrl alone is kept from the base class, but Ctrl+Shift is
    // still passed on.
    if (event->modifiers() != Qt::ControlModifier)
        AbstractWindow::wheelEvent(event);
}

#include "moc_browserwindow.cpp"
