// The catalog: folders, files, ratings, categories and albums in "Lumora.db", thumbnails in "Thumb.db".
// One object serves all threads, and each method is done whole or not at all. While the catalog is closed
// or switched off, methods do nothing and answer -1, false or an empty list. None shows a message.
//
// Files and folders are given by their whole paths, which are compared exactly. The catalog may store another form of
// them (CatalogSettings::toStoredPath) and answers with that. A "result code" is SQLite's, 0 for success.
#pragma once

#include "catalog/catalogrows.h"
#include "catalog/sqlconnection.h"
#include "metadata/sidecarfile.h"

#include <QElapsedTimer>
#include <QPair>
#include <QSet>
#include <QStringList>

#include <atomic>

struct CatalogSearch;
struct CatalogSearchHit;
struct FileMarks;
struct FileRow;
struct ZOV_BITMAP;
class ZovFileInfo;

class CDB {
public:
    enum Version { UsableVersion = 0, NeedsUpgrade = 1, TooNew = 2 };
    enum FolderScope { WholeCatalog = 0, OneFolder = 1, WithSubfolders = 2 };
    // Moved files were opened in their new place; a folder that is only stored in another form was not.
    enum NewerRows { UnderNewPath, UnderOldPath };
    // The kinds of image properties. The last two hold what a row and its file have in common. A file loses only
    // keywords and marks that stand there, and a row only those that the user has not changed since.
    enum ImageProp { personNames = 1, fileKeywords = 2, fileMarks = 3 };

    // Opens the catalog at the first call.
    static CDB *instance();
    static void destroyInstance();

    CDB();
    ~CDB();
    Q_DISABLE_COPY(CDB)

    bool open();
    void close(); // commits what is open
    static void closeGlobal(CDB *catalog);
    bool isConnected() const;

    // Keeps the other threads waiting; hold it over close, copy and open when the files move.
    std::unique_lock<std::recursive_mutex> lock() const;

    // Called, on the thread that asked and under the lock, when something that the user set was not stored.
    void setFailureHandler(std::function<void(int resultCode)> handler);

    bool isOpen = false;     // how the first open went
    QByteArray mainPath;     // UTF-8
    QByteArray thumbPath;    // UTF-8
    QString replacedCatalog; // where a file that was no usable catalog has been put
    std::atomic<int> tagAlbumId{ -1 };
    std::atomic<bool> severalTimeZones{ false }; // in which the catalog has been used
    std::atomic<int> thumbCompression{ 1 };
    std::atomic<int> thumbWidth{ 0 }, thumbHeight{ 0 };

    // Statements

    int exec(const char *statements);
    int execBound(const Sql &sql, const SqlValues &values = {});
    int query(const Sql &sql, const SqlValues &values, const RowCollector &collect);

    // Makes one commit of many writes. Pairs nest, and each thread counts its own: what a thread wrote is
    // on the disk after its outermost commit, whatever the other threads still hold open.
    int beginTransaction();
    int commitTransaction();

    // The report is "ok" for a healthy file. A code other than 0, busy and interrupted is damage too.
    int checkIntegrity(QString &report);
    void interrupt();

    // Versions

    static int checkDatabaseVersion();
    static bool backupDatabaseFile();
    // Sound also while another program writes. The target appears only when it is whole.
    static bool copyDatabaseTo(const QString &target);
    // Among the backups beside the catalog that can be read; empty when there is none.
    static QString newestBackup();
    int upgradeDatabase(bool keepThumbnails); // 0, or the number of the step that failed
    int upgradeSchema();

    // Folders and files

    int getFolderId(const QString &folder);
    bool hasFolder(const QString &folder);
    int addFolder(const QString &folder); // or finds it
    int getFolders();
    QString getFolderPathAt(int index) const;
    void clearFolderList();
    int listFolders(QList<TextNumber> &folders);
    int getFolderFiles(int folderId, QList<TextNumber> &files);
    int getFolderOfImage(int imageId);
    int getImageId(const QString &path);
    int getImageIdInFolder(const QString &name, int folderId);
    int getOrCreateImageId(const QString &path, const QDateTime &modified, qint64 size);
    int getOrAddImage(const QString &path, const QDateTime &modified, qint64 size);
    bool getImagePath(int imageId, QString &folder, QString &name);
    bool getImageMeta(int imageId, QString &folder, QString &name, ZovFileInfo &info);

