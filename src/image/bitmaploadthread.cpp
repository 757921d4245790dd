#include "image/bitmaploadthread.h"

#include "core/filetypemanager.h"
#include "core/formatlists.h"
#include "core/knownformats.h"
#include "disk/archive/archivereader.h"
#include "disk/archive/extractedentry.h"
#include "image/loadoptions.h"
#include "image/shareddecode.h"
#include "image/zovfrontend.h"
#include "platform/trace.h"
#include "widgets/diskanswer.h"

#include <QMutex>

#include <deque>

static const int pauseAfterPreview = 100;

// Only these formats give a reduced image in a fraction of the full time.
static bool hasQuickPreview(const QString &path)
{
    return hasExtensionOf(path, knownFormatIndex(KnownFormat::Jpeg))
        || (isCameraRawFile(path) && LoadOptions::instance()->RAWViewingFlag == LoadOptions::RawEmbeddedPreview);
}

static bool isLargerThan(const QString &path, const QSize &box)
{
    const QSize size = ZOV::probeImageSize(path);
    return size.width() > box.width() || size.height() > box.height();
}

// Shared with the thread that serves it.
struct BitmapLoadThread::Request {
    struct Result {
        Bitmap bitmap;
        ZovFileInfo info;
    };

    Request(BitmapLoadThread *receiver, const QString &path, const QSize &previewBox, FullImage begin)
        : path(path)
        , previewBox(previewBox)
        , begin(begin)
        , receiver(receiver)
    {
    }

    void dropAnswer();
    void stop();
    // The request that this one replaces may have read much of the same file: it stops when that has been joined.
    void serve(const std::shared_ptr<Request> &former);
    int loadPreview(const QString &source, const SharedDecode &full, Result &result);
    void deliver(int status, Result &result, bool fullResolution, const QString &message = {});

    const QString path;
    const QSize previewBox; // empty: no preview
    const FullImage begin;
    std::atomic<bool> stopRequested{ false };
    QSemaphore stopped, finished;

    QMutex mutex; // for what follows
    BitmapLoadThread *receiver;
    std::shared_ptr<ExtractedEntry> extracted;
    std::deque<Result> results;
    bool failed = false;
    QString failureMessage;
};

void BitmapLoadThread::Request::dropAnswer()
{
    const QMutexLocker lock(&mutex);
    receiver = nullptr;
}

void BitmapLoadThread::Request::stop()
{
    stopRequested = true;
    stopped.release();
    SharedDecode::wakeWaiters();
}

void BitmapLoadThread::Request::serve(const std::shared_ptr<Request> &former)
{
    Result result;
    QString source = path;
    if (ArchivedFile::fromPath(path)) {
        const auto entry = std::make_shared<ExtractedEntry>(path, &stopRequested);
        source = entry->path;
        const QMutexLocker lock(&mutex);
        extracted = entry;
    }
    if (source.isEmpty())
        return deliver(stopRequested ? ZOV_ABORTED : ZOV_CANNOT_OPEN, result, true);
    const bool previewFirst = begin == AfterPreview && !previewBox.isEmpty() && isLargerThan(source, previewBox);
    const bool mayPreview = !previewBox.isEmpty() && !SharedDecode::isUnderWay(source);
    SharedDecode full = previewFirst ? SharedDecode() : SharedDecode::of(source);
    if (former)
        former->stop();
    if (previewFirst || (mayPreview && isLargerThan(source, previewBox))) {
        platform::trace("BitmapLoadThread: load preview %d %d  (%d)\n", previewBox.width(), previewBox.height(),
            int(stopRequested));
        // When the preview fails, the full load has the last word.
        if (!loadPreview(source, full, result))
            deliver(ZOV_OK, result, false);
        platform::trace("BitmapLoadThread: load full\n");
    }
    if (previewFirst) {
        if (stopped.tryAcquire(1, pauseAfterPreview))
            return;
        full = SharedDecode::of(source);
    }
    const int status = full.wait(result.bitmap, result.info, &stopRequested);
    const QString message = full.message();
    // A reload that follows the signal must read the file again, not find this decode.
    full = SharedDecode();
    deliver(status, result, true, message);
}

