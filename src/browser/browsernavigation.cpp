/*
 * Keeps the path bar, the folder tree, the history commands, the catalog filter and the window
 * title in step with the file list. Requests to go somewhere are passed to the list; once its
 * model reports the new folder, onFolderChanged() updates the rest, so these show where the list
 * is and not what was asked for. Paths with a leading ":" stand for results that have no folder,
 * and archives are followed through the model's resets. lastFolder stays at the last real folder
 * meanwhile, as the base for relative paths and for the catalog filter.
 */
#include "browser/browsernavigation.h"

#include "browser/browserdocks.h"
#include "browser/browserwindow.h"
#include "browser/mylittletoolbar.h"
#include "core/displaytext.h"
#include "core/filetypemanager.h"
#include "core/mythumbsettings.h"
#include "core/pathparts.h"
#include "core/policies.h"
#include "disk/archive/archivereader.h"
#include "items/categories/catalogrequest.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "items/model/selectionsource.h"
#include "items/templates/templatedata.h"
#include "items/templates/templateengine.h"
#include "platform/lastslash.h"
#include "views/categories/categoryview.h"
#include "views/filelist/mythumbview.h"
#include "views/folders/bookmarksmanager.h"
#include "views/folders/mydirmodel.h"
#include "views/folders/myfolderview.h"
#include "views/folders/recentfolder.h"
#include "views/folders/toolbarsearch.h"
#include "views/info/previewinfo.h"
#include "views/picture/myview.h"
#include "widgets/commands/mainmenu.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QCompleter>
#include <QScopedValueRollback>

static bool isPseudoFolder(const QString &path)
{
    return path.startsWith(':');
}

// Any other path gives an empty string.
static QString pseudoFolderCaption(const QString &path)
{
    if (path == ":search")
        return BrowserWindow::tr("<Search results>");
    if (path == ":tag")
        return BrowserWindow::tr("<Tagged files>");
    if (path == ":catalog")
        return BrowserWindow::tr("<Catalog filter results>");
    return path == ":misc" ? BrowserWindow::tr("<files>") : QString();
}

BrowserNavigation::BrowserNavigation(const BrowserParts &parts)
    : QObject(parts.window)
    , parts(parts)
{
    connectPathBar();
    connectFolderTree();
    connectHistory();
    connect(parts.files->model(), &ItemModel::folderChanged, this, &BrowserNavigation::onFolderChanged);
    // An archive is no folder to visit again, but the bar tells where the user is.
    connect(parts.files->model(), &ItemModel::modelReset, this, [this] {
        if (this->parts.files->model()->mode() != ItemModel::ArchiveMode)
            return;
        this->parts.toolBar->addFavoriteAction->setEnabled(false);
        const QString path = this->parts.files->pathname();
        // A reset may come again for the same archive, and the quick filters survive that.
        // onFolderChanged() empties archiveFolder, so coming back to the archive later counts as a
        // new place.
        if (std::exchange(archiveFolder, path) != path)
            clearQuickFilters();
        showInPathBar(path);
    });
}

void BrowserNavigation::connectPathBar()
{
    QComboBox *combo = parts.toolBar->pathCombo;
    combo->setModel(RecentFolder::instance()->model);
    // No recent folder counts as chosen before the list has gone anywhere.
    combo->setCurrentIndex(-1);
    // Whichever way the user confirms, openPathOfBar() reads the field itself and ignores what the
    // signal carries.
    connect(combo, &QComboBox::textActivated, this, &BrowserNavigation::openPathOfBar);
    connect(combo->lineEdit(), &QLineEdit::returnPressed, this, &BrowserNavigation::openPathOfBar);
    if (QCompleter *completer = combo->completer())
        connect(completer, qOverload<const QString &>(&QCompleter::activated), this, &BrowserNavigation::openPathOfBar);

    connect(parts.toolBar->addFavoriteAction, &QAction::triggered, this,
        [this] { promptAddFavorite(parts.window, parts.files->pathname()); });
    connect(parts.toolBar, &MyLittleToolBar::favoriteChosen, this, [this](const QString &path) {
        if (BookmarksManager::instance()->checkFavorite(parts.window, path))
            parts.files->setPathname(path);
    });
}

// Joins tree and list in both directions. The model hears of a rename in the tree before and after
// it, and loads again if it failed. The list in turn has the tree drop its watch on a folder
// before moving or renaming it.
void BrowserNavigation::connectFolderTree()
{
    MyThumbView *files = parts.files;
    MyDirModel *tree = parts.folders->dirModel();
    connect(
        parts.folders, &MyFolderView::changeFolder, this, [files](const QString &path) { files->setPathname(path); });
    connect(tree, &MyDirModel::folderAboutToBeRenamed, files->model(),
        qOverload<const QString &, const QString &, const QString &>(&ItemModel::folderAboutToBeRenamed));
    connect(tree, &MyDirModel::folderRenamed, files->model(), &ItemModel::folderIsRenamed);
    connect(tree, &MyDirModel::folderRenameFailed, files->model(), &ItemModel::startLoading);
    connect(files, &MyThumbView::folderAboutToBeMoved, tree, &MyDirModel::removeWatchFolder);
    connect(files, &MyThumbView::folderAboutToBeRenamed, tree, &MyDirModel::removeWatchFolder);
    connect(files, &MyThumbView::folderContentHasChanged, tree, &MyDirModel::checkFolderContent);
    // Runs once the event loop is reached, after the construction now under way.
    QTimer::singleShot(0, parts.folders, &MyFolderView::expandRoot);
}

