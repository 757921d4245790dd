/*
 * Prints formatted text to stdout once openDebugConsole() has set an atomic flag, and flushes each
 * text so that it shows at once.
 */
#include "platform/trace.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>

static std::atomic<bool> tracing{ false };

bool platform::openDebugConsole()
{
    tracing = true;
    return true;
}

bool platform::isTracing()
{
    return tracing.load(std::memory_order_relaxed);
}

void platform::trace(const char *format, ...)
{
    if (!isTracing())
        return;
    va_list arguments;
    va_start(arguments, format);
    vprintf(format, arguments);
    va_end(arguments);
    fflush(stdout);
}
