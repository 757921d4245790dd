#include "tools/adjust/userfilterfile.h"

#include "core/appsettings.h"
#include "platform/wholefile.h"

#include <QFileInfo>

static const char header[] = "# Lumora UDF v1.0 (do not edit)";

static const char readyMade[] = R"(0. Normal | 3 1 0 | 0x4 1 0x4
1. Sharp - Mild | 5 7 0 | -1 0x3 -1 0x2 -1 0x3 -1 15 -1 0x3 -1 0x2 -1 0x3 -1
2. Sharp - More | 3 1 0 | 0 -1 0 -1 5 -1 0 -1 0
3. Blur - Mild | 5 26 0 | 1 0x3 1 0x2 1 0x3 1 18 1 0x3 1 0x2 1 0x3 1
4. Blur - More | 3 16 0 | 1 2 1 2 4 2 1 2 1
5. Emboss - Mild | 3 1 0 | -1 0x3 3 0x3 -1
6. Emboss - More | 3 1 0 | -2 0x3 5 0x3 -2
7. Sharp & Bright | 5 7 7 | -1 0x3 -1 0x2 -1 0x3 -1 15 -1 0x3 -1 0x2 -1 0x3 -1
8. Focus Peak | 3 1 0 | -1x4 8 -1x4
9. Vintage | 3 1 0 | 0x4 2 0x4
)";

bool UserFilterDef::operator==(const UserFilterDef &other) const
{
    return name == other.name && size == other.size && divisor == other.divisor && bias == other.bias
        && values == other.values;
}

// "0x4" stands for four zeros.
static void readValues(const QString &text, std::array<int, 49> &values)
{
    size_t count = 0;
    for (const QString &token : text.simplified().split(' ', Qt::SkipEmptyParts)) {
        const QStringList parts = token.split('x', Qt::SkipEmptyParts);
        if (token.contains('x') && parts.size() != 2)
            continue;
        const int repeats = token.contains('x') ? parts[1].toInt() : 1;
        for (int i = 0; i < repeats && count < values.size(); ++i)
            values[count++] = qBound(-99, parts[0].toInt(), 99);
    }
}

static bool readFilter(const QString &line, UserFilterDef &filter)
{
    const QStringList parts = line.split('|', Qt::SkipEmptyParts);
    if (line.startsWith('#') || parts.size() != 3)
        return false;
    const QStringList numbers = parts[1].simplified().split(' ', Qt::SkipEmptyParts);
    if (numbers.size() != 3)
        return false;
    filter.name = parts[0].simplified();
    filter.size = numbers[0].toInt();
    filter.divisor = qBound(1, numbers[1].toInt(), 99);
    filter.bias = qBound(-99, numbers[2].toInt(), 99);
    readValues(parts[2], filter.values);
    return filter.size == 3 || filter.size == 5 || filter.size == 7;
}

UserFilterFile UserFilterFile::parse(const QString &text)
{
    UserFilterFile file;
    for (QString line : text.split('\n', Qt::SkipEmptyParts)) {
        if (line.endsWith('\r'))
            line.chop(1);
        UserFilterDef filter;
        if (readFilter(line, filter))
            file.filters << filter;
        else if (line != header && !line.isEmpty())
            file.otherLines << line;
    }
    return file;
}

static QString valuesText(const UserFilterDef &filter)
{
    QString text;
    const int count = filter.size * filter.size;
    for (int i = 0, run; i < count; i += run) {
        run = 1;
        while (i + run < count && filter.values[i + run] == filter.values[i])
            ++run;
        text += QString::number(filter.values[i]) + (run > 1 ? QString("x%1 ").arg(run) : " ");
    }
    return text;
}

QString UserFilterFile::toText() const
{
    QString text = QString(header) + '\n';
    for (const UserFilterDef &filter : filters) {
        // Else it would be read as a comment.
        const char *indent = filter.name.startsWith('#') ? " " : "";
        text += QString("%1%2 | %3 %4 %5 | %6\r\n")
                    .arg(indent, filter.name)
                    .arg(filter.size)
                    .arg(filter.divisor)
                    .arg(filter.bias)
                    .arg(valuesText(filter));
    }
    for (const QString &line : otherLines)
        text += line + "\r\n";
    return text;
}

static QString filePath()
{
    return AppSettings::instance()->userDataFolder() + "udf-def.dat";
}

bool UserFilterFile::load()
{
    QFile file(filePath());
    if (!file.exists()) {
        *this = parse(readyMade);
        return true;
    }
    if (!file.open(QIODevice::ReadOnly))
        return false;
    *this = parse(QString::fromLocal8Bit(file.readAll()));
    return true;
}

bool UserFilterFile::save() const
{
    // The filters in a file that can't be read are not among these.
    const QFileInfo file(filePath());
    return (!file.exists() || file.isReadable())
        && platform::writeWholeFile(filePath(), platform::WriteAs::ownFile(), toText().toLocal8Bit());
}
