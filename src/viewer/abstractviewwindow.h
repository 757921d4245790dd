// A tab page that shows one file at a time, with its own menus, bars, file list and undo stack.
// The work is done by its parts, which reach each other through it; the slots that the command
// table names only hand over. GUI thread; the main window owns it.
#pragma once

#include "image/bitmap.h"
#include "image/zovfileinfo.h"
#include "widgets/abstractwindow.h"

#include <QTimer>

#include <optional>

class ItemData;
class ItemModel;
class MyBitmapView;
class MyView;
class QShortcut;
class QuickSlideShow;
class Subject;
class ViewClipboard;
class ViewEdits;
class ViewFileCommands;
class ViewFileList;
class ViewFollower;
class ViewFullScreen;
class ViewOverlays;
class ViewSaver;
class ViewSettings;
class ViewStatusBar;

class AbstractViewWindow : public AbstractWindow {
    Q_OBJECT

public:
    ~AbstractViewWindow() override;

    // All three ask before they replace an edited image, and answer false when the user refuses.
    // The file list is a copy of `source`, else the file's folder, read once the picture is up.
    // open() tells the user why a file can't be shown; a large image is still loading when it returns.
    bool open(const QString &file, ItemModel *source = nullptr);
    bool openLoaded(const QString &file, const Bitmap &bitmap, const ZovFileInfo &info, ItemModel *source = nullptr);
    // A name without "/" is no file yet, and counts as modified.
    bool openBitmap(const QString &name, const Bitmap &bitmap);

    // Saves or asks, as the settings say. False: the edited image has to stay.
    bool canLeaveImage();
    bool canClose(bool hasAnswered = false); // see ViewSaver
    bool save();

    bool isEmpty() const;
    bool isModified() const;
    bool isFullScreenMode() const;
    // Null while the shown image is no file of the list.
    ItemData *currentItem() const;
    // What the commands work on.
    Subject subject() const;

    QMenuBar *menuBar() const override;
    QList<QToolBar *> toolBars() const override;
    QIcon icon() const override;
    QIcon tabIcon() const override;
    QString tabTitle() const override;
    QString title() const override;
    QString currentFilename() const override;
    void changeVisibility(bool active) override;
    void setFullScreenMode(bool on) override;
    QMenu *createPopupMenu() override;

    // The parts
    MyView *view() const { return host; }
    MyBitmapView *bitmapView() const;
    MainMenu *commands() const { return menu; }
    ViewFileList *files() const { return fileList; }
    ViewEdits *edits() const { return imageEdits; }
    ViewFollower *follower() const { return fileFollower; }
    ViewSaver *saver() const { return imageSaver; }
    ViewOverlays *overlays() const { return imageOverlays; }
    ViewStatusBar *status() const { return statusTexts; }
    QuickSlideShow *slideShow() const { return quickSlides; }

    // Menus, status bar and title follow at the next turn of the event loop.
    void scheduleUpdate();
    void updateMenu();

public slots:
    void settingsChanged(const ViewSettings &settings);
    void onLoadOptionsChanged();
    void onModelReset();
    virtual void onBrowse();

    // Opening and leaving
    void onOpenFile();
    void onReload();
    void onFullscreen();
    void onEscKey();
    void onOpenExplorer();
    void onFormatSettings();
    void onCustomizeToolbar();
    void onUserAction();

    // Moving through the list
    void onFileFirst();
    void onFileLast();
    void onFilePrevious();
    void onFileNext();
    void onFileRandom();
    void onQuickSlide();

    // Saving
    void onSave();
    void onSaveAs();
    void onSaveCopy();
    void onSaveIfNeeded();
    void onSaveSelectionAs();

    // The file
    void onDelete();
    void onDeleteFileWithoutBin();
    void onDelKey();
    void onRename();
    void onCopyTo();
    void onMoveTo();
    void onProperties();
    void onSendEmail();
    void onRiot();

    // Marks
    void onRating(int rating);
    void onRatingAndMove(int rating);
    void onRatingDefault();
    void onColourLabel(int label);
    void onColourLabelAndMove(int label);
    void onLabelDefault();
    void onTagCurrent();

    // Lossless JPEG operations and maps
    void onLosslessRotate90();
    void onLosslessRotate270();
    void onLosslessRotate180();
    void onLosslessRotateExif();
    void onLosslessResetExif();
    void onLosslessFlipHorz();
    void onLosslessFlipVert();
    void onLosslessCrop();
    void onGoogleMap();
    void onOpenStreet();
    void onGeoHack();
    void onGoogleEarthApp();

