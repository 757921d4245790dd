// The row of one file: writing it, judging whether it still describes the file, and its rating and label.
#include "catalog/cdb.h"

#include "catalog/blobtext.h"
#include "catalog/catalogmeta.h"
#include "catalog/catalogschema.h"
#include "image/zovfileinfo.h"

#define BY_FOLDER_AND_NAME " WHERE FolderID=(SELECT FolderID FROM Folders WHERE Pathname=?) AND Filename=?"
#define ENTRY_COLUMNS "SELECT Images.ImageID, Size, ModifiedDate, Rating, Color, " IS_TAGGED

static CatalogEntry collectEntry(const SqlRow &row)
{
    return { row.integer(0), row.bigInteger(1), row.bytes(2), row.integer(3), row.integer(4), row.integer(5) != 0 };
}

static bool isSameSize(const CatalogEntry &entry, qint64 size)
{
    // Older catalogs hold only the low 32 bits of a size.
    return entry.size == size || entry.size == qint32(size);
}

bool CDB::isStoredDate(const QByteArray &stored, const QDateTime &modified) const
{
    const QByteArray date = catalogDateText(modified);
    if (date == stored || !severalTimeZones)
        return date == stored;
    const auto wallClock = [](const QString &text) {
        return QDateTime(QDate::fromString(text.left(8), "yyyyMMdd"), QTime::fromString(text.mid(9)), Qt::UTC);
    };
    const QDateTime then = wallClock(stored), now = wallClock(date);
    constexpr int quarterHour = 15 * 60, farthest = 26 * 3600; // from Baker Island to Kiribati
    return then.isValid() && now.isValid() && then.secsTo(now) % quarterHour == 0
        && qAbs(then.secsTo(now)) <= farthest;
}

static bool readStoredMeta(const QByteArray &storedText, ZovFileInfo &info, int &itemFlags)
{
    const std::optional<QByteArray> meta = BlobText::decoded(storedText);
    return meta && readCatalogMeta(info, itemFlags, *meta);
}

int CDB::getImageId(const QString &folder, const QString &name)
{
    return queryInt("SELECT ImageID FROM Images" BY_FOLDER_AND_NAME, { folderKey(folder), name });
}

int CDB::getImageIdInFolder(const QString &name, int folderId)
{
    return queryInt("SELECT ImageID FROM Images WHERE Filename=? AND FolderID=?", { name, folderId });
}

int CDB::getOrCreateImageId(const QString &folder, const QString &name, const QDateTime &modified, qint64 size)
{
    const auto guard = lock();
    int imageId = getImageId(folder, name);
    if (imageId >= 0)
        return imageId;
    const int failed = write(UserData, [&] {
        imageId = getImageId(folder, name); // another program may have been faster
        if (imageId < 0)
            imageId = insert("Images", "INSERT INTO Images (FolderID, Filename, Size, ModifiedDate) VALUES(?, ?, ?, ?)",
                { addFolder(folder), name, size, modified.isValid() ? modified : QVariant() });
    });
    return failed ? -1 : imageId;
}

int CDB::getOrAddImage(const QString &folder, const QString &name, const QDateTime &modified, qint64 size)
{
    const auto guard = lock();
    int imageId, itemFlags, rating = 0, colorLabel = 0;
    bool tagged;
    if (readImage(folder, name, modified, size, imageId, nullptr, itemFlags, rating, colorLabel, tagged))
        return imageId;
    // Without the description the thumbnail loader reads the file.
    const int failed = write(Cached, [&] {
        imageId = getOrCreateImageId(folder, name, modified, size);
        execBound("UPDATE Images SET Size=0, Meta=NULL WHERE ImageID=?", { imageId });
        deleteThumbnail(imageId);
    });
    return failed ? -1 : imageId;
}

bool CDB::getImagePath(int imageId, QString &folder, QString &name)
{
    bool found = false;
    query("SELECT Pathname, Filename FROM Images JOIN Folders USING (FolderID) WHERE ImageID=? AND Filename<>''",
        { imageId }, [&](const SqlRow &row) {
            found = true;
            folder = row.text(0);
            name = row.text(1);
        });
    return found;
}

