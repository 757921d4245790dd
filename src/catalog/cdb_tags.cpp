// The category tree, its assignment to images, and the category sets.
#include "catalog/categorypath.h"
#include "catalog/cdb.h"

#include <QCoreApplication>

#include <sqlite3.h>

// The columns: TagID, Label, Description.
QList<TagRow> CDB::queryTags(const Sql &sql, const SqlValues &values)
{
    QList<TagRow> tags;
    query(sql, values, [&](const SqlRow &row) {
        TagRow tag;
        tag.tagId = row.integer(0);
        tag.label = row.text(1);
        tag.description = row.text(2);
        tags.append(tag);
    });
    return tags;
}

QList<TagRow> CDB::getTagTree(bool localized, bool *ok)
{
    const QByteArray sql = "SELECT Label, TagID, ParentID, ID, Hidden, Description FROM Tags "
                           "ORDER BY ParentID, Label COLLATE ";
    QList<TagRow> tags;
    const int code = query(sql + (localized ? "LOCALIZED" : "NOCASE"), {}, [&](const SqlRow &row) {
        tags.append({ row.text(0), row.integer(1), row.integer(2), row.integer(3), row.integer(4) != 0, row.text(5) });
    });
    if (ok)
        *ok = code == SQLITE_OK;
    return tags;
}

QList<TagRow> CDB::getTags(const QList<int> &tagIds)
{
    return queryTags(
        "SELECT TagID, Label, Description FROM Tags WHERE TagID IN (" + sqlIdList(tagIds) + ") ORDER BY Label");
}

int CDB::getTagIdByLabel(const QString &label)
{
    return queryInt("SELECT TagID FROM Tags WHERE Label=?", { label });
}

int CDB::getTagParent(int tagId)
{
    return queryInt("SELECT ParentID FROM Tags WHERE TagID=?", { tagId });
}

int CDB::findTag(int parentId, const QString &label)
{
    return queryInt("SELECT TagID FROM Tags WHERE Label=? AND ParentID=?", { label, parentId });
}

int CDB::getOtherTagId()
{
    return findTag(-1, QCoreApplication::translate("DB", "Other"));
}

QString CDB::getTagShortcut(int tagId)
{
    return queryText("SELECT Shortcut FROM Tags WHERE TagID=?", { tagId });
}

QStringList CDB::getTagShortcuts()
{
    return queryTexts("SELECT DISTINCT Shortcut FROM Tags WHERE Shortcut>''");
}

QList<int> CDB::getTagIdByShortcut(const QString &shortcut)
{
    return queryInts("SELECT TagID FROM Tags WHERE Shortcut=?", { shortcut });
}

int CDB::addTag(
    int parentId, const QString &label, int id, bool hidden, const QString &description, const QString &shortcut)
{
    int tagId = -1;
    const int failed = write(UserData, [&] {
        tagId = findTag(parentId, label);
        if (tagId < 0)
            tagId = insert("Tags",
                "INSERT INTO Tags (Label, ParentID, ID, Hidden, Description, Shortcut) "
                "VALUES(?, ?, ?, ?, ?, ?)",
                { label, parentId, id, int(hidden), description, shortcut });
    });
    return failed ? -1 : tagId;
}

int CDB::renameTag(int tagId, const QString &label)
{
    return write(UserData, "UPDATE Tags SET Label=? WHERE TagID=?", { label, tagId });
}

int CDB::updateTag(int tagId, const QString &label, bool hidden, const QString &description, const QString &shortcut)
{
    return write(UserData, "UPDATE Tags SET Label=?, Description=?, Hidden=?, Shortcut=? WHERE TagID=?",
        { label, description, int(hidden), shortcut, tagId });
}

int CDB::moveTag(int tagId, int newParentId)
{
    return write(UserData, "UPDATE Tags SET ParentID=? WHERE TagID=?", { newParentId, tagId });
}

int CDB::deleteTag(int tagId)
{
    return write(UserData, "DELETE FROM Tags WHERE TagID=?", { tagId });
}

