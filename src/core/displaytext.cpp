#include "core/displaytext.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QRegularExpression>
#include <QTextDocument>

#include <numeric>

void formatFileSize(qint64 bytes, QString &number, QString &unit)
{
    static const struct {
        qint64 size;
        const char *name;
    } units[] = {
        { 1 << 30, QT_TRANSLATE_NOOP("Misc", "GiB") },
        { 1 << 20, QT_TRANSLATE_NOOP("Misc", "MiB") },
        { 1 << 10, QT_TRANSLATE_NOOP("Misc", "KiB") },
    };
    for (const auto &candidate : units) {
        if (bytes > candidate.size) {
            number = QString::number(double(bytes) / candidate.size, 'f', 2);
            unit = QCoreApplication::translate("Misc", candidate.name);
            return;
        }
    }
    number = QString::number(bytes);
    unit = QCoreApplication::translate("Misc", "Bytes");
}

QString formatFileSize(qint64 bytes)
{
    QString number, unit;
    formatFileSize(bytes, number, unit);
    return number + ' ' + unit;
}

QString dateTimeText(const QDateTime &time, const char *separator)
{
    if (!time.isValid())
        return {};
    // The long form would name this machine's time zone, which a camera's date does not have.
    const QLocale locale;
    const QString timeFormat = locale.timeFormat(QLocale::LongFormat).remove("(t)").remove('t').trimmed();
    QString clock = locale.toString(time.time(), timeFormat);
    // Some languages write it out, as "20 h 50 min 56 s", for which there is no room below a photo.
    static const QRegularExpression written("\\d\\P{N}*\\p{L}\\P{N}*\\d");
    if (clock.contains(written))
        clock = locale.toString(time.time(), "HH:mm:ss");
    return locale.toString(time.date(), QLocale::ShortFormat) + separator + clock;
}

QString formatDuration(qint64 milliseconds)
{
    const auto field = [](qint64 value) { return QString::number(value).rightJustified(2, '0'); };
    const qint64 seconds = milliseconds / 1000, hours = seconds / 3600;
    return (hours ? field(hours) + ':' : QString()) + field(seconds / 60 % 60) + ':' + field(seconds % 60);
}

QString aspectRatioText(int width, int height)
{
    const int divisor = std::gcd(width, height);
    if (divisor == 0)
        return QString();
    if (width / divisor < 20 && height / divisor < 20)
        return QString("%1:%2").arg(width / divisor).arg(height / divisor);
    return QString::number(double(std::max(width, height)) / std::min(width, height), 'f', 2);
}

QString elidePath(const QString &path, int length)
{
    const QString whole = QDir::toNativeSeparators(path);
    if (path.size() <= length)
        return whole;

    const QChar separator = QDir::separator();
    const QStringList parts = whole.split(separator, Qt::SkipEmptyParts);
    QString head = whole.startsWith(separator) ? QString(separator) : QString();
    QString tail;
    int first = 0, last = parts.size() - 1;
    while (head.size() < length / 2 && first <= last)
        head += parts[first++] + separator;
    while (tail.size() < length / 2 && last >= std::max(first, 1))
        tail.prepend(parts[last--] + separator);
    return first > last ? whole : head + "..." + separator + tail;
}

QString withoutAccessKey(QString text)
{
    return text.replace('&', "&&");
}

QString firstNames(const QStringList &files, int count)
{
    return files.mid(0, count).join('\n') + (files.size() > count ? "\n..." : "");
}

QString plainToolTip(const QString &text)
{
    return Qt::mightBeRichText(text) ? Qt::convertFromPlainText(text, Qt::WhiteSpaceNormal) : text;
}
