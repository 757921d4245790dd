/*
 * Runs catalog jobs on a thread of their own while a dialog waits in the GUI thread. Each job
 * turns its folders or files into items and gives them to loadItems(), which feeds a thumbnail
 * loader and waits for it in a local event loop. Abort or the end of the thread closes the dialog,
 * after which runUnder() stops the job, waits for it and reports files that were not stored or
 * were excluded.
 */
#include "items/maintenance/folderprocesses.h"

#include "catalog/cdb.h"
#include "core/catalogsettings.h"
#include "core/jobsettings.h"
#include "items/maintenance/maintenanceprocesses.h"
#include "items/maintenance/progressdialogs.h"
#include "items/model/itemmodel.h"
#include "items/thumbnails/thumbloader.h"
#include "platform/entrynames.h"
#include "platform/trace.h"
#include "platform/volumes.h"
#include "widgets/notice.h"
#include "widgets/readerthread.h"

#include <QEventLoop>
#include <QPointer>
#include <QSet>

CatalogFolderProcess::CatalogFolderProcess()
    : catalog(CDB::instance())
{
}

// The flag is for code between two waits, the signal for an event loop that is already waiting in
// loadItems(). The flag is set first, so that whoever is woken by the signal sees it.
void CatalogFolderProcess::stopIt()
{
    stopRequested = true;
    emit stopped();
}

void CatalogFolderProcess::runUnder(QDialog *progress)
{
    QPointer<QDialog> dialog = progress;
    const QPointer<QWidget> parent = progress->parentWidget();
    // Queued, so that a job which ends before exec() has begun still closes the dialog: the call
    // waits until the dialog handles events.
    connect(this, &QThread::finished, dialog, &QDialog::reject, Qt::QueuedConnection);
    giveSettings(this);
    start();
    dialog->exec();
    stopIt(); // Abort closes the dialog early
    delete dialog;
    // The worker changes this count, so it is read only when the thread has really ended.
    if (waitForEnd(this) && notStored > 0)
        showMessage(parent, tr("Catalog"),
            tr("%n file(s) could not be stored in the catalog. Its disk may be full.", nullptr, notStored));
    if (excludedFiles > 0)
        showMessage(parent, tr("Catalog"),
            tr("%n file(s) were left out, since the settings exclude their folder or drive from the catalog.", nullptr,
                excludedFiles));
}

// Tells a failed store from a file that the catalog could not or should not take: folders,
// excluded paths and unreadable files don't count. The disk is asked last.
static bool lacksRow(const ItemData *item)
{
    return !item->isDir() && !item->isParentEntry() && CDB::instance()->isConnected()
        && CDB::instance()->getImageId(item->filePath()) < 0 && catalogSettings().isPathAllowed(item->folderPath())
        && QFileInfo(item->filePath()).isReadable();
}

void CatalogFolderProcess::loadItems(ThumbLoaderThread &loader, const QVector<ItemData *> &items)
{
    QEventLoop loop;
    // Both ways to quit are queued. If the stop or the end of loading falls between the tests
    // below and exec(), a direct quit() would be lost and the loop would wait on; the queued one
    // is delivered once the loop runs.
    connect(this, &CatalogFolderProcess::stopped, &loop, &QEventLoop::quit, Qt::QueuedConnection);
    connect(&loader, &ThumbLoaderThread::loadFinished, &loop, &QEventLoop::quit, Qt::QueuedConnection);
    // The loop as context makes this run on the job's thread. Of each batch only the last name
    // goes to the dialog.
    connect(&loader, &ThumbLoaderThread::loaded, &loop, [&] {
        const QList<ThumbLoaderThread::Result> results = loader.takeResults();
        if (!results.isEmpty()) {
            platform::trace("UPDATE %d\n", results.size());
            emit fileDone(results.last().first->fileName());
        }
    });

    if (!stopRequested && !items.isEmpty()) {
        loader.setFileList({}, items, thumbSize.width(), thumbSize.height(), catalogSize.width(), catalogSize.height(),
            catalogSize.width() != 0, false, catalog);
        if (loader.isBusy())
            loop.exec();
        // The loader was given these very pointers and is used again for the next folder, so it is
        // cleared before the items are freed.
        loader.clear();
        // After a stop, files that were never reached would be counted as failures.
        if (!stopRequested)
            notStored += int(std::count_if(items.begin(), items.end(), lacksRow));
    }
    // Outside the condition, since the items belong to this method even when nothing was loaded.
    qDeleteAll(items);
}

void MyAddFolderProcess::startJob(QWidget *parent)
{
    auto *dialog = new MyProgressDialogEx(tr("Building catalog entries..."), tr("Abort"), parent);
    connect(this, &CatalogFolderProcess::fileDone, dialog, &QProgressDialog::setLabelText);
    // Abort ends exec() in runUnder(), which then stops the thread.
    connect(dialog, &QProgressDialog::canceled, dialog, &QDialog::reject);
    runUnder(dialog);
}

