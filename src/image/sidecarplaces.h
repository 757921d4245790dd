// A picture that was changed and written again in its own file may have an XMP sidecar that repeats its texts, its
// orientation or its faces. It overrules the file at the next reading, so it has to follow. Any thread.
#pragma once

#include <QString>

#include <functional>

class MetadataEdits;
struct ZOV_METADATA_BLOCK;

// Both are false when the sidecar had to change and could not be written.

// `written` is the metadata of the new picture; `edits` are the texts that the user has changed in it.
bool letSidecarFollow(const QString &path, ZOV_METADATA_BLOCK *written, const MetadataEdits &edits);
// Here all texts of the new picture count.
bool letSidecarFollow(const QString &path, ZOV_METADATA_BLOCK *written);
bool changePlacesInSidecar(const QString &path, const std::function<void(ZOV_METADATA_BLOCK **blocks)> &change);
