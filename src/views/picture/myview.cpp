// Loading, and the image page.
#include "views/picture/myview.h"

#include "core/extensions.h"
#include "core/filetypemanager.h"
#include "core/jobsettings.h"
#include "core/knownformats.h"
#include "core/viewsettings.h"
#include "disk/archive/archivereader.h"
#include "disk/archive/extractedentry.h"
#include "image/bitmaploadthread.h"
#include "image/loadoptions.h"
#include "image/pictureload.h"
#include "image/zovfrontend.h"
#include "platform/screen.h"
#include "platform/trace.h"
#include "views/picture/iconsheet.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/mybitmapwidget.h"
#include "widgets/dlgmessage.h"
#include "widgets/readerthread.h"

#include <QScrollBar>

enum Channel { UseAlpha = 0, IgnoreAlpha = 1, Red = 2, Green = 3, Blue = 4, Alpha = 5 };

// Smaller images are on the screen before anybody could press another key.
static const qint64 mostPixelsLoadedAtOnce = 1000 * 1000;

// Longer than between the steps of a held key, shorter than between two presses.
static const int restAfterStep = 120;
// So long a step waits for the picture before it. It doubles until the user rests: all pictures may take their time.
static const int firstPatience = 1000;
// After each picture on the way the processor rests as long as it has worked for it, but no longer than this.
static const int longestPause = 100;
// A disk that takes longer to tell a picture's size can't do so at each step of a held key.
static const int quickAnswer = 20;

static bool takesLongToLoad(const QString &file)
{
    const uint kind = FileTypeManager::instance()->typeOf(file);
    if (kind & FileTypeManager::PostScript)
        return ZOV::isLoadable(file) && QFileInfo::exists(file);
    if (kind & (FileTypeManager::VideoOrAudio | FileTypeManager::Svg | FileTypeManager::Archive))
        return false;
    const QSize size = ZOV::probeImageSize(file);
    return size.isValid() && qint64(size.width()) * size.height() > mostPixelsLoadedAtOnce;
}

static bool isMedia(const QString &file)
{
    return FileTypeManager::instance()->is(file, FileTypeManager::VideoOrAudio);
}

static bool isIconFormatIndex(int formatIndex)
{
    const QByteArray name = formatIndex < 0 ? nullptr : zovGetFormatName(formatIndex);
    return name == "ico" || name == "icns" || name == "rsrc";
}

MyView::MyView(QWidget *parent)
    : QStackedWidget(parent)
    , imagePage(new MyBitmapWidget(this))
    , view(imagePage->view())
    , loadThread(new BitmapLoadThread(this))
{
    connect(this, &QStackedWidget::currentChanged, this, [this] { setFocusProxy(currentWidget()); });
    addWidget(imagePage);

    connect(view, &MyBitmapView::lockZoomRequested, this, [this] { zoomLocked = true; });
    connect(view, &MyBitmapView::mouseWheel, this, &MyView::mouseWheel);
    connect(view, &MyBitmapView::doubleClicked, this, &MyView::doubleClicked);
    connect(view, &MyBitmapView::middleClicked, this, &MyView::middleClicked);
    connect(view, &MyBitmapView::buttonClicked, this, &MyView::buttonClicked);
    connect(view, &MyBitmapView::enterKeyPressed, this, &MyView::enterKeyPressed);
    connect(imagePage, &MyBitmapWidget::leftKeyPressed, this, &MyView::leftKeyPressed);
    connect(imagePage, &MyBitmapWidget::rightKeyPressed, this, &MyView::rightKeyPressed);
    connect(imagePage, &MyBitmapWidget::upKeyPressed, this, &MyView::upKeyPressed);
    connect(imagePage, &MyBitmapWidget::downKeyPressed, this, &MyView::downKeyPressed);
    connect(view, &MyBitmapView::imageLoaded, this, [this] { maybeUndeveloped = true; });
    connect(loadThread, &BitmapLoadThread::loaded, this, &MyView::onLoaded);
    restTimer.setSingleShot(true);
    connect(&restTimer, &QTimer::timeout, this, [this] {
        // While this thread was busy, more steps may have come: a timer of 0 lets them have their turn.
        if (restTimer.interval() > 0)
            restTimer.start(0);
        else
            onRest();
    });
    turnTimer.setSingleShot(true);
    pauseTimer.setSingleShot(true);
    connect(&pauseTimer, &QTimer::timeout, this, &MyView::catchUp);
}

