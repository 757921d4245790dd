// Structured storage: the files inside a file that office, CAD and album programs write.
#pragma once

#include "libzov/core/zovcodec.h"

#include <string>
#include <string_view>
#include <vector>

inline constexpr std::string_view ZOV_COMPOUND_FILE_MARK = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1";

struct ZovCompoundEntry {
    std::string name; // characters beyond Latin-1 become "?"
    uint32_t firstSector;
    uint64_t size;
};

class ZovCompoundFile {
public:
    // A status. The stream is used until the last read.
    int open(ZOV_STREAM *source);
    const std::vector<ZovCompoundEntry> &entries() const { return streams; }
    int read(const ZovCompoundEntry &entry, ZovBuffer *data);

private:
    bool readSector(uint32_t sector, uint8_t *target);
    int readChain(uint32_t sector, uint64_t size, ZovBuffer *data);
    int readTable(uint32_t sector, std::vector<uint32_t> *table);
    int readAllocation(ByteReader header);
    int readDirectory(uint32_t sector);

    ZOV_STREAM *stream = nullptr;
    uint32_t sectorSize = 512, smallSectorSize = 64, smallLimit = 4096;
    std::vector<uint32_t> next, nextSmall;
    std::vector<ZovCompoundEntry> streams;
    ZovBuffer smallSectors;
};
