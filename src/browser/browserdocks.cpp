/*
 * Creates the browser's dock panels and fills them on demand. Only the folder tree and the info
 * pane get real content at once; the others hold an empty widget until onVisibilityChanged() finds
 * them truly on screen and fill() builds the panel, or another method needs it earlier. A null
 * member such as favoritesView or summary therefore means that the panel isn't built yet. The
 * three source panes are handled as a group, with bit masks in which bit n belongs to the dock
 * with value n; these masks outlast hiding the group and, through the settings, a restart.
 */
#include "browser/browserdocks.h"

#include "browser/browsernavigation.h"
#include "browser/browserwindow.h"
#include "browser/catalogfilterpanel.h"
#include "browser/emptyhint.h"
#include "core/appsettings.h"
#include "core/knownformats.h"
#include "core/mythumbsettings.h"
#include "items/model/iteminfo.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "items/model/selectionsource.h"
#include "platform/session.h"
#include "platform/trace.h"
#include "views/categories/categorysets.h"
#include "views/categories/categoryview.h"
#include "views/categories/dbfiltermodel.h"
#include "views/categories/infocategoryview.h"
#include "views/filelist/myhistogram.h"
#include "views/filelist/mythumbview.h"
#include "views/folders/bookmarksmanager.h"
#include "views/folders/favoritesview.h"
#include "views/folders/myfolderview.h"
#include "views/info/previewinfo.h"
#include "views/info/summarywidget.h"
#include "views/picture/myview.h"

#include <QDockWidget>

// MyThumbSettings::tagReset
static constexpr int resetAfterOperation = 0;
static constexpr int resetInNewFolder = 1;

// The mask 0x7 stands for exactly these docks, so they must keep the values 0 to 2.
static const BrowserDocks::Dock sourceDocks[]
    = { BrowserDocks::Folders, BrowserDocks::Favorites, BrowserDocks::CatalogFilter };

BrowserDocks::BrowserDocks(const BrowserParts &parts)
    : QObject(parts.window)
    , parts(parts)
{
    // Stored window states find the docks by these names.
    static const struct {
        // The rows must follow the order of the Dock values, because the loop below uses one index
        // for both.
        const char *name, *title;
    } table[DockCount] = {
        { "folderD", QT_TRANSLATE_NOOP("BrowserWindow", "Folders") },
        { "favoriteD", QT_TRANSLATE_NOOP("BrowserWindow", "Favorites") },
        { "categoryD", QT_TRANSLATE_NOOP("BrowserWindow", "Catalog Filter") },
        { "catD", QT_TRANSLATE_NOOP("BrowserWindow", "Categories") },
        { "setsD", QT_TRANSLATE_NOOP("BrowserWindow", "Category Sets") },
        { "prevD", QT_TRANSLATE_NOOP("BrowserWindow", "Info") },
        { "metD", QT_TRANSLATE_NOOP("BrowserWindow", "Metadata") },
        { "histD", QT_TRANSLATE_NOOP("BrowserWindow", "Histogram") },
    };
    QWidget *content[DockCount] = {};
    content[Folders] = parts.folders;
    content[Info] = parts.info;
    for (int i = 0; i < DockCount; ++i) {
        docks[i] = new QDockWidget(BrowserWindow::tr(table[i].title), parts.window);
        docks[i]->setObjectName(table[i].name);
        // A dock without a widget can't be made larger than its title, nor can the tabs beside it.
        docks[i]->setWidget(content[i] ? content[i] : new QWidget);
        connect(docks[i], &QDockWidget::visibilityChanged, this,
            [this, i](bool visible) { onVisibilityChanged(Dock(i), visible); });
    }
    connect(parts.files->model(), &ItemModel::folderChanged, this, &BrowserDocks::onFolderChanged);
    docks[Categories]->setAcceptDrops(true);
    docks[Sets]->setAcceptDrops(true);
}

bool BrowserDocks::isOpen(Dock which) const
{
    return AbstractWindow::isOpen(docks[which]);
}