MyView::~MyView()
{
    disconnect(this, &QStackedWidget::currentChanged, this, nullptr);
    stopLoading();
    clearPages();
}

QString MyView::ghostscriptMissingText()
{
    const QString link = QStringLiteral("<a href=\"https://www.ghostscript.com/\">wiki</a>");
    return tr("For viewing and converting PDF/PS/EPS/AI files, Vistoria requires Ghostscript %1 to be installed on "
              "your system.")
               .arg("64 bits")
        + "<br><br>" + tr("Please visit the %1 for more information.").arg(link);
}

bool MyView::set(const QString &requested, bool useThread, bool force, bool keepSelection)
{
    const QString file = requested; // it may be a name that is about to be cleared
    if (!force && file == fileName())
        return false;
    // Who has changed the file that is being read wants the new one, and makes no step.
    if (file == fileName())
        leafing = false;
    else
        noteStep();
    if (!keepSelection)
        pendingSelection = QRect();
    else if (!isLoading())
        pendingSelection = view->selectionRect();
    failure.clear();

    if (hasExtension(file, { "lmf" }) && openFrameSidecar(file))
        return true;
    const bool archived(ArchivedFile::fromPath(file));
    if (!useThread && !(leafing && (archived || isMedia(file))) && (archived || !mayShowPreview(file)))
        return change(file);
    loadInBackground(file, useThread);
    return true;
}

bool MyView::mayShowPreview(const QString &file)
{
    if (!previewAllowed || (leafing && diskIsSlow))
        return previewAllowed;
    QElapsedTimer asked;
    asked.start();
    const bool takesLong = askDiskBriefly([file] { return takesLongToLoad(file); }).value_or(true);
    diskIsSlow = asked.elapsed() > quickAnswer;
    return takesLong;
}

void MyView::loadInBackground(const QString &file, bool limitPreviewToWidget)
{
    pauseMedia();
    pendingFile = file;
    smallPreview = limitPreviewToWidget;
    // Steps come faster than pictures. If each ended the decode under way, there would be none to see.
    if (leafing && pauseTimer.isActive())
        return;
    if (leafing && sinceLoad.isValid()) {
        if (sinceLoad.elapsed() < patience)
            return;
        patience *= 2;
    }
    startLoading();
}

void MyView::startLoading()
{
    // A player takes its time to open, and has nothing to show in passing.
    if (restTimer.isActive() && leafing && isMedia(pendingFile))
        return;
    platform::trace("MyView::set LOAD FULL %s \n", qPrintable(pendingFile));
    QSize box = ViewSettings::instance()->prevSize;
    if (smallPreview && (width() < box.width() || height() < box.height()))
        box = size();
    // What there is only a moment for needn't have all the screen's pixels, but shall be recognised.
    if (leafing && box.isValid())
        box = size() * devicePixelRatioF() / 2;
    pauseTimer.stop();
    sinceLoad.start();
    loadThread->load(
        pendingFile, box.width(), box.height(), leafing ? BitmapLoadThread::AfterPreview : BitmapLoadThread::AtOnce);
}

void MyView::noteStep()
{
    // Where each picture is there before the next step, all are shown as usual.
    const bool keepsUp = !turnTimer.isActive() && !isLoading() && !view->isReduced() && currentWidget() == imagePage;
    // Over a network, those on the way would only hold up the one that the user stops at.
    leafing = restTimer.isActive() && !keepsUp && !platform::paintsOverNetwork();
    if (!leafing)
        patience = firstPatience;
    restTimer.start(restAfterStep);
    turnTimer.start(0);
}

void MyView::onRest()
{
    restTimer.stop();
    catchUp();
    leafing = false;
}

void MyView::catchUp()
{
    if (isLoading() && loadThread->filename() != pendingFile)
        startLoading();
}

void MyView::onLoaded(const QString &filename)
{
    platform::trace("## MyView::onLoaded <%s> <%s>\n", qPrintable(filename), qPrintable(pendingFile));
    if (loadThread->readyFilename() != filename)
        return;
    const int effort = sinceLoad.isValid() ? int(sinceLoad.elapsed()) : 0;
    sinceLoad.invalidate();
    if (filename == pendingFile)
        takeResult(false);
    else if (isLoading())
        showPassing(effort);
}

