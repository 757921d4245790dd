// The user's choices for the catalog, and the conversion between paths on disk and their stored form, in
// which "@" stands for the base path. The one record is a member of MyThumbSettings.
#pragma once

#include <QStringList>

class QSettings;

struct CatalogSettings {
    bool useCatalog = true;
    bool thumbInDB = true;
    int cacheComp = 1;    // a ThumbnailMode
    int dbCacheSize = 50; // MiB
    bool excludeRemovable = true;
    bool excludeCD = true;
    QStringList folder;     // rules: a folder with its last "/", or "*"
    QList<bool> folderFlag; // for each rule: true includes, false excludes
    QString basePath;       // empty or "/": none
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
    explicit CatalogPathFilter(const CatalogSettings *settings = &catalogSettings())
        : settings(settings)
    {
    }

    bool isAllowed(const QString &folderPath);

private:
    const CatalogSettings *settings;
    QString lastPath;
    bool lastAnswer = false;
};
