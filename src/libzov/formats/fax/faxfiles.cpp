// The files of fax boards, fax programs and scanners: a header, then a page in fax codes.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/fax/faxpage.h"

#include <charconv>
#include <string>

using namespace std::literals;

namespace {

// The 1728 pixels of a standard fax line, for formats whose header isn't asked for a width. Hayes
// JTFax gives its own number instead.
constexpr int faxWidth = 1728;

// How one maker's header begins. `read` takes the rest apart and answers whether it is one.
struct FaxFormat {
    const char *description;
    // Compared with the first bytes of the file before `read` is called. A signature that holds a
    // zero byte needs the sv suffix, as a plain literal would be cut at that zero when it becomes
    // a string_view.
    std::string_view signature;
    // How many bytes loadFaxFile fetches, and where the codes begin unless `read` sets another
    // offset. It must not exceed longestHeader.
    int headerSize;
    bool (*read)(ByteReader *in, ZovFaxPage *page);
};

// The size of the buffer in loadFaxFile, set by Skantek, whose last measure ends at byte 740. A
// format with a longer header needs a larger number here.
constexpr int longestHeader = 740;

} // namespace

// Tries the signature first, then the reader of the format, and only then looks whether the header
// was complete. So a short foreign file is answered with "not this format", and a short file that
// passed both tests with a read error.
static int loadFaxFile(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const FaxFormat &format)
{
    uint8_t bytes[longestHeader] = {};
    // The reader spans just the bytes that were really read, which lets in.size() below tell a
    // file that is shorter than its header.
    ByteReader in(bytes, zovRead(bytes, 1, size_t(format.headerSize), stream));
    if (!in.match(format.signature))
        return ZOV_NOT_THIS_FORMAT;
    ZovFaxPage page;
    // Set before `read` runs, because Kofax, OAZ and Venta replace it with an offset of their own.
    page.offset = format.headerSize;
    if (!format.read(&in, &page))
        return ZOV_NOT_THIS_FORMAT;
    if (int64_t(in.size()) < format.headerSize)
        return ZOV_READ_ERROR;
    return zovLoadFaxPage(stream, ctx, page, format.description);
}

// A load function takes only a stream and a context, so the format is bound at compile time and
// each one gets a plain function of its own. The formats must therefore stay constants with static
// storage.
template <const FaxFormat &Format>
static int loadWith(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return loadFaxFile(stream, ctx, Format);
}

// Adds no test of its own. The height stays 0, which makes zovLoadFaxCodes decode the page first
// to learn how many lines it has.
template <int Width, bool LowBitFirst>
static bool isPlainPage(ByteReader *, ZovFaxPage *page)
{
    page->width = Width;
    page->lowBitFirst = LowBitFirst;
    return true;
}

// With the mark set, loadOfUnknownHeight turns the file down unless more than half of its decoded
// lines are sound. That test does the work of a signature.
template <int Width, bool LowBitFirst>
static bool isUnmarkedPage(ByteReader *in, ZovFaxPage *page)
{
    page->isUnmarked = true;
    return isPlainPage<Width, LowBitFirst>(in, page);
}

// The mark is a plus sign at byte 5 with twelve digits behind it, in bytes 6 to 17.
static bool isMobileFax(ByteReader *in, ZovFaxPage *page)
{
    in->seek(5);
    bool isNumber = in->match("+");
    // One wrong character leaves isNumber false for good; the loop then merely reads on.
    for (int i = 0; i < 12; ++i) {
        const uint8_t digit = in->u8();
        isNumber = isNumber && digit >= '0' && digit <= '9';
    }
    return isNumber && isPlainPage<faxWidth, false>(in, page);
}

static bool isRicohFax(ByteReader *in, ZovFaxPage *page)
{
    return in->seek(2) && in->match("FAXNET / RICOH") && isPlainPage<faxWidth, true>(in, page);
}

