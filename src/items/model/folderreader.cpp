// Turns folders and catalog answers into records. Needs no model; any thread.
#include "catalog/cdb.h"
#include "core/catalogsettings.h"
#include "core/fileviewsettings.h"
#include "disk/folderwalk.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/descriptionfile.h"
#include "disk/sidefiles/sidefile.h"
#include "items/categories/catalogrequest.h"
#include "items/model/folderquestion.h"
#include "metadata/sidecarfile.h"
#include "platform/trace.h"
#include "widgets/diskanswer.h"

#include <QElapsedTimer>

// ExifTool leaves one beside each photo that it has changed. What is left of a photo that has gone stays in sight.
static void markExifToolBackups(const ItemModel::Items &items)
{
    // The key is the lower-case name of the photo that a backup belongs to, so the match ignores
    // case. The names are gathered in a pass of their own, because a backup may stand before or
    // after its photo in the list.
    QHash<QString, ItemData *> backups;
    for (ItemData *item : items) {
        if (!item->isDir() && item->fileName().endsWith(exifToolBackupEnding) && isBackup(item->fileName()))
            backups.insert(originalsOf(item->fileName().toLower()).first(), item);
    }
    // Without backups this loop ends at its first check.
    for (auto item = items.begin(); item != items.end() && !backups.isEmpty(); ++item) {
        // A folder gives null here, so one that merely has the photo's name doesn't hide the
        // backup.
        if (ItemData *backup = (*item)->isDir() ? nullptr : backups.value((*item)->fileName().toLower()))
            backup->setIsCompanion(true);
    }
}

// Marks the files that belong to another file of the same folder, by the extension rules of
// CompanionFiles; those under "*" hold for each extension. It passes over what is already marked,
// so no two files can hide each other by these rules: where each is named as the other's
// companion, the one that comes first in the list stays and the second is skipped when its turn
// comes.
static void markCompanions(const ItemModel::Items &items)
{
    const QHash<QString, QStringList> rules = CompanionFiles::instance()->extensionHash();
    const QStringList general = rules.value("*");
    // On a disk that tells upper from lower case, "a.xmp" and "A.XMP" are two files with one key.
    // A plain hash would keep only one of them.
    QMultiHash<QString, ItemData *> files;
    files.reserve(items.size());
    for (ItemData *item : items) {
        if (!item->isDir())
            files.insert(item->fileName().toLower(), item);
    }

    for (ItemData *item : items) {
        if (item->isDir() || item->isCompanion())
            continue;
        // Backups are judged by their originals alone. They claim no companions for themselves.
        if (isBackup(item->fileName())) {
            // What is left of a photo that has gone stays in sight.
            const QStringList originals = originalsOf(item->fileName().toLower());
            // A backup's name may fit several originals; one that is present is enough to mark it.
            item->setIsCompanion(std::any_of(
                originals.begin(), originals.end(), [&](const QString &original) { return files.contains(original); }));
            continue;
        }
        const QString extension = item->suffix().toLower();
        // The base keeps its dot, so that a suffix can simply be added: with a rule that gives
        // "xmp" to "jpg", "IMG_1.JPG" looks for "img_1.xmp".
        const QString base = item->info()->completeBaseName().toLower() + '.';
        for (QString suffix : general + rules.value(extension)) {
            // "{ext}" stands for the file's own extension. For "IMG_1.JPG" the rule "{ext}.xmp"
            // becomes "jpg.xmp" and finds "img_1.jpg.xmp".
            if (suffix.startsWith(QLatin1String("{ext}")))
                suffix.replace(QLatin1String("{ext}"), extension);
            // Otherwise the file would find itself under its own name and be marked as its own
            // companion.
            if (suffix == extension)
                continue;
            for (auto [file, end] = qAsConst(files).equal_range(base + suffix); file != end; ++file) {
                // A companion counts for the first file that claims it. Later ones don't get the
                // mark for having companions through it.
                if (file.value()->isCompanion())
                    continue;
                file.value()->setIsCompanion(true);
                item->setHasCompanions(true);
            }
        }
    }
}

