// zfuzz loads damaged copies of picture files (and now and then saves and edits them) until
// the library crashes, hangs or answers nonsense. It is meant for the asan preset:
//
//     zfuzz [--seconds N] [--runs N] [--seed N] FILE-OR-FOLDER...
//
// The copy that was being loaded stays in the folder named at the start; zt takes it from there.
#include "libzov/core/bytereader.h"
#include "libzov/core/heicturn.h"
#include "libzov/core/storedtexts.h"
#include "libzov/core/zov.h"
#include "tests/support/animations.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <random>
#include <unistd.h>
#include <vector>
#include <zlib.h>

namespace fs = std::filesystem;
using Bytes = std::vector<uint8_t>;

// 2 MiB. Larger files are left out by addSeeds, as each run reads, changes and writes the whole
// file.
constexpr uintmax_t maxSeedSize = 2 << 20;
// A header may honestly claim a huge picture; loading it would only take the run's time.
constexpr int64_t maxPixels = 16 << 20;
// 262144 pixels, such as 512 x 512. Saving and loading again costs more than the first load, so it
// is kept to small pictures.
constexpr int64_t maxSavedPixels = 1 << 18;
// For one mutant, with all its edits and saves, not for the whole run.
constexpr unsigned hangSeconds = 60;

// The one source of chance for all decisions. The same seed and files repeat the same mutants, and
// one more or one fewer draw anywhere changes all that follow.
static std::mt19937_64 dice;

// From 0 to limit - 1. A limit of 0 gives 0 and draws nothing.
static size_t below(size_t limit)
{
    return limit ? dice() % limit : 0;
}

// Most of what a reader decides on stands near one of the ends.
static size_t placeIn(const Bytes &bytes)
{
    // The reach is itself drawn, from 16 to 1024 bytes, so the places closest to the end come up
    // most. It is cut to the size, which keeps both uses below in range. The bytes must not be
    // empty.
    const size_t nearEnd = below(std::min<size_t>(bytes.size(), 16 << below(7)));
    const size_t choice = below(5);
    // Two times in five near the start, once near the end, and twice anywhere.
    return choice < 2 ? nearEnd : choice == 2 ? bytes.size() - 1 - nearEnd : below(bytes.size());
}

// Writes a number from the edges of the usual integer types over 1, 2 or 4 bytes, in either byte
// order. Only the low bytes are kept when it doesn't fit: 0x10000 in two bytes is 0. At the end of
// the file it is cut short.
static void putEdgeValue(Bytes &bytes, size_t at)
{
    static const uint32_t values[] = { 0, 1, 2, 3, 4, 8, 16, 32, 127, 128, 255, 256, 0x7FFF, 0x8000, 0xFFFF, 0x10000,
        0x7FFFFFFF, 0x80000000, 0xFFFFFFF0, 0xFFFFFFFF };
    const uint32_t value = values[below(std::size(values))];
    const size_t size = size_t(1) << below(3);
    const bool bigEndian = below(2);
    for (size_t i = 0; i < size && at + i < bytes.size(); ++i)
        bytes[at + i] = uint8_t(value >> 8 * (bigEndian ? size - 1 - i : i));
}

// Makes one change in place. It needs at least one byte and leaves at least one, so it can be
// called again and again on the same copy.
static void mutate(Bytes &bytes)
{
    const size_t at = placeIn(bytes), from = placeIn(bytes);
    // A copy of 1 to 64 bytes, fewer at the end of the file. It must be a copy, since inserting it
    // may move the bytes it came from.
    const Bytes piece(bytes.begin() + from, bytes.begin() + std::min(from + 1 + below(64), bytes.size()));
    switch (below(12)) {
    case 0:
        bytes.resize(at + 1);
        break;
    case 1:
        bytes.insert(bytes.begin() + at, piece.begin(), piece.end());
        break;
    case 2:
        // Starts behind `at`, so the byte there stays and the file can't become empty.
        bytes.erase(bytes.begin() + at + 1, bytes.begin() + std::min(at + 1 + piece.size(), bytes.size()));
        break;
    case 3:
        std::copy_n(piece.begin(), std::min(piece.size(), bytes.size() - at), bytes.begin() + at);
        break;
    case 4:
        bytes[at] = uint8_t(dice());
        break;
    case 5:
    case 6:
        // Adds -4 to 4. The subtraction wraps around in size_t, but cut to a byte it comes out
        // right: 0 - 4 adds 252, which is the same as taking 4 away.
        bytes[at] += below(9) - 4;
        break;
    case 7:
    case 8:
        bytes[at] ^= 1 << below(8);
        break;
    // Four of the twelve numbers end here, so a third of the changes are edge values.
    default:
        putEdgeValue(bytes, at);
    }
}

