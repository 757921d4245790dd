// Gives damaged pictures in memory to the reader of one format, with clang's libFuzzer, which knows
// what code an input has reached. Built by the preset `fuzz` alone:
//
//     zreaderfuzz --seeds CORPUS FILE-OR-FOLDER...     makes inputs of pictures, names formats without one
//     zreaderfuzz -timeout=20 -rss_limit_mb=3000 CORPUS
//
// An input is the short name of a format in eight bytes, a byte of choices, and the file.
#include "libzov/core/bytereader.h"
#include "libzov/core/stream.h"
#include "libzov/core/table/formattable.h"
#include "libzov/core/zov.h"
#include "tests/support/animations.h"

#include <filesystem>
#include <fstream>
#include <set>
#include <string>
#include <sys/mman.h>
#include <unistd.h>

namespace fs = std::filesystem;

constexpr size_t nameSize = 8;
constexpr uintmax_t largestSeed = 256 << 10;
// A header may honestly claim a huge picture; loading it would only take the run's time.
constexpr int64_t mostPixels = 4 << 20;

static void addSeed(const fs::path &file, const fs::path &corpus, std::set<std::string> *covered)
{
    if (!fs::is_regular_file(file) || fs::file_size(file) > largestSeed)
        return;
    ZOV_FILEINFO info;
    const bool isPicture = zovGetFileInformation(file.c_str(), -1, 0, &info) == ZOV_OK;
    std::string name = isPicture ? zovGetFormatName(info.formatIndex) : "";
    zovFreeFileInformation(&info);
    if (!isPicture)
        return;
    covered->insert(name);
    const std::string bytes((std::istreambuf_iterator<char>(std::ifstream(file, std::ios::binary).rdbuf())), {});
    const fs::path seed = corpus / (name + "-" + file.filename().string());
    name.resize(nameSize, '\0');
    std::ofstream(seed, std::ios::binary) << name << '\0' << bytes;
}

static void makeSeeds(int count, char **arguments)
{
    const fs::path corpus = arguments[0];
    std::set<std::string> covered;
    fs::create_directories(corpus);
    for (int i = 1; i < count; ++i) {
        if (fs::is_regular_file(arguments[i]))
            addSeed(arguments[i], corpus, &covered);
        else
            for (const fs::directory_entry &entry : fs::recursive_directory_iterator(arguments[i]))
                addSeed(entry.path(), corpus, &covered);
    }
    std::printf("formats without a seed:");
    for (int index = 0; const ZOV_FORMAT *format = zovFormatAt(index); ++index) {
        if (format->load && !covered.count(format->shortName))
            std::printf(" %s", format->shortName);
    }
    std::printf("\n");
}

extern "C" int LLVMFuzzerInitialize(int *count, char ***arguments)
{
    zovInit(1, "");
    zovSetParallel(false);
    if (*count > 2 && std::string_view((*arguments)[1]) == "--seeds") {
        makeSeeds(*count - 2, *arguments + 2);
        std::exit(0);
    }
    return 0;
}

extern "C" size_t LLVMFuzzerMutate(uint8_t *data, size_t size, size_t mostBytes);

// The format stays, so a corpus of one format's inputs searches its reader alone.
extern "C" size_t LLVMFuzzerCustomMutator(uint8_t *data, size_t size, size_t mostBytes, unsigned)
{
    if (size <= nameSize || mostBytes <= nameSize)
        return LLVMFuzzerMutate(data, size, mostBytes);
    return nameSize + LLVMFuzzerMutate(data + nameSize, size - nameSize, mostBytes - nameSize);
}

static ZOV_LOAD_PARAMS paramsFor(int choices)
{
    enum { damaged = 0x20, asThumbnail = 0x40, withAllElse = 0x80 };
    ZOV_LOAD_PARAMS params;
    zovSetDefaultLoadParams(&params);
    params.imageIndex = choices & 7;
    params.grobBpp = uint8_t(1 + (choices >> 3 & 3));
    params.flags = choices & damaged ? ZOV_LOAD_ACCEPT_DAMAGED : 0;
    if (choices & asThumbnail) {
        params.flags |= ZOV_LOAD_REDUCED;
        params.requestedWidth = params.requestedHeight = 40;
        params.useEmbeddedThumb = 1;
    }
    if (choices & withAllElse) {
        params.flags |= ZOV_LOAD_COMMENT | ZOV_LOAD_INFO_TEXTS | ZOV_LOAD_METADATA | ZOV_LOAD_ESTIMATE_QUALITY;
        params.bestIcon = params.icoIn32Bits = params.psdFixAlpha = params.wmfHighRes = params.composeAlpha = 1;
        params.dpxInRgb = 0;
        params.fitsMode = uint8_t(choices & 7);
        params.rawWidth = 20;
        params.rawHeight = 10;
        params.rawBitsPerPixel = 8 * (1 + (choices >> 3 & 3));
        params.rawLayout = int16_t(choices & 3);
    }
    return params;
}

// Only a path will do for the loaders of animations.
static void loadFrames(int format, const ByteReader &in)
{
    const int file = memfd_create("animation", 0);
    if (write(file, in.current(), in.left()) == ssize_t(in.left()))
        loadAnimation(("/proc/self/fd/" + std::to_string(file)).c_str(), format);
    close(file);
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    ByteReader in(data, size);
    char name[nameSize + 1] = {};
    in.read(name, nameSize);
    const int choices = in.u8();
    int index = zovGetFormatIndexByName(name);
    if (index < 0)
        index = int(std::hash<std::string_view>()({ name, nameSize }) % size_t(zovGetNumberOfFormats()));
    const ZOV_FORMAT *format = zovFormatAt(index);
    if (!format->load || in.atEnd())
        return 0;

    // Some readers look at the name, or for a file beside the picture: one of the working directory.
    const std::string path = std::string("picture.") + zovGetFormatDefaultExtension(index);
    const ZovStreamPtr stream(zovOpenMemoryStream(in.current(), in.left()));
    stream->path = path.c_str();
    const ZOV_LOAD_PARAMS params = paramsFor(choices);
    ZOV_FILEINFO info;
    const int probed = zovLoadWithReader(stream.get(), format->load, nullptr, &params, &info);
    const int64_t pixels = int64_t(info.width) * info.height;
    zovFreeFileInformation(&info);
    if (!probed && pixels <= mostPixels) {
        std::rewind(stream->file);
        ZovScopedBitmap bitmap;
        const int status = zovLoadWithReader(stream.get(), format->load, &bitmap, &params);
        zovExifFree(zovExifParse(bitmap.metadata));
        if ((status == ZOV_OK) != (bitmap.data != nullptr))
            std::abort();
        if (info.imageCount > 1 && params.imageIndex == 1 && pixels <= mostPixels / 16)
            loadFrames(index, in);
    }
    stream->path = "";
    return 0;
}
