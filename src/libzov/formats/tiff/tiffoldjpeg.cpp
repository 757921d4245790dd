// The first way to put JPEG data into TIFF: tables, frame and restarts stand in tags, and each strip holds bare code.
#include "libzov/core/bytereader.h"
#include "libzov/formats/tiff/tiffcontents.h"
#include "libzov/formats/tiff/tiffcontext.h"

#include <algorithm>

using Bytes = std::vector<uint8_t>;

enum Tag { RestartInterval = 515, QuantizationTables = 519, DcTables = 520, AcTables = 521 };
enum Marker {
    Frame = 0xC0,
    HuffmanTable = 0xC4,
    Restart = 0xD0,
    Start = 0xD8,
    End = 0xD9,
    Scan = 0xDA,
    QuantizationTable = 0xDB,
    Interval = 0xDD
};

static void addMarker(Bytes *out, int marker)
{
    out->insert(out->end(), { 0xFF, uint8_t(marker) });
}

static void addSegment(Bytes *out, int marker, const Bytes &content)
{
    addMarker(out, marker);
    // The length counts its own two bytes but not the marker: a quantization table of 65 bytes
    // gets 67.
    tiffAppend(*out, 2, true, content.size() + 2);
    out->insert(out->end(), content.begin(), content.end());
}

// A table for each component, which gets the component's number.
static bool addTables(Bytes *out, const TiffStructure &tiff, const TiffDirectory &directory, int tag)
{
    constexpr size_t quantizationSize = 64, countsOfCodes = 16;
    const TiffEntry *places = directory.find(tag);
    // The upper four bits tell the kind of a Huffman table, 1 for AC, and the lower ones its
    // number. So AC tables count from 0x10 and the others from 0.
    int number = tag == AcTables ? 0x10 : 0;
    for (const uint64_t place : places ? tiff.integers(*places) : std::vector<uint64_t>()) {
        // A Huffman table begins with 16 counts, and their sum tells how many symbols follow. So
        // it is read twice: with 12 codes, first 16 bytes and then all 28.
        Bytes table(tag == QuantizationTables ? quantizationSize : countsOfCodes);
        if (!tiff.read(place, table.data(), table.size()))
            return false;
        if (tag != QuantizationTables) {
            size_t codes = 0;
            for (const uint8_t count : table)
                codes += count;
            table.resize(countsOfCodes + codes);
            if (!tiff.read(place, table.data(), table.size()))
                return false;
        }
        table.insert(table.begin(), uint8_t(number++));
        addSegment(out, tag == QuantizationTables ? QuantizationTable : HuffmanTable, table);
    }
    return places;
}

// Some writers repeat headers before the code of the first strip.
static void addCode(Bytes *out, const Bytes &strip)
{
    ByteReader in(strip.data(), strip.size());
    // Bare code has a zero after 0xFF, so 0xFF with a high second byte is taken for a header.
    while (in.left() >= 4 && in.current()[0] == 0xFF && in.current()[1] >= Frame) {
        in.skip(1);
        const int marker = in.u8();
        // Start has no length. A length below 2, which would not even cover itself, skips nothing
        // more.
        if (marker != Start)
            in.skip(std::max<int>(in.be16(), 2) - 2);
        if (marker == Scan)
            break;
    }
    const size_t code = in.offset();
    // An End marker here would finish the picture after this strip. tiffJoinOldJpeg() sets the
    // only one.
    const bool isEnded = in.left() >= 2 && strip[strip.size() - 2] == 0xFF && strip.back() == End;
    out->insert(out->end(), strip.begin() + ptrdiff_t(code), strip.end() - (isEnded ? 2 : 0));
}