void CDB::deleteAllTags()
{
    write(UserData, "DELETE FROM Tags");
}

void CDB::deleteUnusedTags()
{
    // UNION, not UNION ALL: a tag may be its own ancestor.
    write(UserData,
        "WITH RECURSIVE Used(TagID) AS ("
        "SELECT TagID FROM Tags WHERE EXISTS (SELECT 1 FROM TagsTree WHERE TagsTree.TagID=Tags.TagID) "
        "UNION SELECT ParentID FROM Tags JOIN Used USING (TagID) WHERE ParentID IS NOT NULL) "
        "DELETE FROM Tags WHERE TagID NOT IN Used");
}

void CDB::mergeTags(const QList<int> &tagIds, int targetId)
{
    const QByteArray listed = " WHERE TagID IN (" + sqlIdList(tagIds) + ") AND TagID<>?1";
    write(UserData, [&] {
        execBound(
            "INSERT OR IGNORE INTO TagsTree (ImageID, TagID) SELECT ImageID, ?1 FROM TagsTree" + listed, { targetId });
        execBound("DELETE FROM TagsTree" + listed, { targetId });
    });
}

int CDB::assignTag(const QString &path, int tagId, const QDateTime &modified, qint64 size)
{
    return changeImage(path, modified, size, [&](int imageId) { assignTagRaw(imageId, tagId); });
}

void CDB::assignTagRaw(int imageId, int tagId)
{
    write(UserData, "INSERT OR IGNORE INTO TagsTree (ImageID, TagID) VALUES(?, ?)", { imageId, tagId });
}

void CDB::unassignTag(int imageId, int tagId)
{
    write(UserData, "DELETE FROM TagsTree WHERE ImageID=? AND TagID=?", { imageId, tagId });
}

void CDB::clearImageTags(int imageId)
{
    write(UserData, "DELETE FROM TagsTree WHERE ImageID=?", { imageId });
}

// -1 for a keyword that names nothing, or no category yet when none may be created.
int CDB::tagForKeyword(const QString &keyword, int separators, bool useOther, bool create)
{
    static constexpr char separatorOfBit[] = { '|', '/', '\\', ':', '.' };
    const QChar cut(0);
    QString path = keyword;
    for (int bit = 0; bit < int(sizeof separatorOfBit); ++bit) {
        if (separators & 1 << bit)
            path.replace(QLatin1Char(separatorOfBit[bit]), cut);
    }

    const auto child = [&](int parentId, const QString &label) {
        return create ? addTag(parentId, label, 0, false, {}, {}) : findTag(parentId, label);
    };
    if (!path.isEmpty() && !path.contains(cut)) {
        const int tagId = queryInt("SELECT TagID FROM Tags WHERE Label=? LIMIT 1", { keyword });
        return tagId >= 0 ? tagId : child(useOther ? getOtherTagId() : -1, keyword);
    }
    int tagId = -1;
    const QStringList levels = path.split(cut, Qt::SkipEmptyParts);
    for (int i = 0; i < levels.size() && (i == 0 || tagId >= 0); ++i)
        tagId = child(tagId, levels[i]);
    return tagId;
}

void CDB::addImageKeywords(int imageId, const QStringList &keywords, int separators, bool useOther)
{
    write(Cached, [&] {
        for (const QString &keyword : keywords) {
            const int tagId = tagForKeyword(keyword, separators, useOther);
            if (tagId >= 0)
                assignTagRaw(imageId, tagId);
        }
    });
}

// Programs, ours among them, write the path "Sky|" beside the word "Sky". That is one keyword.
static QString keywordName(const QString &keyword)
{
    return keyword.endsWith('|') ? keyword.chopped(1) : keyword;
}

// In the form that was noted, since the word may have led to another category than the path would.
static QString asNoted(const QString &keyword, const QStringList &noted)
{
    const auto isSame = [&](const QString &other) { return keywordName(other) == keywordName(keyword); };
    const auto found = std::find_if(noted.begin(), noted.end(), isSame);
    return found == noted.end() ? keyword : *found;
}

