// Brings a catalog of version 2.05, 2.06 or 2.07 to the current one, in a single transaction.
#include "catalog/cdb.h"

#include "catalog/catalogschema.h"
#include "platform/trace.h"

#include <sqlite3.h>

static constexpr int firstStep = 1;

static QByteArray deleteOrphans(const QByteArray &table, const QByteArray &column, const QByteArray &owner)
{
    return "DELETE FROM " + table + " WHERE " + column + " IS NULL OR " + column + " NOT IN (SELECT " + column
        + " FROM " + owner + ");";
}

// The place in this list is the number that the user is shown when a step fails.
// Tables are built anew to give them their foreign keys.
static QList<QByteArray> upgradeSteps()
{
    return {
        "ALTER TABLE Tags ADD COLUMN Hidden INTEGER DEFAULT 0;",
        "ALTER TABLE Tags ADD COLUMN Description CHAR(96);",
        "ALTER TABLE Tags ADD COLUMN Shortcut CHAR(32);",
        schema::tagSetsTable,
        schema::tagSetsTreeTable,
        schema::tagSetsIndex,
        schema::tagSetsTreeIndex,
        "DROP TRIGGER IF EXISTS delete_cat2; ",
        "DROP TRIGGER IF EXISTS delete_file; ",

        schema::imagesTable("Images_tmp"),
        deleteOrphans("Images", "FolderID", "Folders"),
        "INSERT INTO Images_tmp (ImageID, FolderID, Filename, Size, ModifiedDate, Rating, Color, Meta) "
        "SELECT ImageID, FolderID, Filename, Size, ModifiedDate, Rating, Color, Meta FROM Images;",
        "DROP TABLE Images;",
        "ALTER TABLE Images_tmp RENAME TO Images;",
        schema::imagesIndex,
        schema::ratingIndex,
        schema::colorIndex,

        schema::imagesInfoTable("ImagesInfo_tmp"),
        deleteOrphans("ImagesInfo", "ImageID", "Images"),
        "INSERT INTO ImagesInfo_tmp SELECT * FROM ImagesInfo;",
        "DROP TABLE ImagesInfo;",
        "ALTER TABLE ImagesInfo_tmp RENAME TO ImagesInfo;",

        deleteOrphans("Extra", "ImageID", "Images") + deleteOrphans("ImagesProp", "ImageID", "Images"),
        schema::extraTable("Extra_tmp"),
        "INSERT INTO Extra_tmp SELECT * FROM Extra;",
        "DROP TABLE Extra;",
        "ALTER TABLE Extra_tmp RENAME TO Extra;",

        schema::albumsLinkTable("AlbumsLink_tmp"),
        deleteOrphans("AlbumsLink", "ImageID", "Images") + deleteOrphans("AlbumsLink", "AlbumID", "Albums"),
        "INSERT INTO AlbumsLink_tmp SELECT * FROM AlbumsLink;",
        "DROP TABLE AlbumsLink;",
        "ALTER TABLE AlbumsLink_tmp RENAME TO AlbumsLink;",
        schema::albumsLinkIndex,

        schema::tagsTreeTable("TagsTree_tmp"),
        deleteOrphans("TagsTree", "ImageID", "Images"),
        deleteOrphans("TagsTree", "TagID", "Tags"),
        "INSERT INTO TagsTree_tmp SELECT * FROM TagsTree;",
        "DROP TABLE TagsTree;",
        "ALTER TABLE TagsTree_tmp RENAME TO TagsTree;",
    };
}

static bool run(SqlConnection &db, const QByteArray &statements)
{
    if (db.exec(statements.constData()) == SQLITE_OK)
        return true;
    platform::trace("CDB error <%s>\n", sqlite3_errmsg(db.handle()));
    return false;
}

static int runSteps(SqlConnection &db)
{
    const QList<QByteArray> steps = upgradeSteps();
    run(db, steps.first()); // some catalogs have that column already
    for (int step = firstStep; step < steps.size(); ++step) {
        if (!run(db, steps[step]))
            return step;
    }
    const bool done = run(db, "UPDATE DBInfo SET Version='" + QByteArray(schema::currentVersion) + "'; COMMIT;");
    return done ? 0 : steps.size();
}

int CDB::upgradeDatabase(bool keepThumbnails)
{
    const auto guard = lock();
    QByteArray version;
    if (db.handle() && (ready() || schema::readVersion(db, version)))
        return firstStep;
    if (version == "2.05")
        return runUpgrade([=] { return upgradeFrom205(keepThumbnails); });
    return schema::needsUpgrade(version) ? upgradeSchema() : 0;
}

int CDB::upgradeSchema()
{
    return runUpgrade([] { return 0; });
}

int CDB::runUpgrade(const std::function<int()> &firstSteps)
{
    const auto guard = lock();
    // With foreign keys on, dropping the old Images table would empty the tables that refer to it.
    // The legacy renaming does not stumble over triggers that name a table which is missing for the moment.
    execOutsideTransaction("PRAGMA foreign_keys=OFF; PRAGMA legacy_alter_table=ON;");
    int failedStep = run(db, "BEGIN EXCLUSIVE TRANSACTION;") ? firstSteps() : firstStep;
    if (!failedStep)
        failedStep = runSteps(db);

    if (failedStep) {
        db.exec("ROLLBACK TRANSACTION;");
    } else {
        addMissingParts();
        db.exec("VACUUM;");
    }
    db.exec("PRAGMA foreign_keys=ON; PRAGMA legacy_alter_table=OFF;");
    findTagAlbum();
    return failedStep;
}

// Version 2.05 has no albums, and its thumbnails in the catalog file.
int CDB::upgradeFrom205(bool keepThumbnails)
{
    addMissingParts();
    rebuildTagTrigger();
    db.exec("DROP INDEX TagsTree_idx; ");
    db.exec(schema::albumsTable);
    db.exec(schema::tagAlbumRow);
    db.exec("CREATE TABLE AlbumsLink (AlbumID, ImageID, UNIQUE (AlbumID, ImageID));");

    const char *moveThumbnails = "REPLACE INTO Thumbs.DatasExtra SELECT ImageID, FolderID, d.Created, d.Size "
                                 "FROM main.Datas d JOIN Images USING (ImageID) JOIN Folders USING (FolderID);"
                                 "REPLACE INTO Thumbs.Datas SELECT ImageID, FolderID, d.Data "
                                 "FROM main.Datas d JOIN Images USING (ImageID) JOIN Folders USING (FolderID);";
    if (keepThumbnails)
        run(db, moveThumbnails);

    // A full disk ends the transaction, and nothing may be done outside it.
    const bool inTransaction = !sqlite3_get_autocommit(db.handle());
    return inTransaction && run(db, "DROP TABLE IF EXISTS main.Datas;") ? 0 : firstStep;
}
