// Which file a viewer shows: opening, the list that the file belongs to, moving through it with
// the read-ahead, and following the list when files come and go. The list is the window's own, or
// the browser's. A part of the window.
//
// The view has the last word on what is current. The list's current row only follows it, or asks
// for another file; an edited image is never replaced, or given another name, behind the user's back.
#pragma once

#include "core/fileviewsettings.h"
#include "image/viewcache.h"
#include "items/model/itemselectionmodel.h"
#include "widgets/diskanswer.h"

#include <QPointer>
#include <QTimer>

#include <memory>
#include <optional>

class AbstractViewWindow;
struct ItemListing;

class ViewFileList : public QObject {
    Q_OBJECT

public:
    explicit ViewFileList(AbstractViewWindow *window);
    ~ViewFileList() override;

    // Both are null until a file is opened.
    ItemModel *model() const;
    ItemSelectionModel *selection() const { return selectionModel; }
    // Works on another window's list; null lets go of it.
    void share(ItemSelectionModel *shared);
    bool isShared() const { return selectionModel && !ownModel; }

    // Null unless it is the file that the view shows, or has failed to show.
    ItemData *currentItem() const;
    bool showsArchive() const;
    // The shown file alone; a shared list may have others selected.
    std::unique_ptr<QItemSelectionModel> selectShown() const;
    // The files of the whole list, for tools that read them.
    QStringList filesToRead();
    // Both leave out the folders of a shared list.
    int fileCount() const;
    int currentIndex() const;
    // Whether a step can lead anywhere, for the menus.
    bool canGo(ItemSelectionModel::Step step) const;

    bool open(const QString &file, ItemModel *source);
    bool openLoaded(const QString &file, const Bitmap &bitmap, const ZovFileInfo &info, ItemModel *source);
    bool openBitmap(const QString &name, const Bitmap &bitmap);
    // These two ask about edits; the others expect that to be done.
    bool goTo(ItemSelectionModel::Step step);
    void reload();
    void reloadDiscardingEdits();
    void showCurrentRow();
    // The shown image has been saved as this file.
    void adoptFile(const QString &file);
    // The files of which the user has saved copies, the last one first; none when he has opened one since.
    QStringList savedFrom() const { return originalsOfCopies; }
    // The file on disk is still the one that was loaded.
    bool isFileUnchanged(Patience patience = Patience::Brief) const { return shownVersion.isCurrent(patience); }
    void noteVersion();
    // Pictures that were kept or read ahead
    void forgetRead() { cache->clear(); }
    // From the shown file; what the user has changed stays over them.
    void takeNewMetadata();
    void readAhead(ItemSelectionModel::Step step);
    // Reads the folder now, if that is still to come; shown like other long work.
    void completeList();
    // Takes over the browser's "Show hidden files". The shown file stays in the list.
    void updateHiddenFiles();
    // The user takes the shown file away: its edits go with it, and its neighbour follows.
    void removeCurrent(const std::function<void()> &removal);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    // viewfilelist.cpp
    void createModel(const ItemModel *source, const QString &file);
    void watchModel();
    void setList(const QString &file, ItemModel *source);
    void onPictureSettled();
    void readFolder(int waitMs);
    void takeFolder(const std::shared_ptr<ItemListing> &listing);
    void postponeScan();
    void makeCurrent(const QString &file);
    void reportFailure(const QString &file);
    void onLoaded(const QString &file, bool ok);

    // viewfilelist_navigation.cpp
    ItemData *itemAfter(ItemSelectionModel::Step step) const;
    int folderRowCount() const;
    ViewCacheEntry imageToKeep() const;
    void leaveImage();
    void applyDefaultFit();
    void show(const ItemData *item);
    void onCurrentChanged();
    void onItemRemoved(const QString &file);
    void onItemChanged();
    void onFolderRenamed(const QString &oldFolder, const QString &newFolder);
    void replaceLostFile();
    void showNeighbour();

    AbstractViewWindow *const window;
    FileViewSettings listSettings; // a copy, so that the browser's stay as they are
    ItemModel *ownModel = nullptr;
    QPointer<ItemSelectionModel> selectionModel;
    ViewCache *cache;

    QPersistentModelIndex shownIndex;
    ShownVersion shownVersion;
    QPair<int, int> shownMarks;                      // rating and label
    QString openedFile;                              // asked for by name and still loading: a failure gets a message
    QStringList originalsOfCopies;                   // see savedFrom()
    QString unreadFolder;                            // until it is read, the list holds the shown file alone
    std::unique_ptr<QObject> folderReading;          // the listing comes to it; without it, nobody hears of it
    std::optional<ItemSelectionModel::Step> stepDue; // asked for before the list was there
    std::optional<ItemSelectionModel::Step> readAheadDue; // once the picture has settled
    bool paintedOnce = false;
    bool movingCurrent = false;
    bool removing = false;
    int lostRow = -1; // where the shown file was, while it leaves the list
    mutable int folderRows = -1;
    QTimer settleTimer;
    QTimer delayTimer;
};
