// Spreads the work on a large picture over the cores. Small pictures, and threads that called
// zovSetParallel(false), are served on the calling thread. The workers live for one call, so an
// idle program has none that could spin. The caller is always one of them, and an exception of
// any worker is thrown again there.
#pragma once

#include <atomic>
#include <cstdint>
#include <exception>
#include <functional>

// Compiles a function for newer processors too; the best version is picked when the program starts.
#ifdef __clang__ // only the fuzzer's build, which needs no speed here
#define ZOV_VECTORIZED
#else
#define ZOV_VECTORIZED __attribute__((target_clones("avx2", "default")))
#endif

// How many threads are worth starting for this much work, counted in pixels of a simple operation.
int zovThreadsFor(int64_t work);

// Soon after the flag turns true, an operation on pixels that this thread runs answers ZOV_ABORTED. What it
// was changing in place is left half done. Answers the flag before; null is none.
const std::atomic<bool> *zovSetStopFlag(const std::atomic<bool> *flag);
// Thrown where the flag is seen to be set; zovGuarded() makes a status of it.
struct ZovStopped : std::exception {};
void zovThrowIfStopped();

// Calls task(0) to task(count - 1), started in this order, on at most `threads` threads.
void zovParallelTasks(int count, int threads, const std::function<void(int index)> &task);

// Calls band(first, end) for bands that together cover the rows 0 to rows - 1. `workPerRow` is
// the width for a simple operation and a multiple of it for a costly one.
void zovParallelRows(int rows, int64_t workPerRow, const std::function<void(int first, int end)> &band);
