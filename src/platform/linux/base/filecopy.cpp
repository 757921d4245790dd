/*
 * Copies files in blocks so that a caller can stop between them, and makes, renames and links
 * entries. A FileCopy goes through openSource(), createTarget(), copyBlock() until it no longer
 * returns More, and commit() after Done, as copyFile() shows. The data goes into a pending target,
 * which commit() publishes once the metadata is set. Both ways of copying advance the same two
 * descriptors, so one can take over from the other in mid-file. The link functions replace an
 * entry by making the new one under a hidden name first and renaming that.
 */
#include "platform/filecopy.h"

#include "platform/fileidentity.h"
#include "platform/paths.h"

#include <QElapsedTimer>
#include <QFile>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

using platform::FileCopy;

// Small enough for Cancel to answer promptly on a memory card. Slow shares get smaller ones.
constexpr size_t largestKernelBlock = 4 << 20;
// A block that took less time than this doubles the size of the next: 1 MB would become 2 MB, then
// 4 MB, and stay there.
constexpr int quickBlockMilliseconds = 50;
constexpr size_t bufferSize = 256 << 10;

static std::string native(const QString &path)
{
    return QFile::encodeName(path).toStdString();
}

// A bare name would lead to what lies where the program was started.
static bool isWhole(const std::string &path)
{
    return !path.empty() && path[0] == '/';
}

// By the errno of the call that has just failed.
static FileCopy::Result writeFailure()
{
    switch (errno) {
    case ENOSPC:
    case EDQUOT:
        return FileCopy::DiskFull;
    case EFBIG: // memory cards end at 4 GB
        return FileCopy::TooLarge;
    case ENAMETOOLONG:
    case EINVAL:
    case EILSEQ:
        return FileCopy::NameRefused;
    default:
        return FileCopy::WriteFailed;
    }
}

FileCopy::~FileCopy()
{
    if (source >= 0)
        close(source);
}

bool FileCopy::openSource(const QString &path)
{
    sourcePath = native(path);
    struct stat status;
    // The kind is checked before opening, because opening a named pipe for reading would wait for
    // a writer.
    if (!isWhole(sourcePath) || stat(sourcePath.c_str(), &status) != 0 || !S_ISREG(status.st_mode))
        return false;
    source = open(sourcePath.c_str(), O_RDONLY | O_CLOEXEC);
    // Asked again, since opening is what makes a share look at the file anew.
    if (source < 0 || fstat(source, &status) != 0)
        return false;
    // Leaves out the file type and the set-user-ID, set-group-ID and sticky bits: 0104755 becomes
    // 0755.
    mode = status.st_mode & 0777;
    sourceSize = status.st_size;
    times[0] = status.st_atim;
    times[1] = status.st_mtim;
    return true;
}

bool FileCopy::createTarget(const QString &path, bool mustBeDurable)
{
    targetPath = native(path);
    durable = mustBeDurable;
    // Until commit() sets the source's mode, the unfinished copy is the owner's alone.
    return isWhole(targetPath) && target.create(targetPath, 0600);
}

FileCopy::Result FileCopy::copyBlock()
{
    if (kernelCopies) {
        QElapsedTimer timer;
        timer.start();
        // With null offsets the kernel moves the positions of both descriptors, so
        // copyThroughBuffer() can continue exactly where the last block ended.
        const ssize_t count = copy_file_range(source, nullptr, target.descriptor(), nullptr, kernelBlockSize, 0);
        if (count > 0) {
            copied += count;
            if (timer.elapsed() < quickBlockMilliseconds)
                kernelBlockSize = std::min(2 * kernelBlockSize, largestKernelBlock);
            return More;
        }
        // Plain reading and writing tells which side failed, and whether this really is the end.
        kernelCopies = false;
        // Allocated on the first zero or error from the kernel, which is not asked again for this
        // file. An empty source comes here at once, and read() then returns 0 for Done.
        buffer.reset(new char[bufferSize]);
    }
    return copyThroughBuffer();
}

FileCopy::Result FileCopy::copyThroughBuffer()
{
    const ssize_t count = TEMP_FAILURE_RETRY(read(source, buffer.get(), bufferSize));
    if (count <= 0)
        return count ? ReadFailed : Done;
    // A write may take less than it was given: if 100000 of 262144 bytes went out, the next round
    // offers the other 162144.
    for (ssize_t done = 0; done < count;) {
        const ssize_t written = TEMP_FAILURE_RETRY(write(target.descriptor(), buffer.get() + done, count - done));
        // A write of zero bytes sets no errno, so writeFailure() would judge by an old one.
        if (written <= 0)
            return written ? writeFailure() : WriteFailed;
        done += written;
    }
    copied += count;
    return More;
}

