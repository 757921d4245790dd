// The info pane: a preview of the current file and the info panels, as tabs. It follows a file list and its
// selection, fills only the panel that is on screen, and commits what was edited in the panels before the
// selection moves on. GUI thread; owned by the browser's dock or the viewer's side panel.
#pragma once

#include "image/bitmap.h"
#include "image/zovfileinfo.h"
#include "items/model/itemselection.h"
#include "views/info/infotreestate.h"

#include <QPointer>
#include <QTimer>
#include <QWidget>

#include <memory>
#include <vector>

class InfoCategoryView;
class InfoPanel;
class InfoPreviewPanel;
class ItemData;
class ItemInfo;
class ItemModel;
class MyBitmapView;
class MyTabWidgetEx;
class MyView;
class QDockWidget;
class QItemSelectionModel;
class QMainWindow;
class QSettings;

class PreviewInfo : public QWidget {
    Q_OBJECT

public:
    // The bits of the visible-tab mask.
    enum Tab : quint32 {
        PreviewTab = 0x1,
        HistogramTab = 0x2,
        ExifTab = 0x4,
        IptcTab = 0x8,
        XmpTab = 0x10,
        ExifToolTab = 0x20,
        MapTab = 0x40,
        CategoriesTab = 0x80,
        FixedTab = 0xFFFFFFFF,
    };

    // Without an external view the pane has a preview of its own; with one, a categories tab instead.
    explicit PreviewInfo(QWidget *parent = nullptr, MyView *externalView = nullptr);
    ~PreviewInfo() override;

    void setModel(ItemModel *model, QItemSelectionModel *selectionModel);
    ItemModel *model() const;
    QItemSelectionModel *selectionModel() const;
    // With useCurrentRow the current row counts as the selection while nothing is selected.
    void setItem(ItemData *item, bool useCurrentRow = false);
    void setCategoryView(InfoCategoryView *view);
    // While a viewer shows the browser's files, the pane reads from its view and loads nothing.
    void setDetachedView(MyView *viewer);

    // A null main window stands for the one whose dock holds the pane.
    void restoreState(QMainWindow *mainWindow, QSettings &settings);
    void saveState(QSettings &settings) const;

    void setVisibleTabs(quint32 mask); // also shows or hides the preview's dock
    quint32 visibleTabs() const { return tabMask; }
    void setUseTabs(bool on);
    bool useTabs() const { return tabBarVisible; }
    void setPreviewVisible(bool on); // the rating and label strip over the preview

    void refreshCurrent();
    void updateAll();
    void reload();
    void pauseMedia();
    void checkChangesNow() { checkChanges(); }

    MyView *view() const;
    MyBitmapView *bitmapView() const;
    QDockWidget *previewPanel() const; // null while the preview is a tab
    QList<QDockWidget *> panels() const;

    // What the panels show
    ItemData *currentItem() const; // null once the list has dropped it
    const ItemInfo *shownFile() const { return fileShown.get(); }
    Bitmap currentBitmap() const;
    const ZOV_BITMAP *currentImage() const;
    const ZovFileInfo &currentFileInfo() const;
    ZOV_METADATA_BLOCK *currentMetadata(bool fromFileInfo = false) const;
    bool hasImage() const;
    bool showsPanel() const;
    bool hasSeveralSelected() const { return selectedCount() > 1; }
    // The current file is a video, and the user wants no pictures of those.
    bool leavesVideoOut() const;
    InfoTreeState &treeState() { return trees; }

signals:
    void viewUpdated();
    void tabVisibilityChanged(quint32 mask, bool previewAttached);
    void fileLoaded(const QString &filename, const Bitmap &bitmap, const ZovFileInfo &info);
    void fileLoaded(bool ok);
    void cleared();

public slots:
    void checkChanges();
    void itemSelected(int idx, bool use_timer);
    void setCurrentTab(int idx); // an index into the panels, not into the tabs on show
    void dettachPreviewPanel();
    void attachPreviewPanel();
    void disablePreview();

private slots:
    void onLoaded(const QString &filename, bool is_ok);
    void clear();
    void itemRemoved(const QString &path);
    void onBeginChangeItems();
    void onItemChanged(int row, quint32 roles);
    void onEndChangeItems();
    void onItemRenamed(int idx, const QString &filename);
    void onBeginFileOperation();
    void onTabCurrentChanged();
    void onPreviewVisibilityChanged(bool visible);
    void onSelectionChanged();
    void onUpdateInfo();
    void onTabContextMenu(const QPoint &position);
    void onTabVisibilityMenu(quint32 bit);
    void onPreviewTimer();

protected:
    void showEvent(QShowEvent *event) override;

private:
    void createPanels(bool withPreview);
    void loadRow(int row);
    void readInfo(const QString &path, const std::function<void()> &show);
    void showWithoutPreview(ItemData *item);
    void loadMissingPreview();
    void showAgain(ItemData *item);
    bool isPreviewOnScreen() const;
    bool isShownFile(const QString &path) const;
    MyView *sourceView() const;
    void forgetItem();
    void rebindCategoryView();
    void scheduleUpdate(const QString &path, quint32 roles);

    int selectedCount() const;
    void resetPanels();
    void updatePanels();
    void showPanelsWithData(int selected);
    InfoPanel *panelToShow(InfoPanel *before) const;
    InfoPanel *currentPanel() const;
    void refreshCurrentPanel();
    void renewHistogram();
    void hidePreviewTab();
    void setPanelTab(const InfoPanel &panel, bool visible);
    void layOutTabs();
    void announceTabs();
    void detachPreviewInto(QMainWindow *mainWindow);

    QPointer<ItemModel> itemModel;
    QPointer<QItemSelectionModel> selection;
    ItemSelection snapshot; // what pending edits are committed against
    ItemData *shownItem = nullptr;
    std::unique_ptr<ItemInfo> fileShown;
    std::unique_ptr<ZovFileInfo> pendingInfo; // read without the image
    std::unique_ptr<QObject> infoReading;     // waits for it
    bool reducedPreview = false;
    bool currentRowCounts = false;
    bool previewEnabled = true;

    std::vector<std::unique_ptr<InfoPanel>> infoPanels;
    InfoPreviewPanel *ownPreview = nullptr;
    QPointer<MyView> previewView;
    QPointer<MyView> viewerView;
    QPointer<QDockWidget> previewDock;
    QPointer<InfoCategoryView> categoryView;
    InfoTreeState trees;

    MyTabWidgetEx *tabs;
    quint32 tabMask = 0xFF7F;
    bool showAlwaysTabs = false;
    bool tabBarVisible = true;
    bool arrangingTabs = false;
    bool severalSelected = false;
    int lastPanelType[2] = { -1, -1 }; // by severalSelected

    QTimer previewTimer;
    QString pendingPath;
    QString interruptedPath; // it was loading when a change of files began
    QTimer updateTimer;
    QString changedPath;
    quint32 changedRoles = 0;
    bool batchRunning = false;
};
