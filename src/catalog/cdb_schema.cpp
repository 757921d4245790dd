// Opening the catalog files, and making them when they are not there.
#include "catalog/cdb.h"

#include "catalog/catalogschema.h"
#include "catalog/sqlfunctions.h"
#include "core/appsettings.h"
#include "core/filenames.h"
#include "platform/trace.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QRandomGenerator>
#include <QTimeZone>

#include <sqlite3.h>

// Deleting a category deletes its children, and those deletions fire the trigger again for the
// level below. That needs recursive_triggers, which setUpConnection turns on. The links in
// TagsTree follow through their foreign key.
static const char *const tagTrigger
    = "CREATE TRIGGER delete_cat AFTER DELETE ON Tags\nBEGIN\n DELETE FROM Tags\n  WHERE ParentID = OLD.TagID; \nEND; ";

// Returns the SQLite code. If the query fails or DBInfo has no row, version keeps the value it
// came with, so callers pass in an empty one.
int schema::readVersion(SqlConnection &connection, QByteArray &version)
{
    return connection.query("SELECT Version FROM DBInfo;", {}, [&](const SqlRow &row) { version = row.bytes(0); });
}

bool schema::needsUpgrade(const QByteArray &version)
{
    return version == "2.05" || version == "2.06" || version == "2.07";
}

// Compares the digits after the first two characters as numbers, so 2.07 counts as 7. An empty
// version gives 0 and is not too new.
bool schema::isTooNew(const QByteArray &version)
{
    return version.mid(2).toInt() > QByteArray(currentVersion).mid(2).toInt();
}

// AUTOINCREMENT keeps the id of a deleted image from being given out again, which matters because
// the thumbnail file knows images by id alone. Deleting a folder takes its images along, and their
// rows in the linked tables with them.
QByteArray schema::imagesTable(const QByteArray &name)
{
    return "CREATE TABLE " + name
        + "(ImageID INTEGER PRIMARY KEY AUTOINCREMENT, FolderID INTEGER NOT NULL REFERENCES Folders(FolderID) "
          "ON DELETE CASCADE, Filename TEXT NOT NULL, Size INTEGER, ModifiedDate DATE, Rating INTEGER DEFAULT 0, "
          "Color INTEGER DEFAULT 0, Meta BLOB, Content INTEGER, UNIQUE (Filename, FolderID));";
}

QByteArray schema::imagesInfoTable(const QByteArray &name)
{
    return "CREATE TABLE " + name
        + "(ImageID INTEGER PRIMARY KEY REFERENCES Images(ImageID) ON DELETE CASCADE, Width INTEGER, Height INTEGER, "
          "Orient INTEGER, Format TEXT, Depth INTEGER, Duration INTEGER DEFAULT 0);";
}

// As ImageID is the primary key, an image has at most one row here, whatever its Prop. ImagesProp
// is the table that can hold several per image.
QByteArray schema::extraTable(const QByteArray &name)
{
    return "CREATE TABLE " + name
        + "(ImageID INTEGER PRIMARY KEY REFERENCES Images(ImageID) ON DELETE CASCADE, Prop INTEGER, "
          "Value TEXT NOT NULL, UNIQUE (ImageID, Prop));";
}

QByteArray schema::albumsLinkTable(const QByteArray &name)
{
    return "CREATE TABLE " + name
        + " (AlbumID INTEGER NOT NULL REFERENCES Albums(AlbumID) ON DELETE CASCADE, "
          "ImageID INTEGER NOT NULL REFERENCES Images(ImageID) ON DELETE CASCADE, UNIQUE (AlbumID, ImageID));";
}

// The unique pair is relied on elsewhere: addTags lets it drop duplicates, and imagesWithTags
// counts its rows. Its index starts with ImageID and so serves lookups by image; those by category
// have an index from addMissingParts.
QByteArray schema::tagsTreeTable(const QByteArray &name)
{
    return "CREATE TABLE " + name
        + "(ImageID INTEGER NOT NULL REFERENCES Images(ImageID) ON DELETE CASCADE, "
          "TagID INTEGER NOT NULL REFERENCES Tags(TagID) ON DELETE CASCADE, UNIQUE (ImageID, TagID));";
}