void BrowserNavigation::connectHistory()
{
    const auto back = [this] { stepThroughHistory(true); };
    const auto forward = [this] { stepThroughHistory(false); };
    // Any button but the back button goes forward, so the senders must report just these two.
    const auto byButton = [this](Qt::MouseButton button) { stepThroughHistory(button == Qt::BackButton); };
    const auto enable = [this](bool canGoBack, bool canGoForward) {
        parts.menu->setEnabled("cmd_historyPrev", canGoBack);
        parts.menu->setEnabled("cmd_historyNext", canGoForward);
    };
    connect(parts.menu->action("cmd_historyPrev"), &QAction::triggered, this, back);
    connect(parts.menu->action("cmd_historyNext"), &QAction::triggered, this, forward);
    connect(parts.menu->action("cmd_upFolder"), &QAction::triggered, parts.files, &MyThumbView::upFolder);
    connect(parts.toolBar->quickSearch, &ToolbarSearch::backButtonPressed, this, back);
    connect(parts.toolBar->quickSearch, &ToolbarSearch::forwardButtonPressed, this, forward);
    connect(parts.files, &MyThumbView::itemExtraButtonClicked, this, byButton);
    connect(parts.folders, &MyFolderView::extraButtonClicked, this, byButton);
    connect(parts.files, &MyThumbView::historyChanged, this, enable);
    // Nothing to step through yet; from here on historyChanged decides.
    enable(false, false);
}

void BrowserNavigation::stepThroughHistory(bool back)
{
    // The search field is not cleared here: that is a step of its own, and the field follows the model.
    if (back)
        parts.files->historyPrev();
    else
        parts.files->historyNext();
}

// The view is only created when its dock first comes on screen, so it missed the earlier folder
// changes and gets the last folder here. Later ones reach it from onFolderChanged().
void BrowserNavigation::attachCatalogFilter(CategoryView *view)
{
    view->setFolder(lastFolder);
    // The flag is tested when the signal arrives, not in the delayed call: by then
    // onFolderChanged() has already reset it.
    connect(view, qOverload<const CatalogRequest &>(&CategoryView::selectionChanged), this,
        [this](const CatalogRequest &request) {
            // Later, so that the view has finished with its own selection.
            if (!clearsCatalogFilter)
                QTimer::singleShot(0, this, [this, request] { onCategoryChanged(request); });
        });
}

void BrowserNavigation::onCategoryChanged(const CatalogRequest &request)
{
    // The results belong to no single folder, so none stays marked in the tree.
    parts.folders->setCurrentIndex({});
    parts.files->showCatalogRequest(request);
}

// Opens a folder or an archive in the list, and takes everything else for a file to select.
// "/p/a.zip/" is asked about without its slash, proves to be a file, and is opened as the archive
// "/p/a.zip". Without an answer from the disk nothing happens.
void BrowserNavigation::show(const QString &path)
{
    const auto target = askForFacts(platform::withoutLastSlash(path));
    if (!target)
        return;
    // An archive's path has a last "/", too.
    if (target->isDir || (target->isFile && path.endsWith('/')))
        parts.files->setPathname(target->isDir ? path : platform::withoutLastSlash(path));
    else
        parts.files->setFilename(path, false);
}

// Only a folder with something in it counts: an empty listing, a path that isn't in an archive and
// a missing answer all give false.
static bool isFolderInArchive(const ArchivedFile &entry)
{
    const auto hasFiles = [entry](LongWork &work) {
        return !ArchiveReader(entry.archive, &work.stop).listFolder(entry.innerPath).isEmpty();
    };
    return entry && askDiskForMany(QString(), hasFiles).value_or(false);
}

