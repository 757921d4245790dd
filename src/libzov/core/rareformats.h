// The formats that zovInit() leaves out unless it is asked for all.
#pragma once

// Whether the path has the extension of one of them, and of no format that can be read now.
bool zovNeedsAllFormats(const char *path);