// The statements run in this order, so a table stands before its indexes and rows. The last one
// needs the thumbnail file to be attached as Thumbs. Joining them adds second semicolons, which
// SQLite takes as empty statements.
static QList<QByteArray> newCatalogStatements()
{
    return {
        "CREATE TABLE DBInfo(Version VARCHAR(16));",
        "CREATE TABLE Folders(FolderID INTEGER PRIMARY KEY AUTOINCREMENT, Pathname TEXT NOT NULL UNIQUE);",
        schema::imagesTable("Images"),
        schema::albumsTable,
        schema::tagAlbumRow,
        schema::albumsLinkTable("AlbumsLink"),
        schema::albumsLinkIndex,
        schema::imagesIndex,
        schema::ratingIndex,
        schema::colorIndex,
        schema::modifiedIndex,
        schema::imagesInfoTable("ImagesInfo"),
        schema::extraTable("Extra"),
        "CREATE TABLE Tags(TagID INTEGER PRIMARY KEY AUTOINCREMENT, Label CHAR(64), ParentID INTEGER, ID INTEGER, "
        "Hidden INTEGER DEFAULT 0, Description CHAR(96), Shortcut CHAR(32), UNIQUE (Label, ParentID));",
        schema::tagsTreeTable("TagsTree"),
        "CREATE INDEX Tags_Shortcut_idx on Tags(Shortcut);",
        schema::tagSetsTable,
        schema::tagSetsTreeTable,
        schema::tagSetsIndex,
        schema::tagSetsTreeIndex,
        tagTrigger,
        "INSERT INTO DBInfo (Version) VALUES('" + QByteArray(schema::currentVersion) + "');",
        // Image ids start at 1 again, and must not find the pictures of an earlier catalog.
        "DELETE FROM Thumbs.Datas; DELETE FROM Thumbs.DatasExtra;",
    };
}

// Parents are given by id, and ids follow the order of insertion into a new table: Other becomes 1
// and Photographs 2, which is the constant used below. A row put before Photographs would hang its
// children under the wrong parent. Labels are stored as translated at this moment, so a later
// change of language leaves them as they are.
static int insertDefaultTags(SqlConnection &db)
{
    constexpr int top = -1, photographs = 2;
    static const struct {
        const char *label;
        int parentId, id;
    } tags[] = {
        { QT_TRANSLATE_NOOP("DB", "Other"), top, 0 },
        { QT_TRANSLATE_NOOP("DB", "Photographs"), top, 0 },
        { QT_TRANSLATE_NOOP("DB", "Family"), photographs, 0 },
        { QT_TRANSLATE_NOOP("DB", "Friends"), photographs, 1 },
        { QT_TRANSLATE_NOOP("DB", "Pets"), photographs, 2 },
        { QT_TRANSLATE_NOOP("DB", "Travel"), photographs, 3 },
        { QT_TRANSLATE_NOOP("DB", "Landscapes"), photographs, 4 },
        { QT_TRANSLATE_NOOP("DB", "Portraits"), photographs, 5 },
        { QT_TRANSLATE_NOOP("DB", "Flowers"), photographs, 6 },
        { QT_TRANSLATE_NOOP("DB", "Animals"), photographs, 7 },
        { QT_TRANSLATE_NOOP("DB", "Pictures"), top, 1 },
        { QT_TRANSLATE_NOOP("DB", "Icons"), top, 2 },
        { QT_TRANSLATE_NOOP("DB", "Drawings"), top, 3 },
        { QT_TRANSLATE_NOOP("DB", "Videos"), top, 4 },
        { QT_TRANSLATE_NOOP("DB", "Audios"), top, 5 },
    };
    for (const auto &tag : tags) {
        if (int code = db.query("INSERT INTO Tags (Label, ParentID, ID) VALUES(?, ?, ?)",
                { QCoreApplication::translate("DB", tag.label), tag.parentId, tag.id }))
            return code;
    }
    return SQLITE_OK;
}

// Asks main alone, because an attached thumbnail file has tables of its own. A new, empty file
// gives false, but so does a failed query, so the returned code has to be looked at first.
static int hasTables(SqlConnection &db, bool &answer)
{
    answer = false;
    return db.query("SELECT 1 FROM main.sqlite_master LIMIT 1", {}, [&](const SqlRow &) { answer = true; });
}

