// Pictures of prepress and broadcast systems, and textures for scenes.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/lines.h"
#include "libzov/formats/render/pixellines.h"

#include <algorithm>
#include <string>
#include <vector>

// Bounds the sides in the Digital F/X and Electric Image loaders before they are converted to int.
constexpr uint32_t longestSide = 32000;
constexpr int sciTexCommentSize = 80;

// The size stands as text: two lengths, then two counts of pixels.
static bool readSciTexSize(const std::string &text, int *width, int *height)
{
    // Each length takes 14 characters and each count 12, so 28 + 24 = 52 are needed. The height
    // stands before the width in both pairs.
    constexpr size_t lengths = 28, countLength = 12;
    if (text.size() < lengths + 2 * countLength || text[0] != '+' || text[lengths] != '+')
        return false;
    *height = std::atoi(text.substr(lengths, countLength).c_str());
    *width = std::atoi(text.substr(lengths + countLength, countLength).c_str());
    // Text without digits gives 0 from atoi and is turned away here, together with negative and
    // oversized sides.
    return *width > 0 && *height > 0 && *width <= ZOV_MAX_SIDE && *height <= ZOV_MAX_SIDE;
}

static int zovLoadSciTex(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int dataStart = 2048;
    // The extra byte keeps a closing zero behind a comment that fills the whole field.
    char comment[sciTexCommentSize + 1] = {};
    if (!zovHasBytesAt(stream, sciTexCommentSize, "CT") || !zovSeek(stream, 0)
        || zovRead(comment, 1, sciTexCommentSize, stream) != sciTexCommentSize)
        return ZOV_NOT_THIS_FORMAT;
    // The second header block begins at 1024. Its byte 1025 holds the number of channels, two
    // bytes of channel mask follow, and the size text starts at 1028.
    zovSeek(stream, 1025);
    const int channels = getc_unlocked(stream->file);
    std::string text(52, '\0');
    zovSkip(stream, 2);
    // A short file leaves a shorter text, which readSciTexSize then refuses by its length.
    text.resize(zovRead(text.data(), 1, text.size(), stream));
    int width = 0, height = 0;
    if ((channels != 1 && channels != 3 && channels != 4) || !readSciTexSize(text, &width, &height))
        return ZOV_NOT_THIS_FORMAT;
    // The field is padded with spaces or zeros. They are cleared from the end, so that a field of
    // nothing but padding gives no comment.
    for (size_t end = sciTexCommentSize; end > 0 && (comment[end - 1] == ' ' || !comment[end - 1]); --end)
        comment[end - 1] = 0;
    if (comment[0])
        zovAddComment(ctx, comment);

    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "SciTex");
    header.planes = int16_t(channels);
    // Each plane of a line is filled to an even number of bytes: a width of 101 takes 102.
    header.bytesPerPlane = width + width % 2;
    if (channels == 4) {
        header.flags = ZOV_LINE_CMYK_INVERTED;
        header.colorModel = ZOV_MODEL_CMYK;
    }
    return zovLoadRawLinesAt(stream, ctx, header, dataStart);
}

static bool storesInSciTex(const ZOV_METADATA_BLOCK &block)
{
    // A longer comment would be cut to 80 characters by the saver, so it does not count as stored.
    return (block.type == ZOV_BLOCK_COMMENT && block.size <= sciTexCommentSize) || zovStoresResolution(block);
}

