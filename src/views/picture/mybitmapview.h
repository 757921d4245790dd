// The widget that shows one image or animation: zoomed or fitted, scrolled, with a selection, a
// grid, face regions and floating panels over it. GUI thread. It usually sits in a MyBitmapWidget,
// which adds the scroll bars.
//
// Zoom values in signals and in setZoom() are percent times 100. At 100 % one image pixel is one
// device pixel, unless the device pixel ratio is ignored.
#pragma once

#include "image/bitmap.h"
#include "image/display/bitmaprenderer.h"
#include "image/display/bitmapresizethread.h"
#include "image/metadataedits.h"
#include "image/zovfileinfo.h"
#include "metadata/xmp/xmpmetadata.h"
#include "views/edit/gridsettings.h"
#include "views/picture/bitmapobject.h"
#include "views/picture/mybitmapcache.h"
#include "views/picture/viewselection.h"

#include <QFileInfo>
#include <QPointer>
#include <QTimer>
#include <QWidget>

class BitmapProcessBase;
class InfoLabel;
class LoadParams;
class MyBitmapWidget;
class MyHistogram;
class MyMovie;
class PanWidget;
struct TemplateData;

class MyBitmapView : public QWidget {
    Q_OBJECT

public:
    enum FitMode {
        NoFit = 0,
        FitLarger = 1,
        FitAlways = 2,
        FitWidth = 3,
        FitHeight = 4,
        FitByOrientation = 5,
        FitSmaller = 6,
        NoFitCentered = 7,
    };
    enum InteractionFlag {
        SelectionMode = 0x1,
        RectangleDrags = 0x2,
        RotationHandle = 0x4,
        InfoShown = 0x8,
        SmoothZoomOut = 0x20,
        SmoothZoomIn = 0x40,
        PixelInfoShown = 0x80,
        ShadeOutsideSelection = 0x100,
    };
    enum ButtonAction {
        SelectAction = 0x01,
        PanAction = 0x02,
        ZoomRectangleAction = 0x04,
        ClickAction = 0x08,
        ZoomAndPanAction = 0x10,
    };
    enum WheelAction { WheelSignal = 0, WheelScroll = 1, WheelZoom = 2 };
    enum GuideLines { NoGuides = 0, Thirds = 1, GoldenSection = 2 };
    using InfoDataCallback = std::function<void(TemplateData &)>;

    explicit MyBitmapView(QWidget *parent = nullptr);
    ~MyBitmapView() override;

    // The image. Arguments may be the view's own image and information.

    // A refusal fills the reason with the reader's words, if it has any.
    bool load(const QFileInfo &file, const LoadParams &params, QString *reason = nullptr);
    bool load(const QString &path, const LoadParams &params, QString *reason = nullptr);
    // A failure leaves the view empty.
    bool loadPage(const QString &path, int page);
    // For stepping through a file: a failure leaves the view as it was.
    bool loadPage(const QFileInfo &file, int page);
    bool loadWithProgress(const QFileInfo &file, const LoadParams &params);
    void setBitmap(const QFileInfo &file, const Bitmap &bitmap, const ZovFileInfo &info);
    void setBitmap(const QString &path, const Bitmap &bitmap, const ZovFileInfo &info);
    bool applyProcess(BitmapProcessBase *process);
    // After the image was changed in place.
    void refreshImage();
    // The metadata on show are those of the file by now, with these edits over them, save for what belongs to the
    // pixels: orientation, size, resolution, profile, and the places of named regions. To be called after each change
    // of one of them.
    void reloadInfo();
    MetadataEdits &metadataEdits() { return unsavedMetadata; }
    // The file has what is on show.
    void noteMetadataSaved();
    // Others than those that the image was loaded with
    bool hasOtherMetadata() const { return otherMetadata; }
    void completeFileInfo();
    void setPalette(const BitmapPalette &palette);
    using QWidget::setPalette;
    void clear(bool relayout = true);

    bool hasImage() const { return !shown.isNull(); }
    // The current frame, while an animation is shown.
    const Bitmap &bitmap() const { return shown; }
    Bitmap &bitmap() { return shown; }
    const ZovFileInfo &fileInfo() const { return information; }
    ZovFileInfo &fileInfo() { return information; }
    QString fileName() const { return path; }
    void setFileName(const QString &name) { path = name; }
    // A preview stands in for the file's pixels: never edit or save it.
    bool isReduced() const { return hasImage() && information.reduced; }
    int pixelFactor() const { return previewFactor; }

    // Pages and animation

