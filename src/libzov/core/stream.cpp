/*
 * Wraps files, replacement outputs and memory in a ZOV_STREAM around a C FILE, and does the
 * reading, writing and seeking through it. The ways of opening all end in makeStream, which notes
 * the size at that moment; zovBytesLeft counts against this size, and zovReadBlock refuses larger
 * requests before it allocates. A borrowed FILE belongs to the replacement, so closing its stream
 * only flushes it. The stream's memory also holds the buffer of a FILE it owns, hence nothing may
 * use either after zovCloseStream.
 */
#include "libzov/core/stream.h"

#include "libzov/core/filereplacement.h"
#include "libzov/core/zov.h"
#include "platform/memory.h"

#include <algorithm>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

// Each text mode is its binary mode plus this, and no different here.
constexpr int textModeOffset = 16;

// Enough for the head of most photos. The C library would take less, after asking the system for it.
constexpr size_t bufferSize = 16384;

// The file's buffer and the stream's copy of the path lie behind it, in the same block.
static ZOV_STREAM *makeStream(FILE *file, int64_t size, const char *path, bool borrowed)
{
    const size_t pathSize = std::strlen(path) + 1;
    auto *stream = file ? static_cast<ZOV_STREAM *>(std::malloc(sizeof(ZOV_STREAM) + bufferSize + pathSize)) : nullptr;
    if (!stream) {
        // An owned file is taken over even on failure, so callers have nothing to close. A null
        // file simply gives a null stream.
        if (file && !borrowed)
            std::fclose(file);
        return nullptr;
    }
    char *buffer = reinterpret_cast<char *>(stream + 1);
    // The buffer has to be set before the first read or write. A borrowed file outlives the stream
    // and must not be left with a buffer that is freed along with it.
    if (!borrowed)
        std::setvbuf(file, buffer, _IOFBF, bufferSize);
    const auto *copy = static_cast<char *>(std::memcpy(buffer + bufferSize, path, pathSize));
    *stream = { file, size, copy, borrowed, nullptr };
    return stream;
}

static ZOV_STREAM *openFile(const char *path, int mode)
{
    const bool creates = mode == ZOV_STREAM_WRITE || mode == ZOV_STREAM_CREATE_UPDATE;
    const int access = mode == ZOV_STREAM_READ ? O_RDONLY : creates ? O_RDWR | O_CREAT | O_TRUNC : O_RDWR;
    // Without O_NONBLOCK a named pipe called photo.jpg would hold the thread for ever.
    const int descriptor = open(path, access | O_CLOEXEC | O_NONBLOCK, 0666);
    if (descriptor < 0)
        return nullptr;
    struct stat status;
    FILE *file = nullptr;
    // The check asks the open descriptor, not the path, so it concerns the very file that will be
    // read. An empty file is refused for reading only, as a newly created one has size 0. "r+b"
    // serves every writing mode, since open has already done the truncating.
    if (fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode) && (status.st_size > 0 || mode != ZOV_STREAM_READ))
        file = fdopen(descriptor, mode == ZOV_STREAM_READ ? "rb" : "r+b");
    if (!file) {
        // fdopen takes over the descriptor only when it succeeds.
        close(descriptor);
        return nullptr;
    }
    return makeStream(file, status.st_size, path, false);
}

static ZOV_STREAM *openReplacement(const ZOV_SOURCE &source, int mode)
{
    ZovFileReplacement &output = *source.replacement;
    // Has to be asked before open() is called below. A replacement that was open already may hold
    // what an earlier stream wrote, and the modes that create a file must begin empty.
    const bool startsOver = output.isOpen() && (mode == ZOV_STREAM_WRITE || mode == ZOV_STREAM_CREATE_UPDATE);
    // Going to the end writes out what is still buffered, before any truncation, and lets ftello
    // below give the size.
    if (output.open() || fseeko(output.file(), 0, SEEK_END) != 0)
        return nullptr;
    if (startsOver && ftruncate(fileno(output.file()), 0) != 0)
        return nullptr;
    ZOV_STREAM *stream = makeStream(output.file(), startsOver ? 0 : ftello(output.file()), source.path, true);
    if (stream) {
        stream->tempPath = output.temporaryPath();
        // Truncating does not move the position, so without this step the next write would land at
        // the old end and leave a gap before it.
        zovSeek(stream, 0);
    }
    return stream;
}

ZOV_STREAM *zovOpenStream(ZOV_SOURCE *source, int mode)
{
    if (!source->path)
        return nullptr;
    if (mode > ZOV_STREAM_CREATE_UPDATE)
        mode -= textModeOffset;
    return source->replacement ? openReplacement(*source, mode) : openFile(source->path, mode);
}

ZovStreamPtr zovOpenFileForReading(const char *path)
{
    return ZovStreamPtr(path ? openFile(path, ZOV_STREAM_READ) : nullptr);
}

