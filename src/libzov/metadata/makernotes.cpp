// The notes that Canon's and Nikon's cameras leave in the EXIF block.
#include "libzov/metadata/exiftags.h"

#include <algorithm>
#include <cmath>
#include <cstring>

// The lens database looks for this label, so it is never translated.
static const char lensLabel[] = "LensID";

// clang-format off
static const ExifTagName canonTags[] = {
    { 6, "Image Type" }, { 7, "Firmware Version" }, { 8, "Image Number" }, { 9, "Owner Name" },
    { 12, "Serial Number" }, { 16, "Model ID" }, { 149, "Lens Model" }, { 150, "Internal Serial Number" },
    { 174, "Color Temperature" }, { 180, "Color Space", "1=sRGB|2=Adobe RGB" },
};

// In these two the "tag" is a place in an array of words.
static const ExifTagName canonSettings[] = {
    { 1, "Macro Mode", "1=Macro|2=Normal" }, { 2, "Self Timer", "0=Off" },
    { 3, "Quality", "1=Economy|2=Normal|3=Fine|4=RAW|5=Superfine|7=CRAW" },
    { 4, "Flash Mode", "0=Off|1=Auto|2=On|3=Red-eye reduction|4=Slow sync|5=Auto, red-eye reduction|"
      "6=On, red-eye reduction|16=External flash" },
    { 5, "Drive Mode", "0=Single|1=Continuous|2=Movie|3=Continuous, speed priority|4=Continuous, low|"
      "5=Continuous, high|6=Silent single|9=Single, silent|10=Continuous, silent" },
    { 7, "Focus Mode", "0=One-shot AF|1=AI servo AF|2=AI focus AF|3=Manual|4=Single|5=Continuous|6=Manual" },
    { 10, "Image Size", "0=Large|1=Medium|2=Small" },
    { 11, "Shooting Mode", "0=Full auto|1=Manual|2=Landscape|3=Fast shutter|4=Slow shutter|5=Night|6=Gray scale|"
      "7=Sepia|8=Portrait|9=Sports|10=Macro|11=Black and white" },
    { 13, "Contrast", "0=Normal" }, { 14, "Saturation", "0=Normal" }, { 15, "Sharpness", "0=Normal" },
    { 17, "Metering Mode", "0=Default|1=Spot|2=Average|3=Evaluative|4=Partial|5=Center weighted average" },
    { 20, "Exposure Mode", "0=Easy|1=Program|2=Shutter priority|3=Aperture priority|4=Manual|5=Depth of field|7=Bulb" },
    { 34, "Image Stabilization", "0=Off|1=On|2=Shoot only|3=Panning|4=Dynamic|256=Off|257=On" },
};

// Places in the array of tag 4, whereas the table above belongs to tag 1.
static const ExifTagName canonShot[] = {
    { 7, "White Balance", "0=Auto|1=Daylight|2=Cloudy|3=Tungsten|4=Fluorescent|5=Flash|6=Custom|8=Shade|9=Kelvin" },
    { 9, "Sequence Number" },
};

// Tags of all Nikon notes but the early kind. 148 and 170 share a label, so a note with both gives
// two lines of that name.
static const ExifTagName nikonTags[] = {
    { 2, "ISO Setting" }, { 3, "Color Mode" }, { 4, "Quality" }, { 5, "White Balance" }, { 6, "Sharpness" },
    { 7, "Focus Mode" }, { 8, "Flash Setting" }, { 9, "Flash Type" }, { 11, "White Balance Bias" },
    { 15, "ISO Selection" }, { 29, "Serial Number" }, { 30, "Color Space", "1=sRGB|2=Adobe RGB" },
    { 34, "Active D-Lighting", "0=Off|1=Low|3=Normal|5=High|7=Extra high|65535=Auto" },
    { 128, "Image Adjustment" }, { 129, "Tone Compensation" }, { 130, "Auxiliary Lens" }, { 131, "Lens Type" },
    { 132, "Lens" }, { 133, "Manual Focus Distance" }, { 134, "Digital Zoom" },
    { 135, "Flash Mode", "0=Did not fire|1=Fired, manual|3=Not ready|7=Fired, external|8=Fired, commander|9=Fired, TTL" },
    { 137, "Shooting Mode", "0=Single|1=Continuous" }, { 141, "Color Hue" }, { 143, "Scene Mode" },
    { 144, "Light Source" }, { 146, "Hue Adjustment" }, { 148, "Saturation" }, { 149, "Noise Reduction" },
    { 167, "Shutter Count" }, { 169, "Image Optimization" }, { 170, "Saturation" }, { 171, "Vari-Program" },
    { 177, "High ISO Noise Reduction", "0=Off|1=Minimal|2=Low|4=Normal|6=High" },
};

