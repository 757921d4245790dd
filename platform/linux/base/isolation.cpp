/*
 * Runs work in a forked child, so that a crash there leaves the caller alive. The child reports
 * success as one byte in a pipe; the parent polls until a byte or the pipe's end arrives or
 * stopped() is true, then kills and reaps the child. A SharedBlock made before the fork carries
 * bulk results, as both processes see the same pages.
 */
#include "platform/isolation.h"

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <poll.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

platform::SharedBlock::SharedBlock(size_t size)
    : memory(mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0))
    , length(size)
{
    // The destructor tests for null, which MAP_FAILED is not.
    if (memory == MAP_FAILED)
        memory = nullptr;
}

platform::SharedBlock::~SharedBlock()
{
    if (memory)
        munmap(memory, length);
}

// A crash is expected here, so it is neither reported nor dumped. Success is a byte in the pipe.
[[noreturn]] static void becomeWorker(const std::function<bool()> &work, int seconds, int answer)
{
    for (const int fault : { SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT })
        std::signal(fault, [](int) { _exit(1); });
    const rlimit time = { rlim_t(seconds), rlim_t(seconds) };
    setrlimit(RLIMIT_CPU, &time);
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    dup2(answer, STDIN_FILENO);
    close_range(STDIN_FILENO + 1, ~0U, 0);
    try {
        _exit(!(work() && write(STDIN_FILENO, "", 1) == 1));
    } catch (...) {
        _exit(1);
    }
}

bool platform::runIsolated(const std::function<bool()> &work, int seconds, const std::function<bool()> &stopped)
{
    constexpr int pollMilliseconds = 50;
    int ends[2];
    if (pipe2(ends, O_CLOEXEC))
        return false;
    const pid_t worker = fork();
    if (worker == 0)
        becomeWorker(work, seconds, ends[1]);
    // While the parent held a write end too, the child's death would not end the pipe and wake
    // poll().
    close(ends[1]);

    bool succeeded = false;
    if (worker > 0) {
        pollfd answer = { ends[0], POLLIN, 0 };
        while (poll(&answer, 1, pollMilliseconds) < 1 && !stopped()) {}
        // A child that died without answering raises only POLLHUP.
        succeeded = answer.revents & POLLIN;
        kill(worker, SIGKILL);
        while (waitpid(worker, nullptr, 0) < 0 && errno == EINTR) {}
    }
    close(ends[0]);
    return succeeded;
}