static QString catalogFilePath()
{
    return AppSettings::instance()->catalogFolder() + "Lumora.db";
}

static QString backupPathBeside(const QString &catalogFile)
{
    const QDir folder = QFileInfo(catalogFile).dir();
    // Moves on by a second until the name is free: if the one for 10:00:00 is taken, 10:00:01 is
    // tried. The parts run from year to second with fixed widths, so the names sort by time, as
    // newestBackup needs.
    for (QDateTime time = QDateTime::currentDateTime();; time = time.addSecs(1)) {
        const QString path = folder.filePath(QString("Lumora-%1.db").arg(time.toString("yyyy_MM_dd_hh_mm_ss")));
        if (!QFile::exists(path))
            return path;
    }
}

int CDB::checkDatabaseVersion()
{
    SqlConnection probe;
    QByteArray version;
    // Opened as existing, so that a mere check doesn't create a catalog. A file that can't be
    // opened or read is reported as usable here; setUpConnection is where it is dealt with.
    if (!probe.open(catalogFilePath().toUtf8(), SqlConnection::Access::existing))
        return UsableVersion;
    schema::readVersion(probe, version);
    if (schema::needsUpgrade(version))
        return NeedsUpgrade;
    return schema::isTooNew(version) ? TooNew : UsableVersion;
}

bool CDB::backupDatabaseFile()
{
    const QString path = catalogFilePath();
    return QFile::copy(path, backupPathBeside(path));
}

// A damaged catalog that was put aside has such a name, too.
static bool isUsableBackup(const QString &path)
{
    // A journal beside the file means that a transaction was cut off, so the file alone may be
    // half written. Counting the images shows that the table can in fact be read, which the
    // version row alone would not.
    SqlConnection probe;
    QByteArray version;
    return !QFile::exists(path + "-journal") && probe.open(path.toUtf8(), SqlConnection::Access::existing)
        && schema::readVersion(probe, version) == SQLITE_OK
        && (version == schema::currentVersion || schema::needsUpgrade(version))
        && probe.query("SELECT count(*) FROM Images", {}, {}) == SQLITE_OK;
}

QString CDB::newestBackup()
{
    const QDir folder(AppSettings::instance()->catalogFolder());
    // By the days in their names: a folder that was copied to another computer has new file times.
    for (const QString &name : folder.entryList({ "Lumora-[0-9]*.db" }, QDir::Files, QDir::Name | QDir::Reversed)) {
        // Names come latest first, so the first one that passes is the answer, and older files are
        // not opened.
        if (isUsableBackup(folder.filePath(name)))
            return folder.filePath(name);
    }
    return {};
}

static bool copyPages(const QString &from, const QString &to)
{
    SqlConnection source, target;
    if (!source.open(from.toUtf8(), SqlConnection::Access::existing)
        || !target.open(to.toUtf8(), SqlConnection::Access::create))
        return false;
    sqlite3_busy_timeout(source.handle(), schema::lockPatienceMs);
    // The target comes first in this call.
    sqlite3_backup *backup = sqlite3_backup_init(target.handle(), "main", source.handle(), "main");
    // With -1 all pages are copied in one step. If the source is locked, the step is not done, yet
    // finishing may still report success, as it also does for a null backup. Both results are
    // therefore needed.
    const bool complete = backup && sqlite3_backup_step(backup, -1) == SQLITE_DONE;
    return sqlite3_backup_finish(backup) == SQLITE_OK && complete;
}

// The copy grows under another name and is renamed when complete, so the target name never shows
// half a database. QFile::rename doesn't overwrite, so an existing target makes this fail and
// stays as it was. The first removal clears what an interrupted run left, the last what a failed
// one did.
bool schema::copyDatabase(const QString &from, const QString &to)
{
    const QString unfinished = to + ".part";
    QFile::remove(unfinished);
    const bool copied = copyPages(from, unfinished) && QFile::rename(unfinished, to);
    QFile::remove(unfinished);
    return copied;
}

bool CDB::copyDatabaseTo(const QString &target)
{
    return schema::copyDatabase(catalogFilePath(), target);
}

