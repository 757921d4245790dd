#include "disk/archive/zipfiles.h"

#include "disk/archive/archive.h"

#include <QFile>
#include <QFileInfo>

static QString freeEntryName(packvault::Archive &archive, const QFileInfo &file, QHash<QString, int> &lastNumbers)
{
    const QString extension = file.fileName().mid(file.completeBaseName().size());
    QString name = file.fileName();
    while (archive.containsFile(name))
        name = file.completeBaseName() + '_' + QString::number(++lastNumbers[file.fileName()]) + extension;
    return name;
}

bool zipFiles(const QString &archivePath, const QStringList &files, const QStringList &alternates,
    QStringList *unreadable, const std::atomic<bool> *stop)
{
    packvault::Archive archive(archivePath, packvault::Archive::ZIP);
    if (!archive.startEmpty())
        return false;

    QHash<QString, int> lastNumbers;
    int packed = 0;
    for (int i = 0; i < files.size(); ++i) {
        const QFileInfo info(alternates.value(i).isEmpty() ? files[i] : alternates[i]);
        if (info.isDir())
            continue;
        QFile file(info.filePath());
        if (!info.isFile() || !file.open(QIODevice::ReadOnly)) {
            if (unreadable)
                unreadable->append(files[i]);
        } else if (!(stop && *stop)
            && archive.addFile(freeEntryName(archive, info, lastNumbers), &file, info.lastModified())) {
            ++packed;
        } else {
            packed = 0;
            break;
        }
    }
    if (packed > 0)
        return archive.close();
    archive.discard();
    return false;
}
