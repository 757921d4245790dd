#include "libzov/formats/codecs/boxes.h"

#include <algorithm>
#include <set>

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
    constexpr int fullHead = 4, hiddenFlag = 1;
    for (const ZovBoxPlace &box : zovFindBoxes(stream)) {
        if (box.type == "meta" && !bytes.size() && zovSeek(stream, box.content))
            zovReadBlock(stream, uint64_t(box.end - box.content), &bytes);
    }
    ByteReader in(bytes.data(), bytes.size());
    in.skip(fullHead);
    for (const ZovBox &box : zovBoxesIn(in))
        boxes.emplace(box.type, box.content);

    ByteReader list = boxes["iinf"];
    list.be32() >> 24 ? list.be32() : list.be16();
    for (ZovBox &entry : zovBoxesIn(list)) {
        const uint32_t versionAndFlags = entry.content.be32();
        const uint32_t id = versionAndFlags >> 24 > 2 ? entry.content.be32() : entry.content.be16();
        entry.content.skip(2);
        const std::string type = nameIn(&entry.content);
        entry.content.cString(); // the item's name
        items[id] = { type, type == "mime" ? std::string(entry.content.cString()) : std::string(),
            (versionAndFlags & hiddenFlag) != 0 };
    }
}

// Those that stand for themselves, not for a part, a thumbnail or the transparency of another one
static int countPictures(const ZovHeifMeta &meta)
{
    constexpr std::string_view kinds[] = { "hvc1", "hev1", "av01", "jpeg", "grid", "iovl", "iden" };
    std::set<uint32_t> parts;
    const auto references = meta.boxes.find("iref");
    ByteReader in = references == meta.boxes.end() ? ByteReader() : references->second;
    const bool isWide = in.be32() >> 24;
    for (ZovBox &reference : zovBoxesIn(in)) {
        const auto id = [&] { return isWide ? reference.content.be32() : reference.content.be16(); };
        const uint32_t from = id();
        if (reference.type == "thmb" || reference.type == "auxl")
            parts.insert(from);
        for (int count = reference.type == "dimg" ? reference.content.be16() : 0; count > 0; --count)
            parts.insert(id());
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
