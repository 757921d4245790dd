#include "metadata/cleaning.h"

#include "metadata/metadatablocks.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/xmp/xmppackets.h"

bool cleanBlocks(ZOV_METADATA_BLOCK **blocks, int flags)
{
    zovRemoveMetadata(blocks, flags);
    return !(flags & cleansPosition) || forgetPosition(blocks);
}

bool holdsAnyOf(const ZOV_METADATA_BLOCK *blocks, int flags)
{
    EditedMetadata telling(blocks);
    if (!zovExifTells(blocks))
        zovRemoveMetadataBlocks(&telling.blocks, ZOV_BLOCK_EXIF);
    EditedMetadata cleaned(telling.blocks);
    return !cleanBlocks(&cleaned.blocks, flags) || !areSameBlocks(telling.blocks, cleaned.blocks);
}

bool holdsAnyOf(const ZOV_FILEINFO &file, int flags)
{
    return holdsAnyOf(file.metadata, flags) || ((flags & ZOV_CLEAN_COMMENT) && file.comment)
        || ((flags & ZOV_CLEAN_OTHER) && (file.holds & ZOV_HOLDS_DATA));
}
