// The formats that zovInit() leaves out unless it is asked for all.
#pragma once

// Whether the path has the extension of one of them.
bool zovNeedsAllFormats(const char *path);
