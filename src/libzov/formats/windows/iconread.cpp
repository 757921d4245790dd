// Icons, cursors and animated cursors.
#include "libzov/formats/common/animation.h"
#include "libzov/formats/windows/dib.h"

#include <algorithm>

namespace {

// readDirectory compares the second word of the directory with these values.
enum IconFileType { IconFile = 1, CursorFile = 2 };

// index is the place in the file's directory and survives the sorting in bestEntryOf. offset
// counts from the start of the stream, even for an icon file that lies inside an animated cursor.
struct IconEntry {
    int index, width, height, bitCount;
    int64_t offset;
};

} // namespace

// Goes back to the offset afterwards, since callers read a DIB header or the whole PNG from there
// next. The number is the first four bytes of the PNG signature.
static bool startsWithPng(ZOV_STREAM *stream, int64_t offset)
{
    const bool png = zovSeek(stream, offset) && zovReadLongBE(stream) == 0x89504E47;
    zovSeek(stream, offset);
    return png;
}

// Empty when no icon file stands at the stream's position.
static std::vector<IconEntry> readDirectory(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int *type)
{
    // Not 0 for a frame of an animated cursor, whose offsets count from the frame's own beginning.
    const int64_t start = zovTell(stream);
    const int reserved = zovReadWordLE(stream);
    *type = zovReadWordLE(stream);
    const int count = zovReadWordLE(stream);
    ZovBuffer directory;
    if (reserved != 0 || (*type != IconFile && *type != CursorFile) || zovReadBlock(stream, 16 * count, &directory))
        return {};

    std::vector<IconEntry> entries;
    // A bad entry ends the list instead of being left out, so index stays equal to the place in
    // the directory. The entries before it are kept.
    for (ByteReader in(directory.data(), directory.size()); !in.atEnd();) {
        // A side of 256 is stored as 0: (0 + 255) % 256 + 1 is 256, while 16 gives 271 % 256 + 1,
        // which is 16. The braces below run the two calls in order, width first.
        const auto side = [&in] { return (in.u8() + 255) % 256 + 1; };
        IconEntry entry = { int(entries.size()), side(), side(), 0, 0 };
        in.skip(6);
        const uint32_t size = in.le32();
        entry.offset = start + in.le32();
        // An image that runs past the end is only marked as damage, and stays in the list.
        if (entry.offset + size > stream->size)
            ctx->info.flags |= ZOV_INFO_DAMAGED;
        // Image data can't begin inside the header or the directory: with two entries the first
        // possible place is 38 bytes behind start.
        if (entry.offset < start + 6 + 16 * count || entry.offset >= stream->size)
            break;
        // The directory's own depth is often 0, and a cursor keeps its hot spot there.
        if (startsWithPng(stream, entry.offset))
            entry.bitCount = 32;
        else if (zovReadLongLE(stream) == dibInfoHeaderSize && zovSkip(stream, 10))
            entry.bitCount = zovReadWordLE(stream);
        else if (entries.empty())
            break;
        // Behind the first entry, one with an unknown header is still listed, with a depth of 0.
        entries.push_back(entry);
    }
    return entries;
}

// Needs at least one entry. Takes the list by value because it sorts it, and returns the place in
// the file, not in the sorted list.
static int bestEntryOf(std::vector<IconEntry> entries)
{
    // Depth counts before width, so 32 bits at 16 pixels beat 8 bits at 48. A depth above 32 is
    // not believed and ranks last.
    const auto rank
        = [](const IconEntry &entry) { return std::pair(entry.bitCount > 32 ? 0 : entry.bitCount, entry.width); };
    std::stable_sort(
        entries.begin(), entries.end(), [&](const IconEntry &a, const IconEntry &b) { return rank(a) > rank(b); });
    IconEntry best = entries.front();
    for (const IconEntry &entry : entries) {
        // Among equals in depth and width the tallest wins, and at equal height the one later in
        // the file, which the stable sort leaves behind the others.
        if (rank(entry) == rank(best) && entry.height >= best.height)
            best = entry;
    }
    return best.index;
}

