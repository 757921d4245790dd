// Tag lists: the tags of an EXIF block as a flat list, and the way back into directories.
#include "libzov/metadata/exifblock.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>

using TagListPtr = std::unique_ptr<ZOV_TAG_LIST, void (*)(ZOV_TAG_LIST *)>;

// Zeroed memory is a valid empty list. The result is null when memory runs out, and the deleter
// frees the list with its values on every early return.
static TagListPtr newTagList(bool bigEndian)
{
    TagListPtr list(static_cast<ZOV_TAG_LIST *>(calloc(1, sizeof(ZOV_TAG_LIST))), zovExifFreeTagList);
    if (list)
        list->bigEndian = bigEndian;
    return list;
}

// The capacity is not stored but follows from the count: at 0 there is room made for 16 items, at
// 16 for 32. An `items` array allocated elsewhere must keep to this, or the next item lands behind
// its end. The returned slot is zeroed and valid only until the next call, as realloc may move the
// array. On failure the list stays as it was.
ZOV_TAG *zovGrowTagList(ZOV_TAG_LIST *list)
{
    const int step = 16;
    if (list->count % step == 0) {
        void *grown = realloc(list->items, sizeof(ZOV_TAG) * (list->count + step));
        if (!grown)
            return nullptr;
        list->items = static_cast<ZOV_TAG *>(grown);
    }
    list->items[list->count] = {};
    return &list->items[list->count++];
}

void zovExifFreeTagList(ZOV_TAG_LIST *list)
{
    if (!list)
        return;
    for (int i = 0; i < list->count; i++)
        free(list->items[i].data);
    free(list->items);
    free(list);
}

// Such items keep `value` as a number in the machine's own order. All others keep raw bytes in the
// order of the list, so adding and reading back must both ask here.
static bool holdsNumber(const ZOV_TAG &item)
{
    return item.count == 1
        && (item.type == ZOV_TAG_SHORT || item.type == ZOV_TAG_LONG || item.type == ZOV_TAG_SSHORT
            || item.type == ZOV_TAG_SLONG);
}

// `bytes` must already be in the byte order of the list. A single SHORT becomes a number, two
// SHORTs (4 bytes) lie raw inside `value`, and three (6 bytes) get memory of their own, which the
// list frees.
bool tagListAdd(ZOV_TAG_LIST *list, int ifd, int tag, int type, uint32_t count, const void *bytes)
{
    ZOV_TAG item = { uint16_t(tag), uint16_t(type), ifd, count, 0, count * tiffTypeSize(type), {} };
    if (holdsNumber(item)) {
        item.value = uint32_t(tiffLoad(static_cast<const uint8_t *>(bytes), item.size, list->bigEndian));
        // Extends the sign to 32 bits: 0xFFFE, which is -2, becomes 0xFFFFFFFE.
        if (type == ZOV_TAG_SSHORT)
            item.value = uint32_t(int16_t(item.value));
    } else if (item.size > 4) {
        item.data = static_cast<uint8_t *>(malloc(item.size));
        if (!item.data)
            return false;
        memcpy(item.data, bytes, item.size);
    } else if (item.size > 0) {
        memcpy(&item.value, bytes, item.size);
    }
    ZOV_TAG *place = zovGrowTagList(list);
    if (place)
        *place = item;
    else
        free(item.data);
    // Without a slot the list never took over the copied value, hence the free above.
    return place;
}

bool tagListCopy(ZOV_TAG_LIST *list, int ifd, const TiffStructure &tiff, const TiffEntry &entry)
{
    std::vector<uint8_t> value = tiff.bytes(entry);
    // A failed read comes back empty, which shows only by comparing the sizes, since an entry
    // without values is empty too.
    if (value.size() != entry.size)
        return false;
    if (tiff.isBigEndian() != bool(list->bigEndian))
        tiffSwapValues(value.data(), value.size(), entry.type);
    return tagListAdd(list, ifd, entry.tag, entry.type, entry.count, value.data());
}

std::vector<uint8_t> tagListBytes(const ZOV_TAG_LIST &list, const ZOV_TAG &item)
{
    if (item.data)
        return { item.data, item.data + item.size };
    std::vector<uint8_t> value(std::min<uint64_t>(uint64_t(item.count) * tiffTypeSize(item.type), 4));
    if (holdsNumber(item))
        tiffStore(value.data(), int(value.size()), list.bigEndian, item.value);
    else
        std::copy_n(reinterpret_cast<const uint8_t *>(&item.value), value.size(), value.begin());
    return value;
}

