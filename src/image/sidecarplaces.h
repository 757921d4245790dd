// A picture that was changed and written again in its own file may have an XMP sidecar that repeats its texts, its
// orientation or its faces. It overrules the file at the next reading, so it has to follow. Any thread.
#pragma once

#include "metadata/xmp/xmppackets.h"

#include <QString>

#include <functional>
#include <memory>

class MetadataEdits;
class PictureTexts;
struct ZOV_METADATA_BLOCK;

// All are false when the sidecar had to change and could not be written. `forgetOldPixels`: see there.

// `shown` is what counts for the new picture; `edits` are the texts that the user has changed in it.
bool letSidecarFollow(const QString &path, ZOV_METADATA_BLOCK *shown, const MetadataEdits &edits,
    ForgetOldPixels forgetOldPixels = nullptr);
// Here all texts of the new picture count.
bool letSidecarFollow(const QString &path, ZOV_METADATA_BLOCK *shown, ForgetOldPixels forgetOldPixels = nullptr);
// For a picture that was saved as another file than its own. By its name, the sidecar of its original or of the file
// that it has replaced speaks for it, too.
bool letSidecarFollowCopy(const QString &path, ForgetOldPixels forgetOldPixels = nullptr);
bool changePlacesInSidecar(const QString &path, const std::function<void(ZOV_METADATA_BLOCK **blocks)> &change);

// For a picture that is saved in its own file, with the orientation in which it is `shown` in all of its texts: another
// one that only the sidecar tells would turn the new file.
std::unique_ptr<PictureTexts> textsOfShown(
    const QString &path, const ZOV_METADATA_BLOCK *read, const ZOV_METADATA_BLOCK *shown);