    // What a reading of the file has found, and its thumbnail: a record of encodeThumbnail(), which may have been made
    // on another thread, an empty one for none, or null to keep the stored one. Answers the image id. Of a file that
    // was not read to its end the catalog takes nothing. The user's marks stay; see takeFileMarks().
    int storeFile(const QString &path, const QDateTime &modified, qint64 size, const QByteArray *record,
        const ZovFileInfo &info, int itemFlags, qint64 sidecarDates = SidecarDates::Unknown);
    void updateImageMeta(int imageId, qint64 size, const ZovFileInfo *info, int itemFlags, const QDateTime &modified,
        qint64 sidecarDates = SidecarDates::Unknown);

    FileRow readRow(
        const QString &path, const QDateTime &modified, qint64 size, qint64 sidecarDates = SidecarDates::Unknown);

    // Dates are stored as local time, so after a journey they may be some hours off.
    bool isStoredDate(const QByteArray &stored, const QDateTime &modified) const;

    // The image id, -1 without a row, 0 while the catalog is closed.
    int getRatingColorTag(const QString &path, int &rating, int &colorLabel, bool &tagged);
    int getRatingColor(const QString &path, int &rating, int &colorLabel);
    int getRating(int imageId);
    int getColorLabel(int imageId);

    // By file name; with subfolders, by path.
    QHash<QString, CatalogEntry> getFolderImages(const QString &folder, bool withSubfolders);
    // By path, of those files that have a row.
    QHash<QString, CatalogEntry> getImages(const QStringList &paths);

    // These two add a file that has no row yet, and answer its id.
    int setRating(const QString &path, int rating, qint64 size, const QDateTime &modified);
    int setColorLabel(const QString &path, int colorLabel, qint64 size, const QDateTime &modified);

    // Size 0 keeps the stored size and date, a null date keeps the date.
    bool setRatingById(int imageId, int rating, qint64 size = 0, const QDateTime &modified = {});
    bool setColorLabelById(int imageId, int colorLabel, qint64 size = 0, const QDateTime &modified = {});

    // What the row and its file last agreed on, as rating | label << 8.
    int sharedMarks(int imageId);
    // Puts those of the file into the row, as far as they may, and answers what the row has now.
    int takeFileMarks(int imageId, const FileMarks &marks);
    // After a write into the file.
    void noteFileMarks(int imageId, int marksInFile);

    void invalidateImage(int imageId); // the file is to be read again
    void setImageProp(int imageId, int prop, const QStringList &values);
    QStringList getImageProp(int imageId, int prop);
    void deleteImageProp(int imageId, int prop);

    // A row that has the name already gives the file those marks that it lacks. That of another photo is deleted first,
    // see isAnotherPhoto() and isRowOfAnother().
    void copyImage(const QString &path, const QString &newPath);
    void copyImageById(int imageId, const QString &newFolder, const QString &newName);
    void moveImage(const QString &path, const QString &newPath); // of a folder, too
    // The user gave it a rating, label, category or album.
    bool isClassified(int imageId);
    // Before one of two equal files goes: the other gets the rating, label, categories and albums that it lacks.
    void giveMarksToCopy(int imageId, const QString &copy, const QDateTime &modified, qint64 size);
    // A new version of the picture has been saved as another file, with all that the first one holds. It gets no
    // albums. A row that has the name already gives it those marks that it lacks.
    void giveMarksToVersion(int imageId, const QString &version, const QDateTime &modified, qint64 size);
    void moveImageById(int imageId, const QString &newFolder, const QString &newName);
    void renameImage(int imageId, const QString &newName);
    void renameFolder(int imageId, const QString &parentFolder, const QString &oldName, const QString &newName);
    // Where a file has a row under both paths, the newer one keeps its marks, and gets those that it lacks.
    void relocateFolders(const QString &oldPrefix, const QString &newPrefix, NewerRows newer = UnderNewPath,
        const QSet<int> &stayingImages = {});

    void deleteImage(const QString &path);
    void deleteImageById(int imageId);
    void deleteFolderTree(const QString &folder);
    void deleteFolderById(int folderId);

    // Thumbnails. A bitmap that was read is released with zovFreeBitmap.

    void setThumbCompression(int mode);
    void setThumbSize(int width, int height);
    QByteArray encodeThumbnail(const ZOV_BITMAP &bitmap) const;
    QByteArray readThumbnailText(int imageId); // for decoding on another thread
    static bool decodeThumbnail(const QByteArray &storedText, ZOV_BITMAP *bitmap);
    void getFolderStats(const QString &folder, int &imageCount, qint64 &thumbnailBytes);
    void deleteFolderThumbnails(const QString &folder);
    void purgeThumbnails(int limitMiB);

    // Maintenance. Unclassified: without rating, label, category and album.

    void cleanDatabase(bool purgeAllThumbnails, bool removeEmptyFolders, bool purgeFileData, bool optimize);
    void emptyDatabase(bool compact, bool all);
    void deleteFolderContent(const QString &folder, bool all);
    void deleteUnclassifiedImage(int imageId, bool onlyUnclassified);
    void deleteUnclassifiedInFolder(int folderId, bool onlyUnclassified);

