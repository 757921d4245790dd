/*
 * Remembers which state of a file is on show, so that a later change on disk can be told from the
 * program's own writes. Each ShownVersion enters itself in a shared list, and a MetadataWrite
 * updates the matching entries when it ends. One mutex guards the list and the noted state, and
 * disk access happens outside it so that a slow disk blocks nobody else. A counter orders notes
 * and writes.
 */
#include "image/fileversion.h"

#include "widgets/diskanswer.h"

#include <QDateTime>
#include <QFileInfo>

#include <atomic>
#include <mutex>

namespace {

struct ShownFiles {
    std::mutex mutex;
    QVector<ShownVersion *> all;
};

} // namespace

static ShownFiles &shownFiles()
{
    static ShownFiles files;
    return files;
}

// Tells what came first.
static quint64 nextMoment()
{
    // A counter rather than a clock, so that two moments are never equal.
    static std::atomic<quint64> moment{ 0 };
    return ++moment;
}

FileVersion::FileVersion(const QString &path)
{
    // On the GUI thread the same constructor runs on another thread and is waited for only
    // briefly. No answer and no file both leave the default version.
    if (isGuiThread()) {
        *this = askDiskBriefly([path] { return FileVersion(path); }).value_or(FileVersion());
        return;
    }
    const QFileInfo file(path);
    if (!file.exists())
        return;
    size = file.size();
    modified = file.lastModified().toMSecsSinceEpoch();
    touched = file.metadataChangeTime().toMSecsSinceEpoch();
}

ShownVersion::ShownVersion()
{
    const std::lock_guard lock(shownFiles().mutex);
    shownFiles().all.append(this);
}

ShownVersion::~ShownVersion()
{
    const std::lock_guard lock(shownFiles().mutex);
    shownFiles().all.removeOne(this);
}

void ShownVersion::note(const QString &newPath)
{
    {
        const std::lock_guard lock(shownFiles().mutex);
        path = newPath;
        version = FileVersion();
        lastNoted = nextMoment();
        hasNewMetadata = false;
    }
    // A late answer counts, too. Without one, each save would warn of a change that nobody has made.
    const auto ask = [newPath](LongWork &) {
        const FileVersion now(newPath);
        const std::lock_guard lock(shownFiles().mutex);
        for (ShownVersion *shown : qAsConst(shownFiles().all)) {
            // The answer may come after another file was noted, so it counts only for entries that
            // still have this path and no version yet.
            if (shown->path == newPath && shown->version == FileVersion())
                shown->version = now;
        }
    };
    if (!newPath.isEmpty())
        waitForDisk(ask, Patience::Brief);
}

FileVersion ShownVersion::noted() const
{
    const std::lock_guard lock(shownFiles().mutex);
    return version;
}

void ShownVersion::follow(const QString &newPath)
{
    const FileVersion now(newPath);
    const std::lock_guard lock(shownFiles().mutex);
    path = newPath;
    // A rename may alter the change time but not the size or the modification time. If those
    // differ, the old version stays, and isCurrent() still reports the change.
    if (now.size == version.size && now.modified == version.modified)
        version = now;
}

bool ShownVersion::isCurrent(Patience patience) const
{
    // The path is copied into the task, which may still run after a wait that was given up.
    const FileVersion now = askDisk([path = path] { return FileVersion(path); }, patience).value_or(FileVersion());
    const std::lock_guard lock(shownFiles().mutex);
    return now == version;
}

bool ShownVersion::takeNewMetadata()
{
    const std::lock_guard lock(shownFiles().mutex);
    return std::exchange(hasNewMetadata, false);
}

MetadataWrite::MetadataWrite(const QString &path)
    : path(path)
    , begun(nextMoment())
    , before(path)
{
}

MetadataWrite::~MetadataWrite()
{
    const FileVersion after(path);
    const std::lock_guard lock(shownFiles().mutex);
    for (ShownVersion *shown : qAsConst(shownFiles().all)) {
        if (shown->path != path)
            continue;
        // What was noted meanwhile may be a file that was only half done.
        if (shown->version == before || shown->lastNoted > begun) {
            shown->version = after;
            // A new moment helps writes that overlap. If A begins at 5, B at 6 and B ends at 7,
            // then A finds 7 > 5 and takes over its own result, too.
            shown->lastNoted = nextMoment();
        }
        shown->hasNewMetadata = true;
    }
}
