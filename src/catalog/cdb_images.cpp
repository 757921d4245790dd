// The row of one file: writing it, judging whether it still describes the file, and its rating and label.
#include "catalog/cdb.h"

#include "catalog/blobtext.h"
#include "catalog/catalogmeta.h"
#include "catalog/catalogschema.h"
#include "catalog/filemarks.h"
#include "catalog/filerow.h"
#include "core/calendarfields.h"
#include "core/catalogsettings.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

// Takes two values, first the folder key and then the name, as placeOf() gives them. If the folder
// is unknown, the inner query yields NULL, which equals nothing, and no row is found.
#define BY_FOLDER_AND_NAME " WHERE FolderID=(SELECT FolderID FROM Folders WHERE Pathname=?) AND Filename=?"
// collectEntry() reads these six columns by position, so a change here must be made there too.
// Whatever a query appends starts at column 6.
#define ENTRY_COLUMNS "SELECT Images.ImageID, Size, ModifiedDate, Rating, Color, " IS_TAGGED

// The column Content is the one sign that a file was read. It tells what ZovFileInfo::content was then, and in which
// version of the description; or one of these. Catalogs from before it have none, and tell it by their row in
// ImagesInfo.
enum Content { ToBeReadAgain = -1, NoReading = 0, ReadLongAgo = 1 };
// A row without Content counts as ReadLongAgo (1) if it has a row in ImagesInfo, and as NoReading
// (0) if not.
#define ROW_CONTENT "ifnull(Content, EXISTS (SELECT 1 FROM ImagesInfo WHERE ImagesInfo.ImageID=Images.ImageID))"
constexpr int contentKinds = 4;
// Above that stands for a file that is no picture how many formats were known: it may be one of those that came since.
constexpr int versionsAndKinds = 1 << 16;

// Packs three numbers into one. With 30 formats, version 5 and kind 2 that is 30 * 65536 + 5 * 4 +
// 2 = 1966102. readRow() takes it apart: divided by 65536 it gives 30, the remainder 22 divided by
// 4 gives version 5, and what is left is kind 2. So a kind must stay below contentKinds, and the
// version times four plus the kind below 65536.
static int contentOf(const ZovFileInfo &info)
{
    const int formats = info.content == ZovFileInfo::NoPicture ? zovGetNumberOfFormats() : 0;
    return formats * versionsAndKinds + catalogMetaVersion * contentKinds + info.content;
}

static CatalogEntry collectEntry(const SqlRow &row)
{
    return { row.integer(0), row.bigInteger(1), row.bytes(2), row.integer(3), row.integer(4), row.integer(5) != 0 };
}

// A file of 5000000000 bytes also matches a stored 705032704, which is what its low 32 bits amount
// to.
static bool isSameSize(const CatalogEntry &entry, qint64 size)
{
    // Older catalogs hold only the low 32 bits of a size.
    return entry.size == size || entry.size == qint32(size);
}

// Equal texts settle it. Only if severalTimeZones is set may the dates differ, and then only by a
// span that isClockChange() accepts, as the same file can show another local time after a change
// of zone or season.
bool CDB::isStoredDate(const QByteArray &stored, const QDateTime &modified) const
{
    const QByteArray date = catalogDateText(modified);
    if (date == stored || !severalTimeZones)
        return date == stored;
    // The first eight characters are the date, the ninth is skipped and the rest is the time.
    // Reading both sides as UTC keeps the daylight rules of this computer out of the difference:
    // 14:00 and 15:00 on one day are 3600 seconds apart.
    const auto wallClock = [](const QString &text) {
        return QDateTime(QDate::fromString(text.left(8), "yyyyMMdd"), QTime::fromString(text.mid(9)), Qt::UTC);
    };
    const QDateTime then = wallClock(stored), now = wallClock(date);
    return then.isValid() && now.isValid() && isClockChange(then.secsTo(now));
}

static bool readStoredMeta(
    const QByteArray &storedText, ZovFileInfo &info, int &itemFlags, qint64 *sidecarDates = nullptr)
{
    // False if the text cannot be decoded or the description cannot be read. Callers must then not
    // rely on info.
    const std::optional<QByteArray> meta = BlobText::decoded(storedText);
    return meta && readCatalogMeta(info, itemFlags, *meta, sidecarDates);
}

