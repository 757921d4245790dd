/*
 * Translates scripts made of command lines into actions of the registry with their parameters. For
 * each line a Words object hands out the words from left to right; findCommand() picks the row of
 * the table, and readParams() takes the words that this row asks for. Reading a word uses it up,
 * so the order of the statements in the readers is the order of the words in a line and can't be
 * changed freely. Lines that lead to no action are collected by name as unknown steps.
 */
#include "tools/convert/scripts/scripttext.h"

#include "core/pathparts.h"
#include "tools/actions/actionregistry.h"

#include <QColor>
#include <QFile>

#include <charconv>

namespace {

// The words of one line. Past its end they are empty, and numbers 0.
class Words {
public:
    explicit Words(const QString &line)
        : rest(line)
    {
    }

    QString next();
    int nextNumber() { return leadingNumber<int>(next()); }
    double nextReal() { return leadingNumber<double>(next()); }
    QColor nextColor();

    template <typename Number>
    static Number leadingNumber(const QString &word);

private:
    // What has not been read yet; next() cuts each word off its front.
    QString rest;
};

struct Command {
    const char *name;
    const char *secondWord;
    const char *action; // as today's scripts call it
    // "key:kind" takes the next word as a number (i), real (r), switch (b), colour (c) or text (t);
    // "key=value" is fixed.
    const char *params;
    // For commands whose words need more than a plain conversion; null where the text in params is
    // enough.
    void (*readParams)(Words &words, ProcessParams &params) = nullptr;
};

} // namespace

// A word ends at the next space, or at the closing quote if it began with one, and that end mark
// is dropped too. From "Arial Black" in quotes and then 12, the first call gives both words of the
// name and the second gives 12. Without an end mark the word is the whole rest, and later calls
// give empty words.
QString Words::next()
{
    int start = 0;
    while (start < rest.size() && rest[start].isSpace())
        ++start;
    const bool quoted = start < rest.size() && rest[start] == '"';
    start += quoted;
    const int found = rest.indexOf(quoted ? '"' : ' ', start), end = found < 0 ? rest.size() : found;
    const QString word = rest.mid(start, end - start);
    rest = rest.mid(end + 1);
    return word;
}

// Reads as far as the text is a number, whatever the locale: "50%" gives 50, "12)" gives 12. A
// word without leading digits, or a number too large for the type, leaves 0. from_chars() accepts
// neither leading spaces nor a plus sign, hence the trimming and the skipped character.
template <typename Number>
Number Words::leadingNumber(const QString &word)
{
    const QByteArray text = word.trimmed().toLatin1();
    Number number = 0;
    std::from_chars(text.startsWith('+') ? text.begin() + 1 : text.begin(), text.end(), number);
    return number;
}

// Red and green are read in a declaration of their own because C++ doesn't fix the order in which
// a call's arguments are evaluated. The masks keep the low byte, so 256 becomes 0.
QColor Words::nextColor()
{
    const int red = nextNumber() & 0xFF, green = nextNumber() & 0xFF;
    return QColor(red, green, nextNumber() & 0xFF);
}

// Red is in the lowest byte: 255 is red, 65280 green and 16711680 blue.
static QColor packedColor(int value)
{
    return QColor(value & 0xFF, value >> 8 & 0xFF, value >> 16 & 0xFF);
}

// The largest of the numbers of colours that the step offers.
static int offeredCount(int wanted, const QList<int> &offered)
{
    // The list has to be ascending, as the last candidate that is not above the wanted number
    // wins. Of 4 to 256, a wanted 100 gives 64; a wanted 2 is below them all and gives the first,
    // 4.
    int count = offered.first();
    for (int candidate : offered)
        count = candidate <= wanted ? candidate : count;
    return count;
}

static void readGrey(Words &words, ProcessParams &params)
{
    params.add("method", 2);
    // The word for dithering comes before the number of greys, so these two lines can't be
    // swapped.
    params.add("dither", words.nextNumber() ? 1 : 0);
    params.add("ncompo", offeredCount(words.nextNumber(), { 4, 8, 16, 32, 64, 128, 256 }));
}

static void readColors(Words &words, ProcessParams &params)
{
    const int dither = words.nextNumber();
    params.add("method", 1);
    // 2 becomes 5, any other number but 0 becomes 1.
    params.add("dither", dither == 2 ? 5 : dither ? 1 : 0);
    params.add("ncompo", offeredCount(words.nextNumber(), { 8, 16, 32, 64, 128, 216, 256 }));
}

