// Paint and rendering programs of the first PCs, and the Macintosh's paint program.
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <array>
#include <vector>

constexpr int longestSide = 16000;

// Takes 64 bits so that unsigned 32-bit sides arrive unchanged. Callers that multiply the sides
// test them here first, which keeps the product within range.
static bool areSides(int64_t width, int64_t height, int most = longestSide - 1)
{
    return width >= 1 && height >= 1 && width <= most && height <= most;
}

static int zovLoadColorix(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int inPlanes = 4;
    uint8_t head[10], palette[768];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("RIX3"))
        return ZOV_NOT_THIS_FORMAT;
    const int width = in.le16(), height = in.le16();
    in.skip(1);
    const int storage = in.u8();
    if (!in.ok() || !areSides(width, height, longestSide) || (storage != 0 && storage != inPlanes))
        return ZOV_NOT_THIS_FORMAT;
    // Three bytes for each colour: 16 colours when the picture is in four planes, 256 otherwise.
    // The pixels follow directly, so exactly this much must be read.
    if (int status = zovReadExactly(stream, palette, storage ? 48 : 768))
        return status;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, storage ? 1 : 8, "ColoRIX");
    header.planes = storage ? 4 : 1;
    return zovLoadRawLines(stream, ctx, header, ZOV_PALETTE_RGB, 6, palette);
}

// Entries of three words, in blocks of 512 bytes that hold whole entries
static bool readHaloPalette(const ZOV_STREAM *picture, uint8_t *palette)
{
    constexpr size_t blockSize = 512, entrySize = 6, firstEntry = 40;
    const ZovStreamPtr companion(zovOpenCompanionStream(picture, "pal"));
    ZovBuffer file;
    if (!companion || zovReadRest(companion.get(), &file))
        return false;
    ByteReader in(file.data(), file.size());
    if (!in.match("AH\xE3") || in.u8() != 0)
        return false;
    in.seek(firstEntry);
    for (int i = 0; i < 256; ++i) {
        // An entry that wouldn't fit into its block begins the next one. From 40 on, the first
        // block holds 78 entries and ends at 508, so 4 bytes are skipped. The full blocks after it
        // hold 85 entries and skip 2.
        if (in.offset() % blockSize + entrySize > blockSize)
            in.skip(blockSize - in.offset() % blockSize);
        // Only the low byte of each word is kept as the level.
        for (int component = 0; component < 3; ++component)
            *palette++ = uint8_t(in.le16());
    }
    return true;
}

static int zovLoadDrHalo(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // There is no signature, so plausible sides and a third word of zero are all that speaks for
    // the format.
    const int width = zovReadWordLE(stream), height = zovReadWordLE(stream), reserved = zovReadWordLE(stream);
    if (!areSides(width, height) || reserved)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "Dr Halo");
    header.compression = ZOV_COMPRESSION_RLE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    int highest = 0;
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) -> int {
        std::fill_n(buffer, width, 0);
        // Each line begins with a word that isn't needed, as a zero code ends the line.
        zovReadWordLE(stream);
        FILE *const file = stream->file;
        // Goes on when x equals the width, so that the zero after a full line is read too and the
        // next line starts in the right place.
        for (int x = 0; x <= width;) {
            const int code = getc_unlocked(file);
            if (code == 0)
                break;
            // The high bit marks a run, and the low seven bits count: 85 07 gives five points of
            // 7, while 03 01 02 04 gives 1, 2 and 4. Points beyond the width are read but not
            // stored.
            int value = code & 0x80 ? getc_unlocked(file) : 0;
            for (int left = code & 0x7F; left > 0; --left, ++x) {
                if (!(code & 0x80))
                    value = getc_unlocked(file);
                if (x < width)
                    buffer[x] = uint8_t(value);
                highest = std::max(highest, value);
            }
            if (code == EOF || value == EOF)
                return ZOV_READ_ERROR;
        }
        return ZOV_OK;
    });
    uint8_t palette[768];
    // Comes after the lines because the grey levels depend on the highest number found. With 3 as
    // the highest, entries 1, 2 and 3 become 85, 170 and 255. The inner limit of 1 avoids dividing
    // by zero in a picture of zeros only.
    if (!readHaloPalette(stream, palette)) {
        // The numbers of colours may be few, and would all look black as levels.
        for (int i = 0; i < 256; ++i)
            std::fill_n(palette + 3 * i, 3, uint8_t(std::min(i * 255 / std::max(highest, 1), 255)));
    }
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, palette);
    return status;
}

