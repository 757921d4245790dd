// Turning a HEIC photo without coding it anew.
#pragma once

// A quarter or a half to the right, by the orientation that the file and its EXIF data tell. ZOV_TYPE_NOT_SUPPORTED
// where more would have to change. Without a target it only answers whether that can be done.
int zovTurnHeic(const char *source, const char *target, int angle);