// The stream must stand at the first mask line. Lines are stored from the bottom up, and a set bit
// makes its pixel transparent. If the data ends early, the remaining rows keep their alpha.
static void applyMask(ZOV_STREAM *stream, ZOV_BITMAP *picture)
{
    std::vector<uint8_t> mask(zovDibBytesPerLine(picture->width, 1));
    for (int y = picture->height - 1; y >= 0 && zovReadExactly(stream, mask.data(), mask.size()) == ZOV_OK; --y) {
        for (int x = 0; x < picture->width; ++x) {
            if (zovGetPixelBit(mask.data(), x))
                zovRow(picture, y)[4 * x + 3] = 0;
        }
    }
}

// Expects four bytes a pixel with alpha as the last, as readMaskedImage has made them.
static bool isOpaque(const ZOV_BITMAP &picture)
{
    for (int y = 0; y < picture.height; ++y) {
        for (int x = 0; x < picture.width; ++x) {
            if (zovRow(&picture, y)[4 * x + 3] != 255)
                return false;
        }
    }
    return true;
}

// The mask stands behind the colours, or at an offset of its own.
static int readMaskedImage(
    ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const Dib &dib, const char *description, int64_t maskOffset = 0)
{
    ZOV_IMAGE_HEADER header = zovImageHeader(dib.info.width, dib.info.height, 32, description);
    // The header alone is enough here, so no pixels are decoded.
    if (ctx->infoOnly)
        return zovLoadBegin(ctx, &header);
    // The colours go into a picture of our own first, because the mask can be read only after
    // them.
    ZovScopedBitmap picture;
    const auto readColors
        = [&](ZOV_STREAM *from, ZOV_LOAD_CONTEXT *inner) { return zovReadDibPixels(from, inner, dib, nullptr); };
    if (int status = zovLoadWithReader(stream, readColors, &picture, nullptr))
        return status;
    // isOpaque and applyMask both address four bytes a pixel, so the conversion must come before
    // them.
    if (int status = zovChangeColorDepth(&picture, nullptr, ZOV_TO_RGBA))
        return status;
    // Where there is an alpha channel, the mask is only its rough copy.
    if (isOpaque(picture) && (!maskOffset || zovSeek(stream, maskOffset)))
        applyMask(stream, &picture);
    return zovLoadFinishedPicture(ctx, &header, picture);
}

// Shared by icon files and animated cursors. startsWithPng leaves the stream at the offset, where
// both kinds of image are then read.
int zovReadIconImage(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int64_t offset, const char *description)
{
    if (startsWithPng(stream, offset))
        return zovReadPng(stream, ctx, description);
    Dib dib;
    if (zovReadDibHeader(stream, &dib))
        return ZOV_CORRUPT;
    // A picture of 32 rows has 64 here. Without the halving, the mask would be read as more rows
    // of colour.
    dib.info.height /= 2; // it counts the mask too
    // The mask is applied only when 32 bits are wanted; otherwise the colours are delivered
    // without it.
    return ctx->params.icoIn32Bits ? readMaskedImage(stream, ctx, dib, description)
                                   : zovReadDibPixels(stream, ctx, dib, description);
}

namespace {

// OS/2: two masks above each other, of which the second in the file makes pixels transparent. In a coloured icon the
// colours follow as a bitmap of their own; in another the first mask is the picture. Offsets count from the file's
// start.
struct Os2Icon {
    // The members are of use only after this has returned true.
    bool read(ZOV_STREAM *stream, int64_t offset);

    Dib masks, colors;
    // Where the pixels begin. In an icon without colours both are the same, and colors is a copy
    // of masks.
    int64_t masksOffset = 0, colorsOffset = 0;
};

} // namespace

