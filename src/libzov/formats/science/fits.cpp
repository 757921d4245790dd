// Astronomers' pictures. Their samples go far beyond a screen's range, so the user chooses how they are shown.
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

namespace {

// Reads and writes FITS pictures: a header of text cards, padded to whole blocks, then big-endian
// samples, bottom row first. Loading checks the first word, gathers the cards into a FitsHeader
// and checks the sides. Samples of 8 bits then go out as raw lines, while deeper ones are read as
// whole planes, because their range has to be known before the first line can be shown. A Display
// takes that range from the first plane, builds its tables in the constructor and is not changed
// afterwards, so lines can be converted side by side. Saving writes five cards and 8-bit grey
// lines.
constexpr int cardSize = 80, blockSize = 2880, longestSide = 32000;

enum Mode { MinMax, Linear, Logarithm, SquareRoot, Square, Asinh, Midtones };

// Plain ints throughout, so that the card reader can fill them through one table of member
// pointers. A field whose card is absent keeps its 0, and the loader relies on that to notice a
// missing BITPIX.
struct FitsHeader {
    int bits = 0, axes = 0, width = 0, height = 0, depth = 0;
    int zero = 0;
    int clipCards = 0, black = 0, white = 0;
    bool tellsMore = false; // than how the pixels lie: where the telescope looked, when, how long

    // One clip card alone does not count: the clips then fall back to 0 and 65535.
    bool isClipped() const { return clipCards == 2; }
    int lowClip() const { return isClipped() ? std::max(black, 0) : 0; }
    int highClip() const { return isClipped() ? std::min(white, 65535) : 65535; }
    // Counted in size_t, since 32000 x 32000 samples of 4 bytes make 4096000000, more than an int
    // holds. Floats have negative bits, hence the abs.
    size_t planeBytes() const { return size_t(width) * height * (std::abs(bits) / 8); }
};

// The limits start crossed over, so that the first ordinary sample replaces both. A plane of
// nothing but NaN leaves them crossed, and users must expect maximum below minimum.
struct Range {
    double minimum = 1e30, maximum = -1e30, median = 0;
};

} // namespace

// The value of a card with this keyword, or an empty text.
static std::string valueOf(std::string_view card, std::string_view keyword)
{
    if (card.substr(0, keyword.size()) != keyword)
        return {};
    // A longer keyword with the same beginning drops out here: asked for NAXIS, the card "NAXIS1
    // = 100" has '1' as its next character, not '='.
    const size_t equals = card.find_first_not_of(' ', keyword.size());
    if (equals == std::string_view::npos || card[equals] != '=')
        return {};
    const size_t value = card.find_first_not_of(' ', equals + 1);
    // The text runs to the end of the card, with any remark after the value. Callers look at the
    // first character or let strtod stop by itself.
    return value == std::string_view::npos ? std::string() : std::string(card.substr(value));
}

static int numberOf(const std::string &value)
{
    // Clamped while still a double, because converting a number outside int's range is undefined.
    // Text without a number gives 0, and a fraction is cut off.
    return int(std::clamp(std::strtod(value.c_str(), nullptr), -2147483648.0, 2147483647.0));
}

static bool isLayoutCard(std::string_view card)
{
    // Compared as beginnings. The trailing blanks make a name match as a whole, while NAXIS has
    // none and so covers NAXIS1 and its like too. The first entry stands for blank cards.
    static constexpr std::string_view names[] = { "        ", "SIMPLE  ", "BITPIX  ", "NAXIS", "EXTEND  ", "BZERO   ",
        "BSCALE  ", "DATAMIN ", "DATAMAX ", "CBLACK  ", "CWHITE  ", "COMMENT ", "HISTORY " };
    return std::any_of(std::begin(names), std::end(names),
        [card](std::string_view name) { return card.substr(0, name.size()) == name; });
}