// The file was still being copied, and its keywords are to come. Where texts had been read, the user may have taken
// their keywords away here since.
static bool wasCutShort(const ZovFileInfo &file)
{
    // Both halves must hold: no format was recognised or the data is damaged, and neither an XMP
    // nor an IPTC block was found.
    const ZOV_FILEINFO &info = file.info;
    return (info.formatIndex < 0 || (info.flags & ZOV_INFO_DAMAGED))
        && !zovHasMetadataBlock(info.metadata, ZOV_BLOCK_XMP) && !zovIptcHasBlock(info.metadata);
}

// Whether the sidecars are still those that were there when the file was read.
static FileRow::State stateBySidecars(const FileRow &file, qint64 now)
{
    // Unknown as the present date means that the caller has nothing to compare, so it cannot make
    // the row outdated.
    if (now == file.sidecarDates || now == SidecarDates::Unknown)
        return FileRow::Current;
    if (file.sidecarDates != SidecarDates::Unknown)
        return FileRow::Outdated;
    // Earlier versions have noted no dates, only whether they found one.
    if (file.hadSidecar)
        return FileRow::OfEarlierVersion;
    // No dates were noted and no sidecar was merged then, so any date now belongs to one that has
    // come since; zero stands for none.
    return now ? FileRow::Outdated : FileRow::Current;
}

int CDB::getImageId(const QString &path)
{
    const Place place = placeOf(path);
    return queryInt("SELECT ImageID FROM Images" BY_FOLDER_AND_NAME, { place.folder, place.name });
}

int CDB::getImageIdInFolder(const QString &name, int folderId)
{
    return queryInt("SELECT ImageID FROM Images WHERE Filename=? AND FolderID=?", { name, folderId });
}

int CDB::getOrCreateImageId(const QString &path, const QDateTime &modified, qint64 size)
{
    // The lock covers the lookup, the write and the second lookup, so no other thread that takes
    // it comes in between.
    const auto guard = lock();
    int imageId = getImageId(path);
    if (imageId >= 0)
        return imageId;
    const Place place = placeOf(path);
    const int failed = write(UserData, [&] {
        imageId = getImageId(path); // another program may have been faster
        // A date that is not valid goes in as NULL. Content is left unset, so readRow() sees the
        // new row as one not read yet.
        if (imageId < 0)
            imageId = insert("Images", "INSERT INTO Images (FolderID, Filename, Size, ModifiedDate) VALUES(?, ?, ?, ?)",
                { addFolder(place.folder), place.name, size, modified.isValid() ? modified : QVariant() });
    });
    return failed ? -1 : imageId;
}