// Reads at the stream's position, which for the second bitmap of a coloured icon is where reading
// the first header left it.
static bool readOs2Bitmap(ZOV_STREAM *stream, Dib *dib, int64_t *pixels, bool *isColored)
{
    uint8_t bytes[14];
    ByteReader in = zovReadHead(stream, bytes);
    *isColored = in.match("CI") || in.match("CP");
    if (!*isColored && !in.match("IC") && !in.match("PT"))
        return false;
    // With the two letters before them, these eight bytes lead to byte 10, where the offset of the
    // pixels stands.
    in.skip(8);
    *pixels = in.le32();
    // The pixels must begin behind what has been read so far and before the end of the file.
    return in.ok() && *pixels > zovTell(stream) && *pixels < stream->size && !zovReadDibHeader(stream, dib, *pixels)
        && dib->info.planes == 1 && dib->info.bitCount >= 1 && dib->info.bitCount <= 24;
}

bool Os2Icon::read(ZOV_STREAM *stream, int64_t offset)
{
    bool isColored;
    // The height must be even, as it covers two masks of equal size.
    if (!zovSeek(stream, offset) || !readOs2Bitmap(stream, &masks, &masksOffset, &isColored) || masks.info.bitCount != 1
        || masks.info.height % 2)
        return false;
    masks.info.height /= 2;
    // This stands for an icon without colours, and is overwritten if a colour bitmap follows.
    colors = masks;
    colorsOffset = masksOffset;
    return !isColored
        || (readOs2Bitmap(stream, &colors, &colorsOffset, &isColored) && colors.info.width == masks.info.width
            && colors.info.height == masks.info.height);
}

// One icon, or a list of them
static std::vector<IconEntry> readOs2Directory(ZOV_STREAM *stream)
{
    // Bounds the work on a file with a very long chain of icons.
    constexpr size_t mostIcons = 64;
    std::vector<IconEntry> entries;
    // Starts at the beginning of the file whatever readDirectory has read before, and then follows
    // the links from one list header to the next.
    for (int64_t offset = 0, next = 0; entries.size() < mostIcons && zovSeek(stream, offset); offset = next) {
        uint8_t bytes[14];
        ByteReader in = zovReadHead(stream, bytes);
        const bool isList = in.match("BA") && in.skip(4);
        // A single icon has no link; the 0 ends the loop after it.
        next = isList ? in.le32() : 0;
        Os2Icon icon;
        if (!icon.read(stream, offset + (isList ? int64_t(sizeof bytes) : 0)))
            break;
        const ZOV_BMP_INFO_HEADER &info = icon.colors.info;
        // In a list the icon itself begins behind the 14 bytes of the list header.
        entries.push_back({ int(entries.size()), info.width, info.height, info.bitCount,
            offset + (isList ? int64_t(sizeof bytes) : 0) });
        // Links must lead forward, or two headers naming each other would keep the loop going
        // until the list is full. A link of 0 ends the list here too.
        if (next <= offset)
            break;
    }
    return entries;
}

// Parses the icon again, since the directory entry kept only its offset.
static int loadOs2Icon(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int64_t offset)
{
    constexpr char description[] = "OS/2 Icon";
    Os2Icon icon;
    if (!icon.read(stream, offset) || !zovSeek(stream, icon.colorsOffset))
        return ZOV_CORRUPT;
    // The second mask begins where the first ends: at 32 by 32 pixels a line takes 4 bytes, so it
    // stands 128 bytes behind masksOffset.
    const int64_t transparency = icon.masksOffset + icon.masks.bytesPerLine() * icon.masks.info.height;
    return ctx->params.icoIn32Bits ? readMaskedImage(stream, ctx, icon.colors, description, transparency)
                                   : zovReadDibPixels(stream, ctx, icon.colors, description);
}

// A wantedType of 0 accepts icons and cursors. An OS/2 file passes with either, as its type word
// means nothing here.
static int readIconFile(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int wantedType)
{
    int type;
    std::vector<IconEntry> entries = readDirectory(stream, ctx, &type);
    const bool isFromOs2 = entries.empty();
    if (isFromOs2)
        entries = readOs2Directory(stream);
    if (entries.empty() || (wantedType && type != wantedType && !isFromOs2))
        return ZOV_NOT_THIS_FORMAT;
    ctx->imageCount = int(entries.size());
    // The best icon replaces the first one only; a caller that asks for another index gets that
    // one. An index past the end gives the last image.
    const int index = ctx->imageIndex == 0 && ctx->params.bestIcon
        ? bestEntryOf(entries)
        : std::clamp(ctx->imageIndex, 0, ctx->imageCount - 1);
    // Tells the caller which image it got, as that may not be the one it asked for.
    ctx->info.selectedImage = index;
    if (isFromOs2)
        return loadOs2Icon(stream, ctx, entries[index].offset);
    return zovReadIconImage(stream, ctx, entries[index].offset, type == IconFile ? "Windows Icon" : "Windows Cursor");
}

