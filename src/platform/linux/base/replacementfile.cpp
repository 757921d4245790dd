/*
 * Writes new content into a pending file beside the real one and publishes it on commit(),
 * optionally keeping the old file under a backup name. The constructor settles the target through
 * WriteAs and creates the pending file; the caller fills it before commit(), which takes over the
 * old identity, syncs, makes the backup and publishes.
 */
#include "platform/replacementfile.h"

#include "platform/fileidentity.h"

#include <QDir>
#include <QFile>

#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

namespace platform {

static std::string native(const QString &path)
{
    return QFile::encodeName(path).toStdString();
}

ReplacementFile::ReplacementFile(const QString &path, const WriteAs &as)
    : as(as)
{
    target = as.placeOf(native(path));
    struct stat old;
    const bool exists = stat(target.c_str(), &old) == 0;
    // A relative path or a target without write permission gets no file, and commit() then ends
    // with WriteFailed.
    if (QDir::isAbsolutePath(path) && (!exists || access(target.c_str(), W_OK) == 0))
        file.create(target, hasFileIdentity(target.c_str()) ? 0600 : 0666);
}

QString ReplacementFile::path() const
{
    return QFile::decodeName(file.path().c_str());
}

PendingFile::Result ReplacementFile::commit(const QString &backupPath)
{
    if (file.path().empty())
        return PendingFile::WriteFailed;
    inheritFileIdentity(file.descriptor(), target.c_str());
    if (!file.sync())
        return PendingFile::WriteFailed;

    // A second name keeps the file at its path throughout; memory cards can only rename.
    const std::string backup = native(backupPath);
    bool movedAway = false;
    if (!backup.empty()) {
        // EEXIST means the backup name is taken, so no rename is tried. Other failures of link()
        // fall back to renaming.
        movedAway = link(target.c_str(), backup.c_str()) != 0;
        if (movedAway && (errno == EEXIST || !renameNative(target, backup, false)))
            return errno == EEXIST ? PendingFile::NameTaken : PendingFile::NameRefused;
    }
    const PendingFile::Result result = file.publish(as);
    if (result == PendingFile::Done || backup.empty())
        return result;
    // A link is undone by dropping the second name, since the target still has its own.
    if (movedAway)
        renameNative(backup, target, false);
    else
        unlink(backup.c_str());
    return result;
}

} // namespace platform