static int zovSaveSciTex(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->sourceType != ZOV_GREY && ctx->sourceType != ZOV_TRUE_COLOR)
        return ZOV_TYPE_NOT_WRITABLE;
    const int channels = ctx->sourceType == ZOV_GREY ? 1 : ctx->isCmyk ? 4 : 3;
    ZOV_SAVE_HEADER header = zovSaveHeader(8, channels == 4 ? ZOV_LINE_CMYK_INVERTED : 0);
    header.planes = int16_t(channels);
    header.bytesPerPlane = ctx->width + ctx->width % 2;
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        std::string comment = ctx->comment ? ctx->comment : "";
        // Pads or cuts the comment to exactly 80 characters, because the tag must follow at offset
        // 80.
        comment.resize(sciTexCommentSize, ' ');
        zovWriteString(stream, comment.c_str());
        zovWriteString(stream, "CT");
        // 80 + 2 + 942 reaches 1024, the start of the second header block.
        zovWriteZeros(942, stream);
        zovWriteByte(1, stream);
        zovWriteByte(channels, stream);
        // One bit for each channel: 7 sets the three lowest, 15 all four, and 8 only the fourth,
        // for grey.
        zovWriteWordBE(uint16_t(channels == 1 ? 8 : channels == 3 ? 7 : 15), stream);
        // Readers refuse a picture without a physical size.
        constexpr double unknownDpi = 72;
        char text[64];
        std::string sizes;
        for (const int side : { ctx->height, ctx->width }) {
            // Without a resolution 72 dpi is assumed. The lower limit of 0.1 inch means that the
            // exponent below is never negative.
            const double inches = std::max(side / (ctx->xDpi > 0 ? double(ctx->xDpi) : unknownDpi), 0.1);
            int exponent = 0;
            double fraction = inches;
            // Brings the length below 1 while counting the powers of ten. For 3000 pixels at 300
            // dpi, 10 inches become 0.1 with exponent 2, written as +.10000000E+02, which is 14
            // characters.
            for (; fraction >= 1; fraction /= 10)
                ++exponent;
            // Without the cap a value just below 1 would be rounded to 1.00000000, and dropping
            // its first character would leave only zeros.
            std::snprintf(text, sizeof text, "%.8f", std::min(fraction, 0.99999999));
            sizes += '+' + std::string(text + 1);
            std::snprintf(text, sizeof text, "E%+03d", exponent);
            sizes += text;
        }
        // The sign and the leading zeros make 12 characters each: 600 becomes +00000000600.
        std::snprintf(text, sizeof text, "%+012d%+012d", ctx->height, ctx->width);
        sizes += text;
        // The text starts at 1028, and the spaces carry it on to 2048, where the pixels must
        // begin.
        sizes.resize(2048 - 1028, ' ');
        zovWriteString(stream, sizes.c_str());
        return zovWriteRawLines(stream, ctx, header);
    });
}

static void zovSciTexSaveTypes(ZOV_SAVE_TYPE *types)
{
    types[0].type = ZOV_ANY_3_BYTES;
    types[1].type = ZOV_GREY;
    types[2].type = ZOV_CMYK;
}

// Leaves the stream at the fields of the picture.
static bool findQuantelPicture(ZOV_STREAM *stream)
{
    enum { nameTag = 3, pictureTag = 16 };
    constexpr int tagsEnd = 1024, longestName = 10;
    // Walks through tags of three bytes, where the first is the kind and the third the length of
    // the data behind it. The list ends at byte 1024 at the latest.
    while (zovTell(stream) < tagsEnd) {
        uint8_t tag[3];
        if (zovReadExactly(stream, tag, sizeof tag))
            return false;
        if (tag[0] == pictureTag)
            return true;
        // A tag of length zero ends the search, since only the picture tag can lead to success.
        if (tag[2] == 0)
            return false;
        // Other tags are passed over, and so is a name that would not fit into the buffer below.
        if (tag[0] != nameTag || tag[2] > longestName) {
            zovSkip(stream, tag[2]);
            continue;
        }
        char name[longestName + 1] = {};
        zovRead(name, 1, tag[2], stream);
        // A name of seven letters must be "picture", and one of another length must be "cutout".
        // After a fitting name the search for the picture tag goes on.
        if (zovStrICmp(name, tag[2] == 7 ? "picture" : "cutout") != 0)
            return false;
    }
    return false;
}

