/*
 * Passes the metadata of an existing file on to an open descriptor: owner, group, mode and
 * extended attributes for a file's successor, or just the user attributes for a copy. Both ways
 * share one loop over the attributes. What the file system refuses is skipped without a report.
 */
#include "platform/fileidentity.h"

#include <cstring>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <tuple>
#include <unistd.h>
#include <vector>

static void copyExtendedAttributes(int descriptor, const char *oldPath, const char *prefix)
{
    // Linux allows no longer list or value, so one pair of buffers serves for all attributes.
    constexpr size_t kernelLimit = 65536;
    if (listxattr(oldPath, nullptr, 0) <= 0)
        return;
    std::vector<char> names(kernelLimit), value(kernelLimit);
    const ssize_t length = listxattr(oldPath, names.data(), names.size());
    // The names lie end to end, each closed by a zero byte: after "user.a" the next begins 7 bytes
    // on.
    for (ssize_t at = 0; at < length; at += strlen(&names[at]) + 1) {
        if (strncmp(&names[at], prefix, strlen(prefix)) != 0)
            continue;
        const ssize_t size = getxattr(oldPath, &names[at], value.data(), value.size());
        if (size >= 0)
            fsetxattr(descriptor, &names[at], value.data(), size, 0);
    }
}

static bool readIdentity(const char *path, struct stat *status)
{
    return lstat(path, status) == 0 && !S_ISLNK(status->st_mode);
}

bool platform::hasFileIdentity(const char *path)
{
    struct stat status;
    return readIdentity(path, &status);
}

void platform::inheritFileIdentity(int descriptor, const char *oldPath)
{
    struct stat old;
    if (!readIdentity(oldPath, &old))
        return;
    // Only root may give a file away, but a member of its group may keep that.
    if (fchown(descriptor, old.st_uid, old.st_gid) != 0)
        std::ignore = fchown(descriptor, uid_t(-1), old.st_gid);
    copyExtendedAttributes(descriptor, oldPath, "");
    // Comes last, because an access list among the attributes changes the mode too.
    fchmod(descriptor, old.st_mode & 0777);
}

void platform::copyUserAttributes(int descriptor, const char *sourcePath)
{
    copyExtendedAttributes(descriptor, sourcePath, "user.");
}
