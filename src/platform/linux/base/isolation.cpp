#include "platform/isolation.h"

#include <cerrno>
#include <csignal>
#include <ctime>
#include <fcntl.h>
#include <fstream>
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

// The processor time of a process that sleeps; negative for one that runs, or is waiting for its turn or the disk.
static int64_t timeOfSleeper(pid_t process)
{
    std::string line;
    std::getline(std::ifstream("/proc/" + std::to_string(process) + "/stat"), line);
    const size_t endOfName = line.rfind(')');
    clockid_t clock;
    timespec used;
    if (endOfName == line.npos || line.compare(endOfName, 3, ") S") != 0 || clock_getcpuclockid(process, &clock)
        || clock_gettime(clock, &used))
        return -1;
    return int64_t(used.tv_sec) * 1'000'000'000 + used.tv_nsec;
}

namespace {

enum class Outcome { Succeeded, Failed, Stuck };

} // namespace

static Outcome awaitAnswer(pid_t worker, int pipe, const std::function<bool()> &stopped)
{
    constexpr int pollMilliseconds = 50, mostIdlePolls = 10;
    pollfd answer = { pipe, POLLIN, 0 };
    int64_t timeBefore = -1;
    for (int idlePolls = 0; poll(&answer, 1, pollMilliseconds) < 1 && !stopped();) {
        const int64_t time = timeOfSleeper(worker);
        idlePolls = time >= 0 && time == timeBefore ? idlePolls + 1 : 0;
        timeBefore = time;
        if (idlePolls == mostIdlePolls)
            return Outcome::Stuck;
    }
    return answer.revents & POLLIN ? Outcome::Succeeded : Outcome::Failed;
}

static Outcome runOnce(const std::function<bool()> &work, int seconds, const std::function<bool()> &stopped)
{
    int ends[2];
    if (pipe2(ends, O_CLOEXEC))
        return Outcome::Failed;
    const pid_t worker = fork();
    if (worker == 0)
        becomeWorker(work, seconds, ends[1]);
    close(ends[1]);

    Outcome outcome = Outcome::Failed;
    if (worker > 0) {
        outcome = awaitAnswer(worker, ends[0], stopped);
        kill(worker, SIGKILL);
        while (waitpid(worker, nullptr, 0) < 0 && errno == EINTR) {}
    }
    close(ends[0]);
    return outcome;
}

// A lock that another thread held at the fork stays locked in the copy, and whoever waits for it uses no
// processor time. The next copy will hardly be as unlucky.
bool platform::runIsolated(const std::function<bool()> &work, int seconds, const std::function<bool()> &stopped)
{
    constexpr int mostAttempts = 8;
    Outcome outcome = Outcome::Stuck;
    for (int attempt = 0; attempt < mostAttempts && outcome == Outcome::Stuck; ++attempt)
        outcome = runOnce(work, seconds, stopped);
    return outcome == Outcome::Succeeded;
}
