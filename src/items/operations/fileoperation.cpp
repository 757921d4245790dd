#include "items/operations/fileoperation.h"

#include "catalog/cdb.h"
#include "core/catalogsettings.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/descriptionfile.h"
#include "items/operations/catalogmarks.h"
#include "platform/entrynames.h"
#include "platform/filenote.h"
#include "platform/shell.h"
#include "widgets/diskanswer.h"
#include "widgets/longwork.h"

#include <QDir>

using FileOperation::FileBase;

// With its last "/", a link to a folder would stand for the folder behind it.
static QString entryPath(QString path)
{
    while (path.size() > 1 && path.endsWith('/'))
        path.chop(1);
    return path;
}

bool FileOperation::removeFolder(const QString &folder, const std::atomic<bool> &stop)
{
    const QString path = entryPath(folder);
    const QFileInfo info(path);
    if (info.isSymLink() || !info.isDir())
        return !path.isEmpty() && QFile::remove(path);

    for (const QString &name : platform::entryNames(path)) {
        if (stop || !removeFolder(path + '/' + name, stop))
            return false;
    }
    return QDir().rmdir(path);
}

static bool removeFromDisk(
    const FileBase &file, bool toRecycleBin, MarksToSend &marks, const std::atomic<bool> &stop)
{
    if (toRecycleBin) {
        const QString path = entryPath(file.filePath());
        if (!QFileInfo(path).isSymLink())
            marks.give(path, file.isDir());
        if (platform::moveToTrash({ path }, nullptr))
            return true;
        platform::removeFileNote(path);
        return false;
    }
    return file.isDir() ? FileOperation::removeFolder(file.filePath(), stop) : QFile::remove(file.filePath());
}

static void removeFromCatalog(const FileBase &file)
{
    CDB *catalog = CDB::instance();
    const QString path = entryPath(file.filePath());
    const int nameStart = path.lastIndexOf('/') + 1;
    if (file.imageId() > 0)
        catalog->deleteImageById(file.imageId());
    else
        catalog->deleteImage(catalogSettings().toStoredPath(path.left(nameStart)), path.mid(nameStart));
    if (file.isDir())
        catalog->deleteFolderTree(catalogSettings().toStoredPath(path + '/'));
}

bool FileOperation::deleteFile(const QString &path, bool toRecycleBin)
{
    const File file(path);
    MarksToSend marks;
    if (!removeFromDisk(file, toRecycleBin, marks, {}))
        return false;
    removeFromCatalog(file);
    return true;
}

// The finder has seen the folders when the files were still there: some sidecars can only be told beside their photo.
static std::vector<FileOperation::File> deleteLeftSidecars(const QList<FileBase *> &files, CompanionFinder &finder,
    bool toRecycleBin, MarksToSend &marks, const std::atomic<bool> &stop)
{
    QSet<QString> gone;
    for (const FileBase *file : files) {
        if (file->done)
            gone.insert(file->folderPath() + file->fileName());
    }
    std::vector<FileOperation::File> deleted;
    for (const FileBase *file : files) {
        for (const QString &name : file->done && !file->isDir()
                ? finder.leftSidecars(file->folderPath(), file->fileName(), gone)
                : QStringList()) {
            FileOperation::File sidecar(file->folderPath() + name);
            if (QFileInfo::exists(sidecar.filePath()) && removeFromDisk(sidecar, toRecycleBin, marks, stop))
                deleted.push_back(sidecar);
        }
    }
    return deleted;
}

// Answers whether all have gone.
static bool forgetFiles(
    const QList<FileBase *> &files, const std::vector<FileOperation::File> &leftSidecars, QStringList *sidecars)
{
    DescriptionFile descriptions;
    CatalogTransaction transaction(CDB::instance());
    bool allGone = true;
    for (const FileBase *file : files) {
        allGone &= file->done;
        if (!file->done)
            continue;
        descriptions.removeEntry(entryPath(file->filePath()));
        removeFromCatalog(*file);
        transaction.commitWhenOld();
    }
    for (const FileOperation::File &sidecar : leftSidecars) {
        descriptions.removeEntry(sidecar.filePath());
        removeFromCatalog(sidecar);
        if (sidecars)
            sidecars->append(sidecar.filePath());
    }
    return allGone;
}

bool FileOperation::deleteFiles(const QList<FileBase *> &files, bool toRecycleBin, QStringList *sidecars)
{
    // Once it has begun, a dead server could only be waited for.
    if (files.isEmpty() || !askForFacts(files.first()->filePath()))
        return files.isEmpty();
    bool allGone = false;
    runLongWork(QString(), [&](LongWork &work) {
        MarksToSend marks;
        CompanionFinder finder;
        for (const FileBase *file : files)
            finder.find(file->folderPath(), file->fileName());
        work.count = files.size() > 1 ? files.size() : 0;
        for (; work.done < files.size() && !work.stop; ++work.done) {
            FileBase *file = files.at(work.done);
            file->done = removeFromDisk(*file, toRecycleBin, marks, work.stop);
            file->failed = !file->done && !work.stop;
        }
        allGone = forgetFiles(files, deleteLeftSidecars(files, finder, toRecycleBin, marks, work.stop), sidecars);
    });
    return allGone;
}