bool CDB::openDatabase(const QString &catalogFolder, const QString &thumbnailFolder, int cacheKiB)
{
    mainPath = (catalogFolder + "Lumora.db").toUtf8();
    thumbPath = (thumbnailFolder + "Thumb.db").toUtf8();
    cacheSizeKiB = cacheKiB;
    if (!db.open(mainPath, SqlConnection::Access::create))
        return false;
    sqlite3_busy_timeout(db.handle(), schema::lockPatienceMs);
    setUpPending = true;
    const int code = ready();
    // A lock held by another program still counts as opened, since the set-up can be repeated once
    // it is gone.
    return code == SQLITE_OK || code == SQLITE_BUSY;
}

// Can be run again after it has met another program's lock.
int CDB::setUpConnection()
{
    bool used = false;
    QByteArray version;
    int code = hasTables(db, used);
    if (code == SQLITE_OK && used)
        code = schema::readVersion(db, version);

    // A locked file or a failing disk says nothing about what the file holds.
    const bool unreadable = code == SQLITE_CORRUPT || code == SQLITE_NOTADB || code == SQLITE_ERROR;
    // Nothing has been changed up to here, so the next attempt starts afresh.
    if (code != SQLITE_OK && !unreadable)
        return code;
    // Must come before the test below, which would put a newer catalog aside as unknown.
    if (schema::isTooNew(version))
        return SQLITE_MISMATCH;
    if (unreadable || (used && version != schema::currentVersion && !schema::needsUpgrade(version))) {
        if (!replaceUnusableFile())
            return SQLITE_CANTOPEN;
        // From here on the file is treated as new, which leads to the page size and createCatalog.
        used = false;
    }

    registerCatalogFunctions(db.handle());
    // The page size can be chosen freely only before the first table is written.
    if (!used)
        db.exec("pragma page_size=8192; ");
    // Both settings belong to the connection, not the file. SQLite ignores a change of
    // foreign_keys inside a transaction, so it is made before createCatalog begins one. Without
    // them, deletions would leave orphaned rows and grandchildren of categories.
    db.exec("PRAGMA foreign_keys=true; PRAGMA recursive_triggers = ON;");
    // A negative cache size is counted in KiB, a positive one in pages.
    db.exec(("PRAGMA CACHE_SIZE=-" + QByteArray::number(cacheSizeKiB)).constData());
    // Thumbnails are attached first, because creating a catalog also empties their tables.
    if ((code = attachThumbnails()) || (!used && (code = createCatalog())))
        return code;

    if (version == "2.06")
        rebuildTagTrigger();
    if (used && version != "2.05")
        addMissingParts();
    findTagAlbum();
    noteTimeZone();
    return SQLITE_OK;
}

// If the rename fails, the old file stays where it was, but the connection is already closed and
// the caller gives up with SQLITE_CANTOPEN.
bool CDB::replaceUnusableFile()
{
    db.close();
    const QString path = QString::fromUtf8(mainPath);
    const QString backup = backupPathBeside(path);
    if (!QDir().rename(path, backup))
        return false;
    // SQLite finds a journal by the name of its database. Left behind, the old one could be played
    // back into the new file; moved along, it still belongs to the old one.
    QDir().rename(path + "-journal", backup + "-journal");
    replacedCatalog = backup;

    if (!db.open(mainPath, SqlConnection::Access::create))
        return false;
    // The timeout went with the closed connection and has to be set again.
    sqlite3_busy_timeout(db.handle(), schema::lockPatienceMs);
    return true;
}

// Gives 0 on failure or when there is no row, which is also what user_version holds until it is
// set.
static int numberFrom(SqlConnection &db, const char *sql)
{
    int value = 0;
    db.query(sql, {}, [&](const SqlRow &row) { value = row.integer(0); });
    return value;
}

static const char ourNumber[] = "PRAGMA main.user_version", thumbnailsNumber[] = "PRAGMA Thumbs.user_version";

