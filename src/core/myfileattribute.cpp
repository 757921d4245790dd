/*
 * Keeps a file's attributes and times as the constructor read them and writes them to the same
 * file or another one. The setters change only the snapshot; the disk is touched by restore() and
 * applyTo(), and by the constructor when it unhides the file. A snapshot that couldn't be read
 * writes nothing.
 */
#include "core/myfileattribute.h"

#include "platform/paths.h"
#include "platform/trace.h"

MyFileAttribute::MyFileAttribute(const QString &path, bool unhide)
    : path(toLongPath(path))
{
    int error = 0;
    if (!platform::readFileStamp(this->path, &stamp, &error)) {
        stamp = platform::FileStamp();
        platform::trace("MyFileAttribute ERROR %d \n", error);
    } else if (unhide && (stamp.attributes & platform::hiddenFile)) {
        // The stamp keeps the hidden bit, so restoring the attributes hides the file again.
        setHiddenAttribute(path, false);
    }
}

bool MyFileAttribute::isReadOnly() const
{
    // -1 has every bit set, so without the first test an unread file would pass for read-only.
    return isValid() && (stamp.attributes & platform::readOnlyFile);
}

void MyFileAttribute::setCreationTime(const QDateTime &time)
{
    stamp.created = toFileTime(time);
}

void MyFileAttribute::setLastWriteTime(const QDateTime &time)
{
    stamp.modified = toFileTime(time);
    // No file has this size, so writeTimeFor() adds no four seconds to a date set here.
    stamp.size = -1;
}

quint64 MyFileAttribute::writeTimeFor(const QString &target) const
{
    constexpr quint64 step = 4 * 10'000'000;
    platform::FileStamp now;
    // Say 5000 bytes dated 12:00:00 are rewritten at 12:30:00. If there are still 5000, the file
    // gets 12:00:04; with 5001 it gets 12:00:00 back, and so does a copy at another path.
    const bool isUnnoticed = platform::samePath(target, path) && platform::readFileStamp(toLongPath(target), &now)
        && now.size == stamp.size && now.modified != stamp.modified;
    return isUnnoticed ? stamp.modified + step : stamp.modified;
}

void MyFileAttribute::restore(int flags) const
{
    applyTo(path, flags);
}

void MyFileAttribute::applyTo(const QString &target, int flags) const
{
    if (!isValid() || target.isEmpty())
        return;
    if (flags & (Times | CreationTime))
        platform::setFileTimes(toLongPath(target), stamp.accessed, writeTimeFor(target));
    if (flags & Attributes)
        platform::setFileAttributes(toLongPath(target), stamp.attributes);
}

QString toLongPath(const QString &path)
{
    return platform::nativePath(path);
}

void setHiddenAttribute(const QString &path, bool hidden)
{
    platform::FileStamp stamp;
    // The exclusive or flips the bit, which is right only because the state is known to differ;
    // the other attributes stay.
    if (platform::readFileStamp(toLongPath(path), &stamp) && bool(stamp.attributes & platform::hiddenFile) != hidden)
        platform::setFileAttributes(toLongPath(path), stamp.attributes ^ platform::hiddenFile);
}

quint64 toFileTime(const QDateTime &time)
{
    return platform::fileTime(time);
}
