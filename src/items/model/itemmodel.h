// The files that one view shows: a folder, a tree of folders, a list, the inside of an archive or
// a catalog query, as a flat table with one row per visible ItemData. It filters, sorts and
// watches them, drives the thumbnail loader and carries out the commands that change them.
//
// GUI thread. It owns its records. The loader holds pointers to them, so it is stopped before the
// lists change and given the new list afterwards.
#pragma once

#include "items/model/itemdata.h"
#include "items/model/itemselection.h"
#include "items/operations/replaceanswer.h"
#include "items/operations/writtenfile.h"

#include <QAbstractItemModel>
#include <QMultiHash>
#include <QSet>
#include <QTimer>

#include <functional>
#include <memory>

class ItemMimeData;
class ThumbLoader;
class ThumbLoaderThread;
struct CatalogRequest;
struct FileViewSettings;

namespace platform {
class FolderWatcher;
}

class ItemModel : public QAbstractItemModel {
    Q_OBJECT

public:
    enum Mode { NoMode = -1, FolderMode, SubfoldersMode, FileListMode, ArchiveMode, CatalogMode };

    enum Role {
        ItemDataPointerRole = Qt::UserRole + 2, // the ItemData as a void *; see itemOf
        ItemFolderRole = Qt::UserRole + 4,
    };

    // These numbers are stored, as sort ids and in header states.
    enum Column {
        NameColumn,
        NumberColumn,
        InfoColumn,
        SizeColumn,
        ModifiedColumn,
        CreatedColumn,
        DateTakenColumn,
        PropertiesColumn,
        PrintSizeColumn,
        TypeColumn,
        RatingColumn,
        ColorLabelColumn,
        TagColumn,
        CommentColumn,
        PathColumn,
        RatioColumn,
        WidthColumn,
        HeightColumn,
        DpiColumn,
        ExtensionColumn,
        MakerColumn,
        ModelColumn,
        IsoColumn,
        ShutterSpeedColumn,
        FocalLengthColumn,
        ApertureColumn,
        LatitudeColumn,
        LongitudeColumn,
        KeywordsColumn = 31, // 28 to 43 are IPTC datasets
        SupplementalCategoriesColumn,
        ExifModifiedColumn = 44,
        CategoriesColumn,
        ExposureTimeColumn,
        AnnotationColumn,
        ColumnCount
    };

    // Sort ids besides the columns.
    enum Sort { CustomOrder = -999, NoSorting = -998, OrientationSort = -4, Unsorted = -1 };

    // The flags of itemChanged.
    enum Change { LoadChange = 2, FileChange = 4, CatalogChange = 8, WholeChange = 255 };

    // What the selected files are, and what can be done with all of them.
    enum Capability {
        CanView = 0x1,
        CanCut = 0x2,
        CanCopy = 0x4,
        CanMove = 0x8,
        AllImages = 0x10,
        CanDelete = 0x20,
        CanRename = 0x40,
        CanTag = 0x80,
        CanMark = 0x100, // with stars, labels and categories
        CanRotate = 0x200,
        AllJpeg = 0x400,
        CanEditIptc = 0x800,
        AllHaveGps = 0x1000,
        CanEditJpeg = 0x2000, // without loss
        SomeHaveGps = 0x4000,
        CanEditXmp = 0x8000,
        Everything = 0xFFFF,
        OnDisk = 0x8000000, // the list is no archive
    };

    using Items = QVector<ItemData *>;
    using Rows = QVector<int>;
    using CancelCheck = std::function<bool()>;

    // Null settings: those of the browser.
    explicit ItemModel(QObject *parent = nullptr, FileViewSettings *settings = nullptr);
    ~ItemModel() override;

    // The table
    using QObject::parent;
    QModelIndex index(int row, int column = 0, const QModelIndex &parent = {}) const override;
    QModelIndex parent(const QModelIndex &index) const override;
    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    bool hasChildren(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role = Qt::EditRole) override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;

    // State
    int mode() const { return currentMode; }
    bool showsFolder() const { return currentMode == FolderMode || currentMode == SubfoldersMode; }
    // The folder could not be listed, or the archive not to its end.
    bool isUnreadable() const { return unreadable; }
    // While itemsAdded tells of files that no command of ours has made.
    bool isFollowingOthers() const { return followingOthers; }
    bool isEncrypted() const { return encrypted; } // only the names can be shown
    // A folder (with a last "/"), an archive file, a folder inside it, or a title.
    QString pathname() const { return path; }
    QString archiveFile() const { return archive; }
    const CatalogRequest &catalogRequest() const { return *request; }
    FileViewSettings *viewSettings() const { return settings; }
    const Items &visibleItems() const { return visible; }
    const Items &allItems() const { return all; }

