// Grids of a geographic information system: a text header, and beside it a file of floats and one of colours.
#include "libzov/core/filereplacement.h"
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

namespace {

// The defaults apply when the header has no such line: -9999 for cells without data, and the
// lowest byte first.
struct Grid {
    int width = 0, height = 0;
    float empty = -9999;
    bool isBigEndian = false;

    // Infinities and values that are not numbers count as empty too. Near -9999 neighbouring
    // floats are about 0.001 apart, so there the tolerance amounts to equality; it has an effect
    // for a marker near zero.
    bool holds(float value) const { return std::isfinite(value) && std::fabs(value - empty) > 1e-5f; }
};

} // namespace

static int readHeader(ZOV_STREAM *stream, Grid *grid)
{
    char line[64], key[17], value[17];
    // Every line must have two words, or the file is refused. Keys not named below are passed
    // over. The 16 in the format leaves room for the closing zero in both buffers.
    while (zovReadLine(line, sizeof line, stream)) {
        if (std::sscanf(line, "%16s %16s", key, value) != 2)
            return ZOV_NOT_THIS_FORMAT;
        const std::string_view name(key);
        if (name == "ncols")
            grid->width = std::atoi(value);
        if (name == "nrows")
            grid->height = std::atoi(value);
        if (name == "NODATA_value")
            grid->empty = std::strtof(value, nullptr);
        // Any byte order that does not contain LSBFIRST is taken as highest byte first.
        if (name == "byteorder")
            grid->isBigEndian = !std::strstr(value, "LSBFIRST");
    }
    // atoi gives 0 for text that is no number, so a missing size and a malformed one are both
    // refused here.
    return grid->width > 0 && grid->height > 0 && grid->width <= ZOV_MAX_SIDE ? ZOV_OK : ZOV_NOT_THIS_FORMAT;
}

static bool readColors(const ZOV_STREAM *header, uint8_t (*palette)[3])
{
    const ZovStreamPtr file(zovOpenCompanionStream(header, "clr"));
    if (!file)
        return false;
    // Reading stops at the first entry that is not four numbers, and the colours read up to there
    // are kept. Indexes outside the palette are skipped, since they would write beyond it.
    for (int index, red, green, blue; std::fscanf(file->file, "%d %d %d %d", &index, &red, &green, &blue) == 4;) {
        if (index < 0 || index > 255)
            continue;
        palette[index][0] = uint8_t(red);
        palette[index][1] = uint8_t(green);
        palette[index][2] = uint8_t(blue);
    }
    return true;
}

static int zovLoadArcInfoGrid(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    Grid grid;
    if (int status = readHeader(stream, &grid))
        return status;
    ZOV_IMAGE_HEADER header = zovImageHeader(grid.width, grid.height, 8, "ArcInfo Binary");
    // The picture has 8 bits, so these fields tell separately of the 32-bit floats in the file.
    header.fileWidth = grid.width;
    header.fileHeight = grid.height;
    header.fileBitsPerSample = 32;
    header.fileSamples = 1;
    header.fileBytesPerLine = 4 * grid.width;
    const ZovStreamPtr cells(zovOpenCompanionStream(stream, "flt"));
    // The product is made in 64 bits, as two large sides would overflow an int.
    const uint64_t count = uint64_t(grid.width) * uint64_t(grid.height);
    if (!cells || uint64_t(cells->size) < 4 * count)
        return ZOV_READ_ERROR;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    ZovBuffer data;
    if (int status = zovReadBlock(cells.get(), 4 * count, &data))
        return status;
    ByteReader in(data.data(), data.size());
    in.setBigEndian(grid.isBigEndian);
    // Takes the next cell in the byte order of the grid. The bits are copied into the float,
    // because a conversion would change them into a number.
    const auto next = [&in] {
        const uint32_t bits = in.u32();
        float value;
        std::memcpy(&value, &bits, sizeof value);
        return value;
    };
    // The limits start the wrong way round so that the first value replaces both. If no cell holds
    // a value they stay so, the difference is negative, and the grid counts as flat.
    float lowest = 1e32f, highest = -1e32f;
    for (uint64_t i = 0; i < count; ++i) {
        const float value = next();
        if (grid.holds(value)) {
            lowest = std::min(lowest, value);
            highest = std::max(highest, value);
        }
    }
    // The cells are read twice, first for the limits and then for the lines, so the reader must go
    // back to the start.
    in.seek(0);
    const bool isFlat = !(highest - lowest > 1e-5f);
    const int status = zovFillLines(ctx, [&](int, uint8_t *line) {
        for (int x = 0; x < grid.width; ++x) {
            const float value = next();
            // Values are not scaled: the fraction is dropped and the lowest eight bits remain, so
            // 300.7 becomes 44 and -1 becomes 255. The clamp keeps the value within the range of
            // int64_t, outside which the conversion is undefined. Empty cells and flat grids give
            // 0.
            line[x] = grid.holds(value) && !isFlat ? uint8_t(int64_t(std::clamp(value, -1e15f, 1e15f))) : 0;
        }
        return ZOV_OK;
    });
    uint8_t palette[256][3] = {};
    // Indexes that the colour file does not list stay black. Without that file no palette is
    // passed.
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, readColors(stream, palette) ? palette : nullptr);
    return status;
}

