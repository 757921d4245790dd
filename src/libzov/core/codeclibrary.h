// Codec libraries that are opened when the first file needs them, not when the program starts.
//
//     struct WebP : ZovCodecLibrary
//     {
//         WebP() : ZovCodecLibrary("libwebp.so.7") { }
//         ZOV_IMPORT(WebPGetInfo);
//     };
//
//     const WebP *webp = zovCodec<WebP>(); // null without the library or one of its functions
//
// The `available` check of the format's row is zovCodecIsInstalled("libwebp.so.7").
#pragma once

namespace platform {
class Module;
}

// Looks for the file without opening it.
bool zovCodecIsInstalled(const char *libraryName);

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
