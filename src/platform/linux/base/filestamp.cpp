/*
 * Reads and sets times, size, read-only state and hidden state of files. Times are counted in
 * ticks of 100 nanoseconds from a start secondsBefore1970 seconds before 1970, and zero stands for
 * a time that is unknown or to be left alone. A file is hidden by a leading dot or by a mark in an
 * extended attribute, and just the mark can be changed here.
 */
#include "platform/filestamp.h"

#include "platform/linux/base/hiddenmark.h"

#include <QDir>

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>

constexpr qint64 ticksPerSecond = 10'000'000;
constexpr qint64 ticksPerMillisecond = 10'000;
constexpr qint64 secondsBefore1970 = 11'644'473'600;

static quint64 ticksOf(const statx_timestamp &time)
{
    // One second and 250 nanoseconds after the start of 1970 give 116444736010000002; the last 50
    // nanoseconds are lost.
    return quint64(time.tv_sec + secondsBefore1970) * ticksPerSecond + time.tv_nsec / 100;
}

static timespec timespecOf(quint64 ticks)
{
    if (ticks == 0)
        return { 0, UTIME_OMIT };
    // The cast to a signed type comes before the subtraction, so that times before 1970 turn
    // negative instead of wrapping around.
    return { time_t(ticks / ticksPerSecond) - secondsBefore1970, long(ticks % ticksPerSecond * 100) };
}

static bool hasHiddenName(const QString &path)
{
    // Skipping empty sections finds the name in spite of a final slash: "/a/.b/" gives ".b".
    const QString name = path.section('/', -1, -1, QString::SectionSkipEmpty);
    return name.startsWith('.') && name != QLatin1String(".") && name != QLatin1String("..");
}

static void setHiddenMark(const QByteArray &path, bool hidden)
{
    if (hidden)
        setxattr(path.constData(), platform::hiddenMark, "1", 1, 0);
    else
        removexattr(path.constData(), platform::hiddenMark);
}

bool platform::readFileStamp(const QString &path, FileStamp *out, int *errorCode)
{
    struct statx status;
    if (statx(AT_FDCWD, QFile::encodeName(path).constData(), 0, STATX_BASIC_STATS | STATX_BTIME, &status) != 0) {
        if (errorCode)
            *errorCode = errno;
        *out = {};
        return false;
    }
    out->attributes = (status.stx_mode & S_IWUSR ? 0 : readOnlyFile) | (isHiddenFile(path) ? hiddenFile : 0);
    out->size = qint64(status.stx_size);
    out->created = status.stx_mask & STATX_BTIME ? ticksOf(status.stx_btime) : 0;
    out->accessed = ticksOf(status.stx_atime);
    out->modified = ticksOf(status.stx_mtime);
    return true;
}

bool platform::setFileAttributes(const QString &path, int attributes)
{
    const QByteArray name = QFile::encodeName(path);
    struct stat status;
    if (attributes < 0 || stat(name.constData(), &status) != 0)
        return false;
    const mode_t mode = status.st_mode & 07777;
    mode_t current = mode;

    const bool hidden = attributes & hiddenFile;
    // A dot hides the file whatever the mark says, so such names are left alone.
    if (!hasHiddenName(path) && hidden != platform::hasHiddenMark(name.constData())) {
        // Only a writable file takes the mark.
        if (!(mode & S_IWUSR) && chmod(name.constData(), mode | S_IWUSR) == 0)
            current = mode | S_IWUSR;
        setHiddenMark(name, hidden);
    }

    mode_t wanted = mode | S_IWUSR;
    if (attributes & readOnlyFile)
        wanted = mode & ~mode_t(S_IWUSR | S_IWGRP | S_IWOTH);
    // If a 0444 file stays read-only but gets the mark, current is 0644 by now and wanted 0444, so
    // this takes the write permission back. Without any difference the call is spared.
    return wanted == current || chmod(name.constData(), wanted) == 0;
}

bool platform::setFileTimes(const QString &path, quint64 accessed, quint64 modified)
{
    const timespec times[] = { timespecOf(accessed), timespecOf(modified) };
    return utimensat(AT_FDCWD, QFile::encodeName(path).constData(), times, 0) == 0;
}

bool platform::isHiddenFile(const QString &path)
{
    return hasHiddenName(path) || platform::hasHiddenMark(QFile::encodeName(path).constData());
}

quint64 platform::fileTime(const QDateTime &time)
{
    if (!time.isValid())
        return 0;
    // A date before the start of the count becomes 0, which setFileTimes() treats as no time at
    // all.
    return quint64(qMax<qint64>(0, time.toMSecsSinceEpoch() + secondsBefore1970 * 1000)) * ticksPerMillisecond;
}
