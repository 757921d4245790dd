// EXIF values as people read them.
#include "libzov/metadata/exiftags.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <cstring>

// Not printf: callers read these numbers back, and the user's locale may write a comma.
static std::string fixed(double value, int decimals)
{
    char text[48];
    const auto result = std::to_chars(text, std::end(text), value, std::chars_format::fixed, decimals);
    // Infinity, NaN and numbers too long for the buffer, such as 1e60, all become "0", so callers
    // need no check of their own.
    return result.ec == std::errc() && std::isfinite(value) ? std::string(text, result.ptr) : "0";
}

static std::string rounded(double value, int decimals)
{
    std::string text = fixed(value, decimals);
    // Zeros are cut only after a decimal point, or "100" would shrink to "1". "2.80" becomes
    // "2.8", and "5.00" becomes first "5." and then "5".
    if (text.find('.') != std::string::npos) {
        text.erase(text.find_last_not_of('0') + 1);
        text.erase(text.find_last_not_of('.') + 1);
    }
    // A small negative number such as -0.001 at two decimals arrives here as "-0".
    return text == "-0" ? "0" : text;
}

static std::string general(double value)
{
    char text[48];
    const auto result = std::to_chars(text, std::end(text), value, std::chars_format::general, 6);
    return std::isfinite(value) ? std::string(text, result.ptr) : "0";
}

static std::string secondsText(double seconds)
{
    // Written as a negation so that NaN, which fails both comparisons, also goes to rounded and
    // gives "0". 0.004 becomes "1/250", 2.5 stays "2.5".
    if (!(seconds > 0 && seconds < 0.95))
        return rounded(seconds, 1);
    // Cameras call 0.4 s "1/2.5", not "1/3".
    return "1/" + rounded(1 / seconds, seconds > 0.26 ? 1 : 0);
}

static std::string degreesText(const TiffStructure &tiff, const TiffEntry &entry)
{
    if (std::isnan(tiff.real(entry)))
        return {};
    double seconds = 0;
    // Builds total seconds in base 60, so fractions in any part carry down: 48, 51.5, 0 gives 51
    // minutes and 30 seconds. Signs are dropped. The limit also turns NaN into 0 and keeps the sum
    // well inside 64 bits.
    for (uint32_t i = 0; i < 3; i++) {
        const double part = std::fabs(tiff.real(entry, i));
        seconds = seconds * 60 + (part < 1e9 ? part : 0);
    }
    // Rounding comes before splitting, so the seconds cannot show as 60.00: 10, 59, 59.999 becomes
    // 3960000 hundredths, which is 11 degrees, 0 minutes and 0.00 seconds.
    const int64_t hundredths = std::llround(seconds * 100);
    return std::to_string(hundredths / 360000) + "\xB0 " + std::to_string(hundredths / 6000 % 60) + "' "
        + fixed(hundredths % 6000 / 100.0, 2) + '"';
}

static std::string timeText(const TiffStructure &tiff, const TiffEntry &entry)
{
    std::string text;
    for (uint32_t i = 0; i < 3; i++) {
        const double part = tiff.real(entry, i);
        text += (i ? ":" : "") + std::string(part >= 10 ? "" : "0") + rounded(part, 2);
    }
    return text;
}

// Bit 0 says whether the flash fired, bits 1 and 2 tell of the returned light, bits 3 and 4 give
// the mode, bit 5 means no flash and bit 6 red-eye reduction. 0x59 gives "Flash fired, auto mode,
// red-eye reduction mode". The masks keep both table indices within 0 to 3.
static std::string flashText(int64_t bits)
{
    static const char *const modes[] = { "", ", compulsory flash mode", ", compulsory flash mode", ", auto mode" };
    static const char *const returns[] = { "", "", ", return light not detected", ", return light detected" };
    if (bits & 0x20)
        return "No flash function";
    return std::string(bits & 1 ? "Flash fired" : "Flash did not fire") + modes[bits >> 3 & 3] + returns[bits >> 1 & 3]
        + (bits & 0x40 ? ", red-eye reduction mode" : "");
}

// Converts UTF-16 to UTF-8 up to the first zero unit; an odd last byte is ignored.
static std::string utf16Text(const uint8_t *bytes, size_t size, bool bigEndian)
{
    std::string text;
    for (size_t at = 0; at + 2 <= size; at += 2) {
        uint32_t code = uint32_t(tiffLoad(bytes + at, 2, bigEndian));
        if (code == 0)
            break;
        // A high surrogate takes the next unit with it, and each gives ten bits: D83D DE00 becomes
        // 0x1F600.
        if ((code & 0xFC00) == 0xD800 && at + 4 <= size) {
            at += 2;
            code = 0x10000 + ((code & 0x3FF) << 10 | (tiffLoad(bytes + at, 2, bigEndian) & 0x3FF));
        }
        const int more = code < 0x80 ? 0 : code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
        // The shift puts the UTF-8 length mark in the low byte: C0, E0 or F0 for one, two or three
        // following bytes. 0xE9 needs one and becomes C3 A9.
        text += char(more ? (0xFF80 >> more) | code >> (6 * more) : code);
        for (int i = more - 1; i >= 0; i--)
            text += char(0x80 | (code >> (6 * i) & 0x3F));
    }
    return text;
}

