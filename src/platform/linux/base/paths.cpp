#include "platform/paths.h"

#include <QCoreApplication>
#include <QDir>
#include <QStandardPaths>

#include <sys/stat.h>
#include <unistd.h>

// Unlike QFileInfo::exists, this also counts a link whose target is gone.
static bool isThere(const QString &path)
{
    struct stat status;
    return lstat(QFile::encodeName(path).constData(), &status) == 0;
}

QString platform::nativePath(const QString &path)
{
    return path;
}

QString platform::existingPath(const QString &path)
{
    return isThere(path) ? QFileInfo(path).absoluteFilePath() : QString();
}

QString platform::portablePath(const QString &text)
{
    if (!text.contains('\\') || isThere(text))
        return text;
    return QString(text).replace('\\', '/');
}

bool platform::samePath(const QString &a, const QString &b)
{
    return a == b || (fileId(a).second && fileId(a) == fileId(b));
}

QPair<quint64, quint64> platform::fileId(const QString &path)
{
    struct stat status;
    if (stat(QFile::encodeName(path).constData(), &status) != 0)
        return {};
    return { status.st_dev, status.st_ino };
}

bool platform::pathBelow(const QString &path, const QString &folder)
{
    if (path.isEmpty() || folder.isEmpty())
        return false;
    const QString inner = QDir::cleanPath(path), outer = QDir::cleanPath(folder);
    return inner == outer || inner.startsWith(isRootPath(outer) ? outer : outer + '/');
}

bool platform::isRootPath(const QString &path)
{
    return path == QLatin1String("/");
}

bool platform::isSystemFolder(const QString &path)
{
    return access(QFile::encodeName(path).constData(), W_OK) != 0;
}

QString platform::userDataRoot()
{
    if (qEnvironmentVariableIsEmpty("XDG_DATA_HOME") && qEnvironmentVariableIsEmpty("HOME"))
        return QCoreApplication::applicationDirPath() + '/';
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/Vistoria/";
}
