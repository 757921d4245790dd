/*
 * Decodes a lossless JPEG held in memory into interleaved 16-bit samples. zovDecodeLosslessJpeg
 * lets Scan::readMarkers go through the segments up to the scan header, which fills in the
 * picture's size and the scan's tables, and then compares the size with the expected one.
 * Scan::decode comes after that, since it needs the tables, the component order and the start of
 * the coded data. For each sample it predicts a value from decoded neighbours and adds a
 * difference that readDifference takes from the BitReader.
 */
#include "libzov/formats/medicine/losslessjpeg.h"

#include "libzov/core/bytereader.h"
#include "libzov/core/zovtypes.h"

#include <algorithm>

namespace {

// Codes of one length are consecutive numbers, so a length needs no more than its last code.
struct HuffmanTable {
    // Takes sixteen counts, one per code length, then the symbols in code order. With one code of
    // two bits and five of three, the two-bit code is 0 and the three-bit ones are 2 to 6. Then
    // limit[3] is 7 and firstSymbol[3] is 1 - 2 = -1, so code 6 finds symbols[5].
    bool read(ByteReader &in)
    {
        int counts[17] = {}, total = 0;
        for (int length = 1; length <= 16; ++length)
            total += counts[length] = in.u8();
        // Sixteen counts can add up to far more than the 256 places in symbols, so the total is
        // checked before the read.
        if (!in.ok() || total > 256)
            return false;
        in.read(symbols, size_t(total));
        int code = 0, first = 0;
        for (int length = 1; length <= 16; ++length, code <<= 1) {
            firstSymbol[length] = first - code;
            code += counts[length];
            first += counts[length];
            // One past the last code of this length. Zero for an unused length, so that no code
            // compares below it.
            limit[length] = counts[length] ? code : 0;
        }
        buildShortcuts();
        isSet = true;
        return in.ok();
    }

    // For the codes of up to eight bits: length and symbol by the next eight bits.
    void buildShortcuts()
    {
        std::fill_n(shortcuts[0], 512, uint8_t(0));
        for (int bits = 0; bits < 256; ++bits) {
            // The shortest length whose limit is above the leading bits wins, so lengths must be
            // tried in rising order. An entry left at length 0 means the code is longer than eight
            // bits.
            for (int length = 1; length <= 8; ++length) {
                const int code = bits >> (8 - length);
                if (code < limit[length]) {
                    shortcuts[bits][0] = uint8_t(length);
                    shortcuts[bits][1] = symbols[(firstSymbol[length] + code) & 255];
                    break;
                }
            }
        }
    }

    bool isSet = false;
    int limit[17] = {}, firstSymbol[17] = {};
    uint8_t symbols[256] = {}, shortcuts[256][2] = {};
};

// The coded data, without the zeros after 0xFF. It stops at a marker and gives zeros from there.
class BitReader {
public:
    BitReader(const uint8_t *data, size_t size)
        : pos(data)
        , end(data + size)
    {
    }

    bool atEnd() const { return missing > 64; }

    // Returns the next count bits without using them up. Bits already used stay in the upper part
    // of the register and are masked off. Requests go up to 16 bits, so at most 23 are waiting at
    // a time.
    uint32_t peek(int count)
    {
        while (available < count)
            addByte();
        return uint32_t(bits >> (available - count)) & ((1u << count) - 1);
    }

    // Needs a peek of at least as many bits before it, or available falls below zero.
    void drop(int count) { available -= count; }

    uint32_t take(int count)
    {
        const uint32_t value = peek(count);
        available -= count;
        return value;
    }

    // Throws away the padding bits of the last byte and goes on just after the next marker from
    // 0xD0 to 0xD7. Without one the position moves to the end, and zeros follow.
    void skipRestartMarker()
    {
        available = 0;
        bits = 0;
        while (end - pos >= 2 && !(pos[0] == 0xFF && pos[1] >= 0xD0 && pos[1] <= 0xD7))
            ++pos;
        pos += std::min<ptrdiff_t>(end - pos, 2);
    }

private:
    void addByte()
    {
        uint8_t byte = 0;
        if (end - pos >= 2 && pos[0] == 0xFF && pos[1] == 0) {
            byte = 0xFF;
            pos += 2;
        } else if (pos < end && pos[0] != 0xFF) {
            byte = *pos++;
        } else {
            // The position stays put, so a marker is still there for skipRestartMarker to find.
            ++missing;
        }
        bits = bits << 8 | byte;
        available += 8;
    }

