/*
 * Cuts a large job into tasks and runs them on short-lived threads, which are joined before the
 * call returns. zovParallelRows() asks zovThreadsFor() how many threads pay off and passes bands
 * of rows to zovParallelTasks(). The switch and the stop flag belong to each thread, so workers
 * are handed the caller's flag and run their tasks with further splitting turned off.
 */
#include "libzov/core/parallel.h"

#include "libzov/core/zovsystem.h"

#include <QThread>

#include <algorithm>
#include <atomic>
#include <exception>
#include <thread>
#include <utility>
#include <vector>

// Starting a thread costs about as much as a tenth of this.
constexpr int64_t workPerThread = 400000;
constexpr int maxThreads = 32;
// More bands than threads, so that a core that is busy elsewhere holds nobody up.
constexpr int bandsPerThread = 4;

static thread_local bool parallelEnabled = true;
static thread_local const std::atomic<bool> *stopFlag = nullptr;

bool zovSetParallel(bool enabled)
{
    return std::exchange(parallelEnabled, enabled);
}

const std::atomic<bool> *zovSetStopFlag(const std::atomic<bool> *flag)
{
    return std::exchange(stopFlag, flag);
}

void zovThrowIfStopped()
{
    if (stopFlag && *stopFlag)
        throw ZovStopped();
}

// Work of 1,000,000 gives two threads; anything below 800,000 stays on the caller's.
int zovThreadsFor(int64_t work)
{
    if (!parallelEnabled || work < 2 * workPerThread)
        return 1;
    static const int cores = std::clamp(QThread::idealThreadCount(), 1, maxThreads);
    return int(std::min<int64_t>(work / workPerThread, cores));
}

void zovParallelTasks(int count, int threads, const std::function<void(int)> &task)
{
    threads = std::min(threads, count);
    if (threads <= 1 || !parallelEnabled) {
        for (int index = 0; index < count; ++index)
            task(index);
        return;
    }

    // Starts at 1 because the caller takes task 0 itself.
    std::atomic<int> next = 1;
    std::atomic<bool> failed = false;
    std::exception_ptr failure;
    const auto workFrom = [&, flag = stopFlag](int index) {
        const bool before = zovSetParallel(false);
        zovSetStopFlag(flag);
        try {
            for (; index < count && !failed; index = next++)
                task(index);
        } catch (...) {
            // Only the first thread to fail stores its exception, and it is read after all have
            // been joined.
            if (!failed.exchange(true))
                failure = std::current_exception();
        }
        zovSetParallel(before);
    };

    std::vector<std::thread> workers;
    try {
        while (int(workers.size()) < threads - 1)
            workers.emplace_back([&] { workFrom(next++); });
    } catch (const std::exception &) {
        // The threads that did start share the work.
    }
    workFrom(0);
    for (std::thread &worker : workers)
        worker.join();
    if (failure)
        std::rethrow_exception(failure);
}

void zovParallelRows(int rows, int64_t workPerRow, const std::function<void(int, int)> &band)
{
    if (rows <= 0)
        return;
    const int threads = zovThreadsFor(rows * workPerRow);
    const int bands = threads > 1 ? std::min(rows, threads * bandsPerThread) : 1;
    // Twenty rows on two threads make eight bands: 0 to 2, 2 to 5, 5 to 7 and so on, without gap
    // or overlap. The 64-bit product cannot overflow.
    zovParallelTasks(bands, threads,
        [&](int index) { band(int(int64_t(rows) * index / bands), int(int64_t(rows) * (index + 1) / bands)); });
}
