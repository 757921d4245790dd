// Stacks of slices from scanners and microscopes. Each slice is an image of the file.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/samples.h"

#include <algorithm>

using Format = ZovSampleFormat;

// Shared last step of the Analyze, Nifti and MRC loaders. Slices lie one after another from start
// without gaps, so the position follows from the index: with 256 x 256 samples of two bytes after
// 1024 bytes, slice 2 begins at 1024 + 2 * 131072 = 263168.
static int readSlice(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header, int slices, int64_t start,
    const Format &format)
{
    if (header->width < 1 || header->height < 1 || header->width > ZOV_MAX_SIDE || header->height > ZOV_MAX_SIDE
        || slices < 1)
        return ZOV_NOT_THIS_FORMAT;
    ctx->imageCount = slices;
    const int64_t size = int64_t(header->width) * header->height * format.bytes;
    // An index past the end gives the last slice: with five slices, 9 becomes 4.
    zovSeek(stream, start + size * std::min(ctx->imageIndex, slices - 1));
    // Wider samples take the stretching loader, while single bytes are read directly as lines.
    if (format.bytes > 1)
        return zovLoadStretched(stream, ctx, header, format);
    if (int status = zovLoadBegin(ctx, header))
        return status;
    const int status = zovReadRawLines(stream, ctx, header);
    // Called even if reading the lines failed, since zovLoadBegin had succeeded. The read status
    // is kept for the caller.
    zovLoadEnd(ctx);
    return status;
}

namespace {

// The defaults stand for keys that the text leaves out: one slice of one pixel, in unsigned bytes.
struct AvwHeader {
    unsigned dataOffset = 0;
    int width = 1, height = 1, depth = 1;
    Format format = { Format::Unsigned, 1, true };
};

} // namespace

// Sets kind and sample size together and leaves the byte order alone, as that comes from a key of
// its own. An unlisted name is refused with a message and leaves the format unchanged.
static int setDataType(std::string_view name, ZOV_LOAD_CONTEXT *ctx, Format *format)
{
    static constexpr struct {
        std::string_view name;
        Format::Kind kind;
        int bytes;
    } types[] = { { "AVW_UNSIGNED_CHAR", Format::Unsigned, 1 }, { "AVW_SIGNED_CHAR", Format::Signed, 1 },
        { "AVW_UNSIGNED_SHORT", Format::Unsigned, 2 }, { "AVW_SIGNED_SHORT", Format::Signed, 2 },
        { "AVW_UNSIGNED_INT", Format::Unsigned, 4 }, { "AVW_SIGNED_INT", Format::Signed, 4 },
        { "AVW_FLOAT", Format::Real, 4 }, { "AVW_DOUBLE_FLOAT", Format::Real, 8 } };
    for (const auto &type : types) {
        if (type.name == name) {
            format->kind = type.kind;
            format->bytes = type.bytes;
            return ZOV_OK;
        }
    }
    return zovLoadRefuse(ctx,
        name == "AVW_COMPLEX"     ? "Analyze COMPLEX format not currently supported"
            : name == "AVW_COLOR" ? "Analyze COLOR format not currently supported"
                                  : "Unrecognized Analyze format");
}

// Reads key=value lines until the data offset is reached or MoreInformation=-1 ends the text
// early. A file that ends before either is a read error.
static int readAvwHeader(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, AvwHeader *header)
{
    char line[2049], key[129], value[129];
    while (zovTell(stream) < int64_t(header->dataOffset)) {
        if (!std::fgets(line, sizeof line, stream->file))
            return ZOV_READ_ERROR;
        // The widths leave room for the final zero in the 129-byte arrays. The key runs up to the
        // equals sign and the value up to the next white space, so "Width=256" gives "Width" and
        // "256". Lines without both parts are skipped.
        if (std::sscanf(line, " %128[^=]=%128s", key, value) != 2)
            continue;
        const std::string_view name(key), text(value);
        if (name == "DataType") {
            if (int status = setDataType(text, ctx, &header->format))
                return status;
        }
        if (name == "Endian")
            header->format.isBigEndian = text != "Little";
        // Text that is no number becomes 0, which readSlice refuses.
        if (name == "Width")
            header->width = std::atoi(value);
        if (name == "Height")
            header->height = std::atoi(value);
        if (name == "Depth")
            header->depth = std::atoi(value);
        if (name == "MoreInformation" && text == "-1")
            break;
    }
    return ZOV_OK;
}

static int zovLoadAnalyzeAvw(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    char mark[13], line[2049];
    // The newline must be found, which shows that the whole first line fitted in the buffer.
    if (zovRead(mark, 1, sizeof mark, stream) != sizeof mark || std::string_view(mark, 13) != "AVW_ImageFile"
        || !std::fgets(line, sizeof line, stream->file) || !std::strchr(line, '\n'))
        return ZOV_NOT_THIS_FORMAT;
    AvwHeader file;
    // The first number is skipped and does not count as a result, so success is 1: " 1.00 4096"
    // gives the offset 4096.
    if (std::sscanf(line, " %*f %u", &file.dataOffset) != 1)
        return zovLoadRefuse(ctx, "Malformed first line in AVW_ImageFile");
    if (int status = readAvwHeader(stream, ctx, &file))
        return status;
    ZOV_IMAGE_HEADER header = zovImageHeader(file.width, file.height, 8, "Analyze");
    return readSlice(stream, ctx, &header, file.depth, file.dataOffset, file.format);
}

