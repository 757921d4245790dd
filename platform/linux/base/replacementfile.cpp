/*
 * Creates a hidden file with a random name in the target's own folder, so that the last rename
 * stays within one file system and swaps the content in one step. commit() syncs the new file
 * first, then sets the old one aside if a backup is wanted, and puts it back when the last rename
 * fails. An empty temporary stands for both "never created" and "already committed".
 */
#include "platform/replacementfile.h"

#include "platform/fileidentity.h"

#include <QFile>
#include <QFileInfo>
#include <QRandomGenerator>

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>

namespace platform {

ReplacementFile::ReplacementFile(const QString &path)
    : target(QFileInfo(path).canonicalFilePath())
{
    // The canonical path is empty for a file that doesn't exist yet.
    if (target.isEmpty())
        target = path;
    const QString name = QFileInfo(target).path() + QStringLiteral("/.lumora-")
        + QString::number(QRandomGenerator::global()->generate64(), 36);
    if (QFile(name).open(QIODevice::WriteOnly | QIODevice::NewOnly))
        temporary = name;
}

ReplacementFile::~ReplacementFile()
{
    if (!temporary.isEmpty())
        QFile::remove(temporary);
}

static bool takeOverRightsAndSync(const QByteArray &fresh, const QByteArray &old)
{
    const int file = open(fresh.constData(), O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return false;
    inheritFileIdentity(file, old.constData());
    // EINVAL and ENOTSUP say that the file system can't sync this file, which is no failure.
    const bool synced = fsync(file) == 0 || errno == EINVAL || errno == ENOTSUP;
    close(file);
    return synced;
}

bool ReplacementFile::commit(const QString &backupPath)
{
    const QByteArray fresh = QFile::encodeName(temporary), old = QFile::encodeName(target);
    const QByteArray backup = QFile::encodeName(backupPath);
    if (temporary.isEmpty() || !takeOverRightsAndSync(fresh, old))
        return false;

    // A second name keeps the file at its path throughout; memory cards can only rename.
    bool movedAway = false;
    if (!backup.isEmpty()) {
        // link() refuses a name that exists.
        unlink(backup.constData());
        movedAway = link(old.constData(), backup.constData()) != 0;
        if (movedAway && rename(old.constData(), backup.constData()) != 0)
            return false;
    }
    if (rename(fresh.constData(), old.constData()) != 0) {
        if (movedAway)
            rename(backup.constData(), old.constData());
        return false;
    }
    temporary.clear();
    return true;
}

} // namespace platform
