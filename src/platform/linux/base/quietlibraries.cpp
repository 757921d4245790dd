/*
 * Sends what libraries print to stderr into platform::trace() for as long as at least one
 * QuietLibraries object lives, with a count under one mutex so that the first object swaps the
 * variable and the last puts it back.
 */
#include "platform/quietlibraries.h"

#include "platform/trace.h"

#include <cstdio>
#include <mutex>
#include <utility>

static std::mutex lock;
static int users = 0;
static FILE *realError = nullptr;

static FILE *openTraceStream()
{
    cookie_io_functions_t functions = {};
    // Claims the whole size even when trace() drops the text, so stdio sees no failed write.
    functions.write = [](void *, const char *text, size_t size) {
        platform::trace("%.*s", int(size), text);
        return ssize_t(size);
    };
    FILE *stream = fopencookie(nullptr, "w", functions);
    if (stream)
        setvbuf(stream, nullptr, _IONBF, 0);
    return stream;
}

// Only the variable changes. The descriptor stays, for child processes and for reports of a crash.
platform::QuietLibraries::QuietLibraries()
{
    static FILE *const traceStream = openTraceStream();
    const std::lock_guard locked(lock);
    // Without a trace stream, stderr is exchanged for itself and stays.
    if (users++ == 0)
        realError = std::exchange(stderr, traceStream ? traceStream : stderr);
}

platform::QuietLibraries::~QuietLibraries()
{
    const std::lock_guard locked(lock);
    if (--users == 0)
        stderr = realError;
}
