/*
 * Keeps the open item models in step when one of them, or a command, changes files or catalog
 * marks. Models enter and leave through add and remove, and a change in one is passed on to the
 * list from modelsExcept, which leaves its source out. Work that must not meet a running loader
 * goes between stopAll and resumeAll, paired by the owner. What happens to the rows stays with
 * each model: the manager chooses which ones to tell and calls them.
 */
#include "items/model/itemmodelmanager.h"

#include "catalog/cdb.h"
#include "core/catalogsettings.h"
#include "core/pathparts.h"
#include "items/model/itemmodel.h"
#include "items/operations/catalogmarks.h"
#include "items/operations/markwriter.h"
#include "platform/memory.h"

ItemModelManager *ItemModelManager::instance()
{
    // Created by the first call and never deleted. That call has to come from the GUI thread,
    // since the object belongs to the thread that creates it, and the timer and changeMarks rely
    // on that.
    static auto *const manager = new ItemModelManager;
    return manager;
}

ItemModelManager::ItemModelManager()
{
    memoryTimer.setSingleShot(true);
    connect(&memoryTimer, &QTimer::timeout, this, [] { platform::returnFreeMemory(); });
}

void ItemModelManager::add(ItemModel *model)
{
    models.append(model);
    connect(model, &ItemModel::dbDataChanged, this, &ItemModelManager::onDbDataChanged);
    connect(model, &ItemModel::fileChanged, this, &ItemModelManager::onFileChanged);
}

void ItemModelManager::remove(ItemModel *model)
{
    // Ends both connections made in add.
    disconnect(model, nullptr, this, nullptr);
    models.removeOne(model);
    giveMemoryBackSoon();
    // An owner that goes without resuming would otherwise make each later stopAll return early.
    if (suspendingModel == model)
        suspendingModel = nullptr;
}

// At a quiet moment, since every thread that wants memory waits for it.
void ItemModelManager::giveMemoryBackSoon()
{
    constexpr int quietMs = 3000;
    // Starting a running timer begins the wait anew: models removed at 0 and 2 seconds lead to one
    // release at 5.
    memoryTimer.start(quietMs);
}

// Guarded, since a viewer may close when its last file goes.
QList<QPointer<ItemModel>> ItemModelManager::modelsExcept(const QObject *source) const
{
    // A copy, so that models may come or go while a caller walks through it. Callers test each
    // pointer before use; a null source yields all models.
    QList<QPointer<ItemModel>> others;
    for (ItemModel *model : models) {
        if (model != source)
            others.append(model);
    }
    return others;
}

void ItemModelManager::stopAll(ItemModel *owner)
{
    // If A has stopped the models and B asks too, nothing happens, and B's resumeAll is ignored as
    // well because the owner is still A.
    if (suspendingModel)
        return;
    MarkWriter::instance()->finish(); // which may show a window, so before the loop
    for (ItemModel *model : qAsConst(models))
        model->stopLoading(true);
    suspendingModel = owner;
}

void ItemModelManager::resumeAll(ItemModel *owner)
{
    if (owner != suspendingModel)
        return;
    suspendingModel = nullptr;
    for (const QPointer<ItemModel> &model : modelsExcept(nullptr)) {
        if (model)
            model->checkContentOfCurrent();
        // The check may have closed the model, hence the second test. It may also have restarted
        // the loader while merging, or returned early without doing so.
        if (model && !model->loaderRunning)
            model->startLoading();
    }
}

void ItemModelManager::onFilesMoved(ItemModel *source)
{
    for (const QPointer<ItemModel> &model : modelsExcept(source)) {
        // Asks the catalog query again and merges the answer into the rows.
        if (model && model->mode() == ItemModel::CatalogMode)
            model->checkContentOfCurrent();
    }
}

void ItemModelManager::onFilesWritten(const QVector<WrittenFile> &files)
{
    for (const QPointer<ItemModel> &model : modelsExcept(nullptr)) {
        if (model)
            model->onFilesWritten(files);
    }
}

