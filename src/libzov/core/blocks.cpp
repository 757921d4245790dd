#include "libzov/core/bytereader.h"
#include "libzov/core/storedtexts.h"
#include "libzov/core/zov.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

ZOV_METADATA_BLOCK *zovFindMetadataBlock(const ZOV_METADATA_BLOCK *list, int type)
{
    while (list && list->type != type)
        list = list->next;
    return const_cast<ZOV_METADATA_BLOCK *>(list);
}

ZOV_METADATA_BLOCK *zovFindIccBlock(const ZOV_METADATA_BLOCK *list)
{
    return zovFindMetadataBlock(list, ZOV_BLOCK_ICC);
}

int zovHasMetadataBlock(const ZOV_METADATA_BLOCK *list, int type)
{
    return zovFindMetadataBlock(list, type) != nullptr;
}

ZOV_METADATA_BLOCK zovCommentBlock(const char *comment)
{
    auto *data = reinterpret_cast<uint8_t *>(const_cast<char *>(comment));
    return { ZOV_BLOCK_COMMENT, int32_t(std::min<size_t>(std::strlen(comment), INT32_MAX)), data, nullptr };
}

static bool fillBlock(ZOV_METADATA_BLOCK *block, const void *data, size_t size)
{
    if (size >= INT32_MAX)
        return false;
    uint8_t *copy = nullptr;
    if (size) {
        // One zero more, so that a packet of text can be handed on as it lies.
        copy = static_cast<uint8_t *>(std::calloc(size + 1, 1));
        if (!copy)
            return false;
        if (data)
            std::memcpy(copy, data, size);
    }
    std::free(block->data);
    block->data = copy;
    block->size = int32_t(size);
    return true;
}

ZOV_METADATA_BLOCK *zovAppendMetadataBlock(ZOV_METADATA_BLOCK **list, int type, const void *data, size_t size)
{
    auto *block = static_cast<ZOV_METADATA_BLOCK *>(std::calloc(1, sizeof(ZOV_METADATA_BLOCK)));
    if (!block || !fillBlock(block, data, size)) {
        std::free(block);
        return nullptr;
    }
    block->type = type;
    while (*list)
        list = &(*list)->next;
    return *list = block;
}

int zovSetMetadataBlock(ZOV_METADATA_BLOCK **list, int type, const void *data, size_t size)
{
    if (ZOV_METADATA_BLOCK *block = zovFindMetadataBlock(*list, type))
        return fillBlock(block, data, size) ? ZOV_OK : ZOV_NO_MEMORY;
    return zovAppendMetadataBlock(list, type, data, size) ? ZOV_OK : ZOV_NO_MEMORY;
}

static bool holdsWhatItsTypeSays(const ZOV_METADATA_BLOCK &block)
{
    ByteReader in(block.data, block.size);
    if (block.type == ZOV_BLOCK_EXIF)
        return in.match("Exif");
    if (block.type != ZOV_BLOCK_XMP || in.match("http:"))
        return true;
    in.match("\xEF\xBB\xBF");
    while (in.match(" ") || in.match("\t") || in.match("\r") || in.match("\n")) {}
    return block.size > 10
        && (in.match("<?xpacket ") || in.match("<x:xmpmeta") || in.match("<x:xapmeta") || in.match("<rdf:RDF")
            || in.match("<?xml"));
}

static void unlinkBlock(ZOV_METADATA_BLOCK **link)
{
    ZOV_METADATA_BLOCK *block = *link;
    *link = block->next;
    std::free(block->data);
    std::free(block);
}

void zovRemoveMetadataBlocks(ZOV_METADATA_BLOCK **list, int type)
{
    while (*list) {
        if ((*list)->type == type && holdsWhatItsTypeSays(**list))
            unlinkBlock(list);
        else
            list = &(*list)->next;
    }
}

bool zovIsAutomaticText(std::string_view key)
{
    // A last colon stands for all keys that begin so.
    constexpr std::string_view automatic[]
        = { "Software", "signature", "date:", "Thumb:", "png:", "jpeg:", "exif:", "tiff:", "xmp:", "icc:" };
    return std::any_of(std::begin(automatic), std::end(automatic), [key](std::string_view known) {
        return known.back() == ':' ? key.substr(0, known.size()) == known : key == known;
    });
}

ZOV_METADATA_BLOCK *zovCopyMetadataBlocks(const ZOV_METADATA_BLOCK *list)
{
    ZOV_METADATA_BLOCK *copy = nullptr;
    for (ZOV_METADATA_BLOCK **end = &copy; list; list = list->next, end = &(*end)->next) {
        if (!zovAppendMetadataBlock(end, list->type, list->data, list->data ? list->size : 0)) {
            zovFreeMetadataBlocks(&copy);
            break;
        }
    }
    return copy;
}

void zovFreeMetadataBlocks(ZOV_METADATA_BLOCK **list)
{
    while (*list)
        unlinkBlock(list);
}

void zovCopyFileInformation(ZOV_FILEINFO *target, const ZOV_FILEINFO *source)
{
    if (target == source)
        return;
    *target = *source;
    target->comment = zovStrDup(source->comment);
    target->metadata = zovCopyMetadataBlocks(source->metadata);
    zovRemoveMetadataBlocks(&target->metadata, ZOV_BLOCK_MAKER_NOTES);
    target->infoCount = 0;
    target->infoTexts = nullptr;
    if (source->infoTexts && source->infoCount > 0)
        target->infoTexts = static_cast<char **>(std::calloc(source->infoCount, sizeof(char *)));
    for (int i = 0; target->infoTexts && i < source->infoCount; ++i) {
        if (char *text = zovStrDup(source->infoTexts[i]))
            target->infoTexts[target->infoCount++] = text;
    }
}

void zovFreeFileInformation(ZOV_FILEINFO *info)
{
    if (!info)
        return;
    for (int i = 0; info->infoTexts && i < info->infoCount; ++i)
        std::free(info->infoTexts[i]);
    std::free(info->infoTexts);
    std::free(info->comment);
    zovFreeMetadataBlocks(&info->metadata);
    info->infoTexts = nullptr;
    info->infoCount = 0;
    info->comment = nullptr;
}