static bool isWorldport(ByteReader *in, ZovFaxPage *page)
{
    // The sv suffix makes the closing zero part of the comparison, so ten bytes must agree, from
    // byte 2 to byte 11.
    return in->seek(2) && in->match("WORLDPORT\0"sv) && isPlainPage<faxWidth, false>(in, page);
}

// Leaves the page in Group 3 with the high bit first, the defaults of ZovFaxPage. A zero measure
// turns the file down here, since a height of 0 would otherwise be taken for an unknown one.
static bool readBrooktrout(ByteReader *in, ZovFaxPage *page)
{
    in->seek(9);
    page->width = in->le16();
    in->seek(45);
    page->height = in->le16();
    return page->width && page->height;
}

// Height comes before width, at bytes 4 and 10. The signature is only two bytes long, so the test
// for zero measures also helps to sort out foreign files.
static bool readAtt(ByteReader *in, ZovFaxPage *page)
{
    in->seek(4);
    page->height = in->le16();
    in->seek(10);
    page->width = in->le16();
    page->isGroup4 = page->lowBitFirst = true;
    return page->width && page->height;
}

static bool readKofax(ByteReader *in, ZovFaxPage *page)
{
    in->seek(12);
    // The header counts bytes across the line, so 216 there means 1728 pixels.
    page->width = 8 * in->le16();
    page->height = in->le16();
    in->seek(20);
    page->xDpi = in->le16();
    page->yDpi = in->le16();
    in->seek(88);
    // The file tells where its codes begin, which replaces the 128 set by loadFaxFile. Whether
    // anything is left at that place is checked in zovLoadFaxPage.
    page->offset = in->le32();
    page->isGroup4 = page->lowBitFirst = true;
    return page->width && page->height;
}

static bool readImnet(ByteReader *in, ZovFaxPage *page)
{
    in->seek(8);
    page->height = int(in->le32());
    const uint32_t bytesPerLine = in->le32();
    // Cut before the multiplication, which would wrap at 32 bits: 0x20000001 bytes would come out
    // as 8 pixels. A count that was cut still gives a width far above ZOV_MAX_SIDE, not a
    // believable one.
    page->width = int(8 * std::min<uint32_t>(bytesPerLine, ZOV_MAX_SIDE));
    page->xDpi = page->yDpi = in->le16();
    // Any value but zero means that the low bit comes first, while in readNcr it is zero that
    // does.
    page->lowBitFirst = in->le16();
    page->isGroup4 = true;
    return page->width && page->height;
}

// Width and height take two bytes each, at 66 and 70, and the two bytes behind each of them are
// passed over. The byte at 74 tells the bit order.
static bool readNcr(ByteReader *in, ZovFaxPage *page)
{
    in->seek(66);
    page->width = in->le16();
    in->skip(2);
    page->height = in->le16();
    in->skip(2);
    page->lowBitFirst = !in->u8();
    page->isGroup4 = true;
    return page->width && page->height;
}

// Two marks must agree, the signature and the digits at byte 302. Height and width are big-endian,
// height first, and fill bytes 732 to 739, the last of the header.
static bool readSkantek(ByteReader *in, ZovFaxPage *page)
{
    in->seek(302);
    if (!in->match("920101"))
        return false;
    in->seek(732);
    page->height = int(in->be32());
    page->width = int(in->be32());
    page->isGroup4 = page->lowBitFirst = true;
    return page->width && page->height;
}

// Width and height stand right behind the four bytes of the signature, at 4 and 8, so they are
// read without a seek. The high bit stays first, unlike in most of the other Group 4 readers here.
static bool readAces(ByteReader *in, ZovFaxPage *page)
{
    page->width = int(in->be32());
    page->height = int(in->be32());
    in->seek(40);
    page->xDpi = int(in->be32());
    page->yDpi = int(in->be32());
    page->isGroup4 = true;
    return page->width && page->height;
}

