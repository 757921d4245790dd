// A picture that was turned or cropped and written again in its own file may have an XMP sidecar that tells an
// orientation or names faces. It overrules the file at the next reading, so it has to follow. Any thread.
#pragma once

#include <QString>

#include <functional>

class MetadataEdits;
class ZovFileInfo;
struct ZOV_METADATA_BLOCK;

// Both leave a sidecar alone that is not read for this file, or that another picture shares. False when it had to
// change and could not be written.

// `written` is the metadata of the new picture, which was loaded with its sidecar.
bool letSidecarFollow(const QString &path, ZOV_METADATA_BLOCK *written);
bool changePlacesInSidecar(const QString &path, const std::function<void(ZOV_METADATA_BLOCK **sidecar)> &change);

// For texts that were changed in a picture and have been written into its file. `file` is what that held before, read
// with the sidecar.
bool repeatInSidecar(const QString &path, const ZovFileInfo &file, const MetadataEdits &edits);
