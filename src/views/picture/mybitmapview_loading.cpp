// How an image gets into the view and out of it; pages and animation.
#include "views/picture/mybitmapview.h"

#include "core/turnedrect.h"
#include "image/loadfailure.h"
#include "image/loadoptions.h"
#include "image/shareddecode.h"
#include "image/zovfrontend.h"
#include "libzov/core/storedtexts.h"
#include "metadata/icc/colorprofile.h"
#include "metadata/metadatablocks.h"
#include "metadata/xmp/xmppackets.h"
#include "views/edit/bitmapprocesses.h"
#include "views/info/infolabel.h"
#include "views/picture/mymovie.h"
#include "widgets/diskanswer.h"
#include "widgets/mytooltip.h"

#include <QWindow>

namespace {

// Carries the outcome of one read as a single value, because the reading runs in a callable that
// holds copies of path and parameters but not the view.
struct LoadedPicture {
    // Counts as a failure from the start, so the empty value that load() and loadPage() fall back
    // on when askDisk() brings nothing is not shown.
    int status = ZOV_ABORTED;
    Bitmap bitmap;
    ZovFileInfo info;
    QString reason;
};

} // namespace

// Joins a decode already under way for the path if mayJoin allows it and the request is plain:
// first image, no chosen format, no requested width. Other requests read the file themselves,
// since their result could differ from the shared one.
static LoadedPicture readPicture(const QString &path, LoadParams params, bool mayJoin)
{
    const ZOV_LOAD_PARAMS &request = params.zovParams;
    const bool plainLoad = request.imageIndex == 0 && request.formatIndex < 0 && request.requestedWidth == 0;
    LoadedPicture result;
    if (mayJoin && plainLoad && SharedDecode::isUnderWay(path)) {
        const SharedDecode decode = SharedDecode::of(path);
        result.status = decode.wait(result.bitmap, result.info);
        result.reason = decode.message();
        return result;
    }
    params.resetOrientationTag = true;
    // The file is opened by its path with links resolved, while the text for a failure is made
    // from the path as the caller gave it.
    result.status = result.bitmap.load(QFileInfo(path).canonicalFilePath(), params, &result.info, request.imageIndex);
    if (result.status)
        result.reason = loadFailureText(path, result.status);
    return result;
}

static LoadParams paramsForPage(const QFileInfo &file, int page)
{
    LoadParams params(file.filePath(), -1, LoadParams::Viewing);
    params.zovParams.imageIndex = page;
    params.zovParams.flags |= ZOV_LOAD_SHOW_DAMAGED;
    return params;
}

// Empties the view before reading, so a failed load leaves no picture, and showLoaded() finds no
// former page to fit the zoom to.
bool MyBitmapView::load(const QFileInfo &file, const LoadParams &params, QString *reason)
{
    clear();
    // The view may be destroyed while askDisk() is at work; the pointer is then null and no member
    // may be touched. The reason belongs to the caller, so it is written before that test.
    const QPointer<MyBitmapView> alive = this;
    const auto read = [path = file.filePath(), params] { return readPicture(path, params, true); };
    LoadedPicture loaded = askDisk(read).value_or(LoadedPicture());
    if (loaded.status && reason)
        *reason = loaded.reason;
    if (loaded.status || !alive)
        return false;
    // createMovie(), reached through showLoaded(), builds no player unless this is set.
    animationRuns = true;
    showLoaded(file, loaded.bitmap, loaded.info, params.zovParams.imageIndex);
    return true;
}

bool MyBitmapView::load(const QString &fileName, const LoadParams &params, QString *reason)
{
    return load(QFileInfo(fileName), params, reason);
}

// Goes through load(), so unlike the other overload it empties the view first, lets an animation
// run and may join a shared decode for index 0.
bool MyBitmapView::loadPage(const QString &fileName, int index)
{
    const QFileInfo file(fileName);
    return load(file, paramsForPage(file, index));
}

bool MyBitmapView::loadPage(const QFileInfo &file, int index)
{
    // Not through the shared decode, which picks an icon's best image where this asks for the first.
    const QPointer<MyBitmapView> alive = this;
    const auto read
        = [path = file.filePath(), params = paramsForPage(file, index)] { return readPicture(path, params, false); };
    LoadedPicture loaded = askDisk(read).value_or(LoadedPicture());
    // After a failure the page on show stays, with its path and page number.
    if (loaded.status || !alive)
        return false;
    showLoaded(file, loaded.bitmap, loaded.info, index);
    return true;
}

