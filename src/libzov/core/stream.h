// Files and blocks of memory as readers and writers see them.
#pragma once

#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <memory>

class ZovFileReplacement;

struct ZOV_SOURCE {
    const char *path;                // the final name
    ZovFileReplacement *replacement; // during a save: where the bytes really go
};

struct ZOV_STREAM {
    FILE *file;
    int64_t size;         // when it was opened
    const char *path;     // empty for memory
    bool borrowed;        // the file is not closed with the stream
    const char *tempPath; // during a save: the file that is being written; else null
};

enum ZovStreamMode : int {
    ZOV_STREAM_READ = 17, // an empty file does not open
    ZOV_STREAM_WRITE = 18,
    ZOV_STREAM_UPDATE = 19,
    ZOV_STREAM_CREATE_UPDATE = 27
};

ZOV_STREAM *zovOpenStream(ZOV_SOURCE *source, int mode);
// For reading. The bytes must outlive the stream.
ZOV_STREAM *zovOpenMemoryStream(const void *data, size_t size);
// The file beside the stream's that has this extension (without dot), whatever its case.
ZOV_STREAM *zovOpenCompanionStream(const ZOV_STREAM *stream, const char *extension);
// ZOV_WRITE_ERROR when a write has failed. A save notices that by itself too.
int zovCloseStream(ZOV_STREAM *stream);

struct ZovStreamCloser {
    void operator()(ZOV_STREAM *stream) const { zovCloseStream(stream); }
};
using ZovStreamPtr = std::unique_ptr<ZOV_STREAM, ZovStreamCloser>;

ZovStreamPtr zovOpenFileForReading(const char *path);

// Bytes from malloc, which unlike a vector's are not cleared first.
class ZovBuffer {
public:
    // Drops what it held; false when memory runs out.
    bool allocate(uint64_t size);
    uint8_t *data() const { return bytes; }
    size_t size() const { return length; }

private:
    struct Free {
        void operator()(void *block) const { std::free(block); }
    };
    std::unique_ptr<void, Free> memory;
    uint8_t *bytes = nullptr; // in that memory
    size_t length = 0;
};

size_t zovRead(void *buffer, size_t size, size_t count, ZOV_STREAM *stream);
// These two answer a status. A size that the stream does not hold takes no memory.
int zovReadBlock(ZOV_STREAM *stream, uint64_t size, ZovBuffer *block);
int zovReadRest(ZOV_STREAM *stream, ZovBuffer *block);
// True when all bytes went out.
bool zovWrite(const void *data, size_t size, ZOV_STREAM *stream);
bool zovSkip(ZOV_STREAM *stream, int64_t count);
bool zovSeek(ZOV_STREAM *stream, int64_t offset);
int64_t zovTell(ZOV_STREAM *stream);
int64_t zovBytesLeft(ZOV_STREAM *stream);

// Missing bytes read as zeros.
uint16_t zovReadWordLE(ZOV_STREAM *stream);
uint16_t zovReadWordBE(ZOV_STREAM *stream);
uint32_t zovReadLongLE(ZOV_STREAM *stream);
uint32_t zovReadLongBE(ZOV_STREAM *stream);
uint64_t zovReadQword(ZOV_STREAM *stream);
// Answers a status.
int zovReadFloatLE(ZOV_STREAM *stream, float *value);

// Up to and with a line feed, or up to an unprintable character; null below two characters.
char *zovReadLine(char *buffer, int length, ZOV_STREAM *stream);
// These two skip blanks first, and answer 1 while not at the end of the file.
int zovReadDecimal(ZOV_STREAM *stream, int *value);
int zovReadToken(ZOV_STREAM *stream, char *buffer, int length, int delimiter);

void zovWriteWordLE(uint16_t value, ZOV_STREAM *stream);
void zovWriteWordBE(uint16_t value, ZOV_STREAM *stream);
void zovWriteLongLE(uint32_t value, ZOV_STREAM *stream);
void zovWriteLongBE(uint32_t value, ZOV_STREAM *stream);
int zovWriteFloatBE(float value, ZOV_STREAM *stream);
void zovWriteString(ZOV_STREAM *stream, const char *text);
void zovPrintf(ZOV_STREAM *stream, const char *format, ...) __attribute__((format(printf, 2, 3)));