bool BrowserDocks::isSourcePaneVisible() const
{
    return isOpen(Folders) || isOpen(Favorites) || isOpen(CatalogFilter);
}

void BrowserDocks::toggle(Dock which)
{
    // In a film strip the info pane has left its dock.
    if (!docks[which]->widget())
        return;
    // Whether the dock is open is asked again afterwards: one just opened is also raised, or it
    // could stay behind another tab.
    platform::setPanelVisible(docks[which], !isOpen(which));
    if (isOpen(which))
        docks[which]->raise();
}

void BrowserDocks::setSourcePanesVisible(bool visible)
{
    // The masks are recorded only on the way from visible to hidden; hiding twice would otherwise
    // store zeros and forget the panes. With Folders (0) and the catalog filter (2) open,
    // panelVisibility becomes 1 | 4 = 5.
    if (!visible && isSourcePaneVisible()) {
        panelVisibility = frontPanels = 0;
        for (Dock which : sourceDocks) {
            panelVisibility |= isOpen(which) << which;
            frontPanels |= isOnScreen(which) << which;
        }
    }
    // If none of the three is recorded as open, the folder tree is shown, so that asking for the
    // panes always brings up at least one.
    const int wanted = panelVisibility & 0x7 ? panelVisibility : 1 << Folders;
    for (Dock which : sourceDocks)
        docks[which]->setVisible(visible && wanted & 1 << which);
    // Raising waits until all are shown, since showing a tabbed dock can change which one is in
    // front.
    for (Dock which : sourceDocks) {
        if (visible && frontPanels & 1 << which)
            docks[which]->raise();
    }
}

void BrowserDocks::onVisibilityChanged(Dock which, bool visible)
{
    static const char *const traced[] = { nullptr, "Favorite", "CategoryFilter", "Category" };
    if (which >= Favorites && which <= Categories)
        platform::trace("#### on%sDockVisible (%d)\n", traced[which], visible);
    onScreen[which] = visible;
    // While tabs are rearranged each is "visible" for a moment, so look again when that is over.
    if (visible) {
        // The call runs when control is back in the event loop. By then the dock may be hidden
        // again, so the flag, the widget and its visible region all have to agree.
        QTimer::singleShot(0, this, [this, which] {
            if (onScreen[which] && docks[which]->isVisible() && !docks[which]->visibleRegion().isEmpty())
                fill(which);
        });
    }
}

// Deletes the placeholder before the dock takes the new widget as its child. The explicit show()
// is needed because a widget set on a dock that is already visible stays hidden until then.
static void replaceContent(QDockWidget *dock, QWidget *content)
{
    delete dock->widget();
    dock->setWidget(content);
    content->show();
}

// The null checks build a panel only once, though this runs whenever its dock comes on screen.
void BrowserDocks::fill(Dock which)
{
    if (which == Favorites && !favoritesView)
        createFavorites();
    else if (which == CatalogFilter && !filterView)
        createCatalogFilter();
    else if (which == Categories && !categoriesView)
        createCategories();
    else if (which == Sets && !categorySets)
        createSets();
    else if (which == Metadata && !summary)
        createSummary();
    else if (which == Histogram && !histogram)
        createHistogram();

    // Hidden panels get no data from updatePanels(), so one that missed a change of the preview is
    // brought up to date here, old or new.
    if (which == Metadata || which == Histogram)
        updatePanels(previewLoaded);
}

