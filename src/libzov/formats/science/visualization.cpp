// Pictures of programs that draw measurements: Khoros, Ximage and Varian.
#include "libzov/core/pixellayout.h"
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/samples.h"

#include <algorithm>
#include <string>
#include <vector>

namespace {

// Loads three kinds of measurement pictures into the common image form. Each loader checks its
// header first and ends with zovLoadEnd() whatever it began itself, even when the rows failed;
// Khoros words and floats are handed to zovLoadStretched() instead. The Khoros path walks the file
// to the wanted picture, then reads its map, then its pixels, so the stream position ties these
// steps together. The Varian path holds the file in memory and passes one ByteReader through
// header, pixels and properties, in that order.
struct ViffHeader {
    enum Storage : uint32_t { Bits = 0, Bytes = 1, Words = 2, Floats = 5 };
    // A map without a scheme, entries or columns counts as absent: bytes() adds nothing for it and
    // the palette reader leaves the stream alone.
    bool isMapped() const { return mapScheme && mapEntries && mapColumns; }
    // Behind the header
    int64_t bytes() const
    {
        const int64_t sampleSize = storage == Floats ? 4 : storage == Words ? 2 : 1;
        // Rows of bits are padded to whole bytes, so a width of 10 takes 2. Other rows are
        // multiplied in 64 bits, as sampleSize is 64 bits wide.
        const int64_t line = storage == Bits ? (int64_t(width) + 7) / 8 : width * sampleSize;
        // The map has one byte per entry, since viffFault() refuses map storage above 1. A 100 x
        // 50 picture with 3 bands of bytes and a map of 3 x 256 gives 15000 + 768.
        return line * height * bands + (isMapped() ? int64_t(mapColumns) * mapEntries : 0);
    }

    uint32_t width, height, bands, storage, mapScheme, mapColumns, mapEntries;
    bool isBigEndian;
    std::string comment;
};

} // namespace

// Returns the message for the first field that can't be handled, or null when all pass.
// ViffHeader::bytes() depends on these checks: it knows no sample size for storage 3 or 4 and no
// encoded rows.
static const char *viffFault(const uint32_t storage, const uint32_t encoding, const uint32_t mapStorage,
    const uint32_t colorModel, const uint32_t location, const uint32_t images)
{
    if (storage > 2 && storage != 5)
        return "VIFF : Bad data storage type !";
    if (encoding != 0)
        return "VIFF : Bad data encoding scheme !";
    if (mapStorage > 1)
        return "VIFF : Bad map storage type !";
    if (colorModel > 1 && colorModel != 15)
        return "VIFF : Bad colorspace model !";
    if (location != 1)
        return "VIFF : Location type is not supported !";
    return images != 1 ? "VIFF : Can only read single image file !" : nullptr;
}

// Takes 1024 bytes and leaves the stream at the map or, without one, at the pixels. A wrong mark
// or a short read means another format, while unsupported fields are refused with a message.
static int readViffHeader(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ViffHeader *file)
{
    constexpr size_t headerSize = 1024;
    uint8_t bytes[headerSize];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    if (in.u8() != 0xAB || in.u8() != 1 || in.size() != headerSize)
        return ZOV_NOT_THIS_FORMAT;
    // The byte order is told by the byte at offset 4.
    in.skip(2);
    const int order = in.u8();
    file->isBigEndian = order == 2 || order == 10;
    if (!file->isBigEndian && order != 4 && order != 8)
        return ZOV_NOT_THIS_FORMAT;
    // Must come before the first longAt(), because the fields are read in the file's own order.
    in.setBigEndian(file->isBigEndian);
    const auto longAt = [&in](size_t offset) {
        in.seek(offset);
        return in.u32();
    };
    file->width = longAt(520);
    file->height = longAt(524);
    file->bands = longAt(560);
    file->storage = longAt(564);
    file->mapScheme = longAt(572);
    file->mapColumns = longAt(580);
    file->mapEntries = longAt(584);
    // Each longAt() seeks before it reads, so it doesn't matter in which order the compiler
    // evaluates these arguments.
    if (const char *fault = viffFault(file->storage, longAt(568), longAt(576), longAt(600), longAt(548), longAt(556)))
        return zovLoadRefuse(ctx, fault);
    // Three and four bands are loaded as planes of bytes. The paths for bits, words and floats
    // don't set up planes, so such files stop here.
    if ((file->bands == 3 || file->bands == 4) && file->storage != ViffHeader::Bytes)
        return zovLoadRefuse(ctx, "VIFF : Bad data storage type !");
    const char *comment = reinterpret_cast<const char *>(bytes + 8);
    // The text may fill its field without a terminator. The limit ends it at offset 520, where the
    // width begins.
    file->comment.assign(comment, strnlen(comment, 512));
    return ZOV_OK;
}