bool CDB::getImageMeta(int imageId, QString &folder, QString &name, ZovFileInfo &info)
{
    QByteArray meta;
    QString storedFolder, storedName;
    query("SELECT Meta, Pathname, Filename FROM Images JOIN Folders USING (FolderID) WHERE ImageID=?", { imageId },
        [&](const SqlRow &row) {
            meta = row.bytes(0);
            storedFolder = row.text(1);
            storedName = row.text(2);
        });
    int itemFlags;
    if (readStoredMeta(meta, info, itemFlags)) {
        if (storedName.isEmpty())
            return false;
        folder = storedFolder;
        name = storedName;
        return true;
    }
    info.info.width = info.info.height = 0;
    return false;
}

void CDB::writeImageInfo(int imageId, const ZovFileInfo &fileInfo)
{
    const ZOV_FILEINFO &info = fileInfo.info;
    const bool isImage = fileInfo.valid == ZovFileInfo::Image;
    execBound("REPLACE INTO ImagesInfo (ImageID, Width, Height, Orient, Format, Depth, Duration) "
              "VALUES(?, ?, ?, ?, ?, ?, ?)",
        { imageId, info.width, info.height, int(info.height >= info.width),
            QByteArray(isImage ? zovGetFormatName(info.formatIndex) : nullptr),
            isImage ? info.bitsPerComponent * info.components : 0, qint32(fileInfo.duration) });
}

int CDB::addImage(const QString &folder, const QString &name, int imageId, const QDateTime &modified, qint64 size,
    const ZOV_BITMAP *thumbnail, const ZovFileInfo &info, int itemFlags, int rating, int colorLabel)
{
    return writeImage(addFolder(folder), name, imageId, modified, size, thumbnail, info, itemFlags, rating, colorLabel);
}

int CDB::writeImage(int folderId, const QString &name, int imageId, const QDateTime &modified, qint64 size,
    const ZOV_BITMAP *thumbnail, const ZovFileInfo &info, int itemFlags, int rating, int colorLabel)
{
    const QByteArray record = thumbnail && folderId >= 0 ? encodeThumbnail(*thumbnail) : QByteArray();
    return writeEncodedImage(folderId, name, imageId, modified, size, record, info, itemFlags, rating, colorLabel);
}

int CDB::writeEncodedImage(int folderId, const QString &name, int imageId, const QDateTime &modified, qint64 size,
    const QByteArray &record, const ZovFileInfo &info, int itemFlags, int rating, int colorLabel)
{
    if (folderId < 0)
        return -1;
    const QByteArray storedThumbnail = BlobText::encoded(record);
    const QByteArray meta = BlobText::encoded(buildCatalogMeta(info, itemFlags));

    const int failed = write(Cached, [&] {
        if (imageId < 0 || getFolderOfImage(imageId) < 0) {
            // The caller knows of no row. If there is one, the user has rated the file while it was being read.
            imageId = getImageIdInFolder(name, folderId);
            if (imageId >= 0 && rating == 0)
                rating = getRating(imageId);
            if (imageId >= 0 && colorLabel == 0)
                colorLabel = getColorLabel(imageId);
        }

        if (imageId < 0)
            imageId = insert("Images",
                "INSERT INTO Images (FolderID, Filename, Size, ModifiedDate, Rating, Color, Meta) "
                "VALUES(?, ?, ?, ?, ?, ?, ?)",
                { folderId, name, size, modified, rating, colorLabel, meta });
        else
            execBound("UPDATE Images SET Size=?, ModifiedDate=?, Rating=?, Color=?, Meta=? WHERE ImageID=?",
                { size, modified, rating, colorLabel, meta, imageId });

        if (record.isEmpty())
            deleteThumbnail(imageId);
        else
            writeThumbnail(imageId, folderId, storedThumbnail, record.size());
        if (info.isValid())
            writeImageInfo(imageId, info);
    });
    return failed ? -1 : imageId;
}