    int currentPage() const;
    int pageCount() const { return pages; }
    bool hasAnimation() const { return movie != nullptr; }
    bool isAnimationPlaying() const { return movie && animationRuns; }
    void toggleAnimation();
    void stopAnimation();
    // Takes effect at the next load.
    void setUseAnimation(bool on) { useAnimation = on; }

    // Layout and zoom

    void setFit(int mode);
    int fitMode() const { return fit; }
    float zoomX() const { return horizontalZoom; } // percent
    // The anchor is the widget point that stays in place; null means the centre.
    void zoomAt(int zoom, const QPoint *anchor = nullptr);
    void zoomInAt(const QPoint *anchor);
    void zoomOutAt(const QPoint *anchor);
    void setZoomLevelsRelative(double factor);
    void setZoomLevelsFixed(int step);
    const QVector<int> &zoomLevels() const { return zoomSteps; }
    void centerOn(int x, int y);
    // For two pictures of the same size, in views of the same size.
    void showPlaceOf(const MyBitmapView &other);
    void setPixelAspectRatio(double ratio);
    double pixelAspectRatio() const { return aspectRatio; }
    void setAdjustZoomDpi(bool on);
    void setIgnoreDevicePixelRatio(bool ignore);
    void setTiled(bool on);
    bool isTiled() const { return tiled; }
    void updateLayout();
    void updateScrollBars();

    QSize imageSize() const { return shown.size() * previewFactor; }
    QSize zoomedImageSize() const;
    QSize displaySize() const { return displayed; } // in widget pixels
    QPoint scrollPosition() const { return scroll; }
    QRect visibleImageRect() const;
    QPoint mapToImage(const QPoint &widgetPoint) const;
    QPoint mapFromImage(const QPoint &imagePoint) const;
    QPoint clampToImage(const QPoint &imagePoint) const;

    // Appearance

    void setBackgroundColor(const QColor &color);
    QColor backgroundColor() const { return background; }
    void setUseChecker(bool on);
    bool useChecker() const { return checkerShown; }
    void setCheckerboard(const QColor &light, const QColor &dark, int size);
    void setBorderLine(bool on, const QColor &color);
    void setGamma(double gamma);
    void setChannelMode(int mode); // a BitmapRenderer::ChannelMode
    int channelMode() const { return renderer.channelMode(); }
    void setUseTransparentIndex(bool on);
    bool useTransparentIndex() const { return renderer.useTransparentIndex(); }
    // -1 no smoothing, 0 the renderer's own, others a BitmapResizeThread filter.
    void setZoomFilters(int zoomOut, int zoomIn);
    void setDisplaySharpen(int amount);
    void setShowGrid(bool on);
    bool showGrid() const { return gridShown; }
    void setGridSettings(const GridSettings &settings);
    const GridSettings &gridSettings() const { return grid; }
    void setRegions(const QList<FaceRegion> &regions);
    void setOverlayObject(BitmapObject *object);
    void setGuideLines(int lines);
    int guideLines() const { return guides; }

    // Input

    void setInteractionFlags(int flags);
    int interactionFlags() const { return interaction; }
    // Slots: 0 to 3 left button (plain, Ctrl, Alt, Shift), 4 middle, 5 to 8 right likewise.
    void setButtonAction(int slot, int action);
    void setWheelAction(int modifier, int action);
    void setEnterSignalEnabled(bool on) { enterSignal = on; }
    void setShowPixelInfo(bool on);
    void setAutoHideCursor(bool on, int msec = 2000);
    QString pixelInfo(int x, int y) const;

    // Selection

    void setSelection(const QRect &area);
    QRect selectionRect() const;
    double selectionAngle() const { return selection.angle; }
    void setSelectionAngle(double degrees);
    void setSelectionRatioPreset(int preset);
    // With a lead of 1 the width follows the height.
    void setSelectionRatio(int width, int height, bool byImageOrientation, int lead = 0);
    void setSelectionSize(int width, int height, bool keepRatio, bool createWhenEmpty);
    void setSelectionOrientation(int orientation); // a ViewSelection::Orientation
    int selectionOrientation() const { return selection.orientation; }
    int ratioMode() const { return selection.ratioMode; }
    // For later selections; the present one stays as it is.
    const SelectionRule &selectionRule() const { return selection; }
    void setSelectionRule(const SelectionRule &rule) { static_cast<SelectionRule &>(selection) = rule; }
    void swapSelectionRatio();
    void moveSelectionTo(int x, int y);
    void fitSelection(bool widthLeads = true);
    bool selectionSizeForRatio(int &width, int &height, bool &isRatio) const;
    void customRatio(int &width, int &height) const;
    // For lossless crops of files that were turned or mirrored while loading.
    QRect selectionInFileOrientation() const;
    int appliedOrientation() const; // an EXIF value