// Other programs put the pictures of a film behind each other.
static int findViffPicture(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ViffHeader *file)
{
    // Only the first header decides whether the file is accepted. A later one that fails just ends
    // the search.
    if (int status = readViffHeader(stream, ctx, file))
        return status;
    int64_t wanted = zovTell(stream);
    ViffHeader found = *file;
    ctx->imageCount = 1;
    // Goes on past the wanted picture, because imageCount must cover the whole film. The strict
    // comparison requires something behind the current picture before another header is tried.
    while (zovBytesLeft(stream) > found.bytes() && zovSkip(stream, found.bytes())
        && !readViffHeader(stream, ctx, &found)) {
        // The count before the increment is the index of the picture just found: the second one
        // compares 1. An index beyond the last picture leaves the first one chosen.
        if (ctx->imageCount++ == ctx->imageIndex) {
            *file = found;
            wanted = zovTell(stream);
        }
    }
    // The walk ended somewhere behind the wanted picture, and the caller reads on from its map.
    zovSeek(stream, wanted);
    return ZOV_OK;
}

// A map of one column is grey.
static bool readViffPalette(ZOV_STREAM *stream, const ViffHeader &file, uint8_t (*palette)[3])
{
    if (!file.isMapped())
        return false;
    // The map is stored column by column, each with mapEntries bytes.
    for (uint32_t column = 0; column < std::min(file.mapColumns, 3u); ++column) {
        // Entries that the file doesn't have stay 0.
        uint8_t levels[256] = {};
        zovRead(levels, 1, std::min(file.mapEntries, 256u), stream);
        // Entries past 256 are passed over so that the next column starts at its own first byte.
        zovSkip(stream, int64_t(file.mapEntries) - std::min(file.mapEntries, 256u));
        // The first column fills all three components, then the second and third replace their
        // own. Levels 10, 20 and 30 turn an entry into 10,10,10, then 10,20,10, then 10,20,30.
        for (int i = 0; i < 256; ++i)
            std::fill(palette[i] + column, palette[i] + (column ? column + 1 : 3), levels[i]);
    }
    return true;
}

static int zovLoadViff(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    ViffHeader file;
    if (int status = findViffPicture(stream, ctx, &file))
        return status;
    zovAddComment(ctx, file.comment.c_str());
    uint8_t palette[256][3] = {};
    // Needed even where the palette goes unused, as it moves the stream from the map to the
    // pixels.
    const bool isMapped = readViffPalette(stream, file, palette);
    const bool isBinary = file.storage == ViffHeader::Bits;
    ZOV_IMAGE_HEADER header
        = zovImageHeader(int(file.width), int(file.height), isBinary ? 1 : 8, "Khoros Visualization image file");
    ctx->info.holds |= file.bands == 2 || file.bands > 4 ? ZOV_HOLDS_CHANNELS : 0;
    // Words and floats are stretched to 8 bits, so the map isn't applied to them.
    if (file.storage == ViffHeader::Floats)
        return zovLoadStretched(stream, ctx, &header, { ZovSampleFormat::Real, 4, file.isBigEndian });
    if (file.storage == ViffHeader::Words)
        return zovLoadStretched(stream, ctx, &header, { ZovSampleFormat::Signed, 2, file.isBigEndian });
    if (file.bands == 3 || file.bands == 4) {
        // The bands lie one after another as whole pictures, not mixed by row or pixel.
        header.planes = int16_t(file.bands);
        header.flags = ZOV_LINE_SEPARATE_PLANES;
    }
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = isBinary ? zovFillLines(ctx,
                           [&](int, uint8_t *line) {
                               const int read = zovReadExactly(stream, line, size_t(header.bytesPerPlane));
                               // The leftmost pixel is in the lowest bit and has to move to the
                               // highest: 0x01 becomes 0x80.
                               for (int i = 0; i < header.bytesPerPlane; ++i)
                                   line[i] = zovReversedBits(line[i]);
                               return read;
                           })
                                : zovReadRawLines(stream, ctx, &header);
    zovLoadEnd(ctx, isBinary ? ZOV_PALETTE_INVERTED : ZOV_PALETTE_RGB, 8, isMapped && !isBinary ? palette : nullptr);
    return status;
}