// The user has left this file behind already. Whoever wants to know what is shown hears of the pending one alone.
void MyView::showPassing(int effort)
{
    const QString file = loadThread->filename();
    const auto entry = loadThread->extractedEntry();
    Bitmap bitmap;
    ZovFileInfo info;
    loadThread->takeBitmap(bitmap, info);
    loadThread->stop(); // before it goes on with the full image
    pauseTimer.start(qMin(effort, longestPause));
    if (bitmap.isNull())
        return;
    extracted = entry;
    putOnPage(file, extracted ? extracted->path : file, bitmap, info);
}

// The result itself says what it is: the signal may belong to an older request for the same file.
void MyView::takeResult(bool newestOnly)
{
    const QString file = pendingFile;
    if (file.isEmpty() || loadThread->readyFilename() != file)
        return;
    Bitmap bitmap;
    ZovFileInfo info;
    do
        loadThread->takeBitmap(bitmap, info);
    while (newestOnly && !loadThread->readyFilename().isEmpty());

    extracted = loadThread->extractedEntry();
    if (bitmap.isNull()) {
        // Media and documents end up here.
        failure = loadThread->failureReason();
        if (!change(file, true))
            emit loaded(file, false);
        return;
    }
    if (!info.reduced)
        pendingFile.clear();
    showBitmap(file, extracted ? extracted->path : file, bitmap, info);
}

void MyView::stopLoading()
{
    loadThread->stop();
    sinceLoad.invalidate();
    pendingFile.clear();
}

void MyView::waitLoading()
{
    if (!isLoading())
        return;
    const QPointer<MyView> alive = this;
    onRest(); // may wait for an archive's film
    const bool read = alive && loadThread->waitIdle();
    if (!alive)
        return;
    if (read)
        takeResult(true);
    else
        stopLoading();
    pendingFile.clear();
}

int MyView::shownPage() const
{
    return iconSheetShown || view->isAnimationPlaying() ? -1 : view->currentPage();
}

bool MyView::ensureFullImage()
{
    // Somebody has stopped the load that would have replaced the preview.
    if (view->isReduced() && !isLoading()) {
        pendingFile = currentFile;
        loadThread->load(pendingFile, 0, 0);
    }
    const QPointer<MyView> alive = this;
    waitLoading();
    return alive && currentWidget() == imagePage && view->hasImage() && !view->isReduced();
}

// Says how the picture is to be loaded for work on its pixels, if it is shown with fewer: a camera raw file as its
// preview, the page of a document for a screen. Another resolution than the first one is the user's choice.
static bool asksForDeveloping(const QString &file, const MyBitmapView &view, LoadParams *params)
{
    if (isCameraRawFile(file)) {
        developRaw(file, params);
        params->zovParams.imageIndex = 0;
        return hasClearlyFewerPixels(view.bitmap().size(), ZOV::probeImageSize(file));
    }
    const ZOV_FILEINFO &info = view.fileInfo().info;
    params->zovParams.pdfDpi = uint16_t(paperDpi(info));
    params->zovParams.imageIndex = view.currentPage();
    return params->zovParams.pdfDpi > info.xDpi && LoadOptions::instance()->PDFDpi == LoadOptions().PDFDpi;
}

bool MyView::ensureDevelopedImage()
{
    if (!ensureFullImage())
        return false;
    const QString file = view->fileName(); // for an archive's entry its extracted copy
    LoadParams params = LoadParams::forViewer(file);
    if (!std::exchange(maybeUndeveloped, false) || !asksForDeveloping(file, *view, &params))
        return true;
    Bitmap developed;
    ZovFileInfo info;
    const int page = params.zovParams.imageIndex;
    const std::unique_ptr<QThread> thread(
        QThread::create(withSettings([&] { developed.load(file, params, &info, page); })));
    const QPointer<MyView> alive = this;
    execLoaderWithProgress(thread.get(), this, tr("Loading image..."));
    if (!alive || view->fileName() != file)
        return false;
    // What can't be developed has its preview alone.
    if (hasClearlyFewerPixels(view->bitmap().size(), developed.size())) {
        info.info.selectedImage = page;
        exchangeBitmap(developed, info);
    }
    maybeUndeveloped = false;
    return true;
}

