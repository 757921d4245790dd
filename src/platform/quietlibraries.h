// Some codec libraries complain about damaged files on standard error and have no switch for it.
#pragma once

namespace platform {

// While one lives, on any thread, what the process prints to C's `stderr` goes through trace()
// instead: a library's own worker threads print too.
class QuietLibraries {
public:
    QuietLibraries();
    ~QuietLibraries();
    QuietLibraries(const QuietLibraries &) = delete;
    QuietLibraries &operator=(const QuietLibraries &) = delete;
};

} // namespace platform
