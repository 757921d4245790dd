// Preloaded into the program, to kill it at an exact step of its work on files. The steps are the calls
// that give or take a name or wait for the disk; between them nothing changes that a user could see.
//
// KILL_SWITCH names a file. While that holds "3 /photos/", the program is killed before its third step
// on a path that contains "/photos/".
#include <atomic>
#include <climits>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <dlfcn.h>
#include <unistd.h>

static void step(const char *path)
{
    static std::atomic<int> stepsTaken;
    const char *switchPath = getenv("KILL_SWITCH");
    FILE *order = switchPath ? fopen(switchPath, "re") : nullptr;
    if (!order)
        return;
    int fatalStep;
    char part[256];
    if (fscanf(order, "%d %255s", &fatalStep, part) == 2 && strstr(path, part) && ++stepsTaken == fatalStep)
        kill(getpid(), SIGKILL);
    fclose(order);
}

static void step(int descriptor)
{
    char link[32], path[PATH_MAX] = {};
    snprintf(link, sizeof link, "/proc/self/fd/%d", descriptor);
    if (readlink(link, path, sizeof path - 1) > 0)
        step(path);
}

#define STEP(name, subject, ...)                                                                                       \
    (step(subject), reinterpret_cast<decltype(&name)>(dlsym(RTLD_NEXT, #name))(__VA_ARGS__))
#define EXPORTED extern "C" __attribute__((visibility("default")))

EXPORTED int fsync(int file)
{
    return STEP(fsync, file, file);
}

EXPORTED int fdatasync(int file)
{
    return STEP(fdatasync, file, file);
}

EXPORTED int link(const char *from, const char *to) noexcept
{
    return STEP(link, to, from, to);
}

EXPORTED int linkat(int fromFolder, const char *from, int toFolder, const char *to, int flags) noexcept
{
    return STEP(linkat, to, fromFolder, from, toFolder, to, flags);
}

EXPORTED int rename(const char *from, const char *to) noexcept
{
    return STEP(rename, to, from, to);
}

EXPORTED int unlink(const char *path) noexcept
{
    return STEP(unlink, path, path);
}