static int zovLoadQuantelVpb(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!findQuantelPicture(stream))
        return ZOV_NOT_THIS_FORMAT;
    zovSkip(stream, 4);
    const int width = zovReadWordBE(stream), height = zovReadWordBE(stream);
    zovSkip(stream, 4);
    // The stored offset counts from the end of the 1024 bytes of tags. The sum is made in 64 bits
    // so that a large offset cannot overflow.
    const int64_t offset = int64_t(zovReadLongBE(stream)) + 1024;
    // Two bytes for each pixel and the tags must fit into the file: 720 x 576 needs 829440 + 1024
    // bytes.
    if (stream->size < int64_t(width) * height * 2 + 1024)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 24, "Quantel VPB");
    header.colorModel = ZOV_MODEL_YUV16;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    zovSeek(stream, offset);
    // Pixels are converted in pairs, so an odd width needs room for one more. A width of 5 is
    // converted as 6, from 12 bytes to 18, and the buffers hold 14 and 21.
    std::vector<uint8_t> row(2 * size_t(width) + 4), pixels(3 * size_t(width) + 6);
    const int status = zovFillLines(ctx, [&](int, uint8_t *line) {
        const int read = zovReadExactly(stream, row.data(), 2 * size_t(width));
        zovYuv422ToRgb(row.data(), pixels.data(), width + width % 2);
        // Copies only the real width, without the pixel that was added to complete a pair.
        std::copy_n(pixels.data(), 3 * width, line);
        return read;
    });
    zovLoadEnd(ctx);
    return status;
}

// The code of two of these systems: groups of new elements, and single ones that are repeated.
static int readElementRuns(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int elementBytes, int elementsPerLine = 0)
{
    // An element is a whole pixel, or a byte of several pixels in shallow pictures. For those the
    // caller passes the number of elements in a line, since it differs from the width.
    ZovPixelLines lines(ctx, elementBytes, ZovPixelLines::Runs::GoOn, elementsPerLine);
    while (!lines.isDone()) {
        const int code = getc_unlocked(stream->file);
        if (code == EOF)
            return ZOV_READ_ERROR;
        const bool isGroup = code & 0x80;
        // A code with the high bit set brings (code & 0x7F) + 1 new elements, any other a single
        // one that is repeated code + 1 times. 0x82 is followed by three elements, 0x02 by one
        // that is used three times.
        for (int i = 0; i <= (isGroup ? code & 0x7F : 0); ++i) {
            uint8_t element[4];
            if (zovReadExactly(stream, element, size_t(elementBytes)))
                return ZOV_READ_ERROR;
            // Elements of two bytes have the high byte first in the file, and the swap turns them
            // round before they are added.
            if (elementBytes == 2)
                std::swap(element[0], element[1]);
            if (int status = lines.add(element, isGroup ? 1 : code + 1))
                return status;
        }
    }
    return ZOV_OK;
}

static int zovLoadDigitalFx(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // The length is given because the opening contains zero bytes, which would end a plain string.
    if (!zovHasBytesAt(stream, 0, std::string_view("\0\x02\0\x20", 4)) || !zovSkip(stream, 4))
        return ZOV_NOT_THIS_FORMAT;
    // The fields are read in this order from the stream: height, width, then the place of the
    // pixels.
    const uint32_t height = zovReadWordBE(stream), width = zovReadWordBE(stream), offset = zovReadLongBE(stream);
    if (width < 1 || width > longestSide || height < 1 || height > longestSide || offset >= stream->size)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 32, "Digital F/X");
    header.flags = ZOV_LINE_ARGB;
    header.compression = ZOV_COMPRESSION_RLE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    zovSeek(stream, offset);
    const int status = readElementRuns(stream, ctx, 4);
    zovLoadEnd(ctx);
    return status;
}