bool MyBitmapView::loadWithProgress(const QFileInfo &file, const LoadParams &params)
{
    return load(file, params);
}

// Takes over a finished read and moves from info, which the caller must not use afterwards. The
// comparison with the former page comes before clear(), which wipes the old resolution. With 300
// dpi before and 150 now, a zoom of 50 becomes 100, so half the pixels cover the same width.
void MyBitmapView::showLoaded(const QFileInfo &file, const Bitmap &loaded, ZovFileInfo &info, int index)
{
    // A page that was drawn anew for paper has more pixels than the next one, which must not look smaller.
    const bool isNextPage = hasImage() && path == file.filePath() && (info.info.holds & ZOV_HOLDS_DOCUMENT);
    if (isNextPage && information.info.xDpi > 0 && info.info.xDpi > 0)
        horizontalZoom *= float(information.info.xDpi) / info.info.xDpi;
    clear();
    shown = loaded;
    information = std::move(info);
    // Index 0 leaves the number that came with the loaded information, which setupLoadedImage()
    // takes as the page.
    if (index > 0)
        information.info.selectedImage = index;
    setupLoadedImage(file);
    emit imageLoaded(page);
}

// How many of the file's pixels one pixel of a reduced preview stands for.
static int previewFactorOf(const Bitmap &preview, const ZovFileInfo &info)
{
    const QSize full(info.info.width, info.info.height);
    if (!info.reduced || preview.size() == full || preview.size() == full.transposed())
        return 1;
    // Rounded to the nearest whole number: a 500 x 375 preview of 4000 x 3000 gives 4250 / 500 = 8
    // and 3187 / 375 = 8, so 8. A 500 x 300 one gives 8 and 10, which disagree, so 1. The sides
    // are divisors, which is why setBitmap() returns earlier for a null image.
    const int across = (preview.width() / 2 + full.width()) / preview.width();
    const int down = (preview.height() / 2 + full.height()) / preview.height();
    return across > 0 && across == down ? across : 1;
}

void MyBitmapView::setBitmap(const QFileInfo &file, const Bitmap &bitmap, const ZovFileInfo &info)
{
    // Both copies are made before clear(), because the arguments may refer to the view's own
    // picture and information, which clear() empties.
    const Bitmap image(bitmap, &info);
    ZovFileInfo copy = info;
    clear();
    if (image.isNull())
        return;
    shown = image;
    information = std::move(copy);
    // Set after clear(), which puts it back to 1, and before the setup, where canResample() may
    // ask for it.
    previewFactor = previewFactorOf(shown, information);
    if (!information.info.metadata)
        noteMetadataSaved(); // a picture without a file brings its own
    animationRuns = true;
    setupLoadedImage(file);
}

void MyBitmapView::setBitmap(const QString &fileName, const Bitmap &bitmap, const ZovFileInfo &info)
{
    setBitmap(QFileInfo(fileName), bitmap, info);
}

// Common end of showLoaded() and setBitmap(), which must have set shown and information. The path
// comes before createMovie(), which opens it; page and pages come after, because a film begins at
// 0 and may correct the number of images.
void MyBitmapView::setupLoadedImage(const QFileInfo &file)
{
    if (infoLabel)
        infoLabel->setInfoText(QString());
    path = file.filePath();
    loadedFromFile = true;
    otherMetadata = false;
    createMovie();
    updateColorTransform();
    page = movie ? 0 : information.info.selectedImage;
    pages = information.info.imageCount;
    if (movie)
        movie->start();

    feedPanels();
    refreshInfo();
    relayout();
    // Sharpening works on the picture at its own size, so new pixels need it even when the layout
    // comes out the same.
    if (displaySharpen > 0)
        requestPreparedImage();
    placeOverlays();
    emitCursorPosition();
    emit channelChanged();
}

