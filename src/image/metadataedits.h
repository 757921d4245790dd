// What a user has changed in the metadata of a picture on show, and what its file doesn't have yet: changes, not
// copies. They are laid over what the file holds by then, so whatever others write there meanwhile stays. GUI thread.
#pragma once

#include "image/zovfileinfo.h"

#include <functional>
#include <vector>

class MetadataEdits {
public:
    // False when the blocks can't take it; they stay as they were.
    using Change = std::function<bool(ZOV_METADATA_BLOCK **blocks)>;

    bool isEmpty() const { return steps.empty(); }
    void add(const Change &change);
    // What the file holds by now goes, with the changes so far. What is written later stays. The flags are those of
    // Bitmap::cleanMetadata().
    void clean(int flags, const ZovFileInfo &file);
    // The pixels have to do without the profile, which is no matter of the file.
    bool dropsProfile() const { return cleanedFlags & ZOV_CLEAN_ICC; }
    int cleaned() const { return cleanedFlags; }
    void applyTo(ZovFileInfo &file) const;
    // What was changed since the picture was cleaned: a sidecar is no part of that.
    void applyTo(ZOV_METADATA_BLOCK **blocks) const;

private:
    std::vector<std::function<void(ZovFileInfo &)>> steps;
    std::vector<Change> changesSinceCleaning;
    int cleanedFlags = 0;
};
