// Shows one file of any kind, in a viewer window or in the browser's preview: it picks the page
// (image, text, media player, SVG, web page), loads the image, and passes on the input signals of
// all pages, so that its owner connects to one object. Only the image page exists from the start.
// GUI thread.
#pragma once

#include <QElapsedTimer>
#include <QStackedWidget>
#include <QTimer>

#include <memory>

class Bitmap;
class BitmapLoadThread;
class MediaPlayerBase;
class MyBitmapView;
class MyBitmapWidget;
class QSvgWidget;
class QTextBrowser;
class QTextEdit;
class ZovFileInfo;
struct ExtractedEntry;

class MyView : public QStackedWidget {
    Q_OBJECT

public:
    explicit MyView(QWidget *parent = nullptr);
    ~MyView() override;

    MyBitmapView *bitmapView() const { return view; }
    MyBitmapWidget *bitmapWidget() const { return imagePage; }

    // False when the file can't be shown, or is shown already and not forced. A load in the
    // background counts as success; loaded() tells how it ended. An archive's entry is extracted first.
    bool set(const QString &file, bool useThread, bool force = false, bool keepSelection = false);
    // For an image that the caller holds already.
    bool setBitmap(const QString &file, const Bitmap &bitmap, const ZovFileInfo &info, bool keepSelection = false);
    void toggleIconSnapshot();
    void clear();

    // The file that is being loaded, else the one shown; empty when it could not be shown. Of an archive's
    // entry the bitmap view knows only the extracted copy, where the further pages are.
    QString fileName() const { return isLoading() ? pendingFile : currentFile; }
    // After a rename: nothing is loaded again.
    void setFileName(const QString &name);

    // Until then the view holds a reduced preview, or still the picture before.
    bool isLoading() const { return !pendingFile.isEmpty(); }
    // A key is held, or the wheel turned. The pictures that there is time for are shown on the way.
    bool isLeafing() const { return leafing; }
    void stopLoading();
    // Blocks until the load has ended, and shows its result.
    void waitLoading();
    // What every command that reads or changes pixels calls first. True when the file's full image is shown.
    bool ensureFullImage();
    // Also of a camera raw file that is shown by a smaller preview or at half size. For what is edited or leaves the
    // viewer.
    bool ensureDevelopedImage();
    // Another form of the shown picture: zoom, place and selection stay.
    void exchangeBitmap(const Bitmap &bitmap, const ZovFileInfo &info);

    // With it, set() loads large images in the background even without useThread.
    void setPreviewAllowed(bool on) { previewAllowed = on; }
    // Off: a document that needs the missing Ghostscript fails without a message.
    void setGhostscriptCheck(bool on) { ghostscriptCheck = on; }
    void setResetPosition(bool on) { resetPosition = on; }
    void setScrollStep(int step);

    void pauseMedia();
    double volume() const;
    void setVolume(double level) { storedVolume = level; }
    void setAutoPlay(bool on) { autoPlay = on; }
    void setLoopVideo(bool on) { loopVideo = on; }
    bool playbarVisible() const;
    void setPlaybarVisible(bool visible);

    int fitMode() const { return fit; }
    bool isZoomLocked() const { return zoomLocked; }
    int zoomPercent() const;
    int channelMode() const;
    bool isShowingAlpha() const;
    bool useAlphaChannel() const;
    bool useTranspIndex() const;
    bool hasImage() const;
    bool hasAlpha() const;
    bool isColor() const;
    bool isPaletteDepth() const;
    bool isIconFormat() const;
    bool isIconSheetShown() const { return iconSheetShown; }
    // The page of the file, for a PictureSource: a playing animation and a sheet of icons show no single one.
    int shownPage() const;
    bool hasVisibleContent() const;
    bool isMediaShown() const;

    // Why the last file could not be loaded, in the reader's words; often empty.
    QString loadFailure() const { return failure; }
    // Rich text, for message boxes.
    static QString ghostscriptMissingText();

public slots:
    void zoomIn();
    void zoomOut();
    void zoom100();
    void setZoom(int v); // percent times 100
    void setFit(int v);
    void toggleLockZoom();
    void toggleUseTranspIndex();
    void toggleUseAlphaChannel();
    void toggleShowAlpha();
    void toggleShowRed();
    void toggleShowGreen();
    void toggleShowBlue();
    void toggleTiled();
    void playVideoToggle();

signals:
    // For a large photo twice: with its reduced preview, and with the full image.
    void loaded(const QString &filename, bool ok);
    void mouseWheel(int step); // 1 to the file before, -1 to the next
    void doubleClicked(Qt::MouseButtons buttons);
    void middleClicked();
    void buttonClicked(Qt::MouseButton button);
    void enterKeyPressed();
    void upKeyPressed();
    void downKeyPressed();
    void leftKeyPressed();
    void rightKeyPressed();
    void videoEnded();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    // myview.cpp
    bool mayShowPreview(const QString &file);
    void loadInBackground(const QString &file, bool limitPreviewToWidget);
    void noteStep();
    void onRest();
    void catchUp();
    void startLoading();
    void onLoaded(const QString &filename);
    void takeResult(bool newestOnly);
    void showPassing(int effort);
    bool change(const QString &file, bool refusedByReaders = false);
    bool loadImage(const QString &file);
    bool loadSingleIcon(const QString &file);
    bool showBitmap(const QString &file, const QString &source, const Bitmap &bitmap, const ZovFileInfo &info);
    bool putOnPage(const QString &file, const QString &source, const Bitmap &bitmap, const ZovFileInfo &info);
    bool showIconSheet(const QString &file, const ZovFileInfo &info);
    void showImagePage();
    void restoreSelection();
    void toggleChannel(int mode);

    // myview_pages.cpp
    bool openFrameSidecar(const QString &file);
    void openMedia(const QString &file, const QString &media, qint64 startPosition);
    void createMediaPage();
    bool openDocument(const QString &file);
    void addTextPage(QTextEdit *page);
    void clearPages();

    MyBitmapWidget *imagePage;
    MyBitmapView *view;
    QTextEdit *textPage = nullptr;
    QTextBrowser *webPage = nullptr;
    MediaPlayerBase *mediaPage = nullptr;
    QSvgWidget *svgPage = nullptr;
    BitmapLoadThread *loadThread;

    QString currentFile;
    std::shared_ptr<ExtractedEntry> extracted; // while it is shown
    QString pendingFile;
    QElapsedTimer sinceLoad; // until something of the file can be seen that the thread loads
    QTimer restTimer;
    QTimer pauseTimer; // between two pictures that are shown on the way
    int patience = 0;  // for the picture under way, in milliseconds
    bool leafing = false;
    QTimer turnTimer; // runs out when no other step was waiting behind the last one
    bool diskIsSlow = false;
    bool smallPreview = false; // no larger than the widget
    QString failure;
    QRect pendingSelection; // to put back on the next image
    int fit = 1;
    bool zoomLocked = false;
    bool iconSheetShown = false;
    bool maybeUndeveloped = false; // until it is edited
    bool previewAllowed = false;
    bool ghostscriptCheck = true;
    bool resetPosition = true;
    bool showsPlaybar = true;
    bool autoPlay = true;
    bool loopVideo = false;
    double storedVolume = 100;
};
