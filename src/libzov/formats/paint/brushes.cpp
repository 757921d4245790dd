// Brushes, patterns and icons of paint programs.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/packbits.h"

#include <algorithm>
#include <vector>

namespace {

// The brush and the pattern of one program differ in little.
struct GimpKind {
    std::string_view magic;
    uint32_t version, headerSize;
    const char *description;
};

} // namespace

static constexpr GimpKind brushKind = { "GIMP", 2, 28, "Gimp Brush" };
static constexpr GimpKind patternKind = { "GPAT", 1, 24, "Gimp Pattern" };
static constexpr std::string_view patternName("Pattern\0", 8); // of patterns that we write

template <const GimpKind &kind>
static int loadGimp(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[24];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    const uint32_t headerSize = in.be32(), version = in.be32(), width = in.be32(), height = in.be32(),
                   depth = in.be32();
    if (headerSize < kind.headerSize || version != kind.version || !in.match(kind.magic))
        return ZOV_NOT_THIS_FORMAT;
    if (depth < 1 || depth > 4)
        return zovLoadRefuse(ctx, "GIMP : Unsupported depth !");
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 8, kind.description);
    header.components = int16_t(depth);
    // A brush has its spacing in front of its name.
    char rest[256];
    const std::string_view more(rest, zovRead(rest, 1, std::min(headerSize - sizeof bytes, sizeof rest), stream));
    if (more.find_first_not_of('\0') != more.npos && more != patternName)
        ctx->account.addMetadata();
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovSeek(stream, headerSize) ? zovReadRawLines(stream, ctx, &header) : ZOV_READ_ERROR;
    // A grey brush tells how much colour it leaves.
    zovLoadEnd(ctx, &kind == &brushKind ? ZOV_PALETTE_INVERTED : 0);
    return status;
}

static constexpr auto zovLoadGimpBrush = loadGimp<brushKind>;
static constexpr auto zovLoadGimpPattern = loadGimp<patternKind>;

static int saveGimp(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx, const GimpKind &kind, int depth, std::string_view name)
{
    ZOV_SAVE_HEADER header = zovSaveHeader(8 * depth, &kind == &brushKind && depth == 1 ? ZOV_LINE_WHITE_IS_ZERO : 0);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        for (const uint32_t number : { kind.headerSize + uint32_t(name.size()), kind.version, uint32_t(ctx->width),
                 uint32_t(ctx->height), uint32_t(depth) })
            zovWriteLongBE(number, stream);
        zovWrite(kind.magic.data(), kind.magic.size(), stream);
        if (&kind == &brushKind)
            zovWriteLongBE(0, stream); // spacing
        zovWrite(name.data(), name.size(), stream);
        return zovWriteRawLines(stream, ctx, header);
    });
}

// The program that these are for knows grey brushes and such with alpha.
static int zovSaveGimpBrush(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    return saveGimp(source, ctx, brushKind, ctx->sourceType == ZOV_TRUE_COLOR ? 4 : 1, {});
}

static int zovSaveGimpPattern(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    return saveGimp(source, ctx, patternKind, ctx->sourceType == ZOV_TRUE_COLOR ? 3 : 1, patternName);
}

static void zovGimpBrushSaveTypes(ZOV_SAVE_TYPE *types)
{
    types[0].type = ZOV_ANY_3_BYTES;
    types[1].type = ZOV_ANY_4_BYTES;
    types[2].type = ZOV_GREY;
}

static void zovGimpPatternSaveTypes(ZOV_SAVE_TYPE *types)
{
    types[0].type = ZOV_ANY_3_BYTES;
    types[1].type = ZOV_GREY;
    types[2].type = ZOV_BINARY;
}

// Program source with a character for each pixel.
static int zovLoadGimpIcon(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    char line[1024];
    const auto nextLine = [&] {
        do {
            if (!std::fgets(line, sizeof line, stream->file))
                return false;
        } while (line[0] == '\n' || !line[0]);
        return true;
    };
    constexpr std::string_view start = "/*  GIMP icon image format ";
    if (std::fread(line, 1, start.size(), stream->file) != start.size() || std::string_view(line, start.size()) != start
        || !nextLine() || !nextLine())
        return ZOV_NOT_THIS_FORMAT;
    int width = 0, height = 0;
    for (int *side : { &width, &height }) {
        if (!nextLine() || std::sscanf(line, "#define %*s %d", side) != 1 || *side < 1 || *side > 15999)
            return ZOV_NOT_THIS_FORMAT;
    }
    if (!nextLine() || !nextLine())
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "Gimp Icon");
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovFillLines(ctx, [&](int, uint8_t *row) -> int {
        int letter;
        while ((letter = getc_unlocked(stream->file)) != '"' && letter != EOF) {}
        if (zovReadExactly(stream, row, size_t(width)))
            return ZOV_READ_ERROR;
        for (int x = 0; x < width; ++x)
            row[x] = uint8_t(row[x] == '.' ? 0 : (row[x] - 'a') * 255 / 7);
        while ((letter = getc_unlocked(stream->file)) != '\n' && letter != EOF) {}
        return letter == EOF ? ZOV_READ_ERROR : ZOV_OK;
    });
    zovLoadEnd(ctx);
    return status;
}

