#include "platform/folderwatcher.h"

#include <QFileInfo>
#include <QFileSystemWatcher>
#include <QSet>
#include <QSocketNotifier>

#include <cerrno>
#include <fcntl.h>
#include <sys/inotify.h>
#include <unistd.h>

using platform::FolderWatcher;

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

FolderWatcher::FolderWatcher(QObject *parent)
    : QObject(parent)
{
}

FolderWatcher::~FolderWatcher()
{
    qDeleteAll(findChildren<QSocketNotifier *>(QString(), Qt::FindDirectChildrenOnly));
    if (writes >= 0)
        close(writes);
}

// Not in the constructor: the kernel grants a user few watchers, and many lists never watch anything.
void FolderWatcher::startWatching()
{
    names = new QFileSystemWatcher(this);
    connect(names, &QFileSystemWatcher::directoryChanged, this, &FolderWatcher::directoryChanged);
    connect(names, &QFileSystemWatcher::fileChanged, this, &FolderWatcher::fileChanged);
    writes = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
    if (writes < 0)
        return;
    auto *notifier = new QSocketNotifier(writes, QSocketNotifier::Read, this);
    connect(notifier, &QSocketNotifier::activated, this, &FolderWatcher::onWritesEnded);
}

bool FolderWatcher::addPath(const QString &path)
{
    return !path.isEmpty() && addPaths({ path }).isEmpty();
}

QStringList FolderWatcher::addPaths(const QStringList &paths)
{
    if (paths.isEmpty())
        return {};
    if (!names)
        startWatching();
    for (const QString &path : paths) {
        const int watch = inotify_add_watch(writes, QFile::encodeName(path).constData(), IN_CLOSE_WRITE | IN_ONLYDIR);
        if (watch >= 0 && !foldersByWatch.contains(watch, path))
            foldersByWatch.insert(watch, path);
    }
    return names->addPaths(paths);
}

QStringList FolderWatcher::removePaths(const QStringList &paths)
{
    if (paths.isEmpty() || !names)
        return paths;
    const QSet<QString> leaving(paths.begin(), paths.end());
    for (auto entry = foldersByWatch.begin(); entry != foldersByWatch.end();) {
        if (!leaving.contains(entry.value())) {
            ++entry;
            continue;
        }
        const int watch = entry.key();
        entry = foldersByWatch.erase(entry);
        // Two paths to one folder share their watch.
        if (!foldersByWatch.contains(watch))
            inotify_rm_watch(writes, watch);
    }
    return names->removePaths(paths);
}

QStringList FolderWatcher::directories() const
{
    return names ? names->directories() : QStringList();
}

QStringList FolderWatcher::files() const
{
    return names ? names->files() : QStringList();
}

void FolderWatcher::onWritesEnded()
{
    QSet<QString> changed;
    alignas(inotify_event) char events[16384];
    for (ssize_t size; (size = read(writes, events, sizeof events)) > 0;) {
        for (const char *next = events; next < events + size;) {
            const auto *event = reinterpret_cast<const inotify_event *>(next);
            next += sizeof *event + event->len;
            if (event->mask & IN_IGNORED) {
                foldersByWatch.remove(event->wd);
                continue;
            }
            const QStringList folders
                = event->mask & IN_Q_OVERFLOW ? foldersByWatch.values() : foldersByWatch.values(event->wd);
            changed.unite({ folders.begin(), folders.end() });
        }
    }
    for (const QString &folder : qAsConst(changed))
        emit directoryChanged(folder);
}

#include "platform/moc_folderwatcher.cpp"
