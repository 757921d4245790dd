/*
 * Writes the files one by one into a new archive, which is closed if every file that could be
 * opened went in, and is discarded otherwise.
 */
#include "disk/archive/zipfiles.h"

#include "disk/archive/archive.h"

#include <QFile>
#include <QFileInfo>

static QString freeEntryName(packvault::Archive &archive, const QFileInfo &file, QHash<QString, int> &lastNumbers)
{
    // Splits at the last dot, so a second "a.tar.gz" becomes "a.tar_1.gz".
    const QString extension = file.fileName().mid(file.completeBaseName().size());
    QString name = file.fileName();
    // The counter is kept per file name: a third "a.jpg" goes straight to "a_2.jpg", and numbers
    // taken by real files are skipped.
    while (archive.containsFile(name))
        name = file.completeBaseName() + '_' + QString::number(++lastNumbers[file.fileName()]) + extension;
    return name;
}

bool zipFiles(
    const QString &archivePath, const QStringList &files, QStringList *unreadable, const std::atomic<bool> *stop)
{
    packvault::Archive archive(archivePath, packvault::Archive::ZIP);
    if (!archive.startEmpty())
        return false;

    QHash<QString, int> lastNumbers;
    int packed = 0;
    for (const QString &path : files) {
        const QFileInfo info(path);
        if (info.isDir())
            continue;
        QFile file(path);
        if (!info.isFile() || !file.open(QIODevice::ReadOnly)) {
            if (unreadable)
                unreadable->append(path);
        } else if (!(stop && *stop)
            && archive.addFile(freeEntryName(archive, info, lastNumbers), &file, info.lastModified())) {
            ++packed;
        } else {
            // A stop or a failed write gives up what was packed before, so the count goes back to
            // 0 and leads to discard.
            packed = 0;
            break;
        }
    }
    if (packed > 0)
        return archive.close();
    archive.discard();
    return false;
}
