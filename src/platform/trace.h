// Diagnostic lines. A normal run prints nothing. Any thread.
#pragma once

namespace platform {

// Switches trace() on.
bool openDebugConsole();

// For callers whose line is costly to put together.
bool isTracing();

[[gnu::format(printf, 1, 2)]] void trace(const char *format, ...);

} // namespace platform
