/*
 * Fetches one named file out of a ZIP file. readDirectory finds the directory through the record
 * at the file's end; zovReadZipMember walks its entries up to the wanted name, goes to the data by
 * the entry's offset, and copies or inflates it.
 */
#include "libzov/formats/common/zipmember.h"

#include "libzov/formats/common/inflate.h"

#include <algorithm>

// The directory stands at the file's end, before a comment.
static bool readDirectory(ZOV_STREAM *stream, ZovBuffer *directory)
{
    constexpr int64_t endSize = 22, longestComment = 65535;
    const int64_t start = std::max<int64_t>(stream->size - endSize - longestComment, 0);
    ZovBuffer tail;
    if (!zovSeek(stream, start) || zovReadRest(stream, &tail))
        return false;
    const std::string_view bytes(reinterpret_cast<char *>(tail.data()), tail.size());
    // The last signature counts, as packed data further up may hold the same four bytes.
    const size_t found = bytes.rfind("PK\5\6");
    if (found == std::string_view::npos)
        return false;
    ByteReader end(tail.data(), tail.size());
    end.seek(found + 12);
    const uint32_t size = end.le32(), offset = end.le32();
    return end.ok() && zovSeek(stream, offset) && zovReadBlock(stream, size, directory) == ZOV_OK;
}

int zovReadZipMember(ZOV_STREAM *stream, std::string_view name, std::vector<uint8_t> *data)
{
    enum { stored = 0, deflated = 8 };
    // 256 MiB, tested against the unpacked size that the directory tells, before the packed data
    // is read.
    constexpr uint32_t longest = 256 << 20;
    ZovBuffer directory;
    if (!readDirectory(stream, &directory))
        return ZOV_NOT_THIS_FORMAT;
    for (ByteReader in(directory.data(), directory.size()); in.match("PK\1\2");) {
        in.skip(6);
        const int method = in.le16();
        in.skip(8);
        const uint32_t packedSize = in.le32(), size = in.le32();
        const int nameLength = in.le16(), extraLength = in.le16(), commentLength = in.le16();
        in.skip(8);
        const uint32_t offset = in.le32();
        // The lengths are compared first, so that a longer name with the same beginning does not
        // match. A match moves past the name, which is why the skip below leaves it out then.
        const bool isWanted = in.left() >= size_t(nameLength) && nameLength == int(name.size()) && in.match(name);
        in.skip(uint64_t(isWanted ? 0 : nameLength) + extraLength + commentLength);
        if (!isWanted)
            continue;
        // The extra fields before the data may be longer than here.
        zovSeek(stream, int64_t(offset) + 26);
        // The lengths of the name and the extra fields in the header before the data, which itself
        // has 30 bytes: with 12 and 28 the data begins 70 bytes behind `offset`.
        const int64_t before = int64_t(zovReadWordLE(stream)) + zovReadWordLE(stream);
        zovSeek(stream, int64_t(offset) + 30 + before);
        ZovBuffer packed;
        if (size > longest || (method != stored && method != deflated))
            return ZOV_CORRUPT;
        if (int status = zovReadBlock(stream, packedSize, &packed))
            return status;
        if (method == deflated)
            return zovInflate(packed.data(), packed.size(), size, data, ZovDeflate::Bare);
        data->assign(packed.data(), packed.data() + packed.size());
        return ZOV_OK;
    }
    return ZOV_NOT_THIS_FORMAT;
}