namespace {

struct Rectangle {
    explicit Rectangle(ByteReader &in)
        : top(in.be32())
        , left(in.be32())
        , bottom(in.be32())
        , right(in.be32())
    {
    }

    bool isValid() const { return right > left && bottom > top && width() <= ZOV_MAX_SIDE && height() <= ZOV_MAX_SIDE; }
    uint32_t width() const { return right - left; }
    uint32_t height() const { return bottom - top; }

    uint32_t top, left, bottom, right;
};

} // namespace

static int readPatternChannel(ByteReader &in, ZOV_LOAD_CONTEXT *ctx, int plane, const ZOV_IMAGE_HEADER &header)
{
    in.skip(12);
    const Rectangle area(in);
    const int depth = in.be16(), packed = in.u8();
    if (!in.ok() || !area.isValid())
        return ZOV_READ_ERROR;
    std::vector<uint8_t> row(area.width());
    return zovFillLines(
        ctx,
        [&](int y, uint8_t *line) {
            std::fill_n(line, header.width, uint8_t(0));
            if (uint32_t(y) >= area.height() || depth != 8)
                return ZOV_OK;
            if (packed == 1)
                zovUnpackBits(&in, row.data(), row.size(), ZovCode128::Repeats);
            else
                in.read(row.data(), row.size());
            std::copy_n(row.data(), std::min<size_t>(row.size(), size_t(header.width)), line);
            return in.ok() ? ZOV_OK : ZOV_READ_ERROR;
        },
        plane);
}

static int zovLoadPhotoshopPattern(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    enum : uint32_t { greyMode = 1, indexedMode = 2, colorMode = 3 };
    ZovBuffer data;
    if (!zovHasBytesAt(stream, 0, std::string_view("8BPT\0\x01", 6)))
        return ZOV_NOT_THIS_FORMAT;
    if (int status = zovReadRest(stream, &data))
        return status;
    ByteReader in(data.data(), data.size());
    const uint32_t count = in.be32();
    ctx->imageCount = int(std::clamp<uint64_t>(count, 1, data.size()));
    const int wanted = std::min(ctx->imageIndex, ctx->imageCount - 1);
    for (int i = 0; in.ok() && !in.atEnd(); ++i) {
        uint8_t palette[256][3] = {};
        in.skip(4);
        const uint32_t mode = in.be32();
        in.skip(4);
        in.skip(2 * uint64_t(in.be32()));
        in.skip(37);
        if (mode != greyMode && mode != indexedMode && mode != colorMode)
            return zovLoadRefuse(ctx, "PAT : Unsupported color model !");
        if (mode == indexedMode) {
            in.read(palette, sizeof palette);
            in.skip(4);
        }
        in.skip(4);
        const uint32_t length = in.be32();
        ByteReader pattern = in.sub(std::min<uint64_t>(length, in.left()));
        if (i < wanted)
            continue;
        const Rectangle area(pattern);
        pattern.skip(4);
        if (!pattern.ok() || !area.isValid())
            return ZOV_NOT_THIS_FORMAT;
        ZOV_IMAGE_HEADER header = zovImageHeader(int(area.width()), int(area.height()), 8, "Photoshop Pattern");
        header.planes = mode == colorMode ? 3 : 1;
        header.flags = header.planes > 1 ? ZOV_LINE_SEPARATE_PLANES : 0;
        if (!zovIsPlausible(header, stream->size))
            return ZOV_CORRUPT;
        if (int status = zovLoadBegin(ctx, &header))
            return status;
        int status = ZOV_OK;
        for (int plane = 0; plane < header.planes && !status; ++plane)
            status = readPatternChannel(pattern, ctx, plane, header);
        zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, mode == indexedMode ? palette : nullptr);
        return status;
    }
    return ZOV_NOT_THIS_FORMAT;
}

