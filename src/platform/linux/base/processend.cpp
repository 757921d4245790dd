#include "platform/processend.h"

#include <QPointer>
#include <QSocketNotifier>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <pthread.h>
#include <sys/eventfd.h>
#include <thread>
#include <unistd.h>

using platform::ProcessEnd;

constexpr unsigned timeLimitSeconds = 10;

static std::atomic<bool> isWatching = false;
static const pid_t ownId = getpid();
static const std::thread::id mainThread = std::this_thread::get_id();
static QPointer<QObject> watcher;
static std::function<void()> onDisplayLost;
static int requestEvent = -1, lossEvent = -1;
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
    _Exit(EXIT_FAILURE);
}

static void onRequest(int number)
{
    const int error = errno;
    requestSignal = number;
    ProcessEnd::startTimeLimit();
    eventfd_write(requestEvent, 1);
    errno = error;
}

[[noreturn]] static void endWithoutDisplay()
{
    static bool ending = false;
    ProcessEnd::startTimeLimit();
    if (!std::exchange(ending, true) && watcher)
        onDisplayLost();
    fflush(stdout);
    _Exit(EXIT_FAILURE);
}

namespace {

// Qt and Xlib answer a broken connection to an X server with exit(). That would destroy the statics of all libraries
// under the running workers, and wait for some of them. The calling thread's own objects go first.
struct ExitTrap {
    ~ExitTrap()
    {
        if (isWatching)
            endWithoutDisplay();
    }
};

} // namespace

// When a Wayland desktop has gone, Qt leaves by this, in whichever thread meets that first. So it takes the place of
// the system's function for the whole process.
extern "C" __attribute__((visibility("default"))) void _exit(int code)
{
    if (!isWatching || lossEvent < 0 || getpid() != ownId) // also in a program that is just being started
        _Exit(code);
    if (std::this_thread::get_id() == mainThread)
        endWithoutDisplay();
    ProcessEnd::startTimeLimit();
    eventfd_write(lossEvent, 1);
    // The main thread may be past that, and wait for this one.
    pthread_exit(nullptr);
}

ProcessEnd::ProcessEnd()
{
    thread_local ExitTrap trap;
    isWatching = true;
    // A write may be what finds the display gone. Not SIG_IGN, which the programs we start would inherit.
    handleUnlessIgnored(SIGPIPE, [](int) {});
}

ProcessEnd::~ProcessEnd()
{
    isWatching = false;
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
    lossEvent = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    if (requestEvent < 0 || lossEvent < 0)
        return;
    const auto callOnce = [receiver](int event, const std::function<void()> &function) {
        auto *notifier = new QSocketNotifier(event, QSocketNotifier::Read, receiver);
        QObject::connect(notifier, &QSocketNotifier::activated, receiver, [notifier, function] {
            notifier->setEnabled(false);
            function();
        });
    };
    callOnce(requestEvent, requested);
    callOnce(lossEvent, endWithoutDisplay);
    for (int number : { SIGTERM, SIGINT, SIGHUP })
        handleUnlessIgnored(number, onRequest);
}

void ProcessEnd::request()
{
    raise(SIGTERM);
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