    // Tags: the catalog's word for categories

    QList<TagRow> getTagTree(bool localized, bool *ok = nullptr);
    QList<TagRow> getTags(const QList<int> &tagIds);
    int getTagIdByLabel(const QString &label);
    int getTagParent(int tagId);
    int getOtherTagId();
    QString getTagShortcut(int tagId);
    QStringList getTagShortcuts();
    QList<int> getTagIdByShortcut(const QString &shortcut);

    int addTag(int parentId, const QString &label, int id, bool hidden, const QString &description,
        const QString &shortcut); // or finds it
    int renameTag(int tagId, const QString &label);
    int updateTag(int tagId, const QString &label, bool hidden, const QString &description, const QString &shortcut);
    int moveTag(int tagId, int newParentId);
    int deleteTag(int tagId);
    void deleteAllTags();
    void deleteUnusedTags();
    void mergeTags(const QList<int> &tagIds, int targetId);

    int assignTag(const QString &path, int tagId, const QDateTime &modified, qint64 size);
    void assignTagRaw(int imageId, int tagId);
    void unassignTag(int imageId, int tagId);
    void clearImageTags(int imageId);
    // The bits of separators: 1 "|", 2 "/", 4 "\", 8 ":", 16 ".".
    void addImageKeywords(int imageId, const QStringList &keywords, int separators, bool useOther);
    // Takes over what has changed in the file since the last time. With `all`, also the keywords whose categories
    // the user has removed since.
    void importImageKeywords(int imageId, const QStringList &keywords, bool useOther, bool all);
    // After a write into the file: what it has now, and the paths of the categories that were to go there.
    void noteFileKeywords(int imageId, const QStringList &inFile, const QStringList &exported);
    bool imageHasTag(int imageId);
    // The tags that a file with these keywords gets; -1 for one that is yet to be made.
    QSet<int> getTagsOfKeywords(const QStringList &keywords, bool useOther);
    // (image id, tag id) by tag id. Ask for ok before writing the answer into files: a failure looks like "none".
    QList<QPair<int, int>> getImagesTags(const QVector<int> &imageIds, bool *ok = nullptr);
    QStringList getImagesTagLabels(const QList<int> &imageIds);
    QList<QPair<int, int>> getTagCounts(const QVector<int> &tagIds); // (tag id, count); no ids: all
    QList<TagRow> getCommonTags(int tagId);

    QList<TextNumber> getTagSets();
    QList<TagRow> getTagSetTags(int tagSetId);
    void createTagSet(const QString &label, const QList<int> &tagIds);
    void saveTagSets(const QList<TagSetData> &sets);
    void deleteTagSets(const QList<int> &tagSetIds);

    // Albums, and the tagged files, which are the album 'Tag'

    QList<TextNumber> getAlbums();
    int getAlbumId(const QString &name);
    int addAlbum(const QString &name);
    bool renameAlbum(int albumId, const QString &name);
    bool deleteAlbum(int albumId);
    bool clearAlbum(int albumId);
    void addImagesToAlbum(const QVector<int> &imageIds, int albumId);
    void removeImageFromAlbum(const QVector<int> &imageIds, int albumId);
    int setTagged(const QString &path, bool tagged, qint64 size, const QDateTime &modified);
    void setTaggedById(int imageId, bool tagged);
    void clearTagged();
    int getAlbumImageCount();

    // Queries. The mode is a FolderScope.

    QList<CatalogFileEntry> getImagesWithTags(const QList<int> &tagIds); // with any of them, in the whole catalog
    QList<CatalogFileEntry> getImagesWithTag(int tagId, int mode, const QString &folder); // -1: without any
    QList<CatalogFileEntry> getAllImages(int mode, const QString &folder);
    QList<CatalogFileEntry> getImagesByFilter(const QList<int> &ratings, const QList<int> &colorLabels,
        const QList<int> &tagIds, const QList<int> &excludedTagIds, bool tagged, bool matchAll, int mode,
        const QString &folder);
    QList<CatalogFileEntry> getAlbumImages(int albumId);
    QList<CatalogFileEntry> getTaggedImages();
    QList<CatalogFileEntry> getImagesWithProp(int prop, const QString &value);
    QList<TextNumber> getPropValueCounts(int prop);
    QList<int> searchByKeywords(const QString &folder, bool subfolders, const QString &text);
    // Tells of each file as it is found, while the other threads wait for the catalog.
    int searchFiles(const CatalogSearch &search, const std::function<bool()> &stopped,
        const std::function<void(const CatalogSearchHit &)> &found);
    QList<TextNumber> getSavedSearches();
    QString getSavedSearch(int searchId);
    int deleteSavedSearch(int searchId);

private:
    // Cached data can be made again and may wait for the end of another thread's transaction.
    // What the user set goes to the disk at once, and its loss is reported.
    enum Worth { Cached, UserData };