namespace {

// The part of a brush file that is the same in all versions: where it lies, how deep, and the rows.
struct Brush {
    explicit Brush(ByteReader &in)
        : area(in)
        , depth(in.be16())
        , packed(in.u8())
        , rows(in)
    {
    }

    Rectangle area;
    int depth, packed;
    ByteReader rows;
};

} // namespace

// Computed brushes have no picture.
static std::vector<Brush> oldBrushes(ByteReader &in, int version)
{
    constexpr int sampled = 2;
    std::vector<Brush> brushes;
    for (int count = in.be16(); count > 0 && in.ok(); --count) {
        const int type = in.be16();
        ByteReader brush = in.sub(in.be32());
        if (type != sampled || !brush.ok())
            continue;
        brush.skip(6);
        if (version == 2)
            brush.skip(2 * uint64_t(brush.be32()));
        brush.skip(1 + 8);
        brushes.emplace_back(brush);
    }
    return brushes;
}

static std::vector<Brush> newBrushes(ByteReader &in)
{
    constexpr uint32_t largestSide = 32000;
    const int subVersion = in.be16();
    in.skip(8);
    ByteReader section = in.sub(std::min<uint64_t>(in.be32(), in.left()));
    std::vector<Brush> brushes;
    while (section.left() > 4 && (subVersion == 1 || subVersion == 2)) {
        const uint64_t size = (uint64_t(section.be32()) + 3) / 4 * 4;
        ByteReader data = section.sub(std::min<uint64_t>(size, section.left()));
        data.skip(37 + (subVersion == 1 ? 10 : 264));
        const Brush brush(data);
        if (!data.ok() || brush.area.width() > largestSide || brush.area.height() > largestSide)
            break;
        brushes.push_back(brush);
    }
    return brushes;
}

static int zovLoadPhotoshopBrush(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int version = zovReadWordBE(stream);
    ZovBuffer data;
    if (version != 1 && version != 2 && version != 6)
        return ZOV_NOT_THIS_FORMAT;
    if (int status = zovReadRest(stream, &data))
        return status;
    ByteReader in(data.data(), data.size());
    const std::vector<Brush> brushes = version == 6 ? newBrushes(in) : oldBrushes(in, version);
    if (size_t(ctx->imageIndex) >= brushes.size())
        return ZOV_NOT_THIS_FORMAT;
    ctx->imageCount = int(brushes.size());
    const Brush &brush = brushes[ctx->imageIndex];
    if (!brush.area.isValid() || (brush.depth != 8 && brush.depth != 1 && brush.depth != 16))
        return ZOV_NOT_THIS_FORMAT;
    if (brush.depth == 16)
        return zovLoadRefuse(ctx, "ABR : 16 bits per sample !");

    const int width = int(brush.area.width()), height = int(brush.area.height());
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, brush.depth, "Adobe Brush");
    header.compression = brush.packed ? ZOV_COMPRESSION_RLE : ZOV_COMPRESSION_NONE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    ByteReader sizes = brush.rows, rows = brush.rows;
    if (brush.packed)
        rows.skip(2 * uint64_t(height));
    const int status = zovFillLines(ctx, [&](int, uint8_t *line) {
        if (!brush.packed)
            return rows.read(line, size_t(header.bytesPerPlane)) ? ZOV_OK : ZOV_READ_ERROR;
        ByteReader row = rows.sub(sizes.be16());
        const size_t size = size_t(header.bytesPerPlane);
        return zovUnpackBits(&row, line, size, ZovCode128::Repeats) == size ? ZOV_OK : ZOV_READ_ERROR;
    });
    zovLoadEnd(ctx);
    return status;
}

static const ZOV_FORMAT rows[] = {
    { "gbr", "Gimp Brush", "gbr", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadGimpBrush, zovSaveGimpBrush,
        zovGimpBrushSaveTypes },
    { "gpat", "Gimp Pattern", "pat", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadGimpPattern, zovSaveGimpPattern,
        zovGimpPatternSaveTypes },
    { "gicon", "Gimp Icon", "ico", ZOV_FORMAT_PROBED, zovLoadGimpIcon },
    { "patps", "Photoshop Pattern", "pat", 0, zovLoadPhotoshopPattern },
    { "abr", "PS Brush", "abr", 0, zovLoadPhotoshopBrush },
};
static const ZovFormatFamily family(rows);
