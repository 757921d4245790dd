#include "platform/folderwatcher.h"

#include "platform/folderlisting.h"

#include <QFile>
#include <QFutureWatcher>
#include <QSemaphore>
#include <QSocketNotifier>

#include <cerrno>
#include <fcntl.h>
#include <sys/inotify.h>
#include <thread>
#include <unistd.h>

using platform::FolderWatcher;

static const int notYet = -1;
// A local disk has answered by then, so that nothing happens between the reading of a folder and its watch.
static const int patienceMs = 200;

bool platform::isBeingWritten(const QString &file)
{
    const int descriptor = open(QFile::encodeName(file).constData(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    if (descriptor < 0)
        return false;
    // The kernel refuses a read lease while anybody has the file open for writing; closing gives it back.
    const bool refused = fcntl(descriptor, F_SETLEASE, F_RDLCK) != 0 && errno == EAGAIN;
    close(descriptor);
    return refused;
}

// Shared with the threads that add watches, which a dead server may hold for ever.
struct FolderWatcher::Queue {
    ~Queue() { close(descriptor); }
    const int descriptor = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
};

FolderWatcher::FolderWatcher(QObject *parent)
    : QObject(parent)
{
}

FolderWatcher::~FolderWatcher()
{
    // Before the descriptor goes
    qDeleteAll(findChildren<QSocketNotifier *>(QString(), Qt::FindDirectChildrenOnly));
}

// Not in the constructor: the kernel grants a user few watchers, and many lists never watch anything.
bool FolderWatcher::startWatching()
{
    if (queue)
        return true;
    auto started = std::make_shared<Queue>();
    if (started->descriptor < 0)
        return false;
    queue = std::move(started);
    auto *notifier = new QSocketNotifier(queue->descriptor, QSocketNotifier::Read, this);
    connect(notifier, &QSocketNotifier::activated, this, &FolderWatcher::onEvents);
    return true;
}

void FolderWatcher::addPath(const QString &path, qint64 knownDate)
{
    addPaths({ path }, knownDate);
}

void FolderWatcher::addPaths(const QStringList &paths, qint64 knownDate, bool wait)
{
    QStringList wanted;
    for (const QString &path : paths) {
        if (path.isEmpty() || watchesByFolder.contains(path) || !startWatching())
            continue;
        watchesByFolder.insert(path, notYet);
        if (!awaited.contains(path))
            wanted.append(path);
    }
    if (wanted.isEmpty())
        return;
    awaited.unite({ wanted.begin(), wanted.end() });

    using Watches = QVector<Watch>;
    QFutureInterface<Watches> promise(QFutureInterfaceBase::Started);
    const auto done = std::make_shared<QSemaphore>();
    std::thread([=, queue = queue]() mutable {
        Watches watches;
        for (const QString &path : qAsConst(wanted)) {
            const qint64 before = knownDate < 0 ? readFileFacts(path).modified : knownDate;
            const int number = inotify_add_watch(queue->descriptor, QFile::encodeName(path).constData(),
                IN_CLOSE_WRITE | IN_ATTRIB | IN_MOVE | IN_CREATE | IN_DELETE | IN_DELETE_SELF | IN_ONLYDIR);
            watches.append({ path, number, readFileFacts(path).modified != before });
        }
        promise.reportFinished(&watches);
        done->release();
    }).detach();
    auto *answer = new QFutureWatcher<Watches>(this);
    connect(answer, &QFutureWatcherBase::finished, this, [=] {
        answer->deleteLater();
        takeWatches(answer->result());
    });
    answer->setFuture(promise.future());
    done->tryAcquire(1, wait ? patienceMs : 0);
}

void FolderWatcher::takeWatches(const QVector<Watch> &watches)
{
    QSet<QString> changed;
    for (const Watch &watch : watches) {
        awaited.remove(watch.path);
        const auto wanted = watchesByFolder.find(watch.path);
        if (watch.number < 0) {
            if (wanted != watchesByFolder.end())
                watchesByFolder.erase(wanted);
            continue;
        }
        foldersByWatch.insert(watch.number, watch.path);
        if (wanted == watchesByFolder.end()) {
            release(watch.number, watch.path);
            continue;
        }
        *wanted = watch.number;
        if (watch.changed || earlyEvents.contains(watch.number))
            changed.insert(watch.path);
    }
    if (awaited.isEmpty())
        earlyEvents.clear();
    report(changed);
}

void FolderWatcher::removePaths(const QStringList &paths)
{
    for (const QString &path : paths) {
        if (watchesByFolder.contains(path))
            release(watchesByFolder.take(path), path);
    }
}

// Two paths to one folder share their watch.
void FolderWatcher::release(int watch, const QString &path)
{
    if (foldersByWatch.remove(watch, path) && !foldersByWatch.contains(watch))
        inotify_rm_watch(queue->descriptor, watch);
}

QStringList FolderWatcher::directories() const
{
    return watchesByFolder.keys();
}

void FolderWatcher::onEvents()
{
    QSet<QString> changed;
    alignas(inotify_event) char events[16384];
    for (ssize_t size; (size = read(queue->descriptor, events, sizeof events)) > 0;) {
        for (const char *next = events; next < events + size;) {
            const auto *event = reinterpret_cast<const inotify_event *>(next);
            next += sizeof *event + event->len;
            const QStringList folders
                = event->mask & IN_Q_OVERFLOW ? foldersByWatch.values() : foldersByWatch.values(event->wd);
            if (!(event->mask & IN_IGNORED)) {
                changed.unite({ folders.begin(), folders.end() });
                if (folders.isEmpty() && !awaited.isEmpty())
                    earlyEvents.insert(event->wd);
                continue;
            }
            // The folder has gone.
            foldersByWatch.remove(event->wd);
            for (const QString &folder : folders)
                watchesByFolder.remove(folder);
        }
    }
    report(changed);
}

void FolderWatcher::report(const QSet<QString> &changed)
{
    for (const QString &folder : changed)
        emit directoryChanged(folder);
}

#include "platform/moc_folderwatcher.cpp"
