// The tables, indexes and trigger of the catalog file, shared by the creation of a catalog and its upgrade.
#pragma once

#include <QByteArray>

class SqlConnection;

// Pieces of statements. The second is a column of a query over Images.
#define TAG_ALBUM "(SELECT AlbumID FROM Albums WHERE AlbumName='Tag')"
#define IS_TAGGED "EXISTS (SELECT 1 FROM AlbumsLink WHERE AlbumsLink.ImageID=Images.ImageID AND AlbumID=" TAG_ALBUM ")"

namespace schema {

constexpr const char *currentVersion = "2.08";
constexpr int lockPatienceMs = 5000; // how long to wait for another program's lock

int readVersion(SqlConnection &connection, QByteArray &version);
bool needsUpgrade(const QByteArray &version);
bool isTooNew(const QByteArray &version);

// Sound also while another program writes. The target appears only when it is whole.
bool copyDatabase(const QString &from, const QString &to);

// These take the name, since the upgrade builds each table anew beside the old one.
QByteArray imagesTable(const QByteArray &name);
QByteArray imagesInfoTable(const QByteArray &name);
QByteArray extraTable(const QByteArray &name);
QByteArray albumsLinkTable(const QByteArray &name);
QByteArray tagsTreeTable(const QByteArray &name);

constexpr const char *albumsTable
    = "CREATE TABLE Albums (AlbumID Integer Primary Key Autoincrement, AlbumName Text Not Null Unique);";
constexpr const char *tagAlbumRow = "INSERT INTO Albums (AlbumName) VALUES('Tag');";
constexpr const char *tagSetsTable
    = "CREATE TABLE TagSets(TagSetID INTEGER PRIMARY KEY, Label CHAR(64), UNIQUE (Label, TagSetID));";
constexpr const char *tagSetsTreeTable
    = "CREATE TABLE TagSetsTree(TagSetID INTEGER NOT NULL REFERENCES TagSets(TagSetID) ON DELETE CASCADE, "
      "TagID INTEGER NOT NULL REFERENCES Tags(TagID) ON DELETE CASCADE, UNIQUE (TagSetID, TagID));";

constexpr const char *imagesIndex = "CREATE UNIQUE INDEX Images_idx ON Images(FolderID, Filename)";
constexpr const char *ratingIndex = "CREATE INDEX Rating_idx on Images(Rating);";
constexpr const char *colorIndex = "CREATE INDEX Color_idx on Images(Color);";
// Older catalogs get it from the first search for a date.
constexpr const char *modifiedIndex = "CREATE INDEX IF NOT EXISTS Modified_idx on Images(ModifiedDate);";
constexpr const char *albumsLinkIndex = "CREATE INDEX Albums_ImageID_idx on AlbumsLink(ImageID);";
constexpr const char *tagSetsIndex = "CREATE INDEX TagSets_ID_idx on TagSets(TagSetID);";
constexpr const char *tagSetsTreeIndex = "CREATE INDEX TagSetsTree_ID_idx on TagSetsTree(TagSetID);";

} // namespace schema
