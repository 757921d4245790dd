// The browser's file view: one ItemModel and its selection, shown by a list view, a details view or a
// view of thumbnails with details. It navigates, keeps the history, sizes the thumbnails, builds the
// status lines and carries out the commands on the selected files. Owned by its browser window.
//
// View mode, sorting, filter and thumbnail size live in MyThumbSettings.
#pragma once

#include "items/model/itemselection.h"
#include "views/folders/history.h"

#include <QElapsedTimer>
#include <QItemSelection>
#include <QStackedWidget>
#include <QTimer>

class ItemData;
class ItemHeaders;
class ItemModel;
class ItemSelectionModel;
class MyDetailItemDelegate;
class MyThumbItemDelegate;
class MyThumbListView;
class MyThumbTreeView;
class QAbstractItemView;
class QLabel;
class SelectionSource;
struct CatalogRequest;

class MyThumbView : public QStackedWidget {
    Q_OBJECT

public:
    enum ViewMode {
        Thumbnails,
        ThumbnailsWithLabels,
        ThumbnailsWithDetails,
        Icons,
        List,
        Details,
        ThumbnailsWithNames
    };
    enum SortOrder { StoredOrder, Ascending, Descending };

    explicit MyThumbView(QWidget *parent = nullptr);
    ~MyThumbView() override;

    ItemModel *model() const { return files; }
    ItemSelectionModel *selectionModel() const { return selection; }
    QStringList selectedItemPaths() const;
    SelectionSource selectionSource() const;
    // The one that is shown. The focus of this widget goes to it.
    QAbstractItemView *currentView() const;
    MyThumbListView *listView() const { return list; }
    MyThumbTreeView *detailsView() const { return details; }

    QString pathname() const;
    QString currentFilename() const;
    ItemData *singleSelectedItem() const;
    quint32 selectionState() const; // ItemModel::Capability bits
    QStringList statusLines(int row);

    // Presentation
    int viewAs() const;
    void setViewAs(int mode);
    bool isHeaderVisible() const;
    void setHeaderVisible(bool visible);
    void scrollToCurrent();
    void updateHiddenFiles(); // after the settings have changed

    // Thumbnail size
    void applyThumbSize(int width, int height, bool reload);
    QSize currentThumbSize() const;
    // Turns the list into a single row, or back, and answers the room that one cell takes.
    QSize thumbSize(bool single_row);
    void setSliderMode(bool schedule);

    // Sorting. Column -1 is the stored one; order is a SortOrder.
    int currentSort() const;
    int currentSortOrder() const;
    void setSort(int column, int order);

    // What is listed
    void refresh();
    void setRecursive(int mode);
    int filterType() const;
    void setFilterFlags(int type, int custom);
    void showFileList(const QStringList &paths, const QString &title = ":misc");
    void showCatalogRequest(const CatalogRequest &request);

    // Commands on the selection
    void setRating(int rating);
    void setColourLabel(int label);
    void increaseRating();
    void nextColorLabel();
    void setCategories(const QList<int> &ids, bool apply);
    void removeCategory(int id);
    void removeAllCategories();
    void rebuildSelectedThumbnails();
    void refreshAllThumbnails();
    void updateCatalogFromFiles();
    void updateFilesFromCatalog();
    void returnTo(const QString &file, const QStringList &selectedBefore); // from a viewer

public slots:
    void selectFilename(const QString &filename);
    void setFilename(const QString &filename, bool open_folder = false);
    void setPathname(const QString &pathname, bool from_archive = false);
    void setFilter(const QString &string);
    void upFolder();
    void historyPrev();
    void historyNext();
    void showTagFiles();
    void onUpdateItemInfo(); // renews the status lines

    void setThumbSize(int value);
    void setThumbSizeStart();
    void setThumbSizeEnd();
    void showTagBox(bool f);

    void previousFile();
    void nextFile();
    void selectAll();
    void selectNone();
    void invertSelection();
    void selectAllImages();
    void selectAllFiles();
    void selectTagged();

