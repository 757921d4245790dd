#include "tools/adjust/latestprocess.h"

#include "views/edit/bitmapprocessbase.h"

#include <QtConcurrentRun>

LatestProcess::LatestProcess(QObject *parent)
    : QObject(parent)
{
    connect(&watcher, &QFutureWatcher<Bitmap>::finished, this, &LatestProcess::onFinished);
}

void LatestProcess::start(std::unique_ptr<BitmapProcessBase> process, const Bitmap &source, const QRect &area)
{
    waiting = [process = std::shared_ptr<BitmapProcessBase>(std::move(process)), source, area] {
        Bitmap result;
        process->process(result, source, area);
        return result;
    };
    if (!watcher.isRunning())
        runNext();
}

void LatestProcess::cancel()
{
    waiting = nullptr;
    wanted = false;
}

void LatestProcess::runNext()
{
    wanted = true;
    watcher.setFuture(QtConcurrent::run(std::exchange(waiting, nullptr)));
}

void LatestProcess::onFinished()
{
    const Bitmap result = watcher.result();
    const bool show = wanted;
    // Also a result that is already out of date shows the user the way.
    if (waiting)
        runNext();
    if (show)
        emit finished(result);
}

#include "moc_latestprocess.cpp"
