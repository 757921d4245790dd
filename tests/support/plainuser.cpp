// Preloaded into a program that refuses to run for root, where tests often do. It asks whether root could be regained.
#include <cerrno>
#include <unistd.h>

#define EXPORTED extern "C" __attribute__((visibility("default")))

static int refuse()
{
    errno = EPERM;
    return -1;
}

EXPORTED int setuid(uid_t) noexcept
{
    return refuse();
}

EXPORTED int setgid(gid_t) noexcept
{
    return refuse();
}