// Fixed bytes stand between the fields: 6 to 13 before the resolution and 16 to 19 before the
// width. The steps must keep this order, as each starts where the one before it ended.
static bool readAccess(ByteReader *in, ZovFaxPage *page)
{
    if (!in->match("\0\0\0\x01\0\0\x0D\0"sv))
        return false;
    page->xDpi = page->yDpi = in->le16();
    if (!in->match("\0\0\x01\0"sv))
        return false;
    page->width = in->le16();
    page->height = in->le16();
    // The only format here with black and white exchanged. The lines are decoded as usual, and the
    // palette is inverted when the load ends.
    page->isGroup4 = page->isInverted = true;
    return page->width && page->height;
}

// The four bytes of the signature are backed by two fixed blocks, 14 bytes at 16 and 8 bytes at
// 48. The second one ends with the header, at 56.
static bool readPhotomatrix(ByteReader *in, ZovFaxPage *page)
{
    in->skip(2);
    page->width = in->le16();
    page->height = int(in->le32());
    page->xDpi = page->yDpi = int(in->le32());
    page->isGroup4 = page->lowBitFirst = true;
    if (!in->match("\x5A\0\x0E\x01\0\0\0\0\0\0\0\0\x01\0"sv))
        return false;
    in->seek(48);
    return in->match("\x38\0\0\0\0\0\0\0"sv) && page->width && page->height;
}

// Reads a number written in digits, with spaces in front of it. A field that can't be taken whole
// or holds no number gives 0, because `value` is then left as it was.
static int decimalField(ByteReader *in, int length)
{
    const auto text = reinterpret_cast<const char *>(in->take(length));
    int value = 0;
    // from_chars doesn't skip spaces, so the search does: "  300" starts at index 2 and gives 300.
    // In a blank field the search answers npos, and the remainder by `length` brings that back
    // inside the field, onto a space, where no number is found.
    if (text)
        std::from_chars(text + std::string_view(text, length).find_first_not_of(' ') % length, text + length, value);
    return value;
}

static bool readVerity(ByteReader *in, ZovFaxPage *page)
{
    page->width = decimalField(in, 5);
    page->height = decimalField(in, 5);
    page->xDpi = decimalField(in, 4);
    page->yDpi = decimalField(in, 4);
    page->isGroup4 = true;
    // decimalField gives 0 for a blank field and a negative number for one with a minus sign, so
    // the test for zero that serves other readers isn't enough here.
    const auto isSide = [](int side) { return side >= 1 && side <= 32000; };
    return in->ok() && isSide(page->width) && isSide(page->height);
}

static bool readDiscorp(ByteReader *in, ZovFaxPage *page)
{
    in->seek(12);
    page->width = in->le16();
    page->height = in->le16();
    // Assumed, not read from the header.
    page->xDpi = page->yDpi = 300;
    page->isGroup4 = page->lowBitFirst = true;
    return page->width && page->height;
}

// The width stands right behind the signature, in bytes. No height is read, so it stays 0 and the
// page is decoded to find it; the width alone decides whether the header is accepted.
static bool readSmartFax(ByteReader *in, ZovFaxPage *page)
{
    page->width = 8 * in->le16();
    in->skip(2);
    page->xDpi = 200;
    // A zero byte stands for lines twice as far apart, 100 to the inch.
    page->yDpi = in->u8() ? 200 : 100;
    page->lowBitFirst = true;
    return page->width;
}

// No header is fetched and the codes start at byte 0, so the decoded lines alone decide whether it
// is a fax.
constexpr FaxFormat rawGroup3 = { "Fax G3", "", 0, isUnmarkedPage<faxWidth, false> };
constexpr FaxFormat mobileFax = { "", "", 38, isMobileFax };
constexpr FaxFormat ricohFax = { "Ricoh Fax", "", 256, isRicohFax };
constexpr FaxFormat canonFax = { "Canon Navigator Fax", "FX01", 32, isPlainPage<faxWidth, true> };
// The 22 bytes of the header must be there but are not compared with anything.
constexpr FaxFormat hayesFax = { "Hayes JTFax", "", 22, isUnmarkedPage<2544, true> };
constexpr FaxFormat teliFax = { "Teli Fax", "\xFF\x01\x01\0"sv, 7, isPlainPage<faxWidth, true> };
// The codes begin at byte 1039, beyond what the header buffer holds, so the offset is set here and
// no header is fetched. A file that ends before it is answered with "not this format" by
// zovLoadFaxPage, as the height is unknown.
constexpr FaxFormat oazFax = { "OAZ Fax", "", 0, [](ByteReader *in, ZovFaxPage *page) {
                                  page->offset = 1039;
                                  return isUnmarkedPage<faxWidth, true>(in, page);
                              } };
