// The commands of a MyThumbView that act on the selected files.
#include "views/filelist/mythumbview.h"

#include "core/appsettings.h"
#include "core/displaytext.h"
#include "disk/sidefiles/companionfiles.h"
#include "items/maintenance/updateprocesses.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "items/model/selectionsource.h"
#include "views/files/dlgfile.h"
#include "views/files/myfiledialog.h"
#include "views/folders/dlgrenamefile.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"
#include "widgets/threadprogress.h"

// Carries out the user's commands, mostly by turning the selection into row numbers and handing
// these to the ItemModel. The tag commands go by selectedFileRows(), which leaves out folders;
// ratings, labels and categories go by selectedItemRows(), which keeps them. Deleting, copying and
// moving work on an ItemSelection instead of rows. The batch rename and the catalog update halt
// the model's loading first and start it again afterwards.
static const int itemsAndFolders = SelectionSource::Selected | SelectionSource::WithFolders;

namespace {
// Runs ItemModel::batchRename() for rename(), which reads result and stuck once
// execThreadWithProgress() has returned.
class BatchRenameProcess : public MyProgressThreadBase {
public:
    BatchRenameProcess(ItemModel *model, const QList<QPair<int, QString>> &renames)
        : model(model)
        , renames(renames)
    {
    }

    bool result = false;
    QString stuck;

protected:
    void run() override
    {
        // Two steps are announced per file, so three renames make a range of 6.
        emit progressStarted(2 * renames.size());
        result = model->batchRename(
            renames, [this](int step) { emit progressChanged(step); }, &stuck);
    }

private:
    ItemModel *model;
    const QList<QPair<int, QString>> renames;
};
} // namespace

void MyThumbView::tagCurrent()
{
    files->toggleTagged(selectedFileRows());
}

void MyThumbView::tagInvert()
{
    files->invertTagged(selectedFileRows());
}

void MyThumbView::untagAll()
{
    files->untagAll();
}

void MyThumbView::clearAllTags()
{
    files->clearTags();
}

void MyThumbView::setRating(int rating)
{
    files->setRating(selectedItemRows(), rating);
}

void MyThumbView::setColourLabel(int label)
{
    files->setColorLabel(selectedItemRows(), label);
}

void MyThumbView::increaseRating()
{
    files->increaseRating(selectedItemRows());
}

void MyThumbView::nextColorLabel()
{
    files->nextColorLabel(selectedItemRows());
}

void MyThumbView::setCategories(const QList<int> &ids, bool apply)
{
    if (apply)
        files->addCategories(selectedItemRows(), ids.toVector());
}

void MyThumbView::removeCategory(int id)
{
    // A negative id is ignored.
    if (id >= 0)
        files->removeCategories(selectedItemRows(), { id });
}

void MyThumbView::removeAllCategories()
{
    files->removeAllCategories(selectedItemRows());
}

void MyThumbView::rebuildSelectedThumbnails()
{
    files->rebuildThumbnails(selectedItemRows());
}

void MyThumbView::refreshAllThumbnails()
{
    files->rebuildThumbnails({});
}

void MyThumbView::startEdit()
{
    // The name is edited whichever column is current. Without a current item the index stays
    // invalid and has no flags, so no editor opens.
    const QModelIndex name = selection->currentIndex().siblingAtColumn(ItemModel::NameColumn);
    if (name.flags() & Qt::ItemIsEditable)
        currentView()->edit(name);
}

void MyThumbView::renameCurrent()
{
    const QVector<int> rows = selectedItemRows();
    if (rows.size() != 1 || !files->itemAt(rows.first())->isRenamable())
        return;
    // The dialog below lets events through, and rows may shift or vanish until it is answered. The
    // persistent index follows its item, or becomes invalid when that is removed.
    const QPersistentModelIndex index = files->index(rows.first());
    // In Thumbnails mode the dialog is used whatever the setting says.
    if (!AppSettings::instance()->renameDialog && shownMode != Thumbnails) {
        // startEdit() edits the current item, so the selected one has to become current first.
        // NoUpdate leaves the selection as it is.
        selection->setCurrentIndex(index, QItemSelectionModel::NoUpdate);
        currentView()->scrollTo(index);
        startEdit();
        return;
    }
    const ItemData *item = ItemModel::itemOf(index);
    const QString name = DlgRenameFile::askNewName(this, item->fileName(), item->isDir());
    if (!name.isEmpty() && index.isValid())
        files->renameRow(index.row(), name);
}