void CDB::updateSizeAndDate(int imageId, qint64 size, const QDateTime &modified)
{
    if (size != 0)
        execBound("UPDATE Images SET Size=?, ModifiedDate=ifnull(?, ModifiedDate) WHERE ImageID=?",
            { size, modified.isValid() ? modified : QVariant(), imageId });
}

void CDB::updateImageMeta(int imageId, qint64 size, const ZovFileInfo *info, int itemFlags, const QDateTime &modified)
{
    // A row that has never been read must not pass for a current one.
    if (size == 0 || !hasBeenRead(imageId))
        return;
    write(Cached, [&] {
        updateSizeAndDate(imageId, size, modified);
        if (info)
            execBound("UPDATE Images SET Meta=? WHERE ImageID=?",
                { BlobText::encoded(buildCatalogMeta(*info, itemFlags)), imageId });
    });
}

bool CDB::readImage(const QString &folder, const QString &name, const QDateTime &modified, qint64 size, int &imageId,
    ZovFileInfo *info, int &itemFlags, int &rating, int &colorLabel, bool &tagged)
{
    CatalogEntry entry;
    QByteArray meta;
    int duration = 0;
    query(ENTRY_COLUMNS ", Meta, Duration FROM Images LEFT JOIN ImagesInfo USING (ImageID)" BY_FOLDER_AND_NAME,
        { folderKey(folder), name }, [&](const SqlRow &row) {
            entry = collectEntry(row);
            meta = row.bytes(6);
            duration = row.integer(7);
        });
    imageId = entry.imageId;
    if (imageId < 0)
        return false;
    rating = entry.rating;
    colorLabel = entry.colorLabel;
    tagged = entry.tagged;

    if (meta.isEmpty() || !isSameSize(entry, size) || (size != 0 && !isStoredDate(entry.modifiedDate, modified)))
        return false;
    if (size != 0 && entry.modifiedDate != catalogDateText(modified))
        write(Cached, [&] { updateSizeAndDate(imageId, size, modified); });
    if (!info)
        return true;
    if (!readStoredMeta(meta, *info, itemFlags))
        return false;
    if (entry.size > std::numeric_limits<qint32>::max())
        info->info.fileSize = entry.size;
    if (duration > 0) {
        info->valid = ZovFileInfo::Media;
        info->duration = duration;
        info->info.width = info->info.height = 0;
    }
    return true;
}

bool CDB::readImageInfo(const QString &folder, const QString &name, const QDateTime &modified, qint64 size,
    int &imageId, ZovFileInfo *info, int &itemFlags, int &rating, int &colorLabel, bool &tagged)
{
    return readImage(folder, name, modified, size, imageId, info, itemFlags, rating, colorLabel, tagged);
}

bool CDB::hasBeenRead(int imageId)
{
    return queryInt("SELECT ImageID FROM ImagesInfo WHERE ImageID=?", { imageId }) >= 0;
}

int CDB::getRatingColorTag(const QString &folder, const QString &name, int &rating, int &colorLabel, bool &tagged)
{
    if (!isConnected())
        return 0;
    CatalogEntry entry;
    query(ENTRY_COLUMNS " FROM Images" BY_FOLDER_AND_NAME, { folderKey(folder), name },
        [&](const SqlRow &row) { entry = collectEntry(row); });
    rating = entry.rating;
    colorLabel = entry.colorLabel;
    tagged = entry.tagged;
    return entry.imageId;
}

int CDB::getRatingColor(const QString &folder, const QString &name, int &rating, int &colorLabel)
{
    bool tagged;
    return getRatingColorTag(folder, name, rating, colorLabel, tagged);
}

int CDB::getRating(int imageId)
{
    return queryInt("SELECT Rating FROM Images WHERE ImageID=?", { imageId });
}

int CDB::getColorLabel(int imageId)
{
    return queryInt("SELECT Color FROM Images WHERE ImageID=?", { imageId });
}

