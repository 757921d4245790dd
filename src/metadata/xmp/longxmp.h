// XMP that is too long for one segment of a JPEG file. The packet then names the rest, which stands in further
// segments, each a ZOV_BLOCK_EXTENDED_XMP. No other format has them, and each takes a packet of any length. Any thread.
#pragma once

struct ZOV_METADATA_BLOCK;

// For a format without such segments. What the packet doesn't name is left over from an earlier one.
void joinLongXmp(ZOV_METADATA_BLOCK **blocks);
// Leaves a packet that the format has room for. What people read, search for and sort by stays in it, if possible.
void splitLongXmp(ZOV_METADATA_BLOCK **blocks, int format);
