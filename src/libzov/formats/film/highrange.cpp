// Pictures with more light than a screen: Radiance files, read with or without a factor, and float maps.
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

namespace {

// A pixel has three mantissas and a common exponent. Lines come with one component after the other.
class RgbeLines {
public:
    // A strict reader refuses runs that go beyond the line, and a line of another width.
    RgbeLines(const ByteReader &data, int width, bool isStrict)
        : in(data)
        , width(width)
        , isStrict(isStrict)
        , line(4 * size_t(width))
    {
    }

    int next();
    const uint8_t *component(int index) const { return line.data() + size_t(index) * width; }

private:
    int readComponent(uint8_t *target);
    int readFlat();

    ByteReader in;
    const int width;
    const bool isStrict;
    std::vector<uint8_t> line;
};

} // namespace

int RgbeLines::readComponent(uint8_t *target)
{
    for (int x = 0; x < width;) {
        const int code = in.u8(), length = code > 128 ? code - 128 : code;
        const int count = std::min(length, width - x);
        if (!in.ok() || (isStrict && count < length))
            return ZOV_READ_ERROR;
        if (code > 128) {
            std::memset(target + x, in.u8(), size_t(count));
        } else if (const uint8_t *literals = in.take(uint64_t(length))) {
            std::memcpy(target + x, literals, size_t(count));
        }
        if (!in.ok())
            return ZOV_READ_ERROR;
        x += count;
    }
    return ZOV_OK;
}

// The older way, in which a pixel of ones repeats the one before it.
int RgbeLines::readFlat()
{
    int shift = 0;
    for (int x = 0; x < width;) {
        const uint8_t *pixel = in.take(4);
        if (!pixel)
            return ZOV_READ_ERROR;
        const bool isRun = pixel[0] == 1 && pixel[1] == 1 && pixel[2] == 1;
        const int64_t length = isRun ? int64_t(pixel[3]) << shift : 1;
        const int count = int(std::min<int64_t>(length, width - x));
        if ((isRun && x == 0) || (isStrict && count < length))
            return ZOV_READ_ERROR;
        for (int i = 0; i < 4; ++i) {
            uint8_t *target = line.data() + size_t(i) * width + x;
            std::memset(target, isRun ? target[-1] : pixel[i], size_t(count));
        }
        shift = isRun ? std::min(shift + 8, 24) : 0;
        x += count;
    }
    return ZOV_OK;
}

int RgbeLines::next()
{
    const uint8_t *start = in.current();
    if (in.left() < 4 || width < 8 || width > 32767 || start[0] != 2 || start[1] != 2 || start[2] >= 128)
        return readFlat();
    if (isStrict && (start[2] << 8 | start[3]) != width)
        return ZOV_READ_ERROR;
    in.skip(4);
    for (int i = 0; i < 4; ++i) {
        if (int status = readComponent(line.data() + size_t(i) * width))
            return status;
    }
    return ZOV_OK;
}

// `levels` has the level of each mantissa for each exponent.
static int putRgbe(
    ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header, RgbeLines *lines, const std::vector<uint8_t> &levels)
{
    zovReportFileDepth(header, 32, 3); // what the mantissa and the exponent give
    if (int status = zovLoadBegin(ctx, header))
        return status;
    const int width = header->width;
    const int status = zovFillLines(ctx, [&](int, uint8_t *out) -> int {
        if (int read = lines->next())
            return read;
        const uint8_t *red = lines->component(0), *green = lines->component(1), *blue = lines->component(2);
        const uint8_t *exponent = lines->component(3);
        for (int x = 0; x < width; ++x, out += 3) {
            const uint8_t *level = levels.data() + 256 * size_t(exponent[x]);
            out[0] = level[red[x]];
            out[1] = level[green[x]];
            out[2] = level[blue[x]];
        }
        return ZOV_OK;
    });
    zovLoadEnd(ctx);
    return status;
}

template <typename LevelOf>
static std::vector<uint8_t> levelTable(LevelOf levelOf)
{
    std::vector<uint8_t> levels(256 * 256);
    for (int exponent = 0; exponent < 256; ++exponent) {
        for (int mantissa = 0; mantissa < 256; ++mantissa)
            levels[size_t(exponent) * 256 + mantissa] = uint8_t(levelOf(exponent, mantissa));
    }
    return levels;
}

static int plainLevel(int exponent, int mantissa)
{
    if (exponent >= 137)
        return 255;
    if (exponent > 128)
        return std::min(255, (2 * mantissa + 1) << (exponent - 129));
    if (exponent == 128)
        return mantissa;
    return exponent >= 120 ? ((mantissa >> (127 - exponent)) + 1) >> 1 : 0;
}

static std::string_view readTextLine(ByteReader &in, size_t limit)
{
    const std::string_view rest(reinterpret_cast<const char *>(in.current()), std::min(in.left(), limit));
    const size_t end = rest.find('\n');
    const std::string_view line = rest.substr(0, end);
    in.skip(line.size() + (end != std::string_view::npos));
    return line;
}

// The number after the last of this letter
static int sideAfter(std::string_view line, char letter, size_t *position)
{
    *position = line.rfind(letter);
    return *position == std::string_view::npos ? 0 : std::atoi(std::string(line.substr(*position + 1)).c_str());
}