constexpr FaxFormat olicomFax = { "Olicom FAX", "\xFA\x01\x01\0"sv, 496, isPlainPage<faxWidth, false> };
constexpr FaxFormat sciFax = { "SciFax", "DT=\0"sv, 4, isPlainPage<faxWidth, true> };
// Only the signature is fetched. The codes begin at 776, which is also beyond longestHeader.
constexpr FaxFormat ventaFax = { "Venta Fax", "VENTA/FAX\0"sv, 10, [](ByteReader *in, ZovFaxPage *page) {
                                    page->offset = 776;
                                    return isPlainPage<faxWidth, true>(in, page);
                                } };
constexpr FaxFormat worldportFax = { "Worldport Fax", "", 55, isWorldport };
constexpr FaxFormat brooktrout = { "Brooktrout 301", "\xBB", 128, readBrooktrout };
constexpr FaxFormat attGroup4 = { "AT&T", "\x01\0"sv, 26, readAtt };
constexpr FaxFormat kofax = { "Kofax Group 4", "\x2E\x4B\x46\x68\x80\0"sv, 128, readKofax };
constexpr FaxFormat imnet = { "IMNET", "\x27\x43\x31\0"sv, 22, readImnet };
constexpr FaxFormat ncr = { "NCR", "\x6E\x6E\x0A\0"sv, 94, readNcr };
constexpr FaxFormat skantek = { "Skantek", "\xFF\xFF\0\x01\xFF\xFF\xFF\xFE\xFF\xFD\0\0\0\0\0\0"sv, 740, readSkantek };
constexpr FaxFormat aces = { "Aces 200", "\x59\xA6\x6A\x95", 147, readAces };
constexpr FaxFormat access = { "Access", "HEADER", 256, readAccess };
constexpr FaxFormat photomatrix = { "Photomatrix", "\x38\0\0\0"sv, 56, readPhotomatrix };
constexpr FaxFormat verity = { "Verity", "31451", 25, readVerity };
constexpr FaxFormat discorp = { "Discorp CMP Image", "\x10\0"sv, 16, readDiscorp };
constexpr FaxFormat smartFax = { "SmartFax", "FAX1D", 16, readSmartFax };

constexpr ZOV_LOAD_FUNCTION zovLoadFaxG3 = loadWith<rawGroup3>;
constexpr ZOV_LOAD_FUNCTION zovLoadMobileFax = loadWith<mobileFax>;
constexpr ZOV_LOAD_FUNCTION zovLoadRicohFax = loadWith<ricohFax>;
constexpr ZOV_LOAD_FUNCTION zovLoadCanonFax = loadWith<canonFax>;
constexpr ZOV_LOAD_FUNCTION zovLoadHayesJtFax = loadWith<hayesFax>;
constexpr ZOV_LOAD_FUNCTION zovLoadTeliFax = loadWith<teliFax>;
constexpr ZOV_LOAD_FUNCTION zovLoadOazFax = loadWith<oazFax>;
constexpr ZOV_LOAD_FUNCTION zovLoadOlicomFax = loadWith<olicomFax>;
constexpr ZOV_LOAD_FUNCTION zovLoadSciFax = loadWith<sciFax>;
constexpr ZOV_LOAD_FUNCTION zovLoadVentaFax = loadWith<ventaFax>;
constexpr ZOV_LOAD_FUNCTION zovLoadWorldportFax = loadWith<worldportFax>;
constexpr ZOV_LOAD_FUNCTION zovLoadBrooktrout = loadWith<brooktrout>;
constexpr ZOV_LOAD_FUNCTION zovLoadAttGroup4 = loadWith<attGroup4>;
constexpr ZOV_LOAD_FUNCTION zovLoadKofax = loadWith<kofax>;
constexpr ZOV_LOAD_FUNCTION zovLoadImnet = loadWith<imnet>;
constexpr ZOV_LOAD_FUNCTION zovLoadNcr = loadWith<ncr>;
constexpr ZOV_LOAD_FUNCTION zovLoadSkantek = loadWith<skantek>;
constexpr ZOV_LOAD_FUNCTION zovLoadAces200 = loadWith<aces>;
constexpr ZOV_LOAD_FUNCTION zovLoadPhotomatrix = loadWith<photomatrix>;
constexpr ZOV_LOAD_FUNCTION zovLoadVerity = loadWith<verity>;
constexpr ZOV_LOAD_FUNCTION zovLoadDiscorpCmp = loadWith<discorp>;
constexpr ZOV_LOAD_FUNCTION zovLoadSmartFax = loadWith<smartFax>;

