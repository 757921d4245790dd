/*
 * Compares and converts file paths as Linux sees them, and picks the folder for user data.
 * samePath and sameEntry call each other: equal file numbers settle it, otherwise the names are
 * compared and then the folders above them in the same way, one level shorter each time, until the
 * texts match or a test fails.
 */
#include "platform/paths.h"

#include <QCoreApplication>
#include <QDirIterator>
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
    // A backslash may belong to a Linux name, so "a\b.png" turns into "a/b.png" only if nothing
    // lies there under the first spelling.
    if (!text.contains('\\') || isThere(text))
        return text;
    return QString(text).replace('\\', '/');
}

bool platform::samePath(const QString &a, const QString &b)
{
    if (a == b)
        return true;
    const QPair<quint64, quint64> one = fileId(a), other = fileId(b);
    // File number 0 stands for a failed stat, so two missing files are the same only if their
    // paths are equal as text.
    return one.second && other.second && (one == other || sameEntry(a, b));
}

QString platform::foldedName(const QString &name)
{
    // Folding alone leaves a capital I with a dot as it is.
    return name.normalized(QString::NormalizationForm_C).toLower().toCaseFolded();
}

static bool listsBoth(const QString &folder, const QString &one, const QString &other)
{
    QDirIterator entries(folder, QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot);
    for (bool hasOne = false, hasOther = false; entries.hasNext();) {
        entries.next();
        hasOne |= entries.fileName() == one;
        hasOther |= entries.fileName() == other;
        if (hasOne && hasOther)
            return true;
    }
    return false;
}

// The numbers of the files don't tell: some disks have another one for each spelling, and a hard link has the same.
bool platform::sameEntry(const QString &a, const QString &b)
{
    if (a == b)
        return true;
    const QString one = a.section('/', -1), other = b.section('/', -1);
    const QString folder = a.chopped(one.size() + 1), otherFolder = b.chopped(other.size() + 1);
    if (one.isEmpty() || foldedName(one) != foldedName(other) || !isThere(a) || !isThere(b)
        || !samePath(folder, otherFolder))
        return false;
    // Both spellings were found by now. If the folder lists "Photo.jpg" and "photo.jpg", they are
    // two files; if not, the disk takes both spellings for one entry.
    return one == other || !listsBoth(folder.isEmpty() ? "/" : folder, one, other);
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
    // The added slash keeps "/data/pics2" out of "/data/pics"; the root ends in one already. The
    // folder itself counts as below, too.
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
    // Without either variable there is no home to build on, so the data go beside the program.
    // Both results end with a slash.
    if (qEnvironmentVariableIsEmpty("XDG_DATA_HOME") && qEnvironmentVariableIsEmpty("HOME"))
        return QCoreApplication::applicationDirPath() + '/';
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/Vistoria/";
}
