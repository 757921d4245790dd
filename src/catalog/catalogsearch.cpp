// Each condition is a set of ids of its own, so that it can use its own index and the rows of the Images table,
// which are large, are read for the answer alone.
#include "catalog/catalogsearch.h"

#include "catalog/catalogschema.h"
#include "catalog/cdb.h"

#include <sqlite3.h>

// Operators without a case of their own, SearchIs and SearchEqual among them, compare with "=".
static const char *comparison(int op)
{
    switch (op) {
    case SearchIsNot:
        return "<>";
    case SearchLess:
        return "<";
    case SearchLessOrEqual:
        return "<=";
    case SearchGreater:
        return ">";
    case SearchGreaterOrEqual:
        return ">=";
    default:
        return "=";
    }
}

// Null sends append() to comparison() instead.
static const char *textFunction(int op)
{
    switch (op) {
    case SearchContains:
        return "contains";
    case SearchContainsNot:
        return "notcontains";
    case SearchStartsWith:
        return "starts";
    default:
        return nullptr;
    }
}

// Puts nothing between two comparisons, so a caller that adds a second one writes the " AND " or "
// OR " into the text itself. SearchGreaterOrEqual on "Rating" gives "Rating>=?", SearchContains on
// "Title" gives "contains(Title,?)". The field becomes part of the statement as it stands.
void SqlCondition::append(int op, const QByteArray &field, const QVariant &value)
{
    if (const char *function = textFunction(op))
        text += function + ('(' + field) + ",?)";
    else
        text += field + comparison(op) + '?';
    values.append(value);
}

// Reads basePath at once, so that must be set before a condition on folders is added.
void CatalogSearch::addCondition(Table table, const SqlCondition &condition)
{
    // In the order of CatalogSearch::Table, which is the index. The last "%" of each gives way to
    // the condition. A stored "@/a/" with the base path "/home/" is compared as "/home/a"; the
    // base path has to bring the "/" between them, since ltrim() takes away the stored one.
    static const char *const sets[] = {
        "Images.ImageID IN (SELECT ImageID FROM Images WHERE %)",
        "Images.ImageID IN (SELECT ImageID FROM ImagesInfo WHERE %)",
        // "@" stands for the base path.
        "Images.FolderID IN (SELECT FolderID FROM (SELECT FolderID, rtrim(iif(Pathname LIKE '@%', "
        "? || ltrim(substr(Pathname, 2), '/'), Pathname), '/') AS RealPath FROM Folders) WHERE %)",
        "%",
    };
    QByteArray text = sets[table];
    // The last one, because the text for folders has another "%" in its LIKE.
    text.replace(text.lastIndexOf('%'), 1, condition.text);
    SqlValues values = condition.values;
    // The "?" of the base path stands before those of the condition, and values are bound by
    // position.
    if (table == Folders)
        values.prepend(basePath.isEmpty() ? QStringLiteral("@") : basePath);
    conditions.append({ text, values });
}

SqlCondition CatalogSearch::categoryCondition(int op, const QList<int> &tagIds)
{
    const bool none = op == SearchContainsNot;
    // Without ids the test is whether the image has any row in TagsTree; SearchContainsNot turns
    // "no category" into "some category".
    if (tagIds.isEmpty())
        return { none ? "Images.ImageID IN (SELECT ImageID FROM TagsTree)"
                      : "Images.ImageID NOT IN (SELECT ImageID FROM TagsTree)",
            {} };
    QByteArray ids = "SELECT ImageID FROM TagsTree WHERE TagID IN (" + sqlIdList(tagIds) + ')';
    // An image has all the tags when it has as many matching rows as there are different ids. For
    // 5, 7, 7 that is 2, which counts on TagsTree holding each pair of image and tag once.
    if (op == SearchIs)
        ids += " GROUP BY +ImageID HAVING COUNT(*)="
            + QByteArray::number(QSet<int>(tagIds.begin(), tagIds.end()).size());
    return { (none ? "Images.ImageID NOT IN (" : "Images.ImageID IN (") + ids + ')', {} };
}

static bool isAscii(const QString &text)
{
    return std::all_of(text.begin(), text.end(), [](QChar letter) { return letter.unicode() < 128; });
}

// Turns "a_1*.jpg" into "a|_1%.jpg". A "|" in the name is not escaped, so nameTest() keeps such
// names away from here.
static QString likePattern(const QString &wildcard)
{
    QString pattern;
    for (const QChar letter : wildcard) {
        if (letter == '%' || letter == '_')
            pattern += '|';
        pattern += letter == '*' ? QChar('%') : letter == '?' ? QChar('_') : letter;
    }
    return pattern;
}

