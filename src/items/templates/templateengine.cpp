#include "items/templates/templateengine.h"

#include "core/displaytext.h"
#include "items/templates/templatefields.h"
#include "items/templates/templatefilecache.h"
#include "metadata/exif/exiftext.h"
#include "metadata/exiftool/exiftool.h"

#include <optional>

namespace {

constexpr int maxNameLength = 511;
constexpr int maxFormatLength = 255;

struct Token {
    enum Kind { None, Literal, Counter, Field, ExifTag, XmpProperty, ExifToolTag };

    Kind kind = None;
    int length = 0;
    QString text = {}; // the literal, the XMP path or ExifTool's name of the tag
    QString format = {};
    const TemplateField *field = nullptr;
    int tag = 0;
};

// "271" or "x10F"
std::optional<int> exifTagNumber(const QString &text)
{
    const QByteArray digits = text.toLatin1();
    if (isdigit(uchar(digits.constData()[0])))
        return int(strtol(digits.constData(), nullptr, 10));
    if (digits.size() > 1 && digits[0] == 'x' && (isdigit(uchar(digits[1])) || digits[1] == 'A' || digits[1] == 'B'))
        return int(strtol(digits.constData() + 1, nullptr, 16));
    return std::nullopt;
}

Token scanPlaceholder(QStringView text)
{
    const int end = int(text.indexOf(u'}'));
    if (end < 0)
        return {};
    QStringView nameView = text.mid(1, end - 1), format;
    if (const auto bracket = nameView.indexOf(u'['); bracket >= 0 && nameView.endsWith(u']')) {
        format = nameView.mid(bracket + 1).chopped(1);
        nameView.truncate(bracket);
        if (nameView.endsWith(u' '))
            nameView.chop(1);
    }
    if (nameView.size() > maxNameLength || format.size() > maxFormatLength)
        return {};

    const QString name = nameView.toString();
    const int length = end + 1;
    if (name.startsWith(QLatin1String("ExifTool:")) || name.startsWith(QLatin1String("ExifTool ")))
        return { Token::ExifToolTag, length, name.mid(9) };
    if (const TemplateField *field = findTemplateField(name))
        return { Token::Field, length, QString(), format.toString(), field };
    if (name.startsWith(QLatin1String("XMP:")))
        return { Token::XmpProperty, length, name.mid(4) };
    if (name.startsWith(QLatin1String("EXIF:"))) {
        if (const auto tag = exifTagNumber(name.mid(5)))
            return { Token::ExifTag, length, QString(), QString(), nullptr, *tag };
    }
    return {};
}

Token scanToken(QStringView text, bool withCounter)
{
    if (text.isEmpty())
        return {};
    const QChar second = text.size() > 1 ? text[1] : QChar();
    switch (text[0].unicode()) {
    case '#': {
        const auto runEnd = std::find_if(text.begin(), text.end(), [](QChar c) { return c != '#'; });
        return withCounter ? Token{ Token::Counter, int(runEnd - text.begin()) } : Token();
    }
    case '\\':
        return second == '\\' || second == '#' ? Token{ Token::Literal, 2, second } : Token();
    case '{':
        return second == '{' ? Token{ Token::Literal, 2, second } : scanPlaceholder(text);
    default:
        return {};
    }
}

QString evaluate(const Token &token, const TemplateData &data)
{
    switch (token.kind) {
    case Token::Counter:
        return QString::number(data.counter).rightJustified(token.length, '0');
    case Token::Field: {
        QString value;
        evaluateTemplateField(*token.field, value, token.format, data);
        return value;
    }
    case Token::ExifTag:
        return finishTemplateValue(templateExifField(0, token.tag, -1, data), 0, QString(), data);
    case Token::XmpProperty:
        return finishTemplateValue(templateXmpField(data, token.text), 0, QString(), data);
    case Token::ExifToolTag:
        return finishTemplateValue(ExifTool::instance()->tagValue(data.path, token.text), 0, QString(), data);
    default:
        return token.text;
    }
}

bool needsImageInfo(const Token &token)
{
    if (token.kind == Token::Field)
        return token.field->id > FieldSize && token.field->id != FieldFileIndex;
    return token.kind == Token::ExifTag || token.kind == Token::XmpProperty;
}

// Each letter is formatted by itself: joined to one pattern of Qt's, "d" and "a" would run together.
QString formatDateLetter(QChar letter, const QDate &date, const QTime &time, bool hasDay, bool hasMonth)
{
    const auto digits = [](int number, int width) { return QString::number(number).rightJustified(width, '0'); };
    switch (letter.unicode()) {
    case 'Y':
        return digits(date.year(), 4);
    case 'y':
        return digits(date.year() % 100, 2);
    case 'm':
        return digits(hasMonth ? date.month() : 0, 2);
    case 'd':
        return digits(hasDay ? date.day() : 0, 2);
    case 'H':
        return digits(time.hour(), 2);
    case 'M':
        return digits(time.minute(), 2);
    case 'S':
        return digits(time.second(), 2);
    case 'B':
        return hasMonth ? QLocale().monthName(date.month()) : digits(0, 4);
    case 'b':
        return hasMonth ? QLocale().monthName(date.month(), QLocale::ShortFormat) : digits(0, 3);
    case 'A':
        return hasDay ? QLocale().dayName(date.dayOfWeek()) : digits(0, 4);
    default:
        return hasDay ? QLocale().dayName(date.dayOfWeek(), QLocale::ShortFormat) : digits(0, 3);
    }
}

QString formatDateLetters(const QString &format, const QDate &date, const QTime &time, bool hasDay, bool hasMonth)
{
    const auto isLetter = [](QChar c) { return QLatin1String("YymdHMSBbAa").contains(c); };
    QString result;
    for (auto position = format.begin(); position != format.end();) {
        const auto letter = std::find_if(position, format.end(), isLetter);
        if (letter == position) {
            result += formatDateLetter(*position++, date, time, hasDay, hasMonth);
        } else {
            result += QLocale().toString(time, QStringView(position, letter));
            position = letter;
        }
    }
    return result;
}

bool isIsoFormat(const QString &format)
{
    return format.compare(QLatin1String("iso"), Qt::CaseInsensitive) == 0;
}

bool isLocaleFormat(const QString &format)
{
    return format.isEmpty() || format == QLatin1String("-");
}

void removeSlashes(QString &text, const QString &format, int keepSlash)
{
    if (format.isEmpty() && !keepSlash)
        text.replace('/', '-');
}

} // namespace