// The early notes give the same numbers other meanings: 3 is the quality here but the color mode
// above. A note must therefore be read with one table only.
static const ExifTagName earlyNikonTags[] = {
    { 3, "Quality", "1=VGA Basic|2=VGA Normal|3=VGA Fine|4=SXGA Basic|5=SXGA Normal|6=SXGA Fine" },
    { 4, "Color Mode", "1=Color|2=Monochrome" },
    { 5, "Image Adjustment", "0=Normal|1=Bright+|2=Bright-|3=Contrast+|4=Contrast-" },
    { 7, "White Balance", "0=Auto|1=Preset|2=Daylight|3=Incandescent|4=Fluorescent|5=Cloudy|6=Flash" },
    { 10, "Digital Zoom" },
};
// clang-format on

// Nikon scrambles the lens data with the camera's serial number and shutter count through these.
static const uint8_t nikonSerialKeys[256] = { 193, 191, 109, 13, 89, 197, 19, 157, 131, 97, 107, 79, 199, 127, 61, 61,
    83, 89, 227, 199, 233, 47, 149, 167, 149, 31, 223, 127, 43, 41, 199, 13, 223, 7, 239, 113, 137, 61, 19, 61, 59, 19,
    251, 13, 137, 193, 101, 31, 179, 13, 107, 41, 227, 251, 239, 163, 107, 71, 127, 149, 53, 167, 71, 79, 199, 241, 89,
    149, 53, 17, 41, 97, 241, 61, 179, 43, 13, 67, 137, 193, 157, 157, 137, 101, 241, 233, 223, 191, 61, 127, 83, 151,
    229, 233, 149, 23, 29, 61, 139, 251, 199, 227, 103, 167, 7, 241, 113, 167, 83, 181, 41, 137, 229, 43, 167, 23, 41,
    233, 79, 197, 101, 109, 107, 239, 13, 137, 73, 47, 179, 67, 83, 101, 29, 73, 163, 19, 137, 89, 239, 107, 239, 101,
    29, 11, 89, 19, 227, 79, 157, 179, 41, 67, 43, 7, 29, 149, 89, 89, 71, 251, 229, 233, 97, 71, 47, 53, 127, 23, 127,
    239, 127, 149, 149, 113, 211, 163, 11, 113, 163, 173, 11, 59, 181, 251, 163, 191, 79, 131, 29, 173, 233, 47, 113,
    101, 163, 229, 7, 53, 61, 13, 181, 233, 229, 71, 59, 157, 239, 53, 163, 191, 179, 223, 83, 211, 151, 83, 73, 113, 7,
    53, 97, 113, 47, 67, 47, 17, 223, 23, 151, 251, 149, 59, 127, 107, 211, 37, 191, 173, 199, 197, 197, 181, 139, 239,
    47, 211, 7, 107, 37, 73, 149, 37, 73, 109, 113, 199 };
// Indexed by the four bytes of the shutter count combined with XOR, while the table above is
// indexed by the low byte of the serial number.
static const uint8_t nikonCountKeys[256] = { 167, 188, 201, 173, 145, 223, 133, 229, 212, 120, 213, 23, 70, 124, 41, 76,
    77, 3, 233, 37, 104, 17, 134, 179, 189, 247, 111, 97, 34, 162, 38, 52, 42, 190, 30, 70, 20, 104, 157, 68, 24, 194,
    64, 244, 126, 95, 27, 173, 11, 148, 182, 103, 180, 11, 225, 234, 149, 156, 102, 220, 231, 93, 108, 5, 218, 213, 223,
    122, 239, 246, 219, 31, 130, 76, 192, 104, 71, 161, 189, 238, 57, 80, 86, 74, 221, 223, 165, 248, 198, 218, 202,
    144, 202, 1, 66, 157, 139, 12, 115, 67, 117, 5, 148, 222, 36, 179, 128, 52, 229, 44, 220, 155, 63, 202, 51, 69, 208,
    219, 95, 245, 82, 195, 33, 218, 226, 34, 114, 107, 62, 208, 91, 168, 135, 140, 6, 93, 15, 221, 9, 25, 147, 208, 185,
    252, 139, 15, 132, 96, 51, 28, 155, 69, 241, 240, 163, 148, 58, 18, 119, 51, 77, 68, 120, 40, 60, 158, 253, 101, 87,
    22, 148, 107, 251, 89, 208, 200, 34, 54, 219, 210, 99, 152, 67, 161, 4, 135, 134, 247, 166, 38, 187, 214, 89, 77,
    191, 106, 46, 170, 43, 239, 230, 120, 182, 78, 224, 47, 220, 124, 190, 87, 25, 50, 126, 42, 208, 184, 186, 41, 0,
    60, 82, 125, 168, 73, 59, 45, 235, 37, 73, 250, 163, 170, 57, 167, 197, 167, 80, 17, 54, 251, 198, 103, 74, 245,
    165, 18, 101, 126, 176, 223, 175, 78, 179, 97, 127, 47 };