// The pattern comes first for regexp() and second for regexp2(). A "[" would open a set of letters
// in GLOB, which otherwise reads "*" and "?" as the user means them.
static SqlCondition nameTest(const CatalogSearch &search, const QString &name)
{
    if (search.isRegExp)
        return { search.caseSensitive ? "regexp(?, Filename)" : "regexp_nocase(?, Filename)", { name } };
    // SQLite's own operators are ten times as fast. They know no other case than that of A to Z.
    const bool isPlain = isAscii(name) && !name.contains('[') && !name.contains('|');
    if (search.caseSensitive)
        return { isPlain ? "Filename GLOB ?" : "regexp2(Filename, ?)", { name } };
    if (isPlain)
        return { "Filename LIKE ? ESCAPE '|'", { likePattern(name) } };
    return { "regexp2_nocase(Filename, ?)", { name } };
}

static SqlCondition folderCondition(const CatalogSearch &search)
{
    // The first text after all that begin with the folder: for "/a/b/" it is "/a/b0", as "0"
    // follows "/". The folder must not be empty, which buildCatalogSearchSql() sees to.
    const QString end = search.folder.chopped(1) + QChar(search.folder.back().unicode() + 1);
    SqlCondition places{ "Pathname=?", { search.folder } };
    if (search.withSubfolders)
        places = { "Pathname>=? AND Pathname<?", { search.folder, end } };
    if (search.withSubfolders && search.withBaseFolder)
        places.text += " OR Pathname>='@' AND Pathname<'A'";
    return { "Images.FolderID IN (SELECT FolderID FROM Folders WHERE " + places.text + ')', places.values };
}

// The brackets keep an OR inside from mixing with an AND outside. An empty list gives "1", which
// is true for each row, whatever the joiner.
static SqlCondition joined(const QList<SqlCondition> &conditions, const char *joiner)
{
    SqlCondition all;
    for (const SqlCondition &condition : conditions) {
        all.text += (all.text.isEmpty() ? "(" : joiner) + condition.text;
        all.values += condition.values;
    }
    all.text += all.text.isEmpty() ? "1" : ")";
    return all;
}

static SqlCondition nameCondition(const CatalogSearch &search)
{
    QList<SqlCondition> tests;
    for (const QString &name : search.names)
        tests.append(nameTest(search, name));
    const SqlCondition test = joined(tests, " OR ");
    return { "Images.ImageID IN (SELECT ImageID FROM Images WHERE " + test.text + ')', test.values };
}

SqlCondition buildCatalogSearchSql(const CatalogSearch &search)
{
    const SqlCondition conditions = joined(search.conditions, search.matchAll ? " AND " : " OR ");
    // This also drops rows whose size is NULL, since a comparison with NULL is never true.
    QList<SqlCondition> filters{ { "Images.Size<>0", {} } };
    if (!search.names.isEmpty())
        filters.append(nameCondition(search));
    if (!search.folder.isEmpty())
        filters.append(folderCondition(search));
    // With reportOthers the conditions move from the WHERE to the fourth column, where they mark
    // each row instead of choosing it.
    if (!search.reportOthers)
        filters.append(conditions);

    const SqlCondition filter = joined(filters, " AND ");
    SqlCondition sql;
    sql.text = "SELECT Images.ImageID, Pathname, Filename, " + (search.reportOthers ? conditions.text : QByteArray("1"))
        + " FROM Images JOIN Folders USING (FolderID) WHERE " + filter.text + " ORDER BY +Images.FolderID";
    // The column stands before the WHERE, so its values must be bound first.
    if (search.reportOthers)
        sql.values = conditions.values;
    sql.values += filter.values;
    return sql;
}

int CDB::searchFiles(const CatalogSearch &search, const std::function<bool()> &stopped,
    const std::function<void(const CatalogSearchHit &)> &found)
{
    const auto guard = lock();
    if (!db.handle())
        return SQLITE_MISUSE;
    const SqlCondition sql = buildCatalogSearchSql(search);
    // Without it, each search for a date reads the whole catalog. Making it takes as long as one such search.
    if (sql.text.contains("ModifiedDate"))
        exec(schema::modifiedIndex);
    // Unlike interrupt(), this can only end our own statement.
    constexpr int stepsBetweenLooks = 10000;
    // SQLite calls this on the searching thread after about that many steps of its virtual
    // machine. An answer other than 0 ends the statement, and its code is returned as
    // SQLITE_INTERRUPT.
    sqlite3_progress_handler(
        db.handle(), stepsBetweenLooks,
        [](void *stopped) { return int((*static_cast<const std::function<bool()> *>(stopped))()); },
        const_cast<std::function<bool()> *>(&stopped));
    const int code = query(sql.text, sql.values, [&](const SqlRow &row) {
        found({ row.integer(0), row.text(1), row.text(2), row.integer(3) != 0 });
    });
    // The handler belongs to the shared connection and points to the caller's function, which
    // later statements must not call.
    sqlite3_progress_handler(db.handle(), 0, nullptr, nullptr);
    return code;
}
