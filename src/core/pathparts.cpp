/*
 * Cuts paths apart by the positions of their last "/" and last "." alone. PathParts first turns
 * backslashes into "/" where the path looks like a Windows one, then has splitPath fill its three
 * fields.
 */
#include "core/pathparts.h"

#include "platform/fileaddress.h"

#include <QDir>

QString folderOfPath(const QString &path)
{
    return path.left(path.lastIndexOf('/') + 1);
}

QString fileNameOfPath(const QString &path)
{
    return path.mid(path.lastIndexOf('/') + 1);
}

QString withHomeFolder(const QString &typed)
{
    // A "~" with a name right behind it stays as typed. mid(1) keeps the "/" that follows the home
    // folder.
    return typed == "~" || typed.startsWith("~/") ? QDir::homePath() + typed.mid(1) : typed;
}

QStringList localPathsOf(const QList<QUrl> &urls)
{
    QStringList paths;
    for (const QUrl &url : urls) {
        if (url.isLocalFile())
            paths.append(platform::pathOfAddress(url));
    }
    return paths;
}

void splitPath(const QString &path, QString *folder, QString *baseName, QString *extension)
{
    const QString whole = path; // an output may be the same string
    const int nameStart = whole.lastIndexOf('/') + 1;
    int dot = whole.lastIndexOf('.');
    // A dot in the folder doesn't count: "a.b/c" has its dot at 1 but its name at 4, so the dot is
    // put at the end, 5, and the extension is empty. Without a dot, -1 leads to the same.
    if (dot < nameStart)
        dot = whole.size();

    if (folder)
        *folder = whole.left(nameStart);
    if (baseName)
        *baseName = whole.mid(nameStart, dot - nameStart);
    if (extension)
        *extension = whole.mid(dot + 1);
}

static bool usesBackslashes(const QString &path)
{
    const bool hasDrive
        = path.size() > 2 && path[0].isLetter() && path[1] == ':' && (path[2] == '\\' || path[2] == '/');
    return hasDrive || path.startsWith(QLatin1String("\\\\"));
}

PathParts::PathParts(const QString &path)
{
    splitPath(usesBackslashes(path) ? QString(path).replace('\\', '/') : path, &folder, &baseName, &extension);
}

QString PathParts::fileName() const
{
    return extension.isEmpty() ? baseName : baseName + '.' + extension;
}
