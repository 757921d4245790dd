// A photo's colour label. XMP has a text for it, which most programs read. darktable keeps a list of its own instead,
// and digiKam believes a number first. Any thread.
#pragma once

#include <QString>

class XmpMetadata;
struct MetadataUpdateOptions;

namespace platform {
class XmpPacket;
}

// The label's number; 0 also for a text that we don't know.
int colorLabelOf(const XmpMetadata &xmp, const MetadataUpdateOptions &options);
void setColorLabel(XmpMetadata &xmp, int label, const MetadataUpdateOptions &options);

// darktable changes only its list, so this one counts in its sidecars, and not in the photos that it has exported.
// What else names a colour there follows. True when something did.
bool believeDarktable(platform::XmpPacket &sidecar, const MetadataUpdateOptions &options);
// darktable's number and another program's text may mean the same.
bool isSameColour(
    const platform::XmpPacket &sidecar, const platform::XmpPacket &other, const MetadataUpdateOptions &options);
// In another program's sidecar, darktable's number becomes a text.
void nameColour(platform::XmpPacket &sidecar, const MetadataUpdateOptions &options);
// When darktable reads a sidecar anew, a text hides its list. So a text comes in only for what the list can't tell.
void tellDarktable(platform::XmpPacket &sidecar, int label, bool hadText, const MetadataUpdateOptions &options);
