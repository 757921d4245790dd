// Window dumps of X11 and of its predecessor X10.
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <vector>

// The buffer in readHeader has x11HeaderSize bytes, which also covers the shorter X10 header,
// whose fields end after 40.
constexpr uint32_t x10Version = 6, x11Version = 7, x11HeaderSize = 100;

namespace {

// The order matters: zovReadXwd uses the value as an index into its descriptions, and hasMasks
// relies on TrueColor and DirectColor coming last.
enum VisualClass : uint32_t { StaticGrey, GreyScale, StaticColor, PseudoColor, TrueColor, DirectColor };

struct XwdHeader {
    bool hasMasks() const { return visualClass >= TrueColor && masks[0] && masks[1] && masks[2]; }

    uint32_t size, version;
    bool bigEndian;
    uint32_t depth, width, height, highByteFirst, unit, highBitFirst, pad, bitsPerPixel, bytesPerLine, visualClass;
    ZovChannelMask masks[3];
    uint32_t colorCount;
};

} // namespace

static void zovReadXwdHeaderX11(ByteReader *in, XwdHeader *xwd)
{
    in->skip(4);
    for (uint32_t *field : { &xwd->depth, &xwd->width, &xwd->height })
        *field = in->u32();
    in->skip(4);
    for (uint32_t *field : { &xwd->highByteFirst, &xwd->unit, &xwd->highBitFirst, &xwd->pad, &xwd->bitsPerPixel,
             &xwd->bytesPerLine, &xwd->visualClass })
        *field = in->u32();
    for (ZovChannelMask &mask : xwd->masks)
        mask = in->u32();
    in->skip(8);
    xwd->colorCount = in->u32();
}

static void zovReadXwdHeaderX10(ByteReader *in, XwdHeader *xwd)
{
    in->skip(4);
    xwd->depth = xwd->bitsPerPixel = in->u32();
    in->skip(4);
    xwd->width = in->u32();
    xwd->height = in->u32();
    in->skip(10);
    xwd->colorCount = in->u16();
    // X10 stores none of these, so they get fixed values. Both order fields stay 0 from the
    // initialiser in zovReadXwd.
    xwd->unit = 8;
    xwd->pad = 32;
    // Rounds up to whole 32-bit words: 100 pixels of 1 bit give 131 / 32 * 4 = 16 bytes. A product
    // that wraps gives too short a line, which the 64-bit comparison in zovReadXwd refuses.
    xwd->bytesPerLine = (xwd->width * xwd->depth + 31) / 32 * 4;
    xwd->visualClass = xwd->colorCount ? PseudoColor : StaticGrey;
}

static int readHeader(ZOV_STREAM *stream, XwdHeader *xwd)
{
    uint8_t bytes[x11HeaderSize];
    const size_t size = zovRead(bytes, 1, sizeof bytes, stream);
    // The version settles the byte order. A little-endian 7 read as big-endian is 0x07000000,
    // which matches neither version, so the second pass gets its turn.
    for (const bool bigEndian : { true, false }) {
        ByteReader in(bytes, size);
        in.setBigEndian(xwd->bigEndian = bigEndian);
        xwd->size = in.u32();
        xwd->version = in.u32();
        if (xwd->version == x11Version)
            zovReadXwdHeaderX11(&in, xwd);
        else if (xwd->version == x10Version)
            zovReadXwdHeaderX10(&in, xwd);
        else
            continue;
        // The declared size must at least cover the fields just read. Seeking there skips whatever
        // else the header holds and leaves the stream at the colour entries, where readPalette
        // starts.
        return in.ok() && xwd->size >= in.offset() && zovSeek(stream, xwd->size) ? ZOV_OK : ZOV_NOT_THIS_FORMAT;
    }
    return ZOV_NOT_THIS_FORMAT;
}

static int readPalette(ZOV_STREAM *stream, const XwdHeader &xwd, uint8_t (*palette)[3])
{
    const bool isX11 = xwd.version == x11Version;
    ZovBuffer entries;
    // The whole table is read even when it has more than 256 entries and goes unused, because the
    // pixels start right behind it. The 64-bit product cannot wrap.
    if (int status = zovReadBlock(stream, uint64_t(xwd.colorCount) * (isX11 ? 12 : 8), &entries))
        return status;
    ByteReader in(entries.data(), entries.size());
    in.setBigEndian(xwd.bigEndian);
    // Each entry names its pixel value. Where those make no sense, the entries count by their place.
    uint8_t byValue[256][3] = {};
    bool valuesFit = true;
    for (uint32_t i = 0; xwd.colorCount <= 256 && i < xwd.colorCount; ++i) {
        const uint32_t pixel = isX11 ? in.u32() : in.u16();
        std::generate_n(palette[i], 3, [&in] { return uint8_t(in.u16() >> 8); });
        // The remainder keeps the index inside the table for any pixel value. A value of 256 or
        // more also clears valuesFit, so byValue is then dropped.
        std::copy_n(palette[i], 3, byValue[pixel % 256]);
        valuesFit = valuesFit && pixel < 256;
        in.skip(isX11 ? 2 : 0);
    }
    // An entry for pixel 5 in place 0 moves to place 5 here. Values without an entry become black.
    if (valuesFit)
        std::memcpy(palette, byValue, sizeof byValue);
    // With usable masks the pixel is made of channel levels rather than an index, so the palette
    // is computed from the masks and replaces the stored colours.
    for (uint32_t pixel = 0; xwd.hasMasks() && pixel < 256; ++pixel) {
        for (int channel = 0; channel < 3; ++channel)
            palette[pixel][channel] = xwd.masks[channel].scaledLevelOf(pixel);
    }
    return ZOV_OK;
}

