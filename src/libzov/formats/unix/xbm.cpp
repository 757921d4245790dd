// X bitmaps: C source with the size as two macros and the pixels as an array, 1 for black.
#include "libzov/core/pixellayout.h"
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <string>

// Goes through the defines in order and gives the number of the first whose name ends in
// nameEnding, so the prefix is free: "x_width 20" answers for "width". 0 when none fits.
static int macroValue(const std::string &head, const char *nameEnding)
{
    for (size_t at = 0; (at = head.find("#define", at)) != head.npos; ++at) {
        char name[256];
        long value;
        // The limits keep the name and its end mark inside 256 bytes, and the number short enough
        // for an int. A define without a number is passed over.
        if (std::sscanf(head.c_str() + at, "#define %255s %9ld", name, &value) != 2)
            continue;
        const std::string_view text = name, ending = nameEnding;
        if (text.size() >= ending.size() && text.substr(text.size() - ending.size()) == ending)
            return int(value);
    }
    return 0;
}

// -1 when the array ends.
static int nextValue(FILE *file)
{
    int c;
    // Going on to the x skips commas, blanks and the 0 before it; the hex digits follow at once.
    while ((c = getc_unlocked(file)) != 'x' && c != 'X') {
        if (c == EOF || c == '}')
            return -1;
    }
    unsigned value;
    return std::fscanf(file, "%4x", &value) == 1 ? int(value & 0xFFFF) : -1;
}

static int loadXbm(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr size_t longestHead = 16384;
    std::string head;
    // Eats the brace too, so nextValue starts inside the array.
    for (int c; head.size() < longestHead && (c = getc_unlocked(stream->file)) != EOF && c != '{';)
        head += char(c);
    ZOV_IMAGE_HEADER header = zovImageHeader(macroValue(head, "width"), macroValue(head, "height"), 1);
    if (int status = zovLoadBegin(ctx, &header))
        return status;

    // X10 kept 16 pixels in each value.
    const int valueSize = head.find("short", head.rfind("#define")) != head.npos ? 2 : 1;
    const int status = zovFillLines(ctx, [&](int, uint8_t *line) {
        // Each line starts on a new value: with 8 pixels a value, 20 pixels take three.
        for (int x = 0; x < header.width; x += 8 * valueSize) {
            const int value = nextValue(stream->file);
            if (value < 0)
                return ZOV_READ_ERROR;
            // The low byte comes first, and its lowest bit is the leftmost pixel, so 0x01 turns
            // into 0x80.
            for (int byte = 0; byte < valueSize; ++byte)
                *line++ = zovReversedBits(uint8_t(unsigned(value) >> 8 * byte));
        }
        return ZOV_OK;
    });
    zovLoadEnd(ctx, ZOV_PALETTE_INVERTED);
    return status;
}

static int zovWriteXbm(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->sourceType != ZOV_BINARY)
        return ZOV_TYPE_NOT_WRITABLE;
    ZOV_SAVE_HEADER header = zovSaveHeader(1, ZOV_LINE_WHITE_IS_ZERO);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        // macroValue finds these names by their endings, and without "short" the loader takes 8
        // pixels a value.
        zovPrintf(
            stream, "#define x_width %d\n#define x_height %d\nstatic char x_bits[] = {\n", ctx->width, ctx->height);
        const int status = zovForEachLine(ctx, header, [&](const uint8_t *line) {
            for (int i = 0; i < header.bytesPerPlane; ++i)
                zovPrintf(stream, "0x%02x, ", zovReversedBits(line[i]));
            zovWriteString(stream, "\n");
            return ZOV_OK;
        });
        zovWriteString(stream, "}; \n");
        return status;
    });
}

static const ZOV_FORMAT rows[] = {
    { "xbm", "X11 Bitmap", "xbm,bm", ZOV_FORMAT_TELLS_ALL, loadXbm, zovWriteXbm, zovBinarySaveTypes },
};
static const ZovFormatFamily family(rows);
