#include "tools/metadata/files/positiontext.h"

#include "widgets/fields/decimalspinbox.h"

#include <QRegularExpression>

#include <cmath>

QString sexagesimalText(double degrees, const char *letters, int decimals)
{
    // In whole parts of a second, so that 59.996 becomes a minute.
    const qint64 second = qRound64(std::pow(10, decimals)), total = qRound64(qAbs(degrees) * 3600 * second);
    return QStringLiteral("%1%2°%3'%4\"")
        .arg(QChar(letters[degrees < 0]))
        .arg(total / (3600 * second))
        .arg(total / (60 * second) % 60)
        .arg(double(total % (60 * second)) / second, 0, 'f', decimals);
}

static const QLatin1String number(R"(\d+(?:[.,]\d+)?)");

// The letter stands on either side. What is still being typed has no mark yet, and some devices write none.
static QString anglePattern(const char *letters)
{
    const QString letter = QStringLiteral("[%1]").arg(letters);
    const QString angle
        = QStringLiteral(R"([-+−]?\s*%1(?:\s*(?:[°º˚]|deg)(?:\s*%1(?:\s*['′’´](?:\s*%1\s*(?:["″”]|['′’´]{2})?)?)?)?)?)")
              .arg(number);
    const QString plain = QStringLiteral(R"(\d+\s+(?:\d+\s+)?%1)").arg(number);
    return QStringLiteral(R"((?:%1\s*%3|%3\s*%1|%1\s*%2|%2(?:\s*%1)?))").arg(letter, angle, plain);
}

static QRegularExpression wholeText(const QString &pattern)
{
    return QRegularExpression("^\\s*" + pattern + "\\s*$",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
}

static double signOf(const QString &text)
{
    return text.startsWith('-') || text.startsWith(QChar(0x2212)) ? -1 : 1;
}

std::optional<double> degreesOf(const QString &text, const char *letters)
{
    if (!wholeText(anglePattern(letters)).match(text).hasMatch())
        return std::nullopt;
    static const QRegularExpression parts(number);
    double degrees = 0, unit = 1;
    for (auto part = parts.globalMatch(text); part.hasNext(); unit /= 60) {
        const double size = withDecimalPoint(part.next().captured()).toDouble();
        if (unit < 1 && size >= 60)
            return std::nullopt;
        degrees += size * unit;
    }
    if (degrees > (letters[0] == 'N' ? 90 : 180))
        return std::nullopt;
    return text.contains(QChar(letters[1]), Qt::CaseInsensitive) ? -degrees : degrees * signOf(text.trimmed());
}

// The links by which phones and web pages hand over a place: "geo:48.85,2.35;u=20?z=17".
static QString withoutLink(const QString &text)
{
    static const QRegularExpression link(R"(^\s*geo:([^;?]*).*$)",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::DotMatchesEverythingOption);
    return QString(text).replace(link, "\\1");
}

std::optional<Position> positionOf(const QString &text)
{
    static const QRegularExpression form
        = wholeText(QStringLiteral(R"((%1)(?:\s*[,;/]\s*|\s+|(?<=[NS"″”]))(%2)(?:(?:\s*[,;/]\s*|\s+)([-+−]?%3)\s*m?)?)")
                        .arg(anglePattern("NS"), anglePattern("EW"), number));
    const QRegularExpressionMatch match = form.match(withoutLink(text));
    const auto latitude = degreesOf(match.captured(1), "NS"), longitude = degreesOf(match.captured(2), "EW");
    if (!latitude || !longitude)
        return std::nullopt;
    Position position{ *latitude, *longitude, std::nullopt };
    if (QString altitude = match.captured(3); !altitude.isEmpty())
        position.altitude
            = signOf(altitude) * withDecimalPoint(altitude.remove(QRegularExpression("^[-+−]"))).toDouble();
    return position;
}