// Loads the page like the other formats and then goes back to byte 45 for the comment. That
// happens for a recognized file even if its page failed, and a failed seek doesn't change the
// status.
static int zovLoadAccess(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int status = loadFaxFile(stream, ctx, access);
    if (status != ZOV_NOT_THIS_FORMAT && zovSeek(stream, 45))
        zovReadComment(stream, ctx, 99);
    return status;
}

// One record for each line: flags, a length, and the codes of a line that isn't empty.
static int zovLoadEyestar(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int hasCodes = 0x20;
    uint8_t bytes[256];
    ByteReader in = zovReadHead(stream, bytes);
    if (!in.match("MICROTEK"))
        return ZOV_NOT_THIS_FORMAT;
    // Bytes 21 to 23 hold the resolution in digits and byte 24 must be 1. Height and width follow,
    // at 25 and 27.
    in.seek(21);
    const int dpi = decimalField(&in, 3);
    if (in.u8() != 1)
        return ZOV_NOT_THIS_FORMAT;
    ZovFaxPage page;
    page.height = in.le16();
    page.width = in.le16();
    ZOV_IMAGE_HEADER header = zovImageHeader(page.width, page.height, 1, "Microtek Eyestar");
    header.xDpi = header.yDpi = dpi;
    header.compression = ZOV_COMPRESSION_CCITT_G3;
    if (in.size() < sizeof bytes)
        return ZOV_READ_ERROR;
    if (!zovIsPlausible(header, stream->size))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;

    // A line's last code may end in the record that follows, so all codes are decoded as one page.
    ZovBuffer file;
    if (int status = zovReadRest(stream, &file))
        return status;
    ByteReader records(file.data(), file.size());
    std::string codes;
    // The line numbers of the records that went into `codes`, in rising order, so that decoded
    // line n belongs on line codedLines[n] of the page.
    std::vector<int> codedLines;
    for (int line = 0; line < page.height && records.ok(); ++line) {
        const int flags = records.u8(), length = records.le16();
        const uint8_t *data = records.take(length);
        // The bytes of a record without the flag are passed over but not decoded. The null test
        // covers a record that is cut off by the end of the file.
        if ((flags & hasCodes) && data) {
            codes.append(reinterpret_cast<const char *>(data), length);
            codedLines.push_back(line);
        }
    }
    const int stride = (page.width + 7) / 8;
    ZovBuffer lines;
    // The extra byte keeps the request above zero when no line has codes.
    if (!lines.allocate(uint64_t(stride) * codedLines.size() + 1))
        return ZOV_NO_MEMORY;
    bool ended;
    const int count = zovDecodeFaxLines(reinterpret_cast<const uint8_t *>(codes.data()), codes.size(), page,
        lines.data(), stride, int(codedLines.size()), &ended);
    int next = 0;
    const int status = zovFillLines(ctx, [&](int line, uint8_t *buffer) {
        std::memset(buffer, 0xFF, stride);
        if (next < count && codedLines[next] == line)
            std::memcpy(buffer, lines.data() + size_t(next++) * stride, stride);
        return ZOV_OK;
    });
    zovLoadEnd(ctx);
    // A file that ends within its records still shows the lines it had, but is reported as a read
    // error.
    return status ? status : records.ok() ? ZOV_OK : ZOV_READ_ERROR;
}