    // Floating panels

    void setInfoOverlay(const QString &text, const QColor &textColor, const QColor &backColor, int opacity,
        const QFont &font, int position, bool richText, bool stretch, const InfoDataCallback &callback = nullptr);
    void setInfoVisible(bool on);
    bool isInfoVisible() const { return interaction & InfoShown; }
    void refreshInfo();
    void createHistogram(const QByteArray &state);
    MyHistogram *histogram() const;
    QByteArray histogramState() const;
    void setHistogramVisible(bool on);
    bool isHistogramVisible() const;
    void setNavigatorVisible(bool on);
    void setNavigatorSize(const QSize &size);
    QSize navigatorSize() const;
    void placeOverlays();

public slots:
    void setXPosition(int x);
    void setYPosition(int y);
    void zoomIn() { zoomInAt(nullptr); }
    void zoomOut() { zoomOutAt(nullptr); }
    void realSize();
    void setZoom(int zoom = 10000);
    void setZoomPerc(int zoom) { setZoom(zoom * 100); }
    void setZoomPerc(double zoom) { setZoom(int(zoom * 100)); }
    void bestFit() { setFit(FitLarger); }
    void zoom100() { setZoom(10000); }
    void selectAll();
    void clearSelection();
    void previousPage();
    void nextPage();
    void firstPage();
    void lastPage();
    void toggleUseSmooth();

signals:
    void xPositionChanged(int x);
    void yPositionChanged(int y);
    void zoomChanged(int zoom);
    void fitChanged(int mode);
    void imageLoaded(int page);
    void imageChanged();
    void channelChanged();
    void animationFrameChanged(int frame);
    void animationEnded();
    void animationStopped();
    void cursorChanged(const QPoint &imagePoint);
    void selectionStarted();
    void selectionMoved(int x, int y);
    void selectionChanged(int x, int y);
    void selectionChangedEnd();
    void contextMenuRequested(const QPoint &globalPosition);
    void doubleClicked(Qt::MouseButtons buttons);
    void middleClicked();
    void extraButtonClicked(Qt::MouseButton button);
    void buttonClicked(Qt::MouseButton button);
    void enterKeyPressed();
    void mouseWheel(int step); // 1 to the file before, -1 to the next
    void lockZoomRequested();

protected:
    void paint(QPainter &painter, QPaintEvent *event);
    // Widget pixels for one image pixel. It differs from the zoom where the resolution stretches the width.
    QPointF imageScale() const;

    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;

private slots:
    void onFrameChanged(int frame);
    void onAnimationEnded();
    void onPanSelectionMoved(const QRect &area, bool released);
    void onPanBitmapAreaResized();
    void onCursorTimer();
    void onThreadImageResized(const QImage &image, int id);

private:
    enum DragMode { NoDrag, Panning, Selecting, Rotating, MovingObject, ResizingObject };
    enum HitZone {
        NoZone,
        LeftEdge,
        RightEdge,
        TopEdge,
        BottomEdge,
        TopLeftCorner,
        TopRightCorner,
        BottomLeftCorner,
        BottomRightCorner,
        InsideSelection,
        RotationZone,
        InsideObject,
        ObjectLeft,
        ObjectRight,
        ObjectTop,
        ObjectBottom,
    };

    // mybitmapview.cpp
    MyBitmapWidget *host() const;
    qreal pixelRatio() const;
    bool isTiling() const { return tiled && !movie; }
    bool stretchesResolution() const;
    QSizeF correctedImageSize() const;
    QSizeF fittedSize(const QSizeF &image) const;
    void relayout();
    void scrollTo(const QPoint &position);
    void emitCursorPosition();

    // mybitmapview_loading.cpp
    void showLoaded(const QFileInfo &file, const Bitmap &loaded, ZovFileInfo &info, int page);
    void setupLoadedImage(const QFileInfo &file);
    void createMovie();
    void stepAnimation(void (MyMovie::*step)());
    void updateColorTransform();
    bool readFileAgain(ZovFileInfo &file) const;

