/*
 * Replaces a file in one step, so that a failed write leaves the old one in place. open() creates
 * a temporary file beside the target, the caller writes through the handle, and commit() renames
 * it over the target. Without a successful commit() the destructor deletes the temporary file.
 */
#include "libzov/core/filereplacement.h"

#include "libzov/core/zov.h"
#include "platform/fileidentity.h"

#include <QRandomGenerator>

#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace fs = std::filesystem;

// Step by step, since the last link may point to a file that does not exist yet.
static std::string followLinks(fs::path path)
{
    // Ends the walk for links that form a circle. The path is then still a link, which open()
    // refuses as not being a regular file.
    constexpr int maxLinks = 40;
    for (int i = 0; i < maxLinks; ++i) {
        std::error_code noLink;
        const fs::path destination = fs::read_symlink(path, noLink);
        if (noLink)
            break;
        // A relative destination counts from the link's folder: "/a/x" pointing to "../b/y" gives
        // "/a/../b/y". An absolute one replaces the whole path.
        path = path.parent_path() / destination;
    }
    return path;
}

ZovFileReplacement::ZovFileReplacement(const char *targetPath)
    : target(followLinks(targetPath ? targetPath : ""))
{
}

ZovFileReplacement::~ZovFileReplacement()
{
    if (handle)
        std::fclose(handle);
    if (!temporary.empty())
        unlink(temporary.c_str());
}

int ZovFileReplacement::open()
{
    // A second call keeps the file that is already open.
    if (handle)
        return ZOV_OK;
    struct stat old;
    const bool exists = lstat(target.c_str(), &old) == 0;
    // Renaming needs rights to the folder only, so without the access() check a read-only file
    // would be replaced.
    if (target.empty() || (exists && (!S_ISREG(old.st_mode) || access(target.c_str(), W_OK) != 0)))
        return ZOV_CANNOT_CREATE;

    // Hidden from the browser, and short enough beside a name of any length.
    const std::string prefix = target.substr(0, target.rfind('/') + 1) + ".zov-";
    int descriptor;
    std::string name;
    do {
        name = prefix + std::to_string(QRandomGenerator::system()->generate64()) + ".tmp";
        // O_EXCL makes a name that exists fail, and the loop draws another. The contents of an
        // existing file stay private to the owner until commit(); a new file gets the usual rights
        // under the umask.
        descriptor = ::open(name.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, exists ? 0600 : 0666);
    } while (descriptor < 0 && errno == EEXIST);
    if (descriptor < 0)
        return ZOV_CANNOT_CREATE;

    // Noted before fdopen(), so the destructor deletes the file even if that fails.
    temporary = std::move(name);
    handle = fdopen(descriptor, "w+b");
    if (!handle)
        close(descriptor);
    return handle ? ZOV_OK : ZOV_CANNOT_CREATE;
}

int ZovFileReplacement::commit()
{
    // Buffered data must reach the file before it is synced, and an earlier write error must keep
    // the target from being replaced.
    if (!handle || std::fflush(handle) != 0 || std::ferror(handle))
        return ZOV_WRITE_ERROR;
    if (access(target.c_str(), F_OK) == 0) {
        platform::inheritFileIdentity(fileno(handle), target.c_str());
        // A power cut must find either the old bytes or the new ones.
        if (fdatasync(fileno(handle)) != 0 && errno != EINVAL && errno != ENOTSUP)
            return ZOV_WRITE_ERROR;
    }
    // fclose() ends the stream even when it fails, so the handle is given up first and the
    // destructor does not close it twice.
    if (std::fclose(std::exchange(handle, nullptr)) != 0)
        return ZOV_WRITE_ERROR;
    // Atomic within one file system, which is why the temporary file lies in the target's folder.
    if (std::rename(temporary.c_str(), target.c_str()) != 0)
        return ZOV_CANNOT_CREATE;
    // The file now bears the target's name, so the destructor has nothing left to delete.
    temporary.clear();
    return ZOV_OK;
}