void expandTemplate(
    QString &output, const QString &templateText, const QString &folder, const QString &name, const TemplateData &data)
{
    TemplateData context = data;
    std::optional<TemplateFileCache> cache;
    if (data.flags & TemplateData::TemporaryCache)
        context.fileCache = &cache.emplace();
    const bool needsSeparator = !folder.isEmpty() && !folder.endsWith('/') && !name.isEmpty();
    context.path = needsSeparator ? folder + '/' + name : folder + name;
    expandTemplateString(templateText, output, context);
}

static bool tellsNothing(const QString &value, int field)
{
    return value.isEmpty() || (isExifField(field) && isUnknownExifSetting(findTemplateField(field)->tag, value));
}

// Text that goes again when its fields turn out to be empty
struct OptionalText {
    void begin(const QString &text)
    {
        start = text.size();
        hasField = isFilled = false;
    }
    void addField(bool filled)
    {
        hasField = true;
        isFilled |= filled;
    }
    // True when it has gone.
    bool end(QString &text, bool goesWithoutField)
    {
        const bool goes = start >= 0 && !isFilled && (hasField || goesWithoutField);
        if (goes)
            text.truncate(start);
        start = -1;
        return goes;
    }

    int start = -1;
    bool hasField = false;
    bool isFilled = false;
};

enum GroupMode { NoGroups, WholeGroups, GroupsOfWords };

