// Slideshow files (".sld"): a header, one line for each option, one quoted line for each file.
#include "tools/slideshow/slideshowoptions.h"

#include "core/pathparts.h"
#include "platform/text.h"
#include "platform/wholefile.h"

#include <QDir>
#include <QFile>

// The first version's line is the beginning of the second's, so readSlideshowFile has to compare
// the whole line. A test of the beginning alone would take each version 2 file for version 1.
static const char header[] = "# Slide Show Sequence v2";
static const char headerOfVersion1[] = "# Slide Show Sequence";

namespace {

// Both have the same functions, so that one list of keys serves both directions.
class OptionReader {
public:
    // Splits at the first "=", so a value may contain more of them. Blanks are dropped from the
    // key: "Timer = 5" and "Timer=5" both give "Timer". A line without a key or with nothing at
    // all after the "=" is passed over, and the option keeps what it had.
    void addLine(const QString &line, bool blankBeforeValue)
    {
        const int equals = line.indexOf('=');
        const QString key = line.left(equals).remove(' ');
        if (equals < 1 || equals + 1 == line.size() || key.startsWith('#'))
            return;
        // Takes off just the one blank that OptionWriter puts there, so a text that begins with
        // blanks keeps them. "Info = " thus gives an empty text, while "Info=" has been dropped
        // above.
        const bool padded = blankBeforeValue && line[equals + 1] == ' ';
        // When a key comes twice, the later line wins.
        values.insert(key, line.mid(equals + (padded ? 2 : 1)));
    }

    bool has(const char *key) const { return values.contains(key); }
    QString text(const char *key) const { return values.value(key); }

    void field(const char *key, bool &value) const
    {
        if (has(key))
            value = text(key).toInt() != 0;
    }
    void field(const char *key, int &value) const
    {
        // Text that is no number gives 0 here, not the former value; only a missing key leaves the
        // option alone.
        if (has(key))
            value = text(key).toInt();
    }
    void field(const char *key, double &value) const
    {
        if (has(key))
            value = text(key).toDouble();
    }
    void field(const char *key, QString &value) const
    {
        if (has(key))
            value = text(key).replace("\\n", "\n");
    }
    void field(const char *key, QFont &value) const
    {
        // The font changes only when Qt can parse the text, as a failed fromString must not
        // replace the one that is set.
        if (QFont font; has(key) && font.fromString(text(key)))
            value = font;
    }
    void field(const char *key, QColor &value) const
    {
        // A missing key gives an empty text and so no parts, which makes a test with has()
        // needless. The order is red, green, blue, alpha.
        const QStringList parts = text(key).split(' ', Qt::SkipEmptyParts);
        if (parts.size() == 4)
            value = QColor(parts[0].toInt(), parts[1].toInt(), parts[2].toInt(), parts[3].toInt());
    }

private:
    QHash<QString, QString> values;
};

struct OptionWriter {
    // The brackets make a QString first; without them two character pointers would be added, which
    // doesn't compile.
    void line(const char *key, const QString &value) { text += key + (" = " + value) + '\n'; }

    void field(const char *key, bool value) { line(key, value ? "1" : "0"); }
    void field(const char *key, int value) { line(key, QString::number(value)); }
    void field(const char *key, double value) { line(key, QString::number(value, 'g', 6)); }
    // A line break would end the option's line, so it is written as the two characters "\n", which
    // the reader turns back.
    void field(const char *key, QString value) { line(key, value.replace('\n', "\\n")); }
    void field(const char *key, const QFont &value) { line(key, value.toString()); }
    void field(const char *key, const QColor &value)
    {
        line(key, QString("%1 %2 %3 %4").arg(value.red()).arg(value.green()).arg(value.blue()).arg(value.alpha()));
    }

    QString text;
};

} // namespace