// Or the reader would never look at a changed chunk.
static void repairPngChecksums(Bytes &bytes)
{
    ByteReader in(bytes.data(), bytes.size());
    if (!in.match("\x89PNG\r\n\x1A\n"))
        return;
    for (;;) {
        // The checksum covers the chunk's four-letter type and its data, hence the 4. In 64 bits a
        // damaged length of 0xFFFFFFFF can't wrap to a small one.
        const uint64_t size = uint64_t(in.be32()) + 4;
        const uint8_t *chunk = in.take(size);
        // Passes over the stored checksum. A chunk that runs past the end stops the repair, and
        // the rest stays as it is.
        if (!in.skip(4) || !in.ok())
            return;
        const uLong sum = crc32(0, chunk, uInt(size));
        // The reader stands just behind the checksum, so it is written backwards from its last
        // byte, lowest part first, which gives big-endian order.
        for (int i = 0; i < 4; ++i)
            bytes[in.offset() - 1 - i] = uint8_t(sum >> 8 * i);
    }
}

// Aborting leaves the mutant in the folder, because tryMutantOf doesn't get to remove it, just as
// after a crash.
static void require(bool condition, const char *promise)
{
    if (condition)
        return;
    std::fprintf(stderr, "zfuzz: broken promise: %s\n", promise);
    std::abort();
}

static ZOV_LOAD_PARAMS someLoadParams(int imageCount)
{
    ZOV_LOAD_PARAMS params;
    zovSetDefaultLoadParams(&params);
    // Each of these flags is set or not by one random bit, so all their combinations can come up.
    params.flags = dice()
        & (ZOV_LOAD_ACCOUNT | ZOV_LOAD_NO_ALPHA | ZOV_LOAD_ACCEPT_DAMAGED | ZOV_LOAD_REDUCED | ZOV_LOAD_COMMENT
            | ZOV_LOAD_INFO_TEXTS | ZOV_LOAD_METADATA | ZOV_LOAD_METADATA_TO_INFO | ZOV_LOAD_ESTIMATE_QUALITY);
    params.requestedWidth = 1 + below(200);
    params.requestedHeight = 1 + below(200);
    params.scaleMethod = below(3);
    // Half the time the first picture. Otherwise the count itself is a possible index too: with 3
    // pictures 0 to 3 are tried, and the loader has to cope with one that is out of range.
    params.imageIndex = below(2) ? 0 : below(std::min(imageCount, 8) + 1);
    params.useEmbeddedThumb = below(2);
    params.bestIcon = below(2);
    params.icoIn32Bits = below(2);
    params.iccFlags = below(8) ? 0 : ZOV_ICC_USE | ZOV_ICC_CONVERT;
    return params;
}

// The writers take the damaged metadata apart again.
static void saveBeside(const char *path, const ZOV_BITMAP &bitmap)
{
    const char *const extensions[] = { ".jpg", ".tif", ".png", ".psd", ".gif" };
    const std::string copy = path + std::string(extensions[below(std::size(extensions))]);
    ZOV_SAVE_PARAMS params;
    zovSetDefaultSaveParams(&params);
    params.flags = ZOV_SAVE_KEEP_ICC;
    params.compression = below(8);
    if (below(2))
        zovForgetMakerPreviews(bitmap.metadata);
    // Saving may be refused. Only when it reports success must the result load again.
    if (zovSaveBitmap(copy.c_str(), &bitmap, &params) == ZOV_OK) {
        ZovScopedBitmap back;
        require(zovLoadBitmap(copy.c_str(), &back, nullptr, nullptr) == ZOV_OK, "what was saved can be loaded");
    }
    // Also after a failed save, which may leave a part of the file. The working folder has to be
    // empty for its removal at the end.
    zovDeleteFile(copy.c_str());
}

// Files of other formats are refused at their first bytes.
static void editCopyOf(const char *path)
{
    zovTurnHeic(path, nullptr, 90);
    const std::string name = path + std::string(".edited");
    const char *copy = name.c_str();
    fs::copy_file(path, copy);
    ZOV_IPTC iptc = {};
    zovIptcSetDataset(&iptc, 120, "caption");
    // From here on the results are ignored: a damaged file may be refused, and only a crash or a
    // hang counts. Each edit works on what the one before it left.
    zovWriteIptcXmpToFile(copy, &iptc, "<x:xmpmeta/>", -1);
    zovIptcFree(&iptc);
    zovPngSetComment(copy, "comment");
    const tm date = {};
    zovJpegSetExifDates(copy, &date, &date, &date, 90);
    zovJpegTransformInPlace(copy, below(ZOV_JPEG_TRANSPOSE + 1), below(8));
    zovJpegLosslessTransform(copy, copy, 0, 0, 16, 16, ZOV_JPEG_NONE, ZOV_JPEG_DROP_PICTURES);
    zovJpegCleanInPlace(copy, below(0x1000));
    // copy_file throws if its target exists, so the next mutant of the same name needs this one
    // gone.
    zovDeleteFile(copy);
}

