/*
 * Finds catalog entries whose files have gone, removes them, counts the contents of folders and
 * moves entries to a new path. Finding and removing are separate steps: findCatalogOrphans() reads
 * the disk and gathers ids, and MyProcess later deletes these without looking again. Long loops
 * ask for a stop at each folder or file, and a missing file is believed only when the system
 * plainly says so.
 */
#include "items/maintenance/maintenanceprocesses.h"

#include "catalog/cdb.h"
#include "core/catalogsettings.h"
#include "core/jobsettings.h"
#include "items/operations/catalogmarks.h"
#include "platform/entrynames.h"
#include "platform/lastslash.h"
#include "platform/volumes.h"
#include "widgets/diskanswer.h"
#include "widgets/longwork.h"

#include <QDir>
#include <QSet>

#include <filesystem>

static bool isGone(const QString &path)
{
    std::error_code error;
    // Links aren't followed, so a link with a lost target is still there. When access is denied
    // the type is another than not_found, and the entry is kept.
    const auto status = std::filesystem::symlink_status(QFile::encodeName(path).constData(), error);
    return status.type() == std::filesystem::file_type::not_found;
}

QVector<int> goneFiles(const QString &folder, const QList<TextNumber> &entries)
{
    const QStringList present = platform::entryNames(folder);
    const QSet<QString> names(present.begin(), present.end());
    QVector<int> gone;
    for (const TextNumber &entry : entries) {
        // The listing answers for most names at once; only those it lacks cost a question to the
        // disk.
        if (!names.contains(entry.text) && isGone(platform::withLastSlash(folder) + entry.text))
            gone.append(entry.number);
    }
    return gone;
}

CatalogOrphans findCatalogOrphans(const DBCleanOptions &options, LongWork &work)
{
    CDB *catalog = CDB::instance();
    CatalogOrphans orphans;
    QList<TextNumber> folders, files;
    // With neither option the list stays empty and the loop below does nothing.
    if (options.orphanedFolder || options.orphanedFile)
        catalog->listFolders(folders);
    for (work.count = folders.size(); work.done < folders.size() && !work.stop; ++work.done) {
        const TextNumber &folder = folders.at(work.done);
        const QString path = catalogSettings().fromStoredPath(folder.text);
        // Below another base path, or on another system: nobody knows here whether it is gone.
        if (QDir::isRelativePath(path) || platform::isVolumeAbsent(path))
            continue;
        // A lost folder is reported as a whole, and only with its own option. Its files aren't
        // added one by one.
        if (isGone(path)) {
            if (options.orphanedFolder)
                orphans.folders.append(folder.number);
        } else if (options.orphanedFile) {
            catalog->getFolderFiles(folder.number, files);
            orphans.files += goneFiles(path, files);
        }
    }
    return orphans;
}

MyCacheThread::~MyCacheThread()
{
    // A QThread must not be destroyed while it runs, and run() reads the members.
    stop();
}

void MyCacheThread::count(const QStringList &storedFolders)
{
    // The old run must have ended before the flag is reset, or it would carry on, and before the
    // paths change, which it reads without a lock.
    stop();
    stopRequested = false;
    paths = storedFolders;
    giveSettings(this);
    start();
}

void MyCacheThread::stop()
{
    stopRequested = true;
    wait();
}

void MyCacheThread::run()
{
    for (int i = 0; i < paths.size() && !stopRequested; ++i) {
        int files;
        qint64 bytes;
        CDB::instance()->getFolderStats(paths.at(i), files, bytes);
        // The index is the place in the list given to count().
        emit updatedCacheInfo(i, files, bytes);
    }
}

void relocateCatalogFolders(const QString &oldPrefix, const QString &newPrefix, LongWork &progress)
{
    assertMayWaitForDisk();
    CDB *catalog = CDB::instance();
    // The slash at the end keeps "/photos" from matching "/photos2". From "/a/" to "/b/", the file
    // "/a/x/c.jpg" has its copy looked for at "/b/x/c.jpg".
    const QString from = platform::withLastSlash(catalogSettings().fromStoredPath(oldPrefix));
    const QString to = platform::withLastSlash(catalogSettings().fromStoredPath(newPrefix));
    QList<TextNumber> folders, files;
    catalog->listFolders(folders);
    QSet<int> staying;
    for (const TextNumber &folder : qAsConst(folders)) {
        const QString path = platform::withLastSlash(catalogSettings().fromStoredPath(folder.text));
        if (progress.stop)
            return;
        // A folder that isn't there any more has no files to stay behind, so its rows may all
        // move.
        if (QDir::isRelativePath(path) || !path.startsWith(from) || !QFileInfo(path).isDir())
            continue;
        catalog->getFolderFiles(folder.number, files);
        for (const TextNumber &file : qAsConst(files)) {
            if (!QFileInfo::exists(path + file.text))
                continue;
            staying.insert(file.number);
            const QString copy = to + path.mid(from.size()) + file.text;
            if (QFileInfo::exists(copy))
                giveMarksToCopy(path + file.text, copy);
        }
    }
    // A stop must not get here: with a half-filled set, rows of files that are still in the old
    // place would move too.
    if (!progress.stop)
        catalog->relocateFolders(oldPrefix, newPrefix, CDB::UnderNewPath, staying);
}

void MyProcess::run()
{
    CDB *catalog = CDB::instance();
    if (emptyCatalog)
        return catalog->emptyDatabase(true, emptyAll);
    {
        // The block ends the transaction before cleanDatabase() runs, which then finds the orphans
        // already removed. Long lists are committed in parts.
        CatalogTransaction transaction(catalog);
        for (int folder : qAsConst(orphans.folders)) {
            catalog->deleteUnclassifiedInFolder(folder, onlyUnclassified);
            transaction.commitWhenOld();
        }
        for (int file : qAsConst(orphans.files)) {
            catalog->deleteUnclassifiedImage(file, onlyUnclassified);
            transaction.commitWhenOld();
        }
    }
    catalog->cleanDatabase(options.thumb, options.emptyFolder, options.files, options.optimize);
}

#include "moc_maintenanceprocesses.cpp"