static void readBinary(Words &words, ProcessParams &params)
{
    static const QHash<QString, int> methods
        = { { "floyd", 5 }, { "halft45", 2 }, { "halft90", 3 }, { "nodither", 0 } };
    params.add("method", 0);
    // A word that is not in the table, or none at all, gives 1.
    params.add("dither", methods.value(words.next(), 1));
}

// "50%" is a share of the picture; "#50" is added to it.
struct SizeWords {
    // Takes two words. The form of the width decides for both, so the height is expected to be
    // written the same way. mid(relative) drops one character when the flag is set, which turns
    // "#50" into 50; a "%" may stay, as the number ends before it.
    explicit SizeWords(Words &words)
    {
        const QString width = words.next(), height = words.next();
        relative = width.startsWith('#');
        percent = !relative && width.endsWith('%');
        this->width = Words::leadingNumber<int>(width.mid(relative));
        this->height = Words::leadingNumber<int>(height.mid(relative));
    }

    bool relative, percent;
    int width, height;
};

// A closing bracket in this place means that the word was left out, which gives 1. On a line that
// has ended without a bracket the word is empty and gives 0.
static int orientationOf(const QString &word)
{
    return word.startsWith(')') ? 1 : Words::leadingNumber<int>(word);
}

static void readResize(Words &words, ProcessParams &params)
{
    // The position in the list is the value of "resample": "linear" gives 1, "lanczos" 7. The
    // empty name holds place 0 for a missing word, and an unknown one is raised from -1 to 0.
    static const QStringList filters
        = { "", "linear", "hermite", "gaussian", "bell", "bspline", "mitchell", "lanczos", "hanning", "cubic" };
    const int ratio = words.nextNumber(), filter = qMax(0, filters.indexOf(words.next()));
    const SizeWords size(words);
    // The word between the size and the orientation has no parameter here, but has to be used up
    // to reach the next one.
    words.next();
    params.add("mode", 0);
    params.add("unit", size.percent ? 1 : 0);
    params.add("width", size.width);
    params.add("height", size.height);
    params.add("ratio", ratio);
    params.add("resample", filter);
    params.add("orientation", orientationOf(words.next()));
}

static void readCanvas(Words &words, ProcessParams &params)
{
    const int ratio = words.nextNumber();
    const SizeWords size(words);
    params.add("mode", 0);
    params.add("unit", size.percent ? 1 : 0);
    // A share goes into parameters of its own, so "50%" sets "width2" while "50" and "#50" set
    // "width".
    params.add(size.percent ? "width2" : "width", size.width);
    params.add(size.percent ? "height2" : "height", size.height);
    params.add("relative", size.relative);
    params.add("ratio", ratio);
    params.add("position", words.nextNumber());
    params.add("color", words.nextColor());
    params.add("alpha", 255);
    params.add("orientation", orientationOf(words.next()));
}

static void readDeinterlace(Words &words, ProcessParams &params)
{
    // Any word but "even" gives 0, a missing one too; the same holds for "dup" below.
    params.add("eliminate", words.next() == QLatin1String("even") ? 1 : 0);
    params.add("new_fields", words.next() == QLatin1String("dup") ? 2 : 0);
}

static void readWatermark(Words &words, ProcessParams &params)
{
    params.add("filename", words.next());
    // Left out, the opacity is 100 and not the 0 that an empty word would give. The numbers after
    // it become 0 when the line has ended.
    const QString opacity = words.next();
    // The next word may be the closing bracket.
    params.add("opacity", opacity.isEmpty() || opacity == ")" ? 100 : Words::leadingNumber<int>(opacity));
    params.add("position", words.nextNumber());
    params.add("no_alpha", words.nextNumber());
    params.add("delta_x", words.nextNumber());
    params.add("delta_y", words.nextNumber());
}

static void readText(Words &words, ProcessParams &params)
{
    // Both colours come first in the line, though they are added further down.
    const QColor textColor = packedColor(words.nextNumber()), fillColor = packedColor(words.nextNumber());
    params.add("fontName", words.next());
    // The sign is turned round: 24 in the script is stored as -24.
    params.add("fontSize", -words.nextNumber());
    params.add("isItalic", words.nextNumber());
    params.add("isBold", words.nextNumber());
    // The word has the opposite sense: 0 switches the fill on.
    params.add("useFill", words.nextNumber() == 0);
    params.add("position", words.nextNumber());
    params.add("marginX", words.nextNumber());
    params.add("marginY", words.nextNumber());
    // The double bar has to be replaced first, or it would become two single breaks. "a||b|c"
    // gives "\r\n" after a and "\r" after b.
    params.add("text", words.next().replace("||", "\r\n").replace('|', '\r'));
    params.add("textColor", textColor);
    params.add("fillColor", fillColor);
    // From here on come parameters for which the line has no words; they get fixed values.
    for (const char *name : { "angle", "align" })
        params.add(name, 0);
    for (const char *name : { "isUnderline", "isStrike", "useBorder", "useOutline" })
        params.add(name, false);
    for (const char *name : { "textOpacity", "borderOpacity", "fillOpacity", "outlineOpacity" })
        params.add(name, 100);
    for (const char *name : { "borderColor", "outlineColor" })
        params.add(name, QColor());
    params.add("borderSize", 1);
}