namespace {

// Bits are counted for one plane, and so is the result of lineBytes. The palette stays as read
// because its meaning depends on paletteType.
struct PictorPicture {
    int width, height, planes, bits;
    int paletteType;
    std::array<uint8_t, 768> palette; // as in the file
    int paletteSize;

    int lineBytes() const { return (width * bits + 7) / 8; }
};

} // namespace

// Bits 4, 2 and 1 switch on red, green and blue, and 8 brightens all three: 14 gives FF FF 55.
// Number 6 is the exception, a brown where the rule would give a dark yellow.
static std::array<uint8_t, 3> cgaColor(int index)
{
    const uint8_t base = index & 8 ? 0x55 : 0;
    if (index == 6)
        return { 0xAA, 0x55, 0x00 };
    return { uint8_t(base + (index & 4 ? 0xAA : 0)), uint8_t(base + (index & 2 ? 0xAA : 0)),
        uint8_t(base + (index & 1 ? 0xAA : 0)) };
}

// Each component has two bits: the lower three bits of the number add 0xAA, the upper three 0x55.
// So 20, with bits 4 and 2 set, gives AA 55 00.
static std::array<uint8_t, 3> egaColor(int index)
{
    const auto level
        = [index](int high, int low) { return uint8_t((index >> high & 1) * 0xAA + (index >> low & 1) * 0x55); };
    return { level(2, 5), level(1, 4), level(0, 3) };
}

// False when there are only grey levels to show.
static bool pictorPalette(const PictorPicture &picture, uint8_t *colors)
{
    const int depth = picture.planes * picture.bits, count = 1 << std::min(depth, 8);
    if (picture.paletteType >= 4) {
        // Levels go from 0 to 63 in the file, so 32 becomes 129. Larger values are held at 255.
        for (int i = 0; i < 768; ++i)
            colors[i] = uint8_t(std::min(picture.palette[size_t(i)] * 255 / 63, 255));
        return true;
    }
    // When this returns false, the colours haven't been touched, and the caller ends the picture
    // without a palette.
    if (depth > 4 || depth == 1)
        return false;
    const auto set
        = [colors](int entry, std::array<uint8_t, 3> color) { std::copy_n(color.data(), 3, colors + 3 * entry); };
    for (int i = 0; i < count; ++i) {
        const int given = picture.palette[size_t(i)];
        set(i, picture.paletteType == 3 ? egaColor(given) : cgaColor(picture.paletteType == 2 ? given & 15 : i));
    }
    if (depth == 2 && picture.paletteType < 2) {
        // Three sets of colours, each also bright
        static constexpr uint8_t sets[3][3] = { { 3, 5, 7 }, { 2, 4, 6 }, { 3, 4, 7 } };
        // The first byte picks a set: 0 to 2 are the dark ones, 3 to 5 the same ones bright. So 4
        // gives the second set as 10, 12 and 14. Without a palette, the first set is used bright.
        // These four entries replace all that the loop above has set.
        const int choice = picture.paletteType == 1 ? picture.palette[0] % 6 : 3;
        set(0, cgaColor(picture.paletteType == 1 && picture.paletteSize > 1 ? picture.palette[1] & 15 : 0));
        for (int i = 0; i < 3; ++i)
            set(i + 1, cgaColor(sets[choice % 3][i] + (choice >= 3 ? 8 : 0)));
    }
    return true;
}

