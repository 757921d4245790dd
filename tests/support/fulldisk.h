// For as long as it lives no file of this process can grow beyond a few bytes, as on a full disk.
#pragma once

#include <csignal>
#include <sys/resource.h>

namespace testing {

class FullDisk {
public:
    explicit FullDisk(rlim_t largestFile = 40)
    {
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &before);
        const rlimit full = { largestFile, before.rlim_max };
        setrlimit(RLIMIT_FSIZE, &full);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before); }
    FullDisk(const FullDisk &) = delete;
    FullDisk &operator=(const FullDisk &) = delete;

private:
    rlimit before;
};

} // namespace testing
