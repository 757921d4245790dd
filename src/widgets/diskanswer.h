// Questions to a disk or server, which may take its time or never answer. Each is asked on a thread that is left
// behind when nobody wants to wait any longer, so the question holds copies of all that it needs. GUI thread.
//
// The GUI thread never reads the user's files by itself, nor waits for a thread that does. Only what writes, moves
// or deletes is waited for, see widgets/longwork.h.
#pragma once

#include "core/jobsettings.h"
#include "platform/folderlisting.h"
#include "widgets/longwork.h"

#include <QFutureWatcher>
#include <QSemaphore>
#include <QThreadPool>

#include <functional>
#include <memory>
#include <optional>

// What waits for a disk, or for a thread that reads, begins with this. The GUI thread asks by the functions below.
inline void assertMayWaitForDisk()
{
    Q_ASSERT_X(!isGuiThread(), "disk", "the GUI thread must not wait for a disk");
}

// Reads on a thread that nobody waits for. Any thread.
void readAside(const std::function<void()> &read);
// Until no reading is left. False when some still hangs on a disk: the process must end without further ado then.
bool waitForReaders(int ms);

enum class Patience { UserDecides, Brief };

// For work that writes, before each file: one that has begun can only be waited for. False once the work shall stop,
// even if the disk doesn't answer. Any thread but the GUI's.
bool mayBegin(const QString &path, const std::atomic<bool> &stop);

// Shown like other long work. False when the user has given up. With brief patience nothing is shown, and it is false
// soon.
bool waitForDisk(const std::function<void(LongWork &)> &ask, Patience patience = Patience::UserDecides,
    const QString &text = QString());

// Empty when the user has given up.
template <class Ask>
auto askDisk(Ask ask, Patience patience = Patience::UserDecides) -> std::optional<decltype(ask())>
{
    const auto answer = std::make_shared<std::optional<decltype(ask())>>();
    if (!waitForDisk([=](LongWork &) { *answer = ask(); }, patience))
        return std::nullopt;
    return std::move(*answer);
}

// For what reads many files. It tells how far it is, and looks whether it shall stop.
template <class Ask>
auto askDiskForMany(const QString &text, Ask ask) -> std::optional<decltype(ask(std::declval<LongWork &>()))>
{
    const auto answer = std::make_shared<std::optional<decltype(ask(std::declval<LongWork &>()))>>();
    if (!waitForDisk([=](LongWork &work) { *answer = ask(work); }, Patience::UserDecides, text))
        return std::nullopt;
    return std::move(*answer);
}

// For what can also go on in the background, or without the answer. Empty when the disk takes its time.
template <class Ask>
auto askDiskBriefly(Ask ask)
{
    return askDisk(ask, Patience::Brief);
}

std::optional<platform::FileFacts> askForFacts(const QString &path);
// For platform::typeIcon(). Empty also when the disk takes its time.
QString askForOwnIcon(const QString &path);
// Where a file dialog is to begin: there, or with the pictures if that disk doesn't answer. Qt's dialogs wait for it.
QString answeringPlace(const QString &path);

// Leaves behind a thread or pool that reads: its destructor waits, so a reader calls it.
struct LeaveBehind {
    template <class Owner>
    void operator()(Owner *owner) const
    {
        readAside([owner] { delete owner; });
    }
};

QThreadPool *newDiskPool(int threads);

// Hands the answer to take(answer, late): before it returns when it is there in time, else from the event loop, and
// never once the receiver has gone. Without a pool, nothing else holds up the question.
template <class Ask, class Take>
void askDiskAside(QThreadPool *pool, QObject *receiver, int waitMs, Ask ask, Take take)
{
    using Answer = decltype(ask());
    QFutureInterface<Answer> promise(QFutureInterfaceBase::Started);
    const auto done = std::make_shared<QSemaphore>();
    const auto run = [=]() mutable {
        const Answer answer = ask();
        promise.reportFinished(&answer);
        done->release();
    };
    if (pool)
        pool->start(withSettings(run));
    else
        readAside(run);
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