// Eight bytes name the character code of the rest.
static std::string codedText(const TiffStructure &tiff, const TiffEntry &entry)
{
    const std::vector<uint8_t> bytes = tiff.bytes(entry);
    if (bytes.size() <= 8)
        return {};
    // Only UTF-16 text depends on the byte order of the block. Other text is copied as it is, up
    // to the first zero.
    std::string text = memcmp(bytes.data(), "UNICODE", 7) == 0
        ? utf16Text(&bytes[8], bytes.size() - 8, tiff.isBigEndian())
        : std::string(bytes.begin() + 8, std::find(bytes.begin() + 8, bytes.end(), 0));
    // Drops the blanks that pad the field; a text of blanks only becomes empty, as npos + 1 is 0.
    return text.erase(text.find_last_not_of(' ') + 1);
}

std::string exifPlainText(const TiffStructure &tiff, const TiffEntry &entry)
{
    const uint32_t mostNumbers = 64;
    if (entry.type == ZOV_TAG_ASCII)
        return tiff.text(entry);
    if (entry.count > mostNumbers)
        return {};
    std::string text;
    for (uint32_t i = 0; i < entry.count; i++) {
        const double value = tiff.real(entry, i);
        // Whole numbers avoid general, whose six digits would turn 1234567 into "1.23457e+06". NaN
        // is not equal to itself, so it goes to general and gives "0".
        text += (i ? " " : "") + (value == std::floor(value) ? fixed(value, 0) : general(value));
    }
    return text;
}

// True means that the tag was dealt with here, even if the text is empty; false sends
// exifValueText on to the word lists and plain numbers.
static bool gpsText(const TiffStructure &tiff, const TiffEntry &entry, std::string *text)
{
    if (entry.tag == 2 || entry.tag == 4 || entry.tag == 20 || entry.tag == 22)
        *text = degreesText(tiff, entry);
    else if (entry.tag == 7)
        *text = timeText(tiff, entry);
    else if (entry.tag == 27 || entry.tag == 28)
        *text = codedText(tiff, entry);
    else
        return false;
    return true;
}

static bool photoText(const TiffStructure &tiff, const TiffEntry &entry, std::string *text)
{
    const double value = tiff.real(entry);
    switch (entry.tag) {
    case 33434: // exposure time
        *text = secondsText(value);
        return true;
    // The APEX value is a negative power of two: 7 means 2^-7 s and gives "1/128". The limit of 64
    // also catches NaN, which then gives "0".
    case 37377: // shutter speed, APEX
        *text = secondsText(std::fabs(value) < 64 ? std::exp2(-value) : 0);
        return true;
    case 33437: // f-number
    case 37386: // focal length
        *text = rounded(value, 1);
        return true;
    // The f-number is 2^(value / 2), so 5 gives "5.7".
    case 37378: // aperture and largest aperture, APEX
    case 37381:
        *text = rounded(std::fabs(value) < 64 ? std::exp2(value / 2) : 0, 1);
        return true;
    // The plus sign starts where two decimals no longer round to zero: 0.333 gives "+0.33", but
    // 0.004 gives "0".
    case 37380: // exposure bias
        *text = (value >= 0.005 ? "+" : "") + rounded(value, 2);
        return true;
    case 37385:
        *text = flashText(tiff.integer(entry));
        return true;
    case 37510: // user comment
        *text = codedText(tiff, entry);
        return true;
    case 2: // versions: four digits
    case 36864:
    case 40960:
        *text = tiff.text(entry);
        return true;
    case TiffTag::MakerNote:
        return true;
    }
    // The XP tags hold UTF-16 in little-endian order even in a big-endian block, hence the fixed
    // false below.
    if (entry.tag < 40091 || entry.tag > 40095)
        return false;
    const std::vector<uint8_t> bytes = tiff.bytes(entry);
    *text = utf16Text(bytes.data(), bytes.size(), false);
    return true;
}

std::string exifValueText(const TiffStructure &tiff, int kind, const TiffEntry &entry)
{
    std::string text;
    // A user comment goes on to codedText even when typed as ASCII, because its first eight bytes
    // are a code name and not text.
    if (entry.type == ZOV_TAG_ASCII && entry.tag != 37510)
        return tiff.text(entry);
    if (entry.count == 0 || (kind == ZOV_IFD_GPS ? gpsText : photoText)(tiff, entry, &text))
        return text;
    const ExifTagName *name = exifFindTag(kind, entry.tag);
    // A word list fits a single value only; orientation 6 gives "Right-top", while several values
    // are listed as numbers.
    return name && name->words && entry.count == 1 ? exifWord(name->words, tiff.integer(entry))
                                                   : exifPlainText(tiff, entry);
}

