// How an ItemModel is filled: from a folder, an archive, a list of files or the catalog.
#include "items/model/itemmodel.h"

#include "catalog/cdb.h"
#include "catalog/sqlconnection.h"
#include "core/appsettings.h"
#include "core/filetypemanager.h"
#include "core/mythumbsettings.h"
#include "core/pathparts.h"
#include "disk/archive/archivereader.h"
#include "disk/folderwalk.h"
#include "items/categories/catalogrequest.h"
#include "items/model/folderquestion.h"
#include "items/model/itemmodelmanager.h"
#include "items/templates/templatefilecache.h"
#include "platform/lastslash.h"
#include "platform/trace.h"
#include "widgets/diskanswer.h"

#include <QElapsedTimer>

// Someone who walks through the folder tree should not start a pass in each folder.
static const int loaderDelay = 4000;

void ItemModel::resetState(int mode)
{
    currentMode = mode;
    templateCache = std::make_unique<TemplateFileCache>();
    *request = CatalogRequest();
    quickRatingValue = quickLabel = -1;
    quickText.clear();
}

void ItemModel::setMode(int mode, const QString &pathname)
{
    stopLoading();
    stopWatching();
    resetState(mode);
    path = showsFolder() && !pathname.isEmpty() ? platform::withLastSlash(pathname) : pathname;
    foldersRead = showsFolder() && !path.isEmpty() ? QStringList{ path } : QStringList();
    pendingFolder.clear();
    arrivals.clear();
    restlessTimer.setInterval(0);
    keepPath.clear();
    setUnreadable(false);
}

void ItemModel::setUnreadable(bool on, bool withoutPassword)
{
    const bool changed = unreadable != on || encrypted != withoutPassword;
    unreadable = on;
    encrypted = withoutPassword;
    if (changed)
        emit unreadableChanged();
}

void ItemModel::replaceItems(const Items &items)
{
    const Items shown = sorted(listFiltered(items));
    releaseLoader();
    beginResetModel();
    const Items old = std::exchange(all, items);
    itemsByName.clear();
    setVisible(shown);
    rowsOnScreen = {};
    // Started before the views hear of the list, so that one of them can start the loader at once.
    startTimer.start(loaderDelay);
    endResetModel();
    for (ItemData *item : old) {
        if (old.size() > 1 || !all.contains(item)) // openFolderDelayed carries a single record over
            delete item;
    }
    if (old.size() > all.size())
        ItemModelManager::instance()->giveMemoryBackSoon();
}

void ItemModel::setItems(const Items &items)
{
    replaceItems(items);
    emit folderChanged(path);
    startLoading();
}

// Empty when the user has given up waiting for the disk, which a tree may fill.
ItemModel::Items ItemModel::readFolderItems(const QString &folder, bool recursive, QStringList *folders) const
{
    const auto stopped = std::make_shared<std::atomic<bool>>(false);
    const ItemQuestion question = openingQuestion(folder, recursive, *settings, [stopped] { return stopped->load(); });
    const auto listing = askDisk(question).value_or(nullptr);
    *stopped = !listing;
    if (listing)
        *folders = listing->folders;
    return listing ? listing->take() : Items();
}

// While it was read, nobody watched the folder, and another program may still be writing a file.
static std::function<bool()> changeQuestion(const QString &folder, qint64 modified, const ItemModel::Items &items)
{
    const qint64 recently = QDateTime::currentMSecsSinceEpoch() - 5000;
    QVector<QPair<QString, qint64>> young;
    for (const ItemData *item : items) {
        if (item->info()->modifiedMsecs() > recently && !item->isDir())
            young.append({ item->filePath(), item->fileSize() });
    }
    return [=] {
        return platform::readFileFacts(folder).modified != modified
            || std::any_of(young.begin(), young.end(),
                [](const auto &file) { return platform::readFileFacts(file.first).size != file.second; });
    };
}

void ItemModel::applyCatalog(const Items &items) const
{
    ::applyCatalog(items, path, currentMode == SubfoldersMode);
}

ItemModel::Items ItemModel::readArchiveFolder(const QString &innerPath, bool changedOnly)
{
    struct Listing {
        platform::FileFacts facts;
        QVector<ArchiveEntry> entries = {};
        bool whole = false, locked = false;
    };
    // A compressed tar has to be unpacked to its end to be listed.
    const auto read = [archive = archive, innerPath, changedOnly, known = archiveFacts](LongWork &work) {
        Listing listing{ platform::readFileFacts(archive) };
        if (changedOnly && listing.facts.size == known.size && listing.facts.modified == known.modified)
            return listing;
        ArchiveReader reader(archive, &work.stop);
        listing.entries = reader.listFolder(innerPath);
        listing.whole = reader.isOpen() && !reader.isDamaged();
        listing.locked = reader.needsPassword();
        return listing;
    };
    const Listing listing = askDiskForMany(QString(), read).value_or(Listing());
    if (changedOnly && !listing.whole)
        return {};
    archiveFacts = listing.facts;
    Items items{ new ItemData(archive, true) };
    for (const ArchiveEntry &entry : listing.entries)
        items.append(new ItemData(entry));
    setUnreadable(!listing.whole, listing.locked);
    return items;
}

