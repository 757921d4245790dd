/*
 * Loads and saves how thumbnails look, and finds the colours for a file by its extension or
 * format. One list of fields serves both directions; the lists of varying length, such as label
 * rows and format colours, are read and written beside it in the same group. Loading starts from
 * the defaults and ends by filling the hash that the colour lookup reads. Whoever changes
 * formatColors afterwards has to call rebuildFormatColors, or the lookup goes on giving the old
 * colours.
 */
#include "core/thumbappearance.h"

#include "core/settingsfields.h"
#include "libzov/core/zov.h"

// Bounds the search for numbered keys to 0 through 255; it ends earlier at the first missing
// number.
static constexpr int maxFormatColors = 256;

// The direction decides whether a line reads into s or writes from it, so each key is tied to its
// member in one place. The strings are what users have stored: rename one and its old value is no
// longer found.
static void listFields(QSettings &settings, SettingsFields::Direction direction, ThumbAppearance &s)
{
    SettingsFields f(settings, direction, "Appearance");
    f.field("imageAlign", s.imageAlign);
    f.field("useLabelSpacing", s.useLabelSpacing);
    f.field("labelAlign", s.labelAlign);
    f.field("labelFont", s.labelFont);
    f.field("overlayIcons", s.overlayIcons);
    f.field("itemSpacing", s.itemSpacing);
    f.field("useShadow", s.useShadow);
    f.field("borderSize", s.borderSize);
    f.field("borderColor", s.borderColor);
    f.field("useThumbBackColor", s.useThumbBackColor);
    f.field("thumbBackColor", s.thumbBackColor);
    f.field("thumbBorderSize", s.thumbBorderSize);
    f.field("thumbBorderColor", s.thumbBorderColor);
    f.field("thumbPadding", s.thumbPadding);
    f.field("defaultLabelColor", s.defaultLabelColor);
    f.field("defaultLabelBColor", s.defaultLabelBColor);
    f.field("useFormatColor", s.useFormatColor);
    f.color("selectedColor", s.selectedColor);
    f.readOnly("detailColoredRating", s.detailColoredRating);
    f.readOnly("useVideoInfo", s.useVideoInfo);
    // The keys count from 1, the list from 0. Its present size sets how many are handled: after
    // the reset in load() these are the five defaults, customLabel-1 to customLabel-5.
    for (int i = 0; i < s.customLabels.size(); ++i)
        f.field(QString("customLabel-%1").arg(i + 1), s.customLabels[i]);
}

// Gives exactly lineCount colours, so that an index is a label line. The fallback is an invalid
// colour, which stands for the default one.
static QVector<QColor> readLineColors(QSettings &settings, const QString &prefix, int lineCount)
{
    QVector<QColor> colors;
    for (int line = 0; line < lineCount; ++line)
        colors.append(readColorSetting(settings, prefix + QString::number(line), QColor()));
    return colors;
}

// Works on the group that the caller has begun. childKeys() returns a list of its own, so removing
// keys inside the loop doesn't disturb it.
static void removeKeys(QSettings &settings, const QString &prefix)
{
    for (const QString &key : settings.childKeys()) {
        if (key.startsWith(prefix))
            settings.remove(key);
    }
}

static void saveLineColors(QSettings &settings, const QString &prefix, const QVector<QColor> &colors)
{
    // Lines with an invalid colour are not written, and there may be fewer lines than before.
    // Without this, going from five lines to three would leave the keys 3 and 4, whose colours
    // would come back with the next added line.
    removeKeys(settings, prefix);
    for (int line = 0; line < colors.size(); ++line) {
        if (colors[line].isValid())
            saveColorSetting(settings, prefix + QString::number(line), colors[line]);
    }
}

// The order of the numbers is the order of the list, and it matters: of two entries for the same
// extension the later one wins in the hash.
static QVector<ColourLabelInfo> readFormatColors(const QSettings &settings)
{
    QVector<ColourLabelInfo> colors;
    for (int i = 0; i < maxFormatColors; ++i) {
        const QVariant value = settings.value(QString("formatColor-%1").arg(i));
        if (!value.isValid())
            break;
        // Without quotes, as when edited by hand, a text with commas is read as a list.
        const QStringList parts = value.toStringList().join(',').split(',');
        // There is a first part even for an empty value, as split() then gives one empty string.
        // An entry without a text is skipped, but the numbers after it are still read.
        const QString text = parts.first();
        if (text.isEmpty())
            continue;
        // "[jpeg]" has 6 characters, so mid(1, 4) gives "jpeg", which is looked up as a format. A
        // text without the bracket gets -1 and is matched as an extension.
        const int index
            = text.startsWith('[') ? zovGetFormatIndexByName(text.mid(1, text.size() - 2).toLatin1().constData()) : -1;
        // value() gives an empty string where a part is missing, so an entry with only a text is
        // accepted too.
        colors.append({ text, index, colorFromText(parts.value(1)), colorFromText(parts.value(2)) });
    }
    return colors;
}