// The categories of an image, by the keywords that files get for them.
static QHash<QString, int> tagsByKeyword(CDB *catalog, int imageId, bool useOther)
{
    QHash<int, TagRow> levels;
    QList<int> tagIds;
    catalog->query("WITH RECURSIVE Level(TagID) AS (SELECT TagID FROM TagsTree WHERE ImageID=?1 "
                   "UNION SELECT ParentID FROM Tags JOIN Level USING (TagID)) "
                   "SELECT Label, TagID, ParentID, Hidden, TagID IN (SELECT TagID FROM TagsTree WHERE ImageID=?1) "
                   "FROM Tags JOIN Level USING (TagID)",
        { imageId }, [&](const SqlRow &row) {
            const int tagId = row.integer(1);
            levels[tagId] = { row.text(0), tagId, row.integer(2), 0, row.integer(3) != 0, {} };
            if (row.integer(4))
                tagIds.append(tagId);
        });
    const int otherRootId = useOther ? catalog->getOtherTagId() : -1;
    QHash<QString, int> tags;
    for (int tagId : qAsConst(tagIds)) {
        const QString keyword = exportedCategoryPath(tagId, levels, otherRootId);
        if (!tags.contains(keyword) || keyword == categoryPathFromRows(tagId, levels))
            tags[keyword] = tagId;
    }
    tags.remove({}); // hidden ones
    return tags;
}

void CDB::importImageKeywords(int imageId, const QStringList &keywords, bool useOther, bool all)
{
    const QStringList former = getImageProp(imageId, fileKeywords);
    QStringList inFile;
    for (const QString &keyword : keywords)
        inFile.append(asNoted(keyword, former));
    if (former == inFile && !all)
        return;
    write(Cached, [&] {
        const auto tagOf = [&](const QHash<QString, int> &own, const QString &keyword, bool create) {
            constexpr int barSeparator = 1;
            const int tagId = own.value(keywordName(keyword), -1);
            return tagId >= 0 ? tagId : tagForKeyword(keyword, barSeparator, useOther, create);
        };
        const QHash<QString, int> own = tagsByKeyword(this, imageId, useOther);
        // Where no path of the file tells of a category, its label may stand there as a word.
        QHash<QString, int> ownOrWord = own;
        for (auto tag = own.begin(); tag != own.end(); ++tag) {
            const QString word = tag.key().section('|', -1);
            if (!own.contains(word) && !inFile.contains(tag.key())
                && (keywords.contains(word) || !former.contains(tag.key())))
                ownOrWord[word] = *tag;
        }
        QSet<int> meant;
        for (const QString &keyword : qAsConst(inFile)) {
            const bool isNew = all || !former.contains(keyword);
            const int tagId = tagOf(ownOrWord, keyword, isNew);
            if (isNew && tagId >= 0)
                assignTagRaw(imageId, tagId);
            meant.insert(tagId);
        }
        for (const QString &keyword : former) {
            // Programs that know no paths leave the word, which still stands for each category of that name.
            if (inFile.contains(keyword) || keywords.contains(keyword.section('|', -1)))
                continue;
            const int tagId = tagOf(own, keyword, false);
            if (!meant.contains(tagId))
                unassignTag(imageId, tagId);
        }
        setImageProp(imageId, fileKeywords, inFile);
    });
}

void CDB::noteFileKeywords(int imageId, const QStringList &inFile, const QStringList &exported)
{
    const QStringList former = getImageProp(imageId, fileKeywords);
    QStringList keywords;
    for (const QString &keyword : inFile) {
        const QString noted = asNoted(keyword, former);
        if (former.contains(noted) || exported.contains(keywordName(keyword)))
            keywords.append(noted);
    }
    setImageProp(imageId, fileKeywords, keywords);
}

bool CDB::imageHasTag(int imageId)
{
    return queryInt("SELECT TagID FROM TagsTree WHERE ImageID=? LIMIT 1", { imageId }) >= 0;
}