static int zovLoadXimage(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr size_t headerSize = 1024, longestSide = 16000;
    uint8_t bytes[headerSize];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    // Fields are decimal text of fixed length. The string adds the terminator that atoi() needs,
    // and text without digits gives 0. Negative values become -1, which as unsigned is huge and
    // fails the upper limits below.
    const auto number = [&in](size_t length) {
        std::string text(length, '\0');
        in.read(text.data(), length);
        return uint32_t(std::clamp(std::atoi(text.c_str()), -1, 1 << 24));
    };
    // The fields are read in sequence, so every call of number() also moves to the next field, and
    // the order of these declarations is the layout of the header.
    if (number(8) != 3 || number(8) != headerSize)
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t width = number(8), height = number(8), colors = number(8);
    uint32_t channels = number(3);
    const uint32_t bytesPerLine = number(5);
    number(4);
    uint32_t bits = number(4);
    const bool hasAlpha = number(4) != 0, isPacked = number(4) != 0;
    // 24 bits is another way to say three channels of 8, whatever the channel field holds.
    if (bits == 24)
        channels = 3;
    if (bits == 0 || bits == 24)
        bits = 8;
    if (width < 1 || width > longestSide || height < 1 || height > longestSide || (channels != 1 && channels != 3)
        || (bits != 1 && bits != 8) || (bits == 1 && channels != 1))
        return ZOV_NOT_THIS_FORMAT;
    if (in.size() != headerSize)
        return ZOV_READ_ERROR;
    const auto text = [&](size_t length) {
        std::string field(length, '\0');
        in.read(field.data(), length);
        return std::string(field.c_str());
    };
    // The numbers above take 64 bytes and these texts 192, which ends at offset 256, where the
    // palette begins. The palette is addressed directly, so leaving the texts unread does no harm.
    if (ctx->params.flags & ZOV_LOAD_COMMENT) {
        zovAddInfoText(ctx, "Author", text(48).c_str());
        zovAddInfoText(ctx, "Date", text(32).c_str());
        zovAddInfoText(ctx, "Program", text(16).c_str());
        zovAddComment(ctx, text(96).c_str());
    }

    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), int(bits), "X image");
    // Alpha is a fourth plane behind three colours. With one channel the mark is ignored.
    header.planes = int16_t(channels == 3 && hasAlpha ? 4 : channels);
    header.flags = header.planes > 1 ? ZOV_LINE_SEPARATE_PLANES : 0;
    header.compression = isPacked ? ZOV_COMPRESSION_RLE : ZOV_COMPRESSION_NONE;
    const uint32_t least = bits == 1 ? (width + 7) / 8 : width;
    if (bytesPerLine > 65536)
        return ZOV_NOT_THIS_FORMAT;
    // Rows may be padded in the file. A stated length below what the width needs is raised: 10
    // pixels of 1 bit take at least 2 bytes.
    header.bytesPerPlane = int32_t(std::max(bytesPerLine, least));
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    int status = ZOV_OK;
    const auto readPacked = [&](int, uint8_t *line) {
        for (int x = 0; x < header.bytesPerPlane;) {
            uint8_t run[2];
            if (zovReadExactly(stream, run, sizeof run))
                return int(ZOV_READ_ERROR);
            // The first byte is the run length less one, so 0 gives one byte and 255 gives 256,
            // and x advances each time. A run is cut at the end of the row and its rest is
            // dropped.
            const int count = std::min(run[0] + 1, header.bytesPerPlane - x);
            std::fill_n(line + x, count, run[1]);
            x += count;
        }
        return int(ZOV_OK);
    };
    // Each plane is complete before the next begins, and the first failure ends the loop.
    for (int plane = 0; plane < header.planes && isPacked && !status; ++plane)
        status = zovFillLines(ctx, readPacked, plane);
    if (!isPacked)
        status = zovReadRawLines(stream, ctx, &header);
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, colors > 0 && header.planes == 1 ? bytes + 256 : nullptr);
    return status;
}

