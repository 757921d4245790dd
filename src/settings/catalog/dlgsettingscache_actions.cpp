// The buttons of the Catalog page that change the catalog.
#include "settings/catalog/dlgsettingscache.h"

#include "catalog/cdb.h"
#include "core/mythumbsettings.h"
#include "items/categories/categorymanager.h"
#include "items/maintenance/classicimport.h"
#include "items/maintenance/folderprocesses.h"
#include "items/maintenance/maintenanceprocesses.h"
#include "items/model/itemmodelmanager.h"
#include "items/operations/catalogmarks.h"
#include "ui_dlgsettingscache.h"
#include "widgets/diskanswer.h"
#include "widgets/filedialogs.h"
#include "widgets/longwork.h"
#include "widgets/notice.h"
#include "widgets/threadprogress.h"

#include <QCheckBox>
#include <QFileDialog>
#include <QPointer>

static constexpr auto yesNoCancel = QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel;

// The order matters. cacheThread and the file lists are stopped before the action, and the action
// must have finished its work when it returns, because the entries are read again and the lists
// resumed right after it. A plain return inside the action leaves just the action, so these later
// steps still run when the user gives up halfway or an import fails. The list of folders is
// refilled last of all on this page, so an action can still read the selected rows.
void DlgSettingsCache::changeCatalog(const std::function<void()> &action)
{
    cacheThread->stop();
    ItemModelManager::instance()->stopAll(nullptr);
    action();
    ItemModelManager::instance()->reloadCatalogEntries();
    ItemModelManager::instance()->resumeAll(nullptr);
    fillCacheList();
    CategoryManager::instance()->requestUpdate();
    emit filesUpdateRequested();
}

// With nothing selected this means the whole list, so a button pressed without a selection works
// on all the listed folders. Rows hold stored paths, which are turned into real ones here.
QStringList DlgSettingsCache::chosenFolders() const
{
    QList<QTreeWidgetItem *> rows = ui->twCacheList->selectedItems();
    if (rows.isEmpty())
        rows = folderRows.values();
    QStringList folders;
    for (const QTreeWidgetItem *row : qAsConst(rows))
        folders.append(catalogSettings().fromStoredPath(row->data(0, StoredPathRole).toString()));
    // folderRows is a hash and yields its rows in no fixed order. Sorted, a folder comes before
    // those inside it, as "D:/Photos/" before "D:/Photos/2020/".
    folders.sort();
    return folders;
}

// Call this before startJob(), since it fills in the sizes the process works with. The compression
// is taken from the combo box as it stands, so a choice not yet confirmed with OK counts already.
void DlgSettingsCache::prepareForThumbnails(CatalogFolderProcess &process) const
{
    CDB::instance()->setThumbCompression(ui->cbCacheComp->currentIndex());
    const MyThumbSettings *settings = MyThumbSettings::instance();
    process.thumbSize = { settings->appearance.displayWidth, settings->appearance.displayHeight };
    // With any other value of viewAs, catalogSize stays as the process was made with.
    static const QList<int> modesWithThumbnails{ 0, 1, 2, 6 };
    if (modesWithThumbnails.contains(settings->view.viewAs))
        process.catalogSize = { settings->catalog.thumbWidth, settings->catalog.thumbHeight };
}

void DlgSettingsCache::onOptimize()
{
    MyProcess process;
    if (!DlgDBClean::exec(this, process.options))
        return;
    // The question matters just for runs that remove orphans, so other maintenance starts without
    // it.
    if (process.options.orphanedFolder || process.options.orphanedFile) {
        const auto answer = askUser(this, tr("Catalog Maintenance"),
            tr("Some database entries with assigned Rating, \nColor labels, Keywords may be deleted. \n\n"
               "Do you want to check for affected entries first?"),
            yesNoCancel, QMessageBox::Yes, QMessageBox::Warning);
        if (answer == QMessageBox::Cancel)
            return;
        // Yes sets the same limit that onCheckFolders() sets while its box is unchecked. No runs
        // without it.
        process.onlyUnclassified = answer == QMessageBox::Yes;
    }
    changeCatalog([&] {
        // The search runs inside changeCatalog(), while the file lists are stopped, and its result
        // goes straight to the process. The worker holds its own copy of the options.
        const auto orphans = askDiskForMany(tr("Looking for missing files..."),
            [options = process.options](LongWork &work) { return findCatalogOrphans(options, work); });
        // This asks whether there is an answer, not whether it is empty: with no orphans found,
        // the process still runs for the other options.
        if (!orphans)
            return;
        process.orphans = *orphans;
        execThreadWithProgress(&process, this);
    });
}