    // Look-ups
    ItemData *itemAt(int row) const { return visible.value(row); }
    static ItemData *itemOf(const QModelIndex &index); // also through a proxy model
    int findRow(const QString &nameOrPath) const;
    QModelIndex indexOfFilePath(const QString &filePath) const;
    QModelIndex indexOfItem(const ItemData *item) const; // safe with a deleted record
    int ensureRowOf(const QString &filePath);            // gives a filtered-out file a row
    int selectionCapabilities(const QModelIndexList &indexes) const;
    void addCompanions(ItemSelection &selection, bool persistent = true) const;

    // Notifications
    void refreshRow(int row);
    void refreshRows(const Rows &rows); // ends with endChangeItems
    void itemChangedAt(int row);
    void itemProcessedAt(int row, Written change);
    void refreshDescriptions(const Rows &rows);
    void emitBeginChangeItems();
    void emitDbDataChanged(const Rows &rows);
    void emitFileChanged(const Rows &rows);

    // Opening. setPathname leaves starting the loader to the caller or to a timer.
    bool setPathname(const QString &pathname, bool withSubfolders = false);
    bool openFolder(const QString &pathname, bool withSubfolders = false);
    void reopen(bool withSubfolders);
    // `listed`, which it takes over, is what readFolder has just found there; none: it reads itself.
    void openFolderDelayed(const QString &filePath, const Items &listed = {});
    int upFolder();
    void setMode(int mode, const QString &pathname);
    void resetState(int mode);
    void setItems(const Items &items); // takes them over
    void replaceItems(const Items &items);
    void copyFrom(const ItemModel &other);
    void setFileList(const QStringList &files, const QString &title);
    void setCatalogRequest(const CatalogRequest &request, const QString &title);
    void addFiles(const QStringList &paths, int afterRow = -1, bool filterAndSort = false);
    void removeShownItems();
    void removeHiddenItems();
    bool removeFiles(const QModelIndexList &indexes); // from the list, not from the disk
    void removeFile(const QString &filePath);

    // Reading, on any thread. The caller owns the records; readFolder's first is "..".
    static Items readFolder(
        const QString &folder, bool recursive, bool showHidden, bool showCompanions, const CancelCheck &cancel = {});
    static bool scanFolder(const QString &folder, Items &items, bool recursive, bool showHidden, bool showCompanions,
        QStringList *folders = nullptr, const CancelCheck &cancel = {});

    // Following the disk
    void checkContent(const QString &folder);
    void checkContentOfCurrent();
    void reloadFiles(const QStringList &paths);

    // Thumbnail loading
    void startLoading();
    void stopLoading(bool withWatcher = false);
    void restartLoading();
    void suspendLoading(bool suspend);
    void setThumbnailsEnabled(bool on, int delayMs = 0);
    bool thumbnailsEnabled() const { return loadingEnabled; }
    void setThumbnailMode(bool on) { drawsThumbnails = on; }
    bool thumbnailMode() const { return drawsThumbnails; }
    void setShowThumbnails(bool show);
    void updateItem(int row, bool emitChanged);
    void updateItemData(ItemData *item, const ZovFileInfo &info);
    void rebuildThumbnails(const Rows &rows = {}); // none: all
    void refreshLabels();
    void clearThumbnails();
    ThumbLoaderThread *loaderObject() const;

    // Filtering
    quint32 filterFlags() const { return listFilter; }
    int filterTypeOfFlags() const;
    QString textFilter() const { return quickText; }
    int quickColorLabel() const { return quickLabel; }
    void setFilterFlags(int flags);
    void setFilterType(int type);
    void setFilter(int type, int colourLabel);
    // ratingOperator: -1 at most, 0 exactly, 1 at least. value -1: no condition.
    void setQuickRatingFilter(int ratingOperator, int value);
    void setTextFilter(const QString &text);

    // Sorting
    void sort(int sortId, Qt::SortOrder order = Qt::AscendingOrder) override;
    void setSortNameMethod(int method);
    // Only folders with an order made by dragging are in CustomOrder.
    int sortMode() const;
    Qt::SortOrder sortOrder() const;
    using QAbstractItemModel::moveRows;
    void moveRows(const QModelIndexList &indexes, const QModelIndex &target);

