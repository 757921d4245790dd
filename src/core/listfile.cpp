/*
 * Reads UTF-8 text files line by line, for lists of paths and for presets. Both go through
 * readLines(), which gives an empty list for a file that can't be opened, just as for an empty
 * one.
 */
#include "core/listfile.h"

#include "core/appsettings.h"
#include "platform/paths.h"

#include <QTextStream>

static QString pathOfListLine(const QString &line)
{
    QString path = line.trimmed();
    if (line.startsWith('"')) {
        path = line.mid(1);
        // The last quote counts: "a b.jpg"|3 has lost its first quote by now and is cut to a
        // b.jpg.
        if (const int closing = path.lastIndexOf('"'); closing > 0)
            path.truncate(closing);
    }
    return path.section('|', 0, 0);
}

static QStringList readLines(const QString &path)
{
    QStringList lines;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        return lines;
    QTextStream text(&file);
    text.setCodec("UTF-8");
    for (QString line; text.readLineInto(&line);)
        lines.append(line);
    return lines;
}

QStringList readListedPaths(const QString &listFile, const QString &folder)
{
    const QDir own = QFileInfo(listFile).absoluteDir();
    QStringList paths;
    for (const QString &line : readLines(listFile)) {
        const QString path = platform::portablePath(pathOfListLine(line).trimmed());
        if (path.isEmpty())
            continue;
        const QString besideList = QDir::cleanPath(own.absoluteFilePath(path));
        // A path found in neither place is still listed, under the given folder, so the caller has
        // to check that it exists.
        paths.append(QFileInfo::exists(besideList) ? besideList : QDir::cleanPath(QDir(folder).absoluteFilePath(path)));
    }
    return paths;
}

QStringList readPresetLines(const QString &fileName)
{
    const QString own = AppSettings::instance()->userDataFolder() + fileName;
    return readLines(QFile::exists(own) ? own : QCoreApplication::applicationDirPath() + '/' + fileName);
}