// Entries with a colon take words in the order in which they stand, so "crop( 10 20 300 200 )"
// sets value_1 to 10 and value_4 to 200. Entries with "=" take no word and hold whole numbers. The
// first row of a name tells whether a second word is read at all, so a name with several forms
// needs one in its first row, which is also the default form.
static const Command commands[] = {
    { "truecolors", "", "Change_color_depth", "method=3" },
    { "addalpha", "", "Change_color_depth", "method=4 alpha=255" },
    { "grey", "", "Change_color_depth", "", readGrey },
    { "colors", "", "Change_color_depth", "", readColors },
    { "binary", "", "Change_color_depth", "", readBinary },
    { "resize", "", "Resize", "", readResize },
    { "canvas", "", "Canvas_resize", "", readCanvas },
    { "crop", "", "Crop", "method=0 value_1:i value_2:i value_3:i value_4:i" },
    { "dpi", "", "Set_DPI", "keep:b x:i y:i" },
    { "xflip", "", "Mirror", "method=1" },
    { "yflip", "", "Mirror", "method=0" },
    { "rotate", "", "Rotate", "angle:r smooth:i color:c" },
    { "autocrop", "", "Automatic_crop", "method=1 position=0 tolerance:i color:c" },
    { "autodeskew", "", "Automatic_deskew", "color:c" },
    { "text", "", "Text", "", readText },
    { "watermark", "", "Watermark", "", readWatermark },
    { "replace", "", "Replace_color", "src_color:c dst_color:c tolerance=1" },
    { "extract", "", "Extract_channel", "channel:i" },
    { "clean", "", "Clean_metadata", "flags:i" },
    { "icc_convert", "", "ICC_convert",
        "input_profile:t output_profile:t ignore_embedded:i black_compensation:i rendering:i" },
    { "autolevels", "", "Automatic_levels", "" },
    { "autocontrast", "", "Automatic_contrast", "" },
    { "negate", "", "Negative", "" },
    { "brightness", "", "Adjust", "brightness:i contrast=0 gamma=1" },
    { "contrast", "", "Adjust", "brightness=0 contrast:i gamma=1" },
    { "gamma", "", "Adjust", "brightness=0 contrast=0 gamma:r" },
    { "balance", "", "Color_balance", "red:i green:i blue:i" },
    { "log", "", "Logarithmic_LUT", "" },
    { "solarize", "", "Solarize", "value:i" },
    { "posterize", "", "Posterize", "count:i" },
    { "normalize", "", "Normalize", "" },
    { "equalize", "", "Equalize", "" },
    { "conbright", "", "Conbright", "value:i" },
    { "gammasat", "", "Gammasat", "value:r" },
    { "hls", "", "HLS", "hue:i lightness:i saturation:i" },
    { "sepia", "", "Sepia", "value:i" },
    { "levels", "", "Black_White_Points", "black:i white:i" },
    { "normex", "", "Normalize_Ex", "black:r white:r expansion:r" },
    { "align", "", "Align_histogram", "black:r white:r align:r" },
    { "shadow", "", "Shadow-Highlight", "shadow:i highlight:i" },
    { "edetail", "", "Enhance_detail", "" },
    { "efocus", "", "Enhance_focus", "" },
    { "eedge", "", "Enhance_edges", "value:i" },
    { "frestore", "", "Focus_restoration", "" },
    { "edgedetect", "light", "Edge_detect", "type=0" },
    { "edgedetect", "medium", "Edge_detect", "type=1" },
    { "edgedetect", "heavy", "Edge_detect", "type=2" },
    { "emboss", "", "Emboss", "" },
    { "embossmore", "", "Emboss_more", "" },
    { "average", "", "Average", "size:i" },
    { "soften", "", "Soften", "value:i" },
    { "blur", "", "Blur", "value:i" },
    { "gauss", "", "Gaussian_blur", "size:i" },
    { "maximum", "", "Maximum", "size:i" },
    { "minimum", "", "Minimum", "size:i" },
    { "medianb", "", "Median_box", "size:i" },
    { "medianc", "", "Median_cross", "size:i" },
    { "sharpen", "", "Sharpen", "value:i" },
    { "noise", "reduce", "Reduce_noise", "" },
    { "noise", "uniform", "Add_noise", "type=3 value:r" },
    { "noise", "gaussian", "Add_noise", "type=0 value:r" },
    { "noise", "laplacian", "Add_noise", "type=1 value:r" },
    { "noise", "poisson", "Add_noise", "type=2 value:r" },
    { "border3d", "", "Border_3D", "size:i color:c" },
    { "mosaic", "", "Mosaic", "value:i" },
    { "slice", "", "Slice", "" },
    { "tile", "", "Tile", "value:i" },
    { "shear", "", "Shear", "" },
    { "oil", "", "Oil_painting", "value:i" },
    { "swirl", "", "Swirl", "value:i" },
    { "spread", "", "Spread", "value:i" },
    { "lens", "", "Lens", "value:i" },
    { "waves", "", "Waves", "value1:r value2:r value3:r" },
    { "deinter", "", "De-interlace", "", readDeinterlace },
};