// Returns the row untouched if it still fits the size and date. Otherwise the row is found or
// made, and what was derived from the former file is dropped: the reading is marked as due again
// and the thumbnail deleted. Rating and label stay.
int CDB::getOrAddImage(const QString &path, const QDateTime &modified, qint64 size)
{
    const auto guard = lock();
    const FileRow row = readRow(path, modified, size);
    if (row.matches)
        return row.imageId;
    int imageId = -1;
    const int failed = write(Cached, [&] {
        imageId = getOrCreateImageId(path, modified, size);
        // Does nothing to a row created just now, as invalidateImage() passes over rows that have
        // not been read.
        invalidateImage(imageId);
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
    // Collected in locals, so that folder and name change only if the call succeeds.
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
    // After a failed reading info may hold anything from before, so at least its dimensions are
    // cleared.
    info.info.width = info.info.height = 0;
    return false;
}

void CDB::writeImageInfo(int imageId, const ZovFileInfo &fileInfo)
{
    const ZOV_FILEINFO &info = fileInfo.info;
    const bool isImage = fileInfo.content == ZovFileInfo::Image;
    // Orient is 1 for upright and square pictures: 3000 by 4000 gives 1, 4000 by 3000 gives 0.
    // Depth counts all components, so 3 of 8 bits make 24. What is no image gets no format name
    // and a depth of 0.
    execBound("REPLACE INTO ImagesInfo (ImageID, Width, Height, Orient, Format, Depth, Duration) "
              "VALUES(?, ?, ?, ?, ?, ?, ?)",
        { imageId, info.width, info.height, int(info.height >= info.width),
            QByteArray(isImage ? zovGetFormatName(info.formatIndex) : nullptr),
            isImage ? info.bitsPerComponent * info.components : 0, qint32(fileInfo.duration) });
}

// Writes the result of a reading: the image row, its description, the thumbnail and the row in
// ImagesInfo, all in one write. An existing row is updated and not replaced, so it keeps its id,
// and with that its rating, keywords and albums.
int CDB::storeFile(const QString &path, const QDateTime &modified, qint64 size, const QByteArray *record,
    const ZovFileInfo &info, int itemFlags, qint64 sidecarDates)
{
    // Info that was not read would overwrite a good description, so the row stays as it is and
    // just its id is returned.
    if (!isConnected() || !info.wasRead())
        return getImageId(path);
    const QByteArray storedThumbnail = record ? BlobText::encoded(*record) : QByteArray();
    const QByteArray meta = BlobText::encoded(buildCatalogMeta(info, itemFlags, sidecarDates));
    const Place place = placeOf(path);
    int imageId = -1;
    const int failed = write(Cached, [&] {
        const int folderId = addFolder(place.folder);
        imageId = getImageIdInFolder(place.name, folderId);
        if (imageId < 0)
            imageId = insert("Images",
                "INSERT INTO Images (FolderID, Filename, Size, ModifiedDate, Meta, Content) VALUES(?, ?, ?, ?, ?, ?)",
                { folderId, place.name, size, modified, meta, contentOf(info) });
        else
            execBound("UPDATE Images SET Size=?, ModifiedDate=?, Meta=?, Content=? WHERE ImageID=?",
                { size, modified, meta, contentOf(info), imageId });

        // The record has three meanings: null leaves the thumbnail alone, empty removes it, and
        // anything else is stored along with its size before encoding.
        if (record && record->isEmpty())
            deleteThumbnail(imageId);
        else if (record)
            writeThumbnail(imageId, folderId, storedThumbnail, record->size());
        if (info.isValid())
            writeImageInfo(imageId, info);
    });
    return failed ? -1 : imageId;
}

void CDB::updateSizeAndDate(int imageId, qint64 size, const QDateTime &modified)
{
    // A size of 0 means that it is not known, and then the date is not touched either. A date that
    // is not valid keeps the stored one.
    if (size != 0)
        execBound("UPDATE Images SET Size=?, ModifiedDate=ifnull(?, ModifiedDate) WHERE ImageID=?",
            { size, modified.isValid() ? modified : QVariant(), imageId });
}

void CDB::updateImageMeta(
    int imageId, qint64 size, const ZovFileInfo *info, int itemFlags, const QDateTime &modified, qint64 sidecarDates)
{
    // A row that has never been read must not pass for a current one.
    if (size == 0 || queryInt("SELECT " ROW_CONTENT " FROM Images WHERE ImageID=?", { imageId }) == NoReading)
        return;
    // Content is left as it is, since writing a description here is no new reading of the file.
    // Without info just size and date are brought up to date.
    write(Cached, [&] {
        updateSizeAndDate(imageId, size, modified);
        if (info)
            execBound("UPDATE Images SET Meta=? WHERE ImageID=?",
                { BlobText::encoded(buildCatalogMeta(*info, itemFlags, sidecarDates)), imageId });
    });
}

// Answers two questions: matches tells whether size and date still fit, and state how far the
// stored description can be used. A file without a row, or with one that was not read, returns
// early with the initial state. After that the state is Outdated until the checks below prove
// better.
FileRow CDB::readRow(const QString &path, const QDateTime &modified, qint64 size, qint64 sidecarDates)
{
    const Place place = placeOf(path);
    FileRow file;
    QByteArray meta;
    int duration = 0, content = NoReading;
    query(ENTRY_COLUMNS ", Meta, Duration, " ROW_CONTENT
                        " FROM Images LEFT JOIN ImagesInfo USING (ImageID)" BY_FOLDER_AND_NAME,
        { place.folder, place.name }, [&](const SqlRow &row) {
            static_cast<CatalogEntry &>(file) = collectEntry(row);
            meta = row.bytes(6);
            duration = row.integer(7);
            content = row.integer(8);
        });
    if (file.imageId < 0)
        return file;
    // A size of 0 matches a row that holds 0 too, whatever its date. A row marked to be read again
    // matches nothing.
    file.matches = content != ToBeReadAgain && isSameSize(file, size)
        && (size == 0 || isStoredDate(file.modifiedDate, modified));
    // The date was accepted although its text differs, so the present one is stored, and the next
    // comparison succeeds at once.
    if (file.matches && size != 0 && file.modifiedDate != catalogDateText(modified))
        write(Cached, [&] { updateSizeAndDate(file.imageId, size, modified); });
    if (content == NoReading)
        return file;
    file.state = FileRow::Outdated;
    const bool isWhole = readStoredMeta(meta, file.info, file.itemFlags, &file.sidecarDates);
    file.hadSidecar = file.info.info.flags & ZOV_INFO_SIDECAR_MERGED;
    // The old description no longer speaks for the file. It moves to formerInfo, and info is
    // emptied, so that nobody takes it for current. If the former reading was cut short, the file
    // counts as never read.
    if (!file.matches || !isWhole) {
        if (isWhole && wasCutShort(file.info))
            file.state = FileRow::NeverRead;
        file.formerInfo = std::exchange(file.info, {});
        return file;
    }

    // Above 2147483647 bytes the size comes from the column of the row, which is read with 64
    // bits, and not from the description.
    if (file.size > std::numeric_limits<qint32>::max())
        file.info.info.fileSize = file.size;
    file.info.duration = duration;
    // The marker -1 and 0 have been sorted out above, so the remainder is a valid kind.
    // ReadLongAgo tells no kind, and there a duration is the one hint that the file is media.
    if (content != ReadLongAgo)
        file.info.content = content % contentKinds;
    else if (duration > 0)
        file.info.content = ZovFileInfo::Media;
    // A file found to be no picture when 30 formats were known has to be tried again once there
    // are 32. For other kinds the number does not matter.
    const bool knowsAll
        = file.info.content != ZovFileInfo::NoPicture || content / versionsAndKinds >= zovGetNumberOfFormats();
    const FileRow::State bySidecars = stateBySidecars(file, sidecarDates);
    // With the 1966102 from above, the remainder 22 divided by 4 gives version 5, to be compared
    // with the least version that will do for this kind. ReadLongAgo comes out as version 0.
    const bool isOfThisVersion = content % versionsAndKinds / contentKinds >= leastMetaVersion(file.info.content);
    if (isOfThisVersion && knowsAll && bySidecars == FileRow::Current) {
        file.state = FileRow::Current;
        return file;
    }
    // From here on the description fits the file by size and date, but another reading is due,
    // which the flag tells whoever gets info.
    file.info.info.flags |= ZOV_INFO_UNREAD;
    if (bySidecars == FileRow::Outdated)
        return file;
    // Long ago, drawings lost their format, and would be hidden.
    if (content != ReadLongAgo || file.info.content == ZovFileInfo::Media
        || (file.info.isValid() && file.info.info.width > 0))
        file.state = FileRow::OfEarlierVersion;
    return file;
}

int CDB::getRatingColorTag(const QString &path, int &rating, int &colorLabel, bool &tagged)
{
    // Without a catalog the three results are left as the caller had them and the id is 0. With
    // one, a file that has no row gets the initial values of an entry.
    if (!isConnected())
        return 0;
    const Place place = placeOf(path);
    CatalogEntry entry;
    query(ENTRY_COLUMNS " FROM Images" BY_FOLDER_AND_NAME, { place.folder, place.name },
        [&](const SqlRow &row) { entry = collectEntry(row); });
    rating = entry.rating;
    colorLabel = entry.colorLabel;
    tagged = entry.tagged;
    return entry.imageId;
}

int CDB::getRatingColor(const QString &path, int &rating, int &colorLabel)
{
    bool tagged;
    return getRatingColorTag(path, rating, colorLabel, tagged);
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
    const CatalogSettings &settings = catalogSettings();
    const RowCollector collect = [&](const SqlRow &row) {
        const QString name = row.text(6);
        // The key is the full path when subfolders are included, as names may repeat among them,
        // and the bare name otherwise.
        entries.insert(withSubfolders ? settings.fromStoredPath(name) : name, collectEntry(row));
    };
    const QString key = folderKey(folder);
    // In SQLite, CROSS JOIN keeps the tables in the order written, so the folders are narrowed
    // down first and their images looked up by folder id.
    if (withSubfolders)
        query(ENTRY_COLUMNS ", Pathname || Filename FROM Folders CROSS JOIN Images USING (FolderID) "
                            "WHERE Pathname>=? AND Pathname<?",
            { key, endOfSubtree(key) }, collect);
    else
        query(ENTRY_COLUMNS ", Filename FROM Folders CROSS JOIN Images USING (FolderID) WHERE Pathname=?", { key },
            collect);
    return entries;
}

QHash<QString, CatalogEntry> CDB::getImages(const QStringList &paths)
{
    QHash<QString, QStringList> namesByFolder;
    // Grouped by folder, so that each folder is looked up once: two files in "@/a/" become
    // {"@/a/":["1.jpg","2.jpg"]}.
    for (const QString &path : paths) {
        const Place place = placeOf(path);
        namesByFolder[place.folder].append(place.name);
    }
    QJsonObject places;
    for (auto folder = namesByFolder.cbegin(); folder != namesByFolder.cend(); ++folder)
        places.insert(folder.key(), QJsonArray::fromStringList(*folder));
    QHash<QString, CatalogEntry> entries;
    const CatalogSettings &settings = catalogSettings();
    // All paths travel in one JSON value, so their number does not change the statement. The outer
    // json_each yields the folders, the inner one their names, and CROSS JOIN holds SQLite to that
    // order. Paths without a row are missing from the result.
    query(ENTRY_COLUMNS ", Pathname || Filename FROM json_each(?) AS Place CROSS JOIN Folders ON Pathname=Place.key "
                        "CROSS JOIN json_each(Place.value) AS Name "
                        "CROSS JOIN Images ON Images.FolderID=Folders.FolderID AND Filename=Name.value",
        { QJsonDocument(places).toJson(QJsonDocument::Compact) },
        [&](const SqlRow &row) { entries.insert(settings.fromStoredPath(row.text(6)), collectEntry(row)); });
    return entries;
}

// The statement in sql must take the value first and the image id second.
bool CDB::setMark(const char *sql, int imageId, int value, qint64 size, const QDateTime &modified)
{
    if (!canTakeMarks())
        return false;
    bool found = false;
    const int failed = write(UserData, [&] {
        // An UPDATE that meets no row is no error, so whether the image exists is asked
        // separately, in the same write.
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

// Runs change() in the same write that finds or creates the row, so a file can be marked before it
// has ever been read. The size and date given here are used only for a new row.
int CDB::changeImage(
    const QString &path, const QDateTime &modified, qint64 size, const std::function<void(int)> &change)
{
    if (!canTakeMarks())
        return -1;
    int imageId = -1;
    const int failed = write(UserData, [&] {
        imageId = getOrCreateImageId(path, modified, size);
        change(imageId);
    });
    return failed ? -1 : imageId;
}

int CDB::setRating(const QString &path, int rating, qint64 size, const QDateTime &modified)
{
    return changeImage(path, modified, size, [&](int imageId) { setRatingById(imageId, rating); });
}

int CDB::setColorLabel(const QString &path, int colorLabel, qint64 size, const QDateTime &modified)
{
    return changeImage(path, modified, size, [&](int imageId) { setColorLabelById(imageId, colorLabel); });
}

int CDB::sharedMarks(int imageId)
{
    // Without a stored value the text is empty, and toInt() makes it 0, which stands for no marks.
    return getImageProp(imageId, fileMarks).value(0).toInt();
}

int CDB::marksOf(int imageId)
{
    int marks = 0;
    query("SELECT Rating, Color FROM Images WHERE ImageID=?", { imageId },
        [&](const SqlRow &row) { marks = packMarks(row.integer(0), row.integer(1)); });
    return marks;
}

void CDB::noteSharedMarks(int imageId, int shared, int inRow, int inFile)
{
    const int marks = sharedMarksOf(inRow, inFile, shared);
    // No marks are stored as no row at all, which sharedMarks() reads back as 0.
    setImageProp(imageId, fileMarks, marks ? QStringList(QString::number(marks)) : QStringList());
}

// Merges three states: the marks in the row, those in the file, and those noted earlier as shared
// by both. The lock keeps the row from changing between reading and writing. The row is written
// only if the merge changes it, but the shared marks are noted in either case, for the next merge
// to start from.
int CDB::takeFileMarks(int imageId, const FileMarks &marks)
{
    const auto guard = lock();
    const int before = marksOf(imageId), shared = sharedMarks(imageId), after = marks.mergedInto(before, shared);
    if (after != before)
        setMarks(imageId, after);
    // What the user had set before the file was first read, he has set over these.
    const int foundNow = joinedMarks(shared, marks.marks & marks.imported, 0);
    noteSharedMarks(imageId, foundNow, after, marks.marks);
    return after;
}

void CDB::noteFileMarks(int imageId, int marksInFile)
{
    // The merge in takeFileMarks() depends on this note, which sets what the file now holds
    // against the marks in the row.
    noteSharedMarks(imageId, sharedMarks(imageId), marksOf(imageId), marksInFile);
}

void CDB::invalidateImage(int imageId)
{
    // A row that was not read stays so: with -1 it would look like one whose earlier reading has
    // become outdated.
    if (imageId > 0)
        execBound("UPDATE Images SET Content=-1 WHERE ImageID=? AND " ROW_CONTENT "<>0", { imageId });
}

void CDB::setImageProp(int imageId, int prop, const QStringList &values)
{
    // Saves the write if nothing changes. The comparison heeds the order, which getImageProp()
    // restores by sorting on rowid.
    if (getImageProp(imageId, prop) == values)
        return;
    write(Cached, [&] {
        // The old values go first, so the list is replaced as a whole, and an empty one just
        // removes the property.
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
