/*
 * Finds out when and where a film was taken and hands that on as an EXIF block. readOrigin walks
 * the boxes of the file as far as "moov" and gathers the movie header, the keyed texts and the
 * place note of "udta". Only when all of them are read does it choose, the keyed texts first.
 * zovReadFilmOrigin puts the outcome into a tag list and builds the block from it; a film that
 * tells neither date nor place gives ZOV_OK and no block.
 */
#include "libzov/core/films.h"

#include "libzov/core/guarded.h"
#include "libzov/core/zovblocks.h"
#include "libzov/formats/codecs/boxes.h"
#include "libzov/metadata/tiffstructure.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <ctime>

using Bytes = std::vector<uint8_t>;

namespace {

struct FilmOrigin {
    tm taken = {};
    bool hasDate = false;
    double latitude = 0, longitude = 0, altitude = 0;
    bool hasPlace = false;
};

// Texts by their keys, "com.apple.quicktime.creationdate"
using FilmTexts = std::map<std::string, std::string>;

} // namespace

static std::string textOf(ByteReader in)
{
    return { reinterpret_cast<const char *>(in.current()), in.left() };
}

// An hour's film has thousands of pieces behind the box that counts.
template <typename Visit>
static void visitBoxes(ZOV_STREAM *stream, int64_t place, int64_t end, const Visit &visit)
{
    // A bound on the work for files with endless tiny boxes. The walk also ends where no further
    // box is found or where the visitor returns false.
    constexpr int mostBoxes = 1000;
    for (int count = 0; count < mostBoxes; ++count) {
        const std::optional<ZovBoxPlace> box = zovBoxAt(stream, place, end);
        if (!box || !visit(*box))
            return;
        place = box->end;
    }
}

// Nothing for one with a cover picture.
static ByteReader readSmallBox(ZOV_STREAM *stream, const ZovBoxPlace &box, ZovBuffer *buffer)
{
    // The reader points into the buffer, so the buffer must outlive it and must not be filled
    // again while it is in use. A box that is too large or cannot be read gives an empty reader,
    // which callers treat like a box without content.
    constexpr int64_t largest = 256 << 10;
    const int64_t size = box.end - box.content;
    if (size > largest || !zovSeek(stream, box.content) || zovReadBlock(stream, uint64_t(size), buffer))
        return {};
    return { buffer->data(), buffer->size() };
}

// The list "keys" names what the entries of "ilst" tell, by numbers from 1.
static void readTexts(ByteReader meta, FilmTexts *texts)
{
    constexpr int fullHead = 4, typeAndLocale = 8;
    // Looks ahead on a copy. In QuickTime files the first inner box starts at once, so "hdlr"
    // stands at byte 4, behind its size; elsewhere four more bytes come first and have to be
    // skipped.
    ByteReader afterSize = meta;
    afterSize.skip(sizeof(uint32_t));
    if (!afterSize.match("hdlr")) // a version stands before it, except in QuickTime files
        meta.skip(fullHead);
    std::vector<std::string> keys;
    for (ZovBox &box : zovBoxesIn(meta)) {
        if (box.type == "keys") {
            box.content.skip(fullHead + sizeof(uint32_t));
            for (const ZovBox &key : zovBoxesIn(box.content))
                keys.push_back(textOf(key.content));
        } else if (box.type == "ilst") {
            for (const ZovBox &entry : zovBoxesIn(box.content)) {
                // The type of an entry is not a name but the key's number in four bytes. Number 0
                // wraps round in number - 1 to the largest value and fails the test below, and so
                // does any number while no "keys" box has been read.
                const uint32_t number = ByteReader(entry.type.data(), entry.type.size()).be32();
                for (ZovBox &value : zovBoxesIn(entry.content)) {
                    if (value.type == "data" && value.content.skip(typeAndLocale) && number - 1 < keys.size())
                        (*texts)[keys[number - 1]] = textOf(value.content);
                }
            }
        }
    }
}

static bool isFromPhone(const FilmTexts &texts)
{
    return std::any_of(texts.begin(), texts.end(), [](const auto &text) {
        return text.first.rfind("com.apple.", 0) == 0 || text.first.rfind("com.android.", 0) == 0;
    });
}