// Writes the tables, one frame header and one scan header for the whole picture, and then the code
// of all strips with restart markers between them. This works only where the strips, laid end to
// end, have the order of a single scan; other layouts give an empty result.
std::vector<uint8_t> tiffJoinOldJpeg(const TiffStructure &tiff, const TiffDirectory &directory)
{
    constexpr int blockSide = 8, longest = 65535;
    const auto number = [&](int tag, int64_t fallback) {
        // One more than the longest side is let through, so that larger values are still seen as
        // too long and yet fit an int. Negative ones become 0, which is refused for width and
        // height.
        return int(std::clamp<int64_t>(tiff.integer(directory, tag, fallback), 0, longest + 1));
    };
    const bool isTiled = directory.find(TiffTag::TileOffsets);
    const TiffEntry *offsets = directory.find(isTiled ? TiffTag::TileOffsets : TiffTag::StripOffsets),
                    *sizes = directory.find(isTiled ? TiffTag::TileByteCounts : TiffTag::StripByteCounts),
                    *sampling = directory.find(TiffTag::YCbCrSubsampling);
    const int components = number(TiffTag::SamplesPerPixel, 1), width = number(TiffTag::ImageWidth, 0),
              height = number(TiffTag::ImageLength, 0), photometric = number(TiffTag::Photometric, 0);
    const bool isYCbCr = photometric == TiffPhotometric::YCbCr;
    const int across = !isYCbCr ? 1
        : sampling              ? int(tiff.integer(*sampling, 0))
                                : 2,
              down = !isYCbCr ? 1
        : sampling            ? int(tiff.integer(*sampling, 1))
                              : 2;
    if (!offsets || !sizes || offsets->count != sizes->count || (components != 1 && components != 3) || !width
        || !height || width > longest || height > longest || across < 1 || across > 4 || down < 1 || down > 4
        || number(TiffTag::PlanarConfig, 1) != 1)
        return {};

    // Each strip begins anew, as the code does after a restart marker.
    const int unitWidth = blockSide * across, unitHeight = blockSide * down, strips = int(offsets->count),
              rows = number(isTiled ? TiffTag::TileLength : TiffTag::RowsPerStrip, height),
              unitsAcross = (width + unitWidth - 1) / unitWidth;
    // The number of coded units in a strip, so that each restart falls on a joint. A width of 100
    // with 2 by 2 sampling has 7 units of 16 pixels, and 32 rows make 14. A single strip keeps the
    // interval of its tag.
    const int interval = strips == 1 ? number(RestartInterval, 0) : unitsAcross * (rows / unitHeight);
    // Several strips must each hold whole rows of units and have no restarts inside, as the
    // markers are needed for the joints.
    const bool fits = strips == 1 || (rows % unitHeight == 0 && !number(RestartInterval, 0) && interval);
    // The interval has only 16 bits in its segment. Tiles must span the picture: one 112 wide has
    // the 7 units of a width of 100, but two side by side would mix up the order of the code.
    if (!fits || interval > longest || (isTiled && (number(TiffTag::TileWidth, 0) - 1) / unitWidth + 1 != unitsAcross))
        return {};

    Bytes out,
        frame = { 8, uint8_t(height >> 8), uint8_t(height), uint8_t(width >> 8), uint8_t(width), uint8_t(components) },
        scan = { uint8_t(components) };
    addMarker(&out, Start);
    if (!addTables(&out, tiff, directory, QuantizationTables) || !addTables(&out, tiff, directory, DcTables)
        || !addTables(&out, tiff, directory, AcTables))
        return {};
    for (int i = 0; i < components; ++i) {
        // Decoders tell the colours by the components' names.
        const uint8_t name = photometric == TiffPhotometric::Rgb ? uint8_t("RGB"[i]) : uint8_t(i + 1);
        // Only the first component has the finer sampling, 0x22 for 2 by 2. Component i uses the
        // tables numbered i, in the order in which addTables() wrote them.
        frame.insert(frame.end(), { name, uint8_t(i ? 0x11 : across << 4 | down), uint8_t(i) });
        scan.insert(scan.end(), { name, uint8_t(i << 4 | i) });
    }
    scan.insert(scan.end(), { 0, 63, 0 });
    addSegment(&out, Frame, frame);
    // Has to stand before the scan. An interval of 0 means that there are no restarts.
    addSegment(&out, Interval, { uint8_t(interval >> 8), uint8_t(interval) });
    addSegment(&out, Scan, scan);
    for (int i = 0; i < strips; ++i) {
        // No strip can be longer than the file, so a damaged size doesn't ask for more memory than
        // that.
        Bytes strip(std::min<uint64_t>(uint64_t(tiff.integer(*sizes, uint32_t(i))), tiff.size()));
        if (!tiff.read(uint64_t(tiff.integer(*offsets, uint32_t(i))), strip.data(), strip.size()))
            return {};
        // Restart numbers go from 0 to 7 and begin again, as decoders expect: the second strip
        // gets 0xD0, and so does the tenth.
        if (i)
            addMarker(&out, Restart + (i - 1) % 8);
        addCode(&out, strip);
    }
    addMarker(&out, End);
    return out;
}