// A header of 16 bytes is followed by one entry of 16 bytes for each page, which gives its
// measures and where its codes begin.
static int zovLoadBfx(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[16];
    ByteReader in = zovReadHead(stream, bytes);
    if (!in.match("BIT  FAX"))
        return ZOV_NOT_THIS_FORMAT;
    in.skip(1);
    ctx->imageCount = std::max<int>(in.u8(), 1);
    // An index beyond the last page gets the last page. For index 2 of 5, 32 bytes are passed over
    // and the entry at byte 48 is read.
    if (!zovSkip(stream, 16 * std::min(ctx->imageIndex, ctx->imageCount - 1)))
        return ZOV_READ_ERROR;
    ByteReader entry = zovReadHead(stream, bytes);
    ZovFaxPage page;
    page.width = entry.le16();
    page.height = entry.le16();
    entry.skip(4);
    page.offset = entry.le32();
    page.xDpi = 200;
    page.yDpi = entry.le32() ? 200 : 100;
    page.lowBitFirst = true;
    // A height of 0 is refused here, as zovLoadFaxPage would take it for a page of unknown length.
    return entry.ok() && page.height ? zovLoadFaxPage(stream, ctx, page, "BFX") : ZOV_READ_ERROR;
}

// The pages form a chain: each page header holds the place of the next one. The whole file is read
// into memory and the chain is followed from the first page until the wanted one is reached or the
// chain ends, in which case the last page found is loaded.
static int zovLoadWinFax(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr size_t headerSize = 128;
    const auto isPageMark
        = [](const uint8_t *mark) { return mark[0] == 0x0B && mark[1] == '#' && (mark[2] == 0xC8 || mark[2] == 'd'); };
    uint8_t first[3];
    if (zovReadExactly(stream, first, sizeof first) || !isPageMark(first))
        return ZOV_NOT_THIS_FORMAT;
    ZovBuffer file;
    // The mark is part of the first page header, which the loop reads from its beginning.
    zovSeek(stream, 0);
    if (int status = zovReadRest(stream, &file))
        return status;

    ByteReader in(file.data(), file.size());
    ZovFaxPage page;
    uint64_t next = 0, searchStart = 0;
    for (int index = 0;; ++index) {
        in.skip(3);
        page.width = in.le16();
        page.height = in.le16();
        page.isGroup4 = in.u8();
        // Eight bytes of the header are behind us, so this leads to byte 97, where the link to the
        // next page stands.
        in.skip(97 - 8);
        const uint64_t following = in.le32();
        // Only the first page header is asked for the number of pages.
        if (index == 0)
            ctx->imageCount = std::max<int>(in.le16(), 1);
        if (!in.ok())
            return ZOV_READ_ERROR;
        page.offset = int64_t(searchStart + headerSize);
        // Later pages lie behind earlier ones, or a damaged file would lead us in a circle.
        if (index >= ctx->imageIndex || following <= next || following >= in.size())
            break;
        next = searchStart = following;
        in.seek(next);
        // The link may point to a place before the mark, so the mark is searched for byte by byte.
        // The bound keeps the three bytes that isPageMark looks at inside the file.
        while (in.left() > 3 && !isPageMark(in.current()))
            in.skip(1);
        // No room for another header: `page` still describes the page before, and that one is
        // loaded.
        if (in.left() <= headerSize)
            break;
    }
    page.lowBitFirst = true;
    // Keeps a height of 0 from being taken for an unknown one, and the subtraction below from
    // going under zero.
    if (!page.height || uint64_t(page.offset) >= file.size())
        return ZOV_READ_ERROR;
    return zovLoadFaxCodes(ctx, file.data() + page.offset, file.size() - size_t(page.offset), page, "WinFAX");
}

