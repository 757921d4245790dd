// Icons of the Amiga's Workbench, and the project files of an icon editor.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <string>
#include <vector>

namespace {

// Rows of all planes are interleaved in lines: plane p of row y starts at (y * planes + p) *
// bytesPerPlane. Classic pictures use one bit per pixel in each plane, while the newer ones use a
// single plane with a byte per pixel.
struct AmigaIcon {
    int width = 0, height = 0, planes = 1, bitCount = 1, bytesPerPlane = 0;
    std::vector<uint8_t> lines;
    uint8_t palette[256][3] = {};
};

} // namespace

// The eight colours repeat through all 256 entries, so a picture with up to eight planes finds a
// colour for each value; value 9, for example, gets entry 1, black.
static void setWorkbenchPalette(AmigaIcon *icon)
{
    static constexpr uint8_t colors[8][3] = { { 170, 170, 170 }, { 0, 0, 0 }, { 255, 255, 255 }, { 85, 102, 153 },
        { 153, 153, 153 }, { 187, 187, 187 }, { 187, 170, 153 }, { 255, 187, 170 } };
    for (int i = 0; i < 256; ++i)
        std::copy_n(colors[i % 8], 3, icon->palette[i]);
}

// Reads one 20-byte picture header and its planes, leaving the reader behind them so that the next
// block can follow. The result is usable only when ZOV_OK is returned.
static int readClassicIcon(ByteReader &in, AmigaIcon *icon)
{
    in.skip(4);
    icon->width = in.be16();
    icon->height = in.be16();
    icon->planes = in.be16();
    in.skip(4);
    const int picked = in.u8(), whole = in.u8();
    in.skip(4);
    if (!in.ok() || !picked || icon->planes < 1 || icon->planes > 8)
        return ZOV_NOT_THIS_FORMAT;
    // Rows are padded to whole 16-bit words, so a width of 33 takes 6 bytes.
    icon->bytesPerPlane = (icon->width + 15) / 16 * 2;
    const size_t planeSize = size_t(icon->bytesPerPlane) * icon->height;
    // Planes without stored data take no room in the file, so just one plane is demanded here. The
    // test also keeps the allocation below within eight times the remaining bytes.
    if (planeSize > in.left())
        return ZOV_READ_ERROR;
    icon->lines.resize(planeSize * icon->planes);
    for (int plane = 0; plane < icon->planes; ++plane) {
        // Bit p of picked tells whether plane p is in the file; a missing plane is filled with
        // ones or zeros by the same bit of whole. With picked 5 and three planes, planes 0 and 2
        // are read and plane 1 is filled.
        const bool stored = picked >> plane & 1;
        for (int y = 0; y < icon->height; ++y) {
            // The file holds one complete plane after another, so each row is scattered to its
            // interleaved place.
            uint8_t *row = icon->lines.data() + (size_t(y) * icon->planes + plane) * icon->bytesPerPlane;
            if (stored && !in.read(row, icon->bytesPerPlane))
                return ZOV_READ_ERROR;
            if (!stored)
                std::fill_n(row, icon->bytesPerPlane, uint8_t(whole >> plane & 1 ? 0xFF : 0));
        }
    }
    setWorkbenchPalette(icon);
    return ZOV_OK;
}

// Seven bits a character. Each text starts anew, and what is left of its last bits is padding.
static size_t decodeNewIconText(ByteReader &in, uint8_t *out, size_t count, int bits)
{
    uint32_t buffered = 0;
    int available = 0;
    size_t done = 0;
    const auto add = [&](uint32_t value) {
        buffered = buffered << 7 | value;
        // At most bits - 1 old bits remain before seven new ones arrive, so the 32-bit buffer may
        // shift out used bits without loss. With 3 bits a value, one letter yields two values and
        // leaves one bit for the next.
        for (available += 7; available >= bits && done < count; available -= bits)
            out[done++] = uint8_t(buffered >> (available - bits) & ((1u << bits) - 1));
    };
    while (done < count) {
        const int letter = in.u8();
        if (!letter)
            break;
        // Letters above 0xD0 stand for runs of zero groups: 0xD3 adds three groups, or 21 zero
        // bits. Of the others, 0x20 to 0x6F give 0 to 79 and 0xA1 to 0xD0 give 80 to 127.
        if (letter > 0xD0) {
            for (int zeros = letter - 0xD0; zeros > 0 && done < count; --zeros)
                add(0);
        } else {
            add(uint32_t(letter >= 0xA1 ? letter - 0xA1 + 80 : letter - 0x20) & 0x7F);
        }
    }
    return done;
}