// Each block has its own mark for runs. Lines go on from one block into the next.
static std::vector<uint8_t> unpackPictor(ByteReader in, size_t size)
{
    // The packed size in a block's header includes the header's own five bytes.
    constexpr int blockHeader = 5;
    std::vector<uint8_t> pixels;
    for (int blocks = in.le16(); blocks > 0 && in.ok() && pixels.size() < size; --blocks) {
        const int packed = in.le16();
        // Where the block should end in the unpacked picture. It is tested only between codes, so
        // a run may pass it and the result may be longer than size. The caller cuts or fills it.
        const size_t end = pixels.size() + in.le16();
        const int mark = in.u8();
        if (packed <= blockHeader)
            continue;
        // Taking the whole block out at once puts the next header in reach even if the codes end
        // early.
        ByteReader codes = in.sub(std::min<uint64_t>(uint64_t(packed - blockHeader), in.left()));
        while (!codes.atEnd() && pixels.size() < end) {
            const uint8_t code = codes.u8();
            if (code != mark) {
                pixels.push_back(code);
                continue;
            }
            size_t count = codes.u8();
            // A count of 0 announces a longer one as a word: after the mark, 00 2C 01 07 gives 300
            // bytes of 7.
            if (!count)
                count = codes.le16();
            pixels.insert(pixels.end(), count, codes.u8());
        }
    }
    return pixels;
}

static int zovLoadPictor(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[17];
    ByteReader in = zovReadHead(stream, head);
    if (in.le16() != 0x1234)
        return ZOV_NOT_THIS_FORMAT;
    PictorPicture picture = {};
    picture.width = in.le16();
    picture.height = in.le16();
    in.skip(4);
    const int planeInfo = in.u8();
    in.skip(2);
    picture.paletteType = in.le16();
    picture.paletteSize = in.le16();
    picture.bits = planeInfo & 15;
    // The lower half of the byte gives the bits, the upper half the planes less one: 0x31 means
    // four planes of one bit, 0x28 three planes of eight.
    picture.planes = (planeInfo >> 4) + 1;
    const bool isKnown = planeInfo == 1 || planeInfo == 2 || planeInfo == 4 || planeInfo == 8 || planeInfo == 0x11
        || planeInfo == 0x31 || planeInfo == 0x28;
    // The limit on paletteSize must hold before the palette is read, since the array has just 768
    // bytes.
    if (!isKnown || !areSides(picture.width, picture.height) || picture.paletteType > 5 || picture.paletteSize > 768)
        return ZOV_NOT_THIS_FORMAT;
    ZovBuffer packed;
    if (!in.ok() || zovReadExactly(stream, picture.palette.data(), size_t(picture.paletteSize))
        || zovReadRest(stream, &packed))
        return ZOV_READ_ERROR;

    ZOV_IMAGE_HEADER header = zovImageHeader(picture.width, picture.height, picture.bits, "PC Paint");
    header.planes = int16_t(picture.planes);
    header.bytesPerPlane = picture.lineBytes();
    header.flags = picture.planes > 1 ? ZOV_LINE_SEPARATE_PLANES : 0;
    header.origin = ZOV_ORIGIN_BOTTOM;
    header.compression = ZOV_COMPRESSION_RLE;
    // Tested before unpacking, because the sides decide how much memory the picture takes.
    if (!zovIsPlausible(header, stream->size))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const size_t planeSize = size_t(picture.lineBytes()) * picture.height, size = planeSize * picture.planes;
    std::vector<uint8_t> pixels = unpackPictor({ packed.data(), packed.size() }, size);
    // Has to be known before the resize, which fills missing pixels with zeros so that each plane
    // can be put in full.
    const bool whole = pixels.size() >= size;
    pixels.resize(size);
    int status = ZOV_OK;
    // The planes follow one another as whole pictures, so each is put with a single call.
    for (int plane = 0; plane < picture.planes && !status; ++plane)
        status = zovLoadPutBlock(ctx, pixels.data() + plane * planeSize, size_t(picture.lineBytes()), plane, 0,
            picture.height, 0, picture.width);
    uint8_t colors[768] = {};
    if (pictorPalette(picture, colors))
        zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, colors);
    else
        zovLoadEnd(ctx);
    return status || whole ? status : ZOV_READ_ERROR;
}

static int zovLoadImageLab(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[10];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("B&W256"))
        return ZOV_NOT_THIS_FORMAT;
    const int width = in.be16(), height = in.be16();
    return areSides(width, height) ? zovLoadRawLines(stream, ctx, zovImageHeader(width, height, 8, "ImageLab"))
                                   : ZOV_NOT_THIS_FORMAT;
}