ZOV_STREAM *zovOpenMemoryStream(const void *data, size_t size)
{
    if (!data || !size)
        return nullptr;
    // The data are not copied and must outlive the stream. The cast is harmless because the mode
    // only reads. The empty path makes zovOpenCompanionStream answer null for such a stream.
    return makeStream(fmemopen(const_cast<void *>(data), size, "rb"), int64_t(size), "", false);
}

ZOV_STREAM *zovOpenCompanionStream(const ZOV_STREAM *stream, const char *extension)
{
    namespace fs = std::filesystem;
    if (!stream->path || !*stream->path)
        return nullptr;
    // Looks for the same name with another extension, first as spelled, then in any mix of cases,
    // so that asking for .hdr also finds PHOTO.HDR beside photo.img.
    const fs::path wanted = fs::path(stream->path).replace_extension(extension);
    if (ZOV_STREAM *exact = openFile(wanted.c_str(), ZOV_STREAM_READ))
        return exact;

    std::error_code error;
    const fs::path name = wanted.filename();
    // A bare file name has no parent path and means the current directory. Errors go into the
    // error code and end the search instead of throwing.
    fs::directory_iterator entry(wanted.has_parent_path() ? wanted.parent_path() : ".", error);
    for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
        if (zovStrICmp(entry->path().filename().c_str(), name.c_str()) == 0)
            return openFile(entry->path().c_str(), ZOV_STREAM_READ);
    }
    return nullptr;
}

int zovCloseStream(ZOV_STREAM *stream)
{
    if (!stream)
        return ZOV_OK;
    // An earlier failed write may not show in the result of the last flush, and the flag is gone
    // once the file is closed.
    const bool failedBefore = std::ferror(stream->file);
    const int result = stream->borrowed ? std::fflush(stream->file) : std::fclose(stream->file);
    // Only now, since fclose still writes from the buffer inside this block.
    std::free(stream);
    return failedBefore || result != 0 ? ZOV_WRITE_ERROR : ZOV_OK;
}

bool ZovBuffer::allocate(uint64_t size)
{
    constexpr uint64_t limit = uint64_t(8) << 30;
    // A large buffer gets room to begin and end with a large page. Its ends would else lie on hundreds of small ones.
    size_t space = std::clamp<uint64_t>(size, 1, limit);
    space += size < platform::hugePage ? 0 : 2 * platform::hugePage;
    memory.reset();
    if (size <= limit)
        memory.reset(std::malloc(space));
    void *first = memory.get();
    if (first && size >= platform::hugePage) {
        // Moves first up to a large page and takes the skipped bytes off space. The unmoved
        // pointer stays in memory, because that is the one to be freed.
        std::align(platform::hugePage, size, first, space);
        platform::preferHugePages(first, space);
    }
    bytes = static_cast<uint8_t *>(first);
    length = first ? size : 0;
    return first;
}

size_t zovRead(void *buffer, size_t size, size_t count, ZOV_STREAM *stream)
{
    return size && count ? std::fread(buffer, size, count, stream->file) : 0;
}

int zovReadBlock(ZOV_STREAM *stream, uint64_t size, ZovBuffer *block)
{
    // A damaged length fails here, before memory is taken for bytes that the stream does not have.
    if (size > uint64_t(zovBytesLeft(stream)))
        return ZOV_READ_ERROR;
    if (!block->allocate(size))
        return ZOV_NO_MEMORY;
    return zovRead(block->data(), 1, size, stream) == size ? ZOV_OK : ZOV_READ_ERROR;
}

int zovReadRest(ZOV_STREAM *stream, ZovBuffer *block)
{
    return zovReadBlock(stream, zovBytesLeft(stream), block);
}

bool zovWrite(const void *data, size_t size, ZOV_STREAM *stream)
{
    return !size || std::fwrite(data, 1, size, stream->file) == size;
}

bool zovSkip(ZOV_STREAM *stream, int64_t count)
{
    int64_t offset;
    // A sum that overflows becomes -1, which no seek accepts, so zovSeek goes to the end and
    // answers false.
    if (__builtin_add_overflow(zovTell(stream), count, &offset))
        offset = -1;
    return !count || zovSeek(stream, offset);
}

bool zovSeek(ZOV_STREAM *stream, int64_t offset)
{
    if (fseeko(stream->file, offset, SEEK_SET) == 0)
        return true;
    // Memory has no places beyond its end. What is read next must fail as it does in a file.
    fseeko(stream->file, 0, SEEK_END);
    return false;
}

int64_t zovTell(ZOV_STREAM *stream)
{
    return ftello(stream->file);
}

int64_t zovBytesLeft(ZOV_STREAM *stream)
{
    // Never negative, even after a seek past the end, because zovReadBlock compares it as an
    // unsigned number.
    return std::max<int64_t>(stream->size - zovTell(stream), 0);
}
