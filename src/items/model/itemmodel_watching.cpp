// How an ItemModel follows the disk: changes are merged row by row, so that the views keep their
// selection, their place and their thumbnails.
#include "items/model/itemmodel.h"

#include "catalog/cdb.h"
#include "core/mythumbsettings.h"
#include "items/categories/catalogrequest.h"
#include "items/model/folderquestion.h"
#include "items/model/itemmodelmanager.h"
#include "items/operations/catalogmarks.h"
#include "platform/folderwatcher.h"
#include "platform/trace.h"
#include "widgets/diskanswer.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QScopedValueRollback>

// Copying many files reports many changes; one reading serves them all.
static const int calmDelay = 2000;
// While a card is imported, a folder may not rest for an hour.
static const int restlessDelay = 5000;

enum ScanMark { Kept = 0, Gone = 2 };

struct ItemModel::FolderChanges {
    Items added;
    QSet<const ItemData *> removed;
    Items rewritten;
    Items described; // only their description or a sidecar is new
    Items marked;    // by another process
    Items uncovered; // companions of what has gone
};

static const char readingName[] = "reading";

static bool isGone(const QString &path)
{
    const platform::FileFacts facts = platform::readFileFacts(path);
    return !facts.exists && !facts.isSymLink;
}

static QStringList goneAmong(const QStringList &paths)
{
    QStringList gone;
    std::copy_if(paths.begin(), paths.end(), std::back_inserter(gone), isGone);
    return gone;
}

static void registerInCatalog(const ItemModel::Items &items)
{
    if (items.isEmpty())
        return;
    CDB *catalog = CDB::instance();
    const CatalogTransaction transaction(catalog);
    CatalogPathFilter filter;
    for (ItemData *item : items) {
        if (item->imageId() > 0 || !item->info()->isFile() || item->info()->isHidden()
            || !filter.isAllowed(item->folderPath()))
            continue;
        item->setImageId(catalog->getOrAddImage(item->filePath(), item->lastModified(), item->fileSize()));
    }
}

// Another process may have given others since. Answers the records that they are new to. With the loader at rest, which
// may hold those of before.
static ItemModel::Items takeMarks(const QVector<QPair<ItemData *, CatalogEntry>> &entries)
{
    QVector<int> imageIds;
    for (const auto &entry : entries)
        imageIds.append(entry.second.imageId);
    QSet<int> withCategories;
    for (const auto &assignment : CDB::instance()->getImagesTags(imageIds))
        withCategories.insert(assignment.first);
    ItemModel::Items marked;
    CatalogPathFilter filter;
    for (auto [item, entry] : entries) {
        // The catalog reads no files on memory cards, so a mark that it lacks there may be the file's. Only such a mark
        // is worth the question, for which the GUI thread waits.
        const int rating = entry.rating ? entry.rating : item->rating();
        const int label = entry.colorLabel ? entry.colorLabel : item->colorLabel();
        if ((rating != entry.rating || label != entry.colorLabel) && !filter.isAllowed(item->folderPath())) {
            entry.rating = rating;
            entry.colorLabel = label;
        }
        if (item->takeCatalogMarks(entry, withCategories.contains(entry.imageId)))
            marked.append(item);
    }
    return marked;
}

void ItemModel::watchFolders()
{
    if (watching || !showsFolder())
        return;
    watching = true;
    watchNewFolders();
    if (!pendingFolder.isEmpty())
        checkTimer.start(calmDelay);
}

void ItemModel::watchNewFolders()
{
    if (watching)
        watcher->addPaths(foldersRead);
}

// A change that was reported before stays pending.
void ItemModel::stopWatching()
{
    watching = false;
    // What a command of ours does next makes a listing outdated that is still on its way.
    if (QObject *reading = findChild<QObject *>(readingName, Qt::FindDirectChildrenOnly)) {
        delete reading;
        pendingFolder = path;
    }
    checkTimer.stop();
    restlessTimer.stop();
    watcher->removePaths(watcher->directories());
}

