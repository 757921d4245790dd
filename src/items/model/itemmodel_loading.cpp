// When an ItemModel's thumbnail loader runs, on which list, and what follows a pass.
#include "items/model/itemmodel.h"

#include "catalog/cdb.h"
#include "core/mythumbsettings.h"
#include "items/operations/markwriter.h"
#include "items/thumbnails/thumbloader.h"
#include "platform/trace.h"
#include "platform/volumes.h"

enum ScanHeaders { Always, NotOnRemovable, OnlyOnFixed, Never };

ThumbLoaderThread *ItemModel::loaderObject() const
{
    return loader->loaderThread();
}

// Views without thumbnails need not read every file of a slow disk.
bool ItemModel::drivePermitsLoading() const
{
    using platform::VolumeKind;
    const int policy = MyThumbSettings::instance()->scanHeaders;
    if (drawsThumbnails || policy == Always)
        return true;
    const VolumeKind kind = platform::volumeKind(currentMode == ArchiveMode ? archive : path);
    if (policy == NotOnRemovable)
        return kind != VolumeKind::optical && kind != VolumeKind::removable;
    return policy == OnlyOnFixed && kind == VolumeKind::fixed;
}

void ItemModel::startLoading()
{
    startTimer.stop();
    if (!loadingSuspended)
        watchFolders();
    if (!loadingEnabled || !drivePermitsLoading())
        return;
    Items files = visible;
    // What the quick filter hides may only not have been read yet.
    if (visible.size() < all.size()) {
        const Items listed = listFiltered(all);
        std::copy_if(listed.begin(), listed.end(), std::back_inserter(files), [this](const ItemData *item) {
            return !item->isDir() && !item->isLoaded(false) && !indexOfItem(item).isValid();
        });
    }
    if (files.isEmpty())
        return;

    const MyThumbSettings *options = MyThumbSettings::instance();
    CDB::instance()->setThumbCompression(options->catalog.cacheComp);
    CDB::instance()->setThumbSize(options->catalog.thumbWidth, options->catalog.thumbHeight);
    loader->stop();
    loader->setFileList(currentMode == FolderMode ? path : QString(), files, drawsThumbnails, options->view.onTheFly);
    loaderRunning = loaderHasList = true;
    // The views tell their rows only when these change.
    if (rowsOnScreen.first > 0 || rowsOnScreen.last >= 0)
        setFirstVisualItem(rowsOnScreen.first, rowsOnScreen.last, rowsOnScreen.selected);
}

void ItemModel::stopLoading(bool withWatcher)
{
    startTimer.stop();
    loaderRunning = false;
    loader->stop();
    if (!withWatcher)
        return;
    stopWatching();
    // A command is about to change, move or delete files.
    MarkWriter::instance()->finish();
}

void ItemModel::releaseLoader()
{
    stopLoading();
    if (std::exchange(loaderHasList, false))
        loader->clear();
}

void ItemModel::restartLoading()
{
    startLoading();
    if (loaderRunning && MyThumbSettings::instance()->view.onTheFly && rowsOnScreen.last < 0)
        loaderObject()->wakeUp();
}

void ItemModel::suspendLoading(bool suspend)
{
    loadingSuspended = suspend;
    loadingEnabled = !suspend;
    if (suspend)
        stopLoading(true);
    else
        startLoading();
}

void ItemModel::setThumbnailsEnabled(bool on, int delayMs)
{
    loadingEnabled = on;
    if (on)
        loadingSuspended = false;
    if (on && !visible.isEmpty())
        startTimer.start(delayMs);
}

void ItemModel::setShowThumbnails(bool show)
{
    if (!std::exchange(showsLabels, show) && show)
        refreshLabels();
}

void ItemModel::onTimerStartThread()
{
    startLoading();
}