namespace {

// Collects the lines of one note. It refers to the TIFF structure without owning it, so that must
// outlive the note; the readers below hand out only the lines.
struct Note {
    const TiffStructure &tiff;
    TiffDirectory directory;
    bool swapped; // its byte order is not the block's
    std::vector<ExifLine> lines;

    // Lines come in the order of the table, not of the file, and tags that the note lacks are
    // skipped.
    template <size_t Count>
    void addTags(const ExifTagName (&names)[Count])
    {
        for (const ExifTagName &name : names) {
            const TiffEntry *entry = directory.find(name.tag);
            if (!entry)
                continue;
            // The words describe a single value, so an entry with several is shown as plain text
            // even if its row has words.
            const bool enumerated = name.words && entry->count == 1;
            add(name.tag, *entry, exifTranslate(name.label),
                enumerated ? exifWord(name.words, tiff.integer(*entry)) : exifPlainText(tiff, *entry));
        }
    }

    // Treats the value of one tag as an array of 16-bit words and makes a line of each place that
    // the table names.
    template <size_t Count>
    void addWords(int tag, const ExifTagName (&names)[Count])
    {
        const TiffEntry *array = directory.find(tag);
        for (const ExifTagName &name : names) {
            // Older or shorter arrays simply lack the later places, and elements of another size
            // would put every place at the wrong offset.
            if (!array || tiffTypeSize(array->type) != 2 || name.tag >= array->count)
                continue;
            // A made-up entry that covers one word of the array, so that the usual functions can
            // read it. Place 7 lies 14 bytes behind the array's start.
            const TiffEntry word = { array->tag, ZOV_TAG_SSHORT, 1, 0, array->offset + 2u * name.tag, 2 };
            const int64_t value = tiff.integer(word);
            // 0x7FFF is skipped as no value, and so is -1, except for contrast, saturation and
            // sharpness, where it is a step below normal.
            if (value != 0x7FFF && (value != -1 || name.tag == 13 || name.tag == 14 || name.tag == 15))
                add(tag, word, exifTranslate(name.label), exifWord(name.words, value));
        }
    }

    // Keeps the raw bytes beside the readable text. They are turned into the block's byte order,
    // so whoever reads them need not know that the note had its own.
    void add(int tag, const TiffEntry &entry, std::string label, std::string value)
    {
        std::vector<uint8_t> data = tiff.bytes(entry);
        if (swapped)
            tiffSwapValues(data.data(), data.size(), entry.type);
        lines.push_back({ uint16_t(tag), entry.type, std::move(label), std::move(value), std::move(data) });
    }
};

} // namespace

// Builds the lens line from the same array that canonSettings describes.
static void addCanonLens(Note &note)
{
    // The places 22 to 25 of the array, which is why it must hold at least 26 words.
    enum { LensType = 22, Longest, Shortest, UnitsPerMillimetre };
    const int lensTag = 13;
    const TiffEntry *settings = note.directory.find(1);
    if (!settings || settings->count <= UnitsPerMillimetre)
        return;
    // The cast takes the words as unsigned, so values above 32767 do not turn negative.
    const auto word = [&](int index) { return int(uint16_t(note.tiff.integer(*settings, index))); };
    // A camera that leaves the unit at 0 would otherwise cause a division by zero.
    const int units = std::max(word(UnitsPerMillimetre), 1);
    // The shortest length goes first although the array stores the longest first. Words of 1050,
    // 240 and 10 units per millimetre with lens type 5 give "24 105 5". The raw bytes kept with
    // the line are those of the whole array.
    note.add(lensTag, *settings, lensLabel,
        std::to_string(word(Shortest) / units) + ' ' + std::to_string(word(Longest) / units) + ' '
            + std::to_string(word(LensType)));
}