// In a group of words also each word goes that has only empty fields: "f/{F-Number}" of a lens without contacts.
static QString expanded(const QString &templateText, const TemplateData &data, GroupMode mode)
{
    QString result, value;
    OptionalText group, word;
    const auto endWord = [&] { return mode == GroupsOfWords && word.end(result, false); };
    for (QStringView rest(templateText); !rest.isEmpty();) {
        int field = -1, consumed = parseTemplateToken(rest.data(), int(rest.size()), value, data, &field) + 1;
        if (consumed > 0) {
            const bool filled = mode == GroupsOfWords ? !tellsNothing(value, field) : !value.isEmpty();
            group.addField(filled);
            word.addField(filled);
            result += value;
        } else if (mode != NoGroups && rest.startsWith(u"((")) {
            group.begin(result);
            word.begin(result);
            consumed = 2;
        } else if (mode != NoGroups && rest.startsWith(u"))")) {
            if (endWord() && result.endsWith(' ') && result.size() > group.start)
                result.chop(1);
            group.end(result, true);
            consumed = 2;
        } else {
            consumed = 1;
            const bool endsWord = group.start >= 0 && rest.front() == ' ';
            if (!endsWord || !endWord())
                result += rest.front();
            if (endsWord)
                word.begin(result);
        }
        rest = rest.mid(consumed);
    }
    return result;
}

void expandTemplateString(const QString &templateText, QString &output, const TemplateData &data)
{
    output = expanded(templateText, data, data.keepSlash ? NoGroups : WholeGroups);
}

void expandLabelTemplate(const QString &templateText, QString &output, const TemplateData &data)
{
    output = expanded(templateText, data, GroupsOfWords);
}

int parseTemplateToken(const QChar *text, int length, QString &output, const TemplateData &data, int *fieldId)
{
    const bool withCounter = !(data.flags & TemplateData::NoCounter) && data.counter >= 0;
    const Token token = scanToken(QStringView(text, length), withCounter);
    if (fieldId)
        *fieldId = token.field ? token.field->id : -1;
    if (token.kind != Token::None)
        output = evaluate(token, data);
    return token.length - 1;
}

bool templateNeedsImageInfo(const QString &templateText)
{
    for (QStringView rest(templateText); !rest.isEmpty();) {
        const Token token = scanToken(rest, true);
        if (needsImageInfo(token))
            return true;
        rest = rest.mid(qMax(1, token.length));
    }
    return false;
}

void formatTemplateDate(QString &output, const QDateTime &date, const QString &format, int keepSlash)
{
    if (!date.isValid()) {
        output.clear();
    } else if (isLocaleFormat(format)) {
        output = dateTimeText(date, " ");
        removeSlashes(output, format, keepSlash);
    } else {
        const QDate day = date.date();
        formatTemplateDateParts(output, day.year(), day.month(), day.day(), date.time(), format, keepSlash);
    }
}

void formatTemplateDateParts(
    QString &output, int year, int month, int day, const QTime &timeOfDay, const QString &format, int keepSlash)
{
    const bool hasDay = day != 0, hasMonth = hasDay || month != 0;
    const QDate date(year, hasMonth ? month : 1, hasDay ? day : 1);
    const QTime time = timeOfDay.isValid() ? timeOfDay : QTime(0, 0);
    if (!date.isValid()) {
        output.clear();
    } else if (isIsoFormat(format)) {
        output = date.toString(Qt::ISODate) + 'T' + time.toString(Qt::ISODate);
    } else if (isLocaleFormat(format)) {
        // As UTC, since a camera's clock may name an hour that local time skips.
        output = QLocale::system().toString(QDateTime(date, time, Qt::UTC), QLocale::ShortFormat);
        removeSlashes(output, format, keepSlash);
    } else {
        output = formatDateLetters(format, date, time, hasDay, hasMonth);
    }
}

QString fileNamePart(int kind, const QString &name)
{
    if (kind == 0)
        return name == QLatin1String("..") ? name : name.left(name.lastIndexOf('.'));
    return kind == 1 ? name : QString();
}

QString expandNameTemplate(const QString &text)
{
    QString name;
    expandTemplate(name, text, QString(), QString(), TemplateData());
    return name;
}
