/*
 * Deletes images, folders and thumbnails from the catalog in bulk, and carries ratings, colour
 * labels and categories from one image row to another. The image deletions can be narrowed by one
 * shared SQL condition, unclassified, which picks images with no rating, colour, category or
 * album. Steps that depend on one another run inside one write() call, with images deleted before
 * the folders they leave empty. VACUUM stays outside those calls, since SQLite refuses it within a
 * transaction.
 */
#include "catalog/cdb.h"

#include "catalog/filemarks.h"

// The "+" keeps SQLite off the indexes of these columns, in which nearly every file has a 0.
static const QByteArray unclassified
    = "+Rating=0 AND +Color=0 AND NOT EXISTS (SELECT 1 FROM TagsTree WHERE TagsTree.ImageID=Images.ImageID)"
      " AND NOT EXISTS (SELECT 1 FROM AlbumsLink WHERE AlbumsLink.ImageID=Images.ImageID)";
static const char *const deleteEmptyFolders
    = "DELETE FROM Folders WHERE NOT EXISTS (SELECT 1 FROM Images WHERE Images.FolderID=Folders.FolderID)";

void CDB::deleteImagesWhere(const QByteArray &condition, const SqlValues &values)
{
    // The ids are collected first, then each row goes through deleteImageById. The table must keep
    // the name Images here, because the subqueries of unclassified refer to Images.ImageID.
    for (int imageId : queryInts("SELECT ImageID FROM Images WHERE " + condition, values))
        deleteImageById(imageId);
}

void CDB::deleteFolderIfEmpty(int folderId)
{
    if (queryInt("SELECT ImageID FROM Images WHERE FolderID=? LIMIT 1", { folderId }) < 0)
        deleteFolderById(folderId);
}

void CDB::cleanDatabase(bool purgeAllThumbnails, bool removeEmptyFolders, bool purgeFileData, bool optimize)
{
    write(UserData, [&] {
        if (purgeAllThumbnails)
            deleteAllThumbnails();
        if (purgeFileData) {
            execBound("DELETE FROM Images WHERE " + unclassified);
            // Foreign keys can't reach into an attached file, so thumbnails left behind by the
            // deletion above are found by their missing ids.
            exec("DELETE FROM Thumbs.DatasExtra WHERE ImageID NOT IN (SELECT ImageID FROM Images);"
                 "DELETE FROM Thumbs.Datas WHERE ImageID NOT IN (SELECT ImageID FROM Images);");
        }
        if (removeEmptyFolders)
            exec(deleteEmptyFolders);
    });
    if (optimize) {
        // On a full disk both files stay as they are.
        if (int code = execOutsideTransaction("PRAGMA PAGE_SIZE=8192; VACUUM; VACUUM Thumbs;"))
            reportFailure(code);
    }
}

void CDB::emptyDatabase(bool compact, bool all)
{
    write(UserData, [&] {
        execBound(all ? QByteArray("DELETE FROM Images") : "DELETE FROM Images WHERE " + unclassified);
        exec(deleteEmptyFolders);
        deleteAllThumbnails();
    });
    if (compact)
        execOutsideTransaction("VACUUM;");
}

void CDB::deleteFolderContent(const QString &folder, bool all)
{
    write(UserData, [&] {
        const int folderId = getFolderId(folder);
        if (folderId < 0)
            return;
        // Runs whatever the flag says, so it isn't limited to the images deleted below.
        deleteThumbnailsInFolder(folderId);
        const QByteArray condition = all ? "" : " AND " + unclassified;
        execBound("DELETE FROM Images WHERE FolderID=?" + condition, { folderId });
        deleteFolderIfEmpty(folderId);
    });
}

bool CDB::isClassified(int imageId)
{
    return queryInt("SELECT ImageID FROM Images WHERE ImageID=? AND NOT (" + unclassified + ")", { imageId }) >= 0;
}

void CDB::giveMarksToCopy(int imageId, const QString &copy, const QDateTime &modified, qint64 size)
{
    write(UserData, [&] {
        // Tested first, so that a copy of an unclassified file gets no row of its own from here.
        if (isClassified(imageId))
            addMarks(imageId, getOrCreateImageId(copy, modified, size));
    });
}

void CDB::giveMarksToVersion(int imageId, const QString &version, const QDateTime &modified, qint64 size)
{
    if (imageId <= 0)
        return;
    write(UserData, [&] {
        const int versionId = getOrCreateImageId(version, modified, size);
        // When both names lead to the same row, there is nothing to carry over.
        if (versionId <= 0 || versionId == imageId)
            return;
        setMarks(versionId, joinedMarks(marksOf(imageId), marksOf(versionId), sharedMarks(versionId)));
        addTags(imageId, versionId);
        // What the user has removed here and not from the file must not come in again.
        for (const int prop : { fileMarks, fileKeywords })
            setImageProp(versionId, prop, getImageProp(imageId, prop));
    });
}

// Marks are packed into one number: the low byte is the rating, the bits above it the colour. For
// example, 515 is 0x203, which gives rating 3 and colour 2.
void CDB::setMarks(int imageId, int marks)
{
    execBound("UPDATE Images SET Rating=?, Color=? WHERE ImageID=?", { marks & 0xFF, marks >> 8, imageId });
}

void CDB::addTags(int imageId, int copyId)
{
    // The unique pair (ImageID, TagID) makes OR IGNORE skip categories that the target already
    // has.
    execBound("INSERT OR IGNORE INTO TagsTree (ImageID, TagID) SELECT ?, TagID FROM TagsTree WHERE ImageID=?",
        { copyId, imageId });
}

void CDB::addMarks(int imageId, int copyId)
{
    if (imageId <= 0 || copyId <= 0)
        return;
    setMarks(copyId, joinedMarks(marksOf(copyId), marksOf(imageId), sharedMarks(imageId)));
    addTags(imageId, copyId);
    execBound("INSERT OR IGNORE INTO AlbumsLink (ImageID, AlbumID) SELECT ?, AlbumID FROM AlbumsLink WHERE ImageID=?",
        { copyId, imageId });
}

void CDB::deleteUnclassifiedImage(int imageId, bool onlyUnclassified)
{
    if (onlyUnclassified)
        write(Cached, [&] { deleteImagesWhere("ImageID=? AND " + unclassified, { imageId }); });
    else
        deleteImageById(imageId);
}

void CDB::deleteUnclassifiedInFolder(int folderId, bool onlyUnclassified)
{
    if (!onlyUnclassified)
        return deleteFolderById(folderId);
    write(Cached, [&] {
        deleteImagesWhere("FolderID=? AND " + unclassified, { folderId });
        // The folder row stays as long as a classified image is left in it.
        deleteFolderIfEmpty(folderId);
    });
}