static int zovLoadElectricImage(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[38];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    // Each test moves the reader on by two bytes, so their order must stay as it is.
    if (in.be16() != 5 || in.be16() != 0 || in.be16() != 1)
        return ZOV_NOT_THIS_FORMAT;
    in.seek(14);
    const uint32_t height = in.be16(), width = in.be16();
    const int depth = in.u8();
    in.seek(28);
    const int first = in.u8(), channelBits = in.u8(), second = in.u8();
    // Eight bits per channel mean four channels, whatever the depth field says.
    const int bits = channelBits == 8 ? 32 : depth;
    // The length is tested only here, before anything is made of the fields of a file that is too
    // short.
    if (in.size() != sizeof bytes || width < 1 || width > longestSide || height < 1 || height > longestSide
        || first != 1 || second != 0
        || !((bits >= 1 && bits <= 8) || bits == 15 || bits == 16 || bits == 24 || bits == 32))
        return ZOV_NOT_THIS_FORMAT;
    uint8_t palette[256][3] = {};
    // The palette has an entry of three bytes for each possible value, so 4 bits bring 16 entries
    // or 48 bytes. Deeper pictures have three bytes in its place, which are skipped below to reach
    // the runs.
    if (bits <= 8)
        zovRead(palette, 3, size_t(1) << bits, stream);
    else
        zovSkip(stream, 3);
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), bits, "Electric Image");
    header.flags = bits == 32 ? ZOV_LINE_ARGB : bits == 15 || bits == 16 ? ZOV_LINE_555 : 0;
    header.compression = ZOV_COMPRESSION_RLE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // Adding one makes 15 bits two bytes like 16. Depths below 7 would give zero and are raised to
    // one byte, and all depths below 8 count bytes in a line instead of pixels.
    const int status = readElementRuns(stream, ctx, std::max((bits + 1) / 8, 1), bits < 8 ? header.bytesPerPlane : 0);
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, bits <= 8 ? palette : nullptr);
    return status;
}

static int zovLoadSyntheticUniverse(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    char text[512];
    int lineCount = 0, bytesCount = 0;
    char lineLetter = 0, bytesLetter = 0;
    // Two numbers follow the opening, each with a unit letter that may be missing. One fitting
    // letter, L on the first or B on the second, is enough.
    if (!zovHasBytesAt(stream, 0, "image ") || !zovReadToken(stream, text, 13, ' ')
        || std::sscanf(text, "%d%c", &lineCount, &lineLetter) < 1 || !zovReadToken(stream, text, 13, ' ')
        || std::sscanf(text, "%d%c", &bytesCount, &bytesLetter) < 1
        || (lineLetter != 'L' && lineLetter != 'l' && bytesLetter != 'B' && bytesLetter != 'b') || lineCount <= 3)
        return ZOV_NOT_THIS_FORMAT;
    int numbers[3] = {};
    // The first three lines hold width, height and bytes per pixel. The others are read only to
    // bring the stream to the first pixel.
    for (int i = 0; i < lineCount; ++i) {
        if (!std::fgets(text, sizeof text, stream->file))
            return ZOV_NOT_THIS_FORMAT;
        // The rest of the first line may be empty.
        if (i == 0 && (text[0] == '\n' || text[0] == '\r') && !std::fgets(text, sizeof text, stream->file))
            return ZOV_NOT_THIS_FORMAT;
        if (i < 3)
            numbers[i] = std::atoi(text);
    }
    if (numbers[2] < 1 || numbers[2] > 4)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(numbers[0], numbers[1], 8 * numbers[2], "Synthetic Universe");
    header.origin = ZOV_ORIGIN_BOTTOM;
    // The pixels start directly behind the last header line, so the current position is passed on
    // as their place.
    return zovLoadRawLinesAt(stream, ctx, header, zovTell(stream));
}

namespace {

// A pixel map of a file that is a list of chunks; colour tables are pixel maps too.
struct BrenderMap {
    int type = 0, rowBytes = 0, width = 0, height = 0;
    // Position in the file, where 0 means that no pixel chunk has been found for this map yet.
    int64_t pixels = 0;
};

} // namespace

