// Questions to a disk or server, which may take its time or never answer. Each is asked on a thread that is left
// behind when nobody wants to wait any longer, so the question holds copies of all that it needs. GUI thread.
#pragma once

#include "platform/folderlisting.h"

#include <QFutureWatcher>
#include <QSemaphore>
#include <QThreadPool>

#include <functional>
#include <memory>
#include <optional>

// Shown like other long work. False when the user has given up.
bool waitForDisk(const std::function<void()> &ask);

// Empty when the user has given up.
template <class Ask>
auto askDisk(Ask ask) -> std::optional<decltype(ask())>
{
    const auto answer = std::make_shared<std::optional<decltype(ask())>>();
    if (!waitForDisk([=] { *answer = ask(); }))
        return std::nullopt;
    return std::move(*answer);
}

std::optional<platform::FileFacts> askForFacts(const QString &path);

// Never destroyed: that would wait for a thread that hangs on a vanished server.
QThreadPool *newDiskPool(int threads);

// Hands the answer to take(answer, late): before it returns when it is there in time, else from the event loop.
template <class Ask, class Take>
void askDiskAside(QThreadPool *pool, QObject *receiver, int waitMs, Ask ask, Take take)
{
    using Answer = decltype(ask());
    QFutureInterface<Answer> promise(QFutureInterfaceBase::Started);
    const auto done = std::make_shared<QSemaphore>();
    pool->start([=]() mutable {
        const Answer answer = ask();
        promise.reportFinished(&answer);
        done->release();
    });
    if (waitMs > 0 && done->tryAcquire(1, waitMs)) {
        take(promise.future().result(), false);
        return;
    }
    auto *watcher = new QFutureWatcher<Answer>(receiver);
    QObject::connect(watcher, &QFutureWatcherBase::finished, receiver, [=] {
        watcher->deleteLater();
        take(watcher->result(), true);
    });
    watcher->setFuture(promise.future());
}
