// ImageMagick's own format: "key=value" pairs up to a colon, then profiles, palette and pixels.
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>
#include <zlib.h>

namespace {

// Loads and writes pictures whose text header is kept as a list of pairs and asked by key. Loading
// runs in stream order: find the wanted picture, parse the pairs up to the colon, take the
// profiles, then read palette and pixels from memory. Each step leaves the stream where the next
// one starts, so none can be left out or moved. Samples of any depth are reduced to 8 bits on the
// way, and the layout tells how many of them make a pixel. The writer produces an uncompressed
// 8-bit form that the loader can read.
struct MiffHeader {
    // Searches from the back, so the last of several equal keys wins. A missing key gives an empty
    // string, the same as an empty value.
    std::string text(const char *key) const
    {
        const auto pair = std::find_if(
            pairs.rbegin(), pairs.rend(), [key](const auto &pair) { return zovStrICmp(pair.first.c_str(), key) == 0; });
        return pair == pairs.rend() ? std::string() : pair->second;
    }
    bool is(const char *key, const char *value) const { return zovStrICmp(text(key).c_str(), value) == 0; }
    int number(const char *key) const
    {
        // Ten characters keep atol within a 64-bit long; the clamp then turns 9999999999 into
        // INT32_MAX and a missing or negative number into 0.
        return int(std::clamp(std::atol(text(key).substr(0, 10).c_str()), 0L, long(INT32_MAX)));
    }

    // Kept in file order, because readProfiles relies on it to match names with data.
    std::vector<std::pair<std::string, std::string>> pairs;
};

// The pixels, once they are freed of their compression.
struct MiffSamples {
    // Takes one sample from the reader and gives its 8-bit level, or 0 when the data has run out.
    uint8_t level()
    {
        if (isFloat && size == 4) {
            const uint32_t bits = in.u32();
            float value;
            std::memcpy(&value, &bits, sizeof value);
            // The comparison also sends NaN to 0. A value of 0.5 becomes 127.5 and is rounded to
            // 128.
            return value > 0 ? uint8_t(std::lround(std::min(value, 1.0f) * 255)) : 0;
        }
        const uint8_t *sample = in.take(size);
        // Only the most significant byte is kept: 0x1234 gives 0x12 in either byte order.
        return sample ? sample[in.isBigEndian() ? 0 : size - 1] : 0;
    }
    // Unlike a level, an index needs all its bytes, so it is not reduced.
    uint32_t index() { return size == 1 ? in.u8() : size == 2 ? in.u16() : in.u32(); }

    ByteReader in;
    int size;
    bool isFloat;
};

struct MiffLayout {
    // A palette entry is 3 bytes whatever the colour space says. This counts the bytes of a
    // finished pixel, not those of the index in the file.
    int channels() const { return (palette.empty() ? colorChannels : 3) + hasAlpha; }

    int colorChannels;
    bool hasAlpha, runLengths;
    std::vector<uint8_t> palette;
};

} // namespace

// The ending character is consumed but not returned. strchr also finds the terminator of its
// string, so a zero byte ends the text too, and an empty list of ends reads up to a zero byte or
// the end of the file.
static std::string readUntil(FILE *file, const char *ends)
{
    std::string text;
    for (int c; (c = getc_unlocked(file)) != EOF && !std::strchr(ends, c);)
        text += char(c);
    return text;
}

constexpr std::string_view mark = "id=ImageMagick";

