// Writes the state of a crashed thread of this process in the minidump format.
#pragma once

#include <csignal>
#include <ucontext.h>

namespace platform {

struct CrashState {
    pid_t threadId;
    const siginfo_t *signal;
    const ucontext_t *context;
};

// Allocates nothing and takes no lock. The file must not exist; only its owner may read it.
bool writeMinidump(const char *path, const CrashState &crash);

} // namespace platform
