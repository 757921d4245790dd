/*
 * Copies a regular file block by block and gives the result its name only once it is complete.
 * openSource and createTarget come first, then copyBlock for as long as it returns More, and
 * commit after Done. The data goes into a nameless file or a temporary one in the target's folder,
 * so publishing is a link or a rename there. The destructor closes what is open and removes an
 * unpublished temporary, so dropping the object abandons the copy.
 */
#include "platform/filecopy.h"

#include <QFile>
#include <QFileInfo>
#include <QRandomGenerator>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>

using platform::FileCopy;

// Small enough for Cancel to answer promptly on a memory card.
constexpr size_t kernelBlockSize = 4 << 20;
constexpr size_t bufferSize = 256 << 10;

static QByteArray native(const QString &path)
{
    return QFile::encodeName(path);
}

static QString temporaryBeside(const QString &path)
{
    // In the same folder, because a rename cannot cross file systems.
    return QFileInfo(path).path() + "/.lumora-" + QString::number(QRandomGenerator::global()->generate64(), 36);
}

static void syncFolderOf(const QString &path)
{
    // A new name is an entry of the folder, which needs an fsync of its own to survive a power
    // cut. Failure is not reported.
    const int folder = open(native(QFileInfo(path).path()), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder >= 0) {
        fsync(folder);
        close(folder);
    }
}

FileCopy::~FileCopy()
{
    if (source >= 0)
        close(source);
    if (target >= 0)
        close(target);
    if (!temporaryPath.isEmpty())
        unlink(native(temporaryPath));
}

bool FileCopy::openSource(const QString &path)
{
    struct stat status;
    // Checked before opening, since opening a pipe for reading would wait for a writer.
    if (stat(native(path), &status) != 0 || !S_ISREG(status.st_mode))
        return false;
    mode = status.st_mode & 0777;
    times[0] = status.st_atim;
    times[1] = status.st_mtim;
    source = open(native(path), O_RDONLY | O_CLOEXEC);
    return source >= 0;
}

bool FileCopy::createTarget(const QString &path, bool mustBeDurable)
{
    targetPath = path;
    durable = mustBeDurable;

    // A file without a name leaves nothing behind, even when we are killed.
    static const bool canNameLater = access("/proc/self/fd", X_OK) == 0;
    // Fails on file systems without O_TMPFILE. The target then stays negative and a named
    // temporary is made below. Mode 0600 keeps others out until commit sets the real one.
    if (canNameLater)
        target = open(native(QFileInfo(path).path()), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0600);
    if (target >= 0)
        return true;

    const QString name = temporaryBeside(path);
    target = open(native(name), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0600);
    if (target >= 0)
        temporaryPath = name;
    return target >= 0;
}

FileCopy::Result FileCopy::copyBlock()
{
    if (kernelCopies) {
        // Null offsets make the kernel use and advance the positions of both files. After two full
        // blocks of 4 MiB, the fallback therefore goes on at 8 MiB.
        const ssize_t count = copy_file_range(source, nullptr, target, nullptr, kernelBlockSize, 0);
        if (count > 0) {
            copied += count;
            return More;
        }
        // Plain reading and writing tells which side failed, and whether this really is the end.
        kernelCopies = false;
        buffer.reset(new char[bufferSize]);
    }
    return copyThroughBuffer();
}

FileCopy::Result FileCopy::copyThroughBuffer()
{
    const ssize_t count = TEMP_FAILURE_RETRY(read(source, buffer.get(), bufferSize));
    if (count <= 0)
        return count ? ReadFailed : Done;
    // A write may take less than it was given, so the rest follows from where it stopped.
    for (ssize_t done = 0; done < count;) {
        const ssize_t written = TEMP_FAILURE_RETRY(write(target, buffer.get() + done, count - done));
        if (written <= 0)
            return WriteFailed;
        done += written;
    }
    copied += count;
    return More;
}

FileCopy::Result FileCopy::commit(bool replace)
{
    // Memory cards have no permissions, and some shares refuse the times.
    fchmod(target, mode);
    // After the last write, which would set a new modification time.
    futimens(target, times);
    // EINVAL and ENOTSUP say that this file cannot be synced at all, which does not count as a
    // failed copy.
    if (durable && fsync(target) != 0 && errno != EINVAL && errno != ENOTSUP)
        return WriteFailed;
    const Result result = publish(replace);
    if (result == Done && durable)
        syncFolderOf(targetPath);
    return result;
}

FileCopy::Result FileCopy::publish(bool replace)
{
    if (temporaryPath.isEmpty()) {
        // linkat does not replace an existing name. To replace, the file is first linked under a
        // temporary name and then renamed over the target.
        const QString name = replace ? temporaryBeside(targetPath) : targetPath;
        const QByteArray nameless = "/proc/self/fd/" + QByteArray::number(target);
        if (linkat(AT_FDCWD, nameless, AT_FDCWD, native(name), AT_SYMLINK_FOLLOW) != 0)
            return errno == EEXIST ? TargetExists : WriteFailed;
        if (!replace)
            return Done;
        // From here on the destructor removes the file if the rename does not succeed.
        temporaryPath = name;
    }
    // Network shares report a full disk only now.
    if (close(std::exchange(target, -1)) != 0)
        return WriteFailed;
    if (!renameEntry(temporaryPath, targetPath, replace))
        return !replace && QFileInfo::exists(targetPath) ? TargetExists : WriteFailed;
    // The name is gone after the rename, so nothing is left for the destructor to unlink.
    temporaryPath.clear();
    return Done;
}

bool platform::renameEntry(const QString &from, const QString &to, bool replace)
{
    const QByteArray oldName = native(from), newName = native(to);
    if (!replace) {
        if (renameat2(AT_FDCWD, oldName, AT_FDCWD, newName, RENAME_NOREPLACE) == 0)
            return true;
        // Not every file system can look and rename in one step.
        struct stat status;
        // errno is tested before lstat can change it. lstat does not follow links, so a dangling
        // link counts as an existing entry.
        if ((errno != EINVAL && errno != ENOSYS) || lstat(newName, &status) == 0)
            return false;
    }
    return rename(oldName, newName) == 0;
}

bool platform::createLink(const QString &linkTarget, const QString &path, bool replace)
{
    // symlink fails on an existing name. Going through a temporary one leaves the old entry in
    // place until the rename swaps it.
    const QString name = replace ? temporaryBeside(path) : path;
    if (symlink(native(linkTarget), native(name)) != 0)
        return false;
    if (!replace || renameEntry(name, path, true))
        return true;
    unlink(native(name));
    return false;
}