// "2024-05-01T14:03:22+0200" is what the clock showed there. With "Z", nobody knows what it showed.
static bool readDate(const std::string &text, tm *date)
{
    // The zone is optional, so six fields are enough. Only its first character is read: the +0200
    // of the example is not added, and 14:03:22 stays as it is.
    char zone = 0;
    if (std::sscanf(text.c_str(), "%4d-%2d-%2dT%2d:%2d:%2d%c", &date->tm_year, &date->tm_mon, &date->tm_mday,
            &date->tm_hour, &date->tm_min, &date->tm_sec, &zone)
        < 6)
        return false;
    date->tm_year -= 1900;
    --date->tm_mon;
    // timegm is used to check the date and to get a moment from it. Only for "Z" is that moment
    // turned into the local time of this computer.
    const time_t moment = timegm(date);
    return moment > 0 && (zone != 'Z' || localtime_r(&moment, date));
}

// Phones store the time in Greenwich, as the format wants it, cameras what their clock shows. Clocks that were never
// set give 0, or a year before there were any such films.
static bool readDate(ByteReader movieHeader, bool inUtc, tm *date)
{
    constexpr int64_t from1904To1970 = 2082844800;
    // The top byte is the version; any but 0 means times of 64 bits.
    const bool isLong = movieHeader.be32() >> 24;
    const uint64_t seconds = isLong ? movieHeader.be64() : movieHeader.be32();
    // A clock at 0 gives -2082844800 here, because the unsigned difference wraps and becomes
    // negative as a time_t. The test for moment > 0 then refuses it, like all dates up to the
    // start of 1970.
    const time_t moment = time_t(seconds - from1904To1970);
    return movieHeader.ok() && moment > 0 && (inUtc ? localtime_r(&moment, date) : gmtime_r(&moment, date));
}

// Steps over a number with its sign.
static bool readSigned(std::string_view *text, double *number)
{
    // The search starts behind the sign, so the length covers the sign and the number and ends at
    // the next sign or the slash. The sign is handled by hand because from_chars takes no "+". On
    // failure, text and number stay unchanged.
    const size_t length = std::min(text->find_first_not_of("0123456789.", 1), text->size());
    const bool isNegative = text->substr(0, 1) == "-";
    const char *const start = text->data() + 1;
    if ((!isNegative && text->substr(0, 1) != "+")
        || std::from_chars(start, text->data() + length, *number).ec != std::errc())
        return false;
    *number = isNegative ? -*number : *number;
    text->remove_prefix(length);
    return true;
}

// "+27.5916+086.5640+8850/". Where degrees have more than two and three digits, minutes follow them.
static bool readPlace(std::string_view text, FilmOrigin *origin)
{
    // Counts the digits between the sign and the first other character: "+27.5916" has 2 and
    // passes, "+2735.5" has 4 and is refused. It looks at what is left of the text, so the test
    // for 3 digits must come after the latitude has been stepped over.
    const auto hasDigits = [&](size_t count) { return text.find_first_not_of("0123456789", 1) == 1 + count; };
    const bool isRead = hasDigits(2) && readSigned(&text, &origin->latitude) && hasDigits(3)
        && readSigned(&text, &origin->longitude) && std::abs(origin->latitude) <= 90
        && std::abs(origin->longitude) <= 180;
    // The altitude may be missing: in "+27.5916+086.5640/" only the slash is left, and the place
    // still counts.
    if (isRead && !readSigned(&text, &origin->altitude))
        origin->altitude = 0;
    return isRead;
}

static FilmOrigin readOrigin(ZOV_STREAM *stream)
{
    // The movie header has a buffer of its own because it is read only after the walk, when the
    // other one may have been filled again. The texts are copied out at once and can share theirs.
    ZovBuffer header, buffer;
    FilmTexts texts;
    std::string note;
    const auto visitPart = [&](const ZovBoxPlace &part) {
        if (part.type == "mvhd") {
            readSmallBox(stream, part, &header);
        } else if (part.type == "meta") {
            readTexts(readSmallBox(stream, part, &buffer), &texts);
        } else if (part.type == "udta") {
            constexpr int lengthAndLanguage = 4;
            for (ZovBox &entry : zovBoxesIn(readSmallBox(stream, part, &buffer))) {
                if (entry.type == "meta") // where other programs put what the phone has written
                    readTexts(entry.content, &texts);
                else if (entry.type == "\xA9xyz" && entry.content.skip(lengthAndLanguage))
                    note = textOf(entry.content);
            }
        }
        return true;
    };
    visitBoxes(stream, 0, stream->size, [&](const ZovBoxPlace &box) {
        const bool isMovie = box.type == "moov";
        if (isMovie)
            visitBoxes(stream, box.content, box.end, visitPart);
        return !isMovie;
    });

    // This must come before the lookups below: operator[] adds a missing key, and a key that
    // begins with "com.apple." would make every film look like a phone's.
    const bool inUtc = isFromPhone(texts);
    FilmOrigin origin;
    // A text that fails may leave some fields of the date filled. The movie header then overwrites
    // them, or hasDate stays false and nobody reads them.
    origin.hasDate = readDate(texts["com.apple.quicktime.creationdate"], &origin.taken)
        || readDate(ByteReader(header.data(), header.size()), inUtc, &origin.taken);
    origin.hasPlace = readPlace(texts["com.apple.quicktime.location.ISO6709"], &origin) || readPlace(note, &origin);
    return origin;
}

