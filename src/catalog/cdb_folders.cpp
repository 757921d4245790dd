// Folder rows, and keeping the catalog in step when files and folders are copied, moved, renamed or deleted.
#include "catalog/cdb.h"

#include "core/catalogsettings.h"
#include "core/pathparts.h"
#include "platform/lastslash.h"

// The base path itself is stored as a bare "@".
QString CDB::withLastSlash(const QString &storedFolder)
{
    // Both spellings of the base path must give one key, or its folder would be found under one
    // and missed under the other. Other paths get a slash at the end, so "@/a" becomes "@/a/",
    // while an empty path stays empty.
    if (storedFolder == "@" || storedFolder == "@/")
        return QStringLiteral("@");
    return storedFolder.endsWith('/') || storedFolder.isEmpty() ? storedFolder : storedFolder + '/';
}

QString CDB::folderKey(const QString &folder)
{
    return withLastSlash(catalogSettings().toStoredPath(folder));
}

CDB::Place CDB::placeOf(const QString &path)
{
    // The slash at the end goes first, so that a folder can be looked up like a file: "x/a/b/"
    // gives the folder "x/a/" and the name "b", not an empty name.
    const QString entry = platform::withoutLastSlash(path);
    return { folderKey(folderOfPath(entry)), fileNameOfPath(entry) };
}

// The first text that sorts behind everything below the folder. A range takes "%" and "_" literally, heeds case
// and uses the index, none of which LIKE does.
QString CDB::endOfSubtree(const QString &folderKey)
{
    // Raises the last character by one: "@/a/" gives "@/a0", as "0" follows "/", so "@/a/x/" lies
    // within the range and "@/ab/" behind it. An empty key gives an empty end, and such a range
    // holds nothing.
    return folderKey.isEmpty() ? folderKey : folderKey.chopped(1) + QChar(folderKey.back().unicode() + 1);
}

int CDB::getFolderId(const QString &folder)
{
    return queryInt("SELECT FolderID FROM Folders WHERE Pathname=?", { folderKey(folder) });
}

bool CDB::hasFolder(const QString &folder)
{
    return getFolderId(folder) >= 0;
}

int CDB::addFolder(const QString &folder)
{
    // Looked up before the write, so that a folder already known costs no write at all.
    int folderId = getFolderId(folder);
    if (folderId >= 0)
        return folderId;
    const int failed = write(Cached, [&] {
        folderId = getFolderId(folder); // another thread or program may have been faster
        if (folderId < 0)
            folderId = insert("Folders", "INSERT INTO Folders ([Pathname]) VALUES(?)", { folderKey(folder) });
    });
    // The id may have been set inside a write that then failed, so it is not handed out.
    return failed ? -1 : folderId;
}

int CDB::getFolders()
{
    // folderList is shared between calls: getFolderPathAt() reads by the index that this fills, so
    // both take the lock. The order by path decides which index a folder gets.
    const auto guard = lock();
    folderList.clear();
    query("SELECT FolderID, Pathname FROM Folders ORDER BY Pathname;", {}, [this](const SqlRow &row) {
        folderList.append({ row.integer(0), row.bytes(1) });
    });
    return folderList.size();
}

QString CDB::getFolderPathAt(int index) const
{
    const auto guard = lock();
    // An index outside the list yields an empty entry and thus an empty path. The list holds UTF-8
    // bytes, decoded only here.
    return QString::fromUtf8(folderList.value(index).pathname);
}

void CDB::clearFolderList()
{
    const auto guard = lock();
    folderList.clear();
}

int CDB::listFolders(QList<TextNumber> &folders)
{
    int code;
    // The error code goes back to the caller, who can so tell a failed query from a catalog
    // without folders.
    folders = queryTextNumbers("SELECT Pathname, FolderID FROM Folders", {}, &code);
    return code;
}

int CDB::getFolderFiles(int folderId, QList<TextNumber> &files)
{
    int code;
    files = queryTextNumbers("SELECT Filename, ImageID FROM Images WHERE FolderID=?", { folderId }, &code);
    return code;
}

int CDB::getFolderOfImage(int imageId)
{
    return queryInt("SELECT FolderID FROM Images WHERE ImageID=?", { imageId });
}

void CDB::copyImage(const QString &path, const QString &newPath)
{
    const Place target = placeOf(newPath);
    write(UserData, [&] { copyImageById(getImageId(path), target.folder, target.name); });
}