static uint32_t pixelAt(const uint8_t *row, const XwdHeader &xwd, uint32_t x)
{
    // With 32-bit units and differing orders the index is flipped by 32 / 8 - 1 = 3, so pixel 0
    // lies in byte 3 and pixel 8 in byte 2. With equal orders or 8-bit units nothing changes.
    if (xwd.bitsPerPixel == 1) {
        // Bits count within a unit, whose bytes may lie in the other order.
        const uint32_t byte = x / 8 ^ (xwd.highByteFirst != xwd.highBitFirst ? xwd.unit / 8 - 1 : 0);
        return row[byte] >> (xwd.highBitFirst ? 7 - x % 8 : x % 8) & 1;
    }
    // With the high byte first, even pixels take the upper half of the byte, otherwise odd ones
    // do.
    if (xwd.bitsPerPixel == 4)
        return row[x / 2] >> (x % 2 == !xwd.highByteFirst ? 4 : 0) & 15;
    const uint32_t size = xwd.bitsPerPixel / 8;
    uint32_t pixel = 0;
    // Builds the value from its most significant byte down, so with the low byte first the bytes
    // are taken from the end of the pixel.
    for (uint32_t i = 0; i < size; ++i)
        pixel = pixel << 8 | row[x * size + (xwd.highByteFirst ? i : size - 1 - i)];
    return pixel;
}

static int readLines(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const XwdHeader &xwd)
{
    // The flipped byte index in pixelAt can lie up to 3 past the last byte of a line, as when a
    // line of 1 byte has 32-bit units. The extra bytes keep that read inside the buffer.
    std::vector<uint8_t> row(xwd.bytesPerLine + 4);
    return zovFillLines(ctx, [&](int, uint8_t *line) {
        const int status = zovReadExactly(stream, row.data(), xwd.bytesPerLine);
        for (uint32_t x = 0; x < xwd.width; ++x) {
            const uint32_t pixel = pixelAt(row.data(), xwd, x);
            // Clears the bits above the depth, so the result stays within the range that the
            // header announces.
            if (xwd.depth <= 8)
                *line++ = uint8_t(pixel & ((1 << xwd.depth) - 1));
            for (int channel = 0; xwd.depth > 8 && channel < 3; ++channel)
                *line++ = xwd.masks[channel].scaledLevelOf(pixel);
        }
        return status;
    });
}

static int zovReadXwd(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    static const char *const descriptions[] = { "X Window Dump (Static Grey)", "X Window Dump (Grey Scale)",
        "X Window Dump (Static Color)", "X Window Dump (Pseudo Color)", "X Window Dump (True Color)",
        "X Window Dump (Direct Color)", "X Window Dump" };
    XwdHeader xwd = {};
    if (int status = readHeader(stream, &xwd))
        return status;
    if (xwd.unit != 8 && xwd.unit != 16 && xwd.unit != 32)
        return zovLoadRefuse(ctx, "XWD : Bad Bitmap unit !");
    // The padding is only checked. Line lengths come from bytesPerLine.
    if (xwd.pad % 8 || xwd.pad > 32)
        return zovLoadRefuse(ctx, "XWD : Bad Bitmap pad !");
    // Some servers say 24 bits and store 32.
    if (xwd.bitsPerPixel == 24 && xwd.width > 3 && xwd.bytesPerLine / 4 >= xwd.width)
        xwd.bitsPerPixel = 32;
    // Taken after the correction above. Widths up to 3 are exempt from it because 3 pixels of 24
    // bits fill 9 bytes, padded to 12, and 12 / 4 = 3 would pass for 32 bits.
    const uint32_t bits = xwd.bitsPerPixel;
    // pixelAt and readLines depend on these limits: a pixel fits in 32 bits, deep pixels have
    // masks, and a line holds its full width. Comparing with the stream's size bounds the row
    // buffer.
    if ((bits != 1 && bits != 4 && bits % 8) || bits > 32 || xwd.depth < 1 || xwd.depth > bits
        || (xwd.depth > 8 && !xwd.hasMasks()) || xwd.bytesPerLine < (uint64_t(xwd.width) * bits + 7) / 8
        || xwd.bytesPerLine > stream->size)
        return zovLoadRefuse(ctx, "XWD : Unknown pixel layout !");
    uint8_t palette[256][3] = {};
    if (int status = readPalette(stream, xwd, palette))
        return status;

    const bool indexed = xwd.depth <= 8;
    ZOV_IMAGE_HEADER header = zovImageHeader(
        int(xwd.width), int(xwd.height), indexed ? int(xwd.depth) : 24, descriptions[std::min(xwd.visualClass, 6u)]);
    header.flags = indexed ? ZOV_LINE_BYTE_PER_PIXEL : 0;
    constexpr uint32_t deepScreen = 30;
    // The lines carry 8 bits for each channel, so the 10 bits of the file are reported separately.
    if (xwd.depth == deepScreen)
        zovReportFileDepth(&header, 10, 3);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = readLines(stream, ctx, xwd);
    // A palette goes along only if colour entries or masks supplied one. This call is made even
    // when a line failed, and the status is returned after it.
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, indexed && (xwd.colorCount || xwd.hasMasks()) ? palette : nullptr);
    return status;
}

static const ZOV_FORMAT rows[] = {
    { "xwd", "X Windows System dump", "xwd,x11", ZOV_FORMAT_TELLS_ALL, zovReadXwd },
};
static const ZovFormatFamily family(rows);