// The size is in a second file.
static int readPair(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, bool isBigEndian, const char *description)
{
    enum { byteType = 2, shortType = 4, longType = 8, floatType = 16, doubleType = 64 };
    constexpr int headerSize = 348;
    const ZovStreamPtr companion(zovOpenCompanionStream(stream, "hdr"));
    uint8_t bytes[headerSize];
    if (!companion || companion->size != headerSize || zovReadExactly(companion.get(), bytes, sizeof bytes))
        return ZOV_NOT_THIS_FORMAT;
    ByteReader in(bytes, sizeof bytes);
    in.setBigEndian(isBigEndian);
    // The first field is the header's own size, which also proves the byte order: 348 read the
    // wrong way round is 0x5C010000. This is how Analyze and Nifti pairs with the same extensions
    // are told apart.
    if (in.u32() != headerSize)
        return ZOV_NOT_THIS_FORMAT;
    in.seek(42);
    // The sizes are signed 16-bit numbers. Negative widths and heights are refused in readSlice,
    // while a depth below 1 counts as one slice.
    const int width = int16_t(in.u16()), height = int16_t(in.u16()), depth = int16_t(in.u16());
    in.seek(70);
    const int type = in.u16(), bits = in.u16();
    // Just these sizes divide into the 1, 2, 4 or 8 bytes used below.
    if (bits != 8 && bits != 16 && bits != 32 && bits != 64)
        return zovLoadRefuse(ctx, "Analyze: Unsupported bits per sample !");
    // The type decides the kind and the bit count decides the size. Types not named here are read
    // as unsigned.
    const Format format = { type == floatType || type == doubleType ? Format::Real
            : type == shortType || type == longType                 ? Format::Signed
                                                                    : Format::Unsigned,
        bits / 8, isBigEndian };
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, description);
    // The samples start at 0, as the header is in the companion file.
    return readSlice(stream, ctx, &header, std::max(depth, 1), 0, format);
}

static int zovLoadAnalyze7(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return readPair(stream, ctx, false, "Analyze");
}

static int zovLoadNifti(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return readPair(stream, ctx, true, "Nifti");
}

static int zovLoadMrc(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int dataStart = 1024;
    uint8_t bytes[16];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    // Today's files are little-endian. The wrong order gives a huge width.
    const uint32_t asBigEndian = in.be32();
    in.seek(0);
    // A width of 256 stored as 00 01 00 00 is 65536 in big-endian and 256 in little-endian order,
    // so the smaller reading wins.
    const bool isBigEndian = asBigEndian <= in.le32();
    in.seek(0);
    in.setBigEndian(isBigEndian);
    const auto columns = int32_t(in.u32()), rows = int32_t(in.u32()), sections = int32_t(in.u32());
    const uint32_t mode = in.u32();
    // Mode 0 has one byte per sample and mode 1 has two, hence mode + 1. The file must have room
    // for at least the first section; the 64-bit product cannot overflow, as the sides are limited
    // before it.
    if (!in.ok() || mode > 1 || columns < 1 || rows < 1 || sections < 1 || columns > ZOV_MAX_SIDE || rows > ZOV_MAX_SIDE
        || stream->size < dataStart + int64_t(columns) * rows * int64_t(mode + 1))
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(columns, rows, 8, "MRC (Medical Research Council)");
    return readSlice(stream, ctx, &header, sections, dataStart, { Format::Signed, int(mode) + 1, isBigEndian });
}

static int zovLoadGeImgf(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr uint32_t magneticOffset = 7900, tomographyOffset = 3416;
    uint8_t bytes[20];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    if (!in.match("IMGF"))
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t offset = in.be32(), width = in.be32(), height = in.be32(), bits = in.be32();
    // The seek comes last, so the stream already stands at the samples when zovLoadStretched
    // starts.
    if ((offset != magneticOffset && offset != tomographyOffset) || bits != 16 || !zovSeek(stream, offset))
        return ZOV_NOT_THIS_FORMAT;
    // The offset picks the description, not the file extension: a fre file with offset 7900 is
    // still called "Male MRI".
    ZOV_IMAGE_HEADER header
        = zovImageHeader(int(width), int(height), 8, offset == magneticOffset ? "Male MRI" : "Male Normal CT");
    return zovLoadStretched(stream, ctx, &header, { Format::Unsigned, 2, true });
}

// Two rows share the extension img and differ in the byte order their loaders demand, so at most
// one of them accepts a given pair.
static const ZOV_FORMAT rows[] = {
    { "avw", "Analyze", "avw", 0, zovLoadAnalyzeAvw },
    { "az7", "Analyze-7", "img", 0, zovLoadAnalyze7 },
    { "nifti", "Nifti", "img", 0, zovLoadNifti },
    { "mrc", "MRC (Medical Research Council)", "mrc", 0, zovLoadMrc },
    { "pd", "Male MRI", "pd,t1,t2", ZOV_FORMAT_PROBED, zovLoadGeImgf },
    { "fre", "Male Normal CT", "fre", 0, zovLoadGeImgf },
};
static const ZovFormatFamily family(rows);
