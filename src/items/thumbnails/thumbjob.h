// The work on one item of the thumbnail loader. The loader thread asks the catalog before and tells
// it afterwards; read() comes between, on any thread, and touches neither item nor catalog, so a
// job may outlive the list that it was made for. Only read() may wait for the disk.
#pragma once

#include "catalog/filemarks.h"
#include "catalog/filerow.h"
#include "core/catalogsettings.h"
#include "items/thumbnails/thumbloadresult.h"
#include "items/thumbnails/thumbnailmaker.h"

#include <QMutex>

#include <memory>
#include <optional>

class ArchiveFeed;
class CDB;
class ItemData;

// Which folders of one list the catalog may take. The answer takes a look at the disk. Any thread.
class CatalogPermission {
public:
    bool holdsFor(const QString &folder)
    {
        const QMutexLocker lock(&mutex);
        return filter.isAllowed(folder);
    }

private:
    QMutex mutex;
    CatalogPathFilter filter;
};

class ThumbJob {
public:
    // The catalog may be null. Without permission it is only read. An archive's entries need their archive.
    ThumbJob(const ItemData &item, std::shared_ptr<const ThumbnailSettings> settings, CDB *catalog,
        std::shared_ptr<CatalogPermission> permission, std::shared_ptr<ArchiveFeed> archive = nullptr);

    // Otherwise only the information is loaded.
    void requestThumbnail(const QSize &display, const QSize &store);
    bool wantsThumbnail() const { return result->hasThumbnail; }
    // Somebody looks at the item, so what an earlier version has noted of it won't do.
    void requestFreshInformation() { isShown = true; }

    void lookupCatalog();
    void read();
    // Reads the file's information and its sidecar whatever the catalog holds. Marks that were set here and nowhere
    // else give way to the file's only if they may.
    void reread(bool importKeywords, bool ownMarksMayGo);
    // Writes what is new into the catalog and gives the result away; null when there is none.
    std::shared_ptr<ThumbLoadResult> finish();

    bool ownMarksStayed = false; // the file has others
    bool tookOldInformation = false;

    std::atomic<bool> cancelled{ false };
    std::atomic<bool> started{ false };
    bool done = false; // guarded by the loader's mutex
    bool forVisibleRow = false;

private:
    void prepareToRead();
    void readContent();
    void makeFolderThumbnail();
    void makeFileThumbnail();
    void loadInformation();
    void takeInformation();
    bool turnSizeUpright();
    void readFileInformation();
    void keepForCatalog(const ZOV_BITMAP *thumbnail);
    void present(ZOV_BITMAP *bitmap);
    void noteLateChange();
    void noteFileRead();
    QStringList sharedWithFile() const;
    void settleMarks();

    const std::shared_ptr<const ThumbnailSettings> settings;
    CDB *const catalog;
    const std::shared_ptr<ArchiveFeed> archive;
    const std::shared_ptr<CatalogPermission> permission;
    bool mayStore = false;
    bool ownMarksMayGo = false;
    const QString path;
    QDateTime modified;
    qint64 fileSize;
    const qint64 sidecarDates;
    bool isFolder;
    bool thumbnailOutdated;
    bool metadataRewritten;
    QSize displaySize;
    QSize loadSize;
    bool importsKeywords;

    FileRow row;
    QStringList sharedBefore; // see sharedWithFile(), before the file was read
    bool isShown = false;
    bool mustRead = true;                 // what the catalog has won't do
    bool thumbnailStays = false;          // that in the catalog
    std::optional<FileMarks> marksInFile; // when it has been read
    QByteArray storedThumbnail;
    QByteArray note; // marks that came with a new file

    std::shared_ptr<ThumbLoadResult> result = std::make_shared<ThumbLoadResult>();
    bool failed = false;
    // The catalog keeps these two as they were before the picture was turned upright.
    std::optional<QByteArray> encodedThumbnail; // null when the stored one stays
    std::optional<ZovFileInfo> unturnedInfo;
};