// The type of the result follows the kind; "t" is handled by the default branch.
static QVariant nextValue(Words &words, char kind)
{
    switch (kind) {
    case 'i':
        return words.nextNumber();
    case 'r':
        return words.nextReal();
    case 'b':
        return words.nextNumber() != 0;
    case 'c':
        return words.nextColor();
    default:
        return words.next();
    }
}

static ProcessParams readParams(const Command &command, Words &words)
{
    ProcessParams params;
    if (command.readParams)
        command.readParams(words, params);
    const QStringList descriptions = QString(command.params).split(' ', Qt::SkipEmptyParts);
    for (const QString &description : descriptions) {
        // chopped(2) takes the colon and the letter of the kind off, so "angle:r" becomes "angle".
        const int equals = description.indexOf('=');
        if (equals > 0)
            params.add(description.left(equals), description.mid(equals + 1).toInt());
        else
            params.add(description.chopped(2), nextValue(words, description.back().toLatin1()));
    }
    return params;
}

// The first of a command's forms stands for one without its second word.
static const Command *findCommand(const QString &name, Words &words)
{
    const auto hasName = [&](const Command &command) { return name == QLatin1String(command.name); };
    const Command *first = std::find_if(std::begin(commands), std::end(commands), hasName);
    // A command with a single form is answered before any word is taken, since the next one is
    // already its first parameter.
    if (first == std::end(commands) || !*first->secondWord)
        return first == std::end(commands) ? nullptr : first;
    const QString secondWord = words.next();
    const auto isMeant = [&](const Command &command) {
        return hasName(command) && (secondWord.isEmpty() || secondWord == QLatin1String(command.secondWord));
    };
    const Command *found = std::find_if(first, std::end(commands), isMeant);
    // A second word that no row has gives null, and the line is then listed as an unknown step.
    return found == std::end(commands) ? nullptr : found;
}

bool readTextScript(const QString &path, const ActionRegistry &registry, Script *script)
{
    // 1048576 bytes. A larger file is refused before anything of it is read into memory.
    constexpr qint64 largestScript = 1 << 20;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly) || file.size() > largestScript)
        return false;

    Script read;
    read.name = PathParts(path).baseName;
    const QStringList lines = QString::fromUtf8(file.readAll()).split('\n');
    for (const QString &line : lines) {
        // Trimming also takes off the "\r" that Windows line ends leave after the split.
        Words words(line.trimmed());
        // The name ends at the bracket: "resize(" gives "resize", and a word without a bracket is
        // taken whole.
        const QString word = words.next(), name = word.left(word.indexOf('('));
        if (name.isEmpty() || name.startsWith(';') || name.startsWith('#'))
            continue;
        const Command *command = findCommand(name, words);
        // The words are read only once the registry has the action. A command that is in the table
        // but not in the registry counts as unknown too.
        if (ProcessBase *action = command ? registry.findByScriptName(command->action) : nullptr)
            read.actions.append({ action, readParams(*command, words) });
        else
            read.unknownSteps.append(name);
    }
    // loadScript() also comes here with files that failed as XML, so a text in which no step was
    // recognised must not pass for an empty script.
    if (read.actions.isEmpty())
        return false;
    *script = read;
    return true;
}
