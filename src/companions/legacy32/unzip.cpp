/*
 * Keeps no state: each call opens the archive anew, and listing and extracting rely on the shared
 * helpers of the base class.
 */
#include "companions/legacy32/unzip.h"

#include "disk/archive/archivereader.h"

bool UnZIP::open(const QString &archivePath)
{
    return ArchiveReader(archivePath).isOpen();
}

QVector<MyArchiveEntry> UnZIP::entries(const QString &archivePath)
{
    QVector<MyArchiveEntry> entries = readEntries(archivePath);
    for (MyArchiveEntry &entry : entries) {
        const QTime time = entry.modified.time();
        // Drops seconds and milliseconds: 16:45:38 becomes 16:45:00.
        entry.modified.setTime(QTime(time.hour(), time.minute()));
    }
    return entries;
}

bool UnZIP::extract(
    const QString &archivePath, const QString &folderInArchive, const QString &entryName, QString &outPath)
{
    if (!open(archivePath))
        return false;
    // Whoever asked opens the file, and so learns when there is none.
    outPath = extractEntry(archivePath, folderInArchive + entryName);
    return true;
}

bool UnZIP::extractFirst(const QString &archivePath, QString &outPath)
{
    const QVector<MyArchiveEntry> listed = entries(archivePath);
    // An empty list ends it here and leaves outPath as it was; otherwise extract() may set it, to
    // an empty string when nothing was extracted.
    return !listed.isEmpty() && extract(archivePath, QString(), listed.first().name, outPath);
}
