// Pictures from planets and stars, behind labels of keywords and values.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <string>
#include <vector>

namespace {

// Loads 8-bit pictures that stand behind labels of text. Each loader checks the mark, collects
// sides and offsets from pairs of keyword and value, refuses what it cannot show, then seeks to
// the pixels. Two of the formats read their items character by character from the stream's FILE
// and share loadGreyLines; the third reads whole lines, keeps track of nested objects and fetches
// a palette after the pixels. An Item holds the current pair and is overwritten by the next one.
struct Item {
    std::string keyword, value;

    // Reads the leading digits and ignores the rest, so "3201 <BYTES>" gives 3201. Text without
    // digits, such as a quoted name, gives 0; negative numbers become -1, and large ones stop at
    // the largest int.
    int number() const { return int(std::clamp(std::strtol(value.c_str(), nullptr, 10), -1L, 0x7FFFFFFFL)); }
};

} // namespace

// Limits keywords and values, so that binary data without a separator cannot make them grow
// through the whole file.
constexpr size_t longestText = 128;

static bool isPrintable(int c)
{
    // A blank does not count, which is what ends an unquoted value. EOF is negative and fails as
    // well.
    return c > ' ' && c < 127;
}

// The whole protocol for 8-bit lines with bytes of no interest around them.
static int loadGreyLines(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header, int before, int after)
{
    if (int status = zovLoadBegin(ctx, header))
        return status;
    // The stream must already stand at the first line. The line-by-line way is needed only where
    // bytes have to be skipped; its read status is kept until the bytes after the line are passed,
    // so they cannot hide a failure.
    const int status = before || after ? zovFillLines(ctx,
                           [&](int, uint8_t *line) {
                               zovSkip(stream, before);
                               const int read = zovReadExactly(stream, line, size_t(header->width));
                               zovSkip(stream, after);
                               return read;
                           })
                                       : zovReadRawLines(stream, ctx, header);
    zovLoadEnd(ctx);
    return status;
}

// End means that the label stopped in an orderly way, Broken that the file ran out or holds bytes
// that cannot belong to a label.
enum class LabelItem { Found, End, Broken };

static LabelItem readVicarItem(FILE *file, Item *item)
{
    *item = {};
    int c = getc_unlocked(file);
    while (c == ' ')
        c = getc_unlocked(file);
    for (; c != '=' && item->keyword.size() < longestText; c = getc_unlocked(file)) {
        if (c == EOF || c >= 128)
            return LabelItem::Broken;
        // A control character or blank where a keyword should go on marks the end, as with zeros
        // that fill up the label.
        if (!isPrintable(c))
            return LabelItem::End;
        item->keyword += char(c);
    }
    c = getc_unlocked(file);
    // The quotes stay part of the value, so FORMAT='BYTE' yields 'BYTE' with both of them, and the
    // loader compares it that way.
    const bool isQuoted = c == '\'';
    for (; c != EOF && item->value.size() < longestText; c = getc_unlocked(file)) {
        if (!isQuoted && !isPrintable(c))
            return LabelItem::Found;
        item->value += char(c);
        // The opening quote is stored first and has size 1, so it does not close the value itself.
        if (isQuoted && c == '\'' && item->value.size() > 1)
            return LabelItem::Found;
    }
    return c == EOF ? LabelItem::Broken : LabelItem::Found;
}

static int zovLoadVicar(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    Item item;
    if (!zovHasBytesAt(stream, 0, "LBLSIZE") || !zovSeek(stream, 0)
        || readVicarItem(stream->file, &item) != LabelItem::Found)
        return ZOV_NOT_THIS_FORMAT;
    // The first item is the label's own length, which is also the offset of the pixels.
    const int labelSize = item.number();
    int width = 0, height = 0, prefix = 0, bands = 1;
    bool isByBand = true;
    for (;;) {
        const LabelItem found = readVicarItem(stream->file, &item);
        if (found == LabelItem::Broken)
            return ZOV_READ_ERROR;
        // An item that ends beyond the label was read from pixels that happen to look like text,
        // and is dropped.
        if (found == LabelItem::End || zovTell(stream) > labelSize)
            break;
        if (item.keyword == "NS" || item.keyword == "RECORD_BYTES")
            width = item.number();
        if (item.keyword == "NL" || item.keyword == "LINES")
            height = item.number();
        if (item.keyword == "NBB")
            prefix = std::max(item.number(), 0);
        if (item.keyword == "NB")
            bands = item.number();
        if (item.keyword == "ORG")
            isByBand = item.value == "'BSQ'";
        if (item.keyword == "FORMAT" && item.value != "'BYTE'")
            return zovLoadRefuse(ctx, "VICAR : Bad data type !");
    }
    if (width <= 0 || height <= 0)
        return ZOV_NOT_THIS_FORMAT;
    if (bands > 1 && !isByBand)
        return zovLoadRefuse(ctx, "VICAR : Interleaved bands !");
    // Further bands are noted, but the header describes one plane, so the first band alone is
    // shown.
    ctx->info.holds |= bands > 1 ? ZOV_HOLDS_CHANNELS : 0;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "Video Image Communication And Retrieval");
    zovSeek(stream, labelSize);
    return loadGreyLines(stream, ctx, &header, prefix, 0);
}

