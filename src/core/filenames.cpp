#include "core/filenames.h"

#include "core/pathparts.h"
#include "platform/entrynames.h"
#include "platform/lastslash.h"
#include "platform/paths.h"

#include <QFileInfo>

bool isNameTaken(const QString &path)
{
    const QFileInfo info(path);
    return info.exists() || info.isSymLink();
}

Spellings::Spellings(const QString &folder)
{
    for (const QString &name : platform::entryNames(folder))
        names.insert(platform::foldedName(name), name);
}

QString Spellings::find(const QString &name) const
{
    const QString folded = platform::foldedName(name);
    return names.contains(folded, name) ? name : names.value(folded);
}

QString pathOnDisk(const QString &path)
{
    const QString name = Spellings(folderOfPath(path)).find(fileNameOfPath(path));
    return name.isEmpty() ? path : folderOfPath(path) + name;
}

QString numberedFileName(const QString &folder, const QString &baseName, const QString &extension)
{
    QString stem = platform::withLastSlash(folder) + baseName;
    // Most cameras write "IMG_1.JPG", which a raw photo's "IMG_1.jpg" would replace on a memory card.
    const auto isTaken = [&] {
        return isNameTaken(stem + '.' + extension) || isNameTaken(stem + '.' + extension.toUpper())
            || isNameTaken(stem + '.' + extension.toLower());
    };
    for (int number = 1; isTaken(); ++number)
        stem = platform::withLastSlash(folder) + baseName + '_' + QString::number(number);
    return stem + '.' + extension;
}

QString uniqueOutputName(PathParts parts, const QString &suffix)
{
    const QString stem = parts.baseName + suffix;
    parts.baseName = stem;
    for (int number = 1; isNameTaken(parts.folder + parts.fileName()); ++number)
        parts.baseName = stem + '_' + QString::number(number).rightJustified(2, '0');
    return parts.folder + parts.fileName();
}

QString shortenedName(QString stem, const std::function<QString(const QString &stem)> &nameOf)
{
    QString name = nameOf(stem);
    while (name.toUtf8().size() > longestNameInBytes && !stem.isEmpty()) {
        stem.chop(qAsConst(stem).back().isLowSurrogate() ? 2 : 1);
        name = nameOf(stem);
    }
    return name;
}

static QString firstLettersUpper(QString name)
{
    QChar previous = ' ';
    for (QChar &letter : name) {
        const bool begins = previous.isSpace() || QLatin1String("(_.!)").contains(previous);
        letter = begins ? letter.toUpper() : letter.toLower();
        previous = letter;
    }
    return name;
}

void changeCase(NameCase nameCase, QString &name, QString &extension)
{
    switch (nameCase) {
    case NameCase::Unchanged:
        break;
    case NameCase::AllLower:
        extension = extension.toLower();
        [[fallthrough]];
    case NameCase::NameLower:
        name = name.toLower();
        break;
    case NameCase::AllUpper:
        extension = extension.toUpper();
        [[fallthrough]];
    case NameCase::NameUpper:
        name = name.toUpper();
        break;
    case NameCase::FirstLettersUpper:
        name = firstLettersUpper(name);
        [[fallthrough]];
    case NameCase::ExtensionLower:
        extension = extension.toLower();
        break;
    case NameCase::ExtensionUpper:
        extension = extension.toUpper();
        break;
    }
}

// The first row that holds a letter decides.
static const struct {
    const char16_t *letters;
    const char *replacement;
} accentTable[] = {
    { u"ÀÁÂÃÄÅẤẮẲẴẶÆẦẰȂĀĂĄǍǺȀ", "A" },
    { u"àáâãäấẳẵặầằȃāăąǎǻȁ", "a" },
    { u"Ǽ", "AE" },
    { u"æǽ", "ae" },
    { u"ÇḈĆĈĊČ", "C" },
    { u"çḉčċĉć", "c" },
    { u"ÐĎĐḐ", "D" },
    { u"ðďđḑ", "d" },
    { u"ÈÉÊËẾḖỀḔḜȆĒĔĖĘĚȄÊȨƐ", "E" },
    { u"èéêëếḗềḕḝȇēĕėęěȅêȩɛ", "e" },
    { u"ƒ", "f" },
    { u"ĜǴĠĢĞǦ", "G" },
    { u"ĝǵğġģǧ", "g" },
    { u"ĤĦḪȞḨ", "H" },
    { u"ĥħḫȟḩ", "h" },
    { u"ÌÍÎÏḮȊĨĪĬĮİǏȈƗ", "I" },
    { u"ĩīĭįıìíîïḯȋǐȉ", "i" },
    { u"Ĳ", "IJ" },
    { u"ĳ", "ij" },
    { u"Ĵ", "J" },
    { u"ĵǰ", "j" },
    { u"ĶḰЌǨ", "K" },
    { u"ķḱќǩ", "k" },
    { u"ĹĻĽĿŁ", "L" },
    { u"ĺļľŀł", "l" },
    { u"Ḿ", "M" },
    { u"ḿ", "m" },
    { u"ÑŃŅŇǸ", "N" },
    { u"ńņňŉñǹ", "n" },
    { u"ŌŎŐÒÓÔÕÖØỐṌṒȎƠǑǾỒṐȌ", "O" },
    { u"ōŏőòóôõöøốṍṓȏơǒǿồṑȍ", "o" },
    { u"Œ", "OE" },
    { u"œ", "oe" },
    { u"Ṕ", "P" },
    { u"ṕ", "p" },
    { u"ŔŖŘȒȐ", "R" },
    { u"ŕŗřȓȑ", "r" },
    { u"ŚŜŞȘŠṤṦ", "S" },
    { u"śŝșşšſṥṧ", "s" },
    { u"ẞ", "SS" },
    { u"ß", "ss" },
    { u"ŢȚŤŦ", "T" },
    { u"ţțťŧ", "t" },
    { u"Þ", "TH" },
    { u"þ", "th" },
    { u"ÙÚÛÜŨŪŬŮŰŲȖƯǓǕǗǙǛỨṸỪȔ", "U" },
    { u"ùúûüũūŭůűųȗưǔǖǘǚǜứṹừȕ", "u" },
    { u"ŴẂẀ", "W" },
    { u"ŵẃẁ", "w" },
    { u"ÝŶŸỲ", "Y" },
    { u"ýÿŷỳ", "y" },
    { u"ŹŻŽ", "Z" },
    { u"źżž", "z" },
};

static QString foldLetter(QChar letter)
{
    if (letter.unicode() < 0x80)
        return letter;
    for (const auto &row : accentTable) {
        if (QStringView(row.letters).contains(letter))
            return row.replacement;
    }
    // Other scripts write vowels with such marks, or whole letters.
    const bool isMark = letter >= QChar(0x300) && letter <= QChar(0x36F);
    const QString parts
        = letter.script() == QChar::Script_Latin ? QString(letter).normalized(QString::NormalizationForm_D) : QString();
    return isMark ? QString() : parts.size() > 1 ? QString(parts.front()) : QString(letter);
}

QString foldAccents(const QString &name)
{
    QString folded;
    // Names from a Mac hold each accent beside its letter.
    for (QChar letter : name.normalized(QString::NormalizationForm_C))
        folded += foldLetter(letter);
    return folded;
}

QString withoutForbiddenCharacters(QString name)
{
    for (QChar &character : name) {
        if (QStringLiteral(":?*<>/\\").contains(character))
            character = '-';
    }
    return name;
}
