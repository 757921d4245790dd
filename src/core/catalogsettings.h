// The user's choices for the catalog, and the conversion between paths on disk and their stored form, in
// which "@" stands for the base path. The one record is a member of MyThumbSettings.
#pragma once

#include <QStringList>

#include <memory>

class QSettings;

// Empty or "/": none. When it changes, the catalog's rows follow at once, so all copies of the settings share it: jobs
// that go on would not find them any more. Any thread.
class CatalogBasePath {
public:
    CatalogBasePath();

    CatalogBasePath &operator=(const QString &path);
    operator QString() const;

private:
    struct Shared;

    std::shared_ptr<Shared> shared;
};

struct CatalogSettings {
    bool useCatalog = true;
    bool thumbInDB = true;
    int cacheComp = 1;    // a ThumbnailMode
    int dbCacheSize = 50; // MiB
    bool excludeRemovable = true;
    bool excludeCD = true;
    QStringList folder;     // rules: a folder with its last "/", or "*"
    QList<bool> folderFlag; // for each rule: true includes, false excludes
    CatalogBasePath basePath;
    bool useMaxCache = false;
    int maxCache = 100; // MiB
    bool dbCheck = false;
    int thumbWidth = 192;
    int thumbHeight = 144;

    void load(QSettings *settings);
    void save(QSettings *settings) const;

    // Whether the files of this folder may enter the catalog. Asks the system about the drive.
    bool isPathAllowed(const QString &folderPath) const;

    bool hasBasePath() const;
    QString toStoredPath(const QString &path) const;
    QString fromStoredPath(const QString &path) const;
    QString absolutePath(const QString &path) const;
};

// The record in MyThumbSettings.
CatalogSettings &catalogSettings();

// Remembers the last answer of isPathAllowed, for callers that ask once for each file. One thread.
class CatalogPathFilter {
public:
    bool isAllowed(const QString &folderPath);

private:
    CatalogSettings settings = catalogSettings();
    QString lastPath;
    bool lastAnswer = false;
};
