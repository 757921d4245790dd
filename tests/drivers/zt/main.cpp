// zt drives the image library from the command line. It ends with the library's status.
#include "tests/drivers/zt/arguments.h"
#include "tests/drivers/zt/operations.h"
#include "tests/drivers/zt/savefields.h"

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <cstdio>
#include <cstring>

constexpr uint32_t allMetadata = ZOV_LOAD_ACCOUNT | ZOV_LOAD_COMMENT | ZOV_LOAD_INFO_TEXTS | ZOV_LOAD_METADATA;

static int complain(const char *subject, const char *problem, int status = ZOV_BAD_ARGUMENT)
{
    std::fprintf(stderr, "zt: %s: %s\n", subject, problem);
    return status;
}

static int report(const char *subject, int status)
{
    return status ? complain(subject, zovGetStatusText(status), status) : ZOV_OK;
}

// The library may leave a message even when the status is ZOV_OK. It is printed then too, but the
// status goes back unchanged, so the caller carries on with the picture.
static int reportLoad(const char *path, int status)
{
    return *zovGetLastLoadMessage() ? complain(path, zovGetLastLoadMessage(), status) : report(path, status);
}

static int load(
    const char *path, const Arguments &arguments, uint32_t flags, ZOV_BITMAP *bitmap, ZOV_FILEINFO *info = nullptr)
{
    ZOV_LOAD_PARAMS params;
    zovSetDefaultLoadParams(&params);
    // One non-zero side of --fit is enough to ask for a reduced picture. Flags from --flags are
    // added to those of the command and can't take any away.
    params.flags = flags | arguments.flags | (arguments.fitWidth || arguments.fitHeight ? ZOV_LOAD_REDUCED : 0);
    params.imageIndex = arguments.image;
    params.requestedWidth = arguments.fitWidth;
    params.requestedHeight = arguments.fitHeight;
    params.scaleMethod = ZOV_SCALE_HIGH_QUALITY;
    params.icoIn32Bits = 1;
    params.psdFixAlpha = 1;
    params.rawBrightness = 1;
    params.rawSrgb = 1;
    return reportLoad(path, zovLoadBitmap(path, bitmap, &params, info));
}

// To the richest depth that the format takes, if it does not take the bitmap's own.
static int convertFor(int format, ZOV_BITMAP *bitmap)
{
    // The order is the preference, since the first row that the format takes wins. A format that
    // takes nothing above 16 greys fails the first four rows and stops at the fifth.
    static const struct {
        uint16_t type;
        int16_t colors;
        int mode;
    } depths[] = {
        { ZOV_RGBA, 0, ZOV_TO_RGBA },
        { ZOV_COLORS, 256, ZOV_TO_256_COLORS },
        { ZOV_COLORS, 16, ZOV_TO_16_COLORS },
        { ZOV_GREY, 256, ZOV_TO_256_GREYS },
        { ZOV_GREY, 16, ZOV_TO_16_GREYS },
        { ZOV_GREY, 4, ZOV_TO_4_GREYS },
        { ZOV_BINARY, 2, ZOV_TO_BINARY },
    };
    if (zovFormatSupportsBitmap(format, bitmap))
        return ZOV_OK;
    // Transparency can sit in a single palette index or in the alpha of the colour map, and either
    // one makes the alpha channel worth keeping below.
    const bool transparent = bitmap->transparentIndex >= 0 || (bitmap->colorMap && bitmap->colorMap->hasAlpha);
    for (const auto &depth : depths) {
        // Only the description is altered, to ask the format about a depth without converting any
        // pixels. The real bitmap changes once a row has matched, and a bitmap without
        // transparency then becomes RGB, although the question was about RGBA.
        ZOV_BITMAP wanted = *bitmap;
        wanted.type = depth.type;
        wanted.colorsUsed = depth.colors;
        if (zovFormatSupportsBitmap(format, &wanted))
            return zovChangeColorDepth(
                bitmap, nullptr, depth.mode == ZOV_TO_RGBA && !transparent ? ZOV_TO_RGB : depth.mode);
    }
    // With no fitting depth the bitmap stays as it is, and the outcome is left to zovSaveBitmap.
    return ZOV_OK;
}

static int save(const char *path, const Arguments &arguments, ZOV_BITMAP *bitmap)
{
    ZOV_SAVE_PARAMS params;
    zovSetDefaultSaveParams(&params);
    params.flags = ZOV_SAVE_KEEP_ICC;
    // A name given with --format wins over the path, so the file's extension need not match what
    // is written. A negative index from either lookup ends the save before the bitmap is touched.
    params.formatIndex
        = arguments.format ? zovGetFormatIndexByName(arguments.format) : zovGetWritableFormatByPath(path);
    if (params.formatIndex < 0)
        return report(arguments.format ? arguments.format : path, ZOV_NO_WRITER);
    for (const auto &[name, value] : arguments.fields) {
        if (!setSaveField(&params, name, value))
            return complain(name.c_str(), "no such field");
    }
    // A failed conversion skips the saving, and its status is reported under the target's path.
    const int status = convertFor(params.formatIndex, bitmap);
    return report(path, status ? status : zovSaveBitmap(path, bitmap, &params));
}