    // File commands
    ReplaceQuestion askBeforeReplacing; // without it a rename never replaces a file
    QModelIndex newFolder();
    bool rename(const QModelIndex &index, const QString &newName);
    bool renameRow(int row, const QString &newName);
    // All or nothing; `stuck` is the file that was in the way, if any. May be called on a worker while the GUI thread
    // goes on handling events.
    bool batchRename(const QList<QPair<int, QString>> &renames, const std::function<void(int)> &progress = {},
        QString *stuck = nullptr);
    bool deleteIndexes(const ItemSelection &selection, bool toRecycleBin);
    void beginOperation(bool unwatch);
    void endOperation();

    // Marks. Where the user wants them in the files too, those are written behind his back (MarkWriter).
    void setRating(const Rows &rows, int rating);
    void setRatingAt(int row, int rating);
    void increaseRating(const Rows &rows);
    void setColorLabel(const Rows &rows, int label);
    void setColorLabelAt(int row, int label);
    void nextColorLabel(const Rows &rows);
    void toggleTagged(const Rows &rows);
    void invertTagged(const Rows &rows);
    void untagAll();
    void clearTags();
    void addCategories(const Rows &rows, const QVector<int> &ids);
    void assignCategory(const Rows &rows, int id);
    void removeCategories(const Rows &rows, const QVector<int> &ids);
    void removeAllCategories(const Rows &rows);
    // These change the catalog alone, and the files alone if the settings want that. The others change both.
    void assignCategories(const Rows &rows, const QVector<int> &add, const QVector<int> &remove);
    void writeCategoriesToFiles(const Rows &rows, const QVector<int> &added, const QVector<int> &removed);
    void updateCatalogCategoriesOfRows(const Rows &rows);
    void updateCatalogCategoriesOfSelection(const ItemSelection &selection);

    // Drag and drop. The views carry out the drops.
    QStringList mimeTypes() const override;
    QMimeData *mimeData(const QModelIndexList &indexes) const override;
    ItemMimeData *startDrag(const ItemSelection &selection) const;
    Qt::DropActions supportedDropActions() const override;
    bool dropMimeData(
        const QMimeData *data, Qt::DropAction action, int row, int column, const QModelIndex &parent) override;

signals:
    void folderChanged(const QString &pathname);
    void unreadableChanged();
    void filterChanged(const QString &search);
    void tagChanged();
    void dbDataChanged(const QString &pathname, const QStringList &list);
    void fileChanged(const QString &pathname, const QStringList &list);
    void beginChangeItems();
    void endChangeItems();
    void itemChanged(int idx, uint flags);
    void itemRenamed(int idx, const QString &filename); // the old path
    void itemRemoved(const QString &filename);          // its row is about to go
    void itemsAdded(int start, int end);
    void sortHasChanged(int sortId, Qt::SortOrder order);
    void fileRemoved(const QString &filename); // it is gone from the disk
    void beginFileOperation();
    void endFileOperation();
    void changed();
    void folderAboutToBeRemoved(const QString &folder);
    void folderAboutToBeRenamed(const QString &folder);
    void folderContentHasChanged(const QString &folder);
    // For the window to show: an edit did not reach these files.
    void writeFailed(const QStringList &files);
    // The records are still there, which is no longer so at QObject::destroyed.
    void aboutToBeDestroyed();

public slots:
    void folderAboutToBeRenamed(const QString &pathname, const QString &old_name, const QString &new_name);
    void folderIsRenamed(const QString &pathname, const QString &old_name, const QString &new_name);
    void setFirstVisualItem(int first_item, int last_item, int selected_item);

protected:
    // For a model that shows another model's records. It must give them up, with an empty list or
    // removeRowsIf, before the owner deletes them (modelAboutToBeReset, rowsAboutToBeRemoved,
    // aboutToBeDestroyed).
    void setBorrowedItems(const Items &items);
    // Takes rows away and keeps their records. Stop the loader before and start it afterwards.
    void removeRowsIf(const std::function<bool(const ItemData *)> &leaves);

private slots:
    void onThumbThreadUpdated(int index);
    void onThumbThreadFinished(bool completed);
    void onTimerStartThread();
    void onFolderChanged(const QString &pathname);
    void onCheckFolder();

private:
    friend class ItemModelManager;
    struct FolderChanges;

    QVariant labelColor(const ItemData &item, int role) const;
    QString tooltip(const ItemData &item, int row) const;
    QString spokenText(int row) const; // name, stars and label
    QStringList pathsOfRows(const Rows &rows) const;
    void refreshRange(const Rows &rows);
    void refreshAllRows();