// Joins as many texts as it takes to reach count values. An empty text adds nothing but still uses
// up its zero byte, so the loop moves on towards the end of the data.
static bool decodeNewIconValues(ByteReader &in, uint8_t *out, size_t count, int bits)
{
    for (size_t done = 0; done < count;) {
        if (in.atEnd())
            return false;
        done += decodeNewIconText(in, out + done, count - done, bits);
    }
    return true;
}

static int zovDecodeAmigaIcon(const std::string &texts, AmigaIcon *icon)
{
    ByteReader in(texts.data(), texts.size());
    in.skip(1);
    icon->width = in.u8() - 33;
    icon->height = in.u8() - 33;
    // Sizes and counts are stored with 33 added, and the colour count has two digits in base 64:
    // the bytes 34 and 33 mean 1 * 64 + 0 = 64 colours. Clamping keeps the count within the
    // palette and the pixel width within 8 bits.
    const int high = in.u8() - 33, colors = std::clamp(high * 64 + in.u8() - 33, 1, 256);
    if (!in.ok() || icon->width < 1 || icon->height < 1)
        return ZOV_CORRUPT;
    icon->bitCount = 8;
    icon->bytesPerPlane = icon->width;
    icon->lines.resize(size_t(icon->width) * icon->height);
    if (!decodeNewIconValues(in, icon->palette[0], 3 * size_t(colors), 8))
        return ZOV_READ_ERROR;
    // Decoding stops as soon as the last colour is complete, which may be before the zero that
    // ends its text. The rest must be passed over, because the pixels begin with a new text.
    in.cString();
    int bits = 1;
    // Finds the fewest bits that hold the highest colour number, but at least one: 20 colours need
    // 5 bits, since 19 >> 4 is 1 and 19 >> 5 is 0.
    while ((colors - 1) >> bits)
        ++bits;
    return decodeNewIconValues(in, icon->lines.data(), icon->lines.size(), bits) ? ZOV_OK : ZOV_READ_ERROR;
}

// A length of zero or of 16000 and more yields an empty text, and only the length field is
// consumed. A zero byte within the length is kept, as the picture decoder needs it to find where a
// text ends.
static std::string_view readText(ByteReader &in)
{
    const uint32_t length = in.be32();
    const uint8_t *text = length > 0 && length < 16000 ? in.take(length) : nullptr;
    return text ? std::string_view(reinterpret_cast<const char *>(text), length) : std::string_view();
}

// The pictures with more colours are hidden among the icon's settings.
static void collectNewIcons(ByteReader &in, bool hasDefaultTool, bool hasToolTypes, std::string (&pictures)[2])
{
    if (hasDefaultTool)
        readText(in);
    if (!hasToolTypes)
        return;
    const uint32_t size = in.be32();
    // The size counts four bytes per text plus four more, so 16 announces three texts. Checking
    // the reader as well stops a huge size from looping on after the data has run out.
    for (uint32_t i = 1; i < size / 4 && in.ok(); ++i) {
        const std::string_view text = readText(in);
        // The pieces of a picture are joined in file order without their "IM1=" prefix. Digit 1
        // selects the first picture, any other digit the second.
        if (text.size() > 4 && text.substr(0, 2) == "IM" && text[2] >= '0' && text[2] <= '9' && text[3] == '=')
            pictures[text[2] == '1' ? 0 : 1] += text.substr(4);
    }
}