void MyAddFolderProcess::run()
{
    QVector<ItemData *> items;
    // Listing a whole tree can take long, so it gets a way to ask whether to stop.
    if (files.isEmpty())
        items = ItemModel::readFolder(folder, true, false, false, [this] { return stopRequested.load(); });
    for (const QString &path : qAsConst(files)) {
        if (QFileInfo::exists(path))
            items.append(new ItemData(QFileInfo(path)));
    }
    CatalogPathFilter filter;
    // Allowed items move to the front in their old order, and the rest is counted, freed and
    // erased, in that order. With a.jpg allowed and the folder x and x/b.jpg excluded, one item
    // goes to the loader, two are freed and excludedFiles is 1.
    const auto firstExcluded = std::stable_partition(items.begin(), items.end(),
        [&](const ItemData *item) { return item->isParentEntry() || filter.isAllowed(item->folderPath()); });
    excludedFiles = int(std::count_if(firstExcluded, items.end(), [](const ItemData *item) { return !item->isDir(); }));
    qDeleteAll(firstExcluded, items.end());
    items.erase(firstExcluded, items.end());
    ThumbLoaderThread loader;
    loadItems(loader, items);
}

void MyAddFolderProcess2::startJob(QWidget *parent)
{
    if (folders.isEmpty())
        return;
    auto *dialog = new MyProgressDialog(parent);
    dialog->setWindowTitle(tr("Build thumbnails..."));
    connect(this, &CatalogFolderProcess::fileDone, dialog, &MyProgressDialog::setLabelText);
    runUnder(dialog);
}

// Folder by folder, so that Abort costs the others nothing.
void MyAddFolderProcess2::run()
{
    ThumbLoaderThread loader;
    for (const QString &folder : qAsConst(folders)) {
        if (stopRequested)
            return;
        // The old thumbnails go just before their folder is loaded, so folders not reached before
        // Abort keep theirs.
        catalog->deleteFolderThumbnails(folder);
        if (QFileInfo(folder).isDir())
            loadItems(loader, ItemModel::readFolder(folder, false, false, false));
    }
}

void MyAddFolderProcess3::startJob(QWidget *parent)
{
    if (folders.isEmpty())
        return;
    auto *dialog = new MyProgressDialogEx(tr("Check folders..."), tr("Abort"), parent);
    connect(this, &CatalogFolderProcess::fileDone, dialog, &QProgressDialog::setLabelText);
    connect(dialog, &QProgressDialog::canceled, dialog, &QDialog::reject);
    runUnder(dialog);
}

void MyAddFolderProcess3::run()
{
    ThumbLoaderThread loader;
    // synchronize() hands over its new items, and loadItems() frees them even after a stop.
    for (int i = 0; i < folders.size() && !stopRequested; ++i)
        loadItems(loader, synchronize(folders[i]));
}

// Answers the files that are new.
QVector<ItemData *> MyAddFolderProcess3::synchronize(const QString &folder)
{
    QList<TextNumber> entries;
    const int folderId = catalog->getFolderId(folder);
    // An unknown folder, an empty listing, an absent volume or a failed query all end here, before
    // anything is deleted.
    if (folderId < 0 || platform::entryNames(folder).isEmpty() || platform::isVolumeAbsent(folder)
        || catalog->getFolderFiles(folderId, entries) != 0)
        return {};

    // The disk is asked for each entry that the listing lacks: that leaves out hidden files and companions.
    const QVector<int> gone = goneFiles(folder, entries);
    // If the catalog has a.jpg and b.jpg and the folder has a.jpg and c.jpg, b.jpg is in gone and
    // the item of c.jpg is the answer.
    const QVector<ItemData *> present = ItemModel::readFolder(folder, false, false, false);
    QSet<QString> known;
    for (const TextNumber &entry : qAsConst(entries))
        known.insert(entry.text);
    {
        // The disk has been read by now, and the block ends the transaction before the loader
        // starts.
        const CatalogTransaction transaction(catalog);
        for (int i = 0; i < gone.size() && !stopRequested; ++i)
            catalog->deleteUnclassifiedImage(gone[i], onlyUnclassified);
    }

    QVector<ItemData *> newFiles;
    for (ItemData *item : present) {
        if (item->isParentEntry() || item->isDir() || known.contains(item->fileName())) {
            delete item;
        } else {
            platform::trace("NEED TO CHECK <%s>\n", qUtf8Printable(item->filePath()));
            newFiles.append(item);
        }
    }
    return newFiles;
}

#include "moc_folderprocesses.cpp"