void BrowserDocks::createFavorites()
{
    favoritesView = new FavoritesView(BookmarksManager::instance());
    replaceContent(docks[Favorites], favoritesView);

    const QAbstractItemModel *favorites = favoritesView->model();
    auto *hint
        = new EmptyHint(BrowserWindow::tr("The star beside the path adds a folder here"), favoritesView->viewport());
    const auto updateHint = [=] { hint->setPaneEmpty(!favorites->rowCount(favoritesView->rootIndex())); };
    connect(favorites, &QAbstractItemModel::rowsInserted, hint, updateHint);
    connect(favorites, &QAbstractItemModel::rowsRemoved, hint, updateHint);
    connect(favorites, &QAbstractItemModel::modelReset, hint, updateHint);
    updateHint();

    connect(favoritesView, &FavoritesView::pathSelected, this, [this](const QString &path) {
        parts.files->setPathname(path);
        if (MyThumbSettings::instance()->favSetFocus)
            QTimer::singleShot(250, parts.navigation, &BrowserNavigation::focusList);
    });
}

void BrowserDocks::createCatalogFilter()
{
    auto *panel = new CatalogFilterPanel(parts.files->model());
    filterView = panel->view();
    replaceContent(docks[CatalogFilter], panel);
    parts.navigation->attachCatalogFilter(filterView);
}

void BrowserDocks::createCategories()
{
    categoriesView = new InfoCategoryView(docks[Categories]);
    replaceContent(docks[Categories], categoriesView);
    categoriesView->bindTagEditor(parts.files->model(), parts.files->selectionModel());
    categoriesView->ensureModel(parts.files->selectionSource());
    connect(categoriesView, &InfoCategoryView::settingsRequested, parts.window, &BrowserWindow::settingsRequested);
    parts.info->setCategoryView(categoriesView);
    // The history begins with the first category, not with the first look at it.
    connect(categoriesView, &InfoCategoryView::categoryChanged, this, [this](int id, bool set) {
        // A sets panel made now did not exist when the signal was emitted, so this first change is
        // handed to it directly; with a panel already in place nothing is left to do here.
        if (categorySets)
            return;
        createSets();
        categorySets->onCategoryChanged(id, set);
    });
}

void BrowserDocks::createSets()
{
    // The sets assign through the categories panel.
    if (!categoriesView)
        createCategories();
    categorySets = new CategorySets(docks[Sets]);
    replaceContent(docks[Sets], categorySets);
    categorySets->setSelectionModel(parts.files->model(), parts.files->selectionModel());
    categorySets->setCategoryView(categoriesView);
    // An earlier restoreSets() did nothing while the panel was missing, so its state is read now.
    restoreSets(AppSettings::instance()->settings());
}

void BrowserDocks::createSummary()
{
    summary = new SummaryWidget(docks[Metadata]);
    replaceContent(docks[Metadata], summary);
    summaryHint = new EmptyHint(BrowserWindow::tr("Select a photo to see its camera settings"), summary);
}

void BrowserDocks::createHistogram()
{
    histogram = new HistogramWidget;
    histogram->setMinimumHeight(3 * histogram->fontMetrics().height());
    histogram->setBackgroundMode(MyThumbSettings::instance()->histogramMode);
    replaceContent(docks[Histogram], histogram);
    histogramHint = new EmptyHint(BrowserWindow::tr("The histogram of the preview is shown here"), histogram);
    connect(histogram, &MyHistogram::modeChanged, this,
        [](int mode) { MyThumbSettings::instance()->histogramMode = mode; });
}

void BrowserDocks::operationIsDone()
{
    if (MyThumbSettings::instance()->tagReset == resetAfterOperation)
        parts.files->model()->clearTags();
    else if (filterView)
        filterView->filterModel()->updateTaggedLabel();
}

// A list of the tagged files is no new folder, nor is the same one when it is read again.
void BrowserDocks::onFolderChanged(const QString &pathname)
{
    // The last folder stays recorded while another kind of list is shown, so going from /a to the
    // tagged files and back to /a keeps the tags.
    if (!parts.files->model()->showsFolder() || pathname == lastFolder)
        return;
    // The first folder of a run replaces an empty lastFolder and clears nothing.
    const bool isFirst = std::exchange(lastFolder, pathname).isEmpty();
    if (!isFirst && MyThumbSettings::instance()->tagReset == resetInNewFolder)
        parts.files->model()->clearTags();
}