// Leaves movie empty for a picture shown as a still. A file with uncounted frames is tried even
// with an image count below 2 and gets its count from the player.
void MyBitmapView::createMovie()
{
    ZOV_FILEINFO &record = information.info;
    const bool uncounted = record.flags & ZOV_INFO_FRAMES_UNCOUNTED;
    if (!useAnimation || !animationRuns || (record.imageCount < 2 && !uncounted)
        || !MyMovie::isAnimatedFormat(information.formatIndex()))
        return;
    const QPointer<MyBitmapView> alive = this;
    const QString file = path;
    // The player stays local until it is certain that the view still exists and shows the same
    // file; otherwise it is destroyed on return.
    auto player = std::make_unique<MyMovie>(file, information.formatIndex());
    if (player->isEmpty() || !alive || path != file) // another picture may have come meanwhile
        return;
    movie = std::move(player);
    record.width = movie->frameBitmap(0).width();
    record.height = movie->frameBitmap(0).height();
    if (uncounted)
        record.imageCount = movie->frameCount();
    connect(movie.get(), &MyMovie::frameChanged, this, &MyBitmapView::onFrameChanged);
    connect(movie.get(), &MyMovie::ended, this, &MyBitmapView::onAnimationEnded);
}

void MyBitmapView::updateColorTransform()
{
    // The thread may have been handed this transform with its last job, so the job is cleared
    // before the transform is deleted.
    resizeThread.clear();
    deleteDisplayTransform(colorTransform);
    colorTransform = createDisplayTransform(shown);
}

void MyBitmapView::clear(bool layOut)
{
    // The histogram only borrows the image, so it has to let go first.
    const Bitmap former = std::exchange(shown, Bitmap());
    information = ZovFileInfo(); // what follows may be a film, or nothing that can be read
    // The panels now see an empty view, while former keeps the old pixels alive until the end of
    // the method.
    feedPanels();
    updateColorTransform();
    // A result still on its way carries the old number and is dropped by onThreadImageResized().
    ++resizeRequestId;
    preparedImage = QImage();
    cache.clear();
    movie.reset();
    previewFactor = 1;
    loadedFromFile = false;
    displayed = QSize(0, 0);
    exactDisplayed = QSizeF(0, 0);
    scrollMax = QPoint();
    dropSelection();
    if (interaction & PixelInfoShown)
        MyTooltip::showText(QPoint(), QString(), this);
    if (layOut) {
        refreshInfo();
        updateScrollBars();
        update();
    }
}

// Works on the bitmap the process brings, or else on the picture shown. False means there was no
// source or no result; a result equal to the picture on show is a success without refresh or
// signal.
bool MyBitmapView::applyProcess(BitmapProcessBase *process)
{
    const Bitmap source = process->bitmap.isNull() ? shown : process->bitmap;
    Bitmap result;
    if (source.isNull() || process->process(result, source, selectionRect()).isNull())
        return false;
    if (result == shown)
        return true;

    // The next frame would replace the edit.
    if (movie) {
        stopAnimation();
        // The frame number is read before the player goes, since currentPage() falls back on page
        // afterwards.
        page = movie->currentFrame();
        movie.reset();
    }
    // The selection counts in image pixels and would mark something else at another size.
    if (hasImage() && result.size() != shown.size())
        dropSelection();
    // Keeps the old pixels until refreshImage() has given the panels the new ones.
    const Bitmap former = std::exchange(shown, result);
    information.setFromBitmap(shown);
    updateColorTransform();
    refreshImage();
    return true;
}

void MyBitmapView::refreshImage()
{
    selection.angle = 0;
    feedPanels();
    relayout();
    if (displaySharpen > 0)
        requestPreparedImage();
    // Sent last, when panels and layout already match the new pixels.
    emit imageChanged();
}

void MyBitmapView::setPalette(const BitmapPalette &palette)
{
    // The thread may still be working on the picture whose palette is about to change.
    resizeThread.clear();
    const Bitmap former = shown;
    shown.setPalette(palette);
    feedPanels();
    relayout();
}

static bool isSamePlace(const QRectF &a, const QRectF &b)
{
    // Adds up the shifts of two opposite corners in relative units. The limit of 0.001 is 4 pixels
    // in all on a side of 4000, which forgives rounding.
    return (a.topLeft() - b.topLeft()).manhattanLength() + (a.bottomRight() - b.bottomRight()).manhattanLength() < 1e-3;
}

