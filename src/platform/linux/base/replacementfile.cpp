#include "platform/replacementfile.h"

#include "platform/fileidentity.h"

#include <QFile>
#include <QFileInfo>

#include <unistd.h>

namespace platform {

static std::string native(const QString &path)
{
    return QFile::encodeName(path).toStdString();
}

ReplacementFile::ReplacementFile(const QString &path)
{
    const QString existing = QFileInfo(path).canonicalFilePath();
    target = native(existing.isEmpty() ? path : existing);
    file.create(target, existing.isEmpty() ? 0666 : 0600);
}

QString ReplacementFile::path() const
{
    return QFile::decodeName(file.path().c_str());
}

bool ReplacementFile::commit(const QString &backupPath)
{
    if (file.path().empty())
        return false;
    inheritFileIdentity(file.descriptor(), target.c_str());
    if (!file.sync())
        return false;

    // A second name keeps the file at its path throughout; memory cards can only rename.
    const std::string backup = native(backupPath);
    bool movedAway = false;
    if (!backup.empty()) {
        unlink(backup.c_str());
        movedAway = link(target.c_str(), backup.c_str()) != 0;
        if (movedAway && !renameNative(target, backup, true))
            return false;
    }
    if (file.publish(true) == PendingFile::Done)
        return true;
    if (movedAway)
        renameNative(backup, target, true);
    return false;
}

} // namespace platform
