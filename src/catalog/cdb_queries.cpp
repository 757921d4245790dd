// Finding files. Each criterion is a set of image ids that an index gives alone. The sets are combined first,
// so that of the Images table, whose rows are large, only the rows of the answer are read.
#include "catalog/cdb.h"

#include "catalog/catalogschema.h"

using IdSets = QList<QByteArray>;

static const QByteArray taggedImages = "SELECT ImageID FROM AlbumsLink WHERE AlbumID=" TAG_ALBUM;

static QByteArray imagesWithAnyTag(const QList<int> &tagIds)
{
    return "SELECT ImageID FROM TagsTree WHERE TagID IN (" + sqlIdList(tagIds) + ")";
}

// To match all tags, the rows are counted per image. The pair (ImageID, TagID) is unique in
// TagsTree, so the count equals the number of wanted tags the image carries. The plus before
// ImageID keeps SQLite from choosing the index on that column for the grouping, which leaves it
// free to search by TagID.
static QByteArray imagesWithTags(const QList<int> &tagIds, bool matchAll)
{
    if (!matchAll || tagIds.size() < 2)
        return imagesWithAnyTag(tagIds);
    // Repeated ids must not raise the count: for 4, 7, 7 an image can have two rows at most, and
    // comparing with 3 would find nothing.
    const int distinct = QSet<int>(tagIds.begin(), tagIds.end()).size();
    return imagesWithAnyTag(tagIds) + " GROUP BY +ImageID HAVING COUNT(*)=" + QByteArray::number(distinct);
}

// Ratings and colours stay separate sets, so that the caller can intersect or unite them like the
// others.
static IdSets imagesWithMarks(const QList<int> &ratings, const QList<int> &colorLabels)
{
    IdSets sets;
    if (!ratings.isEmpty())
        sets.append("SELECT ImageID FROM Images WHERE Rating IN (" + sqlIdList(ratings) + ")");
    if (!colorLabels.isEmpty())
        sets.append("SELECT ImageID FROM Images WHERE Color IN (" + sqlIdList(colorLabels) + ")");
    return sets;
}

static QByteArray isIn(const QByteArray &idSet)
{
    return "Images.ImageID IN (" + idSet + ")";
}

static const QByteArray hasCategory = "EXISTS (SELECT 1 FROM TagsTree WHERE TagsTree.ImageID=Images.ImageID)";

static QString filePath(const SqlRow &row)
{
    QString path = row.text(0);
    // A root folder already ends with a slash, and must not get a second one.
    if (!path.endsWith('/'))
        path += '/';
    return path += row.text(1);
}

// Columns are read by position, so this must stay in step with FILE_COLUMNS followed by IS_TAGGED
// as the sixth column.
static CatalogFileEntry collectCatalogItem(const SqlRow &row)
{
    return { filePath(row), { row.integer(2), -1, {}, row.integer(3), row.integer(4), row.integer(5) != 0 } };
}

#define FILE_COLUMNS "SELECT Folders.Pathname, Images.Filename, Images.ImageID, Images.Rating, Images.Color"

// The condition is pasted into the statement and may refer to Images and Folders by name. An empty
// folder key lifts the folder limit in either mode.
QList<CatalogFileEntry> CDB::queryFiles(const QByteArray &condition, int mode, const QString &folder)
{
    QByteArray sql = FILE_COLUMNS ", " IS_TAGGED " FROM Images JOIN Folders USING (FolderID) WHERE " + condition;
    SqlValues values;
    const QString key = folderKey(folder);
    if (mode == OneFolder && !key.isEmpty()) {
        sql += " AND Pathname=?";
        values = { key };
    } else if (mode == WithSubfolders && !key.isEmpty()) {
        // A range of path names, with the folder itself as its lower bound, can use the unique
        // index on Pathname.
        sql += " AND Pathname>=? AND Pathname<?";
        values = { key, endOfSubtree(key) };
    }

    QList<CatalogFileEntry> files;
    // Sorting keeps the files of a folder together. The plus stops SQLite from walking the folders
    // in id order to save the sort, when starting from the id set is cheaper.
    query(
        sql + " ORDER BY +Folders.FolderID", values, [&](const SqlRow &row) { files.append(collectCatalogItem(row)); });
    return files;
}

QList<CatalogFileEntry> CDB::getImagesWithTags(const QList<int> &tagIds)
{
    return queryFiles(isIn(imagesWithAnyTag(tagIds)), WholeCatalog, {});
}

QList<CatalogFileEntry> CDB::getImagesWithTag(int tagId, int mode, const QString &folder)
{
    // The id -1 asks for files without a category.
    return queryFiles(tagId == -1 ? "NOT " + hasCategory : isIn(imagesWithAnyTag({ tagId })), mode, folder);
}

