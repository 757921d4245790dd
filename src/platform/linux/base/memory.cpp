#include "platform/memory.h"

#include <QDir>
#include <QFile>
#include <QStandardPaths>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <map>
#include <mutex>

#include <fcntl.h>
#include <linux/magic.h>
#include <malloc.h>
#include <sys/mman.h>
#include <sys/vfs.h>
#include <unistd.h>

void platform::preferHugePages(void *block, size_t size)
{
    if (!block || size < 2 * hugePage)
        return;
    const uintptr_t first = (uintptr_t(block) + hugePage - 1) & ~(hugePage - 1);
    const uintptr_t end = (uintptr_t(block) + size) & ~(hugePage - 1);
    madvise(reinterpret_cast<void *>(first), end - first, MADV_HUGEPAGE);
}

// The amount that has this name in the system's list, in bytes
static size_t readAmount(const char *list, const char *name)
{
    const char *line = std::strstr(list, name);
    return line ? size_t(std::strtoull(line + std::strlen(name), nullptr, 10)) << 10 : 0;
}

static size_t memoryLeft(double partOfSwap)
{
    char list[2048] = {};
    const int file = open("/proc/meminfo", O_RDONLY | O_CLOEXEC);
    const bool isKnown = file >= 0 && read(file, list, sizeof list - 1) > 0 && std::strstr(list, "MemAvailable:");
    if (file >= 0)
        close(file);
    if (!isKnown)
        return SIZE_MAX;
    return readAmount(list, "MemAvailable:") + size_t(partOfSwap * readAmount(list, "SwapFree:"));
}

static bool swapsToMemory()
{
    QFile list("/proc/swaps");
    return list.open(QIODevice::ReadOnly) && list.readAll().contains("/dev/zram");
}

// Smaller blocks aren't worth the question.
constexpr size_t leastToAsk = 8 << 20;

bool platform::hasRoomFor(size_t size)
{
    if (size < leastToAsk)
        return true;
    // A computer with 4 GB and a browser open has room only by what it can move to the disk. Compressed memory is none:
    // photos hardly shrink there, and many tabs would bring all to a halt.
    constexpr size_t forAllElse = 400 << 20;
    return size + forAllElse < memoryLeft(swapsToMemory() ? 0 : 0.5);
}

bool platform::canProvide(size_t size)
{
    return size < leastToAsk || size < memoryLeft(1);
}

namespace {

struct PixelFiles {
    std::mutex lock;
    std::map<void *, size_t> sizes;
};

} // namespace

static PixelFiles &pixelFiles()
{
    // Never destroyed: some pictures are freed after all else.
    static auto *files = new PixelFiles;
    return *files;
}

// A page that finds no room on the disk ends the program, so all of it is taken now. Btrfs may want more for a page
// that is written again, but pictures are written once. Servers and other systems don't keep what they promise, and a
// file that lies in memory itself would gain nothing.
static bool takeRoom(int file, size_t size)
{
    static const uint32_t reliable[] = { EXT4_SUPER_MAGIC, XFS_SUPER_MAGIC, BTRFS_SUPER_MAGIC, F2FS_SUPER_MAGIC };
    struct statfs disk;
    // The user's other files need room as well.
    if (fstatfs(file, &disk) || !std::count(std::begin(reliable), std::end(reliable), uint32_t(disk.f_type))
        || uint64_t(disk.f_bavail) * disk.f_bsize / 2 < size)
        return false;
    return fallocate(file, 0, 0, off_t(size)) == 0;
}

// Not in the temporary folder, which many systems keep in memory.
static void *mapNamelessFile(size_t size)
{
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation);
    QDir().mkpath(folder);
    const int file = open(QFile::encodeName(folder).constData(), O_RDWR | O_TMPFILE | O_CLOEXEC, 0600);
    if (file < 0)
        return nullptr;
    void *block = takeRoom(file, size) ? mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0) : MAP_FAILED;
    close(file);
    return block == MAP_FAILED ? nullptr : block;
}

void *platform::allocatePixels(size_t size)
{
    if (!hasRoomFor(size)) {
        if (void *pixels = mapNamelessFile(size)) {
            const std::lock_guard<std::mutex> guard(pixelFiles().lock);
            pixelFiles().sizes[pixels] = size;
            return pixels;
        }
    }
    void *pixels = std::calloc(size, 1);
    preferHugePages(pixels, size);
    return pixels;
}

void platform::freePixels(void *pixels)
{
    size_t sizeInFile = 0;
    {
        const std::lock_guard<std::mutex> guard(pixelFiles().lock);
        if (const auto found = pixelFiles().sizes.extract(pixels))
            sizeInFile = found.mapped();
    }
    if (sizeInFile)
        munmap(pixels, sizeInFile);
    else
        std::free(pixels);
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
