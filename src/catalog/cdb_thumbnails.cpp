// The thumbnail file. Encoding and decoding happen outside the lock, so other threads do not wait for them.
#include "catalog/cdb.h"

#include "catalog/blobtext.h"
#include "catalog/thumbnailrecord.h"

void CDB::setThumbCompression(int mode)
{
    thumbCompression = mode;
}

void CDB::setThumbSize(int width, int height)
{
    thumbWidth = width;
    thumbHeight = height;
}

QByteArray CDB::encodeThumbnail(const ZOV_BITMAP &bitmap) const
{
    return encodeThumbnailRecord(bitmap, thumbCompression);
}

bool CDB::decodeThumbnail(const QByteArray &storedText, ZOV_BITMAP *bitmap)
{
    return decodeThumbnailRecord(BlobText::decoded(storedText).value_or(QByteArray()), bitmap);
}

void CDB::writeThumbnail(int imageId, int folderId, const QByteArray &storedText, int recordLength)
{
    execBound("REPLACE INTO Thumbs.DatasExtra (ImageID, FolderID, Created, Size) VALUES(?, ?, ?, ?)",
        { imageId, folderId, QDateTime::currentSecsSinceEpoch(), recordLength });
    execBound("REPLACE INTO Thumbs.Datas (ImageID, FolderID, Data) VALUES(?, ?, ?)", { imageId, folderId, storedText });
}

QByteArray CDB::readThumbnailText(int imageId)
{
    QByteArray storedText;
    query("SELECT Data FROM Thumbs.Datas WHERE ImageID=?1 "
          "AND +FolderID=ifnull((SELECT FolderID FROM Images WHERE ImageID=?1), -1)",
        { imageId }, [&](const SqlRow &row) { storedText = row.bytes(0); });
    return storedText;
}

void CDB::getFolderStats(const QString &folder, int &imageCount, qint64 &thumbnailBytes)
{
    imageCount = 0;
    thumbnailBytes = 0;
    query("SELECT (SELECT count(*) FROM Images WHERE FolderID=Folders.FolderID), "
          "(SELECT sum(Size) FROM Thumbs.DatasExtra WHERE FolderID=Folders.FolderID) FROM Folders WHERE Pathname=?",
        { folderKey(folder) }, [&](const SqlRow &row) {
            imageCount = row.integer(0);
            thumbnailBytes = row.bigInteger(1);
        });
}

void CDB::deleteThumbnail(int imageId)
{
    execBound("DELETE FROM Thumbs.DatasExtra WHERE ImageID=?", { imageId });
    execBound("DELETE FROM Thumbs.Datas WHERE ImageID=?", { imageId });
}

void CDB::deleteThumbnailsInFolder(int folderId)
{
    execBound("DELETE FROM Thumbs.DatasExtra WHERE FolderID=?", { folderId });
    execBound("DELETE FROM Thumbs.Datas WHERE FolderID=?", { folderId });
}

void CDB::deleteAllThumbnails()
{
    exec("DELETE FROM Thumbs.DatasExtra; DELETE FROM Thumbs.Datas;");
}

void CDB::deleteFolderThumbnails(const QString &folder)
{
    const int folderId = getFolderId(folder);
    if (folderId >= 0)
        write(Cached, [&] { deleteThumbnailsInFolder(folderId); });
}

void CDB::purgeThumbnails(int limitMiB)
{
    const auto overLimit = [=](qint64 bytes) { return bytes >> 20 > limitMiB; };
    qint64 bytes = 0;
    query("SELECT sum(Size) FROM Thumbs.DatasExtra", {}, [&](const SqlRow &row) { bytes = row.bigInteger(0); });
    if (!overLimit(bytes))
        return;

    qint64 cutOff = 0;
    query("SELECT Created, sum(Size) FROM Thumbs.DatasExtra GROUP BY Created ORDER BY Created", {},
        [&](const SqlRow &second) {
            if (overLimit(bytes)) {
                cutOff = second.bigInteger(0);
                bytes -= second.bigInteger(1);
            }
        });
    if (cutOff <= 0)
        return;
    write(Cached, [&] {
        execBound("DELETE FROM Thumbs.Datas WHERE ImageID IN (SELECT ImageID FROM Thumbs.DatasExtra WHERE Created<=?)",
            { cutOff });
        execBound("DELETE FROM Thumbs.DatasExtra WHERE Created<=?", { cutOff });
    });
}