// False where the label is cut.
static bool readPdsItem(FILE *file, Item *item)
{
    *item = {};
    int c = getc_unlocked(file);
    while (c != EOF && !isPrintable(c))
        c = getc_unlocked(file);
    for (; isPrintable(c) && c != '=' && item->keyword.size() < longestText; c = getc_unlocked(file))
        item->keyword += char(c);
    // The value may stand on the next line.
    while (c != EOF && (c == '=' || !isPrintable(c)))
        c = getc_unlocked(file);
    // The value keeps its blanks and runs to the end of the line. After the closing keyword this
    // may swallow some of the pixels, which does no harm because the loader seeks before it reads
    // them.
    for (; c != EOF && c != '\r' && c != '\n' && item->value.size() < longestText; c = getc_unlocked(file))
        item->value += char(c);
    // A last keyword without a line end still counts.
    return c != EOF || !item->keyword.empty();
}

static int zovLoadPds(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // In the compressed kind the mark stands two bytes later, so it is told apart before the plain
    // test.
    if (zovHasBytesAt(stream, 2, "NJPL1I00PDS") || zovHasBytesAt(stream, 2, "CCSD3Z"))
        return zovLoadRefuse(ctx, "PDS: Can't load compressed files!");
    if (!zovHasBytesAt(stream, 0, "NJPL1I00PDS") && !zovHasBytesAt(stream, 0, "CCSD3Z")
        && !zovHasBytesAt(stream, 0, "PDS_VERSION_ID"))
        return ZOV_NOT_THIS_FORMAT;
    Item item;
    zovSeek(stream, 0);
    if (!readPdsItem(stream->file, &item)
        || (item.value.find("SFDU_LABEL") == std::string::npos && item.value.find("PDS3") == std::string::npos))
        return ZOV_NOT_THIS_FORMAT;
    // What the label leaves out counts as one band of 8 bits without extra bytes around the lines.
    int width = 0, height = 0, prefix = 0, suffix = 0, recordBytes = 0, labelRecords = 0, bits = 8, bands = 1;
    bool isByBand = true, isPacked = false;
    Item pointer;
    const struct {
        std::string_view keyword;
        int *target;
    } numbers[] = { { "IMAGE_LINES", &height }, { "LINES", &height }, { "LINE_SAMPLES", &width },
        { "LINE_PREFIX_BYTES", &prefix }, { "LINE_SUFFIX_BYTES", &suffix }, { "RECORD_BYTES", &recordBytes },
        { "LABEL_RECORDS", &labelRecords }, { "SAMPLE_BITS", &bits }, { "BANDS", &bands } };
    // A keyword that merely begins with END closes the loop, END_OBJECT included, so the numbers
    // come from the items before the first such line.
    do {
        if (!readPdsItem(stream->file, &item))
            return ZOV_READ_ERROR;
        for (const auto &number : numbers) {
            if (item.keyword == number.keyword)
                *number.target = std::max(item.number(), 0);
        }
        // Kept whole for later, because the record length that its number may depend on can come
        // after it.
        if (item.keyword == "^IMAGE")
            pointer = item;
        if (item.keyword == "BAND_STORAGE_TYPE")
            isByBand = item.value.find("SEQUENTIAL") != std::string::npos;
        isPacked = isPacked || (item.keyword == "ENCODING_TYPE" && item.value.find("N/A") == std::string::npos);
    } while (item.keyword.compare(0, 3, "END") != 0);
    if (width <= 0 || height <= 0)
        return ZOV_NOT_THIS_FORMAT;
    if (bits != 8)
        return zovLoadRefuse(ctx, "PDS: Unsupported bits per sample !");
    if (isPacked)
        return zovLoadRefuse(ctx, "PDS: Can't load compressed files!");
    if (bands > 1 && !isByBand)
        return zovLoadRefuse(ctx, "PDS: Interleaved bands !");
    ctx->info.holds |= bands > 1 ? ZOV_HOLDS_CHANNELS : 0;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "Planetary Data System");
    // A place in this file counts records or bytes from 1; a name stands for another file.
    const int64_t unit = pointer.value.find("<BYTES>") == std::string::npos ? recordBytes : 1;
    // With records of 800 bytes, a pointer of 5 gives 800 * 4 = 3200. A missing pointer or a name
    // has the number 0 and gives a negative place, so that the end of the label wins below.
    const int64_t pointed = unit * (int64_t(pointer.number()) - 1), labelEnd = int64_t(recordBytes) * labelRecords;
    zovSeek(stream, std::max(pointed, labelEnd));
    return loadGreyLines(stream, ctx, &header, prefix, suffix);
}