void ItemModel::prefetchIcons(const Items &items) const
{
    const ThumbAppearance &appearance = MyThumbSettings::instance()->appearance;
    for (const ItemData *item : items) {
        if (!item->isIco())
            item->icon(icons(), appearance.displayWidth, appearance.displayHeight);
    }
}

// The file's record that is shown already stays, with what the catalog says of it.
static bool keepRecord(ItemModel::Items *items, ItemData *kept, const QString &path)
{
    const auto twin
        = std::find_if(items->begin(), items->end(), [&](ItemData *item) { return item->filePath() == path; });
    if (twin == items->end())
        return false;
    if (kept->imageId() <= 0)
        kept->applyCatalogRow((*twin)->imageId(), (*twin)->rating(), (*twin)->colorLabel(), (*twin)->isTagged());
    kept->setSidecarDates((*twin)->sidecarDates());
    delete std::exchange(*twin, kept);
    return true;
}

bool ItemModel::readPath(const QString &pathname, bool withSubfolders, const QString &keptFile, const Items &listed)
{
    const QString absolute = QDir::cleanPath(QFileInfo(pathname).absoluteFilePath());
    const ArchivedFile inner = ArchivedFile::fromPath(absolute);
    const auto target = inner || !listed.isEmpty() ? platform::FileFacts() : askForFacts(absolute);
    if (!target)
        return false; // the user has given up waiting for the disk
    releaseLoader();
    if (!inner && listed.isEmpty() && !target->exists) {
        resetState(NoMode);
        return false;
    }

    QElapsedTimer timer;
    timer.start();
    platform::trace("## OPEN FOLDER\n");
    Items items;
    if (inner) {
        setMode(ArchiveMode, platform::withLastSlash(absolute));
        archive = inner.archive;
        items = readArchiveFolder(inner.innerPath);
    } else if (target->isFile && FileTypeManager::instance()->is(absolute, FileTypeManager::Archive)) {
        setMode(ArchiveMode, absolute);
        archive = absolute;
        items = readArchiveFolder(QStringLiteral("/"));
    } else {
        const QString folder = platform::withLastSlash(absolute);
        QStringList folders{ folder };
        if (withSubfolders) {
            stopLoading();
            stopWatching();
            items = readFolderItems(folder, true, &folders);
        }
        const int newMode = items.isEmpty() ? FolderMode : SubfoldersMode;
        if (items.isEmpty())
            items = listed.isEmpty() ? readFolderItems(folder, false, &folders) : listed;
        if (items.isEmpty()) {
            startLoading();
            return false;
        }
        platform::trace("  ## OPEN DB FOLDER ok  %d\n", int(timer.elapsed()));
        setMode(newMode, absolute);
        archive.clear();
        watchFolders();
        foldersRead = folders;
        setUnreadable(folders.isEmpty());
        if (listed.isEmpty()) {
            const auto question = changeQuestion(folder, target->modified, items);
            askDiskAside(nullptr, this, 0, question, [this, folder](bool changed, bool) {
                if (changed && folder == path)
                    onFolderChanged(path);
            });
        }
        watchNewFolders();
    }
    platform::trace("  ## OPEN FOLDER ok  %d\n", int(timer.elapsed()));

    if (!keptFile.isEmpty() && keepRecord(&items, all.first(), keptFile))
        keepPath = keptFile;
    if (AppSettings::instance()->iconProviderBug)
        prefetchIcons(items);
    replaceItems(items);
    if (currentMode != ArchiveMode)
        emit folderChanged(path);
    platform::trace("## OPEN FOLDER done  %d\n", int(timer.elapsed()));
    return true;
}

bool ItemModel::setPathname(const QString &pathname, bool withSubfolders)
{
    return readPath(QString(pathname), withSubfolders, QString());
}

bool ItemModel::openFolder(const QString &pathname, bool withSubfolders)
{
    if (!setPathname(pathname, withSubfolders))
        return false;
    startLoading();
    return true;
}

void ItemModel::reopen(bool withSubfolders)
{
    openFolder(path, withSubfolders);
}