// Restores the data in place, from the serial number and shutter count found in the same note.
static void unscrambleNikon(const Note &note, bool isD50, std::vector<uint8_t> &data)
{
    const TiffEntry *serialEntry = note.directory.find(29);
    const std::string digits = serialEntry ? note.tiff.text(*serialEntry) : "0";
    const bool numeric = !digits.empty() && digits.find_first_not_of("0123456789") == std::string::npos;
    // Only the low byte of a numeric serial counts: 2001234 gives 0x52. A missing serial was set
    // to "0" above and counts as numeric, while an empty one or one with other characters falls
    // back to a constant that depends on the model.
    const uint8_t serial = numeric ? uint8_t(strtoull(digits.c_str(), nullptr, 10)) : isD50 ? 0x22 : 0x60;
    const uint32_t count = uint32_t(note.tiff.integer(note.directory, 167, 0));
    const uint8_t factor = nikonSerialKeys[serial];
    // The bytes of the count are folded into one index: 0x1234 gives 0x34 ^ 0x12 = 0x26. A missing
    // count is taken as 0.
    uint8_t key = nikonCountKeys[uint8_t(count ^ count >> 8 ^ count >> 16 ^ count >> 24)], step = 0x60;
    // The first four bytes hold the version and are not scrambled. Each key builds on the one
    // before, so the loop must start exactly here and may not skip a byte. Key and step both wrap
    // at 256.
    for (size_t i = 4; i < data.size(); i++) {
        key = uint8_t(key + factor * step++);
        data[i] ^= key;
    }
}

// Builds the lens line from a block whose layout depends on its version.
static void addNikonLens(Note &note, bool isD50)
{
    // The order of the bytes from the start of the lens numbers, one byte each.
    enum { Number, Stops, Shortest, Longest, ApertureShortest, ApertureLongest, FieldCount };
    const int lensTag = 152;
    const TiffEntry *entry = note.directory.find(lensTag);
    std::vector<uint8_t> data = entry ? note.tiff.bytes(*entry) : std::vector<uint8_t>();
    if (data.size() < 4)
        return;
    // The version is four digits of text, so "0204" becomes 204.
    const int version = atoi(std::string(data.begin(), data.begin() + 4).c_str());
    // Where the lens numbers begin in each layout. Version 201, for example, starts at 11 and so
    // needs at least 17 bytes.
    const size_t start = version == 100 ? 6 : version < 204 ? 11 : version == 204 ? 12 : 13;
    // The versions between belong to the Nikon 1 system, whose lenses have no such numbers.
    if (version < 100 || (version > 204 && version < 800) || data.size() < start + FieldCount)
        return;
    // Works on the local copy; the line added below still keeps the bytes as the note stores them.
    if (version > 200)
        unscrambleNikon(note, isD50, data);
    const uint8_t *lens = &data[start];
    // A focal length of zero means that there is nothing to tell about a lens.
    if (!lens[Shortest])
        return;
    // Focal lengths are stored on a logarithmic scale on which 24 steps double the value: code 24
    // is 10 mm, and code 80 is 50.4, rounded to 50.
    const auto millimetres = [](int code) { return std::to_string(std::lround(5 * std::exp2(code / 24.0))); };
    const auto aperture = [](int code) {
        // The same scale starting from 1, kept in whole tenths so that one decimal is always
        // shown: code 36 gives 28 and so "2.8", code 48 gives "4.0".
        const long tenths = std::lround(10 * std::exp2(code / 24.0));
        return std::to_string(tenths / 10) + '.' + std::to_string(tenths % 10);
    };
    note.add(lensTag, *entry, lensLabel,
        millimetres(lens[Shortest]) + ' ' + millimetres(lens[Longest]) + ' ' + std::to_string(lens[Number]) + ' '
            + aperture(lens[ApertureShortest]) + ' ' + aperture(lens[ApertureLongest]));
}

