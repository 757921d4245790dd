/*
 * Walks the resources packed in a Photoshop block to find, add, replace, copy or remove single
 * ones. All but zovAddIptcDigest rest on listResources, which turns the raw bytes into records
 * that point back into the caller's memory, so pointers found through them hold only while the
 * block stays in place. The functions that change something build a new vector from those records,
 * and zovForgetPaths then writes its result back over the block it was given.
 */
#include "libzov/metadata/photoshopresources.h"

#include "libzov/core/storedtexts.h"
#include "libzov/core/zov.h"
#include "libzov/metadata/tiffstructure.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

const int iptcResource = 1028, oldThumbnailResource = 1033, thumbnailResource = 1036, iptcDigestResource = 1061,
          clippingPathName = 2999;

// `start` is the signature and `data` the first byte of the contents, so the big-endian length
// field is the four bytes right before `data`. `size` may be smaller than that field says, as it
// is clipped to the block.
struct Resource {
    int id;
    const uint8_t *start;
    const uint8_t *data;
    size_t size;
};

} // namespace

static std::vector<Resource> listResources(const void *block, size_t size)
{
    std::vector<Resource> resources;
    const uint8_t *bytes = static_cast<const uint8_t *>(block);
    size_t at = 0;
    // Twelve bytes are the least a resource takes: signature 4, id 2, empty name with its padding
    // 2, length 4. A null block gives an empty list.
    while (bytes && at + 12 <= size) {
        // Steps over the signature, also where segments were joined, and over wrong padding.
        if (memcmp(bytes + at, "8BIM", 4) != 0 && memcmp(bytes + at, "PHUT", 4) != 0
            && memcmp(bytes + at, "AgHg", 4) != 0 && memcmp(bytes + at, "DCSR", 4) != 0) {
            at++;
            continue;
        }
        // The name is a length byte and its characters, filled up to an even size: a length of 0
        // gives (0 + 2) & ~1 = 2 bytes, 3 gives 4, and 4 gives 6. The last 4 are the length field,
        // so without a name the contents start 12 bytes behind the signature.
        const size_t data = at + 6 + ((bytes[at + 6] + 2) & ~1) + 4;
        if (data > size)
            break;
        const size_t length = std::min<size_t>(tiffLoad(bytes + data - 4, 4, true), size - data);
        // Ids under the other signatures become 0, which no caller looks for, so such a resource
        // cannot pass for IPTC records or a path.
        const int id = bytes[at] == '8' ? int(tiffLoad(bytes + at + 4, 2, true)) : 0;
        resources.push_back({ id, bytes + at, bytes + data, length });
        // The padding byte after an odd length is left to the search above, which also copes with
        // writers that omit it.
        at = data + length;
    }
    return resources;
}

const uint8_t *zovFindIptcRecords(const void *block, size_t blockSize, size_t *size)
{
    for (const Resource &resource : listResources(block, blockSize)) {
        if (resource.id == iptcResource && resource.size) {
            *size = resource.size;
            return resource.data;
        }
    }
    *size = 0;
    return nullptr;
}

const uint8_t *zovFindIptcRecords(const ZOV_METADATA_BLOCK *list, size_t *size)
{
    *size = 0;
    for (; list; list = list->next) {
        // The size is signed here; a negative one would turn into a huge size_t in the call below.
        if (list->type != ZOV_BLOCK_PHOTOSHOP || list->size <= 0)
            continue;
        if (const uint8_t *records = zovFindIptcRecords(list->data, list->size, size))
            return records;
    }
    return nullptr;
}

const uint8_t *zovFindIptcDigest(const void *block, size_t blockSize)
{
    for (const Resource &resource : listResources(block, blockSize)) {
        // A digest of another length, such as one cut off by the end of the block, counts as
        // missing.
        if (resource.id == iptcDigestResource && resource.size == 16)
            return resource.data;
    }
    return nullptr;
}

std::vector<uint8_t> zovAddIptcDigest(const void *block, size_t blockSize, const uint8_t *digest)
{
    constexpr size_t digestSize = 16;
    const auto *bytes = static_cast<const uint8_t *>(block ? block : photoshopSignature);
    std::vector<uint8_t> out(bytes, bytes + (block ? blockSize : photoshopSignatureSize));
    // Resources start at even offsets, so a block of odd length gets a zero byte first. The new
    // resource then adds 8 + 4 + 16 = 28 bytes.
    out.resize(out.size() + out.size() % 2);
    const uint8_t header[] = { '8', 'B', 'I', 'M', iptcDigestResource >> 8, iptcDigestResource & 255, 0, 0 };
    out.insert(out.end(), std::begin(header), std::end(header));
    tiffAppend(out, 4, true, digestSize);
    out.insert(out.end(), digest, digest + digestSize);
    return out;
}

