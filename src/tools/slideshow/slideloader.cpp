/*
 * Turns the request for an entry into a finished picture on a worker thread, with room for one
 * waiting request. load() puts it into wanted and interrupts the work in hand; run() moves it to
 * current, makes the slide without holding the mutex, and emits loaded() unless it was stopped
 * meanwhile. The mutex guards wanted, current and quitRequested. stopRequested is atomic because
 * the decoding looks at it outside the lock.
 */
#include "tools/slideshow/slideloader.h"

#include "core/jobsettings.h"
#include "core/pathparts.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/display/bitmaprenderer.h"
#include "image/pictureload.h"
#include "image/shareddecode.h"
#include "image/zovfileinfo.h"
#include "items/templates/templateengine.h"
#include "views/picture/mymovie.h"
#include "widgets/diskanswer.h"

#include <QCoreApplication>
#include <QPainter>

QImage SlideRenderer::scaled(const Bitmap &bitmap) const
{
    const std::unique_ptr<void, void (*)(ColorTransform)> colors(
        createDisplayTransform(bitmap), deleteDisplayTransform);
    BitmapRenderer renderer;
    renderer.setGamma(gamma);

    const QSize original = sizeInSquarePixels(bitmap.size(), bitmap.xDpi(), bitmap.yDpi());
    const bool tooLarge = original.boundedTo(size) != original;
    const bool small = original.width() < size.width() && original.height() < size.height();
    // On a screen of 1920 x 1080, 4000 x 1000 is too wide and becomes 1920 x 480, while 800 x 600
    // grows to 1440 x 1080 only with stretch. 1920 x 500 already fills one direction and stays. A
    // very thin picture could shrink to a width of 0, hence the lower bound of 1.
    const QSize target = tooLarge || (small && options.stretch)
        ? original.scaled(size, Qt::KeepAspectRatio).expandedTo(QSize(1, 1))
        : original;
    return renderer.renderSmooth(bitmap, colors.get(), QRect(QPoint(), target), target);
}

QImage SlideRenderer::render(const Bitmap &bitmap, const QString &text, bool withText) const
{
    const QImage picture = scaled(bitmap);
    // A null image is how Slideshow::present() learns that the entry can't be shown.
    if (picture.isNull())
        return picture;
    QImage screen(size, QImage::Format_RGB32);
    if (screen.isNull())
        return screen;
    screen.fill(options.backgroundColor);
    QPainter painter(&screen);
    painter.drawImage((size.width() - picture.width()) / 2, (size.height() - picture.height()) / 2, picture);
    if (withText)
        drawText(&painter, text);
    return screen;
}

void SlideRenderer::drawText(QPainter *painter, const QString &text) const
{
    if (text.isEmpty())
        return;
    constexpr int flags = Qt::AlignLeft | Qt::AlignTop | Qt::TextWordWrap;
    constexpr int boxMargin = 4;
    QFont font = options.font;
    // The image has the screen's own pixels, so 12 points at a ratio of 2 become 24. A font set in
    // pixels reports -1 and is left alone.
    if (font.pointSizeF() > 0)
        font.setPointSizeF(font.pointSizeF() * pixelRatio);
    painter->setFont(font);
    painter->setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing);
    painter->setOpacity(options.opacity / 100.0);

    QRect place = painter->boundingRect(QRect(QPoint(), size), flags, text);
    // Positions 0 to 8 number a grid of three by three, row by row: 5 gives column 2 and row 1,
    // the right edge at half the height. Other values fall back to the top left corner.
    const bool known = options.textPosition > 0 && options.textPosition < 9;
    const int column = known ? options.textPosition % 3 : 0, row = known ? options.textPosition / 3 : 0;
    place.moveTo((size.width() - place.width()) * column / 2, (size.height() - place.height()) * row / 2);
    if (options.useTextBackColor)
        painter->fillRect(place + QMargins(boxMargin, boxMargin, boxMargin, boxMargin), options.textBackColor);
    painter->setPen(options.textColor);
    painter->drawText(place, flags, text);
}