    const uint8_t *pos, *const end;
    uint64_t bits = 0;
    int available = 0;
    size_t missing = 0;
};

// Ties the id given in the frame header to the Huffman table chosen in the scan header.
struct Component {
    int id = 0, table = 0;
};

struct Scan {
    int readMarkers(ByteReader in, ZovLosslessPicture *picture);
    int decode(ZovLosslessPicture *picture) const;

    HuffmanTable tables[4];
    Component components[4];
    int predictor = 1, pointTransform = 0, restartInterval = 0;
    ByteReader data;

private:
    int readFrame(ByteReader segment, ZovLosslessPicture *picture);
    int readScanHeader(ByteReader segment, const ZovLosslessPicture &picture);
};

} // namespace

int Scan::readFrame(ByteReader segment, ZovLosslessPicture *picture)
{
    picture->precision = segment.u8();
    picture->height = segment.be16();
    picture->width = segment.be16();
    picture->components = segment.u8();
    // These ranges keep the component loops inside the four-element array and the samples inside
    // 16 bits.
    if (picture->components < 1 || picture->components > 4 || picture->precision < 2 || picture->precision > 16)
        return ZOV_NOT_THIS_FORMAT;
    for (int i = 0; i < picture->components; ++i) {
        components[i].id = segment.u8();
        // decode takes one sample of each component per pixel, so several components must all have
        // full resolution. With a single component the factors change nothing.
        if (segment.u8() != 0x11 && picture->components > 1)
            return ZOV_NOT_THIS_FORMAT;
        segment.skip(1);
    }
    return segment.ok() ? ZOV_OK : ZOV_NOT_THIS_FORMAT;
}

int Scan::readScanHeader(ByteReader segment, const ZovLosslessPicture &picture)
{
    if (segment.u8() != picture.components)
        return ZOV_NOT_THIS_FORMAT;
    for (int i = 0; i < picture.components; ++i) {
        // The table number is in the upper four bits: 0x10 gives table 1. The mask keeps it within
        // the four tables.
        const int id = segment.u8(), table = segment.u8() >> 4 & 3;
        for (Component &component : components) {
            if (component.id == id)
                component.table = table;
        }
    }
    predictor = segment.u8();
    segment.skip(1);
    pointTransform = segment.u8() & 15;
    // The transform must stay below the precision, because decode shifts by precision -
    // pointTransform - 1.
    return segment.ok() && predictor <= 7 && pointTransform < picture.precision ? ZOV_OK : ZOV_NOT_THIS_FORMAT;
}

int Scan::readMarkers(ByteReader in, ZovLosslessPicture *picture)
{
    enum { lossless = 0xC3, tablesMarker = 0xC4, scanMarker = 0xDA, restartMarker = 0xDD };
    in.skip(2);
    bool hasFrame = false;
    while (in.ok() && !in.atEnd()) {
        if (in.u8() != 0xFF)
            continue;
        int marker = in.u8();
        while (marker == 0xFF && !in.atEnd())
            marker = in.u8();
        // These markers have no length after them, nor does the zero after a 0xFF in data.
        if (marker < 0xC0 || (marker >= 0xD0 && marker <= 0xD8))
            continue;
        const int length = in.be16();
        // The length counts its own two bytes. A smaller value becomes an empty segment instead of
        // a huge unsigned size.
        ByteReader segment = in.sub(uint64_t(std::max(length - 2, 0)));
        if (!in.ok())
            break;
        if (marker >= 0xC0 && marker <= 0xCF && marker != tablesMarker && marker != 0xC8 && marker != 0xCC) {
            if (marker != lossless || readFrame(segment, picture))
                return ZOV_NOT_THIS_FORMAT;
            hasFrame = true;
        }
        // One segment may hold several tables, each an id byte and sixteen counts before its
        // symbols.
        while (marker == tablesMarker && segment.left() > 16) {
            if (!tables[segment.u8() & 3].read(segment))
                return ZOV_NOT_THIS_FORMAT;
        }
        if (marker == restartMarker)
            restartInterval = segment.be16();
        if (marker == scanMarker) {
            data = in;
            return hasFrame ? readScanHeader(segment, *picture) : int(ZOV_NOT_THIS_FORMAT);
        }
    }
    return ZOV_NOT_THIS_FORMAT;
}