// Many programs write comments on the format or on themselves.
static bool isNote(std::string_view card)
{
    static constexpr std::string_view automatic[]
        = { "FITS (Flexible Image", "and Astrophysics', volume 376", "HISTORY Created by", "HISTORY http" };
    // A note needs some text after the keyword and none of the automatic phrases anywhere in the
    // card.
    return (card.substr(0, 8) == "COMMENT " || card.substr(0, 8) == "HISTORY ")
        && card.find_first_not_of(' ', 8) != card.npos
        && std::none_of(std::begin(automatic), std::end(automatic),
            [card](std::string_view text) { return card.find(text) != card.npos; });
}

// Goes card by card until END and leaves the stream at the first sample. Values are checked as
// soon as their card is stored, so a bad one ends the reading at once. A file that runs out before
// END is a read error.
static int zovFitsReadHeader(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, FitsHeader *header)
{
    struct {
        std::string_view keyword;
        int FitsHeader::*field;
    } static constexpr fields[] = { { "BITPIX", &FitsHeader::bits }, { "NAXIS", &FitsHeader::axes },
        { "BZERO", &FitsHeader::zero }, { "CBLACK", &FitsHeader::black }, { "CWHITE", &FitsHeader::white },
        { "NAXIS1", &FitsHeader::width }, { "NAXIS2", &FitsHeader::height }, { "NAXIS3", &FitsHeader::depth } };
    char bytes[cardSize];
    while (zovRead(bytes, 1, sizeof bytes, stream) == sizeof bytes) {
        const std::string_view card(bytes, sizeof bytes);
        // The blank belongs to the test: a keyword that merely begins with END must not close the
        // header.
        if (card.substr(0, 4) == "END ") {
            const int64_t end = zovTell(stream);
            // Rounded up to a whole block: after 10 cards the position 800 becomes 2880, while
            // 2880 itself stays.
            return zovSeek(stream, (end + blockSize - 1) / blockSize * blockSize) ? ZOV_OK : ZOV_READ_ERROR;
        }
        header->tellsMore = header->tellsMore || !isLayoutCard(card);
        if (isNote(card))
            ctx->account.addMetadata();
        const std::string simple = valueOf(card, "SIMPLE");
        if (!simple.empty() && simple[0] != 'T' && simple[0] != 'F')
            return ZOV_NOT_THIS_FORMAT;
        for (const auto &field : fields) {
            const std::string value = valueOf(card, field.keyword);
            if (value.empty())
                continue;
            header->*field.field = numberOf(value);
            if (field.keyword == "CBLACK" || field.keyword == "CWHITE")
                ++header->clipCards;
            const int bits = header->bits;
            if (field.keyword == "BITPIX" && bits != 8 && bits != 16 && bits != 32 && bits != -32)
                return zovLoadRefuse(ctx, "FITS: Bad Bits Per Pixel !");
            if (field.keyword == "NAXIS" && header->axes == 0)
                return zovLoadRefuse(ctx, "FITS: Does not contain any image !");
            if (field.keyword == "NAXIS" && header->axes == 1)
                return zovLoadRefuse(ctx, "FITS: Bad z dimension !");
            if (field.keyword == "NAXIS" && (header->axes < 0 || header->axes > 999))
                return zovLoadRefuse(ctx, "FITS: Bad NAXIS value !");
        }
    }
    return ZOV_READ_ERROR;
}

// The samples are big-endian.
template <typename Use>
static void forEachSample(const FitsHeader &header, const uint8_t *data, size_t count, Use use)
{
    // Anything but 16 bits is taken as four bytes a sample, so 8-bit data must not come here; the
    // loader passes it on as raw lines before.
    for (size_t i = 0; i < count; ++i) {
        if (header.bits == 16) {
            // The cast brings back the sign: bytes 80 00 are -32768, and with a zero of 32768 the
            // value is 0.
            use(double(int16_t(data[2 * i] << 8 | data[2 * i + 1])) + header.zero);
            continue;
        }
        const uint32_t bits = uint32_t(data[4 * i]) << 24 | uint32_t(data[4 * i + 1]) << 16
            | uint32_t(data[4 * i + 2]) << 8 | data[4 * i + 3];
        float real;
        std::memcpy(&real, &bits, sizeof real);
        // The zero is added to whole numbers as double, where a sum beyond 32 bits cannot
        // overflow. Floats add it in their own precision.
        use(header.bits < 0 ? double(real + float(header.zero)) : double(int32_t(bits)) + header.zero);
    }
}