    bool openDatabase(const QString &catalogFolder, const QString &thumbnailFolder, int cacheKiB);
    int setUpConnection();
    int attachThumbnails();
    int attachThumbnailFile(const QByteArray &path);
    bool thumbnailsAreOurs();
    int createCatalog();
    bool replaceUnusableFile();
    void addMissingParts();
    void rebuildTagTrigger();
    int runUpgrade(const std::function<int()> &firstSteps);
    int upgradeFrom205(bool keepThumbnails);
    void findTagAlbum();
    void noteTimeZone();
    int ready();

    // Runs the steps under the lock as one change, which is taken back when a statement of it fails.
    int write(Worth worth, const std::function<void()> &steps);
    int write(Worth worth, const Sql &sql, const SqlValues &values = {});
    int startWriting();
    int flush();
    void onWritesLost(int resultCode);
    void reportFailure(int resultCode);
    bool canTakeMarks();
    void notePatience(int resultCode);
    int insert(const char *table, const Sql &sql, const SqlValues &values);
    int execOutsideTransaction(const char *statements);

    int queryInt(const Sql &sql, const SqlValues &values, int none = -1);
    QString queryText(const Sql &sql, const SqlValues &values);
    QList<int> queryInts(const Sql &sql, const SqlValues &values = {});
    QStringList queryTexts(const Sql &sql, const SqlValues &values = {});
    QList<TextNumber> queryTextNumbers(const Sql &sql, const SqlValues &values = {}, int *resultCode = nullptr);
    QList<TagRow> queryTags(const Sql &sql, const SqlValues &values = {});
    QList<CatalogFileEntry> queryFiles(const QByteArray &condition, int mode, const QString &folder);

    struct Place {
        QString folder, name; // as they are stored
    };
    static Place placeOf(const QString &path);
    static QString folderKey(const QString &folder);
    static QString withLastSlash(const QString &storedFolder);
    static QString endOfSubtree(const QString &folderKey);

    int changeImage(
        const QString &path, const QDateTime &modified, qint64 size, const std::function<void(int imageId)> &change);
    int marksOf(int imageId);
    void noteSharedMarks(int imageId, int shared, int inRow, int inFile);
    void updateSizeAndDate(int imageId, qint64 size, const QDateTime &modified);
    bool setMark(const char *sql, int imageId, int value, qint64 size, const QDateTime &modified);
    void writeImageInfo(int imageId, const ZovFileInfo &info);
    void writeThumbnail(int imageId, int folderId, const QByteArray &storedText, int recordLength);
    void deleteThumbnail(int imageId);
    void deleteThumbnailsInFolder(int folderId);
    void deleteAllThumbnails();
    void deleteImagesWhere(const QByteArray &condition, const SqlValues &values);
    void deleteFolderIfEmpty(int folderId);
    void placeImage(int imageId, int folderId, const QString &name);
    void setMarks(int imageId, int marks);
    void addTags(int imageId, int copyId);
    void addMarks(int imageId, int copyId);
    QList<TextNumber> foldersToRename(const QString &oldPrefix, const QString &newPrefix);
    void renameSubtree(const QString &oldPrefix, const QString &newPrefix);
    void mergeFolder(int folderId, int targetId);
    int tagForKeyword(const QString &keyword, int separators, bool useOther, bool create = true);
    int findTag(int parentId, const QString &label);
    void addTagSetMembers(int tagSetId, const QList<int> &tagIds);

    mutable std::recursive_mutex mutex;
    SqlConnection db;
    int cacheSizeKiB = 0;
    bool setUpPending = false;    // the file was locked when it was opened
    QElapsedTimer sinceLockedOut; // valid while waiting for another program's lock has just been in vain
    QList<FolderRow> folderList;

    QHash<Qt::HANDLE, int> openTransactions; // depth by thread
    int writeDepth = 0;
    int writeError = 0;
    bool userDataPending = false;
    QHash<QByteArray, int> highestIds; // by table
    bool idsTakenBack = false;
    std::function<void(int)> failureHandler;
};

// Holds a transaction of the catalog, which may be null, for a scope.
class CatalogTransaction {
public:
    explicit CatalogTransaction(CDB *catalog);
    ~CatalogTransaction();
    Q_DISABLE_COPY(CatalogTransaction)

    // For long runs, between two files: commits now and then, so that other programs get their turn.
    void commitWhenOld();

private:
    CDB *catalog;
    QElapsedTimer age;
};