// Films are pictures behind each other, and only their decoder would know how long they are.
static int findPicture(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    char start[256];
    // The mark may stand behind a comment in braces, so it is searched for and not expected at
    // offset 0.
    const size_t first = std::string_view(start, zovRead(start, 1, sizeof start, stream)).find(mark);
    if (first == std::string_view::npos)
        return ZOV_NOT_THIS_FORMAT;
    zovSeek(stream, 0);
    // For the first picture alone the file need not be read whole and searched; the count is then
    // left as it was.
    if (!ctx->imageIndex && (ctx->params.flags & ZOV_LOAD_REQUESTED_IMAGE_ONLY))
        return ZOV_OK;
    ZovBuffer file;
    if (int status = zovReadRest(stream, &file))
        return status;
    const std::string_view bytes(reinterpret_cast<const char *>(file.data()), file.size());
    size_t wanted = 0;
    ctx->imageCount = 0;
    for (size_t at = first; at != bytes.npos; at = bytes.find(mark, at + mark.size())) {
        // The comparison uses the count before it grows, so index 1 picks the second mark. The
        // first picture keeps offset 0 to include what precedes its mark, and an index beyond the
        // last falls back to it.
        if (ctx->imageCount++ == ctx->imageIndex && at != first)
            wanted = at;
    }
    zovSeek(stream, int64_t(wanted));
    return ZOV_OK;
}

static int readHeader(ZOV_STREAM *stream, MiffHeader *miff)
{
    FILE *file = stream->file;
    for (int c; (c = getc_unlocked(file)) != ':';) {
        if (c == EOF)
            return ZOV_READ_ERROR;
        // A comment is skipped whole, so that a colon inside it doesn't end the header.
        if (c == '{')
            readUntil(file, "}");
        if (!std::isalnum(c))
            continue;
        // The first letter has already been taken from the stream and must be put back in front.
        const std::string key = char(c) + readUntil(file, "=");
        c = getc_unlocked(file);
        // The character behind the equals sign chooses the end of the value: a brace, a quote or
        // white space. Braced and quoted values may therefore hold blanks and colons, and white
        // space right there means an empty value.
        miff->pairs.emplace_back(key,
            c == '{'              ? readUntil(file, "}")
                : c == '"'        ? readUntil(file, "\"")
                : std::isspace(c) ? ""
                                  : char(c) + readUntil(file, " \t\r\n\f"));
    }
    // One more byte follows the colon; the binary data starts behind it.
    getc_unlocked(file);
    return ZOV_OK;
}

static int readProfiles(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const MiffHeader &miff)
{
    // A montage has a text of its own before the profiles, closed by a zero byte.
    if (!miff.text("montage").empty())
        readUntil(stream->file, "");
    // Profiles lie in the order of their keys. Unknown ones must be read as well, or the stream
    // would not arrive at the pixels.
    for (const auto &[key, value] : miff.pairs) {
        // "profile=icc" with its size in front of the data, or the older "profile-icc=SIZE".
        const bool sizeInHeader = key.rfind("profile-", 0) == 0 || key.rfind("profile:", 0) == 0;
        // Titles and such. The numbers' names begin with small letters.
        if ((std::isupper(uint8_t(key[0])) && !zovIsAutomaticText(key)) || key == "caption" || key == "label")
            ctx->account.addMetadata();
        if (key != "profile" && !sizeInHeader)
            continue;
        ZovBuffer profile;
        if (int status
            = zovReadBlock(stream, sizeInHeader ? uint32_t(miff.number(key.c_str())) : zovReadLongBE(stream), &profile))
            return status;
        // Both prefixes are 8 characters long, so "profile-icc" leaves "icc".
        if ((sizeInHeader ? key.substr(8) : value) == "icc")
            zovAddMetadataBlock(ctx, ZOV_BLOCK_ICC, profile.data(), profile.size());
        else
            ctx->account.addUnknown(int64_t(profile.size()));
    }
    return ZOV_OK;
}

