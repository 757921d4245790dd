/*
 * Saves a file as a whole through QSaveFile, so that new content takes its place only on commit(),
 * and lets WriteAs decide where it goes and what it may replace. open() settles the target that
 * commit() relies on, and writeWholeFile() runs the full sequence.
 */
#include "platform/wholefile.h"

#include "platform/fileidentity.h"
#include "platform/pendingfile.h"

#include <QDir>
#include <QFile>

#include <unistd.h>

platform::WholeFile::WholeFile(const QString &path, const WriteAs &as)
    : QSaveFile(QDir::isAbsolutePath(path) ? path : QString())
    , as(as)
{
}

bool platform::WholeFile::open(OpenMode mode)
{
    target = as.placeOf(QFile::encodeName(fileName()).toStdString());
    // QSaveFile itself would write through a link that is to go.
    takesLink = QFileInfo(QFile::decodeName(target.c_str())).isSymLink();
    // The content first becomes a file with a hidden name, which commit() then renames over the
    // link.
    if (takesLink)
        setFileName(QFile::decodeName(hiddenNameBeside(target).c_str()));
    return QSaveFile::open(mode);
}

bool platform::WholeFile::commit()
{
    if (!isOpen())
        return false;
    inheritFileIdentity(handle(), target.c_str());
    const bool isTaken = access(target.c_str(), F_OK) == 0 && !as.mayReplace(target);
    // After cancelWriting(), QSaveFile::commit() drops the temporary file and returns false, so
    // these cases need no return of their own.
    if (isTaken || !flush() || !syncToDisk(handle()))
        cancelWriting();
    if (!QSaveFile::commit())
        return false;
    const std::string written = QFile::encodeName(fileName()).toStdString();
    if (!takesLink || renameNative(written, target, as.mayReplace(target)))
        return true;
    unlink(written.c_str());
    return false;
}

bool platform::writeWholeFile(const QString &path, const WriteAs &as, const QByteArray &content)
{
    WholeFile file(path, as);
    return file.open(QIODevice::WriteOnly) && file.write(content) == content.size() && file.commit();
}