static int listFormats(const Arguments &)
{
    ZOV_FORMAT_INFO format;
    // The number of formats isn't asked for: the first index that can't be described ends the
    // list.
    for (int index = 0; zovDescribeFormat(index, &format) == ZOV_OK; ++index) {
        std::printf("%d\t%s\t%s%s\t%s\t%s\n", index, format.shortName, format.status & ZOV_FORMAT_READABLE ? "r" : "",
            format.status & ZOV_FORMAT_WRITABLE ? "w" : "", format.extensions, format.description);
    }
    return ZOV_OK;
}

static int printInfo(const Arguments &arguments)
{
    ZOV_FILEINFO info;
    const char *path = arguments.words[0];
    if (int status = reportLoad(path, zovGetFileInformation(path, -1, allMetadata | arguments.flags, &info)))
        return status;
    char compression[64];
    zovCopyCompressionName(compression, sizeof compression, info.compression, info.compressionText);
    // Without a stored orientation the output says 1, which in Exif means that the picture is
    // already upright.
    int orientation;
    if (!zovExifGetOrientation(info.metadata, &orientation))
        orientation = 1;

    std::printf("format: %s\ndescription: %s\n", zovGetFormatName(info.formatIndex), info.formatName);
    std::printf("width: %d\nheight: %d\n", info.width, info.height);
    std::printf("bits: %d\ncomponents: %d\n", info.bitsPerComponent, info.components);
    std::printf("images: %d\nholds: 0x%X\ncompression: %s\n", info.imageCount, info.holds, compression);
    if (info.flags & ZOV_INFO_DAMAGED)
        std::printf("damaged: yes\n");
    std::printf("dpi: %d x %d\norientation: %d\n", info.xDpi, info.yDpi, orientation);
    std::printf("comment: %s\nblocks:", info.comment ? info.comment : "");
    for (const ZOV_METADATA_BLOCK *block = info.metadata; block; block = block->next)
        std::printf(" %d (%d bytes)", block->type, block->size);
    std::printf("\n");
    for (int i = 0; i < info.infoCount; ++i)
        std::printf("%s\n", info.infoTexts[i]);
    zovFreeFileInformation(&info);
    return ZOV_OK;
}

static int printExif(const Arguments &arguments)
{
    // A file that fails does not stop the ones after it. The command ends with the status of the
    // last failure, even if later files succeed.
    int failure = ZOV_OK;
    for (const char *path : arguments.words) {
        ZOV_FILEINFO info;
        if (int status = reportLoad(path, zovGetFileInformation(path, -1, ZOV_LOAD_METADATA, &info)))
            failure = status;
        if (arguments.words.size() > 1)
            std::printf("%s\n", path);
        ZOV_EXIF *exif = zovExifParse(info.metadata);
        // A null result from the parser skips the loop, so a picture without Exif prints no
        // entries.
        for (int d = 0; exif && d < exif->count; ++d) {
            const ZOV_EXIF_DIRECTORY &directory = exif->directories[d];
            for (const ZOV_EXIF_ENTRY *entry = directory.entries; entry != directory.entries + directory.count; ++entry)
                std::printf("%s: %s\n", entry->label, entry->value ? entry->value : "");
        }
        zovExifFree(exif);
        zovFreeFileInformation(&info);
    }
    return failure;
}

// Asks for no metadata unless --flags does, which is the one difference from convert: that one
// requests comments, texts and metadata blocks, so that they can reach the saved file.
static int loadPixels(const Arguments &arguments)
{
    ZovScopedBitmap bitmap;
    const int status = load(arguments.words[0], arguments, 0, &bitmap);
    return status ? status : save(arguments.words[1], arguments, &bitmap);
}

static int convert(const Arguments &arguments)
{
    ZovScopedBitmap bitmap;
    const int status = load(arguments.words[0], arguments, allMetadata, &bitmap);
    return status ? status : save(arguments.words[1], arguments, &bitmap);
}

static int rotateLosslessly(const char *source, const char *target, const Numbers &numbers)
{
    // Indexed by quarter turns, so the order of the codes matters.
    static const int codes[] = { ZOV_JPEG_NONE, ZOV_JPEG_ROTATE_90, ZOV_JPEG_ROTATE_180, ZOV_JPEG_ROTATE_270 };
    if (numbers.size() != 1 || long(numbers[0]) % 90)
        return complain("lossless-rotate", "takes a multiple of 90 degrees");
    // Division comes before the mask, which brings any count of quarter turns into 0 to 3. So 450
    // gives 5 and then 1, a turn of 90, and -90 gives -1 and then 3, a turn of 270.
    const bool done = zovJpegTransform(source, target, codes[long(numbers[0]) / 90 & 3], 0);
    return report(source, done ? ZOV_OK : ZOV_CODEC_FAILED);
}

