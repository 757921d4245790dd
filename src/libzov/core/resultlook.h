// What is written is opened by the program's own reader before an original goes for it.
#pragma once

#include <cstdint>

// A status of saves: the new file doesn't open, so it doesn't get its name.
constexpr int ZOV_RESULT_UNREADABLE = 13;

// ZOV_SAVE_PARAMS::flags: an original is to be deleted for the result. What takes a file's place is always looked at.
constexpr uint32_t ZOV_SAVE_MUST_OPEN = 0x2;

// What was written, as its reader must find it. A size of 0 is not compared.
struct ZovWrittenPicture {
    int formatIndex = -1;
    int width = 0;
    int height = 0;
    int pages = 1;
};

// Of other formats, nobody here can tell whether a result is sound. An original doesn't go for them.
bool zovCanLookAtResults(int formatIndex);
// Whether the file has all that was written. True for a format that nobody here can look at.
bool zovIsWholeResult(const char *path, const ZovWrittenPicture &written);