// Instantiated with the reader and changeable options, or with the writer and constant ones. A key
// added here is read and written alike, and one that is renamed is no longer found in existing
// files. Effects, sound and files are dealt with by the callers.
template <class Lines, class Options>
static void listOptions(Lines &lines, Options &options)
{
    lines.field("UseTimer", options.useTimer);
    lines.field("Timer", options.timer);
    lines.field("Loop", options.loop);
    lines.field("FullScreen", options.fullScreen);
    lines.field("WinWidth", options.winWidth);
    lines.field("WinHeight", options.winHeight);
    lines.field("Stretch", options.stretch);
    lines.field("RandomOrder", options.randomOrder);
    lines.field("ShowInfo", options.showInfo);
    lines.field("Info", options.info);
    lines.field("TitleBar", options.titleBar);
    lines.field("OnTop", options.onTop);
    lines.field("CursorAutoHide", options.cursorAutoHide);
    lines.field("BackgroundColor", options.backgroundColor);
    lines.field("TextColor", options.textColor);
    lines.field("UseTextBackColor", options.useTextBackColor);
    lines.field("TextPosition", options.textPosition);
    lines.field("TextBackColor", options.textBackColor);
    lines.field("Opacity", options.opacity);
    lines.field("Font", options.font);
    lines.field("EffectDuration", options.effectDuration);
}

static QString withSlashes(const QString &path)
{
    return QString(path).replace('\\', '/');
}

// Most shows come from systems that write "\", but here it may also be a part of a name.
static QString pathFromFile(const QString &folder, const QString &text)
{
    // The folder is put in front without a separator, so it must end with one. "C:/a.jpg" counts
    // as absolute on each system, also where Qt would call it relative.
    const auto absolute = [&](const QString &path) {
        const bool hasDrive = path.size() > 2 && path[0].isLetter() && path[1] == ':' && path[2] == '/';
        return hasDrive || QDir::isAbsolutePath(path) ? path : folder + path;
    };
    const QString exact = absolute(text);
    // With the folder "/shows/", the text "pics\a.jpg" is first looked for as a single name in it.
    // If there is none, the result is "/shows/pics/a.jpg", whether that exists or not. Text
    // without a backslash costs no look at the disk.
    return text.contains('\\') && !QFile::exists(exact) ? absolute(withSlashes(text)) : exact;
}

static void readVersion2(const OptionReader &lines, const QString &folder, SlideshowOptions &options)
{
    listOptions(lines, options);
    if (lines.has("Audio"))
        options.audioFile = pathFromFile(folder, lines.text("Audio"));
    // There is no key of its own for this switch: the line "Effects" is there or it isn't. Without
    // it the list of effects stays as it was.
    options.useEffects = lines.has("Effects");
    if (!options.useEffects)
        return;
    // Otherwise the numbers would be added to those already in the options, such as the default 1.
    options.effects.clear();
    for (const QString &effect : lines.text("Effects").split(' ', Qt::SkipEmptyParts))
        options.effects += effect.toInt();
}

static void readVersion1(const OptionReader &lines, const QString &folder, SlideshowOptions &options)
{
    options.useEffects = false;
    // The line "Timer" is switch and value in one: "Timer=5" gives true and 5, no such line gives
    // false and 1.
    options.useTimer = lines.has("Timer");
    options.timer = 1;
    lines.field("Timer", options.timer);
    lines.field("Loop", options.loop);
    lines.field("FullScreen", options.fullScreen);
    lines.field("Stretch", options.stretch);
    lines.field("RandomOrder", options.randomOrder);
    lines.field("TitleBar", options.titleBar);
    lines.field("OnTop", options.onTop);
    lines.field("ShowText", options.showInfo);
    lines.field("WinWidth", options.winWidth);
    lines.field("WinHeight", options.winHeight);
    if (lines.has("Text")) {
        lines.field("Text", options.info);
        // Placeholders stand in round brackets in version 1, so "(Filename)" becomes "{Filename}".
        // This changes each round bracket in the text.
        options.info.replace('(', '{').replace(')', '}');
    }
    if (lines.has("SoundFilename")) {
        QString sound = lines.text("SoundFilename");
        if (sound.size() > 1 && sound.startsWith('"') && sound.endsWith('"'))
            sound = sound.mid(1, sound.size() - 2);
        options.audioFile = pathFromFile(folder, sound);
    }
    const auto readColor = [&](const char *key, QColor &color) {
        // Hexadecimal with red in the lowest byte: "FF8000" gives red 0, green 128 and blue 255.
        // The blank after "=" is still there in version 1, hence the trimming. Alpha isn't part of
        // the number and stays.
        const uint value = lines.text(key).trimmed().toUInt(nullptr, 16);
        if (lines.has(key))
            color = QColor(value & 0xFF, value >> 8 & 0xFF, value >> 16 & 0xFF, color.alpha());
    };
    readColor("BackgroundColor", options.backgroundColor);
    readColor("TextColor", options.textColor);
    if (lines.has("TextOpacity"))
        options.textColor.setAlpha(qBound(0, lines.text("TextOpacity").toInt(), 255));
}