static int readDifference(BitReader &bits, const HuffmanTable &table)
{
    const uint8_t *shortcut = table.shortcuts[bits.peek(8)];
    int category = shortcut[1];
    if (shortcut[0]) {
        bits.drop(shortcut[0]);
    } else {
        const uint32_t code = bits.peek(16);
        // An empty shortcut has ruled out the lengths up to eight. Length 16 is taken without a
        // comparison, and the mask below keeps the index inside symbols.
        int length = 9;
        while (length < 16 && int(code >> (16 - length)) >= table.limit[length])
            ++length;
        bits.drop(length);
        category = table.symbols[(table.firstSymbol[length] + int(code >> (16 - length))) & 255];
    }
    if (category == 0)
        return 0;
    // Category 16 has no extra bits. Returning here also keeps the shifts below at 15 or less.
    if (category >= 16)
        return 32768;
    const int value = int(bits.take(category));
    // A leading 1 means a positive difference, a leading 0 a negative one. In category 3 the bits
    // 101 give 5, and 010 gives 2 - 8 + 1 = -5.
    return value >> (category - 1) ? value : value - (1 << category) + 1;
}

int Scan::decode(ZovLosslessPicture *picture) const
{
    const int step = picture->components, width = picture->width;
    // The very first prediction is half the range: 2048 for 12 bits without a transform.
    const int rowLength = width * step, start = 1 << (picture->precision - pointTransform - 1);
    for (int i = 0; i < step; ++i) {
        if (!tables[components[i].table].isSet)
            return ZOV_NOT_THIS_FORMAT;
    }
    picture->samples.assign(size_t(rowLength) * picture->height, 0);
    BitReader bits(data.current(), data.left());
    int untilRestart = restartInterval;
    bool isFirstRow = true;
    for (int y = 0; y < picture->height; ++y) {
        uint16_t *row = picture->samples.data() + size_t(y) * rowLength;
        const uint16_t *above = row - rowLength;
        for (int x = 0; x < width; ++x) {
            // Counts pixels, not samples. The pixel that triggers the restart belongs to the new
            // interval, hence the interval minus one: with 2, restarts come before pixels 2, 4 and
            // 6.
            if (restartInterval && untilRestart-- == 0) {
                bits.skipRestartMarker();
                untilRestart = restartInterval - 1;
                isFirstRow = true;
            }
            const bool isFirst = x == 0;
            for (int i = 0; i < step; ++i) {
                const int at = x * step + i;
                // The row above counts as absent in the first row and after a restart, so the left
                // neighbour is used there whatever the predictor. The first column has no left
                // neighbour and takes the sample above.
                const int prediction = isFirst ? (isFirstRow ? start : above[at])
                    : isFirstRow               ? row[at - step]
                                 : zovPredictSample(predictor, row[at - step], above[at], above[at - step]);
                // The sum wraps at 16 bits, as the differences are meant modulo 65536: 65535 plus
                // 2 is stored as 1.
                row[at] = uint16_t(prediction + readDifference(bits, tables[components[i].table]));
            }
        }
        isFirstRow = false;
        if (bits.atEnd())
            return ZOV_READ_ERROR;
    }
    if (picture->precision <= 8) {
        for (uint16_t &sample : picture->samples)
            sample &= 0xFF;
    }
    return ZOV_OK;
}

// The picture's size and precision may already be overwritten when this refuses the file.
int zovDecodeLosslessJpeg(const uint8_t *data, size_t size, int width, int height, ZovLosslessPicture *picture)
{
    Scan scan;
    if (int status = scan.readMarkers(ByteReader(data, size), picture))
        return status;
    // A sample takes at least one bit.
    if (picture->width != width || picture->height != height || uint64_t(width) * height > 8 * uint64_t(size))
        return ZOV_NOT_THIS_FORMAT;
    return scan.decode(picture);
}
