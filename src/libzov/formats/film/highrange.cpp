// Pictures with more light than a screen: Radiance files and float maps.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/samples.h"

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

    // Decodes the next line into `line`. Each call goes on where the last one stopped, so lines
    // can only be had in file order, and what `component` points to is overwritten by the next
    // call.
    int next();
    const uint8_t *component(int index) const { return line.data() + size_t(index) * width; }

private:
    int readComponent(uint8_t *target);
    int readFlat();

    ByteReader in;
    const int width;
    const bool isStrict;
    // Four planes of `width` bytes each: the three mantissas, then the exponent. Both line readers
    // fill this same layout, so `component` needn't know which way a line was stored.
    std::vector<uint8_t> line;
};

} // namespace

// A code above 128 is a run: the next byte is repeated code - 128 times. Any other code is the
// number of literal bytes that follow. A code of 0 adds nothing to x but still uses up a byte of
// input, so the loop ends with the data at the latest.
int RgbeLines::readComponent(uint8_t *target)
{
    for (int x = 0; x < width;) {
        const int code = in.u8(), length = code > 128 ? code - 128 : code;
        // With 40 places left, a code of 178 means a run of 50, of which 40 are stored. A strict
        // reader refuses this. The other one drops the surplus, but still takes all the literals
        // below, so that it stands on the next code.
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
    // Runs that follow each other directly are the digits of one length, the lowest first: 1 1 1
    // 44 and then 1 1 1 1 repeat the pixel 44 + (1 << 8) = 300 times.
    int shift = 0;
    for (int x = 0; x < width;) {
        const uint8_t *pixel = in.take(4);
        if (!pixel)
            return ZOV_READ_ERROR;
        const bool isRun = pixel[0] == 1 && pixel[1] == 1 && pixel[2] == 1;
        // Needs 64 bits, as 255 << 24 no longer fits an int. The cut to the rest of the line comes
        // before the value is narrowed.
        const int64_t length = isRun ? int64_t(pixel[3]) << shift : 1;
        const int count = int(std::min<int64_t>(length, width - x));
        // A run at the start of a line has no pixel to repeat: target[-1] would lie in the
        // component before, or in front of the buffer.
        if ((isRun && x == 0) || (isStrict && count < length))
            return ZOV_READ_ERROR;
        for (int i = 0; i < 4; ++i) {
            uint8_t *target = line.data() + size_t(i) * width + x;
            std::memset(target, isRun ? target[-1] : pixel[i], size_t(count));
        }
        // An ordinary pixel starts the count anew. The limit of 24 keeps the shift within range
        // however many runs follow.
        shift = isRun ? std::min(shift + 8, 24) : 0;
        x += count;
    }
    return ZOV_OK;
}

int RgbeLines::next()
{
    const uint8_t *start = in.current();
    // The newer way begins with 2 2 and the width in two bytes, the first below 128, so it exists
    // only for widths from 8 to 32767. Otherwise these four bytes are already a pixel, and nothing
    // may be skipped before `readFlat`. The test for four bytes must stay first, as the others
    // look at them.
    if (in.left() < 4 || width < 8 || width > 32767 || start[0] != 2 || start[1] != 2 || start[2] >= 128)
        return readFlat();
    // For 640 the two bytes are 2 and 128: 2 << 8 | 128.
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
            // The exponent picks a row of 256 levels and the mantissa a place in it, so a pixel
            // costs three lookups and no floating-point work.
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

// Asks `levelOf` once for each of the 65536 pairs. Its answer must lie within 0 to 255, since the
// cast would wrap anything else.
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

// Exponent 128 leaves the mantissa as it is, and each step up or down doubles or halves it.
// Mantissa 50 with exponent 130 gives 101 << 1 = 202; mantissa 101 with exponent 127 gives 102 >>
// 1 = 51, rounded.
static int plainLevel(int exponent, int mantissa)
{
    // From here on even mantissa 0 would give at least 1 << 8, so all is white. Returning early
    // also keeps the shift below from growing past the width of an int.
    if (exponent >= 137)
        return 255;
    if (exponent > 128)
        return std::min(255, (2 * mantissa + 1) << (exponent - 129));
    if (exponent == 128)
        return mantissa;
    return exponent >= 120 ? ((mantissa >> (127 - exponent)) + 1) >> 1 : 0;
}

// The result has no newline and points into the reader's data, so it lives only as long as that. A
// line longer than `limit` comes in pieces: the next call returns what is left of it.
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
    // The copy gives atoi the closing zero that a view lacks. In "-Y 480 +X 640" it stops at the
    // space after 480. A missing letter gives 0, which the caller refuses, so the position is used
    // only when it is valid.
    return *position == std::string_view::npos ? 0 : std::atoi(std::string(line.substr(*position + 1)).c_str());
}

// Two axes with their directions. The usual "-Y 480 +X 640" has its first line at the top.
static bool readResolution(std::string_view line, ZOV_IMAGE_HEADER *header)
{
    size_t xPosition, yPosition;
    const int x = sideAfter(line, 'X', &xPosition), y = sideAfter(line, 'Y', &yPosition);
    if (x < 1 || y < 1 || x > ZOV_MAX_SIDE || y > ZOV_MAX_SIDE)
        return false;
    // With X first, each stored line is a column. "+X 640 -Y 480" has 640 lines of 480 pixels, so
    // the header is made 480 wide and 640 high.
    const bool hasColumns = xPosition < yPosition;
    *header = hasColumns ? zovImageHeader(y, x, 24) : zovImageHeader(x, y, 24);
    if (!hasColumns && yPosition > 0 && line[yPosition - 1] == '+')
        header->origin |= ZOV_ORIGIN_BOTTOM;
    // X comes after Y here, so there is a character before it. Y may be the very first one, hence
    // the extra test above.
    if (!hasColumns && line[xPosition - 1] == '-')
        header->origin |= ZOV_ORIGIN_RIGHT;
    return true;
}

// The signature decides two things later on: without it the lines are read strictly, and the
// levels come from `plainLevel` instead of the light and gamma calculation.
static int loadRadiance(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, bool needsSignature)
{
    const int64_t start = zovTell(stream);
    char mark[10];
    const std::string_view head(mark, zovRead(mark, 1, sizeof mark, stream));
    const bool hasSignature = head == "#?RADIANCE" || head.substr(0, 6) == "#?RGBE";
    if (needsSignature && !hasSignature)
        return ZOV_NOT_THIS_FORMAT;
    ZovBuffer data;
    zovSeek(stream, start);
    if (int status = zovReadRest(stream, &data))
        return status;
    ByteReader in(data.data(), data.size());
    float storedGamma = 1; // some programs store the levels of a screen, and say so by 0.45
    // The header ends at the first empty line, which is used up here, so that the resolution is
    // the next line to read. If GAMMA occurs twice, the last one counts.
    for (std::string_view line; !in.atEnd() && !(line = readTextLine(in, 511)).empty();) {
        if (line.substr(0, 6) == "GAMMA=")
            storedGamma = std::strtof(std::string(line.substr(6)).c_str(), nullptr);
        else if (line.substr(0, 9) == "EXPOSURE=")
            ctx->account.addMetadata(); // without it, the light can't be measured
    }
    ZOV_IMAGE_HEADER header;
    if (!readResolution(readTextLine(in, 31), &header))
        return ZOV_NOT_THIS_FORMAT;
    header.compression = ZOV_COMPRESSION_RLE;
    RgbeLines lines(in, header.width, !hasSignature);
    // Our older files have no signature, and their levels are not light.
    if (!hasSignature)
        return putRgbe(ctx, &header, &lines, levelTable(plainLevel));
    // A stored gamma that is unreadable, or not between 0.1 and 10, counts as 1. With hdrGamma 2.2
    // and a stored 0.45 the product is 0.99, so the levels stay nearly as they are.
    const float gamma = ctx->params.hdrGamma * (storedGamma > 0.1f && storedGamma < 10 ? storedGamma : 1);
    const float power = gamma > 0 ? 1 / gamma : 1;
    return putRgbe(ctx, &header, &lines, levelTable([power](int exponent, int mantissa) {
        // Mantissas are 256ths, and exponents are stored with 128 added: mantissa 128 with
        // exponent 129 is 128 / 256 * 2 = 1.
        return zovLevelOfLight(std::ldexp(float(mantissa), exponent - 128 - 8), power);
    }));
}

static int zovLoadRadiance(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return loadRadiance(stream, ctx, false);
}

// Demands the signature, so another kind of file is turned down before the rest of the stream is
// read.
static int zovLoadHdri(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return loadRadiance(stream, ctx, true);
}

static int zovSaveRadiance(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->sourceType != ZOV_TRUE_COLOR)
        return ZOV_TYPE_NOT_WRITABLE;
    constexpr float screenGamma = 2.2f;
    float light[256];
    for (int level = 0; level < 256; ++level)
        light[level] = std::pow(float(level) / 255, screenGamma);
    ZOV_SAVE_HEADER header = zovSaveHeader(24);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        zovPrintf(stream, "#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y %d +X %d\n", ctx->height, ctx->width);
        // Pixels are written one by one, without runs. Unless a pixel is black, its largest
        // mantissa is at least 128, so none can be taken for a run of ones or for the 2 2 mark of
        // the newer way.
        std::vector<uint8_t> row(4 * size_t(ctx->width));
        return zovForEachLine(ctx, header, [&](const uint8_t *line) {
            for (size_t x = 0; x < size_t(ctx->width); ++x, line += 3) {
                int exponent;
                // The brightest component sets the common exponent. For level 255 the light is 1,
                // frexp gives exponent 1, and the pixel gets mantissa 128 and exponent byte 129.
                // Black gets exponent 0 and so the byte 128.
                std::frexp(light[std::max({ line[0], line[1], line[2] })], &exponent);
                for (int i = 0; i < 3; ++i)
                    row[4 * x + i] = uint8_t(std::min(std::ldexp(light[line[i]], 8 - exponent) + 0.5f, 255.0f));
                row[4 * x + 3] = uint8_t(128 + exponent);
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
    // Reads byte by byte and stops right after the end of the line, because the samples must be
    // read from exactly there. At the end of the file it returns an empty string, which the sscanf
    // calls then reject.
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
    // Each side may have a line of its own.
    const int sides = std::sscanf(nextLine().c_str(), "%d %d", &width, &height);
    if ((sides != 2 && (sides != 1 || std::sscanf(nextLine().c_str(), "%d", &height) != 1))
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
        // The sign of the scale tells the byte order: positive is big-endian, negative
        // little-endian. Its size is the value that becomes 255, and so zero was refused above.
        in.setBigEndian(scale > 0);
        for (int i = 0; i < width * samples; ++i) {
            const uint32_t bits = in.u32();
            float value;
            std::memcpy(&value, &bits, sizeof value);
            value = value / std::fabs(scale) * 255;
            // The order of the comparisons matters: a value that is not a number fails both and
            // becomes 0, like the negative ones, instead of reaching the cast.
            line[i] = uint8_t(value >= 255 ? 255 : value > 0 ? value : 0);
        }
        return read;
    });
    zovLoadEnd(ctx);
    return status;
}

// Fields left out at the end of a row are null, so only `rad` can save.
static const ZOV_FORMAT rows[] = {
    { "rad", "Radiance", "rad,img,pic", ZOV_FORMAT_TELLS_ALL, zovLoadRadiance, zovSaveRadiance, zovRgb24SaveTypes },
    { "hdri", "HDRI", "hdr,hdri", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadHdri },
    { "pfm", "PFM graphic", "pfm", 0, zovLoadPfm },
};
static const ZovFormatFamily family(rows);
