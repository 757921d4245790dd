// Reads the run-length codes whose runs may go on from one line into the next.
#pragma once

#include "libzov/core/zovcodec.h"

#include <algorithm>

// `ReadRun` takes the next run from the file: it sets the byte and answers how often it stands,
// or a negative number at the end of the file.
template <int (*ReadRun)(FILE *file, uint8_t *value)>
class ZovByteRunReader {
public:
    explicit ZovByteRunReader(ZOV_STREAM *stream)
        : file(stream->file)
    {
    }

    int read(uint8_t *target, int size)
    {
        while (size > 0) {
            if (left == 0 && (left = ReadRun(file, &value)) < 0)
                return ZOV_READ_ERROR;
            const int count = std::min(left, size);
            target = std::fill_n(target, count, value);
            left -= count;
            size -= count;
        }
        return ZOV_OK;
    }

private:
    FILE *const file;
    int left = 0;
    uint8_t value = 0;
};