int zovReadIco(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return readIconFile(stream, ctx, 0);
}

static int loadIcon(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return readIconFile(stream, ctx, IconFile);
}

// Where the frames of an animated cursor begin; each is an icon file.
static std::vector<int64_t> zovScanAniRiff(ZOV_STREAM *stream)
{
    // Stays empty when the file isn't an animated cursor, which the callers report as another
    // format.
    std::vector<int64_t> frames;
    char head[12];
    if (zovReadExactly(stream, head, sizeof head) || std::memcmp(head, "RIFF", 4) != 0
        || std::memcmp(head + 8, "ACON", 4) != 0)
        return frames;
    while (zovReadExactly(stream, head, 4) == ZOV_OK) {
        const std::string_view name(head, 4);
        // Chunks are padded to an even length, so a size of 7 skips 8 bytes. Frames inside a list
        // are met by this same loop, because the list's contents are not skipped.
        const int64_t size = zovReadLongLE(stream);
        if (name == "icon")
            frames.push_back(zovTell(stream));
        // A list is entered: only its type is skipped.
        zovSkip(stream, name == "LIST" ? 4 : size + size % 2);
    }
    return frames;
}

// Of the images in a frame's icon file, the first is taken.
static int readAniFrame(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int64_t offset)
{
    int type;
    zovSeek(stream, offset);
    const std::vector<IconEntry> entries = readDirectory(stream, ctx, &type);
    return entries.empty() ? ZOV_NOT_THIS_FORMAT
                           : zovReadIconImage(stream, ctx, entries.front().offset, "Windows Animated Cursor");
}

static int zovReadAni(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const std::vector<int64_t> frames = zovScanAniRiff(stream);
    if (frames.empty())
        return ZOV_NOT_THIS_FORMAT;
    ctx->imageCount = int(frames.size());
    return readAniFrame(stream, ctx, frames[std::clamp(ctx->imageIndex, 0, ctx->imageCount - 1)]);
}

// Loads the frames one by one and passes each on before the next is read. The first failure, in
// loading or sending, ends the loop and is returned.
static int sendFrames(ZOV_STREAM *stream, ZovFrameSender *sender)
{
    constexpr int delay = 100;
    ZOV_LOAD_PARAMS params;
    zovSetDefaultLoadParams(&params);
    // Turns the mask of each frame into alpha.
    params.icoIn32Bits = 1;
    // Remains the result if the scan finds no frames.
    int status = ZOV_NOT_THIS_FORMAT;
    for (const int64_t offset : zovScanAniRiff(stream)) {
        ZovScopedBitmap frame;
        const auto readFrame
            = [offset](ZOV_STREAM *from, ZOV_LOAD_CONTEXT *ctx) { return readAniFrame(from, ctx, offset); };
        if ((status = zovLoadWithReader(stream, readFrame, &frame, &params)) || (status = sender->add(frame, delay)))
            break;
    }
    return status;
}

int zovLoadAnimationAni(const char *path, const ZovFrameSink &sink)
{
    return zovLoadFrames(path, sink, sendFrames);
}

static int zovWriteIco(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    return zovSaveAsOnlyPage(zovIcoMultiPageWriter, source, ctx);
}

static const ZOV_FORMAT rows[] = {
    { "ico", "Windows Icon", "ico", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, loadIcon, zovWriteIco, zovIcoSaveTypes,
        nullptr, nullptr, &zovIcoMultiPageWriter },
    { "cur", "Windows Cursor", "cur", ZOV_FORMAT_PROBED, zovReadIco },
    { "ani", "Windows Animated Cursor", "ani", ZOV_FORMAT_PROBED, zovReadAni },
};
static const ZovFormatFamily family(rows);
