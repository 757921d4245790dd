#include "platform/memory.h"

#include <cstdint>
#include <cstdlib>
#include <malloc.h>
#include <sys/mman.h>

void platform::preferHugePages(void *block, size_t size)
{
    if (!block || size < 2 * hugePage)
        return;
    const uintptr_t first = (uintptr_t(block) + hugePage - 1) & ~(hugePage - 1);
    const uintptr_t end = (uintptr_t(block) + size) & ~(hugePage - 1);
    madvise(reinterpret_cast<void *>(first), end - first, MADV_HUGEPAGE);
}

void platform::keepSomeFreeMemory()
{
    // The C library learns its limits from the largest block that was freed. Larger blocks keep pages of their own,
    // which makes big pictures quicker.
    void *volatile block = malloc(1 << 18);
    free(block);
}

void platform::returnFreeMemory()
{
    malloc_trim(0);
}
