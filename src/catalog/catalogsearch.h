// What a search asks of the catalog: a folder, a file name and conditions on columns. CDB::searchFiles() answers it.
#pragma once

#include "catalog/sqlconnection.h"

// The numbers are stored with the user's searches, as words.
enum SearchOperator {
    SearchIs,
    SearchIsNot,
    SearchIsAnyOf,
    SearchIsAllOf,
    SearchContains,
    SearchContainsNot,
    SearchStartsWith,
    SearchLess,
    SearchLessOrEqual,
    SearchEqual,
    SearchGreater,
    SearchGreaterOrEqual,
    SearchBetween,
};

// The text has a "?" for each value. What the user has typed is always a value.
struct SqlCondition {
    // Adds one comparison, such as "Rating>=?".
    void append(int op, const QByteArray &field, const QVariant &value);

    QByteArray text;
    SqlValues values;
};

struct CatalogSearch {
    // The tables whose columns a condition can name. One on categories holds the ids itself.
    enum Table { Images, ImagesInfo, Folders, Categories };

    // The paths that a condition on a folder compares: as the user knows them, without the last "/".
    static constexpr const char *folderPath = "RealPath";

    void addCondition(Table table, const SqlCondition &condition);
    // An image with all of them, any of them or none. An empty list stands for "no category".
    static SqlCondition categoryCondition(int op, const QList<int> &tagIds);

    QString folder; // as the catalog stores it
    bool withSubfolders = false;
    bool withBaseFolder = false; // files that are stored under "@" lie inside the folder too
    QString basePath;

    QStringList names; // wildcards for the whole name, or a regular expression for a part of it; empty for all
    bool isRegExp = false;
    bool caseSensitive = false;

    bool matchAll = true;
    bool reportOthers = false; // also the files that don't meet the conditions
    QList<SqlCondition> conditions;
};

struct CatalogSearchHit {
    int imageId;
    QString folder; // as the catalog stores it
    QString name;
    bool meetsConditions;
};

SqlCondition buildCatalogSearchSql(const CatalogSearch &search);