void ItemModel::onFolderChanged(const QString &pathname)
{
    platform::trace("\n\n### onFolderChanged %s \n\n", qUtf8Printable(pathname));
    pendingFolder = pathname;
    if (!watching)
        return;
    checkTimer.start(calmDelay);
    if (!restlessTimer.isActive())
        restlessTimer.start(qMax(restlessDelay, restlessTimer.interval()));
}

// The check that follows the last change is still to come.
void ItemModel::onFolderRestless()
{
    // Our own copy or move may be at work. A file that is found before its catalog row has followed it
    // would get a second row, and ratings given to that one would be lost with it.
    if (QApplication::activeModalWidget())
        return;
    QElapsedTimer clock;
    clock.start();
    readAgain(true);
    // The window waits for the reading, so a large tree is read less often.
    restlessTimer.setInterval(int(10 * clock.elapsed()));
}

void ItemModel::onCheckFolder()
{
    if (pendingFolder.isEmpty() || !showsFolder())
        return;
    const QScopedValueRollback<bool> unasked(followingOthers, true);
    checkContent(path);
}

void ItemModel::checkContentOfCurrent()
{
    checkContent(path);
}

void ItemModel::checkContent(const QString &folder)
{
    if (folder.isEmpty() || borrowsItems)
        return;
    pendingFolder.clear();
    checkTimer.stop();
    restlessTimer.stop();
    readAgain(false);
}

void ItemModel::readAgain(bool moreToCome)
{
    platform::trace("CheckContent...\n");
    if (currentMode == FileListMode)
        return dropMissingFiles();
    const bool isAsked = !followingOthers && !moreToCome;
    const auto merge = [=](const Items &fresh) {
        stopLoading();
        if (isAsked && showsFolder())
            applyCatalog(fresh);
        mergeChanges(computeFolderChanges(fresh), moreToCome);
    };
    if (currentMode == CatalogMode) {
        stopLoading();
        if (const auto found = askDisk(catalogQuestion(*request)).value_or(nullptr))
            merge(found->take());
        else
            restartLoading();
        return;
    }
    if (currentMode == ArchiveMode) {
        const QString inner = path.mid(archive.size() + 1);
        if (const Items fresh = readArchiveFolder(inner.isEmpty() ? "/" : inner, true); !fresh.isEmpty())
            merge(fresh);
        return;
    }
    if (!showsFolder())
        return;

    const auto takeOver = [=](const std::shared_ptr<ItemListing> &listing) {
        // A folder that can't be read just now says nothing about its files.
        setUnreadable(listing->folders.isEmpty());
        if (unreadable)
            return;
        foldersRead = listing->folders;
        watchNewFolders();
        merge(listing->take());
    };
    const ItemQuestion question = folderQuestion(path, currentMode == SubfoldersMode, *settings);
    if (isAsked) {
        if (const auto listing = askDisk(question).value_or(nullptr))
            takeOver(listing);
        return;
    }

    // Nobody has asked for it, so nobody waits for a slow disk.
    static QThreadPool *const pool = newDiskPool(16);
    const int patience = 100;
    if (findChild<QObject *>(readingName, Qt::FindDirectChildrenOnly)) {
        pendingFolder = path;
        return;
    }
    auto *reading = new QObject(this);
    reading->setObjectName(readingName);
    askDiskAside(pool, reading, patience, question, [=](const std::shared_ptr<ItemListing> &listing, bool) {
        reading->setObjectName(QString());
        reading->deleteLater();
        {
            const QScopedValueRollback<bool> unasked(followingOthers, true);
            takeOver(listing);
        }
        if (watching && !pendingFolder.isEmpty() && !checkTimer.isActive())
            checkTimer.start(calmDelay);
    });
}

