#include "browser/filecommands.h"

#include "browser/browserdocks.h"
#include "browser/browsernavigation.h"
#include "browser/browserwindow.h"
#include "browser/selectiontools.h"
#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "core/displaytext.h"
#include "core/pathparts.h"
#include "disk/sidefiles/companionfiles.h"
#include "items/categories/catalogrequest.h"
#include "items/categories/categorymanager.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "items/model/selectionsource.h"
#include "items/model/subject.h"
#include "items/operations/renamefile.h"
#include "platform/clipboard.h"
#include "tools/rename/dlgrename.h"
#include "views/categories/categoryview.h"
#include "views/categories/infocategorytreeview.h"
#include "views/categories/infocategoryview.h"
#include "views/filelist/mythumbview.h"
#include "views/files/deletequestion.h"
#include "views/files/dropitems.h"
#include "views/folders/bookmarksmanager.h"
#include "views/folders/favoritesview.h"
#include "views/folders/myfolderview.h"
#include "views/info/previewinfo.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QClipboard>
#include <QShortcut>

static int itemFlags(bool withCompanions)
{
    return SelectionSource::Selected | SelectionSource::WithFolders
        | (withCompanions ? SelectionSource::WithCompanions : 0);
}

FileCommands::FileCommands(const BrowserParts &parts)
    : QObject(parts.window)
    , parts(parts)
{
    // Held too long, it would go on with the next photos, or with the folder above.
    auto *deleteKey = new QShortcut(Qt::Key_Delete, parts.window);
    deleteKey->setAutoRepeat(false);
    connect(deleteKey, &QShortcut::activated, this, &FileCommands::deleteFocused);
    connect(new QShortcut(Qt::SHIFT | Qt::Key_Delete, parts.window), &QShortcut::activated, this, [this] {
        if (this->parts.navigation->listHasFocus())
            deleteSelectedItems(false);
    });
}

SelectionSource FileCommands::source() const
{
    return SelectionSource(parts.files->selectionModel());
}

void FileCommands::putOnClipboard(bool cut)
{
    const int flags = itemFlags(CompanionFiles::instance()->useForOther);
    ItemSelection files = source().selectionAsk(flags);
    if (cut)
        files.removeSharedCompanions(); // other programs would move them away from the photos that stay
    const QStringList paths = files.localFilePaths();
    if (!paths.isEmpty())
        platform::setClipboardFiles(paths, cut);
}

void FileCommands::copyTexts(ItemText kind)
{
    copyItemTextsToClipboard(source().items(SelectionSource::Selected), kind);
}

void FileCommands::copyImage()
{
    const Subject subject = parts.tools->subject(SelectionSource::Selected | SelectionSource::WithoutSidecars);
    if (subject.place() != Subject::Nothing)
        copyImageToClipboard(subject.picture());
}

void FileCommands::paste()
{
    const ItemModel *model = parts.files->model();
    if (model->mode() != ItemModel::FolderMode && model->mode() != ItemModel::SubfoldersMode)
        return;
    const ItemData *item = AppSettings::instance()->pasteIntoSubfolder ? parts.files->singleSelectedItem() : nullptr;
    pasteFiles(item && item->isDir() && !item->isParentEntry() ? item->filePath() + '/' : model->pathname());
}

void FileCommands::pasteFiles(const QString &folder)
{
    const QMimeData *data = QApplication::clipboard()->mimeData();
    if (!data)
        return;
    ItemModel *model = parts.files->model();
    const ItemSelection items(model, data, false);
    if (items.isEmpty())
        return;
    const bool move = platform::clipboardDropEffect() == platform::moveFiles;

    parts.info->checkChanges();
    model->stopLoading(true);
    dropItemsIntoFolder(parts.window, items, folder, move ? DropMoves : DropCopies);
    // After a cancelled move the files are still there to be pasted.
    const auto exists = [file = items.filePath(0)] { return QFileInfo::exists(file); };
    if (move && !askDiskBriefly(exists).value_or(true))
        QApplication::clipboard()->clear();
    model->checkContentOfCurrent();
    model->restartLoading();
    parts.docks->operationIsDone();
}

void FileCommands::copyTo()
{
    parts.info->checkChanges();
    parts.files->copySelectedTo();
    parts.docks->operationIsDone();
}

void FileCommands::moveTo()
{
    parts.info->checkChanges();
    parts.files->moveSelectedTo();
    CategoryManager::instance()->requestUpdate();
    parts.docks->operationIsDone();
}

