// The index (APP2 "MPF") of a JPEG file that goes on with further pictures behind the first.
#pragma once

#include "libzov/core/bytereader.h"

#include <vector>

struct JpegIndexedPicture {
    // A camera's larger preview, which is made of the first picture.
    bool isPreview() const { return (attributes >> 16 & 0xFF) == 1; }

    uint32_t attributes;
    uint32_t size;
    uint32_t offset;   // from the start of `index`; 0 for the first picture
    uint32_t position; // of its entry in the index: these three, each in four bytes
};

// `index` is the segment's TIFF structure, behind the signature.
inline std::vector<JpegIndexedPicture> readJpegPictureIndex(ByteReader index)
{
    constexpr int entryTableTag = 0xB002, entrySize = 16;
    index.setBigEndian(!index.match("II"));
    index.seek(4);
    index.seek(index.u32());
    std::vector<JpegIndexedPicture> pictures;
    for (int count = index.u16(); count > 0 && index.ok(); --count) {
        const int tag = index.u16();
        index.skip(2);
        const uint32_t size = index.u32(), offset = index.u32();
        if (tag != entryTableTag || !index.seek(offset))
            continue;
        for (ByteReader table = index.sub(size); table.left() >= entrySize; table.skip(4)) {
            const uint32_t position = offset + uint32_t(table.offset());
            const uint32_t attributes = table.u32(), bytes = table.u32(), start = table.u32();
            pictures.push_back({ attributes, bytes, start, position });
        }
        break;
    }
    return pictures;
}
