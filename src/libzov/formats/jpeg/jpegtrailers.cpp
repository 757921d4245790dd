/*
 * Finds IIM records appended behind a JPEG picture, working from the end of the file. The last
 * twelve bytes tell which of two layouts is there, a chain of records or a table with places, and
 * only then are up to 4 MiB read for the matching parser. Either parser answers a copy of the
 * records or nothing, and the stream's position is put back at the end.
 */
#include "libzov/formats/jpeg/jpegtrailers.h"

#include "libzov/core/bytereader.h"

#include <algorithm>
#include <string_view>

constexpr size_t trailerFootSize = 12, largestTrailer = 4 << 20;

static std::vector<uint8_t> readEnd(ZOV_STREAM *stream, size_t count)
{
    std::vector<uint8_t> bytes(size_t(std::min<int64_t>(int64_t(count), stream->size)));
    zovSeek(stream, stream->size - int64_t(bytes.size()));
    bytes.resize(zovRead(bytes.data(), 1, bytes.size(), stream));
    return bytes;
}

// A chain of records that is read from its end: data, tag, length with these ten bytes, signature.
static std::vector<uint8_t> iptcOfChain(const std::vector<uint8_t> &end)
{
    constexpr size_t footSize = 10;
    constexpr int iptcTag = 1;
    // `at` is the end of the record in hand. With `at` 300 and a size of 110, the data are bytes
    // 190 to 290 and the next record ends at 190. A size below the foot's would never move on, so
    // it ends the search.
    for (size_t at = end.size(); at >= footSize;) {
        ByteReader foot(end.data() + at - footSize, footSize);
        const int tag = foot.be16();
        const size_t size = foot.be32();
        if (foot.be32() != 0xA1B2C3D4 || size < footSize || size > at)
            break;
        at -= size;
        if (tag == iptcTag)
            return { end.begin() + ptrdiff_t(at), end.begin() + ptrdiff_t(at + size - footSize) };
    }
    return {};
}

// A table with places in the file, which are wrong once somebody has changed the segments before it.
static std::vector<uint8_t> iptcOfTable(const std::vector<uint8_t> &end)
{
    const std::string_view bytes(reinterpret_cast<const char *>(end.data()), end.size());
    // The table's head starts with the same four characters as its foot, so the nearest earlier
    // match is taken.
    const size_t foot = end.size() - trailerFootSize, head = bytes.rfind(bytes.substr(foot, 4), foot - 1);
    if (head == bytes.npos)
        return {};
    ByteReader in(end.data(), end.size());
    in.setBigEndian(bytes[foot + 3] == '!');
    in.seek(foot + 4);
    const int64_t statedStart = in.u32();
    in.seek(head + 6);
    const int count = in.u16();
    in.skip(4);
    for (int i = 0; i < count && in.ok(); ++i) {
        const bool isIptc = in.match("IPTC");
        in.skip(isIptc ? 0 : 4);
        const uint32_t size = in.u32();
        // Only the distance between the two stated places counts. A head stated at 5000 and
        // records at 5040 lie 40 bytes apart, so with the head at 200 in these bytes the records
        // start at 240.
        const int64_t place = int64_t(in.u32()) - statedStart + int64_t(head);
        if (isIptc && place >= 0 && in.seek(uint64_t(place))) {
            const uint8_t *records = in.take(size);
            return records ? std::vector<uint8_t>(records, records + size) : std::vector<uint8_t>();
        }
    }
    return {};
}

std::vector<uint8_t> zovFindIptcBehindJpeg(ZOV_STREAM *stream)
{
    const int64_t position = zovTell(stream);
    std::vector<uint8_t> records;
    const std::vector<uint8_t> foot = readEnd(stream, trailerFootSize);
    if (foot.size() == trailerFootSize) {
        const std::string_view bytes(reinterpret_cast<const char *>(foot.data()), foot.size());
        if (bytes.substr(8) == "\xA1\xB2\xC3\xD4")
            records = iptcOfChain(readEnd(stream, largestTrailer));
        else if (bytes.substr(0, 4) == "AXS!" || bytes.substr(0, 4) == "AXS*")
            records = iptcOfTable(readEnd(stream, largestTrailer));
    }
    zovSeek(stream, position);
    return records;
}