void MyView::exchangeBitmap(const Bitmap &bitmap, const ZovFileInfo &info)
{
    const QSizeF before = view->imageSize();
    const QTransform scale = QTransform::fromScale(bitmap.width() / before.width(), bitmap.height() / before.height());
    const QPoint center = scale.map(view->mapToImage(view->visibleImageRect().center()));
    const int zoom = qRound(view->zoomX() * 100 / scale.m11());
    pendingSelection = scale.mapRect(QRectF(view->selectionRect())).toRect();
    view->fileInfo().reduced = true; // the new one then takes over how it is shown
    showBitmap(QString(currentFile), QString(currentFile), bitmap, info);
    if (view->fitMode() == MyBitmapView::NoFit) {
        view->setZoom(zoom);
        view->centerOn(center.x(), center.y());
    }
}

bool MyView::change(const QString &file, bool refusedByReaders)
{
    platform::trace("MyView::change %s \n", qPrintable(file));
    clear();
    const bool archived(ArchivedFile::fromPath(file));
    if (archived && !(refusedByReaders && extracted)) {
        const auto extract = [file](LongWork &work) { return std::make_shared<ExtractedEntry>(file, &work.stop); };
        const auto answer = askDiskForMany(QString(), extract);
        extracted = answer.value_or(nullptr);
        if (!answer)
            failure = tr("Loading was stopped.");
    }
    const QString source = !archived ? file : extracted ? extracted->path : QString();
    if (source.isEmpty())
        return false;
    if (ghostscriptCheck && !ZOV::isLoadable(file)) {
        DlgMessage::ask(this, QString(), ghostscriptMissingText(), DlgMessage::GhostscriptMissing, DlgMessage::Notice);
        return false;
    }
    if (isMedia(file)) {
        openMedia(file, source, 0);
        return true;
    }

    currentFile = file;
    maybeUndeveloped = true;
    if (!zoomLocked)
        view->setFit(fit);
    // Only of an icon container the thread has not tried everything.
    if ((!refusedByReaders || isIconContainerFile(file)) && loadImage(source)) {
        showImagePage();
        restoreSelection();
    } else if (!openDocument(source)) {
        currentFile.clear();
        return false;
    }
    emit loaded(file, true);
    return true;
}

bool MyView::loadImage(const QString &file)
{
    if (isIconContainerFile(file)) {
        ZovFileInfo info;
        if (ViewSettings::instance()->iconSnapshot ? ZOV::loadInfo(file, info, true) && showIconSheet(file, info)
                                                   : loadSingleIcon(file))
            return true;
    }
    LoadParams params(file, -1, LoadParams::Viewing);
    params.zovParams.flags |= ZOV_LOAD_SHOW_DAMAGED;
    return view->load(file, params, &failure);
}

bool MyView::loadSingleIcon(const QString &file)
{
    LoadParams params(file, -1, 0);
    params.zovParams.imageIndex = ZOV::probeImageIndex(file);
    if (params.zovParams.imageIndex < 0)
        return false;
    iconSheetShown = false;
    return view->load(file, params);
}

bool MyView::setBitmap(const QString &file, const Bitmap &bitmap, const ZovFileInfo &info, bool keepSelection)
{
    noteStep();
    pendingSelection = keepSelection ? view->selectionRect() : QRect();
    stopLoading();
    // Copies: all three may be the view's own.
    return showBitmap(QString(file), QString(file), Bitmap(bitmap), ZovFileInfo(info));
}

bool MyView::putOnPage(const QString &file, const QString &source, const Bitmap &bitmap, const ZovFileInfo &info)
{
    // What the user has done to the preview holds for the full image.
    const bool followsPreview = view->isReduced() && currentFile == file;
    if (followsPreview && view->pixelFactor() > 1 && pendingSelection.isEmpty())
        pendingSelection = view->selectionRect();

    view->clear();
    clearPages();
    iconSheetShown = false;
    setCurrentWidget(imagePage);
    if (bitmap.isNull())
        return false;

    currentFile = file;
    maybeUndeveloped = true;
    if (!zoomLocked && !followsPreview)
        view->setFit(fit);
    view->setBitmap(source, bitmap, info);
    showImagePage();
    return true;
}