// The directories argument is a mask of kinds, and the first matching directory that has the tag
// decides, even if its text is empty. The caller frees the result; null means that the tag was not
// found or memory ran out.
char *zovExifGetTagText(const ZOV_METADATA_BLOCK *list, int directories, int tag)
{
    ExifBlock exif;
    exif.open(list);
    for (const TiffDirectory &directory : exif.directories) {
        if (const TiffEntry *entry = directory.kind & directories ? directory.find(tag) : nullptr)
            return strdup(exifValueText(exif.tiff, directory.kind, *entry).c_str());
    }
    return nullptr;
}

static std::vector<ExifLine> describeDirectory(const ExifBlock &exif, const TiffDirectory &directory)
{
    std::vector<ExifLine> lines;
    // Entries of a crafted block may all name the same large value.
    uint64_t budget = exif.tiff.size() * 2;
    for (const TiffEntry &entry : directory.entries) {
        // Pointer entries only lead to other directories. An entry above the remaining budget is
        // skipped without ending the loop, so smaller ones after it still appear: with 1000 bytes,
        // two values of 900 pass, a third does not, and one of 4 does.
        if (entry.tag == TiffTag::ExifPointer || entry.tag == TiffTag::GpsPointer
            || entry.tag == TiffTag::InteropPointer || entry.size > budget)
            continue;
        budget -= entry.size;
        char number[8];
        snprintf(number, sizeof number, "0x%04X", entry.tag);
        const ExifTagName *name = exifFindTag(directory.kind, entry.tag);
        lines.push_back({ entry.tag, entry.type, name ? exifTranslate(name->label) : number,
            exifValueText(exif.tiff, directory.kind, entry), exif.tiff.bytes(entry) });
    }
    return lines;
}

static bool addDirectory(ZOV_EXIF *exif, int kind, const std::vector<ExifLine> &lines)
{
    if (lines.empty())
        return true;
    // Counted before its entries are allocated, so that zovExifFree also reaches a directory left
    // half-built by a failure. The caller must have reserved the slot.
    ZOV_EXIF_DIRECTORY &directory = exif->directories[exif->count++];
    directory.kind = kind;
    directory.entries = static_cast<ZOV_EXIF_ENTRY *>(calloc(lines.size(), sizeof(ZOV_EXIF_ENTRY)));
    if (!directory.entries)
        return false;
    for (const ExifLine &line : lines) {
        ZOV_EXIF_ENTRY &entry = directory.entries[directory.count++];
        // The data gets two zero bytes beyond its reported size, enough to end 8-bit or 16-bit
        // text. A null value stands for no text, so only label and data are checked.
        entry = { line.tag, line.type, strdup(line.label.c_str()),
            line.value.empty() ? nullptr : strdup(line.value.c_str()),
            static_cast<uint8_t *>(calloc(1, line.data.size() + 2)), uint32_t(line.data.size()) };
        if (!entry.label || !entry.data)
            return false;
        std::copy(line.data.begin(), line.data.end(), entry.data);
    }
    return true;
}

// Builds a tree that the caller releases with zovExifFree. Directories without lines are left out,
// and a failed allocation that is noticed on the way discards the whole tree.
ZOV_EXIF *zovExifParse(const ZOV_METADATA_BLOCK *list)
{
    ExifBlock exif;
    auto *parsed = exif.open(list) ? static_cast<ZOV_EXIF *>(calloc(1, sizeof(ZOV_EXIF))) : nullptr;
    if (!parsed)
        return nullptr;
    zovExifLoadLabels();
    parsed->bigEndian = exif.tiff.isBigEndian();
    // The extra slot is for the maker notes, which are added last.
    parsed->directories
        = static_cast<ZOV_EXIF_DIRECTORY *>(calloc(exif.directories.size() + 1, sizeof(ZOV_EXIF_DIRECTORY)));
    bool ok = parsed->directories;
    for (const TiffDirectory &directory : exif.directories)
        ok = ok && addDirectory(parsed, directory.kind, describeDirectory(exif, directory));
    if (ok && addDirectory(parsed, ZOV_IFD_MAKER_NOTES, exifReadMakerNote(exif)))
        return parsed;
    zovExifFree(parsed);
    return nullptr;
}

// Accepts null and partly built trees: calloc left unfilled pointers and counts at zero, and free
// ignores null.
void zovExifFree(ZOV_EXIF *exif)
{
    if (!exif)
        return;
    for (int d = 0; d < exif->count; d++) {
        const ZOV_EXIF_DIRECTORY &directory = exif->directories[d];
        for (int i = 0; i < directory.count; i++) {
            free(directory.entries[i].label);
            free(directory.entries[i].value);
            free(directory.entries[i].data);
        }
        free(directory.entries);
    }
    free(exif->directories);
    free(exif);
}
