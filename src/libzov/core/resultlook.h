// What is written is opened by the program's own reader before an original goes for it.
#pragma once

// What was written, as its reader must find it. A size of 0 is not compared.
struct ZovWrittenPicture {
    int formatIndex = -1;
    int width = 0;
    int height = 0;
    int pages = 1;
};

enum class ZovLook { Opens, Broken, CannotTell };

// Before a file goes for another: the new one is opened by the program's own reader. All that replaces a file by a save
// of ours has been looked at; who deletes the original of a file with another name asks here first.
ZovLook zovLookAtResult(const char *path, const ZovWrittenPicture &written);