void DlgSettingsCache::on_pbAddFolder_clicked()
{
    // Static, so that the folder chosen here is offered as the starting place at the next click.
    static QString lastFolder;
    lastFolder = QFileDialog::getExistingDirectory(
        this, QCoreApplication::translate("Misc", "Choose a directory"), answeringPlace(lastFolder));
    if (lastFolder.isEmpty())
        return;
    const CatalogJob<MyAddFolderProcess> process(new MyAddFolderProcess);
    process->folder = lastFolder;
    prepareForThumbnails(*process);
    changeCatalog([&] { process->startJob(this); });
}

void DlgSettingsCache::onRebuild()
{
    // Written ahead of prepareForThumbnails(), which reads the size of the catalog's thumbnails
    // from the settings and not from the spin boxes.
    catalogSettings().thumbWidth = ui->sbCacheWidth->value();
    catalogSettings().thumbHeight = ui->sbCacheHeight->value();
    const CatalogJob<MyAddFolderProcess2> process(new MyAddFolderProcess2);
    process->folders = chosenFolders();
    prepareForThumbnails(*process);
    changeCatalog([&] { process->startJob(this); });
}

void DlgSettingsCache::onCheckFolders()
{
    // The box is a child of this page and may be destroyed with it while exec() runs its event
    // loop. The pointer is therefore tested after exec(), and the check box is read before the box
    // is deleted.
    const QPointer<QMessageBox> box = newMessageBox(this, tr("Catalog - Synchronize Folders"),
        tr("All orphaned files will be deleted from Catalog.\n\nDo you want to continue?"), QMessageBox::Warning,
        QMessageBox::Yes | QMessageBox::No);
    box->setDefaultButton(QMessageBox::No);
    box->setCheckBox(new QCheckBox(tr("Also those with a rating, label, category or album")));
    const bool wanted = box->exec() == QMessageBox::Yes && box;
    const bool withClassified = wanted && box->checkBox()->isChecked();
    delete box;
    if (!wanted)
        return;
    // Just the compression is set, without prepareForThumbnails(), so this process keeps the sizes
    // it was made with.
    CDB::instance()->setThumbCompression(ui->cbCacheComp->currentIndex());
    const CatalogJob<MyAddFolderProcess3> process(new MyAddFolderProcess3);
    process->folders = chosenFolders();
    process->onlyUnclassified = !withClassified;
    changeCatalog([&] { process->startJob(this); });
}

void DlgSettingsCache::onRelocate()
{
    // value(0) gives null for an empty selection, where first() would not be allowed.
    const QTreeWidgetItem *row = ui->twCacheList->selectedItems().value(0);
    if (!row)
        return;
    const QString shown = row->text(0), stored = row->data(0, StoredPathRole).toString();
    QString oldPath = shown, newPath;
    // A new path left empty comes back as "/", because the dialog adds the last slash. It is
    // refused here, as is the root folder itself.
    if (!execPathInputDialog(
            this, tr("Catalog - Relocate the folder"), tr("Old path:"), oldPath, tr("New path:"), newPath)
        || newPath == "/")
        return;

    // The row may have been stored under another base path than the present one.
    const CatalogSettings &settings = catalogSettings();
    const QString oldPrefix = oldPath == shown ? stored : settings.toStoredPath(oldPath);
    const QString newPrefix = settings.toStoredPath(newPath);
    changeCatalog([&] {
        waitForDisk([=](LongWork &progress) { relocateCatalogFolders(oldPrefix, newPrefix, progress); },
            Patience::UserDecides, tr("Relocating the files in the catalog..."));
    });
}

