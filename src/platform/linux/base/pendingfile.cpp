#include "platform/pendingfile.h"

#include <QRandomGenerator>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <utility>

using platform::PendingFile;

// By our number, so that a helper program that reads such a file finds it too
static std::string openFilesFolder()
{
    return "/proc/" + std::to_string(getpid()) + "/fd/";
}

// With its last "/".
static std::string folderOf(const std::string &path)
{
    const size_t slash = path.rfind('/');
    return slash == std::string::npos ? "./" : path.substr(0, slash + 1);
}

// No other process has it, so a file of such a name is one that we are writing.
static const std::string &ownHiddenPrefix()
{
    // Never destroyed: workers may still write while the program ends.
    static const auto *prefix
        = new std::string(".lumora-" + std::to_string(QRandomGenerator::system()->generate64()) + '-');
    return *prefix;
}

static bool isPendingFile(const std::string &path)
{
    return platform::isNamelessFile(path)
        || path.compare(path.rfind('/') + 1, ownHiddenPrefix().size(), ownHiddenPrefix()) == 0;
}

PendingFile::~PendingFile()
{
    if (file >= 0)
        close(file);
    if (kind == Hidden && !provisionalPath.empty())
        unlink(provisionalPath.c_str());
}

bool PendingFile::create(const std::string &targetPath, unsigned permissions)
{
    constexpr int access = O_RDWR | O_CLOEXEC;
    static const bool canNameLater = ::access(openFilesFolder().c_str(), X_OK) == 0;
    target = targetPath;
    // Replacing a pending file would leave its owner to give the permissions to, and wait for, one that is gone.
    kind = isPendingFile(target) ? Borrowed : Nameless;
    if (kind == Borrowed)
        file = open(target.c_str(), access | O_TRUNC);
    else if (canNameLater)
        file = open(folderOf(target).c_str(), access | O_TMPFILE, permissions);

    if (file >= 0) {
        provisionalPath = kind == Borrowed ? target : openFilesFolder() + std::to_string(file);
    } else if (kind == Nameless) {
        kind = Hidden;
        const std::string name = hiddenNameBeside(target);
        file = open(name.c_str(), access | O_CREAT | O_EXCL, permissions);
        if (file >= 0)
            provisionalPath = name;
    }
    return file >= 0;
}

bool PendingFile::sync()
{
    // A borrowed file is waited for by its owner.
    return kind == Borrowed || syncToDisk(file);
}

PendingFile::Result PendingFile::publish(const WriteAs &as)
{
    if (file < 0)
        return WriteFailed;
    const bool replace = kind != Borrowed && as.mayReplace(target);
    const Result result = kind == Nameless ? nameTheNameless(replace)
        : kind == Hidden                   ? renameTheHidden(replace)
                                           : Done;
    if (result != Done)
        return result;
    if (file >= 0)
        close(std::exchange(file, -1));
    provisionalPath.clear();
    return Done;
}

PendingFile::Result PendingFile::nameTheNameless(bool replace)
{
    // Some file systems tell of a failed write only at closing, which the last descriptor must not see yet.
    if (close(fcntl(file, F_DUPFD_CLOEXEC, 0)) != 0)
        return WriteFailed;
    const auto linkAs = [this](const std::string &name) {
        return linkat(AT_FDCWD, provisionalPath.c_str(), AT_FDCWD, name.c_str(), AT_SYMLINK_FOLLOW) == 0;
    };
    if (linkAs(target))
        return Done;
    if (errno != EEXIST)
        return NameRefused;
    if (!replace)
        return NameTaken;

    // Only a rename can replace, so the file has a hidden name for the length of one call.
    const std::string name = hiddenNameBeside(target);
    if (!linkAs(name))
        return NameRefused;
    kind = Hidden;
    provisionalPath = name;
    return renameTheHidden(true);
}

PendingFile::Result PendingFile::renameTheHidden(bool replace)
{
    // Network shares report a full disk only now.
    if (close(std::exchange(file, -1)) != 0)
        return WriteFailed;
    if (renameNative(provisionalPath, target, replace))
        return Done;
    return !replace && errno == EEXIST ? NameTaken : NameRefused;
}

bool platform::isNamelessFile(const std::string &path)
{
    struct stat status;
    return path.rfind(openFilesFolder(), 0) == 0 && stat(path.c_str(), &status) == 0 && S_ISREG(status.st_mode)
        && status.st_nlink == 0;
}

std::string platform::hiddenNameBeside(const std::string &path)
{
    static std::atomic<uint64_t> count = 0;
    return folderOf(path) + ownHiddenPrefix() + std::to_string(++count);
}

bool platform::renameNative(const std::string &from, const std::string &to, bool replace)
{
    if (!replace) {
        if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0)
            return true;
        // Not every file system can look and rename in one step.
        if (errno != EINVAL && errno != ENOSYS)
            return false;
        if (struct stat status; lstat(to.c_str(), &status) == 0) {
            errno = EEXIST;
            return false;
        }
    }
    return rename(from.c_str(), to.c_str()) == 0;
}

bool platform::syncToDisk(int descriptor)
{
    return fsync(descriptor) == 0 || errno == EINVAL || errno == ENOTSUP || errno == ENOSYS;
}

bool platform::syncFolderOf(const std::string &path)
{
    const int folder = open(folderOf(path).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    // A drop box may be written to, but not opened.
    if (folder < 0)
        return errno == EACCES;
    // Shares refuse this in many ways; only these say that something was not written.
    const bool failed = fsync(folder) != 0 && (errno == EIO || errno == ENOSPC || errno == EDQUOT || errno == EROFS);
    close(folder);
    return !failed;
}