// Which of the regions on show each of the file's is; -1 for one that a crop has taken away, which keeps the others in
// their order. Empty when the file has got others meanwhile. A new name makes no other region.
static QVector<int> placesOnShow(const QList<FaceRegion> &inFile, const QList<FaceRegion> &formerlyInFile,
    const QList<FaceRegion> &onShow, int storedOrientation)
{
    const bool isCropped = onShow.size() < inFile.size() && formerlyInFile.size() == inFile.size();
    QVector<int> places;
    int next = 0;
    // With A, B, C in the file now and before, and A, C on show, A gets 0, B meets C and gets -1,
    // and C gets 1. At the end next is 2, the number on show, so the result 0, -1, 1 is valid.
    for (int i = 0; i < inFile.size(); ++i) {
        const FaceRegion former = formerlyInFile.value(i);
        const bool isLeft = next < onShow.size() && (!isCropped || onShow[next].name == former.name);
        // Name or place is enough: a renamed region is known by its place and a moved one by its
        // name.
        const bool isSame = inFile[i].name == (isLeft ? onShow[next].name : former.name)
            || isSamePlace(former.rect, inFile[i].rect)
            || isSamePlace(former.rect, turnedRect(inFile[i].rect, storedOrientation));
        if (!isSame || (!isLeft && !isCropped))
            return {};
        places.append(isLeft ? next++ : -1);
    }
    return next == onShow.size() ? places : QVector<int>();
}

// The file's named regions lie on its stored pixels. Those on show may have been turned and cut since, with their
// regions, which are therefore taken over unless the file has got others meanwhile.
static void fitRegions(ZOV_METADATA_BLOCK **blocks, const Bitmap &shown, const QList<FaceRegion> &formerlyInFile,
    const QSize &stored, int storedOrientation, int turnedBy)
{
    // Paths that the picture on show no longer has must not come back from the file.
    if (!zovHasPaths(shown.metadata()))
        zovForgetPaths(*blocks);
    if (!ZOV::xmpMentions(*blocks, "Region"))
        return;
    // Each list is relative to its own picture's size, so regions can be compared although the
    // pixel sizes differ.
    const QList<FaceRegion> inFile = relativeRegions(readNamedRegions(*blocks), stored),
                            onShow = relativeRegions(readNamedRegions(shown.metadata()), shown.size());
    const auto isUnchanged = [](const FaceRegion &now, const FaceRegion &former) {
        return now.name == former.name && isSamePlace(now.rect, former.rect);
    };
    // Who undoes a crop has them all again, also when it was saved.
    if (onShow.size() > inFile.size() && shown.size() != stored && shown.size() != stored.transposed()
        && std::equal(inFile.begin(), inFile.end(), formerlyInFile.begin(), formerlyInFile.end(), isUnchanged))
        return takeOverPlaces(blocks, shown.metadata());
    const QVector<int> places = ZOV::xmpMentions(shown.metadata(), "Region")
        ? placesOnShow(inFile, formerlyInFile, onShow, storedOrientation)
        : QVector<int>();
    // The lists do not match, so the file's own regions are kept and only turned to suit the
    // pixels on show.
    if (places.isEmpty())
        return ZOV::turnRegions(blocks, shown.size(), turnedBy);
    ZOV::moveRegions(blocks, stored, shown.size(), [&](const QRectF &rect) -> std::optional<QRectF> {
        const auto distance
            = [&](const FaceRegion &region) { return (region.rect.center() - rect.center()).manhattanLength(); };
        // The list is not empty here, since places has one entry for each region in it.
        const auto nearest = std::min_element(inFile.begin(), inFile.end(),
            [&](const FaceRegion &a, const FaceRegion &b) { return distance(a) < distance(b); });
        const int place = places[int(nearest - inFile.begin())];
        // Only the region that was cut away yields nothing; another rectangle that merely lies
        // nearest to it stays where it is.
        if (place < 0)
            return isSameFace(nearest->rect, rect) ? std::nullopt : std::optional(rect);
        return onShow[place].rect;
    });
}

