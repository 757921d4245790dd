#include "libzov/formats/codecs/boxes.h"

#include <algorithm>

static std::string nameIn(ByteReader *in)
{
    const uint8_t *name = in->take(4);
    return name ? std::string(name, name + 4) : std::string();
}

std::vector<ZovBox> zovBoxesIn(ByteReader in)
{
    std::vector<ZovBox> boxes;
    while (in.ok() && !in.atEnd()) {
        uint64_t size = in.be32(), head = 8;
        const std::string type = nameIn(&in);
        if (size == 1) {
            size = in.be64();
            head = 16;
        }
        boxes.push_back({ type, in.sub(size ? size - head : in.left()) });
    }
    return boxes;
}

std::optional<ZovBoxPlace> zovBoxAt(ZOV_STREAM *stream, int64_t place, int64_t end)
{
    constexpr size_t longestHead = 16;
    uint8_t head[longestHead];
    zovSeek(stream, place);
    ByteReader in(head, zovRead(head, 1, sizeof head, stream));
    uint64_t size = in.be32();
    const std::string type = nameIn(&in);
    if (size == 1)
        size = in.be64();
    else if (!size)
        size = uint64_t(end - place);
    const bool isName = std::all_of(type.begin(), type.end(), [](char c) { return c >= ' ' && c <= '~'; });
    if (!in.ok() || !isName || size < in.offset() || size > uint64_t(end - place))
        return std::nullopt;
    return ZovBoxPlace{ type, place + int64_t(in.offset()), place + int64_t(size) };
}

std::vector<ZovBoxPlace> zovFindBoxes(ZOV_STREAM *stream)
{
    constexpr size_t mostBoxes = 10000;
    std::vector<ZovBoxPlace> boxes;
    for (int64_t place = 0; place < stream->size && boxes.size() < mostBoxes; place = boxes.back().end) {
        const std::optional<ZovBoxPlace> box = zovBoxAt(stream, place, stream->size);
        if (!box)
            break;
        boxes.push_back(*box);
    }
    return boxes;
}

ZovHeifMeta::ZovHeifMeta(ZOV_STREAM *stream)
{
    constexpr int fullHead = 4;
    for (const ZovBoxPlace &box : zovFindBoxes(stream)) {
        // The codecs take the last one, too.
        if (box.type == "meta" && zovSeek(stream, box.content)) {
            zovReadBlock(stream, uint64_t(box.end - box.content), &bytes);
            place = box.content;
        }
    }
    ByteReader in(bytes.data(), bytes.size());
    in.skip(fullHead);
    for (const ZovBox &box : zovBoxesIn(in))
        boxes.emplace(box.type, box.content);
    readItems();
    readReferences();
    readProperties();
}

ByteReader ZovHeifMeta::box(const std::string &type) const
{
    const auto found = boxes.find(type);
    return found == boxes.end() ? ByteReader() : found->second;
}

void ZovHeifMeta::readItems()
{
    constexpr int hiddenFlag = 1;
    ByteReader list = box("iinf");
    list.be32() >> 24 ? list.be32() : list.be16();
    for (const ZovBox &entry : zovBoxesIn(list)) {
        ByteReader in = entry.content;
        const uint32_t versionAndFlags = in.be32();
        const uint32_t id = versionAndFlags >> 24 > 2 ? in.be32() : in.be16();
        in.skip(2);
        const std::string type = nameIn(&in);
        in.cString(); // the item's name
        const std::string mimeType(type == "mime" ? in.cString() : std::string_view());
        items.emplace(id, ZovHeifItem{ type, mimeType, (versionAndFlags & hiddenFlag) != 0, entry.content });
    }
}

void ZovHeifMeta::readReferences()
{
    ByteReader list = box("iref");
    const bool isWide = list.be32() >> 24;
    for (ZovBox &entry : zovBoxesIn(list)) {
        const auto id = [&] { return isWide ? entry.content.be32() : entry.content.be16(); };
        ZovHeifReference reference = { entry.type, id(), {} };
        for (int count = entry.content.be16(); count && !entry.content.atEnd(); --count)
            reference.to.push_back(id());
        references.push_back(std::move(reference));
    }
}

void ZovHeifMeta::readProperties()
{
    constexpr int wideIndexFlag = 1;
    for (const ZovBox &part : zovBoxesIn(box("iprp"))) {
        if (part.type == "ipco" && properties.empty())
            properties = zovBoxesIn(part.content);
        ByteReader in = part.type == "ipma" ? part.content : ByteReader();
        const uint32_t versionAndFlags = in.be32();
        const bool isWide = versionAndFlags & wideIndexFlag;
        for (uint32_t count = in.be32(); count && !in.atEnd(); --count) {
            std::vector<size_t> &indices = propertiesOfItem[versionAndFlags >> 24 ? in.be32() : in.be16()];
            for (int i = in.u8(); i && !in.atEnd(); --i)
                indices.push_back(isWide ? in.be16() & 0x7FFF : in.u8() & 0x7F);
        }
    }
}

