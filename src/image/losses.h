// The one judge of what is gone when a picture takes the place of the file that it was loaded from.
// Whatever writes over an original, or deletes one after converting it, asks here first. By hand,
// such a loss is refused, goes to a copy or is asked about; a batch names it in its log. Any thread.
#pragma once

#include "image/zovfileinfo.h"

namespace Loss {

enum Flag : uint {
    // The file is more than a picture, which belongs in a file of its own.
    RawData = 0x1,
    Document = 0x2,
    Layers = 0x4,
    Pages = 0x8,       // further pages, frames or sizes. Who writes them all takes this one out.
    Damaged = 0x20000, // what could not be read, but may be by other means
    Original = RawData | Document | Layers | Pages | Damaged,
    // The file stays a picture, but a poorer one.
    Pictures = 0x10, // a gain map, the other half of a stereo pair, a film
    Channels = 0x20,
    Depth = 0x40,
    ColorModel = 0x80,
    Colors = 0x100,
    Transparency = 0x200,
    SoftEdges = 0x800, // each pixel becomes either opaque or transparent
    Quality = 0x400,   // coded with loss, be it for the first time or once more
    Times = 0x400000,  // of the frames of an animation
    // What belongs to the picture
    Comment = 0x1000,
    SomeMetadata = 0x2000,
    AllMetadata = 0x4000,
    CameraNotes = 0x40000,
    Thumbnail = 0x80000,
    Resolution = 0x100000,
    Paths = 0x200000,
    Metadata = Comment | SomeMetadata | AllMetadata | CameraNotes | Thumbnail | Resolution | Paths,
    // Nobody vouches for the rest of the file: its reader doesn't, or delivers a preview. Who looks at the picture may
    // save it all the same.
    Unknown = 0x10000,
    // A batch neither replaces nor deletes a file of which these would go.
    Guarded = Layers | Pages | Damaged | Unknown,
};

// `file` tells of the original, as a load or ZOV::readInfo() fills it. `picture` is what is to be
// written with `target`; before it is loaded, the file's own metadata count, and transparency doesn't.
uint of(const ZovFileInfo &file, const ZOV_BITMAP *picture, const ZOV_SAVE_PARAMS &target);
// The losses of Guarded that the file is open to, whatever the target.
uint guardedIn(const ZovFileInfo &file);
// Colors, Transparency and SoftEdges
uint ofPixels(const ZOV_BITMAP &picture, int format);
// Comment, resolution and blocks of the picture
uint ofMetadata(const ZOV_BITMAP &picture, int format);
// "layers or paths, further pages", for a question, a warning or a line in a log.
QString names(uint losses);

// For a file that is written again in its own format: a lossless one stays that.
void keepLossless(const ZovFileInfo &file, ZOV_SAVE_PARAMS *target);

} // namespace Loss