// One zlib stream, in pieces that each have their size in front.
static std::vector<uint8_t> inflatePieces(ByteReader in, size_t wanted)
{
    // Deflate can't expand its input more than about 1032 times, so a header with huge sides
    // doesn't reserve more than the data could fill. zlib counts the output in 32 bits, hence the
    // third limit.
    std::vector<uint8_t> bytes(std::min({ wanted, in.left() * 1032, size_t(UINT32_MAX) }));
    z_stream inflater = {};
    inflater.next_out = bytes.data();
    inflater.avail_out = uInt(bytes.size());
    for (int result = inflateInit(&inflater); result == Z_OK && inflater.avail_out && !in.atEnd();) {
        const ByteReader piece = in.sub(in.be32());
        inflater.next_in = const_cast<uint8_t *>(piece.current());
        inflater.avail_in = uInt(piece.size());
        // An empty piece is passed over, because inflate without input would report Z_BUF_ERROR
        // and end the loop early.
        result = piece.size() ? inflate(&inflater, Z_SYNC_FLUSH) : Z_OK;
    }
    // Cut to what was really produced, so that readLines notices when a damaged stream gave too
    // little.
    bytes.resize(inflater.total_out);
    inflateEnd(&inflater);
    return bytes;
}

static void readPixel(MiffSamples *samples, const MiffLayout &layout, uint8_t *pixel)
{
    if (layout.palette.empty()) {
        // generate_n returns the position behind the colours, where the opacity goes.
        pixel = std::generate_n(pixel, layout.colorChannels, [samples] { return samples->level(); });
    } else {
        const size_t index = samples->index();
        // An index beyond the palette shows entry 0, which exists because the palette isn't empty
        // here.
        pixel = std::copy_n(&layout.palette[index < layout.palette.size() / 3 ? 3 * index : 0], 3, pixel);
    }
    // Runs keep the transparency, plain pixels the opacity.
    if (layout.hasAlpha)
        *pixel = layout.runLengths ? 255 - samples->level() : samples->level();
}

static int readLines(
    ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const MiffHeader &miff, MiffLayout layout, int sampleSize)
{
    ZovBuffer rest;
    if (int status = zovReadRest(stream, &rest))
        return status;
    MiffSamples samples
        = { ByteReader(rest.data(), rest.size()), sampleSize, miff.is("quantum:format", "floating-point") };
    // The palette is read high byte first whatever the header says about byte order, and it lies
    // uncompressed in front of the pixels. Both settings must therefore wait until it is filled.
    samples.in.setBigEndian(true);
    std::generate(layout.palette.begin(), layout.palette.end(), [&] { return samples.level(); });
    std::vector<uint8_t> inflated;
    if (miff.is("compression", "Zip")) {
        // The first factor is a size_t, so the whole product is computed in that type and not in
        // int.
        inflated = inflatePieces(
            samples.in, size_t(ctx->header.width) * ctx->header.height * layout.channels() * sampleSize);
        // The reader points into the inflated bytes, so their vector is declared outside this
        // block and outlives it.
        samples.in = ByteReader(inflated.data(), inflated.size());
    }
    // Set after the reader may have been replaced, since the order belongs to the reader.
    samples.in.setBigEndian(layout.runLengths || !miff.is("endian", "LSB"));

    // Room for the largest case, CMYK with opacity.
    uint8_t pixel[5];
    // Lives outside the line function, so a run can go on in the next line.
    int repeats = 0;
    return zovFillLines(ctx, [&](int, uint8_t *line) {
        for (int x = 0; x < ctx->header.width; ++x) {
            // The byte behind a pixel counts its further copies. A 2 draws the pixel three times:
            // once when read, then while the counter goes from 2 to 1 and from 1 to 0. Without
            // runs it stays 0 and each pixel is read.
            if (repeats-- == 0) {
                readPixel(&samples, layout, pixel);
                repeats = layout.runLengths ? samples.in.u8() : 0;
            }
            // The opacity of a CMYK pixel is read to keep the position but not copied, as
            // components stops at 4.
            line = std::copy_n(pixel, ctx->header.components, line);
        }
        return samples.in.ok() ? ZOV_OK : ZOV_READ_ERROR;
    });
}