// Probes the file, now and then edits a copy, then loads it and checks what the library promises.
// True if it gave a picture.
static bool load(const char *path)
{
    ZOV_FILEINFO probed, info;
    zovGetFileInformation(path, -1, ZOV_LOAD_COMMENT | ZOV_LOAD_INFO_TEXTS | ZOV_LOAD_METADATA, &probed);
    zovExifFree(zovExifParse(probed.metadata));
    zovFreeFileInformation(&probed);
    // Multiplied in 64 bits, as a header can claim sizes whose product overflows an int: 100000 x
    // 100000 is 10^10.
    if (int64_t(probed.width) * probed.height > maxPixels)
        return false;
    if (!below(8))
        editCopyOf(path);

    const ZOV_LOAD_PARAMS params = someLoadParams(probed.imageCount);
    ZovScopedBitmap bitmap;
    if (zovLoadBitmap(path, &bitmap, &params, &info)) {
        // This is what allows the return below without freeing anything.
        require(!bitmap.data && !bitmap.metadata && !info.metadata, "a failed load leaves nothing to free");
        return false;
    }
    require(bitmap.data && bitmap.width > 0 && bitmap.height > 0, "a successful load has pixels");
    require(bitmap.type & (ZOV_BINARY | ZOV_GREY | ZOV_COLORS | ZOV_RGB | ZOV_RGBA), "pixels come in a plain type");
    zovFreeFileInformation(&info);
    // The count and the format are plain values and outlast the freeing above. One file in four
    // with several pictures is also played as an animation.
    if (info.imageCount > 1 && !below(4))
        loadAnimation(path, info.formatIndex);
    if (int64_t(bitmap.width) * bitmap.height <= maxSavedPixels && !below(4))
        saveBeside(path, bitmap);
    return true;
}

// Goes down through folders. Empty files are left out because mutate needs a byte to work on; a
// path that doesn't exist adds nothing.
static void addSeeds(const fs::path &path, std::vector<fs::path> *seeds)
{
    if (fs::is_directory(path)) {
        for (const fs::directory_entry &entry : fs::directory_iterator(path))
            addSeeds(entry.path(), seeds);
    } else if (fs::is_regular_file(path) && fs::file_size(path) > 0 && fs::file_size(path) <= maxSeedSize) {
        seeds->push_back(path);
    }
}

static bool tryMutantOf(const fs::path &seed, const fs::path &folder)
{
    Bytes bytes(fs::file_size(seed));
    std::ifstream(seed, std::ios::binary).read(reinterpret_cast<char *>(bytes.data()), bytes.size());
    // The limit is 1, 2, 4 or 8, so a copy gets 1 to 8 changes, and a single one most often.
    for (size_t count = 1 + below(1 << below(4)); count > 0; --count)
        mutate(bytes);
    // After the last change, or the sums would be wrong again.
    repairPngChecksums(bytes);
    const fs::path mutant = folder / seed.filename();
    // The stream is a temporary, so the file is flushed and closed before it is loaded.
    std::ofstream(mutant, std::ios::binary).write(reinterpret_cast<char *>(bytes.data()), bytes.size());
    // Nothing handles the signal here, so a load that hangs ends the process and the mutant stays.
    // A load that returns in time calls it off.
    alarm(hangSeconds);
    const bool loaded = load(mutant.c_str());
    alarm(0);
    fs::remove(mutant);
    return loaded;
}

int main(int argc, char **argv)
{
    uint64_t seconds = 60, maxRuns = UINT64_MAX, seed = std::random_device()();
    std::vector<fs::path> seeds;
    for (int i = 1; i < argc; ++i) {
        const std::string_view word = argv[i];
        uint64_t *option = word == "--seconds" ? &seconds
            : word == "--runs"                 ? &maxRuns
            : word == "--seed"                 ? &seed
                                               : nullptr;
        // An option without a number behind it is taken for a path, and as there is hardly a file
        // of that name, it is passed over.
        if (option && i + 1 < argc)
            *option = std::strtoull(argv[++i], nullptr, 10);
        else
            addSeeds(word, &seeds);
    }
    std::string folder = fs::temp_directory_path() / "zfuzz-XXXXXX";
    // mkdtemp replaces the X's in the string itself. It isn't called when there are no seeds, so
    // showing the usage leaves no folder behind.
    if (seeds.empty() || !mkdtemp(folder.data())) {
        std::fprintf(stderr, "usage: zfuzz [--seconds N] [--runs N] [--seed N] FILE-OR-FOLDER...\n");
        return 2;
    }
    // A folder lists its files in no certain order; sorted, the same seed picks the same ones
    // again.
    std::sort(seeds.begin(), seeds.end());
    dice.seed(seed);
    // Printed before the first run, since a crash leaves no chance to name the seed and the folder
    // later.
    std::fprintf(stderr, "zfuzz: seed %ju, %zu files, working in %s\n", uintmax_t(seed), seeds.size(), folder.c_str());

    zovInit(1, "");
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
    uintmax_t runs = 0, loaded = 0;
    // The clock is looked at only between runs, so the last one may go past the end.
    for (; runs < maxRuns && std::chrono::steady_clock::now() < end; ++runs)
        loaded += tryMutantOf(seeds[below(seeds.size())], folder);
    zovExit();
    // Removes only an empty folder, which it is when each run has deleted its files.
    fs::remove(folder);
    std::printf("%ju runs, %ju loaded\n", runs, loaded);
    return 0;
}
