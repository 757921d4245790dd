/*
 * A request passes through one slot: start() wraps it in a closure, runNext() moves that to a
 * worker with its own stop flag, and onFinished() starts what has gathered meanwhile before it
 * reports.
 */
#include "tools/adjust/latestprocess.h"

#include "core/jobsettings.h"
#include "libzov/core/parallel.h"
#include "views/edit/bitmapprocessbase.h"

#include <QtConcurrentRun>

LatestProcess::LatestProcess(QObject *parent)
    : QObject(parent)
    , stopped(std::make_shared<std::atomic<bool>>(true))
{
    patience.setSingleShot(true);
    patience.setInterval(500);
    connect(&patience, &QTimer::timeout, this, [this] {
        if (waiting)
            stopRunning();
    });
    connect(&watcher, &QFutureWatcher<Bitmap>::finished, this, &LatestProcess::onFinished);
}

LatestProcess::~LatestProcess()
{
    stopRunning();
}

void LatestProcess::start(std::unique_ptr<BitmapProcessBase> process, const Bitmap &source, const QRect &area)
{
    waiting = [process = std::shared_ptr<BitmapProcessBase>(std::move(process)), source, area] {
        Bitmap result;
        process->process(result, source, area);
        return result;
    };
    // The timer runs from the start of an operation. Within its 500 ms a newer request just waits,
    // and the timeout stops the old one; later, the request does so itself.
    if (!watcher.isRunning())
        runNext();
    else if (!patience.isActive())
        stopRunning();
}

void LatestProcess::cancel()
{
    waiting = nullptr;
    stopRunning();
}

void LatestProcess::stopRunning()
{
    *stopped = true;
}

Bitmap LatestProcess::result() const
{
    // The flag starts out true, so this is also null before the first start().
    return waiting || *stopped || !watcher.isFinished() ? Bitmap() : watcher.result();
}

void LatestProcess::runNext()
{
    // A new flag instead of a reset one, since an earlier worker may still hold the old.
    stopped = std::make_shared<std::atomic<bool>>(false);
    patience.start();
    watcher.setFuture(QtConcurrent::run(withSettings([work = std::exchange(waiting, nullptr), stopped = stopped] {
        const std::atomic<bool> *before = zovSetStopFlag(stopped.get());
        const Bitmap result = work();
        zovSetStopFlag(before);
        return result;
    })));
}

void LatestProcess::onFinished()
{
    // Both are read first, because runNext() replaces the future and the flag.
    const Bitmap result = watcher.result();
    const bool show = !*stopped;
    if (waiting)
        runNext();
    if (show)
        emit finished(result);
}

#include "moc_latestprocess.cpp"
