// For libraries that crash or loop on damaged input: their work is done in a copy of this process.
#pragma once

#include <cstddef>
#include <functional>

namespace platform {

// Zeroed memory that the copy shares with us. What it leaves there is as little to be trusted as its input.
class SharedBlock {
public:
    explicit SharedBlock(size_t size);
    ~SharedBlock();
    SharedBlock(const SharedBlock &) = delete;
    SharedBlock &operator=(const SharedBlock &) = delete;

    // Null when memory has run out.
    void *data() const { return memory; }

private:
    void *memory;
    size_t length;
};

// The answer of `work`; false when it crashed, used up its seconds of processor time, or was `stopped`.
// The copy has no other threads, so `work` may take memory but no lock and must leave open files alone.
// Should it get stuck on a library's lock all the same, it is begun anew, with the shared block as it was left.
bool runIsolated(const std::function<bool()> &work, int seconds, const std::function<bool()> &stopped);

} // namespace platform