int BitmapLoadThread::Request::loadPreview(const QString &source, const SharedDecode &full, Result &result)
{
    platform::trace("## BitmapLoadThread :: load %d %d \n", previewBox.width(), previewBox.height());
    std::function<bool()> isPointless = [&] { return stopRequested || full.isFinished(); };
    LoadParams params = LoadParams::forViewer(source);
    params.requestPreview(previewBox.width(), previewBox.height());
    params.zovParams.progress
        = [](int, int, void *test) { return int((*static_cast<std::function<bool()> *>(test))()); };
    params.zovParams.progressData = &isPointless;
    if (int status = result.bitmap.load(source, params, &result.info, 0))
        return status;
    result.info.reduced = result.bitmap.size() != QSize(result.info.info.width, result.info.info.height);
    return ZOV_OK;
}

void BitmapLoadThread::Request::deliver(int status, Result &result, bool fullResolution, const QString &message)
{
    // Held until the signal is out, so that the receiver stays.
    const QMutexLocker lock(&mutex);
    if (!receiver || status == ZOV_ABORTED)
        return;
    if (status) {
        failed = true;
        failureMessage = message;
    } else {
        platform::trace("  ## BitmapLoadThread :: loaded %d %d \n", result.bitmap.width(), result.bitmap.height());
        results.push_back(std::exchange(result, Result()));
    }
    emit receiver->loaded(path, !status, !status && fullResolution);
}

BitmapLoadThread::BitmapLoadThread(QObject *parent)
    : QObject(parent)
{
}

BitmapLoadThread::~BitmapLoadThread()
{
    stop();
}

void BitmapLoadThread::load(const QString &path, int previewWidth, int previewHeight, FullImage full)
{
    const bool media = FileTypeManager::instance()->is(path, FileTypeManager::VideoOrAudio);
    const bool wantsPreview = previewWidth > 0 && hasQuickPreview(path);
    const std::shared_ptr<Request> former = request && request->path == path ? request : nullptr;
    if (former)
        former->dropAnswer();
    else
        stop();

    const QSize previewBox = wantsPreview ? QSize(previewWidth, previewHeight) : QSize();
    request = std::make_shared<Request>(this, path, previewBox, full);
    if (media) {
        request->failed = true;
        request->finished.release();
        emit loaded(path, false, false);
        return;
    }
    readAside([current = request, former] {
        current->serve(former);
        current->finished.release();
    });
}

void BitmapLoadThread::stop()
{
    platform::trace("BitmapLoadThread :: stop()\n");
    if (!request)
        return;
    request->dropAnswer();
    request->stop();
    request.reset();
}

bool BitmapLoadThread::waitIdle()
{
    const auto wanted = request;
    return wanted && waitForDisk([wanted](LongWork &) {
        wanted->finished.acquire();
        wanted->finished.release();
    });
}

void BitmapLoadThread::takeBitmap(Bitmap &bitmap, ZovFileInfo &info)
{
    Request::Result result;
    if (request) {
        const QMutexLocker lock(&request->mutex);
        if (request->results.empty()) {
            request->failed = false;
        } else {
            result = std::move(request->results.front());
            request->results.pop_front();
        }
    }
    bitmap = result.bitmap;
    info = std::move(result.info);
}

QString BitmapLoadThread::filename() const
{
    return request ? request->path : QString();
}

QString BitmapLoadThread::readyFilename() const
{
    if (!request)
        return {};
    const QMutexLocker lock(&request->mutex);
    return request->failed || !request->results.empty() ? request->path : QString();
}

std::shared_ptr<ExtractedEntry> BitmapLoadThread::extractedEntry() const
{
    if (!request)
        return {};
    const QMutexLocker lock(&request->mutex);
    return request->extracted;
}

QString BitmapLoadThread::failureReason() const
{
    if (!request)
        return {};
    const QMutexLocker lock(&request->mutex);
    return request->failureMessage;
}

#include "moc_bitmaploadthread.cpp"
