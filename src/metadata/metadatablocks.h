// The image library's metadata blocks as Qt values and owned records. Any thread.
#pragma once

#include "libzov/core/zov.h"

#include <QByteArray>

#include <cstring>
#include <memory>

// No copy: it is valid while the block lives, and no zero follows it. Empty without such a block.
inline QByteArray blockView(const ZOV_METADATA_BLOCK *blocks, int type)
{
    const ZOV_METADATA_BLOCK *block = zovFindMetadataBlock(blocks, type);
    if (!block || !block->data)
        return {};
    return QByteArray::fromRawData(reinterpret_cast<const char *>(block->data), block->size);
}

inline QByteArray blockCopy(const ZOV_METADATA_BLOCK *blocks, int type)
{
    const QByteArray view = blockView(blocks, type);
    return view.isNull() ? view : QByteArray(view.constData(), view.size());
}

inline bool areSameBlocks(const ZOV_METADATA_BLOCK *a, const ZOV_METADATA_BLOCK *b)
{
    while (a && b && a->type == b->type && a->size == b->size && !memcmp(a->data, b->data, size_t(a->size))) {
        a = a->next;
        b = b->next;
    }
    return !a && !b;
}

using ParsedExif = std::unique_ptr<ZOV_EXIF, void (*)(ZOV_EXIF *)>;

// Null without EXIF.
inline ParsedExif parseExif(const ZOV_METADATA_BLOCK *blocks)
{
    return { blocks ? zovExifParse(blocks) : nullptr, zovExifFree };
}
