// X pixmaps: C source with an array of strings that holds the size, the colours and the pixels.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/unix/xcolors.h"

#include <algorithm>
#include <array>
#include <sstream>
#include <unordered_map>
#include <vector>

namespace {

// A colour's index is its place in the file, the same in entries and in the palette; indexByCode
// leads to it from the characters of a pixel.
struct XpmColors {
    std::vector<std::array<uint8_t, 4>> entries; // R, G, B, A
    std::unordered_map<std::string, int> indexByCode;
    // Stays -1 without a colour "None", else holds the first such colour.
    int transparentIndex = -1;
};

} // namespace

static void skipComment(FILE *file)
{
    for (int previous = 0, c; (c = getc_unlocked(file)) != EOF && !(previous == '*' && c == '/');)
        previous = c;
}

// Gives what stands between the next two quotes. Comments before the string are skipped, because a
// quote inside one would pass for its start. False when the file ends before the closing quote.
static bool readString(FILE *file, std::string *text)
{
    int c;
    for (int previous = 0; (c = getc_unlocked(file)) != '"'; previous = c) {
        if (c == EOF)
            return false;
        if (previous == '/' && c == '*')
            skipComment(file);
    }
    for (text->clear(); (c = getc_unlocked(file)) != '"' && c != EOF;)
        *text += char(c);
    return c == '"';
}

// A line offers the colour for several kinds of screen: "c red m black".
static std::string bestColorText(const std::string &offers)
{
    // Best first: the search below takes the first key that has a value.
    static const char *const keys[] = { "c", "g", "g4", "m", "s" };
    std::string values[std::size(keys)], *current = nullptr;
    std::istringstream words(offers);
    for (std::string word; words >> word;) {
        const auto key = std::find(std::begin(keys), std::end(keys), word);
        // A word counts as a key only once the key before it has a value, so in "s m c red" the m
        // is the value of s. Further words are joined: "c light blue" gives "lightblue".
        if (key != std::end(keys) && (!current || !current->empty()))
            current = &values[key - keys];
        else if (current)
            *current += word;
    }
    // The search leaves out the last element, which is returned, perhaps empty, when the others
    // have no value.
    return *std::find_if(values, std::end(values) - 1, [](const std::string &value) { return !value.empty(); });
}

static int readColors(FILE *file, int count, size_t codeLength, XpmColors *colors)
{
    std::string line;
    for (int i = 0; i < count; ++i) {
        if (!readString(file, &line) || line.size() < codeLength)
            return ZOV_READ_ERROR;
        const std::string text = bestColorText(line.substr(codeLength));
        // Unknown names and "None" give black.
        const uint32_t color = zovParseXColor(text).value_or(0);
        const bool transparent = zovStrICmp(text.c_str(), "None") == 0;
        if (transparent && colors->transparentIndex < 0)
            colors->transparentIndex = i;
        colors->entries.push_back(
            { uint8_t(color >> 16), uint8_t(color >> 8), uint8_t(color), uint8_t(transparent ? 0 : 255) });
        // The image has one transparent index, so later transparent colours lead to the first:
        // with "None" at 2 and 5, both codes give 2. Entry 5 is still added, or the indices after
        // it would shift.
        colors->indexByCode[line.substr(0, codeLength)] = transparent ? colors->transparentIndex : i;
    }
    return ZOV_OK;
}

static int readPixels(FILE *file, ZOV_LOAD_CONTEXT *ctx, size_t codeLength, const XpmColors &colors)
{
    const int width = ctx->header.width, channels = ctx->header.bitCount / 8;
    std::string text;
    return zovFillLines(ctx, [&](int, uint8_t *line) {
        // Checked once for the line, so that each substr below has its full length.
        if (!readString(file, &text) || text.size() < width * codeLength)
            return ZOV_READ_ERROR;
        for (int x = 0; x < width; ++x) {
            const auto found = colors.indexByCode.find(text.substr(x * codeLength, codeLength));
            if (found == colors.indexByCode.end())
                return ZOV_CORRUPT;
            // Direct colour copies R, G, B and, with 4 channels, A; an indexed image gets the
            // index itself.
            if (channels > 1)
                line = std::copy_n(colors.entries[found->second].data(), channels, line);
            else
                *line++ = uint8_t(found->second);
        }
        return ZOV_OK;
    });
}

