/*
 * Guards each object with isUsed, which open() sets when the archive opens. entries() and
 * extract() both go through open(), so once either has opened an archive the object refuses the
 * next call.
 */
#include "companions/legacy32/unrar.h"

#include "disk/archive/archivereader.h"

bool UnRAR::open(const QString &archivePath)
{
    if (isUsed)
        return false;
    // A failed attempt leaves the object unused, so another may follow.
    isUsed = ArchiveReader(archivePath).isOpen();
    return isUsed;
}

QVector<MyArchiveEntry> UnRAR::entries(const QString &archivePath)
{
    if (!open(archivePath))
        return {};
    QVector<MyArchiveEntry> entries = readEntries(archivePath);
    for (MyArchiveEntry &entry : entries)
        entry.modified = entry.modified.date().startOfDay();
    return entries;
}

bool UnRAR::extract(
    const QString &archivePath, const QString &folderInArchive, const QString &entryName, QString &outPath)
{
    if (!open(archivePath))
        return false;
    const QString path = extractEntry(archivePath, folderInArchive + entryName);
    if (!path.isEmpty())
        outPath = path;
    return true;
}

bool UnRAR::extractFirst(const QString &archivePath, QString &outPath)
{
    const QVector<MyArchiveEntry> listed = entries(archivePath);
    if (listed.isEmpty())
        return false;
    // entries() has used up the object, and extract() would be refused.
    isUsed = false;
    return extract(archivePath, QString(), listed.first().name, outPath);
}