// Pointers hold offsets that mean something only in the block they came from. They are left out on
// reading, and appendDirectory makes new ones.
static bool isPointer(int tag)
{
    return tag == TiffTag::ExifPointer || tag == TiffTag::GpsPointer || tag == TiffTag::InteropPointer;
}

ZOV_TAG_LIST *zovExifGetTagList(const ZOV_METADATA_BLOCK *list, int littleEndian)
{
    ExifBlock exif;
    if (!exif.open(list))
        return nullptr;
    TagListPtr tags = newTagList(!littleEndian && exif.tiff.isBigEndian());
    if (!tags)
        return nullptr;
    // Entries of a crafted block may all name the same large value.
    uint64_t budget = exif.tiff.size() * 4;
    // An entry beyond the budget is skipped and the rest goes on. With 10,000 bytes of TIFF data
    // the budget is 40,000: of five entries that name the same 9,000 bytes, four are copied and
    // the fifth is not.
    for (const TiffDirectory &directory : exif.directories) {
        for (const TiffEntry &entry : directory.entries) {
            if (isPointer(entry.tag) || entry.size > budget)
                continue;
            budget -= entry.size;
            if (!tagListCopy(tags.get(), directory.kind, exif.tiff, entry))
                return nullptr;
        }
    }
    return tags.release();
}

// `ifd` may combine several kinds, as they are separate bits.
static bool hasDirectory(const ZOV_TAG_LIST &list, int ifd)
{
    return std::any_of(list.items, list.items + list.count, [ifd](const ZOV_TAG &item) { return item.ifd & ifd; });
}

// Appends a directory and then those that it points to. `origin` is the offset of out[0].
// Answers the position of its link to the next directory.
static size_t appendDirectory(std::vector<uint8_t> &out, const ZOV_TAG_LIST &list, int ifd, uint32_t origin)
{
    // A child is linked when any kind in `needs` has items. EXIF is also needed for
    // interoperability tags alone, because the pointer to those stands in the EXIF directory.
    static const struct {
        int parent, needs, child;
        uint16_t tag;
    } links[] = {
        { ZOV_IFD_MAIN, ZOV_IFD_EXIF | ZOV_IFD_INTEROP, ZOV_IFD_EXIF, TiffTag::ExifPointer },
        { ZOV_IFD_MAIN, ZOV_IFD_GPS, ZOV_IFD_GPS, TiffTag::GpsPointer },
        { ZOV_IFD_EXIF, ZOV_IFD_INTEROP, ZOV_IFD_INTEROP, TiffTag::InteropPointer },
    };
    // These are shallow copies; their `data` still belongs to the list.
    std::vector<ZOV_TAG> items;
    std::copy_if(list.items, list.items + list.count, std::back_inserter(items),
        [ifd](const ZOV_TAG &item) { return item.ifd == ifd && !isPointer(item.tag); });
    for (const auto &link : links) {
        if (link.parent == ifd && hasDirectory(list, link.needs))
            items.push_back({ link.tag, ZOV_TAG_LONG, link.child, 1, 0, 4, nullptr });
    }
    // TIFF wants ascending tags. The stable sort keeps duplicates in list order, so the first one
    // added survives.
    std::stable_sort(items.begin(), items.end(), [](auto &a, auto &b) { return a.tag < b.tag; });
    items.erase(std::unique(items.begin(), items.end(), [](auto &a, auto &b) { return a.tag == b.tag; }), items.end());

    const bool big = list.bigEndian;
    tiffAppend(out, 2, big, items.size());
    size_t at = out.size();
    // Reserves the whole table and a zero link, which means no further directory; three entries
    // take 2 + 36 + 4 = 42 bytes. Values and children follow behind it. As `out` may move while it
    // grows, the table is addressed by index, never by a kept pointer.
    out.resize(at + items.size() * 12 + 4);
    for (const ZOV_TAG &item : items) {
        tiffStore(&out[at], 2, big, item.tag);
        tiffStore(&out[at + 2], 2, big, item.type);
        tiffStore(&out[at + 4], 4, big, item.count);
        const std::vector<uint8_t> value = tagListBytes(list, item);
        // An item of another kind is a link from the table above: its field gets the offset at
        // which the child is about to be appended.
        if (item.ifd == ifd && value.size() <= 4) {
            std::copy(value.begin(), value.end(), &out[at + 8]);
        } else {
            tiffStore(&out[at + 8], 4, big, origin + out.size());
            if (item.ifd == ifd)
                out.insert(out.end(), value.begin(), value.end());
            else
                appendDirectory(out, list, item.ifd, origin);
            out.resize(out.size() + out.size() % 2);
        }
        at += 12;
    }
    return at;
}

