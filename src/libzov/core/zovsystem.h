// The library's surroundings: threads, plug-ins and components, temporary files and C texts.
#pragma once

#include "libzov/core/zovtypes.h"

// Large pictures are worked on by all cores. A thread that is one of many, each with a file of
// its own, switches that off for itself. Answers the setting before.
bool zovSetParallel(bool enabled);

constexpr int ZOV_PATH_SIZE = 260;

// A plug-in is a shared object with two C functions, both answering 1:
// zovGetPluginInfo(ZOV_PLUGIN_INFO *) and, while there are formats,
// zovGetFormatInfo(int index, ZOV_FORMAT *).
struct ZOV_PLUGIN_INFO {
    uint32_t version; // 32
    uint8_t reserved[8];
    char description[192];
    char copyright[76];
};
static_assert(sizeof(ZOV_PLUGIN_INFO) == 280, "plug-ins are built against this layout");

void zovSetPluginFolder(const char *path);
// Ends with "/". The buffer holds ZOV_PATH_SIZE bytes.
void zovGetPluginFolder(char *buffer);
// 1 when the add-on folder, the plug-in folder or, for a program, the search path has the file.
// `path` holds ZOV_PATH_SIZE bytes or is null.
int zovFindComponentFile(const char *name, char *path = nullptr);
int zovGhostscriptAvailable();

// Creates an empty private file in the temporary folder; non-zero on success.
int zovGetTempFileName(char *buffer, int size = ZOV_PATH_SIZE);
void zovDeleteFile(const char *path);

char *zovStrDup(const char *text);
int zovStrICmp(const char *a, const char *b);
int zovBitsForColors(int count);
int zovIsLzwEnabled();