// Empty for any other line. A name of one letter has always been taken for a mistake.
static QString quotedPath(const QString &line, bool version1)
{
    if (line.size() < 4 || !line.startsWith('"'))
        return QString();
    const int lastQuote = line.lastIndexOf('"');
    // Version 1 ignores what follows the last quote: of "a.jpg" 5 it takes a.jpg. Where the
    // closing quote is missing, it takes the rest of the line. Version 2 simply cuts off the first
    // and the last character.
    return version1 ? line.mid(1, lastQuote > 1 ? lastQuote - 1 : -1) : line.mid(1, line.size() - 2);
}

static QString folderOfShow(const QString &path)
{
    return folderOfPath(QFileInfo(path).absoluteFilePath());
}

bool readSlideshowFile(const QString &path, SlideshowOptions &options)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return false;
    // The limit keeps a large file of another kind from being read as one line. A first line cut
    // off at 100 bytes is longer than both headers and can't match.
    QByteArray first = file.readLine(100).replace("\r\n", "\n");
    if (first.startsWith("\xEF\xBB\xBF"))
        first.remove(0, 3);
    if (first.endsWith('\n'))
        first.chop(1);
    const bool version1 = first == headerOfVersion1;
    if (!version1 && first != header)
        return false;

    // Goes on behind the header, as readLine has moved the position. From here on the file counts
    // as a slideshow, and the options may be changed.
    const QByteArray bytes = file.readAll();
    const QString text = version1 ? platform::textFromLocal(bytes) : QString::fromUtf8(bytes);
    const QString folder = folderOfShow(path);
    OptionReader lines;
    options.files.clear();
    for (QString line : text.split('\n')) {
        if (line.endsWith('\r'))
            line.chop(1);
        // The quote is tested first, since a file name may contain "=" and would otherwise end up
        // among the options.
        if (!line.startsWith('"'))
            lines.addLine(line, !version1);
        else if (const QString name = quotedPath(line, version1); !name.isEmpty())
            options.files += pathFromFile(folder, name);
    }
    // Only now, when all lines are collected, so their order in the file doesn't matter.
    version1 ? readVersion1(lines, folder, options) : readVersion2(lines, folder, options);
    return true;
}

static QString relativePath(const QString &path, const QString &folder)
{
    // What lies outside the show's folder keeps its full path.
    if (!path.startsWith(folder))
        return path;
    const QString rest = path.mid(folder.size());
    return rest.size() < 2 ? "./" + rest : rest; // or the reader would pass it over
}

bool writeSlideshowFile(const QString &path, const SlideshowOptions &options, bool relativePaths)
{
    OptionWriter lines;
    lines.text = header + QString('\n');
    listOptions(lines, options);
    // The reader takes the line itself for the switch, so it must be missing when effects are off.
    // The chosen effects are then not stored.
    if (options.useEffects) {
        QString effects;
        for (const int effect : options.effects)
            effects += QString::number(effect) + ' ';
        lines.line("Effects", effects);
    }
    const QString folder = folderOfShow(path);
    const auto nameOf = [&](const QString &file) {
        return QDir::toNativeSeparators(relativePaths ? relativePath(file, folder) : file);
    };
    if (!options.audioFile.isEmpty())
        lines.line("Audio", nameOf(options.audioFile));
    for (const QString &file : options.files)
        lines.text += '"' + nameOf(file) + "\"\n";
    return platform::writeWholeFile(path, platform::WriteAs::thisFile(path), lines.text.toUtf8());
}
