// The signal handler only wakes a waiting thread and sleeps until that has done the work.
#include "platform/crash.h"

#include "platform/linux/base/minidump.h"

#include <QFile>
#include <QUuid>

#include <atomic>
#include <dlfcn.h>
#include <memory>
#include <pthread.h>
#include <semaphore.h>
#include <spawn.h>
#include <unistd.h>
#include <vector>

namespace {

struct CrashHandler {
    QString folder, id;
    QByteArray dumpPath;
    platform::DumpCallback callback;
    void *context;
    sem_t crashed, reported;
    std::atomic_flag busy = ATOMIC_FLAG_INIT;
    platform::CrashState state;
};

// Never freed: a crash may come as late as the destructors of statics.
CrashHandler *handler = nullptr;

void waitFor(sem_t *event)
{
    while (sem_wait(event) != 0) {}
}

void *reportCrash(void *)
{
    waitFor(&handler->crashed);
    const bool written = platform::writeMinidump(handler->dumpPath.constData(), handler->state);
    handler->callback(handler->folder, handler->id, handler->context, written);
    sem_post(&handler->reported);
    return nullptr;
}

void onFatalSignal(int number, siginfo_t *info, void *context)
{
    // Only the first crash is reported, and its thread ends the process.
    while (handler->busy.test_and_set())
        pause();
    // The report hangs if it needs a lock that this thread holds.
    signal(SIGALRM, SIG_DFL);
    alarm(30);
    handler->state = { gettid(), info, static_cast<const ucontext_t *>(context) };
    sem_post(&handler->crashed);
    waitFor(&handler->reported);
    signal(number, SIG_DFL);
    raise(number);
}

bool isSanitized()
{
#ifdef __SANITIZE_ADDRESS__
    return true;
#else
    return false;
#endif
}

// An overflow leaves no room on the thread's own stack for the signal handler.
class SpareStack {
public:
    SpareStack()
    {
        const stack_t stack = { memory.get(), 0, size };
        sigaltstack(&stack, nullptr);
    }
    ~SpareStack()
    {
        const stack_t none = { nullptr, SS_DISABLE, 0 };
        sigaltstack(&none, nullptr);
    }

private:
    static constexpr size_t size = 64 * 1024;
    const std::unique_ptr<char[]> memory{ new char[size] };
};

struct ThreadStart {
    void *(*routine)(void *);
    void *argument;
};

void *runWithSpareStack(void *start)
{
    const SpareStack stack;
    const ThreadStart thread = *std::unique_ptr<ThreadStart>(static_cast<ThreadStart *>(start));
    return thread.routine(thread.argument);
}

} // namespace

#ifndef __SANITIZE_ADDRESS__
// Takes the place of the system's function for the whole process: Qt and the codecs start threads, too.
extern "C" __attribute__((visibility("default"))) int pthread_create(
    pthread_t *thread, const pthread_attr_t *attributes, void *(*routine)(void *), void *argument) noexcept
{
    static const auto create = reinterpret_cast<decltype(&pthread_create)>(dlsym(RTLD_NEXT, "pthread_create"));
    auto *start = new (std::nothrow) ThreadStart{ routine, argument };
    if (!start)
        return EAGAIN;
    const int error = create(thread, attributes, runWithSpareStack, start);
    if (error)
        delete start;
    return error;
}
#endif

bool platform::installCrashHandler(const QString &folder, DumpCallback callback, void *context)
{
    // The sanitizer's own report says more.
    if (handler || isSanitized())
        return false;
    handler = new CrashHandler;
    handler->folder = folder;
    handler->id = QUuid::createUuid().toString(QUuid::WithoutBraces);
    handler->dumpPath = QFile::encodeName(folder + '/' + handler->id + ".dmp");
    handler->callback = callback;
    handler->context = context;
    sem_init(&handler->crashed, 0, 0);
    sem_init(&handler->reported, 0, 0);
    pthread_t reporter;
    if (pthread_create(&reporter, nullptr, reportCrash, nullptr) != 0)
        return false;
    pthread_detach(reporter);

    static const auto *const ownStack = new SpareStack; // of the main thread
    Q_UNUSED(ownStack)

    struct sigaction action = {};
    action.sa_sigaction = onFatalSignal;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    for (int number : { SIGSEGV, SIGBUS, SIGILL, SIGFPE, SIGABRT })
        sigaction(number, &action, nullptr);
    return true;
}

bool platform::startAfterCrash(const QString &program, const QStringList &arguments)
{
    QByteArrayList words;
    for (const QString &word : QStringList(program) + arguments)
        words.append(QFile::encodeName(word));
    std::vector<char *> pointers;
    for (QByteArray &word : words)
        pointers.push_back(word.data());
    pointers.push_back(nullptr);

    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
    pid_t child;
    const int error = posix_spawn(&child, pointers[0], nullptr, &attributes, pointers.data(), environ);
    posix_spawnattr_destroy(&attributes);
    return error == 0;
}