static int loadMiff(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    MiffHeader miff;
    if (int status = findPicture(stream, ctx))
        return status;
    if (int status = readHeader(stream, &miff))
        return status;
    if (int status = readProfiles(stream, ctx, miff))
        return status;
    zovAddComment(ctx, miff.text("comment").c_str());

    const bool isCmyk = miff.is("colorspace", "CMYK"),
               isGrey = miff.is("colorspace", "Gray") || miff.is("colorspace", "LinearGray");
    const bool zipped = miff.is("compression", "Zip");
    // A missing depth is 0 and ends up as one-byte samples. Without a PseudoClass the palette
    // stays empty, which makes readPixel take levels instead of indices.
    const int depth = miff.number("depth"), colors = miff.is("class", "PseudoClass") ? miff.number("colors") : 0;
    MiffLayout layout = { isCmyk ? 4
            : isGrey             ? 1
                                 : 3,
        miff.is("matte", "True") || miff.is("alpha-trait", "Blend"),
        miff.is("compression", "RLE") || miff.is("compression", "RunlengthEncoded"), {} };
    const bool plain
        = miff.text("compression").empty() || miff.is("compression", "None") || miff.is("compression", "Undefined");
    // Palette entries have three levels, so a palette can't be combined with CMYK. The limit on
    // colours also keeps 3 * colors small.
    if (depth > 32 || colors > 65536 || (colors && isCmyk) || !(plain || zipped || layout.runLengths))
        return zovLoadRefuse(ctx, "Unknown depth or compression");
    // Only sized here. readLines fills it, once the profiles are out of the way.
    layout.palette.resize(3 * colors);

    ZOV_IMAGE_HEADER header = zovImageHeader(miff.number("columns"), miff.number("rows"), 8);
    header.components = int16_t(std::min(layout.channels(), 4));
    header.compression = zipped ? ZOV_COMPRESSION_ZIP : plain ? ZOV_COMPRESSION_NONE : ZOV_COMPRESSION_RLE;
    if (isCmyk) {
        header.flags = ZOV_LINE_CMYK;
        header.colorModel = ZOV_MODEL_CMYK;
    }
    if (depth > 8)
        zovReportFileDepth(&header, depth, header.components);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // Samples take 1, 2 or 4 bytes: depth 12 is stored in 2, depth 24 in 4.
    const int status = readLines(stream, ctx, miff, std::move(layout), depth > 16 ? 4 : depth > 8 ? 2 : 1);
    zovLoadEnd(ctx);
    return status;
}

static int zovWriteMiff(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    const bool trueColor = ctx->sourceType == ZOV_TRUE_COLOR;
    ZOV_SAVE_HEADER header
        = trueColor ? zovSaveHeader(ctx->bitsPerPixel) : zovIndexedSaveHeader(8, ZOV_LINE_BYTE_PER_PIXEL);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        // The text in braces is skipped as a comment by readHeader. No depth or compression is
        // named, which the loader takes as plain bytes.
        zovWriteString(stream, "{\n  Created with Lumora\n}\nid=ImageMagick\n");
        if (trueColor)
            zovWriteString(stream, ctx->bitsPerPixel == 32 ? "class=DirectClass\nmatte=True\n" : "class=DirectClass\n");
        else
            zovPrintf(stream, "class=PseudoClass colors=%d\n", ctx->colorsUsed);
        // The line break behind the colon is the one byte that readHeader skips.
        zovPrintf(stream, "columns=%d rows=%d\n\n:\n", ctx->width, ctx->height);
        // Three bytes for each used colour, the number given as "colors" above; the pixels follow
        // directly.
        if (!trueColor)
            zovWrite(header.palette, 3 * size_t(ctx->colorsUsed), stream);
        return zovWriteRawLines(stream, ctx, header);
    });
}

static const ZOV_FORMAT rows[] = {
    { "miff", "Image Magick file", "mif,miff", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, loadMiff, zovWriteMiff },
};
static const ZovFormatFamily family(rows);