    void setVisible(const Items &items);
    void resetVisible(const Items &items);
    void reorderVisible(const Items &order);
    void appendVisible(const Items &items);
    void announceLeaving(const QSet<const ItemData *> &records);
    void removeRecords(const QSet<const ItemData *> &records);
    Items recordsOfPath(const QString &filePath) const;
    const QMultiHash<QString, ItemData *> &nameIndex() const;
    Items followRenames(const QHash<QString, QString> &newNameByPath);
    void followFolderRename(const QString &oldFolder, const QString &newFolder);

    bool readPath(const QString &pathname, bool withSubfolders, const QString &keptFile, const Items &listed = {});
    // Nothing when `changedOnly` and the archive is as it was read before, or can't be read whole just now.
    Items readArchiveFolder(const QString &innerPath, bool changedOnly = false);
    void setUnreadable(bool on, bool withoutPassword = false);
    void applyCatalog(const Items &items) const;
    void prefetchIcons(const Items &items) const;
    QFileIconProvider *icons() const;
    Items readFolderItems(const QString &folder, bool recursive, QStringList *folders) const;
    void removeItemsByVisibility(bool shown);

    void watchFolders();
    void watchNewFolders();
    void stopWatching();
    void onFolderRestless();
    void readAgain(bool moreToCome);
    FolderChanges computeFolderChanges(const Items &fresh);
    void mergeChanges(const FolderChanges &changes, bool moreToCome);
    void announceArrivals();
    void announceMarks(const Items &marked);
    void dropMissingFiles();
    void dropFiles(const QStringList &paths);
    void announceRemovedFiles(const QStringList &paths);

    bool drivePermitsLoading() const;
    void releaseLoader();
    void refilterLoadedItems();

    quint32 flagsOfFilterType(int type) const;
    Items listFiltered(const Items &items) const;
    Items quickFiltered(const Items &items) const;
    void applyQuickFilter();

    Items sorted(Items items);
    void setSortMode(int sortId);
    void sortList();
    void orderAllAsShown();
    void storeOrder() const;

    void finishRenames(const QHash<QString, QString> &newNameByPath, const QStringList &chosen);
    void editRows(const Rows &rows, const std::function<void(int row, ItemData *)> &edit);
    bool pauseLoaderFor(const Rows &rows);
    void importKeywords(ItemData *item);
    void setTags(const Rows &rows, const std::function<bool(const ItemData *)> &tagged);
    void markRows(const Rows &rows, bool alsoInFiles, const std::function<QVariantMap(ItemData *item)> &mark);
    void writeBehind(const ItemData *item, const QVariantMap &marks);
    void onFilesWritten(const QVector<WrittenFile> &files);

    Items all;
    Items visible;
    bool borrowsItems = false;
    // Built at the first look-up after the rows have changed.
    mutable QHash<const ItemData *, int> rowByItem;
    mutable QMultiHash<QString, ItemData *> itemsByName;

    int currentMode = NoMode;
    QString path;
    QString archive;
    platform::FileFacts archiveFacts; // when it was read
    bool unreadable = false;
    bool encrypted = false;
    bool isOrderedByHand = false;
    QString keepPath; // stays listed whatever the loader finds
    std::unique_ptr<CatalogRequest> request;
    FileViewSettings *settings;

    quint32 listFilter = 0;
    int quickRatingValue = -1;
    int quickRatingOperator = -1;
    int quickLabel = -1;
    QString quickText;

    ThumbLoader *loader;
    QTimer startTimer;
    bool loadingEnabled = false;
    bool loadingSuspended = false;
    bool loaderRunning = false;
    bool loaderHasList = false;
    bool drawsThumbnails = true;
    bool showsLabels = true;
    struct {
        int first = -1, last = -1, selected = -1;
    } rowsOnScreen;

    platform::FolderWatcher *watcher;
    QStringList foldersRead;
    bool watching = false;
    QString pendingFolder;
    QTimer checkTimer;
    QTimer restlessTimer;
    bool followingOthers = false;
    QSet<QString> arrivals; // paths of new rows that itemsAdded has not named yet

    std::unique_ptr<TemplateFileCache> templateCache;
    mutable std::unique_ptr<QFileIconProvider> iconProvider;
};

int itemCapabilities(const ItemData *item);

// One new record per file that the request finds. The caller owns them.
QVector<ItemData *> readCatalogRequestItems(const CatalogRequest &request);
// One new record per path, with its description.
QVector<ItemData *> readFileItems(const QStringList &paths);
