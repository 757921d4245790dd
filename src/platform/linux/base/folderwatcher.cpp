#include "platform/folderwatcher.h"

#include "platform/folderlisting.h"

#include <QFile>
#include <QFutureWatcher>
#include <QSemaphore>
#include <QSocketNotifier>

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <linux/magic.h>
#include <sys/inotify.h>
#include <sys/vfs.h>
#include <thread>
#include <unistd.h>

using platform::FolderWatcher;

static const int notYet = -1;
// A local disk has answered by then, so that nothing happens between the reading of a folder and its watch.
static const int patienceMs = 200;
static const int lookEveryMs = 3000;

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

// The kernel reports only what this computer does there.
static bool isOnServer(const QString &folder)
{
    static const uint32_t servers[] = { NFS_SUPER_MAGIC, SMB_SUPER_MAGIC, CIFS_SUPER_MAGIC, SMB2_SUPER_MAGIC,
        CEPH_SUPER_MAGIC, AFS_SUPER_MAGIC, AFS_FS_MAGIC, CODA_SUPER_MAGIC, V9FS_MAGIC, FUSE_SUPER_MAGIC };
    struct statfs system;
    return statfs(QFile::encodeName(folder).constData(), &system) == 0
        && std::count(std::begin(servers), std::end(servers), uint32_t(system.f_type));
}

// Asks on a thread that a dead server may hold for ever. What is answered is released when the answer is there.
template <class Ask, class Take>
static std::shared_ptr<QSemaphore> askAside(QObject *receiver, const Ask &ask, const Take &take)
{
    using Answer = decltype(ask());
    QFutureInterface<Answer> promise(QFutureInterfaceBase::Started);
    const auto done = std::make_shared<QSemaphore>();
    std::thread([=]() mutable {
        const Answer answer = ask();
        promise.reportFinished(&answer);
        done->release();
    }).detach();
    auto *waiting = new QFutureWatcher<Answer>(receiver);
    QObject::connect(waiting, &QFutureWatcherBase::finished, receiver, [=] {
        waiting->deleteLater();
        take(waiting->result());
    });
    waiting->setFuture(promise.future());
    return done;
}

// Shared with the threads that add watches, which a dead server may hold for ever.
struct FolderWatcher::Queue {
    ~Queue() { close(descriptor); }
    const int descriptor = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
};

FolderWatcher::FolderWatcher(QObject *parent)
    : QObject(parent)
{
    serverTimer.setSingleShot(true);
    connect(&serverTimer, &QTimer::timeout, this, &FolderWatcher::lookAtServers);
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

    const auto watchAll = [=, queue = queue] {
        QVector<Watch> watches;
        for (const QString &path : qAsConst(wanted)) {
            const qint64 before = knownDate < 0 ? readFileFacts(path).modified : knownDate;
            const int number = inotify_add_watch(queue->descriptor, QFile::encodeName(path).constData(),
                IN_CLOSE_WRITE | IN_ATTRIB | IN_MOVE | IN_CREATE | IN_DELETE | IN_DELETE_SELF | IN_ONLYDIR);
            const qint64 date = readFileFacts(path).modified;
            watches.append({ path, number, date != before, isOnServer(path), date });
        }
        return watches;
    };
    const auto done = askAside(this, watchAll, [this](const QVector<Watch> &watches) { takeWatches(watches); });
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
        if (watch.onServer)
            foldersOnServers.insert(watch.path, FolderLook(watch.date));
        if (watch.changed || earlyEvents.contains(watch.number))
            changed.insert(watch.path);
    }
    if (awaited.isEmpty())
        earlyEvents.clear();
    if (!foldersOnServers.isEmpty() && !serverTimer.isActive() && !looking)
        serverTimer.start(lookEveryMs);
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
    foldersOnServers.remove(path);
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
            for (const QString &folder : folders) {
                watchesByFolder.remove(folder);
                foldersOnServers.remove(folder);
            }
        }
    }
    report(changed);
}

void FolderWatcher::lookAtServers()
{
    if (foldersOnServers.isEmpty())
        return;
    looking = true;
    struct Answer {
        QHash<QString, FolderLook> folders;
        QSet<QString> changed;
    };
    const auto look = [folders = foldersOnServers] {
        Answer answer{ folders, {} };
        for (auto folder = answer.folders.begin(); folder != answer.folders.end(); ++folder) {
            if (folder->hasChanged(folder.key()))
                answer.changed.insert(folder.key());
        }
        return answer;
    };
    askAside(this, look, [this](const Answer &answer) {
        looking = false;
        QSet<QString> changed;
        for (auto folder = foldersOnServers.begin(); folder != foldersOnServers.end(); ++folder) {
            if (!answer.folders.contains(folder.key()))
                continue;
            *folder = answer.folders.value(folder.key());
            if (answer.changed.contains(folder.key()))
                changed.insert(folder.key());
        }
        if (!foldersOnServers.isEmpty())
            serverTimer.start(lookEveryMs);
        report(changed);
    });
}

void FolderWatcher::report(const QSet<QString> &changed)
{
    for (const QString &folder : changed)
        emit directoryChanged(folder);
}

#include "platform/moc_folderwatcher.cpp"
