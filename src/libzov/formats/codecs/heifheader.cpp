#include "libzov/formats/codecs/heifheader.h"

#include <algorithm>

static void append(std::string *bytes, uint64_t number, int size)
{
    for (int shift = 8 * (size - 1); shift >= 0; shift -= 8)
        bytes->push_back(char(number >> shift));
}

static void appendBox(std::string *bytes, const std::string &type, std::string_view content)
{
    append(bytes, content.size() + 8, 4);
    bytes->append(type).append(content);
}

static std::string_view contentOf(const ByteReader &box)
{
    return { reinterpret_cast<const char *>(box.current()), box.left() };
}

static bool tellsOwner(const ZovHeifReference &reference)
{
    return reference.type == "auxl" || reference.type == "thmb" || reference.type == "cdsc";
}

// A tone map joins a photo and its gain map. What belongs to it belongs to the photo then.
static std::vector<ZovHeifReference> referencesWithoutToneMaps(const ZovHeifMeta &meta)
{
    const auto isToneMap = [&](uint32_t id) {
        const auto item = meta.items.find(id);
        return item != meta.items.end() && item->second.type == "tmap";
    };
    std::map<uint32_t, uint32_t> photos;
    std::vector<ZovHeifReference> references;
    for (const ZovHeifReference &reference : meta.references) {
        if (!isToneMap(reference.from))
            references.push_back(reference);
        else if (reference.type == "dimg" && !reference.to.empty())
            photos.emplace(reference.from, reference.to.front());
    }
    for (ZovHeifReference &reference : references) {
        for (uint32_t &id : reference.to) {
            const auto photo = photos.find(id);
            id = photo == photos.end() ? id : photo->second;
        }
    }
    return references;
}

static std::set<uint32_t> itemsToLeaveOut(const ZovHeifMeta &meta, const std::vector<ZovHeifReference> &references)
{
    std::map<uint32_t, std::vector<uint32_t>> parts; // tiles, thumbnails and metadata
    std::map<uint32_t, int> owners;
    const auto addPart = [&](uint32_t owner, uint32_t part) {
        parts[owner].push_back(part);
        ++owners[part];
    };
    for (const ZovHeifReference &reference : references) {
        for (const uint32_t id : reference.to) {
            if (reference.type == "dimg")
                addPart(reference.from, id);
            else if (tellsOwner(reference))
                addPart(id, reference.from);
        }
    }
    const std::set<uint32_t> extra = meta.extraPictures();
    std::vector<uint32_t> waiting(extra.begin(), extra.end());
    for (const auto &[id, item] : meta.items) {
        if (item.type == "tmap")
            waiting.push_back(id);
    }
    std::set<uint32_t> leftOut;
    while (!waiting.empty()) {
        const uint32_t id = waiting.back();
        waiting.pop_back();
        if (!leftOut.insert(id).second)
            continue;
        for (const uint32_t part : parts[id]) {
            if (!--owners[part])
                waiting.push_back(part);
        }
    }
    return leftOut;
}

static std::string itemList(const ZovHeifMeta &meta, ByteReader old, const std::set<uint32_t> &leftOut)
{
    std::string entries;
    size_t count = 0;
    for (const auto &[id, item] : meta.items) {
        if (!leftOut.count(id)) {
            appendBox(&entries, "infe", contentOf(item.entry));
            ++count;
        }
    }
    std::string list(contentOf(old.sub(4)));
    append(&list, count, !list.empty() && list[0] ? 4 : 2);
    return list + entries;
}

static std::string referenceList(
    const std::vector<ZovHeifReference> &references, ByteReader old, const std::set<uint32_t> &leftOut)
{
    std::string list(contentOf(old.sub(4)));
    const int idSize = !list.empty() && list[0] ? 4 : 2;
    for (const ZovHeifReference &reference : references) {
        if (leftOut.count(reference.from))
            continue;
        std::vector<uint32_t> to = reference.to;
        if (tellsOwner(reference)) {
            // Such a codec knows only one owner.
            const auto owner = std::find_if(to.begin(), to.end(), [&](uint32_t id) { return !leftOut.count(id); });
            to = owner == to.end() ? std::vector<uint32_t>() : std::vector<uint32_t>{ *owner };
        }
        std::string box;
        append(&box, reference.from, idSize);
        append(&box, to.size(), 2);
        for (const uint32_t id : to)
            append(&box, id, idSize);
        appendBox(&list, reference.type, box);
    }
    return list;
}

std::string zovHeifMetaForOldCodec(const ZovHeifMeta &meta)
{
    constexpr size_t headOfBox = 8;
    const std::vector<ZovHeifReference> references = referencesWithoutToneMaps(meta);
    const std::set<uint32_t> leftOut = itemsToLeaveOut(meta, references);
    if (leftOut.empty())
        return {};
    std::string header(meta.bytes.data(), meta.bytes.data() + 4);
    for (const auto &[type, box] : meta.boxes) {
        if (!box.ok())
            return {};
        if (type == "iinf")
            appendBox(&header, type, itemList(meta, box, leftOut));
        else if (type == "iref")
            appendBox(&header, type, referenceList(references, box, leftOut));
        else
            appendBox(&header, type, contentOf(box));
    }
    if (header.size() + headOfBox > meta.bytes.size())
        return {};
    appendBox(&header, "free", std::string(meta.bytes.size() - header.size() - headOfBox, '\0'));
    return header;
}
