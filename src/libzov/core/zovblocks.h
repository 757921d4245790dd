// Lists of metadata blocks, and the file information that carries them.
//
// A list is passed as its head, or as the address of its head where the function may change it.
#pragma once

#include "libzov/core/zovtypes.h"

ZOV_METADATA_BLOCK *zovFindMetadataBlock(const ZOV_METADATA_BLOCK *list, int type);
ZOV_METADATA_BLOCK *zovFindIccBlock(const ZOV_METADATA_BLOCK *list);
int zovHasMetadataBlock(const ZOV_METADATA_BLOCK *list, int type);
// Appends a copy of the data (zeros for null data); null when memory runs out.
ZOV_METADATA_BLOCK *zovAppendMetadataBlock(ZOV_METADATA_BLOCK **list, int type, const void *data, size_t size);
// Puts a copy of the data into the first block of the type, or into a new one. Answers a status.
int zovSetMetadataBlock(ZOV_METADATA_BLOCK **list, int type, const void *data, size_t size);
// EXIF and XMP blocks go only when their data really are EXIF and XMP.
void zovRemoveMetadataBlocks(ZOV_METADATA_BLOCK **list, int type);
ZOV_METADATA_BLOCK *zovCopyMetadataBlocks(const ZOV_METADATA_BLOCK *list);
void zovFreeMetadataBlocks(ZOV_METADATA_BLOCK **list);

// A deep copy without the maker-note lists. The target is overwritten, not freed.
void zovCopyFileInformation(ZOV_FILEINFO *target, const ZOV_FILEINFO *source);
void zovFreeFileInformation(ZOV_FILEINFO *info);