    // Edits
    void onAutoLevels();
    void onAutoContrast();
    void onNegative();
    void onLogLut();
    void onNormalize();
    void onEqualize();
    void onDesaturate();
    void onHorzFlip();
    void onVertFlip();
    void onSwap(int mode);
    void onRotate90();
    void onRotate180();
    void onRotate270();
    void onExtractChannel(int channel);
    void onRemoveAlpha();
    void onRedEyes();
    void onAutoDeskew();
    void onCrop();
    void onText();
    void onSpotlight();
    void onWatermark();
    void onCleanMetadata();
    void onColorsCount();

    // Clipboard and selection
    void onCopy();
    void onCopyImage();
    void onCopyFilename();
    void onCopyFullFilename();
    void onCopyPathname();
    void onCut();
    void onClear();
    void onPaste();
    void onPasteSpecial(int side);
    void onSelectAll();
    void onSelectNone();
    void onSelectionSwap();
    void onSaveSelection();
    void onRestoreSelection();
    void onSetRatio(int id);
    void onSetSize(int id);

    // How the image is shown
    void onFit(int mode);
    void onZoom100();
    void onZoom(int zoom);
    void onLockZoom();
    void onGoXY();
    void onShowCheckerBoard();
    void onShowGrid();
    void onGridSettings();
    void onShowHisto();
    void onShowInfo();
    void onShowColour();
    void onShowRegions();
    void onIconSnapshot();
    void onStopAnimation();
    void onBackColor();
    void onToolbar();
    void onStatusbar();

    // Dialogs and tools of their own
    void onEnhance();
    void onFilm();
    void onFilter();
    void onVignetting();
    void onWhiteBalance();
    void onChangeDepth();
    void onRotate();
    void onResize();
    void onCanvasResize();
    void onUserFilter();
    void onAdobePlugin();
    void onRemoveBg();
    void onConbright();
    void onCurves();
    void onLevels();
    void onShadow();
    void onPosterize();
    void onSepia();
    void onSolarize();
    void onAutoCrop();
    void onOffset();
    void onOldCamera();
    void onDraw();
    void onEditPalette();
    void onSetDPI();
    void onSetComment();
    void onEditIPTC();
    void onEditXMP();
    void onPrint();
    void onPrintSelection();
    void onExport();
    void onConvert();
    void onFTP();
    void onContactSheet();
    void onStrip();
    void onSlideshow();
    void onWallpaper();

signals:
    void showFullscreenRequested(); // a toggle
    void browseRequested(const QString &path);
    void openRequested(const QString &filename, const Bitmap &bitmap, const ZovFileInfo &info);
    void openRequested(const QString &filename, bool newTabAlways = true);
    void openRequested(const QStringList &filenames, int shownIndex);
    void fileChanged(const QString &filename); // it has just been saved
    void resizeRequested(const QSize &size, const QSize &zoomedSize, bool zoomed, bool fitDesktop);

    // Commands that the main window carries out
    void captureRequested();
    void webCaptureRequested();
    void importRequested();
    void emptyRequested();
    void newImageRequested();
    void saveAllRequested();
    void selectSourceRequested();
    void scanRequested();
    void scanIntoRequested();
    void settingsRequested(int page);

protected:
    // The actions of `globalMenu`, which may be null, appear in the viewer's menus too.
    AbstractViewWindow(QWidget *parent, MainMenu *globalMenu);

    void closeEvent(QCloseEvent *event) override;
    void setToolBarsVisible(bool visible);
    void showBars(bool fullScreenOn);
    virtual void fitWindowToImage(bool /*forZoom*/) {}

    bool storesFit = true; // as the fit mode of the next viewer

private:
    // abstractviewwindow_setup.cpp
    void createView();
    void createParts();
    void createMenus(MainMenu *globalMenu);
    void connectCommands();
    void connectView();
    void connectInput();
    void createShortcuts();
    void updateSpaceShortcut();
    void restoreViewState();
    void storeViewState();

    // abstractviewwindow.cpp
    void refresh();
    void onFileLoaded();
    void onImageChanged();
    void onMenuShow();
    void onArrowKey(int keyMode, bool forward);
    void onContextMenu(const QPoint &position);
    void turnPage(void (MyBitmapView::*step)(), bool forward);
    void runMouseAction(int mode);

    MyView *host = nullptr;
    ViewFileList *fileList = nullptr;
    ViewEdits *imageEdits = nullptr;
    ViewFollower *fileFollower = nullptr;
    ViewSaver *imageSaver = nullptr;
    ViewOverlays *imageOverlays = nullptr;
    ViewStatusBar *statusTexts = nullptr;
    QuickSlideShow *quickSlides = nullptr;
    ViewClipboard *clipboard = nullptr;
    ViewFileCommands *fileCommands = nullptr;
    ViewFullScreen *fullScreen = nullptr;
    QShortcut *spaceShortcut = nullptr;
    QTimer updateTimer;
    mutable std::optional<QIcon> imageIcon; // made when it is asked for
};
