#include "tools/convert/window/dlgconvertthread.h"

#include "core/pathparts.h"
#include "image/loadparams.h"

DlgConvertThread::DlgConvertThread(QObject *parent)
    : QThread(parent)
{
    qRegisterMetaType<Bitmap>("Bitmap");
    qRegisterMetaType<ZovFileInfo>("ZovFileInfo");
}

DlgConvertThread::~DlgConvertThread()
{
    abort();
    {
        const QMutexLocker lock(&mutex);
        quitRequested = true;
        workCondition.wakeOne();
    }
    wait();
}

void DlgConvertThread::submit(const QString &path, const QList<ProcessEntry> &steps)
{
    const QMutexLocker lock(&mutex);
    next = { ++lastRequest, path, steps };
    workPending = abortRequested = true;
    workCondition.wakeOne();
    if (!isRunning())
        start(LowPriority);
}

void DlgConvertThread::abort()
{
    const QMutexLocker lock(&mutex);
    ++lastRequest;
    workPending = false;
    abortRequested = true;
}

void DlgConvertThread::run()
{
    QMutexLocker lock(&mutex);
    while (!quitRequested) {
        if (!workPending) {
            workCondition.wait(&mutex);
            continue;
        }
        const Job job = next;
        workPending = abortRequested = false;
        lock.unlock();
        serve(job);
        lock.relock();
    }
}

// As a run reads it: upright, or the steps would show their work on a lying picture.
static Bitmap loadUpright(const QString &path, ZovFileInfo *info, std::atomic<bool> *aborted)
{
    LoadParams params(0);
    params.applyOrientation = params.resetOrientationTag = true;
    params.zovParams.flags |= ZOV_LOAD_COMMENT | ZOV_LOAD_METADATA;
    params.zovParams.progress
        = [](int, int, void *stop) { return int(static_cast<std::atomic<bool> *>(stop)->load()); };
    params.zovParams.progressData = aborted;
    Bitmap bitmap;
    bitmap.load(path, params, info);
    return bitmap;
}

void DlgConvertThread::serve(const Job &job)
{
    if (job.path != sourcePath || source.isNull()) {
        ZovFileInfo info;
        source = loadUpright(job.path, &info, &abortRequested);
        sourcePath = job.path;
        if (abortRequested) {
            source.clear();
            return;
        }
        emit sourceLoaded(job.request, source, info);
    }
    if (source.isNull())
        return;

    Bitmap result = source;
    if (!job.steps.isEmpty())
        result.detach();
    const ConvertTarget target = { 0, fileNameOfPath(job.path) };
    for (const ProcessEntry &step : job.steps) {
        if (abortRequested)
            return;
        step.process->apply(job.path, result.zovBitmap(), step.params, target);
    }
    if (!abortRequested)
        emit processFinished(job.request, result);
}

#include "moc_dlgconvertthread.cpp"