static int zovLoadRadiance(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    ZovBuffer data;
    if (int status = zovReadRest(stream, &data))
        return status;
    ByteReader in(data.data(), data.size());
    while (!in.atEnd() && !readTextLine(in, 511).empty()) {}
    const std::string_view resolution = readTextLine(in, 31);
    size_t xPosition, yPosition;
    const int x = sideAfter(resolution, 'X', &xPosition), y = sideAfter(resolution, 'Y', &yPosition);
    if (x < 1 || y < 1 || x > ZOV_MAX_SIDE || y > ZOV_MAX_SIDE)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header
        = yPosition < xPosition ? zovImageHeader(x, y, 24, "Radiance") : zovImageHeader(y, x, 24, "Radiance");
    RgbeLines lines(in, header.width, true);
    return putRgbe(ctx, &header, &lines, levelTable(plainLevel));
}

static int zovLoadHdri(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr size_t longestHeader = 1025;
    constexpr std::string_view signature = "#?RADIANCE";
    char mark[signature.size()];
    ZovBuffer data;
    if (zovRead(mark, 1, sizeof mark, stream) != sizeof mark || std::string_view(mark, sizeof mark) != signature)
        return ZOV_NOT_THIS_FORMAT;
    if (int status = zovReadRest(stream, &data))
        return status;
    ByteReader in(data.data(), data.size());
    in.skip(1);
    const std::string_view text(reinterpret_cast<const char *>(in.current()), std::min(in.left(), longestHeader));
    in.skip(std::min(text.find("\n\n"), text.size() - std::min<size_t>(text.size(), 2)) + 2);
    const std::string resolution(readTextLine(in, 1023));
    int width = 0, height = 0;
    if (std::sscanf(resolution.c_str(), "-Y %d +X %d", &height, &width) != 2 || width < 1 || width > ZOV_MAX_SIDE)
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 24, "HDRI");
    header.compression = ZOV_COMPRESSION_RLE;
    const float factor = ctx->params.hdrGamma;
    RgbeLines lines(in, width, false);
    return putRgbe(ctx, &header, &lines, levelTable([factor](int exponent, int mantissa) {
        const double light = std::ldexp(mantissa, exponent - 128 - 8) * factor;
        return light > 1 ? 255 : light < 0 ? 0 : int(light * 255);
    }));
}

static int zovSaveRadiance(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->sourceType != ZOV_TRUE_COLOR)
        return ZOV_TYPE_NOT_WRITABLE;
    // Mantissas from 128 on, and how far they were moved for that
    uint8_t mantissa[256] = {}, shift[256] = { 128 };
    for (int value = 1; value < 256; ++value) {
        while (value << shift[value] < 128)
            ++shift[value];
        mantissa[value] = uint8_t(value << shift[value]);
    }
    ZOV_SAVE_HEADER header = zovSaveHeader(24);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        zovPrintf(stream, "FORMAT=32-bit_rle_rgbe\n\n-Y %d +X %d\n", ctx->height, ctx->width);
        std::vector<uint8_t> row(4 * size_t(ctx->width));
        return zovForEachLine(ctx, header, [&](const uint8_t *line) {
            for (int x = 0; x < ctx->width; ++x, line += 3) {
                const int common = std::min({ shift[line[0]], shift[line[1]], shift[line[2]] });
                for (int i = 0; i < 3; ++i)
                    row[4 * size_t(x) + i] = uint8_t(mantissa[line[i]] >> std::min(shift[line[i]] - common, 8));
                row[4 * size_t(x) + 3] = uint8_t(128 - common);
            }
            return zovWrite(row.data(), row.size(), stream) ? ZOV_OK : ZOV_WRITE_ERROR;
        });
    });
}

static int zovLoadPfm(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    char mark[3] = {};
    if (zovRead(mark, 1, sizeof mark, stream) != sizeof mark || mark[0] != 'P' || (mark[1] != 'F' && mark[1] != 'f'))
        return ZOV_NOT_THIS_FORMAT;
    const auto nextLine = [stream] {
        std::string line;
        do {
            line.clear();
            for (int c; line.size() < 511 && (c = getc_unlocked(stream->file)) != EOF && c != '\n' && c != '\r';)
                line += char(c);
        } while (line[0] == '#'); // a comment, as some programs write one
        return line;
    };
    int width = 0, height = 0;
    float scale = 0;
    if (std::sscanf(nextLine().c_str(), "%d %d", &width, &height) != 2
        || std::sscanf(nextLine().c_str(), "%f", &scale) != 1 || scale == 0 || !std::isfinite(scale) || width < 1
        || width > ZOV_MAX_SIDE)
        return ZOV_NOT_THIS_FORMAT;
    const int samples = mark[1] == 'F' ? 3 : 1;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8 * samples, "PFM");
    header.origin = ZOV_ORIGIN_BOTTOM;
    zovReportFileDepth(&header, 32, samples);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    std::vector<uint8_t> row(4 * size_t(width) * samples);
    const int status = zovFillLines(ctx, [&](int, uint8_t *line) {
        const int read = zovReadExactly(stream, row.data(), row.size());
        ByteReader in(row.data(), row.size());
        in.setBigEndian(scale > 0);
        for (int i = 0; i < width * samples; ++i) {
            const uint32_t bits = in.u32();
            float value;
            std::memcpy(&value, &bits, sizeof value);
            value = value / std::fabs(scale) * 255;
            line[i] = uint8_t(value >= 255 ? 255 : value > 0 ? value : 0);
        }
        return read;
    });
    zovLoadEnd(ctx);
    return status;
}

static const ZOV_FORMAT rows[] = {
    { "rad", "Radiance", "rad,img,pic", ZOV_FORMAT_TELLS_ALL, zovLoadRadiance, zovSaveRadiance, zovRgb24SaveTypes },
    { "hdri", "HDRI", "hdr,hdri", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadHdri },
    { "pfm", "PFM graphic", "pfm", 0, zovLoadPfm },
};
static const ZovFormatFamily family(rows);
