// Replacing the XMP chunk of a WebP file.
#include "libzov/core/bytereader.h"
#include "libzov/core/filereplacement.h"
#include "libzov/core/zov.h"
#include "libzov/metadata/filewriters.h"
#include "libzov/metadata/tiffstructure.h"

#include <algorithm>
#include <array>

namespace {

// Bits in the first byte of a VP8X chunk.
const uint8_t hasXmp = 0x04, hasAlpha = 0x10;
using Features = std::array<uint8_t, 10>;

// Only points to its bytes, which lie in the file buffer, in the features or in the update. These
// must stay alive and unmoved until the chunks are written.
struct Chunk {
    std::string_view name;
    const void *data;
    size_t size;
};

} // namespace

// Metadata need the extended form of the file, whose first chunk repeats the picture's size.
static bool readFeatures(const Chunk &first, Features *features)
{
    ByteReader in(first.data, first.size);
    *features = {};
    // Both are stored in 3 bytes, little-endian, as the size less one.
    uint8_t *width = features->data() + 4, *height = width + 3;
    // An existing chunk is taken over, so its other flags, such as those for animation or a colour
    // profile, are kept.
    if (first.name == "VP8X") {
        in.read(features->data(), features->size());
    } else if (first.name == "VP8L" && in.u8() == 0x2F) {
        // Two fields of 14 bits, already less one, then the alpha bit: a picture of 100 x 50 has
        // 99 and 49 here, which are stored as they are.
        const uint32_t bits = in.le32();
        (*features)[0] = bits >> 28 & 1 ? hasAlpha : 0;
        tiffStore(width, 3, false, bits & 0x3FFF);
        tiffStore(height, 3, false, bits >> 14 & 0x3FFF);
    } else if (first.name == "VP8 " && in.skip(3) && in.match("\x9D\x01\x2A")) {
        // This form holds the true size in the lower 14 bits, below two bits for scaling, so 640
        // is stored as 639.
        tiffStore(width, 3, false, (in.le16() & 0x3FFF) - 1);
        tiffStore(height, 3, false, (in.le16() & 0x3FFF) - 1);
    } else {
        return false;
    }
    return in.ok();
}

// Takes the reader by value, so the caller's position does not move. Fewer than 8 bytes at the end
// can't be a chunk header and are ignored.
static bool listChunks(ByteReader in, std::vector<Chunk> *chunks)
{
    while (in.left() >= 8) {
        const std::string_view name(reinterpret_cast<const char *>(in.take(4)), 4);
        const uint32_t size = in.le32();
        chunks->push_back({ name, in.take(size), size });
        // Chunks of odd size are followed by a padding byte. The last one may lack it.
        in.skip(std::min<size_t>(size % 2, in.left()));
    }
    return in.ok() && !chunks->empty();
}

int zovWebPWriteMetadata(const char *path, ZOV_STREAM *stream, const MetadataUpdate &update)
{
    uint8_t header[12];
    if (zovRead(header, 12, 1, stream) != 1 || memcmp(header, "RIFF", 4) != 0 || memcmp(header + 8, "WEBP", 4) != 0)
        return ZOV_NOT_THIS_FORMAT;
    // The format has no place for IPTC records.
    if (update.xmp.empty())
        return ZOV_NO_WRITER;
    const auto as = platform::WriteAs::thisFile(fileno(stream->file));
    ZovBuffer file;
    if (int status = zovReadRest(stream, &file))
        return status;
    ByteReader in(file.data(), file.size());
    std::vector<Chunk> chunks;
    // The RIFF size also counts the 4 bytes "WEBP", which are already read: 1004 leaves 1000 for
    // the chunks. A size beyond the data is cut to what is there.
    if (!listChunks(in.sub(std::min<uint64_t>(tiffLoad(header + 4, 4, false) - 4, in.left())), &chunks))
        return ZOV_READ_ERROR;
    Features features;
    // Has to come before the old chunks are erased, as the first one tells the picture's size.
    if (!readFeatures(chunks[0], &features))
        return ZOV_CORRUPT;

    features[0] |= hasXmp;
    // Some programs end that name with a zero.
    const auto isReplaced = [](const Chunk &chunk) { return chunk.name == "VP8X" || chunk.name.substr(0, 3) == "XMP"; };
    chunks.erase(std::remove_if(chunks.begin(), chunks.end(), isReplaced), chunks.end());
    chunks.insert(chunks.begin(), { "VP8X", features.data(), features.size() });
    chunks.push_back({ "XMP ", update.xmp.data(), update.xmp.size() });
    // Starts with the 4 bytes of "WEBP". An XMP packet of 101 bytes adds 8 + 101 + 1 = 110.
    uint64_t total = 4;
    for (const Chunk &chunk : chunks)
        total += 8 + chunk.size + chunk.size % 2;
    if (total > UINT32_MAX)
        return ZOV_WRITE_ERROR;

    ZovFileReplacement out(path, as);
    if (int status = out.open())
        return status;
    tiffStore(header + 4, 4, false, total);
    fwrite(header, 1, sizeof header, out.file());
    for (const Chunk &chunk : chunks) {
        std::vector<uint8_t> head(chunk.name.begin(), chunk.name.end());
        // The size is written without the padding byte, although the RIFF total includes it.
        tiffAppend(head, 4, false, chunk.size);
        fwrite(head.data(), 1, head.size(), out.file());
        fwrite(chunk.data, 1, chunk.size, out.file());
        fwrite("", 1, chunk.size % 2, out.file());
    }
    // Bytes behind the RIFF data are carried over and not counted in its size.
    fwrite(in.current(), 1, in.left(), out.file());
    return out.commitSamePicture();
}