void ItemModel::openFolderDelayed(const QString &filePath, const Items &listed)
{
    const bool keep = all.size() == 1 && all.first()->filePath() == filePath;
    readPath(folderOfPath(filePath), false, keep ? filePath : QString(), listed);
}

int ItemModel::upFolder()
{
    if (currentMode != ArchiveMode)
        return -1;
    const QString current = platform::withoutLastSlash(path);
    const int slash = current.lastIndexOf('/');
    return openFolder(current.left(slash + 1)) ? findRow(current.mid(slash + 1)) : -1;
}

void ItemModel::copyFrom(const ItemModel &other)
{
    const bool filtered = other.quickRatingValue >= 0 || other.quickLabel >= 0 || !other.quickText.isEmpty();
    const bool whole = settings->bypassFilter || (!filtered && other.currentMode != FileListMode);
    Items copies;
    for (const ItemData *item : whole ? other.all : other.visible)
        copies.append(new ItemData(*item));

    int mode = FileListMode;
    if (other.currentMode == ArchiveMode || (whole && other.showsFolder()))
        mode = other.currentMode;
    else if (whole && other.currentMode == NoMode)
        mode = FolderMode;
    const QStringList folders = other.foldersRead;
    const CatalogRequest origin = *other.request;
    setMode(mode, other.pathname());
    *request = origin;
    archive = other.archive;
    if (showsFolder())
        foldersRead = folders;
    setItems(copies);
}

void ItemModel::setFileList(const QStringList &files, const QString &title)
{
    const auto found = askDisk(filesQuestion(files)).value_or(nullptr);
    setMode(FileListMode, title);
    setItems(found ? found->take() : Items());
}

void ItemModel::setCatalogRequest(const CatalogRequest &catalogRequest, const QString &title)
{
    const CatalogRequest wanted = catalogRequest; // it may be our own, which setMode resets
    const auto found = askDisk(catalogQuestion(wanted)).value_or(nullptr);
    if (!found)
        return;
    setMode(CatalogMode, title);
    *request = wanted;
    setItems(found->take());
}

// A folder stands for all files in and below it.
static std::shared_ptr<ItemListing> readAdded(const QStringList &paths)
{
    QStringList files;
    FolderWalk walk;
    for (const QString &added : paths) {
        const platform::FileFacts facts = platform::readFileFacts(added);
        if (facts.isFile)
            files.append(added);
        else if (facts.isDir)
            walk.read(added, [&](const QString &folder, const FolderWalk::Entries &entries) {
                for (const platform::FolderEntry &entry : entries) {
                    if (entry.facts.isFile)
                        files.append(folder + entry.name);
                }
                return true;
            });
    }
    return filesQuestion(files)();
}

void ItemModel::addFiles(const QStringList &paths, int afterRow, bool filterAndSort)
{
    const auto found = askDisk([paths] { return readAdded(paths); }).value_or(nullptr);
    if (!found)
        return;
    stopLoading();
    stopWatching();
    const Items items = found->take();
    const int row = itemAt(afterRow) ? afterRow + 1 : visible.size();
    // Where nothing sorts the list, a filter shows the records again in the order of `all`.
    const int place = itemAt(afterRow) ? all.indexOf(itemAt(afterRow)) + 1 : all.size();
    all = all.mid(0, place) + items + all.mid(place);
    itemsByName.clear();

    resetVisible(
        filterAndSort && afterRow == -1 ? sorted(listFiltered(all)) : visible.mid(0, row) + items + visible.mid(row));
    startLoading();
}

void ItemModel::removeItemsByVisibility(bool shown)
{
    quickText.clear();
    Items staying, leaving;
    for (ItemData *item : qAsConst(all))
        (indexOfItem(item).isValid() == shown ? leaving : staying).append(item);
    all = staying;
    itemsByName.clear();
    resetVisible(sorted(quickFiltered(all)));
    qDeleteAll(leaving);
    startLoading();
    emit filterChanged(quickText);
}

void ItemModel::removeShownItems()
{
    removeItemsByVisibility(true);
}

void ItemModel::removeHiddenItems()
{
    removeItemsByVisibility(false);
}

bool ItemModel::removeFiles(const QModelIndexList &indexes)
{
    if (indexes.isEmpty())
        return false;
    QSet<const ItemData *> records;
    for (const QModelIndex &index : indexes) {
        if (index.column() == NameColumn && itemAt(index.row()) && !borrowsItems)
            records.insert(itemAt(index.row()));
    }
    removeRecords(records);
    startLoading();
    return true;
}

void ItemModel::removeFile(const QString &filePath)
{
    if (currentMode == FileListMode)
        removeFiles({ indexOfFilePath(filePath) });
}