namespace {

struct ArnLabel {
    int recordBytes = 0, records = 0, width = 0, height = 0, bits = 0;
    bool isValid = false;
};

} // namespace

static ArnLabel readArnLabel(ZOV_STREAM *stream)
{
    ArnLabel label;
    char line[256];
    int level = 0;
    bool inImage = false;
    while (zovReadLine(line, sizeof line, stream)) {
        const std::string_view text(line);
        // A search that finds nothing returns npos, and substr throws for a start beyond the text.
        // The min turns it into the end of the line, so blank lines give an empty keyword.
        const size_t start = std::min(text.find_first_not_of(" \t"), text.size());
        const size_t end = std::min(text.find_first_of(" \t=\r\n", start), text.size());
        const std::string_view keyword = text.substr(start, end - start);
        // The line end is still attached, and text may follow, so values are compared by their
        // beginnings only.
        const std::string value(text.substr(std::min(text.find_first_not_of(" \t=", end), text.size())));
        const int number = Item{ {}, value }.number();
        if (keyword == "SIMPLE")
            label.isValid = value.compare(0, 18, "T  / ARN PROVISION") == 0;
        if (keyword == "RECORD_BYTES")
            label.recordBytes = number;
        if (keyword == "LABEL_RECORDS")
            label.records = number;
        if (keyword == "OBJECT") {
            ++level;
            // Stays set through END_OBJECT until END, so that sides are taken from the image and
            // not from objects before it.
            inImage = inImage || value.compare(0, 5, "IMAGE") == 0;
        }
        if (inImage && keyword == "LINES")
            label.height = number;
        if (inImage && keyword == "LINE_SAMPLES")
            label.width = number;
        if (inImage && keyword == "SAMPLE_BITS")
            label.bits = number;
        if (keyword == "END_OBJECT")
            --level;
        if (keyword == "END") {
            inImage = false;
            // END lowers the level as well. After two OBJECT and one END_OBJECT the level is 1,
            // becomes 0 here and ends the reading; at any other level the next line is read.
            if (--level == 0)
                break;
        }
    }
    return label;
}

static int zovLoadArn(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBytesAt(stream, 0, "SIMPLE") || !zovSeek(stream, 0))
        return ZOV_NOT_THIS_FORMAT;
    const ArnLabel label = readArnLabel(stream);
    if (!label.isValid || label.recordBytes < 1 || label.records < 0)
        return ZOV_NOT_THIS_FORMAT;
    if (label.bits != 8)
        return zovLoadRefuse(ctx, "ARN: Bad BitsPerSample !");
    // Everything lies on whole records. With 4 label records of 512 bytes, the 1024 bytes after
    // them fill two more, so the tables start at 3072; each takes a slot of 512, and the pixels
    // begin at 4608.
    const int64_t record = label.recordBytes, tables = record * label.records + (1024 + record - 1) / record * record;
    const int64_t tableSlot = (256 + record - 1) / record * record;
    ZOV_IMAGE_HEADER header = zovImageHeader(label.width, label.height, 8, "Astronomical Research Network");
    zovSeek(stream, tables + 3 * tableSlot);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovReadRawLines(stream, ctx, &header);
    // Zeroed first, so that a table which is cut or cannot be reached leaves its missing entries
    // at 0.
    uint8_t palette[3][256] = {};
    for (int channel = 0; channel < 3; ++channel) {
        if (zovSeek(stream, tables + channel * tableSlot))
            zovRead(palette[channel], 1, 256, stream);
    }
    zovLoadEnd(ctx, ZOV_PALETTE_PLANAR, 8, palette);
    return status;
}

// Two formats share the extension img, so the marks checked by the loaders have to tell them
// apart.
static const ZOV_FORMAT rows[] = {
    { "vicar", "Vicar", "vic,vicar,img", ZOV_FORMAT_PROBED, zovLoadVicar },
    { "pds", "Planetary Data System", "pds,img", ZOV_FORMAT_PROBED, zovLoadPds },
    { "arn", "Astronomical Research Network", "arn", ZOV_FORMAT_PROBED, zovLoadArn },
};
static const ZovFormatFamily family(rows);
