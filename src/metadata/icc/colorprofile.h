// The colour profile that a picture carries. Any thread.
#pragma once

struct ZOV_BITMAP;
struct ZOV_METADATA_BLOCK;

// Whether the colours would change without it. Not so for one that says sRGB, which readers assume anyway.
bool colorsNeedProfile(const ZOV_METADATA_BLOCK *blocks);
// The picture looks as before.
void removeColorProfile(ZOV_BITMAP *picture);