static void saveFormatColors(QSettings &settings, const QVector<ColourLabelInfo> &colors)
{
    // An invalid colour becomes an empty part but keeps its comma, so the text colour stays in
    // third place when there is no background.
    const auto textOf = [](const QColor &color) { return color.isValid() ? colorToText(color) : QString(); };
    // A shorter list would otherwise leave its old last entries, and reading would run on into
    // them.
    removeKeys(settings, "formatColor-");
    for (int i = 0; i < colors.size(); ++i) {
        const QStringList parts{ colors[i].text, textOf(colors[i].backColor), textOf(colors[i].textColor) };
        settings.setValue(QString("formatColor-%1").arg(i), parts.join(','));
    }
}

// Members without a key, such as displayWidth, also go back to their defaults here.
void ThumbAppearance::load(QSettings &settings)
{
    *this = ThumbAppearance();
    listFields(settings, SettingsFields::Load, *this);
    settings.beginGroup("Appearance");
    // A missing key keeps the default rows, while a stored empty text means no labels at all. "1
    // 55 2 " gives the rows 1, 55 and 2.
    if (settings.contains("thumbLabels")) {
        thumbLabels.clear();
        for (const QString &row : settings.value("thumbLabels").toString().split(' ', Qt::SkipEmptyParts))
            thumbLabels.append(row.toInt());
    }
    // Has to follow the reading of thumbLabels, whose size says how many colours there are.
    labelColors = readLineColors(settings, "labelColor-", thumbLabels.size());
    labelBColors = readLineColors(settings, "labelBColor-", thumbLabels.size());
    formatColors = readFormatColors(settings);
    settings.endGroup();

    // An empty list is never kept: who removes all entries gets the built-in ones at the next
    // load.
    if (formatColors.isEmpty())
        defaultFormatColors(formatColors);
    rebuildFormatColors();
}

void ThumbAppearance::save(QSettings &settings) const
{
    QString rows;
    for (int row : thumbLabels)
        rows += QString::number(row) + ' ';

    // The list of fields takes a reference it can also load into, so a const method has to give it
    // a copy.
    ThumbAppearance copy = *this;
    listFields(settings, SettingsFields::Save, copy);
    settings.beginGroup("Appearance");
    settings.setValue("thumbLabels", rows);
    saveLineColors(settings, "labelColor-", labelColors);
    saveLineColors(settings, "labelBColor-", labelBColors);
    saveFormatColors(settings, formatColors);
    settings.endGroup();
}

// Formats and extensions share one hash; the prefix keeps format 3, as "ext-3", apart from an
// extension "3".
static QString formatKey(int formatIndex)
{
    return "ext-" + QString::number(formatIndex);
}

void ThumbAppearance::rebuildFormatColors()
{
    formatColorHash.clear();
    for (const ColourLabelInfo &entry : qAsConst(formatColors)) {
        // "*.jpg" loses two characters, ".jpg" one and "jpg" none, so all three become the key
        // "jpg".
        const int prefixLength = entry.text.startsWith('*') ? 2 : entry.text.startsWith('.') ? 1 : 0;
        // insert() replaces what has the same key, so the last entry in the list counts.
        formatColorHash.insert(
            entry.formatIndex != -1 ? formatKey(entry.formatIndex) : entry.text.mid(prefixLength).toLower(), entry);
    }
}

// The extension comes without its dot, as the keys have none. It is tried first, so an entry for
// "jpg" goes before the one for the whole format.
ColourLabelInfo ThumbAppearance::formatColor(const QString &extension, int formatIndex) const
{
    const auto entry = formatColorHash.find(extension.toLower());
    return entry != formatColorHash.end() ? *entry : formatColorHash.value(formatKey(formatIndex));
}

// Appends to what is there, so the caller passes an empty list if it wants only these.
void ThumbAppearance::defaultFormatColors(QVector<ColourLabelInfo> &colors)
{
    static const struct {
        const char *name;
        QColor background;
    } builtIn[] = {
        { "jpeg", { 237, 237, 202 } },
        { "gif", { 220, 235, 220 } },
        { "png", { 232, 222, 220 } },
        { "bmp", { 227, 227, 255 } },
        { "tiff", { 192, 197, 235 } },
        { "tga", { 230, 255, 255 } },
        { "iff", { 247, 235, 235 } },
        { "sgi", { 247, 237, 242 } },
        { "pcx", { 235, 230, 230 } },
        { "psd", { 255, 255, 227 } },
        { "pcd", { 235, 215, 235 } },
        { "psp", { 237, 208, 163 } },
        { "pict", { 202, 202, 255 } },
        { "xpm", { 242, 227, 227 } },
        { "xbm", { 216, 216, 216 } },
        { "pbm", { 191, 191, 182 } },
        { "pgm", { 207, 207, 197 } },
        { "ppm", { 235, 225, 159 } },
        { "ras", { 255, 255, 227 } },
        { "wmf", { 187, 187, 187 } },
        { "emf", { 212, 212, 212 } },
        { "ico", { 217, 247, 227 } },
        { "cur", { 217, 247, 227 } },
        { "ani", { 217, 247, 227 } },
        { "fpx", { 229, 255, 255 } },
        { "jp2", { 237, 237, 202 } },
    };
    // The text is the name in brackets, as a user's entry would be. Only that is stored, not the
    // index, which is looked up again at each load.
    for (const auto &format : builtIn)
        colors.append(
            { QString("[%1]").arg(format.name), zovGetFormatIndexByName(format.name), format.background, Qt::black });
}
