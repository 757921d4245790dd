// What a file has room for beside its pixels, for those who save, and for those who say beforehand what would be lost.
#pragma once

#include "libzov/core/zovfile.h"

#include <string_view>

// Whether the format's files have room for this block, or for one of this type as such.
bool zovFormatStores(int index, const ZOV_METADATA_BLOCK &block);
bool zovFormatStores(int index, int blockType);
// The comment as it would stand in a list, without a copy.
ZOV_METADATA_BLOCK zovCommentBlock(const char *comment);
// Whether programs write this text pair into each picture by themselves, so that nobody misses it.
bool zovIsAutomaticText(std::string_view key);
// Whether the caller keeps metadata of this kind.
bool zovSaveWants(const ZOV_SAVE_PARAMS &params, int blockType);

// Clipping paths
bool zovHasPaths(const ZOV_METADATA_BLOCK *list);
// For a change of the pixels' places. A new size leaves paths right, since they count in parts of the picture.
void zovForgetPaths(ZOV_METADATA_BLOCK *list);

// For a picture that shows something else now: zeros take the place of each JPEG in the camera's own notes.
void zovForgetMakerPreviews(ZOV_METADATA_BLOCK *list);

// For a format that has no other place for it: a list without EXIF gets a block. Non-zero when the list tells one now.
int zovExifProvideResolution(ZOV_METADATA_BLOCK **head, int xDpi, int yDpi);
