#include "items/maintenance/maintenanceprocesses.h"

#include "catalog/cdb.h"
#include "core/catalogsettings.h"
#include "core/jobsettings.h"
#include "items/operations/catalogmarks.h"
#include "platform/lastslash.h"
#include "platform/volumes.h"
#include "widgets/diskanswer.h"
#include "widgets/longwork.h"

#include <QDir>

#include <filesystem>

static bool canBeListed(const QString &folder)
{
    std::error_code error;
    std::filesystem::directory_iterator(QFile::encodeName(folder).constData(), error);
    return !error;
}

bool isGone(const QString &path)
{
    std::error_code error;
    const auto status = std::filesystem::symlink_status(QFile::encodeName(path).constData(), error);
    return status.type() == std::filesystem::file_type::not_found;
}

MyCacheThread::~MyCacheThread()
{
    stop();
}

void MyCacheThread::count(const QStringList &storedFolders)
{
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
        emit updatedCacheInfo(i, files, bytes);
    }
}

void relocateCatalogFolders(const QString &oldPrefix, const QString &newPrefix, LongWork &progress)
{
    assertMayWaitForDisk();
    CDB *catalog = CDB::instance();
    const QString from = platform::withLastSlash(catalogSettings().fromStoredPath(oldPrefix));
    const QString to = platform::withLastSlash(catalogSettings().fromStoredPath(newPrefix));
    QList<TextNumber> folders, files;
    catalog->listFolders(folders);
    QSet<int> staying;
    for (const TextNumber &folder : qAsConst(folders)) {
        const QString path = platform::withLastSlash(catalogSettings().fromStoredPath(folder.text));
        if (progress.stop)
            return;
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
    catalog->relocateFolders(oldPrefix, newPrefix, CDB::UnderNewPath, staying);
}

void MyProcess::run()
{
    CDB *catalog = CDB::instance();
    if (emptyCatalog)
        return catalog->emptyDatabase(true, emptyAll);
    if (options.orphanedFolder || options.orphanedFile)
        removeOrphans();
    catalog->cleanDatabase(options.thumb, options.emptyFolder, options.files, options.optimize);
}

void MyProcess::removeOrphans()
{
    CDB *catalog = CDB::instance();
    CatalogTransaction transaction(catalog);
    QList<TextNumber> folders, files;
    catalog->listFolders(folders);
    for (const TextNumber &folder : qAsConst(folders)) {
        const QString path = catalogSettings().fromStoredPath(folder.text);
        // Below another base path, or on another system: nobody knows here whether it is gone.
        if (QDir::isRelativePath(path) || platform::isVolumeAbsent(path))
            continue;
        if (isGone(path)) {
            if (options.orphanedFolder)
                catalog->deleteUnclassifiedInFolder(folder.number, onlyUnclassified);
        } else if (options.orphanedFile) {
            catalog->getFolderFiles(folder.number, files);
            for (const TextNumber &file : qAsConst(files)) {
                if (isGone(path + '/' + file.text))
                    catalog->deleteUnclassifiedImage(file.number, onlyUnclassified);
            }
        }
        transaction.commitWhenOld();
    }
}

#include "moc_maintenanceprocesses.cpp"
