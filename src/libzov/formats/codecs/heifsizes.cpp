#include "libzov/formats/codecs/heifsizes.h"

#include "libzov/formats/codecs/boxes.h"

#include <algorithm>

namespace {

// The numbers of a sequence header, which have any length
class Bits {
public:
    explicit Bits(ByteReader in)
    {
        int zeros = 0;
        while (!in.atEnd()) {
            const uint8_t byte = in.u8();
            if (zeros < 2 || byte != 3) // which only keeps the data from looking like a start code
                bytes.push_back(byte);
            zeros = byte ? 0 : zeros + 1;
        }
    }

    uint32_t take(int count)
    {
        uint32_t value = 0;
        for (; count > 0; --count, ++position) {
            const size_t byte = position / 8;
            value = value << 1 | (byte < bytes.size() ? bytes[byte] >> (7 - position % 8) & 1 : 1);
        }
        return value;
    }

    uint64_t number()
    {
        int zeros = 0;
        while (zeros < 32 && !take(1))
            ++zeros;
        return (uint64_t(1) << zeros) - 1 + take(zeros);
    }

private:
    std::vector<uint8_t> bytes;
    size_t position = 0;
};

} // namespace

// The canvas of a grid of tiles, or of an overlay
static uint64_t pixelsOfCanvas(const std::string &canvas, bool isGrid)
{
    ByteReader in(canvas.data(), canvas.size());
    const bool isWide = in.be16() & 1;
    in.skip(isGrid ? 2 : 8); // rows and columns, or the colour behind an overlay
    const uint64_t width = isWide ? in.be32() : in.be16();
    return width * (isWide ? in.be32() : in.be16());
}

static uint64_t largestCanvas(const ZovHeifMeta &meta, ZOV_STREAM *stream)
{
    constexpr size_t longestHead = 18;
    uint64_t largest = 0;
    for (const ZovHeifLocation &location : meta.locations()) {
        const auto item = meta.items.find(location.item);
        const std::string type = item == meta.items.end() ? std::string() : item->second.type;
        if (type != "grid" && type != "iovl")
            continue;
        std::string canvas;
        ByteReader stored = meta.box("idat");
        for (const auto &[offset, size] : location.parts) {
            std::string part(std::min<uint64_t>(size, longestHead), '\0');
            if (canvas.size() < longestHead
                && (location.isInFile ? zovSeek(stream, int64_t(offset)) && zovRead(part.data(), part.size(), 1, stream)
                                      : stored.seek(offset) && stored.read(part.data(), part.size())))
                canvas += part;
        }
        largest = std::max(largest, pixelsOfCanvas(canvas, type == "grid"));
    }
    return largest;
}

static uint64_t pixelsOfSequence(const ByteReader &header)
{
    constexpr int profileOfAll = 96, profileOfLayer = 88, levelOfLayer = 8;
    Bits in(header);
    in.take(16 + 4);
    const int layers = int(in.take(3));
    in.take(1 + profileOfAll);
    int left = layers ? 2 * (8 - layers) : 0;
    for (int layer = 0; layer < layers; ++layer) {
        left += in.take(1) ? profileOfLayer : 0;
        left += in.take(1) ? levelOfLayer : 0;
    }
    in.take(left);
    in.number();
    if (in.number() == 3)
        in.take(1);
    const uint64_t width = in.number();
    return width * in.number();
}

static uint64_t largestSequence(ByteReader configuration)
{
    constexpr int headerSize = 22, sequenceHeader = 33;
    uint64_t largest = 0;
    configuration.skip(headerSize);
    for (int lists = configuration.u8(); lists && configuration.ok(); --lists) {
        const int type = configuration.u8() & 63;
        for (int units = configuration.be16(); units && configuration.ok(); --units) {
            const ByteReader unit = configuration.sub(configuration.be16());
            if (type == sequenceHeader)
                largest = std::max(largest, pixelsOfSequence(unit));
        }
    }
    return largest;
}

uint64_t zovLargestHeifPicture(ZOV_STREAM *stream)
{
    const ZovHeifMeta meta(stream);
    if (!meta.bytes.size())
        return UINT64_MAX; // the codec has found pictures, but their sizes are hidden
    uint64_t largest = largestCanvas(meta, stream);
    for (const ZovBox &list : zovBoxesIn(meta.box("iprp"))) {
        for (const ZovBox &property : list.type == "ipco" ? zovBoxesIn(list.content) : std::vector<ZovBox>()) {
            if (property.type == "hvcC")
                largest = std::max(largest, largestSequence(property.content));
        }
    }
    return largest;
}