std::vector<uint8_t> zovReplaceIptcRecords(const void *block, size_t blockSize, const uint8_t *records, size_t size)
{
    std::vector<uint8_t> out;
    // The resize fills with zeros, so an odd count is followed by its padding byte.
    const auto append = [&out](const void *from, size_t count) {
        const size_t at = out.size();
        out.resize(at + count + count % 2);
        memcpy(out.data() + at, from, count);
    };
    append(photoshopSignature, photoshopSignatureSize);
    if (size) {
        const uint8_t header[] = { '8', 'B', 'I', 'M', iptcResource >> 8, iptcResource & 255, 0, 0 };
        append(header, sizeof header);
        tiffAppend(out, 4, true, size);
        append(records, size);
    }
    // With new records, empty sets and the first filled one are dropped and later sets stay,
    // behind the new one. With `size` 0 every set goes.
    bool replaced = false;
    for (const Resource &resource : listResources(block, blockSize)) {
        // Only the first set of records is read, so a further one is nothing that the user has changed.
        if (resource.id == iptcResource && (!size || !resource.size || !std::exchange(replaced, true)))
            continue;
        append(resource.start, resource.data - 4 - resource.start);
        // Written anew rather than copied, since the original field may claim more than the block
        // held.
        tiffAppend(out, 4, true, resource.size);
        append(resource.data, resource.size);
    }
    return out;
}

std::vector<uint8_t> zovAddIptcRecords(const void *block, size_t blockSize, const uint8_t *records, size_t size)
{
    bool hasOther = false;
    const auto *bytes = static_cast<const uint8_t *>(block);
    for (const Resource &resource : listResources(block, blockSize)) {
        if (resource.id != iptcResource || !resource.size)
            continue;
        // A set that is already there, at any place, leaves the block as it is, so adding twice
        // does not pile up copies.
        if (std::equal(resource.data, resource.data + resource.size, records, records + size))
            return { bytes, bytes + blockSize };
        hasOther = true;
    }
    if (!hasOther)
        return zovReplaceIptcRecords(block, blockSize, records, size);
    std::vector<uint8_t> out(bytes, bytes + blockSize);
    // Building a block from nothing yields signature and resource; the signature is cut off again
    // before the resource is appended.
    const std::vector<uint8_t> further = zovReplaceIptcRecords(nullptr, 0, records, size);
    out.resize(out.size() + out.size() % 2);
    out.insert(out.end(), further.begin() + photoshopSignatureSize + photoshopSignatureSize % 2, further.end());
    return out;
}

std::vector<uint8_t> zovDocumentResources(const void *block, size_t blockSize)
{
    static const int kept[] = {
        1001, 1010, 1011, 1012, 1013, 1015, 1016, 1062, 1071, 1082, 1083, 10000, // printing
        1008, 1034, 1035, 1054,                                                  // caption, copyright flag, addresses
        1037, 1049,                                                              // the light of effects
        1061, 1064, // digest of the records, shape of the pixels
    };
    std::vector<uint8_t> out;
    for (const Resource &resource : listResources(block, blockSize)) {
        if (std::find(std::begin(kept), std::end(kept), resource.id) == std::end(kept)
            && !zovIsPathResource(resource.id) && resource.id != clippingPathName)
            continue;
        out.insert(out.end(), resource.start, resource.data + resource.size);
        out.resize(out.size() + resource.size % 2);
    }
    return out;
}

static std::vector<uint8_t> withoutResources(const void *block, size_t blockSize, bool (*isUnwanted)(int id))
{
    const auto *bytes = static_cast<const uint8_t *>(block);
    std::vector<uint8_t> out(bytes, bytes + blockSize);
    const std::vector<Resource> resources = listResources(block, blockSize);
    // Goes from the last resource to the first, because each erasure moves what lies behind it;
    // the offsets of those still to come stay right. The end is clamped as the last resource may
    // lack its padding byte.
    for (auto resource = resources.rbegin(); resource != resources.rend(); ++resource) {
        const size_t start = resource->start - bytes, end = resource->data + resource->size - bytes;
        if (isUnwanted(resource->id))
            out.erase(out.begin() + start, out.begin() + std::min(end + resource->size % 2, out.size()));
    }
    return out;
}

std::vector<uint8_t> zovWithoutThumbnailResources(const void *block, size_t blockSize)
{
    return withoutResources(
        block, blockSize, [](int id) { return id == oldThumbnailResource || id == thumbnailResource; });
}

bool zovHasPaths(const ZOV_METADATA_BLOCK *list)
{
    for (; list; list = list->next) {
        if (list->type != ZOV_BLOCK_PHOTOSHOP || list->size <= 0)
            continue;
        const std::vector<Resource> resources = listResources(list->data, size_t(list->size));
        if (std::any_of(resources.begin(), resources.end(), [](const Resource &r) { return zovIsPathResource(r.id); }))
            return true;
    }
    return false;
}

void zovForgetPaths(ZOV_METADATA_BLOCK *list)
{
    // Asked anew for the remaining blocks at each step, so the loop ends behind the last block
    // with a path.
    for (; zovHasPaths(list); list = list->next) {
        if (list->type != ZOV_BLOCK_PHOTOSHOP || list->size <= 0)
            continue;
        const std::vector<uint8_t> rest = withoutResources(
            list->data, size_t(list->size), [](int id) { return zovIsPathResource(id) || id == clippingPathName; });
        // Removing can only shorten the data, so it fits into the memory that the block already
        // has.
        std::copy(rest.begin(), rest.end(), list->data);
        list->size = int32_t(rest.size());
    }
}
