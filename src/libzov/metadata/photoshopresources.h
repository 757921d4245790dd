// The "8BIM" resources of a Photoshop block, one of which holds the IPTC records.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

struct ZOV_METADATA_BLOCK;

constexpr char photoshopSignature[] = "Photoshop 3.0";
constexpr size_t photoshopSignatureSize = sizeof photoshopSignature;

// The IIM records of a block's data (with or without the signature); null when it has none.
const uint8_t *zovFindIptcRecords(const void *block, size_t blockSize, size_t *size);
// The same from the first block of a list that has any.
const uint8_t *zovFindIptcRecords(const ZOV_METADATA_BLOCK *list, size_t *size);
// The 16 bytes of the MD5 digest that Photoshop keeps of these records; null when there is none.
const uint8_t *zovFindIptcDigest(const void *block, size_t blockSize);
// The data of a block without one, and these 16 bytes as one.
std::vector<uint8_t> zovAddIptcDigest(const void *block, size_t blockSize, const uint8_t *digest);
// The data of a block with the resources of `block` (may be null), but these IIM records, or none.
std::vector<uint8_t> zovReplaceIptcRecords(const void *block, size_t blockSize, const uint8_t *records, size_t size);
// As the only set, or as a further one behind those that the block has. Only the first is read, the others are kept.
std::vector<uint8_t> zovAddIptcRecords(const void *block, size_t blockSize, const uint8_t *records, size_t size);
// An outline, such as one by which a product is cut out
constexpr bool zovIsPathResource(int id)
{
    return id >= 2000 && id <= 2997;
}
// The resources that speak of the whole document (its address, its rights, how it is printed, its paths), not of
// layers, channels or the records above. They outlast a change of the pixels. Without the signature.
std::vector<uint8_t> zovDocumentResources(const void *block, size_t blockSize);
// Without the thumbnails, which would go on showing the picture as it was.
std::vector<uint8_t> zovWithoutThumbnailResources(const void *block, size_t blockSize);
