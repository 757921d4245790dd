/*
 * Deletes files and folders, either into the recycle bin or for good, and then forgets them
 * elsewhere. deleteFiles() first works on the disk and notes the outcome in each file's done flag.
 * Only for those that are gone does it remove the description entry and the catalog record, so a
 * file that stayed keeps both.
 */
#include "browser/operations/fileoperation.h"

#include "browser/sidefiles/descriptionfile.h"
#include "catalog/db/catalogsettings.h"
#include "catalog/db/cdb.h"
#include "platform/shell.h"

#include <QDir>

using FileOperation::FileBase;

// With its last "/", a link to a folder would stand for the folder behind it.
static QString entryPath(QString path)
{
    while (path.size() > 1 && path.endsWith('/'))
        path.chop(1);
    return path;
}

bool FileOperation::removeFolder(const QString &folder)
{
    const QString path = entryPath(folder);
    const QFileInfo info(path);
    // isDir() follows links, so the link test is needed to delete a link itself and not the
    // contents of the folder behind it.
    if (info.isSymLink() || !info.isDir())
        return !path.isEmpty() && QFile::remove(path);

    const QStringList names
        = QDir(path).entryList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot, QDir::NoSort);
    // The first failure ends the recursion; what was deleted before it stays deleted.
    for (const QString &name : names) {
        if (!removeFolder(path + '/' + name))
            return false;
    }
    return QDir().rmdir(path);
}

static void trash(const QList<FileBase *> &files)
{
    QStringList paths;
    for (const FileBase *file : files)
        paths.append(entryPath(file->filePath()));
    QVector<bool> done;
    platform::moveToTrash(paths, &done);
    // The flags run parallel to the paths; value() gives false where an entry is absent.
    for (int i = 0; i < files.size(); ++i)
        files[i]->done = done.value(i);
}

static void removeFromCatalog(const FileBase &file)
{
    CDB *catalog = CDB::instance();
    const QString path = entryPath(file.filePath());
    // For "/a/b/c.jpg" this is 5, which splits the path into "/a/b/" and "c.jpg".
    const int nameStart = path.lastIndexOf('/') + 1;
    if (file.imageId() > 0)
        catalog->deleteImageById(file.imageId());
    else
        catalog->deleteImage(catalogSettings().toStoredPath(path.left(nameStart)), path.mid(nameStart));
    // A folder also takes the records of everything below it along.
    if (file.isDir())
        catalog->deleteFolderTree(catalogSettings().toStoredPath(path + '/'));
}

bool FileOperation::deleteFiles(const QList<FileBase *> &files, bool toRecycleBin)
{
    if (toRecycleBin) {
        trash(files);
    } else {
        for (FileBase *file : files)
            file->done = file->isDir() ? removeFolder(file->filePath()) : QFile::remove(file->filePath());
    }

    DescriptionFile descriptions;
    // Declared outside the loop, so that it spans the catalog changes of all files.
    const CatalogTransaction transaction(CDB::instance());
    bool allGone = true;
    for (const FileBase *file : files) {
        allGone &= file->done;
        if (!file->done)
            continue;
        descriptions.removeEntry(entryPath(file->filePath()));
        removeFromCatalog(*file);
    }
    // False if even one file stayed; an empty list gives true.
    return allGone;
}