static std::vector<ExifLine> readCanon(const ExifBlock &exif, const TiffEntry &entry)
{
    // The note ends with a TIFF header that tells where it stood when its offsets were made.
    // Programs that move it leave both as they were.
    const uint64_t footer = entry.offset + entry.size - 8;
    // The footer counts only if it repeats the first four bytes of the block, its byte order and
    // TIFF number. Otherwise the note is taken to be where it was made. The caller has checked
    // that the note is longer than these eight bytes.
    const bool hasFooter = exif.tiff.number(footer, 4) == exif.tiff.number(0, 4);
    const uint64_t madeAt = hasFooter ? exif.tiff.number(footer + 4, 4) : entry.offset;
    // Declared out here so that the buffer lasts for all reading through the structure opened on
    // it.
    std::vector<uint8_t> restored;
    TiffStructure tiff = exif.tiff;
    // The old place must leave room for the eight bytes of header, and the upper bound keeps a
    // damaged footer from asking for a huge buffer.
    const bool moved = madeAt != entry.offset && madeAt >= 8 && madeAt < 0x10000;
    if (moved) {
        // Rebuilds the surroundings that the offsets expect: the header, zeros up to the old
        // place, then the note. A note of 500 bytes made at 900 and now at 1200 gives a buffer of
        // 1400 bytes in which it stands at 900 again.
        restored.assign(exif.at(0), exif.at(8));
        restored.resize(madeAt);
        restored.insert(restored.end(), exif.at(entry.offset), exif.at(entry.offset + entry.size));
        tiff.open(restored.data(), restored.size());
    }
    Note note = { tiff, {}, false, {} };
    if (!tiff.readDirectory(moved ? madeAt : entry.offset, &note.directory))
        return {};
    note.addWords(1, canonSettings);
    note.addWords(4, canonShot);
    note.addTags(canonTags);
    addCanonLens(note);
    return std::move(note.lines);
}

// Handles three layouts. Without a signature, the directory starts the note; an early note has it
// 8 bytes in; both count offsets from the block's start. Other signed notes carry a TIFF header of
// their own behind 10 bytes, with its own byte order and offsets that count from there.
static std::vector<ExifLine> readNikon(const ExifBlock &exif, const TiffEntry &entry)
{
    const size_t signatureSize = 10;
    const uint8_t *start = exif.at(entry.offset);
    // Six bytes take in the zero that ends the name.
    const bool hasSignature = memcmp(start, "Nikon", 6) == 0;
    const bool early = hasSignature && start[6] == 1;
    TiffStructure tiff = exif.tiff;
    uint64_t offset = entry.offset + (early ? 8 : 0);
    if (hasSignature && !early) {
        // The structure reaches to the end of the block, not of the note, so values behind the
        // note's declared length can still be read.
        if (!tiff.open(start + signatureSize, exif.tiff.size() - entry.offset - signatureSize))
            return {};
        offset = tiff.firstOffset();
    }
    Note note = { tiff, {}, tiff.isBigEndian() != exif.tiff.isBigEndian(), {} };
    if (!tiff.readDirectory(offset, &note.directory))
        return {};
    if (early) {
        note.addTags(earlyNikonTags);
    } else {
        // The model only matters for the fallback key used when the serial number is not numeric.
        const TiffEntry *model = exif.find(ZOV_IFD_MAIN, TiffTag::Model);
        note.addTags(nikonTags);
        addNikonLens(note, model && exif.tiff.text(*model) == "NIKON D50");
    }
    return std::move(note.lines);
}

// Picks the reader by the start of the maker's name, whatever its case, so "NIKON CORPORATION"
// matches too. Other makers give no lines.
std::vector<ExifLine> exifReadMakerNote(const ExifBlock &exif)
{
    const TiffEntry *make = exif.find(ZOV_IFD_MAIN, TiffTag::Make);
    const TiffEntry *entry = exif.find(ZOV_IFD_EXIF, TiffTag::MakerNote);
    // 18 bytes cover Nikon's signature of 10 and a TIFF header of 8, so the readers can look at
    // these, and at Canon's footer, without checks of their own.
    if (!make || !entry || entry->size < 18)
        return {};
    const std::string maker = exif.tiff.text(*make);
    if (strncasecmp(maker.c_str(), "Canon", 5) == 0)
        return readCanon(exif, *entry);
    if (strncasecmp(maker.c_str(), "Nikon", 5) == 0)
        return readNikon(exif, *entry);
    return {};
}
