/*
 * Keeps the albums in Albums and their members in AlbumsLink, one row for each pair of image and
 * album. The tag on an image is itself membership in an album, the one with the id tagAlbumId, so
 * tagging by path first finds or creates the image row through changeImage() and then takes the
 * same path as adding to an album.
 */
#include "catalog/cdb.h"

#include "catalog/catalogschema.h"

QList<TextNumber> CDB::getAlbums()
{
    return queryTextNumbers("SELECT AlbumName, AlbumID FROM Albums WHERE AlbumName<>'Tag' ORDER BY AlbumName");
}

int CDB::getAlbumId(const QString &name)
{
    return queryInt("SELECT AlbumID FROM Albums WHERE AlbumName=?", { name });
}

int CDB::addAlbum(const QString &name)
{
    return insert("Albums", "INSERT INTO Albums (AlbumName) VALUES(?)", { name });
}

bool CDB::renameAlbum(int albumId, const QString &name)
{
    // True stands for success, but also for having no catalog connected, when nothing is written.
    return !isConnected() || !write(UserData, "UPDATE Albums SET AlbumName=? WHERE AlbumID=?", { name, albumId });
}

bool CDB::deleteAlbum(int albumId)
{
    return !isConnected() || !write(UserData, "DELETE FROM Albums WHERE AlbumID=?", { albumId });
}

bool CDB::clearAlbum(int albumId)
{
    return !isConnected() || !write(UserData, "DELETE FROM AlbumsLink WHERE AlbumID=?", { albumId });
}

void CDB::addImagesToAlbum(const QVector<int> &imageIds, int albumId)
{
    // One write spans the whole loop. Since each link is selected from Images, an id that has no
    // row there adds nothing, and a link that exists is passed over.
    write(UserData, [&] {
        for (int imageId : imageIds)
            execBound(
                "INSERT OR IGNORE INTO AlbumsLink (ImageID, AlbumID) SELECT ImageID, ? FROM Images WHERE ImageID=?",
                { albumId, imageId });
    });
}

void CDB::removeImageFromAlbum(const QVector<int> &imageIds, int albumId)
{
    write(UserData, [&] {
        for (int imageId : imageIds)
            execBound("DELETE FROM AlbumsLink WHERE ImageID=? AND AlbumID=?", { imageId, albumId });
    });
}

int CDB::setTagged(const QString &path, bool tagged, qint64 size, const QDateTime &modified)
{
    return changeImage(path, modified, size, [&](int imageId) { setTaggedById(imageId, tagged); });
}

void CDB::setTaggedById(int imageId, bool tagged)
{
    if (imageId <= 0)
        return;
    write(UserData, [&] {
        if (tagged)
            addImagesToAlbum({ imageId }, tagAlbumId);
        else
            removeImageFromAlbum({ imageId }, tagAlbumId);
    });
}

// Called on every change of folder when the user wants it so: most calls find nothing to write.
void CDB::clearTagged()
{
    if (getAlbumImageCount() > 0)
        clearAlbum(tagAlbumId);
}

int CDB::getAlbumImageCount()
{
    return queryInt("SELECT COUNT(*) FROM AlbumsLink WHERE AlbumID=" TAG_ALBUM, {}, 0);
}
