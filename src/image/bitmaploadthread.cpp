#include "image/bitmaploadthread.h"

#include "core/filetypemanager.h"
#include "core/knownformats.h"
#include "image/loadoptions.h"
#include "image/zovfrontend.h"
#include "platform/trace.h"

// Only these formats give a reduced image in a fraction of the full time.
static bool hasQuickPreview(const QString &path)
{
    const QString extension = path.section('.', -1).toLower();
    return extension == "jpeg" || extension == "jpg" || extension == "jif"
        || (isCameraRawFile(path) && LoadOptions::instance()->RAWViewingFlag == LoadOptions::RawEmbeddedPreview);
}

static bool isLargerThan(const QString &path, const QSize &box)
{
    const QSize size = ZOV::probeImageSize(path);
    return size.width() > box.width() || size.height() > box.height();
}

BitmapLoadThread::BitmapLoadThread(QObject *parent)
    : QThread(parent)
{
}

BitmapLoadThread::~BitmapLoadThread()
{
    stop();
    QMutexLocker lock(&mutex);
    quitRequested = true;
    workCondition.wakeOne();
    lock.unlock();
    wait();
    SharedDecode::waitForCancelled();
}

void BitmapLoadThread::load(const QString &path, int previewWidth, int previewHeight)
{
    const bool media = FileTypeManager::instance()->is(path, FileTypeManager::VideoOrAudio);
    const bool wantsPreview = previewWidth > 0 && hasQuickPreview(path) && !SharedDecode::isUnderWay(path);
    // Before the stop, so that asking for the same file again loses nothing.
    const SharedDecode full = media ? SharedDecode() : SharedDecode::of(path);
    stop();

    QMutexLocker lock(&mutex);
    filename = path;
    results.clear();
    failed = media;
    failureMessage.clear();
    if (media) {
        lock.unlock();
        emit loaded(path, false, false);
        return;
    }
    previewBox = wantsPreview ? QSize(previewWidth, previewHeight) : QSize();
    decode = full;
    stopRequested = false;
    workPending = true;
    workCondition.wakeOne();
    if (!isRunning())
        start(LowPriority);
}

void BitmapLoadThread::stop()
{
    platform::trace("BitmapLoadThread :: stop()\n");
    QMutexLocker lock(&mutex);
    stopRequested = true;
    workPending = false;
    decode = SharedDecode();
    SharedDecode::wakeWaiters();
    while (busy)
        idleCondition.wait(&mutex);
}

void BitmapLoadThread::waitIdle()
{
    QMutexLocker lock(&mutex);
    while (busy || workPending)
        idleCondition.wait(&mutex);
}

void BitmapLoadThread::takeBitmap(Bitmap &bitmap, ZovFileInfo &info)
{
    QMutexLocker lock(&mutex);
    Result result;
    if (results.empty()) {
        failed = false;
    } else {
        result = std::move(results.front());
        results.pop_front();
    }
    bitmap = result.bitmap;
    info = std::move(result.info);
}

QString BitmapLoadThread::readyFilename() const
{
    QMutexLocker lock(&mutex);
    return failed || !results.empty() ? filename : QString();
}

QString BitmapLoadThread::failureReason() const
{
    QMutexLocker lock(&mutex);
    return failureMessage;
}

void BitmapLoadThread::run()
{
    QMutexLocker lock(&mutex);
    while (!quitRequested) {
        if (!workPending) {
            workCondition.wait(&mutex);
            continue;
        }
        workPending = false;
        busy = true;
        const QString path = filename;
        const QSize box = previewBox;
        SharedDecode full = std::exchange(decode, SharedDecode());
        lock.unlock();
        serve(path, box, std::move(full));
        lock.relock();
        busy = false;
        idleCondition.wakeAll();
    }
}

void BitmapLoadThread::serve(const QString &path, const QSize &box, SharedDecode full)
{
    Result result;
    if (!box.isEmpty() && isLargerThan(path, box)) {
        platform::trace("BitmapLoadThread: load preview %d %d  (%d)\n", box.width(), box.height(), int(stopRequested));
        // When the preview fails, the full load has the last word.
        if (!loadPreview(path, box, full, result))
            deliver(path, ZOV_OK, result, false);
        platform::trace("BitmapLoadThread: load full\n");
    }
    const int status = full.wait(result.bitmap, result.info, &stopRequested);
    const QString message = full.message();
    // A reload that follows the signal must read the file again, not find this decode.
    full = SharedDecode();
    deliver(path, status, result, true, message);
}

int BitmapLoadThread::loadPreview(const QString &path, const QSize &box, const SharedDecode &full, Result &result)
{
    platform::trace("## BitmapLoadThread :: load %d %d \n", box.width(), box.height());
    std::function<bool()> isPointless = [&] { return stopRequested || full.isFinished(); };
    LoadParams params = LoadParams::forViewer(path);
    params.requestPreview(box.width(), box.height());
    params.zovParams.progress
        = [](int, int, void *test) { return int((*static_cast<std::function<bool()> *>(test))()); };
    params.zovParams.progressData = &isPointless;
    if (int status = result.bitmap.load(path, params, &result.info, 0))
        return status;
    result.info.reduced = result.bitmap.size() != QSize(result.info.info.width, result.info.info.height);
    return ZOV_OK;
}

void BitmapLoadThread::deliver(
    const QString &path, int status, Result &result, bool fullResolution, const QString &message)
{
    QMutexLocker lock(&mutex);
    if (stopRequested || status == ZOV_ABORTED)
        return;
    if (status) {
        failed = true;
        failureMessage = message;
    } else {
        platform::trace("  ## BitmapLoadThread :: loaded %d %d \n", result.bitmap.width(), result.bitmap.height());
        results.push_back(std::exchange(result, Result()));
    }
    lock.unlock();
    emit loaded(path, !status, !status && fullResolution);
}

#include "moc_bitmaploadthread.cpp"
