/*
 * Removes files and folders from disk, then their sidecars, descriptions and catalog rows.
 * deleteFiles() does the disk work in one long task and the catalog in a second, with `gone`
 * carrying what was really removed from one to the other. Each file's `done` decides whether its
 * sidecars, description and row go too, so it must be set before those steps.
 */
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
    // "/a/b//" becomes "/a/b", while "/" alone stays as it is.
    while (path.size() > 1 && path.endsWith('/'))
        path.chop(1);
    return path;
}

// With all that is in it, for good. Links are removed, never entered.
static bool removeFolder(const QString &folder, const std::atomic<bool> &stop)
{
    const QString path = entryPath(folder);
    const QFileInfo info(path);
    // A link to a folder is removed as a file here, which leaves the folder behind it untouched.
    // An empty path is refused.
    if (info.isSymLink() || !info.isDir())
        return !path.isEmpty() && QFile::remove(path);

    for (const QString &name : platform::entryNames(path)) {
        const QString entry = path + '/' + name;
        // The first entry that fails or a stop ends the whole descent. What was removed until then
        // stays removed, and the folders above it remain.
        if (!mayBegin(entry, stop) || !removeFolder(entry, stop))
            return false;
    }
    return QDir().rmdir(path);
}

static bool removeFromDisk(
    const FileBase &file, bool toRecycleBin, const MarksToSend &marks, const std::atomic<bool> &stop)
{
    if (toRecycleBin) {
        const QString path = entryPath(file.filePath());
        // The marks must be given before the move, while the file still has this path. If the move
        // fails, the note is taken off again below.
        if (!QFileInfo(path).isSymLink())
            marks.give(&file);
        if (platform::moveToTrash({ path }, nullptr))
            return true;
        platform::removeFileNote(path);
        return false;
    }
    return file.isDir() ? removeFolder(file.filePath(), stop) : QFile::remove(file.filePath());
}

static void removeFromCatalog(const FileBase &file)
{
    CDB *catalog = CDB::instance();
    const QString path = entryPath(file.filePath());
    // Without an id, as with the default of -1, the row is found by its path.
    if (file.imageId() > 0)
        catalog->deleteImageById(file.imageId());
    else
        catalog->deleteImage(path);
    if (file.isDir())
        catalog->deleteFolderTree(path);
}

bool FileOperation::deleteFile(const QString &path, bool toRecycleBin)
{
    File file(path);
    // The `{}` is a stop flag of its own that stays false, so this removal can't be interrupted.
    if (!removeFromDisk(file, toRecycleBin, MarksToSend({ &file }), {}))
        return false;
    removeFromCatalog(file);
    return true;
}

static bool answersSoon(const QString &path)
{
    constexpr int patienceMs = 2000;
    // Shared with the reader, which may still be waiting for the disk and release it long after
    // this function has given up.
    const auto answered = std::make_shared<QSemaphore>();
    readAside([=] {
        platform::readFileFacts(path);
        answered->release();
    });
    return answered->tryAcquire(1, patienceMs);
}

static std::vector<FileOperation::File> deleteLeftSidecars(const QList<FileBase *> &files, bool toRecycleBin)
{
    // Only files that are really gone count, so a photo whose deletion failed keeps its sidecars.
    QStringList gone;
    for (const FileBase *file : files) {
        if (file->done && !file->isDir())
            gone.append(file->folderPath() + file->fileName());
    }
    std::vector<FileOperation::File> sidecars;
    for (const QString &path : leftSidecars(gone))
        sidecars.emplace_back(path);
    // Pointers into the vector are taken only once it is full, since growing would move its
    // elements.
    QList<FileBase *> list;
    for (FileOperation::File &sidecar : sidecars)
        list.append(&sidecar);
    const MarksToSend marks(list);
    for (FileBase *sidecar : qAsConst(list)) {
        // Sidecars after this one keep `done` false and are dropped from the result below, so
        // their descriptions and rows stay.
        if (!answersSoon(sidecar->filePath()))
            break;
        sidecar->done = QFileInfo::exists(sidecar->filePath()) && removeFromDisk(*sidecar, toRecycleBin, marks, {});
    }
    const auto stays = [](const FileBase &sidecar) { return !sidecar.done; };
    sidecars.erase(std::remove_if(sidecars.begin(), sidecars.end(), stays), sidecars.end());
    return sidecars;
}

static void removeDescriptions(const QList<const FileBase *> &files)
{
    DescriptionFile descriptions;
    for (const FileBase *file : files)
        descriptions.removeEntry(entryPath(file->filePath()));
}

bool FileOperation::deleteFiles(const QList<FileBase *> &files, bool toRecycleBin, QStringList *deletedSidecars)
{
    // Once it has begun, a dead server could only be waited for.
    if (files.isEmpty() || !askForFacts(files.first()->filePath()))
        return files.isEmpty();
    // `gone` will point into `sidecars`, so both live out here until the catalog step is over.
    QList<const FileBase *> gone;
    std::vector<File> sidecars;
    runLongWork(QString(), [&](LongWork &work) {
        const MarksToSend marks(toRecycleBin ? files : QList<FileBase *>());
        work.count = files.size() > 1 ? files.size() : 0;
        for (; work.done < files.size() && !work.stop; ++work.done) {
            FileBase *file = files.at(work.done);
            file->done = mayBegin(file->filePath(), work.stop) && removeFromDisk(*file, toRecycleBin, marks, work.stop);
            // A stop leaves both flags false, also for a folder that has lost a part of its
            // content.
            file->failed = !file->done && !work.stop;
        }
        // The work may have been stopped because the disk has died.
        const bool answers = answersSoon(files.first()->filePath());
        // If the disk is silent, sidecars and descriptions are left alone, but the rows of the
        // files already deleted still go.
        if (answers)
            sidecars = deleteLeftSidecars(files, toRecycleBin);
        std::copy_if(
            files.begin(), files.end(), std::back_inserter(gone), [](const FileBase *file) { return file->done; });
        for (const File &sidecar : sidecars) {
            gone.append(&sidecar);
            if (deletedSidecars)
                deletedSidecars->append(sidecar.filePath());
        }
        if (answers)
            removeDescriptions(gone);
    });
    // A step of its own, since with many files it takes as long as their deletion.
    runLongWork(QCoreApplication::translate("FileOperation", "Updating the catalog..."), [&](LongWork &work) {
        work.count = gone.size();
        CatalogTransaction transaction(CDB::instance());
        for (const FileBase *file : qAsConst(gone)) {
            ++work.done;
            removeFromCatalog(*file);
            transaction.commitWhenOld();
        }
    });
    // Sidecars that could not be removed don't make the result false.
    return std::all_of(files.begin(), files.end(), [](const FileBase *file) { return file->done; });
}