static uint8_t *heapCopy(const std::vector<uint8_t> &bytes)
{
    void *copy = malloc(bytes.size());
    return static_cast<uint8_t *>(copy ? memcpy(copy, bytes.data(), bytes.size()) : nullptr);
}

uint8_t *zovWriteExifIfd(const ZOV_TAG_LIST *list, int ifd, uint32_t base, int *length)
{
    *length = 0;
    if (!list || !hasDirectory(*list, ifd))
        return nullptr;
    std::vector<uint8_t> out;
    // Offsets count as if the directory stood 8 bytes behind `base`, the length of a TIFF header
    // that is not part of the result.
    appendDirectory(out, *list, ifd, base + 8);
    uint8_t *buffer = heapCopy(out);
    *length = buffer ? int(out.size()) : 0;
    return buffer;
}

static std::vector<uint8_t> serialise(const ZOV_TAG_LIST &list)
{
    const bool big = list.bigEndian;
    std::vector<uint8_t> out(2, big ? 'M' : 'I');
    tiffAppend(out, 2, big, 42);
    tiffAppend(out, 4, big, 8);
    const size_t link = appendDirectory(out, list, ZOV_IFD_MAIN, 0);
    if (hasDirectory(list, ZOV_IFD_THUMBNAIL)) {
        // The thumbnail directory hangs on the link of the main one. The signature goes in front
        // only after that, since offsets count from the byte order mark.
        tiffStore(&out[link], 4, big, out.size());
        appendDirectory(out, list, ZOV_IFD_THUMBNAIL, 0);
    }
    out.insert(out.begin(), exifSignature, exifSignature + exifSignatureSize);
    return out;
}

ZOV_METADATA_BLOCK *zovBuildExifBlock(const ZOV_TAG_LIST *list)
{
    if (!list || list->count == 0)
        return nullptr;
    const std::vector<uint8_t> bytes = serialise(*list);
    auto *block = static_cast<ZOV_METADATA_BLOCK *>(calloc(1, sizeof(ZOV_METADATA_BLOCK)));
    if (!block || !(block->data = heapCopy(bytes))) {
        free(block);
        return nullptr;
    }
    block->type = ZOV_BLOCK_EXIF;
    block->size = int(bytes.size());
    return block;
}

std::vector<uint8_t> exifBlockFromTiff(const TiffStructure &tiff, uint64_t offset, int64_t *leftOut)
{
    const TagListPtr tags = newTagList(tiff.isBigEndian());
    if (!tags)
        return {};
    // A block that outgrows a JPEG segment would be lost as a whole on saving, so the odd huge
    // value (the maker note of a raw file) stays behind instead.
    const uint64_t largeValue = 1024, largeValuesRoom = 52000;
    uint64_t total = 0;
    int64_t lost = 0;
    for (const TiffDirectory &directory : tiff.readFamily(offset)) {
        for (const TiffEntry &entry : directory.entries) {
            // Large values may fill the block only up to 52,000 bytes, which keeps the remainder
            // for small ones. At a total of 40,000, a value of 20,000 is left out, while one of
            // 200 still fits.
            const uint64_t room = entry.size > largeValue ? largeValuesRoom : 65000;
            if ((directory.kind == ZOV_IFD_MAIN && tiffIsStorageTag(entry.tag)) || isPointer(entry.tag))
                continue;
            if (entry.type >= ZOV_TAG_IFD || total + entry.size > room) {
                lost += int64_t(entry.size);
                continue;
            }
            // An entry costs 12 bytes in the table and at most one of padding.
            total += 13 + entry.size;
            tagListCopy(tags.get(), directory.kind, tiff, entry);
        }
    }
    if (leftOut)
        *leftOut = lost;
    return tags->count ? serialise(*tags) : std::vector<uint8_t>();
}