// The picture's own profile replaces whatever the file has now, since the pixels on show were not
// read again. The loop goes on after the first match, so a profile in several blocks is copied
// whole. The two lists must be separate, or the first step would remove what is to be copied.
static void keepOwnProfile(ZOV_METADATA_BLOCK **blocks, const ZOV_METADATA_BLOCK *shown)
{
    zovRemoveMetadataBlocks(blocks, ZOV_BLOCK_ICC);
    for (const ZOV_METADATA_BLOCK *block = shown; block; block = block->next) {
        if (block->type == ZOV_BLOCK_ICC)
            zovAppendMetadataBlock(blocks, ZOV_BLOCK_ICC, block->data, size_t(block->size));
    }
}

// A page has its own metadata. What the file's format has no room for is only here.
bool MyBitmapView::readFileAgain(ZovFileInfo &file) const
{
    // The tests run from left to right, so the file is read only for page 0 of a picture with an
    // absolute path. After a false answer the caller must not use what file holds.
    return QDir::isAbsolutePath(path) && page == 0 && ZOV::loadInfo(path, file, true)
        && (file.info.metadata || zovFormatStores(file.formatIndex(), ZOV_BLOCK_EXIF));
}

// Takes in the metadata the file has now, lays the unsaved edits over it, fits it to the pixels on
// show and sends the outcome through applyProcess() if it differs. Here information stands for the
// file, and edited for what the view is to show.
void MyBitmapView::reloadInfo()
{
    if (!hasImage())
        return;
    otherMetadata = true;
    // Read before information is replaced, because fitRegions() compares the file's regions with
    // those it held last time.
    const QList<FaceRegion> formerRegions = ZOV::xmpMentions(information.info.metadata, "Region")
        ? readNamedRegions(information.info.metadata)
        : QList<FaceRegion>();
    QSize stored = shown.size();
    if (ZovFileInfo file; readFileAgain(file)) {
        // The header knows the file as it is stored, not the upright picture on show.
        stored = QSize(file.info.width, file.info.height);
        // Size, resolution and image count belong to the picture as it was loaded, so they survive
        // the exchange.
        const ZOV_FILEINFO &old = information.info;
        file.info.xDpi = old.xDpi;
        file.info.yDpi = old.yDpi;
        file.info.width = old.width;
        file.info.height = old.height;
        file.info.imageCount = old.imageCount;
        file.reduced = information.reduced;
        information = std::move(file);
    }

    ZovFileInfo edited(information);
    unsavedMetadata.applyTo(edited);
    // A reference to the head of the list, since the calls below may change which block comes
    // first.
    ZOV_METADATA_BLOCK *&blocks = edited.info.metadata;
    // A missing tag counts as 1. If the file says 6 and the picture says 1, the edited tag becomes
    // 1 and turnedBy is 6; if both say 6, turnedBy is 1.
    const int orientation = qMax(ZOV::orientationTag(shown.metadata()), 1);
    const int storedOrientation = qMax(ZOV::orientationTag(information.info.metadata), 1);
    if (storedOrientation != orientation)
        ZOV::setOrientationTag(blocks, orientation);
    fitRegions(&blocks, shown, relativeRegions(formerRegions, stored), stored, storedOrientation,
        orientation == 1 ? storedOrientation : 1);
    if (int x = 0, y = 0; zovExifGetResolution(shown.metadata(), &x, &y))
        zovExifSetResolution(blocks, x, y);
    keepOwnProfile(&blocks, shown.metadata());
    const bool hasProfileToDrop = unsavedMetadata.dropsProfile() && zovFindIccBlock(blocks);
    // Unchanged metadata ends here, so no imageChanged is sent for it.
    if (areSameBlocks(blocks, shown.metadata()) && !qstrcmp(edited.info.comment, shown.comment()) && !hasProfileToDrop)
        return;

    // The thread may be reading the same bitmap record that is altered below.
    resizeThread.wait();
    BitmapProcessCopy changed;
    changed.bitmap = shown;
    // The browser's preview or another tab may share the picture, and shows what is in the file.
    if (!unsavedMetadata.isEmpty())
        changed.bitmap.detach();
    ZOV_BITMAP *record = changed.bitmap.zovBitmap();
    if (!record)
        return;
    // The swap hands the new comment and metadata over without a copy and leaves the former ones
    // with edited.
    std::swap(record->comment, edited.info.comment);
    std::swap(record->metadata, blocks);
    // Done after the swap, which would otherwise bring the profile back.
    if (hasProfileToDrop)
        removeColorProfile(record);
    applyProcess(&changed);
}