// The thumbnails are a cache: a file that can't be used, or that was made for other pictures, is set aside.
// Two catalogs may share the folder, so each finds its own again.
int CDB::attachThumbnails()
{
    int code = attachThumbnailFile(thumbPath);
    // These codes pass by themselves, so the file is not moved because of them.
    const bool passing = code == SQLITE_BUSY || code == SQLITE_LOCKED || code == SQLITE_NOMEM;
    if (passing || (code == SQLITE_OK && thumbnailsAreOurs()))
        return code;
    const int ours = numberFrom(db, ourNumber), theirs = code ? 0 : numberFrom(db, thumbnailsNumber);
    // The file must be let go before it can be renamed. SQLite gives a null name when nothing is
    // attached as Thumbs.
    if (sqlite3_db_filename(db.handle(), "Thumbs"))
        db.exec("DETACH DATABASE Thumbs");

    const QString path = QString::fromUtf8(thumbPath);
    const QFileInfo file(path);
    // If this catalog has number 12 and the file carries 34, Thumb.db becomes Thumb-34.db, and
    // Thumb-12.db, if there is one, becomes Thumb.db again.
    const auto asideFor = [&](int number) { return file.dir().filePath(QString("Thumb-%1.db").arg(number)); };
    // QFile::rename doesn't overwrite, so an earlier file set aside under the same number has to
    // go first.
    if (theirs)
        QFile::remove(asideFor(theirs));
    QFile::rename(
        path, theirs ? asideFor(theirs) : numberedFileName(file.path(), file.completeBaseName(), file.suffix()));
    QFile::remove(path + "-journal");
    // Without a file of our own this does nothing, and attaching then makes an empty one.
    QFile::rename(asideFor(ours), path);
    code = attachThumbnailFile(thumbPath);
    if (code != SQLITE_OK)
        code = attachThumbnailFile(":memory:");
    // The check also gives a fresh file its number. It fails when, for instance, the foreign file
    // could not be moved away and was attached again.
    return code == SQLITE_OK && !thumbnailsAreOurs() ? SQLITE_CORRUPT : code;
}

int CDB::attachThumbnailFile(const QByteArray &path)
{
    // A repeated set-up may find the file attached already, and then just makes sure of its
    // tables.
    if (!sqlite3_db_filename(db.handle(), "Thumbs")) {
        if (int code = db.query("ATTACH DATABASE ? AS Thumbs", { path }))
            return code;
    }
    const int code = db.exec(
        "PRAGMA Thumbs.page_size=8192; BEGIN;"
        "CREATE TABLE IF NOT EXISTS Thumbs.DatasExtra(ImageID INTEGER PRIMARY KEY, FolderID INTEGER, Created INTEGER, "
        "Size INTEGER);"
        "CREATE TABLE IF NOT EXISTS Thumbs.Datas(ImageID INTEGER PRIMARY KEY, FolderID INTEGER, Data BLOB);"
        "CREATE INDEX IF NOT EXISTS Thumbs.FolderID_idx ON Datas(FolderID);"
        "CREATE INDEX IF NOT EXISTS Thumbs.FolderIDExtra_idx ON DatasExtra(FolderID); COMMIT;");
    // A failure in the middle leaves the transaction open, and it would get in the way of the next
    // BEGIN.
    if (code != SQLITE_OK)
        db.exec("ROLLBACK");
    return code;
}

// Both files carry the same number, since ids alone would show the pictures of another catalog. Those from
// before the numbers belong together.
bool CDB::thumbnailsAreOurs()
{
    int ours = numberFrom(db, ourNumber);
    const int theirs = numberFrom(db, thumbnailsNumber);
    if (theirs != 0)
        return theirs == ours;
    // The file has no number but holds pictures, while the catalog is numbered, so they can't be
    // shown to belong to it. An empty file is simply taken over.
    if (ours != 0 && numberFrom(db, "SELECT 1 FROM Thumbs.Datas LIMIT 1"))
        return false;
    if (ours == 0) {
        // Starts at 1, as 0 means that no number has been set.
        ours = QRandomGenerator::global()->bounded(1, std::numeric_limits<int>::max());
        // The catalog is numbered first; if that fails, the thumbnails must not get a number that
        // the catalog doesn't have.
        if (db.exec("PRAGMA main.user_version=" + QByteArray::number(ours)) != SQLITE_OK)
            return true; // a catalog that can't be written
    }
    db.exec("PRAGMA Thumbs.user_version=" + QByteArray::number(ours));
    return true;
}