QList<CatalogFileEntry> CDB::getAllImages(int mode, const QString &folder)
{
    return queryFiles("1", mode, folder);
}

// With ratings 4 and 5 and colour 2, matchAll intersects the two sets, so a file needs one of the
// ratings and the colour. Otherwise they are united and either is enough.
QList<CatalogFileEntry> CDB::getImagesByFilter(const QList<int> &ratings, const QList<int> &colorLabels,
    const QList<int> &tagIds, const QList<int> &excludedTagIds, bool tagged, bool matchAll, int mode,
    const QString &folder)
{
    IdSets sets = imagesWithMarks(ratings, colorLabels);
    if (!tagIds.isEmpty())
        sets.append(imagesWithTags(tagIds, matchAll));
    if (tagged)
        sets.append(taggedImages);
    // Exclusions alone don't make a search: without a positive criterion the answer is empty.
    if (sets.isEmpty())
        return {};

    QByteArray condition = isIn(sets.join(matchAll ? " INTERSECT " : " UNION "));
    // Beside categories, a rating or a label alone finds only files that have some category.
    if (!matchAll && !tagIds.isEmpty())
        condition += " AND " + hasCategory;
    // Applied outside the combined sets, so an excluded category rules a file out in both modes.
    if (!excludedTagIds.isEmpty())
        condition += " AND NOT " + isIn(imagesWithAnyTag(excludedTagIds));
    return queryFiles(condition, mode, folder);
}

QList<CatalogFileEntry> CDB::getAlbumImages(int albumId)
{
    return queryFiles(
        isIn("SELECT ImageID FROM AlbumsLink WHERE AlbumID=" + QByteArray::number(albumId)), WholeCatalog, {});
}

QList<CatalogFileEntry> CDB::getTaggedImages()
{
    return queryFiles(isIn(taggedImages), WholeCatalog, {});
}

QList<CatalogFileEntry> CDB::getImagesWithProp(int prop, const QString &value)
{
    QList<CatalogFileEntry> files;
    query(FILE_COLUMNS ", " IS_TAGGED " FROM ImagesProp JOIN Images USING (ImageID) JOIN Folders USING (FolderID) "
                       "WHERE Prop=? AND Value=? ORDER BY +ImagesProp.ImageID",
        { prop, value }, [&](const SqlRow &row) { files.append(collectCatalogItem(row)); });
    return files;
}

QList<TextNumber> CDB::getPropValueCounts(int prop)
{
    return queryTextNumbers(
        "SELECT Value, COUNT(Value) FROM ImagesProp WHERE Prop=? GROUP BY Value ORDER BY Value", { prop });
}

QList<int> CDB::searchByKeywords(const QString &folder, bool subfolders, const QString &text)
{
    if (text.contains('+')) {
        SqlValues words;
        QByteArrayList places;
        // Words joined by a plus are compared with whole labels, ignoring case, and two matching
        // categories are enough: cat+dog+red also finds an image that has just cat and red. Text
        // made of plus signs alone leaves an empty IN list, which SQLite accepts and which matches
        // nothing.
        for (const QString &word : text.split('+', Qt::SkipEmptyParts)) {
            words.append(word);
            places.append("LOWER(?)");
        }
        return queryInts("SELECT ImageID FROM TagsTree WHERE TagID IN (SELECT TagID FROM Tags WHERE LOWER(Label) IN ("
                + places.join(',') + ")) GROUP BY +ImageID HAVING COUNT(*)>=2",
            words);
    }

    // Each label is tested once, not once for each image that carries it.
    const QByteArray place = subfolders ? "Pathname>=?2 AND Pathname<?3" : "Pathname=?2";
    const QString key = folderKey(folder);
    // CROSS JOIN makes SQLite keep the written order: folders by path, then their images, then the
    // categories of those. The plus before TagID keeps it from entering TagsTree by category
    // instead.
    return queryInts(
        "SELECT ImageID FROM Folders CROSS JOIN Images USING (FolderID) CROSS JOIN TagsTree USING (ImageID) "
        "WHERE +TagID IN (SELECT TagID FROM Tags WHERE regexp_nocase(?1, Label)) AND "
            + place,
        { text, key, endOfSubtree(key) });
}

QList<TextNumber> CDB::getSavedSearches()
{
    return queryTextNumbers("SELECT Label, SearchID FROM Search ORDER BY Label");
}

QString CDB::getSavedSearch(int searchId)
{
    return queryText("SELECT Value FROM Search WHERE SearchID=?", { searchId });
}

int CDB::deleteSavedSearch(int searchId)
{
    return execBound("DELETE FROM Search WHERE SearchID=?", { searchId });
}