bool MyView::showBitmap(const QString &file, const QString &source, const Bitmap &bitmap, const ZovFileInfo &info)
{
    bool shown = putOnPage(file, source, bitmap, info);
    if (shown) {
        const bool wantsSheet = ViewSettings::instance()->iconSnapshot && isIconFormat();
        shown = !wantsSheet || showIconSheet(source, info);
        restoreSelection();
    }
    emit loaded(file, shown);
    return shown;
}

bool MyView::showIconSheet(const QString &file, const ZovFileInfo &info)
{
    ZovFileInfo sheetInfo;
    const Bitmap sheet = makeIconSheet(file, info, sheetInfo);
    if (sheet.isNull())
        return false;
    iconSheetShown = true;
    if (!zoomLocked)
        view->setFit(fit);
    view->setBitmap(file, sheet, sheetInfo);
    return true;
}

void MyView::toggleIconSnapshot()
{
    if (isIconFormat() && iconSheetShown)
        loadSingleIcon(view->fileName());
    else if (isIconFormat())
        showIconSheet(view->fileName(), view->fileInfo());
}

void MyView::showImagePage()
{
    if (resetPosition) {
        view->setXPosition(0);
        view->setYPosition(0);
    }
    setCurrentWidget(imagePage);
}

void MyView::restoreSelection()
{
    if (!pendingSelection.isEmpty())
        view->setSelection(pendingSelection);
    if (!view->isReduced())
        pendingSelection = QRect();
}

void MyView::clear()
{
    stopLoading();
    view->clear();
    clearPages();
    iconSheetShown = false;
    setCurrentWidget(imagePage);
}

void MyView::setFileName(const QString &name)
{
    // The thread may not have opened the file yet.
    if (isLoading()) {
        loadInBackground(name, false);
        return;
    }
    currentFile = name;
    view->setFileName(name);
}

void MyView::setScrollStep(int step)
{
    imagePage->horizontalScrollBar()->setSingleStep(step);
    imagePage->verticalScrollBar()->setSingleStep(step);
}

int MyView::zoomPercent() const
{
    return int(view->zoomX());
}

int MyView::channelMode() const
{
    return view->channelMode();
}

bool MyView::isShowingAlpha() const
{
    return channelMode() == Alpha;
}

bool MyView::useAlphaChannel() const
{
    return channelMode() == UseAlpha;
}

bool MyView::useTranspIndex() const
{
    return view->useTransparentIndex();
}

bool MyView::hasImage() const
{
    return view->hasImage();
}

bool MyView::hasAlpha() const
{
    return view->bitmap().hasAlpha();
}

bool MyView::isColor() const
{
    return view->bitmap().componentCount() > 2;
}

bool MyView::isPaletteDepth() const
{
    return hasImage() && view->bitmap().depth() <= 8;
}

bool MyView::isIconFormat() const
{
    return hasImage() && isIconFormatIndex(view->fileInfo().formatIndex());
}

bool MyView::hasVisibleContent() const
{
    return currentWidget() != imagePage || hasImage();
}

void MyView::zoomIn()
{
    view->zoomIn();
}

void MyView::zoomOut()
{
    view->zoomOut();
}

void MyView::zoom100()
{
    view->zoom100();
}

void MyView::setZoom(int v)
{
    view->setZoom(v);
}

void MyView::setFit(int v)
{
    fit = v;
    view->setFit(v);
}

void MyView::toggleLockZoom()
{
    zoomLocked = !zoomLocked;
    view->setFit(MyBitmapView::NoFit);
}

void MyView::toggleUseTranspIndex()
{
    view->setUseTransparentIndex(!view->useTransparentIndex());
}

void MyView::toggleChannel(int mode)
{
    view->setChannelMode(channelMode() == mode ? UseAlpha : mode);
}

void MyView::toggleUseAlphaChannel()
{
    view->setChannelMode(useAlphaChannel() ? IgnoreAlpha : UseAlpha);
}

void MyView::toggleShowAlpha()
{
    toggleChannel(Alpha);
}

void MyView::toggleShowRed()
{
    toggleChannel(Red);
}

void MyView::toggleShowGreen()
{
    toggleChannel(Green);
}

void MyView::toggleShowBlue()
{
    toggleChannel(Blue);
}

void MyView::toggleTiled()
{
    view->setTiled(!view->isTiled());
}

#include "moc_myview.cpp"