// By its name, since that is what a move deletes.
bool FileCopy::sourceHasChanged() const
{
    struct stat opened, named;
    if (fstat(source, &opened) != 0 || stat(sourcePath.c_str(), &named) != 0)
        return false; // the copy may be all that is left
    // Another inode means that the name now leads to a different file; another size or time means
    // that this one was written to since openSource().
    return named.st_ino != opened.st_ino || named.st_size != sourceSize || named.st_mtim.tv_sec != times[1].tv_sec
        || named.st_mtim.tv_nsec != times[1].tv_nsec;
}

FileCopy::Result FileCopy::commit(const WriteAs &as)
{
    // Memory cards have neither tags nor permissions, and some shares refuse the times.
    copyUserAttributes(target.descriptor(), sourcePath.c_str());
    // Set after the attributes, since a read-only file would refuse those.
    fchmod(target.descriptor(), mode);
    // Has to follow the last write, which would set the modification time to now.
    futimens(target.descriptor(), times);
    // The content must be on the disk before the name leads to it, or a power cut could leave a
    // named file without its data.
    if (durable && !target.sync())
        return writeFailure();
    if (durable && sourceHasChanged())
        return ReadFailed;
    switch (target.publish(as)) {
    case PendingFile::Done:
        // The new name is an entry of the folder, which needs a sync of its own. If that fails,
        // the target is already published although the result is WriteFailed.
        return !durable || syncFolderOf(targetPath) ? Done : WriteFailed;
    case PendingFile::NameTaken:
        return TargetExists;
    default:
        return writeFailure();
    }
}

bool platform::renameEntry(const QString &from, const QString &to, bool replace)
{
    return renameNative(native(from), native(to), replace);
}

bool platform::addName(const QString &file, const QString &newName, bool replace)
{
    // link() refuses a name that exists, so a replacement has to start under another one.
    const std::string name = replace ? hiddenNameBeside(native(newName)) : native(newName);
    if (link(native(file).c_str(), name.c_str()) != 0)
        return false;
    if (!replace || renameNative(name, native(newName), true))
        return true;
    unlink(name.c_str());
    return false;
}

bool platform::outlasts(const QString &copy, const QString &original)
{
    struct stat one, other;
    if (lstat(native(copy).c_str(), &one) != 0 || !S_ISREG(one.st_mode) || lstat(native(original).c_str(), &other) != 0)
        return false;
    // Two hard links to one file share device and inode, but a link count of 2 shows that the
    // content survives the loss of one name. sameEntry() rules out two spellings of a single name.
    return (one.st_dev != other.st_dev || one.st_ino != other.st_ino || one.st_nlink > 1) && !sameEntry(copy, original);
}

bool platform::isOutdated(const QString &copy, const QString &original, const WriteAs &copied)
{
    // A link is left without its photo when that has moved first.
    struct stat status;
    return stat(native(original).c_str(), &status) == 0 && !copied.mayReplace(native(original))
        && fileId(copy) != fileId(original);
}

bool platform::createFolder(const QString &path, bool durable)
{
    const std::string name = native(path);
    return mkdir(name.c_str(), 0777) == 0 && (!durable || syncFolderOf(name));
}

bool platform::copyFile(const QString &from, const QString &to, const WriteAs &as)
{
    FileCopy copy;
    const QString place = QFile::decodeName(as.placeOf(native(to)).c_str());
    // A copy that may replace something is made durable, because the old content is gone
    // afterwards.
    if (!copy.openSource(from) || !copy.createTarget(place, as.mayReplace(native(to))))
        return false;
    FileCopy::Result result;
    do
        result = copy.copyBlock();
    while (result == FileCopy::More);
    return result == FileCopy::Done && copy.commit(as) == FileCopy::Done;
}

bool platform::createLink(const QString &linkTarget, const QString &path, bool replace)
{
    // Like link(), symlink() never overwrites. The link's text is stored as given, so a relative
    // one counts from the folder of the link.
    const std::string name = replace ? hiddenNameBeside(native(path)) : native(path);
    if (symlink(native(linkTarget).c_str(), name.c_str()) != 0)
        return false;
    if (!replace || renameNative(name, native(path), true))
        return true;
    unlink(name.c_str());
    return false;
}

bool platform::knowsLinks(const QString &folder)
{
    QString present = folder;
    // Climbs to the nearest folder that exists: for /a/b/c with only /a present, it tries /a/b and
    // stops at /a.
    while (!present.isEmpty() && !QFile::exists(present))
        present.truncate(present.lastIndexOf('/'));
    const std::string name = hiddenNameBeside(native(present + "/link"));
    // Finds out by making a link and removing it again. What the link points to need not exist.
    return symlink("link", name.c_str()) == 0 && unlink(name.c_str()) == 0;
}