// Each pixel is the plane through its neighbours plus a difference of one, two or four bytes.
static int decodeVarian(ByteReader &in, int width, int height, std::vector<int32_t> *pixels)
{
    // The first row and the first pixel of the second are stored as plain 32-bit values. From
    // there on, the pixels to the left, above and above left exist in the array.
    const size_t count = size_t(width) * height, first = std::min(size_t(width) + 1, count);
    ByteReader codes = in.sub(in.le32());
    in.skip(4);
    // Four pixels have one byte of codes.
    if (!in.ok() || count > 4 * codes.size() + first)
        return ZOV_READ_ERROR;
    // Sized after the check, so a small file can't ask for a huge array. With 100 x 50 pixels,
    // 4899 are coded and need 1225 bytes of codes. An early return leaves the vector empty, which
    // the caller tests.
    pixels->resize(count);
    int code = 0;
    for (size_t i = 0; i < count; ++i) {
        int32_t &pixel = (*pixels)[i];
        if (i < first) {
            pixel = int32_t(in.le32());
            continue;
        }
        // Codes are taken from the low bits up: 0xE4 gives kinds 0, 1, 2, 3 for its four pixels,
        // that is differences of 1, 2, 4 and 4 bytes.
        code = (i - first) % 4 ? code >> 2 : codes.u8();
        const int kind = code & 3;
        const int32_t difference = kind == 0 ? int8_t(in.u8()) : kind == 1 ? int16_t(in.le16()) : int32_t(in.le32());
        const int32_t *before = &pixel;
        // Unsigned arithmetic wraps where signed overflow would be undefined. With 15 above, 12 to
        // the left, 10 above left and a difference of -2, the pixel is 15. At the start of a row,
        // the left neighbour is the last pixel of the row before.
        pixel = int32_t(
            uint32_t(difference) + uint32_t(before[-width]) + uint32_t(before[-1]) - uint32_t(before[-width - 1]));
    }
    return in.ok() ? ZOV_OK : ZOV_READ_ERROR;
}

// The reader must stand right behind the last pixel difference. Properties have no index, so one
// whose size can't be told ends the reading.
static void readVarianProperties(ByteReader &in, ZOV_LOAD_CONTEXT *ctx)
{
    enum : uint32_t { integer = 0, real = 1, text = 2, firstArray = 4, lastArray = 5 };
    constexpr uint32_t longestName = 1024;
    constexpr int longestText = 4095;
    in.skip(4);
    in.skip(4 * uint64_t(in.le32()));
    for (uint32_t count = in.le32(); count > 0 && in.ok(); --count) {
        const uint32_t nameLength = in.le32();
        // Checked before the string is allocated from it.
        if (nameLength > longestName)
            return;
        std::string name(nameLength, '\0');
        in.read(name.data(), name.size());
        const uint32_t type = in.le32();
        if (!in.ok() || (type > text && type != firstArray && type != lastArray))
            return;
        if (type == integer) {
            zovAddInfoInt(ctx, name.c_str(), int(in.le32()));
        } else if (type == real) {
            in.skip(8);
        } else {
            // Texts and arrays both begin with their length in bytes, so arrays can be passed over
            // without being understood.
            ByteReader value = in.sub(in.le32());
            if (type == text && value.size())
                zovAddInfoText(ctx, name.c_str(), reinterpret_cast<const char *>(value.current()),
                    int(std::min<size_t>(value.size(), longestText)));
        }
    }
}

static int zovLoadVarianXim(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr uint32_t longestSide = 16000;
    // The length is given because the mark contains zero bytes.
    if (!zovHasBytesAt(stream, 0, std::string_view("\0VMS.XI\0", 8)))
        return ZOV_NOT_THIS_FORMAT;
    ZovBuffer data;
    if (int status = zovReadRest(stream, &data))
        return status;
    ByteReader in(data.data(), data.size());
    in.skip(4);
    const uint32_t width = in.le32(), height = in.le32();
    in.skip(8);
    const uint32_t packed = in.le32();
    if (!in.ok() || width < 1 || width > longestSide || height < 1 || height > longestSide)
        return ZOV_NOT_THIS_FORMAT;
    if (packed != 1)
        return zovLoadRefuse(ctx, "XIM : Unsupported compression !");
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 8, "Variant image");
    header.compression = ZOV_COMPRESSION_RLE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    std::vector<int32_t> pixels;
    int status = decodeVarian(in, int(width), int(height), &pixels);
    // Pixels decoded before the data ran out are still shown. The error is kept and returned
    // afterwards.
    if (!pixels.empty()) {
        std::vector<uint8_t> levels(pixels.size());
        zovStretchSamples(pixels.data(), pixels.size(), { ZovSampleFormat::Signed, 4, false }, levels.data());
        const int put = zovLoadPutBlock(ctx, levels.data(), width, 0, 0, int(height), 0, int(width));
        status = status ? status : put;
    }
    // After a failure the reader isn't at the properties.
    if (!status)
        readVarianProperties(in, ctx);
    zovLoadEnd(ctx);
    return status;
}

static const ZOV_FORMAT rows[] = {
    { "viff", "Khoros Visualization Image file", "vif,viff,xv", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadViff },
    { "xim", "Ximage", "xim", ZOV_FORMAT_PROBED, zovLoadXimage },
    { "xim2", "Varian format", "xim", 0, zovLoadVarianXim },
};
static const ZovFormatFamily family(rows);