// Yes also removes entries that have a category, No spares them, and Cancel must stop the caller
// before it touches the catalog. No is the default, as it removes less.
QMessageBox::StandardButton DlgSettingsCache::askAboutRemoval()
{
    return askUser(this, tr("Catalog - Remove Entries"),
        tr("Catalog entries with Categories, Rating & Color labels will be removed. \n\nIf information is exported "
           "into embedded or sidecar metadata, \nyou'll be able to re-import later.\n\n"
           "Do you want to remove entries assigned to a Category?"),
        yesNoCancel, QMessageBox::No, QMessageBox::Warning);
}

void DlgSettingsCache::on_pbDelete_clicked()
{
    const auto answer = askAboutRemoval();
    if (answer == QMessageBox::Cancel)
        return;
    // The rows are read inside the action, before changeCatalog() refills the list. The
    // transaction ends with the action, so the deletions are complete before the entries are read
    // again.
    changeCatalog([&] {
        const CatalogTransaction transaction(CDB::instance());
        for (const QTreeWidgetItem *row : ui->twCacheList->selectedItems())
            CDB::instance()->deleteFolderContent(row->data(0, StoredPathRole).toString(), answer == QMessageBox::Yes);
    });
}

void DlgSettingsCache::on_pbDeleteAll_clicked()
{
    const auto answer = askAboutRemoval();
    if (answer == QMessageBox::Cancel)
        return;
    MyProcess process;
    process.emptyCatalog = true;
    process.emptyAll = answer == QMessageBox::Yes;
    changeCatalog([&] { execThreadWithProgress(&process, this); });
}

void DlgSettingsCache::onImportLumoraDb()
{
    const QString chosen = chooseOpenFile(
        this, QCoreApplication::translate("Misc", "Open Lumora Classic database"), {}, "Categories db (*.db);;db");
    if (chosen.isEmpty())
        return;
    const QDir folder = QFileInfo(chosen).dir();
    // Either database may be chosen, and the other is looked for beside it. Choosing
    // "/old/category.db" gives "/old/Lumora.db" for the ratings; choosing "/old/my.db" keeps that
    // for the ratings and takes "/old/category.db" for the categories.
    const bool choseCategories = chosen.endsWith("category.db");
    const QString categoriesPath = choseCategories ? chosen : folder.filePath("category.db");
    const QString ratingsPath = choseCategories ? folder.filePath("Lumora.db") : chosen;

    changeCatalog([&] {
        if (QFile::exists(categoriesPath)) {
            QApplication::setOverrideCursor(Qt::WaitCursor);
            const bool imported = importClassicCategories(categoriesPath);
            // Restored before any message is shown, or the wait cursor would stay over the message
            // box.
            QApplication::restoreOverrideCursor();
            if (!imported) {
                showMessage(
                    this, tr("Error"), tr("Can't import Lumora Classic category database"), QMessageBox::Critical);
                // A failed import of categories also skips the ratings, but changeCatalog() still
                // resumes the lists.
                return;
            }
            CategoryManager::instance()->updateModel();
            showMessage(
                this, {}, tr("Category tree successfully imported into the categories"), QMessageBox::Information);
        }
        if (QFile::exists(ratingsPath))
            importClassicRatings(ratingsPath);
    });
}

void DlgSettingsCache::importClassicRatings(const QString &path)
{
    QList<ClassicRating> ratings;
    if (!readClassicRatings(path, ratings)) {
        showMessage(this, tr("Error"), tr("Can't import Lumora Classic database"), QMessageBox::Critical);
        return;
    }
    if (ratings.isEmpty())
        return;

    // Marks are attached to image ids, so the job puts the files into the catalog first and
    // getImageId() looks them up afterwards. Both steps join folder and name without a separator,
    // so they use the same path.
    const CatalogJob<MyAddFolderProcess> process(new MyAddFolderProcess);
    for (const ClassicRating &file : qAsConst(ratings))
        process->files.append(file.folder + file.name);
    prepareForThumbnails(*process);
    // Must follow prepareForThumbnails(), which may have set a size.
    process->catalogSize = { 0, 0 };
    process->startJob(this);

    CDB *catalog = CDB::instance();
    // Opened after the job, so it spans just the marks, which are written together.
    const CatalogTransaction transaction(catalog);
    for (const ClassicRating &file : qAsConst(ratings))
        addMissingMarks(catalog->getImageId(file.folder + file.name), file.rating, file.colorLabel);
}