// A TIFF file with another byte-order mark
static int zovLoadFaxMan(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t bytes[4];
    if (!zovReadHead(stream, bytes).match("FF\x2A\0"sv))
        return ZOV_NOT_THIS_FORMAT;
    ZovBuffer file;
    zovSeek(stream, 0);
    if (int status = zovReadRest(stream, &file))
        return status;
    // The match above proved that the file has at least four bytes. With these two replaced, the
    // TIFF reader takes it for a little-endian file.
    std::memcpy(file.data(), "II", 2);
    const ZovStreamPtr tiff(zovOpenMemoryStream(file.data(), file.size()));
    return tiff ? zovReadTiff(tiff.get(), ctx, "Fax man") : ZOV_NO_MEMORY;
}

// Some extensions occur in several rows, such as 001 for Ricoh, Hayes and SmartFax and wfx for
// Worldport and WinFAX. A loader must therefore answer ZOV_NOT_THIS_FORMAT for a file that isn't
// its own.
static const ZOV_FORMAT rows[] = {
    { "fax", "Fax Group 3", "g3,fax", 0, zovLoadFaxG3 },
    { "rfa", "Mobile FAX", "rfa", 0, zovLoadMobileFax },
    { "rfax", "Ricoh Fax", "001,ric", 0, zovLoadRicohFax },
    { "eyes", "Microtek Eyestar", "img", ZOV_FORMAT_PROBED, zovLoadEyestar },
    { "can", "Canon Navigator Fax", "can", 0, zovLoadCanonFax },
    { "jtf", "Hayes JTFax", "jtf,001", 0, zovLoadHayesJtFax },
    { "mh", "Teli Fax", "mh", 0, zovLoadTeliFax },
    { "oaz", "OAZ Fax", "oaz,xfx", 0, zovLoadOazFax },
    { "ofx", "Olicom Fax", "ofx", 0, zovLoadOlicomFax },
    { "sci", "SciFax", "sci", 0, zovLoadSciFax },
    { "vfx", "Venta Fax", "vfx", 0, zovLoadVentaFax },
    { "wfx", "Worldport Fax", "wfx", 0, zovLoadWorldportFax },
    { "brk", "Brooktrout 301", "brk,301,brt", 0, zovLoadBrooktrout },
    { "att", "AT&T Group 4", "att", 0, zovLoadAttGroup4 },
    { "kfx", "Kofax Group 4", "kfx", ZOV_FORMAT_PROBED, zovLoadKofax },
    { "imt", "IMNET Image", "imt", ZOV_FORMAT_PROBED, zovLoadImnet },
    { "ncr", "NCR Image", "ncr", ZOV_FORMAT_PROBED, zovLoadNcr },
    { "skn", "Skantek", "skn", ZOV_FORMAT_PROBED, zovLoadSkantek },
    { "aces", "Aces200", "ace", 0, zovLoadAces200 },
    { "acc", "Access", "g4,acc", ZOV_FORMAT_PROBED, zovLoadAccess },
    { "cat", "Photomatrix", "cat", ZOV_FORMAT_PROBED, zovLoadPhotomatrix },
    { "vif", "Verity", "vif", ZOV_FORMAT_PROBED, zovLoadVerity },
    { "dcmp", "Discorp CMP Image", "cmp", 0, zovLoadDiscorpCmp },
    { "bfx", "Bfx Bitware", "bfx", ZOV_FORMAT_PROBED, zovLoadBfx },
    { "fxs", "WinFAX", "fxs,fxo,wfx,fxr,fxd,fxm", ZOV_FORMAT_PROBED, zovLoadWinFax },
    { "sfax", "SmartFax", "001", ZOV_FORMAT_PROBED, zovLoadSmartFax },
    { "fmf", "Fax man", "fmf", 0, zovLoadFaxMan },
};
static const ZovFormatFamily family(rows);
