// What people take out of a photo before they give it away. Any thread.
#pragma once

#include "libzov/core/zov.h"

// The position is a part of the EXIF data: who removes these means all places that repeat it.
constexpr int cleansPosition = ZOV_CLEAN_EXIF | ZOV_CLEAN_GPS;

// `flags`: ZOV_CLEAN_... A comment and the colours of the pixels are no matter of the list. False when a damaged packet
// goes on telling the position.
bool cleanBlocks(ZOV_METADATA_BLOCK **blocks, int flags);
// Whether there is anything for it to remove. How a picture lies, in which colours, and which program made it,
// tells nothing.
bool holdsAnyOf(const ZOV_METADATA_BLOCK *blocks, int flags);
// Also the comment, and data that no block carries
bool holdsAnyOf(const ZOV_FILEINFO &file, int flags);
