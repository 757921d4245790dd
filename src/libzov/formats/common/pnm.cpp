// The Portable Image family: PBM, PGM and PPM, as text (P1-P3) and as bytes (P4-P6).
#include "libzov/core/zovcodec.h"

#include <algorithm>
#include <string>
#include <vector>

constexpr int maxSampleValue = 65535;

namespace {

struct PnmHeader {
    bool isText;
    bool isBinary;
    int64_t bytes() const
    {
        // Counts the packed forms only. Rows of bits are padded to whole bytes, so 10 pixels take
        // 2; an RGB pixel with a maximum above 255 takes 6.
        const int64_t line = isBinary ? (int64_t(width) + 7) / 8 : int64_t(width) * channels * (maxValue > 255 ? 2 : 1);
        return line * height;
    }

    int channels;
    int width;
    int height;
    int maxValue;
    std::string comment;
};

} // namespace

// The range from tab to carriage return takes in line feed, vertical tab and form feed. EOF is no
// blank, which is what ends the loop in nextSymbol at the end of the file.
static bool isBlank(int c)
{
    return c == ' ' || (c >= '\t' && c <= '\r');
}

// Takes the rest of the line with its end. Spaces before the text are dropped, and several
// comments are joined by line feeds. With a null `comment` the line stays empty, so the pointer is
// never used.
static void readCommentLine(FILE *file, std::string *comment)
{
    std::string line;
    for (int c; (c = getc_unlocked(file)) != EOF && c != '\n' && c != '\r';) {
        if (comment && (c != ' ' || !line.empty()))
            line += char(c);
    }
    if (!line.empty())
        *comment += comment->empty() ? line : '\n' + line;
}

static int nextSymbol(FILE *file, std::string *comment)
{
    for (;;) {
        const int c = getc_unlocked(file);
        if (c == '#')
            readCommentLine(file, comment);
        else if (!isBlank(c))
            return c;
    }
}

// -1 where none stands. Takes the one character behind it too.
static int readNumber(FILE *file, std::string *comment = nullptr)
{
    int c = nextSymbol(file, comment);
    if (c < '0' || c > '9')
        return -1;
    int64_t number = 0;
    // Held at INT32_MAX, so that a long row of digits cannot overflow. The character that ends the
    // loop is used up: behind the last number of a packed picture's header that is the one blank
    // before the samples, and the stream then stands at the first of them.
    for (; c >= '0' && c <= '9'; c = getc_unlocked(file))
        number = std::min<int64_t>(number * 10 + (c - '0'), INT32_MAX);
    if (c == '#')
        readCommentLine(file, comment);
    return int(number);
}

static int readHeader(FILE *file, PnmHeader *pnm)
{
    // '1' to '6' become 0 to 5. The remainder by 3 tells bits, grey and colour apart, and the
    // first three are the texts: P6 gives 5, so three channels and no text.
    const int letter = getc_unlocked(file), form = getc_unlocked(file) - '1', after = getc_unlocked(file);
    if (letter != 'P' || form < 0 || form > 5 || !(isBlank(after) || after == '#'))
        return ZOV_NOT_THIS_FORMAT;
    // Put back because a comment may begin right behind the digit, and readNumber has to see its
    // '#'.
    std::ungetc(after, file);
    pnm->isText = form < 3;
    pnm->isBinary = form % 3 == 0;
    pnm->channels = form % 3 == 2 ? 3 : 1;
    pnm->width = readNumber(file, &pnm->comment);
    pnm->height = readNumber(file, &pnm->comment);
    // Bitmaps have no maximum in their header; reading one would swallow the beginning of their
    // pixels.
    pnm->maxValue = pnm->isBinary ? 1 : readNumber(file, &pnm->comment);
    const bool valid = pnm->width > 0 && pnm->height > 0 && pnm->maxValue > 0 && pnm->maxValue <= maxSampleValue;
    return valid ? ZOV_OK : ZOV_NOT_THIS_FORMAT;
}

// Goes on to what may be the header of another picture.
static bool skipPicture(ZOV_STREAM *stream, const PnmHeader &pnm)
{
    // At least one byte must follow the samples, or there cannot be another picture.
    if (!pnm.isText && (zovBytesLeft(stream) <= pnm.bytes() || !zovSkip(stream, pnm.bytes())))
        return false;
    int c = 0;
    // Behind packed samples the next symbol must be the 'P' itself. In a text everything up to a
    // 'P' is passed over, the samples included.
    do
        c = nextSymbol(stream->file, nullptr);
    while (pnm.isText && c != 'P' && c != EOF);
    return c == 'P' && std::ungetc(c, stream->file) == c;
}