// One pass finds the limits, and a second one, made on request, counts a histogram for the median.
// NaN fails both comparisons and leaves the limits alone.
static Range zovFitsRangeAndMedian(const FitsHeader &header, const uint8_t *data, bool withMedian)
{
    Range range;
    const size_t count = size_t(header.width) * header.height;
    forEachSample(header, data, count, [&range](double value) {
        range.minimum = value < range.minimum ? value : range.minimum;
        range.maximum = value > range.maximum ? value : range.maximum;
    });
    // A flat plane has to stop here, or the scale below would divide by zero. Its median stays 0.
    if (!withMedian || range.maximum <= range.minimum)
        return range;
    std::vector<uint32_t> histogram(65536);
    const double scale = 65535 / (range.maximum - range.minimum), half = double(count) * 0.5;
    forEachSample(header, data, count, [&](double value) {
        // Keeps NaN out, which has no valid index.
        if (value >= range.minimum)
            ++histogram[uint16_t((value - range.minimum) * scale)];
    });
    double sum = 0;
    size_t taken = 0;
    // Ends one past the bin in which half of the samples is reached.
    while (taken < histogram.size() && sum < half)
        sum += histogram[taken++];
    const uint32_t last = taken ? histogram[taken - 1] : 0;
    // Interpolates inside that bin. With scale 1, minimum 0, half 50, 40 samples before bin 100
    // and 20 in it, taken is 101 and the median 100 + 10 / 20 = 100.5. An empty last bin is
    // possible when NaN samples keep the sum below half, and must not become a divisor.
    if (last)
        range.median = (double(taken) - 1 + (half - (sum - last)) / last) / scale + range.minimum;
    return range;
}

static float zovFitsMidtones(float balance, float x, float low, float high)
{
    // These two exits also make sure that high is above low when the division is reached.
    if (x <= low)
        return 0;
    if (x >= high)
        return 1;
    const float t = (x - low) / (high - low);
    // The curve keeps 0 and 1 and lifts t = balance to one half: 0.25 gives -0.1875 / -0.375 =
    // 0.5. A balance of 0.5 is a straight line.
    return (balance - 1) * t / ((2 * balance - 1) * t - balance);
}

// The level of each value above the low clip
static std::vector<uint8_t> zovFitsBuildDisplayTable(int mode, const FitsHeader &header, float median)
{
    // Clips that meet or cross would give a span of 0 or less, which the formulas divide by.
    const float span = std::max(float(header.highClip() - header.lowClip()), 1.0f);
    // A median of a tenth of the range gives a balance of 0.25; the value a quarter of the way
    // from the median to 65535 then gets half brightness.
    const float balance = mode == Midtones ? zovFitsMidtones(0.25f, median / 65535, 0, 1) : 0;
    const auto levelOf = [&](float i) -> float {
        switch (mode) {
        case Linear:
            return 255 / span * i;
        case Logarithm:
            // Starts at 10, where the logarithm is 0. With the full span, 1000 gives 4.605 *
            // 29.02, so level 134. The fabs keeps the factor positive for spans below 10.
            return i <= 9 ? 0 : std::log(i / 10) * std::fabs(255 / std::log(span * 0.1f));
        case SquareRoot:
            return 255 / std::sqrt(span) * std::sqrt(i);
        case Square:
            return i * i * (255 / (span * span));
        case Asinh:
            return 255 / std::asinh(span * 0.001f) * std::asinh(i / 1000);
        default:
            return i < median ? 0 : 255 * zovFitsMidtones(balance, i, median, 65535);
        }
    };
    std::vector<uint8_t> table(65536);
    for (size_t i = 0; i < table.size(); ++i) {
        const float level = levelOf(float(i));
        // Rounds and limits in one go. Values beyond the span end at 255, and a NaN, as the
        // logarithm yields at i = 10 with a span of 10, fails both comparisons and becomes 0.
        table[i] = uint8_t(level >= 254.5f ? 255 : level >= 0.5f ? int(level + 0.5f) : 0);
    }
    return table;
}