// Takes the state of the preview, which is remembered so that fill() can repeat the call later.
// Panels that aren't built are skipped, and hidden ones are emptied instead of fed, which spares
// the work until they come on screen.
void BrowserDocks::updatePanels(bool loaded)
{
    previewLoaded = loaded;
    if (histogram) {
        const ZOV_BITMAP *picture = loaded && onScreen[Histogram] ? parts.info->currentImage() : nullptr;
        histogram->setPicture(picture);
        histogramHint->setPaneEmpty(!picture);
    }
    // A video or a text has nothing to sum up.
    loaded = loaded && parts.info->currentFileInfo().info.width > 0;
    // From here on, loaded also requires a width above 0; the histogram and previewLoaded used the
    // plain value.
    if (summary)
        summaryHint->setPaneEmpty(!loaded);
    if (summary && loaded && onScreen[Metadata]) {
        const bool isRaw = parts.info->shownFile() && isCameraRawFile(parts.info->shownFile()->fileName());
        summary->setInfo(parts.info->currentFileInfo(), isRaw, parts.info->currentMetadata(true));
    } else if (summary) {
        summary->clear();
    }
}

// The ring starts with the file list, followed by the source panes that are built and on screen.
// The focused one passes the focus to the next; the last has no successor and, like a focus
// elsewhere, falls through to the list.
void BrowserDocks::focusNextPanel()
{
    QList<QWidget *> ring = { parts.files };
    const QWidget *const focused = QApplication::focusWidget();
    // Indexed by Dock value, so the order must be that of Folders, Favorites and CatalogFilter.
    QWidget *const sources[] = { parts.folders, favoritesView, filterView };
    for (Dock which : sourceDocks) {
        if (sources[which] && onScreen[which])
            ring.append(sources[which]);
    }
    for (int i = 0; i + 1 < ring.size(); ++i) {
        if (ring[i] == focused || ring[i]->isAncestorOf(focused))
            return ring[i + 1]->setFocus();
    }
    parts.navigation->focusList();
}

void BrowserDocks::toggleCategorySearchFocus()
{
    if (!categoriesView)
        createCategories();
    QLineEdit *search = categoriesView->entryLine();
    if (search->hasFocus()) {
        // A floating dock is a window of its own, so the main window must become active before its
        // list can take the keyboard.
        if (docks[Categories]->isFloating())
            parts.window->activateWindow();
        return parts.navigation->focusList();
    }
    docks[Categories]->show();
    docks[Categories]->raise();
    search->selectAll();
    if (docks[Categories]->isFloating())
        search->activateWindow();
    search->setFocus();
}

void BrowserDocks::restoreTabState(QSettings &settings)
{
    panelVisibility = settings.value("Browser/PanelVisibility", 0xFFFF).toInt();
    // The mask drops the bit for the categories panel that saveTabState() adds: a stored 0x15
    // gives 5, Folders and the catalog filter. A negative value counts as 0.
    frontPanels = qMax(0, settings.value("Browser/Tab").toInt()) & 0x7;
}

void BrowserDocks::saveTabState(QSettings &settings) const
{
    if (filterView)
        MyThumbSettings::instance()->categoryStatus = filterView->treeExpandedState();
    // With no source pane open, the fronts remembered from before are kept; otherwise they are
    // collected afresh from what is on screen.
    int front = isSourcePaneVisible() ? 0 : frontPanels;
    for (Dock which : sourceDocks)
        front |= onScreen[which] << which;
    settings.setValue("Browser/Tab", front | (onScreen[Categories] ? 0x10 : 0));
    settings.setValue("Browser/PanelVisibility", panelVisibility);
}

void BrowserDocks::restoreSets(QSettings &settings)
{
    if (categorySets)
        categorySets->restoreState(settings);
}

void BrowserDocks::saveSets(QSettings &settings) const
{
    // Without the panel nothing is written, so the sets stored earlier stay as they are.
    if (categorySets)
        categorySets->saveState(settings);
}
