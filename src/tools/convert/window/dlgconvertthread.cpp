#include "tools/convert/window/dlgconvertthread.h"

#include "core/jobsettings.h"
#include "core/pathparts.h"
#include "tools/convert/engine/reducedload.h"

#include <QMutex>
#include <QThreadPool>

#include <atomic>

struct DlgConvertThread::Job {
    int request = 0;
    QString path;
    QList<ProcessEntry> steps;
    std::shared_ptr<const ActionRegistry> actions;
};

// What may outlive its owner by a step.
struct DlgConvertThread::Worker {
    void run();
    void serve(const Job &job);
    template <class Signal, class... Values>
    bool tell(Signal signal, const Values &...values); // unless nobody waits for it any more

    std::atomic<bool> abortRequested{ false };

    QMutex mutex; // for these
    DlgConvertThread *owner = nullptr;
    Job next;
    bool workPending = false, running = false;

    // The pool's thread alone uses these.
    QString sourcePath;
    Bitmap source;
};

DlgConvertThread::DlgConvertThread(QObject *parent)
    : QObject(parent)
    , worker(std::make_shared<Worker>())
{
    qRegisterMetaType<Bitmap>("Bitmap");
    qRegisterMetaType<ZovFileInfo>("ZovFileInfo");
    worker->owner = this;
}

DlgConvertThread::~DlgConvertThread()
{
    abort();
    const QMutexLocker lock(&worker->mutex);
    worker->owner = nullptr;
}

void DlgConvertThread::submit(
    const QString &path, const QList<ProcessEntry> &steps, std::shared_ptr<const ActionRegistry> actions)
{
    const QMutexLocker lock(&worker->mutex);
    worker->next = { ++lastRequest, path, steps, std::move(actions) };
    worker->workPending = worker->abortRequested = true;
    if (!std::exchange(worker->running, true))
        QThreadPool::globalInstance()->start(withSettings([worker = worker] { worker->run(); }));
}

void DlgConvertThread::abort()
{
    const QMutexLocker lock(&worker->mutex);
    ++lastRequest;
    worker->workPending = false;
    worker->abortRequested = true;
}

void DlgConvertThread::Worker::run()
{
    QMutexLocker lock(&mutex);
    while (workPending) {
        const Job job = std::exchange(next, {});
        workPending = abortRequested = false;
        lock.unlock();
        serve(job);
        lock.relock();
    }
    running = false;
}

template <class Signal, class... Values>
bool DlgConvertThread::Worker::tell(Signal signal, const Values &...values)
{
    const QMutexLocker lock(&mutex);
    if (!owner || abortRequested)
        return false;
    emit(owner->*signal)(values...);
    return true;
}

LoadParams batchLoadParams()
{
    LoadParams params(0);
    params.applyOrientation = params.resetOrientationTag = true;
    params.zovParams.flags |= ZOV_LOAD_COMMENT | ZOV_LOAD_METADATA;
    return params;
}

static Bitmap loadSource(const QString &path, ZovFileInfo *info, std::atomic<bool> *aborted)
{
    LoadParams params = batchLoadParams();
    params.zovParams.progress
        = [](int, int, void *stop) { return int(static_cast<std::atomic<bool> *>(stop)->load()); };
    params.zovParams.progressData = aborted;
    Bitmap bitmap;
    bitmap.load(path, params, info);
    return bitmap;
}

void DlgConvertThread::Worker::serve(const Job &job)
{
    if (job.path != sourcePath || source.isNull()) {
        ZovFileInfo info;
        source = loadSource(job.path, &info, &abortRequested);
        sourcePath = job.path;
        if (!tell(&DlgConvertThread::sourceLoaded, job.path, source, info)) {
            source.clear();
            return;
        }
    }
    if (source.isNull())
        return;

    Bitmap result = source;
    if (!job.steps.isEmpty())
        result.detach();
    const ConvertTarget target = { 0, fileNameOfPath(job.path) };
    QList<ProcessEntry> steps = job.steps;
    if (const auto first = drawInFinalSize(job.path, 0, steps, result.zovBitmap()))
        steps.first() = *first;
    for (const ProcessEntry &step : qAsConst(steps)) {
        if (abortRequested)
            return;
        step.process->apply(job.path, result.zovBitmap(), step.params, target);
    }
    tell(&DlgConvertThread::processFinished, job.request, result);
}

#include "moc_dlgconvertthread.cpp"
