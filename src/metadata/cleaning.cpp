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
    EditedMetadata cleaned(blocks);
    return !cleanBlocks(&cleaned.blocks, flags) || !areSameBlocks(blocks, cleaned.blocks);
}