namespace {

// Turns samples into levels. Those of 16 bits have a table with all of them.
class Display {
public:
    // The first plane sets the range for all planes, so they keep their relation to each other.
    // Its samples are needed during construction only, but the header is kept by reference and
    // must outlive the object.
    Display(const FitsHeader &header, int mode, const uint8_t *firstPlane)
        : header(header)
        , lowClip(header.lowClip())
    {
        const Range range = zovFitsRangeAndMedian(header, firstPlane, mode == Midtones);
        // Without clips a picture may lie anywhere: counts beyond 16 bits, or a sky around zero.
        low = header.isClipped() ? std::max<double>(range.minimum, lowClip) : range.minimum;
        high = header.isClipped() ? std::min<double>(range.maximum, header.highClip()) : range.maximum;
        // Whole numbers of 32 bits get no table and are stretched evenly between low and high,
        // whatever the mode.
        if (mode > MinMax && mode <= Midtones && header.bits != 32)
            table = zovFitsBuildDisplayTable(mode, header, float(range.median));
        if (header.bits == 16) {
            levels.resize(65536);
            // Runs over the stored bit patterns, not the values, so that convert needs a lookup
            // and no arithmetic. It must come last, as levelOf uses low, high and the table.
            for (int raw = 0; raw < 65536; ++raw)
                levels[size_t(raw)] = levelOf(int16_t(raw) + double(header.zero));
        }
    }

    void convert(const uint8_t *samples, uint8_t *out) const
    {
        if (header.bits == 16) {
            for (int x = 0; x < header.width; ++x)
                out[x] = levels[size_t(samples[2 * x] << 8 | samples[2 * x + 1])];
            return;
        }
        forEachSample(header, samples, size_t(header.width), [&](double value) { *out++ = levelOf(value); });
    }

private:
    uint8_t levelOf(double value) const
    {
        if (!table.empty()) {
            // Limited to 0..65535 before the cast. Floats are rounded, so 99.6 gives 100; whole
            // numbers need no half.
            const int64_t index = value < 0.5 ? 0
                : value >= 65534.5            ? 65535
                                              : int64_t(value + (header.bits < 0 ? 0.5 : 0));
            // The table begins at the low clip: with a clip of 1000 the value 1500 uses entry 500.
            // As the clip is never negative, the index stays inside.
            return index < lowClip ? 0 : table[size_t(index - lowClip)];
        }
        // Written as a negation so that NaN gives 0 too.
        if (!(value >= low))
            return 0;
        // In a flat picture whatever reaches low becomes 255, and the division below is avoided.
        if (value > high || high <= low)
            return 255;
        return uint8_t((value - low) * 255 / (high - low));
    }

    const FitsHeader &header;
    const int lowClip;
    double low, high;
    std::vector<uint8_t> table, levels;
};

} // namespace

