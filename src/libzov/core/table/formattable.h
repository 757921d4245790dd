// The format table from inside the core. It is built by zovInit and read-only afterwards.
#pragma once

#include "libzov/core/formatrow.h"

#include <string_view>
#include <vector>

// Null outside the table.
const ZOV_FORMAT *zovFormatAt(int index);

// What follows the last dot of the file's name; empty without one.
std::string_view zovExtensionOf(const char *path);
bool zovFormatHasExtension(const ZOV_FORMAT &format, std::string_view extension);

// The codec library without which the formats with the path's extension were left out; null when none is missing.
const char *zovMissingLibraryFor(const char *path);

// The rows of all format files, in the order in which files are probed.
std::vector<const ZOV_FORMAT *> zovOrderedFormats(bool withRareFormats);

// Null means the configured folder, an empty text none.
std::vector<ZOV_FORMAT> zovLoadPlugins(const char *folder);
void zovUnloadPlugins();