// Takes the fresh records over: each is either listed as added or deleted.
ItemModel::FolderChanges ItemModel::computeFolderChanges(const Items &fresh)
{
    stopLoading();
    const auto keyOf
        = [this](const ItemData *item) { return currentMode == FolderMode ? item->fileName() : item->filePath(); };
    QHash<QString, ItemData *> current;
    current.reserve(all.size());
    for (ItemData *item : qAsConst(all)) {
        item->setScanMark(Gone);
        current.insert(keyOf(item), item);
    }

    FolderChanges changes;
    QVector<QPair<ItemData *, CatalogEntry>> entries;
    for (ItemData *found : fresh) {
        ItemData *item = current.value(keyOf(found));
        if (!item) {
            changes.added.append(found);
            continue;
        }
        item->setScanMark(Kept);
        const bool rewritten = !item->isParentEntry()
            && (item->fileSize() != found->fileSize()
                || item->info()->modifiedMsecs() != found->info()->modifiedMsecs());
        if (rewritten) {
            const bool tagged = item->isTagged();
            item->refreshFrom(*found);
            item->setTagged(tagged, false);
            // The catalog takes a folder's thumbnail for current whatever its date.
            if (item->isDir())
                item->invalidateThumbnail();
        }
        const bool hasNewSidecar = item->followSidecars(found->sidecarDates());
        if (rewritten || hasNewSidecar || item->description() != found->description()) {
            item->setDescriptionText(found->description());
            (rewritten ? changes.rewritten : changes.described).append(item);
        }
        if (const int marks = int(found->ratingAndLabel()); found->imageId() > 0)
            entries.append({ item, { found->imageId(), 0, {}, marks & 0xFF, marks >> 8, found->isTagged() } });
        if (item->isCompanion() && !found->isCompanion() && !indexOfItem(item).isValid())
            changes.uncovered.append(item);
        item->setIsCompanion(found->isCompanion());
        item->setHasCompanions(found->hasCompanions());
        delete found;
    }
    changes.marked = takeMarks(entries);
    for (const ItemData *item : qAsConst(all)) {
        if (item->scanMark() == Gone)
            changes.removed.insert(item);
    }
    return changes;
}

void ItemModel::mergeChanges(const FolderChanges &changes, bool moreToCome)
{
    QStringList removedFiles;
    for (const ItemData *item : changes.removed) {
        if (indexOfItem(item).isValid())
            removedFiles.append(item->filePath());
    }
    removeRecords(changes.removed);

    const Items stillShown = quickFiltered(visible);
    if (stillShown.size() < visible.size()) {
        const QSet<const ItemData *> hidden = QSet<const ItemData *>(visible.begin(), visible.end())
            - QSet<const ItemData *>(stillShown.begin(), stillShown.end())
            - QSet<const ItemData *>{ recordsOfPath(keepPath).value(0) };
        announceLeaving(hidden);
        removeRowsIf([&](const ItemData *item) { return hidden.contains(item); });
    }
    announceMarks(changes.marked);
    Rows changedRows;
    for (const ItemData *item : changes.rewritten + changes.described)
        changedRows.append(indexOfItem(item).row());
    refreshRange(changedRows);
    for (const ItemData *item : changes.rewritten) {
        if (const int row = indexOfItem(item).row(); row >= 0)
            emit itemChanged(row, WholeChange);
    }
    for (const ItemData *item : changes.described) {
        if (const int row = indexOfItem(item).row(); row >= 0)
            emit itemChanged(row, FileChange);
    }

    // A file that was moved here brings its rating and tag along.
    if (showsFolder() && !changes.added.isEmpty())
        applyCatalog(changes.added);
    if (currentMode != ArchiveMode)
        registerInCatalog(changes.added);
    all += changes.added;
    if (!changes.added.isEmpty())
        itemsByName.clear();
    const Items arrived = sorted(quickFiltered(changes.added));
    for (const ItemData *item : arrived)
        arrivals.insert(item->filePath());
    const Items newRows = sorted(quickFiltered(changes.uncovered)) + arrived;
    appendVisible(newRows);
    emit changed();
    // New files get selected. Every few seconds, that would take the selection from a user who sorts
    // out the first photos while the others arrive.
    if (!moreToCome)
        announceArrivals();
    if (!newRows.isEmpty() && !MyThumbSettings::instance()->newFilesAtBottom)
        sortList();
    restartLoading();
    // Some may only be hidden now.
    if (!removedFiles.isEmpty())
        askDiskAside(
            nullptr, this, 100, [removedFiles] { return goneAmong(removedFiles); },
            [this](const QStringList &gone, bool) { announceRemovedFiles(gone); });
}