QHash<QString, CatalogEntry> CDB::getFolderImages(const QString &folder, bool withSubfolders)
{
    QHash<QString, CatalogEntry> entries;
    const RowCollector collect = [&](const SqlRow &row) { entries.insert(row.text(6), collectEntry(row)); };
    const QString key = folderKey(folder);
    if (withSubfolders)
        query(ENTRY_COLUMNS ", Pathname || Filename FROM Folders CROSS JOIN Images USING (FolderID) "
                            "WHERE Pathname>=? AND Pathname<?",
            { key, endOfSubtree(key) }, collect);
    else
        query(ENTRY_COLUMNS ", Filename FROM Folders CROSS JOIN Images USING (FolderID) WHERE Pathname=?", { key },
            collect);
    return entries;
}

bool CDB::setMark(const char *sql, int imageId, int value, qint64 size, const QDateTime &modified)
{
    if (!canTakeMarks())
        return false;
    bool found = false;
    const int failed = write(UserData, [&] {
        found = getFolderOfImage(imageId) >= 0;
        execBound(sql, { value, imageId });
        updateSizeAndDate(imageId, size, modified);
    });
    return found && !failed;
}

bool CDB::setRatingById(int imageId, int rating, qint64 size, const QDateTime &modified)
{
    return setMark("UPDATE Images SET Rating=? WHERE ImageID=?", imageId, rating, size, modified);
}

bool CDB::setColorLabelById(int imageId, int colorLabel, qint64 size, const QDateTime &modified)
{
    return setMark("UPDATE Images SET Color=? WHERE ImageID=?", imageId, colorLabel, size, modified);
}

int CDB::changeImage(const QString &folder, const QString &name, const QDateTime &modified, qint64 size,
    const std::function<void(int)> &change)
{
    if (!canTakeMarks())
        return -1;
    int imageId = -1;
    const int failed = write(UserData, [&] {
        imageId = getOrCreateImageId(folder, name, modified, size);
        change(imageId);
    });
    return failed ? -1 : imageId;
}

int CDB::setRating(const QString &folder, const QString &name, int rating, qint64 size, const QDateTime &modified)
{
    return changeImage(folder, name, modified, size, [&](int imageId) { setRatingById(imageId, rating); });
}

int CDB::setColorLabel(
    const QString &folder, const QString &name, int colorLabel, qint64 size, const QDateTime &modified)
{
    return changeImage(folder, name, modified, size, [&](int imageId) { setColorLabelById(imageId, colorLabel); });
}

int CDB::sharedMarks(int imageId)
{
    return getImageProp(imageId, fileMarks).value(0).toInt();
}

void CDB::noteFileMarks(int imageId, int rowMarks, int marksInFile)
{
    const int before = sharedMarks(imageId);
    int marks = before;
    for (int mask : { 0xFF, 0xFF00 }) {
        if ((rowMarks & mask) == (marksInFile & mask))
            marks = (marks & ~mask) | (rowMarks & mask);
    }
    if (marks != before)
        setImageProp(imageId, fileMarks, marks ? QStringList(QString::number(marks)) : QStringList());
}

void CDB::invalidateImage(int imageId)
{
    if (imageId > 0)
        execBound("UPDATE Images SET ModifiedDate=0 WHERE ImageID=?", { imageId });
}

void CDB::resetImageSize(const QString &folder, const QString &name)
{
    const int imageId = getImageId(folder, name);
    if (imageId > 0)
        execBound("UPDATE Images SET Size=0 WHERE ImageID=?", { imageId });
}

void CDB::setImageProp(int imageId, int prop, const QStringList &values)
{
    if (getImageProp(imageId, prop) == values)
        return;
    write(Cached, [&] {
        deleteImageProp(imageId, prop);
        for (const QString &value : values)
            execBound("INSERT INTO ImagesProp (ImageID, Prop, Value) VALUES(?, ?, ?)", { imageId, prop, value });
    });
}

QStringList CDB::getImageProp(int imageId, int prop)
{
    return queryTexts("SELECT Value FROM ImagesProp WHERE ImageID=? AND Prop=? ORDER BY rowid", { imageId, prop });
}

void CDB::deleteImageProp(int imageId, int prop)
{
    execBound("DELETE FROM ImagesProp WHERE ImageID=? AND Prop=?", { imageId, prop });
}
