#include "core/listfile.h"

#include <QTextStream>

static QString pathOfListLine(const QString &line)
{
    QString path = line.trimmed();
    if (line.startsWith('"')) {
        path = line.mid(1);
        if (const int closing = path.lastIndexOf('"'); closing > 0)
            path.truncate(closing);
    }
    return path.section('|', 0, 0);
}

QStringList readListLines(const QString &listFile)
{
    QFile file(listFile);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        return {};
    QTextStream text(&file);
    text.setCodec("UTF-8");
    QStringList paths;
    for (QString line; text.readLineInto(&line);)
        paths.append(pathOfListLine(line));
    return paths;
}