// Pixels belong to the last map that has none yet.
static std::vector<BrenderMap> readBrenderMaps(ZOV_STREAM *stream, int64_t offset)
{
    enum : uint32_t { mapChunk = 3, newerMapChunk = 0x3D, pixelChunk = 0x21 };
    constexpr size_t mostMaps = 16;
    std::vector<BrenderMap> maps;
    // More than 8 bytes must be left, because the kind and the size of a chunk take that much
    // alone.
    while (maps.size() <= mostMaps && zovSeek(stream, offset) && zovBytesLeft(stream) > 8) {
        const uint32_t kind = zovReadLongBE(stream), size = zovReadLongBE(stream);
        if (kind == mapChunk || kind == newerMapChunk) {
            BrenderMap map;
            map.type = getc_unlocked(stream->file);
            // The three words follow the type byte in exactly this order.
            for (int *field : { &map.rowBytes, &map.width, &map.height })
                *field = zovReadWordBE(stream);
            maps.push_back(map);
        }
        // The search runs backwards. If two maps are followed by two pixel chunks, the first chunk
        // goes to the second map and the other to the first.
        for (auto map = maps.rbegin(); kind == pixelChunk && map != maps.rend(); ++map) {
            if (!map->pixels) {
                // The pixels come after 8 bytes of kind and size and 8 more at the start of the
                // chunk.
                map->pixels = offset + 16;
                break;
            }
        }
        // Every step is at least 8 bytes long and counted in 64 bits, so the walk always moves
        // forward and a huge size cannot turn it back.
        offset += 8 + int64_t(size);
    }
    return maps;
}

static int loadIndexedBrender(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const std::vector<BrenderMap> &maps)
{
    constexpr int tableType = 7;
    uint8_t table[256][4] = {}, palette[256][3];
    // The colour table is looked for only in the second map, and it must have pixels of its own.
    // Otherwise no palette is passed on.
    const bool hasTable = maps.size() > 1 && maps[1].type == tableType && maps[1].pixels;
    if (hasTable && zovSeek(stream, maps[1].pixels))
        zovRead(table, 1, sizeof table, stream);
    for (int i = 0; i < 256; ++i)
        std::copy_n(table[i] + 1, 3, palette[i]);
    ZOV_IMAGE_HEADER header = zovImageHeader(maps[0].width, maps[0].height, 8, "Brender");
    header.bytesPerPlane = maps[0].rowBytes;
    return zovLoadRawLinesAt(stream, ctx, header, maps[0].pixels, ZOV_PALETTE_RGB, hasTable ? palette : nullptr);
}

static int zovLoadBrender(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    enum { indexedType = 3, fiveBits = 4, fiveSixFive = 5, firstOfThreeBytes = 6, lastOfFourBytes = 8 };
    constexpr std::string_view shortOpening("\0\0\0\x3D\0\0\0\x15", 8);
    constexpr std::string_view longOpening("\0\0\0\x12\0\0\0\x08\0\0\0\x02\0\0\0\x02", 16);
    const bool isShort = zovHasBytesAt(stream, 0, shortOpening);
    if (!isShort && !zovHasBytesAt(stream, 0, longOpening))
        return ZOV_NOT_THIS_FORMAT;
    // The short opening is already the first map chunk, so reading starts at 0. The long one is a
    // whole chunk of 16 bytes that comes before the maps.
    std::vector<BrenderMap> maps = readBrenderMaps(stream, isShort ? 0 : int64_t(longOpening.size()));
    if (maps.empty())
        return ZOV_NOT_THIS_FORMAT;
    // A reference, so that the corrected position and row length below also reach
    // loadIndexedBrender through the vector.
    BrenderMap &map = maps[0];
    // The first chunk of some such files is shorter than it says.
    if (isShort && stream->size == 2 * int64_t(map.width) * map.height + 46)
        map.pixels = 38;
    const int pixelBytes = map.type == indexedType ? 1 : 2;
    const bool isDeeper = map.type >= firstOfThreeBytes && map.type <= lastOfFourBytes;
    if (!map.pixels || isDeeper || map.width < 1 || map.height < 1)
        return ZOV_NOT_THIS_FORMAT;
    // A row may be longer than its pixels but never shorter. With two bytes per pixel and a width
    // of 100, a stated 150 becomes 200, and the swap below stays within the bytes that were read.
    map.rowBytes = std::max(map.rowBytes, map.width * pixelBytes);
    if (map.type == indexedType)
        return loadIndexedBrender(stream, ctx, maps);
    ZOV_IMAGE_HEADER header = zovImageHeader(map.width, map.height, 16, "Brender");
    header.flags = map.type == fiveSixFive ? ZOV_LINE_565 : map.type == fiveBits ? ZOV_LINE_555 : ZOV_LINE_444_LOW;
    header.bytesPerPlane = map.rowBytes;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    zovSeek(stream, map.pixels);
    const int status = zovFillLines(ctx, [&](int, uint8_t *line) {
        const int read = zovReadExactly(stream, line, size_t(map.rowBytes));
        // The file has the high byte of each pixel first, so the two bytes change places.
        for (int x = 0; x < map.width; ++x)
            std::swap(line[2 * x], line[2 * x + 1]);
        return read;
    });
    zovLoadEnd(ctx);
    return status;
}

