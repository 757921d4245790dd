// What the program asks of the system for its memory. Any thread.
#pragma once

#include <cstddef>

namespace platform {

constexpr size_t hugePage = 2 << 20;

// Asks for large pages behind a fresh block, which makes its first use several times cheaper.
// Does nothing for a small one.
void preferHugePages(void *block, size_t size);

// At first the allocator gives back each thumbnail's memory, to ask for it again at the next one. Loading thousands of
// them takes twice the time so. From now on it keeps a few.
void keepSomeFreeMemory();

// The allocator keeps what was freed between blocks that are in use. This gives the system its pages back.
void returnFreeMemory();

} // namespace platform
