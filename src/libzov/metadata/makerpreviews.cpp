// The previews that cameras put into their notes, beside EXIF's thumbnail.
#include "libzov/core/storedtexts.h"
#include "libzov/metadata/exifblock.h"

#include <algorithm>
#include <cstring>
#include <optional>

enum JpegMark { FirstWithLength = 0xC0, FirstRestart = 0xD0, Start = 0xD8, End = 0xD9, Scan = 0xDA };

// Where the values of the camera's own tags begin, in order.
static std::vector<size_t> startsInNote(const ExifBlock &exif, const TiffEntry &note)
{
    // Makers begin with a name of some length, write in either byte order, and count from the block's start, the
    // note's or a header's behind the name. Right is what puts most values between directory and end.
    const size_t longestName = 32, nikonName = 10, headerSize = 8;
    std::vector<size_t> best;
    for (const size_t origin : { uint64_t(0), note.offset, note.offset + nikonName }) {
        for (const char *header : { "II*\0\0\0\0", "MM\0*\0\0\0" }) {
            std::vector<uint8_t> bytes(headerSize);
            memcpy(bytes.data(), header, headerSize);
            if (origin + headerSize < note.offset + note.size)
                bytes.insert(bytes.end(), exif.at(origin + headerSize), exif.at(note.offset + note.size));
            TiffStructure tiff;
            tiff.open(bytes.data(), bytes.size());
            for (size_t at = std::max<size_t>(origin, note.offset); at <= note.offset + longestName; at += 2) {
                TiffDirectory directory;
                tiff.readDirectory(at - origin, &directory);
                std::vector<size_t> starts;
                for (const TiffEntry &entry : directory.entries) {
                    if (entry.offset >= directory.nextPosition)
                        starts.push_back(origin + entry.offset);
                }
                if (starts.size() > best.size())
                    best = std::move(starts);
            }
        }
    }
    std::sort(best.begin(), best.end());
    return best;
}

namespace {

// Takes a time that grows with the block's size, whatever a crafted one holds.
class PreviewEraser {
public:
    PreviewEraser(const ExifBlock &exif, const TiffEntry &note)
        : exif(exif)
        , note(note)
        , wasSegment(exif.tiff.size())
    {
        const uint8_t *data = exif.at(0);
        for (size_t at = 0; at + 2 <= wasSegment.size(); at++) {
            if (data[at] == 0xFF && (data[at + 1] == Start || data[at + 1] == End))
                marks.push_back(at);
        }
    }

    // Between two places that belong to no other tag
    void erase(size_t from, size_t limit)
    {
        for (size_t at = from; at + 4 < limit; at++) {
            // One maker writes another first byte.
            const uint8_t *data = exif.at(at);
            const size_t scan = data[1] == Start && data[2] == 0xFF ? findScan(at + 2, limit) : 0;
            if (!scan)
                continue;
            const size_t end = endOf(scan, limit);
            memset(exif.at(at), 0, end - at);
            at = end - 1;
        }
    }

private:
    size_t findScan(size_t at, size_t limit)
    {
        while (at + 4 <= limit && !wasSegment[at]) {
            const uint8_t *data = exif.at(at);
            const int mark = data[0] == 0xFF ? data[1] : 0;
            if (mark == Scan)
                return at;
            if (mark < FirstWithLength || mark == 0xFF || (mark >= FirstRestart && mark <= End))
                return 0;
            wasSegment[at] = true;
            at += 2 + tiffLoad(data + 2, 2, true);
        }
        return 0;
    }

    size_t endOf(size_t scan, size_t limit)
    {
        const auto mark = std::lower_bound(marks.begin(), marks.end(), scan);
        if (mark != marks.end() && *mark + 2 <= limit && *exif.at(*mark + 1) == End)
            return *mark + 2;
        // Without an end mark, it ends at the latest where something else begins.
        if (!startsOfValues)
            startsOfValues = startsInNote(exif, note);
        const auto value = std::upper_bound(startsOfValues->begin(), startsOfValues->end(), scan);
        return std::min(
            { limit, mark == marks.end() ? limit : *mark, value == startsOfValues->end() ? limit : *value });
    }

    const ExifBlock &exif;
    const TiffEntry note;
    std::vector<bool> wasSegment; // looked at, and no way to a picture
    std::vector<size_t> marks;
    std::optional<std::vector<size_t>> startsOfValues;
};

} // namespace

void zovForgetMakerPreviews(ZOV_METADATA_BLOCK *list)
{
    ExifBlock exif;
    if (!exif.open(list))
        return;
    const TiffEntry *found = exif.find(ZOV_IFD_MAIN | ZOV_IFD_EXIF, TiffTag::MakerNote);
    const TiffEntry note = found ? *found : TiffEntry();
    // Some previews lie behind the length that the note declares, where no tag of ours has its value, and some are a
    // tag's whole value. Everything else that a tag holds stays.
    const auto mayBePreview = [&](const TiffEntry &entry) {
        return entry.tag == TiffTag::MakerNote
            || (entry.size > 4 && memcmp(exif.at(entry.offset), "\xFF\xD8\xFF", 3) == 0);
    };
    // Links of damaged blocks may lead into a picture, where hardly anything makes sense as an entry.
    const auto isNone
        = [](const TiffDirectory &directory) { return directory.lostTags.size() > directory.entries.size(); };
    auto &directories = exif.directories;
    directories.erase(std::remove_if(directories.begin() + 1, directories.end(), isNone), directories.end());
    for (TiffDirectory &directory : directories) {
        auto &entries = directory.entries;
        entries.erase(std::remove_if(entries.begin(), entries.end(), mayBePreview), entries.end());
    }
    const std::vector<uint8_t> used = exifBytesInUse(exif, true);
    PreviewEraser eraser(exif, note);
    for (auto from = used.begin(); from != used.end();) {
        from = std::find(from, used.end(), 0);
        const auto limit = std::find(from, used.end(), 1);
        eraser.erase(from - used.begin(), limit - used.begin());
        from = limit;
    }
}
