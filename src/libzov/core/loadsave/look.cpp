// Opens what was written before a file goes for it.
#include "libzov/core/resultlook.h"
#include "libzov/core/stream.h"
#include "libzov/core/table/formattable.h"
#include "libzov/core/zov.h"
#include "libzov/metadata/tiffstructure.h"

#include <algorithm>
#include <string>

// The mark has to be the very last bytes, so a file with anything after it does not match, even
// one more line break.
static bool endsWith(ZOV_STREAM *stream, std::string_view mark)
{
    std::string last(mark.size(), '\0');
    return zovSeek(stream, stream->size - int64_t(mark.size())) && zovRead(last.data(), last.size(), 1, stream) == 1
        && last == mark;
}

// The place holds a little-endian length that leaves out the first `notCounted` bytes. A WebP file
// of 1000 bytes, for instance, stores 992 at offset 4, and 992 + 8 gives the stream's size again.
// A longer file fails as well as a shorter one.
static bool hasLengthAt(ZOV_STREAM *stream, int64_t place, int64_t notCounted)
{
    return zovSeek(stream, place) && zovReadLongLE(stream) + notCounted == stream->size;
}

// Follows the chain of directories and asks of each page that every strip lies inside the file. No
// pixel is decoded. A page without strip tags counts as not whole.
static bool hasAllStrips(ZOV_STREAM *stream)
{
    TiffStructure tiff;
    if (!tiff.open(stream->file, uint64_t(stream->size)))
        return false;
    const std::vector<uint64_t> pages = tiff.chain();
    return std::all_of(pages.begin(), pages.end(), [&](uint64_t page) {
        TiffDirectory directory;
        const bool isRead = tiff.readDirectory(page, &directory) && !directory.isCutOff;
        const TiffEntry *places = directory.find(TiffTag::StripOffsets),
                        *sizes = directory.find(TiffTag::StripByteCounts);
        // The counts must agree because std::equal() below takes its length from the starts alone.
        if (!isRead || !places || !sizes || places->count != sizes->count)
            return false;
        const std::vector<uint64_t> starts = tiff.integers(*places), lengths = tiff.integers(*sizes);
        return std::equal(starts.begin(), starts.end(), lengths.begin(),
            [&](uint64_t start, uint64_t length) { return tiff.contains(start, length); });
    });
}

// How the everyday formats tell a cut file, whose head may be whole. All others are decoded.
static constexpr struct {
    // Compared with zovGetFormatName() of the format that was written.
    std::string_view format;
    // Looks at the bytes alone; zovIsWholeResult() compares size and page count afterwards.
    bool (*isThere)(ZOV_STREAM *stream);
} ends[] = {
    { "jpeg", [](ZOV_STREAM *stream) { return endsWith(stream, "\xFF\xD9"); } },
    { "png", [](ZOV_STREAM *stream) { return endsWith(stream, "IEND\xAE\x42\x60\x82"); } },
    { "gif", [](ZOV_STREAM *stream) { return endsWith(stream, ";"); } },
    { "tiff", hasAllStrips },
    { "webp", [](ZOV_STREAM *stream) { return hasLengthAt(stream, 4, 8); } },
    { "bmp", [](ZOV_STREAM *stream) { return hasLengthAt(stream, 2, 0); } },
    { "emf", [](ZOV_STREAM *stream) { return hasLengthAt(stream, 48, 0); } },
    { "pdf", [](ZOV_STREAM *stream) { return endsWith(stream, "%%EOF\n"); } },
    { "ps", [](ZOV_STREAM *stream) { return endsWith(stream, "%%EOF\n"); } },
};

static bool isOneOf(int format, std::initializer_list<std::string_view> names)
{
    return std::find(names.begin(), names.end(), zovGetFormatName(format)) != names.end();
}

// Sides are compared in sorted order, so 600 x 800 matches 800 x 600 when the codec has turned the
// picture. A width of 0, which zovMultiPageEnd() passes, leaves the page count as the only test.
static bool isAsWritten(const ZOV_FILEINFO &found, const ZovWrittenPicture &written)
{
    // A page has a size in points, others are filled up to whole words. A codec turns the picture as its metadata say.
    const bool sameSize = !written.width || isOneOf(written.formatIndex, { "pdf", "ps", "emf", "palm", "grob" })
        || std::minmax<int>(found.width, found.height) == std::minmax(written.width, written.height);
    return sameSize && found.imageCount == written.pages;
}

// Loads every page in turn and stops at the first that fails or differs.
static bool isDecoded(const char *path, const ZovWrittenPicture &written)
{
    ZOV_LOAD_PARAMS params;
    zovSetDefaultLoadParams(&params);
    params.formatIndex = int16_t(written.formatIndex);
    bool isWhole = true;
    for (; isWhole && params.imageIndex < written.pages; ++params.imageIndex) {
        ZovScopedBitmap picture;
        // Filled anew for each page and freed below even when the load failed.
        ZOV_FILEINFO found = {};
        isWhole = !zovLoadBitmap(path, &picture, &params, &found) && isAsWritten(found, written);
        zovFreeFileInformation(&found);
    }
    return isWhole;
}

bool zovCanLookAtResults(int formatIndex)
{
    const bool isReadable = zovFormatIsReadable(formatIndex) || isOneOf(formatIndex, { "guetzli" }); // which is JPEG
    const bool needsGhostscript = isOneOf(formatIndex, { "pdf", "ps" });
    // The pixels of a grid lie in a file of their own, and the others have no head.
    return isReadable && (!needsGhostscript || zovGhostscriptAvailable())
        && !isOneOf(formatIndex, { "arcib", "raw", "rawe", "uyvy", "uyvyi" });
}

// Answers true for a format that cannot be looked at, so true does not prove that the file was
// read. A format with a row in `ends` gets the cheap test, any other is decoded in full.
bool zovIsWholeResult(const char *path, const ZovWrittenPicture &written)
{
    if (!zovCanLookAtResults(written.formatIndex))
        return true;
    const auto end = std::find_if(std::begin(ends), std::end(ends),
        [&](const auto &row) { return row.format == zovGetFormatName(written.formatIndex); });
    if (end == std::end(ends))
        return isDecoded(path, written);
    const ZovStreamPtr stream = zovOpenFileForReading(path);
    // Starts empty because the free below also runs when the chain of tests stops before anything
    // fills it.
    ZOV_FILEINFO found = {};
    // The order matters: a null stream must not reach isThere(), and the head is read only once
    // the end is known to be there.
    const bool isWhole = stream && end->isThere(stream.get())
        && !zovGetFileInformation(path, written.formatIndex, 0, &found) && isAsWritten(found, written);
    zovFreeFileInformation(&found);
    return isWhole;
}