SlideLoader::SlideLoader(const SlideRenderer &renderer)
    : renderer(renderer)
{
    // loaded() is delivered to another thread through the event queue, which requires the type to
    // be registered.
    qRegisterMetaType<Slide>("Slide");
    giveSettings(this);
}

// The flags are set under the mutex, so run() can't miss the wake-up between its test and its
// wait. The lock must be released before wait(), because run() needs it to come to its end.
SlideLoader::~SlideLoader()
{
    assertMayWaitForDisk();
    QMutexLocker lock(&mutex);
    quitRequested = true;
    interrupt();
    lock.unlock();
    wait();
}

// With the mutex held.
void SlideLoader::interrupt()
{
    // Set before anyone is woken, as a woken waiter looks at it. The thread may be waiting for the
    // decoding or for a request, so both are woken.
    stopRequested = true;
    SharedDecode::wakeWaiters();
    changed.wakeOne();
}

void SlideLoader::load(const SlideRequest &request)
{
    const QMutexLocker lock(&mutex);
    // The same request is in work and may finish. Once it has been stopped its result won't be
    // emitted, so it has to be queued again.
    if (request == current && !stopRequested) {
        wanted = SlideRequest();
        return;
    }
    wanted = request;
    interrupt();
    if (!isRunning())
        start(LowPriority);
}

void SlideLoader::run()
{
    QMutexLocker lock(&mutex);
    while (!quitRequested) {
        // Tested again after each wake-up, which may be a spurious one or the call to quit.
        if (wanted.entry < 0) {
            changed.wait(&mutex);
            continue;
        }
        current = std::exchange(wanted, SlideRequest());
        // Cleared under the same lock that takes the request, so a later load() is sure to stop
        // this one.
        stopRequested = false;
        lock.unlock();
        // current can be read here without the lock, because only this thread writes it.
        const Slide slide = makeSlide(current);
        lock.relock();
        // Under the lock, a load() comes either before this, and the result is dropped, or after
        // it. The window's slot runs later in its own thread, so it can't block here.
        if (!stopRequested)
            emit loaded(slide);
        current = SlideRequest();
    }
}

static QString captionOf(
    const QString &path, const SlideRenderer &show, int entry, const Bitmap &bitmap, const ZovFileInfo &info)
{
    TemplateData data(path, bitmap.zovBitmap());
    // A pointer into info, which must therefore live until the text is expanded.
    data.loadedImage = &info.info;
    data.listIndex = entry;
    data.listCount = show.count;
    data.annotation = DescriptionFile(folderOfPath(path)).description(path);
    data.flags |= TemplateData::HasAnnotation;
    data.readCatalogInfo();
    QString text;
    expandTemplate(text, show.options.info, QString(), path, data);
    return text;
}

static std::shared_ptr<MyMovie> movieOf(const QString &path, const ZovFileInfo &info)
{
    const bool several = info.info.imageCount > 1 || info.info.flags & ZOV_INFO_FRAMES_UNCOUNTED;
    if (!several || !MyMovie::isAnimatedFormat(info.formatIndex()))
        return nullptr;
    const auto movie = std::make_shared<MyMovie>(path, info.formatIndex());
    if (movie->isEmpty())
        return nullptr;
    // An object can be moved only by the thread it lives in, so it has to happen here, before the
    // window gets it.
    movie->moveToThread(QCoreApplication::instance()->thread());
    return movie;
}

Slide SlideLoader::makeSlide(const SlideRequest &request) const
{
    Slide slide;
    slide.request = request;
    Bitmap bitmap;
    ZovFileInfo info;
    // An entry with nothing but a sound has an empty path. After a failure the slide goes out
    // without a picture; after a stop run() drops it.
    if (request.path.isEmpty() || SharedDecode::of(request.path).wait(bitmap, info, &stopRequested))
        return slide;
    slide.text = captionOf(request.path, renderer, request.entry, bitmap, info);
    slide.picture = renderer.render(bitmap, slide.text, request.withText);
    slide.movie = movieOf(request.path, info);
    return slide;
}

#include "moc_slideloader.cpp"
