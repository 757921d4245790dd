/*
 * Reads named streams out of a container whose data lies in chains of sectors. Opening loads the
 * table of followers first, because the directory, the small sectors and their own table are all
 * reached through it. Reading an entry then follows either the regular chain on disk or a chain of
 * small sectors held in memory, depending on its size. The tables are only appended to, so one
 * object serves one open.
 */
#include "libzov/formats/common/compoundfile.h"

#include <algorithm>

// Larger numbers do not name a sector. They mark the end of a chain or an unused place.
static constexpr uint32_t lastRegularSector = 0xFFFFFFFA;

int ZovCompoundFile::open(ZOV_STREAM *source)
{
    stream = source;
    uint8_t bytes[512];
    zovSeek(stream, 0);
    ByteReader header(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    if (!header.match(ZOV_COMPOUND_FILE_MARK))
        return ZOV_NOT_THIS_FORMAT;
    header.seek(30);
    const int sectorShift = header.le16(), smallShift = header.le16();
    header.seek(48);
    const uint32_t directory = header.le32();
    header.skip(4);
    smallLimit = header.le32();
    const uint32_t smallTable = header.le32();
    // The limits keep both shifts below valid widths and make the smallest sector 128 bytes, just
    // enough for one directory entry.
    if (!header.ok() || sectorShift < 7 || sectorShift > 16 || smallShift < 4 || smallShift > sectorShift)
        return ZOV_CORRUPT;
    sectorSize = 1u << sectorShift;
    smallSectorSize = 1u << smallShift;
    if (int status = readAllocation(ByteReader(bytes, sizeof bytes)))
        return status;
    if (int status = readDirectory(directory))
        return status;
    // A file without small streams has no such table, which is no error.
    return smallTable <= lastRegularSector ? readTable(smallTable, &nextSmall) : ZOV_OK;
}

bool ZovCompoundFile::readSector(uint32_t sector, uint8_t *target)
{
    // The last sector of a file may be cut.
    std::fill_n(target, sectorSize, uint8_t(0));
    // The header takes the place of one sector, so with 512 bytes each, sector 0 starts at byte
    // 512. The sum is made in 64 bits, since a large number times the size would not fit in 32.
    return sector <= lastRegularSector && zovSeek(stream, (int64_t(sector) + 1) * sectorSize)
        && zovRead(target, 1, sectorSize, stream) > 0;
}

// The sectors that hold the table of followers are themselves listed in the header and in a chain behind it.
int ZovCompoundFile::readAllocation(ByteReader header)
{
    // A sector of 512 bytes holds 128 followers. The second number is a bound from the file size
    // that stops both the table and the chain of lists from growing without end.
    const size_t numbers = sectorSize / 4, most = size_t(stream->size / sectorSize) + 1;
    std::vector<uint8_t> sector(sectorSize);
    const auto addTable = [&](uint32_t number) {
        if (number > lastRegularSector || next.size() > most || !readSector(number, sector.data()))
            return;
        ByteReader in(sector.data(), sector.size());
        for (size_t i = 0; i < numbers; ++i)
            next.push_back(in.le32());
    };
    header.seek(68);
    uint32_t more = header.le32();
    header.skip(4);
    // These 109 numbers fill the header from byte 76 to 512. With sectors of 512 bytes they cover
    // 109 * 128 sectors, about 7 MB; larger files need the lists below.
    for (int i = 0; i < 109; ++i)
        addTable(header.le32());
    std::vector<uint8_t> list(sectorSize);
    for (size_t lists = 0; more <= lastRegularSector && lists < most && readSector(more, list.data()); ++lists) {
        ByteReader in(list.data(), list.size());
        // The last number in a list sector is not a table but the next list, so 512 bytes bring
        // 127 tables.
        for (size_t i = 0; i + 1 < numbers; ++i)
            addTable(in.le32());
        more = in.le32();
    }
    return next.empty() ? ZOV_CORRUPT : ZOV_OK;
}

int ZovCompoundFile::readChain(uint32_t sector, uint64_t size, ZovBuffer *data)
{
    // A damaged entry may claim any size. Capping it by the file keeps the allocation in
    // proportion.
    size = std::min<uint64_t>(size, stream->size);
    const uint64_t sectors = (size + sectorSize - 1) / sectorSize;
    // The buffer is rounded up to whole sectors, as readSector fills a whole one each time: 1000
    // bytes take two sectors of 512, or 1024 bytes. Callers that need the exact size must trim it.
    if (!data->allocate(std::max<uint64_t>(sectors, 1) * sectorSize))
        return ZOV_NO_MEMORY;
    for (uint64_t i = 0; i < sectors; ++i) {
        if (!readSector(sector, data->data() + i * sectorSize))
            return ZOV_READ_ERROR;
        // A number beyond the table becomes UINT32_MAX, which readSector refuses. A chain that
        // ends too early is thus a read error.
        sector = sector < next.size() ? next[sector] : UINT32_MAX;
    }
    return ZOV_OK;
}

int ZovCompoundFile::readTable(uint32_t sector, std::vector<uint32_t> *table)
{
    uint64_t sectors = 0;
    // The length of the chain is not taken from the header but counted. The second condition ends
    // a chain that runs in a circle.
    for (uint32_t at = sector; at < next.size() && sectors < next.size(); at = next[at])
        ++sectors;
    ZovBuffer bytes;
    if (int status = readChain(sector, sectors * sectorSize, &bytes))
        return status;
    ByteReader in(bytes.data(), bytes.size());
    while (in.left() >= 4)
        table->push_back(in.le32());
    return ZOV_OK;
}

int ZovCompoundFile::readDirectory(uint32_t sector)
{
    enum { streamEntry = 2, rootEntry = 5 };
    constexpr int entrySize = 128;
    std::vector<uint8_t> bytes(sectorSize);
    // An unreadable sector ends the directory quietly and keeps the entries found so far. The
    // count guards against a circular chain.
    for (size_t count = 0; count <= next.size() && readSector(sector, bytes.data()); ++count) {
        for (uint32_t start = 0; start + entrySize <= sectorSize; start += entrySize) {
            ByteReader in(bytes.data() + start, entrySize);
            char16_t letters[32];
            for (char16_t &letter : letters)
                letter = in.le16();
            // The length is in bytes and includes the closing zero: 22 bytes are 11 letters, of
            // which 10 are kept. A length of 0 gives -1, and the name stays empty.
            const int nameLength = std::min<int>(in.le16() / 2, 32) - 1;
            const int type = in.u8();
            in.seek(116);
            // Values in braces are evaluated from left to right, so the first sector is read
            // before the size.
            ZovCompoundEntry entry = { {}, in.le32(), in.le32() };
            for (int i = 0; i < nameLength; ++i)
                entry.name += letters[i] < 256 ? char(letters[i]) : '?';
            if (type == streamEntry)
                streams.push_back(entry);
            // The root entry's chain holds the small sectors of all small streams. Once it has
            // been loaded, further root entries are passed over.
            if (type == rootEntry && entry.firstSector <= lastRegularSector && !smallSectors.size())
                readChain(entry.firstSector, entry.size, &smallSectors);
        }
        sector = sector < next.size() ? next[sector] : UINT32_MAX;
    }
    return ZOV_OK;
}

int ZovCompoundFile::read(const ZovCompoundEntry &entry, ZovBuffer *data)
{
    ZovBuffer whole;
    const uint64_t size = std::min<uint64_t>(entry.size, stream->size);
    // The chain read is rounded up to sectors, so the exact size is copied out: 5000 bytes are cut
    // from ten sectors of 512.
    if (size >= smallLimit) {
        if (int status = readChain(entry.firstSector, size, &whole))
            return status;
        if (!data->allocate(size))
            return ZOV_NO_MEMORY;
        std::memcpy(data->data(), whole.data(), size);
        return ZOV_OK;
    }
    if (!data->allocate(size))
        return ZOV_NO_MEMORY;
    uint32_t sector = entry.firstSector;
    for (uint64_t done = 0; done < size; done += smallSectorSize) {
        // Small sectors have no header before them: number 3 of 64 bytes starts at 192. A stream
        // of 100 bytes takes 64 from its first and 36 from its second.
        const uint64_t from = uint64_t(sector) * smallSectorSize,
                       part = std::min<uint64_t>(smallSectorSize, size - done);
        // This also catches a chain that ended too early, since UINT32_MAX times the size lies far
        // beyond the buffer.
        if (from + part > smallSectors.size())
            return ZOV_READ_ERROR;
        std::memcpy(data->data() + done, smallSectors.data() + from, part);
        sector = sector < nextSmall.size() ? nextSmall[sector] : UINT32_MAX;
    }
    return ZOV_OK;
}