void BrowserNavigation::openPathOfBar()
{
    QLineEdit *field = parts.toolBar->pathCombo->lineEdit();
    field->end(false);
    // Read before showInPathBar() overwrites the field.
    const QString path = withHomeFolder(field->text());
    // Unless the list really goes there, the bar shall name the folder that is shown.
    showInPathBar(parts.files->pathname());
    if (!isDriveAllowed(path))
        return;

    // Relative input starts from the last folder on disk, even while search results or an archive
    // are shown. With "/home/a/pics" as that folder, "../docs" becomes "/home/a/docs"; an absolute
    // path stays as it is.
    const QString absolute = QDir::cleanPath(QDir(lastFolder).absoluteFilePath(path));
    const auto target = askForFacts(absolute);
    if (!target)
        return;
    const bool isArchive = target->isFile && FileTypeManager::instance()->is(path, FileTypeManager::Archive);
    // The archive is asked last, since that means reading it; a folder or an archive file is
    // settled before.
    if (target->isDir || isArchive || isFolderInArchive(ArchivedFile::fromPath(absolute))) {
        // The second argument is true for a folder inside an archive, which the disk itself
        // doesn't know.
        parts.files->setPathname(absolute, !target->exists);
        parts.files->setFocus(Qt::OtherFocusReason);
        return;
    }
    // An existing file that is no archive goes to a new tab.
    if (target->exists)
        emit parts.window->openNewTab(absolute, true);
    else
        showMessage(parts.window, BrowserWindow::tr("Error"), BrowserWindow::tr("This folder doesn't exist!"));
}

// Runs after the list has moved, for real folders and pseudo-folders alike. The latter leave
// lastFolder, the recent folders and the catalog filter untouched, so a filter keeps its selection
// while its own results are shown.
void BrowserNavigation::onFolderChanged(const QString &path)
{
    const int mode = parts.files->model()->mode();
    const bool onDisk = !isPseudoFolder(path) && mode != ItemModel::ArchiveMode;
    parts.menu->setChecked("cmd_showRecursive", mode == ItemModel::SubfoldersMode);
    archiveFolder.clear();
    clearQuickFilters();
    parts.toolBar->addFavoriteAction->setEnabled(onDisk);

    if (onDisk) {
        lastFolder = path;
        RecentFolder::instance()->visit(path);
        if (CategoryView *filter = parts.docks->catalogFilter()) {
            // Clearing the selection makes the view report a change, which would be taken for a
            // new request and replace the folder just opened. The guard resets the flag at the end
            // of this block.
            const QScopedValueRollback guard(clearsCatalogFilter, true);
            filter->setCurrentIndex({});
            filter->clearSelection();
            filter->setFolder(path);
        }
    }
    // The thumbnails come first; the tree has every folder above this one to read.
    QTimer::singleShot(0, this, &BrowserNavigation::showInTree);
    // Index 0 relies on visit() above having put this folder first. Changing the index also
    // rewrites the text of the field, so showInPathBar() has to follow.
    parts.toolBar->pathCombo->setCurrentIndex(onDisk ? 0 : -1);
    showInPathBar(path);
    emit parts.window->titleChanged(caption());
}

// The list has forgotten them with its old place.
void BrowserNavigation::clearQuickFilters()
{
    parts.menu->setCheckedValue("filterC", -1);
    parts.toolBar->clearRatingFilter();
}

void BrowserNavigation::showInPathBar(const QString &path)
{
    parts.toolBar->pathCombo->setEditText(isPseudoFolder(path) ? pseudoFolderCaption(path) : path);
}

// Runs delayed, so it asks the list for its path instead of being given one: after two quick
// changes the tree goes to the latest.
void BrowserNavigation::showInTree()
{
    // To the tree, the inside of an archive is a pseudo-folder.
    const QString path = parts.files->pathname();
    // The added colon makes "/p/a.zip" into ":/p/a.zip".
    parts.folders->setPathname(parts.files->model()->mode() == ItemModel::ArchiveMode ? ':' + path : path);
}

void BrowserNavigation::focusList()
{
    parts.files->currentView()->setFocus(Qt::OtherFocusReason);
}

bool BrowserNavigation::listHasFocus() const
{
    // The focus can be on the list widget itself or on the view inside it.
    return parts.files->hasFocus() || parts.files->currentView()->hasFocus();
}

// The title is the user's template filled in for the one selected file. With no template, no
// single selection, or a folder selected, it is the shortened path or the name of the
// pseudo-folder.
QString BrowserNavigation::caption() const
{
    constexpr int captionLength = 32;
    const QString &pattern = MyThumbSettings::instance()->view.titleBarTemplate;
    const ItemData *item = pattern.isEmpty() ? nullptr : parts.files->singleSelectedItem();
    if (!item || item->isDir() || item->isParentEntry()) {
        const QString path = parts.files->pathname();
        return isPseudoFolder(path) ? pseudoFolderCaption(path) : elidePath(path, captionLength);
    }

    const ItemModel *model = parts.files->model();
    // 1 if the list starts with the entry for the parent folder, which is not to be counted: row 5
    // of 101 then becomes index 4 of 100. Row 0 exists, as an item is selected.
    const int parentRows = model->itemAt(0)->isParentEntry();
    TemplateData data;
    item->fillTemplateData(data);
    data.listIndex = parts.files->selectionModel()->currentRow() - parentRows;
    data.listCount = model->rowCount() - parentRows;
    if (parts.info->hasImage()) {
        // Points into the info pane's own data, so the template data must not outlive this call.
        data.loadedImage = &parts.info->currentFileInfo().info;
        data.metadata = parts.info->currentMetadata(false);
    }
    QString text;
    expandLabelTemplate(pattern, text, data);
    return text;
}