// Makes the metadata on show count as the file's, so reloadInfo() has no edits left to lay over
// it. information gets copies, as it must not share blocks or text with the bitmap.
void MyBitmapView::noteMetadataSaved()
{
    otherMetadata = true;
    unsavedMetadata = {};
    information.setMetadata(zovCopyMetadataBlocks(shown.metadata()));
    free(std::exchange(information.info.comment, zovStrDup(shown.comment())));
}

// An image count of 0 is taken to mean that the information was not filled in; the bitmap then
// describes itself as a single image.
void MyBitmapView::completeFileInfo()
{
    if (information.info.imageCount)
        return;
    information.setFromBitmap(shown);
    information.info.imageCount = 1;
}

// The EXIF orientation by which the shown pixels differ from the file's.
int MyBitmapView::appliedOrientation() const
{
    switch (shown.loadTransform()) {
    case ZovFileInfo::Rotated180:
        return 3;
    case ZovFileInfo::FlippedRotated90:
        return 5;
    case ZovFileInfo::Rotated90:
        return 6;
    case ZovFileInfo::FlippedRotated270:
        return 7;
    case ZovFileInfo::Rotated270:
        return 8;
    }
    // A mere mirror leaves no code, but the information still has the file's tag.
    const int tag = LoadOptions::instance()->useEXIFRotation ? ZOV::orientationTag(information.info.metadata) : 1;
    // Tag 6 arriving here gives 1, because pixels turned by it would have left a code above; only
    // the mirrors 2 and 4 can have been applied without one.
    return tag == 2 || tag == 4 ? tag : 1;
}

int MyBitmapView::currentPage() const
{
    // page does not follow a running film, so the player is asked for the frame.
    return movie ? movie->currentFrame() : page;
}

// Steps by frames in a film and otherwise reads the neighbouring image of the same file; on the
// first page of a still nothing happens.
void MyBitmapView::previousPage()
{
    if (movie) {
        stepAnimation(&MyMovie::previousFrame);
        emit imageLoaded(page);
    } else if (page > 0) {
        loadPage(QFileInfo(path), page - 1);
    }
}

void MyBitmapView::nextPage()
{
    if (movie) {
        stepAnimation(&MyMovie::nextFrame);
        emit imageLoaded(page);
    } else if (page < pages - 1) {
        loadPage(QFileInfo(path), page + 1);
    }
}

void MyBitmapView::firstPage()
{
    if (movie)
        stepAnimation(&MyMovie::firstFrame);
    else if (page > 0)
        loadPage(QFileInfo(path), 0);
}

void MyBitmapView::lastPage()
{
    if (movie)
        stepAnimation(&MyMovie::lastFrame);
    else if (page < pages - 1)
        loadPage(QFileInfo(path), pages - 1);
}

void MyBitmapView::stepAnimation(void (MyMovie::*step)())
{
    stopAnimation();
    // Tested only after stopping, because that sends a signal and a listener may remove the film.
    if (movie)
        (movie.get()->*step)();
}

void MyBitmapView::stopAnimation()
{
    if (!movie)
        return;
    movie->stop();
    if (std::exchange(animationRuns, false))
        emit animationStopped();
}

// Nothing happens for a still: animationRuns may be true there, but stopAnimation() returns
// without a player.
void MyBitmapView::toggleAnimation()
{
    if (animationRuns) {
        stopAnimation();
    } else if (movie) {
        animationRuns = true;
        movie->start();
    }
}

void MyBitmapView::onFrameChanged(int frame)
{
    // A frame replaces the pixels without clear(), so layout, selection and colour transform stay;
    // only the rendering of the former frame has to go.
    shown = movie->currentBitmap();
    cache.clear();
    update();
    // In a hidden tab or a minimised window it goes on when it is painted again.
    if (const QWindow *screenWindow = window()->windowHandle();
        !isVisible() || !screenWindow || !screenWindow->isExposed())
        movie->pause();
    emit animationFrameChanged(frame);
}

void MyBitmapView::onAnimationEnded()
{
    // A film of a single frame is not started again, since it would end and restart without pause.
    if (movie->frameCount() > 1)
        movie->start();
    emit animationEnded();
}
