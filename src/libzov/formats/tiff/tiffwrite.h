// The TIFF writer's entries in the format table.
#pragma once

#include "libzov/core/writer.h"

int zovWriteTiff(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx);
bool zovStoresInTiff(const ZOV_METADATA_BLOCK &block);
int zovTiffMultiPageBegin(void **handle, ZOV_SOURCE *source, int pages, const ZOV_SAVE_PARAMS *params);
int zovTiffMultiPageAdd(void *handle, ZOV_SAVE_CONTEXT *ctx);
int zovTiffMultiPageEnd(void *handle);