    // mybitmapview_painting.cpp
    QRect imageRect() const { return QRect(-scroll, displayed); }
    QSize deviceSize() const;
    bool isTransparent() const;
    bool isSmooth() const;
    bool canResample() const;
    void requestPreparedImage();
    void discardRendering();
    void paintImage(QPainter &painter, const QRect &exposed);
    QRect visibleDeviceRect() const;
    void drawInDevicePixels(QPainter &painter, const QPoint &position, const QImage &image) const;
    void paintPrepared(QPainter &painter);
    bool paintEnlarged(QPainter &painter);
    void paintRendered(QPainter &painter, const QRect &exposed);
    void paintTiles(QPainter &painter);
    void paintSelection(QPainter &painter, const QRect &area);
    void paintRegions(QPainter &painter);
    void paintOverlayObject(QPainter &painter);
    std::array<QRect, 4> objectHandles() const;

    // mybitmapview_input.cpp
    int actionOf(const QMouseEvent *event) const;
    void beginDrag(const QPoint &position);
    void beginTemporaryZoom(const QPoint &position);
    void dragObject(const QPoint &position);
    void hover(const QPoint &position);
    void updateSelectionCursor(const QPoint &position);
    bool updateObjectCursor(const QPoint &position);
    bool keepsDraggedRectangle() const;
    void endDrag();
    void zoomToRectangle(const QRect &area);
    void scrollByWheel(QWheelEvent *event);

    // mybitmapview_selection.cpp
    void dropSelection();
    void beginSelectionDrag(const QPoint &position);
    void dragSelection(const QPoint &position, Qt::KeyboardModifiers modifiers);
    void dragWholeSelection(const QPoint &position);
    void rotateSelection(const QPoint &position);
    QPoint movingCornerInWidget() const;
    void scrollTowards(const QPoint &position);
    void showSizeLabel();
    bool commitSelectionDrag();
    void emitSelectionChanged();

    // mybitmapview_panels.cpp
    void createInfoLabel();
    void updateInfoText();
    void placeInfoLabel();
    void feedPanels();
    void updateNavigatorRect();

    Bitmap shown;
    ZovFileInfo information;
    MetadataEdits unsavedMetadata;
    bool otherMetadata = false;
    QString path;
    bool loadedFromFile = false;
    int previewFactor = 1;
    int page = 0;
    int pages = 0;
    std::unique_ptr<MyMovie> movie;
    bool useAnimation = false;
    bool animationRuns = true;

    int fit = FitAlways;
    float horizontalZoom = 100;
    float verticalZoom = 100;
    QSize displayed = QSize(0, 0);
    QSizeF exactDisplayed = QSizeF(0, 0);
    QPoint scroll; // negative when the image is centred
    QPoint scrollMax;
    double aspectRatio = 1.0;
    bool adjustZoomDpi = true;
    bool ignorePixelRatio = false;
    bool tiled = false;
    QVector<int> zoomSteps;

    QColor background = Qt::black;
    bool checkerShown = true;
    QImage checkerTile;
    bool borderShown = false;
    QColor borderColor;
    int zoomOutFilter = -1;
    int zoomInFilter = -1;
    int savedSmoothFlags = 0;
    int displaySharpen = 0;
    BitmapRenderer renderer;
    MyBitmapCache cache;
    ColorTransform colorTransform = nullptr;
    BitmapResizeThread resizeThread;
    int resizeRequestId = 0;
    QImage preparedImage;
    QImage reducedImage; // of the image whose cache key follows
    qint64 reducedKey = 0;
    GridSettings grid;
    bool gridShown = false;
    QList<FaceRegion> faceRegions;
    QPointer<BitmapObject> overlayObject;
    int guides = Thirds;

    int interaction = 0;
    int buttonActions[9] = { SelectAction, ZoomRectangleAction, 0, 0, 0, PanAction, 0, 0, 0 };
    int wheelActions[4] = { WheelZoom, WheelZoom, -1, -1 }; // plain, Ctrl, Alt, Shift
    int currentAction = 0;
    DragMode dragMode = NoDrag;
    HitZone hitZone = NoZone;
    QPoint pressPosition;
    QPoint pressPoint; // with the scroll offsets added
    QPoint grabOffset;
    double angleAtPress = 0;
    bool contextMenuArmed = false;
    float zoomBeforePress = 0; // 0 unless the image is at 100 % while a button is held
    int fitBeforePress = NoFit;
    bool enterSignal = true;
    QTimer *cursorTimer = nullptr;
    ViewSelection selection;

    InfoLabel *sizeLabel = nullptr;
    InfoLabel *infoLabel = nullptr;
    std::function<void()> styleInfoLabel;
    QString infoTemplate;
    InfoDataCallback infoCallback;
    int infoPosition = 0;
    QTimer infoTimer;
    QPointer<QWidget> histogramPanel;
    PanWidget *navigator = nullptr;
    QSize preferredNavigatorSize;
};