static int operate(const Arguments &arguments)
{
    const char *source = arguments.words[0], *target = arguments.words[1], *name = arguments.words[2];
    // The subtraction can't wrap below zero, because the command table demands at least three
    // words for this command.
    Numbers numbers(arguments.words.size() - 3);
    for (size_t i = 0; i < numbers.size(); ++i) {
        if (!parseNumber(arguments.words[i + 3], &numbers[i]))
            return complain(arguments.words[i + 3], "not a number");
    }
    // This one works from file to file without a decoded bitmap, so it is handled before the table
    // is searched and before anything is loaded.
    if (std::strcmp(name, "lossless-rotate") == 0)
        return rotateLosslessly(source, target, numbers);

    const Operation *operation = findOperation(name);
    if (!operation)
        return complain(name, "no such operation");
    // The names are separated by single spaces, so "x y width height" has three spaces and needs
    // four numbers. An empty text has to be told apart, or it would count as one name. Extra
    // numbers are let through. The operations index the numbers without a check of their own and
    // depend on this one.
    const std::string names = operation->arguments;
    if (numbers.size() < (names.empty() ? 0 : size_t(std::count(names.begin(), names.end(), ' ')) + 1))
        return complain(name, ("takes: " + names).c_str());
    ZovScopedBitmap bitmap;
    if (int status = load(source, arguments, allMetadata, &bitmap))
        return status;
    if (int status = report(name, operation->run(&bitmap, numbers)))
        return status;
    return save(target, arguments, &bitmap);
}

static int benchmark(const Arguments &arguments)
{
    const auto start = std::chrono::steady_clock::now();
    // Counts the pixels of each file in each round, so --repeat 3 with one picture of 4000 x 3000
    // adds up to 36 megapixels.
    double megapixels = 0;
    for (int round = 0; round < arguments.repeat; ++round) {
        for (const char *path : arguments.words) {
            // Declared inside the loop, so that one picture is freed before the next is loaded.
            // The time for freeing is therefore part of the result.
            ZovScopedBitmap bitmap;
            ZOV_FILEINFO info;
            if (int status = load(path, arguments, 0, &bitmap, &info))
                return status;
            // The factor stands between the two sides to make the product a floating one; width
            // times height as integers could overflow for a huge picture.
            megapixels += info.width * 1e-6 * info.height;
            zovFreeFileInformation(&info);
        }
    }
    const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    std::printf("%.4f seconds, %.1f megapixels a second\n", seconds, megapixels / seconds);
    return ZOV_OK;
}

// Choosing a command and printing the usage both read this table, so a new row is all that main
// needs.
static const struct {
    const char *name;
    // Both bounds are inclusive. The commands index their words without checking, so the lower
    // bound must cover the highest index that they read unconditionally.
    size_t fewestWords, mostWords;
    int (*run)(const Arguments &arguments);
    const char *usage;
} commands[] = {
    { "formats", 0, 0, listFormats, "" },
    { "info", 1, 1, printInfo, "FILE" },
    { "exif", 1, SIZE_MAX, printExif, "FILE..." },
    { "load", 2, 2, loadPixels, "FILE OUT.png [--image N] [--fit WxH] [--flags N]" },
    { "save", 2, 2, convert, "IN OUT [--format NAME] [--fit WxH] [--set field=value]..." },
    { "op", 3, SIZE_MAX, operate, "IN OUT FUNCTION [NUMBER...]" },
    { "bench", 1, SIZE_MAX, benchmark, "FILE... [--fit WxH] [--repeat N]" },
};

int main(int argc, char **argv)
{
    Arguments arguments;
    // The program's and the command's names are skipped. Parsing needs nothing from the library,
    // so a bad option ends the program before zovInit.
    if (argc > 1 && !arguments.parse(argc - 2, argv + 2))
        return ZOV_BAD_ARGUMENT;
    const size_t words = arguments.words.size();
    for (const auto &command : commands) {
        if (argc > 1 && std::strcmp(argv[1], command.name) == 0 && words >= command.fewestWords
            && words <= command.mostWords) {
            zovInit(1, "");
            // The bitmaps of a command are local to its function, so they are freed when it
            // returns and before zovExit. An unknown command and a wrong number of words both fall
            // through to the usage.
            const int status = command.run(arguments);
            zovExit();
            return status;
        }
    }
    for (const auto &command : commands)
        std::fprintf(stderr, "usage: zt %s %s\n", command.name, command.usage);
    return ZOV_BAD_ARGUMENT;
}
