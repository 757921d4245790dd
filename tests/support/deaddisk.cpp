// Preloaded into the program, to make a folder a server that has died: while the file that DEAD_DISK names exists,
// each call on a path that contains "/server/" waits. With DEAD_DISK_LOG, the calls of the main thread are listed
// with their callers, for whoever looks for what the window would wait for.
#include <cstdarg>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <dirent.h>
#include <dlfcn.h>
#include <execinfo.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/xattr.h>
#include <unistd.h>

// Runs ahead of the real call, on the calling thread, and holds it up for as long as the mark
// exists. The files it needs itself are opened and tested by raw system calls, since open() and
// access() by name would land in the wrappers below and come back here.
static void reach(const char *call, const char *path)
{
    // The text is matched as the caller gave it, so a relative path from within the folder passes
    // at once.
    if (!path || !strstr(path, "/server/"))
        return;
    // Process and thread ID are equal only in the main thread.
    if (const char *log = getenv("DEAD_DISK_LOG"); log && getpid() == syscall(SYS_gettid)) {
        const int file = int(syscall(SYS_openat, AT_FDCWD, log, O_WRONLY | O_APPEND | O_CREAT, 0600));
        void *frames[24];
        const int count = backtrace(frames, 24);
        dprintf(file, "\n%s %s\n", call, path);
        // Leaves out the two innermost frames: this function and its wrapper, when neither is
        // inlined.
        backtrace_symbols_fd(frames + 2, count - 2, file);
        close(file);
    }
    const char *mark = getenv("DEAD_DISK");
    // The call is late, not failed: it goes on once the mark, looked for every 20 ms, is gone.
    while (mark && syscall(SYS_faccessat, AT_FDCWD, mark, F_OK) == 0)
        usleep(20000);
}

// The comma makes the wait come first. RTLD_NEXT then finds the definition behind this library,
// the real one; a plain call by name would end in the wrapper again.
#define PASS(name, path, ...)                                                                                          \
    (reach(#name, path), reinterpret_cast<decltype(&name)>(dlsym(RTLD_NEXT, #name))(__VA_ARGS__))
#define EXPORTED extern "C" __attribute__((visibility("default")))

static mode_t modeOf(int flags, va_list arguments)
{
    // Callers pass a mode only with these flags, and reading an absent argument is undefined.
    // O_TMPFILE as a whole also holds the bit of O_DIRECTORY, so testing for it would take a
    // plainly opened folder for a new file.
    return flags & (O_CREAT | __O_TMPFILE) ? va_arg(arguments, mode_t) : 0;
}

#define OPEN(name)                                                                                                     \
    EXPORTED int name(const char *path, int flags, ...)                                                                \
    {                                                                                                                  \
        va_list arguments;                                                                                             \
        va_start(arguments, flags);                                                                                    \
        const mode_t mode = modeOf(flags, arguments);                                                                  \
        va_end(arguments);                                                                                             \
        return PASS(name, path, path, flags, mode);                                                                    \
    }
OPEN(open)
OPEN(open64)

EXPORTED FILE *fopen(const char *path, const char *mode)
{
    return PASS(fopen, path, path, mode);
}

EXPORTED FILE *fopen64(const char *path, const char *mode)
{
    return PASS(fopen64, path, path, mode);
}

EXPORTED DIR *opendir(const char *path)
{
    return PASS(opendir, path, path);
}

EXPORTED int statx(int folder, const char *path, int flags, unsigned mask, struct statx *status) noexcept
{
    return PASS(statx, path, folder, path, flags, mask, status);
}

EXPORTED int stat64(const char *path, struct stat64 *status) noexcept
{
    return PASS(stat64, path, path, status);
}

EXPORTED int lstat64(const char *path, struct stat64 *status) noexcept
{
    return PASS(lstat64, path, path, status);
}

EXPORTED int access(const char *path, int mode) noexcept
{
    return PASS(access, path, path, mode);
}

EXPORTED char *realpath(const char *path, char *resolved) noexcept
{
    return PASS(realpath, path, path, resolved);
}

EXPORTED ssize_t getxattr(const char *path, const char *name, void *value, size_t size) noexcept
{
    return PASS(getxattr, path, path, name, value, size);
}

EXPORTED int inotify_add_watch(int descriptor, const char *path, uint32_t mask) noexcept
{
    reach("inotify_add_watch", path);
    // syscall() returns -1 and sets errno as the real function does.
    return int(syscall(SYS_inotify_add_watch, descriptor, path, mask));
}
