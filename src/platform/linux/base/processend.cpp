#include "platform/processend.h"

#include <QSocketNotifier>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <sys/eventfd.h>
#include <unistd.h>

using platform::ProcessEnd;

constexpr unsigned timeLimitSeconds = 10;

static ProcessEnd *current = nullptr;
static int requestEvent = -1;
static std::atomic<int> requestSignal = 0;

// A signal that we were started to ignore (nohup) stays ignored.
static void handleUnlessIgnored(int number, void (*handler)(int))
{
    if (signal(number, handler) == SIG_IGN)
        signal(number, SIG_IGN);
}

static void onTimeUp(int)
{
    static const char text[] = "Ending without waiting any longer for unfinished work.\n";
    [[maybe_unused]] const ssize_t written = write(STDERR_FILENO, text, sizeof text - 1);
    _exit(EXIT_FAILURE);
}

static void onRequest(int number)
{
    const int error = errno;
    requestSignal = number;
    ProcessEnd::startTimeLimit();
    eventfd_write(requestEvent, 1);
    errno = error;
}

// Qt and Xlib answer a broken connection with exit(). That would destroy the statics of all libraries
// under the running workers, and wait for some of them. The calling thread's own objects go first.
struct ProcessEnd::ExitTrap {
    ~ExitTrap()
    {
        if (!current)
            return;
        startTimeLimit();
        if (current->watcher)
            current->onDisplayLost();
        fflush(stdout);
        _exit(EXIT_FAILURE);
    }
};

ProcessEnd::ProcessEnd()
{
    thread_local ExitTrap trap;
    current = this;
    // A write may be what finds the display gone. Not SIG_IGN, which the programs we start would inherit.
    handleUnlessIgnored(SIGPIPE, [](int) {});
}

ProcessEnd::~ProcessEnd()
{
    current = nullptr;
    if (const int number = requestSignal) {
        fflush(stdout);
        signal(number, SIG_DFL);
        raise(number);
    }
}

void ProcessEnd::watch(
    QObject *receiver, const std::function<void()> &requested, const std::function<void()> &displayLost)
{
    watcher = receiver;
    onDisplayLost = displayLost;
    requestEvent = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    if (requestEvent < 0)
        return;
    auto *notifier = new QSocketNotifier(requestEvent, QSocketNotifier::Read, receiver);
    QObject::connect(notifier, &QSocketNotifier::activated, receiver, [notifier, requested] {
        notifier->setEnabled(false);
        requested();
    });
    for (int number : { SIGTERM, SIGINT, SIGHUP })
        handleUnlessIgnored(number, onRequest);
}

bool ProcessEnd::isRequested()
{
    return requestSignal;
}

void ProcessEnd::startTimeLimit()
{
    static std::atomic_flag started = ATOMIC_FLAG_INIT;
    if (started.test_and_set())
        return;
    signal(SIGALRM, onTimeUp);
    alarm(timeLimitSeconds);
}
