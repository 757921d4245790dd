// What the program asks of the system for its memory. Any thread.
#pragma once

#include <cstddef>

namespace platform {

constexpr size_t hugePage = 2 << 20;

// Asks for large pages behind a fresh block, which makes its first use several times cheaper.
// Does nothing for a small one.
void preferHugePages(void *block, size_t size);

// Whether a block of this size leaves enough memory for all else. The system promises any amount, and ends the program
// once that is used. Yes, where the system doesn't tell.
bool hasRoomFor(size_t size);

// Whether the system can provide that much at all, also by moving other memory to the disk. For libraries that take it
// for themselves. Yes, where the system doesn't tell, and for small blocks.
bool canProvide(size_t size);

// Zeroed memory for a picture; null when there is none. Where there is no room, it is a file without a name, of which
// the system keeps in memory what it can.
void *allocatePixels(size_t size);
// Also takes what came from malloc().
void freePixels(void *pixels);

// At first the allocator gives back each thumbnail's memory, to ask for it again at the next one. Loading thousands of
// them takes twice the time so. From now on it keeps a few.
void keepSomeFreeMemory();

// The allocator keeps what was freed between blocks that are in use. This gives the system its pages back.
void returnFreeMemory();

} // namespace platform
