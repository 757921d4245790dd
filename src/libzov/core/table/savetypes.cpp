/*
 * Holds the functions that format rows refer to for what they can save. One kind fills a list of
 * save types, the other tells whether a metadata block can be stored. The queries on the table
 * read a list from the front and take the first entry that accepts a bitmap, so the order inside
 * each list is part of its meaning.
 */
#include "libzov/core/formatrow.h"

#include <initializer_list>

bool zovStoresExifAndXmp(const ZOV_METADATA_BLOCK &block)
{
    return block.type == ZOV_BLOCK_EXIF || block.type == ZOV_BLOCK_XMP || block.type == ZOV_BLOCK_ICC;
}

bool zovStoresProfile(const ZOV_METADATA_BLOCK &block)
{
    // Whatever zovStoresResolution accepts is accepted here too, so a change there reaches both.
    return block.type == ZOV_BLOCK_ICC || zovStoresResolution(block);
}

bool zovStoresResolution(const ZOV_METADATA_BLOCK &block)
{
    return block.type == ZOV_BLOCK_RESOLUTION;
}

// Sets only the type, leaving the other fields as the caller prepared them. The array must have
// room for all masks, and none may be 0xFFFF, which would become the end mark -1.
static void list(ZOV_SAVE_TYPE *types, std::initializer_list<uint16_t> masks)
{
    for (const uint16_t mask : masks)
        types++->type = int16_t(mask);
}

void zovCommonSaveTypes(ZOV_SAVE_TYPE *types)
{
    list(types, { ZOV_ANY_4_BYTES, ZOV_ANY_3_BYTES, ZOV_GREY, ZOV_COLORS, ZOV_BINARY });
}

void zovTiffSaveTypes(ZOV_SAVE_TYPE *types)
{
    list(types, { ZOV_ANY_4_BYTES, ZOV_ANY_3_BYTES, ZOV_GREY, ZOV_COLORS, ZOV_BINARY, ZOV_CMYK });
}

void zovJpegSaveTypes(ZOV_SAVE_TYPE *types)
{
    list(types, { ZOV_ANY_3_BYTES, ZOV_GREY, ZOV_BINARY, ZOV_CMYK });
}

void zovSgiSaveTypes(ZOV_SAVE_TYPE *types)
{
    list(types, { ZOV_ANY_3_BYTES, ZOV_ANY_4_BYTES, ZOV_GREY, ZOV_BINARY });
    // These indexes count the masks above: 2 is grey and 3 is binary. They must move along when
    // the list is reordered.
    types[2].extension = "bw";
    types[3].extension = "bw";
}

void zovTrueColourSaveTypes(ZOV_SAVE_TYPE *types)
{
    list(types, { ZOV_ANY_4_BYTES, ZOV_ANY_3_BYTES });
}

void zovPcxSaveTypes(ZOV_SAVE_TYPE *types)
{
    list(types, { ZOV_ANY_3_BYTES, ZOV_COLORS, ZOV_GREY, ZOV_BINARY });
}

void zovPnmSaveTypes(ZOV_SAVE_TYPE *types)
{
    list(types, { ZOV_ANY_3_BYTES, ZOV_GREY, ZOV_BINARY });
    // Each kind of bitmap has its own extension, in the order of the masks above.
    types[0].extension = "ppm";
    types[1].extension = "pgm";
    types[2].extension = "pbm";
}

void zovGifSaveTypes(ZOV_SAVE_TYPE *types)
{
    list(types, { ZOV_COLORS, ZOV_GREY, ZOV_BINARY });
    // The limit applies to the ZOV_COLORS entry alone; the other two keep theirs.
    types[0].colors = 256;
}

void zovBinarySaveTypes(ZOV_SAVE_TYPE *types)
{
    list(types, { ZOV_BINARY });
}

void zovIcoSaveTypes(ZOV_SAVE_TYPE *types)
{
    list(types, { ZOV_ANY_4_BYTES, ZOV_ANY_3_BYTES, ZOV_COLORS, ZOV_GREY, ZOV_BINARY });
}

void zovKolorRawSaveTypes(ZOV_SAVE_TYPE *types)
{
    list(types, { ZOV_ANY_3_BYTES, ZOV_ANY_4_BYTES, ZOV_GREY });
}

void zovRgb24SaveTypes(ZOV_SAVE_TYPE *types)
{
    list(types, { ZOV_ANY_3_BYTES });
}

void zovGreySaveTypes(ZOV_SAVE_TYPE *types)
{
    list(types, { ZOV_GREY });
}

void zovGetDdsTypes(ZOV_SAVE_TYPE *types)
{
    list(types, { ZOV_ANY_3_BYTES, ZOV_ANY_4_BYTES });
}