void CDB::copyImageById(int imageId, const QString &newFolder, const QString &newName)
{
    if (imageId <= 0)
        return;
    write(UserData, [&] {
        if (getFolderOfImage(imageId) < 0)
            return;
        const int folderId = addFolder(newFolder);
        // A copy onto itself must stop here: placeImage() would take the source for a former row
        // of that name and delete it in favour of the copy.
        if (getImageIdInFolder(newName, folderId) == imageId)
            return;
        // Until it is placed, it has a name that no file has.
        const int copyId = insert("Images",
            "INSERT INTO Images (FolderID, Filename, Size, ModifiedDate, Rating, Color, Meta, Content) "
            "SELECT ?, ?, Size, ModifiedDate, Rating, Color, Meta, Content FROM Images WHERE ImageID=?",
            { folderId, newName + '/', imageId });
        // What hangs on the image by its id is copied row by row to the new id, before the copy
        // gets its place.
        execBound(
            "INSERT INTO TagsTree (ImageID, TagID) SELECT ?, TagID FROM TagsTree WHERE ImageID=?", { copyId, imageId });
        execBound("INSERT INTO ImagesProp (ImageID, Prop, Value) SELECT ?, Prop, Value FROM ImagesProp WHERE ImageID=?",
            { copyId, imageId });
        execBound("INSERT INTO ImagesInfo (ImageID, Width, Height, Orient, Format, Depth, Duration) "
                  "SELECT ?, Width, Height, Orient, Format, Depth, Duration FROM ImagesInfo WHERE ImageID=?",
            { copyId, imageId });
        // Takes the slash off the provisional name, and merges in the marks of a row that already
        // has the name in the target folder.
        placeImage(copyId, folderId, newName);
    });
}

// A row that has the name already may be that of this very file, which comes back after another program has moved it,
// or after a move of ours was killed; or that of an earlier version, which it replaces. So the file gets those marks
// that it lacks; see joinedMarks().
void CDB::placeImage(int imageId, int folderId, const QString &name)
{
    // The order matters: the marks are taken from the former row while it exists, and it is
    // deleted before the name is given to this one, so that two rows do not share a folder and a
    // name.
    const int formerId = getImageIdInFolder(name, folderId);
    if (formerId == imageId)
        return;
    addMarks(formerId, imageId);
    deleteImageById(formerId);
    execBound("UPDATE Images SET Filename=?, FolderID=? WHERE ImageID=?;", { name, folderId, imageId });
    // The thumbnail tables repeat the folder id, which has to follow the image. Rows that have the
    // right one already are left alone.
    execBound("UPDATE Thumbs.Datas SET FolderID=?1 WHERE ImageID=?2 AND FolderID<>?1;", { folderId, imageId });
    execBound("UPDATE Thumbs.DatasExtra SET FolderID=?1 WHERE ImageID=?2 AND FolderID<>?1;", { folderId, imageId });
}

void CDB::mergeFolder(int folderId, int targetId)
{
    // The files are listed in full first, because placeImage() changes the very rows that the
    // query selects by. The folder goes last, once its images have moved to the target.
    QList<TextNumber> files;
    getFolderFiles(folderId, files);
    for (const TextNumber &file : qAsConst(files))
        placeImage(file.number, targetId, file.text);
    deleteFolderById(folderId);
}

// When one prefix lies below the other, a folder may get the path of one that is still to move: that one comes first.
QList<TextNumber> CDB::foldersToRename(const QString &oldPrefix, const QString &newPrefix)
{
    QList<TextNumber> folders
        = queryTextNumbers("SELECT Pathname, FolderID FROM Folders WHERE Pathname>=? AND Pathname<? ORDER BY Pathname",
            { oldPrefix, endOfSubtree(oldPrefix) });
    // From "@/a/" to "@/a/b/" the paths grow, and "@/a/" would land on an existing "@/a/b/"; with
    // the longest first, that one has already become "@/a/b/b/". From "@/a/b/" to "@/a/" it is the
    // reverse, and the shortest goes first.
    const bool growing = newPrefix.size() > oldPrefix.size();
    std::stable_sort(folders.begin(), folders.end(), [=](const TextNumber &a, const TextNumber &b) {
        return growing ? a.text.size() > b.text.size() : a.text.size() < b.text.size();
    });
    return folders;
}

void CDB::renameSubtree(const QString &oldPrefix, const QString &newPrefix)
{
    // With equal prefixes each folder would find itself as the existing one, and mergeFolder()
    // would then delete it.
    if (oldPrefix == newPrefix)
        return;
    for (const TextNumber &folder : foldersToRename(oldPrefix, newPrefix)) {
        // Swaps the prefix and keeps the rest: from "@/a/" to "@/b/", "@/a/x/" loses four
        // characters and becomes "@/b/x/".
        const QString path = newPrefix + folder.text.mid(oldPrefix.size());
        const int existingId = getFolderId(path);
        // On a free path the folder keeps its id, so its images need no change. A path that is
        // taken calls for a merge into the folder there.
        if (existingId < 0)
            execBound("UPDATE Folders SET Pathname=? WHERE FolderID=?", { path, folder.number });
        else
            mergeFolder(folder.number, existingId);
    }
}

