// The tab page in which files are browsed. It builds its parts and joins them; the command table
// calls its slots by name, and these only hand over to a part. The main window owns it. GUI thread.
#pragma once

#include "browser/browserparts.h"
#include "image/bitmap.h"
#include "image/zovfileinfo.h"
#include "items/model/itemselection.h"
#include "widgets/abstractwindow.h"

class ItemModel;
class MyBitmapView;
class MyThumbSettings;
class QSettings;
class ViewSettings;

class BrowserWindow : public AbstractWindow {
    Q_OBJECT

public:
    // globalMenu: the main window's commands, which join the browser's menus. May be null.
    BrowserWindow(QWidget *parent, const MainMenu *globalMenu);
    ~BrowserWindow() override;

    QMenuBar *menuBar() const override;
    QList<QToolBar *> toolBars() const override;
    QIcon icon() const override { return {}; }
    QString tabTitle() const override;
    QString title() const override { return tr("Browser"); }
    QString currentFilename() const override;
    void changeVisibility(bool active) override;
    void setFullScreenMode(bool) override {}
    QMenu *createPopupMenu() override;

    MainMenu *mainMenu() const { return menu; }
    MyThumbView *thumbView() const { return parts.files; }
    PreviewInfo *previewInfo() const { return parts.info; }
    int modelMode() const; // an ItemModel::Mode

    // Before the window has started, these only say what it starts with.
    void showFileList(const QStringList &paths);
    bool startsWithPath(const QString &filename) const;
    void checkDrives(const QString &changedRoot);
    // While set, "Fullscreen" is enabled whatever is selected: it is the way back.
    void setFullscreenRequested(bool on);

    void restoreSavedState();
    // layout: one of the user's saved layouts, or -1.
    void restoreTabState(QSettings &settings, const QString &startPath, int layout);
    void restoreState(QSettings &settings, bool fromLayout);
    void saveTabState(QSettings &settings, bool purge);
    // Only when the window is about to go.
    void saveState(QSettings &settings, bool purge);
    void saveGeometryState(QSettings &settings);

    void settlePanels();

    void setToolBarsVisible(bool visible);
    void setStatusBarVisible(bool visible);

signals:
    void itemSelected(bool can_be_viewed);
    void showFullscreenRequested();
    // A model may be gone when the signal returns: the receiver copies what it keeps.
    void openNewTab(const QString &filename, bool new_tab_always);
    void openNewTab(const QString &filename, const Bitmap &bitmap, const ZovFileInfo &info, bool new_tab_always);
    void openNewTab(const QString &filename, const Bitmap &bitmap, const ZovFileInfo &info, const ItemModel *model,
        bool new_tab_always);
    void openNewTab(const QString &filename, const ItemModel *model, bool new_tab_always);
    void openNewTab(const QString &filename, const Bitmap &bitmap);
    void openCompareTab(const QStringList &filename_list);
    void openConvertTab(const ItemSelection &selection);
    void captureRequested();
    void webCaptureRequested();
    void importRequested();
    void emptyRequested();
    void newImageRequested();
    void selectSourceRequested();
    void scanRequested();
    void scanIntoRequested();
    // The main window shows its settings dialog at this page.
    void settingsRequested(int page);
    // For the preview; the command table emits them.
    void onZoom(int zoom);
    void onFit(int fit);

public slots:
    void init();
    // A folder, or a file to select in its folder.
    void setFilename(const QString &filename);
    void fileHasChanged(const QString &filename);
    void filesRefresh();
    void settingsChanged(const ViewSettings &settings);
    void settingsChanged(const MyThumbSettings &settings);
    void themeChanged();
    void thumbnailsMustBeRefreshed(int);

    // Opening
    void onOpen();
    void onOpenAll();
    void onOpenFile();
    void onOpenFilelist();
    void onOpenContainer();
    void onOpenExplorer();

    // Files
    void onCutFile();
    void onCopyFile();
    void onPasteFile();
    void onCopyImage();
    void onCopyFullFilename();
    void onCopyPathname();
    void onCopyFilename();
    void onCopyFileTo();
    void onMoveFileTo();
    void onDeleteFile();
    void onRename();
    void onNewFolder();
    void onRefresh();
    void onRebuildThumb();
    void onAddToFavorites();

    // Marks and changes of the selected items
    void onRating(int rating);
    void onRatingAndMove(int rating);
    void onRatingDefault();
    void onColourLabel(int label);
    void onColourLabelAndMove(int label);
    void onLabelDefault();
    void onRemoveCategory();
    void onRemoveAllCategory();
    void onRotate90();
    void onRotate270();
    void onRotate180();
    void onLosslessRotate90();
    void onLosslessRotate270();
    void onLosslessRotate180();
    void onLosslessRotateExif();
    void onLosslessResetExif();
    void onLosslessFlipHorz();
    void onLosslessFlipVert();
    void onExifThumbRotate90();
    void onExifThumbRotate270();
    void onExifThumbRebuild();
    void onClean();
    void onUpdatesDatabase();
    void onUpdatesFiles();

    // How the list is shown
    void viewas();
    void onViewAs(int mode);
    void onSort(int column);
    void onSortDefault();
    void onSortOrder(int order);
    void onSortNameOrder(int method);
    void onFilter();
    void onFilterAll();
    void onFilterDefault();
    void onQuickFilter();
    void onThumbSize(int preset);
    void onThumbnailSizeDefault();
    void onShowHeader();
    void onShowHidden();
    void onShowRecursive();
    void onShowTagBox();

    // Docks, bars and the focus
    void onLayout(int layout);
    void onLayoutDefault();
    void onTree(int which);
    void onTreeShow();
    void onTreeShow2();
    void onTreeVerticalTabs();
    void onPaneTitle();
    void onThumbShow();
    void onInfoShow();
    void onInfoUseTabs();
    void onTabInfoVisible(int);
    void onPreviewShow();
    void onPreviewShow2();
    void onPreviewAsTab();
    void onSmallToolbar();
    void onToolbar();
    void onStatusbar();
    void onCatSearchFocus();
    void onSwitchPanel();
    void onPathFocus();
    void onEscKey();

    // Tools
    void onArchive();
    void onCatalogExport();
    void onCatalogImport();
    void onConvertInto(int format);
    void onGeoHack();
    void onGoogleMap();
    void onOpenStreet();
    void onGoogleEarthApp();
    void onProperties();
    void onSendEmail();
    void onUserAction();
    void onBanner();
    void onBatchRename();
    void onChangeTime();
    void onCompare();
    void onContactSheet();
    void onConvert();
    void onEditGPS();
    void onEditIPTC();
    void onEditXMP();
    void onExport();
    void onFileListing();
    void onFTP();
    void onImport();
    void onMultiPage();
    void onPrint();
    void onSearch();
    void onSetComment();
    void onSimilar();
    void onSlideshow();
    void onSplit();
    void onStrip();
    void onTagPhoto();
    void onTransfer();
    void onVideoGallery();
    void onWallpaper();
    void onWebUpload();

protected:
    bool focusNextPrevChild(bool next) override;
    void closeEvent(QCloseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    void createMenus(const MainMenu *globalMenu);
    void createWidgets();
    void createParts();
    void orderTabStops();

    BrowserParts parts;
};