static Bytes rationals(std::initializer_list<std::pair<double, int>> values)
{
    Bytes bytes;
    for (const auto &[value, denominator] : values) {
        // Each value takes eight bytes, numerator and denominator. Values must not be negative, so
        // callers pass the absolute value and store the direction apart.
        tiffAppend(bytes, 4, false, uint64_t(std::llround(value * denominator)));
        tiffAppend(bytes, 4, false, uint64_t(denominator));
    }
    return bytes;
}

static void addPlace(ZOV_TAG_LIST *list, const FilmOrigin &origin)
{
    enum { versionTag, latitudeTag = 2, longitudeTag = 4, altitudeTag = 6 }; // before each stands its direction
    const auto addAngle = [&](int tag, double angle, const char *direction) {
        constexpr int second = 3600, parts = 10000;
        // Rounding to the stored precision comes before the split. Otherwise 59.99999 seconds
        // would be written as 60 with the minutes one too low. 27.5916 degrees are 99329.76
        // seconds and give 27, 35 and 297600/10000.
        const double size = std::round(std::abs(angle) * second * parts) / parts, degrees = std::floor(size / second);
        const double minutes = std::floor((size - degrees * second) / 60);
        const Bytes value
            = rationals({ { degrees, 1 }, { minutes, 1 }, { size - degrees * second - minutes * 60, parts } });
        tagListAdd(list, ZOV_IFD_GPS, tag - 1, ZOV_TAG_ASCII, 2, direction);
        tagListAdd(list, ZOV_IFD_GPS, tag, ZOV_TAG_RATIONAL, 3, value.data());
    };
    tagListAdd(list, ZOV_IFD_GPS, versionTag, ZOV_TAG_BYTE, 4, "\2\3\0\0");
    addAngle(latitudeTag, origin.latitude, origin.latitude < 0 ? "S" : "N");
    addAngle(longitudeTag, origin.longitude, origin.longitude < 0 ? "W" : "E");
    if (origin.altitude != 0) {
        tagListAdd(list, ZOV_IFD_GPS, altitudeTag - 1, ZOV_TAG_BYTE, 1, origin.altitude < 0 ? "\1" : "");
        tagListAdd(list, ZOV_IFD_GPS, altitudeTag, ZOV_TAG_RATIONAL, 1,
            rationals({ { std::abs(origin.altitude), 100 } }).data());
    }
}

int zovReadFilmOrigin(const char *path, ZOV_METADATA_BLOCK **blocks)
{
    return zovGuarded([&] {
        const ZovStreamPtr stream = zovOpenFileForReading(path);
        if (!stream)
            return int(ZOV_CANNOT_OPEN);
        const FilmOrigin origin = readOrigin(stream.get());
        const std::unique_ptr<ZOV_TAG_LIST, decltype(&zovExifFreeTagList)> list(
            static_cast<ZOV_TAG_LIST *>(std::calloc(1, sizeof(ZOV_TAG_LIST))), zovExifFreeTagList);
        if (!list)
            return int(ZOV_NO_MEMORY);
        // Room for "2024:05:01 14:03:22", 19 characters, and the closing zero, which counts in the
        // tag's length. A year of five digits does not fit; strftime then returns 0 and the date
        // is left out.
        char date[20];
        if (origin.hasDate && std::strftime(date, sizeof date, "%Y:%m:%d %H:%M:%S", &origin.taken)) {
            tagListAdd(list.get(), ZOV_IFD_EXIF, TiffTag::DateTimeOriginal, ZOV_TAG_ASCII, sizeof date, date);
        }
        if (origin.hasPlace)
            addPlace(list.get(), origin);
        ZOV_METADATA_BLOCK *block = list->count ? zovBuildExifBlock(list.get()) : nullptr;
        if (block)
            zovAppendMetadataBlock(blocks, block->type, block->data, size_t(block->size));
        zovFreeMetadataBlocks(&block);
        return int(ZOV_OK);
    });
}