static int zovLoadAmigaIcon(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int64_t largest = 16 << 20;
    ZovBuffer file;
    if (zovReadWordBE(stream) != 0xE310 || zovReadWordBE(stream) != 1 || stream->size > largest || !zovSeek(stream, 0)
        || zovReadRest(stream, &file))
        return ZOV_NOT_THIS_FORMAT;
    ByteReader in(file.data(), file.size());
    // The pointers in the header serve only as flags: a nonzero one means that its block is
    // present. The blocks themselves follow in a fixed order, so each must be read or passed
    // before the next can be found.
    const auto pointerAt = [&in](size_t offset) {
        in.seek(offset);
        return in.be32() != 0;
    };
    const bool hasFirst = pointerAt(22), hasSecond = pointerAt(26), hasDefaultTool = pointerAt(50);
    const bool hasToolTypes = pointerAt(54), hasDrawer = pointerAt(66);
    in.seek(hasDrawer ? 78 + 56 : 78);
    if (!in.ok() || !hasFirst)
        return ZOV_NOT_THIS_FORMAT;

    std::vector<AmigaIcon> icons(1);
    // The first classic picture must be readable even if a newer one replaces it later, because
    // the texts lie behind it.
    if (int status = readClassicIcon(in, &icons[0]))
        return status;
    AmigaIcon second;
    if (hasSecond && readClassicIcon(in, &second) == ZOV_OK)
        icons.push_back(second);
    std::string texts[2];
    collectNewIcons(in, hasDefaultTool, hasToolTypes, texts);
    std::vector<AmigaIcon> newIcons;
    for (const std::string &text : texts) {
        AmigaIcon icon;
        if (!text.empty() && zovDecodeAmigaIcon(text, &icon) == ZOV_OK)
            newIcons.push_back(icon);
    }
    // Newer pictures replace the classic ones as a set. One that fails to decode is dropped, and
    // if none is left the classic pictures stay.
    if (!newIcons.empty())
        icons = newIcons;

    ctx->imageCount = int(icons.size());
    const AmigaIcon &icon = icons[std::min(ctx->imageIndex, ctx->imageCount - 1)];
    ZOV_IMAGE_HEADER header = zovImageHeader(icon.width, icon.height, icon.bitCount, "Amiga icon");
    header.planes = int16_t(icon.planes);
    header.bytesPerPlane = icon.bytesPerPlane;
    // All rows are copied to the line buffer and handed over in one put, so the limit has to be
    // the full height.
    header.maxLinesPerPut = icon.height;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    std::copy(icon.lines.begin(), icon.lines.end(), ctx->lineBuffer);
    const int status = zovLoadPutLines(ctx, 0, 0, icon.height);
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, icon.palette);
    return status;
}

static int zovLoadIcoFx(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int maxEntries = 64;
    if (!zovHasBytesAt(stream, 0, "FXIM"))
        return ZOV_NOT_THIS_FORMAT;
    int64_t wanted = 16, offset = 8;
    int count = 0;
    // The picture of the first entry starts 12 bytes after the entry, those of later ones 32
    // bytes. With a first length of 100, the pictures lie at 20 and 152. The walk goes on after
    // the wanted entry is found, since imageCount needs the total; if no entry matches, offset 16
    // is used.
    while (count < maxEntries && offset + 4 < stream->size && zovSeek(stream, offset)) {
        const uint32_t length = zovReadLongLE(stream);
        const int64_t picture = offset + (count ? 32 : 12);
        if (picture >= stream->size)
            break;
        if (count++ == ctx->imageIndex)
            wanted = picture;
        offset = picture + length;
    }
    ctx->imageCount = std::max(count, 1);
    return zovReadPictureAt(stream, ctx, ZovPictureKind::Png, wanted, "IcoFX");
}

static const ZOV_FORMAT rows[] = {
    { "info", "Amiga icon", "info", 0, zovLoadAmigaIcon },
    { "ifx", "IcoFX", "ifx", 0, zovLoadIcoFx },
};
static const ZovFormatFamily family(rows);
