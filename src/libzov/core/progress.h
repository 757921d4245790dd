// Counts the lines of a piece of work that several threads share. The callback is heard only on
// the thread that made the counter; the others learn its answer.
#pragma once

#include "libzov/core/zovtypes.h"

#include <algorithm>
#include <atomic>
#include <thread>

class ZovProgress {
public:
    ZovProgress(ZOV_PROGRESS callback, void *data)
        : callback(callback)
        , data(data)
    {
    }

    void start(int lines)
    {
        total = lines;
        done = 0;
        nextReport = 0;
    }

    // ZOV_ABORTED from the first stop on. With 0 lines the callback is always asked.
    int advance(int lines)
    {
        if (!callback)
            return ZOV_OK;
        const int64_t now = done += lines;
        if (!stopped && std::this_thread::get_id() == owner && (!lines || now >= nextReport)) {
            nextReport = std::min<int64_t>(now + 16, total);
            stopped = callback(int(std::min<int64_t>(now, total)), total, data) != 0;
        }
        return status();
    }

    int status() const { return stopped ? ZOV_ABORTED : ZOV_OK; }

private:
    const ZOV_PROGRESS callback;
    void *const data;
    const std::thread::id owner = std::this_thread::get_id();
    int total = 1;
    int64_t nextReport = 0;
    std::atomic<int64_t> done = 0;
    std::atomic<bool> stopped = false;
};