// A scene with a box that wears the picture
static int zovSaveVrml(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    constexpr int pixelsPerTextLine = 4;
    if (ctx->sourceType != ZOV_GREY && ctx->sourceType != ZOV_TRUE_COLOR)
        return ZOV_TYPE_NOT_WRITABLE;
    const int samples = ctx->sourceType == ZOV_GREY ? 1 : ctx->bitsPerPixel == 32 ? 4 : 3;
    ZOV_SAVE_HEADER header = zovSaveHeader(8 * samples);
    // A PixelTexture lists its pixels from the lower left corner, so the lines are asked for from
    // the bottom.
    header.origin = ZOV_ORIGIN_BOTTOM;
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        zovWriteString(stream,
            "#VRML V2.0 utf8\nGroup {\n  children [\n    Shape "
            "{\n      appearance Appearance {\n"
            "        material Material {\n          "
            "diffuseColor 1.0 1.0 1.0\n        }\n"
            "        texture PixelTexture {\n");
        zovPrintf(stream, "          image %d %d %d\n", ctx->width, ctx->height, samples);
        const int status = zovForEachLine(ctx, header, [&](const uint8_t *line) {
            std::string text;
            for (int x = 0; x < ctx->width; ++x) {
                text += "0x";
                // All samples of a pixel form one hexadecimal number, the first one in front: 255,
                // 128, 0 becomes 0xff8000.
                for (int i = 0; i < samples; ++i) {
                    constexpr char digits[] = "0123456789abcdef";
                    text += digits[*line >> 4];
                    text += digits[*line++ & 15];
                }
                text += ' ';
                // Breaks the text after every fourth pixel. The count starts again with each
                // picture line, and since any white space separates the numbers, the rest of a
                // line may share its text line with the next one.
                if (x % pixelsPerTextLine == pixelsPerTextLine - 1)
                    text += '\n';
            }
            return zovWrite(text.data(), text.size(), stream) ? ZOV_OK : ZOV_WRITE_ERROR;
        });
        // The open braces are closed even if a line failed, and the status of the lines is still
        // what is returned.
        zovWriteString(stream, "        }\n      }\n      geometry Box {}\n    }\n  ]\n}\n");
        return status;
    });
}

static void zovVrmlSaveTypes(ZOV_SAVE_TYPE *types)
{
    types[0].type = ZOV_ANY_4_BYTES;
    types[1].type = ZOV_ANY_3_BYTES;
    types[2].type = ZOV_GREY;
}

// VRML has no loader and is only written, while the entries without a save function are only read.
static const ZOV_FORMAT rows[] = {
    { "sct", "SciTex Continuous Tone", "sct,ct,ch", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadSciTex,
        zovSaveSciTex, zovSciTexSaveTypes, nullptr, nullptr, nullptr, nullptr, storesInSciTex },
    { "vpb", "Quantel VPB", "vpb", 0, zovLoadQuantelVpb },
    { "tdim", "Digital F/X", "tdim", ZOV_FORMAT_PROBED, zovLoadDigitalFx },
    { "eidi", "Electric Image", "ei,eidi", ZOV_FORMAT_PROBED, zovLoadElectricImage },
    { "synu", "Synthetic Universe", "syn,synu", ZOV_FORMAT_PROBED, zovLoadSyntheticUniverse },
    { "bdr", "Brender", "pix", 0, zovLoadBrender },
    { "wrl", "VRML2", "wrl", 0, nullptr, zovSaveVrml, zovVrmlSaveTypes },
};
// The table and this object are static, so other format files can use the same two names.
static const ZovFormatFamily family(rows);
