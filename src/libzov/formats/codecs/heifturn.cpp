#include "libzov/core/heicturn.h"

#include "libzov/core/filereplacement.h"
#include "libzov/formats/codecs/boxes.h"
#include "libzov/metadata/zovmetadata.h"

#include <algorithm>
#include <cstring>

static bool isMetadata(const ZovHeifItem &item)
{
    return item.type == "Exif" || item.type == "mime" || item.type == "uri ";
}

using Turns = std::set<const uint8_t *>;

// The bytes that turn the pictures of the file, all by the same. Some phones have one for all of them, others one for
// each. Empty when a picture lacks it, or when pictures are also mirrored, or cropped after the turn.
static Turns turnsOfPictures(const ZovHeifMeta &meta)
{
    const std::set<uint32_t> tiles = meta.tiles();
    Turns turns;
    for (const auto &[id, item] : meta.items) {
        const uint8_t *turn = nullptr;
        for (ZovBox &property : meta.propertiesOf(id)) {
            if (property.type == "imir" || (turn && (property.type == "clap" || property.type == "irot")))
                return {};
            if (property.type == "irot")
                turn = property.content.take(1);
        }
        const bool shouldTurn = !isMetadata(item) && !tiles.count(id);
        if (shouldTurn != (turn != nullptr))
            return {};
        if (turn)
            turns.insert(turn);
    }
    const bool agree = std::all_of(
        turns.begin(), turns.end(), [&](const uint8_t *turn) { return (*turn & 3) == (**turns.begin() & 3); });
    return agree ? turns : Turns();
}

// False when the orientation there isn't the old one, or can't be read.
static bool turnExif(const ZovHeifMeta &meta, ZovBuffer &file, int oldOrientation, int newOrientation)
{
    constexpr std::string_view prefix("Exif\0\0", 6);
    for (const ZovHeifLocation &location : meta.locations()) {
        const auto item = meta.items.find(location.item);
        if (item == meta.items.end() || item->second.type != "Exif")
            continue;
        ByteReader in(file.data(), file.size());
        if (!location.isInFile || location.parts.size() != 1 || !in.seek(location.parts[0].offset))
            return false;
        in = in.sub(location.parts[0].size);
        in.skip(in.be32());
        std::string structure(prefix);
        structure.append(reinterpret_cast<const char *>(in.current()), in.left());
        ZOV_METADATA_BLOCK block = {};
        block.type = ZOV_BLOCK_EXIF;
        block.data = reinterpret_cast<uint8_t *>(structure.data());
        block.size = int(structure.size());
        int orientation = 0;
        if (!zovExifGetOrientation(&block, &orientation) || orientation != oldOrientation
            || !zovExifSetOrientation(&block, newOrientation))
            return false;
        std::memcpy(file.data() + (in.current() - file.data()), &structure[prefix.size()], in.left());
    }
    return true;
}

int zovTurnHeic(const char *source, const char *target, int angle)
try {
    constexpr int orientations[] = { 1, 8, 3, 6 }; // by quarters to the left, as the file counts them
    const ZovStreamPtr stream = zovOpenFileForReading(source);
    ZovBuffer file;
    if (!stream)
        return ZOV_CANNOT_OPEN;
    const ZovHeifMeta meta(stream.get());
    const std::vector<ZovBoxPlace> boxes = zovFindBoxes(stream.get());
    const bool hasFilm
        = std::any_of(boxes.begin(), boxes.end(), [](const ZovBoxPlace &box) { return box.type == "moov"; });
    const Turns turns = hasFilm ? Turns() : turnsOfPictures(meta);
    if (turns.empty())
        return ZOV_TYPE_NOT_SUPPORTED;
    zovSeek(stream.get(), 0);
    if (int status = zovReadRest(stream.get(), &file))
        return status;
    const int before = **turns.begin() & 3, after = (before - angle / 90) & 3;
    if (!turnExif(meta, file, orientations[before], orientations[after]))
        return ZOV_TYPE_NOT_SUPPORTED;
    if (!target)
        return ZOV_OK;
    for (const uint8_t *turn : turns)
        file.data()[meta.place + (turn - meta.bytes.data())] = uint8_t(after);
    ZovFileReplacement out(target, platform::WriteAs::newFile());
    if (int status = out.open())
        return status;
    fwrite(file.data(), 1, file.size(), out.file());
    return out.commit();
} catch (const std::bad_alloc &) {
    return ZOV_NO_MEMORY;
}