QSet<int> CDB::getTagsOfKeywords(const QStringList &keywords, bool useOther)
{
    constexpr int barSeparator = 1;
    QSet<int> tagIds;
    for (const QString &keyword : keywords)
        tagIds.insert(tagForKeyword(keyword, barSeparator, useOther, false));
    return tagIds;
}

QList<QPair<int, int>> CDB::getImagesTags(const QVector<int> &imageIds, bool *ok)
{
    QList<QPair<int, int>> pairs;
    const int code
        = query("SELECT ImageID, TagID FROM TagsTree WHERE ImageID IN (" + sqlIdList(imageIds) + ") ORDER BY +TagID",
            {}, [&](const SqlRow &row) {
                pairs.append({ row.integer(0), row.integer(1) });
            });
    if (ok)
        *ok = code == SQLITE_OK;
    return pairs;
}

QStringList CDB::getImagesTagLabels(const QList<int> &imageIds)
{
    return queryTexts("SELECT Label FROM TagsTree CROSS JOIN Tags USING (TagID) WHERE ImageID IN ("
        + sqlIdList(imageIds) + ") ORDER BY +TagID");
}

QList<QPair<int, int>> CDB::getTagCounts(const QVector<int> &tagIds)
{
    const QByteArray listed = tagIds.isEmpty() ? "" : " WHERE TagID IN (" + sqlIdList(tagIds) + ")";
    QList<QPair<int, int>> counts;
    query(
        "SELECT TagID, COUNT(*) FROM TagsTree" + listed + " GROUP BY TagID ORDER BY TagID", {}, [&](const SqlRow &row) {
            counts.append({ row.integer(0), row.integer(1) });
        });
    return counts;
}

QList<TagRow> CDB::getCommonTags(int tagId)
{
    return queryTags("SELECT TagID, Label, Description FROM (SELECT TagID, COUNT(*) AS CommonCount FROM TagsTree "
                     "WHERE ImageID IN (SELECT ImageID FROM TagsTree WHERE TagID=?1) AND TagID<>?1 GROUP BY +TagID) "
                     "JOIN Tags USING (TagID) ORDER BY CommonCount DESC LIMIT 5",
        { tagId });
}

QList<TextNumber> CDB::getTagSets()
{
    return queryTextNumbers("SELECT Label, TagSetID FROM TagSets ORDER BY TagSetID");
}

QList<TagRow> CDB::getTagSetTags(int tagSetId)
{
    return queryTags("SELECT TagID, Label, Description FROM TagSetsTree JOIN Tags USING (TagID) WHERE TagSetID=? "
                     "ORDER BY LOWER(Label)",
        { tagSetId });
}

// A tag or a set that has been deleted meanwhile is left out.
void CDB::addTagSetMembers(int tagSetId, const QList<int> &tagIds)
{
    for (int tagId : tagIds)
        execBound("INSERT OR IGNORE INTO TagSetsTree (TagSetID, TagID) "
                  "SELECT TagSetID, TagID FROM TagSets, Tags WHERE TagSetID=? AND TagID=?",
            { tagSetId, tagId });
}

void CDB::createTagSet(const QString &label, const QList<int> &tagIds)
{
    write(UserData, [&] {
        if (execBound("INSERT INTO TagSets (Label) VALUES(?)", { label }) == SQLITE_OK)
            addTagSetMembers(int(sqlite3_last_insert_rowid(db.handle())), tagIds);
    });
}

void CDB::saveTagSets(const QList<TagSetData> &sets)
{
    write(UserData, [&] {
        for (const TagSetData &set : sets) {
            if (set.tagSetId <= 0) {
                createTagSet(set.label, set.tagIds);
            } else {
                execBound("UPDATE TagSets SET Label=? WHERE TagSetID=?", { set.label, set.tagSetId });
                execBound("DELETE FROM TagSetsTree WHERE TagSetID=?", { set.tagSetId });
                addTagSetMembers(set.tagSetId, set.tagIds);
            }
        }
    });
}

void CDB::deleteTagSets(const QList<int> &tagSetIds)
{
    write(UserData, "DELETE FROM TagSets WHERE TagSetID IN (" + sqlIdList(tagSetIds) + ")");
}