// Films and scans of several pages are pictures behind each other.
static int findPicture(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, PnmHeader *pnm)
{
    // The first picture stays the wanted one if the index lies behind the last.
    int64_t wanted = zovTell(stream);
    if (int status = readHeader(stream->file, pnm))
        return status;
    const bool countsAll = !(ctx->params.flags & ZOV_LOAD_REQUESTED_IMAGE_ONLY);
    // Texts go on with anything up to the next picture.
    const auto findEnd = [&] { return pnm->isText ? stream->size : zovTell(stream) + pnm->bytes(); };
    int64_t end = findEnd();
    ctx->imageCount = 1;
    while ((countsAll || ctx->imageCount <= ctx->imageIndex) && skipPicture(stream, *pnm)) {
        const int64_t start = zovTell(stream);
        *pnm = {};
        if (readHeader(stream->file, pnm))
            break;
        end = findEnd();
        // Before it is raised, the count is the index of the picture just found. For index 2 the
        // second picture compares 1 and the third 2, which sets `wanted`; the count is then 3, and
        // a load of only the requested image stops.
        if (ctx->imageCount++ == ctx->imageIndex)
            wanted = start;
    }
    // If not all pictures were counted, the end of the last is unknown, and the whole file is
    // accounted for.
    ctx->account.close(stream, countsAll ? end : stream->size);
    *pnm = {};
    // The search has left the stream elsewhere. Reading the wanted header again fills `pnm` and
    // leaves the stream at its samples; the reset before keeps comments of other pictures from
    // being added to.
    zovSeek(stream, wanted);
    return readHeader(stream->file, pnm);
}

static std::vector<uint8_t> levelsUpTo(int maxValue)
{
    std::vector<uint8_t> levels(maxValue + 1);
    // Scales with rounding: of at most 15, 7 becomes (7 * 255 + 7) / 15 = 119. For the full 16
    // bits the high byte is taken instead.
    for (int value = 0; value <= maxValue; ++value)
        levels[value] = maxValue == maxSampleValue ? value >> 8 : (value * 255 + maxValue / 2) / maxValue;
    return levels;
}

// -1 where the data end or are no sample.
static int readSample(FILE *file, const PnmHeader &pnm)
{
    // Digits of a text bitmap need no blanks between them: "0110" is four samples, where
    // readNumber would see one number. Packed bitmaps do not come here, as zovReadPnm takes them
    // as raw lines.
    if (pnm.isBinary) {
        const int c = nextSymbol(file, nullptr);
        return c == '0' || c == '1' ? c - '0' : -1;
    }
    if (pnm.isText)
        return readNumber(file);
    // The high byte comes first: 1 and 2 make 258.
    const int high = pnm.maxValue > 255 ? getc_unlocked(file) : 0;
    const int low = getc_unlocked(file);
    return low == EOF ? -1 : high * 256 + low;
}

static int readSamples(FILE *file, ZOV_LOAD_CONTEXT *ctx, const PnmHeader &pnm)
{
    const std::vector<uint8_t> levels = levelsUpTo(pnm.maxValue);
    for (int y = 0; y < pnm.height; ++y) {
        for (int i = 0; i < pnm.width * pnm.channels; ++i) {
            const int sample = readSample(file, pnm);
            // The end of the file means that samples are missing, anything else a character that
            // is no sample.
            if (sample < 0)
                return std::feof(file) ? ZOV_READ_ERROR : ZOV_CORRUPT;
            // Samples above the maximum count as the maximum, which keeps the index inside the
            // table.
            ctx->lineBuffer[i] = levels[std::min(sample, pnm.maxValue)];
        }
        if (int status = zovLoadPutLines(ctx, 0, y, 1))
            return status;
    }
    return ZOV_OK;
}

static int zovReadPnm(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    PnmHeader pnm = {};
    if (int status = findPicture(stream, ctx, &pnm))
        return status;
    zovAddComment(ctx, pnm.comment.c_str());

    ZOV_IMAGE_HEADER header;
    zovInitImageHeader(&header);
    header.width = pnm.width;
    header.height = pnm.height;
    header.bitCount = pnm.isBinary ? 1 : 8 * pnm.channels;
    // readSamples stores one byte for each sample, in a text bitmap too.
    header.flags = pnm.isText ? ZOV_LINE_BYTE_PER_PIXEL : 0;
    // The lines are reduced to 8 bits a sample, so the file's own depth is reported separately.
    if (pnm.maxValue > 255) {
        header.fileWidth = pnm.width;
        header.fileHeight = pnm.height;
        header.fileBitsPerSample = 16;
        header.fileSamples = pnm.channels;
    }
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // Packed bits and bytes with a maximum of 255 need no scaling and go in as they lie in the
    // file. All others pass through the table of levels.
    const bool isRaw = !pnm.isText && (pnm.isBinary || pnm.maxValue == 255);
    const int status = isRaw ? zovReadRawLines(stream, ctx, &header) : readSamples(stream->file, ctx, pnm);
    // In a PBM file 1 is black.
    zovLoadEnd(ctx, pnm.isBinary ? ZOV_PALETTE_INVERTED : 0);
    return status;
}