std::vector<ZovBox> ZovHeifMeta::propertiesOf(uint32_t item) const
{
    std::vector<ZovBox> found;
    const auto indices = propertiesOfItem.find(item);
    for (const size_t index : indices == propertiesOfItem.end() ? std::vector<size_t>() : indices->second) {
        if (index && index <= properties.size()) // 0 is none
            found.push_back(properties[index - 1]);
    }
    return found;
}

std::vector<ZovHeifLocation> ZovHeifMeta::locations() const
{
    std::vector<ZovHeifLocation> found;
    ByteReader in = box("iloc");
    const int version = int(in.be32() >> 24), sizes = in.be16();
    const auto number = [&](int shift) -> uint64_t {
        const int size = sizes >> shift & 15;
        return size == 8 ? in.be64() : size == 4 ? in.be32() : 0;
    };
    for (uint32_t count = version > 1 ? in.be32() : in.be16(); count && in.ok(); --count) {
        ZovHeifLocation location = { version > 1 ? in.be32() : in.be16(), !version || !(in.be16() & 15), {} };
        in.skip(2);
        const uint64_t base = number(4);
        for (int parts = in.be16(); parts && !in.atEnd(); --parts) {
            const size_t start = in.offset();
            if (version)
                number(0);
            const uint64_t offset = base + number(12);
            location.parts.push_back({ offset, number(8) });
            if (in.offset() == start) // parts without any numbers would be endless
                break;
        }
        found.push_back(std::move(location));
    }
    return found;
}

std::set<uint32_t> ZovHeifMeta::tiles() const
{
    std::set<uint32_t> found;
    for (const ZovHeifReference &reference : references) {
        const auto whole = items.find(reference.from);
        if (reference.type == "dimg" && whole != items.end() && whole->second.type != "tmap")
            found.insert(reference.to.begin(), reference.to.end());
    }
    return found;
}

static bool isTransparency(const std::vector<ZovBox> &properties)
{
    constexpr std::string_view names[]
        = { "urn:mpeg:mpegB:cicp:systems:auxiliary:alpha", "urn:mpeg:hevc:2015:auxid:1", "urn:mpeg:avc:2015:auxid:1" };
    return std::any_of(properties.begin(), properties.end(), [&](ZovBox property) {
        return property.type == "auxC" && property.content.skip(4)
            && std::count(std::begin(names), std::end(names), property.content.cString());
    });
}

std::set<uint32_t> ZovHeifMeta::extraPictures() const
{
    std::set<uint32_t> found;
    for (const ZovHeifReference &reference : references) {
        if (reference.type == "auxl")
            found.insert(reference.from);
    }
    for (auto item = found.begin(); item != found.end();)
        item = isTransparency(propertiesOf(*item)) ? found.erase(item) : std::next(item);
    return found;
}

// Pictures that stand for themselves, not for a part, a thumbnail or the transparency of another one
static int countPictures(const ZovHeifMeta &meta)
{
    constexpr std::string_view kinds[] = { "hvc1", "hev1", "av01", "jpeg", "grid", "iovl", "iden" };
    std::set<uint32_t> parts = meta.tiles();
    for (const ZovHeifReference &reference : meta.references) {
        if (reference.type == "thmb" || reference.type == "auxl")
            parts.insert(reference.from);
    }
    return int(std::count_if(meta.items.begin(), meta.items.end(), [&](const auto &item) {
        return std::count(std::begin(kinds), std::end(kinds), item.second.type) && !item.second.isHidden
            && !parts.count(item.first);
    }));
}

void zovAccountForBoxes(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, std::initializer_list<std::string_view> known)
{
    if (!ctx->account.isWanted())
        return;
    const int64_t position = zovTell(stream);
    int64_t end = 0;
    for (const ZovBoxPlace &box : zovFindBoxes(stream)) {
        end = box.end;
        if (std::count(known.begin(), known.end(), box.type) || box.type == "free" || box.type == "skip")
            continue;
        if (box.type == "mpvd" || box.type == "moov")
            ctx->account.addFilm();
        else if (box.type == "jhgm")
            ctx->info.holds |= ZOV_HOLDS_PICTURES; // a gain map
        else if (box.type == "jumb")
            ctx->account.addMetadata(); // content credentials
        else
            ctx->account.addUnknown(box.end - box.content);
    }
    ctx->account.close(stream, end);
    zovSeek(stream, position);
}

void zovAccountForHeifItems(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int pictures)
{
    if (!ctx->account.isWanted())
        return;
    const int64_t position = zovTell(stream);
    const ZovHeifMeta meta(stream);
    if (!meta.extraPictures().empty())
        ctx->info.holds |= ZOV_HOLDS_PICTURES;
    for (const auto &[id, item] : meta.items) {
        if (item.type == "tmap") // joins a picture with its gain map
            ctx->info.holds |= ZOV_HOLDS_PICTURES;
        else if (item.type == "uri " || (item.type == "mime" && item.mimeType != "application/rdf+xml"))
            ctx->account.addMetadata();
    }
    if (countPictures(meta) > pictures)
        ctx->account.addFilm();
    zovSeek(stream, position);
}