void CDB::moveImageById(int imageId, const QString &newFolder, const QString &newName)
{
    if (imageId <= 0)
        return;
    write(UserData, [&] {
        QString folder, name;
        // Stops for an id without a row, and for a row whose file name is empty.
        if (!getImagePath(imageId, folder, name))
            return;
        placeImage(imageId, addFolder(newFolder), newName);
    });
}

void CDB::moveImage(const QString &path, const QString &newPath)
{
    const Place target = placeOf(newPath);
    write(UserData, [&] {
        // The path may be that of a file or a folder. The first call moves its own row in the
        // parent folder, if it has one; the second moves the folder rows at and below it, which a
        // plain file does not have.
        moveImageById(getImageId(path), target.folder, target.name);
        renameSubtree(folderKey(path), folderKey(newPath));
    });
}

void CDB::renameImage(int imageId, const QString &newName)
{
    if (imageId <= 0)
        return;
    write(UserData, [&] {
        const int folderId = getFolderOfImage(imageId);
        if (folderId >= 0)
            placeImage(imageId, folderId, newName);
    });
}

void CDB::renameFolder(int imageId, const QString &parentFolder, const QString &oldName, const QString &newName)
{
    write(UserData, [&] {
        // A list that has not been loaded that far knows no id yet, though the row is there.
        const QString parent = withLastSlash(parentFolder);
        // Given no id, the row is looked up under the old name, so this must happen before the
        // name changes.
        renameImage(imageId > 0 ? imageId : getImageId(parent + oldName), newName);
        renameSubtree(folderKey(parent + oldName), folderKey(parent + newName));
    });
}

void CDB::relocateFolders(
    const QString &oldPrefix, const QString &newPrefix, NewerRows newer, const QSet<int> &stayingImages)
{
    const QString from = withLastSlash(oldPrefix), to = withLastSlash(newPrefix);
    // From "/" the range would take in every stored path that begins with a slash. With equal
    // prefixes each image would find itself under the new path, and under UnderNewPath be deleted
    // as its own double.
    if (from.isEmpty() || from == "/" || to.isEmpty() || to == "/" || from == to)
        return;
    write(UserData, [&] {
        for (const TextNumber &folder : foldersToRename(from, to)) {
            const QString path = to + folder.text.mid(from.size());
            // A folder can be renamed as a whole only if no image is to stay behind and the new
            // path is free. Otherwise its images move one by one.
            if (stayingImages.isEmpty() && !hasFolder(path)) {
                execBound("UPDATE Folders SET Pathname=? WHERE FolderID=?", { path, folder.number });
                continue;
            }
            const int targetId = addFolder(path);
            QList<TextNumber> files;
            getFolderFiles(folder.number, files);
            for (const TextNumber &file : qAsConst(files)) {
                if (stayingImages.contains(file.number))
                    continue;
                // Two rows claim the same name. Under UnderNewPath the one already there stays and
                // takes over the marks; otherwise placeImage() lets the moving row replace it.
                const int presentId = getImageIdInFolder(file.text, targetId);
                if (presentId >= 0 && newer == UnderNewPath) {
                    addMarks(file.number, presentId);
                    deleteImageById(file.number);
                    continue;
                }
                placeImage(file.number, targetId, file.text);
            }
            // The old folder may still hold images that stay. The new one may have been created by
            // addFolder() for nothing, if all of them do.
            deleteFolderIfEmpty(folder.number);
            deleteFolderIfEmpty(targetId);
        }
    });
}

void CDB::deleteImage(const QString &path)
{
    // Holds the lock from the lookup to the deletion, so that the id still means the same row.
    const auto guard = lock();
    deleteImageById(getImageId(path));
}

void CDB::deleteImageById(int imageId)
{
    if (imageId <= 0)
        return;
    write(Cached, [&] {
        deleteThumbnail(imageId);
        execBound("DELETE FROM Images WHERE ImageID=?", { imageId });
    });
}

void CDB::deleteFolderTree(const QString &folder)
{
    // The range begins with the key itself, so the folder goes along with those below it. An empty
    // key matches nothing.
    const QString key = folderKey(folder);
    execBound("DELETE FROM Folders WHERE Pathname>=? AND Pathname<?", { key, endOfSubtree(key) });
}

void CDB::deleteFolderById(int folderId)
{
    if (folderId < 0)
        return;
    write(Cached, [&] {
        // Thumbnails lie in a schema of their own, Thumbs, so they are deleted by folder id before
        // the folder row goes.
        deleteThumbnailsInFolder(folderId);
        execBound("DELETE FROM Folders WHERE FolderID=?", { folderId });
    });
}