static int zovLoadMsPaint(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int headerSize = 32;
    uint8_t head[8];
    ByteReader in = zovReadHead(stream, head);
    // The signature has two halves, and the second is tried right after whichever first half fits.
    if ((!in.match("Da") && !in.match("Li")) || (!in.match("nM") && !in.match("nS")))
        return ZOV_NOT_THIS_FORMAT;
    const int width = in.le16(), height = in.le16(), lineBytes = (width + 7) / 8;
    if (!areSides(width, height))
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 1, "Microsoft Paint");
    // The first version doesn't pack its lines.
    if (stream->size == headerSize + int64_t(lineBytes) * height) {
        zovSeek(stream, headerSize);
        return zovLoadRawLines(stream, ctx, header);
    }
    header.compression = ZOV_COMPRESSION_RLE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // Skips a table with one word for each line. It isn't needed, as the packed lines follow one
    // another in order.
    zovSeek(stream, headerSize + 2 * height);
    const int status = zovFillLines(ctx, [&](int, uint8_t *buffer) -> int {
        FILE *const file = stream->file;
        for (int x = 0; x < lineBytes;) {
            const int code = getc_unlocked(file);
            // A code of zero starts a run, with a count and a value: 00 50 FF fills 80 bytes, a
            // whole line of 640 points. Any other code is the number of bytes to copy.
            const int count = code ? code : getc_unlocked(file);
            int value = code ? 0 : getc_unlocked(file);
            for (int i = 0; i < count; ++i, ++x) {
                if (code)
                    value = getc_unlocked(file);
                // Bytes beyond the line are still read, which keeps the stream in step, but they
                // aren't stored.
                if (x < lineBytes)
                    buffer[x] = uint8_t(value);
            }
            if (code == EOF || value == EOF || count == EOF)
                return ZOV_READ_ERROR;
        }
        return ZOV_OK;
    });
    zovLoadEnd(ctx);
    return status;
}

static int zovLoadArtisan(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[20];
    ByteReader in = zovReadHead(stream, head);
    if (!in.match("\xDE\xB8\x8B\xED"))
        return ZOV_NOT_THIS_FORMAT;
    in.skip(8);
    const int64_t width = in.be32(), height = in.be32();
    // The sides must be tested first: two unchecked 32-bit values times 4 could overflow even 64
    // bits. The 20 is the size of the head.
    if (!areSides(width, height, 32000) || stream->size != width * height * 4 + 20)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 8, "Artisan");
    header.planes = 4;
    header.flags = ZOV_LINE_SEPARATE_PLANES;
    return zovLoadRawLines(stream, ctx, header);
}

static int zovLoadAurora(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t head[8];
    ByteReader in = zovReadHead(stream, head);
    // Four zero bytes say little about a file, so its size has to match the sides exactly as well.
    const bool isAurora = in.le32() == 0;
    const int64_t width = in.le16(), height = in.le16();
    if (!isAurora || !areSides(width, height, 32000) || stream->size != width * height * 4 + 8)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 32, "Aurora");
    header.origin = ZOV_ORIGIN_BOTTOM;
    return zovLoadRawLines(stream, ctx, header);
}

static int loadWithPalette(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int width, int height, const char *description)
{
    // The stream must stand at the palette when this is called. The pixels follow it at once.
    uint8_t palette[768];
    if (int status = zovReadExactly(stream, palette, sizeof palette))
        return status;
    return zovLoadRawLines(stream, ctx, zovImageHeader(width, height, 8, description), ZOV_PALETTE_RGB, 8, palette);
}

static int zovLoadQdv(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int width = zovReadWordBE(stream), height = zovReadWordBE(stream);
    // The size is 4 bytes of sides, 1 mark, 768 of palette and a byte for each pixel, which makes
    // the 773. Reading the mark also moves the stream on to the palette.
    if (!areSides(width, height, 32000) || stream->size != int64_t(width) * height + 773
        || getc_unlocked(stream->file) != 0xFF)
        return ZOV_NOT_THIS_FORMAT;
    return loadWithPalette(stream, ctx, width, height, "Qdv");
}

static int zovLoadBob(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int width = zovReadWordLE(stream), height = zovReadWordLE(stream);
    // The same layout without the mark, hence 772.
    if (!areSides(width, height) || stream->size != int64_t(width) * height + 772)
        return ZOV_NOT_THIS_FORMAT;
    return loadWithPalette(stream, ctx, width, height, "Bob");
}