void ItemModelManager::onPicturesWritten(const ItemModel *source, const QStringList &paths)
{
    for (const QPointer<ItemModel> &model : modelsExcept(source)) {
        for (const QString &path : paths) {
            // Tested anew for each path, since handling one picture may close the model. A path
            // that isn't shown gives row -1.
            const int row = model && !model->borrowsItems ? model->indexOfFilePath(path).row() : -1;
            if (row >= 0)
                model->itemProcessedAt(row, Written::Picture);
        }
    }
}

void ItemModelManager::reloadCatalogEntries()
{
    for (ItemModel *model : qAsConst(models)) {
        if (model->borrowsItems || model->mode() == ItemModel::ArchiveMode)
            continue;
        // Not started again here; resumeAll does that.
        model->stopLoading();
        for (ItemData *item : model->allItems()) {
            CatalogEntry entry;
            // Returns the id and fills in the marks through its reference arguments.
            entry.imageId
                = CDB::instance()->getRatingColorTag(item->filePath(), entry.rating, entry.colorLabel, entry.tagged);
            item->setTagged(false, false);
            item->applyCatalogRow(entry);
        }
        model->clearThumbnails();
        model->refreshAllRows();
    }
}

void ItemModelManager::changeMarks(const QString &path, const std::function<void()> &change)
{
    // A loader may just have read the old marks, and would give them back to the catalog.
    const auto stopHolders = [this, path] {
        QList<ItemModel *> holders;
        for (ItemModel *model : qAsConst(models)) {
            if (!model->borrowsItems && !model->recordsOfPath(path).isEmpty())
                holders.append(model);
        }
        for (ItemModel *model : qAsConst(holders))
            model->stopLoading();
        return holders;
    };
    // From another thread the models can't be touched yet, so their loaders are stopped only in
    // the call queued below, and this method may return before the lists have followed.
    if (QThread::currentThread() == thread())
        stopHolders();
    change();
    // By then the file may have marks of its own.
    QMetaObject::invokeMethod(this, [=] {
        // Looked up again, because the holders may have changed since, and for a call from another
        // thread this is the first stop.
        for (ItemModel *model : stopHolders()) {
            for (ItemData *item : model->recordsOfPath(path)) {
                // An empty entry wipes the marks of the old file before the catalog is asked for
                // those of the new one.
                item->applyCatalogRow(CatalogEntry());
                readCatalogMarks(item);
            }
            model->reloadFiles({ path });
        }
    });
}

// All loaders are stopped here.
void ItemModelManager::onItemsRenamed(ItemModel *source, const QHash<QString, QString> &newNameByPath)
{
    for (const QPointer<ItemModel> &model : modelsExcept(source)) {
        if (!model || model->borrowsItems || model->mode() == ItemModel::ArchiveMode)
            continue;
        for (const ItemData *item : model->followRenames(newNameByPath)) {
            // A renamed record that a filter hides has row -1 and needs no repaint.
            if (const int row = model->indexOfItem(item).row(); row >= 0)
                model->itemChangedAt(row);
        }
    }
}

void ItemModelManager::onFolderRenamed(ItemModel *source, const QString &oldFolder, const QString &newFolder)
{
    for (const QPointer<ItemModel> &model : modelsExcept(source)) {
        if (model && !model->borrowsItems)
            model->followFolderRename(oldFolder, newFolder);
    }
    emit folderRenamed(oldFolder, newFolder); // the viewers look for their file in the new list
}

void ItemModelManager::onFilesRemoved(ItemModel *source, const QStringList &paths)
{
    for (const QPointer<ItemModel> &model : modelsExcept(source)) {
        // Calls dropFiles and not announceRemovedFiles, which would report back to this method.
        if (model && !model->borrowsItems)
            model->dropFiles(paths);
    }
}

void ItemModelManager::onDbDataChanged(const QString &, const QStringList &list)
{
    // The model whose signal is being delivered, which is left out.
    for (const QPointer<ItemModel> &model : modelsExcept(sender())) {
        if (model && !model->borrowsItems)
            model->reloadFiles(list);
    }
}

// A list or a catalog result may show the same files under another title, so all models are told.
void ItemModelManager::onFileChanged(const QString &pathname, const QStringList &list)
{
    // A plain call within the slot, so sender() still names the model that emitted.
    onDbDataChanged(pathname, list);
}

#include "moc_itemmodelmanager.cpp"