    void tagCurrent();
    void tagInvert();
    void untagAll();
    void clearAllTags();
    void renameCurrent();
    // Otherwise tells which file was in the way, if any.
    bool rename(const QList<QPair<int, QString>> &file_list, QString *stuck = nullptr);
    // These two don't ask.
    void deleteCurrent(bool use_recycle = true);
    void deleteSelection(const ItemSelection &items, bool use_recycle = true);
    void newFolder();
    void copySelectedTo();
    void moveSelectedTo();

signals:
    void selectionChanged(quint32 state);
    void sortOrderChanged(int idx, Qt::SortOrder order);
    void itemSelected(int idx, bool use_timer);
    void itemKeyPressed(int idx);
    void itemDoubleClicked(int idx);
    void itemMiddleClicked(const QModelIndex &index);
    void itemMiddleDoubleClicked(const QModelIndex &index);
    void itemExtraButtonClicked(Qt::MouseButton button);
    void thumbUpdateStarted(int count);
    void thumbUpdated(int idx);
    void thumbUpdateFinished();
    void itemInfo(const QStringList &list);
    void historyChanged(bool can_prev, bool can_next);
    void contextMenuRequested(const QPoint &pos); // in the viewport of currentView()
    void folderAboutToBeRenamed(const QString &folder);
    void folderContentHasChanged(const QString &folder);
    void folderAboutToBeMoved(const QString &folder);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    // Construction
    void setUpViews();
    template <class View>
    void connectView(View *view);
    void connectModel();
    void connectLoader();
    void applyViewMode(int mode);
    bool showsThumbnailGrid() const;
    void updateSpacing();

    // Navigation and selection
    void openAndSelectPrevious(const QString &path);
    void makeCurrentAfterNavigation(int row);
    bool activateItem(const QModelIndex &index);
    void goToHistoryItem(const QSharedPointer<HistoryItem> &entry);
    void onItemDoubleClicked(const QModelIndex &index);
    void onFolderChanged(const QString &path);
    void onSelectionChanged(const QItemSelection &added, const QItemSelection &removed);
    int rowToReport(const QItemSelection &added, const QItemSelection &removed) const;
    bool isUserChoosing() const;
    void onItemsAdded(int first, int last);
    void onAboutToSort();
    void onSorted();
    void onModelResetted();
    void emitSelectionChanged();

    // Headers
    void setUpHeaders();
    void saveHeaders() const;

    // Thumbnail size
    QSize cellSize() const;
    void fitThumbnailsToWidth(bool schedule);
    void scheduleThumbnailUpdate(int ms);
    void onThumbSizeUpdate();

    // Commands
    QVector<int> selectedFileRows() const;
    QVector<int> selectedItemRows() const;
    void startEdit();
    void transferSelection(bool move);

    // Status
    QString summaryLine();
    qint64 freeSpaceOf(const QString &place);
    void updateNotice();

    MyThumbItemDelegate *thumbDelegate;
    MyDetailItemDelegate *detailDelegate;
    MyThumbListView *list;
    MyThumbTreeView *details;
    MyThumbTreeView *thumbDetails;
    ItemHeaders *headers = nullptr;
    ItemModel *files;
    ItemSelectionModel *selection;
    QLabel *notice = nullptr; // made when first needed
    History history;
    int shownMode = Thumbnails;
    bool singleRow = false;
    bool keyHeld = false;
    QElapsedTimer sinceChoice; // since the user selected or marked files; invalid when new files took the selection
    QElapsedTimer sinceScroll; // by the user
    bool navigating = false;
    bool followsCurrent = false; // while the list is sorted
    bool refreshing = false;
    bool sliderDragging = false;
    QTimer thumbnailUpdateTimer;
    QTimer statusTimer;
    QString freeSpacePlace;
    qint64 freeSpace = -1;
    bool freeSpaceIsNew = false; // and not shown yet
};

// The first line, with "..." when there are more.
QString firstLineEllipsis(const QString &text);