static int zovLoadMacPaint(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr uint32_t newestVersion = 3;
    constexpr int binaryHeader = 128, headerSize = 512, lineBytes = 72;
    uint8_t head[132];
    ByteReader in = zovReadHead(stream, head);
    // A plain file begins with its version, a small number. Anything larger may be a MacBinary
    // header, which is then checked by the type and creator at 65 and by the version behind its
    // 128 bytes.
    const bool isInMacBinary = in.be32() > newestVersion;
    if (isInMacBinary) {
        in.seek(65);
        if (!in.match("PNTGMPNT") || !in.seek(binaryHeader) || in.be32() > newestVersion)
            return ZOV_NOT_THIS_FORMAT;
    }
    // The picture begins at 512, or at 640 behind a MacBinary header.
    const int start = headerSize + (isInMacBinary ? binaryHeader : 0);
    if (stream->size <= start)
        return ZOV_NOT_THIS_FORMAT;
    zovSeek(stream, start);
    ZOV_IMAGE_HEADER header = zovImageHeader(8 * lineBytes, 720, 1, "Apple Macintosh MacPaint");
    header.compression = ZOV_COMPRESSION_RLE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status
        = zovFillLines(ctx, [&](int, uint8_t *buffer) { return zovPackBitsDecode(stream, buffer, lineBytes); });
    zovLoadEnd(ctx, ZOV_PALETTE_INVERTED);
    return status;
}

// A Windows bitmap whose beginning is scrambled
static int zovLoadWinzle(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr uint8_t key = 0x0D;
    constexpr size_t scrambled = 256;
    uint8_t head[18];
    ByteReader in = zovReadHead(stream, head);
    // Compares the scrambled bytes directly: 0x4F and 0x40 are "BM" with each byte combined with
    // 0x0D, and 0x25 in the same way is 0x28, the 40 bytes of a common bitmap header.
    if (in.be16() != 0x4F40 || !in.seek(14) || in.le32() != 0x0D0D0D25)
        return ZOV_NOT_THIS_FORMAT;
    ZovBuffer file;
    zovSeek(stream, 0);
    if (int status = zovReadRest(stream, &file))
        return status;
    // Applying the key a second time restores the bytes. Files shorter than 256 bytes are changed
    // only up to their end.
    for (size_t i = 0; i < std::min(scrambled, file.size()); ++i)
        file.data()[i] ^= key;
    // Reads from the buffer of file, which is declared earlier and so is destroyed after the
    // stream.
    const ZovStreamPtr bitmap(zovOpenMemoryStream(file.data(), file.size()));
    return bitmap ? zovReadBmp(bitmap.get(), ctx, "Winzle Puzzle", 0) : ZOV_NO_MEMORY;
}

static const ZOV_FORMAT rows[] = {
    { "rix", "ColoRIX", "rix,sci,scx,sc?", ZOV_FORMAT_PROBED, zovLoadColorix },
    { "cut", "Dr Halo", "cut", 0, zovLoadDrHalo },
    { "pic", "PC Paint / Pictor Page", "pic,clp", ZOV_FORMAT_PROBED, zovLoadPictor },
    { "ilab", "ImageLab", "b&w,b_w", ZOV_FORMAT_PROBED, zovLoadImageLab },
    { "msp", "Microsoft Paint", "msp", ZOV_FORMAT_PROBED, zovLoadMsPaint },
    { "art", "Artisan", "art", ZOV_FORMAT_PROBED, zovLoadArtisan },
    { "aurora", "Aurora", "sim", ZOV_FORMAT_PROBED, zovLoadAurora },
    { "qdv", "Qdv (Random Dot Software)", "qdv", ZOV_FORMAT_PROBED, zovLoadQdv },
    { "bob", "Bob Raytracer", "bob", ZOV_FORMAT_PROBED, zovLoadBob },
    { "mac", "Mac Paint", "mac,mpnt,macp,pntg,pnt,paint", 0, zovLoadMacPaint },
    { "wzl", "Winzle Puzzle", "wzl", 0, zovLoadWinzle },
};
static const ZovFormatFamily family(rows);