bool MyThumbView::rename(const QList<QPair<int, QString>> &file_list, QString *stuck)
{
    // The first file stands for all when the disk is asked. An empty list, a row without an item
    // or a missing answer ends here, before loading is halted, and leaves *stuck unwritten.
    const ItemData *first = file_list.isEmpty() ? nullptr : files->itemAt(file_list.first().first);
    if (!first || !askForFacts(first->filePath()))
        return false;
    BatchRenameProcess process(files, file_list);
    // Rows are named by number, so the watcher must not shift them before the worker has looked them up.
    files->stopLoading(true);
    execThreadWithProgress(&process, this, QCoreApplication::translate("BatchRenameProcess", "Renaming files..."));
    files->startLoading();
    if (stuck)
        *stuck = process.stuck;
    return process.result;
}

void MyThumbView::deleteCurrent(bool use_recycle)
{
    deleteSelection(selectionSource().persistentSelection(itemsAndFolders), use_recycle);
}

void MyThumbView::deleteSelection(const ItemSelection &items, bool use_recycle)
{
    if (items.isEmpty())
        return;
    // Noted before the deletion, after which the item is gone. Whatever moves up into this row
    // becomes current, or else the last row: with row 9 of ten files deleted, rowCount() is 9 and
    // qMin(9, 8) gives 8.
    const int row = items.row(0);
    if (files->deleteIndexes(items, use_recycle) && row >= 0)
        selection->setCurrentRow(qMin(row, files->rowCount() - 1));
}

void MyThumbView::newFolder()
{
    const QModelIndex index = files->newFolder();
    if (!index.isValid())
        return;
    currentView()->scrollTo(index);
    selection->setCurrentRow(index.row());
    // The editor opens from the event loop 100 ms later, on whatever is current by then. With this
    // view as its context, the call is dropped if the view is destroyed before.
    QTimer::singleShot(100, this, &MyThumbView::startEdit);
}

void MyThumbView::copySelectedTo()
{
    transferSelection(false);
}

void MyThumbView::moveSelectedTo()
{
    transferSelection(true);
}

// The files are taken before the folder is asked for: the selection may change meanwhile.
void MyThumbView::transferSelection(bool move)
{
    // Files shown from within an archive can be copied out but not moved.
    if (move && files->mode() == ItemModel::ArchiveMode)
        return;
    const ItemSelection items
        = ItemSelection::fromSelection(selectionSource(), true, CompanionFiles::instance()->useForOther);
    if (items.isEmpty())
        return;
    // The view may be destroyed while the folder dialog is open; the pointer is null then, and no
    // member may be touched.
    const QPointer<MyThumbView> alive = this;
    const QString folder = DlgFile::getFolder(this, !move, pathname());
    if (folder.isEmpty() || !alive)
        return;
    MyFileDialog dialog(this);
    // Connected before the transfer starts, since the signal has to be passed on before the folder
    // moves.
    connect(&dialog, &MyFileDialog::folderAboutToBeMoved, this, &MyThumbView::folderAboutToBeMoved);
    if (move)
        dialog.moveFiles(items, folder, true);
    else
        dialog.copyFiles(items, folder);
}

void MyThumbView::updateCatalogFromFiles()
{
    const QPointer<MyThumbView> alive = this;
    files->stopLoading(true);
    const QString text = tr("Updating catalog, please wait...");
    // The first pass returns the files whose rating or label differs from the catalog; they are
    // overwritten in a second pass, if the user agrees. No answer from the disk counts as no
    // differences.
    const QStringList others
        = askDiskForMany(text, MyUpdateDatabaseProcess(selectionSource().filePaths(itemsAndFolders)))
              .value_or(QStringList());
    if (alive && !others.isEmpty()
        && confirmWarning(this, tr("Update catalog from files"),
            tr("%n file(s) have another rating or color label than you have set in the catalog:", nullptr,
                others.size())
                + "\n\n" + firstNames(others) + "\n\n" + tr("Do you want to replace yours with those of the files?"))) {
        askDiskForMany(text, MyUpdateDatabaseProcess(others, true));
    }
    if (!alive)
        return;
    files->clearThumbnails();
    // Ends the halt from the start of this method, also when the user has declined or the disk
    // gave no answer.
    files->startLoading();
}

// The global function of the same name does the work. The leading :: is needed, because this
// method would hide it.
void MyThumbView::updateFilesFromCatalog()
{
    ::updateFilesFromCatalog(selectionSource());
}