int CDB::createCatalog()
{
    platform::trace("CREATE DB\n");
    bool madeByAnotherProgram = false;
    int code = db.exec("BEGIN EXCLUSIVE TRANSACTION;");
    // Another program may have made the catalog between the first look and this lock. Its tables
    // are then kept, and the empty transaction is just committed.
    if (code == SQLITE_OK)
        code = hasTables(db, madeByAnotherProgram);
    if (code == SQLITE_OK && !madeByAnotherProgram) {
        code = db.exec(newCatalogStatements().join(';').constData());
        if (code == SQLITE_OK)
            code = insertDefaultTags(db);
        if (code == SQLITE_OK)
            addMissingParts();
    }
    if (code == SQLITE_OK)
        code = db.exec("COMMIT TRANSACTION;");

    // A failed commit ends here too, so a half-made catalog is not left behind.
    if (code == SQLITE_OK)
        platform::trace("CREATE DB OK\n");
    else
        db.exec("ROLLBACK");
    return code;
}

// What has been added without a new version number. On a catalog that has it all, nothing is read or written.
void CDB::addMissingParts()
{
    static const char *const statements[] = {
        "CREATE TABLE IF NOT EXISTS ImagesProp(ImageID INTEGER NOT NULL REFERENCES Images(ImageID) ON DELETE CASCADE, "
        "Prop INTEGER, Value TEXT NOT NULL);",
        "CREATE TABLE IF NOT EXISTS Search(SearchID INTEGER PRIMARY KEY, Label TEXT NOCASE, Value TEXT, "
        "UNIQUE (SearchID, Label));",
        "CREATE TABLE IF NOT EXISTS TimeZones(Name TEXT PRIMARY KEY);",
        "CREATE INDEX IF NOT EXISTS Tags_ID_idx on Tags(ID);",
        "CREATE INDEX IF NOT EXISTS Tags_ParentID_idx on Tags(ParentID);",
        // Without these two, deleting one image or looking for one category reads a whole table.
        "CREATE INDEX IF NOT EXISTS ImagesProp_ImageID_idx on ImagesProp(ImageID);",
        "CREATE INDEX IF NOT EXISTS TagsTree_TagID_idx on TagsTree(TagID, ImageID);",
    };
    // Results are not looked at, so one statement that fails doesn't hold up the rest.
    for (const char *statement : statements)
        db.exec(statement);
    // With LIMIT 0 no row is read, but naming a missing column gives SQLITE_ERROR. Other codes,
    // such as a lock, say nothing about the column and don't lead to ALTER TABLE.
    if (db.exec("SELECT Duration FROM ImagesInfo LIMIT 0") == SQLITE_ERROR)
        db.exec("ALTER TABLE ImagesInfo ADD COLUMN Duration INTEGER DEFAULT 0;");
    if (db.exec("SELECT Content FROM Images LIMIT 0") == SQLITE_ERROR)
        db.exec("ALTER TABLE Images ADD COLUMN Content INTEGER;");
}

void CDB::rebuildTagTrigger()
{
    db.exec("DROP TRIGGER delete_cat; ");
    db.exec(tagTrigger);
}

void CDB::noteTimeZone()
{
    const QString here = QString::fromLatin1(QTimeZone::systemTimeZoneId());
    QStringList known;
    db.query("SELECT Name FROM TimeZones", {}, [&](const SqlRow &row) { known.append(row.text(0)); });
    if (!known.contains(here))
        db.query("INSERT OR IGNORE INTO TimeZones (Name) VALUES(?)", { here });
    // True if the catalog has been opened in a zone other than the present one. The list was read
    // before the insertion: with one known zone, being there gives 1 > 1, false, and being
    // elsewhere 1 > 0, true. A new catalog gives 0 > 0.
    severalTimeZones = known.size() > known.count(here);
}

void CDB::findTagAlbum()
{
    // Reset first, since the set-up can run again; -1 remains when there is no such album.
    tagAlbumId = -1;
    db.query("SELECT AlbumID FROM Albums WHERE AlbumName='Tag';", {},
        [this](const SqlRow &row) { tagAlbumId = row.integer(0); });
}