static int loadXpm(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    char start[64];
    if (std::string_view(start, zovRead(start, 1, sizeof start, stream)).find("/* XPM") == std::string_view::npos)
        return ZOV_NOT_THIS_FORMAT;
    // The probe has read past the start, maybe over the size string too.
    zovSeek(stream, 0);
    std::string sizes;
    int width, height, count, codeLength, hotSpot;
    // Nine characters always fit an int. hotSpot only serves to show that a fifth number is there.
    const int numbers = readString(stream->file, &sizes)
        ? std::sscanf(sizes.c_str(), "%9d %9d %9d %9d %9d", &width, &height, &count, &codeLength, &hotSpot)
        : 0;
    if (numbers < 4 || count < 1 || codeLength < 1)
        return ZOV_CORRUPT;
    XpmColors colors;
    if (int status = readColors(stream->file, count, codeLength, &colors))
        return status;

    if (numbers > 4 || sizes.find("XPMEXT") != sizes.npos)
        ctx->account.addMetadata();
    // A byte can tell 256 colours apart; with more, the pixels are stored as RGB, or as RGBA if
    // one is transparent.
    const bool indexed = count <= 256;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height,
        indexed                           ? zovBitsForColors(count)
            : colors.transparentIndex < 0 ? 24
                                          : 32);
    uint8_t palette[256][3] = {};
    if (indexed) {
        header.flags = ZOV_LINE_BYTE_PER_PIXEL;
        header.transparentIndex = int16_t(colors.transparentIndex);
        for (int i = 0; i < count; ++i)
            std::copy_n(colors.entries[i].data(), 3, palette[i]);
    }
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = readPixels(stream->file, ctx, codeLength, colors);
    zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, indexed ? palette : nullptr);
    return status;
}

// A C identifier: a quote or a comment mark in the file's name would break the file, and none begins with a digit.
static std::string arrayNameFor(std::string_view file)
{
    std::string name(file.substr(0, file.rfind('.')));
    if (!name.empty() && std::isdigit(uint8_t(name[0])))
        name.insert(0, 1, '_');
    // The test against 127 keeps letters of the locale out: "my-icon.xpm" gives my_icon_xpm.
    std::replace_if(
        name.begin(), name.end(), [](unsigned char c) { return c > 127 || !std::isalnum(c); }, '_');
    return name.empty() ? "Lumora" : name + "_xpm";
}

static int zovWriteXpm(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    if (ctx->sourceType == ZOV_TRUE_COLOR)
        return ZOV_TYPE_NOT_WRITABLE;
    ZOV_SAVE_HEADER header = zovIndexedSaveHeader(8, ZOV_LINE_BYTE_PER_PIXEL);
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) {
        // One character is enough for up to 63 colours; otherwise two serve as digits to base 64:
        // index 70 is 1 and 6, written ".d".
        const int count = ctx->colorsUsed, codeLength = count < 64 ? 1 : 2;
        const auto writeCode = [=](int index) {
            static const char alphabet[] = "`.#abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789";
            if (codeLength == 2)
                zovWriteByte(alphabet[index / 64], stream);
            zovWriteByte(alphabet[index % 64], stream);
        };
        zovPrintf(stream, "/* XPM */\nstatic char *%s[] = {\n", arrayNameFor(zovFileNameOf(*source)).c_str());
        zovWriteString(stream, "/* width height num_colors chars_per_pixel */\n");
        zovPrintf(stream, "\"   %3d   %3d   %6d            %1d\",\n/* colors */\n", ctx->width, ctx->height, count,
            codeLength);
        for (int i = 0; i < count; ++i) {
            const uint8_t *color = header.palette + 3 * i;
            zovWriteByte('"', stream);
            writeCode(i);
            if (i == ctx->transparentIndex)
                zovWriteString(stream, " c None\",\n");
            else
                zovPrintf(stream, " c #%02x%02x%02x\",\n", color[0], color[1], color[2]);
        }

        zovWriteString(stream, "/* pixels */\n");
        // Counts down because the last line takes no comma but closes the array.
        int linesLeft = ctx->height;
        return zovForEachLine(ctx, header, [&](const uint8_t *line) {
            zovWriteByte('"', stream);
            std::for_each(line, line + ctx->width, writeCode);
            zovWriteString(stream, --linesLeft ? "\",\n" : "\"\n};\n");
            return ZOV_OK;
        });
    });
}

static const ZOV_FORMAT rows[] = {
    { "xpm", "X11 Pixmap", "xpm,pm", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, loadXpm, zovWriteXpm, zovGifSaveTypes },
};
static const ZovFormatFamily family(rows);