static bool writeTextLine(ZOV_STREAM *stream, const uint8_t *samples, int count)
{
    std::string text;
    // Every number is followed by a blank, the last one too: 0, 128 and 255 become "0 128 255 "
    // and a line feed.
    for (int i = 0; i < count; ++i)
        text.append(std::to_string(samples[i])).push_back(' ');
    text.push_back('\n');
    return zovWrite(text.data(), text.size(), stream);
}

static int zovWritePnm(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    // Refused before the file is opened, so none is created for it.
    if (ctx->sourceType == ZOV_COLORS)
        return ZOV_TYPE_NOT_WRITABLE;
    const ZovStreamPtr out(zovOpenStream(source, ZOV_STREAM_WRITE));
    if (!out)
        return ZOV_CANNOT_CREATE;

    const bool isText = ctx->params.pnmAscii, isBinary = ctx->sourceType == ZOV_BINARY;
    const int form = isBinary ? 1 : ctx->sourceType == ZOV_GREY ? 2 : 3;
    ZOV_SAVE_HEADER header;
    zovInitSaveHeader(&header);
    header.bitCount = isBinary ? 1 : form == 2 ? 8 : 24;
    // Has the lines delivered with 1 for black, as PBM wants them. Texts need a byte per pixel,
    // because writeTextLine prints one number for each byte.
    if (isBinary)
        header.flags = ZOV_LINE_WHITE_IS_ZERO | (isText ? ZOV_LINE_BYTE_PER_PIXEL : 0);
    if (int status = zovSaveBegin(ctx, &header))
        return status;

    // The packed forms lie 3 above their texts, so a grey picture of 640 x 480 begins with P5,
    // "640 480" and 255. Bitmaps go without the maximum.
    zovPrintf(out.get(), "P%d\n%d %d\n%s", isText ? form : form + 3, ctx->width, ctx->height, isBinary ? "" : "255\n");
    const auto writeLine = [&](const uint8_t *line) {
        return isText ? writeTextLine(out.get(), line, header.bytesPerPlane)
                      : zovWrite(line, header.bytesPerPlane, out.get());
    };
    for (int y = 0; y < ctx->height; ++y) {
        if (int status = zovSaveGetLines(ctx, y, 1))
            return status;
        if (!writeLine(header.lineBuffer))
            return ZOV_WRITE_ERROR;
    }
    zovSaveEnd(ctx);
    return ZOV_OK;
}

static void pbmSaveTypes(ZOV_SAVE_TYPE *types)
{
    types[0].type = ZOV_BINARY;
    types[0].extension = "pbm";
}

static void pgmSaveTypes(ZOV_SAVE_TYPE *types)
{
    types[0].type = ZOV_GREY;
    types[0].extension = "pgm";
}

static void ppmSaveTypes(ZOV_SAVE_TYPE *types)
{
    types[0].type = ZOV_ANY_3_BYTES;
    types[0].extension = "ppm";
}

// The rows share one reader and one writer. Reading goes by the digit behind the 'P', so a file
// named .pbm that holds P6 is still read in colour; the rows differ in what they offer for saving.
static const ZOV_FORMAT rows[] = {
    { "pnm", "Portable Image", "pnm,rpnm", ZOV_FORMAT_PROBED | ZOV_FORMAT_ACCOUNTS, zovReadPnm, zovWritePnm,
        zovPnmSaveTypes },
    { "pbm", "Portable Bitmap", "pbm,rpbm", ZOV_FORMAT_ACCOUNTS, zovReadPnm, zovWritePnm, pbmSaveTypes },
    { "pgm", "Portable Greyscale", "pgm,rpgm", ZOV_FORMAT_ACCOUNTS, zovReadPnm, zovWritePnm, pgmSaveTypes },
    { "ppm", "Portable Pixmap", "ppm,rppm", ZOV_FORMAT_ACCOUNTS, zovReadPnm, zovWritePnm, ppmSaveTypes },
};
static const ZovFormatFamily family(rows);
