// Codec libraries that are opened when the first file needs them, not when the program starts.
//
//     struct WebP : ZovCodecLibrary
//     {
//         WebP() : ZovCodecLibrary("webp") { }
//         ZOV_IMPORT(WebPGetInfo);
//     };
//
//     const WebP *webp = zovCodec<WebP>(); // null without the library or one of its functions
//
// The library is called as in openedLibraries in CMake, which finds out its file's name. Formats that can't do without
// it name it in their family, too: ZovFormatFamily family(rows, "webp").
#pragma once

#include <string>

namespace platform {
class Module;
}

// Looks for the file without opening it.
bool zovCodecIsInstalled(const char *libraryName);
// For the user, as in "libwebp.so.7 is not installed".
std::string zovMissingCodecText(const char *libraryName);

class ZovCodecLibrary {
public:
    bool isComplete() const { return complete; }

protected:
    // The library stays open until the program ends.
    explicit ZovCodecLibrary(const char *libraryName);
    void *importSymbol(const char *name);

private:
    platform::Module *module = nullptr;
    bool complete = false;
};

#define ZOV_IMPORT(function)                                                                                           \
    decltype(&::function) function = reinterpret_cast<decltype(&::function)>(importSymbol(#function))

template <typename Library>
const Library *zovCodec()
{
    static const Library library;
    return library.isComplete() ? &library : nullptr;
}