void ItemModel::setFirstVisualItem(int first_item, int last_item, int selected_item)
{
    rowsOnScreen = { first_item, last_item, selected_item };
    if (!loadingEnabled || !loaderRunning)
        return;
    const int lastRow = visible.size() - 1;
    loader->setFirstItemToLoad(
        qMin(first_item, lastRow), qMin(last_item, lastRow), selected_item <= lastRow ? selected_item : -1, true);
}

void ItemModel::onThumbThreadUpdated(int index)
{
    refreshRow(index);
}

void ItemModel::onThumbThreadFinished(bool completed)
{
    // The signal is queued: since it was sent, a command may have stopped the loader or given it a new list.
    if (!completed || !loaderRunning)
        return;
    if (visible.size() < all.size()) {
        Items found = quickFiltered(all);
        const auto isOut = [this](const ItemData *item) {
            return indexOfItem(item).isValid() || !item->passesFilter(listFilter, false);
        };
        found.erase(std::remove_if(found.begin(), found.end(), isOut), found.end());
        if (!found.isEmpty()) {
            appendVisible(found);
            if (settings->sort != NumberColumn)
                sortList();
            startLoading();
        }
    }
    refilterLoadedItems();
    keepPath.clear();
    const CatalogSettings &catalog = catalogSettings();
    if (catalog.useMaxCache)
        CDB::instance()->purgeThumbnails(catalog.maxCache);
}

void ItemModel::refilterLoadedItems()
{
    const int id = sortMode();
    const bool orderIsKnown = id == NameColumn || id == SizeColumn || id == ModifiedColumn || id == CustomOrder;
    if (borrowsItems || (orderIsKnown && (listFilter & ItemData::ShowOthers)))
        return;

    QSet<const ItemData *> unfit;
    for (const ItemData *item : qAsConst(visible)) {
        if (!item->passesFilter(listFilter, false) && item->filePath() != keepPath)
            unfit.insert(item);
    }
    // A viewer must know before a neighbour takes its file's place. Without one, it would close.
    if (unfit.size() < visible.size())
        announceLeaving(unfit);
    removeRowsIf([&](const ItemData *item) { return unfit.contains(item); });
    // Sorted by their numbers, rows would turn over after each pass. What was put somewhere in a list stays there,
    // unless the order had to wait for what is known now.
    if (id != CustomOrder && id != NumberColumn && !(orderIsKnown && currentMode == FileListMode))
        sortList();
    if (!loaderRunning)
        startLoading();
}

void ItemModel::updateItem(int row, bool emitChanged)
{
    if (!itemAt(row)) {
        platform::trace("##BUG## : updateItem (%d)\n", row);
        return;
    }
    refreshRow(row);
    if (emitChanged)
        emit itemChanged(row, LoadChange | FileChange);
}

void ItemModel::updateItemData(ItemData *item, const ZovFileInfo &info)
{
    const int row = indexOfItem(item).row();
    if (row < 0)
        return;
    item->setInfoValue(info);
    refreshRow(row);
}

void ItemModel::rebuildThumbnails(const Rows &rows)
{
    stopLoading();
    for (int i = 0, count = rows.isEmpty() ? visible.size() : rows.size(); i < count; ++i) {
        if (ItemData *item = itemAt(rows.isEmpty() ? i : rows[i]))
            item->invalidateThumbnail();
    }
    startLoading();
}

void ItemModel::refreshLabels()
{
    for (ItemData *item : qAsConst(borrowsItems ? visible : all))
        item->updateLabels();
    refreshAllRows();
}

void ItemModel::clearThumbnails()
{
    const bool wasLoading = loaderRunning || startTimer.isActive();
    stopLoading();
    for (ItemData *item : qAsConst(borrowsItems ? visible : all)) {
        const bool tagged = item->isTagged(), companion = item->isCompanion();
        item->resetInfo();
        item->setTagged(tagged, false);
        item->setIsCompanion(companion);
    }
    // Callers change the thumbnail size next.
    if (wasLoading)
        startTimer.start(0);
}