void FileCommands::deleteFocused()
{
    CategoryView *filter = parts.docks->catalogFilter();
    InfoCategoryView *categories = parts.docks->categories();
    if (parts.navigation->listHasFocus()) {
        if (!removeFromAlbum())
            deleteSelectedItems(AppSettings::instance()->useRecycleBin);
    } else if (parts.folders->hasFocus()) {
        parts.folders->deleteCurrent();
    } else if (filter && filter->hasFocus()) {
        filter->deleteCurrent();
    } else if (categories && categories->treeView()->hasFocus()) {
        categories->treeView()->deleteCurrent();
    }
}

bool FileCommands::removeFromAlbum()
{
    ItemModel *model = parts.files->model();
    const int album = model->catalogRequest().album();
    if (album < 0)
        return false;
    const ItemSelection files = source().selectionAsk(itemFlags(CompanionFiles::instance()->useForDelete));
    if (files.isEmpty())
        return true;
    QVector<int> imageIds;
    for (const ItemSelection::Item &file : files) {
        if (const ItemData *item = file.itemData())
            imageIds.append(item->imageId());
    }
    const int row = files.row(0);
    CDB::instance()->removeImageFromAlbum(imageIds, album);
    model->checkContentOfCurrent();
    parts.files->selectionModel()->setCurrentRow(qMin(row, model->rowCount() - 1));
    return true;
}

void FileCommands::deleteSelectedItems(bool toRecycleBin)
{
    // The paths of an archive's entries are not those of files.
    if (parts.files->model()->mode() == ItemModel::ArchiveMode)
        return;
    parts.info->checkChanges();
    const int flags = itemFlags(CompanionFiles::instance()->useForDelete) | SelectionSource::Tagged;
    ItemSelection items = source().persistentSelection(flags);
    items.removeSharedCompanions();
    if (items.isEmpty() || !DeleteQuestion(items, toRecycleBin).ask(parts.window))
        return;
    parts.files->deleteSelection(items, toRecycleBin);
    parts.folders->checkCurrentFolder();
    CategoryManager::instance()->requestUpdate();
}

void FileCommands::renameFocused()
{
    InfoCategoryView *categories = parts.docks->categories();
    FavoritesView *favorites = parts.docks->favorites();
    if (parts.folders->hasFocus()) {
        parts.folders->renameCurrent();
    } else if (categories && categories->treeView()->hasFocus()) {
        categories->treeView()->edit(categories->treeView()->currentIndex());
    } else if (favorites && favorites->hasFocus()) {
        favorites->edit(favorites->currentIndex());
    } else {
        parts.info->checkChanges();
        if (source().rows(SelectionSource::Selected).size() > 1)
            return parts.window->onBatchRename();
        ItemSelectionModel *selection = parts.files->selectionModel();
        if (const QVector<int> rows = source().rows(itemFlags(false)); rows.size() > 1) {
            const int current = selection->currentIndex().row();
            selection->setCurrentRow(rows.contains(current) ? current : rows.first());
        }
        parts.files->renameCurrent();
    }
}

void FileCommands::batchRename()
{
    parts.info->checkChanges();
    const ItemSelection selection = source().persistentSelection(SelectionSource::Selected);
    RenamePlan plan;
    if (selection.isEmpty() || !DlgRename::planRename(parts.window, selection, &plan))
        return;
    QStringList failed;
    for (const auto &[path, newName] : qAsConst(plan.others)) {
        if (!renameItemFileWithCompanions(folderOfPath(path), FileOperation::File(path), newName))
            failed.append(path);
    }
    QString stuck;
    if (!plan.rows.isEmpty() && !parts.files->rename(plan.rows, &stuck))
        failed = QStringList{ BrowserWindow::tr("The files cannot be renamed, an error occurred."), stuck } + failed;
    if (!plan.kept.isEmpty()) {
        failed.append(
            BrowserWindow::tr("%n file(s) keep their names, since others have the new ones or the files can't "
                              "be reached:",
                nullptr, plan.kept.size())
            + '\n' + firstNames(plan.kept));
    }
    parts.window->onRefresh();
    if (!failed.isEmpty())
        showMessage(parts.window, BrowserWindow::tr("Error"), failed.join('\n'));
}

void FileCommands::refresh()
{
    parts.info->checkChanges();
    parts.files->refresh();
    parts.info->refreshCurrent();
    parts.folders->checkCurrentFolder();
}

void FileCommands::addToFavorites()
{
    const QList<ItemData *> items = source().items(itemFlags(false));
    if (items.isEmpty())
        promptAddFavorite(parts.window, parts.files->pathname());
    else if (items.size() == 1 && items.first()->isDir())
        promptAddFavorite(parts.window, items.first()->filePath());
}