namespace {

// The files of one grid. None takes the place of an old one before all are whole.
class GridFile {
public:
    GridFile(const std::string &path, const platform::WriteAs &result)
        : replacement(path.c_str(), result.companion(path))
    {
    }

    int open() { return replacement.open(); }
    FILE *file() const { return replacement.file(); }
    int commit() { return replacement.commit(); }

private:
    ZovFileReplacement replacement;
};

} // namespace

static void writeHeader(FILE *file, const ZOV_SAVE_CONTEXT *ctx)
{
    // Saved cells are whole numbers from 0 to 255, so none can be mistaken for the empty value.
    std::fprintf(file, "ncols  %d\nnrows  %d\nNODATA_value  -9999\nbyteorder  LSBFIRST\n", ctx->width, ctx->height);
}

static int writeCells(FILE *file, const uint8_t *line, int width)
{
    // The vector turns each byte into a float of the same value, so 200 is written as 200.0 in
    // four bytes.
    std::vector<float> cells(line, line + width);
    return std::fwrite(cells.data(), sizeof(float), cells.size(), file) == cells.size() ? ZOV_OK : ZOV_WRITE_ERROR;
}

static int saveAll(const std::vector<std::unique_ptr<GridFile>> &files)
{
    // Everything is flushed before the first commit, so a full disk is noticed while the old files
    // are all still in place.
    for (const auto &file : files) {
        if (std::fflush(file->file()))
            return ZOV_WRITE_ERROR;
    }
    for (const auto &file : files) {
        if (int status = file->commit())
            return status;
    }
    return ZOV_OK;
}

// A colour picture becomes three grids, and none has the name that was given.
static int saveColorGrids(const std::string &base, const platform::WriteAs &as, ZOV_SAVE_CONTEXT *ctx)
{
    std::vector<std::unique_ptr<GridFile>> files;
    for (const char *channel : { "_red", "_green", "_blue" }) {
        for (const char *extension : { ".hdr", ".flt" }) {
            // From map come map_red.hdr, map_red.flt, map_green.hdr and so on. The header of a
            // channel is thus at 2 * channel and its cells one after it, which the writing below
            // relies on.
            files.push_back(std::make_unique<GridFile>(base + channel + extension, as));
            if (files.back()->open())
                return ZOV_CANNOT_CREATE;
        }
    }
    ZOV_SAVE_HEADER header = zovSaveHeader(8);
    header.planes = 3;
    // With three planes a line holds all its red bytes, then green, then blue. At a width of 100,
    // green begins at byte 100 and blue at 200.
    header.bytesPerPlane = ctx->width;
    if (int status = zovSaveBegin(ctx, &header))
        return status;
    for (size_t channel = 0; channel < 3; ++channel)
        writeHeader(files[2 * channel]->file(), ctx);
    const int status = zovForEachLine(ctx, header, [&](const uint8_t *line) {
        for (size_t channel = 0; channel < 3; ++channel) {
            if (int written
                = writeCells(files[2 * channel + 1]->file(), line + channel * size_t(ctx->width), ctx->width))
                return written;
        }
        return int(ZOV_OK);
    });
    zovSaveEnd(ctx);
    return status ? status : saveAll(files);
}

static int zovSaveArcInfoGrid(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    std::string base = source->path;
    const platform::WriteAs &as = source->replacement->writesAs();
    const size_t dot = base.rfind('.');
    // A dot with a slash after it belongs to a directory: /maps.v2/grid stays whole, while
    // /maps/grid.hdr loses its ending.
    if (dot != std::string::npos && base.find('/', dot) == std::string::npos)
        base.resize(dot);
    if (ctx->sourceType == ZOV_TRUE_COLOR)
        return saveColorGrids(base, as, ctx);
    std::vector<std::unique_ptr<GridFile>> files;
    // The cells are at index 0, and the colours at index 1 exist only with hasColors. The text
    // header is not in this list, as it goes to the stream from zovSaveWith.
    files.push_back(std::make_unique<GridFile>(base + ".flt", as));
    const bool hasColors = ctx->sourceType == ZOV_COLORS;
    if (hasColors)
        files.push_back(std::make_unique<GridFile>(base + ".clr", as));
    // Every companion is opened before anything is written, so a file that cannot be created stops
    // the save early.
    for (const auto &file : files) {
        if (file->open())
            return ZOV_CANNOT_CREATE;
    }
    ZOV_SAVE_HEADER header = hasColors ? zovIndexedSaveHeader(8) : zovSaveHeader(8);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        writeHeader(stream->file, ctx);
        // One line for each colour in use, the index and then red, green and blue, which is the
        // form that readColors takes.
        for (int i = 0; hasColors && i < std::min(ctx->colorsUsed, 256); ++i)
            std::fprintf(files[1]->file(), "%d  %u %u %u\n", i, header.palette[3 * i], header.palette[3 * i + 1],
                header.palette[3 * i + 2]);
        const int status = zovForEachLine(
            ctx, header, [&](const uint8_t *line) { return writeCells(files[0]->file(), line, ctx->width); });
        // The companions replace old files only after every line has been written.
        return status ? status : saveAll(files);
    });
}

static const ZOV_FORMAT rows[] = {
    { "arcib", "ArcInfo Binary", "hdr", 0, zovLoadArcInfoGrid, zovSaveArcInfoGrid },
};
static const ZovFormatFamily family(rows);