static int zovLoadFits(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    char mark[6];
    // The mark is the start of the first card, so the stream goes back for the header reader to
    // get that card whole.
    if (zovRead(mark, 1, sizeof mark, stream) != sizeof mark || std::string_view(mark, 6) != "SIMPLE"
        || !zovSeek(stream, 0))
        return ZOV_NOT_THIS_FORMAT;
    FitsHeader file;
    if (int status = zovFitsReadHeader(stream, ctx, &file))
        return status;
    // With two axes a stray NAXIS3 is ignored.
    const int depth = file.axes == 2 ? 1 : file.depth;
    if (file.width < 1 || file.width > longestSide || file.height < 1 || file.height > longestSide || depth < 1
        || depth > 4 || !file.bits)
        return ZOV_NOT_THIS_FORMAT;
    // A second or fourth plane is no transparency.
    const int planes = depth > 2 ? 3 : 1;
    ZOV_IMAGE_HEADER header = zovImageHeader(file.width, file.height, 8, "Flexible Image Transport System");
    header.planes = int16_t(planes);
    header.flags = planes > 1 ? ZOV_LINE_SEPARATE_PLANES : 0;
    header.origin = ZOV_ORIGIN_BOTTOM;
    if (file.bits != 8)
        zovReportFileDepth(&header, std::abs(file.bits), planes);
    // All planes have to be there, even a fourth that is not shown. A negative remainder becomes 0
    // before the unsigned comparison, where it would look huge.
    if (!ctx->infoOnly && uint64_t(std::max<int64_t>(zovBytesLeft(stream), 0)) < file.planeBytes() * size_t(depth))
        return ZOV_READ_ERROR;
    ctx->info.holds |= (depth > planes ? ZOV_HOLDS_CHANNELS : 0) | (file.tellsMore ? ZOV_HOLDS_DOCUMENT : 0);
    // Tables and further pictures follow in blocks of their own, so that the first picture alone tells little.
    if (zovBytesLeft(stream) >= int64_t(file.planeBytes()) * depth + blockSize) {
        ctx->info.holds |= ZOV_HOLDS_PICTURES;
        ctx->info.flags |= ZOV_INFO_PREVIEW_ONLY;
    }
    if (int status = zovLoadBegin(ctx, &header))
        return status;

    int status = ZOV_OK;
    // Bytes are shown as stored: mode, clips and zero do not touch them.
    if (file.bits == 8) {
        status = zovReadRawLines(stream, ctx, &header);
    } else {
        ZovBuffer data;
        if ((status = zovReadBlock(stream, file.planeBytes() * size_t(planes), &data)))
            return status;
        const Display display(file, ctx->params.fitsMode, data.data());
        const size_t rowBytes = file.planeBytes() / size_t(file.height);
        for (int plane = 0; plane < planes && !status; ++plane) {
            const uint8_t *rows = data.data() + file.planeBytes() * size_t(plane);
            const auto fill = [&](int y, uint8_t *line) { display.convert(rows + size_t(y) * rowBytes, line); };
            const auto fillOne = [&](int y, uint8_t *line) {
                fill(y, line);
                return ZOV_OK;
            };
            // The parallel way serves a single plane; several planes go one after another, each
            // with its number.
            status = planes == 1 ? zovFillLinesInParallel(ctx, file.width, fill) : zovFillLines(ctx, fillOne, plane);
        }
    }
    zovLoadEnd(ctx);
    return status;
}

static int zovSaveFits(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->sourceType != ZOV_GREY)
        return ZOV_TYPE_NOT_WRITABLE;
    if (!zovSidesAreUpTo(longestSide, ctx))
        return ZOV_BAD_ARGUMENT;
    ZOV_SAVE_HEADER header = zovSaveHeader(8);
    header.origin = ZOV_ORIGIN_BOTTOM;
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        std::string cards;
        const auto addCard = [&cards](const char *keyword, const std::string &value) {
            char card[cardSize + 1];
            // 8 + 2 + 20 + 50 characters make exactly one card of 80; the extra byte of the array
            // takes the final zero.
            std::snprintf(card, sizeof card, "%-8s= %20s%50s", keyword, value.c_str(), "");
            cards += card;
        };
        addCard("SIMPLE", "T");
        addCard("BITPIX", "8");
        addCard("NAXIS", "2");
        addCard("NAXIS1", std::to_string(ctx->width));
        addCard("NAXIS2", std::to_string(ctx->height));
        cards += "END";
        // Fills the block with blanks after END, which also completes the END card.
        cards.resize(blockSize, ' ');
        zovWriteString(stream, cards.c_str());
        const int status = zovWriteRawLines(stream, ctx, header);
        const int64_t size = int64_t(ctx->width) * ctx->height;
        // The data ends on a whole block too: 100 x 100 bytes leave 1360 over and get 1520 zeros.
        // The outer remainder turns a full block of padding into none.
        zovWriteZeros((blockSize - size % blockSize) % blockSize, stream);
        return status;
    });
}

static const ZOV_FORMAT rows[] = {
    { "fits", "Flexible Image Transport System", "fts,fits,fit", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadFits,
        zovSaveFits, zovGreySaveTypes },
};
static const ZovFormatFamily family(rows);
