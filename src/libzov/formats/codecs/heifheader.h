// Photos with a tone map for bright screens, as phones make them, for a codec that is older than these.
#pragma once

#include "libzov/formats/codecs/boxes.h"

// Another content for the box "meta", of the same length, so that all offsets in the file stay right. It leaves out
// what such a codec refuses: the tone map, and pictures beside the photo with all that belongs to them alone. Empty
// when there is none of these.
std::string zovHeifMetaForOldCodec(const ZovHeifMeta &meta);
