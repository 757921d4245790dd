/*
 * Answers questions about the formats in the table: what a row is called, whether it can be read
 * or written, and which bitmaps and metadata it can store. An index goes through zovFormatAt,
 * which gives null outside the table, so a bad index ends in a null, a zero or ZOV_NO_SUCH_FORMAT.
 * What a format can save is asked from the row's own types function each time and not kept. The
 * table must have been built by zovInit before, since nothing here builds or locks it.
 */
#include "libzov/core/storedtexts.h"
#include "libzov/core/table/formattable.h"
#include "libzov/core/zov.h"

#include <algorithm>
#include <cstring>

// The row's function fills the entries from the front. The first entry with type -1 ends the list,
// and it is cut off there with all that follow.
static std::vector<ZOV_SAVE_TYPE> saveTypesOf(const ZOV_FORMAT &format)
{
    std::vector<ZOV_SAVE_TYPE> types(ZOV_MAX_SAVE_TYPES);
    if (format.types)
        format.types(types.data());
    types.erase(std::find_if(types.begin(), types.end(), [](const auto &t) { return t.type == -1; }), types.end());
    return types;
}

int zovDescribeFormat(int index, ZOV_FORMAT_INFO *info, int)
{
    const ZOV_FORMAT *format = zovFormatAt(index);
    if (!format)
        return ZOV_NO_SUCH_FORMAT;
    *info = {};
    std::snprintf(info->shortName, sizeof info->shortName, "%s", format->shortName);
    std::snprintf(info->description, sizeof info->description, "%s", format->description);
    std::snprintf(info->defaultExtension, sizeof info->defaultExtension, "%s", zovGetFormatDefaultExtension(index));
    info->formatIndex = int16_t(index);
    info->status = (format->load ? ZOV_FORMAT_READABLE : 0) | (format->save ? ZOV_FORMAT_WRITABLE : 0);
    info->extensions = format->extensions;
    // Slots behind the last save type stay -1, which is how a caller finds the end.
    std::fill(std::begin(info->types), std::end(info->types), -1);
    int count = 0;
    for (const ZOV_SAVE_TYPE &type : saveTypesOf(*format))
        info->types[count++] = type.type;
    return ZOV_OK;
}

int zovGetFormatIndexByName(const char *shortName)
{
    // A null name skips the loop. Where two rows share a name, the one earlier in the table
    // answers.
    for (int index = 0; shortName && index < zovGetNumberOfFormats(); ++index) {
        if (std::strcmp(zovFormatAt(index)->shortName, shortName) == 0)
            return index;
    }
    return ZOV_NO_SUCH_FORMAT;
}

bool zovFormatExists(const char *shortName)
{
    return zovGetFormatIndexByName(shortName) != ZOV_NO_SUCH_FORMAT;
}

const char *zovGetFormatName(int index)
{
    const ZOV_FORMAT *format = zovFormatAt(index);
    return format ? format->shortName : nullptr;
}

const char *zovGetFormatDescription(int index)
{
    const ZOV_FORMAT *format = zovFormatAt(index);
    return format ? format->description : nullptr;
}

int zovGetWritableFormatByPath(const char *path)
{
    const std::string_view extension = zovExtensionOf(path);
    // Among writable formats that share an extension, the one earliest in the table wins.
    for (int index = 0; index < zovGetNumberOfFormats(); ++index) {
        if (zovFormatIsWritable(index) && zovFormatHasExtension(*zovFormatAt(index), extension))
            return index;
    }
    return ZOV_NO_SUCH_FORMAT;
}

bool zovFormatIsReadable(int index)
{
    const ZOV_FORMAT *format = zovFormatAt(index);
    return format && format->load;
}

bool zovFormatIsWritable(int index)
{
    const ZOV_FORMAT *format = zovFormatAt(index);
    return format && format->save;
}

int zovFormatIsMultiPage(int index)
{
    // The check for a writer also rejects a bad index, so the pointer that follows cannot be null.
    return zovFormatIsWritable(index) && zovFormatAt(index)->multiPage;
}

int zovFormatSupportsAlpha(int index)
{
    if (!zovFormatIsWritable(index))
        return 0;
    const std::vector<ZOV_SAVE_TYPE> types = saveTypesOf(*zovFormatAt(index));
    return std::any_of(types.begin(), types.end(), [](const auto &t) { return t.type & ZOV_ANY_ALPHA; });
}

bool zovFormatStores(int index, const ZOV_METADATA_BLOCK &block)
{
    return zovFormatIsWritable(index) && zovFormatAt(index)->stores && zovFormatAt(index)->stores(block);
}

bool zovFormatStores(int index, int blockType)
{
    // The block carries a type but no data, so a row's stores function must be able to answer from
    // the type alone.
    return zovFormatStores(index, ZOV_METADATA_BLOCK{ blockType, 0, nullptr, nullptr });
}

// Checks one entry against a bitmap. In an entry, -1 as colours, width or height means no limit.
static bool accepts(const ZOV_SAVE_TYPE &entry, const ZOV_BITMAP &bitmap)
{
    const bool anyTrueColor = entry.type == ZOV_ANY_3_BYTES || entry.type == ZOV_ANY_4_BYTES;
    // Entries for any true colour match every true-colour bitmap, whatever its bytes per pixel;
    // other entries must share a bit with the bitmap's type.
    if (!((anyTrueColor ? ZOV_TRUE_COLOR : entry.type) & bitmap.type))
        return false;
    // The limit itself is allowed: with 256, a bitmap that uses 256 colours passes and one with
    // 257 does not.
    if ((bitmap.type & (ZOV_GREY | ZOV_COLORS)) && entry.colors != -1 && bitmap.colorsUsed > entry.colors)
        return false;
    return (entry.width == -1 || entry.width == bitmap.width) && (entry.height == -1 || entry.height == bitmap.height);
}

int zovFormatSupportsBitmap(int index, const ZOV_BITMAP *bitmap, const char **extension)
{
    const ZOV_FORMAT *format = zovFormatAt(index);
    if (extension)
        *extension = nullptr;
    if (!format)
        return 0;
    for (const ZOV_SAVE_TYPE &entry : saveTypesOf(*format)) {
        if (!accepts(entry, *bitmap))
            continue;
        // The first entry that accepts decides the extension, so the order of a row's save types
        // matters. Without a match it stays null.
        if (extension)
            *extension = entry.extension;
        return 1;
    }
    // A format without a types function states no limits and takes any bitmap.
    return !format->types;
}

int zovBitsForColors(int count)
{
    // Finds the smallest depth that holds the count, from 1 to 8: 2 gives 1, 3 gives 2, 17 gives
    // 5, and 300 stops at 8.
    int bits = 1;
    while (bits < 8 && count > 1 << bits)
        ++bits;
    return bits;
}

int zovIsLzwEnabled()
{
    return 1;
}