// Files that have been sorted in since they came are not new any more.
void ItemModel::announceArrivals()
{
    const QSet<QString> paths = std::exchange(arrivals, {});
    int first = visible.size();
    while (first > 0 && paths.contains(visible[first - 1]->filePath()))
        --first;
    if (first < visible.size())
        emit itemsAdded(first, visible.size() - 1);
}

void ItemModel::announceMarks(const Items &marked)
{
    Rows rows;
    for (const ItemData *item : marked) {
        if (const int row = indexOfItem(item).row(); row >= 0)
            rows.append(row);
    }
    if (rows.isEmpty())
        return;
    refreshRange(rows);
    for (int row : qAsConst(rows))
        emit itemChanged(row, CatalogChange);
    emitDbDataChanged(rows);
}

void ItemModel::dropMissingFiles()
{
    QStringList paths;
    for (const ItemData *item : qAsConst(all)) {
        if (item->isRenamable())
            paths.append(item->filePath());
    }
    const QStringList missing = askDisk([paths] { return goneAmong(paths); }).value_or(QStringList());
    dropFiles(missing);
    announceRemovedFiles(missing);

    stopLoading();
    const QHash<QString, CatalogEntry> rows = CDB::instance()->getImages(paths);
    QVector<QPair<ItemData *, CatalogEntry>> entries;
    for (ItemData *item : qAsConst(all)) {
        if (const auto row = rows.constFind(item->filePath()); row != rows.constEnd())
            entries.append({ item, *row });
    }
    announceMarks(takeMarks(entries));
    restartLoading();
}

void ItemModel::dropFiles(const QStringList &paths)
{
    QSet<const ItemData *> records;
    for (const QString &file : paths) {
        for (const ItemData *item : recordsOfPath(file))
            records.insert(item);
    }
    if (records.isEmpty())
        return;
    const bool wasLoading = loaderRunning || startTimer.isActive();
    removeRecords(records);
    if (wasLoading)
        startLoading();
}

void ItemModel::announceRemovedFiles(const QStringList &paths)
{
    for (const QString &file : paths)
        emit fileRemoved(file);
    // Other views of a folder have watchers of their own.
    if (!paths.isEmpty() && !showsFolder())
        ItemModelManager::instance()->onFilesRemoved(this, paths);
}

void ItemModel::reloadFiles(const QStringList &paths)
{
    Items records;
    for (const QString &file : paths)
        records += recordsOfPath(file);
    const auto hasNoFile = [](const ItemData *item) { return !item->isRenamable(); };
    records.erase(std::remove_if(records.begin(), records.end(), hasNoFile), records.end());
    QStringList files;
    for (const ItemData *item : qAsConst(records))
        files.append(item->filePath());
    const auto readFacts = [files] {
        QVector<platform::FileFacts> facts;
        for (const QString &file : files)
            facts.append(platform::readFileFacts(file));
        return facts;
    };
    const auto facts = records.isEmpty() ? std::nullopt : askDisk(readFacts);
    if (!facts)
        return;

    stopLoading();
    Rows rows;
    for (int i = 0; i < records.size(); ++i) {
        ItemData *item = records[i];
        const bool companion = item->isCompanion();
        static_cast<ItemFileInfo *>(item->info())->setFacts(facts->at(i));
        item->resetInfo();
        item->setIsCompanion(companion);
        // The loader never comes to a hidden record, and to a shown one maybe much later.
        readCatalogMarks(item);
        rows.append(indexOfItem(item).row());
    }
    refreshRange(rows);
    startLoading();
}