// With subfolders the list holds files alone.
static ItemModel::Items readItems(
    const QString &folder, const FolderWalk::Entries &entries, bool recursive, bool showCompanions)
{
    QElapsedTimer timer;
    timer.start();
    platform::trace("## Check folder\n");
    DescriptionFile descriptions(folder);
    ItemModel::Items items;
    items.reserve(entries.size());
    SidecarDates sidecars;
    // A sidecar may come later in the listing than its photo, so the dates of all files are
    // gathered before the first record asks for its own.
    for (const platform::FolderEntry &entry : entries) {
        if (entry.facts.isFile)
            sidecars.add(entry.name, entry.facts.modified);
    }
    for (const platform::FolderEntry &entry : entries) {
        if (recursive && entry.facts.isDir)
            continue;
        noteSidecarName(entry.name);
        items.append(new ItemData(folder, entry));
        if (entry.facts.isFile)
            items.last()->setSidecarDates(sidecars.of(entry.name));
        if (!descriptions.isEmpty())
            items.last()->setDescriptionText(descriptions.description(entry.name));
    }
    platform::trace("  ## Check companion  %d\n", int(timer.elapsed()));
    // This is done even when companions are to be shown, and before markCompanions, which leaves
    // marked records as they are.
    markExifToolBackups(items);
    if (!showCompanions)
        markCompanions(items);
    platform::trace("  ## Check companion ok  %d\n", int(timer.elapsed()));
    return items;
}

// Appends the records to items, one folder after the other; the caller owns them, also when the
// answer is false. Both folders and cancel may be empty. A question that was cancelled before its
// start doesn't touch the disk.
bool ItemModel::scanFolder(const QString &folder, Items &items, bool recursive, bool showHidden, bool showCompanions,
    QStringList *folders, const CancelCheck &cancel)
{
    assertMayWaitForDisk();
    if (cancel && cancel())
        return false;
    FolderWalk walk;
    walk.recursive = recursive;
    walk.sorted = false;
    // Both values list hidden entries. The setting only decides whether a walk with subfolders
    // goes into hidden folders.
    walk.hidden = showHidden ? FolderWalk::ListAndEnter : FolderWalk::ListOnly;
    return walk.read(folder, [&](const QString &path, const FolderWalk::Entries &entries) {
        if (folders)
            folders->append(path);
        // Companions are sought among the entries of one folder at a time, so files in different
        // folders never hide each other.
        items += readItems(path, entries, recursive, showCompanions);
        // The check comes after the records were added, so a cancelled walk leaves no folder half
        // listed.
        return !cancel || !cancel();
    });
}

// The result of the scan is dropped: after a cancel or a failure the caller gets what was read
// until then, at least the first record, and owns it.
ItemModel::Items ItemModel::readFolder(
    const QString &folder, bool recursive, bool showHidden, bool showCompanions, const CancelCheck &cancel)
{
    Items items{ new ItemData(folder, true) };
    scanFolder(folder, items, recursive, showHidden, showCompanions, nullptr, cancel);
    return items;
}

// Kinds with a query of their own return from the switch, the others go on to the general filter.
// For a person, an album or the tagged files, the request's mode and folder have no effect.
static QList<CatalogFileEntry> findImages(const CatalogRequest &request)
{
    CDB *catalog = CDB::instance();
    switch (request.kind) {
    case CatalogRequest::Uncategorized:
        return catalog->getImagesWithTag(-1, request.mode, request.folder);
    case CatalogRequest::AllImages:
        return catalog->getAllImages(request.mode, request.folder);
    case CatalogRequest::Person:
        return catalog->getImagesWithProp(CDB::personNames, request.text);
    case CatalogRequest::Album:
        return catalog->getAlbumImages(request.albumId);
    case CatalogRequest::TaggedFiles:
        return catalog->getTaggedImages();
    }
    // "Excellent" and "Red" alone always mean the photos that are both.
    const bool matchAll = request.matchAll || (!request.tagged && request.tagIds.isEmpty());
    return catalog->getImagesByFilter(request.ratings, request.colorLabels, request.tagIds, request.excludedTagIds,
        request.tagged, matchAll, request.mode, request.folder);
}

