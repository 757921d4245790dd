// What a format plug-in is built against: a shared object "*.so" in the plug-in folder.
#pragma once

#include "libzov/core/formatrow.h"
#include "libzov/core/zovsystem.h"

// The program exports no symbols, so a plug-in reaches the two protocols through this table.
// Entries are only ever added at its end.
struct ZOV_PLUGIN_SERVICES {
    size_t size; // of this record
    decltype(&zovInitImageHeader) initImageHeader;
    decltype(&zovLoadBegin) loadBegin;
    decltype(&zovLoadPutLines) loadPutLines;
    decltype(&zovLoadEnd) loadEnd;
    decltype(&zovAddComment) addComment;
    decltype(&zovAddMetadataBlock) addMetadataBlock;
    decltype(&zovOpenStream) openStream;
    decltype(&zovCloseStream) closeStream;
    decltype(&zovInitSaveHeader) initSaveHeader;
    decltype(&zovSaveBegin) saveBegin;
    decltype(&zovSaveGetLines) saveGetLines;
    decltype(&zovSaveEnd) saveEnd;
};

extern "C" {
// Answers 1.
int zovGetPluginInfo(ZOV_PLUGIN_INFO *info);
// Optional, and called before the formats are asked for. The table stays valid.
void zovSetPluginServices(const ZOV_PLUGIN_SERVICES *services);
// Answers 1 while there are formats.
int zovGetFormatInfo(int index, ZOV_FORMAT *format);
}
