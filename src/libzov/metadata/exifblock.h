// A parsed view of an EXIF block. It points into the block's data and lives for one call.
#pragma once

#include "libzov/core/zov.h"
#include "libzov/metadata/tiffstructure.h"

constexpr char exifSignature[] = "Exif\0";
constexpr size_t exifSignatureSize = 6;
// The most that one JPEG segment holds.
constexpr size_t largestSegmentPayload = 65533;

struct ExifBlock {
    // The first EXIF block of the list that parses.
    bool open(const ZOV_METADATA_BLOCK *list);
    bool open(const uint8_t *data, size_t size);

    const TiffDirectory *directory(int kind) const;
    const TiffEntry *find(int kinds, int tag) const;
    // The JPEG thumbnail's place, counted from the TIFF header.
    bool findThumbnail(uint32_t *offset, uint32_t *length) const;

    // The two change the block, and are for callers that were given a writable one.
    uint8_t *at(uint64_t offset) const { return const_cast<uint8_t *>(header) + offset; }
    bool setInteger(const TiffEntry *entry, uint32_t value) const;

    const ZOV_METADATA_BLOCK *block = nullptr;
    const uint8_t *header = nullptr;
    TiffStructure tiff;
    std::vector<TiffDirectory> directories;
};

// The zov functions take lists; this lends them the bytes of a JPEG segment.
inline ZOV_METADATA_BLOCK exifListOver(std::vector<uint8_t> &payload)
{
    ZOV_METADATA_BLOCK block = {};
    block.type = ZOV_BLOCK_EXIF;
    block.size = int(payload.size());
    block.data = payload.data();
    return block;
}

// One for each byte, counted from the TIFF header, that a directory, a value or a thumbnail occupies.
std::vector<uint8_t> exifBytesInUse(const ExifBlock &exif, bool withJpegThumbnail);
// Replaces the thumbnail in the bytes of a block; false leaves them as they are.
bool exifReplaceThumbnail(std::vector<uint8_t> &block, const void *jpeg, size_t length);

struct ZOV_EXIF_THUMBNAIL {
    int32_t offset; // from the start of the block
    uint32_t length;
    uint32_t orientation; // the thumbnail's own
    const uint8_t *orientationLocation;
    uint32_t bigEndian;
};

int zovExifScanThumbnail(const uint8_t *data, int size, ZOV_EXIF_THUMBNAIL *location);
int zovExifFindThumbnail(const uint8_t *data, int size, int *offset, int *length);