// Gives one record for each path, in the same order and with duplicates. readCatalogRequestItems
// pairs records and rows by index and relies on this.
QVector<ItemData *> readFileItems(const QStringList &paths)
{
    // Files of many folders may come mixed, and each folder's descriptions are read once.
    std::map<QString, DescriptionFile> descriptions;
    QVector<ItemData *> items;
    items.reserve(paths.size());
    for (const QString &path : paths) {
        // "/photos/" becomes "/photos", while the root "/" stays as it is.
        auto *item = new ItemData(path.size() > 1 && path.endsWith('/') ? path.chopped(1) : path);
        const QString folder = item->folderPath();
        // The description file is only built for a folder that isn't in the map yet; the second
        // argument goes to its constructor.
        DescriptionFile &file = descriptions.try_emplace(folder, folder).first->second;
        if (!file.isEmpty())
            item->setDescriptionText(file.description(item->fileName()));
        items.append(item);
    }
    return items;
}

QVector<ItemData *> readCatalogRequestItems(const CatalogRequest &request)
{
    const QList<CatalogFileEntry> found = findImages(request);
    QStringList paths;
    for (const CatalogFileEntry &file : found)
        paths.append(catalogSettings().fromStoredPath(file.path));
    QVector<ItemData *> items = readFileItems(paths);
    // This must come before folders are taken out below, since the indexes fit only until then.
    for (int i = 0; i < items.size(); ++i)
        items[i]->applyCatalogRow(found.at(i).entry);
    // Folders have rows for their thumbnails. Among "all files" or those without a category, nobody expects one, and
    // what is done to it would reach each file in it.
    if (request.kind == CatalogRequest::AllImages || request.kind == CatalogRequest::Uncategorized) {
        // The files keep their order, and the folders gather at the end as intact pointers that
        // can be deleted. std::remove_if wouldn't promise that for the tail.
        const auto firstFolder
            = std::stable_partition(items.begin(), items.end(), [](const ItemData *item) { return !item->isDir(); });
        qDeleteAll(firstFolder, items.end());
        items.erase(firstFolder, items.end());
    }
    return items;
}

// Reads nothing yet. The question holds copies of its arguments and of the two settings that it
// needs, so it can run later and on another thread.
ItemQuestion folderQuestion(
    const QString &folder, bool recursive, const FileViewSettings &settings, const CancelCheck &cancel)
{
    return [=, hidden = settings.showHiddenFiles, companions = settings.showCompanionFiles] {
        const auto listing = std::make_shared<ItemListing>();
        listing->items.append(new ItemData(folder, true));
        ItemModel::scanFolder(folder, listing->items, recursive, hidden, companions, &listing->folders, cancel);
        return listing;
    };
}

ItemQuestion openingQuestion(
    const QString &folder, bool recursive, const FileViewSettings &settings, const CancelCheck &cancel)
{
    return [=, read = folderQuestion(folder, recursive, settings, cancel)] {
        const auto listing = read();
        applyCatalog(listing->items, folder, recursive);
        return listing;
    };
}

// Asks the catalog once for the whole folder and fills the rows into the records in place. Files
// without a row stay as they were read.
void applyCatalog(const ItemModel::Items &items, const QString &folder, bool recursive)
{
    const QHash<QString, CatalogEntry> rows = CDB::instance()->getFolderImages(folder, recursive);
    if (rows.isEmpty())
        return;
    for (ItemData *item : items) {
        // With subfolders the same name can occur in several folders, so the full path is the key;
        // in a single folder the name will do.
        const auto row = rows.constFind(recursive ? item->filePath() : item->fileName());
        if (row == rows.constEnd() || item->isParentEntry())
            continue;
        item->applyCatalogRow(*row);
        // The catalog would hand out a folder's old thumbnail: it compares no dates where there is no size.
        if (item->isDir() && !CDB::instance()->isStoredDate(row->modifiedDate, item->lastModified()))
            item->invalidateThumbnail();
    }
}

// The catalog is asked when the question runs, not when it is made.
ItemQuestion catalogQuestion(const CatalogRequest &request)
{
    return [=] {
        const auto listing = std::make_shared<ItemListing>();
        listing->items = readCatalogRequestItems(request);
        return listing;
    };
}

// Unlike the answers from the catalog, these records get descriptions but no catalog rows.
ItemQuestion filesQuestion(const QStringList &paths)
{
    return [=] {
        const auto listing = std::make_shared<ItemListing>();
        listing->items = readFileItems(paths);
        return listing;
    };
}
