// What is written is opened by the program's own reader before an original goes for it.
#pragma once

// What was written, as its reader must find it. A size of 0 is not compared.
struct ZovWrittenPicture {
    int formatIndex = -1;
    int width = 0;
    int height = 0;
    int pages = 1;
};

// Whether a result in this format can be looked at here. Else nobody can tell that it is sound, and the original stays.
bool zovCanLookAtResults(int formatIndex);
// Whether the file has all that was written. True for a format that nobody here can look at.
bool zovIsWholeResult(const char *path, const ZovWrittenPicture &written);
