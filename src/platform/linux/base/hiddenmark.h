// The extended attribute that hides a file whose name does not begin with a dot.
#pragma once

#include <cerrno>
#include <sys/xattr.h>

namespace platform {

inline constexpr char hiddenMark[] = "user.lumora.hidden";

// Clears `supported` where the file system has no such attributes.
inline bool hasHiddenMark(const char *path, bool *supported = nullptr)
{
    char value = 0;
    const ssize_t length = getxattr(path, hiddenMark, &value, 1);
    if (supported && length < 0 && errno == ENOTSUP)
        *supported = false;
    return length == 1 && value == '1';
}

} // namespace platform
